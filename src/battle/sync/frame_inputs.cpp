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
  Player* const host = WorldMgr::Get()->EntHost();  // null: the frame gets an empty input
  const bool canAct = host && !host->IsDead();
  data.playerInputAction = canAct ? GameMgr::Get()->GetMgr<InputMgr>()->GetInput() : Make<TPlayerInputAction>();
  if (!host) return input;
  CBattleData& operations = host->BattleData();
  data.oprateSkills = operations.PopOprateSkill();
  data.oprateItems = operations.PopOprateItem();
  data.oprateBuffs = operations.PopOprateBuff();
  data.oprateAttrs = operations.PopOprateProperty();
  data.oprateEntites = operations.PopOprateEntity();
  return input;
}

void FrameDataMgr::SendInput(int tick) {
  const auto input = CaptureInput(tick);
  if (!GameMgr::ClientMode()) return SendToServer(input);
  // In a battle alone, the input is the whole frame.
  const auto group = Make<TOneGroupFrameData>();
  group->FrameID = tick;
  group->FrameData = {input};
  MaxServerTick = std::max(MaxServerTick, tick);
  Store(group);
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
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_REQ_SYNC, input);
}

bool FrameDataMgr::HasPendingMove(const TFrameOnePlayerInput& played) {
  if (played.IsMiss) return lastMoveFrame != none;
  if (played.FrameID >= lastMoveFrame) lastMoveFrame = none;
  // After a lost input the view has to follow the battle again, or it would stay at another place for good.
  return lastMoveFrame != none && lastMoveFrame - played.FrameID <= maxRoundTripFrames;
}

void FrameDataMgr::PushServerFrame(const TNotifySync* sFrames, int nextToPlay) {
  if (!sFrames || sFrames->OneGroupFrameData.empty()) return;
  const Ref<TOneGroupFrameData>& last = sFrames->OneGroupFrameData.back();  // earlier ones came with earlier messages
  if (!last) return;
  const int64_t highest = int64_t(MaxServerTick) + int64_t(mServerFrames.size());
  if (last->FrameID < nextToPlay || last->FrameID > highest) {
    return Diagnostic::Error("PushServerFrame wrong frame {0}", last->FrameID);
  }
  // The main core keeps the message itself for a dump, so the missed inputs are filled into a copy.
  const auto group = Make<TOneGroupFrameData>();
  group->ReadFrom(last->Encoded());
  MaxServerTick = std::max(MaxServerTick, group->FrameID);
  RequeueLostInputs(*group);
  FillMissedInputs(*group);
  Store(group);
}

// If an input reached the server too late, it is in no frame. The skills that the player chose and the items that he
// picked up in it would be lost. So they are queued again and travel with the next inputs.
void FrameDataMgr::RequeueLostInputs(const TOneGroupFrameData& group) {
  const auto own =
      std::ranges::find(group.FrameData, BattleContext::Get().uin, [](const auto& input) { return input->PlayerId; });
  if (own == group.FrameData.end() || (*own)->IsMiss) return;
  const int confirmed = (*own)->FrameID;
  const auto isLost = [&](const auto& input) { return input->FrameID < confirmed; };
  const auto lostEnd = std::ranges::find_if_not(unconfirmedInputs, isLost);
  Player* const host = WorldMgr::Get()->EntHost();
  // From the newest to the oldest, since each call puts its operations before all others.
  for (auto lost = lostEnd; host && lost != unconfirmedInputs.begin();) {
    --lost;
    host->BattleData().RequeueOperations(*(*lost)->PlayerInput);
  }
  unconfirmedInputs.erase(unconfirmedInputs.begin(), lostEnd);
  if (!unconfirmedInputs.empty() && unconfirmedInputs.front()->FrameID == confirmed) unconfirmedInputs.pop_front();
}

// True if the player's input was missing in all of the last 45 frames, for example because he is on the phone. All
// devices have these frames, so they agree on it.
bool FrameDataMgr::IsMissingForLong(const TFrameOnePlayerInput& input, int frame) const {
  constexpr int testedFrames = 45;  // 3 s
  for (int earlier = frame - testedFrames; earlier < frame; ++earlier) {
    const auto group = GetServerFrameByTick(std::max(earlier, 0));
    const auto isMissing = [&](const auto& other) { return other->PlayerId == input.PlayerId && other->IsMiss; };
    if (!group || std::ranges::none_of(group->FrameData, isMissing)) return false;
  }
  return true;
}

// If a player's input did not reach the server in time, his hero goes on as in the frame before. After 3 s without any
// input he stands still.
void FrameDataMgr::FillMissedInputs(TOneGroupFrameData& group) {
  // Null: nothing to repeat yet. If the frame before is missing, its slot may hold one that is a whole ring older.
  const Ref<TOneGroupFrameData> lastGroup = group.FrameID >= 2 ? Slot(group.FrameID - 1) : nullptr;
  if (!lastGroup) return;
  for (const auto& missed : group.FrameData) {
    if (!missed->IsMiss || IsMissingForLong(*missed, group.FrameID)) continue;
    const auto last =
        std::ranges::find(lastGroup->FrameData, missed->PlayerId, [](const auto& input) { return input->PlayerId; });
    if (last == lastGroup->FrameData.end()) {
      Diagnostic::Error("PushServerFrame last frame is null");
      continue;
    }
    const auto& lastInput = (*last)->PlayerInput;
    if (!lastInput || !lastInput->playerInputAction) continue;
    if (!missed->PlayerInput) missed->PlayerInput = Make<TPlayerInputData>();
    auto& action = missed->PlayerInput->playerInputAction;
    if (!action) action = Make<TPlayerInputAction>();
    // The hero walks on and keeps his buttons pressed, but single presses aren't repeated.
    const TPlayerInputAction& lastAction = *lastInput->playerInputAction;
    action->inputDirX = lastAction.inputDirX;
    action->inputDirY = lastAction.inputDirY;
    action->touchState = lastAction.touchState;
    action->isLongPress = lastAction.isLongPress;
  }
}

void FrameDataMgr::PushRepairFrame(const TMsgResFrame* rsp, int nextToPlay) {
  if (!rsp) return;
  for (const auto& group : rsp->OneGroupFrameData) {
    if (!group || group->FrameID > MaxServerTick) continue;  // the server will send newer frames by itself
    if (group->FrameID < nextToPlay) {
      Diagnostic::Error("PushRepairFrame wrong frame {0}", group->FrameID);
    } else {
      Store(group);
    }
  }
}

std::vector<Ref<TNotifyPVPKickOff>> FrameDataMgr::TakeDueKickOffs(int nextToPlay) {
  std::vector<Ref<TNotifyPVPKickOff>> due;
  std::erase_if(queuedKickOffs, [&](const auto& entry) {
    if (entry.first > nextToPlay) return false;
    due.push_back(entry.second);
    return true;
  });
  return due;
}

Ref<TOneGroupFrameData> FrameDataMgr::GetServerFrameByTick(int tick) const {
  const auto& group = mServerFrames[std::size_t(tick) % mServerFrames.size()];
  return group && group->FrameID == tick ? group : nullptr;
}

bool FrameDataMgr::IsLost(int tick) const {
  const auto& group = mServerFrames[std::size_t(tick) % mServerFrames.size()];
  return group && group->FrameID > tick;
}

void FrameDataMgr::SendRepairFrame(int frameBegin, int frameEnd) {
  const auto request = Make<TMsgReqFrame>();
  request->iBeginFrameID = frameBegin;
  request->iEndFrameID = frameEnd;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, request);
}
