// The farms of the lobby server. Crops grow by the clock, also while the player is away.
#include "app/lobby/farm.h"

#include <algorithm>
#include <array>

#include "app/lobby/achievement.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "lobby/farm/farm_module.h"
#include "platform/date_time.h"

using enum E_MSG_ID;

namespace {

struct Soil {                 // a plot
  int plant = 0;              // the seed's item id; 0: nothing grows here
  std::size_t stage = 0;      // finished stages of growth
  int64_t nextStageTime = 0;  // when the next one is finished, in Unix seconds
  bool isFertilised = false;
  int growthPercent = 0;  // how much faster it grows, thanks to the trophies that the player had when he sowed it
};

struct Farm {  // of one account
  int unlockedCount = 3;
  std::array<Soil, Farm_Module::MaxSoildNum> soils;
  // id: from 1 on. Returns null for a locked plot, or if there is none.
  Soil* Find(int id) { return id >= 1 && id <= unlockedCount ? &soils[std::size_t(id - 1)] : nullptr; }
};
Farm& GetFarm(LobbyClient& client) { return client.Account().GetData<Farm>(); }

int64_t Now() { return DateTime::UtcNow().ticks / DateTime::ticksPerSecond; }

// How a plot's plant grows, from the tables.
struct Crop {
  explicit Crop(const Soil& soil) : row(CDTMgr::Instance().DT_FarmItem.GetItemByID(soil.plant)) {
    if (!row) return;
    stages = CDTMgr::SpliteStrToInt(row->sGrowStage, ';');
    times = CDTMgr::SpliteStrToInt(row->sGrowTime, ';');
  }
  Row<TFarmItem> row;       // null: the tables don't have this plant
  std::vector<int> stages;  // an EN_PLANT_STATUS after each stage, from a cell like "1;2;3"
  std::vector<int> times;   // s: the length of each stage
  bool IsRipe(const Soil& soil) const { return soil.plant != 0 && soil.stage >= stages.size(); }
  int StageSeconds(std::size_t stage, const Soil& soil) const {
    return times[stage] * 100 / std::max(100 + soil.growthPercent, 1);  // at least 1 % of the usual speed
  }
};

// A bonus that all trophies of the player bring together, in percent if its kind ends with "%".
int TrophyBonus(LobbyAccount& account, std::string_view kind) {
  int sum = 0;
  for (const auto& trophy : MuseumOf(account)->vCupList) {
    const auto row = CDTMgr::Instance().DT_Cup.GetItemByID(trophy->iCupID);
    const GoodData bonus = row ? CDT_Goods_Goods::GetGoodData(row->sValue) : GoodData();
    if (bonus.goodType == kind) sum += int(bonus.percent ? bonus.value / 100 : bonus.value);  // 100 are 1 %
  }
  return sum;
}

// Brings a plot up to date. Newer tables may lack its crop, or have fewer stages.
void Grow(Soil& soil) {
  if (soil.plant == 0) return;
  const Crop crop(soil);
  if (crop.stages.empty()) {
    soil = {};
    return;
  }
  soil.stage = std::min(soil.stage, crop.stages.size());
  while (!crop.IsRipe(soil) && soil.nextStageTime <= Now()) {
    if (++soil.stage < crop.times.size()) soil.nextStageTime += crop.StageSeconds(soil.stage, soil);
  }
}

Ref<TSoilInfo> CreateSoilInfo(Farm& farm, int id) {
  const auto record = Make<TSoilInfo>();
  record->iSoilID = id;
  Soil* const soil = farm.Find(id);
  if (!soil) {
    record->iStatus = id == farm.unlockedCount + 1 ? EN_SOIL_STATUS_CAN_UNLOCK : EN_SOIL_STATUS_LOCK;
    return record;
  }
  Grow(*soil);
  if (soil->plant == 0) return record;
  const Crop crop(*soil);
  record->iPlantID = soil->plant;
  record->iPlantStatus = soil->stage == 0 ? int(EN_PLANT_STATUS_SEED) : crop.stages[soil->stage - 1];
  record->iStatus = soil->isFertilised ? EN_SOIL_STATUS_HUAFEI : EN_SOIL_STATUS_USEING;
  if (crop.IsRipe(*soil))
    record->iStatus = EN_SOIL_STATUS_GROWN;
  else
    record->uiNextStageTime = std::max<int64_t>(soil->nextStageTime - Now(), 0);
  return record;
}

template <class Reply>
void ReplyWithSoil(LobbyClient& client, E_MSG_ID id, int soil) {
  const auto reply = Make<Reply>();
  reply->stSoilInfo = CreateSoilInfo(GetFarm(client), soil);
  client.SendReply(id, reply);
}

void OnQuery(LobbyClient& client, const TMsgReqQueryFarmInfo&) {
  client.SendReply(E_MSG_ID_QUERY_FARM_INFO, FarmOf(client.Account()));
}

void OnQueryOne(LobbyClient& client, const TMsgReqQueryOneFarm& request) {
  ReplyWithSoil<TMsgRspQueryOneFarm>(client, E_MSG_ID_QUERY_ONE_FARM, request.iSoilID);
}

void OnPlant(LobbyClient& client, const TMsgReqFarming& request) {
  Soil* const soil = GetFarm(client).Find(request.iSoilID);
  if (!soil) return client.Refuse(E_MSG_ID_FARMING, E_SVR_RET_FARM_SOIL_LOCK);
  if (soil->plant != 0) return client.Refuse(E_MSG_ID_FARMING, E_SVR_RET_FARM_SOIL_USEING);
  const Soil newSoil{.plant = request.iPlantID, .growthPercent = TrophyBonus(client.Account(), "GrowSpeed%")};
  const Crop crop(newSoil);
  if (crop.times.empty()) return client.Refuse(E_MSG_ID_FARMING, E_SVR_RET_ERR_INVALIDPARAM);
  if (!client.server.ChangeItems(client.Account(), {{request.iPlantID, -1}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID_FARMING, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  *soil = newSoil;
  soil->nextStageTime = Now() + crop.StageSeconds(0, newSoil);
  ReplyWithSoil<TMsgRspFarming>(client, E_MSG_ID_FARMING, request.iSoilID);
}

void OnUproot(LobbyClient& client, const TMsgReqUproot& request) {
  Soil* const soil = GetFarm(client).Find(request.iSoilID);
  if (!soil) return client.Refuse(E_MSG_ID_FARM_UPROOT, E_SVR_RET_FARM_SOIL_LOCK);
  if (soil->plant == 0) return client.Refuse(E_MSG_ID_FARM_UPROOT, E_SVR_RET_ERR_INVALIDPARAM);
  Grow(*soil);
  if (!Crop(*soil).IsRipe(*soil)) *soil = {};  // a ripe crop stays: the player didn't know yet that he can harvest it
  ReplyWithSoil<TMsgRspUproot>(client, E_MSG_ID_FARM_UPROOT, request.iSoilID);
}

// Halves the time that is left until the next stage. Works once for each crop.
void OnFertilise(LobbyClient& client, const TMsgReqFarmSF& request) {
  constexpr int fertiliser = 5;  // a TItem::iUseType
  Soil* const soil = GetFarm(client).Find(request.iSoilID);
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(request.iHFID);
  if (!soil || !item || item->iUseType != fertiliser)
    return client.Refuse(E_MSG_ID_FARM_SHIFEI, E_SVR_RET_ERR_INVALIDPARAM);
  Grow(*soil);
  if (soil->plant == 0 || soil->isFertilised || Crop(*soil).IsRipe(*soil))
    return client.Refuse(E_MSG_ID_FARM_SHIFEI, E_SVR_RET_ERR_INVALIDPARAM);
  if (!client.server.ChangeItems(client.Account(), {{request.iHFID, -1}}))
    return client.Refuse(E_MSG_ID_FARM_SHIFEI, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  soil->isFertilised = true;
  soil->nextStageTime -= (soil->nextStageTime - Now()) / 2;
  ReplyWithSoil<TMsgRspFarmSF>(client, E_MSG_ID_FARM_SHIFEI, request.iSoilID);
}

void OnUnlock(LobbyClient& client, const TMsgReqFarmUnlock&) {
  Farm& farm = GetFarm(client);
  const auto row = CDTMgr::Instance().DT_Farm.GetItemByID(farm.unlockedCount + 1);
  if (!row || farm.unlockedCount == int(farm.soils.size()))
    return client.Refuse(E_MSG_ID_FARM_UNLOCK, E_SVR_RET_ERR_INVALIDPARAM);
  const auto price = LobbyServer::ParsePrice(row->sUnlockCost);
  if (const int refusal = client.server.Pay(client.Account(), price, NotifyType_Store))
    return client.Refuse(E_MSG_ID_FARM_UNLOCK, refusal);
  ReplyWithSoil<TMsgRspFarmUnlock>(client, E_MSG_ID_FARM_UNLOCK, ++farm.unlockedCount);
}

void OnHarvest(LobbyClient& client, const TMsgReqFarmGet& request) {
  Farm& farm = GetFarm(client);
  Soil* const soil = farm.Find(request.iSoilID);
  if (soil) Grow(*soil);
  if (!soil || !Crop(*soil).IsRipe(*soil)) return client.Refuse(E_MSG_ID_FARM_GET, E_SVR_RET_ERR_INVALIDPARAM);
  const auto crop = Crop(*soil).row;
  const auto reply = Make<TMsgRspFarmGet>();
  reply->iFruitID = crop->iFruitID;
  const int fruits = std::max(crop->iFruitNum + TrophyBonus(client.Account(), "FruitNum"), 1);
  reply->iGetNum = fruits * (request.bDouble ? 2 : 1);
  const bool hasWatchedAd = request.bDouble;
  const int refusal = client.server.Give(client.Account(), {{reply->iFruitID, reply->iGetNum}}, hasWatchedAd);
  if (refusal != 0) return client.Refuse(E_MSG_ID_FARM_GET, refusal);
  *soil = {};
  reply->stSoilInfo = CreateSoilInfo(farm, request.iSoilID);
  client.SendReply(E_MSG_ID_FARM_GET, reply);
}

}  // namespace

Ref<TMsgRspQueryFarmInfo> FarmOf(LobbyAccount& account) {
  Farm& farm = account.GetData<Farm>();
  const auto reply = Make<TMsgRspQueryFarmInfo>();
  reply->usUnlockFarmNum = farm.unlockedCount;
  for (int id = 1; id <= int(farm.soils.size()); ++id) reply->vSoilList.push_back(CreateSoilInfo(farm, id));
  return reply;
}

void RegisterFarm(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_FARM_INFO, OnQuery);
  server.On(E_MSG_ID_QUERY_ONE_FARM, OnQueryOne);
  server.On(E_MSG_ID_FARMING, OnPlant);
  server.On(E_MSG_ID_FARM_UPROOT, OnUproot);
  server.On(E_MSG_ID_FARM_SHIFEI, OnFertilise);
  server.On(E_MSG_ID_FARM_UNLOCK, OnUnlock);
  server.On(E_MSG_ID_FARM_GET, OnHarvest);
}
