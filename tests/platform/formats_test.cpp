#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/formats/json.h"
#include "platform/formats/xml.h"
#include "platform/formats/zip.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

// --- digests, with the examples of their standards

TEST(Crc32, ComputesAFileInSeveralParts) {
  EXPECT_EQ(Crc32("123456789"), 0xCBF43926);
  EXPECT_EQ(Crc32("6789", Crc32("12345")), 0xCBF43926);
}

TEST(Md5, GivesTheResultsOfTheStandard) {
  EXPECT_EQ(ToHex(Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  std::string severalBlocks;  // of 64 bytes
  for (int i = 0; i < 8; ++i) severalBlocks += "1234567890";
  EXPECT_EQ(ToHex(Md5(severalBlocks)), "57edf4a22be3c955ac49da2e2107b67a");
}

TEST(HmacSha1, GivesTheResultOfTheStandard) {
  constexpr const char *text = "what do ya want for nothing?", *key = "Jefe";
  constexpr bool upperCase = true;
  EXPECT_EQ(ToHex(HmacSha1(text, key), upperCase), "EFFCDF6AE5EB2FA2D27416D5F184DF9C259A7C79");
}

TEST(Base64, ConvertsBytesToTextAndBack) {
  for (const auto& [plain, text] : std::map<std::string, std::string>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFB\xFF\xFE", "+//+"}}) {
    EXPECT_EQ(ToBase64(plain), text);
    EXPECT_EQ(FromBase64(text), plain);
  }
  for (const char* damaged : {"Zg=", "Zg", "Z===", "====", "Zm 9v===", "Z=9v", "Zm9\xFF"}) {
    EXPECT_FALSE(FromBase64(damaged)) << damaged;
  }
}

// --- AES-256 in CBC mode

namespace {

struct AesTest : testing::Test {  // the example of the standard, with two blocks of 16 bytes
  static std::string FromHex(std::string_view digits) {
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
      bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    }
    return bytes;
  }
  const std::string key = FromHex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4"),
                    iv = FromHex("000102030405060708090a0b0c0d0e0f"),
                    plain = FromHex("6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51"),
                    encrypted = FromHex("f58c4c04d6e5f1ba779eabfb5f7bfbd69cfc4e967edb808d679f777bc6702c7d");
};

}  // namespace

TEST_F(AesTest, EncryptsAndDecryptsLikeTheStandard) {
  EXPECT_EQ(EncryptAes(plain, key, iv), encrypted);
  EXPECT_EQ(DecryptAes(encrypted, key, iv), plain);
}

// The values that devices have stored end with such zeros. The code that reads them cuts the zeros off.
TEST_F(AesTest, FillsTheLastBlockWithZeros) {
  EXPECT_EQ(DecryptAes(EncryptAes("short", key, iv), key, iv), "short" + std::string(11, '\0'));  // 5 + 11 = a block
  EXPECT_EQ(EncryptAes("", key, iv), "");
}

TEST_F(AesTest, RefusesIncompleteBlocksAndKeysOfAnotherLength) {
  EXPECT_FALSE(DecryptAes(encrypted.substr(1), key, iv));
  EXPECT_THROW(EncryptAes(plain, "short key", iv), Failure);
}

// --- JSON and XML

TEST(Json, ReadsValuesOrDefaults) {
  const Json json = Json::Parse(R"({"b": [1, -2.5, "\u4e2d\n", null, true], "a": {"id": 9007199254740993}})");
  EXPECT_EQ(json["a"]["id"].Long(), 9007199254740993);  // 2^53 + 1: a double can't hold it
  EXPECT_EQ(json["b"].Items()[2].Text(), "中\n");
  EXPECT_EQ(json["b"].Items()[1].Double(), -2.5);
  EXPECT_EQ(json["a"]["none"]["deeper"].Text("default"), "default");
  EXPECT_EQ(json["b"].Long(7), 7);  // a list isn't a number
  EXPECT_EQ(Json::Parse("18446744073709551615").Double(), 0x1p64) << "larger than any whole number";
}

TEST(Json, WritesTheSameFieldsInTheSameOrder) {
  constexpr const char* text = R"({"b":[1,-2.5,"中\n",null,true],"a":{"id":9007199254740993}})";
  EXPECT_EQ(Json::Parse(text).ToString(), text);
}

TEST(Json, RefusesDamagedTextsWithoutQuotingThem) {
  const std::string tooManyLevels(100'000, '[');
  for (const std::string& damaged : {std::string(), std::string("{\"a\": 1"), std::string("[1] 2"),
                                     std::string("{a: 1}"), std::string("\"\xFF\""), tooManyLevels}) {
    EXPECT_THROW(Json::Parse(damaged), Failure) << damaged.substr(0, 20);
  }
  // The message gets into the log, and must not tell secrets. The ninth byte is the s.
  EXPECT_THAT([] { Json::Parse(R"({"key": secret})"); }, ThrowsMessage<Failure>("damaged JSON at byte 9"));
}

TEST(Xml, ReadsNodesInTheirOrderAndRefusesDamagedTexts) {
  const XmlDocument document("<?xml version='1.0'?><map w='2'><row>1,&lt;\n2</row><other/><row/></map>");
  const auto rows = document.Root().Children("row");
  ASSERT_EQ(rows.size(), 2);
  EXPECT_EQ(rows[0].Text(), "1,<\n2");
  EXPECT_EQ(document.Root().Attribute("w"), "2");
  EXPECT_EQ(document.Root().Attribute("h"), "");
  for (const char* damaged : {"", "no XML", "<map><row></map>", "<map", "<map w=2/>"}) {
    EXPECT_THROW(XmlDocument{damaged}, Failure) << damaged;
  }
}

// --- archives

namespace {

struct ZipTest : testing::Test {
  const std::string path = std::filesystem::temp_directory_path() / ("zip_test" + std::to_string(getpid()));
  ~ZipTest() override { std::filesystem::remove(path); }

  // Returns the names and texts of all files in an archive, such as "name:text", or "failed: " and the reason.
  std::vector<std::string> ReadAll(const std::string& archiveBytes, const std::string& password = "") {
    std::ofstream(path, std::ios::binary) << archiveBytes;
    try {
      const ZipReader archive(path, password);
      std::vector<std::string> files;
      for (std::size_t i = 0; i < archive.Entries().size(); ++i) {
        std::string text;
        archive.Read(i, [&](std::string_view block) { text += block; });
        files.push_back(archive.Entries()[i].name + ":" + text);
      }
      return files;
    } catch (const Failure& failure) { return {std::string("failed: ") + failure.what()}; }
  }
};

}  // namespace

TEST_F(ZipTest, OpensOnlyWithTheRightPassword) {
  const std::string archive = *FromBase64(  // the file a.txt, encrypted with the password "secret"
      "UEsDBBQACQAIAH0Ul11xucc5FwAAABQAAAAFAAAAYS50eHTPuMQZkDIQjrU5asAjebOhmK8A4SM2wVBLBwhxucc5FwAAABQAAABQSwEC"
      "HgMUAAkACAB9FJddcbnHORcAAAAUAAAABQAAAAAAAAABAAAApIEAAAAAYS50eHRQSwUGAAAAAAEAAQAzAAAASgAAAAAA");
  EXPECT_THAT(ReadAll(archive, "secret"), ElementsAre("a.txt:hidden hidden hidden"));
  EXPECT_THAT(ReadAll(archive, "guess"), ElementsAre(HasSubstr("failed")));
  EXPECT_THAT(ReadAll(archive), ElementsAre(HasSubstr("failed")));
}

TEST_F(ZipTest, GivesBackThePackedFiles) {
  EXPECT_THAT(ReadAll(MakeZip({{"a", "first", {}}, {"folder/b", "second", {}}})),
              ElementsAre("a:first", "folder/b:second"));
  EXPECT_THAT(ReadAll(MakeZip({})), ElementsAre());
}

// Each byte of the archive is damaged once, and the archive is cut off at each byte. Some damages do no harm, such as a
// wrong byte in a date, and a check sum protects the texts, but not the names.
TEST_F(ZipTest, ADamagedArchiveFailsOrStillGivesTheRightTexts) {
  const std::string longText = std::string(300, 'x') + "end";
  const std::string archive = MakeZip({{"a", longText, {}}, {"b", "second", {}}});
  std::size_t failures = 0;
  for (std::size_t i = 0; i < archive.size(); ++i) {
    EXPECT_THAT(ReadAll(archive.substr(0, i)), ElementsAre(HasSubstr("failed"))) << "cut off at " << i;

    std::string damaged = archive;
    damaged[i] = char(damaged[i] ^ 0x5A);
    const auto files = ReadAll(damaged);
    if (files[0].starts_with("failed"))
      ++failures;
    else
      EXPECT_THAT(files, ElementsAre(HasSubstr(":" + longText), HasSubstr(":second"))) << "damaged at " << i;
  }
  EXPECT_GT(failures, archive.size() / 3);  // the texts and what is needed to find them
}
