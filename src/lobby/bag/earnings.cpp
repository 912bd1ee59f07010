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

// It speaks of the server, which may count it later.
bool Earnings_Module::IsServersTrouble(int code) {
  constexpr int codes[] = {E_SVR_RET_DCACHE_SYS_ERROR, E_SVR_RET_GETUSERDATA_FAILED, E_SVR_RET_LOGIN_OVERLOAD,
                           E_SVR_RET_GET_CFG_FAIL,     E_SVR_RET_STOP_SERVICE,       E_SVR_RET_ZONE_MATTAIN};
  return Login_Module::KnowsNobody(code) || std::ranges::find(codes, code) != std::end(codes);
}

static constexpr int64_t unknown = -1;  // the server has refused the list that tells

static bool IsRefused(int item) {
  if (Player_Module::IsCoin(item)) return false;
  return BackPack_Module::GetModule().GetModuleData().isStale ||
         (WareHouse_Module::GetModule().GetModuleData().isStale && BackPack_Module::IsWare(item));
}

// It may come now, but all others wait for it: only where nothing else will tell whether these were counted. 0 of a
// thing tells nothing.
static bool NeedsRefusedList(const std::vector<PropData>& items) {
  const auto tells = [](const PropData& item) { return item.Numebr > 0 && !IsRefused(item.IiD); };
  return std::ranges::any_of(items, IsRefused, &PropData::IiD) && std::ranges::none_of(items, tells);
}

// As the server has told it: what he has asked for since waits until it is known what has been counted.
std::vector<int64_t> Earnings_Module::Owned(const Earning& earning) {
  std::vector<int64_t> owned;
  for (const PropData& item : earning.items) {
    if (IsRefused(item.IiD)) {
      owned.push_back(unknown);
      continue;
    }
    const bool isCoin = Player_Module::IsCoin(item.IiD);
    int64_t& count = owned.emplace_back(isCoin ? Player_Module::GetModule().GetCoinNumById(item.IiD)
                                               : WareHouse_Module::GetModule().GetModuleData().GetItemCount(item.IiD));
    for (const PropData& stack : BackPack_Module::GetModule().GetModuleData()._Item) {
      if (stack.IiD == item.IiD && !isCoin) count += stack.Numebr;
    }
  }
  return owned;
}

// A message is counted as a whole: where one thing has grown, all have come. Of tools there may be one more since the
// server has not heard that it broke, so only a new one tells.
bool Earnings_Module::IsCounted(const Earning& earning) {
  const auto owned = Owned(earning);
  for (std::size_t i = 0; i < earning.had.size(); ++i) {
    if (owned[i] == unknown || earning.had[i] == unknown) continue;
    const int item = earning.items[i].IiD;
    const auto isNew = [&](const PropData& one) {
      return one.IiD == item && one.UID != 0 && !earning.tools.contains({item, one.UID});
    };
    const auto& bag = BackPack_Module::GetModule().GetModuleData()._Item;
    if (BackPack_Module::IsTool(item) ? std::ranges::any_of(bag, isNew) : owned[i] > earning.had[i]) return true;
  }
  return false;
}

static constexpr auto IsHis = [](const auto& earning) { return earning->uin == Login_Module::Uin; };

int Earnings_Module::Owed(E_MSG_ID id, const TarsStruct& request) const {
  return int(std::ranges::count_if(earnings, [&](const auto& earning) {
    return IsHis(earning) && earning->id == id && earning->request->Encoded() == request.Encoded();
  }));
}

Ref<Earnings_Module::Earning> Earnings_Module::Next() const {
  const auto next = std::ranges::find_if(earnings, [&](const auto& one) { return IsHis(one) && one != shown; });
  return next == earnings.end() ? nullptr : *next;
}

void Earnings_Module::Add(const Ref<Earning>& earning) {
  for (const auto& earlier : earnings) earlier->isDoubted = false;
  earning->uin = Login_Module::Uin;
  earnings.push_back(earning);
  WriteToLocal();
  AskNext();
}

// Nothing else that could change what he has is under way meanwhile, or nobody could tell what has been counted.
void Earnings_Module::AskNext(bool hasLooked) {
  if (!Next()) return;  // or all others would wait for nothing
  ProtoController::AskExclusively([=, this] {
    const Ref earning = Next();
    if (!earning || answered) return;
    if (!earning->had.empty()) return LookAt(*earning);  // what it brings could be taken for the next one's
    if (!hasLooked && NeedsRefusedList(earning->items)) {
      BackPack_Module::GetModule().LookAgain();
      WareHouse_Module::GetModule().LookAgain();
      return AskNext(true);
    }
    earning->had = Owned(*earning);
    earning->tools = BackPack_Module::GetModule().GetModuleData().ledger.Tools();
    earning->expected = BackPack_Module::GetModule().Expect(earning->items);
    ++earning->asked;
    WriteToLocal();  // first: the next client has to look whether it was counted
    earning->Ask();
  });
}

// What was lost is looked at after the next login, when all lists are there. On a connection that lives on he enters
// the game again for it, but only once for each thing earned: some servers would never answer.
void Earnings_Module::LookAt(Earning& earning) {
  if (NetWorkMgr::IsConnected() && !std::exchange(earning.isDoubted, true))
    Login_Module::GetModule().SendEnterGameReqRelogin();
}

void Earnings_Module::OnAnswer(const Ref<Earning>& earning, bool isAnswered, bool isRefused) {
  if (isAnswered || IsCounted(*earning))
    std::erase(earnings, earning);
  else
    LookAt(*earning);  // before he asks for anything else
  WriteToLocal();
  BackPack_Module::GetModule().OnExpected(std::exchange(earning->expected, {}), isAnswered && !isRefused);
  if (!isAnswered) return AskNext();
  answered = earning;
  patience = 1;
  CGameUpdater::AddToUpdater({this, &Earnings_Module::AwaitNews}, true);
}

// What it has brought may show after its answer, and would be taken for the next one's.
void Earnings_Module::AwaitNews(float seconds) {
  patience -= seconds;
  if (answered && !IsCounted(*answered) && patience > 0) return;
  CGameUpdater::RemoveFromUpdater({this, &Earnings_Module::AwaitNews});
  answered = nullptr;
  AskNext();
}

void Earnings_Module::Refresh() {
  if (!Next()) return;
  ProtoController::AskExclusively([this] {
    std::erase_if(earnings, [](const auto& earning) { return IsHis(earning) && IsCounted(*earning); });
    for (const auto& earning : earnings) {
      if (IsHis(earning)) earning->had.clear();
    }
    // What the server may never answer lets the others go first.
    std::stable_partition(earnings.begin(), earnings.end(), [](const auto& earning) { return !earning->isDoubted; });
    WriteToLocal();
    AskNext();
  });
}

// --- what runs have brought

Ref<Earnings_Module::Earning> Earnings_Module::RewardOf(const Ref<TMsgReqBatchChangeItemNum>& request) {
  BackPack_Module* const bag = &BackPack_Module::GetModule();
  const Ref<Earning> reward = Make<EarnedBy<TMsgReqBatchChangeItemNum, TMsgResBatchChangeItemNum>>(
      E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM, request, OnRefusal::ShowText, Handler<>(bag, &BackPack_Module::Refresh),
      Handler(bag, &BackPack_Module::OnEarned));
  for (const auto& item : request->vecChangeItem)
    reward->items.push_back({.Numebr = item->iItemCount, .IiD = item->iItemID, .UID = item->lUniqID});
  return reward;
}

void Earnings_Module::Bring(const Ref<TMsgReqBatchChangeItemNum>& request, bool isTaken) {
  std::erase(earnings, std::exchange(shown, nullptr));
  const auto reward = RewardOf(request);
  if (!isTaken) shown = reward;
  Add(reward);
}

// Who is being logged out asks after his next login.
void Earnings_Module::OnLedAway() {
  const Ref reward = std::exchange(shown, nullptr);
  if (std::erase(earnings, reward) == 0) return;
  earnings.push_back(reward);  // behind what has been asked for, or it would be taken for that
  CGameBoot::AddTaskInMainThread([this] { AskNext(); });
}

static constexpr const char* rewards = "run_rewards";

void Earnings_Module::WriteToLocal() {
  Json::List list;
  for (const auto& earning : earnings) {
    if (earning->id != E_MSG_ID::E_MSG_ID_BATCH_CHANGE_ITEM_NUM || earning->uin == 0) continue;
    Json::List tools;
    for (const auto& [item, number] : earning->tools) tools.push_back(Json::List{item, number});
    list.push_back(Json::Members{{"uin", earning->uin},
                                 {"request", ToBase64(earning->request->Encoded())},
                                 {"asked", earning->asked},
                                 {"had", Json::List(earning->had.begin(), earning->had.end())},
                                 {"tools", std::move(tools)}});
  }
  const std::string text = list.empty() ? "" : Json(std::move(list)).ToString();
  if (std::exchange(stored, text) == text) return;
  SaveLocalData::SetString(rewards, text);
  SaveLocalData::Save();
}

void Earnings_Module::ReadFromLocal() {
  constexpr int most = 10;  // times that one is asked for, or what no server answers would hold him up for ever
  stored = SaveLocalData::GetString(rewards, "");
  if (stored.empty()) return;
  try {
    const Json list = Json::Parse(stored);
    for (const Json& one : list.Items()) {
      const auto request = Make<TMsgReqBatchChangeItemNum>();
      request->ReadFrom(FromBase64(one["request"].Text()).value_or(""));
      const auto reward = RewardOf(request);
      reward->uin = one["uin"].Long();
      reward->asked = int(one["asked"].Long());
      for (const Json& count : one["had"].Items()) reward->had.push_back(count.Long());
      for (const Json& tool : one["tools"].Items()) {
        if (tool.Items().size() == 2) reward->tools.emplace(int(tool.Items()[0].Long()), tool.Items()[1].Long());
      }
      if (reward->items.empty() || reward->had.size() > reward->items.size())
        Diagnostic::Error("Earnings_Module: a reward of {0} is damaged", reward->uin);
      else if (reward->asked < most)
        earnings.push_back(reward);
    }
  } catch (const Failure& failure) { Diagnostic::Error("Earnings_Module: {0}", failure.what()); }
}
