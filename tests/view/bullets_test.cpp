// The views of bullets, beams and areas: what the player sees of them in a battle. The logic core doesn't run here: the
// tests add the entities, and publish their positions (`viewStates`) in its place.
#include <gmock/gmock.h>

#include "battle/bullet/lasers.h"
#include "battle/skill/area_effects.h"
#include "battle/world/entity_classes.h"
#include "boot/cores/m_battle_logic.h"
#include "platform/engine/animator.h"
#include "platform/engine/overlay.h"
#include "platform/engine/renderer.h"
#include "shell/events/effects.h"
#include "support/failures.h"
#include "support/view_stage.h"
#include "view/bullets/effect_views.h"
#include "view/bullets/laser_views.h"
#include "view/creatures/creature_views.h"
#include "view/effects.h"

using testing::IsEmpty;

namespace {

constexpr int shot = 80001001, returningShot = 2000328, thrownBlade = 2000021, ring = 2001106;
constexpr int stickyBomb = 1010014, thrownBomb = 11000201, satellite = 10210902;
// Beams, each with another mesh. The mesh of an upright one lies along its z axis, and a growing one gets its length
// within 0.02 s.
constexpr int laser = 1010105, shortLaser = 1010111, uprightLaser = 200033201, growingLaser = 2000045;

struct BulletViewsTest : ViewTest {
  Ref<BulletBaseEntity> AddBullet(int id, FP scaleFactor = 1) {
    const auto bullet = Make<BulletBaseEntity>();
    bullet->scaleFactor = scaleFactor;
    AddEntity(bullet, ETypeEntity::Bullet, id);
    return bullet;
  }
  Ref<EffectEntity> AddArea(const std::string& path, int fxID, TSVector size = {}) {
    const auto effect = Make<EffectEntity>();
    effect->ID = ++lastEffect;
    effect->FxID = fxID;
    effect->size = size;
    viewStates[effect->ID] = {.ID = effect->ID, .rotation = Rotation::identity, .moveSpd = 5};
    PublishViewStates();
    views.BindEffView(effect, path, {1, 1, 1}, noCaller);
    RunFrame(0);  // loads the template
    RunFrame(0);
    return effect;
  }
  template <class View>
  View& FindOnly() {  // the only view of this class
    const auto found = views.EffectPoolRoot()->GetAllBelow<View>();
    EXPECT_EQ(found.size(), 1);
    return *found.at(0);
  }
  void MoveEntity(const BaseEntity& entity, TSVector position, FP speed = 0) {
    viewStates[entity.ID].position = position;
    viewStates[entity.ID].moveSpd = speed;
    PublishViewStates();
  }
  static Vector3 PositionOf(const BaseEntityView& view) { return view.GetNode().WorldTransform().position; }
  static Vector3 MeshScale(const BaseEntityView& beam) {
    return beam.GetNode().Child("JiguangRoot/Jiguang").local.scale;
  }

  static constexpr int noCaller = 0;
  int lastEffect = 1000;  // BaseEntity::ID
};

}  // namespace

TEST_F(BulletViewsTest, ViewsKeepTheirModelForTheNextBulletInItsOwnSize) {
  constexpr int twiceAsLarge = 2;
  const auto first = AddBullet(shot, twiceAsLarge);
  const Weak<BaseEntityView> view = FindView(*first);
  const auto& models = view->GetNode().Child("child").Children();
  ASSERT_EQ(models.size(), 1);
  EXPECT_EQ(models[0]->local.scale.x, twiceAsLarge);
  EXPECT_THAT(models[0]->GetAllBelow<BaseEntityView>(), IsEmpty());  // only a mesh, not another view
  view->UnbindView();
  EXPECT_FALSE(FindView(*first) || view->GetNode().IsActive());
  EXPECT_EQ(FindView(*AddBullet(shot)), view.Get());  // the next bullet gets this view
  ASSERT_EQ(models.size(), 1);
  EXPECT_EQ(models[0]->local.scale.x, 1);
  views.ReturnEffectsToPool();  // before the next map
  EXPECT_EQ(FindView(*AddBullet(shot, twiceAsLarge)), view.Get());
  EXPECT_EQ(models[0]->local.scale.x, twiceAsLarge);
}

// "60 % of the way" means in each rendered frame, however long it is. The view of a ring jumps, and only closes gaps
// slowly that nobody can see.
TEST_F(BulletViewsTest, ViewsFollowTheirBulletInTheWayOfTheirClass) {
  constexpr double frameLength = 0.1;  // s
  const struct {
    const char* what;
    int id;
    TSVector bullet;  // the bullet moves there from the origin
    FP speed;         // of the bullet, in m/s
    Vector3 view;     // where its view is after one frame
  } cases[] = {
      {"a bullet without speed: its view jumps", shot, {3, 0, 0}, 0, {3, 0, 0}},
      {"a thrown blade: 60 % of the way", thrownBlade, {1, 0, 0}, 5, {0.6f, 0, 0}},
      {"a thrown blade that is nearly there arrives", thrownBlade, {0.005_fp, 0, 0}, 5, {0.005f, 0, 0}},
      {"a ring: its view jumps", ring, {0.5_fp, 0, 0}, 5, {0.5f, 0, 0}},
      {"a ring that is nearly there: 70 % of the way", ring, {0.008_fp, 0, 0}, 5, {0.0056f, 0, 0}},
      {"a bomb: at its speed along the floor, and 60 % of the height", thrownBomb, {4, 2, 0}, 5, {0.5f, 1.2f, 0}},
  };
  for (const auto& [what, id, position, speed, expected] : cases) {
    const auto bullet = AddBullet(id);
    MoveEntity(*bullet, position, speed);
    RunFrame(frameLength);
    EXPECT_LT((PositionOf(*FindView(*bullet)) - expected).Length(), 1e-4f) << what;
    RemoveEntity(*bullet);
  }
}

// While the player has a phone call, nothing is rendered, and his battle stands still. The next frame is very long.
TEST_F(BulletViewsTest, ViewsDontFlyPastTheirBulletAfterAPhoneCall) {
  for (const int id : {thrownBomb, satellite}) {
    const auto bullet = AddBullet(id);
    MoveEntity(*bullet, {1, 0, 0}, 5);
    RunFrame(40);
    EXPECT_EQ(PositionOf(*FindView(*bullet)), (Vector3{1, 0, 0})) << id;
    RemoveEntity(*bullet);
  }
}

TEST_F(BulletViewsTest, ReturningShotsPointInTheDirectionOfTheirFlight) {  // other bullets have the logic's rotation
  const auto bullet = AddBullet(returningShot);
  MoveEntity(*bullet, {1, 0, 0}, 5);
  RunFrame(0.02);
  EXPECT_NEAR(FindView(*bullet)->GetNode().WorldTransform().Forward().x, 1, 1e-4);
}

TEST_F(BulletViewsTest, ViewsShowSmokeWhileTheirBombSticksToAnEntity) {
  const auto bomb = AddBullet(stickyBomb);
  BaseEntityView& view = *FindView(*bomb);
  const auto countSmoke = [&] { return view.GetNode().GetAllBelow<ParticleSystem>().size(); };
  const auto loadSmoke = [&] {
    for (int i = 0; i < 3; ++i) RunFrame(0.01);
  };
  const Node& shownInFlight = view.GetNode().Child("RootHide");
  view.OnAttachToEntity();
  loadSmoke();
  EXPECT_EQ(countSmoke(), 1);
  EXPECT_FALSE(shownInFlight.IsActive());
  RemoveEntity(*bomb);
  EXPECT_EQ(countSmoke(), 0);
  EXPECT_EQ(FindView(*AddBullet(stickyBomb)), &view);  // the next bomb gets this view
  EXPECT_TRUE(shownInFlight.IsActive());

  view.OnAttachToEntity();
  view.UnbindView();  // the bomb ends before its smoke is loaded
  loadSmoke();
  EXPECT_EQ(countSmoke(), 0);
}

// --- beams

TEST_F(BulletViewsTest, ViewsGetTheLengthAndThicknessOfTheirBeam) {
  const auto addBeam = [&](int id, float thickness, float length) -> LaserSegmentView& {
    auto& view = *FindView<LaserSegmentView>(*AddBullet(id));
    view.SetSize(thickness, length);
    return view;
  };
  // Each beam is twice as long as its mesh: 3.1, 1.6, 11 and 1.5 m. So the mesh gets a scale of 2.
  const auto& plain = addBeam(laser, 2, 6.2f);
  const Node& root = plain.GetNode().Child("JiguangRoot");
  EXPECT_FLOAT_EQ(root.local.position.z, -6.2f / 2);  // the middle of the beam, which ends at its view
  EXPECT_EQ(root.local.scale, (Vector3{2, 2, 1}));
  EXPECT_FLOAT_EQ(MeshScale(plain).x, 2);
  EXPECT_FLOAT_EQ(MeshScale(addBeam(shortLaser, 1, 3.2f)).x, 2);
  const auto& upright = addBeam(uprightLaser, 1, 22);
  const auto& growing = addBeam(growingLaser, 1, 3);
  EXPECT_EQ(MeshScale(growing).x, 0);
  RunFrame(0.02);
  EXPECT_FLOAT_EQ(MeshScale(growing).x, 2);
  EXPECT_EQ(MeshScale(upright), (Vector3{1, 1, 2}));
}

constexpr float thinPulse = 3, thickPulse = 4;  // the thickness of a beam's mesh pulses between these scales

TEST_F(BulletViewsTest, BeamsPulse) {
  const BaseEntityView& beam = *FindView(*AddBullet(laser));
  float thinnest = 99, thickest = 0;
  for (int i = 0; i < 30; ++i) {
    RunFrame(0.01);
    thinnest = std::min(thinnest, MeshScale(beam).y);
    thickest = std::max(thickest, MeshScale(beam).y);
  }
  EXPECT_NEAR(thinnest, thinPulse, 0.4);  // the last step may go a bit too far
  EXPECT_NEAR(thickest, thickPulse, 0.4);
}

TEST_F(BulletViewsTest, BeamsGetThinnerBeforeTheyDisappearUnlessTheyAreHidden) {
  const auto beam = AddBullet(laser), hidden = AddBullet(laser);
  const Weak<BaseEntityView> view = FindView(*beam);
  RunFrame(0.01);
  EXPECT_GT(MeshScale(*view).y, thinPulse);
  view->UnbindView();
  for (int i = 0; i < 3; ++i) RunFrame(0.01);
  EXPECT_EQ(FindView(*beam), view.Get());
  EXPECT_LT(MeshScale(*view).y, thinPulse - 1);
  for (int i = 0; i < 10; ++i) RunFrame(0.02);
  EXPECT_FALSE(FindView(*beam) || view->GetNode().IsActive());  // is in its pool
  EXPECT_EQ(MeshScale(*view), (Vector3{1, 1, 1}));              // as in the template, for the next beam

  FindView(*hidden)->SetActive(false);  // gets no frames in which it could get thinner
  FindView(*hidden)->UnbindView();
  EXPECT_FALSE(FindView(*hidden));
}

// --- areas

TEST_F(BulletViewsTest, ViewsGlideToTheirAreaWhenItMoves) {
  // Effects in "Held" can also be played without an area, and then last until their user ends them. Even so, they need
  // a view that follows an area.
  for (const char* const path : {"Effect/Prefab/4000001", "Effect/Held/4000214"}) {
    SCOPED_TRACE(path);
    constexpr int noTableRow = 0;
    const auto area = AddArea(path, noTableRow);
    const auto& view = FindOnly<EffectView>();
    const auto moveArea = [&](FP x) {  // returns where the view is after one frame
      constexpr FP speed = 5;
      MoveEntity(*area, {x, 0, 0}, speed);
      RunFrame(0.01);
      return PositionOf(view).x;
    };
    EXPECT_NEAR(moveArea(1.5_fp), 1.5, 1e-4);   // from more than 1 m away, the view jumps
    EXPECT_NEAR(moveArea(2), 1.55, 1e-4);       // by 0.01 s * 5 m/s
    EXPECT_NEAR(moveArea(1.6_fp), 1.58, 1e-4);  // 60 % of the last 0.05 m
    views.UnbindEffView(area->ID);
  }
}

TEST_F(BulletViewsTest, ViewsGetTheScaleOfTheirRowAtEachUse) {
  constexpr int largeEffect = 4999999, noTableRow = 0;
  AddToSampleGame("[Fx_fx]\niFxID sPath iScale\n4999999 Effect/Prefab/4999999 1500\n");  // iScale: in thousandths
  const std::string path = "Effect/Prefab/4999999";
  const auto first = AddArea(path, largeEffect);
  const Node& node = FindOnly<EffectView>().GetNode();
  EXPECT_EQ(node.local.scale.x, 1.5f);
  views.UnbindEffView(first->ID);
  views.UnbindEffView(AddArea(path, noTableRow)->ID);
  EXPECT_EQ(node.local.scale.x, 1);
  AddArea(path, largeEffect);
  EXPECT_TRUE(node.IsActive());  // all these areas have the same view
  EXPECT_EQ(node.local.scale.x, 1.5f);
  views.ReturnEffectsToPool();  // before the next map
  AddArea(path, largeEffect);
  EXPECT_TRUE(node.IsActive());
  EXPECT_EQ(node.local.scale.x, 1.5f);
}

// The same effect may show an area, or be played once.
TEST_F(BulletViewsTest, EffectsStayAsLongAsTheirAreaAndOtherwiseEndByThemselves) {
  const std::string path = "Effect/Prefab/4000240";
  const auto area = AddArea(path, 4000240);
  const Weak<Node> effect = &FindOnly<EffectView>().GetNode();
  const auto wait = [&](double seconds) {
    for (; seconds > 0; seconds -= 0.5) RunFrame(0.5);
  };
  wait(5);
  EXPECT_TRUE(effect->IsActive());
  views.UnbindEffView(area->ID);
  EXPECT_FALSE(effect->IsActive());

  constexpr float ownScale = 0;
  for (const float scale : {ownScale, 2.f, ownScale}) {
    views.EffPlayByPath(path, {}, {.scale = scale});
    EXPECT_TRUE(effect->IsActive());  // the pool hands out the same object
    EXPECT_EQ(effect->local.scale.x, scale == ownScale ? 1 : scale);
    wait(3);  // it ends after 2 s
    EXPECT_FALSE(effect->IsActive());
  }
}

TEST_F(BulletViewsTest, ViewsAreNotShownWhenTheirEffectEndsBeforeTheTemplateIsLoaded) {
  for (const bool endsEarly : {true, false}) {
    const auto effect = Make<EffectEntity>();
    effect->ID = ++lastEffect;
    views.BindEffView(effect, "Effect/Prefab/Late", {1, 1, 1}, noCaller);
    if (endsEarly) views.UnbindEffView(effect->ID);
    for (int i = 0; i < 3; ++i) RunFrame(0.01);  // until the template is loaded
    EXPECT_EQ(views.EffectPoolRoot()->GetAllBelow<EffectView>().size(), endsEarly ? 0 : 1);
  }
}

// A warning on the floor shows where a monster will strike. Its files have "pev" in their names.
TEST_F(BulletViewsTest, WarningsOpenAndCloseAndPulseWhenTheLogicAsksForIt) {
  constexpr int noTableRow = 0;
  const auto warning = AddArea("Effect/Prefab/Monster/Pev/Line_Pev", noTableRow);
  auto& view = FindOnly<EffectView>();
  const auto& clips = view.GetNode().Require<ClipPlayer>();
  const auto battle = Make<MBattleLogic>();
  const auto postAsLogic = [&](auto event) { battle->HandleEvent(*Make<EventOf<decltype(event)>>(event)); };
  postAsLogic(LMEvent_Warning{.awrning = Ref(&view), .isTrue = true});
  EXPECT_TRUE(clips.IsPlaying("pevopen"));
  postAsLogic(LMEvent_Warning{.awrning = Ref(&view), .isTrue = false});
  EXPECT_TRUE(clips.IsPlaying("pevoclose"));

  const auto opacity = [&] {
    const auto& line = view.GetNode().Child("line").Require<SpriteRenderer>();
    return std::get<Color>(line.sharedMaterial->properties.at("_Color")).a;
  };
  postAsLogic(LMEvent_StartEffectShine{.ID = warning->ID, .Interval = 0.2_fp});
  RunFrame(0.1);
  const float before = opacity();
  RunFrame(0.05);
  EXPECT_NE(opacity(), before);
  postAsLogic(LMEvent_EndEffectShine{.ID = warning->ID});
  EXPECT_FALSE(view.GetNode().Require<RenderShine>().IsEnabled());
}

// The talent 祝福 ("blessing") protects the hero again and again. Before each protection ends, its effect pulses.
TEST_F(BulletViewsTest, TheNextEffectIsOpaqueWhenTheOneBeforeHasPulsed) {
  constexpr const char* path = "Effect/Prefab/Monster/Pev/Line_Pev";
  constexpr int noTableRow = 0;
  for (const bool endsByItself : {true, false}) {  // false: the hero loses the talent while the effect pulses
    const auto effect = AddArea(path, noTableRow);
    const auto& line = FindOnly<EffectView>().GetNode().Child("line").Require<SpriteRenderer>();
    const auto opacity = [&] { return std::get<Color>(line.sharedMaterial->properties.at("_Color")).a; };
    views.StartEffectShine(effect->ID, 0.2f);
    RunFrame(0.1);
    EXPECT_LT(opacity(), 0.9f);
    if (endsByItself) views.EndEffectShine(effect->ID);
    views.UnbindEffView(effect->ID);
    const auto next = AddArea(path, noTableRow);
    RunFrame(0.05);
    EXPECT_EQ(opacity(), 1);
    views.UnbindEffView(next->ID);
  }
}

TEST_F(BulletViewsTest, DebugLinesDisappearAfterTheirDuration) {
  const auto battle = Make<MBattleLogic>();
  RunFrame(0);
  const auto drawFor100Ms = [&](ConsoleColor color) {
    battle->HandleEvent(*Make<EventOf<LMEvent_DrawRay>>(
        LMEvent_DrawRay{.start = {1, 0, 0}, .dir = {0, 0, 2}, .duration = 0.1_fp, .color = color}));
  };
  drawFor100Ms(ConsoleColor::Red);
  RunFrame(0.06);
  drawFor100Ms(ConsoleColor::Green);
  ASSERT_EQ(DebugLines::all.size(), 2);
  EXPECT_EQ(DebugLines::all[0].end, (Vector3{1, 0, 2}));
  constexpr Color red{1, 0, 0};
  EXPECT_EQ(DebugLines::all[0].color, red);
  RunFrame(0.06);
  drawFor100Ms(ConsoleColor::Blue);
  EXPECT_EQ(DebugLines::all.size(), 2);  // green and blue
}

TEST_F(BulletViewsTest, BeamsAndLinesOfEffectsGetTheirLength) {
  views.EffPlayByPath("Effect/Prefab/Hero/CreateBullet/CreateHeroBullet_8001", {}, {.beamLength = 6});
  RunFrame(0);
  const auto& effects = Node::Find("EffParent")->Children();
  ASSERT_EQ(effects.size(), 1);
  EXPECT_EQ(effects[0]->Child("pev").local.scale, (Vector3{1, 1, 0.5f}));  // the template's beam has a length of 12

  constexpr int lightning = 4000231;
  for (const int length : {7, 0}) {  // the second one gets the view of the first
    const auto area = AddArea("Effect/Prefab/4000231", lightning, {0, 0, length});
    EXPECT_EQ(FindOnly<EffectViewLinkLine>().GetNode().Child("line").local.scale, (Vector3{1, float(length), 1}));
    views.UnbindEffView(area->ID);
  }
}

TEST_F(BulletViewsTest, TheLastDropsOfASprayStayForASecond) {
  constexpr int spray = 4000164;
  const auto area = AddArea("Effect/Prefab/4000164", spray);
  const Weak<DropSprayView> view = &FindOnly<DropSprayView>();
  const auto& drops = view->GetNode().Child("spray").Require<ParticleSystem>();
  EXPECT_EQ(drops.emissionRate, 30);
  // The end of an area posts two events, which do this.
  view->UnbindView();
  views.UnbindEffView(area->ID);
  EXPECT_EQ(drops.emissionRate, 0);
  RunFrame(0.9);
  EXPECT_TRUE(view->GetNode().IsActive());
  RunFrame(0.2);
  EXPECT_FALSE(view->GetNode().IsActive());
}

// --- parts of bosses

TEST_F(BulletViewsTest, TheWardensShieldFlashesForASecondWhenItIsHit) {
  constexpr int shieldOfWarden = 15000705;
  const auto shield = AddEntity(ETypeEntity::EntityComp, shieldOfWarden);
  auto& view = *FindView<WardenShieldView>(*shield);
  const Node& flash = view.GetNode().Child("hitEff");
  EXPECT_FALSE(flash.IsActive());
  view.OnHit();
  RunFrame(0.5);
  view.OnHit();  // the flash begins again
  RunFrame(0.9);
  EXPECT_TRUE(flash.IsActive());
  RunFrame(0.2);
  EXPECT_FALSE(flash.IsActive());
}
