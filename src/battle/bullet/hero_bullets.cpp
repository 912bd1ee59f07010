// The bullets of heroes' weapons: which ids have which class. A class that is made for one id has it in its name.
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

// in the game: Bullet1090001
class LanternBeam : public LaserBeam {  // a single straight piece, which keeps its first direction
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  bool CustomRotate() const override { return true; }
  FP LaunchHeight() const override { return 0.5_fp; }
};

// Hurts more from nearby, and gives more debuffs: three times within 1 unit, twice within 2 units.
class PointBlankBlast : public BulletBaseEntity {  // in the game: Bullet1090301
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
      mWorldMgr->SendBuff(dynamic_cast<Entity*>(&target), EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
    }
  }
};

class BroadBullet : public BulletBaseEntity {  // has a body of its own size, whatever its row says
  virtual int Radius() const { return 800; }   // thousandths of a unit
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr int length = 3;
    OnCreatePhxCapsule(id, length, FP(Radius()) / 1000);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};
class BroadWallPiercingBullet : public BroadBullet {  // in the game: Bullet2000320
  int Radius() const override { return 1200; }
  bool HitWall() const override { return false; }
};

// Slows down until the end of its life. A random speed decides by how much, but the bullet starts with its row's speed.
class DeceleratingBullet : public BulletBaseEntity {  // in the game: Bullet1010011
  static constexpr FP EndSpeed = 1;
  static constexpr FP DecelerateStartTime = 0.5_fp;  // s after its start
  FP DecelerateValue;                                // how much slower it gets in a second
  FP startTime;
  bool NeedDec = false;  // it slows down now
  void CallAwake() override {
    BulletBaseEntity::CallAwake();
    MoveSpd = RandomMgr::Get().Range(FP(8), FP(15));  // only until CallStart(), which sets the row's speed
    const FP time = liveTime - DecelerateStartTime;
    DecelerateValue = time > 0 ? (MoveSpd - EndSpeed) / time : FP(0);
    startTime = mWorldMgr->CurTime();
  }
  void OnTick() override {
    NeedDec = NeedDec || mWorldMgr->CurTime() >= startTime + DecelerateStartTime;
    if (NeedDec && DecelerateValue > 0) MoveSpd = Max(MoveSpd - DecelerateValue * LogicFrameDeltaFP, EndSpeed);
  }
};

class LowHoppingBullet : public HoppingBullet {  // in the game: Bullet10210101
  FP MAX_Y() const override { return 1; }
  bool NeedReboundWall() const override { return false; }
};

// in the game: Bullet10210900
class SwayingBullet : public BulletBaseEntity {  // weaves around its line. It is faster along z than along x
  static constexpr int weaveCurve = 100011;
  static constexpr FP onetime = 1;       // s until the curve begins again
  static constexpr FP movedis = 0.6_fp;  // the curve's values are multiplied by it
  const CurveGroup* curve = nullptr;
  FP starttime;          // of the curve
  TSVector straightpos;  // where the bullet would be without weaving
  void OnAwaked() override { curve = BulletMover::FindCurveOrEnd(*this, weaveCurve); }
  void OnInitialize() override {
    starttime = mTimerSys->AliveTime();
    straightpos = Position();
  }
  void OnTick() override {
    if (!curve || IsRemoved()) return;
    const FP now = mTimerSys->AliveTime();
    if (now - starttime > onetime) starttime += onetime;
    BulletMover& mover = MoveMgr();
    const FP aside = movedis * curve->SampleFP((now - starttime) / onetime), step = mover._FrameDist();
    straightpos += TSVector{mover._DeltaX, 0, mover._DeltaY * 1.23_fp} * step;
    SetPosition(straightpos + TSVector{-mover._DeltaY, 0, mover._DeltaX} * aside);
    mover.CurDis += step;
    if (mover.CurDis >= mover.Dist() && !IgnoreDistanceDestroy) CallOverDis();
  }
};

// in the game: Bullet2000001
class EnemySeekingBullet : public HomingBullet {  // turns to an enemy near its owner, and not to the owner's target
  FP mChangeDirInterval() const override { return 0.1_fp; }
  void CallStart() override {
    HomingBullet::CallStart();
    target = EntityOwn ? mWorldMgr->FindTargetThroughWalls(*EntityOwn, EntityOwn->GetScoutRange()) : nullptr;
  }
};

// --- lasers and their segments

// in the game: Bullet1010113
class LateHurtingLaserSegment : public LaserSegment {  // hurts a target only after the first interval
  bool isTrihurtImmediately() const override { return false; }
};
// in the game: Bullet1010114
class ThinLaserSegment : public LaserSegment {  // a thin beam
  void CallAwake() override {
    LaserSegment::CallAwake();
    SetScale(TSVector{0.3_fp, 0.3_fp, 0.8_fp});
  }
};
class MonsterLaserSegment : public LaserSegment {       // in the game: Bullet1010116
  FP DefaultHitInterval() const override { return 3; }  // s
};
class ShortLaser : public LaserBeam {  // ends at the first wall
  int MaxReachWallCnt() const override { return 1; }
};
class LaserFlash : public ShortLaser {  // is there for a single frame
  bool IsContinus() const override { return false; }
};
class OwnAngleLaserFlash : public LaserFlash {  // keeps the rotation that it was made with
  bool CustomRotate() const override { return true; }
};
// in the game: Bullet200032501
class RandomDebuffLaserSegment : public LaserSegment {  // a random debuff for critical hits, drawn for each segment
  void AttrSet(Ref<BulletAttack> atkData) override {
    constexpr int debuffs[] = {9512, 9513, 9002};
    LaserSegment::AttrSet(atkData);
    if (atkData) atkData->CritDebuffID = debuffs[RandomMgr::Get().Range(0, 3)];
  }
};

// --- bombs

// in the game: Bullet1010013
class LightningRod : public StickingBomb {  // leaves its area when it ends
  BulletArea Area() const override { return AreaOf(4000240); }
  bool DisposeBomb() const override { return true; }

 protected:
  BulletArea AreaOf(int fxID) const {
    BulletArea area = StickingBomb::Area();
    area.FxID = fxID;
    return area;
  }
};
// in the game: Bullet1010014
class StickyTimeBomb : public LightningRod {  // goes off after 3 s on its target, or when the target dies
  BulletArea Area() const override {
    BulletArea area = AreaOf(4000241);
    area.CheckData = nullptr;  // acts once
    return area;
  }
  bool LeaveGround() const override { return false; }
  FP HostDelayDisposeTime() const override { return 3; }
  void OnBombEffectBefore() override {
    if (EntHost) SetPosition(EntHost->Position());
  }
};
// in the game: Bullet1010021
class TimeBomb : public ExplodingBullet {  // has no collider, and goes off when its time is up
  void OnBindPhysics(int) override {}
};
// A thrown weapon. Its thrower has it back in his hand when all weapons that he has thrown have ended.
template <class Kind>
class ThrownWeapon : public Kind {
  Weak<Entity> thrower;
  void OnAwaked() override {
    Kind::OnAwaked();
    thrower = Kind::EntityOwn;
    if (thrower) thrower->AddNeedReturnBullet(Kind::IDType);
  }

 protected:
  void MoveReturn() {
    const Weak<Entity> owner = std::exchange(thrower, {});
    if (owner) owner->RemoveNeedReturnBullet(Kind::IDType);
  }
};
class ExplodingThrownWeapon : public ThrownWeapon<ExplodingBullet> {  // in the game: Bullet1010022
  void OnDispose() override {
    ThrownWeapon::OnDispose();
    MoveReturn();
  }
};
class BuffBomb : public ExplodingBullet {  // gives RangeDebuffID() in place of damage
  bool HurtByBuff() const override { return true; }
};
class BuffBombForHitTargetToo : public BuffBomb {  // in the game: Bullet2000039
  int RangeDebuffID() const override { return 9517; }
  void TrigEffect() override {
    BuffBomb::TrigEffect();  // leaves out the target that the bullet has hit
    if (EndTarget) mWorldMgr->SendBuff(EndTarget.Get(), RangeDebuffID());
  }
};
class BuffBombForTargetsAround : public BuffBomb {  // in the game: Bullet2000352
  int RangeDebuffID() const override { return 70013; }
};
// in the game: Bullet2000335
class BriefAreaBomb : public AreaLeavingBullet {  // its area is gone at once
  BulletArea Area() const override {
    BulletArea area = AreaLeavingBullet::Area();
    area.BuffIDs = {70016};
    area.AutoDeleteTime = 100;  // ms
    area.AutoRelease = true;
    return area;
  }
};
// in the game: Bullet2001101
class StickingAreaBomb : public AreaLeavingBullet {  // leaves its area when it sticks to a target, or else at its end
  BulletArea Area() const override {
    return {.FxID = 4000180, .AutoDeleteTime = 1000, .BuffIDs = {9504}, .radius = AoeRadius()};
  }
  void OnAttachToTarget(BaseEntity& host) override {
    AreaLeavingBullet::OnAttachToTarget(host);
    OnExplode();
  }
};
// A bomb of an element, thrown by a passive skill. Each monster around it loses a share of its own maximum HP. A boss
// loses a share of the shooter's maximum HP.
class ElementBomb : public BulletBaseEntity {  // in the game: Bullet1010801
  void CallStart() override {
    BulletBaseEntity::CallStart();
    if (const auto data = DataMgr().BombData) MoveSpd = data->mSpeed;
  }
  int64_t GetHurtValue(const Entity& target) const {
    const Entity* const measure = target.TypeEntity == ETypeEntity::Boss ? EntityOwn.Get() : &target;
    return measure ? (FP(measure->HPMaxValue()) * DataMgr().BombData->mAttackRatio).Ceil() : 0;
  }
  void OnReachWall(bool) override {
    const auto data = DataMgr().BombData;
    if (!data || data->mElemType == GameBattleElementEnum::eNone) return;
    const auto around = mWorldMgr->GetRoundMonstersByPos(Position(), data->mBombRadius, nullptr);
    for (const auto& target : around) {
      if (!target->CanBeHatred || target->IsInCumulateState) continue;  // a charging monster only gets the buffs
      if (target->AnimComp) target->AnimComp->ForceState("Hitted");
      mWorldMgr->SendHit_Skill(target.Get(), -GetHurtValue(*target));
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
// in the game: Bullet2000052
class LastShotBomb : public BombFromTheSky {  // hurts monsters within 30 units
  FP Radius() const override { return 30; }
};
// in the game: Bullet2000053
class SignalGunBomb : public BombFromTheSky {  // only explodes, and leaves no area
  BulletArea Area() const override { return {}; }
  int FxNum() const override { return 1; }
  bool IsRandomSubBullets() const override { return false; }
};
// in the game: Bullet2000355
class CritPathBullet : public HurtingPathBullet {  // hurts the room's monsters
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
class DebuffShape : public AreaCarryingBullet {  // hits enemies each half second, and its hits give DebuffID()
  FP CustomHurtInterval() const override { return 0.5_fp; }
  std::vector<int> BuffIDs() const override { return {}; }
  int GetTargetMask() const override { return EffectEntity::Enemies; }
};
class DebuffAreaBulletA : public DebuffShape {  // in the game: Bullet2000350
  int FxID() const override { return 7000003; }
  int DebuffID() const override { return 70014; }
};
class DebuffAreaBulletB : public DebuffShape {  // in the game: Bullet2000351
  int FxID() const override { return 7000005; }
  int DebuffID() const override { return 70015; }
};

// A ring around the hero. It grows while he holds the trigger and has energy, and shrinks otherwise.
class MoonRing : public CirclingRing {
  FP m_initRadius, m_maxRadius, m_curRadius;
  FP m_lerpAmount;  // each call of Radius() changes the radius by this share of what is missing
  FP m_rotateSpd = 360;
  Player* Hero() const { return dynamic_cast<Player*>(EntityOwn.Get()); }
  FP RotateSpeed() const override { return m_rotateSpd; }
  FP Radius() override {
    const Player* const player = Hero();
    if (!player) return 0;
    const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(player);
    const bool grows = weapon && player->WeaponComp->IsMainWeapon(weapon.Get()) && player->Input.isLongPress &&
                       player->DataEntity->GetCurrentMPValue() > 0;
    if (!grows) m_rotateSpd = 120;  // from now on, also when it grows again
    m_curRadius += ((grows ? m_maxRadius : m_initRadius) - m_curRadius) * m_lerpAmount;
    return m_curRadius = Clamp(m_curRadius, m_initRadius, m_maxRadius);
  }
  void OnAwaked() override {
    CirclingRing::OnAwaked();
    if (!Hero()) return;
    int init = 0, max = 0;  // thousandths of a unit
    int duration = 0;       // the larger, the more slowly the ring grows
    if (!WeaponData || !WeaponData->TryGetInitAttackRange(init, max, duration)) {
      return Diagnostic::Error("Bullet2001105 解析攻击范围错误");  // the attack range can't be read
    }
    m_initRadius = FP(init) / 1000;
    m_maxRadius = FP(max) / 1000;
    m_lerpAmount = duration > 0 ? Clamp((m_maxRadius - m_initRadius) / (FP(duration) / 30), 0, 1) : FP(1);
  }
  void OnTick() override {
    RotateRing();
    SetPosition(Hero() ? Hero()->Position() : TSVector::zero);
    for (const auto& member : Members()) {
      member->transform->SetRotation(Rotation::Euler(0, GetSubAngle(member->Position()), 0));
    }
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
  void OnWeaponBeThrow() override {
    CirclingRing::OnWeaponBeThrow();
    DisposeAll();
  }
};

// in the game: Bullet2001106
class MoonRingMember : public CirclingRingMember {  // ends when its owner dies or throws the weapon away
  bool HitWall() const override { return false; }
  void OnTick() override {
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
  }
  void OnWeaponBeThrow() override { DisposeAll(); }
};

// --- bullets that turn, or split

// in the game: Bullet2000051
class ChainingBullet : public PiercingHomingBullet {  // flies from one target to the next without a curve
  bool IsIgnoreHasAttackTarget() const override { return true; }
  FP TotalAngle() const override { return 360; }  // without a curve, nothing uses it
  bool IsOpenInCurveAni() const override { return false; }
};
// in the game: Bullet2000328
class ReturningShot : public ReturningBullet {  // turns round after 10 units
  FP InitDis() const override { return 10; }
};
class EmittingThrownWeapon : public ThrownWeapon<BulletEmitter> {  // in the game: Bullet2000336
  void Dispose() override {
    MoveReturn();
    ThrownWeapon::Dispose();
  }
};
// in the game: Bullet2000337
class BurstEmitter : public BulletEmitter {  // after each 5 units, makes several bullets at once
  FP Interval() const override { return 0; }
  FP DeltaAngle() const override { return 120; }
  FP IntervalDis() const override { return 5; }
  FP EmitBulletNeedTime() const override { return 0.3_fp; }
};
// in the game: Bullet16000102
class StartBurstEmitter : public BulletEmitter {  // makes several bullets at once, only at its start
  FP Interval() const override { return 0; }
  FP DeltaAngle() const override { return 72; }
  FP EmitBulletNeedTime() const override { return 99; }  // s
};

// --- bombs that leave an area on the ground. It gives its buffs each second, for 2 s

class GroundBomb : public AreaLeavingBullet {
 protected:
  BulletArea AreaWith(int fxID, std::vector<int> buffs) const {
    BulletArea area = AreaLeavingBullet::Area();
    area.FxID = fxID;
    area.AutoDeleteTime = 2000;  // ms
    area.BuffIDs = std::move(buffs);
    area.CheckData = std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = 1});
    return area;
  }
};
class GroundBombA : public GroundBomb {  // in the game: Bullet101002301
  BulletArea Area() const override { return AreaWith(4000244, {9518, 9520}); }
};
class GroundBombB : public GroundBomb {  // in the game: Bullet101002302
  BulletArea Area() const override { return AreaWith(4000245, {9517}); }
};
class GroundBombC : public GroundBomb {  // in the game: Bullet2000037
  BulletArea Area() const override { return AreaWith(6000012, {9518, 9520}); }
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
  classes.Add<GroundBombA>(101002301);
  classes.Add<GroundBombB>(101002302);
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
  classes.Add<GroundBombC>(2000037);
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
  classes.Add<DebuffAreaBulletA>(2000350);
  classes.Add<DebuffAreaBulletB>(2000351);
  classes.Add<CritPathBullet>(2000355);
  classes.Add<MoonRing>(2001105);
  classes.Add<MoonRingMember>(2001106);
  classes.Add<LowHoppingBullet>(10210101);
  classes.Add<SwayingBullet>(10210900);
  classes.Add<OrbWithSatellites>(10210901);
  classes.Add<OrbSatellite>(10210902);
  classes.Add<StartBurstEmitter>(16000102);
}
