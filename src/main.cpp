// The program `play`: a scripted player plays the packed game, without a screen. It prints a line for each event. Exit
// codes: 0 the run is over, 2 the game can't run, 3 the run was stopped, 4 a team lost a player or had other faults.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <optional>
#include <string_view>

#include "app/run.h"
#include "app/team.h"
#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

static const char* const usage =
    "play [--content FOLDER] [--run | --team N] [--map NAME] [--fast] [--seed N] [--threads 0|1|2] [--frames N]\n"
    "  a new player goes all the way from the first screen to the log-out; the lobby server comes along\n"
    "  --content  the packed game (content)\n"
    "  --run      a run alone, without the way there\n"
    "  --team     2 to 4 friends, each with a client of his own, find each other in the town and play a run together\n"
    "  --map      plays this map alone: the name of a drawing without its extension, as Ruins\n"
    "  --fast     as fast as the machine can; else in real time\n"
    "  --seed     of the battle's chance (7)\n"
    "  --threads  0: one thread, 1: the network on its own, 2: the battle on its own, too (2; with --fast 0)\n"
    "  --frames   stops after so many logic frames\n";

template <class Number>
static Number ParseNumber(std::string_view option, std::string_view text, Number highest) {
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || number > highest) {
    throw Failure("bad value for " + std::string(option) + ": " + std::string(text));
  }
  return number;
}

static void PrintLine(const std::string& line) {
  if (std::puts(line.c_str()) >= 0 && std::fflush(stdout) == 0) return;
  Engine::quitRequested = true;  // a battle catches the Failure, and would go on without an end
  throw Failure("cannot write what happens");
}

// Each running game stores its data in a folder of its own. The first one gets Folders::persistent, the next ones get
// its subfolders "2", "3" and so on.
static void AcquireDataFolder() {
  constexpr int64_t room = 4 << 20;  // bytes that have to be free
  const std::string first = Folders::persistent;
  for (int game = 2;; ++game) {
    const std::string taken = Folders::persistent + "/taken";
    std::error_code error;
    std::filesystem::create_directories(Folders::persistent, error);
    const int file = open(taken.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);  // stays open and locked for this game
    if (file < 0) throw Failure("cannot write to " + Folders::persistent + ": " + std::strerror(errno));
    if (FreeDiskSpace(Folders::persistent) < room) throw Failure("the disk of " + Folders::persistent + " is full");
    if (flock(file, LOCK_EX | LOCK_NB) == 0) return;
    close(file);
    Folders::persistent = first + "/" + std::to_string(game);
  }
}

int main(int count, char** arguments) try {
  RunOptions options{.content = "content", .fromTheFirstScreen = true};
  std::optional<eDemoThreadMode> threads;
  std::optional<int> players;
  bool alone = false;
  for (int i = 1; i < count; ++i) {
    const std::string_view option = arguments[i];
    if (option == "--help" || option == "-h") return std::fputs(usage, stdout), 0;
    if (option == "--run") {
      options.fromTheFirstScreen = false;
      alone = true;
      continue;
    }
    if (option == "--fast") {
      options.fast = true;
      continue;
    }
    if (i + 1 == count) throw Failure("unknown or incomplete: " + std::string(option));
    const std::string_view value = arguments[++i];
    if (option == "--content") {
      options.content = value;
    } else if (option == "--map") {
      options.map = value;
      options.fromTheFirstScreen = false;
    } else if (option == "--team") {
      players = int(ParseNumber<unsigned>(option, value, 1u << 30));
    } else if (option == "--seed") {
      options.seed = ParseNumber<uint64_t>(option, value, ~uint64_t());
    } else if (option == "--threads") {
      threads = eDemoThreadMode(ParseNumber<unsigned>(option, value, 2));
    } else if (option == "--frames") {
      options.frames = int(ParseNumber<unsigned>(option, value, 1u << 30));
    } else {
      throw Failure("unknown option: " + std::string(option));
    }
  }
  if (const std::filesystem::path game = options.content; !exists(game / "DataTable")) {
    const auto built = std::filesystem::path(arguments[0]).parent_path().parent_path() / "content";
    throw Failure(game.string() + " holds no packed game" +
                  (exists(built / "DataTable") ? ": try --content " + built.string() : ""));
  }
  if (players && alone) throw Failure("a run alone, or a team: --run and --team do not go together");
  AcquireDataFolder();
  options.rendersPerFrame = options.fast ? 1 : 4;
  options.threads = threads.value_or(options.fast ? eDemoThreadMode::LMN : eDemoThreadMode::L_M_N);
  Console::sink = [](ConsoleLevel level, const std::string& text) {
    if (level == ConsoleLevel::Error) std::fprintf(stderr, "%s\n", text.c_str());
  };
  if (players) {
    const TeamResult team = Team(options, *players, PrintLine).Play();
    PrintLine(team.ToString());
    return !team.errors.empty() ? 4 : team.result == "stopped" ? 3 : 0;
  }
  const RunResult run = PlayRun(options, PrintLine);
  PrintLine(run.ToString());
  return run.result == "stopped" ? 3 : 0;
} catch (const std::exception& failure) {
  std::fprintf(stderr, "play: %s\n", failure.what());
  return 2;
}
