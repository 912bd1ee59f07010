#include <gmock/gmock.h>

#include "app/battle_server.h"
#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "lobby/services/service_log.h"
#include "lobby/team/battle_module.h"
#include "net/game_udp_client.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "proto/account.h"
#include "proto/battle_end.h"
#include "proto/battle_items.h"
#include "proto/frame_sync.h"
#include "proto/single_play.h"
#include "proto/weapon.h"
#include "proto/zone.h"
#include "run/leave_battle.h"
#include "shell/app/game_boot.h"
#include "shell/do.h"
#include "shell/events/network.h"
#include "shell/nodes/bridge_listener.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum E_MSG_ID;

namespace {

constexpr int64_t captain = 500, own = 501;     // the accounts of the team's members
constexpr int captainsPlace = 1, ownPlace = 2;  // their places (cMemPos) in the battle's room
constexpr uint8_t firstGoneStatus = 5;          // from this status on, a member is out of the battle
constexpr const char* addressWithoutPort = "nowhere";

// The messages of the battle server that the client has passed to the battle, since the test cleared the list.
std::vector<E_MSG_ID> receivedByLogic;

struct LogicCoreNode : BridgeListener<X2LBridge> {
  LogicCoreNode() : BridgeListener{ConsumingHandlers<OnRecv>()} {}
  static void OnRecv(const MLEvent_OnRecvUdpSyncData& evt) { receivedByLogic.push_back(evt.msg_id); }
};

// The whole client with a lobby server and a battle server, but without a world. A room or a match has a number
// ("seed") by which the test recognises it.
struct TeamBattle : testing::TestWithParam<eDemoThreadMode> {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  LobbyServer lobby;
  std::unique_ptr<BattleServer> battle = std::make_unique<BattleServer>();
  bool isSilent = false;      // the battle server sends no signs of life
  int64_t nextKeepAlive = 0;  // when it sends the next sign of life, monotonic ns

  TeamBattle() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = GetParam();
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    LoadSampleGame();
    RegisterScenes();
    // Takes the place of the world.
    LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<LogicCoreNode>(); };
    lobby.On(E_MSG_ID_UPDATE_WEAPON_SLOT, [](LobbyClient&, const TMsgReqUpdateWeaponSlot&) {});  // sent by each battle
    lobby.On(E_MSG_ID_RES_DOWNLOAD, [](LobbyClient& client, const TMsgReqResDownload&) {  // sent before each login
      client.SendReply(E_MSG_ID_RES_DOWNLOAD, Make<TMsgResResDownload>());
    });
    lobby.On(E_MSG_ID_HELLO,
             [](LobbyClient& client, const TMsgReqHello&) { client.SendReply(E_MSG_ID_HELLO, Make<TMsgResHello>()); });
    BootWithoutLogin([this] { RunFrame(); });
    RunFrame();
    RecordFailures();
    Login_Module::Uin = own;
    receivedByLogic.clear();
    CGameBoot::Instance()->EnterToLobby();
    NetWorkMgr::Instance()->ConnectedToServer();
    RunUntil([&] {
      return lobby.connectionCount == 1 && NetWorkMgr::IsConnected() && !CGameBoot::Instance()->IsSwitching();
    });
  }
  ~TeamBattle() override {
    Engine::Quit();
    ServiceLog::Take();
    Battle_Module::GetModule().Reset();
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Login_Module::Uin = 0;
    Clock::Set(nullptr);
  }

  void RunFrame(double seconds = 0.016) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    Engine::RunFrame();
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
    lobby.Poll();
    if (!battle) return;
    battle->Poll();
    if (!battle->HasClient() || clock.MonotonicNs() < nextKeepAlive) return;
    nextKeepAlive = clock.MonotonicNs() + 1'000'000'000;
    const std::string timestamp = BattleServer::Number(1, 8);  // any number of 8 bytes
    if (!isSilent) battle->SendControl(battle->Client(), eRUDP_SC_KEEPALIVE, timestamp);
  }
  void RunSeconds(double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.05) RunFrame(0.05);
  }
  template <class Condition>
  bool RunUntil(Condition condition) {
    return WaitFor(condition, [this] { RunFrame(0.001), SleepBriefly(); });
  }
  std::vector<E_MSG_ID> TakeSent() {  // the client's messages to the battle server since the last call
    std::vector<E_MSG_ID> ids;
    if (battle->HasClient()) {
      for (const auto& message : std::exchange(battle->Client().received, {})) ids.push_back(message.id);
    }
    return ids;
  }
  template <class Record>
  void SendFromBattleServer(E_MSG_ID id, const Ref<Record>& record) {
    battle->Send(battle->Client(), id, record->Encoded());
    RunSeconds(0.2);
  }

  // The lobby server calls the player to a battle.
  void StartMatch() {
    constexpr int unusedPort = 9;
    StartMatchAt("127.0.0.1:" + std::to_string(battle ? battle->Port() : unusedPort));
  }
  void StartMatchAt(const std::string& address) {
    const auto start = Make<TNotifyPvpMatchStart>();
    start->lRoomID = 31;  // any number
    start->sPvpUrl = address;
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_PVP_MATCH_START, *start));
    const Ref before = Battle_Module::GetModule().match;
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::GetModule().match != before; }));
  }
  static Ref<TMsgResPVPEnterRoom> MakeBattleRoom(int seed) {
    auto room = Make<TMsgResPVPEnterRoom>();
    room->Seed = seed;
    for (const auto& [uin, place] : {std::pair(captain, captainsPlace), {own, ownPlace}}) {
      room->PVPRoomMemInfo.push_back(Make<TOnePVPRoomMemInfo>());
      room->PVPRoomMemInfo.back()->lMemGid = uin;
      room->PVPRoomMemInfo.back()->cMemPos = uint8_t(place);
    }
    return room;
  }
  static Ref<TNotifyPVPKickOff> MakeKickOff(int place) {  // the member at this place is out of the battle
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = uint8_t(place);
    return notice;
  }
  static Ref<TMsgResPVPEnterRoom> MakeRefusal() {  // of the request to enter the battle's room
    const auto refusal = Make<TMsgResPVPEnterRoom>();
    refusal->iRet = 1;  // any error code
    return refusal;
  }
  static Ref<TMsgResGetMemberInfoBatch> MakeProfiles(std::initializer_list<int64_t> members) {
    auto profiles = Make<TMsgResGetMemberInfoBatch>();
    for (const int64_t uin : members) {
      profiles->vecMemberInfo.push_back(Make<TMemberInfo>());
      profiles->vecMemberInfo.back()->uUin = uin;
    }
    return profiles;
  }
  void SendProfiles() {  // of both members, from the lobby server
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({captain, own})));
  }
  void SendFrame(int number) {
    const auto frames = Make<TNotifySync>();
    frames->OneGroupFrameData = {Make<TOneGroupFrameData>()};
    frames->OneGroupFrameData[0]->FrameID = number;
    SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_SYNC, frames);
  }
  void WaitForConnection() { RunSeconds(2.2); }  // after 2 s, the client looks if it is connected, and enters the room
  // A new match, up to the request for the members' profiles.
  void EnterRoom(int seed) {
    StartMatch();
    WaitForConnection();
    ASSERT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    lobby.TakeUnhandled();
    SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(seed));
    WaitForProfilesRequest();
  }
  void WaitForProfilesRequest() {  // skips older requests
    const auto isBatch = [](const auto& request) { return request->iMsgID == int(E_MSG_ID_GET_MEMBER_INFO_BATCH); };
    ASSERT_TRUE(RunUntil([&] { return std::ranges::any_of(lobby.TakeUnhandled(), isBatch); }));
  }
  void WaitForScene() {
    ASSERT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
  }
  void EnterBattle() {  // the profiles come, and the battle loads
    SendProfiles();
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode(); }));
    WaitForScene();
    RunSeconds(0.2);
  }
  void EnterTown() {
    CGameBoot::Instance()->EnterToLobby();
    WaitForScene();
  }
  static bool IsQuestionShown() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); }
  void PressOk() {
    Hand([this] { RunFrame(); }).Press("确定");  // OK
  }
};

INSTANTIATE_TEST_SUITE_P(ThreadModes, TeamBattle, testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::L_M_N));

TEST_P(TeamBattle, LeadsFromTheMatchToTheEndOfTheBattle) {
  EnterRoom(-7);
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(8));  // a second reply changes nothing
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, -7);
  EXPECT_THAT(lobby.TakeUnhandled(), IsEmpty());
  EXPECT_EQ(Battle_Module::GetModule().GetMemPos(), ownPlace);
  EXPECT_EQ(Battle_Module::GetModule().GetCaptainUin(), captain);
  EnterBattle();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_POP_LOADING_PROGRESS));
  EXPECT_THAT(lobby.TakeUnhandled(), IsEmpty());  // the start of a battle without a team isn't reported

  // The report of 100 % is repeated every 2 s until the start.
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  RunSeconds(4.2);
  EXPECT_EQ(TakeSent().size(), 3u);
  // When all devices have loaded the battle (StartFlag), the client reports that it is ready.
  const auto loaded = Make<TNotifyPopLoadingProgress>();
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, loaded);
  EXPECT_THAT(TakeSent(), IsEmpty());
  loaded->StartFlag = 1;
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, loaded);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_READY));
  // The battle gets each member's status, but only after the start, which counts once.
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, Make<TNotifyPVPPlayerStatus>());
  for (int twice = 0; twice < 2; ++twice) SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, Make<TNotifyPVPPlayerStatus>());
  EXPECT_THAT(std::exchange(receivedByLogic, {}),
              ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS));
  RunSeconds(5);
  EXPECT_EQ(TakeSent().size(), 1u);  // the next report of 100 % was already due; no more follow

  // Frames of the server, and an input of the player.
  for (const int frame : {0, 0, 12, 12, 13}) SendFrame(frame);
  EXPECT_EQ(std::exchange(receivedByLogic, {}).size(), 4u);  // frame 12 counts once, and frame 0 each time
  const auto input = Make<TFrameOnePlayerInput>();
  input->FrameID = 14;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_UDP_ID_REQ_SYNC, input);
  RunSeconds(0.2);
  ASSERT_EQ(battle->Client().received.size(), 1u);
  const auto sync = Make<TMsgReqSync>();
  sync->ReadFrom(battle->Client().received[0].record);
  EXPECT_EQ(sync->iFrameID, 14);
  EXPECT_EQ(sync->MemPos, ownPlace);
  TakeSent();

  // The end.
  Battle_Module::GetModule().SendGameOver(true);
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_FINISH));
  SendFromBattleServer(E_MSG_UDP_ID_PVP_FINISH, Make<TMsgResFinishPVP>());
  EXPECT_TRUE(battle->Client().isClosed);
  EXPECT_FALSE(GameUdpClient::Get());
  EnterTown();
  EXPECT_FALSE(Battle_Module::IsTeamMode());
  EXPECT_FALSE(BattleContext::Get().room);
}

// Its frames have the same numbers as those of the first battle.
TEST_P(TeamBattle, AcceptsAllFramesOfTheSecondBattle) {
  for (int match = 1; match <= 2; ++match) {
    battle = std::make_unique<BattleServer>();
    EnterRoom(match);
    EnterBattle();
    SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
    receivedByLogic.clear();
    for (const int frame : {0, 1, 2}) SendFrame(frame);
    EXPECT_EQ(receivedByLogic.size(), 3u);
  }
}

// Otherwise the member would still be in the battle on devices that load it later.
TEST_P(TeamBattle, AppliesAKickOffBeforeTheStartWhenTheBattleStarts) {
  EnterRoom(1);
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(captainsPlace));
  EnterBattle();
  const auto gone = Make<TNotifyPVPPlayerStatus>();  // this status means the same
  gone->MemPos = captainsPlace, gone->Status = firstGoneStatus;
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, gone);
  EXPECT_THAT(receivedByLogic, IsEmpty());
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF,
                                           E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
  EnterTown();

  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  EnterBattle();
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(ownPlace));
  EXPECT_TRUE(IsQuestionShown());
}

// The client has confirmed the message, so the battle server doesn't repeat it.
TEST_P(TeamBattle, AppliesAKickOffThatComesInTheTownsLastFrame) {
  EnterRoom(1);
  SendProfiles();
  ASSERT_TRUE(RunUntil([] { return Battle_Module::GetModule().match->stage == TeamMatch::Stage::LoadingScene; }));
  const auto notice = MakeKickOff(captainsPlace);
  X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF), .msgBody = notice});
  Engine::RunFrame();
  EXPECT_FALSE(X2MBridge::IsValid());  // the town has ended
  ASSERT_TRUE(RunUntil([] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

// The end of a run closes the connection. So the client has to enter the room again, on a new connection.
TEST_P(TeamBattle, EntersTheRoomAgainWhenTheReplyComesWhileARunEnds) {
  // isLeftInHandler: the player leaves the run in an event handler, as in the pause window.
  for (const bool isLeftInHandler : {false, true}) {
    CGameBoot::Instance()->EnterToBattle();  // without a team
    WaitForScene();
    StartMatch();
    WaitForConnection();
    ASSERT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    if (isLeftInHandler) DoOnMainCore(LeaveBattle);
    X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_PVP_ENTER_ROOM), .msgBody = MakeBattleRoom(1)});
    if (!isLeftInHandler) LeaveBattle();
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(5.2);  // 3 s until the client connects again, and 2 s until it enters the room
    EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  }
}

TEST_P(TeamBattle, ForgetsAMatchThatNeverStarted) {
  EnterRoom(1);                               // the members' profiles never come
  battle = std::make_unique<BattleServer>();  // each match has a server of its own
  EnterRoom(2);
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, 2);

  // A run without a team isn't affected either.
  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  EXPECT_FALSE(BattleContext::Get().room);
  EXPECT_EQ(BattleContext::Get().TeamCount(), 1);
  std::vector<Ref<TCSPackage>> reports;  // to the lobby server
  ASSERT_TRUE(RunUntil([&] { return !(reports = lobby.TakeUnhandled()).empty(); }));
  EXPECT_EQ(reports[0]->iMsgID, int(E_MSG_ID_SINGLE_PLAY_START));

  battleStatus.stage = 2, battleStatus.layer = 3;
  battleStatus.aliveTime = (FP(957) / 10).raw;  // 95.7 s, of which the report has the whole seconds
  Battle_Module::GetModule().SendGameOver(false);
  ASSERT_TRUE(RunUntil([&] { return !(reports = lobby.TakeUnhandled()).empty(); }));
  const auto report = Make<TMsgReqSinglePlayFinish>();
  report->ReadFrom({reinterpret_cast<const char*>(reports[0]->vecMsgBody.data()), reports[0]->vecMsgBody.size()});
  EXPECT_EQ(report->GetString(), "\tiMapID: 0\n\tiChapterID: 2\n\tiSectionID: 3\n\tbWin: F\n\tlBattleTime: 95\n");
}

// Without one of the profiles, this device would compute another battle than the others.
TEST_P(TeamBattle, StartsOnlyWithTheProfilesOfAllMembers) {
  EnterRoom(1);
  constexpr int64_t stranger = 502;
  const auto refusal = MakeProfiles({captain, own});
  refusal->iRet = 1;
  const Ref<TMsgResGetMemberInfoBatch> noReply;
  for (const auto& reply : {refusal, MakeProfiles({own, stranger}), noReply}) {
    if (reply)
      lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *reply));
    else
      RunSeconds(15.1);  // until the request is overdue
    ASSERT_TRUE(RunUntil([] { return !ProtoController::IsPending(E_MSG_ID_GET_MEMBER_INFO_BATCH); }));
    ASSERT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::RequestingProfiles);
    RunSeconds(3);
    WaitForProfilesRequest();  // after 3 s, the client tries again
  }
  EnterBattle();
  EnterTown();

  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  RunSeconds(30.5);  // it gives up after 30 s
  EXPECT_TRUE(battle->Client().isClosed);
  EXPECT_FALSE(CGameBoot::IsBattleState());
}

TEST_P(TeamBattle, LeavesTheMatchWhenTheLobbyCannotBeReached) {
  EnterRoom(1);
  lobby.Close();
  RunSeconds(33);  // longer than the 30 s that a match waits for the members' profiles
  EXPECT_TRUE(battle->Client().isClosed);
}

// Before the battle has loaded.
TEST_P(TeamBattle, EntersTheRoomAgainWhenItsConnectionIsLostOrThePlayerIsOut) {
  const auto isOver = [] { return Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over; };
  const auto fallSilent = [&] { isSilent = true, RunSeconds(9), isSilent = false; };  // 8 s count as a lost connection
  const auto closeConnection = [&] { battle->SendControl(battle->Client(), eRUDP_SC_FIN2); };
  const auto putPlayerOut = [&] { SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(ownPlace)); };
  for (const auto& cause : std::initializer_list<std::function<void()>>{fallSilent, closeConnection, putPlayerOut}) {
    EnterRoom(1);
    cause();
    WaitForConnection();
    EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeRefusal());
    EXPECT_TRUE(isOver());
    battle = std::make_unique<BattleServer>();
  }
  // The server may also let the player in again.
  EnterRoom(2);
  putPlayerOut();
  WaitForConnection();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(2));
  for (int earlierRequest = 0; earlierRequest < 3; ++earlierRequest) SendProfiles();
  EnterBattle();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic,
              ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START));  // the old notification doesn't apply any more
}

TEST_P(TeamBattle, TellsThePlayerWhenTheConnectionIsLostWhileTheBattleLoads) {
  for (const bool isPutOut : {false, true}) {  // false: the server closes the connection
    EnterRoom(1);
    TeamMatch& match = *Battle_Module::GetModule().match;
    SendProfiles();
    ASSERT_TRUE(RunUntil([&] { return match.stage == TeamMatch::Stage::LoadingScene; }));
    isPutOut ? match.OnKickOff(MakeKickOff(ownPlace)) : battle->SendControl(battle->Client(), eRUDP_SC_FIN2);
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(0.2);
    EXPECT_TRUE(IsQuestionShown());
    EnterTown();
    battle = std::make_unique<BattleServer>();
  }
}

// Otherwise the client would wait for a battle, and ignore changes of the player's room in the lobby.
TEST_P(TeamBattle, GivesUpWhenTheServersAddressIsInvalid) {
  StartMatchAt(addressWithoutPort);
  EXPECT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over);
}

TEST_P(TeamBattle, LeavesTheMatchWhenTheRoomIsRefused) {
  StartMatch();
  WaitForConnection();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeRefusal());
  EXPECT_TRUE(battle->Client().isClosed);
  // The server's silence doesn't count as a lost battle any more.
  battle = nullptr;
  RunSeconds(10);
  EXPECT_FALSE(IsQuestionShown());
}

TEST_P(TeamBattle, DoesNotReportTheProgressOfTheLastBattleInTheNextRoom) {
  EnterRoom(1);
  EnterBattle();
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  EnterTown();
  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  RunSeconds(5);
  EXPECT_THAT(TakeSent(), IsEmpty());
}

// Neither messages nor the silence of its server have an effect, in whichever stage the player has left the match.
TEST_P(TeamBattle, IgnoresTheBattleServerAfterThePlayerHasLeft) {
  const auto expectNoQuestion = [&] {
    WaitForScene();
    battle = nullptr;
    RunSeconds(10);
    EXPECT_FALSE(IsQuestionShown());
    battle = std::make_unique<BattleServer>();
  };
  // While the client connects.
  StartMatch();
  RunSeconds(1);
  CGameBoot::Instance()->EnterToBattle();  // without a team
  expectNoQuestion();
  // While it waits for the members' profiles.
  for (const auto leave : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle}) {
    EnterRoom(1);
    ((*CGameBoot::Instance()).*leave)({});
    SendProfiles();
    expectNoQuestion();
  }
  // While the other devices load the battle.
  EnterRoom(3);
  EnterBattle();
  CGameBoot::Instance()->EnterToLobby();
  expectNoQuestion();
  // During the battle.
  EnterRoom(4);
  EnterBattle();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  Login_Module::GetModule().LogOut();
  ASSERT_TRUE(RunUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); }));
  PressOk();  // closes the message about the log-out
  expectNoQuestion();
}

TEST_P(TeamBattle, AsksThePlayerWhenTheBattleServerCannotBeReached) {
  battle = nullptr;
  StartMatchAt(addressWithoutPort);
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 0);
  StartMatch();
  // The sixth attempt begins after 10 s.
  RunSeconds(9);
  EXPECT_FALSE(IsQuestionShown());
  RunSeconds(2);
  EXPECT_TRUE(IsQuestionShown());
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 6);
  PressOk();
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 1);
  RunSeconds(11);
  EXPECT_TRUE(IsQuestionShown());
  battle = std::make_unique<BattleServer>();
  StartMatch();  // the next match closes the question
  EXPECT_FALSE(IsQuestionShown());
  WaitForConnection();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
}

// The connection works, but the server doesn't reply to the request for the room.
TEST_P(TeamBattle, ConnectsAgainAndThenAsksThePlayerWhenTheRoomGetsNoReply) {
  StartMatch();
  WaitForConnection();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  RunSeconds(5.2);  // 3 s without a reply, and 2 s to connect again
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  EXPECT_EQ(battle->peers.size(), 2u);  // the second request comes on a new connection
  RunSeconds(20);                       // four more times; then the player is asked
  EXPECT_TRUE(IsQuestionShown());
  TakeSent();
  PressOk();
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(3));
  ASSERT_TRUE(Battle_Module::GetModule().match->room);
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, 3);
}

// Messages of the last match's server may be handled late.
TEST_P(TeamBattle, IgnoresMessagesOfAnEarlierMatchsServer) {
  StartMatch();
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(captainsPlace));
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Battle_Module::GetModule().match->room);
  WaitForConnection();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(2));
  ASSERT_TRUE(Battle_Module::GetModule().match->room);
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, 2);
  WaitForProfilesRequest();
  EnterBattle();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START));  // without the old notification
}

// The reply to the first request comes too late, and the client asks again. The notification that follows isn't
// repeated.
TEST_P(TeamBattle, KeepsAKickOffWhenItEntersTheRoomAgain) {
  StartMatch();
  RunSeconds(5.2);  // after 2 s, the client has requested the room, and after 3 more it connects again
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Battle_Module::GetModule().match->room);
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(captainsPlace));
  WaitForConnection();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  WaitForProfilesRequest();
  EnterBattle();
  SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

// The same team may play two matches, and its profiles may change in between.
TEST_P(TeamBattle, IgnoresTheProfilesThatAnEarlierMatchRequested) {
  // The profiles have a number by which the test recognises them.
  const auto sendProfiles = [&](int round) {
    const auto profiles = MakeProfiles({captain, own});
    profiles->vecMemberInfo[0]->aGameData = {Make<TGameData>()};
    profiles->vecMemberInfo[0]->aGameData[0]->iRound = round;
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *profiles));
  };
  const auto receivedRound = [] {  // 0: none have come
    const auto& profiles = Battle_Module::GetModule().match->profiles;
    return profiles ? profiles->vecMemberInfo[0]->aGameData[0]->iRound : 0;
  };
  EnterRoom(1);
  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  sendProfiles(1), sendProfiles(2);
  ASSERT_TRUE(RunUntil([&] { return receivedRound() != 0; }));
  EXPECT_EQ(receivedRound(), 2);
  ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  EnterTown();

  // A lost reply doesn't keep the client waiting until it gives up the match.
  for (int seed : {3, 4}) {
    battle = std::make_unique<BattleServer>();
    EnterRoom(seed);
    RunSeconds(9.2);  // twice this is longer than the 15 s until the first request is overdue
  }
  sendProfiles(4);
  EXPECT_TRUE(RunUntil([&] { return receivedRound() == 4; }));
  ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  EnterTown();

  // Nor does a reply that is lost with an earlier connection to the lobby server.
  battle = std::make_unique<BattleServer>();
  EnterRoom(5);
  lobby.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return lobby.connectionCount == 2 && NetWorkMgr::IsConnected(); }));
  battle = std::make_unique<BattleServer>();
  EnterRoom(6);
  sendProfiles(6);
  EXPECT_TRUE(RunUntil([&] { return receivedRound() == 6; }));
}

}  // namespace
