// The states of the animation machine: the two classes that the machine itself uses, and the functions that make all
// states.
#pragma once

#include <vector>

#include "battle/entity/animator.h"

// The state "RAW": plays any clip. See AniFSMMachine_entity::PlayAni().
class RawClipState : public AniFSMState {
 public:
  explicit RawClipState(Entity& entity);
  void Set(AniFSMMachine_entity::RawClip raw);
  void Exit() override;

 protected:
  void AniBegin() override;
  void Aning(FP percent) override;
  void AniEnd() override;

 private:
  AniFSMMachine_entity::RawClip clip;
  bool hasEnded = false;  // the clip was played to its end
  FP playedPart;          // from 0 to 1
};
using AniFSMState_raw = RawClipState;  // old name

// "Cumulate" is a charge: the hero charges his weapon as long as fire is held. While he does so, he is in the state
// "Cumulate" if he stands, and in "FowardCumulate" or "BackCumulate" if he walks. When he changes between them, the new
// state takes the charge over (charge_states.cpp).
class ChargeState : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;
  void Enter() override;

  // --- called by the machine after a change of the state
  void BeginOrContinueCharge();             // of the state that was entered
  void EndCharge();                         // of the state that was left, if no other charge state follows
  void TakeEffectsOf(ChargeState& before);  // the charge goes on in this state

 private:
  void Tick(FP deltaTime) override;
  void ShowFullCharge();
  void EndEffect();
  Ref<EffectEntity> effect;        // shown during the charge. null: none
  bool isFullChargeShown = false;  // the effect of a full charge comes once for each charge
  Ref<WeaponData> weaponAtEntry;   // null: none
};
using AniFSMState_cumulateBase = ChargeState;  // old name

// All states of an entity, in the order of their numbers, which have to be the same on all devices.
std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, bool hero);

// --- parts of MakeStates()
std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity);         // shooting_states.cpp
Ref<AniFSMState> MakeHeroSkillState(Entity& entity);                        // melee_states.cpp
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity);  // melee_states.cpp
Ref<AniFSMState> MakePrepareState(Entity& entity);                          // charge_states.cpp
std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity);             // charge_states.cpp

Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity);  // for AniFSMMachine_roleFire
