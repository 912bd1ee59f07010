// Sends messages to the lobby server, and passes on those that come from there.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "net/message_router.h"
#include "net/proto_error_tip.h"

// What happens if the server refuses a request, that is, if its reply has an error code. Lists that Refresh() has
// requested are different, with both values: ProtoController never shows their errors, and if the server is only busy,
// their callbacks get no reply.
enum class OnRefusal {
  ShowErrorToPlayer,     // ProtoController shows the error's text, and the callback gets no reply
  CallbackHandlesError,  // the callback gets the reply with its error code, and decides what follows
};

class ProtoController : public MessageRouter<ProtoController> {
 public:
  // Sends a record without waiting for a reply. Without a connection, it is sent with the next attempt to connect, and
  // lost if that fails. It is also lost after a log-out, and while the player is asked whether to connect again. Any
  // thread; the caller must not change the record any more.
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);
  static inline void (*onSend)(const TarsStruct& record) = nullptr;  // for tests: sees each record, also offline

  // Sends a request, and calls `onReply` with this request and its reply:
  //   void Mail_Module::OnDeleted(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& reply);
  // Main thread. When `onReply` is called, the request isn't pending any more. The reply is null if
  // - the server refuses; see OnRefusal for the other way
  // - the reply can't be decoded, or none comes for 75 s (for logins and registrations: 120 s)
  // - the connection is lost.
  // After a log-out, `onReply` isn't called any more, except for kills and the like that were still queued: see
  // EndSession().
  //
  // A request may have to wait in a queue before it is sent: until the player has entered the game on this connection,
  // behind a callback of RunInTurn() or RunExclusively(), and until the requests of the latter have ended. The 75 s
  // begin when it is sent.
  //
  // After a null reply, the server may have done what was requested, or not. So the owner's public function Refresh()
  // is called, if there is one. It has to request everything that the owner shows. If one of these lists doesn't come,
  // Refresh() is called again after a pause, until all have come. After a lost connection, the next entry into the game
  // refreshes everything.
  //
  // Two kinds of requests are different. What the player has done and can't do again, such as kills, is sent again if
  // the connection is lost before the 75 s are over: see SurvivesLoss(). And an entry into the game waits until it gets
  // its reply: see WaitForEntry().
  //
  // Replies don't say which request they belong to: a reply goes to the oldest pending request with its message id. So
  // an id that is used here must not be sent with sendMsg, too. And a reply that comes after the end of its request
  // goes to the next pending request with this id, or to the handlers of addRecvCallback() if there is none.
  template <class Request, class Owner, class Base, class Reply>
  static void SendRequest(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                          void (Base::*onReply)(const Request&, const Ref<Reply>&),
                          OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
    Track(id, request, owner, onRefusal, ::Handler(owner, onReply));
  }
  // The same, with a value that is passed on to the callback:
  //   ProtoController::SendRequest(id, request, this, &M::OnAward, IsInTown());
  //   void M::OnAward(const TMsgReqAward& request, const Ref<TMsgResAward>& reply, bool wasInTown);
  template <class Request, class Owner, class Base, class Reply, class Context>
  static void SendRequest(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                          void (Base::*onReply)(const Request&, const Ref<Reply>&, Context),
                          std::type_identity_t<Context> context, OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
    Track(id, request, owner, onRefusal, ::Handler(owner, onReply), context);
  }
  // Like SendRequest, but does nothing while an equal request is pending or queued. Use it if the player may press a
  // button twice.
  template <class Request, class... Rest>
  static void SendUnlessPending(E_MSG_ID id, const Ref<Request>& request, Rest&&... rest) {
    if (!IsPending(id, *request)) SendRequest(id, request, std::forward<Rest>(rest)...);
  }
  // True while a request with this id and the same content is pending or queued.
  static bool IsPending(E_MSG_ID id, const TarsStruct& request);
  // The same, whether the request's field `isForAd` is true or false. So the player can't get the same thing twice,
  // once for its price and once for an ad.
  template <class Request>
  static bool IsPending(E_MSG_ID id, Request& request, bool Request::*isForAd) {
    const auto flipAndCheck = [&] {
      request.*isForAd = !(request.*isForAd);
      return IsPending(id, request);
    };
    const bool isOtherPending = flipAndCheck();
    const bool isSamePending = flipAndCheck();  // this call also restores the field
    return isOtherPending || isSamePending;
  }
  static bool IsPending(E_MSG_ID id);  // true while any request with this id is pending or queued
  // True while the reply to a matching request should come soon. False without a connection, before the player has
  // entered the game on it, and while the server is slow: it has let a request wait for over 15 s.
  static bool IsReplyExpected(bool (*isMatch)(E_MSG_ID id, const TarsStruct& request));
  // Sends a record that gets no reply. Unlike sendMsg, this may wait in the queue.
  static void SendReport(E_MSG_ID id, Ref<TarsStruct> record);
  // Calls `turn` as soon as no request is pending, and all received messages have been handled. (Reports of kills and
  // the like may be pending: see SurvivesLoss().) What the player requests until then is queued behind it, for minutes
  // if a part of the server is silent. His requests are also queued while those that `turn` sends are pending. So the
  // caller can tell what these have changed. `turn` is not called if the connection ends before.
  static void RunExclusively(std::function<void()> turn) {
    QueueTurn(queued.end(), Sender::ExclusiveTurn, std::move(turn));
  }
  // The same, but before all that is queued already, since that could change what `turn` looks at.
  static void RunExclusivelyNext(std::function<void()> turn) {
    QueueTurn(queued.begin(), Sender::ExclusiveTurn, std::move(turn));
  }
  // Calls `turn` when a request of the player that is made now would be sent, and all received messages have been
  // handled. The requests that `turn` makes are sent at once, so they can rely on what it has seen. Others don't wait
  // for their replies. `turn` is not called if the connection ends before.
  //
  // In each frame, only one turn is called, whichever of these three functions has queued it. So a turn can queue
  // itself again to wait for something, such as a notification.
  static void RunInTurn(std::function<void()> turn) { QueueTurn(queued.end(), Sender::Turn, std::move(turn)); }

  // --- for the connection
  // Gives a reply to its request. A null reply is one that couldn't be decoded. False: no request waits for this id.
  static bool HandleReply(E_MSG_ID id, const Ref<TarsStruct>& reply);
  static void EndLostRequests(int connection);  // those of earlier connections; see QVNetwork::ConnectionNumber()
  // Ends requests after their timeout, calls Refresh() of their owners, and sends what is queued. Call it in each frame
  // in which all received messages have been handled. seconds: the length of this frame; 0 without a connection.
  // silentSeconds: since the server's last message.
  static void Update(double seconds, double silentSeconds);
  static bool HasPendingRequests() { return !pending.empty(); }
  // These two drop all requests without calling their owners. EndSession() is for a log-out: what the player has done
  // waits for his next login, if it was still queued.
  static void EndSession();
  static void ClearRequests();

 private:
  enum class Sender {
    Player,   // or a feature by itself
    Refresh,  // an owner's Refresh(), or the callback of an entry into the game: they request lists
    // The callback of such a list, or of a request that was made there. These requests wait in the queue, like the
    // player's: a reward must not wait for all pages of a list.
    ListCallback,
    ExclusiveTurn,  // a callback of RunExclusively()
    Turn,           // a callback of RunInTurn()
  };
  // A request from SendRequest() until it ends. It may wait in `queued` first. When it was sent, it is in `pending`.
  // Turns and the records of SendReport() have their place in the queue, too, but are never pending.
  struct TrackedRequest : Object {
    bool IsPartOfRefresh() const { return sender == Sender::Refresh || sender == Sender::ListCallback; }
    bool SurvivesLoss() const;  // it is sent again if its connection is lost
    E_MSG_ID id{};
    Ref<TarsStruct> request;
    OnRefusal onRefusal{};
    std::optional<::Handler<>> refresh;                           // the owner's Refresh(); empty: there is none
    std::function<void(const Ref<TarsStruct>& reply)> callOwner;  // empty: no reply will come
    int (*getErrorCode)(const TarsStruct& reply) = nullptr;       // 0: not refused
    std::function<void()> turn;                                   // of RunInTurn() and the like; empty: a request
    Sender turnsSender{};                                         // of the requests that `turn` makes
    const Sender sender = ProtoController::sender;                // who is making it
    int connectionNumber = CurrentConnection();                   // when it was made, and again when it was sent
    double ageSeconds = 0;                                        // since it was last sent
    // For an entry into the game: how often it was sent again. For others: on how many lost connections it was pending.
    int repetitions = 0;
  };
  // An owner with a list that has failed. Its Refresh() is called again after a pause. The pauses grow until all of the
  // owner's lists have come.
  struct Retry {
    ::Handler<> refresh;
    double pause = 0;        // s, the last one
    double secondsLeft = 0;  // of this pause; 0 or less: Refresh() has been called, or is next
  };
  template <class Request, class Owner, class Reply, class... Context>  // Context: nothing, or the type of one value
  static void Track(E_MSG_ID id, const Ref<Request>& request, Owner* owner, OnRefusal onRefusal,
                    const ::Handler<const Request&, const Ref<Reply>&, Context...>& onReply,
                    const std::decay_t<Context>&... context) {
    CheckRecord(id, typeid(Reply));
    const auto tracked = Make<TrackedRequest>();
    tracked->id = id;
    tracked->request = request;
    tracked->onRefusal = onRefusal;
    tracked->refresh = GetRefreshHandler(owner);
    tracked->callOwner = [=](const Ref<TarsStruct>& reply) {
      onReply(*request, Ref<Reply>(dynamic_cast<Reply*>(reply.Get())), context...);
    };
    tracked->getErrorCode = [](const TarsStruct& reply) { return int(dynamic_cast<const Reply&>(reply).iRet); };
    SendOrQueue(tracked);
  }
  template <class Owner>
  static std::optional<::Handler<>> GetRefreshHandler(Owner* owner) {
    if constexpr (requires { owner->refresh; })  // a member that leads to another module's Refresh()
      return owner->refresh;
    else if constexpr (requires { owner->Refresh(); })
      return ::Handler<>(owner, &Owner::Refresh);
    else
      return {};
  }
  template <class Matches>
  static bool IsAnyRequest(Matches isMatch) {  // pending or queued
    return std::ranges::any_of(pending, isMatch) || std::ranges::any_of(queued, isMatch);
  }
  static int CurrentConnection();  // QVNetwork::ConnectionNumber()
  static bool CanSendRequests();
  static bool IsExclusiveRequestPending();
  static void CallAs(Sender now, const char* boundary, const std::function<void()>& callback);
  static void QueueTurn(std::vector<Ref<TrackedRequest>>::iterator place, Sender sender, std::function<void()> turn);
  static void SendOrQueue(const Ref<TrackedRequest>& request);
  static void Send(const Ref<TrackedRequest>& request);
  static void SendQueued();
  static void End(const Ref<TrackedRequest>& request, Ref<TarsStruct> reply);
  static void PlanRefresh(const TrackedRequest& failed);
  static void RefreshOwners(double seconds);
  static void OnEntered(int connection);
  static void WaitForEntry(TrackedRequest& entry, double seconds, double silentSeconds);

  static inline Sender sender = Sender::Player;            // of the requests that are made now
  static inline std::vector<Ref<TrackedRequest>> pending;  // wait for their replies, the oldest first
  static inline std::vector<Ref<TrackedRequest>> queued;   // wait to be sent
  static inline int enteredConnection = -1;                // on which the player has entered the game; -1: none
  static inline std::vector<::Handler<>> ownersToRefresh;  // as soon as possible
  static inline std::vector<Retry> retries;                // later, since a list hasn't come
  // The queued requests of the player who has logged out, if SurvivesLoss(). Another player's entry drops them.
  static inline std::vector<Ref<TrackedRequest>> keptRequests;
  static inline int64_t keptForPlayer = 0;  // his Session::Uin
};
