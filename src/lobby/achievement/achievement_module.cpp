#include "lobby/achievement/achievement_module.h"

#include <algorithm>
#include <utility>

#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "lobby/reward/common_reward_module.h"
#include "net/proto_controller.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;
using M = Achievement_Module;

// --- an achievement

AchievementStruct::AchievementStruct(Ref<TAchiInfo> info)
    : mAchiId(info->iAchiID), mAchiInfo(std::move(info)), mAchiCfg(CDTMgr::Instance().DT_Museum.GetItemByID(mAchiId)) {
  if (!mAchiCfg) Diagnostic::Error("找不到id = {0}的成就配置", mAchiId);
  UpdateCanGet();
}

void AchievementStruct::UpdateAchiInfo(Ref<TAchiInfo> info) {
  mAchiInfo = std::move(info);
  UpdateCanGet();
}

void AchievementStruct::UpdateProgress(int progress) {
  mAchiInfo->iProgress = progress;
  const bool before = CanGet;
  UpdateCanGet();
  if (CanGet && !before) AchieveHint_Module::GetModule().ShowAchiHitTips(mAchiId);
}

// Compares as the cell sJudgment says; "=>" and ">=" mean the same.
static bool SymbolTurn(std::string_view judgment, int condition, int progress) {
  if (judgment == "<=") return progress <= condition;
  if (judgment == "=") return progress == condition;
  return (judgment == "=>" || judgment == ">=") && progress >= condition;
}

// An achievement such as "finish a run in 480 s" starts at 0 s, so it needs some progress, too.
void AchievementStruct::UpdateCanGet() {
  constexpr int needsProgress = 1;  // EN_ACHI_TYPE_TIME_PASS
  const int progress = mAchiInfo->iProgress;
  CanGet = mAchiCfg && !IsActivated() && SymbolTurn(mAchiCfg->sJudgment, mAchiCfg->iConditionValue, progress) &&
           (mAchiCfg->iType != needsProgress || progress > 0);
}

// --- the museum's lists

const AchievementStruct* M::ModuleData::Find(int achievement) const {
  const auto found = std::ranges::find(totalAchiList, achievement, &AchievementStruct::mAchiId);
  return found == totalAchiList.end() ? nullptr : &*found;
}

bool M::ModuleData::IsInShowcase(int achievement) const {
  return std::ranges::any_of(showList, [&](const auto& shown) { return shown.second == achievement; });
}

std::vector<AchievementStruct> M::ModuleData::GetShowable() const {
  std::vector<AchievementStruct> showable = totalAchiList;
  std::erase_if(showable, [](const AchievementStruct& one) { return !one.IsActivated() || !one.mAchiCfg; });
  std::stable_partition(showable.begin(), showable.end(),
                        [this](const AchievementStruct& one) { return IsInShowcase(one.mAchiId); });
  return showable;
}

bool M::Museum::IsClaimed(const THonorValue& award) const { return std::ranges::count(HonorGetIDList, award.iID) > 0; }
bool M::ModuleData::IsReached(const THonorValue& award) const { return HonorValue >= award.iHonorValue; }

Row<THonorValue> M::ModuleData::NextAward() const {
  for (const THonorValue& award : CDTMgr::Instance().DT_HonorValue.GetAllItems()) {
    if (!IsClaimed(award)) return &award;
  }
  return nullptr;
}

std::vector<Row<THonorValue>> M::ModuleData::GetSortedAwards() const {
  std::vector<Row<THonorValue>> awards;
  for (const THonorValue& award : CDTMgr::Instance().DT_HonorValue.GetAllItems()) awards.push_back(&award);
  std::ranges::stable_sort(awards, {}, [this](const auto& one) {
    return IsClaimed(*one) ? 2 : IsReached(*one) ? 0 : 1;
  });
  return awards;
}

void M::SortAchiList(Museum& museum) {
  std::ranges::sort(museum.totalAchiList, {}, [](const AchievementStruct& one) {
    return std::tuple(-int64_t(one.mAchiInfo->iGetTime), !one.CanGet, one.mAchiId);
  });
}

static int HighestCup(const M::Museum& museum) {
  int highest = 0;
  for (const auto& cup : museum.CupInfoList) highest = std::max(highest, cup->iCupID);
  return highest;
}
int M::GetMaxActivedAchiId() { return HighestCup(GetModuleData()); }

bool M::CanActivateCup(const TCup& cup) {
  return cup.iID == GetMaxActivedAchiId() + 1 && GetModuleData().HonorValue >= cup.iHonorValue;
}

std::string M::StarTime(int64_t unixTime) { return TimeUtil::GetDataTimeByTimestamp(unixTime).ToString("yyyy.MM.dd"); }

void M::PublishTrophy() {
  BattleContext::Publish(
      [cup = HighestCup(GetModuleData().OwnMuseum())](BattleContext& run) { run.maxCupID = int16_t(cup); });
}

void M::ClearData() {
  Module::ClearData();
  PublishTrophy();
}

// --- the museum as a whole

void M::SendQueryMuseumReq() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_MUSEUM, Make<TMsgReqQueryMuseum>(), this, &M::OnMuseum);
}

void M::OnMuseum(const TMsgReqQueryMuseum&, const Ref<TMsgRspQueryMuseum>& answer) {
  if (!answer || TownContext::Get().isVisitingFriend) return;  // after the visit, EndVisit() requests it again
  Apply(*answer);
  PublishTrophy();
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);  // perhaps the reply to a claim was lost
}

void M::SetMuseumData(const Ref<TMsgRspQueryMuseum>& museum) {
  if (museum && museum->iRet != 0) ProtoErrorTip::ShowTips(museum->iRet);
  if (auto& data = GetModuleData(); !data.own) data.own = Museum(data);
  Apply(museum && museum->iRet == 0 ? *museum : *Make<TMsgRspQueryMuseum>());  // else: an empty museum
}

void M::Apply(const TMsgRspQueryMuseum& museum) {
  ModuleData& data = GetModuleData();
  data.totalAchiList.clear();
  for (const auto& info : museum.vAchiInfoList) {
    if (info) data.totalAchiList.emplace_back(info);
  }
  data.HonorGetIDList = museum.vHonorGetList;
  data.HonorValue = museum.iCurrHonor;
  data.CupInfoList = museum.vCupList;
  std::erase(data.CupInfoList, nullptr);
  data.showList.clear();
  for (const auto& shown : museum.vShowAchiID) {
    if (shown) data.showList[shown->iPos] = shown->iAchiID;
  }
  SortAchiList(data);
  UpdateTown();
}

void M::EndVisit() {
  ModuleData& data = GetModuleData();
  if (data.own) static_cast<Museum&>(data) = *data.own;
  data.own.reset();
  UpdateTown();
  SendQueryMuseumReq();
}

void M::UpdateTown() {
  for (const auto& tell : Achi_Lobby_Controller::recvSwitch) tell();
}

// --- progress

void M::SendAchiValuereq(int type, int value) {
  const auto request = Make<TMsgReqReportAchi>();
  request->iAchiType = type;
  request->iFinishValue = value;
  ProtoController::SendRequest(E_MSG_ID_REPORT_ACHI, request, &GetModule(), &M::OnProgress);
}

void M::OnProgress(const TMsgReqReportAchi&, const Ref<TMsgRspReportAchi>& answer) {
  if (!answer || TownContext::Get().isVisitingFriend) return;  // the list is the friend's now
  for (const auto& update : answer->vUpdateList) {
    auto& all = GetModuleData().totalAchiList;
    const auto found = update ? std::ranges::find(all, update->iAchiID, &AchievementStruct::mAchiId) : all.end();
    if (found != all.end()) found->UpdateProgress(update->iProgress);
  }
  SortAchiList(GetModuleData());
  AchieveHint_Module::GetModule().ShowQueued();
}

// --- claiming

void M::SendActivateAchiReq(int achievement) {
  const auto request = Make<TMsgReqActivateAchi>();
  request->iAchiID = achievement;
  ProtoController::SendUnlessPending(E_MSG_ID_ACTIVATE_ACHI, request, this, &M::OnActivated);
}

void M::GMSendActivateAchiReq(int achievement) {
  const auto request = Make<TMsgReqGMActivateAchi>();
  request->iAchiID = achievement;
  ProtoController::sendMsg(E_MSG_ID_GM_ACTIVATE_ACHI, request);
}

void M::OnActivated(const TMsgReqActivateAchi&, const Ref<TMsgRspActivateAchi>& answer) {
  if (!answer) return;
  if (!answer->stAchiInfo) return Diagnostic::Error("TBagSlot error! ParseActivateRsp");
  ModuleData& data = GetModuleData();
  data.activateAchiID = answer->stAchiInfo->iAchiID;
  data.activateAchiItemList = answer->stItemList ? answer->stItemList->vItemList : Records<TItemParam>();
  Museum& own = data.OwnMuseum();  // the player may have begun a visit meanwhile
  own.HonorValue = answer->iCurrHonor;
  const auto found = std::ranges::find(own.totalAchiList, data.activateAchiID, &AchievementStruct::mAchiId);
  if (found != own.totalAchiList.end()) found->UpdateAchiInfo(answer->stAchiInfo);
  SortAchiList(own);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_ActivateAchieve);
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ActivateAchie);
  Achi_Lobby_Controller::recvSwitch[E_MSG_ACHI_UPDATE_ACHI_HONOR]();
}

bool M::IsBeingClaimed(int award) {
  TMsgReqGetHonorAward claim;
  claim.iID = award;
  return ProtoController::IsPending(E_MSG_ID_GET_HONOR_AWARD, claim, &TMsgReqGetHonorAward::bAdDouble);
}

void M::SendGetHonorAwardReq(int award, bool doubled) {
  if (IsBeingClaimed(award)) return;
  const auto request = Make<TMsgReqGetHonorAward>();
  request->iID = award;
  request->bAdDouble = doubled;
  ProtoController::SendRequest(E_MSG_ID_GET_HONOR_AWARD, request, this, &M::OnAward);
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);
}

void M::OnAward(const TMsgReqGetHonorAward& request, const Ref<TMsgRspGetHonorAward>& answer) {
  if (!answer) return;
  ModuleData& data = GetModuleData();
  data.OwnMuseum().HonorGetIDList.push_back(answer->iID);  // an ad may have ended during a visit
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);
  Rewards rewards = answer->stItemList ? RewardsOf(answer->stItemList->vItemList) : Rewards();
  if (request.bAdDouble) rewards.push_back(adTickets);
  CommonReward_Module::ShowWindow(std::move(rewards));
}

// --- showcase and trophies

void M::SendChangeShowreq(int achievement, int place) {
  const auto request = Make<TMsgReqChangeShowAchi>();
  request->iAchiID = achievement;
  request->iPos = place;
  ProtoController::SendUnlessPending(E_MSG_ID_CHANGE_SHOW_ACHI, request, this, &M::OnShowcaseChanged);
}

void M::OnShowcaseChanged(const TMsgReqChangeShowAchi&, const Ref<TMsgRspChangeShowAchi>& answer) {
  if (!answer) return;
  for (const auto& shown : answer->vShowAchiID) {
    if (shown) GetModuleData().OwnMuseum().showList[shown->iPos] = shown->iAchiID;
  }
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ShowItem);
  Achi_Lobby_Controller::recvSwitch[E_MSG_UPDATE_ACHI_SHOW]();
}

void M::SendActivateCupReq(int cup) {
  const auto request = Make<TMsgReqActivateCup>();
  request->iCupID = cup;
  ProtoController::SendUnlessPending(E_MSG_ID_ACTIVATE_CUP, request, this, &M::OnCupActivated);
}

void M::OnCupActivated(const TMsgReqActivateCup&, const Ref<TMsgRspActivateCup>& answer) {
  if (!answer || !answer->stCupInfo) return;
  GetModuleData().OwnMuseum().CupInfoList.push_back(answer->stCupInfo);
  PublishTrophy();
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ActivateCup);
  Achi_Lobby_Controller::recvSwitch[E_MSG_ACHI_UPDATE_ACHI_CUP]();
}

// --- hints

void AchieveHint_Module::ShowAchiHitTips(int achievement) {
  GetModuleData().needShowList.push_back(achievement);
  ShowQueued();
}

void AchieveHint_Module::ShowQueued() {
  ModuleData& data = GetModuleData();
  if (data.needShowList.empty() || std::exchange(data.achiHitPanelIsOpen, true)) return;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_AchievementHint);
}
