// How the own hero is drawn in a team battle. The view follows the stick at once, and the battle follows later, when
// the server's frame has come. Both have to end in the same place.
#include <gmock/gmock.h>

#include <cmath>

#include "app/lobby/battles.h"
#include "app/lobby/lobby_server.h"
#include "app/test_room.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/map_writer.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/config_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "lobby/services/service_log.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "shell/app/game_boot.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/wait_for.h"
#include "view/animator_view.h"
#include "view/controls/input_mono.h"
#include "view/hero/player_view.h"
#include "view/marl_game_view_mgr.h"

namespace {

constexpr int64_t uin = 500;  // the player's account
// A single room without monsters. battle/level/map_writer.h explains the format.
constexpr const char* emptyHall = R"(
# 10000
grid 0 0 1 1
room start 0 1 1  25 21
map

 #########################
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #.......................#
 #########################
)";

// A team battle with a single member, in an empty hall. All cores of the client run on one thread (LMN).
struct OwnHero : testing::Test {
  ManualClock clock{0};
  LobbyServer lobby;

  struct Link {
    int delayMs;  // each way
  };
  // Starts the client, and enters the battle. link: to the battle server.
  void EnterBattle(Link link) {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;
    CMapMgr::onlyMap = "Ruins";
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    RegisterBattles(lobby);
    SetNetworkConditions(lobby, {.minDelayMs = link.delayMs, .maxDelayMs = link.delayMs});
    LoadSampleGame();
    Assets::AddFile("Map/Cfg/eChapter/Main1/Ruins", WriteLevelMap(emptyHall));
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();
    Login_Module::Uin = uin;
    CGameBoot::Instance()->EnterToLobby();
    NetWorkMgr::Instance()->ConnectedToServer();  // begins to connect
    while (!NetWorkMgr::IsConnected() || CGameBoot::Instance()->IsSwitching()) RunFrame();
    // Without a login, the server learns the player's account from his first request.
    const auto weapons = Make<TMsgReqSetWeapon>();
    weapons->vecWeapon = MakeLobbyRoom({uin})->vecMemInfo[0]->weapon;
    ProtoController::sendMsg(E_MSG_ID::E_MSG_ID_SET_WEAPON, weapons);
    for (int i = 0; i < 2000 && !lobby.Account(uin).client; ++i) RunFrame();
    ASSERT_TRUE(lobby.Account(uin).client);
    StartTeamBattle();
  }
  void StartTeamBattle() {
    StartBattle(lobby, *MakeLobbyRoom({uin}));
    const auto hasBegun = [] { return CGameBoot::IsBattleState() && WorldMgr::Get() && WorldMgr::Get()->CurTick > 10; };
    for (int i = 0; i < 5000 && !hasBegun(); ++i) RunFrame();
    ASSERT_TRUE(hasBegun());
    for (int i = 0; i < 300; ++i) RunFrame();  // 5 s, so that the start of the battle isn't measured
  }
  ~OwnHero() override {
    Engine::Quit();
    ServiceLog::Take();
    Login_Module::Uin = 0;
    CMapMgr::onlyMap = {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Clock::Set(nullptr);
    LoadSampleGame();                // removes the empty hall
    ConfigMgr::Get().CallDestroy();  // and here, too: the next client would use the maps that this one has read
  }

  static constexpr double frameSeconds = 0.016;  // of a rendered frame
  void RunFrame() {
    clock.AdvanceNs(16'000'000);
    Engine::RunFrame();
    MLogicCore::RunUntilIdle();
    lobby.PollUntilIdle();
  }
  Player& Hero() { return *WorldMgr::Get()->EntHost(); }
  PlayerView& View() { return dynamic_cast<PlayerView&>(*MarlGameViewMgr::Get().FindView(Hero().ID)); }
  std::string PlayingClip() {
    const auto player = View().GetNode().Require<MarlAnimatorView>().Anim;
    for (const auto& name : player->ClipNames())
      if (player->IsPlaying(name)) return name;
    return "";
  }
  Vector3 ViewPosition() { return View().GetNode().WorldTransform().position; }
  Vector3 BattlePosition() {
    const TSVector position = Hero().Position();
    return {position.x.ToFloat(), position.y.ToFloat(), position.z.ToFloat()};
  }

  // What the player sees, summed up over all calls of HoldStick() since a test has last reset it.
  struct {
    double movedDistance = 0;      // m: the way of the drawn hero
    double backwardDistance = 0;   // m: the part of it against the last direction of the stick
    double runInPlaceSeconds = 0;  // he stands, and his clip runs
    double glideSeconds = 0;       // he moves, and his clip stands
  } seen;
  void HoldStick(Vector2 direction, double seconds) {
    InputMono& controls = Node::Find("GameManager")->Require<InputMono>();
    controls.Enable = false;  // otherwise the keys would set the direction
    controls.SetJoyDir({FP::FromFloat(direction.x), FP::FromFloat(direction.y)});
    if (direction.x != 0 || direction.y != 0) lastDirection = direction;
    for (double passed = 0; passed < seconds; passed += frameSeconds) {
      const Vector3 before = ViewPosition();
      RunFrame();
      const Vector3 step = ViewPosition() - before;
      const double forward =
          (step.x * lastDirection.x + step.z * lastDirection.y) / std::hypot(lastDirection.x, lastDirection.y);
      seen.movedDistance += step.Length();
      seen.backwardDistance += std::max(-forward, 0.0);
      const double speed = step.Length() / frameSeconds;  // m/s. He runs much faster than 1 m/s
      const std::string clip = PlayingClip();
      if (clip.find("Run") != clip.npos && speed < 1) seen.runInPlaceSeconds += frameSeconds;
      if (clip.find("Idle") != clip.npos && speed > 1) seen.glideSeconds += frameSeconds;
    }
  }
  void ReleaseStick(double seconds) { HoldStick({0, 0}, seconds); }
  Vector2 lastDirection{1, 0};  // of the stick. After its release, the hero may slide back
  double DistanceToBattle() { return (ViewPosition() - BattlePosition()).Length(); }  // m
};

constexpr Vector2 left{-1, 0}, right{1, 0};

// Short steps, as for dodging. The battle follows only when the step is over. The limits are a little above what was
// measured: none of this catches the eye.
TEST_F(OwnHero, TheHeroIsDrawnGoingWhereTheStickPointsWithoutSlidingBack) {
  EnterBattle({.delayMs = 100});
  constexpr int steps = 20;
  for (int step = 0; step < steps; ++step) {
    HoldStick(step % 2 ? left : right, 0.2);
    ReleaseStick(0.5);
  }
  EXPECT_GT(seen.movedDistance, 15);
  EXPECT_LT(seen.backwardDistance, seen.movedDistance / 15);
  EXPECT_LT(seen.runInPlaceSeconds, steps * 0.16);  // of the 0.7 s that each step takes
  EXPECT_LT(seen.glideSeconds, steps * 0.05);
  ReleaseStick(1);
  EXPECT_LT(DistanceToBattle(), 0.01);
  EXPECT_EQ(PlayingClip(), "Idle");

  // The link is silent for a second. Then the battle server gets many inputs at once, and drops some of them. So the
  // hero has to slide back a little.
  seen = {};
  RelayOf(lobby, uin).silentUntilNs = clock.MonotonicNs() + 1'000'000'000;
  HoldStick(right, 0.3);
  EXPECT_GT(seen.movedDistance, 1);
  ReleaseStick(4);
  EXPECT_LT(seen.backwardDistance, 0.2);
  EXPECT_LT(DistanceToBattle(), 0.01);
}

TEST_F(OwnHero, TheHeroIsDrawnStandingWhileHeIsStunned) {
  EnterBattle({.delayMs = 50});
  HoldStick(right, 0.5);
  Hero().DataEntity->UpdateDizzy(1);  // he is stunned
  HoldStick(right, 0.5);              // he comes to a stop
  seen = {};
  HoldStick(right, 1);
  EXPECT_LT(seen.movedDistance, 0.01);  // the rest of the way to his place in the battle
  EXPECT_EQ(seen.runInPlaceSeconds, 0);
  EXPECT_LT(DistanceToBattle(), 0.01);
  Hero().DataEntity->UpdateDizzy(-1);  // the stun is over
  HoldStick(right, 0.5);
  EXPECT_GT(seen.movedDistance, 1);
}

TEST_F(OwnHero, TheHeroIsDrawnStandingWhileTheCameraShowsABoss) {
  EnterBattle({.delayMs = 50});
  WorldMgr::Get()->Pause(PauseReason::CameraZoom);
  HoldStick(right, 1);
  EXPECT_LT(DistanceToBattle(), 0.01);
  EXPECT_EQ(PlayingClip(), "Idle");
  WorldMgr::Get()->Resume(PauseReason::CameraZoom);
}

TEST_F(OwnHero, TheHeroIsDrawnStandingAtAWall) {
  EnterBattle({.delayMs = 50});
  HoldStick(left, 5);  // to the wall, and against it
  ReleaseStick(1);
  seen = {};
  HoldStick(left, 0.3);
  ReleaseStick(1);
  EXPECT_LT(seen.runInPlaceSeconds, 0.15);  // "Run" ends 0.1 s after he has stopped
}

// The new battle counts its logic frames from 0 again. The view must not take its inputs for those of the old battle.
TEST_F(OwnHero, TheHeroIsDrawnInTheRightPlaceInTheNextBattle) {
  EnterBattle({.delayMs = 50});
  HoldStick(right, 0.3);
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::Instance()->IsSwitching() || !CGameBoot::IsLobbyState()) RunFrame();
  for (int i = 0; i < 100; ++i) RunFrame();
  StartTeamBattle();
  seen = {};
  HoldStick(right, 0.3);
  ReleaseStick(1);
  EXPECT_GT(seen.movedDistance, 1);
  EXPECT_LT(DistanceToBattle(), 0.01);
}

}  // namespace
