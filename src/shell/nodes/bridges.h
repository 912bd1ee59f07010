// A bridge is a logic node that receives the events for its core, and passes them to its listeners there. To post
// events, shell/post.h is enough.
#pragma once

#include <condition_variable>

#include "shell/nodes/logic_node.h"
#include "shell/post.h"

class BridgeNode : public ObjLogicNode {
 public:
  explicit BridgeNode(const char* name);

  bool SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive = false) override;
  bool SendEventSync(Ref<BaseEvent> inEvt) override;  // always fails: it would run listeners on the wrong thread

  // The core's thread sleeps here until an event is posted, WakeUp() is called, or the timeout is over.
  void WaitForEvent(std::chrono::milliseconds timeout);
  void WakeUp();  // any thread

  // --- nothing here calls these
  bool SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(Ref<BaseEvent> inEvt);

 private:
  const char* const name;  // for the log
  std::condition_variable wake;
  std::atomic<bool> isWaiting = false;  // the core's thread is in WaitForEvent()
  bool isWoken = false;                 // WakeUp() was called, also if no thread was waiting yet
};
