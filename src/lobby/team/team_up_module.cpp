#include "lobby/team/team_up_module.h"

#include <algorithm>

#include "battle/world/battle_context.h"
#include "core/log/diagnostic.h"
#include "lobby/friend/friend_module.h"
#include "lobby/global_timer.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/login/login_module.h"
#include "lobby/services/analytics.h"
#include "lobby/services/voice.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "proto/role.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;
using Notifications = N::Mode_TeamUp;

void TeamUp_Module::OnCreate() {
  using M = TeamUp_Module;
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_PVP_MATCH_START, this, &M::ParserNotifyMatchStartRsp);
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, this, &M::OnMemberChange);
  ProtoController::addRecvCallback(E_MSG_ID_PUSH_SET_ROOM_STATUS, this, &M::OnStatusChange);
  ProtoController::addRecvCallback(E_MSG_ID_NOTIFY_INVITE_FRIEND_PVP, this, &M::OnInvited);
  ProtoController::addRecvCallback(E_MSG_ID_NOTIFY_ACCEPT_JOIN_ROOM, this, &M::OnInvitationAnswered);
}

void TeamUp_Module::ClearData() {
  Module::ClearData();
  weapons = std::nullopt;
  myRoomInfo = nullptr;  // so SetRoom() shows no change: the town has gone
  SetRoom(nullptr);
}

bool TeamUp_Module::IsCaptain_ForSelf() const { return IsCaptain(Login_Module::Uin); }

std::string TeamUp_Module::GetRoomID(int64_t room) { return Format("{0:D6}", room); }

static bool IsInTown() { return CGameBoot::SceneState == ESceneState::Lobby; }

// Also true if the player's team has been called to a battle that isn't there yet.
static bool IsPlaying() {
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  return !IsInTown() || (match && match->stage != TeamMatch::Stage::Over);
}

// --- the other members, who stand in the player's town

// Brings the member's hero into the player's town, or removes him.
static void ShowMember(const TMatchRoomMemInfo& member, bool show) {
  if (member.lMemGid == Login_Module::Uin) return;
  const int hero = member.stPlayingInfo ? member.stPlayingInfo->iPlayerID : 0;
  const MLEvent_EntityBirth birth{.needCreate = show, .entityID = hero, .uin = member.lMemGid, .isShow = show};
  CUIFrame::SendNotification(N::Mode_Role::ShowBirth, birth);
}

static bool IsMember(const TMatchRoomInfo* room, int64_t uin) {
  return room && std::ranges::any_of(room->vecMemInfo, [&](const auto& member) { return member->lMemGid == uin; });
}

// Removes the members who have left, and brings in the new ones. Null: no room.
static void UpdateMembersInTown(const TMatchRoomInfo* before, const TMatchRoomInfo* now) {
  const auto show = [](const TMatchRoomInfo* room, const TMatchRoomInfo* other, bool show) {
    if (!room) return;
    for (const auto& member : room->vecMemInfo) {
      if (!IsMember(other, member->lMemGid)) ShowMember(*member, show);
    }
  };
  show(before, now, false);
  show(now, before, true);
}

// --- entering and leaving a room

// Does everything that follows if the player is in another room, or in none, whatever has caused it.
void TeamUp_Module::SetRoom(Ref<TMatchRoomInfo> room, int64_t dismissTime) {
  const Ref<TMatchRoomInfo> before = std::exchange(myRoomInfo, std::move(room));
  if (dismissTimer) dismissTimer->StopTimer();
  const double left = double(dismissTime - GlobalTimer::GetGlobalTimeStamp());
  const bool ends = IsInTeam() && left > 0;
  GetModuleData().roomEndTime = ends ? Time::RealNow() + left : 0;
  dismissTimer = {};
  if (ends)
    dismissTimer = Timer::StartTimer(&Timer::GetTimerGameObj(), {this, &TeamUp_Module::OnDismissed}, left,
                                     {.countsWhilePaused = true});
  BattleContext::Publish([this](BattleContext& run) { run.isInTeamRoom = IsInTeam(); });
  UpdateMembersInTown(before.Get(), myRoomInfo.Get());
  if (IsInTeam() && sentWeapons != weapons) SendWeapons();  // they have changed since the request to join
  if (before && IsInTeam() && before->lRoomID == myRoomInfo->lRoomID) return;
  if (before && !IsPlaying()) SelkoVoiceSdk::LeaveChannelAll();  // in its battle, a team can still talk
  if (IsInTeam()) {
    RemoveInvitation(nullptr);
    OpenMyRoom();
  } else if (before) {
    CUIFrame::SendNotification(Notifications::KickFromMyRoom);
  }
}

static Ref<TMsgReqCancelPVPMatchTempTeam> MakeRemoveRequest(int64_t uin, const TMatchRoomInfo& room) {
  const auto request = Make<TMsgReqCancelPVPMatchTempTeam>();
  request->iModeType = room.iModeType;
  request->iMatchType = room.iMatchType;
  request->lKickGid = uin;
  return request;
}

// If the server refuses to let him leave, it isn't asked again: OnTownLoaded() finds the room later.
bool TeamUp_Module::ConfirmJoin(const TMatchRoomInfo& room) {
  if (!IsPlaying()) return true;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest(Login_Module::Uin, room),
                                     this, &TeamUp_Module::OnDeclined, OnRefusal::PassReply);
  return false;
}

void TeamUp_Module::OnBattleEntered() {
  GetModuleData().matchRoomInfoList.clear();
  GetModuleData().myQueryRoom = nullptr;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);  // first: SetRoom() would make it open the list
  RemoveInvitation(nullptr);
  SetRoom(nullptr);
}

// Also requests the player's room: the reply that took him into it may have been lost.
void TeamUp_Module::OnTownLoaded() {
  UpdateMembersInTown(nullptr, myRoomInfo.Get());
  SendQueryCurrentRoomReq();
  ShowInvitations();
}

void TeamUp_Module::OpenMyRoom() {
  Friend_Module::GetModule().GetModuleData().ShowInviteBtn = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_MyRoomTip);
  App_Panel::Instance().ShowFriendInvite();
  Friend_Module::GetModule().SendGetFriendListReq();  // with those who are online by now
}

// --- the members

enum { Joined = 1, Left, Changed };  // values of TMsgNotifyPVPMatchTempTeam::bChangeType
void TeamUp_Module::ChangeMemOfMyRoom(int change, const Ref<TMatchRoomMemInfo>& member) {
  auto& members = myRoomInfo->vecMemInfo;
  const auto known = std::ranges::find(members, member->lMemGid, [](const auto& one) { return one->lMemGid; });
  if (change == Joined || change == Left) ShowMember(*member, change == Joined);
  if (change == Joined && known == members.end()) members.push_back(member);
  if (change == Left && known != members.end()) members.erase(known);
  if (change == Changed && known != members.end()) *known = member;
  if (change == Changed && known == members.end())
    Diagnostic::Error("[TeamUp_Module] ChangeMemOfMyRoom=> 找不到要修改的玩家 gid= {0}", member->lMemGid);
}

void TeamUp_Module::OnMemberChange(const Ref<TMsgNotifyPVPMatchTempTeam>& push) {
  if (!push || !IsInTeam()) return;
  // A notification about the player himself always means that he is out.
  if (push->stRoomMemInfo && push->stRoomMemInfo->lMemGid == Login_Module::Uin) return SetRoom(nullptr);
  myRoomInfo->lRoomOwner = push->lRoomOwner;
  myRoomInfo->iMatchType = push->iMatchType;
  myRoomInfo->iMapID = push->iMapID;
  myRoomInfo->iModeType = push->iModeType;
  myRoomInfo->lRoomID = push->lRoomID;
  if (push->stRoomMemInfo) ChangeMemOfMyRoom(push->bChangeType, push->stRoomMemInfo);
  CUIFrame::SendNotification(Notifications::Notify_TeamMemChange);
}

void TeamUp_Module::SendCancelTempTeamReq(int64_t uin) {
  if (!IsInTeam()) return;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest(uin, *myRoomInfo), this,
                                     &TeamUp_Module::OnRemoved);
}

void TeamUp_Module::OnRemoved(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>& answer) {
  if (!answer || !IsInTeam()) return;
  if (answer->lKickGid == Login_Module::Uin) return SetRoom(nullptr);
  const auto& members = myRoomInfo->vecMemInfo;
  const auto gone = std::ranges::find(members, answer->lKickGid, [](const auto& one) { return one->lMemGid; });
  if (gone == members.end()) return;
  ChangeMemOfMyRoom(Left, Ref(*gone));
  CUIFrame::SendNotification(Notifications::Notify_TeamMemChange);
}

// --- creating, joining and finding a room

void TeamUp_Module::SendMatchAddTempTeamReq(int openStatus) {
  const auto request = Make<TMsgReqPvpMatchAddTempTeam>();
  request->iModeType = MODE_TYPE_MULTIPLAYER_RATE;
  request->iMatchType = MATCH_TYPE_CREATE_ROOM_MULTI;
  request->iOpenStatus = openStatus;
  SendWeapons();
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, request, this, &TeamUp_Module::OnRoomMade);
}

static void JoinVoice(int64_t room) {
  SelkoVoiceSdk::JoinChannelSingleMode(std::to_string(Login_Module::Uin), std::to_string(room));
}

void TeamUp_Module::OnRoomMade(const TMsgReqPvpMatchAddTempTeam&, const Ref<TMsgResPvpMatchAddTempTeam>& answer) {
  if (!answer || !answer->stMatchRoomInfo || !ConfirmJoin(*answer->stMatchRoomInfo)) return;
  SetRoom(answer->stMatchRoomInfo, answer->lDismissTM);
  JoinVoice(myRoomInfo->lRoomID);
  CUIFrame::SendNotification(Notifications::CreateRoomSuc);
}

void TeamUp_Module::SendEnterTempTeamReq(int mode, int match, int map, int64_t room, int64_t inviter) {
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");
  const auto request = Make<TMsgReqPvpMatchEnterTempTeam>();
  request->iModeType = mode;
  request->iMatchType = match;
  request->iMapID = map;
  request->lRoomID = room;
  request->lInviteUID = inviter;
  SendWeapons();
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM, request, this, &TeamUp_Module::OnEntered);
}

void TeamUp_Module::OnEntered(const TMsgReqPvpMatchEnterTempTeam&, const Ref<TMsgResPvpMatchEnterTempTeam>& answer) {
  if (!answer || !answer->stMatchRoomInfo || !ConfirmJoin(*answer->stMatchRoomInfo)) return;
  SetRoom(answer->stMatchRoomInfo, answer->lDismissTM);
  JoinVoice(myRoomInfo->lRoomID);
  CUIFrame::SendNotification(Notifications::JoinRoomSuc);
}

void TeamUp_Module::SendFindMatchRoomReq(int64_t room) {
  const auto request = Make<TMsgReqPvpMatchFindRoom>();
  request->lRoomID = room;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_FIND_ROOM, request, this, &TeamUp_Module::OnRoomFound);
}

void TeamUp_Module::OnRoomFound(const TMsgReqPvpMatchFindRoom&, const Ref<TMsgResPvpMatchFindRoom>& answer) {
  if (!answer) return;
  GetModuleData().myQueryRoom = answer->stMatchRoomInfo;
  CUIFrame::SendNotification(Notifications::QueryRoomSuc);
}

Records<TMatchRoomInfo> TeamUp_Module::RoomsToShow() {
  const Ref<TMatchRoomInfo> wanted = GetModuleData().myQueryRoom;
  Records<TMatchRoomInfo> shown = GetModuleData().matchRoomInfoList;
  if (!wanted) return shown;
  std::erase_if(shown, [&](const auto& room) { return room->lRoomID == wanted->lRoomID; });
  shown.insert(shown.begin(), wanted);
  return shown;
}

void TeamUp_Module::RefreshRooms() {
  constexpr double pause = 4;  // s
  double& end = GetModuleData().nextRefreshTime;
  if (Time::RealNow() < end) return;
  end = Time::RealNow() + pause;
  SendQueryRoomListReq();
}

void TeamUp_Module::SendQueryRoomListReq(int64_t room, int count) {
  const auto request = Make<TMsgReqPvpMatchQueryRoomList>();
  request->lRoomID = room;
  request->iQueryNum = count;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_QUERY_ROOM_LIST, request, this, &TeamUp_Module::OnList);
}

void TeamUp_Module::OnList(const TMsgReqPvpMatchQueryRoomList&, const Ref<TMsgResPvpMatchQueryRoomList>& answer) {
  if (!answer) return;
  const auto& rooms = GetModuleData().matchRoomInfoList = answer->vecMatchRoomInfoList;
  const auto wanted = std::ranges::find(rooms, answer->lRoomID, [](const auto& room) { return room->lRoomID; });
  GetModuleData().myQueryRoom = answer->lRoomID > 0 && wanted != rooms.end() ? *wanted : nullptr;
  CUIFrame::SendNotification(Notifications::QueryRoomsListSuc);
}

// --- public and private rooms

void TeamUp_Module::SendSetRoomStatusReq(int openStatus) {
  const auto request = Make<TMsgReqSetRoomStatus>();
  request->lGID = Login_Module::Uin;
  request->iOpenStatus = openStatus;
  ProtoController::SendUnlessPending(E_MSG_ID_SET_ROOM_STATUS, request, this, &TeamUp_Module::OnStatusSet);
}

void TeamUp_Module::OnStatusSet(const TMsgReqSetRoomStatus&, const Ref<TMsgResSetRoomStatus>& answer) {
  if (answer && IsInTeam()) myRoomInfo->iOpenStatus = answer->iOpenStatus;
  CUIFrame::SendNotification(
      Notifications::Notify_RoomStatusChange);  // also after a refusal, so that the toggles go back
}

void TeamUp_Module::OnStatusChange(const Ref<TMsgNotifySetRoomStatus>& push) {
  if (!push || !IsInTeam()) return;
  myRoomInfo->iOpenStatus = push->iOpenStatus;
  myRoomInfo->iModeType = push->iModeType;
  myRoomInfo->iMatchType = push->iMatchType;
  CUIFrame::SendNotification(Notifications::Notify_RoomStatusChange);
}

// --- back into the room, after a login or a battle

void TeamUp_Module::SendQueryCurrentRoomReq() {
  const auto request = Make<TMsgReqQueryCurrentRoom>();
  request->lGID = Login_Module::Uin;
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_CURRENT_ROOM, request, this, &TeamUp_Module::OnCurrentRoom,
                                     OnRefusal::PassReply);
}

// The player may be in a run without a team. Then ConfirmJoin() leaves the room: otherwise the captain's start would
// take him out of the run.
void TeamUp_Module::OnCurrentRoom(const TMsgReqQueryCurrentRoom&, const Ref<TMsgResQueryCurrentRoom>& answer) {
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  if (!answer || answer->iRet != 0 || (match && match->stage != TeamMatch::Stage::Over)) return;
  const Ref<TMatchRoomInfo> room = answer->stMatchRoomInfo;
  if (!room) return SetRoom(nullptr);
  if (!ConfirmJoin(*room)) return;
  const auto request = Make<TMsgReqReAddTempTeam>();
  request->lRoomID = room->lRoomID;
  request->iModeType = room->iModeType;
  request->iMatchType = room->iMatchType;
  request->iMapID = room->iMapID;
  SendWeapons();
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, request, this, &TeamUp_Module::OnReEntered,
                                     OnRefusal::PassReply);
}

void TeamUp_Module::OnReEntered(const TMsgReqReAddTempTeam&, const Ref<TMsgResReAddTempTeam>& answer) {
  if (!answer) return;  // Refresh() asks again after the next login
  if (answer->iRet != 0) ProtoErrorTip::ShowTips(answer->iRet);
  if (answer->iRet != 0 || !answer->stMatchRoomInfo) return SetRoom(nullptr);
  if (!ConfirmJoin(*answer->stMatchRoomInfo)) return;
  SetRoom(answer->stMatchRoomInfo, answer->lDismissTM);
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_MyRoomTip))
    CUIFrame::SendNotification(Notifications::ReEnterRoomSuc);
  else
    OpenMyRoom();
}

// --- invitations

void TeamUp_Module::Invite(const TFriendAccountID& player) {
  constexpr double pause = 5;  // s
  if (!IsInTeam()) return;
  auto& invited = GetModuleData().inviteTimes;
  const auto last = invited.find(player.uUin);
  if (last != invited.end() && Time::RealNow() - last->second <= pause) return FloatTipsManager::Show("邀请太频繁了");
  invited[player.uUin] = Time::RealNow();
  const auto invitation = Make<TMsgReqInviteFriendPVP>();
  invitation->uFriendUin = player.uUin;
  invitation->iFriendZoneID = player.iZoneID;
  invitation->eFriendOpenPlatType = player.eOpenPlatType;
  invitation->lRoomID = myRoomInfo->lRoomID;
  invitation->iMapID = myRoomInfo->iMapID;
  invitation->iModeType = myRoomInfo->iModeType;
  invitation->iMatchType = myRoomInfo->iMatchType;
  Friend_Module::GetModule().SendInviteFriendPVPReq(invitation);
}

// Waits by Time::RealNow, as the invitation's bar does. Other timers slow down with the game's time.
Routine TeamUp_Module::RemoveInvitationLater(Invitation invitation) {
  const auto isOver = [end = invitation.end] { return Time::RealNow() >= end; };
  co_await Until(isOver);
  GetModule().RemoveInvitation(invitation.notification);
}

// Outside the town, the invitation waits for the player to come home, until its time is over. A friend has one
// invitation at a time. If the player can see it, it stays, and a second one is ignored. Otherwise the second one
// replaces it.
void TeamUp_Module::OnInvited(const Ref<TMsgNotifyInviteFriendPVP>& push) {
  if (!push || !push->stSimpleProfile) return;
  auto& pending = GetModuleData().InviteFriendPVPNotifyList;
  const auto known = std::ranges::find(pending, push->stSimpleProfile->uUin, &Invitation::InviterUin);
  const bool isLoading = CGameBoot::Instance()->IsSwitching();
  if (known != pending.end() && IsInTown() && !isLoading) return;
  if (known != pending.end()) pending.erase(known);
  constexpr std::size_t most = 3;
  if (pending.size() == most) pending.erase(pending.begin());
  pending.push_back({push, Time::RealNow() + invitationSeconds});
  CGameBoot::Instance()->Run(RemoveInvitationLater(pending.back()));
  if (IsInTown()) ShowInvitations();
}

void TeamUp_Module::ShowInvitations() {
  if (GetModuleData().InviteFriendPVPNotifyList.empty()) return;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_TeamUp_NotifyInvite);
  CUIFrame::SendNotification(Notifications::Notify_InviteFriendPVP);
}

void TeamUp_Module::RemoveInvitation(Ref<TMsgNotifyInviteFriendPVP> invitation) {
  std::erase_if(GetModuleData().InviteFriendPVPNotifyList,
                [&](const Invitation& one) { return !invitation || one.notification == invitation; });
  CUIFrame::SendNotification(Notifications::Notify_InviteFriendPVP);
}

void TeamUp_Module::SendAcceptJoinRoomReq(bool accept, int64_t inviter) {
  const auto& pending = GetModuleData().InviteFriendPVPNotifyList;
  const auto found = std::ranges::find(pending, inviter, &Invitation::InviterUin);
  if (found == pending.end()) return;
  const TMsgNotifyInviteFriendPVP& invitation = *found->notification;
  const auto request = Make<TMsgReqAcceptJoinRoom>();
  request->iModeType = invitation.iModeType;
  request->iMatchType = invitation.iMatchType;
  request->iMapID = invitation.iMapID;
  request->lRoomID = invitation.lRoomID;
  request->lInviteUID = invitation.stSimpleProfile->uUin;
  request->iInviteZoneID = invitation.stSimpleProfile->iZoneID;
  request->eInviteOpenPlatType = invitation.stSimpleProfile->eOpenPlatType;
  request->Action = accept ? 0 : 1;
  if (accept) SendWeapons();
  ProtoController::SendUnlessPending(E_MSG_ID_ACCEPT_JOIN_ROOM, request, this, &TeamUp_Module::OnJoinReply);
  RemoveInvitation(found->notification);
}

// The server also replies if the player has refused the invitation. He has joined only if he is a member of the room in
// the reply, and if that isn't the room he was in before.
void TeamUp_Module::OnJoinReply(const TMsgReqAcceptJoinRoom&, const Ref<TMsgResAcceptJoinRoom>& answer) {
  const Ref<TMatchRoomInfo> room = answer ? answer->stMatchRoomInfo : nullptr;
  if (!IsMember(room.Get(), Login_Module::Uin) || (myRoomInfo && myRoomInfo->lRoomID == room->lRoomID)) return;
  if (!ConfirmJoin(*room)) return;
  App_Panel::Instance().TempCloseAllWindow();
  App_Panel::Instance().ShowTownWindows();
  SetRoom(room, answer->lDismissTM);
}

void TeamUp_Module::OnInvitationAnswered(const Ref<TNotifyAcceptJoinRoom>& push) {
  if (push && push->Action != 0) FloatTipsManager::Show("对方拒绝组队邀请");
}

// --- the start of a battle

void TeamUp_Module::SendWeaponToBattle() {
  if (IsInTeam()) return SendWeapons();
  BattleContext::Publish([this](BattleContext& run) { run.weapons = weapons; });
}

void TeamUp_Module::SendWeapons() {
  if (!weapons) return;  // when the town reports them, it calls SendWeaponToBattle()
  sentWeapons = weapons;
  const auto request = Make<TMsgReqSetWeapon>();
  request->vecWeapon = *weapons;
  ProtoController::SendRequest(E_MSG_ID_SET_WEAPON, request, this, &TeamUp_Module::OnWeaponsSet, OnRefusal::PassReply);
}

void TeamUp_Module::SendPvpMatchStartReq() {
  if (!IsCaptain_ForSelf()) return FloatTipsManager::Show("队长才可以开始！");
  const auto request = Make<TMsgReqPvpMatchStart>();
  request->lGID = Login_Module::Uin;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_START, request, this, &TeamUp_Module::OnStarted);
}

void TeamUp_Module::ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp) {
  Battle_Module::GetModule().StartMatch(rsp);
}

// True for requests that change the hero, his weapons or his team. A run must not start before their replies.
// An invitation that the player declines (Action 1) changes nothing.
static bool IsPreparation(E_MSG_ID id, const TarsStruct& request) {
  constexpr E_MSG_ID all[] = {E_MSG_ID_WEAPON_PLAT_PICK,
                              E_MSG_ID_SELECT_ROLE,
                              E_MSG_ID_UNLOCK_ROLE,
                              E_MSG_ID_UPGRADE_ROLE,
                              E_MSG_ID_ACCEPT_JOIN_ROOM,
                              E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
                              E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM};
  const auto* const invitation = dynamic_cast<const TMsgReqAcceptJoinRoom*>(&request);
  return std::ranges::find(all, id) != std::end(all) && (!invitation || invitation->Action == 0);
}

void TeamUp_Module::StartSoloRun() {
  if (Login_Module& login = Login_Module::GetModule(); login.IsSessionExpired()) return login.LogOut();
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  const bool isChanging = rack.GetModuleData().syncState == WeaponPlatform_Module::SyncState::Changing;
  if (isChanging || ProtoController::IsReplyExpected(IsPreparation)) return FloatTipsManager::Show("正在准备，请稍候");
  if (ProtoController::IsPending(E_MSG_ID_WEAPON_PLAT_PICK))
    rack.MarkUnconfirmed();  // overdue: the server may have changed the weapons
  SendWeaponToBattle();
  CGameBoot::Instance()->EnterToBattle();
  if (const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole)
    VUDEVIzorazo::TrackRoleUse(hero->iRoleID);
}
