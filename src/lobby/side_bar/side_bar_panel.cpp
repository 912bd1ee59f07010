// The bar at the side, in the town and in battle. It has two lists, which can be unfolded: the player's friends, whom
// he can invite into his room while they are online, and his tasks.
#include <algorithm>

#include "core/log/diagnostic.h"
#include "lobby/friend/friend_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/npc_task/task_list.h"
#include "lobby/team/team_up_module.h"
#include "platform/text.h"
#include "shell/app/scene_state.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"

using Notifications = N::Mode_Friend;
using TaskNotifications = N::Mode_NPCTask;

namespace {

// Gives access to the module's own data, not a copy: when the bar clears ShowInviteBtn, the flag
// changes for all who read it there.
Friend_Module::ModuleData& Friends() { return Friend_Module::GetModule().GetModuleData(); }
Records<TUserTaskInfo> Tasks() { return NPCTask_Module::GetModule().AcceptedTasks(); }
// 0 is the one offline state; other values all count as online.
bool IsOnline(const TSimpleProfile& player) { return player.iState != 0; }

struct Friend_Invite_Item : Component {
  Child<Image> Icon{this, "Icon"}, Mask{this, "Icon/Mask"};
  Child<Text> Name{this, "Name"}, Status{this, "Status"};
  Child<CButtonVok> InviteBtn{this, "InviteBtn", "邀请"};

  void Show(const TSimpleProfile& player) {
    const bool isOnline = IsOnline(player);
    constexpr Color white, grey{0.5f, 0.5f, 0.5f}, green{0.1f, 0.8f, 0.4f};
    // The name is another player's text. Without the escaping, tags in it could act as markup, as
    // the color tag in FriendNumber does.
    Name->text = EscapeTags(player.sNickName);
    Status->text = isOnline ? "在线" : "离线";  // "online" : "offline"
    Status->color = isOnline ? green : grey;
    Icon->color = Mask->color = isOnline ? white : grey;
    InviteBtn->GetNode().SetActive(isOnline);
    // The account is fetched while the row is filled and kept in the handler, so a click doesn't
    // go back to the player record, which a newer friend list may have replaced.
    InviteBtn->onClick = [account = Friend_Module::AccountOf(player)] { TeamUp_Module::GetModule().Invite(*account); };
  }
};

// old name: Friend_Invite_Panel
class SideBarPanel : public CPanelBase {
  Child<Node> Obj_Evocation{this, "Obj_Evocation"};  // the buttons that unfold the lists

  // --- the friends
  bool showsFriends = false;  // their list is unfolded
  Child<CButtonVok> Btn_openFrientList{this, "Obj_Evocation/Btn_openFrientList", "好友"};
  Child<Node> Obj_FriendList{this, "Obj_FriendList"};
  Child<Text> FriendNumber{this, "Obj_FriendList/FriendNumber"};
  Child<CButtonVok> Btn_refreshFrientList{this, "Obj_FriendList/Btn_refreshFrientList", "刷新"},
      Btn_closeFrientList{this, "Obj_FriendList/Btn_closeFrientList", "收起"};
  Child<ScrollRect> list{this, "Obj_FriendList/list"};
  Child<LayoutGroup> Grid{this, "Obj_FriendList/list/Grid"};
  ChildList<Friend_Invite_Item> friends{this, "Obj_FriendList/list/Grid/Friend_Invite_Item"};

  // --- the tasks
  bool showsTasks = false;  // their list is unfolded
  Child<CButtonVok> Btn_openTask{this, "Obj_Evocation/Btn_openTask", "任务"};
  Child<Image> ImgRedPoint{this, "Obj_Evocation/Btn_openTask/ImgRedPoint"};  // a task is done
  Child<Node> Obj_TaskList{this, "Obj_TaskList"};
  Child<CButtonVok> Btn_closeTaskList{this, "Obj_TaskList/Btn_closeTaskList", "收起"};
  Child<TaskListPanel> TaskPanel{this, "Obj_TaskList/TaskPanel"};

  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    Btn_openFrientList->onClick = [this] { UnfoldFriends(); };
    Btn_closeFrientList->onClick = [this] { FoldAll(); };
    Btn_openTask->onClick = [this] { UnfoldTasks(); };
    Btn_closeTaskList->onClick = [this] { FoldAll(); };
    Btn_refreshFrientList->onClick = [] { Friend_Module::GetModule().SendGetFriendListReq(); };
  }
  void OnOpen() override {
    // Must come before showsTasks is chosen below, because it clears both flags.
    FoldAll();
    TaskPanel->CountTasks();
    const bool isInRoom = Friends().ShowInviteBtn;  // there, the player rather invites friends
    // In the town, outside a room, one accepted task is enough for the bar to open with the tasks
    // unfolded. In battle, in a room or without tasks, both lists start folded.
    showsTasks = CGameBootState::IsLobbyState() && !isInRoom && !Tasks().empty();
  }

  // The unfolding methods call this before they set their own flag, so at most one list is
  // unfolded at a time. They set the flag after FillLater(), and so rely on the fill not running
  // inside that call.
  void FoldAll() {
    showsFriends = showsTasks = false;
    TaskPanel->CloseDetail();
    FillLater();
  }
  void UnfoldFriends() {
    FoldAll();
    showsFriends = true;
  }
  void UnfoldTasks() {
    if (showsTasks) return;  // the player may be reading the details of a task
    FoldAll();
    showsTasks = true;
  }

  // The branches work on the flags, and OnFill turns the flags into visible nodes.
  // Friend_CloseTask is handled after the task panel has had its turn, so folding has the last
  // word.
  void OnControlNotify(const Notification& notification) override {
    if (TaskPanel->HandleNotification(notification)) UnfoldTasks();
    if (notification.Name == Notifications::Friend_CloseTask) FoldAll();
    if (notification.Name == Notifications::Friend_CloseFriendInvite) {
      Diagnostic::Trace("close");
      // Clearing the module's flag also removes the button that unfolds the friends. JoinRoomSuc
      // below only folds the list and leaves that button available.
      Friends().ShowInviteBtn = showsFriends = false;
    }
    if (notification.Name == N::Mode_TeamUp::JoinRoomSuc) showsFriends = false;
  }

  void OnFill() override {
    const auto& allFriends = Friends().friendList;
    const auto onlineCount = std::ranges::count_if(allFriends, [](const auto& player) { return IsOnline(*player); });
    // With 2 of 5 friends online this gives 2/5. The slash and the total are white, while the
    // first number keeps the label's own color.
    FriendNumber->text = Format("{0}<color=white>/{1}</color>", onlineCount, allFriends.size());
    friends.Fill(allFriends, KeyedBy(&TSimpleProfile::uUin), &Friend_Invite_Item::Show);
    Obj_FriendList->SetActive(showsFriends);

    Obj_TaskList->SetActive(showsTasks);
    // The tasks are filled only while they can be seen. The red point below is updated in either
    // case, since it belongs to the button that shows while the list is folded.
    if (showsTasks) TaskPanel->Fill();
    Btn_closeTaskList->GetNode().SetActive(!TaskPanel->IsDetailShown());  // the details have a button of their own
    ImgRedPoint->GetNode().SetActive(TaskPanel->HasFinishedTask());

    // The friends' button depends on the module's flag alone, while the tasks' button also needs a
    // folded list and at least one accepted task.
    const bool canUnfoldTasks = !showsTasks && !Tasks().empty(), canUnfoldFriends = Friends().ShowInviteBtn;
    Btn_openTask->GetNode().SetActive(canUnfoldTasks);
    Btn_openFrientList->GetNode().SetActive(canUnfoldFriends);
    // Unfolded friends hide both buttons. Unfolded tasks hide only their own, so in a room the
    // friends' button stays and switches lists. If neither list can be unfolded, the whole group
    // disappears.
    Obj_Evocation->SetActive(!showsFriends && (canUnfoldFriends || canUnfoldTasks));
  }
};

// Shows the text of a notification for 2.5 s. Nothing here opens this window.
class FriendHint_Panel : public CPanelBase {
  Child<Text> StrText{this, "StrText"};
  void OnOpen() override {
    constexpr double duration = 2.5;  // s
    // The time counts from the opening. A text that arrives later replaces the old one without
    // starting it again.
    Run(After(duration, [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendHint); }));
  }
  void OnControlNotify(const Notification& notification) override {
    // The type is checked before As() reads the body; with a body of another type, the present
    // text stays.
    if (notification.Name == Notifications::Friend_HintPnale && notification.Body.Is<std::string>())
      StrText->text = notification.Body.As<std::string>();
  }
};

}  // namespace

// The names that the two OnControlNotify methods compare with are listed here too.
// Friend_GetFriendList and Friend_ShowFriendInvite have no branch of their own in the bar: OnFill
// takes the friends and the flag from the module, not from the notification.
void RegisterSideBar(Windows& windows) {
  windows.Add<SideBarPanel>(
      "Friend_Invite_Control", "Friend/Friend_Invite_Panel",
      {Notifications::Friend_GetFriendList, Notifications::Friend_CloseFriendInvite,
       Notifications::Friend_ShowFriendInvite, N::Mode_TeamUp::JoinRoomSuc, Notifications::Friend_CloseTask,
       TaskNotifications::Mode_NPCTaskInfoUpdate, TaskNotifications::Mode_ShowTaskList,
       TaskNotifications::Mode_NPCTaskFinish, TaskNotifications::Mode_NPCTaskShowDetail});
  windows.Add<FriendHint_Panel>("FriendHint_Control", "Friend/FriendHint_Panel", {Notifications::Friend_HintPnale});
}
