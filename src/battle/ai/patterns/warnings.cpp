#include "battle/ai/patterns/warnings.h"

#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/sync/frame_time.h"
#include "battle/world/physics_objects.h"
#include "shell/events/effects.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

void AIBehavior_EarlyWarning::Initialize() {
  AIBehavior_move::Initialize();
  fTimePassed = 0;
  for (const auto& marker : AWarning) {
    if (marker) X2MBridge::Post(LMEvent_Warning{.awrning = marker->BaseEntView, .isTrue = isTrue});
  }
}

EAIBehaviorState AIBehavior_EarlyWarning::FrameTick(FP) {
  fTimePassed += LogicFrameDeltaFP;
  return fTimePassed > fTimeMax ? SUCCESS : RUNNING;
}

void AIBehavior_move110010Warning::Initialize() {
  AIBehavior_move::Initialize();
  startTime = Now();
  warningEff.Hide();
  const CustomTSTransform& at = *Entity->transform;
  warningEff.Show(at.Position() + at.Forward() * offsetZ + TSVector{0, 0.2_fp, 0}, 0, at.GetRotation());
}

EAIBehaviorState AIBehavior_move110010Warning::FrameTick(FP) {
  if (const PureEffectEntity* const line = warningEff.Effect()) {  // its view may come late
    const FP share = grows ? Min((Now() - startTime) / duration, 1) : FP(1);
    X2MBridge::Post(LMEvent_SetLinePevSize{
        .View = line->BaseEntView, .size = {warningSize.x * share, warningSize.y}, .path = "line"});
  }
  if (startTime + duration >= Now()) return RUNNING;
  warningEff.Hide();
  return SUCCESS;
}
