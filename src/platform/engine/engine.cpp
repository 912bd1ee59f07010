#include "platform/engine/engine.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <memory>

#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/failure.h"

// --- time

static struct FrameTime {
  int64_t last = -1;
  double delta = 0, now = 0, unscaledDelta = 0, unscaledNow = 0;
  int frame = 0;

  void Advance() {
    const int64_t clock = Clock::Get().Monotonic();
    unscaledDelta = last < 0 ? 0 : (clock - last) / 1e9;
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
int Time::FrameCount() { return frameTime.frame; }

// --- frames

void Engine::Guard(const char* hook, Component& component, void (Component::*call)()) {
  try {
    (component.*call)();
  } catch (...) { ReportFailure((ClassName(typeid(component)) + "." + hook).c_str()); }
}

void Engine::Wake(Component& component) {
  component.age = ++lastAge;
  awake.push_back(Ref(&component));
  starting.push_back(Ref(&component));
}

// Who wakes during this is for the next frame; who is not active yet waits.
void Engine::StartComponents() {
  const auto byAge = [](const Ref<Component>& component) { return component->age; };
  Components waiting;
  for (const auto& component : std::exchange(starting, {})) {
    if (component->destroyed) continue;
    if (!component->active) {
      waiting.push_back(component);
      continue;
    }
    component->started = true;
    for (Components* const list : {&updating, &lateUpdating}) {
      list->insert(std::ranges::upper_bound(*list, component->age, {}, byAge), component);
    }
    Guard("Start", *component, &Component::Start);
  }
  starting.insert(starting.begin(), waiting.begin(), waiting.end());
}

void Engine::Call(const char* hook, void (Component::*hookCall)(), Components& list, bool Component::*wants) {
  bool someIdle = false;
  for (std::size_t i = 0; i < list.size(); ++i) {
    const Ref<Component> component = list[i];
    if (component->active) Guard(hook, *component, hookCall);
    someIdle |= !(component.Get()->*wants);
  }
  if (someIdle) std::erase_if(list, [&](const auto& component) { return !(component.Get()->*wants); });
}

void Engine::Frame() {
  frameTime.Advance();
  for (const auto& result : std::exchange(results, {})) {
    try {
      result();
    } catch (...) { ReportFailure("result"); }
  }
  StartComponents();
  Call("Update", &Component::Update, updating, &Component::updates);
  StepRoutines(false);
  Call("LateUpdate", &Component::LateUpdate, lateUpdating, &Component::lateUpdates);
  StepRoutines(true);
  if (std::exchange(someEnded, false)) {
    for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) {
      std::erase_if(*list, [](const auto& component) { return component->destroyed; });
    }
  }
  sceneLeftovers.Free();
}

void Engine::NextFrame(std::function<void()> result) { results.push_back(std::move(result)); }

void Engine::Quit() {
  for (const auto& component : std::vector(awake)) {
    Guard("OnApplicationQuit", *component, &Component::OnApplicationQuit);
  }
  while (!roots.empty()) roots.back()->Destroy();
  for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) list->clear();
  results.clear();
  routines.clear();
  frameTime = {};
  Time::scale = 1;
  sceneLeftovers.Free();
}

// --- routines

Wait NextFrame() {
  return Until([] { return true; });
}
Wait EndOfFrame() {
  return {[] { return true; }, true};
}
Wait Until(std::function<bool()> condition) { return {std::move(condition)}; }
Wait Ended(Ref<RunningRoutine> other) {
  return Until([other] { return !other->Running(); });
}
Wait Seconds(double seconds) {
  return Until([due = Time::Now() + seconds] { return Time::Now() >= due; });
}

Routine After(double seconds, std::function<void()> action) {
  co_await Seconds(seconds);
  action();
}

Ref<RunningRoutine> Component::Run(Routine routine) {
  const auto running = Make<RunningRoutine>(Weak<Component>(this), std::move(routine));
  Engine::routines.push_back(running);
  running->Step();
  return running;
}

void Component::StopAll() {
  for (const auto& routine : Engine::routines) {
    if (routine->owner.Get() == this) routine->Stop();
  }
}

// What it holds goes at once, unless it is the routine itself that calls this.
void RunningRoutine::Stop() {
  running = false;
  if (!stepping) routine.Free();
}

void RunningRoutine::Step() {
  if (!owner) Stop();
  if (!running) return;
  const Ref<RunningRoutine> hold(this);
  stepping = true;
  try {
    const Wait& wait = routine.handle.promise().wait;
    if (!wait.over || wait.over()) {
      routine.handle.resume();
      waitsSince = Time::FrameCount();
      running &= !routine.handle.done();
    }
  } catch (...) {
    running = false;
    ReportFailure("routine");
  }
  stepping = false;
  if (!running) Stop();
}

void Engine::StepRoutines(bool endOfFrame) {
  for (const auto& routine : std::vector(routines)) {
    if (routine->WaitsForEndOfFrame() != endOfFrame) continue;
    if (endOfFrame || routine->waitsSince < Time::FrameCount()) routine->Step();
  }
  std::erase_if(routines, [](const auto& routine) { return !routine->running; });
}

// --- scenes

static std::map<std::string, void (*)()> builders;
static std::string current;

void Scenes::Add(std::string name, void (*build)()) { builders[std::move(name)] = build; }
const std::string& Scenes::Current() { return current; }

void Engine::DestroyScene() {
  for (const auto& root : std::vector(roots)) {
    if (!root->kept) root->Destroy();
  }
}

std::function<bool()> Scenes::Load(const std::string& name) {
  const auto build = builders.find(name);
  if (build == builders.end()) throw Failure("no scene " + name);
  const auto done = std::make_shared<bool>(false);
  Engine::NextFrame([name, build = build->second, done] {
    Engine::DestroyScene();
    current = name;
    build();
    *done = true;
  });
  return [done] { return *done; };
}

// --- console

void Console::Write(ConsoleLevel level, const std::string& text) {
  if (write)
    write(level, text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}
