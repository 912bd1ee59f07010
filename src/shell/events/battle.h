// Events about the beginning and the end of a battle and of the town, and about what windows give the player's hero.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "shell/events/event.h"
#include "shell/events/event_arg.h"
#include "shell/events/player_input.h"
#include "shell/events/prop_data.h"
#include "shell/events/weapon_view_data.h"

class ConfigMgr;
class InputMono;
enum class ETypeEntity;
enum class OptStatusEnum;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2L_GameMgrAwake{13}, M2L_GameQuitLobby{14}, M2L_InputUpdate{15}, M2L_AddSkill{18},
    M2L_AddBuff{19}, M2L_ChangeAttribute{20}, M2L_RewardItem{21}, M2L_GamePause{22}, M2L_GameQuit{23},
    M2L_CreateEntity{26}, M2L_ChangeRoleInfo{28}, M2L_EntityBirth{42}, L2M_GameQuitLobbySuc{75}, L2M_GameQuitSuc{76},
    L2M_OnGameOver{102}, L2M_PropPickUp{103}, M2L_PropPickUp{104}, M2L_PropDiscard{105}, L2M_OnBattleInited{117},
    L2M_OnLobbyInited{118}, L2M_Callback{136}, L2M_AddAssistToRoom{151}, L2M_AddAssistToRoom_Succ{152},
    M2L_AddFoodBuff{155}, M2L_PropCreate{169}, M2L_AloneRevive{178}, M2L_OnAdPopOptStatusCallBack{180};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_Game_QuitLobby_Suc : EventKey<EventId::L2M_GameQuitLobbySuc> {};
struct LMEvent_Game_Quit_Suc : EventKey<EventId::L2M_GameQuitSuc> {};
struct LMEvent_OnGameOver : EventKey<EventId::L2M_OnGameOver> {
  bool bWin = false;
  int Golds = 0, KillMonster = 0;
  std::vector<PropData> Items;
  std::vector<WeaponViewData> weapons;
  std::vector<PropData> OutBPItems;  // the items that the player brings home
  WeaponViewData curWeapon;
  bool ShowOverPanel = true;
  FP CoinAddPercent;  // the bonus to the beans that the player gets; 0.2: 20 % more
};
struct LMEvent_PropPick : EventKey<EventId::L2M_PropPickUp> { int64_t PlayerUin = 0; PropData propData; };
struct LMEvent_OnBattleInited : EventKey<EventId::L2M_OnBattleInited> {};
struct LMEvent_OnLobbyInited : EventKey<EventId::L2M_OnLobbyInited> {};
struct LMEvent_Callback : EventKey<EventId::L2M_Callback> { mutable std::function<void()> callback; };  // called once

// --- to the logic core, X2LBridge
struct MLEvent_GameMgrAwake : EventKey<EventId::M2L_GameMgrAwake> { Weak<InputMono> Input; Ref<ConfigMgr> CfgMgr; };
struct MLEvent_ExitLobby : EventKey<EventId::M2L_GameQuitLobby> {};
struct MLEvent_InputUpdate : EventKey<EventId::M2L_InputUpdate> { PlayerInput Input; };
struct MLEvent_AddSkill : EventKey<EventId::M2L_AddSkill> { int skillID = 0; };
struct MLEvent_AddBuff : EventKey<EventId::M2L_AddBuff> { int buffID = 0; };
struct MLEvent_ChangeAttribute : EventKey<EventId::M2L_ChangeAttribute> { std::string strAttr; };  // "HPMax + 10"
struct MLEvent_RewardItem : EventKey<EventId::M2L_RewardItem> {
  TSVector pos;
  std::vector<std::string> dropStr;  // each is type;id;count;weight, as in battle/level/drop_chances.h
};
struct LMEvent_Game_Pause : EventKey<EventId::M2L_GamePause> { bool bPause = false; };  // nothing posts it
struct MLEvent_Game_Quit : EventKey<EventId::M2L_GameQuit> {};
struct MLEvent_CreateEntity : EventKey<EventId::M2L_CreateEntity> {
  TSVector pos;
  Rotation quaternion;
  ETypeEntity EntityType{};
  int EntityID = 0;
  EventArg ObjToEntity;     // a person's first TownPath, or a field's TSoilInfo
  EventArg ObjToEntityExt;  // a person's second TownPath
  bool walksIn = false;     // the animal comes in through the town's gate
};
// The player has another hero, or his hero has a new level.
struct MLEvent_ChangeRoleInfo : EventKey<EventId::M2L_ChangeRoleInfo> { bool ChangeID = false, LevelUp = false; };
struct MLEvent_EntityBirth : EventKey<EventId::M2L_EntityBirth> {  // a hero comes into the town, or leaves it
  bool isHost = false;      // the hero of this device's player; false: that of a team member
  bool needCreate = false;  // nothing reads it
  int entityID = 0;         // the hero's config id, if isHost is false
  TSVector startPos;
  int64_t uin = 0;      // the player's id
  bool isShow = false;  // true: comes; false: leaves
};
struct MLEvent_PropPick : EventKey<EventId::M2L_PropPickUp> { int64_t PlayerUin = 0; PropData propData; };
struct MLEvent_PropDiscard : EventKey<EventId::M2L_PropDiscard> { int64_t PlayerUin = 0; PropData propData; };
struct MLEvent_AddFoodBuff : EventKey<EventId::M2L_AddFoodBuff> {  // the player eats an item of his bag
  int foodID = 0, propID = 0;  // both are the item's id
  int localPosInt = 0;         // its slot in the bag
};
struct MLEvent_PropCreate : EventKey<EventId::M2L_PropCreate> { std::vector<PropData> PropDataList; };
struct MLEvent_AloneRevive : EventKey<EventId::M2L_AloneRevive> {
  static constexpr int revive = 1, endRun = 2;
  int OptType = revive;
};
struct LMEvent_OnAdPopOptStatusCallBack : EventKey<EventId::M2L_OnAdPopOptStatusCallBack> {
  OptStatusEnum Success{};
  mutable std::function<void(OptStatusEnum)> OnAdPopOptStatusCallBack;  // called once
};
// clang-format on
