// What a hero gains during a run: gold, items and attributes. And the HP bar of the boss.
#include <gmock/gmock.h>

#include "battle/level/drop_chances.h"
#include "battle/world/battle_data.h"
#include "proto/battle_items.h"
#include "shell/events/hud.h"
#include "support/level_run.h"
#include "support/sample_game.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using items::bread;
using Stack = std::pair<int, int>;  // an item, and how many of it

struct RunData : testing::Test {
  std::vector<Stack> Bag() {
    std::vector<Stack> stacks;
    for (const PropData& item : data.GetItemList()) stacks.emplace_back(item.IiD, item.Numebr);
    return stacks;
  }
  void FillBag(const std::vector<PropData>& items) { data.InitItemFromBackpack(items); }
  LevelRun run;  // has created the hero
  CBattleData& data = run.Hero().BattleData();
};

TEST_F(RunData, LeavesOutEmptySlotsOfTheBag) {
  FillBag({{.Numebr = 5, .IiD = bread}, {.Numebr = 0, .IiD = items::apple}, {.Numebr = 1, .IiD = 0}});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));
  FillBag({});  // changes nothing
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));
  data.ResetData();
  EXPECT_THAT(Bag(), IsEmpty());
}

TEST_F(RunData, AddsItemsToTheirFirstStackAndTakesThemOutOfIt) {
  FillBag({{.Numebr = 5, .IiD = bread}, {.Numebr = 5, .IiD = bread}});
  data.AddItem({.Numebr = 2, .IiD = bread});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 7), Stack(bread, 5)));
  constexpr int64_t noUID = 0, unknownUID = 99;
  data.RemoveItemInternal(bread, 1, noUID);
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 6), Stack(bread, 5)));
  data.RemoveItemInternal(bread, 8, noUID);  // the second stack keeps its pieces
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));

  data.RemoveItemInternal(bread, 1, unknownUID);
  data.AddItem({.Numebr = 1, .IiD = items::unknown});
  EXPECT_THAT(Bag(), ElementsAre(Stack(bread, 5)));
}

TEST_F(RunData, KeepsEachToolApartUntilItIsWornOut) {
  const auto axe = [](int64_t uid, int16_t usesLeft) {
    return PropData{.Numebr = 1, .IiD = items::axe, .Wear = usesLeft, .UID = uid};
  };
  FillBag({axe(98, 100)});
  data.AddItem(axe(99, 60));
  EXPECT_THAT(data.GetItemList(), ElementsAre(axe(98, 100), axe(99, 60)));
  data.UpdateItemWear(axe(99, 55));
  EXPECT_THAT(data.GetItemList(), ElementsAre(axe(98, 100), axe(99, 55)));
  data.UpdateItemWear(axe(99, 0));
  EXPECT_THAT(data.GetItemList(), ElementsAre(axe(98, 100)));
}

// The gain travels with an input of the player. The server sends the input to all devices of the team, which then
// change the hero in the same frame.
TEST_F(RunData, InATeamChangesNothingUntilAFrameBringsTheGainBack) {
  data.PickGold(30);  // still in a battle alone
  EXPECT_EQ(data.GetGold(), 30);
  run.SetTeamBattle();
  data.PickGold(20);
  data.AddItem({.Numebr = 2, .Locaposint = 4, .IiD = bread, .Wear = 70, .UID = 8});
  EXPECT_EQ(data.GetGold(), 30);
  EXPECT_THAT(Bag(), IsEmpty());

  const auto gold = data.PopOprateItem(), item = data.PopOprateItem();
  ASSERT_TRUE(gold && item);
  EXPECT_EQ(std::tuple(gold->nItemID, gold->nItemCount, gold->bAdd), std::tuple(int(NoItem::Gold), 20, true));
  EXPECT_EQ(std::tuple(item->nItemID, item->nItemCount, int(item->nPos), item->nWear, item->lUid),
            std::tuple(bread, 2, 4, 70, 8));
  for (const auto& gain : {gold, item}) {
    TPlayerInputData input;
    input.oprateItems = gain;
    run.Hero().SyncFrameDataItem(&input);
  }
  EXPECT_FALSE(data.PopOprateItem());  // the frame doesn't queue them again
  EXPECT_EQ(data.GetGold(), 50);
  EXPECT_THAT(data.GetItemList(),
              ElementsAre(PropData{.Numebr = 2, .Locaposint = 4, .IiD = bread, .Wear = 70, .UID = 8}));
}

TEST_F(RunData, QueuesChangesOfAttributesUnlessTheirTextIsWrong) {
  ErrorLog errors;
  data.AddAttrFrame("Attack - 5");
  data.AddAttrFrame("Attack -5");
  data.AddAttrFrame("Beauty + 5");
  EXPECT_THAT(errors.Take(),
              ElementsAre("error AddAttrFrame Attack -5", "not find in cfg error AddAttrFrame Beauty + 5"));
  const auto change = data.PopOprateProperty();
  ASSERT_TRUE(change);
  constexpr int attack = 5;  // in the table "Attribute"
  constexpr int subtract = 2;
  EXPECT_EQ(change->PropName, attack);
  EXPECT_EQ(change->oper, subtract);
  EXPECT_EQ(change->iPropValue, 5000);  // in thousandths
  EXPECT_FALSE(data.PopOprateProperty());
}

// Some bosses rage while their HP are below a percentage.
TEST_F(RunData, KnowsWhetherALivingBossIsBelowAPercentageOfItsHP) {
  CGameData game;
  EXPECT_FALSE(game.IsCrazy(30));  // there is no boss
  game.InitBossHP(1000, monsters::conjurer);
  game.BossChangeHP(-700);
  EXPECT_FALSE(game.IsCrazy(30));
  game.BossChangeHP(-1);
  EXPECT_TRUE(game.IsCrazy(30));
  game.BossChangeHP(-299);
  EXPECT_FALSE(game.IsCrazy(30));  // it is dead
}

TEST_F(RunData, ShowsTheHPOfTheBossUntilItIsDead) {
  run.Step(3);                       // the battle starts
  run.Take<LMEvent_BossHPChange>();  // forgets the events of the start
  run.Take<LMEvent_ShowBossHP>();
  CGameData game;
  game.InitBossHP(1000, monsters::conjurer);
  for (const int change : {-700, 900, -1000}) game.BossChangeHP(change);
  run.Step();

  std::vector<int64_t> changes;
  for (const auto& event : run.Take<LMEvent_BossHPChange>()) changes.push_back(event.HPChange);
  EXPECT_THAT(changes, ElementsAre(-700, 700, -1000));  // only 700 were missing when it was healed by 900
  const auto bar = run.Take<LMEvent_ShowBossHP>();
  ASSERT_THAT(bar, SizeIs(2));
  const auto fieldsOf = [](const LMEvent_ShowBossHP& event) {
    return std::tuple(event.SetShow, event.CurHP, event.MaxHP, event.EntityID);
  };
  EXPECT_EQ(fieldsOf(bar[0]), std::tuple(true, 1000, 1000, monsters::conjurer));
  EXPECT_EQ(fieldsOf(bar[1]), std::tuple(false, 0, 0, monsters::conjurer));
}

}  // namespace
