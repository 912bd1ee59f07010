#include "app/lobby/mail.h"

#include <gmock/gmock.h>

#include "lobby/global_timer.h"
#include "lobby/mail/mail_module.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::AnyOf;
using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int timber = 30202;

class MailTest : public LobbyTest {
 protected:
  // count: timber in the mail. 0: the mail has no items.
  void DeliverMail(const std::string& title, int count = 0, const std::string& content = "") {
    const auto mail = Make<TMailData>();
    mail->sTitle = title;
    mail->sContent = content;
    mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
    mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp()) + 36 * 60 * 60;
    if (count > 0) {
      mail->vecAccessoryData.push_back(Make<TItemInfo>());
      mail->vecAccessoryData[0]->iItemId = timber;
      mail->vecAccessoryData[0]->iItemCount = count;
    }
    SendMail(server.Account(77), mail);
  }
  void Open() {
    Mail_Module::GetModule().SendGetMailListReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Mail);
    for (int i = 0; i < 3; ++i) RunFrame();
  }

  std::string Badge() { return Mail_Module::GetModule().GetModuleData().bHasAvailableReward ? "red" : ""; }
};

}  // namespace

TEST_F(MailTest, AMailStaysUntilTheServerHasDeletedIt) {
  DeliverMail("欢迎"), DeliverMail("礼物", 3), DeliverMail("公告");
  Open();
  const auto deletes = [&](std::initializer_list<const char*> titles) {
    hand.Press("管理");
    for (const char* const title : titles) hand.Press("选择", title);
    hand.Press("删除");
    hand.Press("确定");
  };
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
  deletes({"欢迎"});
  EXPECT_THAT(hand.ReadScreen(), Contains("欢迎"));
  deletes({"欢迎", "礼物"});  // a mail with unclaimed items is kept
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("欢迎")));
  RunSeconds(4);  // until the text of the refusal is gone
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"礼物", "公告", "含有未接收邮件"}));
}

TEST_F(MailTest, DeletesSeveralMailsTogether) {
  DeliverMail("欢迎"), DeliverMail("你好"), DeliverMail("公告");
  Open();
  hand.Press("管理");
  for (const char* const title : {"欢迎", "你好"}) hand.Press("选择", title);
  hand.Press("删除");
  hand.Press("确定");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("公告"));
  EXPECT_THAT(hand.ReadScreen(), Not(AnyOf(Contains("欢迎"), Contains("你好"))));
}

TEST_F(MailTest, KeepsTheCheckedMailsWhenANewOneComes) {
  DeliverMail("欢迎"), DeliverMail("公告");
  Open();
  hand.Press("管理");
  hand.Press("选择", "欢迎");
  DeliverMail("你好");
  Mail_Module::GetModule().SendGetMailListReq();  // the town does this every 30 s
  RunSeconds(0.5);
  hand.Press("删除");
  hand.Press("确定");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"公告", "你好"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("欢迎")));
}

TEST_F(MailTest, ALongListStaysWhereThePlayerHasScrolledIt) {
  for (int i = 0; i < 10; ++i) DeliverMail(std::to_string(i));
  Open();
  Node& line = hand.Find("5");
  const auto height = [&] { return line.WorldTransform().position.y; };
  const float before = height();
  hand.Drag(line, {0, 60});
  EXPECT_EQ(height(), before + 60);
  CUIFrame::SendNotification(N::Mail::mail_List);
  RunFrame();
  EXPECT_EQ(height(), before + 60);
}

TEST_F(MailTest, ClaimsTheItemsOfAMailOnce) {
  DeliverMail("礼物", 3, "第一行\\n第二行");
  Open();
  EXPECT_EQ(Badge(), "red");
  hand.Press("礼物");
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"第一行\n第二行", "3", "剩余2天"}));
  server.RefuseNext(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_HAS_OVER);
  hand.Press("领取");
  hand.Press("礼物");
  hand.Press("领取");  // after the refusal, the button is there again
  hand.Press("礼物");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));
  EXPECT_EQ(server.Account(77).OwnedCount(timber, NotifyType_Store), 3);
  EXPECT_EQ(Badge(), "");
}

TEST_F(MailTest, AMailCanBeClaimedAgainAfterARefusal) {
  DeliverMail("礼物", 3);
  Open();
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID_GET_MAILACCESSORY, [&](LobbyClient& client, const TMsgReqGetMailAccessory&) { asked = &client; });
  hand.Press("礼物");
  hand.Press("领取");
  hand.Press("礼物");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));  // no reply yet
  asked->Refuse(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_HAS_OVER);
  for (int i = 0; i < 3; ++i) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Contains("领取"));
}

TEST_F(MailTest, ClaimsAllMailsTogether) {
  DeliverMail("木头", 2), DeliverMail("更多木头", 5), DeliverMail("你好");
  Open();
  hand.Press("一键领取");
  EXPECT_EQ(server.Account(77).OwnedCount(timber, NotifyType_Store), 7);
  hand.Press("更多木头");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));
}

TEST_F(MailTest, MailsCanBeReadWhileAllAreBeingClaimed) {
  Open();
  EXPECT_THAT(hand.ReadScreen(), Contains("暂无邮件"));
  DeliverMail("木头", 2);
  Open();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("暂无邮件")));
  server.quirks.maxReplySeconds = 3;
  server.RefuseNext(E_MSG_ID_BATGET_MAILACCESSORY, E_SVR_RET_GOODS_LIMIT_MAX);
  hand.Press("木头");
  hand.Press("一键领取");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));
  hand.Press("木头");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));
  RunSeconds(10);
  EXPECT_THAT(hand.ReadScreen(), Contains("领取"));  // the server has refused: the warehouse is full
  hand.Press("返回");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("领取")));
}

TEST_F(MailTest, ShowsNoErrorForAMailThatWasReadOnAnotherDevice) {
  DeliverMail("欢迎");
  Open();
  server.RefuseNext(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_DUPLICATE_READ);
  hand.Press("欢迎");
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("邮件已经读过")));
  EXPECT_EQ(Mail_Module::GetModule().GetAllMailInfo()[0]->iStatus, E_MAIL_STATUS_READ);
}

TEST_F(MailTest, AnExpiredMailCanNotBeClaimed) {
  DeliverMail("礼物", 3);
  Open();
  hand.Press("礼物");
  player.clock.SetWallClock(DateTime::Of(2026, 5, 3).ticks);
  hand.Press("领取");
  hand.Press("一键领取");  // also requests the list again
  RunSeconds(1);
  EXPECT_EQ(server.Account(77).OwnedCount(timber, NotifyType_Store), 0);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("礼物")));
}
