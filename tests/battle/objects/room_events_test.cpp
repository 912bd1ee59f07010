// The objects in rooms of events: what heroes buy, win and are given there.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 1.95 s are 30.
#include "battle/objects/room_events.h"

#include "battle/combat/arena.h"
#include "battle/level/room_fight.h"
#include "battle/objects/cage.h"
#include "battle/objects/challenge.h"
#include "battle/objects/pickups.h"
#include "battle/objects/random_events.h"
#include "battle/objects/traders.h"
#include "battle/town/people.h"
#include "battle/world/battle_data.h"
#include "config/tables/events.h"
#include "proto/frame_sync.h"
#include "proto/npc.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

using enum OfferingObject::PressReply;

// --- ids of room objects
constexpr int merchant = 10700, saleBooths = 10701, challenge = 10705, rewardBox = 10800;  // the challenge is a gong
constexpr int booths = 10703, wheel = 10704, weapons = 10705, well = 10706, shrine = 10707,
              parcel = 10708;                                                         // what a random event becomes
constexpr int weaponTrader = 10722, giver = 10724, seller = 10725, gunsmith = 10726;  // people of the town

// --- other ids
constexpr int heroID = 1001;
constexpr int pistol = 80001, lentGun = 80003;             // weapons
constexpr int bread = 30101, apple = 30102, gift = 30103;  // items
constexpr int damagedLevel = 9;                            // of a friendship

// For friends of level 9, the offers of these two people have an unknown item, and a text that can't be read.
constexpr const char* rows = R"(
[Event_Custom]
iID  iNpcId  iNpcLev  sNpcReward
91   2004    9        2;999;1;10000
92   2005    9        misspelt
)";

struct RoomEvents : ArenaTest {
  RoomEvents() : ArenaTest(rows) {}
  CRoomInstance& Room() { return *run.Map().GetCurRoomInstance(); }
  template <class T = RoomEventObject>
  Ref<T> Put(int id, TSVector from = {0, 0, 2}) {
    const auto object = Room().AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + from));
    run.Step();
    return Ref(dynamic_cast<T*>(object.Get()));
  }
  // Creates a random event, again and again until it has become this one by chance.
  Ref<RandomEvent> PutRandomEvent(int event) {
    constexpr int becomesBoothsWheelOrWeapons = 10709, becomesWellShrineOrParcel = 10704;
    for (;;) {
      const auto object = Put<RandomEvent>(event < well ? becomesBoothsWheelOrWeapons : becomesWellShrineOrParcel);
      if (object->event_Custom_Turn->iMapEntityID == event) return object;
      object->DisposeAll();
    }
  }
  // The hero presses his context button, each time after a step aside. Most objects take two presses: after the first
  // one, the player sees the offer.
  void Press(int times = 1) {
    for (; times > 0; --times) {
      run.stick = {stepDirection = -stepDirection, 0};
      run.Step();
      run.stick = {};
      run.Step();
      run.Step(2, SkillBtns::Interaction);
    }
  }
  std::vector<int> TakePressReplies() {  // what the player has read since the last call, each a PressReply
    std::vector<int> codes;
    for (const auto& tip : run.Take<LMEvent_SkillBtnPressTick>()) codes.push_back(tip.errorCode);
    return codes;
  }
  int Gold() { return Hero().BattleData().GetGold().Floor(); }
  void Befriend(int person, int level = 1) {  // person: the id of his room object
    const auto info = Make<TBaseNpcInfo>();
    info->iNpcID = person - 10721 + 2001, info->iLvl = level;  // as Townsperson::NpcEventID()
    Hero().BattleData().baseNpcInfos.push_back(info);
  }
  std::vector<Ref<ItemPickup>> WaitForDrops() {  // also items that the hero has taken since
    run.Step(3.9s);
    std::vector<Ref<ItemPickup>> items;
    for (const auto& bound : run.Take<LMEvent_BindView>()) {
      auto* const item = dynamic_cast<ItemPickup*>(bound.Entity.Get());
      if (item) items.push_back(Ref(item));
    }
    return items;
  }
  std::vector<int> WaitForDroppedIDs() {
    std::vector<int> ids;
    for (const auto& item : WaitForDrops()) ids.push_back(item->dropData->ItemId);
    return ids;
  }
  int stepDirection = 1;
};

TEST_F(RoomEvents, AWellGivesHPForItsPriceOnce) {
  constexpr int price = 5, hp = 20;
  PutRandomEvent(well);
  const auto maxHP = Hero().HPMaxValue();
  Hero().BattleData().AddGold(price - 1);
  Press(2);
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotEnoughGold));
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(price - 1, maxHP));
  Hero().BattleData().AddGold(1);
  Press();
  EXPECT_EQ(Gold(), price);  // the player has only seen the offer
  Press();
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(0, maxHP + hp));
  Hero().BattleData().AddGold(50);
  Press(3);
  EXPECT_EQ(Gold(), 50);
}

TEST_F(RoomEvents, EachBoothHasAnotherThing) {
  PutRandomEvent(booths);
  EXPECT_THAT(WaitForDroppedIDs(), UnorderedElementsAre(bread, apple, gift));
}

// This is logged once, when the object is created.
TEST_F(RoomEvents, AnEventWithDamagedDataCostsNothing) {
  static TEvent_Custom_Turn row;
  struct Damaged : RandomEvent {
    Damaged() { ClassID = booths; }  // so that it is ticked
    Row<TEvent_Custom_Turn> DrawEvent() const override { return &row; }
  };
  Hero().BattleData().AddGold(100);
  const struct {
    int event;
    const char *awards, *values;
  } cases[] = {{booths, "2;998;1;10000", ""},               // unknown items
               {wheel, "2;999;1;10000|3;999;1;10000", ""},  // also unknown
               {weapons, "2;30101", ""},                    // no count and no weight
               {parcel, "2;30101;1;0", ""},                 // a weight of 0
               {well, "", "HPMax 20"},                      // has to be "HPMax + 20"
               {shrine, "", ""}};
  for (const auto& [event, awards, values] : cases) {
    row = {.iMapEntityID = event, .sAwards = awards, .iPrices = 10, .sValues = values};
    ErrorLog errors;
    const auto object = run.World().CreateEntity<Damaged>(booths, middle + TSVector{0, 0, 2}, Rotation::identity);
    run.Step();
    EXPECT_THAT(errors.Take(), SizeIs(1)) << event;
    Press(3);
    EXPECT_EQ(Gold(), 100) << event;
    EXPECT_THAT(errors.Take(), IsEmpty()) << event;
    object->DisposeAll();
  }
}

// The merchant's window tells only its own device that the player is done. On the others, heroes still get the button.
TEST_F(RoomEvents, InATeamAHeroKeepsTheMerchantsButtonAfterHisChoice) {
  const auto trader = Put(merchant);
  const auto chooseOffer = [&] {  // as the merchant's window does
    trader->HandleEvent(*Make<EventOf<MLEvent_DisableOprate>>(MLEvent_DisableOprate{.nEntityID = trader->ID}));
  };
  run.SetTeamBattle();
  chooseOffer();
  run.SetTeamBattle(false);
  run.ClearEvents();
  run.stick = {1, 0};
  run.Step(2);
  run.stick = {};
  EXPECT_EQ(Hero().OptTarget, trader);
  run.Step(2, SkillBtns::Interaction);
  EXPECT_THAT(run.Take<LMEvent_OnPlalyerOprate>(), IsEmpty());  // no window opens

  chooseOffer();  // as a player who is alone
  EXPECT_FALSE(trader->bEnableOprate);
}

TEST_F(RoomEvents, TheThingOnTheLeftmostBoothIsAlsoSoldForAnAd) {
  constexpr int price = 20;
  Put(saleBooths);
  const auto goods = WaitForDrops();
  ASSERT_THAT(goods, SizeIs(3));
  for (const auto& item : goods) {
    EXPECT_EQ(std::pair(item->dropData->ItemId, item->dropData->SalePrice), std::pair(bread, price));
    const bool isLeftmost = item == goods[1];  // the first one lies in the middle
    EXPECT_EQ(item->CanLookAd, isLeftmost);
  }
}

TEST_F(RoomEvents, APartyOfAnySizeFindsThreeBooths) {
  for (int64_t players = 1; players <= 4; ++players) {
    SCOPED_TRACE(players);
    const auto sale = Put(saleBooths);
    EXPECT_THAT(WaitForDrops(), SizeIs(3));
    sale->DisposeAll();
    run.World().CreateEntity<Player>(heroID, middle, Rotation::identity)->PlayerUinID = LevelRun::uin + players;
  }
}

TEST_F(RoomEvents, TipsAreHiddenWhenTheHeroLeaves) {
  const auto sale = Put(saleBooths);
  bool areTipsShown = false;
  const auto step = [&](int button = 0) {
    run.Step(1, button);
    for (const auto& change : run.Take<LMEvent_OnPlalyerOprate>()) {
      if (change.nEntityID == sale->ID) areTipsShown = change.bShow;
    }
  };
  Hero().SetPosition(middle + TSVector{1.3_fp, 0, 1.5_fp});
  run.stick = {1, -1};
  step();
  ASSERT_EQ(Hero().OptTarget, sale);
  run.stick = {};
  step(SkillBtns::Interaction);
  step();
  EXPECT_TRUE(areTipsShown);
  // He walks away past the goods, which get his button.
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
  const auto sale = Put(saleBooths);
  const auto mate = run.World().CreateEntity<Player>(heroID, middle, Rotation::identity);
  mate->PlayerUinID = 8;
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
  };
  for (Player* const player : {&Hero(), mate.Get()}) {
    sale->OnPlayerMove(*player);
    sale->TriggerOprate(*player);
  }
  updateReaders();
  EXPECT_THAT(readers, SizeIs(2));
  for (Player* const player : {&Hero(), mate.Get()}) {
    player->SetPosition(middle - TSVector{0, 0, 3});
    sale->OnPlayerMove(*player);
  }
  updateReaders();
  EXPECT_THAT(readers, IsEmpty());
}

TEST_F(RoomEvents, AChallengeShutsTheHeroInUntilItIsWon) {
  Room().SetRoomState(ERoomState::ePassed);
  const auto gong = Put<MonsterChallenge>(challenge);
  Press();
  EXPECT_THAT(Room().GetCurRoomMonsters(), IsEmpty());
  Press();
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  const auto monsters = Room().GetCurRoomMonsters();
  ASSERT_THAT(monsters, SizeIs(2));
  for (const auto& monster : monsters) EXPECT_TRUE(Room().IsFree(monster->Position()));
  EXPECT_TRUE(Room().IsFree(Hero().Position()));
  for (const auto& monster : monsters) run.Kill(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 3.9s));
  run.Step(2);
  EXPECT_TRUE(gong->IsDisposed());
}

TEST_F(RoomEvents, AHeroWhoAcceptsAChallengeFromTheDoorwayIsMovedIntoTheRoom) {
  Room().SetRoomState(ERoomState::ePassed);
  const auto gong = Put<MonsterChallenge>(challenge, {0, 0, -3});
  Hero().SetPosition(middle - TSVector{0, 0, 5});
  for (int press = 0; press < 2; ++press) gong->TriggerOprate(Hero());
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(Room().IsFree(Hero().Position()));
}

TEST_F(RoomEvents, AChallengeCannotBeginDuringAFightInAnotherRoom) {
  const Ref<CRoomInstance> start(&Room()), hall = run.Map().GetRoomInsts()[1];
  start->SetRoomState(ERoomState::ePassed);
  const auto gong = Put<MonsterChallenge>(challenge);
  Press();
  ASSERT_EQ(Hero().OptTarget, gong);
  // A friend has walked into the hall. This hero is fetched there between his two presses.
  ASSERT_TRUE(run.Map().GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));
  EXPECT_FALSE(Hero().OptTarget);
  for (int press = 0; press < 2; ++press) gong->TriggerOprate(Hero());
  EXPECT_THAT(start->GetCurRoomMonsters(), IsEmpty());
  EXPECT_EQ(run.Map().GetRoomFight().ActiveRoom(), hall.Get());
}

TEST_F(RoomEvents, ARewardBoxDropsItsContentOnce) {
  const auto box = Put(rewardBox);
  const int before = Gold();
  Press(3);
  EXPECT_TRUE(box->IsDisposed());
  run.Step(3.9s);  // until the gold is with the hero
  EXPECT_GE(Gold(), before + 20);
}

// People of the town, who only deal with friends.
struct Guests : RoomEvents {};

TEST_F(Guests, AGuestGivesNothingToAPlayerWhoIsNoFriend) {
  const auto guest = Put(giver);
  Press();
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotFriends));
  Befriend(giver);
  Press(2);
  EXPECT_THAT(WaitForDroppedIDs(), ElementsAre(gift));
  EXPECT_TRUE(guest->IsDisposed());
}

TEST_F(Guests, AGuestWithADamagedOfferGivesAndTakesNothing) {
  Hero().BattleData().AddGold(100);
  for (const int person : {giver, seller}) {
    Befriend(person, damagedLevel);
    ErrorLog errors;
    const auto guest = Put(person);
    Press(3);
    EXPECT_THAT(TakePressReplies(), ElementsAre(NotFriends, NotFriends, NotFriends));
    EXPECT_EQ(std::pair(Gold(), guest->IsDisposed()), std::pair(100, false));
    EXPECT_THAT(errors.Take(), SizeIs(1));
    guest->DisposeAll();
  }
}

TEST_F(Guests, ASellerSellsAsLongAsTheHeroHasMoreThanThePrice) {
  constexpr int price = 10, sales = 14;
  Befriend(seller);
  Put(seller);
  Hero().BattleData().AddGold(price);
  Press(2);
  EXPECT_THAT(TakePressReplies(), ElementsAre(NotEnoughGold));
  Hero().BattleData().AddGold(sales * price + 1);
  // Some presses don't buy anything, but take goods that lie there.
  for (int presses = 0; Gold() > price + 1 && presses < 80; ++presses) Press();
  EXPECT_EQ(Gold(), price + 1);
  const auto sold = WaitForDrops();
  EXPECT_THAT(sold, SizeIs(sales));
  for (const auto& item : sold) EXPECT_TRUE(Room().IsFree(item->EndPosition));  // none lies behind a wall
}

TEST_F(Guests, ATraderExchangesAWeaponButNotALentOne) {
  Befriend(weaponTrader);
  Put(weaponTrader);
  const int ownWeapon = Hero().WeaponComp->GetMainWeaponID();
  Hero().WeaponComp->TmpReplaceWeapon(lentGun);  // by a skill
  Press(2);
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoWeapon));
  EXPECT_EQ(Hero().WeaponComp->GetMainWeaponID(), lentGun);
  Hero().WeaponComp->TmpResumeWeapon();
  Press(2);
  EXPECT_NE(Hero().WeaponComp->GetMainWeaponID(), ownWeapon);
}

TEST_F(Guests, AGunsmithSellsNoSecondPartWhileTheFirstIsOnItsWay) {
  constexpr int price = 20;
  Befriend(gunsmith);
  Put(gunsmith);
  CWeaponComp& arms = *Hero().WeaponComp;
  arms.OnPickWeapon(pistol, {.createPos = middle});
  Hero().BattleData().AddGold(100);
  // No part for a weapon that a skill lends to the hero.
  arms.TmpReplaceWeapon(lentGun);
  Press(2);
  arms.TmpResumeWeapon();
  // Two presses buy a part for his own weapon, and two more ask for another one.
  Press(4);
  EXPECT_THAT(TakePressReplies(), ElementsAre(NoWeapon, Modified, PartIsInstalled));
  EXPECT_EQ(Gold(), 100 - price);
  run.Step(3.9s);
  EXPECT_TRUE(arms.CurData()->Part->IsInstall);
}

struct Cages : RoomEvents {
  static constexpr int prisoner = 2001;
  Ref<PrisonerCage> PutCage() {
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

TEST_F(Cages, ACageOpensOnceWhenTheRoomIsCleared) {
  const auto cage = PutCage();
  const auto asksPlayer = [&] {
    run.ClearEvents();
    Press();
    return !run.Take<LMEvent_OnPlalyerOprate>().empty();
  };
  EXPECT_FALSE(asksPlayer());                                            // during a fight
  for (const auto state : {ERoomState::eInited, ERoomState::ePassed}) {  // a room without monsters, and after a fight
    Room().SetRoomState(state);
    EXPECT_TRUE(asksPlayer());
  }
  // The person comes out 1 s after the player's "yes", and the cage disappears 0.8 s later.
  ConfirmRelease(*cage);
  run.Step(500ms);
  ConfirmRelease(*cage);
  run.Step(600ms);
  EXPECT_EQ(CountPeople(), 1);
  run.Step(1.95s);
  EXPECT_EQ(CountPeople(), 1);
  EXPECT_TRUE(cage->IsDisposed());
}

TEST_F(Cages, ADisposedCageListensToNoEvents) {
  const auto bridge = X2LBridge::InitStaticInstance();
  const auto cage = PutCage();
  cage->DisposeAll();
  EXPECT_FALSE(bridge->DetachListener(EventId::M2L_ReleaseNPC, cage.Get()));
  X2LBridge::ShutdownStaticInstance();
}

TEST_F(Cages, InATeamACageWaitsForTheFrameThatAllDevicesGet) {
  const auto cage = PutCage(), other = PutCage();
  other->NpcID = 2002;
  run.SetTeamBattle();
  ConfirmRelease(*cage);
  run.Step(2.6s);
  run.SetTeamBattle(false);
  EXPECT_EQ(std::pair(CountPeople(), bool(cage->bEnableOprate)), std::pair(0, true));  // nothing has happened yet

  // Two players have freed the person.
  TOprateEntites personComes;
  personComes.iTypeID = prisoner;
  OperateEntity(personComes);
  OperateEntity(personComes);
  EXPECT_EQ(CountPeople(), 1);

  // Only the empty cage disappears.
  TOprateEntites cageDisappears;
  cageDisappears.iTypeID = ObjectIds::cage, cageDisappears.bAdd = false;
  OperateEntity(cageDisappears);
  EXPECT_TRUE(cage->IsDisposed());
  EXPECT_FALSE(other->IsDisposed());
}

}  // namespace
