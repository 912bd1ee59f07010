// Somebody in a cage, whom a player frees for a task once the room is cleared.
#pragma once

#include "battle/objects/room_events.h"

struct MLEvent_ReleaseNPC;
struct TOprateEntites;
struct TUserTaskInfo;

class CRoomObjGoodEntity10900 : public RoomEvent {
 public:
  int NpcID = 0;
  int64_t OwnerPlayerID = 0;  // whose task it is
  Ref<TUserTaskInfo> BattleInTask;
  bool IsEmpty = false;  // two players of a team may have freed the same one

  void TriggerOprate(Player& hero) override;  // asks him; his answer comes as an event
  bool HandleEvent(BaseEvent& inEvent) override;

 protected:
  void OnBindPhysics(int id) override;
  void SendShowTips(int64_t, bool) override {}  // the view would ask him

 private:
  bool OnReleaseNPC(const MLEvent_ReleaseNPC& event);
  void ReleaseNPC();
  void ReleaseInTeam();
  bool askedFor = false;  // by the player of this device
};

// What a teammate's device asked of all: a person comes, or a cage goes.
void OperateEntity(const TOprateEntites& operation);
