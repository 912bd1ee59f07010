// A player who has no connection to the lobby server when his team's battle starts.
#include "app/lobby/battles.h"
#include "app/lobby/team.h"
#include "app/town_login.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "support/lobby_test.h"

namespace {

struct MissedCall : LobbyTest {
  MissedCall() : LobbyTest(0) {  // 0: the test begins with the login window
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
  }
  void LogOut() {
    Login_Module::GetModule().LogOut();
    RunSeconds(3);
    hand.Press("确定");  // OK: he has read that he is logged out
  }
  void LogIn() {
    hand.Press("登录");  // log in
    while (!Login_Control::IsLogined || CGameBoot::Instance()->IsSwitching()) RunFrame();
  }
};

}  // namespace

TEST_F(MissedCall, IsRepeatedWhenTheConnectionIsBack) {
  TeamUp_Module::GetModule().SendMatchAddTempTeamReq(TeamUp_Module::OPENSTATUS_PUB);
  RunSeconds(4);  // after a login, many replies come first
  ASSERT_TRUE(TeamUp_Module::GetModule().IsCaptain_ForSelf());
  LoseReplyTo([] { TeamUp_Module::GetModule().SendPvpMatchStartReq(); });
  RunSeconds(5);  // until the battle has loaded
  EXPECT_TRUE(Battle_Module::IsTeamMode());
}

TEST_F(MissedCall, IsRepeatedAtTheLoginWhileTheBattleWaitsForThePlayer) {
  for (const bool isInTime : {false, true}) {
    const auto room = CreateTeamRoom(server, Login_Module::Uin);
    LogOut();
    StartBattle(server, *room);
    if (!isInTime) RunSeconds(21);  // after 20 s, the battle begins without him
    LogIn();
    RunSeconds(8);  // until a battle has loaded
    EXPECT_EQ(Battle_Module::IsTeamMode(), isInTime);
  }
}
