// Passive spells with a class of their own, as the sample game sets them.
#include "battle/skill/passive_spell.h"

#include <random>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "config/tables/skills.h"
#include "view/controls/skill_btns.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int first = 2101, last = 2123, bomber = 2106, trailing = 2107, thunderous = 2108, bursting = 2109,
              overflowing = 2111, shocking = 2112, desperate = 2115, warded = 2116, feasting = 2117, eager = 2118,
              fading = 2120;
constexpr int slowed = 5004, fierce = 5007;  // buffs

struct SpellsTest : ArenaTest {
  explicit SpellsTest(std::string_view rows = "") : ArenaTest(rows) {}
  void Learn(int skill) { Hero().AddPassiveSkill(skill); }
  std::vector<int64_t> GetAllValues() {
    const CEntityData& own = *Hero().DataEntity;
    std::vector<int64_t> sheet{own.InvincibleCount,
                               own.mElemSkillCnt,
                               std::ssize(own.mElemTrigBuffs),
                               own.ExtraRate.raw,
                               own.EnableElemCrit,
                               own.DecreaseData.Enable,
                               own.KillRateRecData.Enable,
                               own.TargLowHpData.Enable,
                               own.ShieldOverData ? own.ShieldOverData->MaxNum : 0,
                               own.CurOverShieldNum,
                               Hero().OverShieldEff ? 1 : 0,
                               run.World().MonsterBulletSpdAdd.raw,
                               Hero().MoveSpd.raw,
                               Hero().IsInvisible};
    for (int buff = 5001; buff < 5008; ++buff) sheet.push_back(std::ssize(Hero().GetBuffListByID(buff)));
    return sheet;
  }
  std::vector<Ref<BaseEntity>> Trail() {
    std::vector<Ref<BaseEntity>> pieces;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      if (entity.TypeEntity == ETypeEntity::SkillGoods && !entity.IsDisposed()) pieces.push_back(Ref(&entity));
    });
    return pieces;
  }
};

TEST_F(SpellsTest, EachScriptHasItsClass) {
  std::set<std::string> classes;
  for (const TSkill_alone& row : DataTableMgr::Instance().GetAllSkill_alone()) {
    if (row.sScriptID.empty()) continue;
    const auto spell = CPassiveSpell::CreateSpell(row.sScriptID);
    EXPECT_NE(typeid(*spell), typeid(CPassiveSpell)) << row.sScriptID;
    classes.insert(typeid(*spell).name());
  }
  EXPECT_EQ(classes.size(), 23u);
}

TEST_F(SpellsTest, RestoreTheHeroWhenTheyAreRemoved) {
  const auto target = AddTarget({0, 0, 4});
  ChangeAttribute(Hero(), "CritRate%", 10000);
  std::mt19937 chance(3);
  const auto before = GetAllValues();
  for (int round = 0; round < 300; ++round) {
    const int skill = first + int(chance() % unsigned(last - first + 1));
    chance() % 2 ? Hero().AddPassiveSkill(skill) : Hero().RemovePassiveSkill(skill);
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = true, .touchState = int(InputUIEventType::PressDown)});
    run.stick = {chance() % 2, 0};
    run.Step(2 + int(chance() % 12));
    run.ClearEvents();
    Heal(*target);
    Heal(Hero());
    Hero().SetPosition(middle);
  }
  for (int skill = first; skill <= last; ++skill) Hero().RemovePassiveSkill(skill);
  run.stick = {};
  run.Step(60);
  EXPECT_EQ(GetAllValues(), before);
  EXPECT_THAT(Trail(), IsEmpty());
  for (int skill = first; skill <= last; ++skill) Learn(skill);  // the battle ends with all of them
  run.Step(30);
}

TEST_F(SpellsTest, LightningHurtsEachMonsterOnceThoughItsHitsAreCritical) {
  const auto struck = AddTarget({0, 0, 3}), near = AddTarget({1, 0, 4}), further = AddTarget({1, 0, 7}),
             far = AddTarget({-9, 0, -9});
  ChangeAttribute(Hero(), "CritRate%", 20000);
  ChangeAttribute(Hero(), "HitRate%", 10000);
  Learn(thunderous);
  run.World().TrigBulletHurt(Hero(), *struck, {});
  const int64_t blow = LostHP(*struck);
  EXPECT_GT(blow, 0);
  EXPECT_EQ(LostHP(*near), blow);
  EXPECT_EQ(LostHP(*further), blow);
  EXPECT_EQ(LostHP(*far), 0);
}

TEST_F(SpellsTest, AHeroWhoHasLeftCanStillHurt) {  // with bullets and areas that are still there
  const auto target = AddTarget({0, 0, 3});
  ChangeAttribute(Hero(), "HitRate%", 10000);
  const Ref<Player> hero(&Hero());
  hero->DisposeAll();
  hero->ReleaseRefs();
  run.World().TrigBulletHurt(*hero, *target, {});
  EXPECT_GT(LostHP(*target), 0);
}

TEST_F(SpellsTest, ACriticalHitSendsBulletsToOppositeSides) {
  const auto struck = AddTarget({0, 0, 3});
  ChangeAttribute(Hero(), "CritRate%", 20000);
  ChangeAttribute(Hero(), "HitRate%", 10000);
  Learn(bursting);
  for (const auto& bullet : Bullets()) bullet->DisposeAll();
  run.World().TrigBulletHurt(Hero(), *struck, {});
  std::vector<FP> angles;
  for (const auto& bullet : Bullets()) {
    if (!bullet->IsDisposed() && bullet->IDType == 2000355) angles.push_back(bullet->transform->GetAngle());
  }
  ASSERT_THAT(angles, SizeIs(2));
  EXPECT_NEAR(Abs(angles[0] - angles[1]).ToFloat(), 180, 0.1);
}

TEST_F(SpellsTest, TheTrailLastsUntilTheFightIsWon) {
  Hero().SetPosition(middle - TSVector{2.5_fp, 0, 0});
  Learn(trailing);
  run.stick = {1, 0};
  run.Step(20);
  ASSERT_GE(Trail().size(), 2u);
  EXPECT_TRUE(AddTarget(Trail()[1]->Position() - middle)->GetBuffByID(slowed));
  const CRoomInstance& room = *run.Map().GetCurRoomInstance();
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {room.CurLayer});
  EXPECT_THAT(Trail(), IsEmpty());
  run.stick = {-1, 0};
  run.Step(20);
  EXPECT_THAT(Trail(), IsEmpty());
}

TEST_F(SpellsTest, ABrokenShieldSlowsTheMonstersAround) {
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({0, 0, -8});
  for (const auto& monster : {near, far}) monster->RoomIndex = run.Map().GetCurRoomInstance()->index;
  Learn(shocking);
  Hero().DispatchEvent(EntityEvent::ShieldBreak, 0);
  EXPECT_NE(near->GetBuffByID(slowed), nullptr);
  EXPECT_EQ(far->GetBuffByID(slowed), nullptr);
}

TEST_F(SpellsTest, TheEffectOfALostShieldLayerEnds) {
  const auto effects = [&] { return run.World().GetEntities<PureEffectEntity>().size(); };
  const std::size_t before = effects();
  Learn(overflowing);
  Hero().ChangeHP(-30);
  EXPECT_EQ(Hero().DataEntity->CurOverShieldNum, 1);
  Hero().BeHit({.num = 20});
  EXPECT_GT(effects(), before);
  run.Step(40);
  EXPECT_EQ(effects(), before);
}

TEST_F(SpellsTest, TheShieldFromHealingIsVisibleWhileALayerIsLeft) {
  const auto pictures = [&] {
    run.Step();
    return std::ranges::count_if(run.World().GetEntities<PureEffectEntity>(), [&](const PureEffectEntity* effect) {
      return !IsDeadOrRemoved(effect) && effect->Caller.Get() == &Hero() && !effect->AutoRelease;
    });
  };
  const auto expect = [&](int layers) {
    EXPECT_EQ(Hero().DataEntity->CurOverShieldNum, layers);
    EXPECT_EQ(pictures(), layers > 0);
  };
  Learn(overflowing);
  expect(0);
  int layers = 0;
  for (const int change : {1, 1, -1, 1, -1, -1, 1, -1}) {
    change > 0 ? Hero().ChangeHP(-30) : Hero().BeHit({.num = 20});
    expect(layers += change);
  }
  for (int i = 0; i < 3; ++i) Hero().ChangeHP(-30);  // there is no third one
  expect(2);
  Hero().RemovePassiveSkill(overflowing);
  expect(0);
}

TEST_F(SpellsTest, BombsHaveTheSpeedOfTheirSpellAndHurtByPercent) {
  const auto target = AddTarget({3, 0, 0});
  Learn(bomber);
  Hero().SkillAgent->GetSkillByID(bomber)->GetSpellEffByID(2206)->ModifyAttr(2, "9");
  Ref<BulletBaseEntity> bomb;
  run.StepUntil([&] {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == 1010801) bomb = bullet;
    }
    return bool(bomb);
  });
  ASSERT_TRUE(bomb);
  run.Step();
  EXPECT_EQ(bomb->MoveSpd, 9);
  run.Step(15);
  EXPECT_GE(LostHP(*target), target->HPMaxValue() / 20);
  EXPECT_TRUE(target->GetBuffByID(slowed));
  LevelRun::Kill(Hero());
  Heal(*target);
  run.Step(200);
  EXPECT_EQ(LostHP(*target), 0);
}

TEST_F(SpellsTest, SeveralBombsAreThrownOneAfterTheOther) {
  AddTarget({3, 0, 0});
  Learn(bomber);
  Hero().SkillAgent->GetSkillByID(bomber)->GetSpellEffByID(2206)->ModifyAttr(1, "3");
  std::set<int> bombs;
  const auto see = [&] {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == 1010801) bombs.insert(bullet->ID);
    }
    return !bombs.empty();
  };
  run.StepUntil(see);
  EXPECT_THAT(bombs, SizeIs(1));
  for (int frame = 0; frame < 5; ++frame) run.Step(), see();
  EXPECT_THAT(bombs, SizeIs(3));
}

TEST_F(SpellsTest, GivesABuffWhileTheHPAreLow) {
  Learn(desperate);
  const auto holdsIt = [&](int64_t hp) {
    Hero().DispatchEvent(EntityEvent::HPChange, 0, {hp, int64_t(100), FP(hp) / 100, int64_t(-1)});
    return Hero().GetBuffListByID(fierce).size();
  };
  EXPECT_EQ(holdsIt(30), 0u);
  EXPECT_EQ(holdsIt(29), 1u);
  EXPECT_EQ(holdsIt(10), 1u);
  EXPECT_EQ(holdsIt(50), 0u);
}

TEST_F(SpellsTest, NoticesLowHPAfterHitsAndHealing) {
  const auto isStrong = [&, usual = Hero().DataEntity->GetAttackBase()](int share) {
    Hero().DataEntity->CurrentShield = 0;
    Hero().BeHitAdd({.num = int(Hero().HPMaxValue() * share / 100 - Hero().HPValue())});
    return Hero().DataEntity->GetAttackBase() > usual;
  };
  Learn(desperate);
  EXPECT_FALSE(isStrong(31));
  EXPECT_TRUE(isStrong(29));
  EXPECT_FALSE(isStrong(50));
  EXPECT_TRUE(isStrong(10));
  Hero().RemovePassiveSkill(desperate);
  EXPECT_FALSE(isStrong(10));
  Learn(desperate);  // while his HP are low already
  EXPECT_TRUE(isStrong(10));
}

TEST_F(SpellsTest, AFullChargeOpensAShieldAgainstBullets) {
  constexpr int bow = 80004;
  const auto shooter = AddTarget({0, 0, 3});
  ChangeAttribute(*shooter, "HitRate%", 10000);
  const auto isShielded = [&] {
    return std::ranges::any_of(run.World().GetEntities<EffectEntity>(),
                               [](const auto* effect) { return effect->ForceResistBullet; });
  };
  const auto isHurt = [&] {
    Heal(Hero());
    run.World().BulletCreater().GenerateBullet(
        {.EntSelf = shooter.Get(), .BulletID = 10110401, .pos = middle + TSVector{0, 1, 2.5_fp}, .rota = 180});
    run.Step(12);
    return LostHP(Hero()) > 0 || Hero().DataEntity->CurrentShield < Hero().DataEntity->GetMaxShield();
  };
  Learn(warded);
  run.Step(60);
  EXPECT_FALSE(isShielded());  // a gun doesn't charge
  Hero().WeaponComp->OnPickWeapon(bow);
  for (int charge = 0; charge < 2; ++charge) {
    ASSERT_TRUE(run.StepUntil(isShielded, 60));
    EXPECT_FALSE(isHurt());
    EXPECT_TRUE(run.StepUntil([&] { return !isShielded(); }, 30));
  }
  EXPECT_TRUE(isHurt());
}

TEST_F(SpellsTest, KillsHealTheHeroAndShortenTheCooldown) {
  const auto mine = AddTarget({0, 0, 3}), another = AddTarget({3, 0, 0});
  Learn(feasting);
  Learn(eager);
  Hero().SetHPValue(Hero().HPMaxValue() / 5);
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step();
  const auto wait = [&] { return Hero().SkillComp->SkillList[0]->CDTimer; };
  const int64_t hurt = Hero().HPValue();
  FP before = wait();
  another->BeHit({.num = 999999});
  EXPECT_EQ(Hero().HPValue(), hurt);
  EXPECT_EQ(wait(), before);
  mine->BeHit({.src = Hero().GoLogic.Get(), .num = 999999});
  EXPECT_EQ(Hero().HPValue(), hurt + 50);  // as his HP are below 30 %
  EXPECT_EQ(before - wait(), 0.5_fp);
}

TEST_F(SpellsTest, AnInvisibleHeroIsInvincible) {
  Learn(fading);
  run.Take<LMEvent_StartInvisible>();
  ASSERT_TRUE(run.StepUntil([&] { return Hero().DataEntity->GetInvincible(); }));
  EXPECT_THAT(run.Take<LMEvent_StartInvisible>(), SizeIs(1));
  run.Take<LMEvent_ResumeVisible>();
  Hero().RemovePassiveSkill(fading);
  run.Step();
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
  EXPECT_THAT(run.Take<LMEvent_ResumeVisible>(), SizeIs(1));
}

TEST_F(SpellsTest, AHeroWhomHisWeaponHidesStaysInvisible) {
  Learn(fading);
  ASSERT_TRUE(run.StepUntil([&] { return Hero().DataEntity->GetInvincible(); }));
  Hero().SetInvisible();
  run.Step();
  run.Take<LMEvent_ResumeVisible>();
  Hero().RemovePassiveSkill(fading);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ResumeVisible>(), IsEmpty());
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

struct SpellCycles : SpellsTest {
  SpellCycles()
      : SpellsTest(R"(
[Skill_skill]
iSkillID  sEffects
2901      2901
2902      2902
2903      2903
2904      2904
2905      2905
2906      2906
2907      2907
2908      2908
2909      2909
2910      2910
2911      2911

[Skill_alone]
iSkillID  sScriptID         sArgs
2901      LoopInvincible    5|1|3|1
2902      LoopInvincible    5|1|three|1
2903      CritBulletPath    2|8|2|12|6|1000
2904      ElemBomb          0.1|1|12|2|2|5004|12|0.05
2905      ShieldBreakShock  4000|4000002|12
2906      ElemPath          ""
2907      ElemBomb          0.1|1|12|2|2|12|1010801|0.05
2908      ElemBomb          0.1|1|12|2|2|0|1010801|0.05
2909      ThunderSeparate   2|2|4000|2
2910      DecreaseHurt      30|50
2911      ShieldToHP        20

[Weapon_Remote]
iWeaponID  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iCumulateEachTime  iCumulateGridNum  iSecondaryWeaponID
88101      12            2000          1           80001001   300                3                 0
88102      12            2000          1           80001001   0                  0                 80001
)") {}
};

TEST_F(SpellCycles, TheHeroIsNotAlwaysInvincibleIfTheIntervalIsShort) {
  Learn(2901);
  std::string seen;
  for (int frame = 0; frame < 400; ++frame) {
    run.Step();
    const char now = Hero().DataEntity->GetInvincible() ? '#' : '.';
    if (seen.empty() || seen.back() != now) seen += now;
  }
  EXPECT_EQ(seen, ".#.#.#.#.#");
  Hero().RemovePassiveSkill(2901);
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

TEST_F(SpellCycles, PercentagesAreRoundedCorrectly) {
  CEntityData& own = *Hero().DataEntity;
  ChangeAttribute(Hero(), "HPMax", 100 - own.MaxHP);
  ASSERT_EQ(own.MaxHP, 100);
  Learn(2910);  // from 30 % on, half of it
  const std::pair<int, int> blows[] = {{29, 29}, {30, 15}, {31, 16}};
  for (const auto& [blow, hurts] : blows) EXPECT_EQ(own.ChangeDecreaseHurt(blow), hurts);

  Learn(2911);  // 20 %
  ChangeAttribute(Hero(), "HPAdd", -Attributes(Hero()).HPAdd.Value());
  own.CurrentHP = 50;
  own.CurrentShield = 5;
  Hero().DispatchEvent(EntityEvent::SkillOver, 0);
  EXPECT_EQ(own.CurrentHP, 51);
}

TEST_F(SpellCycles, LogOneErrorForAWrongArgumentAndDoNothing) {
  const auto target = AddTarget({0, 0, 3});
  ChangeAttribute(Hero(), "CritRate%", 20000);
  for (int skill = 2902; skill <= 2907; ++skill) {
    ErrorLog log;
    Learn(skill);
    run.stick = {1, 0};
    run.Step(40);
    run.World().TrigBulletHurt(Hero(), *target, {});
    Hero().DispatchEvent(EntityEvent::ShieldBreak, 0);
    EXPECT_THAT(log.Take(), SizeIs(1)) << skill;
  }
}

TEST_F(SpellCycles, ABombNeedsNoBuff) {
  const auto target = AddTarget({0, 0, 3});
  ErrorLog log;
  Learn(2908);
  EXPECT_TRUE(run.StepUntil([&] { return LostHP(*target) > 0; }, 60));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(SpellCycles, TwoLightningSpellsDoNotSetEachOtherOff) {
  const auto struck = AddTarget({0, 0, 3}), near = AddTarget({1, 0, 4});
  ChangeAttribute(Hero(), "CritRate%", 20000);
  ChangeAttribute(Hero(), "HitRate%", 10000);
  Learn(thunderous);
  Learn(2909);
  run.World().TrigBulletHurt(Hero(), *struck, {});
  EXPECT_EQ(LostHP(*near), 2 * LostHP(*struck));
}

TEST_F(SpellCycles, AChargeNeedsALivingHeroWithAWeapon) {
  Hero().WeaponComp->DestroyAllWeapon();
  Hero().WeaponComp->OnPickWeapon(88101, {.createPos = middle});
  Learn(warded);
  const auto full = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  LevelRun::Kill(Hero());
  run.Step(20);
  EXPECT_EQ(full->count, 0);
  Hero().OnRevive();
  run.Step(20);
  EXPECT_EQ(full->count, 1);
  Hero().RemovePassiveSkill(warded);
  Learn(warded);
  Hero().WeaponComp->DestroyMainWeapon(middle);
  run.Step(20);
  EXPECT_EQ(full->count, 1);
}

TEST_F(SpellCycles, TheNextWeaponChargesForTheShield) {
  Hero().WeaponComp->OnPickWeapon(88101, {.createPos = middle});
  Learn(warded);
  Hero().WeaponComp->ChangeWeapon();
  Hero().WeaponComp->ChangeWeapon(0);
  const auto full = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  run.Step(20);
  EXPECT_EQ(full->count, 1);

  Hero().WeaponComp->ChangeWeapon();  // the other one brings a second weapon along
  Hero().WeaponComp->OnPickWeapon(88102, {.createPos = middle});
  Hero().WeaponComp->ChangeWeapon(0);
  ASSERT_EQ(Hero().WeaponComp->GetMainWeaponID(), 88101);
  full->count = 0;
  run.Step(20);
  EXPECT_EQ(full->count, 1);
}

}  // namespace
