// The lobby connection's messages, each with its record.
#pragma once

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
  // There is none when the server refused (the player has been told), when nobody can read it, and when it was lost
  // with the connection. With Refusals::HandedOver a refusal comes as it is, and nobody has been told. After a log-out
  // nobody hears. Main thread. A number that is asked for here is never sent by sendMsg: its replies would answer the
  // wrong question.
  //
  // What else the answer will need is carried along, and comes back behind it:
  //   ProtoController::Ask(id, request, this, &M::OnAward, IsInTown());
  //   void M::OnAward(const TMsgReqAward& request, const Ref<TMsgResAward>& answer, bool wasInTown);
  //
  // Who shows what the server decides has a public function AskAnew(), which asks for all of that: after each login
  // (SendFirstQueries), and when an answer stays away. Whoever hears of no answer asks for nothing himself.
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

  // For the connection. A reply takes the oldest question of its number, if there is one. Without a reply, what town
  // and player are shown by is asked again a few times.
  static bool Answer(E_MSG_ID id, const Ref<TarsStruct>& reply);
  static void LoseQuestions(int connection);   // of connections before this one
  static void LoseUnanswered(double seconds);  // the server has had so much more time, and all that it said is heard
  static void ForgetQuestions() { questions.clear(); }

 private:
  struct Question : Object {
    Question(E_MSG_ID id, Ref<TarsStruct> request, ::Handler<> askAnew)
        : id(id), request(std::move(request)), askAnew(askAnew) {}
    virtual void Answer(const Ref<TarsStruct>& reply) = 0;
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    const ::Handler<> askAnew;  // for what shows whether it was done
    int connection = 0;         // that it was sent on
    double waited = 0;          // s
    int times = 0;              // that it was sent
  };
  template <class Request, class Reply, class... Carried>
  struct AskedBy : Question {
    using Then = ::Handler<const Request&, const Ref<Reply>&, Carried...>;
    AskedBy(E_MSG_ID id, const Ref<Request>& request, Refusals refusals, ::Handler<> askAnew, Then then,
            const std::decay_t<Carried>&... carried)
        : Question(id, request, askAnew), refusals(refusals), then(then), carried(carried...) {}
    void Answer(const Ref<TarsStruct>& record) override {
      Ref<Reply> reply(dynamic_cast<Reply*>(record.Get()));
      if (reply && reply->iRet != 0 && refusals == Refusals::Told) {
        ProtoErrorTip::ShowTips(reply->iRet);
        reply = nullptr;
      }
      std::apply([&](const auto&... carried) { then(static_cast<const Request&>(*request), reply, carried...); },
                 carried);
    }
    const Refusals refusals;
    const Then then;
    const std::tuple<std::decay_t<Carried>...> carried;
  };
  template <class Owner>
  static ::Handler<> AnewBy(Owner* owner) {
    if constexpr (requires { owner->AskAnew(); })
      return {owner, &Owner::AskAnew};
    else
      return SayHello();
  }
  static ::Handler<> SayHello();
  static void Ask(Ref<Question> question);
  static inline std::vector<Ref<Question>> questions;  // the oldest first
};
