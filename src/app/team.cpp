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

static constexpr const char* noFault = nullptr;  // for Team::End()

// --- the processes

Team::Team(const RunOptions& options, int players, std::function<void(const std::string&)> reportLine)
    : options(options), players(players), reportLine(std::move(reportLine)), clock(TodayAtNoon()) {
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
    if (member.socket < 0) continue;
    kill(member.process, SIGKILL);
    End(member, noFault);
  }
  Clock::Set(nullptr);
}

void Team::Start(int player) {
  int sockets[2];  // connected with each other: the team's, and the player's
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0) throw Failure("no socket");
  const TeamSlot slot{.player = player, .socket = sockets[1], .lobbyPort = server.port};
  const pid_t process = fork();
  if (process < 0) throw Failure("no process");
  if (process == 0) {  // the player's own process
    for (const Member& other : members) close(other.socket);
    close(sockets[0]);
    RunPlayer(slot);
  }
  close(sockets[1]);
  members.push_back({.player = player, .name = slot.Name(), .process = process, .socket = sockets[0]});
}

// The whole life of a player's process.
void Team::RunPlayer(const TeamSlot& slot) const {
  try {
    Folders::persistent += "/" + slot.Name();
    std::filesystem::create_directories(Folders::persistent);
    FrameGameConfig::releaseSvr = {"127.0.0.1", slot.lobbyPort};
    if (prepare) prepare(slot.player);
    RunOptions ownOptions = options;
    ownOptions.seed += uint64_t(slot.player);  // for his battles alone
    const auto player = makePlayer(slot, ownOptions);
    player->Play();
    slot.Report({.kind = PlayerReport::Finished, .maps = player->teamResult.maps}, player->teamResult.result);
  } catch (const std::exception& failure) { slot.Report({.kind = PlayerReport::Failed}, failure.what()); }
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
    pollfd nextMessage{.fd = member.socket, .events = POLLIN};
    if (poll(&nextMessage, 1, int(std::chrono::milliseconds(frameTimeout).count())) == 0) {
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
        if (text == "stopped") return End(member, noFault);
        team.result = text;
        team.maps = report.maps;
        finishedPlayers.insert(member.name);
        return End(member, noFault);
    }
  }
}

void Team::Compare(const Member& member) {
  const PlayerReport& report = member.lastReport;
  if (report.frame == 0) return;  // he is in no team battle
  // The first report of a frame adds it with its hash.
  Frame& frame = frames.try_emplace({report.battleSeed, report.frame}, Frame{report.stateHash}).first->second;
  if (frame.stateHash != report.stateHash) {
    const auto [first, second] = std::minmax(*frame.players.begin(), member.name);  // all who are in the list agree
    throw Failure(Format("{0} and {1} do not play the same battle from frame {2} on", first, second, report.frame));
  }
  frame.players.insert(member.name);
}

// --- the common time

TeamResult Team::Play() {
  for (int player = 1; player <= players; ++player) Start(player);
  for (auto active = HandleAllReports(); !active.empty(); active = HandleAllReports()) {
    server.Poll();
    const auto timeOf = [](const Member* member) { return member->lastReport.timeNs; };
    const int64_t nowNs = timeOf(std::ranges::min(active, {}, timeOf));
    EndDayIfDone(active, nowNs);
    ReplyToWaiting(active, nowNs);
  }
  for (const std::string& complaint : server.clientErrors)
    reportLine(team.errors.emplace_back("the lobby server complains: " + complaint));
  // The result names the last frame that all players who came to the end have played.
  const auto last = std::ranges::find_if(frames.rbegin(), frames.rend(), [this](const auto& frame) {
    return std::ranges::includes(frame.second.players, finishedPlayers);
  });
  if (last != frames.rend()) {
    const auto& [seedAndNumber, frame] = *last;
    team.frames = seedAndNumber.second;
    team.hash = frame.stateHash;
  }
  team.players = int(finishedPlayers.size());
  return team;
}

std::vector<Team::Member*> Team::HandleAllReports() {
  std::vector<Member*> active;
  for (Member& member : members) {
    HandleReports(member);
    if (member.isWaiting) active.push_back(&member);
  }
  return active;
}

void Team::EndDayIfDone(const std::vector<Member*>& active, int64_t nowNs) {
  constexpr int64_t intervalNs = 10'000'000'000;  // a player without a connection misses it the first time
  const bool isAllDone = std::ranges::all_of(active, [](const Member* member) { return member->lastReport.isDone; });
  if (nowNs < nextClosingNs || !isAllDone) return;
  nextClosingNs = nowNs + intervalNs;
  EndPlayTime(server);
}

bool Team::IsIdle(const Member& member) const {
  const PlayerReport& last = member.lastReport;
  return last.isIdle && (last.port == 0 || server.IsIdle(last.port, last.bytesSent, last.bytesReceived));
}

// The members who are furthest behind render their next frame, and the others go on waiting. But if bytes are still on
// their way to or from some members, only these get a reply: they handle the bytes, and report again.
void Team::ReplyToWaiting(const std::vector<Member*>& active, int64_t nowNs) {
  using std::chrono::steady_clock;
  constexpr std::chrono::seconds maxWait{5};  // real time: some bytes may never arrive, as on a broken connection
  const bool isAllIdle = std::ranges::all_of(active, [this](const Member* member) { return IsIdle(*member); });
  const bool canContinue = isAllIdle || steady_clock::now() - lastAdvance > maxWait;
  if (canContinue) {
    lastAdvance = steady_clock::now();
    clock.AdvanceNs(std::max<int64_t>(nowNs - clock.MonotonicNs(), 0));
  }
  const auto stillPlays = [](const Member* member) { return !member->lastReport.isDone; };
  const auto firstPlaying = std::ranges::find_if(active, stillPlays);
  const Member& leader = firstPlaying == active.end() ? *active.front() : **firstPlaying;
  const TeamReply reply{.canContinue = canContinue,
                        .players = int(std::ranges::count_if(active, stillPlays)),
                        .leader = leader.player,
                        .leaderUin = leader.lastReport.uin};
  for (Member* const member : active) {
    const bool goesOnWaiting = canContinue ? member->lastReport.timeNs > nowNs : IsIdle(*member);
    if (goesOnWaiting) continue;
    member->isWaiting = false;
    send(member->socket, &reply, sizeof reply, MSG_NOSIGNAL);  // no signal if his process has ended
  }
}
