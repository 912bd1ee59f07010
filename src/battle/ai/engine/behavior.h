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
#include "battle/world/weight_random.h"

enum class EAIBehaviorState {
  INVALID,  // never ticked
  RUNNING,
  SUCCESS,
  FAIL,
  ABORT  // stopped from outside
};
enum class EAIBehaviorParallelType { ALL = 0, ONE = -1 };  // how many children have to succeed or fail
enum class ECDType { BEGIN_CD, END_CD };                   // a cooldown starts when its behaviour begins, or ends

// A node. Each run goes through Initialize, FrameTick in each frame, Terminate and UndoChanges, and the next Tick
// begins another run.
class AIBehavior_base : public Object {
 public:
  AIBehavior_base() : Object(&worldDeletionList) {}
  EAIBehaviorState State() const { return _state; }
  bool IsTerminate() const {  // the last run has ended with a result
    return _state == EAIBehaviorState::SUCCESS || _state == EAIBehaviorState::FAIL;
  }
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
  EAIBehaviorState _state = EAIBehaviorState::INVALID;
  bool isEnding = false;  // Abort() or EndRun() is on the stack
};
using BehaviorNode = Ref<AIBehavior_base>;
using BehaviorNodes = std::vector<BehaviorNode>;

// --- several children

class AIBehavior_composite : public AIBehavior_base {
 public:
  explicit AIBehavior_composite(BehaviorNodes children = {}) : _listChild(std::move(children)) {}
  virtual AIBehavior_base* CurChild() const;  // null: there are no more children
  virtual void AddChild(BehaviorNode child);
  virtual void RemoveChild(const BehaviorNode& child);  // once, if the node is in the list several times

  // --- nothing here calls these
  virtual void ClearChild() { _listChild.clear(); }

 protected:
  void Initialize() override { _curIndex = 0; }
  void AbortChildren() override;
  std::vector<BehaviorNode> _listChild;
  std::size_t _curIndex = 0;  // of CurChild()
};

// Runs its children one after the other, and fails with the first one that fails. Each child starts in the frame after
// the one before it has succeeded.
class AIBehavior_sequence : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// A sequence that begins with conditions. They are tested once a run, one in each frame, and not while the children
// run.
class AIBehavior_condiSequence : public AIBehavior_sequence {
 public:
  using AIBehavior_sequence::AIBehavior_sequence;
  void AddCondi(BehaviorNode condition);

  // --- nothing here calls these
  void ClearChild() override { _listChild.resize(std::size_t(conditionCount)); }

 private:
  std::ptrdiff_t conditionCount = 0;  // conditions are the first nodes of _listChild
};

// Runs the first child that doesn't fail, and fails if all children do. All of them may be tried in a single frame.
// While the chosen child runs, the earlier children are not tried again.
class AIBehavior_selector : public AIBehavior_composite {
 public:
  using AIBehavior_composite::AIBehavior_composite;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// A selector that tries its children again in each frame, from the first one on. If it chooses another child than
// before, it aborts the old one. No monster uses this.
class AIBehavior_activeSelector : public AIBehavior_selector {
 public:
  using AIBehavior_selector::AIBehavior_selector;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// Runs all children at once, until one or all of them (TypeSuccess, TypeFail) have succeeded or failed. If both are
// true in the same frame, the node fails.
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
  std::size_t _numSuccess = 0, _numFail = 0;  // needed for an end
  std::size_t _curSuccess = 0, _curFail = 0;  // so far in this run
};

// Draws one child for each run, by weight.
class AIBehavior_random : public AIBehavior_composite {
 public:
  // maxContinue: how often the same child may be drawn in a row
  explicit AIBehavior_random(int maxContinue) : _random(maxContinue) {}
  void AddChild(BehaviorNode child) override { AddChild(std::move(child), 1); }
  void AddChild(BehaviorNode child, int weight);
  void RemoveChild(const BehaviorNode&) override;  // only logs an error: a weight can't be removed

  // --- nothing here calls these
  void ClearChild() override;  // only logs an error, too

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  WeightRandomCount _random;
  BehaviorNode _curChild;  // null: there was nothing to draw from, and each run succeeds at once
  int totalWeight = 0;
  bool isErrorLogged = false;  // the log says that no child has a weight
};

// Ticks its behaviours in the frames in which its conditions hold. In the other frames the behaviours pause, and later
// they go on where they were. No monster uses this.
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
  void AddChild(BehaviorNode child) { Child = std::move(child); }  // replaces the old child
  BehaviorNode Child;

 protected:
  void AbortChildren() override {
    if (Child && Child->State() == EAIBehaviorState::RUNNING) Child->Abort();
  }
};

// Runs its child several times. If the child fails, the node fails at once.
class AIBehavior_repeat : public AIBehavior_decorator {
 public:
  explicit AIBehavior_repeat(int count, BehaviorNode child = nullptr)
      : AIBehavior_decorator(std::move(child)), Count(count) {}
  int Count;  // how often the child has to succeed

 protected:
  void Initialize() override { _curCount = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  int _curCount = 0;
};

// A behaviour with a cooldown ("CD"), for AIBehavior_cdQueue. The first run needs no cooldown before it. An abort
// starts the cooldown, too.
class AIBehavior_cd : public AIBehavior_decorator {
 public:
  explicit AIBehavior_cd(FP timeCD) : timeCD(timeCD) {}
  std::string Name;
  int Priority = 0;  // the behaviour with the smallest number is preferred
  ECDType CDType = ECDType::BEGIN_CD;
  FP Percent() const { return percent; }
  bool CalPercent(FP deltaTime);  // lets the cooldown go on by a frame. True: the behaviour is ready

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
  const FP timeCD;  // s
  FP percent = 1;   // of the cooldown, from 0 to 1 (ready)
  FP _tickCur;      // s since the cooldown began
};

// Runs one behaviour at a time. If the cooldowns of several behaviours are over, the smallest priority number wins. A
// behaviour that fails is run again. No monster uses this.
class AIBehavior_cdQueue : public AIBehavior_base {
 public:
  void AddChild(BehaviorNode child, FP timeCD, int priority, ECDType cdType, std::string name);
  AIBehavior_cd* GetCD(std::string_view nameCD) const;  // null: no behaviour has this name
  Ref<AIBehavior_cd> CurChild;                          // null: none runs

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
  const std::function<bool()> _condi;  // empty: holds always
};

// Calls a function once a run. The node fails if the function returns false or throws.
class AIBehavior_callback : public AIBehavior_base {
 public:
  explicit AIBehavior_callback(std::function<bool()> callback) : _callback(std::move(callback)) {}

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const std::function<bool()> _callback;  // empty: the node succeeds
};

// Waits for a random time between a minimum and a maximum. The time is drawn in the constructor, so it is the same in
// each run. Maximum 0: waits for the minimum, without a random draw.
class AIBehavior_wait : public AIBehavior_base {
 public:
  AIBehavior_wait(FP timeMin, FP timeMax);    // s
  AIBehavior_wait(int timeMin, int timeMax);  // ms
  const FP TimeWait;                          // s

 protected:
  void Initialize() override { _curTime = 0; }
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  FP _curTime;
};

// --- functions with which trees are written

inline BehaviorNode Sequence(BehaviorNodes children) { return Make<AIBehavior_sequence>(std::move(children)); }
inline BehaviorNode Selector(BehaviorNodes children) { return Make<AIBehavior_selector>(std::move(children)); }
struct ConditionalSequence {  // a struct, since the arguments of a function could be built in the wrong order
  std::vector<std::function<bool()>> conditions;
  BehaviorNodes children;
  operator BehaviorNode() const;
};
using CondiSequence = ConditionalSequence;  // its name in the game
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
