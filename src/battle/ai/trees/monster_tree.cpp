/*
 * Holds the longer helpers from which monster trees are built. Those that return a node only
 * prepare work, which runs when the tree reaches the node, while the "Now" helpers and
 * LeaveEffectForMs() act at once.
 */
#include "battle/ai/trees/monster_tree.h"

#include "battle/entity/animator.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

FP MonsterTree::RowAttackRange() const {
  if (const auto range = Entity->Data_table ? ParseFloat(Entity->Data_table->sAttackRange) : std::nullopt) {
    return FP::FromFloat(*range);
  }
  Diagnostic::Error("monster {0} has no attack range", Entity->IDType);
  return 0;
}

BehaviorNode MonsterTree::DashUnseen(const ThreePointDash& plan) {
  // One leaf gives both steps, and the path has to be planned before the dash starts.
  const auto dash = Leaf<DashInvisibly>(plan);
  return Sequence({dash->PlanPath(), dash});
}

BehaviorNode MonsterTree::PlayAttackClips(AttackClipSpeeds speeds) {
  return Callback([=, this] { PlayAttackClipsNow(speeds); });
}

void MonsterTree::PlayAttackClipsNow(AttackClipSpeeds speeds) {
  AniFSMMachine_entity& machine = AniMachine();
  // Both speeds are set before the state changes, so that the wind-up begins at its new speed.
  machine.SetAniSpeed("AttackPrev", speeds.windUpSpeed);
  machine.SetAniSpeed("AttackEnd", speeds.endSpeed);
  machine.ChangeState("AttackPrev");
}

BehaviorNode MonsterTree::EquipWeapon(int weapon) {
  return Callback([this, weapon] { Entity->ChangeWeapon(weapon); });
}

MonsterVolleys* MonsterTree::EquipWeaponNow(int weapon) {
  Entity->ChangeWeapon(weapon);
  return Entity->Weapon ? &Entity->Weapon->BulletCreater() : nullptr;
}

void MonsterTree::LeaveEffectForMs(int ms, const std::string& path, TSVector place) {
  WorldMgr::Get()->CreateEffect<PureEffectEntity>({.effPath = path, .caller = Entity})->PlayOnce(place, ms);
}

BehaviorNode MonsterTree::JumpOut() {
  // The flag is set behind the jump and isn't cleared here, so JustSplitOff() fails from then on.
  return Sequence({Leaf<JumpOutOfBoss>(), Callback([this] { hasJumpedOut = true; })});
}
