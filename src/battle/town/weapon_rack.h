#pragma once

#include "battle/town/houses.h"

class WeaponPickup;

// One of the five places of the rack on which forged weapons wait for the hero. TownContext::rack has the weapons. The
// hero uses the weapon itself, and gets it when the server agrees.
class WeaponRackPlace : public TownFixture {
 public:
  WeaponRackPlace();
  ~WeaponRackPlace() override;
  static constexpr int FirstID = 50031, LastID = 50035;
  static void ShowAll();  // after a change of TownContext::rack. Logic core

  void CallStart() override;
  // A press on the place itself does nothing. While the smithy's level is too low for the rack, the place in the middle
  // still gets the hero's button, so that the player sees its name. The name tells what is missing.
  void TriggerOprate(Player&) override { ReleaseButton(); }

 private:
  int Weapon() const;  // the item id of the weapon on this place. 0: none
  void Show();
  bool CanTake() const;     // false: also tells the player why not
  Ref<WeaponPickup> shown;  // the weapon that the player sees
};
using CLobbyObjEntity50031 = WeaponRackPlace;  // old name
