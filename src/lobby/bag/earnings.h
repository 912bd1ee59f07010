// Items that the player has earned and the lobby server may not have credited to his account yet: the reward of a run,
// or what an ad pays for. Each is requested until the server has credited or refused it, through lost connections and
// log-outs, and it is credited only once. Rewards of runs are also stored on this device, as the system may end the
// client at any time.
//
// A feature uses Earn in place of ProtoController::SendRequest, and adds the items that the request brings:
//   Earnings_Module::RequestItems({tickets}, E_MSG_ID_WATCH_AD, request, this, &Shop_Module::OnTickets);
//
// How it works: only one earning is requested at a time, and nothing else that could change the player's items. Before
// the request, this module remembers how many of the items he owns. If the reply is lost, the client logs in again and
// gets fresh lists. If he owns more by then, the server has credited the earning. If not, it is requested once more.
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
  static void RequestItems(std::vector<PropData> items, E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                           void (Base::*then)(const Request&, const Ref<Reply>&),
                           OnRefusal onRefusal = OnRefusal::ShowError) {
    const auto earning = Make<TypedEarning<Request, Reply>>(id, request, onRefusal, Handler<>(owner, &Owner::Refresh),
                                                            Handler<const Request&, const Ref<Reply>&>(owner, then));
    earning->items = std::move(items);
    GetModule().Add(earning);
  }

  // --- the reward of a run
  // It belongs to the player as soon as the window at the run's end shows it. But it is not requested before he takes
  // it (isTaken), perhaps doubled, or the window closes. Each call replaces a reward that is only shown.
  void AddRunReward(const Ref<TMsgReqBatchChangeItemNum>& request, bool isTaken);
  void ClaimShownReward();  // that window has closed. Does nothing if he has taken the reward himself
  void ReadFromLocal();     // call it once, before anything is earned

  // How many earnings with exactly this request the server has not credited yet.
  int CountPending(E_MSG_ID id, const TarsStruct& request) const;
  void Refresh();  // after a login: requests again what the server has not credited

 private:
  struct Earning : Object {
    Earning(E_MSG_ID id, Ref<TarsStruct> request) : id(id), request(std::move(request)) {}
    virtual void SendRequest() = 0;
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    std::vector<PropData> items;  // that the request brings
    int64_t uin = 0;              // the account that has earned it
    int attempts = 0;             // how often it was requested

    // --- when it was last requested
    std::vector<int64_t> ownedBefore;                // how many of each item. Empty: not requested since the login
    std::set<BagLedger::ItemKey> toolsBefore;        // all tools seen in the bag until then
    std::vector<Ref<BagLedger::Change>> bagChanges;  // what it brings into the bag

    bool hasCausedLogin = false;  // the client has logged in again to check this one
  };
  template <class Request, class Reply>
  struct TypedEarning : Earning {
    TypedEarning(E_MSG_ID id, const Ref<Request>& request, OnRefusal onRefusal, Handler<> refresh,
                 Handler<const Request&, const Ref<Reply>&> then)
        : Earning(id, request), refresh(refresh), onRefusal(onRefusal), then(then) {}
    void SendRequest() override {
      const Ref<Request> typed(static_cast<Request*>(request.Get()));
      ProtoController::SendRequest(id, typed, this, &TypedEarning::OnReply, OnRefusal::PassReply);
    }
    // An error of the server itself counts as a lost reply: the server may credit the earning later.
    void OnReply(const Request& typed, const Ref<Reply>& received) {
      const Ref<Earning> keep(this);  // the module releases it below
      const Ref<Reply> reply = received && IsServerFailure(received->iRet) ? nullptr : received;
      const bool isRefused = reply && reply->iRet != 0;
      GetModule().OnReply(keep, bool(reply), isRefused);
      if (!isRefused || onRefusal == OnRefusal::PassReply) return then(typed, reply);
      ProtoErrorTip::ShowTips(reply->iRet);
      then(typed, nullptr);
      refresh();  // the server may refuse because it has credited this before
    }
    const Handler<> refresh;
    const OnRefusal onRefusal;
    const Handler<const Request&, const Ref<Reply>&> then;
  };
  static bool IsServerFailure(int code);
  static std::vector<int64_t> CountOwned(const Earning& earning);
  static bool IsCredited(const Earning& earning);
  static Ref<Earning> CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request);
  void ClearData() override { earnings.clear(), shownReward = awaitedEarning = nullptr; }
  bool KeepsDataAtLogout() const override { return true; }  // the earnings of each account wait for its next login
  Ref<Earning> Next() const;                                // null: this account has nothing to request
  void Add(const Ref<Earning>& earning);
  void WriteToLocal();
  void SendNext(bool hasRefreshedLists = false);
  void OnReply(const Ref<Earning>& earning, bool isReplied, bool isRefused);
  void LogInToCheck(Earning& earning);
  void AwaitItems(float seconds);
  std::vector<Ref<Earning>> earnings;  // of all accounts, the oldest first
  Ref<Earning> shownReward;            // the run's reward that he sees and has not taken yet. Also in `earnings`
  std::string storedText;              // the text that was last written to this device
  Ref<Earning> awaitedEarning;         // the last with a reply, until its items have come or awaitSeconds is over
  float awaitSeconds = 0;              // s, left
};
