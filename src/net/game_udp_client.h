// The channel to the battle server: handshake, delivery of every message once and in order, and the close. Whoever
// works with the client holds a Ref to it: it may be replaced at any time, from any thread.
#pragma once

#include <map>

#include "net/message_router.h"
#include "net/rudp_client.h"

class GameUdpClient : public RUdpClient {
 public:
  static Ref<GameUdpClient> RUdp();                              // made on first use
  static Ref<GameUdpClient> Get() { return _rUdpClient.Get(); }  // none when there is none

  // --- network core
  static void RudpConnect(const std::string& host, int port);  // fails when there is no such host
  static void RudpDisConnect();
  void SendData(E_MSG_ID id, Ref<TarsStruct> record);  // nothing before the handshake
  static uint64_t GetSeq() { return udp_seq; }         // of the last data
  static uint64_t GetNextSeq() { return ++udp_seq; }
  static bool IsLost();  // it was closed, or has fallen silent. Also for who has stopped that core

  // --- any thread
  static void RudpDestroy();
  std::atomic<bool> IsConnectToSvr = false;  // since the handshake, until the next connect
  static float GetPing();                    // ms

  // --- nothing here calls these
  static void ResetSeq(uint64_t seq) { udp_seq = seq; }  // between two connections

 private:
  void Connect(const std::string& host, int port);
  void OnHandlePacket(PacketBase& packet) override;
  void OnRecvPacket() override;
  void OnSendStep() override;
  void CheckOffLine() override;
  void HandleRUDP_SC_Sync2(const RUDP_SC_Syn2Packet& packet);
  void HandleAckKeepAliveClient();
  void HandleAckFIN2Client();
  void HandleRUDP_SC_Data(RUDP_SC_Data& packet);
  void Deliver(const RUDP_SC_Data& packet);
  void AskForMissing(int64_t ahead);
  void HandleRUDP_SC_DataAck(const RUDP_SC_DataAck& packet);
  void HandleRUDP_SC_DataNAck(const RUDP_SC_DataNAck& packet);
  template <class Packet>
  Ref<Packet> MakePacket() const;                // with the ids of this connection
  bool NamesUs(const PacketBase& packet) const;  // by what only our server was told

  struct CPingValue {
    uint64_t Seq;
    int64_t Time;
  };
  uint16_t check_sum = 0;
  int32_t server_rudp_id = 0, local_rudp_id = 0;
  bool serverNamesUs = false;  // it did when it answered, so it always does
  uint32_t uin = 0;
  uint64_t last_server_ack_seq_continue = 0;  // what came in order
  struct Sooner {                             // numbers may go round
    bool operator()(uint64_t one, uint64_t other) const { return int64_t(one - other) < 0; }
  };
  std::map<uint64_t, Ref<RUDP_SC_Data>, Sooner> early;  // what came before its turn
  std::deque<CPingValue> pingValues;                    // not yet acknowledged
  std::deque<double> pingAvg;
  std::atomic<float> PingValue = 0;
  int64_t lastPass = 0, lastAsked = 0;  // for what is missing
  uint64_t askedUpTo = 0;
  bool finished = false;     // we have said goodbye
  bool toldOffLine = false;  // the player, and nothing of the battle has come since

  static inline SharedRef<GameUdpClient> _rUdpClient;
  static inline uint64_t udp_seq = 0;  // goes on over all connections
};

// The battle channel's messages, each with its record.
class RUdpTarsHandler : public MessageRouter<RUdpTarsHandler> {
 public:
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);  // network core
};
