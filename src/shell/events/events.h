// What the cores tell each other. An event carries values, or references that its receiver copies and hands on.
//   X2MBridge::Post(LMEvent_PlayerDead{.entityID = ID, .bDead = true});
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/sync/player_input.h"
#include "battle/world/event_mgr.h"
#include "battle/world/prop_data.h"
#include "shell/events/event_ids.h"

// Naming a class is enough to declare a Ref to it here. Code that uses the members of such an
// object has to include the header that defines its class.
struct CRoomRelation;
struct StrengthenData;
struct TBaseNpcInfo;
struct TUserTaskInfo;
class BulletSubLaserView;
class CGameObjFoodView4001;
class CRoomObjGoodEntity10500;
class ConfigMgr;
class EcoMonsterView;
class EffectViewTrailRenderer;
class EntityCompView15000705;
class IAnimatorView;
class InputMono;
class MarlAnimatorView;
class ModelMask;
class NPCView;
class TarsStruct;
class WeaponParts;

// A scoped enum declared without a type is an int, so its size is known and an event can hold it
// by value. Its names are not known here, which is why fields of these types start with {} , the
// value 0, whether or not the enum has a name for 0.
enum class CameraShakeType;
enum class EAttackType;
enum class EBattleGuideStep;
enum class EDoorState;
// An enum without "class" can be declared ahead only if its type is given. The definition must
// give int32_t too, or the two don't compile together.
enum EN_ACHI_TYPE : int32_t;
enum class ERoomState;
enum class ETypeEntity;
enum class E_MSG_ID;
enum E_WORKSHOP_TYPE : int32_t;
enum class GameBattleElementEnum;
enum class NPCHintState;
enum class PanelType;
enum class SkillBtnState;
enum class WeaponGroupType;

// With one name, whose value is 0, ShaderType{} already means Dissolve.
enum class BodyShaderType { Dissolve };
// ClickBack is 0, so an event whose Success nobody set says that the player clicked back. Keep the
// order in mind when adding a name at the front: it would become that default.
enum class OptStatusEnum { ClickBack, ShowAdFail, ShowADSuccess, NormalOpt };  // what became of an ad offer
// Fram is 0 and is therefore what ShowType{} gives in LMEvent_ShowAdPopPanel if the sender doesn't
// set it.
enum class ShowTypeEnum { Fram, Pasture, DIQIFreeRefresh, DIQIFreeBuy, Item, SKill, SignDaily };
enum class ConsoleColor { Black, Red, Green, Blue, Yellow, White };

// The key is a static constant of the base, so it takes no room in an event and a sender can't set
// it wrongly. Because the base is empty, the structs stay aggregates: senders name the fields, and
// must do so in the order of their declaration. Moving a field can thus stop a sender from
// compiling.
template <eFakeEventIdDefs key>
struct EventKey {
  // EventOf<T> returns this constant as the key of the delivered event, and the listeners are
  // found by it. The type of the struct is tested separately, when a listener calls As<T>().
  static constexpr eFakeEventIdDefs Key = key;
};

// clang-format off
// --- to the network core, X2NBridge
struct MNEvent_StartUDPConnect : EventKey<EventId::M2N_StartUDPConnect> { std::string Addr; int Port = 0; };
// An event without fields is a bare signal: its arrival is the whole message.
struct MNEvent_StopUDP : EventKey<EventId::M2N_StopUDP> {};
struct MNEvent_DisConnect : EventKey<EventId::M2N_DisConnect> {};
// The prefix NM is misleading: the key M2N_SendData and this section both say that it goes to the
// network core. msgID is sent along because a Ref<TarsStruct> by itself doesn't say which message
// it holds.
struct NMEvent_SendData : EventKey<EventId::M2N_SendData> { E_MSG_ID msgID{}; Ref<TarsStruct> msgBody; };

// --- to the logic core, X2LBridge
struct MLEvent_GameMgrAwake : EventKey<EventId::M2L_GameMgrAwake> { Weak<InputMono> Input; Ref<ConfigMgr> CfgMgr; };
struct MLEvent_ExitLobby : EventKey<EventId::M2L_GameQuitLobby> {};
// The input is held by value, so the sender can go on filling its own PlayerInput for the next
// update without changing the one already posted.
struct MLEvent_InputUpdate : EventKey<EventId::M2L_InputUpdate> { PlayerInput Input; };
// Closes the exchange that LMEvent_BindView opens: that event brings an entity to the main core,
// and this one brings the entity together with its view to the logic core.
struct MLEvent_EntityOnBind : EventKey<EventId::M2L_EntityOnBind> { Ref<BaseEntity> Entity; Ref<BaseEntityView> View; };
// The same exchange for animators, opened by LMEvent_BindAnimator. In spite of the prefix LM it
// belongs to the logic core's bridge.
struct LMEvent_AnimatorOnBind : EventKey<EventId::M2L_AnimatorOnBind> {
  Ref<BaseEntity> Entity;
  Ref<MarlAnimatorView> View;
};
struct MLEvent_AddSkill : EventKey<EventId::M2L_AddSkill> { int skillID = 0; };
struct MLEvent_AddBuff : EventKey<EventId::M2L_AddBuff> { int buffID = 0; };
struct MLEvent_ChangeAttribute : EventKey<EventId::M2L_ChangeAttribute> { std::string strAttr; };
struct MLEvent_RewardItem : EventKey<EventId::M2L_RewardItem> { TSVector pos; std::vector<std::string> dropStr; };
struct LMEvent_Game_Pause : EventKey<EventId::M2L_GamePause> { bool bPause = false; };
struct MLEvent_Game_Quit : EventKey<EventId::M2L_GameQuit> {};
// Has the entity alone, while LMEvent_SetAniObj to the main core also has the animator and the
// mask.
struct MLEvent_SetAniObjOver : EventKey<EventId::M2L_SetAniObjOver> { Ref<Entity> EntSelf; };
struct MLEvent_DisableOprate : EventKey<EventId::M2L_DisableOprate> { int nEntityID = 0; };
struct MLEvent_CreateEntity : EventKey<EventId::M2L_CreateEntity> {
  TSVector pos;
  Rotation quaternion;
  ETypeEntity EntityType{};
  int EntityID = 0;
  // What these two hold depends on what is created, so the receiver has to look at EntityType
  // before it reads them. If the sender leaves one unset, Entity<T>() gives null, but As<T>()
  // throws.
  EventArg ObjToEntity, ObjToEntityExt;
};
struct MLEvent_TransmitData : EventKey<EventId::M2L_TransmitData> {
  int EntityID = 0, IDFind = 0;
  // The struct doesn't fix the type of this value. A receiver that isn't sure of it can ask
  // Is<T>() first; As<T>() with the wrong type throws, and the rest of that listener doesn't run.
  EventArg ObjToEntity;
};
// The flags are independent: a new hero and a new level can be told in one event, and with both
// false it tells of no change.
struct MLEvent_ChangeRoleInfo : EventKey<EventId::M2L_ChangeRoleInfo> { bool ChangeID = false, LevelUp = false; };
// The same pair of id and body as LMEvent_SendUdpSyncData, which goes the opposite way to the main
// core.
struct MLEvent_OnRecvUdpSyncData : EventKey<EventId::M2L_OnRecvUdpSyncData> {
  E_MSG_ID msg_id{};
  Ref<TarsStruct> tarsMsg;
};
// Points to the monster itself and not to its id, so the receiver needn't look it up. The other
// events with the prefix LM in this section also go to the logic core.
struct LMEvent_EcoMonster_Feed : EventKey<EventId::M2L_EcoMonster_Feed> { Ref<Entity> monster; int feedID = 0; };
struct LMEvent_EcoMonster_Docile : EventKey<EventId::M2L_EcoMonster_Docile> {
  Ref<Entity> monster;
  bool GotoBeg = false;
};
// TaskInfo is a reference, so sender and receiver share one object on two cores. Changing it after
// the post could change what the receiver reads; make a new object instead.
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
struct MLEvent_DiQoShopOperateState : EventKey<EventId::M2L_DiQShopOperateState> {
  int EntityID = 0, OperateCount = 0;
};
struct MLEvent_NpcComeBackFromTour : EventKey<EventId::M2L_NpcComeBackFromTour> { int EntityID = 0; };
struct MLEvent_NpcInfoUpdate : EventKey<EventId::M2L_NpcInfoUpdate> { int NpcID = 0; Ref<TBaseNpcInfo> Info; };
struct MLEvent_NpcTalkEnd : EventKey<EventId::M2L_NpcTalkEnd> { int NpcID = 0; };
// The struct has the same name as its key. They don't clash, because the key is found only through
// EventId. Unlike L2M_PlayerPosDelta it has the position as well as the step, so a receiver can
// set the place outright.
struct M2L_PlayerPosDelta : EventKey<EventId::M2L_PlayerPosDelta> {
  int entityID = 0;
  TSVector pos, posDelta;
  bool bPlayAnim = false;
};
struct MLEvent_EntityBirth : EventKey<EventId::M2L_EntityBirth> {
  bool isHost = false, needCreate = false;
  int entityID = 0;
  TSVector startPos;
  int64_t uin = 0;
  bool isShow = false;
};
// Has the same fields as MLEvent_PropDiscard. Nothing in the data tells picking up from dropping:
// the key alone does, so posting the wrong struct compiles and does the opposite.
struct MLEvent_PropPick : EventKey<EventId::M2L_PropPickUp> { int64_t PlayerUin = 0; PropData propData; };
struct MLEvent_PropDiscard : EventKey<EventId::M2L_PropDiscard> { int64_t PlayerUin = 0; PropData propData; };
struct MLEvent_PropShopCreate : EventKey<EventId::M2L_PropShopCreate> {
  int64_t PlayerUin = 0;
  // Optional, because a default PropData would still be an item: an empty shelf needs a value of
  // its own.
  std::optional<PropData> propData;          // none clears the shelf
  TSVector Position;
  int OwnerId = 0;                           // the shop object
};
// Three ints in a row can be mixed up without an error from the compiler, so name the fields when
// filling them.
struct MLEvent_AddFoodBuff : EventKey<EventId::M2L_AddFoodBuff> { int foodID = 0, propID = 0, localPosInt = 0; };
// The same two fields as MLEvent_UserTaskInfoUpdate under another key. Choose the struct by the
// listener that should hear it, not by the data.
struct MLEvent_TaskStateToCurNPC : EventKey<EventId::M2L_TaskStateToCurNPC> {
  int NPCID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};
// Hide starts as false, so an event with just an NPCID doesn't hide that person: hiding needs an
// explicit true.
struct MLEvent_M2L_HideNPC : EventKey<EventId::M2L_HideNPC> { bool Hide = false; int NPCID = 0; };
// Adds a player's id to the person and the task. It has 64 bits, as have the other player ids in
// these events; an int could cut it off.
struct MLEvent_M2L_BattleUpdateNPCTaskInfo : EventKey<EventId::M2L_BattleUpdateNPCTaskInfo> {
  int64_t PlyerUID = 0;
  int NPCID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};
// One event takes the whole list, so the items arrive together, in the order of the vector.
struct MLEvent_PropCreate : EventKey<EventId::M2L_PropCreate> { std::vector<PropData> PropDataList; };
// This key has two classes, one on each bridge: the other is LMEvent_L2M_CreateNPCView.
struct MLEvent_M2L_FirstTaskGuide : EventKey<EventId::L2M_CreateNPCView> {};
// An event posted without a value revives, since OptType starts at 1. Ending the run has to be
// asked for with 2.
struct MLEvent_AloneRevive : EventKey<EventId::M2L_AloneRevive> { int OptType = 1; };   // 1 revives, 2 ends the run
// Brings the result and the function that wants it to the logic core in one event, so that the
// function can run there with Success as its argument. Calling an empty std::function throws, so
// test it first.
struct LMEvent_OnAdPopOptStatusCallBack : EventKey<EventId::M2L_OnAdPopOptStatusCallBack> {
  OptStatusEnum Success{};
  std::function<void(OptStatusEnum)> OnAdPopOptStatusCallBack;
};

// --- to the main core, X2MBridge
struct NMEvent_UDPPacket : EventKey<EventId::N2M_UDPPacket> { int msgID = 0; Ref<TarsStruct> msgBody; };
struct NMEvent_UDPOffLine : EventKey<EventId::N2M_UDPOffline> { int TimeOff = 0; };
// Has no view, because the main core has yet to supply it. The logic core learns of the view
// through MLEvent_EntityOnBind, so between the two events the entity has to do without one.
struct LMEvent_BindView : EventKey<EventId::L2M_BindView> { Ref<BaseEntity> Entity; };
struct LMEvent_BindAnimator : EventKey<EventId::L2M_BindAnimator> { Ref<BaseEntity> Entity; };
struct LMEvent_CreateFloorTile : EventKey<EventId::L2M_CreateFloorTile> { int nID = 0; TSVector Pos; };
// Without an nID it can't pick out a single tile, unlike LMEvent_CreateFloorTile, which names the
// one to create.
struct LMEvent_RemoveFloorTile : EventKey<EventId::L2M_RemoveFloorTile> {};
struct LMEvent_SetAniObj : EventKey<EventId::L2M_SetAniObj> {
  Ref<Entity> EntSelf;
  Ref<AnimatorComp> View;
  Ref<ModelMask> Mask;
};
// The id and the type are plain values, so the receiver can still use them when the entity itself
// is gone. LMEvent_UnBindViewCustom has a reference to the entity instead.
struct LMEvent_UnBindView : EventKey<EventId::L2M_UnBindView> {
  int EntityID = 0;
  ETypeEntity TypeEntity{};
  Ref<BaseEntityView> BaseEntView;
};
struct LMEvent_EnityBeHit : EventKey<EventId::L2M_EntityBeHit> {
  Ref<EntityView> View;
  int Num = 0;
  Ref<LogicGo> SrcGo;
  TSVector HitPos;
  EAttackType AtkType{};
};
struct LMEvent_SetDoorState : EventKey<EventId::L2M_SetDoorState> {
  Ref<CRoomObjGoodEntity10500> entity;
  EDoorState DoorState{};
};
// The effect entity is the link between this event and LMEvent_UnBindEffView, which has no path or
// scale: give the same entity to both.
struct LMEvent_BindEffView : EventKey<EventId::L2M_BindEffView> {
  std::string EffPath;
  Ref<EffectEntity> Entity;
  TSVector EffScale;
};
struct LMEvent_ViewSetActive : EventKey<EventId::L2M_ViewSetActive> { Ref<BaseEntityView> View; bool Active = false; };
// Position, rotation and scale come together, and no flag says that one is to be left alone. A
// sender that wants to change one has to fill in the present values of the other two.
struct LMEvent_ForceToUpdateViewTransform : EventKey<EventId::L2M_ForceToUpdateViewTransform> {
  Ref<BaseEntityView> View;
  TSVector position;
  Rotation rotation;
  TSVector localScale;
};
// useVector chooses between the two sizes: false means the single Scale, true means ScaleVec with
// a value for each axis. Filling in ScaleVec without setting useVector therefore has no use.
struct LMEvent_ViewSetScale : EventKey<EventId::L2M_ViewSetScale> {
  Ref<BaseEntityView> View;
  FP Scale;
  TSVector ScaleVec;
  bool useVector = false;
};
struct LMEvent_ResetTrailRenderer : EventKey<EventId::L2M_ResetTrailRenderer> { Ref<EffectViewTrailRenderer> View; };
// FadeLen is a float, though the battle calculates in fixed-point numbers. That is fine for a
// value that only the display uses, but it must not flow back into the battle's logic.
struct LMEvent_AniPlay : EventKey<EventId::L2M_AniPlay> {
  Ref<IAnimatorView> View;
  std::string AniName;
  float FadeLen = 0;
  Ref<BaseEntityView> EntView;
};
struct LMEvent_AniStop : EventKey<EventId::L2M_AniStop> {
  Ref<IAnimatorView> View;
  std::string AniName;
  float FadeLen = 0;
  Ref<BaseEntityView> EntView;
};
struct LMEvent_AniSample : EventKey<EventId::L2M_AniSample> { Ref<IAnimatorView> View; FP Time; };
// Speed starts at 0, which would make the clip stand still, so a sender has to set it even for the
// normal speed, 1.
struct LMEvent_AniSetSpeed : EventKey<EventId::L2M_AniSetSpeed> {
  Ref<IAnimatorView> View;
  std::string AniName;
  float Speed = 0;
};
// Time stands before ClipName here, while the other clip events have the name first. Named fields
// have to follow this order.
struct LMEvent_SetClipTime : EventKey<EventId::L2M_SetClipTime> {
  Ref<IAnimatorView> View;
  float Time = 0;
  std::string ClipName;
};
struct LMEvent_CreateDebugView : EventKey<EventId::L2M_CreateDebugView> { Ref<CustomTSTransform> Trans; };
struct LMEvent_DisposeDebugView : EventKey<EventId::L2M_DisposeDebugView> { Ref<CustomTSTransform> Trans; };
struct LMEvent_UnBindEffView : EventKey<EventId::L2M_UnBindEffView> { Ref<EffectEntity> Entity; };
struct LMEvent_ChangeWeaponView : EventKey<EventId::L2M_ChangeWeaponView> {
  Ref<EntityView> View;
  bool IsSelf = false;
  // Both weapons are sent, so the receiver can take away the old one and show the new one without
  // remembering anything. The next field has the same name as its type; the leading :: makes the
  // type be looked up outside the struct, without which the declaration would be wrong.
  Ref<WeaponNormal> oldWeaponData, weaponData;
  ::WeaponGroupType WeaponGroupType{};
};
struct LMEvent_ChangeTransforWeaponView : EventKey<EventId::L2M_ChangeTransforWeaponView> {
  Ref<EntityView> View;
  bool IsShowTransforBtn = false;
};
struct LMEvent_ChangeWeaponCostMpView : EventKey<EventId::L2M_ChangeWeaponCostMpView> { Ref<WeaponNormal> weaponData; };
struct LMEvent_ChangeWeaponPart : EventKey<EventId::L2M_ChangeWeaponPart> { Ref<WeaponParts> weaponPrat; };
struct LMEvent_PlayWeaponActiveDisableEff : EventKey<EventId::L2M_PlayWeaponActiveDisableEff> {
  Ref<EntityView> View;
  bool isActive = false;
  int fxID = 0;
};
// Names the view but no fxID, unlike LMEvent_PlayWeaponActiveDisableEff, so a single effect can't
// be picked out by number.
struct LMEvent_DestroyActiveFxOnDisableEff : EventKey<EventId::L2M_DestroyActiveFxOnDisableEff> {
  Ref<EntityView> View;
};
// Set Scale explicitly: its starting value is 0, not the neutral 1.
struct LMEvent_ChangeWeaponScale : EventKey<EventId::L2M_ChangeWeaponScale> { Ref<EntityView> View; float Scale = 0; };
// Holds the state before and after, so a bar can move from one to the other. Compare the levels
// before the values: from level 3 with 90 to level 4 with 10, the value is smaller, but nothing
// was lost, because the 10 count towards a new level. curMax is the limit to measure curValue
// against.
struct LMEvent_UpdateExpAdd : EventKey<EventId::L2M_ExpAdd> {
  Ref<EntityView> View;
  FP originValue, curValue;
  int originLevel = 0, curLevel = 0;
  FP curMax;
  bool IsSelf = false;
};
// curLevel is a fixed-point number here, but an int in LMEvent_UpdateExpAdd.
struct LMEvent_ShowChoose : EventKey<EventId::L2M_ShowChooseSkill> { FP curLevel; bool IsSelf = false; };
// Adding and removing have the same fields, so the key alone tells which of the two happened.
struct LMEvent_OnBuffAdd : EventKey<EventId::L2M_OnBuffAdd> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_OnBuffRemove : EventKey<EventId::L2M_OnBuffRemove> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_Game_QuitLobby_Suc : EventKey<EventId::L2M_GameQuitLobbySuc> {};
struct LMEvent_Game_Quit_Suc : EventKey<EventId::L2M_GameQuitSuc> {};
struct LMEvent_Map_ChangeTrapState : EventKey<EventId::L2M_Map_ChangeTrapState> {
  Ref<BaseEntity> Entity;
  bool bTrap = false;
};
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
struct LMEvent_StartEffectShine : EventKey<EventId::L2M_StartEffectShine> { int ID = 0; FP Interval; };
// Ends the shine by its ID, so the sender must keep the ID that it gave to
// LMEvent_StartEffectShine.
struct LMEvent_EndEffectShine : EventKey<EventId::L2M_EndEffectShine> { int ID = 0; };
struct LMEvent_PlayEffByID : EventKey<EventId::L2M_PlayEffByID> {
  int fxID = 0;
  TSVector pos;
  Rotation rota;
  FP scale;
};
struct LMEvent_PlayEffByPath : EventKey<EventId::L2M_PlayEffByPath> {
  std::string path;
  TSVector pos;
  Rotation rota;
  FP ExtraParam;
};
// pos and rota count only if setPos and setRot are true; otherwise they are ignored, even when
// filled in. For an effect 2 in front of the view, set setPos and fowardDis = 2; with fowardDis at
// 0 the effect is put at pos.
struct LMEvent_EntityPlayEff : EventKey<EventId::L2M_EntityPlayEff> {
  Ref<EntityView> view;
  int fxID = 0;
  TSVector pos;
  Rotation rota;
  bool setPos = false, setRot = false;
  float fowardDis = 0, scale = 0;
};
struct LMEvent_BodyAddElem : EventKey<EventId::L2M_BodyAddElem> {
  Ref<EntityView> view;
  GameBattleElementEnum elemType{};
};
// Names no entity, so a receiver can't tell from it whose button changed.
struct LMEvent_SkillBtnChangeState : EventKey<EventId::L2M_SkillBtnChangeState> { SkillBtnState state{}; };
struct LMEvent_SkillBtnPressTick : EventKey<EventId::L2M_SkillBtnPressTip> {
  int entityID = 0, SkillBtnIndex = 0, errorCode = 0;
  bool IsSelf = false;
};
// One struct serves the whole revival: bStart marks its beginning, bEnd its end, and with both
// false the event just reports progress.
struct LMEvent_PlayerRevive : EventKey<EventId::L2M_PlayerRevive> {
  int entityID = 0;
  FP progress;
  bool bStart = false, bEnd = false;
};
struct LMEvent_PlayerDead : EventKey<EventId::L2M_PlayerDead> { int entityID = 0; bool bDead = false; };
// Has the step but no position, so each event must be applied once: steps of 1 and 2 make 3, and a
// receiver that drops one stays off by that much. LMEvent_PlayerDead above, in contrast, gives a
// state and can be repeated without harm.
struct L2M_PlayerPosDelta : EventKey<EventId::L2M_PlayerPosDelta> {
  int entityID = 0;
  TSVector posDelta;
  bool bPlayAnim = false;
};
struct LMEvent_GoodBreakStateChange : EventKey<EventId::L2M_GoodBreakStateChange> { int curBlood = 0, entityID = 0; };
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
struct LMEvent_MapChangeTheme : EventKey<EventId::L2M_MapChangeTheme> { int themeID = 0; };
struct LMEvent_BodyChangeShader : EventKey<EventId::L2M_BodyChangeShader> {
  BodyShaderType ShaderType{};
  int entityID = 0;
};
struct LMEvent_RoomStateChange : EventKey<EventId::L2M_RoomStateChange> { ERoomState roomState{}; };
// The default, Chinese for "map name", belongs to MapTitle alone. MapName starts empty and has to
// be set.
struct LMEvent_GotoNextMap : EventKey<EventId::L2M_GotoNextMap> { std::string MapName, MapTitle = "地图名字"; };
// The items are copies, while the weapons are references to objects of the battle, which the event
// keeps in use until the receiver has read them. ShowOverPanel starts as true, so a sender that
// wants no panel must say so.
struct LMEvent_OnGameOver : EventKey<EventId::L2M_OnGameOver> {
  bool bWin = false;
  int Golds = 0, KillMonster = 0;
  std::vector<PropData> Items;
  std::vector<Ref<WeaponNormal>> weapons;
  std::vector<PropData> OutBPItems;
  Ref<WeaponData> curWeapon;
  bool ShowOverPanel = true;
};
// Tells the main core of an item picked up. MLEvent_PropPick has the same fields but another key,
// and goes to the logic core.
struct LMEvent_PropPick : EventKey<EventId::L2M_PropPickUp> { int64_t PlayerUin = 0; PropData propData; };
// Gives the full value and its limit, not a difference. A bar is one divided by the other, 50 of
// 200 being a quarter, and an event that was overlooked is made good by the next. Test for a limit
// of 0 before dividing.
struct LMEvent_HpValueChange : EventKey<EventId::L2M_HpValueChange> {
  Ref<PlayerView> View;
  int HpValue = 0, HpValueMax = 0;
};
// Has the change next to the new value, so a receiver can show the amount without remembering the
// value before.
struct LMEvent_MPValueChange : EventKey<EventId::L2M_MPValueChange> {
  Ref<PlayerView> View;
  int MPValue = 0, MPMaxValue = 0, MPChangeValue = 0;
};
struct LMEvent_ShieldValueChange : EventKey<EventId::L2M_ShieldValueChange> {
  Ref<PlayerView> View;
  int ShieldValue = 0, ShieldMaxValue = 0;
};
struct LMEvent_DrawRay : EventKey<EventId::L2M_DrawRay> { TSVector start, dir; FP duration; ConsoleColor color{}; };
struct LMEvent_DrawLine : EventKey<EventId::L2M_DrawLine> { TSVector start, end; FP duration; ConsoleColor color{}; };
struct LMEvent_LaserViewUpdate : EventKey<EventId::L2M_LaserViewUpdate> {
  FP width, height;
  Ref<BulletSubLaserView> View;
};
struct LMEvent_LaserViewScaleUpdate : EventKey<EventId::L2M_LaserViewScaleUpdate> {
  FP scale;
  Ref<BulletSubLaserView> View;
};
// The map holds one entry for each number, and a loop goes through them from the lowest to the
// highest, in whatever order they were added.
struct LMEvent_OnIntenify : EventKey<EventId::L2M_Intensify> {
  int RoleId = 0;
  std::map<int, Ref<StrengthenData>> Items;
};
struct LMEvent_UnBindViewCustom : EventKey<EventId::L2M_UnBindViewCustom> {
  Ref<BaseEntityView> View;
  Ref<BaseEntity> Entity;
};
struct LMEvent_OnPlalyerOprate : EventKey<EventId::L2M_OnPlayerOprate> {
  int nEntityID = 0;
  bool bShow = false;
  int IndexOprate = 0;
  int64_t PlayerUin = 0;
};
struct LMEvent_OnTransmitData : EventKey<EventId::L2M_OnTransmitData> { int EntityID = 0; };
struct LMEvent_OnBattleInited : EventKey<EventId::L2M_OnBattleInited> {};
struct LMEvent_OnLobbyInited : EventKey<EventId::L2M_OnLobbyInited> {};
// The view that follows and the one it follows are both needed here. LMEvent_LeaveFollowEntity
// names just the follower, so a receiver that needs the root then has to have kept it.
struct LMEvent_AddFollowEntity : EventKey<EventId::L2M_AddFollowEntity> { Ref<BaseEntityView> ViewFollow, ViewRoot; };
struct LMEvent_LeaveFollowEntity : EventKey<EventId::L2M_LeaveFollowEntity> { Ref<BaseEntityView> ViewFollow; };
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
struct LMEvent_SetLinePevSize : EventKey<EventId::L2M_SetLinePevSize> {
  Ref<BaseEntityView> View;
  TSVector2 size;
  std::string path;
};
// Although it is about sending, it goes to the main core and not to X2NBridge: the logic core
// doesn't hand the message to the network core with this event.
struct LMEvent_SendUdpSyncData : EventKey<EventId::L2M_SendUdpSyncData> { E_MSG_ID msg_id{}; Ref<TarsStruct> tarsMsg; };
struct LMEvent_BattleGuideStep : EventKey<EventId::L2M_BattleGuideStep> {
  EBattleGuideStep guideStep{};
  int curSubStep = 0;
  // A list of values without fixed types or number. The receiver has to know from the guide step
  // what to expect, and should compare the size before it takes an element.
  EventArgs args;
  bool forceToUpdate = false;
};
struct LMEvent_CamFocusEntity : EventKey<EventId::L2M_CamFocusEntity> { Ref<BaseEntity> Target; FP SpeedFactor; };
// TimeScale stays in force after the zoom. A zoom with 0.5 halves the game's speed until
// LMEvent_CamFinishZoomEntity brings it back with 1, so post the two as a pair. OnZoomFinishAct is
// kept until then: what it captures must still be valid at that later time.
struct LMEvent_CamZoomEntity : EventKey<EventId::L2M_CamZoomEntity> {
  Ref<BaseEntity> Target;
  FP FocusSpeedFactor, ZoomVal, ZoomDuration, TimeScale;
  std::function<void()> OnZoomFinishAct;
};
struct LMEvent_CamFinishZoomEntity : EventKey<EventId::L2M_CamFinishZoomEntity> { FP TimeScale; };
struct LMEvent_ShowBossHP : EventKey<EventId::L2M_ShowBossHP> {
  int64_t CurHP = 0, MaxHP = 0;
  bool SetShow = false;
  int EntityID = 0;
};
// Sends the changes and the resulting values together, so the receiver doesn't add up the changes
// itself and can't drift away from the battle's numbers.
struct LMEvent_BossHPChange : EventKey<EventId::L2M_BossHPChange> {
  int64_t HPChange = 0, MaxHPChange = 0, CurHP = 0, MaxHP = 0;
};
struct LMEvent_AppearAchievement : EventKey<EventId::L2MAchievementDot> { EN_ACHI_TYPE Type{}; int FinishValue = 0; };
struct LMEvent_Warning : EventKey<EventId::Earlywarning> { Ref<BaseEntityView> awrning; bool isTrue = false; };
// The text is the one hint about what body holds, so sender and receiver must agree on its type
// for each notification.
struct LMEvent_SendNotification : EventKey<EventId::SendNotification> { std::string notifyString; EventArg body; };
// Carries a function to another core. DoOnMainCore and DoOnLogicCore both use this struct, so it
// travels over both bridges, whatever its key's name says.
struct LMEvent_Callback : EventKey<EventId::L2M_Callback> { std::function<void()> callback; };
struct LMEvent_SkillCDStart : EventKey<EventId::L2M_SkillCDStart> { float CDTime = 0, CurTime = 0; };
struct LMEvent_SkillStart : EventKey<EventId::L2M_SkillStart> { float Time = 0; };
struct LMEvent_SkillPlayAni : EventKey<EventId::L2M_SkillPlayAni> { std::string Ani; };
// Lists ids and not bullets, so it can be posted before any of those bullets exists.
// LMEvent_UnUseBullets takes the same kind of list.
struct LMEvent_PreloadBullets : EventKey<EventId::L2M_PreloadBullets> { std::vector<int> BulletIDs; };
struct LMEvent_UnUseBullets : EventKey<EventId::L2M_UnUseBullets> { std::vector<int> BulletIDs; };
struct LMEvent_BulletHitDelay : EventKey<EventId::L2M_BulletHitDelay> { Ref<BulletBaseView> View; };
struct LMEvent_NPCHintStateChange : EventKey<EventId::L2M_NPCHintStateChange> {
  Ref<NPCView> View;
  NPCHintState HintState{};
};
struct LMEvent_NPCShowTalk : EventKey<EventId::L2M_NPCShowTalk> { int EntityID = 0; };
struct LMEvent_DiQoShopOrInfoRefresh : EventKey<EventId::L2M_DiQoShopRefresh> {
  int EntityID = 0;
  bool IsShopReFresh = false;
};
// Both fields are named like their types, so both types need the leading ::. The item is a copy,
// but the player is a reference to the live object.
struct LMEvent_UpdateItemWear : EventKey<EventId::L2M_UpdateItemWear> { Ref<::Player> Player; ::PropData PropData; };
struct LMEvent_DailyBoxOpen : EventKey<EventId::L2M_DailyBoxOpen> {};
struct LMEvent_NPCInfoChange : EventKey<EventId::L2M_NPCInfoChange> { Ref<NPCView> View; };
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
// buffID has to be the one from LMEvent_OnContinousFoodBuffAdd, as nothing else here tells which
// buff ends.
struct LMEvent_OnContinousFoodBuffRemove : EventKey<EventId::M2L_OnContinousFoodBuffRemove> {
  Ref<PlayerView> View;
  int buffID = 0;
};
// FlyTime starts at 0, which leaves no time for the flight, so set it together with the target.
struct LMEvent_MoveLobbyObj : EventKey<EventId::L2M_LobbyObjFly> {
  Ref<CGameObjFoodView4001> View;
  TSVector TargetWorldPos;
  float FlyTime = 0;
};
struct LMEvent_OnWorkShopPlayAniFinish : EventKey<EventId::L2M_OnWorkShopPlayAniFinish> {
  E_WORKSHOP_TYPE ShType{};
  int ItemId = 0;
};
struct LMEvent_ChangeEcoMonsterUI : EventKey<EventId::L2M_ChangeEcoMonsterUI> {
  Ref<EcoMonsterView> view;
  int iOprate = 0;
  bool bShow = false;
};
// Says which workshop has finished, but not which item was made; LMEvent_OnWorkShopPlayAniFinish
// has the ItemId as well.
struct LMEvent_OnWorkShopMakAniFinish : EventKey<EventId::L2M_OnWorkShopMakAniFinish> { E_WORKSHOP_TYPE ShType{}; };
struct LMEvent_PlayCameraShake : EventKey<EventId::L2M_PlayCameraShake> { CameraShakeType ShakeType{}; };
struct LMEvent_L2M_SetPanelShow : EventKey<EventId::L2M_SetPanelShow> { ::PanelType PanelType{}; bool Show = false; };
struct LMEvent_L2M_PlaySound : EventKey<EventId::L2M_PlaySound> { int SoundId = 0; TSVector Position; };
// The number is that of the sound, not of one playing of it. If the same sound was started twice,
// this event can't say which of the two should stop.
struct LMEvent_L2M_StopSound : EventKey<EventId::L2M_StopSound> { int SoundId = 0; };
struct LMEvent_L2M_CreateNPCView : EventKey<EventId::L2M_CreateNPCView> { int NPCID = 0; };
struct LMEvent_PlayMechanismEffect : EventKey<EventId::L2M_PlayMechanismEffect> {
  Ref<MechanismEntity> Ent;
  std::string path;
  bool bActive = false;
  FP duration;
};
struct LMEvent_OnCreateWeapon2Platform : EventKey<EventId::L2M_CreateWeapon2Platform> { TSVector Pos; int ItemId = 0; };
struct LMEvent_Boss150007Shield : EventKey<EventId::L2M_Boss150007Shield> { Ref<EntityCompView15000705> View; };
struct LMEvent_StartInvisible : EventKey<EventId::L2M_StartInvisible> { Ref<EntityView> View; };
// Undoes LMEvent_StartInvisible for the same view. Neither has a duration, so the sender has to
// post this one when the time is over.
struct LMEvent_ResumeVisible : EventKey<EventId::L2M_ResumeVisible> { Ref<EntityView> View; };
struct LMEvent_FloatTip : EventKey<EventId::L2M_FloatTip> { std::string TipContent; };
struct LMEvent_SyncPos : EventKey<EventId::L2M_SyncPos> { Ref<BaseEntityView> View; };
struct LMEvent_ShowAdPopPanel : EventKey<EventId::L2M_ShowAdPopPanel> {
  ShowTypeEnum ShowType{};
  int ID = 0, Count = 0;
  // Two functions, because the answer can matter on both cores. The main core gets this event, so
  // it can call CallBackInMain itself, but CallBackInLogic has to run on the logic core;
  // LMEvent_OnAdPopOptStatusCallBack can take such a function there with its argument. Either may
  // be empty, so test before calling.
  std::function<void(OptStatusEnum)> CallBackInLogic, CallBackInMain;
};

// --- of the demonstration nodes
struct LMEvent_NumAccumForDemo1 : EventKey<EventId::NumAccumForDemo1> { int mNumberToAccum = 0; };
// The demonstration events each have a single number. Those for demo 1 and demo 2 have the same
// field but different keys, so their listeners stay apart.
struct LMEvent_NumAccumForDemo2 : EventKey<EventId::NumAccumForDemo2> { int mNumberToAccum = 0; };
struct LMEvent_ShowDisplayUIForDemo2 : EventKey<EventId::ShowDisplayUIForDemo2> { int mNumberToAccum = 0; };
struct LMNEvent_ServerGoOneFrameForDemo3 : EventKey<EventId::ServerGoOneFrameForDemo3> { int mServerFrame = 0; };
// clang-format on
