// Effects that an entity plays once, or that follow it.
#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "shell/events/effects.h"
#include "shell/post.h"

void Entity::PlayEffect(int fxID) { PlayEffect(fxID, Position(), transform->GetRotation()); }

void Entity::PlayEffect(int fxID, TSVector pos, Rotation rot, float effectScale) {
  // Only a message goes out and nothing is returned, so the caller can't move or remove the effect
  // later. One that has to end with a state needs a Create function.
  X2MBridge::Post(LMEvent_EntityPlayEff{
      .view = EntView, .fxID = fxID, .pos = pos, .rota = rot, .setPos = true, .setRot = true, .scale = effectScale});
}

void Entity::PlayEffectAhead(int fxID, FP distance) {
  // No pos or rota is filled in, just the distance, so the receiver has to work out the place
  // itself.
  X2MBridge::Post(
      LMEvent_EntityPlayEff{.view = EntView, .fxID = fxID, .setPos = true, .fowardDis = distance.ToFloat()});
}

void Entity::PlayHittedEffect(TSVector pos, Rotation rot, int hittedFxID, FP effectScale) {
  if (hittedFxID > 0) PlayEffect(hittedFxID, pos, rot, effectScale.ToFloat());
}

// The arguments for an effect of the table that follows the entity.
static EffectArgs FollowingEffect(Entity& entity, const TFx_fx& fx, Rotation rot, TSVector offset) {
  // pos is where the entity stands now, and the offset goes along separately. The two flags are on
  // only if their cell is exactly 1.
  return {.pos = entity.Position(),
          .rot = rot,
          .offsetPos = offset,
          .effPath = std::string(fx.sPath),
          .caller = &entity,
          .followTarget = true,
          .resistBullet = fx.iForceResistBullet == 1,
          .fxID = fx.iFxID,
          .enableHurt = fx.iEnableHurt == 1};
}

Ref<PureEffectEntity> Entity::CreatePureEffectByPath(const std::string& fxPath, Rotation rot, TSVector offset) {
  // Without a row of the table, fxID, resistBullet and enableHurt keep the defaults of EffectArgs.
  return mWorldMgr->CreateEffect<PureEffectEntity>(
      {.pos = Position(), .rot = rot, .offsetPos = offset, .effPath = fxPath, .caller = this, .followTarget = true});
}

Ref<EffectEntity> Entity::CreateEffectAutoRelease(int fxID, Rotation rot, TSVector offset, int lifeMs) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return nullptr;
  EffectArgs args = FollowingEffect(*this, *fx, rot, offset);
  args.AutoDeletLogic = lifeMs;
  return mWorldMgr->CreateEffect<EffectEntity>(args);
}

Ref<PureEffectEntity> Entity::CreatePureEffectByID(int fxID, Rotation rot, TSVector offset) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  return fx ? mWorldMgr->CreateEffect<PureEffectEntity>(FollowingEffect(*this, *fx, rot, offset)) : nullptr;
}

Ref<EffectEntity> Entity::CreatePhysicEffectByID(int fxID, Rotation rot) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return nullptr;
  const EffectShapeData shape(*fx);
  // The offset comes from the row's shape, not from the caller as in the functions above.
  EffectArgs args = FollowingEffect(*this, *fx, rot, shape.offsetPos);
  args.center = shape.center;
  args.size = {shape.width, shape.height, shape.radius};
  // Masking with 31 keeps the shift below 32, since a longer one is undefined for 32 bits. A cell
  // of 3 gives 1 << 3 = 8, and a cell of 33 wraps round to bit 1, which gives 2.
  const unsigned targetBit = fx->iTargetMaskType & 31;  // the cell has the number of a bit of EffectEntity::Target
  args.targetMask = int(1u << targetBit);
  auto area = mWorldMgr->CreateEffect<EffectEntity>(args);
  area->ThroughEntity = true;  // it stays until the caller removes it
  return area;
}
Ref<EffectEntity> Entity::CreatePhysicEffectByID(int fxID) {
  return CreatePhysicEffectByID(fxID, transform->GetRotation());
}

void Entity::DisposeEffectList(const std::vector<Ref<EffectEntity>>& effs) {
  // The list itself isn't changed: it still holds the removed effects until the caller clears it.
  for (const auto& eff : effs) DisposeEffect(eff.Get());
}
void Entity::DisposeEffect(EffectEntity* eff) {
  // null is allowed, so a caller can pass on what a Create function returned for an unknown id.
  if (eff) eff->RemoveFromWorld();
}
