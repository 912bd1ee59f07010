// The text that the player reads if he can't pay a price. The server decides that, and the client names what is
// missing.
#include <gmock/gmock.h>

#include "app/lobby/heroes.h"
#include "lobby/farm/farm_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/workshop/workshop_module.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"

using testing::Contains;
using testing::Not;

namespace {

// The texts: "too few Lumo coins", "too few Lumo beans", "too few items".
constexpr const char *tooFewCoins = "卢莫币不足", *tooFewBeans = "卢莫豆不足", *tooFewItems = "道具不足";

void BuyStar() {
  constexpr int stars = 1;
  RoleEditing_Module::GetModule().SendUpgradeRoleReq(heroes::ranger, stars);
}
void EnlargeWarehouse() { WareHouse_Module::GetModule().SendStoreUpReq(); }
void RefreshMerchantsGoods() {
  constexpr bool hasWatchedAd = false;
  NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);
}

struct PriceTest : LobbyTest {};

}  // namespace

TEST_F(PriceTest, NamesTheMoneyOrItemsThatAreMissing) {
  constexpr int coins = 2;
  LobbyAccount& account = server.Account(77);
  GiveHero(account, heroes::ranger);
  struct Case {
    const char *purchase, *expectedTip;
    std::function<void()> request;
  };
  const Case cases[] = {
      // The player has nothing.
      {"warehouse", tooFewCoins, EnlargeWarehouse},
      {"plot", tooFewCoins, Farm_Module::SendReqFarmUnlock},
      {"ranch", tooFewCoins, [] { Rangeland_Module::GetModule().SendPastureUpReq(); }},
      {"smithy", tooFewCoins, [] { WorkShop_Module::GetModule().SendWorkshopUpLevelReq(E_ITEM_USE_TYPE_SMITHY, 1); }},
      {"the merchant's next goods", tooFewCoins, RefreshMerchantsGoods},
      {"a star for wheat", tooFewItems, BuyStar},
      // He has only a part of the price.
      {"a star for wheat and beans", tooFewBeans,
       [&] {
         account.store[items::wheat] = 99;             // more than the price
         GiveHero(account, heroes::ranger)->nLvl = 5;  // from here on, a star also costs beans
         BuyStar();
       }},
      {"warehouse, for coins and timber", tooFewItems,
       [&] {
         account.storeLevel = 2;
         account.balances[coins] = 1000;  // the price of level 3, which also costs timber
         EnlargeWarehouse();
       }},
  };
  RefreshMerchantsGoods();  // the first time is free
  RunSeconds(1);
  for (const auto& [purchase, expectedTip, request] : cases) {
    RefreshLikeALogin();  // after a refusal, the client sends no further upgrade until it has a new list
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(expectedTip))) << purchase;
    request();
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(expectedTip)) << purchase;
    RunSeconds(5);  // until the text has disappeared
  }
}
