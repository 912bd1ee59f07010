// Town and battle by turns, as a player spends his evening. What a round leaves behind adds up, however little it is.
#include <gtest/gtest.h>
#include <malloc.h>

#include <filesystem>

#include "app/client.h"
#include "app/hand.h"
#include "app/into_town.h"
#include "app/lobby/lobby_server.h"
#include "app/run.h"
#include "app/tour.h"
#include "battle/sync/frame_sync_mgr.h"
#include "core/config/frame_game_config.h"
#include "lobby/services/requests.h"
#include "platform/clock.h"
#include "platform/engine/node.h"
#include "shell/app/game_boot.h"
#include "support/config.h"

namespace {

struct Evening : testing::Test {
  explicit Evening(eDemoThreadMode threads = eDemoThreadMode::LMN)
      : client(Options(threads), ignore, [this] { server.Settle(); }) {
    Hand hand([this] { client.Frame(); });
    IntoTown().Play(server, hand, [this] { client.Frame(); });
  }
  ~Evening() override { FrameGameConfig::releaseSvr = {}; }

  struct AllFeatures : LobbyServer {
    AllFeatures() {
      Clock::Set(&noon);  // the client's goes on from there
      ListAnswers(*this);
      FrameGameConfig::releaseSvr = {"127.0.0.1", port};
      LoadSampleGame();
    }
    ManualClock noon{TodayAtNoon()};
  } server;
  const Client::Tell ignore = [](const std::string&) {};
  Client client;
  Tour player{client, ignore, {}};

 private:
  static RunOptions Options(eDemoThreadMode threads) {
    return {.content = SampleGameFolder(), .map = "Level1_M_1_0000", .threads = threads, .fast = true};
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

}  // namespace

TEST_F(Evening, LeavesNothingBehind) {
  constexpr int rounds = 20, warm = 10;  // by then windows that stay closed have gone, too
  std::size_t nodes = 0, bytes = 0;
  for (int round = 1; round <= rounds; ++round) {
    FrameSyncMgr::battleSeed = 17;  // all are alike, and so is what pools keep of them
    player.LookIntoBag();
    player.SetOut();
    player.WinRun();
    player.Collect();
    Requests::Take();  // what stand-ins note for tests
    server.Take();
    if (round == warm) nodes = CountNodes(Node::Roots()), bytes = mallinfo2().uordblks;
  }
  // Pools differ by a few. What each round leaves would be more.
  EXPECT_LT(CountNodes(Node::Roots()), nodes + rounds - warm);
  EXPECT_LT(mallinfo2().uordblks, bytes + 1000 * (rounds - warm));
}

TEST_F(EveningOnThreeThreads, EndsThemWithEachScene) {
  const std::size_t threads = CountThreads();
  for (int round = 1; round <= 3; ++round) {
    player.SetOut();
    player.Press("暂停");
    player.Press("返回大厅");
    player.WaitUntil("town", [] { return CGameBoot::IsLobbyState() && !CGameBoot::Instance()->IsSwitching(); });
  }
  player.WaitUntil("end of its threads", [=] { return CountThreads() <= threads; });  // they are listed a while longer
}
