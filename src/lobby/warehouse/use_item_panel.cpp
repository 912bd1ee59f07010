#include "lobby/warehouse/use_item_panel.h"

#include <algorithm>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "ui/framework/app_panel.h"
#include "view/marl_game_view_mgr.h"

namespace {

struct Use {
  int above, upTo;  // ids of items
  const char *title, *confirm;
  void (*choose)(int item);
};
constexpr Use uses[] = {{1000, 4999, "请选择一个种子", "种植", &Farm_Module::SendReqFarming},
                        {60000, 69999, "请选择一个蛋", "放养", [](int egg) { Rangeland_Module::GrazeAnimation(egg); }}};

const Use* Current() {
  const int type = UseItem_Module::GetModule().GetModuleData().UseType;
  return type >= 0 && type < int(std::size(uses)) ? &uses[type] : nullptr;
}

}  // namespace

void UseItem_Panel::OnInitialize() {
  Btn_Close->onClick = Btn_Bg->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem); };
  Btn_OK->onClick = [this] { OnConfirm(); };
}

void UseItem_Panel::OnOpen() {
  WareHouse_Module::GetModule().LookAgain();
  CurUseItem = 0;
  Parent->Set({0, 1});
  const Use* const use = Current();
  if (!use) return;
  Text_Title->text = use->title;
  Label(Btn_OK->GetNode(), use->confirm);
}

void UseItem_Panel::OnFill() {
  struct Offer {
    int id;
    int64_t count;
    Row<TItem> item;
    auto Rank() const { return std::tuple(bool(item), item ? item->iQuality : 0, id); }
  };
  std::vector<Offer> offers;
  const Use* const use = Current();
  for (const auto& stored : WareHouse_Module::GetModule().GetModuleData().GetAllItem()) {
    const int id = stored->iItemID;
    if (!use || id <= use->above || id > use->upTo) continue;
    auto same = std::ranges::find(offers, id, &Offer::id);
    if (same == offers.end()) same = offers.insert(same, {id, 0, CDTMgr::Instance().DT_Item.GetItemByID(id)});
    same->count += stored->uItemCount;
  }
  std::ranges::sort(offers, std::greater(), &Offer::Rank);
  if (std::ranges::find(offers, CurUseItem, &Offer::id) == offers.end()) CurUseItem = 0;
  UseItem.Fill(offers, &Offer::id, [this](::UseItem& line, const Offer& offer) {
    line.Masking->GetNode().SetActive(offer.id == CurUseItem);
    if (!offer.item) return;
    line.Image_Icon->sprite = MarlGameViewMgr::GetItemIcon(offer.item->sIcon);
    line.Text_Name->text = offer.item->sName;
    line.Text_Num->text = std::to_string(offer.count);
    MarlGameViewMgr::SetQualityFrame(line.QualityFrame.Get(), offer.item->iQuality);
    line.Btn->onClick = [this, id = offer.id] {
      CurUseItem = id;
      FillLater();
    };
  });
  Btn_OK->SetGray(CurUseItem != 0);
}

void UseItem_Panel::OnConfirm() {
  const Use* const use = Current();
  const int item = CurUseItem;
  if (item == 0 || !use) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  use->choose(item);
}
