// The states of the animation machine: two classes that the machine has to know, and the functions that make all
// states.
#pragma once

#include <vector>

#include "battle/entity/animator.h"

// The state "RAW": plays any clip. See AniFSMMachine_entity::PlayAni().
class AniFSMState_raw : public AniFSMState {
 public:
  explicit AniFSMState_raw(Entity& entity);
  void Set(AniFSMMachine_entity::RawClip raw);
  void Exit() override;

 protected:
  void AniBegin() override;
  void Aning(FP percent) override;
  void AniEnd() override;

 private:
  AniFSMMachine_entity::RawClip clip;
  bool _isAniEnd = false;  // the clip was played to its end
  FP _percent;             // the part that has been played, from 0 to 1
};

// "Cumulate" is a charge: the hero charges his weapon as long as fire is held. While he does so, he is in the state
// "Cumulate" if he stands, and in "FowardCumulate" or "BackCumulate" if he walks. When he changes between them, the new
// state takes the charge over (charge_states.cpp).
class AniFSMState_cumulateBase : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;
  void Enter() override;

  // --- called by the machine after a change of the state
  void SetCumulateTime();  // of the entered state: the charge begins, or goes on if CumulatedTime isn't 0
  void ExitCumulate();     // of the left state: the charge has ended
  static void SwitchEffect(AniFSMState_cumulateBase& from, AniFSMState_cumulateBase& to);  // the charge goes on

 private:
  void Tick(FP deltaTime) override;
  void DisposeEff();
  Ref<EffectEntity> CumulateEff;  // shown during the charge. null: none
  bool FullEffectPlayed = false;  // the effect of a full charge comes once for each charge
  Ref<WeaponData> WpData;         // the weapon that is charged. null: none
};

// All states of an entity, in the order of their numbers, which have to be the same on all devices.
std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, bool hero);

// --- parts of MakeStates()
std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity);         // shooting_states.cpp
Ref<AniFSMState> MakeHeroSkillState(Entity& entity);                        // melee_states.cpp
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity);  // melee_states.cpp
Ref<AniFSMState> MakePrepareState(Entity& entity);                          // charge_states.cpp
std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity);             // charge_states.cpp

Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity);  // for AniFSMMachine_roleFire
