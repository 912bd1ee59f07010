// The battle of a team on its server: who enters plays, and each frame goes out once all members have sent theirs.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "app/lobby/lobby_server.h"
#include "net/test_battle_server.h"
#include "proto/battle_items.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "proto/team_room.h"
#include "proto/weapon.h"

class TestRoom {
 public:
  explicit TestRoom(std::vector<int64_t> members, Link link = {})
      : members(std::move(members)), server(std::move(link)) {}
  int Port() const { return server.Port(); }
  void Close() {
    for (auto& [port, peer] : server.peers) server.Control(peer, 20);
  }

  // What the lobby answers to who asks for the members.
  static void TellProfiles(LobbyServer& lobby, const std::vector<int64_t>& members) {
    for (const auto& request : lobby.Take()) {
      const auto id = E_MSG_ID(request->iMsgID);
      if (id != E_MSG_ID::E_MSG_ID_GET_MEMBER_INFO_BATCH) continue;
      const auto profiles = Make<TMsgResGetMemberInfoBatch>();
      for (const int64_t uin : members) {
        profiles->vecMemberInfo.push_back(Make<TMemberInfo>());
        profiles->vecMemberInfo.back()->uUin = uin;
      }
      lobby.Write(LobbyServer::Frame(id, *profiles));
    }
  }

  void Poll() {
    server.Poll();
    for (auto& [port, peer] : server.peers) {
      for (const auto& message : std::exchange(peer.received, {})) Serve(peer, message);
      if (++polls % 250 == 0 && !peer.gone) server.Control(peer, 21, TestBattleServer::Number(uint64_t(polls), 8));
    }
    for (; inputs[next].size() == members.size(); ++next) {
      const auto push = Make<TNotifySync>();
      push->MaxFrameID = next;
      push->OneGroupFrameData = {Make<TOneGroupFrameData>()};
      push->OneGroupFrameData[0]->FrameID = next;
      for (auto& [uin, input] : inputs[next]) {
        if (uin == members.back() && next % 20 == 7) {  // it came too late
          input = Make<TFrameOnePlayerInput>();
          input->PlayerId = uin;
        }
        push->OneGroupFrameData[0]->FrameData.push_back(input);
      }
      server.SendAll(E_MSG_UDP_ID_NOTIFY_SYNC, push->Encoded());
    }
  }

 private:
  using enum E_MSG_ID;
  void Serve(TestBattleServer::Peer& peer, const TestBattleServer::Message& message) {
    if (message.id == E_MSG_UDP_ID_PVP_ENTER_ROOM) {
      server.Send(peer, message.id, Members()->Encoded());
    } else if (message.id == E_MSG_UDP_ID_POP_LOADING_PROGRESS) {
      const auto report = Make<TMsgReqPopLoadingProgress>();
      report->ReadFrom(message.record);
      if (report->Progress < 100 || !loaded.insert(&peer).second || loaded.size() < members.size()) return;
      const auto push = Make<TNotifyPopLoadingProgress>();
      push->StartFlag = 1;
      server.SendAll(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, push->Encoded());
    } else if (message.id == E_MSG_UDP_ID_PVP_READY) {
      server.Send(peer, message.id, Make<TMsgResPVPReady>()->Encoded());
      if (ready.insert(&peer).second && ready.size() == members.size())
        server.SendAll(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>()->Encoded());
    } else if (message.id == E_MSG_UDP_ID_REQ_SYNC) {
      const auto sync = Make<TMsgReqSync>();
      sync->ReadFrom(message.record);
      inputs[sync->iFrameID][sync->FrameData->PlayerId] = sync->FrameData;
    }
  }

  Ref<TMsgResPVPEnterRoom> Members() const {
    auto room = Make<TMsgResPVPEnterRoom>();
    room->Seed = 17;
    for (const int64_t uin : members) {
      const auto member = Make<TOnePVPRoomMemInfo>();
      member->lMemGid = uin;
      member->cMemPos = uint8_t(uin - members[0]);
      member->stPlayingInfo = Make<TPVPPlayingInfo>();
      member->stPlayingInfo->iPlayerID = uin == members[0] ? 1101 : 1001;
      member->weapon = {Make<TWeapon>()};
      member->weapon[0]->iWeaponID = 80001;
      room->PVPRoomMemInfo.push_back(member);
    }
    return room;
  }

  const std::vector<int64_t> members;
  TestBattleServer server;
  std::map<int, std::map<int64_t, Ref<TFrameOnePlayerInput>>> inputs;  // by frame and member
  std::set<const TestBattleServer::Peer*> loaded, ready;
  int next = 0, polls = 0;
};
