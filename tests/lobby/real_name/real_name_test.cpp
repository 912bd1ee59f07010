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

namespace {

struct RealNameTest : LobbyTest {
  RealNameTest() : LobbyTest(0) {
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    RunSeconds(3);  // each frame handles one reply, and there are many after the login
  }
  // tips: the text's row in DT_Global. 10001: the account isn't verified; 10003: today's playing time is over.
  void SendNotice(int type, int tips, int seconds) {
    const auto notice = Make<TMsgNotifyAnti>();
    notice->iType = type;
    notice->iTips = tips;
    notice->lLeftTime = seconds;
    server.Push(Login_Module::Uin, E_MSG_ID_PUSH_MSG_ANTI, *notice);
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
};

}  // namespace

TEST_F(RealNameTest, ANoticeCountsDownAndLeadsToTheCheckOrOut) {
  SendNotice(RealName_Module::MayContinue, 10001, 100);
  RunSeconds(9);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), Contains("剩余时间：2分钟"));
  RunSeconds(31);
  EXPECT_THAT(hand.ReadScreen(), Contains("剩余时间：1分钟"));
  hand.Press("前往认证");
  ASSERT_TRUE(IsOpen(WindowID_RealNameVerifyPanel));
  hand.Type("真实姓名", "张三");
  hand.Type("身份证号", "11010519491231002Y");  // the last character is wrong
  hand.Press("确定");
  RunFrame(), RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Contains("身份信息不正确"));
  hand.Press("确定");
  hand.Press("取消");
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyPanel));

  SendNotice(RealName_Module::MustStop, 10003, 0);
  RunSeconds(11);
  hand.Press("确定");
  RunSeconds(1);
  EXPECT_FALSE(Login_Control::IsLogined);
  EXPECT_TRUE(IsOpen(WindowID_Login));
}

TEST_F(RealNameTest, ANoticeForThePreviousPlayerOpensNoWindow) {
  SendNotice(RealName_Module::MayContinue, 10001, 100);
  RunSeconds(2);
  Login_Module::GetModule().LogOut();
  RunSeconds(1);
  hand.Press("确定");
  TownLogin{.account = "player_2"}.Run(server, hand, [this] { RunFrame(); });
  RunSeconds(3);
  SendNotice(RealName_Module::MayContinue, 10001, 100);
  RunSeconds(9);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
  RunSeconds(2);
  EXPECT_TRUE(IsOpen(WindowID_RealNameVerifyTips));
}

TEST_F(RealNameTest, ANoticeIsGoneWhenThePlayerReturnsAfterTwelveHours) {
  for (const int hours : {11, 13}) {
    SendNotice(RealName_Module::MustStop, 10003, 0);
    RunSeconds(11);
    ASSERT_TRUE(IsOpen(WindowID_RealNameVerifyTips));
    player.clock.AdvanceNs(hours * int64_t(3600e9));
    server.DisconnectAll();
    RunSeconds(5);
    EXPECT_EQ(IsOpen(WindowID_RealNameVerifyTips), hours < 12);
    EXPECT_TRUE(Login_Control::IsLogined);
  }
}

TEST_F(RealNameTest, ShowsNoNoticeAfterTheCheck) {
  const TestServer service;
  GameCommonFuns::identityCheckUrl = Format("http://127.0.0.1:{0}", service.port);
  const auto asked =
      ServeOnce(service, "HTTP/1.1 200 OK\r\n\r\n{\"error_code\": 0, \"result\": {\"isok\": true}}", "\r\n\r\n");
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
  RunFrame();
  hand.Type("真实姓名", "张三");
  hand.Type("身份证号", "11010519491231002X");
  hand.Press("确定");
  asked.wait();
  WaitFor([] { return RealName_Module::GetModule().IsVerified(); }, [this] { RunFrame(); });
  EXPECT_THAT(hand.ReadScreen(), Contains("实名认证成功"));
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyPanel));
  hand.Press("确定");
  SendNotice(RealName_Module::MayContinue, 10001, 100);
  RunSeconds(12);
  EXPECT_FALSE(IsOpen(WindowID_RealNameVerifyTips));
}

// The clock of the device is wrong.
TEST_F(RealNameTest, SendsTheNameAsTypedAndTheAgeByTheServersDate) {
  const TestServer service;
  GameCommonFuns::identityCheckUrl = Format("http://127.0.0.1:{0}", service.port);
  auto asked =
      ServeOnce(service, "HTTP/1.1 200 OK\r\n\r\n{\"error_code\": 0, \"result\": {\"isok\": true}}", "\r\n\r\n");
  std::string told;
  server.On(E_MSG_ID_ANTI_AUTHENTICATION, [&](LobbyClient& client, const TMsgReqAntiAuthentication& request) {
    told = Format("{0} {1} {2}", request.sRealName, request.sIdCard, request.iAgeStatus);
    client.SendReply(E_MSG_ID_ANTI_AUTHENTICATION, Make<TMsgResAntiAuthentication>());
  });
  player.clock.SetWallClock(DateTime::Of(1950, 1, 1).ticks);
  App_Panel::Instance().ShowWindow(WindowID_RealNameVerifyPanel);
  RunFrame();
  hand.Type("真实姓名", "张外挂 ");
  EXPECT_THAT(hand.ReadScreen(), Contains("张** "));
  hand.Type("身份证号", " 11010519491231002X ");
  InputField& name = *hand.Find("张** ").Parent()->GetAllBelow<InputField>().at(0);
  name.Select();
  name.Deselect();
  hand.Press("确定");
  EXPECT_THAT(asked.get(), testing::HasSubstr("cardNo=11010519491231002X&realName=%E5%BC%A0%E5%A4%96%E6%8C%82 HTTP"));
  WaitFor([&] { return !told.empty(); }, [this] { RunFrame(); });
  EXPECT_EQ(told, "张外挂 11010519491231002X 1");
}
