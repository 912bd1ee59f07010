// Real bundles for a test: files in a folder of their own, as the packing side writes them.
//   packed.Write("images_itemicon", "Sprite sword_01\n");
//   packed.Open("Bundle images_itemicon shader_ui\n");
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
  // The manager that there is, or a new one, looks here from now on.
  void Open(const std::string& manifest) const {
    FileUtils::SaveFile(folder + "Android", manifest);
    ABManager::FilesRootPath = ABManager::BaseDownloadingURL = folder;
    const auto opened =
        ABManager::Instance() ? BundleRequest::Start(folder + "Android", 0) : ABManager::Initialize(folder + "Android");
    ABManager::TakeManifest(opened);
  }

  const std::string folder = Folders::persistent + "/package/";
};
