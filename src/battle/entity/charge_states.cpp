// How a hero charges his weapon. With some weapons he first prepares: "Prepare" if he stands, "FowardPrepare" and
// "BackPrepare" if he walks. If fire is still held at the end of that clip, he charges until it is released, and then
// he attacks. A weapon can also have "Prepare" without a charge.
#include "battle/entity/animation_states.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

namespace {

// The clip before a charge or a plain attack. A plain attack also follows if the player releases fire during the clip,
// or presses it again.
class Prepare : public AniFSMState {
 public:
  Prepare(const char* name, const char* chargeState, Entity& entity)
      : AniFSMState(name, name, entity), chargeState(chargeState) {}

  void Enter() override {
    if (!BeginClip()) return;
    if (!walks) runTime = Time();  // a length from the weapon's row, whatever the speed
    countsFromNextTick = true;
    hasPressedAgain = false;
    entryFrame = WorldMgr::Get()->CurTick;
    weaponAtEntry = EntSelf.WeaponComp ? EntSelf.WeaponComp->GetCurWeaponData() : nullptr;
  }

  void Exit() override {
    AniFSMState::Exit();
    EntSelf.IsInCumulateState = false;
  }

 protected:
  void Tick(FP) override {
    const auto* const hero = dynamic_cast<Player*>(&EntSelf);
    const bool isFirstPress = WorldMgr::Get()->CurTick <= entryFrame;  // it has led to this state
    if (hero && hero->Input.isInputFire && !isFirstPress) hasPressedAgain = true;
  }

  void AniEnd() override {
    if (!weaponAtEntry) {  // a monster, or a hero without a weapon
      Machine->ResumeHistory();
      return;
    }
    const auto& hero = static_cast<Player&>(EntSelf);
    const bool charges = weaponAtEntry->IsCumulateWeapon() && hero.IsTriggerFire() && !hasPressedAgain;
    const bool hasGun = weaponAtEntry->WpType == WeaponType::Gun;
    if (charges) {
      Machine->ChangeState(chargeState);
    } else if (hasGun) {
      Machine->ChangeState("AttackPrev");
    } else if (!EntSelf.WeaponComp->AttackSword(weaponAtEntry.Get())) {  // such as while he is pushed
      Machine->ResumeHistory();
    }
  }

 private:
  const bool walks = Name != "Prepare";
  const char* const chargeState;  // the name of the state that follows
  Ref<WeaponData> weaponAtEntry;  // null: none
  int entryFrame = 0;             // logic frame in which the state was entered
  bool hasPressedAgain = false;   // fire
};

}  // namespace

Ref<AniFSMState> MakePrepareState(Entity& entity) { return Make<Prepare>("Prepare", "Cumulate", entity); }

std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity) {
  const auto charge = [&](const char* name) -> Ref<AniFSMState> { return Make<ChargeState>(name, name, entity); };
  return {charge("Cumulate"), Make<Prepare>("FowardPrepare", "FowardCumulate", entity), charge("FowardCumulate"),
          Make<Prepare>("BackPrepare", "BackCumulate", entity), charge("BackCumulate")};
}

void ChargeState::Enter() {
  BeginClip();
  weaponAtEntry = EntSelf.WeaponComp->GetCurWeaponData();
  if (weaponAtEntry) weaponAtEntry->OnActiveCumulate();
}

namespace {

// Shows an effect at the weapon's first muzzle.
Ref<PureEffectEntity> CreateChargeEffect(Entity& hero, const WeaponData& weapon, int fxID) {
  const auto offsets = weapon.GetOffsetPos();
  return hero.CreatePureEffectByID(fxID, hero.transform->GetRotation(), offsets.empty() ? TSVector() : offsets[0]);
}

// true: the player sees the steps of the charge as cells. false: one bar.
bool ShowsCells(const WeaponData& weapon) { return weapon.GetCumulateShowUIMode() == 1; }

}  // namespace

void ChargeState::BeginOrContinueCharge() {
  EntSelf.IsInCumulateState = true;
  const bool goesOn = EntSelf.CumulatedTime > 0;
  if (goesOn) {  // from another charge state. The clip shows how far the charge has come
    Ani.Sample(Clamp(EntSelf.CumulatedTime, 0, GetClipLength()));
    return;
  }
  EndEffect();
  const auto weapon = EntSelf.WeaponComp->GetCurWeaponData();
  if (!weapon) return;
  if (weapon->GetCumulateFxID() > 0) {
    const auto chargeEffect = CreateChargeEffect(EntSelf, *weapon, weapon->GetCumulateFxID());
    if (chargeEffect) chargeEffect->MoveSpd = EntSelf.MoveSpd;  // it keeps up with him
    effect = chargeEffect;
  }
  if (!weapon->IsCumulateWeapon()) return;
  X2MBridge::Post(LMEvent_CumulateStateChange{.View = EntSelf.EntView,
                                              .IsEnter = true,
                                              .EachTime = weapon->GetCumulateEachTime(),
                                              .GridNum = weapon->GetCumulateGridNum(),
                                              .IsShow = true,
                                              .ForceSet = ShowsCells(*weapon)});
}

void ChargeState::ShowFullCharge() {
  isFullChargeShown = true;
  const int fxID = weaponAtEntry->GetCumulateFullFxID();
  const auto fullEffect = fxID > 0 ? CreateChargeEffect(EntSelf, *weaponAtEntry, fxID) : nullptr;
  if (!fullEffect) return;
  constexpr int lifeMs = 2000;
  fullEffect->AutoDeleteLogic = true;
  fullEffect->SetAutoDeletTime(lifeMs);
}

void ChargeState::Tick(FP deltaTime) {
  EntSelf.UpdateCumulateTime(deltaTime);
  const bool isFull = weaponAtEntry && weaponAtEntry->ReachCumulateFullTime(EntSelf.CumulatedTime);
  if (isFull && !isFullChargeShown) ShowFullCharge();

  auto& hero = static_cast<Player&>(EntSelf);  // only heroes have charge states
  CWeaponComp& comp = *EntSelf.WeaponComp;
  const auto weapon = comp.GetCurWeaponData();  // he may have changed it
  if (!weapon) return;
  comp.UpdateAttackTarget(weapon.Get());
  if (hero.IsTriggerFire()) return;

  // --- fire was released: the hero strikes or shoots. The charge of some melee weapons ends without a strike
  hero.LastCumulatedTime = hero.CumulatedTime;
  const bool strikes = weapon->WpType != WeaponType::Gun &&
                       weapon->GetLongPressXuliType() != int(LongPressXuliType::CumulateCompleteNoEmit);
  if (strikes) {
    comp.AttackSword(weapon.Get());
  } else {
    Machine->ForceState("AttackPrev");
  }
}

void ChargeState::EndCharge() {
  EndEffect();
  const FP chargedTime = std::exchange(EntSelf.CumulatedTime, 0);
  EntSelf.IsInCumulateState = false;
  isFullChargeShown = false;
  const auto weapon = std::exchange(weaponAtEntry, nullptr);
  if (!weapon) return;

  // --- some weapons shoot a bullet for each step of the charge
  if (weapon->IsCumulateWeapon() && weapon->IsDynamicUseCumulateBulletNum()) {
    int bullets = weapon->GetCurCumulateGrid(chargedTime);
    if (bullets < 1 && weapon->IsDynamicUseCumulateMinBulletNum()) bullets = weapon->DynamicUseCumulateMinBulletNum();
    weapon->UpdateCumulateVal(std::min(bullets, weapon->GetCumulateGridNum()));
  }

  // --- what the charge has changed and shown
  weapon->OnDisableCumulate();
  if (weapon->IsCumulateWeapon()) {
    X2MBridge::Post(LMEvent_CumulateStateChange{.View = EntSelf.EntView, .ForceSet = ShowsCells(*weapon)});
  }
  constexpr float usualScale = 1;  // a melee weapon was shown larger while it charged
  EntSelf.WeaponComp->SendChangeWeaponScale(*weapon, usualScale);
}

void ChargeState::TakeEffectsOf(ChargeState& before) {
  EndEffect();
  effect = std::exchange(before.effect, nullptr);
  isFullChargeShown = std::exchange(before.isFullChargeShown, false);
}

void ChargeState::EndEffect() { EntSelf.DisposeEffect(std::exchange(effect, nullptr).Get()); }
