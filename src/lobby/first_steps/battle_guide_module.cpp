#include "lobby/first_steps/battle_guide_module.h"

#include <algorithm>

#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

void BattleGuide_Module::Forget() {
  Module::Forget();
  BattleGuideManager::Instance().Forget();
}

// A server that counts fewer steps wants no more than those.
std::optional<NewbieType> BattleGuide_Module::CheckToStartGuide() {
  const auto& steps = GetModuleData().finishSteps;
  if (steps.empty()) return NewbieType::Intro;
  for (std::size_t i = 0; i < std::min(steps.size(), std::size(GUIDE_STEPS)); ++i) {
    if (steps[i] < GUIDE_STEPS[i]) return NewbieType(i);
  }
  return std::nullopt;
}

bool BattleGuide_Module::IsDone(NewbieType type) {
  const auto& steps = GetModuleData().finishSteps;
  return std::size_t(type) < steps.size() && steps[std::size_t(type)] >= GUIDE_STEPS[int(type)];
}

// What the server has not heard because the connection was gone is told again, or he would be led a second time.
void BattleGuide_Module::OnEntered(const std::vector<int>& steps) {
  GetModuleData().finishSteps = steps;
  for (const auto& [type, step] : std::map(GetModuleData().untold)) SendSetNewBieStepReq(step, type);
}

void BattleGuide_Module::SendSetNewBieStepReq(int step, NewbieType type) {
  GetModuleData().untold[type] = step;
  const auto request = Make<TSetNewbieStepReq>();
  request->iStep = step;
  request->iNewBieType = int(type);
  ProtoController::AskOnce(E_MSG_ID_SET_NEWBIE_STEP, request, this, &BattleGuide_Module::SetNewBieStepRsp);
}
void BattleGuide_Module::SetNewBieStepRsp(const TSetNewbieStepReq& request, const Ref<TSetNewbieStepRsp>& rsp) {
  if (!rsp) return;
  GetModuleData().finishSteps = rsp->vCurrFinishedStep;
  GetModuleData().untold.erase(NewbieType(request.iNewBieType));
}

void BattleGuide_Module::SendQueryNewbieStepReq() {
  ProtoController::AskOnce(E_MSG_ID_QUERY_NEWBIE_STEP, Make<TQueryNewbieStepReq>(), this,
                           &BattleGuide_Module::QueryNewbieStepRsp);
}
void BattleGuide_Module::QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>&) {}

void BattleGuide_Module::SendModifyNickNameReq(const std::string& name) {
  const auto request = Make<TModifyNickReq>();
  request->sNewNick = name;
  ProtoController::AskOnce(E_MSG_ID_MODIFY_NICK, request, this, &BattleGuide_Module::ModifyNickNameRsp);
}
void BattleGuide_Module::ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& rsp) {
  if (!rsp) return;
  Login_Module::GetModule().SetPlayerName(request.sNewNick);
  CUIFrame::SendNotification(N::Mode_LoginGuide::NameIsVaild);
}

void BattleGuide_Module::SendGetRecommandNameReq() {
  ProtoController::AskOnce(E_MSG_ID_GET_RECOMMAND_NAME, Make<TMsgReqGetRecommandName>(), this,
                           &BattleGuide_Module::GetRecommandNameRsp);
}
void BattleGuide_Module::GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& rsp) {
  if (rsp) GetModuleData().recommandNames = rsp->vNameList;
}

void BattleGuide_Module::SendReportNewPlayerReq(NewPlayerReport report) {
  const auto request = Make<TMsgReqReportNewPlayer>();
  request->iID = int(report);
  ProtoController::Tell(E_MSG_ID_REPORT_NEW_PLAYER, request);
}
