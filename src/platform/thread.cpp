#include "platform/thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <utility>

int ThreadId() {
  static std::atomic<int> last = 0;
  thread_local const int id = ++last;
  return id;
}

void NameThread(const char* name) { pthread_setname_np(pthread_self(), name); }

void RaiseThreadPriority() { setpriority(PRIO_PROCESS, gettid(), -20); }

void AutoResetEvent::Set() {
  const std::lock_guard guard(lock);  // held to the end: who is let go may destroy the event
  signalled = true;
  changed.notify_one();
}

void AutoResetEvent::Wait() {
  std::unique_lock guard(lock);
  changed.wait(guard, [this] { return signalled; });
  signalled = false;
}

bool AutoResetEvent::Wait(std::chrono::milliseconds time) {
  std::unique_lock guard(lock);
  changed.wait_for(guard, time, [this] { return signalled; });
  return std::exchange(signalled, false);
}
