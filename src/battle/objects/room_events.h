// Objects in rooms of events: wells, wheels and others that cost gold, and the challenge. Most take two presses: the
// first one shows the offer and its price, and with the second one, the hero accepts it. Merchants: traders.h. People
// of the town: townspeople.h. Cages: cage.h.
#pragma once

#include <string>
#include <vector>

#include "battle/level/drop_spread.h"
#include "battle/objects/room_objects.h"

struct TEvent_Custom_Task;
struct TEvent_Custom_Turn;

class RoomEventObject : public UsableObject {
 public:
  // What the player reads after a press. Only people of the town have others than NotEnoughGold.
  enum PressReply {
    NotEnoughGold = 1,
    NotFriends,       // also if the person has no offer for this player
    PartIsInstalled,  // the weapon has a part already
    PartDoesNotFit,
    NoWeapon,  // the hero has no weapon, or it can't be exchanged or changed
    NoPart,    // no part was found for this weapon
    Modified   // the weapon gets its part
  };
  void TriggerOprate(Player& hero) override;
  void SetHideName() override { SetHideNameBetweenPresses(); }
  bool OnDisableOprate(const MLEvent_DisableOprate& event) override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  enum class AfterPress {  // what follows a press
    OfferShown,            // the player sees the offer. With the next press, his hero accepts it
    KeepsButton,           // done. The hero keeps the button, and his next press shows the offer again
    LosesButton,           // done. The hero has no button for the object until his next step
    UsedUp                 // done, and nobody can use the object any more
  };
  virtual AfterPress OnFirstPress(Player&) { return AfterPress::OfferShown; }
  virtual AfterPress OnSecondPress(Player&) { return AfterPress::KeepsButton; }

  void OnBindPhysics(int id) override;
  void CreateBody(int id, TSVector size, TSVector center);
  void SendShowTips(int64_t uin, bool show) override;
  void SendPressReply(const Player& hero, PressReply reply) const;
  void DisableWithError(std::string_view missing);  // nobody can use the object. Logs what its row lacks
  // The entries of a cell that can be given, such as "2;30101;1;10000|1;0;50;10000". Logs once if there are others.
  std::vector<std::string> ReadGoods(std::string_view cell) const;
  TSVector NearestFreeInRoom(TSVector place) const;  // the nearest place in the room where a hero can stand

  // --- booths in front of the object, with goods for sale
  std::vector<Ref<BaseEntity>> boothList;
  void CreateBooths(const std::vector<FP>& places);  // 0: in the middle; 1: 2.5 m to its right
  // Lays the goods on a booth. If the player is alone, he can have the thing on the leftmost booth for watching an ad.
  // So for this booth, the function returns the thing. Otherwise it returns null.
  Ref<BaseEntity> PutOnBooth(std::size_t booth, const DropList& goods) const;
};

// A turn event: becomes booths, a wheel or weapons for sale by chance.
class RandomEvent : public RoomEventObject {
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
using CRoomObjGoodEntity10703 = RandomEvent;  // its name in the game

class WellShrineOrParcel : public RandomEvent {  // becomes a well, a shrine or a parcel
 protected:
  int DrawEvent() const override;
};
using CRoomObjGoodEntity10704 = WellShrineOrParcel;  // its name in the game

// A challenge. A hero who accepts it is shut in with monsters.
class MonsterChallenge : public RoomEventObject {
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
  int64_t challenger = 0;  // the account of the player who gets the reward
};
using CRoomObjGoodEntity10705 = MonsterChallenge;  // its name in the game
