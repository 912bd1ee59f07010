// The frame loop, its time, and the scenes. The host calls Frame once for each rendered frame.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/engine/node.h"

class Tween;

// In seconds. Frame time comes from the clock; long frames are not shortened.
struct Time {
  static double Delta();  // scaled, like Now
  static double Now();
  static double UnscaledDelta();
  static double UnscaledNow();
  static double Real();  // goes on within a frame
  static int FrameCount();
  static inline double scale = 1;
};

class Engine {
 public:
  static void Frame();
  static inline std::atomic<bool> quitRequested = false;  // any thread: the host ends the game
  static void Quit();                                     // tells every component, then destroys all there is
  static void NextFrame(std::function<void()> result);    // what comes from outside: at the start of a later frame
  static inline int targetFrameRate = -1;
  static inline std::atomic<int> thread = 0;  // of all scene objects; 0: there are none
  // Told of every failure that leaves a hook, a routine, a call or a tween, once it is reported. The frame goes on.
  static inline void (*onUncaught)(const std::exception& failure) = nullptr;

 private:
  friend Component;
  friend Node;
  friend RunningRoutine;
  friend class Scenes;
  friend struct Input;
  friend class Pointer;
  friend Tween;
  static void Report(const char* boundary) noexcept;  // of the failure that was just caught
  static void DestroyScene();
  static void Deliver(std::vector<std::function<void()>>& waiting, const char* what);
  static void StepRoutines(bool endOfFrame);
  static void MakeCalls();
  static void AdvanceTweens();
  static void Guard(const char* hook, Component& component, void (Component::*call)());
  using Components = std::vector<Ref<Component>>;  // in waking order
  static void Wake(Component& component);
  static void StartComponents();
  static void Call(const char* hook, void (Component::*hookCall)(), Components& list, bool Component::*wants);

  static inline std::vector<Ref<Node>> roots;
  static inline bool someNoted = false;  // of their lists, to be laid out
  static inline Components awake, starting, updating, lateUpdating;
  static inline uint64_t lastAge = 0;
  static inline bool someEnded = false;  // and still stand in the lists
  static inline std::vector<Ref<RunningRoutine>> routines;
  struct DelayedCall;
  static inline std::vector<Ref<DelayedCall>> calls;  // by due time, then by request
  static inline std::vector<Ref<Tween>> tweens;
  static inline std::vector<std::function<void()>> results, inputs;
};

// Scenes by name, each built by a plain function. A load takes effect in the next frame: what the old scene held goes,
// but for what is kept.
class Scenes {
 public:
  static void Add(std::string name, void (*build)());
  static std::function<bool()> Load(const std::string& name);  // answers whether it is done
  static const std::string& Current();
};
