// One match of a team: from the notification with the address of its battle server until the player leaves the battle.
// Connects to the server, enters the battle's room, requests the profiles of all members (their heroes, weapons and so
// on), and starts the battle.
//
// Each match is an object of its own, so that late replies for an earlier match don't reach this one. The loading
// window covers the town until the battle is there: the other devices already have the player's profile, so he must not
// change his hero or his weapons any more. Main thread.
#pragma once

#include <map>

#include "platform/engine/routine.h"
#include "proto/battle_room.h"
#include "proto/team_room.h"

class TeamMatch : public Object {
 public:
  enum class Stage {
    Connecting,          // connects to the battle server, and requests to enter the battle's room
    RequestingProfiles,  // has entered the room, and requests its members' profiles
    LoadingScene,        // the town ends, and the battle's scene is created
    WaitingForPlayers,   // the battle loads, and then waits for the other devices
    Playing,
    Over
  };

  explicit TeamMatch(Ref<TNotifyPvpMatchStart> start) : start(std::move(start)) {}
  void Connect();
  void Leave();                                                // ends the match and its connection
  void OnOffLine();                                            // the connection to the battle server was lost
  void OnKickOff(const Ref<TNotifyPVPKickOff>& notice);        // a member is out of the battle
  void OnMemberBack(int place);                                // before the battle's start
  void ReportProgress(Ref<TMsgReqPopLoadingProgress> report);  // 100 % is repeated until the battle starts
  bool IsStarting() const { return stage < Stage::WaitingForPlayers; }
  bool IsInBattle() const { return stage == Stage::WaitingForPlayers || stage == Stage::Playing; }
  const TOnePVPRoomMemInfo* OwnMember() const;  // this player in the list of the room's members; null: not in it
  bool IsOwnPlace(int place) const;             // place: a cMemPos. False until he has entered the room

  const Ref<TNotifyPvpMatchStart> start;
  Stage stage = Stage::Connecting;
  Ref<TMsgResPVPEnterRoom> room;            // null until the player has entered it
  Ref<TMsgResGetMemberInfoBatch> profiles;  // null until all are there, or the server has left one out three times
  bool hasResult = false;                   // the run is over, but the player may still be in its scene
  // Attempts to connect, since the client has entered the room, or the player has chosen to try again.
  int udpConnectTimes = 0;

 private:
  void OnCreated() override;
  void AskWhetherToRetry();  // after several attempts to connect
  void CheckConnection();
  void EnterRoom();
  void OnRoomEntered(const Ref<TMsgResPVPEnterRoom>& rsp);
  void RequestProfiles();
  bool IsIncomplete(const TMsgResGetMemberInfoBatch& reply);
  void OnProfiles(const TMsgReqGetMemberInfoBatch& request, const Ref<TMsgResGetMemberInfoBatch>& reply);
  Routine EnterBattle();
  void OnLoadingProgress(const Ref<TNotifyPopLoadingProgress>& rsp);
  void OnReady(const Ref<TMsgResPVPReady>& rsp);
  void OnStart(const Ref<TNotifyPVPStart>& rsp);
  void ReportAgain();
  void GiveUp();           // leaves the match; the battle may start without the player
  void GiveUpWithError();  // the same, and shows an error
  void Finish();           // what all ways to end the match have in common
  void RunLater(double seconds, void (TeamMatch::*step)());  // replaces nextStep

  Ref<RunningRoutine> nextStep;  // waits to run a step, such as a retry, unless a reply comes before
  Ref<TMsgReqPopLoadingProgress> lastReport;
  std::vector<Ref<TNotifyPVPKickOff>> queuedKickOffs;  // received before the start of the battle, which gets them then
  bool hasRequestedRoom = false;                       // has ever sent a request to enter the room
  bool isRoomPending = false;                          // such a request on the current connection has no reply yet
  std::map<int64_t, int> repliesWithoutProfile;        // in a row, by the member's account
  int questionId = 0;                                  // for App_Panel::RemoveQuestion(); 0: none
};
