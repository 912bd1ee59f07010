// The sample game promises effects: of heroes, skills, weapons, food, people and achievements. These tests use each of
// them, and check that something happens.
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <set>
#include <tuple>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/drop_chances.h"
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
#include "shell/events/reports.h"
#include "shell/events/rooms.h"
#include "support/lobby_test.h"
#include "support/monster_hall.h"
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

// A hero who walks, shoots, casts and gets hit, always in the same way. So two lives only differ if he has other skills
// or weapons.
struct ScriptedHero : MonsterHall {
  ScriptedHero() {
    Hero().SetPosition(middle);
    run.Step();
  }
  void TestBody() override {}

  Player& Hero() { return run.Hero(); }
  void EquipWeapon(int weapon) {
    Hero().WeaponComp->DestroyAllWeapon();
    Hero().WeaponComp->OnPickWeapon(weapon, {.createPos = middle});
  }
  // Each frame has its own seed, so that an additional random draw only changes this frame.
  void SeededStep(int frame, int button = 0) {
    RandomMgr::Get().SetSeed(uint64_t(frame) << 20);
    run.Step(1, button);
  }
  const TSVector middle = Hall().GetRoomCenterWorldPos();

  // Returns what a player could see in each frame: places, life, energy and so on. 0: keeps his weapon.
  std::vector<int64_t> PlayScript(int weapon) {
    enum { brute = 105101, spitter = 101104, chaser = 101106 };
    if (weapon != 0) EquipWeapon(weapon);
    std::vector<int64_t> seen;
    const int maxLife = int(Hero().HPMaxValue());
    Hero().SetHPValue(maxLife * 3 / 4);
    for (int frame = 0; frame < 300; ++frame) {
      const bool fights = frame < 240;  // afterwards, the monsters die
      if (fights && frame % 60 == 0) AddMonster(brute, {0, 0, 3});
      if (fights && frame % 20 == 0) AddMonster(chaser, {-2, 0, 1}), AddMonster(spitter, {3, 0, 2});
      if (frame == 80) Hero().BeHit({.num = int(Hero().HPValue()) - maxLife / 5});
      if (frame >= 160 && frame % 10 == 0) Hero().ChangeHP(-maxLife);  // heals him
      if (!fights && frame % 10 == 0) KillMonsters();
      const bool fires = frame % 80 < 40;
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isInputFire = fires && frame % 8 == 0, .isLongPress = fires, .touchState = fires ? pressedDown : 0});
      run.stick = {frame > 40 ? 0 : frame % 20 < 10 ? 1 : -1, 0};
      if (frame >= 160 && fights) run.World().TrigBulletHurt(*run.World().GetMonsters()[0], Hero(), {});
      SeededStep(frame, frame % 60 == 10 ? heroSkillButton : 0);
      RecordState(seen);
    }
    return seen;
  }

 private:
  void KillMonsters() {
    for (MonsterEntity* const monster : run.World().GetMonsters()) LevelRun::Kill(*monster);
  }
  void AddMonster(int monster, TSVector from) { Add(monster, middle + from); }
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

// True if the skill makes a difference for a hero with a pistol or a bow.
bool SkillHasEffect(int skill) {
  return std::ranges::any_of(std::array{80001, 80004}, [skill](int weapon) {
    static std::map<int, std::vector<int64_t>> without;
    if (!without.contains(weapon)) without[weapon] = ScriptedHero().PlayScript(weapon);
    ScriptedHero with;
    with.Hero().AddPassiveSkill(skill);
    return with.PlayScript(weapon) != without[weapon];
  });
}

// True if the weapon harms a monster in front of the hero, or saves him from death.
bool WeaponHasEffect(int weapon) {
  ScriptedHero life;
  life.EquipWeapon(weapon);
  const auto victim = life.Add(LevelRun::dummy, life.middle + TSVector{0, 0, 1});
  const int64_t whole = victim->HPValue();
  for (int frame = 0; frame < 400; ++frame) {
    const bool fires = frame % 200 < 150;  // long enough to charge any weapon
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = fires && frame % 200 == 0, .isLongPress = fires, .touchState = fires ? pressedDown : 0});
    life.SeededStep(frame);
    if (victim->HPValue() < whole) return true;
  }
  life.Hero().BeHit({.num = int(life.Hero().HPMaxValue()) * 2});
  return !life.Hero().IsDead();
}

// A fight against a monster that stands still. The hero has endless energy, and no critical hits.
struct Duel : ScriptedHero {
  explicit Duel(TSVector from) : place(middle + from), victim(Add(LevelRun::dummy, place)) {
    victim->DataEntity->ExcuteAttributes("HPMax%", 100000 * percent);
    Hero().DataEntity->ExcuteAttributes("CritRate%", -10000 * percent);
  }
  // Returns the life that the monster loses. The hero releases the trigger for a frame after each `heldFrames` frames.
  int64_t MeasureDamage(int frames, int heldFrames) {
    int64_t lost = 0;
    for (int frame = 0; frame < frames; ++frame) {
      const int beat = frame % (heldFrames + 1);
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = beat == 0,
                                                       .isLongPress = beat < heldFrames,
                                                       .touchState = beat < heldFrames ? pressedDown : 0});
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
  Ids bullets;  // all that he has fired
  const TSVector place;
  const Ref<MonsterEntity> victim;
};

// True if the part makes a difference for its weapon. The hero picks it up, and it isn't put into the bag.
bool PartHasEffect(int part) {
  const auto fits = [part](const TItem& weapon) { return IdsIn(weapon.sWeaponParts, 0).contains(part); };
  const auto items = Data().GetAllItem();
  const int weapon = std::ranges::find_if(items, fits)->iID;
  const auto playWith = [&](bool hasPart) {
    ScriptedHero life;
    life.EquipWeapon(weapon);
    const auto drop = BattleDropObject::CreateDropObj(PropType::eItem, part, {.uin = life.Hero().PlayerUinID});
    if (hasPart) life.run.World().BattleDrop(life.middle, {drop}, 1);
    for (int frame = 0; frame < 300; ++frame) life.SeededStep(frame);
    EXPECT_THAT(life.run.Take<LMEvent_PropPick>(), testing::IsEmpty()) << part;
    return life.PlayScript(0);
  };
  return playWith(/*hasPart=*/true) != playWith(/*hasPart=*/false);
}

// True if a person gives the hero something in a run. 20013 is person 2001 at level 3 of his favour.
bool NpcHelps(int personAndLevel) {
  // Person 2001 stands in rooms as object 10721, and so on. stranger: see RoomEventObject::NotFriends.
  constexpr int firstObject = 10721, firstPerson = 2001, stranger = 2;
  ScriptedHero life;
  life.EquipWeapon(80001);
  const auto known = Make<TBaseNpcInfo>();
  known->iNpcID = personAndLevel / 10, known->iLvl = personAndLevel % 10;
  life.Hero().BattleData().baseNpcInfos.push_back(known);
  life.Hero().BattleData().AddGold(1000);
  CRoomInstance& room = *life.run.Map().GetCurRoomInstance();
  room.AddMonsterToRoom(known->iNpcID - firstPerson + firstObject,
                        life.run.Map().GetMapCoordinate(life.middle + TSVector{0, 0, 2}));
  for (const int side : {1, -1, 1}) {  // takes a step, so that the game notices the person beside him
    life.run.stick = {side, 0};
    life.run.Step();
    life.run.stick = {};
    life.run.Step();
    life.run.Step(2, contextButton);
  }
  std::set<int> answers;
  for (const auto& answer : life.run.Take<LMEvent_SkillBtnPressTick>()) answers.insert(answer.errorCode);
  life.run.Step(3.9s);  // the goods appear one after the other
  bool gives = false;
  for (const auto& bound : life.run.Take<LMEvent_BindView>()) gives |= bound.Entity->TypeEntity == ETypeEntity::Foods;
  return gives && !answers.contains(stranger);
}

// True if the monster harms a hero who does nothing.
bool MonsterHurts(int monster) {
  ScriptedHero life;
  life.Add(monster, life.middle + TSVector{0, 0, 3});
  life.run.Step(39.6s);  // long enough for each monster to reach the hero and attack
  return life.Hero().HPValue() < life.Hero().HPMaxValue();
}

// True if the hero's skill takes some time, and if the helpers that it calls, if any, harm a monster. No data of the
// hero or his skill may be missing.
bool HeroSkillWorks(int hero) {
  ErrorLog log;
  LevelRun run(
      [hero] { BattleContext::Publish([hero](BattleContext& run) { run.iRoleID = hero, run.weapons.emplace(); }); });
  run.EnterHall();
  // Away from the middle of the cells, where helpers appear.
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
  run.StepUntil([&] {
    called |= calls();
    for (const auto& hit : run.Take<LMEvent_EnityBeHit>()) {
      helped |= hit.SrcGo && hit.SrcGo->EntityAs<AssistCalledEntity>();
    }
    return !casts() && !calls();
  });
  EXPECT_THAT(log.Take(), testing::IsEmpty()) << hero;
  return hasSteps && called == helped;
}

struct Client : LobbyTest {
  void TestBody() override {}
  using LobbyTest::RunFrame, LobbyTest::RunSeconds;
};

// A client in a run, with the item in the bag.
struct Run : Client {
  explicit Run(int item) {
    const auto slot = server.Account(77).bag[0] = Make<TBagSlot>();  // 77: the account of a LobbyTest
    slot->iItemID = item;
    slot->iItemCount = 1;
    slot->shWear = 100;
    BackPack_Module::GetModule().SendPropAllDataReq();
    RunSeconds(0.5);
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) RunFrame();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    RunSeconds(0.5);
  }
  void Eat() {  // selects the item, which takes two taps, and presses "use"
    for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->backboxId != 0 || box->isShortcutOrBox) continue;
      for (int tap = 0; tap < 2; ++tap) hand.Press(box->GetNode());
      return hand.Press("使用");
    }
  }
};

// True if the bag has a button to eat the food, and if its effect lasts. Food that heals at once has no button, and
// only drops in runs.
bool FoodHasEffect(int item) {
  Run run(item);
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
  } catch (const Failure&) {  // there is no button for it
    return false;
  }
  run.RunFrame();
  if (own.CurrentShield > 0) return true;  // checked at once, since a shield also grows back by itself
  run.RunSeconds(6);
  return state() != before;
}

// True if the player can take the reward of an achievement after he has done more than it asks for.
bool CanClaimAchievement(int id) {
  Client client;
  Achievement_Module& museum = Achievement_Module::GetModule();
  museum.SendQueryMuseumReq();
  client.RunSeconds(0.5);
  const auto row = CDTMgr::Instance().DT_Museum.GetItemByID(id);
  for (const int count : {1, row->iConditionValue}) Achievement_Module::SendAchiValuereq(row->iType, count);
  museum.SendQueryMuseumReq();
  client.RunSeconds(0.5);
  return museum.GetModuleData().Find(id)->CanGet;
}

Ids TownFoods() {  // all foods that a player gets outside of runs
  Ids given, foods;
  for (const auto& row : Data().GetAllSaleItem()) given.insert(row.iItemId);
  for (const auto& row : Data().GetAllFormula()) given.insert(row.iID);
  for (const auto& row : Data().GetAllPastureItem()) given.insert(row.iFruitID);
  for (const auto& row : Data().GetAllTaskAward()) given.insert(row.iItemId);
  for (const auto& row : Data().GetAllActivity_Sign()) given.merge(IdsIn(row.sAward, 1));
  for (const auto& row : Data().GetAllAnimalTasks()) {
    for (const auto cell : {row.sOpEffects1, row.sOpEffects2}) given.merge(IdsIn(cell, 1));
  }
  for (const TItem& item : Data().GetAllItem()) {
    if (given.contains(item.iID) && !item.sValues.empty()) foods.insert(item.iID);
  }
  return foods;
}

}  // namespace

TEST(Promises, ComeTrue) {
  LoadSampleGame();
  Ids heroes, skills, weapons, parts, favours, achievements, challengers;
  for (const auto& figure : Data().GetAllCharacter_Char()) {
    if (figure.iTypeID == 1) heroes.insert(figure.iID);
  }
  for (const auto& offer : Data().GetAllSkill_slotin()) skills.insert(offer.iSkillID);
  for (const TItem& item : Data().GetAllItem()) {
    parts.merge(IdsIn(item.sWeaponParts, 0));
    if (item.iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT) weapons.insert(item.iID);
  }
  for (const auto& offer : Data().GetAllEvent_Custom()) {
    for (const auto& row : Data().GetAllNPCLevel()) {
      for (int level = 1; row.iNPCID == offer.iNpcId && level <= row.iLvl; ++level) {
        favours.insert(row.iNPCID * 10 + level);
      }
    }
  }
  for (const auto& row : Data().GetAllMuseum()) achievements.insert(row.iID);
  for (const auto& challenge : Data().GetAllEvent_Custom_Task()) {
    challengers.insert(challenge.iMonsterID);
    challengers.merge(IdsIn(challenge.SSoldoerID, 0));
  }
  for (const auto& box : Data().GetAllGoods_Goods()) challengers.merge(IdsIn(box.sDropMonster, 0));
  const struct {
    const char* what;
    Ids offered;
    bool (*isKept)(int id);
  } promises[] = {{"hero", heroes, HeroSkillWorks},
                  {"skill", skills, SkillHasEffect},
                  {"weapon", weapons, WeaponHasEffect},
                  {"part of a weapon", parts, PartHasEffect},
                  {"food", TownFoods(), FoodHasEffect},
                  {"level of favour", favours, NpcHelps},
                  {"challenge by", challengers, MonsterHurts},
                  {"achievement", achievements, CanClaimAchievement}};
  for (const auto& [what, offered, comesTrue] : promises) {
    EXPECT_FALSE(offered.empty()) << what;
    for (const int id : offered) EXPECT_TRUE(comesTrue(id)) << what << " " << id;
  }
}

TEST(Promises, TheSkillNumbnessStunsAgainAndAgain) {
  constexpr int numbness = 2004, brute = 105101;
  ScriptedHero life;
  life.Hero().AddPassiveSkill(numbness);
  const auto victim = life.Add(brute, life.middle + TSVector{0, 0, 3});
  int stuns = 0;
  for (int frame = 0; frame < 1200; ++frame) {
    const bool wasStunned = victim->IsDizzy();
    victim->SetHPValue(victim->HPMaxValue());
    if (frame % 5 == 0) life.run.World().TrigBulletHurt(life.Hero(), *victim, {});
    life.HealAndStep();
    stuns += !wasStunned && victim->IsDizzy();
  }
  EXPECT_GT(stuns, 2);
}

// The skill says "攻击速度+30%" (attack speed). That holds for each weapon, also if the hero learns the skill later.
TEST(Promises, AttackSpeedAddsDamageWithEachWeapon) {
  constexpr int faster = 2007, pistol = 80001, rifle = 80002, bow = 80004, laser = 80005, blade = 90001, ember = 90012;
  enum { Never, Before, InHand };  // when he learns the skill: before he gets the weapon, or with it in his hand
  const struct {
    int weapon;
    std::vector<int> heldFrames;  // frames for which he holds the trigger; the best of them counts
  } weapons[] = {{pistol, {400}}, {rifle, {400}}, {bow, {4, 6}}, {laser, {400}}, {blade, {1}}, {ember, {1}}};
  for (const auto& one : weapons) {
    const int weapon = one.weapon;
    const auto harm = [&](int learns) {
      int64_t maxHarm = 0;
      for (const int held : one.heldFrames) {
        Duel duel({0, 0, weapon < blade ? 3 : 1});  // a blade only reaches a monster close by
        if (learns == Before) duel.Hero().AddPassiveSkill(faster);
        duel.EquipWeapon(weapon);
        if (learns == InHand) duel.Hero().AddPassiveSkill(faster);
        maxHarm = std::max(maxHarm, duel.MeasureDamage(300, held));
      }
      return double(maxHarm);
    };
    const double usualHarm = harm(Never);
    for (const int learns : {Before, InHand}) {
      const double factor = harm(learns) / usualHarm;  // about 1.3
      EXPECT_TRUE(factor > 1.15 && factor < 1.45) << weapon << " " << learns << ": " << factor;
    }
  }
}

TEST(Promises, TalentsMakeADifference) {
  constexpr int steadfast = 2110, converting = 2113, excited = 2016, gunner = 102101;
  // By how much the measured value is higher if the hero has the talent.
  const auto gainFrom = [](int talent, int64_t (*measure)(ScriptedHero&)) {
    const auto measureHero = [=](bool hasTalent) {
      ScriptedHero life;
      if (hasTalent) life.Hero().AddPassiveSkill(talent);
      return measure(life);
    };
    return measureHero(true) - measureHero(false);
  };
  const auto hpChangeByHit = [](ScriptedHero& life) {
    const CEntityData& own = *life.Hero().DataEntity;
    const int64_t before = own.CurrentHP + own.CurrentShield;
    life.run.World().TrigBulletHurt(*life.Add(gunner, life.middle + TSVector{0, 0, 3}), life.Hero(), {});
    return own.CurrentHP + own.CurrentShield - before;
  };
  EXPECT_GT(gainFrom(steadfast, hpChangeByHit), 3);
  const auto hpAfterSkill = [](ScriptedHero& life) {
    life.Hero().SetHPValue(life.Hero().HPMaxValue() / 2);
    for (int frame = 0; frame < 60; ++frame) life.SeededStep(frame, frame == 0 ? heroSkillButton : 0);
    return life.Hero().HPValue();
  };
  EXPECT_GE(gainFrom(converting, hpAfterSkill), 10);
  const auto strengthInTheNextRoom = [](ScriptedHero& life) {
    life.run.Step(29.7s);  // the talent's buff lasts 60 s, so it still counts
    return life.Hero().DataEntity->GetAttack(0);
  };
  EXPECT_GE(gainFrom(excited, strengthInTheNextRoom), 10);  // the buff adds 10
}

TEST(Promises, ARareWeaponDoesMoreHarmThanFiveShots) {
  constexpr int pistol = 80001, lastShot = 80056, signalGun = 80062, banner = 90015;
  constexpr int heldAllTheTime = 1000;  // frames for which he holds the trigger: more than each use below takes
  const auto harm = [](int weapon, int frames) {
    Duel duel({0, 0, 0});
    duel.Hero().SetPosition(duel.middle + TSVector{3, 0, 0});
    duel.EquipWeapon(weapon);
    const int64_t lost = duel.MeasureDamage(frames, heldAllTheTime);
    return weapon == pistol ? lost / duel.hits : lost;
  };
  const std::pair<int, int> uses[] = {{lastShot, 250}, {signalGun, 80}, {banner, 250}};  // frames of one use
  const int64_t shot = harm(pistol, 60);
  for (const auto& [weapon, frames] : uses) EXPECT_GT(harm(weapon, frames), shot * 5) << weapon;
}

// The astrolabe's bullets circle around the hero first. They mustn't get lost in walls.
TEST(Promises, MostBulletsOfTheAstrolabeHit) {
  constexpr int astrolabe = 80028;
  for (const TSVector place : {TSVector{0, 0, 3}, {3, 0, 3}, {-3, 0, -2}}) {
    Duel duel({0, 0, 0});
    duel.Hero().SetPosition(duel.middle + place);
    duel.EquipWeapon(astrolabe);
    duel.MeasureDamage(300, 6);
    EXPECT_GT(duel.hits * 5, std::ssize(duel.bullets) * 4);  // more than 80 % of them
  }
}

// The stars also wait if the hero shoots slowly. The third shot releases them, and they vanish if there is no monster.
TEST(Promises, StarsOfTheAstrolabeWaitForTheLastShot) {
  constexpr int astrolabe = 80028, star = 1010028;
  ScriptedHero life;
  for (MonsterEntity* const monster : life.run.World().GetMonsters()) monster->DisposeAll();
  life.EquipWeapon(astrolabe);
  // Fires once, and returns how many stars there are after these frames.
  const auto starsAfterShot = [&](int frames) {
    for (int frame = 0; frame < frames; ++frame) {
      const bool fires = frame == 0;
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = fires, .touchState = fires ? pressedDown : 0});
      life.SeededStep(frame);
    }
    return std::ranges::count_if(life.run.World().BulletList, [](const auto& one) { return one->IDType == star; });
  };
  EXPECT_EQ(starsAfterShot(80), 2);
  EXPECT_EQ(starsAfterShot(80), 4);
  EXPECT_EQ(starsAfterShot(80), 0);
}
