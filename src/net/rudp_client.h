// The base of GameUdpClient: a UDP socket that sends data packets again until the server has acknowledged them. The
// network core calls RunSenderSync() and RunReciveSync() again and again. The derived class knows what packets mean.
#pragma once

#include <atomic>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "net/rudp_packets.h"
#include "platform/atomic_ref.h"
#include "platform/net/socket.h"

class RUdpClient : public Object {
 public:
  // --- network core
  // Opens the socket. A host name is looked up on another thread, however long that takes; packets are queued
  // meanwhile. Throws if an address in digits can't be used. A name that can't be looked up is only logged.
  void Start(const std::string& host, int port);
  void SendPacket(Ref<PacketBase> packet);  // queues it for the next RunSenderSync()
  void RunSenderSync();                     // sends all queued packets
  // Receives and handles one datagram, and waits for it no longer than `wait`. False: none has come.
  bool RunReciveSync(std::chrono::milliseconds wait = {});

  // --- any thread
  void Stop();             // closes the socket
  bool IsRunning() const;  // true while the socket is open: not yet while the host is being looked up

  // --- nothing here calls these
  void PushReliablePktoQueue();                // sends all unacknowledged data again
  std::optional<IpEndPoint> EndPoint() const;  // the local one; empty without a socket

 protected:
  virtual void OnHandlePacket(PacketBase& packet) = 0;
  virtual void OnRecvPacket() {}  // after each packet that was handled without a failure
  virtual void OnBeforeSend() {}  // at the beginning of RunSenderSync()
  virtual void CheckOffLine() {}  // at its end

  void ClearQueues();  // forgets all packets that are queued or unacknowledged
  void OnAcknowledged(uint64_t seq);
  void OnAllAcknowledgedUpTo(uint64_t seq);
  bool IsUnacknowledged(uint64_t seq) const;
  void ResendFrom(uint64_t seq);            // the server misses this data packet, and perhaps later ones
  std::string UnacknowledgedRange() const;  // for the log: "17-20" or "none"
  // In ns: the measured round trip, or a sixth of the server's present silence if that is longer. So the longer the
  // server is silent, the less is sent again.
  int64_t ExpectedRoundTrip() const;

  int64_t LastRevDataTime = 0;  // monotonic, ns: the server's silence counts from here
  bool bOffLine = false;        // the server has been silent for long, so no data is sent again

 private:
  struct SentData {
    Ref<RUDP_CS_Data> packet;
    int64_t firstTime, lastTime;  // when it was sent; monotonic, ns
  };
  struct Socket;
  std::size_t FirstIndexFrom(uint64_t seq) const;
  void Resend(SentData& sent, int copies);
  void ResendOverdue();

  AtomicRef<Socket> m_client;  // null: stopped
  Ref<Socket> lastSocket;      // of the last Start(), also after a Stop(): its host may still be being looked up
  std::vector<Ref<PacketBase>> SendQueue;
  std::deque<SentData> ReliablePackets;  // unacknowledged, in the order of their numbers
  uint64_t newestSeq = 0;                // of all data packets on this connection; 0: none yet
  int64_t roundTrip = 100'000'000;       // ns, a moving average
  int64_t lastResendTime = 0;            // when ResendFrom() last sent something; monotonic, ns
};
