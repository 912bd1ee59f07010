// The calling thread: what the standard library can't tell or set.
#pragma once

int ThreadId();                        // 1 for the first thread that asks; each thread has its own
void SetThreadName(const char* name);  // for debuggers; at most 15 characters
void RaiseThreadPriority();            // to the highest; does nothing if the system forbids it
