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

  int Draw(int count) { return int(chance() % unsigned(count)); }
  template <class T, std::size_t count>
  T OneOf(const T (&values)[count]) {
    return values[Draw(count)];
  }
  FP Few() { return Draw(4); }

  void Press() {
    const bool fire = Draw(3) == 0;
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = fire,
                                                     .isLongPress = Draw(5) == 0,
                                                     .touchState = Draw(2) ? int(InputUIEventType::PressDown) : 0});
    run.stick = {Draw(3) - 1, Draw(3) - 1};
    run.Step(1, Draw(20) == 0 ? 1 + Draw(5) : 0);  // any action button
    run.Forget();
  }

  void BefallHero(Player& hero) {
    switch (Draw(6)) {
      case 0: return hero.SetHPValue(hero.HPMaxValue());
      case 1: return hero.ReviveInAlone();
      case 2:
        if (Draw(20) == 0) run.Kill(hero);
        return;
      case 3:
        if (Draw(20) != 0) return;
        BattleContext::Publish([&](BattleContext& told) { told.iRoleID = hero.IDType == 1001 ? 1101 : 1001; });
        BattleContext::ApplyUpdates();
        run.World().OnChangeHero();
        return;
      case 4:
        if (Draw(20) == 0) run.Map().GotoNextMap(false);
        return;
      default: {
        constexpr int weapons[] = {80001, 80002, 80003, 80004, 80005, 90001, 90006};
        if (!hero.IsDead())
          hero.WeaponComp->OnPickWeapon(OneOf(weapons), {.createPos = hero.Position(), .pickOnMap = Draw(2) == 1});
      }
    }
  }

  void BefallMonster(Entity& monster) {
    switch (Draw(6)) {
      case 0: return monster.SetIsDeleate(true);
      case 1: return monster.Disappear();
      case 2: return monster.OnKillSelf();
      case 3: return run.Kill(monster);
      case 4: return monster.SetHatred(run.Hero().Position(), 4000001);
      default: return monster.CancelHatred();
    }
  }

  void Befall(Entity& one, Entity& other) {
    constexpr const char* states[] = {"Idle",      "Run",      "Hitted",     "Dizzy",       "AttackPrev",     "Skill",
                                      "Prepare",   "Cumulate", "Skill01",    "JumpPrev",    "BackAttackPrev", "Call",
                                      "AttackEnd", "Fell",     "Continuous", "FowardSkill", "BackSkill"};
    switch (Draw(16)) {
      case 0: return one.BeHit({.src = other.GoLogic.Get(), .num = Draw(60), .backRatio = Few(), .bNeedFight = false});
      case 1: return void(one.SetHitted(nullptr));
      case 2: return one.AddBuff(5001 + Draw(5));
      case 3: return one.RemoveAllBuffs();
      case 4: return void(one.AnimComp->ForceState(OneOf(states)));
      case 5:
        return one.AnimComp->AniFSMMachine->PlayAni(
            {.aniClipName = OneOf(states), .isResume = Draw(2) == 0, .canAbort = Draw(2) == 0});
      case 6: return one.SetHide(Draw(2));
      case 7: return one.SetFlashShow(Draw(2), Few() / 2);
      case 8: return one.GuideMove({Few(), 0, 0}, Few() / 3, {});
      case 9: return one.BeDrag(other.Position(), Few());
      case 10: return Draw(2) ? one.SetInvisible() : one.ResumeVisible();
      case 11: return one.ChangeHP(Draw(40) - 20);
      case 12: return one.DispatchEvent(EntityEvent::BeDizzy, 0, {Draw(2) == 0});
      case 13: return one.SetAniObjOver();
      case 14: return one.SetPosition(other.Position());
      default:
        if (&one != &other && other.TypeEntity != ETypeEntity::Hero) one.AddFollowEntity(other);
    }
  }

  void Come() {
    constexpr int ids[] = {100101, 101104, 101106, 101103, 102101, 105101, 150006, 119999};
    const TSVector place = run.Hero().Position() + TSVector{Few(), 0, Few()};
    if (Draw(2)) {
      run.World().CreateEntity<MonsterEntity>(OneOf(ids), place, {});
    } else {
      run.World().CreateEntity<AssistCalledEntity>(OneOf(ids), place, {}, &run.Hero());
    }
  }

  LevelRun run;
  std::mt19937 chance{GetParam()};
};

TEST_P(Mishaps, NeverStopABattle) {
  for (int frame = 0; frame < 2000 && !run.Hero().IsDisposed(); ++frame) {
    Press();
    std::vector<Ref<Entity>> living;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      if (auto* const one = dynamic_cast<Entity*>(&entity); one && !one->IsDisposed()) living.push_back(Ref(one));
    });
    if (living.empty() || run.Hero().IsDisposed()) break;
    const Ref<Entity> one = living[std::size_t(Draw(int(living.size())))];
    const Ref<Entity> other = living[std::size_t(Draw(int(living.size())))];
    switch (Draw(12)) {
      case 0:
        if (living.size() < 12) Come();
        break;
      case 1: BefallHero(run.Hero()); break;
      case 2:
        if (one->TypeEntity != ETypeEntity::Hero) BefallMonster(*one);
        break;
      case 3:
      case 4:
      case 5:
      case 6: Befall(*one, *other); break;
      default: break;  // nothing happens in this frame
    }
  }
}
INSTANTIATE_TEST_SUITE_P(Seeds, Mishaps, testing::Range(1u, 9u));

}  // namespace
