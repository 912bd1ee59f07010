// The nodes of which behaviour trees are made. A tree is ticked once a logic frame, and so are the nodes that run in
// it.
//
// Trees are written down as they are, each node's children in one braced list: building draws random numbers, and C++
// keeps an order only there.
//   Selector({
//     CondiSequence{{[this] { return ChangeToAttackState(); }}, {Leaf<AIBehavior_impact>(300), Pause(1000)}},
//     Pause(300, 600),
//   })
#pragma once

#include <concepts>
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/world/weight_random.h"

enum class EAIBehaviorState { INVALID, RUNNING, SUCCESS, FAIL, ABORT };
enum class EAIBehaviorParallelType { ALL = 0, ONE = -1 };
enum class ECDType { BEGIN_CD, END_CD };  // when a cool-down starts anew

class AIBehavior_base : public Object {
 public:
  AIBehavior_base() : Object(&worldLeftovers) {}
  EAIBehaviorState State() const { return _state; }
  bool IsTerminate() const { return _state == EAIBehaviorState::SUCCESS || _state == EAIBehaviorState::FAIL; }
  EAIBehaviorState Tick(FP deltaTime);  // starts it, unless it runs
  void Abort();                         // from outside, at any time. Who does not run has no end either

 protected:
  virtual void Initialize() {}
  virtual EAIBehaviorState FrameTick(FP deltaTime) = 0;
  virtual void Terminate() {}      // once for each run
  virtual void TakeBack() {}       // after it, also when it has failed
  virtual void AbortChildren() {}  // before both: those that still run
  virtual void OnAbort() {}        // also of who did not run

 private:
  void RunEnd();
  EAIBehaviorState _state = EAIBehaviorState::INVALID;
  bool ending = false;
};
using BehaviorNode = Ref<AIBehavior_base>;
using BehaviorNodes = std::vector<BehaviorNode>;

// --- several children

class AIBehavior_composite : public AIBehavior_base {
 public:
  explicit AIBehavior_composite(BehaviorNodes children = {}) : _listChild(std::move(children)) {}
  virtual AIBehavior_base* CurChild() const;  // none past the end
  virtual void AddChild(BehaviorNode child);
  virtual void RemoveChild(const BehaviorNode& child);  // its first place

  // --- nothing here calls these
  virtual void ClearChild() { _listChild.clear(); }

 protected:
  void Initialize() override { _curIndex = 0; }
  void AbortChildren() override;
  std::vector<BehaviorNode> _listChild;
  std::size_t _curIndex = 0;
};

// One after the other, each from a frame of its own. Ends with the first that fails.
class AIBehavior_sequence : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// Conditions, each tested once a run, and then the children.
class AIBehavior_condiSequence : public AIBehavior_sequence {
 public:
  using AIBehavior_sequence::AIBehavior_sequence;
  void AddCondi(BehaviorNode condition);

  // --- nothing here calls these
  void ClearChild() override { _listChild.resize(std::size_t(conditions)); }

 private:
  std::ptrdiff_t conditions = 0;  // come first in the list
};

// The first that does not fail, all in one frame. Goes on with it until it ends.
class AIBehavior_selector : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// Asks all children anew in each frame, and aborts the one that another takes over from.
class AIBehavior_activeSelector : public AIBehavior_selector {
 public:
  using AIBehavior_selector::AIBehavior_selector;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// All at once, until one or all of them have succeeded or failed.
class AIBehavior_parallel : public AIBehavior_composite {
 public:
  AIBehavior_parallel(EAIBehaviorParallelType typeSuccess, EAIBehaviorParallelType typeFail,
                      BehaviorNodes children = {})
      : AIBehavior_composite(std::move(children)), TypeSuccess(typeSuccess), TypeFail(typeFail) {}
  const EAIBehaviorParallelType TypeSuccess, TypeFail;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void Terminate() override;

 private:
  std::size_t _numSuccess = 0, _numFail = 0, _curSuccess = 0, _curFail = 0;
};

// One child for each run, by weight.
class AIBehavior_random : public AIBehavior_composite {
 public:
  explicit AIBehavior_random(int maxContinue) : _random(maxContinue) {}
  void AddChild(BehaviorNode child) override { AddChild(std::move(child), 1); }
  void AddChild(BehaviorNode child, int weight);
  void RemoveChild(const BehaviorNode&) override;  // neither is possible

  // --- nothing here calls these
  void ClearChild() override;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  WeightRandomCount _random;
  BehaviorNode _curChild;
  int allWeight = 0;
  bool complained = false;
};

// Runs its behaviours in the frames in which its conditions hold; in the others they pause.
class AIBehavior_monitor : public AIBehavior_base {
 public:
  AIBehavior_monitor(EAIBehaviorParallelType condiSuccess, EAIBehaviorParallelType behaviorSuccess,
                     EAIBehaviorParallelType behaviorFail);
  void AddCondi(BehaviorNode node) { _treeCondi->AddChild(std::move(node)); }
  void AddChild(BehaviorNode node) { _treeChild->AddChild(std::move(node)); }

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void AbortChildren() override;

 private:
  const Ref<AIBehavior_parallel> _treeCondi, _treeChild;
};

// --- one child

class AIBehavior_decorator : public AIBehavior_base {
 public:
  explicit AIBehavior_decorator(BehaviorNode child = nullptr) : Child(std::move(child)) {}
  void AddChild(BehaviorNode child) { Child = std::move(child); }
  BehaviorNode Child;

 protected:
  void AbortChildren() override {
    if (Child && Child->State() == EAIBehaviorState::RUNNING) Child->Abort();
  }
};

class AIBehavior_repeat : public AIBehavior_decorator {
 public:
  explicit AIBehavior_repeat(int count, BehaviorNode child = nullptr)
      : AIBehavior_decorator(std::move(child)), Count(count) {}
  int Count;  // successful runs

 protected:
  void Initialize() override { _curCount = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  int _curCount = 0;
};

// Ready from the start, then only after its time.
class AIBehavior_cd : public AIBehavior_decorator {
 public:
  explicit AIBehavior_cd(FP timeCD) : timeCD(timeCD) {}
  std::string Name;
  int Priority = 0;
  ECDType CDType = ECDType::BEGIN_CD;
  FP Percent() const { return percent; }
  bool CalPercent(FP deltaTime);  // whether it may run

 protected:
  void Initialize() override {
    if (CDType == ECDType::BEGIN_CD) ResetCD();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void Terminate() override {
    if (CDType == ECDType::END_CD) ResetCD();
  }
  void OnAbort() override { ResetCD(); }

 private:
  void ResetCD() { percent = _tickCur = 0; }
  const FP timeCD;
  FP percent = 1, _tickCur;
};

// Runs the ready one of the smallest priority number.
class AIBehavior_cdQueue : public AIBehavior_base {
 public:
  void AddChild(BehaviorNode child, FP timeCD, int priority, ECDType cdType, std::string name);
  AIBehavior_cd* GetCD(std::string_view nameCD) const;
  Ref<AIBehavior_cd> CurChild;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void OnAbort() override;

 private:
  std::vector<Ref<AIBehavior_cd>> _listCD;  // by priority
};

// --- leaves

class AIBehavior_condi : public AIBehavior_base {
 public:
  explicit AIBehavior_condi(std::function<bool()> condi) : _condi(std::move(condi)) {}

 protected:
  EAIBehaviorState FrameTick(FP) override {
    return !_condi || _condi() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::FAIL;
  }

 private:
  const std::function<bool()> _condi;
};

class AIBehavior_callback : public AIBehavior_base {
 public:
  explicit AIBehavior_callback(std::function<bool()> callback) : _callback(std::move(callback)) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;  // FAIL when it answers no or throws

 private:
  const std::function<bool()> _callback;
};

// Its time is drawn once, when it is made. A maximum of 0 stands for the minimum.
class AIBehavior_wait : public AIBehavior_base {
 public:
  AIBehavior_wait(FP timeMin, FP timeMax);    // s
  AIBehavior_wait(int timeMin, int timeMax);  // ms
  const FP TimeWait;

 protected:
  void Initialize() override { _curTime = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP _curTime;
};

// --- how trees are written

inline BehaviorNode Sequence(BehaviorNodes children) { return Make<AIBehavior_sequence>(std::move(children)); }
inline BehaviorNode Selector(BehaviorNodes children) { return Make<AIBehavior_selector>(std::move(children)); }
struct CondiSequence {  // two lists, which are built in this order
  std::vector<std::function<bool()>> conditions;
  BehaviorNodes children;
  operator BehaviorNode() const;
};
inline BehaviorNode Either(BehaviorNodes children) {  // ends with the first of them
  return Make<AIBehavior_parallel>(EAIBehaviorParallelType::ONE, EAIBehaviorParallelType::ONE, std::move(children));
}
struct WeightedNode {
  int weight;
  BehaviorNode node;
};
BehaviorNode RandomOf(std::initializer_list<WeightedNode> children);
inline BehaviorNode Repeat(int count, BehaviorNode child) { return Make<AIBehavior_repeat>(count, std::move(child)); }
inline BehaviorNode Condi(std::function<bool()> condi) { return Make<AIBehavior_condi>(std::move(condi)); }
BehaviorNode Callback(std::function<void()> action);
template <class Action>
concept MayAnswerNo = requires(Action action) {
  requires std::is_same_v<decltype(action()), bool>;
};
template <MayAnswerNo Action>
BehaviorNode Callback(Action action) {
  return Make<AIBehavior_callback>(std::move(action));
}
inline BehaviorNode Pause(int msMin, int msMax = 0) { return Make<AIBehavior_wait>(msMin, msMax); }
inline BehaviorNode Pause(FP min, FP max) { return Make<AIBehavior_wait>(min, max); }
