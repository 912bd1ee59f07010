#include <map>
#include <memory>

#include "platform/engine/added_scene.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

static std::map<std::string, void (*)()> builders;  // by the scene's name
static std::string currentScene;

void Scenes::Add(std::string name, void (*build)()) { builders[std::move(name)] = build; }
const std::string& Scenes::Current() { return currentScene; }

void Engine::DestroyScene() {
  for (const auto& root : std::vector(roots)) {  // a copy, since Destroy() changes the list
    if (!root->keptAcrossScenes) root->Destroy();
  }
}

std::function<bool()> Scenes::Load(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  enum class Progress { Waiting, Building, Built };
  const auto progress = std::make_shared<Progress>(Progress::Waiting);
  Engine::CallInNextFrame([name, build = build->second, progress] {
    *progress = Progress::Building;  // stays if something here throws
    Engine::DestroyScene();
    currentScene = name;
    build();
    *progress = Progress::Built;
  });
  return [progress, name] {
    if (*progress == Progress::Building) throw Failure("the scene " + name + " could not be built");
    return *progress == Progress::Built;
  };
}

void LoadSceneAdditively(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  build->second();
}
