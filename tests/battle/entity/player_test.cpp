// The hero: his input, what he picks up, his death and his revival.
#include "battle/entity/player.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/combat/foods.h"
#include "battle/entity/animator.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/teammate_revive.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_offers.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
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
#include "ui/framework/app_panel.h"
#include "view/controls/skill_btns.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class HeroTest : public testing::Test {
 protected:
  HeroTest() { run.Step(60); }

  Ref<Player> AddTeammate(TSVector position) {
    run.SetTeamBattle();
    const auto mate = run.World().CreateEntity<Player>(1001, position, Rotation::identity);
    mate->InitWeapon();
    StepInTeam(3);
    return mate;
  }
  void LeaveTeam(Player& mate) {  // he leaves the team during the battle
    mate.PlayerUinID = 8;
    const auto member = Make<TOnePVPRoomMemInfo>();
    member->lMemGid = 8, member->cMemPos = 2;
    run.ChangeContext([&](BattleContext& told) {
      told.room = Make<TMsgResPVPEnterRoom>();
      told.room->PVPRoomMemInfo = {member};
    });
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = 2;
    run.World().OnKickOffPlayer(*notice);
  }
  // Also plays the battle server, which sends each input back. Buttons: see LevelRun::Step(); 1 is the context button.
  void StepInTeam(int frames = 1, int button = 0, TSVector2 stick = {}) {
    run.stick = stick;
    for (; frames > 0; --frames) {
      run.Step(1, std::exchange(button, 0));
      for (const auto& sent : run.Take<LMEvent_SendUdpSyncData>()) {
        const Ref input(dynamic_cast<TFrameOnePlayerInput*>(sent.tarsMsg.Get()));
        if (!input) continue;
        const auto group = Make<TOneGroupFrameData>();
        group->FrameID = input->FrameID;
        group->FrameData = {input};
        const auto push = Make<TNotifySync>();
        push->OneGroupFrameData = {group};
        GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
      }
    }
  }
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }

  LevelRun run;
};

TEST_F(HeroTest, WalksAtFullSpeedHoweverLittleTheStickIsPushed) {
  Player& hero = run.Hero();
  const TSVector start = hero.Position();
  run.stick = {0.05_fp, 0};
  run.Step(4);
  EXPECT_NEAR((hero.Position() - start).x.ToFloat(), 4 * hero.MoveSpd.ToFloat() * 0.066, 0.001);
  EXPECT_EQ(hero.transform->GetAngle(), 90);
  EXPECT_EQ(State(hero), "Run");
  run.stick = {};
  run.Step();
  EXPECT_EQ(State(hero), "Idle");
}

TEST_F(HeroTest, ReturnsToTheSnapshotOfAFrame) {
  Player& hero = run.Hero();
  run.stick = {1, 0};
  run.Step(2);
  const TSVector saved = hero.Position();
  hero.MoveComp->TakeSnapShot(5);
  run.stick = {0, -1};
  run.Step(3);
  hero.MoveComp->TakeSnapShot(5);  // too late: the first one stays
  hero.MoveComp->RollbackTo(5);
  EXPECT_EQ(hero.Position(), saved);
  EXPECT_EQ(hero.transform->GetAngle(), 90);
  EXPECT_EQ(hero.Input.inputDir, (TSVector2{1, 0}));
  EXPECT_THROW(hero.MoveComp->RollbackTo(6), Failure);
}

TEST_F(HeroTest, StopsAtMonstersAndSlidesAlongWalls) {
  Player& hero = run.Hero();
  const float step = hero.MoveSpd.ToFloat() * 0.066f;
  const auto way = [&](TSVector2 stick, int frames) {
    const TSVector before = hero.Position();
    run.stick = stick;
    run.Step(frames);
    return hero.Position() - before;
  };
  way({0, 1}, 40);
  EXPECT_EQ(way({0, 1}, 3), TSVector());
  way({1, 1}, 1);
  const TSVector along = way({1, 1}, 2);
  EXPECT_NEAR(along.x.ToFloat(), 2 * step, 0.001);
  EXPECT_NEAR(along.z.ToFloat(), 0, 0.001);

  const auto add = [&](TSVector at) { return run.World().CreateEntity<MonsterEntity>(119999, at, Rotation::identity); };
  const auto onTop = add(hero.Position());
  EXPECT_NEAR(way({-1, 0}, 2).x.ToFloat(), -2 * step, 0.001);
  onTop->DisposeAll();
  const auto ahead = add(hero.Position() - TSVector{0, 0, 3});
  way({0, -1}, 20);
  const float gap = (hero.Position().DistanceTo(ahead->Position()) - hero.GetRadius() - ahead->GetRadius()).ToFloat();
  EXPECT_TRUE(0 <= gap && gap < step) << gap;  // there was no room for another step
}

TEST_F(HeroTest, ChoosesTheStateOfAnAttackByHisDirection) {
  const auto gunner = run.World().CreateEntity<Player>(1001, {5, 0, -5}, {});
  gunner->InitWeapon();
  Player& hero = *gunner;
  const auto monster = run.World().CreateEntity<MonsterEntity>(119999, hero.Position() + TSVector{0, 0, 3}, {});
  const struct {
    TSVector2 stick;
    bool target, bareHands, continuous;
    const char* state;
  } cases[] = {{{0, 0}, true, false, false, "Idle"},
               {{0, 0}, true, false, true, "AttackPrev"},
               {{0, 1}, true, false, false, "FowardAttackPrev"},
               {{0, -1}, true, false, false, "BackAttackPrev"},
               {{1, 0}, true, false, false, "BackAttackPrev"},
               {{0, -1}, false, false, false, "FowardAttackPrev"},
               {{0, -1}, true, true, false, "BackSkill"}};
  for (const auto& c : cases) {
    hero.Input.inputDir = c.stick;
    hero.SetAttackTarget(c.target ? monster.Get() : nullptr);
    hero.WeaponComp->SetHandMode(c.bareHands);
    hero.IsContinusAttackState = c.continuous;
    EXPECT_EQ(hero.GetMoveAttackStateName(), c.state);
  }
}

TEST_F(HeroTest, SendsAPickedItemToTheMainCore) {
  const auto item = Make<DropItemData>();
  item->ItemId = 30101, item->ItemCout = 2;
  const auto made = run.World().CreateEntityByTypeID(int(EGameObjFoodType::eItem), ETypeEntity::Foods, {},
                                                     Rotation::identity, {.content = item});
  dynamic_cast<CGameObjFoodBaseEntity&>(*made).GiveTo(run.Hero());
  run.Step();
  const auto picked = run.Take<LMEvent_PropPick>();
  ASSERT_THAT(picked, SizeIs(1));
  EXPECT_EQ(std::pair(picked[0].propData.IiD, picked[0].propData.Numebr), std::pair(30101, 2));
  EXPECT_THAT(run.Hero().BattleData().GetItemList(), IsEmpty());  // it comes from there, with a later input
}

TEST_F(HeroTest, AppliesTheChangesThatComeWithHisInput) {
  Player& hero = run.Hero();
  CBattleData& data = hero.BattleData();
  const auto attack = [&] { return hero.DataEntity->attribute->AttackValue.Value(); };
  const auto come = [&](auto fill) {
    const auto input = Make<TPlayerInputData>();
    fill(*input);
    hero.SyncFrameDataItem(input.Get());
    hero.SyncFrameDataSkill(input.Get());
    hero.SyncFrameDataBuff(input.Get());
    hero.SyncFrameDataAttr(input.Get());
  };
  const auto item = [&](int id, int count, bool add) {
    come([&](TPlayerInputData& input) {
      input.oprateItems = Make<TOprateItem>();
      input.oprateItems->nItemID = id, input.oprateItems->nItemCount = count, input.oprateItems->bAdd = add;
    });
  };
  const auto buff = [&](bool add) {
    come([&](TPlayerInputData& input) {
      input.oprateBuffs = Make<TOprateBuff>();
      input.oprateBuffs->nBuffId = 5001, input.oprateBuffs->bAdd = add;
    });
  };
  const auto attribute = [&](int thousandths, uint8_t oper) {  // oper 1 adds, 2 subtracts
    come([&](TPlayerInputData& input) {
      input.oprateAttrs = Make<TPVPProperty>();
      input.oprateAttrs->PropName = 5, input.oprateAttrs->iPropValue = thousandths, input.oprateAttrs->oper = oper;
    });
  };

  come([](TPlayerInputData&) {});
  item(NoItem::Gold, 30, true);
  EXPECT_EQ(data.GetGold(), 30);
  hero.DataEntity->CurrentMP = 10;
  item(NoItem::Mana, 5, true);
  EXPECT_EQ(hero.DataEntity->CurrentMP, 15);
  item(30101, 2, true);
  ASSERT_THAT(data.GetItemList(), SizeIs(1));
  item(30101, 2, false);
  EXPECT_THAT(data.GetItemList(), IsEmpty());

  const int64_t plain = attack();
  buff(true);
  EXPECT_EQ(attack(), plain + 10);
  buff(false);
  EXPECT_EQ(attack(), plain);
  attribute(7000, 1);
  EXPECT_EQ(attack(), plain + 7);
  attribute(7000, 2);
  EXPECT_EQ(attack(), plain);
}

TEST_F(HeroTest, GetsHpAndEnergyForHitsAndKills) {
  Player& hero = run.Hero();
  for (const char* const change : {"HitVampire + 2", "KillVampire + 8"}) hero.DataEntity->ExcuteAttributes(change);
  for (const char* const change : {"HitRecoverMP% + 10000", "HitRecoverMPPercent_RecoverMP + 3", "KillRecoverMP + 5"}) {
    hero.DataEntity->ExcuteAttributes(change);
  }
  const auto monster = run.World().CreateEntity<MonsterEntity>(119999, {6, 0, -5}, {});
  const auto gain = [&](BaseEntity& source, int num) {
    hero.DataEntity->CurrentMP = 10;
    hero.SetHPValue(10);
    monster->BeHit({.src = source.GoLogic.Get(), .num = num, .bNeedFight = false});
    return std::pair(hero.HPValue() - 10, hero.DataEntity->CurrentMP - 10);
  };
  EXPECT_EQ(gain(hero, 1), std::pair(int64_t(2), int64_t(3)));
  EXPECT_EQ(gain(*monster, 1), std::pair(int64_t(0), int64_t(0)));
  EXPECT_EQ(gain(hero, 99), std::pair(int64_t(10), int64_t(8)));  // 2 + 8 and 3 + 5: a kill is a hit, too
}

TEST_F(HeroTest, EatsOnlyOutsideOfFights) {
  constexpr int bread = 30101, stew = 30103;
  Player& hero = run.Hero();
  const auto attack = [&] { return hero.DataEntity->attribute->AttackValue.Value(); };
  const int64_t plain = attack();
  hero.SetHPValue(100);
  hero.FoodBuffComp->AddFoodBuff(bread, bread, 0);
  hero.FoodBuffComp->AddFoodBuff(stew, stew, 1);
  EXPECT_EQ(attack(), plain + 10);
  run.Step(440);
  EXPECT_EQ(hero.HPValue(), 150);
  hero.FoodBuffComp->AddFoodBuff(stew, stew, 1);  // changes nothing while the first one lasts
  run.Step(17);
  EXPECT_EQ(attack(), plain);
  EXPECT_THAT(run.Take<LMEvent_ChangeBagItem>(), SizeIs(3));  // three pieces of food have left the bag

  run.stick = {0, -1};
  ASSERT_TRUE(run.StepUntil([&] { return run.Map().CurRoomIndex == 1; }));
  hero.FoodBuffComp->AddFoodBuff(stew, stew, 1);
  EXPECT_EQ(attack(), plain);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ChangeBagItem>(), IsEmpty());
  EXPECT_THAT(run.Take<LMEvent_OnBuffShowTip>(), SizeIs(1));
}

TEST_F(HeroTest, KeepsGoldThatWasOnItsWayWhenHeDied) {
  AddTeammate({8, 0, -5});
  Player& hero = run.Hero();
  for (const int gold : {30, 20}) hero.BattleData().PickGold(gold);  // one travels with each input
  run.Kill(hero);
  StepInTeam(5);
  EXPECT_TRUE(hero.IsDead());
  EXPECT_EQ(hero.BattleData().GetGold(), 50);
}

TEST_F(HeroTest, GetsWhatWasOnItsWayWhenAFriendEndsTheRun) {
  constexpr int timber = 30202, pieces = 40;
  const auto mate = AddTeammate({8, 0, -5});
  CBattleData& data = run.Hero().BattleData();
  for (int piece = 0; piece < pieces; ++piece) data.PickGold(5);  // one travels with each input
  data.AddItem({.Numebr = 3, .IiD = timber});
  CMapMgr::onlyMap = "Ruins";  // and no other
  run.Map().GotoNextMap(false);
  std::vector<LMEvent_OnGameOver> ends;
  for (int frame = 0; frame < 30 && ends.empty(); ++frame) StepInTeam(), ends = run.Take<LMEvent_OnGameOver>();
  CMapMgr::onlyMap.reset();
  ASSERT_THAT(ends, SizeIs(1));
  EXPECT_LT(data.GetGold(), 5 * pieces);
  EXPECT_EQ(ends[0].Golds, 5 * pieces);
  ASSERT_THAT(ends[0].Items, SizeIs(1));
  EXPECT_EQ(ends[0].Items[0].Numebr, 3);

  StepInTeam(pieces);
  const auto settled = run.Hero().BuildGameOverEvent(true);  // what arrived meanwhile isn't counted twice
  EXPECT_EQ(settled.Golds, 5 * pieces);
  EXPECT_EQ(settled.Items[0].Numebr, 3);
}

TEST_F(HeroTest, LosesTheRunWhenTheLastLivingFriendLeavesTheTeam) {
  const auto mate = AddTeammate({8, 0, -5});
  run.Kill(run.Hero());
  StepInTeam(3);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  LeaveTeam(*mate);
  StepInTeam(3);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
}

TEST_F(HeroTest, StaysOnTheMapWhenAllHeroesDieOnTheWayToTheNext) {
  const auto mate = AddTeammate({8, 0, -5});
  run.Map().GotoNextMap(false);
  for (Player* const each : run.World().GetPlayers()) run.Kill(*each);
  StepInTeam(20);
  EXPECT_EQ(run.Map().CurMapIndex, 1);
}

TEST_F(HeroTest, IsRemovedEvenIfHeDiesWhileHeLeavesTheTeam) {
  const auto mate = AddTeammate({8, 0, -5}), fallen = AddTeammate({8, 0, -5});
  run.Kill(*fallen);
  StepInTeam(3);
  LeaveTeam(*fallen);
  LeaveTeam(*mate);
  run.Kill(*mate);
  StepInTeam(3);
  EXPECT_EQ(run.World().GetPlayers().size(), 1u);
  EXPECT_FALSE(run.World().GetEntityByID(mate->ID) || run.World().GetEntityByID(fallen->ID));
}

TEST_F(HeroTest, ReportsKillsForTheTasksThatWantThem) {
  run.ChangeContext([](BattleContext& told) {
    for (const auto& [state, kind] : {std::pair(int(E_TASK_STATE_PROGRESS), int(E_TASK_TARGET_KILL)),
                                      {E_TASK_STATE_PROGRESS, E_TASK_TARGET_GAME},
                                      {E_TASK_STATE_FINISHED, E_TASK_TARGET_KILL}}) {
      const auto desire = Make<TSimpleDesire>();
      desire->iCommonId = kind;
      desire->iDesireId = 10 * state + kind;
      const auto task = Make<TUserTaskInfo>();
      task->bTaskState = state;
      task->vecDesire = {desire};
      told.tasks.push_back(task);
    }
  });
  const auto monster = run.World().CreateEntity<MonsterEntity>(119999, {6, 0, -5}, {});
  monster->BeHit({.src = run.Hero().GoLogic.Get(), .num = 99, .bNeedFight = false});
  run.Step();
  const auto reports = run.Take<LMEvent_ReportKill>();
  ASSERT_THAT(reports, SizeIs(1));
  EXPECT_THAT(reports[0].desires, ElementsAre(10 * E_TASK_STATE_PROGRESS + E_TASK_TARGET_KILL));
  EXPECT_EQ(reports[0].victim, 119999);
  const auto deeds = run.Take<LMEvent_AppearAchievement>();
  EXPECT_EQ(std::ranges::count(deeds, EN_ACHI_TYPE_KILL_NUM, &LMEvent_AppearAchievement::Type), 1);
}

TEST_F(HeroTest, ShowsHimWhereHeIsForThreeSecondsAfterAStart) {
  run.Hero().ForceSelfViewFollowEnt();
  run.Step(45);
  EXPECT_TRUE(run.Hero().IsViewMustFollowEnt());
  run.Step();
  EXPECT_FALSE(run.Hero().IsViewMustFollowEnt());
}

TEST_F(HeroTest, IsOfferedSkillsAlsoAfterTheHeroWasChanged) {
  const auto offered = CHeroSkillRandom::Instance().GetSkill9().size();
  EXPECT_GT(offered, 0u);
  BattleContext::Publish([](BattleContext& told) { told.iRoleID = 1001; });
  run.Step();
  run.World().OnChangeHero();
  run.Step(3);
  EXPECT_EQ(CHeroSkillRandom::Instance().GetSkill9().size(), offered);
}

TEST_F(HeroTest, IsReplacedWhenThePlayerChoosesAnotherHero) {
  const auto choose = [&](int hero, int level) {
    BattleContext::Publish([&](BattleContext& told) { told.iRoleID = hero, told.nLvl = level; });
    BattleContext::ApplyUpdates();
    run.World().OnChangeHero();
  };
  run.Hero().WeaponComp->OnPickWeapon(80003);
  choose(1001, 0);
  choose(1001, 0);
  choose(1101, 2);
  choose(1001, 5);
  run.Step(3);
  const auto players = run.World().GetPlayers();
  ASSERT_EQ(players.size(), 1u);
  const Player& hero = **players.begin();
  EXPECT_EQ(hero.IDType, 1001);
  EXPECT_EQ(hero.StrengthenLevel, 5);
  std::vector<int> weapons;
  for (const auto& weapon : hero.WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
  // At level 5, he gets 80002 in place of his first weapon.
  EXPECT_THAT(weapons, testing::UnorderedElementsAre(80002, 80003));
}

// Each hero begins with a pistol or a blade of his own. When the player changes the hero, the next one has his own in
// its place, and keeps the bought weapons.
TEST_F(HeroTest, HandsBoughtWeaponsToTheNextHeroButNotHisOwn) {
  constexpr int pistol = 80001, shotgun = 80003, blade = 90001, archer = 1001, monk = 1005, guard = 1101;
  const struct {
    std::vector<int> heroes, carried, left;
  } cases[] = {{{guard, archer, guard}, {blade, pistol}, {blade, pistol}},
               {{guard, monk, archer}, {blade, blade}, {pistol, blade}},
               {{archer, monk, archer}, {shotgun, blade}, {shotgun, blade}},  // he doesn't carry his pistol
               {{archer, guard, monk, archer}, {shotgun, blade}, {shotgun, blade}}};
  for (const auto& [heroes, carried, left] : cases) {
    for (std::size_t i = 0; i < heroes.size(); ++i) {
      BattleContext::Publish([hero = heroes[i]](BattleContext& told) { told.iRoleID = hero, told.nLvl = 0; });
      BattleContext::ApplyUpdates();
      run.World().OnChangeHero();
      CWeaponComp& arms = *run.Hero().WeaponComp;
      if (i == 0) arms.DestroyAllWeapon();
      for (const int weapon : i == 0 ? carried : std::vector<int>()) arms.OnPickWeapon(weapon);
    }
    std::vector<int> weapons;
    for (const auto& weapon : run.Hero().WeaponComp->WeaponList()) weapons.push_back(weapon->ID);
    EXPECT_THAT(weapons, testing::UnorderedElementsAreArray(left)) << testing::PrintToString(heroes);
  }
}

TEST_F(HeroTest, GainsOnlyTheNewLevelWithAStar) {
  run.Hero().SetStrengthenLevel(2);
  const int64_t before = run.Hero().HPMaxValue();
  run.Hero().SetStrengthenLevel(3);
  EXPECT_EQ(run.Hero().HPMaxValue(), before + 50);
}

// --- stunned and fallen

TEST_F(HeroTest, StaysDeadWhenAStunEndsAndWalksAfterARevival) {
  Player& hero = run.Hero();
  CEntityData& data = *hero.DataEntity;
  hero.AnimComp->ForceState("AttackPrev");
  data.UpdateDizzy(1);
  EXPECT_EQ(State(hero), "Dizzy");
  for (int frame = 0; frame < 30; ++frame) {  // he holds fire, but he is stunned
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = frame % 8 == 0, .isLongPress = true, .touchState = int(InputUIEventType::PressDown)});
    run.Step();
    ASSERT_FALSE(hero.AnimComp->IsAttacking());
  }
  run.Kill(hero);
  data.UpdateDizzy(-1);
  EXPECT_EQ(State(hero), "Dead");
  hero.ReviveInAlone();
  EXPECT_EQ(State(hero), "Idle");
  run.stick = {1, 0};
  run.Step(3);
  EXPECT_EQ(State(hero), "Run");
}

TEST_F(HeroTest, LiesWhereHeDiedDuringADash) {
  constexpr int charge = 10021;
  Player& hero = run.Hero();
  hero.SkillComp->ChangeActiveSkill(charge);
  const TSVector start = hero.Position();
  run.Step(1, SkillBtns::ActiveSkill);
  ASSERT_TRUE(run.StepUntil([&] { return hero.Position() != start; }, 40));
  run.Kill(hero);
  const TSVector grave = hero.Position();
  run.Step(30);
  EXPECT_EQ(hero.Position(), grave);
}

// --- alone

TEST_F(HeroTest, GetsUpOnceWithoutATeam) {
  const Ref<Player> hero(&run.Hero());
  run.Take<LMEvent_L2M_SetPanelShow>();
  run.Kill(*hero);
  run.stick = {1, 0};
  const TSVector grave = hero->Position();
  hero->Input.inputDir = {1, 0};
  hero->MoveComp->FrameTick();  // as if a buff had just killed him in this frame
  EXPECT_EQ(hero->Position(), grave);
  run.Step(80);
  EXPECT_EQ(hero->Position(), grave);
  EXPECT_EQ(State(*hero), "Dead");
  const auto windows = run.Take<LMEvent_L2M_SetPanelShow>();
  ASSERT_THAT(windows, SizeIs(1));
  EXPECT_EQ(windows[0].PanelType, PanelType::WindowID_AloneRevive);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());

  hero->ReviveInAlone();
  hero->ReviveInAlone();  // pressed twice
  run.stick = {};
  EXPECT_EQ(hero->HPValue(), hero->HPMaxValue());
  EXPECT_TRUE(hero->IsInvincible);
  run.Step(46);  // three seconds
  EXPECT_FALSE(hero->IsInvincible);
  EXPECT_EQ(State(*hero), "Idle");

  run.Kill(*hero);
  run.Step(53);
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), IsEmpty());
  run.Take<LMEvent_UnBindView>();
  run.Step(20);  // 3.5 s have passed
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
  const auto unbound = run.Take<LMEvent_UnBindView>();
  EXPECT_EQ(std::ranges::count(unbound, hero->ID, &LMEvent_UnBindView::EntityID), 1);
  EXPECT_TRUE(hero->IsDisposed());
  hero->ReviveInAlone();
  EXPECT_TRUE(hero->IsDead());
}

// --- in a team

TEST_F(HeroTest, IsRevivedByAFriendWhoStaysBesideHim) {
  Player& hero = run.Hero();
  const auto mate = AddTeammate(hero.Position() + TSVector{2, 0, 0});
  run.Kill(*mate);
  mate->DataEntity->ExcuteAttributes("HPMax + 20");  // a skill that he chose arrives after his death
  StepInTeam(60);
  EXPECT_FALSE(mate->IsDeleate());
  EXPECT_NE(hero.GetSkillBtnState(), SkillBtnState::eTalk);  // the button changes when the hero moves
  StepInTeam(1, 0, {0, 1});
  StepInTeam(1);
  ASSERT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
  StepInTeam(10, SkillBtns::Interaction);
  StepInTeam(6, 0, {-1, 0});  // out of reach
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eNull);
  const auto progress = run.Take<LMEvent_PlayerRevive>();
  ASSERT_GT(progress.size(), 10u);
  EXPECT_TRUE(progress.front().bStart && progress.back().bEnd);
  EXPECT_FALSE(progress.back().isUp);
  StepInTeam(60);
  EXPECT_TRUE(mate->IsDead());

  StepInTeam(6, 0, {1, 0});
  StepInTeam(1);
  StepInTeam(46, SkillBtns::Interaction);  // an input takes a frame to the server and back
  EXPECT_TRUE(mate->IsDead());
  StepInTeam(1);
  EXPECT_FALSE(mate->IsDead());
  EXPECT_TRUE(run.Take<LMEvent_PlayerRevive>().back().isUp);
  EXPECT_EQ(mate->HPValue(), 1);
  EXPECT_FALSE(mate->ReviveComp);

  run.Kill(*mate);
  StepInTeam(1, 0, {0, 1});
  StepInTeam(1);
  ASSERT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
  mate->OnRevive();  // a new map
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eNull);
  EXPECT_FALSE(hero.OptTarget);
}

TEST_F(HeroTest, CanReviveAFriendAfterTheFirstHelperHasDied) {
  Player& hero = run.Hero();
  const auto mate = AddTeammate(hero.Position() + TSVector{2, 0, 0}),
             helper = AddTeammate(hero.Position() + TSVector{4, 0, 0});
  run.Kill(*mate);
  helper->MoveComp->InvokePlayerMove();
  ASSERT_EQ(helper->GetSkillBtnState(), SkillBtnState::eTalk);
  run.Kill(*helper);
  StepInTeam(2);
  StepInTeam(1, 0, {0, 1});
  StepInTeam(1);
  EXPECT_EQ(hero.GetSkillBtnState(), SkillBtnState::eTalk);
}

TEST_F(HeroTest, NobodyIsRevivedAfterTheLastHeroHasDied) {
  Player& hero = run.Hero();
  const auto mate = AddTeammate(hero.Position() + TSVector{2, 0, 0});
  run.Kill(*mate);
  StepInTeam(1, 0, {0, 1});
  StepInTeam(1);
  StepInTeam(3, SkillBtns::Interaction);
  run.Take<LMEvent_PlayerRevive>();
  StepInTeam(1);
  ASSERT_THAT(run.Take<LMEvent_PlayerRevive>(), SizeIs(1));
  run.Kill(hero);
  StepInTeam(80);
  EXPECT_TRUE(mate->IsDead() && hero.IsDead());
  EXPECT_THAT(run.Take<LMEvent_OnGameOver>(), SizeIs(1));
}

}  // namespace
