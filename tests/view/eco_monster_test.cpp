// The labels above the animals of the pastures.
#include <gmock/gmock.h>

#include "app/hand.h"
#include "battle/creatures/eco_monster.h"
#include "support/view_stage.h"
#include "view/creatures/creature_views.h"
#include "view/creatures/eco_monster_label.h"

using testing::AnyOf;
using testing::ElementsAre;
using testing::IsEmpty;

struct EcoMonsterViews : ViewTest {
  const Ref<MonsterEntity> lamb = AddEntity<MonsterEntity>(ETypeEntity::Monster, 210001);
  const Hand hand{[this] { RunFrame(0.016); }};
};

TEST_F(EcoMonsterViews, ShowTheirNameOrALineWhenTold) {
  using enum AIBehaviorTree_EcoMonster::HeadLabel;
  EcoMonsterView& view = *FindView<EcoMonsterView>(*lamb);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  view.SetUICtrl(NameLabel, true);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("小绵羊"));
  view.SetUICtrl(WalkingLine, true);
  EXPECT_THAT(hand.ReadScreen(), AnyOf(ElementsAre("咩。"), ElementsAre("那边的草是不是更多？")));
  RunFrame(2.9);
  EXPECT_FALSE(hand.ReadScreen().empty());
  RunFrame(0.2);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());

  view.SetUICtrl(TamedLine, true);
  view.SetUICtrl(NameLabel, true);  // replaces the line at once
  EXPECT_THAT(hand.ReadScreen(), ElementsAre("小绵羊"));
  RemoveEntity(*lamb);
  RunFrame(0.016);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST_F(EcoMonsterViews, SayNothingWhenTheAnimalHasNoLines) {
  using enum AIBehaviorTree_EcoMonster::HeadLabel;
  constexpr int silentOne = 210099;
  AddToSampleGame(
      "[Character_Char]\niID sName sModelID\n210099 小兔 ModelPrefab/Monster/210001_01\n\n"
      "[PastureItem]\niID sMonsterID\n99 210099\n");
  FindView<EcoMonsterView>(*lamb)->SetUICtrl(WalkingLine, true);
  EXPECT_FALSE(hand.ReadScreen().empty());
  RemoveEntity(*lamb);  // its label goes to the next animal
  const auto other = AddEntity<MonsterEntity>(ETypeEntity::Monster, silentOne);
  FindView<EcoMonsterView>(*other)->SetUICtrl(WalkingLine, true);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST(EcoMonsterLines, SkipEntriesWithoutExactlyTwoNumbersAndUnknownIds) {
  LoadSampleGame();
  EXPECT_THAT(EcoMonsterUICtrl::GetDialog("1103;1|1104|1104;1;1|9999;1|1201;5"), ElementsAre("我跟你走！", "咯咯。"));
}
