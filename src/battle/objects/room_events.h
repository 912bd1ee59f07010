// Objects in rooms of events: wells, wheels and others that cost gold, and the challenge. Most take two presses: the
// first one shows the offer and its price, the second one takes it. Merchants: traders.h. People of the town:
// townspeople.h. Cages: cage.h.
#pragma once

#include <string>
#include <vector>

#include "battle/level/drop_spread.h"
#include "battle/objects/room_objects.h"

struct TEvent_Custom_Task;
struct TEvent_Custom_Turn;

class RoomEventObject : public CPlayerOprateEntityBase {
 public:
  // What the object's view says to the hero. Wells, wheels and such know only NotEnoughGold.
  enum PressReply { NotEnoughGold = 1, NotFriends, PartIsInstalled, PartDoesNotFit, NoWeapon, NoPart, Modified };
  void TriggerOprate(Player& hero) override;
  void SetHideName() override { SetHideNameBetweenPresses(); }
  bool OnDisableOprate(const MLEvent_DisableOprate& event) override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  enum class AfterPress {  // what follows a press
    OfferShown,            // the hero sees the offer; his next press takes it
    KeepsButton,           // done. He keeps the button, and the next press shows the offer again
    LosesButton,           // done. He loses the button until his next step
    UsedUp                 // done, and nobody can use the object any more
  };
  virtual AfterPress OnFirstPress(Player&) { return AfterPress::OfferShown; }
  virtual AfterPress OnSecondPress(Player&) { return AfterPress::KeepsButton; }

  void OnBindPhysics(int id) override;
  void CreateBody(int id, TSVector size, TSVector center);
  void SendShowTips(int64_t uin, bool show) override;
  void SendPressReply(const Player& hero, PressReply reply) const;
  void DisableWithError(
      std::string_view missing);  // logs what its row lacks. The object stands there, and is of no use
  // The entries of a cell that name something to give, such as "2;30101;1;10000|1;0;50;10000". Reports the others once.
  std::vector<std::string> ReadGoods(std::string_view cell) const;
  TSVector NearestFreeInRoom(TSVector place) const;  // the nearest place in the room where a hero can stand

  std::vector<Ref<BaseEntity>> boothList;
  void CreateBooths(const std::vector<FP>& places);  // in front of the object. 0: right before it; 1: 2.5 m beside that
  // Lays the goods on a booth. Returns the thing that a player may also have for watching an ad: that on the leftmost
  // booth, if he plays alone. Otherwise null.
  Ref<BaseEntity> PutOnBooth(std::size_t booth, const DropList& goods) const;
};

// Becomes one of several events by chance: booths, a wheel or weapons for sale.
class CRoomObjGoodEntity10703 : public RoomEventObject {
 public:
  Row<TEvent_Custom_Turn> event_Custom_Turn;  // null: no row was drawn, and nobody can use the object
  void CallAwake() override;

 protected:
  void OnBindPhysics(int id) override;
  AfterPress OnSecondPress(Player& hero) override;
  virtual int DrawEvent() const;  // an iMapEntityID of the event's rows

 private:
  struct Award {
    std::string goods;  // such as "2;30101;1": type, id, count
    int weight;         // out of 10,000
  };
  void ReadAwards();
  void CreateRewardItem();
  DropList DrawAward(const Player& hero) const;
  std::vector<Award> awards;
};

class CRoomObjGoodEntity10704 : public CRoomObjGoodEntity10703 {  // becomes a well, a shrine or a parcel
 protected:
  int DrawEvent() const override;
};

class CRoomObjGoodEntity10705
    : public RoomEventObject {  // a challenge: a hero who accepts it is shut in with its monsters
 public:
  Row<TEvent_Custom_Task> event_Custom_Task;
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  AfterPress OnSecondPress(Player& hero) override;

 private:
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
  bool bUsed = false;      // the fight has begun
  int64_t challenger = 0;  // the player who accepted, and whose the reward is
};
