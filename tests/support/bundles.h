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
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
  }
  ~PackedBundles() { ABManager::FilesRootPath = ABManager::BaseDownloadingURL = ""; }
  void Write(const std::string& bundle, const std::string& lines) const {
    FileUtils::SaveFile(folder + bundle, QVEncUtil::PackOffset(lines));
  }
  // Writes the manifest, and makes ABManager use this folder.
  void UseManifest(const std::string& manifest) const {
    FileUtils::SaveFile(folder + "Android", manifest);
    ABManager::FilesRootPath = ABManager::BaseDownloadingURL = folder;
    const auto opened =
        ABManager::Instance() ? BundleRequest::Start(folder + "Android", 0) : ABManager::Initialize(folder + "Android");
    ABManager::SetManifestFrom(opened);
  }

  const std::string folder = Folders::persistent + "/package/";
};
