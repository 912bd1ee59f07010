// Windows and touches on screens of different shapes and sizes.
#include <gmock/gmock.h>

#include "app/lobby/mail.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/first_steps/select_role_scene.h"
#include "lobby/global_timer.h"
#include "lobby/mail/mail_module.h"
#include "platform/engine/camera.h"
#include "proto/zone.h"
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
  static Vector2 ToPixels(Vector3 place) {  // in pixels
    const Vector3 share = Camera::Find("UICamera")->WorldToViewport(place);
    return {share.x * float(GetParam().width), share.y * float(GetParam().height)};
  }
  static void ExpectAt(const Node& thing, Vector2 finger) {
    const Vector2 seen = ToPixels(thing.WorldTransform().position);
    EXPECT_NEAR(seen.x, finger.x, 0.1);
    EXPECT_NEAR(seen.y, finger.y, 0.1);
  }
  void ExpectToFollow(const char* text, Vector2 finger) {
    Node& thing = hand.Find(text);
    hand.PutFinger(thing);
    hand.MoveFinger(finger);  // the drag begins here
    const Vector2 before = ToPixels(thing.WorldTransform().position);
    hand.MoveFinger(finger);
    ExpectAt(thing, before + finger);
    hand.LiftFinger();
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Screens, OnAnyScreen,
                         testing::Values(ScreenSize{1280, 720}, ScreenSize{2400, 1080}, ScreenSize{2048, 1536},
                                         ScreenSize{1920, 1080}, ScreenSize{480, 320}),
                         [](const auto& screen) {
                           return std::to_string(screen.param.width) + "x" + std::to_string(screen.param.height);
                         });

TEST_P(OnAnyScreen, WindowFillsTheScreen) {
  const Node& window = Open(PanelType::WindowID_Mail).Child("offset");
  const Node& screen = *Node::Find("UIRoot");
  EXPECT_TRUE(ScreenRectOf(window).IsInside(ScreenRectOf(screen)));
  EXPECT_TRUE(ScreenRectOf(screen).IsInside(ScreenRectOf(window)));
}

TEST_P(OnAnyScreen, BackgroundOfTheHeroChoiceFillsTheScreen) {
  SelectInitRoleMgr::Build();
  const ScreenRect background = ScreenRectOf(*Node::Find("RoleSelectManager/BG")),
                   screen = ScreenRectOf(*Node::Find("UIRoot"));
  EXPECT_TRUE(background.IsInside(screen));
  EXPECT_TRUE(screen.IsInside(background));
}

TEST_P(OnAnyScreen, ListFollowsTheFinger) {
  for (int i = 0; i < 20; ++i) {
    const auto mail = Make<TMailData>();
    mail->sTitle = std::to_string(i);
    mail->iMailType = E_MAIL_TYPE_SYS_MAIL;
    mail->iExpireTime = int(GlobalTimer::GetGlobalTimeStamp()) + 36 * 60 * 60;
    SendMail(server.Account(77), mail);
  }
  Mail_Module::GetModule().SendGetMailListReq();
  Open(PanelType::WindowID_Mail);
  ExpectToFollow("5", {0, 100});
}

TEST_P(OnAnyScreen, DraggedItemFollowsTheFinger) {
  constexpr int bread = 30101;
  const auto lies = server.Account(77).bag[6] = Make<TBagSlot>();
  lies->usIndex = 6;
  lies->iItemID = bread;
  lies->iItemCount = 55;
  BackPack_Module::GetModule().SendPropAllDataReq();
  Open(PanelType::WindowID_BackPack);
  ExpectToFollow("55", {100, 60});
}

TEST_P(OnAnyScreen, StickFollowsTheThumb) {
  player.EnterTown();
  Node& stick = Open(PanelType::WindowID_Lobby).GetAllBelow<QVJoyStick>().front()->GetNode();
  RunSeconds(4);  // until the town is visible
  const Node& knob = stick.Child("offset/ImgTouch");
  const auto ring = [&] { return ScreenRectOf(stick.Child("offset/ImgBg")); };
  EXPECT_TRUE(ring().IsInside(ScreenRectOf(*Node::Find("UIRoot"))));
  const Vector2 thumb{float(GetParam().width) * 0.1f, float(GetParam().height) * 0.1f};
  const Vector3 corner = Camera::Find("UICamera")->ViewportToWorld({0.1f, 0.1f, 0});
  EXPECT_TRUE((ScreenRect{{corner.x, corner.y}, {corner.x, corner.y}}.IsInside(ScreenRectOf(stick))));
  hand.PutFinger(stick, thumb);
  ExpectAt(knob, thumb);
  const Vector2 way{(ToPixels({ring().max.x, 0, 0}).x - thumb.x) * 0.9f, 0};
  hand.MoveFinger(way);
  ExpectAt(knob, thumb + way);
  hand.LiftFinger();
}
