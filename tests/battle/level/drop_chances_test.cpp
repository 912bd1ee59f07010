#include "battle/level/drop_chances.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/world/random_mgr.h"
#include "support/config.h"

namespace {

using enum EGameObjFoodType;
using testing::ElementsAre;
using testing::IsEmpty;

// The entries of the lists have a PropType, an id, a count and a weight out of 10,000. A price may follow. So
// "1;0;50;3000" is 50 gold with a weight of 3000.
class Drops : public testing::Test {
 protected:
  static std::vector<EGameObjFoodType> Kinds(const std::vector<Ref<BattleDropObject>>& drops) {
    std::vector<EGameObjFoodType> kinds;
    for (const auto& drop : drops) kinds.push_back(drop->DropType);
    return kinds;
  }
  // Calls `run` with a random source that gives `roll` after so many other numbers. Returns how many numbers it has
  // drawn. If devices of a team drew another count, their battles would differ from then on.
  template <class Run>
  int CountDrawsWithRoll(int roll, int numbersBefore, Run run) {
    for (uint64_t seed = 0;; ++seed) {
      random.SetSeed(seed);
      for (int i = 0; i < numbersBefore; ++i) random.Next();
      if (random.Range(0, 10000) != roll) continue;
      random.SetSeed(seed);
      run();
      const uint64_t after = random.Seed();
      random.SetSeed(seed);
      int count = 0;
      for (; random.Seed() != after; ++count) random.Next();
      return count;
    }
  }
  RandomMgr random;  // RandomMgr::Get() returns this
  ErrorLog log;
};

TEST_F(Drops, EachDropHasWhatItsPickupNeeds) {
  constexpr int64_t owner = 42;
  const auto drops = BattleDropObject::CreateDropObjsSure({"1;0;50;0",         // gold
                                                           "2;3;20;0",         // energy
                                                           "17;5;21;0",        // experience
                                                           "2;1001;2;0;7",     // two items, for 7 gold
                                                           "3;80001;1;0",      // a weapon
                                                           "4;10011;1;0;300",  // a skill for 300 gold
                                                           "6;9;1;0;5",        // the box 9
                                                           "2;1001;0;0"},      // none of this item
                                                          EDropItemFrom::eBox, owner);
  EXPECT_THAT(Kinds(drops), ElementsAre(eGold, eMg, eExp, eItem, eWeapon, eSkill, eBox));
  EXPECT_EQ(drops[0]->DropData.As<int>(), 50);
  EXPECT_EQ(drops[0]->ItemCount, 50);
  EXPECT_EQ(drops[1]->DropData.As<int>(), 20);
  EXPECT_EQ(drops[2]->DropData.As<int>(), 21);
  const auto& item = *drops[3]->DropData.Entity<DropItemData>();
  EXPECT_EQ(std::tuple(item.ItemId, item.ItemCout, item.SalePrice, item.Wear, item.UID, item.Uin, item.DropFrom),
            std::tuple(1001, 2, 7, 100, 0, owner, EDropItemFrom::eBox));
  EXPECT_EQ(drops[4]->DropData.Entity<DropItemData>()->ItemId, 80001);
  EXPECT_EQ(drops[5]->DropData.Entity<DropSkillData>()->SalePrice, 300);
  EXPECT_EQ(drops[6]->DropData.Entity<DropBoxData>()->BoxID, 9);
}

TEST_F(Drops, OneRollChoosesAmongAlternatives) {
  std::vector<EGameObjFoodType> kinds;
  // The entry without a count is skipped: rolls below 3000 are gold, and all others are experience.
  const std::vector<std::string> alternatives = {"1;0;10;3000", "1;0;0;5000", "2;5;5;7000"};
  const auto drawOne = [&] { kinds = Kinds(BattleDropObject::CreateDropObjs(alternatives, DropRule::AtMostOne)); };
  EXPECT_EQ(CountDrawsWithRoll(2999, 0, drawOne), 1);
  EXPECT_THAT(kinds, ElementsAre(eGold));
  EXPECT_EQ(CountDrawsWithRoll(3000, 0, drawOne), 1);
  EXPECT_THAT(kinds, ElementsAre(eExp));
}

// An entry drops if its own roll, from 0 to 9999, is below its weight. So 10000 is certain, and 0 is impossible.
TEST_F(Drops, EachIndependentEntryHasItsOwnRoll) {
  std::vector<EGameObjFoodType> kinds;
  constexpr int unusedNumbers = 1;  // of those that are drawn for a list
  const auto drawEach = [&](const std::vector<std::string>& independent, int firstRoll) {
    return CountDrawsWithRoll(firstRoll, unusedNumbers, [&] {
      kinds = Kinds(BattleDropObject::CreateDropObjs(independent, DropRule::EachByItsChance));
    });
  };
  // Three of these entries have a count.
  EXPECT_EQ(drawEach({"1;0;10;10000", "1;0;0;10000", "2;5;5;0", "2;3;5;10000"}, 5), unusedNumbers + 3);
  EXPECT_THAT(kinds, ElementsAre(eGold, eMg));
  const struct {
    const char* gold;
    int roll;
    bool drops;
  } cases[] = {
      {"1;0;10;0", 0, false}, {"1;0;10;3000", 2999, true}, {"1;0;10;3000", 3000, false}, {"1;0;10;10000", 9999, true}};
  for (const auto& [gold, roll, drops] : cases) {
    drawEach({gold}, roll);
    EXPECT_EQ(kinds.size(), drops ? 1u : 0u) << gold << ' ' << roll;
  }
}

// If a single entry of a list is damaged, nothing of this list drops, not even its readable entries.
TEST_F(Drops, NothingDropsWhenTheListIsDamaged) {
  const std::pair<std::vector<std::string>, const char*> cases[] = {
      {{}, "CreateDropObjs param error!!!"},
      {{"1;0;5;10000", "1;0;5"}, "CreateDropObj param error:1;0;5"},             // an entry without a weight
      {{"1;0;5;10000;x"}, "CreateDropObj param error:1;0;5;10000;x"},            // a price that is no number
      {{"5;8;5;10000"}, "[BattleDropObject] CreateDropObj error:8 type:eBuff"},  // buffs can't drop
      {{"x;8;5;10000"}, "[BattleDropObject] CreateDropObj error:8 type:0"},      // a type that is no number
  };
  for (const auto& [entries, error] : cases) {
    EXPECT_THAT(BattleDropObject::CreateDropObjs(entries, DropRule::EachByItsChance), IsEmpty());
    EXPECT_THAT(log.Take(), ElementsAre(error));
    EXPECT_THAT(BattleDropObject::CreateDropObjsSure(entries), IsEmpty());
    EXPECT_THAT(log.Take(), ElementsAre(error));
  }
}

}  // namespace
