#include "app/lobby/team.h"

#include <gmock/gmock.h>

#include "app/lobby/achievement.h"
#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/weapon_rack.h"
#include "battle/entity/player.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/friend/friend_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;
using enum PanelType;

namespace {

// The player and his friend. The friend's id needs more than 32 bits.
constexpr int64_t own = 77, ming = (int64_t(3) << 32) + 88;

class TeamTest : public LobbyTest {
 protected:
  TeamTest() { server.Account(ming).nick = "小明", server.Account(own).nick = "小红"; }
  TeamUp_Module& Rooms() { return TeamUp_Module::GetModule(); }
  void CreateRoom() {  // of the player, in the list of rooms
    App_Panel::Instance().ShowWindow(WindowID_TeamUp);
    hand.Press("创建队伍");
    RunSeconds(1);
  }
  Ref<TMatchRoomInfo> ReceiveInvitation() {  // into a friend's new room
    GiveHero(server.Account(ming), 1001);
    const auto room = CreateTeamRoom(server, ming);
    InviteToRoom(server, ming, own);
    RunSeconds(0.5);
    return room;
  }
};

}  // namespace

TEST_F(TeamTest, FindsJoinsAndLeavesARoom) {
  for (int i = 0; i < 3; ++i) CreateTeamRoom(server, ming);  // only the last one stays
  App_Panel::Instance().ShowWindow(WindowID_TeamUp);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"队伍ID:000003", "小明"}));
  hand.Press("查找");
  hand.Type("请输入队伍ID", "3");
  hand.Press("搜索");
  RunSeconds(1);
  auto& members = TeamRoomOf(server, ming)->vecMemInfo;
  const Ref<TMatchRoomMemInfo> captain = members[0];
  for (int i = 0; i < 3; ++i) members.push_back(captain);
  hand.Press("加入", "队伍ID:000003");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("队伍已满"));
  RunSeconds(3);
  members = {captain};  // the others leave
  hand.Press("加入", "队伍ID:000003");
  RunSeconds(1);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("移出")));
  Rooms().StartSoloRun();
  EXPECT_THAT(hand.ReadScreen(), Contains("请先退出当前所在队伍"));
  hand.Press("退出队伍");
  hand.Press("确定");
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
}

TEST_F(TeamTest, ThePlayerLosesHisPlaceInTheRoomAfterTwoMinutesWithoutAConnection) {
  CreateRoom();
  const auto room = TeamRoomOf(server, own);
  const auto guest = ::Make<TMatchRoomMemInfo>();
  guest->lMemGid = ming;
  room->vecMemInfo.push_back(guest);
  server.DisconnectAll();
  RunSeconds(100);
  Rooms().SendQueryCurrentRoomReq();  // counts as a sign of life
  RunSeconds(25);
  EXPECT_EQ(room->lRoomOwner, own);
  server.Close();
  RunSeconds(119);
  EXPECT_EQ(room->lRoomOwner, own);
  RunSeconds(2);
  EXPECT_EQ(room->lRoomOwner, ming);
  EXPECT_THAT(room->vecMemInfo, ElementsAre(guest));
}

TEST_F(TeamTest, HidesTheButtonToAddAFriendWhenTheMemberHasBecomeOne) {
  Rooms().SendQueryCurrentRoomReq();  // the server learns which player this connection belongs to
  RunSeconds(0.5);
  ReceiveInvitation();
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("加好友"));
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("加好友")));
}

TEST_F(TeamTest, ShowsMarkupInANameAsItWasTyped) {
  const std::string name = server.Account(ming).nick = "<size=300>";
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(0.5);
  ReceiveInvitation();
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
  App_Panel::Instance().CloseWindow(WindowID_MyRoomTip);
  Friend_Module::GetModule().GetModuleData().ShowInviteBtn = true;
  App_Panel::Instance().ShowWindow(WindowID_Friend_Invite);
  RunSeconds(1);
  hand.Press("好友");
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
}

TEST_F(TeamTest, DoesNotRemoveAMemberWhoMovesUnderThePressedButton) {
  constexpr int64_t hua = 99;
  CreateRoom();
  const auto room = TeamRoomOf(server, own);
  for (const auto& [uin, name] : {std::pair<int64_t, std::string>(ming, "小明"), {hua, "小华"}}) {
    const auto member = ::Make<TMatchRoomMemInfo>();
    member->lMemGid = uin;
    member->sNickName.assign(name.begin(), name.end());
    room->vecMemInfo.push_back(member);
  }
  const auto look = [&] {
    Rooms().SendQueryCurrentRoomReq();
    RunSeconds(1);
  };
  look();
  hand.PutFinger(hand.Find("移出", "小明"));
  room->vecMemInfo.erase(room->vecMemInfo.begin() + 1);  // this member leaves by himself
  look();
  hand.LiftFinger();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
  hand.Press("移出", "小华");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("小华")));
}

TEST_F(TeamTest, StartsTheBattleOfTheRoomForItsCaptain) {
  GiveHero(server.Account(own), 1001);
  player.EnterTown();
  RunSeconds(5);  // until the loading window has closed
  CreateRoom();
  EXPECT_THAT(hand.ReadScreen(), Contains("好友"));  // the list of friends for an invitation
  Rooms().SendPvpMatchStartReq();
  for (int i = 0; i < 3000 && !Battle_Module::IsTeamMode(); ++i) RunFrame();
  EXPECT_TRUE(Battle_Module::IsTeamMode());
  EXPECT_FALSE(Rooms().IsInTeam());
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("好友")));
}

// As in a run without a team.
TEST_F(TeamTest, BringsTheCaptainsTasksFavourAndTrophiesIntoTheBattle) {
  constexpr int traveller = 2001, wanderer = 2003, gunsmith = 2006, cage = 10900, cup = 1;
  GiveHero(server.Account(own), 1001);
  MuseumOf(server.Account(own))->vCupList = {::Make<TCupInfo>()};
  MuseumOf(server.Account(own))->vCupList[0]->iCupID = cup;
  player.EnterTown();
  RunSeconds(5);
  NPCTask_Module& people = NPCTask_Module::GetModule();
  for (const int task : {5, 6}) {
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(task));
    people.FinishTalk(0);
    RunSeconds(0.5);
  }
  CreateRoom();
  Rooms().SendPvpMatchStartReq();
  for (int i = 0; i < 3000 && !Battle_Module::IsTeamMode(); ++i) RunFrame();
  RunSeconds(8);
  for (const int id : {wanderer, cage}) EXPECT_TRUE(MarlGameViewMgr::Get().FindViewByConfigID(id)) << id;
  Player& hero = *WorldMgr::Get()->EntHost();
  EXPECT_EQ(hero.BattleData().GetNpcFavoLevelById(traveller), 1);
  EXPECT_EQ(hero.nMaxCupID, cup);
}

TEST_F(TeamTest, RemovesTheRoomWhenItsBattleNeverStarts) {
  player.EnterTown();
  RunSeconds(5);
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  CreateRoom();
  const auto joins = ::Make<TMsgNotifyPVPMatchTempTeam>();
  joins->bChangeType = 1;  // joined
  joins->lRoomOwner = own;
  joins->stRoomMemInfo = ::Make<TMatchRoomMemInfo>();
  joins->stRoomMemInfo->lMemGid = ming;
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *joins);
  RunSeconds(2);
  const auto isSeen = [] { return WorldMgr::Get()->GetPlayerByUin(ming) != nullptr; };
  EXPECT_TRUE(isSeen());
  server.On(E_MSG_ID_GET_MEMBER_INFO_BATCH, [](LobbyClient&, const TMsgReqGetMemberInfoBatch&) {});
  Rooms().SendPvpMatchStartReq();
  RunSeconds(35);
  EXPECT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over);
  EXPECT_FALSE(isSeen());
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("退出队伍")));
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
}

// The other devices already have the player's profile, so he must not change it in the town.
TEST_F(TeamTest, BlocksTheTownFromTheCallToABattleUntilThePlayerGivesUp) {
  GiveHero(server.Account(own), 1001);
  player.EnterTown();
  RunSeconds(5);
  CreateRoom();
  App_Panel& windows = App_Panel::Instance();
  windows.ShowCommonPopPanel("", "服务器没有响应,请重试", {});
  windows.ShowSceneQuestion("", "加速建造", {});
  const auto start = ::Make<TNotifyPvpMatchStart>();
  start->sPvpUrl = "127.0.0.1:9";  // no server has this address
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_START, *start);
  RunSeconds(1);
  hand.Press("确定");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("加速建造")));
  EXPECT_THROW(hand.Press("退出队伍"), Failure);
  const TSVector place = WorldMgr::Get()->EntHost()->Position();
  Input::axes["Horizontal"] = 1;
  RunSeconds(1);
  Input::axes.clear();
  EXPECT_EQ(WorldMgr::Get()->EntHost()->Position(), place);

  player.EnterTown();
  ReceiveInvitation();
  RunSeconds(5);
  EXPECT_THROW(hand.Press("同意"), Failure);
  RunSeconds(4);
  EXPECT_THAT(hand.ReadScreen(), Contains("连接战斗服务器异常，是否重试?"));
  hand.Press("取消");
  RunSeconds(1);
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红", "退出队伍"}));
}

// All devices get the weapon that the player had when the match began. The one that he has asked for comes later, into
// the town.
TEST_F(TeamTest, KeepsTheOldWeaponInTheBattleWhenANewOneComesAfterTheCall) {
  constexpr int pistol = 80001, rifle = 80002;
  GiveHero(server.Account(own), 1001);
  auto& [bar, rack] = server.Account(own).GetData<TownWeapons>();
  bar = {pistol}, rack[1] = rifle;
  player.EnterTown();
  RunSeconds(5);
  CreateRoom();
  Rooms().SendPvpMatchStartReq();
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(1);
  while (!Battle_Module::IsTeamMode()) RunFrame();
  RunSeconds(3);
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  ASSERT_EQ(match->OwnMember()->weapon.size(), 1u);
  EXPECT_EQ(match->OwnMember()->weapon[0]->iWeaponID, pistol);
  EXPECT_THAT(bar, ElementsAre(rifle));
}

TEST_F(TeamTest, SetsTheToggleBackWhenTheServerRefusesAPrivateRoom) {
  CreateRoom();
  const auto isPrivate = [&] { return hand.Find("私密").Parent()->Require<Toggle>().isOn; };
  server.RefuseNext(E_MSG_ID_SET_ROOM_STATUS, E_SVR_RET_PVP_SYS_ERR);
  hand.Press("私密");
  RunSeconds(2);
  EXPECT_FALSE(isPrivate());
  hand.Press("私密");
  RunSeconds(2);
  EXPECT_TRUE(isPrivate());
}

TEST_F(TeamTest, ClosesTheRoomAtItsTimeWhenItsWindowIsClosed) {
  CreateRoom();
  App_Panel::Instance().CloseWindow(WindowID_MyRoomTip);
  for (int minute = 0; minute < 29; ++minute) RunFrame(60);
  EXPECT_TRUE(Rooms().IsInTeam());
  RunFrame(60), RunFrame(60);
  EXPECT_FALSE(Rooms().IsInTeam());
}

TEST_F(TeamTest, LeavesTheVoiceChannelWhenThePlayerChangesTheRoom) {
  CreateRoom();
  CreateTeamRoom(server, ming);
  InviteToRoom(server, ming, own);
  RunSeconds(0.5);
  ServiceLog::Take();
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红"}));
  EXPECT_THAT(ServiceLog::Take(), Contains("voice LeaveChannelAll"));
}

TEST_F(TeamTest, AcceptsRefusesAndDropsInvitations) {
  CreateTeamRoom(server, ming);
  Rooms().SendQueryCurrentRoomReq();  // the server learns which player this connection belongs to
  RunSeconds(0.5);
  const auto invite = [&] {
    InviteToRoom(server, ming, own);
    RunSeconds(0.5);
  };
  invite();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "冒险模式组队邀请"}));
  hand.Press("拒绝");
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
  invite();
  RunSeconds(21);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp_NotifyInvite));
  invite();
  App_Panel::Instance().CloseWindow(WindowID_TeamUp_NotifyInvite);
  RunSeconds(21);
  invite();
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红"}));
}

TEST_F(TeamTest, KeepsAnInvitationInFrontOfWindowsThatOpenByThemselves) {
  CreateRoom();
  CreateTeamRoom(server, ming);
  Rooms().SendCancelTempTeamReq(own);
  RunSeconds(0.3);
  InviteToRoom(server, ming, own);
  RunSeconds(2);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp));  // the list of rooms opens by itself
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红", "退出队伍"}));
}

TEST_F(TeamTest, ShowsAnInvitationAfterTheRunIfItHasNotEnded) {
  const auto isAsked = [] { return App_Panel::Instance().IsWindowOpened(WindowID_TeamUp_NotifyInvite); };
  const auto play = [&] {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(0.5);
  };
  player.EnterTown();
  RunSeconds(5);
  play();
  ReceiveInvitation();
  EXPECT_FALSE(isAsked());
  RunSeconds(21);
  player.EnterTown();
  RunSeconds(4);
  EXPECT_FALSE(isAsked());

  bool isOnHisWay = true;
  for (int frames = 0; isOnHisWay; ++frames) {  // invites in each frame until the town has loaded
    SCOPED_TRACE(frames);
    play();
    CGameBoot::Instance()->EnterToLobby();
    RunFrames(frames);
    isOnHisWay = CGameBoot::Instance()->IsSwitching();
    ReceiveInvitation();
    RunSeconds(4);
    hand.Press("拒绝");
    RunSeconds(1);
  }

  play();
  ReceiveInvitation();
  RunSeconds(10);
  ReceiveInvitation();  // the same friend, into another room
  RunSeconds(5);
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::SceneState != ESceneState::Lobby) RunFrame();
  ASSERT_TRUE(CGameBoot::Instance()->IsSwitching());
  const auto room = ReceiveInvitation();  // and once more, while the town loads
  player.EnterTown();
  RunSeconds(4);
  hand.Press("同意");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "小红"}));
  EXPECT_EQ(room->vecMemInfo.size(), 2u);
}

TEST_F(TeamTest, OffersToInviteAFriendWhoHasComeOnLineSinceTheLogin) {
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(0.5);
  server.Account(ming).client = server.Account(own).client;  // the friend is online
  CreateRoom();
  hand.Press("好友");
  EXPECT_THAT(hand.ReadScreen(), Contains("邀请"));
}

TEST_F(TeamTest, ShowsAWaitingRewardWhenThePlayerAcceptsAnInvitation) {
  player.EnterTown();
  RunSeconds(5);
  const auto bread = ::Make<TItemInfo>();
  bread->iItemId = 30101;
  NPCTask_Module::GetModule().GetModuleData().AwardItemList = {bread};
  App_Panel::Instance().ShowWindow(WindowID_NpcKnowPanel);
  App_Panel::Instance().ShowWindow(WindowID_NpcAwardPanel);
  ReceiveInvitation();
  Rooms().SendAcceptJoinRoomReq(true, ming);
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(hand.ReadScreen(), Contains("面包"));
}

TEST_F(TeamTest, ShowsMembersInTheTownWhoCameWhileThePlayerWasOffLine) {
  constexpr int64_t hua = 99;
  player.EnterTown();
  RunSeconds(5);
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  const auto room = ReceiveInvitation();
  hand.Press("同意");
  RunSeconds(2);
  const auto isSeen = [](int64_t uin) { return WorldMgr::Get()->GetPlayerByUin(uin) != nullptr; };
  EXPECT_TRUE(isSeen(ming));
  const auto another = ::Make<TMatchRoomMemInfo>();
  another->lMemGid = hua;
  another->stPlayingInfo = room->vecMemInfo[0]->stPlayingInfo;
  room->vecMemInfo[0] = another;  // without a notification
  Rooms().SendQueryCurrentRoomReq();
  RunSeconds(3);
  EXPECT_FALSE(isSeen(ming));
  EXPECT_TRUE(isSeen(hua));
}

TEST_F(TeamTest, KeepsTheRoomsWindowWhenThePlayerIsBackAtOnce) {
  CreateRoom();
  const auto push = ::Make<TMsgNotifyPVPMatchTempTeam>();
  push->stRoomMemInfo = ::Make<TMatchRoomMemInfo>();
  push->stRoomMemInfo->lMemGid = own;
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *push);
  RunSeconds(0.3);
  EXPECT_THAT(hand.ReadScreen(), Contains("您已离开队伍"));
  Rooms().SendQueryCurrentRoomReq();  // for the server, the player is still in the room
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小红", "退出队伍"}));
}

TEST_F(TeamTest, FindsTheRoomWhenTheReplyToJoiningWasLost) {
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
            [&](LobbyClient&, const TMsgReqPvpMatchAddTempTeam&) { CreateTeamRoom(server, own); });
  CreateRoom();
  EXPECT_FALSE(Rooms().IsInTeam());
  RunSeconds(17);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小红", "退出队伍"}));

  hand.Press("退出队伍");
  hand.Press("确定");
  RunSeconds(1);
  const auto room = ReceiveInvitation();
  server.On(E_MSG_ID_ACCEPT_JOIN_ROOM, [&](LobbyClient&, const TMsgReqAcceptJoinRoom&) {
    const auto member = ::Make<TMatchRoomMemInfo>();
    member->lMemGid = own;
    room->vecMemInfo.push_back(member);
  });
  hand.Press("同意");
  RunSeconds(17);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小明", "退出队伍"}));
}

// Otherwise, when the captain starts the battle, the player would be taken out of his run.
TEST_F(TeamTest, LeavesTheRoomWhenTheReplyComesDuringARun) {
  player.EnterTown();
  RunSeconds(5);
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
            [&](LobbyClient& client, const TMsgReqPvpMatchAddTempTeam&) { asked = &client; });
  CreateRoom();
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  const auto reply = ::Make<TMsgResPvpMatchAddTempTeam>();
  reply->stMatchRoomInfo = CreateTeamRoom(server, own);
  asked->SendReply(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, reply);
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
  EXPECT_TRUE(reply->stMatchRoomInfo->vecMemInfo.empty());

  const auto unknown = CreateTeamRoom(server, own);  // a room whose reply was lost
  Rooms().SendQueryCurrentRoomReq();
  RunSeconds(1);
  EXPECT_TRUE(unknown->vecMemInfo.empty());

  int refused = 0;
  server.On(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, [&](LobbyClient& client, const TMsgReqCancelPVPMatchTempTeam&) {
    ++refused;
    client.Refuse(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, E_SVR_RET_PVP_SYS_ERR);
  });
  CreateTeamRoom(server, own);
  Rooms().SendQueryCurrentRoomReq();
  RunSeconds(5);
  EXPECT_EQ(refused, 1);
}

TEST_F(TeamTest, DoesNotStartARunAfterThePlayerHasAcceptedAnInvitation) {
  player.EnterTown();
  RunSeconds(5);
  for (const bool accepts : {true, false}) {
    ReceiveInvitation();
    Rooms().SendAcceptJoinRoomReq(accepts, ming);
    Rooms().StartSoloRun();
    EXPECT_EQ(CGameBoot::Instance()->IsSwitching(), !accepts);
    RunSeconds(1);
    EXPECT_EQ(Rooms().IsInTeam(), accepts);
    Rooms().SendCancelTempTeamReq(own);
    RunSeconds(1);
  }
}

TEST_F(TeamTest, ShowsTheRoomInTheTownWhenTheServerDidNotLetThePlayerLeave) {
  player.EnterTown();
  RunSeconds(5);
  ReceiveInvitation();
  server.RefuseNext(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, E_SVR_RET_PVP_SYS_ERR);
  Rooms().SendAcceptJoinRoomReq(true, ming);
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  RunSeconds(1);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
  player.EnterTown();
  RunSeconds(4);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
}
