// Events that bring the views up to date with the entities of the battle: their creation, movement, clips and weapons.
// A view is what the player sees of an entity.
#pragma once

#include <string>
#include <vector>

#include "battle/forward.h"
#include "shell/events/event.h"
#include "shell/events/weapon_view_data.h"

class RoomDoor;
class IAnimatorView;
class MarlAnimatorView;
enum class EAttackType;
enum class EDoorState;
enum class ETypeEntity;
enum class GameBattleElementEnum;
enum class WeaponGroupType;

enum class BodyShaderType { Dissolve };

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2L_EntityOnBind{16}, M2L_AnimatorOnBind{17}, M2L_SetAniObjOver{24},
    M2L_PlayerPosDelta{41}, L2M_BindView{43}, L2M_BindAnimator{44}, L2M_SetAniObj{47}, L2M_UnBindView{48},
    L2M_EntityBeHit{49}, L2M_SetDoorState{50}, L2M_BindEffView{51}, L2M_ViewSetActive{52},
    L2M_ForceToUpdateViewTransform{53}, L2M_ViewSetScale{54}, L2M_ResetTrailRenderer{55}, L2M_AniPlay{56},
    L2M_AniStop{57}, L2M_AniSample{58}, L2M_AniSetSpeed{59}, L2M_SetClipTime{60}, L2M_UnBindEffView{63},
    L2M_ChangeWeaponView{64}, L2M_PlayWeaponActiveDisableEff{68}, L2M_DestroyActiveFxOnDisableEff{69},
    L2M_ChangeWeaponScale{70}, L2M_Map_ChangeTrapState{77}, L2M_BodyAddElem{87}, L2M_PlayerPosDelta{92},
    L2M_GoodBreakStateChange{93}, L2M_BodyChangeShader{99}, L2M_LaserViewUpdate{111}, L2M_LaserViewScaleUpdate{112},
    L2M_UnBindViewCustom{114}, L2M_AddFollowEntity{119}, L2M_LeaveFollowEntity{120}, L2M_SetLinePevSize{125},
    L2M_PreloadBullets{140}, L2M_UnUseBullets{141}, L2M_BulletHitDelay{142}, L2M_Boss150007Shield{173},
    L2M_StartInvisible{174}, L2M_ResumeVisible{175}, L2M_SyncPos{177};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_BindView : EventKey<EventId::L2M_BindView> { Ref<BaseEntity> Entity; };
struct LMEvent_BindAnimator : EventKey<EventId::L2M_BindAnimator> { Ref<BaseEntity> Entity; };  // nothing posts it
struct LMEvent_SetAniObj : EventKey<EventId::L2M_SetAniObj> {
  Ref<Entity> EntSelf;
  Ref<AnimatorComp> View;
};
struct LMEvent_UnBindView : EventKey<EventId::L2M_UnBindView> {
  int EntityID = 0;
  ETypeEntity TypeEntity{};
  Ref<BaseEntityView> BaseEntView;
};
struct LMEvent_EnityBeHit : EventKey<EventId::L2M_EntityBeHit> {
  Ref<EntityView> View;
  int Num = 0;            // the change of his life; below 0: damage
  int HP = 0, MaxHP = 0;  // after the change
  Ref<LogicGo> SrcGo;
  EAttackType AtkType{};
  int64_t PlayerUin = 0;  // the player whose damage this is; 0: nobody's
};
struct LMEvent_SetDoorState : EventKey<EventId::L2M_SetDoorState> {
  Ref<RoomDoor> entity;
  EDoorState DoorState{};
};
struct LMEvent_BindEffView : EventKey<EventId::L2M_BindEffView> {
  std::string EffPath;
  Ref<EffectEntity> Entity;
  TSVector EffScale;
  int CallerID = 0;  // the entity that has the effect; 0: none
};
struct LMEvent_ViewSetActive : EventKey<EventId::L2M_ViewSetActive> { Ref<BaseEntityView> View; bool Active = false; };
struct LMEvent_ForceToUpdateViewTransform : EventKey<EventId::L2M_ForceToUpdateViewTransform> {
  Ref<BaseEntityView> View;
  TSVector position;
  Rotation rotation;
  TSVector localScale;
};
struct LMEvent_ViewSetScale : EventKey<EventId::L2M_ViewSetScale> {
  Ref<BaseEntityView> View;
  FP Scale;
  TSVector ScaleVec;
  bool useVector = false;  // true: ScaleVec holds; false: Scale
};
struct LMEvent_ResetTrailRenderer : EventKey<EventId::L2M_ResetTrailRenderer> { Ref<BaseEntityView> View; };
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
struct LMEvent_AniSetSpeed : EventKey<EventId::L2M_AniSetSpeed> {
  Ref<IAnimatorView> View;
  std::string AniName;
  float Speed = 0;
};
struct LMEvent_SetClipTime : EventKey<EventId::L2M_SetClipTime> {
  Ref<IAnimatorView> View;
  float Time = 0;
  std::string ClipName;
};
struct LMEvent_UnBindEffView : EventKey<EventId::L2M_UnBindEffView> { Ref<EffectEntity> Entity; };
struct LMEvent_ChangeWeaponView : EventKey<EventId::L2M_ChangeWeaponView> {
  Ref<EntityView> View;
  bool IsSelf = false;
  WeaponViewData oldWeaponData, weaponData;
  ::WeaponGroupType WeaponGroupType{};
};
struct LMEvent_PlayWeaponActiveDisableEff : EventKey<EventId::L2M_PlayWeaponActiveDisableEff> {
  Ref<EntityView> View;
  bool isActive = false;
  int fxID = 0;
};
struct LMEvent_DestroyActiveFxOnDisableEff : EventKey<EventId::L2M_DestroyActiveFxOnDisableEff> {  // nothing posts it
  Ref<EntityView> View;
};
struct LMEvent_ChangeWeaponScale : EventKey<EventId::L2M_ChangeWeaponScale> { Ref<EntityView> View; float Scale = 0; };
struct LMEvent_Map_ChangeTrapState : EventKey<EventId::L2M_Map_ChangeTrapState> {
  Ref<BaseEntity> Entity;
  bool bTrap = false;
};
struct LMEvent_BodyAddElem : EventKey<EventId::L2M_BodyAddElem> {
  Ref<EntityView> view;
  GameBattleElementEnum elemType{};
};
struct L2M_PlayerPosDelta : EventKey<EventId::L2M_PlayerPosDelta> {  // answers the M2L_PlayerPosDelta below
  int entityID = 0;
  TSVector posDelta;  // the step that the hero can make; 0: a wall stops him
  bool bPlayAnim = false;
};
struct LMEvent_GoodBreakStateChange : EventKey<EventId::L2M_GoodBreakStateChange> {  // a tool has hit a tree or an ore
  int curBlood = 0;  // its life after the blow
  int entityID = 0;
};
struct LMEvent_BodyChangeShader : EventKey<EventId::L2M_BodyChangeShader> {
  BodyShaderType ShaderType{};
  int entityID = 0;
};
struct LMEvent_LaserViewUpdate : EventKey<EventId::L2M_LaserViewUpdate> {
  FP width, height;
  Ref<BaseEntityView> View;
};
struct LMEvent_LaserViewScaleUpdate : EventKey<EventId::L2M_LaserViewScaleUpdate> {  // nothing posts it
  FP scale;
  Ref<BaseEntityView> View;
};
struct LMEvent_UnBindViewCustom : EventKey<EventId::L2M_UnBindViewCustom> {
  Ref<BaseEntityView> View;
  Ref<BaseEntity> Entity;
};
struct LMEvent_AddFollowEntity : EventKey<EventId::L2M_AddFollowEntity> { Ref<BaseEntityView> ViewFollow, ViewRoot; };
struct LMEvent_LeaveFollowEntity : EventKey<EventId::L2M_LeaveFollowEntity> { Ref<BaseEntityView> ViewFollow; };
struct LMEvent_SetLinePevSize : EventKey<EventId::L2M_SetLinePevSize> {  // of an effect that is a line
  Ref<BaseEntityView> View;
  TSVector2 size;    // length and width
  std::string path;  // of the line's node in the effect
};
struct LMEvent_PreloadBullets : EventKey<EventId::L2M_PreloadBullets> { std::vector<int> BulletIDs; };
struct LMEvent_UnUseBullets : EventKey<EventId::L2M_UnUseBullets> { std::vector<int> BulletIDs; };
struct LMEvent_BulletHitDelay : EventKey<EventId::L2M_BulletHitDelay> { Ref<BaseEntityView> View; };
struct LMEvent_WardenShieldHit : EventKey<EventId::L2M_Boss150007Shield> { Ref<BaseEntityView> View; };
using LMEvent_Boss150007Shield = LMEvent_WardenShieldHit;  // old name
struct LMEvent_StartInvisible : EventKey<EventId::L2M_StartInvisible> { Ref<EntityView> View; };
struct LMEvent_ResumeVisible : EventKey<EventId::L2M_ResumeVisible> { Ref<EntityView> View; };
struct LMEvent_SyncPos : EventKey<EventId::L2M_SyncPos> { Ref<BaseEntityView> View; };

// --- to the logic core, X2LBridge
struct MLEvent_EntityOnBind : EventKey<EventId::M2L_EntityOnBind> { Ref<BaseEntity> Entity; Ref<BaseEntityView> View; };
struct LMEvent_AnimatorOnBind : EventKey<EventId::M2L_AnimatorOnBind> {
  Ref<BaseEntity> Entity;
  Ref<MarlAnimatorView> View;
};
struct MLEvent_SetAniObjOver : EventKey<EventId::M2L_SetAniObjOver> { Ref<Entity> EntSelf; };  // nothing posts it
struct M2L_PlayerPosDelta : EventKey<EventId::M2L_PlayerPosDelta> {  // the view asks how far the own hero can go
  int entityID = 0;
  TSVector pos, posDelta;  // where the player sees him; the step that he wants to make
  bool bPlayAnim = false;
};
// clang-format on
