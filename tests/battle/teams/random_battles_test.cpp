// Random battles of two to four players, with any monsters, weapons, spells and things. Each device is a process of its
// own, and the test is their battle server. Devices lag, stop for seconds and show things late. Inputs are missing.
// Heroes die, and players leave or never come. Still, all devices have to compute the same battle.
//
// Each battle has a number, which decides everything in it. The test plays the battles from 0 on, for 8 seconds: a slow
// machine plays fewer of them, but the test never takes long. To search for a fault:
//   TEAM_SECONDS=60       for so long
//   TEAM_BATTLES=10-1010  the battles from 10 to 1009, however long it takes
//   TEAM_FRAME=341        prints where everything is in this frame, on each device
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/random_mgr.h"
#include "config/data_table_mgr.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "config/tables/weapons.h"
#include "platform/text.h"
#include "shell/events/network.h"
#include "support/device.h"

namespace {

constexpr int frameCount = 400;  // of each battle

// Random numbers for the test, which are the same on each computer. The battle has its own, which must not be used up.
class BattleRandom {
 public:
  explicit BattleRandom(int seed) : state(uint32_t(seed) * 2654435761u + 1) {}
  int Below(int end) {  // from 0 on
    state = state * 1664525 + 1013904223;
    return int((state >> 16) % uint32_t(end));
  }
  template <class List>
  auto PickFrom(const List& list) {
    return list[std::size_t(Below(int(std::size(list))))];
  }

 private:
  uint32_t state;
};

// --- texts between two processes, by a socket

void SendText(int channel, const std::string& text) {
  const std::size_t size = text.size();
  std::string message(reinterpret_cast<const char*>(&size), sizeof size);
  message += text;
  for (std::size_t sent = 0; sent < message.size();) {
    const ssize_t count = send(channel, message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
    if (count <= 0) throw Failure("the other side is gone");
    sent += std::size_t(count);
  }
}

std::string ReceiveText(int channel) {
  const auto read = [channel](char* buffer, std::size_t missing) {
    while (missing > 0) {
      const ssize_t count = recv(channel, buffer, missing, 0);
      if (count <= 0) throw Failure("the other side is gone");
      buffer += count;
      missing -= std::size_t(count);
    }
  };
  std::size_t size = 0;
  read(reinterpret_cast<char*>(&size), sizeof size);
  std::string text(size, '\0');
  read(text.data(), size);
  return text;
}

// --- a battle, the same for all its devices

template <class Rows, class Key>
std::vector<int> CollectIDs(const Rows& rows, Key key, int first, int last) {
  std::vector<int> ids;
  for (const auto& row : rows) {
    if (const int id = row.*key; id >= first && id <= last) ids.push_back(id);
  }
  return ids;
}

struct Battle {
  explicit Battle(int number) : number(number), chance(1000 + number), teamSize(std::size_t(2 + chance.Below(3))) {
    const auto& tables = DataTableMgr::Instance();
    auto weapons = CollectIDs(tables.GetAllWeapon_Remote(), &TWeapon_Remote::iWeaponID, 80001, 89999);
    const auto meleeWeapons = CollectIDs(tables.GetAllWeapon_Near(), &TWeapon_Near::iWeaponID, 90001, 99999);
    weapons.insert(weapons.end(), meleeWeapons.begin(), meleeWeapons.end());
    const auto spells = CollectIDs(tables.GetAllSkill_skill(), &TSkill_skill::iSkillID, 2001, 2999);
    for (std::size_t i = 0; i < teamSize; ++i) {
      heroes.push_back({.weapons = {chance.PickFrom(weapons), chance.PickFrom(weapons)},
                        .hp = chance.Below(2) == 0 ? 150 : 2000});  // with 150, he soon dies. With 2000, he fights on
      for (int left = chance.Below(6); left > 0; --left) heroes.back().spells.push_back(chance.PickFrom(spells));
    }
    CreateMap();
    leaver = std::size_t(chance.Below(int(teamSize)));
    const bool somebodyLeaves = chance.Below(2) == 0;
    if (somebodyLeaves) {
      const bool neverCame = chance.Below(3) == 0;
      leaveFrame = neverCame ? 0 : chance.Below(frameCount - 20);
    }
    noticeFrame = leaveFrame == 0 ? 0 : leaveFrame + chance.Below(20);
  }

  // The map of LevelRun, with any monsters and things in the hall, and any boss in the room behind it.
  void CreateMap() {
    const auto& tables = DataTableMgr::Instance();
    const auto monsters = CollectIDs(tables.GetAllSoldier_soldier(), &TSoldier_soldier::iCharID, 100000, 149999);
    const auto bosses = CollectIDs(tables.GetAllCharacter_Char(), &TCharacter_Char::iID, 150001, 150998);
    constexpr int things[] = {
        10200, 10303, 10304,                        // a rock, a tree and ore
        10400, 10406,                               // spikes in the floor, and mud
        10700, 10703, 10704,  10705, 10800,         // a merchant, events and a reward
        10900, 10901, 10902,  10903, 10904, 10905,  // fighting traps. (10900 is only a cage if the game puts it there)
        13011, 13012, 210001, 210002                // boxes and animals
    };
    map = LevelRun::drawing;

    // --- things: the letters a, b and c stand for one kind each. Up to two of each kind lie in the row of the
    // monsters, and in the rows before and behind it
    const std::size_t monsterRow = map.find("#.d...D.#"), rowLength = std::string_view(" #.......#\n").size();
    std::string legend = "\n";
    for (char letter = 'a'; letter < 'd'; ++letter) {
      legend += letter + Format(" {0}\n", chance.PickFrom(things));
      for (int left = 1 + chance.Below(2); left > 0; --left) {
        const std::size_t row = monsterRow + rowLength * std::size_t(chance.Below(3)) - rowLength;
        char& cell = map[row + std::size_t(2 + chance.Below(5))];
        if (cell == '.') cell = letter;
      }
    }

    // --- monsters: of two waves, and the boss
    const auto replace = [&](std::string_view dummies, const std::string& ids) {
      map.replace(map.find(dummies), dummies.size(), ids);
    };
    replace("119999 119999", Format("{0} {1}", chance.PickFrom(monsters), chance.PickFrom(monsters)));
    replace("0 119999", Format("0 {0}", chance.PickFrom(monsters)));
    replace("150999", std::to_string(chance.PickFrom(bosses)));
    map = legend + map;
  }

  // Gives the heroes their life, weapons and spells, before the first input.
  void Prepare(WorldMgr& world) const {
    for (std::size_t i = 0; i < teamSize; ++i) {
      Player& hero = *world.GetPlayers()[i];
      const HeroSetup& setup = heroes[i];
      if (setup.hp > hero.HPMaxValue()) hero.DataEntity->ExcuteAttributes("HPMax", setup.hp);  // adds them
      hero.SetHPValue(setup.hp);
      for (const int weapon : setup.weapons) hero.WeaponComp->OnPickWeapon(weapon, {.createPos = hero.Position()});
      for (const int spell : setup.spells) hero.AddPassiveSkill(spell);
    }
  }

  struct HeroSetup {
    std::array<int, 2> weapons;
    std::vector<int> spells;
    int hp;
  };
  const int number;
  BattleRandom chance;
  const std::size_t teamSize;
  std::vector<HeroSetup> heroes;
  std::string map;
  std::size_t leaver;           // the index of the player who leaves
  int leaveFrame = frameCount;  // 0: he never came. frameCount: nobody leaves
  int noticeFrame;              // the server tells the others in this frame
};

// --- a device

// To find out where two devices differ. -1: none
const int printedFrame = std::getenv("TEAM_FRAME") ? std::atoi(std::getenv("TEAM_FRAME")) : -1;

void PrintState(std::size_t own, const WorldMgr& world) {
  const auto print = [&](const BaseEntity& entity) {
    StateHasher hash;
    entity.AddTo(hash);
    const TSVector place = entity.Position();
    std::fprintf(stderr, "member %zu: %d of type %d at %g %g %g, %016llx\n", own, entity.ID, entity.IDType,
                 place.x.ToFloat(), place.y.ToFloat(), place.z.ToFloat(), static_cast<unsigned long long>(hash.value));
  };
  std::fprintf(stderr, "member %zu: chance %lld\n", own, static_cast<long long>(RandomMgr::Get().Seed()));
  for (const auto& [id, entity] : world.EntitiesByID()) print(*entity);
  for (const auto& bullet : world.BulletList) print(*bullet);
}

// What this device's player does. His hero goes to dead friends, then to monsters, and otherwise to the next room. He
// also does random things.
void ChooseInput(WorldMgr& world, BattleRandom& chance, PlayerInput& input) {
  const Player* const hero = world.EntHost();
  if (!hero) return;
  const BaseEntity* goal = nullptr;
  FP stopDistance = 1;
  for (auto* const monster : world.GetMonsters()) {
    if (!monster->IsDead()) goal = monster, stopDistance = 2;
  }
  for (const Player* const mate : world.GetPlayers()) {
    if (mate != hero && mate->IsDead()) goal = mate, stopDistance = 0.5_fp;
  }
  constexpr TSVector toNextRoom{0, 0, -5};
  const TSVector toGoal = goal ? goal->Position() - hero->Position() : toNextRoom;
  input.inputDir = toGoal.Length() > stopDistance ? TSVector2{toGoal.x, toGoal.z}.Normalized() : TSVector2();
  if (chance.Below(8) == 0) input.inputDir = {FP(chance.Below(3) - 1), FP(chance.Below(3) - 1)};
  input.isInputFire = chance.Below(3) == 0;
  input.touchState = int(InputUIEventType::PressDown);
  input.isLongPress = chance.Below(20) == 0;
  if (chance.Below(3) == 0) input.skillId = 1 + chance.Below(6);  // 6 is no button, and counts as the active skill
}

// What the test compares. Each device sends it at the end of the battle.
struct Result {
  std::array<uint64_t, frameCount + 1> hashes{};  // after each frame. 0: two frames were computed at once
  uint64_t heroCount = 0;                         // who are left
  uint64_t deadMonsters = 0;
};

// Plays the battle on the device of one player.
void Play(const Battle& battle, std::size_t own, int channel) {
  Device device(own, battle.teamSize, battle.map, battle.number);
  LevelRun& run = device.run;
  const WorldMgr& world = run.World();
  BattleRandom chance(battle.number * 4 + int(own));
  run.replyInterval = 1 + chance.Below(6);
  std::deque<std::string> inputsToSend;
  Result result;
  std::set<int> deadMonsters;  // by their run-time ids
  battle.Prepare(run.World());
  FrameSyncMgr::pilot = [&](PlayerInput& input) { ChooseInput(run.World(), chance, input); };
  const auto step = [&] {
    run.Step();
    for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(sent.tarsMsg.Get());
      if (input && input->PlayerInput) inputsToSend.push_back(input->PlayerInput->Encoded());
    }
    run.ClearEvents();
    result.hashes[std::size_t(world.CurTick)] = StateHash(world);
    for (const MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IsDead()) deadMonsters.insert(monster->ID);
    }
    if (world.CurTick == printedFrame) PrintState(own, world);
  };

  int busyFrames = 0;  // the device computes nothing during these
  for (int tick = 0; tick < frameCount; ++tick) {
    // --- its input goes to the server. Now and then it comes too late, and is lost
    const bool isInTime = !inputsToSend.empty() && chance.Below(10) > 0;
    SendText(channel, isInTime ? inputsToSend.front() : "");
    if (!inputsToSend.empty()) inputsToSend.pop_front();

    // --- the inputs of all players come back, and perhaps the notice that a player has left
    const std::string notice = ReceiveText(channel);
    Inputs inputs;
    for (auto& input : inputs) {
      const std::string text = ReceiveText(channel);
      if (text.empty()) continue;
      input = Make<TPlayerInputData>();
      input->ReadFrom(text);
    }
    const auto queueNotice = [&] {
      if (notice.empty()) return;
      const auto kickOff = Make<TNotifyPVPKickOff>();
      kickOff->ReadFrom(notice);
      GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().QueueKickOff(kickOff);
    };
    // A player who has left is removed behind the newest frame that came before the notice. If he never came, there is
    // none: the notice came while the team was loading.
    if (tick == 0) queueNotice();
    device.ReceiveInputs(tick, inputs);
    if (tick > 0) queueNotice();

    // --- it computes the frame, or lags behind for up to 2 s, and sometimes for up to 6 s
    if (chance.Below(40) == 0) busyFrames = chance.Below(chance.Below(4) == 0 ? 90 : 30);
    if (busyFrames > 0 && --busyFrames > 0) {
      run.AdvanceClockMs(LogicFrameDelta);  // it catches up later
    } else {
      step();
    }
  }
  for (int more = 0; world.CurTick < frameCount && more < frameCount; ++more) step();
  result.heroCount = run.World().GetPlayers().size();
  result.deadMonsters = deadMonsters.size();
  SendText(channel, std::string(reinterpret_cast<const char*>(&result), sizeof result));
}

// --- the server

// A player's device, as the server sees it: a process, and the channel to it.
struct Member {
  Member(const Battle& battle, std::size_t own) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0 || (process = fork()) < 0) throw Failure("no process");
    channel = ends[0];
    const bool isServer = process > 0;
    if (isServer) {
      close(ends[1]);
      return;
    }
    close(ends[0]);
    try {
      Play(battle, own, ends[1]);
    } catch (const std::exception& failure) {
      const bool hasLeft = own == battle.leaver && battle.leaveFrame < frameCount;  // finds that the server is gone
      if (!hasLeft) std::fprintf(stderr, "battle %d, member %zu: %s\n", battle.number, own, failure.what());
    }
    _exit(0);
  }
  ~Member() { Leave(); }
  void Leave() {
    if (std::exchange(hasLeft, true)) return;
    shutdown(channel, SHUT_RDWR);  // close() isn't enough: the processes of later members have inherited the channel
    close(channel);
    waitpid(process, nullptr, 0);
  }

  int channel;
  bool hasLeft = false;
  pid_t process;
};

// The results of two devices have to agree in each frame of which both have noted the hash. A device that catches up
// computes two frames in a step, and only notes the second one. Returns the number of monsters that died.
uint64_t CompareResults(const Battle& battle, const std::deque<Member>& members) {
  uint64_t deadMonsters = 0;
  std::array<uint64_t, frameCount + 1> agreed{};  // by frame. 0: no device has told it yet
  for (const Member& member : members) {
    if (member.hasLeft) continue;
    const std::string text = ReceiveText(member.channel);
    Result result;
    if (text.size() != sizeof result) throw Failure("a device has sent no result");
    std::memcpy(&result, text.data(), sizeof result);
    EXPECT_NE(result.hashes[frameCount], 0u) << "never came to the end";
    deadMonsters = result.deadMonsters;

    // A notice takes effect in the next frame. So if it comes in the last ones, the hero may still be there at the end.
    const bool isRemoved = battle.noticeFrame < frameCount - 5, nobodyLeaves = battle.noticeFrame >= frameCount;
    if (isRemoved || nobodyLeaves) {
      EXPECT_EQ(result.heroCount, battle.teamSize - (isRemoved ? 1 : 0)) << "heroes are left";
    }

    for (std::size_t frame = 0; frame < agreed.size(); ++frame) {
      const uint64_t hash = result.hashes[frame];
      if (agreed[frame] == 0) agreed[frame] = hash;
      if (hash == 0) continue;
      EXPECT_EQ(agreed[frame], hash) << "frame " << frame;
      if (agreed[frame] != hash) return deadMonsters;  // all later frames differ, too
    }
  }
  return deadMonsters;
}

uint64_t PlayTogether(int number) {  // returns the number of monsters that died
  Battle battle(number);
  std::deque<Member> members;
  for (std::size_t own = 0; own < battle.teamSize; ++own) members.emplace_back(battle, own);
  for (int tick = 0; tick < frameCount; ++tick) {
    if (tick == battle.leaveFrame) members[battle.leaver].Leave();
    std::string notice;
    if (tick == battle.noticeFrame) {
      const auto kickOff = Make<TNotifyPVPKickOff>();
      kickOff->MemPos = uint8_t(battle.leaver + 1);
      notice = kickOff->Encoded();
    }
    std::array<std::string, std::tuple_size_v<Inputs>> inputs;
    for (std::size_t i = 0; i < battle.teamSize; ++i) {
      if (!members[i].hasLeft) inputs[i] = ReceiveText(members[i].channel);
    }
    for (const Member& member : members) {
      if (member.hasLeft) continue;
      SendText(member.channel, notice);
      for (const std::string& input : inputs) SendText(member.channel, input);
    }
  }
  return CompareResults(battle, members);
}

TEST(RandomBattles, AllDevicesOfATeamComputeTheSameBattle) {
  LoadSampleGame();
  int number = 0, end = INT_MAX;
  const char* const range = std::getenv("TEAM_BATTLES");
  if (range) std::sscanf(range, "%d-%d", &number, &end);
  const char* const seconds = std::getenv("TEAM_SECONDS");
  const auto now = std::chrono::steady_clock::now;
  const auto stopTime = now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 8);
  const auto goesOn = [&] { return range || (now() < stopTime && !HasFailure()); };
  uint64_t deadMonsters = 0;
  for (; number < end && goesOn(); ++number) {
    SCOPED_TRACE("battle " + std::to_string(number));
    EXPECT_NO_THROW(deadMonsters += PlayTogether(number));
  }
  if (!range) EXPECT_GT(deadMonsters, 0u) << "nobody has fought";
}

}  // namespace
