// People of the town whom heroes meet in a run. What they offer depends on the player's friendship with them.
#pragma once

#include "battle/level/drop_spread.h"
#include "battle/objects/room_events.h"
#include "config/row.h"

struct TEvent_Custom;

class Townsperson : public OfferingObject {
 public:
  int NpcEventID() const { return IDType - 10721 + 2001; }  // the person's id in the town: 2001 for 10721, and so on
  void CallStart() override;

 protected:
  bool CanOffer(Player& hero) override;
  void OnButtonChanged(Player& hero, bool gets) override;
  virtual void OnButtonGained(Player& hero) { LoadOffer(hero); }  // before the player sees the name and the offer
  LMEvent_MapItemShowName NameToShow() const override;
  DropList DrawGoods(const Player& hero) const;  // one of the offer's goods, or none

  Row<TEvent_Custom> CfgEventCustom;  // the offer to the hero who has the button; null: none
  int NpcLevel = 0;                   // of the friendship, from 1

 private:
  void LoadOffer(Player& hero);
  bool HasOffer() const;
  bool KnowThisNpc = true;  // false: no friend of the player's. He sees the offer for level 1, but doesn't get it
};

class GiftGiver : public Townsperson {  // gives something away, and disappears
 protected:
  Outcome Accept(Player& hero) override;
};
using CRoomObjGoodEntity10721 = GiftGiver;  // old name

class WeaponExchanger : public Townsperson {  // gives the hero another weapon for his own
 protected:
  Outcome Accept(Player& hero) override;
};
using CRoomObjGoodEntity10722 = WeaponExchanger;  // old name

class Seller : public Townsperson {
 protected:
  void OnButtonGained(Player& hero) override;
  LMEvent_MapItemShowName NameToShow() const override;
  bool CanPay(Player& hero) const;  // false: tells the player
  void TakePayment(Player& hero) const;

 private:
  int price = 0;  // gold, on this map
};

class GoodsSeller : public Seller {  // sells goods, as often as a hero can pay
 protected:
  Outcome Accept(Player& hero) override;

 private:
  int sales = 0;  // so far
};
using CRoomObjGoodEntity10725 = GoodsSeller;  // old name

class WeaponPartSeller : public Seller {  // sells a part for the hero's weapon
 protected:
  Outcome Accept(Player& hero) override;
};
using CRoomObjGoodEntity10726 = WeaponPartSeller;  // old name
