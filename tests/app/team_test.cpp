// Friends with a client each, as ./play --team plays them.
#include "app/team.h"

#include <gmock/gmock.h>

#include "platform/engine/console.h"
#include "platform/failure.h"
#include "support/config.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

struct TeamTest : testing::Test {
  TeamTest() {
    Console::write = [](ConsoleLevel, const std::string&) {};  // of the players
    LoadSampleGame();
  }
  ~TeamTest() override { Console::write = written; }

  TeamResult Play(int players, const std::function<void(Team& team, const std::string& line)>& onLine = {}) {
    const RunOptions options{
        .content = SampleGameFolder(), .map = "Ruins", .threads = eDemoThreadMode::LMN, .fast = true};
    Team* playing = nullptr;
    Team team(options, players, [&](const std::string& line) {
      told.push_back(line);
      if (playing && onLine) onLine(*playing, line);
    });
    playing = &team;
    return team.Play();
  }
  std::vector<std::string> told;
  const decltype(Console::write) written = Console::write;
};

TEST_F(TeamTest, FriendsFindEachOtherAndWinARunTogether) {
  const TeamResult run = Play(2);
  EXPECT_THAT(run.faults, IsEmpty());
  EXPECT_EQ(run.result, "won");
  EXPECT_EQ(run.players, 2);
  EXPECT_EQ(run.maps, 1);
  EXPECT_GT(run.frames, 1000);
  for (const char* const player : {"player_1", "player_2"}) {
    for (const char* const step : {"finds his friends", "wins a run at their side", "logs out"})
      EXPECT_THAT(told, Contains(std::string(player) + " " + step));
  }
}

TEST_F(TeamTest, HasRoomForFour) {
  EXPECT_THROW(Play(1), Failure);
  EXPECT_THROW(Play(5), Failure);
  const TeamResult run = Play(4);
  EXPECT_THAT(run.faults, IsEmpty());
  EXPECT_EQ(run.players, 4);
}

}  // namespace
