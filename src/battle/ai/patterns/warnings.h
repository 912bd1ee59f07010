// Patterns that mark on the floor where a strike will come. Monsters only use AIBehavior_move110010Warning.
#pragma once

#include "battle/ai/patterns/timed_move.h"

// Opens or closes markers on the floor, and waits so that the players see them.
class AIBehavior_EarlyWarning : public TimedMove {
 public:
  AIBehavior_EarlyWarning(::Entity& entity, std::vector<Ref<EffectEntity>> markers, bool open, FP seconds = 0.3_fp)
      : TimedMove(entity, seconds), AWarning(std::move(markers)), isTrue(open) {}

 protected:
  void Initialize() override;

  const std::vector<Ref<EffectEntity>> AWarning;  // the markers

 private:
  const bool isTrue;  // opens the markers. False: closes them
};
class AIBehaviorTree_warning : public AIBehavior_EarlyWarning {  // the same for one marker. This is no tree
 public:
  AIBehaviorTree_warning(::Entity& entity, Ref<EffectEntity> marker, bool open, float seconds)
      : AIBehavior_EarlyWarning(entity, {std::move(marker)}, open, FP::FromFloat(seconds)) {}
};

// Puts three markers where the monster could strike. The first marker is at its target, or as far on the way there as
// the attack reaches. The others are at the target's distance, 20 degrees to the left and to the right.
class AIBehavior_move130005 : public AIBehavior_EarlyWarning {
 public:
  AIBehavior_move130005(::Entity& entity, std::vector<Ref<EffectEntity>> markers)
      : AIBehavior_EarlyWarning(entity, std::move(markers), true) {}

 protected:
  void Initialize() override;
};
class AIBehavior_move110002 : public AIBehavior_move130005 {  // only the first of these markers
 public:
  AIBehavior_move110002(::Entity& entity, Ref<EffectEntity> marker)
      : AIBehavior_move130005(entity, {std::move(marker)}) {}
};

struct StripMark {
  FP seconds;
  FP length, width;
  FP ahead;            // units from the monster to where the strip begins
  bool grows = false;  // the strip only reaches its length at the end
};
// Marks a strip on the floor in front of the monster, where it is about to strike. If the run is cut short, the mark
// stays until the next warning.
class AIBehavior_move110010Warning : public AIBehavior_routine {
 public:
  AIBehavior_move110010Warning(::Entity& entity, StripMark mark)
      : AIBehavior_routine(entity), mark(mark), warningEff(entity, "Prefab/Monster/Pev/Line_Pev") {}

 protected:
  Routine Run() override;
  Wait ShowWarning();  // shows the mark, and waits for its time. Then the caller has to hide warningEff

  const StripMark mark;
  ReusableEffect warningEff;
};
