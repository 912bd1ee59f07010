// The lobby connection's messages, each with its record.
#pragma once

#include <functional>
#include <set>
#include <tuple>
#include <utility>

#include "net/message_router.h"

// What the player is told when a server refuses.
struct ProtoErrorTip {
  static std::string GetErrorText(int code);
  static void ShowTips(int code);
};

// Whether the player is told by then, or whoever asked says what there is to say.
enum class Refusals { Told, HandedOver };

class ProtoController : public MessageRouter<ProtoController> {
 public:
  // Any thread; the sender leaves the record alone from here on. Connects again when there is no connection, and the
  // message waits for it.
  static void sendMsg(E_MSG_ID id, Ref<TarsStruct> record);
  static inline void (*onSend)(const TarsStruct& record) = nullptr;  // for who wants to look, also without a server

  // Sends a request, and brings its answer together with what was asked:
  //   void Mail_Module::OnDeleted(const TMsgReqDelMail& request, const Ref<TMsgResDelMail>& answer);
  // There is none when the server refused (the player has been told), and when it was lost. With Refusals::HandedOver a
  // refusal comes as it is, and nobody has been told. After a log-out nobody hears. Main thread. A number that is asked
  // for here is never sent by sendMsg: its replies would answer the wrong question.
  //
  // What else the answer will need is carried along, and comes back behind it:
  //   ProtoController::Ask(id, request, this, &M::OnAward, IsInTown());
  //   void M::OnAward(const TMsgReqAward& request, const Ref<TMsgResAward>& answer, bool wasInTown);
  //
  // Replies have no number either, so a question waits for its own until the connection ends, 75 s at most. It is given
  // up earlier only when it has waited for long, and the server has answered something of the same feature that was
  // asked later. To find out, whoever asks has a public function AskAnew(), which asks for all that he shows: where
  // that is nothing, the question ends at once. Without the function a hello must do. After each login it is called,
  // too. So whoever hears of no answer asks for nothing himself: what the server has made of it comes by itself.
  //
  // Whoever looks after the accounts may be slow while all others answer. So a login, registration or entry ends with
  // its own answer or with the connection, which the first two end after a minute. An entry is repeated every 15 s, and
  // ends it after two minutes.
  template <class Request, class Owner, class Base, class Reply>
  static void Ask(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                  void (Base::*then)(const Request&, const Ref<Reply>&), Refusals refusals = Refusals::Told) {
    CheckRecord(id, typeid(Reply));
    Ask(Make<AskedBy<Request, Reply>>(id, request, refusals, AnewBy(owner), ::Handler(owner, then)));
  }
  template <class Request, class Owner, class Base, class Reply, class Carried>
  static void Ask(E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                  void (Base::*then)(const Request&, const Ref<Reply>&, Carried), std::type_identity_t<Carried> carried,
                  Refusals refusals = Refusals::Told) {
    CheckRecord(id, typeid(Reply));
    Ask(Make<AskedBy<Request, Reply, Carried>>(id, request, refusals, AnewBy(owner), ::Handler(owner, then), carried));
  }
  // The same, unless it is under way already: for what a player may press twice.
  template <class Request, class... Rest>
  static void AskOnce(E_MSG_ID id, const Ref<Request>& request, Rest&&... rest) {
    if (!IsAsked(id, *request)) Ask(id, request, std::forward<Rest>(rest)...);
  }
  static bool IsAsked(E_MSG_ID id, const TarsStruct& request);
  // Whether it is under way, with an ad or without: what can be had for one is had once.
  template <class Request>
  static bool IsAsked(E_MSG_ID id, Request& request, bool Request::*isForAd) {
    const auto isOtherAsked = [&] {
      request.*isForAd = !(request.*isForAd);
      return IsAsked(id, request);
    };
    const bool other = isOtherAsked(), same = isOtherAsked();
    return other || same;
  }
  static bool IsAsked(E_MSG_ID id);  // or another one for the same thing: there is only one to be had
  // Whether an answer to something of that kind is to come soon: neither without a connection, nor before the server
  // knows him again, nor when it is doubted or waits behind what is.
  static bool IsAwaited(bool (*isMeant)(E_MSG_ID id, const TarsStruct& request));
  // For what is never answered: after a loss it, too, waits until the server knows him again.
  static void Tell(E_MSG_ID id, Ref<TarsStruct> record);
  // Calls it as soon as nothing is open that was asked before, and its news are heard. What it asks stands alone: all
  // else waits until that has ended, but for what AskAnew() asks. So one can tell what it has changed. A connection
  // that ends first forgets it.
  static void Alone(std::function<void()> then);

  // For the connection. A reply takes the oldest question of its number, if there is one; none: nobody can read it.
  static bool Answer(E_MSG_ID id, const Ref<TarsStruct>& reply);
  static void LoseQuestions(int connection);  // of connections before this one
  static bool IsAccountAsked();               // a login, registration or entry is under way
  static bool IsLoginLost();                  // or a registration or entry: it has waited too long
  static void Pass(double seconds);           // the server has had so much more time, and all that it said is heard
  static bool IsWaiting() { return !std::ranges::all_of(questions, &Question::isSpare); }
  static void ForgetQuestions() { questions.clear(), held.clear(); }

 private:
  // A question is held until it may go out, and open from then on. An open one may become
  //   doubted:     no answer has come for 15 s. What its feature shows is asked for anew, and the next answer to
  //                something that the feature has asked later ends it
  //   unreadable:  an answer has come, and nobody knows what it said. It takes no other, and is soon doubted; a list
  //                that is asked for anew only when its 15 s are over
  //   spare:       one for the same list has had an answer, perhaps this one's. Nobody waits for another
  // Whoever asked hears of its end once: 75 s after it went out or with the connection at the latest. Logins,
  // registrations and entries become none of these, and have their own times, as told above.
  struct Question : Object {
    Question(E_MSG_ID id, Ref<TarsStruct> request, ::Handler<> askAnew)
        : id(id), request(std::move(request)), askAnew(askAnew) {}
    virtual void GoOut();
    virtual bool Answer(const Ref<TarsStruct>& reply) = 0;  // false: it was refused, and the player has been told
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    const ::Handler<> askAnew;  // for what shows whether it was done
    bool isAlone = false;       // all others wait for its end
    bool isLook = false;        // asks anew for what is shown, and changes nothing
    int connection = 0;         // that it was asked on
    double waited = 0;          // s, since what is shown was asked for
    double age = 0;             // s, since it was asked, or what it is to find out about
    bool isDoubted = false, isUnreadable = false, isSpare = false;
  };
  struct Turn : Question {  // of who asks alone
    explicit Turn(std::function<void()> then) : Question({}, nullptr, SayHello()), then(std::move(then)) {}
    void GoOut() override;
    bool Answer(const Ref<TarsStruct>&) override { return true; }
    const std::function<void()> then;
  };
  struct Report : Question {
    Report(E_MSG_ID id, Ref<TarsStruct> record) : Question(id, std::move(record), SayHello()) {}
    void GoOut() override { sendMsg(id, request); }
    bool Answer(const Ref<TarsStruct>&) override { return true; }
  };
  template <class Request, class Reply, class... Carried>
  struct AskedBy : Question {
    using Then = ::Handler<const Request&, const Ref<Reply>&, Carried...>;
    AskedBy(E_MSG_ID id, const Ref<Request>& request, Refusals refusals, ::Handler<> askAnew, Then then,
            const std::decay_t<Carried>&... carried)
        : Question(id, request, askAnew), refusals(refusals), then(then), carried(carried...) {}
    bool Answer(const Ref<TarsStruct>& record) override {
      Ref<Reply> reply(dynamic_cast<Reply*>(record.Get()));
      const bool isRefused = reply && reply->iRet != 0 && refusals == Refusals::Told;
      if (isRefused) {
        ProtoErrorTip::ShowTips(reply->iRet);
        reply = nullptr;
      }
      std::apply([&](const auto&... carried) { then(static_cast<const Request&>(*request), reply, carried...); },
                 carried);
      return !isRefused;
    }
    const Refusals refusals;
    const Then then;
    const std::tuple<std::decay_t<Carried>...> carried;
  };
  template <class Owner>
  static ::Handler<> AnewBy(Owner* owner) {
    if constexpr (requires { owner->askAnew; })  // who hears for somebody else has his
      return owner->askAnew;
    else if constexpr (requires { owner->AskAnew(); })
      return {owner, &Owner::AskAnew};
    else
      return SayHello();
  }
  static ::Handler<> SayHello();
  static bool IsKnown();
  static void Ask(Ref<Question> question);
  static void SendHeld(bool allIsHeard = false);
  static void End(const Ref<Question>& question, const Ref<TarsStruct>& reply);
  static void Look(const ::Handler<>& askAnew, double age);
  static inline std::vector<Ref<Question>> questions;  // that have been sent, the oldest first
  static inline std::vector<Ref<Question>> held;       // until they may go out
  static inline std::set<E_MSG_ID> lists;              // and hellos: one answer is as good as the other
  static inline int entered = 0;                       // the connection on which he has entered the game
  static inline bool asksAnew = false, asksAlone = false;
  static inline double ageOfDoubt = 0;  // s, of what is asked anew for
};
