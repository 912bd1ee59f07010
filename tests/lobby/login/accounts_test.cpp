#include "app/town_login.h"
#include "core/config/save_local_data.h"
#include "lobby/login/login_accounts.h"
#include "platform/engine/settings.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr const char* listButton = "账号列表";  // shows and hides the accounts that were used on this device

struct AccountsTest : LobbyTest {
  AccountsTest() : LobbyTest(0) {  // 0: not logged in yet
    SaveLocalData::DeleteKey("dorn_vok_account_number");
    while (!App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login)) RunFrame();
    RunFrame();
  }
  void Register(const std::string& account) {
    hand.Type("账号", account);     // into the field for the name
    hand.Type("密码", "password");  // into the field for the password
    hand.Press("注册");             // "register"
    RunSeconds(2);
  }
  void DeleteFromList(const std::string& account) {  // opens the list, and closes it afterwards
    hand.Press(listButton);
    hand.Press("删除", account);  // "delete"
    hand.Press(listButton);
  }
};

}  // namespace

TEST_F(AccountsTest, LogsInWhenTheStoredAccountsAreDamaged) {
  Register("player_2");
  StoredSettings::Set("SaveLocalData.iv", "MDEyMzQ1Njc4OWFiY2RlZ?Ax");  // damages a part of their encryption
  LoginAccounts stored;                                                 // as at the next start
  stored.ReadAccountFromLocal();
  EXPECT_THAT(stored.All(), IsEmpty());
  TownLogin{.account = "player_1"}.Run(server, hand, [this] { RunFrame(); });
  stored.ReadAccountFromLocal();
  EXPECT_EQ(stored.All().at(0).sAccount, "player_1");
}

TEST_F(AccountsTest, RemovesTheNameAndThePasswordOfADeletedAccount) {
  for (const char* const account : {"player_1", "player_2", "player_3"}) Register(account);
  DeleteFromList("player_1");
  EXPECT_THAT(hand.ReadScreen(), Contains("player_3"));
  DeleteFromList("player_3");  // this name was in the field. That of the last used account takes its place
  EXPECT_THAT(hand.ReadScreen(), Contains("player_2"));
  DeleteFromList("player_2");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("player_2")));
  hand.Press("登录");  // "log in"
  RunSeconds(2);
  EXPECT_FALSE(Login_Control::IsLogined);
}
