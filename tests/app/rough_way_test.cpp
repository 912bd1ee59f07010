// A player goes through the steps of the tour (app/tour.h), while the connection breaks, the client is killed, and the
// game gets new tables. He has to reach the end, and his client has to show what the server keeps for him.
#include <gmock/gmock.h>

#include <cinttypes>
#include <filesystem>
#include <optional>
#include <random>
#include <set>

#include "app/fast_run.h"
#include "app/headless_client.h"
#include "app/lobby/achievement.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/mail.h"
#include "app/tour.h"
#include "core/config/frame_game_config.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/login/login_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "net/qv_network.h"
#include "platform/date_time.h"
#include "platform/device.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "support/failures.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using enum PanelType;

namespace {

// An update adds these rows to the game's tables: an achievement, a ware and a level of the smithy. The account, which
// is older, knows nothing of them, and this must not break anything.
constexpr const char* newRows = R"(
[Museum]
iID  iType  iSort  sTitle      sDes              sIcon  iConditionValue  iHonorValue  sReward   sJudgment
6    3      1      "Far away"  "Win three runs"  steps  3                10           1;2;100   >=
[SaleItem]
iID  iItemId  iItemNum  iPriceType  iRawSaleMoney  iSaleMoney  iSaleType  iItemType  iLimitBuyNum  sPicRes
399  30103    1         10          15             15          3          2          3             stew
[Workshop]
iID  iLevel  sUpgradeCost  IType  sDes
23   3       1;2;500       1      "Royal forge"
)";

constexpr int fodder = 21002;
constexpr int chaserTask = 4;  // of the gunsmith

const char* const seedRange = std::getenv("ROUGH_WAYS");  // null: runs with one seed, and prints nothing
// Thrown when the client is killed. It isn't derived from std::exception, so that only Play() catches it.
struct Killed {};

class RoughWay {
 public:
  explicit RoughWay(uint64_t seed) : random(seed) {
    RegisterFeatures(server);
    server.OnPlayerEnter([this](LobbyAccount&) { calmFrames = 0; });
    FrameGameConfig::releaseSvr = {"127.0.0.1", server.port};
    LoadSampleGame();
    StartClient();
  }
  ~RoughWay() {
    KillClient();
    FrameGameConfig::releaseSvr = {};
    Clock::Set(nullptr);
    LoadSampleGame();
  }

  void Play() {  // throws an exception if the player doesn't reach the end
    constexpr int maxTries = 400;
    for (int tries = 0;; ++tries) {
      if (tries == maxTries) throw Failure(Format("he never comes further than: {0}", nextStep->description));
      try {
        if (!DoNextStep()) return;
      } catch (const Killed&) {
        KillClient();
        StartClient();
      } catch (const Failure& failure) {  // a window or a button is missing: he tries again
        Log(Format("  {0}", failure.what()));
        isStuck = true;
      }
    }
  }

  std::map<std::string, int> faultCounts;
  std::vector<std::string> StepsNeverTried() const {
    std::vector<std::string> missing;
    for (const Step& step : steps) {
      if (!triedSteps.contains(step.description)) missing.push_back(step.description);
    }
    return missing;
  }

 private:
  struct Step {
    const char* description;
    std::function<bool()> isDue;
    std::function<void()> act;
  };

  // --- the client

  void StartClient() {
    Clock::Set(&clock);
    client.emplace(
        FastRun({.map = "OldRoad"}), [](const std::string&) {}, [this] { PollWithFaults(); });
    RecordFailures();
    const auto reportNothing = [](const std::string&) {};
    const auto endPlayTime = [] {};  // the player never logs out
    tour.emplace(*client, reportNothing, endPlayTime);
  }
  // Ends the client as if it was killed: restores the files as they were before, because it stores some at a normal
  // end. The first time, this also adds new rows to the game's tables.
  void KillClient() {
    namespace fs = std::filesystem;
    if (!client) return;
    const int64_t now = Clock::Get().UtcTicks();
    const fs::path data = Folders::persistent, copy = Folders::persistent + ".kept";
    fs::copy(data, copy, fs::copy_options::recursive);
    tour.reset();
    client.reset();
    fs::remove_all(data);
    fs::rename(copy, data);
    clock.SetWallClock(now);  // the next start comes right after the kill
    if (!std::exchange(hasNewData, true)) AddToSampleGame(newRows);
  }

  void PollWithFaults() {
    ++calmFrames;
    if (faultFrames > 0 && --faultFrames == 0) {
      if (std::exchange(server.dropsReplies, false)) server.DisconnectAll();
      server.Open();
      calmFrames = 0;
    }
    if (tour && framesToFault-- == 0) CauseFault();
    server.PollUntilIdle();
  }
  int RandomBelow(int below) { return int(random() % uint64_t(below)); }
  void CauseFault() {
    const bool isInBattle = CGameBoot::IsBattleState();
    framesToFault = 20 + RandomBelow(isInBattle ? 1500 : 300);
    calmFrames = 0;
    enum { ClientKilled, ConnectionLost, OutOfReach, RepliesLost, kinds };
    const int kind = RandomBelow(kinds);
    // A killed client loses its run. So this is rare in battles, or the player would never finish one.
    if (kind == ClientKilled && isInBattle && RandomBelow(6) > 0) return;
    constexpr const char* names[] = {"killed", "dropped", "out of reach", "replies are lost"};
    ++faultCounts[names[kind]];
    Log(Format("    {0}", names[kind]));
    switch (kind) {
      case ClientKilled: throw Killed();
      case ConnectionLost: return server.DisconnectAll();
      case OutOfReach: server.Close(); break;
      case RepliesLost: server.dropsReplies = true; break;
    }
    faultFrames = 1 + RandomBelow(200);
  }
  void Log(const std::string& what) const {
    if (seedRange) std::puts(what.c_str());
  }

  // --- the next step

  static constexpr int64_t firstUin = 100'001;  // the number of the first account that registers
  LobbyAccount& Account() { return server.Account(firstUin); }
  bool HasItem(int item, EN_NotifyType place = NotifyType_Store) { return Account().OwnedCount(item, place) > 0; }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }

  // Returns false if nothing is left to do.
  bool DoNextStep() {
    if (std::exchange(isStuck, false)) CloseFrontWindow();
    WaitUntilCalm();
    if (IsOpen(WindowID_Login)) {
      Log("comes in");
      if (!server.HasAccount(firstUin)) {
        tour->Register();
      } else if (std::ranges::count(Hand({}).ReadScreen(), tour->account) == 0) {
        tour->TypeAccount();  // the client was killed before it stored the account
      }
      tour->LogIn();
    } else if (IsOpen(WindowID_RoleInit)) {
      Log("chooses a hero");
      tour->ChooseHero();
    } else if (CGameBoot::IsBattleState()) {
      Log("fights");
      client->PlayBattle();
      tour->Collect();
    } else {
      CompareWithServer();
      while (!nextStep->isDue()) {
        if (++nextStep == steps.end()) return false;
      }
      Log(nextStep->description);
      triedSteps.insert(nextStep->description);
      nextStep->act();  // if it has failed, the step is still due the next time
    }
    return true;
  }

  // Waits until the player is connected, and nothing has happened for a while. PollWithFaults() counts calmFrames.
  void WaitUntilCalm() {
    constexpr int neededCalmFrames = 80, maxFrames = 4000;  // 5 s and 4 minutes of the game's time
    int frames = 0;
    for (calmFrames = 0; calmFrames < neededCalmFrames; client->RunFrame()) {
      const bool isSceneLoaded = !CGameBoot::Instance()->IsSwitching() && !IsOpen(WindowID_Loading);
      const bool isLoggingInAgain = Login_Control::IsReEnterGame;  // after a lost connection
      const bool isConnected = NetWorkMgr::IsConnected() && !isLoggingInAgain;
      if (faultFrames > 0 || !isSceneLoaded || (Login_Control::IsLogined && !isConnected)) calmFrames = 0;
      if (++frames == maxFrames) throw Failure("he is not back in the game");
    }
  }

  // Closes the front window. That of a workshop has no button for it: players tap beside the window.
  void CloseFrontWindow() {
    Hand hand([this] { client->RunFrame(); });
    for (const char* const button : {"返回", "关闭", "取消", "离开", "确定"}) {  // back, close, cancel, leave, OK
      try {
        return hand.Press(button);
      } catch (const Failure&) {}
    }
    if (IsOpen(WindowID_WorkShopPanel)) App_Panel::Instance().CloseWindow(WindowID_WorkShopPanel);
  }

  // The balances, bag and warehouse of the client have to be those of the server.
  void CompareWithServer() {
    const auto& balances = Player_Module::GetModule().GetModuleData();
    const std::map<int, int> money{{int(CoinType::LumoCoin), int(balances.LumoCoin)},
                                   {int(CoinType::LumoBeans), int(balances.LumoBean)},
                                   {int(CoinType::AdTicket), int(balances.AdTicket)}};
    std::map<int, std::pair<int, int>> bag, serversBag;  // item and count, by their places
    for (const PropData& item : BackPack_Module::GetModule().GetModuleData()._Item)
      bag[item.Locaposint] = {item.IiD, item.Numebr};
    for (const auto& [place, slot] : Account().bag) serversBag[place] = {slot->iItemID, slot->iItemCount};
    std::map<int, int> store;
    for (const auto& item : WareHouse_Module::GetModule().GetModuleData().GetAllItem())
      store[item->iItemID] = int(item->uItemCount);
    EXPECT_EQ(money, Account().balances);
    EXPECT_EQ(bag, serversBag);
    EXPECT_EQ(store, Account().store);
    if (testing::Test::HasFailure()) throw std::runtime_error("he owns something else");
  }

  static int TaskState() {
    const auto task = NPCTask_Module::GetModule().GetTaskByID(chaserTask);
    return task ? int(task->bTaskState) : int(E_TASK_STATE_ALREADY);  // a task that was paid is no longer in the list
  }
  static bool IsOnRack(int weapon) {
    return std::ranges::count(WeaponPlatform_Module::GetModule().GetModuleData().WeaponPlatforms, weapon) > 0;
  }

  static constexpr int64_t noon = 12 * 60 * 60 * DateTime::ticksPerSecond;
  // The time at the next start of the client, which then has a clock of its own.
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks + noon};
  std::mt19937_64 random;
  LobbyServer server;
  std::optional<HeadlessClient> client;
  std::optional<Tour> tour;
  bool isStuck = false, hasNewData = false;
  // In rendered frames:
  int framesToFault = 50 + RandomBelow(400);
  int faultFrames = 0;  // until the fault ends; 0: there is none
  int calmFrames = 0;   // since the last fault, its end, or an entry into the game

  std::set<std::string> triedSteps;
  const std::vector<Step> steps{
      {"signs in for the day",
       [] { return SignIn_SevenDayModule::GetModule().CheckRedNode(); },  // today's reward is waiting
       [this] {
         if (!IsOpen(WindowID_SignIn_SevenDay)) tour->Press("七日签到");  // sign in
         tour->ClaimDailySignIn();
       }},
      {"sows a plot", [this] { return HasItem(items::wheatSeed); }, [this] { tour->Sow(); }},
      {"lets an animal out", [this] { return HasItem(items::egg); }, [this] { tour->HatchAnimal(); }},
      {"feeds it", [this] { return HasItem(fodder); }, [this] { tour->FeedAnimal(); }},
      {"raises the smithy", [] { return WorkShop_Module::GetModule().GetWorkShopLv(E_ITEM_USE_TYPE_SMITHY) == 0; },
       [this] { tour->UpgradeSmithy(); }},
      {"learns to make a gun",
       [] { return !WorkShop_Module::GetModule().IsUnlocked(E_ITEM_USE_TYPE_SMITHY, weapons::pistol); },
       [this] { tour->UnlockGun(); }},
      {"forges it", [] { return !IsOnRack(weapons::pistol); }, [this] { tour->ForgeGun(); }},
      {"takes it along", [] { return IsOnRack(weapons::pistol); }, [this] { tour->TakeGun(); }},
      {"buys bread", [this] { return Account().OwnedCount(items::bread) == 0; }, [this] { tour->BuyBread(); }},
      {"takes on a task", [] { return TaskState() == E_TASK_STATE_INITIALIZE; }, [this] { tour->AcceptTask(); }},
      {"sets out", [] { return TaskState() == E_TASK_STATE_PROGRESS; }, [this] { tour->StartRun(); }},
      {"is paid", [] { return TaskState() == E_TASK_STATE_FINISHED; }, [this] { tour->ClaimTaskReward(); }},
      {"claims a mail", [this] { return Account().GetData<Mails>().all[0]->iStatus != E_MAIL_STATUS_AWARD; },
       [this] { tour->ClaimMail(); }},
      {"claims an achievement", [this] { return MuseumOf(Account())->vAchiInfoList[0]->iGetTime == 0; },
       [this] { tour->ClaimAchievement(); }},
  };
  std::vector<Step>::const_iterator nextStep = steps.begin();
};

}  // namespace

// ROUGH_WAYS=21-40 runs with these seeds, and prints what happens. Without it, the seed is 2.
TEST(RoughWay, LeadsToTheLastStepThoughConnectionsAndClientsBreak) {
  uint64_t seed = 2, lastSeed = 2;
  if (seedRange && std::sscanf(seedRange, "%" SCNu64 "-%" SCNu64, &seed, &lastSeed) < 2) lastSeed = seed;
  for (; seed <= lastSeed && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    RoughWay way(seed);
    way.Play();
    EXPECT_THAT(way.StepsNeverTried(), testing::IsEmpty());
    EXPECT_EQ(way.faultCounts.size(), 4) << testing::PrintToString(way.faultCounts);  // each kind has come
  }
}
