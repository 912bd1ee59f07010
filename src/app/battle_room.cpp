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

static int64_t NowNs() { return Clock::Get().MonotonicNs(); }

template <class Record>
static Ref<Record> Decode(const BattleServer::Message& message) {
  const auto record = Make<Record>();
  record->ReadFrom(message.record);
  return record;
}

BattleRoom::BattleRoom(Ref<TMsgResPVPEnterRoom> room, SimulatedLink link)
    : room(room), server(std::move(link)), openedNs(NowNs()) {
  for (const auto& member : room->PVPRoomMemInfo) members.push_back({.uin = member->lMemGid, .pos = member->cMemPos});
}

Ref<TMsgResPVPEnterRoom> BattleRoom::CreateRoomInfo(const TMatchRoomInfo& lobbyRoom, int seed) {
  const auto battleRoom = Make<TMsgResPVPEnterRoom>();
  battleRoom->iModeType = lobbyRoom.iModeType;
  battleRoom->iMatchType = lobbyRoom.iMatchType;
  battleRoom->Seed = seed;
  for (const auto& lobbyMember : lobbyRoom.vecMemInfo) {
    const auto member = Make<TOnePVPRoomMemInfo>();
    member->cMemPos = uint8_t(battleRoom->PVPRoomMemInfo.size() + 1);
    member->lMemGid = lobbyMember->lMemGid;
    member->sNickName = lobbyMember->sNickName;
    member->weapon = lobbyMember->weapon;
    member->stPlayingInfo = Make<TPVPPlayingInfo>();
    if (const auto& hero = lobbyMember->stPlayingInfo) {
      member->stPlayingInfo->iPlayerID = hero->iPlayerID;
      member->stPlayingInfo->nLvl = hero->nLvl;
      member->stPlayingInfo->nMaxCupID = hero->nMaxCupID;
    }
    battleRoom->PVPRoomMemInfo.push_back(member);
  }
  return battleRoom;
}

template <class Test>
bool BattleRoom::AllInRoom(Test test) const {
  return !IsOver() &&
         std::ranges::all_of(members, [&](const Member& member) { return member.hasLeft || test(member); });
}
bool BattleRoom::IsOver() const { return std::ranges::all_of(members, &Member::hasLeft); }

bool BattleRoom::HasPlaceFor(int64_t uin) const {
  return std::ranges::any_of(members, [=](const Member& member) { return member.uin == uin && !member.hasLeft; });
}

// A packet names only the lower half of the account's number.
BattleRoom::Member* BattleRoom::Find(const BattleServer::Peer& peer) {
  const auto found = std::ranges::find(members, peer.uin, [](const Member& member) { return uint32_t(member.uin); });
  return found == members.end() ? nullptr : &*found;
}

void BattleRoom::Close() {
  for (auto& [port, peer] : server.peers) server.SendControl(peer, eRUDP_SC_FIN2);  // ends the connection
}

void BattleRoom::Poll() {
  constexpr int64_t keepAliveIntervalNs = 1'000'000'000;
  server.Poll();
  const bool isKeepAliveDue = NowNs() - lastKeepAliveNs >= keepAliveIntervalNs;
  if (isKeepAliveDue) lastKeepAliveNs = NowNs();
  for (auto& [port, peer] : server.peers) {
    for (const auto& message : std::exchange(peer.received, {})) {
      try {
        HandleMessage(peer, message);
      } catch (const Failure&) {}  // ignores a record that can't be decoded
    }
    if (isKeepAliveDue && !peer.isClosed) {
      const std::string timestamp = BattleServer::Number(uint64_t(lastKeepAliveNs), 8);
      server.SendControl(peer, eRUDP_SC_KEEPALIVE, timestamp);
    }
  }
  RemoveLostMembers();
  SendDueFrames();
}

// Removes the members who have left, are silent, or load for too long.
void BattleRoom::RemoveLostMembers() {
  for (Member& member : members) {
    if (member.hasLeft) continue;
    const auto peer = server.peers.find(member.port);
    const bool hasEntered = peer != server.peers.end();
    const bool isClosed = hasEntered && peer->second.isClosed;
    const int64_t lastPacketNs = hasEntered ? peer->second.lastPacketNs : openedNs;
    const bool isSilent = NowNs() - lastPacketNs > silenceTimeoutNs;
    const bool loadsTooLong = !member.loaded && NowNs() - openedNs > loadingTimeoutNs;
    if (isClosed || isSilent || loadsTooLong) Remove(member);
  }
}

// Tells the clients that the member at this place has left.
static std::string LeaveNotification(uint8_t pos) {
  const auto notification = Make<TNotifyPVPKickOff>();
  notification->MemPos = pos;
  return notification->Encoded();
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
      const auto reply = Make<TMsgResFinishPVP>();
      reply->MemPos = member->pos;
      return server.Send(peer, message.id, reply->Encoded());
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
  member.loaded |= Decode<TMsgReqPopLoadingProgress>(message)->Progress >= 100;  // %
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
    const auto notification = Make<TNotifyPopLoadingProgress>();
    notification->StartFlag = 1;  // the clients have to report that they are ready
    server.SendToAll(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, notification->Encoded());
  }
  if (started || !AllInRoom([](const Member& member) { return member.ready; })) return;
  started = true;
  lastFrameNs = NowNs();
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

static bool HasActionButton(const Ref<TFrameOnePlayerInput>& input) {
  const auto& data = input->PlayerInput;
  return data && data->playerInputAction && data->playerInputAction->skillId != 0;
}

// Needs two inputs or more. The input behind the dropped one takes over its presses. But an input has room for only one
// action button, so this drops the oldest input that loses none. If there is none, the oldest press is lost.
void BattleRoom::DropOneInput(Member& member) {
  auto& inputs = member.inputs;
  const auto losesNone = [](const auto& dropped, const auto& next) {
    return !HasActionButton(dropped) || !HasActionButton(next);
  };
  auto dropped = std::ranges::adjacent_find(inputs, losesNone);
  if (dropped == inputs.end()) dropped = inputs.begin();
  MergePresses(**dropped, **std::next(dropped));
  inputs.erase(dropped);
}

// An input belongs to the next frame that is sent, whatever frame number it has. Each client counts the frames since
// its own start, so these numbers can't be compared.
void BattleRoom::QueueInput(Member& member, const BattleServer::Message& message) {
  constexpr std::size_t maxQueued = 3;  // each queued input delays the hero's reaction by a frame
  const auto input = Decode<TMsgReqSync>(message)->FrameData;
  if (!started || !input) return;
  input->PlayerId = member.uin;  // nobody can play for another member
  member.inputs.push_back(input);
  if (member.inputs.size() > maxQueued) DropOneInput(member);
}

void BattleRoom::SendDueFrames() {
  constexpr int64_t nsPerMs = 1'000'000, frameNs = LogicFrameDelta * nsPerMs;
  lastFrameNs = std::max(lastFrameNs, NowNs() - silenceTimeoutNs);  // after a long sleep of this machine, skips frames
  for (; started && NowNs() - lastFrameNs >= frameNs; lastFrameNs += frameNs) SendFrame();
}

void BattleRoom::SendFrame() {
  // After a delay on the network, a member's queue never gets empty again, and his hero reacts late for the rest of the
  // battle. So an input is dropped after this many frames in a row with a queue.
  constexpr int maxFramesWithBacklog = 60;
  const auto frame = Make<TOneGroupFrameData>();
  frame->FrameID = int(frames.size());
  for (Member& member : members) {
    if (member.hasLeft) continue;
    if (member.framesWithBacklog >= maxFramesWithBacklog && member.inputs.size() > 1) {
      DropOneInput(member);
      member.framesWithBacklog = 0;
    }
    if (member.inputs.empty()) {
      const auto missing = Make<TFrameOnePlayerInput>();  // IsMiss is true by default
      missing->PlayerId = member.uin;
      missing->FrameID = frame->FrameID;
      frame->FrameData.push_back(missing);
    } else {
      frame->FrameData.push_back(member.inputs.front());
      member.inputs.pop_front();
    }
    member.framesWithBacklog = member.inputs.empty() ? 0 : member.framesWithBacklog + 1;
  }
  frames.push_back(frame);
  const auto notification = Make<TNotifySync>();
  notification->MaxFrameID = frame->FrameID;
  notification->OneGroupFrameData = {frame};
  server.SendToAll(E_MSG_UDP_ID_NOTIFY_SYNC, notification->Encoded());
}

void BattleRoom::ResendFrames(BattleServer::Peer& peer, const BattleServer::Message& message) {
  constexpr int framesPerReply = 10;  // fit into one datagram
  const auto request = Decode<TMsgReqFrame>(message);
  const int newest = int(frames.size()) - 1, last = std::min(request->iEndFrameID, newest);
  for (int first = std::max(request->iBeginFrameID, 0); first <= last; first += framesPerReply) {
    const auto reply = Make<TMsgResFrame>();
    reply->MaxFrameID = newest;
    for (int frame = first; frame <= std::min(last, first + framesPerReply - 1); ++frame)
      reply->OneGroupFrameData.push_back(frames[std::size_t(frame)]);
    server.Send(peer, E_MSG_UDP_ID_REQ_FRAME, reply->Encoded());
  }
}
