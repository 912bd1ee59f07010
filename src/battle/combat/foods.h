// Food that a hero eats in battle: it heals, gives energy, or raises an attribute for a while. New food ends older food
// with the same effect.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/component.h"

enum class FoodBuffType {  // no food has HPAndEnergy, MoveSpd, HPBuff or EnergyBuff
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
enum class FoodBuffDurationType { Immediately, Continuously };

// An effect of a food. HP and energy come once or at intervals. Other attributes are raised at the start, and lowered
// again at the end.
class FoodBuffAction {
 public:
  FoodBuffType mBuffType = FoodBuffType::HP;
  FoodBuffDurationType mBuffDurationType = FoodBuffDurationType::Immediately;
  const char* attribute = "";  // "HPRecover + {0}": {0} stands for the value
  int64_t value = 0;
  // In seconds. Duration 0: heals once, or raises an attribute until other food with this effect is eaten. Interval 0:
  // each frame.
  FP Duration = -1, Interval = -1;
  int ExecuteCount = -1;  // without a Duration: how often the effect comes. 0 or -1: not counted
  // Both become true at the end. If the hero eats the same again, only isFinish becomes false.
  bool isFinish = false, IsOver = false;

  void OnStart();
  void OnUpdate();
  void OnOver();
  // The hero eats the same again: HP and energy that come for a while start again. Raised attributes still end at their
  // old time.
  void Reset();
  bool IsExpired() const { return curTime > StartTime + Duration; }
  bool IsEnableToExecute() const { return curTime > lastExecuteTime + Interval; }
  bool IsExceedTheLimitCount() const { return curExecuteCount >= ExecuteCount; }

 private:
  // Raised at the start and lowered at the end.
  bool IsAttributeBoost() const { return mBuffType != FoodBuffType::HP && mBuffType != FoodBuffType::Energy; }
  void OnExecuteAttribute(int64_t amount) const;
  FP StartTime, curTime, lastExecuteTime;
  int curExecuteCount = 0;
};

// An item that the hero has eaten, with all its effects.
class FoodBuff : public Object {
 public:
  int foodBuffID = 0;     // an item, in spite of the name
  bool isFinish = false;  // all effects have ended
  const std::vector<FoodBuffType>& GetFoodBuffList() const { return buffTypeLst; }

  void Init(int buffID, std::string_view buffStrs);  // buffStrs: rows of the buff table, "5101;5102"
  void OnStart();
  void FrameTick();
  void OnReset();  // the hero eats the same again
  void OnOver();

 private:
  void ShowIcon(bool show) const;
  std::vector<FoodBuffAction> ExecuteActions;
  std::vector<FoodBuffType> buffTypeLst;
  FP MaxDuration;             // s, of the longest effect; the icon counts it down
  int MaxDurationBuffID = 0;  // the row of this effect
};

// A hero's food that still has an effect.
class FoodBuffComp : public BaseComponent {
 public:
  // Eats an item and takes it out of the bag. buffID is the item's row, propID the item, and localPosInt its place
  // there.
  void AddFoodBuff(int buffID, int propID, int localPosInt);
  void FrameTick() override;

 private:
  bool IsAllowToAddFoodBuff(int useType) const;  // some food can't be eaten during a fight
  void CoverBuffOfSameEffect(const FoodBuff& fresh);
  std::vector<Ref<FoodBuff>> foodBuffs;
};
