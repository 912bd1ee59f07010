// The people of the town, on the lobby server: how well they know each player, and their tasks for him.
#include "app/lobby/npc_task.h"

#include <algorithm>

#include "app/lobby/bounty.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/enums.h"
#include "proto/single_play.h"
#include "proto/zone.h"

using enum E_MSG_ID;

// Keeps the townspeople and tasks of each account, and answers the requests about them. Handlers
// reach them through PeopleOf(), which fills the record at the first use and updates the tasks at
// each call, so reading GetData<People>() directly could give an empty or outdated one. A task
// starts in the INITIALIZE state, OnAccept() moves it to PROGRESS, reports and won runs go to
// AdvanceTask(), and ClaimTask() handles the award. Bounties are stored elsewhere but get the same
// reports. Gifts are separate: they turn items into favour, and favour into levels.
People& PeopleOf(LobbyAccount& account) {
  People& people = account.GetData<People>();
  // An empty list marks an account that hasn't been set up. The handlers add people but remove
  // none, so this happens once for each account.
  if (people.npcs.empty()) {
    constexpr int townsPeople[] = {2001, 2002, 2003, 2004, 2005, 2006}, gardener = 2004, firstTasks[] = {3, 4, 5, 6};
    for (const int id : townsPeople) {
      const auto person = Make<TBaseNpcInfo>();
      person->iNpcID = id;
      person->iLvl = id == gardener ? 0 : 1;  // the level of the friendship. The gardener doesn't know the player yet
      people.npcs.push_back(person);
    }
    for (const int task : firstTasks) people.tasks.push_back(CreateTask(task));
  }
  // Outside the set-up block on purpose: what the account owns may have changed since the last
  // call.
  for (const auto& task : people.tasks) UpdateDeliveries(account, *task);
  return people;
}

namespace {

// Doesn't call itself: client.Account() is a LobbyAccount, so the overload above is chosen.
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
  // The loop leaves stBaseNpcInfo null if nobody has this id, so the reply itself shows whether
  // the person was found.
  if (!reply->stBaseNpcInfo) return client.Refuse(E_MSG_ID_QUERY_NPC_BASE_INFO, E_SVR_RET_UNKNOW_NPC);
  client.SendReply(E_MSG_ID_QUERY_NPC_BASE_INFO, reply);
}

// The state is part of the search, so that a task can't be accepted a second time: after the first
// time it is no longer in INITIALIZE. The account's list keeps owning the task.
TUserTaskInfo* FindTask(LobbyClient& client, int id, E_TASK_STATE state) {  // null: there is none in this state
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
  // Wraps the stored task again, so the reply carries the record with its new state.
  reply->stTaskInfo = Ref(task);
  client.SendReply(E_MSG_ID_ACCEPT_TASK, reply);
}

// The player has done something that counts for tasks and bounties, such as a kill.
void OnProgress(LobbyClient& client, const TMsgReqReportTaskProgress& request) {
  // Each task and bounty gets the report, and AdvanceTask() decides whether it counts. The reply
  // is the same if none of them moved.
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

// SoloRun::isActive stays true until the client requests the weapons for the town (weapon_rack.cpp), because this
// message may get lost.
void OnRunEnd(LobbyClient& client, const TMsgReqSinglePlayFinish& request) {
  // A lost run brings no progress, but it is answered in the same way.
  if (request.bWin) {
    for (const auto& task : PeopleOf(client).tasks) AdvanceTask(*task, E_TASK_TARGET_GAME);
    for (const auto& task : BountiesOf(client.Account())) AdvanceTask(*task, E_TASK_TARGET_GAME);
  }
  client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, Make<TMsgResSinglePlayFinish>());
}

// Adds a person who doesn't know the player yet. Only the testers' panel requests that.
void OnAddNpc(LobbyClient& client, const TMsgReqAddNpc& request) {
  auto& npcs = PeopleOf(client).npcs;
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(request.iNpcID);
  // Ids must be unique in the list: with two entries for one person, OnGift() would change the
  // first while OnPerson() shows the last.
  const bool isKnown = std::ranges::any_of(npcs, [&](const auto& npc) { return npc->iNpcID == request.iNpcID; });
  if (!row || isKnown) return client.Refuse(E_MSG_ID_ADD_NPC, E_SVR_RET_UNKNOW_NPC);
  npcs.push_back(Make<TBaseNpcInfo>());
  npcs.back()->iNpcID = request.iNpcID;
  const auto reply = Make<TMsgResAddNpc>();
  reply->iNpcID = request.iNpcID;
  client.SendReply(E_MSG_ID_ADD_NPC, reply);
}

// --- gifts

// Tells the client how much the person likes the player now. The details are an encoded record within the notification.
void NotifyFavour(LobbyClient& client, const TBaseNpcInfo& person, int levelBefore) {
  const auto change = Make<TNotifyNpcFavorChanage>();
  change->iNpcID = person.iNpcID;
  change->iBefoLvl = levelBefore;
  change->iCurLvl = person.iLvl;
  change->iFavorCount = person.iFavor;
  const std::string bytes = change->Encoded();
  const auto item = Make<TChangeItem>();
  item->iID = person.iNpcID;
  // From level 1 to level 3, this is 2 and iCurCnt is 3. It is 0 if the gift brought favour but no
  // new level.
  item->iChangeCnt = person.iLvl - levelBefore;
  item->iCurCnt = person.iLvl;
  item->vecExtData.assign(bytes.begin(), bytes.end());
  client.PushChange(NotifyTYPE_Npc_Lvl, item);
}

// The player gives a person items. Each item brings favour, and with enough favour the person reaches the next level.
void OnGift(LobbyClient& client, const TMsgReqUseItem& request) {
  constexpr int favourPerItem = 10;
  const auto& npcs = PeopleOf(client).npcs;
  const auto found = std::ranges::find(npcs, request.iNpcID, [](const auto& npc) { return npc->iNpcID; });
  // The count must be positive because it is negated below: a negative one would add items to the
  // bag instead of taking them.
  if (found == npcs.end() || request.iItemCnt < 1) return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAILED);
  TBaseNpcInfo& person = **found;
  // A function rather than a value, because the row depends on iLvl, which the loop below raises.
  const auto nextLevel = [&] {
    return CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(person.iNpcID, person.iLvl + 1);
  };
  // Asked before the items are taken, so that the player loses none to a person who is already at
  // the highest level.
  if (!nextLevel()) return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAVOR_REACH_MAX);
  if (!client.server.ChangeItems(client.Account(), {{request.iItemId, -request.iItemCnt}}))
    return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAILED);
  const int levelBefore = person.iLvl;
  person.iFavor += favourPerItem * request.iItemCnt;
  // One gift can bring several levels. Suppose the next two cost 50 and 40: favour 30 and a gift
  // of 5 items make 80, the first level leaves 30, and that is too little for the second. A row
  // with a price below 1 ends the climb, as it could otherwise be reached for nothing. What is
  // left counts towards the next level.
  for (auto next = nextLevel(); next && next->iFavor >= 1 && person.iFavor >= next->iFavor; next = nextLevel()) {
    person.iFavor -= next->iFavor;  // the price of the level
    ++person.iLvl;
  }
  const auto reply = Make<TMsgResUseItem>();
  reply->iItemId = request.iItemId;
  reply->iItemCnt = request.iItemCnt;
  reply->iNpcID = person.iNpcID;
  reply->iFavor = person.iFavor;
  reply->iLvl = person.iLvl;
  client.SendReply(E_MSG_ID_USE_ITEM, reply);
  // Sent even if the level is the same, since the favour has changed in either case.
  NotifyFavour(client, person, levelBefore);
}

// The request has the same type as that of OnTasks(). The message id under which it arrives tells
// them apart, and here iTaskId matters.
void OnClaimAward(LobbyClient& client, const TMsgReqGetTaskInfo& request) {
  const auto& tasks = PeopleOf(client).tasks;
  const auto task = std::ranges::find(tasks, request.iTaskId, [](const auto& one) { return one->iTaskId; });
  const auto reply = Make<TMsgResDrawTaskAward>();
  // An unknown task and a refusal by ClaimTask() become one error code, so both leave through the
  // same line. 0 means that the award was given.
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
