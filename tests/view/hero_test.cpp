// The views of heroes: what the player sees of them in a battle. The logic core doesn't run here: the tests add the
// entities, and publish their positions (`viewStates`) in its place.
#include <gmock/gmock.h>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/world/battle_context.h"
#include "battle/world/hit.h"
#include "boot/cores/m_battle_logic.h"
#include "shell/app/scene_state.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "support/failures.h"
#include "support/sample_game.h"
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

constexpr int spark = 4000098;                                  // an effect
constexpr int buff = 5002, otherBuff = 5001, thirdBuff = 5003;  // any buffs with an icon
constexpr int monsterID = 100101;                               // any monster

// The heroes are in a battle, so they have bars.
struct HeroTest : ViewTest {
  HeroTest() { CGameBootState::SceneState = ESceneState::Battle; }
  ~HeroTest() override { CGameBootState::SceneState = ESceneState::None; }

  Ref<Player> AddFriend() { return AddEntity<Player>(ETypeEntity::Hero, heroes::ranger); }
  std::vector<std::string> RisingNumbers() {
    std::vector<std::string> texts;
    for (const HpChangeText* const number : views.UIRoot_Common()->GetAllBelow<HpChangeText>()) {
      texts.push_back(number->GetNode().Child("NumAdd").Require<Text>().text);
    }
    return texts;
  }
  HeroHpSlider& BarOf(const Player& hero) { return *FindView<PlayerView>(hero)->GetHpSlider(); }
  template <class T>
  static T& FindPart(const HeroHpSlider& bar, const char* path) {
    return bar.GetNode().Child(path).Require<T>();
  }
  // Connects the hero's animator with the model that plays the clips. In the game, an event of the logic does this.
  MarlAnimatorView& ConnectAnimator(const Player& hero) {
    const EntityView& view = *FindView<EntityView>(hero);
    auto& animator = view.GetNode().Require<MarlAnimatorView>();
    animator.ManualSetAniObj(view.Mask->AnimatorBodyObj.Get());
    return animator;
  }
};

}  // namespace

// --- the bar

TEST_F(HeroTest, TheBarShowsTheShieldBehindTheHitPoints) {
  const auto hero = AddOwnHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  const HeroHpSlider& bar = BarOf(*hero);
  const float width = FindPart<Rectangle>(bar, "HPandShield").Size().x;
  const auto& hp = FindPart<Rectangle>(bar, "HPandShield/ImgHP");
  const auto& shield = FindPart<Rectangle>(bar, "HPandShield/ImgSheildSlider");
  view.SetHpValue(150, 300);
  EXPECT_FLOAT_EQ(hp.Size().x, width);
  EXPECT_FLOAT_EQ(FindPart<Image>(bar, "HPandShield/ImgHP").fillAmount, 0.5f);

  // With a shield of 100, the whole width stands for 400 points: 300 hit points, of which 150 are left, and the shield.
  view.SetSheildValue(100);
  EXPECT_FLOAT_EQ(hp.Size().x, width * 300 / 400);
  EXPECT_FLOAT_EQ(shield.Size().x, width * 100 / 400);
  EXPECT_FLOAT_EQ(shield.AnchoredPosition().x, width * 150 / 400);
  EXPECT_EQ(FindPart<Text>(bar, "TxtHpShieldNum").text, "150+100");
}

TEST_F(HeroTest, ALargeShieldDoesNotLeaveTheBar) {
  const auto hero = AddOwnHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  view.SetHpValue(300, 300);
  view.SetSheildValue(600);
  const auto placeOf = [&](const char* part) { return ScreenRectOf(BarOf(*hero).GetNode().Child(part)); };
  const ScreenRect whole = placeOf("HPandShield"), hp = placeOf("HPandShield/ImgHP");
  EXPECT_TRUE(hp.IsInside(whole));
  EXPECT_TRUE(placeOf("HPandShield/ImgSheildSlider").IsInside(whole));
  EXPECT_FLOAT_EQ(hp.min.x, whole.min.x);
}

static const Text& CountdownOf(const Node& icons) {  // the number on the first icon
  return icons.Children()[0]->Child("TxtCountdown").Require<Text>();
}

TEST_F(HeroTest, TheBuffOfFoodCountsDownInBattleTime) {
  const auto hero = AddOwnHero();
  HeroHpSlider& bar = BarOf(*hero);
  const Node& icons = bar.GetNode().Child("FoodBuffListParent/icons");
  bar.FoodBuffs->OnAddFoodBuff(buff, 3);
  std::vector<std::string> countdown;
  for (const double battleTime : {0.01, 1., 1., 1., 1.}) {
    RunFrame(60);  // a pause: a minute without battle time
    RunBattleFrame(battleTime);
    countdown.push_back(CountdownOf(icons).text);
  }
  EXPECT_THAT(countdown, ElementsAre("3", "2", "1", "0", "0"));  // stays until the logic removes the buff

  bar.FoodBuffs->OnAddFoodBuff(buff, 9);  // more of the same food
  RunBattleFrame(1);                      // the number changes once a second, so the 9 also appears at such a change
  ASSERT_EQ(icons.Children().size(), 1);
  EXPECT_EQ(CountdownOf(icons).text, "9");
  bar.FoodBuffs->OnRemoveBuff(buff);
  EXPECT_THAT(icons.Children(), IsEmpty());
}

TEST_F(HeroTest, TheIconsOfOtherBuffsHaveNoCountdownAndLieSideBySide) {
  const auto hero = AddOwnHero();
  HeroHpSlider& bar = BarOf(*hero);
  const Node& icons = bar.GetNode().Child("BuffListParent/icons");
  constexpr int level = 1;
  bar.Buffs->OnAddBuff(buff, level);
  RunFrame(1);
  EXPECT_EQ(CountdownOf(icons).text, "");
  bar.Buffs->OnAddBuff(otherBuff, level);
  bar.Buffs->OnAddBuff(thirdBuff, level);
  RunFrame(0);
  ExpectNoOverlap(icons.GetAllBelow<BuffIconItem>());
  bar.Buffs->OnRemoveBuff(buff);  // the first one
  bar.Buffs->OnAddBuff(buff, level);
  RunFrame(0);
  ExpectNoOverlap(icons.GetAllBelow<BuffIconItem>());
}

// A hero is hidden while he uses a portal, for example. The battle and the buffs of food go on.
TEST_F(HeroTest, TheBuffOfFoodCountsDownWhileTheHeroIsHidden) {
  const auto hero = AddOwnHero();
  PlayerView& view = *FindView<PlayerView>(*hero);
  BarOf(*hero).FoodBuffs->OnAddFoodBuff(buff, 20);
  RunBattleFrame(0.01);
  const Text& countdown = CountdownOf(BarOf(*hero).GetNode().Child("FoodBuffListParent/icons"));
  RunBattleFrame(2);
  view.SetActive(false);
  for (int second = 0; second < 4; ++second) RunBattleFrame(1);
  view.SetActive(true);
  EXPECT_TRUE(countdown.GetNode().IsActive());
  RunBattleFrame(0.1);
  EXPECT_EQ(countdown.text, "14");  // 20 - 2 - 4
}

TEST_F(HeroTest, TheChargeOfSomeWeaponsFillsARowOfCells) {
  const auto hero = AddOwnHero();
  HeroHpSlider& bar = BarOf(*hero);
  const auto cells = [&] {  // a letter for each cell: E is empty, f is filling, F is full
    std::string states;
    for (const auto& cell : bar.GetNode().Child("RootCumulate").Children()) {
      const char pictureNumber = cell->Child("IconItem").Require<Image>().sprite->path.back();
      states += "EfF"[pictureNumber - '1'];
    }
    return states;
  };
  // ForceSet: the charge fills cells, and not a gauge.
  LMEvent_CumulateStateChange charge{.EachTime = 0.5_fp, .GridNum = 4, .IsShow = true, .ForceSet = true};
  bar.Charge->OnEnterCumulate(charge);
  RunBattleFrame(1.2);  // each cell takes 0.5 s
  RunFrame(60);         // a pause
  EXPECT_EQ(cells(), "FFfE");
  ExpectNoOverlap(bar.GetNode().Child("RootCumulate").GetAllBelow<CumulateIconItem>());
  RunBattleFrame(0.9);
  EXPECT_EQ(cells(), "FFFF");
  bar.Charge->OnExitCumulate(charge);
  EXPECT_EQ(cells(), "EEEE");
  charge.CurGridNum = 1;  // a gun that has stored a shot already
  bar.Charge->OnEnterCumulate(charge);
  RunBattleFrame(0.6);
  EXPECT_EQ(cells(), "FFfE");
  constexpr int full = 2, all = 3;  // cells of a gun that charges by shooting
  bar.Charge->OnCumulateNumChange(full, all, charge.IsShow);
  EXPECT_EQ(cells(), "FFE");
}

TEST_F(HeroTest, TheChargeOfOtherWeaponsFillsAGauge) {
  const auto hero = AddOwnHero();
  HeroHpSlider& bar = BarOf(*hero);
  const auto& gauge = FindPart<Image>(bar, "ImgCumulateSlider");
  const LMEvent_CumulateStateChange charge{.EachTime = 0.5_fp, .GridNum = 4, .IsShow = true, .ForceSet = false};
  bar.Charge->OnEnterCumulate(charge);
  RunBattleFrame(1);  // of 4 * 0.5 s
  RunFrame(60);       // a pause
  EXPECT_FLOAT_EQ(gauge.fillAmount, 0.5f);
  bar.Charge->OnExitCumulate(charge);
  RunFrame(1);
  EXPECT_EQ(gauge.fillAmount, 0);
}

// The templates of icons and cells must not be visible.
TEST_F(HeroTest, ANewBarShowsNoBuffsAndNoCharge) {
  const auto hero = AddOwnHero();
  const HeroHpSlider& bar = BarOf(*hero);
  EXPECT_EQ(FindPart<Image>(bar, "ImgCumulateSlider").fillAmount, 0);
  for (const char* const row : {"BuffListParent/icons", "FoodBuffListParent/icons", "RootCumulate"}) {
    EXPECT_THAT(bar.GetNode().Child(row).Children(), IsEmpty());
  }
}

TEST_F(HeroTest, TheHighestAchievementIsShownOnceWhenTheHeroAppears) {
  const auto hero = Make<Player>();
  hero->nMaxCupID = 3;  // his highest achievement
  AddEntity(hero, ETypeEntity::Hero, heroes::ranger);
  PlayerView& view = *FindView<PlayerView>(*hero);
  const Node& achievement = BarOf(*hero).GetNode().Child("ImgAchieIcon");
  RunFrame(0.01);
  view.SetActive(false);  // a hero is hidden until he enters the map
  for (int i = 0; i < 10; ++i) RunFrame(0.5);
  view.SetActive(true);
  std::string timeline;  // a sign for each half second: + while the achievement is visible
  for (int i = 0; i < 12; ++i) {
    RunFrame(0.5);
    timeline += achievement.IsActive() ? '+' : '-';
  }
  EXPECT_THAT(timeline, testing::MatchesRegex("-+\\+\\+\\+\\+\\+\\+-+"));  // for 3 s
  EXPECT_THAT(achievement.Require<Image>().sprite->path, testing::EndsWith("icon_honor_S_03"));

  view.SetActive(false);
  view.SetActive(true);
  for (int i = 0; i < 4; ++i) RunFrame(0.5);
  EXPECT_FALSE(achievement.IsActive());  // only the first time
}

// --- hits

// The numbers of all entities wait in one queue. Num is the change of the hit points: below 0 for damage, and above 0
// for healing.
TEST_F(HeroTest, OneNumberAppearsInEachFrameWhenEntitiesAreHit) {
  const auto hero = AddOwnHero();
  const auto monster = AddEntity<MonsterEntity>(ETypeEntity::Monster, monsterID);
  RunFrame(0.01);
  FindView<EntityView>(*hero)->BeHit({.Num = -120, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*monster)->BeHit({.Num = 5, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*hero)->BeHit({.Num = 35, .AtkType = EAttackType::Crit});
  FindView<EntityView>(*hero)->BeHit({.Num = 0, .AtkType = EAttackType::Normal});  // shows no number
  EXPECT_THAT(RisingNumbers(), IsEmpty());
  RunFrame(0.01);
  EXPECT_THAT(RisingNumbers(), ElementsAre("暴击 HP-120"));  // "critical hit"
  RemoveEntity(*monster);  // its number is dropped, and the next one appears in this frame
  RunFrame(0.01);
  EXPECT_THAT(RisingNumbers(), ElementsAre("暴击 HP-120", "HP+35"));
  for (int i = 0; i < 8; ++i) RunFrame(0.1);  // a number disappears after 0.67 s
  EXPECT_THAT(RisingNumbers(), IsEmpty());
}

TEST_F(HeroTest, TheGainedExperienceIsShownAlsoWhenTheHeroReachesALevel) {
  const auto hero = AddOwnHero();
  auto& view = *FindView<PlayerView>(*hero);
  RunFrame(0.01);
  constexpr int level = 1, pointsOfLevel = 20;
  view.UpdateExp(13, level, 17, level, pointsOfLevel);
  view.UpdateExp(17, level, 0, level + 1, pointsOfLevel);
  RunFrame(0.01);
  RunFrame(0.01);
  EXPECT_THAT(RisingNumbers(), ElementsAre("EXP+4", "EXP+3"));
}

TEST_F(HeroTest, AHeroFlashesWhiteWhenHitButNotWhenHealed) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto& body = view.Mask->Body->Require<SkinnedMeshRenderer>();
  const auto brightness = [&] { return std::get<float>(body.sharedMaterial->properties["_RimPower"]); };
  view.BeHit({.Num = -1, .AtkType = EAttackType::Normal});
  RunFrame(0.1);
  EXPECT_NEAR(brightness(), std::sin(10 * 0.1), 1e-3);  // it rises and falls like a sine
  EXPECT_EQ(body.sharedMaterial->shader, "Custom/Rim001");
  view.BeHit({.Num = 7, .AtkType = EAttackType::Normal});  // a healing starts no new flash
  RunFrame(0.21);                                          // the old one takes 0.3 s
  EXPECT_EQ(brightness(), 0);
}

TEST_F(HeroTest, AnEffectOnAHeroIsReusedAndEndsWithHisView) {
  const auto hero = AddOwnHero({2, 0, 0});
  EntityView& view = *FindView<EntityView>(*hero);
  Transform world = view.GetNode().WorldTransform();
  world.rotation = Quaternion::Euler(0, 90, 0);  // he faces x
  view.GetNode().SetWorldTransform(world);
  views.EntityPlayEff({.view = Ref(&view), .fxID = spark, .setPos = true, .fowardDis = 1.5f, .scale = 2});
  RunFrame(0);
  RunFrame(0);
  const auto& effectsOnBody = view.Mask->EffectMask->Children();
  ASSERT_EQ(effectsOnBody.size(), 1);
  const Weak<Node> effect = effectsOnBody[0].Get();
  EXPECT_LT((effect->WorldTransform().position - Vector3{3.5f, 0, 0}).Length(), 1e-4f);  // 1.5 m in front of him
  EXPECT_EQ(effect->WorldTransform().scale, (Vector3{2, 2, 2}));

  for (int i = 0; i < 5; ++i) RunFrame(0.5);
  EXPECT_FALSE(effect->IsActive());  // it ends after 2 s
  view.PlayEffect(spark, {});
  EXPECT_TRUE(effect->IsActive());
  RemoveEntity(*hero);
  EXPECT_FALSE(effect);  // it was destroyed with his view
}

// The effect of a weapon in use may be loaded after the weapon was put away.
TEST_F(HeroTest, AWeaponEffectThatIsLoadedTooLateIsNotShown) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto countEffects = [&] {
    for (int i = 0; i < 3; ++i) RunFrame(0.1);  // the effect begins after 0.1 s, and has to be loaded
    return view.GetNode().GetAllBelow<ParticleSystem>().size();
  };
  constexpr bool isActive = true;  // the hero takes a weapon in his hand; false: he puts it away
  view.PlayActiveDisableEffect(isActive, spark);
  view.PlayActiveDisableEffect(isActive, spark);  // replaces the first one
  EXPECT_EQ(countEffects(), 1);
  view.DestroyActiveFxOnDisableEff();
  EXPECT_EQ(countEffects(), 0);

  view.PlayActiveDisableEffect(isActive, spark);
  view.DestroyActiveFxOnDisableEff();  // before the effect has begun
  EXPECT_EQ(countEffects(), 0);
}

TEST_F(HeroTest, AHeroGetsHisMaterialsBackWhenHisInvisibilityEnds) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto& body = view.Mask->Body->Require<SkinnedMeshRenderer>();
  const auto original = body.sharedMaterial;
  view.StartInvisible();
  EXPECT_NE(body.sharedMaterial, original);
  view.StartInvisible();  // a second time, before the first one has ended
  view.ResumeVisible();
  EXPECT_EQ(body.sharedMaterial, original);
}

// --- clips

// A hero may be running when the next map begins, for example.
TEST_F(HeroTest, AHeroGoesOnWithHisClipWhenHeIsShownAgain) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  MarlAnimatorView& animator = ConnectAnimator(*hero);
  animator.Play("Run");
  view.SetActive(false);
  view.SetActive(true);
  EXPECT_TRUE(body.IsPlaying("Run"));
  view.SetActive(false);
  animator.Play("Dizzy");  // begins while he is hidden
  view.SetActive(true);
  EXPECT_TRUE(body.IsPlaying("Dizzy"));
}

TEST_F(HeroTest, AHeroGoesOnWithHisClipWhenHisModelLacksTheNextOne) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  MarlAnimatorView& animator = ConnectAnimator(*hero);
  animator.Play("Run");
  for (const char* const missing : {"", "NoSuchClip"}) {  // some blades have no clip for a blow while he walks
    animator.Play(missing);
    EXPECT_TRUE(body.IsPlaying("Run")) << missing;
    view.SetActive(false);
    view.SetActive(true);
    EXPECT_TRUE(body.IsPlaying("Run")) << missing;
  }
}

// The player may hold the button for longer than such a clip lasts.
TEST_F(HeroTest, TheClipsOfAttacksWhileWalkingRepeat) {
  const auto hero = AddOwnHero();
  ClipPlayer& body = *FindView<EntityView>(*hero)->Mask->AnimatorBodyObj;
  for (const char* const clip : {"FowardAttackPrev", "BackAttackPrev", "FowardCumulate", "BackCumulate"}) {
    EXPECT_TRUE(body.Play(clip)) << clip;
    for (int i = 0; i < 100; ++i) RunFrame(0.033);  // 3.3 s
    EXPECT_TRUE(body.IsPlaying(clip)) << clip;
  }
}

// --- weapons

TEST_F(HeroTest, TheModelInTheHandIsReplacedWhenTheWeaponChanges) {
  const auto hero = AddOwnHero();
  EntityView& view = *FindView<EntityView>(*hero);
  const auto modelsInHand = [&] {
    std::vector<std::string> names;
    for (const auto& model : view.Mask->RightWeapon->Children()) names.push_back(model->name);
    return names;
  };
  const WeaponViewData nothing, pistol{.ID = weapons::pistol};
  view.ChangeMainWeapon(nothing, pistol);
  EXPECT_THAT(modelsInHand(), ElementsAre("Weapon80001"));
  view.ChangeMainWeapon(pistol, {.ID = weapons::blade, .HasSecondWeapon = true});
  EXPECT_THAT(modelsInHand(), ElementsAre("Weapon90001"));
  view.ChangeSecondaryWeapon(nothing, pistol);  // not shown: the blade comes with a second weapon of its own
  EXPECT_THAT(modelsInHand(), ElementsAre("Weapon90001"));
  view.ShowWeaponObj(false);
  EXPECT_FALSE(view.Mask->RightWeapon->IsActive());
}

// --- a team battle

namespace {

// The logic of a team moves a hero only when the server has sent back the player's input. His view doesn't wait for
// that: it asks the logic how far the walls let it go, and walks ahead. Here, a listener answers in place of the logic.
struct PredictionTest : HeroTest, Bridges {
  PredictionTest() {
    views.IsTeam = true;
    X2LBridge::Instance()->AttachListener(M2L_PlayerPosDelta::Key, logic.Get());
  }
  Ref<Player> AddWalkingHero() {
    const auto hero = AddOwnHero();
    viewStates[hero->ID].moveSpd = 5;
    PublishViewStates();
    return hero;
  }
  Ref<Player> AddHeroWithViewAhead() {  // which doesn't go back to him as long as he walks
    const auto hero = AddWalkingHero();
    viewStates[hero->ID].viewMayFollow = false;
    PublishViewStates();
    return hero;
  }
  float ViewX(const Player& hero) { return FindView(hero)->GetNode().WorldTransform().position.x; }
  // The player holds the stick in this direction; zero: he doesn't touch it.
  void HoldStick(TSVector direction, int frames) {
    for (int i = 0; i < frames; ++i) {
      if (direction != TSVector()) App_Panel::Instance().DispatchEvent(QVMonoEvent::PLAYER_INPUT_EVENT, 0, {direction});
      RunFrame(1.0 / 60);
      DeliverEvents();
    }
  }
  struct Logic : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      const auto& step = event.As<M2L_PlayerPosDelta>();
      if (step.bPlayAnim) ++firstSteps;
      X2MBridge::Send_L2M_PlayerPosDelta(step.entityID, isAtWall ? TSVector() : step.posDelta, step.bPlayAnim);
      return eventConsumed;
    }
    bool isAtWall = false;  // true: the logic allows no step
    int firstSteps = 0;     // with which the hero begins to run
  };
  const Ref<Logic> logic = Make<Logic>();
  static constexpr TSVector right{1, 0, 0}, untouched;
};

}  // namespace

TEST_F(PredictionTest, TheOwnHeroMovesBeforeTheLogicMovesHim) {
  const auto hero = AddHeroWithViewAhead();
  HoldStick(right, 3);
  EXPECT_GT(ViewX(*hero), 0.05f);
  HoldStick(right, 10);
  EXPECT_EQ(logic->firstSteps, 1);  // he begins to run once
}

TEST_F(PredictionTest, TheOwnHeroStopsAtAWall) {
  const auto hero = AddHeroWithViewAhead();
  HoldStick(right, 13);
  logic->isAtWall = true;
  HoldStick(right, 5);  // the view still gets to where the last steps have led
  const float wall = ViewX(*hero);
  HoldStick(right, 20);
  EXPECT_NEAR(ViewX(*hero), wall, 0.01f);
}

// The hero charges at a monster while the player runs away from it.
TEST_F(PredictionTest, TheViewFollowsASkillThatMovesTheHeroAgainstTheStick) {
  const auto hero = AddHeroWithViewAhead();
  HoldStick(right, 13);
  EntityViewState& state = viewStates[hero->ID];
  state.isMovedBySkill = true;
  constexpr int framesPerStep = 4;  // there are 60 rendered frames in a second, and 15 logic ones
  for (int step = 0; step < 6; ++step) {
    state.position.x -= 0.6_fp;
    PublishViewStates();
    HoldStick(right, framesPerStep);
    EXPECT_NEAR(ViewX(*hero), state.position.x.ToFloat(), 0.1f);
  }
  state.isMovedBySkill = false;
  PublishViewStates();
  const float end = ViewX(*hero);
  HoldStick(right, 13);
  EXPECT_GT(ViewX(*hero), end + 0.5f);  // he runs on from there
}

TEST_F(PredictionTest, TheViewGoesToTheRealPositionWhenTheHeroStands) {
  const auto hero = AddHeroWithViewAhead();
  HoldStick(right, 13);
  viewStates[hero->ID].viewMayFollow = true;
  viewStates[hero->ID].position = {0.5_fp, 0, 0};
  PublishViewStates();
  HoldStick(untouched, 60);
  EXPECT_NEAR(ViewX(*hero), 0.5f, 0.01f);
}

// A hero shoots, strikes or charges while he walks, with clips that also move his legs. Their names contain "Foward" or
// "Back". After any other clip, he has to run again, or he would glide over the floor.
TEST_F(PredictionTest, TheClipOfAnAttackGoesOnWhenTheStickRestsForOneFrame) {
  const auto hero = AddWalkingHero();
  ClipPlayer& body = *FindView<PlayerView>(*hero)->Mask->AnimatorBodyObj;
  MarlAnimatorView& animator = ConnectAnimator(*hero);
  const auto clipAfterTheRest = [&](const std::string& clip) {
    HoldStick(right, 3);
    animator.Play(clip);
    HoldStick(untouched, 1);
    HoldStick(right, 3);
    return body.IsPlaying("Run") ? "Run" : body.IsPlaying(clip) ? clip : "";
  };
  body.Add("BowAttackPrevFoward", Make<AnimationClip>());  // weapons have clips of their own
  for (const std::string clip : {"FowardAttackPrev", "BackCumulate", "BowAttackPrevFoward"}) {
    EXPECT_EQ(clipAfterTheRest(clip), clip);
  }
  EXPECT_EQ(clipAfterTheRest("AttackPrev"), "Run");
}

TEST_F(PredictionTest, TheViewJumpsToTheHeroWhenTheLogicMovesHimFarAway) {
  const auto hero = AddWalkingHero();
  HoldStick(right, 5);
  viewStates[hero->ID].position = {0, 0, 30};
  PublishViewStates();
  HoldStick(right, 6);
  EXPECT_NEAR(FindView(*hero)->GetNode().WorldTransform().position.z, 30, 0.5f);
}

// The view of a friend is behind his real position, and still moves when the logic plays "Idle".
TEST_F(PredictionTest, AFriendRunsAsLongAsHisViewMoves) {
  const auto mate = AddFriend();
  PlayerView& view = *FindView<PlayerView>(*mate);
  const ClipPlayer& body = *view.Mask->AnimatorBodyObj;
  MarlAnimatorView& animator = ConnectAnimator(*mate);
  const auto battle = Make<MBattleLogic>();
  const auto playAsLogic = [&](const char* clip) {
    const LMEvent_AniPlay play{.View = Ref(&animator), .AniName = clip, .EntView = Ref(&view)};
    battle->HandleEvent(*Make<EventOf<LMEvent_AniPlay>>(play));
  };
  EntityViewState& state = viewStates[mate->ID];
  state.viewMayFollow = true;
  float distance = 0, distanceInIdle = 0;
  constexpr int walkingFrames = 30, standingFrames = 30;
  // The speeds of fast and slow heroes, in m in a logic frame, which takes two rendered ones here. He also begins to
  // run with the speed that he had before.
  constexpr FP speeds[] = {0.33_fp, 0.33_fp, 0.29_fp, 0.29_fp, 0.15_fp};
  for (const FP speed : speeds) {
    playAsLogic("Run");
    for (int frame = 0; frame < walkingFrames + standingFrames; ++frame) {
      if (frame == walkingFrames) {
        playAsLogic("Idle");
        EXPECT_TRUE(body.IsPlaying("Run"));
      }
      if (frame < walkingFrames && frame % 2 == 0) state.position.x += speed;
      PublishViewStates();
      const Vector3 before = view.GetNode().WorldTransform().position;
      RunFrame(0.033);
      const float step = (view.GetNode().WorldTransform().position - before).Length();
      distance += step;
      if (body.IsPlaying("Idle")) distanceInIdle += step;
    }
    EXPECT_TRUE(body.IsPlaying("Idle"));
  }
  EXPECT_GT(distance, 20);          // 15 steps with each speed are 20.85 m
  constexpr float maxGlide = 0.1f;  // m, at the end of each walk
  EXPECT_LT(distanceInIdle, float(std::size(speeds)) * maxGlide);

  playAsLogic("Dizzy");
  EXPECT_TRUE(body.IsPlaying("Dizzy"));
  playAsLogic("Idle");
  EXPECT_TRUE(body.IsPlaying("Idle"));
}

// --- binding and revival

// The logic sends no events about an entity, not even its end, before it knows that the view is bound.
TEST_F(PredictionTest, TheLogicLearnsThatAViewIsBoundAlsoWhenItsModelHasNoMask) {
  struct BindListener : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      bound = event.As<MLEvent_EntityOnBind>().Entity;
      return eventConsumed;
    }
    Ref<BaseEntity> bound;
  };
  const auto listener = Make<BindListener>();
  X2LBridge::Instance()->AttachListener(MLEvent_EntityOnBind::Key, listener.Get());
  // A ModelMask names the parts of a model. A hero with this id gets a model without one.
  constexpr int heroWithoutMask = 100101;
  Assets::AddTemplate("ModelPrefab/Hero/entity100101", [](Node&) {});
  ErrorLog log;
  const auto hero = AddEntity<Player>(ETypeEntity::Hero, heroWithoutMask);
  DeliverEvents();
  EXPECT_EQ(listener->bound, hero);
  EXPECT_THAT(log.Take(), ElementsAre("[MonsterView] Mask == null"));  // says this for all creatures
}

TEST_F(PredictionTest, TheRevivalOfAFriendReplacesHisBar) {
  const auto mate = AddFriend();
  const PlayerView& view = *FindView<PlayerView>(*mate);
  const auto postToViews = [&](auto event) {
    X2MBridge::Post(std::move(event));
    DeliverEvents();
    RunFrame(0);  // loads the effect
    RunFrame(0);
  };
  const auto visibleParts = [&] {
    const Node& screen = *views.UIRoot_Common();
    std::vector<std::string> parts;
    if (view.GetHpSlider()->GetNode().IsActive()) parts.push_back("bar");
    if (!screen.GetAllBelow<HeroReviveSlider>().empty()) parts.push_back("progress");
    if (!screen.GetAllBelow<ObjectNameLabel>().empty()) parts.push_back("name");
    parts.insert(parts.end(), view.GetNode().GetAllBelow<ParticleSystem>().size(), "effect");
    return parts;
  };
  EXPECT_THAT(visibleParts(), ElementsAre("bar"));
  postToViews(LMEvent_PlayerDead{.entityID = mate->ID, .bDead = true});
  EXPECT_THAT(visibleParts(), ElementsAre("progress"));
  postToViews(LMEvent_MapItemShowName{.entityID = mate->ID, .bShow = true});  // the own hero comes near
  EXPECT_THAT(visibleParts(), ElementsAre("progress", "name"));
  postToViews(LMEvent_PlayerRevive{.entityID = mate->ID, .bStart = true});
  for (int i = 0; i < 6; ++i) RunFrame(0.5);
  EXPECT_THAT(visibleParts(), ElementsAre("progress", "name", "effect"));  // as long as the revival takes
  postToViews(LMEvent_PlayerRevive{.entityID = mate->ID, .bEnd = true});
  postToViews(LMEvent_MapItemShowName{.entityID = mate->ID});  // the own hero leaves
  EXPECT_THAT(visibleParts(), ElementsAre("progress"));

  FindView(*mate)->SetActive(false);  // hidden for a moment
  FindView(*mate)->SetActive(true);
  EXPECT_THAT(visibleParts(), ElementsAre("progress"));
  postToViews(LMEvent_PlayerDead{.entityID = mate->ID});  // he is alive again
  EXPECT_THAT(visibleParts(), ElementsAre("bar"));
}
