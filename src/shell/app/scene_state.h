// The scene that the client shows or loads. ClientBoot sets it, and any thread may read it.
#pragma once

#include <atomic>

enum class ESceneState { None = -1, Lobby, Battle };

struct CGameBootState {
  static inline std::atomic<ESceneState> SceneState = ESceneState::None;
  static bool IsBattleState() { return SceneState == ESceneState::Battle; }
  static bool IsLobbyState() { return SceneState == ESceneState::Lobby; }
};
