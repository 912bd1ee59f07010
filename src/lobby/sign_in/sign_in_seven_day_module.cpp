/*
 * Keeps the player's progress through the seven days as the server reports it. The replies to a
 * state request and to a claim both bring the number of claimed days and whether today's reward is
 * taken. From these two values the list of days is rebuilt, and only then are the windows
 * notified, so they read a finished list. The zero-time message requests the state again.
 */
#include "lobby/sign_in/sign_in_seven_day_module.h"

#include "config/tables/activities.h"
#include "lobby/heroes/role_editing_module.h"
#include "net/proto_controller.h"
#include "proto/activity.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

// The pointer leads into TaskInfos, so it is valid only until RefreshAllTasks() clears that list.
const SignIn_SevenDayModule::TaskInfo* SignIn_SevenDayModule::GetTaskInfoByDay(int day) {
  const auto& days = GetModuleData().TaskInfos;
  const auto found = std::ranges::find(days, day, &TaskInfo::Slot);
  return found == days.end() ? nullptr : &*found;
}

// AllCanGetRewardHasGet is true when the player has claimed today's reward.
bool SignIn_SevenDayModule::CheckRedNode() { return CheckOpen() && !GetModuleData().AllCanGetRewardHasGet; }

void SignIn_SevenDayModule::LoginAutoPop() {
  if (CheckRedNode()) App_Panel::Instance().ShowWindow(PanelType::WindowID_SignIn_SevenDay);
}

// --- the days

static Rewards RewardsOfDay(int day) {
  const auto row = CDT_Activity_SignSevenDay::Instance().GetSignDataByDay(day);
  // A day without a table row gets an empty list, and the window hides such a day.
  return row ? RewardsOf(row->sAward) : Rewards();
}

void SignIn_SevenDayModule::RefreshAllTasks() {
  using enum SignInStateType;
  ModuleData& data = GetModuleData();
  data.TaskInfos.clear();
  for (int day = 1; day <= SignIn_MaxDayNum; ++day) {
    // With 2 rewards claimed and today's still open, days 1 and 2 are claimed, day 3 can be
    // claimed and days 4 to 7 must wait. After the claim the count is 3, and day 4 waits until the
    // server reports a new day.
    const bool canClaim = !data.AllCanGetRewardHasGet && day == data.HasSignInDay + 1;
    const bool isClaimed = day <= data.HasSignInDay;
    SignInStateType state = UnmetPremiseCondition;
    if (isClaimed) state = AlreadyGetReward;
    if (canClaim) state = NoGetSignInReward;
    data.TaskInfos.push_back({day, state, RewardsOfDay(day)});
  }
}

void SignIn_SevenDayModule::NotifyWindows() {
  CUIFrame::SendNotification(N::Mode_SignIn::SevenDay_RefreshPanel);
  // Carries false once the seventh reward is claimed, as 7 < 7 fails.
  CUIFrame::SendNotification(N::Mode_SignIn::SevenDay_RefreshLobbyPanel, CheckOpen());
}

// --- the server

void SignIn_SevenDayModule::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &SignIn_SevenDayModule::ParseMsgChangeNotify);
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &SignIn_SevenDayModule::OnZeroTime);
}

void SignIn_SevenDayModule::ReqGetSevenDaySignInInfo() {
  ProtoController::SendRequest(E_MSG_ID_SIGN_PANEL, Make<TMsgReqSignPanel>(), this, &SignIn_SevenDayModule::OnState);
}

void SignIn_SevenDayModule::ReqSevenDaySignTaskAward(int day) {
  const ModuleData& data = GetModuleData();
  // The same condition as canClaim in RefreshAllTasks(). The request names no day, so this check
  // is what ties it to the day that was clicked.
  if (data.AllCanGetRewardHasGet || day != data.HasSignInDay + 1) return;
  ProtoController::SendUnlessPending(E_MSG_ID_GET_SIGN_AWARD, Make<TMsgReqGetSignAward>(), this,
                                     &SignIn_SevenDayModule::OnAward);
}

void SignIn_SevenDayModule::ChangeServTime(const std::string& sTime) {
  const auto request = Make<TMsgReqChangeTime>();
  request->sTime = sTime;
  ProtoController::SendRequest(E_MSG_ID_GM_CHANGE_SVR_TM, request, this, &SignIn_SevenDayModule::OnTime);
}

void SignIn_SevenDayModule::OnState(const TMsgReqSignPanel&, const Ref<TMsgResSignPanel>& reply) {
  // Without a reply the last known state stays, and no window is notified.
  if (!reply) return;
  GetModuleData().HasSignInDay = reply->shSignDay;
  GetModuleData().AllCanGetRewardHasGet = reply->bTodayGet;
  RefreshAllTasks();
  NotifyWindows();
}

void SignIn_SevenDayModule::OnAward(const TMsgReqGetSignAward&, const Ref<TMsgResGetSignAward>& reply) {
  if (!reply) return;
  GetModuleData().HasSignInDay = reply->shSignDay;
  GetModuleData().AllCanGetRewardHasGet = reply->bTodayGet;
  // The new count is also the number of the day just claimed. The reward must be shown before
  // RefreshAllTasks(), which clears the list that this pointer leads into.
  const TaskInfo* const claimedDay = GetTaskInfoByDay(reply->shSignDay);
  if (claimedDay) CommonReward_Module::ShowWindow(claimedDay->Rewards);
  RefreshAllTasks();
  NotifyWindows();
}

// The server has changed what the player owns. This module only cares about new heroes, which may be a reward.
void SignIn_SevenDayModule::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  for (const auto& type : notification->astChangeTypeList) {
    if (type->usType != NotifyType_Role) continue;
    for (const auto& hero : type->astChangeItemlist) RoleEditing_Module::GetModule().AddRoleInfo(hero->iID);
  }
}
