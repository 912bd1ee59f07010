// Battles of two to four devices, each a process of its own: any monsters, weapons, spells and things. Devices lag,
// stop for seconds and show things late, inputs are missing, members fall, leave or never come, and still all compute
// the same battle. TEAM_BATTLES=10-1010 plays these; else they are played from the first on, for TEAM_SECONDS or eight.
// TEAM_FRAME=341 shows who is where on each device in that frame.
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>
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

constexpr int frameCount = 400;

class BattleRandom {
 public:
  explicit BattleRandom(int seed) : state(uint32_t(seed) * 2654435761u + 1) {}
  int Below(int end) {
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

void SendText(int channel, const std::string& text) {
  const std::size_t size = text.size();
  std::string message(reinterpret_cast<const char*>(&size), sizeof size);
  message += text;
  for (std::size_t sent = 0; sent < message.size();) {
    const ssize_t now = send(channel, message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
    if (now <= 0) throw Failure("the other side is gone");
    sent += std::size_t(now);
  }
}

std::string ReceiveText(int channel) {
  const auto read = [channel](char* to, std::size_t size) {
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
    const auto weapons = [&] {
      auto all = CollectIDs(tables.GetAllWeapon_Remote(), &TWeapon_Remote::iWeaponID, 80001, 89999);
      for (const int id : CollectIDs(tables.GetAllWeapon_Near(), &TWeapon_Near::iWeaponID, 90001, 99999))
        all.push_back(id);
      return all;
    }();
    const auto spells = CollectIDs(tables.GetAllSkill_skill(), &TSkill_skill::iSkillID, 2001, 2999);
    for (std::size_t i = 0; i < teamSize; ++i) {
      heroes.push_back({chance.PickFrom(weapons), chance.PickFrom(weapons), {}, chance.Below(2) == 0 ? 150 : 2000});
      for (int left = chance.Below(6); left > 0; --left) heroes.back().spells.push_back(chance.PickFrom(spells));
    }
    CreateMap();
    leaver = std::size_t(chance.Below(int(teamSize)));
    if (chance.Below(2) == 0)
      leaveFrame = chance.Below(3) == 0 ? 0 : chance.Below(frameCount - 20);  // 0: he never came
    noticedFrame = leaveFrame == 0 ? 0 : leaveFrame + chance.Below(20);
  }

  // The hall has any monsters and things, the room behind it any boss.
  void CreateMap() {
    const auto& tables = DataTableMgr::Instance();
    const auto monsters = CollectIDs(tables.GetAllSoldier_soldier(), &TSoldier_soldier::iCharID, 100000, 149999);
    const auto bosses = CollectIDs(tables.GetAllCharacter_Char(), &TCharacter_Char::iID, 150001, 150998);
    constexpr int things[] = {10200, 10303, 10304, 10400, 10406, 10700, 10703, 10704, 10705,  10800,
                              10900, 10901, 10902, 10903, 10904, 10905, 13011, 13012, 210001, 210002};
    map = LevelRun::drawing;
    const auto hall = map.find("#.d...D.#"), row = std::string_view(" #.......#\n").size();
    std::string letters = "\n";
    for (char letter = 'a'; letter < 'd'; ++letter) {
      letters += letter + Format(" {0}\n", chance.PickFrom(things));
      for (int left = 1 + chance.Below(2); left > 0; --left) {
        char& cell = map[hall + row * std::size_t(chance.Below(3)) - row + std::size_t(2 + chance.Below(5))];
        if (cell == '.') cell = letter;
      }
    }
    const auto put = [&](std::string_view dummy, const std::string& others) {
      map.replace(map.find(dummy), dummy.size(), others);
    };
    put("119999 119999", Format("{0} {1}", chance.PickFrom(monsters), chance.PickFrom(monsters)));
    put("0 119999", Format("0 {0}", chance.PickFrom(monsters)));
    put("150999", std::to_string(chance.PickFrom(bosses)));
    map = letters + map;
  }

  // Whom the first input finds is armed, has learned, and may fall.
  void Prepare(WorldMgr& world) const {
    for (std::size_t i = 0; i < teamSize; ++i) {
      Player& hero = *world.GetPlayers()[i];
      const Member& member = heroes[i];
      if (member.hp > hero.HPMaxValue()) hero.DataEntity->ExcuteAttributes("HPMax", member.hp);
      hero.SetHPValue(member.hp);
      for (const int weapon : member.weapons) { hero.WeaponComp->OnPickWeapon(weapon, {.createPos = hero.Position()}); }
      for (const int spell : member.spells) hero.AddPassiveSkill(spell);
    }
  }

  struct Member {
    std::array<int, 2> weapons;
    std::vector<int> spells;
    int hp;
  };
  const int number;
  BattleRandom chance;
  const std::size_t teamSize;
  std::vector<Member> heroes;
  std::string map;
  std::size_t leaver;
  int leaveFrame = frameCount, noticedFrame;  // at which frame
};

// --- a device

// For a look at where two differ.
const int shownFrame = std::getenv("TEAM_FRAME") ? std::atoi(std::getenv("TEAM_FRAME")) : -1;

void PrintState(std::size_t own, const WorldMgr& world) {
  const auto line = [&](const BaseEntity& entity) {
    StateHasher hash;
    entity.AddTo(hash);
    const TSVector place = entity.Position();
    std::fprintf(stderr, "member %zu: %d of type %d at %g %g %g, %016llx\n", own, entity.ID, entity.IDType,
                 place.x.ToFloat(), place.y.ToFloat(), place.z.ToFloat(), static_cast<unsigned long long>(hash.value));
  };
  std::fprintf(stderr, "member %zu: chance %lld\n", own, static_cast<long long>(RandomMgr::Get().Seed()));
  for (const auto& [id, entity] : world.EntitiesByID()) line(*entity);
  for (const auto& bullet : world.BulletList) line(*bullet);
}

// He helps who has fallen, fights whom he sees, and goes on.
void ChooseInput(WorldMgr& world, BattleRandom& chance, PlayerInput& input) {
  const Player* const hero = world.EntHost();
  if (!hero) return;
  const BaseEntity* goal = nullptr;
  FP reach = 1;
  for (auto* const monster : world.GetMonsters()) {
    if (!monster->IsDead()) goal = monster, reach = 2;
  }
  for (const Player* const mate : world.GetPlayers()) {
    if (mate != hero && mate->IsDead()) goal = mate, reach = 0.5_fp;
  }
  const TSVector way = goal ? goal->Position() - hero->Position() : TSVector{0, 0, -5};
  input.inputDir = way.Length() > reach ? TSVector2{way.x, way.z}.Normalized() : TSVector2();
  if (chance.Below(8) == 0) input.inputDir = {FP(chance.Below(3) - 1), FP(chance.Below(3) - 1)};
  input.isInputFire = chance.Below(3) == 0;
  input.touchState = int(InputUIEventType::PressDown);
  input.isLongPress = chance.Below(20) == 0;
  if (chance.Below(3) == 0) input.skillId = 1 + chance.Below(6);  // any action button
}

void Play(const Battle& battle, std::size_t own, int channel) {
  Device device(own, battle.teamSize, battle.map, battle.number);
  LevelRun& run = device.run;
  const WorldMgr& world = run.World();
  BattleRandom chance(battle.number * 4 + int(own));
  run.replyInterval = 1 + chance.Below(6);
  std::deque<std::string> inputs;
  std::vector<uint64_t> hashes(frameCount + 1);
  battle.Prepare(run.World());
  FrameSyncMgr::pilot = [&](PlayerInput& input) { ChooseInput(run.World(), chance, input); };
  const auto step = [&] {
    run.Step();
    for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(sent.tarsMsg.Get());
      if (input && input->PlayerInput) inputs.push_back(input->PlayerInput->Encoded());
    }
    run.ClearEvents();
    hashes[std::size_t(world.CurTick)] = StateHash(world);
    if (world.CurTick == shownFrame) PrintState(own, world);
  };
  for (int tick = 0, busy = 0; tick < frameCount; ++tick) {
    const bool sends = !inputs.empty() && chance.Below(10) > 0;
    SendText(channel, sends ? inputs.front() : "");
    if (sends) inputs.pop_front();
    const std::string notice = ReceiveText(channel);
    Inputs group;
    for (auto& input : group) {
      const std::string text = ReceiveText(channel);
      if (text.empty()) continue;
      input = Make<TPlayerInputData>();
      input->ReadFrom(text);
    }
    const auto takeNotice = [&] {
      const auto leaves = Make<TNotifyPVPKickOff>();
      leaves->ReadFrom(notice);
      GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().QueueKickOff(leaves);
    };
    if (!notice.empty() && tick == 0) takeNotice();  // while the team was loading
    device.ReceiveInputs(tick, group);
    if (!notice.empty() && tick > 0) takeNotice();
    if (chance.Below(40) == 0) busy = chance.Below(chance.Below(4) == 0 ? 90 : 30);
    if (busy > 0 && --busy > 0) {
      run.AdvanceClockMs(66);  // all at once later
    } else {
      step();
    }
  }
  for (int more = 0; world.CurTick < frameCount && more < frameCount; ++more) step();
  hashes.push_back(run.World().GetPlayers().size());
  SendText(channel, std::string(reinterpret_cast<const char*>(hashes.data()), hashes.size() * sizeof hashes[0]));
}

struct Member {
  Member(const Battle& battle, std::size_t own) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0 || (process = fork()) < 0) throw Failure("no process");
    channel = ends[0];
    if (process > 0) {
      close(ends[1]);
      return;
    }
    close(ends[0]);
    try {
      Play(battle, own, ends[1]);
    } catch (const std::exception& failure) {
      if (own != battle.leaver) std::fprintf(stderr, "battle %d, member %zu: %s\n", battle.number, own, failure.what());
    }
    _exit(0);
  }
  ~Member() { Leave(); }
  void Leave() {
    if (std::exchange(hasLeft, true)) return;
    shutdown(channel, SHUT_RDWR);  // the others have inherited it
    close(channel);
    waitpid(process, nullptr, 0);
  }

  int channel;
  bool hasLeft = false;
  pid_t process;
};

void PlayTogether(int number) {
  Battle battle(number);
  std::deque<Member> members;
  for (std::size_t own = 0; own < battle.teamSize; ++own) members.emplace_back(battle, own);
  for (int tick = 0; tick < frameCount; ++tick) {
    if (tick == battle.leaveFrame) members[battle.leaver].Leave();
    std::string notice;
    if (tick == battle.noticedFrame) {
      const auto kick = Make<TNotifyPVPKickOff>();
      kick->MemPos = uint8_t(battle.leaver + 1);
      notice = kick->Encoded();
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
  std::vector<uint64_t> known(frameCount + 1);  // by frame; who catches up plays two at once
  for (const Member& member : members) {
    if (member.hasLeft) continue;
    const std::string result = ReceiveText(member.channel);
    ASSERT_EQ(result.size(), (known.size() + 1) * sizeof known[0]);
    const auto* const hashes = reinterpret_cast<const uint64_t*>(result.data());
    EXPECT_NE(hashes[frameCount], 0u) << "never came to the end";
    const bool isOut = battle.noticedFrame < frameCount - 5;  // the last ones may still be on their way
    if (isOut || battle.noticedFrame >= frameCount) {
      EXPECT_EQ(hashes[frameCount + 1], battle.teamSize - isOut) << "heroes are left";
    }
    for (std::size_t frame = 0; frame < known.size(); ++frame) {
      if (known[frame] == 0) known[frame] = hashes[frame];
      if (hashes[frame] == 0) continue;
      ASSERT_EQ(known[frame], hashes[frame]) << "frame " << frame;
    }
  }
}

TEST(RandomBattles, EndAlikeForAllWhoStay) {
  LoadSampleGame();
  int number = 0, end = INT_MAX;
  const char* const asked = std::getenv("TEAM_BATTLES");
  if (asked) std::sscanf(asked, "%d-%d", &number, &end);
  const char* const seconds = std::getenv("TEAM_SECONDS");
  const auto now = std::chrono::steady_clock::now;
  const auto stop = now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 8);
  for (; number < end && (asked || (now() < stop && !HasFailure())); ++number) {
    SCOPED_TRACE("battle " + std::to_string(number));
    EXPECT_NO_THROW(PlayTogether(number));
  }
}

}  // namespace
