/*
 * Turns entries of the data tables, or a type and an id, into drop objects. The list functions
 * share Create(), which parses each entry, asks a callback whether to take it, and builds it with
 * CreateDropObj(); the callback is what sets the rules apart. Random numbers come from the shared
 * RandomMgr, so the count and order of draws are part of the behaviour. One unreadable entry
 * empties a whole list, so DrawBoxContent() filters its cells with UsableEntries() first.
 */
#include "battle/level/drop_chances.h"

#include <optional>

#include "battle/weapon/weapon_data.h"
#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

bool GoesToWarehouse(const TItem& item, int64_t uid) { return item.iWarehouseSort != 0 && uid == 0; }

Ref<BattleDropObject> BattleDropObject::CreateItem(int id, const DropDetails& details) {
  return CreateDropObj(WeaponData::IsWeapon(id) ? PropType::eWeapon : PropType::eItem, id, details);
}

Ref<BattleDropObject> BattleDropObject::CreateDropObj(PropType nType, int nId, const DropDetails& details) {
  const auto make = [](EGameObjFoodType type, EventArg data) { return Make<BattleDropObject>(type, std::move(data)); };
  const auto itemData = [&] {
    auto data = Make<DropItemData>();
    data->ItemId = nId, data->ItemCout = details.count, data->SalePrice = details.price, data->Wear = details.wear;
    data->UID = details.uid, data->DropFrom = details.from, data->Uin = details.uin;
    return data;
  };
  switch (nType) {
    case PropType::eCurrency: return make(EGameObjFoodType::eGold, details.count);
    case PropType::eItem:
    case PropType::eWarehourseItem:
      if (nId == NoItem::Mana) return make(EGameObjFoodType::eMg, details.count);
      if (nId == NoItem::Experience) return make(EGameObjFoodType::eExp, details.count);
      return make(EGameObjFoodType::eItem, itemData());
    case PropType::eWeapon: return make(EGameObjFoodType::eWeapon, itemData());
    case PropType::eSkill: {
      auto data = Make<DropSkillData>();
      data->SkillID = nId, data->SkillCout = details.count, data->SalePrice = details.price;
      return make(EGameObjFoodType::eSkill, data);
    }
    case PropType::eBox: {
      auto data = Make<DropBoxData>();
      data->BoxID = nId, data->SalePrice = details.price;
      return make(EGameObjFoodType::eBox, data);
    }
    case PropType::eBuff: break;
  }
  // A number that matches no case also gets here: PropType(9) is a plain cast, and ReadEntry()
  // lets it through.
  Diagnostic::Error("[BattleDropObject] CreateDropObj error:{0} type:{1}", nId,
                    nType == PropType::eBuff ? "eBuff" : std::to_string(int(nType)));
  return nullptr;
}

namespace {

struct Entry {
  PropType type;
  int id, count, weight, price;
};

// Empty: the entry is too short, or its price is no number. Other fields that are no number count as 0.
std::optional<Entry> ReadEntry(const std::string& text) {
  const auto fields = Split(text, ';');
  const auto number = [&](std::size_t field) { return ParseInt(fields[field]).value_or(0); };
  // Four fields mean no price, so 0. A fifth field that is no number makes the entry invalid
  // instead of 0, which would mean free.
  const std::optional<int> price = fields.size() > 4 ? ParseInt(fields[4]) : 0;
  // Must stay ahead of the next line, which reads fields 0 to 3 without a check of its own.
  if (fields.size() < 4 || !price) return std::nullopt;
  return Entry{.type = PropType(number(0)), .id = number(1), .count = number(2), .weight = number(3), .price = *price};
}

// True: the tables have this item, skill or box.
bool Exists(const Entry& entry) {
  const CDTMgr& tables = CDTMgr::Instance();
  switch (entry.type) {
    case PropType::eCurrency: return true;
    case PropType::eItem:
    case PropType::eWarehourseItem:
      if (entry.id == NoItem::Mana || entry.id == NoItem::Experience) return true;
      [[fallthrough]];
    case PropType::eWeapon: return bool(tables.DT_Item.GetItemByID(entry.id));
    case PropType::eSkill: return bool(tables.DT_Skill_Skill.GetItemByID(entry.id));
    case PropType::eBox: return bool(tables.DT_BoxItem.GetItemByID(entry.id));
    case PropType::eBuff: break;
  }
  return false;
}

enum class Choice { eSkip, eTake, eTakeAndStop };

// `choose` gets the weight of each entry in turn. If an entry can't be read, nothing drops at all.
template <class Choose>
std::vector<Ref<BattleDropObject>> Create(const std::vector<std::string>& strs, EDropItemFrom from, int64_t uin,
                                          Choose choose) {
  std::vector<Ref<BattleDropObject>> drops;
  for (const std::string& text : strs) {
    const auto entry = ReadEntry(text);
    if (!entry) {
      Diagnostic::Error("CreateDropObj param error:" + text);
      // Drops made so far are thrown away, but the random draws spent on them stay spent.
      return {};
    }
    // Skipped before choose(): such an entry uses up no random draw, and its weight doesn't count
    // towards the sum in AtMostOne.
    if (entry->count <= 0) continue;
    const Choice choice = choose(entry->weight);
    if (choice == Choice::eSkip) continue;
    if (auto drop = BattleDropObject::CreateDropObj(
            entry->type, entry->id, {.count = entry->count, .price = entry->price, .from = from, .uin = uin})) {
      drop->ItemCount = entry->count;  // CreateDropObj() leaves this at 0
      drops.push_back(std::move(drop));
    }
    // Stops even if CreateDropObj() returned null: a chosen buff means that nothing drops, and no
    // later entry takes its place.
    if (choice == Choice::eTakeAndStop) break;
  }
  return drops;
}

bool HasEntries(const std::vector<std::string>& strs) {  // none: logs an error
  if (strs.empty()) Diagnostic::Error("CreateDropObjs param error!!!");
  return !strs.empty();
}

}  // namespace

std::vector<std::string> BattleDropObject::UsableEntries(std::string_view cell) {
  auto entries = CDTMgr::SpliteStrToString(cell, '|');
  // The other weights stay as they are. Under AtMostOne with weights 3000, 5000 and 2000, losing
  // the second entry gives rolls 3000 to 4999 to the third one, and from 5000 on nothing drops.
  std::erase_if(entries, [](const std::string& text) {
    const auto entry = ReadEntry(text);
    return !entry || entry->count <= 0 || !Exists(*entry);
  });
  return entries;
}

std::vector<Ref<BattleDropObject>> BattleDropObject::CreateDropObjs(const std::vector<std::string>& strs, DropRule rule,
                                                                    EDropItemFrom from, int64_t uin) {
  if (!HasEntries(strs)) return {};
  RandomMgr& random = RandomMgr::Get();
  const int roll = random.Range(0, 10000);  // for AtMostOne. Also drawn for the other rule, so that no battle changes
  if (rule == DropRule::EachByItsChance) {
    // The upper end is exclusive, so a weight of 10000 always drops, 0 never does, and 3000 does
    // for draws 0 to 2999, which is 30 %.
    return Create(strs, from, uin,
                  [&](int weight) { return random.Range(0, 10000) < weight ? Choice::eTake : Choice::eSkip; });
  }
  int sum = 0;  // of the weights so far
  return Create(strs, from, uin, [&](int weight) {
    sum += weight;
    // With weights 3000 and 5000, a roll of 4200 passes the first entry (sum 3000) and takes the
    // second (sum 8000); a roll of 8000 or more drops nothing. Once the sum has reached 10000,
    // later entries can't be chosen.
    return roll < sum ? Choice::eTakeAndStop : Choice::eSkip;
  });
}

std::vector<Ref<BattleDropObject>> BattleDropObject::CreateDropObjsSure(const std::vector<std::string>& strs,
                                                                        EDropItemFrom from, int64_t uin) {
  if (!HasEntries(strs)) return {};
  return Create(strs, from, uin, [](int) { return Choice::eTake; });
}

std::vector<Ref<BattleDropObject>> DrawBoxContent(const TBoxItem& box) {
  constexpr int onlyFirstList = 0, onlySecondList = 1;  // iRandomType. Other values: both lists
  const auto draw = [](std::string_view cell, DropRule rule) {
    // If no entry is usable, CreateDropObjs() logs an error and this list adds nothing.
    return BattleDropObject::CreateDropObjs(BattleDropObject::UsableEntries(cell), rule, EDropItemFrom::eBox);
  };
  std::vector<Ref<BattleDropObject>> goods;
  if (box.iRandomType != onlySecondList) goods = draw(box.sItemId, DropRule::EachByItsChance);
  // Must run after the first list: swapping them would change the order of the goods and of the
  // random draws.
  if (box.iRandomType != onlyFirstList) {
    const auto one = draw(box.sItemId1, DropRule::AtMostOne);
    goods.insert(goods.end(), one.begin(), one.end());
  }
  return goods;
}
