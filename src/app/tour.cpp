#include "app/tour.h"

#include <algorithm>
#include <thread>

#include "battle/world/game_mgr.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/login/login_module.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum PanelType;
using namespace std::chrono_literals;

static constexpr struct {
  const char* description;
  void (Tour::*step)();
} steps[] = {
    {"registers", &Tour::Register},
    {"logs in", &Tour::LogIn},
    {"chooses a hero", &Tour::ChooseHero},
    {"learns to fight", &Tour::PlayTutorial},
    {"wins a run", &Tour::WinRun},
    {"collects what it has brought", &Tour::Collect},
    {"logs out", &Tour::LogOut},
    {"comes back when the game has new data", &Tour::DownloadNewTables},
    {"logs in", &Tour::LogIn},
    {"signs in for the day", &Tour::ClaimDailySignIn},
    {"looks into his bag", &Tour::LookIntoBag},
    {"sows a plot", &Tour::Sow},
    {"lets an animal out of its egg", &Tour::HatchAnimal},
    {"feeds it", &Tour::FeedAnimal},
    {"raises the smithy", &Tour::UpgradeSmithy},
    {"learns to make a gun", &Tour::UnlockGun},
    {"forges it", &Tour::ForgeGun},
    {"takes it along", &Tour::TakeGun},
    {"buys bread", &Tour::BuyBread},
    {"promises to fell chasers", &Tour::AcceptTask},
    {"sets out again", &Tour::StartRun},
    {"wins another run", &Tour::WinRun},
    {"collects what it has brought", &Tour::Collect},
    {"is paid for the chasers", &Tour::ClaimTaskReward},
    {"claims what came by mail", &Tour::ClaimMail},
    {"claims an achievement", &Tour::ClaimAchievement},
    {"logs out", &Tour::LogOut},
};

static constexpr int gunsmith = 2006;  // a person of the town

// Things of the town, by their places in the scene.
static constexpr const char *firstPlot = "Lands/50100", *museum = "Entrance/50010", *smithy = "Entrance/50012",
                            *fodderStore = "Entrance/50014", *gunRack = "Entrance/50031";

static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
static bool IsSceneLoaded() { return !CGameBoot::Instance()->IsSwitching() && !IsOpen(WindowID_Loading); }

Tour::Tour(HeadlessClient& client, HeadlessClient::Reporter reportLine, std::function<void()> endPlayTime)
    : client(client),
      reportLine(std::move(reportLine)),
      endPlayTime(std::move(endPlayTime)),
      hand([&client] { client.RunFrame(); }) {}

void Tour::Play() {
  for (const auto& [description, step] : steps) {
    reportLine(description);
    (this->*step)();
    if (client.Result().result == "stopped") return;
  }
}

// Buttons are found by their texts. The comments translate them.

// --- from the first screen into the town

void Tour::WaitForLogin() {
  WaitUntil("login window", [] {
    if (IsOpen(WindowID_DataTableUpdate)) std::this_thread::sleep_for(5ms);  // downloads take real time
    return IsOpen(WindowID_Login) && IsSceneLoaded();
  });
}

void Tour::TypeAccount() {
  WaitForLogin();
  Type("账号", account);     // account
  Type("密码", "password");  // password
}

void Tour::Register() {
  constexpr const char* registered = "注册成功";  // "registration successful"
  TypeAccount();
  PressUntil("注册", "account", [&] { return std::ranges::count(hand.ReadScreen(), registered) > 0; });  // register
}

// The window has filled in the account and the password, after a registration or an earlier login.
void Tour::LogIn() {
  WaitForLogin();
  PressUntil("登录", "way into the game", [] { return Login_Control::IsLogined && IsSceneLoaded(); });  // log in
}

void Tour::ChooseHero() {
  Press("妮妮");  // the name of a hero, after the intro
  Press("随机");  // random name
  PressUntil("进入游戏", "first run", [] { return CGameBoot::IsBattleState() && IsSceneLoaded(); });  // enter the game
}

void Tour::PlayTutorial() {
  client.PlayBattle([] { return !BattleGuideManager::Instance().isStart; });
}

void Tour::WinRun() {
  while (client.PlayBattle() && client.Result().result == "lost") {
    Collect();
    StartRun();
  }
}

void Tour::Collect() {
  Retry([this] { client.Collect(); });  // fails as long as there is no connection
  WaitUntil("town", [] { return CGameBoot::IsLobbyState() && IsSceneLoaded(); });
}

// --- in the town

void Tour::ClaimDailySignIn() {
  Claim("第1天", WindowID_CommonReward_Panel);  // day 1
  Press("返回");                                // back
}

void Tour::LookIntoBag() {
  Press("背包");  // bag
  Press("关闭");  // close
}

void Tour::Sow() {
  Use(firstPlot);
  Press("小麦种子");  // wheat seeds
  Press("种植");      // sow
}

void Tour::HatchAnimal() {
  hand.WalkTo({-12, 0, 7});  // into the ranch
  Retry([this] { hand.PressContextButton(); });
  Press("鸡蛋");  // egg
  Press("放养");  // let it graze
}

void Tour::FeedAnimal() {
  Use(fodderStore);
  Press("+", "确定");  // the "+" beside "OK" adds one portion
  Press("确定");       // OK
}

// --- in the smithy. Its window closes after each of these steps

void Tour::UpgradeSmithy() {
  Use(smithy);
  Press("升级");  // upgrade
}

void Tour::ChooseGun(const char* button) {
  Use(smithy);
  Press("配方");      // formulas
  Press("游侠手枪");  // ranger pistol
  Press(button);
}
void Tour::UnlockGun() { ChooseGun("解锁"); }  // unlock
void Tour::ForgeGun() { ChooseGun("购买"); }   // buy
void Tour::TakeGun() { Use(gunRack); }

// --- with other people

void Tour::BuyBread() {
  Press("商店");                    // shop
  Press("剩余购买次数:2", "面包");  // "purchases left: 2", in the line of the bread
  Press("购买");                    // buy
  Press("确定");                    // what he has bought
  Press("返回");                    // back
}

void Tour::AcceptTask() { TalkTo(gunsmith); }

void Tour::StartRun() {
  Retry([this] {
    CloseSignIn();
    hand.Press("开始战斗");  // start the battle
    if (!CGameBoot::Instance()->IsSwitching() && CGameBoot::IsLobbyState()) throw Failure("he stays in the town");
  });
  WaitUntil("run", [] { return CGameBoot::IsBattleState() && IsSceneLoaded(); });
}

void Tour::ClaimTaskReward() {
  TalkTo(gunsmith);
  Dismiss(WindowID_NpcAwardPanel);
}

void Tour::ClaimMail() {
  Press("邮件");                               // mail
  Press("欢迎");                               // welcome
  Claim("领取", WindowID_CommonReward_Panel);  // collect
  Press("关闭");                               // close
}

void Tour::ClaimAchievement() {
  Use(museum);
  Press(achievement);
  Claim("激活", WindowID_ActivateAchieve);  // activate
  Press("返回");                            // back
}

void Tour::LogOut() {
  endPlayTime();
  // OK. The notice that his playing time is over may lie below another message, such as the question whether to connect
  // again.
  PressUntil("确定", "login window", [] { return IsOpen(WindowID_Login); });
  WaitForLogin();
}

void Tour::DownloadNewTables() {
  publishNewTables();
  client.Restart();
}

// --- what steps consist of

void Tour::WaitUntil(const char* goal, const std::function<bool()>& isReached) {
  constexpr int maxFrames = 2000;
  for (int frame = 0; frame < maxFrames; ++frame) {
    if (isReached()) return;
    client.RunFrame();
  }
  std::string failure = Format("the {0} never comes, only:", goal);
  for (const std::string& text : hand.ReadScreen()) failure += " " + text;
  throw Failure(failure);
}

void Tour::Retry(const std::function<void()>& act) {
  constexpr int maxFrames = 600;
  for (int frame = 0;; ++frame) {
    try {
      return act();
    } catch (const Failure&) {
      if (frame == maxFrames) throw;
    }
    client.RunFrame();
  }
}

void Tour::Press(std::string_view text, std::string_view inLine) {
  Retry([&] { hand.Press(text, inLine); });
}

void Tour::Type(std::string_view field, std::string_view text) {
  Retry([&] { hand.Type(field, text); });
}

void Tour::Use(const char* thing) {
  Retry([&] {
    CloseSignIn();
    const Node* const node = Node::Find(thing);
    if (!node) throw Failure(Format("there is no {0}", thing));
    hand.Use(*node);
  });
}

void Tour::CloseSignIn() {
  if (IsOpen(WindowID_SignIn_SevenDay)) hand.Press("返回");  // back
}

void Tour::PressUntil(std::string_view text, const char* goal, const std::function<bool()>& isReached) {
  constexpr int framesPerPress = 300;
  Press(text);
  int frame = 0;
  WaitUntil(goal, [&] {
    if (isReached()) return true;
    try {
      if (++frame % framesPerPress == 0) hand.Press(text);
    } catch (const Failure&) {}  // the button is gone: the request has arrived, and its result is to come
    return false;
  });
}

void Tour::Claim(std::string_view text, PanelType rewardWindow) {
  PressUntil(text, "reward", [=] { return IsOpen(rewardWindow); });
  Press("返回");  // back
}

void Tour::Dismiss(PanelType rewardWindow) {
  WaitUntil("reward", [=] { return IsOpen(rewardWindow); });
  Press("返回");  // back
}

// Walks along the street of the town, because houses are in the straight way.
void Tour::TalkTo(int personID) {
  constexpr float streetZ = -8.5f;
  const MarlGameViewMgr& views = MarlGameViewMgr::Get();
  WaitUntil("person", [&] { return views.FindViewByConfigID(personID); });
  const Node& person = views.FindViewByConfigID(personID)->GetNode();
  const Node& hero = views.OwnHeroView()->GetNode();
  hand.WalkTo({hero.WorldTransform().position.x, 0, streetZ});
  hand.WalkTo({person.WorldTransform().position.x, 0, streetZ});
  Retry([&] { hand.Use(person); });
  WaitUntil("talk", [] { return IsOpen(WindowID_NpcTaskPanel); });
  while (IsOpen(WindowID_NpcTaskPanel)) Press("继续");  // continue
}
