#include "lobby/hero_upgrade/intensify_module.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "lobby/heroes/role_editing_module.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

StrengthenData& IntensifyPower_Module::GetStrengthenData(int hero) {
  ModuleData& data = GetModuleData();
  const Weak<BaseEntityView> host(MarlGameViewMgr::Get().OwnHeroView());
  if (!(data.heroView == host)) {  // a payment that is still pending counts for the new figure
    data.heroView = host;
    data.heroes.clear();
  }
  auto& known = data.heroes[hero];
  if (!known) known = Make<StrengthenData>();
  return *known;
}

static const std::vector<UpgradeData>& StepsOf(int hero) {
  return RoleEditing_Module::GetModule().GetModuleData().upgradeDatas[hero];
}

// A hero without an unlock condition can't be raised. isLock means the opposite of its name: the class can be raised.
bool IntensifyPower_Module::CanRaise(const TCharacter_Char& hero) {
  return !hero.sCondi.empty() && GetStrengthenData(hero.iID).isLock;
}

const UpgradeData* IntensifyPower_Module::Next(int hero) {
  const auto& steps = StepsOf(hero);
  const auto next = std::ranges::find(steps, GetStrengthenData(hero).lv + 1, &UpgradeData::index);
  return next == steps.end() ? nullptr : &*next;
}

bool IntensifyPower_Module::IsHighest(int hero) { return GetStrengthenData(hero).lv >= int(StepsOf(hero).size()); }

bool IntensifyPower_Module::RaiseIfPaid() {
  ModuleData& data = GetModuleData();
  if (!data.payment || BackPack_Module::GetModule().GetModuleData().ledger.IsPending(data.payment)) return false;
  const bool isPaid = std::exchange(data.payment, nullptr)->doneCount > 0;
  if (isPaid) ++GetStrengthenData(data.raisedHero).lv;
  return isPaid;
}

// One stack of the bag has to be enough for the whole price. There is only one payment at a time.
IntensifyPower_Module::RaiseResult IntensifyPower_Module::RequestRaise(int hero) {
  if (RaiseIfPaid() || GetModuleData().payment) return RaiseResult::Impossible;
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(hero);
  if (!row || !CanRaise(*row)) return RaiseResult::Locked;
  // The highest class can't be reached: the game has it so.
  if (GetStrengthenData(hero).lv + 1 >= int(StepsOf(hero).size())) return RaiseResult::TooHigh;
  const UpgradeData* const next = Next(hero);
  if (!next || next->costType.empty()) return RaiseResult::Impossible;
  const int item = next->costType[0], count = next->costNum[0];
  auto& bag = BackPack_Module::GetModule();
  std::vector<PropData> stacks;
  std::ranges::copy_if(bag.GetModuleData()._Item, std::back_inserter(stacks),
                       [&](const PropData& stack) { return stack.IiD == item; });
  if (stacks.empty()) return RaiseResult::Impossible;
  const auto stack = std::ranges::find_if(
      stacks, [&](const PropData& one) { return bag.GetModuleData().AvailableCount(one) >= count; });
  if (stack == stacks.end()) return RaiseResult::CannotPay;
  stack->Numebr = count;
  GetModuleData().payment = bag.Consume(*stack);
  GetModuleData().raisedHero = hero;
  return RaiseResult::Requested;
}
