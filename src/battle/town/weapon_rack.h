#pragma once

#include "battle/town/houses.h"

class CGameObjFoodEntity4002;

// One of the five places of the rack on which forged weapons wait for the hero. TownContext::rack tells which weapon
// lies on it. The hero presses at the weapon itself, and gets it when the server agrees.
class CLobbyObjEntity50031 : public CLobbyObjEntityBase {
 public:
  CLobbyObjEntity50031();
  ~CLobbyObjEntity50031() override;
  static constexpr int FirstID = 50031, LastID = 50035;
  static void ShowAll();  // after a change of TownContext::rack. Logic core

  void CallStart() override;
  // Does nothing. While the smithy's level is too low for the rack, one of the places can be used, and its name tells
  // what is missing.
  void TriggerOprate(Player&) override { SetHideName(); }

 private:
  int Weapon() const;  // that has to lie here; 0: none
  void Show();
  bool CanTake() const;  // false: tells the player why not
  Ref<CGameObjFoodEntity4002> shown;
};
