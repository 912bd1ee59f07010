// Who trades in a level: the merchant with his window, and booths with goods for sale. People of the town who do so:
// townspeople.h.
#pragma once

#include "battle/objects/room_events.h"

struct TEvent_Custom_Angel;
struct TEvent_Custom_Demon;

class CRoomObjGoodEntity10700 : public RoomEvent {  // a merchant, whose window has the choices
 public:
  Row<TEvent_Custom_Demon> NpcCfg;
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;
  bool OnDisableOprate(const MLEvent_DisableOprate& event) override;

 protected:
  void SendShowTips(int64_t, bool) override {}  // the view would open the window

 private:
  bool isDoneHere = false;  // with the player of this device
};

class CRoomObjGoodEntity10701 : public RoomEvent {  // booths with things for sale
 public:
  std::vector<Row<TEvent_Custom_Angel>> event_Custom_Angels;  // by booth
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  int RandomBoothCount(int playerCount) const;
  Row<TGoods_Goods> good_goods;
};
