// The gold and the bag of a run, and the life bar of the boss.
#include <gmock/gmock.h>

#include "battle/level/drop_chances.h"
#include "battle/world/battle_data.h"
#include "shell/events/hud.h"
#include "support/level_run.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int bread = 30101, stew = 30103;
using Stack = std::pair<int, int>;  // an item, and how many of it

struct RunData : testing::Test {
  std::vector<Stack> Bag() {
    std::vector<Stack> stacks;
    for (const PropData& item : data.GetItemList()) stacks.emplace_back(item.IiD, item.Numebr);
    return stacks;
  }
  void FillBag(const std::vector<PropData>& items) { data.InitItemFromBackpack(items); }
  LevelRun run;
  CBattleData& data = run.Hero().BattleData();
};

TEST_F(RunData, LeavesOutEmptySlotsOfTheBag) {
  FillBag({{.Numebr = 5, .IiD = bread}, {.Numebr = 0, .IiD = stew}, {.Numebr = 1, .IiD = 0}});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));
  FillBag({});  // has no effect
  EXPECT_THAT(Bag(), SizeIs(1));
  data.ResetData();
  EXPECT_THAT(Bag(), IsEmpty());
}

TEST_F(RunData, TakesItemsOutOfTheFirstStackAndAddsThemToIt) {
  FillBag({{.Numebr = 5, .IiD = bread}, {.Numebr = 5, .IiD = bread}});
  constexpr int64_t noUID = 0;
  data.RemoveItemInternal(bread, 1, noUID);
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 4), Stack(bread, 5)));
  data.RemoveItemInternal(bread, 4, noUID);
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));
  data.RemoveItemInternal(bread, 1, 99);  // has no effect: no bread has this unique id
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));

  data.AddItem({.Numebr = 2, .IiD = bread});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 7)));
  data.AddItem({.Numebr = 1, .IiD = 999999});  // has no effect: the item table doesn't have it
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 7)));
}

TEST_F(RunData, KeepsAnItemWithAUniqueIdApartUntilItIsWornOut) {
  FillBag({{.Numebr = 7, .IiD = bread}});
  data.AddItem({.Numebr = 1, .IiD = bread, .Wear = 60, .UID = 99});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 7), Stack(bread, 1)));
  data.UpdateItemWear({.Numebr = 1, .IiD = bread, .Wear = 0, .UID = 99});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 7)));
}

TEST_F(RunData, InATeamChangesNothingUntilAFrameBringsTheGainBack) {
  data.PickGold(30);  // alone
  EXPECT_EQ(data.GetGold(), 30);
  run.SetTeamBattle();
  data.PickGold(20);
  data.AddItem({.Numebr = 2, .Locaposint = 4, .IiD = bread, .Wear = 70, .UID = 8});
  EXPECT_EQ(data.GetGold(), 30);
  EXPECT_THAT(Bag(), IsEmpty());

  // Both are queued, to travel with the next inputs.
  const auto gold = data.PopOprateItem(), item = data.PopOprateItem();
  EXPECT_EQ(std::tuple(gold->nItemID, gold->nItemCount, gold->bAdd), std::tuple(int(NoItem::Gold), 20, true));
  EXPECT_EQ(std::tuple(item->nItemID, item->nItemCount, int(item->nPos), item->nWear, item->lUid),
            std::tuple(bread, 2, 4, 70, 8));
  EXPECT_FALSE(data.PopOprateItem());

  constexpr bool fromFrame = true;
  data.PickGold(gold->nItemCount, fromFrame);
  EXPECT_EQ(data.GetGold(), 50);
}

TEST_F(RunData, QueuesChangesOfAttributesUnlessTheirTextIsWrong) {
  ErrorLog errors;
  data.AddAttrFrame("Attack - 5");
  data.AddAttrFrame("Attack -5");
  data.AddAttrFrame("Beauty + 5");
  EXPECT_THAT(errors.Take(),
              ElementsAre("error AddAttrFrame Attack -5", "not find in cfg error AddAttrFrame Beauty + 5"));
  const auto attribute = data.PopOprateProperty();
  constexpr int subtract = 2;
  EXPECT_EQ(int(attribute->oper), subtract);
  EXPECT_EQ(attribute->iPropValue, 5000);  // in thousandths
  EXPECT_FALSE(data.PopOprateProperty());
}

TEST_F(RunData, ShowsTheLifeOfTheBossUntilItIsZero) {
  constexpr int boss = 150006;
  CGameData game;
  run.Step(3);                       // the battle starts
  run.Take<LMEvent_BossHPChange>();  // forgets the events of the start
  run.Take<LMEvent_ShowBossHP>();
  game.InitBossHP(1000, boss);
  game.BossChangeHP(-750);
  EXPECT_TRUE(game.IsCrazy(30));  // 250 of 1000 are below 30 %
  game.BossChangeHP(50);
  EXPECT_FALSE(game.IsCrazy(30));  // 300 aren't
  game.BossChangeHP(900);          // only 700 are missing
  game.BossChangeHP(-1000);        // dies
  EXPECT_FALSE(game.IsCrazy(100));

  run.Step();
  std::vector<int64_t> changes;
  for (const auto& event : run.Take<LMEvent_BossHPChange>()) changes.push_back(event.HPChange);
  EXPECT_THAT(changes, ElementsAre(-750, 50, 700, -1000));
  const auto shown = run.Take<LMEvent_ShowBossHP>();  // the bar appears, and disappears
  ASSERT_THAT(shown, SizeIs(2));
  EXPECT_EQ(std::tuple(shown[1].SetShow, shown[1].MaxHP, shown[1].EntityID), std::tuple(false, 0, boss));
}

}  // namespace
