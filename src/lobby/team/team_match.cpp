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

static constexpr double retrySeconds = 3;  // s until a request without a proper reply is repeated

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
  // While a scene loads, the loading window belongs to that scene, and not to the match.
  const bool hasLoadingWindow = IsStarting() && !CGameBoot::Instance()->IsSwitching();
  stage = Stage::Over;
  if (hasLoadingWindow) App_Panel::Instance().CloseLoading();
  End();
}

void TeamMatch::GiveUp() {
  X2NBridge::Send_MNEvent_DisConnect();
  Finish();
  // The player may still be in the team's room in the lobby. Then he also stays in its voice channel.
  TeamUp_Module& rooms = TeamUp_Module::GetModule();
  if (!rooms.IsInTeam()) SelkoVoiceSdk::LeaveChannelAll();
  rooms.SendQueryCurrentRoomReq();
}

const TOnePVPRoomMemInfo* TeamMatch::OwnMember() const {
  if (!room) return nullptr;
  const auto& members = room->PVPRoomMemInfo;
  const auto found =
      std::ranges::find(members, int64_t(Login_Module::Uin), [](const auto& member) { return member->lMemGid; });
  return found == members.end() ? nullptr : found->Get();
}

bool TeamMatch::IsOwnPlace(int place) const {
  const auto* const ownMember = OwnMember();
  return ownMember && ownMember->cMemPos == place;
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
  isRoomPending = false;
  X2NBridge::Send_MNEvent_StopUDP();
  X2NBridge::Send_MNEvent_StartUDPConnect(std::string(parts[0]), *port);
  ++udpConnectTimes;

  constexpr int attemptsBeforeQuestion = 6;
  constexpr double secondsPerAttempt = 2;
  if (udpConnectTimes < attemptsBeforeQuestion)
    RunLater(secondsPerAttempt, &TeamMatch::CheckConnection);
  else
    AskWhetherToRetry();
}

void TeamMatch::AskWhetherToRetry() {
  const auto retry = [match = Weak(this)] {
    if (!match) return;
    match->udpConnectTimes = 0;
    match->CheckConnection();
  };
  const auto giveUp = [match = Weak(this)] {
    if (match) match->GiveUp();
  };
  const char* const text = "连接战斗服务器异常，是否重试?";  // "can't reach the battle server, retry?"
  questionId = App_Panel::Instance().ShowCommonPopPanel("提示", text, retry, giveUp);
}

void TeamMatch::CheckConnection() {
  const auto client = GameUdpClient::Get();
  if (!client || !client->IsConnectToSvr) return Connect();
  EnterRoom();
}

// --- the battle's room

// If no reply comes, the client connects again, just as if it hadn't reached the server. Some servers reply only when
// all members are there.
void TeamMatch::EnterRoom() {
  constexpr double replyTimeout = 10;  // s
  const auto request = Make<TMsgReqPVPEnterRoom>();
  request->iCltVersion = 1;  // always
  request->lRoomID = start->lRoomID;
  request->ConnectType = CS_CONNECT_TYPE_NEW;
  request->iFrameRate = 30;  // always, though a battle has 15 logic frames per second
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_ENTER_ROOM, request);
  hasRequestedRoom = isRoomPending = true;
  RunLater(replyTimeout, &TeamMatch::Connect);
}

void TeamMatch::OnRoomEntered(const Ref<TMsgResPVPEnterRoom>& rsp) {
  // Without a pending request, the reply may be that of an earlier match's server.
  if (!isRoomPending) return;
  // While a scene loads, the reply is ignored: the connection may end with the old scene. The client connects again in
  // the new one.
  if (CGameBoot::Instance()->IsSwitching()) return RunLater(retrySeconds, &TeamMatch::Connect);
  isRoomPending = false;
  if (rsp->iRet != E_SVR_RET_SUCCESS) {
    ProtoErrorTip::ShowTips(rsp->iRet);
    return GiveUp();
  }
  const bool isFirstEntry = !room;  // false: the player has entered again after a lost connection
  room = rsp;
  stage = Stage::RequestingProfiles;
  udpConnectTimes = 0;
  if (const auto* const ownMember = OwnMember()) OnMemberBack(ownMember->cMemPos);  // he is in the room now
  if (room->PVPRoomMemInfo.empty()) return GiveUpWithError();
  constexpr double profilesTimeout = 30;  // s. The other members wait for this player, so he can't take longer
  RunLater(profilesTimeout, &TeamMatch::GiveUpWithError);
  RequestProfiles();
  if (!isFirstEntry) return;
  if (const auto* const ownMember = OwnMember(); ownMember && ownMember->stPlayingInfo)
    VUDEVIzorazo::TrackRoleUse(ownMember->stPlayingInfo->iPlayerID);  // for analytics
  TeamUp_Module::GetModule().OnBattleEntered();
}

// Enters the room again. The server may refuse this if the player has lost his place. In other stages, the connection
// is handled elsewhere: Connect() repeats its attempts, EnterBattle() looks for a loss at its end, and later the battle
// tells the player.
void TeamMatch::OnOffLine() {
  const bool isClosed = !GameUdpClient::Get();  // by the server, so no reply about the room will come
  if (isRoomPending && isClosed) return RunLater(retrySeconds, &TeamMatch::Connect);
  if (stage != Stage::RequestingProfiles) return;
  stage = Stage::Connecting;
  Connect();
}

// All devices compute the battle from these profiles. So it only begins with the profiles of all members, unless the
// server leaves out the same one again and again.
void TeamMatch::RequestProfiles() {
  if (stage != Stage::RequestingProfiles) return;
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  for (const auto& member : room->PVPRoomMemInfo) request->vecUinList.push_back(member->lMemGid);
  ProtoController::SendRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH, request, this, &TeamMatch::OnProfiles,
                               OnRefusal::CallbackHandlesError);
}

// True if a profile is missing that may still come. After three replies in a row without it, the member plays without
// his bag and his tasks: otherwise, nobody could play.
bool TeamMatch::IsIncomplete(const TMsgResGetMemberInfoBatch& reply) {
  constexpr int maxRepliesWithout = 3;
  bool isIncomplete = false;
  for (const auto& member : room->PVPRoomMemInfo) {
    const bool hasProfile =
        std::ranges::any_of(reply.vecMemberInfo, [&](const auto& profile) { return profile->uUin == member->lMemGid; });
    int& repliesWithout = repliesWithoutProfile[member->lMemGid];
    repliesWithout = hasProfile ? 0 : repliesWithout + 1;
    isIncomplete |= !hasProfile && repliesWithout < maxRepliesWithout;
  }
  return isIncomplete;
}

void TeamMatch::OnProfiles(const TMsgReqGetMemberInfoBatch&, const Ref<TMsgResGetMemberInfoBatch>& reply) {
  if (stage != Stage::RequestingProfiles) return;
  if (!reply || reply->iRet != E_SVR_RET_SUCCESS || IsIncomplete(*reply)) {
    if (reply) Diagnostic::Error("TeamMatch OnMembers {0}, {1} members", reply->iRet, reply->vecMemberInfo.size());
    CGameBoot::Instance()->Run(After(retrySeconds, [match = Weak(this)] {
      if (match) match->RequestProfiles();
    }));
    return;
  }
  profiles = reply;
  stage = Stage::LoadingScene;
  nextStep->Stop();
  nextStep = CGameBoot::Instance()->Run(EnterBattle());
}

void TeamMatch::GiveUpWithError() {
  FloatTipsManager::Show("连接战斗服务器异常");  // "can't reach the battle server"
  GiveUp();
}

// Loads the battle's scene. The town's cores end meanwhile, and the battle's cores start. This needs some care:
// - The network core ends, too. So the scene changes only after this core has sent the first report of the progress.
// - The town's world must not see a team's battle. So the stage changes only when that world has ended.
// - While there are no cores, a lost connection isn't reported. So this is checked at the end.
Routine TeamMatch::EnterBattle() {
  ReportProgress(Make<TMsgReqPopLoadingProgress>());  // 0 %
  co_await Until([] {
    const auto network = X2NBridge::Instance();
    return !network || !network->HasEvents();
  });
  CGameBoot::Instance()->EnterToBattle([match = Weak(this)] {
    if (!match) return;
    match->stage = Stage::WaitingForPlayers;
    const auto reportLoss = [] { X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Silent}); };
    if (GameUdpClient::IsLost()) CGameBoot::AddTaskInMainThread(reportLoss);
  });
}

// --- loading and ready

// The server starts the battle as soon as all devices have reported 100 %. Until then, this report is repeated.
void TeamMatch::ReportProgress(Ref<TMsgReqPopLoadingProgress> report) {
  constexpr int loaded = 100;        // %
  constexpr double repeatAfter = 2;  // s
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  if (report->Progress < loaded || stage != Stage::WaitingForPlayers) return;
  lastReport = report;
  RunLater(repeatAfter, &TeamMatch::ReportAgain);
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

// Forgets notifications that he is out. place: his cMemPos.
void TeamMatch::OnMemberBack(int place) {
  std::erase_if(queuedKickOffs, [=](const auto& notice) { return notice->MemPos == place; });
}

// A member is out of the battle. Some devices may have loaded the battle already, and others not yet. So the
// notification waits until the battle starts, and all devices apply it then.
void TeamMatch::OnKickOff(const Ref<TNotifyPVPKickOff>& notice) {
  if (!hasRequestedRoom) return;  // the notification belongs to an earlier match
  if (stage == Stage::Playing) {
    return X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, .tarsMsg = notice});
  }
  if (!IsOwnPlace(notice->MemPos)) return queuedKickOffs.push_back(notice);
  // This player is out. That counts like a lost connection:
  // - While the scene loads, only the connection is closed. EnterBattle() reports the loss at its end.
  // - Before that, the event leads to OnOffLine(), which enters the room again.
  // - Afterwards, the event opens a window that asks the player to leave.
  if (stage == Stage::LoadingScene) return GameUdpClient::RudpDestroy();
  X2MBridge::Post(NMEvent_UDPOffLine{});
}
