// Requests of the testers' panel.
#include "app/lobby/lobby_server.h"
#include "proto/counts.h"
#include "proto/zone.h"

// Changes an account's item count on request, through the server's own ChangeItems, and confirms
// with the requested change rather than the new total.
static void OnAddItem(LobbyClient& client, const TGMAddItemReq& request) {
  // If this returns false, the client gets a refusal instead of the confirmation.
  if (!client.server.ChangeItems(client.Account(), {{request.iItemID, request.iItemCount}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID::E_MSG_ID_ADD_ITEM_COUNT, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  const auto reply = Make<TGMAddItemRsp>();
  reply->iItemID = request.iItemID;
  reply->iItemCount = request.iItemCount;
  client.SendReply(E_MSG_ID::E_MSG_ID_ADD_ITEM_COUNT, reply);
}

void RegisterDebugTool(LobbyServer& server) { server.On(E_MSG_ID::E_MSG_ID_ADD_ITEM_COUNT, OnAddItem); }
