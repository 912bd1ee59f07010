// Items that the player has earned and the lobby server may not have credited to his account yet: the reward of a run,
// or what an ad pays for. Each is requested until the server has credited or refused it, through lost connections and
// log-outs, and it is credited only once. Rewards of runs are also stored on this device, as the system may end the
// client at any time. If the server refuses such a reward only for now, for example because the player has no room, it
// waits for his next login. So does a reward from before the client's start, if the disk is full and has no note that
// it was requested. An earning is given up after ten requests without a reply.
//
// A feature calls RequestItems() in place of ProtoController::SendRequest(), and tells which items it will get:
//   Earnings_Module::RequestItems({item}, E_MSG_ID_BUY_SALE_ITEM, request, this, &Shop_Module::OnBought);
//
// How it works: an earning is requested alone, while no other request could change the player's items. Before the
// request, this module notes how many of the items he owns. If the reply is lost, the client logs in again and gets new
// lists. If he owns more by then, the server has credited the earning. If not, it is requested once more.
#pragma once

#include <set>
#include <vector>

#include "core/framework/module.h"
#include "lobby/bag/bag_ledger.h"
#include "net/proto_controller.h"
#include "net/session.h"
#include "shell/events/prop_data.h"

struct TMsgReqBatchChangeItemNum;

class Earnings_Module : public Module<Earnings_Module> {
 public:
  template <class Request, class Owner, class Base, class Reply>
  static void RequestItems(std::vector<PropData> items, E_MSG_ID id, const Ref<Request>& request, Owner* owner,
                           void (Base::*onReply)(const Request&, const Ref<Reply>&),
                           OnRefusal onRefusal = OnRefusal::ShowErrorToPlayer) {
    const auto earning = Make<TypedEarning<Request, Reply>>(id, request, onRefusal, Handler<>(owner, &Owner::Refresh),
                                                            Handler<const Request&, const Ref<Reply>&>(owner, onReply));
    earning->items = std::move(items);
    GetModule().Add(earning);
    GetModule().SendNext();
  }

  // --- the reward of a run
  // AddRunReward() is called when a fight begins, when all heroes are dead, and when the window at the run's end opens.
  // Each time, it only stores what the player would get if the run ended now. When he takes the reward, perhaps
  // doubled, it is called with isTaken, and also requests it. Each call replaces the reward of the one before. If the
  // player takes nothing, ClaimStoredReward() requests the reward when the window closes, or when the battle's scene
  // ends. If the client ends before that, the reward is requested after the player's next login.
  void AddRunReward(const Ref<TMsgReqBatchChangeItemNum>& request, bool isTaken);
  void ClaimStoredReward();
  void DropStoredReward();  // the player has given up the run
  void ReadFromLocal();     // reads the stored rewards. Call it once, before anything is earned

  // How many earnings with exactly this request the server has not credited yet.
  int CountPending(E_MSG_ID id, const TarsStruct& request) const;
  // True while the same reward is being claimed, with an ad or without. A claim with an ad is an earning, and may still
  // wait here for the replies to other requests. Sets claim.bAdDouble.
  template <class Claim>
  static bool IsBeingClaimed(E_MSG_ID id, Claim& claim) {
    claim.bAdDouble = true;
    const bool isEarning = GetModule().CountPending(id, claim) > 0 && ProtoController::HasPendingRequests();
    return isEarning || ProtoController::IsPending(id, claim, &Claim::bAdDouble);
  }
  void Refresh();  // after a login: requests again what the server has not credited

 private:
  struct Earning : Object {
    Earning(E_MSG_ID id, Ref<TarsStruct> request) : id(id), request(std::move(request)) {}
    virtual void SendRequest() = 0;
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    std::vector<PropData> items;  // what the request brings
    int64_t uin = Session::Uin;   // the account that has earned it
    int attempts = 0;             // how many requests got no reply
    bool isPostponed = false;     // refused, twice without a reply, or the disk is full: waits for the next login
    // Earned before the client's start, and now on this device's disk without ownedBefore, as if it had never been
    // requested. So it waits while the disk is full: see WaitForDisk().
    bool isUnrequestedOnDisk = false;
    bool isFromDisk = false;  // read from this device: earned before the client's start

    // --- set before each request
    std::vector<int64_t> ownedBefore;          // how many he owned of each item. Empty: not requested since the login
    std::set<BagLedger::ItemKey> toolsBefore;  // all tools that have been in the bag so far
    std::vector<Ref<BagLedger::Change>> bagChanges;  // the items that will come into the bag

    // The client has logged in again to check this. Reset when another earning is added, unless this one is postponed.
    bool hasCausedLogin = false;
  };
  template <class Request, class Reply>
  struct TypedEarning : Earning {
    TypedEarning(E_MSG_ID id, const Ref<Request>& request, OnRefusal onRefusal, Handler<> refresh,
                 Handler<const Request&, const Ref<Reply>&> callOwner)
        : Earning(id, request), refresh(refresh), onRefusal(onRefusal), callOwner(callOwner) {}
    void SendRequest() override {
      const Ref<Request> typedRequest(static_cast<Request*>(request.Get()));
      ProtoController::SendRequest(id, typedRequest, this, &TypedEarning::OnReply, OnRefusal::CallbackHandlesError);
    }
    void OnReply(const Request& typedRequest, const Ref<Reply>& received) {
      const Ref<Earning> thisEarning(this);  // keeps this object, which the module releases below
      const Result unanswered = hasCausedLogin ? Result::Postponed : Result::Lost;
      const Result result = received ? GetModule().ReadReply(*this, received->iRet) : unanswered;
      const bool isRefused = result == Result::Refused;
      const Ref<Reply> reply = isRefused || result == Result::Credited ? received : nullptr;
      GetModule().OnResult(thisEarning, result);
      if (!isRefused || onRefusal == OnRefusal::CallbackHandlesError) return callOwner(typedRequest, reply);
      ProtoErrorTip::ShowTips(reply->iRet);
      callOwner(typedRequest, nullptr);
      refresh();  // the server may refuse because it has credited this before
    }
    const Handler<> refresh;  // the owner's Refresh(). ProtoController also looks for a member with this name
    const OnRefusal onRefusal;
    const Handler<const Request&, const Ref<Reply>&> callOwner;
  };
  // Lost: without a reply. The client logs in again to see whether the server has credited the earning. If no reply
  // comes a second time, the earning is postponed until the next login. What the player gets before that must not be
  // taken for it.
  enum class Result { Credited, Refused, Postponed, Lost };
  Result ReadReply(Earning& earning, int errorCode);
  static std::vector<int64_t> CountOwned(const Earning& earning);
  static bool IsCredited(const Earning& earning);
  static Ref<Earning> CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request);
  void ClearData() override { earnings.clear(), storedReward = awaitedEarning = nullptr; }
  bool KeepsDataAtLogout() const override { return true; }  // the earnings of each account wait for its next login
  Ref<Earning> NextToRequest() const;                       // null: this account has none
  void Add(const Ref<Earning>& earning);
  bool WriteToLocal();  // false: the disk doesn't have the newest state, for example because it is full
  void SendNext(bool hasRefreshedLists = false);
  void OnResult(const Ref<Earning>& earning, Result result);
  void WaitForDisk(Earning& earning);
  void LogInToCheck(Earning& earning);
  void AwaitParts();
  void AwaitItems(float seconds);
  void CheckPostponed();
  std::vector<Ref<Earning>> earnings;  // of all accounts, the oldest first
  Ref<Earning> storedReward;           // of the run that is being played, or whose result is shown. Null: none
  std::string storedText;              // the rewards of runs, as SaveLocalData has them
  Ref<Earning> awaitedEarning;         // has its reply, but perhaps not its items yet: see AwaitItems(). Null: none
  float awaitSeconds = 0;              // how long to wait for these items
  bool hasShownRefusal = false;        // he has read why a reward waits. Reset by a login or a new earning
};
