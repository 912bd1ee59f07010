#pragma once

#include "battle/objects/operable.h"

// The portal to the next map. It opens in a boss's room that is cleared, and the hero who uses it takes all others
// along.
class CRoomObjGoodEntity10501 : public CPlayerOprateEntityBase {
 public:
  void OnTranslate(Player& player);  // all heroes go on, if this one has the button for the portal

 protected:
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player&, bool) override {}  // the portal has no name to show
  void OnButtonPress(Player& player) override;
};

void OpenPortal(CRoomInstance& room);  // in the middle of the room, unless it has one
