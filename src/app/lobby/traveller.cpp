// The traveller of the town. The player sends her on a tour, and she comes back with an animal that lets him choose a
// reward. She also has a present for him every day.
#include "app/lobby/lobby_server.h"
#include "config/cells.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "proto/npc.h"

using enum E_MSG_ID;

namespace {

struct Traveller {  // of one account
  Ref<TTumeimeiInfo> tour;
  std::size_t animals = 0;  // the number that she has brought so far
  int64_t day = 0;          // of the client's last query
};

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

Ref<TItemInfo> CreateItem(int id, int count) {
  const auto item = Make<TItemInfo>();
  item->iItemId = id;
  item->iItemType = E_SERVER_ITEM_TYPE_BASE_ITEM;
  item->iItemCount = count;
  return item;
}

int Give(LobbyClient& client, const Records<TItemInfo>& items, bool hasWatchedAd = false) {
  std::vector<LobbyServer::Item> given;
  for (const auto& item : items) given.push_back({item->iItemId, item->iItemCount});
  return client.server.Give(client.Account(), given, hasWatchedAd);
}

Traveller& GetTraveller(LobbyClient& client) {
  constexpr int bread = 30101;
  Traveller& traveller = client.Account().GetData<Traveller>();
  if (traveller.tour) return traveller;
  traveller.tour = Make<TTumeimeiInfo>();
  traveller.tour->vecDayAward = {CreateItem(bread, 2)};
  return traveller;
}

// Takes the next animal of the table.
void BringAnimal(Traveller& traveller) {
  const auto events = DataTableMgr::Instance().GetAllAnimalTasks();
  if (events.empty()) return;
  const TAnimalTask& event = events[traveller.animals++ % events.size()];
  traveller.tour->iZoonID = event.iNpcID;
  traveller.tour->iEventID = event.iEventID;
}

void OnTour(LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
  Traveller& traveller = GetTraveller(client);
  TTumeimeiInfo& tour = *traveller.tour;
  if (tour.Status != 0 && Now() >= tour.uComeBackTM) {
    tour.Status = 0;
    BringAnimal(traveller);
  }
  // On a new day, there is a new present.
  if (std::exchange(traveller.day, LobbyServer::Today()) != LobbyServer::Today()) tour.AwardStatus = 0;
  tour.uLastRefreshTM = Now();
  const auto reply = Make<TMsgResGetTumeimeiNpcInfo>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.SendReply(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, reply);
}

void OnDispatch(LobbyClient& client, const TMsgReqDispatchTour& request) {
  constexpr int length = 60;  // s
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  if (tour.Status != 0) return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_FAILED);
  if (!client.server.ChangeItems(client.Account(), {{request.iCostItemID, -request.iCostItemCnt}}))
    return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  tour.Status = 1;
  tour.iZoonID = 0;
  tour.uTourTM = Now();
  tour.uComeBackTM = Now() + length;
  const auto reply = Make<TMsgResDispatchTour>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.SendReply(E_MSG_ID_DISPATCH_TOUR, reply);
}

void OnAnimalEvent(LobbyClient& client, const TMsgReqDoAnimalEvent& request) {
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  const auto row = CDTMgr::Instance().DT_AnimalTask.GetItemByEventID(request.iEventID);
  const std::string_view effects[] = {row ? row->sOpEffects1 : "", row ? row->sOpEffects2 : ""};
  const std::size_t choice = request.Opt - std::size_t(1);
  if (tour.iZoonID == 0 || tour.iEventID != request.iEventID || choice >= std::size(effects) ||
      effects[choice].empty()) {
    return client.Refuse(E_MSG_ID_DO_ANIMAL_EVENT, E_SVR_RET_FAILED);
  }
  const auto reply = Make<TMsgResDoAnimalEvent>();
  for (const CellItem& award : CellItems(effects[choice]))
    reply->vecRewards.push_back(CreateItem(award.id, award.count));
  if (const int refusal = Give(client, reply->vecRewards)) return client.Refuse(E_MSG_ID_DO_ANIMAL_EVENT, refusal);
  tour.iZoonID = 0;
  client.SendReply(E_MSG_ID_DO_ANIMAL_EVENT, reply);
}

void OnDayAward(LobbyClient& client, const TMsgReqGetNpcDayAward& request) {
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  if (tour.AwardStatus != 0) return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResGetNpcDayAward>();
  for (const auto& item : tour.vecDayAward)
    reply->vecRewards.push_back(CreateItem(item->iItemId, item->iItemCount * (request.bAdDouble ? 2 : 1)));
  if (const int refusal = Give(client, reply->vecRewards, request.bAdDouble))
    return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, refusal);
  tour.AwardStatus = 1;
  client.SendReply(E_MSG_ID_GET_NPC_DAY_AWARD, reply);
}

}  // namespace

void RegisterTraveller(LobbyServer& server) {
  server.On(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, OnTour);
  server.On(E_MSG_ID_DISPATCH_TOUR, OnDispatch);
  server.On(E_MSG_ID_DO_ANIMAL_EVENT, OnAnimalEvent);
  server.On(E_MSG_ID_GET_NPC_DAY_AWARD, OnDayAward);
}
