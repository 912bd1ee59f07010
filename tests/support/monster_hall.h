// The hall of LevelRun's map, for fights between monsters and a hero who stands still.
#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <set>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "support/level_run.h"

struct MonsterHall : testing::Test {
  LevelRun run;
  TSVector place;  // where Add(id) puts a monster

  // The hero stands in the middle, at (5, 0, -16). So the monster is 3 m away from him by default.
  explicit MonsterHall(TSVector place = {4, 0, -13}) : place(place) {
    constexpr TSVector corner{8, 0, -18};  // out of the way
    run.EnterHall();
    for (const auto& dummy : Hall().GetCurRoomMonsters()) dummy->SetPosition(corner);
  }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  Ref<MonsterEntity> Add(int id) { return Add(id, place); }
  Ref<MonsterEntity> Add(int id, TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void HealAndStep(Duration time) { HealAndStep(FramesOf(time)); }
  void HealAndStep(int frames = 1) {  // heals the hero in each of them
    for (; frames > 0; --frames) {
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      run.Step();
    }
  }
  // Runs until the monster has fired `count` bullets of this type, and returns them. If there are fewer after
  // `maxFrames`, it returns those. Without `maxFrames`, the test fails if there are fewer after 400 frames.
  std::vector<Ref<BulletBaseEntity>> WaitForShots(const Entity& shooter, int bulletType, std::size_t count,
                                                  std::optional<int> maxFrames = {}) {
    std::vector<Ref<BulletBaseEntity>> shots;
    std::set<int> seenIds;
    for (int frame = 0; frame < maxFrames.value_or(400) && shots.size() < count; ++frame) {
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->IDType != bulletType || bullet->EntityOwn.Get() != &shooter) continue;
        const bool isNew = seenIds.insert(bullet->ID).second;
        if (isNew && shots.size() < count) shots.push_back(bullet);
      }
    }
    if (!maxFrames) EXPECT_EQ(shots.size(), count);
    return shots;
  }
  // Returns how many bullets of this type the monster fires within this time, or still has in the air.
  std::size_t CountShots(const Entity& shooter, int bulletType, Duration time) {
    constexpr std::size_t all = 1000;
    return WaitForShots(shooter, bulletType, all, FramesOf(time)).size();
  }
  // Fires a single bullet, from the monster's own place. From then on, the monster does nothing by itself.
  static Ref<BulletBaseEntity> FireOnce(MonsterEntity& monster, int bulletType) {
    monster.BehaviorTree = nullptr;
    monster.ChangeWeapon(bulletType);  // a monster's weapon has the id of its bullet
    return monster.Weapon->BulletCreater().CreateBulletOne({});
  }
  void Clear() {  // removes the bullets, and all monsters but the dummies
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster->IDType != LevelRun::dummy) monster->DisposeAll();
    }
    for (const auto& bullet : std::vector(run.World().BulletList)) bullet->DisposeAll();
    run.Step(2);
  }
};
