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

struct RunData : testing::Test {
  std::vector<std::pair<int, int>> Bag() {
    std::vector<std::pair<int, int>> items;
    for (const PropData& item : data.GetItemList()) items.emplace_back(item.IiD, item.Numebr);
    return items;
  }
  LevelRun run;
  CBattleData& data = run.Hero().BattleData();
};

TEST_F(RunData, TakesItemsOutOfTheFirstStackAndAddsThemToIt) {
  data.InitItemFromBackpack(std::vector<PropData>{
      {.Numebr = 5, .IiD = bread}, {.Numebr = 5, .IiD = bread}, {.Numebr = 0, .IiD = stew}, {.Numebr = 1, .IiD = 0}});
  EXPECT_THAT(Bag(), ElementsAre(std::pair(bread, 5), std::pair(bread, 5)));
  data.RemoveItemInternal(bread, 1, 0);
  EXPECT_THAT(Bag(), ElementsAre(std::pair(bread, 4), std::pair(bread, 5)));
  data.RemoveItemInternal(bread, 4, 0);
  data.RemoveItemInternal(bread, 1, 99);  // no bread has this unique id
  EXPECT_THAT(Bag(), ElementsAre(std::pair(bread, 5)));
  data.AddItem({.Numebr = 2, .IiD = bread});
  data.AddItem({.Numebr = 1, .IiD = bread, .Wear = 60, .UID = 99});
  data.AddItem({.Numebr = 1, .IiD = 999999});  // not in the item table
  EXPECT_THAT(Bag(), ElementsAre(std::pair(bread, 7), std::pair(bread, 1)));
  data.UpdateItemWear({.Numebr = 1, .IiD = bread, .Wear = 0, .UID = 99});
  EXPECT_THAT(Bag(), ElementsAre(std::pair(bread, 7)));
  data.InitItemFromBackpack(std::vector<PropData>());
  EXPECT_THAT(Bag(), SizeIs(1));
  data.ResetData();
  EXPECT_THAT(Bag(), IsEmpty());
}

TEST_F(RunData, QueuesWhatIsGainedUntilAFrameBringsItBackInATeam) {
  data.PickGold(30);
  EXPECT_EQ(data.GetGold(), 30);
  run.SetTeamBattle();
  data.PickGold(30);
  data.AddItem({.Numebr = 2, .Locaposint = 4, .IiD = bread, .Wear = 70, .UID = 8});
  EXPECT_EQ(data.GetGold(), 30);
  EXPECT_THAT(Bag(), IsEmpty());
  const auto gold = data.PopOprateItem(), item = data.PopOprateItem();
  EXPECT_EQ(std::tuple(gold->nItemID, gold->nItemCount, gold->bAdd), std::tuple(int(NoItem::Gold), 30, true));
  EXPECT_EQ(std::tuple(item->nItemID, item->nItemCount, int(item->nPos), item->nWear, item->lUid),
            std::tuple(bread, 2, 4, 70, 8));
  EXPECT_FALSE(data.PopOprateItem());
  data.PickGold(gold->nItemCount, true);  // as it comes back
  EXPECT_EQ(data.GetGold(), 60);

  ErrorLog errors;
  data.AddAttrFrame("Attack - 5");
  data.AddAttrFrame("Attack -5");
  data.AddAttrFrame("Beauty + 5");
  EXPECT_THAT(errors.Take(),
              ElementsAre("error AddAttrFrame Attack -5", "not find in cfg error AddAttrFrame Beauty + 5"));
  const auto attribute = data.PopOprateProperty();
  EXPECT_EQ(std::pair(int(attribute->oper), attribute->iPropValue), std::pair(2, 5000));  // 2 subtracts; in thousandths
  EXPECT_FALSE(data.PopOprateProperty());
}

TEST_F(RunData, ShowsTheLifeOfTheBossUntilItIsZero) {
  CGameData game;
  run.Step(3);
  run.Take<LMEvent_BossHPChange>();
  run.Take<LMEvent_ShowBossHP>();
  game.InitBossHP(1000, 150006);
  game.BossChangeHP(-750);
  EXPECT_TRUE(game.IsCrazy(30));
  game.BossChangeHP(50);
  EXPECT_FALSE(game.IsCrazy(30));  // 300 of 1000 are not below 30 %
  game.BossChangeHP(900);
  game.BossChangeHP(-1000);
  run.Step();
  std::vector<int64_t> changes;
  for (const auto& event : run.Take<LMEvent_BossHPChange>()) changes.push_back(event.HPChange);
  EXPECT_THAT(changes, ElementsAre(-750, 50, 700, -1000));
  const auto shown = run.Take<LMEvent_ShowBossHP>();
  ASSERT_THAT(shown, SizeIs(2));
  EXPECT_EQ(std::tuple(shown[1].SetShow, shown[1].MaxHP, shown[1].EntityID), std::tuple(false, 0, 150006));
  EXPECT_FALSE(game.IsCrazy(100));
}

}  // namespace
