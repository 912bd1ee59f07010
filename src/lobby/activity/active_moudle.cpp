#include "lobby/activity/active_moudle.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/constants.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/activity.h"
#include "shell/app/game_boot.h"

void Active_Moudle::SendReqActiveList() {
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_GET_ACTIVITY_LIST, Make<TMsgReqGetActivityList>(), this,
                               &Active_Moudle::OnList);
}

void Active_Moudle::OnList(const TMsgReqGetActivityList&, const Ref<TMsgResGetActivityList>& reply) {
  if (!reply) return;
  auto& activities = GetModuleData().activityInfos;
  activities.clear();
  for (const auto& info : reply->stActList) activities.push_back({info->iActID, Time::RealNow() + info->iResidueTime});
}

void Active_Moudle::RequestForRun() {
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_GET_ACTIVITY_LIST, Make<TMsgReqGetActivityList>(), this,
                               &Active_Moudle::OnListForRun, OnRefusal::CallbackHandlesError);
}

// If the server is slow, the run has begun already. Then its rewards can still become larger, but not smaller.
void Active_Moudle::OnListForRun(const TMsgReqGetActivityList& request, const Ref<TMsgResGetActivityList>& reply) {
  if (!reply || reply->iRet != 0) return;  // the player need not read an error: he knows nothing of this request
  OnList(request, reply);
  if (CGameBoot::IsBattleState()) RewardRadio = std::max(RewardRadio, CurrentRatio());
}

int Active_Moudle::CurrentRatio() {
  constexpr int rewardRatio = 3001;  // the row of the Global sheet with the factor for the rewards of a run
  const auto ratio = CDTMgr::Instance().DT_Global.Number(rewardRatio);
  return ratio && GetActiveResidueTime(int(ActiveType::BattleMultiReward)) > 0 ? *ratio : 1;
}

// Returns the seconds that are left. Below 0: the activity isn't running.
double Active_Moudle::GetActiveResidueTime(int activeType) {
  const auto& activities = GetModule().GetModuleData().activityInfos;
  const auto found = std::ranges::find(activities, activeType, &Activity::id);
  return found == activities.end() ? -1 : found->endTime - Time::RealNow();
}
