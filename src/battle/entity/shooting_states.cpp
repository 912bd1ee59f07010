// The states in which a hero shoots and charges.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/sync/frame_time.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/good_data.h"
#include "shell/events/hud.h"
#include "shell/post.h"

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
  AttackContinus(const char* name, const char* clip, AnimatorComp& ani, FP speed, Entity& entity,
                 bool continuousAtStart, bool loops)
      : HeroState(name, clip, ani, speed, entity), InitIsInContinus(continuousAtStart), IsLoopAnim(loops) {}

  void Enter() override {
    if (!BeginRun()) return;
    IsInContinus = InitIsInContinus;
    NextAttackTime = 0;
    AllowLongPress = WpComp().IsAllowLongPress(CurWeapon().Get());
    ContinueFirstAttackTime = IsInContinus ? Now() + _timeAni : FP(0);
    needUpdateEndTime = !IsInContinus;
    EntSelf.AddEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name != "AttackPrev" || EntSelf.LastCumulatedTime <= 0 || !CurWeapon()) return;
    if (!CurWeapon()->IsAttackCanMove()) EntSelf.AllowMove = false;  // the charge leaves the weapon
  }

  void Exit() override {
    UnloadAttrs();
    WpComp().ShootFuncList.clear();
    HeroState::Exit();
    EntSelf.RemoveEvent(EntityEvent::TrigAttack, {this, &AttackContinus::OnTrigAttack});
    if (Name == "AttackPrev") EntSelf.AllowMove = true;
  }

  void OnFrameTick(FP deltaTime) override {
    const int run = Run();
    HeroState::OnFrameTick(deltaTime);
    if (run != Run()) return;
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
    if (run == Run() && std::exchange(needUpdateEndTime, false)) {
      _timeAni = Max(_timeAni, WpComp().GetCD(CurWeapon().Get()));
      StartRun();
    }
  }

 protected:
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
    if (!IsLoopAnim) ShowClip();
    UpdateNextAttackTime();
  }

  void UpdateNextAttackTime() { NextAttackTime = Now() + WpComp().GetCD(CurWeapon().Get()); }

  void SetContinus(bool continuous) {
    needUpdateEndTime = !continuous;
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
  bool IsInContinus = false, AllowLongPress = true, EnterNextPhase = false, needUpdateEndTime = false;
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
    EntSelf.AllowMove = false;
  }
  void Exit() override {
    HeroState::Exit();
    EntSelf.AllowMove = true;
  }

 protected:
  void AniEnd() override { Machine->ResumeHistory(); }
};

// Before a charge: it begins at the end, when the trigger is still held from the same press.
class Prepare : public HeroState {
 public:
  Prepare(const char* name, const char* cumulateState, AnimatorComp& ani, Entity& entity)
      : HeroState(name, name, ani, 1, entity), cumulateState(cumulateState) {}

  void Enter() override {
    if (!BeginRun()) return;
    if (Name == "Prepare") _timeAni = Time();
    EnterCumulate = restart = true;
    EnterTick = CurFrame();
    WpData = EntSelf.WeaponComp ? CurWeapon() : nullptr;
  }

  void OnFrameTick(FP deltaTime) override {
    const int run = Run();
    HeroState::OnFrameTick(deltaTime);
    if (run != Run()) return;
    const auto* const hero = dynamic_cast<Player*>(&EntSelf);
    if (hero && hero->Input.isInputFire && CurFrame() > EnterTick) EnterCumulate = false;
    if (std::exchange(restart, false)) StartRun();
  }

  void Exit() override {
    HeroState::Exit();
    EntSelf.IsInCumulateState = false;
  }

 protected:
  void AniEnd() override {
    const auto* const hero = dynamic_cast<Player*>(&EntSelf);
    if (!WpData || !hero) {
      Machine->ResumeHistory();
    } else if (WpData->IsCumulateWeapon() && hero->IsTriggerFire() && EnterCumulate) {
      Machine->ChangeState(cumulateState);
    } else if (Name != "Prepare" || WpData->WpType == WeaponType::Gun) {
      Machine->ChangeState("AttackPrev");
    } else {
      WpComp().AttackSword(CurWeapon().Get(), false);
    }
  }

 private:
  const char* const cumulateState;
  Ref<WeaponData> WpData;
  bool EnterCumulate = true, restart = false;
  int EnterTick = 0;
};

}  // namespace

Ref<AniFSMState> MakePrepareState(Entity& entity, AnimatorComp& ani) {
  return Make<Prepare>("Prepare", "Cumulate", ani, entity);
}

std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity, AnimatorComp& ani, FP speedPrev, FP speedEnd) {
  const auto cumulate = [&](const char* name) -> Ref<AniFSMState> {
    return Make<AniFSMState_cumulateBase>(name, name, ani, 1, entity);
  };
  return {Make<AttackContinus>("AttackPrev", "AttackPrev", ani, speedPrev, entity, false, false),
          Make<AttackEndHero>(ani, speedEnd, entity),
          Make<AttackContinus>("FowardAttackPrev", "FowardAttackPrev", ani, 1, entity, true, true),
          MakeDirectedSkillState("FowardSkill", entity, ani),
          Make<AttackContinus>("BackAttackPrev", "FowardAttackPrev", ani, 1, entity, true, false),
          MakeDirectedSkillState("BackSkill", entity, ani),
          MakeHeroSkillState(entity, ani),
          cumulate("Cumulate"),
          Make<Prepare>("FowardPrepare", "FowardCumulate", ani, entity),
          cumulate("FowardCumulate"),
          Make<Prepare>("BackPrepare", "BackCumulate", ani, entity),
          cumulate("BackCumulate")};
}

// --- charging

void AniFSMState_cumulateBase::Enter() {
  BeginRun();
  WpData = EntSelf.WeaponComp->GetCurWeaponData();
  if (WpData) WpData->OnActiveCumulate();
}

namespace {

// An effect of the weapon at the muzzle.
Ref<PureEffectEntity> ChargeEffect(Entity& hero, const WeaponData& weapon, int fxID) {
  const auto offsets = weapon.GetOffsetPos();
  return hero.CreatePureEffectByID(fxID, hero.transform->GetRotation(), offsets.empty() ? TSVector() : offsets[0]);
}

}  // namespace

void AniFSMState_cumulateBase::SetCumulateTime(FP cumulateTime) {
  StopRun();  // it does not end by time
  EntSelf.IsInCumulateState = true;
  if (EntSelf.CumulatedTime > 0) {  // goes on from another charge state
    const FP length = GetClipLength(), time = Clamp(cumulateTime, 0, length);
    Ani.Sample(time);
    if (Speed() <= 0) return;
    _timeAni = (length - time) / Speed();
    StartRun();
    return;
  }
  DisposeEff();
  const auto weapon = EntSelf.WeaponComp->GetCurWeaponData();
  if (!weapon) return;
  if (weapon->GetCumulateFxID() > 0) {
    const auto effect = ChargeEffect(EntSelf, *weapon, weapon->GetCumulateFxID());
    if (effect) effect->MoveSpd = EntSelf.MoveSpd;
    CumulateEff = effect;
  }
  if (!weapon->IsCumulateWeapon()) return;
  X2MBridge::Post(LMEvent_CumulateStateChange{.View = EntSelf.EntView,
                                              .IsEnter = true,
                                              .EachTime = weapon->GetCumulateEachTime(false),
                                              .GridNum = weapon->GetCumulateGridNum(),
                                              .IsShow = true,
                                              .ForceSet = weapon->GetCumulateShowUIMode() == 1});
}

void AniFSMState_cumulateBase::OnFrameTick(FP deltaTime) {
  const int run = Run();
  AniFSMState::OnFrameTick(deltaTime);
  if (run != Run()) return;
  EntSelf.UpdateCumulateTime(deltaTime);
  if (WpData && !FullEffectPlayed && WpData->ReachCumulateFullTime(EntSelf.CumulatedTime)) {
    FullEffectPlayed = true;
    if (WpData->GetCumulateFullFxID() > 0) ChargeEffect(EntSelf, *WpData, WpData->GetCumulateFullFxID());
  }
  auto& hero = static_cast<Player&>(EntSelf);
  CWeaponComp& comp = *EntSelf.WeaponComp;
  const auto weapon = comp.GetCurWeaponData();
  if (!weapon) return;
  comp.UpdateAttackTarget(weapon.Get());
  if (hero.IsTriggerFire()) return;
  hero.LastCumulatedTime = hero.CumulatedTime;
  const bool strikes = weapon->WpType != WeaponType::Gun &&
                       weapon->GetLongPressXuliType() != int(LongPressXuliType::CumulateCompleteNoEmit);
  if (strikes) {
    comp.AttackSword(weapon.Get(), false);
  } else {
    Machine->ForceState("AttackPrev");
  }
}

void AniFSMState_cumulateBase::ExitCumulate(bool onlyEffect) {
  DisposeEff();
  if (onlyEffect) return;
  const FP charged = std::exchange(EntSelf.CumulatedTime, 0);
  EntSelf.IsInCumulateState = false;
  FullEffectPlayed = false;
  const auto weapon = std::exchange(WpData, nullptr);  // it may have left his hand already
  if (!weapon) return;
  if (weapon->IsCumulateWeapon() && weapon->IsDynamicUseCumulateBulletNum()) {
    int bullets = weapon->GetCurCumulateGrid(charged);
    if (bullets < 1 && weapon->IsDynamicUseCumulateMinBulletNum()) bullets = weapon->DynamicUseCumulateMinBulletNum();
    weapon->UpdateCumulateVal(std::min(bullets, weapon->GetCumulateGridNum()));
  }
  weapon->OnDisableCumulate();
  if (weapon->IsCumulateWeapon()) {
    X2MBridge::Post(
        LMEvent_CumulateStateChange{.View = EntSelf.EntView, .ForceSet = weapon->GetCumulateShowUIMode() == 1});
  }
  EntSelf.WeaponComp->SendChangeWeaponScale(*weapon, 1);
}

void AniFSMState_cumulateBase::SwitchEffect(AniFSMState_cumulateBase& stateSrc, AniFSMState_cumulateBase& stateDst) {
  stateDst.DisposeEff();
  stateDst.CumulateEff = std::exchange(stateSrc.CumulateEff, nullptr);
}

void AniFSMState_cumulateBase::DisposeEff() { EntSelf.DisposeEffect(std::exchange(CumulateEff, nullptr).Get()); }
