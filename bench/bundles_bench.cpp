// How long it takes to find a picture that has been loaded before.
#include <benchmark/benchmark.h>

#include "platform/engine/engine.h"
#include "resources/resource_manager.h"
#include "support/bundles.h"

namespace {

// All 500 pictures of its bundle are in use. Target: 1 us.
void LoadUsedPicture(benchmark::State& state) {
  const PackedBundles packed;
  std::string lines;
  for (int i = 0; i < 500; ++i) lines += "Sprite icon_" + std::to_string(i) + "\n";
  packed.Write("images_itemicon", lines);
  packed.UseManifest("Bundle images_itemicon\n");
  std::vector<Ref<Sprite>> pictures;
  for (int i = 0; i < 500; ++i)
    pictures.push_back(ResourceManager::Load<Sprite>("Images/ItemIcon/icon_" + std::to_string(i)));
  const std::string path = "Images/ItemIcon/icon_250";
  for (auto _ : state) benchmark::DoNotOptimize(ResourceManager::Load<Sprite>(path));
  if (ResourceManager::Load<Sprite>(path) != pictures[250]) state.SkipWithError("another picture");
  Engine::Quit();
}
BENCHMARK(LoadUsedPicture);

}  // namespace
