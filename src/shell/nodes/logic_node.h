// A logic node receives events and passes them to its listeners. Nodes form trees, and the root of each tree is a core
// (boot/cores). An event that is posted during a loop is handled in the next one. If it is posted between two loops, it
// is handled in the second loop from then on.
//
// A tree belongs to the thread of its core. Other threads may only post events, and only to bridges (bridges.h).
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/event_result.h"
#include "platform/fixed.h"
#include "shell/events/event.h"

enum class AttachableStatus { Detached, Detaching, Attached, Attaching };

class IGEventListener {
 public:
  virtual ~IGEventListener() = default;
  virtual bool HandleEvent(BaseEvent& inEvent) = 0;        // returns eventConsumed or eventPassedOn
  virtual int GetPriority(eFakeEventIdDefs) { return 0; }  // the highest is called first. May not change
  // Of the last change. A listener may be attached for several events, but has a single status.
  AttachableStatus ListenerStatus = AttachableStatus::Detached;
};

class IGLogicNode {
 public:
  virtual ~IGLogicNode();

  int NodeName = 0;                       // for GetNodeByName() of its parent; 0: none
  std::atomic<bool> IsNodeActive = true;  // false: the node and all below it do nothing, and keep their events
  int LogicNodePriority = 0;              // the highest comes first among its siblings. May not change while attached
  bool AsEventDispatcher = true;          // false: its listeners and sub-nodes get no events
  IGLogicNode* ParentNode() const { return parent; }

  // --- sub-nodes. While a tree dispatches events, changes wait for the next UpdateLogicTree().
  bool AttachNode(Ref<IGLogicNode> inLogicNode);
  bool DetachNode(IGLogicNode* inLogicNode);
  bool DetachAllSubNodes();  // from the bottom up
  const std::vector<Ref<IGLogicNode>>& SubNodes() const { return subNodes; }

  // --- listeners. The node doesn't own them. Changes take effect at once, even for an event that is being dispatched.
  virtual bool AttachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener);
  virtual bool DetachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener);

  // --- events
  // Queues the event. False: the node isn't attached, or is inactive. With inCachUpWhenInactive, an inactive node takes
  // the event, too, and handles it when it is active again.
  virtual bool SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive = false);
  virtual bool SendEventSync(Ref<BaseEvent> inEvt);  // handles the event at once
  // Passes the event to the listeners, and then to the sub-nodes, until a listener consumes it.
  virtual bool DispatchAnEvent(BaseEvent& inEvent);
  bool HasEvents() const { return hasEvents; }  // any thread: some are queued or being handled
  // Handles the queued events with this key at once, and drops all others.
  void HandleOrDropEvents(eFakeEventIdDefs key);

  // --- the steps of a loop, in this order. The core calls them on the root
  void UpdateLogicTree();
  void UpdateListenerTree();
  void UpdateEvents();
  virtual void OnLogicNodeUpdate(FP inDeltaTime);
  void SwapEventQueues();
  void GC();  // forgets listeners that have ended. Called every few seconds

  // --- nothing here calls these
  void SetListenerTreeLocked(bool locked);  // true: changes of listeners wait for the next UpdateListenerTree()
  AttachableStatus NodeStatus() const { return status; }
  IGLogicNode* RootNode();
  IGLogicNode* GetNodeByName(int inNodeName) const;

 protected:
  explicit IGLogicNode(const char* className) : className(className) {}
  // These get the parent. If one throws, that is reported, and the node is attached or detached all the same.
  virtual void OnAttached(IGLogicNode&) {}
  virtual void OnPreDetach(IGLogicNode&) {}  // right before OnDetached. The node has lost its queued events already
  virtual void OnDetached(IGLogicNode&) {}
  // Detaches all sub-nodes at once, even while the tree dispatches events, and then the node itself. For a node whose
  // scene object is destroyed.
  void DetachWithSubNodes();

  bool ThreadSafeLock = false;                // true: other threads may post to this node
  std::unique_lock<std::mutex> LockEvents();  // locks the queued events, if ThreadSafeLock

 private:
  struct NodeOperation {
    enum Kind { Attach, Detach, DetachAll } kind;
    Ref<IGLogicNode> node;  // null for DetachAll
  };
  struct ListenerOperation {
    Weak<IGEventListener> listener;
    enum Kind { Attach, Detach } kind;
    eFakeEventIdDefs key;
  };
  struct ListenerEntry {
    Weak<IGEventListener> listener;
    int priority;
  };
  void Report(const char* operation, const std::string& text) const;
  void ReportNoListener(const char* operation, eFakeEventIdDefs key, const IGEventListener& listener) const;
  void MarkUpToRoot(bool IGLogicNode::*needsUpdate);
  void CallHook(void (IGLogicNode::*hook)(IGLogicNode&), IGLogicNode& newOrFormerParent);
  std::size_t FindSubNode(const IGLogicNode* node) const;
  bool AttachNodeSync(Ref<IGLogicNode> node);
  bool DetachNodeSync(IGLogicNode* node);
  void DetachAllSubNodesSync();
  void OnRemovedFrom(IGLogicNode& formerParent);
  bool AttachListenerSync(eFakeEventIdDefs key, IGEventListener* listener);
  bool DetachListenerSync(eFakeEventIdDefs key, IGEventListener* listener);
  void SetNodeTreeLocked(bool locked);
  void DispatchEvents();
  bool TriggerEvent(BaseEvent& event);
  std::vector<Ref<BaseEvent>> TakeEvents();
  void DropEvents();
  bool IsAttachedAndActive() const { return status != AttachableStatus::Detaching && IsNodeActive; }

  const char* const className;  // for the log
  std::atomic<AttachableStatus> status = AttachableStatus::Detached;
  IGLogicNode* parent = nullptr;
  std::vector<Ref<IGLogicNode>> subNodes;
  std::map<int, IGLogicNode*> namedNodes;
  std::map<eFakeEventIdDefs, std::vector<ListenerEntry>> listeners;
  std::vector<Ref<BaseEvent>> currentEvents;  // are being dispatched. SwapEventQueues() swaps them with queuedEvents

  bool nodeTreeLocked = false, listenerTreeLocked = false;    // true: changes go into the two lists below
  bool nodesNeedUpdate = false, listenersNeedUpdate = false;  // true: there are such changes, here or somewhere below
  std::vector<NodeOperation> nodeOperations;
  std::vector<ListenerOperation> listenerOperations;

  // Posting threads write these members. In a cache line of their own, they don't slow down the core, which reads the
  // others all the time.
  alignas(64) std::mutex lock;
  std::vector<Ref<BaseEvent>> queuedEvents;
  std::atomic<bool> hasEvents = false;
};

// The base of most nodes. MBLogicNode is the one for scene objects.
class ObjLogicNode : public Object, public IGLogicNode {
 public:
  ObjLogicNode() : IGLogicNode("ObjLogicNode") {}
};
