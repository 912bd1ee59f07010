#include "lobby/bag/backpack_module.h"

#include <algorithm>
#include <climits>
#include <map>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "net/proto_controller.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"
#include "shell/do.h"
#include "shell/events/battle.h"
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
// Checks a slot that the server has sent. If its count is 0, the item's id doesn't matter.
bool IsValidSlot(const char* what, int id, int count, int slot) {
  if (slot >= 0 && count >= 0 && (count == 0 || CDTMgr::Instance().DT_Item.GetItemByID(id))) return true;
  Diagnostic::Error("BackPack {0}: item {1} count {2} slot {3}", what, id, count, slot);
  return false;
}
// For a slot with an item that this client doesn't know: the item that was there before is gone in any case.
void ClearSlot(std::vector<PropData>& items, int slot) {
  std::erase_if(items, [=](const PropData& one) { return one.Locaposint == slot; });
}

}  // namespace

// --- what is in the bag

const PropData* BackPack_Module::ModuleData::At(int slot) const {
  const auto found = std::ranges::find(_Item, slot, &PropData::Locaposint);
  return found == _Item.end() ? nullptr : &*found;
}

// The stack in item's own slot, if it still has enough. Otherwise the largest one: the server may have moved the item
// or merged its stack with others.
const PropData* BackPack_Module::ModuleData::Find(const PropData& item) const {
  const PropData* found = nullptr;
  for (const PropData& one : _Item) {
    if (one.IiD != item.IiD || (item.UID != 0 && one.UID != item.UID)) continue;
    if (one.Locaposint == item.Locaposint && one.Numebr >= item.Numebr) return &one;
    if (!found || found->Numebr < one.Numebr) found = &one;
  }
  return found;
}

int BackPack_Module::ModuleData::GetItemCount(int id) const {
  int count = 0;
  for (const PropData& item : _Item) {
    if (item.IiD == id) count += AvailableCount(item);
  }
  return count;
}

int BackPack_Module::ModuleData::GetAllItemCount(int id) const {
  if (id != int(CoinType::LumoCoin)) return GetItemCount(id);
  return int(std::min<uint32_t>(Player_Module::GetModule().GetModuleData().LumoCoin, INT_MAX));
}

std::optional<int> BackPack_Module::Capacity() {
  constexpr int capacity = 2001;
  return CDTMgr::Instance().DT_Global.Number(capacity);
}

bool BackPack_Module::IsBackPackFull(int id, int count) {
  const auto& items = GetModuleData()._Item;
  const auto capacity = Capacity();
  if (!capacity || int(items.size()) < *capacity) return false;
  // "<" is meant: in a full bag, what is picked up never fills a stack completely.
  return std::ranges::none_of(items,
                              [&](const PropData& item) { return item.IiD == id && count < maxStack - item.Numebr; });
}

void BackPack_Module::PublishBag() {
  const auto& items = GetModuleData()._Item;
  GetModuleData().ledger.OnBagChanged(items);
  BattleContext::Publish([&](BattleContext& run) { run.bag = items; });
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackProp);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
  NPCTask_Module::RefreshCostTask();
}

void BackPack_Module::ClearData() {
  Module::ClearData();
  dropped.clear();
  BattleContext::Publish([](BattleContext& run) { run.bag.clear(); });
}

// --- requests

void BackPack_Module::SendPropAllDataReq() {
  ProtoController::SendRequest(E_MSG_ID_GET_BAG_LIST, Make<TMsgReqBagList>(), this, &BackPack_Module::OnList,
                               OnRefusal::PassReply);
}

void BackPack_Module::RefreshIfStale() {
  if (GetModuleData().isStale && !ProtoController::IsPending(E_MSG_ID_GET_BAG_LIST)) SendPropAllDataReq();
}

// Puts an item that was in the bag on the ground before the hero.
void BackPack_Module::Drop(const PropData& item) {
  if (hasWorld)
    X2LBridge::Send_MLEvent_PropDiscard(item);
  else
    dropped.push_back(item);
}

// The same for an item that never got into the bag. The battle subtracts each dropped item from those that the hero
// carries, so it has to add this one first.
void BackPack_Module::DropAgain(const PropData& item) {
  if (hasWorld) X2LBridge::Send_MLEvent_PropPick(item);
  Drop(item);
}

void BackPack_Module::PickUp(const PropData& item) {
  if (IsBackPackFull(item.IiD, item.Numebr)) {
    DropAgain(item);
    return FloatTipsManager::Show("背包空间已满，无法拾取");
  }
  const auto change = GetModuleData().ledger.Begin(Change::PickUp, item);
  WhenSlotsAreKnown([=, this] { SendChange(change); });
}

// The request waits until the slots are known. If the item has gone by then, the change ends without one.
Ref<BagLedger::Change> BackPack_Module::TakeOut(Change::Kind kind, const PropData& item) {
  const auto change = GetModuleData().ledger.Begin(kind, item);
  WhenSlotsAreKnown([=, this] {
    const PropData* const there = GetModuleData().Find(change->item);
    // A stack is thrown away with whatever is left of it. But what is used may be a price, and is needed in full.
    const bool isEnough = there && (kind != Change::Consume || there->Numebr >= change->item.Numebr);
    if (!isEnough) return GetModuleData().ledger.End(change);
    change->item.Locaposint = there->Locaposint;
    change->item.Numebr = std::min(change->item.Numebr, there->Numebr);
    SendChange(change);
  });
  return change;
}

void BackPack_Module::SendChange(const Ref<Change>& change) {
  const auto request = Make<TMsgReqGetItem>();
  request->iItemID = change->item.IiD;
  request->iItemCount = change->SignedCount();
  request->usIndex = change->item.Locaposint;
  request->lUniqID = change->item.UID;
  request->shWear = change->item.Wear;
  ProtoController::SendRequest(E_MSG_ID_CHANGE_ITEM_NUM, request, this, &BackPack_Module::OnChanged, change,
                               OnRefusal::PassReply);
}

Ref<BagLedger::Change> BackPack_Module::Consume(const PropData& item) { return TakeOut(Change::Consume, item); }

// The battle decides whether the hero may eat now. If he may, it has the food taken out of the bag through Use. Until
// then, this food counts as eaten, so that the player can't eat it twice.
void BackPack_Module::Eat(PropData food) {
  food.Numebr = 1;
  const auto wish = GetModuleData().ledger.Begin(Change::TryEat, food);
  X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = food.IiD, .propID = food.IiD, .localPosInt = food.Locaposint});
  // Cores handle their events in order. So when this action comes back, the battle has decided, and Use has been
  // called.
  DoOnLogicCore([wish] { DoOnMainCore([wish] { GetModule().GetModuleData().ledger.End(wish); }); });
}

void BackPack_Module::SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType, bool isTaken) {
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
  Earnings_Module::GetModule().AddRunReward(request, isTaken);
}

// The reply itself changes nothing: the server's notification brings the new items.
void BackPack_Module::OnEarned(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&) {}

bool BackPack_Module::IsTool(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && (row->iUseType == 1 || row->iUseType == 2);  // axes and pickaxes
}

bool BackPack_Module::IsWarehouseItem(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && row->iWarehouseSort != 0 && !IsTool(id);
}

// Leaves out coins and what goes into the warehouse: they never come into the bag.
BackPack_Module::Changes BackPack_Module::ExpectItems(const std::vector<PropData>& items) {
  Changes changes;
  for (const PropData& item : items) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (row && !IsWarehouseItem(item.IiD) && !Player_Module::IsCoin(item.IiD))
      changes.push_back(GetModuleData().ledger.Begin(Change::Earn, item));
  }
  return changes;
}

// If the request was refused or its reply was lost, a new list of the bag shows whether the items have come.
void BackPack_Module::EndExpecting(const Changes& changes, bool haveCome) {
  if (changes.empty()) return;
  for (const auto& change : changes) {
    change->isLost = !haveCome;
    if (haveCome) GetModuleData().ledger.Confirm(change);
  }
  if (haveCome) return RunQueued();
  SendPropAllDataReq();
}

bool BackPack_Module::Discard(const PropData& item) {
  const ModuleData& data = GetModuleData();
  const PropData* const now = data.At(item.Locaposint);
  if (!now || now->IiD != item.IiD || now->UID != item.UID) return false;
  if (HeldWeapons_Module::GetModule().Holds(item.IiD)) return false;
  const int count = data.AvailableCount(*now);
  PropData rest = *now;
  rest.Numebr = count;
  if (count > 0) TakeOut(Change::Discard, rest);  // 0: all of it is being taken out already
  return true;
}

// --- moving items

void BackPack_Module::WhenSlotsAreKnown(std::function<void()> then) {
  GetModuleData().queued.push_back(std::move(then));
  RefreshIfStale();
  RunQueued();
}

void BackPack_Module::RunQueued() {
  ModuleData& data = GetModuleData();
  while (!data.queued.empty() && data.ledger.AreSlotsKnown()) {
    const auto next = std::move(data.queued.front());
    data.queued.erase(data.queued.begin());
    next();
  }
}

// In the bag's window, a large item (iItemSortType from 5 on) changes places with another one only if it is dropped on
// the shortcut bar. An empty slot takes it in any case.
void BackPack_Module::Move(const PropData& item, int to, bool isInBag) {
  WhenSlotsAreKnown([=, this] {
    const PropData* const there = GetModuleData().Find(item);
    const auto row = there ? CDTMgr::Instance().DT_Item.GetItemByID(item.IiD) : nullptr;
    const bool isLarge = row && row->iItemSortType >= 5, staysInBag = isInBag && to >= shortcutCount;
    if (there && (!isLarge || !staysInBag || !GetModuleData().At(to))) SendPropSwapReq(there->Locaposint, to);
  });
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (index1 == index2) return;
  const auto request = Make<TMsgReqSwapBagItem>();
  request->usIndex1 = index1;
  request->usIndex2 = index2;
  const auto move = GetModuleData().ledger.Begin(Change::Move);
  ProtoController::SendRequest(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped, move,
                               OnRefusal::PassReply);
}

void BackPack_Module::SendPropTidyReq() {
  const auto request = Make<TMsgReqTidyBag>();
  if (ProtoController::IsPending(E_MSG_ID_BAG_TIDY, *request)) return;
  const auto move = GetModuleData().ledger.Begin(Change::Move);
  ProtoController::SendRequest(E_MSG_ID_BAG_TIDY, request, this, &BackPack_Module::OnTidied, move,
                               OnRefusal::PassReply);
}

// Tells the server the tool's new wear. A tool that is worn out (below 1) leaves the bag at once, without a reply.
void BackPack_Module::UpdateItemWear(const PropData& tool) {
  WhenSlotsAreKnown([=, this] {
    auto& items = GetModuleData()._Item;
    const auto item =
        std::ranges::find_if(items, [&](const PropData& one) { return one.IiD == tool.IiD && one.UID == tool.UID; });
    if (item == items.end() || GetModuleData().AvailableCount(*item) < 1) return;  // it is being taken out
    item->Wear = tool.Wear;
    Battle_Module::GetModule().SendUpdateItemWear(*item);
    if (item->Wear < 1) items.erase(item);
    PublishBag();
  });
}

// --- replies and notifications

void BackPack_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &BackPack_Module::ParseMsgChangeNotify);
}

void BackPack_Module::OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply) {
  GetModuleData().isStale = !reply || reply->iRet != 0;
  if (GetModuleData().isStale) return Diagnostic::Error("TBagSlot error! BackPack");
  Replace(reply->vBagList);
  RunQueued();
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& move) {
  if (reply && reply->iRet == 0) Replace(reply->vBagList);
  EndMove(move, bool(reply));
}

// Takes over the whole bag. `slots` may be empty, as some servers leave out the list of an empty bag.
void BackPack_Module::Replace(const std::vector<Ref<TBagSlot>>& slots) {
  auto& items = GetModuleData()._Item;
  std::map<std::pair<int, int64_t>, int> known;  // counts by id and unique number
  for (const PropData& item : std::exchange(items, {})) known[{item.IiD, item.UID}] += item.Numebr;
  for (const auto& slot : slots) {
    if (IsValidSlot("list", slot->iItemID, slot->iItemCount, slot->usIndex)) items.push_back(ItemOf(*slot));
  }
  for (PropData item : items) {  // the battle gets those whose notification was lost
    int& rest = known[{item.IiD, item.UID}];
    const int fresh = std::max(item.Numebr - rest, 0);
    rest -= item.Numebr - fresh;
    item.Numebr = fresh;
    if (fresh > 0) AddToBattle(item);
  }
  for (const auto& change : GetModuleData().ledger.ResolveLost(items)) DropRest(*change);
  PublishBag();
}

void BackPack_Module::OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& asked) {
  if (!reply) asked->isLost = true;
  const Ref change = reply ? GetModuleData().ledger.HandleReply(asked, *reply) : nullptr;
  if (!change) return;
  DropRest(*change);
  if (reply->iRet != 0) return ProtoErrorTip::ShowTips(reply->iRet);
  PublishBag();
}

// Puts on the ground what the server did not take into the bag, and what it took out because the player threw it away.
void BackPack_Module::DropRest(const Change& change) {
  PropData item = change.item;
  if (change.kind == Change::PickUp && (item.Numebr -= change.doneCount) > 0) DropAgain(item);
  if (change.kind == Change::Discard && (item.Numebr = change.doneCount) > 0) Drop(item);
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply,
                                const Ref<Change>& move) {
  if (reply && reply->iRet != 0) ProtoErrorTip::ShowTips(reply->iRet);
  if (reply && reply->iRet == 0) {
    for (const auto& slot : {reply->stSolt1, reply->stSolt2}) {
      if (slot) OnSwapBagItem(*slot);
    }
  }
  PublishBag();  // also if it was refused: the windows show the unchanged bag
  EndMove(move, bool(reply));
}

void BackPack_Module::EndMove(const Ref<Change>& move, bool isReplied) {
  move->isLost = !isReplied;
  if (isReplied) GetModuleData().ledger.End(move);
  RunQueued();
}

void BackPack_Module::OnSwapBagItem(const TBagSlot& slot) {
  auto& items = GetModuleData()._Item;
  if (!IsValidSlot("swap", slot.iItemID, slot.iItemCount, slot.usIndex)) return ClearSlot(items, slot.usIndex);
  const auto item = std::ranges::find(items, slot.usIndex, &PropData::Locaposint);
  if (item != items.end()) {
    *item = ItemOf(slot);
  } else {
    items.push_back(ItemOf(slot));
  }
  std::erase_if(items, [](const PropData& one) { return one.Numebr < 1; });
}

void BackPack_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news) {
  for (const auto& type : news->astChangeTypeList) {
    if (type->usType != NotifyType_Item) continue;
    for (const auto& change : type->astChangeItemlist) ApplyChange(*change);
  }
  std::erase_if(GetModuleData()._Item, [](const PropData& item) { return item.Numebr < 1; });
  PublishBag();
}

// Tells the battle that the hero carries this item now. A run has counted loot for the warehouse already, when the hero
// picked it up. Without a world nothing is sent: the next one begins with the whole bag.
void BackPack_Module::AddToBattle(const PropData& item) const {
  if (!hasWorld) return;
  if (CGameBoot::IsBattleState()) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (item.Numebr < 1 || !row || GoesToWarehouse(*row, item.UID)) return;
  }
  X2LBridge::Send_MLEvent_PropPick(item);
}

// Takes over the new content of one slot.
void BackPack_Module::ApplyChange(const TChangeItem& change) {
  auto& items = GetModuleData()._Item;
  if (!IsValidSlot("change", change.iID, change.iCurCnt, change.usIndex)) return ClearSlot(items, change.usIndex);
  const PropData fresh{.Numebr = change.iCurCnt,
                       .Locaposint = change.usIndex,
                       .IiD = change.iID,
                       .Wear = change.shWear,
                       .UID = change.lUniqID};
  bool found = false;
  for (PropData& item : items) {
    if (item.Locaposint != change.usIndex) continue;
    found = true;
    if (item.IiD == change.iID && (change.lUniqID == 0 || change.lUniqID == item.UID)) {
      item.Numebr = change.iCurCnt;  // keeps its wear
    } else {
      item = fresh;
    }
    PropData gained = fresh;
    gained.Numebr = change.iChangeCnt;
    if (change.iChangeCnt > 0) AddToBattle(gained);
  }
  if (found) return;
  items.push_back(fresh);
  AddToBattle(fresh);
}

// --- the battle

void BackPack_Module::OnWorldReady() {
  hasWorld = true;
  // The bag may have changed while the world was loading. In a team, DoInSoloWorld does nothing: all devices must keep
  // the same bags.
  DoInSoloWorld([bag = GetModuleData()._Item] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world ? world->EntHost() : nullptr);
    if (hero) hero->BattleData().InitItemFromBackpack(bag);
  });
  GetModuleData().ledger.End(Change::TryEat);  // the old world will not decide any more
  for (const PropData& item : std::exchange(dropped, {})) DropAgain(item);
}
