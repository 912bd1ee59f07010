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

struct AccountsTest : LobbyTest {
  AccountsTest() : LobbyTest(0) {
    SaveLocalData::DeleteKey("dorn_vok_account_number");
    while (!App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login)) RunFrame();
    RunFrame();
  }
  void Register(const std::string& account) {
    hand.Type("账号", account);
    hand.Type("密码", "password");
    hand.Press("注册");
    RunSeconds(2);
  }
};

}  // namespace

TEST_F(AccountsTest, LogsInWhenTheStoredAccountsAreDamaged) {
  Register("player_2");
  StoredSettings::Set("SaveLocalData.iv", "MDEyMzQ1Njc4OWFiY2RlZ?Ax");
  LoginAccounts stored;  // as at the next start
  stored.ReadAccountFromLocal();
  EXPECT_THAT(stored.All(), IsEmpty());  // the key in the store has changed
  TownLogin{.account = "player_1"}.Run(server, hand, [this] { RunFrame(); });
  stored.ReadAccountFromLocal();
  EXPECT_EQ(stored.All().at(0).sAccount, "player_1");
}

TEST_F(AccountsTest, RemovesTheNameAndThePasswordOfADeletedAccount) {
  for (const char* const account : {"player_1", "player_2", "player_3"}) Register(account);
  hand.Press("账号列表");
  hand.Press("删除", "player_1");
  hand.Press("账号列表");
  EXPECT_THAT(hand.ReadScreen(), Contains("player_3"));
  hand.Press("账号列表");
  hand.Press("删除", "player_3");
  hand.Press("账号列表");
  EXPECT_THAT(hand.ReadScreen(), Contains("player_2"));
  hand.Press("账号列表");
  hand.Press("删除", "player_2");
  hand.Press("账号列表");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("player_2")));
  hand.Press("登录");
  RunSeconds(2);
  EXPECT_FALSE(Login_Control::IsLogined);
}
