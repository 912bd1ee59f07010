// A hit, a change of an attribute, and the life of a bullet.
#include <benchmark/benchmark.h>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "support/level_run.h"

namespace {

constexpr int slowBullet = 9900001, targetMonster = 990001;

struct Fight : LevelRun {
  Fight()
      : LevelRun([] {
          AddToSampleGame(R"(
[Character_Char]
iID     sName   iTypeID  iBoiType  iWeaponID  iHP         iQuality  sBodyScale  sActionSpeed
990001  Target  2        2         10010101   2000000000  1         1           1|1|1|1|1|1|1|1|1|1

[Weapon_weapon]
iWeaponID  iAttack  sDistance  sSpeed  iTrigHurt  iHurtShapeType  sHurtShapeParam  iDeadEffecCameraShakeType
9900001    1        1          0.1     1          1               50|100|0         -1
)");
        }) {
    Step(60);
    CRoomInstance& room = *Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);
    middle = room.GetRoomCenterWorldPos();
  }
  // The bullets start half a unit apart, in columns and rows around the middle of the room.
  Ref<BulletBaseEntity> Fire(int column = 0, int row = 0) {
    const TSVector offset{FP(column) / 2 - 2, 0, FP(row) / 2 - 2};
    return World().BulletCreater().GenerateBullet(
        {.EntSelf = &Hero(), .BulletID = slowBullet, .pos = middle + offset, .faceTarget = false});
  }
  TSVector middle;
};

void ChangeAttribute(benchmark::State& state) {
  CAttributeBase attributes;
  int64_t value = 100;
  for (auto _ : state) benchmark::DoNotOptimize(attributes.Excute("CritRate%", value = -value));
}
BENCHMARK(ChangeAttribute);

void HitByBullet(benchmark::State& state) {
  Fight fight;
  const auto target = fight.World().CreateEntity<MonsterEntity>(targetMonster, fight.middle, Rotation::identity);
  auto bullet = fight.Fire();
  int hits = 0;
  for (auto _ : state) {
    bullet->TrigHurt(*target);
    if (++hits % 256 != 0) continue;
    state.PauseTiming();
    fight.Step();  // the main core handles the events of the hits
    bullet = fight.Fire();
    state.ResumeTiming();
  }
}
BENCHMARK(HitByBullet);

// Makes bullets, lets them fly for 30 frames and ends them. The time with 0 bullets is that of the frames alone:
// subtract it from the time with 100.
void FlyBullets(benchmark::State& state) {
  Fight fight;
  for (auto _ : state) {
    for (int i = 0; i < state.range(); ++i) fight.Fire(i % 10, i / 10);
    fight.Step(30);
    for (const auto& bullet : fight.World().BulletList) bullet->RemoveFromWorld();
    fight.Step();
  }
}
BENCHMARK(FlyBullets)->Arg(0)->Arg(100)->Unit(benchmark::kMicrosecond);

}  // namespace
