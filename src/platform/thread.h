// What the standard library's threads lack: a name, a priority and a small number.
#pragma once

int ThreadId();                     // of the calling thread, from 1, never used again
void NameThread(const char* name);  // for debuggers: 15 characters
void RaiseThreadPriority();         // as far as the system lets us
