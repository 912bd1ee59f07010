// Features send requests at random to a server that replies late, refuses, sends damaged replies, forgets some, and
// closes the connection. In the end, each request must have ended exactly once. There is no real connection and no real
// time, so 20 minutes take a moment. To try many seeds:
//   SEEDS=1-5000 build/debug/tests/test_net --gtest_filter=ForgetfulServer.*
#include <gmock/gmock.h>

#include <cstdlib>
#include <map>
#include <random>

#include "net/heartbeat_mgr.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "net/session.h"
#include "proto/bag.h"
#include "proto/mail.h"
#include "proto/role.h"
#include "proto/weapon.h"
#include "support/engine.h"
#include "support/failures.h"

using enum E_MSG_ID;

namespace {

struct Feature : Object {
  virtual void Change() = 0;
  bool showsNothing = false;   // Refresh() requests nothing, like that of the weapon rack during a run
  int sent = 0, finished = 0;  // requests for changes
};

template <E_MSG_ID list, class ListRequest, class List, E_MSG_ID change, class Request, class Reply>
struct FeatureOf : Feature {
  void Refresh() {
    if (!showsNothing) ProtoController::SendRequest(list, Make<ListRequest>(), this, &FeatureOf::OnList);
  }
  void Change() override {
    ++sent;
    ProtoController::SendRequest(change, Make<Request>(), this, &FeatureOf::OnChanged);
  }
  void OnList(const ListRequest&, const Ref<List>&) {}
  void OnChanged(const Request&, const Ref<Reply>&) { ++finished; }
};
using Mails = FeatureOf<E_MSG_ID_GET_MAIL_LIST, TMsgReqGetMailList, TMsgResGetMailList, E_MSG_ID_DEL_MAIL,
                        TMsgReqDelMail, TMsgResDelMail>;
using Store = FeatureOf<E_MSG_ID_STORE_QUERY, TMsgReqStoreQuery, TMsgRspStoreQuery, E_MSG_ID_STORE_UP, TMsgReqStoreUp,
                        TMsgRspStoreUp>;
using Heroes = FeatureOf<E_MSG_ID_GET_ALL_ROLE, TMsgReqGetAllRole, TMsgResGetAllRole, E_MSG_ID_UPGRADE_ROLE,
                         TMsgReqUpgradeRole, TMsgResUpgradeRole>;

struct Weapons : Feature {  // has no Refresh()
  void Change() override {
    ++sent;
    ProtoController::SendRequest(E_MSG_ID_UPDATE_WEAPON_SLOT, Make<TMsgReqUpdateWeaponSlot>(), this,
                                 &Weapons::OnChanged);
  }
  void OnChanged(const TMsgReqUpdateWeaponSlot&, const Ref<TMsgResUpdateWeaponSlot>&) { ++finished; }
};

struct Player : Object {  // enters the game again after each loss of the connection
  void Enter() {
    ProtoController::SendUnlessPending(E_MSG_ID_ENTER_GAME, Make<TMsgReqEnterGame>(), this, &Player::OnEntered);
  }
  void OnEntered(const TMsgReqEnterGame&, const Ref<TMsgResEnterGame>& answer) {
    isIn = bool(answer);
    if (isIn && onEntered) onEntered();
  }
  std::function<void()> onEntered;
  bool isIn = false;
};

class ForgetfulRun : EngineRun {
 public:
  explicit ForgetfulRun(unsigned seed) : random(seed) {
    RecordFailures();
    auto& node = Node::Create("network");
    node.Add<HeartbeatMgr>();
    network = &node.Add<QVNetwork>();
    current = this;
    ProtoController::onSend = [](const TarsStruct& request) { current->Receive(request); };
    Login_Control::IsLogined = true;
    features[Draw(3)]->showsNothing = Draw(2);
    if (Draw(2)) never = std::next(replies.begin(), 2 + Draw(int(replies.size()) - 2))->first;
    player->onEntered = [this] { mails->Refresh(), store->Refresh(), heroes->Refresh(); };
    player->Enter();
  }
  ~ForgetfulRun() {
    ProtoController::onSend = nullptr;
    Login_Control::IsLogined = false;
  }

  void Play() {
    for (int second = 0; second < 900; ++second) {
      if (Draw(8) == 0) features[Draw(4)]->Change();
      if (Draw(40) == 0 && !std::exchange(wantsTurn, true)) {
        ProtoController::RunExclusively([this] {
          wantsTurn = false;
          features[Draw(4)]->Change();
        });
      }
      if (Draw(20) == 0) HeartbeatMgr::getInstance()->sendPack();
      if (Draw(200) == 0) Lose();
      if (Draw(60) == 0) longest = Draw(3) * 12;
      Pass();
    }
    longest = 0;
    isGood = true;
    // A request ends after 75 s, and the entry into the game after 120 s.
    for (int second = 0; second < (never ? 280 : 200); ++second) Pass();
  }

  void ExpectThatAllHaveEnded() {
    EXPECT_FALSE(ProtoController::HasPendingRequests());
    bool hasTurn = false;
    ProtoController::RunExclusively([&] { hasTurn = true; });
    Pass();
    EXPECT_TRUE(hasTurn);
    for (const auto& feature : features) EXPECT_EQ(feature->finished, feature->sent);
    EXPECT_THAT(TakeFailures(), testing::ElementsAre());
  }

 private:
  int Draw(int below) { return int(random() % unsigned(below)); }

  // Closes the connection. Some replies that had come by then are handled only after the player has requested to enter
  // again, but none to an earlier entry.
  void Lose() {
    auto before = std::exchange(answers, {});
    std::erase_if(before, [](const auto& answer) { return answer.second == E_MSG_ID_ENTER_GAME; });
    network->Close();
    wantsTurn = player->isIn = false;
    answersEntries = isGood || Draw(4) != 0;
    hasAskedToEnter = false;
    player->Enter();
    EXPECT_TRUE(hasAskedToEnter);
    for (int heard = Draw(4); heard > 0 && !before.empty(); --heard) AnswerFirst(before);
    ProtoController::EndLostRequests(network->ConnectionNumber());
  }

  // The server gets a request. Replies with the same id come in the order of their requests, others in any order.
  void Receive(const TarsStruct& request) {
    const auto& [id, answer] = *std::ranges::find_if(
        replies, [&](const auto& reply) { return *ProtobufMsgID::ClientRecordType(reply.first) == typeid(request); });
    EXPECT_TRUE(player->isIn || id == E_MSG_ID_ENTER_GAME || id == E_MSG_ID_HELLO);  // the server accepts nothing else
    hasAskedToEnter |= id == E_MSG_ID_ENTER_GAME;
    if (!isGood && Draw(12) == 0) return;  // forgotten
    if (id == never || (id == E_MSG_ID_ENTER_GAME && !answersEntries)) return;
    int& due = last[id];
    due = std::max(due, now + Draw(longest + 1));
    answers.emplace(due, id);
  }

  void Pass() {
    ++now;
    while (!answers.empty() && answers.begin()->first <= now) AnswerFirst(answers);
    ProtoController::AdvanceTimeouts(1);
    if (ProtoController::IsLoginOverdue()) Lose();
    if (!player->isIn && !ProtoController::IsPending(E_MSG_ID_ENTER_GAME)) player->Enter();
  }

  using Answers = std::multimap<int, E_MSG_ID>;  // by the second that they are due
  void AnswerFirst(Answers& due) {
    const E_MSG_ID id = due.extract(due.begin()).mapped();
    const bool isDamaged = !isGood && Draw(20) == 0, isRefused = !isGood && id != E_MSG_ID_ENTER_GAME && Draw(20) == 0;
    ProtoController::HandleReply(id, isDamaged ? nullptr : replies.at(id)(isRefused));
  }

  template <class Reply>
  static Ref<TarsStruct> Answer(bool isRefused) {
    const auto reply = Make<Reply>();
    reply->iRet = isRefused;
    return reply;
  }
  const std::map<E_MSG_ID, Ref<TarsStruct> (*)(bool isRefused)> replies{
      {E_MSG_ID_HELLO, Answer<TMsgResHello>},
      {E_MSG_ID_ENTER_GAME, Answer<TMsgResEnterGame>},
      {E_MSG_ID_GET_MAIL_LIST, Answer<TMsgResGetMailList>},
      {E_MSG_ID_DEL_MAIL, Answer<TMsgResDelMail>},
      {E_MSG_ID_STORE_QUERY, Answer<TMsgRspStoreQuery>},
      {E_MSG_ID_STORE_UP, Answer<TMsgRspStoreUp>},
      {E_MSG_ID_GET_ALL_ROLE, Answer<TMsgResGetAllRole>},
      {E_MSG_ID_UPGRADE_ROLE, Answer<TMsgResUpgradeRole>},
      {E_MSG_ID_UPDATE_WEAPON_SLOT, Answer<TMsgResUpdateWeaponSlot>}};

  static inline ForgetfulRun* current = nullptr;
  std::minstd_rand random;
  QVNetwork* network = nullptr;
  const Ref<Player> player = Make<Player>();
  const Ref<Mails> mails = Make<Mails>();
  const Ref<Store> store = Make<Store>();
  const Ref<Heroes> heroes = Make<Heroes>();
  const std::vector<Ref<Feature>> features{mails, store, heroes, Make<Weapons>()};
  Answers answers;
  std::map<E_MSG_ID, int> last;
  int now = 0;                    // s
  int longest = 0;                // s, until the server replies
  bool wantsTurn = false;         // an exclusive turn is queued
  bool isGood = false;            // true: the server makes no more mistakes
  std::optional<E_MSG_ID> never;  // the server never replies to this id
  bool answersEntries = true;     // the server replies to E_MSG_ID_ENTER_GAME on this connection
  bool hasAskedToEnter = false;
};

}  // namespace

TEST(ForgetfulServer, GetsAllRequestsEndedInTheEnd) {
  const char* const given = std::getenv("SEEDS");
  unsigned first = 1, end = 200;
  if (given && std::sscanf(given, "%u-%u", &first, &end) == 1) end = first;
  for (unsigned seed = first; seed <= end; ++seed) {
    SCOPED_TRACE(seed);
    ForgetfulRun run(seed);
    run.Play();
    run.ExpectThatAllHaveEnded();
    if (HasFailure()) break;
  }
}
