// How long the hero's attacks take, and when his weapon shoots or hits. Each letter of a text is a logic frame: 'p'
// fire is pressed, 'h' it is held, '.' it is released.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_comp.h"
#include "proto/weapon.h"
#include "shell/events/views.h"
#include "support/level_run.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Attacks {
 public:
  explicit Attacks(int weapon, std::function<void()> prepare = {})
      : run([&] {
          const auto carried = Make<TWeapon>();
          carried->iWeaponID = weapon;
          BattleContext::Publish([&](BattleContext& run) { run.weapons = {carried}; });
          if (prepare) prepare();
        }) {
    run.Step(60);
  }

  void Step(char fire) {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = fire == 'p', .touchState = fire == 'p' || fire == 'h' ? int(InputUIEventType::PressDown) : 0});
    run.Step();
  }
  std::vector<int> ShotFrames(std::string_view fire) {  // the frames in which a shot leaves, which costs energy
    std::vector<int> frames;
    for (std::size_t i = 0; i < fire.size(); ++i) {
      const int64_t energy = run.Hero().DataEntity->CurrentMP;
      Step(fire[i]);
      if (run.Hero().DataEntity->CurrentMP < energy) frames.push_back(int(i));
    }
    return frames;
  }
  std::vector<int> SwingFrames(std::string_view fire) {  // the frames in which the effect of a swing appears, and hits
    std::vector<int> frames;
    std::set<int> seen;
    for (std::size_t i = 0; i < fire.size(); ++i) {
      Step(fire[i]);
      for (const EffectEntity* const swing : run.World().GetEntities<EffectEntity>()) {
        if (seen.insert(swing->ID).second) frames.push_back(int(i));
      }
    }
    return frames;
  }
  int CountFramesIn(const char* state, std::string_view fire) {
    int frames = 0;
    for (const char c : fire) {
      Step(c);
      frames += run.Hero().AnimComp->AniFSMMachine->CurStateName() == state;
    }
    return frames;
  }

  LevelRun run;
};

TEST(AttackStates, AGunShootsAfterEachCooldownAlsoAtAWall) {
  Attacks gun(80001);
  EXPECT_THAT(gun.ShotFrames("p........"), ElementsAre(1));
  EXPECT_THAT(gun.ShotFrames("phhhhhhhhhhhh........"), ElementsAre(1, 6, 11));
  gun.run.stick = {0, 1};
  gun.run.Step(30);
  const TSVector wall = gun.run.Hero().Position();
  EXPECT_THAT(gun.ShotFrames("phhhhhhhhhhhh........"), ElementsAre(1, 6, 11));
  EXPECT_EQ(gun.run.Hero().Position(), wall);
}

TEST(AttackStates, ALongerChargeReleasesMoreBullets) {
  Attacks bow(88801, [] {
    AddToSampleGame(R"(
[Weapon_Remote]
iWeaponID  iWeaponType  iAttackRange  iAttack  iBulletNum  iAttackSpeed  iAttackCost  iBulletType  sBulletID  iRandomBulletIDNum  iAttackCanMove  iAllowLongPress  iCumulate  iDynamicUseCumulateBulletNum  iCumulateEachTime  iCumulateGridNum
88801      1            12            12       1           3000          1            1            80001001   -1                  1               1                1          1                             300                3
)");
  });
  const std::pair<int, std::size_t> cases[] = {{2, 0}, {10, 2}, {30, 3}};
  for (const auto& [held, bullets] : cases) {
    EXPECT_THAT(bow.ShotFrames("p" + std::string(std::size_t(held), 'h')), IsEmpty());
    EXPECT_THAT(bow.ShotFrames(".."), ElementsAre(1));
    EXPECT_EQ(bow.run.World().BulletList.size(), bullets) << held;
    bow.ShotFrames("..........");
  }
}

// AnimCfg has no length for the clip "BackCumulate". A speed of 0 would stop it.
TEST(AttackStates, AHeroWhoWalksMovesHisLegsDuringEachCharge) {
  Attacks bow(80004);
  bow.run.stick = {1, 0};
  for (int charge = 0; charge < 3; ++charge) {
    EXPECT_GE(bow.CountFramesIn("BackCumulate", "phhhhhh.........."), 4);
    for (const auto& event : bow.run.Take<LMEvent_AniSetSpeed>()) EXPECT_GT(event.Speed, 0) << event.AniName;
  }
}

// His shots and his charge go on. The clip for the way back starts again with each shot, the one for the way ahead
// repeats itself.
TEST(AttackStates, AHeroWhoTurnsBackShowsTheClipOfTheNewDirection) {
  const struct {
    int weapon;
    std::string ahead, back;
    std::size_t backClipCount;
  } cases[] = {{80001, "FowardAttackPrev", "BackAttackPrev", 3}, {80004, "FowardCumulate", "BackCumulate", 1}};
  for (const auto& c : cases) {
    Attacks weapon(c.weapon);
    Player& hero = weapon.run.Hero();
    const auto monster =
        weapon.run.World().CreateEntity<MonsterEntity>(119999, hero.Position() + TSVector{3, 0, 0}, {});
    monster->DataEntity->CurrentHP = 1'000'000;
    const auto clips = [&](int way, int frames) {
      weapon.run.stick = {way, 0};
      weapon.run.Take<LMEvent_AniPlay>();
      weapon.ShotFrames(std::string(std::size_t(frames), 'h'));
      std::vector<std::string> names;
      for (const auto& event : weapon.run.Take<LMEvent_AniPlay>()) {
        if (event.AniName == c.ahead || event.AniName == c.back) names.push_back(event.AniName);
      }
      return names;
    };
    weapon.ShotFrames("phhh");
    EXPECT_THAT(clips(1, 3), ElementsAre(c.ahead));
    EXPECT_THAT(clips(-1, 2), IsEmpty());  // his stick wavers
    EXPECT_THAT(clips(1, 3), IsEmpty());
    EXPECT_THAT(clips(-1, 12), testing::AllOf(testing::SizeIs(c.backClipCount), testing::Each(c.back)));
    EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), c.ahead);
    EXPECT_THAT(clips(1, 12), ElementsAre(c.ahead));
  }
}

// His stick points away from the monster, but he slides along the wall towards it.
TEST(AttackStates, AHeroWhoSlidesAlongAWallShowsTheClipOfHisRealDirection) {
  Attacks gun(80001);
  Player& hero = gun.run.Hero();
  gun.run.stick = {0, 1};
  gun.run.Step(30);
  const auto monster =
      gun.run.World().CreateEntity<MonsterEntity>(119999, hero.Position() + TSVector{2.5_fp, 0, -3}, {});
  monster->DataEntity->CurrentHP = 1'000'000;
  gun.run.stick = {0.3_fp, 1};
  gun.ShotFrames("ph");
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "BackAttackPrev");
  gun.run.Take<LMEvent_AniPlay>();
  gun.ShotFrames("hh");
  const auto shown = gun.run.Take<LMEvent_AniPlay>();
  const auto turned = [](const auto& event) { return event.AniName == "FowardAttackPrev"; };
  EXPECT_EQ(std::ranges::count_if(shown, turned), 1);
}

// The first bow begins its charge while the clip of the gun's shot still runs, and leaves his hand before it has
// charged.
TEST(AttackStates, AChargeEndsWhenTheHeroTakesAnotherWeapon) {
  Attacks gun(80001, [] {
    AddToSampleGame(R"(
[Weapon_Remote]
iWeaponID  iWeaponType  iAttackRange  iAttackSpeed  sBulletID  iRandomBulletIDNum  iAllowLongPress  iCumulate  iPrepare  iCumulateEachTime  iCumulateGridNum
88803      1            12            3000          80001001   -1                  1                1          1         300                3
88804      1            12            3000          80001001   -1                  1                1          0         300                3
)");
  });
  const auto take = [&](int bow) {
    gun.run.Hero().WeaponComp->OnPickWeapon(bow, {.createPos = gun.run.Hero().Position()});
  };
  gun.ShotFrames("phh");
  take(88803);
  gun.ShotFrames("p");
  take(88804);
  EXPECT_FALSE(gun.run.Hero().IsInCumulateState);
  gun.ShotFrames("..........");
  EXPECT_GE(gun.CountFramesIn("Cumulate", "phhhhhhhhh"), 8);
}

TEST(AttackStates, AHeroWhoseBoomerangIsOutTriesToShootOnce) {
  Attacks gun(88802, [] {
    AddToSampleGame(R"(
[Weapon_Remote]
iWeaponID  iWeaponType  iAttackRange  iAttack  iBulletNum  iAttackSpeed  iBulletType  sBulletID  iAllowLongPress  sAttackEnd  iAttackEndClipLen
88802      1            12            12       1           3000          1            80001001   1                AttackEnd   1000
)");
  });
  gun.run.Hero().WeaponHolded = false;
  gun.run.Take<LMEvent_AniPlay>();
  EXPECT_THAT(gun.ShotFrames("phhhhhhhh"), IsEmpty());
  const auto played = gun.run.Take<LMEvent_AniPlay>();
  EXPECT_EQ(std::ranges::count(played, "AttackEnd", &LMEvent_AniPlay::AniName), 1);
}

TEST(AttackStates, AComboGoesOnIfFireIsPressedInTime) {
  Attacks sword(90001);
  EXPECT_EQ(sword.CountFramesIn("Skill", "p......................"), 6);
  EXPECT_EQ(sword.CountFramesIn("Skill", "pp....................."), 6);   // too early
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p..................."), 12);  // the second strike, and the pause after it
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p.....p............."), 10);  // there is no third
  EXPECT_THAT(sword.SwingFrames("p..p..................."), ElementsAre(1, 5));
}

TEST(AttackStates, ASwingEndsWhenItsHeroLeavesOrTakesAnotherWeapon) {
  for (const bool leaves : {false, true}) {
    Attacks sword(90001);
    Player& hero = sword.run.Hero();
    const auto swings = [&] { return sword.run.World().GetEntities<EffectEntity>().size(); };
    for (const char c : std::string_view("p...")) sword.Step(c);
    ASSERT_EQ(swings(), 1u);
    leaves ? hero.DisposeAll() : hero.WeaponComp->ChangeWeapon(1);
    sword.run.Step(20);
    EXPECT_EQ(swings(), 0u);
  }
}

TEST(AttackStates, ALungeMovesTheHeroAsFarAsItsRowSays) {
  constexpr int lance = 98802;
  Attacks attacks(lance, [] {
    AddToSampleGame(R"(
[Weapon_Near]
iWeaponID  iWeaponType  iAttackRange  iAttack  iAttackSpeed  iAlllowMove  iPhaseCnt  sPhase1Anim  iPhaseClipLen1  sPhaseOffset1  sPhaseAnim2  iPhaseClipLen2  sPhaseOffset2
98802      2            2             20       2000          0            2          Skill01      700             0|0|1000       Skill02      400             0|0|500
)");
  });
  const Player& hero = attacks.run.Hero();
  const TSVector start = hero.Position();
  attacks.ShotFrames("p.............................");
  EXPECT_NEAR(hero.Position().DistanceTo(start).ToFloat(), 1, 0.001);
}

TEST(AttackStates, AnInterruptedComboBeginsAnewWithAWeaponOfFewerPhases) {
  constexpr int longCombo = 98801, shortCombo = 90001;
  Attacks sword(longCombo, [] {
    AddToSampleGame(R"(
[Weapon_Near]
iWeaponID  iWeaponType  iAttackRange  iAttack  iAttackSpeed  iAlllowMove  iPhaseCnt  sPhase1Anim  iPhaseClipLen1  sPhaseAnim2  iPhaseClipLen2  sPhaseAnim3  iPhaseClipLen3
98801      2            2             20       2000          1            3          Skill01      300             Skill02      300             Skill03      300
)");
  });
  Player& hero = sword.run.Hero();
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p...p......"), 14);  // in the third strike
  hero.AnimComp->ForceState("Dizzy");
  hero.WeaponComp->OnPickWeapon(shortCombo, {.createPos = hero.Position()});
  sword.Step('.');
  hero.AnimComp->ForceState("Idle");
  ASSERT_EQ(hero.WeaponComp->GetMainWeaponID(), shortCombo);
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p..................."), 12);  // both strikes
}

}  // namespace
