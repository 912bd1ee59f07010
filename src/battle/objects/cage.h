// A cage with a person of the town, whom a player frees for a task when the room is cleared.
#pragma once

#include "battle/objects/room_events.h"

struct TOprateEntites;
struct TUserTaskInfo;

class PrisonerCage : public RoomEventObject {
 public:
  int NpcID = 0;                    // config id of the person
  int64_t OwnerPlayerID = 0;        // the account of the player whose task it is; -1: the player is alone
  Ref<TUserTaskInfo> BattleInTask;  // the task
  bool IsEmpty = false;             // only in a team: the person is out. Two players may free him at the same time

  void TriggerOprate(Player& hero) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  void OnBindPhysics(int id) override { CreateBody(id, {1.8_fp, 5, 1.8_fp}); }
  bool ServesEveryHero() const override { return true; }  // only the captain can open it, and a friend may come first
  std::vector<eFakeEventIdDefs> EventKeys() const override;

 private:
  void OnReleaseConfirmed();
  void ReleaseAlone();
  void ReleaseInTeam();
  bool isConfirmed = false;  // the player of this device has said yes
};
using CRoomObjGoodEntity10900 = PrisonerCage;  // old name

// In a team, these changes come with a player's input, so that they happen on all devices in the same frame: a person
// comes out of his cage, a person leaves, or the empty cages disappear.
void OperateEntity(const TOprateEntites& operation);
