// Counts the ads that an account has watched today, for each kind of offer.
#include "app/lobby/lobby_server.h"
#include "proto/counts.h"

using enum E_MSG_ID;

namespace {

struct Ads {                // of one account
  int64_t day = 0;          // of these counts
  std::vector<int> counts;  // by ShowTypeEnum, the kind of offer
};

std::vector<int>& AdsWatchedToday(LobbyClient& client) {
  constexpr std::size_t kindCount = 7;  // the kinds of ShowTypeEnum
  Ads& ads = client.Account().GetData<Ads>();
  const int64_t today = LobbyServer::Today();
  if (ads.counts.empty() || ads.day != today) ads = {.day = today, .counts = std::vector<int>(kindCount)};
  return ads.counts;
}

template <class Reply>
void ReplyWithCounts(LobbyClient& client, E_MSG_ID id) {
  const auto reply = Make<Reply>();
  reply->vecCnt = AdsWatchedToday(client);
  client.SendReply(id, reply);
}

void OnQuery(LobbyClient& client, const TMsgReqQueryCnt&) {
  ReplyWithCounts<TMsgResQueryCnt>(client, E_MSG_ID_QUERY_CNT);
}

void OnWatched(LobbyClient& client, const TMsgReqCostCnt& request) {
  auto& counts = AdsWatchedToday(client);
  if (request.iType < 0 || std::size_t(request.iType) >= counts.size())
    return client.Refuse(E_MSG_ID_CNT_COST, E_SVR_RET_ERR_INVALIDPARAM);
  ++counts[std::size_t(request.iType)];
  ReplyWithCounts<TMsgResCostCnt>(client, E_MSG_ID_CNT_COST);
}

}  // namespace

void RegisterAdOffers(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_CNT, OnQuery);
  server.On(E_MSG_ID_CNT_COST, OnWatched);
}
