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
  int64_t start = 0, last = -1;
  double delta = 0, now = 0, unscaledDelta = 0, unscaledNow = 0;
  int frame = 0;

  void Advance() {
    const int64_t clock = Clock::Get().Monotonic();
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
double Time::Real() { return frameTime.last < 0 ? 0 : (Clock::Get().Monotonic() - frameTime.start) / 1e9; }
int Time::FrameCount() { return frameTime.frame; }

// --- frames

void Engine::Report(const char* boundary) noexcept {
  ReportFailure(boundary);
  if (!onUncaught) return;
  try {
    try {
      throw;
    } catch (const std::exception& failure) { onUncaught(failure); }
  } catch (...) { ReportFailure("onUncaught"); }
}

void Engine::Guard(const char* hook, Component& component, void (Component::*call)()) {
  try {
    (component.*call)();
  } catch (...) { Report((ClassName(typeid(component)) + "." + hook).c_str()); }
}

void Engine::Wake(Component& component) {
  component.age = ++lastAge;
  awake.push_back(Ref(&component));
}

// Who becomes active during this is for the next frame; who has been hidden meanwhile comes back when he is shown.
void Engine::StartComponents() {
  const auto byAge = [](const Ref<Component>& component) { return component->age; };
  for (const auto& component : std::exchange(starting, {})) {
    component->starts = false;
    if (!component->active) continue;
    component->started = true;
    for (Components* const list : {&updating, &lateUpdating}) {
      list->insert(std::ranges::upper_bound(*list, component->age, {}, byAge), component);
    }
    Guard("Start", *component, &Component::Start);
  }
}

void Engine::Call(const char* hook, void (Component::*hookCall)(), Components& list, bool Component::*wants) {
  bool someIdle = false;
  for (std::size_t i = 0; i < list.size(); ++i) {
    Component& component = *list[i];  // who is destroyed meanwhile stays until the end of the frame
    if (component.active) Guard(hook, component, hookCall);
    someIdle |= !(component.*wants);
  }
  if (someIdle) std::erase_if(list, [&](const auto& component) { return !(component.Get()->*wants); });
}

void Engine::Deliver(std::vector<std::function<void()>>& waiting, const char* what) {
  for (const auto& action : std::exchange(waiting, {})) {
    try {
      action();
    } catch (...) { Report(what); }
  }
}

void Engine::Frame() {
  frameTime.Advance();
  Overlay::labels.clear();
  Deliver(results, "result");
  Deliver(inputs, "input");
  StartComponents();
  Call("Update", &Component::Update, updating, &Component::updates);
  StepRoutines(false);
  MakeCalls();
  AdvanceTweens();
  Call("LateUpdate", &Component::LateUpdate, lateUpdating, &Component::lateUpdates);
  StepRoutines(true);
  if (std::exchange(someNoted, false)) std::ranges::for_each(roots, &Node::LayOut);
  if (std::exchange(someEnded, false)) {
    for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) {
      std::erase_if(*list, [](const auto& component) { return component->destroyed; });
    }
  }
  sceneLeftovers.Free();
}

void Engine::NextFrame(std::function<void()> result) { results.push_back(std::move(result)); }

// What waits may ask the engine for something new in its own end.
template <class... Lists>
static void Empty(Lists&... lists) {
  while (!(lists.empty() && ...)) (void(std::exchange(lists, {})), ...);
}

void Engine::Quit() {
  for (const auto& component : std::vector(awake)) {
    if (!component->destroyed) Guard("OnApplicationQuit", *component, &Component::OnApplicationQuit);
  }
  while (!roots.empty()) roots.back()->Destroy();
  StoredSettings::Save();
  for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) list->clear();
  Empty(results, inputs, routines, calls, tweens);
  Input::Reset();
  DebugLines::all.clear();
  frameTime = {};
  Time::scale = 1;
  quitRequested = false;
  sceneLeftovers.Free();
  thread = 0;
}

// --- console

void Console::Write(ConsoleLevel level, const std::string& text) {
  if (write)
    write(level, text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}

void DebugLines::Draw(Vector3 start, Vector3 end, Color color, float duration) {
  std::erase_if(all, [](const Line& line) { return line.until < Time::Now(); });
  all.push_back({start, end, color, Time::Now() + duration});
}
