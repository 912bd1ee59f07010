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

// A hero has the golden frame. One hero has no number, several do.
std::optional<RewardDisplay> GetRewardDisplay(const CommonRewardItemInfo& reward) {
  if (reward.IsHero()) {
    constexpr int gold = 5;
    const auto hero = CDTMgr::Instance().DT_Character_Char.GetItemByID(reward.ItemId);
    if (!hero) return std::nullopt;
    return RewardDisplay{.icon = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", hero->sIcon)),
                         .name = std::string(hero->sName),
                         .number = reward.ItemCount < 2 ? "" : std::to_string(reward.ItemCount),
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
  for (std::size_t i = 0; i < effects.size(); ++i) effects[i].SetActive(int(i) + 1 == quality);
}

void CommonRewardItem::Show(const RewardDisplay& look) {
  MarlGameViewMgr::SetQualityFrame(frame.Get(), look.quality);
  SetEff(look.quality);
  if (look.icon) Icon->sprite = look.icon;
  Number->text = look.number;
  Name->text = look.name;
  GetNode().SetActive(true);
}

void RewardCells::Show(const Rewards& rewards, const char* missing) {
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i].GetNode().SetActive(false);
  for (std::size_t i = 0; i < std::min(rewards.size(), cells.size()); ++i) {
    const auto look = GetRewardDisplay(rewards[i]);
    if (!look && rewards[i].IsHero())
      return Diagnostic::Error("[通用奖励弹窗]没有找到正确的角色配置 {0}", rewards[i].ItemId);
    if (look)
      cells[i].Show(*look);
    else
      Diagnostic::Error("{0}{1}", missing, rewards[i].ItemId);
  }
}

namespace {

class CommonReward_Panel : public CPanelBase {
  void OnInitialize() override {
    BakcBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel); };
  }
  void OnFill() override {
    const Rewards& items = CommonReward_Module::GetModule().GetModuleData().ItemList;
    PropTransform->Show(items, "[通用奖励弹窗]没有找到正确的道具配置 ");
  }

  void OnClose() override { CommonReward_Module::GetModule().GetModuleData().ItemList.clear(); }

  Child<RewardCells> PropTransform{this, "PropTransform"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
};

}  // namespace

void RegisterReward(Windows& windows) {
  windows.Add<CommonReward_Panel>("CommonReward_Control", "CommonReward/CommonReward_Panel");
}
