#include <gmock/gmock.h>

#include "core/framework/module.h"
#include "platform/failure.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/ui.h"
#include "ui/framework/battle_listener.h"
#include "ui/widgets/ui_helpers.h"
#include "ui/windows/questions.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::ThrowsMessage;
using enum PanelType;

namespace {

std::string callLog;  // what the windows were told since the last TakeCallLog()
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct Mail_Module : Module<Mail_Module> {
  struct ModuleData {
    std::string title = "没有邮件";
  };
};

struct Mail_Panel : CPanelBase {
  Child<Text> txtTitle{this, "txtTitle"};
  Child<Button> btnDelete{this, "btnDelete", "删除"};
  static inline bool isBroken = false;
  static void ThrowIfBroken() {
    if (isBroken) throw Failure("broken");
  }
  void OnInitialize() override {
    callLog += "initialize;";
    btnDelete->onClick = [] { App_Panel::Instance().CloseWindow(WindowID_Mail); };
  }
  void OnOpen() override {
    txtTitle->text = Mail_Module::GetModule().GetModuleData().title;
    ThrowIfBroken();
  }
  void OnShowAgain() override { callLog += "again;"; }
  void OnClose() override {
    callLog += "close;";
    ThrowIfBroken();
  }
  void OnControlNotify(const Notification& news) override {
    if (news.Name == N::Mail::delMail) txtTitle->text = news.Body.As<std::string>();
    if (news.Name == N::Mail::ReadMail) App_Panel::Instance().CloseWindow(WindowID_Friend);
    callLog += "mail " + news.Name + ";";
  }
};

struct Filled_Panel : CPanelBase {
  Child<Text> times{this, "times"};
  static inline int fillCount = 0;
  void OnFill() override { times->text = std::to_string(++fillCount); }
};

struct Hearing_Panel : CPanelBase {
  void OnInitialize() override { GetNode().Add<BattleListener>().Subscribe(this, &Hearing_Panel::OnTip); }
  void OnTip(const LMEvent_FloatTip& tip) { callLog += tip.TipContent + ";"; }
};

// A window that shows only its id.
template <PanelType id>
struct Plain_Panel : CPanelBase {
  Child<Text> name{this, "name"};
  void OnOpen() override { name->text = std::to_string(int(id)); }
  void OnControlNotify(const Notification& news) override { callLog += name->text + " " + news.Name + ";"; }
  void OnClose() override {
    if (id == WindowID_Friend) App_Panel::Instance().CloseWindow(WindowID_Mail);
  }
};

// Throws when it opens and when it closes.
struct Failing_Panel : CPanelBase {
  void OnOpen() override { throw Failure("cannot open"); }
  void OnClose() override { throw Failure("cannot close"); }
};

// Closes its window before it has opened.
struct Shy_Panel : CPanelBase {
  void OnInitialize() override { App_Panel::Instance().CloseWindow(WindowID_FriendHint); }
  void OnOpen() override { callLog += "open;"; }
  void OnClose() override { callLog += "close;"; }
};

class WindowsTest : public UiTest {
 protected:
  WindowsTest() {
    Windows windows;
    windows.Add<Mail_Panel>("Mail_Control", "Mail/Mail_Panel", {N::Mail::delMail, N::Mail::ReadMail});
    windows.Add<Plain_Panel<WindowID_Friend>>("Friend_Control", "Friend/Friend_Panel", {N::Mail::ReadMail});
    windows.Add<Plain_Panel<WindowID_Battle>>("Battle_Control", "Battle/Battle_Panel");
    windows.Add<Plain_Panel<WindowID_Pause>>("GamePause_Control", "GamePause/GamePause_Panel");
    windows.Add<Plain_Panel<WindowID_NpcAwardPanel>>("NpcAward_Control", "Npc/Award");
    windows.Add<Plain_Panel<WindowID_NpcKnowPanel>>("NpcKnow_Control", "Npc/Know");
    windows.Add<Plain_Panel<WindowID_NpcFavorUpPanel>>("NpcFavorUp_Control", "Npc/Favor");
    windows.Add<Filled_Panel>("TopUp_Control", "Shop/TopUp_Panel", {N::Mail::ReadMail});
    windows.Add<Hearing_Panel>("StageTitle_Control", "Battle/StageTitle_Panel");
    windows.Add<Failing_Panel>("FriendVisit_Control", "Friend/Visit_Panel");
    windows.Add<Shy_Panel>("FriendHint_Control", "Friend/Hint_Panel");
    callLog.clear();
    Filled_Panel::fillCount = 0;
  }
};

}  // namespace

TEST_F(WindowsTest, AWindowIsOpenedPressedAndClosed) {
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("删除", "没有邮件"));
  const Weak<Node> window = Node::Find("UIRoot")->Children().front().Get();
  hand.Press("删除");
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_Mail));
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  EXPECT_EQ(TakeCallLog(), "initialize;close;");

  panels.ShowWindow(WindowID_Friend);
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_EQ(TakeCallLog(), "again;");
  EXPECT_EQ(Node::Find("UIRoot")->Children().back().Get(), window.Get());  // the same, in front
  EXPECT_TRUE(panels.IsWindhwoShowing(WindowID_Mail));
  window->SetActive(false);
  EXPECT_FALSE(panels.IsWindhwoShowing(WindowID_Mail));
  EXPECT_TRUE(panels.IsWindowOpened(WindowID_Mail));

  window->Destroy();  // by mistake: only the window manager should do this
  panels.CloseWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT(hand.ReadScreen(), Contains("删除"));
  EXPECT_THAT(TakeCallLog(), HasSubstr("initialize;"));
}

TEST_F(WindowsTest, AWindowThatClosesBeforeItOpensStaysClosed) {
  panels.ShowWindow(WindowID_FriendHint);
  EXPECT_EQ(TakeCallLog(), "close;");
}

TEST_F(WindowsTest, AWindowThatFailsLeavesTheOthersAlone) {
  panels.ShowWindow(WindowID_FriendVisit);
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Battle);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_FriendVisit) || panels.IsWindowOpened(WindowID_Mail));
  EXPECT_THAT(TakeFailures(), ElementsAre("FriendVisit_Control: cannot open", "FriendVisit_Control: cannot close"));
}

TEST_F(WindowsTest, ANotificationReachesTheWindowsThatWereOpenWhenItWasSent) {
  panels.ShowWindow(WindowID_Friend);
  panels.ShowWindow(WindowID_Mail);
  TakeCallLog();
  CUIFrame::SendNotification(N::Mail::ReadMail);
  EXPECT_EQ(TakeCallLog(), "121 ReadMail;close;mail ReadMail;");  // the window of friends closes that of the mails
  CUIFrame::SendNotification(N::Mail::ReadMail);
  EXPECT_EQ(TakeCallLog(), "");

  panels.ShowWindow(WindowID_Mail);
  CUIFrame::SendNotification(N::Mail::delMail, 7);
  EXPECT_THAT(TakeFailures(), ElementsAre(HasSubstr("Mail_Control DelMail: ")));
  CUIFrame::SendNotification(N::Mail::delMail, "gone");
  CUIFrame::SendNotification(PUB_NOTIFICATION);
  EXPECT_THAT(hand.ReadScreen(), Contains("gone"));
  EXPECT_EQ(TakeCallLog(), "mail DelMail;mail PUB_NOTIFICATION;");
}

TEST_F(WindowsTest, FillsAWindowOnceAFrameHoweverManyNotificationsCome) {
  const auto change = [&] {
    panels.ShowWindow(WindowID_TopUp);  // or asks for it again
    CUIFrame::SendNotification(N::Mail::ReadMail);
    CUIFrame::SendNotification(PUB_LANGUAGE_UPDATE);
    CUIFrame::SendNotification(N::Mail::delMail);  // the window doesn't want this one
    return hand.ReadScreen();
  };
  EXPECT_THAT(change(), IsEmpty());
  RunFrame(0.02);
  EXPECT_THAT(change(), ElementsAre("1"));
  const Weak<Node> window = CUIFrame::Instance().GetControl("TopUp_Control")->ViewObj;
  window->SetActive(false);
  RunFrame(0.02);
  window->SetActive(true);
  RunFrame(0.02);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("2"));
  RunFrame(0.02);
  panels.CloseWindow(WindowID_TopUp);
  panels.ShowWindow(WindowID_TopUp);
  RunFrame(0.02);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("3"));
}

// Templates may have fields that are always as large as their text.
TEST_F(WindowsTest, AFieldThatFitsItsTextAlsoFitsTheNextText) {
  Assets::FindTemplate("Prefab/UI/Shop/TopUp_Panel")->Child("offset/times").Add<ContentSizeFitter>();
  for (const char* const read : {"1", "1000", "7"}) {
    Filled_Panel::fillCount = std::stoi(read) - 1;
    panels.ShowWindow(WindowID_TopUp);
    RunFrame(0.02);
    const Text& times = hand.Find(read).Require<Text>();
    EXPECT_EQ(times.GetNode().Require<Rectangle>().Size().x, times.PreferredWidth()) << read;
  }
}

TEST_F(WindowsTest, AWindowReceivesEventsOfTheBattleOnlyWhileItIsOpen) {
  const auto core = Make<ObjLogicNode>();
  core->AttachNode(X2MBridge::InitStaticInstance());
  const auto tell = [&](const char* tip) {
    X2MBridge::Post(LMEvent_FloatTip{.TipContent = tip});
    core->SwapEventQueues();
    core->UpdateEvents();
  };
  tell("early");
  panels.ShowWindow(WindowID_StageTitle);
  tell("now");
  panels.CloseWindow(WindowID_StageTitle);
  tell("late");
  panels.ShowWindow(WindowID_StageTitle);
  tell("again");
  EXPECT_EQ(TakeCallLog(), "now;again;");
  X2MBridge::ShutdownStaticInstance();
}

TEST_F(WindowsTest, ABattleAndTheTownCloseEachOthersWindows) {
  panels.ShowWindow(WindowID_Friend);  // closes the window of mails when it closes
  panels.ShowWindow(WindowID_Mail);
  for (const PanelType id : {WindowID_NpcAwardPanel, WindowID_NpcKnowPanel, WindowID_NpcFavorUpPanel}) {
    panels.ShowWindow(id);  // one after the other
  }
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_NpcKnowPanel));
  panels.CloseWindow(WindowID_NpcKnowPanel);  // no effect: it still waits
  panels.ShowCommonPopPanel("", "continue?", {});
  panels.ShowWindow(WindowID_Battle);
  panels.ShowWindow(WindowID_Pause);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("continue?", "取消", "确定", "22", "4"));
  panels.ShowWindow(WindowID_Main);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("continue?", "取消", "确定", "4"));

  panels.ShowWindow(WindowID_NpcKnowPanel);
  panels.ShowWindow(WindowID_NpcAwardPanel);
  panels.CloseWindow(WindowID_NpcKnowPanel);
  EXPECT_THAT(hand.ReadScreen(), Contains("142"));
}

TEST_F(WindowsTest, AWindowThatFailsKeepsNoOtherFromOpeningOrClosing) {
  Mail_Panel::isBroken = true;
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_NpcAwardPanel);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("142", "删除", "没有邮件"));
  panels.ShowWindow(WindowID_Battle);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("4"));
  EXPECT_THAT(TakeFailures(), ElementsAre("Mail_Control: broken", "Mail_Control: broken"));
  Mail_Panel::isBroken = false;
}

TEST_F(WindowsTest, DestroysAWindowThatStaysClosed) {
  panels.Init();
  const auto exists = [](const char* name) { return Node::Find("UIRoot")->FindChild(name) != nullptr; };
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Friend);
  panels.CloseWindow(WindowID_Mail);
  Time::scale = 0;
  RunFrame(0);
  for (int i = 0; i < 3; ++i) RunFrame(27);
  EXPECT_TRUE(exists("Mail_Panel(Clone)"));
  for (int i = 0; i < 2; ++i) RunFrame(27);
  EXPECT_FALSE(exists("Mail_Panel(Clone)"));
  EXPECT_TRUE(exists("Friend_Panel(Clone)"));
  TakeCallLog();
  panels.ShowWindow(WindowID_Mail);
  EXPECT_EQ(TakeCallLog(), "initialize;");
}

TEST_F(WindowsTest, EachQuestionGetsItsOwnAnswer) {
  const auto ask = [&](const char* what) {
    return panels.ShowCommonPopPanel(
        "", what, [what] { callLog += std::string(what) + " yes;"; },
        [what] { callLog += std::string(what) + " no;"; });
  };
  ask("lobby lost?");
  const int second = ask("battle lost?"), third = ask("update?");
  ask("kicked out?");
  EXPECT_THAT(hand.ReadScreen(), Contains("lobby lost?"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("battle lost?")));
  hand.Press("确定");
  EXPECT_THAT(hand.ReadScreen(), Contains("battle lost?"));
  panels.RemoveQuestion(third);
  panels.RemoveQuestion(second);
  EXPECT_THAT(hand.ReadScreen(), Contains("kicked out?"));
  hand.Press("取消");
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_CommonPopPanel));
  EXPECT_EQ(TakeCallLog(), "lobby lost? yes;kicked out? no;");
  ask("logged out?");
  ModuleBase::ClearAllData();
  ask("new here?");
  EXPECT_THAT(hand.ReadScreen(), Contains("new here?"));
  hand.Press("确定");
  EXPECT_EQ(TakeCallLog(), "new here? yes;");
  panels.ShowWindow(WindowID_CommonPopPanel);  // without a question
  hand.Press("确定");
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_CommonPopPanel));
}

TEST_F(WindowsTest, AQuestionStaysInFrontOfWindowsThatOpenLater) {
  panels.ShowPopPanelConst("build?", {}, [] { callLog += "built;"; });
  panels.ShowWindow(WindowID_Mail);
  TakeCallLog();
  hand.Press("确定");
  EXPECT_EQ(TakeCallLog(), "built;");
}

TEST_F(WindowsTest, ATestCanOnlyPressWhatThePlayerCanReadAndReach) {
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT([&] { hand.Press("领取"); }, ThrowsMessage<Failure>("nothing reads 领取, only: 删除 没有邮件"));
  panels.ShowCommonPopPanel("", "continue?", {});
  EXPECT_THAT([&] { hand.Press("删除"); },
              ThrowsMessage<Failure>(AllOf(HasSubstr("lies behind CommonPopPanel_Panel"), HasSubstr(" continue?"))));
  hand.Press("取消");
  Node& hint = Node::Create("hint", Node::Find("UIRoot"));  // destroyed while the finger is still on it
  Node::Create("text", &hint).Add<Text>().text = "touch me";
  hint.Add<RaycastImage>();
  hint.Add<Button>().onClick = [&] { hint.Destroy(); };
  EXPECT_THAT([&] { hand.Press("删除"); }, ThrowsMessage<Failure>(HasSubstr("lies behind hint: touch me")));
  hand.Press("删除");
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_Mail));

  Node& form = Node::Create("form", Node::Find("UIRoot"));
  for (const char* const name : {"账号", "密码"}) {
    Node::Create("label", &form).Add<Text>().text = name;
    Node::Create(name, &form).Add<InputField>();
  }
  hand.Type("密码", "secret");
  hand.Type("账号", "me");
  EXPECT_EQ(form.Child("账号").Require<InputField>().text, "me");
  EXPECT_EQ(form.Child("密码").Require<InputField>().text, "secret");
}

TEST_F(WindowsTest, ReportsAWindowWithoutAClass) {
  ErrorLog log;
  panels.ShowWindow(WindowID_Shop);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_Shop));
  panels.CloseWindow(WindowID_Shop);
  panels.CloseWindow(WindowID_Logging);  // is not open
  EXPECT_THAT(log.Take(), ElementsAre("找不到指定Control脚本：Shop_Control"));
  EXPECT_THROW(panels.ShowWindow(WindowID_VideoPlay), Failure);
}

TEST(GamePanelList, FindsRowsByIdAndByControl) {
  EXPECT_EQ(GamePanelList::Row(WindowID_EventNpc).ClassName, std::string("GameEventNpc_Control"));
  EXPECT_EQ(GamePanelList::GetWindowLayerType("CommonPopPanel_Control"), LayerType::eFrontTopMost);
  EXPECT_EQ(GamePanelList::GetWindowLayerType("nobody"), LayerType::eRoot);
  EXPECT_TRUE(GamePanelList::GetWindowPop("Realname_Control"));
}
