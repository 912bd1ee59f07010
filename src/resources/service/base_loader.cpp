/*
 * Opens a bundle, waits over several frames until it is there, takes a clone or a scene from it
 * and then ends that load, while a derived class can delay a scene through PrapareLevelload().
 */
#include "resources/service/base_loader.h"

#include "platform/engine/added_scene.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "resources/service/asset_bundle_manager.h"

Routine BaseLoader::Load(std::string bundlePath, std::string assetName) {
  const std::string bundle = LowerCase(bundlePath);
  const auto opened = AssetBundleManager::LoadAssetAsync(bundle, "", nullptr);
  if (!opened) co_return;
  const auto isOpen = [opened] { return opened->IsDone; };
  co_await Until(isOpen);
  if (const Node* const original = Assets::FindTemplate(assetName)) original->Clone();
  AssetBundleManager::UnloadAssetBundle(bundle);
}

Routine BaseLoader::LoadLevel(std::string bundlePath, std::string sceneName, bool additive, bool asynchronous) {
  const std::string bundle = LowerCase(bundlePath);
  co_await Ended(Run(PrapareLevelload()));
  if (asynchronous) {
    const auto opened = AssetBundleManager::LoadAssetAsync(bundle, "", nullptr);
    if (!opened) co_return;
    const auto isOpen = [opened] { return opened->IsDone; };
    co_await Until(isOpen);
  }
  // After the asynchronous opening this only fetches the bundle and adds no load, so the single
  // unload at the end matches the one load made above.
  if (AssetBundleManager::LoadAndGetAbSync(bundle)) {
    if (additive)
      LoadSceneAdditively(sceneName);
    else
      co_await Until(Scenes::Load(sceneName));
  }
  AssetBundleManager::UnloadAssetBundle(bundle);
}
