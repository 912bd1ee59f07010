// The pause of the whole game, and who is called every frame as long as there is none. Main thread.
#pragma once

#include "platform/engine/node.h"
#include "platform/shared_handlers.h"

// Pauses add up: the game goes on when each has ended.
class CGameMgr {
 public:
  static CGameMgr& Instance();
  void Init();  // for a client that starts: reads the screen, and nothing is paused
  static constexpr int DesignWidth = 1280, DesignHeight = 720;  // that the windows are laid out for
  static bool Paused() { return Instance().bPause > 0; }
  void EndAllPauses() { bPause = 0; }         // of a run that has ended
  static inline void (*onPause)() = nullptr;  // takes away what would stand still on the screen
  void SetTimeScale(float scale);

  int ScreenWidth, ScreenHeight;                 // pixels
  float ScreenRatio;                             // height to width
  float WidthScale, HeightScale, WidthScaleAll;  // to the design; the last keeps the layout's proportions

  // --- nothing here calls these
  void SetPause(bool pause);

 private:
  CGameMgr() { Init(); }
  int bPause = 0;
};

class CGameUpdater : public Component {
 public:
  using TimeHandler = Handler<float>;
  using Action = Handler<>;
  // Whoever adds something creates the updater; once there is one, other threads may add and remove, too. Handlers get
  // the frame's length, unscaled for who ignores pauses.
  static void AddToUpdater(const TimeHandler& handler, bool IgnoreTimeScale = false);
  static void RemoveFromUpdater(const TimeHandler& handler);
  static void AddUpdateUI(const TimeHandler& handler, bool bFixed = false);
  static void RemoveUpdateUI(const TimeHandler& handler);

  // One for a node of its own, which calls who is in its own lists and ends with it.
  static CGameUpdater& GetObject(Node& node);
  SharedHandlers<float> OnUpdateFixedTime, onUpdate, onUpdateUI, OnUpdateUIFixedTime;
  SharedHandlers<> onLateUpdate, onFixedUpdate;

  static float DeltaTime();
  static float DeltaFixedTime();

  // --- nothing here calls these
  static void AddLateUpdate(const Action& action) { GetUpdater().onLateUpdate.Add(action); }
  static void RemoveLateUpdate(const Action& action);
  // 50 times in a second of the game.
  static void AddFixedUpdate(const Action& action) { GetUpdater().onFixedUpdate.Add(action); }
  static void RemoveFixedUpdate(const Action& action);
  static void UpdaterDispose();
  static float TimeAlive();  // scaled, like DeltaTime
  static float unscaleAliveTime();

 private:
  static CGameUpdater& GetUpdater();
  void Update() override;
  void LateUpdate() override;

  double sinceFixedUpdate = 0;  // seconds
  static inline Weak<CGameUpdater> updater;
};
