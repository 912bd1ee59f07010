// What falls to the floor, and how the data tables write it: "type;id;count;weight", with a price as a fifth field.
#pragma once

#include <string>
#include <vector>

#include "battle/world/event_mgr.h"

enum class EGameObjFoodType {  // the config id of the pickup
  eGold = 2001,
  eExp = 3001,
  eItem = 4001,
  eWeapon = 4002,
  eMg = 5001,
  eSkill = 6001,
  eBox = 7001
};
enum class PropType { eCurrency = 1, eItem = 2, eWeapon = 3, eSkill = 4, eBuff = 5, eBox = 6, eWarehourseItem = 17 };
namespace NoItem {  // written as items, but they lie in no bag
enum { Gold = 1, Mana = 3, Experience = 5 };
}
enum class EDropItemFrom { eDefault, eSale, eBox, eMonsterDead };

// What a run picks up for the warehouse. A tool that was in a bag before has a number of its own, and goes back there.
struct TItem;
bool IsLoot(const TItem& item, int64_t uid);

struct DropItemData : Object {
  int ItemId = 0, ItemCout = 0, SalePrice = 0;
  int16_t Wear = 0;
  int64_t UID = 0;  // 0 for an item that never was in a bag
  int64_t Uin = 0;  // its owner, 0 for none
  EDropItemFrom DropFrom = EDropItemFrom::eDefault;
};
struct DropSkillData : Object {
  int SkillID = 0, SkillCout = 0, SalePrice = 0;
};
struct DropBoxData : Object {
  int BoxID = 0, SalePrice = 0;
};

struct DropDetails {
  int count = 1;
  int price = 0;  // 0: it is for free
  int16_t wear = 100;
  int64_t uid = 0;  // 0: it never was in a bag
  EDropItemFrom from = EDropItemFrom::eDefault;
  int64_t uin = 0;  // its owner, 0 for none
};

// How CreateDropObjs uses the weights of its entries, which are out of 10,000.
namespace Rolls {
constexpr bool Once = false;    // at most one entry drops
constexpr bool ForEach = true;  // each entry has its own chance: none may drop, or all of them
}  // namespace Rolls

class BattleDropObject : public Object {
 public:
  BattleDropObject(EGameObjFoodType type, EventArg data) { Init(type, std::move(data)); }
  void Init(EGameObjFoodType type, EventArg data) { DropType = type, DropData = std::move(data); }

  EGameObjFoodType DropType;
  EventArg DropData;  // a count, or one of the records above
  int ItemCount = 0;
  bool ItemCanOperate = true;

  static Ref<BattleDropObject> CreateDropObj(PropType nType, int nId, const DropDetails& details = {});  // null: a buff
  static Ref<BattleDropObject> CreateItem(int id, const DropDetails& details = {});  // a weapon or another item
  // The entries of a cell that can be read and name something which exists: for others nobody should pay.
  static std::vector<std::string> UsableEntries(std::string_view cell);
  static std::vector<Ref<BattleDropObject>> CreateDropObjs(const std::vector<std::string>& strs, bool rolls,
                                                           EDropItemFrom from = EDropItemFrom::eDefault,
                                                           int64_t uin = 0);

  // --- nothing here calls these
  static std::vector<Ref<BattleDropObject>> CreateDropObjsSure(const std::vector<std::string>& strs,
                                                               EDropItemFrom from = EDropItemFrom::eDefault,
                                                               int64_t uin = 0);
};

// What lies in a box: each of its things by its own chance, one of them, or both.
struct TBoxItem;
std::vector<Ref<BattleDropObject>> ContentOf(const TBoxItem& box);
