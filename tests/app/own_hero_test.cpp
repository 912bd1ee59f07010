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

constexpr int64_t uin = 500;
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

  void StartWithDelayMs(int delay) {  // ms, of the link in each direction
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
    const auto isThere = [] { return CGameBoot::IsBattleState() && WorldMgr::Get() && WorldMgr::Get()->CurTick > 10; };
    for (int i = 0; i < 5000 && !isThere(); ++i) RunFrame();
    ASSERT_TRUE(isThere());
    for (int i = 0; i < 300; ++i) RunFrame();
  }
  ~OwnHero() override {
    Engine::Quit();
    ServiceLog::Take();
    CMapMgr::onlyMap = {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }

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
    const TSVector p = Hero().Position();
    return {p.x.ToFloat(), p.y.ToFloat(), p.z.ToFloat()};
  }

  // --- what the player sees, summed up over all calls of HoldStick()
  double movedDistance = 0;      // m: the way of the drawn hero
  double backwardDistance = 0;   // m: the part of it against the direction of the stick
  double runInPlaceSeconds = 0;  // s: he stands, and his clip runs
  double glideSeconds = 0;       // s: he moves, and his clip stands
  void HoldStick(Vector2 thumb, double seconds) {
    InputMono& controls = Node::Find("GameManager")->Require<InputMono>();
    controls.Enable = false;
    controls.SetJoyDir({FP::FromFloat(thumb.x), FP::FromFloat(thumb.y)});
    if (thumb.x != 0 || thumb.y != 0) lastDirection = thumb;
    for (double t = 0; t < seconds; t += 0.016) {
      const Vector3 before = ViewPosition();
      RunFrame();
      const Vector3 way = ViewPosition() - before;
      const double along =
          (way.x * lastDirection.x + way.z * lastDirection.y) / std::hypot(lastDirection.x, lastDirection.y);
      movedDistance += way.Length();
      backwardDistance += std::max(-along, 0.0);
      const double speed = way.Length() / 0.016;
      const std::string clip = PlayingClip();
      if (clip.find("Run") != clip.npos && speed < 1) runInPlaceSeconds += 0.016;
      if (clip.find("Idle") != clip.npos && speed > 1) glideSeconds += 0.016;
    }
  }
  Vector2 lastDirection{1, 0};  // the last direction of the stick
};

// Short steps, as for dodging. The battle follows only when the step is over.
TEST_F(OwnHero, TheHeroIsDrawnGoingWhereTheStickPointsWithoutSlidingBack) {
  StartWithDelayMs(100);
  for (int step = 0; step < 20; ++step) {
    HoldStick({step % 2 ? -1.f : 1.f, 0}, 0.2);
    HoldStick({0, 0}, 0.5);
  }
  EXPECT_GT(movedDistance, 15);
  EXPECT_LT(backwardDistance, movedDistance / 15);
  EXPECT_LT(runInPlaceSeconds, 20 * 0.16);
  EXPECT_LT(glideSeconds, 20 * 0.05);
  HoldStick({0, 0}, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  EXPECT_EQ(PlayingClip(), "Idle");

  backwardDistance = 0;  // now the link is silent for a second
  RelayOf(lobby, uin).silentUntilNs = clock.MonotonicNs() + 1'000'000'000;
  HoldStick({1, 0}, 0.3);
  HoldStick({0, 0}, 4);
  EXPECT_LT(backwardDistance, 0.2);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
}

TEST_F(OwnHero, TheHeroIsDrawnStandingWhenHeCannotWalkWhateverTheStickDoes) {
  StartWithDelayMs(50);
  HoldStick({1, 0}, 0.5);
  Hero().DataEntity->UpdateDizzy(1);
  HoldStick({1, 0}, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  Hero().DataEntity->UpdateDizzy(-1);
  HoldStick({0, 0}, 1);
  WorldMgr::Get()->Pause(PauseReason::CameraZoom);  // the camera shows a boss
  HoldStick({1, 0}, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
  EXPECT_EQ(PlayingClip(), "Idle");
  WorldMgr::Get()->Resume(PauseReason::CameraZoom);

  HoldStick({-1, 0}, 5);  // to the wall, and against it
  HoldStick({0, 0}, 1);
  runInPlaceSeconds = 0;
  HoldStick({-1, 0}, 0.3);
  HoldStick({0, 0}, 1);
  EXPECT_LT(runInPlaceSeconds, 0.25);
}

// The new battle counts its logic frames from 0 again.
TEST_F(OwnHero, TheHeroIsDrawnInTheRightPlaceInTheNextBattle) {
  StartWithDelayMs(50);
  HoldStick({1, 0}, 0.3);
  CGameBoot::Instance()->EnterToLobby();
  while (CGameBoot::Instance()->IsSwitching() || !CGameBoot::IsLobbyState()) RunFrame();
  for (int i = 0; i < 100; ++i) RunFrame();
  StartTeamBattle();
  HoldStick({1, 0}, 0.3);
  HoldStick({0, 0}, 1);
  EXPECT_GT(movedDistance, 1);
  EXPECT_LT((ViewPosition() - BattlePosition()).Length(), 0.01f);
}

}  // namespace
