#include "app/battle_room.h"

#include <algorithm>

#include "battle/world/frame_time.h"
#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "proto/battle_end.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "proto/weapon.h"
#include "shell/events/player_input.h"

using enum E_MSG_ID;

static int64_t Now() { return Clock::Get().MonotonicNs(); }

template <class Record>
static Ref<Record> Decode(const BattleServer::Message& message) {
  const auto record = Make<Record>();
  record->ReadFrom(message.record);
  return record;
}

BattleRoom::BattleRoom(Ref<TMsgResPVPEnterRoom> info, SimulatedLink link)
    : room(std::move(info)), server(std::move(link)), openedNs(Now()) {
  for (const auto& member : room->PVPRoomMemInfo) members.push_back({.uin = member->lMemGid, .pos = member->cMemPos});
}

Ref<TMsgResPVPEnterRoom> BattleRoom::CreateRoomInfo(const TMatchRoomInfo& lobby, int seed) {
  const auto room = Make<TMsgResPVPEnterRoom>();
  room->iModeType = lobby.iModeType;
  room->iMatchType = lobby.iMatchType;
  room->Seed = seed;
  for (const auto& info : lobby.vecMemInfo) {
    const auto member = Make<TOnePVPRoomMemInfo>();
    member->cMemPos = uint8_t(room->PVPRoomMemInfo.size() + 1);
    member->lMemGid = info->lMemGid;
    member->sNickName = info->sNickName;
    member->weapon = info->weapon;
    member->stPlayingInfo = Make<TPVPPlayingInfo>();
    if (const auto& playing = info->stPlayingInfo) {
      member->stPlayingInfo->iPlayerID = playing->iPlayerID;
      member->stPlayingInfo->nLvl = playing->nLvl;
      member->stPlayingInfo->nMaxCupID = playing->nMaxCupID;
    }
    room->PVPRoomMemInfo.push_back(member);
  }
  return room;
}

template <class Test>
bool BattleRoom::AllInRoom(Test test) const {
  return !IsOver() &&
         std::ranges::all_of(members, [&](const Member& member) { return member.hasLeft || test(member); });
}
bool BattleRoom::IsOver() const { return std::ranges::all_of(members, &Member::hasLeft); }

// A packet names only the lower half of the account's number.
BattleRoom::Member* BattleRoom::Find(const BattleServer::Peer& peer) {
  const auto found = std::ranges::find(members, peer.uin, [](const Member& member) { return uint32_t(member.uin); });
  return found == members.end() ? nullptr : &*found;
}

void BattleRoom::Close() {
  for (auto& [port, peer] : server.peers) server.SendControl(peer, eRUDP_SC_FIN2);
}

void BattleRoom::Poll() {
  server.Poll();
  const bool isKeepAliveDue = Now() - lastKeepAliveNs >= 1'000'000'000;
  if (isKeepAliveDue) lastKeepAliveNs = Now();
  for (auto& [port, peer] : server.peers) {
    for (const auto& message : std::exchange(peer.received, {})) {
      try {
        HandleMessage(peer, message);
      } catch (const Failure&) {}  // ignores a record that can't be decoded
    }
    if (isKeepAliveDue && !peer.isClosed)
      server.SendControl(peer, eRUDP_SC_KEEPALIVE, BattleServer::Number(uint64_t(lastKeepAliveNs), 8));
  }
  // Remove the members who have left, are silent, or load for too long.
  for (Member& member : members) {
    if (member.hasLeft) continue;
    const auto peer = server.peers.find(member.port);
    const bool hasEntered = peer != server.peers.end();
    const bool isSilent = Now() - (hasEntered ? peer->second.lastPacketNs : openedNs) > silenceTimeoutNs;
    if ((hasEntered && peer->second.isClosed) || isSilent || (!member.loaded && Now() - openedNs > loadingTimeoutNs))
      Remove(member);
  }
  SendDueFrames();
}

// Tells the clients that the member at this place has left.
static std::string LeaveNotification(uint8_t pos) {
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = pos;
  return notice->Encoded();
}

void BattleRoom::Remove(Member& member) {
  member.hasLeft = true;
  if (const auto peer = server.peers.find(member.port); peer != server.peers.end()) {
    peer->second.isClosed = true;
    peer->second.unacknowledged.clear();  // repeated packets would look to his client like a battle that goes on
  }
  server.SendToAll(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, LeaveNotification(member.pos));
  StartWhenReady();  // the others may have waited for this member only
}

// --- requests of the members

void BattleRoom::HandleMessage(BattleServer::Peer& peer, const BattleServer::Message& message) {
  Member* const member = Find(peer);
  if (message.id == E_MSG_UDP_ID_PVP_ENTER_ROOM) return EnterRoom(peer);
  if (!member) return;
  if (member->hasLeft) {  // a client that still loads hasn't noticed its removal: tell it again
    if (message.id == E_MSG_UDP_ID_POP_LOADING_PROGRESS)
      server.Send(peer, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, LeaveNotification(member->pos));
    return;
  }
  switch (message.id) {
    case E_MSG_UDP_ID_POP_LOADING_PROGRESS: return HandleLoadingProgress(*member, message);
    case E_MSG_UDP_ID_PVP_READY: return HandleReady(*member, peer);
    case E_MSG_UDP_ID_REQ_SYNC: return QueueInput(*member, message);
    case E_MSG_UDP_ID_REQ_FRAME: return ResendFrames(peer, message);
    case E_MSG_UDP_ID_PVP_FINISH: {
      const auto answer = Make<TMsgResFinishPVP>();
      answer->MemPos = member->pos;
      return server.Send(peer, message.id, answer->Encoded());
    }
    default: return;
  }
}

void BattleRoom::EnterRoom(BattleServer::Peer& peer) {
  Member* const member = Find(peer);
  if (member && !member->hasLeft) {
    member->port = peer.address.sin_port;
    server.Send(peer, E_MSG_UDP_ID_PVP_ENTER_ROOM, room->Encoded());
    for (const Member& other : members) {  // the reply lists all members, also those who have left
      if (other.hasLeft) server.Send(peer, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, LeaveNotification(other.pos));
    }
    return;
  }
  const auto refusal = Make<TMsgResPVPEnterRoom>();
  refusal->iRet = E_SVR_RET_PVP_ROOM_NOT_EXIST;
  server.Send(peer, E_MSG_UDP_ID_PVP_ENTER_ROOM, refusal->Encoded());
}

void BattleRoom::HandleLoadingProgress(Member& member, const BattleServer::Message& message) {
  member.loaded |= Decode<TMsgReqPopLoadingProgress>(message)->Progress >= 100;
  StartWhenReady();
}

void BattleRoom::HandleReady(Member& member, BattleServer::Peer& peer) {
  server.Send(peer, E_MSG_UDP_ID_PVP_READY, Make<TMsgResPVPReady>()->Encoded());
  member.ready = true;
  StartWhenReady();
}

void BattleRoom::StartWhenReady() {
  if (!allLoaded && AllInRoom([](const Member& member) { return member.loaded; })) {
    allLoaded = true;
    const auto push = Make<TNotifyPopLoadingProgress>();
    push->StartFlag = 1;
    server.SendToAll(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, push->Encoded());
  }
  if (started || !AllInRoom([](const Member& member) { return member.ready; })) return;
  started = true;
  lastFrameNs = Now();
  server.SendToAll(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>()->Encoded());
}

// --- frames

// Copies the button presses of an input that is dropped into the next one. Otherwise they would be lost.
static void MergePresses(const TFrameOnePlayerInput& dropped, const TFrameOnePlayerInput& next) {
  if (!dropped.PlayerInput || !next.PlayerInput) return;
  const auto &from = dropped.PlayerInput->playerInputAction, &to = next.PlayerInput->playerInputAction;
  if (!from || !to) return;
  to->isInputFire |= from->isInputFire;
  if (to->skillId == 0) to->skillId = from->skillId;
  constexpr int pressedDown = int(InputUIEventType::PressDown);
  if (from->touchState == pressedDown) to->touchState = pressedDown;
}

// Needs two inputs: the second one takes over the presses of the first.
void BattleRoom::DropOldestInput(Member& member) {
  MergePresses(*member.inputs[0], *member.inputs[1]);
  member.inputs.pop_front();
}

// An input belongs to the next frame that is sent, whatever frame number it has. Each client counts the frames since
// its own start, so these numbers can't be compared.
void BattleRoom::QueueInput(Member& member, const BattleServer::Message& message) {
  constexpr std::size_t most = 3;  // queued inputs. Each delays the hero's reaction by a frame
  const auto input = Decode<TMsgReqSync>(message)->FrameData;
  if (!started || !input) return;
  input->PlayerId = member.uin;  // nobody can play for another member
  member.inputs.push_back(input);
  if (member.inputs.size() > most) DropOldestInput(member);
}

void BattleRoom::SendDueFrames() {
  constexpr int64_t length = LogicFrameDelta * int64_t(1'000'000);  // ns
  lastFrameNs = std::max(lastFrameNs, Now() - silenceTimeoutNs);    // after a long sleep of this machine, skips frames
  for (; started && Now() - lastFrameNs >= length; lastFrameNs += length) SendFrame();
}

void BattleRoom::SendFrame() {
  // After a delay on the network, a member's queue never gets empty again, and his hero reacts late for the rest of the
  // battle. So an input is dropped after this many frames in a row with a queue.
  constexpr int longest = 60;
  const auto group = Make<TOneGroupFrameData>();
  group->FrameID = int(frames.size());
  for (Member& member : members) {
    if (member.hasLeft) continue;
    if (member.framesWithBacklog >= longest && member.inputs.size() > 1) {
      DropOldestInput(member);
      member.framesWithBacklog = 0;
    }
    if (member.inputs.empty()) {
      const auto missing = Make<TFrameOnePlayerInput>();  // IsMiss is true by default
      missing->PlayerId = member.uin;
      missing->FrameID = group->FrameID;
      group->FrameData.push_back(missing);
    } else {
      group->FrameData.push_back(member.inputs.front());
      member.inputs.pop_front();
    }
    member.framesWithBacklog = member.inputs.empty() ? 0 : member.framesWithBacklog + 1;
  }
  frames.push_back(group);
  const auto push = Make<TNotifySync>();
  push->MaxFrameID = group->FrameID;
  push->OneGroupFrameData = {group};
  server.SendToAll(E_MSG_UDP_ID_NOTIFY_SYNC, push->Encoded());
}

void BattleRoom::ResendFrames(BattleServer::Peer& peer, const BattleServer::Message& message) {
  constexpr int most = 10;  // frames that fit into one datagram
  const auto request = Decode<TMsgReqFrame>(message);
  const int end = std::min(request->iEndFrameID, int(frames.size()) - 1);
  for (int first = std::max(request->iBeginFrameID, 0); first <= end; first += most) {
    const auto answer = Make<TMsgResFrame>();
    answer->MaxFrameID = int(frames.size()) - 1;
    for (int frame = first; frame <= std::min(end, first + most - 1); ++frame)
      answer->OneGroupFrameData.push_back(frames[std::size_t(frame)]);
    server.Send(peer, E_MSG_UDP_ID_REQ_FRAME, answer->Encoded());
  }
}
