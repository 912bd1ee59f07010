#include "battle/sync/frame_inputs.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "proto/battle_room.h"
#include "proto/messages.h"
#include "shell/post.h"

// What the own player does in this frame: his controls, and one operation of each kind.
static Ref<TFrameOnePlayerInput> CaptureInput(int tick) {
  const auto input = Make<TFrameOnePlayerInput>();
  input->FrameID = tick;
  input->IsMiss = false;
  input->PlayerId = BattleContext::Get().uin;
  input->PlayerInput = Make<TPlayerInputData>();
  TPlayerInputData& data = *input->PlayerInput;
  Player* const ownHero = WorldMgr::Get()->EntHost();  // null: the frame gets an empty input
  const bool canAct = ownHero && !ownHero->IsDead();
  data.playerInputAction = canAct ? GameMgr::Get()->GetMgr<InputMgr>()->GetInput() : Make<TPlayerInputAction>();
  if (!ownHero) return input;
  CBattleData& operations = ownHero->BattleData();  // also of a dead hero: he may just have picked something up
  data.oprateSkills = operations.PopOprateSkill();
  data.oprateItems = operations.PopOprateItem();
  data.oprateBuffs = operations.PopOprateBuff();
  data.oprateAttrs = operations.PopOprateProperty();
  data.oprateEntites = operations.PopOprateEntity();
  return input;
}

// The stick and the operations of an input, for comparisons. An empty record counts like an absent one, since some
// servers replace these. Presses don't count: a server may move them into the next input when it drops one.
static std::string ContentOf(const TFrameOnePlayerInput& input) {
  const TPlayerInputData noData;
  const TPlayerInputData& data = input.PlayerInput ? *input.PlayerInput : noData;
  TPlayerInputAction stick;
  if (const auto& action = data.playerInputAction) {
    stick.inputDirX = action->inputDirX;
    stick.inputDirY = action->inputDirY;
  }
  const auto encode = []<class Record>(const Ref<Record>& part) { return part ? part->Encoded() : Record().Encoded(); };
  return stick.Encoded() + encode(data.oprateSkills) + encode(data.oprateItems) + encode(data.oprateBuffs) +
         encode(data.oprateAttrs) + encode(data.oprateEntites);
}

void FrameDataMgr::SendInput(int tick) {
  const auto input = CaptureInput(tick);
  const bool isAlone = GameMgr::ClientMode();
  if (!isAlone) return SendToServer(input);
  const auto frame = Make<TOneGroupFrameData>();
  frame->FrameID = tick;
  frame->FrameData = {input};
  MaxServerTick = std::max(MaxServerTick, tick);
  Store(frame);
}

void FrameDataMgr::SendToServer(const Ref<TFrameOnePlayerInput>& input) {
  const TPlayerInputData& data = *input->PlayerInput;
  const bool moves = data.playerInputAction->inputDirX != 0 || data.playerInputAction->inputDirY != 0;
  if (moves) {
    lastMoveFrame = input->FrameID;
    // The view of the own hero walks at once, and doesn't wait for the server. There is a hero: without him, the
    // direction is 0.
    WorldMgr::Get()->EntHost()->SetSelfViewFollowEnt(false);
  } else if (input->FrameID - lastMoveFrame > maxRoundTripFrames) {
    lastMoveFrame = none;
  }
  const bool hasOperations =
      data.oprateSkills || data.oprateItems || data.oprateBuffs || data.oprateAttrs || data.oprateEntites;
  if (hasOperations) unconfirmedInputs.push_back(input);
  if (!serverKeepsNumbers) sentInputs.push_back({.number = input->FrameID, .content = ContentOf(*input)});
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_REQ_SYNC, input);
}

bool FrameDataMgr::HasPendingMove(const TFrameOnePlayerInput& played) {
  const bool hasMoveReturned = !played.IsMiss && played.FrameID >= lastMoveFrame;
  if (hasMoveReturned) lastMoveFrame = none;
  if (lastMoveFrame == none) return false;
  if (played.IsMiss) return true;  // the empty input of a frame doesn't tell which inputs are back
  // After a lost input the view has to follow the battle again, or it would stay at another place for good.
  const bool isLost = lastMoveFrame - played.FrameID > maxRoundTripFrames;
  return !isLost;
}

// --- received frames

void FrameDataMgr::PushServerFrame(const TNotifySync* message, int nextToPlay) {
  if (!message || message->OneGroupFrameData.empty()) return;
  const TOneGroupFrameData& newest = *message->OneGroupFrameData.back();  // earlier ones came with earlier messages
  // A frame may be ahead of the newest one by no more than the length of the ring (mServerFrames).
  const int64_t highestPossible = int64_t(MaxServerTick) + int64_t(mServerFrames.size());
  if (newest.FrameID < nextToPlay || newest.FrameID > highestPossible) {
    return Diagnostic::Error("PushServerFrame wrong frame {0}", newest.FrameID);
  }
  // The main core keeps the message itself for the debug tool, so the missing inputs are filled into a copy.
  const auto frame = Make<TOneGroupFrameData>();
  frame->ReadFrom(newest.Encoded());
  MaxServerTick = std::max(MaxServerTick, frame->FrameID);
  for (const auto& input : frame->FrameData) {  // may have several inputs of a player
    const bool isOwn = input->PlayerId == BattleContext::Get().uin && !input->IsMiss;
    if (!isOwn) continue;
    RestoreNumber(*input, frame->FrameID);
    RequeueLostInputs(input->FrameID);
  }
  FillMissedInputs(*frame);
  Store(frame);
}

// The client numbers its inputs (FrameID). Some servers write the number of their frame into each input that they
// return. Then the returned input gets the number of the oldest sent one with the same content. If several are alike,
// this number may be too low, but never too high: so no input counts as lost that may still come back.
void FrameDataMgr::RestoreNumber(TFrameOnePlayerInput& returned, int frame) {
  serverKeepsNumbers |= returned.FrameID != frame;
  if (serverKeepsNumbers) return sentInputs.clear();
  const auto sent = std::ranges::find(sentInputs, ContentOf(returned), &SentInput::content);
  if (sent != sentInputs.end()) {
    lastReturnedNumber = sent->number;
    sentInputs.erase(sentInputs.begin(), std::next(sent));  // those before it are lost
  }
  returned.FrameID = lastReturnedNumber;
}

// Called with the number of an own input that has come back. If an input reached the server too late, it is in no
// frame. The skills that the player chose and the items that he picked up in it would be lost. So they are queued again
// and travel with the next inputs.
void FrameDataMgr::RequeueLostInputs(int confirmed) {
  // Inputs come back in the order in which they were sent. So all that were sent before this one are lost.
  const auto isLost = [&](const auto& input) { return input->FrameID < confirmed; };
  const auto lostEnd = std::ranges::find_if_not(unconfirmedInputs, isLost);
  Player* const ownHero = WorldMgr::Get()->EntHost();
  // From the newest to the oldest, since each call puts its operations before all others.
  for (auto lost = lostEnd; ownHero && lost != unconfirmedInputs.begin();) {
    --lost;
    ownHero->BattleData().RequeueOperations(*(*lost)->PlayerInput);
  }
  unconfirmedInputs.erase(unconfirmedInputs.begin(), lostEnd);
  if (!unconfirmedInputs.empty() && unconfirmedInputs.front()->FrameID == confirmed) unconfirmedInputs.pop_front();
}

// True if the player's input was missing in each of the 45 frames before this one, for example because he is on the
// phone. All devices have these frames, so they agree on it.
bool FrameDataMgr::IsMissingForLong(int64_t player, int tick) const {
  constexpr int testedFrames = 45;  // 3 s
  for (int earlier = tick - testedFrames; earlier < tick; ++earlier) {
    const auto frame = GetServerFrameByTick(std::max(earlier, 0));
    const auto isMissing = [&](const auto& input) { return input->PlayerId == player && input->IsMiss; };
    if (!frame || std::ranges::none_of(frame->FrameData, isMissing)) return false;
  }
  return true;
}

// If a player's input did not reach the server in time, his hero goes on as in the frame before. After 3 s without any
// input he stands still.
void FrameDataMgr::FillMissedInputs(TOneGroupFrameData& frame) {
  if (frame.FrameID < 2) return;
  const auto frameBefore = GetServerFrameByTick(frame.FrameID - 1);
  if (!frameBefore) return;
  for (const auto& missed : frame.FrameData) {
    if (!missed->IsMiss || IsMissingForLong(missed->PlayerId, frame.FrameID)) continue;
    const auto before =
        std::ranges::find(frameBefore->FrameData, missed->PlayerId, [](const auto& input) { return input->PlayerId; });
    if (before == frameBefore->FrameData.end()) {
      Diagnostic::Error("PushServerFrame last frame is null");
      continue;
    }
    const auto& inputBefore = (*before)->PlayerInput;
    if (!inputBefore || !inputBefore->playerInputAction) continue;
    if (!missed->PlayerInput) missed->PlayerInput = Make<TPlayerInputData>();
    auto& action = missed->PlayerInput->playerInputAction;
    if (!action) action = Make<TPlayerInputAction>();
    // The hero walks on and keeps his buttons pressed, but single presses aren't repeated.
    const TPlayerInputAction& actionBefore = *inputBefore->playerInputAction;
    action->inputDirX = actionBefore.inputDirX;
    action->inputDirY = actionBefore.inputDirY;
    action->touchState = actionBefore.touchState;
    action->isLongPress = actionBefore.isLongPress;
  }
}

void FrameDataMgr::PushRepairFrame(const TMsgResFrame* reply, int nextToPlay) {
  if (!reply) return;
  for (const auto& frame : reply->OneGroupFrameData) {
    if (frame->FrameID > MaxServerTick) continue;  // the server will send newer frames by itself
    if (frame->FrameID < nextToPlay) {
      Diagnostic::Error("PushRepairFrame wrong frame {0}", frame->FrameID);
    } else {
      Store(frame);
    }
  }
}

std::vector<Ref<TNotifyPVPKickOff>> FrameDataMgr::TakeDueKickOffs(int nextToPlay) {
  const auto isDue = [=](const QueuedKickOff& kickOff) { return kickOff.firstFrameWithoutPlayer <= nextToPlay; };
  std::vector<Ref<TNotifyPVPKickOff>> due;
  for (const QueuedKickOff& kickOff : queuedKickOffs) {
    if (isDue(kickOff)) due.push_back(kickOff.notice);
  }
  std::erase_if(queuedKickOffs, isDue);
  return due;
}

Ref<TOneGroupFrameData> FrameDataMgr::GetServerFrameByTick(int tick) const {
  const auto& frame = mServerFrames[SlotOf(tick)];
  return frame && frame->FrameID == tick ? frame : nullptr;
}

bool FrameDataMgr::IsLost(int tick) const {
  const auto& frame = mServerFrames[SlotOf(tick)];
  return frame && frame->FrameID > tick;
}

void FrameDataMgr::SendRepairFrame(int frameBegin, int frameEnd) {
  const auto request = Make<TMsgReqFrame>();
  request->iBeginFrameID = frameBegin;
  request->iEndFrameID = frameEnd;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, request);
}
