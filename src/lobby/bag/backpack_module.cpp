#include "lobby/bag/backpack_module.h"

#include <algorithm>

#include "battle/world/battle_run.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/player_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"
#include "shell/post.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;

namespace {

PropData ItemOf(const TBagSlot& slot) {
  return {.Numebr = slot.iItemCount,
          .Locaposint = slot.usIndex,
          .IiD = slot.iItemID,
          .Wear = slot.shWear,
          .UID = slot.lUniqID};
}

// What the server says of a slot. An empty one may name any item.
bool IsSound(const char* what, int id, int count, int slot) {
  if (slot >= 0 && count >= 0 && (count == 0 || CDTMgr::Instance().DT_Item.GetItemByID(id))) return true;
  Diagnostic::Error("BackPack {0}: item {1} count {2} slot {3}", what, id, count, slot);
  return false;
}

}  // namespace

// --- what he has

const PropData* BackPack_Module::ModuleData::At(int slot) const {
  const auto found = std::ranges::find(_Item, slot, &PropData::Locaposint);
  return found == _Item.end() ? nullptr : &*found;
}

int BackPack_Module::ModuleData::Left(const PropData& item) const {
  int left = item.Numebr;
  for (const Removal& removal : removals) {
    const TMsgReqGetItem& request = *removal.request;
    if (request.iItemID == item.IiD && request.usIndex == item.Locaposint) left += request.iItemCount;
  }
  return std::max(left, 0);
}

int BackPack_Module::ModuleData::GetItemCount(int id) const {
  int count = 0;
  for (const PropData& item : _Item) {
    if (item.IiD == id) count += Left(item);
  }
  return count;
}

int BackPack_Module::ModuleData::GetAllItemCount(int id) const {
  return id == int(CoinType::LumoCoin) ? int(Player_Module::GetModule().GetModuleData().LumoCoin) : GetItemCount(id);
}

std::optional<int> BackPack_Module::Capacity() {
  constexpr int capacity = 2001;
  const auto row = CDTMgr::Instance().DT_Global.GetItemByID(capacity);
  const auto slots = row ? ParseInt(row->sParam1) : std::nullopt;
  if (!slots) Diagnostic::Error("BackPack: no capacity");
  return slots;
}

bool BackPack_Module::IsBackPackFull(int id, int count) {
  constexpr int stack = 99;
  const auto& items = GetModuleData()._Item;
  const auto capacity = Capacity();
  if (!capacity || int(items.size()) < *capacity) return false;
  return std::ranges::none_of(items,
                              [&](const PropData& item) { return item.IiD == id && count < stack - item.Numebr; });
}

void BackPack_Module::Changed() {
  auto& items = GetModuleData()._Item;
  BattleRun::Publish([&](BattleRun& run) { run.bag = items; });
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackProp);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

void BackPack_Module::Forget() {
  Module::Forget();
  BattleRun::Publish([](BattleRun& run) { run.bag.clear(); });
}

// --- what he asks for

void BackPack_Module::SendPropAllDataReq() { ProtoController::sendMsg(E_MSG_ID_GET_BAG_LIST, Make<TMsgReqBagList>()); }

void BackPack_Module::SendChangeItemReq(int itemID, int count, int index, bool isDiscard, int16_t wear, int64_t uid) {
  if (count > 0 && IsBackPackFull(itemID, count)) {
    X2LBridge::Send_MLEvent_PropDiscard(
        {.Numebr = count, .Locaposint = index, .IiD = itemID, .Wear = wear, .UID = uid});
    return FloatTipsManager::Show("背包空间已满，无法拾取");
  }
  const auto request = Make<TMsgReqGetItem>();
  request->iItemID = itemID;
  request->iItemCount = count;
  request->usIndex = index;
  request->lUniqID = uid;
  request->shWear = wear;
  if (count < 0) GetModuleData().removals.push_back({request, isDiscard});
  ProtoController::sendMsg(E_MSG_ID_CHANGE_ITEM_NUM, request);
}

void BackPack_Module::SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType) {
  const auto request = Make<TMsgReqBatchChangeItemNum>();
  for (const PropData& prop : props) {
    const auto item = Make<TMsgReqGetItem>();
    item->iItemID = prop.IiD;
    item->iItemCount = prop.Numebr;
    item->usIndex = prop.Locaposint;
    item->lUniqID = prop.UID;
    item->shWear = prop.Wear;
    item->shFlag = int16_t(orginType);
    request->vecChangeItem.push_back(item);
  }
  ProtoController::sendMsg(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, request);
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (index1 == index2) return;
  const auto request = Make<TMsgReqSwapBagItem>();
  request->usIndex1 = index1;
  request->usIndex2 = index2;
  ProtoController::sendMsg(E_MSG_ID_BAG_SWAP, request);
}

void BackPack_Module::SendPropTidyReq() { ProtoController::sendMsg(E_MSG_ID_BAG_TIDY, Make<TMsgReqTidyBag>()); }

void BackPack_Module::UpdateItemWear(const PropData& tool) {
  auto& items = GetModuleData()._Item;
  const auto item =
      std::ranges::find_if(items, [&](const PropData& one) { return one.IiD == tool.IiD && one.UID == tool.UID; });
  if (item == items.end()) return;
  item->Wear = tool.Wear;
  Battle_Module::GetModule().SendUpdateItemWear(*item);
  if (item->Wear < 1) items.erase(item);
  Changed();
}

// --- what the server says

void BackPack_Module::OnCreate() {
  using M = BackPack_Module;
  ProtoController::addRecvCallback(E_MSG_ID_GET_BAG_LIST, this, &M::ParseBagList);
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_ITEM_NUM, this, &M::ParseChangeItemNumRsp);
  ProtoController::addRecvCallback(E_MSG_ID_BAG_SWAP, this, &M::ParseSwap);
  ProtoController::addRecvCallback(E_MSG_ID_BAG_TIDY, this, &M::ParseTidy);
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &M::ParseMsgChangeNotify);
}

void BackPack_Module::ParseBagList(const Ref<TMsgRspBagList>& rsp) {
  if (!rsp || !rsp->vBagList.Present()) return Diagnostic::Error("TBagSlot error! BackPack");
  Replace(rsp->vBagList);
}

void BackPack_Module::ParseTidy(const Ref<TMsgRspTidyBag>& rsp) {
  if (rsp && rsp->iRet == 0) Replace(rsp->vBagList);
}

void BackPack_Module::Replace(const std::vector<Ref<TBagSlot>>& slots) {
  auto& items = GetModuleData()._Item;
  items.clear();
  for (const auto& slot : slots) {
    if (IsSound("list", slot->iItemID, slot->iItemCount, slot->usIndex)) items.push_back(ItemOf(*slot));
  }
  Changed();
}

// Several may be under way for one item: the oldest that fits is answered.
void BackPack_Module::ParseChangeItemNumRsp(const Ref<TMsgRspGetItem>& rsp) {
  if (!rsp) return;
  auto& removals = GetModuleData().removals;
  const auto removal = std::ranges::find_if(removals, [&](const auto& one) {
    const TMsgReqGetItem& request = *one.request;
    return request.iItemID == rsp->iItemID && request.usIndex == rsp->usIndex && request.iItemCount == rsp->iItemCount;
  });
  const bool isDiscard = removal != removals.end() && removal->isDiscard;
  if (removal != removals.end()) removals.erase(removal);
  if (rsp->iRet != 0) return ProtoErrorTip::ShowTips(rsp->iRet);
  if (isDiscard) {
    X2LBridge::Send_MLEvent_PropDiscard({.Numebr = -rsp->iItemCount,
                                         .Locaposint = rsp->usIndex,
                                         .IiD = rsp->iItemID,
                                         .Wear = rsp->shWear,
                                         .UID = rsp->lUniqID});
  }
  Changed();
}

void BackPack_Module::ParseSwap(const Ref<TMsgRspSwapBagItem>& rsp) {
  if (rsp && rsp->iRet == 0) {
    for (const auto& slot : {rsp->stSolt1, rsp->stSolt2}) {
      if (slot) OnSwapBagItem(*slot);
    }
  }
  Changed();  // also when it was refused: whatever was dragged lies where it was
}

void BackPack_Module::OnSwapBagItem(const TBagSlot& slot) {
  if (!IsSound("swap", slot.iItemID, slot.iItemCount, slot.usIndex)) return;
  auto& items = GetModuleData()._Item;
  const auto item = std::ranges::find(items, slot.usIndex, &PropData::Locaposint);
  if (item != items.end()) {
    *item = ItemOf(slot);
  } else {
    items.push_back(ItemOf(slot));
  }
  std::erase_if(items, [](const PropData& one) { return one.Numebr < 1; });
}

void BackPack_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news) {
  if (!news || !news->astChangeTypeList.Present()) return Diagnostic::Error("ParseMsgChangeNotify  backpack error!");
  for (const auto& type : news->astChangeTypeList) {
    if (type->usType != NotifyType_Item) continue;
    for (const auto& change : type->astChangeItemlist) Take(*change);
  }
  std::erase_if(GetModuleData()._Item, [](const PropData& item) { return item.Numebr < 1; });
  Changed();
  NPCTask_Module::RefreshCostTask();
}

// A run counts what its hero picks up; what waits for the warehouse it has counted already.
static void TellPicked(const PropData& item) {
  if (CGameBoot::IsBattleState()) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (item.Numebr < 1 || !row || row->iWarehouseSort != 0) return;
  }
  X2LBridge::Send_MLEvent_PropPick(item);
}

void BackPack_Module::Take(const TChangeItem& change) {
  if (!IsSound("change", change.iID, change.iCurCnt, change.usIndex)) return;
  const PropData fresh{.Numebr = change.iCurCnt,
                       .Locaposint = change.usIndex,
                       .IiD = change.iID,
                       .Wear = change.shWear,
                       .UID = change.lUniqID};
  auto& items = GetModuleData()._Item;
  bool found = false;
  for (PropData& item : items) {
    if (item.Locaposint != change.usIndex) continue;
    found = true;
    if (item.IiD == change.iID && (change.lUniqID == 0 || change.lUniqID == item.UID)) {
      item.Numebr = change.iCurCnt;  // its wear stays
    } else {
      item = fresh;
    }
    PropData gained = fresh;
    gained.Numebr = change.iChangeCnt;
    if (change.iChangeCnt > 0) TellPicked(gained);
  }
  if (found) return;
  items.push_back(fresh);
  TellPicked(fresh);
}
