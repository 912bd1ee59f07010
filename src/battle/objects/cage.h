// A cage with a person of the town, whom a player frees for a task when the room is cleared.
#pragma once

#include "battle/objects/room_events.h"

struct MLEvent_ReleaseNPC;
struct TOprateEntites;
struct TUserTaskInfo;

class PrisonerCage : public RoomEventObject {
 public:
  int NpcID = 0;                    // config id of the person
  int64_t OwnerPlayerID = 0;        // the account of the player whose task it is; -1: the player is alone
  Ref<TUserTaskInfo> BattleInTask;  // the task
  bool IsEmpty = false;             // only in a team: the person is out. Two players may free him at the same time

  // Asks the player whether he wants to free the person. His "yes" is an MLEvent_ReleaseNPC.
  void TriggerOprate(Player& hero) override;
  bool HandleEvent(BaseEvent& inEvent) override;

 protected:
  void OnBindPhysics(int id) override;
  void SendShowTips(int64_t, bool) override {}  // sends nothing: the view asks the player at any such event

 private:
  bool OnReleaseNPC(const MLEvent_ReleaseNPC& event);
  void ReleaseNPC();  // of a player who is alone
  void ReleaseInTeam();
  bool isConfirmed = false;  // the player of this device has said yes
};
using CRoomObjGoodEntity10900 = PrisonerCage;  // its name in the game

// In a team, such changes come with a player's input, so that they happen on all devices in the same frame: a person
// comes out of his cage, a person leaves, or the empty cages disappear.
void OperateEntity(const TOprateEntites& operation);
