// The nodes of behaviour trees. In each logic frame, the tree ticks its root, and a running node ticks the children
// that it runs at the moment.
//
// A tree is written as one expression, with the children of each node in braces. This monster attacks if it sees a
// hero, and else it waits for 0.3 to 0.6 s:
//   Selector({
//     ConditionalSequence{{[this] { return ChangeToAttackState(); }}, {Leaf<RushAhead>(300), PauseMs(1000)}},
//     PauseMs(300, 600),
//   })
// Some nodes draw random numbers while they are built, and all devices have to draw them in the same order. C++
// evaluates a braced list from left to right, but leaves the order of ordinary arguments open.
#pragma once

#include <concepts>
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "battle/forward.h"

enum class EAIBehaviorState {
  INVALID,  // never ticked
  RUNNING,
  SUCCESS,
  FAIL,
  ABORT  // stopped from outside
};

// A node. Each run goes through Initialize, FrameTick in each frame, Terminate and UndoChanges, and the next Tick
// begins another run.
class AIBehavior_base : public Object {
 public:
  AIBehavior_base() : Object(&worldDeletionList) {}
  EAIBehaviorState State() const { return state; }
  EAIBehaviorState Tick(FP deltaTime);  // s. Starts the node if it doesn't run
  void Abort();                         // can be called at any time, also by what the node does in its own tick

 protected:
  virtual void Initialize() {}
  virtual EAIBehaviorState FrameTick(FP deltaTime) = 0;

  // --- the end of a run, in this order. If one of these throws, the next ones are called all the same
  virtual void AbortChildren() {}  // aborts the children that still run
  virtual void Terminate() {}
  virtual void UndoChanges() {}  // takes back what the run has changed on the entity

  virtual void OnAbort() {}  // called first by Abort(), also if the node doesn't run

 private:
  void EndRun();
  EAIBehaviorState state = EAIBehaviorState::INVALID;
  bool isEnding = false;  // Abort() or EndRun() is on the stack
};
using BehaviorNode = Ref<AIBehavior_base>;
using BehaviorNodes = std::vector<BehaviorNode>;

// --- several children

class AIBehavior_composite : public AIBehavior_base {
 public:
  explicit AIBehavior_composite(BehaviorNodes children = {}) : children(std::move(children)) {}
  AIBehavior_base* CurChild() const;  // null: there are no more children
  void AddChild(BehaviorNode child) { children.push_back(std::move(child)); }
  virtual void RemoveChild(const BehaviorNode& child) { std::erase(children, child); }

  // --- nothing here calls these
  virtual void ClearChild() { children.clear(); }

 protected:
  void Initialize() override { currentIndex = 0; }
  void AbortChildren() override;
  BehaviorNodes children;
  std::size_t currentIndex = 0;  // of CurChild()
};

// Runs its children one after the other, and fails with the first one that fails. Each child starts in the frame after
// the one before it has succeeded.
class AIBehavior_sequence : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// A sequence that begins with conditions. They are tested once a run, one in each frame, and not while the other
// children run.
class AIBehavior_condiSequence : public AIBehavior_sequence {
 public:
  using AIBehavior_sequence::AIBehavior_sequence;
  void AddCondi(BehaviorNode condition);

  // --- nothing here calls these
  void ClearChild() override { children.resize(std::size_t(conditionCount)); }  // keeps the conditions

 private:
  std::ptrdiff_t conditionCount = 0;  // the conditions are the first children
};

// Runs the first child that doesn't fail, and fails if all children do. All of them may be tried in a single frame.
// While the chosen child runs, the earlier children are not tried again.
class AIBehavior_selector : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

enum class EAIBehaviorParallelType { ALL, ONE };  // how many children have to succeed or fail

// Runs all children at once, until one or all of them have succeeded or failed. If both are true in the same frame, the
// node fails.
class AIBehavior_parallel : public AIBehavior_composite {
 public:
  AIBehavior_parallel(EAIBehaviorParallelType typeSuccess, EAIBehaviorParallelType typeFail,
                      BehaviorNodes children = {})
      : AIBehavior_composite(std::move(children)), typeSuccess(typeSuccess), typeFail(typeFail) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void Terminate() override;

 private:
  const EAIBehaviorParallelType typeSuccess, typeFail;
  std::size_t successes = 0, failures = 0;  // of this run so far
};

// Draws one child for each run, by weight. A single child needs no random draw.
class AIBehavior_random : public AIBehavior_composite {
 public:
  void AddChild(BehaviorNode child, int weight);

  // --- nothing here calls these. They change nothing, and log an error
  void RemoveChild(const BehaviorNode& child) override;
  void ClearChild() override;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  std::vector<int> weights;  // of the children
  int totalWeight = 0;
  BehaviorNode chosen;         // null: there was nothing to draw from, and each run succeeds at once
  bool isErrorLogged = false;  // the log says that no child has a weight
};

// --- one child

class AIBehavior_decorator : public AIBehavior_base {
 public:
  explicit AIBehavior_decorator(BehaviorNode child = nullptr) : Child(std::move(child)) {}
  BehaviorNode Child;

 protected:
  void AbortChildren() override {
    if (Child && Child->State() == EAIBehaviorState::RUNNING) Child->Abort();
  }
};

// Runs its child until it has succeeded so many times. If the child fails, the node fails at once.
class AIBehavior_repeat : public AIBehavior_decorator {
 public:
  AIBehavior_repeat(int count, BehaviorNode child) : AIBehavior_decorator(std::move(child)), count(count) {}

 protected:
  void Initialize() override { successes = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int count;
  int successes = 0;
};

// --- leaves

class AIBehavior_condi : public AIBehavior_base {  // succeeds if its condition holds, and else fails
 public:
  explicit AIBehavior_condi(std::function<bool()> condition) : condition(std::move(condition)) {}

 protected:
  EAIBehaviorState FrameTick(FP) override {
    return !condition || condition() ? EAIBehaviorState::SUCCESS : EAIBehaviorState::FAIL;
  }

 private:
  const std::function<bool()> condition;  // empty: holds always
};

// Calls a function once a run. The node fails if the function returns false or throws.
class AIBehavior_callback : public AIBehavior_base {
 public:
  explicit AIBehavior_callback(std::function<bool()> callback) : callback(std::move(callback)) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::function<bool()> callback;  // empty: the node succeeds
};

// Waits for a random time between a minimum and a maximum. The time is drawn in the constructor, so it is the same in
// each run. Maximum 0: waits for the minimum, without a random draw.
class AIBehavior_wait : public AIBehavior_base {
 public:
  AIBehavior_wait(FP minSeconds, FP maxSeconds);
  AIBehavior_wait(int minMs, int maxMs);
  const FP TimeWait;  // s

 protected:
  void Initialize() override { secondsSoFar = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP secondsSoFar;
};

// --- functions with which trees are written

inline BehaviorNode Sequence(BehaviorNodes children) { return Make<AIBehavior_sequence>(std::move(children)); }
inline BehaviorNode Selector(BehaviorNodes children) { return Make<AIBehavior_selector>(std::move(children)); }
struct ConditionalSequence {  // a struct, since the arguments of a function could be built in the wrong order
  std::vector<std::function<bool()>> conditions;
  BehaviorNodes children;
  operator BehaviorNode() const;
};
// Runs all children at once, until the first of them ends: Race({PauseMs(2000), Leaf<...>()}) sets a time limit.
inline BehaviorNode Race(BehaviorNodes children) {
  return Make<AIBehavior_parallel>(EAIBehaviorParallelType::ONE, EAIBehaviorParallelType::ONE, std::move(children));
}
// Runs all children at once, until all have succeeded or one has failed.
inline BehaviorNode Together(BehaviorNodes children) {
  return Make<AIBehavior_parallel>(EAIBehaviorParallelType::ALL, EAIBehaviorParallelType::ONE, std::move(children));
}
struct WeightedNode {
  int weight;
  BehaviorNode node;
};
// Draws one child for each run. A single child always runs, whatever its weight.
BehaviorNode RandomOf(std::initializer_list<WeightedNode> children);
inline BehaviorNode Repeat(int count, BehaviorNode child) { return Make<AIBehavior_repeat>(count, std::move(child)); }
inline BehaviorNode Condi(std::function<bool()> condi) { return Make<AIBehavior_condi>(std::move(condi)); }
// Calls a function. If that returns a bool, false makes the node fail.
BehaviorNode Callback(std::function<void()> action);
template <class Action>
concept ReturnsBool = requires(Action action) {
  requires std::is_same_v<decltype(action()), bool>;
};
template <ReturnsBool Action>
BehaviorNode Callback(Action action) {
  return Make<AIBehavior_callback>(std::move(action));
}
// Waits. With two numbers, the time is drawn when the tree is built.
inline BehaviorNode PauseMs(int min, int max = 0) { return Make<AIBehavior_wait>(min, max); }
inline BehaviorNode PauseSeconds(FP min, FP max) { return Make<AIBehavior_wait>(min, max); }
