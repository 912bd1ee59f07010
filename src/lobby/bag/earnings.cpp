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

// True if a refused earning is requested again after the next login, for example because the player has no room for the
// reward of a run.
static bool IsRepeatedAfterLogin(int code, bool isRunReward) {
  if (code == E_SVR_RET_TOO_OFTEN) return true;
  const bool isRoomMissing = code == E_SVR_RET_BAG_ITEM_FULL || code == E_SVR_RET_GOODS_LIMIT_MAX;
  return isRunReward && (isRoomMissing || code < 0 || Login_Module::IsTemporaryFailure(code));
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
bool Earnings_Module::Earning::IsCredited() const { return ownedBefore && CountOwned() > ownedBefore; }

int Earnings_Module::CountPending(E_MSG_ID id, const TarsStruct& request) const {
  return int(std::ranges::count_if(earnings, [&](const auto& earning) {
    return earning->IsOfThisAccount() && earning->id == id && earning->request->Encoded() == request.Encoded();
  }));
}

void Earnings_Module::Add(const Ref<Earning>& earning) {
  hasShownRefusal = false;
  earnings.push_back(earning);
  WriteToLocal();
  QueueRequest();
}

void Earnings_Module::Refresh() {
  hasShownRefusal = false;
  lastEnded = nullptr;  // the new lists have its items
  for (const auto& earning : earnings) {
    if (earning->IsOfThisAccount()) earning->waitsForLogin = false;
  }
  QueueCheck();
}

// Queues a check before all that the player has pressed, since that could bring the same items.
void Earnings_Module::QueueCheck() {
  if (HasWork()) ProtoController::RunExclusivelyNext([this] { Check(); });
}

// True if there is an earning to check or to request. A turn for nothing would only delay all other requests.
bool Earnings_Module::HasWork() const {
  return std::ranges::any_of(earnings, [](const auto& earning) {
    return earning->IsOfThisAccount() && (earning->ownedBefore || !earning->waitsForLogin);
  });
}

// The notification about new items may come after the reply. They must not be taken for those of the next earning.
bool Earnings_Module::MayItemsCome() const {
  return lastEnded && !lastEnded->IsCredited() && Time::RealNow() < notificationDeadline;
}

void Earnings_Module::Check() {
  if (MayItemsCome()) return QueueCheck();
  Settle();
  QueueRequest();
}

// Requests the next earning behind what the player has pressed. Only the newest turn counts: if the server is silent,
// each request blocks all others for 75 s, so there must not be several in a row.
void Earnings_Module::QueueRequest() {
  ProtoController::RunExclusively([this, turn = ++newestTurn] {
    if (turn == newestTurn) SendNext();
  });
}

// The server may close each connection at a certain request. So there is a limit, or the player couldn't play.
static constexpr int maxUnansweredRequests = 10;

// Removes the earnings that the newest lists show as credited, and those that never get a reply. For the others,
// ownedBefore is cleared: they weren't credited, so what the player gets from now on is something else.
void Earnings_Module::Settle() {
  std::erase_if(earnings, [](const auto& earning) {
    const bool isResultKnown = earning->IsOfThisAccount() && earning->CountOwned();
    return isResultKnown && (earning->IsCredited() || earning->unansweredRequests >= maxUnansweredRequests);
  });
  for (const auto& earning : earnings) {
    if (earning->IsOfThisAccount() && earning->CountOwned()) earning->ownedBefore.reset();
  }
  WriteToLocal();
}

void Earnings_Module::SendNext() {
  if (MayItemsCome()) return QueueCheck();
  // After Check(), an earning is only in doubt if its list is missing. Until it comes, another earning could bring the
  // same items.
  const bool isAnyInDoubt = std::ranges::any_of(
      earnings, [](const auto& earning) { return earning->IsOfThisAccount() && earning->ownedBefore; });
  if (isAnyInDoubt) return;

  std::vector<Ref<Earning>> waiting;
  std::ranges::copy_if(earnings, std::back_inserter(waiting), [](const auto& earning) {
    return earning->IsOfThisAccount() && !earning->waitsForLogin && earning->CountOwned();
  });
  // The server may never reply to some earnings, so the others come first.
  const auto next = std::ranges::min_element(waiting, {}, &Earning::unansweredRequests);
  if (next == waiting.end()) return;
  Earning& earning = **next;
  earning.waitsForLogin = true;
  earning.ownedBefore = earning.CountOwned();
  ++earning.unansweredRequests;
  // Before the request: if the client ends now, the next one has to know that it was sent.
  const bool isNoted = WriteToLocal();
  const bool wouldRepeatAtEachStart = !isNoted && earning.hasNoCountOnDisk;
  if (!wouldRepeatAtEachStart) return earning.SendRequest();
  // It waits for the next login.
  earning.ownedBefore.reset();
  --earning.unansweredRequests;
  WriteToLocal();  // another part of the client may save as soon as the disk has room
  QueueRequest();
}

// errorCode: of the reply. Empty: none came. Returns true if the earning is kept, to be requested after the next login.
bool Earnings_Module::OnResult(const Ref<Earning>& earning, std::optional<int> errorCode) {
  if (errorCode) earning->unansweredRequests = 0;
  const bool isCredited = errorCode == 0 || earning->IsCredited();

  // The server may have credited the earning, and a login brings the lists that show it. After a lost connection, this
  // login comes by itself.
  const bool isInDoubt = !isCredited && (!errorCode || IsServerFailure(*errorCode));
  if (isInDoubt && !NetWorkMgr::IsConnected()) return true;
  if (isInDoubt && !earning->hasCausedLogin) {
    earning->hasCausedLogin = true;
    Login_Module::GetModule().SendEnterGameReqRelogin();
    return true;
  }

  const bool isKept = isInDoubt || (!isCredited && IsRepeatedAfterLogin(*errorCode, earning->IsRunReward()));
  if (!isKept) std::erase(earnings, earning);
  if (isKept && errorCode && !hasShownRefusal) {
    hasShownRefusal = true;
    ProtoErrorTip::ShowTips(*errorCode);
  }
  const bool isRefusedForGood = !isKept && !isCredited;
  lastEnded = isRefusedForGood ? nullptr : earning;
  notificationDeadline = Time::RealNow() + 1;
  WriteToLocal();
  QueueCheck();
  return isKept;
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
  const Ref<Earning> reward = Make<TypedEarning<TMsgReqBatchChangeItemNum, TMsgResBatchChangeItemNum>>(
      E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM, request, OnRefusal::ShowErrorToPlayer,
      Handler<>(&BackPack_Module::GetModule(), &BackPack_Module::Refresh),
      Handler(this, &Earnings_Module::OnRunReward));
  for (const auto& item : request->vecChangeItem)
    reward->items.push_back({.Numebr = item->iItemCount, .IiD = item->iItemID, .UID = item->lUniqID});
  return reward;
}

void Earnings_Module::ClaimStoredReward() {
  if (storedReward) Add(std::exchange(storedReward, nullptr));
}

void Earnings_Module::DropStoredReward() {
  storedReward = nullptr;
  WriteToLocal();
}

static constexpr const char* storageKey = "run_rewards";

// Writes a list with an entry for each reward, such as
//   {"uin":77,"request":"…","asked":1,"had":[3]}
// "request" is the record in base 64, "asked" is unansweredRequests, and "had" has ownedBefore, if there is one.
bool Earnings_Module::WriteToLocal() {
  Json::List list;
  auto all = earnings;
  if (storedReward) all.push_back(storedReward);
  for (const auto& earning : all) {
    // Only rewards of runs are stored, and none that was earned without a login.
    if (!earning->IsRunReward() || earning->uin == 0) continue;
    Json::List ownedBefore;
    if (earning->ownedBefore) ownedBefore.push_back(*earning->ownedBefore);
    list.push_back(Json::Members{{"uin", earning->uin},
                                 {"request", ToBase64(earning->request->Encoded())},
                                 {"asked", earning->unansweredRequests},
                                 {"had", std::move(ownedBefore)}});
  }
  const std::string text = list.empty() ? "" : Json(std::move(list)).ToString();
  if (std::exchange(storedText, text) != text) SaveLocalData::SetString(storageKey, text);
  const bool isSaved = SaveLocalData::Save();  // also without a change, since the last attempt may have failed
  for (const auto& earning : earnings) {
    if (isSaved && earning->isFromDisk) earning->hasNoCountOnDisk = !earning->ownedBefore;
  }
  return isSaved;
}

void Earnings_Module::ReadFromLocal() {
  storedText = SaveLocalData::GetString(storageKey, "");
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
      reward->hasNoCountOnDisk = !reward->ownedBefore;
      if (reward->items.empty())
        Diagnostic::Error("Earnings_Module: a reward of {0} is damaged", reward->uin);
      else
        earnings.push_back(reward);
    }
  } catch (const Failure& failure) { Diagnostic::Error("Earnings_Module: {0}", failure.what()); }
}
