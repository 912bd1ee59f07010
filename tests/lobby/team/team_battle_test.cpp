// A team's match. On each device, it has these steps:
// 1. The lobby server calls the player, and sends the address of the match's battle server.
// 2. The client connects, and enters the battle's room there. The reply lists the members of the team.
// 3. It requests their profiles from the lobby server, and loads the battle.
// 4. It reports 100 % to the battle server. When all devices have done this, each one reports that it is ready.
// 5. The battle server starts the battle. From then on, it sends frames with the inputs of all players.
// Meanwhile, the battle server can put a member out. The messages call this a kick-off.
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
#include "net/heartbeat_mgr.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/text.h"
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

constexpr int64_t captain = 500, own = 501;                  // the accounts of the team's members
constexpr int captainsPlace = 1, ownPlace = 2;               // their places (cMemPos) in the battle's room
constexpr uint8_t connectedStatus = 2, firstGoneStatus = 5;  // from 5 on, a member is out of the battle
constexpr const char* addressWithoutPort = "nowhere";
constexpr const char *retryQuestion = "连接战斗服务器异常，是否重试?",  // "can't reach the battle server, retry?"
    *offlineQuestion = "网络不稳定，游戏已掉线";                        // "unstable network, you are disconnected"

// What the client has told the battle since the last TakeBattleEvents(), such as "frame 12". The logic core may have a
// thread of its own, but it is idle at the end of each RunFrame().
std::vector<std::string> battleEvents;
std::vector<std::string> TakeBattleEvents() { return std::exchange(battleEvents, {}); }
std::string IsOut(int place) { return Format("member {0} is out", place); }
std::string HasStatus(int place, int status) { return Format("member {0} has status {1}", place, status); }

std::string Describe(E_MSG_ID id, TarsStruct& record) {  // a message of the battle server
  if (id == E_MSG_UDP_ID_PVP_PUSH_START) return "start";
  if (const auto* const notice = dynamic_cast<TNotifyPVPKickOff*>(&record)) return IsOut(notice->MemPos);
  if (const auto* const notice = dynamic_cast<TNotifyPVPPlayerStatus*>(&record))
    return HasStatus(notice->MemPos, notice->Status);
  if (const auto* const sync = dynamic_cast<TNotifySync*>(&record))
    return Format("frame {0}", sync->OneGroupFrameData.at(0)->FrameID);
  return NameOf(id);
}

struct LogicCoreNode : BridgeListener<X2LBridge> {
  LogicCoreNode() : BridgeListener{ConsumingHandlers<OnRecv>()} {}
  static void OnRecv(const MLEvent_OnRecvUdpSyncData& evt) {
    battleEvents.push_back(Describe(evt.msg_id, *evt.tarsMsg));
  }
};

// The whole client with a lobby server and a battle server, but without a world. The tests recognise a battle's room by
// the number with which its random numbers begin (Seed).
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
    TakeBattleEvents();
    CGameBoot::Instance()->EnterToLobby();
    NetWorkMgr::Instance()->ConnectedToServer();
    WaitUntil([&] {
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
  void WaitUntil(Condition condition) {
    if (!WaitFor(condition, [this] { RunFrame(0.001), SleepBriefly(); })) throw Failure("waits in vain");
  }

  // Waits for a real reply of the lobby server. RunSeconds() is much faster than the thread of this connection. So a
  // hello may seem to have no reply for 90 s, and then the client closes the connection.
  void ExchangeHello() {
    struct Listener : Object {
      void OnHello(const Ref<TMsgResHello>&) { hasReply = true; }
      bool hasReply = false;
    };
    const auto listener = Make<Listener>();
    ProtoController::addRecvCallback(E_MSG_ID_HELLO, listener.Get(), &Listener::OnHello);
    HeartbeatMgr::SendIfConnected();
    WaitUntil([&] { return listener->hasReply; });
  }

  // --- the battle server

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
    RunSeconds(0.2);  // until the client has handled it
  }
  void LetPlayerIntoRoom(int seed) { SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(seed)); }
  void RefuseRoom() {
    const auto refusal = Make<TMsgResPVPEnterRoom>();
    refusal->iRet = 1;  // any error code
    SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, refusal);
  }
  void PutOut(int place) { SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(place)); }
  void SendStatus(int place, int status) {
    const auto notice = Make<TNotifyPVPPlayerStatus>();
    notice->MemPos = uint8_t(place), notice->Status = uint8_t(status);
    SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS, notice);
  }
  void StartBattle() { SendFromBattleServer(E_MSG_UDP_ID_PVP_PUSH_START, Make<TNotifyPVPStart>()); }
  void SendFrame(int number) {
    const auto frames = Make<TNotifySync>();
    frames->OneGroupFrameData = {Make<TOneGroupFrameData>()};
    frames->OneGroupFrameData[0]->FrameID = number;
    SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_SYNC, frames);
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
  static Ref<TNotifyPVPKickOff> MakeKickOff(int place) {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = uint8_t(place);
    return notice;
  }

  // --- the steps of a match

  static TeamMatch& Match() { return *Battle_Module::GetModule().match; }
  void CallPlayer() {
    constexpr int unusedPort = 9;  // no program listens there
    CallPlayerTo("127.0.0.1:" + std::to_string(battle ? battle->Port() : unusedPort));
  }
  static Ref<TNotifyPvpMatchStart> MakeCall(const std::string& address) {
    auto start = Make<TNotifyPvpMatchStart>();
    start->lRoomID = 31;  // any number
    start->sPvpUrl = address;
    return start;
  }
  void CallPlayerTo(const std::string& address) {
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_PUSH_PVP_MATCH_START, *MakeCall(address)));
    const Ref before = Battle_Module::GetModule().match;
    WaitUntil([&] { return Battle_Module::GetModule().match != before; });
  }
  void ExpectRoomRequest() {
    RunSeconds(2.2);  // after 2 s, the client checks whether it is connected, and requests to enter the room
    EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));
  }
  // Returns the client's request to the lobby server with this id; null: there is none. Forgets all others.
  Ref<TCSPackage> TakeRequest(E_MSG_ID id) {
    const auto requests = lobby.TakeUnhandled();
    const auto found = std::ranges::find(requests, int(id), [](const auto& request) { return request->iMsgID; });
    return found == requests.end() ? nullptr : *found;
  }
  Ref<TCSPackage> WaitForRequest(E_MSG_ID id) {
    Ref<TCSPackage> request;
    WaitUntil([&] { return bool(request = TakeRequest(id)); });
    return request;
  }
  // Begins a new match, and leads it to the request for the members' profiles.
  void BeginMatch(int seed = 1) {
    battle = std::make_unique<BattleServer>();  // each match has a server of its own
    CallPlayer();
    ExpectRoomRequest();
    lobby.TakeUnhandled();
    LetPlayerIntoRoom(seed);
    WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  }
  static Ref<TMsgResGetMemberInfoBatch> MakeProfiles(std::initializer_list<int64_t> members) {
    auto profiles = Make<TMsgResGetMemberInfoBatch>();
    for (const int64_t uin : members) {
      profiles->vecMemberInfo.push_back(Make<TMemberInfo>());
      profiles->vecMemberInfo.back()->uUin = uin;
    }
    return profiles;
  }
  // Messages don't tell to which request they reply: the client gives them to the oldest one.
  void SendProfiles(const Ref<TMsgResGetMemberInfoBatch>& profiles = MakeProfiles({captain, own})) {
    lobby.Write(LobbyServer::EncodeMessage(E_MSG_ID_GET_MEMBER_INFO_BATCH, *profiles));
  }
  void SendOnlyProfileOf(int64_t member) {  // and waits until the client has handled this reply
    SendProfiles(MakeProfiles({member}));
    WaitUntil([] { return !ProtoController::IsPending(E_MSG_ID_GET_MEMBER_INFO_BATCH); });
  }
  void WaitForScene() {
    WaitUntil([] { return !CGameBoot::Instance()->IsSwitching(); });
  }
  void WaitForBattle() {
    WaitUntil([] { return Battle_Module::IsTeamMode() && !CGameBoot::Instance()->IsSwitching(); });
    RunSeconds(0.2);
  }
  void LoadBattle() {
    SendProfiles();
    WaitForBattle();
  }
  void ExpectEndAfter30Seconds() {
    RunSeconds(29);
    EXPECT_FALSE(battle->Client().isClosed);
    RunSeconds(1.5);
    EXPECT_TRUE(battle->Client().isClosed);
    EXPECT_TRUE(Match().stage == TeamMatch::Stage::Over);
  }
  void EnterTown() {
    CGameBoot::Instance()->EnterToLobby();
    WaitForScene();
  }

  // --- the player

  Hand hand{[this] { RunFrame(); }};
  void PressOk() { hand.Press("确定"); }
  bool IsAsked(const char* question) { return std::ranges::count(hand.ReadScreen(), question) > 0; }
  void ExpectNoQuestion() {
    // A silent server counts as lost after 8 s. After 10 s without a connection, the player is asked whether to retry.
    RunSeconds(25);
    EXPECT_FALSE(IsAsked(retryQuestion));
    EXPECT_FALSE(IsAsked(offlineQuestion));
  }
};

INSTANTIATE_TEST_SUITE_P(ThreadModes, TeamBattle, testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::L_M_N));

TEST_P(TeamBattle, EntersTheRoomOnce) {
  BeginMatch(-7);
  LetPlayerIntoRoom(8);  // a second reply changes nothing
  EXPECT_EQ(Match().room->Seed, -7);
  EXPECT_THAT(lobby.TakeUnhandled(), IsEmpty());
  EXPECT_EQ(Battle_Module::GetModule().GetMemPos(), ownPlace);
  EXPECT_EQ(Battle_Module::GetModule().GetCaptainUin(), captain);
}

// Some lobby servers call a player again when his connection to them is back.
TEST_P(TeamBattle, IgnoresARepeatedCallUntilTheMatchIsOver) {
  const auto callAgain = [&] {
    ProtoController::simuRecvMsg(E_MSG_ID_PUSH_PVP_MATCH_START, MakeCall(Match().start->sPvpUrl));
    RunSeconds(1);
  };
  BeginMatch();
  const Ref match = Battle_Module::GetModule().match;
  callAgain();
  LoadBattle();
  callAgain();
  StartBattle();
  callAgain();
  EXPECT_TRUE(match->stage == TeamMatch::Stage::Playing);
  EXPECT_FALSE(battle->Client().isClosed);
  EnterTown();
  callAgain();
  EXPECT_NE(Battle_Module::GetModule().match, match);
}

// Some lobby servers keep the room of a team, and call its members to their next battle with the same number.
TEST_P(TeamBattle, TakesThePlayerFromTheResultOfARunToTheNextBattleOfHisTeam) {
  BeginMatch();
  LoadBattle();
  StartBattle();
  const Ref match = Battle_Module::GetModule().match;
  constexpr bool isWon = true;
  Battle_Module::GetModule().SendGameOver(isWon);
  CallPlayerTo(match->start->sPvpUrl);  // fails if the call is ignored
  EXPECT_TRUE(match->stage == TeamMatch::Stage::Over);
  EXPECT_TRUE(Match().stage == TeamMatch::Stage::Connecting);
}

TEST_P(TeamBattle, ReportsItsProgressUntilTheStart) {
  BeginMatch();
  LoadBattle();
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_POP_LOADING_PROGRESS));  // 0 %
  // Only the start of a run alone is reported to the lobby server.
  for (const auto& request : lobby.TakeUnhandled()) EXPECT_NE(request->iMsgID, int(E_MSG_ID_SINGLE_PLAY_START));

  // The world would send this report when it has loaded. It is repeated every 2 s, in case it gets lost.
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  RunSeconds(4.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_POP_LOADING_PROGRESS, E_MSG_UDP_ID_POP_LOADING_PROGRESS,
                                      E_MSG_UDP_ID_POP_LOADING_PROGRESS));
  StartBattle();
  RunSeconds(5);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_POP_LOADING_PROGRESS));  // the next one was already planned
}

TEST_P(TeamBattle, ReportsThatItIsReadyWhenAllDevicesHaveLoaded) {
  BeginMatch();
  LoadBattle();
  TakeSent();
  const auto progress = Make<TNotifyPopLoadingProgress>();
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, progress);
  EXPECT_THAT(TakeSent(), IsEmpty());
  progress->StartFlag = 1;  // all have loaded
  SendFromBattleServer(E_MSG_UDP_ID_NOTIFY_POP_LOADING_PROGRESS, progress);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_READY));
}

TEST_P(TeamBattle, TellsTheBattleAboutItsMembersFromTheStartOn) {
  BeginMatch();
  LoadBattle();
  SendStatus(captainsPlace, connectedStatus);
  EXPECT_THAT(TakeBattleEvents(), IsEmpty());
  StartBattle();
  StartBattle();  // only the first one counts
  SendStatus(ownPlace, connectedStatus);
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start", HasStatus(ownPlace, connectedStatus)));
}

TEST_P(TeamBattle, ExchangesFramesWithTheServer) {
  BeginMatch();
  LoadBattle();
  StartBattle();
  TakeBattleEvents();
  for (const int frame : {0, 0, 12, 12, 13}) SendFrame(frame);
  // A repeated frame counts once, except for frame 0: a message that begins with it may also have a new frame.
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("frame 0", "frame 0", "frame 12", "frame 13"));

  TakeSent();
  const auto input = Make<TFrameOnePlayerInput>();
  input->FrameID = 14;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_UDP_ID_REQ_SYNC, input);
  RunSeconds(0.2);
  ASSERT_EQ(battle->Client().received.size(), 1u);
  const auto sync = Make<TMsgReqSync>();
  sync->ReadFrom(battle->Client().received[0].record);
  EXPECT_EQ(sync->iFrameID, 14);
  EXPECT_EQ(sync->MemPos, ownPlace);
}

TEST_P(TeamBattle, ClosesTheConnectionAtTheEnd) {
  BeginMatch();
  LoadBattle();
  StartBattle();
  TakeSent();
  constexpr bool isWon = true;
  Battle_Module::GetModule().SendGameOver(isWon);
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_FINISH));
  EXPECT_FALSE(battle->Client().isClosed);
  SendFromBattleServer(E_MSG_UDP_ID_PVP_FINISH, Make<TMsgResFinishPVP>());
  EXPECT_TRUE(battle->Client().isClosed);
  EXPECT_FALSE(GameUdpClient::Get());
  EnterTown();
  EXPECT_FALSE(Battle_Module::IsTeamMode());
  EXPECT_FALSE(BattleContext::Get().room);
}

// The frames of the second battle have the same numbers as those of the first one, but aren't repetitions.
TEST_P(TeamBattle, AcceptsAllFramesOfTheSecondBattle) {
  for (int match = 0; match < 2; ++match) {
    BeginMatch();
    LoadBattle();
    StartBattle();
    TakeBattleEvents();
    for (const int frame : {0, 1, 2}) SendFrame(frame);
    EXPECT_THAT(TakeBattleEvents(), ElementsAre("frame 0", "frame 1", "frame 2"));
    EnterTown();
  }
}

// All devices have to remove the member in the same frame, also those that load the battle later than others.
TEST_P(TeamBattle, TellsTheBattleAtItsStartWhoIsOut) {
  BeginMatch();
  PutOut(captainsPlace);
  LoadBattle();
  SendStatus(captainsPlace, firstGoneStatus);  // the server tells the same in another way
  EXPECT_THAT(TakeBattleEvents(), IsEmpty());
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start", IsOut(captainsPlace), IsOut(captainsPlace)));
}

// The member had lost his connection. If one device didn't forget this, he would be missing only there.
TEST_P(TeamBattle, ForgetsThatAMemberWasOutWhenHeIsBackBeforeTheStart) {
  BeginMatch();
  SendStatus(captainsPlace, firstGoneStatus);
  SendStatus(captainsPlace, connectedStatus);
  LoadBattle();
  PutOut(captainsPlace);
  SendStatus(captainsPlace, connectedStatus);
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start"));
}

// The server tells all members about a lost connection, also the one who is back.
TEST_P(TeamBattle, DoesNotTellThePlayerThatHeHadLostHisConnection) {
  CallPlayer();
  ExpectRoomRequest();
  SendStatus(ownPlace, firstGoneStatus);  // in which place he is, the client learns only from the next message
  LetPlayerIntoRoom(1);
  WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  SendStatus(ownPlace, firstGoneStatus);
  LoadBattle();
  SendStatus(ownPlace, firstGoneStatus);
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start"));
  EXPECT_FALSE(IsAsked(offlineQuestion));
}

// Some battle servers number the places from 0. Before the player has entered the room, the client doesn't know his
// place, and must not take place 0 for it.
TEST_P(TeamBattle, RemembersThatTheFirstMemberWasOutBeforeThePlayerEnteredTheRoom) {
  CallPlayer();
  ExpectRoomRequest();
  SendStatus(0, firstGoneStatus);
  const auto room = MakeBattleRoom(1);
  for (const auto& member : room->PVPRoomMemInfo) --member->cMemPos;  // the captain has place 0, and the player 1
  SendFromBattleServer(E_MSG_UDP_ID_PVP_ENTER_ROOM, room);
  WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  LoadBattle();
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start", IsOut(0)));
}

TEST_P(TeamBattle, TellsThePlayerAtOnceThatHeIsOutOfTheLoadedBattle) {
  BeginMatch();
  LoadBattle();
  EXPECT_FALSE(IsAsked(offlineQuestion));
  PutOut(ownPlace);
  EXPECT_TRUE(IsAsked(offlineQuestion));
}

// The message comes in the town's last frame. The client has confirmed it, so the battle server doesn't repeat it.
TEST_P(TeamBattle, RemembersWhoIsOutIfItHearsItInTheTownsLastFrame) {
  BeginMatch();
  SendProfiles();
  WaitUntil([] { return Match().stage == TeamMatch::Stage::LoadingScene; });
  const auto notice = MakeKickOff(captainsPlace);
  X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF), .msgBody = notice});
  Engine::RunFrame();
  EXPECT_FALSE(X2MBridge::IsValid());  // the town has ended
  WaitForBattle();
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start", IsOut(captainsPlace)));
}

// The end of a run closes the connection. So the client has to enter the room again, on a new connection.
TEST_P(TeamBattle, EntersTheRoomAgainWhenTheReplyComesWhileARunEnds) {
  // With the pause window, the player leaves the run in an event handler, before the reply is handled.
  for (const bool leavesBeforeReply : {false, true}) {
    CGameBoot::Instance()->EnterToBattle();  // without a team
    WaitForScene();
    battle = std::make_unique<BattleServer>();
    CallPlayer();
    ExpectRoomRequest();
    if (leavesBeforeReply) DoOnMainCore(LeaveBattle);
    X2MBridge::Post(NMEvent_UDPPacket{.msgID = int(E_MSG_UDP_ID_PVP_ENTER_ROOM), .msgBody = MakeBattleRoom(1)});
    if (!leavesBeforeReply) LeaveBattle();
    WaitUntil([] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); });
    RunSeconds(3);  // until the client connects again
    ExpectRoomRequest();
    EXPECT_EQ(battle->peers.size(), 2u);  // connections
  }
}

TEST_P(TeamBattle, ForgetsAMatchThatNeverStarted) {
  BeginMatch(1);  // the members' profiles never come
  BeginMatch(2);
  EXPECT_EQ(Match().room->Seed, 2);
  CGameBoot::Instance()->EnterToBattle();  // without a team
  WaitForScene();
  EXPECT_FALSE(BattleContext::Get().room);
  EXPECT_EQ(BattleContext::Get().TeamCount(), 1);
  WaitForRequest(E_MSG_ID_SINGLE_PLAY_START);
}

TEST_P(TeamBattle, ReportsARunAloneToTheLobbyServer) {
  CGameBoot::Instance()->EnterToBattle();
  WaitForScene();
  WaitForRequest(E_MSG_ID_SINGLE_PLAY_START);

  battleStatus.stage = 2, battleStatus.layer = 3;  // the report calls them chapter and section
  battleStatus.aliveTime = (FP(957) / 10).raw;     // 95.7 s, of which the report has the whole seconds
  constexpr bool isWon = false;
  Battle_Module::GetModule().SendGameOver(isWon);
  battleStatus.stage = battleStatus.layer = 0, battleStatus.aliveTime = 0;
  const auto body = WaitForRequest(E_MSG_ID_SINGLE_PLAY_FINISH)->vecMsgBody;
  const auto report = Make<TMsgReqSinglePlayFinish>();
  report->ReadFrom({reinterpret_cast<const char*>(body.data()), body.size()});
  EXPECT_EQ(report->GetString(), "\tiMapID: 0\n\tiChapterID: 2\n\tiSectionID: 3\n\tbWin: F\n\tlBattleTime: 95\n");
}

// If this device started without a profile that the others have, it would compute another battle.
TEST_P(TeamBattle, RequestsTheProfilesAgainIfOneIsMissing) {
  BeginMatch();
  constexpr int64_t stranger = 502;
  const auto refusal = MakeProfiles({captain, own});
  refusal->iRet = 1;
  for (const auto& reply : {refusal, MakeProfiles({own, stranger})}) {
    SendProfiles(reply);
    WaitUntil([] { return !ProtoController::IsPending(E_MSG_ID_GET_MEMBER_INFO_BATCH); });
    ASSERT_TRUE(Match().stage == TeamMatch::Stage::RequestingProfiles);
    RunSeconds(2.8);
    EXPECT_FALSE(ProtoController::IsPending(E_MSG_ID_GET_MEMBER_INFO_BATCH));
    WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);  // after 3 s, the client tries again
  }
  LoadBattle();
}

// Otherwise, nobody could play in a team if the server never sends the profile of one member.
TEST_P(TeamBattle, StartsWithoutAProfileThatIsMissingInThreeReplies) {
  BeginMatch();
  // With the second reply, another profile is missing. So the captain's is missing in three replies only at the end.
  for (const int64_t member : {own, captain, own, own}) {
    SendOnlyProfileOf(member);
    ASSERT_TRUE(Match().stage == TeamMatch::Stage::RequestingProfiles);
    RunSeconds(3);  // then the client requests the profiles again
    WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  }
  SendOnlyProfileOf(own);
  WaitForBattle();
  EXPECT_TRUE(BattleContext::Get().Profile(own));
  EXPECT_FALSE(BattleContext::Get().Profile(captain));
}

TEST_P(TeamBattle, GivesUpAfter30SecondsWithoutTheProfiles) {
  BeginMatch();
  SendOnlyProfileOf(own);  // so the client requests the profiles again
  ExpectEndAfter30Seconds();
}

TEST_P(TeamBattle, GivesUpAfter30SecondsWithoutTheLobbyServer) {
  BeginMatch();
  lobby.Close();
  ExpectEndAfter30Seconds();
}

// A player who has lost his connection or was put out may get his place back, until the battle loads. If the server
// refuses this, the match is over.
TEST_P(TeamBattle, EntersTheRoomAgainWhenItsConnectionIsLostOrThePlayerIsOut) {
  const auto fallSilent = [&] { isSilent = true, RunSeconds(9), isSilent = false; };  // 8 s count as a lost connection
  const auto closeConnection = [&] { battle->SendControl(battle->Client(), eRUDP_SC_FIN2); };
  const auto putPlayerOut = [&] { PutOut(ownPlace); };
  for (const auto& cause : std::initializer_list<std::function<void()>>{fallSilent, closeConnection, putPlayerOut}) {
    BeginMatch();
    cause();
    ExpectRoomRequest();
    RefuseRoom();
    EXPECT_TRUE(Match().stage == TeamMatch::Stage::Over);
  }
}

TEST_P(TeamBattle, ForgetsThatThePlayerWasOutWhenTheServerLetsHimInAgain) {
  BeginMatch();
  PutOut(ownPlace);
  ExpectRoomRequest();
  LetPlayerIntoRoom(1);
  LoadBattle();
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start"));
}

TEST_P(TeamBattle, TellsThePlayerIfItLosesTheConnectionWhileTheBattleLoads) {
  for (const bool isPutOut : {false, true}) {  // false: the server closes the connection
    BeginMatch();
    SendProfiles();
    WaitUntil([] { return Match().stage == TeamMatch::Stage::LoadingScene; });
    if (isPutOut)
      Match().OnKickOff(MakeKickOff(ownPlace));  // a message would come too late: the network core ends with the town
    else
      battle->SendControl(battle->Client(), eRUDP_SC_FIN2);
    WaitForBattle();
    EXPECT_TRUE(IsAsked(offlineQuestion));
    EnterTown();
  }
}

// A client that didn't give up would wait for a battle, and ignore changes of the player's room in the lobby.
TEST_P(TeamBattle, GivesUpWhenTheServersAddressIsInvalid) {
  lobby.TakeUnhandled();  // forgets earlier requests
  CallPlayerTo(addressWithoutPort);
  EXPECT_TRUE(Match().stage == TeamMatch::Stage::Over);
  EXPECT_EQ(Match().udpConnectTimes, 0);        // it hasn't tried to connect
  WaitForRequest(E_MSG_ID_QUERY_CURRENT_ROOM);  // the player may still be in his room
}

TEST_P(TeamBattle, LeavesTheMatchWhenTheRoomIsRefused) {
  CallPlayer();
  ExpectRoomRequest();
  RefuseRoom();
  EXPECT_TRUE(battle->Client().isClosed);
  battle = nullptr;  // the player doesn't need this server any more
  ExpectNoQuestion();
}

TEST_P(TeamBattle, DoesNotReportTheProgressOfTheLastBattleInTheNextRoom) {
  BeginMatch();
  LoadBattle();
  Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  EnterTown();
  BeginMatch();
  RunSeconds(5);  // the report would be repeated every 2 s
  EXPECT_THAT(TakeSent(), IsEmpty());
}

// A match that the player has left neither starts nor asks him anything, in whichever stage he has left it.
TEST_P(TeamBattle, EndsWhenThePlayerHasLeft) {
  const auto expectEnd = [&](const char* stage) {
    SCOPED_TRACE(stage);
    WaitForScene();
    battle = nullptr;
    ExpectNoQuestion();
    EXPECT_FALSE(Battle_Module::IsTeamMode());
    battle = std::make_unique<BattleServer>();
  };
  CallPlayer();
  RunSeconds(1);
  CGameBoot::Instance()->EnterToBattle();  // without a team
  expectEnd("connecting");
  for (const auto leave : {&CGameBoot::EnterToLobby, &CGameBoot::EnterToBattle}) {
    BeginMatch();
    ((*CGameBoot::Instance()).*leave)({});
    SendProfiles();
    expectEnd("waiting for the profiles");
  }
  BeginMatch();
  LoadBattle();
  CGameBoot::Instance()->EnterToLobby();
  expectEnd("the other devices load");
  BeginMatch();
  LoadBattle();
  StartBattle();
  Login_Module::GetModule().LogOut();
  WaitUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); });
  PressOk();  // closes the message about the log-out
  expectEnd("playing");
}

TEST_P(TeamBattle, AsksThePlayerAfterSixAttemptsToReachTheBattleServer) {
  battle = nullptr;
  CallPlayer();
  RunSeconds(9);  // an attempt takes 2 s, so the sixth one begins after 10 s
  EXPECT_FALSE(IsAsked(retryQuestion));
  RunSeconds(2);
  EXPECT_TRUE(IsAsked(retryQuestion));
  EXPECT_EQ(Match().udpConnectTimes, 6);  // the attempts so far
  PressOk();                              // tries again, and counts from 1
  EXPECT_EQ(Match().udpConnectTimes, 1);
  RunSeconds(11);
  EXPECT_TRUE(IsAsked(retryQuestion));
  battle = std::make_unique<BattleServer>();
  CallPlayer();  // the next match closes the question
  EXPECT_FALSE(IsAsked(retryQuestion));
  ExpectRoomRequest();
}

// The connection works, but the server doesn't reply to the request for the room.
TEST_P(TeamBattle, ConnectsSixTimesBeforeItAsksThePlayerIfTheRoomGetsNoReply) {
  CallPlayer();
  ExpectRoomRequest();
  RunSeconds(10);  // without a reply, the client connects again
  ExpectRoomRequest();
  EXPECT_EQ(battle->peers.size(), 2u);  // connections
  // Each attempt takes 12 s, so the sixth one begins after 60 s. 14 s have passed.
  for (int i = 0; i < 2; ++i) {
    ExchangeHello();  // keeps the connection to the lobby
    RunSeconds(22);
  }
  EXPECT_FALSE(IsAsked(retryQuestion));
  RunSeconds(4);
  EXPECT_TRUE(IsAsked(retryQuestion));
  EXPECT_EQ(battle->peers.size(), 6u);
  TakeSent();
  PressOk();
  RunSeconds(0.2);
  EXPECT_THAT(TakeSent(), ElementsAre(E_MSG_UDP_ID_PVP_ENTER_ROOM));  // at once, since the last connection works
  LetPlayerIntoRoom(3);
  ASSERT_TRUE(Match().room);
  EXPECT_EQ(Match().room->Seed, 3);
}

// Until the client has requested the room, all messages are late ones from the last match's server.
TEST_P(TeamBattle, IgnoresMessagesThatComeBeforeItsRequestForTheRoom) {
  CallPlayer();
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(captainsPlace));
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Match().room);
  ExpectRoomRequest();
  LetPlayerIntoRoom(2);
  ASSERT_TRUE(Match().room);
  EXPECT_EQ(Match().room->Seed, 2);
  WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  LoadBattle();
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start"));
}

// Some servers reply only when all members are there, and send nothing until then.
TEST_P(TeamBattle, EntersTheRoomIfTheReplyTakes9Seconds) {
  CallPlayer();
  ExpectRoomRequest();
  isSilent = true;
  RunSeconds(9);
  LetPlayerIntoRoom(1);
  EXPECT_TRUE(Match().room);
  EXPECT_EQ(battle->peers.size(), 1u);  // the first connection
}

// The server may not have opened the room yet.
TEST_P(TeamBattle, RequestsTheRoomAgainSoonIfTheServerClosesTheConnection) {
  CallPlayer();
  ExpectRoomRequest();
  battle->SendControl(battle->Client(), eRUDP_SC_FIN2);
  RunSeconds(3);  // until the client connects again
  ExpectRoomRequest();
}

// The reply comes after 10 s, when the client connects again. So the client ignores it, and requests the room once
// more. But the server doesn't repeat the notification that follows the late reply.
TEST_P(TeamBattle, RemembersWhoIsOutWhenItEntersTheRoomAgain) {
  CallPlayer();
  ExpectRoomRequest();
  RunSeconds(10);
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_PVP_ENTER_ROOM, MakeBattleRoom(1));
  EXPECT_FALSE(Match().room);
  RUdpTarsHandler::simuRecvMsg(E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF, MakeKickOff(captainsPlace));
  ExpectRoomRequest();
  LetPlayerIntoRoom(1);
  WaitForRequest(E_MSG_ID_GET_MEMBER_INFO_BATCH);
  LoadBattle();
  StartBattle();
  EXPECT_THAT(TakeBattleEvents(), ElementsAre("start", IsOut(captainsPlace)));
}

// The same team may play two matches, and its profiles may change in between. The tests recognise profiles by a number.
struct TeamBattleProfiles : TeamBattle {
  void SendNumberedProfiles(int number) {
    const auto profiles = MakeProfiles({captain, own});
    profiles->vecMemberInfo[0]->aGameData = {Make<TGameData>()};
    profiles->vecMemberInfo[0]->aGameData[0]->iRound = number;
    SendProfiles(profiles);
  }
  void ExpectProfiles(int number) {
    WaitUntil([] { return bool(Match().profiles); });
    EXPECT_EQ(Match().profiles->vecMemberInfo[0]->aGameData[0]->iRound, number);
  }
};
INSTANTIATE_TEST_SUITE_P(ThreadModes, TeamBattleProfiles,
                         testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::L_M_N));

TEST_P(TeamBattleProfiles, IgnoresThoseThatAnEarlierMatchRequested) {
  BeginMatch(1);
  BeginMatch(2);
  SendNumberedProfiles(1), SendNumberedProfiles(2);
  ExpectProfiles(2);
}

// If the earlier match's request were still pending, it would take the next reply.
TEST_P(TeamBattleProfiles, ArriveAfterTheReplyToAnEarlierMatchWasLost) {
  BeginMatch(1);
  RunSeconds(76);  // a request without a reply ends after 75 s
  BeginMatch(2);
  SendNumberedProfiles(2);
  ExpectProfiles(2);
}

TEST_P(TeamBattleProfiles, ArriveAfterTheConnectionToTheLobbyWasLost) {
  BeginMatch(1);
  lobby.DisconnectAll();
  WaitUntil([&] { return lobby.connectionCount == 2 && NetWorkMgr::IsConnected(); });
  BeginMatch(2);
  SendNumberedProfiles(2);
  ExpectProfiles(2);
}

}  // namespace
