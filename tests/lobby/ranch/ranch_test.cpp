// The ranch in the town, against the lobby server.
#include "app/lobby/ranch.h"

#include <gmock/gmock.h>

#include "app/lobby/friend.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "lobby/ranch/animal_manager.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "proto/zone.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

enum { egg = 60001, hay = 21002, dung = 204, wheat = 30201, bread = 30101, apple = 30102, hen = 1, goat = 2 };
constexpr int64_t own = 77, ming = 88;

struct RanchTest : LobbyTest {
  Ranch& Of(int64_t uin) { return server.Account(uin).Keeps<Ranch>(); }
  static Ranch::Animal Animal(int slot, int kind, int stage = 0) {
    return {.slot = slot, .kind = kind, .stage = stage, .hasEaten = stage == EN_ANIMAL_STATUS_GROWN};
  }
  void Come() {
    module.SendQueryPastureInfoReq();
    player.EnterTown();
    Pass(1);
  }
  void OpenWindow() {
    WareHouse_Module::GetModule().SendStoreQueryReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    Pass(2);
  }
  // Who is seen on the ranch: "1 2" is the hen of the slot 2.
  static std::vector<std::string> Seen() {
    std::vector<std::string> seen;
    for (const RL_Lobby_Animal* const animal : Node::Find("Rangeland")->Below<RL_Lobby_Animal>())
      seen.push_back(Format("{0} {1}", animal->Slot().iAnimalID, animal->Slot().iSlotID));
    return seen;
  }
  static int Droppings() {
    return int(std::ranges::count_if(Node::Find("Rangeland")->Children(), [](const auto& thing) {
      return thing->name.starts_with("BianBian") && thing->Active();
    }));
  }
  static std::string Sign() { return Node::Find("Rangeland/sign/textAnimalValue")->Require<TextMesh>().text; }

  Rangeland_Module& module = Rangeland_Module::GetModule();
};

}  // namespace

TEST_F(RanchTest, TheSceneFollowsWhatTheServerSays) {
  Of(own) = {.level = 2, .droppings = 1000, .animals = {Animal(1, hen), Animal(2, goat)}};
  player.EnterTown();
  Pass(1);
  EXPECT_THAT(Seen(), IsEmpty());  // the answer takes longer than the scene
  module.SendQueryPastureInfoReq();
  Pass(0.5);
  EXPECT_THAT(Seen(), ElementsAre("1 1", "2 2"));
  EXPECT_EQ(Sign(), "(2/4)");
  EXPECT_EQ(Droppings(), 30);
  Of(own).animals = {Animal(2, goat), Animal(3, 999), Animal(4, hen)};  // one of no known kind
  module.SendQueryPastureInfoReq();
  Pass(0.5);
  EXPECT_THAT(Seen(), ElementsAre("2 2", "999 3", "1 4"));
  EXPECT_THAT(TakeFailures(), IsEmpty());
  Come();
  EXPECT_THAT(Seen(), ElementsAre("2 2", "999 3", "1 4"));
}

TEST_F(RanchTest, AnAnimalGrowsByTheServersTimesAndIsAskedForOnce) {
  Of(own) = {.fodder = 1, .animals = {Animal(1, hen)}};
  Come();
  const auto animal = [this] { return module.GetAnimalSlotBySlotID(1); };
  EXPECT_TRUE(animal()->bIsAte);
  Pass(17);
  EXPECT_EQ(animal()->iAnimalStatus, EN_ANIMAL_STATUS_SMALL);
  Pass(3);
  EXPECT_EQ(animal()->iAnimalStatus, EN_ANIMAL_STATUS_MID);
  EXPECT_FALSE(animal()->bIsAte);  // the store is empty
  int asked = 0;
  server.On(E_MSG_ID_PASTURE_QUERY_ONE, [&](LobbyClient& client, const TMsgReqPastureQueryOne&) {
    ++asked;
    client.Refuse(E_MSG_ID_PASTURE_QUERY_ONE, E_SVR_RET_FAILED);
  });
  Pass(50);
  EXPECT_EQ(asked, 0);  // who is hungry doesn't grow
  Of(own).fodder = 2;
  module.SendQueryPastureInfoReq();
  Pass(100);
  EXPECT_EQ(asked, 1);
}

TEST_F(RanchTest, AFriendsRanchIsTheFriendsForAsLongAsTheVisitLasts) {
  server.Account(ming).nick = "小明";
  MakeFriends(server, own, ming);
  Of(own) = {.droppings = 2, .fodder = 5, .animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)}};
  Of(ming) = {.level = 3, .droppings = 1, .fodder = 9, .animals = {Animal(1, goat)}};
  Come();
  const auto isOwn = [&] {
    EXPECT_THAT(Seen(), ElementsAre("1 1", "1 2"));
    EXPECT_EQ(Droppings(), 2);
    EXPECT_EQ(Sign(), "(2/2)");
  };
  const auto isHis = [&] {
    EXPECT_THAT(Seen(), ElementsAre("2 1"));
    EXPECT_EQ(Droppings(), 1);
    EXPECT_EQ(Sign(), "(1/8)");
  };
  isOwn();
  for (int visit = 0; visit < 3; ++visit) {
    const auto friendship = Make<TFriendAccountID>();
    friendship->uUin = ming;
    FriendVisit_Module::GetModule().SendReqVisitFriend(friendship);
    Pass(0.5);
    isHis();
    // Answers about the own one that were on their way, and the server's midnight.
    module.SendPastureQueryOneReq(1);
    module.SendPastureReapReq(2, false);
    const auto news = Make<TMsgZeroTimeNotify>();
    news->iShitNum = 7;
    server.Push(own, E_MSG_ID_ZERO_TIME_NOTIFY, *news);
    Pass(30);
    isHis();
    FriendVisit_Module::GetModule().GoHome();
    EXPECT_THAT(Seen(), IsEmpty());
    Of(own).animals = {Animal(1, hen), Animal(2, hen, EN_ANIMAL_STATUS_GROWN)};
    Pass(0.5);
    isOwn();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);
  }
}
