// Messages to the battle server and from it, and the state of the connection to it.
#pragma once

#include <string>

#include "shell/events/event.h"

class TarsStruct;
enum class E_MSG_ID;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs M2N_StartUDPConnect{7}, M2N_StopUDP{8}, M2N_DisConnect{9}, M2N_SendData{10},
    N2M_UDPPacket{11}, N2M_UDPOffline{12}, M2L_OnRecvUdpSyncData{29}, L2M_SendUdpSyncData{126};
}  // namespace EventId

// --- to the main core, X2MBridge
struct NMEvent_UDPPacket : EventKey<EventId::N2M_UDPPacket> { int msgID = 0; Ref<TarsStruct> msgBody; };
struct NMEvent_UDPOffLine : EventKey<EventId::N2M_UDPOffline> {
  enum State {
    Lost,    // for good: the connection has ended, the player was removed, or his device is too far behind
    Silent,  // nothing has come for 8 s, or there is no connection when the battle has loaded
    Frozen,  // packets come, but no frames of the battle
    Restored     // Silent or Frozen is over
  } state = Lost;
  int TimeOff = 0;  // always 0
};
struct LMEvent_SendUdpSyncData : EventKey<EventId::L2M_SendUdpSyncData> { E_MSG_ID msg_id{}; Ref<TarsStruct> tarsMsg; };

// --- to the logic core, X2LBridge
struct MLEvent_OnRecvUdpSyncData : EventKey<EventId::M2L_OnRecvUdpSyncData> {
  E_MSG_ID msg_id{};
  Ref<TarsStruct> tarsMsg;
};

// --- to the network core, X2NBridge
struct MNEvent_StartUDPConnect : EventKey<EventId::M2N_StartUDPConnect> { std::string Addr; int Port = 0; };
struct MNEvent_StopUDP : EventKey<EventId::M2N_StopUDP> {};
struct MNEvent_DisConnect : EventKey<EventId::M2N_DisConnect> {};
struct NMEvent_SendData : EventKey<EventId::M2N_SendData> { E_MSG_ID msgID{}; Ref<TarsStruct> msgBody; };
// clang-format on
