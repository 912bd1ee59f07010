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

// The accounts of the player, his friend Ming, and a third player. Ming's number needs more than 32 bits.
constexpr int64_t own = 77, ming = (int64_t(3) << 32) + 88, hua = 99;
constexpr const char *ownName = "小红", *mingsName = "小明", *huasName = "小华";
constexpr int nini = 1001;  // a hero

// The texts of the buttons.
constexpr const char *createRoom = "创建队伍", *findRoom = "查找", *search = "搜索", *join = "加入",
                     *privateRoom = "私密", *removeMember = "移出", *leaveRoom = "退出队伍", *addFriend = "加好友",
                     *friendsTab = "好友", *invite = "邀请", *accept = "同意", *refuse = "拒绝", *ok = "确定",
                     *cancel = "取消";

// Waits of up to 2 s without a reason give the server time to reply, and the windows time to show the result.
class TeamTest : public LobbyTest {
 protected:
  TeamTest() { server.Account(ming).nick = mingsName, server.Account(own).nick = ownName; }
  TeamUp_Module& Rooms() { return TeamUp_Module::GetModule(); }
  void EnterVisibleTown() {
    player.EnterTown();
    RunSeconds(5);  // until the loading window has closed
  }
  void CreateRoom() {  // the player creates a room
    App_Panel::Instance().ShowWindow(WindowID_TeamUp);
    hand.Press(createRoom);
    RunSeconds(1);
  }
  void StartBattleOfRoom() {  // the player is its captain
    Rooms().SendPvpMatchStartReq();
    for (int i = 0; i < 3000 && !Battle_Module::IsTeamMode(); ++i) RunFrame();
  }
  void EnterBattleAlone() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  }
  static Ref<TMatchRoomMemInfo> MakeMember(int64_t uin, const std::string& name = "") {
    const auto member = ::Make<TMatchRoomMemInfo>();
    member->lMemGid = uin;
    member->sNickName.assign(name.begin(), name.end());
    return member;
  }
  Ref<TMatchRoomInfo> ReceiveInvitation() {  // into Ming's new room
    GiveHero(server.Account(ming), nini);
    const auto room = CreateTeamRoom(server, ming);
    InviteToRoom(server, ming, own);
    RunSeconds(0.5);
    return room;
  }
};

}  // namespace

TEST_F(TeamTest, FindsJoinsAndLeavesARoom) {
  for (int i = 0; i < 3; ++i) CreateTeamRoom(server, ming);  // only the last one stays, with the number 3
  App_Panel::Instance().ShowWindow(WindowID_TeamUp);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"队伍ID:000003", mingsName}));
  hand.Press(findRoom);
  hand.Type("请输入队伍ID", "3");  // the field for a room's number
  hand.Press(search);
  RunSeconds(1);
  // With three more members, the room is full.
  auto& members = TeamRoomOf(server, ming)->vecMemInfo;
  const Ref<TMatchRoomMemInfo> captain = members[0];
  for (int i = 0; i < 3; ++i) members.push_back(captain);
  hand.Press(join, "队伍ID:000003");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("队伍已满"));  // "the team is full"
  RunSeconds(3);                                         // until this tip has gone
  members = {captain};                                   // the others leave
  hand.Press(join, "队伍ID:000003");
  RunSeconds(1);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(removeMember)));  // only the captain can do that
  Rooms().StartSoloRun();
  EXPECT_THAT(hand.ReadScreen(), Contains("请先退出当前所在队伍"));  // "leave your team first"
  hand.Press(leaveRoom);
  hand.Press(ok);
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
}

TEST_F(TeamTest, ThePlayerLosesHisPlaceInTheRoomAfterTwoMinutesWithoutAConnection) {
  CreateRoom();
  const auto room = TeamRoomOf(server, own);
  const auto guest = MakeMember(ming);
  room->vecMemInfo.push_back(guest);
  server.DisconnectAll();  // the client connects again
  RunSeconds(100);
  Rooms().SendQueryCurrentRoomReq();  // counts as a sign of life
  RunSeconds(25);                     // 125 s after the connection was lost
  EXPECT_EQ(room->lRoomOwner, own);
  server.Close();  // now the client can't connect again
  RunSeconds(119);
  EXPECT_EQ(room->lRoomOwner, own);
  RunSeconds(2);  // 121 s
  EXPECT_EQ(room->lRoomOwner, ming);
  EXPECT_THAT(room->vecMemInfo, ElementsAre(guest));
}

TEST_F(TeamTest, HidesTheButtonToAddAFriendWhenTheMemberHasBecomeOne) {
  Rooms().SendQueryCurrentRoomReq();  // the server learns which player this connection belongs to
  RunSeconds(0.5);
  ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(addFriend));
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(addFriend)));
}

TEST_F(TeamTest, ShowsMarkupInANameAsItWasTyped) {
  const std::string name = server.Account(ming).nick = "<size=300>";
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(0.5);
  ReceiveInvitation();
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
  App_Panel::Instance().CloseWindow(WindowID_MyRoomTip);
  Friend_Module::GetModule().GetModuleData().ShowInviteBtn = true;
  App_Panel::Instance().ShowWindow(WindowID_Friend_Invite);
  RunSeconds(1);
  hand.Press(friendsTab);
  EXPECT_THAT(hand.ReadScreen(), Contains(name));
}

TEST_F(TeamTest, DoesNotRemoveAMemberWhoMovesUnderThePressedButton) {
  CreateRoom();
  const auto room = TeamRoomOf(server, own);
  room->vecMemInfo.push_back(MakeMember(ming, mingsName));
  room->vecMemInfo.push_back(MakeMember(hua, huasName));
  const auto refreshRoom = [&] {
    Rooms().SendQueryCurrentRoomReq();
    RunSeconds(1);
  };
  refreshRoom();
  hand.PutFinger(hand.Find(removeMember, mingsName));
  room->vecMemInfo.erase(room->vecMemInfo.begin() + 1);  // Ming leaves by himself, and Hua takes his place
  refreshRoom();
  hand.LiftFinger();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
  hand.Press(removeMember, huasName);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(huasName)));
}

TEST_F(TeamTest, StartsTheBattleOfTheRoomForItsCaptain) {
  GiveHero(server.Account(own), nini);
  EnterVisibleTown();
  CreateRoom();
  EXPECT_THAT(hand.ReadScreen(), Contains(friendsTab));  // of the bar in which the player can invite friends
  StartBattleOfRoom();
  EXPECT_TRUE(Battle_Module::IsTeamMode());
  EXPECT_FALSE(Rooms().IsInTeam());
  RunSeconds(5);  // until the battle is visible
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(friendsTab)));
}

// As in a run without a team.
TEST_F(TeamTest, BringsTheCaptainsTasksFavourAndTrophiesIntoTheBattle) {
  constexpr int tumeimei = 2001, wanderer = 2003, gunsmith = 2006, cage = 10900, cup = 1;
  GiveHero(server.Account(own), nini);
  MuseumOf(server.Account(own))->vCupList = {::Make<TCupInfo>()};
  MuseumOf(server.Account(own))->vCupList[0]->iCupID = cup;
  EnterVisibleTown();
  NPCTask_Module& people = NPCTask_Module::GetModule();
  constexpr int findTheWanderer = 5, openTheCage = 6;      // both are in the next run
  for (const int task : {findTheWanderer, openTheCage}) {  // accepts the task
    NPCTask_Module::SetCurNpcID(gunsmith, people.GetTaskByID(task));
    people.FinishTalk(0);  // the last line doesn't matter for a new task
    RunSeconds(0.5);
  }
  CreateRoom();
  StartBattleOfRoom();
  RunSeconds(8);  // until the battle has begun
  for (const int id : {wanderer, cage}) EXPECT_TRUE(MarlGameViewMgr::Get().FindViewByConfigID(id)) << id;
  Player& hero = *WorldMgr::Get()->EntHost();
  EXPECT_EQ(hero.BattleData().GetNpcFavoLevelById(tumeimei), 1);
  EXPECT_EQ(hero.nMaxCupID, cup);
}

TEST_F(TeamTest, RemovesTheRoomWhenItsBattleNeverStarts) {
  EnterVisibleTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  CreateRoom();
  const auto joins = ::Make<TMsgNotifyPVPMatchTempTeam>();
  constexpr int joined = 1;
  joins->bChangeType = joined;
  joins->lRoomOwner = own;
  joins->stRoomMemInfo = MakeMember(ming);
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *joins);
  RunSeconds(2);
  const auto isMingInTown = [] { return WorldMgr::Get()->GetPlayerByUin(ming) != nullptr; };
  EXPECT_TRUE(isMingInTown());
  // Without the members' profiles, the client gives up the match after 30 s.
  server.On(E_MSG_ID_GET_MEMBER_INFO_BATCH, [](LobbyClient&, const TMsgReqGetMemberInfoBatch&) {});
  Rooms().SendPvpMatchStartReq();
  RunSeconds(35);
  EXPECT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over);
  EXPECT_FALSE(isMingInTown());
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(leaveRoom)));
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
}

// The other devices already have the player's profile, so he must not change it in the town.
TEST_F(TeamTest, BlocksTheTownFromTheCallToABattleUntilThePlayerGivesUp) {
  constexpr const char *serverQuestion = "服务器没有响应,请重试",  // "no reply from the server, try again"
      *townQuestion = "加速建造";                                  // "build faster?"
  GiveHero(server.Account(own), nini);
  EnterVisibleTown();
  CreateRoom();
  App_Panel& windows = App_Panel::Instance();
  windows.ShowCommonPopPanel("", serverQuestion, {});
  windows.ShowSceneQuestion("", townQuestion, {});
  const auto start = ::Make<TNotifyPvpMatchStart>();
  start->sPvpUrl = "127.0.0.1:9";  // no server has this address
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_START, *start);
  RunSeconds(1);
  // The question about the server can still be answered, but that of the town is gone, and no button works.
  hand.Press(ok);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(townQuestion)));
  EXPECT_THROW(hand.Press(leaveRoom), Failure);
  // The hero can't walk.
  const TSVector place = WorldMgr::Get()->EntHost()->Position();
  Input::axes["Horizontal"] = 1;
  RunSeconds(1);
  Input::axes.clear();
  EXPECT_EQ(WorldMgr::Get()->EntHost()->Position(), place);

  // The same is true when the town loads once more, until the player gives up.
  player.EnterTown();
  ReceiveInvitation();
  RunSeconds(5);
  EXPECT_THROW(hand.Press(accept), Failure);
  RunSeconds(4);  // until six attempts to connect have failed
  EXPECT_THAT(hand.ReadScreen(), Contains("连接战斗服务器异常，是否重试?"));  // "can't reach the battle server, retry?"
  hand.Press(cancel);
  RunSeconds(1);
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName, leaveRoom}));
}

// All devices get the weapon that the player had when the match began. The rifle, which he takes from the rack after
// that, waits for him in the town.
TEST_F(TeamTest, KeepsTheOldWeaponInTheBattleWhenANewOneComesAfterTheCall) {
  constexpr int pistol = 80001, rifle = 80002;
  constexpr int riflesPlace = WeaponPlatform_Module::Slot_1;
  GiveHero(server.Account(own), nini);
  auto& [carried, rack] = server.Account(own).GetData<TownWeapons>();
  carried = {pistol}, rack[riflesPlace] = rifle;
  EnterVisibleTown();
  CreateRoom();
  Rooms().SendPvpMatchStartReq();
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(riflesPlace);
  while (!Battle_Module::IsTeamMode()) RunFrame();
  RunSeconds(3);
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  ASSERT_EQ(match->OwnMember()->weapon.size(), 1u);
  EXPECT_EQ(match->OwnMember()->weapon[0]->iWeaponID, pistol);
  EXPECT_THAT(carried, ElementsAre(rifle));
}

TEST_F(TeamTest, SetsTheToggleBackWhenTheServerRefusesAPrivateRoom) {
  CreateRoom();
  const auto isPrivate = [&] { return hand.Find(privateRoom).Parent()->Require<Toggle>().isOn; };
  server.RefuseNext(E_MSG_ID_SET_ROOM_STATUS, E_SVR_RET_PVP_SYS_ERR);
  hand.Press(privateRoom);
  RunSeconds(2);
  EXPECT_FALSE(isPrivate());
  hand.Press(privateRoom);
  RunSeconds(2);
  EXPECT_TRUE(isPrivate());
}

TEST_F(TeamTest, ClosesTheRoomAtItsTimeWhenItsWindowIsClosed) {
  CreateRoom();
  App_Panel::Instance().CloseWindow(WindowID_MyRoomTip);
  // A room ends after 30 minutes.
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
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_THAT(ServiceLog::Take(), Contains("voice LeaveChannelAll"));
}

TEST_F(TeamTest, AcceptsRefusesAndDropsInvitations) {
  CreateTeamRoom(server, ming);
  Rooms().SendQueryCurrentRoomReq();  // the server learns which player this connection belongs to
  RunSeconds(0.5);
  const auto receiveInvitation = [&] {
    InviteToRoom(server, ming, own);
    RunSeconds(0.5);
  };
  receiveInvitation();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, "冒险模式组队邀请"}));  // "invites you to an adventure"
  hand.Press(refuse);
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
  constexpr double invitationIsOver = 21;  // an invitation ends after 20 s
  receiveInvitation();
  RunSeconds(invitationIsOver);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp_NotifyInvite));
  receiveInvitation();
  App_Panel::Instance().CloseWindow(WindowID_TeamUp_NotifyInvite);
  RunSeconds(invitationIsOver);
  receiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
}

TEST_F(TeamTest, KeepsAnInvitationInFrontOfWindowsThatOpenByThemselves) {
  CreateRoom();
  CreateTeamRoom(server, ming);
  Rooms().LeaveRoom();  // 1 s after the player has left his room, the list of rooms opens by itself
  RunSeconds(0.3);
  InviteToRoom(server, ming, own);
  RunSeconds(2);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(WindowID_TeamUp));
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName, leaveRoom}));
}

TEST_F(TeamTest, ShowsAnInvitationAfterTheRunIfItHasNotEnded) {
  const auto isInvitationShown = [] { return App_Panel::Instance().IsWindowOpened(WindowID_TeamUp_NotifyInvite); };
  const auto startRun = [&] {
    EnterBattleAlone();
    RunSeconds(0.5);
  };
  // The run takes longer than the 20 s of the invitation.
  EnterVisibleTown();
  startRun();
  ReceiveInvitation();
  EXPECT_FALSE(isInvitationShown());
  RunSeconds(21);
  player.EnterTown();
  RunSeconds(4);
  EXPECT_FALSE(isInvitationShown());

  // The invitation comes in each of the frames in which the town loads.
  bool isTownLoading = true;
  for (int frames = 0; isTownLoading; ++frames) {
    SCOPED_TRACE(frames);
    startRun();
    CGameBoot::Instance()->EnterToLobby();
    RunFrames(frames);
    isTownLoading = CGameBoot::Instance()->IsSwitching();
    ReceiveInvitation();
    RunSeconds(4);
    hand.Press(refuse);
    RunSeconds(1);
  }

  // The same friend invites the player three times, each time into another room. The last invitation counts.
  startRun();
  ReceiveInvitation();
  RunSeconds(10);
  ReceiveInvitation();
  RunSeconds(5);
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::SceneState != ESceneState::Lobby) RunFrame();
  ASSERT_TRUE(CGameBoot::Instance()->IsSwitching());
  const auto room = ReceiveInvitation();  // the third one, while the town loads
  player.EnterTown();
  RunSeconds(4);
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_EQ(room->vecMemInfo.size(), 2u);
}

TEST_F(TeamTest, OffersToInviteAFriendWhoHasComeOnLineSinceTheLogin) {
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(0.5);
  server.Account(ming).client = server.Account(own).client;  // the friend is online
  CreateRoom();
  hand.Press(friendsTab);
  EXPECT_THAT(hand.ReadScreen(), Contains(invite));
}

TEST_F(TeamTest, ShowsAWaitingRewardWhenThePlayerAcceptsAnInvitation) {
  EnterVisibleTown();
  const auto bread = ::Make<TItemInfo>();
  bread->iItemId = 30101;
  NPCTask_Module::GetModule().GetModuleData().AwardItemList = {bread};  // the reward of a task
  App_Panel::Instance().ShowWindow(WindowID_NpcKnowPanel);
  App_Panel::Instance().ShowWindow(WindowID_NpcAwardPanel);
  ReceiveInvitation();
  Rooms().AcceptInvitation(ming);
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(hand.ReadScreen(), Contains("面包"));  // bread
}

TEST_F(TeamTest, ShowsMembersInTheTownWhoCameWhileThePlayerWasOffLine) {
  EnterVisibleTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  const auto room = ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(2);
  const auto isInTown = [](int64_t uin) { return WorldMgr::Get()->GetPlayerByUin(uin) != nullptr; };
  EXPECT_TRUE(isInTown(ming));
  // Hua takes Ming's place, and the client gets no notification.
  const auto another = MakeMember(hua);
  another->stPlayingInfo = room->vecMemInfo[0]->stPlayingInfo;
  room->vecMemInfo[0] = another;
  Rooms().SendQueryCurrentRoomReq();  // as after each login
  RunSeconds(3);
  EXPECT_FALSE(isInTown(ming));
  EXPECT_TRUE(isInTown(hua));
}

TEST_F(TeamTest, KeepsTheRoomsWindowWhenThePlayerIsBackAtOnce) {
  CreateRoom();
  const auto removal = ::Make<TMsgNotifyPVPMatchTempTeam>();
  removal->stRoomMemInfo = MakeMember(own);
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *removal);
  RunSeconds(0.3);
  EXPECT_THAT(hand.ReadScreen(), Contains("您已离开队伍"));  // "you have left the team"
  Rooms().SendQueryCurrentRoomReq();                         // for the server, the player is still in the room
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({ownName, leaveRoom}));
}

TEST_F(TeamTest, FindsTheRoomWhenTheReplyToJoiningWasLost) {
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
            [&](LobbyClient&, const TMsgReqPvpMatchAddTempTeam&) { CreateTeamRoom(server, own); });
  CreateRoom();
  EXPECT_FALSE(Rooms().IsInTeam());
  constexpr double untilRefresh = 17;  // after 15 s without a reply, the client requests the player's room
  RunSeconds(untilRefresh);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({ownName, leaveRoom}));

  hand.Press(leaveRoom);
  hand.Press(ok);
  RunSeconds(1);
  const auto room = ReceiveInvitation();
  server.On(E_MSG_ID_ACCEPT_JOIN_ROOM,
            [&](LobbyClient&, const TMsgReqAcceptJoinRoom&) { room->vecMemInfo.push_back(MakeMember(own)); });
  hand.Press(accept);
  RunSeconds(untilRefresh);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, leaveRoom}));
}

// Otherwise, when the captain starts the battle, the player would be taken out of his run.
TEST_F(TeamTest, LeavesTheRoomWhenTheReplyComesDuringARun) {
  EnterVisibleTown();
  Weak<LobbyClient> waitingClient;
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
            [&](LobbyClient& client, const TMsgReqPvpMatchAddTempTeam&) { waitingClient = &client; });
  CreateRoom();
  EnterBattleAlone();
  const auto reply = ::Make<TMsgResPvpMatchAddTempTeam>();
  reply->stMatchRoomInfo = CreateTeamRoom(server, own);
  waitingClient->SendReply(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, reply);
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
  EXPECT_TRUE(reply->stMatchRoomInfo->vecMemInfo.empty());

  // The same happens if the client only finds out later that the player is in a room.
  const auto unknownRoom = CreateTeamRoom(server, own);
  Rooms().SendQueryCurrentRoomReq();
  RunSeconds(1);
  EXPECT_TRUE(unknownRoom->vecMemInfo.empty());

  // If the server refuses to let him leave, the client doesn't try again.
  int refusals = 0;
  server.On(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, [&](LobbyClient& client, const TMsgReqCancelPVPMatchTempTeam&) {
    ++refusals;
    client.Refuse(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, E_SVR_RET_PVP_SYS_ERR);
  });
  CreateTeamRoom(server, own);
  Rooms().SendQueryCurrentRoomReq();
  RunSeconds(5);
  EXPECT_EQ(refusals, 1);
}

TEST_F(TeamTest, DoesNotStartARunAfterThePlayerHasAcceptedAnInvitation) {
  EnterVisibleTown();
  for (const bool accepts : {true, false}) {
    ReceiveInvitation();
    Rooms().SendAcceptJoinRoomReq(accepts, ming);
    Rooms().StartSoloRun();
    EXPECT_EQ(CGameBoot::Instance()->IsSwitching(), !accepts);  // a player who has refused can play alone
    RunSeconds(1);
    EXPECT_EQ(Rooms().IsInTeam(), accepts);
    Rooms().LeaveRoom();
    RunSeconds(1);
  }
}

TEST_F(TeamTest, ShowsTheRoomInTheTownWhenTheServerDidNotLetThePlayerLeave) {
  EnterVisibleTown();
  ReceiveInvitation();
  server.RefuseNext(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, E_SVR_RET_PVP_SYS_ERR);
  Rooms().AcceptInvitation(ming);  // the reply comes when the player is in a run, so he wants to leave again
  EnterBattleAlone();
  RunSeconds(1);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
  player.EnterTown();
  RunSeconds(4);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(WindowID_MyRoomTip));
}
