// Drops: what falls to the floor. The data tables have them as texts of type, id, count and weight: "2;30101;1;10000"
// is an item that drops for certain. A fifth field is its price.
#pragma once

#include <string>
#include <vector>

#include "battle/world/event_mgr.h"

enum class EGameObjFoodType {  // the config id of the pickup
  eGold = 2001,
  eExp = 3001,
  eItem = 4001,
  eWeapon = 4002,
  eMg = 5001,  // energy
  eSkill = 6001,
  eBox = 7001
};
// The type in such a text.
enum class PropType { eCurrency = 1, eItem = 2, eWeapon = 3, eSkill = 4, eBuff = 5, eBox = 6, eWarehourseItem = 17 };
namespace NoItem {  // ids in lists of items that go into no bag: they change the hero at once
enum { Gold = 1, Mana = 3, Experience = 5 };
}
enum class EDropItemFrom { eDefault, eSale, eBox, eMonsterDead };

// True: the item goes to the warehouse after the run. A tool that the player has brought along has a uid, and goes back
// into his bag.
struct TItem;
bool GoesToWarehouse(const TItem& item, int64_t uid);

struct DropItemData : Object {
  int ItemId = 0, ItemCout = 0, SalePrice = 0;  // Cout: count
  int16_t Wear = 0;                             // how much the item can still be used: 100 for a new one
  int64_t UID = 0;                              // 0: it never was in a bag
  int64_t Uin = 0;                              // the player whose item it is; 0: anybody's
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
  int price = 0;  // gold; 0: free
  int16_t wear = 100;
  int64_t uid = 0;  // 0: it never was in a bag
  EDropItemFrom from = EDropItemFrom::eDefault;
  int64_t uin = 0;  // the player whose item it is; 0: anybody's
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
  bool ItemCanOperate = true;  // false: an item that is only shown. See CGameObjFoodEntity4001::CanOperate

  // Null: buffs and unknown types can't drop.
  static Ref<BattleDropObject> CreateDropObj(PropType nType, int nId, const DropDetails& details = {});
  static Ref<BattleDropObject> CreateItem(int id, const DropDetails& details = {});  // a weapon or another item
  // The entries of a cell that can be read, and whose item, skill or box exists. Boxes and stalls leave out the others,
  // so that no player pays for nothing.
  static std::vector<std::string> UsableEntries(std::string_view cell);
  static std::vector<Ref<BattleDropObject>> CreateDropObjs(const std::vector<std::string>& strs, bool rolls,
                                                           EDropItemFrom from = EDropItemFrom::eDefault,
                                                           int64_t uin = 0);

  // --- nothing here calls these
  // All entries drop, whatever their weights.
  static std::vector<Ref<BattleDropObject>> CreateDropObjsSure(const std::vector<std::string>& strs,
                                                               EDropItemFrom from = EDropItemFrom::eDefault,
                                                               int64_t uin = 0);
};

// Draws what is in a box. iRandomType 0: the goods of sItemId, each by its own chance; 1: one of sItemId1; others:
// both.
struct TBoxItem;
std::vector<Ref<BattleDropObject>> DrawBoxContent(const TBoxItem& box);
