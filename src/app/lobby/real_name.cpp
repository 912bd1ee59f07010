// The check of a player's age, and the limit of the playing time for minors, on the lobby server.
#include "app/lobby/real_name.h"

#include "lobby/real_name/real_name_module.h"

using enum E_MSG_ID;

namespace {

struct AgeCheck {  // of one account
  int status = 0;  // an EN_AUTH_TYPE; 0: not checked yet
};

void OnVerify(LobbyClient& client, const TMsgReqAntiAuthentication& request) {
  if (request.sIdCard.empty()) return client.Refuse(E_MSG_ID_ANTI_AUTHENTICATION, E_SVR_RET_ERR_INVALIDPARAM);
  client.Account().GetData<AgeCheck>().status = request.iAgeStatus;
  client.SendReply(E_MSG_ID_ANTI_AUTHENTICATION, Make<TMsgResAntiAuthentication>());
}

void OnQueryRealName(LobbyClient& client, const TMsgReqQueryRealNameAuth&) {
  const auto reply = Make<TMsgResQueryRealNameAuth>();
  reply->iAgeStatus = client.Account().GetData<AgeCheck>().status;
  client.SendReply(E_MSG_ID_QUERY_REAL_NAME_AUTH, reply);
}

}  // namespace

void EndPlayTime(LobbyServer& server) {
  constexpr int playTimeIsOver = 10003;  // the row of Global with the text
  const auto notification = Make<TMsgNotifyAnti>();
  notification->iType = RealName_Module::MustStop;
  notification->iTips = playTimeIsOver;
  server.PushToAll(E_MSG_ID_PUSH_MSG_ANTI, *notification);
}

void RegisterRealName(LobbyServer& server) {
  server.On(E_MSG_ID_ANTI_AUTHENTICATION, OnVerify);
  server.On(E_MSG_ID_QUERY_REAL_NAME_AUTH, OnQueryRealName);
}
