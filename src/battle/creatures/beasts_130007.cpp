// Monsters 130007 to 130013. The behaviour trees at the end tell what each of them does.
#include <algorithm>
#include <memory>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

namespace {

// --- bullets

class Bullet13001001 : public BulletBaseEntity {  // bursts into six bullets that fly to all sides
  void OnExplode() override {
    // About 60 degrees apart.
    constexpr Rotation rots[] = {{0, 0, 0, 1}, {0, 0.5_fp, 0, 0.9_fp},  {0, 0.9_fp, 0, 0.5_fp},
                                 {0, 1, 0, 0}, {0, 0.9_fp, 0, -0.5_fp}, {0, 0.5_fp, 0, -0.9_fp}};
    for (const Rotation rot : rots) FireForOwner(13001002, Position(), rot);
  }
};

class Bullet13001002 : public BulletBaseEntity {  // one of the six: it flies 3 m in an arc, and hurts nobody for 0.4 s
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableCol = false;
    startTime = mWorldMgr->CurTime();
    MoveMgr().IsCustomDisPosToEnd = true;
    MoveMgr().CustomDisPosToEnd = 3;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (mWorldMgr->CurTime() > startTime + 0.4_fp) enableCol = true;
  }
  FP startTime;
};

// Moves with the charging 130013, and hurts each hero within 2.5 m every 0.6 s.
class Bullet13001301 : public BulletBaseEntity {
  void OnBindPhysics(int) override {}
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    for (Player* const player : mWorldMgr->GetPlayers()) heroes.push_back({player, 0});
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return SetIsDeleate(true);
    TrihurtDetect();
    SetPosition(EntityOwn->Position());
  }
  void TrihurtDetect() {
    const FP now = mWorldMgr->CurTime();
    for (auto& [hero, lastHurt] : heroes) {
      if (IsDeadOrRemoved(hero.Get()) || now <= lastHurt + 0.6_fp || hero->Position().DistanceTo(Position()) >= 2.5_fp)
        continue;
      TrigHurt(*hero);
      lastHurt = now;
    }
  }
  struct HurtRecord {
    Weak<Player> hero;
    FP lastHurtTime;  // world time; 0: never
  };
  std::vector<HurtRecord> heroes;  // all who were there when it was made
};

// --- patterns: the steps of the trees below

// A fan of shots, one a frame, from its middle outward. It has a single shot while the monster is unhurt, and another
// one for every 10 % of its HP that the monster has lost.
struct AIBehavior_move130007 : AIBehavior_routine {
  AIBehavior_move130007(::Entity& entity, FP angleinterval)
      : AIBehavior_routine(entity), angleInterval(angleinterval) {}
  Routine Run() override {
    EquipWeapon(13000701);
    atkTarget = Entity->AttackTarget();
    if (!CanContinue()) co_return;
    const int64_t full = std::max<int64_t>(Entity->HPMaxValue(), 1);
    const int count = int((full - Entity->HPValue()) * 100 / full / 10) + 1;
    PlayAttackAnimation(2, 2);
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    co_await For(0.4_fp);
    const int first = count % 2 == 0 ? 1 : 0;  // 0 is the middle, where a fan with an even number has no shot
    for (int i = first; i < first + count; ++i) {
      co_await NextFrame();
      Shoot({0.4_fp, 0, 0}, angleInterval * ((i + 1) / 2) * (i % 2 == 0 ? 1 : -1));
    }
  }
  bool CanContinue() override { return !IsDeadOrRemoved(atkTarget.Get()); }
  const FP angleInterval;  // degrees
  Weak<::Entity> atkTarget;
};

struct AIBehavior_move13000801 : AIBehavior_FixedParabola {  // jumps at its target, and fires where it lands
  using AIBehavior_FixedParabola::AIBehavior_FixedParabola;
  void OnEndIfAlive() override {
    EquipWeapon(13000801);
    ShootAimed();
  }
};

struct AIBehavior_move13000802
    : AIBehavior_routine {  // winds up, and fires several shots, clockwise from straight ahead
  AIBehavior_move13000802(::Entity& entity, FP angleinterval, int totalCnt)
      : AIBehavior_routine(entity), angleInterval(angleinterval), totalCnt(totalCnt) {}
  Routine Run() override {
    EquipWeapon(13000802);
    PlayAttackAnimation();
    co_await For(0.5_fp);
    for (int i = 0; i < totalCnt; ++i) Shoot({0, 0.3_fp, 0}, angleInterval * i);
  }
  const FP angleInterval;  // degrees
  const int totalCnt;
};

struct AIBehavior_move130010 : AIBehavior_aimedShots {  // a single shot
  explicit AIBehavior_move130010(::Entity& entity) : AIBehavior_aimedShots(entity, 13001001) {}
  void Fire() override { Shoot({0, 0.25_fp, 0.5_fp}); }
};

struct AIBehavior_move13001101 : AIBehavior_MultiAttack {  // shots one after the other, each turned a little further
  AIBehavior_move13001101(::Entity& entity, int totalAtkCnt, FP angleInterval)
      : AIBehavior_MultiAttack(entity, {.shots = totalAtkCnt, .secondsApart = 0}), atkAngleInterval(angleInterval) {}
  void Initialize() override {
    AIBehavior_MultiAttack::Initialize();
    EquipWeapon(13001101);
    PlayAttackAnimation();
  }
  void CreateBullet() override { Shoot({}, atkAngleInterval * curAttackCnt); }
  const FP atkAngleInterval;  // degrees
};

struct AIBehavior_move13001102 : AIBehavior_routine {  // vanishes, and comes back somewhere else in the room
  AIBehavior_move13001102(::Entity& entity, FP duration)
      : AIBehavior_routine(entity), hideDuration(duration), hiddenEff(entity, "Prefab/Monster/Bullet/BOSS_150006_04") {}
  Routine Run() override {
    Flash();
    Hide();
    co_await For(hideDuration);
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      TeleportTo(room->RandomPositionInRoom(3));
    }
    Flash();
  }
  void Flash() { hiddenEff.ShowForMs(1250, Entity->Position() + TSVector{0, 0.1_fp, 0}); }
  const FP hideDuration;  // s
  ReusableEffect hiddenEff;
};

// A bullet that flies ahead, and eight others that circle it in the shape of a pinwheel.
struct AIBehavior_move130012 : AIBehavior_move120011 {
  using AIBehavior_move120011::AIBehavior_move120011;
  void GenerateBullets() override {
    EquipWeapon(13001201);
    const auto first = Shoot();
    if (auto* const middle = dynamic_cast<Bullet12001101*>(first.Get())) middle->isParent = true;
    for (const TSVector corner : Corners()) ShootCircling(corner);
    const FP s = sizeOfSquare, h = s / 2;
    for (const TSVector wing : {TSVector{-s, 0, h}, {h, 0, s}, {s, 0, -h}, {-h, 0, -s}}) ShootCircling(wing);
    PlayAttackAnimation();
  }
};

struct AIBehavior_move130013 : AIBehavior_routine {  // runs at its target for a time, and hurts the heroes near it
  AIBehavior_move130013(::Entity& entity, FP dura, FP spd) : AIBehavior_routine(entity), duration(dura), speed(spd) {}
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    AniMachine().PlayAni({.aniClipName = "Atk1", .canAbort = true});
    StartWalk();
    Entity->InitWeapon(13001301);
    DisposeAtEnd(Shoot());
    ChangeSpeed(speed);
    DisableFlinching();
    for (const FP start = Now(); !IsDeadOrRemoved(target.Get()) && !IsExpire(start, duration); co_await NextFrame()) {
      SetHeading((target->Position() - Entity->Position()).Normalized());
      Walk();
    }
  }
  void OnEndIfAlive() override {
    StopWalk();
    AniMachine().PlayAni({.aniClipName = "Skill03", .isResume = true, .canAbort = true});
    AniMachine().SetHistoryState("Idle");
  }
  const FP duration, speed;  // s; times its own
};

// --- behaviour trees: what each monster does
// PauseMs(1000) waits 1000 ms. Approach(8) walks until the target is 8 units away. Wander(3) wanders for 3 s.

struct AIBehaviorTree_130007 : MonsterTree {  // fires fans of shots. The fewer HP it has, the wider they are
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<AIBehavior_move130007>(5), PauseMs(400), Wander(3), PauseMs(300)});
  }
};

struct AIBehaviorTree_130008 : MonsterTree {  // jumps at its target, and fires ten shots to all sides
  BehaviorNode Build() override {
    const auto flash = std::make_shared<ReusableEffect>(*Entity, "Prefab/Monster/Bullet/Monster_120001");
    const auto show = [=, this] { flash->ShowForMs(500, Entity->Position() + Entity->transform->Forward() * 0.5_fp); };
    return AttackOrPatrol({Leaf<AIBehavior_move13000801>(7), Callback(show), PauseMs(250),
                           Leaf<AIBehavior_move13000802>(36, 10), PauseMs(1000, 1500), Wander(2)});
  }
};

// Fires a fan of three shots. If a boss had let it out (JustSplitOff), it would first leap out of the boss, but no boss
// does so today. The same holds for the next one.
struct AIBehaviorTree_130009 : MonsterTree {
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({ShootThreeWayFan({.weapon = 13000901, .degreesApart = 15, .windUpSeconds = 1}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

struct AIBehaviorTree_130010 : MonsterTree {  // fires a shot that bursts into six
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({TurnToTarget(), ShowAttackForASecond(), Leaf<AIBehavior_move130010>(), PauseMs(1000),
                             Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
};

// Comes near, and fires a ring of 16 shots. Then it vanishes for two seconds, and fires another ring somewhere else.
struct AIBehaviorTree_130011 : MonsterTree {
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(12), TurnToTarget(), FireRing(), PauseMs(300), Leaf<AIBehavior_move13001102>(2),
                           FireRing(), PauseMs(2500), Wander(3), PauseMs(100)});
  }
  BehaviorNode FireRing() { return Leaf<AIBehavior_move13001101>(16, 22.5_fp); }
};

struct AIBehaviorTree_130012 : MonsterTree {  // comes near, and sends out a pinwheel of bullets
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(12), TurnToTarget(), Leaf<AIBehavior_move130012>(2.5_fp), PauseMs(1500), Wander(3), PauseMs(1000)});
  }
};

struct AIBehaviorTree_130013 : MonsterTree {  // charges three times, and then stands there dizzy for three seconds
  BehaviorNode Build() override {
    const auto dizzyEff = std::make_shared<ReusableEffect>(*Entity, 4000258);
    return AttackOrPatrol({TurnToTarget(), Approach(8), PauseMs(250),
                           Repeat(3, Sequence({PlayClip("Atk1Begin"), PauseMs(150),
                                               Leaf<AIBehavior_move130013>(1.1_fp, 1.3_fp), PauseMs(300)})),
                           Callback([=, this] {
                             dizzyEff->ShowForMs(3000, Entity->Position() + TSVector{0, 2, 0});
                           }),
                           PauseMs(3000)});
  }
};

}  // namespace

void RegisterBeasts130007(const CreatureClasses& all) {
  all.bullets.Add<BulletBaseEntity>(13000901);
  all.bullets.Add<Bullet13001001>(13001001);
  all.bullets.Add<Bullet13001002>(13001002);
  all.bullets.Add<Bullet12001101>(13001201);
  all.bullets.Add<Bullet13001301>(13001301);
  all.trees.Add<AIBehaviorTree_130007>(130007);
  all.trees.Add<AIBehaviorTree_130008>(130008);
  all.trees.Add<AIBehaviorTree_130009>(130009);
  all.trees.Add<AIBehaviorTree_130010>(130010);
  all.trees.Add<AIBehaviorTree_130011>(130011);
  all.trees.Add<AIBehaviorTree_130012>(130012);
  all.trees.Add<AIBehaviorTree_130013>(130013);
}
