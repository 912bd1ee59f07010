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

constexpr int64_t own = 77;  // the player's account
constexpr int timber = 30202;

// --- titles of mails
constexpr const char *welcome = "欢迎", *hello = "你好", *notice = "公告";
constexpr const char *gift = "礼物", *wood = "木头", *moreWood = "更多木头";  // come with timber

// --- the window
constexpr const char *claimButton = "领取", *claimAllButton = "一键领取";
constexpr const char* manageButton = "管理";  // shows a check box in each line, and deleteButton
constexpr const char *checkBox = "选择", *deleteButton = "删除", *okButton = "确定";
constexpr const char* noMails = "暂无邮件";

class MailTest : public LobbyTest {
 protected:
  void DeliverMail(const std::string& title, int timberCount = 0, const std::string& content = "") {
    const auto mail = Make<TMailData>();
    mail->sTitle = title;
    mail->sContent = content;
    mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
    mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp()) + 36 * 60 * 60;  // in 36 hours
    if (timberCount > 0) {
      mail->vecAccessoryData.push_back(Make<TItemInfo>());
      mail->vecAccessoryData[0]->iItemId = timber;
      mail->vecAccessoryData[0]->iItemCount = timberCount;
    }
    SendMail(server.Account(own), mail);
  }
  void Open() {
    Mail_Module::GetModule().SendGetMailListReq();
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Mail);
    RunFrames(3);
  }
  void DeleteMails(std::initializer_list<const char*> titles) {
    hand.Press(manageButton);
    for (const char* const title : titles) hand.Press(checkBox, title);
    hand.Press(deleteButton);
    hand.Press(okButton);
  }
  static bool HasRedPoint() { return Mail_Module::GetModule().GetModuleData().bHasAvailableReward; }  // in the town
  int OwnedTimber() { return server.Account(own).OwnedCount(timber, NotifyType_Store); }
};

}  // namespace

TEST_F(MailTest, AMailStaysUntilTheServerHasDeletedIt) {
  DeliverMail(welcome), DeliverMail(gift, 3), DeliverMail(notice);
  Open();
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
  DeleteMails({welcome});
  EXPECT_THAT(hand.ReadScreen(), Contains(welcome));
  DeleteMails({welcome, gift});  // the gift is kept, because its items weren't claimed
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(welcome)));
  RunSeconds(4);  // until the text of the refusal is gone, and the next one appears
  const char* const hasUnclaimedItems = "含有未接收邮件";
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({gift, notice, hasUnclaimedItems}));
}

TEST_F(MailTest, DeletesSeveralMailsTogether) {
  DeliverMail(welcome), DeliverMail(hello), DeliverMail(notice);
  Open();
  DeleteMails({welcome, hello});
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(notice));
  EXPECT_THAT(hand.ReadScreen(), Not(AnyOf(Contains(welcome), Contains(hello))));
}

TEST_F(MailTest, KeepsTheCheckedMailsWhenANewOneComes) {
  DeliverMail(welcome), DeliverMail(notice);
  Open();
  hand.Press(manageButton);
  hand.Press(checkBox, welcome);
  DeliverMail(hello);
  Mail_Module::GetModule().SendGetMailListReq();  // the town does this every 30 s
  RunSeconds(0.5);
  hand.Press(deleteButton);
  hand.Press(okButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({notice, hello}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(welcome)));
}

TEST_F(MailTest, ALongListStaysWhereThePlayerHasScrolledIt) {
  for (int i = 0; i < 10; ++i) DeliverMail(std::to_string(i));
  Open();
  Node& line = hand.Find("5");
  const auto getHeight = [&] { return line.WorldTransform().position.y; };
  const float heightBefore = getHeight();
  hand.Drag(line, {0, 60});
  EXPECT_EQ(getHeight(), heightBefore + 60);
  CUIFrame::SendNotification(N::Mail::mail_List);  // the window fills the list again
  RunFrame();
  EXPECT_EQ(getHeight(), heightBefore + 60);
}

TEST_F(MailTest, ClaimsTheItemsOfAMailOnce) {
  DeliverMail(gift, 3, "第一行\\n第二行");  // "first line", "second line"
  Open();
  EXPECT_TRUE(HasRedPoint());
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"第一行\n第二行", "3", "剩余2天"}));  // "2 days left": 36 hours
  server.RefuseNext(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_HAS_OVER);
  hand.Press(claimButton);  // closes the mail
  hand.Press(gift);
  hand.Press(claimButton);  // after the refusal, the button is there again
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
  EXPECT_EQ(OwnedTimber(), 3);
  EXPECT_FALSE(HasRedPoint());
}

TEST_F(MailTest, AMailCanBeClaimedAgainAfterARefusal) {
  DeliverMail(gift, 3);
  Open();
  Weak<LobbyClient> claimer;
  server.On(E_MSG_ID_GET_MAILACCESSORY,
            [&](LobbyClient& client, const TMsgReqGetMailAccessory&) { claimer = &client; });
  hand.Press(gift);
  hand.Press(claimButton);
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));  // no reply yet
  claimer->Refuse(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_HAS_OVER);
  RunFrames(3);
  EXPECT_THAT(hand.ReadScreen(), Contains(claimButton));
}

TEST_F(MailTest, ClaimsAllMailsTogether) {
  DeliverMail(wood, 2), DeliverMail(moreWood, 5), DeliverMail(hello);
  Open();
  hand.Press(claimAllButton);
  EXPECT_EQ(OwnedTimber(), 2 + 5);
  hand.Press(moreWood);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
}

TEST_F(MailTest, MailsCanBeReadWhileAllAreBeingClaimed) {
  Open();
  EXPECT_THAT(hand.ReadScreen(), Contains(noMails));
  DeliverMail(wood, 2);
  Open();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(noMails)));
  server.quirks.maxReplySeconds = 3;
  server.RefuseNext(E_MSG_ID_BATGET_MAILACCESSORY, E_SVR_RET_GOODS_LIMIT_MAX);
  hand.Press(wood);
  hand.Press(claimAllButton);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
  hand.Press(wood);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
  RunSeconds(10);
  EXPECT_THAT(hand.ReadScreen(), Contains(claimButton));  // the server has refused: the warehouse is full
  hand.Press("返回");                                     // "back": closes the mail
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
}

TEST_F(MailTest, ShowsNoErrorForAMailThatWasReadOnAnotherDevice) {
  DeliverMail(welcome);
  Open();
  server.RefuseNext(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_DUPLICATE_READ);
  hand.Press(welcome);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("邮件已经读过")));  // "this mail was read already"
  EXPECT_EQ(Mail_Module::GetModule().GetAllMailInfo()[0]->iStatus, E_MAIL_STATUS_READ);
}

TEST_F(MailTest, AnExpiredMailCanNotBeClaimed) {
  DeliverMail(gift, 3);
  Open();
  hand.Press(gift);
  player.clock.SetWallClock(DateTime::Of(2026, 5, 3).ticks);  // two days later
  hand.Press(claimButton);
  hand.Press(claimAllButton);  // also requests the list again
  RunSeconds(1);
  EXPECT_EQ(OwnedTimber(), 0);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(gift)));
}
