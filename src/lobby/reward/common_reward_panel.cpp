#include "core/log/diagnostic.h"
#include "lobby/reward/common_reward_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/marl_game_view_mgr.h"

namespace {

struct CommonRewardItem : Component {  // a cell
  void SetEff(int quality) {
    for (std::size_t i = 0; i < effects.size(); ++i) effects[i].SetActive(int(i) + 1 == quality);
  }
  Child<Image> frame{this, ""}, Icon{this, "Icon"};
  Child<Text> Number{this, "Number"}, Name{this, "Name"};

 private:
  Cells<Node> effects{this, "effect", 5};  // by quality, white to gold
};

class CommonReward_Panel : public CPanelBase {
  void OnInitialize() override {
    BakcBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_CommonReward_Panel); };
  }
  void OnFill() override;

  Cells<CommonRewardItem> cells{this, "PropTransform/item", 10};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
};

void CommonReward_Panel::OnFill() {
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i].GetNode().SetActive(false);
  const auto& items = CommonReward_Module::GetModule().GetModuleData().ItemList;
  for (std::size_t i = 0; i < std::min(items.size(), cells.size()); ++i) {
    const auto look = items[i].Find();
    if (!look && items[i].IsHero())
      return Diagnostic::Error("[通用奖励弹窗]没有找到正确的角色配置 {0}", items[i].ItemId);
    if (!look) {
      Diagnostic::Error("[通用奖励弹窗]没有找到正确的道具配置 {0}", items[i].ItemId);
      continue;
    }
    CommonRewardItem& cell = cells[i];
    MarlGameViewMgr::SetQualityFrame(cell.frame.Get(), look->quality);
    cell.SetEff(look->quality);
    if (look->icon) cell.Icon->sprite = look->icon;
    cell.Number->text = items[i].Number();
    cell.Name->text = look->name;
    cell.GetNode().SetActive(true);
  }
}

}  // namespace

void ListReward(Windows& windows) {
  windows.Add<CommonReward_Panel>("CommonReward_Control", "CommonReward/CommonReward_Panel");
}
