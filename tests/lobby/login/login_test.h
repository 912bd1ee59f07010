// Tests that begin with the login window. The player comes into the town by its buttons.
//
// A login has three steps:
//   login   the client sends a name and a password (E_MSG_ID_LOGIN_BY_NAME), and gets a token
//   zone    it requests the list of zones again, which tells now where the player was last (E_MSG_ID_QUERY_ZONE_LIST)
//   entry   it sends the token (E_MSG_ID_ENTER_GAME), and the server lets the player into the game
// After a lost connection, the client only repeats the entry. Until it succeeds, other requests are queued.
//
// If no reply comes:
//   to a login        after 120 s, the player may press the button again. The client itself never repeats it. If he
//                     doesn't press, a late reply still lets him in
//   to the list       the entry follows after 15 s, into the zone that this device has stored. If it has none, a new
//                     player enters the newest zone after 15 s, and others after 75 s
//   to an entry       the client sends it again after 75 s, then after 150 s more, and then every 180 s
//   to other requests they end after 75 s. Then the client requests the lists that show what the server has done
// If nothing at all comes for 90 s, the client connects again. If the server is silent there, too, the next connection
// has 240 s, and all further ones 360 s.
//
// An entry that the server refuses after a lost connection is sent again after 5 s. After the first minute, it is sent
// every 30 s. But if the server hasn't replied to an entry, and is too busy for its repetition, the next one follows
// after 75 s.
//
// A reply doesn't name its request: it goes to the oldest pending request with its message id.
#pragma once

#include "app/lobby/first_steps.h"
#include "app/lobby/login.h"
#include "app/town_login.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "core/config/save_local_data.h"
#include "lobby/farm/farm_module.h"
#include "lobby/login/login_accounts.h"
#include "net/proto_controller.h"
#include "proto/account.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

// --- the login window
inline constexpr const char *accountField = "账号", *passwordField = "密码";
inline constexpr const char *loginButton = "登录", *registerButton = "注册";
inline constexpr const char* guestButton = "游客注册";  // registers a guest: the server makes up his name and password
inline constexpr const char* noticeButton = "公告";

// --- other windows
inline constexpr const char* okButton = "确定";  // also tries again to connect, or closes the message after a log-out
inline constexpr const char* startRunButton = "开始战斗";

inline constexpr int64_t notLoggedIn = 0;  // in place of an account: the client shows the login window

void RegisterLogin(LobbyServer& server);  // in the sample server: lets it answer logins and entries

// The device forgets the accounts of earlier tests. Without their number, the client reads none.
inline void ForgetAccounts() { SaveLocalData::DeleteKey("dorn_vok_account_number"); }

struct LoginTest : LobbyTest {
  LoginTest() : LobbyTest(notLoggedIn) {
    ForgetAccounts();
    Login_Module::bFirstLogin = true;  // the announcement hasn't opened since the client's start
  }

  // --- the way into the town
  void WaitForLoginWindow() {
    while (!IsOpen(PanelType::WindowID_Login)) RunFrame();
    RunFrame();  // places the window's buttons
  }
  void TypeAccount(const std::string& account) {
    hand.Type(accountField, account);
    hand.Type(passwordField, "password");
  }
  // Registers an account that needs no tutorial. Its name and password stay in the login window's fields.
  void Register(const std::string& account) {
    TypeAccount(account);
    hand.Press(registerButton);
    RunSeconds(0.2);
    SkipFirstSteps(AccountOf(server, account));
  }
  // Registers an account that needs no tutorial, and logs in. Returns when the town is there, but perhaps empty.
  void RegisterAndLogIn(const std::string& account) {
    TownLogin{.account = account}.Run(server, hand, [this] { RunFrame(); });
  }
  // The same, and waits until the client has the replies to everything that it requests after an entry.
  LobbyAccount& StartInTown(const std::string& account) {
    RegisterAndLogIn(account);
    RunSeconds(5);  // in 50 frames. The client handles one reply in each frame
    return AccountOf(server, account);
  }

  // --- lost connections
  // Runs until the client has tried to connect several times, and asks the player whether to try again.
  void WaitForRetryQuestion() {
    constexpr int maxSeconds = 60;
    for (int second = 0; second < maxSeconds && !IsOpen(PanelType::WindowID_CommonPopPanel); ++second) RunSeconds(1);
    ASSERT_TRUE(IsOpen(PanelType::WindowID_CommonPopPanel));
  }
  void OpenServerAndRetry() {
    server.Open();
    hand.Press(okButton);
  }
  int CountConnections(const std::function<void()>& action) {  // the new ones during the action
    const int before = server.connectionCount;
    action();
    return server.connectionCount - before;
  }

  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  // The names of the accounts that the device remembers, the last used one first.
  static std::vector<std::string> RememberedAccounts() {
    std::vector<std::string> names;
    for (const auto& account : LoginAccounts::GetModule().All()) names.push_back(account.sAccount);
    return names;
  }

  // --- what the town only has when the server has replied to its requests
  static bool HasPeople() { return GetNpc(people::pangda) != nullptr; }  // they all come with the same reply
  static bool HasFarm() {
    constexpr std::size_t plotsInTown = 18;
    return Farm_Module::GetModule().GetModuleData().spawnedPlots.size() == plotsInTown;
  }
  static bool IsTownComplete() {
    const bool hasMerchantsGoods = TownContext::Get().store.has_value();
    const bool hasTasks = !BattleContext::Get().tasks.empty();  // of the town's people
    return HasPeople() && hasMerchantsGoods && hasTasks && HasFarm();
  }
};
