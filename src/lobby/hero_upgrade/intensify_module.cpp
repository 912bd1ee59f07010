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
  const Weak<BaseEntityView> heroView(MarlGameViewMgr::Get().OwnHeroView());
  if (!(data.heroView == heroView)) {  // a new figure. A payment that is still pending counts for this figure
    data.heroView = heroView;
    data.heroes.clear();
  }
  auto& state = data.heroes[hero];
  if (!state) state = Make<StrengthenData>();
  return *state;
}

static const std::vector<UpgradeData>& StepsOf(int hero) {
  return RoleEditing_Module::GetModule().GetModuleData().upgradeDatas[hero];
}

bool IntensifyPower_Module::CanRaise(const TCharacter_Char& hero) {
  const bool hasUnlockCondition = !hero.sCondi.empty();
  return hasUnlockCondition && GetStrengthenData(hero.iID).isLock;  // isLock means the opposite of its name
}

const UpgradeData* IntensifyPower_Module::GetNextStep(int hero) {
  const auto& steps = StepsOf(hero);
  const auto next = std::ranges::find(steps, GetStrengthenData(hero).lv + 1, &UpgradeData::index);
  return next == steps.end() ? nullptr : &*next;
}

bool IntensifyPower_Module::HasHighestClass(int hero) {
  return GetStrengthenData(hero).lv >= int(StepsOf(hero).size());
}

bool IntensifyPower_Module::RaiseIfPaid() {
  ModuleData& data = GetModuleData();
  if (!data.payment) return false;
  using Change = BackPack_Module::Change;
  const bool isPaid = data.payment->state == Change::Done, isRefused = data.payment->state == Change::Failed;
  if (isPaid || isRefused) data.payment = nullptr;
  if (isPaid) ++GetStrengthenData(data.paidHero).lv;
  return isPaid;
}

IntensifyPower_Module::RaiseResult IntensifyPower_Module::RequestRaise(int hero) {
  // The last press has just raised a class, or its payment is still pending: this one does nothing more.
  if (RaiseIfPaid() || GetModuleData().payment) return RaiseResult::Impossible;

  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(hero);
  if (!row || !CanRaise(*row)) return RaiseResult::Locked;
  const int nextClass = GetStrengthenData(hero).lv + 1, highestClass = int(StepsOf(hero).size());
  if (nextClass >= highestClass) return RaiseResult::TooHigh;  // the game never sells the highest class
  const UpgradeData* const next = GetNextStep(hero);
  if (!next || next->costType.empty()) return RaiseResult::Impossible;

  // The price is the first item of the list. A single stack of the bag has to be enough for it.
  const int item = next->costType[0], count = next->costNum[0];
  auto& bag = BackPack_Module::GetModule();
  std::vector<PropData> stacks;
  std::ranges::copy_if(bag.GetModuleData()._Item, std::back_inserter(stacks),
                       [&](const PropData& stack) { return stack.IiD == item; });
  if (stacks.empty()) return RaiseResult::Impossible;
  const auto isEnough = [&](const PropData& stack) { return bag.GetModuleData().AvailableCount(stack) >= count; };
  const auto stack = std::ranges::find_if(stacks, isEnough);
  if (stack == stacks.end()) return RaiseResult::CannotPay;
  stack->Numebr = count;  // Consume() takes this many
  GetModuleData().payment = bag.Consume(*stack);
  GetModuleData().paidHero = hero;
  return RaiseResult::Requested;
}
