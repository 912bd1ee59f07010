// Actions of an active skill that attack. Melee weapons use SkillHitAction, too, for each hit of a swing.
#include "battle/skill/attack_actions.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/buff_mgr.h"
#include "battle/entity/entity.h"
#include "battle/entity/wall_sliding.h"
#include "battle/skill/action_args.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/app/layers.h"

// --- hit

SkillHitAction::SkillHitAction(const ActionRecord& record) : SkillAction(record) {
  constexpr std::size_t argCount = 6;  // only the first one is used, but without the others the record is damaged
  // With fewer arguments, FxID and hitEffectName keep their initial values, and nothing is logged
  // here.
  if (record.Args.size() < argCount) return;
  FxID = ParseInt(StringArg(record, 0)).value_or(0);
  // An ID without a row in the effects table leaves hitEffectName as it was, while FxID keeps the
  // parsed number.
  if (const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID)) hitEffectName = row->sPath;
}

void SkillHitAction::OnStart(Entity& caller) {
  // The area begins at .pos, and then follows the caller at .offsetPos. With .isFromWeapon, its hits are melee attacks.
  area = WorldMgr::Get()->CreateEffect({.pos = caller.Position() + caller.GetOffsetPos(offsetPos),
                                        .center = caller.GetOffsetPos(center),
                                        .size = {skillShape.Width, skillShape.Height, skillShape.Radius},
                                        .rot = caller.transform->GetRotation(),
                                        .offsetPos = offsetPos,
                                        .effPath = hitEffectName,
                                        .caller = &caller,
                                        .effScale = TSVector::one * Scale,
                                        .followTarget = true,
                                        .autoRelease = AutoRelease,
                                        .hittedFxID = hittedFxID,
                                        .shapeType = skillShape.shapeType,
                                        .targetMask = TargetMask,
                                        .debuffID = DebuffID,
                                        .resistBullet = ResistBullet,
                                        .fxID = FxID,
                                        .reboundBullet = ReboundBullet,
                                        .critDebuffID = CritDebuffID,
                                        .isFromWeapon = true});
  // Set after CreateEffect() because it isn't among the arguments above. HurtByTouch() reads it at
  // each touch: if false, the first enemy touched ends the area, even before OnStop().
  area->ThroughEntity = ThroughEntity;
}

void SkillHitAction::OnStop(Entity&) {
  // No lifetime is passed to CreateEffect(), so the area is removed here. The member is emptied
  // before the removal, so a second stop finds null and does nothing.
  if (const auto ended = std::exchange(area, nullptr)) ended->RemoveFromWorld();
}

// --- bullets from the sky

CallBulletAction::CallBulletAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 6)) return;
  BulletNum = IntArg(record, 0);
  BulletID = IntArg(record, 1);
  // Milliseconds in the record: 200 becomes 0.2 s between two bullets.
  BulletInterval = ThousandthsArg(record, 3);
  TargetSearchRange = ThousandthsArg(record, 4);
  DefaultRange = ThousandthsArg(record, 5);
  const bool isBullet = bool(CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(BulletID));
  // With an unknown bullet or too many of them, the count becomes 0, so the loop in OnStart()
  // makes no timers.
  if (!CheckArg(isBullet && BulletNum <= MaxPerAction)) BulletNum = 0;
}

void CallBulletAction::OnStart(Entity& caller) {
  // Taken once, so all bullets of this action start from the same point, even if the caller walks
  // on meanwhile.
  const TSVector sky = caller.Position() + TSVector{25, 25, 0};  // out of sight
  for (int i = 0; i < BulletNum; ++i) {
    // Bullet i waits i intervals: with 3 bullets and 0.2 s, the delays are 0, 0.2 and 0.4 s. The
    // references in the lambda keep the action and the shooter in memory until then.
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), shooter = Ref<Entity>(&caller), sky](FP) {
          // The shooter may have died or left the world during the delay. Whether the skill still
          // runs isn't checked.
          if (!IsDeadOrRemoved(shooter.Get())) self->Shoot(*shooter, sky);
        },
        BulletInterval * i);
  }
}

void CallBulletAction::Shoot(Entity& caller, TSVector sky) const {
  const auto bullet = WorldMgr::Get()->BulletCreater().GenerateBullet(
      {.EntSelf = &caller, .BulletID = BulletID, .pos = sky, .faceTarget = false});
  bullet->EnableMoving(false);  // a bullet that flies straight stays in the sky
  bullet->SetPosition(sky);
  // Looked up for each bullet when it is shot, so later bullets can aim at another monster or at a
  // new place.
  bullet->SetEndPos(FindTargetPos(caller));
}

// Takes the first monster of the list within TargetSearchRange, or else the point DefaultRange in
// front of the caller.
TSVector CallBulletAction::FindTargetPos(Entity& caller) const {
  const TSVector position = caller.Position();
  const auto monsters = WorldMgr::Get()->GetRoundMonstersByPos(position, TargetSearchRange, &caller);
  const TSVector target =
      monsters.empty() ? position + caller.GetOffsetPos({0, 0, DefaultRange}) : monsters[0]->Position();
  // The height is the caller's, whatever the target's is: a monster at height 2 is aimed at on
  // height 0 if the caller stands there.
  return {target.x, position.y, target.z};
}

// --- buff, charge

AddBuffAction::AddBuffAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 1)) return;
  const int id = ParseInt(StringArg(record, 0)).value_or(0);
  // Text that isn't a number counts as ID 0. If the buff doesn't exist, buffID isn't changed.
  if (CheckArg(CBuffMgr::Exists(id))) buffID = id;
}
void AddBuffAction::OnStart(Entity& caller) {
  if (buffID != 0) caller.AddBuff(buffID);
}

ChargeAction::ChargeAction(const ActionRecord& record) : SkillAction(record) {
  // Used as it stands, not divided by 1000 like the ranges of CallBulletAction.
  if (HasArgs(record, 4)) distance = FloatArg(record, 2);
}

// Constant acceleration from rest, chosen so that the whole distance is covered exactly at
// Duration. For 6 m in 2 s it is 3, which gives 1.5 m after 1 s and 6 m after 2 s. Duration must
// not be 0.
FP ChargeAction::DistanceAfter(FP time) const {
  const FP acceleration = distance * 2 / (Duration * Duration);
  return acceleration * time * time / 2;
}

void ChargeAction::OnStart(Entity& caller) {
  start = caller.Position();
  direction = caller.transform->Forward();  // he may turn during the run: to a target that he has passed
}

TweenState ChargeAction::OnUpdate(Entity& caller, FP time) {
  if (!CanAct(caller)) return TweenState::STOPED;  // he won't go on after a revival
  // Keeps DistanceAfter() from dividing by zero. The action goes on running, but doesn't move the
  // caller.
  if (!caller.Body() || Duration <= 0) return TweenState::STARTED;
  // Measured from the planned point on the line to where the caller really is, so errors don't add
  // up. If a wall held him back by 0.5 m, the next step includes these 0.5 m.
  const TSVector step = start + direction * DistanceAfter(time) - caller.Position();
  constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  caller.SetPosition(caller.Position() + MoveUtil::GetMoveDelta(caller, caller.Position(), step, walls));
  caller.IsMovedBySkill = true;
  return TweenState::STARTED;
}
