// The hall of a small level, in which monsters fight a hero who stands still.
#pragma once

#include <gtest/gtest.h>

#include "battle/level/room_instance.h"
#include "support/level_run.h"

struct MonsterHall : testing::Test {
  LevelRun run;
  TSVector place;  // for who is added without one

  explicit MonsterHall(TSVector place = {4, 0, -13}) : place(place) {
    run.EnterHall();
    for (const auto& dummy : Hall().GetCurRoomMonsters()) dummy->SetPosition({8, 0, -18});
  }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  Ref<MonsterEntity> Add(int id) { return Add(id, place); }
  Ref<MonsterEntity> Add(int id, TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void Step(int frames = 1) {  // in which nothing kills the hero
    for (; frames > 0; --frames) {
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      run.Step();
    }
  }
};
