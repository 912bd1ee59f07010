// Features send requests at random to a server that replies late, refuses, sends damaged replies, forgets some, and
// closes the connection. In the end, each request must have ended exactly once, and the features must know what the
// server has done. There is no real connection and no real time, so 20 minutes take a moment. To try many seeds:
//   SEEDS=1-5000 build/debug/tests/test_net --gtest_filter=RequestsToAForgetfulServer.*
#include <gmock/gmock.h>

#include <cstdlib>
#include <map>
#include <random>

#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "net/session.h"
#include "proto/account.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/mail.h"
#include "proto/role.h"
#include "proto/weapon.h"
#include "support/engine.h"
#include "support/failures.h"

using enum E_MSG_ID;

namespace {

// Each feature has a list, which Refresh() requests, and a request that changes something in it.
struct Feature : Object {
  virtual void RequestChange() = 0;
  // True if a change got no reply, and no list is to come that tells whether the server has made it.
  virtual bool IsLeftInDoubt() const { return false; }
  virtual bool HasList() const { return true; }  // false: the last request for its list has failed
  // Sends a request, and expects one call of `onReply` for it.
  template <class Request, class Owner, class Reply>
  void Send(E_MSG_ID id, Owner* owner, void (Owner::*onReply)(const Request&, const Ref<Reply>&)) {
    const auto request = Make<Request>();
    unended.push_back(request);
    ProtoController::SendRequest(id, request, owner, onReply);
  }
  void End(const TarsStruct& request) {
    const auto isSame = [&](const Ref<TarsStruct>& other) { return other.Get() == &request; };
    EXPECT_EQ(std::erase_if(unended, isSame), 1u) << "a request has ended twice";
  }
  bool skipsRefresh = false;             // Refresh() requests nothing, like that of the weapon rack during a run
  std::vector<Ref<TarsStruct>> unended;  // requests whose callback hasn't been called yet
};

template <E_MSG_ID listId, class ListRequest, class List, E_MSG_ID changeId, class Request, class Reply>
struct FeatureOf : Feature {
  void Refresh() {
    if (!skipsRefresh) Send(listId, this, &FeatureOf::OnList);
  }
  void RequestChange() override { Send(changeId, this, &FeatureOf::OnChanged); }
  void OnList(const ListRequest& request, const Ref<List>& list) {
    End(request);
    hasList = bool(list);
    if (hasList) isChangeLost = false;
  }
  void OnChanged(const Request& request, const Ref<Reply>& reply) {
    End(request);
    isChangeLost |= !reply;
  }
  bool IsLeftInDoubt() const override {
    const auto isForList = [](const Ref<TarsStruct>& request) {
      return bool(dynamic_cast<ListRequest*>(request.Get()));
    };
    return isChangeLost && hasList && !skipsRefresh && std::ranges::none_of(unended, isForList);
  }
  bool HasList() const override { return hasList || skipsRefresh; }
  bool isChangeLost = false;  // a change got no reply since the last list
  bool hasList = true;        // false: the last request for it has failed
};
using Mails = FeatureOf<E_MSG_ID_GET_MAIL_LIST, TMsgReqGetMailList, TMsgResGetMailList, E_MSG_ID_DEL_MAIL,
                        TMsgReqDelMail, TMsgResDelMail>;
using Store = FeatureOf<E_MSG_ID_STORE_QUERY, TMsgReqStoreQuery, TMsgRspStoreQuery, E_MSG_ID_STORE_UP, TMsgReqStoreUp,
                        TMsgRspStoreUp>;
using Heroes = FeatureOf<E_MSG_ID_GET_ALL_ROLE, TMsgReqGetAllRole, TMsgResGetAllRole, E_MSG_ID_UPGRADE_ROLE,
                         TMsgReqUpgradeRole, TMsgResUpgradeRole>;

struct Weapons : Feature {  // has no Refresh()
  void RequestChange() override { Send(E_MSG_ID_UPDATE_WEAPON_SLOT, this, &Weapons::OnChanged); }
  void OnChanged(const TMsgReqUpdateWeaponSlot& request, const Ref<TMsgResUpdateWeaponSlot>&) { End(request); }
};

struct Player : Object {  // enters the game again after each loss of the connection
  void Enter() {
    ProtoController::SendUnlessPending(E_MSG_ID_ENTER_GAME, Make<TMsgReqEnterGame>(), this, &Player::OnEntered);
  }
  void OnEntered(const TMsgReqEnterGame&, const Ref<TMsgResEnterGame>& reply) {
    isInGame = bool(reply);
    if (isInGame && onEntered) onEntered();
  }
  std::function<void()> onEntered;
  bool isInGame = false;
};

class ForgetfulRun : EngineRun {
 public:
  explicit ForgetfulRun(unsigned seed) : random(seed) {
    RecordFailures();  // the client of an earlier test may have replaced the handler
    network = &Node::Create("network").Add<QVNetwork>();
    current = this;
    ProtoController::onSend = [](const TarsStruct& request) { current->HandleRequest(request); };
    Login_Control::IsLogined = true;
    features[RandomBelow(3)]->skipsRefresh = RandomBelow(2);  // only the first three have a Refresh()
    const bool hasUnansweredId = RandomBelow(2);
    if (hasUnansweredId) {
      do {
        unansweredId = std::next(replies.begin(), RandomBelow(int(replies.size())))->first;
      } while (unansweredId == E_MSG_ID_ENTER_GAME);
    }
    player->onEntered = [this] { mails->Refresh(), store->Refresh(), heroes->Refresh(); };
    player->Enter();
  }
  ~ForgetfulRun() {
    ProtoController::onSend = nullptr;
    Login_Control::IsLogined = false;
  }

  void Play() {
    for (int second = 0; second < 900; ++second) {
      if (RandomBelow(8) == 0) features[RandomBelow(4)]->RequestChange();
      if (RandomBelow(40) == 0 && !std::exchange(isTurnQueued, true)) {
        ProtoController::RunExclusively([this] {
          isTurnQueued = false;
          features[RandomBelow(4)]->RequestChange();
        });
      }
      if (RandomBelow(200) == 0) LoseConnection();
      if (RandomBelow(60) == 0) maxReplySeconds = RandomBelow(3) * 12;
      AdvanceSecond();
    }
    maxReplySeconds = 0;
    isReliable = true;
    for (int second = 0; second <= maxEntrySeconds && !player->isInGame; ++second) AdvanceSecond();
    if (unansweredId) {
      // If this id is a list, it is requested again and again, with pauses between these requests.
      EXPECT_LE(SecondsUntilTurn(), 300);
      unansweredId.reset();
    }
    constexpr int requestTimeout = 75, longestPause = 180;  // s, before a list that has failed is requested again
    for (int second = 0; second < requestTimeout + longestPause + 5; ++second) AdvanceSecond();
  }

  int SecondsInDoubt() const { return secondsInDoubt; }
  void ExpectThatAllHaveEnded() {
    EXPECT_FALSE(ProtoController::HasPendingRequests());
    EXPECT_EQ(SecondsUntilTurn(), 1);
    for (const auto& feature : features) EXPECT_EQ(feature->unended.size(), 0u);
    EXPECT_THAT(TakeFailures(), testing::ElementsAre());
  }
  void ExpectAllLists() const { EXPECT_TRUE(std::ranges::all_of(features, &Feature::HasList)); }

 private:
  int RandomBelow(int below) { return int(random() % unsigned(below)); }

  int SecondsUntilTurn() {  // until an exclusive turn comes
    constexpr int maxSeconds = 3600;
    bool hasTurn = false;
    ProtoController::RunExclusively([&] { hasTurn = true; });
    int seconds = 0;
    for (; !hasTurn && seconds < maxSeconds; ++seconds) AdvanceSecond();
    return seconds;
  }

  // Closes the connection. Up to three of the pending replies count as received by then, but not those to an entry. As
  // in the client, they are handled after the player has requested to enter again, and then the lost requests end.
  void LoseConnection() {
    auto lateReplies = std::exchange(pendingReplies, {});
    std::erase_if(lateReplies, [](const auto& reply) { return reply.second == E_MSG_ID_ENTER_GAME; });
    network->Close();
    entrySeconds = 0;
    isTurnQueued = player->isInGame = false;  // a queued turn is dropped with its connection
    repliesToEntry = isReliable || RandomBelow(4) != 0;
    hasRequestedEntry = false;
    player->Enter();
    EXPECT_TRUE(hasRequestedEntry);
    for (int left = RandomBelow(4); left > 0 && !lateReplies.empty(); --left) ReplyToFirst(lateReplies);
    ProtoController::EndLostRequests(network->ConnectionNumber());
  }

  // The server gets a request. Replies with the same id come in the order of their requests, others in any order.
  void HandleRequest(const TarsStruct& request) {
    const auto isOfThisType = [&](const auto& reply) {
      return *ProtobufMsgID::ClientRecordType(reply.first) == typeid(request);
    };
    const E_MSG_ID id = std::ranges::find_if(replies, isOfThisType)->first;
    EXPECT_TRUE(player->isInGame || id == E_MSG_ID_ENTER_GAME) << "the server accepts no others";
    hasRequestedEntry |= id == E_MSG_ID_ENTER_GAME;
    const bool isForgotten = !isReliable && RandomBelow(12) == 0;
    if (isForgotten) return;
    if (id == unansweredId || (id == E_MSG_ID_ENTER_GAME && !repliesToEntry)) return;
    int& dueTime = lastDueTimes[id];
    dueTime = std::max(dueTime, now + RandomBelow(maxReplySeconds + 1));
    pendingReplies.emplace(dueTime, id);
  }

  void AdvanceSecond() {
    ++now;
    while (!pendingReplies.empty() && pendingReplies.begin()->first <= now) ReplyToFirst(pendingReplies);
    constexpr double silentSeconds = 0;  // the server always replies to something
    ProtoController::Update(1, silentSeconds);
    secondsInDoubt += player->isInGame && std::ranges::any_of(features, &Feature::IsLeftInDoubt);
    entrySeconds = ProtoController::IsPending(E_MSG_ID_ENTER_GAME) ? entrySeconds + 1 : 0;
    if (entrySeconds >= maxEntrySeconds) LoseConnection();
    if (!player->isInGame && !ProtoController::IsPending(E_MSG_ID_ENTER_GAME)) player->Enter();
  }

  using ReplyQueue = std::multimap<int, E_MSG_ID>;  // by the second that they are due
  void ReplyToFirst(ReplyQueue& queue) {
    const E_MSG_ID id = queue.extract(queue.begin()).mapped();
    const bool isDamaged = !isReliable && RandomBelow(20) == 0,
               isRefused = !isReliable && id != E_MSG_ID_ENTER_GAME && RandomBelow(20) == 0;
    const int errorCode = !isRefused ? 0 : RandomBelow(2) ? E_SVR_RET_FAILED : E_SVR_RET_TOO_OFTEN;
    ProtoController::HandleReply(id, isDamaged ? nullptr : replies.at(id)(errorCode));
  }

  template <class Reply>
  static Ref<TarsStruct> MakeReply(int errorCode) {
    const auto reply = Make<Reply>();
    reply->iRet = errorCode;
    return reply;
  }
  // Makes a reply to each request of this test.
  const std::map<E_MSG_ID, Ref<TarsStruct> (*)(int errorCode)> replies{
      {E_MSG_ID_ENTER_GAME, MakeReply<TMsgResEnterGame>},
      {E_MSG_ID_GET_MAIL_LIST, MakeReply<TMsgResGetMailList>},
      {E_MSG_ID_DEL_MAIL, MakeReply<TMsgResDelMail>},
      {E_MSG_ID_STORE_QUERY, MakeReply<TMsgRspStoreQuery>},
      {E_MSG_ID_STORE_UP, MakeReply<TMsgRspStoreUp>},
      {E_MSG_ID_GET_ALL_ROLE, MakeReply<TMsgResGetAllRole>},
      {E_MSG_ID_UPGRADE_ROLE, MakeReply<TMsgResUpgradeRole>},
      {E_MSG_ID_UPDATE_WEAPON_SLOT, MakeReply<TMsgResUpdateWeaponSlot>}};

  static inline ForgetfulRun* current = nullptr;
  std::minstd_rand random;
  QVNetwork* network = nullptr;
  const Ref<Player> player = Make<Player>();
  const Ref<Mails> mails = Make<Mails>();
  const Ref<Store> store = Make<Store>();
  const Ref<Heroes> heroes = Make<Heroes>();
  const std::vector<Ref<Feature>> features{mails, store, heroes, Make<Weapons>()};
  ReplyQueue pendingReplies;
  std::map<E_MSG_ID, int> lastDueTimes;        // when the last reply with this id was due
  int now = 0;                                 // s
  int entrySeconds = 0;                        // s, for which an entry has been pending
  static constexpr int maxEntrySeconds = 600;  // s; then the connection is lost
  int maxReplySeconds = 0;                     // s, until the server replies
  int secondsInDoubt = 0;                      // for which a feature was IsLeftInDoubt()
  bool isTurnQueued = false;                   // an exclusive turn is queued
  bool isReliable = false;                     // true: the server makes no more mistakes
  std::optional<E_MSG_ID> unansweredId;        // the server doesn't reply to this id until the end
  bool repliesToEntry = true;                  // the server replies to E_MSG_ID_ENTER_GAME on this connection
  bool hasRequestedEntry = false;
};

void PlayRuns(const std::function<void(ForgetfulRun&)>& check) {
  unsigned first = 1, last = 2000;                 // some mistakes only show in one run of 200
  const char* const range = std::getenv("SEEDS");  // "1-5000", or a single one
  if (range && std::sscanf(range, "%u-%u", &first, &last) == 1) last = first;
  for (unsigned seed = first; seed <= last && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    ForgetfulRun run(seed);
    run.Play();
    check(run);
  }
}

}  // namespace

TEST(RequestsToAForgetfulServer, EndExactlyOnce) {
  PlayRuns([](ForgetfulRun& run) { run.ExpectThatAllHaveEnded(); });
}

// Otherwise the bag, for example, would wait for this list until the next entry into the game.
TEST(RequestsToAForgetfulServer, AreFollowedByAListIfTheyGetNoReply) {
  PlayRuns([](const ForgetfulRun& run) { EXPECT_EQ(run.SecondsInDoubt(), 0); });
}

// A list that fails is requested again until it comes.
TEST(RequestsToAForgetfulServer, BringAllListsInTheEnd) {
  PlayRuns([](const ForgetfulRun& run) { run.ExpectAllLists(); });
}
