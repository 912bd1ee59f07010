// Checks the data of the sample game: every table has rows, and everything that a row names exists.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "battle/level/map_mgr.h"
#include "battle/world/config_mgr.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/common_text.h"
#include "config/tables.h"
#include "config/tables/activities.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/curves.h"
#include "config/tables/effects.h"
#include "config/tables/equipment.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "config/tables/texts.h"
#include "config/tables/town.h"
#include "config/tables/weapons.h"
#include "platform/engine/assets.h"
#include "proto/enums.h"
#include "support/config.h"
#include "support/sample_game.h"

namespace {

// A test also fails if it logs an error, as the tables do for many rows that are missing or damaged.
class SampleGame : public testing::Test {
 protected:
  void SetUp() override { LoadSampleGame(); }
  void TearDown() override { EXPECT_THAT(log.Take(), testing::IsEmpty()); }
  bool IsBullet(int id) const { return bool(tables.DT_Weapon_Weapon.GetItemByID(id)); }
  ErrorLog log;
  CDTMgr& tables = CDTMgr::Instance();
};

TEST_F(SampleGame, HasRowsForEveryTable) {
  int checked = 0;
  const auto check = [&](const char* name, const auto& table) {
    if constexpr (requires { table.GetAllItems(); }) {
      EXPECT_FALSE(table.GetAllItems().IsMissing()) << name;
      ++checked;
    }
  };
#define TABLE(field, type) check(#field, tables.field);
#include "config/table_list.inc"
  EXPECT_GT(checked, 80) << "only a few tables can't list their rows";
}

// A lookup never finds the second of two rows with the same key.
TEST_F(SampleGame, HasNoKeyTwice) {
  const auto check = [](const ConfigSheet& sheet, const auto& rows) {
    if (sheet.name == "PktItem") return;  // its key is the packet, which has several rows
    std::set<int> keys;
    for (const auto& row : rows) {
      int key;  // each sheet has a number as its key
      std::memcpy(&key, reinterpret_cast<const char*>(&row) + sheet.key, sizeof key);
      EXPECT_TRUE(keys.insert(key).second) << sheet.name << " " << key;
    }
  };
#define SHEET(name) check(configSheets[sheetOf<T##name>], DataTableMgr::Instance().GetAll##name());
#include "config/sheet_list.inc"
}

// The game is in Chinese.
TEST_F(SampleGame, HasNoLatinLettersInTextsForThePlayer) {
  const std::set<std::string_view> shown{"sContent",  "sDec",       "sDes",       "sDesc",  "sName",
                                         "sRoleName", "sSkillDesc", "sSkillName", "sTitle", "sCN_Name"};
  std::set<std::string_view> found;
  const auto check = [&](const ConfigSheet& sheet, const auto& rows) {
    for (auto row : rows) {
      for (const ConfigField& field : sheet.fields) {
        if (!field.isText || !shown.contains(field.name)) continue;
        found.insert(field.name);
        const std::string_view text = TextAt(&row, field);
        EXPECT_TRUE(std::ranges::none_of(text, [](char sign) { return std::isalpha(uint8_t(sign)); }))
            << sheet.name << ": " << text;
      }
    }
  };
#define SHEET(name) check(configSheets[sheetOf<T##name>], DataTableMgr::Instance().GetAll##name());
#include "config/sheet_list.inc"
  EXPECT_EQ(found, shown) << "these columns have other names now";
}

// What a hero or a monster lacks is often only noticed when it appears: he can't move or shoot, or the game logs an
// error.
TEST_F(SampleGame, HasAllThatHeroesAndMonstersNeed) {
  const DataTableMgr& data = DataTableMgr::Instance();
  for (const TCharacter_Char& figure : tables.DT_Character_Char.GetAllItems()) {
    SCOPED_TRACE(figure.iID);
    constexpr std::size_t speeds = 10;  // of the animations. With fewer, the game logs an error
    EXPECT_GE(CDTMgr::SpliteStrToFloat(figure.sActionSpeed, '|').size(), speeds);
    EXPECT_TRUE(ParseFloat(figure.sAttackRange) && ParseFloat(figure.sscoutRange) && ParseInt(figure.sBackRatio));
    for (const int skill : CDTMgr::SpliteStrToInt(figure.sSkills, '|'))
      EXPECT_TRUE(tables.DT_Skill_Skill.GetItemByID(skill));
    const std::string body = ConfigMgr::ColliderCfgPath + std::to_string(figure.iID);
    EXPECT_TRUE(figure.iReadCollider == 0 || Assets::ReadBytes(body)) << body;
    if (figure.iTypeID == CDT_Character_Char::heroType) {
      // ms without a hit before the shield grows, ms between two steps, and points for each step
      const auto shield = CDTMgr::SpliteStrToInt(figure.sShieldRecovery, '|');
      ASSERT_EQ(shield.size(), 3u);
      EXPECT_GE(std::min(shield[0], shield[1]), 66) << "a logic frame takes 66 ms";
      EXPECT_TRUE(data.Find<TWeapon_Remote>(figure.iWeaponID) || data.Find<TWeapon_Near>(figure.iWeaponID));
      for (const auto& [level, step] : tables.DT_Character_Char.GetAllStrengthen(figure.iID)) {
        EXPECT_TRUE(tables.DT_Character_Strength.GetItemByID(step));
      }
    } else {
      EXPECT_TRUE(figure.iWeaponID == 0 || IsBullet(figure.iWeaponID)) << "a monster's weapon is a bullet, or none";
      EXPECT_TRUE(tables.DT_Soldier_Soldier.GetItemByID(figure.iID));
    }
    for (const std::string& phase : CDTMgr::SpliteStrToString(figure.STRINGBossSkill, '|')) {
      EXPECT_TRUE(tables.DT_Skill_Monster.GetSkillByID(CDTMgr::SpliteStrToInt(phase, ';').at(1)));
    }
  }
}

TEST_F(SampleGame, HasWeaponsThatEachHeroCanUse) {
  const auto check = [&](const auto& weapon, std::initializer_list<std::string_view> attackClips) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(weapon.iWeaponID));
    const bool canWalkWhileCharging = !weapon.sAnimCumulateFoward.empty() && !weapon.sAnimCumulateBack.empty();
    EXPECT_TRUE(weapon.iCumulate == 0 || canWalkWhileCharging);
    for (const auto& hero : tables.DT_Character_Char.GetAllHeros()) {
      for (const auto clip : attackClips) {
        const auto lasts = [clip](const AnimInfo& one) { return one.name == clip && one.length > 0; };
        EXPECT_TRUE(std::ranges::any_of(*ConfigMgr::Get().GetAnimatorCfg(hero->iID), lasts)) << hero->iID << clip;
      }
    }
  };
  for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) {
    SCOPED_TRACE(gun.iWeaponID);
    check(gun, {gun.sAnimAttack, gun.sAnimFowardAttack, gun.sAnimBackAttack});
    for (const int bullet : CDTMgr::SpliteStrToInt(gun.sBulletID, '|')) EXPECT_TRUE(IsBullet(bullet)) << bullet;
  }
  for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) {
    SCOPED_TRACE(blade.iWeaponID);
    check(blade, {blade.sAnimAttack});
    if (blade.iPhaseCnt > 0) check(blade, {blade.sPhase1Anim, blade.sPhaseAnim2});  // of a combo
    if (blade.iPhaseCnt > 2) check(blade, {blade.sPhaseAnim3});
    EXPECT_TRUE(IsBullet(blade.iBulletID));
  }
}

// iCritDamage is in thousandths of the damage of other hits. If it is missing, a critical hit only does 1 damage.
TEST_F(SampleGame, HasWeaponsWhoseCriticalHitsHurtMore) {
  constexpr int sameDamage = 1000;
  for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) {
    EXPECT_GT(gun.iCritDamage, sameDamage) << gun.iWeaponID;
  }
  for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) {
    EXPECT_GT(blade.iCritDamage, sameDamage) << blade.iWeaponID;
  }
}

TEST_F(SampleGame, HasNumbersInTheTextCellsOfBullets) {
  for (const TWeapon_weapon& bullet : tables.DT_Weapon_Weapon.GetAllItems()) {
    for (const auto cell : {bullet.sModelScale, bullet.sDistance, bullet.sSpeed, bullet.sBackRatio})
      EXPECT_TRUE(ParseFloat(cell)) << bullet.iWeaponID;
    for (const auto cell : {bullet.sRotateSpeed, bullet.sRandomAngle, bullet.SAoeRange})  // empty: 0
      EXPECT_TRUE(cell.empty() || ParseFloat(cell)) << bullet.iWeaponID;
  }
}

TEST_F(SampleGame, HasAllThatSkillsName) {
  for (const TSkill_skill& skill : tables.DT_Skill_Skill.GetAllItems()) {
    SCOPED_TRACE(skill.iSkillID);
    for (const int effect : CDTMgr::SpliteStrToInt(skill.sEffects, '|'))
      EXPECT_TRUE(tables.DT_Skill_Alone.GetItemByID(effect));
    for (const auto cell : {skill.sBuffs, skill.sDebuffs}) {
      for (const int buff : CDTMgr::SpliteStrToInt(cell, '|')) EXPECT_TRUE(tables.DT_Buff_Alone.GetItemByID(buff));
    }
    for (const std::string& change : CDTMgr::SpliteStrToString(skill.sAttributes, '|')) {
      EXPECT_NE(CDT_Goods_Goods::GetGoodData(change).value, 0);
    }
  }
  for (const TSkill_slotin& offer : tables.DT_Skill_Slotin.GetAllItems()) {
    EXPECT_TRUE(tables.DT_Skill_Skill.GetItemByID(offer.iSkillID)) << offer.iSkillID;
  }
}

TEST_F(SampleGame, HasTheMapsAndMonstersOfEachLevel) {
  for (int level = 1; level <= tables.DT_Stage_Level_Chapter1.Max_Level; ++level) {
    const auto row = tables.DT_Stage_Level_Chapter1.GetItemByID(level);
    const auto maps = CDTMgr::SpliteStrToString(row->sRoomIDs, '|');
    EXPECT_FALSE(maps.empty()) << level;
    for (const std::string& map : maps) EXPECT_TRUE(Assets::ReadBytes("Map/Cfg/eChapter/Main1/" + map)) << map;
    const bool choosesTheme = level % 5 == 1;  // for this level, and the four behind it
    EXPECT_TRUE(!choosesTheme || !row->sTheme.empty()) << level;
  }
  for (const TStage_Monster& pit : tables.DT_Stage_Monster.GetAllItems()) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(pit.sMonsterlist, '|')) {
      EXPECT_TRUE(tables.DT_Character_Char.GetItemByID(CDTMgr::SpliteStrToInt(entry, ';').at(0))) << entry;
    }
  }
}

// Pangda takes any weapon, and gives a reward for it, as often as the player likes. With money, that would be the best
// way to earn it.
TEST_F(SampleGame, HasARewardOtherThanMoneyForEachWeapon) {
  constexpr int noWeapon = -1, money = 1;
  std::vector<int> weapons{noWeapon};
  for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) weapons.push_back(gun.iWeaponID);
  for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) weapons.push_back(blade.iWeaponID);
  int offers = 0;  // one for each level of his favour
  for (const TEvent_Custom& offer : tables.DT_Event_Custom.GetAllItems()) {
    if (offer.iNpcId != people::pangda) continue;
    ++offers;
    for (const int weapon : weapons) EXPECT_TRUE(tables.DT_Npc2002Reward.GetItemByID(offer.iNpcLev, weapon)) << weapon;
  }
  EXPECT_GT(offers, 0);
  for (const auto& row : tables.DT_Npc2002Reward.GetAllItems()) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(row.sReward, '|')) {
      EXPECT_NE(CDTMgr::SpliteStrToInt(entry, ';').at(0), money) << row.iID;
    }
  }
}

// Otherwise a player would soon have seen everything.
TEST_F(SampleGame, HasManyDifferentMonstersInFiveRuns) {
  RandomMgr random;  // reading a map draws the monsters of its pits
  constexpr int theme = 1;
  std::set<int> monsters, bosses;
  for (uint64_t seed = 1; seed <= 5; ++seed) {
    random.SetSeed(seed);
    for (int level = 1; level <= tables.DT_Stage_Level_Chapter1.Max_Level; ++level) {
      for (const std::string& name : MapNames(tables.DT_Stage_Level_Chapter1.GetItemByID(level)->sRoomIDs)) {
        const auto map = ReadLevelMap(Assets::ReadBytes(CMapMgr::GetMapPath(name)).value(), theme, name);
        ASSERT_TRUE(map);
        for (const auto& room : map->RoomTmxInfos) {
          EXPECT_EQ(room->IsBossRoom(), room->RoomType == ERoomType::eBoss)
              << name << " " << room->RoomName << ": a room is marked as the boss's if and only if he is there";
          for (const auto& layer : room->roomLayerInfos) {
            std::ranges::copy_if(layer.RoomLayerMap, std::inserter(monsters, monsters.end()), CMapMgr::IsMonster);
            std::ranges::copy_if(layer.RoomLayerMap, std::inserter(bosses, bosses.end()), CMapMgr::IsBoss);
          }
        }
      }
    }
  }
  EXPECT_GT(monsters.size(), 30);
  EXPECT_GT(bosses.size(), 3);
}

// A piece of music in place of a sound would replace the music of the fight.
TEST_F(SampleGame, HasEachSoundThatARowNames) {
  constexpr int music = 0;  // iType
  int named = 0;
  const auto check = [&](const ConfigSheet& sheet, const auto& rows) {
    for (const ConfigField& field : sheet.fields) {
      if (field.isText || field.name.find("Sound") == std::string_view::npos) continue;
      for (auto row : rows) {
        const int sound = IntAt(&row, field);
        if (sound <= 0) continue;  // none
        const auto known = tables.DT_Sound_Sound.GetItemByID(sound);
        EXPECT_TRUE(known && known->iType != music) << sheet.name << "." << field.name << " " << sound;
        ++named;
      }
    }
  };
#define SHEET(name) check(configSheets[sheetOf<T##name>], DataTableMgr::Instance().GetAll##name());
#include "config/sheet_list.inc"
  EXPECT_GT(named, 0);
}

// Nobody can hurt the people of the town, and a bullet without a model is only there for the bullets that it makes.
TEST_F(SampleGame, HasASoundForEachHitDeathAndBullet) {
  constexpr int person = 0;  // iTypeID, also of the animals
  for (const TCharacter_Char& figure : tables.DT_Character_Char.GetAllItems()) {
    if (figure.iTypeID == person) continue;
    EXPECT_NE(figure.iBeHitSoundID, 0) << figure.iID;
    EXPECT_NE(figure.iDeadSoundID, 0) << figure.iID;
  }
  for (const TWeapon_weapon& bullet : tables.DT_Weapon_Weapon.GetAllItems()) {
    EXPECT_TRUE(bullet.iCreateSoundID != 0 || bullet.sModelID.empty()) << bullet.iWeaponID;
  }
}

TEST_F(SampleGame, HasASoundForEachSkillButtonAndAnimal) {
  const DataTableMgr& data = DataTableMgr::Instance();
  for (const TSkill_skill& skill : tables.DT_Skill_Skill.GetAllItems()) {
    EXPECT_TRUE(skill.iActive == 0 || skill.iSkillSoundID != 0) << skill.iSkillID;
  }
  std::set<int> blows{0};
  for (const TCharacter_Char& figure : tables.DT_Character_Char.GetAllItems()) blows.insert(figure.iBeHitSoundID);
  for (const TPastureItem& animal : data.GetAllPastureItem()) {
    EXPECT_FALSE(blows.contains(animal.iNearSoundId)) << animal.iID << " is silent, or sounds like a blow";
  }
}

// The buffs of all dishes, each with the icons of the dishes that give it.
std::map<int, std::set<std::string>> BuffsOfDishes() {
  constexpr int eaten = 9, eatenAfterFights = 10;  // iUseType
  std::map<int, std::set<std::string>> buffs;
  for (const TItem& item : DataTableMgr::Instance().GetAllItem()) {
    if (item.iUseType != eaten && item.iUseType != eatenAfterFights) continue;
    for (const int buff : CDTMgr::SpliteStrToInt(item.sValues, ';')) buffs[buff].insert(std::string(item.sIcon));
  }
  EXPECT_FALSE(buffs.empty());
  return buffs;
}

// With any other attribute, a dish would heal the hero in each frame.
TEST_F(SampleGame, HasDishesWithAttributesThatFoodCanChange) {
  const std::set<std::string> attributes{"HPRecover",  "MPRecover",   "AttackValue", "AttackSpeed%",
                                         "CriteRate%", "CritDamage%", "ShieldMax",   "MoveSpeed%"};
  for (const auto& [buff, icons] : BuffsOfDishes()) {
    const std::string change(tables.DT_Buff_Alone.GetItemByID(buff)->sAttributes);
    EXPECT_THAT(attributes, testing::Contains(change.substr(0, change.find(' ')))) << buff;
  }
}

// The hero has this picture above him while the effect lasts.
TEST_F(SampleGame, HasThePictureOfADishForItsBuff) {
  for (const auto& [buff, icons] : BuffsOfDishes()) {
    const std::string picture(tables.DT_Buff_Alone.GetItemByID(buff)->sShowOnHeadSprite);
    EXPECT_THAT(icons, testing::Contains(picture)) << buff;
  }
}

// The player finds each item where its tip (sOrigin) says, and can use it.
TEST_F(SampleGame, HasASourceAndAUseForEachItem) {
  const DataTableMgr& data = DataTableMgr::Instance();
  constexpr const char *workshops[] = {"道具作坊", "铁匠铺", "厨房"}, *ranch = "牧场", *runs = "副本";
  // In English: the workshop, the smithy and the kitchen; the ranch; runs. Below: the shop, tasks and the fields.
  constexpr int dung = 204, firstWildAnimal = 210001;
  std::map<std::string_view, std::set<int>> itemsFrom{{ranch, {dung}}};  // the items of each place; no row names dung
  std::set<int> wanted;                                                  // items that something is made of or fed with
  const auto addItems = [](std::string_view cell, std::set<int>& items) {  // adds the items of "2;30101;1|2;30102;1"
    for (const auto& numbers : CellEntries(cell, 1)) {
      if (numbers.size() > 1) items.insert(numbers[1]);
    }
  };
  for (const auto& sale : data.GetAllSaleItem()) {
    if (sale.iSaleType != EN_SALE_TYPE_ALL) itemsFrom["商店"].insert(sale.iItemId);  // "all" is no shop
  }
  for (const auto& formula : data.GetAllFormula()) {
    for (const auto& condition : CellEntries(formula.sMakeCondition, 2)) {
      const int kind = condition[0];  // of the condition: one of the workshops, or a person's favour
      if (kind < int(std::size(workshops))) itemsFrom[workshops[kind]].insert(formula.iID);
    }
    addItems(formula.sMakeFormula, wanted);
  }
  for (const auto& award : data.GetAllTaskAward()) itemsFrom["任务"].insert(award.iItemId);
  for (const auto& wish : data.GetAllTaskDesire()) wanted.insert(wish.iItemId);
  for (const auto& crop : data.GetAllFarmItem()) itemsFrom["农场"].insert(crop.iFruitID);
  std::set<int> caught;  // animals that the player catches in runs. He gets an item for each
  for (const auto& animal : data.GetAllPastureItem()) {
    itemsFrom[ranch].insert(animal.iFruitID);
    addItems(animal.sFeedCost, wanted);
    if (CDTMgr::SpliteStrToInt(animal.sMonsterID, ';').at(0) >= firstWildAnimal) caught.insert(animal.iID);
  }
  for (const auto& monster : data.GetAllSoldier_soldier()) {
    for (const auto drops : {monster.sDropList, monster.sDropList1}) addItems(drops, itemsFrom[runs]);
  }
  for (const auto& box : data.GetAllGoods_Goods()) {
    for (const auto drops : {box.sDropItem, box.sDropItemMid}) addItems(drops, itemsFrom[runs]);
  }
  for (const TItem& item : tables.DT_Item.GetAllItems()) {
    if (caught.contains(item.iUseItemID)) itemsFrom[runs].insert(item.iID);
    for (const auto& part : CellEntries(item.sWeaponParts, 1)) itemsFrom[runs].insert(part[0]);
  }
  for (const TItem& item : tables.DT_Item.GetAllItems()) {
    const bool isWeapon = item.iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT;
    if (!isWeapon && item.iItemType != E_SERVER_ITEM_TYPE_BASE_ITEM) continue;
    if (isWeapon && item.sOrigin.empty()) continue;  // its tip names no place
    EXPECT_TRUE(itemsFrom[item.sOrigin].contains(item.iID)) << item.sName << " is not from " << item.sOrigin;
    EXPECT_FALSE(item.sIcon.empty()) << item.sName;
    EXPECT_TRUE(isWeapon || item.iUseType != 0 || !item.sValues.empty() || wanted.contains(item.iID))
        << item.sName << " is good for nothing";
  }
}

// The window of a building shows the formulas that GetFormulas() returns for its level.
TEST_F(SampleGame, ShowsEachFormulaWhereItIsMade) {
  for (const TFormula& formula : DataTableMgr::Instance().GetAllFormula()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(formula.iID)) << formula.iID;
    const auto conditions = CellEntries(formula.sMakeCondition, 2);
    ASSERT_FALSE(conditions.empty()) << formula.iID;
    const int building = conditions[0][0], level = conditions[0][1];  // the other conditions are about favour
    const auto* const listed = CDT_Formula::Instance().GetFormulas(FormulaFactoryType(building), level);
    const bool isThere =
        listed && std::ranges::any_of(*listed, [&](const auto& row) { return row->iID == formula.iID; });
    EXPECT_TRUE(isThere) << formula.iID;
  }
}

// The player pays for each level of a person's favour, and gets another offer of this person in his runs for it.
TEST_F(SampleGame, HasAnOfferForEachLevelOfFavour) {
  const auto offers = DataTableMgr::Instance().GetAllEvent_Custom();
  for (const auto& row : DataTableMgr::Instance().GetAllNPCLevel()) {
    const auto isHis = [&](const auto& offer) { return offer.iNpcId == row.iNPCID && offer.iNpcLev == row.iLvl; };
    const bool isPaid = row.iLvl > 1;  // the first level only means that he knows the player
    EXPECT_TRUE(!isPaid || std::ranges::any_of(offers, isHis)) << row.iNPCID << " at " << row.iLvl;
  }
}

// The player pays for each star of a hero. It adds at least 2 % to the hero's attack, or to his life and shield.
TEST_F(SampleGame, HasStarsThatAddAtLeastTwoPercent) {
  for (const auto& hero : tables.DT_Character_Char.GetAllHeros()) {
    const std::map<std::string, int> bases{
        {"Attack", hero->iAttack}, {"HPMax", hero->iHP + hero->iShield}, {"ShieldMax", hero->iHP + hero->iShield}};
    for (const auto& [star, step] : tables.DT_Character_Char.GetAllStrengthen(hero->iID)) {
      const auto change =
          CDT_Goods_Goods::GetGoodData(tables.DT_Character_Strength.GetItemByID(step)->sStrengthenAttribute);
      ASSERT_TRUE(bases.contains(change.goodType)) << change.goodType;
      EXPECT_GE(change.value * 50, bases.at(change.goodType)) << hero->iID << " " << star;
    }
  }
}

// The names and numbers in a source file, without its comments.
std::vector<std::string> WordsOf(const std::filesystem::path& file) {
  std::vector<std::string> words;
  std::ifstream source(file);
  for (std::string line; std::getline(source, line);) {
    line.resize(std::min(line.size(), line.find("//")));
    std::ranges::replace_if(
        line, [](char sign) { return !std::isalnum(uint8_t(sign)) && sign != '_'; }, ' ');
    std::istringstream rest(line);
    for (std::string word; rest >> word;) words.push_back(word);
  }
  return words;
}

std::vector<std::string> SourceFiles() {  // of the program
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator("src")) {
    const std::string file = entry.path().string();
    if (file.ends_with(".cpp") || file.ends_with(".h")) files.push_back(file);
  }
  return files;
}

// The program has lines such as "constexpr int hopCurve = 100021;" and "int DropSound() const { return 20026; }".
TEST_F(SampleGame, HasAllSoundsAndCurvesThatTheProgramNames) {
  std::set<int> sounds, curves;
  for (const std::string& file : SourceFiles()) {
    std::string name;
    for (const std::string& word : WordsOf(file)) {
      const int number = ParseInt(word).value_or(0);
      const bool isKeyword = word == "const" || word == "override" || word == "return";
      if (number == 0 && !isKeyword) name = word;
      if (number > 10000 && number < 100000 && name.ends_with("Sound")) sounds.insert(number);
      if (number > 100000 && name.ends_with("Curve")) curves.insert(number);
    }
  }
  EXPECT_GT(sounds.size(), 20);
  for (const int id : sounds) EXPECT_TRUE(tables.DT_Sound_Sound.GetItemByID(id)) << id;
  EXPECT_GT(curves.size(), 3);
  for (const int id : curves) EXPECT_NO_THROW(tables.DT_Curve_Curve.GetCurve(id)) << id;
}

// The values of the enumerations in a header, by their names. C++ can't list them.
std::map<std::string, int> ReadEnumerators(const char* header) {
  std::map<std::string, int> values;
  int next = 0;
  std::string last;
  for (const std::string& word : WordsOf(header)) {
    if (const auto value = ParseInt(word)) {
      values[last] = *value;
      next = *value + 1;
    } else {
      if (word == "enum") next = -3;  // this word, the name and the type of the enumeration are counted, too
      values[last = word] = next++;
    }
  }
  return values;
}

// Without its text, the player would see an empty label or an error code.
TEST_F(SampleGame, HasAllTextsThatTheProgramShows) {
  constexpr const char *textNames = "src/config/common_text.h", *errorNames = "src/proto/enums.h";
  const auto texts = ReadEnumerators(textNames), errorCodes = ReadEnumerators(errorNames);
  ASSERT_EQ(texts.at("eText_ok"), int(ECommonText::eText_ok));
  ASSERT_EQ(errorCodes.at("E_SVR_RET_PASSWD_ERROR"), E_SVR_RET_PASSWD_ERROR);
  // Other texts are named by their numbers, which are in these thousands. In the battle, monsters have such numbers.
  const std::set<int> thousandsOfTexts{200, 800, 1700, 2200, 3000};
  for (const std::string& file : SourceFiles()) {
    if (file == textNames || file == errorNames) continue;
    const bool isServer = file.starts_with("src/app"), isBattle = file.starts_with("src/battle");
    for (const std::string& word : WordsOf(file)) {
      int id = 0;
      if (word.starts_with("eText_")) {
        id = texts.at(word);
      } else if (isServer && word.starts_with("E_SVR_RET_")) {
        id = errorCodes.at(word);  // the sample server refuses something. The text has the same number
      } else if (const int number = ParseInt(word).value_or(0); thousandsOfTexts.contains(number / 1000) && !isBattle) {
        id = number;
      }
      const bool needsIsChinaVer = id / 1000 == 1701;  // the units of large numbers; this build doesn't show them
      if (id == 0 || needsIsChinaVer) continue;
      EXPECT_FALSE(DataTableMgr::Instance().GetCommonTextById(ECommonText(id)).empty()) << word << " in " << file;
    }
  }
}

}  // namespace
