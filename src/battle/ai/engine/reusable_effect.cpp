#include "battle/ai/engine/reusable_effect.h"

#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/events/views.h"
#include "shell/post.h"

FP AoeRange(int bulletID, float divisor) {
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID);
  if (const auto range = row ? ParseFloat(row->SAoeRange) : std::nullopt) return FP::FromFloat(*range / divisor);
  Diagnostic::Error("bullet {0} has no range", bulletID);
  return 1;
}

ReusableEffect::ReusableEffect(::Entity& owner, int effectId, FP size)
    : ReusableEffect(owner, effectId > 0 ? CSkillUtil::EffectPath(effectId) : "", size) {}

PureEffectEntity* ReusableEffect::Effect() {
  if (effect || path.empty() || IsDeadOrRemoved(owner)) return effect.Get();
  effect = WorldMgr::Get()->CreateEffect<PureEffectEntity>({.effPath = path, .caller = owner});
  effect->SetActive(false);
  if (size != 1) effect->SetScale(TSVector{size, 1, size});
  owner->DispatchEvent(EntityEvent::RegEffect, 0, {effect});
  return effect.Get();
}

void ReusableEffect::Show(TSVector position, Rotation rotation) {
  PureEffectEntity* const mark = Effect();
  if (!mark) return;
  if (std::exchange(isShown, true)) {
    mark->SetPosition(position);
    mark->transform->SetRotation(rotation);
  } else {
    constexpr int untilHidden = 0;  // in place of a time in ms: shows it until Hide()
    mark->PlayEffect(position, untilHidden, rotation);
  }
}

void ReusableEffect::ShowForMs(int ms, TSVector position, Rotation rotation) {
  PureEffectEntity* const mark = Effect();
  if (!mark) return;
  isShown = false;
  mark->PlayEffect(position, ms, rotation);
}

void ReusableEffect::Hide() {
  // While isShown is true, `effect` isn't null: this object keeps the effect in memory, even if it has ended.
  if (std::exchange(isShown, false)) effect->SetActive(false);
}

// The view of the effect may be created after the first calls. So one call wouldn't be enough.
void ReusableEffect::SetLineSize(TSVector2 lengthAndWidth) {
  if (const PureEffectEntity* const mark = Effect())
    X2MBridge::Post(LMEvent_SetLinePevSize{.View = mark->BaseEntView, .size = lengthAndWidth, .path = "line"});
}
