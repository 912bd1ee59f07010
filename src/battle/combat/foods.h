// Food that a hero eats in battle: it heals, gives energy, or changes an attribute for a while. New food ends older
// food with the same effect.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/component.h"

struct TBuff_alone;

enum class FoodBuffType {  // no food has HPAndEnergy, HPBuff or EnergyBuff
  HP,
  Energy,
  HPAndEnergy,
  Attack,
  AttackSpd,
  MoveSpd,
  CritStrike,
  CritStrikeRate,
  HPBuff,
  EnergyBuff,
  ShieldMax
};

// An effect of a food. HP and energy come in portions, once or at intervals. Other attributes change at the start, and
// change back at the end.
class FoodBuffAction {
 public:
  FoodBuffType mBuffType = FoodBuffType::HP;
  const char* attribute = "";  // "HPRecover + {0}": {0} stands for the value
  int64_t value = 0;           // of each portion, or of the change. Food may also take something: then it is below 0
  FP Duration;  // s. 0: a single portion; an attribute stays changed until the hero eats other food with this effect
  FP Interval;  // s between two portions; 0: each frame brings one

  void OnStart();
  void OnUpdate();
  void OnOver();
  void Reset();  // the hero eats the same again
  bool IsOver() const { return isOver; }
  bool CanRestart() const { return ComesInPortions() && Duration > 0; }    // false: Reset() changes nothing
  bool ComesAtOnce() const { return ComesInPortions() && Duration <= 0; }  // as a single portion in the next frame
  bool IsPending() const { return ComesAtOnce() && !hadPortion; }

 private:
  bool ComesInPortions() const { return mBuffType == FoodBuffType::HP || mBuffType == FoodBuffType::Energy; }
  void StartPortions();
  void ChangeAttribute(int64_t amount) const;
  FP StartTime, curTime;  // on the battle's clock, s
  FP lastPortionTime;
  bool hadPortion = false;
  bool isOver = false;
};

// An item that the hero has eaten, with all its effects.
class FoodBuff : public Object {
 public:
  int itemID = 0;
  bool isFinish = false;  // all effects have ended
  const std::vector<FoodBuffType>& GetFoodBuffList() const { return buffTypeLst; }
  bool IsWorthEatingAgain() const;  // false: OnReset() would waste it, or a part of it that heals at once
  bool IsHealPending() const;       // true until the next logic frame, which may come late in a team

  void Init(int item, std::string_view buffStrs);  // buffStrs: rows of the buff table, "5101;5102"
  void OnStart();
  void FrameTick();
  void OnReset();  // the hero eats the same again
  void OnOver();

 private:
  void AddEffect(const TBuff_alone& row);
  void ShowIcon(bool show) const;
  std::vector<FoodBuffAction> ExecuteActions;
  std::vector<FoodBuffType> buffTypeLst;  // of the actions
  FP MaxDuration;                         // s, of the longest effect; the icon counts it down
  int MaxDurationBuffID = 0;              // the row of this effect
};

// A hero's food that still has an effect.
class FoodBuffComp : public BaseComponent {
 public:
  // Eats an item, and takes it out of the bag. propID is the same item, and localPosInt its place in the bag. In a
  // battle, food that can't be eaten now, or would have no effect, stays in the bag. In the town, it is eaten without
  // any effect.
  void AddFoodBuff(int itemID, int propID, int localPosInt);
  void FrameTick() override;

 private:
  bool IsAllowToAddFoodBuff(int useType) const;  // false: the hero is dead, or this food isn't allowed during a fight
  Ref<FoodBuff> FindSameEffect(const FoodBuff& fresh) const;  // the first food with an effect in common, or null
  std::vector<Ref<FoodBuff>> foodBuffs;
};
