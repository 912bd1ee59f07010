// The town as the lobby server has it.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/town/award_box.h"
#include "battle/town/objects.h"
#include "battle/town/people.h"
#include "battle/town/town_run.h"
#include "battle/world/world_mgr.h"
#include "lobby/npc_task/npc_task_module.h"
#include "shell/events/battle.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "view/to_scene.h"

namespace {

struct LivingTown : LobbyTest {
  LivingTown() { Come(); }
  void Come() {
    player.EnterTown();
    Pass(4);
  }
  void OpenWindow() {
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    Pass(2);  // the loading window covers all until then
  }
  void Run() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) Frame();
    Pass(1);
    Come();
  }
  static bool IsHere(int npc) { return GetNpc(npc) && GetNpc(npc)->IsActive; }
};

}  // namespace

TEST_F(LivingTown, StandsThereAfterARunToo) {
  for (int run = 0; run < 2; ++run) {
    for (const int npc : {2001, 2002, 2003, 2004, 2005, 2006}) EXPECT_TRUE(IsHere(npc)) << npc;
    EXPECT_EQ(WorldMgr::Get()->GetEntities<CLobbyObjEntity50250>().size(), 1u);
    EXPECT_TRUE(TownRun::Get().store);
    Run();
  }
}

// Of the scene's objects, at any depth.
static std::size_t CountNodes(const std::vector<Ref<Node>>& nodes) {
  std::size_t count = nodes.size();
  for (const auto& node : nodes) count += CountNodes(node->Children());
  return count;
}

TEST_F(LivingTown, IsAsFullAfterManyRunsAsAfterTwo) {
  Run();
  Run();
  const std::size_t before = CountNodes(Node::Roots());
  for (int i = 0; i < 4; ++i) Run();
  EXPECT_EQ(CountNodes(Node::Roots()), before);
}

TEST_F(LivingTown, TheTravellerGoesForAGiftAndComesBackAtTheServersTime) {
  constexpr int traveller = 2001, bread = 30101;
  NPCTask_Module::SendDispatchTour(bread, 1);  // he has none
  Pass(1);
  EXPECT_FALSE(*TownRun::Get().isOnTour);
  server.Change(server.Account(77), {{bread, 1}});
  NPCTask_Module::SendDispatchTour(bread, 1);
  Pass(40);
  EXPECT_FALSE(IsHere(traveller));
  Come();
  EXPECT_FALSE(IsHere(traveller));
  Pass(60);
  EXPECT_TRUE(IsHere(traveller));
}

TEST_F(LivingTown, AnotherHeroComesInThroughTheGate) {
  Player& hero = *WorldMgr::Get()->EntHost();
  const TSVector gate = ToBattle(Node::Find("LobbyObj/BirthStartPos")->World().position);
  OpenWindow();
  CUIFrame::SendNotification(N::Mode_Role::ShowBirth, MLEvent_EntityBirth{.isHost = true, .isShow = true});
  Pass(0.3);
  EXPECT_LT(hero.Position().DistanceTo(gate), 2);
  Pass(4);
  EXPECT_GT(hero.Position().DistanceTo(gate), 2);
}

TEST_F(LivingTown, TheMailsOpenOnceForTwoPresses) {
  OpenWindow();
  hand.Press("邮件");
  hand.Press("邮件");
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Mail));
  Pass(0.5);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Mail));
}

TEST_F(LivingTown, ARefusedAwardIsPaidAtTheNextTalk) {
  constexpr int task = 3, trader = 2002, timber = 30202, bread = 30101;
  const auto state = [] { return NPCTask_Module::GetModule().GetTaskByID(task)->bTaskState; };
  const auto talk = [&] {
    NPCTask_Module::SetCurNpcID(trader, NPCTask_Module::GetModule().GetTaskByID(task));
    App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
    Pass(0.3);
    EXPECT_THAT(hand.Read(), testing::Contains("Fresh goods!"));
    hand.Press("继续");
    Pass(1);
  };
  OpenWindow();
  talk();
  EXPECT_EQ(state(), 1);
  EXPECT_THAT(hand.Read(), testing::Contains("Five timber"));  // at the side
  server.Change(server.Account(77), {{timber, 5}});
  Pass(0.5);
  EXPECT_EQ(state(), 2);
  server.Refuse(E_MSG_ID::E_MSG_ID_DRAW_TASK_AWARD, E_SVR_RET_BAG_ITEM_FULL);
  talk();
  EXPECT_EQ(state(), 2);
  EXPECT_TRUE(IsHere(trader));
  talk();
  EXPECT_EQ(state(), 3);
  EXPECT_EQ(server.Account(77).Owns(bread), 3);
  EXPECT_EQ(server.Account(77).Owns(timber), 0);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_NpcAwardPanel));
}
