// Items that the player has earned: the reward of a run, or what an ad pays for. Each earning is requested until the
// lobby server has credited it or refused it for good, but it is credited only once. Rewards of runs are also stored on
// this device. What an ad pays for is lost if the client ends.
//
// A feature calls RequestItems() in place of ProtoController::SendRequest(), and tells which items it will get:
//   Earnings_Module::RequestItems({item}, E_MSG_ID_BUY_SALE_ITEM, request, this, &Shop_Module::OnBought);
//
// An earning is requested alone, while no other request could change what the player owns. Before that, this module
// notes how much of it he owns. If the server neither accepts the request nor refuses it for good, it may have credited
// the earning all the same, or a part of it. So the earning is in doubt until this module has compared what he owns
// now. If he owns more, the earning ends. If not, it is requested again, but only once after each entry into the game:
// a login, or his return after a lost connection.
//
// If an earning gets no reply, or only an error of the server itself, the client enters the game again at once, since
// this brings new lists. It does so only once for each earning. In other cases, it compares with the lists that it has
// by then, and after a lost connection with those of the next entry. After ten requests in a row without a reply, the
// earning is given up.
#pragma once

#include <functional>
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
    GetModule().Add(Make<Earning>(std::move(items), id, request, onRefusal, Handler<>(owner, &Owner::Refresh),
                                  Handler(owner, onReply)));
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
  // True while an earning with this request waits for its turn, or while its result isn't known. False if it only
  // waits for the player's next entry.
  bool IsBeingRequested(E_MSG_ID id, const TarsStruct& request) const;
  // True while the same reward is being claimed, with an ad or without. A claim with an ad is an earning, so it may
  // still wait here. Sets claim.bAdDouble to true.
  template <class Claim>
  static bool IsBeingClaimed(E_MSG_ID id, Claim& claim) {
    claim.bAdDouble = true;
    return GetModule().IsBeingRequested(id, claim) || ProtoController::IsPending(id, claim, &Claim::bAdDouble);
  }
  void Refresh();                 // after each entry: requests again what the server has not credited
  void OnList() { QueueStep(); }  // after each list of the bag or the warehouse

 private:
  enum class Result {
    Credited,
    Unknown,        // the server may have credited the earning
    RefusedForNow,  // it may be accepted after the next entry
    RefusedForGood
  };

  struct Earning : Object {
    template <class Request, class Reply>
    Earning(std::vector<PropData> items, E_MSG_ID id, const Ref<Request>& typedRequest, OnRefusal onRefusal,
            Handler<> refresh, Handler<const Request&, const Ref<Reply>&> onReply)
        : items(std::move(items)), id(id), request(typedRequest), onRefusal(onRefusal), refresh(refresh) {
      sendRequest = [=, this] {
        ProtoController::SendRequest(id, typedRequest, this, &Earning::OnReply<Request, Reply>,
                                     OnRefusal::CallbackHandlesError);
      };
      callOwner = [=](const Ref<TarsStruct>& reply) {
        onReply(*typedRequest, Ref<Reply>(static_cast<Reply*>(reply.Get())));
      };
    }
    template <class Request, class Reply>
    void OnReply(const Request&, const Ref<Reply>& reply) {
      GetModule().OnReply(Ref<Earning>(this), reply, reply ? std::optional<int>(reply->iRet) : std::nullopt);
    }
    void TellOwner(const Ref<TarsStruct>& reply, std::optional<int> errorCode) const;

    bool IsOfThisAccount() const { return uin == Session::Uin; }
    bool HasRequest(E_MSG_ID otherId, const TarsStruct& other) const {
      return id == otherId && request->Encoded() == other.Encoded();
    }
    bool IsRunReward() const { return id == E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM; }
    bool IsInDoubt() const { return ownedBefore.has_value(); }
    std::optional<int64_t> CountOwned() const;
    bool PlayerOwnsMore() const;
    Result ResultOf(std::optional<int> errorCode) const;

    // --- what was earned
    const std::vector<PropData> items;  // what the request brings
    int64_t uin = Session::Uin;         // the account that has earned it
    const E_MSG_ID id;
    const Ref<TarsStruct> request;

    // --- the feature that gets the reply
    const OnRefusal onRefusal;
    const Handler<> refresh;  // its Refresh(). ProtoController finds this member by its name
    std::function<void()> sendRequest;
    std::function<void(const Ref<TarsStruct>& reply)> callOwner;

    // --- the requests so far
    std::optional<int64_t> ownedBefore;  // CountOwned() before the last request. Empty: not in doubt
    int unansweredRequests = 0;          // in a row
    bool waitsForEntry = false;          // requested since the last entry, so not again before the next one
    bool hasCausedEntry = false;         // to see a result; only once, since the server may never reply
    bool isFromDisk = false;             // earned before the client's start
    bool isCountOnDisk = false;          // the disk has an ownedBefore, perhaps an older one
  };

  void ClearData() override { earnings.clear(), storedReward = lastRequested = nullptr; }
  bool KeepsDataAtLogout() const override { return true; }  // the earnings of each account wait for its next login

  void Add(const Ref<Earning>& earning);
  void OnReply(const Ref<Earning>& earning, const Ref<TarsStruct>& reply, std::optional<int> errorCode);
  void QueueStep();  // call it after each change. It queues one of the next two, if needed
  void EndDoubt(const Ref<Earning>& earning);
  void RequestNext(const Ref<Earning>& earning);
  bool NoteRequest(Earning& earning);
  Ref<Earning> FindInDoubt() const;
  Ref<Earning> FindNext() const;
  bool MayItemsCome() const;

  Ref<Earning> CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request);
  // The reply itself changes nothing: the server's notification brings the items.
  void OnRunReward(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&) {}
  void WriteToLocal();

  std::vector<Ref<Earning>> earnings;  // of all accounts, the oldest first
  Ref<Earning> storedReward;           // of the run that is being played, or whose result is shown. Null: none
  Ref<Earning> lastRequested;          // null: none
  double notificationDeadline = 0;     // s, by Time::RealNow(): until then, the items of lastRequested may come
  int newestStep = 0;                  // counts the calls of QueueStep()
  bool hasShownRefusal = false;        // the player has read why an earning waits
};
