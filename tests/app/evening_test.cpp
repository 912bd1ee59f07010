// A player changes between the town and battles many times. If a round leaves anything behind, it adds up.
#include <gtest/gtest.h>
#include <malloc.h>

#include <filesystem>

#include "app/fast_run.h"
#include "app/hand.h"
#include "app/headless_client.h"
#include "app/lobby/lobby_server.h"
#include "app/tour.h"
#include "app/town_login.h"
#include "battle/sync/frame_sync_mgr.h"
#include "core/config/frame_game_config.h"
#include "lobby/services/service_log.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/node.h"
#include "shell/app/game_boot.h"

namespace {

// A player who has just logged in.
struct Evening : testing::Test {
  explicit Evening(eDemoThreadMode threads = eDemoThreadMode::LMN)
      : client(Options(threads), ignore, [this] { server.PollUntilIdle(); }) {
    Hand hand([this] { client.RunFrame(); });
    TownLogin().Run(server, hand, [this] { client.RunFrame(); });
  }
  ~Evening() override { FrameGameConfig::releaseSvr = {}; }

  struct AllFeatures : LobbyServer {
    AllFeatures() {       // also prepares what the client needs at its start
      Clock::Set(&noon);  // the client's clock starts at the same time
      RegisterFeatures(*this);
      FrameGameConfig::releaseSvr = {"127.0.0.1", port};
      LoadSampleGame();
    }
    ManualClock noon{DateTime::Of(2026, 5, 1).ticks + 12 * 60 * 60 * DateTime::ticksPerSecond};
  } server;
  const HeadlessClient::Reporter ignore = [](const std::string&) {};
  HeadlessClient client;
  Tour player{client, ignore, {}};

 private:
  static RunOptions Options(eDemoThreadMode threads) {
    constexpr const char* firstMap = "Level1_M_1_0000";  // with a single map, each run is short
    RunOptions options = FastRun({.map = firstMap});
    options.threads = threads;
    return options;
  }
};

struct EveningOnThreeThreads : Evening {
  EveningOnThreeThreads() : Evening(eDemoThreadMode::L_M_N) {}
};

std::size_t CountNodes(const std::vector<Ref<Node>>& nodes) {
  std::size_t count = nodes.size();
  for (const auto& node : nodes) count += CountNodes(node->Children());
  return count;
}

std::size_t CountThreads() {
  const std::filesystem::directory_iterator threads("/proc/self/task");
  return std::size_t(std::distance(begin(threads), end(threads)));
}

std::size_t CountBytes() {
  const auto memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;  // the second one has large blocks, such as pictures
}

}  // namespace

TEST_F(Evening, KeepsNoMemoryAndNoNodesAfterARound) {
  constexpr int warmUpRounds = 10;  // after these, caches are full, and unused windows are destroyed
  constexpr int measuredRounds = 10;
  std::size_t nodesBefore = 0, bytesBefore = 0;
  for (int round = 1; round <= warmUpRounds + measuredRounds; ++round) {
    FrameSyncMgr::battleSeed = 17;  // all rounds are equal, so the pools keep the same objects
    player.LookIntoBag();
    player.StartRun();
    player.WinRun();
    player.Collect();
    ServiceLog::Take();  // logs for tests, which would grow
    server.TakeUnhandled();
    if (round == warmUpRounds) {
      nodesBefore = CountNodes(Node::Roots());
      bytesBefore = CountBytes();
    }
  }
  // The pools may differ by a few nodes, but a node or 1000 bytes in each round are a leak.
  EXPECT_LT(CountNodes(Node::Roots()), nodesBefore + measuredRounds);
  EXPECT_LT(CountBytes(), bytesBefore + 1000 * measuredRounds);
}

TEST_F(EveningOnThreeThreads, EndsTheThreadsOfABattleWithItsScene) {
  const std::size_t threadsInTown = CountThreads();
  for (int round = 1; round <= 3; ++round) {
    player.StartRun();
    player.Press("暂停");      // pause
    player.Press("返回大厅");  // back to the town
    player.WaitUntil("town", [] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); });
  }
  // The system lists ended threads a little longer. If one never ends, this throws a Failure.
  player.WaitUntil("end of its threads", [=] { return CountThreads() <= threadsInTown; });
}
