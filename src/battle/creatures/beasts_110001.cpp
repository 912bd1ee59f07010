// Monsters 11001, 11002 and 110001 to 110016, from the Stroller to the Thruster. Each is a part of this file: the ids
// of its weapons, its bullets and attacks, and then its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders.
// After DontShootAtClipEnd(), the clip of an attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: a weapon and its bullets have the same id, and RowWeapon() is the weapon in the monster's
// row of the tables. For(1) waits for a second. ForActingTime(1) does, too, but this time stands still while all
// monsters have to, as when a boss is introduced.
#include <algorithm>
#include <vector>

#include "battle/ai/patterns/dashes.h"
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

// --- Stroller: wanders, or shoots at its target, which is twice as likely

struct StrollerTree : MonsterTree {  // old name: AIBehaviorTree_11001
  BehaviorNode Build() override {
    return RandomOf({{20, WanderStraightMs(1000, 3000)},
                     {40, ConditionalSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 2000)}}}});
  }
};

// --- Idler: wanders or rests, and never attacks

struct IdlerTree : MonsterTree {  // old name: AIBehaviorTree_11002
  // PauseSecondsWithDraw(1) always pauses for a second, but also draws a random number that nothing reads.
  BehaviorNode Build() override {
    return RandomOf(
        {{20, WanderStraightMs(1000, 3000)}, {40, Sequence({PauseMs(500, 1000), PauseSecondsWithDraw(1)})}});
  }
};

// --- Bumper: walks up and strikes

constexpr int bumperBlow = 11000101;

class BumperBlow : public BoxShapedBullet {  // old name: Bullet11000101
  TSVector BodySize() const override { return {1, 2, 1}; }
};

struct BumperStrike : MonsterRoutine {  // old name: AIBehavior_move110001
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    AniMachine().ForceState("Skill");
    EquipWeapon(bumperBlow);
    Shoot(Ahead(1.5_fp));
    co_await ForActingTime(1);
  }
};

struct BumperTree : MonsterTree {  // old name: AIBehaviorTree_110001
  BehaviorNode Build() override {
    return Sequence({ConditionalSequence{{Alive()}, {Approach(2)}}, TurnToTarget(), Leaf<BumperStrike>()});
  }
};

// --- Hurler, Jabber and Hitter: wander for two seconds, and attack once, twice or three times
// Boss 150001 splits them off in its fight. Then they begin with a jump out of the boss.

struct SplitOffTree : MonsterTree {
  // Fails if no boss has split the monster off, or if the monster has jumped before.
  BehaviorNode JumpOutOfBoss() {
    constexpr int jumpWeapon = 12000101;  // the monster doesn't fire it
    return ConditionalSequence{{JustSplitOff()}, {EquipWeapon(jumpWeapon), JumpOut(), EquipRowWeapon()}};
  }
  BehaviorNode TurnAndAttack() { return Attack({TurnToTarget(), ShootAhead()}); }
  bool ChangeToAttackState() override {  // for Attack(). Unlike other monsters, a hit alone doesn't provoke them
    return WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  }
};

constexpr int hurlerBomb = 11000201;

struct HurlerThrowThreeBombs : MonsterRoutine {  // in a fan
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    for (const int angle : {-20, 0, 20}) ShootAimed({}, angle);
    co_return;
  }
};

struct HurlerTree : SplitOffTree {  // old name: AIBehaviorTree_110002
  BehaviorNode Build() override {
    EquipWeaponNow(hurlerBomb);
    DontShootAtClipEnd();
    return Sequence({PauseMs(100), Selector({JumpOutOfBoss(), Sequence({Wander(2), TurnAndThrowBombs()})})});
  }
  BehaviorNode TurnAndThrowBombs() {
    return Attack({TurnToTarget(), PlayAttackClips(), PauseMs(300), Leaf<HurlerThrowThreeBombs>()});
  }
};

struct JabberTree : SplitOffTree {  // old name: AIBehaviorTree_110003
  BehaviorNode Build() override {
    return Sequence(
        {PauseMs(100), Selector({JumpOutOfBoss(), Sequence({Wander(2), TurnAndAttack(), TurnAndAttack()})})});
  }
};

struct HitterTree : SplitOffTree {  // old name: AIBehaviorTree_110004
  BehaviorNode Build() override {
    return Sequence(
        {PauseMs(100),
         Selector({JumpOutOfBoss(), Sequence({Wander(2), TurnAndAttack(), TurnAndAttack(), TurnAndAttack()})})});
  }
};

// --- Stump: does nothing

struct StumpTree : MonsterTree {  // old name: AIBehaviorTree_110005
  BehaviorNode Build() override { return PauseMs(100); }
};

// --- Slasher: dashes at its target behind a blade, and swings twice

constexpr int slasherBlade = 11000601, slasherSwing = 11000602;

// A long and narrow blade, which stays in front of the monster.
class SlasherSwing : public RidingBlade {  // old name: Bullet11000602
  TSVector BodySize() const override { return {0.5_fp, 0.4_fp, 3}; }
};

// Ends when the monster is beside its target, and after half a second at the latest.
struct SlasherDashBehindBlade : RushAhead {  // old name: AIBehavior_move110006_Dash
  explicit SlasherDashBehindBlade(::Entity& entity) : RushAhead(entity, speedPercent) {}
  void Initialize() override {
    RushAhead::Initialize();
    attackTarget = Entity->AttackTarget();
    EquipWeapon(slasherBlade);
    DisposeAtEnd(Shoot());
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (IsDeadOrRemoved(attackTarget.Get())) return SUCCESS;
    const bool isBesideTarget = attackTarget->Position().DistanceTo(Entity->Position()) < 1.2_fp;
    return isBesideTarget ? SUCCESS : RushAhead::FrameTick(deltaTime);
  }
  FP rushDuration() const override { return 0.5_fp; }
  static constexpr int speedPercent = 300;
  Weak<::Entity> attackTarget;
};

struct SlasherSwingTwice : MonsterRoutine {  // old name: AIBehavior_move110006_MeleeAtk
  explicit SlasherSwingTwice(::Entity& entity)
      : MonsterRoutine(entity), flash(entity, "Prefab/Monster/Bullet/Monster_110006") {}
  Routine Run() override {
    EquipWeapon(slasherSwing);
    Swing();
    const FP firstSwing = Now();
    co_await For(0.45_fp);
    for (; !IsExpire(firstSwing, 0.7_fp); co_await NextFrame()) TurnTo(Entity->AttackTarget());  // follows its target
    Swing();
    co_await NextFrame();  // part of the monster's timing
  }
  void Swing() {
    TurnTo(Entity->AttackTarget());
    Shoot(Ahead(3.5_fp));
    PlayAttackAnimation({.windUpSpeed = 5.5_fp, .endSpeed = 5.5_fp});
    LaterIfAlive(0.25_fp, [this] {
      const CustomTSTransform& at = *Entity->transform;
      flash.ShowForMs(300, at.Position() + at.Forward() * 0.05_fp, at.GetRotation());
    });
  }
  ReusableEffect flash;
};

struct SlasherTree : MonsterTree {  // old name: AIBehaviorTree_110006
  BehaviorNode Build() override {
    return Selector({Attack({ConditionalSequence{{TargetPresent()}, {Approach(5), TurnToTarget()}}, PauseMs(300),
                             Leaf<SlasherDashBehindBlade>(), PauseMs(150), Leaf<SlasherSwingTwice>(), PauseMs(500),
                             Wander(0.5_fp), ChangeAniState("Idle"), PauseMs(1000, 2000)}),
                     Sequence({Wander(3), PauseMs(1000)})});
  }
};

// --- Drifter: fires bursts of bullets that drift about

constexpr int drifterShot = 11000701;

// Flies straight on for 0.5 to 1 s, and then drifts off slowly in a random direction. The Sweller fires it, too.
class DriftingBullet : public BulletBaseEntity {  // old name: Bullet11000701
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    driftTime = mWorldMgr->CurTime() + RandomMgr::Get().Range(0.5_fp, 1_fp);
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (isDrifting || mWorldMgr->CurTime() <= driftTime) return;
    isDrifting = true;
    MoveSpd /= 4;
    const int angle = RandomMgr::Get().Range(0, 359);
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
  }

 private:
  FP driftTime;  // s, of the world: when it begins to drift
  bool isDrifting = false;
};

struct DrifterFireBurst : MonsterRoutine {  // old name: AIBehavior_move110007
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(drifterShot);
    PlayAttackAnimation();
    co_await TurnToTarget();
    for (int shot = 0; shot < 10; ++shot) {
      if (shot > 0) co_await For(0.15_fp);
      ShootAside();
    }
    co_await NextFrame();  // part of the monster's timing
  }
  void ShootAside() {  // up to 30 degrees to either side
    constexpr TSVector muzzle{0, 0.8_fp, 0.4_fp};
    Shoot(muzzle, RandomMgr::Get().Range(-30_fp, 30_fp));
  }
};

struct DrifterTree : MonsterTree {  // old name: AIBehaviorTree_110007
  BehaviorNode Build() override {
    return AttackOrPatrol({Leaf<DrifterFireBurst>(), PauseMs(1000), Wander(3), PauseMs(500)});
  }
};

// --- Trapper: lays traps under its target

constexpr int trapperTrap = 11000801;

// The trap lies along the way that the hero runs, and hurts after 0.6 s.
struct TrapperLayTrap : MonsterRoutine {  // old name: AIBehavior_move11000801
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayAttackAnimation();
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    EquipWeapon(trapperTrap);
    const auto bullet = Shoot();
    if (!bullet) co_return;
    const FP angle = RunAngle(*target);
    bullet->EnableMoving(false);
    bullet->SetPosition(target->Position() + TSVector{0, 0.2_fp, 0});
    bullet->SetDir(angle);
    bullet->transform->SetRotation(Rotation::Euler(0, angle, 0));
    if (auto* const trap = dynamic_cast<TouchIntervalBullet*>(bullet.Get())) trap->enableTime = 0.6_fp;
  }
  // The heading of the hero's run, or the opposite one if he doesn't run toward +z: the trap lies along the same line
  // then. 0: he stands still.
  static FP RunAngle(const ::Entity& target) {
    const auto* const player = dynamic_cast<const Player*>(&target);
    const TSVector2 stick = player ? player->Input.inputDir : TSVector2{};
    if (stick == TSVector2{}) return 0;
    const FP angle = MathUtils::getAngle({stick.x, 0, stick.y});
    return stick.y > 0 ? angle : angle - 180;
  }
};

struct TrapperTree : MonsterTree {  // old name: AIBehaviorTree_110008
  BehaviorNode Build() override {
    return AttackOrPatrol({TurnToTarget(), Leaf<TrapperLayTrap>(), PauseMs(1000), Wander(3), PauseMs(300)});
  }
};

// --- Ring juggler: surrounds itself with a ring of bullets, and chases its target

constexpr int ringJugglerBullet = 11000901;
constexpr FP ringRadius = 3;

// Circles around the monster until it hits somebody.
class RingJugglerCirclingBullet : public BulletBaseEntity {  // old name: Bullet11000901
 public:
  bool HitWall() const override { return false; }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    enableAliveTime = enableOverDistance = false;  // neither its time nor its range ends it
    heading = transform->GetAngle();
  }
  void OnMove() override {}  // OnTick() moves it
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) return End(BulletEnd::Removed);
    constexpr FP degreesPerFrame = 10;
    heading = (heading + degreesPerFrame) % 360;
    SetPosition(EntityOwn->Position() + TSVector{Sin(heading), 0, Cos(heading)} * ringRadius);
  }

 private:
  FP heading;  // from its owner to the bullet, in degrees
};

// Ends when each bullet of the ring has hit something, or when the target has stayed inside the ring for 3 s. No bullet
// hits it there.
struct RingJugglerChaseInRing : WaitForTargetAndWalkThere {  // old name: AIBehavior_move11000901
  explicit RingJugglerChaseInRing(::Entity& entity) : WaitForTargetAndWalkThere(entity, distanceToTarget) {}
  void Initialize() override {
    WaitForTargetAndWalkThere::Initialize();
    EquipWeapon(ringJugglerBullet);
    secondsBesideTarget = 0;
    ring.clear();
    for (int angle = 0; angle < 360; angle += 45) ring.push_back(DisposeAtEnd(Shoot(Ahead(ringRadius), angle)));
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (std::ranges::all_of(ring, [](const auto& bullet) { return IsDeadOrRemoved(bullet.Get()); })) return SUCCESS;
    WaitForTargetAndWalkThere::FrameTick(deltaTime);  // also when it has arrived, since the target may run away
    const ::Entity* const target = Target();
    const bool isBesideTarget = target && Entity->Position().DistanceTo(target->Position()) <= distanceToTarget;
    secondsBesideTarget = isBesideTarget ? secondsBesideTarget + deltaTime : FP(0);
    constexpr FP enoughForAllBullets = 3;  // s. The ring turns once in 2.4 s
    return secondsBesideTarget < enoughForAllBullets ? RUNNING : SUCCESS;
  }
  static constexpr FP distanceToTarget = 3;
  FP secondsBesideTarget;
  std::vector<Ref<BulletBaseEntity>> ring;
};

struct RingJugglerTree : MonsterTree {  // old name: AIBehaviorTree_110009
  BehaviorNode Build() override {
    return Selector(
        {JumpOutIfSplitOff(),
         Attack({ShowAttackForASecond(), Leaf<RingJugglerChaseInRing>(), PauseMs(1000), Wander(3), PauseMs(500)}),
         Patrol()});
  }
};

// --- Breather: comes near, marks a strip on the floor, and breathes along it twice

constexpr int breatherFirstBreath = 11001001, breatherSecondBreath = 11001002;

// The first breath goes with the monster. This one stays where it was made.
class BreatherSecondBreath : public BreathStream {  // old name: Bullet11001002
 public:
  FP offset() const override { return 4; }  // m ahead of the monster
  bool isFollowOwner() const override { return false; }
  void CallAwake() override {
    BreathStream::CallAwake();
    FollowOwner();  // once, so that it begins in front of the monster
  }
};

struct BreatherTree : MonsterTree {  // old name: AIBehaviorTree_110010
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({Approach(7), TurnToTarget(), Callback([this] { PlayBreathClip(); }),
                             MarkStrip({.seconds = 1, .length = 7.1_fp, .width = 4.4_fp, .ahead = 1}),
                             ShootOnce({.weapon = breatherFirstBreath}), PauseMs(1800),
                             ShootOnce({.weapon = breatherSecondBreath}), PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
  void PlayBreathClip() {
    AniMachine().SetAniSpeed("Skill01", 1.5_fp);
    AniMachine().ChangeState("Skill01");
  }
};

// --- Sprayer: fires three shots at once, each up to 20 degrees aside

constexpr int sprayerShot = 11001101;

struct SprayerFireThreeShots : MonsterRoutine {  // old name: AIBehavior_move110011
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector muzzle{0, 0.25_fp, 0.5_fp};
    EquipWeapon(sprayerShot);
    co_await TurnToTarget();
    for (int shot = 0; shot < 3; ++shot) Shoot(muzzle, RandomMgr::Get().Range(-20_fp, 20_fp));
  }
};

struct SprayerTree : MonsterTree {  // old name: AIBehaviorTree_110011
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({Leaf<SprayerFireThreeShots>(), PauseMs(1000), Wander(2), PauseMs(1000)}), Patrol()});
  }
};

// --- Puncher: walks up, winds up and strikes

constexpr int puncherBlow = 11001201;

struct PuncherTree : MonsterTree {  // old name: AIBehaviorTree_110012
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike(
             {.weapon = puncherBlow, .windUpSeconds = 0.5_fp, .clipsPerSecond = 1.5_fp, .flashAhead = 0.5_fp}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

// --- Popper: strikes like the Puncher, but faster. It explodes when it is killed

constexpr int popperBlow = 11001301, popperExplosion = 11001302;

class PopperExplosion : public InstantExplosion {      // old name: Bullet11001302
  bool playDeadEff() const override { return false; }  // the monster's tree shows a flash instead
};

struct PopperTree : MonsterTree {  // old name: AIBehaviorTree_110013
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike({.weapon = popperBlow, .windUpSeconds = 0.3_fp, .clipsPerSecond = 2, .flashAhead = 1}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {  // when it is killed
    if (auto* const weapon = EquipWeaponNow(popperExplosion)) weapon->CreateBulletOne();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_110013");
  }
};

// --- Waver: comes near, and fires three fans of three shots

constexpr int waverShot = 11001401;

struct WaverFireFan : MonsterRoutine {  // old name: AIBehavior_move110014
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector muzzle{-0.2_fp, 0, 0.6_fp};
    EquipWeapon(waverShot);
    PlayAttackAnimation({.windUpSpeed = 1.5_fp, .endSpeed = 2.6_fp});
    co_await For(0.5_fp);
    for (const int angle : {-10, 0, 10}) Shoot(muzzle, angle);
  }
};

struct WaverTree : MonsterTree {  // old name: AIBehaviorTree_110014
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(8), TurnAndFireFan(), PauseMs(500), TurnAndFireFan(), PauseMs(500),
                           TurnAndFireFan(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode TurnAndFireFan() { return Sequence({TurnToTarget(), Leaf<WaverFireFan>()}); }
};

// --- Lunging chaser: comes near, runs at its target, and strikes

constexpr int lungingChaserBlow = 11001501;

class LungingChaserBlow : public BoxShapedBullet {  // old name: Bullet11001501
 public:
  void CallAwake() override {
    BoxShapedBullet::CallAwake();
    liveTime = 0.2_fp;  // s, whatever its row says
  }

 protected:
  TSVector BodySize() const override { return {3, 1, 1.5_fp}; }
};

struct LungingChaserRunAndStrike : MonsterRoutine {  // old name: AIBehavior_move110015
  explicit LungingChaserRunAndStrike(::Entity& entity)
      : MonsterRoutine(entity), trail(entity, "Prefab/Monster/Bullet/Monster_110015") {}
  Routine Run() override {
    const Weak<::Entity> target(Entity->AttackTarget());
    const FP start = Now();
    StartWalkWithoutClip();
    SetSpeedFactor(1.5_fp);
    EquipWeapon(lungingChaserBlow);
    AniMachine().PlayAni({.aniClipName = "Skill02", .canAbort = true});
    ShowTrail();
    AtEnd("dash", [this] { trail.Hide(); });
    for (;; co_await NextFrame()) {
      if (IsDeadOrRemoved(target.Get())) co_return;
      const TSVector toTarget = target->Position() - Entity->Position();
      if (toTarget.Length() > 1.5_fp) {
        StartWalkWithoutClip();  // again, if it has stopped
        SetHeading(toTarget.Normalized());
        Walk();
        ShowTrail();
      } else {
        StopWalk();
      }
      if (IsExpire(start, 0.9_fp)) break;
    }
    Shoot(Ahead(1));
  }
  void ShowTrail() { trail.Show(Entity->Position(), Entity->transform->GetRotation()); }
  ReusableEffect trail;
};

struct LungingChaserTree : MonsterTree {  // old name: AIBehaviorTree_110015
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(6), TurnToTarget(), Leaf<LungingChaserRunAndStrike>(), PauseMs(1000), Wander(2)});
  }
};

// --- Thruster: comes near, marks a strip on the floor, and thrusts along it

constexpr int thrusterThrust = 11001601;

class ThrusterThrust : public BoxShapedBullet {  // old name: Bullet11001601
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 5}; }
};

struct ThrusterThrustAhead : MonsterRoutine {  // old name: AIBehavior_move110016
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(thrusterThrust);
    AniMachine().PlayAni({.aniClipName = "Attack1", .canAbort = true});
    co_await For(0.4_fp);
    Shoot(Ahead(2.75_fp));
  }
};

struct ThrusterTree : MonsterTree {  // old name: AIBehaviorTree_110016
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(5), TurnToTarget(),
         MarkStrip({.seconds = 0.25_fp, .length = 5, .width = 2.5_fp, .ahead = 0.25_fp, .grows = true}),
         Leaf<ThrusterThrustAhead>(), PauseMs(1000), Wander(2)});
  }
};

}  // namespace

void RegisterBeasts110001(const CreatureClasses& all) {
  all.trees.Add<StrollerTree>(11001);
  all.trees.Add<IdlerTree>(11002);
  all.trees.Add<BumperTree>(110001);
  all.trees.Add<HurlerTree>(110002);
  all.trees.Add<JabberTree>(110003);
  all.trees.Add<HitterTree>(110004);
  all.trees.Add<StumpTree>(110005);
  all.trees.Add<SlasherTree>(110006);
  all.trees.Add<DrifterTree>(110007);
  all.trees.Add<TrapperTree>(110008);
  all.trees.Add<RingJugglerTree>(110009);
  all.trees.Add<BreatherTree>(110010);
  all.trees.Add<SprayerTree>(110011);
  all.trees.Add<PuncherTree>(110012);
  all.trees.Add<PopperTree>(110013);
  all.trees.Add<WaverTree>(110014);
  all.trees.Add<LungingChaserTree>(110015);
  all.trees.Add<ThrusterTree>(110016);

  all.bullets.Add<BumperBlow>(bumperBlow);
  all.bullets.Add<StrikingBomb>(hurlerBomb);
  all.bullets.Add<RidingBlade>(slasherBlade);
  all.bullets.Add<SlasherSwing>(slasherSwing);
  all.bullets.Add<DriftingBullet>(drifterShot);
  all.bullets.Add<DriftingBullet>(11001801);  // of the Sweller
  all.bullets.Add<TouchIntervalBullet>(trapperTrap);
  all.bullets.Add<RingJugglerCirclingBullet>(ringJugglerBullet);
  all.bullets.Add<BreathStream>(breatherFirstBreath);
  all.bullets.Add<BreatherSecondBreath>(breatherSecondBreath);
  all.bullets.Add<RidingBlade>(puncherBlow);
  all.bullets.Add<RidingBlade>(popperBlow);
  all.bullets.Add<PopperExplosion>(popperExplosion);
  all.bullets.Add<LungingChaserBlow>(lungingChaserBlow);
  all.bullets.Add<ThrusterThrust>(thrusterThrust);
}
