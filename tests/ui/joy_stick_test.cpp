// The stick with which the player moves the hero.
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
  static inline TSVector2 direction;  // what the battle gets
  struct GuideStep {
    EBattleGuideStep step;
    int subStep;
    bool operator==(const GuideStep&) const = default;
  };
  static inline std::vector<GuideStep> reportedSteps;  // what the tutorial was told
  static void OnPost(const BaseEvent& event) {
    if (event.EventKey() == MLEvent_InputUpdate::Key) direction = event.As<MLEvent_InputUpdate>().Input.inputDir;
    if (event.EventKey() != LMEvent_BattleGuideStep::Key) return;
    const auto& step = event.As<LMEvent_BattleGuideStep>();
    reportedSteps.push_back({step.guideStep, step.curSubStep});
  }

  StickTest() {
    onPosted = OnPost;
    Node::Create("GameManager").Add<InputMono>();  // sends the direction of the stick, or of the keys, to the battle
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
  TSVector2 NextDirection() {  // in the next frame
    RunFrame(0.02);
    return direction;
  }
  Vector2 NextPlace(const Node& stick) {  // from the lower left corner
    RunFrame(0.02);
    const Vector2 exact = stick.Child("offset").Require<Rectangle>().AnchoredPosition();
    return {std::round(exact.x), std::round(exact.y)};
  }
  Node& panel = Node::Create("panel", Node::Find("UIRoot"));
};

}  // namespace

TEST_F(StickTest, SendsTheDirectionAndHowFarTheStickIsMoved) {
  Node &node = AddStick().GetNode(), &base = node.Child("offset"), &arrow = base.Child("direction");
  Input::PointerDown(node, {200, 150});  // from here, the finger can drag the stick by 50 units
  EXPECT_EQ(NextDirection(), TSVector2());
  EXPECT_FALSE(arrow.IsActive());
  Input::PointerMove(&node, {225, 150});
  EXPECT_EQ(NextDirection(), (TSVector2{0.5_fp, 0}));
  EXPECT_TRUE(arrow.IsActive());
  EXPECT_NEAR((arrow.local.rotation * Vector3{0, 1, 0}).x, 1, 1e-4);  // points to the right
  Input::PointerMove(nullptr, {200, 50});
  EXPECT_EQ(NextDirection(), (TSVector2{0, -1}));
  EXPECT_EQ(base.Child("ImgTouch").local.position, (Vector3{0, -50, 0}));
}

TEST_F(StickTest, LiesUnderTheFingerOrAtItsRestingPlace) {
  QVJoyStick& stick = AddStick();
  const Node& node = stick.GetNode();
  stick.SetInitPos({-400, -200, 0});  // from the middle of the screen, which has 1280 x 720 units
  constexpr Vector2 restingPlace{240, 160}, touch{200, 150};
  EXPECT_EQ(NextPlace(node), restingPlace);
  Input::PointerDown(stick.GetNode(), touch);
  EXPECT_EQ(NextPlace(node), touch);
  Input::PointerUp();
  EXPECT_EQ(NextPlace(node), restingPlace);
}

TEST_F(StickTest, ReplacesTheKeysWhileAFingerIsOnIt) {
  Node& node = AddStick().GetNode();
  const TSVector2 leftByKey{-1, 0};
  Input::axes["Horizontal"] = -1;  // a key of a keyboard or a game pad is held
  EXPECT_EQ(NextDirection(), leftByKey);
  Input::PointerDown(node, {200, 150});
  EXPECT_EQ(NextDirection(), TSVector2());
  Input::PointerMove(&node, {250, 150});
  EXPECT_EQ(NextDirection(), (TSVector2{1, 0}));
  Input::PointerUp();
  EXPECT_EQ(NextDirection(), leftByKey);
  Input::PointerDown(node, {200, 150});
  RunFrame(0.02);
  node.SetActive(false);  // the finger is still on the stick
  EXPECT_EQ(NextDirection(), leftByKey);
}

TEST_F(StickTest, MovesNobodyBehindTheLoadingWindow) {
  Input::axes["Horizontal"] = 1;
  panels.ShowWindow(PanelType::WindowID_Loading);
  EXPECT_EQ(NextDirection(), TSVector2());
  panels.CloseWindow(PanelType::WindowID_Loading);
  EXPECT_EQ(NextDirection(), (TSVector2{1, 0}));
}

TEST_F(StickTest, KeepsItsDirectionWhileAnotherFingerShoots) {
  Node& node = AddStick().GetNode();
  Node& fire = Node::Create("fire", &panel);
  int shots = 0;
  fire.Add<Button>().onClick = [&] { ++shots; };
  constexpr int otherFinger = 1;
  Hand otherHand([this] { RunFrame(0.02); }, otherFinger);
  hand.PutFinger(node, {200, 150});
  hand.MoveFinger({100, 0});  // to the right
  otherHand.Press(fire);
  EXPECT_EQ(shots, 1);
  EXPECT_EQ(direction, (TSVector2{1, 0}));
  otherHand.PutFinger(fire);
  Input::PointerMove(&node, {}, otherFinger);  // slides onto the stick
  EXPECT_EQ(NextDirection(), (TSVector2{1, 0}));
  Input::PointerUp(otherFinger);
  EXPECT_EQ(NextDirection(), (TSVector2{1, 0}));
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
  const ScopedScreenSize screen({2560, 1440});  // a unit of the layout has 2 pixels
  Node& node = AddStick().GetNode();
  Input::PointerDown(node, {400, 300});  // pixels
  EXPECT_EQ(NextPlace(node), (Vector2{200, 150}));
  // The area of the stick ends to the left of the shortcuts, and below the upper edge of the screen.
  // The bar has two boxes of 100 units around x = 500, and the right edge is at 640.
  constexpr float barToRightEdge = 240, gapToBar = 20, gapToUpperEdge = 250;
  EXPECT_EQ(node.Require<Rectangle>().OffsetMax(), (Vector2{-barToRightEdge - gapToBar, -gapToUpperEdge}));
  EXPECT_EQ(node.Require<Rectangle>().OffsetMin(), Vector2());
}

TEST_F(StickTest, ReportsEachTouchToTheTutorial) {
  using enum EBattleGuideStep;
  Node& node = AddStick().GetNode();
  const auto touchIn = [&](EBattleGuideStep step, bool isTutorial = true) {
    BattleContext::Publish([&](BattleContext& run) {
      run.guideStep = step;
      run.isTutorial = isTutorial;
    });
    Input::PointerDown(node, {200, 150});
    Input::PointerUp();
    RunFrame(0.02);
    return std::exchange(reportedSteps, {});
  };
  constexpr bool notInTutorial = false;
  // A touch always reports the same sub-step. The tutorial ignores it if the player is further.
  constexpr int nextWhenWalking = 3, nextWhenPickingAxe = 2;  // the sub-steps that begin with the touch
  EXPECT_THAT(touchIn(EGuide_ControlJoyStick, notInTutorial), ElementsAre());
  EXPECT_THAT(touchIn(EGuide_ControlJoyStick), ElementsAre(GuideStep{EGuide_ControlJoyStick, nextWhenWalking}));
  EXPECT_THAT(touchIn(EGuide_Aattack), ElementsAre());  // this step doesn't wait for the stick
  EXPECT_THAT(touchIn(EGuide_PickAxe), ElementsAre(GuideStep{EGuide_PickAxe, nextWhenPickingAxe}));
}
