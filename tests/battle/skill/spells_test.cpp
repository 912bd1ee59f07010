// Passive spells with a class of their own, as the sample game sets them.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 1.95 s are 30.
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

// Skills of the sample game. Each of them has one spell with a class of its own.
constexpr int firstSkill = 2101, lastSkill = 2123;
constexpr int throwsBombs = 2106;
constexpr int leavesTrail = 2107;
constexpr int critLightning = 2108;   // lightning at each critical hit
constexpr int critBullets = 2109;     // two more bullets at each critical hit
constexpr int healingShield = 2111;   // healing beyond the maximum HP gives up to two layers of a shield
constexpr int shieldShock = 2112;     // slows the monsters within 4 units when the shield is hit
constexpr int strongWhenHurt = 2115;  // a buff below 30 % of the HP
constexpr int chargedShield = 2116;   // a shield against bullets for 2 s, whenever the weapon's charge time is over
constexpr int healingKills = 2117;    // below 30 % of the HP, a kill heals 50 HP
constexpr int fasterCooldown = 2118;  // a kill shortens the cooldown of the active skill by 0.5 s
constexpr int invisibleAtTimes = 2120;

constexpr int slowed = 5004, strong = 5007;          // buffs
constexpr int bomb = 1010801, critBullet = 2000355;  // bullets
constexpr int deadly = 999999;                       // damage

struct SpellsTest : ArenaTest {
  explicit SpellsTest(std::string_view rows = "") : ArenaTest(rows) {}
  void Learn(int skill) { Hero().AddPassiveSkill(skill); }
  std::vector<int64_t> GetAllThatSpellsChange() {
    const CEntityData& data = *Hero().DataEntity;
    std::vector<int64_t> values{data.InvincibleCount,
                                data.mElemSkillCnt,
                                std::ssize(data.mElemTrigBuffs),
                                data.ExtraRate.raw,
                                data.EnableElemCrit,
                                data.DecreaseData.Enable,
                                data.KillRateRecData.Enable,
                                data.TargLowHpData.Enable,
                                data.ShieldOverData ? data.ShieldOverData->MaxNum : 0,
                                data.CurOverShieldNum,
                                Hero().OverShieldEff ? 1 : 0,
                                run.World().MonsterBulletSpdAdd.raw,
                                Hero().MoveSpd.raw,
                                Hero().IsInvisible};
    for (int buff = 5001; buff < 5008; ++buff) values.push_back(std::ssize(Hero().GetBuffListByID(buff)));
    return values;
  }
  void MakeEachHitCritical() { ChangeAttribute(Hero(), "CritRate%", 200 * percent); }
  void MakeEachShotHit() { ChangeAttribute(Hero(), "HitRate%", 100 * percent); }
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
  EXPECT_EQ(classes.size(), 23u);  // one for each skill from firstSkill to lastSkill
}

TEST_F(SpellsTest, RestoresTheHeroWhenHisSkillsAreRemoved) {
  const auto target = AddTarget({0, 0, 4});
  ChangeAttribute(Hero(), "CritRate%", 100 * percent);
  std::mt19937 chance(3);
  const auto before = GetAllThatSpellsChange();
  for (int round = 0; round < 300; ++round) {  // a fight during which he gets and loses random skills
    const int skill = firstSkill + int(chance() % unsigned(lastSkill - firstSkill + 1));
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
  for (int skill = firstSkill; skill <= lastSkill; ++skill) Hero().RemovePassiveSkill(skill);
  run.stick = {};
  run.Step(3.9s);  // until the buffs are over
  EXPECT_EQ(GetAllThatSpellsChange(), before);
  EXPECT_THAT(Trail(), IsEmpty());
  for (int skill = firstSkill; skill <= lastSkill; ++skill) Learn(skill);  // the battle ends with all of them
  run.Step(1.95s);
}

TEST_F(SpellsTest, LightningHurtsEachMonsterOnceThoughItsHitsAreCritical) {
  // The lightning leaps twice, each time by up to 4 units.
  const auto struck = AddTarget({0, 0, 3}), firstLeap = AddTarget({1, 0, 4}), secondLeap = AddTarget({1, 0, 7}),
             outOfReach = AddTarget({-9, 0, -9});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critLightning);
  run.World().TrigBulletHurt(Hero(), *struck, {});
  const int64_t damage = LostHP(*struck);
  EXPECT_GT(damage, 0);
  EXPECT_EQ(LostHP(*firstLeap), damage);
  EXPECT_EQ(LostHP(*secondLeap), damage);
  EXPECT_EQ(LostHP(*outOfReach), 0);
}

TEST_F(SpellsTest, AHeroWhoHasLeftCanStillHurt) {  // with bullets and areas that are still there
  const auto target = AddTarget({0, 0, 3});
  MakeEachShotHit();
  const Ref<Player> hero(&Hero());
  hero->DisposeAll();
  hero->ReleaseRefs();
  run.World().TrigBulletHurt(*hero, *target, {});
  EXPECT_GT(LostHP(*target), 0);
}

TEST_F(SpellsTest, ACriticalHitSendsBulletsToOppositeSides) {
  const auto struck = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critBullets);
  for (const auto& bullet : Bullets()) bullet->DisposeAll();
  run.World().TrigBulletHurt(Hero(), *struck, {});
  std::vector<FP> angles;
  for (const auto& bullet : Bullets()) {
    if (!bullet->IsDisposed() && bullet->IDType == critBullet) angles.push_back(bullet->transform->GetAngle());
  }
  ASSERT_THAT(angles, SizeIs(2));
  EXPECT_NEAR(Abs(angles[0] - angles[1]).ToFloat(), 180, 0.1);
}

TEST_F(SpellsTest, TheTrailLastsUntilTheFightIsWon) {
  Hero().SetPosition(middle - TSVector{2.5_fp, 0, 0});
  Learn(leavesTrail);
  run.stick = {1, 0};
  run.Step(1.3s);
  ASSERT_GE(Trail().size(), 2u);
  const TSVector onTheTrail = Trail()[1]->Position() - middle;
  EXPECT_TRUE(AddTarget(onTheTrail)->GetBuffByID(slowed));

  const CRoomInstance& room = *run.Map().GetCurRoomInstance();
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {room.CurLayer});
  EXPECT_THAT(Trail(), IsEmpty());
  run.stick = {-1, 0};
  run.Step(1.3s);
  EXPECT_THAT(Trail(), IsEmpty());
}

TEST_F(SpellsTest, ABrokenShieldSlowsTheMonstersAround) {
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({0, 0, -8});
  for (const auto& monster : {near, far}) monster->RoomIndex = run.Map().GetCurRoomInstance()->index;
  Learn(shieldShock);
  Hero().DispatchEvent(EntityEvent::ShieldBreak, 0);
  EXPECT_TRUE(near->HasBuff(slowed));
  EXPECT_FALSE(far->HasBuff(slowed));
}

TEST_F(SpellsTest, TheEffectOfALostShieldLayerEnds) {
  const auto countEffects = [&] { return run.World().GetEntities<PureEffectEntity>().size(); };
  const std::size_t before = countEffects();
  Learn(healingShield);
  Hero().ChangeHP(-30);  // heals him, though he has all his HP
  EXPECT_EQ(Hero().DataEntity->CurOverShieldNum, 1);
  Hero().BeHit({.num = 20});
  EXPECT_GT(countEffects(), before);
  run.Step(2.6s);
  EXPECT_EQ(countEffects(), before);
}

TEST_F(SpellsTest, TheShieldFromHealingIsVisibleWhileALayerIsLeft) {
  const auto countShownShields = [&] {
    run.Step();
    return std::ranges::count_if(run.World().GetEntities<PureEffectEntity>(), [&](const PureEffectEntity* effect) {
      const bool showsLostLayer = effect->AutoRelease;
      return !IsDeadOrRemoved(effect) && effect->Caller.Get() == &Hero() && !showsLostLayer;
    });
  };
  const auto expectLayers = [&](int layers) {
    EXPECT_EQ(Hero().DataEntity->CurOverShieldNum, layers);
    EXPECT_EQ(countShownShields(), layers > 0 ? 1 : 0);
  };
  const auto heal = [&] { Hero().ChangeHP(-30); };
  const auto hit = [&] { Hero().BeHit({.num = 20}); };
  Learn(healingShield);
  expectLayers(0);
  int layers = 0;
  for (const int change : {1, 1, -1, 1, -1, -1, 1, -1}) {
    change > 0 ? heal() : hit();
    expectLayers(layers += change);
  }
  for (int i = 0; i < 3; ++i) heal();
  expectLayers(2);  // there is no third one
  Hero().RemovePassiveSkill(healingShield);
  expectLayers(0);
}

struct BombSpell : SpellsTest {
  enum ArgIndex { interval, count, speed };  // of the spell's arguments
  void LearnBombs(ArgIndex changedArg, const char* value) {
    constexpr int spellID = 2206;
    Learn(throwsBombs);
    Hero().SkillAgent->GetSkillByID(throwsBombs)->GetSpellEffByID(spellID)->ModifyAttr(changedArg, value);
  }
};

TEST_F(BombSpell, BombsHaveTheSpeedOfTheirSpellAndHurtByPercent) {
  const auto target = AddTarget({3, 0, 0});
  LearnBombs(speed, "9");
  Ref<BulletBaseEntity> thrown;
  run.StepUntil([&] {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == bomb) thrown = bullet;
    }
    return bool(thrown);
  });
  ASSERT_TRUE(thrown);
  run.Step();
  EXPECT_EQ(thrown->MoveSpd, 9);
  run.Step(950ms);
  EXPECT_GE(LostHP(*target), target->HPMaxValue() / 20);  // 5 %
  EXPECT_TRUE(target->HasBuff(slowed));

  LevelRun::Kill(Hero());
  Heal(*target);
  run.Step(13.2s);  // 13 s. A living hero throws each 6 s
  EXPECT_EQ(LostHP(*target), 0);
}

TEST_F(BombSpell, ThrowsOneBombAndTheOthersAMomentLater) {
  AddTarget({3, 0, 0});
  LearnBombs(count, "3");
  std::set<int> bombs;  // run-time ids of all that were seen
  const auto lookForBombs = [&] {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == bomb) bombs.insert(bullet->ID);
    }
    return !bombs.empty();
  };
  run.StepUntil(lookForBombs);
  EXPECT_THAT(bombs, SizeIs(1));
  for (int frame = 0; frame < 5; ++frame) run.Step(), lookForBombs();  // 0.33 s
  EXPECT_THAT(bombs, SizeIs(3));
}

TEST_F(SpellsTest, GivesABuffWhileTheHPAreLow) {
  Learn(strongWhenHurt);
  const auto countBuffsAt = [&](int64_t hp) {  // of 100
    Hero().DispatchEvent(EntityEvent::HPChange, 0, {hp, int64_t(100), FP(hp) / 100, int64_t(-1)});
    return Hero().GetBuffListByID(strong).size();
  };
  EXPECT_EQ(countBuffsAt(30), 0u);
  EXPECT_EQ(countBuffsAt(29), 1u);
  EXPECT_EQ(countBuffsAt(10), 1u);
  EXPECT_EQ(countBuffsAt(50), 0u);
}

TEST_F(SpellsTest, NoticesLowHPAfterHitsAndHealing) {
  const int64_t usualAttack = Hero().DataEntity->GetAttackBase();
  const auto isStrongAt = [&](int hpPercent) {
    Hero().DataEntity->CurrentShield = 0;  // or it would take the damage
    Hero().BeHitAdd({.num = int(Hero().HPMaxValue() * hpPercent / 100 - Hero().HPValue())});
    return Hero().DataEntity->GetAttackBase() > usualAttack;
  };
  Learn(strongWhenHurt);
  EXPECT_FALSE(isStrongAt(31));
  EXPECT_TRUE(isStrongAt(29));
  EXPECT_FALSE(isStrongAt(50));
  EXPECT_TRUE(isStrongAt(10));
  Hero().RemovePassiveSkill(strongWhenHurt);
  EXPECT_FALSE(isStrongAt(10));
  Learn(strongWhenHurt);  // while his HP are low already
  EXPECT_TRUE(isStrongAt(10));
}

TEST_F(SpellsTest, AFullChargeOpensAShieldAgainstBullets) {
  constexpr int bow = 80004, monsterBullet = 10110401;
  const auto shooter = AddTarget({0, 0, 3});
  ChangeAttribute(*shooter, "HitRate%", 100 * percent);
  const auto hasShield = [&] {
    return std::ranges::any_of(run.World().GetEntities<EffectEntity>(),
                               [](const auto* effect) { return effect->ForceResistBullet; });
  };
  const auto isHurtByBullet = [&] {
    Heal(Hero());
    run.World().BulletCreater().GenerateBullet(
        {.EntSelf = shooter.Get(), .BulletID = monsterBullet, .pos = middle + TSVector{0, 1, 2.5_fp}, .rota = 180});
    run.Step(750ms);
    return LostHP(Hero()) > 0 || Hero().DataEntity->CurrentShield < Hero().DataEntity->GetMaxShield();
  };
  Learn(chargedShield);
  run.Step(3.9s);
  EXPECT_FALSE(hasShield());  // his sword has no charge
  Hero().WeaponComp->OnPickWeapon(bow);
  for (int charge = 0; charge < 2; ++charge) {
    ASSERT_TRUE(run.StepUntil(hasShield, 3.9s));
    EXPECT_FALSE(isHurtByBullet());
    EXPECT_TRUE(run.StepUntil([&] { return !hasShield(); }, 1.95s));
  }
  EXPECT_TRUE(isHurtByBullet());
}

TEST_F(SpellsTest, KillsHealTheHeroAndShortenTheCooldown) {
  const auto own = AddTarget({0, 0, 3}), ofSomebodyElse = AddTarget({3, 0, 0});
  Learn(healingKills);
  Learn(fasterCooldown);
  Hero().SetHPValue(Hero().HPMaxValue() / 5);
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step();
  const auto cooldown = [&] { return Hero().SkillComp->SkillList[0]->CDTimer; };
  const int64_t hpBefore = Hero().HPValue();
  const FP cooldownBefore = cooldown();

  ofSomebodyElse->BeHit({.num = deadly});
  EXPECT_EQ(Hero().HPValue(), hpBefore);
  EXPECT_EQ(cooldown(), cooldownBefore);
  own->BeHit({.src = Hero().Body(), .num = deadly});
  EXPECT_EQ(Hero().HPValue(), hpBefore + 50);
  EXPECT_EQ(cooldown(), cooldownBefore - 0.5_fp);
}

TEST_F(SpellsTest, AnInvisibleHeroIsInvincible) {
  Learn(invisibleAtTimes);
  run.Take<LMEvent_StartInvisible>();
  ASSERT_TRUE(run.StepUntil([&] { return Hero().DataEntity->GetInvincible(); }));
  EXPECT_THAT(run.Take<LMEvent_StartInvisible>(), SizeIs(1));
  run.Take<LMEvent_ResumeVisible>();
  Hero().RemovePassiveSkill(invisibleAtTimes);
  run.Step();
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
  EXPECT_THAT(run.Take<LMEvent_ResumeVisible>(), SizeIs(1));
}

TEST_F(SpellsTest, AHeroWhomHisWeaponHidesStaysInvisible) {
  Learn(invisibleAtTimes);
  ASSERT_TRUE(run.StepUntil([&] { return Hero().DataEntity->GetInvincible(); }));
  Hero().SetInvisible();
  run.Step();
  run.Take<LMEvent_ResumeVisible>();
  Hero().RemovePassiveSkill(invisibleAtTimes);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ResumeVisible>(), IsEmpty());
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

// --- spells with other arguments than in the sample game

constexpr int invincibleAtTimes = 2901, firstWrong = 2902, lastWrong = 2907, bombsWithoutBuff = 2908,
              moreLightning = 2909, lessDamage = 2910, shieldToHP = 2911;  // skills
constexpr int chargingGun = 88101, gunWithSecondWeapon = 88102;
struct ChangedSpells : SpellsTest {
  ChangedSpells()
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
# Each 5 s: a warning for 1 s, 3 s of protection, and 1 s in which it blinks.
2901      LoopInvincible    5|1|3|1
# A time that is no number.
2902      LoopInvincible    5|1|three|1
# There is no bullet 12, and no buff 12. An ElemBomb has its buff as the sixth argument, and its bullet as the seventh.
2903      CritBulletPath    2|8|2|12|6|1000
2904      ElemBomb          0.1|1|12|2|2|5004|12|0.05
2905      ShieldBreakShock  4000|4000002|12
# No arguments.
2906      ElemPath          ""
2907      ElemBomb          0.1|1|12|2|2|12|1010801|0.05
# A bomb each 0.1 s, with 0 as its buff.
2908      ElemBomb          0.1|1|12|2|2|0|1010801|0.05
# The same as the skill critLightning.
2909      ThunderSeparate   2|2|4000|2
# A hit that takes 30 % of the maximum HP or more does 50 % less damage.
2910      DecreaseHurt      30|50
# The active skill heals 20 % of the shield.
2911      ShieldToHP        20

[Weapon_Remote]
iWeaponID  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iCumulateEachTime  iCumulateGridNum  iSecondaryWeaponID
# The charge takes 3 times 300 ms.
88101      12            2000          1           80001001   300                3                 0
88102      12            2000          1           80001001   0                  0                 80001
)") {}
  static constexpr int framesOfCharge = 20;  // 1.3 s, more than the gun needs
};

TEST_F(ChangedSpells, AShortIntervalDoesNotProtectTheHeroAllTheTime) {
  Learn(invincibleAtTimes);
  std::string changes;
  for (int frame = 0; frame < 400; ++frame) {  // 26 s
    run.Step();
    const char now = Hero().DataEntity->GetInvincible() ? '#' : '.';
    if (changes.empty() || changes.back() != now) changes += now;
  }
  EXPECT_EQ(changes, ".#.#.#.#.#");
  Hero().RemovePassiveSkill(invincibleAtTimes);
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

TEST_F(ChangedSpells, RoundsPercentagesCorrectly) {
  CEntityData& data = *Hero().DataEntity;
  ChangeAttribute(Hero(), "HPMax", 100 - data.MaxHP);
  ASSERT_EQ(data.MaxHP, 100);
  Learn(lessDamage);
  const struct { int damage, reduced; } hits[] = {{29, 29}, {30, 15}, {31, 16}};
  for (const auto& [damage, reduced] : hits) EXPECT_EQ(data.ChangeDecreaseHurt(damage), reduced);

  Learn(shieldToHP);
  ChangeAttribute(Hero(), "HPAdd", -Attributes(Hero()).HPAdd.Value());  // nothing else heals him
  data.CurrentHP = 50;
  data.CurrentShield = 5;
  Hero().DispatchEvent(EntityEvent::SkillOver, 0);
  EXPECT_EQ(data.CurrentHP, 50 + 1);  // 20 % of 5
}

TEST_F(ChangedSpells, LogsOneErrorForAWrongArgumentAndDoesNothing) {
  const auto target = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  for (int skill = firstWrong; skill <= lastWrong; ++skill) {
    ErrorLog log;
    Learn(skill);
    run.stick = {1, 0};
    run.Step(2.6s);
    run.World().TrigBulletHurt(Hero(), *target, {});
    Hero().DispatchEvent(EntityEvent::ShieldBreak, 0);
    EXPECT_THAT(log.Take(), SizeIs(1)) << skill;
  }
}

TEST_F(ChangedSpells, ThrowsBombsWithoutABuff) {
  const auto target = AddTarget({0, 0, 3});
  ErrorLog log;
  Learn(bombsWithoutBuff);
  EXPECT_TRUE(run.StepUntil([&] { return LostHP(*target) > 0; }, 3.9s));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(ChangedSpells, TwoLightningSpellsDoNotSetEachOtherOff) {
  const auto struck = AddTarget({0, 0, 3}), near = AddTarget({1, 0, 4});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critLightning);
  Learn(moreLightning);
  run.World().TrigBulletHurt(Hero(), *struck, {});
  EXPECT_EQ(LostHP(*near), 2 * LostHP(*struck));  // one hit of each lightning
}

TEST_F(ChangedSpells, ASpellChargesOnlyForALivingHeroWithAWeapon) {
  CWeaponComp& weapons = *Hero().WeaponComp;
  weapons.DestroyAllWeapon();
  weapons.OnPickWeapon(chargingGun, {.createPos = middle});
  Learn(chargedShield);
  const auto fullCharges = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  LevelRun::Kill(Hero());
  run.Step(framesOfCharge);
  EXPECT_EQ(fullCharges->count, 0);
  Hero().OnRevive();
  run.Step(framesOfCharge);
  EXPECT_EQ(fullCharges->count, 1);

  Hero().RemovePassiveSkill(chargedShield);
  Learn(chargedShield);  // a new charge begins
  weapons.DestroyMainWeapon(middle);
  run.Step(framesOfCharge);
  EXPECT_EQ(fullCharges->count, 1);
}

TEST_F(ChangedSpells, ANewChargeBeginsWhenTheHeroChangesHisWeapon) {
  CWeaponComp& weapons = *Hero().WeaponComp;
  constexpr int slotOfGun = 0;
  weapons.OnPickWeapon(chargingGun, {.createPos = middle});
  Learn(chargedShield);
  weapons.ChangeWeapon();  // to his sword, which has no charge
  weapons.ChangeWeapon(slotOfGun);
  const auto fullCharges = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  run.Step(framesOfCharge);
  EXPECT_EQ(fullCharges->count, 1);

  weapons.ChangeWeapon();
  weapons.OnPickWeapon(gunWithSecondWeapon, {.createPos = middle});  // in place of the sword
  weapons.ChangeWeapon(slotOfGun);
  ASSERT_EQ(weapons.GetMainWeaponID(), chargingGun);
  fullCharges->count = 0;
  run.Step(framesOfCharge);
  EXPECT_EQ(fullCharges->count, 1);
}

}  // namespace
