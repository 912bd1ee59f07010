// The first steps of a new player: the intro, the choice of his first hero, and the tutorial battle. The client reports
// each of them, so that he needn't do it again after his next login. The reports may be refused or lost.
#include "app/lobby/first_steps.h"

#include "app/lobby/heroes.h"
#include "app/lobby/login.h"
#include "app/lobby/weapon_rack.h"
#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/world/world_mgr.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "proto/role.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"

using enum E_MSG_ID;
using testing::ElementsAre;

void RegisterFirstSteps(LobbyServer& server);  // sets the sample server's answers

namespace {

struct FirstStepsTest : LobbyTest {
  FirstStepsTest() : LobbyTest(0) {}  // 0: not logged in yet
  void LogInAsNewPlayer() {
    TownLogin{.stopsAtIntro = true}.Run(server, hand, [this] { RunFrame(); });
    WaitForReplies();
  }
  // A login and a new town send many requests, and the client handles one reply in each frame.
  void WaitForReplies() { RunFrames(50); }
  LobbyAccount& Account() { return AccountOf(server, TownLogin().account); }
  // What the server has noted, by NewbieType: 1 for a step that is done.
  std::array<int, 3>& StoredSteps() { return Account().GetData<FirstSteps>().done; }
};

}  // namespace

TEST(FirstSteps, StartsAfterTheLastStepThatIsDone) {
  using enum NewbieType;
  BattleGuide_Module& guide = BattleGuide_Module::GetModule();
  constexpr std::nullopt_t nothing = std::nullopt;  // the player goes to the town
  const struct {
    std::vector<int> finishSteps;
    std::optional<NewbieType> start;
  } cases[] = {
      {{}, Intro},
      {{0, 0, 0}, Intro},
      {{1, 0, 0}, FirstHero},
      {{1, 1, 0}, TutorialBattle},
      {{1, 1, 1}, nothing},
      {{0, 1, 1}, nothing},     // the report of the intro was refused
      {{0}, Intro},             // this server has only the intro
      {{1}, nothing},           // this one, too, and it is done
      {{1, 1, 1, 0}, nothing},  // this server has a step that the client doesn't know
  };
  for (const auto& [finishSteps, start] : cases) {
    guide.GetModuleData().finishSteps = finishSteps;
    EXPECT_EQ(guide.CheckToStartGuide(), start) << testing::PrintToString(finishSteps);
  }
  guide.GetModuleData() = {};
}

TEST_F(FirstStepsTest, ReportsAStepAgainInTheTownWhenTheServerHasNotNotedIt) {
  LogInAsNewPlayer();
  static int tipCount;  // static, since ShowTip is a plain function
  PlayerDialogs::ShowTip = [](std::string) { ++tipCount; };
  const auto refuse = [](LobbyClient& client, const TSetNewbieStepReq&) {
    client.Refuse(E_MSG_ID_SET_NEWBIE_STEP, E_SVR_RET_ZONE_MATTAIN);
  };
  const struct {
    std::function<void()> begin;
    int tips;  // that tell the player about an error: one for each refused step, and none for repetitions
  } faults[] = {{[&] { server.On(E_MSG_ID_SET_NEWBIE_STEP, refuse); }, 3},
                {[&] { server.IgnoreNext(E_MSG_ID_SET_NEWBIE_STEP); }, 0},
                {[&] { server.ignoresRequests = true; }, 0}};
  for (const auto& [beginFault, tips] : faults) {
    StoredSteps() = {};
    BattleGuide_Module::GetModule().GetModuleData() = {.finishSteps = {0, 0, 0}};
    tipCount = 0;
    beginFault();
    for (const auto step : {NewbieType::Intro, NewbieType::FirstHero, NewbieType::TutorialBattle}) {
      BattleGuide_Module::GetModule().SendSetNewBieStepReq(step);
      RunSeconds(2);
    }
    server.ignoresRequests = false;
    GoToTown();  // repeats the refused reports, which are refused again
    WaitForReplies();
    RegisterFirstSteps(server);  // ends the refusals
    RunSeconds(untilRefreshed);  // the lost requests end
    GoToTown();
    WaitForReplies();
    EXPECT_THAT(StoredSteps(), ElementsAre(1, 1, 1));
    EXPECT_EQ(tipCount, tips);
  }
}

// An older server doesn't know the tutorial battle, and never lists it as done. The client must not report it for ever.
TEST_F(FirstStepsTest, ReportsAStepOnceWhenTheServerDoesNotHaveIt) {
  LogInAsNewPlayer();
  int reportCount = 0;
  server.On(E_MSG_ID_SET_NEWBIE_STEP, [&](LobbyClient& client, const TSetNewbieStepReq&) {
    ++reportCount;
    const auto reply = Make<TSetNewbieStepRsp>();
    reply->vCurrFinishedStep = {1, 1};  // without the tutorial battle
    client.SendReply(E_MSG_ID_SET_NEWBIE_STEP, reply);
  });
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(1);
  GoToTown();  // would repeat the report
  WaitForReplies();
  EXPECT_EQ(reportCount, 1);
}

// The client repeats a report once when it has ended without a reply, and then again only in the next town or battle.
TEST_F(FirstStepsTest, RepeatsTheReportOfAStepOnceWhenItGetsNoReply) {
  LogInAsNewPlayer();
  std::vector<int> reportedSteps;
  server.On(E_MSG_ID_SET_NEWBIE_STEP,
            [&](LobbyClient&, const TSetNewbieStepReq& request) { reportedSteps.push_back(request.iNewBieType); });
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(2 * 80);  // until both reports have ended: each one does after 75 s at the latest
  EXPECT_EQ(std::ranges::count(reportedSteps, int(NewbieType::TutorialBattle)), 2)
      << testing::PrintToString(reportedSteps);
}

// If the report of the tutorial battle was lost, the player has to play the battle again after the next login. Its hero
// has weapons of his own, which must not replace those in the town.
TEST_F(FirstStepsTest, KeepsTheWeaponsInTheTownDuringASecondTutorial) {
  LogInAsNewPlayer();
  SkipFirstSteps(Account());
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");         // OK: the player has read that he is logged out
  StoredSteps() = {1, 1, 0};  // the tutorial battle isn't done
  Account().GetData<TownWeapons>().carried = {weapons::blade};
  hand.Press("登录");  // log in
  RunSeconds(5);       // until the tutorial battle has begun
  ASSERT_TRUE(BattleGuideManager::Instance().isStart);
  EXPECT_THAT(Account().GetData<TownWeapons>().carried, ElementsAre(weapons::blade));
  BattleGuideManager::Instance().GuideOver();
  GoToTown();
  WaitForReplies();
  EXPECT_THAT(HeldWeapons_Module::GetModule().GetModuleData().held, ElementsAre(weapons::blade));
}

// The player has chosen a hero, and then left the game during the tutorial battle.
TEST_F(FirstStepsTest, PlaysASecondTutorialWithTheChosenHero) {
  LogInAsNewPlayer();
  GiveHero(Account(), heroes::ranger);  // isn't the hero of a player who hasn't chosen yet
  StoredSteps() = {1, 1, 0};            // the tutorial battle isn't done
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");                 // OK: the player has read that he is logged out
  server.quirks.maxReplySeconds = 3;  // so the list of heroes comes late
  hand.Press("登录");                 // log in
  const auto getHero = [] { return WorldMgr::Get() ? WorldMgr::Get()->EntHost() : nullptr; };
  ASSERT_TRUE(RunUntil([&] { return CGameBoot::IsBattleState() && getHero(); }));
  EXPECT_EQ(getHero()->IDType, heroes::ranger);
}

TEST_F(FirstStepsTest, ProposesANameThatNoOtherPlayerHas) {
  int64_t uin = 1000;
  for (const char* const name : {"晨风", "小石头", "云雀"}) {  // all that the server proposes
    server.GetData<AccountNames>().uins[name] = ++uin;
    server.Account(uin).nick = name;
  }
  LogInAsNewPlayer();
  RunSeconds(11);          // until the intro is over
  hand.Press("随机");      // "random"
  hand.Press("进入游戏");  // "enter the game"
  RunSeconds(1);
  EXPECT_NE(Account().nick, "");
}
