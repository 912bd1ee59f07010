// A lobby server on this machine: for tests, and for `play`. It has no thread, so Poll() has to be called once in each
// rendered frame. Each feature has a source of its own, which keeps the feature's data and answers its requests:
//
//   namespace { struct Mails { Records<TMailData> all; }; }  // the data of one account
//
//   static void OnDelete(LobbyClient& client, const TMsgReqDelMail& request) {
//     Mails& mails = client.Account().GetData<Mails>();  // empty at the first use
//     ...
//     client.SendReply(E_MSG_ID_DEL_MAIL, reply);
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

// Data that features keep: one object of each type. The server has data of its own, and so does each account.
class FeatureData {
 public:
  template <class T>
  T& GetData() {
    // Its address stands for T. This isn't typeid, because two sources may have different structs with the same name.
    static const char key = 0;
    std::shared_ptr<void>& data = dataByType[&key];
    if (!data) data = std::make_shared<T>();
    return *static_cast<T*>(data.get());
  }

 private:
  std::map<const void*, std::shared_ptr<void>> dataByType;
};

// What the server knows about a player. Requests name an account by its number, `uin`.
struct LobbyAccount : Object, FeatureData {
  explicit LobbyAccount(int64_t uin);
  bool HasBalance(int item) const { return balances.contains(item); }  // false for items of the bag or the warehouse
  // The amount of a balance, or of an item in the bag. place: NotifyType_Store stands for the warehouse.
  int OwnedCount(int item, EN_NotifyType place = NotifyType_Item) const;
  int FreeStoreSpace() const;  // items; below 0: the warehouse has more than its level allows
  int FreeBagSlots() const;    // without the shortcut bar: LobbyServer::Give() begins no stacks there

  const int64_t uin;
  std::string openId;                // the client names it in its requests. Empty: not registered, as in small tests
  std::string nick;                  // the player's name for others
  int zone = 1;                      // of the server. Requests name a player by his number and his zone
  Weak<LobbyClient> client;          // that plays on the account now; null: none
  std::map<int, int> balances;       // Lumo coins, Lumo beans and ad tickets, by their item ids (CoinType)
  std::map<int, Ref<TBagSlot>> bag;  // by slot number
  std::map<int, int> store;          // the warehouse: counts by item id
  int storeLevel = 1;                // of the warehouse
  // Tools have numbers, since each wears out by itself. This is the last one. Each player has numbers of his own,
  // because his hero may take home a friend's tool.
  int64_t lastToolId = uin * 1'000'000;
};

// A connection to a client, and the account that it plays on.
class LobbyClient : public Object {
 public:
  LobbyClient(LobbyServer& server, int socket);
  ~LobbyClient() override;

  // Without a login, as in small tests, this is the account whose number the last request named.
  LobbyAccount& Account();
  void EnterAccount(const Ref<LobbyAccount>& account);
  bool ConnectedBefore(const LobbyClient& other) const { return number < other.number; }

  void SendReply(E_MSG_ID id, const TarsStruct& reply);
  void SendReply(E_MSG_ID id, const Ref<TarsStruct>& reply) { SendReply(id, *reply); }
  void Refuse(E_MSG_ID id, int code);  // replies with an error code, and may add to LobbyServer::clientErrors
  void Push(E_MSG_ID id, const TarsStruct& notification);
  void PushChange(EN_NotifyType kind, const Ref<TChangeItem>& item);  // a notification about a single item
  void Close();                                                       // after all messages so far are sent

  LobbyServer& server;

 private:
  friend LobbyServer;
  void SendErrorCode(E_MSG_ID id, int code);
  std::string EncodeMessage(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type) const;
  void Write(std::string_view bytes);
  void Flush();    // sends as much of `sendBuffer` as the system takes
  void Receive();  // reads all that has arrived into `receiveBuffer`
  void LeaveAccount();
  Ref<TCSPackage> NextRequest();  // takes the next complete request from `receiveBuffer`; null: there is none

  // --- the connection
  int socket;
  int port;                                  // the client's
  const int number;                          // in the order of the connections
  bool isClosing = false;                    // the connection ends when `sendBuffer` is empty
  bool isClosedByClient = false;             // the client sends nothing more
  std::string receiveBuffer, sendBuffer;     // not yet decoded; not yet sent
  int64_t bytesReceived = 0, bytesSent = 0;  // bytes so far, for LobbyServer::IsIdle()

  // --- the player
  int64_t uin = 0;            // the account's number in the last request
  Ref<LobbyAccount> account;  // null: not logged in

  // --- for Quirks::maxReplySeconds
  std::multimap<int64_t, Ref<TCSPackage>> delayedRequests;  // by the time when they are to be answered, ns
  std::map<int, int64_t> lastDueNs;  // by feature: the time when its newest delayed request is to be answered

  // --- for Quirks::minRepetitionSeconds
  std::map<std::pair<int32_t, std::string>, int64_t> requestTimes;  // ns, of the last request with this id and body

  // --- for Quirks::notifiesAfterReply
  bool isHandlingRequest = false;
  std::string queuedNotifications;  // encoded; they are sent behind the reply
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
  // Whether all messages between the server and a client in another process have arrived. The client reports its port,
  // and how many bytes it has sent and received.
  bool IsIdle(int clientPort, int64_t sentByClient, int64_t receivedByClient) const;

  // Sets the function that answers a request. It replaces an earlier one, so a test can answer in place of a feature.
  // std::function finds out which record the function takes.
  template <class Answer>
  void On(E_MSG_ID id, Answer answer) {
    SetHandler(id, std::function(std::move(answer)));
  }
  // These functions are called when a player enters the game or leaves it, and at each Poll().
  void OnPlayerEnter(std::function<void(LobbyAccount&)> call) { enterCallbacks.push_back(std::move(call)); }
  void OnPlayerLeave(std::function<void(LobbyAccount&)> call) { leaveCallbacks.push_back(std::move(call)); }
  void OnPoll(std::function<void()> call) { pollCallbacks.push_back(std::move(call)); }

  bool HasAccount(int64_t uin) const { return accounts.contains(uin); }
  LobbyAccount& Account(int64_t uin);                                   // makes it at the first use
  void Push(int64_t uin, E_MSG_ID id, const TarsStruct& notification);  // does nothing if the player is away
  void PushToAll(E_MSG_ID id, const TarsStruct& notification);

  // --- what players own
  struct Item {
    int id;
    int count;  // below 0: the item is taken away
  };
  // Gives and takes items and balances, and notifies the client. If the account has too little of any, nothing changes,
  // and this returns false. place: the bag, or NotifyType_Store for the warehouse.
  bool ChangeItems(LobbyAccount& account, const std::vector<Item>& items, EN_NotifyType place = NotifyType_Item);
  // The same, but returns 0, or an error code that tells what is missing. The counts of a price are below 0.
  [[nodiscard]] int Pay(LobbyAccount& account, const std::vector<Item>& price, EN_NotifyType place = NotifyType_Item);
  // For purchases and rewards: each item comes to the place where the player can use it, and its price is taken from
  // there. Returns 0, or an error code, and then nothing has changed. One reason is that the bag or the warehouse lacks
  // room. hasWatchedAd: gives the items without room, too, because the player can't get them a second time.
  [[nodiscard]] int Give(LobbyAccount& account, const std::vector<Item>& items, bool hasWatchedAd = false);
  static std::vector<Item> ParsePrice(std::string_view cell);  // "kind;id;count|…". The counts become negative

  static int64_t Today();  // the number of the day, for all that is counted by days
  static int SecondsToTomorrow();

  // Requests that a correct client never sends, because its own data forbid them: for an item that the account doesn't
  // have, for a level or a count that no table allows, or in another player's name.
  std::vector<std::string> clientErrors;

  // --- Servers may differ in these ways. With any of them, no player may lose or double anything.
  struct Quirks {
    bool notifiesAfterReply = false;      // notifications about changed items come behind the reply, not before it
    std::optional<bool> sendsEmptyLists;  // true: all of them; false: none; not set: as each feature does
    double maxReplySeconds = 0;           // s: each reply takes from half of this time to all of it
    bool reordersReplies = false;         // with maxReplySeconds, a feature may answer later requests first
    int newestZone = 1;                   // for new players. Each account stays in its zone
    double minRepetitionSeconds = 0;      // s: refuses a request if the same one has come within this time
  } quirks;  // such as {.notifiesAfterReply = true, .sendsEmptyLists = false, .maxReplySeconds = 3}

  // --- faults
  void RefuseNext(E_MSG_ID id, int code) { refusalCodes[id] = code; }  // replies with this error code
  void DamageNextReply(E_MSG_ID id) { damaged.insert(id); }            // the client can't decode it
  void IgnoreNext(E_MSG_ID id) { ignored.insert(id); }                 // neither handles nor answers the next request
  void DisconnectAll();
  void Close();  // disconnects all clients, and accepts no new ones until Open()
  void Open();
  bool ignoresRequests = false;       // neither handles nor answers any
  int deadConnections = 0;            // ignores all requests on the first N connections
  bool closesNewConnections = false;  // closes each new connection at once
  bool dropsReplies = false;          // handles requests, but nothing that it sends arrives

  int port = 0;
  int connectionCount = 0;  // connections so far

  // --- for tests of the connection itself
  // Returns the requests that no feature answers, and forgets them.
  std::vector<Ref<TCSPackage>> TakeUnhandled() { return std::exchange(unhandledRequests, {}); }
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
  void SetHandler(E_MSG_ID id, std::function<void(LobbyClient&, const Request&)> answer) {
    CheckRequestType(id, typeid(Request));
    featureNumbers.emplace(id, featureCount);
    handlers[id] = [answer = std::move(answer)](LobbyClient& client, std::string_view body) {
      const auto request = Make<Request>();
      request->ReadFrom(body);
      answer(client, *request);
    };
  }
  // Throws a Failure if requests with this id have another record.
  static void CheckRequestType(E_MSG_ID id, const std::type_info& type);
  void ReceiveRequest(LobbyClient& client, const Ref<TCSPackage>& package);
  void HandleDueRequests(LobbyClient& client);
  void HandleRequest(LobbyClient& client, const Ref<TCSPackage>& package);
  void CheckSender(const LobbyClient& client, const TCSPackage& package);
  // For Quirks::minRepetitionSeconds. Also notes the time of this request in `client`.
  bool ComesTooOften(LobbyClient& client, const TCSPackage& package) const;
  const LobbyClient* FindClient(int clientPort) const;  // null: not connected
  bool IsIdle() const;                                  // the same as above, for the client in this process

  int listener = -1;  // the socket that accepts connections
  std::vector<Ref<LobbyClient>> clients;
  std::map<int64_t, Ref<LobbyAccount>> accounts;
  std::map<E_MSG_ID, std::function<void(LobbyClient&, std::string_view body)>> handlers;
  std::map<E_MSG_ID, int> featureNumbers;  // the number of the feature that a request belongs to
  int featureCount = 0;                    // features so far
  std::minstd_rand delayRandom;            // for Quirks::maxReplySeconds
  std::vector<std::function<void(LobbyAccount&)>> enterCallbacks, leaveCallbacks;
  std::vector<std::function<void()>> pollCallbacks;
  std::map<E_MSG_ID, int> refusalCodes;  // for RefuseNext()
  std::set<E_MSG_ID> damaged, ignored;   // for DamageNextReply() and IgnoreNext()
  std::vector<Ref<TCSPackage>> unhandledRequests;
};

void RegisterFeatures(LobbyServer& server);  // lets the server answer the requests of all features
