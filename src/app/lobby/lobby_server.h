// A lobby server on this machine, to play against: for tests, scripts and the fast host. It has no thread: whoever
// holds it polls it once a picture. What it knows of a feature stands in a source of its own:
//
//   namespace { struct Mails { Records<TMailData> all; }; }  // of one account
//
//   static void OnDelete(LobbyClient& client, const TMsgReqDelMail& request) {
//     Mails& mails = client.Account().Keeps<Mails>();  // made at first use
//     ...
//     client.Answer(E_MSG_ID_DEL_MAIL, reply);  // once, often or never
//   }
//   void ListMail(LobbyServer& server) { server.On(E_MSG_ID_DEL_MAIL, OnDelete); }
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

// One of whatever a feature wants to keep, by its type.
class Notes {
 public:
  template <class T>
  T& Keeps() {
    static const char key = 0;  // typeid would take two sources' structs of one name for the same
    auto& kept = notes[&key];
    if (!kept) kept = std::make_shared<T>();
    return *static_cast<T*>(kept.get());
  }

 private:
  std::map<const void*, std::shared_ptr<void>> notes;
};

struct LobbyAccount : Object, Notes {
  explicit LobbyAccount(int64_t uin) : uin(uin) {}
  int Owns(int item, EN_NotifyType place = NotifyType_Item) const;
  int RoomInStore() const;  // below 0: it holds more than its level allows
  int RoomInBag() const;    // free boxes; the places at hand are his own to fill

  const int64_t uin;
  std::string openId;                                     // of who has registered; small tests play without
  std::string nick;                                       // that other players read
  Weak<LobbyClient> client;                               // who plays on it now
  std::map<int, int> balances{{2, 0}, {10, 0}, {12, 0}};  // LumoCoin, LumoBean, AdTicket
  std::map<int, Ref<TBagSlot>> bag;                       // by their places
  std::map<int, int> store;                               // the warehouse
  int storeLevel = 1;
  int64_t lastTool = 0;  // they have numbers: each wears by itself
};

// One connection.
class LobbyClient : public Object {
 public:
  LobbyClient(LobbyServer& server, int socket);
  ~LobbyClient() override;

  LobbyAccount& Account();  // who has not logged in, as in small tests, plays on the one whose number he names
  void Enters(const Ref<LobbyAccount>& account);
  void Answer(E_MSG_ID id, const TarsStruct& reply);
  void Answer(E_MSG_ID id, const Ref<TarsStruct>& reply) { Answer(id, *reply); }
  void Refuse(E_MSG_ID id, int code);
  void Push(E_MSG_ID id, const TarsStruct& news);
  void PushChange(EN_NotifyType kind, const Ref<TChangeItem>& item);  // of one thing
  void Close();                                                       // what was said before still arrives
  bool CameBefore(const LobbyClient& other) const { return number < other.number; }
  LobbyServer& server;

 private:
  friend LobbyServer;
  void AnswerCode(E_MSG_ID id, int code);
  std::string Frame(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type) const;
  void Write(std::string_view bytes);
  void Flush();
  void Receive();
  void Leaves();           // his account
  Ref<TCSPackage> Next();  // that has come as a whole, or none

  int socket, port;  // of the client's end
  const int number;  // of those who have come
  bool closing = false, hasLeft = false;
  int64_t uin = 0;  // that it named last
  Ref<LobbyAccount> account;
  std::string stream, unsent;
  int64_t received = 0, sent = 0;                   // bytes
  std::multimap<int64_t, Ref<TCSPackage>> waiting;  // for their answers, by the time that they are due
  std::map<int, int64_t> due;                       // of the last one of each feature
  bool isHeard = false;                             // is being answered
  std::string following;                            // its answer
};

class LobbyServer : public Notes {
 public:
  LobbyServer();  // on a free port
  ~LobbyServer();
  LobbyServer(const LobbyServer&) = delete;

  void Poll();  // takes who knocks, hears what has come, and answers
  // Polls until all that was sent either way has arrived: nothing waits to be sent by this program's client, and
  // nothing has come that it has not taken apart. So a reply is heard in the same frame of every run.
  void Settle();
  // The same for a client in another process, by its port and what it has sent and received, in bytes.
  bool HasArrived(int port, int64_t sent, int64_t received) const;

  // The last answer for a number counts: a test's own takes the place of a feature's.
  template <class Answer>
  void On(E_MSG_ID id, Answer answer) {
    Add(id, std::function(std::move(answer)));
  }
  void WhenOneComes(std::function<void(LobbyAccount&)> call) { comes.push_back(std::move(call)); }
  void WhenOneGoes(std::function<void(LobbyAccount&)> call) { goes.push_back(std::move(call)); }
  void Beside(std::function<void()> call) { beside.push_back(std::move(call)); }  // in each poll

  bool Knows(int64_t uin) const { return accounts.contains(uin); }
  LobbyAccount& Account(int64_t uin);                           // made at first use
  void Push(int64_t uin, E_MSG_ID id, const TarsStruct& news);  // he may not be there
  void PushToAll(E_MSG_ID id, const TarsStruct& news);

  struct Item {
    int id, count;  // below 0: taken
  };
  // Gives or takes what an account owns, all of it or nothing, and tells its client. False when it has not so much.
  // What is no balance lies in the bag, or in the warehouse (NotifyType_Store).
  bool Change(LobbyAccount& account, const std::vector<Item>& items, EN_NotifyType place = NotifyType_Item);
  // The same for a price: 0, or the code of the refusal, which names what is missing.
  [[nodiscard]] int Pay(LobbyAccount& account, const std::vector<Item>& price, EN_NotifyType place = NotifyType_Item);
  // What he has bought, made or claimed comes to where he can use it, and its price is taken from there: all of it and
  // 0, or nothing and the code of the refusal. What finds no room in his bag or warehouse stays where it is until there
  // is some. Only what can't be had a second time lies there beyond: what an ad has paid for or a run has brought.
  [[nodiscard]] int Give(LobbyAccount& account, const std::vector<Item>& items, bool hasWatchedAd = false);
  static std::vector<Item> PriceOf(std::string_view cell);  // kind;item;count of each, to be taken
  static int64_t Today();                                   // by its number: whatever is counted by days goes by it
  static int SecondsToTomorrow();

  // What our client should never have sent, by what it was told and by its own data: a thing that the account does not
  // have, a level or a count that no row allows, another player's name. The request is refused, too.
  std::vector<std::string> complaints;

  // --- manners: other servers say the same in other ways, and no player may lose or double anything by it
  struct Manners {
    bool newsFollow = false;         // changes come behind the answer that they belong to, not before it
    std::optional<bool> emptyLists;  // are sent, or left out; none: as each feature has it
    double takes = 0;                // s, at most: each feature answers by itself, one request after the other
    bool overtakes = false;          // each request is answered by itself
  } manners;                         // = {.newsFollow = true, .emptyLists = false, .takes = 3}

  // --- bad days
  void Refuse(E_MSG_ID id, int code) { refused[id] = code; }  // the next request of that number
  void Damage(E_MSG_ID id) { damaged.insert(id); }            // the next reply
  void Forget(E_MSG_ID id) { forgotten.insert(id); }          // the next request, unheard
  void Drop();                                                // all clients
  void Close();                                               // the port, too, until
  void Open();                                                // it is there again
  bool silent = false;                                        // hears, and answers nobody
  bool hangsUp = false;                                       // on whoever comes
  bool losesAnswers = false;                                  // on their way, as a breaking connection does

  int port = 0;
  int accepted = 0;  // so far

  // --- for tests of the connection itself
  std::vector<Ref<TCSPackage>> Take() { return std::exchange(unanswered, {}); }  // what no feature answers
  void Write(std::string_view bytes);                                            // to the last one who came
  static std::string Frame(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type = E_MSG_TYPE_RESPONSE) {
    return Frame(id, record.Encoded(), type);
  }
  static std::string Frame(E_MSG_ID id, const std::string& body, E_MSG_TYPE type = E_MSG_TYPE_RESPONSE);
  static std::string Framed(const std::string& envelope);

 private:
  friend LobbyClient;
  friend void ListAnswers(LobbyServer& server);
  template <class Request>
  void Add(E_MSG_ID id, std::function<void(LobbyClient&, const Request&)> answer) {
    CheckRequest(id, typeid(Request));
    features.emplace(id, listed);
    answers[id] = [answer = std::move(answer)](LobbyClient& client, std::string_view body) {
      const auto request = Make<Request>();
      request->ReadFrom(body);
      answer(client, *request);
    };
  }
  static void CheckRequest(E_MSG_ID id, const std::type_info& type);
  void Hear(LobbyClient& client, const Ref<TCSPackage>& package);
  void AnswerWhatIsDue(LobbyClient& client);
  void Answer(LobbyClient& client, const Ref<TCSPackage>& package);
  void CheckSender(const LobbyClient& client, const TCSPackage& package);
  bool HasArrived() const;

  int listener = -1;
  std::vector<Ref<LobbyClient>> clients;
  std::map<int64_t, Ref<LobbyAccount>> accounts;
  std::map<E_MSG_ID, std::function<void(LobbyClient&, std::string_view body)>> answers;
  std::map<E_MSG_ID, int> features;  // that they belong to
  int listed = 0;                    // of these
  std::minstd_rand haste;
  std::vector<std::function<void(LobbyAccount&)>> comes, goes;
  std::vector<std::function<void()>> beside;
  std::map<E_MSG_ID, int> refused;
  std::set<E_MSG_ID> damaged, forgotten;
  std::vector<Ref<TCSPackage>> unanswered;
};

void ListAnswers(LobbyServer& server);  // of all features
