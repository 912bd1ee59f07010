// The activities of the lobby server: events for all players, each for a limited time.
#include "app/lobby/activities.h"

#include "platform/date_time.h"
#include "proto/activity.h"

using enum E_MSG_ID;

// Keeps one end time per activity in a record that the whole server shares: BeginActivity writes
// it, and OnList turns it into the seconds that remain.
static int64_t Now() { return DateTime::UtcNow().ticks / DateTime::ticksPerSecond; }

void BeginActivity(LobbyServer& server, int id, int seconds) {
  // Beginning a running activity again replaces its end, so the time counts from now.
  server.GetData<Activities>().ends[id] = Now() + seconds;
}

static void OnList(LobbyClient& client, const TMsgReqGetActivityList&) {
  const auto reply = Make<TMsgResGetActivityList>();
  for (const auto& [id, end] : client.server.GetData<Activities>().ends) {
    // Ended activities stay in the map and are just left out here.
    if (end <= Now()) continue;
    const auto activity = Make<TActivityInfo>();
    activity->iActID = id;
    activity->iResidueTime = int(end - Now());
    reply->stActList.push_back(activity);
  }
  client.SendReply(E_MSG_ID_GET_ACTIVITY_LIST, reply);
}

void RegisterActivities(LobbyServer& server) { server.On(E_MSG_ID_GET_ACTIVITY_LIST, OnList); }
