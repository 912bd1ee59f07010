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

void WorldMgr::SetUpEffect(EffectEntity& effect, const EffectArgs& args) {
  effect.FxID = args.fxID;
  effect.ShapeType = args.shapeType;
  effect.IntervalData = args.intervalData;
  effect.Buffs = args.buffs;
  effect.TargetMask = args.targetMask;
  effect.Caller = Ref(args.caller);
  effect.FollowTarget = args.followTarget;
  effect.DebuffID = args.debuffID;
  effect.ForceResistBullet = args.resistBullet;
  effect.ReboundBullet = args.reboundBullet;
  effect.ExtraHurtMask = args.extraHurtMask;
  effect.FirstHurtDelay = FP(args.firstHurtDelayMs) / 1000;
  effect.IsFromWeapon = args.isFromWeapon;
  if (args.followTarget) {
    effect.FollowOffset = args.offsetPos;
    if (args.caller) effect.MoveSpd = args.caller->MoveSpd;
  }
  effect.ID = IDMgr::GenID();
  effect.transform->SetPosition(args.pos);
  effect.transform->SetRotation(args.rot);
  effect.HittedFxID = args.hittedFxID;
  effect.AutoRelease = args.autoRelease;
  effect.CritDebuffID = args.critDebuffID;
  if (args.AutoDeletLogic >= 1) {
    effect.AutoDeleteLogic = true;
    effect.SetAutoDeletTime(args.AutoDeletLogic);
  }
  effect.EnableHurt = args.enableHurt;
  effect.ExtraHurt = args.extraHurt;
  effect.center = args.center;
  effect.size = args.size;

  // --- its components, body and view
  effect.BindComps();
  effect.BindPhysics(effect.ID);
  effect.BeforeBindView();
  constexpr std::string_view folder = "Effect/";  // may be missing in the path
  ViewUpdates.Add(effect);
  ViewUpdates.QueueEvent(LMEvent_BindEffView{
      .EffPath = args.effPath.starts_with(folder) ? args.effPath : std::string(folder) + args.effPath,
      .Entity = Ref<EffectEntity>(&effect),
      .EffScale = args.effScale,
      .CallerID = args.caller ? args.caller->ID : 0});
  effect.CallAwake();
  AddEntity(effect);
}

Ref<EffectEntity> WorldMgr::CreateEffect(const EffectArgs& args) {
  if (args.shapeType == ShapeType::CIRCLE) return CreateEffect<EffectEntityCircle>(args);
  if (args.shapeType == ShapeType::SECTOR) return CreateEffect<EffectEntitySector>(args);
  return CreateEffect<EffectEntity>(args);
}

Ref<PureEffectEntity> WorldMgr::CreatePureEffect(int fxID, TSVector pos, Entity* caller) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!row) return nullptr;
  return CreateEffect<PureEffectEntity>(
      {.pos = pos, .effPath = std::string(row->sPath), .caller = caller, .fxID = fxID});
}
