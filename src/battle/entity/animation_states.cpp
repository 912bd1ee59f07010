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

// What happens when a state's clip is over.
enum class AtEnd {
  Nothing,  // the state stays
  Resume,   // the history state comes back
  Idle,
  HitTree,  // a hero's tool hits the tree, and the history state comes back
};

// A state that only plays a clip.
class SimpleState : public AniFSMState {
 public:
  SimpleState(std::string_view name, const char* clip, AnimatorComp& ani, FP speed, Entity& entity, bool crossFade,
              AtEnd atEnd)
      : AniFSMState(name, clip, ani, speed, entity), atEnd(atEnd) {
    fades = crossFade;
    IsAnyToState = name == "Dead";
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
  MonsterSkill(const char* name, AnimatorComp& ani, Entity& entity) : AniFSMState(name, name, ani, 1, entity) {
    fades = true;
    IsAnyToState = true;
  }
  void Enter() override {
    if (!BeginClip()) return;
    // By the clip's own length: GetClipLen() would take that of "Skill".
    const FP length = Ani.GetClipLen(AniClipName, false);
    SetTime(length <= 0 || Speed() <= 0 ? FP(0) : length / Speed());
    StartClipTimer();
  }

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

// "AttackPrev" of all but heroes: the wind-up of an attack. The weapon fires at its end.
class AttackPrev : public AniFSMState {
 public:
  AttackPrev(AnimatorComp& ani, FP speed, Entity& entity)
      : AniFSMState("AttackPrev", "AttackPrev", ani, speed, entity) {}
  void Enter() override { startTimerNextTick = BeginClip(); }

 protected:
  void AniBegin() override {
    if (EntSelf.Weapon) EntSelf.Weapon->DataMgr().ActionData.Act_FightStart();
  }
  void AniEnd() override {
    EntSelf.PlayAttack();
    if (EntSelf.Weapon) EntSelf.Weapon->DataMgr().ActionData.Act_FightStartEnd();
    if (EntSelf.Action_OnAttack) EntSelf.Action_OnAttack();
    Machine->ChangeState("AttackEnd");
  }
};

// See AniFSMMachine_roleFire.
class AniFSMState_attackPrev_roleFire : public AttackPrev {
 public:
  using AttackPrev::AttackPrev;

 protected:
  void AniEnd() override {}
};

// "Skill" of all but heroes.
class SkillState : public AniFSMState {
 public:
  SkillState(AnimatorComp& ani, Entity& entity) : AniFSMState("Skill", "Skill", ani, 1, entity) {}

 protected:
  void AniEnd() override {
    Machine->EndSkill();
    EntSelf.DispatchEvent(EntityEvent::SkillEnd, 0);
  }
};

}  // namespace

Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity, AnimatorComp& ani) {
  return Make<AniFSMState_attackPrev_roleFire>(ani, 1, entity);
}

std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, AnimatorComp& ani, bool hero) {
  // A cell is "1|1|1|1|1|1|1|1|1|1": the speeds of Idle, Run, Hitted, AttackPrev, AttackEnd, nothing, Call, nothing,
  // Continuous and Dizzy. The two attack states ignore theirs: see the constructor of AniFSMState.
  std::vector<FP> speeds;
  if (const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(entity.IDType)) {
    speeds = CellDecimals(row->sActionSpeed, '|');
    if (speeds.size() < 10) Diagnostic::Error("sActionSpeed has too few numbers, id:{0}", entity.IDType);
  }
  speeds.resize(std::max<std::size_t>(speeds.size(), 10), 1);

  std::vector<Ref<AniFSMState>> states;
  constexpr bool fades = true, cuts = false;  // how the view changes to the clip
  const auto add = [&](const char* name, const char* clip, FP speed, bool crossFade, AtEnd atEnd) {
    states.push_back(Make<SimpleState>(name, clip, ani, speed, entity, crossFade, atEnd));
  };
  add("Idle", "Idle", speeds[0], fades, AtEnd::Nothing);
  add("Run", "Run", speeds[1], fades, AtEnd::Nothing);
  add("Hitted", "Hitted", speeds[2], cuts, AtEnd::Resume);
  add("Dizzy", "Idle", speeds[9], cuts, AtEnd::Resume);  // a stunned entity seems to stand
  add("Dead", "Dead", 1, cuts, AtEnd::Nothing);
  add("SkillEnd", "SkillEnd", 1, cuts, AtEnd::Resume);
  add("Call", "Call", speeds[6], cuts, AtEnd::Resume);
  add("Continuous", "Continuous", speeds[8], cuts, AtEnd::Nothing);
  add("JumpPrev", "JumpPrev", 1, fades, AtEnd::Nothing);
  add("JumpEnd", "JumpEnd", 1, fades, AtEnd::Idle);
  add("Fell", "Fell", 1, cuts, AtEnd::HitTree);
  states.push_back(MakePrepareState(entity, ani));
  for (const char* name : {"Skill01", "Skill02", "Skill03", "Skill04", "Skill05", "Skill06"}) {
    states.push_back(Make<MonsterSkill>(name, ani, entity));
  }
  if (hero) {
    for (auto& state : MakeHeroAttackStates(entity, ani, speeds[3], speeds[4])) states.push_back(std::move(state));
    for (auto& state : MakeChargeStates(entity, ani)) states.push_back(std::move(state));
    add("Victory", "Victory", 1, fades, AtEnd::Nothing);
    add("Defeat", "Defeat", 1, fades, AtEnd::Nothing);
  } else {
    states.push_back(Make<AttackPrev>(ani, speeds[3], entity));
    states.push_back(Make<SkillState>(ani, entity));
    add("AttackEnd", "AttackEnd", speeds[4], cuts, AtEnd::Resume);
  }
  return states;
}

// --- raw clips

AniFSMState_raw::AniFSMState_raw(AnimatorComp& ani, Entity& entity) : AniFSMState("RAW", "", ani, 1, entity) {
  IsAnyToState = IsAnyFromState = true;
}

void AniFSMState_raw::Set(AniFSMMachine_entity::RawClip raw) {
  clip = std::move(raw);
  AniClipName = clip.aniClipName;
  SetSpeedExtra(clip.speed);
  IsAnyFromState = clip.canAbort;
}

void AniFSMState_raw::AniBegin() {
  _isAniEnd = false;
  _percent = 0;
  if (clip.begin) clip.begin();
}

void AniFSMState_raw::Aning(FP percent) {
  _percent = percent;
  if (clip.ani) clip.ani(percent);
}

void AniFSMState_raw::AniEnd() {
  _isAniEnd = true;
  const auto ended = std::exchange(clip, {});
  ResetSpeedExtras();
  const int before = ExitCount();
  if (ended.end) ended.end();
  if (ended.isResume && ExitCount() == before) Machine->ResumeHistory();  // unless end() has started something else
}

void AniFSMState_raw::Exit() {
  AniFSMState::Exit();
  const auto left = std::exchange(clip, {});
  ResetSpeedExtras();
  if (!_isAniEnd && left.abort) left.abort(_percent);
}
