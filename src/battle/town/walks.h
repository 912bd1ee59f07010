// How the people of the town spend their time. Each of these goes on until he is told to do something else.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/pattern.h"

class AIBehaviorTree_Npc : public AIBehaviorTree_entity {
 public:
  using Path = std::vector<TSVector>;
  void StartStay(FP idleAnimInterval);  // s between the clips that he plays; 0: none
  void StartYell(FP talkInterval);      // s between his calls; 0: he is silent. So is who walks
  void StartPatrol(const Path& posList, FP talkInterval);
  // Along his patrol to its nearer end, from there the way out, and then what finishCb does.
  void StartOutDoor(const Path& patrolPosList, const Path& outdoorPosList, std::function<void()> finishCb);

 private:
  void Start(BehaviorNode leaf);
};
