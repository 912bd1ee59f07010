// Events about the rooms of a map, the names above objects, and the buttons to use them. "Oprate" in the names: to
// operate, which is what the context button does with an object.
#pragma once

#include <string>
#include <vector>

#include "battle/forward.h"
#include "shell/events/event.h"
#include "shell/events/event_arg.h"

struct CRoomRelation;
struct TEvent_Custom;
enum class ERoomState;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2L_DisableOprate{25}, M2L_TransmitData{27}, L2M_SkillBtnPressTip{89},
    L2M_MapItemShowName{94}, L2M_MapRelationData{95}, L2M_MiniMapState{96}, L2M_RoomStateChange{100},
    L2M_GotoNextMap{101}, L2M_OnPlayerOprate{115}, L2M_OnTransmitData{116};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_MapItemShowName : EventKey<EventId::L2M_MapItemShowName> {
  int entityID = 0;
  bool bShow = false;
  std::string Name;
  TSVector pos;
  Row<TEvent_Custom> offer;  // what a person offers to the own hero
  int price = -1;            // of the offer; -1: none
};
struct LMEvent_SkillBtnPressTick : EventKey<EventId::L2M_SkillBtnPressTip> {
  int entityID = 0, errorCode = 0;
  bool IsSelf = false;
};
struct LMEvent_MapRelationData : EventKey<EventId::L2M_MapRelationData> {
  Ref<CRoomRelation> RoomRelation;
  int startX = 0, startY = 0, lengthX = 0, lengthY = 0;  // the part of the map that has rooms
};
struct LMEvent_MiniMapState : EventKey<EventId::L2M_MiniMapState> {
  std::vector<std::string> hadBeenNames;  // the rooms where the player has been
  std::string CurName;                    // the room where he is
};
struct LMEvent_RoomStateChange : EventKey<EventId::L2M_RoomStateChange> { ERoomState roomState{}; };
struct LMEvent_GotoNextMap : EventKey<EventId::L2M_GotoNextMap> { std::string MapName, MapTitle = "地图名字"; };
struct LMEvent_OnPlalyerOprate : EventKey<EventId::L2M_OnPlayerOprate> {
  int nEntityID = 0;
  bool bShow = false;
  int IndexOprate = 0;  // for objects that take two presses, see OfferingObject::PressIndex
  int64_t PlayerUin = 0;
};
struct LMEvent_OnTransmitData : EventKey<EventId::L2M_OnTransmitData> { int EntityID = 0; };  // a field has changed

// --- to the logic core, X2LBridge
// The player has chosen in the window that an object has opened.
struct MLEvent_DisableOprate : EventKey<EventId::M2L_DisableOprate> { int nEntityID = 0; };
struct MLEvent_TransmitData : EventKey<EventId::M2L_TransmitData> {  // the server has new data for a field
  int EntityID = 0;      // nothing sets or reads it
  int IDFind = 0;        // the field's number
  EventArg ObjToEntity;  // a TSoilInfo
};
// clang-format on
