#include <gmock/gmock.h>

#include "app/lobby/heroes.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/heroes/role_editing_panel.h"
#include "lobby/heroes/role_select_ui_ctrl.h"
#include "lobby/team/team_up_module.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int ranger = 1001, warden = 1101;  // a new player chooses one of them
constexpr int scout = 1002;                  // costs 300 beans
constexpr const char *rangersName = "妮妮", *wardensName = "卡卡", *scoutsName = "莉莉", *knightsName = "当当",
                     *prophetsName = "灵灵", *monksName = "默默";
constexpr const char *selectButton = "选择", *unlockButton = "解锁", *upgradeButton = "升级";
constexpr int scoutsWeapon = 80002, anotherWeapon = 80003;
constexpr int beans = 10, wheat = 30201;

class HeroesTest : public LobbyTest {
 protected:
  explicit HeroesTest(std::initializer_list<int> owned = {ranger}) {
    for (const int hero : owned) GiveHero(account, hero);
    roster.SendGetAllRoleReq();
    player.EnterTown();
    RunSeconds(0.5);
  }
  Player& TownHero() { return *WorldMgr::Get()->EntHost(); }
  std::vector<int> Weapons() {
    std::vector<int> weapons;
    for (const auto& weapon : TownHero().WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
    return weapons;
  }
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunSeconds(0.5);
  }

  LobbyAccount& account = server.Account(77);  // the player's
  RoleEditing_Module& roster = RoleEditing_Module::GetModule();
};

}  // namespace

TEST_F(HeroesTest, ShowsAHeroInTheTownAfterThePlayerHasUnlockedOrSelectedHim) {
  EXPECT_EQ(TownHero().IDType, ranger);
  TownHero().WeaponComp->OnPickWeapon(anotherWeapon);
  Open(PanelType::WindowID_RoleEditing);
  EXPECT_THAT(hand.ReadScreen(),
              IsSupersetOf({rangersName, scoutsName, knightsName, prophetsName, monksName, upgradeButton}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(wardensName)));  // the first hero that the player didn't choose

  // The player unlocks the scout.
  hand.Press(scoutsName);
  hand.Press(unlockButton);  // without beans
  RunSeconds(0.5);
  EXPECT_EQ(TownHero().IDType, ranger);
  server.ChangeItems(account, {{beans, 350}});
  RunSeconds(0.5);
  hand.Press(unlockButton);
  RunSeconds(0.5);
  EXPECT_EQ(TownHero().IDType, scout);
  EXPECT_THAT(Weapons(), testing::UnorderedElementsAre(scoutsWeapon, anotherWeapon));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"50", upgradeButton}));  // 50 beans are left

  // He selects the ranger again.
  hand.Press(rangersName);
  EXPECT_EQ(TownHero().IDType, scout);  // the player only looks at the other hero
  hand.Press(selectButton);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleEditing);  // before the reply comes
  RunSeconds(0.5);
  EXPECT_EQ(TownHero().IDType, ranger);
  EXPECT_EQ(WorldMgr::Get()->GetPlayers().size(), 1u);
  EXPECT_EQ(BattleContext::Get().iRoleID, ranger);
}

TEST_F(HeroesTest, ARunHasTheHeroWhoWasSelectedJustBeforeAndHisWeapon) {
  GiveHero(account, scout);
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  server.quirks.maxReplySeconds = 2;  // the reply may come after the run was requested
  roster.SendSelectRoleReq(scout);
  for (; CGameBoot::IsLobbyState(); RunFrame()) TeamUp_Module::GetModule().StartSoloRun();  // until a run begins
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  EXPECT_EQ(TownHero().IDType, scout);
  EXPECT_THAT(Weapons(), ElementsAre(scoutsWeapon));
}

TEST_F(HeroesTest, ShowsAllHeroesOnTheScreenInBothWindows) {
  for (const PanelType id : {PanelType::WindowID_RoleEditing, PanelType::WindowID_RoleSelect}) {
    Open(id);
    const Node& window = Node::Find("UIRoot")->GetAllBelow<HeroPanel>().at(0)->GetNode();
    ExpectAllFit(window, window.GetAllBelow<HeroListEntry>());
    App_Panel::Instance().CloseWindow(id);
  }
}

TEST_F(HeroesTest, ThePlayerCannotDragTheBarsOfAHeroesAttributes) {
  for (const PanelType id : {PanelType::WindowID_RoleEditing, PanelType::WindowID_RoleSelect}) {
    Open(id);
    const auto bars = Node::Find("UIRoot")->GetAllBelow<Slider>();
    EXPECT_EQ(bars.size(), 4u);  // health, energy, shield and critical hits
    for (const Slider* const bar : bars) {
      const float before = bar->value;
      for (const float distance : {-50.f, 50.f}) hand.Drag(bar->GetNode(), {distance, 0});
      EXPECT_EQ(bar->value, before);
    }
    App_Panel::Instance().CloseWindow(id);
  }
}

TEST_F(HeroesTest, TellsHowThePlayerCanGetTheOtherHeroes) {
  Open(PanelType::WindowID_RoleEditing);
  hand.Press(knightsName);
  hand.Press("解锁  ¥30");                                   // "unlock for 30 yuan"
  EXPECT_THAT(hand.ReadScreen(), Contains("充值暂未开放"));  // "you can't pay with money yet"
  hand.Press(prophetsName);
  EXPECT_THAT(hand.ReadScreen(), Contains("广告商店获得"));  // "in the ad shop"
  hand.Press(monksName);
  EXPECT_THAT(hand.ReadScreen(), Contains("七日签到获得"));  // "from the seven-day sign-in"
}

TEST_F(HeroesTest, TakesThePriceOfAStarAndStrengthensTheHeroAtOnce) {
  Open(PanelType::WindowID_RoleEditing);
  const int64_t health = TownHero().HPMaxValue();
  constexpr int stars = 1, price = 5, healthOfFirstStar = 50;
  roster.SendUpgradeRoleReq(ranger, stars);  // the warehouse is empty: the server refuses
  RunSeconds(0.5);
  EXPECT_EQ(roster.Find(ranger)->nLvl, 0);
  server.ChangeItems(account, {{wheat, price + 2}}, NotifyType_Store);
  roster.SendUpgradeRoleReq(ranger, stars);
  RunSeconds(0.5);
  EXPECT_EQ(roster.Find(ranger)->nLvl, 1);
  EXPECT_EQ(roster.GetAddtionalHP(ranger), healthOfFirstStar);
  EXPECT_EQ(TownHero().StrengthenLevel, 1);
  EXPECT_EQ(TownHero().HPMaxValue(), health + healthOfFirstStar);
  EXPECT_EQ(account.OwnedCount(wheat, NotifyType_Store), 2);
  EXPECT_EQ(BattleContext::Get().nLvl, 1);
}

TEST_F(HeroesTest, TheSimpleWindowClosesWhenAHeroWasSelected) {
  GiveHero(account, scout);
  roster.SendGetAllRoleReq();
  Open(PanelType::WindowID_RoleSelect);
  hand.Press(scoutsName);
  hand.Press(selectButton);
  RunSeconds(0.5);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleSelect));
  EXPECT_EQ(TownHero().IDType, scout);
}

TEST_F(HeroesTest, AListMarksOnlyTheHeroWhoWasChosenLast) {
  struct List : Component {
    Child<ToggleGroup> group{this, "list"};
    ChildList<HeroListEntry> heroes{this, "list/hero"};
  };
  List& list = Node::Create("heroes").Add<List>();
  std::vector<int> chosen;
  RoleSelect_UICtrl::InitRoleSelection(list.heroes, *list.group, [&](int hero) { chosen.push_back(hero); });
  for (const int hero : {ranger, scout}) list.heroes.Find(hero)->GetNode().Get<Toggle>()->Set(true);
  EXPECT_THAT(chosen, ElementsAre(ranger, scout));
  const auto isMarked = [&](int hero) {
    return list.heroes.Find(hero)->GetNode().Child("Frame/selectHighlight").IsActive();
  };
  EXPECT_FALSE(isMarked(ranger));
  EXPECT_TRUE(isMarked(scout));
}

TEST_F(HeroesTest, IgnoresImpossibleHeroesFromTheServer) {
  server.On(E_MSG_ID_GET_ALL_ROLE, [](LobbyClient& client, const TMsgReqGetAllRole&) {
    const auto reply = Make<TMsgResGetAllRole>();
    constexpr int unknownHero = 999;
    for (const auto& [id, stars] : {std::pair(unknownHero, 0), std::pair(warden, 3), std::pair(scout, -1)}) {
      reply->vecCliRoleInfo.push_back(Make<TCliRoleInfo>());
      reply->vecCliRoleInfo.back()->iRoleID = id;
      reply->vecCliRoleInfo.back()->nLvl = int16_t(stars);
    }
    reply->iCurrentRoleID = warden;
    client.SendReply(E_MSG_ID_GET_ALL_ROLE, reply);
  });
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  EXPECT_EQ(roster.GetModuleData().rolesInfo.size(), 1u);
  EXPECT_EQ(TownHero().IDType, warden);
  EXPECT_EQ(TownHero().StrengthenLevel, 3);
  EXPECT_EQ(CDT_Character_Char::RemovedRoleID, ranger);

  // The client forgets the account.
  ModuleBase::ClearAllData();
  RunSeconds(0.5);
  EXPECT_EQ(CDT_Character_Char::RemovedRoleID, 0);  // another account may have chosen this hero
  EXPECT_EQ(BattleContext::Get().iRoleID, warden);  // the default
  EXPECT_EQ(BattleContext::Get().nLvl, 0);
}

TEST_F(HeroesTest, SkipsAStarThatCannotBeRead) {
  // The first and the third star have the strengthening 1, which adds health. The second has 999, which doesn't exist.
  AddToSampleGame("[Character_Char]\niID iTypeID sStrengthen\n1099 1 1;1|2;999|3;1\n");
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  EXPECT_EQ(TakeFailures().size(), 1u);
  const auto getHealth = [&](int stars) { return roster.GetStarBonuses(1099, stars).addHP; };
  const int healthOfOneStar = getHealth(1);
  EXPECT_GT(healthOfOneStar, 0);
  EXPECT_EQ(getHealth(2), healthOfOneStar);
  EXPECT_EQ(getHealth(3), 2 * healthOfOneStar);
}

struct NewcomerTest : HeroesTest {
  NewcomerTest() : HeroesTest({}) {}
};
TEST_F(NewcomerTest, ANewPlayerChoosesOneOfTwoHeroesAndNeverSeesTheOther) {
  EXPECT_EQ(TownHero().IDType, warden);  // the default until the player has a hero
  roster.SendSelectRoleNewbieReq(scout);
  RunSeconds(0.5);
  EXPECT_EQ(roster.GetModuleData().currSelectRole, nullptr);
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);  // the scout can't be the first hero
  roster.SendSelectRoleNewbieReq(ranger);
  RunSeconds(0.5);
  EXPECT_EQ(TownHero().IDType, ranger);
  EXPECT_TRUE(roster.Find(ranger));
  EXPECT_EQ(CDT_Character_Char::RemovedRoleID, warden);
}
