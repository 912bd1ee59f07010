#include "lobby/team/battle_module.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "lobby/services/analytics.h"
#include "lobby/team/team_up_module.h"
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
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

void Battle_Module::OnCreate() {
  using Udp = RUdpTarsHandler;
  using M = Battle_Module;
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_ENTER_ROOM, this, &M::ParserRUdpEnterRoomRsp);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, this, &M::ParserLoadingProgressNotify);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_READY, this, &M::ParserReadyRsp);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_SYNC, this, &M::ParserRudpSyncDataRsp);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_START, this, &M::ParserStartNotify);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_FINISH, this, &M::Leave<TMsgResFinishPVP>);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_FINISH, this, &M::Leave<TNotifyPVPFinish>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_USE_ITEM, this, &M::Note<TNotifyPopUseItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_GET_ITEM, this,
                       &M::PassOn<E_MSG_UDP_ID_NOTIFY_POP_GET_ITEM, TNotifyPopGetItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_DISCARD_ITEM, this,
                       &M::PassOn<E_MSG_UDP_ID_NOTIFY_POP_DISCARD_ITEM, TNotifyPopDiscardItem>);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_FINISH_PLAYER, this, &M::Note<TNotifyPVPFinishPlayer>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, this,
                       &M::PassOn<E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, TNotifyPVPKickOff>);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, this, &M::ParserRudpPvpPlayerStateNotify);
  Udp::addRecvCallback(E_MSG_UDP_ID_REQ_FRAME, this, &M::PassOn<E_MSG_UDP_ID_REQ_FRAME, TMsgResFrame>);
  ProtoController::addRecvCallback(E_MSG_ID_GET_MEMBER_INFO_BATCH, this, &M::ParserRoomPlayersInfoRsp);
  ProtoController::addRecvCallback(E_MSG_ID_SINGLE_PLAY_START, this, &M::Note<TMsgResSinglePlayStart>);
  ProtoController::addRecvCallback(E_MSG_ID_SINGLE_PLAY_FINISH, this, &M::Note<TMsgResSinglePlayFinish>);
}

template <E_MSG_ID id, class Record>
void Battle_Module::PassOn(const Ref<Record>& record) {
  X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = id, .tarsMsg = record});
}

template <class Record>
void Battle_Module::Note(const Ref<Record>& record) {
  Diagnostic::Log("Battle_Module {0}", ClassName(typeid(*record)));
}

static int64_t OwnUin() { return Login_Module::Uin; }

// --- the room

static Ref<TOnePVPRoomMemInfo> OwnMember() {
  const auto room = Battle_Module::msgResPVPEnterRoom.Get();
  if (!room) return nullptr;
  const auto own =
      std::ranges::find(room->PVPRoomMemInfo, OwnUin(), [](const auto& member) { return member->lMemGid; });
  return own == room->PVPRoomMemInfo.end() ? nullptr : *own;
}

int Battle_Module::GetMemPos() {
  const auto own = OwnMember();
  return own ? own->cMemPos : 0;
}

int64_t Battle_Module::GetCaptainUin() {
  const auto room = msgResPVPEnterRoom.Get();
  return room && !room->PVPRoomMemInfo.empty() ? room->PVPRoomMemInfo[0]->lMemGid : 0;
}

void Battle_Module::ForgetRoom() {
  msgResPVPEnterRoom.Set(nullptr);
  msgResGetMember.Set(nullptr);
  msgResPVPStart.Set(nullptr);
}

void Battle_Module::Reset() {
  bModeTeam = enteringTeamBattle = awaitsMembers = false;
  if (progressRetry) progressRetry->Stop();
  ForgetRoom();
  WeaponsSingle.Set(nullptr);
  allClientSendInputDatas.clear();
  allServerNotifySyncDatas.clear();
  pushedFrames.clear();
}

// Members and seed of an earlier attempt, whose battle never began, are not those of this one.
void Battle_Module::SendRUdpEnterRoomReq() {
  ForgetRoom();
  const auto request = Make<TMsgReqPVPEnterRoom>();
  request->iCltVersion = 1;
  const auto& start = TeamUp_Module::GetModule().pvpMatchStart;
  request->lRoomID = start ? start->lRoomID : 0;
  request->ConnectType = CS_CONNECT_TYPE_NEW;
  request->iFrameRate = 30;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_ENTER_ROOM, request);
}

void Battle_Module::ParserRUdpEnterRoomRsp(const Ref<TMsgResPVPEnterRoom>& rsp) {
  if (rsp->iRet != E_SVR_RET_SUCCESS) return ProtoErrorTip::ShowTips(rsp->iRet);
  if (msgResPVPEnterRoom.Get()) return;
  msgResPVPEnterRoom.Set(rsp);
  if (const auto own = OwnMember(); own && own->stPlayingInfo)
    VUDEVIzorazo::TrackRoleUse(own->stPlayingInfo->iPlayerID);
  SendRoomPlayersInfoReq();
  TeamUp_Module::GetModule().myRoomInfo = nullptr;
}

void Battle_Module::SendRoomPlayersInfoReq() {
  const auto room = msgResPVPEnterRoom.Get();
  if (!room || !room->PVPRoomMemInfo.Present()) {
    Diagnostic::Error("Battle_Module SendRoomPlayersInfoReq {0}", room ? 2 : 1);
    CGameBoot::Instance()->Run(EnterBattle());
    return;
  }
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  for (const auto& member : room->PVPRoomMemInfo) request->vecUinList.push_back(member->lMemGid);
  request->vecUinList.SetPresent(true);
  awaitsMembers = true;
  ProtoController::sendMsg(E_MSG_ID_GET_MEMBER_INFO_BATCH, request);
}

void Battle_Module::ParserRoomPlayersInfoRsp(const Ref<TMsgResGetMemberInfoBatch>& rsp) {
  msgResGetMember.Set(rsp);
  if (std::exchange(awaitsMembers, false)) CGameBoot::Instance()->Run(EnterBattle());
}

// The lobby's world is still there while the scene loads, and must not take itself for a team's: the mode changes when
// it has gone. The network core goes with the lobby, too, and first sends what it was given.
Routine Battle_Module::EnterBattle() {
  enteringTeamBattle = true;
  SendRUdpLoadingProgressReq(0);
  co_await Until([] {
    const auto network = X2NBridge::Instance();
    return !network || !network->HasEvents();
  });
  CGameBoot::Instance()->EnterToBattle([this] {
    bModeTeam = true;
    enteringTeamBattle = false;
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp);
  });
}

// --- loading and ready

void Battle_Module::SendRUdpLoadingProgressReq(int progress) {
  const auto report = Make<TMsgReqPopLoadingProgress>();
  report->Progress = uint8_t(progress);
  SendRUdpLoadingProgressReq(report);
}

// The server starts the battle when it has heard of everybody: the last report goes on until it does.
void Battle_Module::SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report) {
  if (report->Progress >= 100 && !msgResPVPStart.Get()) {
    if (progressRetry) progressRetry->Stop();
    progressRetry = CGameBoot::Instance()->Run(After(2, [this, report] {
      if (IsTeamMode()) SendRUdpLoadingProgressReq(report);
    }));
  }
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
}

void Battle_Module::ParserLoadingProgressNotify(const Ref<TNotifyPopLoadingProgress>& rsp) {
  if (rsp->StartFlag != 1) return;
  const auto ready = Make<TMsgReqPVPReady>();
  ready->Res = 1;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_READY, ready);
}

void Battle_Module::ParserReadyRsp(const Ref<TMsgResPVPReady>& rsp) {
  if (rsp->iRet != E_SVR_RET_SUCCESS) ProtoErrorTip::ShowTips(rsp->iRet);
}

void Battle_Module::ParserStartNotify(const Ref<TNotifyPVPStart>& rsp) {
  if (msgResPVPStart.Get()) return;
  msgResPVPStart.Set(rsp);
  PassOn<E_MSG_UDP_ID_PVP_PUSH_START>(rsp);
}

// --- frames

static std::string TimeText() { return DateTime::Now().ToString("H:mm:ss:fff"); }

void Battle_Module::SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input) {
  const auto request = Make<TMsgReqSync>();
  request->iFrameID = input->FrameID;
  request->MemPos = uint8_t(GetMemPos());
  request->FrameData = input;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_REQ_SYNC, request);
  allClientSendInputDatas.push_back({input, TimeText(), gameClockState.seed});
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
  const int first = rsp->OneGroupFrameData[0]->FrameID;
  if (!pushedFrames.insert(first).second && first != 0) return;  // it was here before
  allServerNotifySyncDatas.push_back({rsp, TimeText(), gameClockState.seed});
  PassOn<E_MSG_UDP_ID_NOTIFY_SYNC>(rsp);
}

void Battle_Module::ParserRudpPvpPlayerStateNotify(const Ref<TNotifyPVPPlayerStatus>& rsp) {
  if (msgResPVPStart.Get()) return PassOn<E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS>(rsp);
  Diagnostic::Log("Battle_Module ParserRudpPvpPlayerStateNotify game not start do not deal it");
}

// --- items

void Battle_Module::SendUpdateItemWear(const PropData& item) {
  const auto request = Make<TMsgReqItemWearUpdata>();
  request->usIndex = item.Locaposint;
  request->shWear = item.Wear;
  ProtoController::sendMsg(E_MSG_ID_ITEM_WEAR_UPDATA, request);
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

// --- the end, and battles alone

void Battle_Module::SendGameOver(bool won, std::span<const PropData> items) {
  const int stage = gameClockState.stage, layer = gameClockState.layer;
  constexpr int map = 0;  // the maps of a run have no numbers
  if (IsTeamMode()) {
    const auto request = Make<TMsgReqFinishPVP>();
    request->MemPos = uint8_t(GetMemPos());
    request->iChapterID = stage;
    request->iSectionID = layer;
    X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_FINISH, request);
  } else {
    const auto request = Make<TMsgReqSinglePlayFinish>();
    request->iMapID = map;
    request->iChapterID = stage;
    request->iSectionID = layer;
    request->bWin = won;
    request->lBattleTime = FP::FromRaw(gameClockState.aliveTime).Floor();
    ProtoController::sendMsg(E_MSG_ID_SINGLE_PLAY_FINISH, request);
  }
  VUDEVIzorazo::TrackDungeon(map, won, IsTeamMode(), GetTeamCount());
  VUDEVIzorazo::TrackWeaponUse(map, won, IsTeamMode(), GetTeamCount(), gameClockState.mainWeaponID);
  for (const PropData& item : items) VUDEVIzorazo::TrackDungeonOutput(item.IiD, item.Numebr);
}

template <class Record>
void Battle_Module::Leave(const Ref<Record>&) {
  X2NBridge::Send_MNEvent_DisConnect();
}

void Battle_Module::SendSingleGameStartReq() {
  if (IsTeamMode() || enteringTeamBattle) return;
  ForgetRoom();
  ProtoController::sendMsg(E_MSG_ID_SINGLE_PLAY_START, Make<TMsgReqSinglePlayStart>());
}
