// The portal to the next map. A boss's room gets it once it is cleared; who presses takes everybody along.
#pragma once

#include "battle/objects/operable.h"

class CRoomObjGoodEntity10501 : public CPlayerOprateEntityBase {
 public:
  void OnTranslate(Player& player);  // the press: everybody goes on

 protected:
  SkillBtnState Use() const override;
  void OnButton(Player&, bool) override {}  // it has no name
  void OnPress(Player& player) override;
};

void OpenPortal(CRoomInstance& room);  // in its middle, if it has none
