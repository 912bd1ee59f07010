// Teams of scripted players, as in ./play --team. Each player registers, learns to fight alone, and then sets out with
// the others (app/team_player.cpp). A line is reported at the beginning of each step. Indented lines tell what happens
// in it.
#include "app/team.h"

#include <gmock/gmock.h>
#include <signal.h>

#include "app/fast_run.h"
#include "app/lobby/battles.h"
#include "config/content_writer.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "core/config/frame_application.h"
#include "platform/clock.h"
#include "platform/engine/assets.h"
#include "platform/engine/console.h"
#include "platform/failure.h"
#include "platform/text.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

struct TeamTest : testing::Test {
  TeamTest() {
    Console::sink = [](ConsoleLevel, const std::string&) {};  // of the players
    LoadSampleGame();
  }
  ~TeamTest() override {
    Console::sink = formerSink;
    LoadSampleGame();
  }

  Team& CreateTeam(int players) {
    team.emplace(FastRun({.map = "Ruins"}), players, [this](const std::string& line) {
      reportedLines.push_back(line);
      if (const auto found = events.find(line); found != events.end()) found->second();
    });
    team->frameTimeout = std::chrono::minutes(5);  // on a busy machine, a client may be slow without hanging
    return *team;
  }
  // Acts when a player reports this line. The test fails if the line never comes.
  void When(const std::string& line, std::function<void()> act) {
    events[line] = std::move(act);
    expectedLines.push_back(line);
  }
  void TearDown() override { EXPECT_THAT(reportedLines, testing::IsSupersetOf(expectedLines)); }
  void Kill(int player) { kill(team->ProcessOf(player), SIGKILL); }

  std::optional<Team> team;
  std::vector<std::string> reportedLines, expectedLines;
  std::map<std::string, std::function<void()>> events;  // called when a player's process reports this line
  const decltype(Console::sink) formerSink = Console::sink;
};

TEST_F(TeamTest, TwoPlayersFindEachOtherAndWinARunTogether) {
  const TeamResult run = CreateTeam(2).Play();
  EXPECT_THAT(run.errors, IsEmpty());
  EXPECT_EQ(run.result, "won");
  EXPECT_EQ(run.players, 2);
  EXPECT_EQ(run.maps, 1);
  EXPECT_GT(run.frames, 1000);
  for (const char* const player : {"player_1", "player_2"}) {
    for (const char* const step : {"finds his friends", "wins a run at their side", "logs out"})
      EXPECT_THAT(reportedLines, Contains(std::string(player) + " " + step));
  }
}

// The players' processes run at any speed. But the lobby server gets their requests in the same order each time.
TEST_F(TeamTest, PlaysTheSameEachTime) {
  const std::string firstResult = CreateTeam(4).Play().ToString();
  EXPECT_EQ(CreateTeam(4).Play().ToString(), firstResult);
}

TEST_F(TeamTest, HasTwoToFourPlayers) {
  EXPECT_THROW(CreateTeam(1), Failure);
  EXPECT_THROW(CreateTeam(5), Failure);
}

TEST_F(TeamTest, GoesOnWithTwoOfFourPlayersWhenTheOthersAreLost) {
  CreateTeam(4);
  When("  player_1 has them around him", [this] { Kill(1); });  // the leader, in the town. The others find a new one
  When("  player_4 room crypt", [this] { Kill(4); });           // in a room of the battle
  const TeamResult run = team->Play();
  EXPECT_THAT(run.errors, ElementsAre(StartsWith("player_1 is lost"), StartsWith("player_4 is lost")));
  EXPECT_EQ(run.result, "won");
  EXPECT_EQ(run.players, 2);
}

TEST_F(TeamTest, GoesOnWhenTheLeaderIsLostBeforeAllAreInHisRoom) {
  for (const char* const line : {"player_3 finds his friends", "  player_3 follows player_1"}) {
    SCOPED_TRACE(line);
    CreateTeam(4);
    events.clear();
    When(line, [this] { Kill(1); });
    const TeamResult run = team->Play();
    EXPECT_THAT(run.errors, ElementsAre(StartsWith("player_1 is lost")));
    EXPECT_EQ(run.result, "won");
    EXPECT_EQ(run.players, 3);
  }
}

// While the lobby is closed, the question whether to try again covers the window in which the scripted player chooses
// new skills. So the team may lose the run, and then the lobby opens again, too.
TEST_F(TeamTest, GoesOnWhenTheLobbyDropsItsClientsAndIsClosedDuringTheRun) {
  CreateTeam(2);
  for (const char* const line : {"  player_2 follows player_1", "player_2 logs out"})
    When(line, [this] { team->server.DisconnectAll(); });
  bool wasClosed = false;  // only once, if the team has to play the run again
  When("  player_2 room crypt", [&] {
    if (!std::exchange(wasClosed, true)) team->server.Close();
  });
  const auto open = [this] { team->server.Open(); };
  When("player_1 collects what it has brought", open);
  events["  player_1 loses, and sets out again"] = open;  // may never come
  const TeamResult run = team->Play();
  EXPECT_THAT(run.errors, IsEmpty());
  EXPECT_EQ(run.result, "won");
}

// The lobby is away for 10 s at several steps of the first player. He has to repeat his requests.
TEST_F(TeamTest, GoesOnWhenRequestsAreLostBecauseTheLobbyIsAway) {
  constexpr int64_t closedNs = 10'000'000'000;
  CreateTeam(2);
  int64_t reopensAtNs = 0;  // 0: it is open
  for (const char* const line : {"player_1 logs in", "player_1 chooses a hero", "player_1 learns to fight",
                                 "player_1 signs in for the day", "  player_1 has them around him"}) {
    When(line, [&] {
      team->server.Close();
      reopensAtNs = Clock::Get().MonotonicNs() + closedNs;
    });
  }
  team->server.OnPoll([&] {
    if (reopensAtNs == 0 || Clock::Get().MonotonicNs() <= reopensAtNs) return;
    team->server.Open();
    reopensAtNs = 0;
  });
  const TeamResult run = team->Play();
  EXPECT_THAT(run.errors, IsEmpty());
  EXPECT_EQ(run.result, "won");
}

TEST_F(TeamTest, SetsOutAgainWhenTheBattleServerHasClosed) {
  CreateTeam(2);
  bool wasClosed = false;  // only the first battle
  When("  player_1 room crypt", [&] {
    if (!std::exchange(wasClosed, true)) LastBattle(team->server)->Close();
  });
  const TeamResult run = team->Play();
  EXPECT_THAT(run.errors, IsEmpty());
  EXPECT_EQ(run.result, "won");
  EXPECT_EQ(run.players, 2);
  EXPECT_THAT(reportedLines, Contains("  player_1 loses, and sets out again"));
}

// The link of one player is silent for 30 s, so the battle server removes him. The other one wins without him, and he
// has to play a run alone.
TEST_F(TeamTest, APlayerWhoWasRemovedFromTheBattleSetsOutAgain) {
  constexpr int64_t silenceNs = 30'000'000'000;
  for (const int player : {1, 2}) {  // the first one leads the team
    CreateTeam(2);
    bool wasSilent = false;
    events.clear();
    When(Format("  player_{0} room crypt", player), [&] {
      if (std::exchange(wasSilent, true)) return;
      RelayOf(team->server, team->UinOf(player)).silentUntilNs = Clock::Get().MonotonicNs() + silenceNs;
    });
    const TeamResult run = team->Play();
    EXPECT_THAT(run.errors, IsEmpty());
    EXPECT_EQ(run.result, "won");
    EXPECT_EQ(run.players, 2);  // both have won a run in the end
    EXPECT_THAT(reportedLines, Contains(Format("  player_{0} loses, and sets out again", player)));
  }
}

TEST_F(TeamTest, FailsWhenOneClientComputesADifferentBattle) {
  CreateTeam(2).prepare = [](int player) {
    if (player == 1) return;
    // For the other player, a monster drops 1 gold and nothing else. Of two rows with the same id, the first one
    // counts.
    const char* const otherRow = "[Soldier_soldier]\niCharID sDropList\n100101 1;0;1;10000\n";
    const auto packed = Assets::ReadBytes(FrameApplication::DATATABLE_FILE_PATH_LOCAL).value();
    Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, WriteConfigBlob(otherRow) + packed);
    constexpr bool isDownloaded = false;
    DataTableMgr::Instance().Init(isDownloaded);
    CDTMgr::Instance().Reset();
  };
  try {
    team->Play();
    FAIL() << "nobody has noticed";
  } catch (const Failure& failure) {
    EXPECT_THAT(failure.what(), HasSubstr("player_1 and player_2 do not play the same battle"));
  }
}

}  // namespace
