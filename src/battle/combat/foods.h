// Food eaten in battle: it heals, gives mana or strengthens for a while, and a hero holds one of each effect at most.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/component.h"

enum class FoodBuffType {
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

// One effect of a food. Healing comes in portions; a strength is given at the start and taken back at the end.
class FoodBuffAction {
 public:
  FoodBuffType mBuffType = FoodBuffType::HP;
  FoodBuffDurationType mBuffDurationType = FoodBuffDurationType::Immediately;
  const char* attribute = "";  // the change, with {0} for its number
  int64_t value = 0;
  FP Duration = -1, Interval = -1;  // s
  int ExecuteCount = -1;
  bool isFinish = false, IsOver = false;

  void OnStart();
  void OnUpdate();
  void OnOver();
  void Reset();
  bool IsExpired() const { return curTime > StartTime + Duration; }
  bool IsEnableToExecute() const { return curTime > lastExecuteTime + Interval; }
  bool IsExceedTheLimitCount() const { return curExecuteCount >= ExecuteCount; }

 private:
  bool IsStrength() const { return mBuffType != FoodBuffType::HP && mBuffType != FoodBuffType::Energy; }
  void OnExecuteAttribute(int64_t amount) const;
  FP StartTime, curTime, lastExecuteTime;
  int curExecuteCount = 0;
};

class FoodBuff : public Object {
 public:
  int foodBuffID = 0;  // the item
  bool isFinish = false;
  const std::vector<FoodBuffType>& GetFoodBuffList() const { return buffTypeLst; }

  void Init(int buffID, std::string_view buffStrs);  // reads only
  void OnStart();
  void FrameTick();
  void OnReset();
  void OnOver();

 private:
  void ShowIcon(bool show) const;
  std::vector<FoodBuffAction> ExecuteActions;
  std::vector<FoodBuffType> buffTypeLst;
  FP MaxDuration;  // what the icon counts down
  int MaxDurationBuffID = 0;
};

// The foods that a hero has eaten and that still act.
class FoodBuffComp : public BaseComponent {
 public:
  void AddFoodBuff(int buffID, int propID, int localPosInt);  // the item leaves the bag when it is eaten
  void FrameTick() override;

 private:
  bool IsAllowToAddFoodBuff(int useType) const;
  void CoverBuffOfSameEffect(const FoodBuff& fresh);
  std::vector<Ref<FoodBuff>> foodBuffs;
};
