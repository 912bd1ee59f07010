#include "battle/world/config_mgr.h"

#include <gmock/gmock.h>

#include "battle/sync/serializer.h"
#include "platform/engine/assets.h"
#include "support/config.h"
#include "support/failures.h"

using testing::Contains;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// A data file with these numbers, from the lowest byte of each to its highest.
template <class... T>
std::string MakeFile(T... values) {
  Serializer writer;
  (writer.Write(values), ...);
  return writer.CopyData();
}

struct BattleFiles : testing::Test {
  BattleFiles() { LoadSampleGame(); }
  ~BattleFiles() override { LoadSampleGame(); }  // removes the files of the test
  const Ref<ConfigMgr> files = Make<ConfigMgr>();
};

TEST_F(BattleFiles, LoadsTheBodiesThatTheCharacterTableAsksFor) {
  // Each character's name tells what is odd about the file of his body.
  constexpr int good = 119901, notAskedFor = 119902, cutOff = 119903, missing = 119904, ofUnknownShape = 119905;
  LoadConfig("[Character_Char]\niID iReadCollider\n119901 1\n119902 0\n119903 1\n119904 1\n119905 1\n");
  // The shape, and then center and size in mm.
  const auto bodyFile = [](int shape) { return MakeFile(shape, 10, 500, 20, 300, 1000, 400); };
  const auto addBody = [](int character, const std::string& file) {
    Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(character), file);
  };
  constexpr int capsule = 1, unknownShape = 2;
  addBody(good, bodyFile(capsule));
  addBody(notAskedFor, bodyFile(capsule));
  addBody(cutOff, bodyFile(capsule).substr(0, 27));  // of 28 bytes
  addBody(ofUnknownShape, bodyFile(unknownShape));
  ErrorLog errors;
  files->CallAwake();

  const CustomColliderData* const body = files->GetColliderData(good);
  ASSERT_TRUE(body);
  EXPECT_EQ(body->ColliderType, CostomColliderType::Capsule);
  EXPECT_EQ(std::tuple(body->centerX, body->centerY, body->centerZ), std::tuple(10, 500, 20));
  EXPECT_EQ(std::tuple(body->x, body->y, body->z), std::tuple(300, 1000, 400));
  for (const int character : {notAskedFor, cutOff, missing, ofUnknownShape}) {
    EXPECT_FALSE(files->GetColliderData(character)) << character;
  }
  // The log also has errors about other files, which don't exist here.
  EXPECT_THAT(errors.Take(), Contains("LoadTextBytes error path: ColliderCfg/ColliderCfg_119904"));
  EXPECT_THAT(TakeFailures(), UnorderedElementsAre("ColliderCfg/ColliderCfg_119903: a battle data file is too short",
                                                   "ColliderCfg/ColliderCfg_119905: a body of an unknown shape"));
}

TEST_F(BattleFiles, LoadsTheClipsOfAFigureExceptFromADamagedFile) {
  constexpr int good = 119901, damaged = 119902;     // figures
  constexpr int firstClip = 0;                       // an EAnimDefine
  const auto addClips = [](int figure, int count) {  // the file has one clip of 0.5 s, and says how many it has
    Assets::AddFile(ConfigMgr::AnimCfgPath + std::to_string(figure), MakeFile(count, firstClip, 0.5_fp));
  };
  addClips(good, 1);
  addClips(damaged, 1'000'000);
  const auto clips = files->GetAnimatorCfg(good);
  ASSERT_TRUE(clips);
  ASSERT_EQ(clips->size(), 1u);
  EXPECT_EQ(clips->front().length, 0.5_fp);
  EXPECT_FALSE(files->GetAnimatorCfg(damaged));
  EXPECT_THAT(TakeFailures(), ElementsAre("AnimCfg/AnimCfg_119902: a battle data file is too short"));
}

TEST_F(BattleFiles, KeepsTheMapsOfAllLevelsUntilCallDestroy) {
  LoadSampleGame();  // its two levels have these maps
  const std::string maps[] = {"Map/Cfg/eChapter/Main1/OldRoad", "Map/Cfg/eChapter/Main1/Ruins"};
  for (const std::string& map : maps) Assets::AddFile(map, "old");
  files->CallAwake();
  for (const std::string& map : maps) Assets::AddFile(map, "new");  // as after a download
  for (const std::string& map : maps) EXPECT_EQ(files->LoadTmxStr(map), "old");
  files->CallDestroy();
  for (const std::string& map : maps) EXPECT_EQ(files->LoadTmxStr(map), "new");
}

}  // namespace
