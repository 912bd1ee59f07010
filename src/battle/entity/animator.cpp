/*
 * Keeps an entity's own copy of its clip lengths, filters requests to change its animation state,
 * and turns requests to show clips into events for the view. BindEntity() fills the clips and
 * InitAnim() makes the state machine; until both have happened, Play() returns without effect.
 * Play() goes to the machine, whereas PostPlay(), StopView(), Sample(), SetSpeed() and
 * SetClipTime() post to the view and leave the machine alone. Lengths are read and written by base
 * name, except in GetOwnClipLen().
 */
#include "battle/entity/animator.h"

#include <algorithm>

#include "battle/entity/entity.h"
#include "battle/world/config_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/views.h"
#include "shell/post.h"

// In the order of EAnimDefine.
static constexpr std::string_view clipNames[] = {"Raw",
                                                 "Idle",
                                                 "Run",
                                                 "Hitted",
                                                 "Dizzy",
                                                 "Dead",
                                                 "AttackPrev",
                                                 "FowardAttackPrev",
                                                 "AttackEnd",
                                                 "Skill",
                                                 "FowardSkill",
                                                 "SkillEnd",
                                                 "Call",
                                                 "Continuous",
                                                 "JumpPrev",
                                                 "JumpEnd",
                                                 "Fell",
                                                 "BackAttackPrev",
                                                 "BackSkill",
                                                 "Victory",
                                                 "Defeat",
                                                 "Prepare",
                                                 "Cumulate",
                                                 "FowardPrepare",
                                                 "FowardCumulate",
                                                 "BackPrepare",
                                                 "BackCumulate",
                                                 "Skill01",
                                                 "Skill02",
                                                 "Skill03",
                                                 "Skill04",
                                                 "Skill05"};

std::string_view NameOf(EAnimDefine clip) {
  // A negative number becomes a huge std::size_t, so one comparison rejects both ends: 31 gives
  // "Skill05", while 32 and -1 give "".
  return std::size_t(clip) < std::size(clipNames) ? clipNames[std::size_t(clip)] : "";
}

void AnimatorComp::BindEntity(BaseEntity& ent) {
  BaseComponent::BindEntity(ent);
  if (const auto config = ConfigMgr::Get().GetAnimatorCfg(ent.IDType)) {
    clips = *config;
  } else {
    // clips stays as it was. On a new component it is empty, so Play() does nothing and the
    // lengths are 0.
    Diagnostic::Error("[AnimatorComp] BindEntity GetAnimatorCfg == null");
  }
}

void AnimatorComp::InitAnim() {
  if (AniFSMMachine) AniFSMMachine->Terminate();  // otherwise the old and the new machine would tick
  auto* const entity = dynamic_cast<Entity*>(mEntity);
  if (!entity) return;
  AniFSMMachine = Make<AniFSMMachine_entity>(*entity);
  AniFSMMachine->Initialize();
}

void AnimatorComp::CallDestroy() {
  // The reference stays set after this, so a test for null doesn't tell whether the machine still
  // runs.
  if (AniFSMMachine) AniFSMMachine->Terminate();
}

void AnimatorComp::Play(std::string_view aniName) {
  // The comparison is with the last accepted name, not with the machine's present state. If "Idle"
  // was played last and ForceState("Dead") followed, Play("Idle") is dropped until ClearCurAni()
  // or a Play() of another clip.
  if (!AniFSMMachine || clips.empty() || aniName == CurAniName) return;
  // The full name has to be in the list, since TransferAnimName() isn't applied here. An unknown
  // name leaves CurAniName alone, so a repeated call logs again.
  if (!HasClip(aniName)) {
    Diagnostic::Error("[AnimatorComp] Play ani not exist, aniName = {0} id:{1}", aniName,
                      mEntity ? mEntity->IDType : 0);
    return;
  }
  CurAniName = aniName;  // even if the machine refuses the state, so that a call in each frame asks only once
  AniFSMMachine->ChangeState(aniName);
}

// The clips of weapons have the name of their base clip in them: "GunIdle" has "Idle". Longer names come first in this
// list, since "MofaFowardAttackPrev" also has "AttackPrev" in it.
std::string_view AnimatorComp::TransferAnimName(std::string_view clipName) {
  // The first entry found anywhere in the name wins. "Skill01" and "SkillEnd" both become "Skill",
  // while "AttackEnd" matches none and comes back whole. In that case the result points into the
  // caller's text, which has to outlive it.
  for (const std::string_view base : {"Idle", "Run", "FowardAttackPrev", "FowardSkill", "BackAttackPrev", "BackSkill",
                                      "AttackPrev", "Skill", "FowardPrepare", "BackPrepare", "Prepare"}) {
    if (clipName.find(base) != clipName.npos) return base;
  }
  return clipName;
}

bool AnimatorComp::HasClip(std::string_view clipName) const {
  return std::ranges::find(clips, clipName, &AnimInfo::name) != clips.end();
}

// For "Skill01" this gives the length of "Skill", and GetOwnClipLen() that of "Skill01" itself.
FP AnimatorComp::GetClipLen(std::string_view clipName) const { return GetOwnClipLen(TransferAnimName(clipName)); }
FP AnimatorComp::GetOwnClipLen(std::string_view clipName) const {
  const auto clip = std::ranges::find(clips, clipName, &AnimInfo::name);
  return clip != clips.end() ? clip->length : FP(0);
}

void AnimatorComp::SetClipLen(std::string_view clipName, FP len) {
  for (AnimInfo& clip : clips) {
    // The given name is reduced and the stored one isn't: "GunIdle" changes the entry "Idle".
    // Without an entry of the base name, nothing changes.
    if (clip.name == TransferAnimName(clipName)) clip.length = len;
  }
}

void AnimatorComp::SetSpeed(std::string_view aniName, FP speed) {
  // The speed goes to the view alone. clips keeps its lengths, so GetClipLen() gives the same
  // value before and after.
  X2MBridge::Post(LMEvent_AniSetSpeed{.View = AniView, .AniName = std::string(aniName), .Speed = speed.ToFloat()});
}

void AnimatorComp::PostPlay(std::string_view aniName, float fadeSeconds) {
  // The event has its own copy of the name, so it doesn't depend on the caller's text.
  X2MBridge::Post(LMEvent_AniPlay{.View = AniView,
                                  .AniName = std::string(aniName),
                                  .FadeLen = fadeSeconds,
                                  .EntView = mEntity ? mEntity->BaseEntView : nullptr});
}

void AnimatorComp::StopView(std::string_view aniName) {
  if (mEntity && mEntity->IsDisposed()) return;  // the view may show another entity by now
  X2MBridge::Post(LMEvent_AniStop{
      .View = AniView, .AniName = std::string(aniName), .EntView = mEntity ? mEntity->BaseEntView : nullptr});
}

void AnimatorComp::Sample(FP time) { X2MBridge::Post(LMEvent_AniSample{.View = AniView, .Time = time}); }
void AnimatorComp::SetClipTime(std::string_view clipName, FP time) {
  X2MBridge::Post(LMEvent_SetClipTime{.View = AniView, .Time = time.ToFloat(), .ClipName = std::string(clipName)});
}
