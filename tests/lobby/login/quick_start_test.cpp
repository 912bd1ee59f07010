// A player who starts a run as soon as he sees the town. What his hero brings into the run is still on its way from the
// server.
#include <gmock/gmock.h>

#include "app/lobby/npc_task.h"
#include "app/lobby/weapon_rack.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/login/login_test.h"
#include "lobby/npc_task/npc_task_module.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "proto/weapon.h"

using enum E_MSG_ID;

namespace {

struct QuickStart : LoginTest {
  QuickStart() {
    WaitForLoginWindow();
    Register("player_1");
    account = &AccountOf(server, "player_1");
    ClaimTodaysSignIn(*account);
    account->GetData<TownWeapons>().carried = {weapons::shotgun};
  }
  void LogIn() {  // returns when the player can press the buttons of the town
    hand.Press(loginButton);
    ASSERT_TRUE(RunUntil([] {
      return Login_Control::IsLogined && !CGameBoot::Instance()->IsSwitching() && !IsOpen(PanelType::WindowID_Loading);
    }));
  }
  // Presses the button until the run begins. Returns how long this has taken, in seconds.
  double StartRun() {
    const double firstPress = Seconds();
    while (CGameBoot::IsLobbyState() && Seconds() < firstPress + 60) hand.Press(startRunButton);
    const double delay = Seconds() - firstPress;
    EXPECT_TRUE(RunUntil([] { return CGameBoot::IsBattleState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(1);
    return delay;
  }
  double Seconds() const { return double(player.clock.MonotonicNs()) / 1e9; }
  LobbyAccount* account = nullptr;
};

}  // namespace

TEST_F(QuickStart, BringsTheHerosWeaponsAndFriendshipsIntoTheRun) {
  server.quirks.maxReplySeconds = 2;
  LogIn();
  StartRun();
  Player& hero = *WorldMgr::Get()->EntHost();
  ASSERT_EQ(hero.WeaponComp->WeaponList().size(), 1u);
  EXPECT_EQ(hero.WeaponComp->WeaponList()[0]->ID, weapons::shotgun);
  for (const auto& person : PeopleOf(*account).npcs)
    EXPECT_EQ(hero.BattleData().GetNpcFavoLevelById(person->iNpcID), person->iLvl) << person->iNpcID;
}

// Otherwise, the person whom he has to find for this task wouldn't be in the run.
TEST_F(QuickStart, BringsATaskIntoTheRunThatThePlayerHasJustAccepted) {
  LogIn();
  RunSeconds(5);  // until the client has the list of tasks
  server.quirks.maxReplySeconds = 2;
  const auto task = NPCTask_Module::GetModule().GetModuleData().TaskList.at(0);
  ASSERT_EQ(task->bTaskState, E_TASK_STATE_INITIALIZE);
  NPCTask_Module::SetCurNpcID(task->iNpcID, task);
  constexpr int lastLine = 0;
  NPCTask_Module::GetModule().FinishTalk(lastLine);
  StartRun();
  EXPECT_EQ(BattleContext::Get().tasks.at(0)->bTaskState, E_TASK_STATE_PROGRESS);
}

TEST_F(QuickStart, WaitsFor15SecondsIfTheServerSendsNoLists) {
  server.On(E_MSG_ID_QUERY_WEAPON_INFO, [](LobbyClient&, const TMsgReqQueryWeaponInfo&) {});
  server.On(E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, [](LobbyClient&, const TMsgReqQueryAllNpcBaseInfo&) {});
  LogIn();
  EXPECT_NEAR(StartRun(), 15, 1);
  GoToTown();
  EXPECT_LT(StartRun(), 1);  // only the first town delays a run
}
