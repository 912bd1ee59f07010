// Monsters 130001 to 130006, which split into two halves: Doublet, Pair, Mates, Tumbler, Comrades and Duo. The halves
// are monsters of their own: halves_111002.cpp. In the trees below, Wander(2) wanders for 2 s.
#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bombs.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/skill_util.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

namespace {

// --- What all six do
//
// A monster that comes with its room splits in its first frame, before a player sees it. The two halves become one
// again in a fight. This new monster fights until it is killed, and then splits for the last time.

constexpr int halfWithOneAttack = 111002, halfWithTwoAttacks = 111003, halfWithThreeAttacks = 111004;

class SplitterTree : public MonsterTree {  // old name: AIBehaviorTree_combine
 public:
  void FrameTick(FP deltaTime) override {
    MonsterTree::FrameTick(deltaTime);
    if (!splitsInFirstFrame) return;
    splitsInFirstFrame = false;
    const bool hasSplit = Split(Halves::BecomeOneAgain);
    if (!hasSplit) Entity->SetHide(false);
  }

 protected:
  explicit SplitterTree(int half) : half(half) {}
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());
    Entity->SetHide(true);
    return Fight();
  }
  virtual BehaviorNode Fight() = 0;

  EntityEventHandles DicEntityEventNHandle() override {
    auto all = MonsterTree::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::Combine, EventHandle(this, &SplitterTree::OnEntityEvent_Combine));
    return all;
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    // The flash of the split takes the place of the dying animation.
    if (Split(Halves::StayApart)) dynamic_cast<MonsterEntity&>(*Entity).playAnimWhenDead = false;
  }

 private:
  // Two halves have become this monster. The event comes before the monster's first frame.
  void OnEntityEvent_Combine(const std::string&, int, const EventArgs&) {
    splitsInFirstFrame = false;
    Entity->SetHide(false);
    ShowFlash();
  }
  void ShowFlash() {
    constexpr int flashEffect = 4000166;
    LeaveEffectForMs(1000, CSkillUtil::EffectPath(flashEffect), Entity->Position() + TSVector{0, 0.1_fp, 0});
  }

  enum class Halves { BecomeOneAgain, StayApart };
  // Puts two halves in the monster's place. False: the monster is outside of all rooms, and stays whole.
  bool Split(Halves halves) {
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(Entity);
    if (!room) {
      Diagnostic::Error("OnDivideAction error GetEntityRoomInstance null:{0}", Entity->IDType);
      return false;
    }
    Entity->SetIsDead(true);
    const auto [first, second] = PlacesForHalves(*room);
    const Rotation rotation = Entity->transform->GetRotation();
    const bool isLastDivide = halves == Halves::StayApart;
    Self().DivideManager->Divide(isLastDivide, {{half, first, rotation}, {half, second, rotation}});
    Entity->RemoveFromWorld();
    ShowFlash();
    return true;
  }
  // The halves appear 2 m aside, on the first two sides where the wall is more than 5 m away. A half without a free
  // side appears where the monster stands.
  std::array<TSVector, 2> PlacesForHalves(const CRoomInstance& room) const {
    const TSVector here = Entity->Position();
    std::array places{here, here};
    if (!room.IsPosInRoom(here)) return places;
    std::size_t found = 0;
    for (const TSVector side : {-TSVector::right, TSVector::right, TSVector::forward, -TSVector::forward}) {
      const bool isFree = room.IsPosInRoom(here + side * 5);
      if (isFree && found < places.size()) places[found++] += side * 2;
    }
    return places;
  }

  const int half;  // its config id
  bool splitsInFirstFrame = true;
};

struct SplitterActions {
  int turns = 0;    // to its target, one in each frame
  int attacks = 0;  // with the weapon in its hand
};
// Walks up to its target if a hero is in scout range, and then does these actions. Without a hero there, it does them
// where it stands.
struct ComeNearAnd : MonsterRoutine {
  ComeNearAnd(::Entity& entity, SplitterActions actions)
      : MonsterRoutine(entity), actions(actions), walk(Make<WalkUpToTarget>(entity, entity.GetAttackRange())) {}
  Routine Run() override {
    const Weak<::Entity> hero(worldMgr->FindTargetThroughWalls(*Entity, Entity->GetScoutRange()));
    // If this hero leaves the battle, the monster only notices it 10 s later. Then it attacks while it walks on.
    while (hero && walk->Tick(LogicFrameDeltaFP) != EAIBehaviorState::SUCCESS) co_await NextFrame();
    for (int turn = 0; turn < actions.turns; ++turn) {
      co_await NextFrame();
      TurnTowardsTarget();
    }
    for (int attack = 0; attack < actions.attacks; ++attack) {
      if (attack == 0) {
        co_await NextFrame();
      } else {
        co_await For(0.3_fp, [this] { TurnToIfStanding(Target()); });
      }
      Entity->WeaponAttack();
    }
  }
  void AbortChildren() override { walk->Abort(); }  // at the end of each run
  const SplitterActions actions;
  const Ref<WalkUpToTarget> walk;
};

// --- Doublet: attacks three times

constexpr int doubletBomb = 13000101;  // the weapon of its row

// If it ends without a hit, it explodes. The explosion hurts its owner's target if that is near, and nobody else:
// strikes.h says why.
class DoubletBomb : public ExplodingBullet {  // old name: Bullet13000101
  void TrigEffect() override {
    const bool hasHit = DataMgr().hittedTime != 0;
    Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
    if (!hasHit && target && target->Position().DistanceTo(Position()) < Radius()) TrigHurt(*target);
  }
};

struct DoubletTree : SplitterTree {  // old names: AIBehaviorTree_130001, AIBehavior_move130001
  DoubletTree() : SplitterTree(halfWithOneAttack) {}
  BehaviorNode Fight() override {
    return Sequence({Wander(1.4_fp), PauseMs(200), Wander(1.4_fp),
                     Leaf<ComeNearAnd>(SplitterActions{.turns = 1, .attacks = 3}), PauseMs(300), ChangeAniState("Idle"),
                     PauseMs(200, 400)});
  }
};

// --- Pair: attacks once

struct PairTree : SplitterTree {  // old names: AIBehaviorTree_130002, AIBehavior_move130002
  PairTree() : SplitterTree(halfWithTwoAttacks) {}
  BehaviorNode Fight() override {
    return Sequence(
        {Wander(2), Leaf<ComeNearAnd>(SplitterActions{.attacks = 1}), ChangeAniState("Idle"), PauseMs(600)});
  }
};

// --- Mates: attack three times

struct MatesTree : SplitterTree {  // old names: AIBehaviorTree_130003, AIBehavior_move130003
  MatesTree() : SplitterTree(halfWithThreeAttacks) {}
  BehaviorNode Fight() override {
    return Sequence({Wander(2), Leaf<ComeNearAnd>(SplitterActions{.turns = 1, .attacks = 3}), ChangeAniState("Idle"),
                     PauseMs(600, 800)});
  }
};

// --- Tumbler: leaps aside, and strikes there

constexpr int tumblerBomb = 13000401;  // the weapon of its row

class TumblerBomb : public DoubletBomb {  // old name: Bullet13000401
  void OnAwaked() override {
    DoubletBomb::OnAwaked();
    angles = transform->GetRotation().EulerAngles();
  }
  void OnTick() override {
    DoubletBomb::OnTick();
    angles.x = (angles.x + RotateSpd) % 360;
    transform->SetRotation(Rotation::Euler(angles.x, angles.y, angles.z));
  }
  TSVector angles;  // degrees
};

struct TumblerTree : SplitterTree {  // old names: AIBehaviorTree_130004, AIBehavior_move130004
  TumblerTree() : SplitterTree(halfWithOneAttack) {}
  BehaviorNode Fight() override {
    return Sequence({Wander(2), Leaf<ComeNearAnd>(SplitterActions{.turns = 2}), LeapToFreePlace(),
                     ChangeAniState("Idle"), PauseMs(1000), PauseMs(200, 300)});
  }
};

// --- Comrades and Duo: shoot, but only while a hero is in scout range. A hit doesn't provoke them

class ShootingSplitterTree : public SplitterTree {  // old name: AIBehaviorTree_shooter
 protected:
  using SplitterTree::SplitterTree;
  BehaviorNode IfHeroIsNear(BehaviorNodes steps) {
    const auto isHeroNear = [this] {
      return bool(WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange()));
    };
    return ConditionalSequence{{isHeroNear}, std::move(steps)};
  }
};

constexpr int comradesBomb = 13000501;  // the weapon of its row

struct ComradesTree : ShootingSplitterTree {  // old name: AIBehaviorTree_130005
  ComradesTree() : ShootingSplitterTree(halfWithOneAttack) {}
  BehaviorNode Fight() override {
    return Sequence({Wander(2), IfHeroIsNear({TurnToTarget(), ShootAhead(), PauseSecondsWithDraw(1.5_fp)})});
  }
};

// --- Duo: fires a ball that bursts into a ring of bullets

constexpr int duoBall = 13000601;  // the weapon of its row
constexpr int innerRingBullet = 13000602, outerRingBullet = 13000603;

// Circles around the place where the ball burst.
class DuoRingBullet : public BulletBaseEntity {  // old name: Bullet13000602
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!heading) heading = MathUtils::getAngle(Position() - CenterPos);
    const FP radius = AoeRadius();
    SetPosition({CenterPos.x + radius * Sin(*heading), TargetPos.y, CenterPos.z + radius * Cos(*heading)});
    SetDir(MathUtils::getAngle(Position() - CenterPos) + 90);
    RefreshDir();
    *heading += 10;
    constexpr int lifetime = 201;  // frames
    ++age;
    if (age >= lifetime) End(BulletEnd::Time);
  }
  std::optional<FP> heading;  // from the middle to the bullet. None: before the first tick
  int age = 0;                // frames
};

// Bursts into a ring of nine bullets where it ends. If it ends because its time is up, it makes three such rings.
class DuoBall : public BulletBaseEntity {  // old name: Bullet13000601
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr int lifetime = 41;  // frames
    ++age;
    if (age < lifetime) return;
    // The ball has one more tick after End(). In that tick, OnExplode() makes the second ring, and then this function
    // makes the third one.
    MakeRing();
    End(BulletEnd::Time);
  }
  void OnExplode() override {
    BulletBaseEntity::OnExplode();
    MakeRing();
  }
  void MakeRing() {
    if (!EntityOwn || EntityOwn->IsDisposed()) return;
    constexpr int degreesApart = 44;
    const TSVector center = Position();
    const FP radius = AoeRadius();
    for (int i = 0; i < 9; ++i) {
      const int angle = degreesApart * i;
      const bool isInner = i % 4 < 2;  // two by two in turn
      const TSVector place = center + TSVector{radius * Cos(angle), 1, radius * Sin(angle)};
      const auto member =
          mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                                     .WeaponData = WeaponData,
                                                     .BulletID = isInner ? innerRingBullet : outerRingBullet,
                                                     .pos = place});
      if (!member) continue;
      member->TargetPos = place;
      member->CenterPos = center;
    }
  }
  int age = 0;  // frames
};

struct DuoTree : ShootingSplitterTree {  // old name: AIBehaviorTree_130006
  DuoTree() : ShootingSplitterTree(halfWithTwoAttacks) {}
  BehaviorNode Fight() override { return Sequence({Wander(3), IfHeroIsNear({TurnToTarget(), ShootAhead()})}); }
};

}  // namespace

void RegisterSplitters130001(const CreatureClasses& all) {
  all.trees.Add<DoubletTree>(130001);
  all.trees.Add<PairTree>(130002);
  all.trees.Add<MatesTree>(130003);
  all.trees.Add<TumblerTree>(130004);
  all.trees.Add<ComradesTree>(130005);
  all.trees.Add<DuoTree>(130006);
  all.bullets.Add<DoubletBomb>(doubletBomb);
  all.bullets.Add<TumblerBomb>(tumblerBomb);
  all.bullets.Add<StrikingBomb>(comradesBomb);
  all.bullets.Add<DuoBall>(duoBall);
  all.bullets.Add<DuoRingBullet>(innerRingBullet);
  all.bullets.Add<DuoRingBullet>(outerRingBullet);
}
