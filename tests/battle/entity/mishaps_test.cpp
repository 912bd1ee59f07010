// Random events happen to random entities: hits, buffs, deaths, changes of the hero or the map. The test fails if the
// battle reports a failure or crashes.
#include <gtest/gtest.h>

#include <random>

#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "support/level_run.h"
#include "support/sample_game.h"

namespace {

// Drives a whole battle with random input and random disturbances, and lets a seed decide
// everything that is drawn. Each turn of the test's loop first advances the battle by one frame
// with random buttons, then collects the entities that are left, picks two of them and disturbs at
// most a few things between this frame and the next. The helpers share the level and one
// generator, so adding, removing or reordering a draw changes all that follows it for every seed.
struct Mishaps : testing::TestWithParam<unsigned> {
  Mishaps() { run.Step(3.9s); }  // the hero has appeared

  // Gives 0 to count - 1. The remainder is taken of unsigned numbers, so it can't be negative.
  // count must be above 0, since a remainder of a division by 0 is undefined.
  int RandomBelow(int count) { return int(chance() % unsigned(count)); }
  template <class T, std::size_t count>
  T RandomElement(const T (&values)[count]) {
    return values[RandomBelow(count)];
  }
  // A whole number from 0 to 3. Callers divide it for finer steps: SmallRandom() / 2 is 0, 0.5, 1
  // or 1.5.
  FP SmallRandom() { return RandomBelow(4); }

  void PressRandomButtons() {
    const bool fire = RandomBelow(3) == 0;
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = fire,
         .isLongPress = RandomBelow(5) == 0,
         .touchState = RandomBelow(2) ? int(InputUIEventType::PressDown) : 0});
    // Each axis is -1, 0 or 1, so the stick is released in one of nine frames on average. Draws
    // within braces run from left to right, which keeps their order fixed.
    run.stick = {RandomBelow(3) - 1, RandomBelow(3) - 1};
    const int button = RandomBelow(20) == 0 ? 1 + RandomBelow(5) : 0;  // any but the fire button. 0: none
    run.Step(1, button);
    run.ClearEvents();
  }

  void DisturbHero(Player& hero) {  // what would end the run soon is rare
    switch (RandomBelow(6)) {
      case 0: return hero.SetHPValue(hero.HPMaxValue());
      case 1: return hero.ReviveInAlone();
      case 2:
        // The test comes here in one of 12 * 6 * 20 = 1440 frames on average, so this kills the
        // hero once or twice in 2000 frames.
        if (RandomBelow(20) == 0) run.Kill(hero);
        return;
      case 3:
        if (RandomBelow(20) != 0) return;
        BattleContext::Publish([&](BattleContext& context) {
          // A ranger becomes a warden, and any other hero a ranger, so the new id always differs
          // from the old one.
          context.iRoleID = hero.IDType == heroes::ranger ? heroes::warden : heroes::ranger;
        });
        // The new id must be applied before OnChangeHero().
        BattleContext::ApplyUpdates();
        run.World().OnChangeHero();
        return;
      case 4:
        if (RandomBelow(20) == 0) run.Map().GotoNextMap();
        return;
      default: {
        using namespace weapons;
        constexpr int ids[] = {pistol, rifle, shotgun, bow, laser, blade, bareHands};  // one of each kind
        if (!hero.IsDead()) hero.WeaponComp->OnPickWeapon(RandomElement(ids), {.createPos = hero.Position()});
      }
    }
  }

  // The caller must not pass the hero: removing him would end the run at once.
  void DisturbMonster(Entity& monster) {
    constexpr int lureEffect = 4000001;
    switch (RandomBelow(6)) {
      case 0: return monster.RemoveFromWorld();
      case 1: return monster.Disappear();
      case 2: return monster.OnKillSelf();
      case 3: return run.Kill(monster);
      case 4: return monster.SetHatred(run.Hero().Position(), lureEffect);
      default: return monster.CancelHatred();
    }
  }

  void DisturbEntity(Entity& one, Entity& other) {
    constexpr const char* states[] = {"Idle",      "Run",      "Hitted",     "Dizzy",       "AttackPrev",     "Skill",
                                      "Prepare",   "Cumulate", "Skill01",    "JumpPrev",    "BackAttackPrev", "Call",
                                      "AttackEnd", "Fell",     "Continuous", "FowardSkill", "BackSkill"};
    // The buffs 5001 to 5005.
    constexpr int firstBuff = 5001, buffCount = 5;
    switch (RandomBelow(16)) {
      case 0:
        // The damage is 0 to 59, so a hit without damage is tried, too. The attacker may be the
        // victim itself.
        return one.BeHit(
            {.src = other.Body(), .num = RandomBelow(60), .backRatio = SmallRandom(), .bNeedFight = false});
      case 1: return void(one.SetHitted(nullptr));
      case 2: return one.AddBuff(firstBuff + RandomBelow(buffCount));
      case 3: return one.RemoveAllBuffs();
      case 4: return void(one.AnimComp->ForceState(RandomElement(states)));
      case 5:
        return one.AnimComp->AniFSMMachine->PlayAni(
            {.aniClipName = RandomElement(states), .isResume = RandomBelow(2) == 0, .canAbort = RandomBelow(2) == 0});
      case 6: return one.SetHide(RandomBelow(2));
      case 7: return one.SetFlashShow(RandomBelow(2), SmallRandom() / 2);
      case 8: return one.GuideMove({SmallRandom(), 0, 0}, SmallRandom() / 3, {});
      case 9: return one.BeDrag(other.Position(), SmallRandom());
      case 10: return RandomBelow(2) ? one.SetInvisible() : one.ResumeVisible();
      // From -20 to 19.
      case 11: return one.ChangeHP(RandomBelow(40) - 20);
      case 12: return one.DispatchEvent(EntityEvent::BeDizzy, 0, {RandomBelow(2) == 0});
      case 13: return one.SetAniObjOver();
      case 14: return one.SetPosition(other.Position());
      default:
        // An entity never follows itself, and the hero never becomes a follower.
        if (&one != &other && other.TypeEntity != ETypeEntity::Hero) one.AddFollowEntity(other);
    }
  }

  void SpawnMonster() {
    constexpr int monsters[] = {100101, 101104, 101106, 101103, 102101, 105101, 150006, 119999};
    // Up to 3 m from the hero on both axes. In one of 16 cases, it is exactly his place.
    const TSVector place = run.Hero().Position() + TSVector{SmallRandom(), 0, SmallRandom()};
    const bool isHelper = RandomBelow(2) == 0;  // fights for the hero
    if (isHelper) {
      run.World().CreateEntity<AssistCalledEntity>(RandomElement(monsters), place, {}, &run.Hero());
    } else {
      run.World().CreateEntity<MonsterEntity>(RandomElement(monsters), place, {});
    }
  }

  LevelRun run;
  std::mt19937 chance{GetParam()};
};

TEST_P(Mishaps, RandomEventsNeverStopABattle) {
  int frame = 0;
  for (; frame < 2000 && !run.Hero().IsDisposed(); ++frame) {  // the run ends when the hero dies for the second time
    PressRandomButtons();
    // Collected anew after each step, since entities come and go during a frame.
    std::vector<Ref<Entity>> entities;
    run.World().ForEachEntity([&](BaseEntity& each) {
      auto* const entity = dynamic_cast<Entity*>(&each);
      if (entity && !entity->IsDisposed()) entities.push_back(Ref(entity));
    });
    // The step may have ended the run after the loop's condition was checked. An empty list would
    // also make RandomBelow() divide by 0.
    if (entities.empty() || run.Hero().IsDisposed()) break;
    const Ref<Entity> one = entities[std::size_t(RandomBelow(int(entities.size())))];
    const Ref<Entity> other = entities[std::size_t(RandomBelow(int(entities.size())))];  // may be the same
    // Of 12 numbers, four disturb an entity and five do nothing, which gives the battle time to
    // react.
    switch (RandomBelow(12)) {
      case 0:
        // Without this limit, spawned monsters could pile up.
        if (entities.size() < 12) SpawnMonster();
        break;
      case 1: DisturbHero(run.Hero()); break;
      case 2:
        if (one->TypeEntity != ETypeEntity::Hero) DisturbMonster(*one);
        break;
      case 3:
      case 4:
      case 5:
      case 6: DisturbEntity(*one, *other); break;
      default: break;  // nothing happens in this frame
    }
  }
  EXPECT_GT(frame, 200);  // otherwise, too little has happened. Most of these runs have more than 1000 frames
}
// The end of the range is excluded: the seeds are 1 to 8.
INSTANTIATE_TEST_SUITE_P(Seeds, Mishaps, testing::Range(1u, 9u));

}  // namespace
