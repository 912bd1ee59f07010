// The loop of rendered frames, their time, and the change of scenes.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/engine/node.h"

class Tween;

// In seconds. All but RealNow() stay the same during a frame. After a long pause, such as a sleep of the device, the
// next frame is as long as the pause.
struct Time {
  static double Delta();  // since the last frame, times `scale`
  static double Now();    // the sum of all Delta()
  static double UnscaledDelta();
  static double UnscaledNow();
  static double RealNow();  // since the first frame; goes on during a frame
  static int FrameCount();
  static inline double scale = 1;  // 0: the game stands still
};

class Engine {
 public:
  static void RunFrame();                                     // the host calls it for each rendered frame
  static inline std::atomic<bool> quitRequested = false;      // any thread sets it, and the host then ends the game
  static void Quit();                                         // calls OnApplicationQuit, and then destroys all nodes
  static void CallInNextFrame(std::function<void()> action);  // calls it at the start of the next frame
  static inline int targetFrameRate = -1;                     // frames a second, for the host; -1: its own choice
  static inline std::atomic<int> mainThreadId = 0;            // ThreadId() of the main thread; 0: there are no nodes
  // Called with each exception that leaves a hook, a routine, a delayed call or a tween, after it was reported.
  static inline void (*onUncaught)(const std::exception& failure) = nullptr;

 private:
  friend Component;
  friend Node;
  friend RunningRoutine;
  friend class Scenes;
  friend struct Input;
  friend class Pointer;
  friend Tween;
  static void ReportUncaught(const char* boundary) noexcept;  // the exception that was just caught
  static void DestroyScene();
  static void RunAll(std::vector<std::function<void()>>& actions, const char* boundary);
  static void StepRoutines(bool endOfFrame);
  static void RunDelayedCalls();
  static void AdvanceTweens();

  // --- hooks of components

  using Components = std::vector<Ref<Component>>;
  static void CallHook(const char* name, Component& component, void (Component::*hook)());  // reports what it throws
  static void RegisterAwake(Component& component);
  static void StartComponents();
  // Calls Update or LateUpdate, and drops the components that have none of their own.
  static void CallHooks(const char* name, void (Component::*hook)(), Components& list, bool Component::*hasOwn);

  // --- state

  static inline std::vector<Ref<Node>> roots;
  static inline bool someNeedLayout = false;                         // Node::needsLayout
  static inline Components awake, starting, updating, lateUpdating;  // all but `starting`: by Component::wakeNumber
  static inline uint64_t lastWakeNumber = 0;
  static inline bool someDestroyed = false;  // of the components in these lists
  static inline std::vector<Ref<RunningRoutine>> routines;
  struct DelayedCall;
  static inline std::vector<Ref<DelayedCall>> calls;  // the next one first
  static inline std::vector<Ref<Tween>> tweens;
  static inline std::vector<std::function<void()>> nextFrameActions, inputActions;  // for the start of the next frame
};

// Each scene has a name, and a function that creates its nodes.
class Scenes {
 public:
  static void Add(std::string name, void (*build)());
  // In the next frame, replaces the current scene by this one. Only nodes with KeepAcrossScenes() stay. The function
  // that is returned tells whether that has happened, and throws a Failure if the scene could not be built.
  static std::function<bool()> Load(const std::string& name);
  static const std::string& Current();
};
