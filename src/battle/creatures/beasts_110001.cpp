// Monsters 110001 to 110031, 11001 and 11002.
#include <memory>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/attack_control.h"
#include "battle/sync/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

class Bullet11000101 : public BulletBaseEntity {  // a blow, as wide as the monster
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxBox(id, {1, 2, 1}, {}, false);
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

// --- patterns

struct AIBehavior_move110001 : AIBehavior_move {  // a blow, and a rest
  AIBehavior_move110001(::Entity& entity, FP duration) : AIBehavior_move(entity), fTimeMax(duration) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    fTimePassed = 0;
    Machine().ForceState("Skill");
    Entity->ChangeWeapon(11000101);
    Shoot({0, 0, 1.5_fp});
  }
  EAIBehaviorState FrameTick(FP) override {
    fTimePassed += LogicFrameDeltaFP;
    return fTimePassed > fTimeMax ? SUCCESS : RUNNING;
  }
  const FP fTimeMax;
  FP fTimePassed;
};

struct AIBehavior_move110011 : AIBehavior_aimedShots {  // a spray
  AIBehavior_move110011(::Entity& entity, int totalcnt, FP anglerange)
      : AIBehavior_aimedShots(entity, 11001101), totalCnt(totalcnt), angleRange(Abs(anglerange)) {}
  void Fire() override {
    for (int i = 0; i < totalCnt; ++i) {
      const FP angle = RandomMgr::Get().Range(-angleRange, angleRange);
      Shoot({0, 0.25_fp, 0.5_fp}, angle);
    }
  }
  const int totalCnt;
  const FP angleRange;  // degrees to each side
};

struct AIBehavior_move110014 : AIBehavior_move {  // winds up, and fires a fan in one frame
  AIBehavior_move110014(::Entity& entity, FP atkInterval, FP angInterval, int atkCnt)
      : AIBehavior_move(entity), attackInterval(atkInterval), angleInterval(angInterval), attackCnt(atkCnt) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    Entity->ChangeWeapon(11001401);
    startTime = Now();
    PlayAttackAnimation(1.5_fp, 2.6_fp);
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!IsExpire(startTime, attackInterval)) return RUNNING;
    for (int i = 0; i < attackCnt; ++i) Shoot({-0.2_fp, 0, 0.6_fp}, angleInterval * (i - 1));
    return SUCCESS;
  }
  const FP attackInterval, angleInterval;
  const int attackCnt;
  FP startTime;
};

struct AIBehavior_move110017 : AIBehavior_move_MultipleBullets {  // a row that fans out
  AIBehavior_move110017(::Entity& entity, int totalbulletcnt, FP angleInterval, FP posInterval)
      : AIBehavior_move_MultipleBullets(entity, totalbulletcnt, 0, 11001701),
        angle(angleInterval),
        offsetX(posInterval) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const int place = index - totalBulletCnt / 2;
    return {{offsetX * place, 0, 1}, angle * place};
  }
  const FP angle, offsetX;  // between neighbours
};

struct AIBehavior_move110026 : AIBehavior_move_MultipleBullets {  // a ring that starts all at once
  AIBehavior_move110026(::Entity& entity, int totalAtkCnt, FP atkInterval, FP angleInterval)
      : AIBehavior_move_MultipleBullets(entity, totalAtkCnt, atkInterval, 11002601), AngleInterval(angleInterval) {}
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {{0, 0.5_fp, 1}, AngleInterval * (index - totalBulletCnt / 2)};
  }
  const FP AngleInterval;
};

struct AIBehavior_move110027 : AIBehavior_move_MultipleBullets {  // a stream that follows its target
  AIBehavior_move110027(::Entity& entity, int totalCNnt, FP createinterval)
      : AIBehavior_move_MultipleBullets(entity, totalCNnt, createinterval, 11002701) {}
  void Initialize() override {
    AIBehavior_move_MultipleBullets::Initialize();
    attackTarget = Entity->AttackTarget();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (IsGone(attackTarget.Get())) return SUCCESS;
    Turning().RotateHero(attackTarget.Get());
    return AIBehavior_move_MultipleBullets::FrameTick(deltaTime);
  }
  bool bLaunchAfterAllCreated() const override { return false; }
  BulletOffset GetBulletOffsetByIndex(int) override { return {{0, 0, 0.5_fp}, 0}; }
  Weak<::Entity> attackTarget;
};

// --- minds

struct AIBehaviorTree_110001 : MonsterTree {  // walks up and strikes
  BehaviorNode Build() override {
    return Sequence({CondiSequence{{Alive()}, {Approach(2)}}, Sequence({Turn(), Leaf<AIBehavior_move110001>(1)})});
  }
};

struct AIBehaviorTree_110005 : MonsterTree {  // stands there
  BehaviorNode Build() override { return Pause(100); }
};

struct AIBehaviorTree_110011 : MonsterTree {  // sprays; a boss may have split it off
  BehaviorNode Build() override {
    return Selector({CondiSequence{{FreshSplit()}, {JumpOut(), Pause(1000)}},
                     Attack({Leaf<AIBehavior_move110011>(3, 20), Pause(1000), Wander(2), Pause(1000)}), Patrol()});
  }
};

struct AIBehaviorTree_110014 : MonsterTree {  // three fans in a row
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(8), Turn(), Fan(), Pause(500), Turn(), Fan(), Pause(500), Turn(), Fan(),
                           Pause(1000), Wander(3), Pause(1000)});
  }
  BehaviorNode Fan() { return Leaf<AIBehavior_move110014>(0.5_fp, 10, 3); }
};

struct AIBehaviorTree_110017 : MonsterTree {  // loads up in front of its target
  BehaviorNode Build() override {
    const auto charge = std::make_shared<Mark>(*Entity, 4000312);
    return AttackOrPatrol({PlayClip("Attack2"), Callback([=, this] { charge->Show(Entity->Position()); }),
                           Leaf<AIBehavior_keepRotateToEntity>(1.25_fp), Callback([=] { charge->Hide(); }),
                           Leaf<AIBehavior_move110017>(3, 10, 1), Pause(1000), Wander(3), Pause(500)});
  }
};

struct AIBehaviorTree_110026 : MonsterTree {  // three rings in a row
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({Repeat(3, Sequence({Turn(), ToAttack(1.3_fp, 1.4_fp), Pause(500),
                                               Leaf<AIBehavior_move110026>(8, 0, 22.5_fp), Pause(700)})),
                           Pause(2000)});
  }
};

struct AIBehaviorTree_110027 : MonsterTree {  // two shots one after the other
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({Pause(1000), GetAttackMove(), Pause(1000), Wander(2)});
  }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), Turn(), PlayClip("Attack1"), Pause(700), Leaf<AIBehavior_move110027>(2, 0.15_fp)});
  }
};

struct AIBehaviorTree_11001 : MonsterTree {  // wanders or shoots
  BehaviorNode Build() override {
    return RandomOf({{20, Sequence({Util::GetMove100102(*Entity, 3000, 1000)})},
                     {40, CondiSequence{{TargetPresent()}, {GetActionAttack(RowWeapon(), true), Pause(600, 2000)}}}});
  }
};

struct AIBehaviorTree_11002 : MonsterTree {  // wanders or rests, and harms nobody
  BehaviorNode Build() override {
    return RandomOf({{20, Sequence({Util::GetMove100102(*Entity, 3000, 1000)})},
                     {40, Sequence({Pause(500, 1000), Pause(1000, 1000)})}});
  }
};

}  // namespace

void ListBeasts110001(const CreatureClasses& all) {
  all.bullets.Add<Bullet11000101>(11000101);
  all.trees.Add<AIBehaviorTree_110001>(110001);
  all.trees.Add<AIBehaviorTree_110005>(110005);
  all.trees.Add<AIBehaviorTree_110011>(110011);
  all.trees.Add<AIBehaviorTree_110014>(110014);
  all.trees.Add<AIBehaviorTree_110017>(110017);
  all.trees.Add<AIBehaviorTree_110026>(110026);
  all.trees.Add<AIBehaviorTree_110027>(110027);
  all.trees.Add<AIBehaviorTree_11001>(11001);
  all.trees.Add<AIBehaviorTree_11002>(11002);
}
