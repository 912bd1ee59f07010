// The states of the animation machine: two classes that the machine has to know, and the functions that make the
// others.
#pragma once

#include <vector>

#include "battle/entity/animator.h"

// The state "RAW": plays any clip. See AniFSMMachine_entity::PlayAni().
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
  bool _isAniEnd = false;  // the clip was played to its end
  FP _percent;             // the part that has been played, from 0 to 1
};

// The states "Cumulate" (the hero stands), "FowardCumulate" and "BackCumulate": he charges his weapon as long as fire
// is held. If he starts, stops or turns meanwhile, the next state takes the charge over (charge_states.cpp).
class AniFSMState_cumulateBase : public AniFSMState {
 public:
  using AniFSMState::AniFSMState;
  // The machine calls these after each change of the state.
  void SetCumulateTime(FP cumulateTime);  // this state was entered. cumulateTime: s that he has charged already
  void ExitCumulate();                    // the charge has ended
  static void SwitchEffect(AniFSMState_cumulateBase& stateSrc, AniFSMState_cumulateBase& stateDst);  // takes it over
  void Enter() override;

 private:
  void Tick(FP deltaTime) override;
  void DisposeEff();
  Ref<EffectEntity> CumulateEff;
  bool FullEffectPlayed = false;  // once for each charge
  Ref<WeaponData> WpData;         // the weapon that charges. null: none does
};

// All states of an entity, in the order of their numbers, which have to be the same on all devices.
std::vector<Ref<AniFSMState>> MakeStates(Entity& entity, AnimatorComp& ani, bool hero);
// A hero's shots (shooting_states.cpp), charges (charge_states.cpp) and melee (melee_states.cpp). Speeds: from his row.
std::vector<Ref<AniFSMState>> MakeHeroAttackStates(Entity& entity, AnimatorComp& ani, FP speedPrev, FP speedEnd);
Ref<AniFSMState> MakeRoleFireWindUp(Entity& entity, AnimatorComp& ani);
std::vector<Ref<AniFSMState>> MakeChargeStates(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakePrepareState(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakeHeroSkillState(Entity& entity, AnimatorComp& ani);
Ref<AniFSMState> MakeDirectedSkillState(const char* name, Entity& entity, AnimatorComp& ani);
