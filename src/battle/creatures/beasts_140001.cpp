// Monsters 140001 to 140010. The behaviour trees at the end tell what each of them does.
#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

// in the game: Bullet14000201
class FletcherArrow : public BulletBaseEntity {  // one of a fan that waits to fly. It vanishes if its monster is gone
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!enableToMove && IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
};

// in the game: Bullet14000301
class RadiatorBullet : public BulletBaseEntity {  // flies the way of "direction", which its weapon sets
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!EntityOwn) return RemoveFromWorld();
    SetDir(MathUtils::getAngle(direction));
    RefreshDir();
  }
  void MoveReverse() override { direction = -direction; }
};

// Leaves a magnetic field (14000402) where it ends. If it ends because its time is up, it leaves two: OnTick makes one
// of them.
class SapperCharge : public StrikingBomb {  // in the game: Bullet14000401
  void OnTick() override {
    StrikingBomb::OnTick();
    if (IsRemoved()) return;
    constexpr FP agePerFrame = 0.02_fpf, lifetime = 0.5_fp;  // 26 frames
    TimeMin += agePerFrame;
    if (TimeMin < lifetime) return;
    End(BulletEnd::Time);
    BulletMagneticField();
  }
  void OnExplode() override {
    StrikingBomb::OnExplode();
    BulletMagneticField();
  }
  void BulletMagneticField() {
    constexpr int fieldBullet = 14000402;
    if (!EntityOwn || EntityOwn->IsRemoved()) return;
    const auto field = mWorldMgr->BulletCreater().GenerateBullet(
        {.EntSelf = EntityOwn.Get(), .WeaponData = WeaponData, .BulletID = fieldBullet, .pos = Position(), .rota = 1});
    if (field && field->DataMgr().RunningAtkData) field->DataMgr().RunningAtkData->SetAttack(0);
  }
  FP TimeMin;  // its age, in a unit of its own
};

// in the game: Bullet14000402
class SapperMagneticField : public StrikingBomb {  // the magnetic field. It has no attack of its own
  bool HitWall() const override { return false; }
  void OnTick() override {
    StrikingBomb::OnTick();
    constexpr FP agePerFrame = 0.02_fpf, lifetime = 4;  // 201 frames
    TimeMin += agePerFrame;
    if (TimeMin >= lifetime) End(BulletEnd::Time);
  }
  FP TimeMin;  // its age, in a unit of its own
};

// A strike of 140005. 0.3 s after it appears, it hurts one of the heroes in it.
class BombardierShell : public BulletBaseEntity {  // in the game: Bullet14000501
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    const FP radius = AoeRadius(), height = radius;
    OnCreatePhxCapsule(id, height, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    startTime = mWorldMgr->CurTime();
    enableCol = false;
  }
  void OnTick() override {
    BulletBaseEntity::OnTick();
    constexpr FP delay = 0.3_fp;
    enableCol = !enable && mWorldMgr->CurTime() > startTime + delay;  // for a single frame
    if (enableCol) enable = true;
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (!enableCol || DataMgr().hittedTime != 0 || !target || target->TypeEntity != ETypeEntity::Hero) return;
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
  FP startTime;         // s, of the world
  bool enable = false;  // the only frame in which it hurts has come
};

// in the game: Bullet14000901
class WhirlerBullet : public BulletBaseEntity {  // leaves another bullet where it ends
  void OnExplode() override {
    constexpr int nextWeapon = 14000902;
    if (IsRemoved()) FireForOwner(nextWeapon, Position(), transform->GetRotation());
  }
};

// A light of 140006 that runs zigzag over the floor. In its first second, it hurts the target once if the target is
// near its way so far.
class LamplighterLight : public BulletBaseEntity {  // in the game: Bullet14000601
 public:
  // Set right after the bullet was made.
  Weak<Entity> targetEnt;
  bool isHeadToTarget = false;                 // its way leads through the target's place
  FP mainAngle;                                // the heading of its zigzag
  Ref<PureEffectEntity> sparkEff, explodeEff;  // the monster's tree owns them

 private:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    if (!EntityOwn) return;
    offsetPos = EntityOwn->transform->Forward().Normalized() * 2;
    markEff = mWorldMgr->CreateEffect<PureEffectEntity>({.pos = EntityOwn->Position(),
                                                         .effPath = "Prefab/Monster/Bullet/Monster_140006_01",
                                                         .caller = EntityOwn.Get()});
    if (markEff) markEff->PlayOnce(EntityOwn->Position() + offsetPos, 3000);  // ms
  }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    if (!EntityOwn) return RemoveFromWorld();
    const TSVector owner = EntityOwn->Position();
    GeneratePaths(owner);
    startTime = mWorldMgr->CurTime();
    MoveTo(owner + TSVector{0, 0.5_fp, 0} + offsetPos);
    constexpr FP untilSpark = 0.1_fp;
    mTimerSys->AddDelayToTrrgger(
        [self = Ref(this)](FP) {
          if (!self->isExploded && IsUsable(self->sparkEff)) self->sparkEff->SetActive(true);
        },
        untilSpark);
  }
  void GeneratePaths(TSVector owner) {  // draws the zigzag, with at most ten corners between start and end
    constexpr FP maxRange = 12, minOffsetAngle = 20, maxOffsetAngle = 45, minSegLength = 2, maxSegLength = 5;
    RandomMgr& random = RandomMgr::Get();
    const TSVector targetPos = targetEnt ? targetEnt->Position() : owner;
    const TSVector endPos = owner + TSVector{Sin(mainAngle), 0, Cos(mainAngle)} * maxRange;
    TSVector corner = owner + TSVector{0, 0.2_fp, 0} + offsetPos;
    paths = {corner};
    int side = random.Range(0, 100) % 2 == 0 ? 1 : -1;  // 1: the first leg leads to the right; -1: to the left
    for (int k = 0; k < 10 && corner.DistanceTo(endPos) > maxSegLength; ++k) {
      if (isHeadToTarget && corner.DistanceTo(targetPos) < maxSegLength) {
        isHeadToTarget = false;
        corner = targetPos;
      } else {
        const FP angle = mainAngle + random.Range(minOffsetAngle, maxOffsetAngle) * side;
        side = -side;
        corner += TSVector{Sin(angle), 0, Cos(angle)} * random.Range(minSegLength, maxSegLength);
      }
      paths.push_back(corner);
    }
    paths.push_back(endPos);
  }

  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsRemoved() || paths.empty()) return;
    Moving();
    if (mWorldMgr->CurTime() < startTime + 1) TriHurt();
  }
  void Moving() {
    constexpr FP moveSpd = 1.5_fp;  // m a frame
    if (moveIndex + 1 == paths.size()) {
      Explode();
      return End(BulletEnd::Range);
    }
    constexpr TSVector wallMargin{3, 0, 3};
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(lightPos, wallMargin)) return Explode();
    const TSVector next = paths[moveIndex + 1];
    if (lightPos.DistanceTo(next) >= 1.2_fp) {
      return MoveTo(lightPos + (next - paths[moveIndex]).Normalized() * moveSpd);
    }
    ++moveIndex;
    MoveTo(next);
  }
  void MoveTo(TSVector place) {
    lightPos = place;
    for (const auto& light : {markEff, sparkEff}) {
      if (IsUsable(light)) light->SetPosition(place);
    }
  }
  void TriHurt() {  // if the target is within 1 m of a leg that the light has left behind
    for (std::size_t i = 1; i <= moveIndex && !isTriHurt && targetEnt; ++i) {
      if (Distance_PointToSegmentInRange(targetEnt->Position(), paths[i], paths[i - 1]) >= 1) continue;
      TrigHurt(*targetEnt);
      isTriHurt = true;
    }
  }
  void OnExplode() override { Explode(); }
  void Explode() {
    if (std::exchange(isExploded, true)) return;
    if (IsUsable(sparkEff)) sparkEff->SetActive(false);
    if (IsUsable(explodeEff)) explodeEff->PlayEffect(lightPos, 1900);  // ms
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void ReleaseRefs() override {
    markEff = sparkEff = explodeEff = nullptr;
    BulletBaseEntity::ReleaseRefs();
  }
  static bool IsUsable(const Ref<PureEffectEntity>& effect) { return effect && !effect->IsDisposed(); }

  TSVector offsetPos;           // from its owner to the start of its way
  std::vector<TSVector> paths;  // the corners of the zigzag
  std::size_t moveIndex = 0;    // the last corner that it has reached
  TSVector lightPos;            // where the light is
  Ref<PureEffectEntity> markEff;
  FP startTime;            // s, of the world
  bool isTriHurt = false;  // the light has hurt the target
  // The light has exploded. If that was at a wall, it can still hurt the target until a second after its start.
  bool isExploded = false;
};

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move140001
struct StalkerShots : MonsterRoutine {  // five shots. It keeps facing its target
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    for (int shot = 0; shot < 5; ++shot) {
      if (shot > 0) co_await For(0.2_fp, [this] { TurnToIfStanding(Target()); });
      ShootAimed(Ahead(1));
    }
  }
};

// Makes a fan of 18 bullets in two rows, which then fly off together. It turns to its target first, for a second at
// most.
struct FletcherFan : MonsterRoutine {  // in the game: AIBehavior_move140002
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(Entity->RowWeapon());
    TurnToIfStanding(Target());
    while (!TurnControl().RotateOver() && !IsExpire(startRotateTime, 1)) co_await NextFrame();
    for (int made = 0; made < 18; made += made < 2 ? 1 : 2) {
      co_await For(0.1_fp);
      CreateNext(made);
    }
    co_await NextFrame();
    PlayAttackAnimation();
    ReleaseBullets();
  }
  // Makes the next one or two bullets. The first two come one by one in the middle, the others in pairs, one on each
  // side. Each place gets its front row first.
  void CreateNext(int made) {
    const int place = made < 2 ? 0 : (made - 2) / 4 + 1;  // 0: the middle
    const int angle = 10 * place;
    const bool isFrontRow = made == 0 || made % 4 == 2;
    const FP aside = place * 0.4_fp, ahead = isFrontRow ? 2.5_fp : 1.5_fp;
    HoldBullet(ShootAimed({aside, 0, ahead}, angle));
    if (place > 0) HoldBullet(ShootAimed({-aside, 0, ahead}, -angle));
  }
};

// --- patterns of 140005: three strikes

constexpr int markedStrikeWeapon = 14000501;
using Places = std::array<TSVector, 3>;

// in the game: AIBehavior_move14000501_Warning
struct BombardierMarks : MonsterRoutine {  // marks the three places for a second
  BombardierMarks(::Entity& entity, const Places& pos)
      : MonsterRoutine(entity),
        pos(pos),
        warningEffs(pos.size(), ReusableEffect(entity, strikeMarkEffect, AoeRange(markedStrikeWeapon, 1.5f))) {}
  Routine Run() override {
    for (std::size_t i = 0; i < pos.size(); ++i) warningEffs[i].Show(pos[i] + TSVector{0, 0.1_fp, 0});
    AtEnd("warning", [this] {
      for (ReusableEffect& mark : warningEffs) mark.Hide();
    });
    PlayAttackAnimation();
    co_await For(1);
  }
  const Places& pos;  // the tree owns and sets them
  std::vector<ReusableEffect> warningEffs;
};

// in the game: AIBehavior_move14000501_Attack
struct BombardierStrikes : MonsterPattern {  // strikes at the three places
  BombardierStrikes(::Entity& entity, const Places& pos) : MonsterPattern(entity), pos(pos) {}
  void Initialize() override {
    MonsterPattern::Initialize();
    EquipWeapon(markedStrikeWeapon);
    for (const TSVector place : pos) {
      if (const auto bullet = Shoot()) bullet->SetPosition(place + TSVector{0, 0.15_fp, 0});
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  const Places& pos;  // as above
};

// --- patterns of 140006 to 140010

// in the game: AIBehavior_move140006
struct LamplighterLights : MonsterPattern {  // sends out six lights to all sides, one of them to its target
  explicit LamplighterLights(::Entity& entity)
      : MonsterPattern(entity),
        sparkEffs(lightCount, ReusableEffect(entity, "Prefab/Monster/Bullet/Monster_140006_00")),
        explodeEffs(lightCount, ReusableEffect(entity, "Prefab/Monster/Bullet/Monster_140006_02")) {}
  void Initialize() override {
    constexpr int lightWeapon = 14000601;
    MonsterPattern::Initialize();
    EquipWeapon(lightWeapon);
    ::Entity* const target = Entity->AttackTarget();
    if (!target) return;
    const FP toTarget = MathUtils::getAngle((target->Position() - Entity->Position()).Normalized());
    for (std::size_t i = 0; i < lightCount; ++i) {
      const auto made = Shoot();
      auto* const light = dynamic_cast<LamplighterLight*>(made.Get());
      if (!light) continue;
      light->targetEnt = target;
      light->isHeadToTarget = i == 0;
      light->mainAngle = (toTarget + 60 * i) % 360;
      light->sparkEff = Ref(sparkEffs[i].Effect());
      light->explodeEff = Ref(explodeEffs[i].Effect());
    }
  }
  EAIBehaviorState FrameTick(FP) override { return SUCCESS; }
  static constexpr std::size_t lightCount = 6;
  std::vector<ReusableEffect> sparkEffs, explodeEffs;  // one for each light
};

// Makes a spiral of eleven bullets around itself, one a frame. Then they fly outward together.
struct CoilerSpiral : MonsterRoutine {  // in the game: AIBehavior_move140007
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int spiralWeapon = 14000701;
    EquipWeapon(spiralWeapon);
    PlayAttackAnimation();
    FP radius = 1, angle = 0;
    for (int i = 0; i < 11; ++i) {
      HoldBullet(Shoot({Sin(angle) * radius, 0.1_fp, Cos(angle) * radius}, angle));
      radius += 0.2_fp;
      const int degreesToNext = i < 4 ? 45 : 30;  // farther out, 45 degrees would be too wide a gap
      angle = (angle + degreesToNext) % 360;
      co_await NextFrame();
    }
    ReleaseBullets();
  }
};

// in the game: AIBehavior_move140007Dash
struct CoilerDash : RushAhead {  // dashes to endPos, with a glow ahead
  explicit CoilerDash(::Entity& entity)
      : RushAhead(entity, speedPercent), dashEff(entity, "Prefab/Monster/Bullet/Monster_120004") {}
  FP rushDuration() const override { return 1; }
  void Initialize() override {
    constexpr int dashWeapon = 14000702;
    RushAhead::Initialize();
    EquipWeapon(dashWeapon);
    ShowGlow();
    AtEnd("glow", [this] { dashEff.Hide(); });
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    ShowGlow();
    return RushAhead::FrameTick(deltaTime);
  }
  void ShowGlow() {
    const CustomTSTransform& at = *Entity->transform;
    dashEff.Show(at.Position() + at.Forward(), at.GetRotation());
  }
  bool CheckEnd() override { return Entity->Position().DistanceTo(endPos) < 0.6_fp || RushAhead::CheckEnd(); }
  static constexpr int speedPercent = 250;
  TSVector endPos;  // set before each run
  ReusableEffect dashEff;
};

// Crosses of four bullets, one a frame. Each is turned a little further, by 60 degrees in all.
struct CrosserCrosses : MonsterRoutine {  // in the game: AIBehavior_move140008
  CrosserCrosses(::Entity& entity, int crosses) : MonsterRoutine(entity), crosses(crosses) {}
  Routine Run() override {
    constexpr int crossWeapon = 12001601;
    EquipWeapon(crossWeapon);
    const int degreesApart = 60 / std::max(crosses - 1, 1);
    for (int cross = 0; cross < crosses; ++cross) {
      const int turn = degreesApart * cross - 30;
      for (const int arm : {0, 90, 180, 270}) Shoot({}, turn + arm);
      co_await NextFrame();
    }
  }
  const int crosses;
};

// in the game: AIBehavior_move140009
struct WhirlerWaves : MonsterRoutine {  // ten waves to three sides, each turned a little further
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int waveWeapon = 14000901;
    EquipWeapon(waveWeapon);
    TurnToIfStanding(Target());
    PlayAttackAnimation();
    co_await TurnToTarget();
    for (int wave = 0; wave < 10; ++wave) {
      co_await ForActingTime(wave == 0 ? 0.1_fp : 0.15_fp);
      for (const int side : {0, 120, 240}) ShootAimed(TSVector::up, 15 * wave + side);
    }
    co_await NextFrame();
  }
};

// Leaps onto its target, and strikes when it lands. Unlike its base, it doesn't strike if it is interrupted.
struct RingmasterLeap : LeapAndStrike {  // in the game: AIBehavior_move14001001
  explicit RingmasterLeap(::Entity& entity) : LeapAndStrike(entity, findRange) {}
  Routine Run() override {
    constexpr int landingWeapon = 14001001;
    Aim();
    const FP start = Now() + leapDelay;
    for (; Now() < start; co_await NextFrame()) ShowWarning();
    while (!Fly(Now() - start)) co_await NextFrame();
    AniMachine().ForceState("Skill03");
    EquipWeapon(landingWeapon);
    Shoot(Ahead(1));
    mWarning.Hide();
    co_await For(1);
  }
  void OnEndIfAlive() override {}
  static constexpr FP findRange = 99;
};

// in the game: AIBehavior_move14001003
struct RingmasterBurst : MonsterRoutine {  // eight shots, each up to 20 degrees aside
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int burstWeapon = 14001003;
    constexpr TSVector muzzle{0, 1.6_fp, 1.4_fp};
    EquipWeapon(burstWeapon);
    TurnTo(Entity->AttackTarget());
    AniMachine().ChangeState("Skill02");
    for (int shot = 0; shot < 8; ++shot) {
      co_await For(0.3_fp);
      Shoot(muzzle, RandomMgr::Get().Range(-20, 20));
    }
    co_await NextFrame();
  }
};

// --- behaviour trees: what each monster does
// Approach(8) walks until the target is 8 m away. Wander(3) wanders for 3 s.

// Stands there until a hero comes near or hits it. Then it fires five homing shots, and wanders.
struct StalkerTree : MonsterTree {  // in the game: AIBehaviorTree_140001
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Attack({TurnToTarget(), PlayAttackClips(), PauseMs(400), ShootFiveTimes(), PauseMs(500), Wander(2.5_fp)});
  }
  BehaviorNode ShootFiveTimes() { return Leaf<StalkerShots>(); }
};

// in the game: AIBehaviorTree_140002
struct FletcherTree : MonsterTree {  // makes a fan of 18 bullets, which fly off together
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({MakeAndReleaseFan(), PauseMs(500)}), Wander(1.4_fp), PauseMs(400)});
  }
  BehaviorNode MakeAndReleaseFan() { return Leaf<FletcherFan>(); }
};

// The base of 140003 and 140004. Both wander, and fire a shot if a hero is in scout range. Unlike other monsters, a hit
// doesn't provoke them.
struct WanderingTree : MonsterTree {
  bool ChangeToAttackState() override {
    return WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  }
};

struct RadiatorTree : WanderingTree {  // in the game: AIBehaviorTree_140003
  BehaviorNode Build() override {
    return Sequence({Wander(2), Attack({TurnToTarget(), ShootAhead(), PauseSecondsWithDraw(1.7_fpf)}), PauseMs(500)});
  }
};

struct SapperTree : WanderingTree {  // in the game: AIBehaviorTree_140004
  BehaviorNode Build() override {
    return Sequence(
        {Wander(2),
         ConditionalSequence{{Provoked(), TargetPresent()}, {TurnToTarget(), ShootAhead(), PauseMs(600, 800)}},
         PauseMs(500)});
  }
};

// Strikes three marked places: one at its target's distance straight ahead, and one on each side of that.
struct BombardierTree : MonsterTree {  // in the game: AIBehaviorTree_140005
  BehaviorNode Build() override {
    warning_radius = AoeRange(markedStrikeWeapon);
    return AttackOrPatrol({TurnToTarget(), Callback([this] { return GetBulletsPos(); }), MarkPlaces(), StrikePlaces(),
                           PauseMs(400), Wander(4), PauseMs(300)});
  }
  BehaviorNode MarkPlaces() { return Leaf<BombardierMarks>(pos); }
  BehaviorNode StrikePlaces() { return Leaf<BombardierStrikes>(pos); }
  bool GetBulletsPos() {  // sets pos. False: there is no target
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return false;
    const CustomTSTransform& at = *Entity->transform;
    const FP distance = at.Position().DistanceTo(target->Position());
    std::vector<TSVector> spots;  // right and ahead of the monster
    for (TSVector& place : pos) {
      const TSVector spot = GetPos(spots, distance);
      spots.push_back(spot);
      place = at.Position() + at.Forward().Normalized() * spot.z + at.Right().Normalized() * spot.x;
    }
    return true;
  }
  // Draws the next spot, as seen from the monster (x: right, z: ahead), again and again while it is too near to the
  // others. The 16th draw holds in any case.
  TSVector GetPos(const std::vector<TSVector>& others, FP distance) const {
    constexpr FP maxDistance = 12;
    const FP nearest = Clamp(distance - 4, 2, maxDistance - 1), farthest = Clamp(distance + 4, nearest, maxDistance);
    for (int rejected = 0;; ++rejected) {
      const FP ahead = RandomMgr::Get().Range(nearest * 1000, farthest * 1000) / 1000;
      if (others.empty()) return {0, 0, distance};  // the first spot has no use for the number drawn above
      const FP aside = Tan(RandomMgr::Get().Range(15, 30)) * ahead;
      const bool isLeft = others.size() == 1;
      const TSVector spot{isLeft ? -aside : aside, 0, ahead};
      const auto overlaps = [&](TSVector other) { return other.DistanceTo(spot) < warning_radius * 2; };
      if (rejected == 15 || std::ranges::none_of(others, overlaps)) return spot;
    }
  }
  Places pos;         // in the world
  FP warning_radius;  // of a strike
};

// in the game: AIBehaviorTree_140006
struct LamplighterTree : MonsterTree {  // sends out six lights that run zigzag over the floor
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol({PlayAttackClips(), PauseMs(1000), SendOutLights(), PauseMs(1000), Wander(2), PauseMs(1000)});
  }
  BehaviorNode SendOutLights() { return Leaf<LamplighterLights>(); }
};

// Fires a spiral of bullets, dashes through its target, and fires another spiral.
struct CoilerTree : MonsterTree {  // in the game: AIBehaviorTree_140007
  BehaviorNode Build() override {
    const auto dash = Leaf<CoilerDash>();
    const auto aimBeyondTarget = [=, this] {
      const ::Entity* const target = Entity->AttackTarget();
      if (!target) return false;
      const TSVector toTarget = target->Position() - Entity->Position();
      dash->endPos = Entity->Position() + toTarget.Normalized() * (toTarget.Length() + 4);
      return true;
    };
    return AttackOrPatrol({Approach(12), TurnToTarget(), FireSpiral(), Callback(aimBeyondTarget), TurnToTarget(), dash,
                           TurnToTarget(), FireSpiral(), PauseMs(200), PauseMs(2500), Wander(3), PauseMs(100)});
  }
  BehaviorNode FireSpiral() { return Leaf<CoilerSpiral>(); }
};

// in the game: AIBehaviorTree_140008
struct CrosserTree : MonsterTree {  // fires three series of crosses: six, four and three of them
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), TurnToTarget(), FireCrosses(6), PauseMs(400), FireCrosses(4),
                           PauseMs(400), FireCrosses(3), PauseMs(1000), Wander(2)});
  }
  BehaviorNode FireCrosses(int count) { return Leaf<CrosserCrosses>(count); }
};

// in the game: AIBehaviorTree_140009
struct WhirlerTree : MonsterTree {  // fires ten waves of three shots, each turned a little further
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({FireTenWaves(), PauseMs(500)}), Wander(2.3_fp), PauseMs(400)});
  }
  BehaviorNode FireTenWaves() { return Leaf<WhirlerWaves>(); }
};

// in the game: AIBehaviorTree_140010
struct RingmasterTree : MonsterTree {  // leaps at its target, and fires three rings and a burst
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence({Attack({TurnToTarget(), LeapOntoTarget(), PauseMs(500), FireRing(15), PauseMs(500), FireRing(25),
                             PauseMs(500), FireRing(15), PauseMs(500), FireBurst()}),
                     Wander(2), PauseMs(400)});
  }
  BehaviorNode LeapOntoTarget() { return Leaf<RingmasterLeap>(); }
  BehaviorNode FireRing(int bullets) {
    const auto showClip = [this] { AniMachine().ChangeState("Skill01"); };
    return ShootRing({.weapon = 14001002, .bullets = bullets, .showClip = showClip});
  }
  BehaviorNode FireBurst() { return Leaf<RingmasterBurst>(); }
};

}  // namespace

void RegisterBeasts140001(const CreatureClasses& all) {
  all.bullets.Add<HomingBullet>(14000101);
  all.bullets.Add<FletcherArrow>(14000201);
  all.bullets.Add<RadiatorBullet>(14000301);
  all.bullets.Add<SapperCharge>(14000401);
  all.bullets.Add<SapperMagneticField>(14000402);
  all.bullets.Add<BombardierShell>(14000501);
  all.bullets.Add<LamplighterLight>(14000601);
  all.bullets.Add<WhirlerBullet>(14000901);
  all.trees.Add<StalkerTree>(140001);
  all.trees.Add<FletcherTree>(140002);
  all.trees.Add<RadiatorTree>(140003);
  all.trees.Add<SapperTree>(140004);
  all.trees.Add<BombardierTree>(140005);
  all.trees.Add<LamplighterTree>(140006);
  all.trees.Add<CoilerTree>(140007);
  all.trees.Add<CrosserTree>(140008);
  all.trees.Add<WhirlerTree>(140009);
  all.trees.Add<RingmasterTree>(140010);
}
