#include <gmock/gmock.h>

#include <cmath>

#include "battle/world/battle_context.h"
#include "platform/engine/camera.h"
#include "platform/engine/input.h"
#include "shell/events/battle.h"
#include "shell/events/player_input.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/scoped_screen_size.h"
#include "support/ui.h"
#include "view/controls/input_mono.h"
#include "view/controls/joy_stick.h"

using testing::ElementsAre;

namespace {

struct StickTest : UiTest {
  static inline TSVector2 direction;             // what the battle gets
  static inline std::vector<int> reportedSteps;  // step and sub-step of the tutorial, for each report
  static void OnPost(const BaseEvent& event) {
    if (event.EventKey() == MLEvent_InputUpdate::Key) direction = event.As<MLEvent_InputUpdate>().Input.inputDir;
    if (event.EventKey() != LMEvent_BattleGuideStep::Key) return;
    const auto& step = event.As<LMEvent_BattleGuideStep>();
    reportedSteps.insert(reportedSteps.end(), {int(step.guideStep), step.curSubStep});
  }

  StickTest() {
    onPosted = OnPost;
    Node::Create("GameManager").Add<InputMono>();
    Camera& camera = Node::Create("UICamera").Add<Camera>();
    camera.orthographicSize = 360;
    panel.Add<Rectangle>().SetSize({1280, 720});
  }
  ~StickTest() override {
    onPosted = nullptr;
    Input::axes.clear();
    BattleContext::Publish([](BattleContext& run) { run = {}; });
  }
  QVJoyStick& AddStick() {
    Node& node = Node::Create("stick", &panel);
    node.Add<Rectangle>();
    return node.Add<QVJoyStick>();
  }
  Node& panel = Node::Create("panel", Node::Find("UIRoot"));
};

}  // namespace

TEST_F(StickTest, SendsTheDirectionAndHowFarTheStickIsMoved) {
  QVJoyStick& stick = AddStick();
  stick.SetInitPos({-400, -200, 0});
  Node &node = stick.GetNode(), &base = node.Child("offset"), &arrow = base.Child("direction");
  const auto place = [&] {
    const Vector2 exact = base.Require<Rectangle>().AnchoredPosition();
    return Vector2{std::round(exact.x), std::round(exact.y)};
  };
  EXPECT_EQ(place(), (Vector2{240, 160}));
  Input::axes["Horizontal"] = -1;
  RunFrame(0.02);
  EXPECT_EQ(direction, (TSVector2{-1, 0}));

  Input::PointerDown(node, {200, 150});
  RunFrame(0.02);
  EXPECT_EQ(direction, TSVector2());
  EXPECT_EQ(place(), (Vector2{200, 150}));
  EXPECT_FALSE(arrow.IsActive());
  Input::PointerMove(&node, {225, 150});  // half of the way
  RunFrame(0.02);
  EXPECT_EQ(direction, (TSVector2{0.5_fp, 0}));
  EXPECT_TRUE(arrow.IsActive());
  EXPECT_NEAR((arrow.local.rotation * Vector3{0, 1, 0}).x, 1, 1e-4);
  Input::PointerMove(nullptr, {200, 50});  // beyond the end
  RunFrame(0.02);
  EXPECT_EQ(direction, (TSVector2{0, -1}));
  EXPECT_EQ(base.Child("ImgTouch").local.position, (Vector3{0, -50, 0}));

  Input::PointerUp();
  RunFrame(0.02);
  EXPECT_EQ(direction, (TSVector2{-1, 0}));
  EXPECT_EQ(place(), (Vector2{240, 160}));
  Input::PointerDown(node, {200, 150});
  RunFrame(0.02);
  node.SetActive(false);  // with the finger on it
  RunFrame(0.02);
  EXPECT_EQ(direction, (TSVector2{-1, 0}));
}

TEST_F(StickTest, KeepsItsDirectionWhileAnotherFingerShoots) {
  Node& node = AddStick().GetNode();
  Node& fire = Node::Create("fire", &panel);
  int shots = 0;
  fire.Add<Button>().onClick = [&] { ++shots; };
  Hand thumb([this] { RunFrame(0.02); }, 1);
  hand.PutFinger(node, {200, 150});
  hand.MoveFinger({100, 0});
  thumb.Press(fire);
  Input::PointerMove(&node, {}, 1);  // the thumb slides onto the stick
  Input::PointerUp(1);
  RunFrame(0.02);
  EXPECT_EQ(shots, 1);
  EXPECT_EQ(direction, (TSVector2{1, 0}));
  hand.LiftFinger();
  EXPECT_EQ(direction, TSVector2());
}

TEST_F(StickTest, UsesUnitsOfTheLayoutAndLeavesTheShortcutsFree) {
  Node& corner = Node::Create("corner", &panel);
  corner.Add<Rectangle>().SetAnchoredPosition({500, 0});
  Node& bar = Node::Create("ShortcutBar", &corner);
  bar.Add<Rectangle>();
  bar.Add<LayoutGroup>().axis = LayoutAxis::Horizontal;
  bar.Add<ContentSizeFitter>();  // like the template
  for (int i = 0; i < 2; ++i) Node::Create("Box", &bar).Add<Rectangle>();
  const ScopedScreenSize screen({2560, 1440});
  Node& node = AddStick().GetNode();
  Input::PointerDown(node, {400, 300});
  RunFrame(0.02);
  const Vector2 base = node.Child("offset").Require<Rectangle>().AnchoredPosition();
  EXPECT_NEAR(base.x, 200, 0.01);
  EXPECT_NEAR(base.y, 150, 0.01);
  EXPECT_EQ(node.Require<Rectangle>().OffsetMax(), (Vector2{-260, -250}));
  EXPECT_EQ(node.Require<Rectangle>().OffsetMin(), Vector2());
}

TEST_F(StickTest, ReportsEachTouchToTheTutorial) {
  Node& node = AddStick().GetNode();
  const auto touchIn = [&](EBattleGuideStep step, bool isGuided) {
    BattleContext::Publish([&](BattleContext& run) {
      run.guideStep = step;
      run.isTutorial = isGuided;
    });
    Input::PointerDown(node, {200, 150});
    Input::PointerUp();
    RunFrame(0.02);
    return std::exchange(reportedSteps, {});
  };
  EXPECT_THAT(touchIn(EBattleGuideStep::EGuide_ControlJoyStick, false), ElementsAre());
  EXPECT_THAT(touchIn(EBattleGuideStep::EGuide_ControlJoyStick, true), ElementsAre(0, 3));
  EXPECT_THAT(touchIn(EBattleGuideStep::EGuide_Aattack, true), ElementsAre());
  EXPECT_THAT(touchIn(EBattleGuideStep::EGuide_PickAxe, true), ElementsAre(1000, 2));
}
