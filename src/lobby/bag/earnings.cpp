#include "lobby/bag/earnings.h"

#include <algorithm>
#include <utility>

#include "core/config/save_local_data.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/login/login_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/engine/engine.h"
#include "platform/formats/digest.h"
#include "platform/formats/json.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "shell/app/game_boot.h"

// True for an error of the server itself, not of the request.
static bool IsServerFailure(int code) {
  constexpr int codes[] = {E_SVR_RET_DCACHE_SYS_ERROR, E_SVR_RET_GETUSERDATA_FAILED, E_SVR_RET_LOGIN_OVERLOAD,
                           E_SVR_RET_GET_CFG_FAIL,     E_SVR_RET_STOP_SERVICE,       E_SVR_RET_ZONE_MATTAIN};
  return Login_Module::IsSessionError(code) || std::ranges::find(codes, code) != std::end(codes);
}

// Returns how much the player owns of what this earning brings: the balance if it brings a currency, otherwise the
// number of its items in his bag and his warehouse. Empty: the list that would show these items hasn't come yet.
std::optional<int64_t> Earnings_Module::Earning::CountOwned() const {
  for (const PropData& item : items) {
    const bool isCurrency = item.Numebr > 0 && Player_Module::IsCoin(item.IiD);  // a reward may have 0 beans
    if (isCurrency) return Player_Module::GetModule().GetCoinNumById(item.IiD);
  }
  const auto& bag = BackPack_Module::GetModule().GetModuleData();
  const auto& warehouse = WareHouse_Module::GetModule().GetModuleData();
  int64_t count = 0;
  for (const PropData& item : items) {
    if (bag.isStale || (warehouse.isStale && BackPack_Module::IsWarehouseItem(item.IiD))) return {};
    count += bag.CountItems({.IiD = item.IiD}) + warehouse.GetItemCount(item.IiD);
  }
  return count;
}

// True if the player owns more than before the last request, also if only a part has come. Another request would bring
// this part twice.
bool Earnings_Module::Earning::PlayerOwnsMore() const { return IsInDoubt() && CountOwned() > ownedBefore; }

// Tells what a reply means. errorCode: empty if none came.
Earnings_Module::Result Earnings_Module::Earning::ResultOf(std::optional<int> errorCode) const {
  if (errorCode == 0 || PlayerOwnsMore()) return Result::Credited;
  if (!errorCode || IsServerFailure(*errorCode)) return Result::Unknown;
  // The server has refused it, for example because the player has no room for the reward of a run.
  const bool isRoomMissing = errorCode == E_SVR_RET_BAG_ITEM_FULL || errorCode == E_SVR_RET_GOODS_LIMIT_MAX;
  const bool isUnknownError = *errorCode < 0;  // E_SVR_RET has none below 0
  const bool mayPass = isRoomMissing || isUnknownError || Login_Module::IsTemporaryFailure(*errorCode);
  const bool isForNow = IsRunReward() ? mayPass : errorCode == E_SVR_RET_TOO_OFTEN;
  return isForNow ? Result::RefusedForNow : Result::RefusedForGood;
}

// Passes on the result. If the feature doesn't handle errors, the player reads the error here, and the feature gets no
// reply. reply: null if none came, or if the earning may be requested again.
void Earnings_Module::Earning::TellOwner(const Ref<TarsStruct>& reply, std::optional<int> errorCode) const {
  const bool isErrorShownHere = reply && errorCode != 0 && onRefusal == OnRefusal::ShowErrorToPlayer;
  if (!isErrorShownHere) return callOwner(reply);
  ProtoErrorTip::ShowTips(*errorCode);
  callOwner(nullptr);
  refresh();  // the server may refuse because it has credited this before
}

int Earnings_Module::CountPending(E_MSG_ID id, const TarsStruct& request) const {
  return int(std::ranges::count_if(
      earnings, [&](const auto& earning) { return earning->IsOfThisAccount() && earning->HasRequest(id, request); }));
}

bool Earnings_Module::IsBeingRequested(E_MSG_ID id, const TarsStruct& request) const {
  return std::ranges::any_of(earnings, [&](const auto& earning) {
    const bool isWaitingForTurn = !earning->waitsForEntry;
    return earning->IsOfThisAccount() && earning->HasRequest(id, request) && (isWaitingForTurn || earning->IsInDoubt());
  });
}

// --- changes: each of them leads to QueueStep()

void Earnings_Module::Add(const Ref<Earning>& earning) {
  hasShownRefusal = false;
  earnings.push_back(earning);
  WriteToLocal();
  QueueStep();
}

void Earnings_Module::Refresh() {
  hasShownRefusal = false;
  for (const auto& earning : earnings) earning->waitsForEntry = false;
  QueueStep();
}

// errorCode: of the reply. Empty: none came.
void Earnings_Module::OnReply(const Ref<Earning>& earning, const Ref<TarsStruct>& reply, std::optional<int> errorCode) {
  const Result result = earning->ResultOf(errorCode);
  const bool hasEnded = result == Result::Credited || result == Result::RefusedForGood;
  if (hasEnded) std::erase(earnings, earning);
  if (errorCode) earning->unansweredRequests = 0;

  // An entry brings the lists that show the result, and the next step waits for them. After a lost connection, the
  // entry comes by itself.
  const bool needsEntry = result == Result::Unknown && !earning->hasCausedEntry && NetWorkMgr::IsConnected();
  if (needsEntry) {
    earning->hasCausedEntry = true;
    Login_Module::GetModule().SendEnterGameReqRelogin();
  } else if (!hasEnded && errorCode && !hasShownRefusal) {
    hasShownRefusal = true;
    ProtoErrorTip::ShowTips(*errorCode);
  }

  constexpr double longestDelay = 1;  // s, of the notification about new items. After a refusal for good, none comes
  lastRequested = earning;
  notificationDeadline = result == Result::RefusedForGood ? 0 : Time::RealNow() + longestDelay;
  WriteToLocal();
  QueueStep();  // before the feature's callback, which may throw
  earning->TellOwner(hasEnded ? reply : nullptr, errorCode);
}

// --- steps

// Queues what has to happen next.
void Earnings_Module::QueueStep() {
  const int thisStep = ++newestStep;  // older ones that are still queued do nothing any more
  const auto ifNewest = [=, this](auto step) {
    return [=, this] {
      if (thisStep == newestStep) step();
    };
  };
  const Ref inDoubt = FindInDoubt(), next = FindNext();
  const bool hasWork = inDoubt || next;
  if (!hasWork) return;  // a turn for nothing would only delay all other requests
  // Without a connection, only the next entry brings the lists that show the result. Then another step is queued.
  if (inDoubt && !NetWorkMgr::IsConnected()) return;

  // What the player has pressed could bring the same items, so the first two steps go before it. But the request goes
  // behind it, or a button would wait for all earnings.
  if (MayItemsCome())
    ProtoController::RunExclusivelyNext(ifNewest([this] { QueueStep(); }));  // looks again in a later frame
  else if (inDoubt)
    ProtoController::RunExclusivelyNext(ifNewest([=, this] { EndDoubt(inDoubt); }));
  else
    ProtoController::RunExclusively(ifNewest([=, this] { RequestNext(next); }));
}

// Returns this account's earning in doubt, or null. No other one is requested meanwhile, since it could bring the same
// items. So there is one at most, but an older version may have stored several.
Ref<Earnings_Module::Earning> Earnings_Module::FindInDoubt() const {
  const auto found = std::ranges::find_if(
      earnings, [](const auto& earning) { return earning->IsOfThisAccount() && earning->IsInDoubt(); });
  return found == earnings.end() ? nullptr : *found;
}

// Returns the earning to request next. Null: there is none, or only some whose lists are missing.
Ref<Earnings_Module::Earning> Earnings_Module::FindNext() const {
  Ref<Earning> next;
  for (const auto& earning : earnings) {
    const bool canBeRequested = earning->IsOfThisAccount() && !earning->waitsForEntry && earning->CountOwned();
    // The server may never reply to some earnings, so the others come first.
    const bool isFirst = !next || earning->unansweredRequests < next->unansweredRequests;
    if (canBeRequested && isFirst) next = earning;
  }
  return next;
}

// True while the items of the last request may still come, since their notification may follow the reply. They must not
// be taken for those of the next earning.
bool Earnings_Module::MayItemsCome() const {
  return lastRequested && !lastRequested->PlayerOwnsMore() && Time::RealNow() < notificationDeadline;
}

// Removes the earning if the server has credited it. If not, it can be requested again.
void Earnings_Module::EndDoubt(const Ref<Earning>& earning) {
  if (!earning->CountOwned()) return;  // its list is missing. The next one queues another step
  // The server may close each connection at a certain request. So there is a limit, or the player couldn't play.
  constexpr int maxUnansweredRequests = 10;
  const bool isGivenUp = earning->unansweredRequests >= maxUnansweredRequests;
  if (earning->PlayerOwnsMore() || isGivenUp)
    std::erase(earnings, earning);
  else
    earning->ownedBefore.reset();  // what the player gets from now on is something else
  WriteToLocal();
  QueueStep();
}

void Earnings_Module::RequestNext(const Ref<Earning>& earning) {
  if (!earning->CountOwned()) return QueueStep();  // its list is missing now, so another earning may be next
  earning->waitsForEntry = true;
  if (NoteRequest(*earning)) return earning->sendRequest();
  QueueStep();
}

// Notes what the player owns before a request, also on the disk: if the client ends now, its next start has to compare,
// too. Returns false if the earning has to wait because the disk is full. Otherwise, each start would request it again.
// A new reward doesn't wait: the player has just taken it.
bool Earnings_Module::NoteRequest(Earning& earning) {
  earning.ownedBefore = earning.CountOwned();
  ++earning.unansweredRequests;
  WriteToLocal();
  if (!earning.isFromDisk || earning.isCountOnDisk) return true;
  earning.ownedBefore.reset();
  --earning.unansweredRequests;
  WriteToLocal();
  return false;
}

// --- the rewards of runs

void Earnings_Module::StoreRunReward(const std::vector<PropData>& items, OrginType orginType) {
  const auto request = Make<TMsgReqBatchChangeItemNum>();
  for (const PropData& item : items) {
    request->vecChangeItem.push_back(BackPack_Module::ToRequest(item));
    request->vecChangeItem.back()->shFlag = int16_t(orginType);
  }
  storedReward = CreateRunReward(request);
  WriteToLocal();
}

Ref<Earnings_Module::Earning> Earnings_Module::CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request) {
  std::vector<PropData> items;
  for (const auto& item : request->vecChangeItem)
    items.push_back({.Numebr = item->iItemCount, .IiD = item->iItemID, .UID = item->lUniqID});
  return Make<Earning>(std::move(items), E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM, request,
                       OnRefusal::ShowErrorToPlayer,
                       Handler<>(&BackPack_Module::GetModule(), &BackPack_Module::Refresh),
                       Handler(this, &Earnings_Module::OnRunReward));
}

void Earnings_Module::ClaimStoredReward() {
  if (storedReward) Add(std::exchange(storedReward, nullptr));
}

void Earnings_Module::DropStoredReward() {
  storedReward = nullptr;
  WriteToLocal();
}

static constexpr const char* storageKey = "run_rewards";

// Writes a list with an object for each reward, such as
//   {"uin":77,"request":"…","asked":1,"had":[3]}
// "request" is the record in base 64, "asked" is unansweredRequests, and "had" has ownedBefore, if there is one.
void Earnings_Module::WriteToLocal() {
  Json::List list;
  auto all = earnings;
  if (storedReward) all.push_back(storedReward);
  for (const auto& earning : all) {
    // Only rewards of runs are stored, and none that was earned without a login.
    if (!earning->IsRunReward() || earning->uin == 0) continue;
    Json::List ownedBefore;
    if (earning->IsInDoubt()) ownedBefore.push_back(*earning->ownedBefore);
    list.push_back(Json::Members{{"uin", earning->uin},
                                 {"request", ToBase64(earning->request->Encoded())},
                                 {"asked", earning->unansweredRequests},
                                 {"had", std::move(ownedBefore)}});
  }
  const std::string text = list.empty() ? "" : Json(std::move(list)).ToString();
  if (SaveLocalData::GetString(storageKey, "") != text) SaveLocalData::SetString(storageKey, text);
  const bool isSaved = SaveLocalData::Save();  // also without a change, since the last attempt may have failed
  for (const auto& earning : earnings) {
    if (isSaved) earning->isCountOnDisk = earning->IsInDoubt();
  }
}

void Earnings_Module::ReadFromLocal() {
  const std::string storedText = SaveLocalData::GetString(storageKey, "");
  if (storedText.empty()) return;
  try {
    const Json list = Json::Parse(storedText);
    for (const Json& entry : list.Items()) {
      const auto request = Make<TMsgReqBatchChangeItemNum>();
      request->ReadFrom(FromBase64(entry["request"].Text()).value_or(""));
      const auto reward = CreateRunReward(request);
      reward->uin = entry["uin"].Long();
      reward->unansweredRequests = int(entry["asked"].Long());
      // Older versions wrote a number for each item. If there are several, the reward is requested again.
      const auto& ownedBefore = entry["had"].Items();
      if (ownedBefore.size() == 1) reward->ownedBefore = ownedBefore[0].Long();
      reward->isFromDisk = true;
      reward->isCountOnDisk = reward->IsInDoubt();
      if (reward->items.empty())
        Diagnostic::Error("Earnings_Module: a reward of {0} is damaged", reward->uin);
      else
        earnings.push_back(reward);
    }
  } catch (const Failure& failure) { Diagnostic::Error("Earnings_Module: {0}", failure.what()); }
}
