// The hall of LevelRun's map, for fights between monsters and a hero who stands still.
#pragma once

#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/level/room_instance.h"
#include "support/level_run.h"

struct MonsterHall : testing::Test {
  LevelRun run;
  TSVector place;  // where Add(id) puts a monster

  explicit MonsterHall(TSVector place = {4, 0, -13}) : place(place) {
    run.EnterHall();
    for (const auto& dummy : Hall().GetCurRoomMonsters()) dummy->SetPosition({8, 0, -18});
  }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  Ref<MonsterEntity> Add(int id) { return Add(id, place); }
  Ref<MonsterEntity> Add(int id, TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void HealAndStep(int frames = 1) {  // heals the hero in each of them
    for (; frames > 0; --frames) {
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      run.Step();
    }
  }
  // Runs until the monster has fired `count` bullets of this kind, and returns them; fewer if it takes more frames.
  std::vector<Ref<BulletBaseEntity>> WaitForShots(const Entity& self, int kind, std::size_t count, int frames = 400) {
    std::vector<Ref<BulletBaseEntity>> shots;
    std::set<int> known;
    for (; frames > 0 && shots.size() < count; --frames) {
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->IDType != kind || bullet->EntityOwn.Get() != &self || !known.insert(bullet->ID).second) continue;
        if (shots.size() < count) shots.push_back(bullet);
      }
    }
    return shots;
  }
  void Clear() {  // removes the bullets, and all monsters but the dummies
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster->IDType != 119999) monster->DisposeAll();
    }
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
    run.Step(2);
  }
};
