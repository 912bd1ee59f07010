// Creates effects: areas that hurt or buff, and effects that are only seen.
#include "battle/entity/entity.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/id_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "shell/events/views.h"

// Copies the arguments into the effect first and runs its first steps last, so that binding and
// CallAwake() already find its ID, place, shape and hurt data set.
void WorldMgr::SetUpEffect(EffectEntity& effect, const EffectArgs& args) {
  effect.ID = IDMgr::GenID();

  // --- place, shape and time
  effect.Caller = Ref(args.caller);
  effect.transform->SetPosition(args.pos);
  effect.transform->SetRotation(args.rot);
  effect.FollowTarget = args.followTarget;
  // Only a follower takes the offset and the caller's speed. Without a caller it keeps the speed
  // it had.
  if (args.followTarget) {
    effect.FollowOffset = args.offsetPos;
    if (args.caller) effect.MoveSpd = args.caller->MoveSpd;
  }
  effect.ShapeType = args.shapeType;
  effect.center = args.center;
  effect.size = args.size;
  // With 0 or less, neither the flag nor the time is touched here.
  if (args.AutoDeletLogic >= 1) {
    effect.AutoDeleteLogic = true;
    effect.SetAutoDeletTime(args.AutoDeletLogic);
  }
  effect.AutoRelease = args.autoRelease;
  effect.FxID = args.fxID;

  // --- what it does to entities
  effect.TargetMask = args.targetMask;
  // Milliseconds become seconds. The conversion to FP comes first, since dividing integers would
  // turn 250 / 1000 into 0 instead of about 0.25.
  effect.FirstHurtDelay = FP(args.firstHurtDelayMs) / 1000;
  effect.IntervalData = args.intervalData;
  effect.EnableHurt = args.enableHurt;
  effect.IsFromWeapon = args.isFromWeapon;
  effect.HittedFxID = args.hittedFxID;
  effect.DebuffID = args.debuffID;
  effect.CritDebuffID = args.critDebuffID;
  effect.Buffs = args.buffs;
  effect.ExtraHurt = args.extraHurt;
  effect.ExtraHurtMask = args.extraHurtMask;
  effect.ForceResistBullet = args.resistBullet;
  effect.ReboundBullet = args.reboundBullet;

  // --- the first steps of its life
  constexpr std::string_view folder = "Effect/";
  // "Effect/Fire" stays as it is, and "Fire" becomes "Effect/Fire". The comparison is
  // case-sensitive.
  const std::string path = args.effPath.starts_with(folder) ? args.effPath : std::string(folder) + args.effPath;
  effect.BindComps();
  effect.BindPhysics(effect.ID);
  effect.BeforeBindView();
  ViewUpdates.Add(effect);
  // The event holds a Ref, which keeps the effect alive while it is queued. A CallerID of 0 means
  // that there is no caller.
  ViewUpdates.QueueEvent(LMEvent_BindEffView{.EffPath = path,
                                             .Entity = Ref<EffectEntity>(&effect),
                                             .EffScale = args.effScale,
                                             .CallerID = args.caller ? args.caller->ID : 0});
  // This runs before AddEntity(), so the effect can't count on being among the world's entities
  // yet.
  effect.CallAwake();
  AddEntity(effect);
}

// The shape picks the class. Shapes other than circle and sector get a plain EffectEntity.
Ref<EffectEntity> WorldMgr::CreateEffect(const EffectArgs& args) {
  if (args.shapeType == ShapeType::CIRCLE) return CreateEffect<EffectEntityCircle>(args);
  if (args.shapeType == ShapeType::SECTOR) return CreateEffect<EffectEntitySector>(args);
  return CreateEffect<EffectEntity>(args);
}

Ref<PureEffectEntity> WorldMgr::CreatePureEffect(int fxID, TSVector pos, Entity* caller) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  // Callers must expect null for an fxID without a row.
  if (!row) return nullptr;
  return CreateEffect<PureEffectEntity>(
      {.pos = pos, .effPath = std::string(row->sPath), .caller = caller, .fxID = fxID});
}
