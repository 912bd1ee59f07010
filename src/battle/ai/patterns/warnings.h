// Patterns that show on the floor where a blow will come. Only AIBehavior_move110010Warning is used by monsters.
#pragma once

#include "battle/ai/patterns/timed_move.h"

// Opens or closes markers on the floor, and waits so that the players see them.
class AIBehavior_EarlyWarning : public TimedMove {
 public:
  // IsTrue: opens the markers; false: closes them. timeMax: s.
  AIBehavior_EarlyWarning(::Entity& entity, std::vector<Ref<EffectEntity>> Warning, bool IsTrue, FP timeMax = 0.3_fp)
      : TimedMove(entity, timeMax), AWarning(std::move(Warning)), isTrue(IsTrue) {}

 protected:
  void Initialize() override;

  const std::vector<Ref<EffectEntity>> AWarning;

 private:
  const bool isTrue;
};
class AIBehaviorTree_warning : public AIBehavior_EarlyWarning {  // the same for one marker. It is no tree
 public:
  AIBehaviorTree_warning(::Entity& entity, Ref<EffectEntity> Warning, bool IsTrue, float timeMax)
      : AIBehavior_EarlyWarning(entity, {std::move(Warning)}, IsTrue, FP::FromFloat(timeMax)) {}
};

// Puts three markers where the monster would strike. The first one is at its target, or as far towards it as the attack
// reaches. The others are as far away as the target, 20 degrees to the left and to the right.
class AIBehavior_move130005 : public AIBehavior_EarlyWarning {
 public:
  AIBehavior_move130005(::Entity& entity, std::vector<Ref<EffectEntity>> effs)
      : AIBehavior_EarlyWarning(entity, std::move(effs), true) {}

 protected:
  void Initialize() override;
};
class AIBehavior_move110002 : public AIBehavior_move130005 {  // only the first of these markers
 public:
  AIBehavior_move110002(::Entity& entity, Ref<EffectEntity> Warning)
      : AIBehavior_move130005(entity, {std::move(Warning)}) {}
};

struct StripMark {
  FP seconds;
  FP length, width;
  FP ahead;            // units from the monster to where the strip begins
  bool grows = false;  // it only reaches its length at the end
};
// Shows a line on the floor in front of the monster, where it is about to strike. If the run is cut short, the line
// stays until the next warning.
class AIBehavior_move110010Warning : public AIBehavior_routine {
 public:
  AIBehavior_move110010Warning(::Entity& entity, StripMark mark)
      : AIBehavior_routine(entity), mark(mark), warningEff(entity, "Prefab/Monster/Pev/Line_Pev") {}

 protected:
  Routine Run() override;
  Wait ShowWarning();  // shows the line and waits. The caller has to hide it then

  const StripMark mark;
  ReusableEffect warningEff;
};
