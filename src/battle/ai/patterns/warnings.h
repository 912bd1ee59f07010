// A pattern that marks on the floor where a strike will come.
#pragma once

#include "battle/ai/engine/pattern.h"

struct StripMark {
  FP seconds;
  FP length, width;
  FP ahead;            // m from the monster to where the strip begins
  bool grows = false;  // the strip only reaches its length at the end
};
// Marks a strip on the floor in front of the monster, where it is about to strike.
class MarkStripAhead : public MonsterRoutine {
 public:
  MarkStripAhead(::Entity& entity, StripMark mark)
      : MonsterRoutine(entity), mark(mark), stripEffect(entity, "Prefab/Monster/Pev/Line_Pev") {}

 protected:
  Routine Run() override;
  Wait ShowWarning();  // shows the mark, and waits for its time. The end of the run hides it

  const StripMark mark;
  ReusableEffect stripEffect;
};
using AIBehavior_move110010Warning = MarkStripAhead;  // old name
