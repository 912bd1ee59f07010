// What the world of a battle or of the town gets to know about the player's bag: what his hero carries, and what lies
// on the ground before him.
#pragma once

#include <vector>

#include "shell/events/prop_data.h"

class BagInWorld {
 public:
  void OnWorldReady(const std::vector<PropData>& bag);
  void OnWorldDestroyed() { hasWorld = false; }
  void Clear() { dropped.clear(); }  // another player may log in

  void Add(const PropData& item) const;      // it has come into the bag
  void Drop(const PropData& item);           // it was in the bag, and falls to the ground before the hero
  void DropUncarried(const PropData& item);  // it hasn't come into the bag, and lies before the hero again

 private:
  bool hasWorld = false;          // a world is running, with its hero
  std::vector<PropData> dropped;  // while there was no world. The next one gets them
};
