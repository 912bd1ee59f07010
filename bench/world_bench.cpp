// A frame of a crowded battle: four heroes who fight, monsters that hunt them and shoot, and bullets in flight.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/objects/object_systems.h"
#include "proto/frame_sync.h"
#include "support/level_run.h"

namespace {

// A map with one square room. `size` is the length of its sides in cells, walls included.
std::string Hall(int size) {
  std::string map = "\n# 10000\n= 10502\ngrid 0 0 1 1\nroom start 0 1 1 " + std::to_string(size) + " " +
                    std::to_string(size) + "\nmap\n\n";
  for (int y = 0; y < size; ++y) {
    const bool wall = y == 0 || y == size - 1;
    map += " " + (wall ? std::string(size, '#') : "#" + std::string(size - 2, '.') + "#") + "\n";
  }
  return map;
}

class Crowd {
 public:
  // The room grows with the number of monsters, so that they stand equally close: a denser crowd takes longer.
  explicit Crowd(int monsters)
      : monsters(monsters), bullets(monsters * 20 / 3), side(Sqrt(FP(bullets)).Floor()), run([this] { Prepare(); }) {
    run.Step(60);
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);
    middle = room.GetRoomCenterWorldPos();
    run.Hero().SetPosition(middle);
    for (int i = 1; i < 4; ++i) {
      const auto teammate = run.World().CreateEntity<Player>(1000 + i, NextPlace(), Rotation::identity);
      teammate->PlayerUinID = 100 + i;
      teammate->InitWeapon();
    }
    run.SetTeamBattle();
  }

  void Frame() {
    Refill();
    ReceiveInputs();
    run.Step();
    run.ClearEvents();
  }
  void PutBulletsOnto(std::size_t targets) {  // the number of monsters that get all the bullets
    const auto all = run.World().GetMonsters();
    std::size_t i = 0;
    for (const auto& bullet : run.World().BulletList) {
      bullet->SetPosition(all[i++ % std::min(targets, all.size())]->Position());
    }
  }
  int Monsters() { return int(run.World().GetMonsters().size()); }
  int Bullets() { return int(run.World().BulletList.size()); }

 private:
  void Prepare() const {
    AddToSampleGame(R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt  iHurtShapeType  sHurtShapeParam  iDeadEffecCameraShakeType
9900002    1        60         3       1          1               50|100|0         -1
)");
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(Hall(side * 2 + 8)));
  }
  TSVector NextPlace() {
    lastPlace = (lastPlace + 1) % (side * side);
    return middle + TSVector{FP(lastPlace % side) * 2 - (side - 1), 0, FP(lastPlace / side) * 2 - (side - 1)};
  }
  void Refill() {  // so that the fight never ends
    constexpr int bullet = 9900002, hunters[] = {100101, 101103, 101104, 101106, 102101, 105101};
    for (Player* const hero : run.World().GetPlayers()) hero->DataEntity->CurrentHP = hero->DataEntity->MaxHP;
    while (Monsters() < monsters) {
      run.World().CreateEntity<MonsterEntity>(hunters[lastPlace % 6], NextPlace(), Rotation::identity);
    }
    while (Bullets() < bullets) {
      run.World().BulletCreater().GenerateBullet(
          {.EntSelf = &run.Hero(), .BulletID = bullet, .pos = NextPlace(), .faceTarget = false});
    }
  }
  void ReceiveInputs() {
    const auto group = Make<TOneGroupFrameData>();
    const int frame = group->FrameID = run.World().CurTick;
    for (Player* const hero : run.World().GetPlayers()) {
      const auto input = Make<TFrameOnePlayerInput>();
      input->PlayerId = hero->PlayerUinID;
      input->IsMiss = false;
      input->PlayerInput = Make<TPlayerInputData>();
      const auto action = input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
      action->inputDirX = frame / 30 % 2 ? 1000 : -1000;
      action->inputDirY = frame / 45 % 2 ? 500 : -500;
      action->isInputFire = frame % 8 == 0;
      action->touchState = uint8_t(InputUIEventType::PressDown);
      group->FrameData.push_back(input);
    }
    const auto push = Make<TNotifySync>();
    push->OneGroupFrameData = {group};
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
  }

  const int monsters, bullets, side;
  LevelRun run;
  TSVector middle;
  int lastPlace = 0;
};

void CrowdedFrame(benchmark::State& state) {
  Crowd crowd(int(state.range()));
  for (auto _ : state) crowd.Frame();
  state.counters["monsters"] = crowd.Monsters();
  state.counters["bullets"] = crowd.Bullets();
}
BENCHMARK(CrowdedFrame)->Arg(15)->Arg(60)->Arg(240)->Unit(benchmark::kMicrosecond);

void BulletsThatHitAtOnce(benchmark::State& state) {
  Crowd crowd(60);
  for (auto _ : state) {
    state.PauseTiming();
    for (int i = 0; i < 5; ++i) crowd.Frame();
    crowd.PutBulletsOnto(std::size_t(state.range()));
    state.ResumeTiming();
    crowd.Frame();
  }
}
BENCHMARK(BulletsThatHitAtOnce)->Arg(60)->Arg(1)->Unit(benchmark::kMicrosecond);

// Fails if nearly two hours of a battle need more memory than its first ten minutes.
void LongBattle(benchmark::State& state) {
  Crowd crowd(60);
  std::size_t maxMemory = 0, maxMemoryAtFirst = 0;
  int frame = 0;
  for (auto _ : state) {
    crowd.Frame();
    if (++frame % 100 == 0) maxMemory = std::max(maxMemory, mallinfo2().uordblks);
    if (frame == 10'000) maxMemoryAtFirst = maxMemory;
  }
  state.counters["MB"] = double(maxMemory) / 1e6;
  if (maxMemory > maxMemoryAtFirst * 11 / 10) state.SkipWithError("the battle needs more and more memory");
}
BENCHMARK(LongBattle)->Iterations(100'000)->Unit(benchmark::kMicrosecond);

// Most levels have only few kinds of room objects. The systems of the other kinds must take no time.
void RoomsWithNothingInThem(benchmark::State& state) {
  const auto systems = CreateLevelSystems();
  for (auto _ : state) {
    for (const auto& system : systems) system->FrameTick();
  }
}
BENCHMARK(RoomsWithNothingInThem);

}  // namespace
