// Monsters 110001 to 110016, 11001 and 11002. The behaviour trees at the end tell what each of them does.
#include <algorithm>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/patterns/warnings.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

class Bullet11000101 : public BulletBox {  // a blow, 1 m wide
  TSVector BodySize() const override { return {1, 2, 1}; }
};

class Bullet11000602 : public Bullet11000601 {  // a long and narrow blade
  TSVector BodySize() const override { return {0.5_fp, 0.4_fp, 3}; }
};

class Bullet11000701 : public BulletBaseEntity {  // slows down after 0.5 to 1 s, and drifts off in a random direction
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    slowDownTime = mWorldMgr->CurTime() + RandomMgr::Get().Range(0.5_fp, FP(1));
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (isDecelerated || mWorldMgr->CurTime() <= slowDownTime) return;
    isDecelerated = true;
    MoveSpd /= 4;
    const int angle = RandomMgr::Get().Range(0, 359);
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
  }

 private:
  FP slowDownTime;  // the world time at which it slows down
  bool isDecelerated = false;
};

class Bullet11000901 : public BulletBaseEntity {  // circles around its owner until it hits somebody
 public:
  bool HitWall() const override { return false; }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    enableAliveTime = enableOverDistance = false;
    curAngle = transform->GetAngle();
  }
  void OnMove() override {}
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return End(BulletEnd::Removed);
    constexpr FP distance = 3;
    curAngle = (curAngle + 10) % 360;  // degrees a frame
    SetPosition(EntityOwn->Position() + TSVector{Sin(curAngle), 0, Cos(curAngle)} * distance);
  }

 private:
  FP curAngle;  // degrees around its owner
};

class Bullet11001002 : public Bullet11001001 {  // the second breath of 110010. It doesn't move with its monster
 public:
  FP offset() const override { return 4; }
  bool isFollowOwner() const override { return false; }
  void CallAwake() override {
    Bullet11001001::CallAwake();
    FollowOwner();
  }
};

class Bullet11001302 : public Bullet12000301 {         // the blast where 110013 is killed
  bool playDeadEff() const override { return false; }  // the monster's tree shows a flash
};

class Bullet11001501 : public BulletBox {  // a blow of 0.2 s, whatever its row says
 public:
  void CallAwake() override {
    BulletBox::CallAwake();
    liveTime = 0.2_fp;  // s
  }

 protected:
  TSVector BodySize() const override { return {3, 1, 1.5_fp}; }
};

class Bullet11001601 : public BulletBox {  // a thrust
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 5}; }
};

// --- patterns: the steps of the trees below

struct AIBehavior_move110001 : TimedMove {  // a blow, and a rest
  using TimedMove::TimedMove;
  void Initialize() override {
    TimedMove::Initialize();
    AniMachine().ForceState("Skill");
    EquipWeapon(11000101);
    Shoot({0, 0, 1.5_fp});
  }
};

struct AIBehavior_move110006_Dash : AIBehavior_impact {  // dashes with a blade ahead, until it is beside its target
  using AIBehavior_impact::AIBehavior_impact;
  void Initialize() override {
    AIBehavior_impact::Initialize();
    attackTarget = Entity->AttackTarget();
    EquipWeapon(11000601);
    DisposeAtEnd(Shoot());
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (IsDeadOrRemoved(attackTarget.Get()) || attackTarget->Position().DistanceTo(Entity->Position()) < 1.2_fp)
      return SUCCESS;
    return AIBehavior_impact::FrameTick(deltaTime);
  }
  FP rushDuration() const override { return 0.5_fp; }
  Weak<::Entity> attackTarget;
};

struct AIBehavior_move110006_MeleeAtk
    : AIBehavior_routine {  // swings its blade, and turns to its target after each swing
  AIBehavior_move110006_MeleeAtk(::Entity& entity, FP atkinterval, int atkCnt)
      : AIBehavior_routine(entity),
        attackInterval(atkinterval),
        attackCount(atkCnt),
        attackEff(entity, "Prefab/Monster/Bullet/Monster_110006") {}
  Routine Run() override {
    EquipWeapon(11000602);
    Attack();
    for (int swings = 1; swings < attackCount; ++swings) {
      const FP swung = Now();
      co_await For(0.45_fp);
      for (; !IsExpire(swung, attackInterval); co_await NextFrame()) TurnTo(Entity->AttackTarget());
      Attack();
    }
    co_await NextFrame();
  }
  void Attack() {
    TurnTo(Entity->AttackTarget());
    Shoot({0, 0, 3.5_fp});
    PlayAttackAnimation(5.5_fp, 5.5_fp);
    LaterIfAlive(0.25_fp, [this] {
      const CustomTSTransform& at = *Entity->transform;
      attackEff.ShowForMs(300, at.Position() + at.Forward() * 0.05_fp, at.GetRotation());
    });
  }
  const FP attackInterval;  // s from one swing to the next
  const int attackCount;
  ReusableEffect attackEff;
};

// A burst of shots. Each goes to a random angle on the monster's left, except for the smallest angles, which go to the
// right.
struct AIBehavior_move110007 : AIBehavior_MultiAttack {
  AIBehavior_move110007(::Entity& entity, FP interval, FP angle, int totalCnt)
      : AIBehavior_MultiAttack(entity, {.shots = totalCnt, .secondsApart = interval, .weapon = 11000701}),
        maxAngle(angle) {}
  void Initialize() override {
    AIBehavior_MultiAttack::Initialize();
    PlayAttackAnimation();
  }
  void CreateBullet() override {
    const FP angle = RandomMgr::Get().Range(FP(1), maxAngle / 2);
    Shoot({0, 0.8_fp, 0.4_fp}, angle < 2 ? angle : -angle);
  }
  const FP maxAngle;  // degrees
};

struct AIBehavior_move11000801 : AIBehavior_move {  // lays a trap under its target, along the way that the hero runs
  AIBehavior_move11000801(::Entity& entity, FP warnTime) : AIBehavior_move(entity), warningInterval(warnTime) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    PlayAttackAnimation();
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return;
    EquipWeapon(11000801);
    const auto bullet = Shoot();
    if (!bullet) return;
    const FP angle = RunAngle(*target);
    bullet->EnableMoving(false);
    bullet->SetPosition(target->Position() + TSVector{0, 0.2_fp, 0});
    bullet->SetDir(angle);
    bullet->transform->SetRotation(Rotation::Euler(0, angle, 0));
    if (auto* const trap = dynamic_cast<BulletIntervalHurt*>(bullet.Get())) trap->enableTime = warningInterval;
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  // The heading of the player's stick, or the opposite one if the stick doesn't point toward +z. 0: the hero stands
  // still.
  static FP RunAngle(const ::Entity& target) {
    const auto* const player = dynamic_cast<const Player*>(&target);
    const TSVector2 stick = player ? player->Input.inputDir : TSVector2{};
    if (stick == TSVector2{}) return 0;
    const FP angle = MathUtils::getAngle({stick.x, 0, stick.y});
    return stick.y > 0 ? angle : angle - 180;
  }
  const FP warningInterval;  // s until the trap hurts
};

// Surrounds itself with a ring of circling bullets, and chases its target until all of them have hit something.
struct AIBehavior_move11000901 : AIBehavior_move120003 {
  AIBehavior_move11000901(::Entity& entity, int totalcnt, FP angleinterval, FP distance)
      : AIBehavior_move120003(entity, distance), totalCnt(totalcnt), angleInterval(angleinterval) {}
  void Initialize() override {
    AIBehavior_move120003::Initialize();
    EquipWeapon(11000901);
    bullets.clear();
    for (int i = 0; i < totalCnt; ++i) bullets.push_back(DisposeAtEnd(Shoot({0, 0, 3}, angleInterval * i)));
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (std::ranges::all_of(bullets, [](const auto& bullet) { return IsDeadOrRemoved(bullet.Get()); })) return SUCCESS;
    AIBehavior_move120003::FrameTick(deltaTime);
    return RUNNING;
  }
  const int totalCnt;
  const FP angleInterval;  // degrees
  std::vector<Ref<BulletBaseEntity>> bullets;
};

struct AIBehavior_move110011 : AIBehavior_aimedShots {  // several shots at once, each at a random angle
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

struct AIBehavior_move110014 : AIBehavior_routine {  // winds up, and fires a fan in one frame
  AIBehavior_move110014(::Entity& entity, FP atkInterval, FP angInterval, int atkCnt)
      : AIBehavior_routine(entity), attackInterval(atkInterval), angleInterval(angInterval), attackCnt(atkCnt) {}
  Routine Run() override {
    EquipWeapon(11001401);
    PlayAttackAnimation(1.5_fp, 2.6_fp);
    co_await For(attackInterval);
    for (int i = 0; i < attackCnt; ++i) Shoot({-0.2_fp, 0, 0.6_fp}, angleInterval * (i - 1));
  }
  const FP attackInterval, angleInterval;  // s before the shots; degrees between two
  const int attackCnt;
};

struct AIBehavior_move110015 : AIBehavior_move_ImpactFollowed {  // runs at its target for a time, and then strikes
  AIBehavior_move110015(::Entity& entity, FP atkAnimSpd, FP atkDis, FP atkInterval)
      : AIBehavior_move_ImpactFollowed(entity, 1.5_fp, atkInterval),
        animSpd(atkAnimSpd),
        attackDis(atkDis),
        dashEff(entity, "Prefab/Monster/Bullet/Monster_110015") {}
  void Initialize() override {
    AIBehavior_move_ImpactFollowed::Initialize();
    EquipWeapon(11001501);
    AniMachine().PlayAni({.aniClipName = "Skill02", .speed = animSpd, .canAbort = true});
    ShowDash();
    AtEnd("dash", [this] { dashEff.Hide(); });
  }
  void Moving() override {
    AIBehavior_move_ImpactFollowed::Moving();
    ShowDash();
  }
  void ShowDash() { dashEff.Show(Entity->Position(), Entity->transform->GetRotation()); }
  void Attack() override { Shoot({0, 0, 1}); }
  FP StopDistance() const override { return attackDis; }
  const FP animSpd, attackDis;  // runs of its clip a second; it runs no nearer to its target than this
  ReusableEffect dashEff;
};

struct AIBehavior_move110016 : AIBehavior_routine {  // a thrust at the end of its clip
  AIBehavior_move110016(::Entity& entity, FP dura) : AIBehavior_routine(entity), duration(dura) {}
  Routine Run() override {
    EquipWeapon(11001601);
    AniMachine().PlayAni({.aniClipName = "Attack1", .canAbort = true});
    co_await For(duration);
    Shoot({0, 0, 2.75_fp});
  }
  const FP duration;  // s
};

// --- behaviour trees: what each monster does
// PauseMs(1000) waits 1000 ms. Approach(8) walks until the target is 8 units away. Wander(3) wanders for 3 s.

struct AIBehaviorTree_110001 : MonsterTree {  // walks up and strikes
  BehaviorNode Build() override {
    return Sequence(
        {CondiSequence{{Alive()}, {Approach(2)}}, Sequence({TurnToTarget(), Leaf<AIBehavior_move110001>(1)})});
  }
};

// Wanders for two seconds. Then it attacks AttacksPerCycle() times, if a hero is in its scout range. Boss 150001 lets
// these monsters leap out of itself (ActionMode): then the leap comes first.
class SplitOffTree : public MonsterTree {
 protected:
  BehaviorNode Build() override {
    return Sequence(
        {PauseMs(100), Selector({CondiSequence{{JustSplitOff()}, {EquipWeapon(12000101), JumpOut(), EquipRowWeapon()}},
                                 Sequence(WanderAndAttack())})});
  }
  virtual int AttacksPerCycle() const = 0;
  virtual BehaviorNode OneAttack() { return Attack({TurnToTarget(), GetActionAttack(RowWeapon(), WithoutTurn)}); }
  bool ChangeToAttackState() override {  // unlike other monsters, a hit alone doesn't provoke it
    return WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  }

 private:
  BehaviorNodes WanderAndAttack() {
    BehaviorNodes steps{Wander(2)};
    for (int i = 0; i < AttacksPerCycle(); ++i) steps.push_back(OneAttack());
    return steps;
  }
};

struct AIBehaviorTree_110002 : SplitOffTree {  // attacks once, with a fan of three shots
  BehaviorNode Build() override {
    Entity->InitWeapon(11000201);
    Entity->playAttackWhenAniEnd = false;
    return SplitOffTree::Build();
  }
  int AttacksPerCycle() const override { return 1; }
  BehaviorNode OneAttack() override {
    return Attack({TurnToTarget(), PlayAttackClips(), PauseMs(300), Callback([this] { Fire(); })});
  }
  void Fire() {
    if (!Entity->Weapon) return;
    for (const int angle : {-20, 0, 20}) Entity->Weapon->BulletCreater().CreateBulletOneInternal({}, angle);
  }
};

struct AIBehaviorTree_110003 : SplitOffTree {  // attacks twice
  int AttacksPerCycle() const override { return 2; }
};

struct AIBehaviorTree_110004 : SplitOffTree {  // attacks three times
  int AttacksPerCycle() const override { return 3; }
};

struct AIBehaviorTree_110005 : MonsterTree {  // does nothing
  BehaviorNode Build() override { return PauseMs(100); }
};

struct AIBehaviorTree_110006 : MonsterTree {  // dashes at its target, and swings twice
  BehaviorNode Build() override {
    return Selector(
        {Attack({CondiSequence{{TargetPresent()}, {Approach(5), TurnToTarget()}}, PauseMs(300),
                 Leaf<AIBehavior_move110006_Dash>(300), PauseMs(150), Leaf<AIBehavior_move110006_MeleeAtk>(0.7_fp, 2),
                 PauseMs(500), Wander(0.5_fp), ChangeAniState("Idle"), PauseMs(1000, 2000)}),
         Sequence({Wander(3), PauseMs(1000)})});
  }
};

struct AIBehaviorTree_110007 : MonsterTree {  // fires bursts of bullets that drift about
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<AIBehavior_move110007>(0.15_fp, 60, 10), PauseMs(1000), Wander(3), PauseMs(500)});
  }
};

struct AIBehaviorTree_110008 : MonsterTree {  // lays traps
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {TurnToTarget(), Leaf<AIBehavior_move11000801>(0.6_fp), PauseMs(1000), Wander(3), PauseMs(300)});
  }
};

// Surrounds itself with bullets, and chases its target. If a boss had let it out (JustSplitOff), it would first leap
// out of the boss, but no boss does so today. The same holds for the next two.
struct AIBehaviorTree_110009 : MonsterTree {
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({ShowAttackForASecond(), Leaf<AIBehavior_move11000901>(8, 45, 3), PauseMs(1000), Wander(3),
                             PauseMs(500)}),
                     Patrol()});
  }
};

struct AIBehaviorTree_110010 : MonsterTree {  // comes near, marks a strip on the floor, and breathes along it twice
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({Approach(7), TurnToTarget(), Callback([this] { PlayBreathClip(); }),
                             MarkStrip({.seconds = 1, .length = 7.1_fp, .width = 4.4_fp, .ahead = 1}),
                             ShootOnce({.weapon = 11001001}), PauseMs(1800), ShootOnce({.weapon = 11001002}),
                             PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
  void PlayBreathClip() {
    AniFSMMachine_entity& machine = AniMachine();
    machine.SetAniSpeed("Skill01", 1.5_fp);
    machine.ChangeState("Skill01");
  }
};

struct AIBehaviorTree_110011 : MonsterTree {  // fires three shots at once, each up to 20 degrees aside
  BehaviorNode Build() override {
    return Selector({CondiSequence{{JustSplitOff()}, {JumpOut(), PauseMs(1000)}},
                     Attack({Leaf<AIBehavior_move110011>(3, 20), PauseMs(1000), Wander(2), PauseMs(1000)}), Patrol()});
  }
};

struct AIBehaviorTree_110012 : MonsterTree {  // walks up, winds up and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike({.weapon = 11001201, .windUpSeconds = 0.5_fp, .clipsPerSecond = 1.5_fp, .flashAhead = 0.5_fp}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

struct AIBehaviorTree_110013 : MonsterTree {  // the same, but faster. It explodes when it is killed
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike({.weapon = 11001301, .windUpSeconds = 0.3_fp, .clipsPerSecond = 2, .flashAhead = 1}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    if (auto* const weapon = EquipWeaponNow(11001302)) weapon->CreateBulletOne();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_110013");
  }
};

struct AIBehaviorTree_110014 : MonsterTree {  // comes near, and fires three fans of three shots
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(8), TurnToTarget(), FireFan(), PauseMs(500), TurnToTarget(), FireFan(),
                           PauseMs(500), TurnToTarget(), FireFan(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FireFan() { return Leaf<AIBehavior_move110014>(0.5_fp, 10, 3); }
};

struct AIBehaviorTree_110015 : MonsterTree {  // comes near, runs at its target, and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(6), TurnToTarget(), Leaf<AIBehavior_move110015>(1, 1.5_fp, 0.9_fp), PauseMs(1000), Wander(2)});
  }
};

struct AIBehaviorTree_110016 : MonsterTree {  // comes near, marks a strip on the floor, and thrusts along it
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(5), TurnToTarget(),
         MarkStrip({.seconds = 0.25_fp, .length = 5, .width = 2.5_fp, .ahead = 0.25_fp, .grows = true}),
         Leaf<AIBehavior_move110016>(0.4_fp), PauseMs(1000), Wander(2)});
  }
};

struct AIBehaviorTree_11001 : MonsterTree {  // wanders, or shoots at its target, which is twice as likely
  BehaviorNode Build() override {
    return RandomOf(
        {{20, Sequence({WanderStraightMs(1000, 3000)})},
         {40, CondiSequence{{TargetPresent()}, {GetActionAttack(RowWeapon(), TurnFirst), PauseMs(600, 2000)}}}});
  }
};

struct AIBehaviorTree_11002 : MonsterTree {  // wanders or rests, and never attacks
  BehaviorNode Build() override {
    return RandomOf(
        {{20, Sequence({WanderStraightMs(1000, 3000)})}, {40, Sequence({PauseMs(500, 1000), PauseMs(1000, 1000)})}});
  }
};

}  // namespace

void RegisterBeasts110001(const CreatureClasses& all) {
  all.bullets.Add<Bullet11000101>(11000101);
  all.bullets.Add<Bullet11000201>(11000201);
  all.bullets.Add<Bullet11000601>(11000601);
  all.bullets.Add<Bullet11000602>(11000602);
  all.bullets.Add<Bullet11000701>(11000701);
  all.bullets.Add<BulletIntervalHurt>(11000801);
  all.bullets.Add<Bullet11000901>(11000901);
  all.bullets.Add<Bullet11001001>(11001001);
  all.bullets.Add<Bullet11001002>(11001002);
  all.bullets.Add<Bullet11000601>(11001201);
  all.bullets.Add<Bullet11000601>(11001301);
  all.bullets.Add<Bullet11001302>(11001302);
  all.bullets.Add<Bullet11001501>(11001501);
  all.bullets.Add<Bullet11001601>(11001601);
  all.bullets.Add<Bullet11000701>(11001801);
  all.trees.Add<AIBehaviorTree_110001>(110001);
  all.trees.Add<AIBehaviorTree_110002>(110002);
  all.trees.Add<AIBehaviorTree_110003>(110003);
  all.trees.Add<AIBehaviorTree_110004>(110004);
  all.trees.Add<AIBehaviorTree_110005>(110005);
  all.trees.Add<AIBehaviorTree_110006>(110006);
  all.trees.Add<AIBehaviorTree_110007>(110007);
  all.trees.Add<AIBehaviorTree_110008>(110008);
  all.trees.Add<AIBehaviorTree_110009>(110009);
  all.trees.Add<AIBehaviorTree_110010>(110010);
  all.trees.Add<AIBehaviorTree_110011>(110011);
  all.trees.Add<AIBehaviorTree_110012>(110012);
  all.trees.Add<AIBehaviorTree_110013>(110013);
  all.trees.Add<AIBehaviorTree_110014>(110014);
  all.trees.Add<AIBehaviorTree_110015>(110015);
  all.trees.Add<AIBehaviorTree_110016>(110016);
  all.trees.Add<AIBehaviorTree_11001>(11001);
  all.trees.Add<AIBehaviorTree_11002>(11002);
}
