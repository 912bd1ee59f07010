// The foods that a hero has eaten and that still act.
#pragma once

#include <vector>

#include "battle/combat/food_buff.h"
#include "battle/entity/component.h"

class FoodBuffComp : public BaseComponent {
 public:
  void AddFoodBuff(int buffID, int propID, int localPosInt);  // the item leaves the bag when it is eaten
  void FrameTick() override;

 private:
  bool IsAllowToAddFoodBuff(int useType) const;
  void CoverBuffOfSameEffect(const FoodBuff& fresh);
  std::vector<Ref<FoodBuff>> foodBuffs;
};
