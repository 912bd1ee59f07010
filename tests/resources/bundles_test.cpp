#include <gmock/gmock.h>

#include "core/files/file_util.h"
#include "lobby/bag/backpack_module.h"
#include "platform/failure.h"
#include "proto/bag.h"
#include "resources/bundles/collection_pools.h"
#include "resources/bundles/qv_asset_pool.h"
#include "resources/resource_manager.h"
#include "support/bundles.h"
#include "support/config.h"
#include "support/engine.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// The bundle images_itemicon has pictures. It needs shader_ui, which needs shader_common.
class BundlesTest : public EngineTest {
 protected:
  BundlesTest() {
    packed.Write("images_itemicon", "Sprite sword_01\nTexture sword_01\nSprite shield\n");
    packed.Write("shader_ui", "Material ui\n");
    packed.Write("shader_common", "Material common\n");
    packed.UseManifest("Bundle images_itemicon shader_ui\nBundle shader_ui shader_common\n");
  }
  static ABManager& Manager() { return *ABManager::Instance(); }
  static bool IsOpen(const std::string& name) { return bool(Manager().GetBundleInfo(name)); }
  void LoadAsync(const std::string& name, int prority = 0) {
    const auto onLoaded = [this, name](const auto& bundle) {
      loaded.push_back(name);
      EXPECT_EQ(bundle, Manager().GetBundleInfo(name));
    };
    Manager().LoadAbAsync(name, onLoaded, prority);
  }

  void RunFrames(int count) {
    for (; count > 0; --count) RunFrame(0);
  }
  PackedBundles packed;
  std::vector<std::string> loaded;  // the names of the bundles, in the order of the callbacks
};

}  // namespace

TEST_F(BundlesTest, OpensTheNeededBundlesWithAPicture) {
  const auto sword = ResourceManager::Load<Sprite>("Images/ItemIcon/sword_01");
  ASSERT_TRUE(sword);
  EXPECT_EQ(Manager().GetBundleInfo("shader_common")->refCount, 2) << "both other bundles need it";
  EXPECT_THAT(Manager().GetBundleInfo("shader_ui")->depChildren, ElementsAre("images_itemicon"));  // needs shader_ui
}

TEST_F(BundlesTest, FindsAnAssetByItsTypeItsFolderAndItsExactName) {
  const auto sword = ResourceManager::Load<Sprite>("Images/ItemIcon/sword_01");
  ASSERT_TRUE(sword);
  EXPECT_EQ(ResourceManager::Load<Sprite>("images/itemicon/sword_01"), sword) << "the case of the folder is ignored";
  EXPECT_TRUE(ResourceManager::Load<Texture>("Images/ItemIcon/sword_01"));
  EXPECT_FALSE(ResourceManager::Load<Material>("Images/ItemIcon/sword_01"));
  EXPECT_FALSE(ResourceManager::Load<Sprite>("Images/ItemIcon/Sword_01"));
  EXPECT_FALSE(ResourceManager::Load<Sprite>("Images/Missing/sword_01"));
}

TEST_F(BundlesTest, UsesThePackagesBundlesWhenTheDownloadedVersionCannotBeRead) {
  const std::filesystem::path folder = ABManager::EXTERNAL_FOLDER(), versionFile = QVAssetPool::VersionFile();
  const std::string description = (folder / GameEnvironment::Instance().assetConfigFile).string();
  const std::string hash(32, 'a');
  std::filesystem::create_directories(folder);
  // Version 5 was downloaded, and has one bundle.
  FileUtils::SaveFile(description, "ver=5\n\nimages_itemicon|1|" + hash + "\n\n");
  FileUtils::SaveFile(versionFile.string(), "5");
  constexpr bool ofDownload = true;
  QVAssetPool pool;
  pool.LoadExternal();
  EXPECT_TRUE(pool.GetAssetbundleDesc("images_itemicon", ofDownload));

  std::filesystem::remove(versionFile);
  std::filesystem::create_symlink("/proc/self/mem", versionFile);  // this file can be opened, but not read
  ErrorLog errors;
  pool.LoadExternal();
  EXPECT_FALSE(pool.GetAssetbundleDesc("images_itemicon", ofDownload));
  EXPECT_THAT(errors.Take(), ElementsAre(HasSubstr("cannot read")));
  std::filesystem::remove(versionFile);
  std::filesystem::remove(description);
}

TEST_F(BundlesTest, ClosesABundleFiveSecondsAfterItsLastUse) {
  const auto unload = [&] {
    Manager().UnloadUnusedBundle();
    Manager().UnloadUnusedBundle();  // the bundles that the closed ones needed
  };
  RunFrame(0);  // the time begins with the first frame
  auto sword = ResourceManager::Load<Sprite>("Images/ItemIcon/sword_01");
  RunFrame(6);
  unload();
  EXPECT_TRUE(IsOpen("images_itemicon") && IsOpen("shader_common"));  // the sword is still in use
  ResourceManager::Load<Sprite>("Images/ItemIcon/shield");
  sword = nullptr;
  RunFrame(4.9);
  unload();
  EXPECT_TRUE(IsOpen("images_itemicon"));  // 4.9 s after the shield was loaded
  RunFrame(0.2);
  unload();
  EXPECT_FALSE(IsOpen("images_itemicon") || IsOpen("shader_ui") || IsOpen("shader_common"));
  EXPECT_TRUE(ResourceManager::Load<Sprite>("Images/ItemIcon/sword_01"));
}

TEST_F(BundlesTest, OpensNeededBundlesFirstOverSeveralFrames) {
  LoadAsync("images_itemicon");
  LoadAsync("shader_common");
  LoadAsync("images_itemicon");
  RunFrame(0);
  EXPECT_THAT(loaded, IsEmpty());
  RunFrames(5);
  EXPECT_THAT(loaded, ElementsAre("shader_common", "images_itemicon", "images_itemicon"));
  EXPECT_EQ(Manager().GetBundleInfo("shader_common")->refCount, 2);
  LoadAsync("images_itemicon");  // is open already, so the next frame calls back
  RunFrame(0);
  EXPECT_EQ(loaded.size(), 4u);
}

TEST_F(BundlesTest, OpensTheNeededBundlesOfAnUrgentRequestFirst) {
  packed.Write("sound_a", "AudioClip a\n");  // no bundle needs it, so it isn't in the manifest
  LoadAsync("sound_a");
  LoadAsync("shader_common");
  LoadAsync("images_itemicon", 1);  // a higher priority than 0. The bundles that it needs get it, too
  RunFrames(5);
  EXPECT_THAT(loaded, ElementsAre("shader_common", "sound_a", "images_itemicon"));
}

// Opening the three bundles takes four frames. In each round, the picture is loaded in a later one of them.
TEST_F(BundlesTest, CompletesARequestOnceWhenTheBundleIsUsedMeanwhile) {
  for (int frames = 0; frames < 4; ++frames) {
    SCOPED_TRACE(frames);
    loaded.clear();
    LoadAsync("images_itemicon");
    RunFrames(frames);
    EXPECT_TRUE(ResourceManager::Load<Sprite>("Images/ItemIcon/shield"));
    RunFrames(5);
    EXPECT_EQ(loaded.size(), 1u);
    Manager().RemoveAll();
  }
}

TEST_F(BundlesTest, OpensTheBundlesOfARequestAgainWhenTheyAreClosedMeanwhile) {
  for (int frames = 0; frames < 4; ++frames) {
    SCOPED_TRACE(frames);
    loaded.clear();
    LoadAsync("images_itemicon");
    RunFrames(frames);
    Manager().RemoveAll();
    RunFrames(6);
    EXPECT_EQ(loaded.size(), 1u);
    EXPECT_TRUE(IsOpen("images_itemicon") && IsOpen("shader_common"));
    EXPECT_TRUE(ResourceManager::Load<Sprite>("Images/ItemIcon/shield"));
    Manager().RemoveAll();
  }
}

TEST_F(BundlesTest, OpensABundleAgainThatWasClosedBeforeItsCallbacks) {
  const auto useBundle = [] { ResourceManager::Load<Sprite>("Images/ItemIcon/shield"); };
  const struct {
    const char* name;
    std::function<void()> close;
  } cases[] = {
      {"a needed bundle", [] { Manager().RemoveBundle("shader_common"); }},
      // Using the bundle opens it at once, so that it can be closed.
      {"the requested bundle", [&] { useBundle(), Manager().RemoveBundle("images_itemicon"); }},
      {"the requested bundle, which is then used again",
       [&] { useBundle(), Manager().RemoveBundle("images_itemicon"), useBundle(); }},
  };
  for (const auto& one : cases) {
    for (int frames = 0; frames < 5; ++frames) {
      SCOPED_TRACE(std::string(one.name) + " after frames: " + std::to_string(frames));
      loaded.clear();
      LoadAsync("images_itemicon");
      RunFrames(frames);
      const bool isOver = !loaded.empty();
      EXPECT_EQ(isOver, frames == 4);  // opening the three bundles takes four frames
      one.close();
      RunFrames(6);
      EXPECT_EQ(loaded.size(), 1u);
      if (!isOver) {
        EXPECT_TRUE(Manager().GetBundleInfo("images_itemicon")->Load<Sprite>("shield"));
        EXPECT_TRUE(IsOpen("shader_common"));
      }
      Manager().RemoveAll();
    }
  }
}

TEST_F(BundlesTest, GivesAnOpenBundleToEachCallbackThoughTheFirstOneClosesIt) {
  std::vector<Ref<Sprite>> taken;
  for (int i = 0; i < 2; ++i) {
    Manager().LoadAbAsync("images_itemicon", [&](const Ref<AssetBundleInfo>& bundle) {
      taken.push_back(bundle->Load<Sprite>("shield"));
      Manager().RemoveBundle("images_itemicon");
    });
  }
  RunFrames(9);
  EXPECT_EQ(taken.size(), 2u);
  EXPECT_THAT(taken, testing::Each(testing::IsTrue()));
}

TEST_F(BundlesTest, OpensAndReportsBundlesThatNeedEachOther) {
  packed.Write("atlas_a", "Sprite a\n");
  packed.Write("atlas_b", "Sprite b\n");
  packed.Write("atlas_c", "Sprite c\n");
  ErrorLog log;
  packed.UseManifest("Bundle atlas_a atlas_b\nBundle atlas_b atlas_c\nBundle atlas_c atlas_a\n");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("atlas_a atlas_b atlas_c")));
  LoadAsync("atlas_b");
  LoadAsync("atlas_a");
  RunFrames(8);
  EXPECT_EQ(loaded.size(), 2u);
  EXPECT_TRUE(ResourceManager::Load<Sprite>("Atlas/c"));
  Manager().RemoveAll();
  EXPECT_TRUE(ResourceManager::Load<Sprite>("Atlas/c"));
  EXPECT_TRUE(IsOpen("atlas_a") && IsOpen("atlas_b"));
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(LobbyTest, ShowsTheBagWithoutPicturesWhenTheirBundlesAreMissing) {
  const PackedBundles packed;
  packed.UseManifest("");
  const auto bread = server.Account(77).bag[1] = Make<TBagSlot>();  // 77: the account of a LobbyTest
  bread->usIndex = 1;
  bread->iItemID = items::bread;
  bread->iItemCount = 7;
  BackPack_Module::GetModule().SendPropAllDataReq();
  App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
  for (int i = 0; i < 9; ++i) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("7"));
  EXPECT_FALSE(ResourceManager::Load<Sprite>("Images/ItemIcon/icon_coin"));
}

// The file begins with the version and a line that isn't used. Then each bundle has two lines: its name, check sum and
// hash, and then its assets, each with the bytes that it takes in the memory.
TEST(QVAssetPool, ReadsDescriptionsOfBundles) {
  const std::string hash = "0123456789abcdef0123456789abcdef";
  constexpr bool ofPackage = false, ofDownload = true;
  QVAssetPool pool;
  pool.Load("ver=120003\r\nignored\r\nui/main|4096|" + hash + "\r\nIcon,9|icon,2048|bg,x|bad\r\n");
  EXPECT_EQ(pool.ResourceVersion, 120003);
  EXPECT_EQ(QVAssetPool::ToBaseVersion(pool.ResourceVersion), 1);  // of the game that it is for: 120003 / 100000
  EXPECT_EQ(pool.GetAssetBundleCRC("ui/main", ofPackage), 4096u);
  EXPECT_EQ(pool.GetAssetBundleHash("ui/main", ofPackage), hash);
  EXPECT_EQ(pool.GetAssetDesc("ui/main", "icon", ofPackage)->MemorySize, 2048);
  EXPECT_EQ(pool.GetAssetDesc("ui/main", "ICON", ofPackage)->MemorySize, 9);  // differs in case: the first one
  EXPECT_EQ(pool.GetAssetDesc("ui/main", "bg", ofPackage)->MemorySize, 0);
  EXPECT_FALSE(pool.GetAssetDesc("ui/main", "bad", ofPackage) || pool.GetAssetbundleDesc("ui/main", ofDownload));
  EXPECT_TRUE(pool.GetAssetbundleDesc("Android", ofPackage));  // the manifest's own bundle
}

// A damaged line only ends the list. The whole file is refused if it has no version, or ends within a bundle, or names
// one twice.
TEST(QVAssetPool, ReadsDescriptionsUpToADamagedLine) {
  const std::string hash = "0123456789abcdef0123456789abcdef";
  constexpr bool ofPackage = false;
  QVAssetPool pool;
  ErrorLog log;
  pool.Load("7\n\na|1|" + hash + "\n\nb|-1|" + hash + "\n\nc|1|" + hash + "\n\n");  // b has a wrong check sum
  EXPECT_EQ(log.Take().size(), 1u);
  EXPECT_TRUE(pool.GetAssetbundleDesc("a", ofPackage) && pool.GetAssetbundleDesc("Android", ofPackage));
  EXPECT_FALSE(pool.GetAssetbundleDesc("b", ofPackage) || pool.GetAssetbundleDesc("c", ofPackage));
  EXPECT_THROW(pool.Load("ver=x\n"), Failure);
  EXPECT_THROW(pool.Load("1\n\na|1|" + hash), Failure);
  EXPECT_THROW(pool.Load("1\n\na|1|" + hash + "\n\na|1|" + hash + "\n\n"), Failure);
}

TEST(QVEncUtil, RestoresFilesOfThePackingTool) {
  // After a head of four bytes, the tool combines the text with its key "tulk" by an exclusive or.
  std::string packed("\0\1\2\3", 4);
  for (const auto& [letter, key] : {std::pair('a', 't'), {' ', 'u'}, {'b', 'l'}, {'u', 'k'}, {'n', 't'}, {'!', 'u'}})
    packed += char(letter ^ key);
  EXPECT_TRUE(QVEncUtil::IsEncryped(packed, 0));
  EXPECT_FALSE(QVEncUtil::IsEncryped(packed.substr(0, 7), 0) || QVEncUtil::IsEncryped(packed, 1));
  EXPECT_EQ(QVEncUtil::DecryptBytesWithHead(packed), "a bun!");
}

TEST(GameEnvironment, HasAFolderForCodeUpdates) {
  EXPECT_THAT(GameEnvironment::AssemblyPath(), testing::EndsWith("/Game/AssetsAssemblyFolder/AssemblyFile"));
}

TEST(CollectionPool, ReturnsAnEmptyCollectionThatKeepsItsMemory) {
  auto names = ListPool<std::string>::Get();
  names.resize(100);
  const auto* const memory = names.data();
  ListPool<std::string>::Release(std::move(names));
  names = ListPool<std::string>::Get();
  EXPECT_TRUE(names.empty());
  EXPECT_EQ(names.data(), memory);
}
