#include "lobby/team/team_up_module.h"

#include "battle/world/battle_run.h"
#include "lobby/login/login_module.h"
#include "lobby/requests.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/texts/float_tips.h"

void TeamUp_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_PUSH_PVP_MATCH_START, this,
                                   &TeamUp_Module::ParserNotifyMatchStartRsp);
}

void TeamUp_Module::ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp) {
  Battle_Module::GetModule().StartMatch(rsp);
}

void TeamUp_Module::SendWeaponToBattle() {
  if (IsInTeam()) return Requests::Make(Format("TeamUp_Module.SendWeaponToBattle {0}", weapons ? weapons->size() : 0));
  BattleRun::Publish([this](BattleRun& run) { run.weapons = weapons; });
}

void TeamUp_Module::SendPvpMatchStartReq() {
  const auto request = Make<TMsgReqPvpMatchStart>();
  request->lGID = Login_Module::Uin;
  ProtoController::sendMsg(E_MSG_ID::E_MSG_ID_PVP_MATCH_START, request);
}

void TeamUp_Module::StartAlone() {
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");
  SendWeaponToBattle();
  CGameBoot::Instance()->EnterToBattle();
}
