// Events about the people, animals, shops and workshops of the town. In the names, an EcoMonster is an
// animal that the player can tame ("Docile"), DiQo is the merchant, and Tumeimei the traveller.
#pragma once

#include <optional>

#include "battle/forward.h"
#include "shell/events/event.h"
#include "shell/events/prop_data.h"

struct TBaseNpcInfo;
struct TUserTaskInfo;
class EcoMonsterView;
enum E_WORKSHOP_TYPE : int32_t;
enum class NPCHintState;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2L_EcoMonster_Feed{30}, M2L_EcoMonster_Docile{31}, M2L_UserTaskInfoUpdate{32},
    M2L_RemoveNpcEntity{33}, M2L_ReleaseNPC{34}, M2L_TumeimeiDispatchTour{35}, M2L_TumeimeiStartToTour{36},
    M2L_NpcComeBackFromTour{38}, M2L_NpcInfoUpdate{39}, M2L_NpcTalkEnd{40},
    L2M_NPCHintStateChange{143}, L2M_NPCShowTalk{144}, M2L_PropShopCreate{145}, L2M_DiQoShopRefresh{146},
    L2M_DailyBoxOpen{148}, L2M_NPCInfoChange{149}, L2M_LobbyObjFly{158}, L2M_OnWorkShopPlayAniFinish{159},
    L2M_ChangeEcoMonsterUI{160}, L2M_OnWorkShopMakAniFinish{161}, M2L_TaskStateToCurNPC{166}, M2L_HideNPC{167},
    M2L_BattleUpdateNPCTaskInfo{168}, L2M_CreateNPCView{170}, L2M_CreateWeapon2Platform{172};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_NPCHintStateChange : EventKey<EventId::L2M_NPCHintStateChange> {
  int EntityID = 0;
  NPCHintState HintState{};
  Ref<TUserTaskInfo> TaskInfo;  // his task for the player; null: none
};
struct LMEvent_NPCShowTalk : EventKey<EventId::L2M_NPCShowTalk> { int EntityID = 0; };
struct LMEvent_DiQoShopOrInfoRefresh : EventKey<EventId::L2M_DiQoShopRefresh> {
  int EntityID = 0;  // nothing reads these two
  bool IsShopReFresh = false;
};
struct LMEvent_DailyBoxOpen : EventKey<EventId::L2M_DailyBoxOpen> {};
struct LMEvent_NPCInfoChange : EventKey<EventId::L2M_NPCInfoChange> { int EntityID = 0; Ref<TBaseNpcInfo> Info; };
struct LMEvent_MoveLobbyObj : EventKey<EventId::L2M_LobbyObjFly> {
  Ref<BaseEntityView> View;  // stops following its entity
  TSVector TargetWorldPos;
  float FlyTime = 0;  // s
};
struct LMEvent_OnWorkShopPlayAniFinish : EventKey<EventId::L2M_OnWorkShopPlayAniFinish> {
  E_WORKSHOP_TYPE ShType{};
  int ItemId = 0;
};
struct LMEvent_ChangeEcoMonsterUI : EventKey<EventId::L2M_ChangeEcoMonsterUI> {
  Ref<BaseEntityView> view;
  int iOprate = 0;     // a PastureAnimalTree::HeadLabel: which label over the animal
  bool bShow = false;
};
struct LMEvent_OnWorkShopMakAniFinish : EventKey<EventId::L2M_OnWorkShopMakAniFinish> { E_WORKSHOP_TYPE ShType{}; };
struct LMEvent_L2M_CreateNPCView : EventKey<EventId::L2M_CreateNPCView> {
  int NPCID = 0, EntityID = 0;
  std::string_view giftIcon;  // of his gift
};
// Nothing posts this event.
struct LMEvent_OnCreateWeapon2Platform : EventKey<EventId::L2M_CreateWeapon2Platform> { TSVector Pos; int ItemId = 0; };

// --- to the logic core, X2LBridge
struct LMEvent_EcoMonster_Feed : EventKey<EventId::M2L_EcoMonster_Feed> { Ref<Entity> monster; int feedID = 0; };
struct LMEvent_EcoMonster_Docile : EventKey<EventId::M2L_EcoMonster_Docile> {
  Ref<Entity> monster;
  bool GotoBeg = false;  // true: its egg goes into the player's bag; false: the egg drops to the ground
};
struct MLEvent_UserTaskInfoUpdate : EventKey<EventId::M2L_UserTaskInfoUpdate> {
  int NPCID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};
struct MLEvent_RemoveNpcEntity : EventKey<EventId::M2L_RemoveNpcEntity> { int NpcID = 0; };
struct MLEvent_ReleaseNPC : EventKey<EventId::M2L_ReleaseNPC> { int ID = 0; };
struct LMEvent_TumeimeiDispatchTour : EventKey<EventId::M2L_TumeimeiDispatchTour> {
  int EntityID = 0, CostItemID = 0, CostItemCnt = 0;
};
struct LMEvent_TumeimeiStartToTour : EventKey<EventId::M2L_TumeimeiStartToTour> { int EntityID = 0; };
struct MLEvent_NpcComeBackFromTour : EventKey<EventId::M2L_NpcComeBackFromTour> { int EntityID = 0; };
struct MLEvent_NpcInfoUpdate : EventKey<EventId::M2L_NpcInfoUpdate> { int NpcID = 0; Ref<TBaseNpcInfo> Info; };
struct MLEvent_NpcTalkEnd : EventKey<EventId::M2L_NpcTalkEnd> { int NpcID = 0; };
struct MLEvent_PropShopCreate : EventKey<EventId::M2L_PropShopCreate> {
  int64_t PlayerUin = 0;
  std::optional<PropData> propData;  // empty: clears the shelf
  TSVector Position;
  int OwnerId = 0;  // the shop object
};
struct MLEvent_TaskStateToCurNPC : EventKey<EventId::M2L_TaskStateToCurNPC> {
  int NPCID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};
struct MLEvent_M2L_HideNPC : EventKey<EventId::M2L_HideNPC> { bool Hide = false; int NPCID = 0; };
struct MLEvent_M2L_BattleUpdateNPCTaskInfo : EventKey<EventId::M2L_BattleUpdateNPCTaskInfo> {
  int64_t PlyerUID = 0;
  int NPCID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};
// LMEvent_L2M_CreateNPCView has the same key. They don't meet, because each of them is posted to another bridge.
struct MLEvent_M2L_FirstTaskGuide : EventKey<EventId::L2M_CreateNPCView> {};
// clang-format on
