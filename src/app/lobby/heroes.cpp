// The heroes of the lobby server's accounts.
#include "app/lobby/heroes.h"

#include <algorithm>

#include "app/lobby/team.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "lobby/heroes/role_editing_module.h"

using enum E_MSG_ID;

namespace {

// Keeps the heroes that each account owns and the one it has chosen, and answers the requests to
// list, choose, unlock and upgrade them. Find hands out the stored record itself, so a change to
// it, such as a new level, is a change to the account. GiveHero is the only place that adds a
// hero, and it keeps each one unique. Unlocking and upgrading check everything first, then pay,
// and only then change the hero, so a refusal costs nothing.
struct Heroes {  // of one account
  Records<TCliRoleInfo> owned;
  int current = 0;                          // the chosen hero; 0: none yet
  Ref<TCliRoleInfo> Find(int hero) const {  // null: the account doesn't have this hero
    const auto found = std::ranges::find(owned, hero, &TCliRoleInfo::iRoleID);
    return found == owned.end() ? nullptr : *found;
  }
};
Heroes& GetHeroes(LobbyClient& client) { return client.Account().GetData<Heroes>(); }

// Sends the hero's record as it is now, so handlers call this after their changes.
template <class Reply>
void ReplyWithHero(LobbyClient& client, E_MSG_ID id, const Ref<TCliRoleInfo>& hero) {
  const auto reply = Make<Reply>();
  reply->stCliRoleInfo = hero;
  client.SendReply(id, reply);
}

}  // namespace

int HeroOf(LobbyAccount& account) { return account.GetData<Heroes>().current; }

bool HasHero(LobbyAccount& account, int hero) { return bool(account.GetData<Heroes>().Find(hero)); }

Ref<TCliRoleInfo> GiveHero(LobbyAccount& account, int hero) {
  Heroes& heroes = account.GetData<Heroes>();
  // Returning the existing record keeps its level and prevents a second entry with the same id.
  if (const auto owned = heroes.Find(hero)) return owned;
  const auto newHero = Make<TCliRoleInfo>();
  newHero->iRoleID = hero;
  heroes.owned.push_back(newHero);
  // Later heroes don't replace the choice here. OnUnlock does that itself.
  if (heroes.current == 0) heroes.current = hero;
  return newHero;
}

static void OnAll(LobbyClient& client, const TMsgReqGetAllRole&) {
  const auto reply = Make<TMsgResGetAllRole>();
  reply->vecCliRoleInfo = std::vector(GetHeroes(client).owned);
  reply->iCurrentRoleID = GetHeroes(client).current;
  client.SendReply(E_MSG_ID_GET_ALL_ROLE, reply);
}

static void OnOne(LobbyClient& client, const TMsgReqGetRoleInfo& request) {
  const auto hero = GetHeroes(client).Find(request.iRoleID);
  if (!hero) return client.Refuse(E_MSG_ID_GET_ROLE_INFO, E_SVR_RET_ROLE_NOT_FOUND);
  ReplyWithHero<TMsgResGetRoleInfo>(client, E_MSG_ID_GET_ROLE_INFO, hero);
}

static void OnSelect(LobbyClient& client, const TMsgReqSelectRole& request) {
  const auto hero = GetHeroes(client).Find(request.iRoleID);
  if (!hero) return client.Refuse(E_MSG_ID_SELECT_ROLE, E_SVR_RET_ROLE_NOT_FOUND);
  GetHeroes(client).current = hero->iRoleID;
  // This call gets only the account's number and not the hero, so the new choice has to be stored
  // before it.
  UpdateHeroInRoom(client.server, client.Account().uin);
  ReplyWithHero<TMsgResSelectRole>(client, E_MSG_ID_SELECT_ROLE, hero);
}

static void OnUnlock(LobbyClient& client, const TMsgReqUnlockRole& request) {
  const auto refuse = [&](int code) { client.Refuse(E_MSG_ID_UNLOCK_ROLE, code); };
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(request.iRoleID);
  constexpr int heroType = 1;  // a TCharacter_Char::iTypeID. Others are monsters and people
  if (!row || row->iTypeID != heroType) return refuse(E_SVR_RET_ROLE_CONF_NOT_FOUND);
  if (GetHeroes(client).Find(request.iRoleID)) return refuse(E_SVR_RET_ROLE_EXIST);
  constexpr int costsItems = 1;                          // a kind of condition
  const auto condition = CellNumbers(row->sCondi, ';');  // "kind;item;count"
  // The size is checked before the first number is read, so an empty or shorter cell is refused.
  // Conditions of another kind count as not reached.
  if (condition.size() != 3 || condition[0] != costsItems) return refuse(E_SVR_RET_NOT_REACH_CONDITION);
  // Pay takes items away for counts below 0, hence the minus: a cell like "1;500;3" becomes item
  // 500 with count -3.
  const LobbyServer::Item price{.id = condition[1], .count = -condition[2]};
  // Pay returns 0 on success. Otherwise it returns an error code and has taken nothing, so the
  // hero may only be given after it.
  if (const int refusal = client.server.Pay(client.Account(), {price})) return refuse(refusal);
  const auto hero = GiveHero(client.Account(), request.iRoleID);
  // An unlocked hero is chosen at once, even if the player had another one.
  GetHeroes(client).current = hero->iRoleID;
  UpdateHeroInRoom(client.server, client.Account().uin);
  ReplyWithHero<TMsgResUnlockRole>(client, E_MSG_ID_UNLOCK_ROLE, hero);
}

// Raises a hero by one or more levels. Each level has a price of its own, in balances and items of the warehouse.
static void OnUpgrade(LobbyClient& client, const TMsgReqUpgradeRole& request) {
  const auto refuse = [&](int code) { client.Refuse(E_MSG_ID_UPGRADE_ROLE, code); };
  const auto hero = GetHeroes(client).Find(request.iRoleID);
  if (!hero) return refuse(E_SVR_RET_ROLE_NOT_FOUND);
  const int newLevel = hero->nLvl + request.iUpgradeLvl;
  // Steps below 1 are refused too, as they would keep or lower the level without a price.
  if (request.iUpgradeLvl < 1 || newLevel > RoleEditing_Module::ROLE_MAX_LEVEL)
    return refuse(E_SVR_RET_MAX_ROLE_LVL_LIMIT);
  std::vector<LobbyServer::Item> price;  // of all these levels
  const auto& tables = CDTMgr::Instance();
  // From level 3 with iUpgradeLvl 2, this collects the prices of the levels 4 and 5. A missing row
  // refuses the whole upgrade before anything is paid.
  for (int level = hero->nLvl + 1; level <= newLevel; ++level) {
    const int rowId = tables.DT_Character_Char.GetStrengthenID(hero->iRoleID, level);
    const auto row = tables.DT_Character_Strength.GetItemByID(rowId);
    if (!row) return refuse(E_SVR_RET_STRENGTHEN_CFG_ERR);
    std::ranges::copy(LobbyServer::ParsePrice(row->sUpClassGold), std::back_inserter(price));
  }
  // One payment for all levels makes the upgrade all or nothing. Pay adds up entries for the same
  // item: if two levels cost 100 and 150 coins, the account needs 250.
  if (const int refusal = client.server.Pay(client.Account(), price, NotifyType_Store)) return refuse(refusal);
  // The limit check above has already bounded newLevel by ROLE_MAX_LEVEL before it is narrowed to
  // 16 bits.
  hero->nLvl = int16_t(newLevel);
  ReplyWithHero<TMsgResUpgradeRole>(client, E_MSG_ID_UPGRADE_ROLE, hero);
}

// The server calls a handler only after its own checks, so a request that it turns away as too
// frequent never reaches a payment.
void RegisterHeroes(LobbyServer& server) {
  server.On(E_MSG_ID_GET_ALL_ROLE, OnAll);
  server.On(E_MSG_ID_GET_ROLE_INFO, OnOne);
  server.On(E_MSG_ID_SELECT_ROLE, OnSelect);
  server.On(E_MSG_ID_UNLOCK_ROLE, OnUnlock);
  server.On(E_MSG_ID_UPGRADE_ROLE, OnUpgrade);
}
