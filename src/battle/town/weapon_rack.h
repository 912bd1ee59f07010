// A place of the rack on which forged weapons wait for the hero. What lies there stands in TownRun, and the server
// decides who takes it: a press only asks.
#pragma once

#include "battle/town/houses.h"

class CGameObjFoodEntity4002;

class CLobbyObjEntity50031 : public CLobbyObjEntityBase {
 public:
  CLobbyObjEntity50031();
  ~CLobbyObjEntity50031() override;
  static constexpr int First = 50031, Last = 50035;
  static void ShowAll();  // as TownRun has them by now. Logic core

  void CallStart() override;
  void TriggerOprate(Player&) override { SetHideName(); }  // one place says what is missing; that is all

 private:
  int Weapon() const;  // that shall lie there; 0 for none
  void Show();
  bool MayTake() const;
  Ref<CGameObjFoodEntity4002> shown;
};
