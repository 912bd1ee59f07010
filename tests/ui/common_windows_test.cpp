// The windows that all features use: questions, tips, the loading window. Also buttons.
#include <gmock/gmock.h>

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

namespace {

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
  Weak<CLongPressBtn> button;
};

}  // namespace

TEST_F(ButtonTest, ClicksTwoFramesAfterTheFingerLeavesTheScreenOverIt) {
  Node& node = button->GetNode();
  Node& beside = Node::Create("beside");
  const auto put = [&] {
    Input::PointerDown(node);
    RunFrame(0.02);
  };
  const auto moveTo = [&](Node& target, float x) {
    Input::PointerMove(&target, {x, 0});
    RunFrame(0.02);
  };
  const auto lift = [&] {
    Input::PointerUp();
    RunFrame(0.02);
    RunFrame(0.02);
    EXPECT_EQ(callLog.find("click"), callLog.npos);
    RunFrame(0.02);
  };
  put();
  lift();
  EXPECT_EQ(TakeCallLog(), "down;click;");
  put();
  moveTo(beside, 20);
  lift();
  EXPECT_EQ(TakeCallLog(), "down;");
  put();
  moveTo(beside, 20);
  moveTo(node, 0);
  lift();
  EXPECT_EQ(TakeCallLog(), "down;click;");

  put();  // no click if the button is hidden under the finger, or between release and click
  node.SetActive(false);
  node.SetActive(true);
  lift();
  put();
  Input::PointerUp();
  RunFrame(0.02);
  node.SetActive(false);
  node.SetActive(true);
  for (int i = 0; i < 3; ++i) RunFrame(0.02);
  EXPECT_EQ(TakeCallLog(), "down;down;");
}

TEST_F(ButtonTest, IsGreyAndReportsAPressWhileDisabled) {
  const Node& node = button->GetNode();
  button->SetEnable(false);
  EXPECT_EQ(node.Require<Image>().material, CButtonVok::GrayMaterial());
  EXPECT_EQ(node.Require<Text>().color, Color());
  hand.Press(button->GetNode());
  EXPECT_EQ(TakeCallLog(), "down;disabled;");
  button->SetEnable(true);
  EXPECT_FALSE(node.Require<Image>().material);
  EXPECT_EQ(node.Require<Text>().color, (Color{1, 0, 0}));
  EXPECT_EQ(node.Require<Animator>().Controller()->path, "ButtonPlayCtrlRunTime_ButtonCtrl_Scale");
}

TEST_F(ButtonTest, ReportsALongPressOnce) {
  button->onClick = nullptr;
  button->onLongPressing = MakeLogger("long");
  button->onLongPressUp = MakeLogger("long up");
  hand.Hold(button->GetNode(), 2);
  EXPECT_EQ(TakeCallLog(), "down;");
  hand.Hold(button->GetNode(), 10);
  EXPECT_EQ(TakeCallLog(), "down;long;long up;");

  LongPressListener& listener = Node::Create("listener").Add<LongPressListener>();
  const auto hears = listener.OnLongPress.Subscribe([](auto type) { callLog += std::to_string(int(type)); });
  hand.Hold(listener.GetNode(), 2);
  EXPECT_EQ(TakeCallLog(), "35554");  // PressDown, LongPress in each frame, PressUp
}

TEST_F(CommonWindowsTest, ShowsTipsOneAfterTheOther) {
  for (const char* const text : {"full", "full", "poor", "late"}) FloatTipsManager::Show(text);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("full"));
  Scenes::Add("other", [] {});
  Node::Find("PanelTop")->KeepAcrossScenes();
  Scenes::Load("other");
  RunSeconds(3.5);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("poor"));
  FloatTipsManager::Destroy();  // as a pause does
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("late"));
  FloatTipsManager::ShowImmediately("now", "and here", 1);
  FloatTipsManager::Show("last");
  RunSeconds(0.6);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("and here", "now"));
  RunSeconds(1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("last"));
  FloatTipsManager::Show("never");
  FloatTipsManager::Clear();
  RunSeconds(1);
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
  panels.ShowPopPanelConst("build?", {{.Numebr = 2, .IiD = 7}, {.Numebr = 3, .IiD = 8}}, MakeLogger("built"));
  panels.ShowPopPanelConst("paint?", {{.Numebr = 1, .IiD = 8}}, MakeLogger("painted"), MakeLogger("not painted"));
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"build?", "wood", "0/2", "stone", "0/3"}));
  hand.Press("确定");
  EXPECT_EQ(TakeCallLog(), "built;");
  EXPECT_THAT(hand.ReadScreen(), testing::IsSupersetOf({"paint?", "stone", "0/1"}));
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("wood")));
  hand.Press("取消");
  EXPECT_EQ(TakeCallLog(), "not painted;");
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST_F(CommonWindowsTest, TheLoadingWindowClosesAfterItsShortestTimeEvenInAPause) {
  LoadConfig(R"([Global]
iID  sParam1      sParam2 sParam3
2006 "left|right" "2|3"   "loading1"
)");
  const auto isOpen = [&] { return panels.IsWindowOpened(WindowID_Loading); };
  panels.ShowWindow(WindowID_Loading);
  const auto first = hand.ReadScreen();
  EXPECT_THAT(first, ElementsAre(AnyOf("left", "right")));
  panels.CloseLoading();
  Time::scale = 0;  // the player left a battle from its pause
  RunSeconds(2.5);
  EXPECT_NE(hand.ReadScreen(), first);
  panels.ShowWindow(WindowID_Loading);  // the next change of scene
  RunSeconds(2.5);
  panels.CloseLoading();
  EXPECT_TRUE(isOpen());
  RunSeconds(1);
  EXPECT_FALSE(isOpen());
  panels.ShowWindow(WindowID_Loading);
  RunSeconds(3.5);
  EXPECT_TRUE(isOpen());
  panels.CloseLoading();
  EXPECT_FALSE(isOpen());
  Time::scale = 1;
}

TEST_F(CommonWindowsTest, TakesTheLanguageOfTheDeviceAndKeepsChineseForChina) {
  LanguageManager::DestroyInstance();
  EXPECT_EQ(LanguageManager::getLanguagePrefix(), "sEN");  // outside China, a Chinese device gets English
  LanguageManager& language = LanguageManager::Instance();
  language.ChangeLanguage("PT_BR");
  EXPECT_EQ(language.CurrentLanguage, "Portuguese");
  EXPECT_EQ(LanguageManager::getLanguagePrefix(), "sPT");
  language.ChangeLanguage("XX");
  EXPECT_EQ(language.GetLanguageString(), "PT_BR");
}
