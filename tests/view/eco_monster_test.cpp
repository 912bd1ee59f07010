// The labels above the animals of the pastures.
#include <gmock/gmock.h>

#include "app/hand.h"
#include "battle/creatures/eco_monster.h"
#include "support/sample_game.h"
#include "support/view_stage.h"
#include "view/creatures/creature_views.h"
#include "view/creatures/eco_monster_label.h"

using testing::AnyOf;
using testing::ElementsAre;
using testing::IsEmpty;

using enum PastureAnimalTree::HeadLabel;

// EcoMonster is the game's word for an animal of the pastures.
struct EcoMonsterViews : ViewTest {
  // The tests only ever ask for a label to appear. It goes away when its time is up, when another
  // label replaces it, or with its animal.
  static void ShowLabel(EcoMonsterView& view, PastureAnimalTree::HeadLabel label) {
    constexpr bool isVisible = true;
    view.SetUICtrl(label, isVisible);
  }
  // As a member, the lamb is added before each test body runs, so rows that a test adds to the
  // sample game come later than it.
  const Ref<MonsterEntity> lamb = AddEntity<MonsterEntity>(ETypeEntity::Monster, monsters::lamb);
  const Hand hand{[this] { RunFrame(0.016); }};
};

TEST_F(EcoMonsterViews, AnAnimalShowsItsNameOrALineWhenTheLogicAsksForIt) {
  constexpr const char *nameOfLamb = "小绵羊", *baa = "咩。", *isThereMoreGrass = "那边的草是不是更多？";
  EcoMonsterView& view = *FindView<EcoMonsterView>(*lamb);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
  ShowLabel(view, NameLabel);
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(nameOfLamb));
  ShowLabel(view, WalkingLine);  // one of its lines, by chance
  // ElementsAre demands exactly one text, so this also proves that the name has gone.
  EXPECT_THAT(hand.ReadScreen(), AnyOf(ElementsAre(baa), ElementsAre(isThereMoreGrass)));
  RunFrame(2.9);
  EXPECT_FALSE(hand.ReadScreen().empty());
  RunFrame(0.2);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());  // after 3 s

  ShowLabel(view, TamedLine);
  // Any single text but the name will do, so the wording of the line is free to change.
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(testing::Ne(nameOfLamb)));
  ShowLabel(view, NameLabel);  // replaces the line at once
  EXPECT_THAT(hand.ReadScreen(), ElementsAre(nameOfLamb));
  RemoveEntity(*lamb);
  RunFrame(0.016);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST_F(EcoMonsterViews, AnAnswerStaysForItsWholeTimeAfterAnotherLine) {
  EcoMonsterView& view = *FindView<EcoMonsterView>(*lamb);
  ShowLabel(view, WalkingLine);  // for 3 s
  RunFrame(2);
  ShowLabel(view, TamedLine);  // for 1.5 s
  // 3.4 s after the first line began, its own 3 s are over. A timer left running from it would
  // have cleared the answer by now.
  RunFrame(1.4);
  EXPECT_FALSE(hand.ReadScreen().empty());
  RunFrame(0.2);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

TEST_F(EcoMonsterViews, AnAnimalWithoutLinesSaysNothing) {
  constexpr int silentRabbit = 210099;
  // The rabbit gets a name and a pasture row, but no lines. The rows must be there before it is
  // added.
  AddToSampleGame(
      "[Character_Char]\niID sName sModelID\n210099 小兔 ModelPrefab/Monster/210001_01\n\n"
      "[PastureItem]\niID sMonsterID\n99 210099\n");
  const auto findLabel = [&] { return views.UIRoot_Common()->GetAllBelow<EcoMonsterUICtrl>().at(0); };
  // The lamb speaks first, so that its label holds lines which the rabbit could wrongly inherit.
  ShowLabel(*FindView<EcoMonsterView>(*lamb), WalkingLine);
  EXPECT_FALSE(hand.ReadScreen().empty());
  // Kept only to compare addresses after the lamb is gone.
  const EcoMonsterUICtrl* const labelOfLamb = findLabel();
  RemoveEntity(*lamb);
  const auto rabbit = AddEntity<MonsterEntity>(ETypeEntity::Monster, silentRabbit);
  EXPECT_EQ(findLabel(), labelOfLamb);  // from the pool, and without the lamb's lines
  ShowLabel(*FindView<EcoMonsterView>(*rabbit), WalkingLine);
  EXPECT_THAT(hand.ReadScreen(), IsEmpty());
}

// A cell lists "id;weight|id;weight".
TEST(EcoMonsterLines, EntriesWithoutExactlyTwoNumbersAndUnknownIdsAreSkipped) {
  LoadSampleGame();
  constexpr const char *iGoWithYou = "我跟你走！", *cluck = "咯咯。";  // 1103 and 1201
  // Of the five entries, "1104" has one number, "1104;1;1" has three, and 9999 is unknown. The
  // other two keep their order, and a weight of 5 doesn't repeat a line.
  EXPECT_THAT(EcoMonsterUICtrl::GetDialog("1103;1|1104|1104;1;1|9999;1|1201;5"), ElementsAre(iGoWithYou, cluck));
}
