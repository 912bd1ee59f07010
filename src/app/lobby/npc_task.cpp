// Who lives in the town and has a task for the player, where the traveller is, and what the merchant sells.
#include <algorithm>

#include "app/lobby/lobby_server.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "proto/npc.h"
#include "proto/shop.h"
#include "proto/task.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

struct People {  // of one account
  Records<TBaseNpcInfo> known;
  Records<TUserTaskInfo> tasks;
  Ref<TTumeimeiInfo> tour = Make<TTumeimeiInfo>();
  Ref<TMsgResHHZStore> store = Make<TMsgResHHZStore>();  // the merchant's
  std::size_t offered = 0;                               // so many of his goods so far
  std::size_t animals = 0;                               // so many came with the traveller
};

// The next ones of what he has.
void Restock(People& people) {
  constexpr std::size_t shelves = 3;
  std::vector<int> goods;
  for (const TSaleItem& row : CDTMgr::Instance().DT_SaleItem.GetAllData()) {
    if (row.iSaleType == EN_SALE_TYPE_HHZ) goods.push_back(row.iID);
  }
  people.store->vecSaleID.clear();
  for (std::size_t i = 0; i < shelves && !goods.empty(); ++i) {
    people.store->vecSaleID.push_back(goods[people.offered++ % goods.size()]);
  }
}

constexpr int beans = 10;

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

Ref<TItemInfo> Items(int id, int count) {
  const auto item = Make<TItemInfo>();
  item->iItemId = id;
  item->iItemType = 2;
  item->iItemCount = count;
  return item;
}

// --- tasks

enum TaskState { Offered, Running, Finished, Claimed };
constexpr int delivery = 1005;

Ref<TUserTaskInfo> Delivery(int id, int npc, int item, int count, const Ref<TItemInfo>& award) {
  const auto desire = Make<TSimpleDesire>();
  desire->iDesireId = id;
  desire->iCommonId = delivery;
  desire->iItemId = item;
  desire->iDesireNum = count;
  if (const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item)) desire->sDesireName = row->sName;
  const auto task = Make<TUserTaskInfo>();
  task->iTaskId = id;
  task->iNpcID = npc;
  if (const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(id)) {
    task->sTaskName = row->sTaskDesc;
    task->sTaskDesc = row->sTaskTips;
  }
  task->vecDesire = {desire};
  task->vecAwardInfo = {award};
  return task;
}

// Everybody knows a new player a little.
People& PeopleOf(LobbyClient& client) {
  People& people = client.Account().Keeps<People>();
  if (!people.known.empty()) return people;
  for (const int id : {2001, 2002, 2003, 2004, 2005, 2006}) {
    const auto person = Make<TBaseNpcInfo>();
    person->iNpcID = id;
    person->iLvl = 1;
    people.known.push_back(person);
  }
  constexpr int bread = 30101, timber = 30202, trader = 2002;
  people.tasks = {Delivery(3, trader, timber, 5, Items(bread, 3))};
  people.tour->vecDayAward = {Items(bread, 2)};
  people.store->shFreeCnt = 1;
  people.store->iNextRefreshCost = 20;
  people.store->iCoinID = beans;
  Restock(people);
  return people;
}

void OnPeople(LobbyClient& client, const TMsgReqQueryAllNpcBaseInfo&) {
  const auto reply = Make<TMsgResQueryAllNpcBaseInfo>();
  reply->vecBaseNpcInfo = PeopleOf(client).known;
  client.Answer(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, reply);
}

void OnPerson(LobbyClient& client, const TMsgReqQueryNpcBaseInfo& request) {
  const auto reply = Make<TMsgResQueryNpcBaseInfo>();
  for (const auto& person : PeopleOf(client).known) {
    if (person->iNpcID == request.iNpcID) reply->stBaseNpcInfo = person;
  }
  if (!reply->stBaseNpcInfo) return client.Refuse(E_MSG_ID_QUERY_NPC_BASE_INFO, E_SVR_RET_UNKNOW_NPC);
  client.Answer(E_MSG_ID_QUERY_NPC_BASE_INFO, reply);
}

TUserTaskInfo* FindTask(LobbyClient& client, int id, TaskState state) {
  for (const auto& task : PeopleOf(client).tasks) {
    if (task->iTaskId == id && task->bTaskState == state) return task.Get();
  }
  return nullptr;
}

void OnTasks(LobbyClient& client, const TMsgReqGetTaskInfo&) {
  const auto reply = Make<TMsgResGetTaskInfo>();
  reply->vecTaskData = PeopleOf(client).tasks;
  client.Answer(E_MSG_ID_GET_TASK_INFO, reply);
}

void OnAccept(LobbyClient& client, const TMsgReqAcceptTask& request) {
  TUserTaskInfo* const task = FindTask(client, request.iTaskId, Offered);
  if (!task) return client.Refuse(E_MSG_ID_ACCEPT_TASK, E_SVR_RET_FAILED);
  task->bTaskState = Running;
  const auto reply = Make<TMsgResAcceptTask>();
  reply->stTaskInfo = Ref(task);
  client.Answer(E_MSG_ID_ACCEPT_TASK, reply);
}

void OnProgress(LobbyClient& client, const TMsgReqReportTaskProgress& request) {
  for (const auto& task : PeopleOf(client).tasks) {
    TSimpleDesire& desire = *task->vecDesire[0];
    if (task->bTaskState != Running || desire.iDesireId != request.iDisireId || desire.iCommonId == delivery) continue;
    if (++desire.iCurrentNum >= desire.iDesireNum) task->bTaskState = Finished;
  }
  const auto reply = Make<TMsgResReportTaskProgress>();
  reply->iEventID = request.iEventID;
  client.Answer(E_MSG_ID_REPORT_TASK_PROGRESS, reply);
}

// What is delivered is taken now.
void OnAward(LobbyClient& client, const TMsgReqGetTaskInfo& request) {
  TUserTaskInfo* task = FindTask(client, request.iTaskId, Finished);
  if (!task) {
    task = FindTask(client, request.iTaskId, Running);
    const TSimpleDesire* const desire = task ? task->vecDesire[0].Get() : nullptr;
    if (!desire || desire->iCommonId != delivery ||
        !client.server.Change(client.Account(), {{desire->iItemId, -desire->iDesireNum}})) {
      return client.Refuse(E_MSG_ID_DRAW_TASK_AWARD, E_SVR_RET_FAILED);
    }
  }
  task->bTaskState = Claimed;
  const auto reply = Make<TMsgResDrawTaskAward>();
  reply->iTaskId = task->iTaskId;
  reply->vecRewards = task->vecAwardInfo;
  for (const auto& item : task->vecAwardInfo) {
    client.server.Change(client.Account(), {{int(item->iItemId), int(item->iItemCount)}});
  }
  client.Answer(E_MSG_ID_DRAW_TASK_AWARD, reply);
}

// Each time another animal comes home with her.
void BringAnimal(People& people) {
  const auto events = DataTableMgr::Instance().GetAllAnimalTasks();
  if (events.empty()) return;
  const TAnimalTask& event = events[people.animals++ % events.size()];
  people.tour->iZoonID = event.iNpcID;
  people.tour->iEventID = event.iEventID;
}

void OnTour(LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
  People& people = PeopleOf(client);
  TTumeimeiInfo& tour = *people.tour;
  if (tour.Status != 0 && Now() >= tour.uComeBackTM) {
    tour.Status = 0;
    BringAnimal(people);
  }
  constexpr int64_t day = 86400;
  if (std::exchange(tour.uLastRefreshTM, Now()) / day != Now() / day) tour.AwardStatus = 0;
  const auto reply = Make<TMsgResGetTumeimeiNpcInfo>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.Answer(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, reply);
}

void OnDispatch(LobbyClient& client, const TMsgReqDispatchTour& request) {
  constexpr int length = 60;  // s
  TTumeimeiInfo& tour = *PeopleOf(client).tour;
  if (tour.Status != 0 || !client.server.Change(client.Account(), {{request.iCostItemID, -request.iCostItemCnt}})) {
    return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_FAILED);
  }
  tour.Status = 1;
  tour.iZoonID = 0;
  tour.uTourTM = Now();
  tour.uComeBackTM = Now() + length;
  const auto reply = Make<TMsgResDispatchTour>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.Answer(E_MSG_ID_DISPATCH_TOUR, reply);
}

void OnAnimalEvent(LobbyClient& client, const TMsgReqDoAnimalEvent& request) {
  TTumeimeiInfo& tour = *PeopleOf(client).tour;
  const auto row = CDTMgr::Instance().DT_AnimalTask.GetItemByEventID(request.iEventID);
  const std::string_view effects[] = {row ? row->sOpEffects1 : "", row ? row->sOpEffects2 : ""};
  const std::size_t choice = request.Opt - std::size_t(1);
  if (tour.iZoonID == 0 || tour.iEventID != request.iEventID || choice >= std::size(effects) ||
      effects[choice].empty()) {
    return client.Refuse(E_MSG_ID_DO_ANIMAL_EVENT, E_SVR_RET_FAILED);
  }
  const auto reply = Make<TMsgResDoAnimalEvent>();
  for (const std::string& award : CDTMgr::SpliteStrToString(effects[choice], '|')) {
    const auto fields = CDTMgr::SpliteStrToInt(award, ';');  // type, item, count
    client.server.Change(client.Account(), {{fields.at(1), fields.at(2)}});
    reply->vecRewards.push_back(Items(fields[1], fields[2]));
  }
  tour.iZoonID = 0;
  client.Answer(E_MSG_ID_DO_ANIMAL_EVENT, reply);
}

void OnDayAward(LobbyClient& client, const TMsgReqGetNpcDayAward& request) {
  TTumeimeiInfo& tour = *PeopleOf(client).tour;
  if (std::exchange(tour.AwardStatus, 1) != 0) return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResGetNpcDayAward>();
  for (const auto& item : tour.vecDayAward) {
    const auto given = Items(int(item->iItemId), int(item->iItemCount) * (request.bAdDouble ? 2 : 1));
    client.server.Change(client.Account(), {{int(given->iItemId), int(given->iItemCount)}});
    reply->vecRewards.push_back(given);
  }
  client.Answer(E_MSG_ID_GET_NPC_DAY_AWARD, reply);
}

void OnStore(LobbyClient& client, const TMsgReqHHZStore&) { client.Answer(E_MSG_ID_HHZ_STORE, PeopleOf(client).store); }

void OnRestock(LobbyClient& client, const TMsgReqHHZStoreRefresh& request) {
  People& people = PeopleOf(client);
  TMsgResHHZStore& store = *people.store;
  if (!request.bAdFree && store.shFreeCnt > 0) {
    --store.shFreeCnt;
  } else if (!request.bAdFree && !client.server.Change(client.Account(), {{store.iCoinID, -store.iNextRefreshCost}})) {
    return client.Refuse(E_MSG_ID_HHZ_STORE_REFRESH, E_SVR_RET_LUMO_BEAN_NOT_ENOUGH);
  }
  Restock(people);
  const auto reply = Make<TMsgResHHZStoreRefresh>();
  reply->stPanel = people.store;
  client.Answer(E_MSG_ID_HHZ_STORE_REFRESH, reply);
}

}  // namespace

bool MerchantOffers(LobbyClient& client, int sale) {
  const auto& sales = PeopleOf(client).store->vecSaleID;
  return std::ranges::find(sales, sale) != sales.end();
}

// He has one of each. The client looks at his shelves again whenever it hears of him.
void TakeFromMerchant(LobbyClient& client, int sale) {
  std::ranges::replace(PeopleOf(client).store->vecSaleID, sale, 0);
  constexpr int merchant = 2005, people = 16;
  const auto news = Make<TMsgChangeNotify>();
  news->astChangeTypeList.push_back(Make<TChangeTypeInfo>());
  news->astChangeTypeList[0]->usType = people;
  news->astChangeTypeList[0]->astChangeItemlist.push_back(Make<TChangeItem>());
  news->astChangeTypeList[0]->astChangeItemlist[0]->iID = merchant;
  client.Push(E_MSG_ID_CHANGE_NOTIFY, *news);
}

void ListNpcTask(LobbyServer& server) {
  server.On(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, OnPeople);
  server.On(E_MSG_ID_QUERY_NPC_BASE_INFO, OnPerson);
  server.On(E_MSG_ID_GET_TASK_INFO, OnTasks);
  server.On(E_MSG_ID_ACCEPT_TASK, OnAccept);
  server.On(E_MSG_ID_REPORT_TASK_PROGRESS, OnProgress);
  server.On(E_MSG_ID_DRAW_TASK_AWARD, OnAward);
  server.On(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, OnTour);
  server.On(E_MSG_ID_DISPATCH_TOUR, OnDispatch);
  server.On(E_MSG_ID_DO_ANIMAL_EVENT, OnAnimalEvent);
  server.On(E_MSG_ID_GET_NPC_DAY_AWARD, OnDayAward);
  server.On(E_MSG_ID_HHZ_STORE, OnStore);
  server.On(E_MSG_ID_HHZ_STORE_REFRESH, OnRestock);
}
