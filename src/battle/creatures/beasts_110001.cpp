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

// in the game: Bullet11000101
class BumperBlow : public BoxShapedBullet {  // a blow, 1 m wide
  TSVector BodySize() const override { return {1, 2, 1}; }
};

// in the game: Bullet11000602
class SlasherSwing : public RidingBlade {  // a long and narrow blade
  TSVector BodySize() const override { return {0.5_fp, 0.4_fp, 3}; }
};

// A bullet that flies straight on for 0.5 to 1 s, and then drifts off slowly in a random direction.
class DriftingBullet : public BulletBaseEntity {  // in the game: Bullet11000701
 public:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    slowDownTime = mWorldMgr->CurTime() + RandomMgr::Get().Range(0.5_fp, 1_fp);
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
  FP slowDownTime;  // s, of the world
  bool isDecelerated = false;
};

// in the game: Bullet11000901
class RingJugglerCirclingBullet : public BulletBaseEntity {  // circles around its owner until it hits somebody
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
    constexpr FP radius = 3, degreesPerFrame = 10;
    curAngle = (curAngle + degreesPerFrame) % 360;
    SetPosition(EntityOwn->Position() + TSVector{Sin(curAngle), 0, Cos(curAngle)} * radius);
  }

 private:
  FP curAngle;  // heading from its owner to the bullet, in degrees
};

// in the game: Bullet11001002
class BreatherSecondBreath
    : public BreathStream {  // the second breath of 110010. It stays where the monster breathed it
 public:
  FP offset() const override { return 4; }
  bool isFollowOwner() const override { return false; }
  void CallAwake() override {
    BreathStream::CallAwake();
    FollowOwner();  // once, so that it begins in front of the monster
  }
};

// in the game: Bullet11001302
class PopperExplosion : public InstantExplosion {      // the explosion where 110013 is killed
  bool playDeadEff() const override { return false; }  // the monster's tree shows a flash instead
};

// in the game: Bullet11001501
class LungingChaserBlow : public BoxShapedBullet {  // a blow of 0.2 s, whatever its row says
 public:
  void CallAwake() override {
    BoxShapedBullet::CallAwake();
    liveTime = 0.2_fp;  // s
  }

 protected:
  TSVector BodySize() const override { return {3, 1, 1.5_fp}; }
};

// in the game: Bullet11001601
class ThrusterThrust : public BoxShapedBullet {  // a thrust
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 5}; }
};

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move110001
struct BumperStrike : ActAndWait {  // strikes a blow, and rests for a second
  explicit BumperStrike(::Entity& entity) : ActAndWait(entity, 1) {}
  void Initialize() override {
    constexpr int blowWeapon = 11000101;
    ActAndWait::Initialize();
    AniMachine().ForceState("Skill");
    EquipWeapon(blowWeapon);
    Shoot(Ahead(1.5_fp));
  }
};

// in the game: AIBehavior_move110006_Dash
struct SlasherDashBehindBlade : RushAhead {  // dashes with a blade ahead, until it is beside its target
  explicit SlasherDashBehindBlade(::Entity& entity) : RushAhead(entity, speedPercent) {}
  void Initialize() override {
    constexpr int bladeWeapon = 11000601;
    RushAhead::Initialize();
    attackTarget = Entity->AttackTarget();
    EquipWeapon(bladeWeapon);
    DisposeAtEnd(Shoot());
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (IsDeadOrRemoved(attackTarget.Get()) || attackTarget->Position().DistanceTo(Entity->Position()) < 1.2_fp)
      return SUCCESS;
    return RushAhead::FrameTick(deltaTime);
  }
  FP rushDuration() const override { return 0.5_fp; }
  static constexpr int speedPercent = 300;
  Weak<::Entity> attackTarget;
};

// in the game: AIBehavior_move110006_MeleeAtk
struct SlasherSwingTwice : MonsterRoutine {  // swings its blade twice
  explicit SlasherSwingTwice(::Entity& entity)
      : MonsterRoutine(entity), attackEff(entity, "Prefab/Monster/Bullet/Monster_110006") {}
  Routine Run() override {
    constexpr int swingWeapon = 11000602;
    constexpr FP secondsApart = 0.7_fp;
    EquipWeapon(swingWeapon);
    Attack();
    const FP firstSwing = Now();
    co_await For(0.45_fp);
    for (; !IsExpire(firstSwing, secondsApart); co_await NextFrame()) TurnTo(Entity->AttackTarget());
    Attack();
    co_await NextFrame();
  }
  void Attack() {
    TurnTo(Entity->AttackTarget());
    Shoot(Ahead(3.5_fp));
    PlayAttackAnimation({.windUpSpeed = 5.5_fp, .endSpeed = 5.5_fp});
    LaterIfAlive(0.25_fp, [this] {
      const CustomTSTransform& at = *Entity->transform;
      attackEff.ShowForMs(300, at.Position() + at.Forward() * 0.05_fp, at.GetRotation());
    });
  }
  ReusableEffect attackEff;
};

// A burst of ten shots. Each goes up to 30 degrees to the monster's left, except for the smallest angles, which go to
// the right.
struct DrifterFireBurst : ShootSeveralTimes {  // in the game: AIBehavior_move110007
  explicit DrifterFireBurst(::Entity& entity)
      : ShootSeveralTimes(entity, {.shots = 10, .secondsApart = 0.15_fp, .weapon = 11000701}) {}
  void Initialize() override {
    ShootSeveralTimes::Initialize();
    PlayAttackAnimation();
  }
  void CreateBullet() override {
    constexpr TSVector muzzle{0, 0.8_fp, 0.4_fp};
    const FP angle = RandomMgr::Get().Range(1_fp, 30_fp);
    const bool goesRight = angle < 2;
    Shoot(muzzle, goesRight ? angle : -angle);
  }
};

// Lays a trap under its target, along the way that the hero runs. The trap hurts after 0.6 s.
struct TrapperLayTrap : MonsterPattern {  // in the game: AIBehavior_move11000801
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    constexpr int trapWeapon = 11000801;
    MonsterPattern::Initialize();
    PlayAttackAnimation();
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return;
    EquipWeapon(trapWeapon);
    const auto bullet = Shoot();
    if (!bullet) return;
    const FP angle = RunAngle(*target);
    bullet->EnableMoving(false);
    bullet->SetPosition(target->Position() + TSVector{0, 0.2_fp, 0});
    bullet->SetDir(angle);
    bullet->transform->SetRotation(Rotation::Euler(0, angle, 0));
    if (auto* const trap = dynamic_cast<OneTargetIntervalBullet*>(bullet.Get())) trap->enableTime = 0.6_fp;
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  // The heading of the player's stick, or the opposite one if the stick doesn't point toward +z: the trap lies along
  // the same line then. 0: the hero stands still.
  static FP RunAngle(const ::Entity& target) {
    const auto* const player = dynamic_cast<const Player*>(&target);
    const TSVector2 stick = player ? player->Input.inputDir : TSVector2{};
    if (stick == TSVector2{}) return 0;
    const FP angle = MathUtils::getAngle({stick.x, 0, stick.y});
    return stick.y > 0 ? angle : angle - 180;
  }
};

// Surrounds itself with a ring of eight circling bullets, and chases its target until all of them have hit something.
struct RingJugglerChaseInRing : WaitForTargetAndWalkThere {  // in the game: AIBehavior_move11000901
  explicit RingJugglerChaseInRing(::Entity& entity) : WaitForTargetAndWalkThere(entity, distanceToTarget) {}
  void Initialize() override {
    constexpr int circlingWeapon = 11000901;
    WaitForTargetAndWalkThere::Initialize();
    EquipWeapon(circlingWeapon);
    bullets.clear();
    constexpr int count = 8, degreesApart = 360 / count;
    for (int i = 0; i < count; ++i) bullets.push_back(DisposeAtEnd(Shoot(Ahead(3), degreesApart * i)));
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    if (std::ranges::all_of(bullets, [](const auto& bullet) { return IsDeadOrRemoved(bullet.Get()); })) return SUCCESS;
    WaitForTargetAndWalkThere::FrameTick(deltaTime);
    return RUNNING;
  }
  static constexpr FP distanceToTarget = 3;
  std::vector<Ref<BulletBaseEntity>> bullets;
};

// in the game: AIBehavior_move110011
struct SprayerFireThreeShots : TurnThenFire {  // three shots at once, each up to 20 degrees aside
  explicit SprayerFireThreeShots(::Entity& entity) : TurnThenFire(entity, sprayWeapon) {}
  void Fire() override {
    constexpr TSVector muzzle{0, 0.25_fp, 0.5_fp};
    for (int i = 0; i < 3; ++i) Shoot(muzzle, RandomMgr::Get().Range(-20_fp, 20_fp));
  }
  static constexpr int sprayWeapon = 11001101;
};

// in the game: AIBehavior_move110014
struct WaverFireFan : MonsterRoutine {  // winds up for half a second, and fires a fan of three shots
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int fanWeapon = 11001401;
    constexpr TSVector muzzle{-0.2_fp, 0, 0.6_fp};
    EquipWeapon(fanWeapon);
    PlayAttackAnimation({.windUpSpeed = 1.5_fp, .endSpeed = 2.6_fp});
    co_await For(0.5_fp);
    for (const int angle : {-10, 0, 10}) Shoot(muzzle, angle);
  }
};

// Runs at its target for 0.9 s, up to 1.5 m in front of it, and then strikes.
struct LungingChaserRunAndStrike : RunAfterTargetAndStrike {  // in the game: AIBehavior_move110015
  explicit LungingChaserRunAndStrike(::Entity& entity)
      : RunAfterTargetAndStrike(entity, speedFactor, seconds),
        dashEff(entity, "Prefab/Monster/Bullet/Monster_110015") {}
  void Initialize() override {
    constexpr int blowWeapon = 11001501;
    RunAfterTargetAndStrike::Initialize();
    EquipWeapon(blowWeapon);
    AniMachine().PlayAni({.aniClipName = "Skill02", .canAbort = true});
    ShowDash();
    AtEnd("dash", [this] { dashEff.Hide(); });
  }
  void Moving() override {
    RunAfterTargetAndStrike::Moving();
    ShowDash();
  }
  void ShowDash() { dashEff.Show(Entity->Position(), Entity->transform->GetRotation()); }
  void Attack() override { Shoot(Ahead(1)); }
  FP StopDistance() const override { return 1.5_fp; }
  static constexpr FP speedFactor = 1.5_fp, seconds = 0.9_fp;
  ReusableEffect dashEff;
};

// in the game: AIBehavior_move110016
struct ThrusterThrustAhead : MonsterRoutine {  // a thrust at the end of its clip
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int thrustWeapon = 11001601;
    EquipWeapon(thrustWeapon);
    AniMachine().PlayAni({.aniClipName = "Attack1", .canAbort = true});
    co_await For(0.4_fp);
    Shoot(Ahead(2.75_fp));
  }
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_110001
struct BumperTree : MonsterTree {  // walks up and strikes
  BehaviorNode Build() override {
    return Sequence({ConditionalSequence{{Alive()}, {Approach(2)}}, TurnToTarget(), Strike()});
  }
  BehaviorNode Strike() { return Leaf<BumperStrike>(); }
};

// Wanders for two seconds. Then it attacks AttacksPerCycle() times, if a hero is in its scout range. A monster that
// boss 150001 has split off begins with a jump out of the boss.
class SplitOffTree : public MonsterTree {
 protected:
  BehaviorNode Build() override {
    constexpr int jumpWeapon = 12000101;  // isn't fired: the jump has no strike
    return Sequence(
        {PauseMs(100),
         Selector({ConditionalSequence{{JustSplitOff()}, {EquipWeapon(jumpWeapon), JumpOut(), EquipRowWeapon()}},
                   Sequence(WanderAndAttack())})});
  }
  virtual int AttacksPerCycle() const = 0;
  virtual BehaviorNode OneAttack() { return Attack({TurnToTarget(), ShootAhead()}); }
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

// in the game: AIBehaviorTree_110002
struct HurlerTree : SplitOffTree {  // attacks once, with a fan of three shots
  BehaviorNode Build() override {
    constexpr int fanWeapon = 11000201;
    Entity->InitWeapon(fanWeapon);
    DontShootAtClipEnd();
    return SplitOffTree::Build();
  }
  int AttacksPerCycle() const override { return 1; }
  BehaviorNode OneAttack() override {
    return Attack({TurnToTarget(), PlayAttackClips(), PauseMs(300), Callback([this] { FireFan(); })});
  }
  void FireFan() {
    if (!Entity->Weapon) return;
    for (const int angle : {-20, 0, 20}) Entity->Weapon->BulletCreater().CreateBulletOneInternal({}, angle);
  }
};

// in the game: AIBehaviorTree_110003
struct JabberTree : SplitOffTree {  // attacks twice
  int AttacksPerCycle() const override { return 2; }
};

// in the game: AIBehaviorTree_110004
struct HitterTree : SplitOffTree {  // attacks three times
  int AttacksPerCycle() const override { return 3; }
};

// in the game: AIBehaviorTree_110005
struct StumpTree : MonsterTree {  // does nothing
  BehaviorNode Build() override { return PauseMs(100); }
};

// in the game: AIBehaviorTree_110006
struct SlasherTree : MonsterTree {  // dashes at its target, and swings twice
  BehaviorNode Build() override {
    return Selector({Attack({ConditionalSequence{{TargetPresent()}, {Approach(5), TurnToTarget()}}, PauseMs(300),
                             DashBehindBlade(), PauseMs(150), SwingTwice(), PauseMs(500), Wander(0.5_fp),
                             ChangeAniState("Idle"), PauseMs(1000, 2000)}),
                     Sequence({Wander(3), PauseMs(1000)})});
  }
  BehaviorNode DashBehindBlade() { return Leaf<SlasherDashBehindBlade>(); }
  BehaviorNode SwingTwice() { return Leaf<SlasherSwingTwice>(); }
};

// in the game: AIBehaviorTree_110007
struct DrifterTree : MonsterTree {  // fires bursts of bullets that drift about
  BehaviorNode Build() override { return AttackOrPatrol({FireBurst(), PauseMs(1000), Wander(3), PauseMs(500)}); }
  BehaviorNode FireBurst() { return Leaf<DrifterFireBurst>(); }
};

// in the game: AIBehaviorTree_110008
struct TrapperTree : MonsterTree {  // lays traps
  BehaviorNode Build() override {
    return AttackOrPatrol({TurnToTarget(), LayTrapUnderTarget(), PauseMs(1000), Wander(3), PauseMs(300)});
  }
  BehaviorNode LayTrapUnderTarget() { return Leaf<TrapperLayTrap>(); }
};

// in the game: AIBehaviorTree_110009
struct RingJugglerTree : MonsterTree {  // surrounds itself with bullets, and chases its target
  BehaviorNode Build() override {
    return Selector({JumpOutIfSplitOff(),
                     Attack({ShowAttackForASecond(), ChaseAmidRingOfBullets(), PauseMs(1000), Wander(3), PauseMs(500)}),
                     Patrol()});
  }
  BehaviorNode ChaseAmidRingOfBullets() { return Leaf<RingJugglerChaseInRing>(); }
};

// in the game: AIBehaviorTree_110010
struct BreatherTree : MonsterTree {  // comes near, marks a strip on the floor, and breathes along it twice
  BehaviorNode Build() override {
    constexpr int firstBreathWeapon = 11001001, secondBreathWeapon = 11001002;
    return Selector({JumpOutIfSplitOff(),
                     Attack({Approach(7), TurnToTarget(), Callback([this] { PlayBreathClip(); }),
                             MarkStrip({.seconds = 1, .length = 7.1_fp, .width = 4.4_fp, .ahead = 1}),
                             ShootOnce({.weapon = firstBreathWeapon}), PauseMs(1800),
                             ShootOnce({.weapon = secondBreathWeapon}), PauseMs(1000), Wander(3), PauseMs(1000)}),
                     Patrol()});
  }
  void PlayBreathClip() {
    AniFSMMachine_entity& machine = AniMachine();
    machine.SetAniSpeed("Skill01", 1.5_fp);
    machine.ChangeState("Skill01");
  }
};

// in the game: AIBehaviorTree_110011
struct SprayerTree : MonsterTree {  // fires three shots at once, each up to 20 degrees aside
  BehaviorNode Build() override {
    return Selector(
        {JumpOutIfSplitOff(), Attack({SprayThreeShots(), PauseMs(1000), Wander(2), PauseMs(1000)}), Patrol()});
  }
  BehaviorNode SprayThreeShots() { return Leaf<SprayerFireThreeShots>(); }
};

// in the game: AIBehaviorTree_110012
struct PuncherTree : MonsterTree {  // walks up, winds up and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike({.weapon = 11001201, .windUpSeconds = 0.5_fp, .clipsPerSecond = 1.5_fp, .flashAhead = 0.5_fp}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
};

// in the game: AIBehaviorTree_110013
struct PopperTree : MonsterTree {  // strikes like 110012, but faster. It explodes when it is killed
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(1.8_fp), TurnToTarget(),
         WindUpAndStrike({.weapon = 11001301, .windUpSeconds = 0.3_fp, .clipsPerSecond = 2, .flashAhead = 1}),
         PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    constexpr int explosionWeapon = 11001302;
    if (auto* const weapon = EquipWeaponNow(explosionWeapon)) weapon->CreateBulletOne();
    LeaveEffectForMs(1000, "Prefab/Monster/Bullet/Monster_110013");
  }
};

// in the game: AIBehaviorTree_110014
struct WaverTree : MonsterTree {  // comes near, and fires three fans of three shots
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(8), TurnToTarget(), FireFan(), PauseMs(500), TurnToTarget(), FireFan(),
                           PauseMs(500), TurnToTarget(), FireFan(), PauseMs(1000), Wander(3), PauseMs(1000)});
  }
  BehaviorNode FireFan() { return Leaf<WaverFireFan>(); }
};

// in the game: AIBehaviorTree_110015
struct LungingChaserTree : MonsterTree {  // comes near, runs at its target, and strikes
  BehaviorNode Build() override {
    return AttackOrPatrol({Approach(6), TurnToTarget(), RunAtTargetAndStrike(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode RunAtTargetAndStrike() { return Leaf<LungingChaserRunAndStrike>(); }
};

// in the game: AIBehaviorTree_110016
struct ThrusterTree : MonsterTree {  // comes near, marks a strip on the floor, and thrusts along it
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(5), TurnToTarget(),
         MarkStrip({.seconds = 0.25_fp, .length = 5, .width = 2.5_fp, .ahead = 0.25_fp, .grows = true}), Thrust(),
         PauseMs(1000), Wander(2)});
  }
  BehaviorNode Thrust() { return Leaf<ThrusterThrustAhead>(); }
};

// in the game: AIBehaviorTree_11001
struct StrollerTree : MonsterTree {  // wanders, or shoots at its target, which is twice as likely
  BehaviorNode Build() override {
    return RandomOf({{20, WanderStraightMs(1000, 3000)},
                     {40, ConditionalSequence{{TargetPresent()}, {Shoot(), PauseMs(600, 2000)}}}});
  }
};

// in the game: AIBehaviorTree_11002
struct IdlerTree : MonsterTree {  // wanders or rests, and never attacks
  BehaviorNode Build() override {
    return RandomOf(
        {{20, WanderStraightMs(1000, 3000)}, {40, Sequence({PauseMs(500, 1000), PauseSecondsWithDraw(1)})}});
  }
};

}  // namespace

void RegisterBeasts110001(const CreatureClasses& all) {
  all.bullets.Add<BumperBlow>(11000101);
  all.bullets.Add<StrikingBomb>(11000201);
  all.bullets.Add<RidingBlade>(11000601);
  all.bullets.Add<SlasherSwing>(11000602);
  all.bullets.Add<DriftingBullet>(11000701);
  all.bullets.Add<OneTargetIntervalBullet>(11000801);
  all.bullets.Add<RingJugglerCirclingBullet>(11000901);
  all.bullets.Add<BreathStream>(11001001);
  all.bullets.Add<BreatherSecondBreath>(11001002);
  all.bullets.Add<RidingBlade>(11001201);
  all.bullets.Add<RidingBlade>(11001301);
  all.bullets.Add<PopperExplosion>(11001302);
  all.bullets.Add<LungingChaserBlow>(11001501);
  all.bullets.Add<ThrusterThrust>(11001601);
  all.bullets.Add<DriftingBullet>(11001801);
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
  all.trees.Add<StrollerTree>(11001);
  all.trees.Add<IdlerTree>(11002);
}
