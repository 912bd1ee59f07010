// The ranch in the town, where the player's animals grow. Old names also call it Rangeland or Pasture. Its
// droppings are "BianBian" or "Shit", and become dung in the warehouse.
#include "app/lobby/ranch.h"

#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "battle/entity/player.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "core/framework/view_utils.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "lobby/ranch/animal_manager.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "platform/local_random.h"
#include "proto/zone.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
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

namespace {

using items::axe, items::bread, items::egg, items::timber, items::wheat;
constexpr int hay = 21002, dung = 204, coins = int(CoinType::LumoCoin);

// Rows of the game's table of animals. A hen hatches from an egg and is hungry. It eats one hay and grows for 20 s, and
// then two hay for 40 s. Now it can be reaped, for three loaves of bread. Wheat takes the place of a meal.
enum AnimalKind { hen = 1, goat = 2, lamb = 11 };
constexpr double firstStage = 20, secondStage = 40;  // s
constexpr int breadOfAHen = 3;

constexpr int64_t own = 77, ming = 88, hua = 99;  // accounts: the player, and two friends

struct RanchTest : LobbyTest {
  Ranch& RanchData(int64_t uin) { return server.Account(uin).GetData<Ranch>(); }
  // Without a stage, the animal is small and hungry. A grown one never gets hungry.
  static Ranch::Animal Animal(int slot, int kind, int stage = EN_ANIMAL_STATUS_SMALL) {
    return {.slot = slot, .kind = kind, .stage = stage, .hasEaten = stage == EN_ANIMAL_STATUS_GROWN};
  }
  void GoToTown() {
    module.SendQueryPastureInfoReq();  // as after each login
    player.EnterTown();
    RunSeconds(1);
  }
  int StageOf(int slot) { return module.GetAnimalSlotBySlotID(slot)->iAnimalStatus; }
  void Visit(int64_t friendUin) {
    const auto friendID = Make<TFriendAccountID>();
    friendID->uUin = friendUin;
    FriendVisit_Module::GetModule().SendReqVisitFriend(friendID);
    RunSeconds(0.5);
  }
  // The animals that the scene shows, by kind and slot: "1 2" is a hen in slot 2.
  static std::vector<std::string> ShownAnimals() {
    std::vector<std::string> shown;
    for (const RL_Lobby_Animal* const animal : Node::Find("Rangeland")->GetAllBelow<RL_Lobby_Animal>())
      shown.push_back(Format("{0} {1}", animal->Slot().iAnimalID, animal->Slot().iSlotID));
    return shown;
  }
  static bool IsDropping(const Node& node) { return node.name.starts_with("BianBian"); }
  static int CountDroppings() {  // that the scene shows
    return int(std::ranges::count_if(Node::Find("Rangeland")->Children(),
                                     [](const auto& node) { return IsDropping(*node) && node->IsActive(); }));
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
  EXPECT_EQ(Sign(), "(2/4)");       // two animals, with room for four
  EXPECT_EQ(CountDroppings(), 30);  // the scene doesn't show more

  RanchData(own).animals = {Animal(2, goat), Animal(4, lamb)};
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("2 2", "11 4"));
}

TEST_F(RanchTest, AnAnimalThatTheTablesLackHasNoModel) {
  constexpr int unknownKind = 999;
  RanchData(own).animals = {Animal(1, unknownKind), Animal(2, hen)};
  GoToTown();
  EXPECT_THAT(ShownAnimals(), ElementsAre("999 1", "1 2"));
  EXPECT_EQ(Node::Find("Rangeland")->GetAllBelow<ModelMask>().size(), 1u);
}

// After each battle, the town is a new scene.
TEST_F(RanchTest, ShowsTheSameRanchAfterEachBattle) {
  RanchData(own) = {.droppings = 3, .animals = {Animal(1, hen), Animal(2, goat)}};
  GoToTown();
  for (int battle = 0; battle < 3; ++battle) {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    RunSeconds(1);
    GoToTown();
    EXPECT_THAT(ShownAnimals(), ElementsAre("1 1", "2 2"));
    EXPECT_EQ(CountDroppings(), 3);
  }
}

TEST_F(RanchTest, HasNewDroppingsAtMidnight) {
  RanchData(own) = {.droppings = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  const auto midnight = Make<TMsgZeroTimeNotify>();
  midnight->iShitNum = 3;
  server.Push(own, E_MSG_ID_ZERO_TIME_NOTIFY, *midnight);
  RunSeconds(0.5);
  EXPECT_EQ(CountDroppings(), 3);
}

// --- growing. The client requests an animal when its next stage is due

TEST_F(RanchTest, AnAnimalGrowsOnlyAfterAMeal) {
  RanchData(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  RunSeconds(firstStage - 3);  // GoToTown() took some of the time
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_SMALL);
  RunSeconds(3);
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_MID);
  RunSeconds(secondStage + 10);
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_MID);  // the only meal was for the first stage
  RanchData(own).fodder = 2;
  module.SendQueryPastureInfoReq();
  RunSeconds(secondStage + 1);
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_GROWN);
}

TEST_F(RanchTest, RequestsAnAnimalAgainFiveMinutesAfterARefusal) {
  int requests = 0;
  server.On(E_MSG_ID_PASTURE_QUERY_ONE, [&](LobbyClient& client, const TMsgReqPastureQueryOne&) {
    ++requests;
    client.Refuse(E_MSG_ID_PASTURE_QUERY_ONE, E_SVR_RET_DCACHE_SYS_ERROR);
  });
  RanchData(own) = {.animals = {Animal(1, hen)}};
  GoToTown();
  RunSeconds(firstStage + 10);
  EXPECT_EQ(requests, 0);  // the animal is hungry
  RanchData(own).fodder = 1;
  module.SendQueryPastureInfoReq();
  constexpr double fiveMinutes = 300;
  RunSeconds(firstStage + fiveMinutes - 10);
  EXPECT_EQ(requests, 1);
  RunSeconds(20);
  EXPECT_EQ(requests, 2);
}

TEST_F(RanchTest, RequestsAnAnimalAgainAtOnceWhenTheReplyWasUnreadable) {
  RanchData(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  GoToTown();
  server.DamageNextReply(E_MSG_ID_PASTURE_QUERY_ONE);
  RunSeconds(firstStage + 1);
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_MID);
}

// --- lost and refused replies

// After an unreadable reply, the client requests the ranch again. Otherwise the town would show a reaped animal until
// the next login, and a new one would be missing.
TEST_F(RanchTest, ShowsAChangeWhoseReplyWasUnreadable) {
  RanchData(own) = {.droppings = 2, .animals = {Animal(5, hen, EN_ANIMAL_STATUS_GROWN)}};
  server.Account(own).store[egg] = 1;
  GoToTown();
  server.DamageNextReply(E_MSG_ID_PASTURE_REAP);
  module.SendPastureReapReq(5);
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  server.DamageNextReply(E_MSG_ID_PASTURE_GRAZE);
  module.SendPastureGrazeReq(egg);
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  server.DamageNextReply(E_MSG_ID_PASTURE_PICKUP_SHIT);
  module.SendPasturePickupShitReq();
  RunSeconds(0.5);
  EXPECT_EQ(CountDroppings(), 1);
}

TEST_F(RanchTest, RequestsTheRanchAgainUntilTheServerSendsIt) {
  RanchData(own).animals = {Animal(1, hen)};
  bool isRefused = true;
  server.On(E_MSG_ID_QUERY_PASTURE_INFO, [&](LobbyClient& client, const TMsgReqQueryPastureInfo&) {
    if (isRefused) return client.Refuse(E_MSG_ID_QUERY_PASTURE_INFO, E_SVR_RET_DCACHE_SYS_ERROR);
    client.SendReply(E_MSG_ID_QUERY_PASTURE_INFO, RanchOf(client.Account()));
  });
  GoToTown();
  RunSeconds(10);
  isRefused = false;
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  RunSeconds(10);  // the client requests it after 15 s
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
}

TEST_F(RanchTest, ShowsTheGrowingTimeAlsoIfTheServerSendsNoTimeForTheNextRequest) {
  const auto fedHen = Make<TAnimalSlot>();
  fedHen->iSlotID = 1;
  fedHen->iAnimalID = hen;
  fedHen->bIsAte = true;
  fedHen->uiNextStageTime = 3600;  // s
  fedHen->uiNeedRefreshTime = 0;   // the sample server always sends this time, too
  const auto ranch = Make<TMsgResQueryPastureInfo>();
  ranch->vAnimal = {fedHen};
  server.On(E_MSG_ID_QUERY_PASTURE_INFO, [&](LobbyClient& client, const TMsgReqQueryPastureInfo&) {
    client.SendReply(E_MSG_ID_QUERY_PASTURE_INFO, ranch);
  });
  GoToTown();
  constexpr double loadingSeconds = 10;  // at most
  EXPECT_NEAR(module.NextStageTime(*fedHen) - Time::RealNow(), 3600, loadingSeconds);
}

// --- visits to friends

TEST_F(RanchTest, ShowsAFriendsRanchOnlyDuringTheVisit) {
  server.Account(ming).nick = "小明";
  MakeFriends(server, own, ming);
  RanchData(own) = {.droppings = 2, .fodder = 5, .animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)}};
  RanchData(ming) = {.level = 3, .droppings = 1, .fodder = 9, .animals = {Animal(1, goat)}};
  GoToTown();
  const auto expectOwnRanch = [&] {
    EXPECT_THAT(ShownAnimals(), ElementsAre("1 1", "1 2"));
    EXPECT_EQ(CountDroppings(), 2);
    EXPECT_EQ(Sign(), "(2/2)");
  };
  const auto expectFriendsRanch = [&] {
    EXPECT_THAT(ShownAnimals(), ElementsAre("2 1"));
    EXPECT_EQ(CountDroppings(), 1);
    EXPECT_EQ(Sign(), "(1/8)");
  };
  expectOwnRanch();
  for (int visit = 0; visit < 3; ++visit) {
    Visit(ming);
    expectFriendsRanch();
    // Replies about the player's own ranch, and the notification at midnight, must not change the friend's ranch.
    module.SendPastureQueryOneReq(1);
    module.SendPastureReapReq(2);
    const auto notification = Make<TMsgZeroTimeNotify>();
    notification->iShitNum = 7;
    server.Push(own, E_MSG_ID_ZERO_TIME_NOTIFY, *notification);
    RunSeconds(30);
    expectFriendsRanch();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);                 // ends the visit
    expectOwnRanch();                                                                   // at once, without a reply
    RanchData(own).animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)};  // the reaped one is back
    RunSeconds(0.5);
    expectOwnRanch();
  }
}

TEST_F(RanchTest, ClearsTheFirstFriendsRanchWhenTheNextVisitBegins) {
  for (const int64_t friendUin : {ming, hua}) MakeFriends(server, own, friendUin);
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
  // Enters the town, with these items (and their counts) in the warehouse, and five pieces of wheat in the shortcut
  // bar.
  void StartInTown(std::map<int, int> warehouse) {
    LocalRandom::Seed(2);  // the animals walk to the same places in each run
    account.store = std::move(warehouse);
    const auto firstBox = account.bag[0] = Make<TBagSlot>();
    firstBox->iItemID = wheat;
    firstBox->iItemCount = 5;
    BackPack_Module::GetModule().SendPropAllDataReq();
    WareHouse_Module::GetModule().SendStoreQueryReq();
    GoToTown();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);  // has the shortcut bar
    RunSeconds(2);
  }
  static const Node& AnimalNode(int slot) { return RL_Lobby_AnimalManager::Instance().Find(slot)->GetNode(); }
  static const Node* FindDropping() {  // null: there is none
    const auto& nodes = Node::Find("Rangeland")->Children();
    const auto found = std::ranges::find_if(nodes, [](const auto& node) { return IsDropping(*node); });
    return found == nodes.end() ? nullptr : found->Get();
  }
  static bool IsHeroAtAnimal() { return RL_Lobby_AnimalManager::Instance().IsNearestAnimalExist(); }
  // Walks towards this animal. On the way, the hero may meet another one, and stays there.
  void WalkToAnimal(int slot) {
    for (int attempt = 0; attempt < 10 && !IsHeroAtAnimal(); ++attempt) {  // the animal walks, too
      hand.WalkTo(AnimalNode(slot).WorldTransform().position);
      RunSeconds(0.3);
    }
    ASSERT_TRUE(IsHeroAtAnimal());
  }
  void WalkAwayFromAnimals() {  // to a corner of the ranch
    for (const Vector3 corner : {Vector3{-21, 0, 7}, Vector3{-12, 0, 7}, Vector3{-21, 0, 12}, Vector3{-12, 0, 12}}) {
      hand.WalkTo(corner);
      if (!IsHeroAtAnimal()) return;
    }
    ADD_FAILURE() << "there are animals in all corners";
  }
  void FeedWheat() {  // to the animal at the hero
    for (const BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (!box->Item() || box->Item()->IiD != wheat) continue;
      hand.Press(box->GetNode());  // selects it
      hand.Press(box->GetNode());  // shows what the hero can do with it
      hand.Press("喂食");          // "feed"
      return RunSeconds(0.5);
    }
    ADD_FAILURE() << "no wheat in the shortcut bar";
  }
  void Reap(const char* choice) {  // the animal at the hero
    hand.PressContextButton();
    RunSeconds(0.3);
    hand.Press(choice);
    RunSeconds(1);
  }
  void UseHouse(int id) {
    hand.Use(*Node::Find(Format("Entrance/{0}", id)));
    RunSeconds(0.3);
  }
  // Moves fodder from the warehouse into the feed store. Returns the amount that the window allows.
  std::string MoveFodder(const char* amount) {
    UseHouse(feedStore);
    hand.Press("+");
    const auto& field = hand.Find("1").Require<InputField>();
    hand.Type("1", amount);
    const std::string allowed = field.text;
    hand.Press(okButton);
    RunSeconds(0.5);
    return allowed;
  }

  static constexpr int ranchHouse = 50003, feedStore = 50014;
  static constexpr const char* okButton = "确定";
  static constexpr const char *withoutAd = "收获", *watchAd = "观看广告";  // "reap", "watch an ad"
  LobbyAccount& account = server.Account(own);
};

}  // namespace

TEST_F(RanchPlay, HatchesAnEgg) {
  StartInTown({{egg, 1}});
  hand.WalkTo({-21, 0, 7});   // a corner of the ranch
  hand.PressContextButton();  // shows the eggs of the warehouse
  hand.Press("鸡蛋");         // "egg"
  hand.Press("放养");         // "put out to graze"
  RunSeconds(0.5);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  EXPECT_EQ(Sign(), "(1/2)");
  EXPECT_EQ(account.OwnedCount(egg, NotifyType_Store), 0);
}

TEST_F(RanchPlay, FeedsAnAnimalUntilItIsGrown) {
  RanchData(own).animals = {Animal(1, hen)};
  StartInTown({});
  WalkToAnimal(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"小鸡", "叽叽叫(饥饿中)"}));  // "chick", "cheeps (hungry)"
  FeedWheat();
  EXPECT_EQ(account.OwnedCount(wheat), 4);
  EXPECT_TRUE(RanchData(own).animals[0].hasEaten);
  RunSeconds(3);  // until the label has shown that the chick likes wheat. Then it has the time to the next stage
  EXPECT_THAT(hand.ReadScreen(),
              Contains(testing::AnyOf(testing::StartsWith("叽叽叫 00:00:0"), testing::StartsWith("叽叽叫 00:00:1"))));

  RanchData(own).animals = {Animal(1, hen, EN_ANIMAL_STATUS_GROWN)};
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  WalkToAnimal(1);
  FeedWheat();
  EXPECT_THAT(hand.ReadScreen(), Contains("我吃不下了"));  // "I can't eat any more"
  EXPECT_EQ(account.OwnedCount(wheat), 4);
}

TEST_F(RanchPlay, AnimalsEatFromTheFeedStore) {
  RanchData(own).animals = {Animal(1, hen)};
  StartInTown({{hay, 3}});
  EXPECT_EQ(MoveFodder("99"), "3");     // there is no more hay
  EXPECT_EQ(RanchData(own).fodder, 2);  // the chick has eaten one at once
  RunSeconds(firstStage + secondStage);
  EXPECT_EQ(StageOf(1), EN_ANIMAL_STATUS_GROWN);
  EXPECT_EQ(RanchData(own).fodder, 0);
}

TEST_F(RanchPlay, TakesOnlyAsMuchFodderAsFitsIntoTheStore) {
  StartInTown({{hay, 5}});
  constexpr int storeSizeRow = 2004;
  const int storeSize = CDTMgr::Instance().DT_Global.Number(storeSizeRow).value();
  RanchData(own).fodder = storeSize - 2;
  for (const char* const allHay : {"5", "3"}) {  // the second time, the store is already full
    MoveFodder(allHay);
    EXPECT_EQ(RanchData(own).fodder, storeSize);
    EXPECT_EQ(account.OwnedCount(hay, NotifyType_Store), 3);  // only two of the five fitted
    WalkAwayFromAnimals();
    hand.WalkTo(Node::Find(Format("Entrance/{0}", feedStore))->WorldTransform().position);
    EXPECT_THAT(hand.ReadScreen(), Contains(Format("麦子数量：{0}/{0}", storeSize)));  // the label of the store
  }
}

TEST_F(RanchPlay, ReapsAnAnimalOnlyIfTheBagHasRoom) {
  RanchData(own).animals = {Animal(1, hen, EN_ANIMAL_STATUS_GROWN)};
  StartInTown({});
  constexpr int boxes = 54;                     // the bag's 60 slots without the shortcut bar
  server.ChangeItems(account, {{axe, boxes}});  // each axe takes a box
  WalkToAnimal(1);
  Reap(withoutAd);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  server.ChangeItems(account, {{axe, -1}});
  WalkToAnimal(1);
  Reap(withoutAd);
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  EXPECT_EQ(Sign(), "(0/2)");
  EXPECT_EQ(account.OwnedCount(bread), breadOfAHen);
}

TEST_F(RanchPlay, ReapsAnAnimalAfterTheServerHasRefusedThisAndThenTheList) {
  RanchData(own).animals = {Animal(1, hen, EN_ANIMAL_STATUS_GROWN)};
  StartInTown({});
  server.RefuseNext(E_MSG_ID_PASTURE_REAP, E_SVR_RET_FAILED);
  server.RefuseNext(E_MSG_ID_QUERY_PASTURE_INFO, E_SVR_RET_FAILED);
  WalkToAnimal(1);
  Reap(withoutAd);
  WalkToAnimal(1);
  hand.PressContextButton();  // only requests the list
  RunSeconds(0.5);
  WalkToAnimal(1);
  Reap(withoutAd);
  EXPECT_THAT(ShownAnimals(), IsEmpty());
}

TEST_F(RanchPlay, ReapsAllGrownAnimalsTwofoldForAnAd) {
  constexpr int grown = EN_ANIMAL_STATUS_GROWN;
  RanchData(own).animals = {Animal(1, hen, grown), Animal(2, hen), Animal(3, hen, grown)};
  StartInTown({});
  for (const int slot : {1, 3}) {
    WalkToAnimal(slot);
    // On the way, the hero may have stopped at the small hen, which can't be reaped. Then he walks to the other grown
    // one.
    if (RL_Lobby_AnimalManager::Instance().GetNearestAnimal()->IsGrown()) break;
    WalkAwayFromAnimals();
  }
  Reap(watchAd);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 2"));
  EXPECT_EQ(account.OwnedCount(bread), 2 * breadOfAHen * 2);  // two grown hens, twofold
}

// As FarmTest.HarvestsAPlotForTheSameAdWhenTheServerHasForgottenOneOfTwoRequests
TEST_F(RanchPlay, ReapsAnAnimalForTheSameAdWhenTheServerHasForgottenOneOfTwoRequests) {
  for (const int slot : {1, 2}) RanchData(own).animals.push_back(Animal(slot, hen, EN_ANIMAL_STATUS_GROWN));
  StartInTown({});
  WalkToAnimal(1);
  server.IgnoreNext(E_MSG_ID_PASTURE_REAP);  // the request for the hen in slot 1
  Reap(watchAd);
  EXPECT_THAT(ShownAnimals(), ElementsAre("1 1"));
  RunSeconds(untilRefreshed);  // the request for the hen in slot 2 gets no reply
  EXPECT_THAT(ShownAnimals(), IsEmpty());
  EXPECT_EQ(account.OwnedCount(bread), 2 * breadOfAHen * 2);  // two hens, twofold
}

TEST_F(RanchPlay, PicksUpOneDroppingPerPress) {
  RanchData(own).droppings = 2;
  StartInTown({});
  for (int left = 1; left >= 0; --left) {
    const Node* const dropping = FindDropping();
    ASSERT_TRUE(dropping);
    hand.WalkTo(dropping->WorldTransform().position);
    EXPECT_THAT(hand.ReadScreen(), Contains("便便"));  // the dropping's label
    hand.PressContextButton();
    RunSeconds(0.5);
    EXPECT_NE(FindDropping(), dropping) << "the hero gets the one at which he stands";
    EXPECT_EQ(RanchData(own).droppings, left);
    EXPECT_EQ(CountDroppings(), left);
  }
  EXPECT_EQ(account.OwnedCount(dung, NotifyType_Store), 2);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("便便")));
}

TEST_F(RanchPlay, PicksUpADroppingWithEachPressAlsoIfTheServerIsSlow) {
  RanchData(own).droppings = 3;
  StartInTown({});
  hand.WalkTo(FindDropping()->WorldTransform().position);
  server.quirks.maxReplySeconds = 2;                                  // at least 1 s
  for (int press = 0; press < 5; ++press) hand.PressContextButton();  // two more than there are droppings
  RunSeconds(3);
  EXPECT_EQ(RanchData(own).droppings, 0);
  EXPECT_EQ(CountDroppings(), 0);
}

// The test checks each frame, since a label could still be at its old place in the first one that shows it.
TEST_F(RanchPlay, ShowsEachLabelAboveItsAnimalOrDropping) {
  RanchData(own) = {.droppings = 1, .animals = {Animal(1, hen)}};
  StartInTown({});
  constexpr float tolerance = 40;  // pixels: the label is nearer to the camera than the ground
  for (const auto& [target, labelName] :
       {std::pair(FindDropping(), "BianBianState(Clone)"), {&AnimalNode(1), "RangelandAnimalState(Clone)"}}) {
    int frames = 0;  // in which the label was on the screen
    Hand walker{[&, target = target, name = std::string_view(labelName)] {
      RunFrame();
      const Node& screen = *MarlGameViewMgr::Get().UIRoot_Common();
      for (const auto& label : screen.Children()) {
        if (!label->IsActiveInScene() || label->name != name) continue;
        ++frames;
        const Vector3 expected = ViewUtils::CovertWorlPosToUIPos(screen, target->WorldTransform().position);
        EXPECT_NEAR(label->local.position.x, expected.x, tolerance);
        EXPECT_GT(label->local.position.y, expected.y);
      }
    }};
    for (int attempt = 0; attempt < 10 && frames == 0; ++attempt) walker.WalkTo(target->WorldTransform().position);
    EXPECT_GT(frames, 0) << labelName;
  }
}

TEST_F(RanchPlay, ForgetsTheAnimalAtTheHeroWhenTheServerNoLongerListsIt) {
  const int& kindAtHero = Neutral_Module::GetModule().GetModuleData().animal;  // 0: no animal
  RanchData(own).animals = {Animal(1, goat)};
  StartInTown({});
  WalkToAnimal(1);
  EXPECT_EQ(kindAtHero, goat);
  RanchData(own).animals = {};
  module.SendQueryPastureInfoReq();
  RunSeconds(0.5);
  EXPECT_EQ(kindAtHero, 0);
}

TEST_F(RanchPlay, BuysEachLevelForItsPriceUpToTheLast) {
  StartInTown({{timber, 10}});
  server.ChangeItems(account, {{coins, 400}});  // the levels cost 100, and 300 with ten pieces of timber
  for (const char* const sign : {"(0/4)", "(0/8)"}) {
    UseHouse(ranchHouse);
    EXPECT_THAT(hand.ReadScreen(), Contains("扩展牧场需要消耗"));  // "Enlarging the ranch costs"
    hand.Press(okButton);                                          // "ok"
    RunSeconds(0.5);
    EXPECT_EQ(Sign(), sign);
  }
  EXPECT_EQ(account.OwnedCount(coins), 0);
  UseHouse(ranchHouse);
  EXPECT_THAT(hand.ReadScreen(), Contains("牧场已达最高等级"));  // "The ranch has its highest level"
  hand.Press(okButton);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_RangelandPanel));
}

TEST_F(RanchPlay, BuysNothingIfTheLevelChangedWhileThePlayerWasAsked) {
  StartInTown({{timber, 10}});
  server.ChangeItems(account, {{coins, 400}});
  UseHouse(ranchHouse);
  account.GetData<Ranch>().level = 2;  // an earlier purchase whose reply was lost
  Rangeland_Module::GetModule().SendQueryPastureInfoReq();
  RunSeconds(0.5);
  hand.Press(okButton);
  RunSeconds(0.5);
  EXPECT_EQ(account.OwnedCount(coins), 400);
}

TEST_F(RanchPlay, GivesTheHeroNoButtonAtAFriendsRanch) {
  const auto buttonState = [] { return (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Interaction].State; };
  server.Account(ming).nick = "小明";
  MakeFriends(server, own, ming);
  RanchData(ming).animals = {Animal(1, hen, EN_ANIMAL_STATUS_GROWN)};
  StartInTown({});
  WalkAwayFromAnimals();
  EXPECT_EQ(buttonState(), SkillBtnState::eGraze);
  Friend_Module::GetModule().SendGetFriendListReq();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunSeconds(0.5);
  hand.Press("拜访", "小明");  // "visit", in ming's line
  hand.Press(okButton);        // "ok"
  RunSeconds(0.5);
  EXPECT_EQ(buttonState(), SkillBtnState::eNull);
  ASSERT_THAT(ShownAnimals(), ElementsAre("1 1"));
  const RL_Lobby_Animal* const friendsHen = Node::Find("Rangeland")->GetAllBelow<RL_Lobby_Animal>()[0];
  hand.WalkTo(friendsHen->GetNode().WorldTransform().position);
  EXPECT_EQ(buttonState(), SkillBtnState::eNull);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("母鸡")));  // "hen", on the label
  hand.Press("返回");                                     // "back"
  RunSeconds(0.5);
  EXPECT_EQ(buttonState(), SkillBtnState::eGraze);
}
