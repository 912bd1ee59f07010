// A lobby server on this machine: for tests, and for `play`. It has no thread, so Poll() has to be called once in each
// rendered frame. Each feature has a source of its own, which keeps the feature's data and answers its requests:
//
//   namespace { struct Mails { Records<TMailData> all; }; }  // the data of one account
//
//   static void OnDelete(LobbyClient& client, const TMsgReqDelMail& request) {
//     Mails& mails = client.Account().GetData<Mails>();  // empty at the first use
//     ...
//     client.Answer(E_MSG_ID_DEL_MAIL, reply);
//   }
//   void RegisterMail(LobbyServer& server) { server.On(E_MSG_ID_DEL_MAIL, OnDelete); }
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/envelope.h"
#include "proto/messages.h"

class LobbyClient;
class LobbyServer;

// The data of all features: one object of each type. The server has some, and so does each account.
class FeatureData {
 public:
  template <class T>
  T& GetData() {
    static const char key = 0;  // not typeid: two sources may have different structs with the same name
    auto& kept = dataByType[&key];
    if (!kept) kept = std::make_shared<T>();
    return *static_cast<T*>(kept.get());
  }

 private:
  std::map<const void*, std::shared_ptr<void>> dataByType;
};

struct LobbyAccount : Object, FeatureData {
  explicit LobbyAccount(int64_t uin) : uin(uin) {}
  // The amount of a balance, or of an item in the bag. place: NotifyType_Store stands for the warehouse.
  int OwnedCount(int item, EN_NotifyType place = NotifyType_Item) const;
  int FreeStoreSpace() const;  // items; below 0: the warehouse has more than its level allows
  int FreeBagSlots() const;    // free boxes. Give() puts no new stacks on the shortcut bar

  const int64_t uin;
  std::string openId;                                     // empty: not registered, as in small tests
  std::string nick;                                       // the player's name for others
  Weak<LobbyClient> client;                               // that plays on the account now; null: none
  std::map<int, int> balances{{2, 0}, {10, 0}, {12, 0}};  // LumoCoin, LumoBean, AdTicket, by their item ids
  std::map<int, Ref<TBagSlot>> bag;                       // by place
  std::map<int, int> store;                               // the warehouse: counts by item id
  int storeLevel = 1;                                     // of the warehouse
  int64_t lastToolId = 0;                                 // the last number of a tool: each tool wears out by itself
};

// A connection to a client, and the account that it plays on.
class LobbyClient : public Object {
 public:
  LobbyClient(LobbyServer& server, int socket);
  ~LobbyClient() override;

  // Without a login, as in small tests, this is the account whose number the last request named.
  LobbyAccount& Account();
  void EnterAccount(const Ref<LobbyAccount>& account);
  void SendReply(E_MSG_ID id, const TarsStruct& reply);
  void SendReply(E_MSG_ID id, const Ref<TarsStruct>& reply) { SendReply(id, *reply); }
  void Refuse(E_MSG_ID id, int code);  // also notes a complaint if a sound client never sends such a request
  void Push(E_MSG_ID id, const TarsStruct& news);
  void PushChange(EN_NotifyType kind, const Ref<TChangeItem>& item);  // a notification about a single item
  void Close();                                                       // after all messages so far are sent
  bool ConnectedBefore(const LobbyClient& other) const { return number < other.number; }  // connected before it
  LobbyServer& server;

 private:
  friend LobbyServer;
  void SendErrorCode(E_MSG_ID id, int code);
  std::string EncodeMessage(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type) const;
  void Write(std::string_view bytes);
  void Flush();
  void Receive();
  void LeaveAccount();
  Ref<TCSPackage> NextRequest();  // takes the next complete request from `receiveBuffer`; null: there is none

  int socket;
  int port;                                                 // the client's
  const int number;                                         // in the order of the connections
  bool isClosing = false;                                   // the connection ends when `sendBuffer` is empty
  bool isClosedByClient = false;                            // the client has closed the connection
  int64_t uin = 0;                                          // the account's number in the last request
  Ref<LobbyAccount> account;                                // null: not logged in
  std::string receiveBuffer, sendBuffer;                    // received and not yet decoded; to be sent
  int64_t bytesReceived = 0, bytesSent = 0;                 // bytes so far
  std::multimap<int64_t, Ref<TCSPackage>> delayedRequests;  // requests, by the time when they are to be answered
  std::map<int, int64_t> lastDueNs;                         // by feature: the time of its last waiting request
  bool isHandlingRequest = false;                           // a request is being answered
  std::string queuedNotifications;  // notifications that are sent behind its reply: see notifiesAfterReply
};

class LobbyServer : public FeatureData {
 public:
  LobbyServer();  // on a free port
  ~LobbyServer();
  LobbyServer(const LobbyServer&) = delete;

  void Poll();  // accepts connections, receives requests, and answers them
  // Polls until all messages between the server and this program's client have arrived and are decoded. So a reply
  // comes in the same frame of each run.
  void PollUntilIdle();
  // Whether the same is true for a client in another process. port: the client's. sent, received: its bytes so far.
  bool IsIdle(int port, int64_t sent, int64_t received) const;

  // Sets the function that answers a request. It replaces an earlier one, so a test can answer in place of a feature.
  template <class Answer>
  void On(E_MSG_ID id, Answer answer) {
    Add(id, std::function(std::move(answer)));
  }
  void OnPlayerEnter(std::function<void(LobbyAccount&)> call) {
    enterCallbacks.push_back(std::move(call));
  }  // a player enters
  void OnPlayerLeave(std::function<void(LobbyAccount&)> call) {
    leaveCallbacks.push_back(std::move(call));
  }                                                                                      // a player leaves
  void OnPoll(std::function<void()> call) { pollCallbacks.push_back(std::move(call)); }  // called in each Poll()

  bool HasAccount(int64_t uin) const { return accounts.contains(uin); }
  LobbyAccount& Account(int64_t uin);                           // makes it at the first use
  void Push(int64_t uin, E_MSG_ID id, const TarsStruct& news);  // does nothing if the player is away
  void PushToAll(E_MSG_ID id, const TarsStruct& news);

  struct Item {
    int id;
    int count;  // below 0: the item is taken away
  };
  // Gives and takes items and balances, and notifies the client. If the account has too little of any, nothing changes,
  // and this returns false. place: the bag, or NotifyType_Store for the warehouse.
  bool ChangeItems(LobbyAccount& account, const std::vector<Item>& items, EN_NotifyType place = NotifyType_Item);
  // The same. Returns 0, or an error code that tells what is missing.
  [[nodiscard]] int Pay(LobbyAccount& account, const std::vector<Item>& price, EN_NotifyType place = NotifyType_Item);
  // For purchases and rewards: each item comes to the place where the player can use it, and its price is taken from
  // there. Returns 0, or an error code, and then nothing has changed. One reason is that the bag or the warehouse lacks
  // room. hasWatchedAd: gives the items without room, too, because the player can't get them a second time.
  [[nodiscard]] int Give(LobbyAccount& account, const std::vector<Item>& items, bool hasWatchedAd = false);
  static std::vector<Item> ParsePrice(std::string_view cell);  // "kind;id;count|…". The counts become negative
  static int64_t Today();                                      // the number of the day, for all that is counted by days
  static int SecondsToTomorrow();

  // Requests that a sound client never sends, because its own data forbid them: for an item that the account doesn't
  // have, for a level or a count that no table allows, or in another player's name.
  std::vector<std::string> clientErrors;

  // --- manners: allowed differences between servers. With any of them, no player may lose or double anything
  struct Quirks {
    bool notifiesAfterReply = false;  // true: notifications about changed items come behind the reply; false: before it
    std::optional<bool>
        sendsEmptyLists;           // true: replies contain empty lists; false: they don't; none: as each feature does
    double maxReplySeconds = 0;    // s: the longest time for a reply. Each feature answers one request after the other
    bool reordersReplies = false;  // true: later requests of a feature may be answered first
  } quirks;  // such as {.notifiesAfterReply = true, .sendsEmptyLists = false, .maxReplySeconds = 3}

  // --- faults
  void RefuseNext(E_MSG_ID id, int code) { refusalCodes[id] = code; }  // the next request with this id
  void DamageNextReply(E_MSG_ID id) { damaged.insert(id); }            // the next reply can't be decoded
  void IgnoreNext(E_MSG_ID id) { ignored.insert(id); }                 // ignores the next request
  void DisconnectAll();                                                // disconnects all clients
  void Close();                                                        // the same, and accepts no new ones
  void Open();                                                         // ends Close()
  bool ignoresRequests = false;                                        // ignores all requests
  bool closesNewConnections = false;                                   // closes each new connection at once
  bool dropsReplies = false;  // handles requests, but nothing that it sends arrives

  int port = 0;
  int connectionCount = 0;  // connections so far

  // --- for tests of the connection itself
  std::vector<Ref<TCSPackage>> TakeUnhandled() {
    return std::exchange(unhandledRequests, {});
  }                                    // requests that no feature answers
  void Write(std::string_view bytes);  // to the client that connected last
  // The bytes of a whole message, for Write(). The body is an encoded record.
  static std::string EncodeMessage(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type = E_MSG_TYPE_RESPONSE) {
    return EncodeMessage(id, record.Encoded(), type);
  }
  static std::string EncodeMessage(E_MSG_ID id, const std::string& body, E_MSG_TYPE type = E_MSG_TYPE_RESPONSE);
  static std::string AddLengthPrefix(const std::string& envelope);  // puts the length in front of an encoded TSCPackage

 private:
  friend LobbyClient;
  friend void RegisterFeatures(LobbyServer& server);
  template <class Request>
  void Add(E_MSG_ID id, std::function<void(LobbyClient&, const Request&)> answer) {
    CheckRequestType(id, typeid(Request));
    featureNumbers.emplace(id, featureCount);
    handlers[id] = [answer = std::move(answer)](LobbyClient& client, std::string_view body) {
      const auto request = Make<Request>();
      request->ReadFrom(body);
      answer(client, *request);
    };
  }
  static void CheckRequestType(E_MSG_ID id,
                               const std::type_info& type);  // throws a Failure if the id has another record
  void ReceiveRequest(LobbyClient& client, const Ref<TCSPackage>& package);
  void HandleDueRequests(LobbyClient& client);
  void HandleRequest(LobbyClient& client, const Ref<TCSPackage>& package);
  void CheckSender(const LobbyClient& client, const TCSPackage& package);
  bool IsIdle() const;

  int listener = -1;
  std::vector<Ref<LobbyClient>> clients;
  std::map<int64_t, Ref<LobbyAccount>> accounts;
  std::map<E_MSG_ID, std::function<void(LobbyClient&, std::string_view body)>> handlers;
  std::map<E_MSG_ID, int> featureNumbers;  // the number of the feature that a request belongs to
  int featureCount = 0;                    // features so far
  std::minstd_rand delayRandom;            // random numbers for Manners::maxReplySeconds
  std::vector<std::function<void(LobbyAccount&)>> enterCallbacks, leaveCallbacks;
  std::vector<std::function<void()>> pollCallbacks;
  std::map<E_MSG_ID, int> refusalCodes;
  std::set<E_MSG_ID> damaged, ignored;
  std::vector<Ref<TCSPackage>> unhandledRequests;
};

void RegisterFeatures(LobbyServer& server);  // lets the server answer the requests of all features
