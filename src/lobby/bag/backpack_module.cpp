#include "lobby/bag/backpack_module.h"

#include <algorithm>
#include <climits>

#include "battle/combat/cells.h"
#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/battle_run.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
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
PropData ItemOf(const TMsgReqGetItem& request) {
  return {.Numebr = request.iItemCount,
          .Locaposint = request.usIndex,
          .IiD = request.iItemID,
          .Wear = request.shWear,
          .UID = request.lUniqID};
}

int CountOf(const std::vector<PropData>& items, int id) {
  int count = 0;
  for (const PropData& item : items) count += item.IiD == id ? item.Numebr : 0;
  return count;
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
  left -= int(std::ranges::count_if(
      eaten, [&](const PropData& food) { return food.IiD == item.IiD && food.Locaposint == item.Locaposint; }));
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
  if (id != int(CoinType::LumoCoin)) return GetItemCount(id);
  return int(std::min<uint32_t>(Player_Module::GetModule().GetModuleData().LumoCoin, INT_MAX));
}

std::optional<int> BackPack_Module::Capacity() {
  constexpr int capacity = 2001;
  const auto row = CDTMgr::Instance().DT_Global.GetItemByID(capacity);
  const auto slots = row ? ParseInt(row->sParam1) : std::nullopt;
  if (!slots) ReportOnce("BackPack capacity", "BackPack: no capacity");  // each box asks
  return slots;
}

bool BackPack_Module::IsBackPackFull(int id, int count) {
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
                       Refusals::HandedOver);
}

void BackPack_Module::LookAgain() {
  if (std::exchange(GetModuleData().isStale, false)) SendPropAllDataReq();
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

void BackPack_Module::SendChangeItemReq(int itemID, int count, int index, bool isDiscard, int16_t wear, int64_t uid) {
  if (count > 0 && IsBackPackFull(itemID, count)) {
    LieThereAgain({.Numebr = count, .Locaposint = index, .IiD = itemID, .Wear = wear, .UID = uid});
    return FloatTipsManager::Show("背包空间已满，无法拾取");
  }
  const auto request = Make<TMsgReqGetItem>();
  request->iItemID = itemID;
  request->iItemCount = count;
  request->usIndex = index;
  request->lUniqID = uid;
  request->shWear = wear;
  if (count < 0)
    GetModuleData().removals.push_back({request, isDiscard});
  else
    GetModuleData().pickUps.push_back({request, CountOf(GetModuleData()._Item, itemID)});
  ProtoController::Ask(E_MSG_ID_CHANGE_ITEM_NUM, request, this, &BackPack_Module::OnChanged, Refusals::HandedOver);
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

bool BackPack_Module::Discard(const PropData& item) {
  const ModuleData& data = GetModuleData();
  const PropData* const now = data.At(item.Locaposint);
  if (!now || now->IiD != item.IiD || now->UID != item.UID) return false;
  if (std::ranges::find(data.held, item.IiD) != data.held.end()) return false;
  const int count = data.Left(*now);
  if (count > 0) SendChangeItemReq(now->IiD, -count, now->Locaposint, true, now->Wear, now->UID);
  return true;
}

// Large things keep their places in the bag, unless one of them comes to hand.
void BackPack_Module::Move(int from, int to, bool isInBag) {
  const PropData* const item = GetModuleData().At(from);
  const auto row = item ? CDTMgr::Instance().DT_Item.GetItemByID(item->IiD) : nullptr;
  const bool isLarge = row && row->iItemSortType >= 5, staysInBag = isInBag && to >= shortcuts;
  if (!isLarge || !staysInBag || !GetModuleData().At(to)) SendPropSwapReq(from, to);
}

void BackPack_Module::SendPropSwapReq(int index1, int index2) {
  if (index1 == index2) return;
  const auto request = Make<TMsgReqSwapBagItem>();
  request->usIndex1 = index1;
  request->usIndex2 = index2;
  ProtoController::Ask(E_MSG_ID_BAG_SWAP, request, this, &BackPack_Module::OnSwapped);
}

void BackPack_Module::SendPropTidyReq() {
  ProtoController::AskOnce(E_MSG_ID_BAG_TIDY, Make<TMsgReqTidyBag>(), this, &BackPack_Module::OnTidied,
                           Refusals::HandedOver);
}

// Whether he may eat now is the battle's matter, and it takes the food out of the bag. Until it has decided, this one
// counts as eaten.
void BackPack_Module::Eat(const PropData& food) {
  GetModuleData().eaten.push_back(food);
  X2LBridge::Post(MLEvent_AddFoodBuff{.foodID = food.IiD, .propID = food.IiD, .localPosInt = food.Locaposint});
  DoOnLogicCore([food] {
    DoOnMainCore([food] {
      auto& eaten = GetModule().GetModuleData().eaten;
      const auto one = std::ranges::find(eaten, food);
      if (one != eaten.end()) eaten.erase(one);
    });
  });
}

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
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &BackPack_Module::ParseMsgChangeNotify);
}

void BackPack_Module::OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& answer) {
  GetModuleData().isStale = !answer || !answer->vBagList.Present();
  if (GetModuleData().isStale) return Diagnostic::Error("TBagSlot error! BackPack");
  Replace(answer->vBagList);
  FindLost();
}

// What he had picked up when the connection broke lies there again, unless it has come into the bag.
void BackPack_Module::FindLost() {
  for (const auto& [id, lost] : std::exchange(GetModuleData().lost, {})) {
    PropData item = lost.item;
    item.Numebr = std::min(item.Numebr, lost.had + item.Numebr - CountOf(GetModuleData()._Item, id));
    if (item.Numebr > 0) LieThereAgain(item);
  }
}

void BackPack_Module::OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& answer) {
  if (answer && answer->iRet == 0 && answer->vBagList.Present()) Replace(answer->vBagList);
}

void BackPack_Module::Replace(const std::vector<Ref<TBagSlot>>& slots) {
  auto& items = GetModuleData()._Item;
  items.clear();
  for (const auto& slot : slots) {
    if (IsSound("list", slot->iItemID, slot->iItemCount, slot->usIndex)) items.push_back(ItemOf(*slot));
  }
  Changed();
}

// Several may be under way for one item, and the server may answer them in any order.
bool BackPack_Module::IsDiscarded(const TMsgReqGetItem& request, const TMsgRspGetItem* answer) {
  auto& removals = GetModuleData().removals;
  auto removal = removals.end();
  if (answer) {
    removal = std::ranges::find_if(removals, [&](const auto& one) {
      const TMsgReqGetItem& other = *one.request;
      return other.iItemID == answer->iItemID && other.usIndex == answer->usIndex &&
             other.iItemCount == answer->iItemCount;
    });
  }
  if (removal == removals.end()) {
    removal = std::ranges::find(removals, &request, [](const auto& one) { return one.request.Get(); });
  }
  if (removal == removals.end()) return false;
  const bool isDiscard = removal->isDiscard;
  removals.erase(removal);
  return isDiscard;
}

void BackPack_Module::OnChanged(const TMsgReqGetItem& request, const Ref<TMsgRspGetItem>& answer) {
  const bool isDiscard = IsDiscarded(request, answer.Get());
  auto& pickUps = GetModuleData().pickUps;
  const auto pickUp = std::ranges::find(pickUps, &request, [](const auto& one) { return one.request.Get(); });
  const int had = pickUp != pickUps.end() ? pickUp->had : 0;
  if (pickUp != pickUps.end()) pickUps.erase(pickUp);
  if (!answer && request.iItemCount > 0) {
    const auto [lost, isFirst] =
        GetModuleData().lost.try_emplace(request.iItemID, ModuleData::Lost{had, ItemOf(request)});
    if (!isFirst) lost->second.item.Numebr += request.iItemCount;
  }
  if (!answer) return;
  if (answer->iRet != 0) {
    if (request.iItemCount > 0) LieThereAgain(ItemOf(request));
    return ProtoErrorTip::ShowTips(answer->iRet);
  }
  if (isDiscard && answer->iItemCount < 0) {
    ThrowDown({.Numebr = -answer->iItemCount,
               .Locaposint = answer->usIndex,
               .IiD = answer->iItemID,
               .Wear = answer->shWear,
               .UID = answer->lUniqID});
  }
  Changed();
}

void BackPack_Module::OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& answer) {
  if (answer) {
    for (const auto& slot : {answer->stSolt1, answer->stSolt2}) {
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
    for (const auto& change : type->astChangeItemlist) {
      if (type->usType == NotifyType_Item) Take(*change);
      if (type->usType == NotifyType_EquipmentAdd) OnGranted(change->iID);
    }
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

// --- weapons that the server grants. They don't lie in the bag: the hero takes them in hand

void BackPack_Module::OnGranted(int weapon) {
  if (!WeaponData::IsWeapon(weapon)) return Diagnostic::Error("BackPack: {0} is no weapon", weapon);
  static int last = 0;
  auto& grants = GetModuleData().grants;
  grants.push_back({weapon, ++last});
  Give(grants.back());
}

void BackPack_Module::OnWorld(bool stands) {
  worldStands = stands;
  if (!stands) return;
  GetModuleData().eaten.clear();  // whoever was asked has gone
  for (const PropData& item : std::exchange(thrown, {})) ThrowDown(item);
}

void BackPack_Module::GiveGrants() {
  for (const auto& grant : std::vector(GetModuleData().grants)) Give(grant);
}

// In a team's run it has to wait for the town: the others would not know of it. There his own weapons come first, or
// they would take its place.
void BackPack_Module::Give(ModuleData::Grant grant) {
  using Bar = WeaponPlatform_Module::Bar;
  if (!CGameBoot::IsBattleState() && WeaponPlatform_Module::GetModule().GetModuleData().bar != Bar::Known) return;
  DoOnLogicCore([grant] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world && !BattleRun::Get().team ? world->EntHost() : nullptr);
    if (!hero || !hero->WeaponComp) return;
    if (!hero->WeaponComp->OnPickWeapon(grant.weapon, 1, hero->Position(), false, false, true)) return;
    DoOnMainCore([grant] {
      std::erase_if(GetModule().GetModuleData().grants, [&](const auto& one) { return one.number == grant.number; });
    });
  });
}
