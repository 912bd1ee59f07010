#include "battle/world/config_mgr.h"

#include <gmock/gmock.h>

#include "battle/sync/serializer.h"
#include "platform/engine/assets.h"
#include "support/config.h"
#include "support/failures.h"

using testing::Contains;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

template <class... T>
std::string MakeFile(T... values) {
  Serializer writer;
  (writer.Write(values), ...);
  return writer.CopyData();
}

// Characters with a file for their bodies, or without one. Their names tell what is wrong with it.
constexpr int good = 119901, notRead = 119902, cutOff = 119903, missing = 119904, ofUnknownShape = 119905;

struct BattleFiles : testing::Test {
  BattleFiles() {
    LoadSampleGame();
    LoadConfig("[Character_Char]\niID iReadCollider\n119901 1\n119902 0\n119903 1\n119904 1\n119905 1\n");
  }
  ~BattleFiles() override { LoadSampleGame(); }
  const Ref<ConfigMgr> files = Make<ConfigMgr>();
};

TEST_F(BattleFiles, LoadsBodiesExceptFromMissingOrDamagedFiles) {
  constexpr int capsuleShape = 1, unknownShape = 2;
  // The shape, the center and the size, as in CustomColliderData.
  const auto bodyFile = [](int shape) { return MakeFile(shape, 0, 500, 0, 300, 1000, 300); };
  const auto addBody = [](int character, const std::string& file) {
    Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(character), file);
  };
  addBody(good, bodyFile(capsuleShape));
  addBody(notRead, bodyFile(capsuleShape));  // but iReadCollider is 0
  addBody(cutOff, bodyFile(capsuleShape).substr(1));
  addBody(ofUnknownShape, bodyFile(unknownShape));
  ErrorLog errors;
  files->CallAwake();

  const CustomColliderData* const body = files->GetColliderData(good);
  ASSERT_TRUE(body);
  EXPECT_EQ(std::tuple(body->ColliderType, body->centerY, body->x, body->y),
            std::tuple(CostomColliderType::Capsule, 500, 300, 1000));
  for (const int character : {notRead, cutOff, missing, ofUnknownShape}) {
    EXPECT_FALSE(files->GetColliderData(character)) << character;
  }
  EXPECT_THAT(errors.Take(), Contains("LoadTextBytes error path: ColliderCfg/ColliderCfg_119904"));  // the missing one
  EXPECT_THAT(TakeFailures(), UnorderedElementsAre(StartsWith("ColliderCfg/ColliderCfg_119903"),
                                                   StartsWith("ColliderCfg/ColliderCfg_119905")));
}

TEST_F(BattleFiles, LoadsTheClipsOfAFigureExceptFromADamagedFile) {
  constexpr int firstClip = 0;                          // an EAnimDefine
  const auto addClips = [](int character, int count) {  // the file has one clip of 0.5 s, and says how many it has
    Assets::AddFile(ConfigMgr::AnimCfgPath + std::to_string(character), MakeFile(count, firstClip, 0.5_fp));
  };
  constexpr int damaged = 119902;
  addClips(good, 1);
  addClips(damaged, 1'000'000);
  const auto clips = files->GetAnimatorCfg(good);
  ASSERT_TRUE(clips);
  EXPECT_EQ(clips->at(0).length, 0.5_fp);
  EXPECT_FALSE(files->GetAnimatorCfg(damaged));
  EXPECT_THAT(TakeFailures(), UnorderedElementsAre(StartsWith("AnimCfg/AnimCfg_119902")));
}

TEST_F(BattleFiles, KeepsTheMapsOfAllLevelsUntilCallDestroy) {
  const std::string map = "Map/Cfg/eChapter/Main1/OldRoad";
  LoadSampleGame();  // with the rows of the levels
  files->CallAwake();
  const std::string text = files->LoadTmxStr(map);
  Assets::AddFile(map, "changed");
  EXPECT_EQ(files->LoadTmxStr(map), text);
  files->CallDestroy();
  EXPECT_EQ(files->LoadTmxStr(map), "changed");
}

}  // namespace
