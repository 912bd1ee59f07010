// A dead hero has this component in a team. A friend who stands beside him can press the context button and revive him.
// It takes a while, and the friend has to stay. If he dies there, it goes on, unless all heroes are dead.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/world/component.h"

class CReviveComp : public BaseComponent, public Interactable {
 public:
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerOprate(Player& player);  // Oprate: the context button. The friend has pressed it: the countdown starts

 protected:
  BaseEntity& GetEntity() override;
  SkillBtnState ButtonState() const override;
  bool WantsButton() const override { return !bRevive; }
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override { TriggerOprate(player); }

 private:
  void OnPlayerMove(Player& player);
  void StopRevive(bool isUp = false);  // isUp: the dead hero gets up. false: the friend has left
  Player& DeadHero() const;

  bool bRevive = false;  // the countdown runs
  Ref<Player> reviver;   // the friend. null: no countdown
  FP reviveTimeCfg;      // ms that a revival takes
  FP curReviveTime;      // ms that have passed
};
