// Animals of the pastures, with a hero in the same room.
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
  static constexpr int lamb = 210001, hen = 210002, piglet = 210003, wheat = 30201;
  LevelRun run;
  EcoMonsters() {
    Neutral_Module::ReadCreatures();
    run.Step(20);
  }
  CRoomInstance& Room() { return *run.Map().GetCurRoomInstance(); }
  Ref<MonsterEntity> Add(int id, TSVector from = {1, 0, 0}) {  // from: its place, seen from the hero
    const auto creature = run.World().CreateEntity<MonsterEntity>(id, run.Hero().Position() + from, Rotation::identity);
    run.Step(2);
    return creature;
  }
  void Strike(MonsterEntity& creature) {
    creature.DispatchEvent(EntityEvent::Hitted, 0, {Ref<Entity>(&run.Hero()), int64_t(-1)});
  }
  std::vector<int> DroppedItems() {  // on the ground
    std::vector<int> items;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      const auto* const item = dynamic_cast<CGameObjFoodEntity4001*>(&entity);
      if (item && !IsDeadOrRemoved(item)) items.push_back(item->dropData->ItemId);
    });
    return items;
  }
};

TEST_F(EcoMonsters, AreTamedOnlyByTheFoodThatTheyLike) {
  const auto kept = Add(piglet, {2, 0, 0});
  kept->Feed(wheat);  // it eats, leaves an item, and stays wild
  EXPECT_FALSE(kept->IsCanDocile());
  run.Step(60);
  EXPECT_FALSE(kept->IsDisposed());

  const auto tame = Add(hen);
  tame->Feed(wheat);
  EXPECT_TRUE(tame->IsCanDocile());
  tame->Feed(wheat);
  tame->CatchByGun();  // once is enough
  EXPECT_TRUE(run.StepUntil([&] { return tame->IsDisposed(); }, 40));
  EXPECT_THAT(DroppedItems(), ElementsAre(60012));
}

TEST_F(EcoMonsters, FightWhenAHeroHitsThemUntilTheyAreCaughtOrDead) {
  for (const bool caught : {true, false}) {
    const auto creature = Add(lamb, {3, 0, 0});
    run.Step(60);
    EXPECT_EQ(Room().GetCurRoomMonsterCount(), 0) << "nobody hostile";
    Strike(*creature);
    ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
    const int64_t healthy = run.Hero().HPValue();
    EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
    EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
    if (caught)
      creature->CatchByGun();
    else
      LevelRun::Kill(*creature);
    EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 30)) << caught;
    run.Step(60);
  }
}

// The doors are shut during a fight, and without this they would stay shut for ever.
TEST_F(EcoMonsters, StopTheFightWhenNoHeroIsLeft) {
  const auto creature = Add(hen);
  Strike(*creature);
  ASSERT_EQ(Room().RoomState(), ERoomState::eFight);
  run.Hero().IsInvisible = true;
  run.Hero().SetIsDead(true);
  run.Step(2);
  EXPECT_EQ(Room().RoomState(), ERoomState::ePassed);
  EXPECT_FALSE(creature->IsAttack());
}

TEST_F(EcoMonsters, OfferThemselvesToAHeroBesideThemUnlessAPortalIsNear) {
  const auto told = [&] {
    const auto events = run.Take<LMEvent_ContextTarget>();
    return events.empty() ? -1 : events.back().entityID;
  };
  told();
  const auto first = Add(lamb, {1.5_fp, 0, 0}), second = Add(hen, {2, 0, 0});
  run.Step(2);
  EXPECT_EQ(told(), first->ID);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  const TSVector place = run.Hero().Position();
  const auto portal = run.Map().CreateOneGoods(10501, place.x.Floor() + 1, -place.z.Floor());
  run.Step(2);
  run.Hero().MoveComp->InvokePlayerMove();
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  portal->DisposeAll();
  run.Step(2);
  EXPECT_EQ(run.Hero().OptTarget.Get(), first.Get());
  first->Disappear();
  run.Step(2);
  EXPECT_EQ(told(), second->ID);
  second->SetPosition(place + TSVector{0, 0, 4});
  run.Step(2);
  EXPECT_EQ(told(), 0);
}

}  // namespace
