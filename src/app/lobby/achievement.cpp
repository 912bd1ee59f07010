// The museums of the lobby server: the achievements of each account, its cups, and its showcase.
#include "app/lobby/achievement.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/global_timer.h"
#include "lobby/reward/common_reward_module.h"

using enum E_MSG_ID;

// Returns the account's museum: its achievements and cups. Before, adds the achievements that it lacks: all of them at
// first, and later those of newer tables.
Ref<TMsgRspQueryMuseum> MuseumOf(LobbyAccount& account) {
  auto& museum = account.GetData<Ref<TMsgRspQueryMuseum>>();
  if (!museum) museum = Make<TMsgRspQueryMuseum>();
  auto& achievements = museum->vAchiInfoList;
  for (const TMuseum& row : CDTMgr::Instance().DT_Museum.GetAllMuseum()) {
    if (std::ranges::count(achievements, row.iID, [](const auto& info) { return info->iAchiID; }) > 0) continue;
    achievements.push_back(Make<TAchiInfo>());
    achievements.back()->iAchiID = row.iID;
  }
  return museum;
}

namespace {

// Gives a reward, doubled for an ad. Returns 0, or an error code. listForReply: receives what the player gets.
int GiveReward(LobbyClient& client, std::string_view reward, Ref<TItemListParam>& listForReply,
               bool hasWatchedAd = false) {
  const int times = hasWatchedAd ? 2 : 1;
  listForReply = Make<TItemListParam>();
  std::vector<LobbyServer::Item> items;
  for (const auto& [type, id, count] : RewardsOf(reward)) {
    const auto item = Make<TItemParam>();
    item->iItemType = type;
    item->iItemID = id;
    item->uItemCount = count * times;
    listForReply->vItemList.push_back(item);
    items.push_back({id, count * times});
  }
  return client.server.Give(client.Account(), items, hasWatchedAd);
}

void OnQuery(LobbyClient& client, const TMsgReqQueryMuseum&) {
  client.SendReply(E_MSG_ID_QUERY_MUSEUM, MuseumOf(client.Account()));
}

// The new progress of an achievement after a report of `value`. For won runs it is the shortest time, and for records
// the highest value. All other kinds add up. Except for times, the progress ends at the required value.
int NewProgress(const TMuseum& row, int before, int value) {
  if (row.iType == EN_ACHI_TYPE_TIME_PASS) return before == 0 ? value : std::min(before, value);
  const bool isRecord = row.iType == EN_ACHI_TYPE_USE_WEAPON_COUNT || row.iType == EN_ACHI_TYPE_PASS_CUSTOMS ||
                        row.iType == EN_ACHI_TYPE_GAME_COUNT_GOLD;
  return std::min(isRecord ? std::max(before, value) : before + value, row.iConditionValue);
}

void OnReport(LobbyClient& client, const TMsgReqReportAchi& request) {
  const auto reply = Make<TMsgRspReportAchi>();
  reply->vUpdateList.SetPresent(true);  // sent even if it is empty
  for (const auto& info : MuseumOf(client.Account())->vAchiInfoList) {
    const auto row = CDTMgr::Instance().DT_Museum.GetItemByID(info->iAchiID);
    const bool isClaimed = info->iGetTime > 0;
    if (!row || row->iType != request.iAchiType || isClaimed) continue;
    const int progress = NewProgress(*row, info->iProgress, request.iFinishValue);
    if (progress == info->iProgress) continue;
    info->iProgress = progress;
    const auto update = Make<TAchiUpdate>();
    update->iAchiID = info->iAchiID;
    update->iProgress = info->iProgress;
    reply->vUpdateList.push_back(update);
  }
  client.SendReply(E_MSG_ID_REPORT_ACHI, reply);
}

// The player claims an achievement that he has reached, and gets its reward and honour.
void OnActivate(LobbyClient& client, const TMsgReqActivateAchi& request) {
  const auto museum = MuseumOf(client.Account());
  const auto& achievements = museum->vAchiInfoList;
  const auto found = std::ranges::find(achievements, request.iAchiID, [](const auto& info) { return info->iAchiID; });
  if (found == achievements.end() || !AchievementStruct(*found).CanGet)
    return client.Refuse(E_MSG_ID_ACTIVATE_ACHI, E_SVR_RET_FAILED);
  const auto row = CDTMgr::Instance().DT_Museum.GetItemByID(request.iAchiID);
  const auto reply = Make<TMsgRspActivateAchi>();
  if (const int refusal = GiveReward(client, row->sReward, reply->stItemList))
    return client.Refuse(E_MSG_ID_ACTIVATE_ACHI, refusal);
  (*found)->iGetTime = int(GlobalTimer::GetGlobalTimeStamp());
  museum->iCurrHonor += row->iHonorValue;
  reply->stAchiInfo = *found;
  reply->iCurrHonor = museum->iCurrHonor;
  client.SendReply(E_MSG_ID_ACTIVATE_ACHI, reply);
}

// The player unlocks the next cup. He needs enough honour for it, and keeps the honour.
void OnActivateCup(LobbyClient& client, const TMsgReqActivateCup& request) {
  const auto museum = MuseumOf(client.Account());
  const auto row = CDTMgr::Instance().DT_Cup.GetItemByID(request.iCupID);
  const bool isNext = request.iCupID == int(museum->vCupList.size()) + 1;
  if (!row || !isNext || museum->iCurrHonor < row->iHonorValue)
    return client.Refuse(E_MSG_ID_ACTIVATE_CUP, E_SVR_RET_FAILED);
  const auto cup = Make<TCupInfo>();
  cup->iCupID = request.iCupID;
  cup->iGetTime = int(GlobalTimer::GetGlobalTimeStamp());
  museum->vCupList.push_back(cup);
  const auto reply = Make<TMsgRspActivateCup>();
  reply->stCupInfo = cup;
  client.SendReply(E_MSG_ID_ACTIVATE_CUP, reply);
}

// The player claims a reward for his honour.
void OnClaimHonorAward(LobbyClient& client, const TMsgReqGetHonorAward& request) {
  const auto museum = MuseumOf(client.Account());
  auto& claimed = museum->vHonorGetList;
  const auto row = CDTMgr::Instance().DT_HonorValue.GetItemByID(request.iID);
  if (!row || std::ranges::count(claimed, request.iID) > 0)
    return client.Refuse(E_MSG_ID_GET_HONOR_AWARD, E_SVR_RET_FAILED);
  if (museum->iCurrHonor < row->iHonorValue)
    return client.Refuse(E_MSG_ID_GET_HONOR_AWARD, E_SVR_RET_NOT_REACH_CONDITION);
  const auto reply = Make<TMsgRspGetHonorAward>();
  if (const int refusal = GiveReward(client, row->sReward, reply->stItemList, request.bAdDouble))
    return client.Refuse(E_MSG_ID_GET_HONOR_AWARD, refusal);
  claimed.push_back(request.iID);
  reply->iID = request.iID;
  client.SendReply(E_MSG_ID_GET_HONOR_AWARD, reply);
}

// Puts an achievement into a place of the showcase. If it was in another place, that one becomes empty.
void OnShow(LobbyClient& client, const TMsgReqChangeShowAchi& request) {
  const auto museum = MuseumOf(client.Account());
  const bool isClaimed = std::ranges::any_of(
      museum->vAchiInfoList, [&](const auto& info) { return info->iAchiID == request.iAchiID && info->iGetTime > 0; });
  if (!isClaimed || request.iPos < 1 || request.iPos > Achievement_Module::showcaseSize)
    return client.Refuse(E_MSG_ID_CHANGE_SHOW_ACHI, E_SVR_RET_FAILED);
  auto& showcase = museum->vShowAchiID;
  for (int number = int(showcase.size()) + 1; number <= Achievement_Module::showcaseSize; ++number) {
    showcase.push_back(Make<TShowAchi>());
    showcase.back()->iPos = number;
  }
  for (const auto& place : showcase) {
    if (place->iAchiID == request.iAchiID) place->iAchiID = 0;
    if (place->iPos == request.iPos) place->iAchiID = request.iAchiID;
  }
  const auto reply = Make<TMsgRspChangeShowAchi>();
  reply->vShowAchiID = showcase;
  client.SendReply(E_MSG_ID_CHANGE_SHOW_ACHI, reply);
}

}  // namespace

void RegisterAchievement(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_MUSEUM, OnQuery);
  server.On(E_MSG_ID_REPORT_ACHI, OnReport);
  server.On(E_MSG_ID_ACTIVATE_ACHI, OnActivate);
  server.On(E_MSG_ID_ACTIVATE_CUP, OnActivateCup);
  server.On(E_MSG_ID_GET_HONOR_AWARD, OnClaimHonorAward);
  server.On(E_MSG_ID_CHANGE_SHOW_ACHI, OnShow);
}
