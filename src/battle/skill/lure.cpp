// The lure of an active skill: monsters near it walk to it, and stay there. Bosses ignore it. Old names
// call a lure "hatred".
#include <algorithm>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/grid_walk.h"
#include "battle/entity/ai_entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/attack_actions.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/world/world_mgr.h"

RangeHatredAction::RangeHatredAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 2)) return;
  radius = ThousandthsArg(record, 0);
  effectID = IntArg(record, 1);
}

void RangeHatredAction::OnStart(Entity& caller) { center = caller.Position(); }

// True if a friend's lure held the monster, too, and has ended. A monster only knows the lure that came last.
static bool WasFreed(const Entity& monster) {
  const auto* const lured = dynamic_cast<const MonsterEntity*>(&monster);
  return lured && lured->BehaviorTree && !lured->BehaviorTree->IsRootReplaced();
}

TweenState RangeHatredAction::OnUpdate(Entity& caller, FP) {
  const auto monsters = WorldMgr::Get()->GetRoundMonstersByPos(center, radius, &caller);
  const auto isIn = [](const auto& list, const auto& entity) { return std::ranges::find(list, entity) != list.end(); };
  for (std::size_t i = lured.size(); i-- > 0;) {
    const Ref<Entity> target = lured[i];
    if (isIn(monsters, target)) continue;
    lured.erase(lured.begin() + std::ptrdiff_t(i));
    if (!target->IsDisposed()) target->CancelHatred();
  }
  for (const auto& monster : monsters) {
    const bool isHidden = !monster->IsActive;  // with another behaviour, it would never appear again
    if (monster->TypeEntity == ETypeEntity::Boss || isHidden) continue;
    const bool isNew = !isIn(lured, monster);
    if (!isNew && !WasFreed(*monster)) continue;
    monster->SetHatred(center, effectID);
    if (isNew) lured.push_back(monster);
  }
  return TweenState::STARTED;
}

void RangeHatredAction::OnStop(Entity&) {
  for (const auto& target : std::exchange(lured, {})) {
    if (!target->IsDisposed()) target->CancelHatred();
  }
}

// --- the monsters

void MonsterEntity::OnSetHatred(TSVector targetPos, int effID) {
  AIEntity::OnSetHatred(targetPos, effID);
  if (HatredEff) HatredEff->DisposeAll();
  if (effID > 0) HatredEff = CSkillUtil::CreateEffect(effID, *this);
  if (!BehaviorTree) return;
  constexpr int nearDistance = 1;
  const auto walk = Make<WalkToPlace>(*this, nearDistance, targetPos);
  BehaviorTree->ReplaceRoot(Sequence({walk, PauseMs(10000)}));  // again and again, until the lure ends
}

void MonsterEntity::OnCancelHatred() {
  AIEntity::OnCancelHatred();
  if (const auto effect = std::exchange(HatredEff, nullptr)) effect->DisposeAll();
  if (BehaviorTree) BehaviorTree->ResumeRoot();
}
