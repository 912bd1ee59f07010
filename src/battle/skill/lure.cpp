// The lure of an active skill: monsters near it walk to it, and stay there. Bosses ignore it.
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
  Radius = FP(IntArg(record, 0)) / 1000;
  TargetFxID = IntArg(record, 1);
}

void RangeHatredAction::OnStart(Entity& caller, Skill*, FP) { CenterPos = caller.Position(); }

TweenState RangeHatredAction::OnUpdate(Entity& caller, Skill*, FP) {
  const auto near = WorldMgr::Get()->GetRoundMonstersByPos(CenterPos, Radius, &caller);
  const auto isIn = [](const auto& list, const auto& entity) { return std::ranges::find(list, entity) != list.end(); };
  for (std::size_t i = TargetList.size(); i-- > 0;) {
    const Ref<Entity> target = TargetList[i];
    if (target->TypeEntity == ETypeEntity::Boss || isIn(near, target)) continue;
    TargetList.erase(TargetList.begin() + std::ptrdiff_t(i));
    if (!target->IsDisposed()) target->CancelHatred();
  }
  for (const auto& target : near) {  // a hidden monster would never appear again
    if (target->TypeEntity == ETypeEntity::Boss || !target->IsActive || isIn(TargetList, target)) continue;
    target->SetHatred(CenterPos, TargetFxID);
    TargetList.push_back(target);
  }
  return TweenState::STARTED;
}

void RangeHatredAction::OnStop(Entity&, Skill*, FP) {
  for (const auto& target : std::exchange(TargetList, {})) {
    if (!target->IsDisposed()) target->CancelHatred();
  }
}

// --- the monsters. "Hatred" means here that they are lured

void MonsterEntity::OnSetHatred(TSVector targetPos, int effID) {
  AIEntity::OnSetHatred(targetPos, effID);
  if (HatredEff) HatredEff->DisposeAll();
  if (effID > 0) HatredEff = CSkillUtil::CreateEffect(effID, *this);
  if (!BehaviorTree) return;
  BehaviorTree->ReplaceRoot(Sequence({Make<AIBehavior_FindPathToPosition>(*this, 1, targetPos), PauseMs(10000)}));
}

void MonsterEntity::OnCancelHatred() {
  AIEntity::OnCancelHatred();
  if (const auto effect = std::exchange(HatredEff, nullptr)) effect->DisposeAll();
  if (BehaviorTree) BehaviorTree->ResumeRoot();
}
