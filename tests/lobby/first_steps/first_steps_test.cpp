#include "app/lobby/first_steps.h"

#include "app/lobby/login.h"
#include "app/lobby/weapon_rack.h"
#include "app/town_login.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "proto/role.h"
#include "support/lobby_test.h"

using enum E_MSG_ID;
using testing::ElementsAre;

void RegisterFirstSteps(LobbyServer& server);

namespace {

struct FirstStepsTest : LobbyTest {
  FirstStepsTest() : LobbyTest(0) {}
  void LogIn() {
    TownLogin{.stopsAtIntro = true}.Run(server, hand, [this] { RunFrame(); });
  }
  LobbyAccount& Account() { return AccountOf(server, "player_1"); }
  // What the server has noted, by NewbieType.
  std::array<int, 3>& StoredSteps() { return Account().GetData<FirstSteps>().done; }
  void GoToTown() {
    player.EnterTown();
    RunSeconds(3);
  }
};

}  // namespace

TEST(FirstSteps, StartsAfterTheLastStepThatIsDone) {
  using enum NewbieType;
  BattleGuide_Module& guide = BattleGuide_Module::GetModule();
  const std::pair<std::vector<int>, std::optional<NewbieType>> cases[] = {
      {{}, Intro},        {{0, 0, 0}, Intro}, {{1, 0, 0}, FirstHero}, {{1, 1, 0}, TutorialBattle}, {{1, 1, 1}, {}},
      {{0}, Intro},       {{1}, {}},        // this server only has the intro
      {{1, 1, 1, 0}, {}}, {{0, 1, 1}, {}},  // the report of the intro was refused
  };
  for (const auto& [steps, first] : cases) {
    guide.GetModuleData().finishSteps = steps;
    EXPECT_EQ(guide.CheckToStartGuide(), first) << testing::PrintToString(steps);
  }
}

TEST_F(FirstStepsTest, ReportsAStepAgainInTheTownWhenTheServerHasNotNotedIt) {
  LogIn();
  static int told;
  PlayerDialogs::ShowTip = [](std::string) { ++told; };
  const auto refuse = [](LobbyClient& client, const TSetNewbieStepReq&) {
    client.Refuse(E_MSG_ID_SET_NEWBIE_STEP, E_SVR_RET_ZONE_MATTAIN);
  };
  struct {
    std::function<void()> begin;
    int tips;
  } const troubles[] = {{[&] { server.On(E_MSG_ID_SET_NEWBIE_STEP, refuse); }, 3},
                        {[&] { server.IgnoreNext(E_MSG_ID_SET_NEWBIE_STEP); }, 0},
                        {[&] { server.ignoresRequests = true; }, 0}};
  for (const auto& [begin, tips] : troubles) {
    StoredSteps() = {};
    BattleGuide_Module::GetModule().GetModuleData() = {.finishSteps = {0, 0, 0}};
    told = 0;
    begin();
    for (const auto step : {NewbieType::Intro, NewbieType::FirstHero, NewbieType::TutorialBattle}) {
      BattleGuide_Module::GetModule().SendSetNewBieStepReq(step);
      RunSeconds(2);
    }
    server.ignoresRequests = false;
    GoToTown();
    RegisterFirstSteps(server);
    RunSeconds(40);
    GoToTown();
    EXPECT_THAT(StoredSteps(), ElementsAre(1, 1, 1));
    EXPECT_EQ(told, tips);
  }
}

TEST_F(FirstStepsTest, ReportsAStepOnceWhenTheServerDoesNotHaveIt) {
  LogIn();
  int heard = 0;
  server.On(E_MSG_ID_SET_NEWBIE_STEP, [&](LobbyClient& client, const TSetNewbieStepReq&) {
    ++heard;
    const auto reply = Make<TSetNewbieStepRsp>();
    reply->vCurrFinishedStep = {1, 1};
    client.SendReply(E_MSG_ID_SET_NEWBIE_STEP, reply);
  });
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(1);
  GoToTown();
  EXPECT_EQ(heard, 1);
}

// A second repetition would follow only in the next town or battle.
TEST_F(FirstStepsTest, RepeatsTheReportOfAStepOnceWhenItGetsNoReply) {
  LogIn();
  std::vector<int> heard;
  server.On(E_MSG_ID_SET_NEWBIE_STEP,
            [&](LobbyClient&, const TSetNewbieStepReq& request) { heard.push_back(request.iNewBieType); });
  BattleGuide_Module::GetModule().SendSetNewBieStepReq(NewbieType::TutorialBattle);
  RunSeconds(200);
  EXPECT_EQ(std::ranges::count(heard, int(NewbieType::TutorialBattle)), 2) << testing::PrintToString(heard);
}

TEST_F(FirstStepsTest, KeepsTheWeaponsInTheTownDuringASecondTutorial) {
  constexpr int blade = 90001;
  LogIn();
  SkipFirstSteps(Account());
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");
  StoredSteps() = {1, 1, 0};
  Account().GetData<TownWeapons>().carried = {blade};
  hand.Press("登录");
  RunSeconds(5);
  ASSERT_TRUE(BattleGuideManager::Instance().isStart);
  EXPECT_THAT(Account().GetData<TownWeapons>().carried, ElementsAre(blade));
  BattleGuideManager::Instance().GuideOver();
  GoToTown();
  EXPECT_THAT(HeldWeapons_Module::GetModule().GetModuleData().held, ElementsAre(blade));
}
