#include "core/log/diagnostic.h"
#include "lobby/reward/reward_cells.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/marl_game_view_mgr.h"

void CommonRewardItem::SetEff(int quality) {
  for (std::size_t i = 0; i < effects.size(); ++i) effects[i].SetActive(int(i) + 1 == quality);
}

void CommonRewardItem::Show(const CommonRewardItemInfo& reward, const CommonRewardItemInfo::Look& look) {
  MarlGameViewMgr::SetQualityFrame(frame.Get(), look.quality);
  SetEff(look.quality);
  if (look.icon) Icon->sprite = look.icon;
  Number->text = reward.Number();
  Name->text = look.name;
  GetNode().SetActive(true);
}

void RewardCells::Show(const Rewards& rewards, const char* missing) {
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i].GetNode().SetActive(false);
  for (std::size_t i = 0; i < std::min(rewards.size(), cells.size()); ++i) {
    const auto look = rewards[i].Find();
    if (!look && rewards[i].IsHero())
      return Diagnostic::Error("[通用奖励弹窗]没有找到正确的角色配置 {0}", rewards[i].ItemId);
    if (look)
      cells[i].Show(rewards[i], *look);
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

  Child<RewardCells> PropTransform{this, "PropTransform"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
};

}  // namespace

void ListReward(Windows& windows) {
  windows.Add<CommonReward_Panel>("CommonReward_Control", "CommonReward/CommonReward_Panel");
}
