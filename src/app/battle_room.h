// The rules of a team's battle on its server. The members enter the room and load. Then the server sends a frame each
// 66 ms, with the inputs that have arrived by then. It never waits for a late input. Poll() does all the work.
#pragma once

#include <deque>
#include <vector>

#include "app/battle_server.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "proto/team_room.h"

class BattleRoom {
 public:
  explicit BattleRoom(Ref<TMsgResPVPEnterRoom> room, SimulatedLink link = {});
  // For a battle of the players who are in this room of the lobby. seed: of the battle's random numbers.
  static Ref<TMsgResPVPEnterRoom> CreateRoomInfo(const TMatchRoomInfo& lobbyRoom, int seed);

  int Port() const { return server.Port(); }
  void Poll();
  void Close();                                          // disconnects all members
  bool IsOver() const;                                   // no member is left in the room
  bool HasPlaceFor(int64_t uin) const;                   // false: not a member, or out of the battle
  int FrameCount() const { return int(frames.size()); }  // sent so far

  int64_t silenceTimeoutNs = 20'000'000'000;  // a member who sends nothing for longer is removed
  int64_t loadingTimeoutNs = 60'000'000'000;  // since the room was opened: a member who still loads then is removed

 private:
  struct Member {
    int64_t uin;
    uint8_t pos;                                   // the member's place in the room, from 1 on
    int port = 0;                                  // of the member's client; 0: not in the room yet
    bool loaded = false;                           // the client has loaded the map
    bool ready = false;                            // after that: it waits for the first frame
    bool hasLeft = false;                          // has left the battle, or was removed from it
    std::deque<Ref<TFrameOnePlayerInput>> inputs;  // received, and in no frame yet
    int framesWithBacklog = 0;                     // in a row after which inputs were still queued
  };
  void HandleMessage(BattleServer::Peer& peer, const BattleServer::Message& message);
  void EnterRoom(BattleServer::Peer& peer);
  void HandleLoadingProgress(Member& member, const BattleServer::Message& message);
  void HandleReady(Member& member, BattleServer::Peer& peer);
  void QueueInput(Member& member, const BattleServer::Message& message);
  static void DropOneInput(Member& member);
  void ResendFrames(BattleServer::Peer& peer, const BattleServer::Message& message);  // sends lost frames again
  void RemoveLostMembers();
  void Remove(Member& member);
  void StartWhenReady();
  void SendDueFrames();
  void SendFrame();
  Member* Find(const BattleServer::Peer& peer);  // null: a stranger
  template <class Test>
  bool AllInRoom(Test test) const;  // of the members who are still in the room; false for an empty room

  const Ref<TMsgResPVPEnterRoom> room;
  std::vector<Member> members;
  BattleServer server;
  std::vector<Ref<TOneGroupFrameData>> frames;  // all that were sent; the index is the frame's number
  bool allLoaded = false, started = false;      // the members have been told so
  const int64_t openedNs;                       // when the room was opened, in ns of the clock
  int64_t lastFrameNs = 0, lastKeepAliveNs = 0;
};
