#include "config/blob.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

#include "config/content_writer.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "platform/failure.h"
#include "platform/formats/protobuf.h"

namespace {

using namespace std::literals;

// In the bytes of these tests, \x2A begins a row of Global, followed by the row's length. In the row, \x08 begins iID,
// and \x12 begins sParam1.
TEST(ConfigBlob, ReadsNumbersInAllTheirEncodings) {
  const ConfigBlob one("\x2A\x05\x08\x17\x12\x01\x31"s);
  ASSERT_EQ(one.config.reptGlobal.size(), 1u);
  EXPECT_EQ(one.config.reptGlobal[0].iID, 23);
  EXPECT_EQ(one.config.reptGlobal[0].sParam1, "1");
  EXPECT_EQ(one.config.reptGlobal[0].sParam3, "");
  EXPECT_TRUE(one.config.reptFormula.IsMissing());

  const ConfigBlob mixed(
      "\x2A\x0B\x08\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01"  // -1
      "\xFA\x08\x02\x08\x07"                                  // a formula in between
      "\x2A\x05\x0D\x02\x00\x00\x00"                          // as fixed 32
      "\x2A\x09\x09\x03\x00\x00\x00\x00\x00\x00\x00"          // as fixed 64
      "\x2A\x04\x08\x04\x08\x05"                              // the last value counts
      "\x2A\x00"s);
  std::vector<int> ids;
  for (const TGlobal& row : mixed.config.reptGlobal) ids.push_back(row.iID);
  EXPECT_EQ(ids, (std::vector{-1, 2, 3, 5, 0}));
  EXPECT_EQ(mixed.config.reptFormula[0].iID, 7);
}

TEST(ConfigBlob, KeepsUnknownFields) {
  // Field 99 of a row, as a number and as groups, and field 200 of the whole blob, as a text: the client knows neither.
  const std::string number = "\x98\x06\x05"s, groups = "\x9B\x06\x9B\x06\x08\x01\x9C\x06\x9C\x06"s,
                    rootField = "\xC2\x0C\x01z"s;
  const std::string row = "\x08\x17" + number + "\x12\x01\x31" + groups;
  const ConfigBlob blob("\x2A" + std::string(1, char(row.size())) + row + rootField + "\x2A\x00"s);
  const auto& rows = blob.config.reptGlobal;
  EXPECT_EQ(rows[0].sParam1, "1");
  EXPECT_EQ(blob.UnknownFields(&rows[0]), number + groups);
  EXPECT_EQ(blob.UnknownFields(&rows[1]), "");
  EXPECT_EQ(blob.UnknownFields(nullptr), rootField);
}

TEST(ConfigBlob, RepairsTextsThatAreNotUtf8) {
  const ConfigBlob blob("\x2A\x05\x12\x03\x61\xFF\x62\x2A\x05\x12\x03\xE5\x93\x81"s);
  EXPECT_EQ(blob.config.reptGlobal[0].sParam1, "a\uFFFDb");
  EXPECT_EQ(blob.config.reptGlobal[1].sParam1, "品");

  std::string rows;
  const auto text = [](std::size_t place, const char* character) {  // at any place in a long text
    return std::string(place, 'x') + character + std::string(130 - place, 'x');
  };
  for (std::size_t place = 0; place <= 130; ++place) {
    for (const char* const character : {"品", "\xFF"}) {
      std::string row;
      Protobuf::AppendField(row, 2, text(place, character));
      Protobuf::AppendField(rows, 5, row);
    }
  }
  const ConfigBlob longer(rows);
  for (std::size_t place = 0; place <= 130; ++place) {
    EXPECT_EQ(longer.config.reptGlobal[2 * place].sParam1, text(place, "品"));
    EXPECT_EQ(longer.config.reptGlobal[2 * place + 1].sParam1, text(place, "\uFFFD"));
  }
}

TEST(ConfigBlob, RefusesDamagedBytes) {
  std::string emptyRows;
  for (int i = 0; i < 1'000'000; ++i) emptyRows += "\x0A\x00"s;
  const std::pair<const char*, std::string> cases[] = {
      {"a number cut off", "\x2A\x02\x08\x97"s},
      {"a number of eleven bytes", "\x2A\x0C\x08\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01"s},
      {"a row longer than the blob", "\x2A\x7F\x08\x17"s},
      {"a text longer than its row", "\x2A\x04\x12\x05\x31\x31\x2A\x00"s},
      {"a length of 2^63", "\x2A\x0C\x12\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F\x31\x31"s},
      {"a text as a number", "\x2A\x02\x10\x01"s},
      {"a number as a text", "\x2A\x03\x0A\x01\x31"s},
      {"a collider's shape as a number", "\x92\x09\x02\x10\x01"s},
      {"a sheet as a number", "\x28\x01"s},
      {"field number 0", "\x2A\x02\x00\x01"s},
      {"wire type 7", "\x2A\x02\x9F\x06"s},
      {"a group without an end", "\x2A\x02\x9B\x06"s},
      {"an end without a group", "\x2A\x02\x9C\x06"s},
      {"two hundred times its size in rows", emptyRows},
  };
  for (const auto& [name, bytes] : cases) EXPECT_THROW(ConfigBlob{bytes}, Failure) << name;
  EXPECT_THROW(ConfigBlob(std::string(100'000, '\x9B')), Failure) << "groups in groups";
}

TEST(ConfigBlob, FindsTheFirstRowWithAKey) {
  std::mt19937 random(1);
  std::string text = "[Item]\niID iQuality\n";
  for (int i = 0; i < 500; ++i) text += std::to_string(int(random() % 400) - 100) + " " + std::to_string(i) + "\n";
  const ConfigBlob blob(WriteConfigBlob(text));
  for (int id = -110; id < 310; ++id) {
    const TItem* first = nullptr;
    for (const TItem& row : blob.config.reptItem) {
      if (row.iID == id && !first) first = &row;
    }
    EXPECT_EQ(blob.Find<TItem>(id).Get(), first) << id;
  }
}

// The data tools write with the official library of protocol buffers. Its compiler writes in the same way.
TEST(ConfigBlob, ReadsWhatTheOfficialEncoderWrites) {
  const auto folder = std::filesystem::temp_directory_path() / ("blob_test" + std::to_string(std::random_device()()));
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "rows") << R"(
    reptGlobal { iID: 2006 sParam1: "tip|\345\223\201" sParam3: "x" }
    reptFormula { iID: -5 iItemType: 2147483647 sMakeFormula: "2;30101;1" }
    reptExp_exp { iID: 1 iExp: 100 } reptExp_exp { iID: 2 iExp: 250 }
    reptCollider { iID: 9 iShapeType: "box" })";
  const std::string command = "protoc --encode=TAllGameCfg -I tests/config tests/config/blob.proto < " +
                              (folder / "rows").string() + " > " + (folder / "blob").string();
  const int failed = std::system(command.c_str());
  std::ostringstream bytes;
  bytes << std::ifstream(folder / "blob", std::ios::binary).rdbuf();
  std::filesystem::remove_all(folder);
  ASSERT_EQ(failed, 0) << command;

  const ConfigBlob blob(bytes.str());
  EXPECT_EQ(blob.Find<TGlobal>(2006)->sParam1, "tip|品");
  EXPECT_EQ(blob.Find<TGlobal>(2006)->sParam3, "x");
  EXPECT_EQ(blob.Find<TFormula>(-5)->iItemType, 2147483647);
  EXPECT_EQ(blob.Find<TExp_exp>(2)->iExp, 250);
  EXPECT_EQ(blob.Find<TCollider>(9)->iShapeType, "box");
  EXPECT_EQ(bytes.str(), WriteConfigBlob(R"(
[Global]
iID   sParam1  sParam3
2006  tip|品   x
[Exp_exp]
iID  iExp
1    100
2    250
[Formula]
iID  iItemType   sMakeFormula
-5   2147483647  2;30101;1
[Collider]
iID  iShapeType
9    box
)"));
}

TEST(ContentWriter, SaysWhichLineIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"[Globals]\n", "line 1: no sheet is called Globals"},
      {"[Global\n", "line 1: a sheet's name without its bracket"},
      {"[Global]\niID sParam9\n", "line 2: Global has no column sParam9"},
      {"[Global]\niID iID\n", "line 2: Global has the column iID twice"},
      {"[Global]\n\niID sParam1\n1 2 3\n", "line 4: 3 cells under 2 columns"},
      {"[Global]\niID\nten\n", "line 3: iID takes a whole number, not ten"},
      {"[Global]\niID sParam1\n1 \"two\n", "line 3: a quote without an end"},
      {"1 2\n", "line 1: rows before the first sheet"},
      {"[Global]\niID\n2\n", "line 3: Global has a row 2 already, in earlier.txt"},
  };
  ConfigRows earlierRows;
  WriteConfigBlob("[Global]\niID\n1\n2\n[PktItem]\niID\n1\n1\n", &earlierRows, "earlier.txt");
  for (const auto& [text, error] : cases) {
    try {
      WriteConfigBlob(text, &earlierRows);
      ADD_FAILURE() << text;
    } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), error); }
  }
  const ConfigBlob blob(WriteConfigBlob("[Global]\n# a remark\nsParam1\tiID\n\"two words\"\t1\n\"\" 2\n"));
  EXPECT_EQ(blob.Find<TGlobal>(1)->sParam1, "two words");
  EXPECT_EQ(blob.Find<TGlobal>(2)->sParam1, "");
}

TEST(ContentWriter, ListsTheCellsThatNameAMissingRow) {
  constexpr std::string_view rows = R"([Item]
iID   iUseItemID  sWeaponParts         sMakeFormula
1101  0           1102;5000|1103;5000  2;1101;3
1102  11          ""                   2;1109;3|1;2;50
[Character_Char]
iID     sCondi
2001    1;1101;50
2002    1;1109;50
2003    2;0;1109
[PastureItem]
iID  sMonsterID  iFruitID
12   2001;2009   1109
[Stage_Monster]
iID  sMonsterlist
1    2001;50|2009;50
[Weapon_Near]
iWeaponID  iNextStrengthWeapon  iDebuffID  sPhaseFxID1
90001      80001                5009       0;300;4000009
90002      80009                0          ""
[Npc2002Reward]
iID  iNpcId  iWeaponId  sReward
1    2001    -1         3;2002;1;10000|4;7;1;10000
[TaskDesire]
iID  iTaskId  sConditions
1    0        1002&2&2001
2    9        1004&1&2009
3    0        1003&1&2009
[FarmItem]
iID  sConditions
1    2009
)";
  ConfigRows allRows;
  WriteConfigBlob(rows, &allRows, "rows.txt");
  WriteConfigBlob("[Weapon_Remote]\niWeaponID\n80001\n", &allRows, "later.txt");
  std::vector<std::string> faults;
  for (const auto& [file, description] : allRows.FindMissingRows()) faults.push_back(file + " " + description);
  const std::string prize = "Item or Character_Char or Skill_skill or BoxItem";
  EXPECT_THAT(faults, testing::ElementsAre(
                          "rows.txt line 3: sWeaponParts names 1103, which is no row of Item",
                          "rows.txt line 4: iUseItemID names 11, which is no row of PastureItem",
                          "rows.txt line 4: sMakeFormula names 1109, which is no row of " + prize,
                          "rows.txt line 8: sCondi names 1109, which is no row of Item",
                          "rows.txt line 12: sMonsterID names 2009, which is no row of Character_Char",
                          "rows.txt line 12: iFruitID names 1109, which is no row of Item",
                          "rows.txt line 15: sMonsterlist names 2009, which is no row of Character_Char",
                          "rows.txt line 18: iDebuffID names 5009, which is no row of Buff_alone",
                          "rows.txt line 18: sPhaseFxID1 names 4000009, which is no row of Fx_fx",
                          "rows.txt line 19: iNextStrengthWeapon names 80009, which is no row of Weapon_Near or "
                          "Weapon_Remote",
                          "rows.txt line 22: sReward names 7, which is no row of " + prize,
                          "rows.txt line 26: iTaskId names 9, which is no row of TaskInfo",
                          "rows.txt line 26: sConditions names 2009, which is no row of Character_Char"));
}

}  // namespace
