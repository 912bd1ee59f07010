#include "app/lobby/update.h"

#include "app/lobby/lobby_server.h"

using enum E_MSG_ID;

static void OnQuery(LobbyClient& client, const TMsgReqResDownload&) {
  const auto reply = Make<TMsgResResDownload>();
  reply->vecResFileData = client.server.Keeps<CurrentFiles>().all;
  client.Answer(E_MSG_ID_RES_DOWNLOAD, reply);
}

void ListUpdate(LobbyServer& server) { server.On(E_MSG_ID_RES_DOWNLOAD, OnQuery); }
