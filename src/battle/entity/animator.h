// The animation clips of a living entity: how long they take, and the requests to the view that shows them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/entity/animation_machine.h"
#include "battle/world/config_mgr.h"

// The clips by their numbers in the files of AnimCfg. The animation states have the same names, which
// animation_machine.h explains.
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
  Ref<IAnimatorView> AniView;               // shows the clips. null until the view is bound
  Ref<AniFSMMachine_entity> AniFSMMachine;  // the animation states. null before the entity's CallAwake()

  void BindEntity(BaseEntity& ent) override;
  void CallDestroy() override;
  void InitAnim();  // makes a new AniFSMMachine

  // --- changes of the animation state
  void Play(std::string_view aniName);        // calls ChangeState(), unless the last call had the same name
  void ClearCurAni() { CurAniName.clear(); }  // the next Play() may have the same name as the last one
  bool ForceState(std::string_view sFsmName) { return AniFSMMachine && AniFSMMachine->ForceState(sFsmName); }
  static bool IsAttacking(std::string_view state);  // a state of an attack or of a charge
  bool IsAttacking() const { return AniFSMMachine && IsAttacking(AniFSMMachine->CurStateName()); }

  // --- lengths of clips, in s. AnimCfg has lengths for base clips ("Idle"), and not for those of weapons ("GunIdle")
  static std::string_view TransferAnimName(std::string_view clipName);  // the base clip
  bool HasClip(std::string_view clipName) const;
  FP GetClipLen(std::string_view clipName) const;      // of the base clip. 0: there is none
  FP GetOwnClipLen(std::string_view clipName) const;   // of exactly this clip. 0: there is none
  void SetClipLen(std::string_view clipName, FP len);  // of the base clip, for this entity alone

  // --- requests to the view, which only plays clips
  void SetSpeed(std::string_view aniName, FP speed);
  void CrossFade(std::string_view aniName) { PostPlay(aniName, 0.2f); }  // fades over to the clip within 0.2 s
  void PlayView(std::string_view aniName) { PostPlay(aniName, 0); }
  void StopView(std::string_view aniName);
  void Sample(FP time);                                  // shows the present clip as it looks at this time (s)
  void SetClipTime(std::string_view clipName, FP time);  // the clip goes on from this time (s)

 private:
  void PostPlay(std::string_view aniName, float fadeSeconds);
  AnimatorConfig clips;    // of AnimCfg. A copy, since weapons change the lengths
  std::string CurAniName;  // of the last Play()
};
