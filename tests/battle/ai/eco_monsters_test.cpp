// Wild animals. A hero tames them in his runs, and raises them on his ranch from their eggs.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/creatures/eco_monster.h"
#include "battle/entity/hero_walk.h"
#include "battle/level/object_ids.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "lobby/bag/neutral_module.h"
#include "shell/events/reports.h"
#include "support/level_run.h"
#include "support/sample_game.h"

using monsters::hen;
using monsters::lamb;
using testing::ElementsAre;

namespace {

constexpr int piglet = 210003;  // likes no wheat, but a hen does

struct EcoMonsters : testing::Test {
  LevelRun run;
  EcoMonsters() {
    Neutral_Module::ReadCreatures();  // which food tames them. The client does this when it starts
    run.Step(2s);                     // the hero has appeared
  }
  CRoomInstance& Room() { return *run.Map().GetCurRoomInstance(); }
  Ref<MonsterEntity> Add(int id, TSVector fromHero = {1, 0, 0}) {
    const TSVector place = run.Hero().Position() + fromHero;
    const auto animal = run.World().CreateEntity<MonsterEntity>(id, place, Rotation::identity);
    run.Step(2);
    return animal;
  }
  void HitByHero(MonsterEntity& animal) {
    constexpr int64_t hpChange = -1;  // it loses 1 HP
    animal.ExeCmd(GameBattleActType::EBattle_Action_Hitted_Once, CAttackData{.source = Ref<Entity>(&run.Hero()),
                                                                             .attack_Before = hpChange,
                                                                             .sourcetype = EAttackSource::eSkill});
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
  const auto wild = Add(piglet, {2, 0, 0});
  wild->Feed(items::wheat);
  run.Step(4s);  // longer than a tamed animal takes to vanish
  EXPECT_FALSE(wild->IsDisposed());

  const auto tamed = Add(hen);
  tamed->Feed(items::wheat);
  EXPECT_TRUE(run.StepUntil([&] { return tamed->IsDisposed(); }, 3s));
}

TEST_F(EcoMonsters, AnAnimalThatIsFedButNotTamedGivesAnItem) {
  const auto countPickups = [&] {
    int count = 0;
    run.World().ForEachEntity(
        [&](const BaseEntity& entity) { count += dynamic_cast<const PickupBase*>(&entity) != nullptr; });
    return count;
  };
  const auto animal = Add(piglet);
  EXPECT_EQ(countPickups(), 0);
  animal->Feed(items::wheat);
  run.Step(2);
  EXPECT_GT(countPickups(), 0);
}

TEST_F(EcoMonsters, ATamedAnimalLeavesOneEggAlsoIfItIsFedOrCaughtOnceMore) {
  constexpr int eggOfHen = 60012;
  const auto tamed = Add(hen);
  tamed->Feed(items::wheat);
  tamed->Feed(items::wheat);
  tamed->CatchByGun();  // the gun shoots nets
  ASSERT_TRUE(run.StepUntil([&] { return tamed->IsDisposed(); }));
  EXPECT_THAT(DroppedItems(), ElementsAre(eggOfHen));
}

TEST_F(EcoMonsters, AnAnimalFightsBackUntilItIsCaughtOrDead) {
  for (const bool isCaught : {true, false}) {
    const auto animal = Add(lamb, {3, 0, 0});
    run.Step(4s);                                   // it doesn't begin a fight
    EXPECT_EQ(Room().GetCurRoomMonsterCount(), 0);  // only counts hostile monsters

    HitByHero(*animal);
    ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
    const int64_t healthy = run.Hero().HPValue();
    EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
    EXPECT_EQ(Room().RoomState(), ERoomState::eFight);

    isCaught ? animal->CatchByGun() : LevelRun::Kill(*animal);
    EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 2s)) << isCaught;
    run.Step(4s);  // the animal is gone by then
  }
}

// The doors are shut during a fight, and without this they would stay shut for ever.
TEST_F(EcoMonsters, AnAnimalStopsItsFightWhenNoHeroIsLeft) {
  const auto animal = Add(hen);
  HitByHero(*animal);
  ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
  run.Hero().SetIsDead(true);
  run.Step(2);
  EXPECT_EQ(Room().RoomState(), ERoomState::ePassed);
  EXPECT_FALSE(animal->IsAttack());
}

// --- the context button of the hero

struct ButtonOfAnimals : EcoMonsters {
  // The entity that the button is for, by the last event; 0: none, -1: no event has come since the last call.
  int TakeButtonTarget() {
    const auto events = run.Take<LMEvent_ContextTarget>();
    return events.empty() ? -1 : events.back().entityID;
  }
};

TEST_F(ButtonOfAnimals, TheNearestAnimalWithinThreeMetresGetsTheButton) {
  const auto nearest = Add(lamb, {1, 0, 0}), second = Add(hen, {2, 0, 0});
  run.Step(2);
  EXPECT_EQ(TakeButtonTarget(), nearest->ID);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);  // the button looks as usual
  nearest->Disappear();
  run.Step(2);
  EXPECT_EQ(TakeButtonTarget(), second->ID);
  second->SetPosition(run.Hero().Position() + TSVector{0, 0, 3.1_fp});
  run.Step(2);
  EXPECT_EQ(TakeButtonTarget(), 0);
}

TEST_F(ButtonOfAnimals, APortalGetsTheButtonEvenIfAnAnimalIsNearer) {
  const auto animal = Add(lamb, {0.5_fp, 0, 0});
  EXPECT_EQ(run.Hero().OptTarget.Get(), animal.Get());
  const Vector2Int cell = run.Map().GetMapCoordinate(run.Hero().Position() + TSVector{1, 0, 0});
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, cell.x, cell.y);
  run.Step(2);
  LevelRun::LetObjectsNotice(run.Hero());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  portal->DisposeAll();
  run.Step(2);
  EXPECT_EQ(run.Hero().OptTarget.Get(), animal.Get());
}

}  // namespace
