/*
 * Wraps a function in an LMEvent_Callback and posts it to the other core's bridge.
 */
#include "shell/do.h"

#include "shell/events/battle.h"
#include "shell/post.h"

void DoOnLogicCore(std::function<void()> action) {
  // An empty function is dropped here, so the logic core gets no event for it.
  if (action) X2LBridge::Post(LMEvent_Callback{.callback = std::move(action)});
}
void DoOnMainCore(std::function<void()> action) { X2MBridge::Send_LMEvent_Callback(std::move(action)); }
