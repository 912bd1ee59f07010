// The traveller of the town: how long she is away, whom she brings along, and what she has for the player each day.
#include "app/lobby/lobby_server.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "proto/npc.h"

using enum E_MSG_ID;

namespace {

struct Traveller {  // of one account
  Ref<TTumeimeiInfo> tour;
  std::size_t animals = 0;  // so many came with her
  int64_t day = 0;          // of the last look
};

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

Ref<TItemInfo> Items(int id, int count) {
  const auto item = Make<TItemInfo>();
  item->iItemId = id;
  item->iItemType = 2;
  item->iItemCount = count;
  return item;
}

Traveller& Of(LobbyClient& client) {
  constexpr int bread = 30101;
  Traveller& traveller = client.Account().Keeps<Traveller>();
  if (traveller.tour) return traveller;
  traveller.tour = Make<TTumeimeiInfo>();
  traveller.tour->vecDayAward = {Items(bread, 2)};
  return traveller;
}

// Each time another animal comes home with her.
void BringAnimal(Traveller& traveller) {
  const auto events = DataTableMgr::Instance().GetAllAnimalTasks();
  if (events.empty()) return;
  const TAnimalTask& event = events[traveller.animals++ % events.size()];
  traveller.tour->iZoonID = event.iNpcID;
  traveller.tour->iEventID = event.iEventID;
}

void OnTour(LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
  Traveller& traveller = Of(client);
  TTumeimeiInfo& tour = *traveller.tour;
  if (tour.Status != 0 && Now() >= tour.uComeBackTM) {
    tour.Status = 0;
    BringAnimal(traveller);
  }
  if (std::exchange(traveller.day, LobbyServer::Today()) != LobbyServer::Today()) tour.AwardStatus = 0;
  tour.uLastRefreshTM = Now();
  const auto reply = Make<TMsgResGetTumeimeiNpcInfo>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.Answer(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, reply);
}

void OnDispatch(LobbyClient& client, const TMsgReqDispatchTour& request) {
  constexpr int length = 60;  // s
  TTumeimeiInfo& tour = *Of(client).tour;
  if (tour.Status != 0) return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_FAILED);
  if (!client.server.Change(client.Account(), {{request.iCostItemID, -request.iCostItemCnt}}))
    return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  tour.Status = 1;
  tour.iZoonID = 0;
  tour.uTourTM = Now();
  tour.uComeBackTM = Now() + length;
  const auto reply = Make<TMsgResDispatchTour>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.Answer(E_MSG_ID_DISPATCH_TOUR, reply);
}

void OnAnimalEvent(LobbyClient& client, const TMsgReqDoAnimalEvent& request) {
  TTumeimeiInfo& tour = *Of(client).tour;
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
    client.server.Give(client.Account(), {{fields.at(1), fields.at(2)}});
    reply->vecRewards.push_back(Items(fields[1], fields[2]));
  }
  tour.iZoonID = 0;
  client.Answer(E_MSG_ID_DO_ANIMAL_EVENT, reply);
}

void OnDayAward(LobbyClient& client, const TMsgReqGetNpcDayAward& request) {
  TTumeimeiInfo& tour = *Of(client).tour;
  if (std::exchange(tour.AwardStatus, 1) != 0) return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResGetNpcDayAward>();
  for (const auto& item : tour.vecDayAward) {
    const auto given = Items(int(item->iItemId), int(item->iItemCount) * (request.bAdDouble ? 2 : 1));
    client.server.Give(client.Account(), {{int(given->iItemId), int(given->iItemCount)}});
    reply->vecRewards.push_back(given);
  }
  client.Answer(E_MSG_ID_GET_NPC_DAY_AWARD, reply);
}

}  // namespace

void ListTraveller(LobbyServer& server) {
  server.On(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, OnTour);
  server.On(E_MSG_ID_DISPATCH_TOUR, OnDispatch);
  server.On(E_MSG_ID_DO_ANIMAL_EVENT, OnAnimalEvent);
  server.On(E_MSG_ID_GET_NPC_DAY_AWARD, OnDayAward);
}
