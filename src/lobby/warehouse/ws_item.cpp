/*
 * Shows one item of a price with the owned and the needed count, in green if there is enough and
 * in red if not. Init() and UpdateSelfWithItemStr() both end in Show(), which does the drawing;
 * the latter first looks up the item of a cost cell and how many the player has.
 */
#include "lobby/warehouse/ws_item.h"

#include <climits>

#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "view/marl_game_view_mgr.h"

int WS_Item::OwnedCount(const TItem& item) {
  if (!Player_Module::IsCoin(item.iID)) return WareHouse_Module::GetModule().GetModuleData().GetItemCount(item.iID);
  // The balance is compared as an unsigned number and capped before the cast, so 3,000,000,000
  // coins become 2,147,483,647 and not a negative count.
  return int(std::min<uint32_t>(Player_Module::GetModule().GetCoinNumById(item.iID), INT_MAX));
}

// Returns true if the player has enough.
bool WS_Item::UpdateSelfWithItemStr(const CellItem& cost, bool isMaxLevel) {
  const auto& [kind, id, count] = cost;
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(id);
  if (!item) {
    Diagnostic::Error("[工坊Item图标] 配置错误 id:{0}", id);  // "the item's data are wrong"
    return true;                                              // the server decides
  }
  // Returns before anything is counted, since there is no real price to compare with.
  if (isMaxLevel) {
    Show(*item, "∞/∞", true);  // true: in green, as if the player had enough
    return true;
  }
  const int owned = OwnedCount(*item);
  Init(*item, owned, count);
  // The same test as in Init(), so the result and the colour agree: 20 of 20 is enough, 19 of 20
  // is not.
  return owned >= count;
}

void WS_Item::Init(const TItem& item, int owned, int count) {
  Show(item, Format("{0}/{1}", owned, count), owned >= count);
}

void WS_Item::Show(const TItem& item, std::string number, bool isEnough) {
  MarlGameViewMgr::SetQualityFrame(BgImage.Get(), item.iQuality);
  Img_Icon->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
  Txt_ItemName->text = item.sName;
  Txt_ItemNumber->text = std::move(number);
  constexpr Color red{1, 0, 0}, green{0, 1, 0};
  Txt_ItemNumber->color = isEnough ? green : red;
}
