#include "lobby/team/team_match.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "lobby/team/team_up_module.h"
#include "net/game_udp_client.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;

static constexpr double retrySeconds = 3;  // s without a reply, or after an incomplete one

void TeamMatch::OnCreated() {
  using Udp = RUdpTarsHandler;
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_ENTER_ROOM, this, &TeamMatch::OnRoomEntered);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, this, &TeamMatch::OnLoadingProgress);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_READY, this, &TeamMatch::OnReady);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_START, this, &TeamMatch::OnStart);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, this, &TeamMatch::OnKickOff);
  App_Panel::Instance().RemoveSceneQuestions();  // closes the town's questions to the player
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
}

void TeamMatch::RunLater(double seconds, void (TeamMatch::*step)()) {
  if (nextStep) nextStep->Stop();
  nextStep = CGameBoot::Instance()->Run(After(seconds, [this, step] { (this->*step)(); }));
}

// Closes the connection. Otherwise, the silence of this server would later count as a lost connection of another
// battle.
void TeamMatch::Leave() {
  if (stage != Stage::Over) GameUdpClient::RudpDestroy();
  Finish();
}

void TeamMatch::Finish() {
  if (nextStep) nextStep->Stop();
  App_Panel::Instance().RemoveQuestion(questionId);
  // While a scene loads, the loading window belongs to that scene.
  const bool isCovered = IsStarting() && !CGameBoot::Instance()->IsSwitching();
  stage = Stage::Over;
  if (isCovered) App_Panel::Instance().CloseLoading();
  End();
}

// The last request asks the lobby server whether the player is still in a team's room.
void TeamMatch::GiveUp() {
  X2NBridge::Send_MNEvent_DisConnect();
  SelkoVoiceSdk::LeaveChannelAll();
  Finish();
  TeamUp_Module::GetModule().SendQueryCurrentRoomReq();
}

const TOnePVPRoomMemInfo* TeamMatch::OwnMember() const {
  if (!room) return nullptr;
  const auto& members = room->PVPRoomMemInfo;
  const auto own =
      std::ranges::find(members, int64_t(Login_Module::Uin), [](const auto& member) { return member->lMemGid; });
  return own == members.end() ? nullptr : own->Get();
}

// --- the connection to the battle server

void TeamMatch::Connect() {
  const std::string address = start->sPvpUrl;  // "192.0.2.7:8100"
  const auto parts = Split(address, ':');
  const auto port = parts.size() < 2 ? std::nullopt : ParseInt(parts[1]);
  if (!port) {
    Diagnostic::Error("OnNotifyMatchStartRsp ip addr error:{0}", address);
    return GiveUp();
  }
  constexpr int most = 6;          // attempts, until the player is asked whether to go on
  constexpr double handshake = 2;  // s for each
  isRoomPending = false;
  X2NBridge::Send_MNEvent_StopUDP();
  X2NBridge::Send_MNEvent_StartUDPConnect(std::string(parts[0]), *port);
  if (++udpConnectTimes < most) return RunLater(handshake, &TeamMatch::CheckConnection);
  const auto retry = [match = Weak(this)] {
    if (!match) return;
    match->udpConnectTimes = 0;
    match->CheckConnection();
  };
  const auto giveUp = [match = Weak(this)] {
    if (match) match->GiveUp();
  };
  questionId = App_Panel::Instance().ShowCommonPopPanel("提示", "连接战斗服务器异常，是否重试?", retry, giveUp);
}

void TeamMatch::CheckConnection() {
  const auto client = GameUdpClient::Get();
  if (!client || !client->IsConnectToSvr) return Connect();
  EnterRoom();
}

// --- the battle's room

// Without a reply, the client connects again, just as if it hadn't reached the server.
void TeamMatch::EnterRoom() {
  const auto request = Make<TMsgReqPVPEnterRoom>();
  request->iCltVersion = 1;
  request->lRoomID = start->lRoomID;
  request->ConnectType = CS_CONNECT_TYPE_NEW;
  request->iFrameRate = 30;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_ENTER_ROOM, request);
  hasRequestedRoom = isRoomPending = true;
  RunLater(retrySeconds, &TeamMatch::Connect);
}

// Ignores the reply if no request is pending: it may be that of an earlier match's server. Also while a scene loads,
// since the connection may end with the old scene. Then RunLater() connects again in the new one.
void TeamMatch::OnRoomEntered(const Ref<TMsgResPVPEnterRoom>& rsp) {
  if (CGameBoot::Instance()->IsSwitching() || !std::exchange(isRoomPending, false)) return;
  if (rsp->iRet != E_SVR_RET_SUCCESS) {
    ProtoErrorTip::ShowTips(rsp->iRet);
    return GiveUp();
  }
  const bool isFirst = !room;  // false: the player has entered again after a lost connection
  room = rsp;
  stage = Stage::RequestingProfiles;
  udpConnectTimes = 0;
  if (room->PVPRoomMemInfo.empty()) return GiveUpWithError();
  constexpr double longest = 30;  // s, until the profiles of all members are there
  RunLater(longest, &TeamMatch::GiveUpWithError);
  RequestProfiles();
  if (!isFirst) return;
  if (const auto* const own = OwnMember(); own && own->stPlayingInfo)
    VUDEVIzorazo::TrackRoleUse(own->stPlayingInfo->iPlayerID);
  TeamUp_Module::GetModule().OnBattleEntered();
}

// Enters the room again. The server may refuse, if the player has lost his place.
void TeamMatch::OnOffLine() {
  if (stage != Stage::RequestingProfiles) return;
  stage = Stage::Connecting;
  Connect();
}

// All devices compute the battle from these profiles. So it only begins with the profiles of all members.
void TeamMatch::RequestProfiles() {
  if (stage != Stage::RequestingProfiles) return;
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  for (const auto& member : room->PVPRoomMemInfo) request->vecUinList.push_back(member->lMemGid);
  ProtoController::SendRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH, request, this, &TeamMatch::OnProfiles,
                               OnRefusal::PassReply);
}

void TeamMatch::OnProfiles(const TMsgReqGetMemberInfoBatch&, const Ref<TMsgResGetMemberInfoBatch>& answer) {
  if (stage != Stage::RequestingProfiles) return;
  const auto isKnown = [&](const auto& member) {
    return std::ranges::any_of(answer->vecMemberInfo, [&](const auto& one) { return one->uUin == member->lMemGid; });
  };
  if (!answer || answer->iRet != E_SVR_RET_SUCCESS || !std::ranges::all_of(room->PVPRoomMemInfo, isKnown)) {
    if (answer) Diagnostic::Error("TeamMatch OnMembers {0}, {1} members", answer->iRet, answer->vecMemberInfo.size());
    CGameBoot::Instance()->Run(After(retrySeconds, [match = Weak(this)] {
      if (match) match->RequestProfiles();
    }));
    return;
  }
  profiles = answer;
  stage = Stage::LoadingScene;
  nextStep->Stop();
  nextStep = CGameBoot::Instance()->Run(EnterBattle());
}

// The other members wait for this player, so he can't take longer.
void TeamMatch::GiveUpWithError() {
  FloatTipsManager::Show("连接战斗服务器异常");
  GiveUp();
}

// Loads the battle's scene. The cores of the town end with it, which needs some care:
// - The network core is one of them, so it first has to send the report of the progress.
// - The town's world must not see a team's battle. So the stage changes only when that world has ended.
// - Nobody hears if the connection is lost meanwhile. So this is checked at the end, and then reported to the battle.
Routine TeamMatch::EnterBattle() {
  ReportProgress(Make<TMsgReqPopLoadingProgress>());
  co_await Until([] {
    const auto network = X2NBridge::Instance();
    return !network || !network->HasEvents();
  });
  CGameBoot::Instance()->EnterToBattle([match = Weak(this)] {
    if (!match) return;
    match->stage = Stage::WaitingForPlayers;
    if (!GameUdpClient::IsLost()) return;
    CGameBoot::AddTaskInMainThread([] { X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Silent}); });
  });
}

// --- loading and ready

// The server starts the battle as soon as all devices have reported 100 %. Until then, this report is repeated.
void TeamMatch::ReportProgress(Ref<TMsgReqPopLoadingProgress> report) {
  constexpr int loaded = 100;  // %
  constexpr double pause = 2;  // s
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  if (report->Progress < loaded || stage != Stage::WaitingForPlayers) return;
  lastReport = report;
  RunLater(pause, &TeamMatch::ReportAgain);
}
void TeamMatch::ReportAgain() { ReportProgress(lastReport); }

void TeamMatch::OnLoadingProgress(const Ref<TNotifyPopLoadingProgress>& rsp) {
  constexpr int allHaveLoaded = 1, isReady = 1;
  if (rsp->StartFlag != allHaveLoaded) return;
  const auto ready = Make<TMsgReqPVPReady>();
  ready->Res = isReady;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_READY, ready);
}

void TeamMatch::OnReady(const Ref<TMsgResPVPReady>& rsp) {
  if (rsp->iRet != E_SVR_RET_SUCCESS) ProtoErrorTip::ShowTips(rsp->iRet);
}

void TeamMatch::OnStart(const Ref<TNotifyPVPStart>& rsp) {
  if (stage != Stage::WaitingForPlayers) return;
  stage = Stage::Playing;
  X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = E_MSG_UDP_ID_PVP_PUSH_START, .tarsMsg = rsp});
  for (const auto& notice : std::exchange(queuedKickOffs, {})) OnKickOff(notice);
}

// A member is out of the battle. Some devices may have loaded it already, and others not yet. So the notification waits
// until the battle starts, and all apply it then. Before the client has asked for the room, it belongs to an earlier
// match.
void TeamMatch::OnKickOff(const Ref<TNotifyPVPKickOff>& notice) {
  if (!hasRequestedRoom) return;
  if (stage == Stage::Playing) {
    return X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, .tarsMsg = notice});
  }
  const auto* const own = OwnMember();
  if (!own || own->cMemPos != notice->MemPos) return queuedKickOffs.push_back(notice);
  // The player himself is out. That counts like a lost connection. Before the scene loads, OnOffLine() enters the room
  // again. While it loads, only the connection is closed, and EnterBattle() reports that at its end. Afterwards, the
  // player is asked to leave.
  if (stage == Stage::LoadingScene) return GameUdpClient::RudpDestroy();
  X2MBridge::Post(NMEvent_UDPOffLine{});
}
