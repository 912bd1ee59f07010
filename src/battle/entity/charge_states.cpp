// How a hero charges his weapon. With some weapons he first prepares: "Prepare" if he stands, "FowardPrepare" and
// "BackPrepare" if he walks. If fire is still held at the end of that clip, he charges until it is released, and then
// he attacks.
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

namespace {

// The clip before a charge. If the player releases fire or presses it again meanwhile, a plain attack follows.
class Prepare : public AniFSMState {
 public:
  Prepare(const char* name, const char* cumulateState, Entity& entity)
      : AniFSMState(name, name, entity), cumulateState(cumulateState) {}

  void Enter() override {
    if (!BeginClip()) return;
    if (Name == "Prepare") _timeAni = Time();  // weapons may set the length of this clip
    restartTimerNextTick = true;
    EnterCumulate = true;
    EnterTick = WorldMgr::Get()->CurTick;
    WpData = EntSelf.WeaponComp ? EntSelf.WeaponComp->GetCurWeaponData() : nullptr;
  }

  void Exit() override {
    AniFSMState::Exit();
    EntSelf.IsInCumulateState = false;
  }

 protected:
  void Tick(FP) override {
    const auto* const hero = dynamic_cast<Player*>(&EntSelf);
    if (hero && hero->Input.isInputFire && WorldMgr::Get()->CurTick > EnterTick) EnterCumulate = false;
  }
  void AniEnd() override {
    if (!WpData) {  // a monster, or a hero without a weapon
      Machine->ResumeHistory();
      return;
    }
    const auto& hero = static_cast<Player&>(EntSelf);
    const bool strikes = Name == "Prepare" && WpData->WpType != WeaponType::Gun;
    if (WpData->IsCumulateWeapon() && hero.IsTriggerFire() && EnterCumulate) {
      Machine->ChangeState(cumulateState);
    } else if (strikes) {
      EntSelf.WeaponComp->AttackSword(EntSelf.WeaponComp->GetCurWeaponData().Get());
    } else {
      Machine->ChangeState("AttackPrev");
    }
  }

 private:
  const char* const cumulateState;  // the name of the charge state that follows
  Ref<WeaponData> WpData;           // the weapon in the hero's hand when he entered this state
  bool EnterCumulate = true;        // false: fire was pressed again, and no charge follows
  int EnterTick = 0;                // the logic frame in which the state was entered
};

}  // namespace

Ref<AniFSMState> MakePrepareState(Entity& entity) { return Make<Prepare>("Prepare", "Cumulate", entity); }

std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity) {
  const auto cumulate = [&](const char* name) -> Ref<AniFSMState> {
    return Make<AniFSMState_cumulateBase>(name, name, entity);
  };
  return {cumulate("Cumulate"), Make<Prepare>("FowardPrepare", "FowardCumulate", entity), cumulate("FowardCumulate"),
          Make<Prepare>("BackPrepare", "BackCumulate", entity), cumulate("BackCumulate")};
}

void AniFSMState_cumulateBase::Enter() {
  BeginClip();
  WpData = EntSelf.WeaponComp->GetCurWeaponData();
  if (WpData) WpData->OnActiveCumulate();
}

namespace {

// Shows an effect at the weapon's first muzzle.
Ref<PureEffectEntity> CreateChargeEffect(Entity& hero, const WeaponData& weapon, int fxID) {
  const auto offsets = weapon.GetOffsetPos();
  return hero.CreatePureEffectByID(fxID, hero.transform->GetRotation(), offsets.empty() ? TSVector() : offsets[0]);
}

}  // namespace

void AniFSMState_cumulateBase::SetCumulateTime() {
  StopClipTimer();  // the charge ends when fire is released, and not with the clip
  EntSelf.IsInCumulateState = true;

  // --- the charge goes on from another state, and so does the clip
  if (EntSelf.CumulatedTime > 0) {
    const FP length = GetClipLength(), time = Clamp(EntSelf.CumulatedTime, 0, length);
    Ani.Sample(time);
    if (Speed() <= 0) return;  // the clip has no length
    _timeAni = (length - time) / Speed();
    StartClipTimer();
    return;
  }

  // --- the charge begins
  DisposeEff();
  const auto weapon = EntSelf.WeaponComp->GetCurWeaponData();
  if (!weapon) return;
  if (weapon->GetCumulateFxID() > 0) {
    const auto effect = CreateChargeEffect(EntSelf, *weapon, weapon->GetCumulateFxID());
    if (effect) effect->MoveSpd = EntSelf.MoveSpd;
    CumulateEff = effect;
  }
  if (!weapon->IsCumulateWeapon()) return;
  X2MBridge::Post(LMEvent_CumulateStateChange{.View = EntSelf.EntView,
                                              .IsEnter = true,
                                              .EachTime = weapon->GetCumulateEachTime(),
                                              .GridNum = weapon->GetCumulateGridNum(),
                                              .IsShow = true,
                                              .ForceSet = weapon->GetCumulateShowUIMode() == 1});
}

void AniFSMState_cumulateBase::Tick(FP deltaTime) {
  EntSelf.UpdateCumulateTime(deltaTime);
  if (WpData && !FullEffectPlayed && WpData->ReachCumulateFullTime(EntSelf.CumulatedTime)) {
    FullEffectPlayed = true;
    const int fxID = WpData->GetCumulateFullFxID();
    if (const auto effect = fxID > 0 ? CreateChargeEffect(EntSelf, *WpData, fxID) : nullptr) {
      constexpr int lifeMs = 2000;
      effect->AutoDeleteLogic = true;
      effect->SetAutoDeletTime(lifeMs);
    }
  }
  auto& hero = static_cast<Player&>(EntSelf);  // only heroes have charge states
  CWeaponComp& comp = *EntSelf.WeaponComp;
  const auto weapon = comp.GetCurWeaponData();
  if (!weapon) return;
  comp.UpdateAttackTarget(weapon.Get());
  if (hero.IsTriggerFire()) return;

  // --- fire was released: the hero strikes or shoots
  hero.LastCumulatedTime = hero.CumulatedTime;
  const bool strikes = weapon->WpType != WeaponType::Gun &&
                       weapon->GetLongPressXuliType() != int(LongPressXuliType::CumulateCompleteNoEmit);
  if (strikes) {
    comp.AttackSword(weapon.Get());
  } else {
    Machine->ForceState("AttackPrev");
  }
}

void AniFSMState_cumulateBase::ExitCumulate() {
  DisposeEff();
  const FP charged = std::exchange(EntSelf.CumulatedTime, 0);
  EntSelf.IsInCumulateState = false;
  FullEffectPlayed = false;
  const auto weapon = std::exchange(WpData, nullptr);  // the hero may hold another one by now
  if (!weapon) return;
  if (weapon->IsCumulateWeapon() && weapon->IsDynamicUseCumulateBulletNum()) {  // the charge becomes bullets
    int bullets = weapon->GetCurCumulateGrid(charged);                          // one for each step of the charge
    if (bullets < 1 && weapon->IsDynamicUseCumulateMinBulletNum()) bullets = weapon->DynamicUseCumulateMinBulletNum();
    weapon->UpdateCumulateVal(std::min(bullets, weapon->GetCumulateGridNum()));
  }
  weapon->OnDisableCumulate();
  if (weapon->IsCumulateWeapon()) {
    X2MBridge::Post(
        LMEvent_CumulateStateChange{.View = EntSelf.EntView, .ForceSet = weapon->GetCumulateShowUIMode() == 1});
  }
  constexpr float usualScale = 1;  // a melee weapon was shown larger while it charged
  EntSelf.WeaponComp->SendChangeWeaponScale(*weapon, usualScale);
}

void AniFSMState_cumulateBase::SwitchEffect(AniFSMState_cumulateBase& from, AniFSMState_cumulateBase& to) {
  to.DisposeEff();
  to.CumulateEff = std::exchange(from.CumulateEff, nullptr);
  to.FullEffectPlayed = std::exchange(from.FullEffectPlayed, false);
}

void AniFSMState_cumulateBase::DisposeEff() { EntSelf.DisposeEffect(std::exchange(CumulateEff, nullptr).Get()); }
