#pragma once

#include "battle/objects/operable.h"

// The box with the award of the day. At a press, the player chooses between the award, and twice the award for an ad.
// When the server has given it, the main core calls Open(): the lid opens, and the box vanishes.
class DailyAwardChest : public UsableObject {
 public:
  static constexpr int Type = 50250;
  static void Open();  // on the logic core. Does nothing if the town has no box now

  FP GetOprateDistance() const override { return 1.35_fp; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool isOpen = false;
};
using CLobbyObjEntity50250 = DailyAwardChest;  // old name
