// Writes asset bundles for a test into a folder of its own:
//   packed.Write("images_itemicon", "Sprite sword_01\n");      // a bundle with one picture
//   packed.UseManifest("Bundle images_itemicon shader_ui\n");  // this bundle needs the bundle shader_ui
#pragma once

#include <filesystem>

#include "core/files/file_util.h"
#include "platform/device.h"
#include "resources/bundles/ab_manager.h"
#include "resources/bundles/qv_enc_util.h"

class PackedBundles {
 public:
  PackedBundles() {
    std::filesystem::remove_all(folder);  // the bundles of the test before
    std::filesystem::create_directories(folder);
  }
  ~PackedBundles() {
    ABManager::FilesRootPath = ABManager::BaseDownloadingURL = "";
    ABManager::SetManifest(nullptr);
  }
  void Write(const std::string& bundle, const std::string& lines) const {
    FileUtils::SaveFile(folder + bundle, QVEncUtil::PackOffset(lines));  // all bundles begin with some zeros
  }
  // Writes the manifest, which is the list of all bundles, and makes ABManager use it and this folder. The manager is
  // created if there is none, and ends with the scene of the test.
  void UseManifest(const std::string& manifest) const {
    const std::string file = folder + "Android";  // its name on each platform
    FileUtils::SaveFile(file, manifest);
    ABManager::FilesRootPath = ABManager::BaseDownloadingURL = folder;
    constexpr std::size_t offset = 0;  // without zeros at the beginning
    ABManager::SetManifestFrom(ABManager::Instance() ? BundleRequest::Start(file, offset)
                                                     : ABManager::Initialize(file));
  }

  const std::string folder = Folders::persistent + "/package/";
};
