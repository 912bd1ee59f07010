// The special bullets of heroes' weapons, and which ids they have: see the list at the end. Other ids fly like a plain
// BulletBaseEntity.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bombs.h"
#include "battle/bullet/boomerang.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/homing_bullets.h"
#include "battle/bullet/hopping_bullet.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/lightning_bullet.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/bullet/piercing_bullet.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/elem_bomb_data.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_normal.h"
#include "battle/world/entity_classes.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/curve_group.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

namespace {

// --- with a body or a flight of their own

// Hurts more from nearby, and gives more debuffs: three times within 1 m, twice within 2 m.
class PointBlankBlast : public BulletBaseEntity {  // old name: Bullet1090301
  void HurtOnCollision(IAttackable& target, const CustomTSCollision& col) override {
    const auto shape = CellNumbers(WeaponCfg->sHurtShapeParam, '|');  // width, height, radius in thousandths
    const FP ownRadius = WeaponCfg->iHurtShapeType != 0 && shape.size() >= 3 ? FP(shape[2]) / 1000 : FP(0);
    FP targetRadius = 0;
    if (const auto* const box = col.gameObject->GetComponent<CustomTSBoxCollider>()) {
      targetRadius = box->Size().x / 2;
    } else if (const auto* const capsule = col.gameObject->GetComponent<CustomTSCapsuleCollider>()) {
      targetRadius = capsule->Radius();
    }
    const FP distance = col.Entity()->Position().DistanceTo(Position()) - ownRadius - targetRadius;
    const int times = distance <= 1 ? 3 : distance <= 2 ? 2 : 1;
    TrigHurt(target, WeaponCfg->iAttack * (times - 1));
    for (int i = 0; i < times && WeaponCfg->iDebuffID != 0; ++i) {
      mWorldMgr->SendBuff(dynamic_cast<Entity*>(&target), EntityOwn.Get(), WeaponCfg->iDebuffID);
    }
  }
};

class BroadBullet : public BulletBaseEntity {  // has a body of its own size, whatever its row says
  virtual int Radius() const { return 800; }   // of the body, in mm
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr int length = 3;
    OnCreatePhxCapsule(id, length, FP(Radius()) / 1000);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};
class BroadWallPiercingBullet : public BroadBullet {  // old name: Bullet2000320
  int Radius() const override { return 1200; }
  bool HitWall() const override { return false; }
};

// Slows down from 0.5 s after its start until the end of its life. The random speed holds only until CallStart(). It
// decides how fast the bullet slows down, so the bullets of one shot spread along their way.
class DeceleratingBullet : public BulletBaseEntity {  // old name: Bullet1010011
  static constexpr FP lowestSpeed = 1, steadySeconds = 0.5_fp;
  FP slowdown;  // m a second, in each second; 0: the row's life time is too short for it
  FP bornAt;
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    MoveSpd = RandomMgr::Get().Range(FP(8), FP(15));
    const FP time = liveTime - steadySeconds;
    slowdown = time > 0 ? (MoveSpd - lowestSpeed) / time : FP(0);
    bornAt = mWorldMgr->CurTime();
  }
  void OnTick() override {
    const bool slowsDown = slowdown > 0 && mWorldMgr->CurTime() >= bornAt + steadySeconds;
    if (slowsDown) MoveSpd = Max(MoveSpd - slowdown * LogicFrameDeltaFP, lowestSpeed);
  }
};

class LowHoppingBullet : public HoppingBullet {  // old name: Bullet10210101
  FP HopHeight() const override { return 1; }
  bool BouncesOffWalls() const override { return false; }
};

class SwayingBullet : public BulletBaseEntity {  // old name: Bullet10210900
  const CurveGroup* curve = nullptr;             // how far it is beside its line
  FP curveStart;                                 // when this curve began
  TSVector placeOnLine;                          // where the bullet would be if it didn't sway
  void OnAwaked() override {
    constexpr int swayingCurve = 100011;
    curve = BulletMover::FindCurveOrEnd(*this, swayingCurve);
  }
  void OnInitialize() override {
    curveStart = mTimerSys->AliveTime();
    placeOnLine = Position();
  }
  void OnTick() override {
    constexpr int curveSeconds = 1;
    constexpr FP width = 0.6_fp;          // the curve's values are multiplied by it
    constexpr FP fasterAlongZ = 1.23_fp;  // than along x
    if (!curve || IsRemoved()) return;
    const FP now = mTimerSys->AliveTime();
    if (now - curveStart > curveSeconds) curveStart += curveSeconds;
    const FP aside = width * curve->SampleFP((now - curveStart) / curveSeconds);

    BulletMover& mover = MoveMgr();
    const FP step = mover.StepLength(), aheadX = mover.headingX, aheadZ = mover.headingZ;
    placeOnLine += TSVector{aheadX, 0, aheadZ * fasterAlongZ} * step;
    SetPosition(placeOnLine + TSVector{-aheadZ, 0, aheadX} * aside);
    mover.flown += step;
    if (mover.flown >= DistanceRange && !IgnoreDistanceDestroy) OnRangeFlown();
  }
};

// Turns to an enemy near its owner, and not to the owner's target.
class EnemySeekingBullet : public HomingBullet {  // old name: Bullet2000001
  FP mChangeDirInterval() const override { return 0.1_fp; }
  void CallStart() override {
    HomingBullet::CallStart();
    target = EntityOwn ? mWorldMgr->FindTargetThroughWalls(*EntityOwn, EntityOwn->GetScoutRange()) : nullptr;
  }
};

// --- lasers and their segments

class LanternBeam : public LaserBeam {  // old name: Bullet1090001
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
};
class ShortLaser : public LaserBeam {  // ends at the first wall
  int MaxReachWallCnt() const override { return 1; }
};
class LaserFlash : public ShortLaser {  // is there for a single frame
  bool IsLasting() const override { return false; }
};
class OwnAngleLaserFlash : public LaserFlash {  // keeps the rotation that it was made with
  bool CustomRotate() const override { return true; }
};
class LateHurtingLaserSegment : public LaserSegment {  // old name: Bullet1010113
  bool isTrihurtImmediately() const override { return false; }
};
class ThinLaserSegment : public LaserSegment {  // old name: Bullet1010114
  void CallAwake() override {
    LaserSegment::CallAwake();
    SetScale(TSVector{0.3_fp, 0.3_fp, 0.8_fp});
  }
};
class MonsterLaserSegment : public LaserSegment {  // old name: Bullet1010116
  FP DefaultHitInterval() const override { return 3; }
};
// Its critical hits give a debuff, which is drawn for each segment.
class RandomDebuffLaserSegment : public LaserSegment {  // old name: Bullet200032501
  void AttrSet(Ref<BulletAttack> atkData) override {
    constexpr int debuffs[] = {9512, 9513, 9002};
    LaserSegment::AttrSet(atkData);
    if (atkData) atkData->CritDebuffID = debuffs[RandomMgr::Get().Range(0, 3)];
  }
};

// --- bombs

constexpr int shockBuff = 9515;

// The weapon with these bullets joins those that stick by lightning (LightningRodGun).
class LightningRod : public StickingBomb {  // old name: Bullet1010013
  BulletArea Area() const override { return {.FxID = 4000240, .BuffIDs = {shockBuff}, .interval = 1}; }
};
class StickyTimeBomb : public StickingBomb {  // old name: Bullet1010014
  BulletArea Area() const override { return {.FxID = 4000241, .BuffIDs = {shockBuff}}; }
  bool GoesOffWithTarget() const override { return true; }
  FP SecondsOnTarget() const override { return 3; }
};
class TimeBomb : public ExplodingBullet {  // old name: Bullet1010021
  void OnBindPhysics(int) override {}      // touches nothing. So it goes off when its life time is over
};
class ExplodingThrownWeapon : public ExplodingBullet {  // old name: Bullet1010022
  // The thrower's hand is empty until this bullet has ended.
  ThrowersHand hand;
  void OnAwaked() override { hand.Throw(EntityOwn.Get(), IDType); }
  void OnDispose() override {
    ExplodingBullet::OnDispose();
    hand.TakeBack();
  }
};
class BuffBombForTargetsAround : public ExplodingBullet {  // old name: Bullet2000352
  int BuffInPlaceOfDamage() const override { return 70013; }
};
class BuffBombForHitTargetToo : public ExplodingBullet {  // old name: Bullet2000039
  int BuffInPlaceOfDamage() const override { return 9517; }
  void TrigEffect() override {
    ExplodingBullet::TrigEffect();  // leaves out the target that the bullet has hit
    if (EndTarget) mWorldMgr->SendBuff(EndTarget.Get(), BuffInPlaceOfDamage());
  }
};
// Each monster around it loses a share of its own largest HP. A boss loses a share of the shooter's largest HP.
class ElementBomb : public BulletBaseEntity {  // old name: Bullet1010801
  void CallStart() override {
    BulletBaseEntity::CallStart();
    if (const auto data = DataMgr().BombData) MoveSpd = data->mSpeed;
  }
  int64_t GetHurtValue(const Entity& target) const {
    const Entity* const measure = target.TypeEntity == ETypeEntity::Boss ? EntityOwn.Get() : &target;
    return measure ? (FP(measure->HPMaxValue()) * DataMgr().BombData->mAttackRatio).Ceil() : 0;
  }
  void OnReachWall(bool) override {
    const auto data = DataMgr().BombData;  // null: no passive skill has thrown this bomb
    if (!data || data->mElemType == GameBattleElementEnum::eNone) return;
    const auto around = mWorldMgr->GetRoundMonstersByPos(Position(), data->mBombRadius, nullptr);
    for (const auto& target : around) {
      if (!target->CanBeHatred || target->IsInCumulateState) continue;  // a charging monster only gets the buffs
      if (target->AnimComp) target->AnimComp->ForceState("Hitted");
      mWorldMgr->SendHit_Skill(target.Get(), -GetHurtValue(*target), EntityOwn.Get());
    }
    if (!EntityOwn || !EntityOwn->DataEntity) return;
    const auto buffs = EntityOwn->DataEntity->mElemTrigBuffs;
    for (const auto& target : around) {
      if (IsDeadOrRemoved(target.Get()) || !target->CanBeHatred) continue;
      for (const int buff : buffs) {
        if (buff != 0) mWorldMgr->SendBuff(target.Get(), EntityOwn.Get(), buff);
      }
    }
  }
};
class LastShotBomb : public BombFromTheSky {  // old name: Bullet2000052
  FP Radius() const override { return 30; }   // the whole room
};
class SignalGunBomb : public BombFromTheSky {  // old name: Bullet2000053
  bool LeavesAreas() const override { return false; }
};

// --- bullets that leave an area, or carry one along

class BriefAreaBomb : public AreaLeavingBullet {  // old name: Bullet2000335
  BulletArea Area() const override {
    return {.FxID = 4000162, .AutoDeleteTime = 100, .BuffIDs = {70016}, .interval = 0.1_fpf, .radius = 5};
  }
};
class StickingAreaBomb : public AreaLeavingBullet {  // old name: Bullet2001101
  BulletArea Area() const override {
    return {.FxID = 4000180, .AutoDeleteTime = 1000, .BuffIDs = {9504}, .radius = AoeRadius()};
  }
  void OnAttachToTarget(BaseEntity& host) override {
    AreaLeavingBullet::OnAttachToTarget(host);
    OnExplode();  // now, and not when the target releases it
  }
};
// Leaves an area for 2 s. It gives its buffs each second.
template <int effect, int... buffs>
class GroundBomb : public AreaLeavingBullet {  // old names: Bullet101002301, Bullet101002302, Bullet2000037
  BulletArea Area() const override {
    return {.FxID = effect, .AutoDeleteTime = 2000, .BuffIDs = {buffs...}, .interval = 1, .radius = 5};
  }
};
// Hits enemies each half second. Its hits give them a debuff.
template <int effect, int debuff>
class DebuffAreaBullet : public AreaCarryingBullet {  // old names: Bullet2000350, Bullet2000351
  int FxID() const override { return effect; }
  int DebuffID() const override { return debuff; }
  FP CustomHurtInterval() const override { return 0.5_fp; }
  std::vector<int> BuffIDs() const override { return {}; }
  int GetTargetMask() const override { return EffectEntity::Enemies; }
};
class CritPathBullet : public HurtingPathBullet {  // old name: Bullet2000355
  FP HurtRange() const override { return 2; }
  FP HurtInterval() const override { return 1; }
  TSVector GetDirection() const override { return transform->Forward(); }
  FP GetMaxRange() const override { return 10; }
  void TrigHurts() override {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    for (const auto& monster : room->GetCurRoomMonsters()) {
      if (!IsDeadOrRemoved(monster.Get())) TriHurtEntity(*monster);
    }
  }
};

// --- a ring around the hero

// Grows while the hero holds the trigger and has energy, and shrinks otherwise.
class MoonRing : public CirclingRing {  // old name: Bullet2001105
  FP smallestRadius, largestRadius, radius;
  FP share;  // of what is missing to the smallest or largest radius: the radius changes by it in each step
  FP degreesPerSecond = 360;
  Player* Hero() const { return dynamic_cast<Player*>(EntityOwn.Get()); }
  FP RotateSpeed() const override { return degreesPerSecond; }
  FP NextRadius() override {
    const Player* const player = Hero();
    if (!player) return 0;
    const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(player);
    const bool grows = weapon && player->WeaponComp->IsMainWeapon(weapon.Get()) && player->Input.isLongPress &&
                       player->DataEntity->GetCurrentMPValue() > 0;
    if (!grows) degreesPerSecond = 120;  // from now on, also when it grows again
    radius += ((grows ? largestRadius : smallestRadius) - radius) * share;
    return radius = Clamp(radius, smallestRadius, largestRadius);
  }
  void OnAwaked() override {
    CirclingRing::OnAwaked();
    enableOverDistance = false;  // it goes with the hero, wherever he walks
    if (!Hero()) return;
    int init = 0, max = 0;  // mm
    int duration = 0;       // the larger, the more slowly the ring grows
    if (!WeaponData || !WeaponData->TryGetInitAttackRange(init, max, duration)) {
      return Diagnostic::Error("Bullet2001105 解析攻击范围错误");  // the attack range can't be read
    }
    smallestRadius = FP(init) / 1000;
    largestRadius = FP(max) / 1000;
    // The share also depends on how far the two radii are apart. The durations in the tables are chosen for this.
    share = duration > 0 ? Clamp((largestRadius - smallestRadius) / (FP(duration) / 30), 0, 1) : FP(1);
  }
  void OnTick() override {
    RotateRing();
    SetPosition(Hero() ? Hero()->Position() : TSVector::zero);
    for (const auto& member : Members()) {
      member->transform->SetRotation(Rotation::Euler(0, HeadingAt(member->Position()), 0));
    }
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
  void OnWeaponBeThrow() override {
    CirclingRing::OnWeaponBeThrow();
    DisposeAll();
  }
};
class MoonRingMember : public CirclingRingMember {  // old name: Bullet2001106
  bool HitWall() const override { return false; }
  void OnAwaked() override { enableOverDistance = false; }  // as for the ring
  void OnTick() override {
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
  void OnWeaponBeThrow() override { DisposeAll(); }
};

// --- bullets that turn, or make others

class ChainingBullet : public PiercingHomingBullet {  // old name: Bullet2000051
  bool PrefersNewTargets() const override { return true; }
  bool FliesCurves() const override { return false; }
};
class ReturningShot : public ReturningBullet {  // old name: Bullet2000328
  FP InitDis() const override { return 10; }
};
class EmittingThrownWeapon : public BulletEmitter {  // old name: Bullet2000336
 public:
  EmittingThrownWeapon() : BulletEmitter({.secondsBetweenBullets = 0.02_fpf, .degreesBetweenBullets = 30}) {}

 private:
  ThrowersHand hand;
  void OnAwaked() override { hand.Throw(EntityOwn.Get(), IDType); }
  void Dispose() override {
    hand.TakeBack();
    BulletEmitter::Dispose();
  }
};
struct BurstEmitter : BulletEmitter {  // old name: Bullet2000337
  BurstEmitter() : BulletEmitter({.degreesBetweenBullets = 120, .distanceBeforeBurst = 5, .burstSeconds = 0.3_fp}) {}
};
struct StartBurstEmitter : BulletEmitter {  // old name: Bullet16000102
  static constexpr int longerThanItLives = 99;
  StartBurstEmitter() : BulletEmitter({.degreesBetweenBullets = 72, .burstSeconds = longerThanItLives}) {}
};

}  // namespace

void RegisterWeaponBullets(EntityClasses& classes) {
  classes.Add<BroadBullet>(10000000, 10000001);
  classes.Add<BulletBaseEntity>(1010008);
  classes.Add<DeceleratingBullet>(1010011);
  classes.Add<MagneticBullet>(1010012);
  classes.Add<LightningRod>(1010013);
  classes.Add<StickyTimeBomb>(1010014);
  classes.Add<PiercingHomingBullet>(1010016);
  classes.Add<SawBullet>(1010017);
  classes.Add<LightningBullet>(1010018);
  classes.Add<CirclingRing>(1010019);
  classes.Add<CirclingRingMember>(101001901);
  classes.Add<TimeBomb>(1010021);
  classes.Add<ExplodingThrownWeapon>(1010022);
  classes.Add<GatheringBullet>(1010028);
  classes.Add<GroundBomb<4000244, 9518, 9520>>(101002301);
  classes.Add<GroundBomb<4000245, 9517>>(101002302);
  classes.Add<FanAtStartBullet>(1010104);
  classes.Add<LaserSegment>(1010105);
  classes.Add<LaserBeam>(1010106);
  classes.Add<LaserSegment>(1010107, 1010112);
  classes.Add<LateHurtingLaserSegment>(1010113);
  classes.Add<ThinLaserSegment>(1010114);
  classes.Add<MonsterLaserSegment>(1010116);
  classes.Add<LaserSegment>(1010117, 1010118);
  classes.Add<ShortLaser>(1010205);
  classes.Add<ElementBomb>(1010801);
  classes.Add<LaserFlash>(1030119);
  classes.Add<LaserSegment>(103011901);
  classes.Add<LanternBeam>(1090001);
  classes.Add<DamageZone>(1090101);
  classes.Add<DamageZone>(1090201);
  classes.Add<PointBlankBlast>(1090301);
  classes.Add<PointBlankBlast>(1090501);
  classes.Add<EnemySeekingBullet>(2000001);
  for (const int id : {2000019, 2000033, 200003401, 2000038, 200020901, 2000211, 2000212, 2000353}) {
    classes.Add<ExplodingBullet>(id);
  }
  classes.Add<FanAtStartBullet>(2000035, 2000036);
  classes.Add<GroundBomb<6000012, 9518, 9520>>(2000037);
  classes.Add<BuffBombForHitTargetToo>(2000039);
  for (const int id : {2000044, 200032301, 200032303, 200032305, 200032308}) classes.Add<OwnAngleLaserFlash>(id);
  for (const int id : {2000213, 2000332}) classes.Add<LaserFlash>(id);
  classes.Add<ShortLaser>(2000324, 2000325);
  for (const int id : {2000045, 200021301, 200032302, 200032304, 200032306, 200032309, 200032401, 200033201}) {
    classes.Add<LaserSegment>(id);
  }
  classes.Add<RandomDebuffLaserSegment>(200032501);
  classes.Add<AreaCarryingBullet>(2000316);
  classes.Add<BroadWallPiercingBullet>(2000320);
  classes.Add<AreaLeavingBullet>(2000327);
  classes.Add<BriefAreaBomb>(2000335);
  classes.Add<BuffBombForTargetsAround>(2000352);
  classes.Add<StickingAreaBomb>(2001101);
  classes.Add<EnemySeekingBullet>(2001103);
  for (const int id : {2000008, 2000031, 2000338, 2000339}) classes.Add<ForkingBullet>(id);
  classes.Add<BoomerangBullet>(2000021);
  classes.Add<ChainingBullet>(2000051);
  classes.Add<LastShotBomb>(2000052);
  classes.Add<SignalGunBomb>(2000053);
  classes.Add<ReturningShot>(2000328);
  classes.Add<EmittingThrownWeapon>(2000336);
  classes.Add<BurstEmitter>(2000337);
  classes.Add<DebuffAreaBullet<7000003, 70014>>(2000350);
  classes.Add<DebuffAreaBullet<7000005, 70015>>(2000351);
  classes.Add<CritPathBullet>(2000355);
  classes.Add<MoonRing>(2001105);
  classes.Add<MoonRingMember>(2001106);
  classes.Add<LowHoppingBullet>(10210101);
  classes.Add<SwayingBullet>(10210900);
  classes.Add<OrbWithSatellites>(10210901);
  classes.Add<OrbSatellite>(10210902);
  classes.Add<StartBurstEmitter>(16000102);
}
