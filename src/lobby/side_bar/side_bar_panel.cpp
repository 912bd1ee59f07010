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

static Friend_Module::ModuleData& Friends() { return Friend_Module::GetModule().GetModuleData(); }

namespace {

struct Friend_Invite_Item : Component {
  Child<Image> Icon{this, "Icon"}, Mask{this, "Icon/Mask"};
  Child<Text> Name{this, "Name"}, Status{this, "Status"};
  Child<CButtonVok> InviteBtn{this, "InviteBtn", "邀请"};

  void Show(const TSimpleProfile& player) {
    const bool isOnline = player.iState != 0;  // 0: offline
    constexpr Color white, grey{0.5f, 0.5f, 0.5f}, green{0.1f, 0.8f, 0.4f};
    Name->text = EscapeTags(player.sNickName);
    Status->text = isOnline ? "在线" : "离线";
    Status->color = isOnline ? green : grey;
    Icon->color = Mask->color = isOnline ? white : grey;
    InviteBtn->GetNode().SetActive(isOnline);
    InviteBtn->onClick = [account = Friend_Module::AccountOf(player)] { TeamUp_Module::GetModule().Invite(*account); };
  }
};

class Friend_Invite_Panel : public CPanelBase {
  Child<Node> Obj_Evocation{this, "Obj_Evocation"};  // the buttons that unfold the lists
  Child<CButtonVok> Btn_openFrientList{this, "Obj_Evocation/Btn_openFrientList", "好友"};
  Child<Node> Obj_FriendList{this, "Obj_FriendList"};
  Child<Text> FriendNumber{this, "Obj_FriendList/FriendNumber"};
  Child<CButtonVok> Btn_refreshFrientList{this, "Obj_FriendList/Btn_refreshFrientList", "刷新"},
      Btn_closeFrientList{this, "Obj_FriendList/Btn_closeFrientList", "收起"};
  Child<ScrollRect> list{this, "Obj_FriendList/own:list"};
  Child<LayoutGroup> Grid{this, "Obj_FriendList/own:list/Grid"};
  ChildList<Friend_Invite_Item> friends{this, "Obj_FriendList/own:list/Grid/Friend_Invite_Item"};
  bool showsFriends = false;  // the list of friends
  Child<CButtonVok> Btn_openTask{this, "Obj_Evocation/Btn_openTask", "任务"};
  Child<Image> ImgRedPoint{this, "Obj_Evocation/Btn_openTask/ImgRedPoint"};  // a task is done
  Child<Node> Obj_TaskList{this, "Obj_TaskList"};
  Child<CButtonVok> Btn_closeTaskList{this, "Obj_TaskList/Btn_closeTaskList", "收起"};
  Child<NPCTask_SummaryPanel> TaskPanel{this, "Obj_TaskList/TaskPanel"};
  bool showsTasks = false;  // the list of tasks is unfolded

  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    Btn_openFrientList->onClick = [this] { ShowFriends(true); };
    Btn_openTask->onClick = [this] { ShowTasks(true); };
    Btn_closeTaskList->onClick = [this] { ShowTasks(false); };
    Btn_closeFrientList->onClick = [this] { ShowFriends(false); };
    Btn_refreshFrientList->onClick = [] { Friend_Module::GetModule().SendGetFriendListReq(); };
  }
  void OnOpen() override {
    ShowFriends(false);
    TaskPanel->CountTasks();
    // In the town, the tasks are unfolded from the start, if there are any and the player isn't in a room.
    showsTasks = CGameBootState::IsLobbyState() && !Friends().ShowInviteBtn && !Tasks().empty();
  }

  // Unfolds or folds the list of friends, and folds the list of tasks.
  void ShowFriends(bool on) {
    showsFriends = on;
    showsTasks = false;
    TaskPanel->CloseDetail();
    FillLater();
  }
  void ShowTasks(bool on) {
    if (on && showsTasks) return;  // the player may be reading the details of a task
    ShowFriends(false);
    showsTasks = on;
  }
  static Records<TUserTaskInfo> Tasks() { return NPCTask_Module::GetModule().AcceptedTasks(); }

  void OnControlNotify(const Notification& news) override {
    if (TaskPanel->HandleNotification(news)) ShowTasks(true);
    if (news.Name == Notifications::Friend_CloseTask) ShowTasks(false);
    if (news.Name == Notifications::Friend_CloseFriendInvite) {
      Diagnostic::Error("close");  // only a trace in the log, not a failure
      Friends().ShowInviteBtn = showsFriends = false;
    }
    if (news.Name == N::Mode_TeamUp::JoinRoomSuc) showsFriends = false;
  }

  void OnFill() override {
    const auto& all = Friends().friendList;
    const auto online = std::ranges::count_if(all, [](const auto& one) { return one->iState != 0; });
    FriendNumber->text = Format("{0}<color=white>/{1}</color>", online, all.size());
    friends.Fill(all, &TSimpleProfile::uUin, &Friend_Invite_Item::Show);
    Obj_FriendList->SetActive(showsFriends);
    const bool hidesTasks = !showsTasks && !Tasks().empty();
    Obj_TaskList->SetActive(showsTasks);
    if (showsTasks) TaskPanel->Fill();
    Btn_closeTaskList->GetNode().SetActive(!TaskPanel->IsDetailShown());  // the details have a button of their own
    ImgRedPoint->GetNode().SetActive(TaskPanel->HasFinishedTask());
    Btn_openTask->GetNode().SetActive(hidesTasks);
    Btn_openFrientList->GetNode().SetActive(Friends().ShowInviteBtn);
    Obj_Evocation->SetActive(!showsFriends && (Friends().ShowInviteBtn || hidesTasks));
  }
};

// Shows the text of a notification for 2.5 s. Nothing here opens this window.
class FriendHint_Panel : public CPanelBase {
  Child<Text> StrText{this, "StrText"};
  void OnOpen() override {
    Run(After(2.5, [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendHint); }));
  }
  void OnControlNotify(const Notification& news) override {
    if (news.Name == Notifications::Friend_HintPnale && news.Body.Is<std::string>())
      StrText->text = news.Body.As<std::string>();
  }
};

}  // namespace

void RegisterSideBar(Windows& windows) {
  windows.Add<Friend_Invite_Panel>(
      "Friend_Invite_Control", "Friend/Friend_Invite_Panel",
      {Notifications::Friend_GetFriendList, Notifications::Friend_CloseFriendInvite,
       Notifications::Friend_ShowFriendInvite, N::Mode_TeamUp::JoinRoomSuc, Notifications::Friend_CloseTask,
       TaskNotifications::Mode_NPCTaskInfoUpdate, TaskNotifications::Mode_ShowTaskList,
       TaskNotifications::Mode_NPCTaskFinish, TaskNotifications::Mode_NPCTaskShowDetail});
  windows.Add<FriendHint_Panel>("FriendHint_Control", "Friend/FriendHint_Panel", {Notifications::Friend_HintPnale});
}
