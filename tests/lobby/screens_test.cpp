// Windows and touches on screens of different shapes and sizes.
#include <gmock/gmock.h>

#include "app/lobby/mail.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/first_steps/select_role_scene.h"
#include "lobby/global_timer.h"
#include "lobby/mail/mail_module.h"
#include "platform/engine/camera.h"
#include "proto/zone.h"
#include "run/hud/battle_panel.h"
#include "support/lobby_test.h"
#include "support/scoped_screen_size.h"
#include "support/screen_rect.h"
#include "ui/framework/ui_frame.h"
#include "view/controls/joy_stick.h"

namespace {

struct OnAnyScreen : testing::WithParamInterface<ScreenSize>, ScopedScreenSize, LobbyTest {
  OnAnyScreen() : ScopedScreenSize(GetParam()) {}
  Node& Open(PanelType window) {
    App_Panel::Instance().ShowWindow(window);
    RunFrames();
    return *CUIFrame::Instance().GetControl(GamePanelList::Row(window).ClassName)->ViewObj;
  }
  static Vector2 ToPixels(Vector3 worldPosition) {
    const Vector3 viewport = Camera::Find("UICamera")->WorldToViewport(worldPosition);  // from 0 to 1
    return {viewport.x * float(GetParam().width), viewport.y * float(GetParam().height)};
  }
  static void ExpectAt(const Node& node, Vector2 pixels) {
    const Vector2 actual = ToPixels(node.WorldTransform().position);
    EXPECT_NEAR(actual.x, pixels.x, 0.1);
    EXPECT_NEAR(actual.y, pixels.y, 0.1);
  }
  // Drags the node with this text. It has to move exactly as far as the finger. lag: the node stays behind by this part
  // of the distance.
  void ExpectToFollow(const char* text, Vector2 distance, float lag = 0) {
    Node& node = hand.Find(text);
    const Vector2 before = ToPixels(node.WorldTransform().position) - distance * lag;
    hand.PutFinger(node);
    hand.MoveFinger(distance);
    ExpectAt(node, before + distance);
    hand.MoveFinger(distance);
    ExpectAt(node, before + distance + distance);
    hand.LiftFinger();
  }
};

}  // namespace

static constexpr ScreenSize unfolded{2208, 1768};  // the inner screen of a phone that can be folded

// Phones, a tablet, and a very small screen.
INSTANTIATE_TEST_SUITE_P(Screens, OnAnyScreen,
                         testing::Values(ScreenSize{1280, 720}, ScreenSize{2400, 1080}, ScreenSize{2048, 1536},
                                         ScreenSize{1920, 1080}, ScreenSize{480, 320}),
                         [](const auto& screen) {
                           return std::to_string(screen.param.width) + "x" + std::to_string(screen.param.height);
                         });

TEST_P(OnAnyScreen, WindowFillsTheScreen) {
  const Node& window = Open(PanelType::WindowID_Mail).Child("offset");  // has everything that the window shows
  const Node& screen = *Node::Find("UIRoot");
  EXPECT_TRUE(ScreenRectOf(window).IsInside(ScreenRectOf(screen)));
  EXPECT_TRUE(ScreenRectOf(screen).IsInside(ScreenRectOf(window)));
}

TEST_P(OnAnyScreen, WindowsAndStickFitAgainWhenThePlayerUnfoldsHisPhone) {
  const Node& closedWindow = Open(PanelType::WindowID_Mail);  // is kept for its next opening
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Mail);
  CGameBoot::Instance()->EnterToBattle();
  RunUntil([] { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Battle); });
  RunFrames();
  const Node& battle = *Node::Find("UIRoot")->GetAllBelow<Battle_Panel>().front()->GetNode().Parent();

  Screen::width = unfolded.width, Screen::height = unfolded.height;
  RunFrames();
  const ScreenRect screen = ScreenRectOf(*Node::Find("UIRoot"));
  EXPECT_NEAR((screen.max.x - screen.min.x) / (screen.max.y - screen.min.y), 1.249, 0.001);  // 2208 / 1768
  for (const Node* const window : {&closedWindow, &battle}) {
    EXPECT_TRUE(ScreenRectOf(window->Child("offset")).IsInside(screen)) << window->name;
    EXPECT_TRUE(screen.IsInside(ScreenRectOf(window->Child("offset")))) << window->name;
  }
  // The area for touches of the stick reaches from the left edge to the shortcuts.
  const ScreenRect stick = ScreenRectOf(battle.Child("offset/joyStick")),
                   shortcuts = ScreenRectOf(battle.Child("offset/Shortcut/ShortcutBar"));
  constexpr float gap = 20;  // units
  EXPECT_NEAR(stick.min.x, screen.min.x, 0.1);
  EXPECT_NEAR(stick.max.x, shortcuts.min.x - gap * battle.Child("offset").local.scale.x, 0.1);
}

TEST_P(OnAnyScreen, BackgroundOfTheHeroChoiceIsAsLargeAsTheScreen) {
  FirstHeroScene::Build();
  for (const ScreenSize size : {GetParam(), unfolded}) {
    Screen::width = size.width, Screen::height = size.height;
    RunFrame();
    const ScreenRect background = ScreenRectOf(*Node::Find("RoleSelectManager/BG")),
                     screen = ScreenRectOf(*Node::Find("UIRoot"));
    EXPECT_TRUE(background.IsInside(screen));
    EXPECT_TRUE(screen.IsInside(background));
  }
}

TEST_P(OnAnyScreen, ListFollowsTheFinger) {
  for (int i = 0; i < 20; ++i) {
    const auto mail = Make<TMailData>();
    mail->sTitle = std::to_string(i);
    mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
    constexpr int twoDays = 2 * 24 * 60 * 60;  // s
    mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp()) + twoDays;
    SendMail(server.Account(77), mail);
  }
  Mail_Module::GetModule().SendGetMailListReq();
  Open(PanelType::WindowID_Mail);
  ExpectToFollow("5", {0, 100});
}

TEST_P(OnAnyScreen, DraggedItemFollowsTheFinger) {
  constexpr int slot = 6, bread = 30101;
  const auto stack = server.Account(77).bag[slot] = Make<TBagSlot>();
  stack->usIndex = slot;
  stack->iItemID = bread;
  stack->iItemCount = 55;
  BackPack_Module::GetModule().SendPropAllDataReq();
  Open(PanelType::WindowID_BackPack);
  constexpr float firstStep = 0.25f;  // the hand moves in four steps. The item doesn't move with the first one
  ExpectToFollow("55", {100, 60}, firstStep);
}

// The whole stick moves to the place that the thumb touches. Then its knob follows the thumb within the ring.
TEST_P(OnAnyScreen, StickFollowsTheThumb) {
  GoToTown();
  Node& stick = Open(PanelType::WindowID_Lobby).GetAllBelow<QVJoyStick>().front()->GetNode();
  const Node& knob = stick.Child("offset/ImgTouch");
  const auto ring = [&] { return ScreenRectOf(stick.Child("offset/ImgBg")); };
  EXPECT_TRUE(ring().IsInside(ScreenRectOf(*Node::Find("UIRoot"))));
  // The thumb touches the lower left corner of the screen, which has to belong to the stick's area.
  constexpr float share = 0.1f;  // of the screen's width and height
  const Vector2 thumb{float(GetParam().width) * share, float(GetParam().height) * share};
  const Vector3 thumbInWorld = Camera::Find("UICamera")->ViewportToWorld({share, share, 0});
  const Vector2 point{thumbInWorld.x, thumbInWorld.y};
  EXPECT_TRUE((ScreenRect{point, point}.IsInside(ScreenRectOf(stick))));
  hand.PutFinger(stick, thumb);
  ExpectAt(knob, thumb);
  const float ringRight = ToPixels({ring().max.x, 0, 0}).x;
  const Vector2 distance{(ringRight - thumb.x) * 0.9f, 0};  // not quite to the edge of the ring, where the knob stops
  hand.MoveFinger(distance);
  ExpectAt(knob, thumb + distance);
  hand.LiftFinger();
}
