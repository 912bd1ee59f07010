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

static constexpr double patience = 3;  // s, with a server that may answer

void TeamMatch::OnCreated() {
  using Udp = RUdpTarsHandler;
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_ENTER_ROOM, this, &TeamMatch::OnRoom);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, this, &TeamMatch::OnLoadingProgress);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_READY, this, &TeamMatch::OnReady);
  Udp::addRecvCallback(E_MSG_UDP_ID_PVP_PUSH_START, this, &TeamMatch::OnStart);
  Udp::addRecvCallback(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, this, &TeamMatch::OnKickOff);
  App_Panel::Instance().TakeBackOfScene();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
}

void TeamMatch::Next(double seconds, void (TeamMatch::*step)()) {
  if (next) next->Stop();
  next = CGameBoot::Instance()->Run(After(seconds, [this, step] { (this->*step)(); }));
}

// Its server would go on talking to him, and its silence would be taken for the end of whatever he plays next.
void TeamMatch::Leave() {
  if (stage != Stage::Over) GameUdpClient::RudpDestroy();
  Finish();
}

void TeamMatch::Finish() {
  if (next) next->Stop();
  App_Panel::Instance().TakeBack(question);
  const bool isCovered = IsOnItsWay() && !CGameBoot::Instance()->IsSwitching();  // and not by the next scene
  stage = Stage::Over;
  if (isCovered) App_Panel::Instance().CloseLoading();
  End();
}

// The server tells whether his room still waits for him.
void TeamMatch::GiveUp() {
  X2NBridge::Send_MNEvent_DisConnect();
  SelkoVoiceSdk::LeaveChannelAll();
  Finish();
  TeamUp_Module::GetModule().SendQueryCurrentRoomReq();
}

const TOnePVPRoomMemInfo* TeamMatch::Own() const {
  if (!room) return nullptr;
  const auto& members = room->PVPRoomMemInfo;
  const auto own =
      std::ranges::find(members, int64_t(Login_Module::Uin), [](const auto& member) { return member->lMemGid; });
  return own == members.end() ? nullptr : own->Get();
}

// --- to the battle server

void TeamMatch::Connect() {
  const std::string address = start->sPvpUrl;
  const auto parts = Split(address, ':');
  const auto port = parts.size() < 2 ? std::nullopt : ParseInt(parts[1]);
  if (!port) {
    Diagnostic::Error("OnNotifyMatchStartRsp ip addr error:{0}", address);
    return GiveUp();
  }
  constexpr int most = 6;          // attempts, before he is asked
  constexpr double handshake = 2;  // s, at most
  knocked = false;
  X2NBridge::Send_MNEvent_StopUDP();
  X2NBridge::Send_MNEvent_StartUDPConnect(std::string(parts[0]), *port);
  if (++udpConnectTimes < most) return Next(handshake, &TeamMatch::CheckConnection);
  const auto retry = [match = Weak(this)] {
    if (!match) return;
    match->udpConnectTimes = 0;
    match->CheckConnection();
  };
  const auto giveUp = [match = Weak(this)] {
    if (match) match->GiveUp();
  };
  question = App_Panel::Instance().ShowCommonPopPanel("提示", "连接战斗服务器异常，是否重试?", retry, giveUp);
}

void TeamMatch::CheckConnection() {
  const auto client = GameUdpClient::Get();
  if (!client || !client->IsConnectToSvr) return Connect();
  EnterRoom();
}

// --- into the room

// A server that does not answer is tried again like one that cannot be reached.
void TeamMatch::EnterRoom() {
  const auto request = Make<TMsgReqPVPEnterRoom>();
  request->iCltVersion = 1;
  request->lRoomID = start->lRoomID;
  request->ConnectType = CS_CONNECT_TYPE_NEW;
  request->iFrameRate = 30;
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_PVP_ENTER_ROOM, request);
  asked = knocked = true;
  Next(patience, &TeamMatch::Connect);
}

// An answer before he has asked is that of an earlier match's server. One in the last moment of a scene comes too late:
// his link may end with it, and he knocks again from the next one.
void TeamMatch::OnRoom(const Ref<TMsgResPVPEnterRoom>& rsp) {
  if (CGameBoot::Instance()->IsSwitching() || !std::exchange(knocked, false)) return;
  if (rsp->iRet != E_SVR_RET_SUCCESS) {
    ProtoErrorTip::ShowTips(rsp->iRet);
    return GiveUp();
  }
  const bool isFirst = !room;
  room = rsp;
  stage = Stage::Gathers;
  udpConnectTimes = 0;
  if (room->PVPRoomMemInfo.empty()) return StopWaiting();
  constexpr double longest = 30;  // s, until all is known of its members
  Next(longest, &TeamMatch::StopWaiting);
  AskForMembers();
  if (!isFirst) return;
  if (const auto* const own = Own(); own && own->stPlayingInfo)
    VUDEVIzorazo::TrackRoleUse(own->stPlayingInfo->iPlayerID);
  TeamUp_Module::GetModule().OnBattleEntered();
}

// His place may be taken by now: the server tells when he knocks again.
void TeamMatch::OnOffLine() {
  if (stage != Stage::Gathers) return;
  stage = Stage::Connects;
  Connect();
}

// What the members bring along is part of the battle: it begins with all of it, or not at all.
void TeamMatch::AskForMembers() {
  if (stage != Stage::Gathers) return;
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  for (const auto& member : room->PVPRoomMemInfo) request->vecUinList.push_back(member->lMemGid);
  ProtoController::Ask(E_MSG_ID_GET_MEMBER_INFO_BATCH, request, this, &TeamMatch::OnMembers, OnRefusal::PassReply);
}

void TeamMatch::OnMembers(const TMsgReqGetMemberInfoBatch&, const Ref<TMsgResGetMemberInfoBatch>& answer) {
  if (stage != Stage::Gathers) return;
  const auto isKnown = [&](const auto& member) {
    return std::ranges::any_of(answer->vecMemberInfo, [&](const auto& one) { return one->uUin == member->lMemGid; });
  };
  if (!answer || answer->iRet != E_SVR_RET_SUCCESS || !std::ranges::all_of(room->PVPRoomMemInfo, isKnown)) {
    if (answer) Diagnostic::Error("TeamMatch OnMembers {0}, {1} members", answer->iRet, answer->vecMemberInfo.size());
    CGameBoot::Instance()->Run(After(patience, [match = Weak(this)] {
      if (match) match->AskForMembers();
    }));
    return;
  }
  profiles = answer;
  stage = Stage::Enters;
  next->Stop();
  next = CGameBoot::Instance()->Run(EnterBattle());
}

// The others wait for him.
void TeamMatch::StopWaiting() {
  FloatTipsManager::Show("连接战斗服务器异常");
  GiveUp();
}

// The lobby's world is still there while the scene loads, and must not take itself for a team's: the mode changes when
// it has gone. The network core goes with the lobby, too, and first sends what it was given. What it says last of the
// link is lost with the lobby, so the link itself tells whether there still is one.
Routine TeamMatch::EnterBattle() {
  ReportProgress(Make<TMsgReqPopLoadingProgress>());
  co_await Until([] {
    const auto network = X2NBridge::Instance();
    return !network || !network->HasEvents();
  });
  CGameBoot::Instance()->EnterToBattle([match = Weak(this)] {
    if (!match) return;
    match->stage = Stage::Loads;
    if (!GameUdpClient::IsLost()) return;
    CGameBoot::AddTaskInMainThread([] { X2MBridge::Post(NMEvent_UDPOffLine{.link = NMEvent_UDPOffLine::Silent}); });
  });
}

// --- loading and ready

// The server starts the battle when it has heard of everybody.
void TeamMatch::ReportProgress(Ref<TMsgReqPopLoadingProgress> report) {
  constexpr int loaded = 100;  // %
  constexpr double pause = 2;  // s
  X2NBridge::Send_NMEvent_SendData(E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
  if (report->Progress < loaded || stage != Stage::Loads) return;
  lastReport = report;
  Next(pause, &TeamMatch::ReportAgain);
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
  if (stage != Stage::Loads) return;
  stage = Stage::Plays;
  X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = E_MSG_UDP_ID_PVP_PUSH_START, .tarsMsg = rsp});
  for (const auto& notice : std::exchange(leaving, {})) OnKickOff(notice);
}

// Some devices have a battle before the start, and others have none yet: all hear of him with the start. Before he has
// asked for the room it is news of an earlier match.
void TeamMatch::OnKickOff(const Ref<TNotifyPVPKickOff>& notice) {
  if (!asked) return;
  if (stage == Stage::Plays) {
    return X2LBridge::Post(MLEvent_OnRecvUdpSyncData{.msg_id = E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, .tarsMsg = notice});
  }
  const auto* const own = Own();
  if (!own || own->cMemPos != notice->MemPos) return leaving.push_back(notice);
  if (stage == Stage::Enters) return GameUdpClient::RudpDestroy();  // he hears of it when his battle stands
  X2MBridge::Post(NMEvent_UDPOffLine{});                            // and may be let in again
}
