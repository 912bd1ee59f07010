#include "platform/thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>

int ThreadId() {
  static std::atomic<int> last = 0;
  thread_local const int id = ++last;
  return id;
}

void SetThreadName(const char* name) { pthread_setname_np(pthread_self(), name); }

// On Linux, each thread has a priority of its own, in spite of the name PRIO_PROCESS.
void RaiseThreadPriority() {
  constexpr int highestPriority = -20;
  setpriority(PRIO_PROCESS, gettid(), highestPriority);
}
