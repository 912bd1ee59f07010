// Events about effects, sounds, the camera and the floor.
#pragma once

#include <functional>
#include <string>

#include "battle/forward.h"
#include "shell/events/event.h"

enum class CameraShakeType { Crit, BridgeDown, FirstDrop, EquipDrop, Doudong };  // Doudong: pinyin for "to shake"
enum class ConsoleColor { Black, Blue = 9, Green, Red = 12, Yellow = 14, White };

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs L2M_CreateFloorTile{45}, L2M_RemoveFloorTile{46}, L2M_CreateDebugView{61},
    L2M_DisposeDebugView{62}, L2M_StartEffectShine{82}, L2M_EndEffectShine{83}, L2M_PlayEffByID{84},
    L2M_PlayEffByPath{85}, L2M_EntityPlayEff{86}, L2M_MapChangeTheme{97}, L2M_DrawRay{109}, L2M_DrawLine{110},
    L2M_CamFocusEntity{128}, L2M_CamZoomEntity{129}, L2M_CamFinishZoomEntity{130}, Earlywarning{134},
    L2M_PlayCameraShake{162}, L2M_PlaySound{164}, L2M_StopSound{165}, L2M_PlayMechanismEffect{171};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_CreateFloorTile : EventKey<EventId::L2M_CreateFloorTile> { int nID = 0; TSVector Pos; };
struct LMEvent_RemoveFloorTile : EventKey<EventId::L2M_RemoveFloorTile> {};
// For debugging. Nothing posts these two.
struct LMEvent_CreateDebugView : EventKey<EventId::L2M_CreateDebugView> { Ref<CustomTSTransform> Trans; };
struct LMEvent_DisposeDebugView : EventKey<EventId::L2M_DisposeDebugView> { Ref<CustomTSTransform> Trans; };
struct LMEvent_StartEffectShine : EventKey<EventId::L2M_StartEffectShine> { int ID = 0; FP Interval; };  // s
struct LMEvent_EndEffectShine : EventKey<EventId::L2M_EndEffectShine> { int ID = 0; };
struct LMEvent_PlayEffByID : EventKey<EventId::L2M_PlayEffByID> {
  int fxID = 0;
  TSVector pos;
  Rotation rota;
  FP scale;  // 0: the effect's own
};
struct LMEvent_PlayEffByPath : EventKey<EventId::L2M_PlayEffByPath> {
  std::string path;
  TSVector pos;
  Rotation rota;
  FP ExtraParam;  // the length, if the effect is a beam
};
struct LMEvent_EntityPlayEff : EventKey<EventId::L2M_EntityPlayEff> {
  Ref<EntityView> view;
  int fxID = 0;
  TSVector pos;
  Rotation rota;
  bool setPos = false, setRot = false;
  float fowardDis = 0;  // with setPos: so far in front of the view; 0: at `pos`
  float scale = 0;      // 0: the effect's own
};
struct LMEvent_MapChangeTheme : EventKey<EventId::L2M_MapChangeTheme> { int themeID = 0; };
// For debugging. Nothing posts these two.
struct LMEvent_DrawRay : EventKey<EventId::L2M_DrawRay> { TSVector start, dir; FP duration; ConsoleColor color{}; };
struct LMEvent_DrawLine : EventKey<EventId::L2M_DrawLine> { TSVector start, end; FP duration; ConsoleColor color{}; };
struct LMEvent_CamFocusEntity : EventKey<EventId::L2M_CamFocusEntity> {
  Ref<BaseEntity> Target;
  FP SpeedFactor;  // below 1: the camera moves more slowly to its new target
};
struct LMEvent_CamZoomEntity : EventKey<EventId::L2M_CamZoomEntity> {
  Ref<BaseEntity> Target;
  FP FocusSpeedFactor;       // like SpeedFactor
  FP ZoomVal, ZoomDuration;  // the camera moves forward: m; s
  FP TimeScale;              // below 1: the game is slower from now on
  std::function<void()> OnZoomFinishAct;  // called when LMEvent_CamFinishZoomEntity ends the zoom
};
struct LMEvent_CamFinishZoomEntity : EventKey<EventId::L2M_CamFinishZoomEntity> { FP TimeScale; };  // 1: normal speed
struct LMEvent_Warning : EventKey<EventId::Earlywarning> {
  Ref<BaseEntityView> awrning;  // of a monster's attack
  bool isTrue = false;          // true: it opens; false: it closes
};
struct LMEvent_PlayCameraShake : EventKey<EventId::L2M_PlayCameraShake> { CameraShakeType ShakeType{}; };
struct LMEvent_L2M_PlaySound : EventKey<EventId::L2M_PlaySound> { int SoundId = 0; TSVector Position; };
struct LMEvent_L2M_StopSound : EventKey<EventId::L2M_StopSound> { int SoundId = 0; };
struct LMEvent_PlayMechanismEffect : EventKey<EventId::L2M_PlayMechanismEffect> {
  Ref<ThemeHazard> Ent;
  std::string path;
  bool bActive = false;
  FP duration;  // s
};
// clang-format on
