// Rewards of runs and of ads, and what the player does without a connection: nothing of it may get lost, and nothing
// may be credited twice.
//
// If the reply about a reward is lost, the client doesn't know whether the server has credited it. So it enters the
// game again, and looks at the server's new lists. If the items aren't there, it requests the reward once more.
#include <gmock/gmock.h>

#include "app/lobby/ranch.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/login/login_test.h"
#include "lobby/mail/mail_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/services/ads.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/town/town_scene.h"
#include "net/qv_network.h"
#include "proto/counts.h"
#include "proto/mail.h"
#include "proto/shop.h"
#include "proto/single_play.h"
#include "support/recorder.h"

using enum E_MSG_ID;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

// In the sample server: these let it answer requests about the bag and the warehouse.
void RegisterBag(LobbyServer& server);
void RegisterWareHouse(LobbyServer& server);

namespace {

constexpr int beans = int(CoinType::LumoBeans), tickets = int(CoinType::AdTicket);
constexpr int wheatOffer = 101, offeredWheat = 5;  // the merchant of the town sells 5 pieces of wheat

// Without a reply, a request ends after 75 s. Then the client enters the game again, gets the server's lists, and
// requests a missing reward once more.
constexpr double timedOutAndRepeated = 100;  // s
// After a lost connection, the client connects, enters the game, and sends the lost requests again.
constexpr double reconnectedAndRepeated = 10;  // s

// The player takes the reward of a run.
void TakeRunReward(const std::vector<PropData>& items) {
  BackPack_Module::GetModule().SendChangeItemReq(items, OrginType::Battle);
}
void TakeRunReward(int item, int count) { TakeRunReward({{.Numebr = count, .IiD = item}}); }

void RequestAdTickets() {  // the client does this after each ad
  constexpr bool showsTickets = false;
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(showsTickets);
}
void BuyWheatForAd() {
  constexpr bool hasWatchedAd = true;
  CommonShop_Module::GetModule().SendReqBuySaleItem(wheatOffer, hasWatchedAd);
}
// RIZeRezeded shows the ads. Returns false if it refuses this one.
bool WatchAd(const std::function<void()>& giveReward) {
  return RIZeRezeded::ShowAd([=](AdPlayState) { giveReward(); }, QVAdTypeEnum::Reward, AdSituationEnum::Shop);
}

struct LostRewards : LoginTest {
  int OwnedInStore(int item) { return account.OwnedCount(item, NotifyType_Store); }  // in the warehouse
  LobbyAccount& account = StartInTown("player_1");
};

}  // namespace

// --- rewards of runs

TEST_F(LostRewards, ARewardWithoutAReplyIsRequestedTwiceAndAgainAfterTheNextEntry) {
  std::vector<std::string> log;
  bool doesReply = false;
  server.OnPlayerEnter([&](const LobbyAccount&) { log.push_back("enters"); });
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum& request) {
    log.push_back("requests " + std::to_string(request.vecChangeItem.at(0)->iItemCount));
    if (doesReply) client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  const auto earnBeans = [&](int count) {
    TakeRunReward(beans, count);
    RunSeconds(3 * timedOutAndRepeated);  // until the client sends nothing more
    return std::exchange(log, {});
  };
  // The client enters once for each reward, and gives up until the next entry.
  EXPECT_THAT(earnBeans(1), ElementsAre("requests 1", "enters", "requests 1"));
  // The second reward causes another entry, and after each entry the client requests all that is missing. It begins
  // with the rewards that got no reply the fewest times.
  EXPECT_THAT(earnBeans(2), ElementsAre("requests 2", "enters", "requests 2", "requests 1"));
  doesReply = true;
  EXPECT_THAT(earnBeans(3), ElementsAre("requests 3"));
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_THAT(log, UnorderedElementsAre("enters", "requests 1", "requests 2"));
}

// The server forgets both requests for a reward. What the player gets later must not be mistaken for it.
TEST_F(LostRewards, ARewardComesAfterTheNextEntryIfItsServiceWasSilentForMinutes) {
  const int beansBefore = account.OwnedCount(beans);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  bool ignoresSecondRequest = true;
  server.OnPlayerEnter([&](const LobbyAccount&) {
    if (std::exchange(ignoresSecondRequest, false)) server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  });
  TakeRunReward(beans, 5);
  RunSeconds(2 * timedOutAndRepeated);
  server.ChangeItems(account, {{beans, 3}});
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 3 + 5);
}

TEST_F(LostRewards, AFoundItemIsNotMistakenForALostRewardOfTheSameKind) {
  const int breadBefore = account.OwnedCount(items::bread);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  TakeRunReward(items::bread, 1);
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = items::bread});
  RunSeconds(timedOutAndRepeated);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 2);
}

// The bag waits for its next list before it requests what the player has picked up. But the client first has to see
// whether the server has credited the reward.
TEST_F(LostRewards, AnItemThatIsFoundLaterIsNotMistakenForALostReward) {
  for (const int item : {int(items::bread), int(items::axe)}) {
    const int ownedBefore = account.OwnedCount(item);
    server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
    TakeRunReward(item, 1);
    RunSeconds(5);
    BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = item});
    RunSeconds(timedOutAndRepeated);
    EXPECT_EQ(account.OwnedCount(item), ownedBefore + 2) << item;
  }
}

// The server has credited the reward, but its reply is lost. Only the list of the bag or of the warehouse shows this.
TEST_F(LostRewards, ARewardIsNotCreditedTwiceIfABusyServerRefusesItsList) {
  const struct {
    int item;
    EN_NotifyType place;
    E_MSG_ID list;
  } cases[] = {{items::bread, NotifyType_Item, E_MSG_ID_GET_BAG_LIST},
               {items::timber, NotifyType_Store, E_MSG_ID_STORE_QUERY}};
  for (const auto& reward : cases) {
    SCOPED_TRACE(NameOf(reward.list));
    const auto countOwned = [&] { return account.OwnedCount(reward.item, reward.place); };
    const int ownedBefore = countOwned();
    LoseReplyTo([&] {
      TakeRunReward(reward.item, 1);
      server.RefuseNext(reward.list, E_SVR_RET_LOGIN_OVERLOAD);
    });
    RunSeconds(timedOutAndRepeated);
    EXPECT_EQ(countOwned(), ownedBefore + 1);
    TakeRunReward(reward.item, 1);
    RunSeconds(1);
    EXPECT_EQ(countOwned(), ownedBefore + 2);
  }
}

// The bag was full for the first reward, so that one waits for the next entry. The second one is requested while the
// client still waits for parts of the first.
TEST_F(LostRewards, TheNextRewardIsNotMistakenForAPartOfARefusedOne) {
  const int breadBefore = account.OwnedCount(items::bread);
  server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  TakeRunReward(items::bread, 1);
  RunSeconds(0.5);
  server.quirks.maxReplySeconds = 2;  // at least 1 s
  Shop_Module::GetModule().Refresh();
  TakeRunReward(items::bread, 1);
  RunSeconds(10);
  server.DisconnectAll();
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 2);
}

// The first reward has three loaves, and the bag has room for one. The server adds this loaf, and refuses the reward.
// The notification about the loaf comes 0.5 s later, when the player has earned the next reward already. The first
// request for that one fails.
TEST_F(LostRewards, APartOfARefusedRewardIsNotMistakenForTheNextOne) {
  const int breadBefore = account.OwnedCount(items::bread);
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum& request) {
    ++requests;
    if (requests == 1) return client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
    if (requests == 2) return client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_STOP_SERVICE);
    server.ChangeItems(account, {{items::bread, request.vecChangeItem.at(0)->iItemCount}});
    client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  TakeRunReward(items::bread, 3);
  TakeRunReward(items::bread, 2);
  RunSeconds(0.5);
  server.ChangeItems(account, {{items::bread, 1}});
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1 + 2);
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1 + 2);  // another request would bring the first loaf twice
}

// The bag is full, so the reward waits for the next entry. In the same moment, the player gets bread in another way. It
// must not be mistaken for a part of the reward.
TEST_F(LostRewards, ARefusedRewardIsNotLostIfThePlayerGetsTheSameItemMeanwhile) {
  const int breadBefore = account.OwnedCount(items::bread);
  server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  TakeRunReward(items::bread, 2);
  for (int frame = 0; frame < 5; ++frame) RunFrame();
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = items::bread});
  RunSeconds(5);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1);
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1 + 2);
}

// The server is too busy for the bag's list. So two things wait: an axe that the player has picked up, and then a
// reward. The bag has one free slot. If the reward took it, the axe would lie on the ground again. But a reward also
// comes into a full bag.
TEST_F(LostRewards, AFoundItemComesIntoTheBagBeforeALaterReward) {
  BackPack_Module& bag = BackPack_Module::GetModule();
  account.bag.clear();
  const int lastSlot = BackPack_Module::Capacity().value() - 1;
  for (int slot = 0; slot < lastSlot; ++slot) {
    const auto pickaxe = account.bag[slot] = Make<TBagSlot>();
    pickaxe->usIndex = slot;
    pickaxe->iItemID = items::pickaxe;
    pickaxe->iItemCount = 1;
    pickaxe->lUniqID = slot + 1;
  }
  bag.Refresh();
  RunSeconds(1);
  server.On(E_MSG_ID_GET_BAG_LIST, [](LobbyClient& client, const TMsgReqBagList&) {
    client.Refuse(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_LOGIN_OVERLOAD);
  });
  bag.Refresh();
  RunSeconds(1);
  bag.PickUp({.Numebr = 1, .IiD = items::axe});
  TakeRunReward(items::bread, 1);
  RunSeconds(1);
  RegisterBag(server);  // the server sends the list again
  RunSeconds(60);       // until the client requests it
  EXPECT_EQ(account.OwnedCount(items::axe), 1);
  EXPECT_EQ(account.OwnedCount(items::bread), 1);
}

// The player's axe breaks, but the server doesn't get to know it. So its next list brings the axe back, which must not
// be mistaken for the axe of the lost reward.
TEST_F(LostRewards, ABrokenToolThatComesBackIsNotMistakenForTheLostReward) {
  BackPack_Module& bag = BackPack_Module::GetModule();
  server.ChangeItems(account, {{items::axe, 1}});
  RunSeconds(1);
  PropData brokenAxe = *bag.GetModuleData().Find({.IiD = items::axe});
  brokenAxe.Wear = 0;
  server.IgnoreNext(E_MSG_ID_ITEM_WEAR_UPDATA);
  bag.UpdateItemWear(brokenAxe);
  RunSeconds(timedOutAndRepeated);  // now the client has the server's next list
  const int beansBefore = account.OwnedCount(beans);
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  TakeRunReward({{.Numebr = 1, .IiD = items::axe}, {.Numebr = 5, .IiD = beans}});
  RunSeconds(timedOutAndRepeated);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 5);
}

// The service of the rewards is silent, and the others work.
TEST_F(LostRewards, OtherRequestsWaitForOnlyOneRewardWithoutAReply) {
  bool isMailRead = false;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [](LobbyClient&, const TMsgReqBatchChangeItemNum&) {});
  server.On(E_MSG_ID_READ_MAIL, [&](LobbyClient&, const TMsgReqReadMail&) { isMailRead = true; });
  const auto readMail = [&] {
    constexpr int anyMail = 1;
    isMailRead = false;
    Mail_Module::GetModule().SendReadMailReq(anyMail, E_MAIL_TYPE_SYS_MAIL);
    RunSeconds(timedOutAndRepeated);
    return isMailRead;
  };
  for (const int count : {1, 2, 3}) TakeRunReward(beans, count);
  RunSeconds(1);
  EXPECT_TRUE(readMail());
  RunSeconds(10 * timedOutAndRepeated);  // until the client sends nothing more
  server.DisconnectAll();
  RunSeconds(3);
  EXPECT_TRUE(readMail());
}

// The server forgets the first report. Its reply to the second one counts for the first, so the client waits up to 75 s
// for another one.
TEST_F(LostRewards, ARewardDoesNotWaitForAForgottenReportOfAKill) {
  const int beansBefore = account.OwnedCount(beans);
  server.IgnoreNext(E_MSG_ID_REPORT_ACHI);
  for (int kill = 0; kill < 2; ++kill) Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 1);
  TakeRunReward(beans, 5);
  RunSeconds(2);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 5);
}

// The server has credited the reward, and only its reply is missing. After the next entry, the bag's list is missing,
// too.
TEST_F(LostRewards, OtherRequestsDoNotWaitForARewardThatHasCome) {
  bool isMailRead = false;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient&, const TMsgReqBatchChangeItemNum&) {
    server.ChangeItems(account, {{beans, 5}});
  });
  server.On(E_MSG_ID_READ_MAIL, [&](LobbyClient&, const TMsgReqReadMail&) { isMailRead = true; });
  TakeRunReward(beans, 5);
  RunSeconds(2);
  server.IgnoreNext(E_MSG_ID_GET_BAG_LIST);
  server.DisconnectAll();
  RunSeconds(3);
  constexpr int anyMail = 1;
  Mail_Module::GetModule().SendReadMailReq(anyMail, E_MAIL_TYPE_SYS_MAIL);
  RunSeconds(20);
  EXPECT_TRUE(isMailRead);
}

// The notification about the first reward comes 0.8 s after its reply. The second one is earned meanwhile, and the
// server refuses its first request.
TEST_F(LostRewards, ARewardIsNotMistakenForAnEarlierOneWhoseItemsComeLate) {
  const int beansBefore = account.OwnedCount(beans);
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  TakeRunReward(beans, 5);
  RunSeconds(0.3);
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    if (++requests == 1) return client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_STOP_SERVICE);
    server.ChangeItems(account, {{beans, 7}});
    client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
  });
  TakeRunReward(beans, 7);
  RunSeconds(0.5);
  server.ChangeItems(account, {{beans, 5}});  // the items of the first reward
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 5 + 7);
}

// The server refuses a loaf, and then the list that would show whether it has come all the same.
TEST_F(LostRewards, ARewardIsNotMistakenForAnotherOneWhoseListIsMissing) {
  const int breadBefore = account.OwnedCount(items::bread);
  server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_STOP_SERVICE);
  server.RefuseNext(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_GETUSERDATA_FAILED);
  TakeRunReward(items::bread, 1);
  RunSeconds(2);
  TakeRunReward({{.Numebr = 2, .IiD = items::bread}, {.Numebr = 5, .IiD = beans}});
  RunSeconds(40);
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1 + 2);
}

// The server refuses the first loaf for good, so the client requests the bag's list. The server is too busy for it. The
// other loaves have to wait for this list, but beans don't need it.
TEST_F(LostRewards, BeansDoNotWaitForTheListOfTheBag) {
  const int beansBefore = account.OwnedCount(beans);
  server.On(E_MSG_ID_GET_BAG_LIST, [](LobbyClient& client, const TMsgReqBagList&) {
    client.Refuse(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_LOGIN_OVERLOAD);
  });
  server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_ERR_INVALIDPARAM);
  for (const int count : {1, 2}) TakeRunReward(items::bread, count);
  TakeRunReward(beans, 5);
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(account.OwnedCount(beans), beansBefore + 5);
}

namespace {

// The server replies to each reward at once, but its items only come 0.7 s later.
struct LateItems : LostRewards {
  LateItems() {
    server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [this](LobbyClient& client, const TMsgReqBatchChangeItemNum& request) {
      ++requests;
      if (requests == refusedRequest) return client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_STOP_SERVICE);
      const auto& item = *request.vecChangeItem.at(0);
      lateItems.emplace(player.clock.MonotonicNs() + 700'000'000, LobbyServer::Item{item.iItemID, item.iItemCount});
      client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, TMsgResBatchChangeItemNum());
    });
    server.OnPoll([this] {
      while (!lateItems.empty() && lateItems.begin()->first <= player.clock.MonotonicNs())
        server.ChangeItems(account, {lateItems.extract(lateItems.begin()).mapped()});
    });
  }
  int requests = 0;                                     // for rewards
  int refusedRequest = 0;                               // the server refuses the one with this number. 0: none
  std::multimap<int64_t, LobbyServer::Item> lateItems;  // by the time when they come, ns
};

}  // namespace

// The player gets bread while the loaves of the first reward are still to come. If the client requested the second
// reward then, it would take the late loaves for this one, whose first request fails.
TEST_F(LateItems, AreNotMistakenForTheNextRewardWhenThePlayerGetsTheSameMeanwhile) {
  constexpr int twoBreads = 301;  // an offer of the shop
  Shop_Module& shop = Shop_Module::GetModule();
  const struct {
    const char* description;
    std::function<void()> press;
    int bread;
  } cases[] = {{"he picks it up", [] { BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = items::bread}); }, 1},
               {"he buys it", [&] { shop.SendBuySaleItemReq(*shop.Find(twoBreads)); }, 2}};
  server.ChangeItems(account, {{beans, 100}});
  for (const auto& [description, press, bread] : cases) {
    SCOPED_TRACE(description);
    const int breadBefore = account.OwnedCount(items::bread);
    requests = 0;
    refusedRequest = 2;
    TakeRunReward(items::bread, 3);
    TakeRunReward(items::bread, 5);
    press();
    RunSeconds(2 * reconnectedAndRepeated);
    EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 3 + 5 + bread);
  }
}

// The player presses a button three times, while the items of a reward are still to come. More rewards wait.
TEST_F(LateItems, DoNotLetAButtonWaitForAllRewards) {
  bool isMailRead = false;
  server.On(E_MSG_ID_READ_MAIL, [&](LobbyClient& client, const TMsgReqReadMail&) {
    isMailRead = true;
    client.SendReply(E_MSG_ID_READ_MAIL, TMsgResReadMail());
  });
  for (int reward = 0; reward < 10; ++reward) TakeRunReward(items::bread, 1);
  for (int press = 0; press < 3; ++press) {
    const int requestsBefore = requests;
    EXPECT_TRUE(RunUntil([&] { return requests > requestsBefore; }));
    constexpr int anyMail = 1;
    isMailRead = false;
    Mail_Module::GetModule().SendReadMailReq(anyMail, E_MAIL_TYPE_SYS_MAIL);
    EXPECT_TRUE(RunUntil([&] { return isMailRead; }));
    EXPECT_LE(requests, requestsBefore + 2);  // this reward, and perhaps the next one
  }
}

// An award that is doubled for an ad waits until the items of a reward have come. If the player could claim it without
// the ad meanwhile, he would get only half of it.
TEST_F(LateItems, DoNotLetThePlayerClaimAnAwardWithoutTheAdThatHeHasWatched) {
  std::vector<bool> areForAd;  // of each claim
  server.On(E_MSG_ID_GET_HONOR_AWARD, [&](LobbyClient& client, const TMsgReqGetHonorAward& request) {
    areForAd.push_back(request.bAdDouble);
    client.SendReply(E_MSG_ID_GET_HONOR_AWARD, TMsgRspGetHonorAward());
  });
  TakeRunReward(items::bread, 1);
  ASSERT_TRUE(RunUntil([&] { return requests == 1 && !ProtoController::HasPendingRequests(); }));
  constexpr int award = 1;
  for (const bool hasWatchedAd : {true, false}) {
    Achievement_Module::GetModule().SendGetHonorAwardReq(award, hasWatchedAd);
    RunSeconds(0.1);
  }
  EXPECT_THAT(areForAd, IsEmpty());
  RunSeconds(2);
  EXPECT_THAT(areForAd, ElementsAre(true));
}

// The reply is lost, so the client enters the game again. The player must not claim the award without the ad meanwhile.
TEST_F(LostRewards, AnAwardForAnAdCannotBeClaimedWithoutItWhileItsResultIsUnknown) {
  std::vector<bool> areForAd;  // of each claim
  server.On(E_MSG_ID_GET_HONOR_AWARD, [&](LobbyClient& client, const TMsgReqGetHonorAward& request) {
    areForAd.push_back(request.bAdDouble);
    if (areForAd.size() > 1) client.SendReply(E_MSG_ID_GET_HONOR_AWARD, TMsgRspGetHonorAward());
  });
  constexpr int award = 1;
  Achievement_Module& achievements = Achievement_Module::GetModule();
  achievements.SendGetHonorAwardReq(award, true);
  while (!ProtoController::IsPending(E_MSG_ID_ENTER_GAME)) player.RunFrame();
  achievements.SendGetHonorAwardReq(award, false);
  RunSeconds(reconnectedAndRepeated);
  EXPECT_THAT(areForAd, ElementsAre(true, true));
}

// --- tickets: each ad also brings 2 of them

TEST_F(LostRewards, ARewardDoesNotWaitForeverForTheTicketsOfAnAd) {
  const int breadBefore = account.OwnedCount(items::bread);
  server.On(E_MSG_ID_WATCH_AD, [](LobbyClient&, const TMsgReqWatchAD&) {});  // never replies
  RequestAdTickets();
  RunSeconds(20);
  TakeRunReward(items::bread, 1);
  RunSeconds(100);  // the request for the tickets ends after 75 s
  EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 1);
}

TEST_F(LostRewards, TheTicketsOfAnAdComeAfterTheNextEntryIfABusyServerRefusesThem) {
  for (const int errorCode : {E_SVR_RET_TOO_OFTEN, E_SVR_RET_LOGIN_OVERLOAD}) {
    SCOPED_TRACE(errorCode);
    const int ticketsBefore = account.OwnedCount(tickets);
    server.RefuseNext(E_MSG_ID_WATCH_AD, errorCode);
    RequestAdTickets();
    RunSeconds(2);
    server.DisconnectAll();
    RunSeconds(reconnectedAndRepeated);
    EXPECT_GT(account.OwnedCount(tickets), ticketsBefore);
  }
}

// The tickets of the first ad come 0.8 s after its reply. They must not be mistaken for those of the second ad,
// whose request is lost.
TEST_F(LostRewards, RequestsTheTicketsOfTheSecondAdAgainWhenItsRequestWasLost) {
  constexpr int ticketsOfAnAd = 2;
  const int ticketsBefore = account.OwnedCount(tickets);
  int requests = 0;
  server.On(E_MSG_ID_WATCH_AD, [&](LobbyClient& client, const TMsgReqWatchAD&) {
    ++requests;
    if (requests == 2) return client.Close();  // the request for the second ad is lost
    if (requests == 3) server.ChangeItems(account, {{tickets, ticketsOfAnAd}});
    client.SendReply(E_MSG_ID_WATCH_AD, TMsgResWatchAD());
  });
  for (int ad = 0; ad < 2; ++ad) RequestAdTickets();
  RunSeconds(0.8);
  server.ChangeItems(account, {{tickets, ticketsOfAnAd}});  // those of the first ad
  RunSeconds(20);
  EXPECT_EQ(requests, 3);
  EXPECT_EQ(account.OwnedCount(tickets), ticketsBefore + 2 * ticketsOfAnAd);
}

// The player watches an ad after the client has connected again, but before the server has let it into the game.
TEST_F(LostRewards, TheTicketsOfAnAdWaitForTheEntry) {
  const auto loseConnectionAndRequestTickets = [this](double maxSeconds) {
    const int ticketsBefore = account.OwnedCount(tickets);
    server.DisconnectAll();
    RunSeconds(2);
    RequestAdTickets();
    RunSeconds(maxSeconds);
    EXPECT_GT(account.OwnedCount(tickets), ticketsBefore);
  };
  for (const int errorCode : {E_SVR_RET_LOGIN_OVERLOAD, E_SVR_RET_FAILED, E_SVR_RET_GETUSERDATA_FAILED}) {
    SCOPED_TRACE(errorCode);
    server.RefuseNext(E_MSG_ID_ENTER_GAME, errorCode);  // the client tries again after 5 s
    loseConnectionAndRequestTickets(10);
  }
  server.quirks.maxReplySeconds = 20;    // each reply takes 10 to 20 s
  loseConnectionAndRequestTickets(100);  // the tickets wait for the entry, and for all lists that follow
}

// --- goods that the player gets for an ad

TEST_F(LostRewards, GetsTheShopsGoodsForAnAdWhenTheRequestOrItsReplyIsLost) {
  const Ref offer = Shop_Module::GetModule().AdShopGoods(AdShopGroupType::Free).at(0);
  const int countInOffer = CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum;
  for (bool* const fault : {&server.ignoresRequests, &server.dropsReplies}) {
    const int ownedBefore = account.OwnedCount(offer->iItemId);
    *fault = true;
    Shop_Module::GetModule().BuyForAd(*offer);
    RunSeconds(1);
    *fault = false;
    server.DisconnectAll();
    RunSeconds(reconnectedAndRepeated);
    EXPECT_EQ(account.OwnedCount(offer->iItemId), ownedBefore + countInOffer);
  }
}

TEST_F(LostRewards, GetsTheMerchantsGoodsForAnAdWhenTheRequestIsLost) {
  const int wheatBefore = OwnedInStore(items::wheat);
  server.ignoresRequests = true;
  BuyWheatForAd();
  RunSeconds(1);
  server.ignoresRequests = false;
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(OwnedInStore(items::wheat), wheatBefore + offeredWheat);
}

// The shop needs a minute for each request, and also gives the goods if the connection has been lost meanwhile. After
// the loss, its next reply shows that it has done this. If the client didn't wait for it, it would request the goods
// again, and get them twice.
TEST_F(LostRewards, GetsTheGoodsOfAnAdOnceThoughTheShopIsSlow) {
  const Ref offer = Shop_Module::GetModule().AdShopGoods(AdShopGroupType::Free).at(0);
  const int ownedBefore = account.OwnedCount(offer->iItemId);
  std::multimap<int64_t, std::function<void()>> work;  // of the shop, by the time when it is done, ns
  const auto doLater = [&](std::function<void()> step) {
    work.emplace(player.clock.MonotonicNs() + 60'000'000'000, std::move(step));
  };
  server.OnPoll([&] {
    while (!work.empty() && work.begin()->first <= player.clock.MonotonicNs()) work.extract(work.begin()).mapped()();
  });
  server.On(E_MSG_ID_BUY_SALE_ITEM, [&](LobbyClient&, const TMsgReqBuySaleItem&) {
    doLater([&] { server.ChangeItems(account, {{offer->iItemId, 1}}); });
  });
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, [&](LobbyClient& client, const TMsgReqQuerySaleItemList&) {
    doLater([sender = Weak(&client)] {
      if (sender) sender->SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, TMsgResQuerySaleItemList());
    });
  });
  Shop_Module::GetModule().BuyForAd(*offer);
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(200);
  EXPECT_EQ(account.OwnedCount(offer->iItemId), ownedBefore + 1);
}

// The server has credited the goods, but its reply is lost, and then it doesn't send the lists that would show them.
TEST_F(LostRewards, GetsTheGoodsOfAnAdOnceThoughTheListsOfHisItemsAreMissing) {
  const Ref offer = Shop_Module::GetModule().AdShopGoods(AdShopGroupType::Free).at(0);
  const int countInOffer = CDTMgr::Instance().DT_SaleItem.GetDataById(offer->iSaleId)->iItemNum;
  for (const int silentSeconds : {30, 120, 300}) {
    SCOPED_TRACE(silentSeconds);
    constexpr int64_t dayNs = 24LL * 60 * 60 * 1'000'000'000;
    player.clock.AdvanceNs(dayNs);  // he can buy it again
    const int ownedBefore = account.OwnedCount(offer->iItemId);
    server.On(E_MSG_ID_STORE_QUERY, [](LobbyClient&, const TMsgReqStoreQuery&) {});
    server.On(E_MSG_ID_GET_BAG_LIST, [](LobbyClient&, const TMsgReqBagList&) {});
    LoseReplyTo([&] { Shop_Module::GetModule().BuyForAd(*offer); });
    RunSeconds(silentSeconds);
    RegisterWareHouse(server), RegisterBag(server);  // the server sends these lists again
    RunSeconds(200);
    EXPECT_EQ(account.OwnedCount(offer->iItemId), ownedBefore + countInOffer);
  }
}

TEST_F(LostRewards, GetsTheMerchantsNewGoodsForAnAdWhenTheRequestIsLost) {
  int requests = 0;
  server.On(E_MSG_ID_HHZ_STORE_REFRESH, [&](LobbyClient& client, const TMsgReqHHZStoreRefresh&) {
    ++requests;
    client.SendReply(E_MSG_ID_HHZ_STORE_REFRESH, TMsgResHHZStoreRefresh());
  });
  for (const bool hasWatchedAd : {true, false}) {  // without an ad, a repetition could charge him twice
    server.ignoresRequests = true;
    NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);
    RunSeconds(1);
    server.ignoresRequests = false;
    server.DisconnectAll();
    RunSeconds(reconnectedAndRepeated);
    EXPECT_EQ(std::exchange(requests, 0), hasWatchedAd ? 1 : 0);
  }
}

// The server has put out new goods already, and gives them only once a day.
TEST_F(LostRewards, ReadsNoErrorWhenTheRepetitionIsRefused) {
  int requests = 0;
  server.On(E_MSG_ID_HHZ_STORE_REFRESH, [&](LobbyClient& client, const TMsgReqHHZStoreRefresh&) {
    if (++requests > 1) client.Refuse(E_MSG_ID_HHZ_STORE_REFRESH, E_SVR_RET_ALREADY_GET_REWARD);
  });
  const auto recorder = Make<Recorder>();
  constexpr bool hasWatchedAd = true;
  NPCTask_Module::SendReqHHZStoreRefresh(hasWatchedAd);
  RunSeconds(1);
  server.DisconnectAll();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(requests, 2);
  EXPECT_THAT(Recorder::Take(), Not(Contains(testing::StartsWith("tip "))));
}

// --- awards, which an ad doubles

TEST_F(LostRewards, GetsTheAwardsOfADayForAnAdWhenTheRequestsOrTheirRepliesAreLost) {
  constexpr int timberBounty = 12, soupForTimber = 2, dailyBread = 2;  // the bread is the traveller's daily award
  constexpr int64_t dayNs = 24LL * 60 * 60 * 1'000'000'000;
  constexpr bool hasWatchedAd = true;
  for (bool* const fault : {&server.ignoresRequests, &server.dropsReplies}) {
    player.clock.AdvanceNs(dayNs);  // there are new awards
    account.store[items::timber] = 3;
    RefreshLikeALogin();
    const int breadBefore = account.OwnedCount(items::bread), soupBefore = account.OwnedCount(items::pumpkinSoup);
    *fault = true;
    NPCTask_Module::SendNpcDaliyAward(hasWatchedAd);
    NpcRewardTask_Module::GetModule().ReqDrawDayTaskAward(timberBounty, hasWatchedAd);
    RunSeconds(1);
    *fault = false;
    server.DisconnectAll();
    RunSeconds(reconnectedAndRepeated);
    EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 2 * dailyBread);
    EXPECT_EQ(account.OwnedCount(items::pumpkinSoup), soupBefore + 2 * soupForTimber);
  }
}

// --- harvests. For an ad, the player gets twice as much of all that is ripe or grown

TEST_F(LostRewards, HarvestsTwofoldForAnAdWhenTheRequestsOrTheirRepliesAreLost) {
  constexpr int wheatOfAPlot = 5, breadOfAHen = 3, hen = 1;
  constexpr double ripeAfter = 102;                              // s
  constexpr const char* watchAd = "观看广告";                    // "watch the ad"
  AdPopMoudle::GetModule().GetModuleData().AdMaxCountDict = {};  // no daily limits
  auto& animals = account.GetData<Ranch>().animals;
  for (bool* const fault : {&server.ignoresRequests, &server.dropsReplies}) {
    for (const int plot : {1, 2}) {
      account.store[items::wheatSeed] = 1;
      Farm_Module::GetModule().GetModuleData().plotToSow = plot;
      Farm_Module::SendReqFarming(items::wheatSeed);
      RunSeconds(0.5);
    }
    // The player gets bread for a grown hen. Then the hen is gone, so each round adds new ones.
    for (const int slot : {1, 2})
      animals.push_back({.slot = slot, .kind = hen, .stage = EN_ANIMAL_STATUS_GROWN, .hasEaten = true});
    Rangeland_Module::GetModule().Refresh();
    RunSeconds(ripeAfter);
    const auto loseAd = [&] {
      *fault = true;
      hand.Press(watchAd);
      RunSeconds(1);
      *fault = false;
      server.DisconnectAll();
      RunSeconds(reconnectedAndRepeated);
      hand.Press("返回");  // "back": closes the window with the tickets of the ad
    };

    const int wheatBefore = OwnedInStore(items::wheat), breadBefore = account.OwnedCount(items::bread);
    hand.Use(*FindPlotNode(1));
    RunSeconds(0.5);
    loseAd();
    EXPECT_EQ(OwnedInStore(items::wheat), wheatBefore + 2 * 2 * wheatOfAPlot);
    Rangeland_Module::GetModule().Reap(1);
    RunSeconds(0.5);
    loseAd();
    EXPECT_EQ(account.OwnedCount(items::bread), breadBefore + 2 * 2 * breadOfAHen);
  }
}

// --- without a connection

TEST_F(LostRewards, AnAdWithoutAConnectionGivesItsRewardAfterTheEntry) {
  std::vector<std::string> rewardedAds;
  server.Close();
  RunSeconds(1);
  EXPECT_TRUE(WatchAd([&] { rewardedAds.push_back("first"); }));
  RunSeconds(1);
  EXPECT_FALSE(WatchAd([&] { rewardedAds.push_back("second"); }));  // the first one hasn't given its reward yet
  WaitForRetryQuestion();
  server.DamageNextReply(E_MSG_ID_ENTER_GAME);
  OpenServerAndRetry();
  RunSeconds(2);
  EXPECT_THAT(rewardedAds, IsEmpty());
  RunSeconds(6);  // the client enters again after 5 s
  EXPECT_THAT(rewardedAds, ElementsAre("first"));
}

TEST_F(LostRewards, GetsBothALostRewardAndTheGoodsOfAnAdWithoutAConnection) {
  const auto countWheat = [this] { return account.OwnedCount(items::wheat) + OwnedInStore(items::wheat); };
  const int wheatBefore = countWheat();
  server.ignoresRequests = true;
  TakeRunReward(items::wheat, 3);
  RunSeconds(1);
  server.Close();
  server.ignoresRequests = false;
  RunSeconds(1);
  WatchAd(BuyWheatForAd);
  WaitForRetryQuestion();
  OpenServerAndRetry();
  RunSeconds(reconnectedAndRepeated);
  EXPECT_EQ(countWheat(), wheatBefore + 3 + offeredWheat);
}

// There is a new connection, but the client hasn't entered the game on it yet. Meanwhile, the player begins a run,
// breaks his axe, and finishes the run. All this is reported after the entry.
TEST_F(LostRewards, ReportsWhatHappensBeforeTheEntry) {
  server.ChangeItems(account, {{items::axe, 1}});
  RunSeconds(1);
  int finishedRuns = 0;
  server.On(E_MSG_ID_SINGLE_PLAY_FINISH, [&](LobbyClient& client, const TMsgReqSinglePlayFinish&) {
    ++finishedRuns;
    client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, TMsgResSinglePlayFinish());
  });
  const int lostConnection = QVNetwork::Instance()->ConnectionNumber();
  server.DisconnectAll();
  while (QVNetwork::Instance()->ConnectionNumber() == lostConnection) RunFrame();
  Battle_Module::GetModule().SendSingleGameStartReq();
  PropData brokenAxe = *BackPack_Module::GetModule().GetModuleData().Find({.IiD = items::axe});
  brokenAxe.Wear = 0;
  BackPack_Module::GetModule().UpdateItemWear(brokenAxe);
  constexpr bool isWon = true;
  Battle_Module::GetModule().SendGameOver(isWon);
  RunSeconds(20);
  EXPECT_EQ(account.OwnedCount(items::axe), 0);
  EXPECT_EQ(finishedRuns, 1);
}
