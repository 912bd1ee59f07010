// How long the hero's attacks take, and when his weapon shoots or hits. Each letter of a text is a logic frame (66 ms):
// 'p' means that fire is pressed, 'h' that it is held, and '.' that it is released.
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
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using weapons::blade;   // a combo of two strikes
using weapons::bow;     // is charged while fire is held
using weapons::pistol;  // shoots at once, and then every 5 frames while fire is held

// A gun that shoots the pistol's bullets.
std::string PistolRow(int id, TableCells cells) {
  constexpr int bullet = 80001001;
  cells.push_back({"sBulletID", bullet});
  return GunRow(id, cells);
}
// A bow that can be charged in three steps of 300 ms.
std::string BowRow(int id, TableCells cells = {}) {
  cells.insert(cells.end(), {{"iCumulate", 1}, {"iCumulateEachTime", 300}, {"iCumulateGridNum", 3}});
  return PistolRow(id, cells);
}

// A hero with one weapon.
class Attacks {
 public:
  explicit Attacks(int weapon, std::function<void()> prepare = {})
      : run([&] {
          const auto carried = Make<TWeapon>();
          carried->iWeaponID = weapon;
          BattleContext::Publish([&](BattleContext& run) { run.weapons = {carried}; });
          if (prepare) prepare();
        }) {
    run.Step(3.9s);  // the hero has appeared
  }

  void Step(char fire) {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = fire == 'p', .touchState = fire == 'p' || fire == 'h' ? int(InputUIEventType::PressDown) : 0});
    run.Step();
  }
  void Wait(int frames) { ShotFrames(std::string(std::size_t(frames), '.')); }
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

TEST(AttackStates, AGunShootsAfterEachCooldown) {
  Attacks gun(pistol);
  EXPECT_THAT(gun.ShotFrames("p."), ElementsAre(1));
  EXPECT_EQ(gun.run.World().BulletList.size(), 1u);
  gun.Wait(7);  // it can shoot again after 5 frames
  EXPECT_THAT(gun.ShotFrames("phhhhhhhhhhhh........"), ElementsAre(1, 6, 11));
}

TEST(AttackStates, AHeroAtAWallStopsWalkingButNotShooting) {
  Attacks gun(pistol);
  gun.run.stick = {0, 1};
  gun.run.Step(1.95s);  // he walks up to the wall
  const TSVector wall = gun.run.Hero().Position();
  EXPECT_THAT(gun.ShotFrames("phhhhhhhhhhhh........"), ElementsAre(1, 6, 11));
  EXPECT_EQ(gun.run.Hero().Position(), wall);
}

TEST(AttackStates, ALongerChargeReleasesMoreBullets) {
  constexpr int threeStepBow = 88801;  // each step of the charge takes 300 ms, and is a bullet
  Attacks bow(threeStepBow, [] {
    AddToSampleGame(BowRow(threeStepBow, {{"iAttackCost", 1}, {"iDynamicUseCumulateBulletNum", 1}}));
  });
  const struct {
    int framesHeld;
    std::size_t bullets;
  } cases[] = {{.framesHeld = 2, .bullets = 0},    // 0.13 s. It costs energy all the same
               {.framesHeld = 10, .bullets = 2},   // 0.66 s
               {.framesHeld = 30, .bullets = 3}};  // 2 s: no more than three steps count
  for (const auto& c : cases) {
    const std::string charge = "p" + std::string(std::size_t(c.framesHeld), 'h');
    EXPECT_THAT(bow.ShotFrames(charge), IsEmpty());
    EXPECT_THAT(bow.ShotFrames(".."), ElementsAre(1));
    EXPECT_EQ(bow.run.World().BulletList.size(), c.bullets) << c.framesHeld;
    bow.Wait(10);  // the bullets are gone
  }
}

// The bow shoots every 0.4 s at most, so the arrow of a short draw may have to wait.
TEST(AttackStates, EachDrawOfABowReleasesAnArrowHoweverQuicklyThePlayerTaps) {
  for (const std::string_view tap : {"ph....", "phh..", "phh...", "phhh.."}) {
    Attacks archer(bow);
    archer.run.Take<LMEvent_CumulateStateChange>();
    std::size_t arrows = 0;
    for (int i = 0; i < 20; ++i) arrows += archer.ShotFrames(tap).size();
    arrows += archer.ShotFrames("......").size();
    const auto changes = archer.run.Take<LMEvent_CumulateStateChange>();
    const std::ptrdiff_t draws = std::ranges::count(changes, true, &LMEvent_CumulateStateChange::IsEnter);
    EXPECT_GE(draws, 10) << tap;
    EXPECT_EQ(arrows, draws) << tap;
  }
}

TEST(AttackStates, AWaitingArrowIsDroppedWhenTheHeroTakesAnotherWeapon) {
  Attacks archer(bow);
  archer.ShotFrames("ph....phh.");
  ASSERT_EQ(archer.run.Hero().WeaponComp->MainWeapon()->queuedShots, 1);
  CWeaponComp& weapons = *archer.run.Hero().WeaponComp;
  weapons.OnPickWeapon(pistol);
  EXPECT_THAT(archer.ShotFrames("............"), IsEmpty());
  weapons.ChangeWeapon();
  ASSERT_EQ(weapons.GetMainWeaponID(), bow);
  EXPECT_THAT(archer.ShotFrames("............"), IsEmpty());
}

// AnimCfg has no length for the clip "BackCumulate". A speed of 0 would stop it.
TEST(AttackStates, AHeroWhoWalksMovesHisLegsDuringEachCharge) {
  Attacks archer(bow);
  archer.run.stick = {1, 0};  // across the way to his target, a monster in the hall. This counts as back
  for (int charge = 0; charge < 3; ++charge) {
    EXPECT_GE(archer.CountFramesIn("BackCumulate", "phhhhhh.........."), 4);
    const auto speeds = archer.run.Take<LMEvent_AniSetSpeed>();
    EXPECT_FALSE(speeds.empty());
    for (const auto& event : speeds) EXPECT_GT(event.Speed, 0) << event.AniName;
  }
}

// When the hero turns back, his shots or his charge go on. The clip for the way back starts again with each shot, and
// the clip for the way ahead repeats itself.
TEST(AttackStates, AHeroWhoTurnsBackShowsTheClipOfTheNewDirection) {
  const struct {
    int weapon;
    std::string ahead, back;    // clips
    std::size_t backClipCount;  // in 12 frames, in which the pistol shoots three times, and the bow never
  } cases[] = {{pistol, "FowardAttackPrev", "BackAttackPrev", 3}, {bow, "FowardCumulate", "BackCumulate", 1}};
  for (const auto& c : cases) {
    Attacks weapon(c.weapon);
    Player& hero = weapon.run.Hero();
    const auto target =
        weapon.run.World().CreateEntity<MonsterEntity>(monsters::dummy, hero.Position() + TSVector{3, 0, 0}, {});
    target->DataEntity->CurrentHP = 1'000'000;                      // his shots don't kill it
    const auto walkAndTakeClips = [&](int direction, int frames) {  // 1: towards the target, -1: away from it
      weapon.run.stick = {direction, 0};
      weapon.run.Take<LMEvent_AniPlay>();
      weapon.ShotFrames(std::string(std::size_t(frames), 'h'));
      std::vector<std::string> names;
      for (const auto& event : weapon.run.Take<LMEvent_AniPlay>()) {
        if (event.AniName == c.ahead || event.AniName == c.back) names.push_back(event.AniName);
      }
      return names;
    };
    weapon.ShotFrames("phhh");
    EXPECT_THAT(walkAndTakeClips(1, 3), ElementsAre(c.ahead));
    EXPECT_THAT(walkAndTakeClips(-1, 2), IsEmpty());  // his stick wavers
    EXPECT_THAT(walkAndTakeClips(1, 3), IsEmpty());
    EXPECT_THAT(walkAndTakeClips(-1, 12), testing::AllOf(testing::SizeIs(c.backClipCount), testing::Each(c.back)));
    EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), c.ahead);  // only the view shows the other clip
    EXPECT_THAT(walkAndTakeClips(1, 12), ElementsAre(c.ahead));
  }
}

// The stick points away from the target, but the hero slides along the wall towards it.
TEST(AttackStates, AHeroWhoSlidesAlongAWallShowsTheClipOfHisRealDirection) {
  Attacks gun(pistol);
  Player& hero = gun.run.Hero();
  gun.run.stick = {0, 1};
  gun.run.Step(1.95s);  // he walks up to the wall
  const auto target =
      gun.run.World().CreateEntity<MonsterEntity>(monsters::dummy, hero.Position() + TSVector{2.5_fp, 0, -3}, {});
  target->DataEntity->CurrentHP = 1'000'000;  // his shots don't kill it
  gun.run.stick = {0.3_fp, 1};
  gun.ShotFrames("ph");
  EXPECT_EQ(hero.AnimComp->AniFSMMachine->CurStateName(), "BackAttackPrev");
  gun.run.Take<LMEvent_AniPlay>();
  gun.ShotFrames("hh");
  const auto played = gun.run.Take<LMEvent_AniPlay>();
  EXPECT_EQ(std::ranges::count(played, "FowardAttackPrev", &LMEvent_AniPlay::AniName), 1);
}

// The hero charges the first bow while the clip of the gun's shot still runs, and takes the second bow before he has
// charged.
TEST(AttackStates, AChargeEndsWhenTheHeroTakesAnotherWeapon) {
  constexpr int bowWithPreparation = 88803, bowWithout = 88804;
  Attacks gun(pistol, [] { AddToSampleGame(BowRow(bowWithPreparation, {{"iPrepare", 1}}) + BowRow(bowWithout)); });
  const auto take = [&](int bow) {
    gun.run.Hero().WeaponComp->OnPickWeapon(bow, {.createPos = gun.run.Hero().Position()});
  };
  gun.ShotFrames("phh");
  take(bowWithPreparation);
  gun.ShotFrames("p");
  take(bowWithout);
  EXPECT_FALSE(gun.run.Hero().IsInCumulateState);
  gun.Wait(10);
  EXPECT_GE(gun.CountFramesIn("Cumulate", "phhhhhhhhh"), 8);
}

// While fire is held, the hero tries to shoot in each frame. Only his first attempt may begin the clip that follows it.
TEST(AttackStates, AHeroWhoseBoomerangIsOutTriesToShootOnce) {
  constexpr int slowGun = 88802;  // its clip "AttackEnd" follows each attempt
  Attacks gun(slowGun, [] {
    AddToSampleGame(PistolRow(slowGun, {{"sAttackEnd", "AttackEnd"}, {"iAttackEndClipLen", 1000}}));
  });
  gun.run.Hero().WeaponHolded = false;  // the boomerang is out
  gun.run.Take<LMEvent_AniPlay>();      // forgets the clips before the attack
  EXPECT_THAT(gun.ShotFrames("phhhhhhhh"), IsEmpty());
  const auto played = gun.run.Take<LMEvent_AniPlay>();
  EXPECT_EQ(std::ranges::count(played, "AttackEnd", &LMEvent_AniPlay::AniName), 1);
}

TEST(AttackStates, AComboGoesOnIfFireIsPressedInTime) {
  Attacks sword(blade);
  EXPECT_EQ(sword.CountFramesIn("Skill", "p......................"), 6);   // a strike, and the pause after it
  EXPECT_EQ(sword.CountFramesIn("Skill", "pp....................."), 6);   // the second press comes too early
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p..................."), 12);  // two strikes, and the pause after them
  EXPECT_EQ(sword.CountFramesIn("Skill", "p..p.....p............."), 10);  // there is no third strike, and no pause
  EXPECT_THAT(sword.SwingFrames("p..p..................."), ElementsAre(1, 5));
}

// Both clips take 0.3 s, but a recovery is as fast as his attacks: 2.5 times. He shows them to their end unless he
// walks, since his legs have to move then.
TEST(AttackStates, AHeroWhoStandsRecoversFromHisStrikeAndFlinchesAtAHit) {
  Attacks sword(blade);
  EXPECT_EQ(sword.CountFramesIn("SkillEnd", "p..................."), 2);
  Player& hero = sword.run.Hero();
  const auto framesOfFlinch = [&] {
    sword.run.World().SendHit_Skill(&hero, -1, nullptr);
    return sword.CountFramesIn("Hitted", "..........");
  };
  EXPECT_EQ(framesOfFlinch(), 4);
  sword.run.stick = {1, 0};
  EXPECT_EQ(framesOfFlinch(), 0);
}

TEST(AttackStates, AStrikeTakesLongerWithADebuffOfTheSpeedHoweverLargeItIs) {
  Attacks sword(blade);
  const int usual = sword.CountFramesIn("Skill", "p..............");
  EXPECT_GT(usual, 0);
  sword.run.Hero().DataEntity->ExcuteAttributes("AttackSpeed%", -1000 * percent);
  EXPECT_GT(sword.CountFramesIn("Skill", "p.............."), usual);
}

// A weapon ends the effect of its swing. If the weapon goes first, it has to end the effect early.
TEST(AttackStates, ASwingEndsWhenItsHeroLeavesOrTakesAnotherWeapon) {
  for (const bool leaves : {false, true}) {
    Attacks sword(blade);
    Player& hero = sword.run.Hero();
    const auto countSwings = [&] { return sword.run.World().GetEntities<EffectEntity>().size(); };
    for (const char fire : std::string_view("p...")) sword.Step(fire);
    ASSERT_EQ(countSwings(), 1u);
    constexpr int emptySlot = 1;
    leaves ? hero.DisposeAll() : hero.WeaponComp->ChangeWeapon(emptySlot);
    sword.run.Step(1.3s);  // longer than a swing
    EXPECT_EQ(countSwings(), 0u);
  }
}

TEST(AttackStates, ALungeMovesTheHeroAsFarAsItsRowSays) {
  constexpr int lance = 98802;
  Attacks attacks(lance, [] {
    AddToSampleGame(MeleeRow(lance, {{"iPhaseCnt", 2},
                                     {"sPhase1Anim", "Skill01"},
                                     {"iPhaseClipLen1", 700},
                                     {"sPhaseOffset1", "0|0|1000"},
                                     {"sPhaseAnim2", "Skill02"},
                                     {"iPhaseClipLen2", 400}}));
  });
  const Player& hero = attacks.run.Hero();
  const TSVector start = hero.Position();
  attacks.ShotFrames("p.............................");
  EXPECT_NEAR(hero.Position().DistanceTo(start).ToFloat(), 1, 0.001);  // sPhaseOffset1: 1000 thousandths ahead
}

// A hero raises a heavy weapon before he strikes.
struct HeavyAxe : Attacks {
  static constexpr int axe = 98802;
  HeavyAxe()
      : Attacks(axe, [] {
          AddToSampleGame(MeleeRow(axe, {{"iPrepare", 1}, {"sAnimPrepare", "Prepare"}, {"iPrepareClipLen", 300}}));
        }) {}
};

TEST(AttackStates, ATapStrikesWithAHeavyWeapon) {
  const struct {
    TSVector2 stick;
    const char* state;
  } cases[] = {{{0, 0}, "Skill"}, {{0, 1}, "FowardSkill"}};  // his legs go on walking
  for (const auto& c : cases) {
    HeavyAxe attacks;
    attacks.run.stick = c.stick;
    EXPECT_GT(attacks.CountFramesIn(c.state, "p......"), 0) << c.state;
    EXPECT_THAT(attacks.SwingFrames("..."), testing::SizeIs(1)) << c.state;
  }
}

TEST(AttackStates, AHeroWhoIsPushedWhileHeRaisesHisWeaponCanStrikeAgain) {
  HeavyAxe attacks;
  attacks.ShotFrames("p..");
  attacks.run.Hero().BlockMove(BlockReason::KnockBack);
  EXPECT_THAT(attacks.SwingFrames("....."), IsEmpty());
  attacks.run.Hero().UnblockMove(BlockReason::KnockBack);
  EXPECT_THAT(attacks.SwingFrames("p........"), testing::SizeIs(1));
}

TEST(AttackStates, AComboEndsWithItsWeaponAndTheNextPressShoots) {
  constexpr std::string_view combos[] = {"p..",           // the hero changes to his pistol during the first strike
                                         "p..p",          // the player has also pressed fire for the second one
                                         "p....",         // the hero rests after the first strike
                                         "p..p......."};  // after both
  for (const std::string_view combo : combos) {
    SCOPED_TRACE(combo);
    Attacks attacks(blade);
    CWeaponComp& weapons = *attacks.run.Hero().WeaponComp;
    weapons.OnPickWeapon(pistol);
    weapons.ChangeWeapon();
    attacks.ShotFrames(combo);
    ASSERT_EQ(attacks.CountFramesIn("Skill", "."), 1);
    weapons.ChangeWeapon();
    EXPECT_THAT(attacks.SwingFrames("p......"), IsEmpty());
    EXPECT_EQ(attacks.run.World().BulletList.size(), 1u);
  }
}

// A combo of two strikes, like that of the blade.
constexpr int otherBlade = 98801;
void AddOtherBlade() {
  AddToSampleGame(MeleeRow(otherBlade, {{"iPhaseCnt", 2},
                                        {"sPhaseFxID1", "50;200;4000001"},  // delay, duration, effect
                                        {"iPhaseClipLen1", 300},
                                        {"sPhaseFxID2", "50;200;4000001"},
                                        {"iPhaseClipLen2", 300}}));
}

TEST(AttackStates, AnInterruptedComboOnlyGoesOnIfTheHeroKeepsHisBlade) {
  enum Change { None, ToOtherBlade, ToPistolAndBack };
  for (const Change change : {None, ToOtherBlade, ToPistolAndBack}) {
    Attacks sword(blade, AddOtherBlade);
    Player& hero = sword.run.Hero();
    hero.WeaponComp->OnPickWeapon(change == ToOtherBlade ? otherBlade : pistol);
    hero.WeaponComp->ChangeWeapon();
    sword.ShotFrames("p..p..");  // he is in the second strike, which is the last one
    hero.AnimComp->ForceState("Dizzy");
    sword.Wait(5);
    hero.AnimComp->ForceState("Idle");
    for (int i = 0; i < change; ++i) hero.WeaponComp->ChangeWeapon();
    EXPECT_THAT(sword.SwingFrames("p..p..................."), testing::SizeIs(change == None ? 1 : 2)) << change;
  }
}

TEST(AttackStates, TheRestAfterAComboDoesNotEndTheComboOfTheNextBlade) {
  Attacks sword(blade, AddOtherBlade);
  sword.ShotFrames("p....");  // he rests
  sword.run.Hero().WeaponComp->OnPickWeapon(otherBlade);
  EXPECT_THAT(sword.SwingFrames("p..p..................."), testing::SizeIs(2));
}

// A hero with a bonus for his speed begins the next strike while he still rests from the last one.
TEST(AttackStates, TheRestAfterAStrikeDoesNotEndTheNextStrike) {
  constexpr int glove = 90014;
  Attacks attacks(glove);
  attacks.run.Hero().DataEntity->ExcuteAttributes("AttackSpeed%", 90 * percent);
  const int oneStrike = attacks.CountFramesIn("Skill", "p..............");
  EXPECT_EQ(attacks.CountFramesIn("Skill", "p....p.............."), 2 * oneStrike);
}

}  // namespace
