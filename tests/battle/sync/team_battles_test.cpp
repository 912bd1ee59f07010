// Battles of three, each member a process of its own. Devices lag and show things late, inputs are missing, a member
// may leave at any moment, and still all compute the same battle.
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <deque>

#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "shell/events/network.h"
#include "support/device.h"

namespace {

constexpr std::size_t team = 3;
constexpr int frames = 400;

// The same seed gives the same series, so a battle's choices can be repeated. The unsigned state
// wraps on overflow, and Below takes its upper 16 bits because the low bits of such a generator
// repeat soon. The end must be above 0.
class Chance {
 public:
  explicit Chance(int seed) : state(uint32_t(seed) * 2654435761u + 1) {}
  int Below(int end) {
    state = state * 1664525 + 1013904223;
    return int((state >> 16) % uint32_t(end));
  }

 private:
  uint32_t state;
};

// A stream socket keeps no message borders, so the length goes first. send may take only a part,
// hence the loop, and MSG_NOSIGNAL turns a closed other side into a Failure instead of a deadly
// signal.
void Write(int channel, const std::string& text) {
  const std::size_t size = text.size();
  std::string message(reinterpret_cast<const char*>(&size), sizeof size);
  message += text;
  for (std::size_t sent = 0; sent < message.size();) {
    const ssize_t now = send(channel, message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
    if (now <= 0) throw Failure("the other side is gone");
    sent += std::size_t(now);
  }
}

std::string Read(int channel) {
  const auto read = [channel](char* to, std::size_t size) {
    // recv may also deliver a part, and it returns 0 once the other side has closed. A size of 0
    // skips the loop, so an empty text doesn't wait.
    for (ssize_t now; size > 0; to += now, size -= std::size_t(now)) {
      if ((now = recv(channel, to, size, 0)) <= 0) throw Failure("the other side is gone");
    }
  };
  std::size_t size = 0;
  read(reinterpret_cast<char*>(&size), sizeof size);
  std::string text(size, '\0');
  read(text.data(), size);
  return text;
}

// He helps who has fallen, fights whom he sees, and goes on.
void Act(WorldMgr& world, Chance& chance, PlayerInput& input) {
  const Player* const hero = world.EntHost();
  if (!hero) return;
  const BaseEntity* goal = nullptr;
  FP reach = 1;
  for (auto* const monster : world.GetMonsters()) {
    if (!monster->IsDead()) goal = monster, reach = 2;
  }
  // Runs after the search for monsters, so a fallen mate takes precedence over a living monster,
  // and he is approached more closely.
  for (const Player* const mate : world.GetPlayers()) {
    if (mate != hero && mate->IsDead()) goal = mate, reach = 0.5_fp;
  }
  const TSVector way = goal ? goal->Position() - hero->Position() : TSVector{0, 0, -5};
  input.inputDir = way.Length() > reach ? TSVector2{way.x, way.z}.Normalized() : TSVector2();
  if (chance.Below(8) == 0) input.inputDir = {FP(chance.Below(3) - 1), FP(chance.Below(3) - 1)};
  input.isInputFire = chance.Below(3) == 0;
  input.touchState = 3;
  input.isLongPress = chance.Below(20) == 0;
  if (chance.Below(3) == 0) input.skillId = 1 + chance.Below(6);
}

void Play(int battle, std::size_t own, int channel) {
  Device device(own, team);
  LevelRun& run = device.run;
  const WorldMgr& world = run.World();
  // Differs for each member of each battle: member 1 of battle 2 gets 2 * 3 + 1 = 7.
  Chance chance(battle * int(team) + int(own));
  run.answersEvery = 1 + chance.Below(6);
  std::deque<std::string> inputs;
  std::vector<uint64_t> hashes(frames + 1);
  // Depends on the battle alone, so each process hands out the same weapons. In battle 4 it starts
  // at 12, the last of the 13, and goes on with 0 and 1.
  int weapon = battle * int(team);
  for (Player* const hero : run.World().GetPlayers()) {
    constexpr int weapons[] = {80009, 80013, 80021, 80025, 80028, 80035, 80056,
                               80062, 81105, 83022, 90012, 90013, 90015};
    hero->SetHPValue(150);  // some will fall
    hero->WeaponComp->OnPickWeapon(weapons[weapon++ % std::ssize(weapons)], 1, hero->Position(), false, false, false);
  }
  FrameSyncMgr::pilot = [&](PlayerInput& input) { Act(run.World(), chance, input); };
  const auto step = [&] {
    run.Step();
    for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(sent.tarsMsg.Get());
      if (input && input->PlayerInput) inputs.push_back(input->PlayerInput->Encoded());
    }
    run.Forget();
    // Stored by the tick reached. If a step plays two frames, the one passed over keeps its 0.
    hashes[std::size_t(world.CurTick)] = StateHash(world);
  };
  for (int tick = 0, busy = 0; tick < frames; ++tick) {
    // About every tenth time an input is held back although one is ready. It stays at the front of
    // the queue, so it comes late but in order. An empty text means no input.
    const bool sends = !inputs.empty() && chance.Below(10) > 0;
    Write(channel, sends ? inputs.front() : "");
    if (sends) inputs.pop_front();
    // Read only after the own input is sent, because the other side collects from all members
    // before it answers. The notice comes first, then one text per member.
    const std::string notice = Read(channel);
    Inputs group;
    for (auto& input : group) {
      const std::string text = Read(channel);
      if (text.empty()) continue;
      input = Make<TPlayerInputData>();
      input->ReadFrom(text);
    }
    device.Receive(tick, group);
    if (!notice.empty()) {
      const auto leaves = Make<TNotifyPVPKickOff>();
      leaves->ReadFrom(notice);
      GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().PushLeaving(leaves);
    }
    if (chance.Below(40) == 0) busy = chance.Below(30);
    // A busy of 3 waits for two ticks and steps in the third. Messages are still exchanged
    // meanwhile, so nobody else is held up.
    if (busy > 0 && --busy > 0) {
      run.Wait(66);  // all at once later
    } else {
      step();
    }
  }
  // Catches up on frames missed while busy. The limit ends a run that is stuck, whose last hash
  // then stays 0.
  for (int more = 0; world.CurTick < frames && more < frames; ++more) step();
  Write(channel, std::string(reinterpret_cast<const char*>(hashes.data()), hashes.size() * sizeof hashes[0]));
}

// The parent's handle on one forked process. The child plays inside the constructor and never
// returns from it.
struct Member {
  Member(int battle, std::size_t own) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0 || (process = fork()) < 0) throw Failure("no process");
    channel = ends[0];
    if (process > 0) {
      // With this copy closed, the child holds the only other end, and its exit ends a waiting
      // Read.
      close(ends[1]);
      return;
    }
    close(ends[0]);
    try {
      Play(battle, own, ends[1]);
    } catch (const std::exception&) {  // he left
    }
    // Leaves at once, so the child neither continues the parent's loop nor runs its exit handlers.
    _exit(0);
  }
  ~Member() { Leave(); }
  // Closing alone would leave the connection open through the inherited copies, and waitpid would
  // wait forever. After shutdown the child's next Read or Write throws and it exits. The flag
  // makes the destructor harmless after an early leave.
  void Leave() {
    if (std::exchange(gone, true)) return;
    shutdown(channel, SHUT_RDWR);  // the others have inherited it
    close(channel);
    waitpid(process, nullptr, 0);
  }

  int channel;
  bool gone = false;
  pid_t process;
};

TEST(TeamBattles, EndAlikeForAllWhoStay) {
  for (int battle = 0; battle < 15; ++battle) {  // in the thirteenth nobody is left on his feet
    // A deque constructs its members in place and never moves them. A copied Member would end the
    // process when it is destroyed.
    std::deque<Member> members;
    for (std::size_t own = 0; own < team; ++own) members.emplace_back(battle, own);
    Chance chance(1000 + battle);
    const std::size_t leaver = std::size_t(chance.Below(team));
    // In even battles somebody leaves at tick 379 at the latest, and the notice follows up to 19
    // ticks later, at most at 398, still within the battle. In odd ones both ticks lie at 400 or
    // beyond and are never reached.
    const int leaves = battle % 2 == 0 ? chance.Below(frames - 20) : frames;
    const int noticed = leaves + chance.Below(20);
    for (int tick = 0; tick < frames; ++tick) {
      if (tick == leaves) members[leaver].Leave();
      std::string notice;
      if (tick == noticed) {
        const auto kick = Make<TNotifyPVPKickOff>();
        kick->MemPos = uint8_t(leaver + 1);
        notice = kick->Encoded();
      }
      // The text of a member who is gone stays empty, which the others take as a missing input.
      std::array<std::string, team> inputs;
      for (std::size_t i = 0; i < team; ++i) {
        if (!members[i].gone) inputs[i] = Read(members[i].channel);
      }
      for (const Member& member : members) {
        if (member.gone) continue;
        Write(member.channel, notice);
        for (const std::string& input : inputs) Write(member.channel, input);
      }
    }
    std::vector<uint64_t> known(frames + 1);  // by frame; who catches up plays two at once
    for (const Member& member : members) {
      if (member.gone) continue;
      const std::string result = Read(member.channel);
      ASSERT_EQ(result.size(), known.size() * sizeof known[0]);
      const auto* const hashes = reinterpret_cast<const uint64_t*>(result.data());
      EXPECT_NE(hashes[frames], 0u) << "never came to the end";
      for (std::size_t frame = 0; frame < known.size(); ++frame) {
        // The first member with a hash for this frame sets the measure for those after him. A 0
        // means that he recorded none, so it is not compared.
        if (known[frame] == 0) known[frame] = hashes[frame];
        if (hashes[frame] != 0) {
          ASSERT_EQ(known[frame], hashes[frame]) << "battle " << battle << ", frame " << frame;
        }
      }
    }
  }
}

}  // namespace
