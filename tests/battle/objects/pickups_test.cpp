// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 1.95 s are 30.
#include "battle/objects/pickups.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/entity/hero_walk.h"
#include "battle/objects/room_events.h"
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

constexpr int heroID = 1001;
constexpr int bread = 30101, apple = 30102;                  // items
constexpr int gun = 80002, lentGun = 80003, barrel = 70001;  // weapons, and a part that fits both
constexpr int64_t stranger = 99;                             // an account whose hero isn't in the battle

class Pickups : public testing::Test {
 protected:
  Pickups() { run.Step(3.9s); }  // 4 s: the hero has appeared, and can move

  template <class T>
  Ref<T> AddPickup(EGameObjFoodType type, TSVector position, EventArg data) {
    const auto object = run.World().CreateEntityByTypeID(int(type), ETypeEntity::Foods, position, Rotation::identity,
                                                         {.content = std::move(data)});
    return Ref(dynamic_cast<T*>(object.Get()));
  }
  static Ref<DropItemData> MakeBread(int price) {  // for sale
    const auto item = Make<DropItemData>();
    item->ItemId = bread, item->ItemCout = 1, item->SalePrice = price, item->DropFrom = EDropItemFrom::eSale;
    return item;
  }
  static Ref<DropItemData> MakeLoot(int id) {  // of a monster
    const auto item = Make<DropItemData>();
    item->ItemId = id, item->ItemCout = 1, item->DropFrom = EDropItemFrom::eMonsterDead;
    return item;
  }
  static Ref<DropItemData> MakeOwnedBread(int64_t owner) {
    const auto item = Make<DropItemData>();
    item->ItemId = bread, item->ItemCout = 1, item->DropFrom = EDropItemFrom::eDefault, item->Uin = owner;
    return item;
  }
  void WiggleHero() {  // the hero takes a step and another one back: pickups notice heroes only when they move
    for (const int direction : {1, -1}) {
      run.stick = {direction, 0};
      run.Step();
    }
    run.stick = {};
  }
  // Puts a pickup at the hero's feet, as on a booth, and lets him notice it. Then his context button is for it.
  template <class T>
  Ref<T> Offer(EGameObjFoodType type, EventArg data) {
    const auto pickup = AddPickup<T>(type, run.Hero().Position(), std::move(data));
    pickup->stage = PickupBase::Stage::Placed;
    run.Step(2);
    WiggleHero();
    return pickup;
  }
  int Gold() { return run.Hero().BattleData().GetGold().Floor(); }

  LevelRun run;
};

TEST_F(Pickups, GoldGlidesHopsAndFliesToTheHero) {
  const TSVector start{2, 0, -2}, end{4, 0, -2};
  const auto gold = AddPickup<PickupBase>(EGameObjFoodType::eGold, start, 5);
  gold->SetEndPosition(end);
  // It glides for 1.2 s, which are 19 frames. In the last of them, it lands and hops.
  run.Step(1.15s);
  EXPECT_LT(gold->Position().x, end.x);
  EXPECT_FALSE(gold->receiver);
  run.Step();
  EXPECT_TRUE(gold->receiver);
  const FP height = gold->Position().y;
  EXPECT_GT(height, 0);
  // Then it hangs in the air, and flies to the hero, ever faster.
  run.Step(5);
  EXPECT_EQ(gold->Position(), (TSVector{end.x, height, end.z}));
  std::vector<float> steps;
  while (!gold->IsRemoved() && steps.size() < 9) {
    const TSVector before = gold->Position();
    run.Step();
    steps.push_back(gold->Position().DistanceTo(before).ToFloat());
  }
  ASSERT_GE(steps.size(), 4u);
  EXPECT_NEAR(steps[0], 0.155, 0.001);  // each step is 0.165 m longer: 2.5 m for a second, which is 0.066 s here
  EXPECT_NEAR(steps[1], 0.32, 0.001);
  EXPECT_NEAR(steps[2], 0.485, 0.001);
  EXPECT_EQ(Gold(), 5);
  run.Step();
  EXPECT_TRUE(gold->IsDisposed());
}

// A pickup that is taken disappears from the list that is just ticked.
TEST_F(Pickups, SeveralPickupsReachTheHeroInTheSameFrame) {
  std::vector<Ref<PickupBase>> gold;
  for (int i = 0; i < 3; ++i) gold.push_back(AddPickup<PickupBase>(EGameObjFoodType::eGold, {2, 0, -2}, 5));
  ASSERT_TRUE(run.StepUntil([&] { return gold[0]->IsDisposed(); }));
  EXPECT_TRUE(gold[1]->IsDisposed());
  EXPECT_TRUE(gold[2]->IsDisposed());
}

TEST_F(Pickups, GoldThatFallsOutsideOfARoomStaysThere) {
  const TSVector corridor{5, 0, -10.5_fp};
  const uint64_t seed = RandomMgr::Get().Seed();
  ErrorLog log;
  constexpr int radius = 2;
  run.World().BattleDrop(corridor, BattleDropObject::CreateDropObjsSure({"1;0;5;0"}), radius);  // 5 gold
  run.Step();
  const auto gold = run.World().GetEntities<GoldPickup>();
  ASSERT_EQ(gold.size(), 1u);
  EXPECT_EQ(gold[0]->EndPosition, corridor);
  EXPECT_EQ(RandomMgr::Get().Seed(), seed);  // no random number was drawn
  EXPECT_THAT(log.Take(), SizeIs(1));
}

TEST_F(Pickups, AnItemIsSoldForTheGoldOfTheRun) {
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBread(300));
  ASSERT_EQ(run.Hero().OptTarget.Get(), item.Get());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePick);

  run.Hero().BattleData().AddGold(299);
  run.Step(1, SkillBtns::Interaction);
  run.Step();
  const auto refusals = run.Take<LMEvent_SkillBtnPressTick>();
  ASSERT_THAT(refusals, SizeIs(1));
  constexpr int lacksGold = 1;
  EXPECT_EQ(std::pair(refusals[0].errorCode, refusals[0].entityID), std::pair(lacksGold, item->ID));
  EXPECT_EQ(Gold(), 299);

  run.Hero().BattleData().AddGold(2);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(Gold(), 1);  // 301 - 300
  WiggleHero();          // the item flies to him already, and isn't offered again
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  EXPECT_TRUE(run.StepUntil([&] { return item->IsDisposed(); }));
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(Pickups, TheNameOfAnItemIsShownWhenItHasAView) {
  run.replyInterval = 1000;  // no view comes for now
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBread(300));
  EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
  EXPECT_THAT(run.Take<LMEvent_MapItemShowName>(), SizeIs(0));
  run.replyInterval = 1;
  run.Step(2);
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_THAT(names, SizeIs(1));
  EXPECT_TRUE(names[0].bShow && names[0].entityID == item->ID);
}

TEST_F(Pickups, AHeroLearnsASkillByTakingIt) {
  constexpr int skillID = 2110;
  const auto skill = Make<DropSkillData>();
  skill->SkillID = skillID;
  const auto pickup = Offer<SkillPickup>(EGameObjFoodType::eSkill, skill);
  EXPECT_FALSE(run.Hero().SkillAgent->GetSkillByID(skillID));
  run.Step(1, SkillBtns::Interaction);
  EXPECT_TRUE(run.StepUntil([&] { return pickup->IsDisposed(); }));
  EXPECT_TRUE(run.Hero().SkillAgent->GetSkillByID(skillID));
}

// Otherwise each device of the team would give them to another hero.
TEST_F(Pickups, InATeamWeaponsDoNotFlyToAHero) {
  const auto fliesToHero = [&](EGameObjFoodType type, int id) {
    const auto pickup = AddPickup<ItemPickup>(type, run.Hero().Position(), MakeLoot(id));
    return pickup->FliesByItselfTo(run.Hero());
  };
  EXPECT_TRUE(fliesToHero(EGameObjFoodType::eWeapon, gun));
  run.SetTeamBattle();
  EXPECT_FALSE(fliesToHero(EGameObjFoodType::eWeapon, gun));
  EXPECT_TRUE(fliesToHero(EGameObjFoodType::eItem, bread));
}

TEST_F(Pickups, LootWaitsForAHeroWhoCannotHaveItNow) {
  Player& hero = run.Hero();
  CWeaponComp& arms = *hero.WeaponComp;

  // A weapon, while a skill lends him another one.
  const int ownWeapon = arms.GetMainWeaponID();
  AddPickup<WeaponPickup>(EGameObjFoodType::eWeapon, hero.Position(), MakeLoot(gun));
  arms.TmpReplaceWeapon(lentGun);
  run.Step(3.9s);
  arms.TmpResumeWeapon();
  EXPECT_EQ(arms.GetMainWeaponID(), ownWeapon);
  run.Step(1.95s);
  EXPECT_EQ(arms.GetMainWeaponID(), gun);

  // A part for his weapon, in the same case.
  AddPickup<ItemPickup>(EGameObjFoodType::eItem, hero.Position(), MakeLoot(barrel));
  arms.TmpReplaceWeapon(lentGun);
  run.Step(3.9s);
  arms.TmpResumeWeapon();
  run.Step(1.95s);
  EXPECT_EQ(arms.CurData()->Part->PartId, barrel);

  // Gold, while he is invisible.
  hero.SetInvisible();
  AddPickup<GoldPickup>(EGameObjFoodType::eGold, hero.Position(), 5);
  run.Step(3.9s);
  EXPECT_EQ(Gold(), 0);
  hero.ResumeVisible();
  run.Step(1.95s);
  EXPECT_EQ(Gold(), 5);
}

TEST_F(Pickups, AHeroCannotTakeASecondPartForHisWeapon) {
  Player& hero = run.Hero();
  hero.WeaponComp->OnPickWeapon(gun, {.createPos = hero.Position() + TSVector{1, 0, 0}});
  ASSERT_EQ(hero.WeaponComp->OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  const auto second = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeLoot(barrel));
  ASSERT_EQ(hero.OptTarget.Get(), second.Get());
  run.ClearEvents();
  run.Step(1, SkillBtns::Interaction);
  run.Step();
  EXPECT_FALSE(second->receiver);
  EXPECT_THAT(run.Take<LMEvent_WeaponPartErr>(), SizeIs(1));  // the player is told why
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_THAT(names, SizeIs(1));
  EXPECT_TRUE(names[0].bShow && names[0].entityID == second->ID);  // and still sees the part's name
}

TEST_F(Pickups, EachPotionOfAStackHeals) {
  constexpr int count = 3, healing = 80;  // by an apple
  Player& hero = run.Hero();
  hero.SetHPValue(100);
  const auto apples = MakeLoot(apple);
  apples->ItemCout = count;
  AddPickup<ItemPickup>(EGameObjFoodType::eItem, hero.Position(), apples)->GiveTo(hero);
  EXPECT_EQ(hero.HPValue(), 100 + count * healing);
}

TEST_F(Pickups, InATeamNobodyCanTakeAnItemThatFliesToAnotherHero) {
  const auto mate = run.World().CreateEntity<Player>(heroID, {6, 0, -5}, Rotation::identity);
  run.Step(2);
  const auto fromBox = MakeBread(0);  // it costs nothing
  fromBox->DropFrom = EDropItemFrom::eBox;
  const struct {
    Ref<DropItemData> data;
    bool isAvailable;
  } cases[] = {{MakeOwnedBread(run.Hero().PlayerUinID), false},
               {fromBox, false},  // each player gets one
               {MakeOwnedBread(stranger), true}};
  for (const auto& [data, isAvailable] : cases) {
    const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, mate->Position(), data);
    run.Step(2);
    run.SetTeamBattle();
    mate->MoveComp->InvokePlayerMove();  // now he notices the item
    EXPECT_EQ(mate->OptTarget.Get() == item.Get(), isAvailable) << int(data->DropFrom) << ' ' << data->Uin;
    run.SetTeamBattle(false);
    item->DisposeAll();
  }
}

TEST_F(Pickups, OthersCanTakeAnItemWhenItsOwnerHasLeft) {
  const auto mate = run.World().CreateEntity<Player>(heroID, {6, 0, -5}, Rotation::identity);
  mate->PlayerUinID = 8;
  mate->SetInvisible();  // so that he can't have the item yet
  const auto item =
      AddPickup<ItemPickup>(EGameObjFoodType::eItem, run.Hero().Position(), MakeOwnedBread(mate->PlayerUinID));
  item->SetEndPosition(run.Hero().Position());
  run.Step(2.6s);
  ASSERT_TRUE(item->IsOnItsWayTo(*mate));
  mate->RemoveFromWorld();
  run.Step(2);
  WiggleHero();
  EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
}

struct Heart : PickupBase {
  void GiveTo(Player& player) override { player.BattleData().PickAttribute("HPRecover", 20); }
};

// Also a pickup of a new kind, such as a heart that heals 20.
TEST_F(Pickups, InATeamAPickupIsSentAlongWithTheHerosInput) {
  constexpr int newKind = 8001;
  Player& hero = run.Hero();
  hero.BeHit({.num = 50});
  const int64_t before = hero.HPValue();
  const auto heart = run.World().CreateEntity<Heart>(newKind, hero.Position(), Rotation::identity);
  heart->SetEndPosition(hero.Position());
  run.SetTeamBattle();
  heart->GiveTo(hero);
  run.SetTeamBattle(false);
  EXPECT_EQ(hero.HPValue(), before);  // he is healed in the frame with this input, on all devices
  const auto change = hero.BattleData().PopOprateProperty();
  ASSERT_TRUE(change);
  EXPECT_EQ(change->iPropValue, 20'000);  // in thousandths
  // A player who is alone gets it as soon as the heart reaches his hero.
  EXPECT_TRUE(run.StepUntil([&] { return heart->IsDisposed(); }));
  EXPECT_EQ(hero.HPValue(), before + 20);
}

TEST_F(Pickups, AnItemIsFreeAfterAnAd) {
  const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, run.Hero().Position(), MakeBread(300));
  item->CanLookAd = true;
  run.Step(2);
  WiggleHero();
  for (const auto status : {OptStatusEnum::ShowAdFail, OptStatusEnum::ShowADSuccess}) {  // of the ad
    run.Step(1, SkillBtns::Interaction);
    run.Step();
    const auto offers = run.Take<LMEvent_ShowAdPopPanel>();
    ASSERT_THAT(offers, SizeIs(1));
    EXPECT_EQ(offers[0].ID, bread);
    EXPECT_FALSE(run.Hero().AllowMove());  // while the player decides
    offers[0].CallBackInLogic(status);
    EXPECT_TRUE(run.Hero().AllowMove());
    EXPECT_EQ(bool(item->receiver), status == OptStatusEnum::ShowADSuccess);
  }
  EXPECT_EQ(Gold(), 0);
}

TEST_F(Pickups, ABoxOpensOnce) {
  const auto data = Make<DropBoxData>();
  data->BoxID = 1;  // has 20 gold
  const auto box = Offer<BoxPickup>(EGameObjFoodType::eBox, data);
  ASSERT_EQ(run.Hero().OptTarget.Get(), box.Get());
  run.Step(1, SkillBtns::Interaction);
  box->TryToTake(run.Hero());  // a second press in the same frame
  run.Step(13.2s);             // until the gold is with the hero
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_EQ(Gold(), 20);
}

// --- the context button

TEST_F(Pickups, TheNearestThingHasTheHerosButton) {
  Player& hero = run.Hero();
  hero.SetPosition({2, 0, -2});
  // An item at (5, -6), a portal at (6, -6), and a dead friend at (6, -5).
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, 6, 6);
  const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, {5, 0, -6}, MakeBread(1));
  item->stage = PickupBase::Stage::Placed;
  const auto mate = run.World().CreateEntity<Player>(heroID, {6, 0, -5}, Rotation::identity);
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
  } steps[] = {{{4, 0, -6}, ePick, item.Get()}, {{6, 0, -6}, ePortal, portal.Get()}, {{6, 0, -4}, eTalk, mate.Get()},
               {{5, 0, -6}, ePick, item.Get()}, {{7, 0, -7}, ePortal, portal.Get()}, {{2, 0, -2}, eNull, nullptr}};
  for (const auto& step : steps) {
    hero.SetPosition(step.place);
    WiggleHero();
    EXPECT_EQ(hero.GetSkillBtnState(), step.button) << int(step.button);
    EXPECT_EQ(hero.OptTarget.Get(), step.target) << int(step.button);
  }
}

TEST_F(Pickups, AHeroWhoDiesAtThePortalLeavesItToOthers) {
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, 7, 7);
  const auto mate = run.World().CreateEntity<Player>(heroID, {3, 0, -7}, Rotation::identity);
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

TEST_F(Pickups, AnEmptyBoxCostsNothing) {
  constexpr int unknownBox = 99;
  const auto data = Make<DropBoxData>();
  data->BoxID = unknownBox, data->SalePrice = 10;
  run.Hero().BattleData().AddGold(10);
  const auto box = Offer<BoxPickup>(EGameObjFoodType::eBox, data);
  EXPECT_FALSE(run.Hero().OptTarget);  // nobody can use a box that the tables don't have
  box->TryToTake(run.Hero());
  EXPECT_EQ(Gold(), 10);

  TBoxItem emptyBox;
  box->Box_Data = Row<TBoxItem>(&emptyBox);
  for (const char* const content : {"2;30101;1;0", "2;999;1;10000"}) {  // bread with a weight of 0; an unknown item
    emptyBox.sItemId = content;
    WiggleHero();
    ASSERT_TRUE(run.Hero().OptTarget);
    run.Step(2, SkillBtns::Interaction);
    EXPECT_EQ(Gold(), 10) << content;
  }
  box->Box_Data = nullptr;
}

// --- objects of a room that a hero uses

struct Stall : OfferingObject {
  int sales = 0;
  void OnBindPhysics(int) override {}  // no body: the hero stands in its place
  Outcome Accept(Player&) override {
    ++sales;
    return Outcome::LosesButton;
  }
};

class Operable : public Pickups {
 protected:
  Operable() { run.Step(); }
  const Ref<Stall> stall = run.World().CreateEntity<Stall>(10800, run.Hero().Position(), Rotation::identity);
};

TEST_F(Operable, AHeroKeepsTheButtonBetweenTwoPresses) {
  WiggleHero();
  ASSERT_EQ(stall->HeroInReach(), &run.Hero());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 0);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 1);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  WiggleHero();  // now he has the button again, and the first press is next
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 1);
  // When he leaves after the first press, the stall forgets it.
  run.stick = {0, -1};
  run.Step(600ms);
  EXPECT_FALSE(stall->HeroInReach());
  run.stick = {0, 1};
  run.Step(600ms);
  run.stick = {};
  ASSERT_TRUE(stall->HeroInReach());
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 1);
}

TEST_F(Operable, AnObjectForgetsAHeroWhoLeavesTheBattle) {
  WiggleHero();
  run.Step(1, SkillBtns::Interaction);
  const Ref<Player> hero(&run.Hero());
  hero->RemoveFromWorld();
  run.Step(2);
  EXPECT_FALSE(stall->HeroInReach());
}

TEST_F(Operable, AHeroLosesTheButtonOfAnObjectThatIsDisposed) {
  WiggleHero();
  stall->DisposeAll();
  EXPECT_FALSE(run.Hero().OptTarget);
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);
  WiggleHero();
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(Operable, AHeroHasNoButtonForADisabledObject) {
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
