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
    if (!root->kept) root->Destroy();
  }
}

std::function<bool()> Scenes::Load(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  const auto state = std::make_shared<std::optional<bool>>();  // whether it could be built, once it is over
  Engine::NextFrame([name, build = build->second, state] {
    *state = false;
    Engine::DestroyScene();
    current = name;
    build();
    *state = true;
  });
  return [state, name] {
    if (*state == false) throw Failure("the scene " + name + " could not be built");
    return state->has_value();
  };
}

void AddScene(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  build->second();
}
