// Logins on a bad connection. In the random evenings, a player presses buttons while replies come late or never. The
// same number always gives the same evening:
//   EVENINGS=1-200 build/debug/tests/test_lobby --gtest_filter=LoginEvenings.*
#include <gmock/gmock.h>

#include <random>

#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/login/login_test.h"
#include "platform/text.h"
#include "support/bad_link.h"

using enum E_MSG_ID;
using enum PanelType;

namespace {

constexpr int beans = int(CoinType::LumoBeans);

// The login window is open, and player_1 and player_2 have accounts. The name of player_2 is in the field.
struct BadConnection {
  BadConnection() {
    RegisterFeatures(server);
    ForgetAccounts();
    while (!IsOpen(WindowID_Login)) player.RunFrame();
    player.RunFrame();
    for (const char* const account : {"player_1", "player_2"}) {
      TypeAccount(account);
      hand.Press(registerButton);
      player.RunSeconds(0.5);
      SkipFirstSteps(AccountOf(server, account));
    }
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  void TypeAccount(const std::string& account) {
    hand.Type(accountField, account);
    hand.Type(passwordField, "password");
  }
  LobbyServer server;
  BadLink link{server};
  LobbyPlayer player{link.port, notLoggedIn, [this] { link.PollUntilIdle(); }};
  Hand hand{[this] { player.RunFrame(); }};
};

enum Slowness { SlowServer = 5, VerySlowServer = 10 };  // how many times as long its replies take

struct Evening : BadConnection {
  explicit Evening(int number) : random(unsigned(number)) {}
  int RandomBelow(int below) { return int(random() % unsigned(below)); }
  bool HappensOnceIn(int times) { return RandomBelow(times) == 0; }
  void ChangeServer(Slowness slowness) {  // gives it random quirks, and makes it slow in half of the cases
    server.quirks = RandomQuirks(random);
    server.quirks.maxReplySeconds *= HappensOnceIn(2) ? slowness : 1;
    server.quirks.reordersReplies = HappensOnceIn(2);
  }
  void DisturbLink() {
    if (HappensOnceIn(2))
      link.Die();
    else
      link.delay = RandomBelow(3) * 10;  // s
  }
  void EndDisturbances() { server.quirks.maxReplySeconds = link.delay = 0; }
  void ConfirmRetry() {  // if the client asks whether to connect again
    if (IsOpen(WindowID_CommonPopPanel)) hand.Press(okButton);
  }
  std::minstd_rand random;
};

// Plays the evenings from 1 to `count`, or those of the variable EVENINGS: "7", or "1-200".
void PlayEvenings(int count, const std::function<void(Evening&)>& play) {
  const char* const numbers = std::getenv("EVENINGS");
  int first = 1, last = count;
  if (numbers && std::sscanf(numbers, "%d-%d", &first, &last) == 1) last = first;
  for (int number = first; number <= last && !testing::Test::HasFailure(); ++number) {
    SCOPED_TRACE(number);
    Evening evening(number);
    play(evening);
  }
}

}  // namespace

// The client has just sent the entry of player_2 when the link dies. The server only notices this 10 s later, and then
// still handles the old entry. Meanwhile, the player has logged in as player_1, and at once as player_2 again.
TEST(LoginOnABadConnection, AnOldEntryDoesNotEndTheNewLogin) {
  BadConnection bad;
  bad.server.quirks.maxReplySeconds = 20;
  bad.hand.Press(loginButton);
  while (!Login_Module::GetModule().GetModuleData()._loginRsp) bad.player.RunFrame(0.1);
  bad.player.RunSeconds(0.2);  // the client has sent the entry
  bad.link.Die();
  bad.server.quirks.maxReplySeconds = 0;
  for (const char* const account : {"player_1", "player_2"})
    Login_Module::GetModule().SendLoginReq(account, "password", E_LOGIN_TYPE_USERNAME);
  bad.player.RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  bad.player.RunSeconds(15);
  EXPECT_TRUE(Login_Control::IsLogined);
  EXPECT_TRUE(AccountOf(bad.server, "player_2").client);
}

// The server has just come back from its maintenance. It even needs this time for heartbeats.
TEST(LoginOnABadConnection, SucceedsWhenEachReplyTakesHalfAMinute) {
  BadConnection bad;
  bad.link.delay = 32;
  bad.hand.Press(loginButton);
  bad.player.RunSeconds(100);
  EXPECT_TRUE(Login_Control::IsLogined);
  const int connections = bad.server.connectionCount;
  bad.player.RunSeconds(120);
  EXPECT_EQ(bad.server.connectionCount, connections);
  EXPECT_TRUE(AccountOf(bad.server, "player_2").client);
}

// The player presses the buttons for logins, registrations and guests, and changes his mind about the account. After 30
// presses, all is fast, and he only wants to log in.
TEST(LoginEvenings, TheLastChosenAccountIsLoggedIn) {
  PlayEvenings(5, [](Evening& evening) {
    evening.ChangeServer(VerySlowServer);
    std::string chosen;  // the account that the player has chosen last; empty: a new guest
    for (int presses = 0; !Login_Control::IsLogined && presses < 100; ++presses) {
      const bool isDisturbed = presses < 30;
      if (!isDisturbed) evening.EndDisturbances();
      if (isDisturbed && evening.HappensOnceIn(5)) evening.DisturbLink();
      const bool changesAccount = chosen.empty() || evening.HappensOnceIn(5);
      const std::string account = changesAccount ? Format("player_{0}", 1 + evening.RandomBelow(2)) : chosen;
      const bool isGuest = isDisturbed && evening.HappensOnceIn(10);
      const bool registers = isDisturbed && evening.HappensOnceIn(10);
      try {
        evening.ConfirmRetry();
        if (account != chosen) evening.TypeAccount(account);
        evening.hand.Press(isGuest ? guestButton : registers ? registerButton : loginButton);
        if (isGuest && Login_Control::IsLogined) break;  // the last login was faster than the finger
        chosen = isGuest ? "" : account;
      } catch (const Failure&) {
        if (!Login_Control::IsLogined) throw;  // otherwise the button is gone, since the town loads
      }
      evening.player.RunSeconds(evening.HappensOnceIn(4) ? evening.RandomBelow(40) : 0.3);
    }
    ASSERT_TRUE(Login_Control::IsLogined);
    const LobbyAccount& account = AccountOf(evening.server, chosen);
    EXPECT_EQ(Login_Module::Uin, account.uin);
    EXPECT_TRUE(account.client);  // the server agrees
  });
}

// The connection is lost, and then more goes wrong while the client enters again. The player earns some beans.
TEST(LoginEvenings, NoRewardIsLostWithTheConnection) {
  PlayEvenings(3, [](Evening& evening) {
    LobbyServer& server = evening.server;
    evening.hand.Press(loginButton);
    evening.player.RunSeconds(5);
    ASSERT_TRUE(Login_Control::IsLogined);
    LobbyAccount& account = AccountOf(server, "player_2");
    int expectedBeans = account.OwnedCount(beans);
    for (int loss = 0; loss < 5; ++loss) {
      evening.ChangeServer(SlowServer);
      evening.link.Die();
      for (int step = 0; step < 8; ++step) {
        switch (evening.RandomBelow(12)) {  // mostly, nothing happens
          case 0: server.RefuseNext(E_MSG_ID_ENTER_GAME, E_SVR_RET_STOP_SERVICE); break;
          case 1: server.DamageNextReply(E_MSG_ID_ENTER_GAME); break;
          case 2: server.IgnoreNext(E_MSG_ID_ENTER_GAME); break;
          case 3: evening.DisturbLink(); break;
          case 4:
            ++expectedBeans;
            BackPack_Module::GetModule().SendChangeItemReq({{.Numebr = 1, .IiD = beans}}, OrginType::Battle);
        }
        evening.ConfirmRetry();
        evening.player.RunSeconds(evening.RandomBelow(12));
      }

      // Some of these faults still wait for the next entries, and the client may send them 3 minutes apart. But 6
      // minutes later, everything must be in order.
      evening.EndDisturbances();
      for (int i = 0; i < 36; ++i) {
        evening.ConfirmRetry();
        evening.player.RunSeconds(10);
      }
      ASSERT_TRUE(Login_Control::IsLogined);
      ASSERT_TRUE(account.client);
      EXPECT_EQ(account.OwnedCount(beans), expectedBeans);
      EXPECT_EQ(int(Player_Module::GetModule().GetCoinNumById(beans)), expectedBeans);
    }
  });
}
