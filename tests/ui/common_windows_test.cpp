// The windows that all features use: questions, tips, the loading window. Also buttons.
#include <gmock/gmock.h>

#include "core/config/build.h"
#include "lobby/item_tips/item_tips_module.h"
#include "net/qv_network.h"
#include "platform/engine/input.h"
#include "shell/events/prop_data.h"
#include "support/config.h"
#include "support/ui.h"
#include "ui/texts/float_tips.h"
#include "ui/texts/language_manager.h"
#include "ui/widgets/long_press.h"
#include "ui/windows/loading.h"

using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using enum PanelType;

void RegisterItemTips(Windows& windows);  // of lobby/item_tips, which has no header for it

namespace {

constexpr const char *ok = "确定", *cancel = "取消";  // the buttons of questions

std::string callLog;  // what was called since the last TakeCallLog()
std::string TakeCallLog() { return std::exchange(callLog, ""); }
std::function<void()> MakeLogger(const char* what) {
  return [what] { callLog += std::string(what) + ";"; };
}

class CommonWindowsTest : public UiTest {
 protected:
  CommonWindowsTest() { callLog.clear(); }
  void RunSeconds(double seconds) {
    for (; seconds > 0; seconds -= 0.1) RunFrame(0.1);
  }
};

class ButtonTest : public CommonWindowsTest {
 protected:
  ButtonTest() {
    Node& node = Node::Create("button");
    node.Add<Image>();
    node.Add<Text>().color = {1, 0, 0};
    button = &node.Add<CLongPressBtn>();
    button->onClick = MakeLogger("click");
    button->onDown = MakeLogger("down");
    button->onDisable = MakeLogger("disabled");
  }
  void PutFinger() {
    Input::PointerDown(button->GetNode());
    RunFrame(0.02);
  }
  void MoveFingerTo(Node& target) {
    Input::PointerMove(&target, {});
    RunFrame(0.02);
  }
  void LiftFingerAndWait() {  // until a click would have come
    Input::PointerUp();
    for (int i = 0; i < 3; ++i) RunFrame(0.02);
  }
  Weak<CLongPressBtn> button;
};

}  // namespace

TEST_F(ButtonTest, ClicksTwoFramesAfterTheFingerIsLifted) {
  PutFinger();
  Input::PointerUp();
  RunFrame(0.02);  // the button notices it
  RunFrame(0.02);
  EXPECT_EQ(TakeCallLog(), "down;");
  RunFrame(0.02);
  EXPECT_EQ(TakeCallLog(), "click;");
}

TEST_F(ButtonTest, ClicksOnlyIfTheFingerIsLiftedOverIt) {
  Node& beside = Node::Create("beside");
  PutFinger();
  MoveFingerTo(beside);
  LiftFingerAndWait();
  EXPECT_EQ(TakeCallLog(), "down;");
  PutFinger();
  MoveFingerTo(beside);
  MoveFingerTo(button->GetNode());
  LiftFingerAndWait();
  EXPECT_EQ(TakeCallLog(), "down;click;");
}

TEST_F(ButtonTest, DoesNotClickIfItIsHiddenBeforeTheClick) {
  const auto hideForAMoment = [&] {
    button->GetNode().SetActive(false);
    button->GetNode().SetActive(true);
  };
  PutFinger();
  hideForAMoment();  // before the finger is lifted
  LiftFingerAndWait();
  EXPECT_EQ(TakeCallLog(), "down;");
  PutFinger();
  Input::PointerUp();
  RunFrame(0.02);
  hideForAMoment();
  for (int i = 0; i < 3; ++i) RunFrame(0.02);  // a click would have come by now
  EXPECT_EQ(TakeCallLog(), "down;");
}

TEST_F(ButtonTest, DoesNotClickWhenThePlayerDragsItsList) {
  Node& list = Node::Create("list");
  list.Add<ScrollRect>();
  button->GetNode().SetParent(&list);
  hand.Drag(button->GetNode(), {0, 100});  // the finger is still over the button
  EXPECT_EQ(TakeCallLog(), "down;");
}

TEST_F(ButtonTest, DoesNotClickWithoutTheConnectionThatItNeeds) {
  ASSERT_FALSE(NetWorkMgr::IsConnected());
  for (const bool needsConnection : {true, false}) {
    button->SetDepondNet(needsConnection);
    hand.Press(button->GetNode());
    EXPECT_EQ(TakeCallLog(), needsConnection ? "down;" : "down;click;");
  }
}

TEST_F(ButtonTest, IsGreyAndReportsAPressWhileDisabled) {
  const Node& node = button->GetNode();
  constexpr Color white;  // of the text on the grey image
  ASSERT_TRUE(CButtonVok::GrayMaterial());
  button->SetEnable(false);
  EXPECT_EQ(node.Require<Image>().material, CButtonVok::GrayMaterial());
  EXPECT_EQ(node.Require<Text>().color, white);
  hand.Press(button->GetNode());
  EXPECT_EQ(TakeCallLog(), "down;disabled;");
  button->SetEnable(true);
  EXPECT_FALSE(node.Require<Image>().material);
  EXPECT_EQ(node.Require<Text>().color, (Color{1, 0, 0}));
}

TEST_F(ButtonTest, HasTheAnimationOfItsType) {
  EXPECT_EQ(button->GetNode().Require<Animator>().Controller()->path, "ButtonPlayCtrlRunTime_ButtonCtrl_Scale");
}

TEST_F(ButtonTest, ReportsALongPressOnce) {
  button->onLongPressing = MakeLogger("long");
  button->onLongPressUp = MakeLogger("long up");
  constexpr int framesOfShortPress = 2, framesOfLongPress = 10;  // of 0.02 s. A press is long after 0.1 s
  hand.Hold(button->GetNode(), framesOfShortPress);
  EXPECT_EQ(TakeCallLog(), "down;click;");
  hand.Hold(button->GetNode(), framesOfLongPress);
  EXPECT_EQ(TakeCallLog(), "down;long;long up;click;");  // also clicks, but no button of the game does both
}

// A LongPressListener counts a press as long from the first frame on.
TEST_F(ButtonTest, AListenerReportsALongPressInEachFrame) {
  using enum InputUIEventType;
  std::vector<InputUIEventType> reports;
  LongPressListener& listener = Node::Create("listener").Add<LongPressListener>();
  const auto subscription = listener.OnLongPress.Subscribe([&](InputUIEventType type) { reports.push_back(type); });
  RunFrame(0.02);                    // the engine's first frame takes no time
  hand.Hold(listener.GetNode(), 2);  // 2 frames after the one in which the finger comes
  EXPECT_THAT(reports, ElementsAre(PressDown, LongPress, LongPress, LongPress, PressUp));
}

TEST_F(CommonWindowsTest, ShowsTipsOneAfterTheOtherAlsoInTheNextScene) {
  for (const char* const text : {"full", "full", "poor"}) FloatTipsManager::Show(text);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("full"));
  Scenes::Add("other", [] {});
  Node::Find("PanelTop")->KeepAcrossScenes();  // as the client does
  Scenes::Load("other");
  RunSeconds(3.5);                                      // a tip is shown for 3 s, and then takes 0.3 s to vanish
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("poor"));  // the second "full" was ignored
  RunSeconds(2.5);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("poor"));  // it is shown for 3 s, too
}

TEST_F(CommonWindowsTest, ShowsAnUrgentTipAtOnceAndBeforeThoseThatWait) {
  FloatTipsManager::Show("old");
  FloatTipsManager::Show("next");
  constexpr float oneSecond = 1;
  FloatTipsManager::ShowImmediately("title", "text", oneSecond);
  RunSeconds(0.6);  // "old" takes 0.3 s to vanish
  EXPECT_THAT(hand.ReadScreen(), testing::UnorderedElementsAre("title", "text"));
  RunSeconds(1);  // the urgent tip has vanished, too
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("next"));
  RunSeconds(2);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("next"));  // only "old" had to vanish early
}

TEST_F(CommonWindowsTest, RemovesTheVisibleTipOrAllOfThem) {
  for (const char* const text : {"visible", "next", "never"}) FloatTipsManager::Show(text);
  FloatTipsManager::Destroy();  // the visible one
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("next"));
  FloatTipsManager::Clear();  // also those that wait
  RunSeconds(1);              // "never" would have appeared by now
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  FloatTipsManager::Show("again");
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("again"));
}

TEST_F(CommonWindowsTest, AsksAboutPricesOneAfterTheOther) {
  LoadConfig(R"([Item]
iID sName
7   wood
8   stone
)");
  constexpr int wood = 7, stone = 8;
  panels.ShowPopPanelConst("build?", {{.Numebr = 2, .IiD = wood}, {.Numebr = 3, .IiD = stone}}, MakeLogger("built"));
  panels.ShowPopPanelConst("paint?", {{.Numebr = 1, .IiD = stone}}, MakeLogger("painted"), MakeLogger("not painted"));
  // The player has 0 of the 2 pieces of wood, and 0 of the 3 stones. The window doesn't check whether he can pay.
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"build?", "wood", "0/2", "stone", "0/3"}));
  hand.Press(ok);
  EXPECT_EQ(TakeCallLog(), "built;");
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"paint?", "stone", "0/1"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("wood")));
  RunFrame(0.5);  // an earlier press would count as a double tap
  hand.Press(cancel);
  EXPECT_EQ(TakeCallLog(), "not painted;");
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

namespace {

// The window is open until CloseLoading() tells that the scene is ready, and for 3 s at least.
struct LoadingTest : CommonWindowsTest {
  LoadingTest() {
    // Two tips of 2 s each, the 3 s, and a picture.
    LoadConfig(R"([Global]
iID  sParam1      sParam2 sParam3
2006 "left|right" "2|3"   "loading1"
)");
    panels.ShowWindow(WindowID_Loading);
  }
  bool IsOpen() const { return panels.IsWindowOpened(WindowID_Loading); }
};

}  // namespace

TEST_F(LoadingTest, ShowsTheNextTipEvenInAPause) {
  Time::scale = 0;  // the player left a battle from its pause
  const auto firstTip = hand.ReadScreen();
  EXPECT_THAT(firstTip, ElementsAre(AnyOf("left", "right")));
  RunSeconds(2.5);
  EXPECT_NE(hand.ReadScreen(), firstTip);
}

TEST_F(LoadingTest, StaysThreeSecondsForEachSceneEvenInAPause) {
  Time::scale = 0;
  panels.CloseLoading();
  RunSeconds(2.5);
  EXPECT_TRUE(IsOpen());
  panels.ShowWindow(WindowID_Loading);  // for the next scene
  RunSeconds(2.5);
  panels.CloseLoading();
  EXPECT_TRUE(IsOpen());
  RunSeconds(1);
  EXPECT_FALSE(IsOpen());
}

TEST_F(LoadingTest, ClosesAtOnceWhenASlowSceneIsReady) {
  RunSeconds(3.5);
  EXPECT_TRUE(IsOpen());
  panels.CloseLoading();
  EXPECT_FALSE(IsOpen());
}

TEST_F(CommonWindowsTest, StartsInEnglishOnAChineseDeviceOutsideChina) {
  ASSERT_FALSE(Build::IsChinaVer);
  for (const auto& [deviceLanguage, prefix] : {std::pair{"Spanish", "sES"}, {"ChineseSimplified", "sEN"}}) {
    Build::systemLanguage = deviceLanguage;
    LanguageManager::DestroyInstance();  // a new start of the client
    EXPECT_EQ(LanguageManager::getLanguagePrefix(), prefix) << deviceLanguage;
  }
}

TEST_F(CommonWindowsTest, ChangesTheLanguageIfItIsKnown) {
  LanguageManager& language = LanguageManager::Instance();
  language.ChangeLanguage("PT_BR");
  EXPECT_EQ(language.CurrentLanguage, "Portuguese");
  EXPECT_EQ(LanguageManager::getLanguagePrefix(), "sPT");
  language.ChangeLanguage("XX");  // no such language
  EXPECT_EQ(language.GetLanguageString(), "PT_BR");
}

TEST_F(CommonWindowsTest, AnOpenItemTipShowsNewContentUntilItsIconIsGone) {
  Windows windows;
  RegisterItemTips(windows);
  constexpr int item = 5;
  constexpr float offsetX = 1, offsetY = 2, newOffsetX = 3, newOffsetY = 4;
  LoadConfig("[Item]\niID sName\n5 bread\n");
  Node& slot = Node::Create("slot", Node::Find("UIRoot"));
  slot.Add<Rectangle>();
  ItemTips_Module::ShowItemTipInternal(item, &slot, offsetX, offsetY, ItemTipType::Item, "more");
  RunFrame(0.02);
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"bread", "more"}));
  ItemTips_Module::ShowItemTipCustom(&slot, newOffsetX, newOffsetY, "name", "content");
  RunFrame(0.02);
  EXPECT_THAT(hand.ReadScreen(), testing::UnorderedElementsAre("name", "content"));
  const auto& tip = ItemTips_Module::GetModule().GetModuleData();
  EXPECT_EQ(tip.offsetX, newOffsetX);
  EXPECT_EQ(tip.offsetY, newOffsetY);
  EXPECT_EQ(tip.itemID, item);  // a tip with texts of its own doesn't use this

  slot.Destroy();
  LanguageManager::Instance().ChangeLanguage("EN");  // fills each open window again
  RunFrame(0.02);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}
