// The objects in rooms of events: what heroes buy, win and are given there.
#include "battle/objects/room_events.h"

#include "battle/combat/arena.h"
#include "battle/level/room_fight.h"
#include "battle/objects/cage.h"
#include "battle/objects/challenge.h"
#include "battle/objects/pickups.h"
#include "battle/objects/random_events.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/traders.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/town/people.h"
#include "battle/world/battle_data.h"
#include "battle/world/random_mgr.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "proto/frame_sync.h"
#include "proto/npc.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "support/sample_game.h"
#include "support/table_rows.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

using enum OfferingObject::PressReply;

// Ids of objects in a room.
constexpr int merchant = 10700, saleBooths = 10701, gong = 10705, rewardBox = 10800;
constexpr int weaponTrader = 10722, giver = 10724, seller = 10725, gunsmith = 10726;  // people of the town

struct RoomEvents : ArenaTest {
  RoomEvents() : ArenaTest("") {}
  CRoomInstance& Room() { return *run.Map().GetCurRoomInstance(); }
  template <class T = RoomEventObject>
  Ref<T> Put(int id, TSVector offset = {0, 0, 2}) {  // from the middle, where the hero stands
    const auto object = Room().AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + offset));
    run.Step();
    return Ref(dynamic_cast<T*>(object.Get()));
  }
  // Creates random events until one has become this kind by chance.
  Ref<RandomEvent> PutRandomEvent(RandomEvent::Kind kind) {
    constexpr int becomesBoothsWheelOrWeapons = 10709, becomesWellShrineOrParcel = 10704;
    const bool isSale = kind == RandomEvent::Booths || kind == RandomEvent::Wheel || kind == RandomEvent::Weapons;
    for (int attempt = 0; attempt < 100; ++attempt) {
      const auto object = Put<RandomEvent>(isSale ? becomesBoothsWheelOrWeapons : becomesWellShrineOrParcel);
      if (object->event_Custom_Turn->iMapEntityID == kind) return object;
      object->DisposeAll();
    }
    throw std::runtime_error("this event never comes");
  }
  // The hero presses his context button. Some objects take it from him until his next step.
  void Press(int times = 1) {
    for (; times > 0; --times) {
      run.LetObjectsNotice(Hero());
      run.Step(500ms, SkillBtns::Interaction);  // after a shorter time, the next press may be ignored as a double tap
    }
  }
  void Accept() { Press(2); }            // the first press shows the offer
  std::vector<int> TakePressReplies() {  // what the player has read since the last call, each a PressReply
    std::vector<int> codes;
    for (const auto& tip : run.Take<LMEvent_SkillBtnPressTick>()) codes.push_back(tip.errorCode);
    return codes;
  }
  int Gold() { return Hero().BattleData().GetGold().Floor(); }
  std::vector<Ref<ItemPickup>> WaitForDrops() {  // all since the last call, also if the hero has taken them
    run.Step(4s);
    std::vector<Ref<ItemPickup>> drops;
    for (const auto& bound : run.Take<LMEvent_BindView>()) {
      auto* const item = dynamic_cast<ItemPickup*>(bound.Entity.Get());
      if (item) drops.push_back(Ref(item));
    }
    return drops;
  }
  std::vector<int> WaitForDroppedIDs() {
    std::vector<int> ids;
    for (const auto& item : WaitForDrops()) ids.push_back(item->dropData->ItemId);
    return ids;
  }
};

TEST_F(RoomEvents, AWellRaisesTheMaximumHPOnceForItsPrice) {
  constexpr int price = 5, hp = 20;
  PutRandomEvent(RandomEvent::Well);
  const auto maxHP = Hero().HPMaxValue();
  Hero().BattleData().AddGold(price - 1);
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotEnoughGold));
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(price - 1, maxHP));
  Hero().BattleData().AddGold(1);
  Press();
  EXPECT_EQ(Gold(), price);  // after the refusal, the player first sees the offer again
  Press();
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(0, maxHP + hp));
  Hero().BattleData().AddGold(50);
  Press(3);
  EXPECT_EQ(Gold(), 50);  // the well has been used
}

TEST_F(RoomEvents, EachBoothHasAnotherItem) {
  for (int draw = 0; draw < 3; ++draw) {
    const auto event = PutRandomEvent(RandomEvent::Booths);
    EXPECT_THAT(WaitForDroppedIDs(), UnorderedElementsAre(items::bread, items::apple, items::pumpkinSoup));
    event->DisposeAll();
  }
}

struct EventOfRow : RandomEvent {     // an event with a row of the test
  EventOfRow() { ClassID = Booths; }  // the world only ticks room objects of a known class
  Row<TEvent_Custom_Turn> DrawEvent() const override { return &row; }
  static inline TEvent_Custom_Turn row;
};

// There is always an award on each booth. So the weights needn't be 10,000 in all.
TEST_F(RoomEvents, AnAwardLiesOnTheFirstBoothAsOftenAsItsShareOfAllWeightsTells) {
  EventOfRow::row = {.iMapEntityID = RandomEvent::Booths, .sAwards = "2;30101;1;30|2;30102;1;10", .iPrices = 10};
  for (uint64_t seed = 1; seed < 50; ++seed) {
    RandomMgr::Get().SetSeed(seed);
    const int roll = RandomMgr::Get().Range(0, 30 + 10);
    RandomMgr::Get().SetSeed(seed);
    const auto event = run.World().CreateEntity<EventOfRow>(RandomEvent::Booths, middle, Rotation::identity);
    run.Step(2);
    const auto items = run.World().GetEntities<ItemPickup>();
    ASSERT_THAT(items, SizeIs(2));
    const auto first = std::ranges::find(items, middle.x, [](const auto* item) { return item->Position().x; });
    EXPECT_EQ((*first)->dropData->ItemId, roll < 30 ? items::bread : items::apple);
    for (auto* const item : items) item->DisposeAll();
    event->DisposeAll();
  }
}

// An event with damaged data logs an error when it is created, and then ignores the hero's presses.
TEST_F(RoomEvents, AnEventWithDamagedDataCostsNothing) {
  constexpr int price = 10;
  const struct {
    RandomEvent::Kind event;
    const char *awards, *values;
    bool isDamaged = true;
  } cases[] = {{RandomEvent::Booths, "2;998;1;10000", ""},               // no item has the id 998
               {RandomEvent::Wheel, "2;999;1;10000|3;999;1;10000", ""},  // no item or weapon has the id 999
               {RandomEvent::Weapons, "2;30101", ""},                    // no count and no weight
               {RandomEvent::Parcel, "2;30101;1;0", ""},                 // a weight of 0
               {RandomEvent::Well, "", "HPMax 20"},                      // has to be "HPMax + 20"
               {RandomEvent::Shrine, "", ""},                            // a shrine needs values, like a well
               {RandomEvent::Parcel, "2;30101;1;10000", "", false},
               {RandomEvent::Well, "", "HPMax + 20", false}};
  for (const auto& [event, awards, values, isDamaged] : cases) {
    SCOPED_TRACE(testing::Message() << event << ' ' << awards << values);
    EventOfRow::row = {.iMapEntityID = event, .sAwards = awards, .iPrices = price, .sValues = values};
    Hero().BattleData().AddGold(price - Gold());
    ErrorLog errors;
    const auto object =
        run.World().CreateEntity<EventOfRow>(RandomEvent::Booths, middle + TSVector{0, 0, 2}, Rotation::identity);
    run.Step();
    EXPECT_THAT(errors.Take(), SizeIs(isDamaged ? 1 : 0));
    Press(3);
    EXPECT_EQ(Gold(), isDamaged ? price : 0);
    EXPECT_THAT(errors.Take(), IsEmpty());
    object->DisposeAll();
  }
}

TEST_F(RoomEvents, AnyMerchantOfTheTableMayCome) {
  AddToSampleGame(TableRow("Event_Custom_Demon", {{"iEventID", 7}}));  // the numbers may have gaps
  std::set<int> ids;
  for (int attempt = 0; attempt < 40; ++attempt) {
    const auto trader = Put<RoomMerchant>(merchant);
    ASSERT_TRUE(trader->NpcCfg);
    ids.insert(trader->NpcCfg->iEventID);
    trader->DisposeAll();
  }
  EXPECT_THAT(ids, ElementsAre(1, 2, 7));
}

// Only the player's own device knows that he has made his choice. The others still give his hero the button, and a
// hero needs the same button on all devices.
TEST_F(RoomEvents, InATeamAHeroKeepsTheMerchantsButtonAfterHisChoice) {
  const auto trader = Put(merchant);
  const auto opensWindow = [&] {
    run.LetObjectsNotice(Hero());
    EXPECT_EQ(Hero().OptTarget, trader);
    run.ClearEvents();
    run.Step(2, SkillBtns::Interaction);
    return !run.Take<LMEvent_OnPlalyerOprate>().empty();
  };
  const auto chooseOffer = [&] {  // as the merchant's window does
    trader->HandleEvent(*Make<EventOf<MLEvent_DisableOprate>>(MLEvent_DisableOprate{.nEntityID = trader->ID}));
  };
  EXPECT_TRUE(opensWindow());
  run.InTeam(chooseOffer);
  EXPECT_FALSE(opensWindow());

  chooseOffer();  // without a team
  run.LetObjectsNotice(Hero());
  EXPECT_FALSE(Hero().OptTarget);
}

// --- booths with goods for sale

TEST_F(RoomEvents, TheItemOnTheLeftmostBoothIsAlsoSoldForAnAd) {
  constexpr int price = 20;
  Put(saleBooths);
  auto goods = WaitForDrops();
  ASSERT_THAT(goods, SizeIs(3));
  std::ranges::sort(goods, {}, [](const auto& item) { return item->Position().x; });
  for (const auto& item : goods) {
    EXPECT_EQ(std::pair(item->dropData->ItemId, item->dropData->SalePrice), std::pair(items::bread, price));
    EXPECT_EQ(item->CanLookAd, item == goods[0]);
  }
}

TEST_F(RoomEvents, InATeamNothingIsSoldForAnAd) {
  run.InTeam([&] { run.World().CreateEntityByTypeID(saleBooths, ETypeEntity::Goods, middle, Rotation::identity); });
  const auto goods = WaitForDrops();
  EXPECT_THAT(goods, SizeIs(3));
  for (const auto& item : goods) EXPECT_FALSE(item->CanLookAd);
}

// An entry of the table is players;booths;weight. For a party without an entry, all count. Here, the first one then has
// the whole chance.
TEST_F(RoomEvents, ThePartyDecidesHowManyBoothsThereAre) {
  auto& row = const_cast<TGoods_Goods&>(*CDTMgr::Instance().DT_Goods_Goods.GetItemByID(saleBooths));
  row.sArgs = "0;3;10000|2;4;10000|3;2;10000";
  for (const int booths : {3, 4, 2, 3}) {
    const auto sale = Put(saleBooths);
    EXPECT_THAT(WaitForDrops(), SizeIs(booths));
    sale->DisposeAll();
    const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle, Rotation::identity);
    mate->PlayerUinID = LevelRun::uin + int64_t(run.World().GetPlayers().size());
  }
}

TEST_F(RoomEvents, BoothsStandAtEqualDistancesAroundTheMiddle) {
  constexpr FP distance = 2.5_fp;  // m
  auto& row = const_cast<TGoods_Goods&>(*CDTMgr::Instance().DT_Goods_Goods.GetItemByID(saleBooths));
  const std::pair<const char*, int> cases[] = {{"1;4;10000", 4}, {"1;5;10000", 5}, {"1;7;10000", 7}};
  for (const auto& [cell, booths] : cases) {
    row.sArgs = cell;
    const auto sale = run.World().CreateEntityByTypeID(saleBooths, ETypeEntity::Goods, middle, Rotation::identity);
    std::vector<FP> places, expected;
    for (const auto* const booth : run.World().GetEntities<SalesBooth>(ObjectIds::booth))
      places.push_back(booth->Position().x);
    for (int i = 0; i < booths; ++i) expected.push_back(middle.x + (FP(i) - FP(booths - 1) / 2) * distance);
    EXPECT_THAT(places, testing::UnorderedElementsAreArray(expected));
    sale->DisposeAll();
  }
}

// When the hero presses his button at the object behind the booths, the player sees a text, the tips.
TEST_F(RoomEvents, TipsAreHiddenWhenTheHeroLeavesPastTheGoods) {
  const auto sale = Put(saleBooths);
  bool areTipsShown = false;
  const auto step = [&](int button = 0) {
    run.Step(1, button);
    for (const auto& change : run.Take<LMEvent_OnPlalyerOprate>()) {
      if (change.nEntityID == sale->ID) areTipsShown = change.bShow;
    }
  };
  // From the middle, the sale is at (0, 2), and the booths are at (-2.5, 0), (0, 0) and (2.5, 0).
  constexpr TSVector behindTheBooths{1.3_fp, 0, 1.5_fp};
  Hero().SetPosition(middle + behindTheBooths);
  run.LetObjectsNotice(Hero());
  ASSERT_EQ(Hero().OptTarget, sale);
  step(SkillBtns::Interaction);
  step();
  EXPECT_TRUE(areTipsShown);
  // He leaves between the middle booth and the right one. There, the button changes from the sale to the goods.
  run.stick = {1, -1};
  bool hasPassedGoods = false;
  for (int frame = 0; frame < 30; ++frame) {
    step();
    hasPassedGoods |= Hero().OptTarget && Hero().OptTarget != sale;
  }
  EXPECT_TRUE(hasPassedGoods);
  EXPECT_FALSE(areTipsShown);
}

TEST_F(RoomEvents, EachPlayerSeesTheTipsUntilHisHeroLeaves) {
  constexpr int64_t mateUin = 8;
  const auto sale = Put(saleBooths);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle, Rotation::identity);
  mate->PlayerUinID = mateUin;
  std::set<int64_t> readers;  // the accounts of the players who see the tips
  const auto updateReaders = [&] {
    run.Step();
    for (const auto& change : run.Take<LMEvent_OnPlalyerOprate>()) {
      if (change.bShow) {
        readers.insert(change.PlayerUin);
      } else {
        readers.erase(change.PlayerUin);
      }
    }
    return readers;
  };
  const auto leave = [&](Player& player) {
    player.SetPosition(middle - TSVector{0, 0, 3});
    sale->OnPlayerMove(player);
  };
  for (Player* const player : {&Hero(), mate.Get()}) {
    sale->OnPlayerMove(*player);   // he comes near
    sale->TriggerOprate(*player);  // he presses his button
  }
  EXPECT_THAT(updateReaders(), ElementsAre(LevelRun::uin, mateUin));
  leave(Hero());
  EXPECT_THAT(updateReaders(), ElementsAre(mateUin));
  leave(*mate);
  EXPECT_THAT(updateReaders(), IsEmpty());
}

// --- the gong: a hero who accepts its challenge is shut in with monsters

// The game has a single challenge. Its own reward is gold, which monsters also drop.
static void SetRewardOfChallenge(const char* goods) {
  const auto row = CDTMgr::Instance().DT_Event_Custom_Task.RandomItem();
  const_cast<TEvent_Custom_Task&>(*row).sVictoryRewards = goods;
}

TEST_F(RoomEvents, AChallengeShutsTheHeroInUntilItIsWon) {
  SetRewardOfChallenge("2;30103;1;10000");  // a pumpkin soup, for certain
  const auto areDoorsClosed = [&] {
    return std::ranges::all_of(Room().doorList, [](const auto& door) { return door->DoorState == EDoorState::eClose; });
  };
  Room().SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<MonsterChallenge>(gong);
  Press();
  EXPECT_THAT(Room().GetCurRoomMonsters(), IsEmpty());
  EXPECT_FALSE(areDoorsClosed());
  Press();
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(areDoorsClosed());
  const auto monsters = Room().GetCurRoomMonsters();
  ASSERT_THAT(monsters, SizeIs(2));
  for (const auto& monster : monsters) EXPECT_TRUE(Room().IsFree(monster->Position()));  // not in a wall or an object
  for (const auto& monster : monsters) run.Kill(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 4s));
  EXPECT_FALSE(areDoorsClosed());
  run.Step(2);
  EXPECT_TRUE(challenge->IsDisposed());
  EXPECT_THAT(WaitForDroppedIDs(), testing::Contains(items::pumpkinSoup));
}

TEST_F(RoomEvents, AHeroCanAcceptAChallengeWithoutAReward) {
  SetRewardOfChallenge("");
  Room().SetRoomState(ERoomState::ePassed);
  ErrorLog log;
  const auto challenge = Put<MonsterChallenge>(gong);
  Accept();
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  for (const auto& monster : Room().GetCurRoomMonsters()) run.Kill(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return challenge->IsDisposed(); }, 4s));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(RoomEvents, AHeroWhoAcceptsAChallengeFromTheDoorwayIsMovedIntoTheRoom) {
  Room().SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<MonsterChallenge>(gong, {0, 0, -3});
  Hero().SetPosition(middle - TSVector{0, 0, 5});
  ASSERT_FALSE(Room().IsFree(Hero().Position()));
  for (int press = 0; press < 2; ++press) challenge->TriggerOprate(Hero());  // the second one accepts
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(Room().IsFree(Hero().Position()));
}

TEST_F(RoomEvents, AChallengeCannotBeginDuringAFightInAnotherRoom) {
  const Ref<CRoomInstance> start(&Room()), hall = run.Map().GetRoomInsts()[1];
  start->SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<MonsterChallenge>(gong);
  Press();
  ASSERT_EQ(Hero().OptTarget, challenge);
  // A friend has walked into the hall. This hero is fetched there between his two presses.
  ASSERT_TRUE(run.Map().GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));
  EXPECT_FALSE(Hero().OptTarget);
  for (int press = 0; press < 2; ++press) challenge->TriggerOprate(Hero());  // the distance doesn't matter here
  EXPECT_THAT(start->GetCurRoomMonsters(), IsEmpty());
  EXPECT_EQ(run.Map().GetRoomFight().ActiveRoom(), hall.Get());
}

TEST_F(RoomEvents, ARewardBoxDropsItsContentOnce) {
  const auto box = Put(rewardBox);
  const int before = Gold();
  Press(3);
  EXPECT_TRUE(box->IsDisposed());
  run.Step(6s);  // until the gold is with the hero
  EXPECT_EQ(Gold(), before + 20);
}

// --- people of the town, who only deal with friends

struct Guests : RoomEvents {
  void Befriend(const Townsperson& guest, int level = 1) {
    const auto info = Make<TBaseNpcInfo>();
    info->iNpcID = guest.NpcEventID(), info->iLvl = level;
    Hero().BattleData().baseNpcInfos.push_back(info);
  }
};

TEST_F(Guests, AGuestGivesNothingToAPlayerWhoIsNoFriend) {
  const auto guest = Put<Townsperson>(giver);
  Press();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotFriends));
  Befriend(*guest);
  Accept();
  EXPECT_THAT(WaitForDroppedIDs(), ElementsAre(items::pumpkinSoup));
  EXPECT_TRUE(guest->IsDisposed());
}

// A guest with a damaged offer treats even a friend as a stranger.
TEST_F(Guests, AGuestWithADamagedOfferGivesAndTakesNothing) {
  Hero().BattleData().AddGold(100);
  const std::pair<int, const char*> cases[] = {{giver, "2;999;1;10000"}, {seller, "misspelt"}};  // 999: an unknown item
  for (const auto& [id, offer] : cases) {
    constexpr int level = 9;  // of the friendship
    ErrorLog errors;
    const auto guest = Put<Townsperson>(id);
    AddToSampleGame(
        TableRow("Event_Custom", {{"iNpcId", guest->NpcEventID()}, {"iNpcLev", level}, {"sNpcReward", offer}}));
    Befriend(*guest, level);
    Press(3);
    EXPECT_THAT(TakePressReplies(), ElementsAre(NotFriends, NotFriends, NotFriends));
    EXPECT_EQ(std::pair(Gold(), guest->IsDisposed()), std::pair(100, false));
    EXPECT_THAT(errors.Take(), SizeIs(1));
    guest->DisposeAll();
  }
}

TEST_F(Guests, ASellerSellsAsLongAsTheHeroHasThePrice) {
  constexpr int price = 10, sales = 14;  // each sale drops a bit further to the left, and the last ones at the wall
  Befriend(*Put<Townsperson>(seller));
  Hero().BattleData().AddGold(sales * price);
  // Some presses don't buy anything, but take goods that lie there.
  for (int presses = 0; Gold() > 0 && presses < 80; ++presses) Press();
  EXPECT_EQ(Gold(), 0);
  const auto sold = WaitForDrops();
  EXPECT_THAT(sold, SizeIs(sales));
  for (const auto& item : sold) EXPECT_TRUE(Room().IsFree(item->EndPosition));  // none lies behind a wall

  Hero().BattleData().AddGold(price - 1);
  TakePressReplies();
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotEnoughGold));
  EXPECT_EQ(Gold(), price - 1);
}

TEST_F(Guests, APriceDependsOnTheMap) {
  const std::pair<int, int> cases[] = {{1, 10}, {2, 20}};  // the row of this seller has "1;10|2;20|3;20"
  for (const auto& [map, price] : cases) {
    run.Map().CurMapIndex = map;
    const auto guest = Put<Townsperson>(seller);
    Befriend(*guest);
    Hero().BattleData().AddGold(price);
    Accept();
    EXPECT_EQ(Gold(), 0);
    guest->DisposeAll();
  }
}

TEST_F(Guests, ATraderExchangesAWeaponButNotALentOne) {
  Befriend(*Put<Townsperson>(weaponTrader));
  CWeaponComp& arms = *Hero().WeaponComp;
  ASSERT_EQ(arms.GetMainWeaponID(), weapons::blade);
  arms.TmpReplaceWeapon(weapons::laser);  // lends him a laser, as a skill does
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoWeapon));
  EXPECT_EQ(arms.GetMainWeaponID(), weapons::laser);
  arms.TmpResumeWeapon();
  Accept();
  EXPECT_NE(arms.GetMainWeaponID(), weapons::blade);
  EXPECT_THAT(WaitForDroppedIDs(), ElementsAre(weapons::shotgun));  // what this trader gives for a blade
}

TEST_F(Guests, AGunsmithSellsNoPartForALentWeapon) {
  Befriend(*Put<Townsperson>(gunsmith));
  Hero().BattleData().AddGold(100);
  Hero().WeaponComp->TmpReplaceWeapon(weapons::shotgun);
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoWeapon));
  EXPECT_EQ(Gold(), 100);
}

TEST_F(Guests, AGunsmithMissesTheWeaponOfAHeroWithEmptyHands) {
  Befriend(*Put<Townsperson>(gunsmith));
  Hero().BattleData().AddGold(100);
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoPart));  // a blade takes no part
  Hero().WeaponComp->DestroyAllWeapon();
  Accept();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoWeapon));
  EXPECT_EQ(Gold(), 100);
}

TEST_F(Guests, AGunsmithSellsNoSecondPartWhileTheFirstIsOnItsWay) {
  constexpr int price = 20;
  Befriend(*Put<Townsperson>(gunsmith));
  CWeaponComp& arms = *Hero().WeaponComp;
  arms.OnPickWeapon(weapons::pistol);
  Hero().BattleData().AddGold(100);
  Accept();
  Accept();
  EXPECT_FALSE(arms.CurData()->Part->IsInstall);
  EXPECT_THAT(TakePressReplies(), ElementsAre(Modified, PartIsInstalled));
  EXPECT_EQ(Gold(), 100 - price);
  EXPECT_TRUE(run.StepUntil([&] { return arms.CurData()->Part->IsInstall; }, 4s));
}

// --- cages, out of which a player frees a person of the town

struct Cages : RoomEvents {
  Ref<PrisonerCage> PutCage(int prisoner = people::tumeimei) {
    const auto object =
        run.World().CreateEntityByTypeID(ObjectIds::cage, ETypeEntity::Goods, middle + TSVector{0, 0, 2}, {});
    const Ref cage(dynamic_cast<PrisonerCage*>(object.Get()));
    cage->NpcID = prisoner;
    run.Step();
    return cage;
  }
  void ConfirmRelease(PrisonerCage& cage) {  // as the window that asks the player
    EXPECT_TRUE(cage.HandleEvent(*Make<EventOf<MLEvent_ReleaseNPC>>(MLEvent_ReleaseNPC{.ID = cage.ID})));
  }
  int CountPeople() {
    int people = 0;
    run.World().ForEachEntity([&](const BaseEntity& entity) { people += entity.TypeEntity == ETypeEntity::NPC; });
    return people;
  }
};

TEST_F(Cages, ThePlayerCanOpenACageWhenTheRoomIsCleared) {
  PutCage();
  const auto isAskedAfterPress = [&] {  // whether he wants to free the person
    run.ClearEvents();
    Press();
    return !run.Take<LMEvent_OnPlalyerOprate>().empty();
  };
  EXPECT_FALSE(isAskedAfterPress());  // during a fight
  Room().SetRoomState(ERoomState::ePassed);
  EXPECT_TRUE(isAskedAfterPress());
  Room().SetRoomState(ERoomState::eInited);  // this room has no monsters, so no fight is ahead
  EXPECT_TRUE(isAskedAfterPress());
}

// The person comes out 1 s after the player's "yes", and the cage disappears 0.8 s later.
TEST_F(Cages, ACageOpensOnceIfThePlayerIsAskedTwice) {
  const auto cage = PutCage();
  ConfirmRelease(*cage);
  run.Step(500ms);
  ConfirmRelease(*cage);
  run.Step(600ms);
  EXPECT_EQ(CountPeople(), 1);
  run.Step(2s);
  EXPECT_EQ(CountPeople(), 1);
  EXPECT_TRUE(cage->IsDisposed());
}

TEST_F(Cages, ADisposedCageListensToNoEvents) {
  const auto bridge = X2LBridge::InitStaticInstance();  // carries the player's "yes" from the main core
  const auto cage = PutCage(), disposed = PutCage();
  disposed->DisposeAll();
  // DetachListener() tells whether the cage has listened until now.
  EXPECT_TRUE(bridge->DetachListener(EventId::M2L_ReleaseNPC, cage.Get()));
  EXPECT_FALSE(bridge->DetachListener(EventId::M2L_ReleaseNPC, disposed.Get()));
  X2LBridge::ShutdownStaticInstance();
}

// Only this device knows of the player's "yes". So both changes travel with his input, and come back in a frame that
// all devices get.
TEST_F(Cages, InATeamACageWaitsForTheFrameThatAllDevicesGet) {
  const auto cage = PutCage();
  const auto waitForOperation = [&] {  // takes it out of the hero's next input
    Ref<TOprateEntites> operation;
    for (int frame = 0; !operation && frame < FramesOf(1.2s); ++frame) {
      run.Step();
      operation = Hero().BattleData().PopOprateEntity();
    }
    return operation;
  };
  run.InTeam([&] { ConfirmRelease(*cage); });
  const auto appearance = waitForOperation();
  ASSERT_TRUE(appearance);
  EXPECT_EQ(CountPeople(), 0);
  EXPECT_TRUE(cage->bEnableOprate);
  OperateEntity(*appearance);
  EXPECT_EQ(CountPeople(), 1);
  const auto removal = waitForOperation();
  ASSERT_TRUE(removal);
  EXPECT_FALSE(cage->IsDisposed());
  OperateEntity(*removal);
  EXPECT_TRUE(cage->IsDisposed());
}

TEST_F(Cages, InATeamTwoPlayersFreeAPersonOnce) {
  const auto cage = PutCage(), other = PutCage(people::pangda);
  TOprateEntites personComes, emptyCagesDisappear;
  personComes.iTypeID = people::tumeimei;
  emptyCagesDisappear.iTypeID = ObjectIds::cage, emptyCagesDisappear.bAdd = false;
  OperateEntity(personComes);
  OperateEntity(personComes);
  EXPECT_EQ(CountPeople(), 1);
  OperateEntity(emptyCagesDisappear);
  EXPECT_TRUE(cage->IsDisposed());
  EXPECT_FALSE(other->IsDisposed());
}

// Only the captain can free the prisoner of his task, or talk to its person. A friend may have come there first.
TEST_F(Cages, InATeamAFriendWhoCameFirstDoesNotKeepTheCaptainFromThePeopleOfHisTask) {
  const TSVector place = middle + TSVector{0, 0, 1};
  Room().SetRoomState(ERoomState::ePassed);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle + TSVector{1, 0, 0}, Rotation::identity);
  mate->PlayerUinID = LevelRun::uin + 1;
  run.Step();
  for (const auto& [id, type] :
       {std::pair(int(ObjectIds::cage), ETypeEntity::Goods), std::pair(int(people::tumeimei), ETypeEntity::NPC)}) {
    SCOPED_TRACE(id);
    const auto guest = run.World().CreateEntityByTypeID(id, type, place, Rotation::identity);
    run.Step();
    run.LetObjectsNotice(*mate);
    run.LetObjectsNotice(Hero());
    EXPECT_EQ(Hero().OptTarget, guest);

    // The friend's press only takes his own button, until his next step.
    mate->contextButton.Press();
    EXPECT_FALSE(mate->OptTarget);
    Hero().contextButton.ChooseHolder();  // computes again for what his button is, as after each step
    EXPECT_EQ(Hero().OptTarget, guest);
    run.LetObjectsNotice(*mate);
    EXPECT_EQ(mate->OptTarget, guest);

    run.Step();
    run.ClearEvents();
    run.Step(2, SkillBtns::Interaction);
    const auto presses = run.Take<LMEvent_OnPlalyerOprate>();
    ASSERT_THAT(presses, SizeIs(1));
    EXPECT_EQ(std::pair(presses[0].nEntityID, presses[0].PlayerUin), std::pair(guest->ID, LevelRun::uin));
    guest->DisposeAll();
  }
}

}  // namespace
