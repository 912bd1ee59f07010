// The windows for teams: the list of rooms, the player's own room, invitations, and the choice between a run with a
// team and without.
#include <algorithm>
#include <array>

#include "core/framework/resource_mgr.h"
#include "core/time/time_util.h"
#include "lobby/friend/friend_module.h"
#include "lobby/login/login_module.h"
#include "lobby/services/voice.h"
#include "lobby/team/team_up_module.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "shell/app/game_boot.h"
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

// One of the four places in a room. `member` is null if it is free.
struct TeamUp_MemCtrl : Component {
  Child<Node> Info{this, "Info"}, Empty{this, "Empty"};
  Child<Image> Avator{this, "Info/Avator"};
  Child<Text> Name{this, "Info/Name"};
  Child<Node> Captain{this, "Info/Avator/Captain"};
  Child<CButtonVok> BtnKick{this, "Info/Avator/BtnKick", "移出"}, AddBtn{this, "AddBtn", "加好友"};

  void Show(const TMatchRoomInfo& room, const TMatchRoomMemInfo* member) {
    Info->SetActive(member);
    Empty->SetActive(!member);
    const int64_t own = Login_Module::Uin, id = member ? member->lMemGid : 0;
    const bool isStranger = member && id != own && !Friend_Module::GetModule().GetFriendDataByUin(id);
    AddBtn->GetNode().SetActive(isStranger);
    if (!member) return;
    Name->text = EscapeTags(std::string(member->sNickName.begin(), member->sNickName.end()));
    const int hero = member->stPlayingInfo ? member->stPlayingInfo->iPlayerID : 0;
    Avator->sprite = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", hero));
    Captain->SetActive(room.lRoomOwner == id);
    BtnKick->GetNode().SetActive(room.lRoomOwner == own && id != own);
    BtnKick->onClick = [id] { Rooms().SendCancelTempTeamReq(id); };
    AddBtn->onClick = [id] {
      const auto player = Make<TFriendAccountID>();
      player->uUin = id;
      Friend_Module::GetModule().SendApplyForFriendReq(player);
    };
  }
};

// Always shows four places.
void ShowMembers(ChildList<TeamUp_MemCtrl>& places, const TMatchRoomInfo& room) {
  struct MemberSlot {
    const TMatchRoomMemInfo* member = nullptr;
    int64_t Id() const { return member ? member->lMemGid : 0; }  // for Rows::Fill()
  };
  std::array<MemberSlot, 4> all;
  for (std::size_t i = 0; i < std::min(all.size(), room.vecMemInfo.size()); ++i) all[i] = {room.vecMemInfo[i].Get()};
  places.Fill(all, &MemberSlot::Id,
              [&](TeamUp_MemCtrl& line, const MemberSlot& place) { line.Show(room, place.member); });
}

// A room in the list. isFound: the player has looked for its number, so it has another background.
struct TeamUp_SingleRoomCtrl : Component {
  Child<Image> bg{this, ""};
  Child<Text> TxtMode{this, "TxtMode"}, TxtRoomID{this, "TxtRoomID"};
  Child<CButtonVok> BtnJoin{this, "BtnJoin", "加入"};
  ChildList<TeamUp_MemCtrl> members{this, "Members/Member"};

  void Show(const TMatchRoomInfo& room, bool isFound) {
    bg->sprite = isFound ? ResourceMgr::LoadRes<Sprite>("Images/TeamUp/group-db-2")
                         : ResourceManager::Load<Sprite>("Images/Common/group-db-1");
    TxtMode->text = "冒险模式";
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
  Child<CountdownText> CDing{this, "btnRefresh/CDing"};  // the button's cooldown
  Child<ScrollRect> list{this, "own:list"};
  Child<LayoutGroup> roomsParent{this, "own:list/roomsParent"};
  ChildList<TeamUp_SingleRoomCtrl> rooms{this, "own:list/roomsParent/roomPref"};
  Child<RaycastImage> queryPanel{this, "queryPanel"};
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

  void OnControlNotify(const Notification& news) override {
    if (news.Name == Notifications::QueryRoomSuc) CloseQuery();
    if (news.Name == Notifications::CreateRoomSuc || news.Name == Notifications::JoinRoomSuc)
      App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp);
  }

  void OnFill() override {
    const auto& data = Rooms().GetModuleData();
    rooms.Fill(Rooms().RoomsToShow(), &TMatchRoomInfo::lRoomID,
               [&](TeamUp_SingleRoomCtrl& line, const TMatchRoomInfo& room) {
                 line.Show(room, &room == data.myQueryRoom.Get());
               });
    const bool waits = Time::RealNow() < data.nextRefreshTime;
    btnRefresh->SetEnabledLook(!waits);
    Refresh->GetNode().SetActive(!waits);
    CDing->GetNode().SetActive(waits);
    // `seconds` is rounded up. With 1 less, the last second shows "0S".
    CDing->CountDownTo(
        data.nextRefreshTime, [](int seconds) { return Format("{0}S", std::max(seconds - 1, 0)); },
        [this] { FillLater(); });
  }
};

// --- the player's own room

class MyRoomTip_Panel : public CPanelBase {
  Child<Node> mainPanel{this, "mainPanel"}, transKickTip{this, "transKickTip"};
  Child<Text> kickTip{this, "transKickTip/own:text", "您已离开队伍"};
  Child<CButtonVok> btnClose{this, "mainPanel/btnClose", "退出队伍"};
  Child<Text> txtMode{this, "mainPanel/txtMode"}, txtTeamID{this, "mainPanel/txtTeamID"};
  Child<CountdownText> txtRoomTime{this, "mainPanel/txtRoomTime"};
  ChildList<TeamUp_MemCtrl> memberList{this, "mainPanel/transMembers/Member"};
  Child<ToggleGroup> toggleGroup{this, "mainPanel/own:status"};
  Child<Toggle> togSetPvt{this, "mainPanel/own:status/togSetPvt", "私密"},
      togSetPub{this, "mainPanel/own:status/togSetPub", "公开"};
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
      Rooms().SendCancelTempTeamReq(Login_Module::Uin);
      Friend_Module::GetModule().GetModuleData().IsShowTrue = false;
      App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);
    };
    InitStatusToggle(*togSetPvt, TeamUp_Module::OPENSTATUS_PVT);
    InitStatusToggle(*togSetPub, TeamUp_Module::OPENSTATUS_PUB);
  }
  void InitStatusToggle(Toggle& toggle, int status) {
    toggleGroup->Add(toggle);
    toggle.onValueChanged = [this, status](bool on) {
      if (!on || !sendsStatus) return;
      EnableStatusToggles(false);  // for 1 s
      Run(After(1, [this] { EnableStatusToggles(true); }));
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
    friends.IsShowTrue = friends.ShowInviteBtn = true;
  }
  void OnShowAgain() override { CancelKickTip(); }
  void OnClose() override {
    CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseFriendInvite);
    // The notification doesn't reach the side bar if that is closed.
    Friend_Module::GetModule().GetModuleData().ShowInviteBtn = false;
  }

  void OnControlNotify(const Notification& news) override {
    if (news.Name == Notifications::KickFromMyRoom) ShowKickTip();
    if (news.Name == Notifications::ReEnterRoomSuc) CancelKickTip();
    using Voice = N::Mode_Voice_Sdk;
    if (news.Name == Voice::On_Voice_State_Chane) voiceOprate->Refresh();
    if (news.Name == Voice::On_SomeBody_Speak_Start) voiceOprate->ShowSpeaking(true);
    if (news.Name == Voice::On_SomeBody_Speak_End) voiceOprate->ShowSpeaking(false);
  }

  // Shows for 1 s that the player is out of the room, and then the list of rooms.
  void ShowKickTip() {
    closeConfirmPanel->GetNode().SetActive(false);
    mainPanel->SetActive(false);
    transKickTip->SetActive(true);
    Friend_Module::GetModule().GetModuleData().IsShowTrue = false;
    kickTipRoutine = Run(After(1, [] {
      App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);
      App_Panel::Instance().ShowWindow(PanelType::WindowID_TeamUp);
    }));
  }

  // The player is in a room again within this second.
  void CancelKickTip() {
    if (!kickTipRoutine || !kickTipRoutine->IsRunning()) return;
    kickTipRoutine->Stop();
    OnOpen();
  }

  void OnFill() override {
    const Ref<TMatchRoomInfo> room = Rooms().myRoomInfo;
    if (!room) return;
    ShowMembers(memberList, *room);
    txtMode->text = "冒险模式";
    txtTeamID->text = "队伍ID:" + TeamUp_Module::GetRoomID(room->lRoomID);
    const double end = Rooms().GetModuleData().roomEndTime;
    txtRoomTime->GetNode().SetActive(end > 0);
    txtRoomTime->CountDownTo(end, [](int seconds) {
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
  Child<Slider> bar{this, "Slider"};
  Child<CButtonVok> Btn_Agree{this, "Btn_Agree", "同意"}, Btn_Refuse{this, "Btn_Refuse", "拒绝"};
  double end = 0;  // by Time::RealNow

  void Show(const TeamUp_Module::Invitation& shown) {
    end = shown.end;
    Txt_Name->text = EscapeTags(shown.notification->stSimpleProfile->sNickName);
    const bool isAdventure = shown.notification->iModeType == MODE_TYPE_MULTIPLAYER_RATE;
    Txt_ModeType->text = isAdventure ? "冒险模式组队邀请" : "组队邀请";
    Btn_Agree->onClick = [from = shown.InviterUin()] { Rooms().SendAcceptJoinRoomReq(true, from); };
    Btn_Refuse->onClick = [from = shown.InviterUin()] { Rooms().SendAcceptJoinRoomReq(false, from); };
  }
  void Update() override { bar->Set(float((end - Time::RealNow()) / TeamUp_Module::invitationSeconds)); }
};

class TeamUp_NotifyInvite_Panel : public CPanelBase {
  Child<LayoutGroup> itemParent{this, "itemParent"};
  ChildList<TeamUp_NotifyInvite_Item> items{this, "itemParent/item"};
  void OnInitBefore() override { letsPointerThrough = staysInFront = true; }
  void OnFill() override {
    const auto& pending = Rooms().GetModuleData().InviteFriendPVPNotifyList;
    items.Fill(pending, &TeamUp_Module::Invitation::InviterUin, &TeamUp_NotifyInvite_Item::Show);
    if (pending.empty()) App_Panel::Instance().CloseWindow(PanelType::WindowID_TeamUp_NotifyInvite);
  }
};

// --- the entrance to the runs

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
  void OnClose() override {  // a battle has its own music
    const auto boot = CGameBoot::Instance();
    if (!boot || !boot->IsSwitching()) CSoundMgr::Instance().MResumeMusic();
  }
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
       Notifications::ReEnterRoomSuc, N::Mode_Friend::Friend_GetFriendList, Voice::On_Voice_State_Chane,
       Voice::On_SomeBody_Speak_Start, Voice::On_SomeBody_Speak_End});
  windows.Add<TeamUp_NotifyInvite_Panel>("TeamUp_NotifyInvite_Control", "TeamUp/TeamUp_NotifyInvite_Panel",
                                         {Notifications::Notify_InviteFriendPVP});
  windows.Add<FuBenEntrance_Panel>("FuBenEntrance_Control", "TeamUp/FuBenEntrance_Panel");
}
