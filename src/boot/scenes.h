// The scenes of the client. A row says how a scene is built and started. Leaving works the same for all scenes: see
// ClientBoot::LeaveScene.
#pragma once

#include <optional>

#include "shell/app/scene_state.h"

class Node;
class SceneLauncher;

struct SceneRow {
  const char* name;
  void (*build)();                                   // creates its objects
  std::optional<ESceneState> state;                  // empty: as in the scene before
  SceneLauncher& (*launch)(Node& client) = nullptr;  // starts its cores; null: a scene without a hero
  int music = 0;                                     // a sound id; 0: none of its own
  void (*begin)() = nullptr;                         // called before `launch`; null: nothing to do
  bool IsBattle() const { return state == ESceneState::Battle; }
};

extern const SceneRow mainStartScene, lobbyScene, battleScene, selectRoleScene;

// Registers these scenes, and "Boot": loading that one starts the client.
void RegisterScenes();
