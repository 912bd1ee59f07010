#include "battle/level/drop_chances.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/world/random_mgr.h"
#include "support/config.h"

namespace {

using enum EGameObjFoodType;
using testing::ElementsAre;
using testing::IsEmpty;

// An entry of a list is "1;0;50;3000": its PropType, its id, how many, and the chance out of 10000. A price may follow.
class Drops : public testing::Test {
 protected:
  static std::vector<EGameObjFoodType> Kinds(const std::vector<Ref<BattleDropObject>>& drops) {
    std::vector<EGameObjFoodType> kinds;
    for (const auto& drop : drops) kinds.push_back(drop->DropType);
    return kinds;
  }
  // Calls `run` with a random source whose first number is `roll`. Returns how many numbers it has drawn.
  template <class Run>
  int WithFirstRoll(int roll, Run run) {
    for (uint64_t seed = 0;; ++seed) {
      random.SetSeed(seed);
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
  RandomMgr random;
  ErrorLog log;
};

TEST_F(Drops, CarryWhatTheirPickupNeeds) {
  const auto drops = BattleDropObject::CreateDropObjsSure({"1;0;50;0", "2;3;20;0", "17;5;21;0", "2;1001;2;0;7",
                                                           "3;80001;1;0", "4;10011;1;0;300", "6;9;1;0;5", "2;1001;0;0"},
                                                          EDropItemFrom::eBox, 42);
  EXPECT_THAT(Kinds(drops), ElementsAre(eGold, eMg, eExp, eItem, eWeapon, eSkill, eBox));
  EXPECT_EQ(drops[0]->DropData.As<int>(), 50);
  EXPECT_EQ(drops[0]->ItemCount, 50);
  EXPECT_EQ(drops[2]->DropData.As<int>(), 21);
  const auto& item = *drops[3]->DropData.Entity<DropItemData>();
  EXPECT_EQ(std::tuple(item.ItemId, item.ItemCout, item.SalePrice, item.Wear, item.UID, item.Uin, item.DropFrom),
            std::tuple(1001, 2, 7, 100, 0, 42, EDropItemFrom::eBox));
  EXPECT_EQ(drops[5]->DropData.Entity<DropSkillData>()->SalePrice, 300);
  EXPECT_EQ(drops[6]->DropData.Entity<DropBoxData>()->BoxID, 9);
}

TEST_F(Drops, AreRolledForOnceOrForEachEntry) {
  const std::vector<std::string> entries = {"1;0;10;3000", "1;0;0;5000", "2;5;5;7000"};
  std::vector<EGameObjFoodType> kinds;
  const auto choose = [&] { kinds = Kinds(BattleDropObject::CreateDropObjs(entries, Rolls::Once)); };
  EXPECT_EQ(WithFirstRoll(2999, choose), 1);  // below 3000: the first entry
  EXPECT_THAT(kinds, ElementsAre(eGold));
  EXPECT_EQ(WithFirstRoll(3000, choose), 1);
  EXPECT_THAT(kinds, ElementsAre(eExp));

  const std::vector<std::string> certain = {"1;0;10;9999", "1;0;0;9999", "2;5;5;-1", "2;3;5;9999"};
  EXPECT_EQ(WithFirstRoll(5, [&] { kinds = Kinds(BattleDropObject::CreateDropObjs(certain, Rolls::ForEach)); }), 4);
  EXPECT_THAT(kinds, ElementsAre(eGold, eMg));
}

TEST_F(Drops, AreNoneWhenTheListIsDamaged) {
  const std::pair<std::vector<std::string>, const char*> cases[] = {
      {{}, "CreateDropObjs param error!!!"},
      {{"1;0;5;10000", "1;0;5"}, "CreateDropObj param error:1;0;5"},
      {{"1;0;5;10000;x"}, "CreateDropObj param error:1;0;5;10000;x"},
      {{"5;8;5;10000"}, "[BattleDropObject] CreateDropObj error:8 type:eBuff"},
      {{"x;8;5;10000"}, "[BattleDropObject] CreateDropObj error:8 type:0"},
  };
  for (const auto& [entries, error] : cases) {
    EXPECT_THAT(BattleDropObject::CreateDropObjs(entries, Rolls::ForEach), IsEmpty());
    EXPECT_THAT(log.Take(), ElementsAre(error));
    EXPECT_THAT(BattleDropObject::CreateDropObjsSure(entries), IsEmpty());
    EXPECT_THAT(log.Take(), ElementsAre(error));
  }
}

}  // namespace
