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
#include "platform/engine/engine.h"
#include "platform/extract_if.h"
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
PropData ToStack(const TChangeItem& slot) {
  return {
      .Numebr = slot.iCurCnt, .Locaposint = slot.usIndex, .IiD = slot.iID, .Wear = slot.shWear, .UID = slot.lUniqID};
}

// True for items of the same kind. If `item` has a unique id, only this tool matches.
bool IsSameItem(const PropData& stack, const PropData& item) {
  return stack.IiD == item.IiD && (item.UID == 0 || stack.UID == item.UID);
}

// Checks a stack that the server has sent. If its count is 0, the item's id doesn't matter. messageKind: for the log.
bool IsValid(const PropData& stack, const char* messageKind) {
  const bool isKnown = stack.Numebr == 0 || CDTMgr::Instance().DT_Item.GetItemByID(stack.IiD);
  if (stack.Locaposint >= 0 && stack.Numebr >= 0 && isKnown) return true;
  Diagnostic::Error("BackPack {0}: item {1} count {2} slot {3}", messageKind, stack.IiD, stack.Numebr,
                    stack.Locaposint);
  return false;
}

// Replaces the content of a slot. False: the new one isn't valid, so the slot is empty now.
// old name: OnSwapBagItem
bool ReplaceSlot(std::vector<PropData>& stacks, PropData newStack, const char* messageKind) {
  const bool isValid = IsValid(newStack, messageKind);
  if (!isValid) newStack.Numebr = 0;
  const auto oldStack = std::ranges::find(stacks, newStack.Locaposint, &PropData::Locaposint);
  if (oldStack == stacks.end())
    stacks.push_back(newStack);
  else
    *oldStack = newStack;
  std::erase_if(stacks, [](const PropData& stack) { return stack.Numebr < 1; });
  return isValid;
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
    if (!IsSameItem(stack, item)) continue;
    if (stack.Locaposint == item.Locaposint && stack.Numebr >= item.Numebr) return &stack;
    if (!largest || largest->Numebr < stack.Numebr) largest = &stack;
  }
  return largest;
}

bool BackPack_Module::ModuleData::IsAnyRequest(Change::State state) const {
  return std::ranges::find(requested, state, &Change::state) != requested.end();
}

int BackPack_Module::ModuleData::CountItems(const PropData& item) const {
  int count = 0;
  for (const PropData& stack : _Item) {
    if (IsSameItem(stack, item)) count += stack.Numebr;
  }
  return count;
}

int BackPack_Module::ModuleData::CountDone(const Change& change) const {
  if (change.state == Change::Queued) return 0;
  const int added = CountItems(change.item) - change.countBefore;
  return std::clamp(change.IsRemoval() ? -added : added, 0, change.item.Numebr);
}

int BackPack_Module::ModuleData::AvailableCount(const PropData& stack) const {
  int count = stack.Numebr;
  for (const auto* const changes : {&requested, &queued}) {
    for (const auto& change : *changes) {
      const PropData* const source = change->IsRemoval() ? Find(change->item) : nullptr;
      const bool isFromThisStack = source && source->Locaposint == stack.Locaposint;
      if (isFromThisStack) count -= change->item.Numebr - CountDone(*change);
    }
  }
  return std::max(count, 0);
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

bool BackPack_Module::IsTool(int id) {
  constexpr int axe = 1, pickaxe = 2;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && (row->iUseType == axe || row->iUseType == pickaxe);
}

bool BackPack_Module::IsWarehouseItem(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && row->iWarehouseSort != 0 && !IsTool(id);
}

void BackPack_Module::PublishBag() {
  const auto& stacks = GetModuleData()._Item;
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

// --- what the player does

void BackPack_Module::PickUp(const PropData& item) {
  if (IsBackPackFull(item.IiD, item.Numebr)) {
    DropUncarried(item);
    return FloatTipsManager::Show("背包空间已满，无法拾取");  // "the bag is full"
  }
  Queue(Make<Change>(Change::PickUp, item));
}

Ref<BackPack_Module::Change> BackPack_Module::Consume(const PropData& item) {
  const auto change = Make<Change>(Change::Consume, item);
  Queue(change);
  return change;
}

bool BackPack_Module::Discard(const PropData& stack) {
  const ModuleData& data = GetModuleData();
  const PropData* const current = data.At(stack.Locaposint);
  const bool isStillThere = current && current->IiD == stack.IiD && current->UID == stack.UID;
  if (!isStillThere || HeldWeapons_Module::GetModule().Holds(stack.IiD)) return false;
  PropData discarded = *current;
  discarded.Numebr = data.AvailableCount(*current);
  if (discarded.Numebr > 0) Queue(Make<Change>(Change::Discard, discarded));  // 0: the stack is leaving already
  return true;
}

void BackPack_Module::Move(const PropData& item, int toSlot) {
  PropData movedItem = item;
  movedItem.Numebr = 0;  // a move changes no count
  const auto move = Make<Change>(Change::Move, movedItem);
  move->toSlot = toSlot;
  Queue(move);
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (const PropData* const stack = GetModuleData().At(index1)) Move(*stack, index2);
}

void BackPack_Module::SendPropTidyReq() {
  const auto& queued = GetModuleData().queued;
  const bool isRepeated = !queued.empty() && queued.back()->kind == Change::Tidy;
  if (!isRepeated) Queue(Make<Change>(Change::Tidy));
}

// While items are to be moved, and after a lost reply, the client doesn't know which slot has which item.
void BackPack_Module::WhenSlotsAreKnown(std::function<void()> action) {
  const auto hidesSlots = [](const Ref<Change>& change) {
    return change->state == Change::Lost || change->kind == Change::Move || change->kind == Change::Tidy ||
           change->kind == Change::Action;  // actions keep their order
  };
  const ModuleData& data = GetModuleData();
  const bool areSlotsKnown =
      std::ranges::none_of(data.requested, hidesSlots) && std::ranges::none_of(data.queued, hidesSlots);
  if (areSlotsKnown) return action();
  const auto change = Make<Change>(Change::Action);
  change->action = std::move(action);
  Queue(change);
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

void BackPack_Module::SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType) {
  Earnings_Module::GetModule().StoreRunReward(props, orginType);
  Earnings_Module::GetModule().ClaimStoredReward();
}

// --- the queue

void BackPack_Module::Queue(const Ref<Change>& change) {
  ModuleData& data = GetModuleData();
  RefreshIfStale();  // otherwise, a refused list only comes after a pause
  data.queued.push_back(change);
  // If there are other changes, a turn is queued already, or follows their replies.
  const bool isAlone = data.queued.size() == 1 && data.requested.empty();
  if (isAlone) QueueTurn();
}

void BackPack_Module::QueueTurn() {
  ProtoController::RunInTurn([this] { OnTurn(); });
}

// Ends what was requested as soon as the bag shows it, and then sends the next request. While a list or a reply is to
// come, this does nothing: it will request another turn. After a lost reply, ProtoController has called Refresh()
// before this turn.
void BackPack_Module::OnTurn() {
  const ModuleData& data = GetModuleData();
  if (data.isStale || data.IsAnyRequest(Change::Pending)) return;
  const bool isShown = std::ranges::all_of(data.requested, [&](const Ref<Change>& change) {
    return change->state == Change::Failed || data.CountDone(*change) == change->item.Numebr;
  });
  if (isShown) {
    EndRequested();
    return SendNext();
  }
  // The notification about the bag may come after the reply, or get lost.
  const bool mayStillCome = Time::RealNow() < data.notificationDeadline;
  if (mayStillCome)
    QueueTurn();
  else
    SendPropAllDataReq();
}

// Sends the next request. Moves, tidying and actions go alone. Other changes go together with all queued ones of their
// kind, which overtake the rest of the queue. Otherwise, the bag would fall behind if the server is slow.
void BackPack_Module::SendNext() {
  auto& queued = GetModuleData().queued;
  auto& requested = GetModuleData().requested;
  while (requested.empty() && !queued.empty()) {
    const Ref first = queued.front();
    const bool goesAlone = !first->IsRemoval() && first->kind != Change::PickUp;
    // A new tool only gets its unique id from the server, so it could be taken for a used one that comes with it.
    const auto group = ExtractIf(queued, [&](const Ref<Change>& change) {
      const bool isSameKind = change->kind == first->kind && change->item.UID == first->item.UID;
      return change == first || (isSameKind && !goesAlone);
    });
    if (first->kind == Change::Action) {
      QueueTurn();  // first, since the action may throw
      return first->action();
    }
    for (const auto& change : group) {
      const bool isSent = SendRequest(change);
      change->state = isSent ? Change::Pending : Change::Failed;
      if (isSent) requested.push_back(change);
    }
  }
}

// Returns false if there is nothing to request any more, for example because the item is gone.
bool BackPack_Module::SendRequest(const Ref<Change>& change) {
  PropData& item = change->item;
  const bool namesItsSlot = change->IsRemoval() || change->kind == Change::Move;
  if (namesItsSlot) {
    const PropData* const stack = GetModuleData().Find(item);
    // If there are fewer items by now, the rest can still be thrown away. But a price has to be paid in full.
    if (!stack || (change->kind == Change::Consume && stack->Numebr < item.Numebr)) return false;
    item.Locaposint = stack->Locaposint;
    item.Numebr = std::min(item.Numebr, stack->Numebr);
  }
  if (change->kind == Change::Tidy) {
    ProtoController::SendRequest(E_MSG_ID_BAG_TIDY, Make<TMsgReqTidyBag>(), this, &BackPack_Module::OnTidied, change,
                                 OnRefusal::CallbackHandlesError);
  } else if (change->kind == Change::Move) {
    if (item.Locaposint == change->toSlot) return false;
    const auto request = Make<TMsgReqSwapBagItem>();
    request->usIndex1 = item.Locaposint;
    request->usIndex2 = change->toSlot;
    ProtoController::SendRequest(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped, change,
                                 OnRefusal::CallbackHandlesError);
  } else {
    RequestCountChange(change);
  }
  return true;
}

// Requests that items come into the bag or leave it.
void BackPack_Module::RequestCountChange(const Ref<Change>& change) {
  const PropData& item = change->item;
  ++change->requests;
  change->countBefore = GetModuleData().CountItems(item);
  const int sign = change->IsRemoval() ? -1 : 1;
  for (const auto& earlier : GetModuleData().requested) {  // as if the bag showed these already
    if (IsSameItem(earlier->item, item)) change->countBefore += sign * earlier->item.Numebr;
  }
  const auto request = ToRequest(item);
  request->iItemCount *= sign;
  ProtoController::SendRequest(E_MSG_ID_CHANGE_ITEM_NUM, request, this, &BackPack_Module::OnCountChanged, change,
                               OnRefusal::CallbackHandlesError);
}

Ref<TMsgReqGetItem> BackPack_Module::ToRequest(const PropData& item) {
  const auto request = Make<TMsgReqGetItem>();
  request->iItemID = item.IiD;
  request->iItemCount = item.Numebr;
  request->usIndex = item.Locaposint;
  request->lUniqID = item.UID;
  request->shWear = item.Wear;
  return request;
}

void BackPack_Module::OnCountChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& reply,
                                     const Ref<Change>& change) {
  if (reply && reply->iRet != 0) ProtoErrorTip::ShowTips(reply->iRet);
  OnResult(change, reply);
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply,
                                const Ref<Change>& move) {
  const bool isRefused = reply && reply->iRet != 0;
  if (isRefused) ProtoErrorTip::ShowTips(reply->iRet);
  if (reply && !isRefused) {
    for (const auto& slot : {reply->stSolt1, reply->stSolt2}) {
      if (slot) ReplaceSlot(GetModuleData()._Item, ToStack(*slot), "swap");
    }
  }
  PublishBag();  // also after a refusal: the windows show the unchanged bag
  OnResult(move, reply);
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply, const Ref<Change>& tidy) {
  if (reply && reply->iRet == 0) ReplaceBag(reply->vBagList);
  OnResult(tidy, reply);
}

template <class Reply>
void BackPack_Module::OnResult(const Ref<Change>& change, const Ref<Reply>& reply) {
  if (!reply)
    change->state = Change::Lost;
  else
    change->state = reply->iRet == 0 ? Change::Done : Change::Failed;
  GetModuleData().notificationDeadline = Time::RealNow() + 1;
  const bool isLast = !GetModuleData().IsAnyRequest(Change::Pending);
  if (isLast) QueueTurn();
}

// Ends the requests after their replies, or after a new list of the bag. Replies don't say which request they belong
// to. So if one is missing, the others may belong to other changes, and only the bag shows what the server has done.
void BackPack_Module::EndRequested() {
  const bool isInDoubt = GetModuleData().IsAnyRequest(Change::Lost);
  const auto ended = std::exchange(GetModuleData().requested, {});
  std::vector<Ref<Change>> repeated;
  for (const auto& change : ended) {
    if (isInDoubt) SettleByBag(*change);
    if (change->state == Change::Queued) repeated.push_back(change);  // by SettleByBag()
    if (change->kind == Change::PickUp && change->state == Change::Failed) DropUncarried(change->item);
    if (change->kind == Change::Discard && change->state == Change::Done) Drop(change->item);
  }
  auto& queued = GetModuleData().queued;
  queued.insert(queued.begin(), repeated.begin(), repeated.end());
  if (!ended.empty()) PublishBag();  // the windows also show how many items are available
}

// Compares a change with the newest bag. Lost pick-ups are requested again and not dropped: the hero may be in a fight
// or on his way out of the map, and never see them on the ground.
void BackPack_Module::SettleByBag(Change& change) {
  const int doneCount = GetModuleData().CountDone(change);
  if (change.IsRemoval() && doneCount > 0) {
    change.item.Numebr = doneCount;  // only what has left the bag falls down
    change.state = Change::Done;
    return;
  }
  change.item.Numebr -= doneCount;              // the rest
  const bool isDone = change.item.Numebr == 0;  // always true for a move
  constexpr int maxRequests = 3;                // the request itself may be what makes the server close the connection
  if (isDone)
    change.state = Change::Done;
  else
    change.state = change.requests < maxRequests ? Change::Queued : Change::Failed;
}

// --- lists and notifications

void BackPack_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &BackPack_Module::ParseMsgChangeNotify);
}

void BackPack_Module::SendPropAllDataReq() {
  GetModuleData().isStale = true;
  ProtoController::SendRequest(E_MSG_ID_GET_BAG_LIST, Make<TMsgReqBagList>(), this, &BackPack_Module::OnList);
}

void BackPack_Module::RefreshIfStale() {
  if (GetModuleData().isStale && !ProtoController::IsPending(E_MSG_ID_GET_BAG_LIST)) SendPropAllDataReq();
}

void BackPack_Module::OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& reply) {
  GetModuleData().isStale = !reply;
  if (!reply) return Diagnostic::Error("TBagSlot error! BackPack");  // ProtoController requests the list again
  ReplaceBag(reply->vBagList);
  if (!GetModuleData().IsAnyRequest(Change::Pending)) EndRequested();
  Earnings_Module::GetModule().OnList();
  QueueTurn();
}

// Takes over the whole bag from the server. Some servers leave out the list of an empty bag.
void BackPack_Module::ReplaceBag(const std::vector<Ref<TBagSlot>>& slots) {
  auto& stacks = GetModuleData()._Item;
  std::map<std::pair<int, int64_t>, int> oldCounts;  // by id and unique id
  for (const PropData& stack : std::exchange(stacks, {})) oldCounts[{stack.IiD, stack.UID}] += stack.Numebr;
  for (const auto& slot : slots) {
    if (IsValid(ToStack(*slot), "list")) stacks.push_back(ToStack(*slot));
  }
  // The battle gets the items that are new: their notification was lost.
  for (PropData stack : stacks) {
    int& oldCount = oldCounts[{stack.IiD, stack.UID}];  // of this item, without those in earlier stacks of the list
    const int knownCount = std::min(stack.Numebr, oldCount);
    oldCount -= knownCount;
    stack.Numebr -= knownCount;
    if (stack.Numebr > 0) AddToBattle(stack);
  }
  PublishBag();
}

void BackPack_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  for (const auto& group : notification->astChangeTypeList) {
    if (group->usType != NotifyType_Item) continue;
    for (const auto& slot : group->astChangeItemlist) OnSlotChanged(*slot);
  }
  PublishBag();
}

void BackPack_Module::OnSlotChanged(const TChangeItem& slot) {
  PropData stack = ToStack(slot), gained = stack;
  if (const PropData* const oldStack = GetModuleData().At(slot.usIndex)) {
    gained.Numebr = slot.iChangeCnt;
    if (IsSameItem(*oldStack, stack)) stack = *oldStack;  // keeps its wear, which the client may know better
    stack.Numebr = slot.iCurCnt;
  }
  if (ReplaceSlot(GetModuleData()._Item, stack, "change")) AddToBattle(gained);
}

// --- the battle

// Tells the battle that the hero carries this item now. A run leaves out loot for the warehouse, which it has counted
// when the hero picked it up. Without a world nothing is sent: the next one begins with the whole bag.
void BackPack_Module::AddToBattle(const PropData& item) const {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  if (!hasWorld || item.Numebr < 1 || !row) return;
  const bool isCounted = CGameBoot::IsBattleState() && GoesToWarehouse(*row, item.UID);
  if (!isCounted) X2LBridge::Send_MLEvent_PropPick(item);
}

// Puts an item that was in the bag on the ground before the hero.
void BackPack_Module::Drop(const PropData& item) {
  if (hasWorld)
    X2LBridge::Send_MLEvent_PropDiscard(item);
  else
    dropped.push_back(item);
}

// The same for an item that the battle doesn't count as carried. It is added first, since the battle subtracts each
// dropped item from those that the hero carries.
void BackPack_Module::DropUncarried(const PropData& item) {
  if (hasWorld) X2LBridge::Send_MLEvent_PropPick(item);
  Drop(item);
}

void BackPack_Module::OnWorldReady() {
  hasWorld = true;
  // The bag may have changed while the world was loading. In a team, DoInSoloWorld does nothing: all devices must keep
  // the same bags.
  DoInSoloWorld([bag = GetModuleData()._Item] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world ? world->EntHost() : nullptr);
    if (hero) hero->BattleData().InitItemFromBackpack(bag);
  });
  for (const PropData& item : std::exchange(dropped, {})) DropUncarried(item);
}
