#include "battle/ai/trees/monster_tree.h"

#include "battle/ai/patterns/leaps.h"
#include "battle/entity/animator.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

FP MonsterTree::RowAttackRange() const {
  if (const auto range = Entity->Data_table ? ParseFloat(Entity->Data_table->sAttackRange) : std::nullopt) {
    return FP::FromFloat(*range);
  }
  Diagnostic::Error("monster {0} has no attack range", Entity->IDType);
  return 0;
}

BehaviorNode MonsterTree::PlayClip(std::string clip) {
  return Callback([this, clip = std::move(clip)] {
    Entity->AnimComp->AniFSMMachine->PlayAni({.aniClipName = clip, .canAbort = true});
  });
}

BehaviorNode MonsterTree::ToState(const char* state) {
  return Callback([this, state] { Entity->AnimComp->AniFSMMachine->ChangeState(state); });
}

BehaviorNode MonsterTree::ToAttack(FP prevSpeed, FP endSpeed) {
  return Callback([=, this] {
    AniFSMMachine_entity& machine = *Entity->AnimComp->AniFSMMachine;
    machine.SetAniSpeed("AttackPrev", prevSpeed);
    machine.SetAniSpeed("AttackEnd", endSpeed);
    machine.ChangeState("AttackPrev");
  });
}

BehaviorNode MonsterTree::Arm(int weapon) {
  return Callback([this, weapon] { Entity->ChangeWeapon(weapon); });
}

BehaviorNode MonsterTree::JumpOut() {
  constexpr int landing = 4000185;
  return Sequence({Leaf<AIBehavior_move_DivideFrom150001>(10, 1.6_fp, 1.3_fpf, 0, landing),
                   Callback([this] { hasJumpOut = true; })});
}
