// Passive skills consist of spells. These tests are for the spells that have a class of their own: the spell's script
// names it. First come those of the sample game, and then some with other arguments. Each spell's class in src explains
// its arguments.
#include "battle/skill/passive_spell.h"

#include <random>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/arena.h"
#include "battle/skill/elem_bomb_data.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/hero_weapon.h"
#include "config/tables/skills.h"
#include "shell/events/reports.h"
#include "shell/events/views.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Skills of the sample game. Each of them has one spell.
constexpr int firstSkill = 2101, lastSkill = 2123;
constexpr int throwsBombs = 2106;
constexpr int leavesTrail = 2107;
constexpr int critLightning = 2108;   // lightning at each critical hit
constexpr int critBullets = 2109;     // two more bullets at each critical hit
constexpr int healingShield = 2111;   // healing beyond the maximum HP gives up to two layers of a shield
constexpr int shieldShock = 2112;     // when the shield breaks, the monsters within 4 m are slowed
constexpr int fierceWhenHurt = 2115;  // a buff below 30 % of the HP
constexpr int chargedShield = 2116;   // each full charge opens a shield, which stops bullets for 2 s
constexpr int healingKills = 2117;    // below 30 % of the HP, a kill heals 50 HP
constexpr int fasterCooldown = 2118;  // a kill shortens the cooldown of the active skill by 0.5 s
constexpr int invisibleAtTimes = 2120;
constexpr int slowsMonstersBullets = 2121;

constexpr int slowed = 5004, fierce = 5007;          // buffs
constexpr int bomb = 1010801, critBullet = 2000355;  // bullets
constexpr int deadly = 999999;                       // damage

struct SpellsTest : ArenaTest {
  SpellsTest() : ArenaTest("") {}
  void Learn(int skill) { Hero().AddPassiveSkill(skill); }
  std::vector<int64_t> GetAllThatSpellsChange() {
    const CEntityData& data = *Hero().DataEntity;
    return {data.InvincibleCount,
            std::ssize(data.bombSpells),
            std::ssize(data.mElemTrigBuffs),
            data.ExtraRate.raw,
            data.EnableElemCrit,
            data.DecreaseData.Enable,
            data.TargLowHpData.Enable,
            data.ShieldOverData ? data.ShieldOverData->MaxNum : 0,
            data.CurOverShieldNum,
            Hero().OverShieldEff ? 1 : 0,
            run.World().MonsterBulletSpdAdd.raw,
            std::ssize(Hero().GetBuffListByID(fierce))};
  }
  std::vector<int64_t> GetWhatSpellsMustNotChange() {
    std::vector<int64_t> values{Hero().MoveSpd.raw, Hero().IsInvisible};
    constexpr int firstBuff = 5001, lastBuff = 5006;  // of food, traps and weapons
    for (int buff = firstBuff; buff <= lastBuff; ++buff) values.push_back(std::ssize(Hero().GetBuffListByID(buff)));
    return values;
  }
  void MakeEachHitCritical() { ChangeAttribute(Hero(), "CritRate%", 100 * percent); }
  void HitWithBullet(Entity& target) { run.World().TrigBulletHurt(Hero(), target, {}); }  // a bullet of the hero
  void MakeEachShotHit() { ChangeAttribute(Hero(), "HitRate%", 100 * percent); }
  std::vector<Ref<BaseEntity>> Trail() {
    std::vector<Ref<BaseEntity>> pieces;
    run.World().ForEachEntity([&](BaseEntity& entity) {
      if (entity.TypeEntity == ETypeEntity::SkillGoods && !entity.IsDisposed()) pieces.push_back(Ref(&entity));
    });
    return pieces;
  }
};

TEST_F(SpellsTest, EachScriptHasAClassOfItsOwn) {
  std::set<std::string> scripts, classes;
  for (const TSkill_alone& row : DataTableMgr::Instance().GetAllSkill_alone()) {
    if (row.sScriptID.empty()) continue;
    const auto spell = CPassiveSpell::CreateSpell(row.sScriptID);
    EXPECT_NE(typeid(*spell), typeid(CPassiveSpell)) << row.sScriptID;
    scripts.emplace(row.sScriptID);
    classes.insert(typeid(*spell).name());
  }
  EXPECT_EQ(classes.size(), scripts.size());
  EXPECT_GE(scripts.size(), 23u);  // one for each skill from firstSkill to lastSkill
}

TEST_F(SpellsTest, RestoresTheHeroWhenHisSkillsAreRemoved) {
  const auto target = AddTarget({0, 0, 4});
  MakeEachHitCritical();
  std::mt19937 chance(3);  // any seed with which the spells change all values
  const auto before = GetAllThatSpellsChange(), othersBefore = GetWhatSpellsMustNotChange();
  std::set<std::size_t> changed;               // the indexes of values that the spells have changed
  for (int round = 0; round < 300; ++round) {  // a fight during which he gets and loses random skills
    const int skill = firstSkill + int(chance() % unsigned(lastSkill - firstSkill + 1));
    chance() % 2 ? Hero().AddPassiveSkill(skill) : Hero().RemovePassiveSkill(skill);
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = true, .touchState = int(InputUIEventType::PressDown)});
    run.stick = {chance() % 2, 0};
    run.Step(2 + int(chance() % 12));
    run.ClearEvents();
    Hero().DataEntity->CurrentShield = 0;
    const int lostHP = int(Hero().HPValue()) * 4 / 5, tooMuchHealing = -int(Hero().HPMaxValue());
    Hero().BeHit({.num = chance() % 2 ? lostHP : tooMuchHealing});
    const auto now = GetAllThatSpellsChange();
    for (std::size_t i = 0; i < now.size(); ++i) {
      if (now[i] != before[i]) changed.insert(i);
    }
    Heal(*target);
    Heal(Hero());
    Hero().SetPosition(middle);
  }
  EXPECT_THAT(changed, SizeIs(before.size()));
  for (int skill = firstSkill; skill <= lastSkill; ++skill) Hero().RemovePassiveSkill(skill);
  run.stick = {};
  run.Step(4s);  // until the buffs are over
  EXPECT_EQ(GetAllThatSpellsChange(), before);
  EXPECT_EQ(GetWhatSpellsMustNotChange(), othersBefore);
  EXPECT_THAT(Trail(), IsEmpty());
}

TEST_F(SpellsTest, ABattleCanEndWhileTheHeroHasAllSkills) {
  for (int skill = firstSkill; skill <= lastSkill; ++skill) Learn(skill);
  run.Step(2s);
}  // the destructors end the battle

// At the end of the battle, the hero loses his skills one after the other. The first one takes 20 HP of his maximum. It
// was so low that 1 HP is left, with which the second skill gives him a buff.
TEST_F(SpellsTest, ABattleCanEndWhileTheHeroHasFewHP) {
  constexpr int strong = 2001;  // 20 HP more
  Learn(strong);
  Learn(fierceWhenHurt);
  ChangeAttribute(Hero(), "HPMax", 10 - Hero().HPMaxValue());  // as after a strike of the infinity glove
  EXPECT_THAT(Hero().GetBuffListByID(fierce), IsEmpty());      // he has all of his 10 HP
}  // the destructors end the battle

// Their buffs say 20 %. The first hero has an attack of 10, so rounding must not turn 2 HP into 1.
TEST_F(SpellsTest, FirePoisonAndLightningTakeAFifthOfTheHerosAttack) {
  constexpr int burning = 5011, poisoned = 5013, electrified = 5014;
  const struct {
    int buff;
    Duration untilFirstDamage;
  } cases[] = {{burning, 600ms}, {poisoned, 1100ms}, {electrified, 100ms}};
  ChangeAttribute(Hero(), "Attack", 10 - Hero().DataEntity->GetAttackBase());
  const auto monster = AddTarget({0, 0, 3});
  for (const auto& [buff, untilFirstDamage] : cases) {
    run.World().SendBuff(monster.Get(), &Hero(), buff);
    run.Step(untilFirstDamage);
    EXPECT_EQ(LostHP(*monster), 2) << buff;
    monster->RemoveAllBuffs();
    Heal(*monster);
  }
}

TEST_F(SpellsTest, LightningHurtsEachMonsterOnceThoughItsHitsAreCritical) {
  // The lightning leaps twice, each time to up to two monsters within 4 m. So it gets to the last one by the second
  // leap.
  const auto struck = AddTarget({-3, 0, -3}), firstLeap = AddTarget({0, 0, -3}), secondLeap = AddTarget({3, 0, -3}),
             outOfReach = AddTarget({-3, 0, 2});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critLightning);
  HitWithBullet(*struck);
  const int64_t damage = LostHP(*struck);  // by the hit alone. The lightning hurts the others as much
  EXPECT_GT(damage, 0);
  EXPECT_EQ(LostHP(*firstLeap), damage);
  EXPECT_EQ(LostHP(*secondLeap), damage);
  EXPECT_EQ(LostHP(*outOfReach), 0);
}

// The bullets and areas of a hero may be there longer than he is.
TEST_F(SpellsTest, AHeroWhoHasLeftTheBattleCanStillHurt) {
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
  HitWithBullet(*struck);
  std::vector<FP> angles;
  for (const auto& bullet : Bullets()) {
    if (!bullet->IsDisposed() && bullet->IDType == critBullet) angles.push_back(bullet->transform->GetAngle());
  }
  ASSERT_THAT(angles, SizeIs(2));
  EXPECT_NEAR(Abs(angles[0] - angles[1]).ToFloat(), 180, 0.1);
}

// A pistol's bullet hits in the physics step, and the two new bullets fly on before the next one. They have to be wide
// enough to touch the monster then. An arrow hits later in the frame, so its new bullets haven't moved by that step.
TEST_F(SpellsTest, TheBulletsOfACriticalHitHurtTheStruckMonsterWithEachKindOfGun) {
  const auto struck = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critBullets);
  for (const int gun : {weapons::pistol, weapons::bow}) {
    Hero().WeaponComp->DestroyAllWeapon();
    const auto weapon = Hero().WeaponComp->OnPickWeapon(gun, {.createPos = middle});
    const auto hits = Make<EventCount>(*struck, EntityEvent::Hitted);
    weapon->HeroWeapon->Attack();
    run.Step(1s);
    EXPECT_EQ(hits->count, 3) << gun;  // the shot, and the two bullets
  }
}

TEST_F(SpellsTest, TheTrailLastsUntilTheFightIsWonAndThenANewOneBegins) {
  Hero().SetPosition(middle - TSVector{2.5_fp, 0, 0});
  Learn(leavesTrail);
  run.stick = {1, 0};
  run.Step(1.3s);
  ASSERT_GE(Trail().size(), 2u);
  const TSVector onTheTrail = Trail()[1]->Position() - middle;
  EXPECT_TRUE(AddTarget(onTheTrail)->GetBuffByID(slowed));

  const CRoomInstance& room = *run.Map().GetCurRoomInstance();
  run.Map().DispatchEvent(QVMapEvent::PassRoom, 0, {room.CurLayer});  // the fight is won
  EXPECT_THAT(Trail(), IsEmpty());
  run.stick = {-1, 0};
  run.Step(1.3s);
  EXPECT_GE(Trail().size(), 2u);
}

TEST_F(SpellsTest, ABreakingShieldSlowsTheMonstersAround) {
  Hero().SetPosition(middle - TSVector{3, 0, 0});
  const auto near = AddTarget({0, 0, 0}), far = AddTarget({2, 0, 0});  // 3 m and 5 m from him
  // Monsters of other rooms aren't slowed, and AddTarget() doesn't set the room.
  for (const auto& monster : {near, far}) monster->RoomIndex = run.Map().GetCurRoomInstance()->index;
  Learn(shieldShock);
  Hero().DataEntity->CurrentShield = 2;
  Hero().BeHit({.num = 1});
  EXPECT_FALSE(near->HasBuff(slowed));  // the shield holds
  Hero().BeHit({.num = 1});
  EXPECT_TRUE(near->HasBuff(slowed));
  EXPECT_FALSE(far->HasBuff(slowed));
}

// Healing gives the hero a layer of a shield if he has all his HP, and each hit takes one. The amounts don't matter.
struct HealingShield : SpellsTest {
  HealingShield() { Learn(healingShield); }
  void HealAgain() { Hero().BeHitAdd({.num = 30}); }
  void Hit() { Hero().BeHit({.num = 20}); }
  int Layers() { return Hero().DataEntity->CurOverShieldNum; }
  enum What { TheShield, LostLayers };
  std::ptrdiff_t CountEffects(What what) {
    return std::ranges::count_if(run.World().GetEntities<PureEffectEntity>(), [&](const PureEffectEntity* effect) {
      const bool showsLostLayer = effect->AutoRelease;
      return !IsDeadOrRemoved(effect) && effect->Caller.Get() == &Hero() && showsLostLayer == (what == LostLayers);
    });
  }
};

TEST_F(HealingShield, ShowsALostLayerForAMoment) {
  HealAgain();
  run.Step();
  EXPECT_EQ(CountEffects(LostLayers), 0);
  Hit();
  run.Step();
  EXPECT_EQ(CountEffects(LostLayers), 1);
  run.Step(3s);  // longer than the effect is shown
  EXPECT_EQ(CountEffects(LostLayers), 0);
}

TEST_F(HealingShield, IsVisibleWhileALayerIsLeft) {
  const auto expectLayers = [&](int layers) {
    run.Step();
    EXPECT_EQ(Layers(), layers);
    EXPECT_EQ(CountEffects(TheShield), layers > 0 ? 1 : 0);
  };
  expectLayers(0);
  int layers = 0;
  for (const int change : {1, 1, -1, 1, -1, -1, 1, -1}) {
    change > 0 ? HealAgain() : Hit();
    expectLayers(layers += change);
  }
  for (int i = 0; i < 3; ++i) HealAgain();
  expectLayers(2);  // there is no third one
  Hero().RemovePassiveSkill(healingShield);
  expectLayers(0);
}

// At this interval, the hero throws a bomb at the nearest monster.
struct BombSpell : SpellsTest {
  static constexpr Duration throwInterval = 6s;
  void LearnBombs(ElemBombData::ArgIndex changedArg, const char* value) {
    constexpr int spellID = 2206;
    Learn(throwsBombs);
    Hero().SkillAgent->GetSkillByID(throwsBombs)->GetSpellEffByID(spellID)->ModifyAttr(changedArg, value);
  }
  Ref<BulletBaseEntity> FindBomb() {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == bomb) return bullet;
    }
    return nullptr;
  }
};

TEST_F(BombSpell, BombsHaveTheSpeedOfTheirSpellAndHurtByPercent) {
  const auto target = AddTarget({3, 0, 0});
  LearnBombs(ElemBombData::speed, "9");
  ASSERT_TRUE(run.StepUntil([&] { return bool(FindBomb()); }));
  const auto thrown = FindBomb();
  run.Step();
  EXPECT_EQ(thrown->MoveSpd, 9);
  run.Step(950ms);                                                               // until the bomb has exploded
  EXPECT_NEAR(double(LostHP(*target)), double(target->HPMaxValue()) / 20, 100);  // 5 %, and the bomb's own hit
  EXPECT_TRUE(target->HasBuff(slowed));
}

// Otherwise, 20 bombs would kill any boss.
TEST_F(BombSpell, ABossLosesAShareOfTheHerosHpAndNotOfItsOwn) {
  AddTarget({3, 0, 0});
  const auto boss = AddTarget({3, 0, 1.5_fp});  // beside the monster that the bomb hits
  boss->TypeEntity = ETypeEntity::Boss;
  Learn(throwsBombs);
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(*boss) > 0; }, throwInterval + 1s));
  EXPECT_NEAR(double(LostHP(*boss)), double(Hero().HPMaxValue()) / 20, 1);  // 5 %, rounded up
}

TEST_F(BombSpell, ABombPassesARockBesideItsWay) {
  constexpr int rock = 10200;
  const auto target = AddTarget({3, 0, 0});
  run.World().CreateEntityByTypeID(rock, ETypeEntity::Goods, middle + TSVector{1.5_fp, 0, 0.9_fp}, Rotation::identity);
  Learn(throwsBombs);
  ASSERT_TRUE(run.StepUntil([&] { return bool(FindBomb()); }, throwInterval + 200ms));
  const auto thrown = FindBomb();
  run.StepUntil([&] { return thrown->IsDisposed(); });
  EXPECT_EQ(thrown->EndTarget.Get(), target.Get());
}

TEST_F(BombSpell, AMonsterThatABombHasKilledCountsForThePlayersTasks) {
  AddTarget({3, 0, 0});
  const auto beside = AddTarget({3, 0, 1.5_fp});
  beside->SetHPValue(1);
  Learn(throwsBombs);
  ASSERT_TRUE(run.StepUntil([&] { return beside->IsDead(); }, throwInterval + 1s));
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ReportKill>(), SizeIs(1));
}

TEST_F(BombSpell, TheDamageOfABombCountsForThePlayerInTheRanking) {
  AddTarget({3, 0, 0});
  const auto beside = AddTarget({3, 0, 1.5_fp});
  Learn(throwsBombs);
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(*beside) > 0; }, throwInterval + 1s));
  const auto hits = run.Take<LMEvent_EnityBeHit>();
  EXPECT_THAT(hits, testing::Not(IsEmpty()));
  for (const auto& hit : hits) EXPECT_EQ(hit.PlayerUin, Hero().PlayerUinID);
}

TEST_F(BombSpell, ADeadHeroThrowsNoBombs) {
  AddTarget({3, 0, 0});
  Learn(throwsBombs);
  ASSERT_TRUE(run.StepUntil([&] { return bool(FindBomb()); }, throwInterval + 200ms));
  run.Step(1s);  // until the bomb has exploded
  LevelRun::Kill(Hero());
  EXPECT_FALSE(run.StepUntil([&] { return bool(FindBomb()); }, 2 * throwInterval + 1s));
}

TEST_F(BombSpell, ThrowsOneBombAndTheOthersAMomentLater) {
  AddTarget({3, 0, 0});
  LearnBombs(ElemBombData::count, "3");
  std::set<int> bombs;  // run-time ids of all that were seen
  const auto lookForBombs = [&] {
    for (const auto& bullet : Bullets()) {
      if (bullet->IDType == bomb) bombs.insert(bullet->ID);
    }
    return !bombs.empty();
  };
  run.StepUntil(lookForBombs);
  EXPECT_THAT(bombs, SizeIs(1));
  for (int frame = 0; frame < 5; ++frame) run.Step(), lookForBombs();  // 0.33 s. The others come after 0.2 s
  EXPECT_THAT(bombs, SizeIs(3));
}

TEST_F(SpellsTest, TheHeroHasABuffWhileHisHPAreBelow30Percent) {
  const int64_t usualAttack = Hero().DataEntity->GetAttackBase();
  const auto countBuffsAfterHitOrHealing = [&](int hpPercent) {  // to this share of the HP
    Hero().DataEntity->CurrentShield = 0;                        // or it would take the damage
    Hero().BeHitAdd({.num = int(Hero().HPMaxValue() * hpPercent / 100 - Hero().HPValue())});
    const auto buffs = Hero().GetBuffListByID(fierce).size();
    EXPECT_EQ(Hero().DataEntity->GetAttackBase() > usualAttack, buffs > 0);
    return buffs;
  };
  Learn(fierceWhenHurt);
  EXPECT_EQ(countBuffsAfterHitOrHealing(30), 0u);
  EXPECT_EQ(countBuffsAfterHitOrHealing(29), 1u);
  EXPECT_EQ(countBuffsAfterHitOrHealing(10), 1u);
  EXPECT_EQ(countBuffsAfterHitOrHealing(50), 0u);
  EXPECT_EQ(countBuffsAfterHitOrHealing(10), 1u);
  Hero().RemovePassiveSkill(fierceWhenHurt);
  EXPECT_EQ(countBuffsAfterHitOrHealing(10), 0u);
  Learn(fierceWhenHurt);  // while his HP are low already
  EXPECT_EQ(countBuffsAfterHitOrHealing(10), 1u);
}

TEST_F(SpellsTest, ATalentSlowsTheBulletsOfMonsters) {
  constexpr int bullet = 80001001;
  const auto monster = AddTarget({0, 0, 3});
  const auto speedOfBulletFrom = [&](Entity& shooter) {
    const auto fired = run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &shooter, .BulletID = bullet, .pos = middle, .faceTarget = false});
    run.Step();
    return fired->MoveSpd;
  };
  const FP usual = speedOfBulletFrom(*monster);
  Learn(slowsMonstersBullets);
  EXPECT_EQ(speedOfBulletFrom(*monster), usual - 1);  // m a second
  EXPECT_EQ(speedOfBulletFrom(Hero()), usual);
}

TEST_F(SpellsTest, AFullChargeOpensAShieldAgainstBullets) {
  constexpr int monsterBullet = 10110401;
  const auto shooter = AddTarget({0, 0, 3});
  ChangeAttribute(*shooter, "HitRate%", 100 * percent);
  const auto hasShield = [&] {
    return std::ranges::any_of(run.World().GetEntities<EffectEntity>(),
                               [](const auto* effect) { return effect->ForceResistBullet; });
  };
  const auto isHurtByNewBullet = [&] {
    Heal(Hero());
    run.World().BulletCreater().GenerateBullet(
        {.EntSelf = shooter.Get(), .BulletID = monsterBullet, .pos = middle + TSVector{0, 1, 2.5_fp}, .rota = 180});
    run.Step(750ms);  // until the bullet has reached him
    return LostHP(Hero()) > 0 || Hero().DataEntity->CurrentShield < Hero().DataEntity->GetMaxShield();
  };
  Learn(chargedShield);
  EXPECT_FALSE(run.StepUntil(hasShield, 4s));  // his blade has no charge
  Hero().WeaponComp->OnPickWeapon(weapons::bow);
  for (int charge = 0; charge < 2; ++charge) {
    ASSERT_TRUE(run.StepUntil(hasShield, 4s));
    EXPECT_FALSE(isHurtByNewBullet());
    EXPECT_TRUE(run.StepUntil([&] { return !hasShield(); }, 2s));
  }
  EXPECT_TRUE(isHurtByNewBullet());
}

TEST_F(SpellsTest, KillsHealTheHeroAndShortenTheCooldown) {
  const auto killedByHero = AddTarget({0, 0, 3}), killedByAnother = AddTarget({3, 0, 0});
  Learn(healingKills);
  Learn(fasterCooldown);
  Hero().SetHPValue(Hero().HPMaxValue() / 5);  // kills only heal him below 30 %
  run.Step(1, SkillBtns::ActiveSkill);         // begins its cooldown
  run.Step();
  const auto cooldown = [&] { return Hero().SkillComp->SkillList[0]->CDTimer; };
  const int64_t hpBefore = Hero().HPValue();
  const FP cooldownBefore = cooldown();

  killedByAnother->BeHit({.num = deadly});
  EXPECT_EQ(Hero().HPValue(), hpBefore);
  EXPECT_EQ(cooldown(), cooldownBefore);
  killedByHero->BeHit({.src = Hero().Body(), .num = deadly});
  EXPECT_EQ(Hero().HPValue(), hpBefore + 50);
  EXPECT_EQ(cooldown(), cooldownBefore - 0.5_fp);
}

TEST_F(SpellsTest, AHeroIsInvincibleWhileASpellHidesHim) {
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

TEST_F(SpellsTest, AHeroWhomHisWeaponHidesStaysInvisibleAfterTheSpell) {
  Learn(invisibleAtTimes);
  ASSERT_TRUE(run.StepUntil([&] { return Hero().DataEntity->GetInvincible(); }));
  Hero().SetInvisible();  // as some weapons do
  run.Step();
  run.Take<LMEvent_ResumeVisible>();
  Hero().RemovePassiveSkill(invisibleAtTimes);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_ResumeVisible>(), IsEmpty());
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

// --- spells with other arguments than in the sample game

struct ChangedSpells : SpellsTest {
  int lastID = 2900;
  void LearnSpell(std::string_view script, std::string_view args) {  // by a skill that consists of this spell
    const int id = ++lastID;
    AddToSampleGame(TableRow("Skill_skill", {{"iSkillID", id}, {"sEffects", id}}) +
                    TableRow("Skill_alone", {{"iSkillID", id}, {"sScriptID", script}, {"sArgs", args}}));
    Learn(id);
  }
};

TEST_F(ChangedSpells, AShortIntervalDoesNotProtectTheHeroAllTheTime) {
  LearnSpell("LoopInvincible", "5|1|3|1");  // each 5 s: a warning for 1 s, and protection for 3 s and then 1 s
  constexpr int total = 300, untilFirstProtection = 91, protection = 60, warning = 16;  // frames: 20, 6, 4 and 1 s
  std::vector<int> phases{0};  // frames, by turns without and with protection
  for (int frame = 0; frame < total; ++frame) {
    run.Step();
    const bool wasProtected = phases.size() % 2 == 0;
    if (Hero().DataEntity->GetInvincible() != wasProtected) phases.push_back(0);
    ++phases.back();
  }
  // The next warning begins at once, since the first one and the protection have taken 5 s. So only the warnings leave
  // the hero without protection. The test ends during the third protection.
  constexpr int rest = total - untilFirstProtection - 2 * (protection + warning);
  EXPECT_THAT(phases, ElementsAre(untilFirstProtection, protection, warning, protection, warning, rest));
  Hero().RemovePassiveSkill(lastID);
  EXPECT_FALSE(Hero().DataEntity->GetInvincible());
}

TEST_F(ChangedSpells, LargeHitsHurtTheHeroLess) {
  CEntityData& data = *Hero().DataEntity;
  ChangeAttribute(Hero(), "HPMax", 100 - data.MaxHP);
  ASSERT_EQ(data.MaxHP, 100);
  LearnSpell("DecreaseHurt", "30|50");  // 50 % less damage by hits that take 30 % of the maximum HP or more
  EXPECT_EQ(data.ChangeDecreaseHurt(29), 29);
  EXPECT_EQ(data.ChangeDecreaseHurt(30), 15);
  EXPECT_EQ(data.ChangeDecreaseHurt(31), 31 - 15);  // half of 31, rounded down
}

TEST_F(ChangedSpells, TheActiveSkillHealsAPartOfTheShield) {
  CEntityData& data = *Hero().DataEntity;
  LearnSpell("ShieldToHP", "20");                                       // percent
  ChangeAttribute(Hero(), "HPAdd", -Attributes(Hero()).HPAdd.Value());  // nothing else heals him
  data.CurrentHP = 50;
  data.CurrentShield = 5;
  Hero().DispatchEvent(EntityEvent::SkillOver, 0);
  EXPECT_EQ(data.CurrentHP, 50 + 1);  // 20 % of 5, though a fixed-point number can't be exactly 0.2
}

TEST_F(ChangedSpells, ABuffAboveAShareOfTheHpDoesNotComeWithTheLastHp) {
  const auto hasBuffWith = [&](int64_t hp) {
    Hero().SetHPValue(hp);
    Hero().SendChangeHPView(0);
    return Hero().HasBuff(fierce);
  };
  LearnSpell("PlayerBloodAngry", ">|80|5007");  // above 80 % of the HP, the hero is fierce
  EXPECT_TRUE(hasBuffWith(Hero().HPMaxValue()));
  EXPECT_FALSE(hasBuffWith(2));
  EXPECT_FALSE(hasBuffWith(1));
  ChangeAttribute(Hero(), "HPMax", 1 - Hero().HPMaxValue());
  EXPECT_TRUE(hasBuffWith(1));  // now this is all that he can have
}

// The end of a buff lowers the maximum HP. So the hero's share of them rises, which ends the other buff.
TEST_F(ChangedSpells, ABuffMayEndAnotherOneByItsOwnEnd) {
  constexpr int whileHurt = 9101, moreHp = 9102, independent = 1;
  const auto buffRow = [](int id, const TableCells& cells) {
    return TableRow("Buff_alone", {{"iID", id}, {"iBuffID", id}, {"iOverType", independent}}, cells);
  };
  AddToSampleGame(buffRow(whileHurt, {}) + buffRow(moreHp, {{"sAttributes", "HPMax + 10"}, {"iTime", 500}}));
  ChangeAttribute(Hero(), "HPMax", 100 - Hero().HPMaxValue());
  Hero().SetHPValue(50);
  LearnSpell("PlayerBloodAngry", "<|57|9101");  // whileHurt, below 57 % of the HP
  Hero().AddBuff(moreHp);                       // 60 of 110 HP
  run.Step(300ms);
  EXPECT_TRUE(Hero().HasBuff(whileHurt));
  run.Step(300ms);  // 60 of 100 HP
  EXPECT_FALSE(Hero().HasBuff(moreHp));
  EXPECT_FALSE(Hero().HasBuff(whileHurt));
}

TEST_F(ChangedSpells, ASkillWithAWrongArgumentLogsAnErrorAndDoesNothing) {
  const auto target = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  MakeEachShotHit();
  const auto before = GetAllThatSpellsChange();
  const struct {
    const char *what, *script, *args;  // no bullet and no buff has the id 999999
  } cases[] = {{"a time that is no number", "LoopInvincible", "5|1|three|1"},
               {"no such bullet", "CritBulletPath", "2|8|2|999999|6|1000"},
               {"no such bullet", "ElemBomb", "0.1|1|12|2|2|5004|999999|0.05"},
               {"no such buff", "ElemBomb", "0.1|1|12|2|2|999999|1010801|0.05"},
               {"no such buff", "ShieldBreakShock", "4000|4000002|999999"},
               {"no arguments", "ElemPath", ""}};
  for (const auto& [what, script, args] : cases) {
    SCOPED_TRACE(testing::Message() << script << ": " << what);
    ErrorLog log;
    LearnSpell(script, args);
    EXPECT_THAT(log.Take(), SizeIs(1));
    // All that would set off one of these spells: time, steps, a critical hit, and a broken shield.
    run.stick = {1, 0};
    run.Step(3s);
    HitWithBullet(*target);
    Hero().DispatchEvent(EntityEvent::ShieldBreak, 0);
    run.stick = {};
    run.Step();
    EXPECT_EQ(GetAllThatSpellsChange(), before);
    EXPECT_THAT(Bullets(), IsEmpty());
    EXPECT_THAT(Trail(), IsEmpty());
    EXPECT_THAT(log.Take(), IsEmpty());
  }
}

TEST_F(ChangedSpells, ThrowsBombsWithoutABuff) {
  const auto target = AddTarget({0, 0, 3});
  ErrorLog log;
  constexpr const char* withBuff0 = "0.1|1|12|2|2|0|1010801|0.05";
  LearnSpell("ElemBomb", withBuff0);
  EXPECT_TRUE(run.StepUntil([&] { return LostHP(*target) > 0; }, 4s));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(ChangedSpells, TheBulletsOfACriticalHitSpreadEvenlyOverTheDirections) {
  const auto struck = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  MakeEachShotHit();
  const struct {
    const char* args;                    // directions and bullets come after the kind of weapon
    std::vector<int> degreesAfterFirst;  // the first direction is random
  } cases[] = {{"2|8|2|2000355|6|1000", {0, 180}},
               {"2|8|3|2000355|6|1000", {0, 90, 225}},
               {"2|4|8|2000355|6|1000", {0, 0, 90, 90, 180, 180, 270, 270}}};
  for (const auto& [args, degreesAfterFirst] : cases) {
    LearnSpell("CritBulletPath", args);
    HitWithBullet(*struck);
    std::vector<int> degrees;
    const auto bullets = Bullets();
    for (const auto& bullet : bullets) {
      const FP turn = bullet->transform->GetAngle() - bullets[0]->transform->GetAngle();
      degrees.push_back((int(std::lround(turn.ToFloat())) + 360) % 360);
    }
    EXPECT_EQ(degrees, degreesAfterFirst) << args;
    for (const auto& bullet : bullets) bullet->DisposeAll();
    Hero().RemovePassiveSkill(lastID);
  }
}

// A weapon may have brought one of the skills, and takes it away again.
TEST_F(ChangedSpells, OfSeveralSpellsWithBombsOnlyTheOldestThrows) {
  AddTarget({0, 0, 3});
  const auto countBombs = [&](Duration time) {
    std::set<int> bombs;  // run-time ids
    for (int frame = 0; frame < FramesOf(time); ++frame) {
      run.Step();
      for (const auto& bullet : Bullets()) {
        if (bullet->IDType == bomb) bombs.insert(bullet->ID);
      }
    }
    return bombs.size();
  };
  LearnSpell("ElemBomb", "2|1|12|2|2|0|1010801|0.05");  // each 2 s
  const int oldest = lastID;
  LearnSpell("ElemBomb", "1|1|12|2|2|0|1010801|0.05");
  const int second = lastID;
  LearnSpell("ElemBomb", "0.5|1|12|2|2|0|1010801|0.05");
  EXPECT_EQ(countBombs(4.2s), 2u);
  Hero().RemovePassiveSkill(second);
  EXPECT_EQ(countBombs(4s), 2u);
  Hero().RemovePassiveSkill(oldest);
  EXPECT_EQ(countBombs(4.2s), 8u);
}

TEST_F(ChangedSpells, KeepsTheCriticalDamageOfOneSpellWhenAnotherIsRemoved) {
  const auto target = AddTarget({0, 0, 3});
  MakeEachHitCritical();
  MakeEachShotHit();
  const auto pistol = Hero().WeaponComp->OnPickWeapon(weapons::pistol, {.createPos = middle});
  const auto damageOfShot = [&] {
    Heal(*target);
    pistol->HeroWeapon->Attack();
    run.Step(1s);
    return LostHP(*target);
  };
  const int64_t usual = damageOfShot();
  LearnSpell("ElemEtraCrit", "1");
  const int64_t raised = damageOfShot();
  EXPECT_GT(raised, usual);
  LearnSpell("ElemEtraCrit", "2");
  EXPECT_GT(damageOfShot(), raised);
  Hero().RemovePassiveSkill(lastID);
  EXPECT_EQ(damageOfShot(), raised);
}

// There is one rule of each kind, that of the newest spell.
TEST_F(ChangedSpells, KeepsTheRuleOfOneSpellWhenAnotherOfItsKindIsRemoved) {
  const CEntityData& data = *Hero().DataEntity;
  const struct {
    const char *script, *args, *otherArgs;
    std::function<FP()> rule;  // a number of it. 0: off
  } cases[] = {
      {"DecreaseHurt", "30|50", "30|20", [&] { return data.DecreaseData.DecreasePer; }},
      {"TargetLowHpAddCrit", "10|50", "10|20", [&] { return data.TargLowHpData.CritAddPer; }},
      {"OverRecoverShield", "1|2|4000002|4000002", "1|3|4000002|4000002", [&] { return data.ShieldOverData->MaxNum; }},
  };
  for (const auto& [script, args, otherArgs, rule] : cases) {
    SCOPED_TRACE(script);
    LearnSpell(script, args);
    const int first = lastID;
    const FP ofFirst = rule();
    LearnSpell(script, otherArgs);
    const FP ofSecond = rule();
    EXPECT_NE(ofFirst, ofSecond);
    Hero().RemovePassiveSkill(lastID);
    EXPECT_EQ(rule(), ofFirst);
    LearnSpell(script, otherArgs);
    Hero().RemovePassiveSkill(first);
    EXPECT_EQ(rule(), ofSecond);
    Hero().RemovePassiveSkill(lastID);
    EXPECT_EQ(rule(), 0);
  }
}

TEST_F(ChangedSpells, EachSpellThatHealsByKillsDoesSoByItsOwnNumbers) {
  const auto healByKill = [&] {
    Hero().SetHPValue(100);
    AddTarget({0, 0, 3})->BeHit({.src = Hero().Body(), .num = deadly});
    return Hero().HPValue() - 100;
  };
  LearnSpell("KillRateRecover", "100;101;10");  // below 100 % of the HP, each kill heals 10 HP
  LearnSpell("KillRateRecover", "100;101;7");
  EXPECT_EQ(healByKill(), 10 + 7);
  Hero().RemovePassiveSkill(lastID);
  EXPECT_EQ(healByKill(), 10);
}

TEST_F(ChangedSpells, TwoLightningSpellsDoNotSetEachOtherOff) {
  const auto struck = AddTarget({0, 0, 3}), near = AddTarget({1, 0, 4});
  MakeEachHitCritical();
  MakeEachShotHit();
  Learn(critLightning);
  LearnSpell("ThunderSeparate", "2|2|4000|2");  // the same as critLightning
  HitWithBullet(*struck);
  EXPECT_EQ(LostHP(*near), 2 * LostHP(*struck));  // one hit of each lightning
}

// --- the spell of the skill chargedShield charges by itself. This takes as long as a charge of the weapon in the
// hero's hand, and the spell begins anew when the weapon changes

struct SpellCharge : SpellsTest {
  static constexpr int chargingGun = 88101, gunWithSecondWeapon = 88102;
  CWeaponComp& arms = *Hero().WeaponComp;
  Ref<EventCount> fullCharges;
  SpellCharge() {
    AddToSampleGame(GunRow(chargingGun, {{"iCumulateEachTime", 300}, {"iCumulateGridNum", 3}}) +  // 900 ms
                    GunRow(gunWithSecondWeapon, {{"iSecondaryWeaponID", weapons::pistol}}));
    arms.OnPickWeapon(chargingGun);
    Learn(chargedShield);
    run.Step(600ms);  // two thirds of a charge
    fullCharges = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  }
  void ExpectNewCharge() {
    ASSERT_EQ(arms.GetMainWeaponID(), chargingGun);
    run.Step(600ms);  // the old charge would be full by now
    EXPECT_EQ(fullCharges->count, 0);
    run.Step(600ms);
    EXPECT_EQ(fullCharges->count, 1);
  }
};

TEST_F(SpellCharge, BeginsAgainAfterARevival) {
  LevelRun::Kill(Hero());
  run.Step(1s);  // longer than a whole charge
  EXPECT_EQ(fullCharges->count, 0);
  Hero().OnRevive();
  ExpectNewCharge();
}

TEST_F(SpellCharge, NeedsAWeapon) {
  arms.DestroyMainWeapon(middle);  // his hand is empty now
  run.Step(1s);                    // longer than a whole charge
  EXPECT_EQ(fullCharges->count, 0);
}

TEST_F(SpellCharge, BeginsAgainWhenTheHeroChangesHisWeapon) {
  arms.ChangeWeapon();  // to his blade, which has no charge
  arms.ChangeWeapon();
  ExpectNewCharge();
}

// The secondary weapon leaves together with its gun, and must not end the charge.
TEST_F(SpellCharge, BeginsAgainAfterAGunWithASecondaryWeapon) {
  arms.ChangeWeapon();
  arms.OnPickWeapon(gunWithSecondWeapon);  // in place of the blade
  arms.ChangeWeapon();
  ExpectNewCharge();
}

}  // namespace
