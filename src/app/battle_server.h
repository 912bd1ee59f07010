// A battle server on this machine, without a thread of its own: whoever holds it polls it. It does by the letter what
// the real one does for the channel, and keeps what it was told; the rules of a battle are those of battle_room.h.
// Between its socket and its rules lies a link that can lose, double and hold back datagrams in both directions.
#pragma once

#include <netinet/in.h>

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "proto/messages.h"

class Link {
 public:
  enum Fate { Pass, Drop, Twice, Late };  // late: after the next three
  Link() : Link([](bool, std::string_view) { return Pass; }) {}
  explicit Link(std::function<Fate(bool toServer, std::string_view datagram)> script) : script(std::move(script)) {}
  Link(uint32_t seed, int percentEach);

  // What comes out when this goes in, on the way from or to that port.
  std::vector<std::string> Through(int port, bool toServer, const std::string& datagram);

 private:
  std::function<Fate(bool, std::string_view)> script;
  std::map<std::pair<int, bool>, std::deque<std::pair<int, std::string>>> late;
};

class BattleServer {
 public:
  struct Message {
    E_MSG_ID id;
    std::string record;
    bool operator==(const Message&) const = default;
  };
  struct Peer {  // a client, known by its port
    sockaddr_in address;
    int32_t id;  // its own number
    uint16_t check;
    uint64_t next;  // of its data
    uint64_t came = 0;
    uint64_t last = 0;  // of ours
    bool ready = false, gone = false;
    int64_t greeted = 0, heard = 0;  // ns of the clock
    uint32_t uin = 0;                // the lower half of its account, once it has asked something
    struct Sent {
      std::string datagram;
      int64_t time;
    };
    std::map<uint64_t, Sent> waiting;  // for an acknowledgement
    std::vector<Message> received;
  };

  explicit BattleServer(Link link = {}, int port = 0);
  ~BattleServer();
  BattleServer(const BattleServer&) = delete;
  int Port() const;
  void Poll();

  std::map<int, Peer> peers;
  Peer& Client() { return peers.at(latest); }  // the last one to finish its handshake
  bool HasClient() const { return latest != 0; }
  int syns = 0;                 // how often somebody knocked
  bool repeats = true;          // what is not acknowledged; else only what it is asked for
  uint64_t firstNumber = 1000;  // of our data to who comes next

  void Send(Peer& peer, E_MSG_ID id, const std::string& record);
  void SendAll(E_MSG_ID id, const std::string& record);  // to those who have asked something
  void Transmit(Peer& peer, const std::string& datagram);
  void Control(Peer& peer, int kind, const std::string& body = "");
  void Greet(Peer& peer);

  static std::string Number(uint64_t value, int size);
  static uint64_t Read(std::string_view bytes, std::size_t at, std::size_t size);

 private:
  void Handle(const sockaddr_in& from, const std::string& datagram);
  void Knock(const sockaddr_in& from, const std::string& datagram);
  void Receive(Peer& peer, const std::string& datagram);
  void SendAgain(Peer& peer, const std::string& datagram);

  const int socket;
  Link link;
  int latest = 0;
};
