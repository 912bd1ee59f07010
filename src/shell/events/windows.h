// Events with which a battle or the town opens windows and shows hints.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "battle/forward.h"
#include "shell/events/event.h"
#include "shell/events/event_arg.h"
#include "shell/events/prop_data.h"

struct StrengthenData;
enum class EBattleGuideStep;
enum EN_ACHI_TYPE : int32_t;
enum class PanelType;

// The player can get something for watching an ad, or without it. This is what he has done.
enum class OptStatusEnum {
  ClickBack,      // closed the window
  ShowAdFail,     // the ad couldn't be shown, or he didn't watch it to the end
  ShowADSuccess,  // watched the ad
  NormalOpt       // chose the way without an ad
};
enum class ShowTypeEnum {  // what the player can get
  Fram,                    // the harvest of a farm's field ("Fram": farm)
  Pasture,                 // what an animal of the ranch gives
  DIQIFreeRefresh,         // new goods at the merchant's
  DIQIFreeBuy,             // one of the merchant's goods
  Item,                    // an item of a battle
  SKill,                   // a skill of a battle
  SignDaily                // the daily award
};

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs L2M_ShowChooseSkill{72}, L2M_WeaponPartErrTip{80},
    L2M_Intensify{113}, L2M_BattleGuideStep{127}, L2MAchievementDot{133}, SendNotification{135},
    L2M_UpdateItemWear{147}, L2M_OpenUseItem_Panel{153}, L2M_ShowLoading{154}, L2M_SetPanelShow{163}, L2M_FloatTip{176},
    L2M_ShowAdPopPanel{179};
}  // namespace EventId

// --- to the main core, X2MBridge
// A hero has reached a new level. If he is the hero of this device, the player chooses a skill. curLevel is one higher
// than the hero's level.
struct LMEvent_ShowChoose : EventKey<EventId::L2M_ShowChooseSkill> { FP curLevel; bool IsSelf = false; };
struct LMEvent_WeaponPartErr : EventKey<EventId::L2M_WeaponPartErrTip> { std::string errTip; };
struct LMEvent_OnIntenify : EventKey<EventId::L2M_Intensify> {  // nothing posts it
  int RoleId = 0;
  std::map<int, Ref<StrengthenData>> Items;
};
struct LMEvent_BattleGuideStep : EventKey<EventId::L2M_BattleGuideStep> {
  EBattleGuideStep guideStep{};
  int curSubStep = 0;  // from 1: each step of the tutorial has several, which come in their order
  bool forceToUpdate = false;
};
struct LMEvent_AppearAchievement : EventKey<EventId::L2MAchievementDot> { EN_ACHI_TYPE Type{}; int FinishValue = 0; };
struct LMEvent_SendNotification : EventKey<EventId::SendNotification> { std::string notifyString; EventArg body; };
struct LMEvent_UpdateItemWear : EventKey<EventId::L2M_UpdateItemWear> { Ref<::Player> Player; ::PropData PropData; };
struct LMEvent_OpenUseItem_Panel : EventKey<EventId::L2M_OpenUseItem_Panel> { int UseType = 0; };
struct LMEvent_ShowLoading : EventKey<EventId::L2M_ShowLoading> { bool bShow = false; };
struct LMEvent_L2M_SetPanelShow : EventKey<EventId::L2M_SetPanelShow> { ::PanelType PanelType{}; bool Show = false; };
struct LMEvent_FloatTip : EventKey<EventId::L2M_FloatTip> { std::string TipContent; };
struct LMEvent_ShowAdPopPanel : EventKey<EventId::L2M_ShowAdPopPanel> {
  ShowTypeEnum ShowType{};
  int ID = 0, Count = 0;
  int Sale = 0;  // with DIQIFreeBuy: the merchant's sale
  std::function<void(OptStatusEnum)> CallBackInLogic, CallBackInMain;
};
// clang-format on
