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

constexpr int shot = 80001001, thrownBlade = 2000021, ring = 2001106, stickyBomb = 1010014, laser = 1010105;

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
    views.BindEffView(effect, path, {1, 1, 1}, 0);
    RunFrame(0);
    RunFrame(0);
    return effect;
  }
  template <class View>
  View& FindOnly() {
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
  static Vector3 MeshScale(const BaseEntityView& view) {
    return view.GetNode().Child("JiguangRoot/Jiguang").local.scale;
  }

  int lastEffect = 1000;
};

}  // namespace

TEST_F(BulletViewsTest, ViewsKeepTheirModelWhenThePoolLendsThemAgain) {
  const auto first = AddBullet(shot, 2);
  const Weak<BaseEntityView> view = FindView(*first);
  const auto& models = view->GetNode().Child("child").Children();
  ASSERT_EQ(models.size(), 1);
  EXPECT_EQ(models[0]->local.scale.x, 2);
  EXPECT_THAT(models[0]->GetAllBelow<BaseEntityView>(), IsEmpty());
  view->UnbindView();
  EXPECT_FALSE(FindView(*first) || view->GetNode().IsActive());
  EXPECT_EQ(FindView(*AddBullet(shot)), view.Get());
  ASSERT_EQ(models.size(), 1);
  EXPECT_EQ(models[0]->local.scale.x, 2);
}

TEST_F(BulletViewsTest, ViewsFollowTheirBulletInTheWayOfTheirClass) {
  const struct {
    const char* what;
    int id;
    TSVector bullet;
    FP speed;
    Vector3 view;  // after 0.1 s
  } cases[] = {
      {"a bullet without speed", shot, {3, 0, 0}, 0, {3, 0, 0}},
      {"a thrown blade closes in", thrownBlade, {1, 0, 0}, 5, {0.6f, 0, 0}},
      {"and arrives", thrownBlade, {0.005_fp, 0, 0}, 5, {0.005f, 0, 0}},
      {"a ring is where it is", ring, {0.5_fp, 0, 0}, 5, {0.5f, 0, 0}},
      {"nearly", ring, {0.008_fp, 0, 0}, 5, {0.0056f, 0, 0}},
      {"a bomb rises", 11000201, {4, 2, 0}, 5, {0.5f, 1.2f, 0}},
  };
  for (const auto& [what, id, place, speed, expected] : cases) {
    const auto bullet = AddBullet(id);
    MoveEntity(*bullet, place, speed);
    RunFrame(0.1);
    EXPECT_LT((PositionOf(*FindView(*bullet)) - expected).Length(), 1e-4f) << what;
    RemoveEntity(*bullet);
  }
}

TEST_F(BulletViewsTest, ViewsTurnIntoTheDirectionOfTheirFlight) {
  const auto bullet = AddBullet(2000328);
  MoveEntity(*bullet, {1, 0, 0}, 5);
  RunFrame(0.02);
  EXPECT_NEAR(FindView(*bullet)->GetNode().WorldTransform().Forward().x, 1, 1e-4);
}

TEST_F(BulletViewsTest, ViewsShowSmokeWhileTheirBombSticksToAnEntity) {
  const auto bomb = AddBullet(stickyBomb);
  BaseEntityView& view = *FindView(*bomb);
  const auto smoke = [&] { return view.GetNode().GetAllBelow<ParticleSystem>().size(); };
  view.OnAttachToEntity();
  for (int i = 0; i < 3; ++i) RunFrame(0.01);
  EXPECT_EQ(smoke(), 1);
  EXPECT_FALSE(view.GetNode().Child("RootHide").IsActive());
  RemoveEntity(*bomb);
  EXPECT_EQ(smoke(), 0);
  EXPECT_EQ(FindView(*AddBullet(stickyBomb)), &view);
  EXPECT_TRUE(view.GetNode().Child("RootHide").IsActive());

  view.OnAttachToEntity();  // the smoke will be loaded after the end of the bomb
  view.UnbindView();
  for (int i = 0; i < 3; ++i) RunFrame(0.01);
  EXPECT_EQ(smoke(), 0);
}

// --- beams

TEST_F(BulletViewsTest, ViewsGetTheLengthAndThicknessOfTheirBeam) {
  const auto beam = [&](int id, float width, float height) -> BulletSubLaserView& {
    auto& view = *FindView<BulletSubLaserView>(*AddBullet(id));
    view.SetSize(width, height);
    return view;
  };
  const auto& plain = beam(laser, 2, 6.2f);
  EXPECT_FLOAT_EQ(plain.GetNode().Child("JiguangRoot").local.position.z, -3.1f);
  EXPECT_EQ(plain.GetNode().Child("JiguangRoot").local.scale, (Vector3{2, 2, 1}));
  EXPECT_FLOAT_EQ(MeshScale(plain).x, 2);
  EXPECT_FLOAT_EQ(MeshScale(beam(1010111, 1, 3.2f)).x, 2);
  const auto& upright = beam(200033201, 1, 22);
  const auto& growing = beam(2000045, 1, 3);
  EXPECT_EQ(MeshScale(growing).x, 0);
  RunFrame(0.02);
  EXPECT_FLOAT_EQ(MeshScale(growing).x, 2);
  EXPECT_EQ(MeshScale(upright), (Vector3{1, 1, 2}));
  EXPECT_LT(MeshScale(plain).y, 4);  // it pulses
}

TEST_F(BulletViewsTest, ViewsGetThinnerBeforeTheyDisappearUnlessTheyAreHidden) {
  const auto beam = AddBullet(laser), hidden = AddBullet(laser);
  const Weak<BaseEntityView> view = FindView(*beam);
  view->UnbindView();
  RunFrame(0.01);
  EXPECT_EQ(FindView(*beam), view.Get());
  for (int i = 0; i < 10; ++i) RunFrame(0.02);
  EXPECT_FALSE(FindView(*beam) || view->GetNode().IsActive());
  EXPECT_EQ(MeshScale(*view), (Vector3{1, 1, 1}));

  FindView(*hidden)->SetActive(false);
  FindView(*hidden)->UnbindView();
  EXPECT_FALSE(FindView(*hidden));
}

// --- areas

TEST_F(BulletViewsTest, ViewsGlideToTheirAreaWhenItMoves) {
  const auto area = AddArea("Effect/Prefab/4000001", 4000001);
  const auto& view = FindOnly<EffectView>();
  for (const auto& [to, expected] : {std::pair(1.5f, 1.5f), std::pair(2.f, 1.55f), std::pair(1.6f, 1.58f)}) {
    MoveEntity(*area, {FP::FromFloat(to), 0, 0}, 5);
    RunFrame(0.01);
    EXPECT_NEAR(PositionOf(view).x, expected, 1e-4);
  }
}

TEST_F(BulletViewsTest, ViewsGetTheScaleOfTheirRowOnlyAtTheFirstUse) {
  AddToSampleGame("[Fx_fx]\niFxID sPath iScale\n4999999 Effect/Prefab/4999999 1500\n");
  const std::string path = "Effect/Prefab/4999999";
  const auto first = AddArea(path, 4999999);
  const Node& node = FindOnly<EffectView>().GetNode();
  EXPECT_EQ(node.local.scale.x, 1.5f);
  views.UnbindEffView(first->ID);
  AddArea(path, 4999999);
  EXPECT_TRUE(node.IsActive());
  EXPECT_EQ(node.local.scale.x, 1);
}

// An effect that marks a place on the floor stays as long as the logic wants. The same effect may also be played once.
TEST_F(BulletViewsTest, ViewsStayAsLongAsTheirAreaAndOtherwiseEndByThemselves) {
  const std::string path = "Effect/Prefab/4000240";
  const auto mark = AddArea(path, 4000240);
  const Weak<Node> held = &FindOnly<EffectView>().GetNode();
  const auto pass = [&](double seconds) {
    for (; seconds > 0; seconds -= 0.5) RunFrame(0.5);
  };
  pass(5);
  EXPECT_TRUE(held->IsActive());
  views.UnbindEffView(mark->ID);
  EXPECT_FALSE(held->IsActive());
  for (const float scale : {0, 2, 0}) {
    views.EffPlayByPath(path, {}, {.scale = scale});
    EXPECT_TRUE(held->IsActive());
    EXPECT_EQ(held->local.scale.x, scale > 0 ? scale : 1);
    pass(3);
    EXPECT_FALSE(held->IsActive());
  }
}

TEST_F(BulletViewsTest, ViewsAreNotShownWhenTheirEffectEndsBeforeTheTemplateIsLoaded) {
  const auto effect = Make<EffectEntity>();
  effect->ID = ++lastEffect;
  views.BindEffView(effect, "Effect/Prefab/Late", {1, 1, 1}, 0);
  views.UnbindEffView(effect->ID);
  for (int i = 0; i < 3; ++i) RunFrame(0.01);
  EXPECT_THAT(views.EffectPoolRoot()->GetAllBelow<EffectView>(), IsEmpty());
}

TEST_F(BulletViewsTest, ViewsPlayTheClipsOfAWarningAndPulseWhenTold) {
  const auto warning = AddArea("Effect/Prefab/Monster/Pev/Line_Pev", 0);
  const auto& view = FindOnly<EffectView>();
  const auto& clips = view.GetNode().Require<ClipPlayer>();
  views.Earlywarning(view, true);
  EXPECT_TRUE(clips.IsPlaying("pevopen"));
  views.Earlywarning(view, false);
  EXPECT_TRUE(clips.IsPlaying("pevoclose"));

  const auto battle = Make<MBattleLogic>();
  const auto tell = [&](auto event) { battle->HandleEvent(*Make<EventOf<decltype(event)>>(event)); };
  tell(LMEvent_StartEffectShine{.ID = warning->ID, .Interval = 0.2_fp});
  RunFrame(0.1);
  const auto& line = view.GetNode().Child("line").Require<SpriteRenderer>();
  const float alpha = std::get<Color>(line.sharedMaterial->properties.at("_Color")).a;
  RunFrame(0.05);
  EXPECT_NE(std::get<Color>(line.sharedMaterial->properties.at("_Color")).a, alpha);
  tell(LMEvent_EndEffectShine{.ID = warning->ID});
  EXPECT_FALSE(view.GetNode().Require<RenderShine>().IsEnabled());
}

TEST_F(BulletViewsTest, DebugLinesDisappearAfterTheirDuration) {
  const auto battle = Make<MBattleLogic>();
  RunFrame(0);
  const auto draw = [&](ConsoleColor color) {
    battle->HandleEvent(*Make<EventOf<LMEvent_DrawRay>>(
        LMEvent_DrawRay{.start = {1, 0, 0}, .dir = {0, 0, 2}, .duration = 0.1_fp, .color = color}));
  };
  draw(ConsoleColor::Red);
  RunFrame(0.06);
  draw(ConsoleColor::Green);
  ASSERT_EQ(DebugLines::all.size(), 2);
  EXPECT_EQ(DebugLines::all[0].end, (Vector3{1, 0, 2}));
  EXPECT_EQ(DebugLines::all[0].color, (Color{1, 0, 0}));
  RunFrame(0.06);
  draw(ConsoleColor::Blue);
  EXPECT_EQ(DebugLines::all.size(), 2);
}

TEST_F(BulletViewsTest, ViewsStretchBeamsAndLinesAndLetTheLastDropsOfASprayFall) {
  views.EffPlayByPath("Effect/Prefab/Hero/CreateBullet/CreateHeroBullet_8001", {}, {.beamLength = 6});
  RunFrame(0);
  const auto& shots = Node::Find("EffParent")->Children();
  ASSERT_EQ(shots.size(), 1);
  EXPECT_EQ(shots[0]->Child("pev").local.scale, (Vector3{1, 1, 0.5f}));

  AddArea("Effect/Prefab/4000231", 4000231, {0, 0, 7});
  EXPECT_EQ(FindOnly<EffectViewLinkLine>().GetNode().Child("line").local.scale, (Vector3{1, 7, 1}));

  const auto area = AddArea("Effect/Prefab/4000164", 4000164);
  const Weak<EffectView4000164> spray = &FindOnly<EffectView4000164>();
  const auto& drops = spray->GetNode().Child("spray").Require<ParticleSystem>();
  EXPECT_EQ(drops.emissionRate, 30);
  spray->UnbindView();
  views.UnbindEffView(area->ID);
  EXPECT_EQ(drops.emissionRate, 0);
  RunFrame(0.9);
  EXPECT_TRUE(spray->GetNode().IsActive());
  RunFrame(0.2);
  EXPECT_FALSE(spray->GetNode().IsActive());
}

TEST_F(BulletViewsTest, ViewsFlashForASecondWhenTheirShieldIsHit) {
  const auto shield = AddEntity(ETypeEntity::EntityComp, 15000705);
  auto& view = *FindView<EntityCompView15000705>(*shield);
  const Node& flash = view.GetNode().Child("hitEff");
  EXPECT_FALSE(flash.IsActive());
  view.OnHit();
  RunFrame(0.5);
  view.OnHit();
  EXPECT_TRUE(flash.IsActive());
  RunFrame(0.6);
  EXPECT_FALSE(flash.IsActive());
}
