// The sample game promises effects: of heroes, skills, weapons, food, people and achievements. These tests use each of
// them, and check that something happens.
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <set>
#include <tuple>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/skill/active_skill.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/activities.h"
#include "config/tables/characters.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/town.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/reports.h"
#include "shell/events/rooms.h"
#include "support/lobby_test.h"
#include "support/monster_hall.h"
#include "support/sample_game.h"
#include "support/wait_for.h"
#include "ui/framework/app_panel.h"

namespace {

using Ids = std::set<int>;

constexpr int pressedDown = int(InputUIEventType::PressDown);  // for PlayerInput::touchState

// Buttons for Step(), where 0 means none. The first one opens boxes and talks to people.
constexpr int contextButton = SkillComp::Interaction + 1, heroSkillButton = SkillComp::ActiveSkill + 1;

const DataTableMgr& Data() { return DataTableMgr::Instance(); }

// The number at `field` of each entry: those of "2;30101;1|2;30102;1" at 1 are the items.
Ids IdsIn(std::string_view cell, std::size_t field) {
  Ids ids;
  for (const auto entry : Split(cell, '|')) {
    const auto numbers = CellNumbers(entry, ';');
    if (field < numbers.size()) ids.insert(numbers[field]);
  }
  return ids;
}

// The sample game offers these things to the player, and each of them has to do something.
void ExpectEach(const Ids& offered, bool (*works)(int id)) {
  EXPECT_FALSE(offered.empty());
  for (const int id : offered) EXPECT_TRUE(works(id)) << id;
}

// Loads the game before a test asks its tables what there is.
struct Promises : testing::Test {
  Promises() { LoadSampleGame(); }
};

// A hero who can play a script: he walks, shoots, casts and gets hit, always in the same way. So two lives only differ
// if he has other skills or weapons.
struct ScriptedHero : MonsterHall {
  ScriptedHero() {
    Hero().SetPosition(middle);
    run.Step();
  }
  void TestBody() override {}  // a MonsterHall is a fixture, but here it is used as an object

  Player& Hero() { return run.Hero(); }
  void EquipWeapon(int weapon) {
    Hero().WeaponComp->DestroyAllWeapon();
    Hero().WeaponComp->OnPickWeapon(weapon, {.createPos = middle});
  }
  // Puts the finger on the fire button for the next frame. isTap: it has just touched the button.
  void HoldTrigger(bool isHeld, bool isTap) {
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = isHeld && isTap, .isLongPress = isHeld, .touchState = isHeld ? pressedDown : 0});
  }
  // Each frame has its own seed, so that an additional random draw only changes this frame. The seeds are far apart:
  // with 0, 1, 2 and so on, the hero would never have a critical hit.
  void SeededStep(int frame, int button = 0) {
    RandomMgr::Get().SetSeed(uint64_t(frame) << 20);
    run.Step(1, button);
  }
  void PutMonstersAside() {  // 4 m away, so that the hero shoots, and doesn't strike with his bare hands
    for (MonsterEntity* const monster : run.World().GetMonsters()) monster->SetPosition(middle + TSVector{0, 0, 4});
  }
  void KillMonsters() {
    for (MonsterEntity* const monster : run.World().GetMonsters()) LevelRun::Kill(*monster);
  }
  const TSVector middle = Hall().GetRoomCenterWorldPos();

  // Returns what a player could see in each frame: places, life, energy and so on. There is something for each kind of
  // talent: little life, more healing than he needs, hits and kills, taps and long presses, and his own skill.
  std::vector<int64_t> PlayScript() {
    enum { brute = 105101, spitter = 101104, chaser = 101106 };
    constexpr int blow = 80, healing = 160, killing = 240, end = 300;  // the frames from which on these things happen
    std::vector<int64_t> seen;
    const int maxLife = int(Hero().HPMaxValue());
    Hero().SetHPValue(maxLife * 3 / 4);
    for (int frame = 0; frame < end; ++frame) {
      if (frame < killing && frame % 60 == 0) AddMonster(brute, {0, 0, 3});
      if (frame < killing && frame % 20 == 0) AddMonster(chaser, {-2, 0, 1}), AddMonster(spitter, {3, 0, 2});
      if (frame == blow) Hero().BeHit({.num = int(Hero().HPValue()) - maxLife / 5});  // a fifth of his life is left
      if (frame == blow) PutMonstersAside();
      if (frame >= healing && frame % 10 == 0) Hero().ChangeHP(-maxLife);  // below 0: heals
      if (frame >= killing && frame % 10 == 0) KillMonsters();
      HoldTrigger(frame % 80 < 40, /*isTap=*/frame % 8 == 0);
      run.stick = {frame > 40 ? 0 : frame % 20 < 10 ? 1 : -1, 0};
      if (frame >= healing && frame < killing) {  // a monster hits him
        run.World().TrigBulletHurt(*run.World().GetMonsters()[0], Hero(), {});
      }
      SeededStep(frame, frame % 60 == 10 ? heroSkillButton : 0);
      RecordState(seen);
    }
    return seen;
  }

 private:
  void AddMonster(int monster, TSVector fromMiddle) { Add(monster, middle + fromMiddle); }
  void RecordState(std::vector<int64_t>& seen) {
    const CEntityData& own = *Hero().DataEntity;
    const auto addPosition = [&](const BaseEntity& entity) {
      for (const FP side : {entity.Position().x, entity.Position().z}) seen.push_back(side.raw);
    };
    addPosition(Hero());
    seen.insert(seen.end(),
                {own.CurrentHP, own.MaxHP, own.CurrentShield, own.GetMaxShield(), own.CurrentMP, own.Level, own.Exp.raw,
                 own.GetInvincible(), own.CurOverShieldNum, Hero().SkillComp->SkillList[0]->CDTimer.raw});
    for (const MonsterEntity* const monster : run.World().GetMonsters()) {
      addPosition(*monster);
      seen.insert(seen.end(), {monster->HPValue(), monster->IsDizzy()});
    }
    for (const auto& bullet : run.World().BulletList) addPosition(*bullet);
  }
};

}  // namespace

// --- all that the player is offered

static std::vector<int64_t> PlayWithSkill(int weapon, std::optional<int> skill) {
  ScriptedHero life;
  if (skill) life.Hero().AddPassiveSkill(*skill);
  life.EquipWeapon(weapon);
  return life.PlayScript();
}

TEST_F(Promises, EachTalentMakesADifferenceWithAPistolOrABow) {
  static std::map<int, std::vector<int64_t>> without;  // by weapon
  for (const int weapon : {weapons::pistol, weapons::bow}) {
    without[weapon] = PlayWithSkill(weapon, {});
    ASSERT_EQ(PlayWithSkill(weapon, {}), without[weapon]) << "two lives without talents are the same";
  }
  Ids talents;
  for (const auto& offer : Data().GetAllSkill_slotin()) talents.insert(offer.iSkillID);
  ExpectEach(talents, [](int talent) {
    return std::ranges::any_of(without, [&](const auto& life) {
      const auto& [weapon, seen] = life;
      return PlayWithSkill(weapon, talent) != seen;
    });
  });
}

TEST_F(Promises, EachWeaponHarmsAMonsterOrSavesTheHeroFromDeath) {
  Ids offered;
  for (const TItem& item : Data().GetAllItem()) {
    if (item.iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT) offered.insert(item.iID);
  }
  ExpectEach(offered, [](int weapon) {
    ScriptedHero life;
    life.EquipWeapon(weapon);
    const auto victim = life.Add(monsters::dummy, life.middle + TSVector{0, 0, 1});
    const int64_t lifeBefore = victim->HPValue();
    for (int frame = 0; frame < 400; ++frame) {
      const int beat = frame % 200;
      life.HoldTrigger(beat < 150, /*isTap=*/beat == 0);  // long enough to charge any weapon
      life.SeededStep(frame);
      if (victim->HPValue() < lifeBefore) return true;
    }
    LevelRun::Kill(life.Hero());
    return !life.Hero().IsDead();
  });
}

TEST_F(Promises, EachPartMakesADifferenceForItsWeapon) {
  Ids parts;
  for (const TItem& item : Data().GetAllItem()) parts.merge(IdsIn(item.sWeaponParts, 0));
  ExpectEach(parts, [](int part) {
    const auto fits = [part](const TItem& weapon) { return IdsIn(weapon.sWeaponParts, 0).contains(part); };
    const auto items = Data().GetAllItem();
    const int weapon = std::ranges::find_if(items, fits)->iID;
    const auto playWith = [&](bool hasPart) {
      ScriptedHero life;
      life.EquipWeapon(weapon);
      const auto drop = BattleDropObject::CreateDropObj(PropType::eItem, part, {.uin = life.Hero().PlayerUinID});
      if (hasPart) life.run.World().BattleDrop(life.middle, {drop}, 1);
      for (int frame = 0; frame < 300; ++frame) life.SeededStep(frame);  // he picks it up
      EXPECT_THAT(life.run.Take<LMEvent_PropPick>(), testing::IsEmpty()) << part << " is in the bag, not in the weapon";
      return life.PlayScript();
    };
    return playWith(/*hasPart=*/true) != playWith(/*hasPart=*/false);
  });
}

// People of the town also stand in the rooms of a run. The higher the player's level of favour with a person is, the
// more he gets, or the less he pays.
TEST_F(Promises, EachPersonMakesABetterOfferAtEachLevelOfFavour) {
  Ids people;
  for (const auto& offer : Data().GetAllEvent_Custom()) people.insert(offer.iNpcId);
  EXPECT_FALSE(people.empty());
  const auto countGoodsAndGold = [](int person, int level) {  // that the hero has after he has accepted the offer
    ScriptedHero life;
    life.EquipWeapon(weapons::pistol);
    const auto known = Make<TBaseNpcInfo>();
    known->iNpcID = person, known->iLvl = level;
    life.Hero().BattleData().baseNpcInfos.push_back(known);
    life.Hero().BattleData().AddGold(1000);
    const int object = person - int(NPCEventID::eType10721) + 10721;  // the person as an object of a room
    life.run.Map().GetCurRoomInstance()->AddMonsterToRoom(
        object, life.run.Map().GetMapCoordinate(life.middle + TSVector{0, 0, 2}));
    life.run.Step();  // creates the person
    life.run.stick = {1, 0};
    life.run.Step();  // with a step of the hero, the game notices the person beside him
    life.run.stick = {};
    life.run.Step();
    life.run.Take<LMEvent_BindView>();
    // Shows the offer, and accepts it. A quicker second press would be ignored as a double tap.
    for (int press = 0; press < 2; ++press) life.run.Step(500ms, contextButton);
    life.run.Step(600ms);  // the goods appear one after the other
    int64_t goods = 0;
    for (const auto& created : life.run.Take<LMEvent_BindView>()) {
      const auto* const item = dynamic_cast<const ItemPickup*>(created.Entity.Get());
      if (created.Entity->TypeEntity == ETypeEntity::Foods) goods += item ? item->dropData->ItemCout : 1;
    }
    EXPECT_GT(goods, 0) << person << " at level " << level;
    return goods + life.Hero().BattleData().GetGold().Floor();
  };
  for (const int person : people) {
    const int maxLevel = CDTMgr::Instance().DT_NPCLevel.GetMaxLevel(person);
    EXPECT_GT(maxLevel, 0) << person;
    int64_t lastOffer = 0;
    for (int level = 1; level <= maxLevel; ++level) {
      const int64_t offer = countGoodsAndGold(person, level);
      EXPECT_GT(offer, lastOffer) << person << " at level " << level;
      lastOffer = offer;
    }
  }
}

TEST_F(Promises, EachMonsterOfAChallengeHarmsAHeroWhoDoesNothing) {
  Ids challengers;
  for (const auto& challenge : Data().GetAllEvent_Custom_Task()) {
    challengers.insert(challenge.iMonsterID);
    challengers.merge(IdsIn(challenge.SSoldoerID, 0));
  }
  for (const auto& box : Data().GetAllGoods_Goods()) challengers.merge(IdsIn(box.sDropMonster, 0));
  ExpectEach(challengers, [](int monster) {
    ScriptedHero life;
    life.Add(monster, life.middle + TSVector{0, 0, 3});
    return life.run.StepUntil([&] { return life.Hero().HPValue() < life.Hero().HPMaxValue(); }, 40s);
  });
}

TEST_F(Promises, EachMonsterHasMoreLifeAgainstALargerTeam) {
  constexpr int monsterType = 2, bossType = 3;  // iTypeID
  ScriptedHero life;
  const auto maxHPAgainst = [&](int heroes, int id) {
    LevelRun::ChangeContext([heroes](BattleContext& context) { context.debugTeamCount = heroes; });
    const auto monster = life.Add(id, life.middle);
    const int64_t maxHP = monster->HPMaxValue();
    monster->DisposeAll();
    return maxHP;
  };
  for (const TCharacter_Char& figure : Data().GetAllCharacter_Char()) {
    if (figure.iTypeID != monsterType && figure.iTypeID != bossType) continue;
    for (int heroes = 2; heroes <= 4; ++heroes) {
      EXPECT_GT(maxHPAgainst(heroes, figure.iID), maxHPAgainst(heroes - 1, figure.iID)) << figure.iID << " " << heroes;
    }
  }
}

// Its text says that it beats everybody in the room.
TEST_F(Promises, TheInfinityGloveBeatsEachBossThatFacesFourHeroes) {
  constexpr int bossType = 3;  // iTypeID
  Ids bosses;
  for (const TCharacter_Char& figure : Data().GetAllCharacter_Char()) {
    if (figure.iTypeID == bossType) bosses.insert(figure.iID);
  }
  ExpectEach(bosses, [](int id) {
    constexpr int infinityGlove = 90013;
    ScriptedHero life;
    LevelRun::ChangeContext([](BattleContext& context) { context.debugTeamCount = 4; });
    const auto boss = life.Add(id, life.middle + TSVector{0, 0, 3});
    boss->BehaviorTree->SetRoot(nullptr);  // does nothing
    life.EquipWeapon(infinityGlove);
    const int fullCharge = FramesOf(5.5s);
    for (int frame = 0; frame < fullCharge; ++frame) {
      life.HoldTrigger(true, /*isTap=*/frame == 0);
      life.run.Step();
    }
    life.run.Step(5);  // the trigger is released
    return boss->IsDead();
  });
}

// If the skill calls helpers, they also have to harm a monster. No data of the hero or his skill may be missing.
TEST_F(Promises, EachHeroHasASkillThatTakesSomeTime) {
  Ids offered;
  for (const auto& figure : Data().GetAllCharacter_Char()) {
    if (figure.iTypeID == CDT_Character_Char::heroType) offered.insert(figure.iID);
  }
  ExpectEach(offered, [](int hero) {
    ErrorLog log;
    LevelRun run([hero] { BattleContext::Publish([hero](BattleContext& context) { context.iRoleID = hero; }); });
    run.EnterHall();
    // Helpers appear in the middle of a cell. They couldn't shoot at a monster in the same place.
    for (MonsterEntity* const dummy : run.World().GetMonsters()) {
      dummy->SetPosition(dummy->Position() + TSVector{0.5_fp, 0, 0.5_fp});
    }
    const auto casts = [&] {
      const auto& skills = run.Hero().SkillComp->SkillList;
      return !skills.empty() && skills[0]->state == SkillState::STARTED;
    };
    run.Step(2, heroSkillButton);
    const bool hasSteps = casts();  // a skill without steps has ended by now
    const auto calls = [&] { return !run.World().GetEntities<AssistCalledEntity>().empty(); };
    bool called = false, helped = false;
    const bool ends = run.StepUntil([&] {
      called |= calls();
      for (const auto& hit : run.Take<LMEvent_EnityBeHit>()) {
        helped |= hit.SrcGo && hit.SrcGo->EntityAs<AssistCalledEntity>();
      }
      return !casts() && !calls();
    });
    EXPECT_THAT(log.Take(), testing::IsEmpty()) << hero;
    return hasSteps && ends && called == helped;
  });
}

namespace {

struct Client : LobbyTest {
  void TestBody() override {}
  using LobbyTest::RunFrame, LobbyTest::RunSeconds;
};

// A client in a run, with one item in the bag.
struct ClientInRun : Client {
  explicit ClientInRun(int item) {
    const auto slot = server.Account(77).bag[0] = Make<TBagSlot>();  // 77: the account of a LobbyTest
    slot->iItemID = item;
    slot->iItemCount = 1;
    slot->shWear = 100;
    BackPack_Module::GetModule().SendPropAllDataReq();
    RunSeconds(0.5);
    CGameBoot::Instance()->EnterToBattle();
    const auto isPlaying = [] {
      return !CGameBoot::Instance()->IsSwitching() && WorldMgr::Get() && WorldMgr::Get()->EntHost() &&
             !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
    };
    EXPECT_TRUE(WaitFor(isPlaying, [this] { RunFrame(); }));
    RunSeconds(0.5);
  }
  void Eat() {  // selects the item, which takes two taps, and presses "use"
    for (BackPack_Item* const slot : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (slot->backboxId != 0 || slot->IsInBagWindow()) continue;
      for (int tap = 0; tap < 2; ++tap) hand.Press(slot->GetNode());
      return hand.Press("使用");
    }
    throw Failure("the shortcut bar doesn't have the item");
  }
};

}  // namespace

// Food from runs isn't tested here: it heals at once, and has no button.
TEST_F(Promises, EachFoodFromTheTownHasALastingEffect) {
  Ids foods;
  for (const TItem& item : Data().GetAllItem()) {
    const bool isFromRuns = item.sOrigin == "副本";
    if (!item.sValues.empty() && !isFromRuns) foods.insert(item.iID);
  }
  ExpectEach(foods, [](int item) {
    ClientInRun run(item);
    Player& hero = *WorldMgr::Get()->EntHost();
    CEntityData& own = *hero.DataEntity;
    const auto state = [&] {
      const CAttributeBase& has = *own.attribute;
      return std::tuple(own.CurrentHP, own.CurrentMP, has.AttackValue.Value(), has.AttackSpeedPercent.Value(),
                        has.CritRatePercent.Value(), has.CritValue.Value());
    };
    hero.SetHPValue(hero.HPMaxValue() / 2);
    own.CurrentMP = own.CurrentShield = 0;
    const auto before = state();
    try {
      run.Eat();
    } catch (const Failure& failure) {
      ADD_FAILURE() << failure.what();
      return false;
    }
    run.RunFrame();
    if (own.CurrentShield > 0) return true;  // checked at once, since a shield also grows back by itself
    run.RunSeconds(6);
    return state() != before;
  });
}

TEST_F(Promises, EachAchievementCanBeClaimedWhenThePlayerHasDoneWhatItAsksFor) {
  Ids achievements;
  for (const auto& row : Data().GetAllMuseum()) achievements.insert(row.iID);
  ExpectEach(achievements, [](int id) {
    Client client;
    const auto canClaim = [&] {
      Achievement_Module::GetModule().SendQueryMuseumReq();
      client.RunSeconds(0.5);
      return Achievement_Module::GetModule().GetModuleData().Find(id)->CanGet;
    };
    if (canClaim()) return false;  // he hasn't done anything yet
    const auto row = CDTMgr::Instance().DT_Museum.GetItemByID(id);
    Achievement_Module::SendAchiValuereq(row->iType, row->iConditionValue);
    return canClaim();
  });
}

// --- what their descriptions promise

TEST_F(Promises, TheTalentNumbnessStunsAgainAndAgain) {
  constexpr int numbness = 2004, brute = 105101;
  const auto countStuns = [](bool hasTalent) {
    ScriptedHero life;
    if (hasTalent) life.Hero().AddPassiveSkill(numbness);
    const auto victim = life.Add(brute, life.middle + TSVector{0, 0, 3});
    int stuns = 0;
    for (int frame = 0; frame < 1200; ++frame) {
      const bool wasStunned = victim->IsDizzy();
      victim->SetHPValue(victim->HPMaxValue());
      if (frame % 5 == 0) life.run.World().TrigBulletHurt(life.Hero(), *victim, {});
      life.HealAndStep();
      stuns += !wasStunned && victim->IsDizzy();
    }
    return stuns;
  };
  EXPECT_GT(countStuns(/*hasTalent=*/true), 2);
  EXPECT_EQ(countStuns(/*hasTalent=*/false), 0);
}

// A fight against a single monster, which stands still. The hero has endless energy, and no critical hits.
struct Duel : ScriptedHero {
  explicit Duel(TSVector fromMiddle) : place(middle + fromMiddle), victim(Add(monsters::dummy, place)) {
    for (MonsterEntity* const other : run.World().GetMonsters()) {
      if (other != victim.Get()) other->DisposeAll();
    }
    victim->DataEntity->ExcuteAttributes("HPMax%", 100000 * percent);
    Hero().DataEntity->ExcuteAttributes("CritRate%", -10000 * percent);
  }
  // Returns the life that the monster loses. The hero releases the trigger for a frame after each `heldFrames` frames.
  int64_t MeasureDamage(int frames, int heldFrames) {
    int64_t lost = 0;
    for (int frame = 0; frame < frames; ++frame) {
      const int beat = frame % (heldFrames + 1);
      HoldTrigger(beat < heldFrames, /*isTap=*/beat == 0);
      Hero().DataEntity->CurrentMP = Hero().DataEntity->MpMax;
      victim->SetHPValue(victim->HPMaxValue());
      victim->SetPosition(place);
      SeededStep(frame);
      lost += victim->HPMaxValue() - victim->HPValue();
      hits += std::ssize(run.Take<LMEvent_EnityBeHit>());
      for (const auto& bullet : run.World().BulletList) bullets.insert(bullet->ID);
    }
    return lost;
  }
  int64_t hits = 0;
  Ids bullets;  // all that the hero has fired
  const TSVector place;
  const Ref<MonsterEntity> victim;
};

// The talent says "攻击速度+30%" (attack speed). That holds for each kind of weapon, also if the hero learns it later.
TEST_F(Promises, AttackSpeedAddsDamageWithEachWeapon) {
  constexpr int faster = 2007;
  enum { Never, Before, InHand };  // when he learns the talent: before he gets the weapon, or with it in his hand
  const struct {
    int weapon;
    std::vector<int> heldFrames;  // frames for which he holds the trigger; the best of them counts
  } kinds[] = {{weapons::pistol, {400}}, {weapons::rifle, {400}}, {weapons::bow, {4, 6}},
               {weapons::laser, {400}},  {weapons::blade, {1}},   {weapons::emberBlade, {1}}};
  for (const auto& [weapon, heldFrames] : kinds) {
    const auto harm = [&, weapon = weapon, &heldFrames = heldFrames](int learns) {
      int64_t maxHarm = 0;
      for (const int held : heldFrames) {
        Duel duel({0, 0, weapon < weapons::blade ? 3 : 1});  // a blade only reaches a monster close by
        if (learns == Before) duel.Hero().AddPassiveSkill(faster);
        duel.EquipWeapon(weapon);
        if (learns == InHand) duel.Hero().AddPassiveSkill(faster);
        maxHarm = std::max(maxHarm, duel.MeasureDamage(300, held));
      }
      return double(maxHarm);
    };
    const double usualHarm = harm(Never);
    for (const int learns : {Before, InHand}) {
      const double factor = harm(learns) / usualHarm;  // about 1.3, since only whole shots and frames count
      EXPECT_TRUE(factor > 1.15 && factor < 1.45) << weapon << " " << learns << ": " << factor;
    }
  }
}

// By how much the measured value is higher if the hero has the talent.
static int64_t GainFrom(int talent, int64_t (*measure)(ScriptedHero&)) {
  const auto measureHero = [=](bool hasTalent) {
    ScriptedHero life;
    if (hasTalent) life.Hero().AddPassiveSkill(talent);
    return measure(life);
  };
  return measureHero(true) - measureHero(false);
}

TEST_F(Promises, TheTalentSteadfastWeakensAHeavyHit) {
  constexpr int steadfast = 2110, gunner = 102101;
  const auto changeByHit = [](ScriptedHero& life) {
    const CEntityData& own = *life.Hero().DataEntity;
    const int64_t before = own.CurrentHP + own.CurrentShield;
    life.run.World().TrigBulletHurt(*life.Add(gunner, life.middle + TSVector{0, 0, 3}), life.Hero(), {});
    return own.CurrentHP + own.CurrentShield - before;
  };
  EXPECT_GT(GainFrom(steadfast, changeByHit), 3);  // points that he keeps
}

TEST_F(Promises, TheTalentConvertingHealsByTheShieldWithTheHerosSkill) {
  constexpr int converting = 2113;
  const auto lifeAfterSkill = [](ScriptedHero& life) {
    life.Hero().SetHPValue(life.Hero().HPMaxValue() / 2);
    for (int frame = 0; frame < 60; ++frame) life.SeededStep(frame, frame == 0 ? heroSkillButton : 0);
    return life.Hero().HPValue();
  };
  EXPECT_GE(GainFrom(converting, lifeAfterSkill), 10);
}

TEST_F(Promises, TheTalentExcitedStillCountsInTheNextRoom) {
  constexpr int excited = 2016, nextRoom = 2;
  const auto attackInTheNextRoom = [](ScriptedHero& life) {
    life.run.Step(29.7s);      // its buff lasts 60 s
    life.run.stick = {0, -1};  // the next room lies below the hall, whose door opens when all monsters are dead
    EXPECT_TRUE(life.run.StepUntil([&] {
      life.KillMonsters();
      return life.run.Map().CurRoomIndex == nextRoom;
    }));
    return life.Hero().DataEntity->GetAttack(0);
  };
  EXPECT_EQ(GainFrom(excited, attackInTheNextRoom), 10);  // its buff says "Attack + 10"
}

TEST_F(Promises, TheBombsOfAHeroAreSeenAndHeardWhenTheyExplode) {
  constexpr int explosionFx = 4000004, explosionSound = 20007;
  const auto expectExplosions = [](LevelRun& run, int count) {
    run.Step(10s);  // until all bombs have come down
    int seen = 0, heard = 0;
    for (const auto& effect : run.Take<LMEvent_PlayEffByID>()) seen += effect.fxID == explosionFx;
    for (const auto& sound : run.Take<LMEvent_L2M_PlaySound>()) heard += sound.SoundId == explosionSound;
    EXPECT_GE(seen, count);  // a bomb that has flown its way shows its explosion twice at the same place
    EXPECT_EQ(heard, count);
  };
  for (const auto& [weapon, bombs] : {std::pair(weapons::lastShot, 1), {weapons::signalGun, 3}}) {
    ScriptedHero life;
    life.EquipWeapon(weapon);
    life.HoldTrigger(/*isHeld=*/true, /*isTap=*/true);
    expectExplosions(life.run, bombs);
    EXPECT_EQ(std::ssize(life.run.Take<LMEvent_PlayCameraShake>()), bombs);
  }
  constexpr int onslaught = 10021;  // a hero's skill
  LevelRun run;
  run.EnterHall();
  run.Hero().SkillComp->ChangeActiveSkill(onslaught);
  run.Step(1, heroSkillButton);
  expectExplosions(run, 3);
}

// These weapons can only be used once, or have to cool down for long.
TEST_F(Promises, ARareWeaponDoesMoreHarmThanFiveShotsOfAPistol) {
  constexpr int heldAllTheTime = 1000;  // frames for which he holds the trigger: more than each use below takes
  const auto harm = [](int weapon, int frames) {
    Duel duel({0, 0, 0});
    duel.Hero().SetPosition(duel.middle + TSVector{2, 0, 0});
    duel.EquipWeapon(weapon);
    const int64_t lost = duel.MeasureDamage(frames, heldAllTheTime);
    return weapon == weapons::pistol ? lost / duel.hits : lost;
  };
  const struct {
    int weapon, frames;  // frames: of one use
  } uses[] = {{weapons::lastShot, 250}, {weapons::signalGun, 80}, {weapons::banner, 250}};
  const int64_t shot = harm(weapons::pistol, 60);
  for (const auto& [weapon, frames] : uses) EXPECT_GT(harm(weapon, frames), shot * 5) << weapon;
}

// The astrolabe's bullets, which look like stars, circle around the hero first. They mustn't get lost in walls.
TEST_F(Promises, MostStarsOfTheAstrolabeHit) {
  for (const TSVector place : {TSVector{0, 0, 3}, {3, 0, 3}, {-3, 0, -2}}) {
    Duel duel({0, 0, 0});
    duel.Hero().SetPosition(duel.middle + place);
    duel.EquipWeapon(weapons::astrolabe);
    duel.MeasureDamage(300, 6);
    EXPECT_GT(duel.hits * 5, std::ssize(duel.bullets) * 4);  // more than 80 % of them; a star can only hit once
  }
}

// Each shot adds two stars. They also wait if the hero shoots slowly. The third shot releases them, and they vanish if
// there is no monster.
TEST_F(Promises, StarsOfTheAstrolabeWaitForTheThirdShot) {
  constexpr int star = 1010028;
  ScriptedHero life;
  for (MonsterEntity* const monster : life.run.World().GetMonsters()) monster->DisposeAll();
  life.EquipWeapon(weapons::astrolabe);
  const auto starsAfterShot = [&] {
    for (int frame = 0; frame < 80; ++frame) {
      life.HoldTrigger(frame == 0, /*isTap=*/true);
      life.SeededStep(frame);
    }
    return std::ranges::count_if(life.run.World().BulletList, [](const auto& one) { return one->IDType == star; });
  };
  EXPECT_EQ(starsAfterShot(), 2);
  EXPECT_EQ(starsAfterShot(), 4);
  EXPECT_EQ(starsAfterShot(), 0);
}
