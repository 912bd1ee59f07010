// In a team, a dead hero has this component. A friend's hero who stands beside him can revive him with the context
// button. That takes a few seconds, and the friend has to stay. If the friend dies there, the revival goes on, unless
// all heroes are dead.
//
// OnButtonPress() begins the revival, FrameTick() counts its time, and StopRevive() ends it.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/world/component.h"

class CReviveComp : public BaseComponent, public Interactable {
 public:
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void TriggerOprate(Player& player);  // "Oprate" is the context button: the friend has pressed it, and revives him now

 protected:
  BaseEntity& GetEntity() override;
  SkillBtnState ButtonState() const override;
  bool ServesEveryHero() const override { return true; }
  bool WantsButton() const override { return !reviver; }
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override { TriggerOprate(player); }

 private:
  void OnPlayerMove(Player& player);
  enum class End { FriendLeft, Revived };
  void StopRevive(End end);
  Player& DeadHero() const;

  Ref<Player> reviver;  // the friend who revives the hero now. null: nobody
  FP duration;          // ms that a revival takes
  FP passedTime;        // ms since it began
};
