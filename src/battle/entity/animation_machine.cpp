/*
 * Decides which animation state an entity is in, and times the clip of that state. Initialize()
 * makes the states and fills their transitions from one table for heroes and another for the rest;
 * from then on the timers call OnFrameTick(). Requests come through ChangeState(), which asks the
 * transitions, or through ForceState() and ResumeHistory(), which don't. They meet in Enter(),
 * which exits the old state, enters the new one and reports the change. A state may change the
 * machine's state from within its own steps, so the code holds references and compares exitCount
 * to notice that a state has been left.
 */
#include "battle/entity/animation_machine.h"

#include <algorithm>
#include <span>

#include "battle/entity/animation_states.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

namespace {

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

// The states that may follow a state. "Dead", "Skill01" to "Skill06" and "RAW" may follow each one, listed or not.
struct Transitions {
  std::string_view from;
  std::initializer_list<std::string_view> to;
};
// Each row goes from one state to its followers: for "JumpPrev" it lists only "JumpEnd", so a hero
// can't start to run in the middle of a jump by a plain ChangeState().
const Transitions heroTransitions[] = {  // without the charge states: see afterCharge
    {"Idle",
     {"Run", "Hitted", "AttackPrev", "FowardAttackPrev", "BackAttackPrev", "Skill", "FowardSkill", "BackSkill", "Call",
      "Continuous", "Dizzy", "JumpPrev", "Fell", "Victory", "Defeat", "Prepare"}},
    {"AttackPrev", {"Run", "AttackEnd", "Dizzy", "Fell", "FowardAttackPrev", "BackAttackPrev", "Prepare"}},
    {"FowardAttackPrev",
     {"Idle", "AttackPrev", "Run", "AttackEnd", "Dizzy", "Fell", "FowardAttackPrev", "BackAttackPrev", "Prepare"}},
    {"AttackEnd", {"Idle", "Run", "Dizzy", "Fell", "Prepare"}},
    {"Call", {"Dizzy", "Idle", "Run", "Fell", "Prepare"}},
    {"Hitted", {"AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "Run", "Idle", "JumpPrev", "Fell", "Prepare"}},
    {"Run",
     {"Idle", "Hitted", "AttackPrev", "FowardAttackPrev", "Skill", "FowardSkill", "Call", "Continuous", "Dizzy",
      "JumpPrev", "Fell", "BackAttackPrev", "BackSkill", "Victory", "Defeat", "Prepare"}},
    {"Skill", {"Dizzy", "SkillEnd", "Idle", "Run", "Fell", "FowardSkill", "BackSkill", "Prepare"}},
    {"FowardSkill", {"Dizzy", "SkillEnd", "Idle", "Run", "Fell", "FowardSkill", "BackSkill", "Prepare"}},
    {"SkillEnd", {"Skill", "Idle", "Run", "Fell", "Prepare"}},
    {"Continuous", {"Dizzy"}},
    {"Dizzy", {"Idle", "Dizzy"}},
    {"JumpPrev", {"JumpEnd"}},
    {"JumpEnd", {"Idle", "Run"}},
    {"Fell", {"Run", "Hitted", "AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "JumpPrev", "Prepare"}},
    {"BackAttackPrev",
     {"Idle", "Run", "AttackEnd", "Dizzy", "Fell", "FowardAttackPrev", "BackAttackPrev", "AttackPrev", "Prepare"}},
    {"BackSkill", {"Dizzy", "SkillEnd", "Idle", "Run", "Fell", "FowardSkill", "BackSkill", "Prepare"}},
    {"Victory", {"Idle", "Run", "Defeat", "Victory"}},
    {"Defeat", {"Idle", "Run", "Defeat", "Victory"}}};

// The states that may follow a hero's charge states: "Prepare", "Cumulate", and the same while he walks.
constexpr std::string_view afterCharge[] = {
    "Run",     "Hitted",   "AttackPrev",    "Skill",          "Call",        "Continuous",   "Dizzy", "JumpPrev",
    "Prepare", "Cumulate", "FowardPrepare", "FowardCumulate", "BackPrepare", "BackCumulate", "Idle"};

const Transitions otherTransitions[] = {  // for monsters and all others
    {"Idle",
     {"Run", "Hitted", "AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "JumpPrev", "Fell", "Skill01", "Skill02",
      "Skill03", "Skill04", "Skill05", "Skill06"}},
    {"AttackPrev", {"Run", "AttackEnd", "Dizzy", "Fell"}},
    {"AttackEnd", {"Idle", "Run", "Dizzy", "Fell"}},
    {"Call", {"Dizzy", "Idle", "Run", "Fell"}},
    {"Hitted", {"AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "Run", "Idle", "JumpPrev", "Fell"}},
    {"Run",
     {"Idle", "Hitted", "AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "JumpPrev", "Fell", "Skill01", "Skill02",
      "Skill03", "Skill04", "Skill05", "Skill06"}},
    {"Skill", {"Dizzy", "SkillEnd", "Idle", "Run", "Fell"}},
    {"SkillEnd", {"Skill", "Idle", "Run", "Fell"}},
    {"Continuous", {"Dizzy"}},
    {"Dizzy", {"Idle", "Dizzy"}},
    {"JumpPrev", {"JumpEnd"}},
    {"JumpEnd", {"Idle", "Run"}},
    {"Fell", {"Run", "Hitted", "AttackPrev", "Skill", "Call", "Continuous", "Dizzy", "JumpPrev"}},
    {"Skill01", {"Run", "Idle"}},
    {"Skill02", {"Run", "Idle"}},
    {"Skill03", {"Run", "Idle"}},
    {"Skill04", {"Run", "Idle"}},
    {"Skill05", {"Run", "Idle"}},
    {"Skill06", {"Run", "Idle"}}};

void AddTransitions(AniFSMState& state, bool hero) {
  using Machine = AniFSMMachine_entity;
  // A hero's six charge states share one list. They have no rows in the table, so the search below
  // would leave them without transitions.
  if (hero && (Machine::IsPreparing(state.Name) || Machine::IsCumulating(state.Name))) {
    for (const std::string_view to : afterCharge) state.AddTransition(to);
    return;
  }
  // The cast gives both branches one type, since the two arrays differ in length.
  const std::span<const Transitions> table = hero ? std::span<const Transitions>(heroTransitions) : otherTransitions;
  const auto row = std::ranges::find(table, state.Name, &Transitions::from);
  // A state without a row, such as "Dead", gets no transitions. ChangeState() then leaves it only
  // if its anyMayFollow or the target's mayFollowAny is set.
  if (row == table.end()) return;
  for (const std::string_view to : row->to) state.AddTransition(to);
}

// The states that a higher attack speed makes faster. A charge takes the same time.
constexpr const char* attackStates[] = {"AttackPrev",       "AttackEnd",     "Skill",          "SkillEnd",
                                        "FowardAttackPrev", "FowardSkill",   "BackAttackPrev", "BackSkill",
                                        "Prepare",          "FowardPrepare", "BackPrepare"};

}  // namespace

// hero is read once here, so the entity needs its AnimComp, and TypeEntity must already tell
// whether it is a hero, before the machine is made.
AniFSMMachine_entity::AniFSMMachine_entity(Entity& entity)
    : Object(&worldDeletionList), entity(entity), ani(*entity.AnimComp), hero(entity.TypeEntity == ETypeEntity::Hero) {}
AniFSMMachine_entity::~AniFSMMachine_entity() = default;

void AniFSMMachine_entity::Initialize() {
  RegisterUpdater(true);  // OnFrameTick() is called from now on
  for (const auto& state : MakeStates(entity, hero)) {
    AddTransitions(*state, hero);
    AddState(state);
  }
  // Comes last, because it looks the state up by name. Nothing is entered yet: that waits for the
  // first tick or the first change.
  SetInitState("Idle");
}

void AniFSMMachine_entity::RegisterUpdater(bool isRegister) {
  TimerSystem* const timers = TimerSystem::Get();
  if (!timers) return;
  const Handler<FP> tick(this, &AniFSMMachine_entity::OnFrameTick);
  isRegister ? timers->AddToUpdater(tick) : timers->RemoveFromUpdater(tick);
}

void AniFSMMachine_entity::Terminate() {
  // The flag is set before Exit() runs, so Enter() refuses any change of state that is requested
  // from there. A second call does nothing.
  if (std::exchange(isTerminated, true)) return;
  RegisterUpdater(false);
  if (_curState) _curState->Exit();
}

void AniFSMMachine_entity::AddState(Ref<AniFSMState> state) {
  state->Machine = this;
  // A state of the same name is replaced in its place and hands on its number, so the numbers keep
  // rising along the list. A new name gets the last number plus 1: after 1, 2 and 3 comes 4, even
  // if 2 has been removed meanwhile.
  if (AniFSMState* const same = GetState(state->Name)) {
    state->Number = same->Number;
    std::ranges::replace(states, Ref(same), state);
  } else {
    state->Number = states.empty() ? 1 : states.back()->Number + 1;
    states.push_back(std::move(state));
  }
}

// The old state's own transitions aren't copied, so the new state has to bring its own. If the old
// state is the current one, it stays current until the next change.
void AniFSMMachine_entity::ReplaceState(const AniFSMState& stateOld, Ref<AniFSMState> stateNew,
                                        bool isClearTransition) {
  // AddState() finds the state to replace by this name, so the name has to be set first.
  stateNew->Name = stateOld.Name;
  if (isClearTransition) {
    // Transitions are kept by name and would otherwise lead to the new state as they did to the
    // old one.
    for (const auto& state : states) state->RemoveTransition(stateOld.Name);
  }
  for (Ref<AniFSMState>* const special : {&_initState, &_historyState}) {
    // Without this, the first tick or ResumeHistory() would enter the state that has just been
    // replaced.
    if (special->Get() == &stateOld) *special = stateNew;
  }
  AddState(std::move(stateNew));
}

void AniFSMMachine_entity::RemoveState(std::string_view aniName) {
  const Ref<AniFSMState> state(GetState(aniName));
  // An unknown name gives a null reference, which matches nothing in the list. Transitions to a
  // removed name stay behind in other states, but ChangeState() fails at GetState() before it asks
  // them.
  std::erase(states, state);
}

void AniFSMMachine_entity::SetInitState(std::string_view nameInitState) {
  const Ref<AniFSMState> state(GetState(nameInitState));
  if (!state) return Diagnostic::Error("【动画状态机】状态机中无该状态：{0}", nameInitState);
  // The history begins with the same state, so ResumeHistory() has a target before the first
  // SetHistoryState().
  _initState = _historyState = state;
}

bool AniFSMMachine_entity::CreateTransition(std::string_view nameStateFrom, std::string_view nameStateTo) {
  AniFSMState* const from = GetState(nameStateFrom);
  if (!from || !GetState(nameStateTo)) return false;
  from->AddTransition(nameStateTo);
  return true;
}

AniFSMState* AniFSMMachine_entity::GetState(std::string_view nameState) const {
  // AddState() keeps names unique, so the first match is the only one.
  for (const auto& state : states) {
    if (state->Name == nameState) return state.Get();
  }
  return nullptr;
}

std::string_view AniFSMMachine_entity::CurStateName() const { return _curState ? _curState->Name : std::string_view(); }
// Numbers begin at 1, so -1 can't be mistaken for a state.
int AniFSMMachine_entity::CurStateNumber() const { return _curState ? _curState->Number : -1; }
std::string_view AniFSMMachine_entity::HistoryState() const {
  return _historyState ? _historyState->Name : std::string_view();
}
// Only remembers where ResumeHistory() shall go; the current state goes on. An unknown name leaves
// the old history in place.
void AniFSMMachine_entity::SetHistoryState(std::string_view nameState) {
  if (AniFSMState* const state = GetState(nameState)) _historyState = Ref<AniFSMState>(state);
}

void AniFSMMachine_entity::OnFrameTick(FP deltaTime) {
  if (isTerminated) return;  // the timers may call this once more
  if (!_curState) {
    // Entered directly and not through the machine's Enter(), so OnChangeState() isn't called for
    // the first state. It gets its first tick in this same frame.
    _curState = _initState;
    _curState->Enter();
  }
  Ref(_curState)->OnFrameTick(deltaTime);  // a Ref of its own, since the tick may change _curState
}

// A dead entity can only get up.
bool AniFSMMachine_entity::DeathAllows(std::string_view nameState) const {
  return CurStateName() != "Dead" || nameState == "Idle";
}

bool AniFSMMachine_entity::ChangeState(std::string_view nameState) {
  // A change has to pass three checks: the state exists, death allows it, and either a flag or a
  // transition permits it. A false result leaves a current state running untouched.
  AniFSMState* const target = GetState(nameState);
  if (!target || !DeathAllows(nameState)) return false;
  if (!target->mayFollowAny) {
    if (!_curState) _curState = _initState;  // before the first frame, the change counts as one from "Idle"
    if (!_curState->anyMayFollow && !_curState->CanTransition(nameState)) return false;
  }
  return Enter(target);
}

bool AniFSMMachine_entity::ForceState(std::string_view nameState) {
  AniFSMState* const target = GetState(nameState);
  // Skips the transitions, but a dead entity still accepts nothing except "Idle".
  return target && DeathAllows(nameState) && Enter(target);
}

void AniFSMMachine_entity::ResumeHistory() {
  if (CurStateName() == "Dead") return;
  const bool mustStand = hero && WorldMgr::Get()->PauseAction();  // he doesn't run on while the camera shows a boss
  // Goes straight to Enter(), so no transition is needed. A hero who used a skill while walking
  // returns to "Run", because the walk has set that as his history.
  Enter(mustStand ? _initState.Get() : _historyState.Get());
}

void AniFSMMachine_entity::EndSkill() {
  if (GetState("SkillEnd")) {
    // The change may be refused, and then the current state simply goes on. Entities that have no
    // "SkillEnd" go back to their history at once.
    ChangeState("SkillEnd");
  } else {
    ResumeHistory();
  }
}

bool AniFSMMachine_entity::Enter(AniFSMState* target) {
  if (!target || isTerminated) return false;
  // Both references keep the states alive if Exit() or Enter() replaces them in the list. prev and
  // next may be the same state, which is then exited and entered anew, so its clip starts over.
  const Ref<AniFSMState> prev = _curState, next(target);
  if (prev) prev->Exit();
  _curState = next;
  next->Enter();
  OnChangeState(prev.Get(), *_curState);  // next may have changed to another state already
  return true;
}

// What a hero's change of state means for his shots and for his charge.
void AniFSMMachine_entity::OnChangeState(AniFSMState* prev, AniFSMState& cur) {
  if (!hero || !prev) return;
  // Going from "AttackPrev" to "FowardAttackPrev" is still the same shooting, so the event waits
  // until none of the three shooting states is current.
  if (IsShooting(prev->Name) && !IsShooting(cur.Name)) entity.DispatchEvent(EntityEvent::ShootEnd, 0);

  // --- a charge begins, ends, or goes on in another charge state
  auto* const oldCharge = dynamic_cast<ChargeState*>(prev);  // null: not a charge state
  auto* const newCharge = dynamic_cast<ChargeState*>(&cur);
  if (oldCharge && !newCharge) return oldCharge->EndCharge();
  // newCharge can't be null here, since the line above has returned in that case. The effects are
  // handed over before the charge goes on, and a state that follows itself keeps its own.
  if (oldCharge && oldCharge != newCharge) newCharge->TakeEffectsOf(*oldCharge);
  if (newCharge) newCharge->BeginOrContinueCharge();
}

bool AniFSMMachine_entity::IsShooting(std::string_view state) {
  return IsOneOf(state, {"AttackPrev", "FowardAttackPrev", "BackAttackPrev"});
}
bool AniFSMMachine_entity::IsCumulating(std::string_view state) {
  return IsOneOf(state, {"Cumulate", "FowardCumulate", "BackCumulate"});
}
bool AniFSMMachine_entity::IsPreparing(std::string_view state) {
  return IsOneOf(state, {"Prepare", "FowardPrepare", "BackPrepare"});
}
bool AniFSMMachine_entity::IsNearAttacking() const {
  return IsOneOf(CurStateName(), {"Skill", "FowardSkill", "BackSkill"});
}

void AniFSMMachine_entity::PlayAni(RawClip clip) {
  if (!_arrRawState[0]) {
    for (auto& state : _arrRawState) state = Make<RawClipState>(entity);
  }
  // Two states take turns, because Exit() stops a clip by the name in its state, and Set() on the
  // running one would overwrite that name too early. From "Idle", the first call takes state 0, a
  // second call during that clip takes 1, and a third takes 0 again.
  const bool isFirstInUse = _curState == _arrRawState[0];
  const Ref<AniFSMState>& free = _arrRawState[isFirstInUse ? 1 : 0];
  AddState(free);  // in place of the other one, since both have the name "RAW"
  static_cast<RawClipState&>(*free).Set(std::move(clip));
  ChangeState("RAW");
}

void AniFSMMachine_entity::ChangeAni(std::string_view nameState, std::string aniClipName) {
  // A time fixed by SetTime() belongs to the former clip name, so Time() ignores it once the name
  // differs. The clip being shown isn't restarted.
  if (AniFSMState* const state = GetState(nameState)) state->AniClipName = std::move(aniClipName);
}

void AniFSMMachine_entity::SetAniSpeed(std::string_view name, FP runsPerSecond) {
  AniFSMState* const state = GetState(name);
  if (!state) return;
  if (runsPerSecond == 0) runsPerSecond = 1;
  const FP clipLength = ani.GetClipLen(state->AniClipName), speed = state->Speed();
  if (clipLength <= 0 || speed == 0) return;  // there is no such clip
  // With a clip of 0.8 s and 2 runs per second, a run takes 0.5 s and needs speed 1.6. If the
  // speed is 0.8 now, the factor passed on is 2.
  const FP runTime = 1 / runsPerSecond, wantedSpeed = clipLength / runTime;
  state->MulSpeedAdjust(wantedSpeed / speed);
}

void AniFSMMachine_entity::SetAttackAniSpeed(FP attacksPerSecond, WeaponType wpType) {
  if (wpType == WeaponType::Sword) {
    // A sword strikes in the skill states, while the other weapons attack in the wind-up states.
    // The speed is set for all three directions, so turning during an attack doesn't alter its
    // pace.
    for (const char* state : {"Skill", "FowardSkill", "BackSkill"}) SetAniSpeed(state, attacksPerSecond);
  } else {
    for (const char* state : {"AttackPrev", "FowardAttackPrev", "BackAttackPrev"}) SetAniSpeed(state, attacksPerSecond);
  }
}

void AniFSMMachine_entity::ChangeStateSpeedAdd(std::string_view stateName, FP share) {
  if (AniFSMState* const state = GetState(stateName)) state->AddSpeedExtra(share);
}
void AniFSMMachine_entity::ChangeStateSpeedMul(std::string_view stateName, FP factor) {
  if (AniFSMState* const state = GetState(stateName)) state->MulSpeedExtra(factor);
}
void AniFSMMachine_entity::ChangeAttackSpeedAdd(FP share) {
  // Names that this entity lacks are skipped, since ChangeStateSpeedAdd() looks each one up first.
  for (const char* state : attackStates) ChangeStateSpeedAdd(state, share);
}
void AniFSMMachine_entity::ChangeAttackSpeedMul(FP factor) {
  for (const char* state : attackStates) ChangeStateSpeedMul(state, factor);
}

void AniFSMMachine_entity::ChangeCumulateClipLen(std::string_view stateName, FP clipLen) {
  AniFSMState* const state = GetState(stateName);
  if (!state) return;
  // In Time(), this fixed value takes precedence over the clip's length and speed, so attack speed
  // doesn't shorten it.
  state->SetTime(clipLen);
  ani.SetClipLen(stateName, clipLen);
}

void AniFSMMachine_entity::CancelAni(std::string_view nameState, bool isCancel) {
  // A cancelled clip isn't shown, but its state is still entered, timed and ticked, so whatever
  // depends on its callbacks goes on.
  if (AniFSMState* const state = GetState(nameState)) state->IsOnlyCallback = isCancel;
}

void AniFSMMachine_roleFire::Initialize() {
  AniFSMMachine_entity::Initialize();
  const auto windUp = MakeRoleFireWindUp(entity);
  // The row is looked up by the name that the wind-up has at this point, before ReplaceState()
  // gives it the old state's name. The base call has to come first, since it creates the
  // "AttackPrev" to be replaced.
  AddTransitions(*windUp, hero);
  ReplaceState(*GetState("AttackPrev"), windUp);
}

// --- a state

AniFSMState::AniFSMState(std::string_view name, std::string aniClipName, Entity& entity, FP speedInit)
    : Object(&worldDeletionList),
      Name(name),
      AniClipName(std::move(aniClipName)),
      Ani(*entity.AnimComp),
      EntSelf(entity),
      // The speed of an attack begins with the clip's length in seconds, so that each clip lasts one second.
      // SetAniSpeed() and the attack speed change that.
      firstSpeed(AnimatorComp::IsAttacking(name) ? Ani.GetClipLen(AniClipName) : speedInit) {}

void AniFSMState::AddTransition(std::string_view nameState) {
  // Skips duplicates, so a name is listed at most once however often it is added.
  if (!CanTransition(nameState)) _listTransitions.emplace_back(nameState);
}
bool AniFSMState::CanTransition(std::string_view nameState) const {
  return std::ranges::count(_listTransitions, nameState);
}

FP AniFSMState::Now() const { return TimerSystem::Get()->AliveTime(); }

FP AniFSMState::GetClipLength() const { return Ani.GetClipLen(AniClipName); }

// Seconds. A clip without a length or a speed is over at once.
static FP ClipSeconds(FP clipLength, FP speed) { return clipLength <= 0 || speed <= 0 ? FP(0) : clipLength / speed; }

void AniFSMState::SetTime(FP seconds) {
  runTime = fixedTime = seconds;
  // Remembers the clip for which the time was fixed, so that ChangeAni() ends its effect without a
  // further call.
  fixedTimeClip = AniClipName;
}
FP AniFSMState::Time() const {
  if (fixedTime >= 0 && fixedTimeClip == AniClipName) return fixedTime;
  // A clip of 1.2 s at speed 2 takes 0.6 s.
  return ClipSeconds(Ani.GetClipLen(AniClipName), Speed());
}

void AniFSMState::ShowClip() {
  // Some charge clips have no length in AnimCfg, and so a speed of 0 here. The view plays them at their own speed.
  if (Speed() > 0) Ani.SetSpeed(AniClipName, Speed());
  // Rewinds even if nothing is shown, since the lines before the IsOnlyCallback check serve both
  // cases.
  Ani.SetClipTime(AniClipName, 0);
  if (IsOnlyCallback) return;
  fades ? Ani.CrossFade(AniClipName) : Ani.PlayView(AniClipName);
}

void AniFSMState::ShowClipOf(AniFSMState& other) {
  if (&other == &ShownState()) return;  // otherwise the clip would begin anew
  // Null stands for the state's own clip. Exit() relies on this record to stop the clip that is
  // really on view.
  shownInstead = &other == this ? nullptr : Ref(&other);
  other.ShowClip();
}

bool AniFSMState::BeginClip() {
  ShowClip();
  // AniBegin() may leave this state and even enter it again, so asking for the current state
  // wouldn't reveal it. If the count goes from 3 to 4, this run is over, and starting the timer
  // here would disturb what came after it.
  const int exitsBefore = exitCount;
  AniBegin();  // still sees the runTime of the last run
  if (exitCount != exitsBefore) return false;
  runTime = ClipSeconds(GetClipLength(), Speed());
  StartClipTimer();
  return true;
}

void AniFSMState::Enter() { BeginClip(); }

void AniFSMState::Exit() {
  // Counted before anything else, so that each step still under way in this state sees that it has
  // been left.
  ++exitCount;
  StopClipTimer();
  Ani.StopView(ShownState().AniClipName);
  shownInstead = nullptr;
}

// A runEnd of about 0 means that no run is being timed. The tolerance stands in for an exact
// comparison.
bool AniFSMState::IsRunning() const { return Abs(runEnd) > 0.001_fp; }

// Each step may leave the state, and even enter it again. The remaining steps are left out then.
void AniFSMState::OnFrameTick(FP deltaTime) {
  const int exitsBefore = exitCount;
  if (IsRunning()) {
    const FP timeLeft = runEnd - Now();
    if (timeLeft < 0) {
      // Stopped before AniEnd(), so that a run which AniEnd() starts isn't wiped out afterwards,
      // and the end isn't reported again in the next tick.
      StopClipTimer();
      AniEnd();
    } else {
      // Passes the share of the run that is done: with a runTime of 2 s and 0.5 s left, that is
      // 0.75. A run without length counts as complete, which also avoids a division by zero.
      Aning(runTime <= 0 ? FP(1) : 1 - timeLeft / runTime);
    }
  }
  if (exitCount == exitsBefore) Tick(deltaTime);
  // Starts the timer after this tick's check of runEnd, so the run is first measured in the next
  // tick. exchange() clears the request, so it starts the timer once.
  if (exitCount == exitsBefore && std::exchange(countsFromNextTick, false)) StartClipTimer();
}
