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
#include "platform/text.h"
#include "support/table_rows.h"

namespace {

using namespace std::literals;

std::string GlobalRow(std::string_view text) {  // the bytes of a row with this sParam1
  constexpr int sParam1 = 2, global = 5;        // the numbers of the column and of the sheet
  std::string row, blob;
  Protobuf::AppendField(row, sParam1, text);
  Protobuf::AppendField(blob, global, row);
  return blob;
}

// In the bytes of these tests, \x2A begins a row of Global, followed by the row's length. In the row, \x08 begins iID,
// and \x12 begins sParam1.
TEST(ConfigBlob, ReadsNumbersInAllEncodingsOfProtocolBuffers) {
  const ConfigBlob one("\x2A\x05\x08\x17\x12\x01\x31"s);
  ASSERT_EQ(one.config.reptGlobal.size(), 1u);
  EXPECT_EQ(one.config.reptGlobal[0].iID, 23);
  EXPECT_EQ(one.config.reptGlobal[0].sParam1, "1");
  EXPECT_EQ(one.config.reptGlobal[0].sParam3, "");
  EXPECT_TRUE(one.config.reptFormula.IsMissing()) << "a sheet without rows";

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

// Newer data may have columns and sheets that this client doesn't know.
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
  constexpr const void* blobItself = nullptr;
  EXPECT_EQ(blob.UnknownFields(blobItself), rootField);
}

TEST(ConfigBlob, RepairsTextsThatAreNotUtf8) {
  const std::pair<const char*, const char*> repairs[] = {
      {"a品z", "a品z"},                // a sound text
      {"a\xFFz", "a\uFFFDz"},          // no beginning of a character
      {"a\xE5\x93", "a\uFFFD"},        // a character that is cut off
      {"a\xC0\xAF", "a\uFFFD\uFFFD"},  // a character that is encoded longer than needed
      {"a\xED\xA0\x80", "a\uFFFD"},    // half of a pair in UTF-16
  };
  std::string rows;
  for (const auto& [text, repaired] : repairs) rows += GlobalRow(text);
  const ConfigBlob blob(rows);
  for (std::size_t i = 0; i < std::size(repairs); ++i) {
    EXPECT_EQ(blob.config.reptGlobal[i].sParam1, repairs[i].second);
  }
}

// The client checks 64 bytes of a text at once, so the damage may be at the border of two blocks.
TEST(ConfigBlob, RepairsAnyPlaceOfALongText) {
  constexpr std::size_t length = 130;  // more than two blocks
  const auto text = [](std::size_t place, const char* character) {
    return std::string(place, 'x') + character + std::string(length - place, 'x');
  };
  std::string rows;
  for (std::size_t place = 0; place <= length; ++place) {
    rows += GlobalRow(text(place, "品")) + GlobalRow(text(place, "\xFF"));
  }
  const ConfigBlob blob(rows);
  for (std::size_t place = 0; place <= length; ++place) {
    EXPECT_EQ(blob.config.reptGlobal[2 * place].sParam1, text(place, "品"));
    EXPECT_EQ(blob.config.reptGlobal[2 * place + 1].sParam1, text(place, "\uFFFD"));
  }
}

TEST(ConfigBlob, RefusesDamagedBytes) {
  std::string emptyRows, groupsInGroups;
  for (int i = 0; i < 1'000'000; ++i) emptyRows += "\x0A\x00"s;
  for (int i = 0; i < 50'000; ++i) groupsInGroups += "\xC3\x0C"s;  // begins a group in the group before
  const struct {
    const char* name;
    std::string bytes;
    const char* error;
  } cases[] = {
      {"a number cut off", "\x2A\x02\x08\x97"s, "a number without an end"},
      {"a number of eleven bytes", "\x2A\x0C\x08\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01"s,
       "a number that is too long"},
      {"a row longer than the blob", "\x2A\x7F\x08\x17"s, "a length beyond its end"},
      {"a text longer than its row", "\x2A\x04\x12\x04\x31\x31\x2A\x00"s, "a length beyond its end"},
      {"a length of 2^63", "\x2A\x0B\x12\x80\x80\x80\x80\x80\x80\x80\x80\x80\x01"s, "a length beyond its end"},
      {"a text as a number", "\x2A\x02\x10\x01"s, "a text field that holds none"},
      {"a number as a text", "\x2A\x03\x0A\x01\x31"s, "a number field that holds none"},
      {"iShapeType, a text despite its name, as a number", "\x92\x09\x02\x10\x01"s, "a text field that holds none"},
      {"a sheet as a number", "\x28\x01"s, "a sheet that holds no rows"},
      {"field number 0", "\x2A\x02\x00\x01"s, "a field without a number"},
      {"wire type 7", "\x2A\x02\x9F\x06"s, "a field of no known kind"},
      {"a group without an end", "\x2A\x02\x9B\x06"s, "a number without an end"},
      {"an end without a group", "\x2A\x02\x9C\x06"s, "the end of a group that never began"},
      {"so many groups that a recursive reader would use up the stack", groupsInGroups, "a number without an end"},
      {"2 MB of empty rows, which would take some 400 MB in memory", emptyRows, "more rows than its size explains"},
  };
  for (const auto& [name, bytes, error] : cases) {
    SCOPED_TRACE(name);
    try {
      const ConfigBlob blob(bytes);
      ADD_FAILURE() << "it was accepted";
    } catch (const Failure& failure) { EXPECT_EQ(failure.what(), "damaged data: "s + error); }
  }
}

// Two rows of an item would be a mistake of the data, but each device has to find the same one.
TEST(ConfigBlob, FindsTheFirstRowWithAKey) {
  std::mt19937 random(1);
  std::string text = "[Item]\niID\n";
  for (int i = 0; i < 500; ++i) text += std::to_string(int(random() % 400) - 100) + "\n";
  const ConfigBlob blob(WriteConfigBlob(text));
  for (int id = -110; id < 310; ++id) {
    const TItem* first = nullptr;
    for (const TItem& row : blob.config.reptItem) {
      if (row.iID == id && !first) first = &row;
    }
    EXPECT_EQ(blob.Find<TItem>(id).Get(), first) << id;
  }
}

// The game's data tools write with the official library of protocol buffers, and so does its compiler, protoc, which
// tools/build installs.
TEST(ConfigBlob, ReadsAndWritesTheSameBytesAsTheOfficialEncoder) {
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
      {"[Global]\niID\n3\n3\n", "line 4: Global has a row 3 already, in later.txt"},
  };
  ConfigRows allRows;
  WriteConfigBlob("[Global]\niID\n1\n2\n", &allRows, "earlier.txt");
  for (const auto& [text, error] : cases) {
    try {
      WriteConfigBlob(text, &allRows, "later.txt");
      ADD_FAILURE() << text;
    } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), error); }
  }
}

TEST(ContentWriter, AcceptsSeveralRowsOfAPacket) {  // one for each of its items
  ConfigRows allRows;
  EXPECT_NO_THROW(WriteConfigBlob("[PktItem]\niPktId\n1\n1\n", &allRows, "packets.txt"));
}

TEST(ContentWriter, ReadsRemarksAndQuotedCells) {
  const ConfigBlob blob(WriteConfigBlob("[Global]\n# a remark\nsParam1\tiID\n\"two words\"\t1\n\"\" 2\n"));
  EXPECT_EQ(blob.Find<TGlobal>(1)->sParam1, "two words");
  EXPECT_EQ(blob.Find<TGlobal>(2)->sParam1, "");
}

// Many cells name rows of other sheets. Each kind of cell has the number of the row at another place.
TEST(ContentWriter, ListsTheCellsThatNameAMissingRow) {
  const std::string prize = "Item or Character_Char or Skill_skill or BoxItem",
                    gunOrBlade = "Weapon_Near or Weapon_Remote";
  const struct {
    const char *sheet, *column, *cell;
    int missingRow;  // 0: all rows are there
    std::string missingIn;
  } cases[] = {
      {"Item", "iUseItemID", "11", 11, "PastureItem"},
      {"Item", "sWeaponParts", "1101;5000|1109;5000", 1109, "Item"},  // parts, each with its chance
      {"Item", "sMakeFormula", "2;1101;3|2;1109;3", 1109, prize},     // 3 pieces of each item
      {"Item", "sMakeFormula", "2;2001;3", 0, ""},                    // 2001 is a character: the kind (2) isn't checked
      {"Item", "sMakeFormula", "1;2;50", 0, ""},                      // ids up to 5 are money and the like
      {"Npc2002Reward", "sReward", "4;7;1;10000", 7, prize},
      {"Npc2002Reward", "iWeaponId", "-1", 0, ""},  // no weapon
      {"Character_Char", "sCondi", "1;1109;50", 1109, "Item"},
      {"Character_Char", "sCondi", "2;1109;50", 0, ""},  // only conditions of the kind 1 are about items
      {"PastureItem", "sMonsterID", "2001;2009", 2009, "Character_Char"},
      {"PastureItem", "iFruitID", "1109", 1109, "Item"},
      {"Stage_Monster", "sMonsterlist", "2001;50|2009;50", 2009, "Character_Char"},
      {"Weapon_Near", "iDebuffID", "5009", 5009, "Buff_alone"},
      {"Weapon_Near", "sPhaseFxID1", "0;300;4000009", 4000009, "Fx_fx"},
      {"Weapon_Near", "iNextStrengthWeapon", "80001", 0, ""},
      {"Weapon_Near", "iNextStrengthWeapon", "80009", 80009, gunOrBlade},
      {"TaskDesire", "iTaskId", "9", 9, "TaskInfo"},
      {"TaskDesire", "sConditions", "1002&2&2009", 2009, "Character_Char"},  // defeat 2 creatures
      {"TaskDesire", "sConditions", "1004&1&2009", 2009, "Character_Char"},  // free one
      {"TaskDesire", "sConditions", "1003&1&2009", 0, ""},                   // this kind of task has no creature
      {"FarmItem", "sConditions", "2009", 0, ""},
  };
  for (const auto& [sheet, column, cell, missingRow, missingIn] : cases) {
    ConfigRows allRows;
    WriteConfigBlob(TableRow(sheet, {{column, cell}}), &allRows, "first.txt");  // the cell is in line 3
    WriteConfigBlob("[Item]\niID\n1101\n[Character_Char]\niID\n2001\n[Weapon_Remote]\niWeaponID\n80001\n", &allRows,
                    "later.txt");
    std::vector<std::string> faults, expected;
    for (const auto& [file, description] : allRows.FindMissingRows()) faults.push_back(file + " " + description);
    if (missingRow != 0) {
      expected.push_back(
          Format("first.txt line 3: {0} names {1}, which is no row of {2}", column, missingRow, missingIn));
    }
    EXPECT_EQ(faults, expected) << cell;
  }
}

}  // namespace
