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
#include "platform/chance.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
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
  explicit RestlessPlayer(int number) : random(unsigned(number)), player(server.port, 0, [this] { Settle(); }) {
    RegisterFeatures(server);
    server.quirks = AnyManners(random);
    server.OnPlayerEnter([this](LobbyAccount& account) { Welcome(account); });
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // the account of the player before
    LocalRandom::Seed(uint64_t(number));
    errors.clear();  // also those from the end of the player before
    Console::sink = [](ConsoleLevel level, const std::string& text) {
      if (level == ConsoleLevel::Error) errors.push_back(text.substr(text.find("]: ") + 3));
    };
    FrameSyncMgr::pilot = [this](PlayerInput& input) {
      pilot.UpdateStats();
      if (fights) pilot.Play(input);
    };
    while (!IsOpen(WindowID_Login)) Frame();
  }
  ~RestlessPlayer() {
    FrameSyncMgr::pilot = {};
    Input::axes.clear();
  }

  void Play(int steps) {
    fights = Draw(2);
    for (; steps > 0; --steps) {
      if (Draw(40) == 0) goodDay ? HaveBadDay() : HaveGoodDay();
      Act(&RestlessPlayer::DoAnything);
    }
  }
  bool FindsHome() {
    HaveGoodDay();
    fights = true;
    for (int steps = 0; steps < 1500; ++steps) {
      if (IsHome()) return true;
      Act(&RestlessPlayer::GoHome);
    }
    return false;
  }
  double Minutes() const { return double(player.clock.MonotonicNs()) / 60e9; }  // since the player began
  std::string Surroundings() const {
    std::string all = Format("after {0}, he reads", last);
    for (const std::string& text : hand.ReadScreen()) all += " " + text;
    return all;
  }

 private:
  int Draw(int below) { return int(random() % unsigned(below)); }
  template <class Things>
  auto& Any(Things& things) {
    if (std::empty(things)) throw Failure("nothing of the kind");
    return *std::next(std::begin(things), Draw(int(std::size(things))));
  }
  template <class... Kinds>
  std::vector<Weak<Node>> Seen() {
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

  void Settle() {
    if (!isSlow || !NetWorkMgr::IsConnected() || ++frames % 20 == 0) server.PollUntilIdle();
  }
  void Frame(double seconds = 0.033) { player.Frame(seconds); }
  void Wait(int frames) {
    for (; frames > 0; --frames) Frame();
  }

  // --- actions

  void Act(void (RestlessPlayer::*act)()) {
    try {
      (this->*act)();
    } catch (const Failure&) {  // there is no such thing, or a window covers it
      Input::PointerUp();
      Input::axes.clear();
      Frame();
    }
    for (const std::string& failure : TakeFailures()) Tell(failure);
    for (const std::string& error : std::exchange(errors, {})) {
      if (!IsExpected(error)) Tell(error);
    }
  }
  void Tell(const std::string& fault) {
    if (told.insert(fault).second) ADD_FAILURE() << fault << "\nafter " << last;
  }
  // Errors that the client logs because of the server's faults, in a new player's first battle, and when a boss changes
  // its phase.
  static bool IsExpected(const std::string& error) {
    static constexpr std::string_view beginnings[] = {"MainThreadDecode Exception", "TBagSlot error!", "close",
                                                      "InitWeapon error! weapons is null", "当前方法执行次数"};
    return std::ranges::any_of(beginnings, [&](std::string_view begin) { return error.starts_with(begin); });
  }

  void DoAnything() {
    static constexpr struct {
      int often;
      void (RestlessPlayer::*act)();
    } habits[] = {{41, &RestlessPlayer::Press}, {15, &RestlessPlayer::PressText}, {5, &RestlessPlayer::Type},
                  {7, &RestlessPlayer::Drag},   {5, &RestlessPlayer::Walk},       {15, &RestlessPlayer::UseSomething},
                  {9, &RestlessPlayer::Rest},   {3, &RestlessPlayer::FallAsleep}};
    if (IsOpen(WindowID_Login) && Draw(4) == 0) return SignIn();
    int choice = Draw(100);
    for (const auto& habit : habits) {
      if ((choice -= habit.often) < 0) return (this->*habit.act)();
    }
  }
  void Press() {
    auto things = Seen<Button, CButtonVok, Toggle, SkillBtn, BackPack_Item>();
    for (int looks = 0; looks < 12; ++looks) {
      Node& thing = *Any(things);
      if (Input::IsCovered(thing, {})) continue;
      Note("pressing", thing);
      if (Draw(10) == 0) return Draw(2) ? hand.Hold(thing, Draw(40)) : PressTwice(thing);
      return PressOnAndOn(thing);
    }
  }
  void PressOnAndOn(Node& thing) {  // again, as an impatient player does
    const Weak<Node> same(&thing);
    hand.Press(thing);
    for (const int frames : {9, 21}) {
      if (Draw(4) != 0) return;
      Wait(frames);
      if (!same || !same->IsActive() || Input::IsCovered(*same, {})) return;
      hand.Press(*same);
    }
  }
  void PressTwice(Node& thing) {  // within one frame
    const Weak<Node> same(&thing);
    for (int i = 0; i < 2 && same; ++i) Input::PointerDown(*same), Input::PointerUp();
    Wait(4);
  }
  void PressText() {
    const auto texts = hand.ReadScreen();
    last = "pressing " + Any(texts);
    hand.Press(last.substr(9));
  }
  void Type() {
    static const std::string odd[] = {"",     "0",      "-1",       "2147483647",         "99999999999999",
                                      "<b>x", "{0}{9}", "晨风",     "player_1",           "' OR 1",
                                      "\n",   "&help",  "😀😀😀😀😀😀😀😀", std::string(300, 'x')};
    auto fields = Seen<InputField>();
    const Weak<Node> field = Any(fields);
    const std::string& text = Any(odd);
    Note("typing " + text.substr(0, 20) + " into", *field);
    hand.Press(*field);
    InputField& typed = field->Require<InputField>();
    if (!typed.IsSelected()) return;
    typed.Set("");
    typed.Insert(text);
    typed.Deselect(Draw(2));
    Frame();
  }
  void Drag() {
    auto things = Seen<Image>();
    const Weak<Node> from = Any(things), to = Any(things);
    if (Input::IsCovered(*from, {})) return;
    Note("dragging", *from);
    hand.PutFinger(*from);
    const Vector2 by{float(Draw(600) - 300), float(Draw(600) - 300)};
    hand.MoveFinger(by, Draw(2) ? to.Get() : nullptr);
    hand.LiftFinger();
  }
  void Walk() {
    last = "walking";
    Input::axes = {{"Horizontal", float(Draw(3) - 1)}, {"Vertical", float(Draw(3) - 1)}};
    Wait(Draw(60));
    Input::axes.clear();
    hand.PressContextButton();
  }
  void UseSomething() {
    std::map<std::string, std::vector<Weak<Node>>> kinds;  // by name: otherwise he would mostly choose walls and plots
    for (const auto& view : Seen<BaseEntityView>()) kinds[view->name].push_back(view);
    Node& thing = *Any(Any(kinds).second);
    Note("using", thing);
    hand.Use(thing);
  }
  void Rest() { Wait(Draw(40)); }
  void FallAsleep() { player.Pass(Draw(20)); }
  void SignIn() {
    const std::string name = "player_" + std::to_string(Draw(3));
    last = "signing in as " + name;
    hand.Type("账号", name);
    hand.Type("密码", "password");
    if (Draw(2)) hand.Press("注册");
    Wait(5);
    hand.Press("登录");
    Wait(20);
  }
  void Note(const std::string& action, const Node& thing) {
    last.clear();
    for (const Node* at = &thing; at; at = at->Parent()) last = "/" + at->name + last;
    last = action + " " + last;
  }

  // --- the way back

  bool IsHome() {
    const Weak<BaseEntityView> hero(MarlGameViewMgr::Get().OwnHeroView());
    if (!CGameBoot::IsLobbyState() || CGameBoot::Instance()->IsSwitching() || !hero || !IsOpen(WindowID_Lobby))
      return false;
    for (const float way : {1.f, -1.f}) {  // the hero can walk to the right or to the left
      const Vector3 from = hero->GetNode().WorldTransform().position;
      Input::axes["Horizontal"] = way;
      Wait(15);
      Input::axes.clear();
      Frame();
      if (!hero) return false;
      if ((hero->GetNode().WorldTransform().position - from).Length() > 0.3f) return true;
    }
    return false;
  }
  void GoHome() {
    static constexpr std::string_view waysOut[] = {"关闭", "返回", "确定",     "取消", "领取",     "继续", "跳过",
                                                   "放弃", "退出", "继续游戏", "稍后", "进入游戏", "随机"};
    if (Draw(2)) return DoAnything();
    if (CGameBoot::IsBattleState() && Draw(3) == 0) {
      last = "going home";
      if (!IsOpen(WindowID_Pause)) hand.Press("暂停");
      return hand.Press("返回大厅");
    }
    auto texts = hand.ReadScreen();
    std::erase_if(texts, [](const std::string& text) { return std::ranges::find(waysOut, text) == std::end(waysOut); });
    last = "pressing " + Any(texts);
    hand.Press(last.substr(9));
  }

  // --- the lobby server

  // Gives a new account enough of everything, a friend, an application for friendship, and a message.
  void Welcome(LobbyAccount& account) {
    constexpr int64_t someFriend = 1, stranger = 2;
    for (auto& [coin, balance] : account.balances) balance = 10'000;
    for (const TItem& item : CDTMgr::Instance().DT_Item.GetAllItems()) {
      if (item.iWarehouseSort != 0) account.store[item.iID] = 100;
    }
    MakeFriends(server, account.uin, someFriend);
    ApplyForFriend(server, stranger, account.uin);
    SendFriendMessage(server, someFriend, account.uin, "<b>{0}");
  }
  void HaveBadDay() {
    const auto someRequests = [this](int oneOf, const auto& spoil) {
      for (int id = 1; id < 20'000; ++id) {
        const bool isAnswered =
            ProtobufMsgID::ClientRecordType(E_MSG_ID(id)) && ProtobufMsgID::ServerRecordType(E_MSG_ID(id));
        if (isAnswered && Draw(oneOf) == 0) spoil(E_MSG_ID(id));
      }
    };
    goodDay = false;
    switch (Draw(8)) {
      case 0: return someRequests(4, [this](E_MSG_ID id) { server.RefuseNext(id, 1 + Draw(60)); });
      case 1: return someRequests(6, [this](E_MSG_ID id) { server.DamageNextReply(id); });
      case 2: server.ignoresRequests = true; return;
      case 3: return server.DisconnectAll();
      case 4: return server.Close();
      case 5: server.closesNewConnections = true; return server.DisconnectAll();
      case 6: isSlow = true; return;
      case 7: server.Push(Login_Module::Uin, E_MSG_ID::E_MSG_ID_PUSH_KICKEDOUT, *Make<TMsgPushKickedout>());
    }
  }
  void HaveGoodDay() {
    goodDay = true;
    server.ignoresRequests = server.closesNewConnections = isSlow = false;
    server.Open();
  }

  static inline std::vector<std::string> errors;
  std::mt19937 random;
  LobbyServer server;
  bool goodDay = true, isSlow = false, fights = false;
  int frames = 0;
  LobbyPlayer player;
  Hand hand{[this] { Frame(); }};
  Pilot pilot{[](const std::string&) {}};
  std::string last;  // action, for messages
  std::set<std::string> told;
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
      ASSERT_TRUE(player.FindsHome()) << player.Surroundings();
      if (round == 0) bytes = mallinfo2().uordblks;
      ASSERT_LE(mallinfo2().uordblks, 2 * bytes) << "something grows without an end";
    }
  }
}

}  // namespace
