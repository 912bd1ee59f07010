// The window manager: opening and closing windows, notifications, and questions to the player.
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

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using enum PanelType;

namespace {

constexpr const char *ok = "确定", *cancel = "取消";  // the buttons of questions
constexpr const char *deleteButton = "删除", *noMails = "没有邮件";

std::string callLog;  // what happened to the windows since the last TakeCallLog()
std::string TakeCallLog() { return std::exchange(callLog, ""); }

// These are not the game's windows. They only have names that its table of windows knows, since the window manager
// finds each window there: WindowID_Mail belongs to "Mail_Control".
struct Mail_Module : Module<Mail_Module> {
  struct ModuleData {
    std::string title = noMails;
  };
};

struct Mail_Panel : CPanelBase {
  Child<Text> txtTitle{this, "txtTitle"};
  Child<Button> btnDelete{this, "btnDelete", deleteButton};  // closes the window
  void OnInitialize() override {
    callLog += "initialize;";
    btnDelete->onClick = [] { App_Panel::Instance().CloseWindow(WindowID_Mail); };
  }
  void OnOpen() override { txtTitle->text = Mail_Module::GetModule().GetModuleData().title; }
  void OnShowAgain() override { callLog += "again;"; }
  void OnClose() override { callLog += "close;"; }
  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == N::Mail::delMail) txtTitle->text = notification.Body.As<std::string>();
    if (notification.Name == N::Mail::ReadMail) App_Panel::Instance().CloseWindow(WindowID_Friend);
    callLog += "mail " + notification.Name + ";";
  }
};

std::string NameOf(PanelType id) {
  switch (id) {
    case WindowID_Friend: return "friends";
    case WindowID_Battle: return "battle";
    case WindowID_Pause: return "pause";
    case WindowID_NpcAwardPanel: return "award";
    case WindowID_NpcKnowPanel: return "acquaintance";
    case WindowID_NpcFavorUpPanel: return "favour";
    default: throw Failure("this window has no name");
  }
}
// A window that shows only its name.
template <PanelType id>
struct Plain_Panel : CPanelBase {
  Child<Text> name{this, "name"};
  void OnOpen() override { name->text = NameOf(id); }
  void OnControlNotify(const Notification& notification) override {
    callLog += name->text + " " + notification.Name + ";";
  }
};
struct Friend_Panel : Plain_Panel<WindowID_Friend> {
  void OnClose() override { App_Panel::Instance().CloseWindow(WindowID_Mail); }
};

class WindowsTest : public UiTest {
 protected:
  WindowsTest() {
    // The table of windows knows the id of each "…_Control".
    windows.Add<Mail_Panel>("Mail_Control", "Mail/Mail_Panel", {N::Mail::delMail, N::Mail::ReadMail});
    windows.Add<Friend_Panel>("Friend_Control", "Friend/Friend_Panel", {N::Mail::ReadMail});
    windows.Add<Plain_Panel<WindowID_Battle>>("Battle_Control", "Battle/Battle_Panel");
    windows.Add<Plain_Panel<WindowID_Pause>>("GamePause_Control", "GamePause/GamePause_Panel");
    windows.Add<Plain_Panel<WindowID_NpcAwardPanel>>("NpcAward_Control", "Npc/Award");
    windows.Add<Plain_Panel<WindowID_NpcKnowPanel>>("NpcKnow_Control", "Npc/Know");
    windows.Add<Plain_Panel<WindowID_NpcFavorUpPanel>>("NpcFavorUp_Control", "Npc/Favor");
    callLog.clear();
  }
  int Ask(const std::string& question) {  // logs the answer
    return panels.ShowCommonPopPanel(
        "", question, [question] { callLog += question + " yes;"; }, [question] { callLog += question + " no;"; });
  }
  static constexpr PanelType rewardsOfPeople[] = {WindowID_NpcAwardPanel, WindowID_NpcKnowPanel,
                                                  WindowID_NpcFavorUpPanel};
  Windows windows;  // registers the classes that are added to it
};

}  // namespace

TEST_F(WindowsTest, AButtonClosesItsWindow) {
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(deleteButton, noMails));
  hand.Press(deleteButton);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_Mail));
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  EXPECT_EQ(TakeCallLog(), "initialize;close;");
}

TEST_F(WindowsTest, AWindowIsMadeOnceAndComesToTheFrontEachTime) {
  panels.ShowWindow(WindowID_Mail);
  const Node& mails = *Node::Find("UIRoot")->Children().front();
  panels.CloseWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Friend);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_EQ(TakeCallLog(), "initialize;close;");  // not initialised again
  EXPECT_EQ(Node::Find("UIRoot")->Children().back().Get(), &mails);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_EQ(TakeCallLog(), "again;");
}

TEST_F(WindowsTest, AWindowOpensWhereverTheArtHasPutItsPanel) {
  Node& art = *Assets::FindTemplate("Prefab/UI/Mail/Mail_Panel");
  Node &panel = art.Child("offset"), &frame = Node::Create("frame", &art);
  frame.Add<Rectangle>();
  panel.name = "content";
  panel.SetParent(&frame);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(deleteButton, noMails));
}

TEST_F(WindowsTest, AWindowThatIsHiddenOrLostIsStillOpen) {
  panels.ShowWindow(WindowID_Mail);
  const Weak<Node> window = Node::Find("UIRoot")->Children().front().Get();
  EXPECT_TRUE(panels.IsWindhwoShowing(WindowID_Mail));
  window->SetActive(false);
  EXPECT_FALSE(panels.IsWindhwoShowing(WindowID_Mail));
  EXPECT_TRUE(panels.IsWindowOpened(WindowID_Mail));

  window->Destroy();  // by mistake: only the window manager should do this
  TakeCallLog();
  panels.CloseWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Mail);
  EXPECT_THAT(hand.ReadScreen(), Contains(deleteButton));
  EXPECT_THAT(TakeCallLog(), HasSubstr("initialize;"));
}

TEST_F(WindowsTest, AWindowThatClosesBeforeItOpensStaysClosed) {
  struct ClosingPanel : CPanelBase {
    void OnInitialize() override { App_Panel::Instance().CloseWindow(WindowID_FriendHint); }
    void OnOpen() override { callLog += "open;"; }
    void OnClose() override { callLog += "close;"; }
  };
  windows.Add<ClosingPanel>("FriendHint_Control", "Friend/Hint_Panel");
  panels.ShowWindow(WindowID_FriendHint);
  EXPECT_EQ(TakeCallLog(), "close;");
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_FriendHint));
}

TEST_F(WindowsTest, ANotificationReachesTheWindowsThatWereOpenWhenItWasSent) {
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Friend);
  TakeCallLog();
  // The window of mails gets it first, and closes that of friends. This one then closes the window of mails.
  CUIFrame::SendNotification(N::Mail::ReadMail);
  EXPECT_EQ(TakeCallLog(), "close;mail ReadMail;friends ReadMail;");
  CUIFrame::SendNotification(N::Mail::ReadMail);
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(WindowsTest, AWindowGetsTheNextNotificationAfterOneWithAWrongValue) {
  panels.ShowWindow(WindowID_Mail);
  TakeCallLog();
  CUIFrame::SendNotification(N::Mail::delMail, 7);  // the window expects a text
  EXPECT_THAT(TakeFailures(), ElementsAre(HasSubstr("Mail_Control DelMail: ")));
  CUIFrame::SendNotification(N::Mail::delMail, "gone");
  CUIFrame::SendNotification(PUB_NOTIFICATION);  // for all windows
  EXPECT_THAT(hand.ReadScreen(), Contains("gone"));
  EXPECT_EQ(TakeCallLog(), "mail DelMail;mail PUB_NOTIFICATION;");
}

namespace {

// Shows how often it was filled.
struct Filled_Panel : CPanelBase {
  Child<Text> times{this, "times"};
  static inline int fillCount = 0;
  void OnFill() override { times->text = std::to_string(++fillCount); }
};

struct FillTest : WindowsTest {
  FillTest() {
    windows.Add<Filled_Panel>("TopUp_Control", "Shop/TopUp_Panel", {N::Mail::ReadMail});
    Filled_Panel::fillCount = 0;
  }
};

}  // namespace

TEST_F(FillTest, FillsAWindowOnceAFrameHoweverManyNotificationsCome) {
  const auto readAfterFrame = [&] {  // the number of times that the window was filled
    RunFrame(0.02);
    return hand.ReadScreen();
  };
  panels.ShowWindow(WindowID_TopUp);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());  // is filled at the end of the frame
  EXPECT_THAT(readAfterFrame(), ElementsAre("1"));
  CUIFrame::SendNotification(N::Mail::ReadMail);
  CUIFrame::SendNotification(PUB_LANGUAGE_UPDATE);  // all windows get this one
  EXPECT_THAT(readAfterFrame(), ElementsAre("2"));
  CUIFrame::SendNotification(N::Mail::delMail);  // the window isn't registered for this one
  EXPECT_THAT(readAfterFrame(), ElementsAre("2"));
  panels.CloseWindow(WindowID_TopUp);
  panels.ShowWindow(WindowID_TopUp);
  EXPECT_THAT(readAfterFrame(), ElementsAre("3"));
}

TEST_F(FillTest, FillsAHiddenWindowWhenItIsShownAgain) {
  panels.ShowWindow(WindowID_TopUp);
  RunFrame(0.02);
  const Weak<Node> window = CUIFrame::Instance().GetControl("TopUp_Control")->ViewObj;
  CUIFrame::SendNotification(N::Mail::ReadMail);
  window->SetActive(false);
  RunFrame(0.02);
  EXPECT_EQ(Filled_Panel::fillCount, 1);
  window->SetActive(true);
  RunFrame(0.02);
  EXPECT_EQ(Filled_Panel::fillCount, 2);
}

// Templates may have fields that are always as large as their text.
TEST_F(FillTest, AFieldThatFitsItsTextAlsoFitsTheNextText) {
  Assets::FindTemplate("Prefab/UI/Shop/TopUp_Panel")->Child("offset/times").Add<ContentSizeFitter>();
  std::vector<float> widths;
  for (const int count : {1, 1000, 7}) {
    Filled_Panel::fillCount = count - 1;
    panels.ShowWindow(WindowID_TopUp);
    RunFrame(0.02);
    const Text& times = hand.Find(std::to_string(count)).Require<Text>();
    widths.push_back(times.GetNode().Require<Rectangle>().Size().x);
    EXPECT_EQ(widths.back(), times.PreferredWidth()) << count;
  }
  EXPECT_GT(widths[1], widths[0]);
  EXPECT_EQ(widths[2], widths[0]);
}

TEST_F(WindowsTest, AWindowReceivesEventsOfTheBattleOnlyWhileItIsOpen) {
  struct ListeningPanel : CPanelBase {
    void OnInitialize() override { GetNode().Add<BattleListener>().Subscribe(this, &ListeningPanel::OnTip); }
    void OnTip(const LMEvent_FloatTip& tip) { callLog += tip.TipContent + ";"; }
  };
  windows.Add<ListeningPanel>("StageTitle_Control", "Battle/StageTitle_Panel");
  const auto core = Make<ObjLogicNode>();
  core->AttachNode(X2MBridge::InitStaticInstance());
  const auto post = [&](const char* tip) {
    X2MBridge::Post(LMEvent_FloatTip{.TipContent = tip});
    core->SwapEventQueues();
    core->UpdateEvents();
  };
  post("early");
  panels.ShowWindow(WindowID_StageTitle);
  post("now");
  panels.CloseWindow(WindowID_StageTitle);
  post("late");
  panels.ShowWindow(WindowID_StageTitle);
  post("again");
  EXPECT_EQ(TakeCallLog(), "now;again;");
  X2MBridge::ShutdownStaticInstance();
}

TEST_F(WindowsTest, ABattleAndTheTownCloseEachOthersWindows) {
  panels.ShowWindow(WindowID_Friend);  // also closes the window of mails, while the battle closes both
  panels.ShowWindow(WindowID_Mail);
  for (const PanelType reward : rewardsOfPeople) panels.ShowWindow(reward);  // two of them wait for the first
  panels.ShowCommonPopPanel("", "continue?", {});
  panels.ShowWindow(WindowID_Battle);
  panels.ShowWindow(WindowID_Pause);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("continue?", cancel, ok, "pause", "battle"));
  // Closes the windows of the battle, except WindowID_Battle: that is for both scenes.
  panels.ShowWindow(WindowID_Main);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("continue?", cancel, ok, "battle"));

  // The rewards that the battle has closed don't hold up later ones.
  panels.ShowWindow(WindowID_NpcKnowPanel);
  panels.ShowWindow(WindowID_NpcAwardPanel);
  panels.CloseWindow(WindowID_NpcKnowPanel);
  EXPECT_THAT(hand.ReadScreen(), Contains("award"));
}

TEST_F(WindowsTest, RewardsOfPeopleOpenOneAfterTheOther) {
  for (const PanelType reward : rewardsOfPeople) panels.ShowWindow(reward);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("award"));
  panels.CloseWindow(WindowID_NpcKnowPanel);  // no effect: it still waits
  panels.CloseWindow(WindowID_NpcAwardPanel);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("acquaintance"));
  panels.CloseWindow(WindowID_NpcKnowPanel);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("favour"));
}

TEST_F(WindowsTest, AWindowThatFailsKeepsNoOtherFromOpeningOrClosing) {
  struct FailingPanel : CPanelBase {
    Child<Button> back{this, "back", "back"};  // stays, so that the player can leave the window
    void OnOpen() override { throw Failure("cannot open"); }
    void OnClose() override { throw Failure("cannot close"); }
  };
  windows.Add<FailingPanel>("FriendVisit_Control", "Friend/Visit_Panel");
  panels.ShowWindow(WindowID_FriendVisit);
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_NpcAwardPanel);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("award", deleteButton, noMails, "back"));
  panels.ShowWindow(WindowID_Battle);  // closes the windows of the town
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("battle"));
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_FriendVisit) || panels.IsWindowOpened(WindowID_Mail));
  EXPECT_THAT(TakeFailures(), ElementsAre("FriendVisit_Control: cannot open", "FriendVisit_Control: cannot close"));
}

TEST_F(WindowsTest, DestroysAWindowThatStaysClosed) {
  panels.Init();  // starts the search for windows that stay closed
  const auto exists = [](const char* name) { return Node::Find("UIRoot")->FindChild(name) != nullptr; };
  panels.ShowWindow(WindowID_Mail);
  panels.ShowWindow(WindowID_Friend);
  panels.CloseWindow(WindowID_Mail);
  Time::scale = 0;  // also in a pause. The end of a test resets it
  RunFrame(0);
  // A closed window is kept for 100 s. The window manager looks for older ones every 26 s, so in each of these frames.
  for (int i = 0; i < 3; ++i) RunFrame(27);  // 81 s
  EXPECT_TRUE(exists("Mail_Panel(Clone)"));
  for (int i = 0; i < 2; ++i) RunFrame(27);  // 135 s
  EXPECT_FALSE(exists("Mail_Panel(Clone)"));
  EXPECT_TRUE(exists("Friend_Panel(Clone)"));
  TakeCallLog();
  panels.ShowWindow(WindowID_Mail);
  EXPECT_EQ(TakeCallLog(), "initialize;");
}

TEST_F(WindowsTest, EachQuestionGetsItsOwnAnswer) {
  Ask("lobby lost?");
  const int second = Ask("battle lost?"), third = Ask("update?");
  Ask("kicked out?");
  EXPECT_THAT(hand.ReadScreen(), Contains("lobby lost?"));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("battle lost?")));
  hand.Press(ok);
  EXPECT_THAT(hand.ReadScreen(), Contains("battle lost?"));
  panels.RemoveQuestion(third);   // still waits
  panels.RemoveQuestion(second);  // is on the screen
  EXPECT_THAT(hand.ReadScreen(), Contains("kicked out?"));
  RunFrame(0.5);  // an earlier press would count as a double tap
  hand.Press(cancel);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_CommonPopPanel));
  EXPECT_EQ(TakeCallLog(), "lobby lost? yes;kicked out? no;");
}

// The next question has the same buttons at the same place. It may wait already, or the answer may lead to it.
TEST_F(WindowsTest, ADoubleTapAnswersOneQuestion) {
  Ask("connect again?");
  panels.ShowCommonPopPanel("", "leave the room?", [this] { Ask("really?"); });
  const auto tapTwice = [&] {
    for (int tap = 1; tap <= 2; ++tap) hand.Press(ok);
    RunFrame(0.5);
  };
  tapTwice();
  EXPECT_EQ(TakeCallLog(), "connect again? yes;");
  tapTwice();
  EXPECT_THAT(hand.ReadScreen(), Contains("really?"));
  EXPECT_EQ(TakeCallLog(), "");
  hand.Press(ok);
  EXPECT_EQ(TakeCallLog(), "really? yes;");
}

TEST_F(WindowsTest, ALogoutRemovesTheQuestions) {
  Ask("logged out?");
  ModuleBase::ClearAllData();  // as each logout does
  Ask("new here?");
  EXPECT_THAT(hand.ReadScreen(), Contains("new here?"));
  hand.Press(ok);
  EXPECT_EQ(TakeCallLog(), "new here? yes;");
}

TEST_F(WindowsTest, AQuestionWithoutATextCanBeClosed) {
  panels.ShowWindow(WindowID_CommonPopPanel);  // and not ShowCommonPopPanel(), which sets the text and the callbacks
  hand.Press(ok);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_CommonPopPanel));
}

TEST_F(WindowsTest, AQuestionStaysInFrontOfWindowsThatOpenLater) {
  panels.ShowPopPanelConst("build?", {}, [] { callLog += "built;"; });
  panels.ShowWindow(WindowID_Mail);  // nothing behind a window can be pressed
  TakeCallLog();
  hand.Press(ok);
  EXPECT_EQ(TakeCallLog(), "built;");
}

TEST_F(WindowsTest, ReportsAWindowWithoutAClass) {
  ErrorLog log;
  panels.ShowWindow(WindowID_Shop);
  EXPECT_FALSE(panels.IsWindowOpened(WindowID_Shop));
  panels.CloseWindow(WindowID_Shop);
  panels.CloseWindow(WindowID_Logging);                                         // is not open
  EXPECT_THAT(log.Take(), ElementsAre("找不到指定Control脚本：Shop_Control"));  // "can't find the control"
  EXPECT_THROW(panels.ShowWindow(WindowID_VideoPlay), Failure);                 // isn't in the window table
}

TEST(GamePanelList, FindsRowsByIdAndByControl) {
  EXPECT_EQ(GamePanelList::Row(WindowID_EventNpc).ClassName, std::string("GameEventNpc_Control"));
  EXPECT_EQ(GamePanelList::GetWindowLayerType("CommonPopPanel_Control"), LayerType::eFrontTopMost);
  EXPECT_EQ(GamePanelList::GetWindowLayerType("nobody"), LayerType::eRoot);
  EXPECT_TRUE(GamePanelList::GetWindowPop("Realname_Control"));
}
