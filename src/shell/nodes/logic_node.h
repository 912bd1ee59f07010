// The trees of logic nodes in which everything outside the lock-step world lives. A node has sub-nodes, listeners by
// event key, and two lists of events that take turns: posts go into one while the other is dispatched, so that an event
// is always handled in the loop after its post.
//
// A tree belongs to one thread. Others may only post, and only to nodes with a lock: the bridges.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/fixed.h"
#include "shell/events/event.h"

enum class AttachableStatus { Detached, Detaching, Attached, Attaching };

class IGEventListener {
 public:
  virtual ~IGEventListener() = default;
  virtual bool HandleEvent(BaseEvent& inEvent) = 0;        // true: handled, nobody else is asked
  virtual int GetPriority(eFakeEventIdDefs) { return 0; }  // asked once, when it is attached
  AttachableStatus ListenerStatus = AttachableStatus::Detached;
};

class IGLogicNode {
 public:
  virtual ~IGLogicNode();

  int NodeName = 0;  // under its parent; 0 for none
  std::atomic<bool> IsNodeActive = true;
  int LogicNodePriority = 0;      // among its siblings, higher first; stays while it is attached
  bool AsEventDispatcher = true;  // else its listeners and sub-nodes get no events
  IGLogicNode* ParentNode() const { return parent; }

  // --- structure. While a tree dispatches, changes wait for the next UpdateLogicTree.
  bool AttachNode(Ref<IGLogicNode> inLogicNode);
  bool DetachNode(IGLogicNode* inLogicNode);
  bool DetachAllSubNodes();  // from the bottom up
  const std::vector<Ref<IGLogicNode>>& SubNodes() const { return subNodes; }

  // --- listeners, which are not kept alive. Changes count at once, also for an event that is being dispatched.
  virtual bool AttachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener);
  virtual bool DetachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener);
  void SetListenerTreeLocked(bool locked);  // changes wait for the next UpdateListenerTree

  // --- events
  virtual bool SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive = false);  // for the next loop
  virtual bool SendEventSync(Ref<BaseEvent> inEvt);
  virtual bool DispatchAnEvent(BaseEvent& inEvent);  // to its listeners, then depth first to the sub-nodes
  bool HasEvents() const { return hasEvents; }       // any thread: some are queued or being handled
  void FinishEvents(eFakeEventIdDefs last);          // handles those of this key at once, and drops all others

  // --- one loop, in this order; called on the root
  void UpdateLogicTree();
  void UpdateListenerTree();
  void UpdateEvents();
  virtual void OnLogicNodeUpdate(FP inDeltaTime);
  void SwapEventQueues();
  void GC();  // every few seconds: forgets listeners that have ended

  // --- nothing here calls these
  AttachableStatus NodeStatus() const { return status; }
  IGLogicNode* RootNode();
  IGLogicNode* GetNodeByName(int inNodeName) const;

 protected:
  explicit IGLogicNode(const char* className) : className(className) {}
  // The hooks. Whoever fails in one has come or gone all the same.
  virtual void OnAttached(IGLogicNode&) {}   // with the parent, like the next two
  virtual void OnPreDetach(IGLogicNode&) {}  // the events still waiting have been dropped
  virtual void OnDetached(IGLogicNode&) {}
  void TakeApart();  // at once, whoever is dispatching: for a node whose scene object goes

  bool ThreadSafeLock = false;  // of a node to which other threads post
  std::unique_lock<std::mutex> Hold();

 private:
  struct NodeOperation {
    enum Kind { Attach, Detach, DetachAll } kind;
    Ref<IGLogicNode> node;  // null for DetachAll
  };
  struct ListenerOperation {
    Weak<IGEventListener> listener;
    bool add;
    eFakeEventIdDefs key;
  };
  struct ListenerEntry {
    Weak<IGEventListener> listener;
    int priority;
  };
  void Report(const char* operation, const std::string& text) const;
  void ReportNoListener(const char* operation, eFakeEventIdDefs key, const IGEventListener& listener) const;
  void MarkChain(bool IGLogicNode::*needsUpdate);
  void Call(void (IGLogicNode::*hook)(IGLogicNode&), IGLogicNode& changedParent);
  std::size_t FindSubNode(const IGLogicNode* node) const;
  bool AttachNodeSync(Ref<IGLogicNode> node);
  bool DetachNodeSync(IGLogicNode* node);
  void DetachAllSubNodesSync();
  void Leave(IGLogicNode& formerParent);
  bool AttachListenerSync(eFakeEventIdDefs key, IGEventListener* listener);
  bool DetachListenerSync(eFakeEventIdDefs key, IGEventListener* listener);
  void SetNodeTreeLocked(bool locked);
  void DispatchEvents();
  bool TriggerEvent(BaseEvent& event);
  std::vector<Ref<BaseEvent>> TakeEvents();
  void DropEvents();
  bool TakesPart() const { return status != AttachableStatus::Detaching && IsNodeActive; }

  const char* const className;  // for the log
  std::atomic<AttachableStatus> status = AttachableStatus::Detached;
  IGLogicNode* parent = nullptr;
  std::vector<Ref<IGLogicNode>> subNodes;
  std::map<int, IGLogicNode*> namedNodes;
  std::map<eFakeEventIdDefs, std::vector<ListenerEntry>> listeners;
  std::vector<Ref<BaseEvent>> forThisFrame;

  bool nodeTreeLocked = false, listenerTreeLocked = false;
  bool nodesNeedUpdate = false, listenersNeedUpdate = false;  // here or somewhere below
  std::vector<NodeOperation> nodeOperations;
  std::vector<ListenerOperation> listenerOperations;

  // What posters write fills one cache line, apart from what the core reads all the time.
  alignas(64) std::mutex lock;
  std::vector<Ref<BaseEvent>> forNextFrame;
  std::atomic<bool> hasEvents = false;
};

// A node that stands for itself; the one on a scene object is MBLogicNode.
class ObjLogicNode : public Object, public IGLogicNode {
 public:
  ObjLogicNode() : IGLogicNode("ObjLogicNode") {}
};
