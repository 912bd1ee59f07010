// The tables of weapons, characters, skills, goods, the town, activities, and events in rooms.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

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

// "cache" also lets a bullet fly through entities. The flags are read by subtraction, and the data rely on what that
// makes of sums below 0 and above 63.
TEST(Bullets, ReadTheirFlagsFromTheHighestDown) {
  using Bullet = CDT_Weapon_Weapon;
  enum { cache = 1, wall = 2, entity = 4, inside = 8, more = 16, shield = 32 };
  const std::pair<int, int> cases[] = {{0, 0},      {1, cache | entity},
                                       {2, wall},   {3, cache | wall | entity},
                                       {4, entity}, {6, wall | entity},
                                       {8, inside}, {48, shield | more},
                                       {63, 63},    {64, shield | more | inside | entity | wall | cache},
                                       {-5, 0}};
  for (const auto& [value, flags] : cases) {
    TWeapon_weapon row;
    row.iSpecialAttribute = value;
    EXPECT_EQ(Bullet::bCache(row) * cache + Bullet::bThroughWall(row) * wall + Bullet::bThroughEntity(row) * entity +
                  Bullet::bThroughInsideWall(row) * inside + Bullet::bMoreHitp(row) * more +
                  Bullet::bIgnoreSheild(row) * shield,
              flags)
        << value;
  }
  TWeapon_weapon row;
  row.iBallistic = -1, row.iCreateProtectTime = 1500;
  EXPECT_TRUE(Bullet::bIgnoreSheild(row));
  EXPECT_EQ(Bullet::GetProtectTime(row), 1.5_fp);
}

TEST(Weapons, AreFoundByTheirOwnIdAndLogAMissingRow) {
  LoadConfig("[Weapon_Remote]\niID iWeaponID iAttack\n1 80001 5\n2 80001 6\n3 80002 7\n");
  ErrorLog log;
  const auto& guns = Tables().DT_Weapon_Remote;
  EXPECT_EQ(guns.GetItemByID(80001)->iAttack, 5);
  LoadConfig("[Weapon_Remote]\niID iWeaponID iAttack\n1 80001 9\n");
  EXPECT_EQ(guns.GetItemByID(80001)->iAttack, 9);
  EXPECT_FALSE(guns.GetItemByID(80002));
  EXPECT_FALSE(Tables().DT_Weapon_Near.GetItemByID(90001));
  EXPECT_THAT(log.Take(),
              ElementsAre("CDT_Weapon_Remote GetItemByID Error 80002", "CDT_Weapon_Near GetItemByID Error 90001"));
}

TEST(Effects, HaveTheirOwnPathInChina) {
  LoadConfig("[Fx_fx]\niFxID sPath sPath_cn\n1 red green\n2 red \"\"\n");
  auto& effects = Tables().DT_Fx_Fx;
  EXPECT_EQ(effects.GetFxPath(1), "red");
  Build::IsChinaVer = true;
  EXPECT_EQ(effects.GetFxPath(1), "green");
  EXPECT_EQ(effects.GetFxPath(2), "red");
  Build::IsChinaVer = false;
  EXPECT_EQ(effects.GetFxPath(3), "");
  effects.ResetFxPath(effects.GetItemByID(1), "blue");
  EXPECT_EQ(effects.GetFxPath(1), "blue");
}

TEST(Equipment, IsGroupedByQualityWithoutOverlyingRows) {
  LoadConfig("[Equip]\niID iQuality iOverlying\n7 3 0\n5 1 0\n6 3 0\n8 2 1\n");
  EXPECT_THAT(*Tables().DT_Equip.GetQuality(3), ElementsAre(7, 6));
  EXPECT_EQ(Tables().DT_Equip.GetQuality(2), nullptr);
  LoadConfig("[Equip]\niID iQuality\n5 1\n");
  EXPECT_EQ(Tables().DT_Equip.GetQuality(3), nullptr);
}

TEST(Heroes, AreListedWithoutTheFirstHeroThatWasNotChosen) {
  LoadConfig(R"([Character_Char]
iID   iTypeID  sStrengthen
1101  1        2;501;9|3|one;7|5;502
5001  0        ""
1001  1        1;7|1;8
[Character_Skin]
iID  iHeroId
31   1001
32   1001
[Character_Level]
iID  iExp
4    100
9    300
)");
  auto& heroes = Tables().DT_Character_Char;
  EXPECT_THAT(Ids(heroes.GetAllHeros()), ElementsAre(1101, 1001));
  heroes.RemovedRoleID = 1101;
  EXPECT_THAT(Ids(heroes.GetAllHeros()), ElementsAre(1001));
  heroes.RemovedRoleID = 0;

  ErrorLog log;
  EXPECT_THAT(heroes.GetAllStrengthen(1101), ElementsAre(std::pair(2, 501), std::pair(5, 502)));
  EXPECT_THAT(heroes.GetAllStrengthen(1001), ElementsAre(std::pair(1, 7)));
  EXPECT_THAT(log.Take(), ElementsAre(testing::StartsWith("3 has fewer than 2"), testing::HasSubstr("one;7"),
                                      "character 1001 has level 1 twice"));
  EXPECT_EQ(heroes.GetStrengthenID(1101, 5), 502);
  EXPECT_EQ(heroes.GetStrengthenID(1101, 3), 0);
  EXPECT_EQ(heroes.GetStrengthenID(7, 1), 0);
  EXPECT_THAT(log.Take(), ElementsAre("GetStrengthenID error :1101,level:3", "GetStrengthenID error :7,level:1"));

  EXPECT_EQ(Tables().DT_Character_Skin.GetDataByHeroID(1001)->iID, 31);
  EXPECT_EQ(Tables().DT_Character_Level.GetMaxLevel(), 2);
  EXPECT_EQ(Tables().DT_Character_Level.GetExp(9), 300);
  EXPECT_EQ(Tables().DT_Character_Level.GetExp(2), 1);  // level 2 has no row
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
  EXPECT_THAT(Tables().DT_Skill_Slotin.GetSkillsByStage(3), ElementsAre(11, 14, 99, 99));
  EXPECT_FALSE(Tables().DT_Skill_Skill.GetItemByID(1));  // skills are found by iSkillID, not by iID
  for (int id = 1000030; id < 1000038; ++id)
    EXPECT_EQ(CDT_Skill_Slotin::IsWeaponSkillID(id), id == 1000031 || id == 1000032 || id == 1000033 || id == 1000036);
}

// Values are rounded up. Those of percentages are in hundredths of a percent.
TEST(AttributeChanges, AreReadFromTheirTexts) {
  const struct {
    const char *text, *name;
    int64_t value;
    bool percent, error;
  } cases[] = {
      {"Attack + 10.2", "Attack", 11, false, false},
      {"AttackSpeed% - 5", "AttackSpeed%", -500, true, false},
      {"CritRate% + 0.1", "CritRate%", 11, true, false},  // 0.1 as a float is slightly more, and is rounded up
      {"CritRate% + 0.3", "CritRate%", 31, true, false},
      {"Attack * 5", "Attack", 0, false, false},
      {"Attack + 10 7", "Attack", 10, false, true},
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
  LoadConfig("[CommonAttrText]\niID sTID sCN_Name\n1 Attr_CritRate% Crits\n");
  EXPECT_EQ(CDT_Goods_Goods::GetGoodShowData("CritRate% - 2.5").ToString(), "Crits - 2.5%");
  EXPECT_EQ(CDT_Goods_Goods::GetGoodShowData("Attack + 0").ToString(), " - 0");
}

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
  LoadConfig("[Global]\niID sParam1\n1 30\n2 lots\n");
  EXPECT_EQ(Tables().DT_Global.Number(1), 30);
  EXPECT_EQ(Tables().DT_Global.Number(2), std::nullopt);
  EXPECT_EQ(Tables().DT_Global.Number(3), std::nullopt);
}

TEST(ChapterBoxes, OpenWhenTheirLayerIsPassed) {
  const std::string boxes = "[Box_ChapterBox]\niID iChapter iLayer sReward\n";
  LoadConfig(boxes + "1 100 1 2;7;x||3;8;9;1\n2 200 2 \"\"\n3 305 3 \"\"\n5 500 5 \"\"\n");
  auto& table = Tables().DT_Box_ChapterBox;
  EXPECT_EQ(table.GetOpenCount(99, 0), 0);   // the first box needs layer 100
  EXPECT_EQ(table.GetOpenCount(250, 1), 1);  // two boxes, of which one is open already
  EXPECT_EQ(table.GetOpenCount(600, 1), 2);  // box 4 is missing, which ends the list
  EXPECT_THAT(Ids(table.GetCurrentList()), ElementsAre(1, 2, 3));
  EXPECT_EQ(table.GetNextStage(2), 5);  // the last two digits of layer 305, which box 3 needs
  EXPECT_EQ(table.GetNextLayer(3), 0);
  EXPECT_EQ(table.GetNextLevel(2), 200);
  EXPECT_EQ(table.GetNextLevel(4), INT_MAX);
  std::vector<std::vector<int>> rewards;
  for (const auto& reward : table.GetRewards(1)) rewards.push_back({reward.type, reward.itemID, reward.count});
  EXPECT_THAT(rewards, ElementsAre(ElementsAre(3, 8, 9)));

  LoadConfig(boxes + "1 100 1 \"\"\n");
  EXPECT_THAT(Ids(table.GetCurrentList()), ElementsAre(1));
  EXPECT_EQ(table.GetOpenCount(600, 0), 1);
  LoadConfig("");  // logs that the boxes are missing now; otherwise the next test would get this error
}

TEST(Home, FindsTheNameOfACropsStageAndTheAnimalOfACreature) {
  LoadConfig(R"([FarmItem]
iID  sGrowStage  sName                    sIcon
1    1;2;4       Seed;Sprout;Young;Ripe   a;b
[PastureItem]
iID  sMonsterID
8    2001|2002
9    2001;2002
3    2003;2001
[Warehouse]
iID
1
2
[Workshop]
iID  IType  iLevel
1    7      1
2    8      2
3    7      2
)");
  ErrorLog log;
  const TFarmItem& crop = *Tables().DT_FarmItem.GetItemByID(1);
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 4), "Ripe");
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 0), "Seed");
  EXPECT_EQ(CDT_FarmItem::GetIconByState(crop, 4), "");
  EXPECT_THAT(log.Take(), IsEmpty());
  EXPECT_EQ(CDT_FarmItem::GetNameByState(crop, 3), "");
  EXPECT_THAT(log.Take(), ElementsAre("【GetNameByState 】error :3"));

  int animal = -1;
  EXPECT_TRUE(Tables().DT_PastureItem.GetIndexByAnimalID(2001, animal));
  EXPECT_EQ(animal, 9);
  EXPECT_FALSE(Tables().DT_PastureItem.GetIndexByAnimalID(2004, animal));
  EXPECT_EQ(animal, 0);
  EXPECT_EQ(Tables().DT_Warehouse.MaxLevel, 2);
  EXPECT_THAT(Ids(Tables().DT_Workshop.GetAllItems(7)), ElementsAre(1, 3));
  EXPECT_EQ(Tables().DT_Workshop.GetAllItems().size(), 3u);
  EXPECT_EQ(Tables().DT_Workshop.GetItemByID(7, 2)->iID, 3);
  EXPECT_FALSE(Tables().DT_Workshop.GetItemByID(8, 1));
}

TEST(Funds, AreReadAgainAfterALoad) {
  const std::string fund = "[Activity_GrowFund]\niID iTab iLevel sAward\n";
  LoadConfig(fund + "1 1 0 2;3;4\n2 1 10 2;3;4|5;6|5;6;7;8|7;8;9\n3 1 20 \"\"\n4 2 0 \"\"\n5 2 30 \"\"\n");
  const auto& table = Tables().DT_GrowFund;
  EXPECT_THAT(table.Tab_MinLevel, ElementsAre(std::pair(1, 20), std::pair(2, 30)));
  for (const auto& [level, tab] : {std::pair(25, 1), {30, 2}, {5, 1}}) EXPECT_EQ(table.GetTabByLevel(level), tab);
  EXPECT_THAT(table.GetAllAawrdList(10), ElementsAre(0, 10, 0));
  // Of the four awards of level 10, those without exactly three numbers are left out.
  ASSERT_EQ(table.fundAwardsDic.at(10).size(), 2u);
  const TItemInfo& award = *table.fundAwardsDic.at(10)[1];
  EXPECT_THAT((std::vector{award.iItemType, award.iItemId, award.iItemCount}), ElementsAre(7, 8, 9));
  EXPECT_EQ(table.freeAwardsDic.at(1).size(), 1u);
  EXPECT_EQ(table.GetItemByIndex(2, 1)->iID, 5);
  for (const int outside : {-1, 2}) EXPECT_FALSE(table.GetItemByIndex(2, outside));
  ErrorLog log;
  LoadConfig(fund + "1 1 40 2;many;4\n2 1 50 2;3;4\n");
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("many")));
  EXPECT_EQ(table.fundAwardsDic.size(), 2u);
  EXPECT_EQ(table.fundAwardsDic.at(50).size(), 1u) << "also after a damaged cell";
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
  RandomMgr random;
  ErrorLog log;
};

TEST_F(EventDraws, DrawARandomNumberForEachRowOfTheObject) {
  LoadConfig(R"([Event_Custom_Turn]
iID  iEventID  iMapEntityID  iRate
1    21        10703         30
2    22        10704         100
3    23        10703         30
[Event_Custom_Task]
iID  iEventID  iRate
1    31        0
2    32        100
)");
  int drawn[3] = {};
  for (uint64_t seed = 1; seed < 300; ++seed) {
    random.SetSeed(seed);
    const int first = random.Range(0, 100), second = random.Range(0, 100);
    // Each row of object 10703 has a rate of 30. The second row also wins below 60, the sum of both rates.
    const int expected = first < 30 ? 21 : second < 60 ? 23 : 0;
    Row<TEvent_Custom_Turn> row;
    const int taken = CountDraws(seed, [&] { row = Tables().DT_Event_Custom_Turn.FindItemByMapEntityID(10703); });
    EXPECT_EQ(row ? row->iEventID : 0, expected);
    EXPECT_EQ(taken, expected == 21 ? 1 : 2);
    EXPECT_EQ(log.Take().size(), expected ? 0u : 1u);
    ++drawn[expected == 21 ? 0 : expected == 23 ? 1 : 2];
  }
  for (const int times : drawn) EXPECT_GT(times, 0);
  EXPECT_EQ(CountDraws(5, [&] { EXPECT_EQ(Tables().DT_Event_Custom_Task.RandomItem()->iEventID, 32); }), 2);
  EXPECT_EQ(CountDraws(5, [&] { EXPECT_FALSE(Tables().DT_Event_Custom_Turn.FindItemByMapEntityID(7)); }), 0);
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Event_Custom_Turn FindItemByMapEntityID Error 7"));
}

TEST_F(EventDraws, GiveEachBoothAnotherPoolWhileThereAreEnough) {
  // sRate has a rate for each number of players.
  LoadConfig(R"([Event_Custom_Angel]
iID  iEventID  iPoolID  sRate
1    11        1        1;10000|2;0
2    12        2        x;1|2;5000|1;10000|
3    13        3        1;10000
)");
  auto& table = Tables().DT_Event_Custom_Angel;
  for (uint64_t seed = 1; seed < 50; ++seed) {
    random.SetSeed(seed);
    const auto& rows = table.RandOneBeanFromPool(3, 1);
    EXPECT_THAT(Ids(rows), testing::UnorderedElementsAre(1, 2, 3));
    EXPECT_EQ(table.RandOneBeanFromPool(5, 1).size(), 5u);
    EXPECT_EQ(&rows, &table.RandOneBeanFromPool(1, 1));
  }
  EXPECT_EQ(CountDraws(1, [&] { EXPECT_THAT(table.RandOneBeanFromPool(0, 1), IsEmpty()); }), 0);
  // No row has a rate for four players. So only the pools of the two booths are drawn.
  EXPECT_EQ(CountDraws(1, [&] { EXPECT_THAT(table.RandOneBeanFromPool(2, 4), IsEmpty()); }), 2);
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
    EXPECT_EQ(Tables().DT_Event_Custom_Angel.RandOneBeanFromPool(1, 1).size(), 1u);
  }
}

TEST(DemonEvents, AreChosenByHeroFromTheirPool) {
  LoadConfig(R"([Event_Custom_Demon]
iID  iEventID  iPoolID  iRate  iHeroID
1    11        4        30     1001
2    12        4        50     1002
3    13        4        70     1001
4    14        5        90     1001
)");
  std::vector<WeightData> drawn{{10, 5}};
  FilterWeightData(Tables().DT_Event_Custom_Demon.mPoolDic[4], drawn, 1001);
  std::vector<std::pair<int, int>> events;
  for (const WeightData& entry : drawn) events.emplace_back(entry.EventID, entry.Weight);
  EXPECT_THAT(events, ElementsAre(std::pair(10, 5), std::pair(11, 30), std::pair(13, 70)));
}

// A chapter without rows in the table Event_Body uses those of the last chapter before it that has some.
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
  EXPECT_EQ(found(9, 7, 1), 3);  // the only row for all heroes
  EXPECT_EQ(found(3, 5, 3), 0);  // chapter 3 has rows, for another hero
  for (const int chapter : {0, -1}) EXPECT_EQ(found(3, 5, chapter), 0);
}

TEST(RoomsAndNpcs, AreFoundByTheirKeys) {
  LoadConfig(R"([RoomRelation]
iID  iMapID  sRoomName
1    7       a
2    8       b
3    7       A
[Room_eventangelskill]
iID  iEventID
1    70
[BossDialog]
iID  iRoomID
1    5
2    6
3    5
[NPCLevel]
iID  iNPCID  iLvl
1    2       1
2    2       3
3    3       -4
4    2       2
[TaskInfo]
iID  iTaskId
1    60
2    60
[TaskDesire]
iID  iTaskId
60   1
61   60
)");
  EXPECT_THAT(Ids(Tables().DT_RoomRelation.GetMapRooms(7)), ElementsAre(1, 3));
  EXPECT_EQ(Tables().DT_RoomRelation.GetItemByRoomName("A")->iID, 3);
  EXPECT_FALSE(Tables().DT_Room_Eventangelskill.GetItemByID(1));
  EXPECT_EQ(Tables().DT_Room_Eventangelskill.GetItemByID(70)->iID, 1);
  EXPECT_THAT(Ids(*Tables().DT_BossDialog.GetDialogListByRoomID(5)), ElementsAre(1, 3));
  EXPECT_EQ(Tables().DT_BossDialog.GetDialogListByRoomID(7), nullptr);
  for (const auto& [npc, level] : {std::pair(2, 3), {3, -4}, {4, 0}})
    EXPECT_EQ(Tables().DT_NPCLevel.GetMaxLevel(npc), level);
  EXPECT_THAT(Ids(Tables().DT_TaskInfo.GetItemsByID(60)), ElementsAre(1, 2));
  EXPECT_THAT(Ids(Tables().DT_TaskDesire.GetDesireListByTaskID(60)), ElementsAre(60));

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
