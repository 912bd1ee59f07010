// Who vanishes, and is somewhere else when he comes back.
#pragma once

#include "battle/ai/engine/pattern.h"

// Vanishes and comes back in a flash. When and where is a subclass's business.
class AIBehavior_vanish : public AIBehavior_told {
 protected:
  AIBehavior_vanish(::Entity& entity, const Mark& flash) : AIBehavior_told(entity), left(flash), entered(flash) {}
  void Vanish();                     // 0.28 s later
  void ComeBack(TSVector position);  // it is seen 0.28 s later, also when the run is over by then

 private:
  void Flash(Mark& mark, bool isSeen);
  Mark left, entered;
  bool away = false;
};
