// Actions of an active skill that move its hero, or change his size, weapon or looks for a while.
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
  // If the check fails, the fields keep their defaults from the header, and the hero stays
  // visible.
  if (!HasArgs(record, 5)) return;
  distance = FloatArg(record, 2);
  isInvisible = IntArg(record, 4) > 0;
}

// The direction is taken once, so a hero who turns during the dash still goes the way he looked at
// its start.
void JumpAction::OnStart(Entity& caller) {
  caller.BlockMove(BlockReason::Jump);
  direction = caller.transform->Forward();
  if (isInvisible) caller.SetActive(false);
}

TweenState JumpAction::OnUpdate(Entity& caller, FP time) {
  if (!CanAct(caller)) return TweenState::STOPED;  // he won't go on after a revival
  // StepAt() divides by Duration, so a Duration of 0 must not get past this line. The action goes
  // on without moving him.
  if (!caller.Body() || Duration <= 0) return TweenState::STARTED;
  // The step grows with the time: for a distance of 6 m and a Duration of 0.5 s, it is 3 m at 0.25
  // s and 6 m at 0.5 s. Without y, looking up or down doesn't lift or sink him.
  caller.SelfMoveBy(TSVector{direction.x, 0, direction.z} * StepAt(time), {.throughEntity = true, .slipping = false});
  caller.IsMovedBySkill = true;
  if (caller.MoveComp) caller.MoveComp->InvokePlayerMove();
  return TweenState::STARTED;
}

// Takes back what OnStart() did, so the BlockReason has to be the same in both.
void JumpAction::OnStop(Entity& caller) {
  caller.UnblockMove(BlockReason::Jump);
  if (isInvisible) caller.SetActive(true);
}

// --- size

DurationScaleAction::DurationScaleAction(const ActionRecord& record) : SkillAction(record) {
  // With a size of 0 or less, fullSize stays 1, and the hero keeps his usual size.
  if (!HasArgs(record, 2) || !CheckArg(IntArg(record, 1) > 0)) return;
  growTime = ThousandthsArg(record, 0);
  fullSize = ThousandthsArg(record, 1);
}

void DurationScaleAction::OnStart(Entity&) {
  beganAt = TimerSystem::Get()->AliveTime();
  // A flag left over from an earlier run would make OnUpdate() return before it scales anything.
  hasFullSize = false;
}

TweenState DurationScaleAction::OnUpdate(Entity& caller, FP) {
  if (hasFullSize) return TweenState::STARTED;
  const FP passed = TimerSystem::Get()->AliveTime() - beganAt;
  // This test comes before the division below: with a growTime of 0, he has the full size at once,
  // and nothing is divided by 0.
  hasFullSize = passed >= growTime;
  // Grows evenly from 1. With a fullSize of 2 and a growTime of 0.5 s, the scale after 0.25 s is 1
  // + 1 * 0.25 / 0.5 = 1.5. A late frame can't overshoot, as it sets fullSize itself.
  caller.SetScale(hasFullSize ? fullSize : 1 + (fullSize - 1) * passed / growTime);
  return TweenState::STARTED;
}

void DurationScaleAction::OnStop(Entity& caller) { caller.SetScale(1); }

// --- weapon

ReplaceWeaponAction::ReplaceWeaponAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 1)) return;
  const int id = IntArg(record, 0);
  const DataTableMgr& tables = DataTableMgr::Instance();
  // The id may be in either of the two weapon tables. If it is in neither, weaponID stays 0, and
  // OnStart() does nothing.
  const bool isWeapon = tables.Find<TWeapon_Remote>(id) || tables.Find<TWeapon_Near>(id);
  if (CheckArg(isWeapon)) weaponID = id;
}

void ReplaceWeaponAction::OnStart(Entity& caller) {
  // If his weapon is already replaced, holder stays null. So OnStop() of this action won't end a
  // replacement that it didn't begin.
  if (weaponID == 0 || !caller.WeaponComp || caller.WeaponComp->IsWeasponReplacing()) return;
  caller.WeaponComp->TmpReplaceWeapon(weaponID);
  if (!caller.WeaponComp->IsWeasponReplacing()) return;  // a hero without a weapon gets none
  holder = Ref(&caller);
  if (CMapMgr* const map = CMapMgr::Get()) map->AddEvent(EntityEvent::BeKill, {this, &ReplaceWeaponAction::OnBeKill});
}

// The map reports the deaths of others too, hence the comparison with holder.
void ReplaceWeaponAction::OnBeKill(const std::string&, int, const EventArgs& args) {
  if (holder && !args.empty() && args[0].Entity<Entity>() == holder.Get()) RestoreWeapon();
}

void ReplaceWeaponAction::OnStop(Entity& caller) {
  // Null if OnStart() replaced nothing, or if his death has already brought the weapon back.
  if (!holder) return;
  if (!caller.IsDisposed() && CanAct(caller)) caller.AnimComp->ForceState("Idle");
  RestoreWeapon();
}

// Needs a holder; both callers check that. It is emptied first, so the weapon is given back once
// for each replacement, whichever of death and OnStop() comes first.
void ReplaceWeaponAction::RestoreWeapon() {
  const Ref<Entity> hero = std::exchange(holder, nullptr);
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(EntityEvent::BeKill, {this, &ReplaceWeaponAction::OnBeKill});
  }
  if (!hero->IsDisposed()) hero->WeaponComp->TmpResumeWeapon();  // a hero who has left has no weapons any more
}

// --- looks

PlayEffectAction::PlayEffectAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 4)) return;
  // Text that is no number counts as id 0.
  const int id = ParseInt(StringArg(record, 0)).value_or(0);
  if (CheckArg(bool(CDTMgr::Instance().DT_Fx_Fx.GetItemByID(id)))) effectID = id;
  offset = PositionArg(record, 2);
  followsHero = IntArg(record, 3) > 0;
}

void PlayEffectAction::OnStart(Entity& caller) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effectID);
  // Without a row in the table, effect stays null, and OnStop() has nothing to remove.
  if (!fx) return;
  effect = WorldMgr::Get()->CreateEffect({.pos = caller.Position(),
                                          .rot = caller.transform->GetRotation(),
                                          .offsetPos = offset,
                                          .effPath = std::string(fx->sPath),
                                          .caller = &caller,
                                          .followTarget = followsHero,
                                          .enableHurt = false});
  // The table has the scale in thousandths: 1500 gives 1.5. With 0 or less, the effect keeps the
  // scale it was created with.
  if (fx->iScale >= 1) effect->SetScale(FP(fx->iScale) / 1000);
}

void PlayEffectAction::OnStop(Entity&) {
  // The exchange leaves null behind, so a second call does nothing.
  if (const auto shown = std::exchange(effect, nullptr)) shown->RemoveFromWorld();
}

PlayModelAction::PlayModelAction(const ActionRecord& record) : SkillAction(record) {
  if (HasArgs(record, 2)) clip = StringArg(record, 0);
}

void PlayModelAction::OnStart(Entity& caller) {
  if (!clip.empty() && CanAct(caller)) caller.AnimComp->Play(clip);
}

void PlayModelAction::OnStop(Entity& caller) {
  if (!caller.IsDisposed()) caller.AnimComp->ClearCurAni();  // otherwise the next Play() of this clip would do nothing
}
