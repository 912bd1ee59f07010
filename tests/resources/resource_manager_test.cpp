#include "resources/resource_manager.h"

#include "support/engine.h"

// A bundle has the assets of a folder. But each panel and each picture below Atlas has a bundle of its own.
TEST(ResourceManager, FindsTheBundleAndTheAssetInAPath) {
  const struct {
    const char *path, *bundle, *asset;
  } cases[] = {
      {"Images/ItemIcon/sword_01", "images_itemicon", "sword_01"},
      {"Atlas/Common/btn_ok", "atlas_common_btn_ok", "btn_ok"},
      {"UIPanel/Login/LoginUIPanel", "uipanel_login_loginuipanel", "LoginUIPanel"},
      {"sound", "", ""},
  };
  for (const auto& [path, bundle, asset] : cases) {
    std::string name;
    EXPECT_EQ(ResourceManager::GetAbName(path, name), bundle);
    EXPECT_EQ(name, asset);
  }
}

// Other assets are built into the client.
TEST(ResourceManager, KnowsWhichFoldersAreInBundles) {
  EXPECT_TRUE(ResourceManager::ShouldLoadByAb("IMAGES/ItemIcon/a") && ResourceManager::ShouldLoadByAb("shaders/x/y"));
  EXPECT_FALSE(ResourceManager::ShouldLoadByAb("Map/Cfg/x"));
}

// Without an ABManager, no bundles are opened, and each path in a folder of bundles gives a picture.
TEST_F(EngineTest, LoadsPicturesAtOnceOrInALaterFrame) {
  const auto icon = ResourceManager::Load<Sprite>("Images/ItemIcon/7");
  ASSERT_TRUE(icon);
  Ref<Sprite> later;
  ResourceManager::LoadAnsyc<Sprite>("Images/ItemIcon/7", [&](Ref<Sprite> sprite) { later = sprite; });
  // There is no callback for assets that aren't in bundles.
  ResourceManager::LoadAnsyc<Sprite>("Map/Cfg/x", [](Ref<Sprite>) { ADD_FAILURE(); });
  EXPECT_FALSE(later);
  RunFrame(0);
  EXPECT_EQ(later, icon);
  EXPECT_FALSE(ResourceManager::Load<Sprite>("Map/Cfg/x"));
}
