// Tests that all monsters of the game go through. They are in groups, so that the groups can run at the same time.
#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>
#include <map>
#include <set>
#include <typeindex>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/boss_part.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/sync/state_hash.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "config/tables/characters.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "support/great_hall.h"
#include "view/entity_templates.h"
#include "view/model_mask.h"

namespace {

// The monsters of one source file in battle/creatures, by their config ids. The file's function registers their
// bullets, the parts of bosses, and the behaviour trees.
struct Family {
  const char* name;
  std::vector<int> ids;
};
void PrintTo(const Family& family, std::ostream* out) { *out << family.name; }
std::vector<Family> Families() {
  std::vector<Family> families;
#define CREATURES(name)                       \
  {                                           \
    EntityClasses bullets, parts;             \
    TreeClasses trees;                        \
    Register##name({bullets, parts, trees});  \
    families.push_back({#name, trees.Ids()}); \
  }
#include "battle/creatures/creatures.inc"
#undef CREATURES
  // Pasture animals are fed, and don't fight.
  std::erase_if(families, [](const Family& family) { return family.name == std::string("EcoMonsters"); });
  return families;
}
const std::vector<Family> families = Families();

// --- monsters to which some expectations don't apply, by their config ids

const std::set<int> selfDestroying = {120003};  // blows itself up
const std::set<int> vanishing = {151001};       // vanishes when it dies, and leaves nothing
// These have to come near first, or attack rarely.
const std::set<int> slowAttackers = {102109, 110001, 110009, 110019, 110024};
// These may do nothing that these tests can see: they fire nothing themselves, and some hardly ever walk.
const std::set<int> idle = {11002, 100100, 100102, 110005, 130022, 130023, 151001};
// Skills with which a boss may do nothing visible in these tests.
bool IsQuietSkill(const std::string& skill) {
  constexpr const char* setUpLookouts = "15000105";  // they fire in the boss's place
  // Nobody is called into a room with many monsters.
  const bool callsMonsters = std::ranges::any_of(GreatHall::skillsThatCallMonsters,
                                                 [&](int calling) { return std::to_string(calling) == skill; });
  return callsMonsters || skill == setUpLookouts;
}

class EveryMonster : public GreatHall, public testing::WithParamInterface<Family> {
 protected:
  static constexpr int interruptionFrames = 15;  // frames that an interruption lasts
  // A test adds a monster several times, and interrupts or kills each at another frame: the first at firstFrame, the
  // next ten frames later, and so on. There are four kinds of interruptions in turn. To try all kinds at all frames,
  // run these tests with $MOMENT from 0 to 39.
  const int moment = std::getenv("MOMENT") ? std::atoi(std::getenv("MOMENT")) : 0;
  const int firstFrame = 16 + moment % 10;                 // a new monster rests for 15 frames
  const std::size_t firstKind = std::size_t(moment / 10);  // of interruption

  // place: a small number, which chooses one of the free cells around the middle.
  Ref<MonsterEntity> Add(int id, std::size_t place, const std::string& skill = "") {
    const auto free = Hall().GetRoundEmpty(Hall().GetRoomCenterWorldPos(), 12);
    constexpr std::size_t cellsApart = 7;  // in the list of free cells
    const auto monster = GreatHall::Add(id, CMapMgr::GetWorldPosition(free[place * cellsApart % free.size()]));
    // Some kinds split into halves as soon as they appear. With this event, they stay whole.
    monster->DispatchEvent(EntityEvent::Combine, 0);
    if (!skill.empty()) UseOnlySkill(skill, *monster);
    return monster;
  }
  std::vector<std::pair<int, std::string>> FindFighters() { return GreatHall::FindFighters(GetParam().ids); }
};

struct Interruption {
  const char* name;  // the frame follows it in the list of faults
  std::function<void(Entity&)> begin, end;
};
constexpr int noEffect = 0;  // the lure shows none
const Interruption interruptions[] = {{"a stun at ", LevelRun::Stun, LevelRun::EndStun},
                                      // A lure is a place to which a hero draws monsters.
                                      {"a lure at ",
                                       [](Entity& self) {
                                         self.SetHatred(self.Position() + TSVector{1, 0, 1}, noEffect);
                                       },
                                       [](Entity& self) { self.CancelHatred(); }},
                                      {"a push at ",
                                       [](Entity& self) {
                                         self.SelfMoveBy({0.5_fp, 0, 0.5_fp}, {.slipping = false});
                                       },
                                       [](Entity&) {}},
                                      // While ForceHatredFlag is true, a monster has no target.
                                      {"a lost target at ", [](Entity& self) { self.ForceHatredFlag = true; },
                                       [](Entity& self) { self.ForceHatredFlag = false; }}};

class Interruptions : public EveryMonster {
 protected:
  struct Subject {  // one of several monsters of the same kind
    Ref<MonsterEntity> self;
    int interruptedAt;  // the frame
    const Interruption* interruption;
    FP speed, runClipSpeed, height;  // at the start
    TSVector placeAfter;             // of the interruption
    bool hasActed = false;           // since the interruption
  };
  static FP RunClipSpeed(const Entity& self) { return self.AnimComp->AniFSMMachine->GetState("Run")->Speed(); }
  bool HasBulletOrShield(const Entity& self) {
    const auto isHeld = [&](const auto& part) {
      return part->entOwner.Get() == &self && part->Position().DistanceTo(self.Position()) < 4;
    };
    const auto isFired = [&](const auto& bullet) { return bullet->EntityOwn.Get() == &self; };
    return std::ranges::any_of(run.World().EntityCompList, isHeld) ||
           std::ranges::any_of(run.World().BulletList, isFired);
  }
  std::vector<Subject> AddSubjects(int id, const std::string& skill) {  // each is interrupted at another frame
    std::vector<Subject> subjects;
    for (int frame = firstFrame; frame < 160; frame += 10) {
      const auto self = Add(id, subjects.size(), skill);
      subjects.push_back({.self = self,
                          .interruptedAt = frame,
                          .interruption = &interruptions[(firstKind + subjects.size()) % 4],
                          .speed = self->DataEntity->GetSpeed(),
                          .runClipSpeed = RunClipSpeed(*self),
                          .height = self->Position().y,
                          .placeAfter = {}});
    }
    return subjects;
  }
  void InterruptAndWatch(Subject& subject, int frame) {
    Entity& self = *subject.self;
    if (IsDeadOrRemoved(&self)) return;
    const int endsAt = subject.interruptedAt + interruptionFrames;
    if (frame == subject.interruptedAt) subject.interruption->begin(self);
    if (frame == endsAt) {
      subject.interruption->end(self);
      subject.placeAfter = self.Position();
    }
    constexpr int untilSettled = 10;  // frames, in which it may still slide, and old bullets end
    if (subject.hasActed || frame <= endsAt + untilSettled) return;
    const TSVector here = self.Position();
    const bool hasMoved = here.DistanceTo(subject.placeAfter) > 0.5_fp;
    // A monster that has reached the hero needn't walk any more, so standing there counts as acting.
    const bool isAtHero = here.DistanceTo(run.Hero().Position()) < 1.5_fp;
    subject.hasActed = hasMoved || isAtHero || HasBulletOrShield(self);
  }
  std::vector<const char*> FindFaults(const Subject& subject, const std::string& skill) {
    std::vector<const char*> faults;
    const auto expect = [&](bool holds, const char* fault) {
      if (!holds) faults.push_back(fault);
    };
    const MonsterEntity& self = *subject.self;
    if (IsDeadOrRemoved(&self)) {
      expect(selfDestroying.contains(self.IDType), "is gone");
      return faults;
    }
    expect(subject.hasActed || idle.contains(self.IDType) || IsQuietSkill(skill), "does nothing any more");
    expect(self.IsActive && self.Body()->Layer() == CLayerMgr::Monster, "is hidden");
    expect(self.Position().y == subject.height, "is in the air");
    expect(Hall().IsFree(self.Position()), "stands in a rock");
    expect(self.transform->Scale() == TSVector::one, "has another size");
    expect(self.DataEntity->GetSpeed() == subject.speed, "walks at another speed");
    expect(RunClipSpeed(self) == subject.runClipSpeed, "runs at another speed");
    expect(!HasBulletOrShield(self), "holds a bullet");
    return faults;
  }
};

// Several monsters of the same kind fight at once, and each is interrupted in another frame.
TEST_P(Interruptions, AMonsterIsWholeAgainAfterwards) {
  for (const auto& [id, skill] : FindFighters()) {
    SCOPED_TRACE(std::to_string(id) + " " + skill);
    run.Hero().SetPosition(Hall().GetRoomCenterWorldPos());  // the monsters before may have pushed him out of range
    auto subjects = AddSubjects(id, skill);
    constexpr int watchedFrames = 350;  // the last interruption ends by frame 175, so that monster has 11 s to act
    for (int frame = 0; frame < watchedFrames; ++frame) {
      HealAndStep();
      for (Subject& subject : subjects) InterruptAndWatch(subject, frame);
    }

    // A last stun ends what each monster does.
    for (const Subject& subject : subjects) {
      if (!IsDeadOrRemoved(subject.self.Get())) LevelRun::Stun(*subject.self);
    }
    HealAndStep(10.5s);                                      // the bullets are gone by then
    std::map<std::string, std::vector<std::string>> faults;  // each fault with the interruptions that lead to it
    for (const Subject& subject : subjects) {
      for (const char* const fault : FindFaults(subject, skill)) {
        faults[fault].push_back(subject.interruption->name + std::to_string(subject.interruptedAt));
      }
    }
    EXPECT_THAT(faults, testing::IsEmpty());
    for (const Subject& subject : subjects) subject.self->DisposeAll();
  }
}

// Players hardly ever stand still, so an attack that waits for that would never come. A monster may shoot less often at
// a running hero, since it has to turn and to follow him. The list of fights below finds those that never shoot.
TEST_P(EveryMonster, ShootsAtARunningHeroHalfAsOftenAtLeast) {
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  constexpr bool heroStands = false, heroRuns = true;
  const auto countShots = [&](int id, const std::string& skill, bool isHeroRunning) {
    RandomMgr::Get().SetSeed(uint64_t(id) << 16);  // so that the monsters before have no influence
    run.Hero().SetPosition(middle + TSVector{0, 0, 4.5_fp});
    const auto self = Add(id, 0, skill);
    self->SetPosition(middle);
    std::set<int> shots;
    for (int frame = 0; frame < 500; ++frame) {
      isHeroRunning ? RunInCircle() : HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->EntityOwn == self) shots.insert(bullet->ID);
      }
    }
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster->IDType != dummy) monster->DisposeAll();
    }
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
    run.Step(2);
    return shots.size();
  };
  for (const auto& [id, skill] : FindFighters()) {
    const auto atStandingHero = countShots(id, skill, heroStands);
    const auto atRunningHero = countShots(id, skill, heroRuns);
    const std::size_t factor = slowAttackers.contains(id) ? 6 : 2;  // slow ones get only a few chances in this time
    EXPECT_GE(atRunningHero * factor, atStandingHero) << id << " " << skill;
  }
}

// Arrows, and figures who walk, look along the floor for what is in their way. So a body has to begin below the floor.
TEST_P(EveryMonster, IsHitByAnArrow) {
  constexpr int arrow = 80004001;
  const TSVector start = run.Hero().Position();
  std::set<int> missed;
  for (const auto& [id, skill] : FindFighters()) {
    const auto monster = Add(id, 0);
    monster->SetPosition(start + TSVector{0, 0, 3});
    monster->BehaviorTree = nullptr;  // so it stands still
    HealAndStep(3);
    run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &run.Hero(), .BulletID = arrow, .pos = start, .faceTarget = false});
    HealAndStep(5);
    if (monster->HPValue() == monster->HPMaxValue()) missed.insert(id);
    monster->DisposeAll();
  }
  EXPECT_THAT(missed, testing::IsEmpty());
}

bool IsGoods(const BaseEntity& entity) { return dynamic_cast<const PickupBase*>(&entity); }

// The monsters die at other frames of their attacks. Each has to be visible and on the ground, to be reported as dead
// once, and to leave goods.
TEST_P(EveryMonster, IsSeenDyingAndLeavesGoodsAtAnyMoment) {
  struct Reports : Object {
    std::map<const BaseEntity*, int> deaths;  // how often each monster was reported
    void OnMonsterDead(const std::string&, int, const EventArgs& args) {
      const auto& self = *args[0].Entity<BaseEntity>();
      EXPECT_TRUE(self.IsActive || vanishing.contains(self.IDType));
      EXPECT_EQ(self.Position().y, 0);
      ++deaths[&self];
    }
  };
  const auto reports = Make<Reports>();
  GameMgr::AddEvent(EntityEvent::MonsterDead, {reports.Get(), &Reports::OnMonsterDead});
  for (const auto& [id, skill] : FindFighters()) {
    SCOPED_TRACE(std::to_string(id) + " " + skill);
    std::set<int> before;  // the entities that belong to the hall
    run.World().ForEachEntity([&](const BaseEntity& entity) { before.insert(entity.ID); });
    std::vector<std::pair<Ref<MonsterEntity>, int>> subjects;  // with the frame in which the monster is killed
    for (int frame = firstFrame; frame < 160; frame += 10)
      subjects.emplace_back(Add(id, subjects.size(), skill), frame);
    std::set<int> goods;
    for (int frame = 0; frame < 500; ++frame) {  // the bullets are gone by then
      HealAndStep();
      if (frame % 4 == 0) {  // not in each frame, which would be slow
        run.World().ForEachEntity([&](const BaseEntity& entity) {
          if (IsGoods(entity)) goods.insert(entity.ID);
        });
      }
      for (const auto& [self, deathFrame] : subjects) {
        if (frame == deathFrame) LevelRun::Kill(*self);
      }
      constexpr int allAreDead = 200;
      if (frame != allAreDead) continue;
      // Some dead monsters have left others, and these die now.
      for (MonsterEntity* const other : run.World().GetMonsters()) {
        if (!before.contains(other->ID) && !other->IsDead()) LevelRun::Kill(*other);
      }
    }
    std::size_t expectedGoods = 0;
    for (const auto& [self, deathFrame] : subjects) {
      EXPECT_EQ(reports->deaths[self.Get()], 1) << deathFrame;
      EXPECT_EQ(self->dropItemList().empty(), vanishing.contains(id)) << deathFrame;
      expectedGoods += self->dropItemList().size();
    }
    std::set<std::string> leftovers;  // everything that should have ended with the monsters
    run.World().ForEachEntity([&](BaseEntity& entity) {
      if (before.contains(entity.ID)) return;
      if (!IsGoods(entity)) leftovers.insert(entity.ToString());
      entity.DisposeAll();
    });
    EXPECT_THAT(leftovers, testing::IsEmpty());
    EXPECT_GE(goods.size(), expectedGoods);  // more if dead monsters have left others, which leave goods, too
  }
  GameMgr::RemoveEvent(EntityEvent::MonsterDead, {reports.Get(), &Reports::OnMonsterDead});
}

struct EveryClip : EveryMonster {
  EveryClip() { RegisterModelTemplates(); }
  std::set<std::string> missing;  // clips that a figure shows, but that its model lacks

  void Watch(const Ref<AIEntity>& self) {  // and the monsters that it calls
    run.ClearEvents();
    for (int frame = 0; frame < 300; ++frame) {
      frame < 150 ? RunInCircle() : HealAndStep();
      for (const auto& shown : run.Take<LMEvent_AniPlay>()) {
        if (shown.EntView) Check(*shown.EntView, shown.AniName);
      }
    }
    for (const auto& summoned : SummonedBy(*self)) summoned->DisposeAll();
    self->DisposeAll();
  }
  void Check(const BaseEntityView& view, const std::string& clip) {
    run.World().ForEachEntity([&](const BaseEntity& figure) {
      if (figure.BaseEntView.Get() != &view || figure.TypeEntity == ETypeEntity::Hero) return;
      const std::string id = std::to_string(figure.IDType);
      const Node* const model = Assets::FindTemplate("ModelPrefab/Monster/" + id);
      if (!model->Get<ModelMask>()->AnimatorBodyObj->Find(clip)) missing.insert(id + " " + clip);
    });
  }
};

// A figure whose clip is missing acts without moving. Its model has all clips with a length in AnimCfg.
TEST_P(EveryClip, IsThere) {
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  for (const auto& [id, skill] : FindFighters()) {
    run.Hero().SetPosition(middle + TSVector{0, 0, 4.5_fp});
    Watch(Add(id, 0, skill));
  }
  for (const int id : GetParam().ids) {
    if (CMapMgr::GetGoodType(id) == ERoomObjType::NeutralTrap) {
      Watch(run.World().CreateEntity<NeutralTrapEntity>(id, middle, Rotation::identity));
    } else if (CMapMgr::GetGoodType(id) == ERoomObjType::Assist) {
      const auto enemy = GreatHall::Add(dummy, middle + TSVector{0, 0, 3});
      Watch(run.Map().AddRoleToPos(id, middle, &run.Hero()));
      enemy->DisposeAll();
    }
  }
  EXPECT_THAT(missing, testing::IsEmpty());
}

class EveryBoss : public EveryMonster {};

// While a boss dies, heroes can't move. So its bullets must end, too.
TEST_P(EveryBoss, HurtsNoHeroWhenItIsDead) {
  int hurtsOfLivingBosses = 0;
  for (const auto& [id, skill] : FindFighters()) {
    if (skill.empty()) continue;  // a monster of the boss, such as a lookout
    std::vector<int> faults;      // the frames of those deaths after which a hero was hurt, or a bullet was left
    // The test goes on until a skill has hit the hero once. Some hit a hero who stands still only by chance, or never.
    for (int deathFrame = firstFrame; deathFrame < 160 || (hurtsOfLivingBosses == 0 && deathFrame < 600);
         deathFrame += 10) {
      constexpr std::size_t anyPlace = 5;
      const auto boss = Add(id, anyPlace, skill);
      const auto countHurts = [&](int frames) {
        int count = 0;
        for (; frames > 0; --frames) {
          HealAndStep();
          count += run.Hero().HPValue() < run.Hero().HPMaxValue();
          // The monsters that the boss has called may still hurt heroes when it is dead, so they are removed.
          for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
        }
        return count;
      };
      const auto hasBullets = [&] {
        return std::ranges::any_of(run.World().BulletList,
                                   [&](const auto& bullet) { return bullet->EntityOwn.Get() == boss.Get(); });
      };
      hurtsOfLivingBosses += countHurts(deathFrame);
      LevelRun::Kill(*boss);
      int hurtsAfterDeath = countHurts(1);
      const bool isBulletLeft = hasBullets();
      hurtsAfterDeath += countHurts(FramesOf(3.9s));
      if (hurtsAfterDeath > 0 || isBulletLeft) faults.push_back(deathFrame);
      boss->DisposeAll();
    }
    EXPECT_THAT(faults, testing::IsEmpty()) << skill;
  }
  EXPECT_GT(hurtsOfLivingBosses, 0);
}

std::vector<Family> Bosses() {
  std::vector<Family> bosses;
  std::ranges::copy_if(families, std::back_inserter(bosses),
                       [](const Family& family) { return std::string_view(family.name).starts_with("Boss"); });
  return bosses;
}
INSTANTIATE_TEST_SUITE_P(Of, EveryBoss, testing::ValuesIn(Bosses()),
                         [](const auto& info) { return std::string(info.param.name); });

INSTANTIATE_TEST_SUITE_P(Of, EveryMonster, testing::ValuesIn(families),
                         [](const auto& info) { return std::string(info.param.name); });

INSTANTIATE_TEST_SUITE_P(Of, EveryClip, testing::ValuesIn(families),
                         [](const auto& info) { return std::string(info.param.name); });

INSTANTIATE_TEST_SUITE_P(Of, Interruptions, testing::ValuesIn(families),
                         [](const auto& info) { return std::string(info.param.name); });

struct FightHall : GreatHall {  // for tests that build a hall themselves
  void TestBody() override {}
};

// If two monsters have the same tree, a function has registered the wrong one. A monster without a tree does nothing.
TEST(BehaviourTrees, BelongToOneMonsterEach) {
  FightHall hall;
  std::map<std::type_index, int> owners{{typeid(AIBehaviorTree_entity), 0}};  // 0: the tree that does nothing
  for (const Family& family : families) {
    for (const int id : family.ids) {
      const auto monster = hall.Add(id, hall.Hall().GetRoomCenterWorldPos());
      const AIBehaviorTree_entity* const tree = monster->BehaviorTree.Get();
      ASSERT_TRUE(tree) << id;
      const auto [owner, isNew] = owners.emplace(typeid(*tree), id);
      EXPECT_TRUE(isNew) << id << " has the tree of " << owner->second << ", " << ClassName(typeid(*tree));
      monster->DisposeAll();
    }
  }
}

// Compares a hash of a fight with each monster with the list in fights.txt, so that no change alters a fight by
// accident. If it is meant, $FIGHTS=new writes the list again, and its diff shows which monsters have changed. That the
// devices of a team compute the same fight is tested in battle/sync.
TEST(Fights, AreTheSameAsInTheList) {
  const auto hashFight = [](int id, const std::string& skill) {
    FightHall hall;
    const TSVector middle = hall.Hall().GetRoomCenterWorldPos();
    hall.run.Hero().SetPosition(middle + TSVector{0, 0, 4.5_fp});
    hall.RunInCircle(600ms);  // he runs already when the monster appears
    const auto monster = hall.Add(id, middle);
    if (!skill.empty()) GreatHall::UseOnlySkill(skill, *monster);
    StateHasher hash;
    for (int frame = 0; frame < 200; ++frame) {
      hall.RunInCircle();
      hash(hall.run.Hero().Position());  // and nothing else of the hero: this test is about monsters
      for (const auto& [number, entity] : hall.run.World().EntitiesByID()) {
        if (entity.Get() != &hall.run.Hero() && entity->IDType != GreatHall::dummy) entity->AddTo(hash);
      }
      for (const auto& bullet : hall.run.World().BulletList) bullet->AddTo(hash);
      for (const auto& part : hall.run.World().EntityCompList) part->AddTo(hash);
    }
    return hash.value;
  };
  std::stringstream fights;
  for (const Family& family : families) {
    for (const auto& [id, skill] : FightHall().FindFighters(family.ids)) {
      fights << family.name << ' ' << id << ' ' << (skill.empty() ? "-" : skill) << ' ' << std::hex
             << hashFight(id, skill) << std::dec << '\n';
    }
  }
  const char* const file = "tests/battle/ai/fights.txt";
  const char* const request = std::getenv("FIGHTS");
  if (request && std::string_view(request) == "new") std::ofstream(file) << fights.str();
  std::ifstream list(file);
  ASSERT_TRUE(list) << file << " is not here: run this from the folder that has it";
  const auto readLines = [](std::istream& stream) {
    std::set<std::string> lines;
    for (std::string line; std::getline(stream, line);) lines.insert(line);
    return lines;
  };
  const std::set before = readLines(list), now = readLines(fights);
  std::string changed;
  for (const std::string& line : before) changed += now.contains(line) ? "" : "before: " + line + '\n';
  for (const std::string& line : now) changed += before.contains(line) ? "" : "now:    " + line + '\n';
  if (changed.empty()) return;
  FAIL() << "All players must compute the same battle. If you have changed none of these monsters, this is a fault;\n"
            "if you meant to, write the list anew: FIGHTS=new ./test -R battle_ai\n"
         << changed;
}

}  // namespace
