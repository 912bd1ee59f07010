// write_content, the program that packs the sample game, refuses skills of which it would ignore a part. Its checks of
// the tables are tested in blob_test.cpp.
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

#include "support/config.h"

namespace {

// Packs a game that only has these skills, and returns the errors.
std::string PackErrors(std::string_view skills) {
  const auto folder = std::filesystem::temp_directory_path() / ("packing" + std::to_string(std::random_device()()));
  std::filesystem::create_directories(folder / "skillCfg");
  std::ofstream(folder / "skillCfg/skills.json") << skills;
  std::ofstream(folder / "list") << "skillCfg/skills.json\n";
  const std::string program = "'" + SampleGameFolder() + "/../packer/write_content'", path = folder.string();
  const std::string command = program + " " + path + " " + path + "/list " + path + "/packed 2> " + path + "/errors";
  const bool failed = std::system(command.c_str()) != 0;
  std::ostringstream errors;
  errors << std::ifstream(folder / "errors").rdbuf();
  std::filesystem::remove_all(folder);
  EXPECT_EQ(failed, !errors.str().empty()) << skills;
  return errors.str();
}

}  // namespace

// Of two members with the same name, a JSON reader would only keep the last. Members that are called // are remarks.
TEST(WriteContent, RefusesFieldsThatAreThereTwiceOrMisspelled) {
  const std::pair<const char*, const char*> faults[] = {
      {R"({"10011": {"SkillCD": 5}, "10021": {}, "10011": {}})", "10011 is there twice"},
      {"{\"10011\":{},\n\t\"10011\"\n: {}}", "10011 is there twice"},
      {R"({"10011": {}, "1001\u0031": {}})", "10011 is there twice"},
      {R"({"10021": {"Actions": [{"StartTime": 5, "StartTime": 6}]}})", "StartTime is there twice"},
      {R"({"10011": {"SkillCDs": 5}})", "SkillCDs"}};
  for (const auto& [skills, fault] : faults) EXPECT_THAT(PackErrors(skills), testing::HasSubstr(fault)) << skills;
  EXPECT_EQ(PackErrors(R"({
    "//": "\"10011\": {}, \"10011\": {}", "//": "another remark",
    "10011": {"Actions": [{"StartTime": 5}, {"StartTime": 5}], "Emitters": [{"StartTime": 5}]},
    "10021": {"//": "10011", "//": "10021", "Actions": [{"StartTime": 5, "Args": [{"StrValue": "10011"}]}]}})"),
            "");
}
