/*
 * Carries events from whichever thread posts them to the thread of the core that handles them.
 * BridgeTo<>::Send() shows the event to an observer, if one is set, then looks up the node of the
 * running core and queues the event there; while no core runs, the event is dropped. Queuing wakes
 * the core's thread if it sleeps in WaitForEvent(). InitStaticInstance() has to come first, and
 * the new node refuses events until it is attached. The functions at the end fill an event of a
 * fixed type from their arguments and hand it to Post().
 */
#include "shell/nodes/bridges.h"

#include "platform/atomic_ref.h"
#include "platform/failure.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/network.h"
#include "shell/events/screen.h"
#include "shell/events/town.h"
#include "shell/events/views.h"

// Without this flag, LockEvents() returns a lock that holds no mutex. Posting threads would then
// change the queue unprotected, and WaitForEvent() would wait on a lock that it doesn't own.
BridgeNode::BridgeNode(const char* name) : name(name) { ThreadSafeLock = true; }

// The base class has released the event lock when it returns, so the woken thread can take it at
// once. A refused event wakes nobody.
bool BridgeNode::SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive) {
  if (!ObjLogicNode::SendEventAsync(std::move(inEvt), inCachUpWhenInactive)) return false;
  if (isWaiting) wake.notify_one();
  return true;
}

// No event is missed: SendEventAsync() adds events under the same lock. Either HasEvents() is true here, or the thread
// that posts the event sees isWaiting, and wakes this one.
void BridgeNode::WaitForEvent(std::chrono::milliseconds timeout) {
  std::unique_lock eventLock = LockEvents();
  isWaiting = true;
  // There is no predicate, so the wait may also end without a cause. The caller must cope with
  // finding no event.
  if (!isWoken && !HasEvents()) wake.wait_for(eventLock, timeout);
  // Several calls of WakeUp() before a wait count as one: they skip a single sleep, because the
  // flag is cleared here, still under the lock.
  isWaiting = isWoken = false;
}

// The flag is set under the lock, so it can't slip in between the check in WaitForEvent() and the
// sleep. If no thread waits yet, the notification is lost, but the flag makes the next wait return
// at once.
void BridgeNode::WakeUp() {
  {
    const std::unique_lock eventLock = LockEvents();
    isWoken = true;
  }
  wake.notify_one();
}

bool BridgeNode::SendEventSync(Ref<BaseEvent>) {
  onFailure((std::string(name) + ".SendEventSync").c_str(), "don't Call this func, it's not safe");
  return false;
}

// The qualified call goes past the override above, which refuses. Listeners run on the calling
// thread, so that has to be the core's own.
bool BridgeNode::SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(Ref<BaseEvent> inEvt) {
  return ObjLogicNode::SendEventSync(std::move(inEvt));
}

// --- the bridges of the running cores

namespace {

// One variable per bridge type. The node type is the same for all three; the template argument
// alone keeps them apart.
template <class Bridge>
AtomicRef<BridgeNode> running;  // null: the core isn't running

// A new bridge needs its own specialization here, above the instantiations that use it.
template <class Bridge>
constexpr const char* name = "";
template <>
constexpr const char* name<X2LBridge> = "X2LBridge";
template <>
constexpr const char* name<X2MBridge> = "X2MBridge";
template <>
constexpr const char* name<X2NBridge> = "X2NBridge";

}  // namespace

// The caller gets a Ref of its own, so the node stays alive while it is used, even if another
// thread shuts the bridge down meanwhile.
template <class Bridge>
Ref<BridgeNode> BridgeTo<Bridge>::Instance() {
  return running<Bridge>.Get();
}
// Only tells the state of this moment. Code that goes on to use the node should keep the result of
// Instance() and test that.
template <class Bridge>
bool BridgeTo<Bridge>::IsValid() {
  return bool(Instance());
}
// A second call puts a new node in place of the former. Whoever still holds a Ref to the old one
// keeps talking to the old one.
template <class Bridge>
Ref<BridgeNode> BridgeTo<Bridge>::InitStaticInstance() {
  running<Bridge>.Set(Make<BridgeNode>(name<Bridge>));
  return Instance();
}
// Gives up this reference only. The node lives on while its parent or another thread holds one,
// but Send() no longer finds it.
template <class Bridge>
void BridgeTo<Bridge>::ShutdownStaticInstance() {
  running<Bridge>.Set(nullptr);
}
template <class Bridge>
void BridgeTo<Bridge>::Send(Ref<BaseEvent> event) {
  // Comes before the move below, after which the event belongs to the node. The observer runs on
  // the posting thread, and also sees events that no core takes. With an observer set, the event
  // must not be null.
  if (const auto observe = onPosted.load(std::memory_order_relaxed)) observe(*event);
  // The result is ignored, so the poster never learns whether the event was queued. An inactive
  // node refuses it, as inCachUpWhenInactive keeps its default.
  if (const auto bridge = Instance()) bridge->SendEventAsync(std::move(event));
}
// The members are defined in this file only, so other files link against these instantiations. A
// new bridge needs a line here, too.
template class BridgeTo<X2LBridge>;
template class BridgeTo<X2MBridge>;
template class BridgeTo<X2NBridge>;

// --- functions that post a certain event

// clang-format off
void X2LBridge::Send_MLEvent_PropPick(PropData propData) { Post(MLEvent_PropPick{.propData = propData}); }
void X2LBridge::Send_MLEvent_PropDiscard(PropData propData) { Post(MLEvent_PropDiscard{.propData = propData}); }
// Designated initializers must follow the order of the event's fields, which is why it differs
// from the order of the parameters.
void X2LBridge::Send_MLEvent_PropShopCreate(int OwnerID, std::optional<PropData> propData, TSVector tSVector) {
  Post(MLEvent_PropShopCreate{.propData = propData, .Position = tSVector, .OwnerId = OwnerID});
}
void X2LBridge::Send_MLEvent_EcoMonsterFeed(Ref<Entity> mons, int feedid) {
  Post(LMEvent_EcoMonster_Feed{.monster = mons, .feedID = feedid});
}
void X2LBridge::Send_MLEvent_EcoMonsterDocile(Ref<Entity> mons, bool gotoBag) {
  Post(LMEvent_EcoMonster_Docile{.monster = mons, .GotoBeg = gotoBag});
}
void X2LBridge::Send_MLEvent_PlayerPosDelta(int entityID, TSVector pos, TSVector posDelta, bool bAnim) {
  Post(M2L_PlayerPosDelta{.entityID = entityID, .pos = pos, .posDelta = posDelta, .bPlayAnim = bAnim});
}
void X2LBridge::Send_MLEvent_EntityBirth(bool isHost, bool needCreate, int entityID, TSVector startPos) {
  Post(MLEvent_EntityBirth{.isHost = isHost, .needCreate = needCreate, .entityID = entityID, .startPos = startPos});
}
// The callback travels inside the event and is called later, if at all. What it captures must stay
// valid beyond this call.
void X2LBridge::SendM2LOnAdPlaySuccess(OptStatusEnum optStatus, std::function<void(OptStatusEnum)> callback) {
  Post(LMEvent_OnAdPopOptStatusCallBack{.Success = optStatus, .OnAdPopOptStatusCallBack = callback});
}

// Posts nothing unless bSelfOprate is true, and the event doesn't carry that flag: (7, true,
// false) has no effect.
void X2MBridge::Send_LMEvent_MapItemShowName(int entID, bool bShow, bool bSelfOprate) {
  if (bSelfOprate) Post(LMEvent_MapItemShowName{.entityID = entID, .bShow = bShow});
}
void X2MBridge::Send_LMEvent_PlayerDead(int entID, bool bDead, bool allDead) {
  Post(LMEvent_PlayerDead{.entityID = entID, .bDead = bDead, .allDead = allDead});
}
void X2MBridge::Send_LMEvent_PlayerRevive(int entID, FP progress) {
  Post(LMEvent_PlayerRevive{.entityID = entID, .progress = progress});
}
void X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep guideStep, int subStep, bool forceUpdate) {
  Post(LMEvent_BattleGuideStep{.guideStep = guideStep, .curSubStep = subStep, .forceToUpdate = forceUpdate});
}
void X2MBridge::Send_LMEvent_MPValueChange(Ref<PlayerView> view, int CurrentMP, int MpMax, int ChangeValue) {
  Post(LMEvent_MPValueChange{.View = view, .MPValue = CurrentMP, .MPMaxValue = MpMax, .MPChangeValue = ChangeValue});
}
void X2MBridge::Send_LMEvent_ShowBuffTip(Ref<PlayerView> view, std::string tip, FP duration) {
  Post(LMEvent_OnBuffShowTip{.View = view, .Tip = tip, .Duration = duration});
}
void X2MBridge::Send_LMEvent_AddFoodBuffIcon(Ref<PlayerView> view, int buffID, int countdown) {
  Post(LMEvent_OnContinousFoodBuffAdd{.View = view, .buffID = buffID, .countdown = countdown});
}
void X2MBridge::Send_LMEvent_RemoveFoodBuffIcon(Ref<PlayerView> view, int buffID) {
  Post(LMEvent_OnContinousFoodBuffRemove{.View = view, .buffID = buffID});
}
void X2MBridge::Send_LMEvent_ForceToUpdateViewTransform(Ref<BaseEntityView> view, TSVector pos, Rotation rot, TSVector scale) {
  Post(LMEvent_ForceToUpdateViewTransform{.View = view, .position = pos, .rotation = rot, .localScale = scale});
}
// The message is shared through the Ref rather than copied, so the caller should leave it
// unchanged after posting.
void X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID id, Ref<TarsStruct> tars) {
  Post(LMEvent_SendUdpSyncData{.msg_id = id, .tarsMsg = tars});
}
void X2MBridge::Send_LMEvent_BulletHitDelay(Ref<BaseEntityView> view) { Post(LMEvent_BulletHitDelay{.View = view}); }
// Calling an empty std::function throws, so an empty one is never posted.
void X2MBridge::Send_LMEvent_Callback(std::function<void()> action) {
  if (action) Post(LMEvent_Callback{.callback = std::move(action)});
}
// The error code comes before the entity here, but after it in the event. Both are ints, so
// swapped arguments would compile.
void X2MBridge::Send_LMEvent_SkillBtnPressTick(int err, int entID, bool isSelf) {
  Post(LMEvent_SkillBtnPressTick{.entityID = entID, .errorCode = err, .IsSelf = isSelf});
}
void X2MBridge::Send_LMEvent_MapChangeTheme(int themeID) { Post(LMEvent_MapChangeTheme{.themeID = themeID}); }
void X2MBridge::Send_LMEvent_ShowLoading(bool bShow) { Post(LMEvent_ShowLoading{.bShow = bShow}); }
void X2MBridge::Send_MLEvent_SetPanelShow(PanelType panelType, bool bShow) {
  Post(LMEvent_L2M_SetPanelShow{.PanelType = panelType, .Show = bShow});
}
void X2MBridge::Send_L2M_PlayerPosDelta(int entityID, TSVector posDt, bool bAnim) {
  Post(L2M_PlayerPosDelta{.entityID = entityID, .posDelta = posDt, .bPlayAnim = bAnim});
}
void X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE type, int finishValue) {
  Post(LMEvent_AppearAchievement{.Type = type, .FinishValue = finishValue});
}
void X2MBridge::SendL2MShowAdPopPanel(ShowTypeEnum showType, int itemId, int itemCount,
                                      std::function<void(OptStatusEnum)> inLogic, std::function<void(OptStatusEnum)> inMain) {
  Post(LMEvent_ShowAdPopPanel{
      .ShowType = showType, .ID = itemId, .Count = itemCount, .CallBackInLogic = inLogic, .CallBackInMain = inMain});
}
void X2MBridge::SendSyncPos(Ref<BaseEntityView> view) { Post(LMEvent_SyncPos{.View = view}); }

void X2NBridge::Send_MNEvent_StartUDPConnect(std::string addr, int port) {
  Post(MNEvent_StartUDPConnect{.Addr = addr, .Port = port});
}
void X2NBridge::Send_MNEvent_StopUDP() { Post(MNEvent_StopUDP{}); }
void X2NBridge::Send_NMEvent_SendData(E_MSG_ID msgID, Ref<TarsStruct> msgBody) {
  Post(NMEvent_SendData{.msgID = msgID, .msgBody = msgBody});
}
void X2NBridge::Send_MNEvent_DisConnect() { Post(MNEvent_DisConnect{}); }
// clang-format on
