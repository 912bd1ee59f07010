// The parts of windows, except for what common_windows_test.cpp and texts_test.cpp have. Also effects that change their
// objects.
#include <gmock/gmock.h>

#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "core/framework/game_updater.h"
#include "platform/engine/input.h"
#include "support/config.h"
#include "support/ui.h"
#include "ui/texts/dirty_text_filter.h"
#include "ui/texts/random_nick_name.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/custom_curve.h"
#include "ui/widgets/progress.h"
#include "ui/widgets/screen_adapter.h"
#include "ui/widgets/time_left.h"
#include "ui/widgets/ui_helpers.h"
#include "ui/windows/exceptions.h"
#include "view/effects.h"
#include "view/hud/text_tips.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace {

class WidgetsTest : public UiTest {
 protected:
  WidgetsTest() { RunFrame(0); }  // the clock starts
  void RunSeconds(double seconds, double step = 0.01) {
    for (; seconds > step / 2; seconds -= step) RunFrame(step);
  }
  Node& screen = *Node::Find("UIRoot");
};

}  // namespace

TEST_F(WidgetsTest, ACountdownGoesOnWhileItIsHiddenAndInAPause) {
  CountdownText& left = Node::Create("left", &screen).Add<CountdownText>();
  left.CountDownTo(Time::RealNow() + 10, [](int seconds) { return std::to_string(seconds); });
  Time::scale = 0;  // a pause
  RunSeconds(1.5, 0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("9"));  // 8.5 s are left, rounded up
  left.GetNode().SetActive(false);
  RunSeconds(6, 0.1);
  left.GetNode().SetActive(true);
  RunFrame(0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("3"));
  RunSeconds(3, 0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("0"));
}

// A window starts its countdown again each time that it is filled.
TEST_F(WidgetsTest, ACountdownReportsTheSameEndOnlyOnceUnlessItWasStopped) {
  CountdownText& left = Node::Create("left", &screen).Add<CountdownText>();
  int endCalls = 0;
  const auto countDown = [&, end = Time::RealNow() + 1] {
    left.CountDownTo(
        end, [](int) { return ""; }, [&] { ++endCalls; });
    RunSeconds(2, 0.1);
  };
  for (int i = 0; i < 2; ++i) countDown();
  EXPECT_EQ(endCalls, 1);
  left.Stop();
  countDown();
  EXPECT_EQ(endCalls, 2);
}

// The file of forbidden words has one in each line. If a short word comes first, it hides its letters, and a longer one
// around it isn't found any more.
TEST_F(WidgetsTest, HidesForbiddenWordsInTheOrderOfTheList) {
  const auto filter = [](const char* list, const char* text) {
    Assets::AddFile("DirtyText/DirtyTextFilter", std::string(list));
    DirtyTextFilter::Init();
    bool hasForbiddenWord = true;
    const std::string shown = DirtyTextFilter::FilterText(text, hasForbiddenWord);
    return shown + (hasForbiddenWord ? " hit" : "");
  };
  EXPECT_EQ(filter("abc\r\nbc\r\n", "xabcx"), "x***x hit");
  EXPECT_EQ(filter("bc\nabc", "xabcx"), "xa**x hit");
  EXPECT_EQ(filter("ab", "abab AB"), "**** AB hit");
  EXPECT_EQ(filter("外挂", "卖外挂吗"), "卖**吗 hit");  // a star for each character
  EXPECT_EQ(filter("\n\r\n", "fine"), "fine");

  // --- without a list, each text stays as it is. That is logged once
  Assets::ClearAddedFiles();
  const std::string root = Assets::Root();
  Assets::SetRoot("/nowhere");
  ErrorLog log;
  bool hasForbiddenWord = true;
  for (const char* const typed : {"a", "ab"}) EXPECT_EQ(DirtyTextFilter::FilterText(typed, hasForbiddenWord), typed);
  EXPECT_THAT(log.Take(), ElementsAre("LoadRes error path: DirtyText/DirtyTextFilter"));
  Assets::SetRoot(root);
}

// Windows open a RaycastImage over their buttons when they ask the player something.
TEST_F(WidgetsTest, UnderAnOpenConfirmationNothingCanBePressed) {
  struct Panel : Component {
    Child<RaycastImage> confirm{this, "confirm"};
    Child<Button> yes{this, "confirm/yes", "yes"}, remove{this, "remove", "delete"};
  };
  Panel& panel = Node::Create("panel", &screen).Add<Panel>();
  int deletions = 0;
  panel.remove->onClick = [&] { panel.confirm->GetNode().SetActive(true); };  // "are you sure?"
  panel.yes->onClick = [&] {
    ++deletions;
    panel.confirm->GetNode().SetActive(false);
  };
  panel.confirm->GetNode().SetActive(false);
  hand.Press("delete");
  EXPECT_THROW(hand.Press("delete"), Failure);  // lies behind the confirmation
  hand.Press("yes");
  hand.Press("delete");
  EXPECT_EQ(deletions, 1);
  hand.Press("yes");

  // The confirmation opens while the finger is on the other button. Lifting the finger is then no click.
  hand.PutFinger(panel.remove->GetNode());
  panel.confirm->GetNode().SetActive(true);
  panel.remove->onClick = [&] { ++deletions; };
  hand.LiftFinger();
  EXPECT_EQ(deletions, 2);
}

TEST_F(WidgetsTest, AButtonDoesNotClickIfSomethingCoversItBeforeTheClick) {
  struct Panel : Component {
    Child<CButtonVok> sell{this, "sell", "sell"};
    Child<RaycastImage> confirm{this, "confirm"};
  };
  Panel& panel = Node::Create("panel", &screen).Add<Panel>();
  int sold = 0;
  panel.sell->onClick = [&] { ++sold; };
  panel.confirm->GetNode().SetActive(false);
  for (const bool isCovered : {false, true}) {  // the second press sells nothing
    hand.PutFinger(panel.sell->GetNode());
    Input::PointerUp();
    RunFrame(0.01);
    panel.confirm->GetNode().SetActive(isCovered);
    for (int i = 0; i < 3; ++i) RunFrame(0.01);  // the click comes two frames after the finger was lifted
    EXPECT_EQ(sold, 1);
  }
}

// The names look random, and yet follow this rule.
TEST(RandomNickNameMgr, TheLastLetterDecidesTheCaseOfTheNext) {
  for (int i = 0; i < 200; ++i) {
    const std::string name = RandomNickNameMgr::GetRandomName(8);
    EXPECT_THAT(name, MatchesRegex("[A-Ya-y]{8}"));  // Z and z are never drawn
    for (std::size_t k = 0; k < name.size(); ++k) {
      const bool isUpperCase = name[k] <= 'Z';
      // The first letter is in upper case, and so is each one after a letter whose ASCII code is a multiple of 3.
      EXPECT_EQ(isUpperCase, k == 0 || name[k - 1] % 3 == 0) << name;
    }
  }
}

// A window for testers.
TEST_F(WidgetsTest, TheExceptionWindowSavesAllCallStacks) {
  Log_Module& failures = Log_Module::GetModule();
  failures.ApplicationOnLogMessageReceived("", "at Town", Log_Module::LogType::Exception);
  failures.ApplicationOnLogMessageReceived("", "at Shop", Log_Module::LogType::Error);
  EXPECT_THAT(hand.ReadScreen(), Contains("at Town"));
  failures.ShowException("at Farm");
  constexpr const char *save = "保存", *back = "返回";
  hand.Press(save);
  hand.Press(back);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  panels.ShowWindow(PanelType::WindowID_Log_Panel);
  EXPECT_THAT(hand.ReadScreen(), Contains("at Farm"));
  // The error "at Shop" is missing, since it is no exception.
  const std::string separator(57, '-');
  EXPECT_EQ(FileUtil::FsReadAllText(FrameApplication::DataPath() + "/ExceptionLog.txt"),
            "at Town\n" + separator + "\nat Farm\n" + separator + "\n");
}

TEST_F(WidgetsTest, AutoScaleLetsAnObjectGrowForASecond) {
  Node& node = Node::Create("effect");
  node.Add<AutoScale>();
  std::vector<float> sizes;
  for (int i = 0; i < 4; ++i) {
    RunFrame(0.4);
    sizes.push_back(node.local.scale.x);
  }
  EXPECT_THAT(sizes, ElementsAre(testing::FloatEq(0.4f), testing::FloatEq(0.8f), 1, 1));
}

TEST_F(WidgetsTest, AutoRotateTurnsAnObjectFasterAndFaster) {
  AutoRotate& wheel = Node::Create("wheel").Add<AutoRotate>();
  wheel.AxisType = AutoRotate::y;
  wheel.TotalTime = 1;  // s until the highest speed
  wheel.MaxSpeed = 90;  // degrees a second
  RunSeconds(2, 0.5);
  constexpr double degrees = 22.5 + 45 + 45 + 45;  // in the four frames of 0.5 s
  const Vector3 ahead = wheel.GetNode().local.rotation * Vector3{0, 0, 1};
  EXPECT_NEAR(ahead.x, std::sin(degrees * M_PI / 180), 1e-4);
}

TEST_F(WidgetsTest, AutoReleaseDestroysAnObjectAfterTwoSeconds) {
  const Weak<Node> spark = &Node::Create("spark");
  spark->Add<AutoRelease>();
  RunSeconds(1.9, 0.1);
  EXPECT_TRUE(spark);
  RunSeconds(0.2, 0.1);
  EXPECT_FALSE(spark);
}

TEST_F(WidgetsTest, AutoDeactiveHidesAnObjectAfterItsTimeButNotInAPause) {
  Node& bullet = Node::Create("bullet");
  bullet.Add<AutoDeactive>().SetDespawnTime(0.5f);
  Time::scale = 0;  // a pause
  RunSeconds(1, 0.1);
  EXPECT_TRUE(bullet.IsActive());
  Time::scale = 1;
  RunSeconds(0.6, 0.1);
  EXPECT_FALSE(bullet.IsActive());
}

TEST_F(WidgetsTest, TheTimeUntilAnObjectIsDestroyedStartsAgainWhenItIsShown) {
  const Weak<Node> bullet = &Node::Create("bullet");
  bullet->Add<AutoRelease>();                        // would destroy it after 2 s
  bullet->Add<AutoDeactive>().SetDespawnTime(0.5f);  // hides it before
  RunSeconds(1.9, 0.1);
  bullet->SetActive(true);
  EXPECT_TRUE(bullet);
  RunSeconds(2.2, 0.1);
  bullet->SetActive(true);
  RunSeconds(0.4, 0.1);
  EXPECT_TRUE(bullet);
}

TEST_F(WidgetsTest, AShiningEffectPulsesAndFadesAway) {
  Node& node = Node::Create("effect");
  MeshRenderer& renderer = node.Add<MeshRenderer>();
  renderer.OwnMaterial().properties["_TintColor"] = Color{1, 0, 0, 1};
  RenderShine& shine = node.Add<RenderShine>();
  const auto alpha = [&] { return std::get<Color>(renderer.sharedMaterial->properties["_TintColor"]).a * 255; };
  // The opacity rises from 60 to 255 in 1 s.
  constexpr double highest = 255, halfWay = (60 + highest) / 2;
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), halfWay, 0.1);
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), highest, 0.1);
  const Weak<Node> effect = &node;
  shine.FadeOut();
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), halfWay, 0.1);
  RunFrame(0.6);
  EXPECT_FALSE(effect);
}

TEST_F(WidgetsTest, ATipVanishesWithItsTargetOrAfterItsTime) {
  Assets::AddTemplate<TextTips>("Prefab/UI/TextTips");
  Node& target = Node::Create("fruit");
  const auto show = [&] {
    Node& tip = Assets::FindTemplate("Prefab/UI/TextTips")->Clone(&screen);
    tip.Require<TextTips>().SetText(&target, "too little gold");
  };
  show();
  RunSeconds(1.9, 0.1);  // of the 2 s that a tip is shown
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("too little gold"));
  RunSeconds(0.2, 0.1);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  show();
  RunFrame(0.1);
  target.Destroy();
  RunFrame(0.1);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST_F(WidgetsTest, ABackgroundReachesUnderTheNotch) {
  screen.Add<CanvasScaler>();
  Node &window = Node::Create("window", &screen), &back = Node::Create("back", &window);
  Rectangle &inner = window.Add<Rectangle>(), &outer = back.Add<Rectangle>();
  for (Rectangle* const place : {&inner, &outer}) TransformExtension::AnchorToCorners(*place);
  SpecialScreenAdapter::initScreenConfig();  // loads the notches of all known types of screens
  window.Add<SafeAreaRootAdapter>();
  back.Add<ScreenBgScaler>();
  constexpr float notch = 61;                 // of an iPhone10,6, on each side. In units of the layout
  constexpr float byWidth = 0, byHeight = 1;  // what the size of windows depends on
  const float screenWidth = screen.Require<Rectangle>().Size().x;
  EXPECT_EQ(inner.Size().x, screenWidth);
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::GetScreenTypeOf("iPhone10,6"));
  EXPECT_EQ(inner.Size().x, screenWidth - 2 * notch);
  EXPECT_EQ(outer.Size().x, screenWidth);
  EXPECT_EQ(screen.Require<CanvasScaler>().matchWidthOrHeight, byHeight);
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::Normal);
  EXPECT_EQ(inner.Size().x, screenWidth);
  EXPECT_EQ(outer.Size().x, screenWidth);
  EXPECT_EQ(screen.Require<CanvasScaler>().matchWidthOrHeight, byWidth);
}

TEST_F(WidgetsTest, TheFirstWindowAlsoLeavesTheNotchFree) {
  struct Listener : SpecialScreenAdapter {
    void ProcessSpecialScreen(SpecialScreenType, SafeArea area) override { left = area.left; }
    int left = 0;
  };
  constexpr int notch = 5;  // for this test, the normal screen gets one, too
  SpecialScreenAdapter::initConfig(SpecialScreenAdapter::Normal, notch, notch);
  // As at the start of the client. The device then tells the type, and here it is Normal.
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::Unknow);
  EXPECT_EQ(Node::Create("first", &screen).Add<Listener>().left, notch);
  SpecialScreenAdapter::initConfig(SpecialScreenAdapter::Normal, 0, 0);
}

// A mask tells where the player presses, on any button or tip.
TEST_F(WidgetsTest, AMaskLetsPressesThroughAndReportsThem) {
  Node& button = Node::Create("button", &screen);
  int clicks = 0, reports = 0;
  button.Add<Button>().onClick = [&] { ++clicks; };
  Node& mask = Node::Create("mask", &screen);
  mask.Add<MaskFiltersUI>().CallBack = [&](Vector2) { ++reports; };
  hand.Press(button);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(reports, 1);
  Node& tip = Node::Create("tip", &screen);
  hand.Press(tip);  // in front of the mask
  EXPECT_EQ(reports, 2);
  mask.SetActive(false);
  hand.Press(tip);
  EXPECT_EQ(reports, 2);
}

TEST_F(WidgetsTest, AListHasTheColumnsOfItsWindowOrElseOfItsTemplate) {
  struct Columns {
    int ofTemplate = 0, ofWindow = 0;  // 0: not set
    int result;
  };
  for (const auto& [ofTemplate, ofWindow, result] : {Columns{.result = 10},  // the default
                                                     {.ofTemplate = 1, .result = 1},
                                                     {.ofTemplate = 3, .result = 3},
                                                     {.ofTemplate = 3, .ofWindow = 6, .result = 6},
                                                     {.ofWindow = 1, .result = 1}}) {
    Node& list = Node::Create("list", &screen);
    list.Add<Rectangle>();
    list.Add<LayoutGroup>().columns = ofTemplate;
    for (int i = 0; i < 12; ++i) Node::Create("cell", &list).Add<Rectangle>();
    ofWindow > 0 ? UseGridLayout(list, ofWindow) : UseGridLayout(list);
    RunFrame(0);
    const auto isInFirstRow = [&](const auto& cell) {
      return cell->local.position.y == list.Children()[0]->local.position.y;
    };
    EXPECT_EQ(std::ranges::count_if(list.Children(), isInFirstRow), result) << ofTemplate << " " << ofWindow;
  }
}

TEST_F(WidgetsTest, ABarShowsItsCountAndTheHighestOne) {
  ProgressLabelEvent& bar = Node::Create("bar", &screen).Add<ProgressLabelEvent>();
  bar.SetCurrent(15);
  EXPECT_EQ(bar.Value(), 1);  // full
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("15/10"));
  bar.SetMax(0);  // is ignored
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("15/10"));
}

TEST_F(WidgetsTest, ABarCountsUp) {
  ProgressLabelEvent& bar = Node::Create("bar", &screen).Add<ProgressLabelEvent>();
  std::string counts;  // all that were reported, without repetitions
  bar.OnValueChanged = [&](int current, int) {
    if (const std::string count = std::to_string(current); !counts.ends_with(count)) counts += count;
  };
  bar.PlayCount(9, 3);  // to 9 in 3 s; the next call replaces this one
  RunSeconds(0.01);
  bar.PlayCount(5, 3);  // takes 0.75 s: a step takes no longer than 0.15 s, even if there are 3 s
  const Vector3& sizeOfText = screen.Child("bar/Slider/Text").local.scale;
  RunSeconds(0.5);
  EXPECT_GT(sizeOfText.x, 1);  // it is larger while it counts
  RunSeconds(0.2);
  EXPECT_NE(counts, "");
  RunSeconds(0.1);
  EXPECT_THAT(counts, testing::EndsWith("12345"));
  EXPECT_EQ(bar.Value(), 0.5f);  // 5 of 10
  RunSeconds(1);
  EXPECT_EQ(sizeOfText, (Vector3{1, 1, 1}));
}

TEST_F(WidgetsTest, ABarStaysAtItsLastTarget) {
  ProgressLabelEvent& bar = Node::Create("bar", &screen).Add<ProgressLabelEvent>();
  bar.PlayCount(100, 10);  // to 100 in 10 s
  RunSeconds(0.5);
  bar.PlayCount(10, 0.1f);
  RunSeconds(11);  // longer than the replaced animation would take
  EXPECT_EQ(bar.Current(), 10);
}

TEST_F(WidgetsTest, ABarKeepsItsWidthIfItGetsAValueWhileItIsHidden) {
  Node& tab = Node::Create("tab", &screen);
  tab.SetActive(false);
  ProgressEvent& early = Node::Create("early", &tab).Add<ProgressEvent>();
  const Rectangle& fill = early.GetNode().Child("Slider/Fill").Require<Rectangle>();
  const float fullWidth = fill.Size().x;
  ASSERT_GT(fullWidth, 0);
  early.SetValue(0.5f);
  tab.SetActive(true);
  early.SetValue(1);
  EXPECT_EQ(fill.Size().x, fullWidth);
}

TEST_F(WidgetsTest, ABarRunsThroughSeveralLevels) {
  const auto bar = Make<ProgressAnimationControl>();
  std::string steps;  // each new level, and the value at the end
  float shownValue = 0;
  bar->SetUpdate([&](auto& state) {
    if (state.islevelup) steps += "level " + std::to_string(state.currentlevel) + ";";
    if (state.isend) steps += Format("{0} of {1};", std::round(state.currentvalue), state.getcurrentmax());
    shownValue = state.currentvalue;
  });
  const auto play = [&](float add) {
    bar->Play(add);
    RunSeconds(10, 0.05);
    return std::exchange(steps, "");
  };
  // Init() gets the level, the value and what each level needs. The bar shows these values times 100.
  bar->Init(1, 0, {{1, 1.f}, {2, 2.f}, {3, 1.f}});
  EXPECT_EQ(play(1.5f), "level 2;50 of 200;");
  EXPECT_EQ(play(0.1f), "60 of 200;");
  EXPECT_EQ(play(99), "level 3;100 of 100;");  // more than the last level needs
  EXPECT_EQ(play(1), "100 of 100;");

  bar->Init(1, 0, {{1, 1.f}});
  bar->Play(0.4f);
  RunSeconds(0.1);
  EXPECT_LT(shownValue, 40);
  EXPECT_EQ(play(0.2f), "60 of 100;");  // also adds what was not shown yet
  // Level 10 is the highest of the game, also if the list goes on. Its bar is always filled.
  bar->Init(10, 0, {{9, 1.f}, {10, 1.f}, {11, 1.f}});
  EXPECT_EQ(play(0.5f), "100 of 100;");
  bar->Init(7, 0, {});
  EXPECT_EQ(play(1), "0 of -1;");  // -1: the list lacks this level
}

TEST(CustomCurve, IsWrittenAsACellOfATable) {
  const auto curve = Make<CustomCurve>();
  // Each key has a time, a value, and the tangents before and after it.
  curve->curve.keys = {{0, 0, 0, 1.236f}, {1, 0.5f, -2, 0}};
  EXPECT_EQ(curve->ToCell(), "0;0;0;1.24|1;0.5;-2;0");
}

TEST(CustomCurve, GoesFromKeyToKey) {
  const auto curve = Make<CustomCurve>();
  curve->curve.keys = {{0, 0}, {2, 1}};
  EXPECT_EQ(curve->curve.At(1), 0.5f);
  EXPECT_EQ(curve->curve.At(3), 1);  // after the last key, its value stays
}
