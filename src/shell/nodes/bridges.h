// The only ways into a core from outside. A bridge is a node of the receiving core; any thread may post to it, and the
// core handles the event in its next loop. While the core is down nothing is posted.
#pragma once

#include <condition_variable>

#include "platform/shared_ref.h"
#include "shell/events/events.h"
#include "shell/nodes/logic_node.h"

class BridgeNode : public ObjLogicNode {
 public:
  bool SendEventAsync(Ref<BaseEvent> inEvt, bool inCachUpWhenInactive = false) override;
  bool SendEventSync(Ref<BaseEvent> inEvt) override;  // refused: it would run listeners on the wrong thread
  bool SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(Ref<BaseEvent> inEvt);

  void WaitForPost();  // 1 ms at most, on the thread of its core
  void WakeUp();

 protected:
  explicit BridgeNode(const char* name);

 private:
  const char* const name;
  std::condition_variable wake;
  std::atomic<bool> resting = false;
  bool awake = false;
};

template <class Bridge>
class BridgeTo : public BridgeNode {
 public:
  static Ref<Bridge> Instance() { return instance.Get(); }  // none while its core is down
  static bool IsValid() { return bool(Instance()); }
  static Ref<Bridge> InitStaticInstance() {
    instance.Set(Make<Bridge>());
    return instance.Get();
  }
  static void ShutdownStaticInstance() { instance.Set(nullptr); }

  template <class T>
  static void Post(T event) {
    instance.Use([&](Bridge& bridge) { bridge.SendEventAsync(FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event))); });
  }

 protected:
  using BridgeNode::BridgeNode;

 private:
  static inline SharedRef<Bridge> instance;
};

class X2LBridge : public BridgeTo<X2LBridge> {  // to the logic core
 public:
  X2LBridge() : BridgeTo("X2LBridge") {}
  static void Send_MLEvent_PropPick(PropData propData);
  static void Send_MLEvent_PropDiscard(PropData propData);
  static void Send_MLEvent_PropShopCreate(int OwnerID, std::optional<PropData> propData, TSVector tSVector);
  static void Send_MLEvent_EcoMonsterFeed(Ref<Entity> mons, int feedid);
  static void Send_MLEvent_EcoMonsterDocile(Ref<Entity> mons, bool gotoBag);
  static void Send_MLEvent_PlayerPosDelta(int entityID, TSVector pos, TSVector posDelta, bool bAnim);
  static void Send_MLEvent_EntityBirth(bool isHost, bool needCreate, int entityID, TSVector startPos);
  static void SendM2LOnAdPlaySuccess(OptStatusEnum optStatus,
                                     std::function<void(OptStatusEnum)> onAdPopOptStatusCallBack);
};

class X2MBridge : public BridgeTo<X2MBridge> {  // to the main core
 public:
  X2MBridge() : BridgeTo("X2MBridge") {}
  static void Send_LMEvent_MapItemShowName(int entID, bool bShow, std::string name, bool bSelfOprate);  // own hero only
  static void Send_LMEvent_PlayerDead(int entID, bool bDead);
  static void Send_LMEvent_PlayerRevive(int entID, FP progress, bool start, bool end);
  static void Send_LMEvent_BattleGuide(EBattleGuideStep guideStep, int subStep, bool forceUpdate, EventArgs args = {});
  static void Send_LMEvent_MPValueChange(Ref<PlayerView> view, int CurrentMP, int MpMax, int ChangeValue);
  static void Send_LMEvent_ShowBuffTip(Ref<PlayerView> view, std::string tip, FP duration);
  static void Send_LMEvent_AddFoodBuffIcon(Ref<PlayerView> view, int buffID, int countdown);
  static void Send_LMEvent_RemoveFoodBuffIcon(Ref<PlayerView> view, int buffID);
  static void Send_LMEvent_ForceToUpdateViewTransform(Ref<BaseEntityView> view, TSVector pos, Rotation rot,
                                                      TSVector scale);
  static void Send_LMEvent_SendUdpSyncData(E_MSG_ID id, Ref<TarsStruct> tars);
  static void Send_LMEvent_BulletHitDelay(Ref<BulletBaseView> view);
  static void Send_LMEvent_Callback(std::function<void()> action);  // runs on the main thread
  static void Send_LMEvent_SkillBtnPressTick(int skillBtnIndex, int err, int entID, bool isSelf);
  static void Send_LMEvent_MapChangeTheme(int themeID);
  static void Send_LMEvent_ShowLoading(bool bShow);
  static void Send_MLEvent_SetPanelShow(PanelType panelType, bool bShow);
  static void Send_L2M_PlayerPosDelta(int entityID, TSVector posDt, bool bAnim);
  static void SendL2MAppearAchievement(EN_ACHI_TYPE type, int finishValue);
  static void SendL2MShowAdPopPanel(ShowTypeEnum showType, int itemId, int itemCount,
                                    std::function<void(OptStatusEnum)> onAdPopOptStatusCallBackInLogic,
                                    std::function<void(OptStatusEnum)> onAdPopOptStatusCallBackInMain);
  static void SendSyncPos(Ref<BaseEntityView> view);
  static void SendBindAnimator(Ref<BaseEntity>) {}
};

class X2NBridge : public BridgeTo<X2NBridge> {  // to the network core
 public:
  X2NBridge() : BridgeTo("X2NBridge") {}
  static void Send_MNEvent_StartUDPConnect(std::string addr, int port);
  static void Send_MNEvent_StopUDP();
  static void Send_NMEvent_SendData(E_MSG_ID msgID, Ref<TarsStruct> msgBody);
  static void Send_MNEvent_DisConnect();
};
