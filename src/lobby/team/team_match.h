// One match of a team: from the notice that names its battle server until the player is back in the town. It reaches
// the server, enters the room, learns what the members bring along, and starts the battle. Each match is an object of
// its own, so that what still comes for an earlier one misses it. Until its battle is seen the loading window covers
// whatever he did: that would change what he brings along, which others have been told by then. Main thread.
#pragma once

#include "platform/engine/routine.h"
#include "proto/battle_room.h"
#include "proto/team_room.h"

class TeamMatch : public Object {
 public:
  enum class Stage {
    Connects,  // looks for its battle server
    Gathers,   // is in the room and asks who the members are
    Enters,    // the battle's scene loads
    Loads,     // his battle stands, others are still at it
    Plays,
    Over
  };

  explicit TeamMatch(Ref<TNotifyPvpMatchStart> start) : start(std::move(start)) {}
  void Connect();
  void Leave();                                                // nothing of it goes on
  void OnOffLine();                                            // before there is a battle that could tell him
  void OnKickOff(const Ref<TNotifyPVPKickOff>& notice);        // a member is out, or gone
  void ReportProgress(Ref<TMsgReqPopLoadingProgress> report);  // 100 goes on until the start
  bool IsOnItsWay() const { return stage < Stage::Loads; }
  bool IsInBattle() const { return stage == Stage::Loads || stage == Stage::Plays; }
  const TOnePVPRoomMemInfo* Own() const;  // the player's place in the room, or none

  const Ref<TNotifyPvpMatchStart> start;
  Stage stage = Stage::Connects;
  Ref<TMsgResPVPEnterRoom> room;
  Ref<TMsgResGetMemberInfoBatch> profiles;
  int udpConnectTimes = 0;  // attempts to reach the battle server

 private:
  void OnCreated() override;
  void CheckConnection();
  void EnterRoom();
  void OnRoom(const Ref<TMsgResPVPEnterRoom>& rsp);
  void AskForMembers();
  void OnMembers(const TMsgReqGetMemberInfoBatch& request, const Ref<TMsgResGetMemberInfoBatch>& answer);
  void StopWaiting();
  Routine EnterBattle();
  void OnLoadingProgress(const Ref<TNotifyPopLoadingProgress>& rsp);
  void OnReady(const Ref<TMsgResPVPReady>& rsp);
  void OnStart(const Ref<TNotifyPVPStart>& rsp);
  void ReportAgain();
  void GiveUp();  // the room goes on without him
  void Finish();
  void Next(double seconds, void (TeamMatch::*step)());

  Ref<RunningRoutine> next;  // what he does when nothing comes meanwhile
  Ref<TMsgReqPopLoadingProgress> lastReport;
  std::vector<Ref<TNotifyPVPKickOff>> leaving;  // before the start
  bool asked = false;                           // for the room
  bool knocked = false;                         // did so on this connection, and has no answer
  int question = 0;                             // to the player, whether to try again
};
