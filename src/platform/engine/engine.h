// The loop of rendered frames, their time, and the change of scenes.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/engine/node.h"

class Tween;

// The time of rendered frames, in seconds. All times but RealNow() stay the same during a frame. After a long pause,
// such as a sleep of the device, the next frame is as long as the pause.
struct Time {
  static double Delta();  // since the last frame, times `scale`
  static double Now();    // the sum of all Delta()
  static double UnscaledDelta();
  static double UnscaledNow();
  static double RealNow();  // since the first frame. This also changes during a frame
  static int FrameCount();
  static inline double scale = 1;  // 2: the game runs twice as fast; 0: it stands still
};

class Engine {
 public:
  static void RunFrame();                                     // the host calls this for each rendered frame
  static inline std::atomic<bool> quitRequested = false;      // any thread may set this; the host then calls Quit()
  static void Quit();                                         // calls OnApplicationQuit, and then destroys all nodes
  static void CallInNextFrame(std::function<void()> action);  // at its start
  static inline int targetFrameRate = -1;                     // frames a second; -1: the host chooses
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
  static void ReportUncaught(const char* boundary) noexcept;  // reports the exception that was just caught
  static void DestroyScene();
  static void RunAll(std::vector<std::function<void()>>& actions, const char* boundary);
  enum class RoutinePhase { AfterUpdate, EndOfFrame };
  static void StepRoutines(RoutinePhase phase);
  static void RunDelayedCalls();
  static void AdvanceTweens();

  // --- hooks of components

  using Components = std::vector<Ref<Component>>;
  using Hook = void (Component::*)();
  static void CallHook(const char* name, Component& component, Hook hook);  // reports what the hook throws
  static void RegisterAwake(Component& component);
  static void StartComponents();
  // Calls Update() or LateUpdate() of all components in the list. Components that need no more calls leave the list,
  // and then cost no time. `needsCalls` is Component::hasUpdate or hasLateUpdate.
  static void CallInAll(Components& list, const char* name, Hook hook, bool Component::*needsCalls);

  // --- state

  static inline std::vector<Ref<Node>> roots;  // the nodes without a parent
  static inline bool someNeedLayout = false;   // true: Node::needsLayout is set for some nodes
  // The components that get hooks. `starting` has those that wait for Start(). The others are sorted by wakeNumber.
  static inline Components awake, starting, updating, lateUpdating;
  static inline uint64_t lastWakeNumber = 0;
  static inline bool someDestroyed = false;  // true: these lists have destroyed components
  static inline std::vector<Ref<RunningRoutine>> routines;
  struct DelayedCall;
  static inline std::vector<Ref<DelayedCall>> calls;  // sorted by time
  static inline std::vector<Ref<Tween>> tweens;
  static inline std::vector<std::function<void()>> nextFrameActions, inputActions;  // for the start of the next frame
};

// Each scene has a name, and a function that creates its nodes.
class Scenes {
 public:
  static void Add(std::string name, void (*build)());
  // Replaces the current scene by this one, in the next frame. Only nodes with KeepAcrossScenes() stay. The result is a
  // function that returns true when the new scene is there. It throws a Failure if the scene could not be built.
  static std::function<bool()> Load(const std::string& name);
  static const std::string& Current();
};
