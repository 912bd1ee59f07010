// Friends: applications, visits and the chat, with the lobby server.
#include "app/lobby/friend.h"

#include <gmock/gmock.h>

#include "app/lobby/login.h"
#include "app/town_login.h"
#include "battle/town/town_context.h"
#include "core/framework/game_common_funs.h"
#include "lobby/chat/chat_module.h"
#include "lobby/chat/chat_panel.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/friend/friend_module.h"
#include "lobby/friend/friend_visit_module.h"
#include "net/proto_controller.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"

using testing::AllOf;
using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

// The accounts of the player and of two others. Account ids may have more than 32 bits.
constexpr int64_t own = 77, ming = (int64_t(3) << 32) + 88, hua = 99;
constexpr const char *mingsName = "小明", *huasName = "小华";

// --- the window of friends
constexpr const char *friendsTab = "我的好友", *addFriendTab = "添加好友", *chatTab = "好友聊天";
constexpr const char *visitButton = "拜访", *chatButton = "聊天", *deleteButton = "删除";  // beside a friend
constexpr const char *acceptButton = "同意", *refuseButton = "拒绝";                       // beside an applicant
constexpr const char *accountField = "请输入账号ID", *searchButton = "搜索", *addButton = "添加";
constexpr const char *messageField = "请输入内容", *sendButton = "发送";
constexpr const char *okButton = "确定", *cancelButton = "取消", *backButton = "返回";

// --- messages
constexpr const char *hello = "你好", *areYouThere = "在吗";
constexpr const char* fifteenCharacters = "一二三四五六七八九十一二三四五";  // a line of the chat has up to 13

class FriendTest : public LobbyTest {
 protected:
  FriendTest() {
    server.Account(ming).nick = mingsName;
    server.Account(hua).nick = huasName;
    for (const int64_t other : {ming, hua}) server.Account(other).zone = 2;  // not the player's zone
  }
  void Open() {  // requests the friends first, like a login
    Friend_Module::GetModule().SendGetFriendListReq();
    RunSeconds(1);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
    RunSeconds(1);
  }
  void VisitMing() {
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
    RunFrame();
    hand.Press(visitButton, mingsName);
    hand.Press(okButton);
    RunFrames(3);
  }
  Chat_Panel& Chat() { return *Node::Find("UIRoot")->GetAllBelow<Chat_Panel>().at(0); }
  InputField& ChatField() { return Chat().GetNode().Child("Input/InputCtrl").Require<InputField>(); }
  // False while the window of friends requests the conversations with all friends, one after the other. Until then, the
  // chat doesn't change their order, so that nobody moves under the player's finger.
  static bool CanChatSortFriends() { return Chat_Module::GetModule().GetModuleData().bEnableToUpdate; }
  static bool HasUnreadChat() {
    return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ChatBtn")->Child("RedDot").IsActive();
  }
};

}  // namespace

// --- the list of friends

TEST_F(FriendTest, KnowsTheFriendsOfAllPages) {
  constexpr std::size_t count = 45;  // three pages: the client requests 20 friends at a time
  constexpr int64_t firstId = 1000, lastId = firstId + count - 1;
  for (int64_t id = firstId; id <= lastId; ++id) MakeFriends(server, own, id);
  Friend_Module& module = Friend_Module::GetModule();
  const auto& friends = module.GetModuleData().friendList;
  module.Refresh();
  RunSeconds(2);
  EXPECT_EQ(friends.size(), count);
  module.Refresh();
  for (int frame = 0; frame < 50; ++frame) {  // nobody disappears until his page has come again
    RunFrame();
    ASSERT_EQ(friends.size(), count) << frame;
  }
  module.SendDeleteFriendReq(lastId);
  RunSeconds(2);
  EXPECT_EQ(friends.size(), count - 1);
  EXPECT_FALSE(module.GetFriendDataByUin(lastId));
}

// Other clients may never have requested another page.
TEST_F(FriendTest, KnowsFriendsAlsoIfTheServerOnlyHasOnePage) {
  enum Quirk { SendsAllAgain, Refuses, Ignores };
  constexpr int refusal = E_SVR_RET_STOP_SERVICE;  // any error
  for (const Quirk quirk : {SendsAllAgain, Refuses, Ignores}) {
    SCOPED_TRACE(quirk);
    Friend_Module::GetModule().GetModuleData() = {};
    int laterPages = 0;  // requests
    server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList& request) {
      const bool isFirstPage = request.nBeginPage == 1;
      if (!isFirstPage) ++laterPages;
      if (!isFirstPage && quirk == Refuses) return client.Refuse(E_MSG_ID_GET_FRIEND_LIST, refusal);
      if (!isFirstPage && quirk == Ignores) return;
      const auto reply = Make<TMsgResGetFriendList>();
      reply->vecFriendList = {ProfileOf(server, ming), ProfileOf(server, hua)};
      reply->nMaxPage = 3;
      client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
    });
    Open();
    EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, huasName}));
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(ProtoErrorTip::GetErrorText(refusal))));
    RunSeconds(50);
    EXPECT_EQ(laterPages, 1);
    EXPECT_EQ(Friend_Module::GetModule().GetModuleData().friendList.size(), 2);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend);
  }
}

// The server sends all friends with each page.
TEST_F(FriendTest, NoticesThatAFriendIsGoneAlsoIfTheServerOnlyHasOnePage) {
  std::vector<int64_t> ids{ming, hua};
  server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList&) {
    const auto reply = Make<TMsgResGetFriendList>();
    for (const int64_t id : ids) reply->vecFriendList.push_back(ProfileOf(server, id));
    reply->nMaxPage = 3;
    client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
  });
  Friend_Module& module = Friend_Module::GetModule();
  module.Refresh();
  RunSeconds(65);  // until then, the client only requests the first page
  EXPECT_TRUE(module.GetFriendDataByUin(hua));
  ids = {ming};
  module.Refresh();
  RunSeconds(1);
  EXPECT_TRUE(module.GetFriendDataByUin(ming));
  EXPECT_FALSE(module.GetFriendDataByUin(hua));
}

TEST_F(FriendTest, ListsFriendsWhoAreOnlineFirst) {
  for (const int64_t other : {hua, ming}) MakeFriends(server, own, other);
  Open();
  const auto& friends = Friend_Module::GetModule().GetModuleData().friendList;
  for (const int64_t online : {ming, hua}) {
    server.Account(online).client = server.Account(own).client;  // any connection will do
    Friend_Module::GetModule().Refresh();
    RunSeconds(0.5);
    EXPECT_EQ(friends.at(0)->uUin, online);
    server.Account(online).client = {};
  }
}

namespace {

// A player with 45 friends, which are three pages. He has come through the login window. So after a lost connection,
// the client enters the game again, and requests the friends anew.
struct FriendPagesTest : LobbyTest {
  FriendPagesTest() : LobbyTest(notLoggedIn) {
    TownLogin{}.Run(server, hand, [this] { RunFrame(); });
    const int64_t player = AccountOf(server, TownLogin().account).uin;
    constexpr int64_t firstId = 1000;
    for (int64_t id = firstId; id < firstId + int64_t(count); ++id) MakeFriends(server, player, id);
  }
  // False while the player has to enter the game again.
  static bool IsSecondPagePending() {
    return ProtoController::IsReplyExpected([](E_MSG_ID, const TarsStruct& request) {
      const auto* const page = dynamic_cast<const TMsgReqGetFriendList*>(&request);
      return page && page->nBeginPage == 2;
    });
  }
  static constexpr int64_t notLoggedIn = 0;
  static constexpr std::size_t count = 45;
  Friend_Module& module = Friend_Module::GetModule();
  const Records<TSimpleProfile>& friends = module.GetModuleData().friendList;
};

}  // namespace

TEST_F(FriendPagesTest, AreAllKnownAfterTheConnectionBrokeTwiceBeforeTheSecondPageCame) {
  module.Refresh();
  for (int loss = 1; loss <= 2; ++loss) {
    ASSERT_TRUE(RunUntil(IsSecondPagePending));
    server.DisconnectAll();
    ASSERT_TRUE(RunUntil([] { return !NetWorkMgr::IsConnected(); }));  // the client has noticed it
  }
  RunSeconds(10);
  EXPECT_EQ(friends.size(), count);
}

// After each entry, the client requests all lists. Exclusive turns, such as those of rewards, wait for the first page
// of friends. If they also waited for all others, a player with many friends would wait long for his reward.
TEST_F(FriendPagesTest, LetAnExclusiveTurnComeBeforeTheSecondOne) {
  server.DisconnectAll();
  ASSERT_TRUE(RunUntil([] { return ProtoController::IsPending(E_MSG_ID_ENTER_GAME); }));
  int pagesAtTurn = 0;
  ProtoController::RunExclusively([&] { pagesAtTurn = module.GetModuleData().pageCount; });
  RunSeconds(10);
  EXPECT_EQ(pagesAtTurn, 1);
  EXPECT_EQ(friends.size(), count);
}

// Without a limit, the client would lose each connection, and the player couldn't play.
TEST_F(FriendPagesTest, AreGivenUpWhenTheServerClosesEachConnectionAtALaterPage) {
  int laterPages = 0;  // requests
  server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList& request) {
    if (request.nBeginPage > 1) {
      ++laterPages;
      return client.Close();
    }
    const auto reply = Make<TMsgResGetFriendList>();
    reply->vecFriendList = {ProfileOf(server, ming)};
    reply->nMaxPage = 3;
    client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
  });
  module.Refresh();
  RunSeconds(50);
  EXPECT_EQ(laterPages, 3);
  EXPECT_TRUE(NetWorkMgr::IsConnected());
  EXPECT_TRUE(module.GetFriendDataByUin(ming));
}

// --- becoming friends

TEST_F(FriendTest, FindsAPlayerByHisAccountAndAppliesForHisFriendship) {
  Open();
  hand.Press(addFriendTab);
  hand.Type(accountField, std::to_string(ming));
  hand.Press(searchButton);
  EXPECT_THAT(hand.ReadScreen(), Contains(mingsName));
  hand.Press(addButton, mingsName);
  EXPECT_THAT(hand.ReadScreen(), Contains("已发送请求"));  // "request sent"
  const bool isNewApplication = ApplyForFriend(server, own, ming);
  EXPECT_FALSE(isNewApplication);  // the server has it already
}

TEST_F(FriendTest, AcceptsAnApplicantAndDeletesAnotherFriend) {
  MakeFriends(server, own, ming);
  ApplyForFriend(server, hua, own);
  Open();
  const std::string mingsAccount = "账号ID：" + std::to_string(ming);  // "account: …"
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf(std::vector<std::string>{mingsName, mingsAccount}));
  hand.Press(addFriendTab);
  hand.Press(acceptButton, huasName);
  hand.Press(friendsTab);
  hand.Press(deleteButton, mingsName);
  hand.Press(okButton);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(mingsName)));
}

TEST_F(FriendTest, MarksTheTabOfApplicantsUntilItIsOpen) {
  const auto isMarked = [] {
    return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "AddFriendBtn")->Child("RedDot").IsActive();
  };
  Open();
  EXPECT_FALSE(isMarked());
  ApplyForFriend(server, hua, own);
  Friend_Module::GetModule().Refresh();
  RunSeconds(0.5);
  EXPECT_TRUE(isMarked());
  hand.Press(addFriendTab);
  EXPECT_FALSE(isMarked());
}

TEST_F(FriendTest, AFriendIsNoApplicantAnyMoreIfBothPlayersHadApplied) {
  ApplyForFriend(server, hua, own);
  ApplyForFriend(server, own, hua);
  MakeFriends(server, hua, own);  // Hua accepts, and the server removes both applications
  Open();
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
  hand.Press(addFriendTab);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(searchButton));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(acceptButton)));
}

// The server doesn't tell the client about new applicants.
TEST_F(FriendTest, ShowsAnApplicantWhoHasAppliedSinceTheWindowWasOpened) {
  Open();
  ApplyForFriend(server, hua, own);
  hand.Press(addFriendTab);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));

  hand.Press(friendsTab);
  constexpr int refusal = E_SVR_RET_STOP_SERVICE;  // any error
  server.RefuseNext(E_MSG_ID_GET_APPLY_LIST, refusal);
  hand.Press(addFriendTab);
  RunSeconds(0.5);
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains(huasName), Not(Contains(ProtoErrorTip::GetErrorText(refusal)))));
}

TEST_F(FriendTest, ARefusedApplicantCanApplyAgain) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press(addFriendTab);
  hand.Press(refuseButton, huasName);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(huasName)));
  EXPECT_TRUE(ApplyForFriend(server, hua, own));
}

TEST_F(FriendTest, AnApplicantLeavesTheListAtOnceAndReturnsWhenTheServerRefuses) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press(addFriendTab);
  server.RefuseNext(E_MSG_ID_AGREE_FOR_FRIEND, E_SVR_RET_FAILED);
  hand.Press(acceptButton, huasName);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
  server.ignoresRequests = true;
  hand.Press(acceptButton, huasName);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(huasName)));  // without a reply
}

// After the first tap, the next applicant moves up below the finger. The second tap must not answer him, too.
TEST_F(FriendTest, ADoubleTapAnswersOneApplicant) {
  Open();
  hand.Press(addFriendTab);
  for (const char* const answer : {refuseButton, acceptButton}) {
    for (const int64_t applicant : {ming, hua}) ApplyForFriend(server, applicant, own);
    Friend_Module::GetModule().Refresh();
    RunSeconds(1);
    hand.Press(answer, mingsName);
    hand.Press(answer, huasName);
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Contains(answer));  // Hua still waits for an answer
    hand.Press(answer, huasName);
    RunSeconds(0.5);
    EXPECT_THAT(hand.ReadScreen(), Not(Contains(answer)));
  }
}

TEST_F(FriendTest, AListFromBeforeTheAnswerDoesNotShowTheApplicantAgain) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press(addFriendTab);
  server.IgnoreNext(E_MSG_ID_AGREE_FOR_FRIEND);  // so the answer is pending, and the server's list still has Hua
  hand.Press(acceptButton, huasName);
  Friend_Module::GetModule().Refresh();
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(acceptButton)));
}

TEST_F(FriendTest, PutsTheCaretBehindTheTextWhenTheFieldIsTappedAgain) {
  MakeFriends(server, own, ming);
  Open();
  hand.Press(chatButton, mingsName);
  InputField& field = ChatField();
  field.Select();
  field.Set("你好<sprite=07>");  // two characters and a picture, which counts as one
  field.Deselect();
  field.caretPosition = 0;
  field.Select();
  EXPECT_EQ(field.caretPosition, 3);
}

TEST_F(FriendTest, ShowsMessagesFromALostConnectionAfterTheNextLogin) {
  MakeFriends(server, own, ming);
  Open();
  hand.Press(chatButton, mingsName);
  server.DisconnectAll();
  SendFriendMessage(server, ming, own, hello);  // its notification is lost
  RunSeconds(3);                                // until the client has connected again
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(hello)));
  RefreshLikeALogin();
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains(hello));
}

TEST_F(FriendTest, AVisitEndsWhenItsWindowIsClosedInAnyWay) {
  MakeFriends(server, own, ming);
  Open();
  VisitMing();
  EXPECT_TRUE(TownContext::Get().isVisitingFriend);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Friend));
  hand.Press(backButton);
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);
  VisitMing();
  App_Panel::Instance().TempCloseAllWindow();  // an invitation does this
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);
}

TEST_F(FriendTest, AReplyToAVisitThatThePlayerHasLeftStartsNoVisit) {
  MakeFriends(server, own, ming);
  Open();
  Weak<LobbyClient> visitor;  // the server doesn't reply until it is told to
  server.On(E_MSG_ID_VISIT_FRIEND, [&](LobbyClient& client, const TMsgReqVisitFriend&) { visitor = &client; });
  VisitMing();
  hand.Press(backButton);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunFrame();
  hand.Press(visitButton, mingsName);  // a second visit, but the player doesn't answer its question
  visitor->SendReply(E_MSG_ID_VISIT_FRIEND, Make<TMsgResVisitFriend>());
  RunSeconds(1);
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);
}

TEST_F(FriendTest, ThePlayerStaysWhereHeIsWhenAFriendRefusesAVisit) {
  MakeFriends(server, own, ming);
  MakeFriends(server, own, hua);
  Open();
  const auto refuseNextVisit = [&] { server.RefuseNext(E_MSG_ID_VISIT_FRIEND, E_SVR_RET_FAILED); };
  refuseNextVisit();
  VisitMing();
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);  // otherwise nothing in his town would react to him
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_FriendVisit));
  hand.Press(visitButton, huasName);
  hand.Press(okButton);
  RunFrames();
  EXPECT_TRUE(TownContext::Get().isVisitingFriend);
  refuseNextVisit();
  FriendVisit_Module::GetModule().SendReqVisitFriend(FriendVisit_Module::GetModule().GetModuleData().host);
  RunFrames();
  EXPECT_TRUE(TownContext::Get().isVisitingFriend);
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_FriendVisit));  // has the button to go home
}

TEST_F(FriendTest, ARefusalLeavesTheQuestionAboutAnotherFriendOpen) {
  MakeFriends(server, own, ming);
  MakeFriends(server, own, hua);
  Open();
  server.quirks.maxReplySeconds = 3;
  server.RefuseNext(E_MSG_ID_VISIT_FRIEND, E_SVR_RET_FAILED);
  VisitMing();
  hand.Press(visitButton, huasName);
  RunSeconds(4);
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);
  hand.Press(okButton);
  RunSeconds(4);
  EXPECT_TRUE(TownContext::Get().isVisitingFriend);
}

TEST_F(FriendTest, DeletingAFriendRemovesHisUnreadMessages) {
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, hello);
  Open();
  EXPECT_TRUE(HasUnreadChat());
  hand.Press(deleteButton, mingsName);
  hand.Press(okButton);
  RunSeconds(1);
  EXPECT_FALSE(HasUnreadChat());
}

TEST_F(FriendTest, AsksWithTheFriendsNameBeforeItDeletesHim) {
  MakeFriends(server, own, ming);
  MakeFriends(server, own, hua);
  Open();
  for (const std::string name : {mingsName, huasName}) {
    hand.Press(deleteButton, name);
    EXPECT_THAT(hand.ReadScreen(), Contains("确定删除好友" + name + "吗？"));  // "delete your friend …?"
    hand.Press(cancelButton);
  }
}

TEST_F(FriendTest, ARefusedVisitOrMessageRemovesAFriendWhoHasEndedTheFriendship) {
  // On the server, the two aren't friends, so it refuses visits and messages. After a refusal, the client requests the
  // list of friends again, which has Ming only at first.
  bool isMingInServersList = true;
  server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList&) {
    const auto reply = Make<TMsgResGetFriendList>();
    if (isMingInServersList) reply->vecFriendList = {ProfileOf(server, ming)};
    client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
  });
  const auto isFriendAfterASecond = [&] {
    RunSeconds(1);
    return Friend_Module::GetModule().GetFriendDataByUin(ming) != nullptr;
  };
  for (const bool isVisit : {true, false}) {
    isMingInServersList = true;
    Open();
    hand.Press(friendsTab);
    hand.Press(isVisit ? visitButton : chatButton, mingsName);
    isMingInServersList = false;
    EXPECT_TRUE(isFriendAfterASecond());  // the client doesn't know yet
    if (!isVisit) hand.Type(messageField, hello);
    hand.Press(isVisit ? okButton : sendButton);
    EXPECT_FALSE(isFriendAfterASecond());
    if (isVisit) hand.Press(backButton);  // closes the window that has asked about the visit
  }
}

// The window requests the conversations with all friends one after the other, and needs two frames for each.
TEST_F(FriendTest, ASearchNeedNotWaitForTheConversationsWithManyFriends) {
  for (int64_t id = 1000; id < 1100; ++id) MakeFriends(server, own, id);  // any 100 accounts
  Open();
  ASSERT_FALSE(CanChatSortFriends());  // the window still requests conversations
  hand.Press(addFriendTab);
  hand.Type(accountField, std::to_string(hua));
  hand.Press(searchButton);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains(huasName));
}

// The player and 202 friends: Hua, Ming, and the accounts 1000 to 1199.
struct FriendWithManyFriendsTest : FriendTest {
  FriendWithManyFriendsTest() {
    for (const int64_t id : {hua, ming}) MakeFriends(server, own, id);
    for (int64_t id = 1000; id <= lastFriend; ++id) MakeFriends(server, own, id);
    SendFriendMessage(server, hua, own, iAmHua);
  }
  static constexpr int64_t lastFriend = 1199;
  static constexpr const char* iAmHua = "我是小华";  // a message
};

TEST_F(FriendWithManyFriendsTest, CanReadAndScrollBeforeAllConversationsHaveCome) {
  Open();
  hand.Press(chatButton, mingsName);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(iAmHua)));
  hand.Press(huasName);
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains(iAmHua));
  ScrollRect& friends = Chat().GetNode().Child("labels").Require<ScrollRect>();
  constexpr float lowerEnd = 0;
  friends.Set({0, lowerEnd});
  RunFrames();
  EXPECT_EQ(friends.Position().y, lowerEnd);
  EXPECT_FALSE(CanChatSortFriends());
}

TEST_F(FriendWithManyFriendsTest, SortsTheChatWhenAllConversationsHaveCome) {
  SendFriendMessage(server, lastFriend, own, areYouThere);  // newer than Hua's message
  Open();
  hand.Press(chatButton, huasName);
  const auto isFirstInChat = [&](int64_t id) {
    const Node& line = *Chat().GetNode().Child("labels/Labels").Children().front();
    return line.Child("TxtDialog").Require<Text>().text == "玩家ID:" + std::to_string(id);  // "player …"
  };
  EXPECT_TRUE(isFirstInChat(hua));
  Chat_Module::GetModule().SendGetMsgRedPoint(lastFriend);  // the client learns of his unread message
  RunFrames();
  EXPECT_TRUE(isFirstInChat(hua));
  EXPECT_TRUE(RunUntil(CanChatSortFriends));
  RunFrames();
  EXPECT_TRUE(isFirstInChat(lastFriend));
  EXPECT_THAT(hand.ReadScreen(), Contains(iAmHua));  // the conversation stays
}

TEST_F(FriendTest, ShowsTagsThatPlayersTypeAsPlainText) {
  constexpr const char* name = "<size=300>";
  server.Account(ming).nick = name;
  MakeFriends(server, own, ming);
  for (const char* const message : {"我<3你>", "<(^_^)>", "<<s03>好<s07"})
    SendFriendMessage(server, ming, own, message);
  Open();
  hand.Press(deleteButton, name);
  EXPECT_THAT(hand.ReadScreen(), Contains("确定删除好友<size=300>吗？"));  // "delete your friend …?"
  hand.Press(cancelButton);
  hand.Press(chatButton, name);
  RunSeconds(1);
  // Only "<s03>" is a tag of the chat: a picture, which the hand doesn't read.
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({name, "我<3你>", "<(^_^)>", "<好<s07"}));
  hand.Type(messageField, "<b>");
  EXPECT_THAT(hand.ReadScreen(), Contains("<b>"));
  hand.Press(sendButton);
  RunSeconds(1);
  EXPECT_EQ(Chat_Module::GetModule().GetChatDataByID(ming).back()->cont, "<b>");
}

// The client's windows refuse these texts already, but a changed client could send them.
TEST_F(FriendTest, TheServerRefusesLongMessagesAndNamesWithControlCharacters) {
  MakeFriends(server, own, ming);
  Open();
  const auto isAccepted = [&](const std::string& message) {
    const auto countMessages = [] { return Chat_Module::GetModule().GetChatDataByID(ming).size(); };
    const std::size_t before = countMessages();
    Chat_Module::GetModule().SendFriendMsgReq(ming, message);
    RunSeconds(0.5);
    return countMessages() > before;
  };
  EXPECT_TRUE(isAccepted(std::string(50, 'a')));  // the longest message
  EXPECT_FALSE(isAccepted(std::string(51, 'a')));

  constexpr const char* goodName = "小红";
  for (const std::string name : {"小\n红", "小\x7F红", "小\u0085红", goodName}) {
    BattleGuide_Module::GetModule().SendModifyNickNameReq(name);
    RunSeconds(0.5);
    EXPECT_EQ(server.Account(own).nick == name, name == goodName);
  }
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 3);  // the server complains about the three names
}

TEST_F(FriendTest, InsertsPicturesIntoTheText) {
  MakeFriends(server, own, ming);
  Open();
  hand.Press(chatButton, mingsName);
  hand.Type(messageField, hello);
  hand.Press("表情");  // the button that shows the pictures
  const auto& pictures = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "EmojiPanel")->Children();
  for (const std::size_t picture : {3, 12}) hand.Press(*pictures.at(picture));
  hand.Press(sendButton);
  RunSeconds(1);
  EXPECT_EQ(Chat_Module::GetModule().GetChatDataByID(ming).back()->cont, "你好<s03><s12>");
}

TEST_F(FriendTest, ShowsARefusedMessageInTheFieldOfItsConversationAgain) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  Open();
  hand.Press(chatButton, mingsName);
  hand.Type(messageField, hello);
  server.RefuseNext(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_FAILED);
  hand.Press(sendButton);
  RunSeconds(1);
  EXPECT_EQ(ChatField().text, hello);

  RunSeconds(5);  // until the player can send another message
  Weak<LobbyClient> sender;
  server.On(E_MSG_ID_SEND_FRIEND_MSG, [&](LobbyClient& client, const TMsgReqSendMsg&) { sender = &client; });
  hand.Press(sendButton);
  EXPECT_EQ(ChatField().text, "");
  hand.Press(huasName);  // goes to another conversation before the refusal comes
  sender->Refuse(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_MSG_TOO_LONG);
  RunSeconds(1);
  EXPECT_EQ(ChatField().text, "");
  hand.Press(mingsName);
  EXPECT_EQ(ChatField().text, hello);
}

TEST_F(FriendTest, SortsTheChatAfterTheWindowWasClosedBeforeAllConversationsCame) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, hello);
  Open();
  Friend_Module::GetModule().Refresh();
  EXPECT_TRUE(RunUntil([] { return !CanChatSortFriends(); }));  // the window requests the conversations again
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend);
  server.ignoresRequests = true;  // so no list of friends comes, after which the window would request them once more
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunSeconds(1);
  hand.Press(chatTab);
  // The tab shows the conversation with the first friend. This is Ming, because his message is unread.
  EXPECT_THAT(hand.ReadScreen(), Contains(hello));
}

TEST_F(FriendTest, SendsAndShowsMessages) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, "<s03>你好");  // "<s03>" is a picture
  Open();
  EXPECT_TRUE(HasUnreadChat());
  hand.Press(chatTab);
  EXPECT_THAT(hand.ReadScreen(), Contains(hello));  // the tab begins with the friend whose message is unread
  hand.Press(friendsTab);
  EXPECT_FALSE(HasUnreadChat());  // a message is read when its conversation has been shown
  RefreshLikeALogin();
  EXPECT_FALSE(HasUnreadChat());  // the server knows it, too

  // A message that comes doesn't disturb the typed text.
  hand.Press(chatTab);
  hand.Type(messageField, areYouThere);
  SendFriendMessage(server, ming, own, fifteenCharacters);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({areYouThere, "一二三四五六七八九十一二三\n四五"}));

  hand.Press(sendButton);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({areYouThere, messageField}));  // the field is empty: it shows its label
  hand.Type(messageField, "再见");                                            // "goodbye"
  hand.Press(sendButton);
  EXPECT_THAT(hand.ReadScreen(), Contains("发送消息过于频繁，请稍后再试"));  // "too many messages, try again later"
}

// The server doesn't tell the player that his application was accepted. His new friend's first message does.
TEST_F(FriendTest, ShowsTheFirstMessageOfANewFriendWhileTheWindowIsOpen) {
  Open();
  hand.Press(chatTab);
  MakeFriends(server, ming, own);
  SendFriendMessage(server, ming, own, hello);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({mingsName, hello}));
}

// The layout of the window comes from artists, who may leave a tab on, and a field hidden.
TEST_F(FriendTest, OpensWithTheFriendsAndAFieldForTheSearchWhateverTheArtShows) {
  MakeFriends(server, own, ming);
  const Node& art = Assets::FindTemplate("Prefab/UI/Friend/Friend_Panel")->Child("offset");
  art.Child("tabs/MyFriendBtn").Require<Toggle>().Set(true);
  art.Child("tabs/AddFriendBtn/Text").name = "caption";
  art.Child("SearchPanel/Search_InputField").SetActive(false);
  Open();
  // The pages of the other tabs are hidden: each of them has one of these fields.
  EXPECT_THAT(hand.ReadScreen(), AllOf(Contains(mingsName), Not(Contains(accountField)), Not(Contains(messageField))));
  hand.Press(addFriendTab);
  EXPECT_THAT(hand.ReadScreen(), Contains(accountField));
}

TEST_F(FriendTest, MessagesNeverOverlapWhenTheConversationChanges) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  for (int i = 0; i < 9; ++i) SendFriendMessage(server, ming, own, hello);
  SendFriendMessage(server, hua, own, fifteenCharacters);  // two lines
  SendFriendMessage(server, hua, own, areYouThere);
  // In the art of a device, a message's widget is as large as its text.
  constexpr bool inactiveToo = true;
  const auto prototypes =
      Assets::FindTemplate("Prefab/UI/Friend/Friend_Panel")->GetAllBelow<ChatContentItem>(inactiveToo);
  prototypes.front()->TxtDialog->GetNode().Add<ContentSizeFitter>();
  Open();
  hand.Press(chatButton, mingsName);
  for (const char* const name : {huasName, mingsName, huasName}) {
    SCOPED_TRACE(name);
    hand.Press(name);
    const Node& list = *GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ScrollView");
    const Node& conversation = list.Child("Content");
    const auto texts = conversation.GetAllBelow<Text>();
    ExpectNoOverlap(texts);
    // The newest message stands at the lower end of the list. Below each message is its sender's name.
    EXPECT_EQ(texts.back()->text, name);
    EXPECT_NEAR(ScreenRectOf(texts.back()->GetNode()).min.y, ScreenRectOf(list).min.y, 1);
    for (const ChatContentItem* const bubble : conversation.GetAllBelow<ChatContentItem>()) {
      const Text& message = *bubble->TxtDialog;
      EXPECT_EQ(message.GetNode().Require<Rectangle>().Size().x, message.PreferredWidth());
    }
  }
}

TEST_F(FriendTest, ScrollsToTheNewestMessageOfALongConversation) {
  MakeFriends(server, own, ming);
  constexpr int longest = 50;  // the client requests so many messages
  for (int i = 0; i < longest; ++i) SendFriendMessage(server, ming, own, hello);
  Open();
  hand.Press(chatButton, mingsName);
  RunSeconds(1);
  ScrollRect& conversation = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ScrollView")->Require<ScrollRect>();
  conversation.Set({0, 1});  // the player scrolls to the oldest message
  SendFriendMessage(server, ming, own, areYouThere);
  const auto& bubbles = conversation.GetNode().Child("Content").Children();
  EXPECT_TRUE(RunUntil([&] { return bubbles.back()->Require<ChatContentItem>().TxtDialog->text == areYouThere; }));
  EXPECT_EQ(conversation.Position().y, 0);  // at the newest message, in the frame in which it appears
}
