/*
 * Fills a slot with a material's icon, name and quality frame, and compares what the bag holds
 * with what is needed.
 */
#include "ui/widgets/ws_item.h"

#include "battle/world/battle_run.h"
#include "config/tables/items.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

void WS_Item::Init(const TItem& item, int count) {
  int owned = 0;
  for (const PropData& prop : BattleRun::Get().bag) {
    // Entries with the same id add up: 3 and 4 give 7, shown as a red "7/10" if 10 are needed.
    if (prop.IiD == item.iID) owned += prop.Numebr;
  }
  MarlGameViewMgr::SetQualityFrame(BgImage.Get(), item.iQuality);
  Img_Icon->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
  Txt_ItemName->text = item.sName;
  Txt_ItemNumber->text = Format("{0}/{1}", owned, count);
  constexpr Color red{1, 0, 0}, green{0, 1, 0};
  Txt_ItemNumber->color = owned < count ? red : green;
}
