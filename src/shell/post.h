// Posts events to another core. This is how cores talk to each other. The core handles an event in one of its next two
// loops. If it isn't running, the event is dropped. The events are in shell/events:
//   X2MBridge::Post(LMEvent_SkillBtnChangeState{.state = nState});
// Functions such as Send_MLEvent_PropPick() post an event, too, and save including its header.
//
// In the names, X is any core, L the logic core, M the main core, and N the network core: X2M leads to the main core.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "shell/events/event.h"

class BridgeNode;  // shell/nodes/bridges.h. Needed only to listen for events
class TarsStruct;
struct PropData;
enum EN_ACHI_TYPE : int32_t;
enum class E_MSG_ID;
enum class EBattleGuideStep;
enum class OptStatusEnum;
enum class PanelType;
enum class ShowTypeEnum;

// For tests and tools: called with each event that is posted, on the thread that posts it. May be null.
inline std::atomic<void (*)(const BaseEvent& event)> onPosted = nullptr;

template <class Bridge>
class BridgeTo {
 public:
  static Ref<BridgeNode> Instance();  // null: its core isn't running
  static bool IsValid();              // its core is running
  static Ref<BridgeNode> InitStaticInstance();
  static void ShutdownStaticInstance();

  template <class T>
  static void Post(T event) {
    Send(FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event)));
  }
  static void Send(Ref<BaseEvent> event);  // the same as Post, for an event object
};

class X2LBridge : public BridgeTo<X2LBridge> {  // to the logic core
 public:
  static void Send_MLEvent_PropPick(PropData propData);
  static void Send_MLEvent_PropDiscard(PropData propData);
  static void Send_MLEvent_PropShopCreate(int OwnerID, std::optional<PropData> propData, TSVector tSVector);
  static void Send_MLEvent_EcoMonsterFeed(Ref<Entity> mons, int feedid);
  static void Send_MLEvent_EcoMonsterDocile(Ref<Entity> mons, bool gotoBag);
  static void Send_MLEvent_PlayerPosDelta(int entityID, TSVector pos, TSVector posDelta, bool bAnim);
  static void SendM2LOnAdPlaySuccess(OptStatusEnum optStatus,
                                     std::function<void(OptStatusEnum)> onAdPopOptStatusCallBack);

  // --- nothing here calls these
  static void Send_MLEvent_EntityBirth(bool isHost, bool needCreate, int entityID, TSVector startPos);
};

class X2MBridge : public BridgeTo<X2MBridge> {  // to the main core
 public:
  // bSelfOprate: this device's player has done it. If not, nothing is posted.
  static void Send_LMEvent_MapItemShowName(int entID, bool bShow, bool bSelfOprate);
  static void Send_LMEvent_PlayerDead(int entID, bool bDead, bool allDead);
  static void Send_LMEvent_BattleGuide(EBattleGuideStep guideStep, int subStep, bool forceUpdate = false);
  static void Send_LMEvent_MPValueChange(Ref<PlayerView> view, int CurrentMP, int MpMax, int ChangeValue);
  static void Send_LMEvent_ShowBuffTip(Ref<PlayerView> view, std::string tip, FP duration);
  static void Send_LMEvent_AddFoodBuffIcon(Ref<PlayerView> view, int buffID, int countdown);
  static void Send_LMEvent_RemoveFoodBuffIcon(Ref<PlayerView> view, int buffID);
  static void Send_LMEvent_SendUdpSyncData(E_MSG_ID id, Ref<TarsStruct> tars);
  static void Send_LMEvent_BulletHitDelay(Ref<BaseEntityView> view);
  static void Send_LMEvent_Callback(std::function<void()> action);  // see DoOnMainCore() in shell/do.h
  static void Send_LMEvent_SkillBtnPressTick(int err, int entID, bool isSelf);
  static void Send_LMEvent_MapChangeTheme(int themeID);
  static void Send_LMEvent_ShowLoading(bool bShow);
  static void Send_MLEvent_SetPanelShow(PanelType panelType, bool bShow);
  static void Send_L2M_PlayerPosDelta(int entityID, TSVector posDt, bool bAnim);
  static void SendL2MAppearAchievement(EN_ACHI_TYPE type, int finishValue);
  // Offers something to the player for watching an ad. The callbacks get his answer, each on its own core.
  static void SendL2MShowAdPopPanel(ShowTypeEnum showType, int itemId, int itemCount,
                                    std::function<void(OptStatusEnum)> onAdPopOptStatusCallBackInLogic,
                                    std::function<void(OptStatusEnum)> onAdPopOptStatusCallBackInMain = {});
  static void SendSyncPos(Ref<BaseEntityView> view);

  // --- nothing here calls these
  static void Send_LMEvent_PlayerRevive(int entID, FP progress);  // from 0 to 1
  static void Send_LMEvent_ForceToUpdateViewTransform(Ref<BaseEntityView> view, TSVector pos, Rotation rot,
                                                      TSVector scale);
  static void SendBindAnimator(Ref<BaseEntity>) {}
};

class X2NBridge : public BridgeTo<X2NBridge> {  // to the network core
 public:
  static void Send_MNEvent_StartUDPConnect(std::string addr, int port);
  static void Send_MNEvent_StopUDP();
  static void Send_NMEvent_SendData(E_MSG_ID msgID, Ref<TarsStruct> msgBody);
  static void Send_MNEvent_DisConnect();
};
