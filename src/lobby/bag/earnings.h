// Items that the player has earned: the reward of a run, or what an ad pays for. Each earning is requested until the
// lobby server has credited it or refused it for good, but it is credited only once. If the player has no room for the
// reward of a run, it waits for his next login. Rewards of runs are also stored on this device. What an ad pays for is
// lost if the client ends.
//
// A feature calls RequestItems() in place of ProtoController::SendRequest(), and tells which items it will get:
//   Earnings_Module::RequestItems({item}, E_MSG_ID_BUY_SALE_ITEM, request, this, &Shop_Module::OnBought);
//
// An earning is requested alone, while no other request could change what the player owns. Before that, this module
// notes how much of it he owns. If no reply comes, the lists of the next login decide: if he owns more, the server has
// credited the earning. If not, it is requested again, once after each login. After an earning's first lost reply, the
// client logs in again at once. Later ones wait for another login. After ten requests in a row without a reply, the
// earning is given up.
#pragma once

#include <optional>
#include <vector>

#include "core/framework/module.h"
#include "net/proto_controller.h"
#include "net/session.h"
#include "shell/events/prop_data.h"

enum class OrginType : int16_t;
struct TMsgReqBatchChangeItemNum;
struct TMsgResBatchChangeItemNum;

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
  }

  // --- the reward of a run
  // Stores what the player would get if the run ended now, in place of the reward before. If the client ends, this
  // reward is requested after the player's next login.
  void StoreRunReward(const std::vector<PropData>& items, OrginType orginType);
  void ClaimStoredReward();  // requests the stored reward, if there is one
  void DropStoredReward();   // the player has given up the run
  void ReadFromLocal();      // reads the stored rewards. Call it once, before anything is earned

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
  void Refresh();                  // after a login: requests again what the server has not credited
  void OnList() { QueueCheck(); }  // after each list of the bag or the warehouse

 private:
  struct Earning : Object {
    Earning(E_MSG_ID id, Ref<TarsStruct> request) : id(id), request(std::move(request)) {}
    virtual void SendRequest() = 0;
    bool IsOfThisAccount() const { return uin == Session::Uin; }
    bool IsRunReward() const { return id == E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM; }
    std::optional<int64_t> CountOwned() const;
    bool IsCredited() const;
    const E_MSG_ID id;
    const Ref<TarsStruct> request;
    std::vector<PropData> items;  // what the request brings
    int64_t uin = Session::Uin;   // the account that has earned it
    // CountOwned() before the last request. Empty: not requested, or its result is known.
    std::optional<int64_t> ownedBefore;
    int unansweredRequests = 0;   // in a row
    bool waitsForLogin = false;   // requested since the last login, so not again before the next one
    bool hasCausedLogin = false;  // to see a result; only once, since the server may never reply
    bool isFromDisk = false;      // earned before the client's start
    // For isFromDisk: the disk has no ownedBefore, so each start of the client requests this earning. If the disk is
    // full, it isn't requested, or the server would credit it at each start.
    bool hasNoCountOnDisk = false;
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
    void OnReply(const Request& typedRequest, const Ref<Reply>& reply) {
      const Ref<Earning> thisEarning(this);  // keeps this object, which the module may release now
      const std::optional<int> errorCode = reply ? std::optional<int>(reply->iRet) : std::nullopt;
      const bool isKept = GetModule().OnResult(thisEarning, errorCode);
      if (isKept || !reply) return callOwner(typedRequest, nullptr);
      const bool isErrorShownHere = errorCode != 0 && onRefusal == OnRefusal::ShowErrorToPlayer;
      if (!isErrorShownHere) return callOwner(typedRequest, reply);
      ProtoErrorTip::ShowTips(*errorCode);
      callOwner(typedRequest, nullptr);
      refresh();  // the server may refuse because it has credited this before
    }
    const Handler<> refresh;  // the owner's Refresh(). ProtoController also looks for a member with this name
    const OnRefusal onRefusal;
    const Handler<const Request&, const Ref<Reply>&> callOwner;
  };
  Ref<Earning> CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request);
  // The reply itself changes nothing: the server's notification brings the items.
  void OnRunReward(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&) {}
  void ClearData() override { earnings.clear(), storedReward = lastEnded = nullptr; }
  bool KeepsDataAtLogout() const override { return true; }  // the earnings of each account wait for its next login
  void Add(const Ref<Earning>& earning);
  // Each of these steps leads to the next one, and the last to the first, as long as there is an earning to request.
  void QueueRequest();  // behind what the player has pressed
  void SendNext();
  bool OnResult(const Ref<Earning>& earning, std::optional<int> errorCode);
  void QueueCheck();  // before what the player has pressed
  void Check();

  void Settle();
  bool WriteToLocal();  // false: the disk doesn't have the newest state, for example because it is full
  bool HasWork() const;
  bool MayItemsCome() const;
  std::vector<Ref<Earning>> earnings;  // of all accounts, the oldest first
  Ref<Earning> storedReward;           // of the run that is being played, or whose result is shown. Null: none
  std::string storedText;              // the rewards of runs, as SaveLocalData has them
  Ref<Earning> lastEnded;              // its items may come until notificationDeadline. Null: none
  double notificationDeadline = 0;     // s, by Time::RealNow()
  int newestTurn = 0;                  // how many were requested; see QueueRequest()
  bool hasShownRefusal = false;        // the player has read why an earning waits
};
