// Who lives in the town and has a task for the player, where the traveller is, and what the merchant sells.
#include <algorithm>

#include "app/lobby/bounty.h"
#include "app/lobby/lobby_server.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "proto/npc.h"
#include "proto/shop.h"
#include "proto/single_play.h"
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

// Everybody but the gardener knows a new player a little.
People& PeopleOf(LobbyClient& client) {
  constexpr int gardener = 2004;
  People& people = client.Account().Keeps<People>();
  if (!people.known.empty()) return people;
  for (const int id : {2001, 2002, 2003, 2004, 2005, 2006}) {
    const auto person = Make<TBaseNpcInfo>();
    person->iNpcID = id;
    person->iLvl = id == gardener ? 0 : 1;
    people.known.push_back(person);
  }
  constexpr int bread = 30101;
  for (const int task : {3, 4, 5, 6}) people.tasks.push_back(TaskOf(task));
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
  for (const auto& task : PeopleOf(client).tasks) Advance(*task, request.iEventID, request.iDisireId, request.iValue);
  for (const auto& task : BountiesOf(client.Account()))
    Advance(*task, request.iEventID, request.iDisireId, request.iValue);
  const auto reply = Make<TMsgResReportTaskProgress>();
  reply->iEventID = request.iEventID;
  client.Answer(E_MSG_ID_REPORT_TASK_PROGRESS, reply);
}

void OnRun(LobbyClient& client, const TMsgReqSinglePlayFinish& request) {
  if (request.bWin) {
    for (const auto& task : PeopleOf(client).tasks) Advance(*task, WinAlone);
    for (const auto& task : BountiesOf(client.Account())) Advance(*task, WinAlone);
  }
  client.Answer(E_MSG_ID_SINGLE_PLAY_FINISH, Make<TMsgResSinglePlayFinish>());
}

// Somebody new comes to know the player.
void OnAdd(LobbyClient& client, const TMsgReqAddNpc& request) {
  auto& known = PeopleOf(client).known;
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(request.iNpcID);
  if (!row || std::ranges::any_of(known, [&](const auto& one) { return one->iNpcID == request.iNpcID; }))
    return client.Refuse(E_MSG_ID_ADD_NPC, E_SVR_RET_UNKNOW_NPC);
  known.push_back(Make<TBaseNpcInfo>());
  known.back()->iNpcID = request.iNpcID;
  const auto reply = Make<TMsgResAddNpc>();
  reply->iNpcID = request.iNpcID;
  client.Answer(E_MSG_ID_ADD_NPC, reply);
}

// --- gifts

void TellFavour(LobbyClient& client, const TBaseNpcInfo& person, int levelBefore) {
  constexpr int favour = 16;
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
  const auto kind = Make<TChangeTypeInfo>();
  kind->usType = favour;
  kind->astChangeItemlist = {item};
  TMsgChangeNotify news;
  news.astChangeTypeList = {kind};
  client.Push(E_MSG_ID_CHANGE_NOTIFY, news);
}

void OnGift(LobbyClient& client, const TMsgReqUseItem& request) {
  constexpr int worth = 10;  // of favour, each
  const auto& known = PeopleOf(client).known;
  const auto person = std::ranges::find(known, request.iNpcID, [](const auto& one) { return one->iNpcID; });
  if (person == known.end() || request.iItemCnt < 1 ||
      !client.server.Change(client.Account(), {{request.iItemId, -request.iItemCnt}}))
    return client.Refuse(E_MSG_ID_USE_ITEM, E_SVR_RET_FAILED);
  TBaseNpcInfo& his = **person;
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
  client.Answer(E_MSG_ID_USE_ITEM, reply);
  TellFavour(client, his, before);
}

void OnAward(LobbyClient& client, const TMsgReqGetTaskInfo& request) {
  const auto& tasks = PeopleOf(client).tasks;
  const auto task = std::ranges::find(tasks, request.iTaskId, [](const auto& one) { return one->iTaskId; });
  const auto given = task == tasks.end() ? std::nullopt : Claim(client, **task);
  if (!given) return client.Refuse(E_MSG_ID_DRAW_TASK_AWARD, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResDrawTaskAward>();
  reply->iTaskId = request.iTaskId;
  reply->vecRewards = *given;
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
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, OnRun);
  server.On(E_MSG_ID_USE_ITEM, OnGift);
  server.On(E_MSG_ID_ADD_NPC, OnAdd);
  server.On(E_MSG_ID_DRAW_TASK_AWARD, OnAward);
  server.On(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, OnTour);
  server.On(E_MSG_ID_DISPATCH_TOUR, OnDispatch);
  server.On(E_MSG_ID_DO_ANIMAL_EVENT, OnAnimalEvent);
  server.On(E_MSG_ID_GET_NPC_DAY_AWARD, OnDayAward);
  server.On(E_MSG_ID_HHZ_STORE, OnStore);
  server.On(E_MSG_ID_HHZ_STORE_REFRESH, OnRestock);
}
