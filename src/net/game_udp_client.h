// The connection to the battle server: the handshake, the delivery of each message once and in order, and the end. Any
// thread may end it or replace it at any time, so keep the Ref from RUdp() or Get() while you use it.
#pragma once

#include <map>
#include <optional>

#include "net/message_router.h"
#include "net/rudp_client.h"

class GameUdpClient : public RUdpClient {
 public:
  static Ref<GameUdpClient> RUdp();                              // creates the client if there is none
  static Ref<GameUdpClient> Get() { return _rUdpClient.Get(); }  // null: there is none

  // --- network core
  static void RudpConnect(const std::string& host, int port);  // throws if an address in digits can't be used
  static void RudpDisConnect();                                // asks the server to end the connection
  void SendData(E_MSG_ID id, Ref<TarsStruct> record);          // drops the record before the handshake
  static uint64_t GetSeq() { return udp_seq; }                 // the number of the client's last data packet
  static uint64_t GetNextSeq() { return ++udp_seq; }           // uses up a number

  // --- any thread
  static void RudpDestroy();                 // closes the connection without telling the server
  static bool IsLost();                      // there is no connection, or the server is silent
  std::atomic<bool> IsConnectToSvr = false;  // true from the handshake until the next RudpConnect()
  static float GetPing();                    // ms; 0: not measured yet

  // --- nothing here calls these
  static void ResetSeq(uint64_t seq) { udp_seq = seq; }  // between two connections

 private:
  void Connect(const std::string& host, int port);
  void OnHandlePacket(PacketBase& packet) override;
  void OnRecvPacket() override;
  void OnBeforeSend() override;
  void CheckOffLine() override;
  void HandleRUDP_SC_Sync2(const RUDP_SC_Syn2Packet& packet);  // the server's handshake
  void HandleAckKeepAliveClient();                             // the server asks whether the client is still there
  void HandleAckFIN2Client();                                  // the server has ended the connection
  void HandleRUDP_SC_Data(RUDP_SC_Data& packet);
  void Deliver(const RUDP_SC_Data& packet);
  void RequestMissing(uint64_t received);
  void HandleRUDP_SC_DataAck(const RUDP_SC_DataAck& packet);
  void HandleRUDP_SC_DataNAck(const RUDP_SC_DataNAck& packet);
  template <class Packet>
  Ref<Packet> MakePacket() const;  // with the ids of this connection

  // --- the ids of this connection. The client draws check_sum and local_rudp_id, and sends them in its handshake
  uint16_t check_sum = 0;      // no check sum: it marks all packets of the client
  int32_t local_rudp_id = 0;   // the client's id
  int32_t server_rudp_id = 0;  // the server's id; -1: its handshake hasn't come yet
  bool HasOurIds(const PacketBase& packet) const;
  // True if the server's first data packet had both ids of the client. Then data packets without them come from
  // somebody else. Some servers write these ids only into their handshake, or nowhere. Empty: no data has come yet.
  std::optional<bool> serverSendsOurIds;

  uint32_t uin = 0;              // the player's account
  bool hasDisconnected = false;  // RudpDisConnect() was called, so the server's silence is expected

  // --- received data packets. The server numbers them, independently of udp_seq
  uint64_t last_server_ack_seq_continue = 0;  // the number of the last packet that was delivered
  struct IsEarlier {                          // after the highest number comes 0
    bool operator()(uint64_t seq1, uint64_t seq2) const { return int64_t(seq1 - seq2) < 0; }
  };
  std::map<uint64_t, Ref<RUDP_SC_Data>, IsEarlier> outOfOrderPackets;  // wait until an earlier packet has come
  int64_t lastMissingRequestTime = 0;                                  // monotonic, ns
  uint64_t requestedUpTo = 0;                                          // the argument of RequestMissing() at that time

  // --- ping: the average time until a data packet is acknowledged, measured with every fifth packet
  struct CPingValue {
    uint64_t Seq;
    int64_t Time;  // when it was sent; monotonic, ns
  };
  std::deque<CPingValue> pingValues;  // wait for their acknowledgements
  static constexpr std::size_t averagedTimes = 11;
  std::deque<double> pingAvg;        // the last measured times, ms
  std::atomic<float> PingValue = 0;  // their average; 0: fewer than two have been measured

  // --- the server's silence
  int64_t lastCheckTime = 0;                    // of CheckOffLine(); monotonic, ns
  std::atomic<bool> isSilenceReported = false;  // the main core knows of a silence, and no data has come since

  static inline AtomicRef<GameUdpClient> _rUdpClient;
  static inline uint64_t udp_seq = 0;  // of the client's last data packet. A new connection goes on counting
};

// Sends messages to the battle server, and passes on those that come from there.
class RUdpTarsHandler : public MessageRouter<RUdpTarsHandler> {
 public:
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);  // network core
};
