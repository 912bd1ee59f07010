#include "app/lobby/friend.h"

#include <gmock/gmock.h>

#include "battle/town/town_context.h"
#include "core/framework/game_common_funs.h"
#include "lobby/chat/chat_module.h"
#include "lobby/chat/chat_panel.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/friend/friend_module.h"
#include "support/lobby_test.h"
#include "support/screen_rect.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using enum E_MSG_ID;

namespace {

constexpr int64_t own = 77, ming = (int64_t(3) << 32) + 88, hua = 99;  // account ids may have more than 32 bits

class FriendTest : public LobbyTest {
 protected:
  FriendTest() {
    server.Account(ming).nick = "小明";
    server.Account(hua).nick = "小华";
  }
  void Open() {  // requests the friends first, like a login
    Friend_Module::GetModule().SendGetFriendListReq();
    RunSeconds(1);
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
    RunSeconds(1);
  }
  static bool HasUnreadChat() {
    return GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ChatBtn")->Child("RedDot").IsActive();
  }
};

}  // namespace

TEST_F(FriendTest, FindsAddsAcceptsAndDeletesFriends) {
  Open();
  hand.Press("添加好友");
  hand.Type("请输入账号ID", std::to_string(ming));
  hand.Press("搜索");
  EXPECT_THAT(hand.ReadScreen(), Contains("小明"));
  hand.Press("添加", "小明");
  EXPECT_THAT(hand.ReadScreen(), Contains("已发送请求"));
  EXPECT_FALSE(ApplyForFriend(server, own, ming));  // he has this request already

  ApplyForFriend(server, hua, own);
  MakeFriends(server, own, ming);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend);
  Open();
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf(std::vector<std::string>{"小明", "账号ID：" + std::to_string(ming)}));
  hand.Press("添加好友");
  hand.Press("同意", "小华");
  hand.Press("我的好友");
  hand.Press("删除", "小明");
  hand.Press("确定");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("小明")));
}

TEST_F(FriendTest, TwoPlayersWhoHaveAskedEachOtherAreListedOnce) {
  ApplyForFriend(server, hua, own);
  ApplyForFriend(server, own, hua);
  MakeFriends(server, hua, own);  // Hua agrees
  Open();
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
  hand.Press("添加好友");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("同意")));
}

TEST_F(FriendTest, ARefusedApplicantMayAskAgain) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press("添加好友");
  hand.Press("拒绝", "小华");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("小华")));
  EXPECT_TRUE(ApplyForFriend(server, hua, own));
}

TEST_F(FriendTest, AnApplicantLeavesTheListAtOnceAndReturnsWhenTheServerRefuses) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press("添加好友");
  server.RefuseNext(E_MSG_ID_AGREE_FOR_FRIEND, E_SVR_RET_FAILED);
  hand.Press("同意", "小华");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
  server.ignoresRequests = true;
  hand.Press("同意", "小华");
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("小华")));
}

TEST_F(FriendTest, AnOlderListDoesNotBringAnAnsweredApplicantBack) {
  ApplyForFriend(server, hua, own);
  Open();
  hand.Press("添加好友");
  server.quirks.maxReplySeconds = 4;
  Friend_Module::GetModule().Refresh();
  hand.Press("同意", "小华");
  for (int i = 0; i < 100; ++i) {
    RunSeconds(0.1);
    EXPECT_THAT(hand.ReadScreen(), Not(Contains("同意")));
  }
  hand.Press("我的好友");
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
}

TEST_F(FriendTest, PutsTheCaretBehindTheTextWhenTheFieldIsTappedAgain) {
  MakeFriends(server, own, ming);
  Open();
  hand.Press("聊天", "小明");
  const auto& chat = *Node::Find("UIRoot")->GetAllBelow<Chat_Panel>()[0];
  auto& field = chat.GetNode().Child("Input/InputCtrl").Require<InputField>();
  field.Select();
  field.Set("你好<sprite=07>");
  field.Deselect();
  field.Select();
  EXPECT_EQ(field.caretPosition, 3);  // a picture counts as one character
}

TEST_F(FriendTest, ShowsMessagesFromALostConnectionAfterTheNextLogin) {
  MakeFriends(server, own, ming);
  Open();
  hand.Press("聊天", "小明");
  server.DisconnectAll();
  SendFriendMessage(server, ming, own, "你好");
  RunSeconds(3);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("你好")));
  Friend_Module::GetModule().Refresh();  // like each login
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("你好"));
}

TEST_F(FriendTest, AVisitEndsWhenItsWindowIsClosedInAnyWay) {
  MakeFriends(server, own, ming);
  Open();
  const auto visit = [&] {
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
    RunFrame();
    hand.Press("拜访", "小明");
    hand.Press("确定");
    for (int i = 0; i < 3; ++i) RunFrame();
  };
  visit();
  EXPECT_TRUE(TownContext::Get().isVisitingFriend);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Friend));
  hand.Press("返回");
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);
  visit();
  App_Panel::Instance().TempCloseAllWindow();  // an invitation does this
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);

  Weak<LobbyClient> asked;
  server.On(E_MSG_ID::E_MSG_ID_VISIT_FRIEND, [&](LobbyClient& client, const TMsgReqVisitFriend&) { asked = &client; });
  visit();
  hand.Press("返回");  // before the reply comes
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunFrame();
  hand.Press("拜访", "小明");
  asked->SendReply(E_MSG_ID::E_MSG_ID_VISIT_FRIEND, Make<TMsgResVisitFriend>());
  RunSeconds(1);
  EXPECT_FALSE(TownContext::Get().isVisitingFriend);  // the question of the second visit is still open
}

TEST_F(FriendTest, CanVisitAnotherFriendAfterARefusal) {
  MakeFriends(server, own, ming);
  MakeFriends(server, own, hua);
  Open();
  server.RefuseNext(E_MSG_ID_VISIT_FRIEND, E_SVR_RET_FAILED);
  for (const char* const host : {"小明", "小华"}) {
    hand.Press("拜访", host);
    hand.Press("确定");
    RunSeconds(0.5);
  }
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Friend));  // the second visit has begun
}

TEST_F(FriendTest, DeletingAFriendRemovesHisUnreadMessages) {
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, "你好");
  Open();
  EXPECT_TRUE(HasUnreadChat());
  hand.Press("删除", "小明");
  hand.Press("确定");
  RunSeconds(1);
  EXPECT_FALSE(HasUnreadChat());
}

TEST_F(FriendTest, NamesTheFriendInTheQuestionBeforeItDeletesHim) {
  MakeFriends(server, own, ming);
  MakeFriends(server, own, hua);
  Open();
  for (const std::string name : {"小明", "小华"}) {
    hand.Press("删除", name);
    EXPECT_THAT(hand.ReadScreen(), Contains("确定删除好友" + name + "吗？"));
    hand.Press("取消");
  }
}

TEST_F(FriendTest, ARefusalRemovesAFriendWhoHasEndedTheFriendship) {
  const auto isListed = [&] {
    RunSeconds(1);
    return Friend_Module::GetModule().GetFriendDataByUin(ming) != nullptr;
  };
  bool isFriend = true;
  server.On(E_MSG_ID_GET_FRIEND_LIST, [&](LobbyClient& client, const TMsgReqGetFriendList&) {
    const auto reply = Make<TMsgResGetFriendList>();
    if (isFriend) reply->vecFriendList = {ProfileOf(server, ming)};
    client.SendReply(E_MSG_ID_GET_FRIEND_LIST, reply);
  });
  for (const bool visits : {true, false}) {
    isFriend = true;
    Open();
    hand.Press("我的好友");
    hand.Press(visits ? "拜访" : "聊天", "小明");
    isFriend = false;
    EXPECT_TRUE(isListed());
    if (!visits) hand.Type("请输入内容", "你好");
    hand.Press(visits ? "确定" : "发送");
    EXPECT_FALSE(isListed());
    if (visits) hand.Press("返回");
  }
}

// The window requests the conversations with all friends.
TEST_F(FriendTest, ManyFriendsDoNotDelayOtherRequests) {
  for (int64_t one = 1000; one < 1100; ++one) MakeFriends(server, own, one);
  Open();
  for (int i = 0; i < 50; ++i) RunFrame();
  hand.Press("添加好友");
  hand.Type("请输入账号ID", std::to_string(hua));
  hand.Press("搜索");
  for (int i = 0; i < 5; ++i) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Contains("小华"));
}

TEST_F(FriendTest, OnlyTheOrderOfTheChatWaitsForAllConversations) {
  constexpr int64_t last = 1199;
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  for (int64_t one = 1000; one <= last; ++one) MakeFriends(server, own, one);
  SendFriendMessage(server, hua, own, "我是小华");
  SendFriendMessage(server, last, own, "在吗");
  Open();
  const auto isFirst = [](int64_t id) {
    const Node& label = *GameUtility::FindDeepChild(*Node::Find("UIRoot"), "Labels")->Children().front();
    return label.Child("TxtDialog").Require<Text>().text == "玩家ID:" + std::to_string(id);
  };
  hand.Press("聊天", "小明");
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("我是小华")));
  hand.Press("小华");
  RunFrames();
  EXPECT_THAT(hand.ReadScreen(), Contains("我是小华"));
  ScrollRect& list = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "labels")->Require<ScrollRect>();
  list.Set({0, 0});
  EXPECT_EQ(list.Position().y, 0);
  EXPECT_TRUE(isFirst(hua));
  Chat_Module::GetModule().SendGetMsgRedPoint(last);
  RunFrames();
  EXPECT_TRUE(isFirst(hua));
  while (!Chat_Module::GetModule().GetModuleData().bEnableToUpdate) RunFrame();
  RunFrames();
  EXPECT_TRUE(isFirst(last));
  EXPECT_THAT(hand.ReadScreen(), Contains("我是小华"));
}

TEST_F(FriendTest, ShowsTagsThatPlayersTypeAsPlainText) {
  server.Account(ming).nick = "<size=300>";
  MakeFriends(server, own, ming);
  for (const char* const line : {"我<3你>", "<(^_^)>", "<<s03>好<s07"}) SendFriendMessage(server, ming, own, line);
  Open();
  hand.Press("删除", "<size=300>");
  EXPECT_THAT(hand.ReadScreen(), Contains("确定删除好友<size=300>吗？"));
  hand.Press("取消");
  hand.Press("聊天", "<size=300>");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"<size=300>", "我<3你>", "<(^_^)>", "<好<s07"}));
  hand.Type("请输入内容", "<b>");
  EXPECT_THAT(hand.ReadScreen(), Contains("<b>"));
  hand.Press("发送");
  RunSeconds(1);
  EXPECT_EQ(Chat_Module::GetModule().GetChatDataByID(ming).back()->cont, "<b>");
}

// This client refuses them itself. A changed client could send them.
TEST_F(FriendTest, TheServerRefusesLongMessagesAndNamesWithControlCharacters) {
  MakeFriends(server, own, ming);
  Open();
  const auto isTaken = [&](const std::string& line) {
    const auto count = [] { return Chat_Module::GetModule().GetChatDataByID(ming).size(); };
    const std::size_t before = count();
    Chat_Module::GetModule().SendFriendMsgReq(ming, line);
    RunSeconds(0.5);
    return count() > before;
  };
  EXPECT_TRUE(isTaken(std::string(50, 'a')));
  EXPECT_FALSE(isTaken(std::string(51, 'a')));
  for (const std::string name : {"小\n红", "小\x7F红", "小\u0085红", "小红"}) {
    BattleGuide_Module::GetModule().SendModifyNickNameReq(name);
    RunSeconds(0.5);
    EXPECT_EQ(server.Account(own).nick == name, name == "小红");
  }
  EXPECT_EQ(std::exchange(server.clientErrors, {}).size(), 3);
}

TEST_F(FriendTest, InsertsPicturesIntoTheText) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  Open();
  hand.Press("聊天", "小明");
  hand.Type("请输入内容", "你好");
  hand.Press("表情");
  const auto& pictures = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "EmojiPanel")->Children();
  for (const std::size_t picture : {3, 12}) hand.Press(*pictures.at(picture));
  hand.Press("发送");
  RunSeconds(1);
  EXPECT_EQ(Chat_Module::GetModule().GetChatDataByID(ming).back()->cont, "你好<s03><s12>");
}

TEST_F(FriendTest, KeepsTheTypedTextWhenTheServerRefusesIt) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  Open();
  hand.Press("聊天", "小明");
  hand.Type("请输入内容", "你好");
  server.RefuseNext(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_FAILED);
  hand.Press("发送");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Contains("你好"));
  RunSeconds(5);
  Weak<LobbyClient> asked;
  server.On(E_MSG_ID_SEND_FRIEND_MSG, [&](LobbyClient& client, const TMsgReqSendMsg&) { asked = &client; });
  hand.Press("发送");
  hand.Press("小华");
  asked->Refuse(E_MSG_ID_SEND_FRIEND_MSG, E_SVR_RET_MSG_TOO_LONG);
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("你好")));
  hand.Press("小明");
  EXPECT_THAT(hand.ReadScreen(), Contains("你好"));
}

TEST_F(FriendTest, SortsTheFriendsWhenTheWindowWasClosedTooEarly) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, "你好");
  Open();
  Friend_Module::GetModule().Refresh();
  while (Chat_Module::GetModule().GetModuleData().bEnableToUpdate) RunFrame();
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend);
  server.ignoresRequests = true;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Friend);
  RunSeconds(1);
  hand.Press("好友聊天");
  EXPECT_THAT(hand.ReadScreen(), Contains("你好"));
}

TEST_F(FriendTest, SendsAndShowsMessages) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  SendFriendMessage(server, ming, own, "<s03>你好");
  Open();
  EXPECT_TRUE(HasUnreadChat());
  hand.Press("好友聊天");
  EXPECT_THAT(hand.ReadScreen(), Contains("你好"));  // the friend with an unread message comes first
  hand.Press("我的好友");
  EXPECT_FALSE(HasUnreadChat());
  hand.Press("好友聊天");
  hand.Type("请输入内容", "在吗");
  SendFriendMessage(server, ming, own, "一二三四五六七八九十一二三四五");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"在吗", "一二三四五六七八九十一二三\n四五"}));
  hand.Press("发送");
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), IsSupersetOf({"在吗", "请输入内容"}));
  hand.Type("请输入内容", "再见");
  hand.Press("发送");
  EXPECT_THAT(hand.ReadScreen(), Contains("发送消息过于频繁，请稍后再试"));
}

TEST_F(FriendTest, MessagesNeverOverlapWhenTheConversationChanges) {
  MakeFriends(server, own, hua);
  MakeFriends(server, own, ming);
  for (int i = 0; i < 9; ++i) SendFriendMessage(server, ming, own, "你好");
  for (const char* const line : {"一二三四五六七八九十一二三四五", "在吗"}) SendFriendMessage(server, hua, own, line);
  const auto model = Assets::FindTemplate("Prefab/UI/Friend/Friend_Panel")->GetAllBelow<ChatContentItem>(true);
  model.front()->TxtDialog->GetNode().Add<ContentSizeFitter>();  // like the template
  Open();
  hand.Press("聊天", "小明");
  for (const auto& [press, last] : {std::pair("小华", "在吗"), {"小明", "你好"}, {"小华", "在吗"}}) {
    SCOPED_TRACE(press);
    hand.Press(press);
    const Node& list = *GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ScrollView");
    const Node& talk = list.Child("Content");
    const auto words = talk.GetAllBelow<Text>();
    ExpectNoOverlap(words);
    EXPECT_EQ(words.back()->text, press);  // his name comes last, below his messages
    EXPECT_NEAR(ScreenRectOf(words.back()->GetNode()).min.y, ScreenRectOf(list).min.y, 1);
    for (const ChatContentItem* const bubble : talk.GetAllBelow<ChatContentItem>()) {
      const Text& said = *bubble->TxtDialog;
      EXPECT_EQ(said.GetNode().Require<Rectangle>().Size().x, said.PreferredWidth());
    }
  }
}

TEST_F(FriendTest, ScrollsToTheNewestMessageOfALongConversation) {
  MakeFriends(server, own, ming);
  for (int i = 0; i < 50; ++i) SendFriendMessage(server, ming, own, "你好");  // the client requests 50
  Open();
  hand.Press("聊天", "小明");
  RunSeconds(1);
  ScrollRect& talk = GameUtility::FindDeepChild(*Node::Find("UIRoot"), "ScrollView")->Require<ScrollRect>();
  talk.Set({0, 1});
  SendFriendMessage(server, ming, own, "在吗");
  const auto& bubbles = talk.GetNode().Child("Content").Children();
  while (bubbles.back()->Require<ChatContentItem>().TxtDialog->text != "在吗") RunFrame();
  EXPECT_EQ(talk.Position().y, 0);  // in the frame in which the message appears
}
