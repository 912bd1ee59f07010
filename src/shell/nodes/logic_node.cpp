/*
 * Implements the tree of logic nodes: its structure, its listeners and the way of an event through
 * it. A posted event goes into queuedEvents, SwapEventQueues() moves it to currentEvents, and
 * UpdateEvents() offers it to the listeners of the node and then to the sub-nodes, until one
 * consumes it. While nodes are being dispatched or updated, structural changes are put on a list,
 * which UpdateLogicTree() works off later. The needsUpdate flags lead from the root to the nodes
 * with such lists. Only the event queue is locked; everything else belongs to the thread of the
 * core.
 */
#include "shell/nodes/logic_node.h"

#include <algorithm>
#include <functional>

#include "platform/failure.h"

namespace {

// Sub-nodes and listeners are sorted: the highest priority first, and equal ones in the order in which they were
// attached.
template <class List, class GetPriority>
std::size_t FirstIndexWithPriority(int priority, const List& list, GetPriority getPriority) {
  // With priorities 5, 3, 3, 1, a search for 3 gives index 1, the first of the equal ones. Without
  // a match it gives the place where one would be.
  return std::ranges::lower_bound(list, priority, std::greater(), getPriority) - list.begin();
}
template <class List, class GetPriority>
auto InsertPlace(int priority, List& list, GetPriority getPriority) {
  // With priorities 5, 3, 3, 1, a new 3 goes to index 3, behind its equals. This keeps the order
  // of attachment.
  return std::ranges::upper_bound(list, priority, std::greater(), getPriority);
}
int NodePriority(const Ref<IGLogicNode>& node) { return node->LogicNodePriority; }

}  // namespace

// Sub-nodes may outlive this node if others hold a Ref, and their parent pointers would then
// dangle. Their hooks get a parent of which only the IGLogicNode part is left.
IGLogicNode::~IGLogicNode() { DetachAllSubNodesSync(); }

IGLogicNode* IGLogicNode::RootNode() {
  IGLogicNode* node = this;
  while (node->parent) node = node->parent;
  return node;
}

// className is what the constructor was given, so classes derived from ObjLogicNode all report
// under that name. This is why several messages add ClassName() of the actual object.
void IGLogicNode::Report(const char* operation, const std::string& text) const {
  onFailure((std::string(className) + "." + operation).c_str(), text.c_str());
}

// Sets the flag here and on all ancestors, so that an update from the root finds this node. It can stop at the first
// ancestor that has the flag: then all above have it, too.
void IGLogicNode::MarkUpToRoot(bool IGLogicNode::*needsUpdate) {
  this->*needsUpdate = true;
  for (IGLogicNode* node = parent; node && !(node->*needsUpdate); node = node->parent) node->*needsUpdate = true;
}

// --- structure

void IGLogicNode::CallHook(void (IGLogicNode::*hook)(IGLogicNode&), IGLogicNode& newOrFormerParent) {
  // A failing hook must not stop the caller halfway: OnRemovedFrom() still has to clear the parent
  // afterwards.
  try {
    (this->*hook)(newOrFormerParent);
  } catch (...) { ReportFailure(ClassName(typeid(*this)).c_str()); }
}

// Returns subNodes.size() if the node isn't found. The search relies on the sorting, so a node
// whose priority was changed while attached may not be found any more.
std::size_t IGLogicNode::FindSubNode(const IGLogicNode* node) const {
  const int priority = node->LogicNodePriority;
  for (std::size_t i = FirstIndexWithPriority(priority, subNodes, NodePriority); i < subNodes.size(); ++i) {
    if (NodePriority(subNodes[i]) != priority) break;
    if (subNodes[i].Get() == node) return i;
  }
  return subNodes.size();
}

IGLogicNode* IGLogicNode::GetNodeByName(int inNodeName) const {
  const auto found = namedNodes.find(inNodeName);
  return found == namedNodes.end() ? nullptr : found->second;
}

// While the tree is locked, true only means that the request is queued. The node stays detached
// and refuses events until UpdateLogicTree() runs, and a node that already has a parent is
// reported only then.
bool IGLogicNode::AttachNode(Ref<IGLogicNode> inLogicNode) {
  if (!inLogicNode) {
    Report("AttachNode", "inLogicNode is null");
    return false;
  }
  if (!nodeTreeLocked) return AttachNodeSync(std::move(inLogicNode));
  MarkUpToRoot(&IGLogicNode::nodesNeedUpdate);
  nodeOperations.push_back({NodeOperation::Attach, std::move(inLogicNode)});
  return true;
}

bool IGLogicNode::AttachNodeSync(Ref<IGLogicNode> node) {
  if (node->parent) {
    Report("_AttachNodeSync", "found duplicated LogicNode -> " + ClassName(typeid(*node)));
    return false;
  }
  // Status, list and parent are all set before OnAttached() is called, so the hook can already
  // post to the node and use its parent.
  node->status = AttachableStatus::Attached;
  subNodes.insert(InsertPlace(node->LogicNodePriority, subNodes, NodePriority), node);
  node->parent = this;
  // Names must be unique among siblings, as the map holds one node per name.
  if (node->NodeName) namedNodes[node->NodeName] = node.Get();
  // The node may have collected changes while it had no parent. MarkUpToRoot() ended at the node
  // then, so the new ancestors must be told now.
  if (node->nodesNeedUpdate) MarkUpToRoot(&IGLogicNode::nodesNeedUpdate);
  if (node->listenersNeedUpdate) MarkUpToRoot(&IGLogicNode::listenersNeedUpdate);
  node->CallHook(&IGLogicNode::OnAttached, *this);
  return true;
}

bool IGLogicNode::DetachNode(IGLogicNode* inLogicNode) {
  if (!inLogicNode) {
    Report("DetachNode", "inLogicNode is null");
    return false;
  }
  if (!nodeTreeLocked) return DetachNodeSync(inLogicNode);
  const bool isSubNode = FindSubNode(inLogicNode) < subNodes.size();
  // From now on the node gets no events, though it stays in the list until the update. The check
  // protects nodes that belong to another parent from being marked.
  if (isSubNode) inLogicNode->status = AttachableStatus::Detaching;
  MarkUpToRoot(&IGLogicNode::nodesNeedUpdate);
  // Queued even if the node isn't in subNodes yet: its attachment may be waiting in the same list,
  // and the operations run in order.
  nodeOperations.push_back({NodeOperation::Detach, Ref<IGLogicNode>(inLogicNode)});
  return true;
}

bool IGLogicNode::DetachNodeSync(IGLogicNode* node) {
  const std::size_t index = FindSubNode(node);
  if (index == subNodes.size()) return false;
  // The list may hold the last Ref. Without this copy, the node would be destroyed by erase(),
  // before OnRemovedFrom() is called on it.
  const Ref<IGLogicNode> keepsAlive = subNodes[index];
  subNodes.erase(subNodes.begin() + index);
  node->OnRemovedFrom(*this);
  return true;
}

bool IGLogicNode::DetachAllSubNodes() {
  if (!nodeTreeLocked) {
    DetachAllSubNodesSync();
    return true;
  }
  for (const auto& node : subNodes) node->status = AttachableStatus::Detaching;
  MarkUpToRoot(&IGLogicNode::nodesNeedUpdate);
  // Runs in order with the other operations: nodes whose attachment was queued before this go as
  // well, those queued after it stay.
  nodeOperations.push_back({NodeOperation::DetachAll, nullptr});
  return false;  // they are still attached. AttachNode() and DetachNode() return true in this case
}

void IGLogicNode::DetachAllSubNodesSync() {
  // Takes the front anew each time instead of iterating, because hooks may change the list. The
  // sub-nodes of a node go before the node itself.
  while (!subNodes.empty()) {
    const Ref<IGLogicNode> node = subNodes.front();
    node->DetachAllSubNodesSync();
    if (std::erase(subNodes, node) > 0) node->OnRemovedFrom(*this);  // false: a hook has detached the node already
  }
}

void IGLogicNode::OnRemovedFrom(IGLogicNode& formerParent) {
  if (NodeName) formerParent.namedNodes.erase(NodeName);
  // Must come before DropEvents(). SendEventAsync() checks the status under the event lock, so an
  // event is either queued early enough to be dropped here, or refused. In the other order, one
  // could be left in the queue.
  status = AttachableStatus::Detached;
  DropEvents();
  CallHook(&IGLogicNode::OnPreDetach, formerParent);
  CallHook(&IGLogicNode::OnDetached, formerParent);
  // Cleared last, so that both hooks can still use ParentNode(). Until then, AttachNodeSync()
  // refuses to attach the node elsewhere.
  parent = nullptr;
}

void IGLogicNode::DetachWithSubNodes() {
  DetachAllSubNodesSync();
  // If the parent is locked, this part waits for its next update, unlike the sub-nodes above.
  if (parent) parent->DetachNode(this);
}

// Sub-nodes are updated before the node's own operations are carried out. An inactive node returns
// with its flag and its lists untouched, and catches up when it is active again.
void IGLogicNode::UpdateLogicTree() {
  if (!IsNodeActive) return;
  nodeTreeLocked = true;
  if (nodesNeedUpdate) {
    // Cleared before the work, not after it, so that a change requested by a hook meanwhile sets
    // it again and isn't forgotten.
    nodesNeedUpdate = false;
    for (std::size_t i = 0; i < subNodes.size(); ++i)
      Ref(subNodes[i])->UpdateLogicTree();  // the Ref keeps the node, if a hook detaches it
    // If a hook attaches or detaches nodes meanwhile, that goes into a new list, for the next update.
    for (NodeOperation& operation : std::exchange(nodeOperations, {})) {
      switch (operation.kind) {
        case NodeOperation::Attach: AttachNodeSync(std::move(operation.node)); break;
        case NodeOperation::Detach: DetachNodeSync(operation.node.Get()); break;
        case NodeOperation::DetachAll: DetachAllSubNodesSync(); break;
      }
    }
    for (const auto& node : subNodes) nodesNeedUpdate |= node->nodesNeedUpdate;  // inactive nodes keep their changes
  }
  nodeTreeLocked = false;
}

// Includes inactive nodes, because a handler may change any node of the tree.
void IGLogicNode::SetNodeTreeLocked(bool locked) {
  nodeTreeLocked = locked;
  for (const auto& node : subNodes) node->SetNodeTreeLocked(locked);
}

// --- listeners

void IGLogicNode::SetListenerTreeLocked(bool locked) {
  listenerTreeLocked = locked;
  for (const auto& node : subNodes) node->SetListenerTreeLocked(locked);
}

void IGLogicNode::ReportNoListener(const char* operation, eFakeEventIdDefs key, const IGEventListener& listener) const {
  Report(operation, "no event listener for -> " + std::to_string(int(key)) + " on " + ClassName(typeid(listener)));
}

bool IGLogicNode::AttachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener) {
  if (!listenerTreeLocked) return AttachListenerSync(inEventKey, inListener);
  if (!inListener) {
    Report("_AttachListenerAsync", "inLogicNode is null");
    return false;
  }
  MarkUpToRoot(&IGLogicNode::listenersNeedUpdate);
  listenerOperations.push_back({inListener, ListenerOperation::Attach, inEventKey});
  // The operation holds the listener weakly. If the listener ends before the update,
  // UpdateListenerTree() skips the operation.
  inListener->ListenerStatus = AttachableStatus::Attaching;
  return true;
}

bool IGLogicNode::AttachListenerSync(eFakeEventIdDefs key, IGEventListener* listener) {
  if (!listener) {
    Report("_AttachListenerSync", "inLogicNode is null");
    return false;
  }
  // A listener can be attached once per key, but for several keys. Each key has a list of its own.
  auto& entries = listeners[key];
  for (const ListenerEntry& entry : entries) {
    if (entry.listener.Get() != listener) continue;
    Report("_AttachListenerSync", "duplicated -> " + ClassName(typeid(*listener)) + ", in -> " +
                                      ClassName(typeid(*this)) + ", for -> " + std::to_string(int(key)));
    return false;
  }
  const int priority = listener->GetPriority(key);
  listener->ListenerStatus = AttachableStatus::Attached;
  // The priority is stored with the entry, so sorting needs no call to the listener, which may
  // have ended by then.
  entries.insert(InsertPlace(priority, entries, &ListenerEntry::priority), {listener, priority});
  return true;
}

bool IGLogicNode::DetachListener(eFakeEventIdDefs inEventKey, IGEventListener* inListener) {
  if (!listenerTreeLocked) return DetachListenerSync(inEventKey, inListener);
  if (!inListener) {
    Report("_DetachListenerAsync", "inLogicNode is null");
    return false;
  }
  MarkUpToRoot(&IGLogicNode::listenersNeedUpdate);
  const auto found = listeners.find(inEventKey);
  if (found == listeners.end()) {
    ReportNoListener("_DetachListenerAsync", inEventKey, *inListener);
    return false;
  }
  // Compared with the priority stored when the listener was attached. If GetPriority() returned
  // another value now, the entry wouldn't match.
  const int priority = inListener->GetPriority(inEventKey);
  for (const ListenerEntry& entry : found->second) {
    if (entry.priority != priority || entry.listener.Get() != inListener) continue;
    // TriggerEvent() skips listeners with this status, so the listener gets no more events
    // although its entry remains until the update.
    inListener->ListenerStatus = AttachableStatus::Detaching;
    listenerOperations.push_back({inListener, ListenerOperation::Detach, inEventKey});
    return true;
  }
  return false;
}

bool IGLogicNode::DetachListenerSync(eFakeEventIdDefs key, IGEventListener* listener) {
  if (!listener) {
    Report("_DetachListenerSync", "inLogicNode is null");
    return false;
  }
  const auto found = listeners.find(key);
  if (found == listeners.end()) {
    ReportNoListener("_DetachListenerSync", key, *listener);
    return false;
  }
  const int priority = listener->GetPriority(key);
  // Entries of ended listeners with the same priority go along, and count as removed.
  const auto removed = std::erase_if(found->second, [&](const ListenerEntry& entry) {
    return entry.priority == priority && (!entry.listener || entry.listener.Get() == listener);
  });
  listener->ListenerStatus = AttachableStatus::Detached;
  return removed > 0;
}

void IGLogicNode::UpdateListenerTree() {
  if (!IsNodeActive || !listenersNeedUpdate) return;
  listenersNeedUpdate = false;
  for (const auto& node : subNodes) node->UpdateListenerTree();
  for (const ListenerOperation& operation : std::exchange(listenerOperations, {})) {
    if (IGEventListener* listener = operation.listener.Get()) {
      if (operation.kind == ListenerOperation::Attach)
        AttachListenerSync(operation.key, listener);
      else
        DetachListenerSync(operation.key, listener);
    }
  }
  // An inactive sub-node has kept its flag. Setting it here again lets a later update find that
  // node.
  for (const auto& node : subNodes) listenersNeedUpdate |= node->listenersNeedUpdate;
}

// Removes list entries, but keeps the keys. Must not run while TriggerEvent() goes through a list,
// as the entries behind a removed one move up.
void IGLogicNode::GC() {
  for (auto& [key, entries] : listeners) {
    std::erase_if(entries, [](const ListenerEntry& entry) { return !entry.listener; });
  }
  for (const auto& node : subNodes) {
    if (node->status != AttachableStatus::Detaching) node->GC();
  }
}

// --- events

// Tries several times before the thread goes to sleep: the lock is only held for a moment, and sleeping takes far
// longer.
std::unique_lock<std::mutex> IGLogicNode::LockEvents() {
  // Nodes used by a single thread get an empty lock object. The callers need no special case, and
  // no mutex is touched.
  if (!ThreadSafeLock) return {};
  std::unique_lock eventLock(lock, std::defer_lock);
  for (int tries = 0; tries < 200; ++tries) {
    if (eventLock.try_lock()) return eventLock;
  }
  eventLock.lock();
  return eventLock;
}

bool IGLogicNode::SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive) {
  if (!inEvt) return false;
  const auto eventLock = LockEvents();
  if (status != AttachableStatus::Attached) {
    inEvt->TryToRecycle();
    return false;
  }
  if (!IsNodeActive && !inCachUpWhenInactive) return false;
  queuedEvents.push_back(std::move(inEvt));
  // Tested first, so that a burst of events doesn't write again and again to a flag that the
  // core's thread reads without the lock.
  if (!hasEvents) hasEvents = true;
  return true;
}

// Runs the listeners on the calling thread, ahead of events that are still queued. True means that
// the event was dispatched, not that a listener consumed it.
bool IGLogicNode::SendEventSync(Ref<BaseEvent> inEvt) {
  if (!inEvt) return false;
  if (status != AttachableStatus::Attached) {
    inEvt->TryToRecycle();
    return false;
  }
  if (!IsNodeActive) return false;
  DispatchAnEvent(*inEvt);
  inEvt->TryToRecycle();
  return true;
}

void IGLogicNode::SwapEventQueues() {
  if (!IsNodeActive) return;
  if (hasEvents) {  // without the lock: an event that is posted in this moment waits for the next loop
    const auto eventLock = LockEvents();
    std::swap(queuedEvents, currentEvents);
    // Stays true while swapped events wait for their dispatch, which keeps a bridge from going to
    // sleep. With two queued events, the swap leaves 0 queued and 2 current: true. Once they are
    // handled and nothing new has come, the next swap finds both lists empty: false.
    hasEvents = !queuedEvents.empty() || !currentEvents.empty();
  }
  for (const auto& node : subNodes) {
    if (node->IsAttachedAndActive()) node->SwapEventQueues();
  }
}

void IGLogicNode::UpdateEvents() {
  if (!IsNodeActive) return;
  // The whole tree is locked before the first handler runs, so that AttachNode() and DetachNode()
  // can't change lists that are being walked further up.
  SetNodeTreeLocked(true);
  DispatchEvents();
  SetNodeTreeLocked(false);
}

// Loops by index, because a handler may detach this node. That empties the lists.
void IGLogicNode::DispatchEvents() {
  for (std::size_t i = 0; i < currentEvents.size(); ++i) {
    // Moving the event out leaves a null in the list, which TakeEvents() removes. The local Ref
    // keeps the event alive even if the handler causes the list to be emptied.
    const Ref<BaseEvent> event = std::move(currentEvents[i]);
    DispatchAnEvent(*event);
    event->TryToRecycle();
  }
  currentEvents.clear();
  // The node's own events are gone by now in either case: without AsEventDispatcher,
  // DispatchAnEvent() offers them to nobody, and they are just recycled.
  if (!AsEventDispatcher) return;
  for (std::size_t i = 0; i < subNodes.size(); ++i) {
    const Ref<IGLogicNode> node = subNodes[i];
    if (node->IsAttachedAndActive()) node->DispatchEvents();
  }
}

// Goes depth first. With sub-nodes A (priority 5) and B (priority 1), the listeners of A and of
// everything below A come before those of B.
bool IGLogicNode::DispatchAnEvent(BaseEvent& inEvent) {
  if (!AsEventDispatcher) return false;
  if (TriggerEvent(inEvent)) return true;
  for (std::size_t i = 0; i < subNodes.size(); ++i) {
    const Ref<IGLogicNode> node = subNodes[i];
    if (node->IsAttachedAndActive() && node->DispatchAnEvent(inEvent)) return true;
  }
  return false;
}

// Loops over the list itself, by index, because listeners may come and go meanwhile. If a listener detaches itself, the
// next one moves to its place and misses this event.
bool IGLogicNode::TriggerEvent(BaseEvent& event) {
  // Handlers may attach listeners for new keys meanwhile: a std::map leaves its elements in place,
  // so the reference to this list stays valid.
  const auto found = listeners.find(event.EventKey());
  if (found == listeners.end()) return false;
  const auto& entries = found->second;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Ref<IGEventListener> listener(entries[i].listener.Get());  // keeps the listener, if it detaches itself
    if (!listener || listener->ListenerStatus == AttachableStatus::Detaching) continue;
    const std::type_info& type = typeid(*listener);
    try {
      // A listener that throws counts as not having consumed the event, and the next one gets it.
      if (listener->HandleEvent(event)) return true;
    } catch (const std::exception& failure) {
      Report("TriggerEvent", "listener -> " + ClassName(type) + ", excepton -> " + failure.what());
    } catch (...) { Report("TriggerEvent", "listener -> " + ClassName(type) + ", excepton -> unknown failure"); }
  }
  return false;
}

// Takes all queued events out of the node, in the order in which they were posted.
std::vector<Ref<BaseEvent>> IGLogicNode::TakeEvents() {
  const auto eventLock = LockEvents();
  // Current events are older, so they come first. With currentEvents {null, B} and queuedEvents
  // {C}, the result is {B, C}.
  std::vector<Ref<BaseEvent>> events = std::exchange(currentEvents, {});
  std::erase(events, nullptr);  // the place of an event that has been dispatched
  events.insert(events.end(), queuedEvents.begin(), queuedEvents.end());
  queuedEvents.clear();
  hasEvents = false;
  return events;
}

void IGLogicNode::HandleOrDropEvents(eFakeEventIdDefs key) {
  // The lock is released before the first handler runs. Otherwise, a handler that posts to this
  // node would wait for a lock that its own thread holds. What it posts goes into the emptied
  // queue and isn't part of this round.
  for (const auto& event : TakeEvents()) {
    if (event->EventKey() == key) DispatchAnEvent(*event);
    event->TryToRecycle();
  }
}

void IGLogicNode::DropEvents() {
  for (const auto& event : TakeEvents()) event->TryToRecycle();
}

// This base version only passes the call on. An override has to call it, or the nodes below get no
// updates.
void IGLogicNode::OnLogicNodeUpdate(FP inDeltaTime) {
  if (!IsNodeActive) return;
  for (std::size_t i = 0; i < subNodes.size(); ++i) {
    // The tree isn't locked during this step, so a node may be detached at once by its own update.
    // The Ref keeps it alive until the call returns.
    const Ref<IGLogicNode> node = subNodes[i];
    if (!node->IsAttachedAndActive()) continue;
    try {
      // Failures are caught for each node, so that its siblings still get their update.
      node->OnLogicNodeUpdate(inDeltaTime);
    } catch (...) { ReportFailure(ClassName(typeid(*node)).c_str()); }
  }
}
