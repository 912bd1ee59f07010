// Nodes of behaviour trees that no monster of the game uses.
#include "battle/ai/engine/unused_nodes.h"

#include <algorithm>

using enum EAIBehaviorState;

EAIBehaviorState AIBehavior_activeSelector::FrameTick(FP deltaTime) {
  // Has to be read before the index goes back to 0. If child 2 was running and child 0 now takes
  // over, child 2 is aborted, but only after child 0 has had its first tick.
  const BehaviorNode previous(CurChild());
  currentIndex = 0;
  const EAIBehaviorState result = AIBehavior_selector::FrameTick(deltaTime);
  if (previous && previous.Get() != CurChild()) previous->Abort();
  return result;
}

AIBehavior_monitor::AIBehavior_monitor(EAIBehaviorParallelType condiSuccess, EAIBehaviorParallelType behaviorSuccess,
                                       EAIBehaviorParallelType behaviorFail)
    // As soon as the conditions can't succeed any more, they fail together. The next frame tests them again.
    : _treeCondi(Make<AIBehavior_parallel>(condiSuccess, condiSuccess == EAIBehaviorParallelType::ONE
                                                             ? EAIBehaviorParallelType::ALL
                                                             : EAIBehaviorParallelType::ONE)),
      _treeChild(Make<AIBehavior_parallel>(behaviorSuccess, behaviorFail)) {}

EAIBehaviorState AIBehavior_monitor::FrameTick(FP deltaTime) {
  return _treeCondi->Tick(deltaTime) == SUCCESS ? _treeChild->Tick(deltaTime) : RUNNING;
}

// Behaviours that only pause, because the conditions don't hold, may be half done, so both trees
// are aborted.
void AIBehavior_monitor::AbortChildren() {
  _treeCondi->Abort();
  _treeChild->Abort();
}

// --- cooldowns

bool AIBehavior_cd::CalPercent(FP deltaTime) {
  if (percent < 1) {
    _tickCur += deltaTime;
    // A cooldown of 0 or less is ready at once, which also avoids a division by zero. With timeCD
    // 4, one second gives 0.25.
    percent = timeCD <= 0 ? 1 : Clamp(_tickCur / timeCD, 0, 1);
  }
  return percent >= 1;
}

EAIBehaviorState AIBehavior_cd::FrameTick(FP deltaTime) { return Child ? Child->Tick(deltaTime) : SUCCESS; }

void AIBehavior_cdQueue::AddChild(BehaviorNode child, FP timeCD, int priority, ECDType cdType, std::string name) {
  const auto cd = Make<AIBehavior_cd>(timeCD);
  cd->Child = std::move(child);
  cd->Priority = priority;
  cd->CDType = cdType;
  cd->Name = std::move(name);
  // Goes behind entries of equal priority: a new 2 in the list 1, 2, 2, 3 lands before the 3. So
  // among equals, the one added first is preferred.
  const auto place = std::ranges::upper_bound(_listCD, priority, {}, [](const auto& other) { return other->Priority; });
  _listCD.insert(place, cd);
}

AIBehavior_cd* AIBehavior_cdQueue::GetCD(std::string_view nameCD) const {
  for (const auto& cd : _listCD) {
    if (cd->Name == nameCD) return cd.Get();
  }
  return nullptr;
}

EAIBehaviorState AIBehavior_cdQueue::FrameTick(FP deltaTime) {
  for (const auto& cd : _listCD) {
    // CalPercent() must stand first in the condition. After !CurChild it would be skipped while a
    // behaviour runs, and the other cooldowns would stand still.
    if (cd->CalPercent(deltaTime) && !CurChild) CurChild = cd;
  }
  // A failure also counts as RUNNING and leaves CurChild set, so the same behaviour is ticked
  // again in the next frame.
  if (!CurChild || CurChild->Tick(deltaTime) != SUCCESS) return RUNNING;
  CurChild = nullptr;
  return SUCCESS;
}

void AIBehavior_cdQueue::OnAbort() {
  for (const auto& cd : _listCD) cd->Abort();
  CurChild = nullptr;
}
