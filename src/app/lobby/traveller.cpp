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

constexpr uint8_t inTown = 0, onTour = 1;         // values of TTumeimeiInfo::Status
constexpr uint8_t notClaimed = 0, isClaimed = 1;  // values of TTumeimeiInfo::AwardStatus, for the daily present

struct Traveller {  // of one account
  Ref<TTumeimeiInfo> tour;
  std::size_t animalCount = 0;  // the animals that she has brought so far
  int64_t lastQueryDay = 0;
};

int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

Ref<TItemInfo> CreateItem(int id, int count) {
  const auto item = Make<TItemInfo>();
  item->iItemId = id;
  item->iItemType = E_SERVER_ITEM_TYPE_BASE_ITEM;
  item->iItemCount = count;
  return item;
}

// Returns 0, or an error code.
int GiveItems(LobbyClient& client, const Records<TItemInfo>& records, bool hasWatchedAd = false) {
  std::vector<LobbyServer::Item> items;
  for (const auto& record : records) items.push_back({record->iItemId, record->iItemCount});
  return client.server.Give(client.Account(), items, hasWatchedAd);
}

Traveller& GetTraveller(LobbyClient& client) {
  constexpr int bread = 30101;
  Traveller& traveller = client.Account().GetData<Traveller>();
  if (traveller.tour) return traveller;
  traveller.tour = Make<TTumeimeiInfo>();
  traveller.tour->vecDayAward = {CreateItem(bread, 2)};
  return traveller;
}

// The next animal of the table comes with her. After the last one, the first one comes again.
void BringAnimal(Traveller& traveller) {
  const auto events = DataTableMgr::Instance().GetAllAnimalTasks();
  if (events.empty()) return;
  const TAnimalTask& event = events[traveller.animalCount++ % events.size()];
  traveller.tour->iZoonID = event.iNpcID;
  traveller.tour->iEventID = event.iEventID;
}

void OnTour(LobbyClient& client, const TMsgReqGetTumeimeiNpcInfo&) {
  Traveller& traveller = GetTraveller(client);
  TTumeimeiInfo& tour = *traveller.tour;
  if (tour.Status != inTown && Now() >= tour.uComeBackTM) {
    tour.Status = inTown;
    BringAnimal(traveller);
  }
  const int64_t today = LobbyServer::Today();
  if (std::exchange(traveller.lastQueryDay, today) != today) tour.AwardStatus = notClaimed;
  tour.uLastRefreshTM = Now();
  const auto reply = Make<TMsgResGetTumeimeiNpcInfo>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.SendReply(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, reply);
}

void OnDispatch(LobbyClient& client, const TMsgReqDispatchTour& request) {
  constexpr int tourSeconds = 60;
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  if (tour.Status != inTown) return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_FAILED);
  if (request.iCostItemCnt < 1) return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_ERR_INVALIDPARAM);
  if (!client.server.ChangeItems(client.Account(), {{request.iCostItemID, -request.iCostItemCnt}}))
    return client.Refuse(E_MSG_ID_DISPATCH_TOUR, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  tour.Status = onTour;
  tour.iZoonID = 0;  // the last animal leaves
  tour.uTourTM = Now();
  tour.uComeBackTM = Now() + tourSeconds;
  const auto reply = Make<TMsgResDispatchTour>();
  reply->stTumeimeiInfo = Ref(&tour);
  client.SendReply(E_MSG_ID_DISPATCH_TOUR, reply);
}

// The player chooses one of the two rewards that the animal offers.
void OnAnimalEvent(LobbyClient& client, const TMsgReqDoAnimalEvent& request) {
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  const auto row = CDTMgr::Instance().DT_AnimalTask.GetItemByEventID(request.iEventID);
  std::string_view chosenReward;  // a cell
  if (row && request.Opt == 1) chosenReward = row->sOpEffects1;
  if (row && request.Opt == 2) chosenReward = row->sOpEffects2;
  const bool isHere = tour.iZoonID != 0 && tour.iEventID == request.iEventID;
  if (!isHere || chosenReward.empty()) return client.Refuse(E_MSG_ID_DO_ANIMAL_EVENT, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResDoAnimalEvent>();
  for (const CellItem& award : CellItems(chosenReward)) reply->vecRewards.push_back(CreateItem(award.id, award.count));
  if (const int refusal = GiveItems(client, reply->vecRewards)) return client.Refuse(E_MSG_ID_DO_ANIMAL_EVENT, refusal);
  tour.iZoonID = 0;
  client.SendReply(E_MSG_ID_DO_ANIMAL_EVENT, reply);
}

void OnDayAward(LobbyClient& client, const TMsgReqGetNpcDayAward& request) {
  TTumeimeiInfo& tour = *GetTraveller(client).tour;
  if (tour.AwardStatus == isClaimed) return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, E_SVR_RET_FAILED);
  const auto reply = Make<TMsgResGetNpcDayAward>();
  const int times = request.bAdDouble ? 2 : 1;
  for (const auto& item : tour.vecDayAward)
    reply->vecRewards.push_back(CreateItem(item->iItemId, item->iItemCount * times));
  if (const int refusal = GiveItems(client, reply->vecRewards, request.bAdDouble))
    return client.Refuse(E_MSG_ID_GET_NPC_DAY_AWARD, refusal);
  tour.AwardStatus = isClaimed;
  client.SendReply(E_MSG_ID_GET_NPC_DAY_AWARD, reply);
}

}  // namespace

void RegisterTraveller(LobbyServer& server) {
  server.On(E_MSG_ID_GET_TUMEIMEI_NPC_INFO, OnTour);
  server.On(E_MSG_ID_DISPATCH_TOUR, OnDispatch);
  server.On(E_MSG_ID_DO_ANIMAL_EVENT, OnAnimalEvent);
  server.On(E_MSG_ID_GET_NPC_DAY_AWARD, OnDayAward);
}
