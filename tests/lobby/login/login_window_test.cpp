// The login window: its fields, the announcement, the accounts of this device, and the parts that no button opens.
#include <gmock/gmock.h>

#include "config/data_table_mgr.h"
#include "lobby/login/login_panel.h"
#include "lobby/login/login_test.h"
#include "net/qv_network.h"
#include "platform/engine/settings.h"
#include "platform/text.h"
#include "proto/zone.h"
#include "support/recorder.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::StartsWith;

TEST_F(LoginTest, ShowsWhatIsWrongWithAnAccountAndLetsThePlayerTryAgain) {
  WaitForLoginWindow();
  struct Case {
    const char *account, *password;
    ECommonText error;
  };
  constexpr auto notRegistered = ECommonText(E_SVR_RET_NOT_REGISTER);  // error codes are the ids of their texts, too
  const Case cases[] = {{"", "", ECommonText::eText_nameInValid},
                        {"abc12", "password", ECommonText::eText_accountLengthLimit},
                        {"1abcdef", "password", ECommonText::eText_accountStartWithLetter},
                        {"abc-def", "password", ECommonText::eText_accountWithLetterAndNum},
                        {"abc_def", "12345", ECommonText::eText_passwordLengthLimit},
                        {"abc_def", "password", notRegistered}};
  for (const auto& [account, password, error] : cases) {
    hand.Type(accountField, account);
    hand.Type(passwordField, password);
    hand.Press(loginButton);
    RunFrames();
    EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(error))) << account;
    RunSeconds(5);  // until the error's text has disappeared
  }
  hand.Press(registerButton);
  RunFrames();
  hand.Press(loginButton);
  RunSeconds(1);
  EXPECT_TRUE(Login_Control::IsLogined);
}

TEST_F(LoginTest, DoesNotConnectWhileThePlayerIsAskedWhetherToTryAgain) {
  // The login window requests this list every 5 s until it has come. A request connects, if there is no connection.
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [](LobbyClient&, const TMsgReqQueryZoneList&) {});
  WaitForLoginWindow();
  server.Close();
  WaitForRetryQuestion();
  const int connection = QVNetwork::Instance()->ConnectionNumber();
  RunSeconds(12);
  EXPECT_EQ(QVNetwork::Instance()->ConnectionNumber(), connection);
  OpenServerAndRetry();
  RunSeconds(2);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
}

TEST_F(LoginTest, ShowsOneErrorWhileTheServerRefusesTheListOfZones) {
  int requests = 0;
  server.On(E_MSG_ID_QUERY_ZONE_LIST, [&](LobbyClient& client, const TMsgReqQueryZoneList&) {
    ++requests;
    client.Refuse(E_MSG_ID_QUERY_ZONE_LIST, E_SVR_RET_FAILED);
  });
  const auto recorder = Make<Recorder>();
  WaitForLoginWindow();
  RunSeconds(60);
  EXPECT_NEAR(requests, 12, 1);  // one each 5 s
  const auto isTip = [](const std::string& line) { return line.starts_with("tip "); };
  EXPECT_EQ(std::ranges::count_if(Recorder::Take(), isTip), 1);
  server.clientErrors.clear();
}

// --- the announcement, such as news about the game

namespace {
struct Announcement : LoginTest {
  Announcement() {  // none was shown on this device yet
    StoredSettings::Delete("AnnoucementTitle");
    StoredSettings::Delete("AnnoucementContent");
  }
  static Ref<TMsgResSysNotices> Reply() {
    const auto reply = Make<TMsgResSysNotices>();
    reply->sTitle = "公告";
    reply->sNotices = text;
    return reply;
  }
  bool IsShown() {
    RunFrames(30);
    return std::ranges::count(hand.ReadScreen(), text) > 0;
  }
  bool IsShownInNewWindow() {
    App_Panel::Instance().CloseWindow(WindowID_Login);
    App_Panel::Instance().ShowWindow(WindowID_Login);
    return IsShown();
  }
  static constexpr const char* text = "新的城镇";  // "a new town"
};
}  // namespace

TEST_F(Announcement, ThePlayerReadsThatThereIsNone) {
  WaitForLoginWindow();
  RunSeconds(1);
  hand.Press(noticeButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("暂无公告"));  // "no announcements"
}

TEST_F(Announcement, OpensAlsoIfItComesLate) {
  Weak<LobbyClient> requester;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient& client, const TMsgReqSysNotices&) { requester = &client; });
  WaitForLoginWindow();
  RunSeconds(70);  // the request would end after 75 s
  EXPECT_FALSE(IsShown());
  requester->SendReply(E_MSG_ID_SYS_NOTICES, Reply());
  EXPECT_TRUE(IsShown());
}

TEST_F(Announcement, OpensByItselfOnlyOnce) {
  server.On(E_MSG_ID_SYS_NOTICES,
            [](LobbyClient& client, const TMsgReqSysNotices&) { client.SendReply(E_MSG_ID_SYS_NOTICES, Reply()); });
  EXPECT_TRUE(IsShown());
  hand.Press("关闭");  // "close"
  EXPECT_THAT(hand.ReadScreen(), Contains(loginButton));
  EXPECT_FALSE(IsShownInNewWindow());
  Login_Module::bFirstLogin = true;  // as at the next start of the client
  EXPECT_FALSE(IsShownInNewWindow());
}

TEST_F(Announcement, OpensInTheNextLoginWindowIfTheFirstOneWasClosedBefore) {
  server.On(E_MSG_ID_SYS_NOTICES,
            [](LobbyClient& client, const TMsgReqSysNotices&) { client.SendReply(E_MSG_ID_SYS_NOTICES, Reply()); });
  while (!IsOpen(WindowID_Login)) RunFrame();
  App_Panel::Instance().CloseWindow(WindowID_Login);
  EXPECT_FALSE(IsShown());
  Login_Module::GetModule().LogOut();  // opens the login window
  RunSeconds(1);
  hand.Press(okButton);
  EXPECT_TRUE(IsShown());
}

// Each connection is used for one account. So the client connects again for the second one.
TEST_F(Announcement, IsRequestedAgainOnANewConnection) {
  int requests = 0;
  server.On(E_MSG_ID_SYS_NOTICES, [&](LobbyClient&, const TMsgReqSysNotices&) { ++requests; });
  WaitForLoginWindow();
  for (const char* const account : {"player_1", "player_2"}) {
    TypeAccount(account);
    hand.Press(loginButton);
    RunSeconds(1);
  }
  EXPECT_EQ(requests, 2);
}

// --- the accounts that the device remembers. accounts_test.cpp has more about them

namespace {
struct AccountList : LoginTest {
  AccountList() {
    WaitForLoginWindow();
    for (const char* const account : {"player_1", "player_2", "player_3"}) Register(account);
  }
  static std::vector<std::string> AccountsAtNextStart() {
    LoginAccounts stored;
    stored.ReadAccountFromLocal();
    std::vector<std::string> names;
    for (const LoginAccountInfo& account : stored.All()) names.push_back(account.sAccount);
    return names;
  }
  static void DamageStored(const char* key) { StoredSettings::Set(SaveLocalData::GetHash(key), "damaged"); }
  static constexpr const char* deleteButton = "删除";  // beside each account
};
}  // namespace

TEST_F(AccountList, BeginsWithTheLastUsedAccount) {
  hand.Press("账号列表");  // opens the list
  const auto getHeight = [this](const char* account) { return hand.Find(account).WorldTransform().position.y; };
  EXPECT_GT(getHeight("player_2"), getHeight("player_1"));
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_3", "player_2", "player_1"));
}

TEST_F(AccountList, DeletesOnlyTheChosenAccount) {
  hand.Press("账号列表");
  hand.Press(deleteButton, "player_2");
  hand.Press(okButton);
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_3", "player_1"));
  EXPECT_THAT(AccountsAtNextStart(), ElementsAre("player_3", "player_1"));
  EXPECT_FALSE(SaveLocalData::HasKey("dorn_vok_login_account2"));  // the third place in the store is empty
}

// Only the device knows the password of a guest.
TEST_F(AccountList, LosesNoAccountByAWrongTap) {
  hand.Press("账号列表");
  hand.Press(deleteButton, "player_2");
  EXPECT_THAT(hand.ReadScreen(), Contains("确定删除账号player_2吗？"));  // "delete the account player_2?"
  hand.Press("取消");                                                    // "cancel"
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_3", "player_2", "player_1"));
}

TEST_F(AccountList, IsCompleteAlsoIfATimeOrTheNumberOfAccountsIsDamaged) {
  for (const char* const key : {"dorn_vok_login_time0", "dorn_vok_account_number"}) {
    DamageStored(key);
    EXPECT_THAT(AccountsAtNextStart(), ElementsAre("player_3", "player_2", "player_1")) << key;
  }
}

TEST_F(AccountList, BeginsWithTheLastUsedAccountAlsoIfTheClockWasSetBack) {
  constexpr int64_t aDay = 86'400 * DateTime::ticksPerSecond;
  player.clock.SetWallClock(player.clock.UtcTicks() - aDay);
  TypeAccount("player_1");
  hand.Press(loginButton);
  RunSeconds(2);
  EXPECT_THAT(RememberedAccounts(), ElementsAre("player_1", "player_3", "player_2"));
}

// --- parts of the window that no button opens: logins by phone, lost passwords, and the choice of a zone

namespace {
struct HiddenParts : LoginTest {
  HiddenParts() { WaitForLoginWindow(); }
  template <class Part>
  Part& Open() {
    constexpr bool includesHidden = true;
    Part& part = *Node::Find("UIRoot")->GetAllBelow<Part>(includesHidden).at(0);
    part.GetNode().SetActive(true);
    return part;
  }
  static constexpr const char* phone = "13800000000";
};
}  // namespace

TEST_F(HiddenParts, LogInWithAPhoneNumber) {
  constexpr const char *phoneField = "手机号", *phoneLoginButton = "手机登录", *tooShort = "1380000000";
  Login_Module::GetModule().SendPlatRegistReq(phone, "password");
  RunSeconds(5);  // until the text about the registration has disappeared. It covers the button
  SkipFirstSteps(AccountOf(server, phone));
  Open<LoginPhone_Panel>();
  hand.Type(phoneField, tooShort);
  hand.Type(passwordField, "password");
  hand.Press(phoneLoginButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("手机号格式不正确"));  // "this is no phone number"
  hand.Type(tooShort, phone);                                    // into the same field, which shows this text now
  hand.Press(phoneLoginButton);
  RunSeconds(2);
  EXPECT_TRUE(Login_Control::IsLogined);
  const LoginAccountInfo* const account = LoginAccounts::GetModule().FindAccountInfo(phone);
  ASSERT_TRUE(account);
  EXPECT_TRUE(account->isPhone);
}

// The registration before was for another account, so the login needs a new connection. This must not delete the code,
// or the second press would send another login.
TEST_F(HiddenParts, ALoginByPhoneKeepsItsCodeAndNeedsOneNewConnection) {
  Register("player_1");
  server.quirks.maxReplySeconds = 10;
  Login_Module& login = Login_Module::GetModule();
  login.GetModuleData()._sPhoneNumber = phone;
  login.GetModuleData()._sPhoneVerify = "1234";
  const int newConnections = CountConnections([&] {
    for (int presses = 0; presses < 3; ++presses) {
      login.SendLoginReq("", "", E_LOGIN_TYPE_PHONE_NUMBER);
      RunSeconds(1);
    }
  });
  EXPECT_EQ(login.GetModuleData()._sPhoneVerify, "1234");
  EXPECT_EQ(newConnections, 1);
}

TEST_F(HiddenParts, AllowACodeForAPhoneEveryTwoMinutes) {
  constexpr const char *getCodeButton = "获取验证码", *codeSent = "验证码已发送至 13800000000";
  AccountPart& part = Open<LoginFindPwd_Panel>();
  part.OnLanguageChange();                               // sets the texts
  EXPECT_THAT(hand.ReadScreen(), Contains("找回密码"));  // "lost password"
  hand.Type("请输入手机号", phone);                      // into the field for the phone number
  hand.Press(getCodeButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("重新获取\n(119)"));  // "get another one (in 119 s)"
  EXPECT_THAT(hand.ReadScreen(), Contains(codeSent));
  RunSeconds(90);
  hand.Press(part.GetNode().Child("btn_GetVerifyCode"));  // the same button, too early
  EXPECT_THAT(hand.ReadScreen(), Contains(StartsWith("重新获取\n(")));
  RunSeconds(40);
  EXPECT_THAT(hand.ReadScreen(), Contains(getCodeButton));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(codeSent)));
  hand.Type("请输入验证码", "1234");  // the code
  hand.Press("下一步");               // "next"
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._sPhoneVerify, "1234");
}

TEST_F(HiddenParts, StoreANewPasswordOnlyIfItIsLongEnoughAndTypedTwiceAlike) {
  LoginSetPwd& part = Open<LoginSetPwd>();
  part.loginType = E_LOGIN_TYPE_USERNAME;
  part.sInputAccount = "player_1";
  const auto& data = Login_Module::GetModule().GetModuleData();
  const auto typePasswords = [&](const char* first, const char* second) {
    RunSeconds(5);  // until the last error's text has disappeared
    part.GetNode().Child("input_Pwd").Require<InputField>().Set(first);
    part.GetNode().Child("input_PwdVertify").Require<InputField>().Set(second);
    hand.Press(okButton);
  };
  typePasswords("12345", "123456");
  EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(ECommonText::eText_passwordInconformity)));
  EXPECT_EQ(data._sPassword, "");
  typePasswords("12345", "12345");
  EXPECT_THAT(hand.ReadScreen(), Contains(CommonText(ECommonText::eText_passwordLengthLimit)));
  EXPECT_EQ(data._sPassword, "");
  typePasswords("123456", "123456");
  EXPECT_EQ(data._sPassword, "123456");
  EXPECT_EQ(data._sUserName, "player_1");
}

// Nothing fills the list, so the test does it: with a group, and a zone that belongs to it.
TEST_F(HiddenParts, ShowTheZonesOfTheSelectedGroup) {
  constexpr const char* zoneName = "城镇";
  constexpr int groupId = 3, otherGroupId = 4, zoneId = 31;
  ZoneList_Panel& zones = Open<ZoneList_Panel>();
  auto& group = zones.SpawnGroupOption();
  auto& zone = zones.SpawnZoneOption();
  group.groupID = groupId;
  zones._ZoneDic[groupId] = {&zone};
  group.SelectCallback = [&](int id) { zones.ZoneGroupSelect(id); };
  group.DeselectCallback = [&](int id) { zones.ZoneGroupDeselect(id); };
  zone.SelectCallback = [&] { zones.currZoneID = zoneId, zones.bIsSelectZone = true; };
  zone._txtZoneName->text = zoneName;
  zones.ZoneGroupSelect(otherGroupId);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(zoneName)));
  hand.Press(group.GetNode());
  EXPECT_THAT(hand.ReadScreen(), Contains(zoneName));
  hand.Press(zone.GetNode());
  hand.Press(group.GetNode());  // closes the group again
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(zoneName)));
  hand.Press("返回");  // "back"
  EXPECT_EQ(Login_Module::GetModule().GetModuleData()._zoneID, zoneId);
}

TEST_F(HiddenParts, ReuseTheLinesOfRemovedZones) {
  ZoneList_Panel& zones = Open<ZoneList_Panel>();
  auto& zone = zones.SpawnZoneOption();
  zones.DespawnZone(zone);
  EXPECT_EQ(&zones.SpawnZoneOption(), &zone);
}
