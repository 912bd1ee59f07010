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

class Bullet11001901 : public BulletBaseEntity {  // the shock when 110019 lands. The monster's scale is its radius
  void OnBindPhysics(int id) override {
    const TSVector scale = EntityOwn ? EntityOwn->transform->Scale() : TSVector::one;
    OnCreatePhxCapsule(id, scale.y, scale.x);
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

class Bullet11002002 : public Bullet1090101 {  // the puddle of 110020. Shields stop it
 public:
  Bullet11002002() { PassesShields = false; }
};

class Bullet11002301 : public BulletLaser {  // a beam that turns around its owner like a hand of a clock
 public:
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
  void FrameTick() override {
    constexpr FP m_RotateSpeed = 3;  // degrees a frame
    transform->Rotate({0, m_RotateSpeed, 0});
    BulletLaser::FrameTick();
    if (IsDeadOrRemoved(EntityOwn.Get())) OnOver();
  }
};

class Bullet11002401 : public BulletBox {  // the blow of 110024, 5 m deep
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 5}; }
};

class Bullet11002501 : public BulletBox {  // a bite of 0.2 s. An event tells the monster which hero it has caught
 public:
  void CallStart() override {
    BulletBox::CallStart();
    liveTime = 0.2_fp;  // s
  }
  void TrigHurt(IAttackable& target, int extraHurt) override {
    BulletBox::TrigHurt(target, extraHurt);
    auto* const player = dynamic_cast<Player*>(&target);
    if (player && !IsDeadOrRemoved(EntityOwn.Get())) {
      EntityOwn->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(player)});
    }
  }

 protected:
  TSVector BodySize() const override { return {1.5_fp, 0.4_fp, 1.9_fp}; }
  TSVector BodyCenter() const override { return TSVector::up; }
};

class Bullet11002801 : public BulletLaser {  // a low beam of two segments at most: it can be thrown back once
 public:
  int MaxSubBulletCnt() const override { return 2; }
  FP LaunchHeight() const override { return 0.5_fp; }
};

class Bullet11002901 : public BulletBaseEntity {  // touches nobody
  void OnBindPhysics(int) override {}
};

// A hot spot, 2 m wide. It hurts each hero who stands in it every two seconds, for the first time two seconds after it
// was made.
class Bullet11002902 : public BulletBaseEntity {
 public:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    startTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP range = 1, rateTime = 2;
    constexpr int immunity = 9536;  // a hero with this buff isn't hurt
    for (Player* const player : mWorldMgr->GetPlayers()) {
      FP& hurtTime = hurtTimes.try_emplace(player->ID, startTime).first->second;
      if (IsDeadOrRemoved(player) || mWorldMgr->CurTime() <= hurtTime + rateTime || player->HasBuff(immunity)) continue;
      const TSVector way = player->Position() - Position();
      if (Abs(way.x) >= range || Abs(way.z) >= range) continue;
      TrigHurt(*player);
      hurtTime = mWorldMgr->CurTime();
    }
  }

 protected:
  void OnBindPhysics(int) override {}

 private:
  FP startTime;
  std::map<int, FP> hurtTimes;  // by a hero's ID: when he was last hurt
};

class Bullet11003001 : public BulletBaseEntity {  // a strike of 110030: a pillar, 9 m high
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxCapsule(id, 9, AoeRadius());
    GoLogic->SetLayer(CLayerMgr::Bullet);
  }
};

class Bullet11003101 : public BulletBox {  // hurts 0.75 s after it appears
  TSVector BodySize() const override { return {2, 1, 8.75_fp}; }
  void OnBindPhysics(int id) override {
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), id](FP) {
          if (!self->IsDeleate() && !self->IsDisposed()) self->BulletBox::OnBindPhysics(id);
        },
        0.75_fp);
  }
};

// --- patterns: the steps of the trees below

struct AIBehavior_move110017 : AIBehavior_move_MultipleBullets {  // shots side by side that fan out
  AIBehavior_move110017(::Entity& entity, int totalbulletcnt, FP angleInterval, FP posInterval)
      : AIBehavior_move_MultipleBullets(entity, {.bullets = totalbulletcnt, .weapon = 11001701}),
        angle(angleInterval),
        offsetX(posInterval) {}
  bool bLaunchAfterAllCreated() const override { return false; }
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    const int place = index - totalBulletCnt / 2;
    return {{offsetX * place, 0, 1}, angle * place};
  }
  const FP angle, offsetX;  // between neighbours: degrees, m
};

void ShowSized(ReusableEffect& mark, TSVector position, FP size) {  // for 1.5 s
  mark.ShowForMs(1500, position);
  if (PureEffectEntity* const effect = mark.Effect()) effect->SetScale(TSVector::one * size);
}

// Grows as it loses HP, by half its first size with each quarter. It fires bursts at the nearest hero, nearly all of
// whose bullets fly to the monster's left. It never ends by itself.
struct AIBehavior_move110018 : AIBehavior_routine {
  AIBehavior_move110018(::Entity& entity, FP attackRange)
      : AIBehavior_routine(entity), m_AttackRange(attackRange), growthEff(entity, 4000310) {}
  Routine Run() override {
    EquipWeapon(11001801);
    m_EntitySize = 1;
    for (FP rested = 0;; co_await NextFrame()) {
      const Player* const hero = TargetNearestHero();
      if (!hero || ActingTime() < rested) continue;
      TurnTo(hero);
      co_await NextFrame();
      while (!HasTurned()) co_await NextFrame();
      PlayAttackAnimation();
      for (int bullet = 0; bullet < 10; ++bullet) {
        if (bullet > 0) co_await ForActingTime(0.15_fp);
        while (!HasTurned()) co_await NextFrame();
        const FP angle = RandomMgr::Get().Range(FP(0), 22.5_fp);
        Shoot({0, 0.8_fp, 0.4_fp}, angle < 2 ? angle : -angle);
      }
      rested = ActingTime() + 3.5_fp;
    }
  }
  Player* TargetNearestHero() {  // at the nearest hero
    if (AniMachine().CurStateName() != "Idle") AniMachine().ChangeState("Idle");
    Player* const nearest = worldMgr->FindTarget(*Entity, m_AttackRange);
    if (nearest) Entity->SetAttackTarget(nearest);
    return nearest;
  }
  void EachFrame() override {  // grows
    const int64_t quarter = Entity->HPMaxValue() / 4, lost = Entity->HPMaxValue() - Entity->HPValue();
    if (quarter < 1 || lost < 1) return;
    const FP size = 1 + FP(int((lost - 1) / quarter)) / 2;
    if (size <= m_EntitySize) return;
    m_EntitySize = size;
    SetSize(size);
    ShowSized(growthEff, Entity->Position(), size);
  }
  const FP m_AttackRange;  // in which it looks for heroes
  FP m_EntitySize = 1;     // times its first size
  ReusableEffect growthEff;
};

// Leaps, and grows at each landing, up to three times its size.
struct AIBehavior_move11001901 : AIBehavior_move100101 {
  explicit AIBehavior_move11001901(::Entity& entity)
      : AIBehavior_move100101(entity, 99, 7), growthEff(entity, 4000310), shockEff(entity, 4000343) {}
  void Initialize() override {
    hasWarned = false;
    AIBehavior_move100101::Initialize();
    PlayAttackAnimation();
  }
  void ShowWarning() override {
    hasWarned = true;
    AIBehavior_move100101::ShowWarning();
    if (PureEffectEntity* const mark = mWarning.Effect()) mark->SetScale(TSVector::one * (m_EntitySize / 3));
  }
  void OnEndIfAlive() override {
    if (hasWarned) m_EntitySize = Min(m_EntitySize + 0.5_fp, 3);
    const TSVector position = Entity->Position();
    EquipWeapon(11001901);
    ShootFrom(position, Entity->transform->GetRotation());
    Grow();
    ShowSized(growthEff, position, m_EntitySize / 2);
    ShowSized(shockEff, position, m_EntitySize / 2);
  }
  void Grow() {  // for good: unlike SetSize, this isn't taken back at the run's end
    if (auto* const box = Entity->GoLogic->GetComponent<CustomTSBoxCollider>()) {
      if (size == TSVector::zero) size = box->Size();
      box->SetSize(size * m_EntitySize);
    }
    X2MBridge::Post(LMEvent_ForceToUpdateViewTransform{.View = Entity->BaseEntView,
                                                       .position = Entity->Position(),
                                                       .rotation = Entity->transform->GetRotation(),
                                                       .localScale = TSVector::one * m_EntitySize});
  }
  FP m_EntitySize = 1;     // times its first size
  TSVector size;           // its body's first size
  bool hasWarned = false;  // it has shown where it will land. An interrupted leap only lets it grow after that
  ReusableEffect growthEff, shockEff;
};

struct AIBehavior_move110023 : AIBehavior_move {  // fires four beams that turn around it
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    for (const int angle : {30, 120, 210, 300}) {
      const auto bullet = Shoot();
      if (auto* const beam = dynamic_cast<BulletLaser*>(bullet.Get())) beam->offsetAngle = angle;
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
};

// Winds up for "duration" s, and strikes. The strike comes at once if the monster is interrupted.
struct AIBehavior_move110024 : TimedMove {
  AIBehavior_move110024(::Entity& entity, FP duration, int weapon = 11002401, FP reach = 1.1_fp, FP animSpd = 1.25_fp)
      : TimedMove(entity, duration), reach(reach), animSpd(animSpd), weapon(weapon) {}
  void Initialize() override {
    TimedMove::Initialize();
    PlayAttackAnimation(animSpd, animSpd);
  }
  void OnEndIfAlive() override {
    EquipWeapon(weapon);
    Shoot({0, 0, reach});
  }
  const FP reach, animSpd;  // m from the monster to the blow's middle; runs of the clip a second
  const int weapon;
};

struct AIBehavior_move110025 : AIBehavior_move110024 {  // bites: the same, and it keeps facing its target
  AIBehavior_move110025(::Entity& entity, FP duration)
      : AIBehavior_move110024(entity, duration, 11002501, 0.25_fp, 1.5_fp) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    TurnTo(Entity->AttackTarget());
    return AIBehavior_move110024::FrameTick(deltaTime);
  }
};

struct ClingToHero : AIBehavior_routine {  // hangs on to the hero whom it has bitten, for five seconds
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    MakeHardToHit();
    LeaveGround();
    AtEnd("bite", [this] { target = nullptr; });
    const FP angle = target ? MathUtils::getAngle(Entity->Position() - target->Position()) : FP(0);
    constexpr FP distance = 1.2_fp;
    const TSVector side{Sin(angle) * distance, 0.25_fp, Cos(angle) * distance};
    for (const FP start = Now(); !IsDeadOrRemoved(target.Get()) && !IsExpire(start, 5); co_await NextFrame()) {
      Entity->SetPosition(target->Position() + side);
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

struct AIBehavior_move110026 : AIBehavior_move_MultipleBullets {  // a wide fan of bullets that start together
  AIBehavior_move110026(::Entity& entity, int totalAtkCnt, FP angleInterval)
      : AIBehavior_move_MultipleBullets(entity, {.bullets = totalAtkCnt, .weapon = 11002601}),
        AngleInterval(angleInterval) {}
  bool bCreateBulletsPerFrame() const override { return true; }
  BulletOffset GetBulletOffsetByIndex(int index) override {
    return {{0, 0.5_fp, 1}, AngleInterval * (index - totalBulletCnt / 2)};
  }
  const FP AngleInterval;  // degrees
};

struct AIBehavior_move110027 : AIBehavior_routine {  // shoots again and again, and keeps facing its target
  AIBehavior_move110027(::Entity& entity, int totalCNnt, FP createinterval)
      : AIBehavior_routine(entity), totalCnt(totalCNnt), createInterval(createinterval) {}
  Routine Run() override {
    attackTarget = Entity->AttackTarget();
    EquipWeapon(11002701);
    if (!CanContinue()) co_return;
    const auto follow = [this] { TurnTo(attackTarget.Get()); };
    for (int i = 0; i < totalCnt; ++i) {
      if (i > 0) co_await For(createInterval, follow);
      Shoot({0, 0, 0.5_fp});
    }
    co_await For(0, follow);
  }
  bool CanContinue() override { return !IsDeadOrRemoved(attackTarget.Get()); }
  const int totalCnt;
  const FP createInterval;  // s
  Weak<::Entity> attackTarget;
};

// Wanders, and leaves a hot spot on its way every half second. It stops when it bumps into a hero or a wall.
struct AIBehavior_move110029 : AIBehavior_randomMove {
  using AIBehavior_randomMove::AIBehavior_randomMove;
  void Initialize() override {
    AIBehavior_randomMove::Initialize();
    Drop({});
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    m_Timmer += deltaTime;
    if (m_Timmer >= 0.5_fp) Drop({0, 0, 0.6_fp});
    return AIBehavior_randomMove::FrameTick(deltaTime);
  }
  void Drop(TSVector offset) {
    m_Timmer = 0;
    EquipWeapon(11002902);
    Shoot(offset);
  }
  void EventCollision(const std::string& eventString, int nType, const EventArgs& args) override {
    AIBehavior_randomMove::EventCollision(eventString, nType, args);
    const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
    if (other && other->Layer() == CLayerMgr::Player) isCollide = true;
  }
  FP m_Timmer;  // s since the last hot spot
};

struct AIBehavior_move110030 : AIBehavior_routine {  // marks five places around its target, and strikes a second later
  explicit AIBehavior_move110030(::Entity& entity)
      : AIBehavior_routine(entity), m_WarningEffect(5, ReusableEffect(entity, 4000163, AoeRange(11003001))) {}
  Routine Run() override {
    const ::Entity* const target = Entity->AttackTarget();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!target || !room) co_return;
    std::vector<TSVector> places;
    for (ReusableEffect& mark : m_WarningEffect) mark.Show(places.emplace_back(room->RandomItemSides(*target, 0, 4)));
    AtEnd("warnings", [this] {
      for (ReusableEffect& mark : m_WarningEffect) mark.Hide();
    });
    TurnTo(target);
    AniMachine().ChangeState("Skill01");
    co_await ForActingTime(1);
    for (const TSVector place : places) ShootFrom(place, Entity->transform->GetRotation());
  }
  std::vector<ReusableEffect> m_WarningEffect;
};

struct AIBehavior_move11003101 : AIBehavior_move110010Warning {  // marks a line on the floor, and strikes along it
  using AIBehavior_move110010Warning::AIBehavior_move110010Warning;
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
// Pause(1000) waits 1000 ms. Approach(8) walks until the target is 8 units away. Wander(3) wanders for 3 s.

struct AIBehaviorTree_110017 : MonsterTree {  // charges up with its face to its target, and fires three shots at once
  BehaviorNode Build() override {
    const auto charge = std::make_shared<ReusableEffect>(*Entity, 4000312);
    return AttackOrPatrol({PlayClip("Attack2"), Callback([=, this] { charge->ShowForMs(1250, Entity->Position()); }),
                           KeepFacingTarget(1.25_fp), Leaf<AIBehavior_move110017>(3, 10, 1), PauseMs(1000), Wander(3),
                           PauseMs(500)});
  }
};

// Stands there, and fires bursts of shots. The fewer HP it has, the larger it is, and so is its explosion when it is
// killed.
struct AIBehaviorTree_110018 : MonsterTree {
  BehaviorNode Build() override {
    pattern = Leaf<AIBehavior_move110018>(RowAttackRange());
    return pattern;
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override {
    auto* const weapon = EquipWeaponNow(11001802);
    const FP size = pattern->m_EntitySize;
    if (const auto flash = WorldMgr::Get()->CreatePureEffect(4000310, Entity)) {
      flash->PlayOnce(Entity->Position(), 1500);  // ms
      flash->SetScale(TSVector::one * size);
    }
    if (!weapon) return;
    const auto blast = weapon->CreateBulletOneToWorldTs(Entity->Position(), Entity->transform->GetRotation());
    if (!blast) return;
    blast->SetScale(size);
    auto* const box = blast->GoLogic ? blast->GoLogic->GetComponent<CustomTSBoxCollider>() : nullptr;
    if (box) box->SetSize(TSVector::one * size);
  }
  Ref<AIBehavior_move110018> pattern;
};

struct AIBehaviorTree_110019 : MonsterTree {  // leaps at its target, and is larger after each leap
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Selector({Attack({Approach(5), Leaf<AIBehavior_move11001901>(), PauseMs(1000)}), Wander(5)});
  }
};

struct AIBehaviorTree_110020 : MonsterTree {  // lobs a bullet that leaves a puddle
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnAndShoot(11002001), PauseMs(500)}), Wander(1.8_fp), PauseMs(400)});
  }
};

struct AIBehaviorTree_110021 : MonsterTree {  // fires six shots that curve to its target
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Leaf<AIBehavior_move110021>(6, 0.5_fp), PauseMs(500)}), Wander(2.3_fp), PauseMs(400)});
  }
};

struct AIBehaviorTree_110022 : MonsterTree {  // dashes with a wall ahead, which pushes heroes along
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence(
        {Attack({Approach(8), Leaf<AIBehavior_move110022>(200), PauseMs(500)}), Wander(1.2_fp), PauseMs(400)});
  }
};

struct AIBehaviorTree_110023 : MonsterTree {  // comes near, and stands for five seconds amid four turning beams
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Approach(8), TurnToTarget(), Leaf<AIBehavior_move110023>(), PauseMs(5000)}),
                     Wander(2.5_fp), PauseMs(500)});
  }
};

struct AIBehaviorTree_110024 : MonsterTree {  // walks up and strikes
  BehaviorNode Build() override {
    return Sequence({CondiSequence{{Alive()}, {Approach(2.5_fp)}},
                     Sequence({TurnToTarget(), Leaf<AIBehavior_move110024>(0.75_fp), PauseMs(1200)})});
  }
};

struct AIBehaviorTree_110025 : MonsterTree {  // bites, and hangs on to the hero for up to five seconds
  BehaviorNode Build() override {
    clingToHero = Leaf<ClingToHero>();
    return Selector({CondiSequence{{[this] { return clingToHero->HasCaught(); }}, {clingToHero}},
                     Sequence({CondiSequence{{Alive()}, {Wander(2.5_fp), Approach(1.85_fp)}},
                               Sequence({TurnToTarget(), Leaf<AIBehavior_move110025>(0.25_fp), PauseMs(1000)})})});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto handles = MonsterTree::DicEntityEventNHandle();
    handles.emplace_back(EntityEvent::FollowTarget,
                         EventHandle(this, &AIBehaviorTree_110025::OnEntityEvent_FollowTarget));
    return handles;
  }
  void OnEntityEvent_FollowTarget(const std::string&, int, const EventArgs& args) {
    auto* const player = args.empty() ? nullptr : args[0].Entity<Player>();
    if (!player || InAbnormalState()) return;
    Abort();
    clingToHero->Catch(*player);
  }
  Ref<ClingToHero> clingToHero;
};

struct AIBehaviorTree_110026 : MonsterTree {  // fires three wide fans of eight bullets
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({Repeat(3, Sequence({TurnToTarget(), PlayAttackClips(1.3_fp, 1.4_fp), PauseMs(500),
                                               Leaf<AIBehavior_move110026>(8, 22.5_fp), PauseMs(700)})),
                           PauseMs(2000)});
  }
};

struct AIBehaviorTree_110027 : MonsterTree {  // comes near, and fires two shots
  BehaviorNode Build() override {
    Entity->playAttackWhenAniEnd = false;
    return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)});
  }
  BehaviorNode GetAttackMove() override {
    return Sequence(
        {Approach(12), TurnToTarget(), PlayClip("Attack1"), PauseMs(700), Leaf<AIBehavior_move110027>(2, 0.15_fp)});
  }
};

struct AIBehaviorTree_110028 : MonsterTree {  // comes near, and fires a beam that a wall throws back
  BehaviorNode Build() override { return AttackOrPatrol({PauseMs(1000), GetAttackMove(), PauseMs(1000), Wander(2)}); }
  BehaviorNode GetAttackMove() override {
    return Sequence({Approach(12), PlayClipOnce("AttackPrev"), KeepFacingTarget(0.4_fp), PauseMs(250),
                     ShootOnce({.weapon = 11002801, .ahead = 0.25_fp}), PauseMs(1000)});
  }
};

struct AIBehaviorTree_110029 : MonsterTree {  // wanders about, and the floor burns behind it
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Leaf<AIBehavior_move110029>(10);
  }
};

struct AIBehaviorTree_110030 : MonsterTree {  // stands there, and strikes five marked places around its target
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({Leaf<AIBehavior_move110030>(), PauseMs(500)}), PauseMs(2500)});
  }
};

struct AIBehaviorTree_110031 : MonsterTree {  // stands there, marks a line on the floor, and strikes along it
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    Entity->playAttackWhenAniEnd = false;
    return Sequence({Attack({TurnToTarget(),
                             Leaf<AIBehavior_move11003101>(
                                 StripMark{.seconds = 1, .length = 6.9_fp, .width = 4.4_fp, .ahead = 1, .grows = true}),
                             PauseMs(500)}),
                     PauseMs(2500)});
  }
};

}  // namespace

void RegisterBeasts110017(const CreatureClasses& all) {
  all.bullets.Add<BulletBaseEntity>(11001701);
  all.bullets.Add<Bullet11001901>(11001901);
  all.bullets.Add<Bullet11002001>(11002001);
  all.bullets.Add<Bullet11002002>(11002002);
  all.bullets.Add<Bullet11002101>(11002101);
  all.bullets.Add<Bullet11002201>(11002201);
  all.bullets.Add<Bullet11002301>(11002301);
  all.bullets.Add<Bullet11002401>(11002401);
  all.bullets.Add<Bullet11002501>(11002501);
  all.bullets.Add<Bullet11002801>(11002801);
  all.bullets.Add<Bullet11002901>(11002901);
  all.bullets.Add<Bullet11002902>(11002902);
  all.bullets.Add<Bullet11003001>(11003001);
  all.bullets.Add<Bullet11003101>(11003101);
  all.trees.Add<AIBehaviorTree_110017>(110017);
  all.trees.Add<AIBehaviorTree_110018>(110018);
  all.trees.Add<AIBehaviorTree_110019>(110019);
  all.trees.Add<AIBehaviorTree_110020>(110020);
  all.trees.Add<AIBehaviorTree_110021>(110021);
  all.trees.Add<AIBehaviorTree_110022>(110022);
  all.trees.Add<AIBehaviorTree_110023>(110023);
  all.trees.Add<AIBehaviorTree_110024>(110024);
  all.trees.Add<AIBehaviorTree_110025>(110025);
  all.trees.Add<AIBehaviorTree_110026>(110026);
  all.trees.Add<AIBehaviorTree_110027>(110027);
  all.trees.Add<AIBehaviorTree_110028>(110028);
  all.trees.Add<AIBehaviorTree_110029>(110029);
  all.trees.Add<AIBehaviorTree_110030>(110030);
  all.trees.Add<AIBehaviorTree_110031>(110031);
}
