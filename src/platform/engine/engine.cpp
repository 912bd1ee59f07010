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
  int64_t start = 0;  // ns; of the first frame
  int64_t last = -1;  // ns; of this frame. -1: there was none
  double delta = 0, now = 0, unscaledDelta = 0, unscaledNow = 0;
  int frame = 0;

  void Advance() {
    const int64_t clock = Clock::Get().MonotonicNs();
    if (last < 0) start = last = clock;
    unscaledDelta = (clock - last) / 1e9;
    last = clock;
    delta = unscaledDelta * Time::scale;
    now += delta;
    unscaledNow += unscaledDelta;
    ++frame;
  }
} frameTime;

double Time::Delta() { return frameTime.delta; }
double Time::Now() { return frameTime.now; }
double Time::UnscaledDelta() { return frameTime.unscaledDelta; }
double Time::UnscaledNow() { return frameTime.unscaledNow; }
double Time::RealNow() { return frameTime.last < 0 ? 0 : (Clock::Get().MonotonicNs() - frameTime.start) / 1e9; }
int Time::FrameCount() { return frameTime.frame; }

// --- frames

void Engine::ReportUncaught(const char* boundary) noexcept {
  ReportFailure(boundary);
  if (!onUncaught) return;
  try {
    try {
      throw;
    } catch (const std::exception& failure) { onUncaught(failure); }
  } catch (...) { ReportFailure("onUncaught"); }
}

void Engine::CallHook(const char* name, Component& component, void (Component::*hook)()) {
  try {
    (component.*hook)();
  } catch (...) { ReportUncaught((ClassName(typeid(component)) + "." + name).c_str()); }
}

void Engine::RegisterAwake(Component& component) {
  component.wakeNumber = ++lastWakeNumber;
  awake.push_back(Ref(&component));
}

// Components that become active meanwhile are started in the next frame.
void Engine::StartComponents() {
  const auto wakeNumber = [](const Ref<Component>& component) { return component->wakeNumber; };
  for (const auto& component : std::exchange(starting, {})) {
    component->startQueued = false;
    if (!component->active) continue;  // hidden again; it is queued anew when it is shown
    component->started = true;
    for (Components* const list : {&updating, &lateUpdating}) {
      list->insert(std::ranges::upper_bound(*list, component->wakeNumber, {}, wakeNumber), component);
    }
    CallHook("Start", *component, &Component::Start);
  }
}

void Engine::CallHooks(const char* name, void (Component::*hook)(), Components& list, bool Component::*hasOwn) {
  bool someHaveNone = false;
  for (std::size_t i = 0; i < list.size(); ++i) {
    Component& component = *list[i];  // stays in the list, even if a hook destroys it
    if (component.active) CallHook(name, component, hook);
    someHaveNone |= !(component.*hasOwn);
  }
  if (someHaveNone) std::erase_if(list, [&](const auto& component) { return !(component.Get()->*hasOwn); });
}

void Engine::RunAll(std::vector<std::function<void()>>& actions, const char* boundary) {
  for (const auto& action : std::exchange(actions, {})) {  // they may add actions for the next frame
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
  CallHooks("Update", &Component::Update, updating, &Component::hasUpdate);
  StepRoutines(false);
  RunDelayedCalls();
  AdvanceTweens();
  CallHooks("LateUpdate", &Component::LateUpdate, lateUpdating, &Component::hasLateUpdate);
  StepRoutines(true);
  if (std::exchange(someNeedLayout, false)) std::ranges::for_each(roots, &Node::LayOut);
  if (std::exchange(someDestroyed, false)) {
    for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) {
      std::erase_if(*list, [](const auto& component) { return component->destroyed; });
    }
  }
  sceneDeletionList.DeleteAll();
}

void Engine::CallInNextFrame(std::function<void()> action) { nextFrameActions.push_back(std::move(action)); }

// Empties all lists. The destructor of an element may add something to any of them, so this repeats until all stay
// empty.
template <class... Lists>
static void Empty(Lists&... lists) {
  while (!(lists.empty() && ...)) (void(std::exchange(lists, {})), ...);
}

void Engine::Quit() {
  for (const auto& component : std::vector(awake)) {
    if (!component->destroyed) CallHook("OnApplicationQuit", *component, &Component::OnApplicationQuit);
  }
  while (!roots.empty()) roots.back()->Destroy();
  StoredSettings::Save();
  for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) list->clear();
  Empty(nextFrameActions, inputActions, routines, calls, tweens);
  Input::Reset();
  DebugLines::all.clear();
  frameTime = {};
  Time::scale = 1;
  quitRequested = false;
  sceneDeletionList.DeleteAll();
  mainThreadId = 0;
}

// --- console

void Console::Write(ConsoleLevel level, const std::string& text) {
  if (sink)
    sink(level, text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}

void DebugLines::Draw(Vector3 start, Vector3 end, Color color, float duration) {
  std::erase_if(all, [](const Line& line) { return line.until < Time::Now(); });
  all.push_back({start, end, color, Time::Now() + duration});
}
