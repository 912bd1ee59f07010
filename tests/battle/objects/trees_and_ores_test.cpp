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
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int tree = 10352, ore = 10305, shrub = 10353;
constexpr int goodAxe = 9930003, axe = 9930001, oldAxe = 9930002, pickaxe = 9930004;
constexpr int heroID = 1001;

// sDurable "100;10": a new tool has 100, and each blow takes 10. A blow at the oak drops 1 gold, and the last one 50.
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
10353    Shrub   2       1               ""                       ""             ""
)";

struct Resources : ArenaTest {
  Resources() : ArenaTest(rows) {}
  Ref<TreeOrOre> Put(int id, TSVector from) {
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    const auto object = room.AddMonsterToRoom(id, run.Map().GetMapCoordinate(middle + from));
    return Ref(dynamic_cast<TreeOrOre*>(object.Get()));
  }
  void GiveTool(int id, int16_t wear) {  // wear: how much the tool can still be used
    constexpr bool fromFrame = true;     // at once, even in a team
    Hero().BattleData().AddItem({.Numebr = 1, .IiD = id, .Wear = wear, .UID = id}, fromFrame);
  }
  void StepForward() {  // trees notice heroes only when they move
    run.stick = {0, 1};
    run.Step(2);
    run.stick = {};
    run.Step();
  }
  bool Strike(const TreeOrOre& target) {  // false: the target gets no blow
    const int before = target.hitsLeft;
    run.Step(1, SkillBtns::Interaction);
    return run.StepUntil([&] { return target.hitsLeft < before; }, 3.9s);
  }
  std::vector<int> RemainingWear() {
    std::vector<int> wears;
    for (const PropData& item : Hero().BattleData().GetItemList()) wears.push_back(item.Wear);
    return wears;
  }
};

TEST_F(Resources, ATreeIsFelledWithTheLeastValuableAxe) {
  const auto oak = Put(tree, {0, 0, 2});
  for (const auto& [id, wear] : {std::pair(goodAxe, 20), {axe, 80}, {oldAxe, 15}, {pickaxe, 5}})
    GiveTool(id, int16_t(wear));
  StepForward();
  ASSERT_EQ(Hero().GetSkillBtnState(), SkillBtnState::eFell);
  EXPECT_EQ(run.Take<LMEvent_MapItemShowName>().back().Name, "Oak");
  const int before = Hero().BattleData().GetGold().Floor();

  // The old axe has 15 left, and breaks at the second blow. Then comes the normal one.
  EXPECT_TRUE(Strike(*oak));
  EXPECT_THAT(RemainingWear(), ElementsAre(20, 80, 5, 5));
  EXPECT_TRUE(Strike(*oak));
  EXPECT_THAT(RemainingWear(), ElementsAre(20, 80, 5));
  EXPECT_TRUE(Strike(*oak));
  EXPECT_THAT(RemainingWear(), ElementsAre(20, 70, 5));
  run.Step(3.9s);  // until the gold is with the hero
  EXPECT_EQ(Hero().BattleData().GetGold().Floor(), before + 1 + 1 + 50);

  StepForward();
  EXPECT_EQ(Hero().GetSkillBtnState(), SkillBtnState::eNull);
  EXPECT_FALSE(oak->IsDisposed());  // felled, it lies there
  std::vector<int> blowsLeft;
  for (const auto& change : run.Take<LMEvent_GoodBreakStateChange>()) blowsLeft.push_back(change.curBlood);
  EXPECT_THAT(blowsLeft, ElementsAre(2, 1, 0));
  const auto achievements = run.Take<LMEvent_AppearAchievement>();
  EXPECT_EQ(std::ranges::count(achievements, EN_ACHI_TYPE_CHOP_TREE_COUNT, &LMEvent_AppearAchievement::Type), 3);
}

TEST_F(Resources, NothingIsLeftOfAMinedOre) {
  const auto iron = Put(ore, {0, 0, 2});
  GiveTool(pickaxe, 50);
  StepForward();
  EXPECT_TRUE(Strike(*iron));
  run.Step(2);
  EXPECT_TRUE(iron->IsDisposed());
}

TEST_F(Resources, WithoutAnAxeThePlayerIsToldThatItIsMissing) {
  const auto oak = Put(tree, {0, 0, 2});
  GiveTool(pickaxe, 50);
  StepForward();
  run.ClearEvents();
  run.Step(1, SkillBtns::Interaction);
  const auto replies = run.Take<LMEvent_SkillBtnPressTick>();
  ASSERT_EQ(replies.size(), 1u);
  EXPECT_EQ(std::pair(replies[0].errorCode, replies[0].entityID),
            std::pair(axe, oak->ID));  // the code is the tool's id
  const auto names = run.Take<LMEvent_MapItemShowName>();
  ASSERT_EQ(names.size(), 1u);
  EXPECT_EQ(std::pair(names[0].bShow, names[0].entityID), std::pair(false, oak->ID));
  // The hero loses the button until his next step.
  EXPECT_EQ(Hero().GetSkillBtnState(), SkillBtnState::eNull);
  StepForward();
  EXPECT_EQ(Hero().GetSkillBtnState(), SkillBtnState::eFell);
}

TEST_F(Resources, ABlowOnlyCountsForTheHeroWhoHasTheButton) {
  const auto oak = Put(tree, {0, 0, 2});
  GiveTool(axe, 50);
  StepForward();
  run.Step(1, SkillBtns::Interaction);
  ASSERT_TRUE(run.StepUntil([&] { return Hero().AnimComp->AniFSMMachine->CurStateName() == "Fell"; }, 3));

  // While he strikes at the oak, his button changes to a bush. Then the blow hits neither of them.
  const auto bush = Put(shrub, {1, 0, 1});
  oak->ReleaseButton();
  bush->OnPlayerMove(Hero());
  ASSERT_EQ(Hero().OptTarget, bush);
  run.Step(3.9s);
  EXPECT_EQ(std::pair(oak->hitsLeft, bush->hitsLeft), std::pair(3, 2));
  EXPECT_THAT(RemainingWear(), ElementsAre(50));

  EXPECT_TRUE(Strike(*bush));  // for which he needs no tool
  oak->OnPlayerMove(Hero());
  const auto mate = run.World().CreateEntity<Player>(heroID, middle, Rotation::identity);
  EXPECT_FALSE(oak->BeHit(*mate));
}

}  // namespace
