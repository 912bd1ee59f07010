#include "config/data_table_mgr.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <utility>

#include "config/common_text.h"
#include "config/content_writer.h"
#include "config/languages.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/time/time_util.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"
#include "support/config.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr bool useDownload = true, usePackedData = false;  // arguments of Init()
constexpr const char* damagedBlob = "\x2A\x7F";            // a row that is said to have 127 bytes, and has none

// The game's data are packed with the client. An update downloads a newer copy.
class Loading : public testing::Test {
 protected:
  void SetUp() override {
    LoadConfig("[Global]\niID sParam1\n1 packed\n");
    usualPath = std::exchange(Data().B_FILE_PATH, file);
  }
  void TearDown() override {
    std::filesystem::remove(file);
    Data().B_FILE_PATH = usualPath;
    Assets::ClearAddedFiles();
  }
  static DataTableMgr& Data() { return DataTableMgr::Instance(); }
  void WriteDownload(const std::string& bytes) { std::ofstream(file, std::ios::binary) << bytes; }

  const std::string file = testing::TempDir() + "downloaded_data" + std::to_string(::getpid());
  std::string usualPath;
  ErrorLog log;
};

TEST_F(Loading, ADownloadReplacesThePackedDataAndOldRowsStayValid) {
  const Row<TGlobal> oldRow = Data().Find<TGlobal>(1);
  WriteDownload(WriteConfigBlob("[Global]\niID sParam1\n1 downloaded\n"));
  Data().Init(useDownload);
  EXPECT_EQ(Data().Find<TGlobal>(1)->sParam1, "downloaded");
  EXPECT_EQ(oldRow->sParam1, "packed");
  EXPECT_THAT(log.Take(), IsEmpty());
}

// The texts of the language are in sheets of their own, such as CommonText_Item. OnLangueChange() copies them into the
// rows, and logs each sheet that is missing.
TEST_F(Loading, ALanguageChangeReplacesTheTextsAndOldRowsKeepTheirs) {
  LoadConfig("[Item]\niID sName iQuality\n1 old -3\n2 alone 4\n[CommonText_Item]\niID sCN_Name\n1 new\n");
  const Row<TItem> oldRow = Data().Find<TItem>(1);
  OnLangueChange();
  EXPECT_EQ(Data().Find<TItem>(1)->sName, "new");
  EXPECT_EQ(Data().Find<TItem>(1)->iQuality, -3);
  EXPECT_EQ(Data().Find<TItem>(2)->sName, "alone");
  EXPECT_EQ(oldRow->sName, "old");
  EXPECT_THAT(log.Take(), testing::Contains("OnLangueChange allGameCfg Error CDT_Equip reptCommonText_Equip"));
}

TEST_F(Loading, UsesThePackedDataWhenTheDownloadIsDamagedOrMissing) {
  for (const bool isDamaged : {true, false}) {
    WriteDownload(WriteConfigBlob("[Global]\niID sParam1\n1 downloaded\n"));
    Data().Init(useDownload);
    ASSERT_EQ(Data().Find<TGlobal>(1)->sParam1, "downloaded");
    std::filesystem::remove(file);
    if (isDamaged) WriteDownload(damagedBlob);
    Data().Init(useDownload);
    EXPECT_EQ(Data().Find<TGlobal>(1)->sParam1, "packed");
    const auto errors = log.Take();
    EXPECT_EQ(errors.size(), isDamaged ? 1u : 0u);
    if (isDamaged) EXPECT_THAT(errors, ElementsAre(HasSubstr("DataTableMgr Init path error:damaged data")));
  }
}

TEST_F(Loading, HasNoDataWhenThePackedCopyIsDamaged) {
  Assets::AddFile("DataTable/china/data", damagedBlob);
  Data().Init(usePackedData);
  EXPECT_THAT(log.Take(),
              ElementsAre(HasSubstr("DataTableMgr Init path error:"), "DataTableMgr Init path error : inner path"));
  EXPECT_EQ(Data().AllGameCfg(), nullptr);
  EXPECT_TRUE(Data().GetAllGlobal().IsMissing());
  EXPECT_FALSE(Data().Find<TGlobal>(1));
  EXPECT_EQ(Data().GetCommonTextById(ECommonText::eText_ok), "");
}

TEST_F(Loading, ThrowsWhenThePackedCopyIsMissing) {  // the client isn't installed completely
  Assets::ClearAddedFiles();
  Assets::SetRoot("/nowhere");
  EXPECT_THROW(Data().Init(usePackedData), Failure);
  EXPECT_THAT(log.Take(), ElementsAre("LoadTextBytes error path: DataTable/china/data",
                                      "DataTableMgr error Init path: DataTable/china/data,outPath:False"));
  Assets::SetRoot(".");  // as at the start. Tests that need the sample game set it themselves
}

// Texts may have any escape of Unescape(), such as \n for a line break. A plain comma replaces the wide Chinese one.
TEST(CommonTexts, ReplaceTheirEscapesUnlessReadRaw) {
  LoadConfig(R"([CommonText]
iID     sCN_Notes
200001  "one，two\nthree"
200002  \x41\u00e9\101\cA\\\.\-
200003  \ud83d\ude00
200004  plain
200005  tail\
200006  \q
200007  \x4
)");
  const DataTableMgr& data = DataTableMgr::Instance();
  const auto text = [&](int id) { return data.GetCommonTextById(ECommonText(id)); };
  EXPECT_EQ(text(200001), "one,two\nthree");
  EXPECT_EQ(data.RawCommonTextById(200001), "one,two\\nthree");
  EXPECT_EQ(TimeUtil::unitText(200001), "one,two\nthree") << "TimeUtil gets its words for hours and minutes here";
  EXPECT_EQ(text(200002), "A\u00e9A\x01\\.-");
  EXPECT_EQ(text(200003), "😀");
  EXPECT_EQ(text(200004), "plain");
  for (const int malformed : {200005, 200006, 200007}) EXPECT_THROW(text(malformed), Failure) << malformed;
  EXPECT_EQ(text(1), "") << "there is no such text";
}

TEST(CommonTexts, OfAttributesStayAsTheyAre) {
  LoadConfig("[CommonAttrText]\niID sTID sCN_Name\n1 Attr_Attack 攻，击\n");
  const DataTableMgr& data = DataTableMgr::Instance();
  EXPECT_EQ(data.getCommonAttrTextBySTID("Attr_Attack"), "攻，击");
  EXPECT_EQ(data.getCommonAttrTextBySTID("attr_attack"), "");
}

TEST(DataTables, FindAStepOfAHeroByHisIdAndTheLevel) {
  LoadConfig(R"([Hero_Break]
iHeroId  iBreakLvl
1001     1
1001     2
1101     2
)");
  const DataTableMgr& data = DataTableMgr::Instance();
  EXPECT_EQ(data.GetHeroBreakCfgByLevel(1001, 2).Get(), &data.GetAllHeroBreaks()[1]);
  EXPECT_FALSE(data.GetHeroBreakCfgByLevel(1001, 3));
}

TEST(DataTables, SkipDamagedNumbersOfALine) {
  EXPECT_THAT(*DataTableMgr::ConvertStringToIntArray("1,x,,3", ','), ElementsAre(1, 3));
  EXPECT_FALSE(DataTableMgr::ConvertStringToIntArray("", ','));
}

}  // namespace
