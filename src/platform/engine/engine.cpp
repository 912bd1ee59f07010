#include "platform/engine/engine.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <memory>

#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/input.h"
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

struct Engine::DelayedCall : Object {
  DelayedCall(Weak<Component> owner, std::string name, double due, double every, std::function<void()> action)
      : owner(owner), name(std::move(name)), due(due), every(every), action(std::move(action)) {}
  const Weak<Component> owner;
  const std::string name;
  double due;
  const double every;  // 0: only once
  const std::function<void()> action;

  void Enlist() {
    const auto byDue = [](const auto& call) { return call->due; };
    calls.insert(std::ranges::upper_bound(calls, due, {}, byDue), Ref(this));
  }
};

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

void Engine::Deliver(std::vector<std::function<void()>>& waiting, const char* what) {
  for (const auto& action : std::exchange(waiting, {})) {
    try {
      action();
    } catch (...) { Report(what); }
  }
}

void Engine::Frame() {
  frameTime.Advance();
  Deliver(results, "result");
  Deliver(inputs, "input");
  StartComponents();
  Call("Update", &Component::Update, updating, &Component::updates);
  StepRoutines(false);
  MakeCalls();
  AdvanceTweens();
  Call("LateUpdate", &Component::LateUpdate, lateUpdating, &Component::lateUpdates);
  StepRoutines(true);
  if (std::exchange(someEnded, false)) {
    for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) {
      std::erase_if(*list, [](const auto& component) { return component->destroyed; });
    }
    std::erase_if(calls, [](const auto& call) { return !call->owner; });
  }
  sceneLeftovers.Free();
}

void Engine::NextFrame(std::function<void()> result) { results.push_back(std::move(result)); }

void Engine::Quit() {
  for (const auto& component : std::vector(awake)) {
    Guard("OnApplicationQuit", *component, &Component::OnApplicationQuit);
  }
  while (!roots.empty()) roots.back()->Destroy();
  try {
    StoredSettings::Save();
  } catch (...) { ReportFailure("stored settings"); }
  for (Components* const list : {&awake, &starting, &updating, &lateUpdating}) list->clear();
  results.clear();
  inputs.clear();
  routines.clear();
  calls.clear();
  tweens.clear();
  frameTime = {};
  Time::scale = 1;
  quitRequested = false;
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
  if (!node->ActiveInScene()) throw Failure("a routine needs an active node: " + node->name);
  hasRun = true;
  const auto running = Make<RunningRoutine>(Weak<Component>(this), std::move(routine));
  Engine::routines.push_back(running);
  running->Step();
  return running;
}

void Component::StopAll() {
  if (!std::exchange(hasRun, false)) return;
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
    if (routine.Resume()) waitsSince = Time::FrameCount();
    running &= !routine.IsOver();
  } catch (...) {
    running = false;
    Engine::Report("routine");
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

// --- delayed calls

void Component::CallLater(std::string name, double seconds, std::function<void()> action, double every) {
  Make<Engine::DelayedCall>(this, std::move(name), Time::Now() + seconds, every, std::move(action))->Enlist();
}

void Component::CancelCalls(std::string_view name) {
  std::erase_if(Engine::calls, [&](const auto& call) { return call->owner.Get() == this && call->name == name; });
}

bool Component::IsCallPending(std::string_view name) const {
  return std::ranges::any_of(Engine::calls,
                             [&](const auto& call) { return call->owner.Get() == this && call->name == name; });
}

// What is asked for meanwhile is for a later frame, and what is cancelled meanwhile is not made.
void Engine::MakeCalls() {
  std::vector<Ref<DelayedCall>> due;
  for (const auto& call : calls) {
    if (call->due > Time::Now()) break;
    due.push_back(call);
  }
  for (const auto& call : due) {
    if (std::erase(calls, call) == 0 || !call->owner) continue;
    if (call->every > 0) {
      call->due += call->every;
      call->Enlist();
    }
    try {
      call->action();
    } catch (...) { Report(("call " + call->name).c_str()); }
  }
}

// --- tweens

void Engine::AdvanceTweens() {
  for (const auto& tween : std::vector(tweens)) {
    if (tween->startFrame < Time::FrameCount()) tween->Advance(tween->unscaled ? Time::UnscaledDelta() : Time::Delta());
  }
  std::erase_if(tweens, [](const auto& tween) { return !tween->running; });
}

// --- input

void Input::PointerDown(Node& target, Vector2 position) {
  Engine::inputs.push_back([event = PointerEvent{position, &target}] { Engine::Press(event); });
}

// Who sits on the target hears it first, then who sits on what that stands in, until one takes it.
void Engine::Press(const PointerEvent& event) {
  for (Node* node = event.target.Get(); node; node = node->parent) {
    for (const auto& component : std::vector(node->components)) {
      if (component->active && component->OnPointerDown(event)) return;
    }
  }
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
