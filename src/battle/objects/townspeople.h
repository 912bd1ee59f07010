// People of the town whom heroes meet in a run. They give something, or change or sell weapons and parts. What they
// offer, and at what price, depends on how well the hero knows them and on the map.
#pragma once

#include "battle/objects/room_events.h"

struct TEvent_Custom;

class CRoomObjGoodEntity10721 : public RoomEvent {  // somebody of the town, who gives something, and goes
 public:
  Row<TEvent_Custom> CfgEventCustom;  // for the hero whom it serves
  std::string_view Item_Preview_Icon;
  int NpcLevel = 0;
  bool KnowThisNpc = true;

  int NpcEventID() const { return IDType - 10721 + 2001; }
  void CallStart() override;
  void OnOprateStart() override;

 protected:
  Press OnFirstPress(Player& hero) override;
  Press OnSecondPress(Player& hero) override;
  bool HasOffer() const;                      // one that can be read
  DropList Reward(const Player& hero) const;  // at most one entry of the offer
  void Describe(LMEvent_MapItemShowName& name) const override;

 private:
  void ResetNpcInfo(Player* hero);
};

class CRoomObjGoodEntity10722 : public CRoomObjGoodEntity10721 {  // takes the hero's weapon for another
 protected:
  Press OnSecondPress(Player& hero) override;
};

class CRoomObjGoodEntity10725 : public CRoomObjGoodEntity10721 {  // sells
 public:
  void OnOprateStart() override;

 protected:
  Press OnSecondPress(Player& hero) override;
  bool CanPay(Player& hero) const;
  void Pay(Player& hero) const;
  void Describe(LMEvent_MapItemShowName& name) const override;

 private:
  int CostMoney = 0;  // on this map
  int dropedCount = 0;
};

class CRoomObjGoodEntity10726 : public CRoomObjGoodEntity10725 {  // sells a part that fits the hero's weapon
 protected:
  Press OnSecondPress(Player& hero) override;
};
