// The hero: his input, what he picks up, his death and his revival.
#include "battle/entity/player.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "battle/combat/entity_data.h"
#include "battle/combat/foods.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/teammate_revive.h"
#include "battle/level/drop_chances.h"
#include "battle/level/room_instance.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_offers.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "platform/failure.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "proto/task.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "shell/events/network.h"
#include "shell/events/reports.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "ui/framework/app_panel.h"
#include "view/controls/skill_btns.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

using heroes::monk, heroes::ranger, heroes::warden;
using items::bread, items::pumpkinSoup, items::timber;
using monsters::dummy;
using weapons::blade, weapons::pistol, weapons::shotgun;

constexpr TSVector inFirstRoom = {6, 0, -5};

class HeroTest : public testing::Test {
 protected:
  HeroTest() { run.Step(3.9s); }  // the hero has appeared

  Ref<MonsterEntity> AddMonster(TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(dummy, position, Rotation::identity);
  }
  // From now on, this is a team's battle: use StepInTeam().
  Ref<Player> AddTeammate(TSVector position = {8, 0, -5}) {  // usually 3 m to the right of the hero
    run.SetTeamBattle();
    const auto mate = run.World().CreateEntity<Player>(ranger, position, Rotation::identity);
    mate->InitWeapon();
    StepInTeam(3);
    return mate;
  }
  struct HeroChoice {
    int hero, stars = 0;  // stars: his StrengthenLevel
  };
  void ChangeHero(HeroChoice choice) {
    BattleContext::Publish([&](BattleContext& context) { context.iRoleID = choice.hero, context.nLvl = choice.stars; });
    BattleContext::ApplyUpdates();
    run.World().OnChangeHero();
  }
  void Eat(int food) {
    constexpr int placeInBag = 0;
    run.Hero().FoodBuffComp->AddFoodBuff(food, food, placeInBag);
  }
  int CountAchievements(EN_ACHI_TYPE type) {  // since the last call
    return int(std::ranges::count(run.Take<LMEvent_AppearAchievement>(), type, &LMEvent_AppearAchievement::Type));
  }
  int64_t AttackOfHero() { return run.Hero().DataEntity->attribute->AttackValue.Value(); }
  std::vector<int> CarriedWeapons() {
    std::vector<int> weapons;
    for (const auto& weapon : run.Hero().WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
    return weapons;
  }
  void LeaveTeam(Player& mate) {  // his player leaves the team during the battle
    constexpr int account = 8, place = 2;
    mate.PlayerUinID = account;
    const auto member = Make<TOnePVPRoomMemInfo>();
    member->lMemGid = account, member->cMemPos = place;
    run.ChangeContext([&](BattleContext& context) {
      context.room = Make<TMsgResPVPEnterRoom>();
      context.room->PVPRoomMemInfo = {member};
    });
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = place;
    run.World().OnKickOffPlayer(*notice);
  }
  // Also stands in for the battle server, which sends each input back. button: one of SkillBtns, which is pressed in
  // the first frame. 0: none.
  void StepInTeam(int frames = 1, int button = 0, TSVector2 stick = {}) {
    run.stick = stick;
    for (; frames > 0; --frames) {
      run.Step(1, std::exchange(button, 0));
      for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
        const Ref input(dynamic_cast<TFrameOnePlayerInput*>(sent.tarsMsg.Get()));
        if (!input) continue;
        if (addToNextInput) std::exchange(addToNextInput, {})(*input->PlayerInput);
        const auto group = Make<TOneGroupFrameData>();
        group->FrameID = input->FrameID;
        group->FrameData = {input};
        const auto push = Make<TNotifySync>();
        push->OneGroupFrameData = {group};
        GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
      }
    }
  }
  void WalkInTeam(TSVector2 stick, int steps = 1) {
    StepInTeam(steps, 0, stick);
    StepInTeam(1);  // an input takes a frame to the server and back
  }
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }

  LevelRun run;
  std::function<void(TPlayerInputData&)> addToNextInput;  // called by StepInTeam(). null: nothing is added
};

// --- walking

TEST_F(HeroTest, AHeroWalksAtFullSpeedHoweverLittleTheStickIsPushed) {
  Player& hero = run.Hero();
  const TSVector start = hero.Position();
  run.stick = {0.05_fp, 0};
  run.Step(4);
  EXPECT_NEAR((hero.Position() - start).x.ToFloat(), 4 * hero.MoveSpd.ToFloat() * 0.066, 0.001);  // 66 ms a frame
  EXPECT_EQ(hero.transform->GetAngle(), 90);
  EXPECT_EQ(State(hero), "Run");
  run.stick = {};
  run.Step();
  EXPECT_EQ(State(hero), "Idle");
}

// A device may take several snapshots of a frame. Only the first one has the state at the start of this frame.
TEST_F(HeroTest, ARollbackRestoresTheFirstSnapshotOfItsFrame) {
  constexpr int savedFrame = 5, otherFrame = 6;
  Player& hero = run.Hero();
  run.stick = {1, 0};
  run.Step(2);
  const TSVector savedPlace = hero.Position();
  hero.MoveComp->TakeSnapShot(savedFrame);
  run.stick = {0, -1};
  run.Step(3);
  hero.MoveComp->TakeSnapShot(savedFrame);  // has no effect
  hero.MoveComp->RollbackTo(savedFrame);
  EXPECT_EQ(hero.Position(), savedPlace);
  EXPECT_EQ(hero.transform->GetAngle(), 90);
  EXPECT_EQ(hero.Input.inputDir, (TSVector2{1, 0}));
  EXPECT_THROW(hero.MoveComp->RollbackTo(otherFrame), Failure);
}

struct Walking : HeroTest {
  Player& hero = run.Hero();
  const float step = hero.MoveSpd.ToFloat() * 0.066f;  // m in a frame
  TSVector Walk(TSVector2 stick, int frames) {         // returns how far he has come
    const TSVector before = hero.Position();
    run.stick = stick;
    run.Step(frames);
    return hero.Position() - before;
  }
};

TEST_F(Walking, AHeroSlidesAlongWallsAtFullSpeed) {
  Walk({0, 1}, 40);  // up to the wall
  EXPECT_EQ(Walk({0, 1}, 3), TSVector());
  Walk({1, 1}, 1);  // he comes a little nearer, since the slanting way to the wall is longer
  const TSVector alongWall = Walk({1, 1}, 2);
  EXPECT_NEAR(alongWall.x.ToFloat(), 2 * step, 0.001);
  EXPECT_NEAR(alongWall.z.ToFloat(), 0, 0.001);
}

TEST_F(Walking, AHeroStopsAtAMonster) {
  const auto ahead = AddMonster(hero.Position() - TSVector{0, 0, 3});
  Walk({0, -1}, 20);
  const float gap = (hero.Position().DistanceTo(ahead->Position()) - hero.GetRadius() - ahead->GetRadius()).ToFloat();
  EXPECT_TRUE(0 <= gap && gap < step) << gap;  // there was no room for another step
}

TEST_F(Walking, AMonsterThatAppearsOnAHeroDoesNotSlowHimDown) {
  AddMonster(hero.Position());
  EXPECT_NEAR(Walk({-1, 0}, 2).x.ToFloat(), -2 * step, 0.001);
}

// The hero's state says what his legs and arms do: "FowardAttackPrev" is a shot while he walks ahead, and "BackSkill" a
// strike while he walks back. Sideways counts as back.
TEST_F(HeroTest, TheStateOfAnAttackDependsOnTheHerosDirection) {
  const auto gunner = run.World().CreateEntity<Player>(ranger, {5, 0, -5}, {});  // run.Hero() has a blade
  gunner->InitWeapon();                                                          // a pistol
  Player& hero = *gunner;
  const auto monster = AddMonster(hero.Position() + TSVector{0, 0, 3});
  constexpr TSVector2 stands = {0, 0}, towardsMonster = {0, 1}, away = {0, -1}, sideways = {1, 0};
  const struct {
    TSVector2 stick;
    const char* state;
    bool hasTarget = true, hasBareHands = false, hasLaser = false;
  } cases[] = {{.stick = stands, .state = "Idle"},  // he doesn't walk
               {.stick = stands, .state = "AttackPrev", .hasLaser = true},
               {.stick = towardsMonster, .state = "FowardAttackPrev"},
               {.stick = away, .state = "BackAttackPrev"},
               {.stick = sideways, .state = "BackAttackPrev"},
               {.stick = away, .state = "FowardAttackPrev", .hasTarget = false},  // he faces the way that he walks
               {.stick = away, .state = "BackSkill", .hasBareHands = true}};
  for (const auto& c : cases) {
    hero.Input.inputDir = c.stick;
    hero.SetAttackTarget(c.hasTarget ? monster.Get() : nullptr);
    hero.WeaponComp->SetHandMode(c.hasBareHands);
    hero.IsContinusAttackState = c.hasLaser;  // a beam burns
    EXPECT_EQ(hero.GetMoveAttackStateName(), c.state);
  }
}

// --- items, kills, food

// The main core has the bag. It sends the item back with a later input, so that all devices of a team get it in the
// same frame.
TEST_F(HeroTest, APickedItemIsSentToTheMainCore) {
  const auto item = Make<DropItemData>();
  item->ItemId = bread, item->ItemCout = 2;
  const auto made = run.World().CreateEntityByTypeID(int(EGameObjFoodType::eItem), ETypeEntity::Foods, {},
                                                     Rotation::identity, {.content = item});
  dynamic_cast<PickupBase&>(*made).GiveTo(run.Hero());
  run.Step();
  const auto picked = run.Take<LMEvent_PropPick>();
  ASSERT_THAT(picked, SizeIs(1));
  EXPECT_EQ(picked[0].propData.IiD, bread);
  EXPECT_EQ(picked[0].propData.Numebr, 2);
  EXPECT_THAT(run.Hero().BattleData().GetItemList(), IsEmpty());
}

// In a team, a device sends what its hero gets or loses along with its input, and each device applies it.
TEST_F(HeroTest, ChangesThatComeWithAnInputAreApplied) {
  constexpr int strongBuff = 5001, attackAttribute = 5;  // the buff gives 10 attack
  enum Operator { Adds = 1, Subtracts = 2 };
  constexpr bool gets = true, loses = false;
  run.SetTeamBattle();
  Player& hero = run.Hero();
  CBattleData& data = hero.BattleData();
  const auto receive = [&](auto fill) {  // an input with a change
    addToNextInput = fill;
    StepInTeam(2);
  };
  const auto receiveItem = [&](int id, int count, bool isAdded) {
    receive([&](TPlayerInputData& input) {
      input.oprateItems = Make<TOprateItem>();
      input.oprateItems->nItemID = id, input.oprateItems->nItemCount = count, input.oprateItems->bAdd = isAdded;
    });
  };
  const auto receiveBuff = [&](bool isAdded) {
    receive([&](TPlayerInputData& input) {
      input.oprateBuffs = Make<TOprateBuff>();
      input.oprateBuffs->nBuffId = strongBuff, input.oprateBuffs->bAdd = isAdded;
    });
  };
  const auto receiveAttack = [&](int thousandths, Operator oper) {
    receive([&](TPlayerInputData& input) {
      input.oprateAttrs = Make<TPVPProperty>();
      input.oprateAttrs->PropName = attackAttribute;
      input.oprateAttrs->iPropValue = thousandths, input.oprateAttrs->oper = uint8_t(oper);
    });
  };

  receiveItem(NoItem::Gold, 30, gets);
  EXPECT_EQ(data.GetGold(), 30);
  hero.DataEntity->CurrentMP = 10;
  receiveItem(NoItem::Mana, 5, gets);
  EXPECT_EQ(hero.DataEntity->CurrentMP, 15);
  const auto countBread = [&] { return data.GetItemList().at(0).Numebr; };
  receiveItem(bread, 3, gets);
  EXPECT_EQ(countBread(), 3);
  receiveItem(bread, 1, loses);
  EXPECT_EQ(countBread(), 2);

  const int64_t attackBefore = AttackOfHero();
  receiveBuff(gets);
  EXPECT_EQ(AttackOfHero(), attackBefore + 10);
  receiveBuff(loses);
  EXPECT_EQ(AttackOfHero(), attackBefore);
  receiveAttack(7000, Adds);
  EXPECT_EQ(AttackOfHero(), attackBefore + 7);
  receiveAttack(7000, Subtracts);
  EXPECT_EQ(AttackOfHero(), attackBefore);
}

TEST_F(HeroTest, AHeroGetsHpAndEnergyForHitsAndKills) {
  Player& hero = run.Hero();
  for (const char* const change : {"HitVampire + 2", "KillVampire + 8",  // HP
                                   "HitRecoverMP% + 100",                // the chance that a hit gives energy: 100 %
                                   "HitRecoverMPPercent_RecoverMP + 3", "KillRecoverMP + 5"}) {  // energy
    hero.DataEntity->ExcuteAttributes(change);
  }
  const auto monster = AddMonster(inFirstRoom);
  struct Gain {
    int64_t hp, energy;
    bool operator==(const Gain&) const = default;
  };
  const auto gainOfHit = [&](BaseEntity& attacker, int damage) {
    hero.DataEntity->CurrentMP = 10;
    hero.SetHPValue(10);
    monster->BeHit({.src = attacker.Body(), .num = damage, .bNeedFight = false});
    return Gain{.hp = hero.HPValue() - 10, .energy = hero.DataEntity->CurrentMP - 10};
  };
  EXPECT_EQ(gainOfHit(hero, 1), (Gain{.hp = 2, .energy = 3}));
  EXPECT_EQ(gainOfHit(*monster, 1), (Gain{.hp = 0, .energy = 0}));
  EXPECT_EQ(gainOfHit(hero, 99), (Gain{.hp = 2 + 8, .energy = 3 + 5}));  // a kill is a hit, too
}

TEST_F(HeroTest, AHitGivesEnergyWithExactlyItsChance) {
  Player& hero = run.Hero();
  for (const char* const change : {"HitRecoverMP% + 30", "HitRecoverMPPercent_RecoverMP + 1"}) {
    hero.DataEntity->ExcuteAttributes(change);
  }
  const auto monster = AddMonster(inFirstRoom);
  for (const int drawn : {2999, 3000}) {
    uint64_t seed = 0;  // with which the next random draw gives this number
    const auto drawNext = [&] {
      RandomMgr::Get().SetSeed(seed);
      return RandomMgr::Get().Range(0, 10000);
    };
    while (drawNext() != drawn) ++seed;
    RandomMgr::Get().SetSeed(seed);
    hero.DataEntity->CurrentMP = 10;
    monster->BeHit({.src = hero.Body(), .num = 1, .bNeedFight = false});
    EXPECT_EQ(hero.DataEntity->CurrentMP, drawn < 3000 ? 11 : 10);
  }
}

TEST_F(HeroTest, FoodHealsAtOnceOrWorksForAWhile) {
  Player& hero = run.Hero();
  const int64_t attackBefore = AttackOfHero();
  hero.SetHPValue(100);
  Eat(bread);        // heals 50 HP
  Eat(pumpkinSoup);  // gives 10 attack for 30 s
  EXPECT_EQ(AttackOfHero(), attackBefore + 10);
  run.Step(2);
  EXPECT_EQ(hero.HPValue(), 150);
  run.Step(29s);
  EXPECT_EQ(AttackOfHero(), attackBefore + 10);
  Eat(pumpkinSoup);  // stays in the bag, since it would neither add to the first soup nor prolong it
  EXPECT_EQ(AttackOfHero(), attackBefore + 10);
  run.Step(1.1s);
  EXPECT_EQ(AttackOfHero(), attackBefore);
  EXPECT_THAT(run.Take<LMEvent_ChangeBagItem>(), SizeIs(2));  // two pieces of food have left the bag
}

TEST_F(HeroTest, AHeroCannotEatDuringAFight) {
  const int64_t attackBefore = AttackOfHero();
  run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);
  Eat(pumpkinSoup);
  EXPECT_EQ(AttackOfHero(), attackBefore);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ChangeBagItem>(), IsEmpty());  // it stays in the bag
  EXPECT_THAT(run.Take<LMEvent_OnBuffShowTip>(), SizeIs(1));  // the player is told why
}

// --- the end of a run

TEST_F(HeroTest, GoldThatWasOnItsWayWhenAHeroDiedStillComes) {
  AddTeammate();
  Player& hero = run.Hero();
  for (const int gold : {30, 20}) hero.BattleData().PickGold(gold);  // an input has room for one of them
  StepInTeam(2);
  EXPECT_EQ(hero.BattleData().GetGold(), 30);
  run.Kill(hero);
  StepInTeam(5);
  EXPECT_TRUE(hero.IsDead());
  EXPECT_EQ(hero.BattleData().GetGold(), 50);
}

TEST_F(HeroTest, TheResultHasWhatWasOnItsWayWhenTheRunEnds) {
  constexpr int pieces = 40;
  AddTeammate();
  CBattleData& data = run.Hero().BattleData();
  for (int piece = 0; piece < pieces; ++piece) data.PickGold(5);  // an input has room for one of them
  data.AddItem({.Numebr = 3, .IiD = timber});
  CMapMgr::onlyMap = "Ruins";  // the run has only this map, so the portal ends it
  run.Map().GotoNextMap();     // as if a friend used the portal
  std::vector<LMEvent_OnGameOver> results;
  for (int frame = 0; frame < 30 && results.empty(); ++frame) {
    StepInTeam();
    results = run.Take<LMEvent_OnGameOver>();
  }
  CMapMgr::onlyMap.reset();
  ASSERT_THAT(results, SizeIs(1));
  EXPECT_LT(data.GetGold(), 5 * pieces);  // some is still on its way
  EXPECT_EQ(results[0].Golds, 5 * pieces);
  ASSERT_THAT(results[0].Items, SizeIs(1));
  EXPECT_EQ(results[0].Items[0].Numebr, 3);

  StepInTeam(pieces);  // all has arrived, and isn't counted twice
  constexpr bool showOverPanel = true;
  const auto laterResult = run.Hero().BuildGameOverEvent(showOverPanel);
  EXPECT_EQ(laterResult.Golds, 5 * pieces);
  EXPECT_EQ(laterResult.Items[0].Numebr, 3);
}

TEST_F(HeroTest, TheRunIsLostWhenTheLastLivingFriendLeavesTheTeam) {
  const auto mate = AddTeammate();
  run.Kill(run.Hero());
  StepInTeam(3);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  LeaveTeam(*mate);
  StepInTeam(3);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
}

// Nothing can hurt the heroes on the way. But a dead one has lost if the friend who has used the portal leaves.
TEST_F(HeroTest, ADeadHeroStaysOnTheMapWhenTheLastFriendLeavesOnTheWayToTheNextOne) {
  const auto mate = AddTeammate();
  for (const bool leaves : {false, true}) {
    const int map = run.Map().CurMapIndex;
    run.Kill(run.Hero());
    run.Map().GotoNextMap();
    if (leaves) LeaveTeam(*mate);
    StepInTeam(20);  // the way takes 12 frames
    EXPECT_EQ(run.Map().CurMapIndex, leaves ? map : map + 1);
  }
}

TEST_F(HeroTest, AHeroIsRemovedWhetherHeDiesBeforeOrAfterHisPlayerLeavesTheTeam) {
  const auto diesAfter = AddTeammate(), diesBefore = AddTeammate();
  run.Kill(*diesBefore);
  StepInTeam(3);
  LeaveTeam(*diesBefore);
  LeaveTeam(*diesAfter);
  run.Kill(*diesAfter);
  StepInTeam(3);
  EXPECT_EQ(run.World().GetPlayers().size(), 1u);
  EXPECT_FALSE(run.World().GetEntityByID(diesAfter->ID) || run.World().GetEntityByID(diesBefore->ID));
}

// --- tasks, view, changes of the hero

TEST_F(HeroTest, AKillIsReportedForAllGoalsOfRunningTasksThatWantKills) {
  run.ChangeContext([](BattleContext& context) {
    const auto addTask = [&](E_TASK_STATE state, const std::map<int, E_TASK_TARGET_TYPE>& goals) {  // by id
      const auto task = Make<TUserTaskInfo>();
      task->bTaskState = uint8_t(state);
      for (const auto& [id, kind] : goals) {
        const auto goal = Make<TSimpleDesire>();
        goal->iDesireId = id;
        goal->iCommonId = kind;
        task->vecDesire.push_back(goal);
      }
      context.tasks.push_back(task);
    };
    addTask(E_TASK_STATE_PROGRESS, {{1, E_TASK_TARGET_KILL}, {2, E_TASK_TARGET_GAME}, {3, E_TASK_TARGET_KILL}});
    addTask(E_TASK_STATE_FINISHED, {{4, E_TASK_TARGET_KILL}});
  });
  const auto monster = AddMonster(inFirstRoom);
  monster->BeHit({.src = run.Hero().Body(), .num = 99, .bNeedFight = false});
  run.Step();
  const auto reports = run.Take<LMEvent_ReportKill>();
  ASSERT_THAT(reports, SizeIs(1));
  EXPECT_THAT(reports[0].desires, ElementsAre(1, 3));
  EXPECT_EQ(reports[0].victim, dummy);
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KILL_NUM), 1);
}

// Each device computes all kills of the team. If each one reported them, a kill would count several times.
TEST_F(HeroTest, InATeamOnlyTheCaptainsDeviceReportsKills) {
  constexpr int64_t accountOfMate = 8;
  const auto mate = AddTeammate();
  mate->PlayerUinID = accountOfMate;
  for (const int64_t captain : {LevelRun::uin, accountOfMate}) {
    const auto member = Make<TOnePVPRoomMemInfo>();  // the first one of a team is its captain
    member->lMemGid = captain;
    const auto profile = Make<TMemberInfo>();
    profile->uUin = captain;
    run.ChangeContext([&](BattleContext& context) {
      context.room = Make<TMsgResPVPEnterRoom>();
      context.room->PVPRoomMemInfo = {member};
      context.profiles = Make<TMsgResGetMemberInfoBatch>();
      context.profiles->vecMemberInfo = {profile};
    });
    AddMonster(inFirstRoom)->BeHit({.src = mate->Body(), .num = 99, .bNeedFight = false});
    StepInTeam();
    EXPECT_THAT(run.Take<LMEvent_ReportKill>(), SizeIs(captain == LevelRun::uin ? 1 : 0));
  }
}

TEST_F(HeroTest, KillsOfTheHerosHelperCountForTasksAndAchievementsButNotThoseOfATrap) {
  constexpr int squire = 160001, trap = 10900;
  const auto helper = run.Map().AddRoleToPos(squire, inFirstRoom, &run.Hero());
  const auto turret = run.World().CreateEntity<NeutralTrapEntity>(trap, inFirstRoom, Rotation::identity);
  run.Step();
  AddMonster(inFirstRoom)->BeHit({.src = helper->Body(), .num = 99, .bNeedFight = false});
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ReportKill>(), SizeIs(1));
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KILL_NUM), 1);
  AddMonster(inFirstRoom)->BeHit({.src = turret->Body(), .num = 99, .bNeedFight = false});
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ReportKill>(), IsEmpty());
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KILL_NUM), 0);
}

TEST_F(HeroTest, AKillCountsForTheAchievementOfTheWeaponInHisHand) {
  constexpr int marksmanRifle = 83022;
  const auto kill = [&] {
    AddMonster(inFirstRoom)->BeHit({.src = run.Hero().Body(), .num = 99, .bNeedFight = false});
    run.Step();
  };
  run.Hero().WeaponComp->OnPickWeapon(marksmanRifle, {.createPos = inFirstRoom});  // beside his first weapon
  kill();
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KEYBOARD_KILL), 1);
  run.Hero().WeaponComp->ChangeWeapon();  // back to the first one
  kill();
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KEYBOARD_KILL), 0);
}

// An area, such as the fire that a bomb leaves, gives its buffs to monsters as if they came from the monsters
// themselves.
TEST_F(HeroTest, AMonsterThatHasBurntInAnAreaCountsForTasksAndAchievementsOfAPlayerAlone) {
  constexpr int burning = 5011;
  const auto burnMonster = [&] {
    run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);  // only then, buffs hurt monsters
    const auto monster = AddMonster(inFirstRoom);
    monster->SetHPValue(1);
    run.World().SendBuff(monster.Get(), burning);
    StepInTeam(FramesOf(3s));
    EXPECT_TRUE(monster->IsDead());
  };
  burnMonster();
  EXPECT_THAT(run.Take<LMEvent_ReportKill>(), SizeIs(1));
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KILL_NUM), 1);
  AddTeammate();
  burnMonster();  // perhaps in the fire of his friend
  EXPECT_EQ(CountAchievements(EN_ACHI_TYPE_KILL_NUM), 0);
}

TEST_F(HeroTest, TheViewShowsTheRealPlaceForThreeSecondsAfterTheLevelHasMovedTheHero) {
  ASSERT_FALSE(run.Hero().IsViewMustFollowEnt());
  run.Map().ResetPlayerPos({});
  run.Step(2.95s);  // 45 frames: 2.97 s
  EXPECT_TRUE(run.Hero().IsViewMustFollowEnt());
  run.Step();
  EXPECT_FALSE(run.Hero().IsViewMustFollowEnt());
}

TEST_F(HeroTest, SkillsAreOfferedAlsoAfterTheHeroWasChanged) {
  const auto countOffers = [] { return CHeroSkillRandom::Instance().GetSkill9().size(); };
  const auto before = countOffers();
  EXPECT_GT(before, 0u);
  ASSERT_NE(run.Hero().IDType, ranger);
  ChangeHero({.hero = ranger});
  run.Step(3);
  EXPECT_EQ(countOffers(), before);
}

TEST_F(HeroTest, TheHeroIsReplacedWhenThePlayerChoosesAnotherOne) {
  constexpr int betterPistol = weapons::rifle;  // the ranger gets this with his fifth star, in place of his pistol
  run.Hero().WeaponComp->OnPickWeapon(shotgun);
  // In a single frame, the player changes his mind several times, and also chooses the same hero twice.
  for (const HeroChoice choice : {HeroChoice{ranger}, {ranger}, {warden, 2}, {ranger, 5}}) ChangeHero(choice);
  run.Step(3);
  ASSERT_EQ(run.World().GetPlayers().size(), 1u);
  EXPECT_EQ(run.Hero().IDType, ranger);
  EXPECT_EQ(run.Hero().StrengthenLevel, 5);
  EXPECT_THAT(CarriedWeapons(), testing::UnorderedElementsAre(betterPistol, shotgun));
}

// The ranger begins with a pistol, and the warden and the monk begin with a blade. When the player changes the hero,
// the next one has his own first weapon in place of the old hero's, and keeps the bought weapons.
TEST_F(HeroTest, TheNextHeroGetsTheBoughtWeaponsButNotTheFirstWeaponOfTheOldHero) {
  const struct {
    std::vector<int> heroes;  // one after the other
    std::vector<int> carriedByFirst, carriedByLast;
  } cases[] = {{{warden, ranger, warden}, {blade, pistol}, {blade, pistol}},
               {{warden, monk, ranger}, {blade, blade}, {pistol, blade}},
               {{ranger, monk, ranger}, {shotgun, blade}, {shotgun, blade}},  // he had given his pistol away already
               {{ranger, warden, monk, ranger}, {shotgun, blade}, {shotgun, blade}}};  // two heroes come between
  for (const auto& c : cases) {
    ChangeHero({.hero = c.heroes[0]});
    run.Hero().WeaponComp->DestroyAllWeapon();
    for (const int weapon : c.carriedByFirst) run.Hero().WeaponComp->OnPickWeapon(weapon);
    for (std::size_t i = 1; i < c.heroes.size(); ++i) ChangeHero({.hero = c.heroes[i]});
    EXPECT_THAT(CarriedWeapons(), testing::UnorderedElementsAreArray(c.carriedByLast))
        << testing::PrintToString(c.heroes);
  }
}

// The old hero has put his first weapon away, so the next hero doesn't get his own. He holds the weapon that the old
// hero held. But if he has a free slot, he holds the last weapon of the old hero's list.
TEST_F(HeroTest, TheNextHeroHoldsTheSameWeaponUnlessHeHasAFreeSlot) {
  constexpr int porter = 1098, thirdSlot = 998;
  AddToSampleGame(
      TableRow("Character_Char", {{"iID", porter},
                                  {"iTypeID", 1},
                                  {"iHP", 600},
                                  {"iWeaponID", blade},
                                  {"sStrengthen", Format("1;{0}", thirdSlot)}}) +
      TableRow("Character_Strengthen", {{"iID", thirdSlot}, {"sStrengthenAttribute", "WeaponSlotNum + 1"}}));
  const struct {
    int stars, held, other;
  } cases[] = {{.stars = 0, .held = weapons::bow, .other = shotgun},
               {.stars = 1, .held = shotgun, .other = weapons::bow}};  // the star brings the third slot
  for (const auto& c : cases) {
    ChangeHero({ranger});
    CWeaponComp& weaponsOfRanger = *run.Hero().WeaponComp;
    weaponsOfRanger.DestroyAllWeapon();
    weaponsOfRanger.OnPickWeapon(shotgun);
    weaponsOfRanger.OnPickWeapon(weapons::bow);  // in his hand, and in the first slot
    ChangeHero({porter, c.stars});
    EXPECT_EQ(run.Hero().WeaponComp->GetMainWeaponID(), c.held) << c.stars;
    EXPECT_THAT(CarriedWeapons(), ElementsAre(c.held, c.other)) << c.stars;
  }
}

// Some stars bring a better first weapon.
TEST_F(HeroTest, AHeroBeginsWithTheBestFirstWeaponOfHisStarsAndTheNextHeroWithHisOwn) {
  constexpr int smith = 1098, pistolStar = 997, shotgunStar = 998, plainStar = 1;
  // sStrengthen has a row of Character_Strengthen for each number of stars.
  AddToSampleGame(TableRow("Character_Char",
                           {{"iID", smith},
                            {"iTypeID", 1},
                            {"iHP", 600},
                            {"iWeaponID", blade},
                            {"sStrengthen", Format("1;{0}|2;{1}|3;{0}|4;{2}", plainStar, pistolStar, shotgunStar)}}) +
                  TableRow("Character_Strengthen", {{"iID", pistolStar}, {"iStrengthenWeaponID", pistol}}) +
                  TableRow("Character_Strengthen", {{"iID", shotgunStar}, {"iStrengthenWeaponID", shotgun}}));
  const std::pair<int, int> weapons[] = {{1, blade}, {2, pistol}, {3, pistol}, {4, shotgun}};
  for (const auto& [stars, weapon] : weapons) {
    ChangeHero({smith, stars});
    EXPECT_THAT(CarriedWeapons(), ElementsAre(weapon)) << stars;
    ChangeHero({monk});
    EXPECT_THAT(CarriedWeapons(), ElementsAre(blade)) << stars;
  }
}

// The third star doesn't give the hero the attributes of the second one again.
TEST_F(HeroTest, AStarAddsOnlyWhatItBringsItself) {
  run.Hero().SetStrengthenLevel(2);
  const int64_t before = run.Hero().HPMaxValue();
  run.Hero().SetStrengthenLevel(3);
  EXPECT_EQ(run.Hero().HPMaxValue(), before + 50);  // the sample game has "HPMax + 50" for the third star
}

TEST_F(HeroTest, StarsBringSkillsAndABuff) {
  constexpr int scholar = 1098, firstStar = 997, secondStar = 998;
  constexpr int strong = 2001, quick = 2003, dash = 10021, rested = 5001;  // two talents, an active skill, a buff
  AddToSampleGame(
      TableRow("Character_Char", {{"iID", scholar},
                                  {"iTypeID", 1},
                                  {"iHP", 600},
                                  {"iWeaponID", blade},
                                  {"sStrengthen", Format("1;{0}|2;{1}", firstStar, secondStar)}}) +
      TableRow(
          "Character_Strengthen",
          {{"iID", firstStar}, {"iExtraSkillID", strong}, {"iStrengthenBuff", rested}, {"iAwakenSkillID", quick}}) +
      TableRow("Character_Strengthen", {{"iID", secondStar}, {"iAwakenSkillID", dash}}));
  ChangeHero({.hero = scholar, .stars = 2});
  run.Step();
  const Player& hero = run.Hero();
  EXPECT_TRUE(hero.SkillAgent->GetSkillByID(strong) && hero.SkillAgent->GetSkillByID(quick));
  EXPECT_TRUE(hero.HasBuff(rested));
  ASSERT_THAT(hero.SkillComp->SkillList, SizeIs(1));
  EXPECT_EQ(hero.SkillComp->SkillList[0]->Cfg().Id, dash);
}

// --- stuns and deaths

TEST_F(HeroTest, AStunnedHeroCannotAttack) {
  Player& hero = run.Hero();
  const auto attacksDuringASecond = [&] {  // while the player presses fire again and again
    bool attacks = false;
    for (int frame = 0; frame < FramesOf(1s); ++frame) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isInputFire = frame % 8 == 0, .isLongPress = true, .touchState = int(InputUIEventType::PressDown)});
      run.Step();
      attacks |= hero.AnimComp->IsAttacking();
    }
    return attacks;
  };
  EXPECT_TRUE(attacksDuringASecond());
  LevelRun::Stun(hero);
  EXPECT_FALSE(attacksDuringASecond());
}

TEST_F(HeroTest, AStunnedHeroWhoDiesStaysDeadUntilHeIsRevived) {
  Player& hero = run.Hero();
  LevelRun::Stun(hero);
  EXPECT_EQ(State(hero), "Dizzy");
  run.Kill(hero);
  LevelRun::EndStun(hero);
  EXPECT_EQ(State(hero), "Dead");
  hero.ReviveInAlone();
  EXPECT_EQ(State(hero), "Idle");
  run.stick = {1, 0};
  run.Step(3);
  EXPECT_EQ(State(hero), "Run");
}

TEST_F(HeroTest, AHeroWhoDiesDuringADashLiesWhereHeDied) {
  constexpr int dash = 10021;
  Player& hero = run.Hero();
  hero.SkillComp->ChangeActiveSkill(dash);
  const TSVector start = hero.Position();
  run.Step(1, SkillBtns::ActiveSkill);
  ASSERT_TRUE(run.StepUntil([&] { return hero.Position() != start; }, 2.6s));
  const TSVector placeDuringDash = hero.Position();
  run.Step();
  EXPECT_NE(hero.Position(), placeDuringDash);  // the dash goes on
  run.Kill(hero);
  const TSVector grave = hero.Position();
  run.Step(1.95s);  // the dash would be over
  EXPECT_EQ(hero.Position(), grave);
}

// --- alone

// In each frame, buffs are ticked before the heroes' steps. So a buff may kill a hero who was about to take a step.
TEST_F(HeroTest, AHeroWhoDiesInTheMiddleOfAFrameTakesNoStepInIt) {
  Player& hero = run.Hero();
  const TSVector grave = hero.Position();
  hero.Input.inputDir = {1, 0};
  run.Kill(hero);
  hero.MoveComp->FrameTick();
  EXPECT_EQ(hero.Position(), grave);
}

TEST_F(HeroTest, AHeroWithoutATeamCanBeRevivedOnce) {
  const Ref<Player> hero(&run.Hero());

  // --- his first death: a window asks whether he shall get up again
  run.Take<LMEvent_L2M_SetPanelShow>();
  run.Kill(*hero);
  run.stick = {1, 0};
  const TSVector grave = hero->Position();
  run.Step(5.25s);  // the player takes his time
  EXPECT_EQ(hero->Position(), grave);
  EXPECT_EQ(State(*hero), "Dead");
  const auto windows = run.Take<LMEvent_L2M_SetPanelShow>();
  ASSERT_THAT(windows, SizeIs(1));
  EXPECT_EQ(windows[0].PanelType, PanelType::WindowID_AloneRevive);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());

  // --- he gets up, and can't be hurt for three seconds
  hero->DataEntity->CurrentMP = 0;
  hero->ReviveInAlone();
  hero->ReviveInAlone();  // the player has pressed the button twice
  run.stick = {};
  EXPECT_EQ(hero->HPValue(), hero->HPMaxValue());
  EXPECT_EQ(hero->DataEntity->CurrentMP, hero->DataEntity->MpMax);
  run.Step(2.95s);
  EXPECT_TRUE(hero->IsInvincible);
  run.Step();
  EXPECT_FALSE(hero->IsInvincible);
  EXPECT_EQ(State(*hero), "Idle");

  // --- his second death: after 3.5 s, the run is lost, and he is removed
  run.Kill(*hero);
  hero->ReviveInAlone();
  EXPECT_TRUE(hero->IsDead());
  run.Step(3.45s);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  run.Take<LMEvent_UnBindView>();
  run.Step(1.3s);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
  const auto unbound = run.Take<LMEvent_UnBindView>();
  EXPECT_EQ(std::ranges::count(unbound, hero->ID, &LMEvent_UnBindView::EntityID), 1);
  EXPECT_TRUE(hero->IsDisposed());
}

// --- in a team

// A hero revives a dead friend if he presses his context button beside him, and stays there for 3 s.
class TeamRevival : public HeroTest {
 protected:
  TeamRevival() {
    run.Kill(*mate);
    StepInTeam(2);
  }
  // The view shows the progress of the revival in a bar above the dead hero. Returns what the view has got last.
  LMEvent_PlayerRevive LastProgress() {
    const auto events = run.Take<LMEvent_PlayerRevive>();
    return events.empty() ? LMEvent_PlayerRevive() : events.back();
  }

  Player& hero = run.Hero();
  const Ref<Player> mate = AddTeammate(hero.Position() + TSVector{2, 0, 0});
};

TEST_F(TeamRevival, TakesThreeSecondsBesideTheDeadHero) {
  ASSERT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
  mate->DataEntity->ExcuteAttributes("HPMax + 20");  // a skill that he chose arrives after his death. He stays dead
  StepInTeam(FramesOf(4s));                          // without a press, nothing happens
  EXPECT_TRUE(mate->IsDead() && !mate->IsRemoved());
  StepInTeam(FramesOf(3s), SkillBtns::Interaction);
  EXPECT_TRUE(mate->IsDead());
  StepInTeam(1);
  EXPECT_FALSE(mate->IsDead());
  EXPECT_TRUE(LastProgress().isUp);
  EXPECT_EQ(mate->HPValue(), 1);
  EXPECT_FALSE(mate->ReviveComp);
}

// He has 1 HP, and stands among the monsters that fight his friend.
TEST_F(TeamRevival, ProtectsTheHeroForThreeSecondsAndLetsHimHeal) {
  StepInTeam(FramesOf(3s) + 1, SkillBtns::Interaction);
  ASSERT_FALSE(mate->IsDead());
  mate->DataEntity->ExcuteAttributes("HPRecoverFixed + 20");
  StepInTeam(FramesOf(2.9s));
  run.Kill(*mate);
  EXPECT_EQ(mate->HPValue(), 21);
  StepInTeam(2);
  run.Kill(*mate);
  EXPECT_TRUE(mate->IsDead());
}

TEST_F(TeamRevival, EndsWhenTheLivingHeroWalksAway) {
  StepInTeam(10, SkillBtns::Interaction);
  const auto progress = run.Take<LMEvent_PlayerRevive>();
  ASSERT_FALSE(progress.empty());
  EXPECT_TRUE(progress.front().bStart);
  EXPECT_FALSE(progress.back().bEnd);
  constexpr int noButton = 0;
  StepInTeam(6, noButton, {-1, 0});  // out of reach
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eNull);
  const auto last = LastProgress();
  EXPECT_TRUE(last.bEnd && !last.isUp);
  StepInTeam(FramesOf(4s));
  EXPECT_TRUE(mate->IsDead());
  WalkInTeam({1, 0}, 6);  // he comes back, and can begin anew
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
}

// A third hero has run on into the next room. The fight there fetches both heroes, one after the other. If the living
// one came first, he would seem to have left the dead one.
TEST_F(TeamRevival, GoesOnWhenAFightFetchesBothHeroes) {
  constexpr TSVector inNextRoom{5, 0, -15};
  const auto third = AddTeammate(inNextRoom);
  StepInTeam(10, SkillBtns::Interaction);
  run.Map().OnPlayerMove(*third);
  ASSERT_EQ(run.Map().GetCurRoomInstance()->RoomState(), ERoomState::eFight);
  StepInTeam(FramesOf(3s));
  EXPECT_FALSE(mate->IsDead());
}

// The next map revives all heroes. If the bar didn't end, it would begin half full at the hero's next death.
TEST_F(TeamRevival, EndsWhenTheNextMapBegins) {
  // Near their places on the next map. Otherwise, the revival ends because the friend is suddenly far away.
  hero.SetPosition({3, 0, -5});
  mate->SetPosition({4, 0, -5});
  StepInTeam(3, SkillBtns::Interaction);
  run.Map().GotoNextMap();
  StepInTeam(3);
  EXPECT_FALSE(LastProgress().bEnd);
  StepInTeam(15);  // until the next map is there
  ASSERT_EQ(run.Map().CurMapIndex, 2);
  EXPECT_FALSE(mate->IsDead());
  EXPECT_TRUE(LastProgress().bEnd);
  EXPECT_FALSE(hero.OptTarget);
}

TEST_F(TeamRevival, TakesTheButtonFromAFriendWhenTheHeroIsRevivedOtherwise) {
  ASSERT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
  mate->OnRevive();  // as a new map does
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eNull);
  EXPECT_FALSE(hero.OptTarget);
}

TEST_F(HeroTest, AMonsterAimsAtTheNearestHeroWhoLivesAndCanBeSeen) {
  Player& near = run.Hero();
  const auto far = AddTeammate();
  const auto monster = AddMonster(near.Position() + TSVector{0, 0, 1});
  EXPECT_EQ(monster->AttackTarget(), &near);
  near.SetInvisible();
  EXPECT_EQ(monster->AttackTarget(), far.Get());
  far->SetInvisible();
  EXPECT_EQ(monster->AttackTarget(), nullptr);
  near.ResumeVisible();
  EXPECT_EQ(monster->AttackTarget(), &near);
  far->ResumeVisible();
  near.OnKillSelf();  // a friend could still revive him
  EXPECT_EQ(monster->AttackTarget(), far.Get());
  LeaveTeam(*far);
  EXPECT_EQ(monster->AttackTarget(), nullptr);
}

TEST_F(HeroTest, AnotherFriendCanReviveAHeroAfterTheFirstFriendHasDied) {
  Player& hero = run.Hero();
  const auto dead = AddTeammate(hero.Position() + TSVector{2, 0, 0}),
             firstFriend = AddTeammate(hero.Position() + TSVector{4, 0, 0});  // too far from the hero for his button
  run.Kill(*dead);
  firstFriend->MoveComp->InvokePlayerMove();
  ASSERT_EQ(firstFriend->OptTarget.Get(), dead.Get());
  run.Kill(*firstFriend);
  StepInTeam(2);
  WalkInTeam({0, 1});
  EXPECT_EQ(hero.OptTarget.Get(), dead.Get());
}

// One friend fights beside the dead hero, and doesn't press his button. The other one can revive the hero all the same.
TEST_F(HeroTest, EachFriendBesideADeadHeroCanReviveHim) {
  Player& hero = run.Hero();
  const auto dead = AddTeammate(hero.Position() + TSVector{2, 0, 0}),
             fighter = AddTeammate(hero.Position() + TSVector{2, 0, 1});
  const auto hasButton = [](const Player& friendOfHim) {
    return friendOfHim.GetSkillBtnState() == SkillBtnState::eTalk;
  };
  run.Kill(*dead);
  StepInTeam(2);
  EXPECT_TRUE(hasButton(*fighter) && hasButton(hero));  // though neither has taken a step
  StepInTeam(3, SkillBtns::Interaction);
  EXPECT_FALSE(hasButton(*fighter) || hasButton(hero));
  WalkInTeam({-1, 0}, 6);  // the hero gives up
  EXPECT_TRUE(hasButton(*fighter));
  WalkInTeam({1, 0}, 6);
  StepInTeam(FramesOf(3.2s), SkillBtns::Interaction);
  EXPECT_FALSE(dead->IsDead());
  EXPECT_FALSE(hasButton(*fighter) || hasButton(hero));
}

TEST_F(TeamRevival, StopsWhenTheLastHeroDies) {
  StepInTeam(3, SkillBtns::Interaction);
  run.Take<LMEvent_PlayerRevive>();
  StepInTeam(1);
  ASSERT_THAT(run.Take<LMEvent_PlayerRevive>(), SizeIs(1));  // one in each frame: the revival goes on
  run.Kill(hero);
  StepInTeam(FramesOf(5s));  // a revival takes 3 s
  EXPECT_TRUE(mate->IsDead() && hero.IsDead());
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
}

}  // namespace
