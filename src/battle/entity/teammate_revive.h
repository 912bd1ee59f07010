// A dead hero of a team waits for somebody who stands beside him and presses the context button.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/world/component.h"

class CReviveComp : public BaseComponent, public ContextThing {
 public:
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerOprate(Player& player);  // he pressed it: the countdown starts

 protected:
  BaseEntity& Thing() override;
  SkillBtnState Use() const override;
  bool WantsButton() const override { return !bRevive; }
  void OnButton(Player& player, bool gets) override;
  void OnPress(Player& player) override { TriggerOprate(player); }

 private:
  void OnPlayerMove(Player& player);
  void StopRevive(bool isUp = false);
  Player& Dead() const;

  bool bRevive = false;             // the countdown runs
  Ref<Player> reviver;              // who began it, and must stay until its end
  FP reviveTimeCfg, curReviveTime;  // ms
};
