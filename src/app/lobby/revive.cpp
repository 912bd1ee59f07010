// A hero who has died in a run is revived for an ad, or for coins.
#include "app/lobby/lobby_server.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "lobby/services/analytics.h"
#include "proto/counts.h"

using enum E_MSG_ID;

static void OnRevive(LobbyClient& client, const TMsgReqRebirth& request) {
  constexpr int revivalPrice = 1003;  // a row of Global. Its cell "1;2;50" means 50 coins, for example
  const auto row = CDTMgr::Instance().DT_Global.GetItemByID(revivalPrice);
  const auto price = row ? LobbyServer::ParsePrice(row->sParam1) : std::vector<LobbyServer::Item>();
  const bool costsCoins = request.iRebirthWay == int(ReviveType::LumoCoin);
  if (costsCoins && (price.empty() || !client.server.ChangeItems(client.Account(), price)))
    return client.Refuse(E_MSG_ID_REBIRTH, E_SVR_RET_DIAMOND_NOT_ENOUGH);
  client.SendReply(E_MSG_ID_REBIRTH, Make<TMsgResRebirth>());
}

void RegisterRevive(LobbyServer& server) { server.On(E_MSG_ID_REBIRTH, OnRevive); }
