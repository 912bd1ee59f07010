// What the world of a battle or of the town gets to know about the player's bag: what his hero carries, and what lies
// on the ground before him.
#pragma once

#include <vector>

#include "shell/events/prop_data.h"

class BagInWorld {
 public:
  void OnWorldReady(const std::vector<PropData>& bag);
  void OnWorldDestroyed() { hasWorld = false; }
  void Clear();  // another player may log in

  static void Publish(const std::vector<PropData>& bag);  // the next world begins with it
  // The bag has changed. Tells the world which items are new.
  void AddGains(const std::vector<PropData>& oldBag, const std::vector<PropData>& newBag) const;
  void Drop(const PropData& item);           // it was in the bag, and falls to the ground before the hero
  void DropUncarried(const PropData& item);  // it hasn't come into the bag, and lies before the hero again

 private:
  void Add(const PropData& item) const;

  bool hasWorld = false;          // a world is running, with its hero
  std::vector<PropData> dropped;  // while there was no world. The next one gets them
};
