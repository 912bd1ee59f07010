// Patches that turn an installed application package into a newer one. A package is a zip archive. The archive's
// comment is the mark of the store that the package comes from, also called its channel. Patches and check sums leave
// it out.
#include "lobby/update/binary_patch.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/files/file_util.h"
#include "platform/device.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"
#include "support/patches.h"

namespace {

class BinaryPatch : public testing::Test {
 protected:
  BinaryPatch() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
  }
  void Save(const std::string& name, const std::string& bytes) const { FileUtils::SaveFile(folder + name, bytes); }
  std::string Read(const std::string& name) const { return FileUtils::getDataFromFile(folder + name).value_or("none"); }
  // Writes the new package to the file "patched", and returns its check sum, without its mark. If the patch is damaged,
  // this is the check sum of what has been written until then.
  uint32_t ApplyPatch(const std::string& oldPackage, const std::string& patch) const {
    Save("old", oldPackage);
    Save("patch", patch);
    return BsdiffDelegate::delegate_Patch({folder + "old", folder + "patched", folder + "patch"});
  }
  const std::string folder = Folders::persistent + "/patches/";
  // Both packages are longer than 1 MiB, since files are read in blocks of this size. The new package begins like the
  // old one.
  const std::string code = RandomData(1'150'000, 1), oldPackage = MakeZip({{"code", code}}),
                    newPackage = MakeZip({{"code", code.substr(0, 1'120'000) + RandomData(90'000, 2)}, {"more", "x"}});
};

}  // namespace

TEST_F(BinaryPatch, FitsThePackageOfEachStore) {
  // Each step: where it starts in the old package, how many bytes it takes from there, and how many new bytes follow
  // (-1: all that are left). These steps take the old package's beginning twice, and go past its end.
  const std::string patch =
      MakePatch(oldPackage, newPackage,
                {{0, 1'100'000, 500}, {200, 30, 7}, {int64_t(oldPackage.size()) - 10, 20, 0}, {5, 0, -1}});
  const std::string misleadingMark = std::string(300, 'x') + "PK\5\6";  // "PK\5\6" also begins the end of an archive
  for (const std::string& mark : {std::string(), std::string("channel 7"), misleadingMark}) {
    EXPECT_EQ(ApplyPatch(AddChannel(oldPackage, mark), patch), Crc32(newPackage));
    EXPECT_TRUE(Read("patched") == AddChannel(newPackage, mark));
    EXPECT_EQ(BinaryPatchUtility::GetComment(folder + "patched"), mark);
    EXPECT_EQ(BsdiffDelegate::delegate_GetCompositeSize(), int(newPackage.size()));  // of the last result, unmarked
  }
}

// Players download a patch in place of the new package. So it is worth little if it isn't small.
TEST_F(BinaryPatch, IsLittleLargerThanWhatIsNew) {
  // Parts of the old package in another order, with 2000 new bytes between them, and many single changes.
  std::string changed = code.substr(500'000) + RandomData(2'000, 3) + code.substr(0, 400'000);
  for (std::size_t at = 0; at < changed.size(); at += 5'000) ++changed[at];
  const struct {
    const char* name;
    std::string package;
    std::size_t newBytes;
  } cases[] = {
      {"the same package", oldPackage, 0},
      {"moved and changed", MakeZip({{"code", changed}}), 2'000},
      {"another package", MakeZip({{"code", RandomData(50'000, 4)}}), 50'000},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    Save("old", AddChannel(oldPackage, "channel 7"));
    Save("new", AddChannel(one.package, "store"));
    BinaryPatchUtility::Create(folder + "old", folder + "new", folder + "patch");
    EXPECT_LT(Read("patch").size(), one.newBytes + (one.newBytes == 0 ? 500 : 1000));
    EXPECT_EQ(ApplyPatch(AddChannel(oldPackage, "channel 12"), Read("patch")), Crc32(one.package));
    EXPECT_TRUE(Read("patched") == AddChannel(one.package, "channel 12"));
  }
}

TEST_F(BinaryPatch, RefusesADamagedPatch) {
  // One step: the first 100 bytes of the old package, and then all new bytes that are left (-1).
  const std::string validPatch = MakePatch(oldPackage, newPackage, {{0, 100, -1}});
  // The header has three numbers, at these positions: the lengths of the first two blocks, and the new package's
  // length.
  constexpr std::size_t controlLength = 8, diffLength = 16, newSize = 24, firstBlock = 32;
  const auto replaceNumber = [&](std::size_t position, int64_t number) {
    return std::string(validPatch).replace(position, 8, EncodeNumber(number));
  };
  // A patch for a package of 100 bytes, with this step and a second one that adds 50 new bytes. The step takes bytes
  // from the old package, adds new ones, and then moves its place in the old package, back if `moves` is below 0.
  const auto withStep = [&](int64_t takes, int64_t adds, int64_t moves) {
    const std::string control = PackBzip2(EncodeNumber(takes) + EncodeNumber(adds) + EncodeNumber(moves) +
                                          EncodeNumber(0) + EncodeNumber(50) + EncodeNumber(0));
    const std::string bytes = PackBzip2(std::string(100, 'a'));
    return "BSDIFF40" + EncodeNumber(int64_t(control.size())) + EncodeNumber(int64_t(bytes.size())) +
           EncodeNumber(100) + control + bytes + bytes;
  };
  const struct {
    const char* name;
    std::string patch;
  } cases[] = {
      {"none", ""},
      {"another format", "x" + validPatch.substr(1)},
      {"a negative length", replaceNumber(controlLength, -1)},
      {"an endless length", replaceNumber(diffLength, std::numeric_limits<int64_t>::max())},
      {"an endless package", replaceNumber(newSize, int64_t(1) << 40)},
      {"a damaged block", std::string(validPatch).replace(firstBlock, 4, "xxxx")},
      {"cut off", validPatch.substr(0, validPatch.size() / 2)},
      {"takes less than nothing", withStep(-5, 50, 0)},
      {"adds less than nothing", withStep(50, -5, 0)},
      {"takes more than there is", withStep(101, 0, 0)},
      {"adds more than there is", withStep(60, std::numeric_limits<int64_t>::max(), 0)},
      {"goes back before the beginning", withStep(50, 0, -51)},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    Save("old", oldPackage);
    Save("patch", one.patch);
    EXPECT_ANY_THROW(BinaryPatchUtility::Apply(folder + "old", folder + "patch", folder + "new"));
    // The caller of the next function only sees the check sum. So an older file must not remain in place of the result.
    Save("patched", newPackage);
    EXPECT_NE(ApplyPatch(oldPackage, one.patch), Crc32(newPackage));
  }
  Save("patch", withStep(50, 0, -50));  // a valid step
  EXPECT_NO_THROW(BinaryPatchUtility::Apply(folder + "old", folder + "patch", folder + "new"));
}

TEST_F(BinaryPatch, CopiesTheMarkOfTheInstalledPackageToADownloadedOne) {
  Save("old", AddChannel(oldPackage, "channel 7"));
  for (const char* const mark : {"", "of an earlier attempt, and longer"}) {
    Save("downloaded", AddChannel(newPackage, mark));
    std::filesystem::remove(folder + "full");
    // Moves the downloaded package to "full", with the mark of the old one.
    BinaryPatchUtility::ResetComment(folder + "old", folder + "downloaded", folder + "full");
    EXPECT_TRUE(Read("full") == AddChannel(newPackage, "channel 7"));
    EXPECT_EQ(Read("downloaded"), "none");
  }
}

TEST_F(BinaryPatch, RemovesAMarkAndWritesNoneThatIsTooLong) {
  Save("package", AddChannel(newPackage, "channel 7"));
  BinaryPatchUtility::SetComment(folder + "package", std::nullopt);
  EXPECT_TRUE(Read("package") == newPackage);
  constexpr std::size_t longestMark = 65'535;  // bytes, since an archive has two bytes for this length
  BinaryPatchUtility::SetComment(folder + "package", std::string(longestMark + 1, 'x'));
  EXPECT_TRUE(Read("package") == newPackage);
}

TEST_F(BinaryPatch, LeavesTheMarkOutOfTheCheckSum) {
  // This package has 1 MiB and one byte. It is read in blocks of 1 MiB, so the two bytes of the mark's length are in
  // different blocks.
  const std::string smallPackage = MakeZip({{"code", ""}});
  const std::string padded = RandomData((1 << 20) + 1 - smallPackage.size(), 3) + smallPackage;
  const struct {
    const char* name;
    std::string file;
    uint32_t crc;
  } cases[] = {
      {"unmarked", newPackage, Crc32(newPackage)},
      {"marked", AddChannel(newPackage, std::string(300, 'x')), Crc32(newPackage)},
      {"on two blocks", AddChannel(padded, "mark"), Crc32(padded)},
      // The last two bytes count as 0 in each file, since they are the mark's length in a package.
      {"no package", "abcd", Crc32(std::string("ab\0\0", 4))},
      {"one byte", "a", Crc32(std::string(1, '\0'))},
      {"empty", "", 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    Save("file", one.file);
    EXPECT_EQ(BsdiffDelegate::delegate_GetModifiedCRC(folder + "file"), one.crc);
  }
  EXPECT_EQ(BsdiffDelegate::delegate_GetModifiedCRC(""), 0u);
}
