/*
 * Tests timers, a queue of tasks and pointer listeners by running frames of chosen lengths and
 * counting the callbacks. Timers and button presses share the counter of one Listener, and
 * TakeCalls() resets it, so each check covers only what came since the last one. PressTest builds
 * on TimerTest to use the same listener for a button.
 */
#include <gmock/gmock.h>

#include "core/framework/timer.h"
#include "core/framework/ui_event_listeners.h"
#include "platform/device.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;

namespace {

struct Listener : Object {
  int calls = 0;
  void OnTimer(Timer& timer, const TKEventArgs&) {
    ++calls;
    // Stops the timer from within its own callback, while it is still raising the event.
    if (stopsTimer) timer.StopTimer();
  }
  void Press(Node&, const PointerEvent&) { ++calls; }
  bool stopsTimer = false;
  int TakeCalls() { return std::exchange(calls, 0); }
};

struct TimerTest : EngineTest {
  Listener listener;
  Timer* Start(TimerOptions options, double interval = 2) {
    return Timer::StartTimer(&Timer::GetTimerGameObj(), {&listener, &Listener::OnTimer}, interval, options);
  }
  TimerTest() { RunFrame(1); }  // in its first frame, the engine only learns the time of this test's clock
};

}  // namespace

TEST_F(TimerTest, IgnoresTheTimeScaleAndCountsItsOwnPausesOnlyOnRequest) {
  Time::scale = 0;  // a pause of the game
  for (const bool countsWhilePaused : {false, true}) {
    // The timers are held weakly because they end by themselves: this one after its only call, the
    // other after StopTimer().
    const Weak<Timer> once = Start({.countsWhilePaused = countsWhilePaused});
    const Weak<Timer> repeats = Start({.repeat = true, .countsWhilePaused = countsWhilePaused});
    EXPECT_EQ(repeats->GetCurrentTimeString(), "02.00") << "the interval";
    RunFrame(1.9);
    EXPECT_EQ(listener.TakeCalls(), 0);
    // 1.9 + 0.2 = 2.1 s exceeds the interval of 2 s, so both timers call once.
    RunFrame(0.2);
    EXPECT_EQ(listener.TakeCalls(), 2);
    EXPECT_FALSE(once);
    RunFrame(1.9);  // of the next interval, which has begun with the late call
    EXPECT_EQ(listener.TakeCalls(), 0);
    repeats->PauseTimer();
    RunFrame(10);
    EXPECT_EQ(listener.TakeCalls(), 0);
    // Goes on with the interval that the pause interrupted, 1.9 s of which had passed. After 0.05
    // s more, a timer that counts pauses is at 11.95 s and calls at once. The other is at 1.95 s
    // and calls only after the next 0.1 s, at 2.05 s.
    repeats->StartTimer();
    RunFrame(0.05);
    EXPECT_EQ(listener.TakeCalls(), countsWhilePaused ? 1 : 0);
    RunFrame(0.1);
    EXPECT_EQ(listener.TakeCalls(), countsWhilePaused ? 0 : 1);
    repeats->StopTimer();
    RunFrame(10);
    EXPECT_FALSE(repeats);
    EXPECT_EQ(listener.TakeCalls(), 0);
  }
}

TEST_F(TimerTest, AddEventAddsAHandlerOnlyOnce) {
  Timer* const timer = Start({.repeat = true}, 1);
  // StartTimer() has already added this handler, so one interval still gives one call and not two.
  timer->AddEvent({&listener, &Listener::OnTimer});
  RunFrame(1);
  EXPECT_EQ(listener.TakeCalls(), 1);
}

TEST_F(TimerTest, ACallbackCanStopItsTimer) {
  Timer* const timer = Start({.repeat = true}, 1);
  timer->EventRaise.Add({&listener, &Listener::OnTimer});  // unlike AddEvent(), this adds it a second time
  listener.stopsTimer = true;
  RunFrame(1);
  EXPECT_EQ(listener.TakeCalls(), 2) << "all callbacks of this interval still come";
  RunFrame(1);
  EXPECT_EQ(listener.TakeCalls(), 0);
}

TEST_F(TimerTest, NeedsATarget) {
  ErrorLog log;
  // Without a target there is no timer: the result is null and an error is logged.
  EXPECT_FALSE(Timer::StartTimer(nullptr, {&listener, &Listener::OnTimer}, 1));
  EXPECT_THAT(log.Take(), ElementsAre("timer target cannot be null!!!!!!!!!!!!!!!!!"));
}

TEST_F(TimerTest, RunsTasksByPriorityAndDropsThoseOfEndedObjects) {
  TaskQueue queue;
  std::string done;
  const auto post = [&](Weak<Object> object, char letter, int priority) {
    // The letter is copied because the task runs after post() has returned, when its parameter no
    // longer exists.
    queue.PostTask(
        object, /*name=*/"", [&, letter] { done += letter; }, priority);
  };
  Node& ended = Node::Create("ended");
  post(&listener, 'c', TaskQueue::PRIORITY_NORMAL);
  post(&listener, 'a', TaskQueue::PRIORITY_HIGHEST);
  post(&listener, 'd', TaskQueue::PRIORITY_LOW);
  post(&ended, 'x', TaskQueue::PRIORITY_LOW);
  post(&listener, 'b', TaskQueue::PRIORITY_HIGHEST);
  const auto postAnother = [&] { post(&listener, 'e', TaskQueue::PRIORITY_LOW); };  // it runs in the same call
  queue.PostTask(&listener, /*name=*/"", postAnother, TaskQueue::PRIORITY_LOW);
  // The node ends after its task was posted but before the queue runs, so x is dropped. The rest
  // run by priority, and in the order of posting within one: a, b, then c, then d, e.
  ended.Destroy();
  queue.ExecuteTasks();
  EXPECT_EQ(done, "abcde");
}

// A button with the same callback twice.
struct PressTest : TimerTest {
  Node& button = Node::Create("button");
  // Kept as a member because removal needs a callback equal to the registered one.
  const PointerEventListener::Callback onPress{&listener, &Listener::Press};
  PressTest() {
    // Both registrations end up in one component, which keeps the duplicate, unlike AddEvent() of
    // a timer.
    for (int i = 0; i < 2; ++i) UIEventListenerMgr::RegisterEventListener<PointerDownListener>(&button, onPress);
  }
  int CallsOfAPress() {
    Input::PointerDown(button);
    RunFrame(0);
    return listener.TakeCalls();
  }
};

TEST_F(PressTest, CallsEachCallbackUntilItIsRemoved) {
  EXPECT_EQ(CallsOfAPress(), 2);
  const Weak<PointerDownListener> component = button.Get<PointerDownListener>();
  component->RemoveEventCBFunc(onPress);
  EXPECT_TRUE(component) << "one of the two is left";
  // Each removal takes out only one of the equal callbacks, so it takes two to empty the listener.
  component->RemoveEventCBFunc(onPress);
  EXPECT_FALSE(component) << "the listener ends with its last callback";
}

TEST_F(PressTest, ClearsTheCallbacksOrAlsoTheListener) {
  // Removes the callbacks but keeps the component, while ClearAllEventListener() below removes the
  // component itself.
  UIEventListenerMgr::ClearEventCallBack<PointerDownListener>(&button);
  EXPECT_EQ(CallsOfAPress(), 0);
  EXPECT_TRUE(button.Get<PointerDownListener>()) << "ready for other callbacks";
  UIEventListenerMgr::ClearAllEventListener(&button);
  EXPECT_FALSE(button.Get<PointerDownListener>());
}
