/*
 * Keeps the player's museum in step with the server and lets the windows and the town show it.
 * Replies change ModuleData first; then CUIFrame tells the windows and Achi_Lobby_Controller the
 * town's objects, which read the data again. ModuleData is itself the museum on display. During a
 * visit that is the friend's, while the player's own waits in ownMuseum, so replies to the
 * player's claims and choices go to OwnMuseum(). Progress also feeds AchieveHint_Module, which
 * queues the hints and opens its panel for them.
 */
#include "lobby/achievement/achievement_module.h"

#include <algorithm>
#include <utility>

#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "lobby/bag/earnings.h"
#include "lobby/reward/common_reward_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

// --- an achievement

AchievementStruct::AchievementStruct(Ref<TAchiInfo> info)
    : mAchiId(info->iAchiID), mAchiInfo(std::move(info)), mAchiCfg(CDTMgr::Instance().DT_Museum.GetItemByID(mAchiId)) {
  // The achievement stays in the list without its row: UpdateCanGet() then keeps it from being
  // claimed, and GetShowable() leaves it out.
  if (!mAchiCfg) Diagnostic::Error("找不到id = {0}的成就配置", mAchiId);  // "no such achievement"
  UpdateCanGet();
}

void AchievementStruct::UpdateAchiInfo(Ref<TAchiInfo> info) {
  mAchiInfo = std::move(info);
  UpdateCanGet();
}

void AchievementStruct::UpdateProgress(int progress) {
  mAchiInfo->iProgress = progress;
  const bool couldGet = CanGet;
  UpdateCanGet();
  // Only the step from false to true gives a hint. With the condition ">= 10", progress from 8 to
  // 10 shows one, and from 10 to 12 none.
  if (CanGet && !couldGet) AchieveHint_Module::GetModule().ShowAchiHitTips(mAchiId);
}

// Compares the progress with the condition, as the cell sJudgment says. "=>" and ">=" mean the same; others: false.
static bool IsConditionMet(std::string_view judgment, int condition, int progress) {
  // For a condition of 480, a progress of 470 is enough and 481 is not.
  if (judgment == "<=") return progress <= condition;
  if (judgment == "=") return progress == condition;
  return (judgment == "=>" || judgment == ">=") && progress >= condition;
}

void AchievementStruct::UpdateCanGet() {
  // Reset first, so that each early return below leaves it false. The row must be tested before
  // its cells are read.
  CanGet = false;
  if (!mAchiCfg || IsActivated()) return;
  const int progress = mAchiInfo->iProgress;
  // "Win a run within 480 s": the progress is the time of a won run, or 0 if there is none.
  if (mAchiCfg->iType == EN_ACHI_TYPE_TIME_PASS && progress <= 0) return;
  CanGet = IsConditionMet(mAchiCfg->sJudgment, mAchiCfg->iConditionValue, progress);
}

// --- the museum's lists

// A museum has a player's achievements, his showcase, his honour and his trophies ("cups").

const AchievementStruct* Achievement_Module::ModuleData::Find(int achievement) const {
  // The pointer leads into totalAchiList, so it is good only until the list is sorted or refilled,
  // as several replies do. After a sort it may point to another achievement.
  const auto found = std::ranges::find(totalAchiList, achievement, &AchievementStruct::mAchiId);
  return found == totalAchiList.end() ? nullptr : &*found;
}

bool Achievement_Module::ModuleData::IsInShowcase(int achievement) const {
  return std::ranges::any_of(showList, [&](const auto& shown) { return shown.second == achievement; });
}

Row<TMuseum> Achievement_Module::ModuleData::GetFromShowcase(int place) const {
  // Null has two causes: nothing stands at this place, or the table has no row for what stands
  // there.
  const auto shown = showList.find(place);
  return shown == showList.end() ? nullptr : CDTMgr::Instance().DT_Museum.GetItemByID(shown->second);
}

std::vector<AchievementStruct> Achievement_Module::ModuleData::GetShowable() const {
  // Works on a copy, so the museum's own list keeps its order and its unclaimed entries.
  std::vector<AchievementStruct> showable = totalAchiList;
  std::erase_if(showable, [](const AchievementStruct& achievement) {
    return !achievement.IsActivated() || !achievement.mAchiCfg;
  });
  // Moves the achievements of the showcase to the front. The partition is stable, so both groups
  // keep the order of SortAchiList(), the latest claim first.
  std::stable_partition(showable.begin(), showable.end(),
                        [this](const AchievementStruct& achievement) { return IsInShowcase(achievement.mAchiId); });
  return showable;
}

bool Achievement_Module::Museum::IsClaimed(const THonorValue& award) const {
  return std::ranges::count(HonorGetIDList, award.iID) > 0;
}
bool Achievement_Module::ModuleData::IsReached(const THonorValue& award) const {
  return HonorValue >= award.iHonorValue;
}

Row<THonorValue> Achievement_Module::ModuleData::NextAward() const {
  // Takes the first unclaimed award in the order of the table, whether or not the honour is enough
  // for it. Null means that all are claimed.
  for (const THonorValue& award : CDTMgr::Instance().DT_HonorValue.GetAllItems()) {
    if (!IsClaimed(award)) return &award;
  }
  return nullptr;
}

std::vector<Row<THonorValue>> Achievement_Module::ModuleData::GetSortedAwards() const {
  std::vector<Row<THonorValue>> awards;
  for (const THonorValue& award : CDTMgr::Instance().DT_HonorValue.GetAllItems()) awards.push_back(&award);
  // The order of these names is the order of the list. If award 1 is claimed, 2 is reached and 3
  // is not, the result is 2, 3, 1. Awards of one group stay in the order of the table, as the sort
  // is stable.
  enum Order { claimable, notReached, claimed };
  std::ranges::stable_sort(awards, {}, [this](const Row<THonorValue>& award) {
    // Must come before IsReached(): the honour normally still covers a claimed award, which would
    // otherwise count as claimable again.
    if (IsClaimed(*award)) return claimed;
    return IsReached(*award) ? claimable : notReached;
  });
  return awards;
}

void Achievement_Module::SortAchiList(Museum& museum) {
  std::ranges::sort(museum.totalAchiList, {}, [](const AchievementStruct& achievement) {
    const int64_t claimTime = achievement.mAchiInfo->iGetTime;  // below 1: not claimed
    // Compared from left to right. The minus puts claimed ones first, the latest at the top; then
    // come those that can be claimed, as false sorts before true. Claim times 100 and 200, a
    // claimable one and an unfinished one end up as 200, 100, claimable, unfinished. The id
    // settles ties, since this sort isn't stable.
    return std::tuple(-claimTime, !achievement.CanGet, achievement.mAchiId);
  });
}

static int HighestCup(const Achievement_Module::Museum& museum) {
  // Stays 0 for a museum without trophies, which makes trophy 1 the next one in CanActivateCup().
  int highest = 0;
  for (const auto& cup : museum.CupInfoList) highest = std::max(highest, cup->iCupID);
  return highest;
}
// Despite its name, this returns a trophy and no achievement.
int Achievement_Module::GetMaxActivedAchiId() { return HighestCup(GetModuleData()); }

bool Achievement_Module::CanActivateCup(const TCup& cup) {
  // Trophies can't be skipped: after trophy 2 only 3 qualifies, even if the honour is enough for
  // 4.
  return cup.iID == GetMaxActivedAchiId() + 1 && GetModuleData().HonorValue >= cup.iHonorValue;
}

std::string Achievement_Module::StarTime(int64_t unixTime) {
  return TimeUtil::GetDataTimeByTimestamp(unixTime).ToString("yyyy.MM.dd");
}

void Achievement_Module::PublishTrophy() {
  // Taken from the player's own museum, so a friend's trophy doesn't get into the battle during a
  // visit. The lambda gets a copy of the number and doesn't touch ModuleData, whenever it runs.
  const int highestCup = HighestCup(GetModuleData().OwnMuseum());
  BattleContext::Publish([=](BattleContext& context) { context.maxCupID = int16_t(highestCup); });
}

void Achievement_Module::ClearData() {
  Module::ClearData();
  // Comes second, so that it reads the museum as the base class has left it.
  PublishTrophy();
}

// --- the museum as a whole

void Achievement_Module::SendQueryMuseumReq() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_MUSEUM, Make<TMsgReqQueryMuseum>(), this, &Achievement_Module::OnMuseum);
}

void Achievement_Module::OnMuseum(const TMsgReqQueryMuseum&, const Ref<TMsgRspQueryMuseum>& reply) {
  if (!reply || TownContext::Get().isVisitingFriend) return;  // after the visit, EndVisit() requests it again
  ShowMuseum(*reply);
  PublishTrophy();
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);  // perhaps the reply to a claim was lost
}

void Achievement_Module::SetMuseumData(const Ref<TMsgRspQueryMuseum>& museum) {
  if (museum && museum->iRet != 0) ProtoErrorTip::ShowTips(museum->iRet);
  ModuleData& data = GetModuleData();
  // Must happen before ShowMuseum() overwrites the lists. Only the Museum part is copied; the rest
  // of ModuleData isn't exchanged in a visit.
  if (!data.ownMuseum) data.ownMuseum = Museum(data);  // it is set already if he comes from another friend
  const bool hasMuseum = museum && museum->iRet == 0;
  // After an error, the town shows an empty museum rather than the previous one under the friend's
  // name.
  ShowMuseum(hasMuseum ? *museum : *Make<TMsgRspQueryMuseum>());  // the latter is an empty museum
}

void Achievement_Module::ShowMuseum(const TMsgRspQueryMuseum& museum) {
  ModuleData& data = GetModuleData();
  data.totalAchiList.clear();
  for (const auto& info : museum.vAchiInfoList) data.totalAchiList.emplace_back(info);
  data.HonorGetIDList = museum.vHonorGetList;
  data.HonorValue = museum.iCurrHonor;
  data.CupInfoList = museum.vCupList;
  // The loop only sets the places that the reply names, so without this, places of the previous
  // museum would remain.
  data.showList.clear();
  for (const auto& shown : museum.vShowAchiID) data.showList[shown->iPos] = shown->iAchiID;
  SortAchiList(data);
  // Comes last, because the handlers read the new data at once.
  UpdateTown();
}

void Achievement_Module::EndVisit() {
  ModuleData& data = GetModuleData();
  if (data.ownMuseum) static_cast<Museum&>(data) = *data.ownMuseum;
  data.ownMuseum.reset();
  UpdateTown();
  // The stored copy is shown right away but can be out of date, as OnProgress() drops what arrives
  // during a visit.
  SendQueryMuseumReq();
}

// The museum's objects in the town show this change.
static void NotifyTown(E_ACHI_LOBBY_MSG_ID change) { Achi_Lobby_Controller::recvSwitch[change](); }

void Achievement_Module::UpdateTown() {
  for (const auto& callHandlers : Achi_Lobby_Controller::recvSwitch) callHandlers();
}

// --- progress

void Achievement_Module::SendAchiValuereq(int type, int value) {
  const auto request = Make<TMsgReqReportAchi>();
  request->iAchiType = type;
  request->iFinishValue = value;
  // This method is static, hence GetModule() instead of a this pointer. OnProgress() looks at iRet
  // itself.
  ProtoController::SendRequest(E_MSG_ID_REPORT_ACHI, request, &GetModule(), &Achievement_Module::OnProgress,
                               OnRefusal::CallbackHandlesError);
}

void Achievement_Module::OnProgress(const TMsgReqReportAchi&, const Ref<TMsgRspReportAchi>& reply) {
  if (!reply || reply->iRet != 0) return;           // shows no error: the player hasn't pressed anything
  if (TownContext::Get().isVisitingFriend) return;  // the list is the friend's now
  auto& achievements = GetModuleData().totalAchiList;
  for (const auto& update : reply->vUpdateList) {
    const auto found = std::ranges::find(achievements, update->iAchiID, &AchievementStruct::mAchiId);
    if (found != achievements.end()) found->UpdateProgress(update->iProgress);
  }
  // New progress can change CanGet, which is part of the order.
  SortAchiList(GetModuleData());
  // Gives hints that were queued earlier another chance, even if this reply has completed nothing.
  AchieveHint_Module::GetModule().ShowQueued();
}

// --- claiming

void Achievement_Module::SendActivateAchiReq(int achievement) {
  const auto request = Make<TMsgReqActivateAchi>();
  request->iAchiID = achievement;
  ProtoController::SendUnlessPending(E_MSG_ID_ACTIVATE_ACHI, request, this, &Achievement_Module::OnActivated);
}

void Achievement_Module::GMSendActivateAchiReq(int achievement) {
  const auto request = Make<TMsgReqGMActivateAchi>();
  request->iAchiID = achievement;
  ProtoController::sendMsg(E_MSG_ID_GM_ACTIVATE_ACHI, request);
}

void Achievement_Module::OnActivated(const TMsgReqActivateAchi&, const Ref<TMsgRspActivateAchi>& reply) {
  if (!reply) return;
  if (!reply->stAchiInfo) return Diagnostic::Error("TBagSlot error! ParseActivateRsp");
  ModuleData& data = GetModuleData();
  data.activateAchiID = reply->stAchiInfo->iAchiID;
  // A reply without items must empty the list, or the items of the previous claim would remain in
  // it.
  data.activateAchiItemList = reply->stItemList ? reply->stItemList->vItemList : Records<TItemParam>();
  Museum& museum = data.OwnMuseum();  // the player may have begun a visit meanwhile
  museum.HonorValue = reply->iCurrHonor;
  const auto found = std::ranges::find(museum.totalAchiList, data.activateAchiID, &AchievementStruct::mAchiId);
  // The new record brings the claim's time and ends CanGet, so the list has to be sorted again
  // afterwards.
  if (found != museum.totalAchiList.end()) found->UpdateAchiInfo(reply->stAchiInfo);
  SortAchiList(museum);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_ActivateAchieve);
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ActivateAchie);
  // During a visit the stand still shows the friend's honour, because its handler reads the museum
  // on display.
  NotifyTown(E_MSG_ACHI_UPDATE_ACHI_HONOR);
}

bool Achievement_Module::IsBeingClaimed(int award) {
  TMsgReqGetHonorAward claim;
  claim.iID = award;
  return Earnings_Module::IsBeingClaimed(E_MSG_ID_GET_HONOR_AWARD, claim);
}

void Achievement_Module::SendGetHonorAwardReq(int award, bool hasWatchedAd) {
  // Stops a second press while the first claim is on its way.
  if (IsBeingClaimed(award)) return;
  const auto request = Make<TMsgReqGetHonorAward>();
  request->iID = award;
  request->bAdDouble = hasWatchedAd;
  const auto row = CDTMgr::Instance().DT_HonorValue.GetItemByID(award);
  // After an ad, Earnings_Module gets the doubled rewards together with the request. Without a row
  // there is nothing to double, so the plain request is sent. Both ways lead to OnAward().
  if (hasWatchedAd && row)
    Earnings_Module::RequestItems(TwiceAsMuch(RewardsOf(row->sReward)), E_MSG_ID_GET_HONOR_AWARD, request, this,
                                  &Achievement_Module::OnAward);
  else
    ProtoController::SendRequest(E_MSG_ID_GET_HONOR_AWARD, request, this, &Achievement_Module::OnAward);
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);  // the buttons turn grey
}

void Achievement_Module::OnAward(const TMsgReqGetHonorAward& request, const Ref<TMsgRspGetHonorAward>& reply) {
  if (!reply) return;
  // Added before the notification, so that windows asking IsClaimed() find the award in the list.
  GetModuleData().OwnMuseum().HonorGetIDList.push_back(reply->iID);  // an ad may have ended during a visit
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_GetHonorAward);
  Rewards rewards = reply->stItemList ? RewardsOf(reply->stItemList->vItemList) : Rewards();
  // The tickets are added after an ad even if the reply has no items.
  if (request.bAdDouble) rewards.push_back(adTickets);
  CommonReward_Module::ShowWindow(std::move(rewards));
}

// --- showcase and trophies

void Achievement_Module::SendChangeShowreq(int achievement, int place) {
  const auto request = Make<TMsgReqChangeShowAchi>();
  request->iAchiID = achievement;
  request->iPos = place;
  ProtoController::SendUnlessPending(E_MSG_ID_CHANGE_SHOW_ACHI, request, this, &Achievement_Module::OnShowcaseChanged);
}

void Achievement_Module::OnShowcaseChanged(const TMsgReqChangeShowAchi&, const Ref<TMsgRspChangeShowAchi>& reply) {
  if (!reply) return;
  auto& showcase = GetModuleData().OwnMuseum().showList;
  // Unlike in ShowMuseum(), the map isn't cleared: places that the reply doesn't name keep their
  // achievement.
  for (const auto& shown : reply->vShowAchiID) showcase[shown->iPos] = shown->iAchiID;
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ShowItem);
  NotifyTown(E_MSG_UPDATE_ACHI_SHOW);
}

void Achievement_Module::SendActivateCupReq(int cup) {
  const auto request = Make<TMsgReqActivateCup>();
  request->iCupID = cup;
  ProtoController::SendUnlessPending(E_MSG_ID_ACTIVATE_CUP, request, this, &Achievement_Module::OnCupActivated);
}

void Achievement_Module::OnCupActivated(const TMsgReqActivateCup&, const Ref<TMsgRspActivateCup>& reply) {
  if (!reply || !reply->stCupInfo) return;
  // Must come before PublishTrophy(), which looks for the highest trophy in this list.
  GetModuleData().OwnMuseum().CupInfoList.push_back(reply->stCupInfo);
  PublishTrophy();
  CUIFrame::SendNotification(N::Mode_Achievement::Achievement_ActivateCup);
  NotifyTown(E_MSG_ACHI_UPDATE_ACHI_CUP);
}

// --- hints

void AchieveHint_Module::ShowAchiHitTips(int achievement) {
  GetModuleData().needShowList.push_back(achievement);
  ShowQueued();
}

void AchieveHint_Module::ShowQueued() {
  ModuleData& data = GetModuleData();
  // While the panel is open, hints only collect in the queue. If one reply completes two
  // achievements, the first opens the panel and the second just waits in needShowList.
  if (data.needShowList.empty() || data.achiHitPanelIsOpen) return;
  // Set before the window opens, so that a call made meanwhile doesn't open it twice.
  data.achiHitPanelIsOpen = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_AchievementHint);
}
