// The program `play`: a scripted player plays the packed game, without a screen. It prints a line for each event.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <limits>
#include <optional>
#include <string_view>

#include "app/run.h"
#include "app/team.h"
#include "core/config/frame_config.h"
#include "platform/device.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

enum ExitCode {
  runIsOver = 0,      // won or lost
  cannotRun = 2,      // wrong options, missing or damaged files, or a step that the player could not do
  runStopped = 3,     // by --frames, or because the player found nothing left to do
  teamHadFaults = 4,  // the team lost a player, or the lobby server complained
};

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

static int ParseCount(std::string_view option, std::string_view text) {
  constexpr unsigned highest = 1u << 30;  // fits into an int
  return int(ParseNumber(option, text, highest));
}

static void PrintLine(const std::string& line) {
  if (std::puts(line.c_str()) >= 0 && std::fflush(stdout) == 0) return;
  Engine::quitRequested = true;  // a battle catches the Failure, and would go on without an end
  throw Failure("cannot write what happens");
}

// Each running game stores its data in a folder of its own. The first one gets Folders::persistent, the next ones get
// its subfolders "2", "3" and so on.
static void AcquireDataFolder() {
  constexpr int64_t minFreeBytes = 4 << 20;
  const std::string firstFolder = Folders::persistent;
  for (int nextFolder = 2;; ++nextFolder) {
    std::error_code error;
    std::filesystem::create_directories(Folders::persistent, error);
    const std::string lockPath = Folders::persistent + "/taken";
    const int lockFile = open(lockPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lockFile < 0) throw Failure("cannot write to " + Folders::persistent + ": " + std::strerror(errno));
    if (FreeDiskSpace(Folders::persistent) < minFreeBytes)
      throw Failure("the disk of " + Folders::persistent + " is full");
    // Any other error than EWOULDBLOCK means that this disk has no locks.
    const bool isTaken = flock(lockFile, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (!isTaken) return;  // the file stays open, and so locked, until this game ends
    close(lockFile);
    Folders::persistent = firstFolder + "/" + std::to_string(nextFolder);
  }
}

struct CommandLine {
  RunOptions options{.content = "content"};
  std::optional<int> teamPlayers;  // empty: no team
  bool isRunAlone = false;
  bool wantsHelp = false;
};

static CommandLine ParseCommandLine(int count, char** arguments) {
  CommandLine parsed;
  RunOptions& options = parsed.options;
  std::optional<eDemoThreadMode> threads;
  for (int i = 1; i < count; ++i) {
    const std::string_view option = arguments[i];
    if (option == "--help" || option == "-h") {
      parsed.wantsHelp = true;
      return parsed;
    }
    if (option == "--run") {
      parsed.isRunAlone = true;
      continue;
    }
    if (option == "--fast") {
      options.fast = true;
      continue;
    }
    // All other options have a value behind them.
    if (i + 1 == count) throw Failure("unknown or incomplete: " + std::string(option));
    const std::string_view value = arguments[++i];
    if (option == "--content") {
      options.content = value;
    } else if (option == "--map") {
      options.map = value;
    } else if (option == "--team") {
      parsed.teamPlayers = ParseCount(option, value);
    } else if (option == "--seed") {
      options.seed = ParseNumber(option, value, std::numeric_limits<uint64_t>::max());
    } else if (option == "--threads") {
      threads = eDemoThreadMode(ParseNumber(option, value, unsigned(eDemoThreadMode::L_M_N)));
    } else if (option == "--frames") {
      options.frames = ParseCount(option, value);
    } else {
      throw Failure("unknown option: " + std::string(option));
    }
  }
  options.fromTheFirstScreen = !parsed.isRunAlone && !options.map;
  options.rendersPerFrame = options.fast ? 1 : 4;  // 4: about 60 rendered frames per second
  options.threads = threads.value_or(options.fast ? eDemoThreadMode::LMN : eDemoThreadMode::L_M_N);
  return parsed;
}

int main(int count, char** arguments) try {
  const auto [options, teamPlayers, isRunAlone, wantsHelp] = ParseCommandLine(count, arguments);
  if (wantsHelp) {
    std::fputs(usage, stdout);
    return 0;
  }
  if (const std::filesystem::path game = options.content; !exists(game / "DataTable")) {
    // The build puts the packed game beside the folder of this program.
    const auto built = std::filesystem::path(arguments[0]).parent_path().parent_path() / "content";
    throw Failure(game.string() + " holds no packed game" +
                  (exists(built / "DataTable") ? ": try --content " + built.string() : ""));
  }
  if (teamPlayers && isRunAlone) throw Failure("a run alone, or a team: --run and --team do not go together");
  AcquireDataFolder();
  Console::sink = [](ConsoleLevel level, const std::string& text) {
    if (level == ConsoleLevel::Error) std::fprintf(stderr, "%s\n", text.c_str());
  };
  if (teamPlayers) {
    const TeamResult team = Team(options, *teamPlayers, PrintLine).Play();
    PrintLine(team.ToString());
    if (!team.errors.empty()) return teamHadFaults;
    return team.result == "stopped" ? runStopped : runIsOver;
  }
  const RunResult run = PlayRun(options, PrintLine);
  PrintLine(run.ToString());
  return run.result == "stopped" ? runStopped : runIsOver;
} catch (const std::exception& failure) {
  std::fprintf(stderr, "play: %s\n", failure.what());
  return cannotRun;
}
