// The text that the player reads if he can't pay a price.
#include <gmock/gmock.h>

#include "app/lobby/heroes.h"
#include "lobby/farm/farm_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/workshop/workshop_module.h"
#include "support/lobby_test.h"

using testing::Contains;

struct PriceTest : LobbyTest {};

TEST_F(PriceTest, NamesTheMoneyThatIsMissing) {
  constexpr int coins = 2, wheat = 30201, hero = 1001;
  LobbyAccount& account = server.Account(77);
  GiveHero(account, hero);
  Rangeland_Module::GetModule().GetModuleData().usLevel = 1;
  const auto raise = [] {
    RoleEditing_Module::GetModule().GetModuleData().isUpgradeUnclear = false;  // as after a list of the heroes
    RoleEditing_Module::GetModule().SendUpgradeRoleReq(hero, 1);
  };
  const auto enlarge = [] {
    WareHouse_Module::GetModule().GetModuleData().mayHaveUpgraded = false;
    WareHouse_Module::GetModule().SendStoreUpReq();
  };
  const struct {
    const char *what, *expectedTip;
    std::function<void()> request;
  } cases[] = {
      {"warehouse", "卢莫币不足", enlarge},
      {"plot", "卢莫币不足", Farm_Module::SendReqFarmUnlock},
      {"ranch", "卢莫币不足", [] { Rangeland_Module::GetModule().SendPastureUpReq(); }},
      {"workshop", "卢莫币不足",
       [] { WorkShop_Module::GetModule().SendWorkshopUpLevelReq(E_ITEM_USE_TYPE_SMITHY, 1); }},
      {"the merchant's next goods", "卢莫币不足", [] { NPCTask_Module::SendReqHHZStoreRefresh(false); }},
      {"a star for wheat", "道具不足", raise},
      {"a star for wheat and beans", "卢莫豆不足",
       [&] {
         account.store[wheat] = 99;
         GiveHero(account, hero)->nLvl = 5;
         raise();
       }},
      {"warehouse, without timber", "道具不足",
       [&] {
         account.storeLevel = 2;
         account.balances[coins] = 1000;
         enlarge();
       }},
  };
  NPCTask_Module::SendReqHHZStoreRefresh(false);  // uses up the free refresh
  RunSeconds(1);
  for (const auto& [what, reads, asks] : cases) {
    asks();
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(reads)) << what;
    RunSeconds(5);
  }
}
