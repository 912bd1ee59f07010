// Where posted events come in. A bridge is a node of the receiving core: who wants to hear of an event there listens on
// it. Who only posts needs shell/post.h.
#pragma once

#include <condition_variable>

#include "shell/nodes/logic_node.h"
#include "shell/post.h"

class BridgeNode : public ObjLogicNode {
 public:
  explicit BridgeNode(const char* name);

  bool SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive = false) override;
  bool SendEventSync(Ref<BaseEvent> inEvt) override;  // refused: it would run listeners on the wrong thread

  void WaitForPost(std::chrono::milliseconds most);  // on the thread of its core
  void WakeUp();                                     // for who brings work without a post

  // --- nothing here calls these
  bool SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(Ref<BaseEvent> inEvt);

 private:
  const char* const name;
  std::condition_variable wake;
  std::atomic<bool> resting = false;
  bool awake = false;
};
