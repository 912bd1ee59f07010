// The reward of a run must reach the player exactly once, however the client ends. The client stores the reward, and
// sends it again after the next start.
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <optional>
#include <random>

#include "app/lobby/login.h"
#include "app/town_login.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "core/config/save_local_data.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/mail/mail_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "platform/device.h"
#include "platform/engine/settings.h"
#include "proto/account.h"
#include "proto/museum.h"
#include "proto/single_play.h"
#include "proto/task.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/post.h"
#include "support/level_run.h"
#include "support/lobby_test.h"
#include "support/recorder.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

namespace {

class RewardTest : public testing::Test {
 protected:
  RewardTest() {
    RegisterFeatures(server);
    StartClient();
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // the last player's name, which the login would fill in
    TownLogin{.account = "player_5"}.Run(server, hand, [this] { player->RunFrame(); });
    account = &AccountOf(server, "player_5");
  }
  void StartClient() {  // also ends all troubles of the server
    player.reset();
    constexpr int64_t notLoggedIn = 0;
    player.emplace(server.port, notLoggedIn, [this] { server.PollUntilIdle(); });
    server.ignoresRequests = server.dropsReplies = false;
  }
  void StartClientAndLogIn() {
    StartClient();
    while (!IsOpen(PanelType::WindowID_Login)) player->RunFrame();
    player->RunFrame();
    hand.Press("登录");      // log in
    player->RunSeconds(10);  // the client also requests the stored rewards
  }
  void KillClient() {  // as the system does: the client writes nothing at its end
    const std::filesystem::path settings = Folders::persistent + "/settings", settingsNow = settings.string() + ".now";
    std::filesystem::copy_file(settings, settingsNow);
    player.reset();
    std::filesystem::rename(settingsNow, settings);
  }
  void PickUpWithoutConnection(std::initializer_list<int> breadCounts) {  // in a run. Then the system ends the client
    StartRun();
    server.Close();
    player->RunSeconds(1);
    for (const int count : breadCounts) BackPack_Module::GetModule().PickUp({.Numebr = count, .IiD = bread});
    KillClient();
    server.Open();
  }
  void StartRun() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || IsOpen(PanelType::WindowID_Loading)) player->RunFrame();
    beansBefore = account->OwnedCount(beans);
    breadBefore = account->OwnedCount(bread);
    timberBefore = account->store[timber];
  }
  // The result of a run is shown, and the player hasn't collected his reward yet.
  void WinRun() { FinishRun({.bWin = true, .Golds = 400}); }
  void LoseRun() { FinishRun({}); }  // the hero dies at once, and earns no beans
  // Begins a run, and posts its result in place of the logic, so that the reward is always the same.
  void FinishRun(LMEvent_OnGameOver result) {
    StartRun();
    result.OutBPItems = {{.Numebr = 2, .IiD = bread}, {.Numebr = 3, .IiD = timber}};
    X2MBridge::Post(std::move(result));
    player->RunSeconds(1);
  }
  void BeginFightWithGold(int gold = 400) {  // the hero finds gold, and enters a room with monsters
    WorldMgr::Get()->EntHost()->BattleData().PickGold(gold);
    CMapMgr::Get()->GetCurRoomInstance()->SetRoomState(ERoomState::eFight);
    player->RunSeconds(1);
  }
  void LogOutByServer() {
    server.Push(account->uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    player->RunSeconds(1);
  }
  void GiveUp() {
    PressAndWait("暂停");      // "pause"
    PressAndWait("返回大厅");  // "back to the town"
  }
  void PressAndWait(const char* text) {
    hand.Press(text);
    player->RunSeconds(1);
  }
  static constexpr int beansOfRun = 30 + 400 / 4;  // 30 for the map, and one for each 4 gold
  static constexpr int beansOfLostRun = 400 / 4;   // none for the map
  // Since StartRun(), the player has got the items of that run, and its beans so many times.
  void ExpectPaid(int beanTimes = 1) {
    EXPECT_EQ(account->OwnedCount(beans) - beansBefore, beanTimes * beansOfRun);
    EXPECT_EQ(account->OwnedCount(bread) - breadBefore, 2);
    EXPECT_EQ(account->store[timber] - timberBefore, 3);
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }

  static constexpr int beans = 10, bread = 30101, timber = 30202;             // items. Timber goes into the warehouse
  static constexpr const char *collect = "领取", *collectTwice = "双倍领取";  // buttons
  LobbyServer server;
  std::optional<LobbyPlayer> player;
  Hand hand{[this] { player->RunFrame(); }};
  LobbyAccount* account = nullptr;
  int beansBefore = 0, breadBefore = 0, timberBefore = 0;
};

}  // namespace

TEST_F(RewardTest, TheRewardIsPaidOnceHoweverTheClientEnds) {
  const std::pair<const char*, std::function<void()>> endings[] = {
      {"the player only sees the reward", [] {}},
      {"the server doesn't get the request",
       [&] {
         server.ignoresRequests = true;
         PressAndWait(collect);
       }},
      {"the client doesn't get the reply",
       [&] {
         server.dropsReplies = true;
         PressAndWait(collect);
       }},
      {"the client gets the reply", [&] { PressAndWait(collect); }},
      {"the server throws the player out", [&] { LogOutByServer(); }}};
  for (const auto& [description, end] : endings) {
    SCOPED_TRACE(description);
    WinRun();
    end();
    for (int start = 1; start <= 2; ++start) {
      StartClientAndLogIn();
      ExpectPaid();
    }
  }
}

TEST_F(RewardTest, WhatWasPickedUpWithoutAConnectionComesThoughTheSystemEndsTheClient) {
  PickUpWithoutConnection({1, 2});
  for (int start = 1; start <= 2; ++start) {
    StartClientAndLogIn();
    EXPECT_EQ(account->OwnedCount(bread) - breadBefore, 1 + 2) << "after start " << start;
  }
}

// The hero can be revived once, so the player is asked after the first death. After the second one, the death is shown
// for some seconds before the result.
TEST_F(RewardTest, TheRewardIsPaidWhenThePlayerClosesTheGameAtTheDeathOfHisHero) {
  const auto die = [&] {
    LevelRun::Kill(*WorldMgr::Get()->EntHost());
    player->RunSeconds(1);
  };
  const auto revive = [&] {
    X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    player->RunSeconds(10);  // until he can be hurt again
  };
  const struct {
    const char* description;
    std::function<void()> play;
  } cases[] = {{"the hero is dead", die},
               {"he was revived, and the run goes on", [&] { die(), revive(); }},
               {"he is dead for good", [&] { die(), revive(), die(); }},
               {"the player gives up, and collects the reward", [&] {
                  die();
                  PressAndWait("放弃");  // "give up"
                  PressAndWait(collect);
                }}};
  for (const auto& [description, play] : cases) {
    SCOPED_TRACE(description);
    StartRun();
    WorldMgr::Get()->EntHost()->BattleData().PickGold(400);
    play();
    EXPECT_FALSE(IsOpen(PanelType::WindowID_GameOver));
    for (int start = 1; start <= 2; ++start) {
      StartClientAndLogIn();
      EXPECT_EQ(account->OwnedCount(beans) - beansBefore, beansOfLostRun);
    }
  }
}

// The player gets what he has earned before the last fight began.
TEST_F(RewardTest, ARunThatIsCutOffIsPaidOnce) {
  const auto loseBattleServer = [&] {
    X2MBridge::Post(NMEvent_UDPOffLine{.state = NMEvent_UDPOffLine::Lost});
    player->RunSeconds(1);
    PressAndWait("确定");  // "OK": he was disconnected
  };
  const struct {
    const char* description;
    std::function<void()> end;
    int paidBeans;
  } cases[] = {{"the device ends the game", [] {}, beansOfLostRun},
               {"the lobby server was away for a moment before that",
                [&] {
                  server.DisconnectAll();
                  player->RunSeconds(10);
                  EXPECT_EQ(account->OwnedCount(beans), beansBefore) << "the run goes on";
                },
                beansOfLostRun},
               {"the server throws the player out", [&] { LogOutByServer(); }, beansOfLostRun},
               {"the battle server is silent", loseBattleServer, beansOfLostRun},
               {"the player gives up", [&] { GiveUp(); }, 0}};
  for (const auto& [description, end, paidBeans] : cases) {
    SCOPED_TRACE(description);
    StartRun();
    BeginFightWithGold();
    end();
    for (int start = 1; start <= 2; ++start) {
      StartClientAndLogIn();
      EXPECT_EQ(account->OwnedCount(beans) - beansBefore, paidBeans);
    }
  }
}

// In a team, a friend may open another room after the run was won.
TEST_F(RewardTest, AFightAfterTheEndOfTheRunChangesNothing) {
  for (const bool isCollected : {false, true}) {
    SCOPED_TRACE(isCollected);
    WinRun();
    BeginFightWithGold();
    if (isCollected) PressAndWait(collect);
    StartClientAndLogIn();
    ExpectPaid();
  }
}

TEST_F(RewardTest, AFightDoesNotRequestALostRewardAgain) {
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient&, const TMsgReqBatchChangeItemNum&) { ++requests; });
  WinRun();
  PressAndWait(collect);
  player->RunSeconds(100);  // until the client has repeated the request, and waits for the next entry
  EXPECT_EQ(std::exchange(requests, 0), 2);
  StartRun();
  BeginFightWithGold();
  player->RunSeconds(40);
  EXPECT_EQ(requests, 0);
}

TEST_F(RewardTest, TheRewardIsPaidAtTheNextLoginWhenThePlayerIsLoggedOutAtTheDeathOfHisHero) {
  StartRun();
  WorldMgr::Get()->EntHost()->BattleData().PickGold(400);
  LevelRun::Kill(*WorldMgr::Get()->EntHost());
  player->RunSeconds(1);
  server.Push(account->uin, E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
  while (!IsOpen(PanelType::WindowID_Login) || IsOpen(PanelType::WindowID_Loading)) player->RunFrame();
  player->RunSeconds(1);
  PressAndWait("确定");  // "OK": he was logged out
  PressAndWait("登录");  // log in
  player->RunSeconds(10);
  EXPECT_EQ(account->OwnedCount(beans) - beansBefore, beansOfLostRun);
}

TEST_F(RewardTest, TheRewardIsStillDoubledWhenTheClientEndsBeforeTheServerAnswers) {
  WinRun();
  server.ignoresRequests = true;
  PressAndWait(collectTwice);
  StartClientAndLogIn();
  ExpectPaid(2);  // twice the beans. The items are never doubled
}

TEST_F(RewardTest, TheRewardIsPaidWhenTheNextBattleClosesItsWindow) {
  WinRun();
  CGameBoot::Instance()->EnterToBattle();  // a friend has started the team's next run
  player->RunSeconds(5);
  ExpectPaid();
  StartClientAndLogIn();
  ExpectPaid();  // not a second time
}

// The server doesn't get the request for the reward of the first run, nor its repetition.
TEST_F(RewardTest, TheRewardIsPaidAlsoWhenTheNextRunEndsBeforeTheServerAnswers) {
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  WinRun();
  PressAndWait(collect);
  const int beansBeforeBoth = beansBefore, breadBeforeBoth = breadBefore, timberBeforeBoth = timberBefore;
  WinRun();
  // After 75 s without a reply, the client logs in again, and repeats the request if nothing was paid.
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  player->RunSeconds(160);                                 // until the repetition is lost, too
  ASSERT_EQ(account->OwnedCount(beans), beansBeforeBoth);  // nothing was paid so far
  CGameBoot::Instance()->EnterToBattle();
  player->RunSeconds(5);
  StartClientAndLogIn();
  EXPECT_EQ(account->OwnedCount(beans) - beansBeforeBoth, 2 * beansOfRun);
  EXPECT_EQ(account->OwnedCount(bread) - breadBeforeBoth, 2 * 2);
  EXPECT_EQ(account->store[timber] - timberBeforeBoth, 2 * 3);
}

// While a request waits for its reply, others have to wait, too. So one without any reply is given up in the end.
TEST_F(RewardTest, TheRewardIsGivenUpAfterTenRequestsWithoutAReply) {
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient&, const TMsgReqBatchChangeItemNum&) { ++requests; });
  WinRun();
  for (int start = 1; start <= 12; ++start) StartClientAndLogIn();
  EXPECT_EQ(requests, 10);
}

TEST_F(RewardTest, TheRewardIsGivenUpWhenTheServerClosesTenConnectionsBecauseOfIt) {
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    ++requests;
    client.Close();
  });
  WinRun();
  PressAndWait(collect);
  player->RunSeconds(300);
  EXPECT_EQ(requests, 10);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
  EXPECT_FALSE(IsOpen(PanelType::WindowID_CommonPopPanel)) << "the player needn't answer any question";
}

namespace {

// While this exists, the client can't write its settings. It would write them to a temporary file first, but here a
// folder has the name of that file.
struct FullDisk {
  FullDisk() { std::filesystem::create_directories(temporaryFile / "not empty"); }
  ~FullDisk() {
    std::filesystem::remove_all(temporaryFile);
    const auto isFromSave = testing::StartsWith("stored settings: ");
    EXPECT_THAT(TakeFailures(), testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each(isFromSave)));
  }
  FullDisk(const FullDisk&) = delete;
  const std::filesystem::path temporaryFile = Folders::persistent + "/settings." + std::to_string(getpid());
};

}  // namespace

// The disk still has the reward, and the client can't remove it there.
TEST_F(RewardTest, TheRewardIsNotPaidAgainAtEachStartWithAFullDisk) {
  WinRun();
  const FullDisk disk;
  PressAndWait(collect);
  for (int start = 1; start <= 3; ++start) {
    StartClientAndLogIn();
    ExpectPaid();
  }
}

TEST_F(RewardTest, WhatWasPickedUpWithoutAConnectionWaitsWhileTheDiskIsFull) {
  PickUpWithoutConnection({1});
  {
    const FullDisk disk;
    StartClientAndLogIn();
    EXPECT_EQ(account->OwnedCount(bread), breadBefore);
  }
  StartClientAndLogIn();
  EXPECT_EQ(account->OwnedCount(bread), breadBefore + 1);
}

TEST_F(RewardTest, AGivenUpRunIsNotPaidWhenTheDiskWasFullAtTheBeginningOfItsFight) {
  StartRun();
  {
    const FullDisk disk;
    BeginFightWithGold();
  }
  StoredSettings::Save();  // another part of the client does this, and so the disk has the reward all the same
  GiveUp();
  StartClientAndLogIn();
  EXPECT_EQ(account->OwnedCount(beans), beansBefore);
}

// The client notes each request on the disk before it sends it. If it can't, it would request this reward again after
// each start, so the reward waits. Beans that the player gets meanwhile aren't mistaken for it.
TEST_F(RewardTest, ARewardOfTheLastRunWaitsUntilTheDiskHasRoom) {
  WinRun();
  {
    const FullDisk disk;
    StartClientAndLogIn();
    constexpr int moreThanRequestsWithoutAReply = 12;  // after ten of those, a reward would be given up
    for (int login = 1; login <= moreThanRequestsWithoutAReply; ++login) {
      server.DisconnectAll();
      player->RunSeconds(10);
    }
    EXPECT_EQ(account->OwnedCount(beans), beansBefore);
    server.ChangeItems(*account, {{beans, 5}});
    beansBefore += 5;
    player->RunSeconds(1);
  }
  server.DisconnectAll();
  player->RunSeconds(10);
  ExpectPaid();
  StartClientAndLogIn();
  ExpectPaid();
}

// Another part of the client may write to the disk as soon as it has room. The reward must not be noted there as
// requested, or the next start would take the beans that the player gets meanwhile for it.
TEST_F(RewardTest, ARewardThatHasWaitedForTheDiskIsPaidAfterTheNextStart) {
  WinRun();
  {
    const FullDisk disk;
    StartClientAndLogIn();
  }
  StoredSettings::Save();
  server.ChangeItems(*account, {{beans, 5}});
  beansBefore += 5;
  StartClientAndLogIn();
  ExpectPaid();
}

// The disk has the number of beans from before the first request. If the reward waited, the next start would take the
// beans that the player gets meanwhile for this reward.
TEST_F(RewardTest, ARewardWithoutAReplyIsRequestedAgainThoughTheDiskIsFull) {
  WinRun();
  server.ignoresRequests = true;
  PressAndWait(collect);
  const FullDisk disk;
  for (int start = 1; start <= 3; ++start) {
    StartClientAndLogIn();
    server.ChangeItems(*account, {{beans, 5}});
    beansBefore += 5;
    player->RunSeconds(1);
    ExpectPaid();
  }
}

// The same, but the disk only becomes full after the request of the next start. The client also ends while it is full.
TEST_F(RewardTest, AStoredRewardIsRequestedAgainThoughTheDiskHasBecomeFull) {
  WinRun();
  server.IgnoreNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);
  StartClientAndLogIn();
  const FullDisk disk;
  server.DisconnectAll();
  player->RunSeconds(10);
  server.ChangeItems(*account, {{beans, 5}});
  beansBefore += 5;
  player->RunSeconds(1);
  StartClientAndLogIn();
  ExpectPaid();
}

// The player has no room for the reward, or something is wrong with the server. What he gains until the next entry
// isn't taken for this reward.
TEST_F(RewardTest, ARewardThatIsRefusedForNowIsPaidAfterTheNextEntry) {
  int refusal = 0, entries = 0;  // refusal 0: the server pays
  const auto refuseNext = [&] { server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, refusal); };
  server.OnPlayerEnter([&](const LobbyAccount&) {
    ++entries;
    if (refusal != 0) refuseNext();
  });
  const struct {
    int errorCode;
    int entries;  // that the refusal causes: after some errors, the server may have paid all the same
  } cases[] = {{E_SVR_RET_GOODS_LIMIT_MAX, 0},
               {E_SVR_RET_BAG_ITEM_FULL, 0},
               {E_SVR_RET_FAILED, 0},
               {E_SVR_RET_TOO_OFTEN, 0},
               {-1, 0},
               {E_SVR_RET_STOP_SERVICE, 1}};
  for (const auto& [errorCode, expectedEntries] : cases) {
    for (const bool isRestarted : {false, true}) {
      SCOPED_TRACE(testing::Message() << errorCode << (isRestarted ? ", restarted" : ""));
      WinRun();
      refusal = errorCode;
      refuseNext();
      entries = 0;
      PressAndWait(collect);
      player->RunSeconds(30);
      EXPECT_EQ(account->OwnedCount(beans), beansBefore);
      EXPECT_EQ(entries, expectedEntries);

      refusal = 0;
      server.ChangeItems(*account, {{beans, 5}});
      beansBefore += 5;
      player->RunSeconds(1);
      if (!isRestarted) {
        server.DisconnectAll();
        player->RunSeconds(10);
        ExpectPaid();
      }
      StartClientAndLogIn();
      ExpectPaid();
    }
  }
}

// A server may credit what fits, and refuse the request all the same. If the client requested the whole reward again,
// this part would come after each entry into the game.
TEST_F(RewardTest, ARewardIsSettledWhenAPartOfItHasCome) {
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    ++requests;
    client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_GOODS_LIMIT_MAX);
  });
  const std::pair<const char*, std::function<void()>> parts[] = {{"its notification comes late",
                                                                  [&] {
                                                                    server.ChangeItems(*account, {{beans, beansOfRun}});
                                                                  }},
                                                                 {"it waits behind the lists of the town",
                                                                  [&] {
                                                                    player->RunSeconds(0.3);
                                                                    server.ChangeItems(*account, {{beans, beansOfRun}});
                                                                  }},
                                                                 {"its notification is lost", [&] {
                                                                    account->balances.at(beans) += beansOfRun;
                                                                    server.DisconnectAll();
                                                                  }}};
  for (const auto& [description, credit] : parts) {
    SCOPED_TRACE(description);
    WinRun();
    hand.Press(collect);
    while (requests == 0) player->RunFrame();
    player->RunSeconds(0.2);
    credit();
    player->RunSeconds(10);
    StartClientAndLogIn();
    EXPECT_EQ(std::exchange(requests, 0), 1);
  }
}

TEST_F(RewardTest, RewardsWithoutRoomAreKeptAndExplainedOnceAfterEachLogin) {
  int requests = 0;
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [&](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    ++requests;
    client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_GOODS_LIMIT_MAX);
  });
  constexpr int rewards = 6;
  for (int run = 0; run < rewards; ++run) {
    WinRun();
    PressAndWait(collect);
    player->RunSeconds(5);
  }
  const auto recorder = Make<Recorder>();
  constexpr int moreThanRequestsWithoutAReply = 12;  // after ten of those, a reward would be given up
  for (int login = 1; login <= moreThanRequestsWithoutAReply; ++login) {
    SCOPED_TRACE(login);
    requests = 0;
    server.DisconnectAll();
    player->RunSeconds(20);
    EXPECT_EQ(requests, rewards);
    EXPECT_EQ(std::ranges::count(Recorder::Take(), "tip 仓库空间不足"), 1);  // "no room in the warehouse"
  }
}

// The rewards of earlier runs wait, and must not cause entries of their own.
TEST_F(RewardTest, EachRewardCausesOneEntryWhenTheServerIsInTroubleAllEvening) {
  int entries = 0;
  server.OnPlayerEnter([&](const LobbyAccount&) { ++entries; });
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, [](LobbyClient& client, const TMsgReqBatchChangeItemNum&) {
    client.Refuse(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_STOP_SERVICE);
  });
  for (int run = 1; run <= 3; ++run) {
    WinRun();
    PressAndWait(collect);
    player->RunSeconds(30);
    EXPECT_EQ(std::exchange(entries, 0), 1);
  }
}

TEST_F(RewardTest, TheRewardIsPaidAlsoWhenTheStoredListIsDamaged) {
  // Half a list, and an entry of this player whose request is empty.
  const std::string emptyRequest = R"([{"uin":)" + std::to_string(account->uin) + R"(,"request":"","had":[1]}])";
  for (const std::string& damaged : {std::string("[{"), emptyRequest}) {
    SaveLocalData::SetString("run_rewards", damaged);
    SaveLocalData::Save();
    StartClientAndLogIn();
    WinRun();
    PressAndWait(collect);
    ExpectPaid();
  }
}

// The server sends these two error codes when it can't work, and not because something is wrong with the reward.
TEST_F(RewardTest, TheRewardIsPaidLaterWhenTheServerIsInTrouble) {
  for (const int errorCode : {E_SVR_RET_STOP_SERVICE, E_SVR_RET_NO_SESSION}) {
    SCOPED_TRACE(errorCode);
    WinRun();
    server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, errorCode);
    PressAndWait(collect);
    player->RunSeconds(10);  // the client requests it again
    ExpectPaid();
  }
}

namespace {

// If the reply is lost, the client compares how much the player owned before the request and owns now. It must not take
// items that he had before for those of the run. Here, it doesn't know what is in his bag or in his warehouse, since
// the server has refused this list at the login. It also refuses the first request for the reward.
struct UnknownItemsTest : RewardTest {
  UnknownItemsTest() { EXPECT_EQ(server.Give(*account, {{bread, 3}, {timber, 3}}), 0); }
  void WinRunWithout(E_MSG_ID list) {
    server.RefuseNext(list, E_SVR_RET_GETUSERDATA_FAILED);
    StartClientAndLogIn();
    WinRun();
    server.RefuseNext(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, E_SVR_RET_LOGIN_OVERLOAD);
  }
};

}  // namespace

TEST_F(UnknownItemsTest, TheRewardIsPaidOnce) {
  for (const E_MSG_ID list : {E_MSG_ID_GET_BAG_LIST, E_MSG_ID_STORE_QUERY}) {
    SCOPED_TRACE(NameOf(list));
    WinRunWithout(list);
    PressAndWait(collect);
    player->RunSeconds(10);
    ExpectPaid();
  }
}

TEST_F(UnknownItemsTest, TheRewardIsPaidOnceWhenThePlayerOpensTheListBeforeItsRequestIsSent) {
  for (const auto& [list, window] : {std::pair{E_MSG_ID_GET_BAG_LIST, PanelType::WindowID_BackPack},
                                     {E_MSG_ID_STORE_QUERY, PanelType::WindowID_WareHouse}}) {
    SCOPED_TRACE(NameOf(list));
    WinRunWithout(list);
    server.quirks.maxReplySeconds = 2;
    Mail_Module::GetModule().Refresh();  // the request for the reward waits for this slow reply
    hand.Press(collect);
    App_Panel::Instance().ShowWindow(window);
    player->RunSeconds(5);
    server.quirks.maxReplySeconds = 0;
    player->RunSeconds(10);
    ExpectPaid();
  }
}

// Beans belong to the account, which is always known. Without beans, only the bag shows whether the reward was paid,
// and here its list was refused before.
TEST_F(RewardTest, TheRewardIsPaidOnceWithoutBeansWhenTheBagWasNotLoaded) {
  server.RefuseNext(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_GETUSERDATA_FAILED);
  StartClientAndLogIn();
  LoseRun();
  server.DamageNextReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM);  // the server pays, but the client can't read the reply
  PressAndWait(collect);
  StartClientAndLogIn();
  ExpectPaid(0);  // the items, and no beans
}

// Beans come at once. Without beans, only the bag shows whether the reward was paid, so it waits for the bag's list.
TEST_F(RewardTest, ARewardWithoutBeansWaitsUntilTheBagLoads) {
  for (const bool isDamaged : {false, true}) {
    SCOPED_TRACE(isDamaged ? "the client can't read the list" : "the list never comes");
    bool doesLoad = false;
    server.On(E_MSG_ID_GET_BAG_LIST, [&](LobbyClient& client, const TMsgReqBagList&) {
      if (isDamaged && !doesLoad) server.DamageNextReply(E_MSG_ID_GET_BAG_LIST);
      if (isDamaged || doesLoad) client.SendReply(E_MSG_ID_GET_BAG_LIST, Make<TMsgRspBagList>());
    });
    StartClientAndLogIn();
    player->RunSeconds(80);  // after 75 s, the client gives up its request for the bag
    WinRun();
    PressAndWait(collect);
    player->RunSeconds(5);
    ExpectPaid();

    LoseRun();
    PressAndWait(collect);
    player->RunSeconds(300);
    EXPECT_EQ(account->OwnedCount(bread), breadBefore);
    doesLoad = true;
    player->RunSeconds(300);  // the client requests the list again after a pause
    ExpectPaid(0);
  }
}

namespace {

// The player's achievements and tasks count his wins and kills.
struct ProgressTest : RewardTest {
  ProgressTest() {
    server.On(E_MSG_ID_SINGLE_PLAY_FINISH, [&](LobbyClient& client, const TMsgReqSinglePlayFinish& request) {
      wins += request.bWin;
      client.SendReply(E_MSG_ID_SINGLE_PLAY_FINISH, Make<TMsgResSinglePlayFinish>());
    });
    server.On(E_MSG_ID_REPORT_ACHI, [&](LobbyClient& client, const TMsgReqReportAchi& request) {
      if (request.iAchiType == EN_ACHI_TYPE_KILL_NUM) kills += request.iFinishValue;
      client.SendReply(E_MSG_ID_REPORT_ACHI, Make<TMsgRspReportAchi>());
    });
    server.On(E_MSG_ID_REPORT_TASK_PROGRESS, [&](LobbyClient& client, const TMsgReqReportTaskProgress& request) {
      ++goals[request.iEventID];
      client.SendReply(E_MSG_ID_REPORT_TASK_PROGRESS, Make<TMsgResReportTaskProgress>());
    });
  }
  int wins = 0, kills = 0;   // that the server has counted
  std::map<int, int> goals;  // of tasks: how often progress was reported, by E_TASK_TARGET_TYPE
};

}  // namespace

TEST_F(ProgressTest, IsReportedWhenALostConnectionIsBack) {
  server.Close();
  player->RunSeconds(1);
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
  player->RunSeconds(20);  // some attempts to connect fail
  WinRun();
  player->RunSeconds(20);  // until the client asks whether to try again
  server.Open();
  hand.Press("确定");  // "OK"
  player->RunSeconds(10);
  EXPECT_EQ(wins, 1);
  EXPECT_EQ(kills, 7);
}

// A phone that leaves its network doesn't know that at once. What the client reports meanwhile never arrives.
TEST_F(ProgressTest, OfTheSecondsBeforeALossIsReportedAgain) {
  server.ignoresRequests = true;
  constexpr int anyGoal = 1, anyValue = 1;
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
  NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_KILL, anyGoal, anyValue);
  NPCTask_Module::SendReqReportTaskProgress(E_TASK_TARGET_DIALOG, anyGoal, anyValue);
  constexpr bool isWon = true;
  Battle_Module::GetModule().SendGameOver(isWon);
  player->RunSeconds(5);
  server.ignoresRequests = false;
  server.DisconnectAll();
  player->RunSeconds(10);
  EXPECT_EQ(wins, 1);
  EXPECT_EQ(kills, 7);
  EXPECT_THAT(goals,
              testing::ElementsAre(testing::Pair(E_TASK_TARGET_DIALOG, 1), testing::Pair(E_TASK_TARGET_KILL, 1)));
}

// In a train, the next connection may break, too, before the report has arrived there.
TEST_F(ProgressTest, IsReportedAgainAfterEachOfTwoLosses) {
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
  for (int loss = 1; loss <= 2; ++loss) {
    server.IgnoreNext(E_MSG_ID_REPORT_ACHI);
    player->RunSeconds(5);
    EXPECT_EQ(kills, 0);
    server.DisconnectAll();
  }
  player->RunSeconds(5);
  EXPECT_EQ(kills, 7);
}

TEST_F(ProgressTest, IsGivenUpWhenTheServerClosesEachConnectionAtTheReport) {
  int reports = 0;
  server.On(E_MSG_ID_REPORT_ACHI, [&](LobbyClient& client, const TMsgReqReportAchi&) {
    ++reports;
    client.Close();
  });
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
  player->RunSeconds(60);
  EXPECT_EQ(reports, 3);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
  EXPECT_FALSE(IsOpen(PanelType::WindowID_CommonPopPanel)) << "the player needn't answer any question";
}

// The server has forgotten the login of a player who was off line for long, so he has to log in again.
TEST_F(ProgressTest, WithoutAConnectionIsReportedAfterTheNextLoginOfTheSamePlayer) {
  for (const bool isSamePlayer : {true, false}) {
    kills = 0;
    server.Close();
    player->RunSeconds(1);
    Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_KILL_NUM, 7);
    server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_NO_SESSION);
    server.Open();
    const auto hasQuestion = [] { return IsOpen(PanelType::WindowID_CommonPopPanel); };
    while (!IsOpen(PanelType::WindowID_Login) || IsOpen(PanelType::WindowID_Loading) || hasQuestion()) {
      player->RunSeconds(1);
      if (hasQuestion()) hand.Press("确定");  // "OK"
    }
    if (isSamePlayer)
      hand.Press("登录");  // log in
    else
      TownLogin{.account = "player_6"}.Run(server, hand, [this] { player->RunFrame(); });
    player->RunSeconds(10);
    EXPECT_EQ(kills, isSamePlayer ? 7 : 0);
  }
}

namespace {

constexpr const char *ok = "确定", *logIn = "登录";

// Two players share a device, and play one run after the other. Their runs end in all ways, while requests and replies
// are lost, refused or damaged.
struct RandomRewards : RewardTest {
  RandomRewards() {
    StartClient();
    TownLogin{.account = names[1]}.Run(server, hand, [this] { player->RunFrame(); });
  }
  int RandomBelow(int limit) { return int(random() % unsigned(limit)); }
  void RunUpTo(int seconds) { player->RunSeconds(RandomBelow(10 * seconds) / 10.0); }
  void WaitUntil(const std::function<bool()>& condition) {
    constexpr int maxFrames = 20'000, framesPerLook = 100;
    for (int frame = 1; !condition(); ++frame) {
      if (frame == maxFrames) throw Failure("stuck: " + testing::PrintToString(hand.ReadScreen()));
      player->RunFrame();
      const bool isQuestionOpen = IsOpen(PanelType::WindowID_CommonPopPanel);
      if (isQuestionOpen && frame % framesPerLook == 0) hand.Press(ok);
    }
  }
  void LogInAs(const std::string& name) {
    WaitUntil([] { return IsOpen(PanelType::WindowID_Login) && !IsOpen(PanelType::WindowID_Loading); });
    player->RunSeconds(0.5);
    if (IsOpen(PanelType::WindowID_CommonPopPanel)) PressAndWait(ok);  // he was logged out
    hand.Type("账号", name);
    hand.Type("密码", "password");
    hand.Press(logIn);
    WaitUntil([] { return Login_Control::IsLogined && !CGameBoot::Instance()->IsSwitching(); });
    account = &AccountOf(server, name);
  }

  void CauseTrouble() {
    constexpr E_MSG_ID reward = E_MSG_ID_BATCH_CHANGE_ITEM_NUM;
    constexpr int refusals[] = {E_SVR_RET_GOODS_LIMIT_MAX, E_SVR_RET_FAILED, E_SVR_RET_STOP_SERVICE, -1};
    switch (RandomBelow(8)) {
      case 0: return server.IgnoreNext(reward);
      case 1: return server.DamageNextReply(reward);
      case 2: return server.RefuseNext(reward, refusals[RandomBelow(4)]);
      case 3: return server.DisconnectAll();
      case 4: server.ignoresRequests = true; break;  // until EndTrouble()
      case 5: server.dropsReplies = true; break;
    }
  }
  void EndTrouble() {
    const bool isLinkBroken = server.ignoresRequests || server.dropsReplies;
    server.ignoresRequests = server.dropsReplies = false;
    if (isLinkBroken) server.DisconnectAll();
    RunUpTo(6);
  }

  // Returns the beans that the run has to bring.
  int PlayRun() {
    CGameBoot::Instance()->EnterToBattle();
    WaitUntil([] { return !CGameBoot::Instance()->IsSwitching() && !IsOpen(PanelType::WindowID_Loading); });
    constexpr int goldPerBean = 4;
    int earned = 0;
    for (int fights = 1 + RandomBelow(3); fights > 0; --fights) {
      const int more = 1 + RandomBelow(99);
      earned += more;
      if (RandomBelow(3) == 0) CauseTrouble();
      BeginFightWithGold(goldPerBean * more);
      if (RandomBelow(3) == 0) EndTrouble();
    }
    CauseTrouble();
    const auto lose = [&] {
      X2MBridge::Post(LMEvent_OnGameOver{.Golds = goldPerBean * earned});
      player->RunSeconds(1);
    };
    switch (RandomBelow(6)) {
      case 0:  // the battle server is silent
        X2MBridge::Post(NMEvent_UDPOffLine{});
        player->RunSeconds(0.5);
        hand.Press(ok);
        break;
      case 1:
        GiveUp();
        earned = 0;
        break;
      case 2: lose(); break;  // the client ends before the player collects the reward, or he is logged out
      case 3:
      case 4:
        lose();
        hand.Press(collect);
        break;
    }
    RunUpTo(4);
    return earned;
  }
  void PlayOnWithAnyAccount() {
    if (CGameBoot::IsLobbyState() && RandomBelow(2) == 0) return EndTrouble();
    if (RandomBelow(2) == 0) LogOutByServer();
    const bool isLoggedOut = !Login_Control::IsLogined;  // false if this message was lost
    if (isLoggedOut)
      server.ignoresRequests = server.dropsReplies = false;
    else
      StartClient();
    LogInAs(names[RandomBelow(2)]);
  }

  const std::string names[2] = {"player_5", "player_6"};
  std::minstd_rand random;
};

}  // namespace

// Each number is the seed of other runs: REWARDS=1-200 build/debug/tests/test_run --gtest_filter=RandomRewards.*
TEST_F(RandomRewards, ComeOnceInAnyOrderOfEvents) {
  int first = 1, last = 5;
  const char* const range = std::getenv("REWARDS");  // such as "1-200" or "7"
  if (range && std::sscanf(range, "%d-%d", &first, &last) == 1) last = first;
  for (int seed = first; seed <= last && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    random.seed(unsigned(seed));
    std::map<LobbyAccount*, int> expected;
    for (const auto& name : names) expected[&AccountOf(server, name)] = AccountOf(server, name).OwnedCount(beans);
    StartClient();
    LogInAs(names[0]);
    for (int run = 0; run < 12; ++run) {
      LobbyAccount* const runner = account;
      expected[runner] += PlayRun();
      PlayOnWithAnyAccount();
    }
    // A reward may wait for the next entry, and the server may still refuse or ignore one request.
    for (int login = 0; login < 3; ++login) {
      for (const auto& name : names) {
        StartClient();
        LogInAs(name);
        player->RunSeconds(40);
      }
    }
    for (const auto& [runner, count] : expected) EXPECT_EQ(runner->OwnedCount(beans), count) << runner->openId;
  }
}
