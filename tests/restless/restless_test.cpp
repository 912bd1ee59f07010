// A player who presses, drags and types at random, in the town and in battles, while the lobby server has random
// faults. There must be no failure, and he must always be able to get back into the town. Each number is the seed of
// another player, who does the same in every run. RESTLESS_MINUTES is the shortest time, by the game's clock:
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
    RegisterFeatures(server);
    server.quirks = RandomQuirks(random);
    server.OnPlayerEnter([this](LobbyAccount& account) { PrepareAccount(account); });
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // the account of the player before
    LocalRandom::Seed(uint64_t(number));
    errors.clear();  // also those from the end of the player before
    Console::sink = [](ConsoleLevel level, const std::string& text) {
      if (level == ConsoleLevel::Error) errors.push_back(text.substr(text.find("]: ") + 3));
    };
    FrameSyncMgr::pilot = [this](PlayerInput& input) {
      pilot.UpdateStats();
      if (fightsMonsters) pilot.Play(input);
    };
    while (!IsOpen(WindowID_Login)) RunFrame();
  }
  ~RestlessPlayer() {
    FrameSyncMgr::pilot = {};
    Input::axes.clear();
  }

  void Play(int steps) {
    fightsMonsters = RandomBelow(2);
    for (; steps > 0; --steps) {
      if (RandomBelow(40) == 0) isServerFine ? CauseServerFault() : EndServerFaults();
      TryAction(&RestlessPlayer::DoRandomAction);
    }
  }
  bool ReturnHome() {
    EndServerFaults();
    fightsMonsters = true;
    for (int steps = 0; steps < 1500; ++steps) {
      if (IsHome()) return true;
      TryAction(&RestlessPlayer::TryToGoHome);
    }
    return false;
  }
  double Minutes() const { return double(player.clock.MonotonicNs()) / 60e9; }  // since the player began
  std::string DescribeScreen() const {
    std::string all = Format("after {0}, he reads", lastAction);
    for (const std::string& text : hand.ReadScreen()) all += " " + text;
    return all;
  }

 private:
  int RandomBelow(int below) { return int(random() % unsigned(below)); }
  template <class Things>
  auto& RandomElement(Things& things) {
    if (std::empty(things)) throw Failure("nothing of the kind");
    return *std::next(std::begin(things), RandomBelow(int(std::size(things))));
  }
  template <class... Kinds>
  std::vector<Weak<Node>> FindVisible() {
    std::vector<Weak<Node>> seen;
    for (const auto& root : Node::Roots()) {
      const auto take = [&](const auto& things) {
        for (const auto* const thing : things) seen.emplace_back(&thing->GetNode());
      };
      if (root->IsActive()) (take(root->GetAllBelow<Kinds>()), ...);
    }
    return seen;
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindhwoShowing(window); }

  // --- time

  void PollServer() {
    if (!isSlow || !NetWorkMgr::IsConnected() || ++frames % 20 == 0) server.PollUntilIdle();
  }
  void RunFrame(double seconds = 0.033) { player.RunFrame(seconds); }
  void RunFrames(int frames) {
    for (; frames > 0; --frames) RunFrame();
  }

  // --- actions

  void TryAction(void (RestlessPlayer::*act)()) {
    try {
      (this->*act)();
    } catch (const Failure&) {  // there is no such thing, or a window covers it
      Input::PointerUp();
      Input::axes.clear();
      RunFrame();
    }
    for (const std::string& failure : TakeFailures()) ReportFault(failure);
    for (const std::string& error : std::exchange(errors, {})) {
      if (!IsExpected(error)) ReportFault(error);
    }
  }
  void ReportFault(const std::string& fault) {
    if (reportedFaults.insert(fault).second) ADD_FAILURE() << fault << "\nafter " << lastAction;
  }
  // Errors that the client logs because of the server's faults, in a new player's first battle, and when a boss changes
  // its phase.
  static bool IsExpected(const std::string& error) {
    static constexpr std::string_view beginnings[] = {"MainThreadDecode Exception", "TBagSlot error!", "close",
                                                      "InitWeapon error! weapons is null", "当前方法执行次数"};
    return std::ranges::any_of(beginnings, [&](std::string_view begin) { return error.starts_with(begin); });
  }

  void DoRandomAction() {
    static constexpr struct {
      int weight;
      void (RestlessPlayer::*act)();
    } habits[] = {{41, &RestlessPlayer::Press},         {15, &RestlessPlayer::PressText},
                  {5, &RestlessPlayer::Type},           {7, &RestlessPlayer::Drag},
                  {5, &RestlessPlayer::Walk},           {15, &RestlessPlayer::UseSomething},
                  {9, &RestlessPlayer::WaitSomeFrames}, {3, &RestlessPlayer::WaitSomeSeconds}};
    if (IsOpen(WindowID_Login) && RandomBelow(4) == 0) return LogIn();
    int choice = RandomBelow(100);
    for (const auto& habit : habits) {
      if ((choice -= habit.weight) < 0) return (this->*habit.act)();
    }
  }
  void Press() {
    auto things = FindVisible<Button, CButtonVok, Toggle, SkillBtn, BackPack_Item>();
    for (int looks = 0; looks < 12; ++looks) {
      Node& thing = *RandomElement(things);
      if (Input::IsCovered(thing, {})) continue;
      SetLastAction("pressing", thing);
      if (RandomBelow(10) == 0) return RandomBelow(2) ? hand.Hold(thing, RandomBelow(40)) : PressTwice(thing);
      return PressRepeatedly(thing);
    }
  }
  void PressRepeatedly(Node& thing) {  // again, as an impatient player does
    const Weak<Node> same(&thing);
    hand.Press(thing);
    for (const int frames : {9, 21}) {
      if (RandomBelow(4) != 0) return;
      RunFrames(frames);
      if (!same || !same->IsActive() || Input::IsCovered(*same, {})) return;
      hand.Press(*same);
    }
  }
  void PressTwice(Node& thing) {  // within one frame
    const Weak<Node> same(&thing);
    for (int i = 0; i < 2 && same; ++i) Input::PointerDown(*same), Input::PointerUp();
    RunFrames(4);
  }
  void PressText() {
    const auto texts = hand.ReadScreen();
    lastAction = "pressing " + RandomElement(texts);
    hand.Press(lastAction.substr(9));
  }
  void Type() {
    static const std::string odd[] = {"",     "0",      "-1",       "2147483647",         "99999999999999",
                                      "<b>x", "{0}{9}", "晨风",     "player_1",           "' OR 1",
                                      "\n",   "&help",  "😀😀😀😀😀😀😀😀", std::string(300, 'x')};
    auto fields = FindVisible<InputField>();
    const Weak<Node> field = RandomElement(fields);
    const std::string& text = RandomElement(odd);
    SetLastAction("typing " + text.substr(0, 20) + " into", *field);
    hand.Press(*field);
    InputField& typed = field->Require<InputField>();
    if (!typed.IsSelected()) return;
    typed.Set("");
    typed.Insert(text);
    typed.Deselect(RandomBelow(2));
    RunFrame();
  }
  void Drag() {
    auto things = FindVisible<Image>();
    const Weak<Node> from = RandomElement(things), to = RandomElement(things);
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
    hand.PressContextButton();
  }
  void UseSomething() {
    std::map<std::string, std::vector<Weak<Node>>> kinds;  // by name: otherwise he would mostly choose walls and plots
    for (const auto& view : FindVisible<BaseEntityView>()) kinds[view->name].push_back(view);
    Node& thing = *RandomElement(RandomElement(kinds).second);
    SetLastAction("using", thing);
    hand.Use(thing);
  }
  void WaitSomeFrames() { RunFrames(RandomBelow(40)); }
  void WaitSomeSeconds() { player.RunSeconds(RandomBelow(20)); }
  void LogIn() {
    const std::string name = "player_" + std::to_string(RandomBelow(3));
    lastAction = "signing in as " + name;
    hand.Type("账号", name);
    hand.Type("密码", "password");
    if (RandomBelow(2)) hand.Press("注册");
    RunFrames(5);
    hand.Press("登录");
    RunFrames(20);
  }
  void SetLastAction(const std::string& action, const Node& thing) {
    lastAction.clear();
    for (const Node* at = &thing; at; at = at->Parent()) lastAction = "/" + at->name + lastAction;
    lastAction = action + " " + lastAction;
  }

  // --- the way back

  bool IsHome() {
    const Weak<BaseEntityView> hero(MarlGameViewMgr::Get().OwnHeroView());
    if (!CGameBoot::IsLobbyState() || CGameBoot::Instance()->IsSwitching() || !hero || !IsOpen(WindowID_Lobby))
      return false;
    for (const float way : {1.f, -1.f}) {  // the hero can walk to the right or to the left
      const Vector3 from = hero->GetNode().WorldTransform().position;
      Input::axes["Horizontal"] = way;
      RunFrames(15);
      Input::axes.clear();
      RunFrame();
      if (!hero) return false;
      if ((hero->GetNode().WorldTransform().position - from).Length() > 0.3f) return true;
    }
    return false;
  }
  void TryToGoHome() {
    static constexpr std::string_view waysOut[] = {"关闭", "返回", "确定",     "取消", "领取",     "继续", "跳过",
                                                   "放弃", "退出", "继续游戏", "稍后", "进入游戏", "随机"};
    if (RandomBelow(2)) return DoRandomAction();
    if (CGameBoot::IsBattleState() && RandomBelow(3) == 0) {
      lastAction = "going home";
      if (!IsOpen(WindowID_Pause)) hand.Press("暂停");
      return hand.Press("返回大厅");
    }
    auto texts = hand.ReadScreen();
    std::erase_if(texts, [](const std::string& text) { return std::ranges::find(waysOut, text) == std::end(waysOut); });
    lastAction = "pressing " + RandomElement(texts);
    hand.Press(lastAction.substr(9));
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
    const auto someRequests = [this](int oneOf, const auto& spoil) {
      for (int id = 1; id < 20'000; ++id) {
        const bool isAnswered =
            ProtobufMsgID::ClientRecordType(E_MSG_ID(id)) && ProtobufMsgID::ServerRecordType(E_MSG_ID(id));
        if (isAnswered && RandomBelow(oneOf) == 0) spoil(E_MSG_ID(id));
      }
    };
    isServerFine = false;
    switch (RandomBelow(8)) {
      case 0: return someRequests(4, [this](E_MSG_ID id) { server.RefuseNext(id, 1 + RandomBelow(60)); });
      case 1: return someRequests(6, [this](E_MSG_ID id) { server.DamageNextReply(id); });
      case 2: server.ignoresRequests = true; return;
      case 3: return server.DisconnectAll();
      case 4: return server.Close();
      case 5: server.closesNewConnections = true; return server.DisconnectAll();
      case 6: isSlow = true; return;
      case 7: server.Push(Login_Module::Uin, E_MSG_ID::E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    }
  }
  void EndServerFaults() {
    isServerFine = true;
    server.ignoresRequests = server.closesNewConnections = isSlow = false;
    server.Open();
  }

  static inline std::vector<std::string> errors;
  std::mt19937 random;
  LobbyServer server;
  bool isServerFine = true, isSlow = false, fightsMonsters = false;
  int frames = 0;
  LobbyPlayer player;
  Hand hand{[this] { RunFrame(); }};
  Pilot pilot{[](const std::string&) {}};
  std::string lastAction;  // action, for messages
  std::set<std::string> reportedFaults;
};

TEST(Restless, LeadsBackIntoTheTownAfterRandomInputAndFaults) {
  int first = 1, last = 1;
  double minutes = 0;
  const char* const players = std::getenv("RESTLESS_PLAYERS");
  if (players && std::sscanf(players, "%d-%d", &first, &last) == 1) last = first;
  if (const char* const asked = std::getenv("RESTLESS_MINUTES")) minutes = std::atof(asked);
  for (int number = first; number <= last; ++number) {
    SCOPED_TRACE("player " + std::to_string(number));
    RestlessPlayer player(number);
    std::size_t bytes = 0;  // in use after the first round. Always 0 under the sanitizers
    for (int round = 0; round < 3 || player.Minutes() < minutes; ++round) {
      player.Play(200);
      ASSERT_TRUE(player.ReturnHome()) << player.DescribeScreen();
      if (round == 0) bytes = mallinfo2().uordblks;
      ASSERT_LE(mallinfo2().uordblks, 2 * bytes) << "something grows without an end";
    }
  }
}

}  // namespace
