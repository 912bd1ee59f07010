#include "battle/skill/hero_actions.h"

#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/action_args.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "config/tables/weapons.h"
#include "platform/text.h"

// --- jump

JumpAction::JumpAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 5)) return;
  distance = FloatArg(record, 2);
  isFlash = IntArg(record, 4) > 0;
}

void JumpAction::OnStart(Entity& caller, Skill*, FP) {
  caller.BlockMove(BlockReason::Jump);
  originDir = caller.transform->Forward();
  if (isFlash) caller.SetActive(false);
}

TweenState JumpAction::OnUpdate(Entity& caller, Skill*, FP time) {
  if (!CanAct(caller)) return TweenState::STOPED;  // he won't go on after a revival
  if (!caller.Body() || Duration <= 0) return TweenState::STARTED;
  caller.SelfMoveBy(TSVector{originDir.x, 0, originDir.z} * GetCurrnetDistance(time),
                    {.throughEntity = true, .slipping = false});
  if (caller.MoveComp) caller.MoveComp->InvokePlayerMove();
  return TweenState::STARTED;
}

void JumpAction::OnStop(Entity& caller, Skill*, FP) {
  caller.UnblockMove(BlockReason::Jump);
  if (isFlash) caller.SetActive(true);
}

// --- size

DurationScaleAction::DurationScaleAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 2) || !CheckArg(IntArg(record, 1) > 0)) return;
  Dur = ThousandthsArg(record, 0);
  Scale = ThousandthsArg(record, 1);
}

void DurationScaleAction::OnStart(Entity&, Skill*, FP) {
  CurStartTime = TimerSystem::Get()->AliveTime();
  ScaleChangeOver = false;
}

TweenState DurationScaleAction::OnUpdate(Entity& caller, Skill*, FP) {
  if (ScaleChangeOver) return TweenState::STARTED;
  const FP passed = TimerSystem::Get()->AliveTime() - CurStartTime;
  ScaleChangeOver = passed >= Dur;
  caller.SetScale(ScaleChangeOver ? Scale : 1 + (Scale - 1) * passed / Dur);
  return TweenState::STARTED;
}

void DurationScaleAction::OnStop(Entity& caller, Skill*, FP) { caller.SetScale(1); }

// --- weapon

ReplaceWeaponAction::ReplaceWeaponAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 1)) return;
  const int id = IntArg(record, 0);
  const DataTableMgr& tables = DataTableMgr::Instance();
  const bool isWeapon = tables.Find<TWeapon_Remote>(id) || tables.Find<TWeapon_Near>(id);
  if (CheckArg(isWeapon)) WeaponID = id;
}

void ReplaceWeaponAction::OnStart(Entity& caller, Skill*, FP) {
  if (WeaponID == 0 || !caller.WeaponComp || caller.WeaponComp->IsWeasponReplacing()) return;
  caller.WeaponComp->TmpReplaceWeapon(WeaponID);
  if (!caller.WeaponComp->IsWeasponReplacing()) return;  // a hero without a weapon gets none
  Caller = Ref(&caller);
  if (CMapMgr* const map = CMapMgr::Get()) map->AddEvent(EntityEvent::BeKill, {this, &ReplaceWeaponAction::OnBeKill});
}

void ReplaceWeaponAction::OnBeKill(const std::string&, int, const EventArgs& args) {
  if (Caller && !args.empty() && args[0].Entity<Entity>() == Caller.Get()) RestoreWeapon();
}

void ReplaceWeaponAction::OnStop(Entity& caller, Skill*, FP) {
  if (!Caller) return;
  if (!caller.IsDisposed() && CanAct(caller)) caller.AnimComp->ForceState("Idle");
  RestoreWeapon();
}

void ReplaceWeaponAction::RestoreWeapon() {
  const Ref<Entity> caller = std::exchange(Caller, nullptr);
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(EntityEvent::BeKill, {this, &ReplaceWeaponAction::OnBeKill});
  }
  if (!caller->IsDisposed()) caller->WeaponComp->TmpResumeWeapon();  // a hero who has left has no weapons any more
}

// --- looks

PlayEffectAction::PlayEffectAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 4)) return;
  const int id = ParseInt(StringArg(record, 0)).value_or(0);
  if (CheckArg(bool(CDTMgr::Instance().DT_Fx_Fx.GetItemByID(id)))) FxID = id;
  offset = PositionArg(record, 2);
  FollowTarget = IntArg(record, 3) > 0;
}

void PlayEffectAction::OnStart(Entity& caller, Skill*, FP) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);
  if (!fx) return;
  effectEntity = WorldMgr::Get()->CreateEffect({.pos = caller.Position(),
                                                .rot = caller.transform->GetRotation(),
                                                .offsetPos = offset,
                                                .effPath = std::string(fx->sPath),
                                                .caller = &caller,
                                                .followTarget = FollowTarget,
                                                .enableHurt = false});
  if (fx->iScale >= 1) effectEntity->SetScale(FP(fx->iScale) / 1000);
}

void PlayEffectAction::OnStop(Entity&, Skill*, FP) {
  if (const auto effect = std::exchange(effectEntity, nullptr)) effect->RemoveFromWorld();
}

PlayModelAction::PlayModelAction(const ActionRecord& record) : SkillAction(record) {
  if (HasArgs(record, 2)) actionName = StringArg(record, 0);
}

void PlayModelAction::OnStart(Entity& caller, Skill*, FP) {
  if (!actionName.empty() && CanAct(caller)) caller.AnimComp->Play(actionName);
}

void PlayModelAction::OnClean(Entity& caller, Skill*) {
  if (actionName.empty() || caller.IsDisposed()) return;
  if (CanAct(caller)) {
    caller.AnimComp->Play("Idle");
  } else {
    caller.AnimComp->ClearCurAni();  // otherwise the next Play() of this clip would do nothing
  }
}
