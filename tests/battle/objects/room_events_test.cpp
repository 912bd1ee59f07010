// The objects in rooms of events: what heroes buy, win and are given there.
#include "battle/objects/room_events.h"

#include "battle/combat/arena.h"
#include "battle/level/room_fight.h"
#include "battle/objects/cage.h"
#include "battle/objects/pickups.h"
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

constexpr int shotgun = 80003;
constexpr int notEnoughGold = 1, notFriends = 2, partIsInstalled = 3, noWeapon = 5,
              modified = 7;  // as RoomEventObject::Reply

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
    const auto made = Room().AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + from));
    run.Step();
    return Ref(dynamic_cast<T*>(made.Get()));
  }
  // Repeats until chance has made the object this event: 10709 becomes 10703 to 10705, and 10704 a later one.
  Ref<CRoomObjGoodEntity10703> PutTurnEvent(int event) {
    for (;;) {
      const auto made = Put<CRoomObjGoodEntity10703>(event < 10706 ? 10709 : 10704);
      if (made->event_Custom_Turn->iMapEntityID == event) return made;
      made->DisposeAll();
    }
  }
  void Press(int times = 1) {  // each time after a step aside
    for (; times > 0; --times) {
      run.stick = {stepDirection = -stepDirection, 0};
      run.Step();
      run.stick = {};
      run.Step();
      run.Step(2, SkillBtns::Interaction);
    }
  }
  std::vector<int> TakePressReplies() {  // what the objects reply to presses
    std::vector<int> codes;
    for (const auto& tip : run.Take<LMEvent_SkillBtnPressTick>()) codes.push_back(tip.errorCode);
    return codes;
  }
  int Gold() { return Hero().BattleData().GetGold().Floor(); }
  void AddKnownNpc(int npc, int level = 1) {
    const auto info = Make<TBaseNpcInfo>();
    info->iNpcID = npc, info->iLvl = level;
    Hero().BattleData().baseNpcInfos.push_back(info);
  }
  std::vector<Ref<CGameObjFoodEntity4001>> WaitForDrops() {  // also items that the hero has taken since
    run.Step(60);
    std::vector<Ref<CGameObjFoodEntity4001>> items;
    for (const auto& bound : run.Take<LMEvent_BindView>()) {
      auto* const item = dynamic_cast<CGameObjFoodEntity4001*>(bound.Entity.Get());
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

TEST_F(RoomEvents, CostTheirPriceAndCanBeUsedOnce) {
  const auto well = PutTurnEvent(10706);
  const auto most = Hero().HPMaxValue();
  Hero().BattleData().AddGold(4);
  Press(2);
  EXPECT_THAT(TakePressReplies(), ElementsAre(notEnoughGold));
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(4, most));
  Hero().BattleData().AddGold(1);
  Press();
  EXPECT_EQ(Gold(), 5);  // the first press only asks
  Press();
  EXPECT_EQ(std::pair(Gold(), Hero().HPMaxValue()), std::pair(0, most + 20));
  Hero().BattleData().AddGold(50);
  Press(3);
  EXPECT_EQ(Gold(), 50);
}

TEST_F(RoomEvents, FillTheirBoothsWithDifferentThings) {
  PutTurnEvent(10703);
  EXPECT_THAT(WaitForDroppedIDs(), UnorderedElementsAre(30101, 30102, 30103));
}

// Their rows have misspelt or unknown goods. This is logged once, when the object is created.
TEST_F(RoomEvents, CostNothingWhenTheyHaveNothingToGive) {
  static TEvent_Custom_Turn row;
  struct Damaged : CRoomObjGoodEntity10703 {
    Damaged() { ClassID = 10703; }
    void OnBindPhysics(int id) override {
      RoomEventObject::OnBindPhysics(id);
      event_Custom_Turn = &row;
    }
  };
  Hero().BattleData().AddGold(100);
  const struct {
    int event;
    const char *awards, *values;
  } cases[] = {{10703, "2;998;1;10000", ""}, {10704, "2;999;1;10000|3;999;1;10000", ""},
               {10705, "2;30101", ""},       {10708, "2;30101;1;0", ""},
               {10706, "", "HPMax 20"},      {10707, "", ""}};
  for (const auto& [event, awards, values] : cases) {
    row = {.iMapEntityID = event, .sAwards = awards, .iPrices = 10, .sValues = values};
    ErrorLog errors;
    const auto made = run.World().CreateEntity<Damaged>(10703, middle + TSVector{0, 0, 2}, Rotation::identity);
    run.Step();
    EXPECT_THAT(errors.Take(), SizeIs(1)) << event;
    Press(3);
    EXPECT_EQ(Gold(), 100) << event;
    EXPECT_THAT(errors.Take(), IsEmpty()) << event;
    made->DisposeAll();
  }
}

// The merchant's window reports only to its own device that the player is done.
TEST_F(RoomEvents, OfMerchantsKeepTheirButtonOnAllDevicesOfATeam) {
  const auto well = PutTurnEvent(10706);
  const auto merchant = Put(10700);
  run.SetTeamBattle();
  merchant->OnDisableOprate({.nEntityID = merchant->ID});
  well->OnDisableOprate({.nEntityID = well->ID});
  EXPECT_TRUE(well->bEnableOprate);
  well->DisposeAll();
  run.SetTeamBattle(false);
  run.ClearEvents();
  run.stick = {1, 0};
  run.Step(2);
  run.stick = {};
  EXPECT_EQ(Hero().OptTarget, merchant);
  run.Step(2, SkillBtns::Interaction);
  EXPECT_THAT(run.Take<LMEvent_OnPlalyerOprate>(), IsEmpty());
}

TEST_F(RoomEvents, SellWithAPriceOrForAnAd) {
  Put(10701);
  const auto sold = WaitForDrops();
  ASSERT_THAT(sold, SizeIs(3));
  for (const auto& item : sold) {
    EXPECT_EQ(std::pair(item->dropData->ItemId, item->dropData->SalePrice), std::pair(30101, 20));
    const bool leftmost = item == sold[1];  // the first lies in the middle
    EXPECT_EQ(item->CanLookAd, leftmost);
  }
}

TEST_F(RoomEvents, SellAsMuchToAPartyOfAnySize) {
  for (int64_t players = 1; players <= 4; ++players) {
    SCOPED_TRACE(players);
    const auto booths = Put(10701);
    EXPECT_THAT(WaitForDrops(), SizeIs(3));
    booths->DisposeAll();
    run.World().CreateEntity<Player>(1001, middle, Rotation::identity)->PlayerUinID = 7 + players;
  }
}

TEST_F(RoomEvents, HideTheirTipsWhenTheHeroLeaves) {
  const auto booths = Put(10701);
  bool tells = false;
  const auto step = [&](int button = 0) {
    run.Step(1, button);
    for (const auto& tip : run.Take<LMEvent_OnPlalyerOprate>()) {
      if (tip.nEntityID == booths->ID) tells = tip.bShow;
    }
  };
  Hero().SetPosition(middle + TSVector{1.3_fp, 0, 1.5_fp});
  run.stick = {1, -1};
  step();
  ASSERT_EQ(Hero().OptTarget, booths);
  run.stick = {};
  step(1);
  step();
  EXPECT_TRUE(tells);
  run.stick = {1, -1};
  bool passesGoods = false;  // which have his button from his next step on
  for (int frame = 0; frame < 30; ++frame) {
    step();
    passesGoods |= Hero().OptTarget && Hero().OptTarget != booths;
  }
  EXPECT_TRUE(passesGoods);
  EXPECT_FALSE(tells);
}

TEST_F(RoomEvents, ShowTheirTipsToEachHeroUntilHeLeaves) {
  const auto booths = Put(10701);
  const auto mate = run.World().CreateEntity<Player>(1001, middle, Rotation::identity);
  mate->PlayerUinID = 8;
  std::set<int64_t> readers;
  const auto look = [&] {
    for (const auto& tip : run.Take<LMEvent_OnPlalyerOprate>()) {
      tip.bShow ? void(readers.insert(tip.PlayerUin)) : void(readers.erase(tip.PlayerUin));
    }
  };
  for (Player* const player : {&Hero(), mate.Get()}) {
    booths->OnPlayerMove(*player);
    booths->TriggerOprate(*player);
  }
  run.Step();
  look();
  EXPECT_THAT(readers, SizeIs(2));
  for (Player* const player : {&Hero(), mate.Get()}) {
    player->SetPosition(middle - TSVector{0, 0, 3});
    booths->OnPlayerMove(*player);
  }
  run.Step();
  look();
  EXPECT_THAT(readers, IsEmpty());
}

TEST_F(RoomEvents, OfAChallengeShutTheHeroInUntilItIsWon) {
  Room().SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<CRoomObjGoodEntity10705>(10705);
  Press();
  EXPECT_THAT(Room().GetCurRoomMonsters(), IsEmpty());
  Press();
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  const auto monsters = Room().GetCurRoomMonsters();
  ASSERT_THAT(monsters, SizeIs(2));
  for (const auto& monster : monsters) EXPECT_TRUE(Room().IsFree(monster->Position()));
  EXPECT_TRUE(Room().IsFree(Hero().Position()));
  for (const auto& monster : monsters) run.Kill(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return Room().RoomState() == ERoomState::ePassed; }, 60));
  run.Step(2);
  EXPECT_TRUE(challenge->IsDisposed());
}

TEST_F(RoomEvents, OfAChallengeMoveAHeroInTheDoorwayIntoTheRoom) {
  Room().SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<CRoomObjGoodEntity10705>(10705, {0, 0, -3});
  Hero().SetPosition(middle - TSVector{0, 0, 5});
  for (int press = 0; press < 2; ++press) challenge->TriggerOprate(Hero());
  EXPECT_EQ(Room().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(Room().IsFree(Hero().Position()));
}

TEST_F(RoomEvents, OfAChallengeWaitWhileAnotherRoomFights) {
  const Ref<CRoomInstance> start(&Room()), hall = run.Map().GetRoomInsts()[1];
  start->SetRoomState(ERoomState::ePassed);
  const auto challenge = Put<CRoomObjGoodEntity10705>(10705);
  Press();
  ASSERT_EQ(Hero().OptTarget, challenge);
  ASSERT_TRUE(run.Map().GetRoomFight().Begin(*hall, hall->GetRoomCenterWorldPos()));  // a mate has walked in
  EXPECT_FALSE(Hero().OptTarget);
  for (int press = 0; press < 2; ++press) challenge->TriggerOprate(Hero());
  EXPECT_THAT(start->GetCurRoomMonsters(), IsEmpty());
  EXPECT_EQ(run.Map().GetRoomFight().ActiveRoom(), hall.Get());
}

TEST_F(RoomEvents, OfBoxesDropTheirContentOnce) {
  const auto box = Put(10800);
  const int before = Gold();
  Press(3);
  EXPECT_TRUE(box->IsDisposed());
  run.Step(60);
  EXPECT_GE(Gold(), before + 20);
}

// The guest 10722 is the person 2002, and so on. Guests only deal with players who know them.
struct Guests : RoomEvents {};

TEST_F(Guests, GiveNothingToStrangers) {
  const auto guest = Put(10724);
  Press();
  EXPECT_THAT(TakePressReplies(), ElementsAre(notFriends));
  AddKnownNpc(2004);
  Press(2);
  EXPECT_THAT(WaitForDroppedIDs(), ElementsAre(30103));
  EXPECT_TRUE(guest->IsDisposed());
}

TEST_F(Guests, WithAnUnreadableOfferGiveNothing) {
  Hero().BattleData().AddGold(100);
  for (const int id : {10724, 10725}) {
    AddKnownNpc(id - 8720, 9);  // the rows for level 9 are damaged
    ErrorLog errors;
    const auto guest = Put(id);
    Press(3);
    EXPECT_THAT(TakePressReplies(), ElementsAre(notFriends, notFriends, notFriends));
    EXPECT_EQ(std::pair(Gold(), guest->IsDisposed()), std::pair(100, false));
    EXPECT_THAT(errors.Take(), SizeIs(1));
    guest->DisposeAll();
  }
}

TEST_F(Guests, SellAnyNumberOfTimesAndDropNothingBehindTheWall) {
  AddKnownNpc(2005);
  Put(10725);
  Hero().BattleData().AddGold(10);
  Press(2);
  EXPECT_THAT(TakePressReplies(), ElementsAre(notEnoughGold));  // he has just the price, and would have to keep a coin
  Hero().BattleData().AddGold(141);
  for (int presses = 0; Gold() > 11 && presses < 80; ++presses) Press();  // some presses take goods that he bought
  EXPECT_EQ(Gold(), 11);
  const auto sold = WaitForDrops();
  EXPECT_THAT(sold, SizeIs(14));
  for (const auto& item : sold) EXPECT_TRUE(Room().IsFree(item->EndPosition));
}

TEST_F(Guests, ExchangeAWeaponButNotALentOne) {
  AddKnownNpc(2002);
  Put(10722);
  const int before = Hero().WeaponComp->GetMainWeaponID();
  Hero().WeaponComp->TmpReplaceWeapon(shotgun);  // a skill lends it to him
  Press(2);                                      // the first press only shows the offer
  EXPECT_THAT(TakePressReplies(), ElementsAre(noWeapon));
  EXPECT_EQ(Hero().WeaponComp->GetMainWeaponID(), shotgun);
  Hero().WeaponComp->TmpResumeWeapon();
  Press(2);
  EXPECT_NE(Hero().WeaponComp->GetMainWeaponID(), before);
}

TEST_F(Guests, SellNoSecondPartWhileOneIsOnItsWay) {
  AddKnownNpc(2006);
  Put(10726);
  CWeaponComp& arms = *Hero().WeaponComp;
  arms.OnPickWeapon(80001, {.createPos = middle});
  Hero().BattleData().AddGold(100);
  arms.TmpReplaceWeapon(shotgun);  // a skill lends it to him
  Press(2);
  arms.TmpResumeWeapon();
  Press(4);
  EXPECT_THAT(TakePressReplies(), ElementsAre(noWeapon, modified, partIsInstalled));
  EXPECT_EQ(Gold(), 80);
  run.Step(60);
  EXPECT_TRUE(arms.CurData()->Part->IsInstall);
}

struct Cages : RoomEvents {
  static constexpr int prisoner = 2001;
  Ref<CRoomObjGoodEntity10900> PutCage() {
    const auto made = run.World().CreateEntityByTypeID(10900, ETypeEntity::Goods, middle + TSVector{0, 0, 2}, {});
    const Ref cage(dynamic_cast<CRoomObjGoodEntity10900*>(made.Get()));
    cage->NpcID = prisoner;
    run.Step();
    return cage;
  }
  void ConfirmRelease(CRoomObjGoodEntity10900& cage) {
    EXPECT_TRUE(cage.HandleEvent(*Make<EventOf<MLEvent_ReleaseNPC>>(MLEvent_ReleaseNPC{.ID = cage.ID})));
  }
  int CountPeople() {
    int people = 0;
    run.World().ForEachEntity([&](const BaseEntity& entity) { people += entity.TypeEntity == ETypeEntity::NPC; });
    return people;
  }
};

TEST_F(Cages, OpenOnceWhenTheRoomIsCleared) {
  const auto cage = PutCage();
  run.ClearEvents();
  Press();
  EXPECT_THAT(run.Take<LMEvent_OnPlalyerOprate>(), IsEmpty());
  for (const auto peace : {ERoomState::eInited, ERoomState::ePassed}) {  // a room without monsters, and after a fight
    Room().SetRoomState(peace);
    Press();
    EXPECT_THAT(run.Take<LMEvent_OnPlalyerOprate>(), testing::Not(IsEmpty()));
  }
  ConfirmRelease(*cage);
  run.Step(8);
  ConfirmRelease(*cage);
  run.Step(10);
  EXPECT_EQ(CountPeople(), 1);
  run.Step(30);
  EXPECT_EQ(CountPeople(), 1);
  EXPECT_TRUE(cage->IsDisposed());
}

TEST_F(Cages, DetachFromAllTheirEventsWhenTheyAreDisposed) {
  const auto bridge = X2LBridge::InitStaticInstance();
  const auto cage = PutCage();
  cage->DisposeAll();
  for (const auto key : {EventId::M2L_ReleaseNPC, EventId::M2L_DisableOprate, EventId::M2L_TransmitData}) {
    EXPECT_FALSE(bridge->DetachListener(key, cage.Get())) << int(key);
  }
  X2LBridge::ShutdownStaticInstance();
}

TEST_F(Cages, OfATeamOpenOnAllDevicesInTheSameFrame) {
  const auto cage = PutCage(), other = PutCage();
  other->NpcID = 2002;
  run.SetTeamBattle();
  ConfirmRelease(*cage);
  run.Step(40);
  run.SetTeamBattle(false);
  EXPECT_EQ(std::pair(CountPeople(), bool(cage->bEnableOprate)), std::pair(0, true));
  TOprateEntites comes;
  comes.iTypeID = prisoner;
  OperateEntity(comes);
  OperateEntity(comes);
  EXPECT_EQ(CountPeople(), 1);
  TOprateEntites goes;
  goes.iTypeID = 10900, goes.bAdd = false;
  OperateEntity(goes);
  EXPECT_TRUE(cage->IsDisposed());
  EXPECT_FALSE(other->IsDisposed());
}

}  // namespace
