// The states in which a hero shoots.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_util.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "config/good_data.h"

namespace {

int CurFrame() { return WorldMgr::Get()->CurTick; }

class HeroState : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;

 protected:
  Player& Hero() const { return static_cast<Player&>(EntSelf); }
  CWeaponComp& WpComp() const { return *EntSelf.WeaponComp; }
  Ref<WeaponNormal> CurWeapon() const { return WpComp().GetCurWeaponData(); }
  void ReleaseShot() {  // the weapon component queues it
    EntSelf.DispatchEvent("AttackPrevEnd", 0, {EventArg(CurWeapon())});
  }
};

// Fires as long as the trigger is held: first one run of the clip, then at each end of the weapon's cooldown.
class AttackContinus : public HeroState {
 public:
  AttackContinus(const char* name, const char* clip, AnimatorComp& ani, FP speed, Entity& entity)
      : HeroState(name, clip, ani, speed, entity),
        InitIsInContinus(Name != "AttackPrev"),
        IsLoopAnim(Name == "FowardAttackPrev") {}

  void Enter() override {
    if (!BeginRun()) return;
    IsInContinus = InitIsInContinus;
    NextAttackTime = 0;
    AllowLongPress = WpComp().IsAllowLongPress(CurWeapon().Get());
    ContinueFirstAttackTime = IsInContinus ? Now() + _timeAni : FP(0);
    startsLate = !IsInContinus;
    EntSelf.AddEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name != "AttackPrev" || EntSelf.LastCumulatedTime <= 0 || !CurWeapon()) return;
    if (!CurWeapon()->IsAttackCanMove()) EntSelf.Stay(Stays::Shoots);  // the charge leaves the weapon
  }

  void Exit() override {
    UnloadAttrs();
    WpComp().ShootFuncList.clear();
    HeroState::Exit();
    EntSelf.RemoveEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name == "AttackPrev") EntSelf.Stay(Stays::Shoots, false);
  }

 protected:
  void Tick(FP) override {
    if (CurFrame() % 3 == 0) WpComp().UpdateAttackTarget(CurWeapon().Get());
    TickAttrs();
    if (AllowLongPress) {
      if (!Hero().IsTriggerFire()) return ExitContinus();
    } else {
      if (Hero().Input.isInputFire) TrigShoot();
      if (ExitPhaseTime > 0 && Now() > ExitPhaseTime) return ExitContinus();
    }
    if (IsInContinus && AllowLongPress) {
      if (ContinueFirstAttackTime > 0 && Now() >= ContinueFirstAttackTime) {
        Attack();
        ContinueFirstAttackTime = 0;
      } else if (NextAttackTime > 0 && Now() >= NextAttackTime) {
        Attack();
      }
    }
    if (startsLate) _timeAni = Max(_timeAni, WpComp().GetCD(CurWeapon().Get()));  // the run lasts until it may shoot
  }

  void AniBegin() override { EntSelf.WeaponHolded ? TrigShoot() : ExitContinus(); }

  void AniEnd() override {
    if (InitIsInContinus) return;
    const bool goOn = EnterNextPhase || Hero().IsTriggerFire();
    if (!goOn || (CurWeapon() && CurWeapon()->IsCumulateWeapon()) || !EntSelf.WeaponHolded) return ExitContinus();
    EnterNextPhase = false;
    SetContinus(true);
    UpdateNextAttackTime();
  }

 private:
  void TrigShoot() {
    ReleaseShot();
    PrevEnterPhaseTick = CurFrame();
    ExitPhaseTime = Now() + Max(_timeAni, 0.2_fp);
  }

  void Attack() {
    if (!WpComp().CheckMP(CurWeapon().Get()) || !EntSelf.WeaponHolded) return ExitContinus();
    ReleaseShot();
    if (auto& seen = static_cast<AttackContinus&>(Seen()); !seen.IsLoopAnim) seen.ShowClip();
    UpdateNextAttackTime();
  }

  void UpdateNextAttackTime() { NextAttackTime = Now() + WpComp().GetCD(CurWeapon().Get()); }

  void SetContinus(bool continuous) {
    startsLate = !continuous;
    IsInContinus = continuous;
    _tickAniPlayEnd = continuous ? FP(0) : _timeAni;
    ContinueFirstAttackTime = continuous ? Now() : FP(0);
  }

  void ExitContinus() {
    UnloadAttrs();
    SetContinus(false);
    if (CurWeapon() && CurWeapon()->NeedAttackEnd()) {
      Machine->ForceState("AttackEnd");
    } else {
      Machine->ResumeHistory();
    }
  }

  void OnTrigAttack(const std::string&, int, const EventArgs&) {
    if (!AllowLongPress) return;
    if (!EntSelf.WeaponHolded) return ExitContinus();
    if (CurFrame() - PrevEnterPhaseTick > 2) {
      EnterNextPhase = true;
      PrevEnterPhaseTick = CurFrame();
    }
  }

  // Some weapons make the hero stronger the longer he fires.
  void TickAttrs() {
    const auto weapon = CurWeapon();
    if (!weapon || weapon->GetAddAttrMaxTime() == 0) return;
    if (MaxContinueTime == 0) MaxContinueTime = weapon->GetAddAttrMaxTime();
    if (AttrContinueTime > MaxContinueTime) return;
    AttrContinueTime += LogicFrameDeltaFP;
    AttrContinuePastTime += LogicFrameDeltaFP;
    if (AttrContinuePastTime < weapon->GetAddAttrInterval()) return;
    AttrContinuePastTime -= weapon->GetAddAttrInterval();
    std::vector<GoodData> more;
    CSkillUtil::AddAttrsToList(weapon->GetAddAttrStr(), more);
    EntSelf.DataEntity->Hold(more, 1);
    lstEffs.insert(lstEffs.end(), more.begin(), more.end());
  }
  void UnloadAttrs() {
    MaxContinueTime = AttrContinueTime = AttrContinuePastTime = 0;
    EntSelf.DataEntity->Hold(std::exchange(lstEffs, {}), -1);
  }

  const bool InitIsInContinus, IsLoopAnim;
  bool IsInContinus = false, AllowLongPress = true, EnterNextPhase = false;
  FP NextAttackTime, ContinueFirstAttackTime, ExitPhaseTime;
  int PrevEnterPhaseTick = 0;
  FP AttrContinueTime, MaxContinueTime, AttrContinuePastTime;
  std::vector<GoodData> lstEffs;
};

class AttackEndHero : public HeroState {
 public:
  AttackEndHero(AnimatorComp& ani, FP speed, Entity& entity)
      : HeroState("AttackEnd", "AttackEnd", ani, speed, entity) {}
  void Enter() override {
    BeginRun();
    EntSelf.Stay(Stays::Shoots);
  }
  void Exit() override {
    HeroState::Exit();
    EntSelf.Stay(Stays::Shoots, false);
  }

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

}  // namespace

std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity, AnimatorComp& ani, FP speedPrev, FP speedEnd) {
  return {Make<AttackContinus>("AttackPrev", "AttackPrev", ani, speedPrev, entity),
          Make<AttackEndHero>(ani, speedEnd, entity),
          Make<AttackContinus>("FowardAttackPrev", "FowardAttackPrev", ani, 1, entity),
          MakeDirectedSkillState("FowardSkill", entity, ani),
          Make<AttackContinus>("BackAttackPrev", "FowardAttackPrev", ani, 1, entity),
          MakeDirectedSkillState("BackSkill", entity, ani),
          MakeHeroSkillState(entity, ani)};
}
