#include "resources/service/asset_service.h"

#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "resources/bundles/ab_manager.h"

Routine AssetService::Initialize() {
  GetNode().KeepAcrossScenes();
  const std::string folder = "/" + ABManager::GetAndroidAssetRelativePath(), packed = FrameApplication::AssetPath();
  ABManager::BaseDownloadingURL = packed + folder;
  ABManager::FilesRootPath = (Build::IsEditor ? FrameConfig::EditorAssetBundleFileRelativePath() : packed) + folder;
  const auto manifest = ABManager::Initialize(ABManager::BaseDownloadingURL + ABManager::PlatformFolder());
  const auto isOpen = [manifest] { return manifest->IsDone(); };
  co_await Until(isOpen);
  if (const Ref<Bundle> bundle = manifest->Get())
    ABManager::SetManifest(bundle->Load<BundleManifest>(BundleManifest::name));
  Services::AddService<IAssetService>(this);
}
