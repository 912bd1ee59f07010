#include "battle/objects/pickups.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/entity/hero_walk.h"
#include "battle/objects/operable.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/random_mgr.h"
#include "config/tables/items.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "view/controls/skill_btns.h"

namespace {

using testing::SizeIs;

class Pickups : public testing::Test {
 protected:
  Pickups() { run.Step(60); }

  template <class T>
  Ref<T> AddPickup(EGameObjFoodType type, TSVector position, EventArg data) {
    const auto made = run.World().CreateEntityByTypeID(int(type), ETypeEntity::Foods, position, Rotation::identity,
                                                       {.content = std::move(data)});
    return Ref(dynamic_cast<T*>(made.Get()));
  }
  Ref<DropItemData> MakeBread(int price) {
    const auto item = Make<DropItemData>();
    item->ItemId = 30101, item->ItemCout = 1, item->SalePrice = price, item->DropFrom = EDropItemFrom::eSale;
    return item;
  }
  void WiggleHero() {  // the hero takes a step and another one back: pickups notice heroes only when they move
    for (const int way : {1, -1}) {
      run.stick = {way, 0};
      run.Step();
    }
    run.stick = {};
  }
  int Gold() { return run.Hero().BattleData().GetGold().Floor(); }

  LevelRun run;
};

TEST_F(Pickups, OfGoldGlideHopAndFlyToTheHero) {
  const TSVector start{2, 0, -2}, end{4, 0, -2};
  const auto gold = AddPickup<CGameObjFoodBaseEntity>(EGameObjFoodType::eGold, start, 5);
  gold->SetEndPosition(end);
  run.Step(18);
  EXPECT_LT(gold->Position().x, 4);
  EXPECT_FALSE(gold->playerObj);
  run.Step();  // it lands, and hops at once
  EXPECT_TRUE(gold->playerObj);
  const FP height = gold->Position().y;
  EXPECT_GT(height, 0);
  run.Step(5);
  EXPECT_EQ(gold->Position(), (TSVector{4, height, -2}));
  std::vector<float> steps;
  while (!gold->IsDeleate() && steps.size() < 9) {
    const TSVector before = gold->Position();
    run.Step();
    steps.push_back(gold->Position().DistanceTo(before).ToFloat());
  }
  ASSERT_GE(steps.size(), 4u);
  EXPECT_NEAR(steps[0], 0.155, 0.001);
  EXPECT_NEAR(steps[1], 0.32, 0.001);
  EXPECT_NEAR(steps[2], 0.485, 0.001);
  EXPECT_EQ(Gold(), 5);
  run.Step();
  EXPECT_TRUE(gold->IsDisposed());
}

TEST_F(Pickups, DoNotHoldEachOtherUp) {
  std::vector<Ref<CGameObjFoodBaseEntity>> gold;
  for (int i = 0; i < 3; ++i) gold.push_back(AddPickup<CGameObjFoodBaseEntity>(EGameObjFoodType::eGold, {2, 0, -2}, 5));
  ASSERT_TRUE(run.StepUntil([&] { return gold[0]->IsDisposed(); }));
  EXPECT_TRUE(gold[1]->IsDisposed());
  EXPECT_TRUE(gold[2]->IsDisposed());
}

TEST_F(Pickups, ThatFallOutsideOfARoomStayThere) {
  const TSVector corridor{5, 0, -10.5_fp};
  const uint64_t seed = RandomMgr::Get().Seed();
  ErrorLog log;
  run.World().BattleDrop(corridor, BattleDropObject::CreateDropObjsSure({"1;0;5;0"}), 2);
  run.Step();
  const auto gold = run.World().GetEntities<CGameObjFoodEntity2001>();
  ASSERT_EQ(gold.size(), 1u);
  EXPECT_EQ(gold[0]->EndPosition, corridor);
  EXPECT_EQ(RandomMgr::Get().Seed(), seed);
  EXPECT_THAT(log.Take(), SizeIs(1));
}

TEST_F(Pickups, AreSoldForTheGoldOfTheRun) {
  const auto bread = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, run.Hero().Position(), MakeBread(300));
  bread->stage = CGameObjFoodBaseEntity::Stage::Placed;
  run.Step(2);
  WiggleHero();
  ASSERT_EQ(run.Hero().OptTarget.Get(), bread.Get());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePick);

  run.Hero().BattleData().AddGold(299);
  run.Step(1, SkillBtns::Interaction);
  run.Step();
  const auto refusals = run.Take<LMEvent_SkillBtnPressTick>();
  ASSERT_THAT(refusals, SizeIs(1));
  constexpr int lacksGold = 1;
  EXPECT_EQ(std::pair(refusals[0].errorCode, refusals[0].entityID), std::pair(lacksGold, bread->ID));
  EXPECT_EQ(Gold(), 299);

  run.Hero().BattleData().AddGold(2);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(Gold(), 1);
  WiggleHero();  // it flies to him already, and isn't offered again
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  EXPECT_TRUE(run.StepUntil([&] { return bread->IsDisposed(); }));
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(Pickups, ShowTheirNamesOnceTheirViewsAreThere) {
  run.replyInterval = 1000;  // no view comes for now
  const auto bread = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, run.Hero().Position(), MakeBread(300));
  bread->stage = CGameObjFoodBaseEntity::Stage::Placed;
  run.Step(2);
  WiggleHero();
  EXPECT_EQ(run.Hero().OptTarget.Get(), bread.Get());
  EXPECT_THAT(run.Take<LMEvent_MapItemShowName>(), SizeIs(0));  // no view would get it
  run.replyInterval = 1;
  run.Step(2);
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_THAT(names, SizeIs(1));
  EXPECT_TRUE(names[0].bShow && names[0].entityID == bread->ID);
}

TEST_F(Pickups, TeachSkills) {
  constexpr int steadfast = 2110;
  const auto skill = Make<DropSkillData>();
  skill->SkillID = steadfast;
  const auto lesson = AddPickup<CGameObjFoodEntity6001>(EGameObjFoodType::eSkill, run.Hero().Position(), skill);
  lesson->stage = CGameObjFoodBaseEntity::Stage::Placed;
  run.Step(2);
  WiggleHero();
  EXPECT_FALSE(run.Hero().SkillAgent->GetSkillByID(steadfast));
  run.Step(1, SkillBtns::Interaction);
  EXPECT_TRUE(run.StepUntil([&] { return lesson->IsDisposed(); }));
  EXPECT_TRUE(run.Hero().SkillAgent->GetSkillByID(steadfast));
}

TEST_F(Pickups, ThatActAtOnceFlyToNobodyInATeam) {
  const auto find = [&](EGameObjFoodType type, int id) {
    const auto item = MakeBread(0);
    item->ItemId = id, item->DropFrom = EDropItemFrom::eMonsterDead;
    const auto pickup = AddPickup<CGameObjFoodEntity4001>(type, run.Hero().Position(), item);
    pickup->CheckAutoAbsorb(run.Hero(), true);
    return bool(pickup->playerObj);
  };
  EXPECT_TRUE(find(EGameObjFoodType::eWeapon, 80002));
  run.SetTeamBattle();
  EXPECT_FALSE(find(EGameObjFoodType::eWeapon, 80002));
  EXPECT_TRUE(find(EGameObjFoodType::eItem, 30101));
}

TEST_F(Pickups, WaitForAHeroWhoCannotHaveThemNow) {
  Player& hero = run.Hero();
  CWeaponComp& arms = *hero.WeaponComp;
  const int own = arms.GetMainWeaponID();
  const auto weapon = MakeBread(0);
  weapon->ItemId = 80002, weapon->DropFrom = EDropItemFrom::eMonsterDead;
  AddPickup<CGameObjFoodEntity4002>(EGameObjFoodType::eWeapon, hero.Position(), weapon);
  arms.TmpReplaceWeapon(80003);
  run.Step(60);
  arms.TmpResumeWeapon();
  EXPECT_EQ(arms.GetMainWeaponID(), own);
  run.Step(30);
  EXPECT_EQ(arms.GetMainWeaponID(), 80002);

  constexpr int part = 70001;  // fits both weapons
  const auto barrel = MakeBread(0);
  barrel->ItemId = part, barrel->DropFrom = EDropItemFrom::eMonsterDead;
  AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, hero.Position(), barrel);
  arms.TmpReplaceWeapon(80003);
  run.Step(60);
  arms.TmpResumeWeapon();
  run.Step(30);
  EXPECT_EQ(arms.CurData()->Part->PartId, part);

  hero.SetInvisible();
  AddPickup<CGameObjFoodEntity2001>(EGameObjFoodType::eGold, hero.Position(), 5);
  run.Step(60);
  EXPECT_EQ(Gold(), 0);
  hero.ResumeVisible();
  run.Step(30);
  EXPECT_EQ(Gold(), 5);
}

TEST_F(Pickups, HealOnceForEachItemOfAStack) {
  Player& hero = run.Hero();
  hero.SetHPValue(100);
  const auto apples = MakeBread(0);
  apples->ItemId = 30102, apples->ItemCout = 3;
  AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, hero.Position(), apples)->GiveTo(hero);
  EXPECT_EQ(hero.HPValue(), 100 + 3 * 80);
}

// Nor can he take an item out of a box, of which each player gets one.
TEST_F(Pickups, CantBeTakenByAFriendWhileTheyFlyToTheirOwner) {
  const auto mate = run.World().CreateEntity<Player>(1001, {6, 0, -5}, Rotation::identity);
  run.Step(2);
  const struct {
    EDropItemFrom from;
    int64_t owner;
    bool isAvailable;
  } cases[] = {{EDropItemFrom::eDefault, run.Hero().PlayerUinID, false},
               {EDropItemFrom::eBox, 0, false},
               {EDropItemFrom::eDefault, 99, true}};  // its owner has left the battle
  for (const auto& [from, owner, isOffered] : cases) {
    const auto bread = MakeBread(0);
    bread->DropFrom = from, bread->Uin = owner;
    const auto item = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, mate->Position(), bread);
    run.Step(2);
    run.SetTeamBattle();
    mate->MoveComp->InvokePlayerMove();
    EXPECT_EQ(mate->OptTarget.Get() == item.Get(), isOffered) << int(from) << ' ' << owner;
    run.SetTeamBattle(false);
    item->DisposeAll();
  }
}

TEST_F(Pickups, CanBeTakenByOthersWhenTheirOwnerHasLeft) {
  const auto mate = run.World().CreateEntity<Player>(1001, {6, 0, -5}, Rotation::identity);
  mate->PlayerUinID = 99;
  mate->SetInvisible();  // so he can't have it yet
  const auto bread = MakeBread(0);
  bread->DropFrom = EDropItemFrom::eDefault, bread->Uin = mate->PlayerUinID;
  const auto item = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, run.Hero().Position(), bread);
  item->SetEndPosition(run.Hero().Position());
  run.Step(40);
  ASSERT_TRUE(item->IsOnItsWayTo(*mate));
  mate->SetIsDeleate(true);
  run.Step(2);
  WiggleHero();
  EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
}

// An example of a new kind of pickup.
struct Heart : CGameObjFoodBaseEntity {
  bool IsSelfPick() const override { return true; }
  void GiveTo(Player& player) override { player.BattleData().PickAttribute("HPRecover", 20); }
};

TEST_F(Pickups, ReachTheirHeroOnAllDevicesInTheSameFrame) {
  Player& hero = run.Hero();
  hero.BeHit({.num = 50});
  const int64_t hurt = hero.HPValue();
  const auto heart = run.World().CreateEntity<Heart>(8001, hero.Position(), Rotation::identity);
  heart->SetEndPosition(hero.Position());
  run.SetTeamBattle();
  heart->GiveTo(hero);
  run.SetTeamBattle(false);
  EXPECT_EQ(hero.HPValue(), hurt);  // it waits for the frame that all devices get
  const auto gift = hero.BattleData().PopOprateProperty();
  ASSERT_TRUE(gift);
  EXPECT_EQ(gift->iPropValue, 20'000);
  EXPECT_TRUE(run.StepUntil([&] { return heart->IsDisposed(); }));
  EXPECT_EQ(hero.HPValue(), hurt + 20);
}

TEST_F(Pickups, AreFreeAfterAnAd) {
  const auto bread = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, run.Hero().Position(), MakeBread(300));
  bread->CanLookAd = true;
  run.Step(2);
  WiggleHero();
  for (const auto status : {OptStatusEnum::ShowAdFail, OptStatusEnum::ShowADSuccess}) {
    run.Step(1, SkillBtns::Interaction);
    run.Step();
    const auto offers = run.Take<LMEvent_ShowAdPopPanel>();
    ASSERT_THAT(offers, SizeIs(1));
    EXPECT_EQ(offers[0].ID, 30101);
    EXPECT_FALSE(run.Hero().AllowMove());
    offers[0].CallBackInLogic(status);
    EXPECT_TRUE(run.Hero().AllowMove());
    EXPECT_EQ(bool(bread->playerObj), status == OptStatusEnum::ShowADSuccess);
  }
  EXPECT_EQ(Gold(), 0);
}

TEST_F(Pickups, OfBoxesOpenOnce) {
  const auto data = Make<DropBoxData>();
  data->BoxID = 1;
  const auto box = AddPickup<CGameObjFoodEntity7001>(EGameObjFoodType::eBox, run.Hero().Position(), data);
  box->stage = CGameObjFoodBaseEntity::Stage::Placed;
  run.Step(2);
  WiggleHero();
  ASSERT_EQ(run.Hero().OptTarget.Get(), box.Get());
  run.Step(1, SkillBtns::Interaction);
  box->SetOprate(run.Hero());
  run.Step(200);
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_EQ(Gold(), 20);
}

// --- the context button

// A weapon lies where the portal opens, and a friend fell beside them.
TEST_F(Pickups, LeaveTheButtonToTheNearestThing) {
  Player& hero = run.Hero();
  hero.SetPosition({2, 0, -2});
  const auto portal = run.Map().CreateOneGoods(10501, 6, 6);
  const auto weapon = AddPickup<CGameObjFoodEntity4001>(EGameObjFoodType::eItem, {5, 0, -6}, MakeBread(1));
  weapon->stage = CGameObjFoodBaseEntity::Stage::Placed;
  const auto mate = run.World().CreateEntity<Player>(1001, {6, 0, -5}, Rotation::identity);
  run.Step(2);
  run.SetTeamBattle();
  run.Kill(*mate);
  run.SetTeamBattle(false);
  run.Step();
  using enum SkillBtnState;
  const struct {
    TSVector place;
    SkillBtnState button;
    BaseEntity* target;
  } steps[] = {{{4, 0, -6}, ePick, weapon.Get()}, {{6, 0, -6}, ePortal, portal.Get()}, {{6, 0, -4}, eTalk, mate.Get()},
               {{5, 0, -6}, ePick, weapon.Get()}, {{7, 0, -7}, ePortal, portal.Get()}, {{2, 0, -2}, eNull, nullptr}};
  for (const auto& step : steps) {
    hero.SetPosition(step.place);
    WiggleHero();
    EXPECT_EQ(hero.GetSkillBtnState(), step.button) << int(step.button);
    EXPECT_EQ(hero.OptTarget.Get(), step.target) << int(step.button);
  }
}

TEST_F(Pickups, LeaveThePortalToAHeroWhoIsAlive) {
  const auto portal = run.Map().CreateOneGoods(10501, 7, 7);
  const auto mate = run.World().CreateEntity<Player>(1001, {3, 0, -7}, Rotation::identity);
  run.Step(2);
  run.Hero().SetPosition({7, 0, -7});
  WiggleHero();
  ASSERT_EQ(run.Hero().OptTarget.Get(), portal.Get());
  run.Kill(run.Hero());
  mate->SetPosition({7, 0, -6});
  mate->MoveComp->InvokePlayerMove();
  EXPECT_EQ(mate->OptTarget.Get(), portal.Get());
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(Pickups, OfEmptyBoxesCostNothing) {
  const auto data = Make<DropBoxData>();
  data->BoxID = 99, data->SalePrice = 10;  // an unknown box
  const auto box = AddPickup<CGameObjFoodEntity7001>(EGameObjFoodType::eBox, run.Hero().Position(), data);
  box->stage = CGameObjFoodBaseEntity::Stage::Placed;
  run.Hero().BattleData().AddGold(10);
  run.Step(2);
  WiggleHero();
  EXPECT_FALSE(run.Hero().OptTarget);
  box->SetOprate(run.Hero());
  EXPECT_EQ(Gold(), 10);

  TBoxItem empty;
  box->Box_Data = Row<TBoxItem>(&empty);
  for (const char* const unlucky : {"2;30101;1;0", "2;999;1;10000"}) {  // a chance of 0; an unknown item
    empty.sItemId = unlucky;
    WiggleHero();
    ASSERT_TRUE(run.Hero().OptTarget);
    run.Step(2, SkillBtns::Interaction);
    EXPECT_EQ(Gold(), 10) << unlucky;
  }
  box->Box_Data = nullptr;
}

// --- objects of a room that a hero uses

struct Stall : CPlayerOprateEntityBase {  // takes two presses
  void SetHideName() override { SetHideNameBetweenPresses(); }
  void TriggerOprate(Player&) override {
    ++OprateTimes;
    SetNullOnOprate = OprateTimes > 1;
    SetHideName();
  }
};

class Operable : public Pickups {
 protected:
  Operable() { run.Step(); }
  const Ref<Stall> stall = run.World().CreateEntity<Stall>(10800, run.Hero().Position(), Rotation::identity);
};

TEST_F(Operable, KeepsItsHeroBetweenTwoPresses) {
  WiggleHero();
  ASSERT_EQ(stall->HeroInReach(), &run.Hero());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->OprateTimes, 1);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  WiggleHero();  // it begins anew
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  EXPECT_EQ(stall->OprateTimes, 0);
  run.stick = {0, -1};
  run.Step(10);  // out of reach
  EXPECT_FALSE(stall->HeroInReach());
  EXPECT_EQ(stall->OprateTimes, 0);
}

TEST_F(Operable, LetsGoOfAHeroWhoLeavesTheBattle) {
  WiggleHero();
  run.Step(1, SkillBtns::Interaction);
  const Ref<Player> hero(&run.Hero());
  hero->SetIsDeleate(true);
  run.Step(2);
  EXPECT_FALSE(stall->HeroInReach());
}

TEST_F(Operable, LeavesNoTraceInTheHeroWhenItEnds) {
  WiggleHero();
  stall->DisposeAll();
  EXPECT_FALSE(run.Hero().OptTarget);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  WiggleHero();
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(Operable, WorksOnlyWhileItIsEnabled) {
  WiggleHero();
  stall->UpdateOperateEnable(false);
  WiggleHero();
  EXPECT_FALSE(stall->HeroInReach());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  stall->UpdateOperateEnable(true);
  WiggleHero();
  EXPECT_TRUE(stall->HeroInReach());
}

}  // namespace
