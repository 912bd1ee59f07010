// The ranch in the town, with a lobby server.
#include "app/lobby/ranch.h"

#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "battle/entity/player.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "lobby/ranch/animal_manager.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "platform/local_random.h"
#include "proto/zone.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"
#include "view/model_mask.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;

namespace {

enum {
  egg = 60001,
  hay = 21002,
  dung = 204,
  wheat = 30201,
  bread = 30101,
  timber = 30202,
  hen = 1,
  goat = 2,
  lamb = 11
};
constexpr int64_t own = 77, ming = 88, hua = 99;  // accounts: the player, and two friends

struct RanchTest : LobbyTest {
  Ranch& RanchData(int64_t uin) { return server.Account(uin).GetData<Ranch>(); }
  static Ranch::Animal Animal(int slot, int kind, int stage = 0) {
    return {.slot = slot, .kind = kind, .stage = stage, .hasEaten = stage == EN_ANIMAL_STATUS_GROWN};
  }
  void GoToTown() {
    module.SendQueryPastureInfoReq();
    player.EnterTown();
    RunSeconds(1);
  }
  void OpenWindow() {
    WareHouse_Module::GetModule().SendStoreQueryReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(2);
  }
  void Visit(int64_t host) {
    const auto friendship = Make<TFriendAccountID>();
    friendship->uUin = host;
    FriendVisit_Module::GetModule().SendReqVisitFriend(friendship);
    RunSeconds(0.5);
  }
  // The animals that the scene shows, by kind and slot: "1 2" is a hen in slot 2.
  static std::vector<std::string> ShownAnimals() {
    std::vector<std::string> seen;
    for (const RL_Lobby_Animal* const animal : Node::Find("Rangeland")->GetAllBelow<RL_Lobby_Animal>())
      seen.push_back(Format("{0} {1}", animal->Slot().iAnimalID, animal->Slot().iSlotID));
    return seen;
  }
  static int CountDroppings() {  // that the scene shows
    return int(std::ranges::count_if(Node::Find("Rangeland")->Children(), [](const auto& thing) {
      return thing->name.starts_with("BianBian") && thing->IsActive();
    }));
  }
  static std::string Sign() { return Node::Find("Rangeland/sign/textAnimalValue")->Require<TextMesh>().text; }

  Rangeland_Module& module = Rangeland_Module::GetModule();
};

}  // namespace

TEST_F(RanchTest, ShowsTheAnimalsAndDroppingsThatTheServerLists) {
  RanchData(own) = {.level = 2, .droppings = 1000, .animals = {Animal(1, hen), Animal(2, goat)}};
  player.EnterTown();
  RunSeconds(1);
  EXPECT_THAT(ShownAnimals(), IsEmpty());  // the client hasn't requested the ranch yet
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1", "2 2"));
  EXPECT_EQ(Sign(), "(2/4)");                                                   // two animals, with room for four
  EXPECT_EQ(CountDroppings(), 30);                                              // the scene never shows more
  RanchData(own).animals = {Animal(2, goat), Animal(3, 999), Animal(4, lamb)};  // the tables don't know 999
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("2 2", "999 3", "11 4"));
  EXPECT_EQ(Node::Find("Rangeland")->GetAllBelow<ModelMask>().size(), 2u);
  EXPECT_THAT(TakeFailures(), IsEmpty());
  for (int run = 0; run < 3; ++run) {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    GoToTown();
    EXPECT_THAT(ShownAnimals(), ElementsAre("2 2", "999 3", "11 4"));
    EXPECT_EQ(CountDroppings(), 30);
  }
}

TEST_F(RanchTest, RequestsAnAnimalOnceWhenItsNextStageIsDue) {
  RanchData(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  const auto animal = [this] { return module.GetAnimalSlotBySlotID(1); };
  EXPECT_TRUE(animal()->bIsAte);
  RunSeconds(17);
  EXPECT_EQ(animal()->iAnimalStatus, EN_ANIMAL_STATUS_SMALL);
  RunSeconds(3);
  EXPECT_EQ(animal()->iAnimalStatus, EN_ANIMAL_STATUS_MID);
  EXPECT_FALSE(animal()->bIsAte);  // the store is empty
  int asked = 0;
  server.On(E_MSG_ID_PASTURE_QUERY_ONE, [&](LobbyClient& client, const TMsgReqPastureQueryOne&) {
    ++asked;
    client.Refuse(E_MSG_ID_PASTURE_QUERY_ONE, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  RunSeconds(50);
  EXPECT_EQ(asked, 0);  // a hungry animal doesn't grow
  RanchData(own).fodder = 2;
  module.SendQueryPastureInfoReq();
  RunSeconds(100);
  EXPECT_EQ(asked, 1);
}

TEST_F(RanchTest, RequestsAnAnimalAgainFiveMinutesAfterARefusal) {
  RanchData(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  server.RefuseNext(E_MSG_ID_PASTURE_QUERY_ONE, E_SVR_RET_DCACHE_SYS_ERROR);
  RunSeconds(300);
  EXPECT_EQ(module.GetAnimalSlotBySlotID(1)->iAnimalStatus, EN_ANIMAL_STATUS_SMALL);
  RunSeconds(25);
  EXPECT_EQ(module.GetAnimalSlotBySlotID(1)->iAnimalStatus, EN_ANIMAL_STATUS_MID);
}

TEST_F(RanchTest, RequestsAnAnimalAgainWhenTheReplyWasLost) {
  RanchData(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  server.DamageNextReply(E_MSG_ID_PASTURE_QUERY_ONE);
  RunSeconds(35);
  EXPECT_EQ(module.GetAnimalSlotBySlotID(1)->iAnimalStatus, EN_ANIMAL_STATUS_MID);
}

// Otherwise a reaped animal would be shown until the next login, and a new one would be missing.
TEST_F(RanchTest, ShowsAChangeWhoseReplyWasUnreadable) {
  RanchData(own) = {.droppings = 2, .animals = {Animal(5, hen, EN_ANIMAL_STATUS_GROWN)}};
  server.Account(own).store[egg] = 1;
  GoToTown();
  server.DamageNextReply(E_MSG_ID_PASTURE_REAP);
  module.SendPastureReapReq(5, false);
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  server.DamageNextReply(E_MSG_ID_PASTURE_GRAZE);
  module.SendPastureGrazeReq(egg, 0);
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  server.DamageNextReply(E_MSG_ID_PASTURE_PICKUP_SHIT);
  module.SendPasturePickupShitReq();
  RunSeconds(0.5);
  EXPECT_EQ(CountDroppings(), 1);
}

TEST_F(RanchTest, ShowsAFriendsRanchOnlyDuringTheVisit) {
  server.Account(ming).nick = "小明";
  MakeFriends(server, own, ming);
  RanchData(own) = {.droppings = 2, .fodder = 5, .animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)}};
  RanchData(ming) = {.level = 3, .droppings = 1, .fodder = 9, .animals = {Animal(1, goat)}};
  GoToTown();
  const auto isOwn = [&] {
    EXPECT_THAT(ShownAnimals(), ElementsAre("1 1", "1 2"));
    EXPECT_EQ(CountDroppings(), 2);
    EXPECT_EQ(Sign(), "(2/2)");
  };
  const auto isHis = [&] {
    EXPECT_THAT(ShownAnimals(), ElementsAre("2 1"));
    EXPECT_EQ(CountDroppings(), 1);
    EXPECT_EQ(Sign(), "(1/8)");
  };
  isOwn();
  for (int visit = 0; visit < 3; ++visit) {
    Visit(ming);
    isHis();
    // Replies about the player's own ranch, and the notification at midnight, must not change the friend's.
    module.SendPastureQueryOneReq(1);
    module.SendPastureReapReq(2, false);
    const auto news = Make<TMsgZeroTimeNotify>();
    news->iShitNum = 7;
    server.Push(own, E_MSG_ID_ZERO_TIME_NOTIFY, *news);
    RunSeconds(30);
    isHis();
    FriendVisit_Module::GetModule().EndVisit();
    isOwn();  // at once, without a reply
    RanchData(own).animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)};
    RunSeconds(0.5);
    isOwn();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);
  }
}

TEST_F(RanchTest, ClearsTheFirstFriendsRanchWhenTheNextVisitBegins) {
  for (const int64_t host : {ming, hua}) MakeFriends(server, own, host);
  RanchData(ming).droppings = 3;
  RanchData(hua).droppings = 1;
  GoToTown();
  Visit(ming);
  Visit(hua);
  EXPECT_EQ(CountDroppings(), 1);
}

TEST_F(RanchTest, ShowsNoAnimalsAtAFriendWhoHasNone) {
  MakeFriends(server, own, ming);
  RanchData(own).animals = {Animal(1, hen)};
  GoToTown();
  Visit(ming);
  EXPECT_THAT(ShownAnimals(), IsEmpty());
}

// --- what the player does on the ranch

namespace {

struct RanchPlay : RanchTest {
  // Opens the town, with these items in the warehouse, and five pieces of wheat in the shortcut bar.
  void StartInTown(std::map<int, int> store) {
    LocalRandom::Seed(2);  // the animals always take the same ways
    account.store = std::move(store);
    const auto atHand = account.bag[0] = Make<TBagSlot>();
    atHand->iItemID = wheat;
    atHand->iItemCount = 5;
    BackPack_Module::GetModule().SendPropAllDataReq();
    GoToTown();
    OpenWindow();
  }
  void WalkToAnimal(int slot) {
    const auto& ranch = RL_Lobby_AnimalManager::Instance();
    for (int step = 0; step < 10 && !ranch.IsNearestAnimalExist(); ++step) {  // it walks on meanwhile
      hand.WalkTo(ranch.Find(slot)->GetNode().WorldTransform().position);
      RunSeconds(0.3);
    }
  }
  void WalkToFreeGrass() {
    for (const Vector3 place : {Vector3{-21, 0, 7}, Vector3{-12, 0, 7}, Vector3{-21, 0, 12}, Vector3{-12, 0, 12}}) {
      hand.WalkTo(place);
      if (!RL_Lobby_AnimalManager::Instance().IsNearestAnimalExist()) return;
    }
  }
  void FeedByHand() {
    for (const BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (!box->Item() || box->Item()->IiD != wheat) continue;
      hand.Press(box->GetNode());
      hand.Press(box->GetNode());
      hand.Press("喂食");
      return RunSeconds(0.5);
    }
    ADD_FAILURE() << "no wheat at hand";
  }
  void OpenRanch() {
    hand.Use(*Node::Find("Entrance/50003"));
    RunSeconds(0.3);
  }
  LobbyAccount& account = server.Account(own);
};

}  // namespace

TEST_F(RanchPlay, HatchesFeedsAndReapsAnAnimal) {
  StartInTown({{egg, 1}, {hay, 3}});
  WalkToFreeGrass();
  hand.PressContextButton();
  hand.Press("鸡蛋");
  hand.Press("放养");
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  EXPECT_EQ(Sign(), "(1/2)");
  EXPECT_EQ(account.OwnedCount(egg, NotifyType_Store), 0);

  WalkToAnimal(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小鸡", "叽叽叫(饥饿中)"}));
  FeedByHand();
  EXPECT_EQ(account.OwnedCount(wheat), 4);
  EXPECT_TRUE(RanchData(own).animals[0].hasEaten);
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), Contains(testing::StartsWith("叽叽叫 00:00:0")));

  hand.Use(*Node::Find("Entrance/50014"));
  RunSeconds(0.3);
  hand.Press("+");
  const auto& amount = hand.Find("1").Require<InputField>();
  hand.Type("1", "99");
  EXPECT_EQ(amount.text, "3");  // there is no more hay
  hand.Press("确定");
  RunSeconds(10);
  EXPECT_EQ(RanchData(own).fodder, 1);  // the animal has eaten two of three
  RunSeconds(40);
  EXPECT_EQ(module.GetAnimalSlotBySlotID(1)->iAnimalStatus, EN_ANIMAL_STATUS_GROWN);

  WalkToAnimal(1);
  FeedByHand();
  EXPECT_THAT(hand.ReadScreen(), Contains("我吃不下了"));
  EXPECT_EQ(account.OwnedCount(wheat), 4);
  const auto reap = [&] {
    WalkToAnimal(1);
    hand.PressContextButton();
    RunSeconds(0.3);
    hand.Press("收获");
    RunSeconds(0.5);
  };
  constexpr int axe = 30301, boxes = 54;
  server.ChangeItems(account, {{axe, boxes}});  // fills the bag: each axe takes a box
  reap();
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));  // there is no room for its yield yet
  server.ChangeItems(account, {{axe, -1}});
  reap();
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  EXPECT_EQ(Sign(), "(0/2)");
  EXPECT_EQ(account.OwnedCount(bread), 3);
}

TEST_F(RanchPlay, TakesOnlyAsMuchFodderAsFitsIntoTheStore) {
  StartInTown({{hay, 5}});
  const int room = CDTMgr::Instance().DT_Global.Number(2004).value();
  RanchData(own).fodder = room - 2;
  for (const int left : {3, 3}) {
    module.SendPastureAddFodderReq(5);
    RunSeconds(0.5);
    EXPECT_EQ(RanchData(own).fodder, room);
    EXPECT_EQ(account.OwnedCount(hay, NotifyType_Store), left);
  }
}

TEST_F(RanchPlay, ReapsAllGrownAnimalsTwofoldForAnAd) {
  constexpr int grown = EN_ANIMAL_STATUS_GROWN;
  RanchData(own).animals = {Animal(1, hen, grown), Animal(2, hen), Animal(3, hen, grown)};
  StartInTown({});
  for (const int slot : {1, 3}) {
    WalkToAnimal(slot);  // the hero may meet the small one first
    if (RL_Lobby_AnimalManager::Instance().GetNearestAnimal()->IsGrown()) break;
    WalkToFreeGrass();
  }
  hand.PressContextButton();
  RunSeconds(0.3);
  hand.Press("观看广告");
  RunSeconds(1);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 2"));
  EXPECT_EQ(account.OwnedCount(bread), 2 * 2 * 3);
}

TEST_F(RanchPlay, PicksUpOneDroppingPerPress) {
  RanchData(own).droppings = 2;
  StartInTown({});
  for (int left = 1; left >= 0; --left) {
    const Node* dropping = nullptr;
    for (const auto& thing : Node::Find("Rangeland")->Children()) {
      if (thing->name.starts_with("BianBian")) dropping = thing.Get();
    }
    ASSERT_TRUE(dropping);
    hand.WalkTo(dropping->WorldTransform().position);
    EXPECT_THAT(hand.ReadScreen(), Contains("便便"));
    hand.PressContextButton();
    RunSeconds(0.5);
    EXPECT_EQ(RanchData(own).droppings, left);
    EXPECT_EQ(CountDroppings(), left);
  }
  EXPECT_EQ(account.OwnedCount(dung, NotifyType_Store), 2);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("便便")));
}

TEST_F(RanchPlay, ShowsLabelsAtTheRightPlaceFromTheirFirstFrame) {
  RanchData(own) = {.droppings = 1, .animals = {Animal(1, hen)}};
  StartInTown({});
  std::set<std::string> seen;
  Hand walker{[&] {
    RunFrame();
    for (const auto& label : MarlGameViewMgr::Get().UIRoot_Common()->Children()) {
      if (!label->IsActiveInScene() || !label->name.ends_with("State(Clone)")) continue;
      if (seen.insert(label->name).second) EXPECT_NE(label->local.position, Vector3{}) << label->name;
    }
  }};
  for (const auto& thing : std::vector(Node::Find("Rangeland")->Children())) {
    if (thing->name.starts_with("BianBian")) walker.WalkTo(thing->WorldTransform().position);
  }
  for (int step = 0; step < 10 && seen.size() < 2; ++step)
    walker.WalkTo(RL_Lobby_AnimalManager::Instance().Find(1)->GetNode().WorldTransform().position);
  EXPECT_THAT(seen, SizeIs(2));
}

TEST_F(RanchPlay, ForgetsTheAnimalAtTheHeroWhenTheServerNoLongerListsIt) {
  RanchData(own).animals = {Animal(1, hen)};
  StartInTown({});
  WalkToAnimal(1);
  EXPECT_EQ(Neutral_Module::GetModule().GetModuleData().animal, hen);
  RanchData(own).animals = {};
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  EXPECT_EQ(Neutral_Module::GetModule().GetModuleData().animal, 0);
}

TEST_F(RanchTest, ShowsTheGrowingTimeOfAFedAnimalWithoutARefreshTime) {
  const auto fed = Make<TAnimalSlot>();
  fed->iSlotID = 1;
  fed->iAnimalID = hen;
  fed->bIsAte = true;
  fed->uiNextStageTime = 3600;
  const auto ranch = Make<TMsgResQueryPastureInfo>();
  ranch->vAnimal = {fed};
  server.On(E_MSG_ID_QUERY_PASTURE_INFO, [&](LobbyClient& client, const TMsgReqQueryPastureInfo&) {
    client.SendReply(E_MSG_ID_QUERY_PASTURE_INFO, ranch);
  });
  GoToTown();
  EXPECT_NEAR(module.NextStageTime(*fed) - Time::RealNow(), 3600, 10);
}

TEST_F(RanchPlay, BuysEachLevelForItsPriceUpToTheLast) {
  constexpr int coins = 2;
  StartInTown({{timber, 10}});
  server.ChangeItems(account, {{coins, 400}});
  for (const char* const sign : {"(0/4)", "(0/8)"}) {
    OpenRanch();
    EXPECT_THAT(hand.ReadScreen(), Contains("扩展牧场需要消耗"));
    hand.Press("确定");
    RunSeconds(0.5);
    EXPECT_EQ(Sign(), sign);
  }
  EXPECT_EQ(account.OwnedCount(coins), 0);
  OpenRanch();
  EXPECT_THAT(hand.ReadScreen(), Contains("牧场已达最高等级"));
  hand.Press("确定");
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RangelandPanel));
}

TEST_F(RanchPlay, BuysNothingIfTheLevelChangedWhileThePlayerWasAsked) {
  constexpr int coins = 2;
  StartInTown({{timber, 10}});
  server.ChangeItems(account, {{coins, 400}});
  OpenRanch();
  account.GetData<Ranch>().level = 2;  // an earlier purchase whose reply was lost
  Rangeland_Module::GetModule().SendQueryPastureInfoReq();
  RunSeconds(0.5);
  hand.Press("确定");
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), 400);
}

TEST_F(RanchPlay, GivesTheHeroNoButtonAtAFriendsRanch) {
  const auto button = [] { return (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Interaction].State; };
  server.Account(ming).nick = "小明";
  MakeFriends(server, own, ming);
  RanchData(ming).animals = {Animal(1, hen, EN_ANIMAL_STATUS_GROWN)};
  StartInTown({});
  WalkToFreeGrass();
  EXPECT_EQ(button(), SkillBtnState::eGraze);
  Friend_Module::GetModule().SendGetFriendListReq();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunSeconds(0.5);
  hand.Press("拜访", "小明");
  hand.Press("确定");
  RunSeconds(0.5);
  EXPECT_EQ(button(), SkillBtnState::eNull);
  ASSERT_THAT(ShownAnimals(), ElementsAre("1 1"));
  hand.WalkTo(Node::Find("Rangeland")->GetAllBelow<RL_Lobby_Animal>()[0]->GetNode().WorldTransform().position);
  EXPECT_EQ(button(), SkillBtnState::eNull);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("母鸡")));
  hand.Press("返回");
  RunSeconds(0.5);
  EXPECT_EQ(button(), SkillBtnState::eGraze);
}
