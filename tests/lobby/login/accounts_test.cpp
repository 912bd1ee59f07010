// The accounts that were used on this device. The client stores them encrypted, and lists them in the login window.
#include "app/town_login.h"
#include "core/config/save_local_data.h"
#include "lobby/login/login_accounts.h"
#include "platform/engine/settings.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr const char* listButton = "账号列表";  // shows and hides the accounts that were used on this device

struct AccountsTest : LobbyTest {
  AccountsTest() : LobbyTest(0) {                         // 0: not logged in yet
    SaveLocalData::DeleteKey("dorn_vok_account_number");  // forgets the accounts of earlier tests
    EXPECT_TRUE(RunUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Login); }));
    RunFrame();
  }
  void Register(const std::string& account) {  // the login window stays open
    hand.Type("账号", account);                // into the field for the name
    hand.Type("密码", "password");             // into the field for the password
    hand.Press("注册");                        // "register"
    RunSeconds(2);
  }
  static std::vector<std::string> StoredAccounts() {  // as the client reads them at its next start
    LoginAccounts stored;
    stored.ReadAccountFromLocal();
    std::vector<std::string> names;
    for (const LoginAccountInfo& account : stored.All()) names.push_back(account.sAccount);
    return names;
  }
  void DeleteFromList(const std::string& account) {  // opens the list, and closes it afterwards
    hand.Press(listButton);
    hand.Press("删除", account);  // "delete"
    hand.Press("确定");           // "ok"
    hand.Press(listButton);
    RunSeconds(0.5);  // the accounts below it have moved up, and can't be pressed before
  }
};

}  // namespace

TEST_F(AccountsTest, LogsInWhenTheStoredAccountsAreDamaged) {
  Register("player_2");
  EXPECT_THAT(StoredAccounts(), ElementsAre("player_2"));
  StoredSettings::Set("SaveLocalData.iv", "MDEyMzQ1Njc4OWFiY2RlZ?Ax");  // the start value of the encryption
  EXPECT_THAT(StoredAccounts(), IsEmpty());
  TownLogin{.account = "player_1"}.Run(server, hand, [this] { RunFrame(); });
  EXPECT_EQ(StoredAccounts().at(0), "player_1");
}

TEST_F(AccountsTest, RemovesTheNameAndThePasswordOfADeletedAccount) {
  for (const char* const account : {"player_1", "player_2", "player_3"}) Register(account);
  DeleteFromList("player_1");
  EXPECT_THAT(hand.ReadScreen(), Contains("player_3"));
  DeleteFromList("player_3");  // this name was in the field. That of the last used account takes its place
  EXPECT_THAT(hand.ReadScreen(), Contains("player_2"));
  DeleteFromList("player_2");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("player_2")));
  for (const InputField* const field : Node::Find("UIRoot")->GetAllBelow<InputField>()) EXPECT_EQ(field->text, "");
}
