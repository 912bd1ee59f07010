// The bar at the side of the town, with friends to invite and the player's tasks.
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

constexpr int64_t own = 77, ming = 88, hua = 99;  // accounts: the player, and two friends
constexpr const char *friendsButton = "好友", *tasksButton = "任务", *foldButton = "收起", *inviteButton = "邀请";

struct SideBarTest : LobbyTest {
  SideBarTest() {
    player.EnterTown();
    RunSeconds(5);  // until the loading window has closed
  }
  Ref<TUserTaskInfo> AcceptTask() {
    constexpr int taskId = 2;
    const auto task = CreateTask(taskId);
    task->bTaskState = E_TASK_STATE_PROGRESS;
    server.On(E_MSG_ID_GET_TASK_INFO, [=](LobbyClient& client, const TMsgReqGetTaskInfo&) {
      const auto reply = Make<TMsgResGetTaskInfo>();
      reply->vecTaskData = {task};
      client.SendReply(E_MSG_ID_GET_TASK_INFO, reply);
    });
    RequestTasks();
    return task;
  }
  void RequestTasks() {
    NPCTask_Module::GetModule().SendReqGetTaskInfo();
    RunSeconds(0.5);
  }
};

}  // namespace

TEST_F(SideBarTest, CountsFriendsOnlineAndLimitsHowOftenTheyAreInvited) {
  server.Account(ming).nick = "小明";
  server.Account(hua).nick = "小华";
  server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList&) {
    const auto offline = ProfileOf(server, hua), online = ProfileOf(server, ming);
    online->iState = 2;  // 0 would be offline
    const auto reply = Make<TMsgResGetFriendList>();
    reply->vecFriendList = {offline, online};
    client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
  });
  int invitations = 0;
  server.On(E_MSG_ID_INVITE_FRIEND_PVP, [&](LobbyClient& client, const TMsgReqInviteFriendPVP& request) {
    invitations += request.uFriendUin == ming;
    client.SendReply(E_MSG_ID_INVITE_FRIEND_PVP, Make<TMsgResInviteFriendPVP>());
  });
  CreateTeamRoom(server, own);
  TeamUp_Module::GetModule().SendQueryCurrentRoomReq();
  RunSeconds(1);
  hand.Press(friendsButton);
  hand.Press("刷新");  // "refresh"
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"1/2", "离线"}));  // one of two friends is online; "offline"
  for (int press = 0; press < 2; ++press) {
    hand.Press(inviteButton);
    EXPECT_EQ(invitations, 1);
  }
  RunSeconds(6);  // the player can invite the same friend again after 5 s
  hand.Press(inviteButton);
  EXPECT_EQ(invitations, 2);
}

TEST_F(SideBarTest, UnfoldsForANewTaskAndShowsItsDetails) {
  const auto task = AcceptTask();
  hand.Press(task->sTaskName);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(foldButton)));  // the player has to close the task first
  hand.Press("关闭");                                         // "close"
  hand.Press(foldButton);
  RequestTasks();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(task->sTaskName)));  // the player has folded the list
}

TEST_F(SideBarTest, TheDetailsOfATaskCloseWithTheList) {
  const auto task = AcceptTask();
  hand.Press(task->sTaskName);
  CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseTask);  // as when a person of the town speaks to the player
  RunSeconds(0.5);
  hand.Press(tasksButton);
  EXPECT_THAT(hand.ReadScreen(), Contains(foldButton));  // so the list is shown without details
  hand.Press(task->sTaskName);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);  // as at the start of a run
  App_Panel::Instance().ShowFriendInvite();
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains(foldButton));
}

TEST_F(SideBarTest, StaysFoldedInABattle) {
  const auto task = AcceptTask();
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);
  CControlBase::RemoveCache("Friend_Invite_Control");  // the battle creates a new bar
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  for (int request = 0; request < 2; ++request) RequestTasks();
  EXPECT_THAT(hand.ReadScreen(), Contains(tasksButton));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(task->sTaskName)));
}

TEST_F(SideBarTest, ThePlayerCanInviteFriendsWhileHisTasksAreUnfolded) {
  const auto task = AcceptTask();
  CreateTeamRoom(server, own);
  TeamUp_Module::GetModule().SendQueryCurrentRoomReq();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({std::string(friendsButton), task->sTaskName}));
}

TEST_F(SideBarTest, ReportsATaskWhenItIsDoneAndNotWhenItStartsAgain) {
  const auto task = AcceptTask();
  const auto isReported = [&](E_TASK_STATE state) {
    task->bTaskState = state;
    RequestTasks();
    const auto texts = hand.ReadScreen();
    RunSeconds(5);                                                     // until the report has gone
    return std::ranges::count(texts, "完成：" + task->sTaskName) > 0;  // "Done:"
  };
  EXPECT_TRUE(isReported(E_TASK_STATE_FINISHED));
  EXPECT_FALSE(isReported(E_TASK_STATE_PROGRESS));
  EXPECT_TRUE(isReported(E_TASK_STATE_ALREADY));  // done, and the reward is claimed
}
