// The workshops and the weapon rack of the town, as a player uses them, with the lobby server.
#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/merchant.h"
#include "app/lobby/weapon_rack.h"
#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/world_mgr.h"
#include "core/framework/game_common_funs.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/town/town_scene.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "proto/friend.h"
#include "proto/npc.h"
#include "proto/weapon.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "ui/widgets/button_vok.h"

using enum E_MSG_ID;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;

namespace {

using items::wheat, items::timber, items::pickaxe, weapons::bow;
constexpr int coins = 2, porridge = 5101;
constexpr int gun = weapons::pistol;
constexpr int blade = weapons::blade;  // the weapon with which the hero begins
constexpr int unknown = items::unknown;

constexpr int breadOffer = 9001, gunOffer = 9003;  // of the merchant

// Names of nodes in the town.
constexpr const char *carpenter = "50011", *smithy = "50012", *kitchen = "50013";
constexpr const char *firstRackPlace = "50031", *secondRackPlace = "50032";
constexpr int firstPlace = WeaponPlatform_Module::Slot_1, secondPlace = WeaponPlatform_Module::Slot_2;
constexpr int unused = 0;  // the first entry of TownWeapons::rack, since the places begin with 1
constexpr int none = 0;    // no weapon lies on this place

// Texts of buttons.
constexpr const char *buyLevel = "升级", *formulasTab = "配方", *unlock = "解锁", *make = "制作", *buy = "购买",
                     *startBattle = "开始战斗";
// Names of items, by which the formulas are found in the window.
constexpr const char *gunName = "游侠手枪", *bowName = "长弓", *bladeName = "守卫之刃", *pickaxeName = "镐子",
                     *porridgeName = "麦粥";

struct WorkshopTest : LobbyTest {
  explicit WorkshopTest(eDemoThreadMode threads = eDemoThreadMode::LMN) : LobbyTest(77, threads) {
    RefreshLikeALogin();
    GoToTown();
  }
  void GoToTown() {  // a new town, for which the client requests the hero's weapons and the rack
    LobbyTest::GoToTown();
    RunSeconds(1);  // until the hero has his weapons
  }
  void LogInAgain() {
    ModuleBase::ClearPlayerData();
    Login_Module::Uin = account.uin;
    RefreshAllFeatures();
    GoToTown();
  }
  void Use(const std::string& place) {  // the hero walks there, and the player presses the context button
    hand.Use(*Node::Find("Entrance/" + place));
    RunSeconds(0.5);
  }
  void AddToStore(int item, int count) { server.ChangeItems(account, {{item, count}}, NotifyType_Store); }
  void BuyLevel(const std::string& house) {  // the first level of each workshop costs 50 coins
    Use(house);
    hand.Press(buyLevel);
    RunSeconds(2);  // until the building has worked
  }
  // Opens the window of a workshop, chooses a formula, and presses the button unlock, make or buy.
  void Order(const std::string& house, const char* formula, const char* button) {
    Use(house);
    hand.Press(formulasTab);
    RunSeconds(0.1);
    hand.Press(formula);
    RunSeconds(0.1);
    hand.Press(button);
  }
  static std::vector<int> CarriedIDs() {  // the hero's weapons, slot by slot
    std::vector<int> weapons;
    for (const auto& weapon : WorldMgr::Get()->EntHost()->WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
    return weapons;
  }
  std::vector<int> ServersCarriedIDs() { return account.GetData<TownWeapons>().carried; }  // as the server knows
  // The items that the player sees lying in the town: weapons on the rack, or with ItemPickup all others.
  template <class Pickup = WeaponPickup>
  static std::vector<int> DroppedItems() {
    std::vector<int> items;
    for (const auto* const item : WorldMgr::Get()->GetEntities<Pickup>()) {
      if (!IsDeadOrRemoved(item)) items.push_back(item->dropData->ItemId);
    }
    return items;
  }
  LobbyAccount& account = server.Account(77);  // the player's
};

}  // namespace

TEST_F(WorkshopTest, WorksForAMomentWhenThePlayerHasBoughtItsNextLevel) {
  Use(carpenter);
  // The workshop's name, its level, and the coins for the next level.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"道具作坊", "露天作坊", "0/50"}));
  hand.Press(buyLevel);  // he can't pay
  RunSeconds(1);
  EXPECT_EQ(WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE_PROP), 0);
  AddToStore(coins, 60);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("60/50"));
  hand.Press(buyLevel);
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_WorkShopPanel));
  // The carpenter's building. The game calls it "tiejiang", like a smith.
  const auto isAtWork = [] {  // 1 while the building works, despite the parameter's name
    return LobbySceneMgr::Instance()->m_buildingTiejiang->GetParameter<int>("workShopAniExit_wangtiejiang");
  };
  EXPECT_EQ(isAtWork(), 1);
  RunSeconds(1.5);  // the building works for 1.3 s
  EXPECT_EQ(isAtWork(), 0);
}

// Except in the smithy, unlocking a formula also makes its item. After 2 s, the item lies in front of the building, and
// then it flies away.
TEST_F(WorkshopTest, MakesAnItemWhenItsFormulaIsUnlockedAndWithEachFurtherOrder) {
  AddToStore(coins, 50);
  AddToStore(timber, 7);
  BuyLevel(carpenter);
  Order(carpenter, pickaxeName, unlock);
  RunSeconds(2.5);
  EXPECT_THAT(DroppedItems<ItemPickup>(), Contains(pickaxe));
  RunSeconds(4);
  EXPECT_THAT(DroppedItems<ItemPickup>(), Not(Contains(pickaxe)));
  EXPECT_EQ(account.OwnedCount(pickaxe), 1);
  Order(carpenter, pickaxeName, make);
  RunSeconds(1);
  EXPECT_EQ(account.OwnedCount(pickaxe), 2);
  EXPECT_EQ(account.OwnedCount(timber, NotifyType_Store), 7 - 2 * 3);  // each pickaxe costs 3
}

TEST_F(WorkshopTest, ShowsEachFormulaWhereItCanBePressed) {
  AddToStore(coins, 50);
  BuyLevel(kitchen);
  Use(kitchen);
  const auto page = [](const char* name) -> const Node& {
    return *GameUtility::FindDeepChild(*Node::Find("UIRoot"), name);
  };
  // One page shows the formulas of this level and of the next one. Each has several images, and "Img_Bg" is the
  // largest.
  auto icons = page("Obj_FormulaContent").GetAllBelow<Image>();
  std::erase_if(icons, [](const Image* icon) { return icon->GetNode().name != "Img_Bg"; });
  EXPECT_GT(icons.size(), 1u);
  ExpectNoOverlap(icons);
  hand.Press(formulasTab);
  RunSeconds(0.1);
  const Node& list = page("Obj_FormulaParent");
  EXPECT_GT(list.Children().size(), 1u);
  ExpectAllFit(list, list.GetAllBelow<CButtonVok>());
}

// The player can't take items out of the warehouse, so what the hero uses has to come into the bag.
TEST_F(WorkshopTest, PutsEachNewItemWhereTheHeroCanUseIt) {
  AddToStore(coins, 50);
  AddToStore(wheat, 2);
  BuyLevel(kitchen);
  Order(kitchen, porridgeName, unlock);  // also makes the first porridge
  RunSeconds(1);
  EXPECT_EQ(BackPack_Module::GetModule().GetModuleData().GetItemCount(porridge), 1);

  ASSERT_EQ(server.Give(account, {{bow, 1}, {timber, 1}}), 0);  // 0: no error
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), Contains(bow));
  EXPECT_EQ(account.OwnedCount(timber, NotifyType_Store), 1);
}

TEST_F(WorkshopTest, TheHeroGetsAWeaponFromTheMerchantThoughTheReplyIsLost) {
  constexpr bool forAnAd = true;
  GiveHero(account, heroes::warden);
  account.GetData<TownWeapons>() = {};
  LogInAgain();                                 // afterwards, the server doesn't know the warden's first weapon
  server.ChangeItems(account, {{coins, 200}});  // the gun's price
  NPCTask_Module::SendReqHHZStoreRefresh(forAnAd);
  RunSeconds(1);
  LoseReplyTo([&] { CommonShop_Module::GetModule().SendReqBuySaleItem(gunOffer, !forAnAd); });
  RefreshLikeALogin();
  EXPECT_EQ(account.OwnedCount(coins), 0);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(WorkshopTest, OnlyTheWornOfTwoEqualToolsBreaks) {
  using items::axe;
  ASSERT_EQ(server.Give(account, {{axe, 2}}), 0);
  RunSeconds(1);
  const auto& items = BackPack_Module::GetModule().GetModuleData()._Item;
  PropData tool = *std::ranges::find(items, axe, &PropData::IiD);
  tool.Wear = 0;  // worn out
  BackPack_Module::GetModule().UpdateItemWear(tool);
  RunSeconds(1);
  EXPECT_EQ(account.OwnedCount(axe), 1);
  EXPECT_EQ(BackPack_Module::GetModule().GetModuleData().GetItemCount(axe), 1);
}

TEST_F(WorkshopTest, KeepsAFormulaUnlockedWhenThePlayerLeavesAtOnce) {
  AddToStore(coins, 60);
  AddToStore(wheat, 5);
  BuyLevel(kitchen);
  Order(kitchen, porridgeName, unlock);
  RunFrames();  // the reply has come, but the building works for 2 s
  GoToTown();   // doesn't request the formulas: only a login does
  EXPECT_TRUE(WorkShop_Module::GetModule().IsUnlocked(E_ITEM_USE_TYPE_KITCHEN, porridge));
}

// Unlocking costs timber, and buying costs coins, but both are the same request. After the first has unlocked the
// formula, a second one would buy a weapon.
TEST_F(WorkshopTest, BuysNoWeaponWhenThePlayerPressesUnlockAgainAfterALostReply) {
  AddToStore(timber, 20);
  AddToStore(coins, 500);
  BuyLevel(smithy);
  const int coinsBefore = account.OwnedCount(coins);
  LoseReplyTo([&] { Order(smithy, gunName, unlock); });
  hand.Press(unlock);  // the window still shows the formula as locked
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), coinsBefore);
  // He opens the window again. It requests the list of formulas, and he is faster than the reply.
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  server.quirks.maxReplySeconds = 4;
  Order(smithy, gunName, unlock);
  RunSeconds(5);
  EXPECT_EQ(account.OwnedCount(coins), coinsBefore);
  server.quirks.maxReplySeconds = 0;
  RefreshLikeALogin();
  EXPECT_THAT(hand.ReadScreen(), Contains(buy));
  hand.Press(buy);
  RunSeconds(0.5);
  EXPECT_LT(account.OwnedCount(coins), coinsBefore);
}

TEST_F(WorkshopTest, ShowsItsLevelThoughTheServerRefusedTheListAtTheLogin) {
  AddToStore(coins, 50);
  BuyLevel(carpenter);
  server.On(E_MSG_ID_GET_WORKSHOP_INFO, [](LobbyClient& client, const TMsgReqGetWorkshopInfo&) {
    client.Refuse(E_MSG_ID_GET_WORKSHOP_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  LogInAgain();
  ASSERT_EQ(WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE_PROP), 0);
  RegisterFeatures(server);  // ends the refusals
  Use(carpenter);
  EXPECT_EQ(WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE_PROP), 1);
}

TEST_F(WorkshopTest, CanUnlockAFormulaAfterTheServerRefusedThisAndThenTheList) {
  AddToStore(coins, 50);
  AddToStore(timber, 20);
  BuyLevel(smithy);
  server.RefuseNext(E_MSG_ID_WORKSHOP_MERGER, E_SVR_RET_FAILED);
  server.RefuseNext(E_MSG_ID_GET_WORKSHOP_INFO, E_SVR_RET_FAILED);
  for (const bool isUnlocked : {false, true}) {
    Order(smithy, gunName, unlock);
    RunSeconds(1);
    EXPECT_EQ(WorkShop_Module::GetModule().IsUnlocked(E_ITEM_USE_TYPE_SMITHY, gun), isUnlocked);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  }
}

TEST_F(WorkshopTest, ShowsTheMissingConditionsOfALockedFormula) {
  AddToStore(coins, 60);
  BuyLevel(smithy);
  Use(smithy);
  hand.Press(formulasTab);
  RunSeconds(0.1);
  hand.Press(bowName);
  RunSeconds(0.1);
  // The smithy needs level 1, which it has. The gunsmith's favour needs level 2, and has 1.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"铁匠铺等级达到1级", "(1/1)", "墨家小飞好感度达到2级", "(1/2)"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(unlock)));
  hand.Press(bladeName);
  RunSeconds(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"铁匠铺等级达到2级", "(1/2)"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("墨家小飞好感度达到2级")));
}

TEST_F(WorkshopTest, UnlocksAFormulaWhenBothOfItsWorkshopsAreReady) {
  constexpr const char* crossbow = "Crossbow";
  constexpr int crossbowId = 89001;
  constexpr const char* bothAtLevel1 = "1;1|0;1";  // type;level of the smithy, and then of the carpenter
  AddToSampleGame(TableRow("Item", {{"iID", crossbowId}, {"sName", crossbow}}) +
                  TableRow("Formula", {{"iID", crossbowId}, {"sMakeCondition", bothAtLevel1}}));
  AddToStore(coins, 100);
  const auto showFormula = [&] {
    Use(smithy);
    hand.Press(formulasTab);
    RunSeconds(0.1);
    hand.Press(crossbow);
    RunSeconds(0.1);
  };
  BuyLevel(smithy);
  showFormula();
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains("道具作坊等级达到1级"), Not(Contains(unlock))));  // "the carpenter: 1"
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  BuyLevel(carpenter);
  showFormula();
  EXPECT_THAT(hand.ReadScreen(), Contains(unlock));
}

TEST_F(WorkshopTest, KeepsAFormulaUnlockedWhileItsPersonIsAway) {
  AddToStore(coins, 500);
  AddToStore(timber, 20);
  BuyLevel(smithy);
  const auto gunsmith = Make<TBaseNpcInfo>();
  gunsmith->iNpcID = people::xiaofei;
  gunsmith->iLvl = 2;
  NPCTask_Module::GetModule().GetModuleData().NpcFavoInfos = {gunsmith};
  Order(smithy, bowName, unlock);
  RunSeconds(3);  // until the building has worked
  const int coinsBefore = account.OwnedCount(coins);
  gunsmith->bVanish = true;  // he is away
  Order(smithy, bowName, buy);
  RunSeconds(3);
  EXPECT_EQ(account.OwnedCount(coins), coinsBefore - 60);  // the bow's price
}

// The player can buy guns: he has a smithy, and has unlocked their formula.
struct RackTest : WorkshopTest {
  explicit RackTest(eDemoThreadMode threads = eDemoThreadMode::LMN) : WorkshopTest(threads) {
    AddToStore(coins, 1000);
    AddToStore(timber, 50);
    BuyLevel(smithy);
    Order(smithy, gunName, unlock);
    RunSeconds(3);
  }
  void BuyGun() {
    Order(smithy, gunName, buy);
    RunSeconds(3);  // the gun comes onto the rack after 2 s
  }
  void WaitForGunOffer() {  // until the gun is on the merchant's shelves
    constexpr bool forAnAd = true;
    while (!MerchantOffers(*account.client, gunOffer)) {
      NPCTask_Module::SendReqHHZStoreRefresh(forAnAd);
      RunSeconds(1);
    }
  }
  // The weapon on each of the rack's five places. The server puts no forged weapon on the third place.
  static std::vector<int> Rack() {
    const auto& slots = WeaponPlatform_Module::GetModule().GetModuleData().WeaponPlatforms;
    return {slots.begin() + firstPlace, slots.end()};  // the entry 0 is unused
  }
  void WaitForRun() {  // until the hero has his weapons there
    EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(1);
  }
  // Presses the button until a run begins, and returns the seconds that this took.
  double StartRun() {
    double waited = 0;
    for (; CGameBoot::IsLobbyState() && waited < 100; waited += 0.1) {
      hand.Press(startBattle);
      if (CGameBoot::IsLobbyState()) RunFrame(0.1);
    }
    WaitForRun();
    return waited;
  }
};

TEST_F(RackTest, KeepsAForgedWeaponUntilTheServerGivesItToTheHero) {
  EXPECT_THAT(DroppedItems(), IsEmpty());  // a formula alone is no weapon
  BuyGun();
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  server.RefuseNext(E_MSG_ID_WEAPON_PLAT_PICK, E_SVR_RET_FAILED);
  Use(firstRackPlace);  // requests the gun, which the server refuses for once
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  Use(firstRackPlace);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

// If the hero didn't get the gun, the client's next report of his weapons would lack it, and the server would delete
// it.
TEST_F(RackTest, ArmsTheHeroThoughTheReplyWasUnreadable) {
  BuyGun();
  server.DamageNextReply(E_MSG_ID_WEAPON_PLAT_PICK);
  Use(firstRackPlace);
  RunSeconds(1);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

// The hero has two slots. If both are full, the new weapon replaces the first one, which takes its place on the rack.
TEST_F(RackTest, PutsAnExchangedWeaponOnTheRackOnly) {
  account.GetData<TownWeapons>() = {.carried = {gun, blade}, .rack = {unused, bow}};
  GoToTown();
  ASSERT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  Use(firstRackPlace);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(Rack(), ElementsAre(gun, none, none, none, none));
}

TEST_F(RackTest, RestoresAllWeaponsAfterALogin) {
  for (int i = 0; i < 3; ++i) BuyGun();  // for the places 1, 2 and 4
  Use(firstRackPlace);
  constexpr int bladesSlot = 1;
  WorldMgr::Get()->EntHost()->WeaponComp->ChangeWeapon(bladesSlot);
  WorldMgr::Get()->EntHost()->WeaponComp->DestroyMainWeapon({});  // makes room for a second gun
  RunSeconds(0.5);
  Use(secondRackPlace);
  ASSERT_THAT(CarriedIDs(), ElementsAre(gun, gun));
  for (int login = 0; login < 2; ++login) {  // after the first one, the client reports the hero's weapons again
    LogInAgain();
    EXPECT_THAT(CarriedIDs(), ElementsAre(gun, gun));
    EXPECT_THAT(Rack(), ElementsAre(none, none, none, gun, none));
    EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  }
}

TEST_F(RackTest, IsEmptyDuringAVisitToAFriend) {
  constexpr int friendsAccount = 78;
  MakeFriends(server, account.uin, friendsAccount);
  BuyGun();
  const auto host = Make<TFriendAccountID>();
  host->uUin = friendsAccount;
  FriendVisit_Module::GetModule().SendReqVisitFriend(host);
  RunSeconds(0.5);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  FriendVisit_Module::GetModule().EndVisit();
  RunSeconds(0.5);
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
}

TEST_F(RackTest, TakesAWeaponIntoARunAndLeavesItThere) {
  BuyGun();
  Use(firstRackPlace);
  StartRun();
  EXPECT_THAT(CarriedIDs(), testing::UnorderedElementsAre(gun, blade));
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));  // a hero without weapons gets his first one again
}

// On a slow server, a run may begin before the server has handled a purchase.
TEST_F(RackTest, LeavesAWeaponInTheRunInWhichItCame) {
  StartRun();
  ASSERT_EQ(server.Give(account, {{gun, 1}}), 0);
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
}

TEST_F(RackTest, TakesTwoOfAKindIntoARun) {
  account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, blade}};
  GoToTown();
  Use(firstRackPlace);
  ASSERT_THAT(CarriedIDs(), ElementsAre(blade, blade));
  StartRun();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade, blade));
}

TEST_F(RackTest, DelaysARunUntilTheTakenWeaponHasCome) {
  BuyGun();
  server.quirks.maxReplySeconds = 6;
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(firstPlace);
  hand.Press(startBattle);
  EXPECT_THAT(hand.ReadScreen(), Contains("正在准备，请稍候"));  // "getting ready, please wait"
  StartRun();
  EXPECT_THAT(CarriedIDs(), testing::UnorderedElementsAre(gun, blade));
  server.quirks.maxReplySeconds = 0;
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
}

// The server has given the weapon, but its reply is unreadable, and the client's request for the list of weapons gets
// no reply. After 15 s, the run begins all the same.
TEST_F(RackTest, KeepsTheWeaponAtHomeWhenNoReplyComesBeforeARun) {
  BuyGun();
  server.DamageNextReply(E_MSG_ID_WEAPON_PLAT_PICK);
  server.IgnoreNext(E_MSG_ID_QUERY_WEAPON_INFO);
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(firstPlace);
  EXPECT_LT(StartRun(), 20);
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  GoToTown();
  RunSeconds(untilRefreshed);  // the town's request for the list gets no reply of its own, since the first one was lost
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

// Without a hero in the town, the logic core reports an error in place of his weapons. The player has to get into a run
// all the same.
TEST_F(RackTest, StartsARunThoughTheWeaponsCannotChange) {
  WorldMgr::Get()->RemoveEntity(*WorldMgr::Get()->EntHost());
  WeaponPlatform_Module::GetModule().OnHeroChange();
  EXPECT_LT(StartRun(), 1);
  EXPECT_THAT(TakeFailures(), ElementsAre("weapons: 【武器台】无法获得主角角色"));  // "can't find the hero"
}

// The run begins 0 to 5 rendered frames after the loss. Without a connection, it doesn't wait for a reply.
TEST_F(RackTest, KeepsTheWeaponAtHomeWhenTheConnectionEndsBeforeARun) {
  for (int frames = 0; frames < 6; ++frames) {
    SCOPED_TRACE(frames);
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, gun}};
    GoToTown();
    server.dropsReplies = true;
    WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(firstPlace);
    RunFrames();
    server.dropsReplies = false;
    server.DisconnectAll();
    RunFrames(frames);
    EXPECT_LT(StartRun(), 1);
    RefreshLikeALogin();
    RunSeconds(1);
    GoToTown();
    EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
    EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
  }
}

// The server has taken the money and given the gun, but the connection ends before the reply. The run begins 0 to 5
// rendered frames later, before the server replies again.
TEST_F(RackTest, KeepsABoughtWeaponAtHomeWhenTheConnectionEndsBeforeARun) {
  for (int frames = 0; frames < 6; ++frames) {
    SCOPED_TRACE(frames);
    account.GetData<TownWeapons>() = {.carried = {blade}};
    AddToStore(coins, 200);  // the gun's price
    GoToTown();
    WaitForGunOffer();
    server.dropsReplies = true;
    CommonShop_Module::GetModule().SendReqBuySaleItem(gunOffer);
    RunFrames();
    server.DisconnectAll();
    RunFrames(frames);
    EXPECT_LT(StartRun(), 1);
    EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
    server.dropsReplies = false;
    server.DisconnectAll();
    RunSeconds(3);  // until the client has connected again
    RefreshLikeALogin();
    GoToTown();
    EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
    EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
  }
}

// Otherwise, a player without coins could keep his weapons at home as well: he asks for a gun before each run.
TEST_F(RackTest, TakesAllWeaponsAlongRightAfterTheMerchantHasRefusedAGun) {
  account.GetData<TownWeapons>() = {.carried = {bow, blade}};
  GoToTown();
  WaitForGunOffer();
  account.balances[coins] = 0;
  server.quirks.maxReplySeconds = 1;
  CommonShop_Module::GetModule().SendReqBuySaleItem(gunOffer);
  StartRun();
  RunSeconds(2);  // until the server knows that the run has begun
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_THAT(ServersCarriedIDs(), IsEmpty());
}

TEST_F(RackTest, DelaysARunForABoughtWeaponButNotForBread) {
  const auto secondsToRun = [&](int sale) {
    GoToTown();
    server.IgnoreNext(E_MSG_ID_BUY_SALE_ITEM);
    CommonShop_Module::GetModule().SendReqBuySaleItem(sale);
    return StartRun();
  };
  EXPECT_THAT(secondsToRun(gunOffer), testing::AllOf(testing::Gt(5), testing::Lt(20)));
  EXPECT_LT(secondsToRun(breadOffer), 1);
}

// The server doesn't know the warden's first weapon, the blade, and would take its slot for a free one. So the client
// has to report it before the hero takes the gun and the bow. The bow replaces the gun, which lies on the rack again.
TEST_F(RackTest, LosesNoWeaponWhenTwoAreTakenRightAfterTheLogin) {
  GiveHero(account, heroes::warden);
  account.GetData<TownWeapons>() = {.carried = {}, .rack = {unused, gun, bow}};
  LogInAgain();
  EXPECT_THAT(account.GetData<TownWeapons>().carried, IsEmpty());
  for (const int place : {firstPlace, secondPlace}) WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(place);
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_THAT(Rack(), ElementsAre(none, gun, none, none, none));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

// The same after a lost connection, when the server's list of the hero's weapons is late.
TEST_F(RackTest, LosesNoWeaponWhenTwoAreTakenBeforeTheServersListHasCome) {
  GiveHero(account, heroes::warden);
  account.GetData<TownWeapons>() = {.carried = {}, .rack = {unused, gun, bow}};
  LogInAgain();
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, [](LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
    client.Refuse(E_MSG_ID_QUERY_WEAPON_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  RefreshLikeALogin();
  for (const char* const place : {firstRackPlace, secondRackPlace, firstRackPlace}) Use(place);
  EXPECT_THAT(hand.ReadScreen(), Contains("正在准备，请稍候"));  // "getting ready, please wait"
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  RegisterFeatures(server);  // replaces the handler above: the server gives the list again
  RefreshLikeALogin();
  for (const char* const place : {firstRackPlace, secondRackPlace}) Use(place);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_THAT(Rack(), ElementsAre(none, gun, none, none, none));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

// The client doesn't report the warden's first weapon. So the report about the bow is the first one after the login.
TEST_F(RackTest, RepeatsTheFirstReportAfterTheLoginIfItIsRefused) {
  GiveHero(account, heroes::warden);
  account.GetData<TownWeapons>() = {};
  LogInAgain();
  server.RefuseNext(E_MSG_ID_UPDATE_WEAPON_SLOT, E_SVR_RET_FAILED);
  ASSERT_EQ(server.Give(account, {{bow, 1}}), 0);
  RunSeconds(1);
  EXPECT_THAT(account.GetData<TownWeapons>().carried, ElementsAre(bow, blade));
}

TEST_F(RackTest, KeepsTheWeaponsAtHomeWhenARunStartsBeforeTheyCome) {
  BuyGun();
  Use(firstRackPlace);  // the hero takes the gun from the rack
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, [](LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
    client.Refuse(E_MSG_ID_QUERY_WEAPON_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  GoToTown();
  ASSERT_THAT(CarriedIDs(), ElementsAre(blade));
  StartRun();
  RegisterFeatures(server);  // replaces the handler above: the server gives the list again
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, ForgesNoWeaponWhenTheRackIsFull) {
  for (int i = 0; i < 4; ++i) BuyGun();
  EXPECT_THAT(Rack(), ElementsAre(gun, gun, none, gun, gun));
  const int money = account.OwnedCount(coins);
  Recorder recorder;
  Order(smithy, gunName, buy);
  RunSeconds(1);
  // "The rack is full. Take its weapons first"
  EXPECT_THAT(Recorder::Take(), Contains("tip 当前武器台已满，请先取走武器台上的武器"));
  EXPECT_EQ(account.OwnedCount(coins), money);
}

TEST_F(RackTest, GivesATakenWeaponInTheNextTown) {
  account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, gun, bow}};
  GoToTown();
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(firstPlace);
  GoToTown();  // before the reply
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_THAT(Rack(), ElementsAre(none, bow, none, none, none));
}

// The server has forged and given weapons, but the replies were lost.
TEST_F(RackTest, ShowsTheServersWeaponsAfterALostConnection) {
  LoseReplyTo([&] { Order(smithy, gunName, buy); });
  RefreshLikeALogin();
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);  // it covers the context button
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  LoseReplyTo([&] { Use(firstRackPlace); });
  RefreshLikeALogin();
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, HasTheServersWeaponsWhenTheSecondRequestOrItsReplyIsLost) {
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  for (const bool hasArrived : {true, false}) {  // the second request has reached the server
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, gun, bow}};
    rack.SendQueryWeaponInfoReq();
    RunSeconds(1);
    rack.SendWeaponPlatPickReq(firstPlace);
    RunFrame();  // the hero has the first weapon, but the report is still to come
    (hasArrived ? server.dropsReplies : server.ignoresRequests) = true;
    rack.SendWeaponPlatPickReq(secondPlace);
    RunSeconds(0.5);
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(2);  // until the client has connected again
    RefreshLikeALogin();
    RunSeconds(1);
    EXPECT_THAT(CarriedIDs(), ElementsAre(hasArrived ? bow : gun, blade));
    EXPECT_THAT(Rack(), ElementsAre(none, hasArrived ? gun : bow, none, none, none));
    EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
  }
}

// The hero has a new weapon, but the report about it is lost. The client remembers which lists it has reported. So it
// knows that the server's list is an older one of its own, and that the hero's weapons are newer.
TEST_F(RackTest, KeepsANewWeaponThatTheServersListLacks) {
  server.IgnoreNext(E_MSG_ID_UPDATE_WEAPON_SLOT);  // the report of the hero's weapons
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(1);
  RefreshLikeALogin();
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  RunSeconds(80);  // after 75 s at the latest, the client gives the lost report up, and repeats it
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

TEST_F(RackTest, KeepsTheOldWeaponWhenANewOneComesInTheNextTown) {
  account.GetData<TownWeapons>() = {.carried = {bow}, .rack = {unused, gun}};
  GoToTown();
  server.quirks.maxReplySeconds = 2;
  Use(firstRackPlace);
  GoToTown();
  RunSeconds(10);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, bow));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

// The server's list has only the gun. The client has never reported this list, so it comes from another device, and is
// newer.
TEST_F(RackTest, TakesOverTheChangeOfAnotherDevice) {
  server.IgnoreNext(E_MSG_ID_UPDATE_WEAPON_SLOT);  // the report of the hero's weapons
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(1);
  account.GetData<TownWeapons>().carried = {gun};
  server.DisconnectAll();
  RunSeconds(2);  // until the client has connected again
  RefreshLikeALogin();
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

TEST_F(RackTest, RepeatsARefusedReportOnceAndKeepsTheWeapons) {
  int reports = 0;
  server.On(E_MSG_ID_UPDATE_WEAPON_SLOT, [&](LobbyClient& client, const TMsgReqUpdateWeaponSlot&) {
    ++reports;
    client.Refuse(E_MSG_ID_UPDATE_WEAPON_SLOT, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(20);  // time enough for more reports
  EXPECT_EQ(reports, 2);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  RegisterFeatures(server);
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

// When the run begins, the client reports that no weapon stays at home. So the server's list lacks the gun, which comes
// later.
TEST_F(RackTest, GivesAWeaponThatComesAfterAShortRun) {
  BuyGun();
  server.quirks.maxReplySeconds = 6;
  Use(firstRackPlace);
  CGameBoot::Instance()->EnterToBattle();
  EXPECT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
  player.EnterTown();
  RunSeconds(30);  // until the gun has come, and the client has reported it
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

// The weapon comes 0 to 7 rendered frames after the start of the run. So the hero gets it either in the run, where it
// stays, or in the next town.
TEST_F(RackTest, GivesAWeaponThatComesWhileARunLoads) {
  std::set<bool> hadGunInRun;
  for (int frames = 0; frames < 8; ++frames) {
    SCOPED_TRACE(frames);
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, gun}};
    player.EnterTown();
    RunSeconds(1);
    server.quirks.maxReplySeconds = 3;
    WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(firstPlace);
    RunFrame();
    CGameBoot::Instance()->EnterToBattle();
    RunFrames(frames);
    RunFrame(3);  // 3 s in a single frame, in which the reply comes
    server.quirks.maxReplySeconds = 0;
    WaitForRun();
    const bool hasGunInRun = std::ranges::count(CarriedIDs(), gun) > 0;
    hadGunInRun.insert(hasGunInRun);
    RunSeconds(3);
    player.EnterTown();
    RunSeconds(2);
    EXPECT_EQ(std::ranges::count(CarriedIDs(), gun), hasGunInRun ? 0 : 1);
    EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
  }
  EXPECT_EQ(hadGunInRun.size(), 2u);  // both cases have occurred
}

// The gun and the bow come while the run loads. The bow replaces the gun, which lies on the rack again.
TEST_F(RackTest, DoublesNoWeaponWhenTwoComeWhileARunLoads) {
  account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {unused, gun, bow}};
  player.EnterTown();
  RunSeconds(1);
  server.quirks.maxReplySeconds = 3;
  for (const int place : {firstPlace, secondPlace}) WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(place);
  RunFrame();
  CGameBoot::Instance()->EnterToBattle();
  RunFrame(3);  // 3 s in a single frame, in which both replies come
  server.quirks.maxReplySeconds = 0;
  WaitForRun();
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  player.EnterTown();
  RunSeconds(2);
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));  // the bow stayed in the run
  EXPECT_THAT(Rack(), ElementsAre(none, gun, none, none, none));
}

TEST_F(RackTest, GivesTheOldWeaponBackThoughTheReplyIsLost) {
  account.GetData<TownWeapons>() = {.carried = {gun, blade}, .rack = {unused, bow}};
  GoToTown();
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  rack.SendWeaponPlatPickReq(firstPlace);
  RunFrame();
  ASSERT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  ASSERT_THAT(Rack(), ElementsAre(gun, none, none, none, none));
  LoseReplyTo([&] { rack.SendWeaponPlatPickReq(firstPlace); });
  RefreshLikeALogin();
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_THAT(Rack(), ElementsAre(bow, none, none, none, none));
  EXPECT_EQ(ServersCarriedIDs(), CarriedIDs());
}

TEST_F(WorkshopTest, ShowsNothingOfAnotherWorkshopAtAnUnknownLevel) {
  ErrorLog errors;
  Use(carpenter);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  constexpr int unknownLevel = 9;
  const auto smithyInfo = Make<TWorkshopInfo>();
  smithyInfo->shType = E_ITEM_USE_TYPE_SMITHY;  // a value of E_WORKSHOP_TYPE
  smithyInfo->shLevel = unknownLevel;
  WorkShop_Module::GetModule().GetModuleData().vWorkshopList = {smithyInfo};
  Use(smithy);
  EXPECT_THAT(hand.ReadScreen(), Contains("铁匠铺"));         // the smithy
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("露天作坊")));  // the first level of the carpenter's shop
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(buyLevel)));
  EXPECT_THAT(errors.Take(), Contains("[WS_LevelPage]找不到对应的配置 type:1 level:9"));  // "no such row"
}

TEST_F(WorkshopTest, SkipsInvalidWeaponsOfTheServersList) {
  const auto weapons = [](LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
    const auto reply = Make<TMsgResQueryWeaponInfo>();
    reply->vecWeaponSlot = {unknown, gun, -1, bow, gun, gun};  // the hero's weapons
    // Only the last of these entries is valid, since the rack has the places 1 to 5, and timber is no weapon.
    for (const auto& [slot, item] : {std::pair(9, gun), {0, gun}, {1, unknown}, {2, timber}, {4, bow}}) {
      reply->vecWeaponPlat.push_back(Make<TWeaponPlat>());
      reply->vecWeaponPlat.back()->cID = uint8_t(slot);
      reply->vecWeaponPlat.back()->iEquipID = item;
    }
    client.SendReply(E_MSG_ID_QUERY_WEAPON_INFO, reply);
  };
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, weapons);
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, bow));  // he has two slots, and carries the first two valid weapons
  EXPECT_THAT(DroppedItems(), ElementsAre(bow));
}

TEST_F(WorkshopTest, ShowsNoUnknownItemAndNoWeaponForAnUnknownPlace) {
  constexpr int unknownPlace = 77, unknownShop = 5, anyFormula = 1;
  server.On(E_MSG_ID_WORKSHOP_MERGER, [](LobbyClient& client, const TMsgReqWorkshopMerger& request) {
    const auto reply = Make<TMsgResWorkshopMerger>();
    reply->shType = request.shType;
    reply->iItemID = unknown;
    reply->stWeapon = Make<TWeaponPlat>();
    reply->stWeapon->cID = unknownPlace;
    reply->stWeapon->iEquipID = gun;
    client.SendReply(E_MSG_ID_WORKSHOP_MERGER, reply);
  });
  const auto itemsBefore = DroppedItems<ItemPickup>();  // some always lie in the town
  constexpr bool isUnlock = true;
  for (const auto shop :
       {E_WORKSHOP_TYPE_PROP, E_ITEM_USE_TYPE_SMITHY, E_ITEM_USE_TYPE_KITCHEN, E_WORKSHOP_TYPE(unknownShop)}) {
    WorkShop_Module::GetModule().SendWorkshopMergerReq(shop, anyFormula, isUnlock);
    RunSeconds(2.5);  // then an item would lie in front of the building
    EXPECT_EQ(DroppedItems<ItemPickup>(), itemsBefore);
    RunSeconds(3.5);  // until it would have flown away
  }
  EXPECT_THAT(DroppedItems(), IsEmpty());  // on the rack
}

// The logic core (L), the main core (M) and the network (N) may share threads, or have their own.
struct RackThreads : RackTest, testing::WithParamInterface<eDemoThreadMode> {
  RackThreads() : RackTest(GetParam()) {}
};
TEST_P(RackThreads, GiveTheHeroTheSameWeapons) {
  BuyGun();
  Use(firstRackPlace);
  EXPECT_THAT(HeldWeapons_Module::GetModule().GetModuleData().held, ElementsAre(gun, blade));
}
INSTANTIATE_TEST_SUITE_P(EachMode, RackThreads,
                         testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N));
