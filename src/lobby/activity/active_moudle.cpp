#include "lobby/activity/active_moudle.h"

#include <algorithm>

#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/activity.h"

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

// Returns the seconds that are left. Below 0: the activity isn't running.
double Active_Moudle::GetActiveResidueTime(int activeType) {
  const auto& activities = GetModule().GetModuleData().activityInfos;
  const auto found = std::ranges::find(activities, activeType, &Activity::id);
  return found == activities.end() ? -1 : found->endTime - Time::RealNow();
}
