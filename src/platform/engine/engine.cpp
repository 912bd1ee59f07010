#include "platform/engine/engine.h"

#include <algorithm>
#include <cstdio>

#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/input.h"
#include "platform/engine/overlay.h"
#include "platform/engine/settings.h"
#include "platform/engine/tween.h"
#include "platform/failure.h"

// --- time

static struct FrameTime {
  int64_t firstFrameNs = 0;
  int64_t currentFrameNs = -1;  // -1: there was no frame yet
  double delta = 0, now = 0, unscaledDelta = 0, unscaledNow = 0;
  int frameCount = 0;

  void Advance() {
    const int64_t clockNs = Clock::Get().MonotonicNs();
    if (currentFrameNs < 0) firstFrameNs = currentFrameNs = clockNs;
    unscaledDelta = (clockNs - currentFrameNs) / 1e9;
    currentFrameNs = clockNs;
    delta = unscaledDelta * Time::scale;
    now += delta;
    unscaledNow += unscaledDelta;
    ++frameCount;
  }
} frameTime;

double Time::Delta() { return frameTime.delta; }
double Time::Now() { return frameTime.now; }
double Time::UnscaledDelta() { return frameTime.unscaledDelta; }
double Time::UnscaledNow() { return frameTime.unscaledNow; }
double Time::RealNow() {
  const bool hasBegun = frameTime.currentFrameNs >= 0;
  return hasBegun ? (Clock::Get().MonotonicNs() - frameTime.firstFrameNs) / 1e9 : 0;
}
int Time::FrameCount() { return frameTime.frameCount; }

// --- frames

void Engine::ReportUncaught(const char* boundary) noexcept {
  ReportFailure(boundary);
  if (!onUncaught) return;
  try {
    try {
      throw;  // the exception that the caller has just caught
    } catch (const std::exception& failure) { onUncaught(failure); }
  } catch (...) { ReportFailure("onUncaught"); }
}

void Engine::CallHook(const char* name, Component& component, Hook hook) {
  try {
    (component.*hook)();
  } catch (...) { ReportUncaught((ClassName(typeid(component)) + "." + name).c_str()); }
}

void Engine::RegisterAwake(Component& component) {
  component.wakeNumber = ++lastWakeNumber;
  awake.push_back(Ref(&component));
}

// Components that become active in a Start() are started in the next frame.
void Engine::StartComponents() {
  const auto wakeNumberOf = [](const Ref<Component>& component) { return component->wakeNumber; };
  for (const auto& component : std::exchange(starting, {})) {
    component->startQueued = false;
    if (!component->active) continue;  // inactive again. When it becomes active, Activate() queues it again
    component->started = true;
    for (Components* const list : {&updating, &lateUpdating}) {
      list->insert(std::ranges::upper_bound(*list, component->wakeNumber, {}, wakeNumberOf), component);
    }
    CallHook("Start", *component, &Component::Start);
  }
}

void Engine::CallInAll(Components& list, const char* name, Hook hook, bool Component::*needsCalls) {
  bool someAreDone = false;
  for (std::size_t i = 0; i < list.size(); ++i) {
    Component& component = *list[i];  // stays in the list, even if a hook destroys it
    if (component.active) CallHook(name, component, hook);
    someAreDone |= !(component.*needsCalls);
  }
  if (someAreDone) std::erase_if(list, [&](const auto& component) { return !(component.Get()->*needsCalls); });
}

void Engine::RunAll(std::vector<std::function<void()>>& actions, const char* boundary) {
  for (const auto& action : std::exchange(actions, {})) {  // an action may add others, which run in the next frame
    try {
      action();
    } catch (...) { ReportUncaught(boundary); }
  }
}

void Engine::RunFrame() {
  frameTime.Advance();
  Overlay::labels.clear();
  RunAll(nextFrameActions, "result");
  RunAll(inputActions, "input");
  StartComponents();
  CallInAll(updating, "Update", &Component::Update, &Component::hasUpdate);
  StepRoutines(RoutinePhase::AfterUpdate);
  RunDelayedCalls();
  AdvanceTweens();
  CallInAll(lateUpdating, "LateUpdate", &Component::LateUpdate, &Component::hasLateUpdate);
  StepRoutines(RoutinePhase::EndOfFrame);
  if (std::exchange(someNeedLayout, false)) std::ranges::for_each(roots, &Node::LayOut);

  // Free the memory of what was destroyed.
  if (std::exchange(someDestroyed, false)) {
    for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) {
      std::erase_if(*list, [](const auto& component) { return component->destroyed; });
    }
  }
  sceneDeletionList.DeleteAll();
}

void Engine::CallInNextFrame(std::function<void()> action) { nextFrameActions.push_back(std::move(action)); }

// Removes all elements from all lists. The destructor of an element may add something to any of the lists. So this is
// repeated until all lists stay empty.
template <class... Lists>
static void ClearAll(Lists&... lists) {
  while (!(lists.empty() && ...)) (void(std::exchange(lists, {})), ...);
}

void Engine::Quit() {
  for (const auto& component : std::vector(awake)) {
    if (!component->destroyed) CallHook("OnApplicationQuit", *component, &Component::OnApplicationQuit);
  }
  while (!roots.empty()) roots.back()->Destroy();
  StoredSettings::Save();
  for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) list->clear();
  ClearAll(nextFrameActions, inputActions, routines, calls, tweens);
  Input::Reset();
  DebugLines::all.clear();
  frameTime = {};
  Time::scale = 1;
  quitRequested = false;
  sceneDeletionList.DeleteAll();
  mainThreadId = 0;  // the client may start again on another thread
}

// --- console

void Console::Write(ConsoleLevel level, const std::string& text) {
  if (sink)
    sink(level, text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}

void DebugLines::Draw(Vector3 start, Vector3 end, Color color, float seconds) {
  std::erase_if(all, [](const Line& line) { return line.endTime < Time::Now(); });
  all.push_back({.start = start, .end = end, .color = color, .endTime = Time::Now() + seconds});
}
