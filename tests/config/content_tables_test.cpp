// The tables of weapons, characters, skills, goods, the town, activities, and events in rooms.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/activities.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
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
#include "core/config/build.h"
#include "platform/failure.h"
#include "proto/bag.h"
#include "support/config.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

CDTMgr& Tables() { return CDTMgr::Instance(); }

template <class T>
std::vector<int> Ids(const std::vector<Row<T>>& rows) {
  std::vector<int> ids;
  for (const auto& row : rows) ids.push_back(row->iID);
  return ids;
}

// iSpecialAttribute is a sum of flags. "cache" also lets a bullet fly through entities.
TEST(Bullets, ReadTheirFlagsFromTheHighestDown) {
  using Bullet = CDT_Weapon_Weapon;
  enum { cache = 1, wall = 2, entity = 4, inside = 8, moreHitp = 16, ignoresShield = 32 };
  // The flags are subtracted, the highest first. So 64 has all flags, and a number below 0 has none.
  const std::pair<int, int> cases[] = {{0, 0},      {1, cache | entity}, {2, wall},   {3, cache | wall | entity},
                                       {4, entity}, {6, wall | entity},  {8, inside}, {16, moreHitp},
                                       {63, 63},    {32, ignoresShield}, {64, 63},    {48, moreHitp | ignoresShield},
                                       {-5, 0}};
  for (const auto& [value, flags] : cases) {
    TWeapon_weapon row;
    row.iSpecialAttribute = value;
    EXPECT_EQ(Bullet::bCache(row) * cache + Bullet::bThroughWall(row) * wall + Bullet::bThroughEntity(row) * entity +
                  Bullet::bThroughInsideWall(row) * inside + Bullet::bMoreHitp(row) * moreHitp +
                  Bullet::bIgnoreSheild(row) * ignoresShield,
              flags)
        << value;
  }
  TWeapon_weapon withoutFlags;
  withoutFlags.iBallistic = -1;
  EXPECT_TRUE(Bullet::bIgnoreSheild(withoutFlags)) << "so do all bullets with a ballistic below 0";
}

TEST(Bullets, HaveTheirProtectTimeInMilliseconds) {
  TWeapon_weapon row;
  row.iCreateProtectTime = 1500;
  EXPECT_EQ(CDT_Weapon_Weapon::GetProtectTime(row), 1.5_fp);
}

TEST(Weapons, AreFoundByTheirOwnIdAndLogAMissingRow) {
  LoadConfig("[Weapon_Remote]\niID iWeaponID iAttack\n1 80001 5\n2 80001 6\n3 80002 7\n");
  ErrorLog log;
  const auto& guns = Tables().DT_Weapon_Remote;
  EXPECT_EQ(guns.GetItemByID(80001)->iAttack, 5);
  EXPECT_FALSE(guns.GetItemByID(3)) << "that is an iID";
  LoadConfig("[Weapon_Remote]\niID iWeaponID iAttack\n1 80001 9\n");
  EXPECT_EQ(guns.GetItemByID(80001)->iAttack, 9);
  EXPECT_FALSE(guns.GetItemByID(80002));
  EXPECT_FALSE(Tables().DT_Weapon_Near.GetItemByID(90001));
  EXPECT_THAT(log.Take(),
              ElementsAre("CDT_Weapon_Remote GetItemByID Error 3", "CDT_Weapon_Remote GetItemByID Error 80002",
                          "CDT_Weapon_Near GetItemByID Error 90001"));
}

TEST(Effects, HaveTheirOwnPathInChina) {
  LoadConfig("[Fx_fx]\niFxID sPath sPath_cn\n1 red green\n2 red \"\"\n");
  auto& effects = Tables().DT_Fx_Fx;
  EXPECT_EQ(effects.GetFxPath(1), "red");
  Build::IsChinaVer = true;
  EXPECT_EQ(effects.GetFxPath(1), "green");
  EXPECT_EQ(effects.GetFxPath(2), "red");
  Build::IsChinaVer = false;
  EXPECT_EQ(effects.GetFxPath(3), "") << "there is no such effect";
}

TEST(Effects, CanGetAnotherPath) {
  LoadConfig("[Fx_fx]\niFxID sPath\n1 red\n");
  auto& effects = Tables().DT_Fx_Fx;
  effects.ResetFxPath(effects.GetItemByID(1), "blue");
  EXPECT_EQ(effects.GetFxPath(1), "blue");
}

// Rows with iOverlying are in a list of their own.
TEST(Equipment, IsGroupedByQualityWithoutOverlyingRows) {
  LoadConfig("[Equip]\niID iQuality iOverlying\n7 3 0\n5 1 0\n6 3 0\n8 2 1\n");
  EXPECT_THAT(*Tables().DT_Equip.GetQuality(3), ElementsAre(7, 6));
  EXPECT_EQ(Tables().DT_Equip.GetQuality(2), nullptr);
  LoadConfig("[Equip]\niID iQuality\n5 1\n");
  EXPECT_EQ(Tables().DT_Equip.GetQuality(3), nullptr);
}

// A new player chooses one of two heroes. The list for him leaves out the other one.
TEST(Heroes, AreListedWithoutTheOneThatANewPlayerDidNotChoose) {
  LoadConfig("[Character_Char]\niID iTypeID\n1101 1\n5001 0\n1001 1\n");  // 5001 is a monster
  auto& heroes = Tables().DT_Character_Char;
  EXPECT_THAT(Ids(heroes.GetAllHeros()), ElementsAre(1101, 1001));
  heroes.RemovedRoleID = 1101;
  EXPECT_THAT(Ids(heroes.GetAllHeros()), ElementsAre(1001));
  heroes.RemovedRoleID = 0;
}

// sStrengthen "2;501" means that the hero gets row 501 of another table at level 2.
TEST(Heroes, GetOneStrengthForEachLevel) {
  LoadConfig(R"([Character_Char]
iID   sStrengthen
1101  2;501;9|3|one;7|5;502
1001  1;7|1;8
)");
  const auto& heroes = Tables().DT_Character_Char;
  ErrorLog log;
  EXPECT_THAT(heroes.GetAllStrengthen(1101), ElementsAre(std::pair(2, 501), std::pair(5, 502)));
  EXPECT_THAT(heroes.GetAllStrengthen(1001), ElementsAre(std::pair(1, 7)));
  EXPECT_THAT(log.Take(), ElementsAre(testing::StartsWith("3 has fewer than 2"), testing::HasSubstr("one;7"),
                                      "character 1001 has level 1 twice"));
  EXPECT_EQ(heroes.GetStrengthenID(1101, 5), 502);
  EXPECT_EQ(heroes.GetStrengthenID(1101, 3), 0);
  EXPECT_EQ(heroes.GetStrengthenID(7, 1), 0);
  EXPECT_THAT(log.Take(), ElementsAre("GetStrengthenID error :1101,level:3", "GetStrengthenID error :7,level:1"));
}

TEST(Heroes, HaveALevelForEachRow) {
  LoadConfig("[Character_Level]\niID iExp\n4 100\n9 300\n");
  const auto& levels = Tables().DT_Character_Level;
  EXPECT_EQ(levels.GetMaxLevel(), 2) << "the number of rows, whatever their ids are";
  EXPECT_EQ(levels.GetExp(9), 300);
  EXPECT_EQ(levels.GetExp(2), 1) << "a level without a row";
}

TEST(Heroes, HaveTheFirstOfTheirSkins) {
  LoadConfig("[Character_Skin]\niID iHeroId\n30 1101\n31 1001\n32 1001\n");
  EXPECT_EQ(Tables().DT_Character_Skin.GetDataByHeroID(1001)->iID, 31);
}

TEST(Skills, OfAStageAreListedOncePerIcon) {
  LoadConfig(R"([Skill_slotin]
iSkillID  iUnlockStage
11        3
12        3
13        2
14        3
99        3
99        3
[Skill_skill]
iID  iSkillID  iSkillIcon
1    11        5
2    12        5
3    14        6
)");
  // Skill 99 has no row in Skill_skill, and so no icon that could be the same.
  EXPECT_THAT(Tables().DT_Skill_Slotin.GetSkillsByStage(3), ElementsAre(11, 14, 99, 99));
  EXPECT_FALSE(Tables().DT_Skill_Skill.GetItemByID(1)) << "skills are found by iSkillID, not by iID";
}

TEST(Skills, OfWeaponsHaveFixedIds) {
  std::vector<int> ofWeapons;
  for (int id = 1000030; id < 1000038; ++id) {
    if (CDT_Skill_Slotin::IsWeaponSkillID(id)) ofWeapons.push_back(id);
  }
  EXPECT_THAT(ofWeapons, ElementsAre(1000031, 1000032, 1000033, 1000036));
}

// Values are rounded up, before they get their sign. Those of percentages are in hundredths of a percent.
TEST(AttributeChanges, AreReadFromTheirTexts) {
  const struct {
    const char *text, *name;
    int64_t value;
    bool percent, error;
  } cases[] = {
      {"Attack + 10.2", "Attack", 11, false, false},
      {"Attack - 10.2", "Attack", -11, false, false},
      {"AttackSpeed% - 5", "AttackSpeed%", -500, true, false},
      // 0.1 as a float is slightly more, and is rounded up. All devices have to get the same number.
      {"CritRate% + 0.1", "CritRate%", 11, true, false},
      {"CritRate% + 0.3", "CritRate%", 31, true, false},
      {"Attack * 5", "Attack", 0, false, false},     // only + and - change a value
      {"Attack + 10 7", "Attack", 10, false, true},  // the first three words still count
      {"Attack +", "", 0, false, true},
      {"Attack + ten", "", 0, false, true},
      {"", "", 0, false, true},
  };
  ErrorLog log;
  for (const auto& expected : cases) {
    const GoodData data = CDT_Goods_Goods::GetGoodData(expected.text);
    EXPECT_EQ(std::tie(data.goodType, data.value, data.percent),
              std::make_tuple(std::string(expected.name), expected.value, expected.percent))
        << expected.text;
    EXPECT_EQ(log.Take(), expected.error ? std::vector{std::string("error get goods:") + expected.text}
                                         : std::vector<std::string>())
        << expected.text;
  }
}

TEST(AttributeChanges, AreShownWithTheNameOfTheAttribute) {
  LoadConfig("[CommonAttrText]\niID sTID sCN_Name\n1 Attr_CritRate% Crits\n");
  EXPECT_EQ(CDT_Goods_Goods::GetGoodShowData("CritRate% - 2.5").ToString(), "Crits - 2.5%");
  // The data have no name for this attribute, and 0 has a minus.
  EXPECT_EQ(CDT_Goods_Goods::GetGoodShowData("Attack + 0").ToString(), " - 0");
}

// An item in a cell has a kind, an id and a count. More numbers are ignored.
TEST(Cells, SkipDamagedEntriesAndLogThemOnce) {
  ErrorLog log;
  for (int read = 0; read < 2; ++read) {
    std::vector<int> ids;
    for (const auto& [kind, id, count] : CellItems("1;2;50|2;many;3|2;30202;10;7||2;30203|")) ids.push_back(id);
    EXPECT_THAT(ids, ElementsAre(2, 30202));
    EXPECT_THAT(CellItems(""), IsEmpty());
  }
  EXPECT_THAT(log.Take(),
              ElementsAre("many is no whole number in the cell 2;many;3",
                          "2;30203 has fewer than 3 numbers in the cell 1;2;50|2;many;3|2;30202;10;7||2;30203|"));
}

TEST(Cells, OfConstantsHaveNoNumberIfTheyAreMissingOrDamaged) {
  LoadConfig("[Global]\niID sParam1\n1 30\n2 lots\n");
  ErrorLog log;
  EXPECT_EQ(Tables().DT_Global.Number(1), 30);
  EXPECT_EQ(Tables().DT_Global.Number(3), std::nullopt);
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_EQ(Tables().DT_Global.Number(2), std::nullopt);
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("lots")));
}

// A box can be opened from a layer of the runs on. The column of this layer is called iChapter.
TEST(ChapterBoxes, OpenAtTheirLayer) {
  const std::string boxes = "[Box_ChapterBox]\niID iChapter\n";
  LoadConfig(boxes + "1 100\n2 200\n3 305\n5 500\n");  // box 4 is missing, which ends the list
  auto& table = Tables().DT_Box_ChapterBox;
  const std::pair<int, int> openAtLayer[] = {{99, 0}, {100, 1}, {199, 1}, {200, 2}, {304, 2}, {305, 3}, {600, 3}};
  for (const auto& [layer, count] : openAtLayer) EXPECT_EQ(table.GetOpenCount(layer, /*openedcount=*/0), count);
  EXPECT_EQ(table.GetOpenCount(250, /*openedcount=*/1), 1);
  EXPECT_THAT(Ids(table.GetCurrentList()), ElementsAre(1, 2, 3));

  LoadConfig(boxes + "1 100\n");
  EXPECT_THAT(Ids(table.GetCurrentList()), ElementsAre(1));
  EXPECT_EQ(table.GetOpenCount(600, /*openedcount=*/0), 1);
  LoadConfig("");  // makes the table forget its boxes. Otherwise the next test that loads data would log an error
}

TEST(ChapterBoxes, TellWhatTheyNeedAndContain) {
  LoadConfig("[Box_ChapterBox]\niID iChapter iLayer sReward\n1 100 1 2;7;x||3;8;9;1\n2 200 2 \"\"\n3 305 4 \"\"\n");
  const auto& table = Tables().DT_Box_ChapterBox;
  // Despite their names, GetNextLevel() is about the box itself, and the other two about the next one.
  EXPECT_EQ(table.GetNextLevel(2), 200);
  EXPECT_EQ(table.GetNextLevel(4), INT_MAX) << "no such box";
  EXPECT_EQ(table.GetNextStage(2), 5) << "the last two digits of layer 305";
  EXPECT_EQ(table.GetNextLayer(2), 4) << "iLayer";
  EXPECT_EQ(table.GetNextLayer(3), 0) << "there is no next box";
  std::vector<std::vector<int>> rewards;
  for (const auto& reward : table.GetRewards(1)) rewards.push_back({reward.type, reward.itemID, reward.count});
  EXPECT_THAT(rewards, ElementsAre(ElementsAre(3, 8, 9))) << "the entry with an x is damaged";
}

TEST(Home, NamesTheStagesOfACrop) {
  // The names are for the seed (state 0), and then for the states of sGrowStage.
  LoadConfig("[FarmItem]\niID sGrowStage sName sIcon\n1 1;2;4 Seed;Sprout;Young;Ripe a;b\n");
  const TFarmItem& crop = *Tables().DT_FarmItem.GetItemByID(1);
  ErrorLog log;
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 4), "Ripe");
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 0), "Seed");
  EXPECT_EQ(CDT_FarmItem::GetIconByState(crop, 1), "b");
  EXPECT_EQ(CDT_FarmItem::GetIconByState(crop, 4), "") << "there are only two icons";
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 3), "") << "an unknown state";
  EXPECT_THAT(log.Take(), ElementsAre("【GetNameByState 】error :3"));
}

TEST(Home, FindsTheFirstAnimalOfTheRanchToWhichACreatureBelongs) {
  // The list of animal 8 is damaged, since it has a wrong separator.
  LoadConfig("[PastureItem]\niID sMonsterID\n8 2001|2002\n5 2002;2001\n3 2001\n9 2001;2003\n");
  int animal = -1;
  EXPECT_TRUE(Tables().DT_PastureItem.GetIndexByAnimalID(2001, animal));
  EXPECT_EQ(animal, 5);
  EXPECT_FALSE(Tables().DT_PastureItem.GetIndexByAnimalID(2004, animal));
  EXPECT_EQ(animal, 0);
}

TEST(Home, FindsWorkshopsByTypeAndLevel) {
  LoadConfig("[Workshop]\niID IType iLevel\n1 7 1\n2 8 2\n3 7 2\n[Warehouse]\niID\n1\n5\n");
  const auto& workshops = Tables().DT_Workshop;
  EXPECT_THAT(Ids(workshops.GetAllItems(7)), ElementsAre(1, 3));
  EXPECT_EQ(workshops.GetAllItems().size(), 3u);
  EXPECT_EQ(workshops.GetItemByID(/*type=*/7, /*level=*/2)->iID, 3);
  EXPECT_FALSE(workshops.GetItemByID(/*type=*/8, /*level=*/1));
  EXPECT_EQ(Tables().DT_Warehouse.MaxLevel, 2) << "a level for each row, whatever their ids are";
}

// A fund gives awards for levels that the player reaches. It has tabs, each with some levels. Level 0 stands for the
// free awards of a tab.
const std::string fund = "[Activity_GrowFund]\niID iTab iLevel sAward\n";

TEST(Funds, HaveTabsWithLevels) {
  LoadConfig(fund + "1 1 0 2;3;4\n2 1 10 \"\"\n3 1 20 \"\"\n4 2 0 \"\"\n5 2 30 \"\"\n");
  const auto& table = Tables().DT_GrowFund;
  EXPECT_THAT(table.Tab_MinLevel, ElementsAre(std::pair(1, 20), std::pair(2, 30))) << "the highest, despite its name";
  // A tab begins when the player reaches its first level.
  for (const auto& [level, tab] : {std::pair(5, 1), {25, 1}, {30, 2}}) EXPECT_EQ(table.GetTabByLevel(level), tab);
  EXPECT_THAT(table.GetAllAawrdList(10), ElementsAre(0, 10, 0)) << "the levels of all rows up to level 10";
  EXPECT_EQ(table.freeAwardsDic.at(1).size(), 1u);
  EXPECT_EQ(table.GetItemByIndex(/*tab=*/2, /*index=*/1)->iID, 5);
  for (const int outside : {-1, 2}) EXPECT_FALSE(table.GetItemByIndex(2, outside));
}

TEST(Funds, ReadTheirAwardsAgainAfterALoad) {
  LoadConfig(fund + "2 1 10 2;3;4|5;6|5;6;7;8|7;8;9\n");  // an award has exactly three numbers
  const auto& awards = Tables().DT_GrowFund.fundAwardsDic;
  ASSERT_EQ(awards.at(10).size(), 2u);
  const TItemInfo& award = *awards.at(10)[1];
  EXPECT_THAT((std::vector{award.iItemType, award.iItemId, award.iItemCount}), ElementsAre(7, 8, 9));
  ErrorLog log;
  LoadConfig(fund + "1 1 40 2;many;4\n2 1 50 2;3;4\n");
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("many")));
  EXPECT_EQ(awards.size(), 2u);
  EXPECT_EQ(awards.at(50).size(), 1u) << "also after a damaged cell";
}

// Checks which rows a table draws, and how many random draws it needs. Both have to be the same on all devices.
class EventDraws : public testing::Test {
 protected:
  template <class Draw>
  int CountDraws(uint64_t seed, Draw draw) {  // the random draws that draw() makes
    random.SetSeed(seed);
    draw();
    const uint64_t after = random.Seed();
    random.SetSeed(seed);
    int count = 0;
    for (; random.Seed() != after && count < 1000; ++count) random.Next();
    return count;
  }
  RandomMgr random;  // replaces the one from which the tables draw
  ErrorLog log;
};

// There always has to be an event. So the rates needn't be 100 in all.
TEST_F(EventDraws, ChooseARowOfTheObjectByItsShareOfAllRates) {
  LoadConfig(R"([Event_Custom_Turn]
iID  iEventID  iMapEntityID  iRate
1    21        10703         30
2    22        10704         100
3    23        10703         10
4    24        10703         0
[Event_Custom_Task]
iID  iEventID  iRate
1    31        0
2    32        100
)");
  for (uint64_t seed = 1; seed < 100; ++seed) {
    random.SetSeed(seed);
    const int roll = random.Range(0, 30 + 10);
    Row<TEvent_Custom_Turn> row;
    EXPECT_EQ(CountDraws(seed, [&] { row = Tables().DT_Event_Custom_Turn.FindItemByMapEntityID(10703); }), 1);
    EXPECT_EQ(row->iEventID, roll < 30 ? 21 : 23);
  }
  EXPECT_EQ(CountDraws(5, [&] { EXPECT_EQ(Tables().DT_Event_Custom_Task.RandomItem()->iEventID, 32); }), 1);
  EXPECT_EQ(CountDraws(5, [&] { EXPECT_FALSE(Tables().DT_Event_Custom_Turn.FindItemByMapEntityID(7)); }), 0);
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Event_Custom_Turn FindItemByMapEntityID Error 7"));
}

// A trader has some booths, and each sells one thing of a pool.
TEST_F(EventDraws, GiveEachBoothAnotherPoolWhileThereAreEnough) {
  // "1;10000|2;0" means 100 % for one player, and never for two.
  LoadConfig(R"([Event_Custom_Angel]
iID  iPoolID  sRate
1    1        1;10000|2;0
2    2        x;1|2;10000|1;10000|
3    3        1;10000
)");
  const auto draw = [](int booths, int players) {
    return Ids(Tables().DT_Event_Custom_Angel.RandOneBeanFromPool(booths, players));
  };
  std::set<int> thingsForTwo;
  for (uint64_t seed = 1; seed < 50; ++seed) {
    random.SetSeed(seed);
    EXPECT_THAT(draw(3, 1), testing::UnorderedElementsAre(1, 2, 3));
    const auto things = draw(5, 1);
    EXPECT_EQ(things.size(), 5u);
    EXPECT_THAT(std::set(things.begin(), things.begin() + 3), ElementsAre(1, 2, 3));
    for (const int thing : draw(3, 2)) thingsForTwo.insert(thing);
  }
  EXPECT_THAT(thingsForTwo, ElementsAre(2));
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("x is no whole number")));
  EXPECT_EQ(CountDraws(1, [&] { EXPECT_THAT(draw(0, 1), IsEmpty()); }), 0);
  // Each booth has a draw for its pool, and one for its thing. But no row has a rate for four players.
  EXPECT_EQ(CountDraws(1, [&] { EXPECT_THAT(draw(2, 4), IsEmpty()); }), 4);
}

TEST_F(EventDraws, GiveEachThingOfAPoolTheChanceOfItsRate) {
  LoadConfig(R"([Event_Custom_Angel]
iID  iPoolID  sRate
1    1        1;2500
2    1        1;2500
3    1        1;4000
)");
  for (uint64_t seed = 1; seed < 100; ++seed) {
    random.SetSeed(seed);
    const int roll = random.Range(0, 10000);
    random.SetSeed(seed);  // a single pool needs no draw
    const auto things = Ids(Tables().DT_Event_Custom_Angel.RandOneBeanFromPool(/*boothNum=*/1, /*teamNum=*/1));
    const int thing = things.empty() ? 0 : things[0];
    EXPECT_EQ(thing, roll < 2500 ? 1 : roll < 5000 ? 2 : roll < 9000 ? 3 : 0) << roll;
  }
}

TEST_F(EventDraws, DrawOnlyPoolsThatTheTableHas) {
  LoadConfig(R"([Event_Custom_Angel]
iID  iPoolID  sRate
1    9        1;10000
2    4        1;10000
3    0        1;10000
)");
  for (uint64_t seed = 1; seed < 20; ++seed) {
    random.SetSeed(seed);
    EXPECT_THAT(Ids(Tables().DT_Event_Custom_Angel.RandOneBeanFromPool(2, 1)), testing::UnorderedElementsAre(1, 2));
  }
}

// Each draw changes the list that the last one has returned. A caller has to copy the things that it wants to keep.
TEST_F(EventDraws, ReuseTheListOfTheBooths) {
  LoadConfig("[Event_Custom_Angel]\niID iPoolID sRate\n1 1 1;10000\n");
  auto& table = Tables().DT_Event_Custom_Angel;
  const auto& things = table.RandOneBeanFromPool(2, 1);
  EXPECT_EQ(&things, &table.RandOneBeanFromPool(1, 1));
  EXPECT_EQ(things.size(), 1u);
}

// Two devices with the same data have to draw the same, even if one of them had other data before.
TEST_F(EventDraws, IgnoreThePoolsOfTheDataBefore) {
  LoadConfig(R"([Event_Custom_Angel]
iID  iPoolID  sRate
1    1        1;10000
2    9        1;10000
)");
  LoadConfig(R"([Event_Custom_Angel]
iID  iPoolID  sRate
1    1        1;10000
)");
  for (uint64_t seed = 1; seed < 20; ++seed) {
    random.SetSeed(seed);
    EXPECT_THAT(Ids(Tables().DT_Event_Custom_Angel.RandOneBeanFromPool(1, 1)), ElementsAre(1));
  }
}

TEST(DemonEvents, OfAHeroAreAddedToTheCandidates) {
  LoadConfig(R"([Event_Custom_Demon]
iID  iEventID  iPoolID  iRate  iHeroID
1    11        4        30     1001
2    12        4        50     1002
3    13        4        70     1001
4    14        5        90     1001
)");
  std::vector<WeightData> candidates{{.EventID = 10, .Weight = 5}};
  FilterWeightData(Tables().DT_Event_Custom_Demon.mPoolDic[4], candidates, 1001);
  std::vector<std::pair<int, int>> events;
  for (const WeightData& entry : candidates) events.emplace_back(entry.EventID, entry.Weight);
  EXPECT_THAT(events, ElementsAre(std::pair(10, 5), std::pair(11, 30), std::pair(13, 70)));
}

// A chapter without rows in the table Event_Body uses those of the last chapter before it that has some.
// iHeroID 0 is for all heroes. Of several rows for a hero, the one of his level counts, or else the highest one.
TEST(BodyEvents, ComeFromTheLastChapterThatHasAny) {
  LoadConfig(R"([Event_Body]
iID  iChapter  iHeroID  iLevel
1    1         5        2
2    1         5        4
3    1         0        3
4    1         5        4
5    3         6        1
)");
  const auto found = [](int level, int hero, int chapter) {
    const auto row = Tables().DT_Event_Body.GetCfgByLevelAndHeroID(level, hero, chapter);
    return row ? row->iID : 0;
  };
  EXPECT_EQ(found(3, 5, 2), 3);  // chapter 2 has no rows, so those of chapter 1 count
  EXPECT_EQ(found(9, 5, 2), 2);  // no row has level 9: the first one with the highest level
  EXPECT_EQ(found(1, 5, 2), 2);  // the same for a level below all rows
  EXPECT_EQ(found(9, 7, 1), 3);  // the only row for all heroes
  EXPECT_EQ(found(3, 5, 3), 0);  // chapter 3 has rows, for another hero
  for (const int chapter : {0, -1}) EXPECT_EQ(found(3, 5, chapter), 0);
}

TEST(Rooms, AreFoundByMapAndByName) {
  LoadConfig("[RoomRelation]\niID iMapID sRoomName\n1 7 a\n2 8 b\n3 7 A\n[Room_eventangelskill]\niID iEventID\n1 70\n");
  EXPECT_THAT(Ids(Tables().DT_RoomRelation.GetMapRooms(7)), ElementsAre(1, 3));
  EXPECT_EQ(Tables().DT_RoomRelation.GetItemByRoomName("A")->iID, 3);
  EXPECT_FALSE(Tables().DT_Room_Eventangelskill.GetItemByID(1));
  EXPECT_EQ(Tables().DT_Room_Eventangelskill.GetItemByID(70)->iID, 1) << "found by iEventID";
}

TEST(Rooms, HaveDialogsOfBosses) {
  LoadConfig("[BossDialog]\niID iRoomID\n1 5\n2 6\n3 5\n");
  EXPECT_THAT(Ids(*Tables().DT_BossDialog.GetDialogListByRoomID(5)), ElementsAre(1, 3));
  EXPECT_EQ(Tables().DT_BossDialog.GetDialogListByRoomID(7), nullptr) << "nobody speaks there";
}

TEST(Npcs, HaveAHighestLevelOfFavour) {
  LoadConfig("[NPCLevel]\niID iNPCID iLvl\n1 2 1\n2 2 3\n3 2 2\n4 3 -4\n");
  // The highest level may be below 0. Person 4 has no rows.
  for (const auto& [npc, level] : {std::pair(2, 3), {3, -4}, {4, 0}}) {
    EXPECT_EQ(Tables().DT_NPCLevel.GetMaxLevel(npc), level);
  }
}

TEST(Tasks, HaveSeveralRowsForATaskAndADesireByItsOwnId) {
  LoadConfig("[TaskInfo]\niID iTaskId\n1 60\n2 60\n[TaskDesire]\niID iTaskId\n60 1\n61 60\n");
  EXPECT_THAT(Ids(Tables().DT_TaskInfo.GetItemsByID(60)), ElementsAre(1, 2));
  // Despite its name, this function compares the iID of the desires.
  EXPECT_THAT(Ids(Tables().DT_TaskDesire.GetDesireListByTaskID(60)), ElementsAre(60));
}

TEST(TownTables, LogAMissingSheetIfTheyHaveATextForIt) {
  LoadConfig("");
  ErrorLog log;
  EXPECT_FALSE(Tables().DT_NPCLevel.GetItemByNpcIDAndLv(2, 3));
  EXPECT_FALSE(Tables().DT_RoomRelation.GetItemByRoomName("a"));
  EXPECT_FALSE(Tables().DT_Event_Custom.GetItemByID(2001, 3));
  EXPECT_FALSE(Tables().DT_TaskDesire.GetDesire(60));
  EXPECT_FALSE(Tables().DT_NPC2005.GetDataByLevel(1));
  EXPECT_FALSE(Tables().DT_SaleItem.GetDataById(1));
  EXPECT_TRUE(Tables().DT_AchiType.GetAllBy().IsMissing());
  EXPECT_THAT(log.Take(), ElementsAre("CDT_NPCLevel GetItemByID Error  npcID  = 2 / lv = 3",
                                      "CDT_Relation GetItemByRoomName Error a",
                                      "CDT_Event_Custom GetItemByID Error 2001", "CDT_AchiType GetAllBy Error "));
}

}  // namespace
