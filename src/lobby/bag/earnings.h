// What the player has earned and the lobby server may not have counted yet: a run's reward, an ad's tickets. It is
// asked for until it is counted, through lost connections and log-outs, and is counted once. What runs have brought
// lies on this device until then: the system may end the client at any time. Whoever asks for something does so as with
// ProtoController::Ask, and says what it brings:
//   Earnings_Module::Earn({tickets}, E_MSG_ID_WATCH_AD, request, this, &Shop_Module::OnTickets);
#pragma once

#include <set>
#include <vector>

#include "core/framework/module.h"
#include "lobby/bag/bag_ledger.h"
#include "net/proto_controller.h"
#include "shell/events/prop_data.h"

struct TMsgReqBatchChangeItemNum;

class Earnings_Module : public Module<Earnings_Module> {
 public:
  template <class Request, class Owner, class Base, class Reply>
  static void Earn(std::vector<PropData> items, E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                   void (Base::*then)(const Request&, const Ref<Reply>&), OnRefusal onRefusal = OnRefusal::ShowText) {
    const auto earning = Make<EarnedBy<Request, Reply>>(id, request, onRefusal, Handler<>(owner, &Owner::Refresh),
                                                        Handler<const Request&, const Ref<Reply>&>(owner, then));
    earning->items = std::move(items);
    GetModule().Add(earning);
  }
  // What a run has brought is his as soon as he sees it. Nothing is asked for until he takes it, perhaps doubled and in
  // place of what he has seen, or is led away from it.
  void Bring(const Ref<TMsgReqBatchChangeItemNum>& request, bool isTaken);
  void OnLedAway();
  void ReadFromLocal();                                    // once, before anything is earned
  int Owed(E_MSG_ID id, const TarsStruct& request) const;  // so often he has earned what it asks for
  void Refresh();                                          // after a login, for what the server has not counted

 private:
  struct Earning : Object {
    Earning(E_MSG_ID id, Ref<TarsStruct> request) : id(id), request(std::move(request)) {}
    virtual void Ask() = 0;
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    std::vector<PropData> items;
    int64_t uin = 0;                               // of his account
    int asked = 0;                                 // so often
    std::vector<int64_t> had;                      // of each, when it was asked for. Empty: it is still to be
    std::set<BagLedger::Item> tools;               // that he had had by then
    std::vector<Ref<BagLedger::Change>> expected;  // in the bag
    bool isDoubted = false;                        // he has logged in to see whether it was counted
  };
  template <class Request, class Reply>
  struct EarnedBy : Earning {
    EarnedBy(E_MSG_ID id, const Ref<Request>& request, OnRefusal onRefusal, Handler<> refresh,
             Handler<const Request&, const Ref<Reply>&> then)
        : Earning(id, request), refresh(refresh), onRefusal(onRefusal), then(then) {}
    void Ask() override {
      const Ref<Request> asked(static_cast<Request*>(request.Get()));
      ProtoController::Ask(id, asked, this, &EarnedBy::OnAnswer, OnRefusal::PassReply);
    }
    void OnAnswer(const Request& asked, const Ref<Reply>& reply) {
      const Ref<Earning> keep(this);
      const Ref<Reply> answer = reply && IsServersTrouble(reply->iRet) ? nullptr : reply;
      const bool isRefused = answer && answer->iRet != 0;
      GetModule().OnAnswer(keep, bool(answer), isRefused);
      if (!isRefused || onRefusal == OnRefusal::PassReply) return then(asked, answer);
      ProtoErrorTip::ShowTips(answer->iRet);
      then(asked, nullptr);
      refresh();  // it may have been done before
    }
    const Handler<> refresh;
    const OnRefusal onRefusal;
    const Handler<const Request&, const Ref<Reply>&> then;
  };
  static bool IsServersTrouble(int code);
  static std::vector<int64_t> Owned(const Earning& earning);
  static bool IsCounted(const Earning& earning);
  static Ref<Earning> RewardOf(const Ref<TMsgReqBatchChangeItemNum>& request);
  void Forget() override { earnings.clear(), shown = answered = nullptr; }
  bool StaysAtLogOut() const override { return true; }
  Ref<Earning> Next() const;  // to be asked for. Null: none
  void Add(const Ref<Earning>& earning);
  void WriteToLocal();
  void AskNext(bool hasLooked = false);  // for the lists that were refused
  void OnAnswer(const Ref<Earning>& earning, bool isAnswered, bool isRefused);
  void LookAt(Earning& earning);
  void AwaitNews(float seconds);
  std::vector<Ref<Earning>> earnings;  // the oldest first
  Ref<Earning> shown;                  // what he sees and has not taken yet
  std::string stored;                  // of all accounts
  Ref<Earning> answered;               // the last one, until what it has brought shows
  float patience = 0;                  // s
};
