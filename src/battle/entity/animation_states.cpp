#include "battle/entity/animation_states.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/weapon/monster_weapon.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"

bool AnimatorComp::IsAttacking(std::string_view state) {
  constexpr std::string_view attacks[] = {
      "AttackPrev", "AttackEnd", "Skill",         "FowardAttackPrev", "FowardSkill", "BackAttackPrev", "BackSkill",
      "Prepare",    "Cumulate",  "FowardPrepare", "FowardCumulate",   "BackPrepare", "BackCumulate"};
  return std::ranges::count(attacks, state);
}

namespace {

enum class Change { Cut, Fade };  // how the view changes to a state's clip

// What happens when a state's clip is over.
enum class AtEnd {
  Nothing,  // the state stays
  Resume,   // the history state comes back
  Idle,
  HitTree,  // the history state comes back, and the hero's tool hits the tree or ore for which he has raised it
};

// A state that only plays a clip.
class SimpleState : public AniFSMState {
 public:
  SimpleState(std::string_view name, const char* clip, Entity& entity, FP speed, Change change, AtEnd atEnd)
      : AniFSMState(name, clip, entity, speed), atEnd(atEnd) {
    fades = change == Change::Fade;
    mayFollowAny = name == "Dead";
  }

 protected:
  void AniEnd() override {
    switch (atEnd) {
      case AtEnd::Nothing: break;
      case AtEnd::Resume: Machine->ResumeHistory(); break;
      case AtEnd::Idle: Machine->ChangeState("Idle"); break;
      case AtEnd::HitTree:
        Machine->ResumeHistory();
        if (auto* const hero = dynamic_cast<Player*>(&EntSelf)) hero->FellDownToBeak();
        break;
    }
  }

 private:
  const AtEnd atEnd;
};

// "Skill01" to "Skill06", which each monster uses for its own attacks.
class MonsterSkill : public AniFSMState {
 public:
  MonsterSkill(const char* name, Entity& entity) : AniFSMState(name, name, entity) {
    fades = true;
    mayFollowAny = true;
  }
  FP GetClipLength() const override { return Ani.GetOwnClipLen(AniClipName); }  // not that of "Skill"

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

// "AttackPrev" of all but heroes: the wind-up of an attack. The weapon fires at its end.
class AttackPrev : public AniFSMState {
 public:
  explicit AttackPrev(Entity& entity) : AniFSMState("AttackPrev", "AttackPrev", entity) {}
  void Enter() override { countsFromNextTick = BeginClip(); }

 protected:
  void AniBegin() override {
    if (EntSelf.Weapon) EntSelf.Weapon->DataMgr().ActionData.Act_FightStart();
  }
  void AniEnd() override {
    EntSelf.PlayAttack();  // changes to "AttackEnd", and fires, unless the behaviour tree fires itself
    if (EntSelf.Weapon) EntSelf.Weapon->DataMgr().ActionData.Act_FightStartEnd();
    if (EntSelf.Action_OnAttack) EntSelf.Action_OnAttack();
    Machine->ChangeState("AttackEnd");  // refused if PlayAttack() has done so
  }
};

// "AttackPrev" of AniFSMMachine_roleFire: nothing fires at its end.
class FlameWindUp : public AttackPrev {  // old name: AniFSMState_attackPrev_roleFire
 public:
  using AttackPrev::AttackPrev;

 protected:
  void AniEnd() override {}
};

// "Skill" of all but heroes.
class SkillState : public AniFSMState {
 public:
  explicit SkillState(Entity& entity) : AniFSMState("Skill", "Skill", entity) {}

 protected:
  void AniEnd() override {
    Machine->EndSkill();
    EntSelf.DispatchEvent(EntityEvent::SkillEnd, 0);
  }
};

}  // namespace

Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity) { return Make<FlameWindUp>(entity); }

namespace {

// Where the speeds of the states are in the cell sActionSpeed of a character, such as "1|1|1|1|1|1|1|1|1|1". The other
// four numbers have no effect.
enum ActionSpeed { IdleSpeed = 0, RunSpeed = 1, HittedSpeed = 2, CallSpeed = 6, ContinuousSpeed = 8, DizzySpeed = 9 };

std::vector<FP> ReadActionSpeeds(int characterID) {
  constexpr std::size_t count = 10;
  std::vector<FP> speeds;
  if (const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(characterID)) {
    speeds = CellDecimals(row->sActionSpeed, '|');
    if (speeds.size() < count) Diagnostic::Error("sActionSpeed has too few numbers, id:{0}", characterID);
  }
  speeds.resize(std::max(speeds.size(), count), 1);
  return speeds;
}

}  // namespace

std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, bool hero) {
  const std::vector<FP> speeds = ReadActionSpeeds(entity.IDType);
  std::vector<Ref<AniFSMState>> states;
  const auto add = [&](const char* name, const char* clip, FP speed, Change change, AtEnd atEnd) {
    states.push_back(Make<SimpleState>(name, clip, entity, speed, change, atEnd));
  };
  add("Idle", "Idle", speeds[IdleSpeed], Change::Fade, AtEnd::Nothing);
  add("Run", "Run", speeds[RunSpeed], Change::Fade, AtEnd::Nothing);
  add("Hitted", "Hitted", speeds[HittedSpeed], Change::Cut, AtEnd::Resume);
  add("Dizzy", "Idle", speeds[DizzySpeed], Change::Cut, AtEnd::Resume);  // a stunned entity seems to stand
  add("Dead", "Dead", 1, Change::Cut, AtEnd::Nothing);
  add("SkillEnd", "SkillEnd", 1, Change::Cut, AtEnd::Resume);
  add("Call", "Call", speeds[CallSpeed], Change::Cut, AtEnd::Resume);
  add("Continuous", "Continuous", speeds[ContinuousSpeed], Change::Cut, AtEnd::Nothing);
  add("JumpPrev", "JumpPrev", 1, Change::Fade, AtEnd::Nothing);
  add("JumpEnd", "JumpEnd", 1, Change::Fade, AtEnd::Idle);
  add("Fell", "Fell", 1, Change::Cut, AtEnd::HitTree);
  states.push_back(MakePrepareState(entity));
  for (const char* name : {"Skill01", "Skill02", "Skill03", "Skill04", "Skill05", "Skill06"}) {
    states.push_back(Make<MonsterSkill>(name, entity));
  }
  if (hero) {
    for (auto& state : MakeHeroAttackStates(entity)) states.push_back(std::move(state));
    for (auto& state : MakeChargeStates(entity)) states.push_back(std::move(state));
    add("Victory", "Victory", 1, Change::Fade, AtEnd::Nothing);
    add("Defeat", "Defeat", 1, Change::Fade, AtEnd::Nothing);
  } else {
    states.push_back(Make<AttackPrev>(entity));
    states.push_back(Make<SkillState>(entity));
    add("AttackEnd", "AttackEnd", 1, Change::Cut, AtEnd::Resume);
  }
  return states;
}

// --- raw clips

RawClipState::RawClipState(Entity& entity) : AniFSMState("RAW", "", entity) { mayFollowAny = anyMayFollow = true; }

void RawClipState::Set(AniFSMMachine_entity::RawClip raw) {
  clip = std::move(raw);
  AniClipName = clip.aniClipName;
  SetRawClipSpeed(clip.speed);
  anyMayFollow = clip.canAbort;
}

void RawClipState::AniBegin() {
  hasEnded = false;
  playedPart = 0;
  if (clip.begin) clip.begin();
}

void RawClipState::Aning(FP percent) {
  playedPart = percent;
  if (clip.ani) clip.ani(percent);
}

// This and Exit() take the clip out before they call end() or abort(), since these may play another clip.
void RawClipState::AniEnd() {
  hasEnded = true;
  const auto ended = std::exchange(clip, {});
  SetRawClipSpeed(1);
  const int exitsBefore = ExitCount();
  if (ended.end) ended.end();
  const bool hasLeft = ExitCount() != exitsBefore;  // end() has changed the state already
  if (ended.isResume && !hasLeft) Machine->ResumeHistory();
}

void RawClipState::Exit() {
  AniFSMState::Exit();
  const auto left = std::exchange(clip, {});
  SetRawClipSpeed(1);
  if (!hasEnded && left.abort) left.abort(playedPart);
}
