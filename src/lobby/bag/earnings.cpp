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
std::vector<int64_t> Earnings_Module::Owned(const Earning& earning) {
  std::vector<int64_t> owned;
  for (const PropData& item : earning.items) {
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

void Earnings_Module::Add(const Ref<Earning>& earning) {
  for (const auto& earlier : earnings) earlier->isDoubted = false;
  earning->uin = Login_Module::Uin;
  earnings.push_back(earning);
  AskNext();
}

// Nothing else that could change what he has is under way meanwhile, or nobody could tell what has been counted.
void Earnings_Module::AskNext() {
  ProtoController::Alone([this] {
    const auto next = std::ranges::find_if(earnings, IsHis);
    if (next == earnings.end() || answered) return;
    const Ref earning = *next;
    if (!earning->had.empty()) return LookAt(*earning);  // what it brings could be taken for the next one's
    earning->had = Owned(*earning);
    earning->tools = BackPack_Module::GetModule().GetModuleData().ledger.Tools();
    earning->expected = BackPack_Module::GetModule().Expect(earning->items);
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
