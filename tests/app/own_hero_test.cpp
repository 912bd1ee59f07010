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
// The hero starts in the large room. Only the small one has a monster. battle/level/map_writer.h explains the format.
constexpr const char* hall = R"(
# 10000
= 10502
d 119999
grid 0 0 1 2
room start 0 1 1  25 21
room hall  1 1 24 9 9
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
 ##=....##################
  #.....#
  #.....#
 ##=....##
 #.......#
 #.......#
 #.......#
 #.......#
 #.......#
 #......d#
 #.......#
 #########
)";

// A team battle with a single member, in an empty hall.
struct OwnHero : testing::Test {
  ManualClock clock{0};
  LobbyServer lobby;

  void StartWithDelayMs(int delay) {  // of the link in each direction
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;
    CMapMgr::onlyMap = "Ruins";
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    RegisterBattles(lobby);
    SetNetworkConditions(lobby, {.minDelayMs = delay, .maxDelayMs = delay});
    LoadSampleGame();
    Assets::AddFile("Map/Cfg/eChapter/Main1/Ruins", WriteLevelMap(hall));
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();
    Login_Module::Uin = uin;
    CGameBoot::Instance()->EnterToLobby();
    NetWorkMgr::Instance()->ConnectedToServer();
    while (!NetWorkMgr::IsConnected() || CGameBoot::Instance()->IsSwitching()) RunFrame();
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
    CMapMgr::onlyMap = {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Clock::Set(nullptr);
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

  // --- what the player sees, summed up over all calls of HoldStick()
  double movedDistance = 0;      // m: the way of the drawn hero
  double backwardDistance = 0;   // m: the part of it against the direction of the stick
  double runInPlaceSeconds = 0;  // he stands, and his clip runs
  double glideSeconds = 0;       // he moves, and his clip stands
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
      movedDistance += step.Length();
      backwardDistance += std::max(-forward, 0.0);
      const double speed = step.Length() / frameSeconds;  // m/s. He runs much faster than 1 m/s
      const std::string clip = PlayingClip();
      if (clip.find("Run") != clip.npos && speed < 1) runInPlaceSeconds += frameSeconds;
      if (clip.find("Idle") != clip.npos && speed > 1) glideSeconds += frameSeconds;
    }
  }
  void ReleaseStick(double seconds) { HoldStick({0, 0}, seconds); }
  Vector2 lastDirection{1, 0};  // the last direction of the stick
};

constexpr Vector2 left{-1, 0}, right{1, 0};

// Short steps, as for dodging. The battle follows only when the step is over.
TEST_F(OwnHero, TheHeroIsDrawnGoingWhereTheStickPointsWithoutSlidingBack) {
  StartWithDelayMs(100);
  constexpr int steps = 20;
  for (int step = 0; step < steps; ++step) {
    HoldStick(step % 2 ? left : right, 0.2);
    ReleaseStick(0.5);
  }
  EXPECT_GT(movedDistance, 15);
  EXPECT_LT(backwardDistance, movedDistance / 15);
  EXPECT_LT(runInPlaceSeconds, steps * 0.16);  // of the 0.7 s that each step takes
  EXPECT_LT(glideSeconds, steps * 0.05);
  ReleaseStick(1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  EXPECT_EQ(PlayingClip(), "Idle");

  // Now the link is silent for a second.
  backwardDistance = 0;
  RelayOf(lobby, uin).silentUntilNs = clock.MonotonicNs() + 1'000'000'000;
  HoldStick(right, 0.3);
  ReleaseStick(4);
  EXPECT_LT(backwardDistance, 0.2);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
}

TEST_F(OwnHero, TheHeroIsDrawnStandingWhenHeCannotWalkWhateverTheStickDoes) {
  StartWithDelayMs(50);
  HoldStick(right, 0.5);
  Hero().DataEntity->UpdateDizzy(1);  // he is stunned
  HoldStick(right, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  Hero().DataEntity->UpdateDizzy(-1);  // the stun is over
  ReleaseStick(1);
  WorldMgr::Get()->Pause(PauseReason::CameraZoom);  // the camera shows a boss
  HoldStick(right, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  EXPECT_EQ(PlayingClip(), "Idle");
  WorldMgr::Get()->Resume(PauseReason::CameraZoom);

  HoldStick(left, 5);  // to the wall, and against it
  ReleaseStick(1);
  runInPlaceSeconds = 0;
  HoldStick(left, 0.3);
  ReleaseStick(1);
  EXPECT_LT(runInPlaceSeconds, 0.25);
}

// The new battle counts its logic frames from 0 again.
TEST_F(OwnHero, TheHeroIsDrawnInTheRightPlaceInTheNextBattle) {
  StartWithDelayMs(50);
  HoldStick(right, 0.3);
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::Instance()->IsSwitching() || !CGameBoot::IsLobbyState()) RunFrame();
  for (int i = 0; i < 100; ++i) RunFrame();
  StartTeamBattle();
  HoldStick(right, 0.3);
  ReleaseStick(1);
  EXPECT_GT(movedDistance, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
}

}  // namespace
