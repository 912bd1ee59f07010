// CBattleData is what a hero has in a run besides his weapons: his gold and his bag. In a team, it also sends what the
// player gains and loses to the other devices. CGameData is the HP bar of a boss fight.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "proto/frame_sync.h"
#include "shell/events/prop_data.h"

struct TBagSlot;
struct TBaseNpcInfo;
struct TUserTaskInfo;
enum class ERoomType;

// A task of a player puts one of the townspeople into a level, free or in a cage.
struct NpcSpawnInfo {
  int Level = 0;  // CMapMgr::CurMapIndex
  int ID = 0;     // config id of the person
  ERoomType RoomType{};
  int64_t OwnerPlayerID = 0;  // the account of the team's captain, whose task it is. -1: the player is alone
  Ref<TUserTaskInfo> TaskInfo;
};

class CBattleData {
 public:
  explicit CBattleData(Player& player) : player(player) {}
  ~CBattleData();

  int KillMonsterCount = 0;                         // of the whole team. Only this device's own hero has it
  std::vector<NpcSpawnInfo> NpcSpawns, CageSpawns;  // for tasks: people who are free, and prisoners
  std::vector<Ref<TBaseNpcInfo>> baseNpcInfos;      // how much each of the townspeople likes the player
  int GetNpcFavoLevelById(int npcID) const;         // 0: the player doesn't know this person

  // --- what the hero gains and loses
  // Alone, it counts at once. In a team, all devices have to make the change in the same frame. So the first call only
  // queues it. It travels to the server with one of the player's next inputs, and comes back in a frame. Then each
  // device calls the same function with fromFrame, and that makes the change.
  void PickGold(int num, bool fromFrame = false);
  void PickExp(int num, bool fromFrame = false);
  void PickMp(int num, bool fromFrame = false);                                      // energy
  void PickAttribute(std::string_view name, int64_t value, bool fromFrame = false);  // from a potion
  void PickSkill(int id, bool fromFrame = false);
  void AddItem(const PropData& item, bool fromFrame = false);
  void RemoveItem(const PropData& item, bool fromFrame = false);  // drops it where the hero stands

  // --- changes that all devices make in the same frame anyway
  void RemoveItem(int id, TSVector dropPos, bool fliesOut);  // drops one piece. If the bag has it, it is taken out
  void RemoveItemInternal(int id, int num, int64_t uid);     // takes pieces out of the bag
  void AddGold(FP value);
  void UpdateItemWear(const PropData& tool);  // a tool was used. Wear 0: it is gone
  void OnPickWeapon(int nID);                 // counts the kinds of weapons, for an achievement

  // --- the bag, and the loot that goes to the warehouse at home and not into the bag
  void InitItemFromBackpack(const std::vector<PropData>& items);  // an empty list changes nothing
  void InitItemFromBackpack(const std::vector<Ref<TBagSlot>>& slots);
  FP GetGold() const { return gold; }
  const std::vector<PropData>& GetItemList() const { return bag; }
  const std::vector<PropData>& GetOutItemList() const { return warehouseLoot; }
  std::vector<PropData> GainedItems() const;  // what the hero has more than at the start, and the loot
  // A copy that counts items and gold that are still on their way through the server, gained or lost. A run may end
  // before they come back.
  CBattleData WithUnconfirmedItems() const;

  // --- the queues of a team's battle. "Oprate" means an operation: a change that travels with one of the next inputs
  enum class BagChange { Gain, Loss };
  void AddItemFrame(const PropData& item, BagChange change);
  void AddSKillFrame(int nID);
  void AddBuffFrame(int nID);
  void AddAttrFrame(const std::string& sAttr);     // "Attack + 30", with blanks. All signs but - add
  void AddEntityFrame(int npcID, TSVector place);  // a person comes out of a cage
  void RemoveEntityFrame(int nTypeID, int nID);    // a person or an empty cage goes away
  // These return the oldest operation of a queue, or null. An input has room for one operation of each kind.
  Ref<TOprateItem> PopOprateItem() { return Pop(queuedItems); }
  Ref<TOprateSkill> PopOprateSkill() { return Pop(queuedSkills); }
  Ref<TOprateBuff> PopOprateBuff() { return Pop(queuedBuffs); }
  Ref<TPVPProperty> PopOprateProperty() { return Pop(queuedAttributes); }
  Ref<TOprateEntites> PopOprateEntity() { return Pop(queuedEntities); }
  // An input came too late for its frame. Its operations travel again, before the others.
  void RequeueOperations(const TPlayerInputData& lost);
  void OnItemConfirmed(const TOprateItem& item);  // a frame has brought the operation back

  // --- nothing here calls these
  const std::vector<PropData>& ItemListOut() const { return bagAtStart; }
  void ResetFrameData();  // empties the queues
  void ResetData();       // empties the bag, and forgets the gold and the tasks. Kills, weapons and the warehouse stay

 private:
  template <class T>
  static Ref<T> Pop(std::deque<Ref<T>>& queue) {
    if (queue.empty()) return nullptr;
    const Ref<T> oldest = queue.front();
    queue.pop_front();
    return oldest;
  }

  void StoreItem(const PropData& item);  // in the bag, or with the loot for the warehouse

  Player& player;  // owns this
  FP gold;
  std::vector<PropData> bag;
  std::vector<PropData> bagAtStart;  // of the run, but with the present wear of its tools
  std::vector<PropData> warehouseLoot;
  std::vector<int> heldWeaponIDs;  // the kinds of weapons that the hero has held

  // --- the queues
  std::deque<Ref<TOprateItem>> queuedItems;
  std::deque<Ref<TOprateSkill>> queuedSkills;
  std::deque<Ref<TOprateBuff>> queuedBuffs;
  std::deque<Ref<TPVPProperty>> queuedAttributes;
  std::deque<Ref<TOprateEntites>> queuedEntities;
  std::vector<Ref<TOprateItem>> unconfirmedItems;  // queued or sent, and not back yet
};

// The HP bar that all bosses of a fight share (entity/boss_life.cpp).
class CGameData {
 public:
  int ChapterStage() const { return 1; }  // the game has only one

  void InitBossHP(int64_t hp, int entityID);  // shows the bar. entityID: the boss's config id
  void BossChangeHP(int64_t hp);              // negative: the boss loses them. At 0 the bar disappears
  void SetBossHP(int64_t hp);                 // the same with the HP that are left
  void BossHPClear();                         // hides the bar
  void AddBossMaxHP(int64_t hp);              // changes the maximum, and the HP by the same amount
  bool IsCrazy(int hpDropPer) const;          // the bar is shown, and below this percentage

  int ChapterLevel = 1;  // nothing here uses this

 private:
  void ShowBossHP(bool show) const;
  void SendBossHPChange(int64_t change, int64_t maxChange) const;
  int64_t BossMaxHP = 0, BossCurrentHP = 0;  // 0: no bar is shown
  int BossID = 0;                            // the boss whose name the bar shows
};
