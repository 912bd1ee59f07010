// The engine below the battle channel: a socket, what waits to be sent, and the data that the server has not
// acknowledged yet. The network core runs its two steps; who derives from it knows the protocol.
#pragma once

#include <atomic>
#include <deque>
#include <string>
#include <vector>

#include "net/rudp_packets.h"
#include "platform/net/socket.h"
#include "platform/shared_ref.h"

class RUdpClient : public Object {
 public:
  // --- network core
  void Start(const std::string& host, int port);  // fails when there is no such host
  void SendPacket(Ref<PacketBase> packet);  // with the next send step. Data is sent again until it is acknowledged
  void RunSenderSync();
  void RunReciveSync(std::chrono::milliseconds wait = {});  // one datagram at most

  // --- any thread
  void Stop();  // before the next step
  bool IsRunning() const { return bool(m_client.Get()); }

 protected:
  // For so long nothing is asked for or sent a second time (ns): a burst of losses would fill the link with
  // repetitions.
  static constexpr int64_t onItsWay = 5'000'000;

  virtual void OnHandlePacket(PacketBase& packet) = 0;
  virtual void OnRecvPacket() {}
  virtual void CheckOffLine() {}  // after each send step

  void Forget();  // all that was to be sent
  void Acknowledge(uint64_t seq);
  void AcknowledgeUpTo(uint64_t seq);
  bool SendAgain(uint64_t seq);  // false: it is not waiting for an acknowledgement
  std::vector<uint64_t> WaitingSeqs() const;

 private:
  struct Sent {
    Ref<RUDP_CS_Data> packet;
    int64_t time;  // of the last sending
  };
  struct Socket : Object {
    Socket(const std::string& host, int port) : udp(host, port) {}
    UdpSocket udp;
  };
  std::deque<Sent>::iterator Find(uint64_t seq);

  static constexpr int64_t resendAfter = 1'000'000'000;  // ns
  SharedRef<Socket> m_client;
  std::vector<Ref<PacketBase>> SendQueue;
  std::deque<Sent> ReliablePackets;  // in the order of their numbers
};
