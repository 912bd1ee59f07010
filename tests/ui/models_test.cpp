// 3D figures in windows, and atlases that are filled while the game runs.
#include <gmock/gmock.h>

#include "battle/weapon/weapon_data.h"
#include "boot/demos/demos.h"
#include "lobby/heroes/role_select_ui_ctrl.h"
#include "support/config.h"
#include "support/sample_game.h"
#include "support/ui.h"
#include "support/weapon_rows.h"
#include "ui/widgets/ui_helpers.h"
#include "view/role_model_ctrl.h"

using testing::ElementsAre;

namespace {

class RoleModelTest : public UiTest {
 protected:
  RoleModelTest() {
    LoadSampleGame();
    RegisterModelTemplates();
    RunFrame(0);
  }
  void RunSeconds(double seconds) {
    for (; seconds > 0.01; seconds -= 0.02) RunFrame(0.02);
  }
  // Requests the model of a hero: "a", "b" or "c". It is loaded within 0.1 s. weapon 0: none.
  void Show(const char* name, int weapon = 0) {
    const std::string path = std::string("ModelPrefab/Hero/") + name;
    const auto onShown = [&, name](Node&) { shownModels += name; };
    weapon > 0 ? role.Initialize(path, weapon, onShown) : role.Initialize(path, onShown);
  }
  std::string TakeShownModels() { return std::exchange(shownModels, ""); }
  RoleModelCtrl& role = Node::Create("role", Node::Find("UIRoot")).Add<RoleModelCtrl>();
  std::string shownModels;  // in their order, since the last TakeShownModels()
};

}  // namespace

TEST_F(RoleModelTest, ShowsTheFigureThatWasRequestedLast) {
  Show("a");
  Show("b");
  EXPECT_EQ(TakeShownModels(), "");
  RunSeconds(0.1);
  EXPECT_EQ(TakeShownModels(), "b");
}

TEST_F(RoleModelTest, HidesEarlierFiguresAndShowsThemAgainAtOnce) {
  Show("b");
  RunSeconds(0.1);
  const Weak<Node> b = role.roleModel();
  Show("a");
  RunSeconds(0.1);
  EXPECT_EQ(TakeShownModels(), "ba");
  EXPECT_FALSE(b->IsActive());
  Show("c");
  Show("b");  // while "c" is still loading
  EXPECT_EQ(TakeShownModels(), "b");
  RunSeconds(0.1);
  EXPECT_EQ(TakeShownModels(), "");
  EXPECT_EQ(role.roleModel(), b.Get());
}

TEST_F(RoleModelTest, ShowsNoFigureAfterAReset) {
  Show("b");
  RunSeconds(0.1);
  EXPECT_EQ(TakeShownModels(), "b");
  const Weak<Node> b = role.roleModel();
  Show("c");
  role.Reset();  // while "c" is still loading
  RunSeconds(0.1);
  EXPECT_EQ(TakeShownModels(), "");
  EXPECT_FALSE(b->IsActive());
}

TEST_F(RoleModelTest, TurnsUnderTheFingerAndHoldsItsWeapon) {
  Node::Create("UIModelMgr").Add<UIModelMgr>();
  role.viewType = ModelViewType::ShowByRenderTexture;
  role.bResetModelEuler = false;
  role.modelEulerAngle = {0, 10, 0};
  Node& finger = Node::Create("finger", Node::Find("UIRoot"));
  constexpr float degreesPerPixel = 1;
  const auto drags = RoleSelect_UICtrl::InitRoleModel(role, &finger.Add<RoleRotation>(), degreesPerPixel);
  Show("a", weapons::blade);
  RunSeconds(0.1);
  const Weak<Node> first = role.roleModel();
  ASSERT_EQ(role.ModelMaskRole()->RightWeapon->Children().size(), 1);
  // The camera that draws figures into windows only sees this layer.
  EXPECT_EQ(role.ModelMaskRole()->RightWeapon->Children()[0]->layer, UIModelMgr::UIModelLayer);
  const auto heading = [&] {  // degrees
    const Vector3 ahead = role.roleModel()->Child("rotate").local.rotation * Vector3{0, 0, 1};
    return std::lround(std::atan2(ahead.x, ahead.z) * 180 / M_PI);
  };
  EXPECT_EQ(heading(), 10);  // modelEulerAngle
  hand.Drag(finger, {-80, 0});
  EXPECT_EQ(heading(), 90);
  Show("b");
  RunSeconds(0.1);
  EXPECT_EQ(heading(), 90);  // the next figure looks the same way

  const Weak<Node> second = role.roleModel();
  role.GetNode().Destroy();  // as when its window has been closed for long
  EXPECT_FALSE(first || second);
}

TEST_F(RoleModelTest, HoldsOnlyTheNewWeaponWhenItIsShownAgain) {
  constexpr int pairOfBlades = 99001;
  const std::string bladeModel = WeaponData::GetModelPath(weapons::blade)[0];
  AddToSampleGame(MeleeRow(pairOfBlades, {{"sModelPath", bladeModel + "|" + bladeModel}}));
  Show("a", pairOfBlades);
  RunSeconds(0.1);
  const auto countWeapons = [&] {
    const ModelMask& mask = *role.ModelMaskRole();
    return std::pair(mask.RightWeapon->Children().size(), mask.LeftWeapon->Children().size());
  };
  EXPECT_EQ(countWeapons(), std::pair(1ul, 1ul));
  role.Reset();
  Show("a", weapons::pistol);
  EXPECT_EQ(countWeapons(), std::pair(1ul, 0ul));
  EXPECT_THAT(role.ModelMaskRole()->RightWeapon->Children()[0]->name, testing::HasSubstr("80001"));
}

TEST_F(RoleModelTest, ACallbackMayRequestAnotherFigure) {
  Show("b");
  RunSeconds(0.1);
  role.Initialize("ModelPrefab/Hero/a", [&](Node&) { Show("b"); });  // as soon as "a" is shown
  RunSeconds(0.1);
  EXPECT_EQ(role.roleModel()->name, "ModelPrefab/Hero/b0");  // 0: the skin
  role.RotateModel(90);
  EXPECT_NE(role.roleModel()->Child("rotate").local.rotation, Quaternion());
}

TEST_F(RoleModelTest, PlaysItsClipsOneAfterTheOther) {
  role.SetRoleAnimation("Run");
  Show("a");
  RunSeconds(0.1);
  ClipPlayer& body = *role.ModelMaskRole()->AnimatorBodyObj;
  EXPECT_TRUE(body.IsPlaying("Run"));
  role.SetRoleAnimationQueue({"Victory"});  // a queue needs two clips
  EXPECT_TRUE(body.IsPlaying("Run"));
  role.SetRoleAnimationQueue({"Victory", "Idle"});
  EXPECT_TRUE(body.IsPlaying("Victory"));
  RunSeconds(1.1);  // "Victory" lasts 1 s
  EXPECT_TRUE(body.IsPlaying("Idle"));

  Show("b");
  role.SetRoleAnimation("Run");  // for the new figure, which is still loading
  EXPECT_TRUE(body.IsPlaying("Idle"));
  RunSeconds(0.1);
  EXPECT_TRUE(role.ModelMaskRole()->AnimatorBodyObj->IsPlaying("Run"));
}

TEST_F(RoleModelTest, MovesAndTellsWhenItHasArrived) {
  Show("a");
  RunSeconds(0.1);
  int endCalls = 0;
  constexpr float moveSeconds = 1;
  role.SetModelMoveDelta({0, 0, 2}, moveSeconds, [&] { ++endCalls; });
  RunSeconds(0.5);
  EXPECT_EQ(endCalls, 0);
  RunSeconds(1);
  EXPECT_EQ(endCalls, 1);
  EXPECT_NEAR(role.roleModel()->local.position.z, 2, 0.05);
}

// --- DynamicPack, which places the pictures in an atlas

TEST(DynamicPack, HasNoRoomWhenARectangleFillsEverything) {
  DynamicPack pack(256, 256);
  EXPECT_EQ(pack.Insert(256, 256, DynamicPack::RectBestShortSideFit), (PackedRect{0, 0, 256, 256}));
  EXPECT_EQ(pack.Occupancy(), 1);
  EXPECT_EQ(pack.Insert(1, 1, DynamicPack::RectBestShortSideFit).height, 0);  // 0: no room
}

TEST(DynamicPack, PutsASecondRectangleWhereItsMethodSays) {
  DynamicPack pack(128, 128);
  pack.Insert(100, 50, DynamicPack::RectBestShortSideFit);
  EXPECT_THAT(pack.FreeRectangles(), ElementsAre(PackedRect{0, 50, 128, 78}, PackedRect{100, 0, 28, 128}));
  const std::pair<DynamicPack::FreeRectChoiceHeuristic, PackedRect> cases[] = {
      {DynamicPack::RectBestShortSideFit, {100, 0, 20, 70}},
      {DynamicPack::RectBestLongSideFit, {100, 0, 20, 70}},
      {DynamicPack::RectBestAreaFit, {100, 0, 20, 70}},
      {DynamicPack::RectBottomLeftRule, {0, 50, 70, 20}},
      {DynamicPack::RectContactPointRule, {0, 50, 20, 70}}};
  for (const auto& [method, place] : cases) {
    pack.Init(128, 128);
    pack.Insert(100, 50, DynamicPack::RectBestShortSideFit);
    EXPECT_EQ(pack.Insert(20, 70, method), place) << method;
  }
}

// Three methods choose the free rectangle of which the least is left: on its shorter side, on its longer side, or of
// its area.
TEST(DynamicPack, LeavesAsLittleAsPossible) {
  const auto placeOf = [](int width, int height, DynamicPack::FreeRectChoiceHeuristic method) {
    DynamicPack pack(80, 150, DynamicPack::WithoutRotations);
    pack.Insert(40, 70, DynamicPack::RectBestShortSideFit);
    // Now, 40 x 150 are free on the right side, and 80 x 80 above.
    const PackedRect place = pack.Insert(width, height, method);
    return place.x == 40 ? "right" : place.y == 70 ? "above" : "";
  };
  EXPECT_STREQ(placeOf(40, 40, DynamicPack::RectBestShortSideFit), "right");  // 0 are left
  EXPECT_STREQ(placeOf(40, 40, DynamicPack::RectBestLongSideFit), "above");   // 40 are left, and not 110
  EXPECT_STREQ(placeOf(10, 80, DynamicPack::RectBestShortSideFit), "above");  // 0 are left, and not 30
  EXPECT_STREQ(placeOf(10, 80, DynamicPack::RectBestAreaFit), "right");       // 40 * 150 is less than 80 * 80
}

TEST(DynamicPack, SwapsWidthAndHeightIfARectangleOnlyFitsLikeThis) {
  DynamicPack pack(200, 100, DynamicPack::WithoutRotations);
  EXPECT_EQ(pack.Insert(10, 200, DynamicPack::RectBestAreaFit).height, 0);
  pack.Init(200, 100);
  EXPECT_EQ(pack.Insert(10, 200, DynamicPack::RectBestAreaFit), (PackedRect{0, 0, 200, 10}));
}

// Of the rectangles in this list, 100 x 60 and 100 x 40 fill everything. The other three stay in the list.
TEST(DynamicPack, InsertsOfSeveralRectanglesThoseThatFitBest) {
  DynamicPack pack(100, 100);
  std::vector<DynamicPack::Size> sizes = {{100, 0}, {50, 50}, {100, 60}, {200, 10}, {100, 40}};
  EXPECT_THAT(pack.Insert(sizes, DynamicPack::RectBestShortSideFit),
              ElementsAre(PackedRect{0, 0, 100, 60}, PackedRect{0, 60, 100, 40}));
  EXPECT_EQ(sizes.size(), 3);
}

class AtlasTest : public UiTest {};

TEST_F(AtlasTest, TheDemonstrationCanBeClickedThrough) {
  Example& demo = Node::Create("demo", Node::Find("UIRoot")).Add<Example>();
  demo.sizeAtlas = 4;
  for (const char* const name : {"red", "blue", "large"}) {
    const auto source = Make<Texture>();
    source->path = name;
    source->width = source->height = name == std::string_view("large") ? 4 : 2;
    source->pixels.resize(std::size_t(source->width * source->height), Color{name[0] == 'r' ? 1.f : 0.f, 0, 0});
    demo.sources.push_back(source);
  }
  for (const char* const button : {"Show", "Apply", "Add", "ShowNext"}) hand.Press(button);
  EXPECT_FALSE(demo.Atlas());  // these do nothing before "Create"
  hand.Press("Create");
  for (int i = 0; i < 3; ++i) hand.Press("Add");
  EXPECT_EQ(demo.Atlas()->Lenght(), 2);           // there is no room for the large one
  constexpr int redPixel = 0, bluePixel = 2 * 4;  // the blue texture is above the red one, in the third row of 4 pixels
  EXPECT_EQ(demo.Atlas()->GetTexture()->pixels[redPixel].r, 1);
  EXPECT_EQ(demo.Atlas()->GetTexture()->pixels[bluePixel].r, 0);
  const auto shown = [&] { return demo.GetNode().Child("previewSource").Require<SpriteRenderer>().sprite->path; };
  for (const char* const name : {"red", "blue", "red"}) {
    hand.Press("ShowNext");
    EXPECT_EQ(shown(), name);
  }
  hand.Press("ShowSources");
  // Shows each texture for 0.5 s, so the second one after 0.6 s.
  for (int i = 0; i < 30; ++i) RunFrame(0.02);
  EXPECT_EQ(shown(), "blue");
}
