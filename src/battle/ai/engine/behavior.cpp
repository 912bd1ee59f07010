#include "battle/ai/engine/behavior.h"

#include <algorithm>
#include <climits>

#include "battle/world/random_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"

using enum EAIBehaviorState;

// --- the life of a node

EAIBehaviorState AIBehavior_base::Tick(FP deltaTime) {
  if (_state != RUNNING) {
    _state = RUNNING;
    Initialize();
  }
  const EAIBehaviorState result = _state == RUNNING ? FrameTick(deltaTime) : _state;
  if (_state != RUNNING) return _state;  // the node has aborted itself, for example by a stun of its own entity
  _state = result;
  if (result != RUNNING) EndRun();
  return _state;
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
  const bool wasRunning = _state == RUNNING;
  isEnding = true;
  CallAndReportFailure([&] { OnAbort(); });
  if (wasRunning) EndRun();
  isEnding = false;
  _state = ABORT;
}

void AIBehavior_base::EndRun() {
  isEnding = true;
  CallAndReportFailure([&] { AbortChildren(); });
  CallAndReportFailure([&] { Terminate(); });
  CallAndReportFailure([&] { UndoChanges(); });
  isEnding = false;
}

// --- composites

AIBehavior_base* AIBehavior_composite::CurChild() const {
  return _curIndex < _listChild.size() ? _listChild[_curIndex].Get() : nullptr;
}

void AIBehavior_composite::AddChild(BehaviorNode child) { _listChild.push_back(std::move(child)); }

void AIBehavior_composite::RemoveChild(const BehaviorNode& child) {
  const auto found = std::ranges::find(_listChild, child);
  if (found != _listChild.end()) _listChild.erase(found);
}

void AIBehavior_composite::AbortChildren() {
  for (std::size_t i = 0; i < _listChild.size(); ++i) {
    const BehaviorNode child = _listChild[i];
    if (child->State() == RUNNING) child->Abort();
  }
}

EAIBehaviorState AIBehavior_sequence::FrameTick(FP deltaTime) {
  const BehaviorNode child(CurChild());
  if (!child) return SUCCESS;
  const EAIBehaviorState result = child->Tick(deltaTime);
  if (result != SUCCESS) return result;
  if (_curIndex + 1 >= _listChild.size()) return SUCCESS;  // the child may have changed the list
  ++_curIndex;
  return RUNNING;
}

void AIBehavior_condiSequence::AddCondi(BehaviorNode condition) {
  _listChild.insert(_listChild.begin() + conditionCount++, std::move(condition));
}

ConditionalSequence::operator BehaviorNode() const {
  const auto sequence = Make<AIBehavior_condiSequence>(children);
  for (const auto& condition : conditions) sequence->AddCondi(Condi(condition));
  return sequence;
}

EAIBehaviorState AIBehavior_selector::FrameTick(FP deltaTime) {
  for (; AIBehavior_base* const child = CurChild(); ++_curIndex) {
    const EAIBehaviorState result = Ref(child)->Tick(deltaTime);
    if (result != FAIL || State() != RUNNING) return result;  // not RUNNING: the child has aborted the whole tree
  }
  return FAIL;
}

EAIBehaviorState AIBehavior_activeSelector::FrameTick(FP deltaTime) {
  const BehaviorNode previous(CurChild());
  _curIndex = 0;
  const EAIBehaviorState result = AIBehavior_selector::FrameTick(deltaTime);
  if (previous && previous.Get() != CurChild()) previous->Abort();
  return result;
}

void AIBehavior_parallel::Initialize() {
  AIBehavior_composite::Initialize();
  _numSuccess = TypeSuccess == EAIBehaviorParallelType::ALL ? _listChild.size() : 1;
  _numFail = TypeFail == EAIBehaviorParallelType::ALL ? _listChild.size() : 1;
  _curSuccess = _curFail = 0;
}

EAIBehaviorState AIBehavior_parallel::FrameTick(FP deltaTime) {
  for (std::size_t i = 0; i < _listChild.size() && State() == RUNNING; ++i) {
    const BehaviorNode child = _listChild[i];
    if (child->IsTerminate()) continue;
    const EAIBehaviorState result = child->Tick(deltaTime);
    _curSuccess += result == SUCCESS;
    _curFail += result == FAIL;
  }
  return _curFail >= _numFail ? FAIL : _curSuccess >= _numSuccess ? SUCCESS : RUNNING;
}

// Also aborts the children that have ended. This clears their results: FrameTick() skips children with a result.
void AIBehavior_parallel::Terminate() {
  for (std::size_t i = 0; i < _listChild.size(); ++i) Ref(_listChild[i])->Abort();
}

void AIBehavior_random::AddChild(BehaviorNode child, int weight) {
  // The new index, or the old one if the same node was added before.
  const auto index = std::ranges::find(_listChild, child) - _listChild.begin();
  AIBehavior_composite::AddChild(std::move(child));
  _random.Add(int(index), weight);
  totalWeight += weight;
}

void AIBehavior_random::RemoveChild(const BehaviorNode&) {
  Diagnostic::Error("【AI行为树】WeightRandomCount暂不支持移除子节点，该操作可能引发错误");
}
void AIBehavior_random::ClearChild() {
  Diagnostic::Error("【AI行为树】WeightRandomCount暂不支持清空子节点，该操作可能引发错误");
}

void AIBehavior_random::Initialize() {
  AIBehavior_composite::Initialize();
  if (_listChild.size() > 1 && totalWeight < 1) {
    if (!std::exchange(isErrorLogged, true))
      Diagnostic::Error("none of {0} random behaviours has a weight", _listChild.size());
    return;
  }
  if (!_listChild.empty()) _curChild = _listChild[std::size_t(_random.GetRandom())];
}

EAIBehaviorState AIBehavior_random::FrameTick(FP deltaTime) { return _curChild ? _curChild->Tick(deltaTime) : SUCCESS; }

BehaviorNode RandomOf(std::initializer_list<WeightedNode> children) {
  constexpr int anyNumberInARow = INT_MAX;
  const auto random = Make<AIBehavior_random>(anyNumberInARow);
  for (const WeightedNode& child : children) random->AddChild(child.node, child.weight);
  return random;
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

void AIBehavior_monitor::AbortChildren() {
  _treeCondi->Abort();
  _treeChild->Abort();
}

// --- decorators

EAIBehaviorState AIBehavior_repeat::FrameTick(FP deltaTime) {
  const EAIBehaviorState result = Child->Tick(deltaTime);
  if (result != SUCCESS) return result;
  return ++_curCount < Count ? RUNNING : SUCCESS;
}

bool AIBehavior_cd::CalPercent(FP deltaTime) {
  if (percent < 1) {
    _tickCur += deltaTime;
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
    if (cd->CalPercent(deltaTime) && !CurChild) CurChild = cd;
  }
  if (!CurChild || CurChild->Tick(deltaTime) != SUCCESS) return RUNNING;
  CurChild = nullptr;
  return SUCCESS;
}

void AIBehavior_cdQueue::OnAbort() {
  for (const auto& cd : _listCD) cd->Abort();
  CurChild = nullptr;
}

// --- leaves

EAIBehaviorState AIBehavior_callback::FrameTick(FP) {
  try {
    return !_callback || _callback() ? SUCCESS : FAIL;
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

// s
static FP RandomTime(FP min, FP max) { return max == 0 ? min : RandomMgr::Get().Range(min, max); }

AIBehavior_wait::AIBehavior_wait(FP timeMin, FP timeMax)
    : TimeWait(RandomTime(timeMin, Abs(timeMax) < 0.001_fp ? 0 : timeMax)) {}  // less than a millisecond counts as 0
AIBehavior_wait::AIBehavior_wait(int timeMin, int timeMax)
    : TimeWait(RandomTime(FP(timeMin) / 1000, FP(timeMax) / 1000)) {}

EAIBehaviorState AIBehavior_wait::FrameTick(FP deltaTime) {
  _curTime += deltaTime;
  return _curTime >= TimeWait ? SUCCESS : RUNNING;
}
