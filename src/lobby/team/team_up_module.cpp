#include "lobby/team/team_up_module.h"

#include "lobby/requests.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"

void TeamUp_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_PUSH_PVP_MATCH_START, this,
                                   &TeamUp_Module::ParserNotifyMatchStartRsp);
}

void TeamUp_Module::ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp) {
  Battle_Module::GetModule().StartMatch(rsp);
}

void TeamUp_Module::SendWeaponToBattle(const std::vector<Ref<TWeapon>>& weapons) {
  Requests::Make(Format("TeamUp_Module.SendWeaponToBattle {0}", weapons.size()));
}
