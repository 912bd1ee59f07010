// Monsters 140001 to 140010: Stalker, Fletcher, Radiator, Sapper, Bombardier, Lamplighter, Coiler, Crosser, Whirler and
// Ringmaster. Each has its weapons, its bullets, its attacks, and at last its behaviour tree.
//
// How to read the trees: Approach(8) walks until the target is 8 m away, and Wander(3) wanders for 3 s. Attack({...})
// only runs if a hero is near, or if the monster was hit once. If an attack doesn't run, AttackOrPatrol({...}) wanders,
// but the monster stands still in Sequence({Attack({...}), Wander(2)}). After DontShootAtClipEnd(), the clip of an
// attack only plays, and the steps of the tree make the bullets.
//
// How to read the attacks: Shoot({1, 0, 2}, 45) fires 45 degrees to the right, from a place 1 m to the monster's right
// and 2 m ahead. For(2) waits 2 s. ForActingTime(2) does, too, but its time stands still while all monsters have to, as
// when a boss is introduced. A co_await NextFrame() at the end is part of the monster's timing.
#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/trees/monster_tree.h"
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
#include "shell/app/layers.h"

namespace {

// --- Stalker: fires homing shots

constexpr int stalkerShot = 14000101;  // the weapon of its row

struct StalkerShootFiveTimes : MonsterRoutine {  // old name: AIBehavior_move140001
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    for (int shot = 0; shot < 5; ++shot) {
      if (shot > 0) co_await For(0.2_fp, [this] { TurnToIfStanding(Target()); });
      ShootAimed(Ahead(1));
    }
  }
};

struct StalkerTree : MonsterTree {  // old name: AIBehaviorTree_140001
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // PlayAttackClips() fires it, and so does StalkerShootFiveTimes
    return Attack(
        {TurnToTarget(), PlayAttackClips(), PauseMs(400), Leaf<StalkerShootFiveTimes>(), PauseMs(500), Wander(2.5_fp)});
  }
};

// --- Fletcher: makes a fan of 18 arrows in two rows, which then fly off together

constexpr int fletcherArrow = 14000201;  // the weapon of its row

class FletcherArrow : public BulletBaseEntity {  // old name: Bullet14000201
  void OnTick() override {
    BulletBaseEntity::OnTick();
    const bool isWaiting = !enableToMove;
    if (isWaiting && IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
};

struct FletcherMakeAndReleaseFan : MonsterRoutine {  // old name: AIBehavior_move140002
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(Entity->RowWeapon());
    TurnToIfStanding(Target());
    const FP turnStart = Now();
    while (!TurnControl().RotateOver() && !IsExpire(turnStart, 1)) co_await NextFrame();

    constexpr FP frontRow = 2.5_fp, backRow = 1.5_fp;  // m ahead
    for (int place = 0; place <= 4; ++place) {
      co_await For(0.1_fp);
      MakeArrows(place, frontRow);
      co_await For(0.1_fp);
      MakeArrows(place, backRow);
    }
    co_await NextFrame();
    PlayAttackAnimation();
    ReleaseBullets();
  }
  void MakeArrows(int place, FP ahead) {  // place 0: one arrow in the middle. Others: an arrow on each side
    const FP aside = place * 0.4_fp;
    const int angle = place * 10;
    HoldBullet(ShootAimed({aside, 0, ahead}, angle));
    if (place > 0) HoldBullet(ShootAimed({-aside, 0, ahead}, -angle));
  }
};

struct FletcherTree : MonsterTree {  // old name: AIBehaviorTree_140002
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({Leaf<FletcherMakeAndReleaseFan>(), PauseMs(500)}), Wander(1.4_fp), PauseMs(400)});
  }
};

// --- Radiator and Sapper: wander, and shoot while a hero is in scout range

struct WandererTree : MonsterTree {
  bool ChangeToAttackState() override {  // unlike other monsters, they aren't provoked by a hit
    return WorldMgr::Get()->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  }
};

// --- Radiator: fires a ring of bullets around itself, which fly outward

constexpr int radiatorBullet = 14000301;  // the weapon of its row

class RadiatorBullet : public BulletBaseEntity {  // old name: Bullet14000301
  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (!EntityOwn) return RemoveFromWorld();
    SetDir(MathUtils::getAngle(direction));  // the weapon sets "direction" after it has made the bullet
    RefreshDir();
  }
  void MoveReverse() override { direction = -direction; }
};

struct RadiatorTree : WandererTree {  // old name: AIBehaviorTree_140003
  BehaviorNode Build() override {
    // The random draw changes nothing about the pause. It keeps all later random numbers as they are.
    return Sequence({Wander(2), Attack({TurnToTarget(), ShootAhead(), PauseSecondsWithDraw(1.7_fp)}), PauseMs(500)});
  }
};

// --- Sapper: throws bombs that leave magnetic fields

constexpr int sapperBomb = 14000401;           // the weapon of its row
constexpr int sapperMagneticField = 14000402;  // a bullet

// Leaves a field where it ends. If it ends because its time is up, it leaves two.
class SapperBomb : public StrikingBomb {  // old name: Bullet14000401
  void OnTick() override {
    StrikingBomb::OnTick();
    if (IsRemoved()) return;
    constexpr int lifetime = 26;  // frames
    ++age;
    if (age < lifetime) return;
    End(BulletEnd::Time);
    LeaveMagneticField();
  }
  void OnExplode() override {
    StrikingBomb::OnExplode();
    LeaveMagneticField();
  }
  void LeaveMagneticField() {
    if (!EntityOwn || EntityOwn->IsRemoved()) return;
    const auto field = mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                                                  .WeaponData = WeaponData,
                                                                  .BulletID = sapperMagneticField,
                                                                  .pos = Position(),
                                                                  .rota = 1});  // any heading would do
    if (field && field->DataMgr().RunningAtkData) field->DataMgr().RunningAtkData->SetAttack(0);
  }
  int age = 0;  // frames
};

class SapperMagneticField : public StrikingBomb {  // old name: Bullet14000402
  bool HitWall() const override { return false; }
  void OnTick() override {
    StrikingBomb::OnTick();
    constexpr int lifetime = 201;  // frames
    ++age;
    if (age >= lifetime) End(BulletEnd::Time);
  }
  int age = 0;  // frames
};

struct SapperTree : WandererTree {  // old name: AIBehaviorTree_140004
  BehaviorNode Build() override {
    return Sequence(
        {Wander(2),
         ConditionalSequence{{Provoked(), TargetPresent()}, {TurnToTarget(), ShootAhead(), PauseMs(600, 800)}},
         PauseMs(500)});
  }
};

// --- Bombardier: marks three places, and strikes there a second later

constexpr int bombardierStrike = 14000501;

// Hurts the heroes who stand in it 0.3 s after it has appeared.
class BombardierStrike : public BulletBaseEntity {  // old name: Bullet14000501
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
    const bool isDue = mWorldMgr->CurTime() > startTime + 0.3_fp;
    enableCol = isDue && !wasDue;  // for a single frame
    wasDue = isDue;
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (!enableCol || !target || target->TypeEntity != ETypeEntity::Hero) return;
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
  FP startTime;  // s, of the world
  bool wasDue = false;
};

using ThreePlaces = std::array<TSVector, 3>;

// Old names: AIBehavior_move14000501_Warning, AIBehavior_move14000501_Attack.
struct BombardierMarkAndStrike : MonsterRoutine {
  BombardierMarkAndStrike(::Entity& entity, const ThreePlaces& places)
      : MonsterRoutine(entity),
        places(places),
        marks(places.size(), ReusableEffect(entity, strikeMarkEffect, StrikeMarkSize(bombardierStrike))) {}
  Routine Run() override {
    for (std::size_t i = 0; i < places.size(); ++i) marks[i].Show(places[i] + TSVector{0, 0.1_fp, 0});
    AtEnd("marks", [this] { HideMarks(); });
    PlayAttackAnimation();
    co_await For(1);
    HideMarks();
    co_await NextFrame();
    EquipWeapon(bombardierStrike);
    for (const TSVector place : places) {
      if (const auto strike = Shoot()) strike->SetPosition(place + TSVector{0, 0.15_fp, 0});
    }
  }
  void HideMarks() {
    for (ReusableEffect& mark : marks) mark.Hide();
  }
  const ThreePlaces& places;  // the tree owns and sets them
  std::vector<ReusableEffect> marks;
};

struct BombardierTree : MonsterTree {  // old name: AIBehaviorTree_140005
  BehaviorNode Build() override {
    strikeRadius = AoeRange(bombardierStrike);
    return AttackOrPatrol({TurnToTarget(), Callback([this] { return ChoosePlaces(); }),
                           Leaf<BombardierMarkAndStrike>(places), PauseMs(400), Wander(4), PauseMs(300)});
  }
  // Chooses a place straight ahead, as far away as the target, and a place on each side of it. False: there is no
  // target.
  bool ChoosePlaces() {
    const ::Entity* const target = Entity->AttackTarget();
    if (!target) return false;
    const CustomTSTransform& at = *Entity->transform;
    const FP distance = at.Position().DistanceTo(target->Position());
    DrawDistanceAhead(distance);  // nothing uses this, but without this random draw all later ones would be others
    const TSVector middle{0, 0, distance};
    const TSVector left = DrawSpotAside(-1, distance, {middle});
    const TSVector right = DrawSpotAside(1, distance, {middle, left});
    for (std::size_t i = 0; const TSVector spot : {middle, left, right}) {
      places[i++] = at.Position() + at.Forward().Normalized() * spot.z + at.Right().Normalized() * spot.x;
    }
    return true;
  }
  // Draws a spot as seen from the monster (x: to the right, z: ahead), up to 16 times while it is too near to the
  // others. side: -1 for the left, 1 for the right.
  TSVector DrawSpotAside(int side, FP distance, const std::vector<TSVector>& others) const {
    TSVector spot;
    const auto overlaps = [&](TSVector other) { return other.DistanceTo(spot) < strikeRadius * 2; };
    for (int draw = 0; draw < 16; ++draw) {
      const FP ahead = DrawDistanceAhead(distance);
      spot = {Tan(RandomMgr::Get().Range(15, 30)) * ahead * side, 0, ahead};
      if (std::ranges::none_of(others, overlaps)) break;
    }
    return spot;
  }
  static FP DrawDistanceAhead(FP targetDistance) {
    constexpr FP farthest = 12;
    const FP min = Clamp(targetDistance - 4, 2, farthest - 1), max = Clamp(targetDistance + 4, min, farthest);
    return RandomMgr::Get().Range(min * 1000, max * 1000) / 1000;
  }
  ThreePlaces places;  // in the world
  FP strikeRadius;
};

// --- Lamplighter: sends out six lights that run zigzag over the floor

constexpr int lamplighterLight = 14000601;

// Runs until the end of its zigzag or to a wall, and explodes there. In its first second, also after an explosion, the
// light hurts the target once if the target is near the way that it has run, and nobody else: strikes.h says why.
class LamplighterLight : public BulletBaseEntity {  // old name: Bullet14000601
 public:
  struct Settings {
    Weak<Entity> target;
    FP heading;                          // of the zigzag as a whole
    bool leadsThroughTarget = false;     // one corner of the zigzag is the target's place
    Ref<PureEffectEntity> spark, burst;  // of the monster, which also uses them for its next lights
  };
  void SetUp(Settings all) { settings = std::move(all); }  // right after the bullet was made

 private:
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    enableOverDistance = false;
    if (!EntityOwn) return;
    startFromOwner = EntityOwn->transform->Forward().Normalized() * 2;
    glow = mWorldMgr->CreateEffect<PureEffectEntity>({.pos = EntityOwn->Position(),
                                                      .effPath = "Prefab/Monster/Bullet/Monster_140006_01",
                                                      .caller = EntityOwn.Get()});
    if (glow) glow->PlayOnce(EntityOwn->Position() + startFromOwner, 3000);  // ms
  }
  void CallStart() override {
    BulletBaseEntity::CallStart();
    if (!EntityOwn) return RemoveFromWorld();
    const TSVector owner = EntityOwn->Position();
    PlanZigzag(owner);
    startTime = mWorldMgr->CurTime();
    MoveTo(owner + TSVector{0, 0.5_fp, 0} + startFromOwner);
    constexpr FP untilSpark = 0.1_fp;
    mTimerSys->AddDelayToTrrgger(
        [self = Ref(this)](FP) {
          if (!self->hasExploded && IsUsable(self->settings.spark)) self->settings.spark->SetActive(true);
        },
        untilSpark);
  }
  void PlanZigzag(TSVector owner) {  // with at most ten corners between its start and its end
    constexpr FP length = 12, minAngle = 20, maxAngle = 45, minLeg = 2, maxLeg = 5;
    RandomMgr& random = RandomMgr::Get();
    const TSVector target = settings.target ? settings.target->Position() : owner;
    const TSVector end = owner + TSVector{Sin(settings.heading), 0, Cos(settings.heading)} * length;
    TSVector corner = owner + TSVector{0, 0.2_fp, 0} + startFromOwner;
    corners = {corner};
    bool isToTheRight = random.Range(0, 100) % 2 == 0;
    bool hasToMeetTarget = settings.leadsThroughTarget;
    for (int i = 0; i < 10 && corner.DistanceTo(end) > maxLeg; ++i) {
      if (hasToMeetTarget && corner.DistanceTo(target) < maxLeg) {
        corner = target;
        hasToMeetTarget = false;
      } else {
        const FP aside = random.Range(minAngle, maxAngle);
        const FP angle = settings.heading + (isToTheRight ? aside : -aside);
        corner += TSVector{Sin(angle), 0, Cos(angle)} * random.Range(minLeg, maxLeg);
        isToTheRight = !isToTheRight;
      }
      corners.push_back(corner);
    }
    corners.push_back(end);
  }

  void OnTick() override {
    BulletBaseEntity::OnTick();
    if (IsRemoved() || corners.empty()) return;
    RunOn();
    if (mWorldMgr->CurTime() < startTime + 1) HurtTargetBesideWay();
  }
  void RunOn() {
    if (lastCorner + 1 == corners.size()) {
      Explode();
      return End(BulletEnd::Range);
    }
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsInsideWalls(place)) return Explode();
    const TSVector next = corners[lastCorner + 1];
    constexpr FP metresPerFrame = 1.5_fp;
    if (place.DistanceTo(next) >= 1.2_fp) {
      return MoveTo(place + (next - corners[lastCorner]).Normalized() * metresPerFrame);
    }
    ++lastCorner;
    MoveTo(next);
  }
  void MoveTo(TSVector newPlace) {
    place = newPlace;
    for (const auto& effect : {glow, settings.spark}) {
      if (IsUsable(effect)) effect->SetPosition(place);
    }
  }
  void HurtTargetBesideWay() {
    Entity* const target = settings.target.Get();
    for (std::size_t i = 1; i <= lastCorner && !hasHurtTarget && target; ++i) {
      if (Distance_PointToSegmentInRange(target->Position(), corners[i], corners[i - 1]) >= 1) continue;
      TrigHurt(*target);
      hasHurtTarget = true;
    }
  }
  void OnExplode() override { Explode(); }
  void Explode() {
    if (hasExploded) return;
    hasExploded = true;
    if (IsUsable(settings.spark)) settings.spark->SetActive(false);
    if (IsUsable(settings.burst)) settings.burst->PlayEffect(place, 1900);  // ms
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void ReleaseRefs() override {
    glow = settings.spark = settings.burst = nullptr;
    BulletBaseEntity::ReleaseRefs();
  }
  static bool IsUsable(const Ref<PureEffectEntity>& effect) { return effect && !effect->IsDisposed(); }

  Settings settings;
  TSVector startFromOwner;
  std::vector<TSVector> corners;  // of the zigzag, with its start and its end
  std::size_t lastCorner = 0;     // the one that the light has reached last
  TSVector place;                 // of the light. The bullet itself stays where it was made
  Ref<PureEffectEntity> glow;
  FP startTime;  // s, of the world
  bool hasHurtTarget = false, hasExploded = false;
};

struct LamplighterSendOutLights : MonsterRoutine {  // old name: AIBehavior_move140006
  explicit LamplighterSendOutLights(::Entity& entity)
      : MonsterRoutine(entity),
        sparks(lightCount, ReusableEffect(entity, "Prefab/Monster/Bullet/Monster_140006_00")),
        bursts(lightCount, ReusableEffect(entity, "Prefab/Monster/Bullet/Monster_140006_02")) {}
  Routine Run() override {
    EquipWeapon(lamplighterLight);
    ::Entity* const target = Entity->AttackTarget();
    if (!target) co_return;
    const FP toTarget = MathUtils::getAngle((target->Position() - Entity->Position()).Normalized());
    for (std::size_t i = 0; i < lightCount; ++i) {
      const auto made = Shoot();
      auto* const light = dynamic_cast<LamplighterLight*>(made.Get());
      if (!light) continue;
      light->SetUp({.target = target,
                    .heading = (toTarget + 60 * i) % 360,
                    .leadsThroughTarget = i == 0,
                    .spark = Ref(sparks[i].Effect()),
                    .burst = Ref(bursts[i].Effect())});
    }
  }
  static constexpr std::size_t lightCount = 6;
  std::vector<ReusableEffect> sparks, bursts;  // one for each light
};

struct LamplighterTree : MonsterTree {  // old name: AIBehaviorTree_140006
  BehaviorNode Build() override {
    DontShootAtClipEnd();
    return AttackOrPatrol(
        {PlayAttackClips(), PauseMs(1000), Leaf<LamplighterSendOutLights>(), PauseMs(1000), Wander(2), PauseMs(1000)});
  }
};

// --- Coiler: fires a spiral of bullets, dashes through its target, and fires another spiral

constexpr int coilerBullet = 14000701;

// Makes the spiral around itself, one bullet a frame. Then the bullets fly outward together.
struct CoilerFireSpiral : MonsterRoutine {  // old name: AIBehavior_move140007
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(coilerBullet);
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

struct CoilerDash : RushAhead {  // old name: AIBehavior_move140007Dash
  explicit CoilerDash(::Entity& entity)
      : RushAhead(entity, speedPercent), glow(entity, "Prefab/Monster/Bullet/Monster_120004") {}
  TSVector destination;  // has to be set before each run

 private:
  void Initialize() override {
    constexpr int dashWeapon = 14000702;  // isn't fired
    RushAhead::Initialize();
    EquipWeapon(dashWeapon);
    ShowGlowAhead();
    AtEnd("glow", [this] { glow.Hide(); });
  }
  EAIBehaviorState FrameTick(FP deltaTime) override {
    ShowGlowAhead();
    return RushAhead::FrameTick(deltaTime);
  }
  void ShowGlowAhead() {
    const CustomTSTransform& at = *Entity->transform;
    glow.Show(at.Position() + at.Forward(), at.GetRotation());
  }
  bool CheckEnd() override {
    const bool isThere = Entity->Position().DistanceTo(destination) < 0.6_fp;
    return isThere || RushAhead::CheckEnd();
  }
  FP rushDuration() const override { return 1; }
  static constexpr int speedPercent = 250;
  ReusableEffect glow;
};

struct CoilerTree : MonsterTree {  // old name: AIBehaviorTree_140007
  BehaviorNode Build() override {
    const auto dash = Leaf<CoilerDash>();
    const auto aimBeyondTarget = [=, this] {
      const ::Entity* const target = Entity->AttackTarget();
      if (!target) return false;
      const TSVector toTarget = target->Position() - Entity->Position();
      dash->destination = Entity->Position() + toTarget.Normalized() * (toTarget.Length() + 4);
      return true;
    };
    return AttackOrPatrol({Approach(12), TurnToTarget(), Leaf<CoilerFireSpiral>(), Callback(aimBeyondTarget),
                           TurnToTarget(), dash, TurnToTarget(), Leaf<CoilerFireSpiral>(), PauseMs(200), PauseMs(2500),
                           Wander(3), PauseMs(100)});
  }
};

// --- Crosser: fires crosses of four bullets: first six, then four, and then three of them

constexpr int crosserShot = 12001601;

// Fires a cross in each frame. Each one is turned a little further, by 60 degrees in all.
struct CrosserFireCrosses : MonsterRoutine {  // old name: AIBehavior_move140008
  CrosserFireCrosses(::Entity& entity, int crosses) : MonsterRoutine(entity), crosses(crosses) {}
  Routine Run() override {
    EquipWeapon(crosserShot);
    const int degreesApart = 60 / (crosses - 1);
    for (int i = 0; i < crosses; ++i) {
      const int turn = degreesApart * i - 30;
      for (const int arm : {0, 90, 180, 270}) Shoot({}, turn + arm);
      co_await NextFrame();
    }
  }
  const int crosses;  // at least 2
};

struct CrosserTree : MonsterTree {  // old name: AIBehaviorTree_140008
  BehaviorNode Build() override {
    return AttackOrPatrol({PlayClip("Attack2"), TurnToTarget(), Leaf<CrosserFireCrosses>(6), PauseMs(400),
                           Leaf<CrosserFireCrosses>(4), PauseMs(400), Leaf<CrosserFireCrosses>(3), PauseMs(1000),
                           Wander(2)});
  }
};

// --- Whirler: fires ten waves to three sides, each turned a little further

constexpr int whirlerBullet = 14000901, whirlerBurst = 14000902;

class WhirlerBullet : public BulletBaseEntity {  // old name: Bullet14000901
  void OnExplode() override {
    const bool hasEndedByItself = IsRemoved();  // and other code hasn't disposed it
    if (hasEndedByItself) FireForOwner(whirlerBurst, Position(), transform->GetRotation());
  }
};

struct WhirlerFireWaves : MonsterRoutine {  // old name: AIBehavior_move140009
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(whirlerBullet);
    PlayAttackAnimation();
    co_await TurnToTarget();
    for (int wave = 0; wave < 10; ++wave) {
      co_await ForActingTime(wave == 0 ? 0.1_fp : 0.15_fp);
      for (const int side : {0, 120, 240}) ShootAimed(TSVector::up, 15 * wave + side);
    }
    co_await NextFrame();
  }
};

struct WhirlerTree : MonsterTree {  // old name: AIBehaviorTree_140009
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({Leaf<WhirlerFireWaves>(), PauseMs(500)}), Wander(2.3_fp), PauseMs(400)});
  }
};

// --- Ringmaster: leaps onto its target, and fires three rings and a burst

constexpr int ringmasterLanding = 14001001, ringmasterRingShot = 14001002, ringmasterBurstShot = 14001003;

struct RingmasterLeapAndStrike : LeapAndStrike {  // old name: AIBehavior_move14001001
  explicit RingmasterLeapAndStrike(::Entity& entity) : LeapAndStrike(entity, anywhereInRoom) {}
  Routine Run() override {
    Aim();
    const FP start = Now() + leapDelay;
    for (; Now() < start; co_await NextFrame()) ShowWarning();
    while (!Fly(Now() - start)) co_await NextFrame();
    AniMachine().ForceState("Skill03");
    EquipWeapon(ringmasterLanding);
    Shoot(Ahead(1));
    targetMark.Hide();
    co_await For(1);
  }
  void OnEndIfAlive() override {}  // without the strike of the base class, which also comes after an interruption
  static constexpr FP anywhereInRoom = 99;
};

struct RingmasterFireBurst : MonsterRoutine {  // old name: AIBehavior_move14001003
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr TSVector muzzle{0, 1.6_fp, 1.4_fp};
    EquipWeapon(ringmasterBurstShot);
    TurnTo(Entity->AttackTarget());
    AniMachine().ChangeState("Skill02");
    for (int shot = 0; shot < 8; ++shot) {
      co_await For(0.3_fp);
      const int aside = RandomMgr::Get().Range(-20, 20);  // degrees
      Shoot(muzzle, aside);
    }
    co_await NextFrame();
  }
};

struct RingmasterTree : MonsterTree {  // old name: AIBehaviorTree_140010
  BehaviorNode Build() override {
    EquipWeaponNow(RowWeapon());  // some debuffs take their damage from this weapon
    return Sequence({Attack({TurnToTarget(), Leaf<RingmasterLeapAndStrike>(), PauseMs(500), FireRing(15), PauseMs(500),
                             FireRing(25), PauseMs(500), FireRing(15), PauseMs(500), Leaf<RingmasterFireBurst>()}),
                     Wander(2), PauseMs(400)});
  }
  BehaviorNode FireRing(int bullets) {
    const auto showClip = [this] { AniMachine().ChangeState("Skill01"); };
    return ShootRing({.weapon = ringmasterRingShot, .bullets = bullets, .showClip = showClip});
  }
};

}  // namespace

void RegisterBeasts140001(const CreatureClasses& all) {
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
  all.bullets.Add<HomingBullet>(stalkerShot);
  all.bullets.Add<FletcherArrow>(fletcherArrow);
  all.bullets.Add<RadiatorBullet>(radiatorBullet);
  all.bullets.Add<SapperBomb>(sapperBomb);
  all.bullets.Add<SapperMagneticField>(sapperMagneticField);
  all.bullets.Add<BombardierStrike>(bombardierStrike);
  all.bullets.Add<LamplighterLight>(lamplighterLight);
  all.bullets.Add<WhirlerBullet>(whirlerBullet);
}
