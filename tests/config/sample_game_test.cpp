// The sample game's data hang together: every table has rows, and whatever a row names exists.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <set>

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
    if constexpr (requires { table.GetAllItems().Absent(); }) { EXPECT_FALSE(table.GetAllItems().Absent()) << name; }
  };
#define TABLE(field, type, order) check(#field, tables.field);
#include "config/table_list.inc"
}

// The second of two rows with one id would never be found.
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

TEST_F(SampleGame, HasWhatTheHeroesAndMonstersNeed) {
  const DataTableMgr& data = DataTableMgr::Instance();
  const auto isBullet = [&](int id) { return bool(tables.DT_Weapon_Weapon.GetItemByID(id)); };
  for (const TCharacter_Char& figure : tables.DT_Character_Char.GetAllItems()) {
    SCOPED_TRACE(figure.iID);
    EXPECT_GE(CDTMgr::SpliteStrToFloat(figure.sActionSpeed, '|').size(), 10u);
    EXPECT_TRUE(ParseFloat(figure.sAttackRange) && ParseFloat(figure.sscoutRange) && ParseInt(figure.sBackRatio));
    for (const int skill : CDTMgr::SpliteStrToInt(figure.sSkills, '|'))
      EXPECT_TRUE(tables.DT_Skill_Skill.GetItemByID(skill));
    if (figure.iTypeID == 1) {
      const auto shield = CDTMgr::SpliteStrToInt(figure.sShieldRecovery, '|');
      ASSERT_EQ(shield.size(), 3u);
      EXPECT_GE(std::min(shield[0], shield[1]), 66) << "milliseconds: less is less than a frame";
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
  }
  for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(blade.iWeaponID) && isBullet(blade.iBulletID)) << blade.iWeaponID;
  }
  for (const TWeapon_weapon& bullet : tables.DT_Weapon_Weapon.GetAllItems()) {
    for (const auto cell : {bullet.sModelScale, bullet.sDistance, bullet.sSpeed, bullet.sRotateSpeed,
                            bullet.sRandomAngle, bullet.SAoeRange, bullet.sBackRatio}) {
      EXPECT_TRUE(ParseFloat(cell)) << bullet.iWeaponID;
    }
  }
}

TEST_F(SampleGame, HasWhatItsSkillsAndLevelsName) {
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
    for (const std::string& map : maps) EXPECT_TRUE(Assets::Bytes("Map/Cfg/eChapter/Main1/" + map)) << map;
    EXPECT_TRUE(level % 5 != 1 || !tables.DT_Stage_Level_Chapter1.GetItemByID(level)->sTheme.empty()) << level;
  }
  for (const TStage_Monster& pit : tables.DT_Stage_Monster.GetAllItems()) {
    for (const std::string& entry : CDTMgr::SpliteStrToString(pit.sMonsterlist, '|')) {
      EXPECT_TRUE(tables.DT_Character_Char.GetItemByID(CDTMgr::SpliteStrToInt(entry, ';').at(0))) << entry;
    }
  }
  for (const TEvent_Custom& event : tables.DT_Event_Custom.GetAllItems()) {  // who takes a weapon, for another one
    if (event.iNpcId != 2002) continue;
    std::vector<int> weapons{-1};
    for (const TWeapon_Remote& gun : tables.DT_Weapon_Remote.GetAllItems()) weapons.push_back(gun.iWeaponID);
    for (const TWeapon_Near& blade : tables.DT_Weapon_Near.GetAllItems()) weapons.push_back(blade.iWeaponID);
    for (const int weapon : weapons) EXPECT_TRUE(tables.DT_Npc2002Reward.GetItemByID(event.iNpcLev, weapon)) << weapon;
  }
  for (const TFormula& formula : DataTableMgr::Instance().GetAllFormula()) {
    EXPECT_TRUE(tables.DT_Item.GetItemByID(formula.iID)) << formula.iID;
  }
  for (const int sound : {10001, 10002, 10003, 20021, 20023, 20026, 20027, 20028, 20030, 20031, 20033, 20034, 20035,
                          20045, 20046, 20049, 20050})
    EXPECT_TRUE(tables.DT_Sound_Sound.GetItemByID(sound)) << sound;
  for (const int curve : {100006, 100011, 100021, 100025, 200002}) tables.DT_Curve_Curve.GetCurve(curve);
}

}  // namespace
