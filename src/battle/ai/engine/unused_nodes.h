// Nodes of behaviour trees that no monster of the game uses.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/ai/engine/behavior.h"

// A selector that tries its children again in each frame, from the first one on. If it chooses another child than
// before, it aborts the old one.
class AIBehavior_activeSelector : public AIBehavior_selector {
 public:
  using AIBehavior_selector::AIBehavior_selector;

 protected:
  EAIBehaviorState FrameTick(FP deltaTime) override;
};

// Ticks its behaviours in the frames in which its conditions hold. In the other frames the behaviours pause, and later
// they go on where they were.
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

// --- cooldowns

enum class ECDType { BEGIN_CD, END_CD };  // a cooldown starts when its behaviour begins, or ends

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
// behaviour that fails is run again.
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
