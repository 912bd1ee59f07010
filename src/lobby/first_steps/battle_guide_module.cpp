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

bool BattleGuide_Module::IsUnfinished(NewbieType type) {
  const auto& steps = GetModuleData().finishSteps;
  if (steps.empty()) return true;  // so far, no step is done
  const auto index = std::size_t(type);
  const bool doesServerHaveIt = index < steps.size();  // a server may have fewer steps than the client
  return doesServerHaveIt && steps[index] < GUIDE_STEPS[index];
}

// The player starts after the last step that the server has noted. An earlier one may be missing in the list, since its
// report was refused.
std::optional<NewbieType> BattleGuide_Module::CheckToStartGuide() {
  const std::size_t stepCount = std::min(GetModuleData().finishSteps.size(), std::size(GUIDE_STEPS));
  if (stepCount == 0) return NewbieType::Intro;
  std::size_t start = stepCount;
  while (start > 0 && IsUnfinished(NewbieType(start - 1))) --start;
  const bool isLastStepDone = start == stepCount;
  return isLastStepDone ? std::nullopt : std::optional(NewbieType(start));
}

void BattleGuide_Module::OnGameEntered(const std::vector<int>& finishSteps) {
  GetModuleData().finishSteps = finishSteps;
  ReportMissingSteps();
}

// Without these reports, the player would have to do the steps again after his next login.
void BattleGuide_Module::ReportMissingSteps() {
  constexpr bool isRepeated = true;
  for (const NewbieType type : GetModuleData().reportedSteps) {
    if (IsUnfinished(type)) ReportStep(type, isRepeated);
  }
}

void BattleGuide_Module::SendSetNewBieStepReq(NewbieType type) {
  GetModuleData().reportedSteps.insert(type);
  constexpr bool isRepeated = false;
  ReportStep(type, isRepeated);
}

void BattleGuide_Module::ReportStep(NewbieType type, bool isRepeated) {
  const auto request = Make<TSetNewbieStepReq>();
  request->iStep = GUIDE_STEPS[int(type)];
  request->iNewBieType = int(type);
  ProtoController::SendUnlessPending(E_MSG_ID_SET_NEWBIE_STEP, request, this, &BattleGuide_Module::SetNewBieStepRsp,
                                     isRepeated, OnRefusal::CallbackHandlesError);
}

void BattleGuide_Module::SetNewBieStepRsp(const TSetNewbieStepReq&, const Ref<TSetNewbieStepRsp>& reply,
                                          bool isRepeated) {
  if (reply && reply->iRet == 0) {
    GetModuleData().finishSteps = reply->vCurrFinishedStep;
    return;
  }
  if (isRepeated) return;  // the next scene repeats the report once more
  if (reply) ProtoErrorTip::ShowTips(reply->iRet);
  ReportMissingSteps();
}

// Nothing here calls this. The reply to the entry into the game has the same list.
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
void BattleGuide_Module::ModifyNickNameRsp(const TModifyNickReq& request, const Ref<TModifyNickRsp>& reply) {
  if (!reply) return;
  Login_Module::GetModule().SetPlayerName(request.sNewNick);
  CUIFrame::SendNotification(N::Mode_LoginGuide::NameIsVaild);
}

void BattleGuide_Module::SendGetRecommandNameReq() {
  ProtoController::SendUnlessPending(E_MSG_ID_GET_RECOMMAND_NAME, Make<TMsgReqGetRecommandName>(), this,
                                     &BattleGuide_Module::GetRecommandNameRsp);
}
void BattleGuide_Module::GetRecommandNameRsp(const TMsgReqGetRecommandName&,
                                             const Ref<TMsgRspGetRecommandName>& reply) {
  if (reply) GetModuleData().recommandNames = reply->vNameList;
}

void BattleGuide_Module::SendReportNewPlayerReq(NewPlayerReport report) {
  const auto request = Make<TMsgReqReportNewPlayer>();
  request->iID = int(report);
  ProtoController::SendReport(E_MSG_ID_REPORT_NEW_PLAYER, request);
}
