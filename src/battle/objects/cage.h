// A cage with a person of the town, whom a player frees for a task once the room is cleared.
#pragma once

#include "battle/objects/room_events.h"

struct MLEvent_ReleaseNPC;
struct TOprateEntites;
struct TUserTaskInfo;

class CRoomObjGoodEntity10900 : public RoomEventObject {
 public:
  int NpcID = 0;              // of the person in it
  int64_t OwnerPlayerID = 0;  // the player whose task it is; -1: he plays alone
  Ref<TUserTaskInfo> BattleInTask;
  bool IsEmpty = false;  // in a team: the person is out. A second player may have freed him, too

  // Asks the player whether he frees the person. His "yes" is an MLEvent_ReleaseNPC.
  void TriggerOprate(Player& hero) override;
  bool HandleEvent(BaseEvent& inEvent) override;

 protected:
  void OnBindPhysics(int id) override;
  void SendShowTips(int64_t, bool) override {}  // sends nothing: the view asks the player at any such event

 private:
  bool OnReleaseNPC(const MLEvent_ReleaseNPC& event);
  void ReleaseNPC();
  void ReleaseInTeam();
  bool isConfirmed = false;  // the player of this device has said yes
};

// Does what came with a player's input in a team, on each device in the same frame: a person comes out of his cage, or
// a person or the empty cages go.
void OperateEntity(const TOprateEntites& operation);
