// What a run gathers: per hero its gold, items and kills, and per game the chapter and the boss's bar.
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

// A task of the player that puts somebody into a later level.
struct CreateInfo {
  int Level = 0, ID = 0;
  ERoomType RoomType{};
  int64_t UinID = 0;
  Ref<TUserTaskInfo> TaskInfo;
};

class CBattleData {
 public:
  explicit CBattleData(Player& player) : player(player) {}
  ~CBattleData();

  int KillMonsterCount = 0;
  CreateInfo Npc, Cage;
  std::vector<Ref<TBaseNpcInfo>> baseNpcInfos;
  int GetNpcFavoLevelById(int npcID) const;

  // In a team battle whatever a hero gains must reach all clients in one frame. It is queued, travels with the input,
  // and comes back here from the frame (fromFrame). Alone, it counts at once.
  void PickGold(int num, bool fromFrame = false);
  void PickExp(int num, bool fromFrame = false);
  void PickMp(int num, bool fromFrame = false);
  void PickAttribute(std::string_view name, int64_t value, bool fromFrame = false);
  void PickSkill(int id, bool fromFrame = false);
  void AddItem(const PropData& item, bool fromFrame = false);
  void RemoveItem(const PropData& item, bool fromFrame = false);  // onto the ground, where the hero stands
  void RemoveItem(int id, TSVector dropPos, bool fliesOut);       // one of them, at once
  void RemoveItemInternal(int id, int num, int64_t uid);

  void AddGold(FP value);
  FP GetGold() const { return _nGetGold; }
  CBattleData Settled() const;  // and what no frame has brought back yet: a friend may end the run before
  void UpdateItemWear(const PropData& data);
  void InitItemFromBackpack(const std::vector<PropData>& items);
  void InitItemFromBackpack(const std::vector<Ref<TBagSlot>>& slots);
  const std::vector<PropData>& GetItemList() const { return _ItemInBPList; }
  const std::vector<PropData>& GetOutItemList() const { return _ItemOutBPList; }
  // gained_items.cpp. Where the place in the bag is not kept, the wear stands there.
  std::vector<PropData> GainedItems(bool keepPlace) const;
  void OnPickWeapon(int nID);

  // They queue an operation that travels with the input.
  void AddItemFrame(const PropData& item, bool bAdd);
  void AddSKillFrame(int nID);
  void AddBuffFrame(int nID);
  void AddAttrFrame(const std::string& sAttr);     // "Attack + 30"
  void AddEntityFrame(int npcID, TSVector place);  // a person comes out of his cage
  void RemoveEntityFrame(int nTypeID, int nID);    // a person or an empty cage
  Ref<TOprateItem> PopOprateItem() { return Pop(FrameOprateItem); }
  Ref<TOprateSkill> PopOprateSkill() { return Pop(FrameOprateSkill); }
  Ref<TOprateBuff> PopOprateBuff() { return Pop(FrameOprateBuff); }
  Ref<TPVPProperty> PopOprateProperty() { return Pop(FrameOprateAttr); }
  Ref<TOprateEntites> PopOprateEntity() { return Pop(FrameOprateEntity); }
  void QueueAgain(const TPlayerInputData& lost);  // before all others
  void OnBroughtBack(const TOprateItem& item);

  // --- nothing here calls these
  const std::vector<PropData>& ItemListOut() const { return _ItemListOut; }
  void ResetFrameData();
  void ResetData();  // the bag, the gold and who is to come; what it has counted stays

 private:
  template <class T>
  static Ref<T> Pop(std::deque<Ref<T>>& queue) {
    if (queue.empty()) return nullptr;
    const Ref<T> oldest = queue.front();
    queue.pop_front();
    return oldest;
  }

  void Keep(const PropData& item);

  Player& player;  // owns this
  FP _nGetGold;
  std::vector<Ref<TOprateItem>> onTheirWay;  // queued or sent, and in no frame yet
  std::deque<Ref<TOprateItem>> FrameOprateItem;
  std::deque<Ref<TOprateSkill>> FrameOprateSkill;
  std::deque<Ref<TOprateBuff>> FrameOprateBuff;
  std::deque<Ref<TPVPProperty>> FrameOprateAttr;
  std::deque<Ref<TOprateEntites>> FrameOprateEntity;
  std::vector<PropData> _ItemInBPList;   // the bag of the run
  std::vector<PropData> _ItemOutBPList;  // for the warehouse
  std::vector<PropData> _ItemListOut;    // as it was brought along
  std::vector<int> GetWeaponIDList;
};

class CGameData {  // the bar of its bosses: entity/boss_life.cpp
 public:
  int ChapterLevel = 1;
  int ChapterStage() const { return 1; }  // there is one

  void InitBossHP(int64_t hp, int entityID);
  void BossChangeHP(int64_t hp);
  void BossHPClear();
  bool IsCrazy(int hpDropPer) const;  // the boss is below so many per cent

  // --- nothing here calls these
  void AddBossMaxHP(int64_t hp);

 private:
  void ShowBossHP(bool show) const;
  void SendChange(int64_t change, int64_t maxChange) const;
  int64_t BossMaxHP = 0, BossCurrentHP = 0;
  int BossID = 0;
};
