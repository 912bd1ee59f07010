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

PropData ToStack(const TBagSlot& slot) {
  return {.Numebr = slot.iItemCount,
          .Locaposint = slot.usIndex,
          .IiD = slot.iItemID,
          .Wear = slot.shWear,
          .UID = slot.lUniqID};
}

// Checks a slot that the server has sent. If its count is 0, the item's id doesn't matter. messageKind: for the log.
bool IsValidSlot(const char* messageKind, int id, int count, int slot) {
  if (slot >= 0 && count >= 0 && (count == 0 || CDTMgr::Instance().DT_Item.GetItemByID(id))) return true;
  Diagnostic::Error("BackPack {0}: item {1} count {2} slot {3}", messageKind, id, count, slot);
  return false;
}

void ClearSlot(std::vector<PropData>& stacks, int slot) {
  std::erase_if(stacks, [=](const PropData& stack) { return stack.Locaposint == slot; });
}

}  // namespace

// --- what is in the bag

const PropData* BackPack_Module::ModuleData::At(int slot) const {
  const auto found = std::ranges::find(_Item, slot, &PropData::Locaposint);
  return found == _Item.end() ? nullptr : &*found;
}

// Returns the stack in the item's own slot, if it still has enough. Otherwise the largest stack: the server may have
// moved the item or merged its stack with others.
const PropData* BackPack_Module::ModuleData::Find(const PropData& item) const {
  const PropData* largest = nullptr;
  for (const PropData& stack : _Item) {
    if (stack.IiD != item.IiD || (item.UID != 0 && stack.UID != item.UID)) continue;
    if (stack.Locaposint == item.Locaposint && stack.Numebr >= item.Numebr) return &stack;
    if (!largest || largest->Numebr < stack.Numebr) largest = &stack;
  }
  return largest;
}

int BackPack_Module::ModuleData::GetItemCount(int id) const {
  int count = 0;
  for (const PropData& stack : _Item) {
    if (stack.IiD == id) count += AvailableCount(stack);
  }
  return count;
}

int BackPack_Module::ModuleData::GetAllItemCount(int id) const {
  if (id != int(CoinType::LumoCoin)) return GetItemCount(id);
  return int(std::min<uint32_t>(Player_Module::GetModule().GetModuleData().LumoCoin, INT_MAX));
}

std::optional<int> BackPack_Module::Capacity() {
  constexpr int capacityRow = 2001;
  return CDTMgr::Instance().DT_Global.Number(capacityRow);
}

bool BackPack_Module::IsBackPackFull(int id, int count) {
  const auto& stacks = GetModuleData()._Item;
  const auto capacity = Capacity();
  if (!capacity) return false;  // without a valid number, there is no limit
  const bool hasFreeSlot = int(stacks.size()) < *capacity;
  if (hasFreeSlot) return false;
  return std::ranges::none_of(
      stacks, [&](const PropData& stack) { return stack.IiD == id && count <= maxStack - stack.Numebr; });
}

void BackPack_Module::PublishBag() {
  const auto& stacks = GetModuleData()._Item;
  GetModuleData().ledger.OnBagChanged(stacks);
  BattleContext::Publish([&](BattleContext& context) { context.bag = stacks; });
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackProp);  // to the bag's window and others that count items
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);   // to the windows with a shortcut bar
  NPCTask_Module::RefreshCostTask();                            // the tasks for which the player has to bring items
}

void BackPack_Module::ClearData() {
  Module::ClearData();
  dropped.clear();
  BattleContext::Publish([](BattleContext& context) { context.bag.clear(); });
}

// --- requests

void BackPack_Module::SendPropAllDataReq() {
  ProtoController::SendRequest(E_MSG_ID_GET_BAG_LIST, Make<TMsgReqBagList>(), this, &BackPack_Module::OnList);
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
// carries. So this item has to be added first.
void BackPack_Module::DropAgain(const PropData& item) {
  if (hasWorld) X2LBridge::Send_MLEvent_PropPick(item);
  Drop(item);
}

void BackPack_Module::PickUp(const PropData& item, int lostRequests) {
  if (IsBackPackFull(item.IiD, item.Numebr)) {
    DropAgain(item);
    return FloatTipsManager::Show("背包空间已满，无法拾取");  // "the bag is full"
  }
  const auto change = GetModuleData().ledger.Begin(Change::PickUp, item);
  change->lostRequests = lostRequests;
  WhenSlotsAreKnown([=, this] { SendChange(change); });
}

// The request waits until the slots are known. If the item is gone by then, the change ends without a request.
Ref<BagLedger::Change> BackPack_Module::TakeOut(Change::Kind kind, const PropData& item) {
  const auto change = GetModuleData().ledger.Begin(kind, item);
  WhenSlotsAreKnown([=, this] {
    const PropData* const stack = GetModuleData().Find(change->item);
    // If there are fewer items by now, the rest can still be thrown away. But a price has to be paid in full.
    const bool isEnough = stack && (kind != Change::Consume || stack->Numebr >= change->item.Numebr);
    if (!isEnough) return GetModuleData().ledger.End(change);
    change->item.Locaposint = stack->Locaposint;
    change->item.Numebr = std::min(change->item.Numebr, stack->Numebr);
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
                               OnRefusal::CallbackHandlesError);
}

Ref<BagLedger::Change> BackPack_Module::Consume(const PropData& item) { return TakeOut(Change::Consume, item); }

// The battle decides whether the hero may eat now. If he may, it posts an event that calls Consume(). Until then, this
// food counts as eaten, so that the player can't eat it twice.
void BackPack_Module::Eat(PropData food) {
  food.Numebr = 1;
  const auto attempt = GetModuleData().ledger.Begin(Change::TryEat, food);
  X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = food.IiD, .propID = food.IiD, .localPosInt = food.Locaposint});
  // Cores handle their events in order. So when this action comes back, the battle has decided, and Consume() has been
  // called.
  DoOnLogicCore([attempt] { DoOnMainCore([attempt] { GetModule().GetModuleData().ledger.End(attempt); }); });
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
  constexpr int axe = 1, pickaxe = 2;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && (row->iUseType == axe || row->iUseType == pickaxe);
}

bool BackPack_Module::IsWarehouseItem(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && row->iWarehouseSort != 0 && !IsTool(id);
}

// Coins and items of the warehouse never come into the bag, so they are left out.
BackPack_Module::Changes BackPack_Module::ExpectItems(const std::vector<PropData>& items) {
  Changes changes;
  for (const PropData& item : items) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (row && !IsWarehouseItem(item.IiD) && !Player_Module::IsCoin(item.IiD))
      changes.push_back(GetModuleData().ledger.Begin(Change::Earn, item));
  }
  return changes;
}

void BackPack_Module::EndExpecting(const Changes& changes, bool areGranted) {
  if (changes.empty()) return;
  if (areGranted) {
    for (const auto& change : changes) GetModuleData().ledger.Confirm(change);
    RunQueued();
  } else {  // refused or without a reply: a new list of the bag shows whether the items have come
    for (const auto& change : changes) change->isLost = true;
    SendPropAllDataReq();
  }
}

bool BackPack_Module::Discard(const PropData& stack) {
  const ModuleData& data = GetModuleData();
  const PropData* const current = data.At(stack.Locaposint);
  const bool isStillThere = current && current->IiD == stack.IiD && current->UID == stack.UID;
  if (!isStillThere || HeldWeapons_Module::GetModule().Holds(stack.IiD)) return false;
  PropData discarded = *current;
  discarded.Numebr = data.AvailableCount(*current);
  if (discarded.Numebr > 0) TakeOut(Change::Discard, discarded);  // 0: the whole stack is being taken out already
  return true;
}

// --- moving items

// While items are being moved or earned, or after a lost reply, the client doesn't know which slot has which item. Then
// the action waits.
void BackPack_Module::WhenSlotsAreKnown(std::function<void()> action) {
  GetModuleData().queued.push_back(std::move(action));
  RefreshIfStale();
  RunQueued();
}

void BackPack_Module::RunQueued() {
  ModuleData& data = GetModuleData();
  while (!data.queued.empty() && data.ledger.AreSlotsKnown()) {
    const auto action = std::move(data.queued.front());
    data.queued.erase(data.queued.begin());
    action();
  }
}

void BackPack_Module::Move(const PropData& item, int toSlot) {
  WhenSlotsAreKnown([=, this] {
    if (const PropData* const stack = GetModuleData().Find(item)) SendPropSwapReq(stack->Locaposint, toSlot);
  });
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (index1 == index2) return;
  const auto request = Make<TMsgReqSwapBagItem>();
  request->usIndex1 = index1;
  request->usIndex2 = index2;
  const auto move = GetModuleData().ledger.Begin(Change::Move);
  ProtoController::SendRequest(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped, move,
                               OnRefusal::CallbackHandlesError);
}

void BackPack_Module::SendPropTidyReq() {
  const auto request = Make<TMsgReqTidyBag>();
  if (ProtoController::IsPending(E_MSG_ID_BAG_TIDY, *request)) return;
  const auto move = GetModuleData().ledger.Begin(Change::Move);
  ProtoController::SendRequest(E_MSG_ID_BAG_TIDY, request, this, &BackPack_Module::OnTidied, move,
                               OnRefusal::CallbackHandlesError);
}

// Tells the server the tool's new wear. A tool that is worn out (below 1) leaves the bag at once, without a reply.
void BackPack_Module::UpdateItemWear(const PropData& tool) {
  WhenSlotsAreKnown([=, this] {
    auto& stacks = GetModuleData()._Item;
    const auto stack = std::ranges::find_if(
        stacks, [&](const PropData& candidate) { return candidate.IiD == tool.IiD && candidate.UID == tool.UID; });
    if (stack == stacks.end()) return;
    const bool isBeingTakenOut = GetModuleData().AvailableCount(*stack) < 1;
    if (isBeingTakenOut) return;
    stack->Wear = tool.Wear;
    Battle_Module::GetModule().SendUpdateItemWear(*stack);
    if (stack->Wear < 1) stacks.erase(stack);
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
  ReplaceBag(reply->vBagList);
  // In the next frame: if this callback belongs to a Refresh(), requests that it makes count as lists. But the queued
  // ones are the player's own.
  CGameBoot::AddTaskInMainThread([this] { RunQueued(); });
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& move) {
  if (reply && reply->iRet == 0) ReplaceBag(reply->vBagList);
  EndMove(move, bool(reply));
}

// Takes over the whole bag from the server. Some servers leave out the list of an empty bag.
void BackPack_Module::ReplaceBag(const std::vector<Ref<TBagSlot>>& slots) {
  auto& stacks = GetModuleData()._Item;
  std::map<BagLedger::ItemKey, int> oldCounts;
  for (const PropData& stack : std::exchange(stacks, {})) oldCounts[{stack.IiD, stack.UID}] += stack.Numebr;
  for (const auto& slot : slots) {
    if (IsValidSlot("list", slot->iItemID, slot->iItemCount, slot->usIndex)) stacks.push_back(ToStack(*slot));
  }
  // The battle gets the items that are new: their notification was lost.
  for (PropData stack : stacks) {
    int& oldCount = oldCounts[{stack.IiD, stack.UID}];  // without those that earlier stacks have explained
    const int knownCount = std::min(stack.Numebr, oldCount);
    oldCount -= knownCount;
    stack.Numebr -= knownCount;
    if (stack.Numebr > 0) AddToBattle(stack);
  }
  for (const auto& change : GetModuleData().ledger.ResolveLost(stacks)) EndLost(*change);
  PublishBag();
}

void BackPack_Module::OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply, const Ref<Change>& oldest) {
  if (!reply) {
    oldest->isLost = true;  // the next list of the bag tells the result
    return;
  }
  const Ref change = GetModuleData().ledger.HandleReply(oldest, *reply);
  if (!change) return;
  DropRest(*change);
  if (reply->iRet != 0) return ProtoErrorTip::ShowTips(reply->iRet);
  PublishBag();
}

// Puts on the ground what the server did not take into the bag, and what it took out because the player threw it away.
void BackPack_Module::DropRest(const Change& change) {
  PropData item = change.item;
  if (change.kind == Change::PickUp) {
    item.Numebr -= change.doneCount;
    if (item.Numebr > 0) DropAgain(item);
  }
  if (change.kind == Change::Discard) {
    item.Numebr = change.doneCount;
    if (item.Numebr > 0) Drop(item);
  }
}

// Items that the hero has picked up while the lobby server was down are requested again. If they fell to the ground
// now, he might never see them: he may be in a fight or on his way out of the map, or his run may be over.
void BackPack_Module::EndLost(const Change& change) {
  constexpr int maxRepetitions = 2;  // the request itself may be what makes the server close the connection
  PropData missing = change.item;
  missing.Numebr -= change.doneCount;
  const bool isRepeated = change.kind == Change::PickUp && missing.Numebr > 0 && change.lostRequests < maxRepetitions;
  if (isRepeated)
    PickUp(missing, change.lostRequests + 1);
  else
    DropRest(change);
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply,
                                const Ref<Change>& move) {
  const bool isRefused = reply && reply->iRet != 0;
  if (isRefused) ProtoErrorTip::ShowTips(reply->iRet);
  if (reply && !isRefused) {
    for (const auto& slot : {reply->stSolt1, reply->stSolt2}) {
      if (slot) OnSwapBagItem(*slot);
    }
  }
  PublishBag();  // also after a refusal: the windows show the unchanged bag
  EndMove(move, bool(reply));
}

void BackPack_Module::EndMove(const Ref<Change>& move, bool hasReply) {
  move->isLost = !hasReply;
  if (hasReply) GetModuleData().ledger.End(move);
  RunQueued();
}

// Takes over the new content of a slot after a swap. If its item isn't valid, the old one is gone in any case.
void BackPack_Module::OnSwapBagItem(const TBagSlot& slot) {
  auto& stacks = GetModuleData()._Item;
  if (!IsValidSlot("swap", slot.iItemID, slot.iItemCount, slot.usIndex)) return ClearSlot(stacks, slot.usIndex);
  const auto stack = std::ranges::find(stacks, slot.usIndex, &PropData::Locaposint);
  if (stack != stacks.end()) {
    *stack = ToStack(slot);
  } else {
    stacks.push_back(ToStack(slot));
  }
  std::erase_if(stacks, [](const PropData& candidate) { return candidate.Numebr < 1; });
}

void BackPack_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  for (const auto& group : notification->astChangeTypeList) {
    if (group->usType != NotifyType_Item) continue;
    for (const auto& change : group->astChangeItemlist) ApplyChange(*change);
  }
  std::erase_if(GetModuleData()._Item, [](const PropData& stack) { return stack.Numebr < 1; });
  PublishBag();
}

// Tells the battle that the hero carries this item now. A run leaves out loot for the warehouse, which it has counted
// when the hero picked it up. Without a world nothing is sent: the next one begins with the whole bag.
void BackPack_Module::AddToBattle(const PropData& item) const {
  if (!hasWorld) return;
  if (CGameBoot::IsBattleState()) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (item.Numebr < 1 || !row || GoesToWarehouse(*row, item.UID)) return;
  }
  X2LBridge::Send_MLEvent_PropPick(item);
}

// Takes over the new content of a slot from a notification. If its item isn't valid, the old one is gone in any case.
void BackPack_Module::ApplyChange(const TChangeItem& change) {
  auto& stacks = GetModuleData()._Item;
  if (!IsValidSlot("change", change.iID, change.iCurCnt, change.usIndex)) return ClearSlot(stacks, change.usIndex);
  const PropData newStack{.Numebr = change.iCurCnt,
                          .Locaposint = change.usIndex,
                          .IiD = change.iID,
                          .Wear = change.shWear,
                          .UID = change.lUniqID};
  bool wasInUse = false;
  for (PropData& stack : stacks) {
    if (stack.Locaposint != change.usIndex) continue;
    wasInUse = true;
    const bool isSameItem = stack.IiD == change.iID && (change.lUniqID == 0 || change.lUniqID == stack.UID);
    if (isSameItem)
      stack.Numebr = change.iCurCnt;  // keeps its wear, which the client may know better
    else
      stack = newStack;
    PropData gained = newStack;
    gained.Numebr = change.iChangeCnt;
    if (gained.Numebr > 0) AddToBattle(gained);
  }
  if (wasInUse) return;
  stacks.push_back(newStack);
  AddToBattle(newStack);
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
  // The previous world has ended, so it can't decide any more whether the hero may eat: the food stays in the bag.
  GetModuleData().ledger.End(Change::TryEat);
  for (const PropData& item : std::exchange(dropped, {})) DropAgain(item);
}
