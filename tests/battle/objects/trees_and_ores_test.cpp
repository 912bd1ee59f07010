// Felling trees and mining ores, and the tools for it.
#include "battle/objects/trees_and_ores.h"

#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/world/battle_data.h"
#include "proto/enums.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "support/sample_game.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int oak = 10352, iron = 10305, bush = 10353;
constexpr int goldenAxe = 9930003, axe = 9930001, hatchet = 9930002, pickaxe = 9930004;

// sDurable "100;10": a new tool has a durability of 100, and each blow takes 10.
// iBlood is the number of blows. Each blow at the oak drops 1 gold: the second entry would only drop if the first one,
// which is certain, didn't. The last blow drops 50. The kind of tool for iron can't be read, so it is a pickaxe.
constexpr const char* rows = R"(
[Item]
iID      iItemType  sName    iQuality  iUseType  sDurable
9930003  2          Golden   3         1         100;10
9930001  2          Axe      2         1         100;10
9930002  2          Hatchet  2         1         100;10
9930004  2          Pickaxe  1         2         100;10

[Goods_Goods]
iGoodID  sNotes  iBlood  sBreakItemType  sBreakItem               sDropItem      sDropItemMid
10352    Oak     3       1               9930003;9930001;9930002  1;0;50;10000   1;0;1;10000|1;0;100;10000
10305    Iron    1       nonsense        9930004                  ""             ""
10353    Bush    2       1               ""                       ""             ""
)";

struct TreesAndOres : ArenaTest {
  TreesAndOres() : ArenaTest(rows) {}
  Ref<TreeOrOre> Put(int id, TSVector offset = {0, 0, 2}) {  // from the middle, where the hero stands
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    const auto object = room.AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + offset));
    run.Step();
    run.LetObjectsNotice(Hero());
    return Ref(dynamic_cast<TreeOrOre*>(object.Get()));
  }
  void GiveTool(int id, int16_t durability = 100) {
    constexpr bool fromFrame = true;  // in a team, the server has already confirmed the item
    Hero().BattleData().AddItem({.Numebr = 1, .IiD = id, .Wear = durability, .UID = id}, fromFrame);
  }
  bool Strike(const TreeOrOre& target) {  // false: the target gets no blow
    const int before = target.hitsLeft;
    run.Step(1, SkillBtns::Interaction);
    return run.StepUntil([&] { return target.hitsLeft < before; }, 4s);
  }
  std::vector<int> Durabilities() {  // of the tools in his bag
    std::vector<int> found;
    for (const PropData& item : Hero().BattleData().GetItemList()) found.push_back(item.Wear);
    return found;
  }
  SkillBtnState Button() { return Hero().GetSkillBtnState(); }
};

// The axe of the lowest quality is used first. Among equal ones, it is the one with the lowest durability.
TEST_F(TreesAndOres, ATreeIsFelledWithTheLeastValuableAxe) {
  const auto tree = Put(oak);
  GiveTool(goldenAxe, 20), GiveTool(axe, 80), GiveTool(hatchet, 15), GiveTool(pickaxe, 5);
  EXPECT_TRUE(Strike(*tree));  // a blow takes 10
  EXPECT_THAT(Durabilities(), ElementsAre(20, 80, 5, 5));
  EXPECT_TRUE(Strike(*tree));  // the hatchet breaks
  EXPECT_THAT(Durabilities(), ElementsAre(20, 80, 5));
  EXPECT_TRUE(Strike(*tree));
  EXPECT_THAT(Durabilities(), ElementsAre(20, 70, 5));
}

TEST_F(TreesAndOres, AStrokeGoesOnWhenTheHerosSkillEnds) {
  const auto tree = Put(oak);
  GiveTool(axe);
  run.Step(1, SkillBtns::ActiveSkill);
  run.Step(600ms);  // the skill lasts 1 s, and a stroke 0.5 s
  EXPECT_TRUE(Strike(*tree));
}

// Many players press the button just before they release the stick.
TEST_F(TreesAndOres, AStrokeWaitsForAWalkingHeroToStand) {
  const auto tree = Put(oak, {0, 0, 3});
  GiveTool(axe);
  run.stick = {0, 1};
  ASSERT_TRUE(run.StepUntil([&] { return Hero().OptTarget == tree; }));
  run.Step(1, SkillBtns::Interaction);
  run.Step(200ms);
  run.stick = {};
  EXPECT_TRUE(run.StepUntil([&] { return tree->hitsLeft == 2; }, 1s));

  // He walks on, and stops later: the player has changed his mind.
  run.stick = {0, 1};
  run.Step(1, SkillBtns::Interaction);
  run.Step(600ms);
  run.stick = {};
  run.Step(1s);
  EXPECT_EQ(tree->hitsLeft, 2);
  EXPECT_EQ(Hero().OptTarget, tree);
}

TEST_F(TreesAndOres, EachBlowAtATreeDropsGoldAndCountsForAnAchievement) {
  const auto tree = Put(oak);
  GiveTool(axe);
  const int before = Hero().BattleData().GetGold().Floor();
  for (int blow = 0; blow < 3; ++blow) EXPECT_TRUE(Strike(*tree));
  run.Step(4s);  // until the gold is with the hero
  EXPECT_EQ(Hero().BattleData().GetGold().Floor(), before + 1 + 1 + 50);
  std::vector<int> blowsLeft;
  for (const auto& change : run.Take<LMEvent_GoodBreakStateChange>()) blowsLeft.push_back(change.curBlood);
  EXPECT_THAT(blowsLeft, ElementsAre(2, 1, 0));
  const auto achievements = run.Take<LMEvent_AppearAchievement>();  // this one counts blows
  EXPECT_EQ(std::ranges::count(achievements, EN_ACHI_TYPE_CHOP_TREE_COUNT, &LMEvent_AppearAchievement::Type), 3);
}

TEST_F(TreesAndOres, AFelledTreeStaysButHasNoButton) {
  const auto tree = Put(oak);
  GiveTool(axe);
  EXPECT_EQ(Button(), SkillBtnState::eFell);
  for (int blow = 0; blow < 3; ++blow) EXPECT_TRUE(Strike(*tree));
  run.Step();
  run.LetObjectsNotice(Hero());
  EXPECT_EQ(Button(), SkillBtnState::eNull);
  EXPECT_FALSE(tree->IsDisposed());
}

TEST_F(TreesAndOres, NothingIsLeftOfAMinedOre) {
  const auto ore = Put(iron);
  GiveTool(pickaxe);
  EXPECT_TRUE(Strike(*ore));
  run.Step(2);
  EXPECT_TRUE(ore->IsDisposed());
}

TEST_F(TreesAndOres, ABushNeedsNoToolAndWearsNone) {
  const auto tree = Put(oak);
  GiveTool(axe);
  EXPECT_TRUE(Strike(*tree));
  EXPECT_THAT(Durabilities(), ElementsAre(90));
  tree->DisposeAll();
  EXPECT_TRUE(Strike(*Put(bush)));
  EXPECT_THAT(Durabilities(), ElementsAre(90));
}

TEST_F(TreesAndOres, WithoutAnAxeThePlayerIsToldThatItIsMissing) {
  const auto tree = Put(oak);
  GiveTool(pickaxe);
  run.Step();
  EXPECT_EQ(run.Take<LMEvent_MapItemShowName>().back().Name, "Oak");
  run.Step(1, SkillBtns::Interaction);
  const auto replies = run.Take<LMEvent_SkillBtnPressTick>();
  ASSERT_EQ(replies.size(), 1u);
  const int missingTool = replies[0].errorCode;  // the simplest that could fell the tree
  EXPECT_EQ(std::pair(missingTool, replies[0].entityID), std::pair(axe, tree->ID));
  const auto names = run.Take<LMEvent_MapItemShowName>();  // the reply takes the place of the tree's name
  ASSERT_EQ(names.size(), 1u);
  EXPECT_EQ(std::pair(names[0].bShow, names[0].entityID), std::pair(false, tree->ID));
  EXPECT_EQ(Button(), SkillBtnState::eNull);
  run.LetObjectsNotice(Hero());  // at his next step, he has the button again
  EXPECT_EQ(Button(), SkillBtnState::eFell);
}

TEST_F(TreesAndOres, ABlowMissesIfTheHeroIsPushedAwayDuringTheStroke) {
  const auto tree = Put(oak), other = Put(bush, {-3, 0, 0});
  GiveTool(axe, 50);
  run.Step(1, SkillBtns::Interaction);
  ASSERT_TRUE(run.StepUntil([&] { return Hero().AnimComp->AniFSMMachine->CurStateName() == "Fell"; }, 3));
  Hero().SetPosition(middle - TSVector{2.5_fp, 0, 0});
  run.LetObjectsNotice(Hero());
  ASSERT_EQ(Hero().OptTarget, other);
  run.Step(4s);                                                            // longer than a stroke
  EXPECT_EQ(std::pair(tree->hitsLeft, other->hitsLeft), std::pair(3, 2));  // it doesn't hit the bush either
  EXPECT_THAT(Durabilities(), ElementsAre(50));
}

TEST_F(TreesAndOres, AHeroFellsATreeBesideWhichAFriendStands) {
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle + TSVector{1, 0, 0}, Rotation::identity);
  const auto tree = Put(oak);  // the hero is there first, but has no axe
  run.LetObjectsNotice(*mate);
  EXPECT_EQ(mate->OptTarget, tree);
  mate->BattleData().AddItem({.Numebr = 1, .IiD = axe, .Wear = 100, .UID = axe});
  mate->contextButton.Press();
  Hero().contextButton.Press();  // only tells his player that the axe is missing. The friend's stroke goes on
  EXPECT_TRUE(run.StepUntil([&] { return tree->hitsLeft == 2; }, 4s));
}

// Each blow wears the axe of its hero. A blow that comes after the last one hits nothing, and wears nothing.
TEST_F(TreesAndOres, TwoHeroesFellATreeTogether) {
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle + TSVector{1, 0, 0}, Rotation::identity);
  const auto tree = Put(oak);
  run.LetObjectsNotice(*mate);
  GiveTool(axe);
  mate->BattleData().AddItem({.Numebr = 1, .IiD = axe, .Wear = 100, .UID = axe});
  const auto strikeTogether = [&] {
    Hero().contextButton.Press(), mate->contextButton.Press();
    run.Step(4s);  // longer than a stroke
  };
  strikeTogether();
  EXPECT_EQ(tree->hitsLeft, 1);
  strikeTogether();
  EXPECT_TRUE(tree->IsFelled());
  const int wear = Durabilities()[0] + mate->BattleData().GetItemList()[0].Wear;
  EXPECT_EQ(wear, 100 + 100 - 3 * 10);
}

}  // namespace
