// The bar at the side of the town. It has two lists that can be unfolded: friends to invite, and the player's tasks.
#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "app/lobby/tasks.h"
#include "app/lobby/team.h"
#include "lobby/friend/friend_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/team_up_module.h"
#include "support/lobby_test.h"
#include "ui/framework/ui_frame.h"

using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int64_t own = 77, ming = 88, hua = 99;  // accounts: the player, as in LobbyTest, and two friends
constexpr const char *friendsButton = "好友", *tasksButton = "任务", *foldButton = "收起", *inviteButton = "邀请";
constexpr int firstTask = 2, secondTask = 3;  // any two tasks of the sample game

struct SideBarTest : LobbyTest {
  SideBarTest() {
    player.EnterTown();
    RunSeconds(5);  // until the loading window has closed
    server.On(E_MSG_ID_GET_TASK_INFO, [this](LobbyClient& client, const TMsgReqGetTaskInfo&) {
      const auto reply = Make<TMsgResGetTaskInfo>();
      reply->vecTaskData = tasks;
      client.SendReply(E_MSG_ID_GET_TASK_INFO, reply);
    });
    server.On(E_MSG_ID_GET_FRIEND_LIST, [this](LobbyClient& client, const TMsgReqGetFriendList&) {
      const auto reply = Make<TMsgResGetFriendList>();
      reply->vecFriendList = friends;
      client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
    });
  }
  // The player has accepted this task. Changes of the returned record reach the client with RequestTasks().
  Ref<TUserTaskInfo> AddTask(int id) {
    const auto task = CreateTask(id);
    task->bTaskState = E_TASK_STATE_PROGRESS;
    tasks.push_back(task);
    RequestTasks();
    return task;
  }
  void RequestTasks() {
    NPCTask_Module::GetModule().SendReqGetTaskInfo();
    RunSeconds(0.5);
  }
  bool AreDetailsShown(const TUserTaskInfo& task) {
    return std::ranges::count(hand.ReadScreen(), task.sTaskDesc) == 2;  // in the list, and in the details
  }
  void EnterRoom() {  // only there, the player can invite friends
    CreateTeamRoom(server, own);
    TeamUp_Module::GetModule().SendQueryCurrentRoomReq();
    RunSeconds(1);
  }

  Records<TUserTaskInfo> tasks;     // the player's, on the server
  Records<TSimpleProfile> friends;  // his friends, on the server
};

struct SideBarFriendsTest : SideBarTest {  // the player has two friends, and only Ming is online
  SideBarFriendsTest() {
    friends = {ProfileOf(server, hua), ProfileOf(server, ming)};
    friends[0]->iState = E_CS_TYPE_OFFLINE;
    friends[1]->iState = E_CS_TYPE_ONLINE;
    EnterRoom();
    hand.Press(friendsButton);
  }
};

}  // namespace

TEST_F(SideBarFriendsTest, CountsTheFriendsWhoAreOnline) {
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"1/2", "离线"}));  // one of two friends is online; "offline"
  friends[1]->iState = E_CS_TYPE_OFFLINE;
  hand.Press("刷新");  // "refresh"
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("0/2"));
}

TEST_F(SideBarFriendsTest, InvitesTheSameFriendAgainOnlyAfter5Seconds) {
  int invitations = 0;
  server.On(E_MSG_ID_INVITE_FRIEND_PVP, [&](LobbyClient& client, const TMsgReqInviteFriendPVP& request) {
    invitations += request.uFriendUin == ming;
    client.SendReply(E_MSG_ID_INVITE_FRIEND_PVP, Make<TMsgResInviteFriendPVP>());
  });
  hand.Press(inviteButton);  // only Ming's line has it
  EXPECT_EQ(invitations, 1);
  RunSeconds(4.5);
  hand.Press(inviteButton);
  EXPECT_EQ(invitations, 1);
  RunSeconds(1);
  hand.Press(inviteButton);
  EXPECT_EQ(invitations, 2);
}

TEST_F(SideBarTest, ShowsTheDetailsOfATask) {
  const auto task = AddTask(firstTask);
  EXPECT_FALSE(AreDetailsShown(*task));
  hand.Press(task->sTaskName);
  EXPECT_TRUE(AreDetailsShown(*task));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(foldButton)));  // the player has to close the details first
  hand.Press("关闭");                                         // "close"
  EXPECT_FALSE(AreDetailsShown(*task));
  EXPECT_THAT(hand.ReadScreen(), Contains(foldButton));
}

TEST_F(SideBarTest, UnfoldsTheTasksWhenThereIsANewOne) {
  const auto task = AddTask(firstTask);
  EXPECT_THAT(hand.ReadScreen(), Contains(task->sTaskName));
  hand.Press(foldButton);
  RequestTasks();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(task->sTaskName)));
  AddTask(secondTask);
  EXPECT_THAT(hand.ReadScreen(), Contains(task->sTaskName));
}

TEST_F(SideBarTest, ClosesTheDetailsOfATaskWithTheList) {
  const auto task = AddTask(firstTask);
  hand.Press(task->sTaskName);
  CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseTask);  // as when a person of the town speaks to the player
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(task->sTaskName)));
  hand.Press(tasksButton);  // unfolds the list again
  EXPECT_THAT(hand.ReadScreen(), Contains(task->sTaskName));
  EXPECT_FALSE(AreDetailsShown(*task));

  hand.Press(task->sTaskName);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);  // the whole bar, as at the start of a run
  App_Panel::Instance().ShowFriendInvite();                              // in the town, it opens with the list
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains(task->sTaskName));
  EXPECT_FALSE(AreDetailsShown(*task));
}

// An unfolded list would cover a part of the battle. The player can unfold it himself.
TEST_F(SideBarTest, BeginsABattleWithAFoldedList) {
  const auto task = AddTask(firstTask);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);
  CControlBase::RemoveCache("Friend_Invite_Control");  // the battle creates a new bar
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  for (int request = 0; request < 2; ++request) RequestTasks();  // the first one opens the bar
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(task->sTaskName)));
  hand.Press(tasksButton);
  EXPECT_THAT(hand.ReadScreen(), Contains(task->sTaskName));
}

TEST_F(SideBarTest, OffersToInviteFriendsWhileTheTasksAreUnfolded) {
  const auto task = AddTask(firstTask);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(friendsButton)));
  EnterRoom();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({std::string(friendsButton), task->sTaskName}));
}

TEST_F(SideBarTest, ReportsATaskEachTimeItIsDone) {
  const auto task = AddTask(firstTask);
  const auto isReportedAs = [&](E_TASK_STATE newState) {
    task->bTaskState = newState;
    RequestTasks();
    const auto texts = hand.ReadScreen();
    RunSeconds(5);                                                     // until the report has gone
    return std::ranges::count(texts, "完成：" + task->sTaskName) > 0;  // "Done:"
  };
  EXPECT_TRUE(isReportedAs(E_TASK_STATE_FINISHED));
  EXPECT_FALSE(isReportedAs(E_TASK_STATE_ALREADY));   // the player has also claimed the reward
  EXPECT_FALSE(isReportedAs(E_TASK_STATE_PROGRESS));  // the task starts again
  EXPECT_TRUE(isReportedAs(E_TASK_STATE_ALREADY));
}
