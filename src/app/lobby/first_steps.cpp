// How the lobby server leads a new player into the town: his name, his first hero, the tutorial, and presents.
#include "app/lobby/first_steps.h"

#include <algorithm>

#include "app/lobby/heroes.h"
#include "app/lobby/login.h"
#include "app/lobby/mail.h"
#include "app/lobby/sign_in.h"
#include "lobby/bag/coins_module.h"
#include "lobby/global_timer.h"
#include "lobby/heroes/role_editing_module.h"
#include "platform/text.h"
#include "proto/account.h"

using enum E_MSG_ID;

namespace {

void OnSetStep(LobbyClient& client, const TSetNewbieStepReq& request) {
  auto& steps = client.Account().GetData<FirstSteps>().done;
  const auto type = std::size_t(request.iNewBieType);
  if (type >= steps.size()) return client.Refuse(E_MSG_ID_SET_NEWBIE_STEP, E_SVR_RET_ERR_INVALIDPARAM);
  steps[type] = std::max(steps[type], request.iStep);
  const auto reply = Make<TSetNewbieStepRsp>();
  reply->vCurrFinishedStep.assign(steps.begin(), steps.end());
  client.SendReply(E_MSG_ID_SET_NEWBIE_STEP, reply);
}

void OnQuerySteps(LobbyClient& client, const TQueryNewbieStepReq&) {
  const auto& steps = client.Account().GetData<FirstSteps>().done;
  const auto reply = Make<TQueryNewbieStepRsp>();
  reply->vCurrFinishedStep.assign(steps.begin(), steps.end());
  client.SendReply(E_MSG_ID_QUERY_NEWBIE_STEP, reply);
}

bool IsNickTaken(LobbyClient& client, const std::string& nick) {
  return std::ranges::any_of(client.server.GetData<AccountNames>().uins, [&](const auto& account) {
    const int64_t uin = account.second;
    return uin != client.Account().uin && client.server.Account(uin).nick == nick;
  });
}

void OnNick(LobbyClient& client, const TModifyNickReq& request) {
  constexpr std::size_t maxLength = 12;  // characters
  const std::u16string nick = ToUtf16(request.sNewNick);
  if (nick.size() > maxLength) return client.Refuse(E_MSG_ID_MODIFY_NICK, E_SVR_RET_NICK_TOO_LONG);
  const auto isControl = [](char16_t sign) { return sign < 0x20 || (sign >= 0x7F && sign < 0xA0); };
  if (std::ranges::any_of(nick, isControl))  // such as a line break
    return client.Refuse(E_MSG_ID_MODIFY_NICK, E_SVR_RET_ERR_INVALIDPARAM);
  if (IsNickTaken(client, request.sNewNick)) return client.Refuse(E_MSG_ID_MODIFY_NICK, E_SVR_RET_NICK_IS_USE);
  client.Account().nick = request.sNewNick;
  client.SendReply(E_MSG_ID_MODIFY_NICK, Make<TModifyNickRsp>());
}

// Proposes the names that nobody has yet. If none are left, the client makes one up.
void OnRecommend(LobbyClient& client, const TMsgReqGetRecommandName&) {
  const auto reply = Make<TMsgRspGetRecommandName>();
  for (const char* const name : {"晨风", "小石头", "云雀"}) {
    if (!IsNickTaken(client, name)) reply->vNameList.push_back(name);
  }
  client.SendReply(E_MSG_ID_GET_RECOMMAND_NAME, reply);
}

void OnReport(LobbyClient&, const TMsgReqReportNewPlayer&) {}  // only for statistics, and without a reply

// --- the first hero

// Gives a new player some coins, items in his warehouse, and a mail with a present.
void Welcome(LobbyServer& server, LobbyAccount& account) {
  constexpr int coins = int(CoinType::LumoCoin), seed = 1001, egg = 60001, hay = 21002, timber = 30202, bread = 30101;
  server.ChangeItems(account, {{coins, 100}, {seed, 1}, {egg, 1}, {hay, 1}, {timber, 5}}, NotifyType_Store);
  const auto mail = Make<TMailData>();
  mail->sTitle = "欢迎";              // welcome
  mail->sContent = "祝你旅途愉快！";  // have a good journey
  mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
  mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp()) + 7 * 24 * 60 * 60;
  mail->vecAccessoryData = {Make<TItemInfo>()};
  mail->vecAccessoryData[0]->iItemId = bread;
  mail->vecAccessoryData[0]->iItemCount = 3;
  SendMail(account, mail);
}

void OnFirstHero(LobbyClient& client, const TMsgReqSelectRoleNewBie& request) {
  if (std::ranges::count(RoleEditing_Module::firstHeroes, request.iRoleID) == 0)
    return client.Refuse(E_MSG_ID_SELECT_ROLE_NEWBIE, E_SVR_RET_ROLE_CONF_NOT_FOUND);
  if (HeroOf(client.Account()) != 0) return client.Refuse(E_MSG_ID_SELECT_ROLE_NEWBIE, E_SVR_RET_ROLE_EXIST);
  const auto reply = Make<TMsgResSelectRoleNewBie>();
  reply->stCliRoleInfo = GiveHero(client.Account(), request.iRoleID);
  client.SendReply(E_MSG_ID_SELECT_ROLE_NEWBIE, reply);
  Welcome(client.server, client.Account());
}

}  // namespace

void SkipFirstSteps(LobbyAccount& account) {
  constexpr int hero = 1101;
  account.GetData<FirstSteps>().done = {1, 1, 1};     // the intro, the first hero, and the tutorial
  if (HeroOf(account) == 0) GiveHero(account, hero);  // the player needs one for the battles of a team
  ClaimTodaysSignIn(account);
}

void RegisterFirstSteps(LobbyServer& server) {
  server.On(E_MSG_ID_SET_NEWBIE_STEP, OnSetStep);
  server.On(E_MSG_ID_QUERY_NEWBIE_STEP, OnQuerySteps);
  server.On(E_MSG_ID_MODIFY_NICK, OnNick);
  server.On(E_MSG_ID_GET_RECOMMAND_NAME, OnRecommend);
  server.On(E_MSG_ID_REPORT_NEW_PLAYER, OnReport);
  server.On(E_MSG_ID_SELECT_ROLE_NEWBIE, OnFirstHero);
}
