// The base classes of the objects in rooms that serve heroes, such as merchants, wells, boxes with a reward and cages.
#pragma once

#include <string>
#include <vector>

#include "battle/objects/operable.h"

class RoomEventObject : public UsableObject {
 protected:
  void OnBindPhysics(int id) override { CreateBody(id, {1.2_fp, 5, 1.2_fp}, {0, 0, 0.5_fp}); }
  void CreateBody(int id, TSVector size, TSVector center = {});
  void DisableWithError(std::string_view missing);  // nobody can use the object. Logs what its row in the tables lacks
};

// An object that offers something. With the first press, the player sees the offer and its price. With the second one,
// his hero accepts it. The offer is hidden when the hero loses the button.
class OfferingObject : public RoomEventObject {
 public:
  // What the player reads when a press has failed, or after a weapon was modified.
  enum PressReply {
    NotEnoughGold = 1,
    // --- only from people of the town
    NotFriends,       // also if the person has no offer for this player
    PartIsInstalled,  // the weapon has a part already
    PartDoesNotFit,
    NoWeapon,  // the hero has no weapon, or it can't be exchanged or changed
    NoPart,    // no part was found for this weapon
    Modified   // the weapon gets its part
  };
  // What the object's view gets as LMEvent_OnPlalyerOprate::IndexOprate.
  enum PressIndex { NoOffer, OfferShown, OfferTaken };  // OfferTaken: the object is used up

  void TriggerOprate(Player& hero) override;

 protected:
  virtual bool CanOffer(Player&) { return true; }  // at the first press. False: there is no offer for this hero
  enum class Outcome {
    KeepsButton,  // the hero's next press shows the offer again
    LosesButton,  // the hero has no button for the object until his next step
    UsedUp        // nobody can use the object any more
  };
  virtual Outcome Accept(Player& hero) = 0;  // at the second press

  void OnButtonChanged(Player& hero, bool gets) override;
  bool IsOfferShown() const override { return isOfferShown; }
  void SendPressReply(const Player& hero, PressReply reply) const;

 private:
  void TellView(const Player& hero, PressIndex index) const;
  bool isOfferShown = false;  // the next press accepts the offer
};

// The entries of a cell that can be given, such as "2;30101;1;10000|1;0;50;10000". Logs once if there are others.
std::vector<std::string> ReadGoods(const BaseEntity& event, std::string_view cell);

// The place in the entity's room that is nearest to this one, and where a hero can stand.
TSVector NearestFreeInRoom(const BaseEntity& entity, TSVector place);
