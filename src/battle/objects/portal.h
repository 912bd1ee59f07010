#pragma once

#include "battle/objects/operable.h"

// The portal to the next map. It opens when the room of a boss is cleared. If a hero uses it, all heroes go on.
class NextMapPortal : public UsableObject {
 public:
  void TriggerOprate(Player& hero) override;

 protected:
  SkillBtnState ButtonState() const override;
  bool ServesEveryHero() const override { return true; }
  bool IsPressCostly(const Player&) override { return true; }  // all goods on this map are lost
  void OnButtonChanged(Player&, bool) override {}              // the portal has no name to show
};
using CRoomObjGoodEntity10501 = NextMapPortal;  // old name

void OpenPortal(CRoomInstance& room);  // in the middle of the room, unless it has one
