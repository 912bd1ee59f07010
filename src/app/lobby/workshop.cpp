// An account's workshops. The player raises their levels, unlocks formulas, and makes items.
#include <algorithm>
#include <array>

#include "app/lobby/weapon_rack.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/weapon.h"

using enum E_MSG_ID;

namespace {

struct Workshops {  // of one account
  struct Workshop {
    int level = 0;
    std::vector<int64_t> unlocked;  // formulas, by the item that they make
  };
  std::array<Workshop, E_WORKSHOP_TYPE_MAX> all;  // by type: tools, the smithy, and the kitchen
};

// Null: there is no workshop of this type.
Workshops::Workshop* FindWorkshop(LobbyClient& client, int type) {
  auto& all = client.Account().GetData<Workshops>().all;
  return type >= 0 && type < E_WORKSHOP_TYPE_MAX ? &all[std::size_t(type)] : nullptr;
}

void OnInfo(LobbyClient& client, const TMsgReqGetWorkshopInfo&) {
  const auto reply = Make<TMsgResGetWorkshopInfo>();
  for (int16_t type = 0; type < E_WORKSHOP_TYPE_MAX; ++type) {
    const auto info = Make<TWorkshopInfo>();
    info->shType = type;
    info->shLevel = int16_t(FindWorkshop(client, type)->level);
    info->vUnlock = FindWorkshop(client, type)->unlocked;
    reply->vWorkshopList.push_back(info);
  }
  client.SendReply(E_MSG_ID_GET_WORKSHOP_INFO, reply);
}

void OnUpgrade(LobbyClient& client, const TMsgReqWorkshopUpLevel& request) {
  Workshops::Workshop* const shop = FindWorkshop(client, request.shType);
  const auto row = CDTMgr::Instance().DT_Workshop.GetItemByID(request.shType, request.shLevel);
  if (!shop || !row || request.shLevel != shop->level + 1)
    return client.Refuse(E_MSG_ID_WORKSHOP_UP_LEVEL, E_SVR_RET_ERR_INVALIDPARAM);
  const auto price = LobbyServer::ParsePrice(row->sUpgradeCost);
  if (const int refusal = client.server.Pay(client.Account(), price, NotifyType_Store))
    return client.Refuse(E_MSG_ID_WORKSHOP_UP_LEVEL, refusal);
  const auto reply = Make<TMsgResWorkshopUpLevel>();
  reply->shType = request.shType;
  reply->shLevel = int16_t(++shop->level);
  client.SendReply(E_MSG_ID_WORKSHOP_UP_LEVEL, reply);
}

// Whether a workshop of this level has the formula. sMakeCondition is "0;1|2002;2", for example: the workshop of type 0
// has it from level 1 on. The second entry is about a person's favour, which only the client checks.
bool IsOffered(const TFormula& formula, int type, int level) {
  constexpr std::size_t numbersPerEntry = 2;
  return std::ranges::any_of(CellEntries(formula.sMakeCondition, numbersPerEntry),
                             [=](const auto& condition) { return condition[0] == type && condition[1] <= level; });
}

// The first request for a formula unlocks it. In the smithy, that gives no weapon yet: each later request buys one,
// which is put on the rack. The other workshops make an item with each request, also with the first one.
void OnMake(LobbyClient& client, const TMsgReqWorkshopMerger& request) {
  Workshops::Workshop* const shop = FindWorkshop(client, request.shType);
  const auto formula = CDT_Formula::Instance().GetItemByID(request.iItemID);
  if (!shop || !formula || !IsOffered(*formula, request.shType, shop->level))
    return client.Refuse(E_MSG_ID_WORKSHOP_MERGER, E_SVR_RET_ERR_INVALIDPARAM);
  const bool isUnlocked = std::ranges::find(shop->unlocked, request.iItemID) != shop->unlocked.end();
  const bool isSmithy = request.shType == E_ITEM_USE_TYPE_SMITHY;
  const bool buysWeapon = isUnlocked && isSmithy;
  TownWeapons& weapons = client.Account().GetData<TownWeapons>();
  const int place = weapons.FreeRackPlace();
  if (buysWeapon && place == 0) return client.Refuse(E_MSG_ID_WORKSHOP_MERGER, E_SVR_RET_WEAPON_PLAT_IS_FULL);
  // What the player pays has a count below 0, and what he gets one above 0.
  auto trade = LobbyServer::ParsePrice(buysWeapon ? formula->sWeaponPrices : formula->sMakeFormula);
  if (!isSmithy) trade.push_back({request.iItemID, 1});
  if (const int refusal = client.server.Give(client.Account(), trade))
    return client.Refuse(E_MSG_ID_WORKSHOP_MERGER, refusal);

  const auto reply = Make<TMsgResWorkshopMerger>();
  reply->shType = request.shType;
  reply->iItemID = request.iItemID;
  reply->stWeapon = Make<TWeaponPlat>();
  if (!isUnlocked) shop->unlocked.push_back(request.iItemID);
  if (buysWeapon) {
    weapons.rack[std::size_t(place)] = request.iItemID;
    reply->stWeapon->cID = uint8_t(place);
    reply->stWeapon->iEquipID = request.iItemID;
  }
  client.SendReply(E_MSG_ID_WORKSHOP_MERGER, reply);
}

}  // namespace

void RegisterWorkShop(LobbyServer& server) {
  server.On(E_MSG_ID_GET_WORKSHOP_INFO, OnInfo);
  server.On(E_MSG_ID_WORKSHOP_UP_LEVEL, OnUpgrade);
  server.On(E_MSG_ID_WORKSHOP_MERGER, OnMake);
}
