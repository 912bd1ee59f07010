// What bosses do with each of their skills.
#include <gmock/gmock.h>

#include <array>
#include <map>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/boss_part.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "support/config.h"
#include "support/great_hall.h"

using testing::AllOf;
using testing::Each;
using testing::Ge;
using testing::Le;

namespace {

struct BossesTest : GreatHall {
  // Stands 6 units before the hero, and knows only this skill.
  Ref<MonsterEntity> AddBoss(int id, const std::string& skill) {
    const auto boss = Add(id, run.Hero().Position() + TSVector{0, 0, 6});
    UseOnlySkill(skill, *boss);
    return boss;
  }
  std::vector<Ref<BulletBaseEntity>> Bullets(int id) const {
    std::vector<Ref<BulletBaseEntity>> bullets;
    for (const auto& bullet : WorldMgr::Get()->BulletList) {
      if (bullet->IDType == id) bullets.push_back(Ref(bullet.Get()));
    }
    return bullets;
  }
  // How many bullets with this id appear within some frames, by the frame. Frames without any are left out.
  std::map<int, int> CountNewBullets(int id, int frames) {
    std::map<int, int> births;
    std::set<int> seen;
    for (int frame = 0; frame < frames; ++frame) {
      HealAndStep();
      for (const auto& bullet : Bullets(id)) {
        if (seen.insert(bullet->ID).second) ++births[frame];
      }
    }
    return births;
  }
};

TEST_F(BossesTest, MonstersLeapOutOfTheBoss) {
  AddBoss(150001, "15000101");
  Ref<MonsterEntity> called;
  ASSERT_TRUE(run.StepUntil([&] {
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster->ActionMode == 1) called = monster;  // 1: a boss has let it out
    }
    return bool(called);
  }));
  HealAndStep();
  EXPECT_FALSE(called->IsActive);
  EXPECT_EQ(called->GoLogic->Layer(), CLayerMgr::Hide);
  ASSERT_TRUE(run.StepUntil([&] { return called->Position().y > 1; }));
  EXPECT_TRUE(called->IsActive);
  EXPECT_EQ(called->GoLogic->Layer(), CLayerMgr::Monster);
  ASSERT_TRUE(run.StepUntil([&] { return called->Position().y == 0; }));
  EXPECT_TRUE(Hall().IsFree(called->Position()));
}

TEST_F(BossesTest, ADashEndsWithABlow) {
  const auto boss = AddBoss(150001, "15000102");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500010202).empty(); }));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 3.3_fp);
  EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < run.Hero().HPMaxValue(); }, 3));
}

struct StandsTest : BossesTest {
  StandsTest() {
    boss = AddBoss(150001, "15000105");
    boss->SetPosition(run.Hero().Position());
    EXPECT_TRUE(run.StepUntil([&] { return Stands().size() == 8; }));
  }
  std::vector<Ref<MonsterEntity>> Stands() {
    auto stands = Hall().GetCurRoomMonsters();
    std::erase_if(stands, [](const auto& monster) { return monster->IDType != 151001 || monster->IsDead(); });
    return stands;
  }
  Ref<MonsterEntity> boss;
};

TEST_F(StandsTest, FireTogetherAndDie) {
  ErrorLog errors;
  const auto stands = Stands();
  HealAndStep(17);
  EXPECT_TRUE(Bullets(15000105).empty());
  const TSVector aimedAt = run.Hero().Position();
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000105).empty(); }, 10));
  EXPECT_EQ(Bullets(15000105).size(), 8u);
  for (const auto& beam : Bullets(15000105)) {
    EXPECT_GT(beam->transform->Forward().Dot((aimedAt - beam->EntityOwn->Position()).Normalized()), 0.96_fp);
  }
  EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < run.Hero().HPMaxValue(); }, 3));
  EXPECT_TRUE(
      run.StepUntil([&] { return std::ranges::all_of(stands, [](const auto& stand) { return stand->IsDead(); }); }, 9));
  EXPECT_THAT(errors.Take(), testing::IsEmpty());  // the stands have no drops, and that is no error
}

TEST_F(StandsTest, FireAlsoWhenTheirBossIsStunned) {
  boss->DataEntity->UpdateDizzy(1);
  int all = 0;
  for (const auto& [frame, count] : CountNewBullets(15000105, 45)) all += count;
  EXPECT_EQ(all, 8);
  EXPECT_TRUE(Stands().empty());
}

TEST_F(StandsTest, DieWithTheirBoss) {
  LevelRun::Kill(*boss);
  EXPECT_TRUE(Stands().empty());
}

TEST_F(BossesTest, TheBulletsOfAFanWaitAndThenFlyOneByOne) {
  AddBoss(150002, "15000204");
  const auto moving = [&] {
    return std::ranges::count_if(Bullets(15000204), [](const auto& bullet) { return bullet->enableToMove; });
  };
  ASSERT_TRUE(run.StepUntil([&] { return moving() > 0; }));
  EXPECT_EQ(moving(), 1);
  EXPECT_GE(Bullets(15000204).size(), 20u);  // the others stood in the way of a wall
  HealAndStep(10);
  EXPECT_THAT(moving(), AllOf(Ge(3), Le(6)));
}

TEST_F(BossesTest, ABeamReachesTheHero) {
  for (const auto& [skill, bullets] : {std::pair{15000104, 1}, {15000201, 1}, {15000202, 1}, {15000203, 3}}) {
    const auto boss = AddBoss(skill / 100, std::to_string(skill));
    const int64_t healthy = run.Hero().HPMaxValue();
    int fired = 0, hurts = 0;
    std::set<int> seen;
    for (int frame = 0; frame < 95; ++frame) {
      HealAndStep();
      hurts += run.Hero().HPValue() < healthy;
      for (const auto& bullet : Bullets(skill)) fired += seen.insert(bullet->ID).second;
    }
    EXPECT_GE(fired, bullets) << skill;
    EXPECT_GT(hurts, 0) << skill;
    boss->DisposeAll();
    HealAndStep(60);
  }
}

TEST_F(BossesTest, MonstersAppearOnASquareAroundTheBoss) {
  const auto boss = AddBoss(150002, "15000205");
  const TSVector place = boss->Position();
  std::vector<Ref<MonsterEntity>> called;
  ASSERT_TRUE(run.StepUntil([&] {
    called = Hall().GetCurRoomMonsters();
    std::erase_if(called, [](const auto& monster) { return monster->IDType != 140001; });
    return called.size() == 2;
  }));
  for (const auto& monster : called) {
    EXPECT_TRUE(Hall().IsFree(monster->Position()));
    EXPECT_THAT(monster->Position().DistanceTo(place).ToFloat(), AllOf(Ge(3.f), Le(6.5f)));
  }
}

TEST_F(BossesTest, AWallOfBulletsIsVisibleBeforeItFlies) {
  AddBoss(150003, "15000303");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000303).empty(); }));
  const auto bullet = Bullets(15000303)[0];
  const TSVector place = bullet->Position();
  HealAndStep(2);
  EXPECT_FALSE(bullet->IsActive);
  ASSERT_TRUE(run.StepUntil([&] { return bullet->IsActive; }));
  HealAndStep(5);
  EXPECT_EQ(bullet->Position(), place);
  HealAndStep(5);
  EXPECT_NE(bullet->Position(), place);
}

TEST_F(BossesTest, ARowOfBulletsFollowsAnInvisibleDash) {
  const auto boss = AddBoss(150003, "15000304");
  ASSERT_TRUE(run.StepUntil([&] { return !boss->IsActive; }));
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsActive; }));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 6);
  const auto births = CountNewBullets(1500030402, 25);
  EXPECT_EQ(births.size(), 6u);
  EXPECT_THAT(births, Each(testing::Pair(testing::_, 1)));
}

// Also right after a slam, which lets the boss be hit again after a delay of its own.
TEST_F(BossesTest, NothingHitsABossInAnInvisibleDash) {
  for (const int pause : {0, 10}) {
    SCOPED_TRACE(pause);
    const auto boss = AddBoss(150003, "15000302");
    ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 1; }));
    ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y == 0; }));
    HealAndStep(pause);
    UseOnlySkill("15000304", *boss);
    ASSERT_TRUE(run.StepUntil([&] { return !boss->IsActive; }));
    for (; !boss->IsActive; HealAndStep()) ASSERT_EQ(boss->GoLogic->Layer(), CLayerMgr::Bullet);
    EXPECT_EQ(boss->GoLogic->Layer(), CLayerMgr::Monster);
    boss->DisposeAll();
    HealAndStep(60);
  }
}

TEST_F(BossesTest, FiveMarkedPlacesAreStruckOneAfterTheOther) {
  AddBoss(150003, "15000305");
  const auto births = CountNewBullets(15000305, 50);
  EXPECT_EQ(births.size(), 5u);
}

TEST_F(BossesTest, ALeapEndsOnItsMark) {
  const auto boss = AddBoss(150004, "15000404");
  const TSVector mark = run.Hero().Position();
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 1; }));
  run.Hero().SetPosition(mark + TSVector{4, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y == 0; }));
  EXPECT_EQ(boss->Position(), mark);
  EXPECT_LT(run.Hero().HPValue(), run.Hero().HPMaxValue());
  HealAndStep(2);
  EXPECT_FALSE(Bullets(15000404).empty());
}

TEST_F(BossesTest, AHeroIsSafeBetweenTwoShocks) {
  const auto boss = AddBoss(150004, "15000403");
  const auto hurtAt = [&](FP distance) {
    run.Hero().SetPosition(boss->Position() + TSVector{0, 0, -distance});
    boss->BehaviorTree = nullptr;
    boss->ChangeWeapon(15000404);
    const auto shock = boss->Weapon->BulletCreater().CreateBulletOne({});
    int hurts = 0;
    for (int frame = 0; frame < 28; ++frame) {
      HealAndStep();
      hurts += run.Hero().HPValue() < run.Hero().HPMaxValue();
    }
    shock->DisposeAll();
    return hurts;
  };
  EXPECT_EQ(hurtAt(3), 1);
  EXPECT_EQ(hurtAt(5.5_fp), 0);
  EXPECT_EQ(hurtAt(6.5_fp), 1);
  EXPECT_EQ(hurtAt(8), 0);
  EXPECT_EQ(hurtAt(9), 1);
}

TEST_F(BossesTest, AChargeEndsBehindWhereTheHeroStood) {
  const auto boss = AddBoss(150004, "15000405");
  const TSVector start = boss->Position();
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500040501).empty(); }));
  run.Hero().SetPosition(start + TSVector{-8, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(1500040501).empty(); }));
  EXPECT_THAT(boss->Position().DistanceTo(start).ToFloat(), AllOf(Ge(5.f), Le(12.f)));
  EXPECT_EQ(CountNewBullets(1500040502, 10).size(), 1u);
}

TEST_F(BossesTest, AChargeAwayFromAWallIsAsFastAsOthers) {
  const int besideWall = Hall().RoomWidth() - 3;
  const auto boss = Add(150004, CMapMgr::Get()->GetWorldPositionInRoom(besideWall, 8));
  UseOnlySkill("15000405", *boss);
  const TSVector start = boss->Position();
  run.Hero().SetPosition(start + TSVector{1, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return boss->transform->Forward().x > 0.9_fp; }));
  run.Hero().SetPosition(start + TSVector{-8, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position() != start; }));
  HealAndStep(3);
  EXPECT_GT(boss->Position().DistanceTo(start), 3);
}

TEST_F(BossesTest, RingsOfBulletsTurn) {
  AddBoss(150004, "15000402");
  const auto births = CountNewBullets(13000802, 60);
  EXPECT_EQ(births.size(), 10u);
  EXPECT_THAT(births, Each(testing::Pair(testing::_, 6)));
}

TEST_F(BossesTest, AStrikeComesASecondLaterWhereTheHeroStood) {
  AddBoss(150005, "15000501");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000501).empty(); }));
  EXPECT_LT(Bullets(15000501)[0]->Position().DistanceTo(run.Hero().Position()), 0.4_fp);
  const auto hurt = [&] { return run.Hero().HPValue() < run.Hero().HPMaxValue(); };
  for (int frame = 0; frame < 14; ++frame) {
    HealAndStep();
    EXPECT_FALSE(hurt()) << frame;
  }
  EXPECT_TRUE(run.StepUntil(hurt, 4));
}

TEST_F(BossesTest, FireBurnsAHeroWhoStaysInIt) {
  const auto boss = AddBoss(150005, "15000502");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000502).empty(); }));
  boss->BehaviorTree = nullptr;
  const TSVector fire = Bullets(15000502)[0]->Position();
  int burns = 0;
  for (int frame = 0; frame < 76; ++frame) {  // 5 s
    run.Hero().SetPosition(fire);
    HealAndStep();
    burns += run.Hero().HPValue() < run.Hero().HPMaxValue();
  }
  EXPECT_EQ(burns, 2);
}

// Between its skills the boss keeps turning to the hero.
TEST_F(BossesTest, AWallOfFireComesBetweenTheBossAndTheHero) {
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  const auto boss = Add(150005, middle);
  for (const TSVector place : {TSVector{0, 0, 7}, {7, 0, 0}, {0, 0, -7}, {-7, 0, 0}, {5, 0, 5}}) {
    run.Hero().SetPosition(middle + place);
    Ref<BulletBaseEntity> wall;
    for (int frame = 0; frame < 900 && !wall; ++frame) {
      HealAndStep();
      for (const auto& called : SummonedBy(*boss)) called->DisposeAll();
      if (const auto walls = Bullets(15000502); !walls.empty()) wall = walls[0];
    }
    ASSERT_TRUE(wall);
    const TSVector ahead = wall->Position() - boss->Position(), way = run.Hero().Position() - boss->Position();
    EXPECT_GT(ahead.Normalized().Dot(way.Normalized()), 0.99_fp);
    wall->DisposeAll();
  }
}

TEST_F(BossesTest, OrbsWaitBesideTheBossAndThenFlyAway) {
  const auto boss = AddBoss(150005, "15000504");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500050401).empty(); }));
  const auto orb = Bullets(1500050401)[0];
  EXPECT_EQ(Bullets(1500050401).size(), 8u);
  const TSVector place = orb->Position();
  HealAndStep(28);
  EXPECT_EQ(orb->Position(), place);
  HealAndStep(5);
  EXPECT_GT(orb->Position().DistanceTo(boss->Position()), place.DistanceTo(boss->Position()) + 0.4_fp);
  const auto others = CountNewBullets(1500050402, 20);
  EXPECT_EQ(others.size(), 1u);
  EXPECT_THAT(others, Each(testing::Pair(testing::_, 12)));
}

TEST_F(BossesTest, AHeroCanWalkAwayFromAPull) {
  const auto boss = AddBoss(150005, "15000505");
  run.Hero().SetPosition(Hall().GetRoomCenterWorldPos() + TSVector{6, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500050502).empty(); }));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 1.1_fp);
  EXPECT_TRUE(Hall().IsFree(run.Hero().Position()));
  run.stick = {-1, 0};  // away from him
  const TSVector place = run.Hero().Position();
  HealAndStep(15);
  EXPECT_GT(run.Hero().Position().DistanceTo(place), 2);
  EXPECT_EQ(CountNewBullets(1500050503, 20).size(), 1u);
}

TEST_F(BossesTest, TheShotsOfABurstScatter) {
  const auto boss = AddBoss(150006, "15000602");
  std::map<int, int> headings;
  for (int frame = 0; frame < 60; ++frame) {
    HealAndStep();
    for (const auto& bullet : Bullets(15000602)) {
      const TSVector flown = bullet->Position() - bullet->posBorn;
      if (flown.Length() < 2) continue;
      EXPECT_GT(flown.Normalized().Dot(boss->transform->Forward()), 0.86_fp);  // within 30 degrees
      headings[bullet->ID] = MathUtils::getAngle(flown).Round();
    }
  }
  std::set<int> different;
  for (const auto& [bullet, heading] : headings) different.insert(heading);
  EXPECT_EQ(headings.size(), 8u);
  EXPECT_GE(different.size(), 5u);
}

TEST_F(BossesTest, BulletsComeFromFarOutsideAtTheHero) {
  AddBoss(150007, "15000701");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000701).empty(); }));
  const auto bullets = Bullets(15000701);
  EXPECT_EQ(bullets.size(), 2u);
  for (const auto& bullet : bullets) {
    const TSVector way = run.Hero().Position() - bullet->Position();
    EXPECT_GT(way.Length(), 18);
    EXPECT_GT(way.Normalized().Dot(bullet->transform->Forward()), 0.99_fp);
  }
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < run.Hero().HPMaxValue(); }));
  HealAndStep(2);
  for (const auto& bullet : bullets) EXPECT_TRUE(bullet->IsDisposed());  // they don't wait for him to come back
}

TEST_F(BossesTest, CrossesFollowAMarkedStrike) {
  AddBoss(150007, "15000703");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500070301).empty(); }));
  const auto births = CountNewBullets(1500070302, 25);
  EXPECT_EQ(births.size(), 3u);  // crosses, of four bullets each
  EXPECT_THAT(births, Each(testing::Pair(testing::_, 4)));
}

// The hero stands in the middle. The nearest edge is 5 units from him. Crossing it hurts him, in either direction.
TEST_F(BossesTest, ATriangleHurtsAHeroWhoCrossesIt) {
  constexpr int triangle = 1500070402, spear = 1500070401;
  AddBoss(150007, "15000704");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(triangle).empty(); }));
  const TSVector middle = run.Hero().Position();
  const auto hurtAt = [&](TSVector offset) {
    run.Hero().SetPosition(middle + offset);
    HealAndStep();  // heals him before the frame
    return run.Hero().HPValue() < run.Hero().HPMaxValue();
  };
  EXPECT_FALSE(hurtAt({0, 0, 4}));  // still inside
  EXPECT_TRUE(hurtAt({0, 0, 6}));   // out
  EXPECT_FALSE(hurtAt({1, 0, 6}));  // still outside
  EXPECT_TRUE(hurtAt({0, 0, 4}));   // and in again
  const auto spears = CountNewBullets(spear, 80);
  EXPECT_EQ(spears.size(), 3u);  // waves of three
  EXPECT_THAT(spears, Each(testing::Pair(testing::_, 3)));
  HealAndStep(10);
  EXPECT_TRUE(Bullets(triangle).empty());
}

TEST_F(BossesTest, AShieldIsHeldForAWhile) {
  const auto boss = AddBoss(150007, "15000705");
  ASSERT_EQ(run.World().EntityCompList.size(), 1u);
  const auto shield = run.World().EntityCompList[0];
  const auto held = [&] { return shield->Position().DistanceTo(boss->Position()) < 3.1_fp; };
  HealAndStep();
  EXPECT_FALSE(held());
  ASSERT_TRUE(run.StepUntil(held));
  HealAndStep(40);
  EXPECT_TRUE(held());
  HealAndStep(10);
  EXPECT_FALSE(held());
  boss->DisposeAll();
  HealAndStep(2);
  EXPECT_FALSE(shield->GoLogic && shield->GoLogic->IsInWorld());
}

TEST_F(BossesTest, RingsSpiralOutToBothSides) {
  const auto boss = AddBoss(150008, "15000801");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000801).empty(); }));
  EXPECT_EQ(Bullets(15000801).size(), 8u);
  const auto first = Bullets(15000801)[0];
  const auto distance = [&] { return first->Position().DistanceTo(boss->Position() + TSVector::up); };
  const FP before = distance();
  HealAndStep(5);
  EXPECT_NEAR((distance() - before).ToFloat(), 1, 0.1);
}

TEST_F(BossesTest, ABulletSplitsIntoEight) {
  AddBoss(150008, "15000804");
  run.Hero().SetPosition(run.Hero().Position() - TSVector{0, 0, 7});  // too far away to be hit by all of them at once
  int all = 0;
  for (const auto& [frame, count] : CountNewBullets(15000804, 42)) all += count;
  EXPECT_EQ(all, 8);
}

TEST_F(BossesTest, AFlightEndsWhereTheBulletEnds) {
  const auto boss = AddBoss(150008, "15000805");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000805).empty(); }));
  const auto bullet = Bullets(15000805)[0];
  EXPECT_LT(bullet->Position().y, 1);
  HealAndStep();
  EXPECT_FALSE(boss->IsActive);
  EXPECT_GT(boss->Position().y, 50);
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsActive; }));
  EXPECT_TRUE(bullet->IsDisposed());
  EXPECT_LT(boss->Position().DistanceTo(bullet->Position()), 1);
}

TEST_F(BossesTest, AFastFlightStaysInTheRoom) {
  AddBoss(150008, "15000805");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000805).empty(); }));
  const auto bullet = Bullets(15000805)[0];
  for (int frame = 0; frame < 40; ++frame) {
    HealAndStep();
    bullet->MoveSpd = 70;  // nearly 5 m a frame
    EXPECT_TRUE(Hall().IsPosInRoom(bullet->Position())) << frame;
  }
}

TEST_F(BossesTest, TheBulletsOfABossEndWhenItDies) {
  const auto boss = AddBoss(150005, "15000502");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000502).empty(); }));
  LevelRun::Kill(*boss);
  HealAndStep();
  EXPECT_TRUE(Bullets(15000502).empty());
}

TEST_F(BossesTest, ABallBurstsIntoMines) {
  AddBoss(150009, "15000904");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500090401).empty(); }));
  const auto ball = Bullets(1500090401)[0];
  FP highest = 0;
  ASSERT_TRUE(run.StepUntil([&] {
    highest = Max(highest, ball->Position().y);
    return !Bullets(1500090402).empty();
  }));
  EXPECT_GT(highest, 7);
  EXPECT_TRUE(IsDeadOrRemoved(ball.Get()));
  EXPECT_EQ(Bullets(1500090402).size(), 30u);
  EXPECT_TRUE(CountNewBullets(1500090403, 59).empty());  // longer than they need to come down
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500090403).empty(); }));
  for (const auto& mine : Bullets(1500090403)) EXPECT_EQ(mine->Position().y, 0);
}

TEST_F(BossesTest, ABallBurstsIntoMinesAlsoRightInFrontOfTheBoss) {  // there it comes down at once
  const auto boss = AddBoss(150009, "15000904");
  ASSERT_TRUE(run.StepUntil([&] {
    run.Hero().SetPosition(boss->Position() + boss->transform->Forward());
    return !Bullets(1500090402).empty();
  }));
  HealAndStep(30);
  std::set<FP> places;
  for (const auto& mine : Bullets(1500090402)) places.insert(mine->Position().x);
  EXPECT_GT(places.size(), 20u);
}

TEST_F(BossesTest, BulletsOfARingTurnAtRightAngles) {
  AddBoss(150009, "15000906");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15000906).empty(); }));
  const auto ring = Bullets(15000906);
  ASSERT_EQ(ring.size(), 8u);
  const FP heading = ring[0]->transform->GetAngle();
  HealAndStep(9);
  EXPECT_EQ((ring[0]->transform->GetAngle() - heading + 360) % 360, 90);
  HealAndStep(8);
  EXPECT_EQ(ring[0]->transform->GetAngle(), heading);
}

TEST_F(BossesTest, ABombLeavesTwoRings) {
  const auto boss = AddBoss(150010, "15001003");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500100301).empty(); }));
  boss->BehaviorTree->SetRoot(nullptr);
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(1500100301).empty(); }));
  EXPECT_THAT(CountNewBullets(1500100302, 12), testing::ElementsAre(testing::Pair(testing::_, 8)));
  EXPECT_THAT(CountNewBullets(1500100303, 15), testing::ElementsAre(testing::Pair(testing::_, 5)));
  EXPECT_EQ(boss->Weapon->DataMgr().BulletID, 1500100301);  // the rings haven't changed the weapon in its hand
}

TEST_F(BossesTest, ASkillShootsWithItsOwnWeapon) {
  const auto boss = AddBoss(150010, "15001004");
  ASSERT_TRUE(run.StepUntil([&] { return boss->Weapon && boss->Weapon->DataMgr().BulletID == 15001004; }));
  boss->ChangeWeapon(1500100303);
  ASSERT_TRUE(run.StepUntil([&] { return !WorldMgr::Get()->BulletList.empty(); }));
  EXPECT_EQ(Bullets(15001004).size(), 1u);
}

TEST_F(BossesTest, ABombAndItsHuntersHurt) {
  for (const int id : {1500100301, 1500100303}) {
    const auto boss = AddBoss(150010, "15001003");
    ASSERT_TRUE(run.StepUntil([&] { return !Bullets(id).empty(); }));
    boss->BehaviorTree->SetRoot(nullptr);
    for (const auto& other : std::vector(run.World().BulletList)) {
      if (other->IDType != id) other->DisposeAll();
    }
    run.Hero().SetHPValue(run.Hero().HPMaxValue());
    EXPECT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < run.Hero().HPMaxValue(); }, 50)) << id;
    boss->DisposeAll();
    HealAndStep(60);
  }
}

TEST_F(BossesTest, AWallPushesTheHeroAlongAndLetsHimGo) {
  AddBoss(150010, "15001001");
  const TSVector stood = run.Hero().Position();
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().Position().DistanceTo(stood) > 2; }));
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(15001001).empty(); }));
  EXPECT_TRUE(Hall().IsFree(run.Hero().Position()));
}

TEST_F(BossesTest, ABossWhoFacesTheEdgeOfTheRoomTurnsAndDashes) {
  const TSVector edge = CMapMgr::Get()->GetWorldPositionInRoom(Hall().RoomWidth() / 2, 1);
  const auto boss = Add(150010, edge);
  UseOnlySkill("15001001", *boss);
  ASSERT_TRUE(run.StepUntil([&] {
    if (boss->Weapon && boss->Weapon->DataMgr().BulletID == 15001001) return true;
    boss->transform->SetRotation(Rotation::identity);  // until he begins to turn
    return false;
  }));
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(15001001).empty(); }));
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(15001001).empty(); }));
  EXPECT_GT(boss->Position().DistanceTo(edge), 3);
}

TEST_F(BossesTest, ShocksRunOutwardFromWhereTheBossLands) {
  const auto boss = AddBoss(150010, "15001005");
  const auto hurtsAt = [&](FP distance) {
    run.Hero().SetPosition(boss->Position() + TSVector{0, 0, -distance});
    boss->BehaviorTree = nullptr;
    boss->ChangeWeapon(15001005);
    const auto shock = boss->Weapon->BulletCreater().CreateBulletOne({});
    std::vector<int> frames;
    for (int frame = 0; frame < 30; ++frame) {
      HealAndStep();
      if (run.Hero().HPValue() < run.Hero().HPMaxValue()) frames.push_back(frame);
    }
    shock->DisposeAll();
    return frames;
  };
  const auto near = hurtsAt(2), far = hurtsAt(6);
  ASSERT_EQ(near.size(), 1u);
  ASSERT_EQ(far.size(), 1u);
  EXPECT_EQ(far[0] - near[0], 10);
  EXPECT_TRUE(hurtsAt(4).empty());
}

TEST_F(BossesTest, CalledMonstersAppearInTheCorners) {
  const auto boss = AddBoss(150011, "15001103");
  std::map<int, TSVector> guests;
  ASSERT_TRUE(run.StepUntil([&] {
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster->IDType > 120000 && monster != boss) guests[monster->IDType] = monster->Position();
    }
    return !guests.empty();
  }));
  boss->BehaviorTree->SetRoot(nullptr);
  EXPECT_THAT(guests, testing::SizeIs(4));
  const TSVector across{Hall().RoomWidth() - 8, 0, 8 - Hall().RoomHeight()};
  EXPECT_LT((guests[120028] - guests[120025]).DistanceTo(across), 1.5_fp);  // beside a rock
  HealAndStep(2);
  // 120026 counts its attacks as soon as its tree is built, and a guest with so many attacks leaves.
  for (const auto& monster : Hall().GetCurRoomMonsters()) EXPECT_NE(monster->IDType, 120026);
}

TEST_F(BossesTest, BulletsGatherInARingAndFlyTogether) {
  const auto boss = AddBoss(150011, "15001101");
  std::map<int, TSVector> gathered;  // some end in a wall or at the hero
  const auto flies = [](const auto& bullet) { return bullet->enableToMove; };
  ASSERT_TRUE(run.StepUntil([&] {
    const auto bullets = Bullets(15001101);
    for (const auto& bullet : bullets) gathered.emplace(bullet->ID, bullet->Position() - boss->Position());
    return std::ranges::any_of(bullets, flies);
  }));
  EXPECT_TRUE(std::ranges::all_of(Bullets(15001101), flies));
  EXPECT_EQ(gathered.size(), 8u);
  for (const auto& [id, away] : gathered) {
    EXPECT_THAT((TSVector{away.x, 0, away.z}.Length().ToFloat()), AllOf(Ge(2.99f), Le(9.f)));
  }
}

TEST_F(BossesTest, ShardsGatherAroundAnOrbThatIsHit) {
  const auto boss = AddBoss(150011, "15001105");
  ASSERT_TRUE(run.StepUntil([&] { return !run.World().EntityCompList.empty(); }));
  for (int blow = 0; blow < 13; ++blow) boss->DispatchEvent(EntityEvent::Create150011Bullet, 0);
  EXPECT_EQ(Bullets(1500110503).size(), 11u);
  HealAndStep(3);
  const auto shard = Bullets(1500110503)[0];
  EXPECT_NEAR(shard->Position().DistanceTo(boss->Position() + TSVector{0, 0.5_fp, 0}).ToFloat(), 6, 0.01f);
  ASSERT_TRUE(run.StepUntil([&] { return run.World().EntityCompList.empty(); }));
  const FP distance = shard->Position().DistanceTo(run.Hero().Position());
  HealAndStep(5);
  EXPECT_LT(shard->Position().DistanceTo(run.Hero().Position()), distance);
}

TEST_F(BossesTest, ShotsComeOutOfTheNearestCornerAndTheOppositeOne) {
  AddBoss(150013, "15001301");
  run.Hero().SetPosition(run.Hero().Position() + TSVector{-2, 0, -2});
  const TSVector center = Hall().GetRoomCenterWorldPos();
  std::map<int, std::pair<bool, bool>> corners;
  ASSERT_TRUE(run.StepUntil([&] {
    for (const auto& bullet : Bullets(15001301)) {
      const TSVector from = bullet->posBorn - center;
      corners.emplace(bullet->ID, std::pair(from.x > 0, from.z > 0));
    }
    return corners.size() == 4;
  }));
  const std::pair near{false, false}, opposite{true, true};
  std::vector<std::pair<bool, bool>> order;
  for (const auto& [id, corner] : corners) order.push_back(corner);
  EXPECT_THAT(order, testing::ElementsAre(near, near, opposite, opposite));
}

TEST_F(BossesTest, StrikesFollowTwoFans) {
  AddBoss(150013, "15001303");
  const auto fans = CountNewBullets(1500130301, 52);
  EXPECT_THAT(fans, testing::ElementsAre(testing::Pair(testing::_, 12), testing::Pair(testing::_, 12)));
  EXPECT_EQ(CountNewBullets(1500130302, 90).size(), 5u);
}

TEST_F(BossesTest, AFanWeaves) {
  AddBoss(150013, "15001304");
  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(1500130401).empty(); }));
  const auto bullet = Bullets(1500130401)[0];
  const TSVector start = bullet->Position(), right = bullet->transform->Right();
  std::vector<float> aside;
  for (int frame = 0; frame < 24; ++frame) {
    HealAndStep();
    const TSVector way = bullet->Position() - start;
    aside.push_back((way.x * right.x + way.z * right.z).ToFloat());
  }
  const auto [left, turn] = std::ranges::minmax_element(aside);
  EXPECT_LT(left, turn);  // first to the left, then to the right
  EXPECT_NEAR(*left, -1, 0.1f);
  EXPECT_NEAR(*turn, 1, 0.1f);
}

TEST_F(BossesTest, SatellitesSpiralAroundTheirBullet) {
  AddBoss(150013, "15001305");
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(1500130502).size() == 9; }));
  const auto parent = Bullets(1500130501)[1], satellite = Bullets(1500130502)[3];
  const auto radius = [&] { return satellite->Position().DistanceTo(parent->Position()).ToFloat(); };
  HealAndStep(2);
  const float before = radius();
  HealAndStep(5);
  EXPECT_NEAR(radius() - before, 1, 0.5f);
}

TEST_F(BossesTest, AHeroCanWalkAwayFromALeap) {
  const TSVector middle = Hall().GetRoomCenterWorldPos(), besideWall = middle + TSVector{8, 0, 3};
  for (const auto& [id, skill] : {std::pair(150003, "15000302"), {150004, "15000404"}, {150010, "15001005"}}) {
    for (const TSVector place : {middle, besideWall}) {
      FP farthest;
      for (const TSVector2 way : {TSVector2{1, 0}, TSVector2{-1, 0}, TSVector2{0, 1}, TSVector2{0, -1}}) {
        run.Hero().SetPosition(place);
        const auto boss = Add(id, middle - TSVector{5, 0, 0});
        UseOnlySkill(skill, *boss);
        ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 0; }));
        ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y == 0; }));
        run.stick = way;
        HealAndStep(8);
        run.stick = {};
        farthest = Max(farthest, run.Hero().Position().DistanceTo(place));
        boss->DisposeAll();
        HealAndStep(30);  // the bullets are gone by then
      }
      EXPECT_GT(farthest, 2) << skill;
    }
  }
}

TEST_F(BossesTest, ABossStillCallsMonstersAfterAStun) {
  const std::pair<int, const char*> callers[] = {
      {150001, "15000101"}, {150002, "15000205"}, {150004, "15000401"}, {150005, "15000503"}, {150007, "15000702"},
      {150008, "15000802"}, {150009, "15000902"}, {150009, "15000903"}, {150010, "15001002"}, {150013, "15001302"}};
  for (const auto& [id, skill] : callers) {
    for (int moment = 16; moment < 60; moment += 3) {
      const auto boss = AddBoss(id, skill);
      HealAndStep(moment);
      boss->DataEntity->UpdateDizzy(1);
      HealAndStep(15);
      for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
      boss->DataEntity->UpdateDizzy(-1);
      EXPECT_TRUE(run.StepUntil([&] { return !SummonedBy(*boss).empty(); }, 100)) << skill << " at " << moment;
      for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
      boss->DisposeAll();
    }
  }
}

// The world has a smallest number of entities in each minute. It doesn't grow from the second minute to the third.
TEST_F(BossesTest, ALongFightLeavesNoEntitiesBehind) {
  const auto count = [&] {
    std::size_t all = run.World().BulletList.size() + run.World().EntityCompList.size();
    run.World().ForEachEntity([&](const BaseEntity&) { ++all; });
    return all;
  };
  for (const int id : Bosses()) {
    const auto boss = Add(id, Hall().GetRoomCenterWorldPos());
    std::array<std::size_t, 3> least{1000, 1000, 1000};  // of each minute
    for (std::size_t& now : least) {
      for (int part = 0; part < 6; ++part) {
        for (int frame = 0; frame < 150; ++frame) {
          boss->SetHPValue(boss->HPMaxValue() * (part % 2 == 0 ? 90 : 40) / 100);
          HealAndStep();
          if (frame % 5 == 0) now = std::min(now, count());
        }
        for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
      }
    }
    EXPECT_LE(least[2], least[1] + 1) << id;
    boss->DisposeAll();
    HealAndStep(200);
  }
}

}  // namespace
