// The workshops and the weapon rack of the town, as a player uses them, with the lobby server.
#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/sign_in.h"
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
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"
#include "ui/widgets/button_vok.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;

namespace {

enum {
  coins = 2,
  wheat = 30201,
  timber = 30202,
  pickaxe = 30302,
  gun = 80001,
  bow = 80004,
  blade = 90001,
  unknown = 99999
};
constexpr const char *carpenter = "50011", *smithy = "50012", *kitchen = "50013";
constexpr const char *firstPlace = "50031", *secondPlace = "50032";  // of the weapon rack

void Order(Hand& hand, LobbyPlayer& player, const std::string& house, const char* formula, const char* press) {
  hand.Use(*Node::Find("Entrance/" + house));
  player.RunSeconds(0.5);
  hand.Press("配方");
  player.RunSeconds(0.1);
  hand.Press(formula);
  player.RunSeconds(0.1);
  hand.Press(press);
}

struct WorkshopTest : LobbyTest {
  WorkshopTest() { GoToTown(); }
  void GoToTown() {
    player.EnterTown();
    WorkShop_Module::GetModule().SendGetWorkshopInfoReq();
    WareHouse_Module::GetModule().SendStoreQueryReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(4);
  }
  void LogInAgain() {  // as after another login
    ModuleBase::ClearPlayerData();
    Login_Module::Uin = account.uin;
    RoleEditing_Module::GetModule().Refresh();
    GoToTown();
  }
  void UseHouse(const std::string& house) {
    hand.Use(*Node::Find("Entrance/" + house));
    RunSeconds(0.5);
  }
  void AddToStore(int item, int count) { server.ChangeItems(account, {{item, count}}, NotifyType_Store); }
  void UpgradeHouse(const std::string& house) {
    UseHouse(house);
    hand.Press("升级");
    RunSeconds(2);
  }
  void Order(const std::string& house, const char* formula, const char* press) {
    ::Order(hand, player, house, formula, press);
  }
  static std::vector<int> CarriedIDs() {
    std::vector<int> bar;
    for (const auto& weapon : WorldMgr::Get()->EntHost()->WeaponComp->WeaponList()) bar.push_back(weapon->ID);
    return bar;
  }
  template <class Pickup = CGameObjFoodEntity4002>
  static std::vector<int> DroppedItems() {
    std::vector<int> items;
    for (const auto* const item : WorldMgr::Get()->GetEntities<Pickup>()) {
      if (!IsDeadOrRemoved(item)) items.push_back(item->dropData->ItemId);
    }
    return items;
  }
  LobbyAccount& account = server.Account(77);
};

}  // namespace

TEST_F(WorkshopTest, BuysALevelAndMakesAnItem) {
  UseHouse(carpenter);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"道具作坊", "露天作坊", "0/50"}));
  hand.Press("升级");  // he can't pay
  RunSeconds(1);
  EXPECT_EQ(WorkShop_Module::GetModule().GetWorkShopLv(E_WORKSHOP_TYPE_PROP), 0);
  AddToStore(coins, 60);
  AddToStore(timber, 7);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("60/50"));
  hand.Press("升级");
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_WorkShopPanel));
  const auto isAtWork = [] {
    return LobbySceneMgr::Instance()->m_buildingTiejiang->GetParameter<int>("workShopAniExit_wangtiejiang");
  };
  EXPECT_EQ(isAtWork(), 1);
  RunSeconds(1.5);
  EXPECT_EQ(isAtWork(), 0);

  Order(carpenter, "镐子", "解锁");
  RunSeconds(2.5);
  EXPECT_THAT(DroppedItems<CGameObjFoodEntity4001>(), Contains(pickaxe));
  RunSeconds(4);
  EXPECT_THAT(DroppedItems<CGameObjFoodEntity4001>(), Not(Contains(pickaxe)));
  EXPECT_EQ(account.OwnedCount(pickaxe), 1);
  Order(carpenter, "镐子", "制作");
  RunSeconds(1);
  EXPECT_EQ(account.OwnedCount(pickaxe), 2);
  EXPECT_EQ(account.OwnedCount(timber, NotifyType_Store), 1);
}

TEST_F(WorkshopTest, ShowsEachFormulaWhereItCanBePressed) {
  AddToStore(coins, 50);
  UpgradeHouse(kitchen);
  UseHouse(kitchen);
  const auto page = [](const char* name) -> const Node& {
    return *GameUtility::FindDeepChild(*Node::Find("UIRoot"), name);
  };
  auto icons = page("Obj_FormulaContent").GetAllBelow<Image>();  // what this level brings, and the next one
  std::erase_if(icons, [](const Image* icon) { return icon->GetNode().name != "Img_Bg"; });
  ExpectNoOverlap(icons);
  hand.Press("配方");
  RunSeconds(0.1);
  const Node& list = page("Obj_FormulaParent");
  EXPECT_GT(list.Children().size(), 1u);
  ExpectAllFit(list, list.GetAllBelow<CButtonVok>());
}

// The player can't take items out of the warehouse, so what the hero uses has to come into the bag.
TEST_F(WorkshopTest, PutsEachNewItemWhereTheHeroCanUseIt) {
  constexpr int porridge = 5101, axe = 30301;
  AddToStore(coins, 50);
  AddToStore(wheat, 2);
  UpgradeHouse(kitchen);
  Order(kitchen, "麦粥", "解锁");
  RunSeconds(1);
  EXPECT_EQ(BackPack_Module::GetModule().GetModuleData().GetItemCount(porridge), 1);

  EXPECT_EQ(server.Give(account, {{bow, 1}, {axe, 2}, {timber, 1}}), 0);
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), Contains(bow));
  EXPECT_EQ(account.OwnedCount(timber, NotifyType_Store), 1);
  const auto& items = BackPack_Module::GetModule().GetModuleData()._Item;
  PropData tool = *std::ranges::find(items, axe, &PropData::IiD);
  tool.Wear = 0;
  BackPack_Module::GetModule().UpdateItemWear(tool);
  RunSeconds(1);
  EXPECT_EQ(account.OwnedCount(axe), 1);  // each wears by itself
  EXPECT_EQ(BackPack_Module::GetModule().GetModuleData().GetItemCount(axe), 1);
}

TEST_F(WorkshopTest, KeepsAFormulaUnlockedWhenThePlayerLeavesAtOnce) {
  AddToStore(coins, 60);
  AddToStore(wheat, 5);
  UpgradeHouse(kitchen);
  Order(kitchen, "麦粥", "解锁");
  RunFrame(), RunFrame(), RunFrame();
  player.EnterTown();
  RunSeconds(4);
  EXPECT_TRUE(WorkShop_Module::GetModule().IsUnlocked(E_ITEM_USE_TYPE_KITCHEN, 5101));
}

// Unlocking costs timber, and buying costs coins, but both are the same request. After the first has unlocked the
// formula, a second one would buy a weapon.
TEST_F(WorkshopTest, BuysNoWeaponWhenThePlayerPressesUnlockAgainAfterALostReply) {
  AddToStore(timber, 20);
  AddToStore(coins, 500);
  UpgradeHouse(smithy);
  const int had = account.OwnedCount(coins);
  LoseReplyTo([&] { Order(smithy, "游侠手枪", "解锁"); });
  hand.Press("解锁");  // the window still shows the formula as locked
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), had);
  WorkShop_Module::GetModule().Refresh();  // as after each login
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("购买"));
  hand.Press("购买");
  RunSeconds(0.5);
  EXPECT_LT(account.OwnedCount(coins), had);
}

TEST_F(WorkshopTest, ShowsTheMissingConditionsOfALockedFormula) {
  AddToStore(coins, 60);
  UpgradeHouse(smithy);
  UseHouse(smithy);
  hand.Press("配方");
  RunSeconds(0.1);
  hand.Press("长弓");
  RunSeconds(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"铁匠铺等级达到1级", "(1/1)", "墨家小飞好感度达到2级", "(1/2)"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("解锁")));
  hand.Press("守卫之刃");
  RunSeconds(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"铁匠铺等级达到2级", "(1/2)"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("墨家小飞好感度达到2级")));
}

TEST_F(WorkshopTest, KeepsAFormulaUnlockedWhileItsPersonIsAway) {
  AddToStore(coins, 500);
  AddToStore(timber, 20);
  UpgradeHouse(smithy);
  const auto gunsmith = Make<TBaseNpcInfo>();
  gunsmith->iNpcID = 2006;
  gunsmith->iLvl = 2;
  NPCTask_Module::GetModule().GetModuleData().NpcFavoInfos = {gunsmith};
  Order(smithy, "长弓", "解锁");
  RunSeconds(3);
  const int owned = account.OwnedCount(coins);
  gunsmith->bVanish = true;
  Order(smithy, "长弓", "购买");
  RunSeconds(3);
  EXPECT_EQ(account.OwnedCount(coins), owned - 60);
}

struct RackTest : WorkshopTest {
  RackTest() {
    AddToStore(coins, 1000);
    AddToStore(timber, 50);
    UpgradeHouse(smithy);
    Order(smithy, "游侠手枪", "解锁");
    RunSeconds(3);
  }
  void BuyGun() {
    Order(smithy, "游侠手枪", "购买");
    RunSeconds(3);
  }
  static std::vector<int> Rack() {  // by place; 0: empty. New weapons leave the place in the middle free
    const auto& slots = WeaponPlatform_Module::GetModule().GetModuleData().WeaponPlatforms;
    return {slots.begin() + 1, slots.end()};
  }
  // Starts a run. Presses the button as often as needed, and returns the seconds that it took.
  double StartRun() {
    double waited = 0;
    for (; CGameBoot::IsLobbyState() && waited < 100; waited += 0.1) {
      hand.Press("开始战斗");
      if (CGameBoot::IsLobbyState()) RunFrame(0.1);
    }
    while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    return waited;
  }
};

TEST_F(RackTest, KeepsAForgedWeaponUntilTheServerGivesItToTheHero) {
  EXPECT_THAT(DroppedItems(), IsEmpty());  // a formula alone is no weapon
  BuyGun();
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  server.RefuseNext(E_MSG_ID_WEAPON_PLAT_PICK, E_SVR_RET_FAILED);
  UseHouse(firstPlace);
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  UseHouse(firstPlace);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

// Otherwise the next report of the hero's weapons would lack it, and the server would remove it.
TEST_F(RackTest, ArmsTheHeroThoughTheReplyWasUnreadable) {
  BuyGun();
  server.DamageNextReply(E_MSG_ID_WEAPON_PLAT_PICK);
  UseHouse(firstPlace);
  RunSeconds(1);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, PutsAnExchangedWeaponOnTheRackOnly) {
  BuyGun();
  BuyGun();
  UseHouse(firstPlace);
  ASSERT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  UseHouse(secondPlace);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  EXPECT_THAT(Rack(), ElementsAre(0, gun, 0, 0, 0));
}

TEST_F(RackTest, RestoresAllWeaponsAfterALogin) {
  for (int i = 0; i < 3; ++i) BuyGun();
  UseHouse(firstPlace);
  WorldMgr::Get()->EntHost()->WeaponComp->ChangeWeapon(1);
  WorldMgr::Get()->EntHost()->WeaponComp->DestroyMainWeapon({});  // the blade
  RunSeconds(0.5);
  UseHouse(secondPlace);
  ASSERT_THAT(CarriedIDs(), ElementsAre(gun, gun));
  for (int i = 0; i < 2; ++i) {
    LogInAgain();
    EXPECT_THAT(CarriedIDs(), ElementsAre(gun, gun));
    EXPECT_THAT(Rack(), ElementsAre(0, 0, 0, gun, 0));
    EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  }
}

TEST_F(RackTest, IsEmptyDuringAVisitToAFriend) {
  constexpr int friendly = 78;
  MakeFriends(server, 77, friendly);
  BuyGun();
  const auto host = Make<TFriendAccountID>();
  host->uUin = friendly;
  FriendVisit_Module::GetModule().SendReqVisitFriend(host);
  RunSeconds(0.5);
  EXPECT_THAT(DroppedItems(), IsEmpty());
  FriendVisit_Module::GetModule().EndVisit();
  RunSeconds(0.5);
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
}

TEST_F(RackTest, TakesAWeaponIntoARunAndLeavesItThere) {
  BuyGun();
  UseHouse(firstPlace);
  hand.Press("开始战斗");
  while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), testing::UnorderedElementsAre(gun, blade));
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));  // the gun stayed in the run
}

TEST_F(RackTest, TakesTwoOfAKindIntoARun) {
  account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {0, blade}};
  GoToTown();
  UseHouse(firstPlace);
  ASSERT_THAT(CarriedIDs(), ElementsAre(blade, blade));
  StartRun();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade, blade));
}

TEST_F(RackTest, DelaysARunUntilTheTakenWeaponHasCome) {
  BuyGun();
  server.quirks.maxReplySeconds = 6;
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(1);
  hand.Press("开始战斗");
  EXPECT_THAT(hand.ReadScreen(), Contains("正在准备，请稍候"));
  StartRun();
  EXPECT_THAT(CarriedIDs(), testing::UnorderedElementsAre(gun, blade));
  server.quirks.maxReplySeconds = 0;
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
}

// The server has given the weapon, but the client doesn't know it.
TEST_F(RackTest, KeepsTheWeaponAtHomeWhenNoReplyComesBeforeARun) {
  BuyGun();
  server.DamageNextReply(E_MSG_ID_WEAPON_PLAT_PICK);
  server.IgnoreNext(E_MSG_ID_QUERY_WEAPON_INFO);
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(1);
  EXPECT_LT(StartRun(), 20);
  EXPECT_THAT(CarriedIDs(), ElementsAre(blade));
  GoToTown();
  RunSeconds(20);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, StartsARunThoughTheWeaponsCannotChange) {
  WorldMgr::Get()->RemoveEntity(*WorldMgr::Get()->EntHost());
  WeaponPlatform_Module::GetModule().OnHeroChange();
  EXPECT_LT(StartRun(), 1);
  EXPECT_THAT(TakeFailures(), ElementsAre("weapons: 【武器台】无法获得主角角色"));
}

// Tries each rendered frame after the loss. Without a connection, the run doesn't wait for a reply.
TEST_F(RackTest, KeepsTheWeaponAtHomeWhenTheConnectionEndsBeforeARun) {
  for (int frames = 0; frames < 6; ++frames) {
    SCOPED_TRACE(frames);
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {0, gun}};
    GoToTown();
    server.dropsReplies = true;
    WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(1);
    RunFrames();
    server.dropsReplies = false;
    server.DisconnectAll();
    for (int i = 0; i < frames; ++i) RunFrame();
    EXPECT_LT(StartRun(), 1);
    WeaponPlatform_Module::GetModule().Refresh();  // as after each login
    RunSeconds(1);
    GoToTown();
    EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
    EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
  }
}

// The server doesn't know the weapon with which a new player begins, and would take its slot for a free one.
TEST_F(RackTest, LosesNoWeaponWhenTwoAreTakenRightAfterTheLogin) {
  GiveHero(account, 1101);
  account.GetData<TownWeapons>() = {.carried = {}, .rack = {0, gun, bow}};
  LogInAgain();
  EXPECT_THAT(account.GetData<TownWeapons>().carried, IsEmpty());
  for (const int place : {1, 2}) WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(place);
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_THAT(Rack(), ElementsAre(0, gun, 0, 0, 0));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

TEST_F(RackTest, RepeatsARefusedReportRightAfterTheLogin) {
  GiveHero(account, 1101);
  account.GetData<TownWeapons>() = {};
  LogInAgain();
  server.RefuseNext(E_MSG_ID_UPDATE_WEAPON_SLOT, E_SVR_RET_FAILED);
  ASSERT_EQ(server.Give(account, {{bow, 1}}), 0);
  RunSeconds(1);
  EXPECT_THAT(account.GetData<TownWeapons>().carried, ElementsAre(bow, blade));
}

TEST_F(RackTest, KeepsTheWeaponsAtHomeWhenARunStartsBeforeTheyCome) {
  BuyGun();
  UseHouse(firstPlace);
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, [](LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
    client.Refuse(E_MSG_ID_QUERY_WEAPON_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  GoToTown();
  ASSERT_THAT(CarriedIDs(), ElementsAre(blade));
  hand.Press("开始战斗");
  while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  RegisterFeatures(server);
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, ForgesNoWeaponWhenTheRackIsFull) {
  for (int i = 0; i < 4; ++i) BuyGun();
  EXPECT_THAT(Rack(), ElementsAre(gun, gun, 0, gun, gun));
  const int money = account.OwnedCount(coins);
  Recorder recorder;
  Order(smithy, "游侠手枪", "购买");
  RunSeconds(1);
  EXPECT_THAT(Recorder::Take(), Contains("tip 当前武器台已满，请先取走武器台上的武器"));
  EXPECT_EQ(account.OwnedCount(coins), money);
}

TEST_F(RackTest, GivesATakenWeaponInTheNextTown) {
  BuyGun();
  BuyGun();
  const auto askAndLeave = [&](const char* place, void (CGameBoot::*leave)(CGameBoot::Action)) {
    hand.Use(*Node::Find(std::string("Entrance/") + place));
    for (int i = 0; i < 4; ++i) RunFrame();
    (CGameBoot::Instance().Get()->*leave)({});
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(4);
  };
  askAndLeave(firstPlace, &CGameBoot::EnterToLobby);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_THAT(Rack(), ElementsAre(0, gun, 0, 0, 0));
}

// The server has forged and given weapons, but the replies were lost.
TEST_F(RackTest, ShowsTheServersWeaponsAfterALostConnection) {
  const auto lose = [&](const std::function<void()>& answer) {
    server.dropsReplies = true;
    answer();
    server.dropsReplies = false;
    server.DisconnectAll();
    RunSeconds(2);
    WeaponPlatform_Module::GetModule().Refresh();
    RunSeconds(1);
  };
  lose([&] { Order(smithy, "游侠手枪", "购买"); });
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  EXPECT_THAT(DroppedItems(), ElementsAre(gun));
  lose([&] { UseHouse(firstPlace); });
  EXPECT_THAT(DroppedItems(), IsEmpty());
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
}

TEST_F(RackTest, GivesTheSecondWeaponThoughItsReplyIsLost) {
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  for (const bool hasArrived : {true, false}) {
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {0, gun, bow}};
    rack.SendQueryWeaponInfoReq();
    RunSeconds(1);
    rack.SendWeaponPlatPickReq(1);
    RunFrame();  // the hero has the first weapon, but the report is still to come
    (hasArrived ? server.dropsReplies : server.ignoresRequests) = true;
    rack.SendWeaponPlatPickReq(2);
    RunSeconds(0.5);
    server.dropsReplies = server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(2);
    rack.Refresh();  // as after each login
    RunSeconds(1);
    EXPECT_THAT(CarriedIDs(), ElementsAre(hasArrived ? bow : gun, blade));
    EXPECT_THAT(Rack(), ElementsAre(0, hasArrived ? gun : bow, 0, 0, 0));
    EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
  }
}

// The hero has a new weapon, but the report about it is lost. So the server's list is older than his weapons.
TEST_F(RackTest, KeepsANewWeaponThatTheServersListLacks) {
  server.IgnoreNext(E_MSG_ID_UPDATE_WEAPON_SLOT);
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(1);
  WeaponPlatform_Module::GetModule().Refresh();  // as after each login
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  RunSeconds(200);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

TEST_F(RackTest, GivesALateWeaponTogetherWithTheOthers) {
  account.GetData<TownWeapons>() = {.carried = {bow}, .rack = {0, gun}};
  WeaponPlatform_Module::GetModule().Refresh();
  RunSeconds(1);
  server.quirks.maxReplySeconds = 2;
  UseHouse(firstPlace);
  player.EnterTown();
  RunSeconds(10);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, bow));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

TEST_F(RackTest, TakesOverTheChangeOfAnotherDevice) {
  server.IgnoreNext(E_MSG_ID_UPDATE_WEAPON_SLOT);
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(1);
  account.GetData<TownWeapons>().carried = {gun};
  server.DisconnectAll();
  RunSeconds(2);
  WeaponPlatform_Module::GetModule().Refresh();  // as after each login
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

TEST_F(RackTest, RepeatsARefusedReportOnceAndKeepsTheWeapons) {
  int heard = 0;
  server.On(E_MSG_ID_UPDATE_WEAPON_SLOT, [&](LobbyClient& client, const TMsgReqUpdateWeaponSlot&) {
    ++heard;
    client.Refuse(E_MSG_ID_UPDATE_WEAPON_SLOT, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  HeldWeapons_Module::GetModule().OnGranted(bow);
  RunSeconds(20);
  EXPECT_EQ(heard, 2);
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  RegisterFeatures(server);
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(bow, blade));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

// For the server, the hero has taken all his weapons into the run.
TEST_F(RackTest, GivesAWeaponThatComesAfterAShortRun) {
  BuyGun();
  server.quirks.maxReplySeconds = 6;
  UseHouse(firstPlace);
  for (const auto leave : {&CGameBoot::EnterToBattle, &CGameBoot::EnterToLobby}) {
    (CGameBoot::Instance().Get()->*leave)({});
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  }
  RunSeconds(30);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

// Tries each rendered frame between the town and the run.
TEST_F(RackTest, GivesAWeaponThatComesWhileARunLoads) {
  for (int frames = 0; frames < 8; ++frames) {
    SCOPED_TRACE(frames);
    account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {0, gun}};
    player.EnterTown();
    RunSeconds(1);
    server.quirks.maxReplySeconds = 3;
    WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(1);
    RunFrame();
    CGameBoot::Instance()->EnterToBattle();
    for (int i = 0; i < frames; ++i) RunFrame();
    RunFrame(3);  // here it comes
    server.quirks.maxReplySeconds = 0;
    while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    const bool hasItThere = std::ranges::count(CarriedIDs(), +gun) > 0;
    RunSeconds(3);
    player.EnterTown();
    RunSeconds(2);
    EXPECT_EQ(std::ranges::count(CarriedIDs(), +gun), hasItThere ? 0 : 1);
    EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
  }
}

// The second weapon replaces the first one, which lies on the rack again.
TEST_F(RackTest, DoublesNoWeaponWhenTwoComeWhileARunLoads) {
  account.GetData<TownWeapons>() = {.carried = {blade}, .rack = {0, gun, bow}};
  player.EnterTown();
  RunSeconds(1);
  server.quirks.maxReplySeconds = 3;
  for (const int place : {1, 2}) WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(place);
  RunFrame();
  CGameBoot::Instance()->EnterToBattle();
  RunFrame(3);  // here they come
  server.quirks.maxReplySeconds = 0;
  while (!CGameBoot::IsBattleState() || CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  player.EnterTown();
  RunSeconds(2);
  EXPECT_EQ(std::ranges::count(CarriedIDs(), +gun) + std::ranges::count(Rack(), +gun), 1);
}

TEST_F(RackTest, GivesTheOldWeaponBackThoughTheReplyIsLost) {
  account.GetData<TownWeapons>() = {.carried = {gun, blade}, .rack = {0, bow}};
  player.EnterTown();
  RunSeconds(1);
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  rack.SendWeaponPlatPickReq(1);
  RunFrame();  // he has the bow
  LoseReplyTo([&] { rack.SendWeaponPlatPickReq(1); });
  rack.Refresh();  // as after each login
  RunSeconds(1);
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, blade));
  EXPECT_THAT(Rack(), ElementsAre(bow, 0, 0, 0, 0));
  EXPECT_EQ(account.GetData<TownWeapons>().carried, CarriedIDs());
}

TEST_F(WorkshopTest, ShowsNothingOfAnotherWorkshopAtAnUnknownLevel) {
  ErrorLog errors;
  UseHouse(carpenter);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel);
  const auto grown = Make<TWorkshopInfo>();
  grown->shType = E_ITEM_USE_TYPE_SMITHY;
  grown->shLevel = 9;
  WorkShop_Module::GetModule().GetModuleData().vWorkshopList = {grown};
  UseHouse(smithy);
  EXPECT_THAT(hand.ReadScreen(), Contains("铁匠铺"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("露天作坊")));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("升级")));
  EXPECT_THAT(errors.Take(), Contains("[WS_LevelPage]找不到对应的配置 type:1 level:9"));
}

TEST_F(WorkshopTest, SkipsInvalidEntriesOfTheServer) {
  const auto weapons = [](LobbyClient& client, const TMsgReqQueryWeaponInfo&) {
    const auto reply = Make<TMsgResQueryWeaponInfo>();
    reply->vecWeaponSlot = {unknown, gun, -1, bow, gun, gun};
    for (const auto& [slot, item] : {std::pair(9, +gun), {0, +gun}, {1, +unknown}, {2, +timber}, {4, +bow}}) {
      reply->vecWeaponPlat.push_back(Make<TWeaponPlat>());
      reply->vecWeaponPlat.back()->cID = uint8_t(slot);
      reply->vecWeaponPlat.back()->iEquipID = item;
    }
    client.SendReply(E_MSG_ID_QUERY_WEAPON_INFO, reply);
  };
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, weapons);
  GoToTown();
  EXPECT_THAT(CarriedIDs(), ElementsAre(gun, bow));
  EXPECT_THAT(DroppedItems(), ElementsAre(bow));

  // A weapon for a slot that doesn't exist, and an unknown item.
  server.On(E_MSG_ID_WORKSHOP_MERGER, [](LobbyClient& client, const TMsgReqWorkshopMerger& request) {
    const auto reply = Make<TMsgResWorkshopMerger>();
    reply->shType = request.shType;
    reply->iItemID = unknown;
    reply->stWeapon = Make<TWeaponPlat>();
    reply->stWeapon->cID = 77;
    reply->stWeapon->iEquipID = gun;
    client.SendReply(E_MSG_ID_WORKSHOP_MERGER, reply);
  });
  for (const int shop : {0, 1, 2, 5}) {
    WorkShop_Module::GetModule().SendWorkshopMergerReq(E_WORKSHOP_TYPE(shop), 1, true);
    RunSeconds(6);
  }
  EXPECT_THAT(DroppedItems(), ElementsAre(bow));
}

// The logic core has a thread of its own or shares one.
TEST(RackThreads, GiveTheHeroTheSameWeaponsInEachMode) {
  for (const auto threads : {eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N}) {
    LobbyServer server;
    RegisterFeatures(server);
    LobbyPlayer player(
        server.port, 77, [&] { server.PollUntilIdle(); }, threads);
    ClaimTodaysSignIn(server.Account(77));
    Hand hand([&] { player.RunFrame(); });
    player.EnterTown();
    WorkShop_Module::GetModule().SendGetWorkshopInfoReq();
    WareHouse_Module::GetModule().SendStoreQueryReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    player.RunSeconds(4);
    server.ChangeItems(server.Account(77), {{coins, 1000}, {timber, 50}}, NotifyType_Store);
    hand.Use(*Node::Find(std::string("Entrance/") + smithy));
    player.RunSeconds(0.5);
    hand.Press("升级");
    player.RunSeconds(2);
    for (const char* const press : {"解锁", "购买"}) {
      Order(hand, player, smithy, "游侠手枪", press);
      player.RunSeconds(3);
    }
    hand.Use(*Node::Find(std::string("Entrance/") + firstPlace));
    player.RunSeconds(0.5);
    EXPECT_THAT(HeldWeapons_Module::GetModule().GetModuleData().held, ElementsAre(gun, blade));
  }
}
