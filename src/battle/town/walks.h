// How the people of the town spend their time.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/pattern.h"

// Each Start function replaces what the person has done so far, and goes on until the next one is called.
class AIBehaviorTree_Npc : public AIBehaviorTree_entity {
 public:
  using Path = std::vector<TSVector>;
  void StartStay(FP idleAnimInterval);                     // s between the clips that he plays; 0: none
  void StartYell(FP talkInterval);                         // stands. s between his calls; 0: he is silent
  void StartPatrol(const Path& posList, FP talkInterval);  // walks to places drawn by chance, and calls out, too
  // Walks along his patrol to its nearer end, and from there out of the town. Calls finishCb at the end.
  void StartOutDoor(const Path& patrolPosList, const Path& outdoorPosList, std::function<void()> finishCb);

 private:
  void Start(BehaviorNode leaf);
};
