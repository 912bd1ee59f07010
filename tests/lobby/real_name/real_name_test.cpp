// Players have to prove their real name, and minors may only play for a part of the day. The lobby server sends notices
// about it, and a web service checks the names.
#include <gmock/gmock.h>

#include "app/town_login.h"
#include "core/framework/game_common_funs.h"
#include "lobby/real_name/real_name_module.h"
#include "platform/text.h"
#include "proto/account.h"
#include "support/lobby_test.h"
#include "support/test_server.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;
using enum PanelType;
using testing::Contains;
using testing::HasSubstr;

namespace {

struct RealNameTest : LobbyTest {
  RealNameTest() : LobbyTest(notLoggedIn) { LogIn("player_1"); }
  ~RealNameTest() override { GameCommonFuns::identityCheckUrl.clear(); }
  void LogIn(const std::string& account) {
    TownLogin{.account = account}.Run(server, hand, [this] { RunFrame(); });
    RunSeconds(3);  // each frame handles one reply, and there are many after the login
  }
  // The account isn't verified, and the player may play for 100 s more. With MustStop, he has to verify it first.
  void SendNoticeOfUnknownAge(int type = RealName_Module::MayContinue) { SendNotice(type, unknownAge, 100); }
  // The player is a minor, and today's playing time is over.
  void SendNoticeOfTimeOver() { SendNotice(RealName_Module::MustStop, timeOver, 0); }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }

  static constexpr int noticeDelay = 10;  // s, until the notice opens. The player can finish what he is doing

 private:
  static constexpr int64_t notLoggedIn = 0;
  static constexpr int unknownAge = 10001, timeOver = 10003;  // texts in DT_Global
  void SendNotice(int type, int text, int secondsLeft) {
    const auto notice = Make<TMsgNotifyAnti>();
    notice->iType = type;
    notice->iTips = text;
    notice->lLeftTime = secondsLeft;
    server.Push(Login_Module::Uin, E_MSG_ID_PUSH_MSG_ANTI, *notice);
  }
};

// The reply of the web service that checks whether a name and an identity card belong together.
constexpr const char* belongTogether = "HTTP/1.1 200 OK\r\n\r\n{\"error_code\": 0, \"result\": {\"isok\": true}}";
constexpr const char* endOfRequest = "\r\n\r\n";

// --- the windows
constexpr const char *nameField = "真实姓名", *cardField = "身份证号";  // the real name, and the identity card's number
constexpr const char *okButton = "确定", *cancelButton = "取消";

constexpr const char* adultsCard = "11010519491231002X";  // born on 31 December 1949; X is the check digit

}  // namespace

// --- notices

TEST_F(RealNameTest, ANoticeCountsDownAndLeadsToTheCheck) {
  SendNoticeOfUnknownAge();
  RunSeconds(noticeDelay - 1);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), Contains("剩余时间：2分钟"));  // "Time left: 2 minutes": 89 s, rounded up
  RunSeconds(31);
  EXPECT_THAT(hand.ReadScreen(), Contains("剩余时间：1分钟"));  // 58 s
  hand.Press("前往认证");                                       // "go to the check"
  EXPECT_TRUE(IsOpen(WindowID_RealNameVerifyPanel));
}

TEST_F(RealNameTest, AMinorIsLoggedOutWhenHisTimeIsOver) {
  SendNoticeOfTimeOver();
  RunSeconds(noticeDelay + 1);
  hand.Press(okButton);
  RunSeconds(1);
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_TRUE(IsOpen(WindowID_Login));
}

TEST_F(RealNameTest, ANoticeForThePreviousPlayerOpensNoWindow) {
  SendNoticeOfUnknownAge();
  RunSeconds(2);
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press(okButton);
  LogIn("player_2");
  SendNoticeOfUnknownAge();
  RunSeconds(noticeDelay - 1);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));  // the delay of the first notice is over, but not of the second
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_RealNameVerifyTips));
}

// After each lost connection, the server lets the player in again. Then yesterday's notice is out of date, and so is
// the check to which it has led. It can't be cancelled.
TEST_F(RealNameTest, ANoticeAndItsCheckCloseAtTheFirstEntryAfterTwelveHours) {
  const auto isOpenAfter = [this](int hours, PanelType window) {
    player.clock.AdvanceNs(hours * int64_t(3600e9));
    server.DisconnectAll();
    RunSeconds(5);
    EXPECT_TRUE(Login_Control::IsLogined);
    return IsOpen(window);
  };
  SendNoticeOfTimeOver();
  RunSeconds(noticeDelay + 1);
  EXPECT_TRUE(isOpenAfter(11, WindowID_RealNameVerifyTips));
  EXPECT_FALSE(isOpenAfter(2, WindowID_RealNameVerifyTips));  // 13 hours in all

  SendNoticeOfUnknownAge(RealName_Module::MustStop);
  RunSeconds(noticeDelay + 1);
  hand.Press("前往认证");  // "go to the check"
  EXPECT_THAT(hand.ReadScreen(), testing::Not(Contains(cancelButton)));
  EXPECT_TRUE(isOpenAfter(11, WindowID_RealNameVerifyPanel));
  EXPECT_FALSE(isOpenAfter(2, WindowID_RealNameVerifyPanel));
}

// --- the check

TEST_F(RealNameTest, ACardWithAWrongCheckDigitIsRefusedWithoutTheWebService) {
  SendNoticeOfUnknownAge();  // so the player may still cancel the check
  RunSeconds(noticeDelay + 1);
  hand.Press("前往认证");  // "go to the check"
  hand.Type(nameField, "张三");
  hand.Type(cardField, "11010519491231002Y");  // the last character is wrong
  hand.Press(okButton);
  RunFrames(2);
  EXPECT_THAT(hand.ReadScreen(), Contains("身份信息不正确"));  // "The name or the number is wrong"
  hand.Press(okButton);
  hand.Press(cancelButton);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyPanel));
}

TEST_F(RealNameTest, ThePlayerReadsThatTheWebServiceFailedAndTriesAgain) {
  constexpr const char* failed = "网络连接失败,请重试";  // "The connection has failed, please try again"
  const auto showsResult = [] { return IsOpen(WindowID_CommonPopPanel); };
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
  RunFrame();
  hand.Type(nameField, "张三");
  hand.Type(cardField, adultsCard);
  GameCommonFuns::identityCheckUrl = "http://127.0.0.1:1";  // nothing replies there
  hand.Press(okButton);
  EXPECT_TRUE(WaitFor(showsResult, [this] { RunFrame(); }));
  EXPECT_THAT(hand.ReadScreen(), Contains(failed));
  hand.Press(okButton);  // closes the message

  const struct {
    const char *reply, *result;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\n\r\n<html>", failed},  // the page of a Wi-Fi that wants a login first
      {"HTTP/1.1 429 Too Many Requests\r\n\r\n{\"message\": \"limit exceeded\"}", failed},
      {"HTTP/1.1 200 OK\r\n\r\n{\"error_code\": 0, \"result\": {\"isok\": false}}", "身份信息不正确"},
      {belongTogether, "实名认证成功"},
  };
  for (const auto& [reply, result] : cases) {
    const TestServer service;
    GameCommonFuns::identityCheckUrl = Format("http://127.0.0.1:{0}", service.port);
    const auto webRequest = ServeOnce(service, reply, endOfRequest);
    hand.Press(okButton);
    EXPECT_TRUE(WaitFor(showsResult, [this] { RunFrame(); }));
    EXPECT_THAT(hand.ReadScreen(), Contains(result));
    hand.Press(okButton);
  }
}

TEST_F(RealNameTest, ShowsNoNoticeAfterTheCheck) {
  const TestServer service;
  GameCommonFuns::identityCheckUrl = Format("http://127.0.0.1:{0}", service.port);
  const auto webRequest = ServeOnce(service, belongTogether, endOfRequest);
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
  RunFrame();
  hand.Type(nameField, "张三");
  hand.Type(cardField, adultsCard);
  hand.Press(okButton);
  webRequest.wait();
  WaitFor([] { return RealName_Module::GetModule().IsVerified(); }, [this] { RunFrame(); });
  EXPECT_THAT(hand.ReadScreen(), Contains("实名认证成功"));  // "Your name has been verified"
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyPanel));
  hand.Press(okButton);
  SendNoticeOfUnknownAge();
  RunSeconds(noticeDelay + 2);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
}

TEST_F(RealNameTest, SendsTheWholeNameAndTheAgeAndSignsWithTheServersTime) {
  const TestServer service;
  GameCommonFuns::identityCheckUrl = Format("http://127.0.0.1:{0}", service.port);
  auto webRequest = ServeOnce(service, belongTogether, endOfRequest);
  std::string report;  // that the lobby server gets: name, card, age
  server.On(E_MSG_ID_ANTI_AUTHENTICATION, [&](LobbyClient& client, const TMsgReqAntiAuthentication& request) {
    report = Format("{0} {1} {2}", request.sRealName, request.sIdCard, request.iAgeStatus);
    client.SendReply(E_MSG_ID_ANTI_AUTHENTICATION, Make<TMsgResAntiAuthentication>());
  });
  player.clock.SetWallClock(DateTime::Of(1950, 1, 1).ticks);  // the device's clock is wrong: he would be a baby
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
  RunFrame();
  hand.Type(nameField, "张外挂 ");                    // the last two characters are a forbidden word
  EXPECT_THAT(hand.ReadScreen(), Contains("张** "));  // and hidden while the field isn't selected
  hand.Type(cardField, std::string(" ") + adultsCard + " ");
  // The stars don't become the name, even if the player selects the field once more.
  InputField& name = *hand.Find("张** ").Parent()->GetAllBelow<InputField>().at(0);
  name.Select();
  name.Deselect();
  hand.Press(okButton);
  const std::string sentRequest = webRequest.get();
  EXPECT_THAT(sentRequest, HasSubstr("cardNo=11010519491231002X&realName=%E5%BC%A0%E5%A4%96%E6%8C%82 HTTP"));
  EXPECT_THAT(sentRequest, HasSubstr("X-Date: Thu, 30 Apr 2026 16:00:"));  // midnight in China, as UTC
  WaitFor([&] { return !report.empty(); }, [this] { RunFrame(); });
  EXPECT_EQ(report, Format("张外挂 {0} {1}", adultsCard, int(EN_AUTH_ADULTS)));
}
