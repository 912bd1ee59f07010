// A dead hero of a team waits for somebody who stands beside him and presses the context button.
#pragma once

#include "battle/entity/component.h"

class CReviveComp : public BaseComponent {
 public:
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerOprate(Player& player);  // he pressed it: the countdown starts

 private:
  void OnPlayerMove(Player& player);
  void SetHideName();  // the reviver's button says something else again
  void StopRevive();
  Player& Dead() const;

  Ref<Player> playerObj;            // the one in reach
  bool bRevive = false;             // the countdown runs
  FP reviveTimeCfg, curReviveTime;  // ms
};
