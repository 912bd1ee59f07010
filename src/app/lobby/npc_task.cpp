#include "app/lobby/npc_task.h"

#include <algorithm>

#include "app/lobby/bounty.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/enums.h"
#include "proto/single_play.h"
#include "proto/zone.h"

using enum E_MSG_ID;

// At first, the gardener is at level 0 with the player, and all others are at level 1.
People& PeopleOf(LobbyAccount& account) {
  constexpr int gardener = 2004;
  People& people = account.GetData<People>();
  if (people.npcs.empty()) {
    for (const int id : {2001, 2002, 2003, 2004, 2005, 2006}) {  // the people of the town
      const auto person = Make<TBaseNpcInfo>();
      person->iNpcID = id;
      person->iLvl = id == gardener ? 0 : 1;
      people.npcs.push_back(person);
    }
    for (const int task : {3, 4, 5, 6}) people.tasks.push_back(CreateTask(task));
  }
  for (const auto& task : people.tasks) UpdateDeliveries(account, *task);
  return people;
}

namespace {

People& PeopleOf(LobbyClient& client) { return PeopleOf(client.Account()); }

// --- tasks

void OnPeople(LobbyClient& client, const TMsgReqQueryAllNpcBaseInfo&) {
  const auto reply = Make<TMsgResQueryAllNpcBaseInfo>();
  reply->vecBaseNpcInfo = PeopleOf(client).npcs;
  client.SendReply(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, reply);
}

void OnPerson(LobbyClient& client, const TMsgReqQueryNpcBaseInfo& request) {
  const auto reply = Make<TMsgResQueryNpcBaseInfo>();
  for (const auto& person : PeopleOf(client).npcs) {
    if (person->iNpcID == request.iNpcID) reply->stBaseNpcInfo = person;
  }
  if (!reply->stBaseNpcInfo) return client.Refuse(E_MSG_ID_QUERY_NPC_BASE_INFO, E_SVR_RET_UNKNOW_NPC);
  client.SendReply(E_MSG_ID_QUERY_NPC_BASE_INFO, reply);
}

TUserTaskInfo* FindTask(LobbyClient& client, int id, E_TASK_STATE state) {
  for (const auto& task : PeopleOf(client).tasks) {
    if (task->iTaskId == id && task->bTaskState == state) return task.Get();
  }
  return nullptr;
}

void OnTasks(LobbyClient& client, const TMsgReqGetTaskInfo&) {
  const auto reply = Make<TMsgResGetTaskInfo>();
  reply->vecTaskData = PeopleOf(client).tasks;
  client.SendReply(E_MSG_ID_GET_TASK_INFO, reply);
}

void OnAccept(LobbyClient& client, const TMsgReqAcceptTask& request) {
  TUserTaskInfo* const task = FindTask(client, request.iTaskId, E_TASK_STATE_INITIALIZE);
  if (!task) return client.Refuse(E_MSG_ID_ACCEPT_TASK, E_SVR_RET_FAILED);
  task->bTaskState = E_TASK_STATE_PROGRESS;
  const auto reply = Make<TMsgResAcceptTask>();
  reply->stTaskInfo = Ref(task);
  client.SendReply(E_MSG_ID_ACCEPT_TASK, reply);
}

void OnProgress(LobbyClient& client, const TMsgReqReportTaskProgress& request) {
  for (const auto& task : PeopleOf(client).tasks)
    AdvanceTask(*task, request.iEventID, request.iDisireId, request.iValue);
  for (const auto& task : BountiesOf(client.Account()))
    AdvanceTask(*task, request.iEventID, request.iDisireId, request.iValue);
  const auto reply = Make<TMsgResReportTaskProgress>();
  reply->iEventID = request.iEventID;
  client.SendReply(E_MSG_ID_REPORT_TASK_PROGRESS, reply);
}

void OnRunStart(LobbyClient& client, const TMsgReqSinglePlayStart&) {
  client.Account().GetData<SoloRun>().isActive = true;
  client.SendReply(E_MSG_ID_SINGLE_PLAY_START, Make<TMsgResSinglePlayStart>());
}

void OnRunEnd(LobbyClient& client, const TMsgReqSinglePlayFinish& request) {
  if (request.bWin) {
    for (const auto& task : PeopleOf(client).tasks) AdvanceTask(*task, E_TASK_TARGET_GAME);
    for (const auto& task : BountiesOf(client.Account())) AdvanceTask(*task, E_TASK_TARGET_GAME);
  }
  client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, Make<TMsgResSinglePlayFinish>());
}

// Adds a person who doesn't know the player yet. Only the testers' panel requests that.
void OnAddNpc(LobbyClient& client, const TMsgReqAddNpc& request) {
  auto& known = PeopleOf(client).npcs;
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(request.iNpcID);
  if (!row || std::ranges::any_of(known, [&](const auto& one) { return one->iNpcID == request.iNpcID; }))
    return client.Refuse(E_MSG_ID_ADD_NPC, E_SVR_RET_UNKNOW_NPC);
  known.push_back(Make<TBaseNpcInfo>());
  known.back()->iNpcID = request.iNpcID;
  const auto reply = Make<TMsgResAddNpc>();
  reply->iNpcID = request.iNpcID;
  client.SendReply(E_MSG_ID_ADD_NPC, reply);
}

// --- gifts

void NotifyFavour(LobbyClient& client, const TBaseNpcInfo& person, int levelBefore) {
  const auto change = Make<TNotifyNpcFavorChanage>();
  change->iNpcID = person.iNpcID;
  change->iBefoLvl = levelBefore;
  change->iCurLvl = person.iLvl;
  change->iFavorCount = person.iFavor;
  const std::string bytes = change->Encoded();
  const auto item = Make<TChangeItem>();
  item->iID = person.iNpcID;
  item->iChangeCnt = person.iLvl - levelBefore;
  item->iCurCnt = person.iLvl;
  item->vecExtData.assign(bytes.begin(), bytes.end());
  client.PushChange(NotifyTYPE_Npc_Lvl, item);
}

void OnGift(LobbyClient& client, const TMsgReqUseItem& request) {
  constexpr int worth = 10;  // favour for each item
  const auto& known = PeopleOf(client).npcs;
  const auto person = std::ranges::find(known, request.iNpcID, [](const auto& one) { return one->iNpcID; });
  if (person == known.end() || request.iItemCnt < 1) return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAILED);
  TBaseNpcInfo& his = **person;
  if (!CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(his.iNpcID, his.iLvl + 1))
    return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAVOR_REACH_MAX);
  if (!client.server.ChangeItems(client.Account(), {{request.iItemId, -request.iItemCnt}}))
    return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAILED);
  const int before = his.iLvl;
  his.iFavor += worth * request.iItemCnt;
  for (;;) {
    const auto next = CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(his.iNpcID, his.iLvl + 1);
    if (!next || next->iFavor < 1 || his.iFavor < next->iFavor) break;
    his.iFavor -= next->iFavor;
    ++his.iLvl;
  }
  const auto reply = Make<TMsgResUseItem>();
  reply->iItemId = request.iItemId;
  reply->iItemCnt = request.iItemCnt;
  reply->iNpcID = his.iNpcID;
  reply->iFavor = his.iFavor;
  reply->iLvl = his.iLvl;
  client.SendReply(E_MSG_ID_USE_ITEM, reply);
  NotifyFavour(client, his, before);
}

void OnClaimAward(LobbyClient& client, const TMsgReqGetTaskInfo& request) {
  const auto& tasks = PeopleOf(client).tasks;
  const auto task = std::ranges::find(tasks, request.iTaskId, [](const auto& one) { return one->iTaskId; });
  const auto reply = Make<TMsgResDrawTaskAward>();
  const int refusal = task == tasks.end() ? int(E_SVR_RET_FAILED) : ClaimTask(client, **task, reply->vecRewards);
  if (refusal != 0) return client.Refuse(E_MSG_ID_DRAW_TASK_AWARD, refusal);
  reply->iTaskId = request.iTaskId;
  client.SendReply(E_MSG_ID_DRAW_TASK_AWARD, reply);
}

}  // namespace

void RegisterNpcTask(LobbyServer& server) {
  server.On(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, OnPeople);
  server.On(E_MSG_ID_QUERY_NPC_BASE_INFO, OnPerson);
  server.On(E_MSG_ID_GET_TASK_INFO, OnTasks);
  server.On(E_MSG_ID_ACCEPT_TASK, OnAccept);
  server.On(E_MSG_ID_REPORT_TASK_PROGRESS, OnProgress);
  server.On(E_MSG_ID_SINGLE_PLAY_START, OnRunStart);
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, OnRunEnd);
  server.On(E_MSG_ID_USE_ITEM, OnGift);
  server.On(E_MSG_ID_ADD_NPC, OnAddNpc);
  server.On(E_MSG_ID_DRAW_TASK_AWARD, OnClaimAward);
}
