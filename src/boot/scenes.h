// The scenes of the client. A row says what one consists of, which cores play in it, and what is heard there; how the
// one before is left, whichever it is, stands in ClientBoot::LeaveScene.
#pragma once

#include <optional>

#include "shell/app/scene_state.h"

class Node;
class SceneLauncher;

struct SceneRow {
  const char* name;
  void (*build)();                                   // what stands in it
  std::optional<ESceneState> state;                  // none: the one before stays
  SceneLauncher& (*launch)(Node& client) = nullptr;  // none: nobody plays in it
  int music = 0;                                     // 0: none of its own
  void (*begin)() = nullptr;                         // what it shows first, and what else begins before its cores do
  bool IsBattle() const { return state == ESceneState::Battle; }
};

extern const SceneRow mainStartScene, lobbyScene, battleScene, selectRoleScene;

// Lists them, and "Boot", which starts the client when it is loaded.
void ListScenes();
