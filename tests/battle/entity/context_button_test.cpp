// Many players tap the context button twice. If the first tap uses an object up, the button is for the next object. A
// second tap within 0.5 s is ignored if it would cost the player gold, a weapon or the rest of the map.
#include "battle/entity/context_button.h"

#include <gtest/gtest.h>

#include "battle/level/object_ids.h"
#include "battle/objects/pickups.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "view/controls/skill_btns.h"

namespace {

class QuickTaps : public testing::Test {
 protected:
  QuickTaps() {
    run.Step(3.9s);  // the hero has appeared
    run.Hero().BattleData().AddGold(gold);
  }
  // Lies still at this distance from the hero. price 0: the item is free.
  Ref<ItemPickup> AddItem(int id, FP distance, int price = 0) {
    const auto data = Make<DropItemData>();
    data->ItemId = id, data->ItemCout = 1, data->SalePrice = price, data->DropFrom = EDropItemFrom::eSale;
    const bool isWeapon = id == weapons::shotgun;
    const auto made = run.World().CreateEntityByTypeID(
        int(isWeapon ? EGameObjFoodType::eWeapon : EGameObjFoodType::eItem), ETypeEntity::Foods,
        run.Hero().Position() + TSVector{distance, 0, 0}, Rotation::identity, {.content = data});
    const auto item = Ref(dynamic_cast<ItemPickup*>(made.Get()));
    item->stage = PickupBase::Stage::Placed;
    return item;
  }
  void TakeStepAndReturn() {  // only when the hero moves, he notices what lies near him
    for (const int direction : {1, -1}) {
      run.stick = {direction, 0};
      run.Step();
    }
    run.stick = {};
  }
  void Tap() { run.Step(1, SkillBtns::Interaction); }
  int SpentGold() { return gold - run.Hero().BattleData().GetGold().Floor(); }

  static constexpr int gold = 500;
  LevelRun run;
};

TEST_F(QuickTaps, ASecondTapDoesNotUseThePortal) {
  const auto loot = AddItem(items::bread, 0);
  run.Map().CreateOneGoods(ObjectIds::portal, 6, 5);  // 1 m to the right of the hero
  run.Step(2);
  TakeStepAndReturn();
  Tap();
  EXPECT_TRUE(loot->receiver);
  ASSERT_EQ(run.Hero().GetSkillBtnState(), SkillBtnState::ePortal);
  run.Step(2);
  Tap();  // after 0.2 s
  run.Step(2);
  Tap();  // after 0.4 s: still too soon, though the tap before was for the portal, too
  run.Step(1s);
  EXPECT_EQ(run.Map().CurMapIndex, 1);
  Tap();
  run.Step(1s);
  EXPECT_EQ(run.Map().CurMapIndex, 2);
}

TEST_F(QuickTaps, ASecondTapBuysNothingButTakesFreeItems) {
  constexpr int price = 100;
  AddItem(items::bread, 0, price);
  const auto sold = AddItem(items::apple, 0.5_fp, price), free = AddItem(items::apple, 1);
  run.Step(2);
  TakeStepAndReturn();
  Tap();
  ASSERT_EQ(run.Hero().OptTarget.Get(), sold.Get());
  Tap();
  EXPECT_EQ(SpentGold(), price);  // for the bread
  run.Step(0.5s);
  Tap();
  EXPECT_EQ(SpentGold(), 2 * price);
  ASSERT_EQ(run.Hero().OptTarget.Get(), free.Get());
  Tap();
  EXPECT_TRUE(free->receiver);
}

TEST_F(QuickTaps, ASecondTapDoesNotReturnTheOldWeapon) {
  CWeaponComp& arms = *run.Hero().WeaponComp;
  arms.OnPickWeapon(weapons::rifle);  // fills his second slot, so the next weapon replaces the rifle
  ASSERT_EQ(arms.GetMainWeaponID(), weapons::rifle);
  AddItem(weapons::shotgun, 0);
  run.Step(2);
  TakeStepAndReturn();
  Tap();
  run.Step();
  ASSERT_EQ(arms.GetMainWeaponID(), weapons::shotgun);
  TakeStepAndReturn();  // he notices his rifle, which lies there
  ASSERT_TRUE(run.Hero().OptTarget);
  Tap();
  run.Step(0.5s);
  EXPECT_EQ(arms.GetMainWeaponID(), weapons::shotgun);
  Tap();
  run.Step();
  EXPECT_EQ(arms.GetMainWeaponID(), weapons::rifle);
}

}  // namespace
