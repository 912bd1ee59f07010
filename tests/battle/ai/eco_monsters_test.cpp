// Animals of the pastures, with a hero in the same room.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 1.95 s are 30.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/creatures/eco_monster.h"
#include "battle/entity/hero_walk.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "lobby/bag/neutral_module.h"
#include "shell/events/reports.h"
#include "support/level_run.h"

using testing::ElementsAre;

namespace {

struct EcoMonsters : testing::Test {
  static constexpr int lamb = 210001, hen = 210002, piglet = 210003;
  LevelRun run;
  EcoMonsters() {
    Neutral_Module::ReadCreatures();
    run.Step(1.3s);
  }
  CRoomInstance& Room() { return *run.Map().GetCurRoomInstance(); }
  Ref<MonsterEntity> Add(int id, TSVector fromHero = {1, 0, 0}) {
    const TSVector place = run.Hero().Position() + fromHero;
    const auto animal = run.World().CreateEntity<MonsterEntity>(id, place, Rotation::identity);
    run.Step(2);
    return animal;
  }
  void StrikeByHero(MonsterEntity& animal) {  // costs it no HP
    animal.DispatchEvent(EntityEvent::Hitted, 0, {Ref<Entity>(&run.Hero()), int64_t(-1)});
  }
  std::vector<int> DroppedItems() {  // on the ground
    std::vector<int> items;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      const auto* const item = dynamic_cast<ItemPickup*>(&entity);
      if (item && !IsDeadOrRemoved(item)) items.push_back(item->dropData->ItemId);
    });
    return items;
  }
};

TEST_F(EcoMonsters, AnAnimalIsTamedOnlyByTheFoodThatItLikes) {
  constexpr int wheat = 30201, eggOfHen = 60012;  // hens like wheat, and piglets don't
  const auto wild = Add(piglet, {2, 0, 0});
  wild->Feed(wheat);  // it eats, and leaves an item
  EXPECT_FALSE(wild->IsCanDocile());
  run.Step(3.9s);  // longer than a tamed animal takes to vanish
  EXPECT_FALSE(wild->IsDisposed());

  const auto tamed = Add(hen);
  tamed->Feed(wheat);
  EXPECT_TRUE(tamed->IsCanDocile());
  tamed->Feed(wheat);  // more food or a net doesn't bring more eggs
  tamed->CatchByGun();
  EXPECT_TRUE(run.StepUntil([&] { return tamed->IsDisposed(); }, 2.6s));
  EXPECT_THAT(DroppedItems(), ElementsAre(eggOfHen));
}

TEST_F(EcoMonsters, AnAnimalFightsBackUntilItIsCaughtOrDead) {
  for (const bool isCaught : {true, false}) {
    const auto animal = Add(lamb, {3, 0, 0});
    run.Step(3.9s);
    EXPECT_EQ(Room().GetCurRoomMonsterCount(), 0) << "nobody hostile";

    StrikeByHero(*animal);
    ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
    const int64_t healthy = run.Hero().HPValue();
    EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
    EXPECT_EQ(Room().RoomState(), ERoomState::eFight);

    isCaught ? animal->CatchByGun() : LevelRun::Kill(*animal);
    EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 1.95s)) << isCaught;
    run.Step(3.9s);  // the animal is gone by then
  }
}

// The doors are shut during a fight, and without this they would stay shut for ever.
TEST_F(EcoMonsters, AnAnimalStopsItsFightWhenNoHeroIsLeft) {
  const auto animal = Add(hen);
  StrikeByHero(*animal);
  ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
  run.Hero().IsInvisible = true;
  run.Hero().SetIsDead(true);
  run.Step(2);
  EXPECT_EQ(Room().RoomState(), ERoomState::ePassed);
  EXPECT_FALSE(animal->IsAttack());
}

TEST_F(EcoMonsters, TheNearestAnimalGetsTheButtonOfAHeroUnlessAPortalIsNear) {
  // The entity that the button is for, by the last event; 0: none, -1: no event has come since the last call.
  const auto takeButtonTarget = [&] {
    const auto events = run.Take<LMEvent_ContextTarget>();
    return events.empty() ? -1 : events.back().entityID;
  };
  takeButtonTarget();
  const auto nearest = Add(lamb, {1.5_fp, 0, 0}), second = Add(hen, {2, 0, 0});
  run.Step(2);
  EXPECT_EQ(takeButtonTarget(), nearest->ID);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);  // the button looks as usual

  constexpr int portalId = 10501;
  const TSVector hero = run.Hero().Position();
  const auto portal = run.Map().CreateOneGoods(portalId, hero.x.Floor() + 1, -hero.z.Floor());
  run.Step(2);
  run.Hero().MoveComp->InvokePlayerMove();  // with a step of the hero, the button gets its new target
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);

  // Without the portal it is the nearest animal again, then the other one, and then none.
  portal->DisposeAll();
  run.Step(2);
  EXPECT_EQ(run.Hero().OptTarget.Get(), nearest.Get());
  nearest->Disappear();
  run.Step(2);
  EXPECT_EQ(takeButtonTarget(), second->ID);
  second->SetPosition(hero + TSVector{0, 0, 4});
  run.Step(2);
  EXPECT_EQ(takeButtonTarget(), 0);
}

}  // namespace
