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

// The messages of the battle server that the client has passed to the battle, since the test cleared the list.
std::vector<E_MSG_ID> receivedByLogic;

struct Logic : BridgeListener<X2LBridge> {
  Logic() : BridgeListener{Handlers<OnRecv>()} {}
  static bool OnRecv(const MLEvent_OnRecvUdpSyncData& evt) {
    receivedByLogic.push_back(evt.msg_id);
    return true;
  }
};

// The whole client with a lobby server and a battle server, but without a world.
struct TeamBattle : testing::TestWithParam<eDemoThreadMode> {
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  LobbyServer lobby;
  std::unique_ptr<BattleServer> battle = std::make_unique<BattleServer>();
  bool isSilent = false;      // the battle server sends no signs of life
  int64_t nextKeepAlive = 0;  // when it sends the next, monotonic ns

  TeamBattle() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = GetParam();
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    LoadSampleGame();
    RegisterScenes();
    LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<Logic>(); };  // takes the place of the world
    lobby.On(E_MSG_ID_UPDATE_WEAPON_SLOT, [](LobbyClient&, const TMsgReqUpdateWeaponSlot&) {});  // sent by each battle
    lobby.On(E_MSG_ID_RES_DOWNLOAD, [](LobbyClient& client, const TMsgReqResDownload&) {  // sent before each login
      client.SendReply(E_MSG_ID_RES_DOWNLOAD, Make<TMsgResResDownload>());
    });
    lobby.On(E_MSG_ID_HELLO,
             [](LobbyClient& client, const TMsgReqHello&) { client.SendReply(E_MSG_ID_HELLO, Make<TMsgResHello>()); });
    BootWithoutLogin([this] { RunFrame(); });
    RunFrame();
    RecordFailures();
    Login_Module::Uin = 501;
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
    if (!isSilent) battle->SendControl(battle->Client(), eRUDP_SC_KEEPALIVE, BattleServer::Number(1, 8));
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
  // Sends a message of the battle server.
  template <class Record>
  void SendReply(E_MSG_ID id, const Ref<Record>& record) {
    battle->Send(battle->Client(), id, record->Encoded());
    RunSeconds(0.2);
  }

  // The lobby server calls the player to a battle.
  void StartMatch(const std::string& host = "127.0.0.1:") {
    const auto push = Make<TNotifyPvpMatchStart>();
    push->lRoomID = 31;
    push->sPvpUrl = host + std::to_string(battle ? battle->Port() : 9);
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_PVP_MATCH_START, *push));
    const Ref before = Battle_Module::GetModule().match;
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::GetModule().match != before; }));
  }
  // A battle's room with the members 500 and 501, who is this player. The seed tells the test which room it is.
  static Ref<TMsgResPVPEnterRoom> MakeBattleRoom(int seed) {
    auto room = Make<TMsgResPVPEnterRoom>();
    room->Seed = seed;
    for (int64_t uin : {500, 501}) {
      room->PVPRoomMemInfo.push_back(Make<TOnePVPRoomMemInfo>());
      room->PVPRoomMemInfo.back()->lMemGid = uin;
      room->PVPRoomMemInfo.back()->cMemPos = uint8_t(uin - 499);
    }
    return room;
  }
  static Ref<TMsgResGetMemberInfoBatch> MakeProfiles(std::initializer_list<int64_t> members) {
    auto profiles = Make<TMsgResGetMemberInfoBatch>();
    for (const int64_t uin : members) {
      profiles->vecMemberInfo.push_back(Make<TMemberInfo>());
      profiles->vecMemberInfo.back()->uUin = uin;
    }
    return profiles;
  }
  // Up to the request for the members' profiles.
  void EnterRoom(int seed) {
    StartMatch();
    RunSeconds(2.2);
    ASSERT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    lobby.TakeUnhandled();
    SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(seed));
    WaitForProfilesRequest();
  }
  void WaitForProfilesRequest() {  // skips older requests
    const auto isBatch = [](const auto& request) { return request->iMsgID == int(E_MSG_ID_GET_MEMBER_INFO_BATCH); };
    ASSERT_TRUE(RunUntil([&] { return std::ranges::any_of(lobby.TakeUnhandled(), isBatch); }));
  }
  void EnterBattle() {
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({500, 501})));
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode(); }));
    ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(0.2);
  }
};

INSTANTIATE_TEST_SUITE_P(ThreadModes, TeamBattle, testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::L_M_N));

TEST_P(TeamBattle, LeadsFromTheMatchToTheEndOfTheBattle) {
  EnterRoom(-7);
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(8));  // a second reply changes nothing
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, -7);
  EXPECT_THAT(lobby.TakeUnhandled(), IsEmpty());
  EXPECT_EQ(Battle_Module::GetModule().GetMemPos(), 2);
  EXPECT_EQ(Battle_Module::GetModule().GetCaptainUin(), 500);
  EnterBattle();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_POP_LOADING_PROGRESS));
  EXPECT_THAT(lobby.TakeUnhandled(), IsEmpty());  // the start of a battle without a team isn't reported

  // The report of 100 % is repeated until the start.
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  RunSeconds(4.2);
  EXPECT_EQ(TakeSent().size(), 3u);
  const auto loaded = Make<TNotifyPopLoadingProgress>();
  SendReply(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, loaded);
  EXPECT_THAT(TakeSent(), IsEmpty());
  loaded->StartFlag = 1;
  SendReply(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, loaded);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_READY));
  // Before the start, it isn't passed to the battle.
  SendReply(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, Make<TNotifyPVPPlayerStatus>());
  for (int twice = 0; twice < 2; ++twice) SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  SendReply(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, Make<TNotifyPVPPlayerStatus>());
  EXPECT_THAT(std::exchange(receivedByLogic, {}),
              ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS));
  RunSeconds(5);
  EXPECT_EQ(TakeSent().size(), 1u);

  for (const int frame : {0, 0, 12, 12, 13}) {
    const auto push = Make<TNotifySync>();
    push->OneGroupFrameData = {Make<TOneGroupFrameData>()};
    push->OneGroupFrameData[0]->FrameID = frame;
    SendReply(E_MSG_UDP_ID_NOTIFY_SYNC, push);
  }
  EXPECT_EQ(std::exchange(receivedByLogic, {}).size(), 4u);  // frame 12 counts once, and frame 0 each time
  const auto input = Make<TFrameOnePlayerInput>();
  input->FrameID = 14;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_UDP_ID_REQ_SYNC, input);
  RunSeconds(0.2);
  ASSERT_EQ(battle->Client().received.size(), 1u);
  const auto sync = Make<TMsgReqSync>();
  sync->ReadFrom(battle->Client().received[0].record);
  EXPECT_EQ(sync->iFrameID, 14);
  EXPECT_EQ(sync->MemPos, 2);
  TakeSent();

  Battle_Module::GetModule().SendGameOver(true);
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_FINISH));
  SendReply(E_MSG_UDP_ID_PVP_FINISH, Make<TMsgResFinishPVP>());
  EXPECT_TRUE(battle->Client().isClosed);
  EXPECT_FALSE(GameUdpClient::Get());
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));
  EXPECT_FALSE(Battle_Module::IsTeamMode());
  EXPECT_FALSE(BattleContext::Get().room);
}

// Its frame numbers start at 0 again, too.
TEST_P(TeamBattle, AcceptsAllFramesOfTheSecondBattle) {
  for (int match = 1; match <= 2; ++match) {
    battle = std::make_unique<BattleServer>();
    EnterRoom(match);
    EnterBattle();
    SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
    receivedByLogic.clear();
    for (const int frame : {0, 1, 2}) {
      const auto push = Make<TNotifySync>();
      push->OneGroupFrameData = {Make<TOneGroupFrameData>()};
      push->OneGroupFrameData[0]->FrameID = frame;
      SendReply(E_MSG_UDP_ID_NOTIFY_SYNC, push);
    }
    EXPECT_EQ(receivedByLogic.size(), 3u);
  }
}

// Otherwise the member would still be in the battle on devices that load it later.
TEST_P(TeamBattle, AppliesAKickOffBeforeTheStartWhenTheBattleStarts) {
  EnterRoom(1);
  const auto putOut = [&](int place) {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = uint8_t(place);
    SendReply(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, notice);
  };
  putOut(1);
  EnterBattle();
  const auto gone = Make<TNotifyPVPPlayerStatus>();
  gone->MemPos = 1, gone->Status = 5;  // 5: out of the battle
  SendReply(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, gone);
  EXPECT_THAT(receivedByLogic, IsEmpty());
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF,
                                           E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));

  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  EnterBattle();
  putOut(2);  // this player
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
}

// The client has confirmed the message, so the battle server doesn't repeat it.
TEST_P(TeamBattle, AppliesAKickOffThatComesInTheTownsLastFrame) {
  EnterRoom(1);
  lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({500, 501})));
  ASSERT_TRUE(RunUntil([] { return Battle_Module::GetModule().match->stage == TeamMatch::Stage::LoadingScene; }));
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = 1;
  X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF), .msgBody = notice});
  Engine::RunFrame();
  EXPECT_FALSE(X2MBridge::IsValid());  // the town has ended
  ASSERT_TRUE(RunUntil([] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

// The end of a run closes the connection. So the client has to enter the room again, on a new connection.
TEST_P(TeamBattle, EntersTheRoomAgainWhenTheReplyComesWhileARunEnds) {
  // isLeftInHandler: the player leaves the run in an event handler, as in the pause window.
  for (const bool isLeftInHandler : {false, true}) {
    CGameBoot::Instance()->EnterToBattle();  // without a team
    ASSERT_TRUE(RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }));
    StartMatch();
    RunSeconds(2.2);
    ASSERT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    if (isLeftInHandler) DoOnMainCore(LeaveBattle);
    X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_PVP_ENTER_ROOM), .msgBody = MakeBattleRoom(1)});
    if (!isLeftInHandler) LeaveBattle();
    ASSERT_TRUE(RunUntil([] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(5.2);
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
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));
  EXPECT_FALSE(BattleContext::Get().room);
  EXPECT_EQ(BattleContext::Get().TeamCount(), 1);
  std::vector<Ref<TCSPackage>> told;
  ASSERT_TRUE(RunUntil([&] { return !(told = lobby.TakeUnhandled()).empty(); }));
  EXPECT_EQ(told[0]->iMsgID, int(E_MSG_ID_SINGLE_PLAY_START));

  battleStatus.stage = 2, battleStatus.layer = 3;
  battleStatus.aliveTime = (FP(957) / 10).raw;
  Battle_Module::GetModule().SendGameOver(false);
  ASSERT_TRUE(RunUntil([&] { return !(told = lobby.TakeUnhandled()).empty(); }));
  const auto report = Make<TMsgReqSinglePlayFinish>();
  report->ReadFrom({reinterpret_cast<const char*>(told[0]->vecMsgBody.data()), told[0]->vecMsgBody.size()});
  EXPECT_EQ(report->GetString(), "\tiMapID: 0\n\tiChapterID: 2\n\tiSectionID: 3\n\tbWin: F\n\tlBattleTime: 95\n");
}

// Without one of the profiles, this device would compute another battle than the others.
TEST_P(TeamBattle, StartsOnlyWithTheProfilesOfAllMembers) {
  EnterRoom(1);
  const auto refusal = MakeProfiles({500, 501});
  refusal->iRet = 1;
  const Ref<TMsgResGetMemberInfoBatch> none;  // no reply at all
  for (const auto& answer : {refusal, MakeProfiles({501, 502}), none}) {
    if (answer)
      lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *answer));
    else
      RunSeconds(15.1);
    ASSERT_TRUE(RunUntil([] { return !ProtoController::IsPending(E_MSG_ID_GET_MEMBER_INFO_BATCH); }));
    ASSERT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::RequestingProfiles);
    RunSeconds(3);
    WaitForProfilesRequest();  // the client asks again
  }
  EnterBattle();
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));

  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  RunSeconds(30.5);
  EXPECT_TRUE(battle->Client().isClosed);
  EXPECT_FALSE(CGameBoot::IsBattleState());
}

TEST_P(TeamBattle, LeavesTheMatchWhenTheLobbyCannotBeReached) {
  EnterRoom(1);
  lobby.Close();
  RunSeconds(33);
  EXPECT_TRUE(battle->Client().isClosed);
}

// Before the battle has loaded.
TEST_P(TeamBattle, EntersTheRoomAgainWhenItsConnectionIsLostOrThePlayerIsOut) {
  const auto isOver = [] { return Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over; };
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = 2;
  const std::function<void()> ways[] = {[&] { isSilent = true, RunSeconds(9), isSilent = false; },
                                        [&] { battle->SendControl(battle->Client(), eRUDP_SC_FIN2); },
                                        [&] { SendReply(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, notice); }};
  for (const auto& strike : ways) {
    EnterRoom(1);
    strike();
    RunSeconds(2.2);
    EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
    const auto refusal = Make<TMsgResPVPEnterRoom>();
    refusal->iRet = 1;
    SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, refusal);
    EXPECT_TRUE(isOver());
    battle = std::make_unique<BattleServer>();
  }
  EnterRoom(2);
  SendReply(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, notice);
  RunSeconds(2.2);
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(2));  // the server lets the player in again
  for (int earlier = 0; earlier < 3; ++earlier)
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({500, 501})));
  EnterBattle();
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic,
              ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START));  // the old notification doesn't apply any more
}

TEST_P(TeamBattle, TellsThePlayerWhenTheConnectionIsLostWhileTheBattleLoads) {
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = 2;
  for (const bool isPutOut : {false, true}) {
    EnterRoom(1);
    TeamMatch& match = *Battle_Module::GetModule().match;
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({500, 501})));
    ASSERT_TRUE(RunUntil([&] { return match.stage == TeamMatch::Stage::LoadingScene; }));
    isPutOut ? match.OnKickOff(notice) : battle->SendControl(battle->Client(), eRUDP_SC_FIN2);
    ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
    RunSeconds(0.2);
    EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
    CGameBoot::Instance()->EnterToLobby();
    ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));
    battle = std::make_unique<BattleServer>();
  }
}

// Otherwise the client would wait for a battle, and ignore changes of the player's room in the lobby.
TEST_P(TeamBattle, GivesUpWhenTheServersAddressIsInvalid) {
  StartMatch("nowhere");
  EXPECT_TRUE(Battle_Module::GetModule().match->stage == TeamMatch::Stage::Over);
}

TEST_P(TeamBattle, LeavesTheMatchWhenTheRoomIsRefused) {
  StartMatch();
  RunSeconds(2.2);
  const auto refusal = Make<TMsgResPVPEnterRoom>();
  refusal->iRet = 1;
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, refusal);
  EXPECT_TRUE(battle->Client().isClosed);
  battle = nullptr;
  RunSeconds(10);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));  // there is no battle
}

TEST_P(TeamBattle, DoesNotReportTheProgressOfTheLastBattleInTheNextRoom) {
  EnterRoom(1);
  EnterBattle();
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));
  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  RunSeconds(5);
  EXPECT_THAT(TakeSent(), IsEmpty());
}

// In each stage of the match: neither messages nor silence of its server have an effect.
TEST_P(TeamBattle, IgnoresTheBattleServerAfterThePlayerHasLeft) {
  const auto finish = [&] { ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); })); };
  const auto isQuiet = [&] {
    finish();
    battle = nullptr;
    RunSeconds(10);
    EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
    battle = std::make_unique<BattleServer>();
  };
  StartMatch();
  RunSeconds(1);
  CGameBoot::Instance()->EnterToBattle();  // without a team
  isQuiet();
  for (const auto leave : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle}) {
    EnterRoom(1);
    ((*CGameBoot::Instance()).*leave)({});
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *MakeProfiles({500, 501})));
    isQuiet();
  }
  EnterRoom(3);
  EnterBattle();
  CGameBoot::Instance()->EnterToLobby();
  isQuiet();
  EnterRoom(4);
  EnterBattle();
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  Login_Module::GetModule().LogOut();
  ASSERT_TRUE(RunUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); }));
  Hand([this] { RunFrame(); }).Press("确定");  // closes the message about the log-out
  isQuiet();
}

TEST_P(TeamBattle, AsksThePlayerWhenTheBattleServerCannotBeReached) {
  battle = nullptr;
  StartMatch("nowhere");  // an address without a port
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 0);
  StartMatch();
  const auto asks = [] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); };
  RunSeconds(9);
  EXPECT_FALSE(asks());
  RunSeconds(2);
  EXPECT_TRUE(asks());
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 6);
  Hand([this] { RunFrame(); }).Press("确定");
  EXPECT_EQ(Battle_Module::GetModule().match->udpConnectTimes, 1);
  RunSeconds(11);
  EXPECT_TRUE(asks());
  battle = std::make_unique<BattleServer>();
  StartMatch();  // the next match closes the question
  EXPECT_FALSE(asks());
  RunSeconds(2.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
}

// The connection works, but the server doesn't reply to the request for the room.
TEST_P(TeamBattle, ConnectsAgainAndThenAsksThePlayerWhenTheRoomGetsNoReply) {
  StartMatch();
  RunSeconds(2.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  RunSeconds(5.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  EXPECT_EQ(battle->peers.size(), 2u);  // the second request comes on a new connection
  RunSeconds(20);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  TakeSent();
  Hand([this] { RunFrame(); }).Press("确定");
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(3));
  ASSERT_TRUE(Battle_Module::GetModule().match->room);
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, 3);
}

// Messages of the last match's server may be handled late.
TEST_P(TeamBattle, IgnoresMessagesOfAnEarlierMatchsServer) {
  StartMatch();
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = 1;
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, notice);
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Battle_Module::GetModule().match->room);
  RunSeconds(2.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(2));
  ASSERT_TRUE(Battle_Module::GetModule().match->room);
  EXPECT_EQ(Battle_Module::GetModule().match->room->Seed, 2);
  WaitForProfilesRequest();
  EnterBattle();
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START));  // without the old notification
}

// The reply to the first request comes too late, and the client asks again. The notification that follows isn't
// repeated.
TEST_P(TeamBattle, KeepsAKickOffWhenItEntersTheRoomAgain) {
  StartMatch();
  RunSeconds(5.2);
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Battle_Module::GetModule().match->room);
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = 1;
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, notice);
  RunSeconds(2.2);
  SendReply(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  WaitForProfilesRequest();
  EnterBattle();
  SendReply(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>());
  EXPECT_THAT(receivedByLogic, ElementsAre(E_MSG_UDP_ID_PVP_PUSH_START, E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF));
}

// The same team may play two matches, and its profiles may change in between.
TEST_P(TeamBattle, IgnoresTheProfilesThatAnEarlierMatchRequested) {
  const auto answer = [&](int round) {
    const auto profiles = MakeProfiles({500, 501});
    profiles->vecMemberInfo[0]->aGameData = {Make<TGameData>()};
    profiles->vecMemberInfo[0]->aGameData[0]->iRound = round;
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *profiles));
  };
  const auto round = [] {
    const auto& profiles = Battle_Module::GetModule().match->profiles;
    return profiles ? profiles->vecMemberInfo[0]->aGameData[0]->iRound : 0;
  };
  EnterRoom(1);
  battle = std::make_unique<BattleServer>();
  EnterRoom(2);
  answer(1), answer(2);
  ASSERT_TRUE(RunUntil([&] { return round() != 0; }));
  EXPECT_EQ(round(), 2);
  ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));

  // A lost reply doesn't keep the client waiting until it gives up the match.
  for (int seed : {3, 4}) {
    battle = std::make_unique<BattleServer>();
    EnterRoom(seed);
    RunSeconds(9.2);
  }
  answer(4);
  EXPECT_TRUE(RunUntil([&] { return round() == 4; }));
  ASSERT_TRUE(RunUntil([&] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); }));
  CGameBoot::Instance()->EnterToLobby();
  ASSERT_TRUE(RunUntil([&] { return !CGameBoot::Instance()->IsSwitching(); }));

  // Neither do replies on an earlier connection to the lobby server.
  battle = std::make_unique<BattleServer>();
  EnterRoom(5);
  lobby.DisconnectAll();
  ASSERT_TRUE(RunUntil([&] { return lobby.connectionCount == 2 && NetWorkMgr::IsConnected(); }));
  battle = std::make_unique<BattleServer>();
  EnterRoom(6);
  answer(6);
  EXPECT_TRUE(RunUntil([&] { return round() == 6; }));
}

}  // namespace
