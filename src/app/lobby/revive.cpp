// A hero who has died in a run is revived for an ad, or for coins.
#include "app/lobby/lobby_server.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "proto/counts.h"

using enum E_MSG_ID;

static void OnRevive(LobbyClient& client, const TMsgReqRebirth& request) {
  constexpr int forCoins = 1;
  const auto row = CDTMgr::Instance().DT_Global.GetItemByID(1003);  // the price in coins
  const auto price = row ? LobbyServer::ParsePrice(row->sParam1) : std::vector<LobbyServer::Item>();
  const bool isPaid =
      request.iRebirthWay != forCoins || (!price.empty() && client.server.ChangeItems(client.Account(), price));
  if (!isPaid) return client.Refuse(E_MSG_ID_REBIRTH, E_SVR_RET_DIAMOND_NOT_ENOUGH);
  client.SendReply(E_MSG_ID_REBIRTH, Make<TMsgResRebirth>());
}

void RegisterRevive(LobbyServer& server) { server.On(E_MSG_ID_REBIRTH, OnRevive); }
