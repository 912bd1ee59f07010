// Who may play: accounts, the way into the game, and the first steps of a new player.
#include <algorithm>
#include <array>
#include <utility>

#include "app/lobby/heroes.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/sign_in.h"
#include "core/time/time_util.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/role.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

struct Identity {  // of one account
  std::string name, password;
  int64_t registered = 0;  // Unix seconds
  std::array<int, 3> steps{};
  int ageStatus = 0;  // 0: nobody has checked
};

struct Names {  // of all accounts
  std::map<std::string, int64_t> uins;
  int64_t last = 100'000;
};

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

Ref<TTokenInfo> TokenOf(const LobbyAccount& account) {
  const auto token = Make<TTokenInfo>();
  token->sAccessToken = Format("token{0}", account.uin);
  return token;
}

Identity& Register(LobbyServer& server, const std::string& name, const std::string& password) {
  Names& names = server.Keeps<Names>();
  Identity& identity = server.Account(names.uins[name] = ++names.last).Keeps<Identity>();
  identity.name = name;
  identity.password = password;
  identity.registered = Now();
  return identity;
}

void AnswerRegistered(LobbyClient& client, E_MSG_ID id, const Identity& identity) {
  const auto reply = Make<TMsgResRegistry>();
  reply->sUid = identity.name;
  reply->sPasswd = identity.password;
  client.Answer(id, reply);
}

void OnRegister(LobbyClient& client, const TMsgRegistryByName& request) {
  if (client.server.Keeps<Names>().uins.contains(request.sUserID))
    return client.Refuse(E_MSG_ID_REGISTRY_BY_NAME, E_SVR_RET_REGISTRY_DUPLICATE);
  AnswerRegistered(client, E_MSG_ID_REGISTRY_BY_NAME, Register(client.server, request.sUserID, request.sPasswd));
}

void OnRegisterGuest(LobbyClient& client, const TMsgRegistryByTourist&) {
  const int64_t next = client.server.Keeps<Names>().last + 1;
  AnswerRegistered(client, E_MSG_ID_REGISTRY_BY_TOURIST,
                   Register(client.server, Format("guest{0}", next), Format("pass{0}", next)));
}

void LogIn(LobbyClient& client, E_MSG_ID id, const std::string& name, const std::string& password) {
  const auto& uins = client.server.Keeps<Names>().uins;
  const auto uin = uins.find(name);
  if (uin == uins.end()) return client.Refuse(id, E_SVR_RET_NOT_REGISTER);
  LobbyAccount& account = client.server.Account(uin->second);
  if (account.Keeps<Identity>().password != password) return client.Refuse(id, E_SVR_RET_PASSWD_ERROR);
  const auto reply = Make<TMsgResLogin>();
  reply->uUin = account.uin;
  reply->sOpenID = Format("open{0}", account.uin);
  reply->stTokenInfo = TokenOf(account);
  client.Answer(id, reply);
}
void OnLoginByName(LobbyClient& client, const TMsgReqLoginByName& request) {
  LogIn(client, E_MSG_ID_LOGIN_BY_NAME, request.sUserID, request.sPasswd);
}
void OnLoginByPhone(LobbyClient& client, const TMsgReqLoginByPhone& request) {
  LogIn(client, E_MSG_ID_LOGIN_BY_PHONE, request.sPhoneNumber, request.sPasswd);
}

// Whoever plays on the account already is thrown out.
void OnEnterGame(LobbyClient& client, const TMsgReqEnterGame& request) {
  const auto& uins = client.server.Keeps<Names>().uins;
  const auto known = std::ranges::find_if(uins, [&](const auto& one) {
    return request.stTokenInfo &&
           TokenOf(client.server.Account(one.second))->sAccessToken == request.stTokenInfo->sAccessToken;
  });
  if (known == uins.end()) return client.Refuse(E_MSG_ID_ENTER_GAME, E_SVR_RET_TOKEN_EXPIRE);
  LobbyAccount& account = client.server.Account(known->second);
  if (LobbyClient* const other = account.client.Get(); other && other != &client) {
    other->Push(E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    other->Close();
  }
  client.Enters(Ref(&account));
  const Identity& identity = account.Keeps<Identity>();
  const auto reply = Make<TMsgResEnterGame>();
  reply->lSvrTime = Now();
  reply->lRegistryTM = identity.registered;
  reply->vCurrFinishedStep.assign(identity.steps.begin(), identity.steps.end());
  reply->stBasicInfo = Make<TBasic>();
  reply->stBasicInfo->sName = account.nick;
  reply->stBasicInfo->uDiamonds = account.Owns(2);
  reply->stBasicInfo->uBean = account.Owns(10);
  const auto tickets = Make<TBasicProp>();
  tickets->iID = 12;
  tickets->iNum = account.Owns(12);
  reply->stBasicInfo->vecBasicProp = {tickets};
  client.Answer(E_MSG_ID_ENTER_GAME, reply);
}

void OnHello(LobbyClient& client, const TMsgReqHello& request) {
  const auto reply = Make<TMsgResHello>();
  reply->iSeq = request.iSeq;
  reply->lSvrTime = Now();
  reply->lEchoMS = request.lEchoMS;
  client.Answer(E_MSG_ID_HELLO, reply);
}

void OnZones(LobbyClient& client, const TMsgReqQueryZoneList&) {
  const auto reply = Make<TMsgResQueryZoneList>();
  reply->iNewestZone = 1;
  client.Answer(E_MSG_ID_QUERY_ZONE_LIST, reply);
}

void OnNotices(LobbyClient& client, const TMsgReqSysNotices&) {  // nothing is new
  client.Answer(E_MSG_ID_SYS_NOTICES, Make<TMsgResSysNotices>());
}

// --- who he is

void OnVerify(LobbyClient& client, const TMsgReqAntiAuthentication& request) {
  Identity& identity = client.Account().Keeps<Identity>();
  if (request.sIdCard.empty()) return client.Refuse(E_MSG_ID_ANTI_AUTHENTICATION, E_SVR_RET_ERR_INVALIDPARAM);
  identity.ageStatus = request.iAgeStatus;
  client.Answer(E_MSG_ID_ANTI_AUTHENTICATION, Make<TMsgResAntiAuthentication>());
}

void OnQueryRealName(LobbyClient& client, const TMsgReqQueryRealNameAuth&) {
  const auto reply = Make<TMsgResQueryRealNameAuth>();
  reply->iAgeStatus = client.Account().Keeps<Identity>().ageStatus;
  client.Answer(E_MSG_ID_QUERY_REAL_NAME_AUTH, reply);
}

// --- first steps

void OnSetStep(LobbyClient& client, const TSetNewbieStepReq& request) {
  auto& steps = client.Account().Keeps<Identity>().steps;
  const auto type = std::size_t(request.iNewBieType);
  if (type >= steps.size()) return client.Refuse(E_MSG_ID_SET_NEWBIE_STEP, E_SVR_RET_ERR_INVALIDPARAM);
  steps[type] = std::max(steps[type], request.iStep);
  const auto reply = Make<TSetNewbieStepRsp>();
  reply->vCurrFinishedStep.assign(steps.begin(), steps.end());
  client.Answer(E_MSG_ID_SET_NEWBIE_STEP, reply);
}

void OnQuerySteps(LobbyClient& client, const TQueryNewbieStepReq&) {
  const auto& steps = client.Account().Keeps<Identity>().steps;
  const auto reply = Make<TQueryNewbieStepRsp>();
  reply->vCurrFinishedStep.assign(steps.begin(), steps.end());
  client.Answer(E_MSG_ID_QUERY_NEWBIE_STEP, reply);
}

void OnNick(LobbyClient& client, const TModifyNickReq& request) {
  constexpr std::size_t longest = 12;  // signs
  if (ToUtf16(request.sNewNick).size() > longest) return client.Refuse(E_MSG_ID_MODIFY_NICK, E_SVR_RET_NICK_TOO_LONG);
  const LobbyAccount& account = client.Account();
  for (const auto& [name, uin] : client.server.Keeps<Names>().uins) {
    if (uin != account.uin && client.server.Account(uin).nick == request.sNewNick)
      return client.Refuse(E_MSG_ID_MODIFY_NICK, E_SVR_RET_NICK_IS_USE);
  }
  client.Account().nick = request.sNewNick;
  client.Answer(E_MSG_ID_MODIFY_NICK, Make<TModifyNickRsp>());
}

void OnRecommend(LobbyClient& client, const TMsgReqGetRecommandName&) {
  const auto reply = Make<TMsgRspGetRecommandName>();
  reply->vNameList = {"晨风", "小石头", "云雀"};
  client.Answer(E_MSG_ID_GET_RECOMMAND_NAME, reply);
}

void OnReport(LobbyClient&, const TMsgReqReportNewPlayer&) {}  // for statistics alone

}  // namespace

void EndPlayTime(LobbyServer& server) {
  const auto notice = Make<TMsgNotifyAnti>();
  notice->iType = 2;      // not a minute longer
  notice->iTips = 10003;  // a row of Global
  server.PushToAll(E_MSG_ID_PUSH_MSG_ANTI, *notice);
}

// For players who have played before.
void SkipFirstSteps(LobbyServer& server, const std::string& account) {
  const auto& uins = server.Keeps<Names>().uins;
  const auto uin = uins.find(account);
  if (uin == uins.end()) throw Failure("no account " + account);
  LobbyAccount& player = server.Account(uin->second);
  player.Keeps<Identity>().steps = {1, 1, 1};
  if (HeroOf(player) == 0) GiveHero(player, 1101);  // or he comes into a team's battle as nobody
  ClaimTodaysSignIn(player);
}

void ListLogin(LobbyServer& server) {
  server.On(E_MSG_ID_HELLO, OnHello);
  server.On(E_MSG_ID_REGISTRY_BY_NAME, OnRegister);
  server.On(E_MSG_ID_REGISTRY_BY_TOURIST, OnRegisterGuest);
  server.On(E_MSG_ID_LOGIN_BY_NAME, OnLoginByName);
  server.On(E_MSG_ID_LOGIN_BY_PHONE, OnLoginByPhone);
  server.On(E_MSG_ID_QUERY_ZONE_LIST, OnZones);
  server.On(E_MSG_ID_SYS_NOTICES, OnNotices);
  server.On(E_MSG_ID_ENTER_GAME, OnEnterGame);
}

void ListFirstSteps(LobbyServer& server) {
  server.On(E_MSG_ID_SET_NEWBIE_STEP, OnSetStep);
  server.On(E_MSG_ID_QUERY_NEWBIE_STEP, OnQuerySteps);
  server.On(E_MSG_ID_MODIFY_NICK, OnNick);
  server.On(E_MSG_ID_GET_RECOMMAND_NAME, OnRecommend);
  server.On(E_MSG_ID_REPORT_NEW_PLAYER, OnReport);
}

void ListRealName(LobbyServer& server) {
  server.On(E_MSG_ID_ANTI_AUTHENTICATION, OnVerify);
  server.On(E_MSG_ID_QUERY_REAL_NAME_AUTH, OnQueryRealName);
}
