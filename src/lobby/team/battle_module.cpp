#include "lobby/team/battle_module.h"

#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "lobby/services/analytics.h"
#include "net/game_udp_client.h"
#include "net/proto_controller.h"
#include "platform/date_time.h"
#include "proto/bag.h"
#include "proto/battle_end.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "proto/single_play.h"
#include "shell/app/game_boot.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"

using enum E_MSG_ID;

void Battle_Module::OnCreate() {
  using Udp = RUdpTarsHandler;
  using M = Battle_Module;
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_SYNC, this, &M::ParserRudpSyncDataRsp);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_FINISH, this, &M::OnBattleOver<TMsgResFinishPVP>);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_FINISH, this, &M::OnBattleOver<TNotifyPVPFinish>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_USE_ITEM, this, &M::LogRecord<TNotifyPopUseItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_GET_ITEM, this,
                       &M::PassToLogic<E_MSG_UDP_ID_NOTIFY_POP_GET_ITEM, TNotifyPopGetItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_DISCARD_ITEM, this,
                       &M::PassToLogic<E_MSG_UDP_ID_NOTIFY_POP_DISCARD_ITEM, TNotifyPopDiscardItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_FINISH_PLAYER, this, &M::LogRecord<TNotifyPVPFinishPlayer>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, this, &M::ParserRudpPvpPlayerStateNotify);
  Udp::addRecvCallback(E_MSG_UDP_ID_REQ_FRAME, this, &M::PassToLogic<E_MSG_UDP_ID_REQ_FRAME, TMsgResFrame>);
}

template <E_MSG_ID id, class Record>
void Battle_Module::PassToLogic(const Ref<Record>& record) {
  X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = id, .tarsMsg = record});
}

template <class Record>
void Battle_Module::LogRecord(const Ref<Record>& record) {
  Diagnostic::Log("Battle_Module {0}", ClassName(typeid(*record)));
}

// Without a connection, the end of a run is reported after the next entry into the game. Other reports may be lost: see
// SurvivesLoss() in proto_controller.cpp.
template <class Reply, class Request>
void Battle_Module::Report(E_MSG_ID id, const Ref<Request>& request) {
  ProtoController::SendRequest(id, request, this, &Battle_Module::OnReported<Request, Reply>,
                               OnRefusal::CallbackHandlesError);
}
template <class Request, class Reply>
void Battle_Module::OnReported(const Request&, const Ref<Reply>& reply) {
  if (reply) LogRecord(reply);
}

// --- the match

bool Battle_Module::IsTeamMode() {
  const auto& match = GetModule().match;
  return match && match->IsInBattle();
}

int Battle_Module::GetMemPos() const {
  const auto* const ownMember = match ? match->OwnMember() : nullptr;
  return ownMember ? ownMember->cMemPos : 0;
}

int64_t Battle_Module::GetCaptainUin() const {
  const bool isInRoom = match && match->room && !match->room->PVPRoomMemInfo.empty();
  return isInRoom ? match->room->PVPRoomMemInfo[0]->lMemGid : 0;
}

// Each match has a battle server of its own, so the player leaves the last match first.
void Battle_Module::StartMatch(Ref<TNotifyPvpMatchStart> start) {
  // If the player has lost his connection to the lobby, some servers call him to the same match again. But after the
  // run's result, it is the team's next battle: some servers keep the team's room and its number.
  const bool isRepeated = match && match->stage != TeamMatch::Stage::Over && !match->hasResult &&
                          match->start->lRoomID == start->lRoomID && match->start->sPvpUrl == start->sPvpUrl;
  if (isRepeated) return;
  if (match) match->Leave();
  firstFramesReceived.clear();
  match = Make<TeamMatch>(start);
  match->Connect();
}

void Battle_Module::PublishPlayers() const {
  BattleContext::Publish([&](BattleContext& context) {
    context.scene = CGameBootState::SceneState;
    context.uin = Login_Module::Uin;
    context.isTeamBattle = IsTeamMode();
    context.room = context.isTeamBattle ? match->room : nullptr;
    context.profiles = context.isTeamBattle ? match->profiles : nullptr;
  });
}

// A match that still connects to its server goes on: it may have been announced while the town was loading.
void Battle_Module::Reset() {
  if (match && match->stage != TeamMatch::Stage::Connecting) match->Leave();
  BattleContext::Publish([](BattleContext& context) { context.weapons = std::nullopt; });
  allClientSendInputDatas.clear();
  allServerNotifySyncDatas.clear();
  firstFramesReceived.clear();
}

void Battle_Module::ClearData() {
  if (const auto lastMatch = std::exchange(match, nullptr)) lastMatch->Leave();
  Reset();
}

void Battle_Module::SendRUdpLoadingProgressReq(int progress) {
  const auto report = Make<TMsgReqPopLoadingProgress>();
  report->Progress = uint8_t(progress);
  SendRUdpLoadingProgressReq(report);
}
void Battle_Module::SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report) {
  if (IsTeamMode()) match->ReportProgress(report);
}

// --- frames

static std::string TimeText() { return DateTime::Now().ToString("H:mm:ss:fff"); }

void Battle_Module::SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input) {
  const auto request = Make<TMsgReqSync>();
  request->iFrameID = input->FrameID;
  request->MemPos = uint8_t(GetMemPos());
  request->FrameData = input;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_REQ_SYNC, request);
  allClientSendInputDatas.push_back({input, TimeText(), battleStatus.seed});
}

void Battle_Module::SendRudpPvpFrameReq(Ref<TMsgReqFrame> frames) {
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_REQ_FRAME, frames);
}

void Battle_Module::ParserRudpSyncDataRsp(const Ref<TNotifySync>& rsp) {
  if (!IsTeamMode()) return;
  if (!rsp) return Diagnostic::Error("Battle_Module ParserRudpSyncDataRsp rsp is null");
  if (rsp->OneGroupFrameData.empty()) {
    return Diagnostic::Error("Battle_Module ParserRudpSyncDataRsp rsp data is 0.{0}", rsp->MaxFrameID);
  }
  const int firstFrame = rsp->OneGroupFrameData[0]->FrameID;
  const bool isRepeated = !firstFramesReceived.insert(firstFrame).second;
  // A message that begins with frame 0 always counts: it may repeat the first frames before a new one.
  if (isRepeated && firstFrame != 0) return;
  allServerNotifySyncDatas.push_back({rsp, TimeText(), battleStatus.seed});
  PassToLogic<E_MSG_UDP_ID_NOTIFY_SYNC>(rsp);
}

void Battle_Module::ParserRudpPvpPlayerStateNotify(const Ref<TNotifyPVPPlayerStatus>& rsp) {
  using enum TeamMatch::Stage;
  const TeamMatch::Stage stage = match ? match->stage : Over;
  if (stage == Playing) return PassToLogic<E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS>(rsp);
  // The battle hasn't started yet.
  constexpr int firstGoneStatus = 5;  // from this status on, the member is out of the battle
  const bool isGone = rsp->Status >= firstGoneStatus;
  const bool isThisPlayer = match && match->IsOwnPlace(rsp->MemPos);  // he gets this message, so he is back already
  if (stage != Over && isGone && !isThisPlayer) {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = rsp->MemPos;
    notice->iReason = rsp->Status;
    return match->OnKickOff(notice);  // keeps it until the start
  }
  if (stage != Over && !isGone) match->OnMemberBack(rsp->MemPos);
  Diagnostic::Log("Battle_Module ParserRudpPvpPlayerStateNotify game not start do not deal it");
}

// --- items

void Battle_Module::SendUpdateItemWear(const PropData& item) {
  const auto request = Make<TMsgReqItemWearUpdata>();
  request->usIndex = item.Locaposint;
  request->shWear = item.Wear;
  Report<TMsgResItemWearUpdata>(E_MSG_ID_ITEM_WEAR_UPDATA, request);
}

void Battle_Module::SendRUdpGetItemReq(Ref<TMsgReqPopGetItem> request) {
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_GET_ITEM, request);
}
void Battle_Module::SendRUdpUseItemReq(Ref<TMsgReqPopUseItem> request) {
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_POP_USE_ITEM, request);
}
void Battle_Module::SendRUdpDiscardItemReq(Ref<TMsgReqPopDiscardItem> request) {
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_POP_DISCARD_ITEM, request);
}

// --- the end, and battles without a team

void Battle_Module::SendGameOver(bool won, std::span<const PropData> items) {
  const int stage = battleStatus.stage, layer = battleStatus.layer;
  constexpr int mapId = 0;  // the maps of a run have names, but no numbers
  // The requests call a stage a chapter, and a layer a section. A team's request doesn't say whether the team has won.
  if (IsTeamMode()) {
    const auto request = Make<TMsgReqFinishPVP>();
    request->MemPos = uint8_t(GetMemPos());
    request->iChapterID = stage;
    request->iSectionID = layer;
    X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_FINISH, request);
    match->hasResult = true;
  } else {
    const auto request = Make<TMsgReqSinglePlayFinish>();
    request->iMapID = mapId;
    request->iChapterID = stage;
    request->iSectionID = layer;
    request->bWin = won;
    request->lBattleTime = FP::FromRaw(battleStatus.aliveTime).Floor();
    Report<TMsgResSinglePlayFinish>(E_MSG_ID_SINGLE_PLAY_FINISH, request);
  }
  // Analytics.
  const int heroCount = BattleContext::Get().TeamCount();
  VUDEVIzorazo::TrackDungeon(mapId, won, IsTeamMode(), heroCount);
  VUDEVIzorazo::TrackWeaponUse(mapId, won, IsTeamMode(), heroCount, battleStatus.mainWeaponID);
  for (const PropData& item : items) VUDEVIzorazo::TrackDungeonOutput(item.IiD, item.Numebr);
}

template <class Record>
void Battle_Module::OnBattleOver(const Ref<Record>&) {
  X2NBridge::Send_MNEvent_DisConnect();
}

void Battle_Module::SendSingleGameStartReq() {
  const bool isTeamsBattle = match && (match->IsInBattle() || match->stage == TeamMatch::Stage::LoadingScene);
  if (isTeamsBattle) return;
  if (match) match->Leave();
  Report<TMsgResSinglePlayStart>(E_MSG_ID_SINGLE_PLAY_START, Make<TMsgReqSinglePlayStart>());
}
