// Drops: what falls to the floor. A cell of the data tables has a list of them, such as "2;30101;1;10000|1;0;50;3000".
// Each entry has a PropType, an id, a count and a weight, and may have a price: the first one is an item that drops for
// certain, and the second one is 50 gold with a chance of 30 %.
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
enum class PropType {  // of an entry
  eCurrency = 1,
  eItem = 2,
  eWeapon = 3,
  eSkill = 4,
  eBuff = 5,
  eBox = 6,
  eWarehourseItem = 17
};
// Among the ids of items, these three go into no bag, but change the hero at once.
namespace NoItem {
enum { Gold = 1, Mana = 3, Experience = 5 };
}
// Where an item comes from. This decides to which hero it flies, see ItemPickup::FliesByItselfTo.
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

// How CreateDropObjs uses the weights of the entries, which are out of 10,000.
enum class DropRule {
  AtMostOne,       // one random draw chooses an entry, or none
  EachByItsChance  // one random draw for each entry: none may drop, or all of them
};

class BattleDropObject : public Object {
 public:
  BattleDropObject(EGameObjFoodType type, EventArg data) { Init(type, std::move(data)); }
  void Init(EGameObjFoodType type, EventArg data) { DropType = type, DropData = std::move(data); }

  EGameObjFoodType DropType;
  EventArg DropData;  // a count, or one of the records above
  int ItemCount = 0;
  bool ItemCanOperate = true;  // false: an item that is only shown. See ItemPickup::CanOperate

  // Null: buffs and unknown types can't drop.
  static Ref<BattleDropObject> CreateDropObj(PropType nType, int nId, const DropDetails& details = {});
  static Ref<BattleDropObject> CreateItem(int id, const DropDetails& details = {});  // a weapon or another item
  // The entries of a cell that can be read, and whose item, skill or box exists. Boxes and stalls leave out the others,
  // so that no player pays for nothing.
  static std::vector<std::string> UsableEntries(std::string_view cell);
  static std::vector<Ref<BattleDropObject>> CreateDropObjs(const std::vector<std::string>& strs, DropRule rule,
                                                           EDropItemFrom from = EDropItemFrom::eDefault,
                                                           int64_t uin = 0);

  // --- nothing here calls these
  // All entries drop, whatever their weights.
  static std::vector<Ref<BattleDropObject>> CreateDropObjsSure(const std::vector<std::string>& strs,
                                                               EDropItemFrom from = EDropItemFrom::eDefault,
                                                               int64_t uin = 0);
};

// Draws what is in a box: some of the goods in sItemId, one of those in sItemId1, or both. iRandomType tells which.
struct TBoxItem;
std::vector<Ref<BattleDropObject>> DrawBoxContent(const TBoxItem& box);
