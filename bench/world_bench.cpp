// A frame of a crowded battle: monsters that hunt the hero and shoot at him, and bullets in flight.
#include <benchmark/benchmark.h>

#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/level/level_run.h"
#include "battle/level/room_instance.h"

namespace {

constexpr int flying = 9900002;

std::string Hall() {
  constexpr int size = 48;
  std::string map = "\n# 10000\n= 10502\ngrid 0 0 1 1\nroom start 0 1 1 " + std::to_string(size) + " " +
                    std::to_string(size) + "\nmap\n\n";
  for (int y = 0; y < size; ++y) {
    const bool wall = y == 0 || y == size - 1;
    map += " " + (wall ? std::string(size, '#') : "#" + std::string(size - 2, '.') + "#") + "\n";
  }
  return map;
}

void CrowdedFrame(benchmark::State& state) {
  const int monsters = int(state.range()), bullets = monsters * 20 / 3;
  LevelRun run([] {
    AddToSampleGame(R"(
[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt  iHurtShapeType  sHurtShapeParam  iDeadEffecCameraShakeType
9900002    1        60         3       1          1               50|100|0         -1
)");
    Assets::Provide(LevelRun::mapA, WriteLevelMap(Hall()));
  });
  run.Step(60);
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  room.SetRoomState(ERoomState::eFight);
  const TSVector middle = room.GetRoomCenterWorldPos();
  run.Hero().SetPosition(middle);
  int next = 0;
  const auto place = [&] {
    next = (next + 1) % 400;
    return middle + TSVector{FP(next % 20) * 2 - 19, 0, FP(next / 20) * 2 - 19};
  };
  constexpr int hunters[] = {100101, 101103, 101104, 101106, 102101, 105101};
  for (auto _ : state) {
    state.PauseTiming();
    run.Hero().DataEntity->CurrentHP = run.Hero().DataEntity->MaxHP;
    while (int(run.World().GetMonsters().size()) < monsters) {
      run.World().CreateEntity<MonsterEntity>(hunters[next % 6], place(), Rotation::identity);
    }
    while (int(run.World().BulletList.size()) < bullets) {
      run.World().BulletCreater().GenerateBullet(
          {.EntSelf = &run.Hero(), .BulletID = flying, .pos = place(), .faceTarget = false});
    }
    state.ResumeTiming();
    run.Step();
  }
  state.counters["monsters"] = double(run.World().GetMonsters().size());
  state.counters["bullets"] = double(run.World().BulletList.size());
}
BENCHMARK(CrowdedFrame)->Arg(15)->Arg(60)->Arg(240)->Unit(benchmark::kMicrosecond);

}  // namespace
