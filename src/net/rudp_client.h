// The base of GameUdpClient: a UDP socket that sends data packets again until the server has acknowledged them. The
// network core calls RunSenderSync() and RunReciveSync() again and again. GameUdpClient handles the received packets.
//
// `seq` is the number of one of the client's data packets here. Times are in ns of the monotonic clock.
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
  virtual void CheckOffLine() {}  // in RunSenderSync(), after the packets

  void ClearQueues();                         // forgets all packets that are queued or unacknowledged
  void OnAcknowledged(uint64_t seq);          // the server has this data packet
  bool IsUnacknowledged(uint64_t seq) const;  // false also for packets that were never sent
  void ResendFrom(uint64_t seq);              // the server misses this data packet, and perhaps later ones
  std::string UnacknowledgedRange() const;    // for the log: "17-20" or "none"
  // The measured round trip, or a sixth of the server's present silence if that is longer. So the longer the server is
  // silent, the less is sent again.
  int64_t ExpectedRoundTrip() const;

  int64_t LastRevDataTime = 0;  // the server's silence counts from here
  bool bOffLine = false;        // the server has been silent for long, so no data is sent again

 private:
  struct SentData {
    Ref<RUDP_CS_Data> packet;
    int64_t firstSentTime, lastSentTime;
  };
  struct Socket;
  std::size_t FirstIndexFrom(uint64_t seq) const;
  void Resend(SentData& sent, int copies = 1);
  void ResendOverdue();
  void FollowNetwork(Socket& socket);

  AtomicRef<Socket> m_client;  // null: stopped
  Ref<Socket> lastSocket;      // of the last Start(). Stays after Stop(), as the host's lookup may still be running
  std::vector<Ref<PacketBase>> SendQueue;
  std::deque<SentData> ReliablePackets;    // the unacknowledged data packets, in the order of their numbers
  uint64_t newestAcknowledged = 0;         // the highest number; 0: none yet
  int64_t averageRoundTrip = 100'000'000;  // a guess until the first acknowledgement
  int64_t lastResendFromTime = 0;          // when ResendFrom() last sent something
  int64_t lastNetworkCheckTime = 0;        // when FollowNetwork() last looked for another network
};
