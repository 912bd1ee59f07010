// The heroes that a player owns, and the windows in which he gets and selects them.
#include <gmock/gmock.h>

#include "app/lobby/heroes.h"
#include "battle/combat/attributes.h"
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
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

using heroes::ranger, heroes::warden;  // a new player chooses one of them, and never sees the other
using heroes::scout;                   // costs 300 beans
// The tests press and read these texts exactly as the windows show them, so a renamed hero or
// button in the game has to be renamed here too.
constexpr const char *rangersName = "妮妮", *wardensName = "卡卡", *scoutsName = "莉莉", *knightsName = "当当",
                     *prophetsName = "灵灵", *monksName = "默默";
constexpr const char *selectButton = "选择", *unlockButton = "解锁", *upgradeButton = "升级";
constexpr int scoutsWeapon = weapons::rifle;
// This is the id of the item, not an amount. In ChangeItems it stands first in a pair, with the
// count after it.
constexpr int beans = 10;

// Puts a player with the given heroes, by default just the ranger, into the town. The heroes must
// be on the server's account before the list is requested, because the client learns from the
// reply whom the player owns. A test that gives another hero later has to request the list again,
// or to call RefreshLikeALogin, before the client can know of him.
class HeroesTest : public LobbyTest {
 protected:
  explicit HeroesTest(std::initializer_list<int> owned = {ranger}) {
    for (const int hero : owned) GiveHero(account, hero);
    roster.SendGetAllRoleReq();
    player.EnterTown();
    // Lets the reply with the list arrive, so that each test starts with a client that already
    // knows its heroes.
    RunSeconds(0.5);
  }
  // Asks the world anew at each call, so that a test sees the hero who has taken the place of
  // another. There must be a host in the world, since the pointer isn't checked.
  Player& OwnHero() { return *WorldMgr::Get()->EntHost(); }
  std::vector<int> CarriedWeapons() {
    std::vector<int> weapons;
    for (const auto& weapon : OwnHero().WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
    return weapons;
  }
  // The half second lets the window finish opening before a test reads the screen or presses
  // anything.
  void Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunSeconds(0.5);
  }

  LobbyAccount& account = server.Account(77);  // the player's
  RoleEditing_Module& roster = RoleEditing_Module::GetModule();
};

using HeroesBeforeTheirList = LobbyTest;

}  // namespace

TEST_F(HeroesTest, AnUnlockedHeroReplacesTheOldOneAndTakesOverHisNewWeapons) {
  // The shotgun is picked up, and isn't the scout's own. It must survive the change of heroes,
  // while the ranger's first weapon must not: the check below allows just the rifle and the
  // shotgun.
  OwnHero().WeaponComp->OnPickWeapon(weapons::shotgun);
  Open(PanelType::WindowID_RoleEditing);
  EXPECT_THAT(hand.ReadScreen(),
              IsSupersetOf({rangersName, scoutsName, knightsName, prophetsName, monksName, upgradeButton}));
  // The player owns the ranger, so the other first hero must be missing from the list, even as one
  // who could be unlocked.
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(wardensName)));
  hand.Press(scoutsName);
  hand.Press(unlockButton);  // does nothing, since the player has no beans
  RunSeconds(0.5);
  EXPECT_EQ(OwnHero().IDType, ranger);
  server.ChangeItems(account, {{beans, 300 + 50}});  // the scout's price, and some more
  RunSeconds(0.5);
  hand.Press(unlockButton);
  RunSeconds(0.5);
  EXPECT_EQ(OwnHero().IDType, scout);
  EXPECT_THAT(CarriedWeapons(), testing::UnorderedElementsAre(scoutsWeapon, weapons::shotgun));
  // 350 beans less the price of 300 leave 50. The button to upgrade shows that the window now
  // treats the scout as an owned hero.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"50", upgradeButton}));  // the beans that are left
}

TEST_F(HeroesTest, ASelectedHeroReplacesTheOldOneThoughTheWindowIsClosedBeforeTheReply) {
  GiveHero(account, scout);
  RefreshLikeALogin();
  Open(PanelType::WindowID_RoleEditing);
  hand.Press(scoutsName);
  EXPECT_EQ(OwnHero().IDType, ranger);  // the player only looks at the other hero
  hand.Press(selectButton);
  // No time runs between the press and this call, so the window is already closed when the reply
  // comes. The change of heroes therefore can't depend on an open window.
  App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  EXPECT_EQ(OwnHero().IDType, scout);
  // The old hero must be gone, and not just stand beside the new one. The next check is about the
  // id that the battle context holds, which has to change together with the figure in the town.
  EXPECT_EQ(WorldMgr::Get()->GetPlayers().size(), 1u);
  EXPECT_EQ(BattleContext::Get().iRoleID, scout);
}

TEST_F(HeroesTest, ARunHasTheHeroWhoWasSelectedJustBeforeAndHisWeapon) {
  GiveHero(account, scout);
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  // Replies may now take up to two seconds, so the attempt to start a run can come before the
  // selection is confirmed.
  server.quirks.maxReplySeconds = 2;
  roster.SendSelectRoleReq(scout);
  // The condition itself tries to start the run each time it is checked, until the battle state is
  // reached. A single call could come too early and would then be lost.
  EXPECT_TRUE(RunUntil([] {
    TeamUp_Module::GetModule().StartSoloRun();  // does nothing until the reply has come
    return CGameBoot::IsBattleState();
  }));
  // The battle state is reached before the switch is over, so the hero and his weapons are checked
  // only after this wait and one more second.
  EXPECT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
  RunSeconds(1);
  EXPECT_EQ(OwnHero().IDType, scout);
  EXPECT_THAT(CarriedWeapons(), ElementsAre(scoutsWeapon));
}

// After a login, the list of the player's heroes may come late. Until then, the client doesn't know which one he plays.
TEST_F(HeroesBeforeTheirList, ShowThePlayersOwnHeroAsSoonAsTheyAreKnown) {
  // This fixture hasn't requested a list, unlike HeroesTest. The window is opened first and the
  // list comes second, so the open window has to replace what it showed without being opened
  // again.
  GiveHero(server.Account(77), warden);
  GoToTown();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  RoleEditing_Module::GetModule().SendGetAllRoleReq();
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({wardensName, upgradeButton}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(rangersName)));
  // The reference is kept over the closing of the window, which works because no other hero is
  // selected here. The position is copied, so that it can be compared afterwards.
  const Player& hero = *WorldMgr::Get()->EntHost();
  const TSVector placeBefore = hero.Position();
  App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  EXPECT_EQ(hero.Position(), placeBefore);  // only a newly selected hero walks in through the gate
}

TEST_F(HeroesBeforeTheirList, ShowTheSelectedHeroInPlaceOfTheGamesFirstOne) {
  // The scout isn't one of the two heroes whom a new player can choose. The window can therefore
  // show him as owned only if it follows the list, and not a default.
  for (const int hero : {scout, ranger}) GiveHero(server.Account(77), hero);  // the first of these is selected
  GoToTown();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleEditing);
  RunSeconds(0.5);
  RoleEditing_Module::GetModule().SendGetAllRoleReq();
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({scoutsName, upgradeButton}));
}

TEST_F(HeroesTest, ShowsAllHeroesOnTheScreenInBothWindows) {
  for (const PanelType id : {PanelType::WindowID_RoleEditing, PanelType::WindowID_RoleSelect}) {
    Open(id);
    const Node& window = Node::Find("UIRoot")->GetAllBelow<HeroPanel>().at(0)->GetNode();
    ExpectAllFit(window, window.GetAllBelow<HeroListEntry>());
    // Each window is closed before the next one opens, so that the search for the first HeroPanel
    // below the root finds the window of this round.
    App_Panel::Instance().CloseWindow(id);
  }
}

TEST_F(HeroesTest, ThePlayerCannotDragTheBarsOfAHerosAttributes) {
  for (const PanelType id : {PanelType::WindowID_RoleEditing, PanelType::WindowID_RoleSelect}) {
    Open(id);
    const auto bars = Node::Find("UIRoot")->GetAllBelow<Slider>();
    // The count also keeps the test from passing without a check, since the loop below would do
    // nothing if no bar were found.
    EXPECT_EQ(bars.size(), 4u);  // health, energy, shield and critical hits
    for (const Slider* const bar : bars) {
      const float before = bar->value;
      // Both directions are tried, because a bar that stands at one of its ends could move only
      // the other way.
      for (const float distance : {-50.f, 50.f}) hand.Drag(bar->GetNode(), {distance, 0});
      EXPECT_EQ(bar->value, before);
    }
    App_Panel::Instance().CloseWindow(id);
  }
}

TEST_F(HeroesTest, TellsHowThePlayerCanGetTheOtherHeroes) {
  Open(PanelType::WindowID_RoleEditing);
  // The knight's message appears after a press on the button with his price. For the prophet and
  // the monk, choosing them in the list is enough to show where they come from.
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
  const int64_t health = OwnHero().HPMaxValue();
  constexpr int oneStar = 1, price = 5, healthOfFirstStar = 50;
  roster.SendUpgradeRoleReq(ranger, oneStar);  // the warehouse is empty: the server refuses
  RunSeconds(0.5);
  EXPECT_EQ(roster.Find(ranger)->nLvl, 0);
  // The warehouse gets 5 + 2 = 7 wheat. One star costs 5, so 2 must be left at the end.
  server.ChangeItems(account, {{items::wheat, price + 2}}, NotifyType_Store);
  roster.SendUpgradeRoleReq(ranger, oneStar);
  RunSeconds(0.5);
  EXPECT_EQ(roster.Find(ranger)->nLvl, 1);
  // The same star has to arrive in several places: the roster's level and bonus, the hero who
  // stands in the town, and the battle context. The hero's maximum health must grow by exactly 50
  // without a new login or another selection.
  EXPECT_EQ(roster.GetAddtionalHP(ranger), healthOfFirstStar);
  EXPECT_EQ(OwnHero().StrengthenLevel, 1);
  EXPECT_EQ(OwnHero().HPMaxValue(), health + healthOfFirstStar);
  EXPECT_EQ(account.OwnedCount(items::wheat, NotifyType_Store), 2);
  EXPECT_EQ(BattleContext::Get().nLvl, 1);
}

TEST_F(HeroesTest, TheHeroInTheWindowHoldsTheWeaponOfHisNewStar) {
  constexpr int hero = 1099, starWithBlade = 998;
  // "1;998" gives star 1 the strengthening with the id 998. In sUpClassGold, the second value is
  // the item and the last one the amount, so this star costs 5 wheat, which is just what the
  // account gets below.
  AddToSampleGame(TableRow("Character_Char", {{"iID", hero},
                                              {"sName", "Duellist"},
                                              {"iTypeID", 1},
                                              {"iWeaponID", weapons::pistol},
                                              {"sStrengthen", "1;998"}}) +
                  TableRow("Character_Strengthen", {{"iID", starWithBlade},
                                                    {"sStrengthenAttribute", "HPMax + 50"},
                                                    {"sUpClassGold", Format("1;{0};5", items::wheat)},
                                                    {"iStrengthenWeaponID", weapons::blade}}));
  GiveHero(account, hero);
  server.ChangeItems(account, {{items::wheat, 5}}, NotifyType_Store);
  roster.SendGetAllRoleReq();
  Open(PanelType::WindowID_RoleEditing);
  hand.Press("Duellist");
  RunSeconds(0.5);
  // Looks for the figure at each call instead of keeping a pointer, so that the second check also
  // holds if the figure was built anew.
  const auto getWeaponModel = [] {
    const RoleModelCtrl& figure = *Node::Find("UIRoot")->GetAllBelow<RoleModelCtrl>().at(0);
    return figure.ModelMaskRole()->RightWeapon->Children().at(0)->name;
  };
  EXPECT_EQ(getWeaponModel(), "80001(Clone)");  // the pistol
  roster.SendUpgradeRoleReq(hero, 1);
  RunSeconds(0.5);
  EXPECT_EQ(getWeaponModel(), "90001(Clone)");  // the blade
}

TEST_F(HeroesTest, SellsAStarAgainAfterTheServerHasRefusedOneAndThenTheList) {
  server.ChangeItems(account, {{items::wheat, 5}}, NotifyType_Store);
  // Each of these two refusals is for one request. The first press loses its star and then the
  // list as well, the second gets the list, and the third buys the star. The refused purchase
  // takes no wheat, so 5 are enough for all three rounds.
  server.RefuseNext(E_MSG_ID::E_MSG_ID_UPGRADE_ROLE, E_SVR_RET_FAILED);
  server.RefuseNext(E_MSG_ID::E_MSG_ID_GET_ALL_ROLE, E_SVR_RET_FAILED);
  constexpr int oneStar = 1;
  for (const int stars : {0, 0, 1}) {  // the second press only requests the list
    roster.SendUpgradeRoleReq(ranger, oneStar);
    RunSeconds(1);
    EXPECT_EQ(roster.Find(ranger)->nLvl, stars);
  }
}

// The server has sold the ranger's star, but its reply is unreadable. Then the scout gets his own star.
TEST_F(HeroesTest, SellsNoSecondStarUntilTheListShowsWhetherTheHeroHasTheFirst) {
  GiveHero(account, scout);
  server.ChangeItems(account, {{items::wheat, 30}}, NotifyType_Store);
  RefreshLikeALogin();
  // The ranger's request is sent first in the loop below, so his reply is the damaged one and the
  // scout's stays readable. As the next request for the list is ignored, the client can't yet find
  // out what happened to the ranger's star.
  server.DamageNextReply(E_MSG_ID_UPGRADE_ROLE);
  server.IgnoreNext(E_MSG_ID_GET_ALL_ROLE);
  constexpr int oneStar = 1;
  for (const int hero : {ranger, scout}) roster.SendUpgradeRoleReq(hero, oneStar);
  RunSeconds(1);
  EXPECT_EQ(roster.Find(scout)->nLvl, 1);
  EXPECT_EQ(roster.Find(ranger)->nLvl, 0);  // the player sees no star, and presses again
  // This press must not buy anything, as the server already has the ranger's first star. A second
  // sale would make his level 2 in the check below.
  roster.SendUpgradeRoleReq(ranger, oneStar);
  RunSeconds(1);
  // For a hero whom the account already has, GiveHero returns his entry with the level unchanged,
  // so it serves here to read the server's side.
  for (const int hero : {ranger, scout}) EXPECT_EQ(GiveHero(account, hero)->nLvl, 1);  // on the server
}

// RoleSelect is a second window for the choice of a hero. It has no stars, and no button to upgrade him.
TEST_F(HeroesTest, TheSimpleWindowClosesWhenAHeroWasSelected) {
  GiveHero(account, scout);
  roster.SendGetAllRoleReq();
  Open(PanelType::WindowID_RoleSelect);
  hand.Press(scoutsName);
  hand.Press(selectButton);
  RunSeconds(0.5);
  // Nothing in the test closes the window, so it must have closed by itself after the selection.
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RoleSelect));
  EXPECT_EQ(OwnHero().IDType, scout);
}

TEST_F(HeroesTest, AListMarksOnlyTheHeroWhoWasChosenLast) {
  // A bare list without a window around it, with just the group and the entries that
  // InitRoleSelection needs.
  struct List : Component {
    Child<ToggleGroup> group{this, "list"};
    ChildList<HeroListEntry> heroes{this, "list/hero"};
  };
  List& list = Node::Create("heroes").Add<List>();
  std::vector<int> chosen;
  const auto choose = [&](int hero) { chosen.push_back(hero); };
  RoleSelect_UICtrl::InitRoleSelection(list.heroes, *list.group, choose);  // adds an entry for each hero of the game
  for (const int hero : {ranger, scout}) list.heroes.Find(hero)->GetNode().Get<Toggle>()->Set(true);
  // Setting the scout's toggle turns the ranger's off. That must not call choose again, so there
  // are two calls and not three.
  EXPECT_THAT(chosen, ElementsAre(ranger, scout));
  const auto isMarked = [&](int hero) {
    return list.heroes.Find(hero)->GetNode().Child("Frame/selectHighlight").IsActive();
  };
  EXPECT_FALSE(isMarked(ranger));
  EXPECT_TRUE(isMarked(scout));
}

TEST_F(HeroesTest, IgnoresImpossibleHeroesFromTheServer) {
  // Replaces the server's answer with a list of three heroes: an unknown id, the warden with 3
  // stars, and the scout with -1. Only the warden may be kept, which leaves one entry. The ranger
  // from the fixture's first list must be gone too.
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
  EXPECT_EQ(OwnHero().IDType, warden);
  EXPECT_EQ(OwnHero().StrengthenLevel, 3);
}

// The next player on this device may have chosen the other first hero.
TEST_F(HeroesTest, ForgetsTheHeroesAtALogOut) {
  GiveHero(account, ranger)->nLvl = 3;
  RefreshLikeALogin();
  // These conditions make sure that the state before the log-out differs from the defaults.
  // Otherwise the checks after it could pass though nothing was forgotten.
  ASSERT_EQ(BattleContext::Get().iRoleID, ranger);
  ASSERT_EQ(BattleContext::Get().nLvl, 3);
  ASSERT_EQ(CDT_Character_Char::RemovedRoleID, warden);  // the hero whom the player never sees
  Login_Module::GetModule().LogOut();
  EXPECT_EQ(BattleContext::Get().iRoleID, warden);  // the default
  EXPECT_EQ(BattleContext::Get().nLvl, 0);
  // 0 means that no hero is hidden.
  EXPECT_EQ(CDT_Character_Char::RemovedRoleID, 0);
}

TEST_F(HeroesTest, SkipsAStarThatCannotBeRead) {
  // sStrengthen lists the stars, each with the id of its strengthening. 1 adds health, and 999 doesn't exist.
  constexpr int hero = 1099;
  AddToSampleGame(TableRow("Character_Char", {{"iID", hero}, {"iTypeID", 1}, {"sStrengthen", "1;1|2;999|3;1"}}));
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  // Just the second star is reported as a failure. The hero and his other two stars stay usable.
  EXPECT_EQ(TakeFailures().size(), 1u);
  const auto getHealth = [&](int stars) { return roster.GetStarBonuses(hero, stars).addHP; };
  const int healthOfOneStar = getHealth(1);
  EXPECT_GT(healthOfOneStar, 0);
  // The bonuses add up over the stars. The second star can't be read and adds nothing, so the sum
  // stays that of star 1. The third uses strengthening 1 again and doubles it.
  EXPECT_EQ(getHealth(2), healthOfOneStar);
  EXPECT_EQ(getHealth(3), 2 * healthOfOneStar);
}

TEST_F(HeroesTest, ShowsWhatEachStarChangesInBattlesByWhicheverNameItHas) {
  constexpr int hero = 1099, firstStar = 991;
  const char* const changes[] = {"HPMax + 20",     "MPMax + 20",     "MPValueMax + 20",
                                 "ShieldMax + 20", "CritMax + 1000", "CritRate% + 10"};
  std::string stars, rows;
  for (int i = 0; const char* const change : changes) {
    // Builds "1;991|2;992|" and so on up to "6;996": the stars count from 1, and each has a row of
    // its own with one change.
    stars += Format("{0}{1};{2}", i == 0 ? "" : "|", i + 1, firstStar + i);
    rows += TableRow("Character_Strengthen", {{"iID", firstStar + i}, {"sStrengthenAttribute", change}});
    ++i;
  }
  AddToSampleGame(rows + TableRow("Character_Char", {{"iID", hero}, {"iTypeID", 1}, {"sStrengthen", stars}}));
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  // One object takes all the changes in turn and is never reset, because GetStarBonuses also
  // returns the sum up to the given star. After star 2, for example, both sides hold the first two
  // changes.
  CAttributeBase battle;
  for (int star = 0; const char* const change : changes) {
    const Additional_Attributes town = roster.GetStarBonuses(hero, ++star);
    battle.Excute(change);
    EXPECT_THAT((std::array<int64_t, 4>{town.addHP, town.addMP, town.addShield, town.addCrit}),
                ElementsAre(battle.HPValue.Value(), battle.MPValueMax.Value(), battle.Shield.Value(),
                            battle.CritRatePercent.ValueLong()))
        << change;
  }
}

TEST_F(HeroesTest, ShowsTheCriticalHitsThatTheNextStarAddsInPercent) {
  constexpr int hero = 1099, star = 991;
  AddToSampleGame(TableRow("Character_Strengthen", {{"iID", star}, {"sStrengthenAttribute", "CritRate% + 10"}}) +
                  TableRow("Character_Char", {{"iID", hero}, {"iTypeID", 1}, {"sStrengthen", Format("1;{0}", star)}}));
  GiveHero(account, hero);
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  // The hero must be in the client's list before he is selected, and selected before the window
  // opens, which then shows him and what his next star adds.
  roster.SendSelectRoleReq(hero);
  RunSeconds(0.5);
  Open(PanelType::WindowID_RoleEditing);
  EXPECT_THAT(hand.ReadScreen(), Contains("+10"));
}

TEST_F(HeroesTest, KeepsAStarWithTwoChanges) {
  constexpr int hero = 1099, twoChanges = 998;
  AddToSampleGame(TableRow("Character_Char", {{"iID", hero}, {"iTypeID", 1}, {"sStrengthen", "1;998|2;1"}}) +
                  TableRow("Character_Strengthen", {{"iID", twoChanges},
                                                    {"sStrengthenAttribute", "HPMax + 50|MPMax + 10"},
                                                    {"sUpClassGold", Format("1;{0};5", items::wheat)}}));
  roster.SendGetAllRoleReq();
  RunSeconds(0.5);
  const auto& steps = roster.GetModuleData().upgradeDatas[hero];
  // Ends the test here if a star was dropped, since the lines below read the first step. The star
  // with two changes must keep its place and its price of 5 wheat, although it adds no health to
  // the bonuses shown in the town.
  ASSERT_THAT(steps, testing::SizeIs(2));
  EXPECT_THAT(steps[0].costType, ElementsAre(items::wheat));
  EXPECT_THAT(steps[0].costNum, ElementsAre(5));
  EXPECT_EQ(roster.GetStarBonuses(hero, 1).addHP, 0);
}

// Starts with an account without heroes, so the list that the fixture requests comes back empty.
struct NewcomerTest : HeroesTest {
  NewcomerTest() : HeroesTest({}) {}
};
TEST_F(NewcomerTest, ANewPlayerChoosesOneOfTwoHeroesAndNeverSeesTheOther) {
  EXPECT_EQ(OwnHero().IDType, warden);  // the default until the player has a hero
  roster.SendSelectRoleNewbieReq(scout);
  RunSeconds(0.5);
  EXPECT_EQ(roster.GetModuleData().currSelectRole, nullptr);
  // The exchange reads the server's list of errors and empties it in one step, so that this
  // expected error doesn't stay behind for later checks.
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 1u);  // the scout can't be the first hero
  roster.SendSelectRoleNewbieReq(ranger);
  RunSeconds(0.5);
  EXPECT_EQ(OwnHero().IDType, ranger);
  // The choice of the first hero must also put him into the roster, without another request for
  // the list by the test.
  EXPECT_TRUE(roster.Find(ranger));
  Open(PanelType::WindowID_RoleEditing);
  EXPECT_THAT(hand.ReadScreen(), Contains(rangersName));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(wardensName)));
}
