// What the standard library's threads lack: a name, a priority and a small number.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

int ThreadId();                     // of the calling thread, from 1, never used again
void NameThread(const char* name);  // for debuggers: 15 characters
void RaiseThreadPriority();         // as far as the system lets us

// Lets one waiting thread go on for each signal. A signal that nobody waits for is kept, but only one.
class AutoResetEvent {
 public:
  void Set();
  void Wait();
  bool Wait(std::chrono::milliseconds time);  // false: no signal came

 private:
  std::mutex lock;
  std::condition_variable changed;
  bool signalled = false;
};
