#include "lobby/bag/earnings.h"

#include <algorithm>
#include <utility>

#include "core/framework/game_updater.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/login/login_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"

// As the server has told it: what he has asked for since waits until it is known what has been counted.
static std::vector<int64_t> Owned(const std::vector<int>& items) {
  std::vector<int64_t> owned;
  for (const int item : items) {
    const bool isCoin = Player_Module::IsCoin(item);
    int64_t& count = owned.emplace_back(isCoin ? Player_Module::GetModule().GetCoinNumById(item)
                                               : WareHouse_Module::GetModule().GetModuleData().GetItemCount(item));
    for (const PropData& stack : BackPack_Module::GetModule().GetModuleData()._Item) {
      if (stack.IiD == item && !isCoin) count += stack.Numebr;
    }
  }
  return owned;
}

// A message is counted as a whole: where one thing has grown, all have come.
static bool IsCounted(const Earning& earning) {
  const auto owned = Owned(earning.items);
  for (std::size_t i = 0; i < earning.had.size(); ++i) {
    if (owned[i] > earning.had[i]) return true;
  }
  return false;
}

static bool IsHis(const Ref<Earning>& earning) { return earning->uin == Login_Module::Uin; }

void Earnings_Module::Earn(std::vector<int> items, std::function<void(const Ref<Earning>& earning)> ask) {
  for (const auto& earlier : earnings) earlier->isDoubted = false;
  const auto earning = earnings.emplace_back(Make<Earning>());
  earning->uin = Login_Module::Uin;
  earning->items = std::move(items);
  earning->ask = std::move(ask);
  AskNext();
}

// Nothing else that could change what he has is under way meanwhile, or nobody could tell what has been counted.
void Earnings_Module::AskNext() {
  ProtoController::Alone([this] {
    const auto next = std::ranges::find_if(earnings, IsHis);
    if (next == earnings.end() || answered) return;
    const Ref earning = *next;
    if (!earning->had.empty()) return LookAt(*earning);  // what it brings could be taken for the next one's
    earning->had = Owned(earning->items);
    earning->ask(earning);
  });
}

// What was lost is looked at after the next login, when all lists are there. On a connection that lives on he enters
// the game again for it, but only once for each thing earned: some servers would never answer.
void Earnings_Module::LookAt(Earning& earning) {
  if (NetWorkMgr::IsConnected() && !std::exchange(earning.isDoubted, true))
    Login_Module::GetModule().SendEnterGameReqRelogin();
}

void Earnings_Module::OnAnswer(const Ref<Earning>& earning, bool isAnswered) {
  if (isAnswered || IsCounted(*earning))
    std::erase(earnings, earning);
  else
    LookAt(*earning);  // before he asks for anything else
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

void Earnings_Module::AskAnew() {
  if (std::ranges::none_of(earnings, IsHis)) return;
  ProtoController::Alone([this] {
    std::erase_if(earnings, [](const auto& earning) { return IsHis(earning) && IsCounted(*earning); });
    for (const auto& earning : earnings) {
      if (IsHis(earning)) earning->had.clear();
    }
    // What the server may never answer lets the others go first.
    std::stable_partition(earnings.begin(), earnings.end(), [](const auto& earning) { return !earning->isDoubted; });
    AskNext();
  });
}
