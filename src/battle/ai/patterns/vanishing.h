// Who vanishes, and is somewhere else when he comes back.
#pragma once

#include "battle/ai/engine/entity_behavior.h"

// Vanishes in a flash, and comes back somewhere else in the room.
class AIBehavior_move15000604 : public AIBehavior_move {
 public:
  explicit AIBehavior_move15000604(::Entity& entity)
      : AIBehavior_move15000604(entity, Mark(entity, "Prefab/Monster/Bullet/BOSS_150006_04")) {}

 protected:
  AIBehavior_move15000604(::Entity& entity, const Mark& flash) : AIBehavior_move(entity), left(flash), entered(flash) {}
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void Vanish();                     // 0.28 s later
  void ComeBack(TSVector position);  // it is seen 0.28 s later, also when the run is over by then

 private:
  void Flash(Mark& mark, bool isSeen);
  Mark left, entered;
  FP skillTime;  // when it comes back
  bool away = false;
};
