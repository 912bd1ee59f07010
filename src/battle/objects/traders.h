// Trade in a level: a merchant with a window, and booths with goods for sale. People of the town: townspeople.h.
#pragma once

#include <set>
#include <vector>

#include "battle/objects/booths.h"
#include "battle/objects/room_events.h"
#include "config/row.h"

struct TEvent_Custom_Angel;
struct TEvent_Custom_Demon;

class RoomMerchant : public RoomEventObject {  // a press opens the window with his offers
 public:
  Row<TEvent_Custom_Demon> NpcCfg;  // which merchant he is, and what he offers; null: the table is empty
  void CallAwake() override;
  void TriggerOprate(Player& hero) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  std::vector<eFakeEventIdDefs> EventKeys() const override;

 private:
  void OnOfferChosen();
  bool isDoneForPlayer = false;  // only in a team: the player of this device has chosen an offer
};
using CRoomObjGoodEntity10700 = RoomMerchant;  // old name

// Booths with things for sale. A press on the object behind them only shows a text ("tips").
class BoothSale : public RoomEventObject {
 public:
  std::vector<Row<TEvent_Custom_Angel>> event_Custom_Angels;  // by booth
  void CallAwake() override;
  void OnDispose() override;
  void TriggerOprate(Player& hero) override;
  void OnPlayerMove(Player& hero) override;

 protected:
  void OnBindPhysics(int id) override { CreateBody(id, {1.5_fp, 5, 1.5_fp}); }
  void OnButtonChanged(Player& hero, bool gets) override;

 private:
  void ShowTips(const Player& reader, bool show);
  BoothRow booths;
  std::set<int> readers;  // ids of the heroes whose players see the text
};
using CRoomObjGoodEntity10701 = BoothSale;  // old name
