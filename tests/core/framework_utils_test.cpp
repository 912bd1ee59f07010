/*
 * Checks helpers that the game's views share: handlers called per frame, pauses, places on the
 * screen, widget layout, geometry, texts for times, and an identity check over HTTP. Tests based
 * on EngineTest run their frames by hand, and the names of the nodes they create matter, since
 * MainCamera and UICamera take part in the conversions. Tests of IdentityCheck first give a local
 * server its reply and then call Check(), which reaches that server through static settings.
 */
#include <gmock/gmock.h>

#include "core/framework/game_common_funs.h"
#include "core/framework/game_updater.h"
#include "core/framework/view_utils.h"
#include "core/time/math_util.h"
#include "platform/engine/camera.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "support/config.h"
#include "support/engine.h"
#include "support/test_server.h"

namespace {
// Entries follow the order of the calls across all handlers. The text outlives a test, so a test
// that reads it clears it first.
std::string callLog;
struct UpdateListener : Object {
  void OnRealTime(float seconds) { callLog += "real" + std::to_string(int(seconds)) + " "; }
  void OnGameTime(float seconds) { callLog += "game" + std::to_string(int(seconds)) + " "; }
  void OnLateUpdate() { callLog += "late "; }
  void OnStep() { ++steps; }
  int steps = 0;
};
}  // namespace

TEST_F(EngineTest, APauseStopsAllHandlersButThoseOfRealTime) {
  UpdateListener listener;
  CGameUpdater::AddToUpdater({&listener, &UpdateListener::OnRealTime}, /*IgnoreTimeScale=*/true);
  CGameUpdater::AddToUpdater({&listener, &UpdateListener::OnGameTime});
  CGameUpdater::AddLateUpdate({&listener, &UpdateListener::OnLateUpdate});
  CGameUpdater::AddFixedUpdate({&listener, &UpdateListener::OnStep});
  RunFrame(0);
  callLog.clear();
  RunFrame(2);
  // Pauses are counted: after two calls with true, one call with false leaves a pause in force. So
  // the frame of 3 s logs real3 alone, without even a late update, and the second false brings
  // game1 and late back.
  CGameMgr::Instance().SetPause(true);
  CGameMgr::Instance().SetPause(true);
  CGameMgr::Instance().SetPause(false);
  RunFrame(3);  // one of two pauses goes on
  CGameMgr::Instance().SetPause(false);
  RunFrame(1);
  EXPECT_EQ(callLog, "real2 game2 late real3 real1 game1 late ");
  // Game time is 2 + 1 = 3 s out of 6 s of real time. The tolerance allows for a step at the edge
  // of a frame.
  EXPECT_NEAR(listener.steps, 150, 1) << "50 for each of the 3 s of game time";
}

TEST_F(EngineTest, TheUpdaterIsCreatedForItsFirstHandler) {
  UpdateListener listener;
  const CGameUpdater::TimeHandler handler{&listener, &UpdateListener::OnGameTime};
  // Removing a handler before one was added must not create the updater as a side effect.
  CGameUpdater::RemoveFromUpdater(handler);
  EXPECT_FALSE(Node::Find("updater"));
  CGameUpdater::AddToUpdater(handler);
  EXPECT_TRUE(Node::Find("updater"));
  CGameUpdater::UpdaterDispose();
  EXPECT_FALSE(Node::Find("updater"));
}

TEST_F(EngineTest, ConvertsPlacesOfTheSceneToPlacesOnTheScreen) {
  // Looks straight down from a height of 10, at an angle of 90 degrees. So the screen's upper edge is at z = 10.
  Node& camera = Node::Create("MainCamera");
  camera.local = {{0, 10, 0}, Quaternion::Euler(90, 0, 0)};
  camera.Add<Camera>().fieldOfView = 90;
  constexpr Vector3 place{0, 0, 5};  // halfway from the middle to the upper edge
  // At a distance of 10, the upper edge is 10 * tan(45°) = 10 away from the middle. So z = 5 is
  // half of the upper half: 360 + 180 = 540 pixels from the lower edge.
  const Vector3 onScreen = ViewUtils::World2Screen(place);
  EXPECT_NEAR(onScreen.x, 1280 / 2, 0.01);  // the screen has 1280 x 720 pixels
  EXPECT_NEAR(onScreen.y, 720 * 3 / 4, 0.01);
  Node& root = Node::Create("root");
  EXPECT_EQ(ViewUtils::CovertWorlPosToUIPos(root, place), Vector3()) << "there is no UICamera yet";
  Node& ui = Node::Create("UICamera");
  ui.local.position = {0, 0, -100};
  // This is half of the visible height, so 720 units cover the 720 pixels. Pixel 540 lies 540 -
  // 360 = 180 units above the middle.
  ui.Add<Camera>().orthographicSize = 360;
  root.local.position = {10, 0, 0};
  const Vector3 local = ViewUtils::CovertWorlPosToUIPos(root, place);
  EXPECT_NEAR(local.x, -10, 0.01) << "root is 10 to the right of the middle";
  EXPECT_NEAR(local.y, 180, 0.01) << "half of orthographicSize";
}

TEST_F(EngineTest, AnchorsWidgetsToTheirParents) {
  Node &window = Node::Create("window"), &button = Node::Create("button"), &plain = Node::Create("plain");
  button.local.scale = {2, 2, 2};
  button.Add<Rectangle>().SetAnchoredPosition({40, -20});
  GameCommonFuns::SetParentNormal(button, window);
  EXPECT_EQ(button.local, Transform()) << "without its old place, rotation and scale";
  GameCommonFuns::SetTop(button);
  constexpr Vector2 middleOfTheUpperEdge{0.5f, 1};
  EXPECT_EQ(button.Get<Rectangle>()->anchorMin, middleOfTheUpperEdge);
  EXPECT_EQ(button.Get<Rectangle>()->anchorMax, middleOfTheUpperEdge);
  GameCommonFuns::SetTop(plain);  // does nothing to a node without a Rectangle
  GameCommonFuns::SetParentNormal(plain, window);
  GameCommonFuns::DestroyChildren(&window);
  EXPECT_TRUE(window.Children().empty());
}

TEST(GameCommonFuns, SignsRequestsAsTheServiceExpects) {  // a well-known example of HMAC-SHA1, in Base64
  EXPECT_EQ(GameCommonFuns::HMACSHA1Text("The quick brown fox jumps over the lazy dog", "key"),
            "3nybhbi3iqa8ino29wqQcBydtNk=");
}

// The service tells whether a name belongs to the number of an identity card.
struct IdentityCheck : testing::Test {
  // Members are built before this body runs, so the server has its port by now. The settings are
  // static and survive a test, so each test sets them anew, even after one that has changed the
  // address.
  IdentityCheck() {
    GameCommonFuns::identityCheckUrl = "http://127.0.0.1:" + std::to_string(service.port);
    GameCommonFuns::secretId = "id7";
    GameCommonFuns::secretKey = "key";
  }
  static bool Check(const char* name = "张") {
    return GameCommonFuns::SendToWebCheck(name, "2", DateTime::Of(2026, 12, 18, 6, 3, 59));
  }
  const TestServer service;
};

TEST_F(IdentityCheck, AcceptsANameOnlyIfTheServiceConfirmsIt) {
  // The body decides, and not the status: a 403 with isok true is accepted. Error code 1 outweighs
  // isok, and a missing result counts as a no.
  struct {
    const char *status, *body;
    bool isAccepted;
  } const cases[] = {
      {"200 OK", R"({"error_code": 0, "result": {"isok": true}})", true},
      {"200 OK", R"({"error_code": 0, "result": {"isok": false}})", false},
      {"403 Forbidden", R"({"error_code": 0, "result": {"isok": true}})", true},
      {"200 OK", R"({"error_code": 1, "result": {"isok": true}})", false},
      {"200 OK", R"({"error_code": 0})", false},
  };
  for (const auto& [status, body, isAccepted] : cases) {
    // The server needs its reply before Check() connects. The reply has no Content-Length, so its
    // body lasts until the connection closes. The last argument is the blank line that ends a GET
    // request.
    const auto request = ServeOnce(service, Format("HTTP/1.1 {0}\r\n\r\n{1}", status, body), "\r\n\r\n");
    EXPECT_EQ(Check(), isAccepted) << body;
  }
}

// The name may be right, so the player has to try again.
TEST_F(IdentityCheck, FailsIfTheServiceCanNotCheckTheName) {
  // Returning false here would turn away a player whose name may be right. Even the reply with
  // error code 7 has to throw, though code 1 with status 200 is a plain no in the test above.
  constexpr const char* replies[][2] = {
      // the status, and the body
      {"502 Bad Gateway", "<html>"},
      {"429 Too Many Requests", R"({"message": "API rate limit exceeded"})"},
      {"429 Too Many Requests", R"({"error_code": 7, "result": {}})"},
      {"200 OK", R"({"result": {"isok": true}})"},
  };
  for (const auto& [status, body] : replies) {
    const auto request = ServeOnce(service, Format("HTTP/1.1 {0}\r\n\r\n{1}", status, body), "\r\n\r\n");
    EXPECT_THROW(Check(), Failure) << body;
  }
  GameCommonFuns::identityCheckUrl = "https://127.0.0.1:1";  // nobody answers there
  EXPECT_THROW(Check(), Failure);
}

TEST_F(IdentityCheck, SignsItsRequestAndKeepsANameFromAddingToIt) {
  auto sentRequest = ServeOnce(service, "HTTP/1.1 200 OK\r\n\r\n{\"error_code\": 0}", "\r\n\r\n");
  Check("张&cardNo=1");  // this name must not add a second cardNo
  const std::string request = sentRequest.get();
  // The & and = of the name arrive as %26 and %3D, and 张 as its three UTF-8 bytes. The expected
  // HTTP at the end proves that no further parameter follows.
  EXPECT_TRUE(request.starts_with("GET /release/VerifyIdcard?cardNo=2&realName=%E5%BC%A0%26cardNo%3D1 HTTP"))
      << request;
  const std::string date = "Fri, 18 Dec 2026 06:03:59 GMT";
  EXPECT_NE(request.find("X-Date: " + date + "\r\n"), std::string::npos) << request;
  // The signature covers both header lines in the order that headers names, joined by a newline
  // with none at the end. Its date must equal that of X-Date, hence the shared string.
  EXPECT_NE(
      request.find(R"(Authorization: hmac id="id7", algorithm="hmac-sha1", headers="x-date x-source", signature=")" +
                   GameCommonFuns::HMACSHA1Text("x-date: " + date + "\nx-source: market", "key") + "\"\r\n"),
      std::string::npos)
      << request;
}

TEST(MathUtil, FindsTheClosestPointAndTheIntersectionOfLines) {
  const Vector2 a{0, 0}, b{10, 0};
  // The three functions differ in where they stop. The foot of the perpendicular is (12, 0) here,
  // beyond b, and (-5, 0) in the next two calls, before a.
  EXPECT_EQ(MathUtil::ClosestPointFromLineSegment({12, 3}, a, b), b) << "the segment ends there";
  EXPECT_EQ(MathUtil::ClosestPointFromRay({-5, 3}, a, b), a) << "the ray begins there";
  EXPECT_EQ(MathUtil::ClosestPointFromLine({-5, 3}, a, b), (Vector2{-5, 0})) << "a line has no ends";
  EXPECT_EQ(MathUtil::LineLineIntersection(a, b, {4, -1}, {4, 1}), (Vector2{4, 0}));
  EXPECT_FALSE(MathUtil::LineLineIntersection(a, b, {0, 1}, {10, 1})) << "parallel lines";
  const Vector3 down{0, -1, 0}, up{0, 1, 0}, sideways{1, 0, 0}, pointOfPlane{9, 2, 9};
  EXPECT_EQ(MathUtil::LinePlaneIntersection({1, 5, 0}, down, /*planeNormal=*/up, pointOfPlane), (Vector3{1, 2, 0}));
  EXPECT_FALSE(MathUtil::LinePlaneIntersection({1, 5, 0}, sideways, /*planeNormal=*/up, pointOfPlane));
  // The offset from the pivot is (1, 0). A quarter turn counter-clockwise makes it (0, 1), and
  // adding the pivot gives (1, 2).
  const Vector2 rotated = MathUtil::RotatePoint({2, 1}, /*pivot=*/{1, 1}, MathUtil::HalfPi);
  EXPECT_NEAR(rotated.x, 1, 1e-6);
  EXPECT_NEAR(rotated.y, 2, 1e-6);
}

TEST(MathUtil, CalculatesWithTheOperationOfAText) {
  const std::pair<const char*, float> results[] = {{"+", 9}, {"-", 3}, {"*", 18}, {"/", 2}, {"unknown", 9}};
  for (const auto& [operation, result] : results) {
    EXPECT_EQ(MathUtil::CalcValueByStrOp(6, 3, operation), result) << operation;
  }
}

TEST(MathUtil, EasingCurvesLeadFromZeroToOne) {
  EXPECT_NEAR(MathUtil::EaseInSine(1), 0.9992f, 1e-5f) << "it computes with 3.14 for pi";
  EXPECT_EQ(MathUtil::EaseInOutCubic(0.5f), 0.5f);
  EXPECT_EQ(MathUtil::EaseOutElastic(1, /*period=*/0.3f), 1);
  EXPECT_NEAR(MathUtil::EaseOutBack(0), 0, 1e-6);
}

TEST(ViewUtils, WritesTimes) {
  EXPECT_EQ(ViewUtils::GetSecond3String(3725), "01:02:05");
  EXPECT_EQ(ViewUtils::GetSecond2String(3600), "60:00");
}

TEST(ViewUtils, SpreadsBulletsOverAnAngle) {
  // Indexes count from 0, and the outer bullets lie on the edges of the angle. The step is 90 / (3
  // - 1) = 45, so the last one gets -45 + 2 * 45 = 45.
  EXPECT_EQ(ViewUtils::GetBulletAngle(/*index=*/2, /*count=*/3, /*totalAngle=*/90), 45) << "from -45 to 45 degrees";
}

// Headings are in degrees: 0 is +z, and 90 is +x.
TEST(ViewUtils, TurnsABulletAwayFromTheSideOfTheWallThatItHits) {
  Physics physics;
  constexpr int layer = 3;
  constexpr bool isStatic = true;
  const auto wall = Make<Body>(nullptr, layer, isStatic), other = Make<Body>(nullptr, layer, isStatic);
  wall->SetBox({4, 2, 4}), other->SetBox({1, 1, 1});
  physics.Add(*wall), physics.Add(*other);
  other->SetPosition({0, 0, -6});  // between the bullet and the wall; it doesn't count
  // A side that faces z reverses the z part of the direction, so heading h becomes 180 - h, here
  // 170. A side that faces x reverses the x part, which gives -h.
  EXPECT_EQ(ViewUtils::ExcuteReboundWall(physics, {0, 0, -9}, 10, *wall), 170);    // hits a side that faces z
  EXPECT_EQ(ViewUtils::ExcuteReboundWall(physics, {-9, 0, 0}, 80, *wall), -80);    // hits a side that faces x
  EXPECT_EQ(ViewUtils::ExcuteReboundWall(physics, {0, 0, -9}, 190, *wall), -190);  // a miss is like a side facing x
  // This function searches from 3 m behind the bullet on, so it also works for one that is in the wall already.
  EXPECT_EQ(ViewUtils::ExcuteReboundWallSkill(physics, {0, 0, -1}, 0, *wall), 180);
}
