// The engine below the battle channel: a socket, what waits to be sent, and the data that the server has not
// acknowledged yet. The network core runs its two steps; who derives from it knows the protocol.
#pragma once

#include <atomic>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "net/rudp_packets.h"
#include "platform/net/socket.h"
#include "platform/shared_ref.h"

class RUdpClient : public Object {
 public:
  // --- network core
  // Finds the host on a thread of its own, for as long as that takes: meanwhile packets wait. Fails at once when an
  // address in digits is no good; a name that leads nowhere is an error record.
  void Start(const std::string& host, int port);
  void SendPacket(Ref<PacketBase> packet);  // with the next send step. Data is sent again until it is acknowledged
  void RunSenderSync();
  bool RunReciveSync(std::chrono::milliseconds wait = {});  // one datagram at most; false when none came

  // --- any thread
  void Stop();  // before the next step
  bool IsRunning() const;

  // --- nothing here calls these
  void PushReliablePktoQueue();                // all data that is not acknowledged, once more
  std::optional<IpEndPoint> EndPoint() const;  // our own; none while there is no socket

 protected:
  virtual void OnHandlePacket(PacketBase& packet) = 0;
  virtual void OnRecvPacket() {}
  virtual void OnSendStep() {}    // before what waits is sent
  virtual void CheckOffLine() {}  // after each send step

  void Forget();  // all that was to be sent
  void Acknowledge(uint64_t seq);
  void AcknowledgeUpTo(uint64_t seq);
  bool IsWaiting(uint64_t seq) const;  // for an acknowledgement
  void SendAgainFrom(uint64_t seq);
  std::string WaitingSeqs() const;
  int64_t AnswerTime() const;  // ns: the measured one, and the more the longer nobody has answered

  int64_t LastRevDataTime = 0;
  bool bOffLine = false;  // nobody answers

 private:
  struct Sent {
    Ref<RUDP_CS_Data> packet;
    int64_t firstTime, time;  // of the first and the last sending
  };
  struct Socket;
  std::size_t Find(uint64_t seq) const;
  void Repeat(Sent& sent, int copies);
  void RepeatOldest();

  SharedRef<Socket> m_client;
  Ref<Socket> search;  // the last one, which may still be looking for its host
  std::vector<Ref<PacketBase>> SendQueue;
  std::deque<Sent> ReliablePackets;                 // in the order of their numbers
  uint64_t newest = 0;                              // of them, since the first
  int64_t roundTrip = 100'000'000, lastAnswer = 0;  // measured, ns
};
