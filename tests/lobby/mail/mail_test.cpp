#include "app/lobby/mail.h"

#include <gmock/gmock.h>

#include "core/framework/game_common_funs.h"
#include "lobby/global_timer.h"
#include "lobby/mail/mail_module.h"
#include "platform/text.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

using testing::AllOf;
using testing::AnyOf;
using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int64_t aDay = 86'400;  // s

// --- titles of mails
constexpr const char *welcome = "欢迎", *hello = "你好", *notice = "公告";
constexpr const char *gift = "礼物", *wood = "木头", *moreWood = "更多木头";  // come with timber

// --- the window
constexpr const char *claimButton = "领取", *claimAllButton = "一键领取";
constexpr const char* manageButton = "管理";  // shows a check box in each line, and deleteButton
constexpr const char *checkBox = "选择", *deleteButton = "删除", *okButton = "确定", *backButton = "返回";
constexpr const char* noMails = "暂无邮件";

struct MailTest : LobbyTest {
  MailTest() { App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby); }  // the town's buttons
  void DeliverMail(const std::string& title, int timberCount = 0, const std::string& content = "") {
    const auto mail = Make<TMailData>();
    mail->sTitle = title;
    mail->sContent = content;
    mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
    mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp() + aDay * 3 / 2);
    if (timberCount > 0) {
      mail->vecAccessoryData.push_back(Make<TItemInfo>());
      mail->vecAccessoryData[0]->iItemId = items::timber;
      mail->vecAccessoryData[0]->iItemCount = timberCount;
    }
    SendMail(account, mail);
  }
  void OpenMails() {  // also requests their list
    hand.Press("邮件");
    RunSeconds(0.5);
  }
  void DeleteMails(std::initializer_list<const char*> titles) {
    hand.Press(manageButton);
    for (const char* const title : titles) hand.Press(checkBox, title);
    hand.Press(deleteButton);
    hand.Press(okButton);
    RunSeconds(0.5);
  }
  // The red point on the town's button: some mail is new.
  static bool HasRedPoint() { return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Mail_Rednode")->IsActive(); }
  int OwnedTimber() { return account.OwnedCount(items::timber, NotifyType_Store); }  // in the warehouse

  LobbyAccount& account = server.Account(Login_Module::Uin);  // the player's
};

}  // namespace

// --- deleting

TEST_F(MailTest, AMailStaysUntilTheServerHasDeletedIt) {
  DeliverMail(welcome);
  OpenMails();
  server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
  DeleteMails({welcome});
  EXPECT_THAT(hand.ReadScreen(), Contains(welcome));
  DeleteMails({welcome});
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(welcome)));
}

TEST_F(MailTest, HidesDeletedMailsThatTheServerStillLists) {
  DeliverMail(welcome), DeliverMail(gift, 3);
  account.GetData<Mails>().all.back()->iStatus = E_MAIL_STATUS_DEL;
  OpenMails();
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains(welcome), Not(Contains(gift))));
}

TEST_F(MailTest, DeletesAllCheckedMailsWithoutUnclaimedItems) {
  DeliverMail(welcome), DeliverMail(gift, 3), DeliverMail(notice), DeliverMail(hello);
  OpenMails();
  DeleteMails({welcome, gift, hello});
  const char* const hasUnclaimedItems = "含有未接收邮件";
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({gift, notice, hasUnclaimedItems}));
  EXPECT_THAT(hand.ReadScreen(), Not(AnyOf(Contains(welcome), Contains(hello))));
}

TEST_F(MailTest, KeepsTheCheckedMailsWhenANewOneComes) {
  DeliverMail(welcome), DeliverMail(notice);
  OpenMails();
  hand.Press(manageButton);
  hand.Press(checkBox, welcome);
  DeliverMail(hello);
  RunSeconds(31);  // the town requests the list every 30 s
  EXPECT_THAT(hand.ReadScreen(), Contains(hello));
  hand.Press(deleteButton);
  hand.Press(okButton);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({notice, hello}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(welcome)));
}

// --- reading

TEST_F(MailTest, TheRedPointInTheTownEndsWhenTheLastNewMailIsReadOrDeleted) {
  DeliverMail(welcome), DeliverMail(notice);
  OpenMails();
  hand.Press(welcome);
  RunFrames();
  EXPECT_TRUE(HasRedPoint());
  hand.Press(notice);
  RunFrames();
  EXPECT_FALSE(HasRedPoint());

  DeliverMail(hello);
  Mail_Module::GetModule().Refresh();  // as every 30 s
  RunFrames();
  EXPECT_TRUE(HasRedPoint());
  DeleteMails({hello});
  EXPECT_FALSE(HasRedPoint());

  DeliverMail(hello);
  Mail_Module::GetModule().Refresh();
  RunFrames();
  DeleteMails({hello, welcome});  // in one request
  EXPECT_FALSE(HasRedPoint());
}

TEST_F(MailTest, ALongListStaysWhereThePlayerHasScrolledIt) {
  for (int i = 0; i < 10; ++i) DeliverMail(Format("mail {0}", i));
  OpenMails();
  Node& line = hand.Find("mail 5");
  const auto getHeight = [&] { return line.WorldTransform().position.y; };
  const float heightBefore = getHeight();
  hand.Drag(line, {0, 60});
  EXPECT_EQ(getHeight(), heightBefore + 60);
  CUIFrame::SendNotification(N::Mail::mail_List);  // the window fills the list again
  RunFrame();
  EXPECT_EQ(getHeight(), heightBefore + 60);
}

TEST_F(MailTest, ShowsTheTextTheItemsAndTheDaysThatAreLeft) {
  DeliverMail(gift, 3, "第一行\\n第二行");  // the server sends line breaks as \n: "first line", "second line"
  OpenMails();
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"第一行\n第二行", "3", "剩余2天"}));  // 1.5 days: "2 days left"
}

TEST_F(MailTest, ShowsNoErrorForAMailThatWasReadOnAnotherDevice) {
  DeliverMail(welcome);
  OpenMails();
  server.RefuseNext(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_DUPLICATE_READ);
  hand.Press(welcome);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("邮件已经读过")));  // "this mail was read already"
  EXPECT_EQ(Mail_Module::GetModule().GetAllMailInfo()[0]->iStatus, E_MAIL_STATUS_READ);
}

// --- claiming the items of a mail

TEST_F(MailTest, ClaimsTheItemsOfAMailOnce) {
  DeliverMail(gift, 3);
  OpenMails();
  hand.Press(gift);
  Mail_Module::GetModule().Refresh();  // as every 30 s
  RunSeconds(0.5);
  EXPECT_TRUE(HasRedPoint());  // the mail has been read, but not claimed
  hand.Press(claimButton);     // closes the mail
  RunFrames();
  EXPECT_EQ(OwnedTimber(), 3);
  EXPECT_FALSE(HasRedPoint());
  hand.Press(backButton);  // closes the window with the items
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
}

TEST_F(MailTest, AMailCanBeClaimedAgainAfterARefusal) {
  DeliverMail(gift, 3);
  OpenMails();
  server.quirks.maxReplySeconds = 3;
  server.RefuseNext(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_GOODS_LIMIT_MAX);  // the warehouse is full
  hand.Press(gift);
  hand.Press(claimButton);
  hand.Press(gift);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));  // while the request is pending
  RunSeconds(4);
  hand.Press(claimButton);
  RunSeconds(4);
  EXPECT_EQ(OwnedTimber(), 3);
}

TEST_F(MailTest, ClaimsAllMailsTogether) {
  DeliverMail(wood, 2), DeliverMail(moreWood, 5), DeliverMail(hello);
  OpenMails();
  hand.Press(claimAllButton);
  RunFrames();
  EXPECT_EQ(OwnedTimber(), 2 + 5);
  hand.Press(backButton);  // closes the window with the items
  hand.Press(moreWood);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
}

// The window with the items has only ten cells, so equal items share one.
TEST_F(MailTest, ShowsAllThatManyMailsHaveBrought) {
  constexpr int mailCount = 12;
  for (int i = 0; i < mailCount; ++i) DeliverMail(gift, 1);
  OpenMails();
  hand.Press(claimAllButton);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains(std::to_string(mailCount)));
}

TEST_F(MailTest, MailsCanBeReadWhileAllAreBeingClaimed) {
  constexpr const char* content = "给你的木头";  // "wood for you"
  DeliverMail(wood, 2, content);
  OpenMails();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(noMails)));
  server.quirks.maxReplySeconds = 3;
  server.RefuseNext(E_MSG_ID_BATGET_MAILACCESSORY, E_SVR_RET_GOODS_LIMIT_MAX);  // the warehouse is full
  hand.Press(claimAllButton);
  hand.Press(wood);
  EXPECT_THAT(hand.ReadScreen(), Contains(content));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));
  RunSeconds(10);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({content, claimButton}));  // after the refusal
  hand.Press(backButton);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(claimButton)));  // the mail is closed
}

TEST_F(MailTest, AnExpiredMailCanNotBeClaimed) {
  DeliverMail(gift, 3);
  OpenMails();
  hand.Press(gift);
  player.clock.SetWallClock(player.clock.UtcTicks() + 2 * aDay * DateTime::ticksPerSecond);
  hand.Press(claimButton);
  hand.Press(claimAllButton);  // also requests the list again
  RunSeconds(1);
  EXPECT_EQ(OwnedTimber(), 0);
  EXPECT_THAT(hand.ReadScreen(), Contains(noMails));
}
