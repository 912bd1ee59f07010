#include "app/lobby/sign_in.h"

#include "config/tables.h"
#include "config/tables/activities.h"
#include "proto/activity.h"

using enum E_MSG_ID;

namespace {

struct SignIns {
  int days = 0;
  int64_t last = 0;  // on which he claimed
};

template <class Reply>
void Answer(LobbyClient& client, E_MSG_ID id) {
  const SignIns& signIns = client.Account().Keeps<SignIns>();
  const auto reply = Make<Reply>();
  reply->shSignDay = int16_t(signIns.days);
  reply->bTodayGet = signIns.last == LobbyServer::Today();
  client.Answer(id, reply);
}

void OnState(LobbyClient& client, const TMsgReqSignPanel&) { Answer<TMsgResSignPanel>(client, E_MSG_ID_SIGN_PANEL); }

void OnClaim(LobbyClient& client, const TMsgReqGetSignAward&) {
  SignIns& signIns = client.Account().Keeps<SignIns>();
  const auto row = CDT_Activity_SignSevenDay::Instance().GetSignDataByDay(signIns.days + 1);
  if (signIns.last == LobbyServer::Today() || !row)
    return client.Refuse(E_MSG_ID_GET_SIGN_AWARD, E_SVR_RET_ERR_INVALIDPARAM);
  std::vector<LobbyServer::Item> award;
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sAward, '|')) {
    const auto fields = CDTMgr::SpliteStrToInt(entry, ';');  // type, item, count
    if (fields.size() > 2) award.push_back({fields[1], fields[2]});
  }
  if (const int refusal = client.server.Give(client.Account(), award))
    return client.Refuse(E_MSG_ID_GET_SIGN_AWARD, refusal);
  signIns = {signIns.days + 1, LobbyServer::Today()};
  Answer<TMsgResGetSignAward>(client, E_MSG_ID_GET_SIGN_AWARD);
}

}  // namespace

void ClaimTodaysSignIn(LobbyAccount& account) { account.Keeps<SignIns>().last = LobbyServer::Today(); }

void ListSignIn(LobbyServer& server) {
  server.On(E_MSG_ID_SIGN_PANEL, OnState);
  server.On(E_MSG_ID_GET_SIGN_AWARD, OnClaim);
}
