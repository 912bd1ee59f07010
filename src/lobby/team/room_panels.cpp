// The windows for teams: the list of rooms, the player's own room, invitations, and the choice between a run with a
// team and without.
#include <algorithm>
#include <array>

#include "core/framework/resource_mgr.h"
#include "core/time/time_util.h"
#include "lobby/friend/friend_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_module.h"
#include "lobby/services/voice.h"
#include "lobby/team/team_up_module.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/time_left.h"
#include "ui/widgets/ui_helpers.h"

using Notifications = N::Mode_TeamUp;

static TeamUp_Module& Rooms() { return TeamUp_Module::GetModule(); }

namespace {

// --- a room and its members

// One of the four places in a room, with its member's hero, name and buttons.
struct TeamUp_MemCtrl : Component {
  Child<Node> Info{this, "Info"}, Empty{this, "Empty"};
  Child<Image> Avator{this, "Info/Avator"};
  Child<Text> Name{this, "Info/Name"};
  Child<Node> Captain{this, "Info/Avator/Captain"};
  Child<CButtonVok> BtnKick{this, "Info/Avator/BtnKick", "移出"},  // removes the member
      AddBtn{this, "AddBtn", "加好友"};                            // makes friends with the member

  void Show(const TMatchRoomInfo& room, const TMatchRoomMemInfo* member) {  // null: the place is free
    Info->SetActive(member);
    Empty->SetActive(!member);
    const int64_t player = Login_Module::Uin, id = member ? member->lMemGid : 0;
    const bool isStranger = member && id != player && !Friend_Module::GetModule().GetFriendDataByUin(id);
    AddBtn->GetNode().SetActive(isStranger);
    if (!member) return;
    Name->text = EscapeTags(std::string(member->sNickName.begin(), member->sNickName.end()));
    // The server doesn't tell the player that he has changed his own hero.
    const auto& ownHero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
    const int listedHero = member->stPlayingInfo ? member->stPlayingInfo->iPlayerID : 0;
    const int hero = id == player && ownHero ? ownHero->iRoleID : listedHero;
    Avator->sprite = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", hero));
    Captain->SetActive(room.lRoomOwner == id);
    BtnKick->GetNode().SetActive(room.lRoomOwner == player && id != player);
    BtnKick->onClick = [id] { Rooms().RemoveMember(id); };
    AddBtn->onClick = [id] { Friend_Module::GetModule().ApplyWithoutZone(id); };
  }
};

// Always shows four places.
void ShowMembers(ChildList<TeamUp_MemCtrl>& places, const TMatchRoomInfo& room) {
  struct MemberSlot {
    const TMatchRoomMemInfo* member = nullptr;  // null: free
    int64_t Id() const { return member ? member->lMemGid : 0; }
  };
  std::array<MemberSlot, 4> slots;
  const std::size_t memberCount = std::min(slots.size(), room.vecMemInfo.size());
  for (std::size_t i = 0; i < memberCount; ++i) slots[i] = {room.vecMemInfo[i].Get()};
  places.Fill(slots, KeyedBy(&MemberSlot::Id),
              [&](TeamUp_MemCtrl& place, const MemberSlot& slot) { place.Show(room, slot.member); });
}

// A room in the list. isFound: the player has searched for this room's number, so it has another background.
struct TeamUp_SingleRoomCtrl : Component {
  Child<Image> bg{this};
  Child<Text> TxtMode{this, "TxtMode"}, TxtRoomID{this, "TxtRoomID"};
  Child<CButtonVok> BtnJoin{this, "BtnJoin", "加入"};
  ChildList<TeamUp_MemCtrl> members{this, "Members/Member"};

  void Show(const TMatchRoomInfo& room, bool isFound) {
    bg->sprite = isFound ? ResourceMgr::LoadRes<Sprite>("Images/TeamUp/group-db-2")
                         : ResourceManager::Load<Sprite>("Images/Common/group-db-1");
    TxtMode->text = "冒险模式";  // "adventure mode"
    TxtRoomID->text = "队伍ID:" + TeamUp_Module::GetRoomID(room.lRoomID);
    ShowMembers(members, room);
    BtnJoin->onClick = [mode = room.iModeType, match = room.iMatchType, map = room.iMapID, id = room.lRoomID] {
      Rooms().SendEnterTempTeamReq(mode, match, map, id);
    };
  }
};

// --- the list of rooms

class TeamUp_Panel : public CPanelBase {
  Child<CButtonVok> btnClose{this, "btnClose", "关闭"}, btnQuery{this, "btnQuery", "查找"},
      btnCreate{this, "btnCreate", "创建队伍"}, btnRefresh{this, "btnRefresh"};
  Child<Text> Refresh{this, "btnRefresh/Refresh", "刷新"};
  Child<CountdownText> CDing{this, "btnRefresh/CDing"};  // on the button, while the player has to wait: "3S"
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> roomsParent{this, "list/roomsParent"};
  ChildList<TeamUp_SingleRoomCtrl> rooms{this, "list/roomsParent/roomPref"};
  Child<RaycastImage> queryPanel{this, "queryPanel"};  // the search for a room by its number
  Child<InputField> inputQuery{this, "queryPanel/bg/InputField", "请输入队伍ID"};
  Child<CButtonVok> btnSendQuery{this, "queryPanel/bg/BtnQuery", "搜索"},
      btnCloseQuery{this, "queryPanel/bg/BtnClose", "返回"};

  void OnInitialize() override {
    btnClose->onClick = [] {
      App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp);
      App_Panel::Instance().ShowFriendInvite();
    };
    btnCreate->onClick = [] { Rooms().SendMatchAddTempTeamReq(TeamUp_Module::OPENSTATUS_PUB); };
    btnRefresh->onClick = [this] { RefreshRooms(); };
    btnQuery->onClick = [this] { queryPanel->GetNode().SetActive(true); };
    btnCloseQuery->onClick = [this] { CloseQuery(); };
    btnSendQuery->onClick = [this] {
      if (const auto room = ParseLong(inputQuery->text)) Rooms().SendFindMatchRoomReq(*room);
    };
  }
  void OnOpen() override {
    CloseQuery();
    RefreshRooms();
  }
  void CloseQuery() {
    inputQuery->Set("");
    queryPanel->GetNode().SetActive(false);
  }

  void RefreshRooms() {
    Rooms().RefreshRooms();
    FillLater();  // the button shows the countdown
  }

  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == Notifications::QueryRoomSuc) CloseQuery();
    if (notification.Name == Notifications::CreateRoomSuc || notification.Name == Notifications::JoinRoomSuc)
      App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp);
  }

  void OnFill() override {
    const auto& data = Rooms().GetModuleData();
    rooms.Fill(Rooms().RoomsToShow(), KeyedBy(&TMatchRoomInfo::lRoomID),
               [&](TeamUp_SingleRoomCtrl& line, const TMatchRoomInfo& room) {
                 line.Show(room, &room == data.myQueryRoom.Get());
               });
    const bool isCoolingDown = Time::RealNow() < data.nextRefreshTime;
    btnRefresh->SetEnabledLook(!isCoolingDown);
    Refresh->GetNode().SetActive(!isCoolingDown);
    CDing->GetNode().SetActive(isCoolingDown);
    // `seconds` is rounded up. With 1 less, the last second shows "0S".
    CDing->CountDownTo(
        data.nextRefreshTime, [](int seconds) { return Format("{0}S", std::max(seconds - 1, 0)); },
        [this] { FillLater(); });
  }
};

// --- the player's own room

class MyRoomTip_Panel : public CPanelBase {
  // One of these two is visible: the room, or for a second the notice that the player has left it.
  Child<Node> mainPanel{this, "mainPanel"}, transKickTip{this, "transKickTip"};
  Child<Text> kickTip{this, "transKickTip/text", "您已离开队伍"};
  Child<CButtonVok> btnClose{this, "mainPanel/btnClose", "退出队伍"};
  Child<Text> txtMode{this, "mainPanel/txtMode"}, txtTeamID{this, "mainPanel/txtTeamID"};
  Child<CountdownText> txtRoomTime{this, "mainPanel/txtRoomTime"};
  ChildList<TeamUp_MemCtrl> memberList{this, "mainPanel/transMembers/Member"};
  Child<ToggleGroup> toggleGroup{this, "mainPanel/status"};
  Child<Toggle> togSetPvt{this, "mainPanel/status/togSetPvt", "私密"},  // private
      togSetPub{this, "mainPanel/status/togSetPub", "公开"};            // public
  Child<VoiceOpratePanel> voiceOprate{this, "mainPanel/voiceOprate"};
  Child<RaycastImage> closeConfirmPanel{this, "closeConfirmPanel"};
  Child<Text> exitConfirmTitle{this, "closeConfirmPanel/bg/Title", "确定退出队伍吗？"};
  Child<CButtonVok> btnExitConfirm{this, "closeConfirmPanel/bg/BtnOK", "确定"},
      btnCloseConfirmPanel{this, "closeConfirmPanel/bg/BtnClose", "取消"};
  bool sendsStatus = false;            // true for the captain, except while OnFill() sets the toggles
  Ref<RunningRoutine> kickTipRoutine;  // waits to replace this window by the list of rooms

  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    btnClose->onClick = [this] { closeConfirmPanel->GetNode().SetActive(true); };
    btnCloseConfirmPanel->onClick = [this] { closeConfirmPanel->GetNode().SetActive(false); };
    btnExitConfirm->onClick = [] {
      Rooms().LeaveRoom();
      Friend_Module::GetModule().GetModuleData().IsShowTrue = false;  // nothing reads this
      App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);
    };
    InitStatusToggle(*togSetPvt, TeamUp_Module::OPENSTATUS_PVT);
    InitStatusToggle(*togSetPub, TeamUp_Module::OPENSTATUS_PUB);
  }
  void InitStatusToggle(Toggle& toggle, int status) {
    toggleGroup->Add(toggle);
    toggle.onValueChanged = [this, status](bool on) {
      if (!on || !sendsStatus) return;
      constexpr double cooldown = 1;  // s
      EnableStatusToggles(false);
      Run(After(cooldown, [this] { EnableStatusToggles(true); }));
      Rooms().SendSetRoomStatusReq(status);
    };
  }
  void EnableStatusToggles(bool on) { togSetPvt->interactable = togSetPub->interactable = on; }

  void OnOpen() override {
    closeConfirmPanel->GetNode().SetActive(false);
    transKickTip->SetActive(false);
    mainPanel->SetActive(true);
    EnableStatusToggles(true);
    auto& friends = Friend_Module::GetModule().GetModuleData();
    friends.IsShowTrue = friends.ShowInviteBtn = true;  // nothing reads IsShowTrue
  }
  void OnShowAgain() override { CancelKickTip(); }
  void OnClose() override {
    CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseFriendInvite);
    // The notification doesn't reach the side bar if that is closed.
    Friend_Module::GetModule().GetModuleData().ShowInviteBtn = false;
  }

  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == Notifications::KickFromMyRoom) ShowKickTip();
    if (notification.Name == Notifications::ReEnterRoomSuc) CancelKickTip();
    using Voice = N::Mode_Voice_Sdk;
    if (notification.Name == Voice::On_Voice_State_Chane) voiceOprate->Refresh();
    if (notification.Name == Voice::On_SomeBody_Speak_Start) voiceOprate->ShowSpeaking(true);
    if (notification.Name == Voice::On_SomeBody_Speak_End) voiceOprate->ShowSpeaking(false);
  }

  // Shows for 1 s that the player isn't in the room any more, and then the list of rooms.
  void ShowKickTip() {
    constexpr double readingTime = 1;  // s
    closeConfirmPanel->GetNode().SetActive(false);
    mainPanel->SetActive(false);
    transKickTip->SetActive(true);
    Friend_Module::GetModule().GetModuleData().IsShowTrue = false;  // nothing reads this
    kickTipRoutine = Run(After(readingTime, [] {
      App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);
      App_Panel::Instance().ShowWindow(PanelType::WindowID_TeamUp);
    }));
  }

  // For a player who is in a room again within this second: shows the room, and not the list.
  void CancelKickTip() {
    if (!kickTipRoutine || !kickTipRoutine->IsRunning()) return;
    kickTipRoutine->Stop();
    OnOpen();
  }

  void OnFill() override {
    const Ref<TMatchRoomInfo> room = Rooms().myRoomInfo;
    if (!room) return;
    ShowMembers(memberList, *room);
    txtMode->text = "冒险模式";  // "adventure mode"
    txtTeamID->text = "队伍ID:" + TeamUp_Module::GetRoomID(room->lRoomID);
    const double end = Rooms().GetModuleData().roomEndTime;
    txtRoomTime->GetNode().SetActive(end > 0);
    txtRoomTime->CountDownTo(end, [](int seconds) {
      // "you leave the room in {0}"
      return Format("<color=#FFE16D>{0}</color>后自动离开", TimeUtil::ConvertSecsToTimeStringCN(seconds));
    });
    sendsStatus = false;
    (room->iOpenStatus == TeamUp_Module::OPENSTATUS_PVT ? togSetPvt : togSetPub)->Set(true);
    sendsStatus = Rooms().IsCaptain_ForSelf();
    toggleGroup->GetNode().SetActive(sendsStatus);
  }
};

// --- invitations

struct TeamUp_NotifyInvite_Item : Component {
  Child<Text> Txt_Name{this, "Txt_Name"}, Txt_ModeType{this, "Txt_ModeType"};
  Child<Slider> bar{this, "Slider"};  // shrinks until the invitation ends
  Child<CButtonVok> Btn_Agree{this, "Btn_Agree", "同意"}, Btn_Refuse{this, "Btn_Refuse", "拒绝"};
  double end = 0;  // of the invitation, by Time::RealNow()

  void Show(const TeamUp_Module::Invitation& invitation) {
    end = invitation.end;
    Txt_Name->text = EscapeTags(invitation.notification->stSimpleProfile->sNickName);
    const bool isAdventure = invitation.notification->iModeType == MODE_TYPE_MULTIPLAYER_RATE;
    // "invitation to a team in adventure mode", "invitation to a team"
    Txt_ModeType->text = isAdventure ? "冒险模式组队邀请" : "组队邀请";
    const int64_t inviter = invitation.InviterUin();
    Btn_Agree->onClick = [=] { Rooms().AcceptInvitation(inviter); };
    Btn_Refuse->onClick = [=] { Rooms().RefuseInvitation(inviter); };
  }
  void Update() override { bar->Set(float((end - Time::RealNow()) / TeamUp_Module::invitationSeconds)); }
};

class TeamUp_NotifyInvite_Panel : public CPanelBase {
  Child<LayoutGroup> itemParent{this, "itemParent"};
  ChildList<TeamUp_NotifyInvite_Item> items{this, "itemParent/item"};
  void OnInitBefore() override { letsPointerThrough = staysInFront = true; }
  void OnFill() override {
    const auto& pending = Rooms().GetModuleData().InviteFriendPVPNotifyList;
    items.Fill(pending, KeyedBy(&TeamUp_Module::Invitation::InviterUin), &TeamUp_NotifyInvite_Item::Show);
    if (pending.empty()) App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp_NotifyInvite);
  }
};

// --- the choice between a run with a team and without

class FuBenEntrance_Panel : public CPanelBase {
  Child<CButtonVok> btnSinglePlay{this, "btnSinglePlay", "单人游戏"}, btnMultiPlay{this, "btnMultiPlay", "多人游戏"},
      btnClose{this, "btnClose", "关闭"};
  static void Close() { App_Panel::Instance().CloseWindow(PanelType::WindowID_FuBenEntrance); }

  void OnInitialize() override {
    btnSinglePlay->onClick = [] { Rooms().StartSoloRun(); };
    btnMultiPlay->onClick = [] {
      App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend_Invite);
      App_Panel::Instance().ShowWindow(PanelType::WindowID_TeamUp);
      Close();
    };
    btnClose->onClick = Close;
  }
  void OnOpen() override { CSoundMgr::Instance().MPauseMusic(); }
  void OnClose() override { CSoundMgr::Instance().MResumeMusic(); }
};

}  // namespace

void RegisterTeam(Windows& windows) {
  windows.Add<TeamUp_Panel>(
      "TeamUp_Control", "TeamUp/TeamUp_Panel",
      {Notifications::QueryRoomsListSuc, Notifications::QueryRoomSuc, Notifications::CreateRoomSuc,
       Notifications::JoinRoomSuc, N::Mode_Friend::Friend_GetFriendList});
  using Voice = N::Mode_Voice_Sdk;
  windows.Add<MyRoomTip_Panel>(
      "MyRoomTip_Control", "TeamUp/MyRoomTip_Panel",
      {Notifications::Notify_TeamMemChange, Notifications::Notify_RoomStatusChange, Notifications::KickFromMyRoom,
       Notifications::ReEnterRoomSuc, N::Mode_Friend::Friend_GetFriendList, N::Mode_Role::ChangedRole,
       N::Mode_Role::UnlockRole, N::Mode_Role::UpdateData, Voice::On_Voice_State_Chane, Voice::On_SomeBody_Speak_Start,
       Voice::On_SomeBody_Speak_End});
  windows.Add<TeamUp_NotifyInvite_Panel>("TeamUp_NotifyInvite_Control", "TeamUp/TeamUp_NotifyInvite_Panel",
                                         {Notifications::Notify_InviteFriendPVP});
  windows.Add<FuBenEntrance_Panel>("FuBenEntrance_Control", "TeamUp/FuBenEntrance_Panel");
}
