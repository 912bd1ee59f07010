// The sign-in, on the lobby server: seven rewards for a new player, who can claim one a day.
#include "app/lobby/sign_in.h"

#include "app/lobby/heroes.h"
#include "config/cells.h"
#include "config/tables/activities.h"
#include "proto/activity.h"
#include "proto/enums.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

struct SignIns {  // of one account
  // Counts rewards, not calendar days: a player who misses a day goes on with the next reward.
  // With 2 claimed, OnClaim looks up day 3.
  int claimedDays = 0;
  int64_t lastClaimDay = 0;
};

template <class Reply>
void ReplyWithState(LobbyClient& client, E_MSG_ID id) {
  const SignIns& signIns = client.Account().GetData<SignIns>();
  const auto reply = Make<Reply>();
  reply->shSignDay = int16_t(signIns.claimedDays);
  reply->bTodayGet = signIns.lastClaimDay == LobbyServer::Today();
  client.SendReply(id, reply);
}

void OnState(LobbyClient& client, const TMsgReqSignPanel&) {
  ReplyWithState<TMsgResSignPanel>(client, E_MSG_ID_SIGN_PANEL);
}

void GiveHeroAndNotify(LobbyClient& client, int hero) {
  GiveHero(client.Account(), hero);
  const auto item = Make<TChangeItem>();
  item->iID = hero;
  item->iChangeCnt = item->iCurCnt = 1;
  client.PushChange(NotifyType_Role, item);
}

void OnClaim(LobbyClient& client, const TMsgReqGetSignAward&) {
  SignIns& signIns = client.Account().GetData<SignIns>();
  const auto row = CDT_Activity_SignSevenDay::Instance().GetSignDataByDay(signIns.claimedDays + 1);
  // The second condition ends the sign-in: once the table has no row for the next day, each
  // further claim is refused.
  if (signIns.lastClaimDay == LobbyServer::Today() || !row)
    return client.Refuse(E_MSG_ID_GET_SIGN_AWARD, E_SVR_RET_ERR_INVALIDPARAM);
  std::vector<LobbyServer::Item> items;
  std::vector<int> heroes;
  // Heroes are kept apart from the items, because an entry for Give() holds only an ID and a
  // count, and a hero goes through GiveHero() instead.
  for (const auto& [kind, id, count] : CellItems(row->sAward)) {
    if (kind == E_SERVER_ITEM_TYPE_ROLE)
      heroes.push_back(id);
    else
      items.push_back({id, count});
  }
  // This must come before the heroes and the new state. If Give() refuses, the day isn't used up,
  // and the player can claim again.
  if (const int refusal = client.server.Give(client.Account(), items))
    return client.Refuse(E_MSG_ID_GET_SIGN_AWARD, refusal);
  for (const int hero : heroes) GiveHeroAndNotify(client, hero);
  // Stored before the reply, since ReplyWithState() reads the account's data again.
  signIns = {.claimedDays = signIns.claimedDays + 1, .lastClaimDay = LobbyServer::Today()};
  ReplyWithState<TMsgResGetSignAward>(client, E_MSG_ID_GET_SIGN_AWARD);
}

}  // namespace

// claimedDays stays as it is, so the reward is only put off: OnClaim refuses today, and offers the
// same reward tomorrow.
void ClaimTodaysSignIn(LobbyAccount& account) { account.GetData<SignIns>().lastClaimDay = LobbyServer::Today(); }

void RegisterSignIn(LobbyServer& server) {
  server.On(E_MSG_ID_SIGN_PANEL, OnState);
  server.On(E_MSG_ID_GET_SIGN_AWARD, OnClaim);
}
