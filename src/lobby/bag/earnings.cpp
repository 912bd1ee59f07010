#include "lobby/bag/earnings.h"

#include <algorithm>
#include <utility>

#include "core/config/save_local_data.h"
#include "core/framework/game_updater.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/login/login_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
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

// True if the server may accept the same reward of a run later, for example when the player has more room.
static bool MayPass(int code) {
  const bool isRoomMissing = code == E_SVR_RET_BAG_ITEM_FULL || code == E_SVR_RET_GOODS_LIMIT_MAX;
  return isRoomMissing || code < 0 || Login_Module::IsTemporaryFailure(code);
}

Earnings_Module::Result Earnings_Module::ReadReply(Earning& earning, int errorCode) {
  --earning.attempts;  // SendNext() has counted the request
  if (errorCode == 0) return Result::Credited;
  // After an error of its own, the server may still credit the earning. This counts as a lost reply, but only once.
  const bool isServerFailure = IsServerFailure(errorCode);
  if (isServerFailure && !earning.hasCausedLogin) return Result::Lost;
  const bool isRunReward = earning.id == E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM;
  const bool isKept = isServerFailure || errorCode == E_SVR_RET_TOO_OFTEN || (isRunReward && MayPass(errorCode));
  if (!isKept) return Result::Refused;
  if (!std::exchange(hasShownRefusal, true)) ProtoErrorTip::ShowTips(errorCode);
  return Result::Postponed;
}

static constexpr int64_t unknownCount = -1;  // in place of the count of an item whose list is stale

// True if the list that would show this item is stale: the last request for it was refused or, for the bag, lost.
static bool IsListStale(int item) {
  if (Player_Module::IsCoin(item)) return false;
  return BackPack_Module::GetModule().GetModuleData().isStale ||
         (WareHouse_Module::GetModule().GetModuleData().isStale && BackPack_Module::IsWarehouseItem(item));
}

// True if only a stale list could show whether these items were credited. Then it is worth requesting that list again,
// although all other requests wait meanwhile. A single item with a known count is enough to see it.
static bool NeedsStaleList(const std::vector<PropData>& items) {
  const auto showsResult = [](const PropData& item) { return item.Numebr > 0 && !IsListStale(item.IiD); };
  return std::ranges::any_of(items, IsListStale, &PropData::IiD) && std::ranges::none_of(items, showsResult);
}

// Returns how many of each item the player owns: in his account, his warehouse and his bag.
std::vector<int64_t> Earnings_Module::CountOwned(const Earning& earning) {
  std::vector<int64_t> owned;
  for (const PropData& item : earning.items) {
    if (IsListStale(item.IiD)) {
      owned.push_back(unknownCount);
      continue;
    }
    if (Player_Module::IsCoin(item.IiD)) {
      owned.push_back(Player_Module::GetModule().GetCoinNumById(item.IiD));
      continue;
    }
    int64_t count = WareHouse_Module::GetModule().GetModuleData().GetItemCount(item.IiD);
    for (const PropData& stack : BackPack_Module::GetModule().GetModuleData()._Item) {
      if (stack.IiD == item.IiD) count += stack.Numebr;
    }
    owned.push_back(count);
  }
  return owned;
}

// True if the player owns more of at least one of the items. If the server has credited only a part, another request
// would bring this part twice. Tools are not counted, since the server may still list a broken one: for them, a tool
// has to be there that has never been in the bag.
bool Earnings_Module::IsCredited(const Earning& earning) {
  const auto& bag = BackPack_Module::GetModule().GetModuleData()._Item;
  const auto ownedNow = CountOwned(earning);
  for (std::size_t i = 0; i < earning.ownedBefore.size(); ++i) {
    if (ownedNow[i] == unknownCount || earning.ownedBefore[i] == unknownCount) continue;
    const int item = earning.items[i].IiD;
    const auto isNewTool = [&](const PropData& stack) {
      return stack.IiD == item && stack.UID != 0 && !earning.toolsBefore.contains({item, stack.UID});
    };
    const bool hasMore =
        BackPack_Module::IsTool(item) ? std::ranges::any_of(bag, isNewTool) : ownedNow[i] > earning.ownedBefore[i];
    if (hasMore) return true;
  }
  return false;
}

static constexpr auto IsOfThisAccount = [](const auto& earning) { return earning->uin == Login_Module::Uin; };

int Earnings_Module::CountPending(E_MSG_ID id, const TarsStruct& request) const {
  return int(std::ranges::count_if(earnings, [&](const auto& earning) {
    return IsOfThisAccount(earning) && earning->id == id && earning->request->Encoded() == request.Encoded();
  }));
}

Ref<Earnings_Module::Earning> Earnings_Module::NextToRequest() const {
  const auto next = std::ranges::find_if(
      earnings, [](const auto& earning) { return IsOfThisAccount(earning) && !earning->isPostponed; });
  return next == earnings.end() ? nullptr : *next;
}

void Earnings_Module::Add(const Ref<Earning>& earning) {
  for (const auto& earlier : earnings) earlier->hasCausedLogin &= earlier->isPostponed;  // see LogInToCheck()
  hasShownRefusal = false;
  earnings.push_back(earning);
  WriteToLocal();
}

// Requests the next earning while no other request is pending. Otherwise it would be open which request has changed
// what the player owns. hasRefreshedLists: don't request stale lists again.
void Earnings_Module::SendNext(bool hasRefreshedLists) {
  // An exclusive turn for nothing would only delay all other requests.
  if (std::ranges::none_of(earnings, IsOfThisAccount)) return;
  ProtoController::RunExclusively([=, this] {
    if (awaitedEarning) return;
    const Ref earning = NextToRequest();
    if (!earning) return;
    const bool wasRequested = !earning->ownedBefore.empty();
    if (wasRequested) return LogInToCheck(*earning);  // its reply was lost
    if (!hasRefreshedLists && NeedsStaleList(earning->items)) {
      BackPack_Module::GetModule().RefreshIfStale();
      WareHouse_Module::GetModule().RefreshIfStale();
      constexpr bool hasRefreshedNow = true;
      return SendNext(hasRefreshedNow);  // goes on when these requests have ended
    }
    earning->ownedBefore = CountOwned(*earning);
    earning->toolsBefore = BackPack_Module::GetModule().GetModuleData().ledger.ToolsSeen();
    ++earning->attempts;
    // Before the request: if the client ends now, the next one has to know that it was sent.
    const bool isNoted = WriteToLocal();
    if (earning->isUnrequestedOnDisk && !isNoted) return WaitForDisk(*earning);
    earning->bagChanges = BackPack_Module::GetModule().ExpectItems(earning->items);
    earning->SendRequest();
  });
}

// The disk has this reward as one that was never requested, and the client can't change that now. If the reward were
// requested, each start of the client would request it again. So it waits for the next login.
void Earnings_Module::WaitForDisk(Earning& earning) {
  earning.isPostponed = true;
  // Takes back what SendNext() has noted.
  earning.ownedBefore.clear();
  --earning.attempts;
  WriteToLocal();
  SendNext();
}

// The login brings new lists, and Refresh() compares them. Some servers never reply to the request of an earning, so it
// causes no second login until another earning is added. Without a connection, the next login comes by itself.
void Earnings_Module::LogInToCheck(Earning& earning) {
  if (!NetWorkMgr::IsConnected() || earning.hasCausedLogin) return;
  earning.hasCausedLogin = true;
  Login_Module::GetModule().SendEnterGameReqRelogin();
}

void Earnings_Module::OnResult(const Ref<Earning>& earning, Result result) {
  const bool isSettled = result == Result::Credited || result == Result::Refused || IsCredited(*earning);
  if (isSettled)
    std::erase(earnings, earning);
  else if (result == Result::Lost)
    LogInToCheck(*earning);  // before anything else is requested
  earning->isPostponed = result == Result::Postponed;
  WriteToLocal();
  BackPack_Module::GetModule().EndExpecting(std::exchange(earning->bagChanges, {}), result == Result::Credited);
  if (result == Result::Lost) return SendNext();
  awaitedEarning = earning;
  awaitSeconds = 1;
  constexpr bool alsoDuringPauses = true;
  CGameUpdater::AddToUpdater({this, &Earnings_Module::AwaitItems}, alsoDuringPauses);
  if (earning->isPostponed) AwaitParts();
}

// The server has refused an earning for now, but a part of it may still come. Until then, this turn queues itself
// again, and the player's requests wait behind it: they could bring the same items.
void Earnings_Module::AwaitParts() {
  ProtoController::RunExclusivelyNext([this] {
    if (awaitedEarning)
      AwaitParts();
    else
      CheckPostponed();
  });
}

// The notification about the new items may come after the reply. If the next earning were requested before, these items
// would be taken for its own. Also waits after a refusal, since the server may have credited a part. Called in each
// rendered frame.
void Earnings_Module::AwaitItems(float seconds) {
  awaitSeconds -= seconds;
  const bool isWaiting =
      awaitedEarning && !IsCredited(*awaitedEarning) && awaitSeconds > 0 && NetWorkMgr::IsConnected();
  if (isWaiting) return;
  CGameUpdater::RemoveFromUpdater({this, &Earnings_Module::AwaitItems});
  awaitedEarning = nullptr;
  SendNext();
}

// The server has refused these earnings for now, mostly for lack of room. But it may have credited a part of them. Its
// notification may wait behind the lists of the town, so this is called when all messages have been handled.
// - A part has come: the earning ends. Otherwise the player would get this part again after each login.
// - Nothing has come: the earning is requested again after the next login. Items that the player gets until then don't
//   belong to it, so ownedBefore is cleared.
// - The connection was lost before this call: ownedBefore stays, and Refresh() compares it with the next login's lists.
void Earnings_Module::CheckPostponed() {
  const auto isPostponed = [](const auto& earning) { return IsOfThisAccount(earning) && earning->isPostponed; };
  std::erase_if(earnings, [=](const auto& earning) { return isPostponed(earning) && IsCredited(*earning); });
  for (const auto& earning : earnings) {
    if (isPostponed(earning)) earning->ownedBefore.clear();
  }
  WriteToLocal();
}

// The server may close each connection at a certain request. So there is a limit, or the player couldn't play.
static constexpr int maxAttempts = 10;

void Earnings_Module::Refresh() {
  hasShownRefusal = false;
  for (const auto& earning : earnings) {
    if (IsOfThisAccount(earning)) earning->isPostponed = false;
  }
  if (!NextToRequest()) return;
  // Before what the player has pressed since the connection was lost.
  ProtoController::RunExclusivelyNext([this] {
    // A busy server has refused the list that would show whether a requested earning was credited. It will come later.
    const auto isInDoubt = [](const auto& earning) {
      return IsOfThisAccount(earning) && !earning->ownedBefore.empty() && NeedsStaleList(earning->items);
    };
    constexpr double pause = 15;  // s
    if (std::ranges::any_of(earnings, isInDoubt)) {
      CGameBoot::Instance()->Run(After(pause, [this] { Refresh(); }));
      return;
    }
    std::erase_if(earnings, [](const auto& earning) {
      return IsOfThisAccount(earning) && (IsCredited(*earning) || earning->attempts >= maxAttempts);
    });
    for (const auto& earning : earnings) {
      if (IsOfThisAccount(earning)) earning->ownedBefore.clear();  // it may be requested again
    }
    // The server may never reply to an earning that has caused a login, so the others come first.
    std::stable_partition(earnings.begin(), earnings.end(),
                          [](const auto& earning) { return !earning->hasCausedLogin; });
    WriteToLocal();
    SendNext();
  });
}

// --- the rewards of runs

Ref<Earnings_Module::Earning> Earnings_Module::CreateRunReward(const Ref<TMsgReqBatchChangeItemNum>& request) {
  BackPack_Module* const bag = &BackPack_Module::GetModule();
  const Ref<Earning> reward = Make<TypedEarning<TMsgReqBatchChangeItemNum, TMsgResBatchChangeItemNum>>(
      E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM, request, OnRefusal::ShowErrorToPlayer,
      Handler<>(bag, &BackPack_Module::Refresh), Handler(bag, &BackPack_Module::OnEarned));
  for (const auto& item : request->vecChangeItem)
    reward->items.push_back({.Numebr = item->iItemCount, .IiD = item->iItemID, .UID = item->lUniqID});
  return reward;
}

void Earnings_Module::AddRunReward(const Ref<TMsgReqBatchChangeItemNum>& request, bool isTaken) {
  storedReward = CreateRunReward(request);
  if (isTaken) {
    Add(std::exchange(storedReward, nullptr));
    SendNext();
  } else {
    WriteToLocal();
  }
}

// The window and the battle also end when the player is logged out. So the request waits for the next frame: by then no
// player is logged in, and the reward waits for this account's next login.
void Earnings_Module::ClaimStoredReward() {
  if (!storedReward) return;  // the player has taken it himself, or has given up
  Add(std::exchange(storedReward, nullptr));
  CGameBoot::AddTaskInMainThread([this] { SendNext(); });
}

void Earnings_Module::DropStoredReward() {
  storedReward = nullptr;
  WriteToLocal();
}

static constexpr const char* storageKey = "run_rewards";

// Writes a list with an entry for each reward, such as
//   {"uin":77,"request":"…","asked":1,"had":[3,0],"tools":[[30301,9]]}
// "request" is the record in base 64, "asked" the attempts, "had" is ownedBefore, and "tools" has ids and unique
// numbers.
bool Earnings_Module::WriteToLocal() {
  Json::List list;
  auto all = earnings;
  if (storedReward) all.push_back(storedReward);
  for (const auto& earning : all) {
    // Only rewards of runs are stored, and none that was earned without a login.
    if (earning->id != E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM || earning->uin == 0) continue;
    Json::List tools;
    for (const auto& [item, number] : earning->toolsBefore) tools.push_back(Json::List{item, number});
    list.push_back(Json::Members{{"uin", earning->uin},
                                 {"request", ToBase64(earning->request->Encoded())},
                                 {"asked", earning->attempts},
                                 {"had", Json::List(earning->ownedBefore.begin(), earning->ownedBefore.end())},
                                 {"tools", std::move(tools)}});
  }
  const std::string text = list.empty() ? "" : Json(std::move(list)).ToString();
  if (std::exchange(storedText, text) != text) SaveLocalData::SetString(storageKey, text);
  const bool isSaved = SaveLocalData::Save();  // also without a change, since the last attempt may have failed
  for (const auto& earning : earnings) {
    if (isSaved && earning->isFromDisk) earning->isUnrequestedOnDisk = earning->ownedBefore.empty();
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
      reward->attempts = int(entry["asked"].Long());
      for (const Json& count : entry["had"].Items()) reward->ownedBefore.push_back(count.Long());
      reward->isFromDisk = true;
      reward->isUnrequestedOnDisk = reward->ownedBefore.empty();
      for (const Json& tool : entry["tools"].Items()) {
        if (tool.Items().size() == 2) reward->toolsBefore.insert({int(tool.Items()[0].Long()), tool.Items()[1].Long()});
      }
      if (reward->items.empty() || reward->ownedBefore.size() > reward->items.size())
        Diagnostic::Error("Earnings_Module: a reward of {0} is damaged", reward->uin);
      else
        earnings.push_back(reward);
    }
  } catch (const Failure& failure) { Diagnostic::Error("Earnings_Module: {0}", failure.what()); }
}
