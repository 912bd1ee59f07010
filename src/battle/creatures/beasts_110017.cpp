// Monsters 110017 to 110031. The behaviour trees at the end tell what each of them does.
#include <map>
#include <memory>
#include <vector>

#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/patterns/warnings.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/lobbed_bullet.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/walking_wall.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

// in the game: Bullet11001901
class StomperShock : public BulletBaseEntity {  // the shock when 110019 lands. The monster's scale is its radius
  void OnBindPhysics(int id) override {
    const TSVector scale = EntityOwn ? EntityOwn->transform->Scale() : TSVector::one;
    const FP height = scale.y, radius = scale.x;
    OnCreatePhxCapsule(id, height, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// in the game: Bullet11002002
class LobberPuddle : public DamageZone {  // the puddle of 110020. Shields stop it
 public:
  LobberPuddle() { PassesShields = false; }
};

// in the game: Bullet11002301
class BeamSpinnerBeam : public LaserBeam {  // a beam that turns around its owner like a hand of a clock
 public:
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
  void FrameTick() override {
    constexpr FP degreesPerFrame = 3;
    transform->Rotate({0, degreesPerFrame, 0});
    LaserBeam::FrameTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) OnOver();
  }
};

// in the game: Bullet11002401
class ChopperBlow : public BoxShapedBullet {  // the blow of 110024, 5 m deep
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 5}; }
};

// in the game: Bullet11002501
class BiterJaws : public BoxShapedBullet {  // a bite of 0.2 s. An event tells the monster which hero it has caught
 public:
  void CallStart() override {
    BoxShapedBullet::CallStart();
    liveTime = 0.2_fp;  // s
  }
  void TrigHurt(IAttackable& target, int extraHurt) override {
    BoxShapedBullet::TrigHurt(target, extraHurt);
    auto* const player = dynamic_cast<Player*>(&target);
    if (player && !IsDeadOrRemoved(EntityOwn.Get())) {
      EntityOwn->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(player)});
    }
  }

 protected:
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 1.9_fp}; }
  TSVector BodyCenter() const override { return TSVector::up; }
};

// in the game: Bullet11002801
class BeamerBeam : public LaserBeam {  // a low beam of two segments at most: it can be thrown back once
 public:
  int MaxSubBulletCnt() const override { return 2; }
  FP LaunchHeight() const override { return 0.5_fp; }
};

// in the game: Bullet11002901
class FloorBurnerUnusedBullet : public BulletBaseEntity {  // never fired: 110029 only drops hot spots. Touches nobody
  void OnBindPhysics(int) override {}
};

// A hot spot that 110029 drops, 2 m wide. It hurts each hero who stands in it every two seconds, for the first time two
// seconds after it was made.
class FloorBurnerHotSpot : public BulletBaseEntity {  // in the game: Bullet11002902
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    startTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP halfWidth = 1, secondsApart = 2;
    constexpr int immunityBuff = 9536;
    for (Player* const player : mWorldMgr->GetPlayers()) {
      FP& hurtTime = hurtTimes.try_emplace(player->ID, startTime).first->second;
      const bool isDue = mWorldMgr->CurTime() > hurtTime + secondsApart;
      if (IsDeadOrRemoved(player) || !isDue || player->HasBuff(immunityBuff)) continue;
      const TSVector toHero = player->Position() - Position();
      if (Abs(toHero.x) >= halfWidth || Abs(toHero.z) >= halfWidth) continue;
      TrigHurt(*player);
      hurtTime = mWorldMgr->CurTime();
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  FP startTime;                 // s, of the world
  std::map<int, FP> hurtTimes;  // by a hero's ID: when he was last hurt. At first startTime
};

// in the game: Bullet11003001
class StrikeCallerPillar : public BulletBaseEntity {  // a strike of 110030: a pillar, 9 m high
  void OnBindPhysics(int id) override {
    constexpr FP height = 9;
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, height, AoeRadius());
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// in the game: Bullet11003101
class WhelpBlow : public BoxShapedBullet {  // a strike of 110031. It hurts 0.75 s after it appears
  TSVector BodySize() const override { return {2, 1, 8.75_fp}; }
  void OnBindPhysics(int id) override {
    constexpr FP delay = 0.75_fp;
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), id](FP) {
          if (!self->IsRemoved()) self->BoxShapedBullet::OnBindPhysics(id);
        },
        delay);
  }
};

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move110017
struct LoaderFireThreeShots : FireVolley {  // three shots side by side that fan out
  explicit LoaderFireThreeShots(::Entity& entity) : FireVolley(entity, {.bullets = 3, .weapon = 11001701}) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const int side = index - 1;  // -1: left, 0: middle, 1: right
    return {.offset = {side, 0, 1}, .angle = 10 * side};
  }
};

void ShowSizedFor1500Ms(ReusableEffect& mark, TSVector position, FP size) {  // size: times the effect's own
  mark.ShowForMs(1500, position);
  if (PureEffectEntity* const effect = mark.Effect()) effect->SetScale(TSVector::one * size);
}

// Grows as it loses HP, by half its first size with each quarter. It fires bursts at the nearest hero, nearly all of
// whose bullets fly to the monster's left. It never ends by itself.
struct SwellerGrowAndFire : MonsterRoutine {  // in the game: AIBehavior_move110018
  SwellerGrowAndFire(::Entity& entity, FP attackRange)
      : MonsterRoutine(entity), m_AttackRange(attackRange), growthEff(entity, growthEffect) {}
  Routine Run() override {
    constexpr int driftingWeapon = 11001801;
    EquipWeapon(driftingWeapon);
    m_EntitySize = 1;
    for (FP restEnd = 0;; co_await NextFrame()) {
      if (AniMachine().CurStateName() != "Idle") AniMachine().ChangeState("Idle");
      const Player* const hero = TargetNearestHero();
      if (!hero || ActingTime() < restEnd) continue;
      TurnTo(hero);
      co_await NextFrame();
      while (!HasTurned()) co_await NextFrame();
      PlayAttackAnimation();
      for (int bullet = 0; bullet < 10; ++bullet) {
        if (bullet > 0) co_await ForActingTime(0.15_fp);
        while (!HasTurned()) co_await NextFrame();
        ShootAside();
      }
      restEnd = ActingTime() + 3.5_fp;
    }
  }
  Player* TargetNearestHero() {  // null: none is in range. Then the old target stays
    Player* const nearest = worldMgr->FindTarget(*Entity, m_AttackRange);
    if (nearest) Entity->SetAttackTarget(nearest);
    return nearest;
  }
  void ShootAside() {  // to the left, except for the smallest angles
    constexpr TSVector muzzle{0, 0.8_fp, 0.4_fp};
    const FP angle = RandomMgr::Get().Range(0_fp, 22.5_fp);
    const bool goesRight = angle < 2;
    Shoot(muzzle, goesRight ? angle : -angle);
  }
  void EachFrame() override {  // grows
    const int64_t quarter = Entity->HPMaxValue() / 4, lostHP = Entity->HPMaxValue() - Entity->HPValue();
    if (quarter < 1 || lostHP < 1) return;
    const FP size = 1 + FP(int((lostHP - 1) / quarter)) / 2;
    if (size <= m_EntitySize) return;  // healing doesn't make it smaller
    m_EntitySize = size;
    SetSize(size);
    ShowSizedFor1500Ms(growthEff, Entity->Position(), size);
  }
  const FP m_AttackRange;  // in which it looks for heroes
  FP m_EntitySize = 1;     // times its first size
  ReusableEffect growthEff;
};

// Leaps, and grows at each landing, up to three times its size.
struct StomperLeapAndGrow : LeapAndStrike {  // in the game: AIBehavior_move11001901
  explicit StomperLeapAndGrow(::Entity& entity)
      : LeapAndStrike(entity, findRange, longestLeap), growthEff(entity, growthEffect), shockEff(entity, shockEffect) {}
  void Initialize() override {
    hasWarned = false;
    LeapAndStrike::Initialize();
    PlayAttackAnimation();
  }
  void ShowWarning() override {
    hasWarned = true;
    LeapAndStrike::ShowWarning();
    if (PureEffectEntity* const mark = mWarning.Effect()) mark->SetScale(TSVector::one * (m_EntitySize / 3));
  }
  void OnEndIfAlive() override {
    constexpr int shockWeapon = 11001901;
    if (hasWarned) m_EntitySize = Min(m_EntitySize + 0.5_fp, 3);
    const TSVector position = Entity->Position();
    EquipWeapon(shockWeapon);
    ShootFrom(position, Entity->transform->GetRotation());
    Grow();
    ShowSizedFor1500Ms(growthEff, position, m_EntitySize / 2);
    ShowSizedFor1500Ms(shockEff, position, m_EntitySize / 2);
  }
  void Grow() {  // for good: unlike SetSize, this isn't taken back at the run's end
    if (auto* const box = Entity->Body()->GetComponent<CustomTSBoxCollider>()) {
      if (firstSize == TSVector::zero) firstSize = box->Size();
      box->SetSize(firstSize * m_EntitySize);
    }
    X2MBridge::Post(LMEvent_ForceToUpdateViewTransform{.View = Entity->BaseEntView,
                                                       .position = Entity->Position(),
                                                       .rotation = Entity->transform->GetRotation(),
                                                       .localScale = TSVector::one * m_EntitySize});
  }
  static constexpr FP findRange = 99, longestLeap = 7;
  static constexpr int shockEffect = 4000343;
  FP m_EntitySize = 1;     // times its first size
  TSVector firstSize;      // of its body. Zero: it hasn't grown yet
  bool hasWarned = false;  // it has shown where it will land. An interrupted leap only lets it grow after that
  ReusableEffect growthEff, shockEff;
};

// in the game: AIBehavior_move110023
struct BeamSpinnerFireFourBeams : MonsterPattern {  // fires four beams that turn around it
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    for (const int angle : {30, 120, 210, 300}) {
      const auto bullet = Shoot();
      if (auto* const beam = dynamic_cast<LaserBeam*>(bullet.Get())) beam->offsetAngle = angle;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

struct Blow {
  int weapon;
  FP windUpSeconds;
  FP reach;           // m from the monster to the blow's middle
  FP clipsPerSecond;  // speed of the attack's clip
};
// in the game: AIBehavior_move110024
struct ChopperStrike : ActAndWait {  // winds up and strikes. If it is interrupted, it strikes at once
  explicit ChopperStrike(::Entity& entity, const Blow& blow = {.weapon = 11002401,
                                                               .windUpSeconds = 0.75_fp,
                                                               .reach = 1.1_fp,
                                                               .clipsPerSecond = 1.25_fp})
      : ActAndWait(entity, blow.windUpSeconds), blow(blow) {}
  void Initialize() override {
    ActAndWait::Initialize();
    PlayAttackAnimation({.windUpSpeed = blow.clipsPerSecond, .endSpeed = blow.clipsPerSecond});
  }
  void OnEndIfAlive() override {
    EquipWeapon(blow.weapon);
    Shoot(Ahead(blow.reach));
  }
  const Blow blow;
};

// in the game: AIBehavior_move110025
struct BiterBite : ChopperStrike {  // bites: the same, and it keeps facing its target
  explicit BiterBite(::Entity& entity)
      : ChopperStrike(entity,
                      {.weapon = 11002501, .windUpSeconds = 0.25_fp, .reach = 0.25_fp, .clipsPerSecond = 1.5_fp}) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    TurnTo(Entity->AttackTarget());
    return ChopperStrike::FrameTick(deltaTime);
  }
};

// in the game: ClingToHero
struct BiterClingToHero : MonsterRoutine {  // hangs on to the hero whom it has bitten, for five seconds
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    MakeHardToHit();
    LeaveGround();
    AtEnd("bite", [this] { target = nullptr; });
    const FP angle = target ? MathUtils::getAngle(Entity->Position() - target->Position()) : FP(0);
    constexpr FP distance = 1.2_fp, seconds = 5;
    const TSVector fromHero{Sin(angle) * distance, 0.25_fp, Cos(angle) * distance};
    for (const FP start = Now(); !IsDeadOrRemoved(target.Get()) && !IsExpire(start, seconds); co_await NextFrame()) {
      Entity->SetPosition(target->Position() + fromHero);
      TurnTo(target.Get());
    }
  }
  void Catch(Player& hero) {
    target = &hero;
    caughtTick = worldMgr->CurTick;
  }
  // True in the frame of the bite and the next one. If the monster is stunned or lured just then, the hero gets away.
  bool HasCaught() const { return !IsDeadOrRemoved(target.Get()) && worldMgr->CurTick <= caughtTick + 1; }

  Weak<Player> target;
  int caughtTick = 0;  // the logic frame of the bite
};

// A wide fan of eight bullets that start together, from 90 degrees to the left to 67.5 degrees to the right.
struct RingerFireWideFan : FireVolley {  // in the game: AIBehavior_move110026
  explicit RingerFireWideFan(::Entity& entity) : FireVolley(entity, {.bullets = 8, .weapon = 11002601}) {}
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {.offset = {0, 0.5_fp, 1}, .angle = 22.5_fp * (index - 4)};
  }
};

// in the game: AIBehavior_move110027
struct SpouterShootTwice : MonsterRoutine {  // shoots twice, and keeps facing its target
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int weapon = 11002701;
    attackTarget = Entity->AttackTarget();
    EquipWeapon(weapon);
    if (!CanContinue()) co_return;
    const auto follow = [this] { TurnTo(attackTarget.Get()); };
    Shoot(Ahead(0.5_fp));
    co_await For(0.15_fp, follow);
    Shoot(Ahead(0.5_fp));
    co_await For(0, follow);
  }
  bool CanContinue() override { return !IsDeadOrRemoved(attackTarget.Get()); }
  Weak<::Entity> attackTarget;
};

// Wanders, and leaves a hot spot on its way every half second. It stops when it bumps into a hero or a wall.
struct FloorBurnerWander : WanderAboutRoom {  // in the game: AIBehavior_move110029
  using WanderAboutRoom::WanderAboutRoom;
  void Initialize() override {
    WanderAboutRoom::Initialize();
    DropHotSpot();
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    m_Timmer += deltaTime;
    if (m_Timmer >= 0.5_fp) DropHotSpot(Ahead(0.6_fp));
    return WanderAboutRoom::FrameTick(deltaTime);
  }
  void DropHotSpot(TSVector offset = {}) {
    constexpr int hotSpotWeapon = 11002902;
    m_Timmer = 0;
    EquipWeapon(hotSpotWeapon);
    Shoot(offset);
  }
  void EventCollision(const std::string& eventString, int nType, const EventArgs& args) override {
    WanderAboutRoom::EventCollision(eventString, nType, args);  // walls
    const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
    if (other && other->Layer() == CLayerMgr::Player) isCollide = true;
  }
  FP m_Timmer;  // s since the last hot spot
};

// in the game: AIBehavior_move110030
struct StrikeCallerStrikeFivePlaces
    : MonsterRoutine {  // marks five places around its target, and strikes a second later
  explicit StrikeCallerStrikeFivePlaces(::Entity& entity)
      : MonsterRoutine(entity), m_WarningEffect(5, ReusableEffect(entity, strikeMarkEffect, AoeRange(strikeWeapon))) {}
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!target || !room) co_return;
    constexpr int cellsFromTarget = 4;  // at most
    std::vector<TSVector> places;
    for (ReusableEffect& mark : m_WarningEffect)
      mark.Show(places.emplace_back(room->RandomItemSides(*target, 0, cellsFromTarget)));
    AtEnd("warnings", [this] {
      for (ReusableEffect& mark : m_WarningEffect) mark.Hide();
    });
    TurnTo(target);
    AniMachine().ChangeState("Skill01");
    co_await ForActingTime(1);
    for (const TSVector place : places) ShootFrom(place, Entity->transform->GetRotation());
  }
  static constexpr int strikeWeapon = 11003001;  // that of its row, which its tree equips
  std::vector<ReusableEffect> m_WarningEffect;
};

// in the game: AIBehavior_move11003101
struct WhelpMarkAndStrikeStrip : MarkStripAhead {  // marks a strip on the floor, and strikes along it
  using MarkStripAhead::MarkStripAhead;
  Routine Run() override {
    co_await ShowWarning();
    warningEff.Hide();
    AniMachine().ChangeState("Skill02");
    co_await NextFrame();
    const CustomTSTransform& at = *Entity->transform;
    ShootFrom(at.Position() + at.Forward() * 3, at.GetRotation());
  }
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// in the game: AIBehaviorTree_110017
struct LoaderTree : MonsterTree {  // charges up with its face to its target, and fires three shots at once
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), ShowCharge(), KeepFacingTarget(1.25_fp), FireThreeShots(),
                           PauseMs(1000), Wander(3), PauseMs(500)});
  }
  BehaviorNode ShowCharge() {
    constexpr int chargeEffect = 4000312;
    const auto charge = std::make_shared<ReusableEffect>(*Entity, chargeEffect);
    return Callback([=, this] { charge->ShowForMs(1250, Entity->Position()); });
  }
  BehaviorNode FireThreeShots() { return Leaf<LoaderFireThreeShots>(); }
};

// Stands there, and fires bursts of shots. The fewer HP it has, the larger it is, and so is its explosion when it is
// killed.
struct SwellerTree : MonsterTree {  // in the game: AIBehaviorTree_110018
  BehaviorNode Build() override {
    pattern = Leaf<SwellerGrowAndFire>(RowAttackRange());
    return pattern;
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    constexpr int explosionWeapon = 11001802;
    auto* const weapon = EquipWeaponNow(explosionWeapon);
    const FP size = pattern->m_EntitySize;
    if (const auto flash = WorldMgr::Get()->CreatePureEffect(growthEffect, Entity)) {
      flash->PlayOnce(Entity->Position(), 1500);  // ms
      flash->SetScale(TSVector::one * size);
    }
    if (!weapon) return;
    const auto explosion = weapon->CreateBulletOneToWorldTs(Entity->Position(), Entity->transform->GetRotation());
    if (!explosion) return;
    explosion->SetScale(size);
    auto* const box = explosion->Body() ? explosion->Body()->GetComponent<CustomTSBoxCollider>() : nullptr;
    if (box) box->SetSize(TSVector::one * size);
  }
  Ref<SwellerGrowAndFire> pattern;
};

// in the game: AIBehaviorTree_110019
struct StomperTree : MonsterTree {  // leaps at its target, and is larger after each leap
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Selector({Attack({Approach(5), LeapAndGrow(), PauseMs(1000)}), Wander(5)});
  }
  BehaviorNode LeapAndGrow() { return Leaf<StomperLeapAndGrow>(); }
};

// in the game: AIBehaviorTree_110020
struct LobberTree : MonsterTree {  // lobs a bullet that leaves a puddle
  BehaviorNode Build() override {
    constexpr int lobWeapon = 11002001;
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnAndShoot(lobWeapon), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
};

// in the game: AIBehaviorTree_110021
struct CurverTree : MonsterTree {  // fires six shots that curve to its target
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({FireSixShots(), PauseMs(500)}), Wander(2.3_fp), PauseMs(400)});
  }
  BehaviorNode FireSixShots() {
    constexpr int shots = 6;
    constexpr FP secondsApart = 0.5_fp;
    return Leaf<TurnBeforeEachShot>(shots, secondsApart);
  }
};

// in the game: AIBehaviorTree_110022
struct PusherTree : MonsterTree {  // dashes with a wall ahead, which pushes heroes along
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Approach(8), DashBehindWall(), PauseMs(500)}), Wander(1.2_fp), PauseMs(400)});
  }
  BehaviorNode DashBehindWall() {
    constexpr int speedPercent = 200;
    return Leaf<RushWithBulletAhead>(speedPercent);
  }
};

// in the game: AIBehaviorTree_110023
struct BeamSpinnerTree : MonsterTree {  // comes near, and stands for five seconds amid four turning beams
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence(
        {Attack({Approach(8), TurnToTarget(), FireFourBeams(), PauseMs(5000)}), Wander(2.5_fp), PauseMs(500)});
  }
  BehaviorNode FireFourBeams() { return Leaf<BeamSpinnerFireFourBeams>(); }
};

// in the game: AIBehaviorTree_110024
struct ChopperTree : MonsterTree {  // walks up and strikes
  BehaviorNode Build() override {
    return Sequence({ConditionalSequence{{Alive()}, {Approach(2.5_fp)}}, TurnToTarget(), Strike(), PauseMs(1200)});
  }
  BehaviorNode Strike() { return Leaf<ChopperStrike>(); }
};

// in the game: AIBehaviorTree_110025
struct BiterTree : MonsterTree {  // bites, and hangs on to the hero for up to five seconds
  BehaviorNode Build() override {
    clingToHero = Leaf<BiterClingToHero>();
    return Selector({ConditionalSequence{{[this] { return clingToHero->HasCaught(); }}, {clingToHero}},
                     Sequence({ConditionalSequence{{Alive()}, {Wander(2.5_fp), Approach(1.85_fp)}}, TurnToTarget(),
                               Bite(), PauseMs(1000)})});
  }
  BehaviorNode Bite() { return Leaf<BiterBite>(); }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = MonsterTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::FollowTarget, EventHandle(this, &BiterTree::OnEntityEvent_FollowTarget));
    return handles;
  }
  // The bite has caught a hero: args[0]. The tree begins anew, with clingToHero.
  void OnEntityEvent_FollowTarget(const std::string&, int, const EventArgs& args) {
    auto* const player = args.empty() ? nullptr : args[0].Entity<Player>();
    if (!player || InAbnormalState()) return;
    Abort();
    clingToHero->Catch(*player);
  }
  Ref<BiterClingToHero> clingToHero;
};

// in the game: AIBehaviorTree_110026
struct RingerTree : MonsterTree {  // fires three wide fans of eight bullets
  BehaviorNode Build() override {
    constexpr AttackClipSpeeds fast{.windUpSpeed = 1.3_fp, .endSpeed = 1.4_fp};
    DontShootAtClipEnd();
    return AttackOrPatrol(
        {Repeat(3, Sequence({TurnToTarget(), PlayAttackClips(fast), PauseMs(500), FireWideFan(), PauseMs(700)})),
         PauseMs(2000)});
  }
  BehaviorNode FireWideFan() { return Leaf<RingerFireWideFan>(); }
};

// in the game: AIBehaviorTree_110027
struct SpouterTree : MonsterTree {  // comes near, and fires two shots
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), TurnToTarget(), PlayClip("Attack1"), PauseMs(700), ShootTwice()});
  }
  BehaviorNode ShootTwice() { return Leaf<SpouterShootTwice>(); }
};

// in the game: AIBehaviorTree_110028
struct BeamerTree : MonsterTree {  // comes near, and fires a beam that a wall throws back
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), PlayClipOnce("AttackPrev"), KeepFacingTarget(0.4_fp), PauseMs(250),
                     ShootOnce({.weapon = 11002801, .ahead = 0.25_fp}), PauseMs(1000)});
  }
};

// in the game: AIBehaviorTree_110029
struct FloorBurnerTree : MonsterTree {  // wanders about, and the floor burns behind it
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return WanderAndBurnFloor(10);
  }
  BehaviorNode WanderAndBurnFloor(FP seconds) { return Leaf<FloorBurnerWander>(seconds); }
};

// in the game: AIBehaviorTree_110030
struct StrikeCallerTree : MonsterTree {  // stands there, and strikes five marked places around its target
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({MarkAndStrikeFivePlaces(), PauseMs(500)}), PauseMs(2500)});
  }
  BehaviorNode MarkAndStrikeFivePlaces() { return Leaf<StrikeCallerStrikeFivePlaces>(); }
};

// in the game: AIBehaviorTree_110031
struct WhelpTree : MonsterTree {  // stands there, marks a strip on the floor, and strikes along it
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    DontShootAtClipEnd();
    return Sequence(
        {Attack({TurnToTarget(),
                 MarkAndStrikeStrip({.seconds = 1, .length = 6.9_fp, .width = 4.4_fp, .ahead = 1, .grows = true}),
                 PauseMs(500)}),
         PauseMs(2500)});
  }
  BehaviorNode MarkAndStrikeStrip(StripMark mark) { return Leaf<WhelpMarkAndStrikeStrip>(mark); }
};

}  // namespace

void RegisterBeasts110017(const CreatureClasses& all) {
  all.bullets.Add<BulletBaseEntity>(11001701);
  all.bullets.Add<StomperShock>(11001901);
  all.bullets.Add<LobbedBullet>(11002001);
  all.bullets.Add<LobberPuddle>(11002002);
  all.bullets.Add<CurvingBullet>(11002101);
  all.bullets.Add<WalkingWall>(11002201);
  all.bullets.Add<BeamSpinnerBeam>(11002301);
  all.bullets.Add<ChopperBlow>(11002401);
  all.bullets.Add<BiterJaws>(11002501);
  all.bullets.Add<BeamerBeam>(11002801);
  all.bullets.Add<FloorBurnerUnusedBullet>(11002901);
  all.bullets.Add<FloorBurnerHotSpot>(11002902);
  all.bullets.Add<StrikeCallerPillar>(11003001);
  all.bullets.Add<WhelpBlow>(11003101);
  all.trees.Add<LoaderTree>(110017);
  all.trees.Add<SwellerTree>(110018);
  all.trees.Add<StomperTree>(110019);
  all.trees.Add<LobberTree>(110020);
  all.trees.Add<CurverTree>(110021);
  all.trees.Add<PusherTree>(110022);
  all.trees.Add<BeamSpinnerTree>(110023);
  all.trees.Add<ChopperTree>(110024);
  all.trees.Add<BiterTree>(110025);
  all.trees.Add<RingerTree>(110026);
  all.trees.Add<SpouterTree>(110027);
  all.trees.Add<BeamerTree>(110028);
  all.trees.Add<FloorBurnerTree>(110029);
  all.trees.Add<StrikeCallerTree>(110030);
  all.trees.Add<WhelpTree>(110031);
}
