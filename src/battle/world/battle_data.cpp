/*
 * Changes what a hero owns in a run, by one of two paths. The Pick functions, AddItem and the
 * RemoveItem that takes a PropData first ask NeedsServerRoundTrip. If it says yes, they only queue
 * an operation; otherwise they change the hero at once. What AddItemFrame queues also waits in
 * unconfirmedItems until OnItemConfirmed finds it there, and WithUnconfirmedItems replays that
 * list on a copy. Bag and warehouse loot are lists of stacks, found by id and UID together.
 * AddGold, RemoveItemInternal and UpdateItemWear never queue, so in a team they must run in a
 * frame.
 */
#include "battle/world/battle_data.h"

#include <algorithm>
#include <limits>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

namespace {

// True: the change has to go through the server first, so that all devices of the team make it in the same frame.
// fromFrame: all devices make the change now, and it needn't go through the server.
bool NeedsServerRoundTrip(bool fromFrame) { return BattleContext::Get().isTeamBattle && !fromFrame; }

// The first stack of this item. (The fields of PropData have odd names: see shell/events/prop_data.h.)
auto FindItem(std::vector<PropData>& list, int id, int64_t uid) {
  return std::ranges::find_if(list, [&](const PropData& item) { return item.IiD == id && item.UID == uid; });
}

}  // namespace

CBattleData::~CBattleData() = default;

int CBattleData::GetNpcFavoLevelById(int npcID) const {
  for (const auto& info : baseNpcInfos) {
    if (info->iNpcID == npcID) return info->iLvl;
  }
  return 0;
}

// Gold has no operation of its own. In a team it travels as an item with the id NoItem::Gold and
// only the number filled in. PickExp and PickMp do the same with their ids.
void CBattleData::PickGold(int num, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddItemFrame({.Numebr = num, .IiD = NoItem::Gold}, BagChange::Gain);
  AddGold(num);
}
void CBattleData::PickExp(int num, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddItemFrame({.Numebr = num, .IiD = NoItem::Experience}, BagChange::Gain);
  player.DataEntity->ExcuteAttributes("Exp", num);
}
void CBattleData::PickMp(int num, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddItemFrame({.Numebr = num, .IiD = NoItem::Mana}, BagChange::Gain);
  player.DataEntity->ChangeMPValue(-num);  // a negative cost adds energy
}

// The hero's own recovery bonus is added before the two paths part, so the text for AddAttrFrame
// already contains it: a value of 20 with a bonus of 5 gives "HPRecover + 25".
void CBattleData::PickAttribute(std::string_view name, int64_t value, bool fromFrame) {
  const CAttributeBase& own = *player.DataEntity->attribute;
  if (name == "HPRecover") value += own.ExtraRecoverHP.ValueCount();
  if (name == "MPRecover") value += own.ExtraRecoverMP.ValueCount();
  const std::string change = Format("{0} + {1}", name, value);
  if (NeedsServerRoundTrip(fromFrame)) return AddAttrFrame(change);
  player.DataEntity->ExcuteAttributes(change);
}
void CBattleData::PickSkill(int id, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddSKillFrame(id);
  player.AddPassiveSkill(id);
}

void CBattleData::AddGold(FP value) {
  gold += value;
  X2MBridge::Post(LMEvent_Battle_GetGold{.playerView = player.mPlayerView,
                                         .GoldAdd = value,
                                         .GoldTotal = gold,
                                         .changeValue = value,
                                         .IsSelf = player.IsSelf});
}

void CBattleData::AddItem(const PropData& item, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddItemFrame(item, BagChange::Gain);
  constexpr int itemSound = 20031;
  if (player.IsSelf) CSoundMgr::LPlaySound(itemSound);
  // The slot is cut to 8 bits just as in AddItemFrame, so it is the same whether the item came
  // directly or through the server: 300 becomes 44 both ways.
  StoreItem({.Numebr = item.Numebr,
             .Locaposint = uint8_t(item.Locaposint),
             .IiD = item.IiD,
             .Wear = item.Wear,
             .UID = item.UID});
}

// Adds to a stack or starts a new one: 2 pieces on a stack of 3 make 5. The old stack keeps its
// own wear and slot. An item without a row in the item table is dropped without a message.
void CBattleData::StoreItem(const PropData& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  if (!row) return;
  auto& list = GoesToWarehouse(*row, item.UID) ? warehouseLoot : bag;
  const auto same = FindItem(list, item.IiD, item.UID);
  if (same != list.end()) {
    same->Numebr += item.Numebr;
  } else {
    list.push_back(item);
  }
}

void CBattleData::RemoveItem(const PropData& item, bool fromFrame) {
  if (NeedsServerRoundTrip(fromFrame)) return AddItemFrame(item, BagChange::Loss);
  WorldMgr::Get()->PlaceGoods(
      player.Position(),
      {BattleDropObject::CreateItem(item.IiD, {.count = item.Numebr, .wear = item.Wear, .uid = item.UID})});
  RemoveItemInternal(item.IiD, item.Numebr, item.UID);
}

void CBattleData::RemoveItem(int id, TSVector dropPos, bool fliesOut) {
  const auto drop = BattleDropObject::CreateItem(id);
  if (fliesOut) {
    constexpr int radius = 1;  // in map cells
    WorldMgr::Get()->BattleDrop(dropPos, {drop}, radius);
  } else {
    WorldMgr::Get()->PlaceGoods(dropPos, {drop});
  }
  // Only a stack with UID 0 matches here, so an item with another UID stays in the bag.
  RemoveItemInternal(id, 1, 0);
}

void CBattleData::RemoveItemInternal(int id, int num, int64_t uid) {
  const auto item = FindItem(bag, id, uid);
  if (item == bag.end()) return;
  // If this stack has too few pieces, the other stacks still keep theirs.
  item->Numebr -= num;
  if (item->Numebr < 1) bag.erase(item);
}

// The start list is updated too, so that both agree about the tool's wear. The tool replaces the
// whole entry, number and slot included, so the caller must pass complete data. A list that
// doesn't have the tool is skipped.
void CBattleData::UpdateItemWear(const PropData& tool) {
  for (auto* const list : {&bag, &bagAtStart}) {
    const auto item = FindItem(*list, tool.IiD, tool.UID);
    if (item == list->end()) continue;
    if (tool.Wear < 1) {
      list->erase(item);
    } else {
      *item = tool;
    }
  }
}

// The list must not be the bag itself, which is cleared before the copy starts. Entries without an
// id or without pieces are left out; if all are like that, the bag ends up empty.
void CBattleData::InitItemFromBackpack(const std::vector<PropData>& items) {
  if (items.empty()) return;
  bag.clear();
  std::ranges::copy_if(items, std::back_inserter(bag),
                       [](const PropData& item) { return item.IiD > 0 && item.Numebr > 0; });
  bagAtStart = bag;
}

void CBattleData::InitItemFromBackpack(const std::vector<Ref<TBagSlot>>& slots) {
  std::vector<PropData> items;
  for (const auto& slot : slots) {
    items.push_back({.Numebr = slot->iItemCount,
                     .Locaposint = slot->usIndex,
                     .IiD = slot->iItemID,
                     .Wear = slot->shWear,
                     .UID = slot->lUniqID});
  }
  InitItemFromBackpack(items);
}

void CBattleData::OnPickWeapon(int nID) {
  // A kind that is already listed returns here, so the number is reported once for each new kind.
  // Visits to the town don't count.
  if (!BattleContext::Get().InBattle() || std::ranges::find(heldWeaponIDs, nID) != heldWeaponIDs.end()) return;
  heldWeaponIDs.push_back(nID);
  if (player.IsSelf) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_USE_WEAPON_COUNT, int(heldWeaponIDs.size()));
}

// --- operations that travel with the input

void CBattleData::AddItemFrame(const PropData& item, BagChange change) {
  const auto operation = Make<TOprateItem>();
  operation->nItemID = item.IiD;
  operation->nItemCount = item.Numebr;
  operation->nPos = uint8_t(item.Locaposint);
  operation->bAdd = change == BagChange::Gain;
  operation->nWear = item.Wear;
  operation->lUid = item.UID;
  // Both lists share one object: PopOprateItem takes it from the first, OnItemConfirmed from the
  // second. It must not change after this, because OnItemConfirmed compares its encoded content.
  queuedItems.push_back(operation);
  unconfirmedItems.push_back(operation);
}

void CBattleData::OnItemConfirmed(const TOprateItem& item) {
  // The operation comes back as a copy, so its content is compared. On the other devices of the team, it isn't found.
  const auto found =
      std::ranges::find(unconfirmedItems, item.Encoded(), [](const auto& sent) { return sent->Encoded(); });
  // Equal operations can't be told apart, so each confirmation takes out just one, and the others
  // keep waiting.
  if (found != unconfirmedItems.end()) unconfirmedItems.erase(found);
}

CBattleData CBattleData::WithUnconfirmedItems() const {
  // The copy is changed through the inner functions, since AddItem, AddGold and RemoveItem would
  // also play sounds, post events, drop goods or queue again. The replay follows the order of
  // queuing, so a gain can be lost again by a later operation.
  CBattleData settled = *this;
  for (const auto& item : unconfirmedItems) {
    const int id = item->nItemID, count = item->nItemCount;
    const bool isStored = id != NoItem::Mana && id != NoItem::Experience;  // energy and experience end with the run
    if (!item->bAdd) {
      settled.RemoveItemInternal(id, count, item->lUid);
    } else if (id == NoItem::Gold) {
      settled.gold += count;
    } else if (isStored) {
      settled.StoreItem({.Numebr = count, .Locaposint = item->nPos, .IiD = id, .Wear = item->nWear, .UID = item->lUid});
    }
  }
  return settled;
}

// Skills, buffs, attributes and entities have no list of unconfirmed operations, so
// WithUnconfirmedItems doesn't count them.
void CBattleData::AddSKillFrame(int nID) {
  const auto operation = Make<TOprateSkill>();
  operation->nSkillID = nID;
  operation->bAdd = true;
  queuedSkills.push_back(operation);
}

void CBattleData::AddBuffFrame(int nID) {
  const auto operation = Make<TOprateBuff>();
  operation->nBuffId = nID;
  operation->bAdd = true;
  queuedBuffs.push_back(operation);
}

void CBattleData::AddAttrFrame(const std::string& sAttr) {
  const auto parts = Split(sAttr, ' ');  // "Attack", "+", "30"
  if (parts.size() != 3) {
    Diagnostic::Error("error AddAttrFrame {0}", sAttr);
    return;
  }
  const auto operation = Make<TPVPProperty>();
  operation->PropName = CDTMgr::Instance().DT_Attribute.GetAttrIDByName(parts[0]);
  if (operation->PropName == 0) {
    Diagnostic::Error("not find in cfg error AddAttrFrame {0}", sAttr);
    return;
  }
  constexpr int add = 1, subtract = 2;
  operation->oper = parts[1] == "-" ? subtract : add;
  // The limit is 2147483, so that the product, at most 2147483000, still fits an int. "Attack +
  // 30" is sent as 30000, and text that isn't a number as 0.
  constexpr int maxValue = std::numeric_limits<int>::max() / 1000;
  operation->iPropValue = std::clamp(ParseInt(parts[2]).value_or(0), -maxValue, maxValue) * 1000;  // in thousandths
  queuedAttributes.push_back(operation);
}

void CBattleData::AddEntityFrame(int npcID, TSVector place) {
  // Rounds down, for negative places too: 1.5 becomes 1500, and -1.0625 becomes -1063.
  const auto thousandths = [](FP value) { return int((value * 1000).Floor()); };
  const auto operation = Make<TOprateEntites>();
  operation->iTypeID = npcID;
  operation->iID = 1;  // the person has no id yet, and nothing reads this one
  operation->bAdd = true;
  operation->iPosX = thousandths(place.x);
  operation->iPosY = thousandths(place.y);
  operation->iPosZ = thousandths(place.z);
  queuedEntities.push_back(operation);
}

void CBattleData::RemoveEntityFrame(int nTypeID, int nID) {
  const auto operation = Make<TOprateEntites>();
  operation->iTypeID = nTypeID;
  operation->iID = nID;
  operation->bAdd = false;
  queuedEntities.push_back(operation);
}

// Items are still in unconfirmedItems from their first trip, so they aren't added there again;
// WithUnconfirmedItems would count them twice. If several inputs are lost, the one handed in last
// travels first.
void CBattleData::RequeueOperations(const TPlayerInputData& lost) {
  // An input has at most one operation of each kind.
  const auto putFirst = [](auto& queue, const auto& operation) {
    if (operation) queue.push_front(operation);
  };
  putFirst(queuedItems, lost.oprateItems);
  putFirst(queuedSkills, lost.oprateSkills);
  putFirst(queuedBuffs, lost.oprateBuffs);
  putFirst(queuedAttributes, lost.oprateAttrs);
  putFirst(queuedEntities, lost.oprateEntites);
}

void CBattleData::ResetFrameData() {
  queuedItems.clear();
  unconfirmedItems.clear();
  queuedSkills.clear();
  queuedBuffs.clear();
  queuedAttributes.clear();
  queuedEntities.clear();
}

void CBattleData::ResetData() {
  bag.clear();
  bagAtStart.clear();
  gold = 0;
  NpcSpawns.clear();
  CageSpawns.clear();
}
