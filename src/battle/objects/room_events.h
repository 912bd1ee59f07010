// What stands in rooms of events: wells, wheels and the like, which cost gold, and the challenge. Most take two
// presses: the first shows the offer and its price, the second takes it. Merchants: traders.h. People of the town:
// townspeople.h. Whom one frees: cage.h.
#pragma once

#include <string>
#include <vector>

#include "battle/level/drop_spread.h"
#include "battle/objects/room_objects.h"

struct TEvent_Custom_Task;
struct TEvent_Custom_Turn;

class RoomEvent : public CPlayerOprateEntityBase {
 public:
  void TriggerOprate(Player& hero) override;
  void SetHideName() override { SetHideNameBetweenPresses(); }
  bool OnDisableOprate(const MLEvent_DisableOprate& event) override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  enum class Press {
    Shown,      // the next one takes the offer
    Again,      // over, and the hero may begin anew at once
    Withdrawn,  // over, and the button goes back
    UsedUp      // for good
  };
  virtual Press OnFirstPress(Player&) { return Press::Shown; }
  virtual Press OnSecondPress(Player&) { return Press::Again; }

  void OnBindPhysics(int id) override;
  void MakeBody(int id, TSVector size, TSVector center);
  void SendShowTips(int64_t uin, bool show) override;
  // A short text that the object's view says to the hero. Turn events only know the first one.
  enum Reply { LacksGold = 1, Stranger, PartIsTaken, PartDoesNotFit, NoWeapon, NoPart, Modified };
  void Answer(const Player& hero, Reply reply) const;
  void HasNothing(std::string_view missing);                      // it stands there, and nobody can press it
  std::vector<std::string> GoodsOf(std::string_view cell) const;  // that it can give; what else is there is reported
  TSVector InRoom(TSVector place) const;  // the nearest one where a hero can take what lies there

  std::vector<Ref<BaseEntity>> boothList;
  void CreateBooths(const std::vector<FP>& places);                            // in front of it, 2.5 apart
  Ref<BaseEntity> PutOnBooth(std::size_t booth, const DropList& goods) const;  // what is also free for an ad, or none
};

class CRoomObjGoodEntity10703 : public RoomEvent {  // one of the events 10703 to 10708
 public:
  Row<TEvent_Custom_Turn> event_Custom_Turn;
  void CallAwake() override;

 protected:
  void OnBindPhysics(int id) override;
  Press OnSecondPress(Player& hero) override;
  virtual int DrawEvent() const;

 private:
  struct Award {
    std::string goods;  // type;id;count
    int weight;
  };
  void ReadAwards();
  void CreateRewardItem();
  DropList DrawAward(const Player& hero) const;
  std::vector<Award> awards;
};

class CRoomObjGoodEntity10704 : public CRoomObjGoodEntity10703 {
 protected:
  int DrawEvent() const override;
};

class CRoomObjGoodEntity10705 : public RoomEvent {  // a challenge: whoever accepts it is shut in with its monsters
 public:
  Row<TEvent_Custom_Task> event_Custom_Task;
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  Press OnSecondPress(Player& hero) override;

 private:
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
  bool bUsed = false;
  int64_t challenger = 0;
};
