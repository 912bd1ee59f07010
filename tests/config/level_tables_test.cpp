// The tables of constants, curves, formulas, chapters, spawn pits and modes.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/curves.h"
#include "config/tables/levels.h"
#include "config/tables/town.h"
#include "platform/failure.h"
#include "support/config.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

CDTMgr& Tables() { return CDTMgr::Instance(); }

TEST(Tables, SplitCells) {
  EXPECT_THAT(CDTMgr::SpliteStrToString("a;;b", ';'), ElementsAre("a", "", "b"));
  EXPECT_THAT(CDTMgr::SpliteStrToString("", ';'), IsEmpty());
  EXPECT_THAT(CDTMgr::SpliteStrToInt("12| -7 ", '|'), ElementsAre(12, -7));
  EXPECT_THAT(CDTMgr::SpliteStrToFloat("0.1|", '|'), ElementsAre(0.1_fpf, FP(0))) << "only here, an empty value is 0";
  for (const char* cell : {"12|", "x", "3000000000", "1.5"})
    EXPECT_THROW(CDTMgr::SpliteStrToInt(cell, '|'), Failure) << cell;
  EXPECT_THROW(CDTMgr::SpliteStrToFloat("1|2x", '|'), Failure);
}

TEST(Tables, HaveTheConstantsOfTheGame) {
  // Row 60 is GetDemonMin, 61 GetDemonPerHit, and 130 GetEquipDropMaxRate. The one of GetTrapHitBase is missing.
  LoadConfig("[Config_config]\niID sValue\n60 12\n60 13\n61 \"\"\n130 0.5\n");
  EXPECT_EQ(CDT_Config_Config::GetDemonMin(), 12);
  EXPECT_EQ(CDT_Config_Config::GetEquipDropMaxRate(), 0.5f);
  EXPECT_THROW(CDT_Config_Config::GetDemonPerHit(), Failure) << "its value is no number";
  EXPECT_EQ(CDT_Config_Config::GetTrapHitBase(), 0);
}

TEST(Tables, LogAMissingSheetButNotAMissingRow) {
  const auto findMissingRows = [] {
    EXPECT_FALSE(Tables().DT_Global.GetItemByID(7));
    EXPECT_FALSE(Tables().DT_Stage_Level_Chapter1.GetItemByID(7));
    EXPECT_FALSE(Tables().DT_Attribute.GetItemByID(7));
    EXPECT_FALSE(Tables().DT_Stage_Multi_Mode_Level.GetItemByID("M001"));
    EXPECT_EQ(Tables().DT_Attribute.GetAttrIDByName("Attack"), 0);  // never logs anything
  };
  LoadConfig(R"([Global]
iID
1
[Stage_Level_chapter1]
iID  sStandardDefence
1    1
[Attribute]
iID
1
[Stage_Multi_Mode_Level]
sRoomID
N001
)");
  ErrorLog log;
  findMissingRows();
  EXPECT_THAT(log.Take(), IsEmpty());
  LoadConfig("");
  findMissingRows();
  EXPECT_THAT(log.Take(), ElementsAre("CDT_Global GetItemByID Error 7", "TStage_Level_chapter1 GetItemByID Error 7",
                                      "CDT_Attibute GetItemByID Error  iID  = 7",
                                      "CDT_Stage_Multi_Mode_Level GetItemByID Error M001"));
  EXPECT_THROW((void)Tables().DT_Global.GetItemByID(7)->sParam1, MissingObject) << "instead of a crash";
}

// An attribute with two weights and a level without a defence are mistakes of the data. The table of skills is reset
// after the two tables that fail because of them.
TEST(Tables, AreResetEvenIfAnotherTableFails) {
  ErrorLog log;
  LoadConfig(R"([Character_Fighting]
sAttribute  sWeight
Attack      1
Attack      2
[Stage_Level_chapter1]
iID  sStandardDefence
1    ""
[Multi_Mode_DropSkill]
iCharID  iRandomPool
7        1
7        3
7        2
8        0
)");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("CDT_Character_Fighting"), HasSubstr("CDT_Stage_Level_ChapterMgr")));
  EXPECT_THAT(Tables().DT_Multi_Mode_DropSkill._hero_RandomPoolMax, ElementsAre(std::pair(7, 3), std::pair(8, 0)));
}

// A curve has keys such as "0.5;1;0": the time, the value and the slope. Battles keep references to curves, so the
// table never frees one.
TEST(Curves, AreReadAgainAfterALoadAndOldOnesStayValid) {
  LoadConfig("[Curve_curve]\niID sValues\n900001 0;0;0|0.5;1;0|1;0;0\n");
  const CurveGroup& curve = Tables().DT_Curve_Curve.GetCurve(900001);
  EXPECT_EQ(curve.SampleFP(0.25_fp), 0.5_fp);
  LoadConfig("[Curve_curve]\niID sValues\n900001 0;3;0\n900008 0;1;0\n");
  EXPECT_EQ(Tables().DT_Curve_Curve.GetCurve(900001).SampleFP(0), 3);
  EXPECT_EQ(curve.SampleFP(0.25_fp), 0.5_fp);
  EXPECT_EQ(Tables().DT_Curve_Curve.GetCurve(900008).SampleFP(1), 1);
}

TEST(Curves, ThrowIfTheyAreMissingOrDamaged) {
  LoadConfig("[Curve_curve]\niID sValues\n900005 0;0\n900006 0;;1\n");
  for (const int id : {900005, 900006, 900007}) EXPECT_THROW(Tables().DT_Curve_Curve.GetCurve(id), Failure) << id;
}

// The id tells where a formula belongs: 5000 to 5999 to the kitchen, other ids below 40000 to the workshop, and 80000
// to 99999 to the smithy, which makes weapons. A condition "2;1" means that level 1 of the kitchen offers it (0
// workshop, 1 weapons, 2 kitchen). Both have to fit.
TEST(Formulas, AreSortedByTheirIdsAndOfferedByTheirConditions) {
  ErrorLog log;
  LoadConfig(R"([Formula]
iID    sMakeCondition
5500   2;1;
39998  1;3
39999  0;1;9|x;1|0;2
85000  1;3|1;3
45000  1;3
)");
  CDT_Formula& formulas = CDT_Formula::Instance();
  EXPECT_THAT(log.Take(), ElementsAre("[CDT_Formula] 配方配置读取错误 无法找到类型 id:45000")) << "of no known kind";
  const auto ids = [&](FormulaFactoryType kind, int level) {
    std::vector<int> found;
    for (const auto& row : *formulas.GetFormulas(kind, level)) found.push_back(row->iID);
    return found;
  };
  EXPECT_THAT(ids(FormulaFactoryType::Weapon, 3), ElementsAre(85000, 85000)) << "once for each condition";
  for (const int level : {1, 2}) EXPECT_THAT(ids(FormulaFactoryType::WorkShop, level), ElementsAre(39999));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("x is no whole number")));
  EXPECT_THAT(ids(FormulaFactoryType::Kitchen, 1), ElementsAre(5500));
  EXPECT_THAT(ids(FormulaFactoryType::Kitchen, 2), IsEmpty());
  EXPECT_EQ(formulas.GetItemByID(45000)->sMakeCondition, "1;3");
  EXPECT_EQ(formulas.GetFormulas(FormulaFactoryType::Max, 1), nullptr) << "no building";
  EXPECT_THAT(log.Take(), ElementsAre("[CDT_Formula] 配方配置读取错误 类型对应的List未初始化 type:Max"));
  LoadConfig("[Formula]\niID sMakeCondition\n5501 2;1\n");  // as an update does
  EXPECT_THAT(ids(FormulaFactoryType::Kitchen, 1), ElementsAre(5501));
}

// Chapters and levels are numbered by their place in the data, whatever their ids are. So if the sheet of chapter 2 is
// missing, chapter 3 takes its place.
constexpr const char* twoChapters = R"([Stage_Level_chapter1]
iID  sStandardDefence  sRoomIDs     sRoomIDs1  sAttributes  iGoldAdd  iFirstGoldAdd  iExpAdd  iFirstExpAdd
5    " 42 "            "a b| c||d"  "e f"      x|y          3         4              5        6
3    -7                g            ""         ""           0         0              0        0
[Stage_Level_chapter3]
iID  sStandardDefence
1    1
)";

TEST(Chapters, AreNumberedByPlace) {
  LoadConfig(twoChapters);
  const auto& chapters = Tables().DT_Stage_Level_ChapterMgr;
  EXPECT_EQ(Tables().DT_Stage_Level_Chapter1.Max_Level, 2);
  EXPECT_EQ(chapters.GetStageLevel_MaxLevel(0), 0);
  EXPECT_EQ(chapters.GetStageLevel_MaxLevel(1), 2);
  EXPECT_EQ(chapters.GetStageLevel(2).Stage, 3);
  EXPECT_THROW(chapters.GetStageLevel(3), Failure);
}

TEST(Chapters, HaveLevelsWithDefaultsForThoseThatDontExist) {
  LoadConfig(twoChapters);
  const auto& chapters = Tables().DT_Stage_Level_ChapterMgr;
  const auto numbersOf = [&](int level) {
    return std::vector<int64_t>{chapters.GetStageLevel_Defence(1, level), chapters.GetStageLevel_GoldAdd(1, level),
                                chapters.GetStageLevel_GoldAddFirst(1, level), chapters.GetStageLevel_ExpAdd(1, level),
                                chapters.GetStageLevel_ExpFirst(1, level)};
  };
  EXPECT_THAT(numbersOf(1), ElementsAre(42, 3, 4, 5, 6));
  EXPECT_THAT(numbersOf(2), ElementsAre(-7, 0, 0, 0, 0));
  EXPECT_THAT(chapters.GetStageLevel_Attributes(1, 1), ElementsAre("x", "y"));
  constexpr int otherRooms = 0, usualRooms = 1;  // other rooms: those of sRoomIDs1, if the level has some
  EXPECT_THAT(chapters.GetStageLevel_RoomIds(1, 1, usualRooms), ElementsAre("ab", "c", "", "d"));
  EXPECT_THAT(chapters.GetStageLevel_RoomIds(1, 1, otherRooms), ElementsAre("e f"));
  EXPECT_THAT(chapters.GetStageLevel_RoomIds(1, 2, otherRooms), ElementsAre("g"));
  for (const int missing : {0, 3}) {
    EXPECT_THAT(numbersOf(missing), ElementsAre(100, 10, 10, 0, 10));
    EXPECT_THAT(chapters.GetStageLevel_Attributes(1, missing), IsEmpty());
    EXPECT_THROW(chapters.GetStageLevel_RoomIds(1, missing, usualRooms), Failure);
  }
}

TEST(Chapters, KeepTheNumberOfTheirLevelsForTheSession) {
  LoadConfig(twoChapters);
  auto& stages = Tables().DT_Stage_Level_StageChapter;
  EXPECT_EQ(stages.GetMaxChapter(), 1) << "however many there are";
  EXPECT_TRUE(stages.IsMaxLevel(1, 2));
  EXPECT_FALSE(stages.IsMaxLevel(1, 1));
  EXPECT_EQ(stages.GetAllStageMaxLevel(2), 3) << "two levels of chapter 1, and one of chapter 2";
  EXPECT_THROW(stages.GetAllStageMaxLevel(3), Failure);
  LoadConfig("[Stage_Level_chapter1]\niID sStandardDefence\n1 1\n");
  EXPECT_EQ(stages.GetAllStageMaxLevel(2), 3);
  EXPECT_THROW(stages.GetAllStageMaxLevel(3), Failure);
}

TEST(Chapters, HaveTheSameStyleForTenRooms) {
  std::string styles;  // rooms up to 10 have the first one. After the last style, the first one follows again
  for (const int room : {0, 1, 10, 11, 21, 31}) {
    styles += CDT_Stage_Level_StageChapter::GetStyleStringInternal({"a", "b", "c"}, room);
  }
  EXPECT_EQ(styles, "aaabca");
}

// All devices have to draw equally often. So there is also a draw for a pit without monsters.
TEST(SpawnPits, DrawOneRandomNumberForEachPitWithEnoughPlayers) {
  // An entry is a monster and its weight. All others are left out: 9, 5003;50;1 and two;100. If a pit has two rows for
  // a theme, the first one counts.
  LoadConfig(R"([Stage_Monster]
iTheme  iMonsterSetID  sMonsterlist
1       7              9|5003;50;1|5001;30|5002;70
1       7              5003;100
2       7              5001;40|5002;40
1       2001           two;100|5001;100
)");
  // The thousands digit of a pit's id is the number of players that it needs.
  constexpr int pit = 7, pitForTwoPlayers = 2001, onePlayer = 1;
  const auto drawMonster = [](int pitId, int theme, int players) {
    return Tables().DT_Stage_Monster.GetMonsterIdByPitId(pitId, theme, players);
  };
  RandomMgr random;
  for (uint64_t seed = 1; seed < 200; ++seed) {
    random.SetSeed(seed);
    const int roll = random.Range(0, 100);
    const uint64_t after = random.Seed();
    random.SetSeed(seed);
    // A roll of 30 is still for the first monster, though 0 to 29 are 30 % already. So three monsters with 33 % never
    // leave a pit empty.
    EXPECT_EQ(drawMonster(pit, 1, onePlayer), roll <= 30 ? 5001 : 5002) << roll;
    EXPECT_EQ(random.Seed(), after);
    random.SetSeed(seed);
    EXPECT_EQ(drawMonster(pit, 2, onePlayer), roll <= 40 ? 5001 : roll <= 80 ? 5002 : 0) << roll;
  }
  random.SetSeed(1);
  EXPECT_EQ(drawMonster(pitForTwoPlayers, 1, onePlayer), 0);
  EXPECT_EQ(random.Seed(), 1u);  // no random draw
  for (const int players : {2, 3}) EXPECT_EQ(drawMonster(pitForTwoPlayers, 1, players), 5001);

  ErrorLog log;
  random.SetSeed(1);
  EXPECT_EQ(drawMonster(pit, 3, onePlayer), 0);                              // theme 3 has no monsters for the pit
  EXPECT_NE(random.Seed(), 1u);                                              // but there is a random draw
  EXPECT_THAT(log.Take(), ElementsAre("找不到对应怪物 PitId:7,themeID:3"));  // "no monster for" this pit and theme
}

TEST(Modes, CountTheirLayersUpToTheFirstGap) {
  const std::string modes = "[Stage_Multi_Mode]\niID sStageLevel\n11 M\n12 N\n[Stage_Multi_Mode_Level]\nsRoomID\n";
  LoadConfig(modes + "M001\nM002\nM003\nM005\nn001\n");
  auto& levels = Tables().DT_Stage_Multi_Mode_Level;
  EXPECT_EQ(levels.GetMaxLayer(11), 3);  // M004 is missing
  EXPECT_EQ(levels.GetMaxLayer(12), 0);  // N001 is missing: n001 isn't the same
  EXPECT_EQ(levels.GetMaxLayer(13), 0);  // there is no such mode
  LoadConfig(modes + "M001\n");
  EXPECT_EQ(levels.GetMaxLayer(11), 3);  // kept for the session
}

TEST(Modes, NameTheirLayersWithAtLeastThreeDigits) {
  const ActivityData mode{.activityid = 11, .stagelevel = "M"};
  EXPECT_EQ(mode.GetID(1), "M001");
  EXPECT_EQ(mode.GetID(1234), "M1234");
}

}  // namespace
