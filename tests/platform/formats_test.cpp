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

TEST(Digests, GiveTheResultsOfTheirStandards) {
  EXPECT_EQ(Crc32("6789", Crc32("12345")), 0xCBF43926);
  EXPECT_EQ(ToHex(Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(ToHex(HmacSha1("sesame", "key"), true), "F78C097F2313639D2DAFF3EF6BB8A3D342F7BCE9");
  for (const auto& [plain, text] : std::map<std::string, std::string>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFB\xFF\xFE", "+//+"}}) {
    EXPECT_EQ(ToBase64(plain), text);
    EXPECT_EQ(FromBase64(text), plain);
  }
  for (const char* damaged : {"Zg=", "Zg", "Z===", "====", "Zm 9v===", "Z=9v", "Zm9\xFF"}) {
    EXPECT_FALSE(FromBase64(damaged)) << damaged;
  }
}

// The example of the standard has two blocks, since the second one depends on the first.
TEST(Aes, EncryptsLikeTheStandardAndFillsTheLastBlockWithZeros) {
  const auto bytes = [](std::string_view hex) {
    std::string text;
    for (std::size_t i = 0; i < hex.size(); i += 2) text += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
    return text;
  };
  const std::string key = bytes("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4"),
                    iv = bytes("000102030405060708090a0b0c0d0e0f"),
                    plain = bytes("6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51"),
                    secret = bytes("f58c4c04d6e5f1ba779eabfb5f7bfbd69cfc4e967edb808d679f777bc6702c7d");
  EXPECT_EQ(EncryptAes(plain, key, iv), secret);
  EXPECT_EQ(DecryptAes(secret, key, iv), plain);
  EXPECT_EQ(DecryptAes(EncryptAes("short", key, iv), key, iv), "short" + std::string(11, '\0'));
  EXPECT_EQ(EncryptAes("", key, iv), "");
  EXPECT_FALSE(DecryptAes(secret.substr(1), key, iv));
  EXPECT_THROW(EncryptAes(plain, "short", iv), Failure);
}

TEST(Json, ReadsValuesOrDefaultsAndTellsWhereATextIsDamaged) {
  const Json json = Json::Parse(R"({"b": [1, -2.5, "\u4e2d\n", null, true], "a": {"id": 9007199254740993}})");
  EXPECT_EQ(json["a"]["id"].Long(), 9007199254740993);
  EXPECT_EQ(json["b"].Items()[2].Text(), "中\n");
  EXPECT_EQ(json["b"].Items()[1].Double(), -2.5);
  EXPECT_EQ(json["a"]["none"]["deeper"].Text("default"), "default");
  EXPECT_EQ(json["b"].Long(7), 7) << "another kind";
  EXPECT_EQ(json.ToString(), R"({"b":[1,-2.5,"中\n",null,true],"a":{"id":9007199254740993}})");
  EXPECT_EQ(Json::Parse("18446744073709551615").Double(), 0x1p64) << "larger than any whole number";
  for (const std::string& damaged : {std::string(), std::string("{\"a\": 1"), std::string("[1] 2"),
                                     std::string("{a: 1}"), std::string("\"\xFF\""), std::string(100'000, '[')}) {
    EXPECT_THROW(Json::Parse(damaged), Failure) << damaged.substr(0, 20);
  }
  EXPECT_THAT([] { Json::Parse(R"({"key": secret})"); }, testing::ThrowsMessage<Failure>("damaged JSON at byte 9"));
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

namespace {

struct ZipTest : testing::Test {
  const std::string path = std::filesystem::temp_directory_path() / ("zip_test" + std::to_string(getpid()));
  ~ZipTest() override { std::filesystem::remove(path); }

  // Reads all files of an archive: "name:text name:text ", or "failed: " and the reason.
  std::string Texts(const std::string& bytes, const std::string& password = "") {
    std::ofstream(path, std::ios::binary) << bytes;
    try {
      const ZipReader archive(path, password);
      std::string texts;
      for (std::size_t i = 0; i < archive.Entries().size(); ++i) {
        texts += archive.Entries()[i].name + ":";
        archive.Read(i, [&](std::string_view block) { texts += block; });
        texts += " ";
      }
      return texts;
    } catch (const Failure& failure) { return std::string("failed: ") + failure.what(); }
  }
};

}  // namespace

TEST_F(ZipTest, OpensOnlyWithTheRightPassword) {
  const std::string archive = *FromBase64(
      "UEsDBBQACQAIAH0Ul11xucc5FwAAABQAAAAFAAAAYS50eHTPuMQZkDIQjrU5asAjebOhmK8A4SM2wVBLBwhxucc5FwAAABQAAABQSwEC"
      "HgMUAAkACAB9FJddcbnHORcAAAAUAAAABQAAAAAAAAABAAAApIEAAAAAYS50eHRQSwUGAAAAAAEAAQAzAAAASgAAAAAA");
  EXPECT_EQ(Texts(archive, "secret"), "a.txt:hidden hidden hidden ");
  EXPECT_THAT(Texts(archive, "guess"), HasSubstr("failed"));
  EXPECT_THAT(Texts(archive), HasSubstr("failed"));
}

// Each byte of the archive is damaged once, and it is cut at each byte. A wrong byte in a date, for example, does no
// harm.
TEST_F(ZipTest, ADamagedArchiveFailsOrStillGivesTheRightTexts) {
  const std::string whole =
      MakeZip({{"a", std::string(300, 'x') + "end", DateTime::Of(2026, 12, 18, 6)}, {"b", "second", {}}});
  const std::string texts = Texts(whole);
  EXPECT_EQ(texts, "a:" + std::string(300, 'x') + "end b:second ");
  int failures = 0;
  for (std::size_t i = 0; i < whole.size(); ++i) {
    std::string damaged = whole;
    damaged[i] = char(damaged[i] ^ 0x5A);
    const std::string found = Texts(damaged), cut = Texts(whole.substr(0, i));
    EXPECT_THAT(cut, HasSubstr("failed")) << "cut at " << i;
    failures += found.starts_with("failed");
    if (!found.starts_with("failed")) { EXPECT_THAT(found, HasSubstr(std::string(300, 'x') + "end ")) << i; }
  }
  EXPECT_GT(failures, int(whole.size() / 3));
  EXPECT_EQ(Texts(MakeZip({})), "");
}
