// The window that offers to revive a hero who died in a run alone.
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "lobby/revive/alone_revive_moudle.h"
#include "lobby/services/ads.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/marl_game_view_mgr.h"

namespace {

class AloneRevive_Panel : public CPanelBase {
  void OnInitialize() override {
    Btn_Back->onClick = [] { AloneRevive_Moudle::GetModule().GiveUp(); };
    Btn_Coin->onClick = [] { AloneRevive_Moudle::GetModule().Pay(); };
    Btn_Ad->onClick = [] { AloneRevive_Moudle::GetModule().WatchAd(); };
  }
  void OnOpen() override {
    AloneRevive_Moudle::GetModule().OnOpen();
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // the ad for Btn_Ad
  }
  void OnClose() override { AloneRevive_Moudle::GetModule().OnClose(); }
  void OnFill() override {
    constexpr int revivalPrice = 1003;  // its cell, such as "1;2;50", is: kind;item;count
    const auto row = CDTMgr::Instance().DT_Global.GetItemByID(revivalPrice);
    const auto price = row ? CellItems(row->sParam1) : std::vector<CellItem>();
    if (price.empty()) return;
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(price[0].id);
    Img_Icon->sprite = item ? MarlGameViewMgr::GetItemIcon(item->sIcon) : nullptr;
    Text_Price->text = std::to_string(price[0].count);
  }

  Child<CButtonVok> Btn_Back{this, "Btn_Back", "放弃"};    // "give up"
  Child<CButtonVok> Btn_Coin{this, "Btn_Coin"};            // has the price on it
  Child<CButtonVok> Btn_Ad{this, "Btn_Ad", "看广告复活"};  // "watch an ad to revive"
  Child<Image> Img_Icon{this, "Btn_Coin/Img_Icon"};
  Child<Text> Text_Price{this, "Btn_Coin/Text_Price"};
};

}  // namespace

void RegisterRevive(Windows& windows) {
  windows.Add<AloneRevive_Panel>("AloneRevive_Control", "Revive/AloneRevive_Panel");
}
