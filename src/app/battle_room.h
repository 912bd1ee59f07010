// The battle of a team on its server. Its members come in, load and play: a frame goes out each 66 ms with what has
// come from them by then, and nobody is waited for. Whoever holds it polls it.
#pragma once

#include <deque>
#include <vector>

#include "app/battle_server.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "proto/team_room.h"

class BattleRoom {
 public:
  explicit BattleRoom(Ref<TMsgResPVPEnterRoom> room, Link link = {});
  static Ref<TMsgResPVPEnterRoom> Of(const TMatchRoomInfo& room, int seed);  // as its members stand in the lobby's room

  int Port() const { return server.Port(); }
  void Poll();
  void Close();                                      // turns everybody out
  bool IsOver() const;                               // nobody is left in it
  int Frames() const { return int(frames.size()); }  // that went out

  // ns, after which a member is out
  int64_t silence = 20'000'000'000, loading = 60'000'000'000;

 private:
  struct Member {
    int64_t uin;
    uint8_t pos;
    int port = 0;  // of his client, once he has come in
    bool loaded = false, ready = false, out = false;
    std::deque<Ref<TFrameOnePlayerInput>> inputs;  // that no frame has taken yet
    int waiting = 0;                               // frames, since the last one that took all of them
  };
  void Serve(BattleServer::Peer& peer, const BattleServer::Message& message);
  void EnterRoom(BattleServer::Peer& peer);
  void Load(Member& member, const BattleServer::Message& message);
  void GetReady(Member& member, BattleServer::Peer& peer);
  void TakeInput(Member& member, const BattleServer::Message& message);
  static void DropOldest(Member& member);
  void Repair(BattleServer::Peer& peer, const BattleServer::Message& message);
  void PutOut(Member& member);
  void StartWhenReady();
  void SendFrames();
  void SendFrame();
  Member* Find(const BattleServer::Peer& peer);
  template <class Test>
  bool All(Test test) const;  // who are still in it; false for nobody

  const Ref<TMsgResPVPEnterRoom> room;
  std::vector<Member> members;
  BattleServer server;
  std::vector<Ref<TOneGroupFrameData>> frames;  // that went out
  bool told = false, started = false;           // that all have loaded, and are ready
  const int64_t opened;                         // ns, as below
  int64_t lastFrame = 0, lastSign = 0;
};
