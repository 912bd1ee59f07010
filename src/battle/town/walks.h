// How the people of the town spend their time: they stand, call out, and walk.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/engine/pattern.h"

// The behaviour tree of a person. Each Start function begins a behaviour that lasts until the next of these calls.
class AIBehaviorTree_Npc : public AIBehaviorTree_entity {
 public:
  using Path = std::vector<TSVector>;
  void StartStay(FP idleAnimInterval);  // stands. The interval is in seconds, from clip to clip. 0: no clips
  void StartYell(FP talkInterval);      // stands and calls out. The interval is in seconds. 0: no calls
  void StartPatrol(const Path& posList, FP talkInterval);  // walks to random places of the list, and calls out
  // Walks along the patrol to its nearer end, and then along the other path. Calls finishCb at the end.
  void StartOutDoor(const Path& patrolPosList, const Path& outdoorPosList, std::function<void()> finishCb);

 private:
  void Start(BehaviorNode leaf);
};
