// The states in which a hero shoots: "AttackPrev" while he stands, "FowardAttackPrev" and "BackAttackPrev" while he
// walks, and "AttackEnd", with which some weapons recover.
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
  // CWeaponComp fires at this event, as soon as the weapon is ready. Despite its name, no clip has to end before.
  void ReleaseShot() { EntSelf.DispatchEvent("AttackPrevEnd", 0, {EventArg(CurWeapon())}); }
};

// Shoots as long as fire is held: the first shot comes at once, the second one when the clip has run once, and then one
// after each cooldown. Weapons without AllowLongPress shoot once for each press, and the state ends after the last one.
class AttackContinus : public HeroState {
 public:
  AttackContinus(const char* name, const char* clip, AnimatorComp& ani, FP speed, Entity& entity)
      : HeroState(name, clip, ani, speed, entity),
        InitIsInContinus(Name != "AttackPrev"),
        IsLoopAnim(Name == "FowardAttackPrev") {}

  void Enter() override {
    if (!BeginClip()) return;
    IsInContinus = InitIsInContinus;
    NextAttackTime = 0;
    AllowLongPress = WpComp().IsAllowLongPress(CurWeapon().Get());
    ContinueFirstAttackTime = IsInContinus ? Now() + _timeAni : FP(0);
    startTimerNextTick = !IsInContinus;
    EntSelf.AddEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name != "AttackPrev" || EntSelf.LastCumulatedTime <= 0 || !CurWeapon()) return;
    if (!CurWeapon()->IsAttackCanMove())
      EntSelf.BlockMove(BlockReason::Shot);  // he stands still while a charged shot leaves
  }

  void Exit() override {
    UnloadAttrs();
    WpComp().ShootFuncList.clear();  // queued shots are lost
    HeroState::Exit();
    EntSelf.RemoveEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name == "AttackPrev") EntSelf.UnblockMove(BlockReason::Shot);
  }

 protected:
  void Tick(FP) override {
    // Every third frame, he looks for the nearest target again.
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
    // The first tick of a hero who stands: the clip's run takes at least one cooldown.
    if (startTimerNextTick) _timeAni = Max(_timeAni, WpComp().GetCD(CurWeapon().Get()));
  }

  void AniBegin() override { EntSelf.WeaponHolded ? TrigShoot() : ExitContinus(); }  // no boomerang may be out

  void AniEnd() override {
    if (InitIsInContinus) return;
    const bool goOn = EnterNextPhase || Hero().IsTriggerFire();
    if (!goOn || (CurWeapon() && CurWeapon()->IsCumulateWeapon()) || !EntSelf.WeaponHolded) return ExitContinus();
    EnterNextPhase = false;
    SetContinus(true);
    UpdateNextAttackTime();
  }

 private:
  void TrigShoot() {  // the first shot, and without AllowLongPress each shot
    ReleaseShot();
    PrevEnterPhaseTick = CurFrame();
    // At the first shot, _timeAni is still that of the last time when he was in this state.
    ExitPhaseTime = Now() + Max(_timeAni, 0.2_fp);
  }

  void Attack() {  // each shot of held fire after the first one
    if (!WpComp().CheckMP(CurWeapon().Get()) || !EntSelf.WeaponHolded) return ExitContinus();
    ReleaseShot();
    // While he walks, the view may show the clip of the other direction. Its state is of this class, too.
    if (auto& seen = static_cast<AttackContinus&>(ShownState()); !seen.IsLoopAnim) seen.ShowClip();
    UpdateNextAttackTime();
  }

  void UpdateNextAttackTime() { NextAttackTime = Now() + WpComp().GetCD(CurWeapon().Get()); }

  // false: the caller leaves the state next, and the next Enter() sets all four again.
  void SetContinus(bool continuous) {
    startTimerNextTick = !continuous;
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

  // Some weapons make the hero stronger the longer he shoots, up to GetAddAttrMaxTime(). He loses all of it when he
  // leaves the state, even if he only starts or stops walking.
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
    EntSelf.DataEntity->ApplyOrRevert(more, 1);
    lstEffs.insert(lstEffs.end(), more.begin(), more.end());
  }
  void UnloadAttrs() {
    MaxContinueTime = AttrContinueTime = AttrContinuePastTime = 0;
    EntSelf.DataEntity->ApplyOrRevert(std::exchange(lstEffs, {}), -1);
  }

  const bool InitIsInContinus;  // he walks: IsInContinus is true from the start
  const bool IsLoopAnim;        // false: each Attack() starts the clip again
  bool IsInContinus = false;    // false: he stands, and the clip's first run isn't over
  bool AllowLongPress = true;   // false: the weapon needs a press for each shot
  bool EnterNextPhase = false;  // fire was held during the clip. AniEnd() takes this for held fire
  // Times by Now(). The first two are for held fire, and 0 means that none is due. The third one is for weapons without
  // AllowLongPress.
  FP NextAttackTime;           // the next Attack(), a cooldown after the last one
  FP ContinueFirstAttackTime;  // the first Attack(), at the end of the clip's first run
  FP ExitPhaseTime;            // the state ends, unless fire is pressed before
  int PrevEnterPhaseTick = 0;  // logic frame. In the next two, held fire doesn't set EnterNextPhase
  // For TickAttrs(), in s: how long he has shot, when the bonuses stop growing, and the time since the last bonus.
  FP AttrContinueTime, MaxContinueTime, AttrContinuePastTime;
  std::vector<GoodData> lstEffs;  // all bonuses that TickAttrs() has added
};

// "AttackEnd": the hero recovers from a shot, and can't walk.
class AttackEndHero : public HeroState {
 public:
  AttackEndHero(AnimatorComp& ani, FP speed, Entity& entity)
      : HeroState("AttackEnd", "AttackEnd", ani, speed, entity) {}
  void Enter() override {
    BeginClip();
    EntSelf.BlockMove(BlockReason::Shot);
  }
  void Exit() override {
    HeroState::Exit();
    EntSelf.UnblockMove(BlockReason::Shot);
  }

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

}  // namespace

std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity, AnimatorComp& ani, FP speedPrev, FP speedEnd) {
  // The clips for the way back are those for the way ahead, unless the weapon has its own.
  return {Make<AttackContinus>("AttackPrev", "AttackPrev", ani, speedPrev, entity),
          Make<AttackEndHero>(ani, speedEnd, entity),
          Make<AttackContinus>("FowardAttackPrev", "FowardAttackPrev", ani, 1, entity),
          MakeDirectedSkillState("FowardSkill", entity, ani),
          Make<AttackContinus>("BackAttackPrev", "FowardAttackPrev", ani, 1, entity),
          MakeDirectedSkillState("BackSkill", entity, ani),
          MakeHeroSkillState(entity, ani)};
}
