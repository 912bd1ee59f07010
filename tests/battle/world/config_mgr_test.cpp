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

struct BattleFiles : testing::Test {
  BattleFiles() {
    LoadSampleGame();
    LoadConfig("[Character_Char]\niID iReadCollider\n119901 1\n119902 0\n119903 1\n119904 1\n119905 1\n");
  }
  ~BattleFiles() override { LoadSampleGame(); }
  const Ref<ConfigMgr> files = Make<ConfigMgr>();
};

TEST_F(BattleFiles, GiveBodiesAndClipsUnlessAFileIsMissingOrDamaged) {
  const std::string capsule = MakeFile(1, 0, 500, 0, 300, 1000, 300);  // the fields of CustomColliderData
  for (const int id : {119901, 119902}) Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(id), capsule);
  Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(119903), capsule.substr(1));
  Assets::AddFile(ConfigMgr::ColliderCfgPath + std::to_string(119905), MakeFile(2, 0, 500, 0, 300, 1000, 300));
  Assets::AddFile(ConfigMgr::AnimCfgPath + std::to_string(119901), MakeFile(1, 0, 0.5_fp));
  Assets::AddFile(ConfigMgr::AnimCfgPath + std::to_string(119902), MakeFile(1'000'000, 0, 0.5_fp));
  ErrorLog errors;
  files->CallAwake();
  const CustomColliderData* const body = files->GetColliderData(119901);
  ASSERT_TRUE(body);
  EXPECT_EQ(std::tuple(body->ColliderType, body->centerY, body->x, body->y),
            std::tuple(CostomColliderType::Capsule, 500, 300, 1000));
  EXPECT_FALSE(files->GetColliderData(119902));  // there is a file, but iReadCollider is 0
  EXPECT_FALSE(files->GetColliderData(119903) || files->GetColliderData(119904) || files->GetColliderData(119905));
  const auto clips = files->GetAnimatorCfg(119901);
  ASSERT_TRUE(clips);
  EXPECT_EQ(clips->at(0).length, 0.5_fp);
  EXPECT_FALSE(files->GetAnimatorCfg(119902));
  EXPECT_THAT(errors.Take(), Contains("LoadTextBytes error path: ColliderCfg/ColliderCfg_119904"));
  EXPECT_THAT(TakeFailures(),
              UnorderedElementsAre(StartsWith("ColliderCfg/ColliderCfg_119903"),
                                   StartsWith("ColliderCfg/ColliderCfg_119905"), StartsWith("AnimCfg/AnimCfg_119902")));
}

TEST_F(BattleFiles, KeepTheMapsOfAllLevelsUntilCallDestroy) {
  const std::string map = "Map/Cfg/eChapter/Main1/OldRoad";
  LoadSampleGame();
  files->CallAwake();
  const std::string text = files->LoadTmxStr(map);
  Assets::AddFile(map, "changed");
  EXPECT_EQ(files->LoadTmxStr(map), text);
  files->CallDestroy();
  EXPECT_EQ(files->LoadTmxStr(map), "changed");
}

}  // namespace
