#include "lobby/team/team_up_module.h"

#include "core/log/diagnostic.h"
#include "lobby/team/battle_module.h"
#include "net/game_udp_client.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

void TeamUp_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_PUSH_PVP_MATCH_START, this,
                                   &TeamUp_Module::ParserNotifyMatchStartRsp);
}

void TeamUp_Module::Forget() {
  pvpMatchStart = nullptr;
  myRoomInfo = nullptr;
  udpConnectTimes = 0;
}

// Each match has a server of its own. Whatever is still under way for an earlier one would only disturb.
void TeamUp_Module::ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp) {
  pvpMatchStart = rsp;
  if (nextCheck) nextCheck->Stop();
  App_Panel::Instance().TakeBack(question);
  udpConnectTimes = 0;
  OnNotifyMatchStartRsp();
}

void TeamUp_Module::OnNotifyMatchStartRsp() {
  const std::string address = pvpMatchStart->sPvpUrl;
  const auto parts = Split(address, ':');
  const auto port = parts.size() < 2 ? std::nullopt : ParseInt(parts[1]);
  if (!port) return Diagnostic::Error("OnNotifyMatchStartRsp ip addr error:{0}", address);
  X2NBridge::Send_MNEvent_StopUDP();
  X2NBridge::Send_MNEvent_StartUDPConnect(std::string(parts[0]), *port);
  if (++udpConnectTimes < 6) {
    nextCheck = CGameBoot::Instance()->Run(After(2, [this] { CheckConnection(); }));
    return;
  }
  question = App_Panel::Instance().ShowCommonPopPanel("提示", "连接战斗服务器异常，是否重试?", [this] {
    udpConnectTimes = 0;
    CheckConnection();
  });
}

void TeamUp_Module::CheckConnection() {
  const auto client = GameUdpClient::Get();
  if (!client || !client->IsConnectToSvr) return OnNotifyMatchStartRsp();
  Battle_Module::GetModule().SendRUdpEnterRoomReq();
  udpConnectTimes = 0;
}
