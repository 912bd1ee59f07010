/*
 * Looks up the content of a reward box in the tables when the box awakes, and hands it out at the
 * first press. If the lookup fails, the box stays in the room but ignores presses.
 */
#include "battle/objects/reward_box.h"

#include "battle/level/drop_spread.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

void RewardBox::CallAwake() {
  RoomEventObject::CallAwake();
  const auto row = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  const std::string cell(row ? row->sDropItem : "");  // such as "1": the id of a box. More after a '|' isn't used
  const auto box = ParseInt(Split(cell, '|')[0]);
  if (box) boxItem = CDTMgr::Instance().DT_BoxItem.GetItemByID(*box);
  if (boxItem) return;
  bEnableOprate = false;
  if (!box) return Diagnostic::Error("CRoomObjGoodEntity10800 dropItem cfg error:{0}", cell);
  Diagnostic::Error("CRoomObjGoodEntity10800 boxItem cfg error:{0}", *box);
}

void RewardBox::TriggerOprate(Player&) {
  // CallAwake() clears the flag when it finds no box, so this check also keeps a null boxItem from
  // the dereference below.
  if (!bEnableOprate) return;  // open already
  ReleaseButton();
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID});  // the view plays the opening
  bEnableOprate = false;
  constexpr int radius = 4;  // cells
  const DropList goods = DrawBoxContent(*boxItem);
  // An empty draw drops nothing, but the box still disappears.
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, radius);
  RemoveFromWorld();
}
