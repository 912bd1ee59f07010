#include "battle/ai/engine/behavior.h"

#include "battle/world/random_mgr.h"
#include "battle/world/weight_random.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"

using enum EAIBehaviorState;

// --- the life of a node

EAIBehaviorState AIBehavior_base::Tick(FP deltaTime) {
  if (state != RUNNING) {
    state = RUNNING;
    Initialize();
  }
  // Each of these steps may stun the entity or kill it, and that aborts the whole tree.
  const EAIBehaviorState result = state == RUNNING ? FrameTick(deltaTime) : state;
  const bool isAborted = state != RUNNING;
  if (isAborted) return state;
  state = result;
  if (result != RUNNING) EndRun();
  return state;
}

// Calls one step of the end of a run. If the step throws, that is reported, and the later steps and the other nodes
// still come to their ends.
static void CallAndReportFailure(auto step) {
  try {
    step();
  } catch (...) { ReportFailure("end of a behaviour"); }
}

void AIBehavior_base::Abort() {
  if (isEnding) return;  // the end of a run may stun the entity, and a stun aborts the whole tree
  const bool wasRunning = state == RUNNING;
  isEnding = true;
  CallAndReportFailure([&] { OnAbort(); });
  if (wasRunning) EndRun();
  isEnding = false;
  state = ABORT;
}

void AIBehavior_base::EndRun() {
  isEnding = true;
  CallAndReportFailure([&] { AbortChildren(); });
  CallAndReportFailure([&] { Terminate(); });
  CallAndReportFailure([&] { UndoChanges(); });
  isEnding = false;
}

// --- several children. What they do may change the list, so these loops use indices, and hold the current child

AIBehavior_base* AIBehavior_composite::CurChild() const {
  return currentIndex < children.size() ? children[currentIndex].Get() : nullptr;
}

void AIBehavior_composite::AbortChildren() {
  for (std::size_t i = 0; i < children.size(); ++i) {
    const BehaviorNode child = children[i];
    if (child->State() == RUNNING) child->Abort();
  }
}

EAIBehaviorState AIBehavior_sequence::FrameTick(FP deltaTime) {
  const BehaviorNode child(CurChild());
  if (!child) return SUCCESS;
  const EAIBehaviorState result = child->Tick(deltaTime);
  if (result != SUCCESS) return result;
  const bool wasLast = currentIndex + 1 >= children.size();
  if (wasLast) return SUCCESS;
  ++currentIndex;
  return RUNNING;
}

void AIBehavior_condiSequence::AddCondi(BehaviorNode condition) {
  children.insert(children.begin() + conditionCount++, std::move(condition));
}

ConditionalSequence::operator BehaviorNode() const {
  const auto sequence = Make<AIBehavior_condiSequence>(children);
  for (const auto& condition : conditions) sequence->AddCondi(Condi(condition));
  return sequence;
}

EAIBehaviorState AIBehavior_selector::FrameTick(FP deltaTime) {
  for (; AIBehavior_base* const child = CurChild(); ++currentIndex) {
    const EAIBehaviorState result = Ref(child)->Tick(deltaTime);
    const bool isAborted = State() != RUNNING;  // the child has aborted the whole tree
    if (result != FAIL || isAborted) return result;
  }
  return FAIL;
}

void AIBehavior_parallel::Initialize() {
  AIBehavior_composite::Initialize();
  successes = failures = 0;
}

EAIBehaviorState AIBehavior_parallel::FrameTick(FP deltaTime) {
  for (std::size_t i = 0; i < children.size() && State() == RUNNING; ++i) {
    const BehaviorNode child = children[i];
    const bool hasResult = child->State() == SUCCESS || child->State() == FAIL;
    if (hasResult) continue;
    const EAIBehaviorState result = child->Tick(deltaTime);
    successes += result == SUCCESS;
    failures += result == FAIL;
  }
  const auto isEnough = [this](std::size_t count, EAIBehaviorParallelType type) {
    return count >= (type == EAIBehaviorParallelType::ALL ? children.size() : 1);
  };
  if (isEnough(failures, typeFail)) return FAIL;
  return isEnough(successes, typeSuccess) ? SUCCESS : RUNNING;
}

// Also aborts the children that have ended. This clears their results: FrameTick() skips children with a result.
void AIBehavior_parallel::Terminate() {
  for (std::size_t i = 0; i < children.size(); ++i) Ref(children[i])->Abort();
}

void AIBehavior_random::AddChild(BehaviorNode child, int weight) {
  AIBehavior_composite::AddChild(std::move(child));
  weights.push_back(weight);
  totalWeight += weight;
}

// These two change nothing. They log that a node with weights can't remove its children, and that the call may cause
// errors.
void AIBehavior_random::RemoveChild(const BehaviorNode&) {
  Diagnostic::Error("【AI行为树】WeightRandomCount暂不支持移除子节点，该操作可能引发错误");
}
void AIBehavior_random::ClearChild() {
  Diagnostic::Error("【AI行为树】WeightRandomCount暂不支持清空子节点，该操作可能引发错误");
}

void AIBehavior_random::Initialize() {
  AIBehavior_composite::Initialize();
  if (children.size() < 2) {
    chosen = children.empty() ? nullptr : children[0];
  } else if (totalWeight > 0) {
    chosen = children[std::size_t(DrawByWeight(weights, totalWeight))];
  } else if (!std::exchange(isErrorLogged, true)) {
    Diagnostic::Error("none of {0} random behaviours has a weight", children.size());
  }
}

EAIBehaviorState AIBehavior_random::FrameTick(FP deltaTime) { return chosen ? chosen->Tick(deltaTime) : SUCCESS; }

BehaviorNode RandomOf(std::initializer_list<WeightedNode> children) {
  const auto random = Make<AIBehavior_random>();
  for (const WeightedNode& child : children) random->AddChild(child.node, child.weight);
  return random;
}

// --- one child

EAIBehaviorState AIBehavior_repeat::FrameTick(FP deltaTime) {
  const EAIBehaviorState result = Child->Tick(deltaTime);
  if (result != SUCCESS) return result;
  return ++successes < count ? RUNNING : SUCCESS;
}

// --- leaves

EAIBehaviorState AIBehavior_callback::FrameTick(FP) {
  try {
    return !callback || callback() ? SUCCESS : FAIL;
  } catch (const std::exception& failure) {
    Diagnostic::Error("{0}", failure.what());
    return FAIL;
  }
}

BehaviorNode Callback(std::function<void()> action) {
  if (!action) return Make<AIBehavior_callback>(nullptr);
  return Callback([action = std::move(action)] {
    action();
    return true;
  });
}

// The time is drawn here, and so it is the same in each run.
AIBehavior_wait::AIBehavior_wait(FP minSeconds, FP maxSeconds)
    : TimeWait(maxSeconds == 0 ? minSeconds : RandomMgr::Get().Range(minSeconds, maxSeconds)) {}
AIBehavior_wait::AIBehavior_wait(int minMs, int maxMs) : AIBehavior_wait(FP(minMs) / 1000, FP(maxMs) / 1000) {}

EAIBehaviorState AIBehavior_wait::FrameTick(FP deltaTime) {
  secondsSoFar += deltaTime;
  return secondsSoFar >= TimeWait ? SUCCESS : RUNNING;
}
