// A large room with rocks, for fights with bosses. The hero begins in its middle, and survives any hit.
#pragma once

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "battle/ai/trees/boss_phases.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "support/level_run.h"

struct GreatHall : testing::Test {
  static constexpr int dummy = LevelRun::dummy;  // stands in a corner. Without monsters, the doors would open
  // battle/level/map_writer.h explains the format. # is a wall, = a door, o a rock, and d the dummy.
  static constexpr const char* drawing = R"(
# 10000
= 10502
o 10200
d 119999
grid 0 0 1 2
room start 0 1 1  9  9
room hall  1 1 12 19 17
map

 #########
 #.......#
 #.......#
 #.......#
 #.......#
 #.......#
 #.......#
 #.......#
 ##=....##
  #.....#
  #.....#
 ##=....############
 #.................#
 #.................#
 #..o...........o..#
 #.................#
 #.................#
 #......o...o......#
 #.................#
 #.................#
 #.................#
 #......o...o......#
 #.................#
 #.................#
 #..o...........o..#
 #.................#
 #................d#
 ###################
)";

  LevelRun run;

  GreatHall() : run([] { Assets::AddFile(LevelRun::mapA, WriteLevelMap(drawing)); }) {
    run.EnterHall();
    run.Hero().SetPosition(Hall().GetRoomCenterWorldPos());
    constexpr int64_t muchLife = 10000 * percent;  // HealAndStep() heals him before that is used up
    run.Hero().DataEntity->ExcuteAttributes("HPMax%", muchLife);
  }
  static constexpr int skillsThatCallMonsters[] = {15000101, 15000205, 15000401, 15000503, 15000702,
                                                   15000802, 15000902, 15000903, 15001002, 15001302};
  static std::vector<int> Bosses() {  // of the sample game
    std::vector<int> ids;
    for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
      if (!row.STRINGBossSkill.empty()) ids.push_back(row.iID);
    }
    return ids;
  }
  CRoomInstance& Hall() { return *run.Map().GetRoomInsts()[1]; }
  Ref<MonsterEntity> Add(int id, TSVector position) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  // All monsters in the hall but the boss and the dummy. So the test may have added no others.
  std::vector<Ref<MonsterEntity>> SummonedBy(const Entity& boss) {
    auto monsters = Hall().GetCurRoomMonsters();
    std::erase_if(monsters, [&](const auto& other) { return other.Get() == &boss || other->IDType == dummy; });
    return monsters;
  }
  void HealAndStep(Duration time) { HealAndStep(FramesOf(time)); }
  void HealAndStep(int frames = 1) {  // heals the hero before each frame
    for (; frames > 0; --frames) {
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      run.Step();
    }
  }
  // The hero runs in a circle around the middle, as players do. He may not be exactly in the middle, which has no
  // direction: there, he stands.
  void RunInCircle(Duration time) { RunInCircle(FramesOf(time)); }
  void RunInCircle(int frames = 1) {
    constexpr FP radius = 4.5_fp;
    for (; frames > 0; --frames) {
      const TSVector fromMiddle = run.Hero().Position() - Hall().GetRoomCenterWorldPos();
      const TSVector alongCircle{fromMiddle.z, 0, -fromMiddle.x};
      const TSVector toCircle = fromMiddle * (radius - fromMiddle.Length());  // brings him back if he has left it
      const TSVector direction = alongCircle + toCircle;
      run.stick = TSVector2{direction.x, direction.z}.Normalized();
      HealAndStep();
    }
    run.stick = {};
  }
  // Returns the monsters among these ids that fight in halls, with a skill: a boss once for each of his skills, and
  // others with "".
  std::vector<std::pair<int, std::string>> FindFighters(const std::vector<int>& ids) {
    struct Access : BossTree {  // makes this protected function callable
      using BossTree::CreateAIRoot;
    };
    // Skills that their boss never uses. Their bullets never end, and tests would wait for them for minutes.
    const std::set<std::string_view> unusedSkills = {"15001102", "15001103", "15001104"};
    std::vector<std::pair<int, std::string>> fighters;
    for (const int id : ids) {
      const ERoomObjType type = CMapMgr::GetGoodType(id);
      if (type == ERoomObjType::NeutralTrap || type == ERoomObjType::Assist) continue;
      if (!CDTMgr::Instance().DT_Character_Char.GetItemByID(id)) continue;
      const auto monster = Add(id, Hall().GetRoomCenterWorldPos());
      if (auto* const boss = dynamic_cast<BossTree*>(monster->BehaviorTree.Get())) {
        for (const auto& [skill, node] : (boss->*&Access::CreateAIRoot)()) {
          if (!unusedSkills.contains(skill)) fighters.emplace_back(id, skill);
        }
      } else {
        fighters.emplace_back(id, "");
      }
      monster->DisposeAll();
    }
    return fighters;
  }
  // From now on, the boss only uses this skill, with pauses.
  static void UseOnlySkill(const std::string& skill, const MonsterEntity& boss) {
    struct Access : BossTree {  // makes this protected function callable
      using BossTree::GetBossSkill;
    };
    auto& tree = dynamic_cast<BossTree&>(*boss.BehaviorTree);
    const BehaviorNode node = (tree.*&Access::GetBossSkill)(skill);
    ASSERT_TRUE(node) << skill;
    tree.SetRoot(Sequence({node, PauseMs(300)}));
  }
};
