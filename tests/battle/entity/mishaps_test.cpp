// Random events happen to random entities: hits, buffs, deaths, changes of the hero or the map. Each failure that
// is reported fails the test, and so does a crash.
#include <gtest/gtest.h>

#include <random>

#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "support/level_run.h"

namespace {

struct Mishaps : testing::TestWithParam<unsigned> {
  Mishaps() { run.Step(60); }

  int RandomBelow(int count) { return int(chance() % unsigned(count)); }
  template <class T, std::size_t count>
  T RandomElement(const T (&values)[count]) {
    return values[RandomBelow(count)];
  }
  FP SmallRandom() { return RandomBelow(4); }

  void PressRandomButtons() {
    const bool fire = RandomBelow(3) == 0;
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = fire,
         .isLongPress = RandomBelow(5) == 0,
         .touchState = RandomBelow(2) ? int(InputUIEventType::PressDown) : 0});
    run.stick = {RandomBelow(3) - 1, RandomBelow(3) - 1};
    run.Step(1, RandomBelow(20) == 0 ? 1 + RandomBelow(5) : 0);  // any action button
    run.ClearEvents();
  }

  void DisturbHero(Player& hero) {
    switch (RandomBelow(6)) {
      case 0: return hero.SetHPValue(hero.HPMaxValue());
      case 1: return hero.ReviveInAlone();
      case 2:
        if (RandomBelow(20) == 0) run.Kill(hero);
        return;
      case 3:
        if (RandomBelow(20) != 0) return;
        BattleContext::Publish([&](BattleContext& told) { told.iRoleID = hero.IDType == 1001 ? 1101 : 1001; });
        BattleContext::ApplyUpdates();
        run.World().OnChangeHero();
        return;
      case 4:
        if (RandomBelow(20) == 0) run.Map().GotoNextMap(false);
        return;
      default: {
        constexpr int weapons[] = {80001, 80002, 80003, 80004, 80005, 90001, 90006};
        if (!hero.IsDead())
          hero.WeaponComp->OnPickWeapon(RandomElement(weapons),
                                        {.createPos = hero.Position(), .pickOnMap = RandomBelow(2) == 1});
      }
    }
  }

  void DisturbMonster(Entity& monster) {
    switch (RandomBelow(6)) {
      case 0: return monster.SetIsDeleate(true);
      case 1: return monster.Disappear();
      case 2: return monster.OnKillSelf();
      case 3: return run.Kill(monster);
      case 4: return monster.SetHatred(run.Hero().Position(), 4000001);
      default: return monster.CancelHatred();
    }
  }

  void DisturbEntity(Entity& one, Entity& other) {
    constexpr const char* states[] = {"Idle",      "Run",      "Hitted",     "Dizzy",       "AttackPrev",     "Skill",
                                      "Prepare",   "Cumulate", "Skill01",    "JumpPrev",    "BackAttackPrev", "Call",
                                      "AttackEnd", "Fell",     "Continuous", "FowardSkill", "BackSkill"};
    switch (RandomBelow(16)) {
      case 0:
        return one.BeHit(
            {.src = other.GoLogic.Get(), .num = RandomBelow(60), .backRatio = SmallRandom(), .bNeedFight = false});
      case 1: return void(one.SetHitted(nullptr));
      case 2: return one.AddBuff(5001 + RandomBelow(5));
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
      case 11: return one.ChangeHP(RandomBelow(40) - 20);
      case 12: return one.DispatchEvent(EntityEvent::BeDizzy, 0, {RandomBelow(2) == 0});
      case 13: return one.SetAniObjOver();
      case 14: return one.SetPosition(other.Position());
      default:
        if (&one != &other && other.TypeEntity != ETypeEntity::Hero) one.AddFollowEntity(other);
    }
  }

  void SpawnMonster() {
    constexpr int ids[] = {100101, 101104, 101106, 101103, 102101, 105101, 150006, 119999};
    const TSVector place = run.Hero().Position() + TSVector{SmallRandom(), 0, SmallRandom()};
    if (RandomBelow(2)) {
      run.World().CreateEntity<MonsterEntity>(RandomElement(ids), place, {});
    } else {
      run.World().CreateEntity<AssistCalledEntity>(RandomElement(ids), place, {}, &run.Hero());
    }
  }

  LevelRun run;
  std::mt19937 chance{GetParam()};
};

TEST_P(Mishaps, NeverStopABattle) {
  for (int frame = 0; frame < 2000 && !run.Hero().IsDisposed(); ++frame) {
    PressRandomButtons();
    std::vector<Ref<Entity>> living;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      if (auto* const one = dynamic_cast<Entity*>(&entity); one && !one->IsDisposed()) living.push_back(Ref(one));
    });
    if (living.empty() || run.Hero().IsDisposed()) break;
    const Ref<Entity> one = living[std::size_t(RandomBelow(int(living.size())))];
    const Ref<Entity> other = living[std::size_t(RandomBelow(int(living.size())))];
    switch (RandomBelow(12)) {
      case 0:
        if (living.size() < 12) SpawnMonster();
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
}
INSTANTIATE_TEST_SUITE_P(Seeds, Mishaps, testing::Range(1u, 9u));

}  // namespace
