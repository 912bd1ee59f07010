// Which scene the client is in, for every thread. The root behaviour sets it.
#pragma once

#include <atomic>

enum class ESceneState { None = -1, Lobby, Battle };

struct CGameBootState {
  static inline std::atomic<ESceneState> SceneState = ESceneState::None;
  static bool IsBattleState() { return SceneState == ESceneState::Battle; }
  static bool IsLobbyState() { return SceneState == ESceneState::Lobby; }
};
