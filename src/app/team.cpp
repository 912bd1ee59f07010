#include "app/team.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "app/lobby/battles.h"
#include "app/lobby/real_name.h"
#include "core/config/frame_game_config.h"
#include "platform/device.h"
#include "platform/failure.h"
#include "platform/text.h"

std::string TeamResult::ToString() const {
  return Format("result={0} players={1} maps={2} frames={3} hash={4}", result, players, maps, frames, HashText(hash));
}

// --- the processes

Team::Team(const RunOptions& options, int players, std::function<void(const std::string&)> tell)
    : options(options), players(players), reportLine(std::move(tell)), clock(TodayAtNoon()) {
  if (players < 2 || players > maxPlayers)
    throw Failure(Format("a team has 2 to {0} players, not {1}", maxPlayers, players));
  OpenGame(options);
  Clock::Set(&clock);
  RegisterFeatures(server);
  SetBattleSeed(server, options.seed);
  SetNetworkConditions(
      server, {.lossRate = 0.03, .silenceChance = 0.0005, .minDelayMs = 40, .maxDelayMs = 120});  // a phone on a train
}

Team::~Team() {
  for (Member& member : members) {
    if (member.socket >= 0) kill(member.process, SIGKILL), End(member, nullptr);
  }
  Clock::Set(nullptr);
}

void Team::Start(int player) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) throw Failure("no socket");
  const TeamSlot seat{.player = player, .socket = ends[1], .lobbyPort = server.port};
  const pid_t process = fork();
  if (process < 0) throw Failure("no process");
  if (process == 0) {
    for (const Member& other : members) close(other.socket);
    close(ends[0]);
    RunPlayer(seat);
  }
  close(ends[1]);
  members.push_back({.player = player, .name = seat.Name(), .process = process, .socket = ends[0]});
}

// The whole life of a player's process.
void Team::RunPlayer(const TeamSlot& seat) const {
  try {
    Folders::persistent += "/" + seat.Name();
    std::filesystem::create_directories(Folders::persistent);
    FrameGameConfig::releaseSvr = {"127.0.0.1", seat.lobbyPort};
    if (prepare) prepare(seat.player);
    RunOptions own = options;
    own.seed += uint64_t(seat.player);  // for his battles alone
    const auto player = makePlayer(seat, own);
    player->Play();
    seat.Report({.kind = PlayerReport::Finished, .maps = player->teamResult.maps}, player->teamResult.result);
  } catch (const std::exception& failure) { seat.Report({.kind = PlayerReport::Failed}, failure.what()); }
  _exit(0);  // without destructors: all other objects of this process are copies of the team's
}

void Team::End(Member& member, const char* fault) {
  close(std::exchange(member.socket, -1));
  int status = 0;
  waitpid(member.process, &status, 0);
  if (!fault) return;
  const std::string signal = WIFSIGNALED(status) ? Format(", signal {0}", WTERMSIG(status)) : "";
  reportLine(team.errors.emplace_back(Format("{0} is lost: {1}{2}", member.name, fault, signal)));
}

// --- reports of the players

void Team::HandleReports(Member& member) {
  std::string message(65536, '\0');
  while (member.socket >= 0 && !member.isWaiting) {
    pollfd next{.fd = member.socket, .events = POLLIN};
    if (poll(&next, 1, int(std::chrono::milliseconds(frameTimeout).count())) == 0) {
      kill(member.process, SIGKILL);
      return End(member, "he hangs");
    }
    const ssize_t size = recv(member.socket, message.data(), message.size(), 0);
    if (size < 0 && errno == EINTR) continue;
    PlayerReport report;
    if (size < ssize_t(sizeof report)) return End(member, "his client has ended");
    std::memcpy(&report, message.data(), sizeof report);
    const std::string text = message.substr(sizeof report, std::size_t(size) - sizeof report);
    switch (report.kind) {
      case PlayerReport::LogLine: reportLine(text); break;
      case PlayerReport::Failed: return End(member, text.c_str());
      case PlayerReport::Waiting:
        member.isWaiting = true;
        member.lastReport = report;
        Compare(member);
        break;
      case PlayerReport::Finished:
        if (text == "stopped") return End(member, nullptr);
        team.result = text;
        team.maps = report.maps;
        finishedPlayers.insert(member.name);
        return End(member, nullptr);
    }
  }
}

void Team::Compare(const Member& member) {
  if (member.lastReport.frame == 0) return;
  Frame& frame =
      frames.try_emplace({member.lastReport.battleSeed, member.lastReport.frame}, Frame{member.lastReport.stateHash})
          .first->second;
  if (frame.stateHash != member.lastReport.stateHash) {
    const auto [one, other] = std::minmax(*frame.players.begin(), member.name);  // all who are in the list agree
    throw Failure(
        Format("{0} and {1} do not play the same battle from frame {2} on", one, other, member.lastReport.frame));
  }
  frame.players.insert(member.name);
}

// --- the common time

TeamResult Team::Play() {
  for (int player = 1; player <= players; ++player) Start(player);
  for (auto here = HandleAllReports(); !here.empty(); here = HandleAllReports()) {
    server.Poll();
    const int64_t now =
        std::ranges::min(here, {}, [](const Member* member) { return member->lastReport.timeNs; })->lastReport.timeNs;
    EndDayIfDone(here, now);
    ReplyToWaiting(here, now);
  }
  for (const std::string& complaint : server.clientErrors)
    reportLine(team.errors.emplace_back("the lobby server complains: " + complaint));
  // The result names the last frame that all players who came to the end have played.
  const auto last = std::ranges::find_if(frames.rbegin(), frames.rend(), [this](const auto& frame) {
    return std::ranges::includes(frame.second.players, finishedPlayers);
  });
  if (last != frames.rend()) team.frames = last->first.second, team.hash = last->second.stateHash;
  team.players = int(finishedPlayers.size());
  return team;
}

std::vector<Team::Member*> Team::HandleAllReports() {
  std::vector<Member*> here;
  for (Member& member : members) {
    HandleReports(member);
    if (member.isWaiting) here.push_back(&member);
  }
  return here;
}

void Team::EndDayIfDone(const std::vector<Member*>& here, int64_t now) {
  constexpr int64_t again = 10'000'000'000;  // ns. A player without a connection misses it the first time
  if (now < nextClosingNs || !std::ranges::all_of(here, [](const Member* member) { return member->lastReport.isDone; }))
    return;
  nextClosingNs = now + again;
  EndPlayTime(server);
}

bool Team::IsIdle(const Member& member) const {
  const PlayerReport& last = member.lastReport;
  return last.isIdle && (last.port == 0 || server.IsIdle(last.port, last.bytesSent, last.bytesReceived));
}

// now: the time of the member who is furthest behind. Those who are ahead of him go on waiting. If bytes are still on
// their way to or from some members, only these members get a reply: they handle the bytes, and report again.
void Team::ReplyToWaiting(const std::vector<Member*>& here, int64_t now) {
  using std::chrono::steady_clock;
  constexpr std::chrono::seconds longest{5};  // real time: some bytes may never arrive, as on a broken connection
  const bool hasArrived = std::ranges::all_of(here, [this](const Member* member) { return IsIdle(*member); });
  const bool goesOn = hasArrived || steady_clock::now() - lastAdvance > longest;
  if (goesOn) {
    lastAdvance = steady_clock::now();
    clock.AdvanceNs(std::max<int64_t>(now - clock.MonotonicNs(), 0));
  }
  const auto setsOut = [](const Member* member) { return !member->lastReport.isDone; };  // he still has to play the run
  const auto found = std::ranges::find_if(here, setsOut);
  const Member& first = found == here.end() ? *here.front() : **found;
  const TeamReply word{.canContinue = goesOn,
                       .players = int(std::ranges::count_if(here, setsOut)),
                       .leader = first.player,
                       .leaderUin = first.lastReport.uin};
  for (Member* const member : here) {
    if (goesOn ? member->lastReport.timeNs > now : IsIdle(*member)) continue;
    member->isWaiting = false;
    send(member->socket, &word, sizeof word, MSG_NOSIGNAL);  // no signal if his process has ended
  }
}
