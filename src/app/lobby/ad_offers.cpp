// Counts the ads that an account has watched today, for each kind of offer.
#include "app/lobby/lobby_server.h"
#include "proto/counts.h"

using enum E_MSG_ID;

namespace {

struct Ads {
  int64_t day = 0;
  std::vector<int> watched;  // by the kind of offer
};

std::vector<int>& WatchedAds(LobbyClient& client) {
  Ads& ads = client.Account().GetData<Ads>();
  constexpr std::size_t kinds = 7;  // of offers
  const int64_t today = LobbyServer::Today();
  if (ads.watched.empty() || ads.day != today) ads = {today, std::vector<int>(kinds)};
  return ads.watched;
}

template <class Reply>
void ReplyWithCounts(LobbyClient& client, E_MSG_ID id) {
  const auto reply = Make<Reply>();
  reply->vecCnt = WatchedAds(client);
  client.SendReply(id, reply);
}

void OnQuery(LobbyClient& client, const TMsgReqQueryCnt&) {
  ReplyWithCounts<TMsgResQueryCnt>(client, E_MSG_ID_QUERY_CNT);
}

void OnWatched(LobbyClient& client, const TMsgReqCostCnt& request) {
  auto& watched = WatchedAds(client);
  if (request.iType < 0 || std::size_t(request.iType) >= watched.size())
    return client.Refuse(E_MSG_ID_CNT_COST, E_SVR_RET_ERR_INVALIDPARAM);
  ++watched[std::size_t(request.iType)];
  ReplyWithCounts<TMsgResCostCnt>(client, E_MSG_ID_CNT_COST);
}

}  // namespace

void RegisterAdOffers(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_CNT, OnQuery);
  server.On(E_MSG_ID_CNT_COST, OnWatched);
}
