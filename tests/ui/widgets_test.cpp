// The parts of windows, except buttons and texts.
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

TEST_F(WidgetsTest, ACountdownGoesOnWhileItIsHidden) {
  CountdownText& left = Node::Create("left", &screen).Add<CountdownText>();
  const double end = Time::RealNow() + 10;
  int ends = 0;
  const auto fill = [&] {
    left.CountDownTo(
        end, [](int seconds) { return std::to_string(seconds); }, [&] { ++ends; });
  };
  fill();
  Time::scale = 0;
  RunSeconds(1.5, 0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("9"));
  left.GetNode().SetActive(false);
  RunSeconds(6, 0.1);
  left.GetNode().SetActive(true);
  RunFrame(0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("3"));
  RunSeconds(3, 0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("0"));
  fill();
  RunSeconds(1, 0.1);
  EXPECT_EQ(ends, 1);
  left.Stop();
  fill();  // after Stop(), the same end counts again
  RunSeconds(1, 0.1);
  EXPECT_EQ(ends, 2);
}

TEST_F(WidgetsTest, HidesForbiddenWordsInTheOrderOfTheList) {
  const auto filter = [](const char* list, const char* text) {
    Assets::AddFile("DirtyText/DirtyTextFilter", std::string(list));
    DirtyTextFilter::Init();
    bool isHit = true;
    const std::string shown = DirtyTextFilter::FilterText(text, isHit);
    return shown + (isHit ? " hit" : "");
  };
  EXPECT_EQ(filter("abc\r\nbc\r\n", "xabcx"), "x***x hit");
  EXPECT_EQ(filter("bc\nabc", "xabcx"), "xa**x hit");
  EXPECT_EQ(filter("ab", "abab AB"), "**** AB hit");
  EXPECT_EQ(filter("外挂", "卖外挂吗"), "卖**吗 hit");
  EXPECT_EQ(filter("\n\r\n", "fine"), "fine");
  Assets::ClearAddedFiles();
  const std::string root = Assets::Root();
  Assets::SetRoot("/nowhere");
  ErrorLog log;
  bool isHit = true;
  for (const char* const typed : {"a", "ab"}) EXPECT_EQ(DirtyTextFilter::FilterText(typed, isHit), typed);
  EXPECT_THAT(log.Take(), ElementsAre("LoadRes error path: DirtyText/DirtyTextFilter"));
  Assets::SetRoot(root);
}

TEST_F(WidgetsTest, UnderAnOpenConfirmationNothingCanBePressed) {
  struct Panel : Component {
    Child<RaycastImage> confirm{this, "confirm"};
    Child<Button> yes{this, "confirm/yes", "是"}, remove{this, "remove", "删除"};
  };
  Panel& panel = Node::Create("panel", &screen).Add<Panel>();
  int removed = 0;
  panel.remove->onClick = [&] { panel.confirm->GetNode().SetActive(true); };
  panel.yes->onClick = [&] {
    ++removed;
    panel.confirm->GetNode().SetActive(false);
  };
  panel.confirm->GetNode().SetActive(false);
  hand.Press("删除");
  EXPECT_THROW(hand.Press("删除"), Failure);
  hand.Press("是");
  hand.Press("删除");
  EXPECT_EQ(removed, 1);
  hand.Press("是");
  hand.PutFinger(panel.remove->GetNode());
  panel.confirm->GetNode().SetActive(true);  // under the finger
  panel.remove->onClick = [&] { ++removed; };
  hand.LiftFinger();
  EXPECT_EQ(removed, 2);
}

TEST_F(WidgetsTest, AButtonDoesNotClickIfSomethingCoversItBeforeTheClick) {
  struct Panel : Component {
    Child<CButtonVok> sell{this, "sell", "出售"};
    Child<RaycastImage> confirm{this, "confirm"};
  };
  Panel& panel = Node::Create("panel", &screen).Add<Panel>();
  int sold = 0;
  panel.sell->onClick = [&] { ++sold; };
  panel.confirm->GetNode().SetActive(false);
  for (const bool opens : {false, true}) {
    hand.PutFinger(panel.sell->GetNode());
    Input::PointerUp();
    RunFrame(0.01);
    panel.confirm->GetNode().SetActive(opens);
    for (int i = 0; i < 3; ++i) RunFrame(0.01);
    EXPECT_EQ(sold, 1);
  }
}

TEST_F(WidgetsTest, ATestCanPressTheButtonInALineWithACertainText) {
  struct Item : Component {
    Child<Text> title{this, "head/title"};
    Child<Button> take{this, "take", "领取"};
  };
  struct List : Component {
    ChildList<Item> items{this, "item"};
    Child<Button> takeAll{this, "takeAll", "领取"};
  };
  List& list = Node::Create("list", &screen).Add<List>();
  std::string taken;
  for (const char* const name : {"木头", "石头", "水"}) {
    Item& line = list.items.Add();
    line.title->text = name;
    line.take->onClick = [&taken, name] { taken += name; };
  }
  hand.Press("领取", "木头");
  hand.Press("领取", "水");
  EXPECT_EQ(taken, "木头水");
  list.items[1].take->GetNode().SetActive(false);
  list.takeAll->GetNode().SetActive(false);
  EXPECT_THROW(hand.Press("领取", "石头"), Failure);  // the buttons of other lines don't count
}

TEST(RandomNickNameMgr, TheLastLetterDecidesTheCaseOfTheNext) {
  for (int i = 0; i < 200; ++i) {
    const std::string name = RandomNickNameMgr::GetRandomName(8);
    EXPECT_THAT(name, MatchesRegex("[A-Ya-y]{8}"));
    for (std::size_t k = 0; k < name.size(); ++k) EXPECT_EQ(name[k] <= 'Z', k == 0 || name[k - 1] % 3 == 0) << name;
  }
}

TEST_F(WidgetsTest, TheExceptionWindowSavesAllCallStacks) {
  Log_Module& failures = Log_Module::GetModule();
  failures.ApplicationOnLogMessageReceived("", "at Town", Log_Module::LogType::Exception);
  failures.ApplicationOnLogMessageReceived("", "at Shop", Log_Module::LogType::Error);
  EXPECT_THAT(hand.ReadScreen(), Contains("at Town"));
  failures.ShowException("at Farm");
  hand.Press("保存");
  hand.Press("返回");
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  panels.ShowWindow(PanelType::WindowID_Log_Panel);
  EXPECT_THAT(hand.ReadScreen(), Contains("at Farm"));
  const std::string line(57, '-');
  EXPECT_EQ(FileUtil::FsReadAllText(FrameApplication::DataPath() + "/ExceptionLog.txt"),
            "at Town\n" + line + "\nat Farm\n" + line + "\n");
}

TEST_F(WidgetsTest, EffectsMoveAndVanishByThemselves) {
  Node& node = Node::Create("effect");
  node.Add<AutoScale>();
  std::vector<float> sizes;
  for (int i = 0; i < 4; ++i) {
    RunFrame(0.4);
    sizes.push_back(node.local.scale.x);
  }
  EXPECT_THAT(sizes, ElementsAre(testing::FloatEq(0.4f), testing::FloatEq(0.8f), 1, 1));

  AutoRotate& wheel = Node::Create("wheel").Add<AutoRotate>();
  wheel.AxisType = AutoRotate::y;
  wheel.TotalTime = 1;
  wheel.MaxSpeed = 90;
  RunSeconds(2, 0.5);  // 22.5 + 45 + 45 + 45
  const Vector3 ahead = wheel.GetNode().local.rotation * Vector3{0, 0, 1};
  EXPECT_NEAR(ahead.x, std::sin(157.5 * M_PI / 180), 1e-4);

  Weak<Node> bullet = &Node::Create("bullet");
  bullet->Add<AutoDeactive>().SetDespawnTime(0.5f);
  Time::scale = 0;
  RunSeconds(1, 0.1);
  EXPECT_TRUE(bullet->IsActive());
  Time::scale = 1;
  RunSeconds(0.6, 0.1);
  EXPECT_FALSE(bullet->IsActive());
  bullet->SetActive(true);
  bullet->Add<AutoRelease>();
  RunSeconds(1.9, 0.1);
  bullet->SetActive(true);  // the time starts again when it is shown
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
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), 157.5, 0.1);
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), 255, 0.1);
  const Weak<Node> effect = &node;
  shine.FadeOut();
  RunFrame(0.5);
  EXPECT_NEAR(alpha(), 157.5, 0.1);
  RunFrame(0.6);
  EXPECT_FALSE(effect);
}

TEST_F(WidgetsTest, ATipVanishesWithItsTargetOrAfterItsTime) {
  Assets::AddTemplate<TextTips>("Prefab/UI/TextTips");
  Node& target = Node::Create("fruit");
  const auto show = [&] {
    Node& tip = Assets::FindTemplate("Prefab/UI/TextTips")->Clone(&screen);
    tip.Require<TextTips>().SetText(&target, "金币数量不足！");
  };
  show();
  RunSeconds(1.9, 0.1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("金币数量不足！"));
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
  SpecialScreenAdapter::initScreenConfig();
  window.Add<SafeAreaRootAdapter>();
  back.Add<ScreenBgScaler>();
  const float whole = screen.Require<Rectangle>().Size().x;
  EXPECT_EQ(inner.Size().x, whole);
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::GetScreenTypeOf("iPhone10,6"));
  EXPECT_EQ(inner.Size().x, whole - 122);
  EXPECT_EQ(outer.Size().x, whole);
  EXPECT_EQ(screen.Require<CanvasScaler>().matchWidthOrHeight, 1);
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::Normal);
  EXPECT_EQ(inner.Size().x, whole);
  EXPECT_EQ(outer.Size().x, whole);
  EXPECT_EQ(screen.Require<CanvasScaler>().matchWidthOrHeight, 0);
}

TEST_F(WidgetsTest, TheFirstWindowAlsoLeavesTheNotchFree) {
  struct Listener : SpecialScreenAdapter {
    void ProcessSpecialScreen(SpecialScreenType, SafeArea area) override { left = area.left; }
    int left = 0;
  };
  SpecialScreenAdapter::initConfig(SpecialScreenAdapter::Normal, 5, 5);
  SpecialScreenAdapter::SetScreenType(SpecialScreenAdapter::Unknow);
  EXPECT_EQ(Node::Create("first", &screen).Add<Listener>().left, 5);
  SpecialScreenAdapter::initConfig(SpecialScreenAdapter::Normal, 0, 0);
}

TEST_F(WidgetsTest, AMaskLetsPressesThroughAndReportsThem) {
  Node& button = Node::Create("button", &screen);
  int pressed = 0, hidden = 0;
  button.Add<Button>().onClick = [&] { ++pressed; };
  Node& mask = Node::Create("mask", &screen);
  mask.Add<MaskFiltersUI>().CallBack = [&](Vector2) { ++hidden; };
  hand.Press(button);
  EXPECT_EQ(pressed, 1);
  EXPECT_EQ(hidden, 1);
  Node& tip = Node::Create("tip", &screen);
  hand.Press(tip);  // in front of the mask
  EXPECT_EQ(hidden, 2);
  mask.SetActive(false);
  hand.Press(tip);
  EXPECT_EQ(hidden, 2);
}

TEST_F(WidgetsTest, AListHasTheColumnsOfItsWindowOrElseOfItsTemplate) {
  // Columns of the template (art) and of the window; 0: not set. Without both, a row has 10 cells.
  const struct { int art, window, seen; } cases[] = {{0, 0, 10}, {1, 0, 1}, {3, 0, 3}, {3, 6, 6}, {0, 1, 1}};
  for (const auto& [art, window, seen] : cases) {
    Node& list = Node::Create("list", &screen);
    list.Add<Rectangle>();
    list.Add<LayoutGroup>().columns = art;
    for (int i = 0; i < 12; ++i) Node::Create("cell", &list).Add<Rectangle>();
    window > 0 ? UseGridLayout(list, window) : UseGridLayout(list);
    RunFrame(0);
    const auto isInFirstRow = [&](const auto& cell) {
      return cell->local.position.y == list.Children()[0]->local.position.y;
    };
    EXPECT_EQ(std::ranges::count_if(list.Children(), isInFirstRow), seen) << art << " " << window;
  }
}

TEST_F(WidgetsTest, ABarCountsUp) {
  ProgressLabelEvent& bar = Node::Create("bar", &screen).Add<ProgressLabelEvent>();
  bar.SetCurrent(15);
  EXPECT_EQ(bar.Value(), 1);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("15/10"));
  bar.SetMax(0);
  bar.SetCurrent(0);
  std::string heard;
  bar.OnValueChanged = [&](int now, int) {
    if (const std::string count = std::to_string(now); !heard.ends_with(count)) heard += count;
  };
  bar.PlayCount(9, 3);  // the next call replaces this one
  RunSeconds(0.01);
  bar.PlayCount(5, 3);
  RunSeconds(0.7);
  EXPECT_NE(heard, "");
  RunSeconds(0.1);
  EXPECT_THAT(heard, testing::EndsWith("12345"));
  EXPECT_EQ(bar.Value(), 0.5f);
  RunSeconds(1);
  EXPECT_EQ(screen.Child("bar/Slider/Text").local.scale, (Vector3{1, 1, 1}));
  bar.PlayCount(100, 10);
  RunSeconds(0.5);
  bar.PlayCount(10, 0.1f);
  RunSeconds(11);
  EXPECT_EQ(bar.Current(), 10);

  Node& tab = Node::Create("tab", &screen);
  tab.SetActive(false);
  ProgressEvent& early = Node::Create("early", &tab).Add<ProgressEvent>();
  const Rectangle& fill = early.GetNode().Child("Slider/Fill").Require<Rectangle>();
  const float whole = fill.Size().x;
  early.SetValue(0.5f);
  tab.SetActive(true);
  early.SetValue(1);
  EXPECT_EQ(fill.Size().x, whole);
}

TEST_F(WidgetsTest, ABarRunsThroughSeveralLevels) {
  const auto bar = Make<ProgressAnimationControl>();
  std::string heard;
  float shown = 0;
  bar->SetUpdate([&](auto& now) {
    if (now.islevelup) heard += "level " + std::to_string(now.currentlevel) + ";";
    if (now.isend) heard += Format("{0} of {1};", std::round(now.currentvalue), now.getcurrentmax());
    shown = now.currentvalue;
  });
  const auto play = [&](float add) {
    bar->Play(add);
    RunSeconds(10, 0.05);
    return std::exchange(heard, "");
  };
  bar->Init(1, 0, {{1, 1.f}, {2, 2.f}, {3, 1.f}});
  EXPECT_EQ(play(1.5f), "level 2;50 of 200;");
  EXPECT_EQ(play(0.1f), "60 of 200;");
  EXPECT_EQ(play(99), "level 3;100 of 100;");  // more than the last level needs
  EXPECT_EQ(play(1), "100 of 100;");

  bar->Init(1, 0, {{1, 1.f}});
  bar->Play(0.4f);
  RunSeconds(0.1);
  EXPECT_LT(shown, 40);
  EXPECT_EQ(play(0.2f), "60 of 100;");  // also adds what was not shown yet
  bar->Init(10, 0, {{9, 1.f}, {10, 1.f}, {11, 1.f}});
  EXPECT_EQ(play(0.5f), "100 of 100;");
  bar->Init(7, 0, {});
  EXPECT_EQ(play(1), "0 of -1;");
}

TEST(CustomCurve, IsWrittenAsACellOfATable) {
  const auto curve = Make<CustomCurve>();
  curve->curve.keys = {{0, 0, 0, 1.236f}, {1, 0.5f, -2, 0}};
  EXPECT_EQ(curve->ToCell(), "0;0;0;1.24|1;0.5;-2;0");
  curve->curve.keys = {{0, 0}, {2, 1}};
  EXPECT_EQ(curve->curve.At(1), 0.5f);
  EXPECT_EQ(curve->curve.At(3), 1);
}
