// The states of the animation machine that others than the machine know, and how all of them are made.
#pragma once

#include <vector>

#include "battle/entity/animator.h"

// Plays whatever clip it is given.
class AniFSMState_raw : public AniFSMState {
 public:
  AniFSMState_raw(AnimatorComp& ani, Entity& entity);
  void Set(AniFSMMachine_entity::RawClip raw);
  void Exit() override;

 protected:
  void AniBegin() override;
  void Aning(FP percent) override;
  void AniEnd() override;

 private:
  AniFSMMachine_entity::RawClip clip;
  bool _isAniEnd = false;
  FP _percent;
};

// charge_states.cpp: the hero charges as long as fire is held. The three charge states (standing, forward, back) hand
// their charge on.
class AniFSMState_cumulateBase : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;
  void SetCumulateTime(FP cumulateTime);  // right after it was entered
  void ExitCumulate();
  static void SwitchEffect(AniFSMState_cumulateBase& stateSrc, AniFSMState_cumulateBase& stateDst);
  void Enter() override;

 private:
  void Tick(FP deltaTime) override;
  void DisposeEff();
  Ref<EffectEntity> CumulateEff;
  bool FullEffectPlayed = false;
  Ref<WeaponData> WpData;
};

// The states of an entity, in the order in which they join its machine.
std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, AnimatorComp& ani, bool hero);
// Those of a hero's attacks (shooting_states.cpp), charges (charge_states.cpp) and melee (melee_states.cpp).
std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity, AnimatorComp& ani, FP speedPrev, FP speedEnd);
Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity, AnimatorComp& ani);
std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakePrepareState(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakeHeroSkillState(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity, AnimatorComp& ani);
