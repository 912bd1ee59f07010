// The box with the day's award. It offers to double that for an ad, opens once the server has given it, and goes.
#pragma once

#include "battle/objects/operable.h"

class CLobbyObjEntity50250 : public CPlayerOprateEntityBase {
 public:
  static constexpr int Type = 50250;
  static void Open();  // the one that stands there, if any. Logic core

  FP GetOprateDistance() const override { return 1.35_fp; }
  void TriggerOprate(Player& player) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool opens = false;
};
