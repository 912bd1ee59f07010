#include <gmock/gmock.h>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/world/battle_context.h"
#include "battle/world/hit.h"
#include "shell/app/scene_state.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/screen_rect.h"
#include "support/view_stage.h"
#include "ui/framework/app_panel.h"
#include "view/animator_view.h"
#include "view/hero/player_view.h"
#include "view/hud/event_name.h"
#include "view/hud/hero_hp_slider.h"
#include "view/hud/hp_change_text.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int spark = 4000098;  // an effect

struct HeroTest : ViewTest {
  HeroTest() { CGameBootState::SceneState = ESceneState::Battle; }
  ~HeroTest() override { CGameBootState::SceneState = ESceneState::None; }

  Ref<Player> AddHero(TSVector position = {}) { return AddOwnHero(position); }
  Ref<Player> AddFriend() { return AddEntity<Player>(ETypeEntity::Hero, 1001); }
  std::vector<std::string> TextsOnScreen() {  // the numbers that rise from entities
    std::vector<std::string> found;
    for (const HpChangeText* const text : views.UIRoot_Common()->GetAllBelow<HpChangeText>()) {
      found.push_back(text->GetNode().Child("NumAdd").Require<Text>().text);
    }
    return found;
  }
  template <class T>
  static T& FindPart(const HeroHpSlider& bar, const char* path) {
    return bar.GetNode().Child(path).Require<T>();
  }
};

}  // namespace

// --- the bar

TEST_F(HeroTest, DrawsTheShieldBehindTheHitPoints) {
  const auto hero = AddHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  const HeroHpSlider& bar = *view.GetHpSlider();
  const float width = FindPart<Rectangle>(bar, "HPandShield").Size().x;
  const auto& hp = FindPart<Rectangle>(bar, "HPandShield/ImgHP");
  const auto& shield = FindPart<Rectangle>(bar, "HPandShield/ImgSheildSlider");
  view.SetHpValue(150, 300);
  EXPECT_FLOAT_EQ(hp.Size().x, width);
  EXPECT_FLOAT_EQ(FindPart<Image>(bar, "HPandShield/ImgHP").fillAmount, 0.5f);
  view.SetSheildValue(100);
  EXPECT_FLOAT_EQ(hp.Size().x, width * 3 / 4);
  EXPECT_FLOAT_EQ(shield.Size().x, width / 4);
  EXPECT_FLOAT_EQ(shield.AnchoredPosition().x, width * 3 / 8);
  EXPECT_EQ(FindPart<Text>(bar, "TxtHpShieldNum").text, "150+100");
  view.SetHpValue(300, 300);
  view.SetSheildValue(600);
  const ScreenRect whole = ScreenRectOf(FindPart<Rectangle>(bar, "HPandShield").GetNode());
  EXPECT_TRUE(ScreenRectOf(hp.GetNode()).IsInside(whole));
  EXPECT_TRUE(ScreenRectOf(shield.GetNode()).IsInside(whole));
  EXPECT_FLOAT_EQ(ScreenRectOf(hp.GetNode()).min.x, whole.min.x);
}

TEST_F(HeroTest, CountsDownTheBuffOfFoodInBattleTime) {
  const auto hero = AddHero();
  HeroHpSlider& bar = *FindView<PlayerView>(*hero)->GetHpSlider();
  const Node& row = bar.GetNode().Child("FoodBuffListParent/icons");
  bar.FoodBuffs->OnAddFoodBuff(5002, 3);
  std::vector<std::string> seen;
  for (int i = 0; i < 5; ++i) {
    RunFrame(60);  // a pause: a minute without battle time
    RunBattleFrame(i == 0 ? 0.01 : 1);
    seen.push_back(row.Children()[0]->Child("TxtCountdown").Require<Text>().text);
  }
  EXPECT_THAT(seen, ElementsAre("3", "2", "1", "0", "0"));
  bar.FoodBuffs->OnAddFoodBuff(5002, 9);  // more of the same food
  RunBattleFrame(1);
  ASSERT_EQ(row.Children().size(), 1);
  EXPECT_EQ(row.Children()[0]->Child("TxtCountdown").Require<Text>().text, "9");
  bar.FoodBuffs->OnRemoveBuff(5002);
  EXPECT_THAT(row.Children(), IsEmpty());

  bar.Buffs->OnAddBuff(5002, 1);  // the same icon, but without a countdown
  const Node& buffs = bar.GetNode().Child("BuffListParent/icons");
  RunFrame(1);
  EXPECT_EQ(buffs.Children()[0]->Child("TxtCountdown").Require<Text>().text, "");
  bar.Buffs->OnAddBuff(5001, 1);
  bar.Buffs->OnAddBuff(5003, 1);
  RunFrame(0);
  ExpectNoOverlap(buffs.GetAllBelow<BuffIconItem>());
  bar.Buffs->OnRemoveBuff(5002);
  bar.Buffs->OnAddBuff(5002, 1);
  RunFrame(0);
  ExpectNoOverlap(buffs.GetAllBelow<BuffIconItem>());
}

// A hero is hidden while he uses a portal, for example. The battle and the buffs of food go on.
TEST_F(HeroTest, CountsDownTheBuffOfFoodWhileTheHeroIsHidden) {
  const auto hero = AddHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  view.GetHpSlider()->FoodBuffs->OnAddFoodBuff(5002, 20);
  RunBattleFrame(0.01);
  const Text& number = view.GetHpSlider()
                           ->GetNode()
                           .Child("FoodBuffListParent/icons")
                           .Children()[0]
                           ->Child("TxtCountdown")
                           .Require<Text>();
  RunBattleFrame(2);
  view.SetActive(false);
  for (int i = 0; i < 4; ++i) RunBattleFrame(1);
  view.SetActive(true);
  EXPECT_TRUE(number.GetNode().IsActive());
  RunBattleFrame(0.1);
  EXPECT_EQ(number.text, "14");
}

TEST_F(HeroTest, ShowsTheChargeOfTheWeaponAsCellsOrAsAGauge) {
  const auto hero = AddHero();
  HeroHpSlider& bar = *FindView<PlayerView>(*hero)->GetHpSlider();
  const auto cells = [&] {
    std::string states;
    for (const auto& cell : bar.GetNode().Child("RootCumulate").Children()) {
      states += cell->Child("IconItem").Require<Image>().sprite->path.back();
    }
    return states;
  };
  LMEvent_CumulateStateChange charge{.EachTime = 0.5_fp, .GridNum = 4, .IsShow = true, .ForceSet = true};
  bar.Charge->OnEnterCumulate(charge);
  RunBattleFrame(1.2);
  RunFrame(60);                // a pause
  EXPECT_EQ(cells(), "3321");  // full, full, filling, empty
  ExpectNoOverlap(bar.GetNode().Child("RootCumulate").GetAllBelow<CumulateIconItem>());
  RunBattleFrame(0.9);
  EXPECT_EQ(cells(), "3333");
  bar.Charge->OnExitCumulate(charge);
  EXPECT_EQ(cells(), "1111");
  bar.Charge->OnCumulateNumChange(2, 3, true);
  EXPECT_EQ(cells(), "331");

  const auto& gauge = FindPart<Image>(bar, "ImgCumulateSlider");
  charge.ForceSet = false;
  bar.Charge->OnEnterCumulate(charge);
  RunBattleFrame(1);
  RunFrame(60);
  EXPECT_FLOAT_EQ(gauge.fillAmount, 0.5f);
  bar.Charge->OnExitCumulate(charge);
  RunFrame(1);
  EXPECT_EQ(gauge.fillAmount, 0);
}

// The templates of icons and cells must not be visible.
TEST_F(HeroTest, StartsWithoutBuffsAndCharge) {
  const auto hero = AddHero();
  const HeroHpSlider& bar = *FindView<PlayerView>(*hero)->GetHpSlider();
  EXPECT_EQ(FindPart<Image>(bar, "ImgCumulateSlider").fillAmount, 0);
  for (const char* const row : {"BuffListParent/icons", "FoodBuffListParent/icons", "RootCumulate"}) {
    EXPECT_THAT(bar.GetNode().Child(row).Children(), IsEmpty());
  }
}

TEST_F(HeroTest, ShowsTheHighestAchievementOnceWhenTheHeroAppears) {
  const auto hero = AddHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  const Node& honour = view.GetHpSlider()->GetNode().Child("ImgAchieIcon");
  RunFrame(0.01);
  view.SetActive(false);  // a hero is hidden until he enters the map
  for (int i = 0; i < 10; ++i) RunFrame(0.5);
  view.SetActive(true);
  std::string seen;
  for (int i = 0; i < 12; ++i) {
    RunFrame(0.5);
    seen += honour.IsActive() ? '+' : '-';
  }
  EXPECT_THAT(seen, testing::MatchesRegex("-+\\+\\+\\+\\+\\+\\+-+"));
  view.SetActive(false);
  view.SetActive(true);
  for (int i = 0; i < 4; ++i) RunFrame(0.5);
  EXPECT_FALSE(honour.IsActive());  // only the first time
}

// --- hits

TEST_F(HeroTest, ShowsOneNumberInEachFrameWhenEntitiesAreHit) {
  const auto hero = AddHero();
  const auto leaver = AddEntity<MonsterEntity>(ETypeEntity::Monster, 100101);
  RunFrame(0.01);
  FindView<EntityView>(*hero)->BeHit({.Num = -120, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*leaver)->BeHit({.Num = 5, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*hero)->BeHit({.Num = 35, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*hero)->BeHit({.Num = 0, .AtkType = EAttackType::Normal});
  EXPECT_THAT(TextsOnScreen(), IsEmpty());
  RunFrame(0.01);
  EXPECT_THAT(TextsOnScreen(), ElementsAre("暴击 HP-120"));
  RemoveEntity(*leaver);  // his number is dropped, and the next one appears in this frame
  RunFrame(0.01);
  EXPECT_THAT(TextsOnScreen(), ElementsAre("暴击 HP-120", "HP+35"));
  for (int i = 0; i < 8; ++i) RunFrame(0.1);
  EXPECT_THAT(TextsOnScreen(), IsEmpty());
}

TEST_F(HeroTest, ShowsTheGainedExperienceAlsoWhenTheHeroReachesALevel) {
  const auto hero = AddHero();
  auto& view = *FindView<PlayerView>(*hero);
  RunFrame(0.01);
  view.UpdateExp(13, 1, 17, 1, 20);
  view.UpdateExp(17, 1, 0, 2, 20);
  RunFrame(0.01);
  RunFrame(0.01);
  EXPECT_THAT(TextsOnScreen(), ElementsAre("EXP+4", "EXP+3"));
}

TEST_F(HeroTest, FlashesWhiteWhenHitButNotWhenHealed) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto& body = view.Mask->Body->Require<SkinnedMeshRenderer>();
  const auto power = [&] { return std::get<float>(body.sharedMaterial->properties["_RimPower"]); };
  view.BeHit({.Num = -1, .AtkType = EAttackType::Normal});
  RunFrame(0.1);
  EXPECT_NEAR(power(), std::sin(1), 1e-3);
  EXPECT_EQ(body.sharedMaterial->shader, "Custom/Rim001");
  view.BeHit({.Num = 7, .AtkType = EAttackType::Normal});  // a healing
  RunFrame(0.21);
  EXPECT_EQ(power(), 0);
}

TEST_F(HeroTest, CarriesEffectsThatArePlayedOnTheBody) {
  const auto hero = AddHero({2, 0, 0});
  EntityView& view = *FindView<EntityView>(*hero);
  Transform place = view.GetNode().WorldTransform();
  place.rotation = Quaternion::Euler(0, 90, 0);
  view.GetNode().SetWorldTransform(place);
  views.EntityPlayEff({.view = Ref(&view), .fxID = spark, .setPos = true, .fowardDis = 1.5f, .scale = 2});
  RunFrame(0);
  RunFrame(0);
  const auto& carried = view.Mask->EffectMask->Children();
  ASSERT_EQ(carried.size(), 1);
  const Weak<Node> effect = carried[0].Get();
  EXPECT_LT((effect->WorldTransform().position - Vector3{3.5f, 0, 0}).Length(), 1e-4f);
  EXPECT_EQ(effect->WorldTransform().scale, (Vector3{2, 2, 2}));
  for (int i = 0; i < 5; ++i) RunFrame(0.5);
  EXPECT_FALSE(effect->IsActive());  // it has ended
  view.PlayEffect(spark, {});
  EXPECT_TRUE(effect->IsActive());
  RemoveEntity(*hero);
  EXPECT_FALSE(effect);  // it was destroyed with his view
}

// The effect of a weapon in use may be loaded after the weapon was put away.
TEST_F(HeroTest, ShowsNoWeaponEffectThatIsLoadedTooLate) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto shown = [&] {
    for (int i = 0; i < 3; ++i) RunFrame(0.1);
    return view.GetNode().GetAllBelow<ParticleSystem>().size();
  };
  view.PlayActiveDisableEffect(true, spark);
  view.PlayActiveDisableEffect(true, spark);
  EXPECT_EQ(shown(), 1);
  view.DestroyActiveFxOnDisableEff();
  EXPECT_EQ(shown(), 0);
  view.PlayActiveDisableEffect(true, spark);
  view.DestroyActiveFxOnDisableEff();
  EXPECT_EQ(shown(), 0);
}

TEST_F(HeroTest, GetsItsMaterialsBackWhenInvisibilityEnds) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto& body = view.Mask->Body->Require<SkinnedMeshRenderer>();
  const auto look = body.sharedMaterial;
  view.StartInvisible();
  EXPECT_NE(body.sharedMaterial, look);
  view.StartInvisible();
  view.ResumeVisible();
  EXPECT_EQ(body.sharedMaterial, look);
}

// Such as a hero who is running when the next map begins.
TEST_F(HeroTest, GoesOnWithItsClipWhenItIsShownAgain) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  auto& animator = view.GetNode().Require<MarlAnimatorView>();
  animator.ManualSetAniObj(&body);
  animator.Play("Run", 0);
  view.SetActive(false);
  view.SetActive(true);
  EXPECT_TRUE(body.IsPlaying("Run"));
  view.SetActive(false);
  animator.Play("Dizzy", 0);  // begins while he is hidden
  view.SetActive(true);
  EXPECT_TRUE(body.IsPlaying("Dizzy"));
}

TEST_F(HeroTest, GoesOnWithItsClipWhenTheModelLacksTheNextOne) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  auto& animator = view.GetNode().Require<MarlAnimatorView>();
  animator.ManualSetAniObj(&body);
  animator.Play("Run", 0);
  for (const char* const missing : {"", "NoSuchClip"}) {  // some blades have no clip for a blow on the way
    animator.Play(missing, 0);
    EXPECT_TRUE(body.IsPlaying("Run")) << missing;
    view.SetActive(false);
    view.SetActive(true);
    EXPECT_TRUE(body.IsPlaying("Run")) << missing;
  }
}

TEST_F(HeroTest, RepeatsTheClipsOfAttacksOnTheWay) {
  const auto hero = AddHero();
  ClipPlayer& body = *FindView<EntityView>(*hero)->Mask->AnimatorBodyObj;
  for (const char* const clip : {"FowardAttackPrev", "BackAttackPrev", "FowardCumulate", "BackCumulate"}) {
    EXPECT_TRUE(body.Play(clip)) << clip;
    for (int i = 0; i < 100; ++i) RunFrame(0.033);
    EXPECT_TRUE(body.IsPlaying(clip)) << clip;
  }
}

// --- weapons

TEST_F(HeroTest, ReplacesTheModelWhenTheWeaponChanges) {
  const auto hero = AddHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto held = [&] {
    std::vector<std::string> names;
    for (const auto& model : view.Mask->RightWeapon->Children()) names.push_back(model->name);
    return names;
  };
  view.ChangeMainWeapon({}, {.ID = 80001});
  view.ChangeMainWeapon({.ID = 80001}, {.ID = 90001, .HasSecondWeapon = true});
  EXPECT_THAT(held(), ElementsAre("Weapon90001"));
  view.ChangeSecondaryWeapon({}, {.ID = 80001});  // hidden: the main weapon comes with a second one
  EXPECT_THAT(held(), ElementsAre("Weapon90001"));
  view.ShowWeaponObj(false);
  EXPECT_FALSE(view.Mask->RightWeapon->IsActive());
}

// --- a team battle

namespace {

// A fake of the logic, which allows all steps of the own hero's view, or none if canMove is false.
struct PredictionTest : HeroTest, Bridges {
  PredictionTest() { X2LBridge::Instance()->AttachListener(M2L_PlayerPosDelta::Key, logic.Get()); }
  void PushStick(TSVector direction, int frames) {
    for (int i = 0; i < frames; ++i) {
      if (direction != TSVector()) App_Panel::Instance().DispatchEvent(QVMonoEvent::PLAYER_INPUT_EVENT, 0, {direction});
      RunFrame(1.0 / 60);
      DeliverEvents();
    }
  }
  struct Logic : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& step = event.As<M2L_PlayerPosDelta>();
      startCount += step.bPlayAnim;
      X2MBridge::Send_L2M_PlayerPosDelta(step.entityID, canMove ? step.posDelta : TSVector(), step.bPlayAnim);
      return true;
    }
    bool canMove = true;
    int startCount = 0;
  };
  const Ref<Logic> logic = Make<Logic>();
};

}  // namespace

TEST_F(PredictionTest, MovesTheOwnHeroBeforeTheLogicDoes) {
  const auto hero = AddHero();
  viewStates[hero->ID].viewMayFollow = false;  // as long as he walks
  viewStates[hero->ID].moveSpd = 5;
  PublishViewStates();
  const BaseEntityView& view = *FindView(*hero);
  const auto x = [&] { return view.GetNode().WorldTransform().position.x; };
  PushStick({1, 0, 0}, 3);
  EXPECT_GT(x(), 0.05f);
  PushStick({1, 0, 0}, 10);
  EXPECT_EQ(logic->startCount, 1);  // he begins to run once
  logic->canMove = false;
  PushStick({1, 0, 0}, 5);
  const float wall = x();
  PushStick({1, 0, 0}, 20);
  EXPECT_NEAR(x(), wall, 0.01f);

  viewStates[hero->ID].viewMayFollow = true;
  viewStates[hero->ID].position = {0.5_fp, 0, 0};  // his real place
  PublishViewStates();
  PushStick({}, 60);
  EXPECT_NEAR(x(), 0.5f, 0.01f);
}

TEST_F(PredictionTest, KeepsTheClipOfAnAttackWhenTheStickRestsForOneFrame) {
  views.IsTeam = true;
  const auto hero = AddHero();
  viewStates[hero->ID].moveSpd = 5;
  PublishViewStates();
  const PlayerView& view = *FindView<PlayerView>(*hero);
  ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  auto& animator = view.GetNode().Require<MarlAnimatorView>();
  animator.ManualSetAniObj(&body);
  const auto clipAfterAPause = [&](const std::string& clip) {
    PushStick({1, 0, 0}, 3);
    animator.Play(clip, 0);
    PushStick({}, 1);
    PushStick({1, 0, 0}, 3);
    return body.IsPlaying("Run") ? "Run" : body.IsPlaying(clip) ? clip : "";
  };
  body.Add("BowAttackPrevFoward", Make<AnimationClip>());  // weapons have clips of their own
  for (const std::string clip : {"FowardAttackPrev", "BackCumulate", "BowAttackPrevFoward"}) {
    EXPECT_EQ(clipAfterAPause(clip), clip);
  }
  EXPECT_EQ(clipAfterAPause("AttackPrev"), "Run");  // an attack without moving
}

TEST_F(PredictionTest, JumpsToTheHeroWhenTheLogicMovesHimFarAway) {
  const auto hero = AddHero();
  viewStates[hero->ID].moveSpd = 5;
  PublishViewStates();
  PushStick({1, 0, 0}, 5);
  viewStates[hero->ID].position = {0, 0, 30};
  PublishViewStates();
  PushStick({1, 0, 0}, 6);
  EXPECT_NEAR(FindView(*hero)->GetNode().WorldTransform().position.z, 30, 0.5f);
}

// The view of a friend is behind his real place, and still moves when the logic plays "Idle".
TEST_F(PredictionTest, PlaysRunAsLongAsTheViewOfAFriendMoves) {
  views.IsTeam = true;
  const auto mate = AddFriend();
  const PlayerView& view = *FindView<PlayerView>(*mate);
  const ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  auto& animator = view.GetNode().Require<MarlAnimatorView>();
  animator.ManualSetAniObj(view.Mask->AnimatorBodyObj.Get());
  const auto tell = [&](const char* clip) {
    if (!view.OverridesClip(clip)) animator.Play(clip, 0);
  };
  EntityViewState& real = viewStates[mate->ID];
  real.viewMayFollow = true;
  float glides = 0, went = 0;
  // Fast and slow heroes. Units in a logic frame.
  for (const FP step : {0.33_fp, 0.33_fp, 0.29_fp, 0.29_fp, 0.15_fp}) {
    tell("Run");
    for (int picture = 0; picture < 60; ++picture) {
      if (picture == 30) tell("Idle");
      if (picture < 30 && picture % 2 == 0) real.position.x += step;
      PublishViewStates();
      const Vector3 before = view.GetNode().WorldTransform().position;
      RunFrame(0.033);
      const float way = (view.GetNode().WorldTransform().position - before).Length();
      went += way;
      if (body.IsPlaying("Idle")) glides += way;
    }
    EXPECT_TRUE(body.IsPlaying("Idle"));
  }
  EXPECT_GT(went, 20);
  EXPECT_LT(glides, 5 * 0.1f);
  tell("Dizzy");
  EXPECT_TRUE(body.IsPlaying("Dizzy"));
  tell("Idle");
  EXPECT_TRUE(body.IsPlaying("Idle"));
}

// The logic sends no events about an entity, not even its end, before it knows that the view is bound.
TEST_F(PredictionTest, TellsTheLogicThatItIsBoundAlsoWithoutAModel) {
  struct Logic : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      bound = event.As<MLEvent_EntityOnBind>().Entity;
      return true;
    }
    Ref<BaseEntity> bound;
  };
  const auto listener = Make<Logic>();
  X2LBridge::Instance()->AttachListener(MLEvent_EntityOnBind::Key, listener.Get());
  Assets::AddTemplate("ModelPrefab/Hero/entity100101", [](Node&) {});
  ErrorLog log;
  const auto hero = AddEntity<Player>(ETypeEntity::Hero, 100101);
  DeliverEvents();
  EXPECT_EQ(listener->bound, hero);
  EXPECT_THAT(log.Take(), ElementsAre("[MonsterView] Mask == null"));
}

TEST_F(PredictionTest, ShowsTheRevivalOfAFriend) {
  views.IsTeam = true;
  const auto mate = AddFriend();
  const PlayerView& view = *FindView<PlayerView>(*mate);
  const auto tell = [&](auto event) {
    X2MBridge::Post(std::move(event));
    DeliverEvents();
    RunFrame(0);
    RunFrame(0);
  };
  const auto seen = [&] {
    const Node& screen = *views.UIRoot_Common();
    std::vector<std::string> all;
    if (view.GetHpSlider()->GetNode().IsActive()) all.push_back("bar");
    if (!screen.GetAllBelow<HeroReviveSlider>().empty()) all.push_back("progress");
    if (!screen.GetAllBelow<CRoomObjEventName>().empty()) all.push_back("name");
    if (!view.GetNode().GetAllBelow<ParticleSystem>().empty()) all.push_back("effect");
    return all;
  };
  EXPECT_THAT(seen(), ElementsAre("bar"));
  tell(LMEvent_PlayerDead{.entityID = mate->ID, .bDead = true});
  EXPECT_THAT(seen(), ElementsAre("progress"));
  tell(LMEvent_MapItemShowName{.entityID = mate->ID, .bShow = true});
  EXPECT_THAT(seen(), ElementsAre("progress", "name"));
  tell(LMEvent_PlayerRevive{.entityID = mate->ID, .bStart = true});
  for (int i = 0; i < 6; ++i) RunFrame(0.5);
  EXPECT_THAT(seen(), ElementsAre("progress", "name", "effect"));  // until the revival ends
  tell(LMEvent_PlayerRevive{.entityID = mate->ID, .bEnd = true});
  tell(LMEvent_MapItemShowName{.entityID = mate->ID});
  EXPECT_THAT(seen(), ElementsAre("progress"));
  FindView(*mate)->SetActive(false);  // hidden for a moment
  FindView(*mate)->SetActive(true);
  EXPECT_THAT(seen(), ElementsAre("progress"));
  tell(LMEvent_PlayerDead{.entityID = mate->ID});
  EXPECT_THAT(seen(), ElementsAre("bar"));
}
