#include "battle/ai/patterns/volleys.h"

#include "battle/ai/engine/behavior_tree.h"
#include "battle/entity/ai_entity.h"
#include "battle/world/physics_objects.h"

void AIBehavior_move140011_Dead::Initialize() {
  AIBehavior_move_MultipleBullets::Initialize();
  startAngle = (Entity->transform->GetAngle() + 180) % 360;
}

void AIBehavior_move140011_Dead::Terminate() {
  AIBehavior_move_MultipleBullets::Terminate();
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (const auto tree = self ? self->BehaviorTree : nullptr) tree->ReplaceRoot(nullptr);
}
