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

void RaiseThreadPriority() { setpriority(PRIO_PROCESS, gettid(), -20); }
