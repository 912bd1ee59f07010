#include <map>
#include <memory>
#include <optional>

#include "platform/engine/added_scene.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

static std::map<std::string, void (*)()> builders;
static std::string current;

void Scenes::Add(std::string name, void (*build)()) { builders[std::move(name)] = build; }
const std::string& Scenes::Current() { return current; }

void Engine::DestroyScene() {
  for (const auto& root : std::vector(roots)) {
    if (!root->keptAcrossScenes) root->Destroy();
  }
}

std::function<bool()> Scenes::Load(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  const auto isBuilt = std::make_shared<std::optional<bool>>();  // empty: not yet; false: build() has thrown
  Engine::CallInNextFrame([name, build = build->second, isBuilt] {
    *isBuilt = false;
    Engine::DestroyScene();
    current = name;
    build();
    *isBuilt = true;
  });
  return [isBuilt, name] {
    if (*isBuilt == false) throw Failure("the scene " + name + " could not be built");
    return isBuilt->has_value();
  };
}

void LoadSceneAdditively(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  build->second();
}
