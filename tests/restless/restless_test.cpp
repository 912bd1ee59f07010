// A player who presses, drags and types at random, in the town and in battles, while the lobby server has random
// faults. There must be no failure, and he must always be able to get back into the town. Each player has a number,
// which is the seed of his random numbers. So he does the same in every run. A test run has one player for a few
// minutes. To test ten players for an hour each, by the game's clock:
//   RESTLESS_PLAYERS=1-10 RESTLESS_MINUTES=60 build/debug/tests/test_restless
#include <gtest/gtest.h>
#include <malloc.h>

#include <cstdio>
#include <map>
#include <random>
#include <set>

#include "app/lobby/friend.h"
#include "app/pilot.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/game_mgr.h"
#include "config/records.h"
#include "config/tables/items.h"
#include "core/config/save_local_data.h"
#include "lobby/bag/backpack_item.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/local_random.h"
#include "proto/account.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/widgets/button_vok.h"
#include "view/base_entity_view.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"

using enum PanelType;

namespace {

class RestlessPlayer {
 public:
  explicit RestlessPlayer(int number) : random(unsigned(number)), player(server.port, 0, [this] { PollServer(); }) {
    RegisterFeatures(server);  // before the login, which needs them
    server.quirks = RandomQuirks(random);
    server.OnPlayerEnter([this](LobbyAccount& account) { PrepareAccount(account); });
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // the account of the player before
    LocalRandom::Seed(uint64_t(number));
    errors.clear();  // also those from the end of the player before
    Console::sink = [](ConsoleLevel level, const std::string& text) {
      if (level == ConsoleLevel::Error) errors.push_back(text.substr(text.find("]: ") + 3));  // without the time
    };
    FrameSyncMgr::pilot = [this](PlayerInput& input) {  // called before each logic frame of a battle
      pilot.UpdateStats();                              // Play() looks at them
      if (fightsMonsters) pilot.Play(input);
    };
    for (int frame = 0; frame < 10'000 && !IsOpen(WindowID_Login); ++frame) RunFrame();
  }
  ~RestlessPlayer() {
    FrameSyncMgr::pilot = {};
    Input::axes.clear();
  }

  // Does random things, while the server's faults come and go.
  void Play(int steps) {
    fightsMonsters = RandomBelow(2);
    for (; steps > 0; --steps) {
      if (RandomBelow(40) == 0) isServerFine ? CauseServerFault() : EndServerFaults();
      TryAction(&RestlessPlayer::DoRandomAction);
    }
  }
  // Returns false if the player can't get back into the town.
  bool ReturnHome() {
    constexpr int maxSteps = 1500;  // mostly, he needs fewer than 300
    EndServerFaults();
    fightsMonsters = true;
    for (int step = 0; step < maxSteps; ++step) {
      if (CanWalkInTown()) return true;
      TryAction(&RestlessPlayer::TryToGoHome);
    }
    return false;
  }
  bool HasFought() const { return hasFought; }                                  // has been in a battle
  double Minutes() const { return double(player.clock.MonotonicNs()) / 60e9; }  // since the player began
  std::string DescribeScreen() const {
    std::string description = Format("after {0}, he reads", lastAction);
    for (const std::string& text : hand.ReadScreen()) description += " " + text;
    return description;
  }

 private:
  int RandomBelow(int limit) { return int(random() % unsigned(limit)); }
  template <class List>
  auto& RandomElement(List& list) {  // throws a Failure if the list is empty
    if (std::empty(list)) throw Failure("nothing of the kind");
    return *std::next(std::begin(list), RandomBelow(int(std::size(list))));
  }
  // The active nodes that have one of these components.
  template <class... Components>
  std::vector<Weak<Node>> FindActive() {
    std::vector<Weak<Node>> nodes;
    for (const auto& root : Node::Roots()) {
      const auto addNodesOf = [&](const auto& components) {
        for (const auto* const component : components) nodes.emplace_back(&component->GetNode());
      };
      if (root->IsActive()) (addNodesOf(root->GetAllBelow<Components>()), ...);
    }
    return nodes;
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindhwoShowing(window); }

  // --- time

  void PollServer() {  // a slow server only replies in each 20th frame
    if (!isSlow || !NetWorkMgr::IsConnected() || ++slowFrames % 20 == 0) server.PollUntilIdle();
  }
  void RunFrame(double seconds = 0.033) { player.RunFrame(seconds); }
  void RunFrames(int frames) {
    for (; frames > 0; --frames) RunFrame();
  }

  // --- actions

  using Action = void (RestlessPlayer::*)();
  void TryAction(Action action) {
    try {
      (this->*action)();
    } catch (const Failure&) {
      // There is nothing to press, or a window covers it. Failures of the client itself don't come here: it catches
      // them in its frames and in its handlers of input, and TakeFailures() returns them.
      Input::PointerUp();
      Input::axes.clear();
      RunFrame();
    }
    hasFought |= CGameBoot::IsBattleState();
    for (const std::string& failure : TakeFailures()) ReportFault(failure);
    for (const std::string& error : std::exchange(errors, {})) {
      if (!IsExpected(error)) ReportFault(error);
    }
  }
  void ReportFault(const std::string& fault) {
    if (reportedFaults.insert(fault).second) ADD_FAILURE() << fault << "\nafter " << lastAction;
  }
  // True for errors about a reply that can't be read: the server damages some.
  static bool IsExpected(const std::string& error) {
    return error.starts_with("MainThreadDecode Exception") || error.starts_with("TBagSlot error!");
  }

  void DoRandomAction() {
    static constexpr struct {
      int percent;
      Action action;
    } habits[] = {{41, &RestlessPlayer::Press},         {15, &RestlessPlayer::PressSomeText},
                  {5, &RestlessPlayer::Type},           {7, &RestlessPlayer::Drag},
                  {5, &RestlessPlayer::Walk},           {15, &RestlessPlayer::UseSomething},
                  {9, &RestlessPlayer::WaitSomeFrames}, {3, &RestlessPlayer::WaitSomeSeconds}};
    if (IsOpen(WindowID_Login) && RandomBelow(4) == 0) return LogIn();
    int choice = RandomBelow(100);
    for (const auto& habit : habits) {
      choice -= habit.percent;
      if (choice < 0) return (this->*habit.action)();
    }
  }
  void Press() {
    auto buttons = FindActive<Button, CButtonVok, Toggle, SkillBtn, BackPack_Item>();
    for (int attempt = 0; attempt < 12; ++attempt) {  // until one isn't covered by a window
      Node& button = *RandomElement(buttons);
      if (Input::IsCovered(button, {})) continue;
      SetLastAction("pressing", button);
      if (RandomBelow(10) != 0) return PressImpatiently(button);
      if (RandomBelow(2) == 0) return PressTwiceAtOnce(button);
      const int frames = RandomBelow(40);
      return hand.Hold(button, frames);
    }
  }
  void PressImpatiently(Node& node) {  // sometimes again, if nothing seems to happen
    const Weak<Node> button(&node);    // null as soon as it is gone
    hand.Press(node);
    for (const int frames : {9, 21}) {
      if (RandomBelow(4) != 0) return;
      RunFrames(frames);
      if (!button || !button->IsActive() || Input::IsCovered(*button, {})) return;
      hand.Press(*button);
    }
  }
  void PressTwiceAtOnce(Node& node) {  // within one frame
    const Weak<Node> button(&node);    // null as soon as it is gone
    for (int i = 0; i < 2 && button; ++i) Input::PointerDown(*button), Input::PointerUp();
    RunFrames(4);
  }
  void PressText(const std::string& text) {
    lastAction = "pressing " + text;
    hand.Press(text);
  }
  void PressSomeText() {
    const auto texts = hand.ReadScreen();
    PressText(RandomElement(texts));
  }
  void Type() {
    // Also what careless code may take for a number, a tag, or a placeholder of Format().
    static const std::string oddTexts[] = {"",     "0",      "-1",       "2147483647",         "99999999999999",
                                           "<b>x", "{0}{9}", "晨风",     "player_1",           "' OR 1",
                                           "\n",   "&help",  "😀😀😀😀😀😀😀😀", std::string(300, 'x')};
    auto fields = FindActive<InputField>();
    const Weak<Node> field = RandomElement(fields);
    const std::string& text = RandomElement(oddTexts);
    SetLastAction("typing " + text.substr(0, 20) + " into", *field);
    hand.Press(*field);
    InputField& input = field->Require<InputField>();
    if (!input.IsSelected()) return;
    input.Set("");
    input.Insert(text);
    const bool pressesEnter = RandomBelow(2);
    input.Deselect(pressesEnter);
    RunFrame();
  }
  void Drag() {
    auto images = FindActive<Image>();
    const Weak<Node> from = RandomElement(images), to = RandomElement(images);
    if (Input::IsCovered(*from, {})) return;
    SetLastAction("dragging", *from);
    hand.PutFinger(*from);
    const Vector2 by{float(RandomBelow(600) - 300), float(RandomBelow(600) - 300)};
    hand.MoveFinger(by, RandomBelow(2) ? to.Get() : nullptr);
    hand.LiftFinger();
  }
  void Walk() {
    lastAction = "walking";
    Input::axes = {{"Horizontal", float(RandomBelow(3) - 1)}, {"Vertical", float(RandomBelow(3) - 1)}};
    RunFrames(RandomBelow(60));
    Input::axes.clear();
    hand.PressContextButton();  // uses what he has reached
  }
  void UseSomething() {
    // First chooses a name, and then a view with this name. Otherwise he would mostly use walls and plots.
    std::map<std::string, std::vector<Weak<Node>>> viewsByName;
    for (const auto& view : FindActive<BaseEntityView>()) viewsByName[view->name].push_back(view);
    Node& view = *RandomElement(RandomElement(viewsByName).second);
    SetLastAction("using", view);
    hand.Use(view);
  }
  void WaitSomeFrames() { RunFrames(RandomBelow(40)); }
  void WaitSomeSeconds() { player.RunSeconds(RandomBelow(20)); }
  void LogIn() {
    const std::string name = "player_" + std::to_string(RandomBelow(3));
    lastAction = "signing in as " + name;
    hand.Type("账号", name);                 // account
    hand.Type("密码", "password");           // password
    if (RandomBelow(2)) hand.Press("注册");  // register
    RunFrames(5);
    hand.Press("登录");  // log in
    RunFrames(20);
  }
  void SetLastAction(const std::string& action, const Node& target) {
    std::string path;
    for (const Node* node = &target; node; node = node->Parent()) path = "/" + node->name + path;
    lastAction = action + " " + path;
  }

  // --- the way back

  // True if he is in the town, and walks when he tries to.
  bool CanWalkInTown() {
    const Weak<BaseEntityView> hero(MarlGameViewMgr::Get().OwnHeroView());
    if (!CGameBoot::IsLobbyState() || CGameBoot::Instance()->IsSwitching() || !hero || !IsOpen(WindowID_Lobby))
      return false;
    for (const float direction : {1.f, -1.f}) {  // to the right, or else to the left
      const Vector3 start = hero->GetNode().WorldTransform().position;
      Input::axes["Horizontal"] = direction;
      RunFrames(15);
      Input::axes.clear();
      RunFrame();
      if (!hero) return false;
      if ((hero->GetNode().WorldTransform().position - start).Length() > 0.3f) return true;
    }
    return false;
  }
  void TryToGoHome() {
    // Close, back, OK, cancel, claim, continue, skip, give up, leave, continue the game, later, enter the game, and
    // random: the button that finds a name for a new player.
    static constexpr std::string_view waysOut[] = {"关闭", "返回", "确定",     "取消", "领取",     "继续", "跳过",
                                                   "放弃", "退出", "继续游戏", "稍后", "进入游戏", "随机"};
    if (RandomBelow(2)) return DoRandomAction();  // some windows also want an answer, such as a choice or a name
    if (CGameBoot::IsBattleState() && RandomBelow(3) == 0) {
      lastAction = "going home";
      if (!IsOpen(WindowID_Pause)) hand.Press("暂停");  // pause
      return hand.Press("返回大厅");                    // back to the town
    }
    auto texts = hand.ReadScreen();
    std::erase_if(texts, [](const std::string& text) { return std::ranges::find(waysOut, text) == std::end(waysOut); });
    PressText(RandomElement(texts));  // throws a Failure if there is none
  }

  // --- the lobby server

  // Gives a new account enough of everything, a friend, an application for friendship, and a message.
  void PrepareAccount(LobbyAccount& account) {
    constexpr int64_t someFriend = 1, stranger = 2;
    for (auto& [coin, balance] : account.balances) balance = 10'000;
    for (const TItem& item : CDTMgr::Instance().DT_Item.GetAllItems()) {
      if (item.iWarehouseSort != 0) account.store[item.iID] = 100;
    }
    MakeFriends(server, account.uin, someFriend);
    ApplyForFriend(server, stranger, account.uin);
    SendFriendMessage(server, someFriend, account.uin, "<b>{0}");
  }
  void CauseServerFault() {
    // Calls `fail` for some of the requests that have a reply: on average, for one in `oneIn`.
    const auto forSomeRequests = [this](int oneIn, const auto& fail) {
      constexpr int idLimit = 20'000;  // above all ids of requests
      for (int id = 1; id < idLimit; ++id) {
        const bool hasReply =
            ProtobufMsgID::ClientRecordType(E_MSG_ID(id)) && ProtobufMsgID::ServerRecordType(E_MSG_ID(id));
        if (hasReply && RandomBelow(oneIn) == 0) fail(E_MSG_ID(id));
      }
    };
    const auto randomErrorCode = [this] { return 1 + RandomBelow(60); };  // any but 0, which means success
    isServerFine = false;
    switch (RandomBelow(8)) {
      case 0: return forSomeRequests(4, [&](E_MSG_ID id) { server.RefuseNext(id, randomErrorCode()); });
      case 1: return forSomeRequests(6, [this](E_MSG_ID id) { server.DamageNextReply(id); });
      case 2: server.ignoresRequests = true; return;
      case 3: return server.DisconnectAll();
      case 4: return server.Close();
      case 5: server.closesNewConnections = true; return server.DisconnectAll();
      case 6: isSlow = true; return;
      case 7: server.Push(Login_Module::Uin, E_MSG_ID::E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    }
  }
  // Refused and damaged replies remain for requests that haven't come yet. Each affects only one request.
  void EndServerFaults() {
    isServerFine = true;
    server.ignoresRequests = server.closesNewConnections = isSlow = false;
    server.Open();
  }

  static inline std::vector<std::string> errors;  // that the client has logged since the last action
  std::mt19937 random;
  LobbyServer server;
  bool isServerFine = true, isSlow = false, fightsMonsters = false, hasFought = false;
  int slowFrames = 0;  // frames with a slow server so far
  LobbyPlayer player;
  Hand hand{[this] { RunFrame(); }};
  Pilot pilot{[](const std::string&) {}};
  std::string lastAction;  // for the messages of failed tests, such as "pressing 登录"
  std::set<std::string> reportedFaults;
};

TEST(Restless, LeadsBackIntoTheTownAfterRandomInputAndFaults) {
  int first = 1, last = 1;
  double minutes = 0;  // for each player
  const char* const players = std::getenv("RESTLESS_PLAYERS");
  if (players && std::sscanf(players, "%d-%d", &first, &last) == 1) last = first;  // a single number
  if (const char* const setting = std::getenv("RESTLESS_MINUTES")) minutes = std::atof(setting);

  for (int number = first; number <= last; ++number) {
    SCOPED_TRACE("player " + std::to_string(number));
    RestlessPlayer player(number);
    std::size_t bytesAfterFirstRound = 0;  // of memory in use. Always 0 under the sanitizers
    for (int round = 0; round < 3 || player.Minutes() < minutes; ++round) {
      player.Play(200);
      ASSERT_TRUE(player.ReturnHome()) << player.DescribeScreen();
      EXPECT_TRUE(player.HasFought()) << "a new player begins with a battle";
      if (round == 0) bytesAfterFirstRound = mallinfo2().uordblks;
      // The first round leaves about 4 MB. So a short run only finds large leaks, and a long one also small ones.
      ASSERT_LE(mallinfo2().uordblks, 2 * bytesAfterFirstRound) << "something grows without an end";
    }
  }
}

}  // namespace
