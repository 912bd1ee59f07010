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

// No line is longer than 80 columns.
static const char* const usage = R"(usage: play [OPTION...]

A scripted player plays the game without a screen. He is new, and goes from the
first screen through two runs to the log-out. The servers are in this program.

  --fast            as fast as the machine can, instead of in real time
  --run             one run alone: no login, no town and no server
  --map NAME        one map alone, such as Ruins. The maps are in the game's
                    folder Map/Cfg/eChapter/Main1
  --team N          2 to 4 friends, each with a client in a process of his own,
                    meet in the town and play a run together
  --seed N          another number gives other battles. Without it: 7
  --threads N       0: one thread for everything
                    1: another one for the network
                    2: a third one for the battle
                    Without it: 2, or 0 with --fast
  --frames N        stops after so many logic frames of 66 ms
  --content FOLDER  the packed game. Without it: content
)";

static Failure WrongOption(const std::string& problem) { return Failure(problem + " (see --help)"); }

template <class Number>
static Number ParseNumber(std::string_view option, std::string_view text, Number highest) {
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || number > highest) {
    throw WrongOption("bad value for " + std::string(option) + ": " + std::string(text));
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
    const std::string option = arguments[i];
    const auto takeValue = [&]() -> std::string_view {  // the argument behind the option
      if (++i == count) throw WrongOption(option + " needs a value");
      return arguments[i];
    };
    if (option == "--help" || option == "-h") {
      parsed.wantsHelp = true;
      return parsed;
    }
    if (option == "--run") {
      parsed.isRunAlone = true;
    } else if (option == "--fast") {
      options.fast = true;
    } else if (option == "--content") {
      options.content = takeValue();
    } else if (option == "--map") {
      options.map = takeValue();
    } else if (option == "--team") {
      parsed.teamPlayers = ParseCount(option, takeValue());
    } else if (option == "--seed") {
      options.seed = ParseNumber(option, takeValue(), std::numeric_limits<uint64_t>::max());
    } else if (option == "--threads") {
      threads = eDemoThreadMode(ParseNumber(option, takeValue(), unsigned(eDemoThreadMode::L_M_N)));
    } else if (option == "--frames") {
      options.frames = ParseCount(option, takeValue());
    } else {
      throw WrongOption("unknown option: " + option);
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
  if (teamPlayers && isRunAlone) throw WrongOption("a run alone, or a team: --run and --team do not go together");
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
