// Packing the sample game fails if a part of its data would be ignored.
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

#include "support/config.h"

namespace {

// Packs a game with these skills, and returns the errors.
std::string PackErrors(std::string_view skills) {
  const auto folder = std::filesystem::temp_directory_path() / ("packing" + std::to_string(std::random_device()()));
  std::filesystem::create_directories(folder / "skillCfg");
  std::filesystem::create_symlink(SampleGameFolder() + "/../packer/write_content", folder / "write_content");
  std::ofstream(folder / "skillCfg/skills.json") << skills;
  std::ofstream(folder / "list") << "skillCfg/skills.json\n";
  const std::string command = "cd " + folder.string() + " && ./write_content . list packed 2> faults";
  const bool failed = std::system(command.c_str()) != 0;
  std::ostringstream faults;
  faults << std::ifstream(folder / "faults").rdbuf();
  std::filesystem::remove_all(folder);
  EXPECT_EQ(failed, !faults.str().empty()) << skills;
  return faults.str();
}

}  // namespace

// Of two members with the same name, a JSON reader would only keep the last.
TEST(WriteContent, RefusesADuplicateSkillOrField) {
  const std::pair<const char*, const char*> faults[] = {
      {R"({"10011": {"SkillCD": 5}, "10021": {}, "10011": {}})", "10011 is there twice"},
      {"{\"10011\":{},\n\t\"10011\"\n: {}}", "10011 is there twice"},
      {R"({"10011": {}, "1001\u0031": {}})", "10011 is there twice"},
      {R"({"10021": {"Actions": [{"StartTime": 5, "StartTime": 6}]}})", "StartTime is there twice"}};
  for (const auto& [skills, fault] : faults) EXPECT_THAT(PackErrors(skills), testing::HasSubstr(fault)) << skills;
  EXPECT_EQ(PackErrors(R"({
    "//": "\"10011\": {}, \"10011\": {}", "//": "another remark",
    "10011": {"Actions": [{"StartTime": 5}, {"StartTime": 5}], "Emitters": [{"StartTime": 5}]},
    "10021": {"//": "10011", "//": "10021", "Actions": [{"StartTime": 5, "Args": [{"StrValue": "10011"}]}]}})"),
            "");
}
