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
#include "support/config.h"

namespace {

class SampleGame : public testing::Test {
 protected:
  void SetUp() override { LoadSampleGame(); }
  void TearDown() override { EXPECT_THAT(log.Take(), testing::IsEmpty()); }
  ErrorLog log;
  CDTMgr& tables = CDTMgr::Instance();
};

TEST_F(SampleGame, HasRowsForEveryTable) {
  const auto check = [](const char* name, const auto& table) {
    if constexpr (requires { table.GetAllItems(); }) { EXPECT_FALSE(table.GetAllItems().IsMissing()) << name; }
  };
#define TABLE(field, type, order) check(#field, tables.field);
#include "config/table_list.inc"
}

// A lookup never finds the second of two rows with the same id.
TEST_F(SampleGame, HasNoIdTwice) {
  const TAllGameCfg& config = *DataTableMgr::Instance().AllGameCfg();
  const auto check = [](const ConfigSheet& sheet, const auto& rows) {
    if (sheet.name == "PktItem") return;  // its key is the packet, which has several rows
    std::set<int> keys;
    for (const auto& row : rows) {
      int key;
      std::memcpy(&key, reinterpret_cast<const char*>(&row) + sheet.key, sizeof key);
      EXPECT_TRUE(keys.insert(key).second) << sheet.name << " " << key;
    }
  };
  const auto* sheet = configSheets.data();
#define SHEET(name) check(*sheet++, config.rept##name);
#include "config/sheet_list.inc"
}

// The game is in Chinese.
TEST_F(SampleGame, HasNoLatinLettersInTextsForThePlayer) {
  const std::set<std::string_view> shown{"sContent",  "sDec",       "sDes",       "sDesc", "sName",
                                         "sRoleName", "sSkillDesc", "sSkillName", "sTitle"};
  const TAllGameCfg& config = *DataTableMgr::Instance().AllGameCfg();
  const auto check = [&](const ConfigSheet& sheet, const auto& rows) {
    for (auto row : rows) {
      for (const ConfigField& field : sheet.fields) {
        if (!field.isText || !shown.contains(field.name)) continue;
        const std::string_view text = TextAt(&row, field);
        EXPECT_TRUE(std::ranges::none_of(text, [](char sign) { return std::isalpha(uint8_t(sign)); }))
            << sheet.name << ": " << text;
      }
    }
  };
  const auto* sheet = configSheets.data();
#define SHEET(name) check(*sheet++, config.rept##name);
#include "config/sheet_list.inc"
}

TEST_F(SampleGame, HasAllThatHeroesAndMonstersNeed) {
  const DataTableMgr& data = DataTableMgr::Instance();
  constexpr int firstHero = 1001;
  const auto isBullet = [&](int id) { return bool(tables.DT_Weapon_Weapon.GetItemByID(id)); };
  for (const TCharacter_Char& figure : tables.DT_Character_Char.GetAllItems()) {
    SCOPED_TRACE(figure.iID);
    EXPECT_GE(CDTMgr::SpliteStrToFloat(figure.sActionSpeed, '|').size(), 10u);
    EXPECT_TRUE(ParseFloat(figure.sAttackRange) && ParseFloat(figure.sscoutRange) && ParseInt(figure.sBackRatio));
    for (const int skill : CDTMgr::SpliteStrToInt(figure.sSkills, '|'))
      EXPECT_TRUE(tables.DT_Skill_Skill.GetItemByID(skill));
    const std::string body = ConfigMgr::ColliderCfgPath + std::to_string(figure.iID);
    EXPECT_TRUE(figure.iReadCollider == 0 || Assets::ReadBytes(body)) << body;
    if (figure.iTypeID == 1) {
      const auto shield = CDTMgr::SpliteStrToInt(figure.sShieldRecovery, '|');
      ASSERT_EQ(shield.size(), 3u);
      EXPECT_GE(std::min(shield[0], shield[1]), 66) << "ms; a logic frame takes 66";
      EXPECT_TRUE(data.Find<TWeapon_Remote>(figure.iWeaponID) || data.Find<TWeapon_Near>(figure.iWeaponID));
      for (const auto& [level, step] : tables.DT_Character_Char.GetAllStrengthen(figure.iID)) {
        EXPECT_TRUE(tables.DT_Character_Strength.GetItemByID(step));
      }
    } else {
      EXPECT_TRUE(figure.iWeaponID == 0 || isBullet(figure.iWeaponID));  // some only bump into heroes
      EXPECT_TRUE(tables.DT_Soldier_Soldier.GetItemByID(figure.iID));
    }
    for (const std::string& phase : CDTMgr::SpliteStrToString(figure.STRINGBossSkill, '|')) {
      EXPECT_TRUE(tables.DT_Skill_Monster.GetSkillByID(CDTMgr::SpliteStrToInt(phase, ';').at(1)));
    }
  }
  for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(gun.iWeaponID)) << gun.iWeaponID;
    for (const int bullet : CDTMgr::SpliteStrToInt(gun.sBulletID, '|')) EXPECT_TRUE(isBullet(bullet)) << bullet;
    for (const auto clip : {gun.sAnimAttack, gun.sAnimFowardAttack, gun.sAnimBackAttack}) {
      const auto lasts = [clip](const AnimInfo& one) { return one.name == clip && one.length > 0; };
      EXPECT_TRUE(std::ranges::any_of(*ConfigMgr::Get().GetAnimatorCfg(firstHero), lasts)) << gun.iWeaponID;
    }
  }
  for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(blade.iWeaponID) && isBullet(blade.iBulletID)) << blade.iWeaponID;
  }
  const auto charges = [](const auto& weapon) {  // has an animation for a hero who walks while he charges
    const bool shows = !weapon.sAnimCumulateFoward.empty() && !weapon.sAnimCumulateBack.empty();
    EXPECT_TRUE(weapon.iCumulate == 0 || shows) << weapon.iWeaponID;
  };
  std::ranges::for_each(tables.DT_Weapon_Remote.GetAllItems(), charges);
  std::ranges::for_each(tables.DT_Weapon_Near.GetAllItems(), charges);
  for (const TWeapon_weapon& bullet : tables.DT_Weapon_Weapon.GetAllItems()) {
    for (const auto cell : {bullet.sModelScale, bullet.sDistance, bullet.sSpeed, bullet.sBackRatio})
      EXPECT_TRUE(ParseFloat(cell)) << bullet.iWeaponID;
    for (const auto cell : {bullet.sRotateSpeed, bullet.sRandomAngle, bullet.SAoeRange})  // empty: 0
      EXPECT_TRUE(cell.empty() || ParseFloat(cell)) << bullet.iWeaponID;
  }
}

TEST_F(SampleGame, HasAllThatSkillsAndLevelsName) {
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
  for (int level = 1; level <= tables.DT_Stage_Level_Chapter1.Max_Level; ++level) {
    const auto maps = CDTMgr::SpliteStrToString(tables.DT_Stage_Level_Chapter1.GetItemByID(level)->sRoomIDs, '|');
    EXPECT_FALSE(maps.empty()) << level;
    for (const std::string& map : maps) EXPECT_TRUE(Assets::ReadBytes("Map/Cfg/eChapter/Main1/" + map)) << map;
    EXPECT_TRUE(level % 5 != 1 || !tables.DT_Stage_Level_Chapter1.GetItemByID(level)->sTheme.empty()) << level;
  }
  for (const TStage_Monster& pit : tables.DT_Stage_Monster.GetAllItems()) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(pit.sMonsterlist, '|')) {
      EXPECT_TRUE(tables.DT_Character_Char.GetItemByID(CDTMgr::SpliteStrToInt(entry, ';').at(0))) << entry;
    }
  }
  // Person 2002 takes any weapon, and gives a reward for it.
  for (const TEvent_Custom& event : tables.DT_Event_Custom.GetAllItems()) {
    if (event.iNpcId != 2002) continue;
    std::vector<int> weapons{-1};
    for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) weapons.push_back(gun.iWeaponID);
    for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) weapons.push_back(blade.iWeaponID);
    for (const int weapon : weapons) EXPECT_TRUE(tables.DT_Npc2002Reward.GetItemByID(event.iNpcLev, weapon)) << weapon;
  }
  // Sounds and curves that the program uses by their ids.
  for (const int sound : {10001, 10002, 10003, 20021, 20023, 20026, 20027, 20028, 20030, 20031, 20033, 20034, 20035,
                          20045, 20046, 20049, 20050})
    EXPECT_TRUE(tables.DT_Sound_Sound.GetItemByID(sound)) << sound;
  for (const int curve : {100006, 100011, 100021, 100025, 200002}) tables.DT_Curve_Curve.GetCurve(curve);
}

// Otherwise a player would soon have seen everything.
TEST_F(SampleGame, HasManyDifferentMonstersInFiveRuns) {
  RandomMgr random;
  std::set<int> monsters, bosses;
  for (uint64_t seed = 1; seed <= 5; ++seed) {
    random.SetSeed(seed);
    for (int level = 1; level <= tables.DT_Stage_Level_Chapter1.Max_Level; ++level) {
      for (const std::string& name : MapNames(tables.DT_Stage_Level_Chapter1.GetItemByID(level)->sRoomIDs)) {
        const auto map = ReadLevelMap(Assets::ReadBytes(CMapMgr::GetMapPath(name)).value(), 1, name);
        ASSERT_TRUE(map);
        for (const auto& room : map->RoomTmxInfos) {
          EXPECT_EQ(room->IsBossRoom(), room->RoomType == ERoomType::eBoss) << name << " " << room->RoomName;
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
  const DataTableMgr& data = DataTableMgr::Instance();
  const auto check = [&](const ConfigSheet& sheet, const void* rows, std::size_t count) {
    for (const ConfigField& field : sheet.fields) {
      if (field.isText || field.name.find("Sound") == std::string_view::npos) continue;
      for (std::size_t row = 0; row < count; ++row) {
        int sound = 0;
        std::memcpy(&sound, static_cast<const char*>(rows) + row * sheet.size + field.offset, sizeof sound);
        const auto known = tables.DT_Sound_Sound.GetItemByID(sound);
        EXPECT_TRUE(sound <= 0 || (known && known->iType != music)) << sheet.name << "." << field.name << " " << sound;
      }
    }
  };
#define SHEET(name) check(configSheets[sheetOf<T##name>], data.GetAll##name().begin(), data.GetAll##name().size());
#include "config/sheet_list.inc"
}

// The player finds each item where its tip (sOrigin) says, and can use it.
TEST_F(SampleGame, HasASourceAndAUseForEachItem) {
  const DataTableMgr& data = DataTableMgr::Instance();
  constexpr const char *workshops[] = {"道具作坊", "铁匠铺", "厨房"}, *ranch = "牧场", *runs = "副本";
  // In English: the workshop, the smithy and the kitchen; the ranch; runs. Below: the shop, tasks and the fields.
  constexpr int dung = 204, firstOfThePastures = 210001;
  std::map<std::string_view, std::set<int>> itemsFrom{{ranch, {dung}}};  // the items of each place
  std::set<int> wanted;                                                  // items that something is made of or fed with
  const auto addItems = [](std::string_view cell, std::set<int>& items) {  // adds the items of "2;30101;1|2;30102;1"
    for (const std::string& entry : CDTMgr::SpliteStrToString(cell, '|')) {
      const auto numbers = CDTMgr::SpliteStrToInt(entry, ';');
      if (numbers.size() > 1) items.insert(numbers[1]);
    }
  };
  for (const auto& sale : data.GetAllSaleItem()) {
    if (sale.iSaleType != 0) itemsFrom["商店"].insert(sale.iItemId);
  }
  for (const auto& formula : data.GetAllFormula()) {
    itemsFrom[workshops[CDTMgr::SpliteStrToInt(formula.sMakeCondition.substr(0, 1), ';').at(0)]].insert(formula.iID);
    addItems(formula.sMakeFormula, wanted);
  }
  for (const auto& award : data.GetAllTaskAward()) itemsFrom["任务"].insert(award.iItemId);
  for (const auto& wish : data.GetAllTaskDesire()) wanted.insert(wish.iItemId);
  for (const auto& crop : data.GetAllFarmItem()) itemsFrom["农场"].insert(crop.iFruitID);
  std::set<int> caught;
  for (const auto& animal : data.GetAllPastureItem()) {
    itemsFrom[ranch].insert(animal.iFruitID);
    addItems(animal.sFeedCost, wanted);
    if (CDTMgr::SpliteStrToInt(animal.sMonsterID, ';').at(0) >= firstOfThePastures) caught.insert(animal.iID);
  }
  for (const auto& monster : data.GetAllSoldier_soldier()) {
    for (const auto drops : {monster.sDropList, monster.sDropList1}) addItems(drops, itemsFrom[runs]);
  }
  for (const auto& box : data.GetAllGoods_Goods()) {
    for (const auto drops : {box.sDropItem, box.sDropItemMid}) addItems(drops, itemsFrom[runs]);
  }
  for (const TItem& item : tables.DT_Item.GetAllItems()) {
    if (caught.contains(item.iUseItemID)) itemsFrom[runs].insert(item.iID);
    if (!item.sWeaponParts.empty()) itemsFrom[runs].insert(CDTMgr::SpliteStrToInt(item.sWeaponParts, ';').at(0));
  }
  for (const TItem& item : tables.DT_Item.GetAllItems()) {
    constexpr int thing = 2, weapon = 3;  // iItemType
    if (item.iItemType != thing && (item.iItemType != weapon || item.sOrigin.empty())) continue;
    EXPECT_TRUE(itemsFrom[item.sOrigin].contains(item.iID)) << item.sName << " is not from " << item.sOrigin;
    EXPECT_FALSE(item.sIcon.empty()) << item.sName;
    EXPECT_TRUE(item.iItemType == weapon || item.iUseType != 0 || !item.sValues.empty() || wanted.contains(item.iID))
        << item.sName << " is good for nothing";
  }
}

// The window of a building shows the formulas that GetFormulas() returns for its level.
TEST_F(SampleGame, ShowsEachFormulaWhereItIsMade) {
  for (const TFormula& formula : DataTableMgr::Instance().GetAllFormula()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(formula.iID)) << formula.iID;
    const auto shop = CDTMgr::SpliteStrToInt(CDTMgr::SpliteStrToString(formula.sMakeCondition, '|').at(0), ';');
    const auto* const listed = CDT_Formula::Instance().GetFormulas(FormulaFactoryType(shop.at(0)), shop.at(1));
    const bool isThere =
        listed && std::ranges::any_of(*listed, [&](const auto& row) { return row->iID == formula.iID; });
    EXPECT_TRUE(isThere) << formula.iID;
  }
}

// Person 2002 gives a reward for each weapon, as often as the player likes. With money, that would be the best way to
// earn it.
TEST_F(SampleGame, HasNoMoneyAmongTheRewardsForWeapons) {
  constexpr int money = 1;
  for (const auto& row : DataTableMgr::Instance().GetAllNpc2002Reward()) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(row.sReward, '|')) {
      EXPECT_NE(CDTMgr::SpliteStrToInt(entry, ';').at(0), money) << row.iID;
    }
  }
}

// The player pays for each level of a person's favour, and gets another offer of this person in his runs for it.
TEST_F(SampleGame, HasAnOfferForEachLevelOfFavour) {
  const auto offers = DataTableMgr::Instance().GetAllEvent_Custom();
  for (const auto& row : DataTableMgr::Instance().GetAllNPCLevel()) {
    const auto isHis = [&](const auto& offer) { return offer.iNpcId == row.iNPCID && offer.iNpcLev == row.iLvl; };
    EXPECT_TRUE(row.iLvl == 1 || std::ranges::any_of(offers, isHis)) << row.iNPCID << " at " << row.iLvl;
  }
}

// The player pays for each star of a hero. It adds at least 2 % to the hero's attack, or to his life and shield.
TEST_F(SampleGame, HasStarsThatAddAtLeastTwoPercent) {
  for (const TCharacter_Char& hero : tables.DT_Character_Char.GetAllItems()) {
    if (hero.iTypeID != 1) continue;
    for (const auto& [star, step] : tables.DT_Character_Char.GetAllStrengthen(hero.iID)) {
      const auto change =
          CDT_Goods_Goods::GetGoodData(tables.DT_Character_Strength.GetItemByID(step)->sStrengthenAttribute);
      const int base = change.goodType == "Attack" ? hero.iAttack : hero.iHP + hero.iShield;
      EXPECT_GE(change.value * 50, base) << hero.iID << " " << star;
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

// Without its text, the player would see an empty label or an error code.
TEST_F(SampleGame, HasAllTextsThatTheProgramShows) {
  std::map<std::string, int> numbers;  // by their names in the program
  for (const char* const file : {"src/config/common_text.h", "src/proto/enums.h"}) {
    int next = 0;
    std::string last;
    for (const std::string& word : WordsOf(file)) {
      if (const auto number = ParseInt(word)) {
        numbers[last] = *number;
        next = *number + 1;
      } else {
        if (word == "enum") next = -3;  // the name and the type of the enumeration are counted, too
        numbers[last = word] = next++;
      }
    }
  }
  ASSERT_EQ(numbers["eText_ok"], 200001);
  ASSERT_EQ(numbers["E_SVR_RET_PASSWD_ERROR"], 9);
  for (const auto& entry : std::filesystem::recursive_directory_iterator("src")) {
    const std::string file = entry.path().string();
    if (!file.ends_with(".cpp") || file.starts_with("src/battle")) continue;
    for (const std::string& word : WordsOf(file)) {
      const bool isRefusal = file.starts_with("src/app") && word.starts_with("E_SVR_RET_");
      int id = isRefusal || word.starts_with("eText_") ? numbers[word] : ParseInt(word).value_or(0);
      const int group = id / 1000;
      if (!isRefusal && group != 200 && group != 800 && group != 1700 && group != 2200 && group != 3000) continue;
      EXPECT_FALSE(DataTableMgr::Instance().GetCommonTextById(ECommonText(id)).empty()) << word << " in " << file;
    }
  }
}

}  // namespace
