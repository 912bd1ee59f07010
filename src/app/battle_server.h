// The connections of a battle server on this machine: handshake, acknowledgements and repeated packets. The formats are
// in net/rudp_packets.h, the rules of a battle in battle_room.h. The server has no thread: Poll() does all the work.
// A SimulatedLink imitates a bad network. It can lose, double and delay datagrams in both directions.
#pragma once

#include <netinet/in.h>

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "proto/messages.h"

class SimulatedLink {
 public:
  enum Fate { Pass, Drop, Duplicate, Delay };  // of a datagram. Delay: behind the next three of the same direction
  SimulatedLink() : SimulatedLink([](bool, std::string_view) { return Pass; }) {}
  explicit SimulatedLink(std::function<Fate(bool toServer, std::string_view datagram)> script)
      : script(std::move(script)) {}
  SimulatedLink(uint32_t seed, int percentEach);  // 20: drops 20 % of the datagrams, doubles 20 %, and delays 20 %

  // Sends a datagram from or to a client's port. Returns those that arrive now: none, this one, or also delayed ones.
  std::vector<std::string> Deliver(int port, bool toServer, const std::string& datagram);

 private:
  std::function<Fate(bool, std::string_view)> script;
  struct DelayedDatagram {
    std::string bytes;
    int overtakers;  // datagrams that still arrive before it
  };
  std::map<std::pair<int, bool>, std::deque<DelayedDatagram>> delayedDatagrams;  // by port, and toServer
};

class BattleServer {
 public:
  struct Message {
    E_MSG_ID id;
    std::string record;
    bool operator==(const Message&) const = default;
  };
  struct Peer {  // a client's connection
    sockaddr_in address;
    int32_t id;                                  // that the client has chosen for the connection
    uint16_t sessionToken;                       // a random number of the client, in each packet of the connection
    uint64_t expectedNumber;                     // the number of the client's next data packet
    uint64_t synTimeMs = 0;                      // when the client sent the SYN, by its own clock, in Unix ms
    uint64_t lastSentNumber = 0;                 // the number of the last data packet to the client
    bool isConnected = false, isClosed = false;  // the handshake is done; the connection has ended
    int64_t lastSyn2Ns = 0, lastPacketNs = 0;    // when the last SYN2 was sent, and a packet came: ns of the clock
    uint32_t uin = 0;                            // the lower half of the account's number; 0: no data has come yet
    struct SentPacket {
      std::string datagram;
      int64_t lastSentNs;
    };
    std::map<uint64_t, SentPacket> unacknowledged;  // data packets without an acknowledgement, by their numbers
    std::vector<Message> received;                  // the user of this class reads and removes them
  };

  explicit BattleServer(SimulatedLink link = {}, int port = 0);  // 0: any free port
  ~BattleServer();
  BattleServer(const BattleServer&) = delete;
  int Port() const;
  void Poll();

  std::map<int, Peer> peers;                       // by their ports, in network byte order
  Peer& Client() { return peers.at(latestPort); }  // the last one to finish its handshake
  bool HasClient() const { return latestPort != 0; }
  int synCount = 0;              // received so far
  bool resendsOnTimeout = true;  // packets without an acknowledgement. false: only those that a client reports missing
  uint64_t firstPacketNumber = 1000;  // of the data packets to the next client that connects

  void Send(Peer& peer, E_MSG_ID id, const std::string& record);         // a data packet, repeated until it has arrived
  void SendToAll(E_MSG_ID id, const std::string& record);                // to each client that has sent data
  void SendRaw(Peer& peer, const std::string& datagram);                 // once, as it is
  void SendControl(Peer& peer, int kind, const std::string& body = "");  // once; kind: a RUDP_PACKET_Enum
  void SendSyn2(Peer& peer);                                             // the handshake's SYN2

  // Numbers in packets: `size` bytes, the highest first.
  static std::string Number(uint64_t value, int size);
  static uint64_t ReadNumber(std::string_view bytes, std::size_t offset, std::size_t size);

 private:
  void Handle(const sockaddr_in& from, const std::string& datagram);
  void Connect(const sockaddr_in& from, const std::string& datagram);
  void Receive(Peer& peer, const std::string& datagram);
  void ReportMissing(Peer& peer, uint64_t receivedNumber);
  void ResendMissing(Peer& peer, const std::string& datagram);

  const int socket;
  SimulatedLink link;
  int latestPort = 0;  // the port of Client(); 0: no handshake is done yet
};
