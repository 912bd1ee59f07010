// Registration, login, and the entry into the game, on the lobby server.
#include "app/lobby/login.h"

#include <algorithm>

#include "app/lobby/first_steps.h"
#include "core/time/time_util.h"
#include "lobby/bag/coins_module.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/role.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

// Answers the requests by which a client registers, logs in and enters the game. Registration
// files the name in AccountNames and the rest in the account's Identity. A login looks the name
// up, compares the password and replies with a token, and the entry finds the account again by
// this token. The login doesn't bind the connection to the account: OnEnterGame() does that, and
// it also disconnects another client that plays there. Identity::lastClient links these steps, as
// login and entry both set it, and the entry and OnZones() read it.
struct Identity {  // of one account
  std::string name, password;
  int64_t registeredTime = 0;    // Unix seconds
  Weak<LobbyClient> lastClient;  // the last client that has logged in or entered the game
};

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

// The token isn't stored. It follows from the account's number, so FindAccount() can build it
// again and compare: account 100001 has "token100001".
Ref<TTokenInfo> TokenOf(const LobbyAccount& account) {
  const auto token = Make<TTokenInfo>();
  token->sAccessToken = Format("token{0}", account.uin);
  return token;
}

// Makes an account with the next number.
Identity& Register(LobbyServer& server, const std::string& name, const std::string& password) {
  AccountNames& names = server.GetData<AccountNames>();
  // The name must be new, because an existing entry would get the new number and its account could
  // no longer be found by name. The number is raised before it is used, so the first account gets
  // 100001.
  LobbyAccount& account = server.Account(names.uins[name] = ++names.lastUin);
  account.openId = Format("open{0}", account.uin);
  account.zone = server.quirks.newestZone;
  Identity& identity = account.GetData<Identity>();
  identity.name = name;
  identity.password = password;
  identity.registeredTime = Now();
  return identity;
}

// Both kinds of registration end here. A guest has chosen neither name nor password, so this reply
// is how the client learns what it needs for a later login.
void ReplyWithIdentity(LobbyClient& client, E_MSG_ID id, const Identity& identity) {
  const auto reply = Make<TMsgResRegistry>();
  reply->sUid = identity.name;
  reply->sPasswd = identity.password;
  client.SendReply(id, reply);
}

void OnRegister(LobbyClient& client, const TMsgRegistryByName& request) {
  // Checked before Register(), which would overwrite the entry. A registration doesn't set
  // lastClient, so the client still has to log in afterwards.
  if (client.server.GetData<AccountNames>().uins.contains(request.sUserID))
    return client.Refuse(E_MSG_ID_REGISTRY_BY_NAME, E_SVR_RET_REGISTRY_DUPLICATE);
  ReplyWithIdentity(client, E_MSG_ID_REGISTRY_BY_NAME, Register(client.server, request.sUserID, request.sPasswd));
}

void OnRegisterGuest(LobbyClient& client, const TMsgRegistryByTourist&) {
  // Must be read before Register() raises lastUin. With lastUin at 100000, the guest is called
  // "guest100001" and gets the account 100001.
  const int64_t uin = client.server.GetData<AccountNames>().lastUin + 1;  // that Register() will choose
  ReplyWithIdentity(client, E_MSG_ID_REGISTRY_BY_TOURIST,
                    Register(client.server, Format("guest{0}", uin), Format("pass{0}", uin)));
}

// Shared by both kinds of login. id is that of the request, so that a reply or a refusal goes out
// under the message that the client is waiting for.
void LogIn(LobbyClient& client, E_MSG_ID id, const std::string& name, const std::string& password) {
  const auto& uins = client.server.GetData<AccountNames>().uins;
  const auto uin = uins.find(name);
  if (uin == uins.end()) return client.Refuse(id, E_SVR_RET_NOT_REGISTER);
  LobbyAccount& account = client.server.Account(uin->second);
  Identity& identity = account.GetData<Identity>();
  if (identity.password != password) return client.Refuse(id, E_SVR_RET_PASSWD_ERROR);
  // Set only after the password has matched, so a failed login doesn't change which client counts
  // as the last one.
  identity.lastClient = &client;
  const auto reply = Make<TMsgResLogin>();
  reply->uUin = account.uin;
  reply->sOpenID = account.openId;
  reply->stTokenInfo = TokenOf(account);
  client.SendReply(id, reply);
}
void OnLoginByName(LobbyClient& client, const TMsgReqLoginByName& request) {
  LogIn(client, E_MSG_ID_LOGIN_BY_NAME, request.sUserID, request.sPasswd);
}
// The phone number is looked up among the same names as in OnLoginByName(), so it works for an
// account that was registered with the number as its name.
void OnLoginByPhone(LobbyClient& client, const TMsgReqLoginByPhone& request) {
  LogIn(client, E_MSG_ID_LOGIN_BY_PHONE, request.sPhoneNumber, request.sPasswd);
}

// The account that the login gave this token for. Null: there is none.
LobbyAccount* FindAccount(LobbyServer& server, const Ref<TTokenInfo>& token) {
  if (!token) return nullptr;
  // The numbers of the accounts differ, and so do their tokens, so at most one account matches.
  for (const auto& [name, uin] : server.GetData<AccountNames>().uins) {
    if (TokenOf(server.Account(uin))->sAccessToken == token->sAccessToken) return &server.Account(uin);
  }
  return nullptr;
}

void OnEnterGame(LobbyClient& client, const TMsgReqEnterGame& request) {
  LobbyAccount* const found = FindAccount(client.server, request.stTokenInfo);
  if (!found) return client.Refuse(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  LobbyAccount& account = *found;
  Identity& identity = account.GetData<Identity>();

  // Another client that plays on the account is disconnected. The exception is a late request of an old connection: the
  // other client has connected later, and was the last to log in or enter. Then the request is ignored.
  if (LobbyClient* const other = account.client.Get(); other && other != &client) {
    // Example: A logs in, then B connects, logs in and enters. A's delayed request arrives: A
    // connected before B and lastClient is B, so it is late. If A had logged in again after B,
    // lastClient would be A, and B would have to go.
    const bool isLateRequest = client.ConnectedBefore(*other) && identity.lastClient.Get() != &client;
    if (isLateRequest) return;
    // The notice has to go out before Close(), while the connection can still carry it.
    other->Push(E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    other->Close();
  }
  client.EnterAccount(Ref(&account));
  // Set here as well as in LogIn(), because a client may enter with a token from an earlier
  // connection, without a new login.
  identity.lastClient = &client;

  const auto reply = Make<TMsgResEnterGame>();
  reply->lSvrTime = Now();
  reply->lRegistryTM = identity.registeredTime;
  const auto& steps = account.GetData<FirstSteps>().done;
  reply->vCurrFinishedStep.assign(steps.begin(), steps.end());
  reply->stBasicInfo = Make<TBasic>();
  reply->stBasicInfo->sName = account.nick;
  reply->stBasicInfo->uDiamonds = account.OwnedCount(int(CoinType::LumoCoin));
  reply->stBasicInfo->uBean = account.OwnedCount(int(CoinType::LumoBeans));
  // Coins and beans have fields of their own in TBasic. The ad tickets travel as an entry of the
  // list of items.
  const auto tickets = Make<TBasicProp>();
  tickets->iID = int(CoinType::AdTicket);
  tickets->iNum = account.OwnedCount(tickets->iID);
  reply->stBasicInfo->vecBasicProp = {tickets};
  client.SendReply(E_MSG_ID_ENTER_GAME, reply);
}

// The heartbeat. The client measures the time until the reply.
void OnHello(LobbyClient& client, const TMsgReqHello& request) {
  const auto reply = Make<TMsgResHello>();
  reply->iSeq = request.iSeq;
  reply->lSvrTime = Now();
  // Returned unchanged, like iSeq, so the client can tell which request this answers and compare
  // the value with its own clock.
  reply->lEchoMS = request.lEchoMS;
  client.SendReply(E_MSG_ID_HELLO, reply);
}

// Before the login, the server can't know in which zone the player was last.
void OnZones(LobbyClient& client, const TMsgReqQueryZoneList&) {
  const auto reply = Make<TMsgResQueryZoneList>();
  reply->iNewestZone = client.server.quirks.newestZone;
  // Looks for the account on which this client was the last one. If there is none, iLastZone keeps
  // its initial value. If the client has used several accounts, the last of them in the order of
  // the names decides.
  for (const auto& [name, uin] : client.server.GetData<AccountNames>().uins) {
    LobbyAccount& account = client.server.Account(uin);
    if (account.GetData<Identity>().lastClient.Get() == &client) reply->iLastZone = account.zone;
  }
  client.SendReply(E_MSG_ID_QUERY_ZONE_LIST, reply);
}

void OnNotices(LobbyClient& client, const TMsgReqSysNotices&) {  // there are none
  client.SendReply(E_MSG_ID_SYS_NOTICES, Make<TMsgResSysNotices>());
}

}  // namespace

LobbyAccount& AccountOf(LobbyServer& server, const std::string& name) {
  const auto& uins = server.GetData<AccountNames>().uins;
  const auto uin = uins.find(name);
  if (uin == uins.end()) throw Failure("no account " + name);
  return server.Account(uin->second);
}

void RegisterLogin(LobbyServer& server) {
  // The handlers other than OnEnterGame() don't ask for the client's account, so they can answer
  // before a client has entered the game.
  server.On(E_MSG_ID_HELLO, OnHello);
  server.On(E_MSG_ID_REGISTRY_BY_NAME, OnRegister);
  server.On(E_MSG_ID_REGISTRY_BY_TOURIST, OnRegisterGuest);
  server.On(E_MSG_ID_LOGIN_BY_NAME, OnLoginByName);
  server.On(E_MSG_ID_LOGIN_BY_PHONE, OnLoginByPhone);
  server.On(E_MSG_ID_QUERY_ZONE_LIST, OnZones);
  server.On(E_MSG_ID_SYS_NOTICES, OnNotices);
  server.On(E_MSG_ID_ENTER_GAME, OnEnterGame);
}
