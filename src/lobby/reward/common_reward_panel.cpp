/*
 * Looks up rewards in the tables and draws them into a fixed set of cells, for the reward window
 * among others. RewardCells::Show() gets the icon, name, number and quality of each reward from
 * GetRewardDisplay() and passes them to a cell. The window reads the module's list at each fill
 * and empties it when it closes.
 */
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/reward/reward_cells.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/marl_game_view_mgr.h"

// Empty if the table has no row for the id. The caller then logs the error and shows no cell.
std::optional<RewardDisplay> GetRewardDisplay(const CommonRewardItemInfo& reward) {
  if (reward.IsHero()) {
    // The quality of an item comes from its row, but each hero gets this one.
    constexpr int gold = 5;
    const auto hero = CDTMgr::Instance().DT_Character_Char.GetItemByID(reward.ItemId);
    if (!hero) return std::nullopt;
    return RewardDisplay{.icon = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", hero->sIcon)),
                         .name = std::string(hero->sName),
                         .number = reward.ItemCount < 2 ? "" : std::to_string(reward.ItemCount),  // no "1"
                         .quality = gold};
  }
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(reward.ItemId);
  if (!item) return std::nullopt;
  return RewardDisplay{.icon = MarlGameViewMgr::GetItemIcon(item->sIcon),
                       .name = std::string(item->sName),
                       .number = std::to_string(reward.ItemCount),
                       .quality = item->iQuality};
}

void CommonRewardItem::SetEff(int quality) {
  // Qualities count from 1 and effects from 0: quality 3 turns on effects[2] and turns the others
  // off. Quality 0, or one above the number of effects, turns all of them off.
  for (std::size_t i = 0; i < effects.size(); ++i) effects[i].SetActive(int(i) + 1 == quality);
}

void CommonRewardItem::Show(const RewardDisplay& reward) {
  MarlGameViewMgr::SetQualityFrame(frame.Get(), reward.quality);
  SetEff(reward.quality);
  if (reward.icon) Icon->sprite = reward.icon;
  Number->text = reward.number;
  Name->text = reward.name;
  GetNode().SetActive(true);
}

void RewardCells::Show(const Rewards& rewards, const char* itemError) {
  // Cells are used again, so all are hidden first. Otherwise, two rewards after five would leave
  // three old ones on the screen.
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i].GetNode().SetActive(false);
  // Stops at the shorter of the two lists: with more rewards than cells, the last ones aren't
  // drawn.
  for (std::size_t i = 0; i < std::min(rewards.size(), cells.size()); ++i) {
    constexpr const char* heroError = "[通用奖励弹窗]没有找到正确的角色配置 ";  // "the tables lack hero …"
    // A reward that isn't found leaves its own cell hidden, and the later ones keep their places.
    if (const auto display = GetRewardDisplay(rewards[i]))
      cells[i].Show(*display);
    else
      Diagnostic::Error("{0}{1}", rewards[i].IsHero() ? heroError : itemError, rewards[i].ItemId);
  }
}

namespace {

class CommonReward_Panel : public CPanelBase {
  void OnInitialize() override {
    BakcBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel); };
  }
  void OnFill() override {
    const Rewards& items = CommonReward_Module::GetModule().GetModuleData().ItemList;
    PropTransform->Show(items, "[通用奖励弹窗]没有找到正确的道具配置 ");  // for the log: "the tables lack item …"
  }

  // ShowWindow() adds to this list, so without clearing it the next rewards would appear together
  // with those already seen.
  void OnClose() override { CommonReward_Module::GetModule().GetModuleData().ItemList.clear(); }

  Child<RewardCells> PropTransform{this, "PropTransform"};  // the rewards
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
};

}  // namespace

void RegisterReward(Windows& windows) {
  windows.Add<CommonReward_Panel>("CommonReward_Control", "CommonReward/CommonReward_Panel");
}
