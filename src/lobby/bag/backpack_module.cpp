#include "lobby/bag/backpack_module.h"

#include <algorithm>
#include <climits>
#include <map>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/world/battle_data.h"
#include "battle/world/battle_run.h"
#include "battle/world/change_world.h"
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
// What the server says of a slot. An empty one may name any item.
bool IsSound(const char* what, int id, int count, int slot) {
  if (slot >= 0 && count >= 0 && (count == 0 || CDTMgr::Instance().DT_Item.GetItemByID(id))) return true;
  Diagnostic::Error("BackPack {0}: item {1} count {2} slot {3}", what, id, count, slot);
  return false;
}
// For an unknown thing that has come to lie there: what lay in its place has gone all the same.
void Empty(std::vector<PropData>& items, int slot) {
  std::erase_if(items, [=](const PropData& one) { return one.Locaposint == slot; });
}

}  // namespace

// --- what he has

const PropData* BackPack_Module::ModuleData::At(int slot) const {
  const auto found = std::ranges::find(_Item, slot, &PropData::Locaposint);
  return found == _Item.end() ? nullptr : &*found;
}

// His own stack, or else the largest one: it may have been moved, or come together with others.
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
    if (item.IiD == id) count += Left(item);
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
  return std::ranges::none_of(items,
                              [&](const PropData& item) { return item.IiD == id && count < stack - item.Numebr; });
}

void BackPack_Module::Changed() {
  const auto& items = GetModuleData()._Item;
  GetModuleData().ledger.See(items);
  BattleRun::Publish([&](BattleRun& run) { run.bag = items; });
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackProp);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
  NPCTask_Module::RefreshCostTask();
}

void BackPack_Module::Forget() {
  Module::Forget();
  thrown.clear();
  BattleRun::Publish([](BattleRun& run) { run.bag.clear(); });
}

// --- what he asks for

void BackPack_Module::SendPropAllDataReq() {
  ProtoController::Ask(E_MSG_ID_GET_BAG_LIST, Make<TMsgReqBagList>(), this, &BackPack_Module::OnList,
                       OnRefusal::PassReply);
}

void BackPack_Module::LookAgain() {
  if (GetModuleData().isStale && !ProtoController::IsAsked(E_MSG_ID_GET_BAG_LIST)) SendPropAllDataReq();
}

void BackPack_Module::ThrowDown(const PropData& item) {
  if (worldStands)
    X2LBridge::Send_MLEvent_PropDiscard(item);
  else
    thrown.push_back(item);
}

// A run counts out what is thrown away, and has never counted this in.
void BackPack_Module::LieThereAgain(const PropData& item) {
  if (worldStands) X2LBridge::Send_MLEvent_PropPick(item);
  ThrowDown(item);
}

void BackPack_Module::PickUp(const PropData& item) {
  if (IsBackPackFull(item.IiD, item.Numebr)) {
    LieThereAgain(item);
    return FloatTipsManager::Show("背包空间已满，无法拾取");
  }
  const auto change = GetModuleData().ledger.Begin(Change::PicksUp, item);
  WhenStill([=, this] { SendChange(change); });
}

Ref<BagLedger::Change> BackPack_Module::TakeOut(Change::Kind kind, const PropData& item) {
  const auto change = GetModuleData().ledger.Begin(kind, item);
  WhenStill([=, this] {
    const PropData* const there = GetModuleData().Find(change->item);
    const bool isEnough = there && (kind != Change::Uses || there->Numebr >= change->item.Numebr);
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
  request->iItemCount = change->Count();
  request->usIndex = change->item.Locaposint;
  request->lUniqID = change->item.UID;
  request->shWear = change->item.Wear;
  ProtoController::Ask(E_MSG_ID_CHANGE_ITEM_NUM, request, this, &BackPack_Module::OnChanged, change,
                       OnRefusal::PassReply);
}

Ref<BagLedger::Change> BackPack_Module::Use(const PropData& item) { return TakeOut(Change::Uses, item); }

// Whether he may eat now is the battle's matter, and it has the food used. Until it has decided, this one counts as
// eaten.
void BackPack_Module::Eat(PropData food) {
  food.Numebr = 1;
  const auto wish = GetModuleData().ledger.Begin(Change::WantsToEat, food);
  X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = food.IiD, .propID = food.IiD, .localPosInt = food.Locaposint});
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
  Earnings_Module::GetModule().Bring(request, isTaken);
}
void BackPack_Module::OnEarned(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&) {}

bool BackPack_Module::IsTool(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && (row->iUseType == 1 || row->iUseType == 2);
}

bool BackPack_Module::IsWare(int id) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(id);
  return row && row->iWarehouseSort != 0 && !IsTool(id);
}

// Money and wares go elsewhere.
BackPack_Module::Changes BackPack_Module::Expect(const std::vector<PropData>& items) {
  Changes changes;
  for (const PropData& item : items) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (row && !IsWare(item.IiD) && !Player_Module::IsCoin(item.IiD))
      changes.push_back(GetModuleData().ledger.Begin(Change::Earns, item));
  }
  return changes;
}

void BackPack_Module::OnExpected(const Changes& changes, bool haveCome) {
  if (changes.empty()) return;
  for (const auto& change : changes) {
    change->isLost = !haveCome;
    if (haveCome) GetModuleData().ledger.Answer(change);
  }
  if (haveCome) return GoOn();
  SendPropAllDataReq();  // they may have come all the same
}

bool BackPack_Module::Discard(const PropData& item) {
  const ModuleData& data = GetModuleData();
  const PropData* const now = data.At(item.Locaposint);
  if (!now || now->IiD != item.IiD || now->UID != item.UID) return false;
  if (HeldWeapons_Module::GetModule().Holds(item.IiD)) return false;
  const int count = data.Left(*now);
  PropData thrown = *now;
  thrown.Numebr = count;
  if (count > 0) TakeOut(Change::ThrowsAway, thrown);
  return true;
}

// --- moving things

void BackPack_Module::WhenStill(std::function<void()> then) {
  GetModuleData().waiting.push_back(std::move(then));
  LookAgain();  // without a list nothing lies still
  GoOn();
}

void BackPack_Module::GoOn() {
  ModuleData& data = GetModuleData();
  while (!data.waiting.empty() && data.ledger.IsStill()) {
    const auto next = std::move(data.waiting.front());
    data.waiting.erase(data.waiting.begin());
    next();
  }
}

// Large things keep their places in the bag, unless one of them comes to hand.
void BackPack_Module::Move(const PropData& item, int to, bool isInBag) {
  WhenStill([=, this] {
    const PropData* const there = GetModuleData().Find(item);
    const auto row = there ? CDTMgr::Instance().DT_Item.GetItemByID(item.IiD) : nullptr;
    const bool isLarge = row && row->iItemSortType >= 5, staysInBag = isInBag && to >= shortcuts;
    if (there && (!isLarge || !staysInBag || !GetModuleData().At(to))) SendPropSwapReq(there->Locaposint, to);
  });
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (index1 == index2) return;
  const auto request = Make<TMsgReqSwapBagItem>();
  request->usIndex1 = index1;
  request->usIndex2 = index2;
  const auto move = GetModuleData().ledger.Begin(Change::Moves);
  ProtoController::Ask(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped, move, OnRefusal::PassReply);
}

void BackPack_Module::SendPropTidyReq() {
  const auto request = Make<TMsgReqTidyBag>();
  if (ProtoController::IsAsked(E_MSG_ID_BAG_TIDY, *request)) return;
  const auto move = GetModuleData().ledger.Begin(Change::Moves);
  ProtoController::Ask(E_MSG_ID_BAG_TIDY, request, this, &BackPack_Module::OnTidied, move, OnRefusal::PassReply);
}

void BackPack_Module::UpdateItemWear(const PropData& tool) {
  WhenStill([=, this] {
    auto& items = GetModuleData()._Item;
    const auto item =
        std::ranges::find_if(items, [&](const PropData& one) { return one.IiD == tool.IiD && one.UID == tool.UID; });
    if (item == items.end() || GetModuleData().Left(*item) < 1) return;  // it is on its way out
    item->Wear = tool.Wear;
    Battle_Module::GetModule().SendUpdateItemWear(*item);
    if (item->Wear < 1) items.erase(item);
    Changed();
  });
}

// --- what the server says

void BackPack_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &BackPack_Module::ParseMsgChangeNotify);
}

void BackPack_Module::OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& answer) {
  GetModuleData().isStale = !answer || answer->iRet != 0;
  if (GetModuleData().isStale) return Diagnostic::Error("TBagSlot error! BackPack");
  Replace(answer->vBagList);
  GoOn();
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& answer, const Ref<Change>& move) {
  if (answer && answer->iRet == 0) Replace(answer->vBagList);
  EndMove(move, bool(answer));
}

// A list that the server leaves out is an empty one.
void BackPack_Module::Replace(const std::vector<Ref<TBagSlot>>& slots) {
  auto& items = GetModuleData()._Item;
  std::map<std::pair<int, int64_t>, int> known;  // by the item and its number
  for (const PropData& item : std::exchange(items, {})) known[{item.IiD, item.UID}] += item.Numebr;
  for (const auto& slot : slots) {
    if (IsSound("list", slot->iItemID, slot->iItemCount, slot->usIndex)) items.push_back(ItemOf(*slot));
  }
  for (PropData item : items) {  // what the battle missed
    int& rest = known[{item.IiD, item.UID}];
    const int fresh = std::max(item.Numebr - rest, 0);
    rest -= item.Numebr - fresh;
    item.Numebr = fresh;
    if (fresh > 0) TellPicked(item);
  }
  for (const auto& change : GetModuleData().ledger.Settle(items)) LayDown(*change);
  Changed();
}

void BackPack_Module::OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& answer, const Ref<Change>& asked) {
  if (!answer) asked->isLost = true;
  const Ref change = answer ? GetModuleData().ledger.Answer(asked, *answer) : nullptr;
  if (!change) return;
  LayDown(*change);
  if (answer->iRet != 0) return ProtoErrorTip::ShowTips(answer->iRet);
  Changed();
}

// Before him: what he did not get, and what he got rid of.
void BackPack_Module::LayDown(const Change& change) {
  PropData item = change.item;
  if (change.kind == Change::PicksUp && (item.Numebr -= change.made) > 0) LieThereAgain(item);
  if (change.kind == Change::ThrowsAway && (item.Numebr = change.made) > 0) ThrowDown(item);
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& answer,
                                const Ref<Change>& move) {
  if (answer && answer->iRet != 0) ProtoErrorTip::ShowTips(answer->iRet);
  if (answer && answer->iRet == 0) {
    for (const auto& slot : {answer->stSolt1, answer->stSolt2}) {
      if (slot) OnSwapBagItem(*slot);
    }
  }
  Changed();  // also when it was refused: whatever was dragged lies where it was
  EndMove(move, bool(answer));
}

void BackPack_Module::EndMove(const Ref<Change>& move, bool isAnswered) {
  move->isLost = !isAnswered;
  if (isAnswered) GetModuleData().ledger.End(move);
  GoOn();
}

void BackPack_Module::OnSwapBagItem(const TBagSlot& slot) {
  auto& items = GetModuleData()._Item;
  if (!IsSound("swap", slot.iItemID, slot.iItemCount, slot.usIndex)) return Empty(items, slot.usIndex);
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
    for (const auto& change : type->astChangeItemlist) Take(*change);
  }
  std::erase_if(GetModuleData()._Item, [](const PropData& item) { return item.Numebr < 1; });
  Changed();
}

// A run counts what its hero picks up; what waits for the warehouse it has counted already. One that begins takes the
// bag as it is by then.
void BackPack_Module::TellPicked(const PropData& item) const {
  if (!worldStands) return;
  if (CGameBoot::IsBattleState()) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
    if (item.Numebr < 1 || !row || IsLoot(*row, item.UID)) return;
  }
  X2LBridge::Send_MLEvent_PropPick(item);
}

void BackPack_Module::Take(const TChangeItem& change) {
  auto& items = GetModuleData()._Item;
  if (!IsSound("change", change.iID, change.iCurCnt, change.usIndex)) return Empty(items, change.usIndex);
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

// --- the battle

void BackPack_Module::OnWorld(bool stands) {
  worldStands = stands;
  if (!stands) return;
  ChangeWorld([bag = GetModuleData()._Item] {  // as it has become while the world began. A team's bags stay alike
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world ? world->EntHost() : nullptr);
    if (hero) hero->BattleData().InitItemFromBackpack(bag);
  });
  GetModuleData().ledger.End(Change::WantsToEat);  // whoever was asked has gone
  for (const PropData& item : std::exchange(thrown, {})) LieThereAgain(item);
}
