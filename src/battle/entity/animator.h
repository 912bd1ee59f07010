// The clips of a living entity: how long they take, and what the view is asked to show of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/entity/animation_machine.h"
#include "battle/world/config_mgr.h"

// The clips that the animation files number, and the states of the same names.
enum class EAnimDefine {
  Raw,
  Idle,
  Run,
  Hitted,
  Dizzy,
  Dead,
  AttackPrev,
  FowardAttackPrev,
  AttackEnd,
  Skill,
  FowardSkill,
  SkillEnd,
  Call,
  Continuous,
  JumpPrev,
  JumpEnd,
  Fell,
  BackAttackPrev,
  BackSkill,
  Victory,
  Defeat,
  Prepare,
  Cumulate,
  FowardPrepare,
  FowardCumulate,
  BackPrepare,
  BackCumulate,
  Skill01,
  Skill02,
  Skill03,
  Skill04,
  Skill05
};
std::string_view NameOf(EAnimDefine clip);  // "" for a number without a name

class AnimatorComp : public BaseComponent {
 public:
  Ref<IAnimatorView> AniView;               // none until the view is bound
  Ref<AniFSMMachine_entity> AniFSMMachine;  // from the moment its entity wakes

  void BindEntity(BaseEntity& ent) override;
  void CallDestroy() override;
  void InitAnim();

  void Play(std::string_view aniName);       // a clip of the entity, once
  void ForgetClip() { CurAniName.clear(); }  // Play plays it again
  bool ForceState(std::string_view sFsmName) { return AniFSMMachine && AniFSMMachine->ForceState(sFsmName); }
  static bool IsAttacking(std::string_view state);
  bool IsAttacking() const { return AniFSMMachine && IsAttacking(AniFSMMachine->CurStateName()); }

  // A weapon's clip ("GunIdle") has the length of its base clip ("Idle").
  static std::string_view TransferAnimName(std::string_view clipName);
  bool HasClip(std::string_view clipName) const;
  FP GetClipLen(std::string_view clipName, bool transfername = true) const;
  void SetClipLen(std::string_view clipName, FP len);

  // --- requests to the view
  void SetSpeed(std::string_view aniName, FP speed);
  void CrossFade(std::string_view aniName) { PostPlay(aniName, 0.2f); }
  void PlayView(std::string_view aniName) { PostPlay(aniName, 0); }
  void StopView(std::string_view aniName);
  void Sample(FP time);
  void SetClipTime(std::string_view clipName, FP time);

 private:
  void PostPlay(std::string_view aniName, float fadeLen);
  AnimatorConfig clips;  // its own: weapons change their lengths
  std::string CurAniName;
  std::vector<std::string> knownClips;  // whose speed the view has been told
};
