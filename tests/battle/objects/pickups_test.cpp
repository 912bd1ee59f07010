// What lies on the floor for a hero to take: gold, items, weapons, skills and boxes. And the context button, with which
// he takes them and uses other objects.
#include "battle/objects/pickups.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/objects/room_events.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/random_mgr.h"
#include "config/tables/items.h"
#include "proto/frame_sync.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"
#include "view/controls/skill_btns.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Where an item comes from decides whether it flies to a hero by itself.
Ref<DropItemData> MakeItem(int id, EDropItemFrom from) {
  const auto item = Make<DropItemData>();
  item->ItemId = id, item->ItemCout = 1, item->DropFrom = from;
  return item;
}
Ref<DropItemData> MakeLoot(int id) { return MakeItem(id, EDropItemFrom::eMonsterDead); }  // flies to the hero
Ref<DropItemData> MakeBreadForSale(int price) {                                           // waits for his button
  const auto item = MakeItem(items::bread, EDropItemFrom::eSale);
  item->SalePrice = price;
  return item;
}
Ref<DropItemData> MakeOwnedBread(int64_t owner) {  // flies to the hero of this account
  const auto item = MakeItem(items::bread, EDropItemFrom::eDefault);
  item->Uin = owner;
  return item;
}

class Pickups : public testing::Test {
 protected:
  Pickups() {
    run.Step(2);
    run.StepUntil([&] { return run.Hero().AllowMove(); });  // he needs a moment to appear
  }

  // data: the amount of gold, or a record such as DropItemData.
  template <class T>
  Ref<T> AddPickup(EGameObjFoodType type, TSVector position, EventArg data) {
    const auto object = run.World().CreateEntityByTypeID(int(type), ETypeEntity::Foods, position, Rotation::identity,
                                                         {.content = std::move(data)});
    return Ref(dynamic_cast<T*>(object.Get()));
  }
  // Puts a pickup at the hero's feet, as on a booth. Then his context button takes this pickup.
  template <class T>
  Ref<T> Offer(EGameObjFoodType type, EventArg data) {
    const auto pickup = AddPickup<T>(type, run.Hero().Position(), std::move(data));
    pickup->stage = PickupBase::Stage::Placed;
    run.Step(2);  // after the first frame, the pickup is in the world
    run.LetObjectsNotice(run.Hero());
    run.Step();
    return pickup;
  }
  Ref<Player> AddFriend(TSVector position) {
    const auto mate = run.World().CreateEntity<Player>(heroes::ranger, position, Rotation::identity);
    run.Step(2);
    return mate;
  }
  void PressButton() { run.Step(2, SkillBtns::Interaction); }  // the second frame brings the events of the press
  int Gold() { return run.Hero().BattleData().GetGold().Floor(); }

  LevelRun run;
};

TEST_F(Pickups, GoldGlidesToItsPlaceAndThenFliesToTheHeroFasterAndFaster) {
  const TSVector start{2, 0, -2}, end{4, 0, -2};
  const auto gold = AddPickup<PickupBase>(EGameObjFoodType::eGold, start, 5);
  gold->SetEndPosition(end);
  // The gold glides for 1.2 s, which are 19 frames. In the last one, it lands, gets its receiver, and hops.
  run.Step(18);
  EXPECT_LT(gold->Position().x, end.x);
  EXPECT_FALSE(gold->receiver);
  run.Step();
  EXPECT_EQ(gold->receiver.Get(), &run.Hero());
  const FP height = gold->Position().y;
  EXPECT_GT(height, 0);
  // The gold hangs in the air until 0.4 s after the landing.
  run.Step(5);
  EXPECT_EQ(gold->Position(), (TSVector{end.x, height, end.z}));
  // Then each step is 0.165 m longer than the one before. The flight has begun between two frames, so the first one is
  // a bit shorter.
  for (const double length : {0.155, 0.32, 0.485}) {
    const TSVector before = gold->Position();
    run.Step();
    EXPECT_NEAR(gold->Position().DistanceTo(before).ToFloat(), length, 0.001);
  }
  EXPECT_TRUE(run.StepUntil([&] { return gold->IsDisposed(); }, 600ms));
  EXPECT_EQ(Gold(), 5);
}

// The end of a map removes its pickups. Without this rule, he would lose the gold.
TEST_F(Pickups, TheHeroGetsGoldThatGlidesOrFliesWhenHeUsesThePortal) {
  const auto addGold = [&](int amount) {
    AddPickup<PickupBase>(EGameObjFoodType::eGold, {2, 0, -2}, amount)->SetEndPosition({4, 0, -2});
  };
  addGold(5);
  run.Step(1.3s);  // this gold has landed, and hops
  addGold(20);
  run.Step();
  ASSERT_EQ(Gold(), 0);
  run.Map().GotoNextMap();
  EXPECT_EQ(Gold(), 5 + 20);  // at once, though it takes him 0.7 s to vanish
  run.Step(1s);
  ASSERT_EQ(run.Map().CurMapIndex, 2);
  EXPECT_EQ(Gold(), 5 + 20);
}

// On the next map, he couldn't take back the weapon that he would drop.
TEST_F(Pickups, TheHeroGetsAWeaponAtThePortalOnlyIfItCostsHimNone) {
  const CWeaponComp& arms = *run.Hero().WeaponComp;
  ASSERT_EQ(arms.SlotCount(), 2);
  const auto usePortalWhileItGlides = [&](int weapon) {
    AddPickup<WeaponPickup>(EGameObjFoodType::eWeapon, {2, 0, -2}, MakeLoot(weapon));
    run.Step(2);
    run.Map().GotoNextMap();
    run.Step(1s);
  };
  ASSERT_THAT(arms.WeaponList(), SizeIs(1));
  usePortalWhileItGlides(weapons::rifle);
  EXPECT_EQ(arms.GetMainWeaponID(), weapons::rifle);
  usePortalWhileItGlides(weapons::shotgun);
  EXPECT_EQ(arms.GetMainWeaponID(), weapons::rifle);
}

// A pickup that reaches the hero leaves the list of entities while the world goes through this list.
TEST_F(Pickups, SeveralPickupsReachTheHeroInTheSameFrame) {
  std::vector<Ref<PickupBase>> gold;
  for (int i = 0; i < 3; ++i) gold.push_back(AddPickup<PickupBase>(EGameObjFoodType::eGold, {2, 0, -2}, 5));
  ASSERT_TRUE(run.StepUntil([&] { return gold[0]->IsDisposed(); }));
  EXPECT_TRUE(gold[1]->IsDisposed());
  EXPECT_TRUE(gold[2]->IsDisposed());
  EXPECT_EQ(Gold(), 3 * 5);
}

// Gold usually lands on a random free cell of the room.
TEST_F(Pickups, GoldThatDropsOutsideOfARoomLandsWhereItDropped) {
  const TSVector corridor{5, 0, -10.5_fp};
  const auto gold = BattleDropObject::CreateDropObjsSure({"1;0;5;0"});  // 1: currency, 5: the amount
  const uint64_t seed = RandomMgr::Get().Seed();
  ErrorLog log;
  constexpr int radius = 2;  // cells
  run.World().BattleDrop(corridor, gold, radius);
  EXPECT_THAT(log.Take(), SizeIs(1));  // such a drop isn't expected
  run.Step();
  const auto pickups = run.World().GetEntities<GoldPickup>();
  ASSERT_THAT(pickups, SizeIs(1));
  EXPECT_EQ(pickups[0]->EndPosition, corridor);
  EXPECT_EQ(RandomMgr::Get().Seed(), seed);  // no cell was drawn
  EXPECT_TRUE(run.StepUntil([&] { return Gold() == 5; }));
}

TEST_F(Pickups, AnItemIsSoldForTheGoldOfTheRun) {
  constexpr int price = 300;
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(price));
  ASSERT_EQ(run.Hero().OptTarget.Get(), item.Get());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePick);

  run.Hero().BattleData().AddGold(price - 1);
  PressButton();
  const auto refusals = run.Take<LMEvent_SkillBtnPressTick>();
  ASSERT_THAT(refusals, SizeIs(1));
  EXPECT_EQ(std::pair(refusals[0].errorCode, refusals[0].entityID),
            std::pair(int(OfferingObject::NotEnoughGold), item->ID));
  EXPECT_EQ(Gold(), price - 1);

  run.Hero().BattleData().AddGold(2);
  PressButton();
  EXPECT_EQ(Gold(), 1);
  run.LetObjectsNotice(run.Hero());
  EXPECT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::eNull);  // the bread flies to him, and isn't offered again
  EXPECT_TRUE(run.StepUntil([&] { return item->IsDisposed(); }));
  const auto received = run.Take<LMEvent_PropPick>();
  ASSERT_THAT(received, SizeIs(1));
  EXPECT_EQ(std::pair(received[0].propData.IiD, int(received[0].propData.Numebr)), std::pair(items::bread, 1));
}

// The name stands above the item's view. On a slow device, the view comes later than the hero's button.
TEST_F(Pickups, TheNameOfAnItemIsShownWhenItHasAView) {
  run.replyInterval = 1000;  // frames. For now, the main core makes no view
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(300));
  EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
  EXPECT_THAT(run.Take<LMEvent_MapItemShowName>(), IsEmpty());
  run.replyInterval = 1;
  run.Step(2);
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_THAT(names, SizeIs(1));
  EXPECT_TRUE(names[0].bShow && names[0].entityID == item->ID);
}

// Otherwise the player wouldn't know what the next press takes, and what it costs.
TEST_F(Pickups, TheNameOfTheNextItemIsShownWhenAHeroTakesTheOneBesideIt) {
  const auto first = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(0));
  const auto next = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(300));
  ASSERT_EQ(run.Hero().OptTarget.Get(), first.Get());
  PressButton();
  EXPECT_EQ(first->receiver.Get(), &run.Hero());
  ASSERT_EQ(run.Hero().OptTarget.Get(), next.Get());
  const auto names = run.Take<LMEvent_MapItemShowName>();  // a view hides its name when another one is shown
  ASSERT_FALSE(names.empty());
  EXPECT_TRUE(names.back().bShow && names.back().entityID == next->ID);
}

// Items only look for a hero while he moves. But a dead hero loses his button, and he gets up where he has died.
TEST_F(Pickups, ARevivedHeroCanTakeTheItemBesideHimWithoutAStep) {
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(0));
  for (const auto revive : {&Player::OnRevive, &Player::ReviveInAlone}) {  // by a friend; alone
    run.Kill(run.Hero());
    ASSERT_FALSE(run.Hero().OptTarget);
    (run.Hero().*revive)();
    EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
  }
  PressButton();
  EXPECT_EQ(item->receiver.Get(), &run.Hero());
}

TEST_F(Pickups, AHeroLearnsASkillByTakingIt) {
  constexpr int skillID = 2110;
  const auto skill = Make<DropSkillData>();
  skill->SkillID = skillID;
  const auto pickup = Offer<SkillPickup>(EGameObjFoodType::eSkill, skill);
  EXPECT_FALSE(run.Hero().SkillAgent->GetSkillByID(skillID));
  PressButton();
  EXPECT_TRUE(run.StepUntil([&] { return pickup->IsDisposed(); }));
  EXPECT_TRUE(run.Hero().SkillAgent->GetSkillByID(skillID));
}

// Otherwise he would get nothing for his gold, or for watching an ad.
TEST_F(Pickups, AHeroDoesNotPayForASkillThatHeHasOrCannotLearn) {
  constexpr int price = 20, skillID = 2110, gunWithSkill = 88001, unknownSkill = 2990, extension = 2991;
  AddToSampleGame(GunRow(gunWithSkill, {{"sAddSkills", skillID}}) +
                  TableRow("Skill_skill", {{"iID", 991}, {"iSkillID", extension}, {"iMainSkillID", unknownSkill}}));
  Player& hero = run.Hero();
  hero.BattleData().AddGold(price);
  const auto offerSkill = [&](int skill) {
    const auto data = Make<DropSkillData>();
    data->SkillID = skill, data->SalePrice = price;
    run.Step(500ms);  // otherwise the next press would count as a double tap for the last skill
    return Offer<SkillPickup>(EGameObjFoodType::eSkill, data);
  };
  hero.AddPassiveSkill(skillID);  // after a level, for example
  for (const int skill : {extension, skillID}) {
    const auto pickup = offerSkill(skill);
    for (const bool isForAd : {false, true}) {
      pickup->CanLookAd = isForAd;
      PressButton();
      EXPECT_FALSE(pickup->receiver);
      EXPECT_THAT(run.Take<LMEvent_FloatTip>(), SizeIs(1));  // the player is told why
      EXPECT_THAT(run.Take<LMEvent_ShowAdPopPanel>(), IsEmpty());
    }
    pickup->DisposeAll();
  }
  EXPECT_EQ(Gold(), price);

  // A skill that only his weapon gives him would go with it. If he buys the skill, he keeps it.
  hero.RemovePassiveSkill(skillID);
  hero.WeaponComp->OnPickWeapon(gunWithSkill);
  ASSERT_TRUE(hero.SkillAgent->GetSkillByID(skillID));
  const auto pickup = offerSkill(skillID);
  PressButton();
  EXPECT_EQ(pickup->receiver.Get(), &hero);
  EXPECT_EQ(Gold(), 0);
}

// If he puts down the weapon that brings the secondary one, he loses its skill. So it is worth the gold.
TEST_F(Pickups, AHeroMayBuyTheSkillOfHisSecondaryWeapon) {
  constexpr int price = 20, skillID = 2110, secondary = 88001, bringer = 88002;
  AddToSampleGame(GunRow(secondary, {{"sAddSkills", skillID}}) + GunRow(bringer, {{"iSecondaryWeaponID", secondary}}));
  Player& hero = run.Hero();
  hero.BattleData().AddGold(price);
  hero.WeaponComp->OnPickWeapon(bringer);
  hero.WeaponComp->ChangeWeapon();  // a weapon brings the secondary one while it isn't in his hand
  ASSERT_TRUE(hero.SkillAgent->GetSkillByID(skillID));
  const auto data = Make<DropSkillData>();
  data->SkillID = skillID, data->SalePrice = price;
  const auto pickup = Offer<SkillPickup>(EGameObjFoodType::eSkill, data);
  PressButton();
  EXPECT_EQ(pickup->receiver.Get(), &hero);
  EXPECT_EQ(Gold(), 0);
}

TEST_F(Pickups, AHeroHasAWeaponInHisHandAtOnce) {
  Offer<WeaponPickup>(EGameObjFoodType::eWeapon, MakeItem(weapons::rifle, EDropItemFrom::eSale));
  PressButton();
  EXPECT_EQ(run.Hero().WeaponComp->GetMainWeaponID(), weapons::rifle);
}

TEST_F(Pickups, AHeroCanTakeAWeaponBesideWhichAFriendStands) {
  Player& hero = run.Hero();
  const auto mate = AddFriend(hero.Position() + TSVector{1, 0, 0});
  const auto rifle = AddPickup<WeaponPickup>(EGameObjFoodType::eWeapon, hero.Position(), MakeLoot(weapons::rifle));
  run.Step(2);
  run.LetObjectsNotice(hero);
  run.LetObjectsNotice(*mate);
  EXPECT_EQ(hero.OptTarget.Get(), rifle.Get());
  EXPECT_EQ(mate->OptTarget.Get(), rifle.Get());
  mate->contextButton.Press();
  run.Step(2);
  EXPECT_EQ(mate->WeaponComp->GetMainWeaponID(), weapons::rifle);
  EXPECT_FALSE(hero.OptTarget);
}

// In a team, each device lets loot fly to its own hero, and the others learn of it from his next input. A weapon can't
// wait for that, since it changes the hero at once.
TEST_F(Pickups, InATeamBreadFliesToAHeroButAWeaponDoesNot) {
  const auto fliesToHero = [&](EGameObjFoodType type, int id) {
    const auto pickup = AddPickup<ItemPickup>(type, run.Hero().Position(), MakeLoot(id));
    return pickup->FliesByItselfTo(run.Hero());
  };
  EXPECT_TRUE(fliesToHero(EGameObjFoodType::eWeapon, weapons::rifle));
  run.InTeam([&] {
    EXPECT_FALSE(fliesToHero(EGameObjFoodType::eWeapon, weapons::rifle));
    EXPECT_TRUE(fliesToHero(EGameObjFoodType::eItem, items::bread));
  });
}

constexpr int barrel = 70001;  // a part for rifles and shotguns

TEST_F(Pickups, LootWaitsForAHeroWhoCannotHaveItNow) {
  Player& hero = run.Hero();
  CWeaponComp& arms = *hero.WeaponComp;
  // A skill may lend the hero a weapon. Until the skill takes it back, he gets no other weapon, and no part.
  const std::function<void()> lendWeapon = [&] { arms.TmpReplaceWeapon(weapons::shotgun); };
  const std::function<void()> takeItBack = [&] { arms.TmpResumeWeapon(); };
  const struct {
    const char* what;
    EGameObjFoodType type;
    EventArg data;
    std::function<void()> prevent, allow;
    std::function<bool()> hasLoot;
  } cases[] = {{"a weapon", EGameObjFoodType::eWeapon, MakeLoot(weapons::rifle), lendWeapon, takeItBack,
                [&] { return arms.GetMainWeaponID() == weapons::rifle; }},
               {"a part for the rifle", EGameObjFoodType::eItem, MakeLoot(barrel), lendWeapon, takeItBack,
                [&] { return arms.CurData()->Part->PartId == barrel; }},
               {"gold for an invisible hero", EGameObjFoodType::eGold, 5, [&] { hero.SetInvisible(); },
                [&] { hero.ResumeVisible(); }, [&] { return Gold() == 5; }}};
  for (const auto& [what, type, data, prevent, allow, hasLoot] : cases) {
    SCOPED_TRACE(what);
    const auto loot = AddPickup<PickupBase>(type, hero.Position(), data);
    prevent();
    run.Step(4s);  // usually, the loot is with him after 2 s
    EXPECT_FALSE(loot->IsDisposed());
    allow();
    EXPECT_FALSE(hasLoot());
    EXPECT_TRUE(run.StepUntil(hasLoot, 2s));
  }
}

TEST_F(Pickups, AHeroCannotTakeASecondPartForHisWeapon) {
  constexpr int scope = 70902, gunForBoth = 88001;  // another part, and a gun that both parts fit
  AddToSampleGame(GunRow(gunForBoth) + TableRow("Item", {{"iID", gunForBoth}, {"sWeaponParts", "70001;1|70902;1"}}) +
                  TableRow("Item", {{"iID", scope}}));
  Player& hero = run.Hero();
  hero.WeaponComp->OnPickWeapon(gunForBoth);
  ASSERT_EQ(hero.WeaponComp->OnPickWeaponPart(barrel), WeaponPartErr::Succ);
  const auto second = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeLoot(scope));
  ASSERT_EQ(hero.OptTarget.Get(), second.Get());
  run.ClearEvents();
  PressButton();
  EXPECT_FALSE(second->receiver);
  EXPECT_THAT(run.Take<LMEvent_WeaponPartErr>(), SizeIs(1));  // the player is told why
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_THAT(names, SizeIs(1));
  EXPECT_TRUE(names[0].bShow && names[0].entityID == second->ID);  // and still sees the part's name
}

TEST_F(Pickups, EachPotionOfAStackHeals) {
  constexpr int potion = 39001, potionKind = 7;
  AddToSampleGame(TableRow("Item", {{"iID", potion}, {"iItemSortType", potionKind}, {"sValues", "HPRecover+80"}}));
  Player& hero = run.Hero();
  hero.SetHPValue(100);
  hero.DataEntity->attribute->Excute("ExtraRecoverHP", 5);  // for all of them together
  const auto threePotions = MakeLoot(potion);
  threePotions->ItemCout = 3;
  AddPickup<ItemPickup>(EGameObjFoodType::eItem, hero.Position(), threePotions)->GiveTo(hero);
  EXPECT_EQ(hero.HPValue(), 100 + 3 * 80 + 5);
}

TEST_F(Pickups, APotionCanHealAShareOfTheMaximum) {
  constexpr int potion = 39001, potionKind = 7;
  AddToSampleGame(TableRow("Item", {{"iID", potion}, {"iItemSortType", potionKind}, {"sValues", "HPRecover%+10"}}));
  Player& hero = run.Hero();
  hero.SetHPValue(100);
  AddPickup<ItemPickup>(EGameObjFoodType::eItem, hero.Position(), MakeLoot(potion))->GiveTo(hero);
  EXPECT_EQ(hero.HPValue(), 100 + hero.HPMaxValue() / 10);
}

TEST_F(Pickups, InATeamNobodyElseCanTakeAnItemThatFliesToAHero) {
  constexpr int64_t absentPlayer = 99;
  const auto mate = AddFriend({6, 0, -5});
  const struct {
    const char* what;
    Ref<DropItemData> data;
    bool isForMate;
  } cases[] = {{"flies to the other hero", MakeOwnedBread(run.Hero().PlayerUinID), false},
               // On the friend's device, the bread flies to the friend.
               {"out of a box: flies to the hero of each device", MakeItem(items::bread, EDropItemFrom::eBox), false},
               {"flies to nobody", MakeOwnedBread(absentPlayer), true}};
  for (const auto& [what, data, isForMate] : cases) {
    const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, mate->Position(), data);
    run.Step(2);
    run.InTeam([&] { run.LetObjectsNotice(*mate); });
    EXPECT_EQ(mate->OptTarget.Get() == item.Get(), isForMate) << what;
    item->DisposeAll();
  }
}

TEST_F(Pickups, OthersCanTakeAnItemWhenItsOwnerHasLeft) {
  constexpr int64_t owner = 8;
  const auto mate = AddFriend({6, 0, -5});
  mate->PlayerUinID = owner;
  mate->SetInvisible();  // so the item waits for him
  const TSVector place = run.Hero().Position();
  const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, place, MakeOwnedBread(owner));
  item->SetEndPosition(place);
  run.Step(2s);  // the item has landed
  ASSERT_TRUE(item->IsOnItsWayTo(*mate));
  run.LetObjectsNotice(run.Hero());
  EXPECT_FALSE(run.Hero().OptTarget);
  mate->RemoveFromWorld();
  run.Step(2);
  run.LetObjectsNotice(run.Hero());
  EXPECT_EQ(run.Hero().OptTarget.Get(), item.Get());
}

// --- gifts in a team. Only one device knows of a pickup that flew to its hero. So the gift travels with his input, and
// he gets it on all devices in the same frame.

TEST_F(Pickups, InATeamGoldIsSentAlongWithTheHerosInput) {
  const auto gold = AddPickup<GoldPickup>(EGameObjFoodType::eGold, run.Hero().Position(), 5);
  run.InTeam([&] { gold->GiveTo(run.Hero()); });
  EXPECT_EQ(Gold(), 0);
  const auto sent = run.Hero().BattleData().PopOprateItem();
  ASSERT_TRUE(sent);
  EXPECT_EQ(std::pair(sent->nItemID, sent->nItemCount), std::pair(int(NoItem::Gold), 5));
}

struct Heart : PickupBase {
  void GiveTo(Player& player) override { player.BattleData().PickAttribute("HPRecover", 20); }
};

TEST_F(Pickups, InATeamAPickupOfANewKindIsAlsoSentAlong) {
  constexpr int newKind = 8001;
  Player& hero = run.Hero();
  hero.BeHit({.num = 50});
  const int64_t before = hero.HPValue();
  const auto heart = run.World().CreateEntity<Heart>(newKind, hero.Position(), Rotation::identity);
  heart->SetEndPosition(hero.Position());
  run.InTeam([&] { heart->GiveTo(hero); });
  EXPECT_EQ(hero.HPValue(), before);
  const auto sent = hero.BattleData().PopOprateProperty();
  ASSERT_TRUE(sent);
  EXPECT_EQ(sent->iPropValue, 20'000);  // in thousandths
  // A player without a team gets it as soon as the heart reaches his hero.
  EXPECT_TRUE(run.StepUntil([&] { return heart->IsDisposed(); }));
  EXPECT_EQ(hero.HPValue(), before + 20);
}

// --- offers

TEST_F(Pickups, AnItemIsFreeAfterAnAd) {
  run.Hero().BattleData().AddGold(400);
  const auto item = Offer<ItemPickup>(EGameObjFoodType::eItem, MakeBreadForSale(300));
  item->CanLookAd = true;
  for (const auto status : {OptStatusEnum::ShowAdFail, OptStatusEnum::ShowADSuccess}) {  // of the ad
    PressButton();
    const auto offers = run.Take<LMEvent_ShowAdPopPanel>();
    ASSERT_THAT(offers, SizeIs(1));
    EXPECT_EQ(offers[0].ID, items::bread);
    EXPECT_FALSE(run.Hero().AllowMove());  // while the player decides
    offers[0].CallBackInLogic(status);
    EXPECT_TRUE(run.Hero().AllowMove());
    EXPECT_EQ(bool(item->receiver), status == OptStatusEnum::ShowADSuccess);
  }
  EXPECT_EQ(Gold(), 400);
}

TEST_F(Pickups, ABoxOpensOnce) {
  const auto data = Make<DropBoxData>();
  data->BoxID = 1;  // has 20 gold
  const auto box = Offer<BoxPickup>(EGameObjFoodType::eBox, data);
  ASSERT_EQ(run.Hero().OptTarget.Get(), box.Get());
  for (int press = 0; press < 2; ++press) box->TryToTake(run.Hero());  // the box stays until the end of the frame
  run.Step(13s);                                                       // long enough for two lots of gold to fly to him
  EXPECT_TRUE(box->IsDisposed());
  EXPECT_EQ(Gold(), 20);
}

TEST_F(Pickups, AnEmptyBoxCostsNothing) {
  constexpr int unknownBox = 99, price = 10;
  const auto data = Make<DropBoxData>();
  data->BoxID = unknownBox, data->SalePrice = price;
  run.Hero().BattleData().AddGold(price);
  const auto box = Offer<BoxPickup>(EGameObjFoodType::eBox, data);
  EXPECT_FALSE(run.Hero().OptTarget);  // he has no button for this box
  box->TryToTake(run.Hero());
  EXPECT_EQ(Gold(), price);

  TBoxItem row;  // from now on, the box is known
  box->Box_Data = Row<TBoxItem>(&row);
  const auto goldAfterOpening = [&](const char* content) {
    row.sItemId = content;
    run.LetObjectsNotice(run.Hero());
    EXPECT_TRUE(run.Hero().OptTarget);
    PressButton();
    return Gold();
  };
  EXPECT_EQ(goldAfterOpening("2;30101;1;0"), price);    // bread with a weight of 0
  EXPECT_EQ(goldAfterOpening("2;999;1;10000"), price);  // an unknown item
  EXPECT_EQ(goldAfterOpening("2;30101;1;10000"), 0);    // bread, for all his gold
  box->Box_Data = nullptr;                              // the box lives longer than the row
}

// --- the context button

TEST_F(Pickups, TheButtonIsForTheNearestInteractable) {
  Player& hero = run.Hero();
  hero.SetPosition({2, 0, -2});
  // An item at (5, -6), a portal at (6, -6), and a dead friend at (6, -5), whom the hero can help up.
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, 6, 6);
  const auto item = AddPickup<ItemPickup>(EGameObjFoodType::eItem, {5, 0, -6}, MakeBreadForSale(1));
  item->stage = PickupBase::Stage::Placed;
  const auto mate = AddFriend({6, 0, -5});
  run.InTeam([&] { run.Kill(*mate); });  // without a team, nobody could help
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
    run.LetObjectsNotice(hero);
    EXPECT_EQ(hero.GetSkillBtnState(), step.button) << int(step.button);
    EXPECT_EQ(hero.OptTarget.Get(), step.target) << int(step.button);
  }
}

// One of the players may have put his device aside beside the portal.
TEST_F(Pickups, EachHeroOfATeamCanUseThePortal) {
  Player& hero = run.Hero();
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, 6, 7);  // at (6, -7)
  const auto mate = AddFriend({3, 0, -3});
  hero.SetPosition({7, 0, -7});
  run.LetObjectsNotice(hero);
  ASSERT_EQ(hero.OptTarget.Get(), portal.Get());
  mate->SetPosition({5, 0, -7});
  run.LetObjectsNotice(*mate);
  EXPECT_EQ(mate->OptTarget.Get(), portal.Get());
  mate->contextButton.Press();
  run.Step(2s);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
  EXPECT_FALSE(hero.OptTarget || mate->OptTarget);
}

// Both players tap for the boss's weapon, and the friend is a moment faster.
TEST_F(Pickups, AHeroWhoTapsAfterAFriendHasTakenTheWeaponDoesNotUseThePortal) {
  Player& hero = run.Hero();
  const auto portal = run.Map().CreateOneGoods(ObjectIds::portal, 6, 7);  // at (6, -7)
  hero.SetPosition({5, 0, -6});
  const auto mate = AddFriend({4, 0, -6});
  mate->InitWeapon();
  const auto rifle = Offer<WeaponPickup>(EGameObjFoodType::eWeapon, MakeLoot(weapons::rifle));
  run.LetObjectsNotice(*mate);
  ASSERT_EQ(hero.OptTarget.Get(), rifle.Get());
  mate->contextButton.Press();
  run.Step(2);
  ASSERT_EQ(hero.OptTarget.Get(), portal.Get());
  PressButton();
  run.Step(2s);
  EXPECT_EQ(run.Map().CurMapIndex, 1);
  PressButton();
  run.Step(2s);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
}

TEST_F(Pickups, AHeroWhoTapsAfterAFriendHasTakenTheWeaponDoesNotGetTheFriendsOldOne) {
  Player& hero = run.Hero();
  const auto mate = AddFriend(hero.Position() + TSVector{1, 0, 0});
  for (const int weapon : {weapons::pistol, weapons::shotgun}) {  // he carries no more than two
    mate->WeaponComp->OnPickWeapon(weapon, {.createPos = mate->Position()});
  }
  const int weapon = hero.WeaponComp->GetMainWeaponID();
  Offer<WeaponPickup>(EGameObjFoodType::eWeapon, MakeLoot(weapons::rifle));
  run.LetObjectsNotice(*mate);
  mate->contextButton.Press();
  run.Step(2);
  run.LetObjectsNotice(hero);
  ASSERT_TRUE(hero.OptTarget);  // the friend's old weapon
  PressButton();
  run.Step(600ms);
  EXPECT_EQ(hero.WeaponComp->GetMainWeaponID(), weapon);
  PressButton();
  run.Step(600ms);
  EXPECT_EQ(hero.WeaponComp->GetMainWeaponID(), weapons::shotgun);
}

// --- objects of a room. The first press shows the offer, and the second one accepts it

struct Stall : OfferingObject {
  int sales = 0;
  void OnBindPhysics(int) override {}  // no body: the hero stands in its place
  Outcome Accept(Player&) override {
    ++sales;
    return Outcome::LosesButton;
  }
};

class RoomObject : public Pickups {
 protected:
  RoomObject() {
    run.Step();
    run.LetObjectsNotice(run.Hero());
  }
  SkillBtnState Button() { return run.Hero().GetSkillBtnState(); }
  static constexpr int anyID = 10800;
  const Ref<Stall> stall = run.World().CreateEntity<Stall>(anyID, run.Hero().Position(), Rotation::identity);
};

// Such an object serves one hero at a time.
TEST_F(RoomObject, AHeroWhoDiesLeavesTheObjectToOthers) {
  Player& hero = run.Hero();
  const auto mate = AddFriend(hero.Position() + TSVector{1, 0, 0});
  // An object only notices heroes who were there before it. So the friend needs a new stall.
  stall->DisposeAll();
  const auto newStall = run.World().CreateEntity<Stall>(anyID, mate->Position(), Rotation::identity);
  run.Step();
  run.LetObjectsNotice(hero);
  run.LetObjectsNotice(*mate);
  EXPECT_EQ(hero.OptTarget.Get(), newStall.Get());
  EXPECT_FALSE(mate->OptTarget);
  run.InTeam([&] { run.Kill(hero); });
  run.LetObjectsNotice(*mate);
  EXPECT_EQ(mate->OptTarget.Get(), newStall.Get());  // which is nearer to him than the dead hero
  EXPECT_FALSE(hero.OptTarget);
}

TEST_F(RoomObject, AHeroKeepsTheButtonUntilHisSecondPress) {
  ASSERT_EQ(stall->HeroInReach(), &run.Hero());
  EXPECT_EQ(Button(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 0);
  EXPECT_EQ(Button(), SkillBtnState::eTalk);
  run.Step(500ms);  // until then, a press would count as the second half of a double tap
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 1);
  EXPECT_EQ(Button(), SkillBtnState::eNull);
  run.LetObjectsNotice(run.Hero());  // at his next step, he has the button again
  EXPECT_EQ(Button(), SkillBtnState::eTalk);
  run.Step(1, SkillBtns::Interaction);  // shows a new offer
  EXPECT_EQ(stall->sales, 1);
}

TEST_F(RoomObject, ADoubleTapShowsTheOfferAndDoesNotAcceptIt) {
  for (int tap = 0; tap < 2; ++tap) run.Step(3, SkillBtns::Interaction);  // 0.2 s
  EXPECT_EQ(stall->sales, 0);
  run.Step(500ms);
  run.Step(1, SkillBtns::Interaction);
  EXPECT_EQ(stall->sales, 1);
}

TEST_F(RoomObject, TheOfferEndsWhenTheHeroLeaves) {
  run.Step(1, SkillBtns::Interaction);  // shows the offer
  run.stick = {0, -1};
  run.Step(600ms);
  EXPECT_FALSE(stall->HeroInReach());
  run.stick = {0, 1};
  run.Step(600ms);
  run.stick = {};
  ASSERT_TRUE(stall->HeroInReach());
  run.Step(1, SkillBtns::Interaction);  // only shows the offer again
  EXPECT_EQ(stall->sales, 0);
}

TEST_F(RoomObject, ForgetsAHeroWhoLeavesTheBattle) {
  ASSERT_TRUE(stall->HeroInReach());
  const Ref<Player> hero(&run.Hero());
  hero->RemoveFromWorld();
  run.Step(2);
  EXPECT_FALSE(stall->HeroInReach());
}

TEST_F(RoomObject, TakesItsButtonAwayWhenItIsDisposed) {
  ASSERT_EQ(run.Hero().OptTarget.Get(), stall.Get());
  stall->DisposeAll();
  EXPECT_FALSE(run.Hero().OptTarget);
  EXPECT_EQ(Button(), SkillBtnState::eNull);
  run.LetObjectsNotice(run.Hero());
  EXPECT_FALSE(run.Hero().OptTarget);
}

TEST_F(RoomObject, HasNoButtonWhileItIsDisabled) {
  ASSERT_TRUE(stall->HeroInReach());
  stall->UpdateOperateEnable(false);
  run.LetObjectsNotice(run.Hero());
  EXPECT_FALSE(stall->HeroInReach());
  EXPECT_EQ(Button(), SkillBtnState::eNull);
  stall->UpdateOperateEnable(true);
  run.LetObjectsNotice(run.Hero());
  EXPECT_TRUE(stall->HeroInReach());
}

}  // namespace
