// What the player reads and presses: bars, buttons, the map, hints and windows.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "battle/weapon/weapon_shown.h"
#include "battle/world/event_mgr.h"
#include "battle/world/prop_data.h"
#include "shell/events/event.h"

struct CRoomRelation;
struct StrengthenData;
enum class EBattleGuideStep;
enum EN_ACHI_TYPE : int32_t;
enum class ERoomState;
enum class PanelType;
enum class SkillBtnState;

enum class OptStatusEnum { ClickBack, ShowAdFail, ShowADSuccess, NormalOpt };  // what became of an ad offer
enum class ShowTypeEnum { Fram, Pasture, DIQIFreeRefresh, DIQIFreeBuy, Item, SKill, SignDaily };

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2L_DisableOprate{25}, M2L_TransmitData{27}, L2M_ChangeTransforWeaponView{65},
    L2M_ChangeWeaponCostMpView{66}, L2M_ChangeWeaponPart{67}, L2M_ExpAdd{71}, L2M_ShowChooseSkill{72},
    L2M_OnBuffAdd{73}, L2M_OnBuffRemove{74}, L2M_Battle_GetGold{78}, L2M_InitSkillRandom{79},
    L2M_WeaponPartErrTip{80}, L2M_MaxHpChange{81}, L2M_SkillBtnChangeState{88}, L2M_SkillBtnPressTip{89},
    L2M_PlayerRevive{90}, L2M_PlayerDead{91}, L2M_MapItemShowName{94}, L2M_MapRelationData{95}, L2M_MiniMapState{96},
    L2M_ChangeWeaponType{98}, L2M_RoomStateChange{100}, L2M_GotoNextMap{101}, L2M_HpValueChange{106},
    L2M_MPValueChange{107}, L2M_ShieldValueChange{108}, L2M_Intensify{113}, L2M_OnPlayerOprate{115},
    L2M_OnTransmitData{116}, L2M_AddActiveSkill{121}, L2M_CumulateStateChange{122}, L2M_CumulateNumChange{123},
    L2M_CumulateWeaponChange{124}, L2M_BattleGuideStep{127}, L2M_ShowBossHP{131}, L2M_BossHPChange{132},
    L2MAchievementDot{133}, SendNotification{135}, L2M_SkillCDStart{137}, L2M_SkillStart{138}, L2M_SkillPlayAni{139},
    L2M_UpdateItemWear{147}, L2M_BuffShowTip{150}, L2M_OpenUseItem_Panel{153}, L2M_ShowLoading{154},
    M2L_OnContinousFoodBuffAdd{156}, M2L_OnContinousFoodBuffRemove{157}, L2M_SetPanelShow{163}, L2M_FloatTip{176},
    L2M_ShowAdPopPanel{179};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_ChangeTransforWeaponView : EventKey<EventId::L2M_ChangeTransforWeaponView> {
  Ref<EntityView> View;
  bool IsShowTransforBtn = false;
};
struct LMEvent_ChangeWeaponCostMpView : EventKey<EventId::L2M_ChangeWeaponCostMpView> { WeaponShown weaponData; };
struct LMEvent_ChangeWeaponPart : EventKey<EventId::L2M_ChangeWeaponPart> { int weaponPrat = 0; };
struct LMEvent_UpdateExpAdd : EventKey<EventId::L2M_ExpAdd> {
  Ref<EntityView> View;
  FP originValue, curValue;
  int originLevel = 0, curLevel = 0;
  FP curMax;
  bool IsSelf = false;
};
struct LMEvent_ShowChoose : EventKey<EventId::L2M_ShowChooseSkill> { FP curLevel; bool IsSelf = false; };
struct LMEvent_OnBuffAdd : EventKey<EventId::L2M_OnBuffAdd> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_OnBuffRemove : EventKey<EventId::L2M_OnBuffRemove> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_Battle_GetGold : EventKey<EventId::L2M_Battle_GetGold> {
  Ref<PlayerView> playerView;
  FP GoldAdd, GoldTotal, changeValue;
};
struct LMEvent_InitSkillRandom : EventKey<EventId::L2M_InitSkillRandom> { Ref<::Player> Player; };
struct LMEvent_WeaponPartErr : EventKey<EventId::L2M_WeaponPartErrTip> { std::string errTip; };
struct LMEvent_EnityMaxHpChange : EventKey<EventId::L2M_MaxHpChange> {
  Ref<EntityView> View;
  int64_t BeforeNum = 0, AfterNum = 0, CurNum = 0;
};
struct LMEvent_SkillBtnChangeState : EventKey<EventId::L2M_SkillBtnChangeState> { SkillBtnState state{}; };
struct LMEvent_SkillBtnPressTick : EventKey<EventId::L2M_SkillBtnPressTip> {
  int entityID = 0, SkillBtnIndex = 0, errorCode = 0;
  bool IsSelf = false;
};
struct LMEvent_PlayerRevive : EventKey<EventId::L2M_PlayerRevive> {
  int entityID = 0;
  FP progress;
  bool bStart = false, bEnd = false;
};
struct LMEvent_PlayerDead : EventKey<EventId::L2M_PlayerDead> { int entityID = 0; bool bDead = false; };
struct LMEvent_MapItemShowName : EventKey<EventId::L2M_MapItemShowName> {
  int entityID = 0;
  bool bShow = false;
  std::string Name;
  TSVector pos;
};
struct LMEvent_MapRelationData : EventKey<EventId::L2M_MapRelationData> {
  Ref<CRoomRelation> RoomRelation;
  int startX = 0, startY = 0, lengthX = 0, lengthY = 0;
};
struct LMEvent_MiniMapState : EventKey<EventId::L2M_MiniMapState> {
  std::vector<std::string> hadBeenNames;
  std::string CurName;
};
struct LMEvent_RoomStateChange : EventKey<EventId::L2M_RoomStateChange> { ERoomState roomState{}; };
struct LMEvent_GotoNextMap : EventKey<EventId::L2M_GotoNextMap> { std::string MapName, MapTitle = "地图名字"; };
struct LMEvent_HpValueChange : EventKey<EventId::L2M_HpValueChange> {
  Ref<PlayerView> View;
  int HpValue = 0, HpValueMax = 0;
};
struct LMEvent_MPValueChange : EventKey<EventId::L2M_MPValueChange> {
  Ref<PlayerView> View;
  int MPValue = 0, MPMaxValue = 0, MPChangeValue = 0;
};
struct LMEvent_ShieldValueChange : EventKey<EventId::L2M_ShieldValueChange> {
  Ref<PlayerView> View;
  int ShieldValue = 0, ShieldMaxValue = 0;
};
struct LMEvent_OnIntenify : EventKey<EventId::L2M_Intensify> {
  int RoleId = 0;
  std::map<int, Ref<StrengthenData>> Items;
};
struct LMEvent_OnPlalyerOprate : EventKey<EventId::L2M_OnPlayerOprate> {
  int nEntityID = 0;
  bool bShow = false;
  int IndexOprate = 0;
  int64_t PlayerUin = 0;
};
struct LMEvent_OnTransmitData : EventKey<EventId::L2M_OnTransmitData> { int EntityID = 0; };
struct LMEvent_ChangeActiveSkill : EventKey<EventId::L2M_AddActiveSkill> { int skillID = 0; };
struct LMEvent_CumulateStateChange : EventKey<EventId::L2M_CumulateStateChange> {
  Ref<EntityView> View;
  bool IsEnter = false;
  FP EachTime;
  int GridNum = 0;
  bool IsShow = false, ForceSet = false;
  int CurGridNum = 0;
};
struct LMEvent_CumulateNumChange : EventKey<EventId::L2M_CumulateNumChange> {
  Ref<EntityView> View;
  int GridNum = 0, MaxGridNum = 0;
  bool IsShow = false;
};
struct LMEvent_CumulateWeaponChange : EventKey<EventId::L2M_CumulateWeaponChange> { Ref<EntityView> View; };
struct LMEvent_BattleGuideStep : EventKey<EventId::L2M_BattleGuideStep> {
  EBattleGuideStep guideStep{};
  int curSubStep = 0;
  EventArgs args;
  bool forceToUpdate = false;
};
struct LMEvent_ShowBossHP : EventKey<EventId::L2M_ShowBossHP> {
  int64_t CurHP = 0, MaxHP = 0;
  bool SetShow = false;
  int EntityID = 0;
};
struct LMEvent_BossHPChange : EventKey<EventId::L2M_BossHPChange> {
  int64_t HPChange = 0, MaxHPChange = 0, CurHP = 0, MaxHP = 0;
};
struct LMEvent_AppearAchievement : EventKey<EventId::L2MAchievementDot> { EN_ACHI_TYPE Type{}; int FinishValue = 0; };
struct LMEvent_SendNotification : EventKey<EventId::SendNotification> { std::string notifyString; EventArg body; };
struct LMEvent_SkillCDStart : EventKey<EventId::L2M_SkillCDStart> { float CDTime = 0, CurTime = 0; };
struct LMEvent_SkillStart : EventKey<EventId::L2M_SkillStart> { float Time = 0; };
struct LMEvent_SkillPlayAni : EventKey<EventId::L2M_SkillPlayAni> { std::string Ani; };
struct LMEvent_UpdateItemWear : EventKey<EventId::L2M_UpdateItemWear> { Ref<::Player> Player; ::PropData PropData; };
struct LMEvent_OnBuffShowTip : EventKey<EventId::L2M_BuffShowTip> {
  Ref<PlayerView> View;
  std::string Tip;
  FP Duration;
};
struct LMEvent_OpenUseItem_Panel : EventKey<EventId::L2M_OpenUseItem_Panel> { int UseType = 0; };
struct LMEvent_ShowLoading : EventKey<EventId::L2M_ShowLoading> { bool bShow = false; };
struct LMEvent_OnContinousFoodBuffAdd : EventKey<EventId::M2L_OnContinousFoodBuffAdd> {
  Ref<PlayerView> View;
  int buffID = 0, countdown = 0;
};
struct LMEvent_OnContinousFoodBuffRemove : EventKey<EventId::M2L_OnContinousFoodBuffRemove> {
  Ref<PlayerView> View;
  int buffID = 0;
};
struct LMEvent_L2M_SetPanelShow : EventKey<EventId::L2M_SetPanelShow> { ::PanelType PanelType{}; bool Show = false; };
struct LMEvent_FloatTip : EventKey<EventId::L2M_FloatTip> { std::string TipContent; };
struct LMEvent_ShowAdPopPanel : EventKey<EventId::L2M_ShowAdPopPanel> {
  ShowTypeEnum ShowType{};
  int ID = 0, Count = 0;
  std::function<void(OptStatusEnum)> CallBackInLogic, CallBackInMain;
};

// --- to the logic core, X2LBridge
struct MLEvent_DisableOprate : EventKey<EventId::M2L_DisableOprate> { int nEntityID = 0; };
struct MLEvent_TransmitData : EventKey<EventId::M2L_TransmitData> {
  int EntityID = 0, IDFind = 0;
  EventArg ObjToEntity;
};
// clang-format on
