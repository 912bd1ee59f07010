// Rooms, in which teams gather. The captain of a room starts its battle, which team_battle_test.cpp tests. Some
// messages call the room a temporary team.
#include "app/lobby/team.h"

#include <gmock/gmock.h>

#include "app/lobby/achievement.h"
#include "app/lobby/friend.h"
#include "app/lobby/heroes.h"
#include "app/lobby/npc_task.h"
#include "app/lobby/weapon_rack.h"
#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/friend/friend_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/voice.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;
using enum E_MSG_ID;
using enum PanelType;

namespace {

// The accounts of the player, his friend Ming, and a third player. Ming's number needs more than 32 bits.
constexpr int64_t own = 77, ming = (int64_t(3) << 32) + 88, hua = 99;
constexpr const char *ownName = "小红", *mingsName = "小明", *huasName = "小华";
constexpr const char* leaveFirst = "请先退出当前所在队伍";  // a tip: "leave your team first"

// The texts of the buttons.
constexpr const char *createRoom = "创建队伍", *findRoom = "查找", *search = "搜索", *join = "加入",
                     *privateRoom = "私密", *removeMember = "移出", *leaveRoom = "退出队伍", *addFriend = "加好友",
                     *friendsTab = "好友", *invite = "邀请", *accept = "同意", *refuse = "拒绝", *ok = "确定",
                     *cancel = "取消";

// After each step, the tests wait for 0.5 or 1 s, so that the server can reply, and windows can show the result.
class TeamTest : public LobbyTest {
 protected:
  TeamTest() {
    server.Account(ming).nick = mingsName, server.Account(own).nick = ownName;
    for (const int64_t account : {own, ming}) GiveHero(server.Account(account), heroes::ranger);
    // Without a login, the server learns from the first request who uses this connection. Then it can invite him.
    Rooms().SendQueryCurrentRoomReq();
    RunFrames();
  }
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
  void WaitForTeamBattle() {
    if (!RunUntil(Battle_Module::IsTeamMode)) throw Failure("the team's battle doesn't begin");
  }
  void StartBattleOfRoom() {  // the player is its captain
    Rooms().SendPvpMatchStartReq();
    WaitForTeamBattle();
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
    const auto room = CreateTeamRoom(server, ming);
    InviteToRoom(server, ming, own);
    RunSeconds(0.5);
    return room;
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  static bool IsInTown(int64_t uin) { return WorldMgr::Get()->GetPlayerByUin(uin) != nullptr; }  // a player's hero
};

}  // namespace

TEST_F(TeamTest, FindsAPrivateRoomByItsNumber) {
  for (int i = 0; i < 3; ++i) CreateTeamRoom(server, ming);  // only the last one stays, with the number 3
  TeamRoomOf(server, ming)->iOpenStatus = TeamUp_Module::OPENSTATUS_PVT;
  App_Panel::Instance().ShowWindow(WindowID_TeamUp);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(mingsName)));
  hand.Press(findRoom);
  hand.Type("请输入队伍ID", "3");  // the field for a room's number
  hand.Press(search);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"队伍ID:000003", mingsName}));
}

TEST_F(TeamTest, JoinsARoomUnlessItIsFull) {
  auto& members = CreateTeamRoom(server, ming)->vecMemInfo;
  App_Panel::Instance().ShowWindow(WindowID_TeamUp);
  RunSeconds(1);
  const Ref<TMatchRoomMemInfo> captain = members[0];
  members = {captain, captain, captain, captain};  // four is the most
  hand.Press(join);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains("队伍已满"));  // "the team is full"
  EXPECT_FALSE(Rooms().IsInTeam());
  members = {captain};
  hand.Press(join);
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(WindowID_TeamUp));
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(removeMember)));  // only the captain can do that
}

TEST_F(TeamTest, StartsNoRunAloneUntilThePlayerHasLeftHisRoom) {
  EnterVisibleTown();
  CreateRoom();
  Rooms().StartSoloRun();
  EXPECT_THAT(hand.ReadScreen(), Contains(leaveFirst));
  hand.Press(leaveRoom);
  hand.Press(ok);
  RunSeconds(1);
  EXPECT_FALSE(Rooms().IsInTeam());
  Rooms().StartSoloRun();
  EXPECT_TRUE(CGameBoot::Instance()->IsSwitching());
}

// Some servers have an error in place of an empty reply. The room's record may come with it.
TEST_F(TeamTest, LeavesARoomThatTheServerDoesNotKnowAnyMore) {
  constexpr int noRoom[] = {E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST, E_SVR_RET_PVP_ROOM_NOT_EXIST,
                            E_SVR_RET_MATCH_PLAYER_NOT_FIND,    E_SVR_RET_PVP_NOT_ENTER_BEFORE_NOT_REENTER,
                            E_SVR_RET_PVP_OUT_NOT_REENTER_ROOM, E_SVR_RET_PVP_OFFLINE_TIMEOUT_NOT_REENTER_ROOM};
  int error = 0;
  server.On(E_MSG_ID_QUERY_CURRENT_ROOM, [&](LobbyClient& client, const TMsgReqQueryCurrentRoom&) {
    const auto reply = ::Make<TMsgResQueryCurrentRoom>();
    reply->iRet = error;
    reply->stMatchRoomInfo = TeamRoomOf(server, own);
    client.SendReply(E_MSG_ID_QUERY_CURRENT_ROOM, reply);
  });
  const auto isInRoomAfter = [&](int newError) {
    error = newError;
    Rooms().Refresh();  // as after each login
    RunSeconds(0.5);
    return Rooms().IsInTeam();
  };
  for (const int code : noRoom) {
    SCOPED_TRACE(code);
    CreateRoom();
    EXPECT_TRUE(isInRoomAfter(E_SVR_RET_PVP_SYS_ERR));  // tells nothing about the room
    EXPECT_FALSE(isInRoomAfter(code));
    RunSeconds(1);  // until the list of rooms has opened by itself
  }
}

// The lobby server has this rule. The player loses his connection twice: at first for less than two minutes.
TEST_F(TeamTest, ThePlayerLosesHisPlaceInTheRoomAfterTwoMinutesWithoutAConnection) {
  CreateRoom();
  const auto room = TeamRoomOf(server, own);
  const auto guest = MakeMember(ming);
  room->vecMemInfo.push_back(guest);
  server.DisconnectAll();  // the client connects again
  RunSeconds(100);
  Rooms().SendQueryCurrentRoomReq();  // tells the server that the player is back in time
  RunSeconds(25);                     // 125 s after the loss
  EXPECT_EQ(room->lRoomOwner, own);
  server.Close();  // this time, the client can't connect again
  RunSeconds(119);
  EXPECT_EQ(room->lRoomOwner, own);
  RunSeconds(2);  // 121 s
  EXPECT_EQ(room->lRoomOwner, ming);
  EXPECT_THAT(room->vecMemInfo, ElementsAre(guest));
}

TEST_F(TeamTest, HidesTheButtonToAddAFriendWhenTheMemberHasBecomeOne) {
  ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(addFriend));
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(addFriend)));
}

// The room's list doesn't tell in which zone its members play.
TEST_F(TeamTest, AppliesForTheFriendshipOfAMemberOfAnotherZone) {
  server.Account(ming).zone = 2;
  ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  hand.Press(addFriend);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("已发送请求"));  // "request sent"
  const bool isNewApplication = ApplyForFriend(server, own, ming);
  EXPECT_FALSE(isNewApplication);  // the server has it already
}

// Some servers only search in the player's own zone, or don't search at all.
TEST_F(TeamTest, AppliesForTheFriendshipOfAMemberWhomTheServerDoesNotFind) {
  ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  server.RefuseNext(E_MSG_ID_FIND_USER_BY_UIN, E_SVR_RET_FRIEND_NOT_FOUND);
  hand.Press(addFriend);
  RunSeconds(1);
  const bool isNewApplication = ApplyForFriend(server, own, ming);
  EXPECT_FALSE(isNewApplication);
}

// ReadScreen() leaves out markup that has an effect, so the markup in the name has none.
TEST_F(TeamTest, ShowsMarkupInANameAsItWasTyped) {
  const std::string name = server.Account(ming).nick = "<size=300>";
  const auto countNames = [&] { return std::ranges::count(hand.ReadScreen(), name); };
  MakeFriends(server, own, ming);
  ReceiveInvitation();
  EXPECT_EQ(countNames(), 1);
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_EQ(countNames(), 1);  // in the room
  hand.Press(friendsTab);
  EXPECT_EQ(countNames(), 2);  // also in the list of friends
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

// The next member moves below the finger. If the reply is slow, an impatient player may press again just then.
TEST_F(TeamTest, ADoubleTapRemovesOneMember) {
  CreateRoom();
  auto& members = TeamRoomOf(server, own)->vecMemInfo;
  const Ref<TMatchRoomMemInfo> captain = members[0];
  for (const double maxReplySeconds : {0, 2}) {
    members = {captain, MakeMember(ming, mingsName), MakeMember(hua, huasName)};
    Rooms().SendQueryCurrentRoomReq();
    RunSeconds(1);
    server.quirks.maxReplySeconds = maxReplySeconds;
    hand.Press(removeMember, mingsName);
    const auto isMingGone = [&] { return std::ranges::count(hand.ReadScreen(), mingsName) == 0; };
    EXPECT_TRUE(RunUntil(isMingGone));
    hand.Press(removeMember, huasName);
    server.quirks.maxReplySeconds = 0;
    RunSeconds(2);
    EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
  }
}

TEST_F(TeamTest, StartsTheBattleOfTheRoomForItsCaptain) {
  EnterVisibleTown();
  CreateRoom();
  EXPECT_THAT(hand.ReadScreen(), Contains(friendsTab));  // of the bar in which the player can invite friends
  StartBattleOfRoom();
  EXPECT_FALSE(Rooms().IsInTeam());  // the room ends with the start of its battle
  RunSeconds(5);                     // until the battle is visible
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(friendsTab)));
}

// The captain's battle has all that he has reached in the town, like a run without a team. His two tasks are about a
// person and a cage, which have to be in the battle.
TEST_F(TeamTest, BringsTheCaptainsTasksFavourAndTrophiesIntoTheBattle) {
  constexpr int messageTask = 5, cageTask = 6, cage = 10900, cup = 1, favourLevel = 2;
  PeopleOf(server.Account(own)).npcs[0]->iLvl = favourLevel;
  const int friendOfPlayer = PeopleOf(server.Account(own)).npcs[0]->iNpcID;
  MuseumOf(server.Account(own))->vCupList = {::Make<TCupInfo>()};
  MuseumOf(server.Account(own))->vCupList[0]->iCupID = cup;
  EnterVisibleTown();
  NPCTask_Module& tasks = NPCTask_Module::GetModule();
  constexpr int lastLine = 0;                       // of the talk, which doesn't matter for a new task
  for (const int task : {messageTask, cageTask}) {  // the player accepts the task in a talk
    NPCTask_Module::SetCurNpcID(people::xiaofei, tasks.GetTaskByID(task));
    tasks.FinishTalk(lastLine);
    RunSeconds(0.5);
  }
  CreateRoom();
  StartBattleOfRoom();
  RunSeconds(8);  // until the battle has begun
  for (const int id : {people::traveller, cage}) EXPECT_TRUE(MarlGameViewMgr::Get().FindViewByConfigID(id)) << id;
  Player& hero = *WorldMgr::Get()->EntHost();
  EXPECT_EQ(hero.BattleData().GetNpcFavoLevelById(friendOfPlayer), favourLevel);
  EXPECT_EQ(hero.nMaxCupID, cup);
}

// The server dismisses the room when it calls the members to the battle. So the player isn't in a room any more, even
// if the battle doesn't begin.
TEST_F(TeamTest, RemovesTheRoomWhenItsBattleNeverStarts) {
  EnterVisibleTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  CreateRoom();
  // Ming joins. It is enough here that the client hears of it.
  const auto joins = ::Make<TMsgNotifyPVPMatchTempTeam>();
  constexpr int joined = 1;
  joins->bChangeType = joined;
  joins->lRoomOwner = own;
  joins->lRoomID = TeamRoomOf(server, own)->lRoomID;
  joins->stRoomMemInfo = MakeMember(ming);
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *joins);
  RunSeconds(2);
  EXPECT_TRUE(IsInTown(ming));
  // Without the members' profiles, the client gives up the match after 30 s.
  server.On(E_MSG_ID_GET_MEMBER_INFO_BATCH, [](LobbyClient&, const TMsgReqGetMemberInfoBatch&) {});
  Rooms().SendPvpMatchStartReq();
  RunSeconds(35);  // until the match is over
  EXPECT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over);
  EXPECT_FALSE(IsInTown(ming));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(leaveRoom)));
  EXPECT_FALSE(IsOpen(WindowID_MyRoomTip));
}

// From the call to a battle on, the other devices have the player's profile. So he must not change it in the town.
TEST_F(TeamTest, BlocksTheTownFromTheCallToABattleUntilThePlayerGivesUp) {
  constexpr const char *serverQuestion = "服务器没有响应,请重试",  // "no reply from the server, try again"
      *townQuestion = "加速建造";                                  // "build faster?"
  EnterVisibleTown();
  CreateRoom();
  constexpr const char* noTitle = "";
  const std::function<void()> noAction;
  App_Panel::Instance().ShowCommonPopPanel(noTitle, serverQuestion, noAction);
  App_Panel::Instance().ShowSceneQuestion(noTitle, townQuestion, noAction);  // belongs to the town, and ends with it
  const auto canWalk = [&] {
    const TSVector place = WorldMgr::Get()->EntHost()->Position();
    Input::axes["Horizontal"] = 1;
    RunSeconds(1);
    Input::axes.clear();
    return WorldMgr::Get()->EntHost()->Position() != place;
  };
  EXPECT_TRUE(canWalk());
  const auto start = ::Make<TNotifyPvpMatchStart>();
  start->sPvpUrl = "127.0.0.1:9";  // no server has this address
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_START, *start);
  RunSeconds(1);
  EXPECT_FALSE(canWalk());
  // The question about the server can still be answered, but that of the town is gone, and no button works.
  hand.Press(ok);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(townQuestion)));
  EXPECT_THAT(hand.ReadScreen(), Contains(leaveRoom));
  EXPECT_THROW(hand.Press(leaveRoom), Failure);

  // The same is true when the town loads once more, until the player gives up.
  player.EnterTown();
  ReceiveInvitation();
  RunSeconds(5);
  EXPECT_THAT(hand.ReadScreen(), Contains(accept));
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
  using weapons::pistol, weapons::rifle;
  constexpr int riflesPlace = WeaponPlatform_Module::Slot_1;
  auto& [carried, rack] = server.Account(own).GetData<TownWeapons>();
  carried = {pistol}, rack[riflesPlace] = rifle;
  EnterVisibleTown();
  CreateRoom();
  Rooms().SendPvpMatchStartReq();
  WeaponPlatform_Module::GetModule().SendWeaponPlatPickReq(riflesPlace);  // takes the rifle from the rack
  WaitForTeamBattle();
  RunSeconds(8);  // until the battle has begun
  const auto& weaponsInBattle = WorldMgr::Get()->EntHost()->WeaponComp->WeaponList();
  ASSERT_EQ(weaponsInBattle.size(), 1u);
  EXPECT_EQ(weaponsInBattle[0]->ID, pistol);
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

TEST_F(TeamTest, ANewRoomLastsLongerThanTheOneThatThePlayerHasLeft) {
  const auto passMinutes = [this](int minutes) {
    for (int minute = 0; minute < minutes; ++minute) RunFrame(60);
  };
  CreateRoom();
  passMinutes(10);
  hand.Press(leaveRoom);
  hand.Press(ok);
  RunSeconds(1);
  ASSERT_FALSE(Rooms().IsInTeam());
  CreateRoom();
  passMinutes(25);  // the first room would have ended after 20
  EXPECT_TRUE(Rooms().IsInTeam());
}

TEST_F(TeamTest, EndsTheRoomAfter30MinutesAlsoWithoutItsWindow) {
  CreateRoom();
  App_Panel::Instance().CloseWindow(WindowID_MyRoomTip);  // this window shows the time that is left
  for (int minute = 0; minute < 29; ++minute) RunFrame(60);
  EXPECT_TRUE(Rooms().IsInTeam());
  RunFrame(60), RunFrame(60);
  EXPECT_FALSE(Rooms().IsInTeam());
}

// Each room has a voice channel, which is called by the room's number.
TEST_F(TeamTest, ThePlayerTalksToTheTeamWhoseRoomHeIsIn) {
  constexpr const char* leavesChannel = "voice LeaveChannelAll";
  const auto joinsChannelOf = [](const TMatchRoomInfo& room) {
    return StartsWith(Format("voice JoinChannel {0} {1} ", own, room.lRoomID));
  };
  ServiceLog::Take();
  CreateRoom();
  EXPECT_THAT(ServiceLog::Take(),
              AllOf(Contains(joinsChannelOf(*TeamRoomOf(server, own))), Not(Contains(leavesChannel))));

  // He goes to a friend's room.
  const auto friendsRoom = ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  const auto calls = ServiceLog::Take();
  const auto leaves = std::ranges::find(calls, leavesChannel);
  EXPECT_THAT(std::vector(leaves, calls.end()), Contains(joinsChannelOf(*friendsRoom)));

  // After a lost connection, he is still in the room and in its channel.
  Rooms().Refresh();
  RunSeconds(1);
  EXPECT_THAT(ServiceLog::Take(), Not(Contains(StartsWith("voice"))));
}

// He accepts an invitation. Before the reply, the server reports that Hua has joined this room, too.
TEST_F(TeamTest, EntersTheFriendsRoomAlsoIfANotificationAboutItComesBeforeTheReply) {
  CreateRoom();
  const auto room = ReceiveInvitation();
  const auto joins = ::Make<TMsgNotifyPVPMatchTempTeam>();
  constexpr int joined = 1;
  joins->bChangeType = joined;
  joins->lRoomOwner = ming;
  joins->lRoomID = room->lRoomID;
  joins->stRoomMemInfo = MakeMember(hua, huasName);
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *joins);
  room->vecMemInfo.push_back(joins->stRoomMemInfo);
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, huasName, ownName}));
  EXPECT_THAT(ServiceLog::Take(), Contains(StartsWith(Format("voice JoinChannel {0} {1} ", own, room->lRoomID))));
}

// The microphone is turned on when the player has joined a channel, which is a moment after the window has opened.
TEST_F(TeamTest, ARoomShowsThatTheOthersCanHearThePlayer) {
  const auto showsMicrophoneOn = [] {
    const auto buttons = Node::Find("UIRoot")->GetAllBelow<VoiceOpratePanel>();
    return buttons.at(0)->GetNode().Child("Btn_Microphone/Enable").IsActive();
  };
  CreateRoom();
  EXPECT_TRUE(showsMicrophoneOn());
  ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_TRUE(showsMicrophoneOn());
}

// After a start of the client, the server tells it that the player is still in a room.
TEST_F(TeamTest, ThePlayerTalksToHisTeamAgainAfterARestart) {
  const auto room = CreateTeamRoom(server, own);
  Rooms().Refresh();  // as after each login
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(ServiceLog::Take(), Contains(StartsWith(Format("voice JoinChannel {0} {1} ", own, room->lRoomID))));
}

TEST_F(TeamTest, NobodyHearsAPlayerWhoHasLeftHisRoomAlsoBeforeTheReply) {
  const auto isMuted = SelkoVoiceSdk::MicrophoneState;
  CreateRoom();
  EXPECT_FALSE(isMuted());
  server.quirks.maxReplySeconds = 4;
  hand.Press(leaveRoom);
  hand.Press(ok);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_TRUE(isMuted());
  RunSeconds(4);
  server.quirks.maxReplySeconds = 0;
  CreateRoom();
  EXPECT_FALSE(isMuted());
}

TEST_F(TeamTest, ThePlayerCanSpeakAgainIfHeCouldNotLeaveHisRoom) {
  const auto isMuted = SelkoVoiceSdk::MicrophoneState;
  constexpr E_MSG_ID leaves = E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM;
  const auto tryToLeave = [&](double seconds) {
    hand.Press(leaveRoom);
    hand.Press(ok);
    EXPECT_TRUE(isMuted());
    RunSeconds(seconds);
    EXPECT_THAT(hand.ReadScreen(), Contains(leaveRoom));  // the room's window is open again
  };
  CreateRoom();
  server.RefuseNext(leaves, E_SVR_RET_PVP_SYS_ERR);
  tryToLeave(1);
  EXPECT_FALSE(isMuted());
  server.IgnoreNext(leaves);
  tryToLeave(untilRefreshed);
  EXPECT_FALSE(isMuted());

  SelkoVoiceSdk::staysMuted = true;  // the player has muted his microphone himself
  server.RefuseNext(leaves, E_SVR_RET_PVP_SYS_ERR);
  tryToLeave(1);
  EXPECT_TRUE(isMuted());
  SelkoVoiceSdk::staysMuted = false;
}

// Some servers keep the room until its members have entered the battle.
TEST_F(TeamTest, ThePlayerTalksToHisTeamAfterABattleThatHeCouldNotReach) {
  CreateRoom();
  const auto start = ::Make<TNotifyPvpMatchStart>();
  start->sPvpUrl = "nowhere";
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_START, *start);
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  const auto isMuted = SelkoVoiceSdk::MicrophoneState;
  EXPECT_FALSE(isMuted());
}

TEST_F(TeamTest, AcceptsOrRefusesAnInvitation) {
  for (const bool accepts : {false, true}) {
    ReceiveInvitation();
    EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, "冒险模式组队邀请"}));  // "invites you to an adventure"
    hand.Press(accepts ? accept : refuse);
    RunSeconds(1);
    EXPECT_EQ(Rooms().IsInTeam(), accepts);
  }
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
}

// The next invitation moves below the finger.
TEST_F(TeamTest, ADoubleTapRefusesOneInvitation) {
  server.Account(hua).nick = huasName;
  for (const int64_t inviter : {ming, hua}) {
    CreateTeamRoom(server, inviter);
    InviteToRoom(server, inviter, own);
  }
  RunSeconds(0.5);
  hand.Press(refuse, mingsName);
  hand.Press(refuse, huasName);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains(huasName), Not(Contains(mingsName))));
  hand.Press(refuse, huasName);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(huasName)));
}

TEST_F(TeamTest, KeepsTheLastThreeInvitations) {
  for (int64_t inviter = 1001; inviter <= 1004; ++inviter) {
    server.Account(inviter).nick = std::to_string(inviter);
    CreateTeamRoom(server, inviter);
    InviteToRoom(server, inviter, own);
  }
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), AllOf(IsSupersetOf({"1002", "1003", "1004"}), Not(Contains("1001"))));
}

TEST_F(TeamTest, InvitesTheSameFriendOnlyEveryFiveSeconds) {
  MakeFriends(server, own, ming);
  server.Account(ming).client = server.Account(own).client;  // Ming is online; any connection will do
  int invitations = 0;
  server.On(E_MSG_ID_INVITE_FRIEND_PVP, [&](LobbyClient& client, const TMsgReqInviteFriendPVP&) {
    ++invitations;
    client.SendReply(E_MSG_ID_INVITE_FRIEND_PVP, ::Make<TMsgResInviteFriendPVP>());
  });
  CreateRoom();
  hand.Press(friendsTab);
  for (int press = 0; press < 3; ++press) {
    hand.Press(invite);
    RunSeconds(1);
  }
  EXPECT_EQ(invitations, 1);
  RunSeconds(3);
  hand.Press(invite);
  RunSeconds(0.5);
  EXPECT_EQ(invitations, 2);
}

TEST_F(TeamTest, TellsThePlayerThatHisInvitationWasRefused) {
  constexpr const char* isRefused = "对方拒绝组队邀请";
  const auto answer = ::Make<TNotifyAcceptJoinRoom>();
  for (const bool refuses : {false, true}) {
    answer->Action = refuses;
    server.Push(own, E_MSG_ID_NOTIFY_ACCEPT_JOIN_ROOM, *answer);
    RunSeconds(0.5);
    EXPECT_EQ(std::ranges::count(hand.ReadScreen(), isRefused), refuses ? 1 : 0);
  }
}

TEST_F(TeamTest, EndsAnInvitationAfter20Seconds) {
  ReceiveInvitation();  // this takes 0.5 s
  RunSeconds(19);
  EXPECT_TRUE(IsOpen(WindowID_TeamUp_NotifyInvite));
  App_Panel::Instance().CloseWindow(WindowID_TeamUp_NotifyInvite);  // the invitation also ends without its window
  RunSeconds(1);
  EXPECT_THAT(Rooms().GetModuleData().InviteFriendPVPNotifyList, testing::IsEmpty());
  ReceiveInvitation();
  EXPECT_TRUE(IsOpen(WindowID_TeamUp_NotifyInvite));
  RunSeconds(20);
  EXPECT_FALSE(IsOpen(WindowID_TeamUp_NotifyInvite));
}

TEST_F(TeamTest, KeepsAnInvitationInFrontOfWindowsThatOpenByThemselves) {
  CreateRoom();
  CreateTeamRoom(server, ming);
  Rooms().LeaveRoom();  // 1 s after the player has left his room, the list of rooms opens by itself
  RunSeconds(0.3);
  InviteToRoom(server, ming, own);
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_TeamUp));
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName, leaveRoom}));
}

TEST_F(TeamTest, ShowsNoInvitationThatEndedDuringTheRun) {
  for (const bool hasEnded : {true, false}) {
    SCOPED_TRACE(hasEnded);
    EnterBattleAlone();
    ReceiveInvitation();
    EXPECT_FALSE(IsOpen(WindowID_TeamUp_NotifyInvite));
    if (hasEnded) RunSeconds(21);  // an invitation ends after 20 s
    EnterVisibleTown();
    EXPECT_EQ(IsOpen(WindowID_TeamUp_NotifyInvite), !hasEnded);
  }
}

TEST_F(TeamTest, ShowsAnInvitationThatComesWhileTheTownLoads) {
  EnterVisibleTown();
  bool isTownLoading = true;
  for (int frames = 0; isTownLoading; ++frames) {  // the invitation comes so many frames after the loading began
    SCOPED_TRACE(frames);
    EnterBattleAlone();
    RunSeconds(0.5);
    CGameBoot::Instance()->EnterToLobby();
    RunFrames(frames);
    isTownLoading = CGameBoot::Instance()->IsSwitching();
    ReceiveInvitation();
    RunSeconds(4);  // until the loading window has closed
    EXPECT_TRUE(IsOpen(WindowID_TeamUp_NotifyInvite));
    hand.Press(refuse);
    RunSeconds(1);
  }
}

// As long as the player can't see the invitation, the friend's next one replaces it.
TEST_F(TeamTest, ShowsTheLastInvitationOfAFriendAfterTheRun) {
  EnterVisibleTown();
  EnterBattleAlone();
  ReceiveInvitation();
  RunSeconds(10);
  ReceiveInvitation();
  RunSeconds(5);  // so the first invitation would end before the player accepts one
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::SceneState != ESceneState::Lobby) RunFrame();
  ASSERT_TRUE(CGameBoot::Instance()->IsSwitching());  // the town still loads
  const auto lastRoom = ReceiveInvitation();
  RunSeconds(5);  // until the loading window has closed
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_EQ(TeamRoomOf(server, own), lastRoom);
}

// The player sees an invitation of his friend, who then leaves that room, and invites him to another one.
TEST_F(TeamTest, FollowsAFriendWhoHasChangedHisRoomSinceTheInvitation) {
  ReceiveInvitation();
  RunSeconds(10);
  const auto lastRoom = ReceiveInvitation();
  RunSeconds(15);  // by now, the first invitation would have ended
  hand.Press(accept);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, ownName}));
  EXPECT_EQ(TeamRoomOf(server, own), lastRoom);
}

TEST_F(TeamTest, OffersToInviteAFriendWhoHasComeOnLineSinceTheLogin) {
  MakeFriends(server, own, ming);
  Friend_Module::GetModule().SendGetFriendListReq();
  RunSeconds(0.5);
  server.Account(ming).client = server.Account(own).client;  // Ming is online now; any connection will do
  CreateRoom();
  hand.Press(friendsTab);
  EXPECT_THAT(hand.ReadScreen(), Contains(invite));
}

// A new friend of the town and the reward of a task have a window each. The second one opens when the player closes the
// first one. Here, the room closes both.
TEST_F(TeamTest, ShowsAWaitingRewardWhenThePlayerAcceptsAnInvitation) {
  EnterVisibleTown();
  const auto reward = ::Make<TItemInfo>();
  reward->iItemId = items::bread;
  NPCTask_Module::GetModule().GetModuleData().AwardItemList = {reward};
  App_Panel::Instance().ShowWindow(WindowID_NpcKnowPanel);
  App_Panel::Instance().ShowWindow(WindowID_NpcAwardPanel);
  ReceiveInvitation();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("面包")));  // "bread"
  Rooms().AcceptInvitation(ming);
  RunSeconds(1);
  EXPECT_TRUE(Rooms().IsInTeam());
  EXPECT_THAT(hand.ReadScreen(), Contains("面包"));
}

TEST_F(TeamTest, ShowsMembersInTheTownWhoCameWhileThePlayerWasOffLine) {
  EnterVisibleTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  const auto room = ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(2);
  EXPECT_TRUE(IsInTown(ming));
  // Hua takes Ming's place, and the client gets no notification.
  const auto another = MakeMember(hua);
  another->stPlayingInfo = room->vecMemInfo[0]->stPlayingInfo;  // she has the same hero
  room->vecMemInfo[0] = another;
  Rooms().SendQueryCurrentRoomReq();  // as after each login
  RunSeconds(3);
  EXPECT_FALSE(IsInTown(ming));
  EXPECT_TRUE(IsInTown(hua));
}

// The client gets a notification, or a new list after a lost connection.
TEST_F(TeamTest, ShowsTheNewHeroOfAMemberInTheTown) {
  EnterVisibleTown();
  App_Panel::Instance().ShowWindow(WindowID_Lobby);
  const auto room = ReceiveInvitation();
  hand.Press(accept);
  RunSeconds(2);
  const auto mingsHero = [] { return WorldMgr::Get()->GetPlayerByUin(ming)->IDType; };
  EXPECT_EQ(mingsHero(), heroes::ranger);
  const auto change = ::Make<TMsgNotifyPVPMatchTempTeam>();
  constexpr int changed = 3;
  change->bChangeType = changed;
  change->lRoomOwner = ming;
  change->lRoomID = room->lRoomID;
  change->stRoomMemInfo = MakeMember(ming);
  change->stRoomMemInfo->stPlayingInfo = ::Make<TMatchPlayingInfo>();
  change->stRoomMemInfo->stPlayingInfo->iPlayerID = heroes::knight;
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *change);
  RunSeconds(2);
  EXPECT_EQ(mingsHero(), heroes::knight);
  room->vecMemInfo[0]->stPlayingInfo->iPlayerID = heroes::scout;
  Rooms().SendQueryCurrentRoomReq();  // as after each login
  RunSeconds(2);
  EXPECT_EQ(mingsHero(), heroes::scout);
}

// The server tells the others, but not the player himself.
TEST_F(TeamTest, ShowsThePlayersOwnNewHeroInTheRoom) {
  GiveHero(server.Account(own), heroes::scout);
  RefreshLikeALogin();
  CreateRoom();
  const auto shownHero = [&] { return hand.Find(ownName).Parent()->Child("Avator").Require<Image>().sprite->path; };
  EXPECT_THAT(shownHero(), testing::EndsWith(std::to_string(heroes::ranger)));
  RoleEditing_Module::GetModule().SendSelectRoleReq(heroes::scout);
  RunSeconds(1);
  EXPECT_THAT(shownHero(), testing::EndsWith(std::to_string(heroes::scout)));
  EXPECT_EQ(TeamRoomOf(server, own)->vecMemInfo[0]->stPlayingInfo->iPlayerID, heroes::scout);  // the others see this
}

// For 1 s, the room's window tells a player that he is out. Then it closes, unless he is in a room again.
TEST_F(TeamTest, KeepsTheRoomsWindowWhenThePlayerIsBackAtOnce) {
  CreateRoom();
  const auto removal = ::Make<TMsgNotifyPVPMatchTempTeam>();  // a notification about the player himself: he is out
  removal->stRoomMemInfo = MakeMember(own);
  server.Push(own, E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, *removal);
  RunSeconds(0.3);
  EXPECT_THAT(hand.ReadScreen(), Contains("您已离开队伍"));  // "you have left the team"
  Rooms().SendQueryCurrentRoomReq();                         // for the server, the player is still in the room
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({ownName, leaveRoom}));
}

TEST_F(TeamTest, FindsHisRoomWhenTheReplyDoesNotCome) {
  server.On(E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM,
            [&](LobbyClient&, const TMsgReqPvpMatchAddTempTeam&) { CreateTeamRoom(server, own); });
  CreateRoom();
  EXPECT_FALSE(Rooms().IsInTeam());
  RunSeconds(untilRefreshed);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({ownName, leaveRoom}));

  // The same happens when he joins a friend.
  hand.Press(leaveRoom);
  hand.Press(ok);
  RunSeconds(1);
  const auto room = ReceiveInvitation();
  server.On(E_MSG_ID_ACCEPT_JOIN_ROOM,
            [&](LobbyClient&, const TMsgReqAcceptJoinRoom&) { room->vecMemInfo.push_back(MakeMember(own)); });
  hand.Press(accept);
  RunSeconds(untilRefreshed);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, leaveRoom}));
}

// A player in a run is in no room. Otherwise, he would be taken out of his run when the captain starts the battle.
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
  EXPECT_FALSE(IsOpen(WindowID_MyRoomTip));
  EXPECT_FALSE(TeamRoomOf(server, own));
}

TEST_F(TeamTest, LeavesARoomThatItFindsDuringARun) {
  EnterBattleAlone();
  CreateTeamRoom(server, own);
  Rooms().Refresh();  // as after each login
  RunSeconds(1);
  EXPECT_FALSE(TeamRoomOf(server, own));
}

TEST_F(TeamTest, TriesOnceToLeaveARoomThatItFindsDuringARun) {
  EnterBattleAlone();
  int refusals = 0;
  server.On(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, [&](LobbyClient& client, const TMsgReqCancelPVPMatchTempTeam&) {
    ++refusals;
    client.Refuse(E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, E_SVR_RET_PVP_SYS_ERR);
  });
  CreateTeamRoom(server, own);
  Rooms().Refresh();
  RunSeconds(5);  // time enough for another attempt
  EXPECT_EQ(refusals, 1);
}

// After a lost connection, the client requests the player's room, and enters it again. He leaves it before the reply to
// one of these two requests.
TEST_F(TeamTest, DoesNotReopenARoomThatThePlayerIsLeaving) {
  // This server lets him in again even if he has left.
  server.On(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, [&](LobbyClient& client, const TMsgReqReAddTempTeam&) {
    const auto reply = ::Make<TMsgResReAddTempTeam>();
    reply->stMatchRoomInfo = CreateTeamRoom(server, own);
    client.SendReply(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, reply);
  });
  for (const E_MSG_ID pendingRequest : {E_MSG_ID_QUERY_CURRENT_ROOM, E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM}) {
    SCOPED_TRACE(int(pendingRequest));
    CreateRoom();
    server.quirks.maxReplySeconds = 2;
    Rooms().Refresh();  // as after each login
    while (!ProtoController::IsPending(pendingRequest)) RunFrame();
    hand.Press(leaveRoom);
    hand.Press(ok);
    for (int tenths = 0; tenths < 60; ++tenths) {
      RunSeconds(0.1);
      ASSERT_FALSE(IsOpen(WindowID_MyRoomTip)) << tenths;
    }
    EXPECT_FALSE(TeamRoomOf(server, own));
    server.quirks.maxReplySeconds = 0;
  }
}

// After a lost connection, the client enters the player's room again. The server keeps him there, even if it refuses.
TEST_F(TeamTest, KeepsTheRoomUnlessTheServerSaysThatItIsGone) {
  CreateRoom();
  for (const int errorCode : {E_SVR_RET_TOO_OFTEN, E_SVR_RET_PVP_SYS_ERR, E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST}) {
    SCOPED_TRACE(errorCode);
    server.RefuseNext(E_MSG_ID_PVP_MATCH_READD_TEMP_TEAM, errorCode);
    Rooms().Refresh();  // as after each login
    RunSeconds(1);
    EXPECT_EQ(Rooms().IsInTeam(), errorCode != E_SVR_RET_PVP_MATCH_ROOM_NOT_EXIST);
  }
}

TEST_F(TeamTest, CreatesNoRoomForAPlayerWhoHasJoinedAFriend) {
  const auto friendsRoom = CreateTeamRoom(server, ming);
  App_Panel::Instance().ShowWindow(WindowID_TeamUp);
  RunSeconds(1);
  LoseReplyTo([&] { hand.Press(join); });  // so the list of rooms stays open
  Rooms().Refresh();                       // as after each login
  RunSeconds(1);
  hand.Press(createRoom);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains(leaveFirst));
  EXPECT_EQ(TeamRoomOf(server, own), friendsRoom);
}

// A run that began earlier would have the game's first hero, without stars.
TEST_F(TeamTest, StartsNoRunBeforeThePlayersHeroIsKnown) {
  EnterVisibleTown();
  GiveHero(server.Account(own), heroes::ranger)->nLvl = 3;  // stars
  server.quirks.maxReplySeconds = 4;
  RoleEditing_Module::GetModule().Refresh();  // as after the login
  Rooms().StartSoloRun();
  EXPECT_FALSE(CGameBoot::Instance()->IsSwitching());
  RunSeconds(5);
  RoleEditing_Module::GetModule().Refresh();  // as after a lost connection: the hero is known already
  Rooms().StartSoloRun();
  EXPECT_TRUE(CGameBoot::Instance()->IsSwitching());
  EXPECT_EQ(BattleContext::Get().nLvl, 3);
}

struct TeamLoginTest : LobbyTest {
  TeamLoginTest() : LobbyTest(0) {
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
  }
};

// The player presses the button in each frame. The run begins when the client has logged in again, and has the hero.
TEST_F(TeamLoginTest, StartsNoRunBeforeTheHeroIsKnownIfTheConnectionIsLostAfterTheLogin) {
  Login_Module::GetModule().LogOut();
  RunSeconds(3);
  server.quirks.maxReplySeconds = 4;
  hand.Press(ok);      // closes the message about the log-out
  hand.Press("登录");  // "log in"
  while (!Login_Control::IsLogined || CGameBoot::Instance()->IsSwitching()) RunFrame();
  server.DisconnectAll();
  const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
  ASSERT_FALSE(hero);
  EXPECT_TRUE(RunUntil([] {
    if (!CGameBoot::Instance()->IsSwitching()) TeamUp_Module::GetModule().StartSoloRun();
    return CGameBoot::Instance()->IsSwitching();
  }));
  EXPECT_TRUE(hero);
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
  Rooms().AcceptInvitation(ming);
  // The reply comes in the run, where the player can't be in a room. So the client requests to leave it, which the
  // server refuses.
  EnterBattleAlone();
  RunSeconds(1);
  EXPECT_FALSE(IsOpen(WindowID_MyRoomTip));
  player.EnterTown();
  RunSeconds(4);  // until the loading window has closed
  EXPECT_TRUE(IsOpen(WindowID_MyRoomTip));
}
