// The pause and the time scale of the whole game, and the callbacks of each frame. Main thread.
#pragma once

#include "platform/concurrent_handlers.h"
#include "platform/engine/node.h"
#include "platform/handler.h"

// The size of the screen, and the pause of the game. Pauses are counted: the game goes on when all have ended.
class CGameMgr {
 public:
  static CGameMgr& Instance();
  void Init();                                                  // reads the size of the screen, and ends all pauses
  void FollowScreen();                                          // called in each frame: the player may unfold his phone
  HandlerList<> onResize;                                       // the size of the screen has changed
  static constexpr int DesignWidth = 1280, DesignHeight = 720;  // pixels; the size for which windows are laid out
  static bool Paused() { return Instance().bPause > 0; }
  void EndAllPauses() { bPause = 0; }         // a scene that ends may leave some; leaves the time scale as it is
  static inline void (*onPause)() = nullptr;  // removes floating tips, which would stand still on the screen
  void SetTimeScale(float scale);

  int ScreenWidth, ScreenHeight;  // pixels
  float ScreenRatio;              // height / width
  float WidthScale, HeightScale;  // screen / design
  float WidthScaleAll;            // for a layer that is scaled by height: makes it fit the width, too

  // --- nothing here calls these
  void SetPause(bool pause);

 private:
  CGameMgr() { Init(); }
  void ReadScreenSize();
  int bPause = 0;  // how many pauses there are
};

// Calls handlers once a frame. They get the length of the frame in seconds.
class CGameUpdater : public Component {
 public:
  using TimeHandler = Handler<float>;
  using Action = Handler<>;
  // The first call creates the updater, and has to come from the main thread; later ones may come from any thread. With
  // IgnoreTimeScale or bFixed, the handler is also called during a pause, and gets real seconds.
  static void AddToUpdater(const TimeHandler& handler, bool IgnoreTimeScale = false);
  static void RemoveFromUpdater(const TimeHandler& handler);
  static void AddUpdateUI(const TimeHandler& handler, bool bFixed = false);  // called after those of AddToUpdater
  static void RemoveUpdateUI(const TimeHandler& handler);

  // The updater of a node. It has its own lists of handlers, and ends with the node.
  static CGameUpdater& GetObject(Node& node);
  ConcurrentHandlers<float> OnUpdateFixedTime, OnUpdateUIFixedTime;  // in real seconds, also during a pause
  ConcurrentHandlers<float> onUpdate, onUpdateUI;
  ConcurrentHandlers<> onLateUpdate, onFixedUpdate;  // after the others; 50 times per second of game time

  static float DeltaTime();       // s of game time since the last frame
  static float DeltaFixedTime();  // s of real time since the last frame

  // --- nothing here calls these
  static void AddLateUpdate(const Action& action) { GetUpdater().onLateUpdate.Add(action); }
  static void RemoveLateUpdate(const Action& action);
  // Called 50 times per second of game time.
  static void AddFixedUpdate(const Action& action) { GetUpdater().onFixedUpdate.Add(action); }
  static void RemoveFixedUpdate(const Action& action);
  static void UpdaterDispose();
  static float TimeAlive();         // s of game time since the start
  static float unscaleAliveTime();  // s of real time since the start

 private:
  static CGameUpdater& GetUpdater();
  void Update() override;
  void LateUpdate() override;

  double sinceFixedUpdate = 0;  // s
  static inline Weak<CGameUpdater> updater;
};
