#include "lobby/bag/backpack_module.h"

#include <algorithm>
#include <climits>

#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/config/save_local_data.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/engine/engine.h"
#include "platform/extract_if.h"
#include "platform/formats/json.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/zone.h"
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

// Puts a stack that the server has sent into its slot. If it isn't valid, the slot is empty afterwards.
// old name: OnSwapBagItem
void PutIntoSlot(std::vector<PropData>& stacks, PropData newStack, const char* messageKind) {
  if (!IsValid(newStack, messageKind)) newStack.Numebr = 0;
  const auto oldStack = std::ranges::find(stacks, newStack.Locaposint, &PropData::Locaposint);
  if (oldStack == stacks.end())
    stacks.push_back(newStack);
  else if (IsSameItem(*oldStack, newStack))
    oldStack->Numebr = newStack.Numebr;  // keeps its wear: the server's may be older
  else
    *oldStack = newStack;
  std::erase_if(stacks, [](const PropData& stack) { return stack.Numebr < 1; });
}

std::vector<PropData> ReadList(const std::vector<Ref<TBagSlot>>& slots) {
  std::vector<PropData> stacks;
  for (const auto& slot : slots) PutIntoSlot(stacks, ToStack(*slot), "list");
  return stacks;
}

// True while the server moves items. Until the reply, the client doesn't know their slots.
bool IsMovePending() {
  return ProtoController::IsPending(E_MSG_ID_BAG_SWAP) || ProtoController::IsPending(E_MSG_ID_BAG_TIDY);
}
// True while the reply to a request of the queue is to come. Only this module sends these three requests.
bool IsReplyPending() { return IsMovePending() || ProtoController::IsPending(E_MSG_ID_CHANGE_ITEM_NUM); }

constexpr const char* keptPickUpsKey = "kept_pick_ups";  // of a setting

// Returns the pick-ups that wait on this device, such as
//   [{"uin":77,"count":2,"slot":0,"item":30101,"wear":100,"uniqueId":0}]
Json::List ReadKeptPickUps() {
  const std::string text = SaveLocalData::GetString(keptPickUpsKey, "[]");
  try {
    return Json::Parse(text).Items();
  } catch (const Failure& failure) {
    Diagnostic::Error("BackPack: {0}", failure.what());
    return {};
  }
}
// Returns false if the disk is full. Then the setting stays as it was.
bool WriteKeptPickUps(Json::List pickUps) {
  const std::string before = SaveLocalData::GetString(keptPickUpsKey, "[]");
  SaveLocalData::SetString(keptPickUpsKey, Json(std::move(pickUps)).ToString());
  const bool isSaved = SaveLocalData::Save();
  if (!isSaved) SaveLocalData::SetString(keptPickUpsKey, before);
  return isSaved;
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

int BackPack_Module::ModuleData::CountItems(const PropData& item) const {
  int count = 0;
  for (const PropData& stack : _Item) {
    if (IsSameItem(stack, item)) count += stack.Numebr;
  }
  return count;
}

int BackPack_Module::ModuleData::CountRest(const Change& change) const {
  if (change.state == Change::Queued) return change.item.Numebr;
  const int missing = change.countAfter - CountItems(change.item);  // below 0: so many still have to leave the bag
  return std::clamp(change.IsRemoval() ? -missing : missing, 0, change.item.Numebr);
}

int BackPack_Module::ModuleData::AvailableCount(const PropData& stack) const {
  int count = stack.Numebr;
  for (const auto& change : changes) {
    const PropData* const source = change->IsRemoval() ? Find(change->item) : nullptr;
    const bool isFromThisStack = source && source->Locaposint == stack.Locaposint;
    if (isFromThisStack) count -= CountRest(*change);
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
  if (IsTool(id)) return true;  // each has a slot of its own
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

// --- what the server sends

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
  ReplaceBag(ReadList(reply->vBagList));                             // some servers leave out the list of an empty bag
  if (!IsReplyPending()) EndRequested();                             // whatever the list shows
  QueueKeptPickUps();
  QueueTurn();  // before the earnings: a reward must not take the last slot from what the player has picked up
  Earnings_Module::GetModule().OnList();
}

void BackPack_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  auto stacks = GetModuleData()._Item;
  for (const auto& group : notification->astChangeTypeList) {
    if (group->usType != NotifyType_Item) continue;
    for (const auto& slot : group->astChangeItemlist) PutIntoSlot(stacks, ToStack(*slot), "change");
  }
  ReplaceBag(stacks);
}

// Takes over what a message of the server has changed.
void BackPack_Module::ReplaceBag(std::vector<PropData> newStacks) {
  world.AddGains(GetModuleData()._Item, newStacks);
  GetModuleData()._Item = std::move(newStacks);
  PublishBag();
}

void BackPack_Module::PublishBag() {
  BagInWorld::Publish(GetModuleData()._Item);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackProp);  // to the bag's window and others that count items
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);   // to the windows with a shortcut bar
  NPCTask_Module::RefreshCostTask();                            // the tasks for which the player has to bring items
}

void BackPack_Module::ClearData() {
  KeepPickUps(GetModuleData().changes);
  Module::ClearData();
  world.Clear();
}

// --- pick-ups that wait on this device

// Stores the queued pick-ups of this list. Those that were requested aren't stored: the server may have them already,
// and they would come twice. Returns false if the disk is full.
bool BackPack_Module::KeepPickUps(const std::vector<Ref<Change>>& changes) {
  Json::List kept = ReadKeptPickUps();  // also those of other players
  const std::size_t countBefore = kept.size();
  for (const auto& change : changes) {
    const PropData& item = change->item;
    const bool isQueuedPickUp = change->kind == Change::PickUp && change->state == Change::Queued;
    const bool hasAccount = change->uin != 0;  // false: a run without a login
    if (!isQueuedPickUp || !hasAccount) continue;
    kept.push_back(Json::Members{{"uin", change->uin},
                                 {"count", item.Numebr},
                                 {"slot", item.Locaposint},
                                 {"item", item.IiD},
                                 {"wear", item.Wear},
                                 {"uniqueId", item.UID}});
  }
  return kept.size() == countBefore || WriteKeptPickUps(kept);
}

// Takes over the stored pick-ups of this player. Call it when a list of the bag has come: then he is in the game.
void BackPack_Module::QueueKeptPickUps() {
  Json::List kept = ReadKeptPickUps();
  const auto own = ExtractIf(kept, [](const Json& pickUp) { return pickUp["uin"].Long() == Session::Uin; });
  // While the disk is full, they wait. Otherwise, they would come again at each start.
  if (own.empty() || !WriteKeptPickUps(kept)) return;
  for (const Json& pickUp : own) {
    const PropData item{.Numebr = int(pickUp["count"].Long()),
                        .Locaposint = int(pickUp["slot"].Long()),
                        .IiD = int(pickUp["item"].Long()),
                        .Wear = int16_t(pickUp["wear"].Long()),
                        .UID = pickUp["uniqueId"].Long()};
    GetModuleData().changes.push_back(Make<Change>(Change::PickUp, item));
  }
}

// --- what the player does

void BackPack_Module::PickUp(const PropData& item) {
  if (IsBackPackFull(item.IiD, item.Numebr)) {
    world.DropUncarried(item);
    return FloatTipsManager::Show("背包空间已满，无法拾取");  // "the bag is full"
  }
  const auto change = Make<Change>(Change::PickUp, item);
  const bool hasAccount = Session::Uin != 0;
  const bool waitsForEntry = hasAccount && (!NetWorkMgr::IsConnected() || Login_Control::IsReEnterGame);
  // Until the entry, the system may end the client. So the pick-up is stored at once, unless the disk is full.
  const bool isStored = waitsForEntry && KeepPickUps({change});
  if (!isStored) Queue(change);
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
  const auto move = [=, this] {
    // Without a count: the whole stack is moved, whatever is left of it.
    const PropData* const stack =
        GetModuleData().Find({.Locaposint = item.Locaposint, .IiD = item.IiD, .UID = item.UID});
    if (!stack || stack->Locaposint == toSlot) return;
    const auto request = Make<TMsgReqSwapBagItem>();
    request->usIndex1 = stack->Locaposint;
    request->usIndex2 = toSlot;
    ProtoController::SendRequest(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped,
                                 OnRefusal::CallbackHandlesError);
  };
  Queue(Make<Change>(Change::Action, move));
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (const PropData* const stack = GetModuleData().At(index1)) Move(*stack, index2);
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& reply) {
  auto stacks = GetModuleData()._Item;
  const bool isRefused = reply && reply->iRet != 0;
  if (isRefused) ProtoErrorTip::ShowTips(reply->iRet);
  if (reply && !isRefused) {
    for (const auto& slot : {reply->stSolt1, reply->stSolt2}) {
      if (slot) PutIntoSlot(stacks, ToStack(*slot), "swap");
    }
  }
  ReplaceBag(stacks);  // also after a refusal: the windows show the unchanged bag
  OnReply(reply);
}

void BackPack_Module::SendPropTidyReq() {
  const auto& changes = GetModuleData().changes;
  const bool isRepeated = !changes.empty() && changes.back()->kind == Change::Tidy;
  if (isRepeated) return;
  const auto tidy = [this] {
    ProtoController::SendRequest(E_MSG_ID_BAG_TIDY, Make<TMsgReqTidyBag>(), this, &BackPack_Module::OnTidied,
                                 OnRefusal::CallbackHandlesError);
  };
  Queue(Make<Change>(Change::Tidy, tidy));
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& reply) {
  if (reply && reply->iRet == 0) ReplaceBag(ReadList(reply->vBagList));
  OnReply(reply);
}

void BackPack_Module::WhenSlotsAreKnown(std::function<void()> action) {
  const ModuleData& data = GetModuleData();
  const bool isActionQueued =  // to move or tidy, or from an earlier call of this function
      std::ranges::any_of(data.changes, [](const Ref<Change>& change) { return change->action != nullptr; });
  const bool areSlotsKnown = !isActionQueued && !IsMovePending() && !data.isReplyLost;
  if (areSlotsKnown) return action();
  RefreshIfStale();  // otherwise, the action would wait for the pause before the next list
  Queue(Make<Change>(Change::Action, std::move(action)));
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
  auto& changes = GetModuleData().changes;
  changes.push_back(change);
  // If there are other changes, a turn is queued already, or follows the next reply or list.
  const bool isAlone = changes.size() == 1;
  if (isAlone) QueueTurn();
}

void BackPack_Module::QueueTurn() {
  ProtoController::RunInTurn([this] { OnTurn(); });
}

// Sends the next request as soon as the bag shows the last one's result.
void BackPack_Module::OnTurn() {
  const ModuleData& data = GetModuleData();
  // The missing list or reply queues another turn. After a lost reply, ProtoController has requested the list already.
  if (data.isStale || IsReplyPending()) return;

  const bool isShown = std::ranges::all_of(data.changes, [&](const Ref<Change>& change) {
    return change->state == Change::Queued || change->isRefused || data.CountRest(*change) == 0;
  });
  // The notification about the bag may come after the reply, or get lost.
  const bool mayStillCome = Time::RealNow() < data.notificationDeadline;
  if (isShown) {
    EndRequested();
    SendNext();
  } else if (mayStillCome) {
    QueueTurn();  // looks again in a later frame
  } else {
    SendPropAllDataReq();  // OnList() ends the changes, whatever the bag shows
  }
}

// Calls the oldest change's action, or requests this change together with all others of its kind. These overtake the
// rest of the queue. Otherwise, the bag would fall behind if the server is slow.
void BackPack_Module::SendNext() {
  auto& changes = GetModuleData().changes;
  if (changes.empty()) return;
  const Ref first = changes.front();
  if (first->action) {
    changes.erase(changes.begin());
    QueueTurn();  // before the action, which may throw
    return first->action();
  }
  for (const auto& change : changes) {
    // A used tool isn't requested together with other items. A new tool has no unique id yet, so the bag couldn't show
    // which of the two has come.
    const bool isInGroup = change->kind == first->kind && change->item.UID == first->item.UID;
    if (!isInGroup) continue;
    if (PrepareRequest(*change))
      SendRequest(change);
    else
      change->state = Change::Failed;
  }
  RemoveEnded();
  if (!IsReplyPending()) QueueTurn();  // there was nothing to request
}

// Writes into the change from which slot the item leaves the bag now. Returns false if the item is gone, or if no
// single slot has enough for a price.
bool BackPack_Module::PrepareRequest(Change& change) {
  if (!change.IsRemoval()) return true;
  const PropData* const stack = GetModuleData().Find(change.item);
  if (!stack) return false;
  const bool isEnough = stack->Numebr >= change.item.Numebr;
  if (change.kind == Change::Consume && !isEnough) return false;
  change.item.Locaposint = stack->Locaposint;
  if (!isEnough) change.item.Numebr = stack->Numebr;  // the rest of a stack can still be thrown away
  return true;
}

void BackPack_Module::SendRequest(const Ref<Change>& change) {
  const ModuleData& data = GetModuleData();
  change->countAfter = data.CountItems(change->item) + change->AddedCount();
  for (const auto& other : data.changes) {  // those that were requested just before
    if (other->state == Change::Requested && IsSameItem(other->item, change->item))
      change->countAfter += other->AddedCount();
  }
  change->state = Change::Requested;
  change->isRefused = false;
  ++change->requests;
  const auto request = ToRequest(change->item);
  request->iItemCount = change->AddedCount();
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
  change->isRefused = reply && reply->iRet != 0;
  if (change->isRefused) ProtoErrorTip::ShowTips(reply->iRet);
  OnReply(reply);
}

// Call it whenever a request of the queue has ended. Null: its reply is lost.
void BackPack_Module::OnReply(const Ref<TarsStruct>& reply) {
  ModuleData& data = GetModuleData();
  if (!reply) data.isReplyLost = true;
  constexpr double longestDelay = 1;  // s, of the notification about the bag
  data.notificationDeadline = Time::RealNow() + longestDelay;
  const bool isLast = !IsReplyPending();
  if (isLast) QueueTurn();
}

void BackPack_Module::EndRequested() {
  ModuleData& data = GetModuleData();
  for (const auto& change : data.changes) {
    if (change->state == Change::Requested) EndRequest(*change);
  }
  data.isReplyLost = false;
  RemoveEnded();
}

// Decides what has become of a requested change: it is done, has failed, or is queued again.
//
// Replies don't say which request they belong to. So if one reply of a group is lost, the others may have gone to the
// wrong changes. Then the bag tells for all of them what the server has done, and the rest is requested again. The rest
// of a pick-up isn't dropped instead: the hero may be in a fight or on his way out of the map, and never see it on the
// ground.
void BackPack_Module::EndRequest(Change& change) {
  const ModuleData& data = GetModuleData();
  int rest = change.isRefused ? change.item.Numebr : 0;  // how many of the items haven't come or gone
  if (data.isReplyLost) rest = data.CountRest(change);

  PropData done = change.item;
  done.Numebr -= rest;
  if (change.kind == Change::Discard && done.Numebr > 0) world.Drop(done);

  constexpr int maxRequests = 3;  // the request itself may be what makes the server close the connection
  change.item.Numebr = rest;
  if (rest == 0) {
    change.state = Change::Done;
  } else if (data.isReplyLost && change.requests < maxRequests) {
    change.state = Change::Queued;
  } else {
    change.state = Change::Failed;
    if (change.kind == Change::PickUp) world.DropUncarried(change.item);
  }
}

void BackPack_Module::RemoveEnded() {
  const auto endedCount = std::erase_if(GetModuleData().changes, [](const Ref<Change>& change) {
    return change->state == Change::Done || change->state == Change::Failed;
  });
  if (endedCount > 0) PublishBag();  // the windows also show how many items are available
}
