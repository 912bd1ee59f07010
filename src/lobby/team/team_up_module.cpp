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
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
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

enum : uint8_t { Accepted, Refused };  // values of Action, in the messages about invitations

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
  myRoomInfo = nullptr;  // so that SetRoom() changes nothing in the town, which has gone
  SetRoom(nullptr);
}

bool TeamUp_Module::IsCaptain_ForSelf() const { return IsCaptain(Login_Module::Uin); }

std::string TeamUp_Module::GetRoomID(int64_t room) { return Format("{0:D6}", room); }

static bool IsInTown() { return CGameBoot::SceneState == ESceneState::Lobby; }

// Also true in the town if the player's team has been called to a battle that isn't there yet.
static bool IsPlaying() {
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  return !IsInTown() || (match && match->stage != TeamMatch::Stage::Over);
}

// --- the heroes of the other members, who stand in the player's town

static int HeroOf(const TMatchRoomMemInfo& member) {  // 0: unknown
  return member.stPlayingInfo ? member.stPlayingInfo->iPlayerID : 0;
}

// Does nothing for the player himself, whose hero is always there.
static void SetHeroInTown(const TMatchRoomMemInfo& member, bool isInTown) {
  if (member.lMemGid == Login_Module::Uin) return;
  const MLEvent_EntityBirth change{
      .needCreate = isInTown, .entityID = HeroOf(member), .uin = member.lMemGid, .isShow = isInTown};
  CUIFrame::SendNotification(N::Mode_Role::ShowBirth, change);
}
static void AddHeroToTown(const TMatchRoomMemInfo& member) { SetHeroInTown(member, true); }
static void RemoveHeroFromTown(const TMatchRoomMemInfo& member) { SetHeroInTown(member, false); }

static bool IsMember(const TMatchRoomInfo* room, int64_t uin) {
  return room && std::ranges::any_of(room->vecMemInfo, [&](const auto& member) { return member->lMemGid == uin; });
}

// True if the room has this member, and he still plays the same hero.
static bool HasSameHero(const TMatchRoomInfo* room, const TMatchRoomMemInfo& member) {
  return room && std::ranges::any_of(room->vecMemInfo, [&](const auto& other) {
           return other->lMemGid == member.lMemGid && HeroOf(*other) == HeroOf(member);
         });
}

// Removes the heroes of members who have left or play another hero now, and brings in the new ones. Null: no room.
static void UpdateMembersInTown(const TMatchRoomInfo* before, const TMatchRoomInfo* now) {
  const auto membersOf = [](const TMatchRoomInfo* room) {
    return room ? room->vecMemInfo : Records<TMatchRoomMemInfo>();
  };
  for (const auto& member : membersOf(before)) {
    if (!HasSameHero(now, *member)) RemoveHeroFromTown(*member);
  }
  for (const auto& member : membersOf(now)) {
    if (!HasSameHero(before, *member)) AddHeroToTown(*member);
  }
}

// --- entering and leaving a room

// Call this when the player has joined or left a room, and when a reply has the newest state of his room.
void TeamUp_Module::SetRoom(Ref<TMatchRoomInfo> room, int64_t dismissTime) {
  const Ref<TMatchRoomInfo> before = std::exchange(myRoomInfo, std::move(room));
  StartDismissTimer(dismissTime);
  BattleContext::Publish([this](BattleContext& context) { context.isInTeamRoom = IsInTeam(); });
  UpdateMembersInTown(before.Get(), myRoomInfo.Get());
  if (IsInTeam() && sentWeapons != weapons) SendWeapons();  // they have changed since the request to join
  const bool isSameRoom = before && IsInTeam() && before->lRoomID == myRoomInfo->lRoomID;
  if (isSameRoom) {
    // LeaveRoom() may have muted the player, but he couldn't leave.
    if (SelkoVoiceSdk::MicrophoneState()) SelkoVoiceSdk::RestoreMicrophone();
    return;
  }
  if (before && !IsPlaying()) SelkoVoiceSdk::LeaveChannelAll();  // in its battle, a team can still talk
  if (IsInTeam()) {
    SelkoVoiceSdk::JoinChannelSingleMode(std::to_string(Login_Module::Uin), std::to_string(myRoomInfo->lRoomID));
    RemoveAllInvitations();
    OpenMyRoom();
  } else if (before) {
    CUIFrame::SendNotification(Notifications::KickFromMyRoom);
  }
}

// Calls the action when Time::RealNow() has reached this time. After() slows down with the game's time, but the windows
// count the seconds of rooms and invitations by Time::RealNow().
static Routine AtRealTime(double time, std::function<void()> action) {
  co_await Until([time] { return Time::RealNow() >= time; });
  action();
}

// When the time is over, the room also ends on this device.
void TeamUp_Module::StartDismissTimer(int64_t dismissTime) {
  if (dismissRoutine) dismissRoutine->Stop();
  const double secondsLeft = double(dismissTime - GlobalTimer::GetGlobalTimeStamp());
  const bool hasEnd = IsInTeam() && secondsLeft > 0;
  const double end = GetModuleData().roomEndTime = hasEnd ? Time::RealNow() + secondsLeft : 0;
  if (hasEnd) dismissRoutine = CGameBoot::Instance()->Run(AtRealTime(end, [this] { SetRoom(nullptr); }));
}

// Leaves the room if uin is the player himself. Otherwise removes another member, which only the captain can.
static Ref<TMsgReqCancelPVPMatchTempTeam> MakeRemoveRequest(int64_t uin, const TMatchRoomInfo& room) {
  const auto request = Make<TMsgReqCancelPVPMatchTempTeam>();
  request->iModeType = room.iModeType;
  request->iMatchType = room.iMatchType;
  request->lKickGid = uin;
  return request;
}

// The request to leave isn't repeated if the server refuses it: OnTownLoaded() finds the room later.
bool TeamUp_Module::LeaveAgainIfPlaying(const TMatchRoomInfo& room) {
  if (!IsPlaying()) return false;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest(Login_Module::Uin, room),
                                     this, &TeamUp_Module::OnLeftAgain, OnRefusal::CallbackHandlesError);
  return true;
}

void TeamUp_Module::OnBattleEntered() {
  GetModuleData().matchRoomInfoList.clear();
  GetModuleData().myQueryRoom = nullptr;
  // Closed before SetRoom(), which would make this window open the list of rooms.
  App_Panel::Instance().CloseWindow(PanelType::WindowID_MyRoomTip);
  RemoveAllInvitations();
  SetRoom(nullptr);
}

void TeamUp_Module::OnTownLoaded() {
  constexpr const TMatchRoomInfo* nobodyYet = nullptr;  // a new town only has the player's own hero
  UpdateMembersInTown(nobodyYet, myRoomInfo.Get());
  SendQueryCurrentRoomReq();  // the player may be in a room without knowing it: a reply may have been lost
  ShowInvitations();

  // The first town after the login requests what the hero takes into a run. A run waits for these lists: see
  // IsPreparation().
  constexpr double maxListSeconds = 15;
  double& deadline = GetModuleData().firstListsDeadline;
  const bool isFirstTown = deadline == 0;
  if (isFirstTown) deadline = Time::RealNow() + maxListSeconds;
}

void TeamUp_Module::OpenMyRoom() {
  Friend_Module::GetModule().GetModuleData().ShowInviteBtn = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_MyRoomTip);
  App_Panel::Instance().ShowFriendInvite();
  Friend_Module::GetModule().SendGetFriendListReq();  // to show which friends are online now
}

// --- the members

enum { Joined = 1, Left, Changed };  // values of TMsgNotifyPVPMatchTempTeam::bChangeType
void TeamUp_Module::ChangeMemOfMyRoom(int change, const Ref<TMatchRoomMemInfo>& member) {
  auto& members = myRoomInfo->vecMemInfo;
  const auto listed = std::ranges::find(members, member->lMemGid, [](const auto& one) { return one->lMemGid; });
  const bool isListed = listed != members.end();
  switch (change) {
    case Joined:
      AddHeroToTown(*member);
      if (!isListed) members.push_back(member);
      break;
    case Left:
      RemoveHeroFromTown(*member);
      if (isListed) members.erase(listed);
      break;
    case Changed:
      if (!isListed) {
        // "the changed player isn't listed"
        Diagnostic::Error("[TeamUp_Module] ChangeMemOfMyRoom=> 找不到要修改的玩家 gid= {0}", member->lMemGid);
        break;
      }
      if (!HasSameHero(myRoomInfo.Get(), *member)) {
        RemoveHeroFromTown(**listed);
        AddHeroToTown(*member);
      }
      *listed = member;
  }
}

void TeamUp_Module::OnMemberChange(const Ref<TMsgNotifyPVPMatchTempTeam>& notification) {
  if (!notification || !IsInTeam()) return;
  // A notification about the player himself always means that he is out of the room.
  if (notification->stRoomMemInfo && notification->stRoomMemInfo->lMemGid == Login_Module::Uin) return SetRoom(nullptr);
  // The player is changing his room, or a reply was lost. The server knows in which room he is.
  if (notification->lRoomID != myRoomInfo->lRoomID) return Refresh();
  myRoomInfo->lRoomOwner = notification->lRoomOwner;
  myRoomInfo->iMatchType = notification->iMatchType;
  myRoomInfo->iMapID = notification->iMapID;
  myRoomInfo->iModeType = notification->iModeType;
  if (notification->stRoomMemInfo) ChangeMemOfMyRoom(notification->bChangeType, notification->stRoomMemInfo);
  CUIFrame::SendNotification(Notifications::Notify_TeamMemChange);
}

void TeamUp_Module::SendCancelTempTeamReq(int64_t uin) {
  if (!IsInTeam()) return;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, MakeRemoveRequest(uin, *myRoomInfo), this,
                                     &TeamUp_Module::OnRemoved);
}

// The player leaves the voice channel when the reply comes. That may take long, so he is muted until then.
void TeamUp_Module::LeaveRoom() {
  SendCancelTempTeamReq(Login_Module::Uin);
  SelkoVoiceSdk::MuteMicrophone();
}

// True while the player's request to leave this room is pending.
static bool IsLeaving(const TMatchRoomInfo& room) {
  return ProtoController::IsPending(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, *MakeRemoveRequest(Login_Module::Uin, room));
}

void TeamUp_Module::OnRemoved(const TMsgReqCancelPVPMatchTempTeam&, const Ref<TMsgResCancelPVPMatchTempTeam>& reply) {
  if (!reply || !IsInTeam()) return;
  if (reply->lKickGid == Login_Module::Uin) return SetRoom(nullptr);
  const auto& members = myRoomInfo->vecMemInfo;
  const auto removed = std::ranges::find(members, reply->lKickGid, [](const auto& one) { return one->lMemGid; });
  if (removed == members.end()) return;
  ChangeMemOfMyRoom(Left, Ref(*removed));
  CUIFrame::SendNotification(Notifications::Notify_TeamMemChange);
}

// --- creating, joining and finding a room

void TeamUp_Module::SendMatchAddTempTeamReq(int openStatus) {
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");  // "leave your team first"
  const auto request = Make<TMsgReqPvpMatchAddTempTeam>();
  request->iModeType = MODE_TYPE_MULTIPLAYER_RATE;
  request->iMatchType = MATCH_TYPE_CREATE_ROOM_MULTI;
  request->iOpenStatus = openStatus;
  SendWeapons();  // first: a battle may start right after the reply
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, request, this, &TeamUp_Module::OnRoomMade);
}

void TeamUp_Module::OnRoomMade(const TMsgReqPvpMatchAddTempTeam&, const Ref<TMsgResPvpMatchAddTempTeam>& reply) {
  if (!reply || !reply->stMatchRoomInfo || LeaveAgainIfPlaying(*reply->stMatchRoomInfo)) return;
  SetRoom(reply->stMatchRoomInfo, reply->lDismissTM);
  CUIFrame::SendNotification(Notifications::CreateRoomSuc);
}

void TeamUp_Module::SendEnterTempTeamReq(int mode, int match, int map, int64_t room) {
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");  // "leave your team first"
  const auto request = Make<TMsgReqPvpMatchEnterTempTeam>();
  request->iModeType = mode;
  request->iMatchType = match;
  request->iMapID = map;
  request->lRoomID = room;
  SendWeapons();  // first: a battle may start right after the reply
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM, request, this, &TeamUp_Module::OnEntered);
}

void TeamUp_Module::OnEntered(const TMsgReqPvpMatchEnterTempTeam&, const Ref<TMsgResPvpMatchEnterTempTeam>& reply) {
  if (!reply || !reply->stMatchRoomInfo || LeaveAgainIfPlaying(*reply->stMatchRoomInfo)) return;
  SetRoom(reply->stMatchRoomInfo, reply->lDismissTM);
  CUIFrame::SendNotification(Notifications::JoinRoomSuc);
}

void TeamUp_Module::SendFindMatchRoomReq(int64_t room) {
  const auto request = Make<TMsgReqPvpMatchFindRoom>();
  request->lRoomID = room;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_FIND_ROOM, request, this, &TeamUp_Module::OnRoomFound);
}

void TeamUp_Module::OnRoomFound(const TMsgReqPvpMatchFindRoom&, const Ref<TMsgResPvpMatchFindRoom>& reply) {
  if (!reply) return;
  GetModuleData().myQueryRoom = reply->stMatchRoomInfo;
  CUIFrame::SendNotification(Notifications::QueryRoomSuc);
}

Records<TMatchRoomInfo> TeamUp_Module::RoomsToShow() {
  const Ref<TMatchRoomInfo> found = GetModuleData().myQueryRoom;
  Records<TMatchRoomInfo> rooms = GetModuleData().matchRoomInfoList;
  if (!found) return rooms;
  std::erase_if(rooms, [&](const auto& room) { return room->lRoomID == found->lRoomID; });
  rooms.insert(rooms.begin(), found);
  return rooms;
}

void TeamUp_Module::RefreshRooms() {
  constexpr double cooldown = 4;  // s
  double& nextRefreshTime = GetModuleData().nextRefreshTime;
  if (Time::RealNow() < nextRefreshTime) return;
  nextRefreshTime = Time::RealNow() + cooldown;
  SendQueryRoomListReq();
}

void TeamUp_Module::SendQueryRoomListReq() {
  const auto request = Make<TMsgReqPvpMatchQueryRoomList>();
  request->lRoomID = 0;     // no particular room
  request->iQueryNum = 50;  // rooms at most
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_QUERY_ROOM_LIST, request, this, &TeamUp_Module::OnList);
}

void TeamUp_Module::OnList(const TMsgReqPvpMatchQueryRoomList&, const Ref<TMsgResPvpMatchQueryRoomList>& reply) {
  if (!reply) return;
  const auto& rooms = reply->vecMatchRoomInfoList;
  GetModuleData().matchRoomInfoList = rooms;
  // The reply may name a room (lRoomID) that the player sees at the top. Otherwise, the new list ends an earlier
  // search.
  const auto topRoom = std::ranges::find(rooms, reply->lRoomID, [](const auto& room) { return room->lRoomID; });
  const bool hasTopRoom = reply->lRoomID > 0 && topRoom != rooms.end();
  GetModuleData().myQueryRoom = hasTopRoom ? *topRoom : nullptr;
  CUIFrame::SendNotification(Notifications::QueryRoomsListSuc);
}

// --- public and private rooms

void TeamUp_Module::SendSetRoomStatusReq(int openStatus) {
  const auto request = Make<TMsgReqSetRoomStatus>();
  request->lGID = Login_Module::Uin;
  request->iOpenStatus = openStatus;
  ProtoController::SendUnlessPending(E_MSG_ID_SET_ROOM_STATUS, request, this, &TeamUp_Module::OnStatusSet);
}

void TeamUp_Module::OnStatusSet(const TMsgReqSetRoomStatus&, const Ref<TMsgResSetRoomStatus>& reply) {
  if (reply && IsInTeam()) myRoomInfo->iOpenStatus = reply->iOpenStatus;
  // Also after a refusal, so that the toggles go back.
  CUIFrame::SendNotification(Notifications::Notify_RoomStatusChange);
}

void TeamUp_Module::OnStatusChange(const Ref<TMsgNotifySetRoomStatus>& notification) {
  if (!notification || !IsInTeam()) return;
  myRoomInfo->iOpenStatus = notification->iOpenStatus;
  myRoomInfo->iModeType = notification->iModeType;
  myRoomInfo->iMatchType = notification->iMatchType;
  CUIFrame::SendNotification(Notifications::Notify_RoomStatusChange);
}

// --- back into the room, after a login or a battle

void TeamUp_Module::SendQueryCurrentRoomReq() {
  const auto request = Make<TMsgReqQueryCurrentRoom>();
  request->lGID = Login_Module::Uin;
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_CURRENT_ROOM, request, this, &TeamUp_Module::OnCurrentRoom,
                                     OnRefusal::CallbackHandlesError);
}

// Some servers reply with one of these errors if the player is in no room, or may not return to it.
static bool IsNoRoom(int error) {
  constexpr int codes[] = {E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST, E_SVR_RET_PVP_ROOM_NOT_EXIST,
                           E_SVR_RET_MATCH_PLAYER_NOT_FIND,    E_SVR_RET_PVP_NOT_ENTER_BEFORE_NOT_REENTER,
                           E_SVR_RET_PVP_OUT_NOT_REENTER_ROOM, E_SVR_RET_PVP_OFFLINE_TIMEOUT_NOT_REENTER_ROOM};
  return std::ranges::find(codes, error) != std::end(codes);
}

// If the player is in a run without a team, he leaves the room: otherwise he would be taken out of his run when the
// captain starts the team's battle.
void TeamUp_Module::OnCurrentRoom(const TMsgReqQueryCurrentRoom&, const Ref<TMsgResQueryCurrentRoom>& reply) {
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  const bool isInMatch = match && match->stage != TeamMatch::Stage::Over;
  if (!reply || isInMatch) return;
  const Ref<TMatchRoomInfo> room = reply->stMatchRoomInfo;
  const bool isError = reply->iRet != 0;
  if (IsNoRoom(reply->iRet) || (!isError && !room)) return SetRoom(nullptr);
  if (isError) return;
  if (LeaveAgainIfPlaying(*room) || IsLeaving(*room)) return;
  const auto request = Make<TMsgReqReAddTempTeam>();
  request->lRoomID = room->lRoomID;
  request->iModeType = room->iModeType;
  request->iMatchType = room->iMatchType;
  request->iMapID = room->iMapID;
  SendWeapons();  // first: a battle may start right after the reply
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, request, this, &TeamUp_Module::OnReEntered,
                                     OnRefusal::CallbackHandlesError);
}

void TeamUp_Module::OnReEntered(const TMsgReqReAddTempTeam&, const Ref<TMsgResReAddTempTeam>& reply) {
  if (!reply) return;  // Refresh() requests the player's room, and tries again
  if (reply->iRet != 0) {
    ProtoErrorTip::ShowTips(reply->iRet);
    if (IsNoRoom(reply->iRet)) SetRoom(nullptr);  // after other errors, he is still in it
    return;
  }
  if (!reply->stMatchRoomInfo) return SetRoom(nullptr);
  if (LeaveAgainIfPlaying(*reply->stMatchRoomInfo) || IsLeaving(*reply->stMatchRoomInfo)) return;
  SetRoom(reply->stMatchRoomInfo, reply->lDismissTM);
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_MyRoomTip))
    CUIFrame::SendNotification(Notifications::ReEnterRoomSuc);
  else
    OpenMyRoom();
}

// --- invitations

void TeamUp_Module::Invite(const TFriendAccountID& player) {
  constexpr double cooldown = 5;  // s
  if (!IsInTeam()) return;
  auto& inviteTimes = GetModuleData().inviteTimes;
  const auto last = inviteTimes.find(player.uUin);
  const bool isTooSoon = last != inviteTimes.end() && Time::RealNow() - last->second <= cooldown;
  if (isTooSoon) return FloatTipsManager::Show("邀请太频繁了");  // "too many invitations"
  inviteTimes[player.uUin] = Time::RealNow();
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

// Outside the town, the invitation isn't shown: it waits for the player to come home, until its time is over.
void TeamUp_Module::OnInvited(const Ref<TMsgNotifyInviteFriendPVP>& notification) {
  if (!notification || !notification->stSimpleProfile) return;
  auto& pending = GetModuleData().InviteFriendPVPNotifyList;
  const Invitation invitation{notification, Time::RealNow() + invitationSeconds};
  // Each friend has one invitation at a time. If he invites the player to the same room again, the one that the player
  // sees stays. An invitation to another room replaces it: the friend has left the first room, which may be gone.
  const auto earlier = std::ranges::find(pending, notification->stSimpleProfile->uUin, &Invitation::InviterUin);
  const bool isVisible = IsInTown() && !CGameBoot::Instance()->IsSwitching();
  const bool isSameRoom = earlier != pending.end() && earlier->notification->lRoomID == notification->lRoomID;
  if (isSameRoom && isVisible) return;
  constexpr std::size_t maxInvitations = 3;
  if (earlier != pending.end()) {
    *earlier = invitation;  // in its place, since the player may be about to press a button there
  } else {
    if (pending.size() == maxInvitations) pending.erase(pending.begin());
    pending.push_back(invitation);
  }
  CGameBoot::Instance()->Run(AtRealTime(invitation.end, [this, notification] { RemoveInvitation(notification); }));
  if (IsInTown()) ShowInvitations();
}

void TeamUp_Module::ShowInvitations() {
  if (GetModuleData().InviteFriendPVPNotifyList.empty()) return;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_TeamUp_NotifyInvite);
  CUIFrame::SendNotification(Notifications::Notify_InviteFriendPVP);
}

void TeamUp_Module::RemoveInvitation(Ref<TMsgNotifyInviteFriendPVP> invitation) {
  std::erase_if(GetModuleData().InviteFriendPVPNotifyList,
                [&](const Invitation& pending) { return pending.notification == invitation; });
  CUIFrame::SendNotification(Notifications::Notify_InviteFriendPVP);
}

void TeamUp_Module::RemoveAllInvitations() {
  GetModuleData().InviteFriendPVPNotifyList.clear();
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
  request->Action = accept ? Accepted : Refused;
  if (accept) SendWeapons();  // first: a battle may start right after the reply
  ProtoController::SendUnlessPending(E_MSG_ID_ACCEPT_JOIN_ROOM, request, this, &TeamUp_Module::OnJoinReply);
  RemoveInvitation(found->notification);
}

// The reply also comes if the player has refused the invitation. He has joined if the reply has a room of which he is a
// member, and if he wasn't in that room before.
void TeamUp_Module::OnJoinReply(const TMsgReqAcceptJoinRoom&, const Ref<TMsgResAcceptJoinRoom>& reply) {
  const Ref<TMatchRoomInfo> room = reply ? reply->stMatchRoomInfo : nullptr;
  const bool isMember = IsMember(room.Get(), Login_Module::Uin);
  if (!isMember || (myRoomInfo && myRoomInfo->lRoomID == room->lRoomID)) return;
  if (LeaveAgainIfPlaying(*room)) return;
  App_Panel::Instance().TempCloseAllWindow();
  App_Panel::Instance().ShowTownWindows();
  SetRoom(room, reply->lDismissTM);
}

void TeamUp_Module::OnInvitationAnswered(const Ref<TNotifyAcceptJoinRoom>& notification) {
  const bool isRefusal = notification && notification->Action != Accepted;
  if (isRefusal) FloatTipsManager::Show("对方拒绝组队邀请");  // "your invitation was refused"
}

// --- the start of a battle

void TeamUp_Module::SendWeaponToBattle() {
  if (IsInTeam()) return SendWeapons();
  BattleContext::Publish([this](BattleContext& context) { context.weapons = weapons; });
}

void TeamUp_Module::SendWeapons() {
  if (!weapons) return;  // when the town reports them, it calls SendWeaponToBattle()
  sentWeapons = weapons;
  const auto request = Make<TMsgReqSetWeapon>();
  request->vecWeapon = *weapons;
  ProtoController::SendRequest(E_MSG_ID_SET_WEAPON, request, this, &TeamUp_Module::OnWeaponsSet,
                               OnRefusal::CallbackHandlesError);
}

void TeamUp_Module::SendPvpMatchStartReq() {
  if (!IsCaptain_ForSelf()) return FloatTipsManager::Show("队长才可以开始！");  // "only the captain can start"
  const auto request = Make<TMsgReqPvpMatchStart>();
  request->lGID = Login_Module::Uin;
  ProtoController::SendUnlessPending(E_MSG_ID_PVP_MATCH_START, request, this, &TeamUp_Module::OnStarted);
}

void TeamUp_Module::ParserNotifyMatchStartRsp(const Ref<TNotifyPvpMatchStart>& rsp) {
  Battle_Module::GetModule().StartMatch(rsp);
}

static bool IsHeroKnown() { return bool(RoleEditing_Module::GetModule().GetModuleData().currSelectRole); }

// True if the connection was lost right after the login. When the client has entered the game again, it requests the
// player's heroes once more.
static bool IsHeroDelayed() {
  const bool isReturning = !NetWorkMgr::IsConnected() || ProtoController::IsPending(E_MSG_ID_ENTER_GAME);
  return !IsHeroKnown() && Login_Control::IsLogined && isReturning;
}

// True for requests that change the hero, his weapons, his tasks or his team. A run must not start before their
// replies. Right after the login, the list of the player's heroes also tells which hero he plays.
static bool IsPreparation(E_MSG_ID id, const TarsStruct& request) {
  if (id == E_MSG_ID_GET_ALL_ROLE) return !IsHeroKnown();
  // The first town after the login requests what the hero takes into a run: his weapons, how much the people like him,
  // and their tasks.
  const bool isList =
      id == E_MSG_ID_QUERY_WEAPON_INFO || id == E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO || id == E_MSG_ID_GET_TASK_INFO;
  if (isList) return Time::RealNow() < TeamUp_Module::GetModule().GetModuleData().firstListsDeadline;
  if (CommonShop_Module::IsWeaponPurchase(request)) return true;
  constexpr E_MSG_ID preparations[] = {E_MSG_ID_WEAPON_PLAT_PICK,
                                       E_MSG_ID_SELECT_ROLE,
                                       E_MSG_ID_UNLOCK_ROLE,
                                       E_MSG_ID_UPGRADE_ROLE,
                                       E_MSG_ID_ACCEPT_TASK,
                                       E_MSG_ID_ACCEPT_JOIN_ROOM,
                                       E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
                                       E_MSG_ID_PVP_MATCH_ENTER_TEMP_TEAM};
  const auto* const invitation = dynamic_cast<const TMsgReqAcceptJoinRoom*>(&request);
  const bool isRefusal = invitation && invitation->Action == Refused;  // which changes nothing
  return std::ranges::find(preparations, id) != std::end(preparations) && !isRefusal;
}

void TeamUp_Module::StartSoloRun() {
  // Reasons why the run can't start now.
  if (Login_Module& login = Login_Module::GetModule(); login.IsSessionExpired()) return login.LogOut();
  if (IsInTeam()) return FloatTipsManager::Show("请先退出当前所在队伍");  // "leave your team first"
  WeaponPlatform_Module& rack = WeaponPlatform_Module::GetModule();
  const bool isWeaponChanging = rack.GetModuleData().syncState == WeaponPlatform_Module::SyncState::Changing;
  if (isWeaponChanging || IsHeroDelayed() || ProtoController::IsReplyExpected(IsPreparation))
    return FloatTipsManager::Show("正在准备，请稍候");  // "preparing, please wait"

  // If the reply about a weapon from the rack or the merchant takes over 15 s, the run starts all the same. But the
  // server may have changed the hero's weapons.
  const bool isWeaponPending =
      ProtoController::IsPending(E_MSG_ID_WEAPON_PLAT_PICK) || CommonShop_Module::GetModule().IsWeaponPending();
  if (isWeaponPending) rack.MarkUnconfirmed();
  SendWeaponToBattle();
  CGameBoot::Instance()->EnterToBattle();
  if (const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole)
    VUDEVIzorazo::TrackRoleUse(hero->iRoleID);
}
