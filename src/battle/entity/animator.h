// The animation clips of a living entity: how long they take, and the requests to the view that shows them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/entity/animation_machine.h"
#include "battle/world/config_mgr.h"

// The numbers of the clips in the files of AnimCfg. States have the same names.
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
  Ref<IAnimatorView> AniView;               // null until the view is bound
  Ref<AniFSMMachine_entity> AniFSMMachine;  // the states. null until the entity wakes

  void BindEntity(BaseEntity& ent) override;
  void CallDestroy() override;
  void InitAnim();  // makes a new AniFSMMachine

  void Play(std::string_view aniName);        // changes to the state aniName, unless the last call had the same name
  void ClearCurAni() { CurAniName.clear(); }  // the next Play() may repeat the last name
  bool ForceState(std::string_view sFsmName) { return AniFSMMachine && AniFSMMachine->ForceState(sFsmName); }
  static bool IsAttacking(std::string_view state);  // also while he charges
  bool IsAttacking() const { return AniFSMMachine && IsAttacking(AniFSMMachine->CurStateName()); }

  // The base clip ("Idle") of a weapon's clip ("GunIdle"). AnimCfg has lengths for base clips only.
  static std::string_view TransferAnimName(std::string_view clipName);
  bool HasClip(std::string_view clipName) const;
  // Seconds. 0: there is no such clip. transfername: takes the length of the base clip.
  FP GetClipLen(std::string_view clipName, bool transfername = true) const;
  void SetClipLen(std::string_view clipName, FP len);  // of the base clip, for this entity alone

  // --- requests to the view
  void SetSpeed(std::string_view aniName, FP speed);
  void CrossFade(std::string_view aniName) { PostPlay(aniName, 0.2f); }  // fades over to the clip within 0.2 s
  void PlayView(std::string_view aniName) { PostPlay(aniName, 0); }
  void StopView(std::string_view aniName);
  void Sample(FP time);                                  // shows the clip as it is after so many seconds
  void SetClipTime(std::string_view clipName, FP time);  // the clip goes on from there

 private:
  void PostPlay(std::string_view aniName, float fadeLen);
  AnimatorConfig clips;                 // a copy, since weapons change the lengths
  std::string CurAniName;               // of the last Play()
  std::vector<std::string> knownClips;  // names for which SetSpeed() was called: see there
};
