// The ranches of the lobby server, where animals grow in stages. To reach the next stage, an animal needs a meal.
#include "app/lobby/ranch.h"

#include <algorithm>
#include <set>

#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/time/time_util.h"
#include "proto/zone.h"
#include "shell/app/common_function.h"

using enum E_MSG_ID;

namespace {

// Raises animals on a ranch for each account. Growth doesn't run on a timer: Grow() works out from
// stored times what has happened since the last call, and GetRanch() and RanchOf() call it before
// a request sees the ranch. After a new animal, new fodder or a treat, the handler calls Grow()
// again, so that the reply shows the effect. Payments and gains go through the bag first, and the
// ranch changes only if that succeeded. Dung alone depends on the server's poll, which adds it
// when the day changes.
constexpr int dungItem = 204, fodderItem = 21002;

// In seconds, like sGrowTime, so that the two can be added.
int64_t Now() { return TimeUtil::GetTimestampByDataTime(DateTime::Now()); }

// --- how they grow

void BeginToGrow(Ranch::Animal& animal, const TPastureItem& row, int64_t now) {
  const auto times = CDTMgr::SpliteStrToInt(row.sGrowTime, ';');  // s, for each stage
  animal.hasEaten = true;
  // The list is indexed by the stage that begins now: with "600;1200", an animal in stage 1 waits
  // 1200 s. at() throws if the table has no time for the stage, so this isn't meant for grown
  // animals.
  animal.nextStageTime = now + times.at(std::size_t(animal.stage));
}

// A hungry animal takes its meal from the fodder store, if there is enough. now: the time of the meal.
void Eat(Ranch& ranch, Ranch::Animal& animal, int64_t now) {
  const auto row = CDTMgr::Instance().DT_PastureItem.GetItemByID(animal.kind);
  // An animal that has eaten is left alone until its next stage, so calling this again costs no
  // more fodder.
  if (!row || animal.hasEaten) return;
  const int meal = CommonFunction::ParseDropItemList(row->sFeedCost).at(std::size_t(animal.stage)).iCount;
  // There are no partial meals. With 5 in the store and a meal of 8, nothing is taken and the
  // animal stays hungry until a later call finds enough.
  if (ranch.fodder < meal) return;
  ranch.fodder -= meal;
  BeginToGrow(animal, *row, now);
}

// Brings all animals up to date.
void Grow(Ranch& ranch) {
  const int64_t now = Now();
  // The animals share one store and take turns in the order of the list. When fodder is short, an
  // earlier animal goes through all its due stages before a later one gets its first meal.
  for (Ranch::Animal& animal : ranch.animals) {
    Eat(ranch, animal, now);
    // Several stages may have passed since the last call. The loop ends when the animal is grown,
    // is hungry, or has time left in its stage.
    while (animal.hasEaten && animal.stage != EN_ANIMAL_STATUS_GROWN && animal.nextStageTime <= now) {
      ++animal.stage;
      animal.hasEaten = animal.stage == EN_ANIMAL_STATUS_GROWN;  // a grown animal never gets hungry
      // The meal counts from the end of the last stage, not from now, so time in which nobody
      // looked isn't lost. With stages of 600 s, a stage that ended at 1000 and now = 2500, the
      // next ones end at 1600, 2200 and 2800, and the last of these is still to come.
      Eat(ranch, animal, animal.nextStageTime);
    }
  }
}

Ranch& GetRanch(LobbyClient& client) {
  Ranch& ranch = client.Account().GetData<Ranch>();
  Grow(ranch);
  return ranch;
}

// A slot is a lasting number, not an index. The pointer holds only as long as no animal is added
// or removed.
Ranch::Animal* Find(Ranch& ranch, int slot) {
  const auto found = std::ranges::find(ranch.animals, slot, &Ranch::Animal::slot);
  return found == ranch.animals.end() ? nullptr : &*found;
}

Ref<TAnimalSlot> CreateAnimalInfo(const Ranch::Animal& animal) {
  const auto info = Make<TAnimalSlot>();
  info->iSlotID = animal.slot;
  info->iAnimalID = animal.kind;
  info->iAnimalStatus = animal.stage;
  info->bIsAte = animal.hasEaten;
  // hasEaten is also true for a grown animal, so the stage has to be checked as well.
  const bool isGrowing = animal.hasEaten && animal.stage != EN_ANIMAL_STATUS_GROWN;
  // The client gets the seconds that are left, not a point in time: with nextStageTime 1600 at
  // 1000, that is 600. Grow() must have run before, or a stage that is over would give a negative
  // number.
  info->uiNextStageTime = info->uiNeedRefreshTime = isGrowing ? animal.nextStageTime - Now() : 0;
  return info;
}

// --- requests

void OnQuery(LobbyClient& client, const TMsgReqQueryPastureInfo&) {
  client.SendReply(E_MSG_ID_QUERY_PASTURE_INFO, RanchOf(client.Account()));
}

void OnQueryOne(LobbyClient& client, const TMsgReqPastureQueryOne& request) {
  Ranch& ranch = GetRanch(client);
  const Ranch::Animal* const animal = Find(ranch, request.iSlotID);
  if (!animal) return client.Refuse(E_MSG_ID_PASTURE_QUERY_ONE, E_SVR_RET_ERR_INVALIDPARAM);
  const auto reply = Make<TMsgResPastureQueryOne>();
  reply->stAniMalInfo = CreateAnimalInfo(*animal);
  reply->iFodderNum = ranch.fodder;
  client.SendReply(E_MSG_ID_PASTURE_QUERY_ONE, reply);
}

void OnUpgrade(LobbyClient& client, const TMsgReqPastureUp& request) {
  Ranch& ranch = GetRanch(client);
  const auto row = CDTMgr::Instance().DT_Pasture.GetItemByID(ranch.level + 1);
  // The client has to name exactly the next level. If the same request comes twice, the second one
  // no longer fits and isn't charged.
  if (!row || request.usLevel != ranch.level + 1) return client.Refuse(E_MSG_ID_PASTURE_UP, E_SVR_RET_ERR_INVALIDPARAM);
  const auto price = LobbyServer::ParsePrice(row->sUpgradeCost);
  if (const int refusal = client.server.Pay(client.Account(), price, NotifyType_Store))
    return client.Refuse(E_MSG_ID_PASTURE_UP, refusal);
  const auto reply = Make<TMsgResPastureUp>();
  reply->usLevel = ++ranch.level;
  client.SendReply(E_MSG_ID_PASTURE_UP, reply);
}

// An egg hatches. The item's iUseItemID names the animal.
void OnGraze(LobbyClient& client, const TMsgReqPastureGraze& request) {
  Ranch& ranch = GetRanch(client);
  const auto level = CDTMgr::Instance().DT_Pasture.GetItemByID(ranch.level);
  if (!level || int(ranch.animals.size()) >= level->iMaxNum)
    return client.Refuse(E_MSG_ID_PASTURE_GRAZE, E_SVR_RET_ANIMAL_FULL);
  const auto egg = CDTMgr::Instance().DT_Item.GetItemByID(request.iAnimalID);
  // iAnimalID is the id of the egg here, not that of the animal. Both rows are checked before the
  // egg is taken, so a wrong id costs nothing.
  if (!egg || !CDTMgr::Instance().DT_PastureItem.GetItemByID(egg->iUseItemID))
    return client.Refuse(E_MSG_ID_PASTURE_GRAZE, E_SVR_RET_ERR_INVALIDPARAM);
  if (!client.server.ChangeItems(client.Account(), {{egg->iID, -1}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID_PASTURE_GRAZE, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  // lastSlot only goes up, so the slot of a reaped animal isn't used again and an old request
  // can't hit a new animal.
  ranch.animals.push_back({.slot = ++ranch.lastSlot, .kind = egg->iUseItemID});
  // Lets the new animal eat at once if there is fodder. Grow() doesn't reorder the list, so back()
  // is still this animal.
  Grow(ranch);
  const auto reply = Make<TMsgResPastureGraze>();
  reply->stAniMalInfo = CreateAnimalInfo(ranch.animals.back());
  reply->iFodderNum = ranch.fodder;
  client.SendReply(E_MSG_ID_PASTURE_GRAZE, reply);
}

// Moves fodder from the warehouse into the fodder store, at most as much as it has room for.
void OnAddFodder(LobbyClient& client, const TMsgReqPastureAddFodder& request) {
  constexpr int roomForFodder = 2004;  // a row of Global
  Ranch& ranch = GetRanch(client);
  // Without the row, the room counts as 0, and the request is refused as if the store were full.
  const int freeSpace = CDTMgr::Instance().DT_Global.Number(roomForFodder).value_or(0) - ranch.fodder;
  if (request.iNum < 1) return client.Refuse(E_MSG_ID_PASTURE_ADD_FODDER, E_SVR_RET_ERR_INVALIDPARAM);
  if (freeSpace < 1) return client.Refuse(E_MSG_ID_PASTURE_ADD_FODDER, E_SVR_RET_MAX_GRASS);
  // With room for 1000, 950 in the store and a request for 80, only 50 leave the bag.
  const int count = std::min(request.iNum, freeSpace);
  if (!client.server.ChangeItems(client.Account(), {{fodderItem, -count}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID_PASTURE_ADD_FODDER, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  ranch.fodder += count;
  // Hungry animals eat right away, so the number in the reply can be lower than what was just
  // filled in.
  Grow(ranch);
  const auto reply = Make<TMsgResPastureAddFodder>();
  reply->iFodderNum = ranch.fodder;
  client.SendReply(E_MSG_ID_PASTURE_ADD_FODDER, reply);
}

// The player feeds an animal with an item that it likes. The animal isn't hungry any more, and reaches the next stage
// earlier: sFeedEffect lists the items, and the seconds that each of them saves.
void OnFeed(LobbyClient& client, const TMsgReqPastureFeed& request) {
  Ranch& ranch = GetRanch(client);
  Ranch::Animal* const animal = Find(ranch, request.iSlotID);
  const auto row = animal ? CDTMgr::Instance().DT_PastureItem.GetItemByID(animal->kind) : nullptr;
  // A missing animal or row leads to an empty list, so these cases end in the same refusal as an
  // item that the animal doesn't like.
  const auto foods = row ? CommonFunction::ParseDropItemList(row->sFeedEffect) : std::vector<TDropItem>();
  const auto food = std::ranges::find(foods, request.iItem, &TDropItem::iID);
  // The order matters: a food can only have been found if there is an animal, so animal isn't null
  // when its stage is read.
  if (food == foods.end() || animal->stage == EN_ANIMAL_STATUS_GROWN)
    return client.Refuse(E_MSG_ID_PASTURE_FEED, E_SVR_RET_ERR_INVALIDPARAM);
  if (!client.server.ChangeItems(client.Account(), {{request.iItem, -1}}))
    return client.Refuse(E_MSG_ID_PASTURE_FEED, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  // The treat replaces the meal: the stage begins now, and the store loses no fodder.
  if (!animal->hasEaten) BeginToGrow(*animal, *row, Now());
  // Saved time isn't lost at the end of a stage. At 1500, a treat worth 300 s moves the end from
  // 1600 to 1300. Grow() then starts the next stage at 1300, if there is fodder for it.
  animal->nextStageTime -= food->iCount;
  Grow(ranch);
  const auto reply = Make<TMsgResPastureFeed>();
  reply->stAniMalInfo = CreateAnimalInfo(*animal);
  client.SendReply(E_MSG_ID_PASTURE_FEED, reply);
}

void OnPickUpDung(LobbyClient& client, const TMsgReqPasturePickupShit&) {
  Ranch& ranch = GetRanch(client);
  if (ranch.droppings < 1) return client.Refuse(E_MSG_ID_PASTURE_PICKUP_SHIT, E_SVR_RET_ERR_INVALIDPARAM);
  if (const int refusal = client.server.Give(client.Account(), {{dungItem, 1}}))
    return client.Refuse(E_MSG_ID_PASTURE_PICKUP_SHIT, refusal);
  // Only after Give() has succeeded, so that dung for which the bag has no place stays on the
  // ranch.
  --ranch.droppings;
  const auto reply = Make<TMsgResPasturePickupShit>();
  reply->usShitNum = ranch.droppings;
  client.SendReply(E_MSG_ID_PASTURE_PICKUP_SHIT, reply);
}

// The player gets what a grown animal gives, and the animal is gone.
void OnReap(LobbyClient& client, const TMsgReqPastureReap& request) {
  Ranch& ranch = GetRanch(client);
  const Ranch::Animal* const animal = Find(ranch, request.iSlotID);
  const auto row = animal ? CDTMgr::Instance().DT_PastureItem.GetItemByID(animal->kind) : nullptr;
  if (!row || animal->stage != EN_ANIMAL_STATUS_GROWN)
    return client.Refuse(E_MSG_ID_PASTURE_REAP, E_SVR_RET_ERR_INVALIDPARAM);
  const auto reply = Make<TMsgResPastureReap>();
  reply->iSlotID = request.iSlotID;
  reply->iItemID = row->iFruitID;
  // Taken from the table, and doubled on request: 3 become 6. The reply is filled before the
  // animal is erased, because the pointer is no longer valid after that.
  reply->iCount = row->iFruitNum * (request.bDouble ? 2 : 1);
  const bool hasWatchedAd = request.bDouble;
  const int refusal = client.server.Give(client.Account(), {{reply->iItemID, reply->iCount}}, hasWatchedAd);
  // On a refusal the animal stays, still grown, and can be reaped later.
  if (refusal != 0) return client.Refuse(E_MSG_ID_PASTURE_REAP, refusal);
  std::erase_if(ranch.animals, [&](const Ranch::Animal& one) { return one.slot == request.iSlotID; });
  client.SendReply(E_MSG_ID_PASTURE_REAP, reply);
}

// --- midnight: each animal leaves dung

struct Ranches {  // of the server
  int64_t day = 0;
  // A set, because an account may enter many times a day, and its animals must be counted once.
  std::set<int64_t> owners;  // accounts that have entered the game
};

void AddDungAtMidnight(LobbyServer& server) {
  Ranches& ranches = server.GetData<Ranches>();
  const int64_t today = LobbyServer::Today();
  // Stores the new day and compares the old one in a single step, so the other polls of the day
  // end here. If several days pass between two polls, dung is added once.
  if (std::exchange(ranches.day, today) == today) return;
  for (const int64_t owner : ranches.owners) {
    Ranch& ranch = server.Account(owner).GetData<Ranch>();
    // Added to what hasn't been picked up yet: 2 droppings and 3 animals make 5.
    ranch.droppings += int(ranch.animals.size());
    const auto notification = Make<TMsgZeroTimeNotify>();
    notification->iShitNum = ranch.droppings;
    server.Push(owner, E_MSG_ID_ZERO_TIME_NOTIFY, *notification);
  }
}

}  // namespace

// Takes an account instead of a client, so it works without a request. It brings the ranch up to
// date itself, which is why OnQuery() doesn't call GetRanch().
Ref<TMsgResQueryPastureInfo> RanchOf(LobbyAccount& account) {
  Ranch& ranch = account.GetData<Ranch>();
  Grow(ranch);
  const auto reply = Make<TMsgResQueryPastureInfo>();
  reply->usLevel = ranch.level;
  reply->vAnimal = std::initializer_list<Ref<TAnimalSlot>>{};  // sent even if it is empty
  for (const Ranch::Animal& animal : ranch.animals) reply->vAnimal.push_back(CreateAnimalInfo(animal));
  reply->usShitNum = ranch.droppings;
  reply->iFodderNum = ranch.fodder;
  return reply;
}

void RegisterRanch(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_PASTURE_INFO, OnQuery);
  server.On(E_MSG_ID_PASTURE_QUERY_ONE, OnQueryOne);
  server.On(E_MSG_ID_PASTURE_UP, OnUpgrade);
  server.On(E_MSG_ID_PASTURE_GRAZE, OnGraze);
  server.On(E_MSG_ID_PASTURE_ADD_FODDER, OnAddFodder);
  server.On(E_MSG_ID_PASTURE_FEED, OnFeed);
  server.On(E_MSG_ID_PASTURE_PICKUP_SHIT, OnPickUpDung);
  server.On(E_MSG_ID_PASTURE_REAP, OnReap);
  // Collects the owners that AddDungAtMidnight() goes through. The ranch of an account that hasn't
  // entered the game since the server began to collect them gets no dung.
  server.OnPlayerEnter(
      [&server](const LobbyAccount& account) { server.GetData<Ranches>().owners.insert(account.uin); });
  server.OnPoll([&server] { AddDungAtMidnight(server); });
}
