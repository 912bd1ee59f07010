// Sends messages to the lobby server, and passes on those that come from there.
#pragma once

#include <functional>
#include <set>
#include <tuple>
#include <utility>

#include "net/message_router.h"

// The texts for the error codes with which the server refuses a request.
struct ProtoErrorTip {
  static std::string GetErrorText(int code);
  static void ShowTips(int code);
};

// What happens if the server refuses a request, that is, if its reply has an error code.
enum class OnRefusal {
  ShowErrorToPlayer,     // ProtoController shows the error's text, and calls the callback without a reply
  CallbackHandlesError,  // the callback gets the reply with its error code, and decides what the player sees
};

class ProtoController : public MessageRouter<ProtoController> {
 public:
  // Sends a record without waiting for a reply. If the connection is lost, this starts a reconnect, and the message is
  // sent afterwards. But it is lost after a log-out, and while the player is asked whether to connect again. Any
  // thread; the caller must not change the record any more.
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);
  static inline void (*onSend)(const TarsStruct& record) = nullptr;  // for tests: sees each record, also offline

  // Sends a request, and calls `onReply` with this request and its reply:
  //   void Mail_Module::OnDeleted(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& reply);
  // The reply is null if the server refused (see OnRefusal), or if no reply came that can be read. After a log-out,
  // `onReply` is not called any more, except for the reports below. Main thread.
  //
  // Replies don't say which request they belong to: a reply goes to the oldest pending request with its message id. So
  // an id that is used here must not be sent with sendMsg, too: its reply would go to the wrong request.
  //
  // If no reply comes for 15 s, the request is overdue, and the server may or may not have done what it asked for. Then
  // the owner's public function Refresh() is called. It has to request everything that the owner shows. The overdue
  // request ends, with a null reply, when a later request of this owner gets its reply, or at once if Refresh()
  // requests nothing. For owners without Refresh(), a hello is sent to the server in its place. A request also ends
  // with its connection, or after 75 s. After each login, everything is refreshed anyway, so a callback that gets no
  // reply need not request anything. Only messages about what can't be repeated, such as kills, don't end with their
  // connection: they are sent again on the next one, up to twice. Reports that are still queued at a log-out are sent
  // after the player's next login. While the server is slow, the 15 s become up to 60 s. If a busy server refuses a
  // request of Refresh(), `onReply` gets a null reply, and Refresh() is called again later, until the list comes.
  //
  // The requests of IsGettingIn() are never overdue, and end with their reply or their connection. But after 120 s,
  // E_MSG_ID_RES_DOWNLOAD ends, and `onReply` of a login gets a null reply, and later perhaps the real one.
  template <class Request, class Owner, class Base, class Reply>
  static void SendRequest(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                          void (Base::*onReply)(const Request&, const Ref<Reply>&),
                          OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
    CheckRecord(id, typeid(Reply));
    SendOrQueue(Make<TypedRequest<Request, Reply>>(id, request, onRefusal, GetRefreshHandler(owner),
                                                   ::Handler(owner, onReply)));
  }
  // The same, with a value that is passed on to the callback:
  //   ProtoController::SendRequest(id, request, this, &M::OnAward, IsInTown());
  //   void M::OnAward(const TMsgReqAward& request, const Ref<TMsgResAward>& reply, bool wasInTown);
  template <class Request, class Owner, class Base, class Reply, class Context>
  static void SendRequest(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                          void (Base::*onReply)(const Request&, const Ref<Reply>&, Context),
                          std::type_identity_t<Context> context, OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
    CheckRecord(id, typeid(Reply));
    SendOrQueue(Make<TypedRequest<Request, Reply, Context>>(id, request, onRefusal, GetRefreshHandler(owner),
                                                            ::Handler(owner, onReply), context));
  }
  // Like SendRequest, but does nothing while an equal request is pending or queued. Use it if the player may press a
  // button twice. In a Refresh() it always sends the request.
  template <class Request, class... Rest>
  static void SendUnlessPending(E_MSG_ID id, const Ref<Request>& request, Rest&&... rest) {
    if (!IsPending(id, *request)) SendRequest(id, request, std::forward<Rest>(rest)...);
  }
  // True while a request with this id and the same content is pending or queued. Always false in a Refresh().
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
  // True while the reply to a matching request is expected soon. False without a connection, until the player has
  // logged in again, and while the request is overdue or queued behind an overdue one.
  static bool IsReplyExpected(bool (*isMatch)(E_MSG_ID id, const TarsStruct& request));
  // Sends a record that gets no reply. Unlike sendMsg, it waits until the player has logged in again after a loss.
  static void SendReport(E_MSG_ID id, Ref<TarsStruct> record);
  // Calls `turn` as soon as no other request is pending and all received messages have been handled. While the requests
  // that `turn` sends are pending, all others are queued, except for those of a Refresh(), hellos and logins. So the
  // caller can tell what these requests have changed. `turn` is not called if the connection ends before.
  static void RunExclusively(std::function<void()> turn);

  // --- for the connection
  // Gives a reply to its request. A null reply is one that couldn't be decoded. False: no request waits for this id.
  static bool HandleReply(E_MSG_ID id, const Ref<TarsStruct>& reply);
  static void EndLostRequests(int connection);  // those of earlier connections; see QVNetwork::ConnectionNumber()
  static bool IsGettingIn();  // a login, a registration, E_MSG_ID_ENTER_GAME or E_MSG_ID_RES_DOWNLOAD is pending
  // Call it after all messages. seconds: since the last call. silentSeconds: without a message while a request waits.
  static void AdvanceTimeouts(double seconds, double silentSeconds);
  static bool HasPendingRequests() { return !std::ranges::all_of(pending, &TrackedRequest::isRedundant); }
  // 30 to 120 s. The server replies to something within this time, or the connection is given up, unless IsGettingIn().
  static double ReplyTimeout() { return 2 * overdueAfter; }
  static void ClearRequests() {  // when the client ends: drops all requests, and calls no callbacks
    pending.clear(), queued.clear(), unsentReports.clear(), plannedRefreshes.clear();
    overdueAfter = usualOverdueAfter, refreshPause = 0;
  }
  static void EndSession();  // for a log-out: ends all requests, but keeps unsent reports for the player's next login

 private:
  // A request from SendRequest() until it ends. It goes through these states:
  //   queued   waits in `queued` until it can be sent, which is mostly at once
  //   pending  has been sent, and waits in `pending` for its reply
  //   overdue  the same, but no reply has come in time. The owner has been refreshed
  //   ended    is in no list. Its callback has been called, except after a log-out
  struct TrackedRequest : Object {
    TrackedRequest(E_MSG_ID id, Ref<TarsStruct> request, ::Handler<> refresh)
        : id(id), request(std::move(request)), refresh(refresh) {}
    virtual void Send();  // makes it pending
    // Calls the owner's callback. False: the request was refused, and the player has seen the error's text.
    virtual bool CallOwner(const Ref<TarsStruct>& reply) = 0;
    virtual int ErrorCode(const TarsStruct&) const { return 0; }  // of a reply; 0: not refused
    bool IsRepeatedAfterLoss() const;  // it is sent again if its connection is lost before the reply
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    const ::Handler<> refresh;  // the owner's Refresh(), or a hello
    int connectionNumber = 0;   // QVNetwork::ConnectionNumber() when it was queued, and again when it was sent
    double waitedSeconds = 0;   // since it was sent, or since its owner's last refresh: tells when it is overdue
    double ageSeconds = 0;      // since it was sent: tells when it ends. A refresh has the age of the request behind it
    double sentSecondsAgo = 0;  // since it was sent, also for a refresh: tells how fast the server is
    double repeatedAtAge = 0;   // ageSeconds when it was last sent again; 0: only sent once
    bool isExclusive = false;   // sent by a callback of RunExclusively: others are queued until this request ends
    bool isRefresh = false;     // sent by a refresh or right after a login
    bool isOverdue = false;
    bool isUnreadable = false;  // its reply came, but couldn't be decoded. It soon becomes overdue
    bool isRedundant = false;   // an older request for the same list got the reply: nothing waits for another
    int repetitions = 0;        // how often it was sent again, or replaced a login, less the refusals by a busy server
  };
  // A callback of RunExclusively. It has its place in the queue, like a request, but is never pending.
  struct ExclusiveTurn : TrackedRequest {
    explicit ExclusiveTurn(std::function<void()> turn)
        : TrackedRequest({}, nullptr, GetHelloHandler()), turn(std::move(turn)) {}
    void Send() override;
    bool CallOwner(const Ref<TarsStruct>&) override { return true; }
    const std::function<void()> turn;
  };
  struct Report : TrackedRequest {  // a record of SendReport. It is queued like a request, but never pending
    Report(E_MSG_ID id, Ref<TarsStruct> record) : TrackedRequest(id, std::move(record), GetHelloHandler()) {}
    void Send() override { sendMsg(id, request); }
    bool CallOwner(const Ref<TarsStruct>&) override { return true; }
  };
  template <class Request, class Reply, class... Context>  // Context: nothing, or the type of one value
  struct TypedRequest : TrackedRequest {
    using Callback = ::Handler<const Request&, const Ref<Reply>&, Context...>;
    TypedRequest(E_MSG_ID id, const Ref<Request>& request, OnRefusal onRefusal, ::Handler<> refresh, Callback onReply,
                 const std::decay_t<Context>&... context)
        : TrackedRequest(id, request, refresh), onRefusal(onRefusal), onReply(onReply), context(context...) {}
    bool CallOwner(const Ref<TarsStruct>& record) override {
      Ref<Reply> reply(dynamic_cast<Reply*>(record.Get()));
      const bool isRefused = reply && reply->iRet != 0 && onRefusal == OnRefusal::ShowErrorToPlayer;
      if (isRefused) {
        // The server may refuse a repetition because only the first reply was lost.
        if (repetitions == 0) ProtoErrorTip::ShowTips(reply->iRet);
        reply = nullptr;
      }
      std::apply([&](const auto&... value) { onReply(static_cast<const Request&>(*request), reply, value...); },
                 context);
      return !isRefused;
    }
    int ErrorCode(const TarsStruct& reply) const override { return dynamic_cast<const Reply&>(reply).iRet; }
    const OnRefusal onRefusal;
    const Callback onReply;
    const std::tuple<std::decay_t<Context>...> context;
  };
  template <class Owner>
  static ::Handler<> GetRefreshHandler(Owner* owner) {
    if constexpr (requires { owner->refresh; })  // a member that leads to another module's Refresh()
      return owner->refresh;
    else if constexpr (requires { owner->Refresh(); })
      return {owner, &Owner::Refresh};
    else
      return GetHelloHandler();
  }
  static ::Handler<> GetHelloHandler();  // for owners without Refresh()
  static bool CanSendRequests();
  static void SendOrQueue(Ref<TrackedRequest> request);
  enum class ReceivedMessages { MayBeWaiting, AreAllHandled };
  static void SendQueued(ReceivedMessages messages = ReceivedMessages::MayBeWaiting);
  static void PlanRefresh(const ::Handler<>& refresh);
  static void CallPlannedRefreshes(double seconds);  // seconds: since the last call
  static void HandleUnreadableReply(const Ref<TrackedRequest>& request);
  static void AdaptToServer(E_MSG_ID repliedId);
  static void End(const Ref<TrackedRequest>& request, const Ref<TarsStruct>& reply);
  static void WaitForEntry(TrackedRequest& entry, double seconds, double silentSeconds);  // may send it again
  static void RefreshOverdue();
  static void CallRefresh(const ::Handler<>& refresh, double age);
  static inline std::vector<Ref<TrackedRequest>> pending;  // wait for their replies, the oldest first
  static inline std::vector<Ref<TrackedRequest>> queued;   // wait to be sent
  // What the player had done without a connection when he was logged out. It is dropped if another player logs in.
  static inline std::vector<Ref<TrackedRequest>> unsentReports;
  static inline int64_t reportingPlayer = 0;                // his Session::Uin
  static inline std::vector<::Handler<>> plannedRefreshes;  // of owners whose lists a busy server has refused
  static inline double secondsToRefresh = 0;                // until they are called, all at once
  static inline double refreshPause = 0;  // the last pause before that, in s; 0: the server isn't busy
  // The ids that were sent by a refresh or right after a login. They request lists, so one reply serves all pending
  // requests with the same id.
  static inline std::set<E_MSG_ID> refreshIds;
  static inline int enteredConnection = 0;     // on which E_MSG_ID_ENTER_GAME succeeded. -1: not since it was last sent
  static inline bool isRefreshing = false;     // requests made now belong to a refresh, and aren't queued
  static inline double refreshAgeSeconds = 0;  // the age of requests made now; 0 outside of a refresh
  static inline bool isInExclusiveTurn = false;  // a callback of RunExclusively is running

  // The time without a reply until a request is overdue, in s. It is longer while the server is slow.
  static constexpr double usualOverdueAfter = 15;
  static inline double overdueAfter = usualOverdueAfter;
};
