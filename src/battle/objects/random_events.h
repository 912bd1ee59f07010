// Events that are chosen by chance when their room is created. Some give goods, and others change an attribute of the
// hero.
#pragma once

#include "battle/objects/booths.h"
#include "battle/objects/room_events.h"
#include "config/row.h"

struct TEvent_Custom_Turn;

class RandomEvent : public OfferingObject {  // three booths, a wheel of fortune, or weapons for sale
 public:
  // What the event has become: the values of iMapEntityID. In spite of their name, they aren't ids of objects on a map.
  enum Kind { Booths = 10703, Wheel, Weapons, Well, Shrine, Parcel };
  Row<TEvent_Custom_Turn> event_Custom_Turn;  // what the event offers; null: nothing, and nobody can use it
  void CallAwake() override;
  void OnDispose() override;

 protected:
  virtual Row<TEvent_Custom_Turn> DrawEvent() const;
  Outcome Accept(Player& hero) override;

 private:
  struct Award {
    std::string goods;  // such as "2;30101;1": type, id, count
    int weight;         // out of 10,000
  };
  std::vector<Award> ReadAwards() const;
  void LayAwardsOnBooths();
  DropList DrawAward(const Player& hero) const;  // empty: the hero wins nothing
  void ReportAchievement(const Player& hero) const;
  std::vector<Award> awards;  // empty if the event changes an attribute
  BoothRow boothRow;          // only of the kind Booths
};
using CRoomObjGoodEntity10703 = RandomEvent;  // old name

class WellShrineOrParcel : public RandomEvent {
 protected:
  Row<TEvent_Custom_Turn> DrawEvent() const override;
};
using CRoomObjGoodEntity10704 = WellShrineOrParcel;  // old name
