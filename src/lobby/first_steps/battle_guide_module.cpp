#include "lobby/first_steps/battle_guide_module.h"

#include <algorithm>

#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

void BattleGuide_Module::ClearData() {
  Module::ClearData();
  BattleGuideManager::Instance().Reset();
}

// A server may have fewer steps than the client: then the others don't matter. Its list is also empty if nothing is
// done.
bool BattleGuide_Module::IsUnfinished(NewbieType type) {
  const auto& steps = GetModuleData().finishSteps;
  const auto place = std::size_t(type);
  return steps.empty() || (place < steps.size() && steps[place] < GUIDE_STEPS[place]);
}

// The player starts after the last step that the server has noted: a report of an earlier one may have been refused.
std::optional<NewbieType> BattleGuide_Module::CheckToStartGuide() {
  const std::size_t counted = std::min(GetModuleData().finishSteps.size(), std::size(GUIDE_STEPS));
  if (counted == 0) return NewbieType::Intro;
  std::optional<NewbieType> first;
  for (std::size_t i = counted; i-- > 0 && IsUnfinished(NewbieType(i));) first = NewbieType(i);
  return first;
}

void BattleGuide_Module::OnGameEntered(const std::vector<int>& steps) {
  GetModuleData().finishSteps = steps;
  ReportMissingSteps();
}

// Without these reports, the player would have to do the steps again after his next login.
void BattleGuide_Module::ReportMissingSteps() {
  for (const NewbieType type : GetModuleData().reportedSteps) {
    if (IsUnfinished(type)) ReportStep(type, true);
  }
}

void BattleGuide_Module::SendSetNewBieStepReq(NewbieType type) {
  GetModuleData().reportedSteps.insert(type);
  ReportStep(type, false);
}
void BattleGuide_Module::ReportStep(NewbieType type, bool isAgain) {
  const auto request = Make<TSetNewbieStepReq>();
  request->iStep = GUIDE_STEPS[int(type)];
  request->iNewBieType = int(type);
  ProtoController::SendUnlessPending(E_MSG_ID_SET_NEWBIE_STEP, request, this, &BattleGuide_Module::SetNewBieStepRsp,
                                     isAgain, OnRefusal::PassReply);
}
void BattleGuide_Module::SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& rsp, bool isAgain) {
  if (rsp && rsp->iRet == 0) {
    GetModuleData().finishSteps = rsp->vCurrFinishedStep;
  } else if (!isAgain) {  // refused or lost: repeats it once now, and then in each scene
    if (rsp) ProtoErrorTip::ShowTips(rsp->iRet);
    ReportMissingSteps();
  }
}

void BattleGuide_Module::SendQueryNewbieStepReq() {
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_NEWBIE_STEP, Make<TQueryNewbieStepReq>(), this,
                                     &BattleGuide_Module::QueryNewbieStepRsp);
}
void BattleGuide_Module::QueryNewbieStepRsp(const TQueryNewbieStepReq&, const Ref<TQueryNewbieStepRsp>&) {}

void BattleGuide_Module::SendModifyNickNameReq(const std::string& name) {
  const auto request = Make<TModifyNickReq>();
  request->sNewNick = name;
  ProtoController::SendUnlessPending(E_MSG_ID_MODIFY_NICK, request, this, &BattleGuide_Module::ModifyNickNameRsp);
}
void BattleGuide_Module::ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& rsp) {
  if (!rsp) return;
  Login_Module::GetModule().SetPlayerName(request.sNewNick);
  CUIFrame::SendNotification(N::Mode_LoginGuide::NameIsVaild);
}

void BattleGuide_Module::SendGetRecommandNameReq() {
  ProtoController::SendUnlessPending(E_MSG_ID_GET_RECOMMAND_NAME, Make<TMsgReqGetRecommandName>(), this,
                                     &BattleGuide_Module::GetRecommandNameRsp);
}
void BattleGuide_Module::GetRecommandNameRsp(const TMsgReqGetRecommandName&, const Ref<TMsgRspGetRecommandName>& rsp) {
  if (rsp) GetModuleData().recommandNames = rsp->vNameList;
}

void BattleGuide_Module::SendReportNewPlayerReq(NewPlayerReport report) {
  const auto request = Make<TMsgReqReportNewPlayer>();
  request->iID = int(report);
  ProtoController::SendReport(E_MSG_ID_REPORT_NEW_PLAYER, request);
}
