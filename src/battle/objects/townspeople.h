// People of the town whom heroes meet in a run. They give something away, exchange weapons, or sell goods and parts for
// weapons. The offer depends on the player's friendship with the person, and the price on the map.
#pragma once

#include "battle/objects/room_events.h"

struct TEvent_Custom;

class GiftGiver : public RoomEventObject {  // gives something away, and disappears
 public:
  Row<TEvent_Custom> CfgEventCustom;   // the offer to the hero who has the button; null: none
  std::string_view Item_Preview_Icon;  // of the offer to this device's player; empty: none
  int NpcLevel = 0;                    // of the friendship, from 1
  bool KnowThisNpc = true;  // false: no friend of the player's. He sees the offer for level 1, but doesn't get it

  int NpcEventID() const { return IDType - 10721 + 2001; }  // the person's id in the town: 2001 for 10721, and so on
  void CallStart() override;
  void OnOprateStart() override;

 protected:
  AfterPress OnFirstPress(Player& hero) override;
  AfterPress OnSecondPress(Player& hero) override;
  bool HasOffer() const;                      // false: there is none, or its goods can't be read
  DropList Reward(const Player& hero) const;  // draws one of the offer's goods, or none
  void AddOfferToName(LMEvent_MapItemShowName& name) const override;

 private:
  void ResetNpcInfo(Player* hero);
};
using CRoomObjGoodEntity10721 = GiftGiver;  // its name in the game

class WeaponExchanger : public GiftGiver {  // exchanges the hero's weapon for another one
 protected:
  AfterPress OnSecondPress(Player& hero) override;
};
using CRoomObjGoodEntity10722 = WeaponExchanger;  // its name in the game

class GoodsSeller : public GiftGiver {  // sells goods, as often as a hero can pay
 public:
  void OnOprateStart() override;

 protected:
  AfterPress OnSecondPress(Player& hero) override;
  bool CanPay(Player& hero) const;  // false: tells the player
  void TakePayment(Player& hero) const;
  void AddOfferToName(LMEvent_MapItemShowName& name) const override;

 private:
  int CostMoney = 0;    // gold, on this map
  int dropedCount = 0;  // sales so far
};
using CRoomObjGoodEntity10725 = GoodsSeller;  // its name in the game

class WeaponPartSeller : public GoodsSeller {  // sells a part for the hero's weapon
 protected:
  AfterPress OnSecondPress(Player& hero) override;
};
using CRoomObjGoodEntity10726 = WeaponPartSeller;  // its name in the game
