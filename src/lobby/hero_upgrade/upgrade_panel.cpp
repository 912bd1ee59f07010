/*
 * Shows one hero's stars, attributes and next step, and sends the purchase. OnFill takes the
 * hero's id from UpgradeMoudle, his base values from the tables, and his stars and steps from
 * RoleEditing_Module, then hands each cost to an UpgradeItem. A tap on the upgrade button only
 * sends a request; the window closes when the module announces RoleUpgrade after a valid reply.
 */
#include "lobby/hero_upgrade/upgrade_panel.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/hero_upgrade/upgrade_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

static int HeroId() { return UpgradeMoudle::GetModule().GetModuleData().RoleId; }

void UpgradePanel::OnInitialize() {
  BtnBg->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleUpgrade); };
  constexpr int stars = 1;
  // The hero's id is read at the tap, not here, because the window may be about another hero by
  // then.
  BtnUpgrade->onClick = [] { RoleEditing_Module::GetModule().SendUpgradeRoleReq(HeroId(), stars); };
}

void UpgradePanel::OnFill() {
  // Without a chosen hero there is nothing to look up, and id 0 would only end up in the log as an
  // error.
  if (HeroId() == 0) return;
  const auto hero = CDTMgr::Instance().DT_Character_Char.GetItemByID(HeroId());
  if (!hero) return Diagnostic::Error("ID = {0} 的角色不存在", HeroId());  // "no hero {0}"
  auto& roster = RoleEditing_Module::GetModule();
  const TCliRoleInfo* const owned = roster.Find(HeroId());
  if (!owned) return Diagnostic::Error("没有找到对应角色信息");  // "the player doesn't own this hero"

  // the hero as he is now
  SliderItems->UpdateUI(HeroAttributes(*hero, owned->nLvl));
  for (std::size_t i = 0; i < Stars.size(); ++i) Stars[i].SetActive(int(i) < owned->nLvl);

  // the next star, and its price
  const auto& steps = roster.GetModuleData().upgradeDatas[HeroId()];
  if (steps.empty()) return;
  // Steps are found by their star number, not by their position: a hero with 3 stars gets the step
  // whose index is 4.
  const auto found = std::ranges::find(steps, owned->nLvl + 1, &UpgradeData::index);  // steps with errors are missing
  const UpgradeData* const next = found == steps.end() ? nullptr : &*found;
  TextPreView->text = next ? next->desc : "已满级";  // "all stars reached"
  for (std::size_t i = 0; i < UpgradeItems.size(); ++i) {
    // ReadStep fills costType and costNum in pairs, so one check covers both. A price of two items
    // fills places 0 and 1; the others get id 0, which hides them.
    const bool isNeeded = next && i < next->costType.size();
    UpgradeItems[i].UpdateUI(isNeeded ? next->costType[i] : 0, isNeeded ? next->costNum[i] : 0);
  }
}

void UpgradePanel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_Role::RoleUpgrade)
    App_Panel::Instance().CloseWindow(PanelType::WindowID_RoleUpgrade);
}

void UpgradeItem::UpdateUI(int itemId, int needed) {
  // Comes before the return, so that a place hidden for one step appears again when another step
  // needs it.
  GetNode().SetActive(itemId > 0);
  if (itemId < 1) return;
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(itemId);
  if (!item) return Diagnostic::Error("ID = {0} 的物品不存在", itemId);  // "no item {0}"
  MarlGameViewMgr::SetQualityFrame(ImgQulity.Get(), item->iQuality);
  ImgItem->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  // Coins are counted by Player_Module, other items by the warehouse.
  const int64_t owned = Player_Module::IsCoin(itemId)
                            ? int64_t(Player_Module::GetModule().GetCoinNumById(itemId))
                            : WareHouse_Module::GetModule().GetModuleData().GetItemCount(itemId);
  const char* const enough = "<color=#4A7895>{0}/{1}</color>";
  const char* const tooFew = "<color=#FC5046>{0}</color><color=#4A7895>/{1}</color>";  // the owned count is red
  // Owning exactly the price is enough: 50 of 50 has no red, 30 of 50 has a red 30.
  TextCount->text = Format(owned < needed ? tooFew : enough, owned, needed);
}

void RegisterHeroUpgrade(Windows& windows) {
  windows.Add<UpgradePanel>("UpgradeControl", "RoleEditing/UpgradePanel",
                            {N::Mode_Role::RoleUpgrade, N::Mode_Role::UpdateData});
}
