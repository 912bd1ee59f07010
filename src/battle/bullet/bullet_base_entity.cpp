#include "battle/bullet/bullet_base_entity.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"
#include "shell/post.h"

// The row of a bullet. An id without a row gets a row of zeros.
static Row<TWeapon_weapon> RowOf(int id) {
  static const TWeapon_weapon none{};
  const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(id);
  return row ? row : Row<TWeapon_weapon>(&none);
}

BulletBaseEntity::BulletBaseEntity()
    : _MoveMgr(Make<BulletMover>()), _DataMgr(Make<BulletState>()), _ShowMgr(Make<BulletEffects>()) {
  TypeEntity = ETypeEntity::Bullet;
  _DataMgr->Init(*this);
  _ShowMgr->Init(*this);
}
BulletBaseEntity::~BulletBaseEntity() = default;

// --- coming into the world

void BulletBaseEntity::CallAwake() {
  BaseEntity::CallAwake();
  WeaponCfg = RowOf(IDType);
  if (WeaponCfg->iWeaponID == 0) {
    Diagnostic::Error("BulletBaseEntity init config error :{0}", IDType);
    RemoveFromWorld();
  }
  liveTime = FP::FromFloat(float(WeaponCfg->iAliveTime) / 1000);  // not FP(…) / 1000, which rounds differently
  aliveTime = 0;
  DistanceRange = CellNumber(WeaponCfg->sDistance);
  posBorn = Position();
  rotBorn = transform->GetRotation();
  mTimerSys = TimerSystem::Get();
  OnAwaked();
  // These replace what OnAwaked() may have set.
  ThroughEntity = CDT_Weapon_Weapon::bThroughEntity(*WeaponCfg);
  ProtectTime = CDT_Weapon_Weapon::GetProtectTime(*WeaponCfg);
  _MoveMgr->Init(*this);
  if (const CAttributeBase* const owner = OwnerAttribute()) CritThrough = owner->CritThrough.Value() > 0;
  IgnoreDistanceDestroy = DistanceRange < 0;
}

bool BulletBaseEntity::OnBeforePhysics(int id) {
  WeaponCfg = RowOf(IDType);
  if (WeaponCfg->iWeaponID != 0 && WeaponCfg->iBallistic != BulletMover::eRaycast) return true;
  GoLogic = Make<LogicGo>(id);  // without a collider: its rays find the targets
  Body()->BindEntity(*this);
  Body()->AddComponent(transform);
  Body()->SetLayer(CLayerMgr::Bullet);
  return false;
}

void BulletBaseEntity::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  TSVector size;  // of a box: width, height, length. A capsule has its radius in x, and its length in y
  const auto thousandths = CellNumbers(WeaponCfg->sHurtShapeParam, '|');
  if (thousandths.size() >= 3) size = TSVector{thousandths[0], thousandths[1], thousandths[2]} / 1000;
  constexpr int capsule = 1, box = 2;
  switch (WeaponCfg->iHurtShapeType) {
    case capsule: OnCreatePhxCapsule(id, size.y, size.x); break;
    case box: OnCreatePhxBox(id, size); break;
    default: BaseEntity::OnBindPhysics(id);  // a capsule of a fixed size
  }
  Body()->SetLayer(CLayerMgr::Bullet);
}

void BulletBaseEntity::SetColliderEnable(bool enable) {
  if (Body()) Body()->SetLayer(enable ? CLayerMgr::Bullet : CLayerMgr::Hide);
}

void BulletBaseEntity::OnSetScale(FP scale) {
  BaseEntity::OnSetScale(scale);
  _ShowMgr->HitEffectScale = scale;
}

// Moves a new bullet away from a wall or a rock beside it. Its shooter may stand nearer to them than the bullet is
// wide. Then the bullet would touch them at its start, and end there.
static void MoveOffWalls(BulletBaseEntity& bullet) {
  const auto* const capsule = bullet.Body() ? bullet.Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  if (!capsule) return;
  const auto distanceToWall = [](TSVector from, TSVector direction, FP maxDistance) {
    constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
    const auto wall = WorldMgr::Get()->PhysicsMgr().Raycast({from.x, 0, from.z}, direction, maxDistance, walls);
    return wall ? wall->distance : maxDistance;
  };

  // Some bullets start a few metres ahead of their shooter. Behind a rock, they still end, since the rock is cover.
  if (bullet.EntityOwn) {
    const TSVector shooter = bullet.EntityOwn->Position(), start = bullet.Position();
    const TSVector way{start.x - shooter.x, 0, start.z - shooter.z};
    if (distanceToWall(shooter, way.Normalized(), way.Length()) < way.Length()) return;
  }

  const FP gap = capsule->Radius() + 0.01_fp;  // that the middle of the bullet needs on each side
  for (const TSVector axis : {TSVector::right, TSVector::forward}) {
    const FP ahead = distanceToWall(bullet.Position(), axis, gap * 2),
             behind = distanceToWall(bullet.Position(), -axis, gap * 2);
    const bool fits = ahead + behind >= gap * 2;  // otherwise it would get into the opposite wall
    if (fits) bullet.SetPosition(bullet.Position() + axis * (Min(ahead, gap) - Min(behind, gap)));
  }
}

void BulletBaseEntity::Initialize(bool bShow) {
  WeaponCfg = RowOf(IDType);
  const bool fliesOff = CellDecimal(WeaponCfg->sSpeed) > 0;  // a strike stays on its mark on the floor
  if (fliesOff && HitWall() && !CDT_Weapon_Weapon::bThroughWall(*WeaponCfg)) MoveOffWalls(*this);
  _DataMgr->DeadDelay = FP(WeaponCfg->iDeadDelay) / 1000;
  if (bShow && _DataMgr->mShowCreateEff) _ShowMgr->PlayMuzzleEffect();
  OnInitialize();
}

void BulletBaseEntity::AttrSet(Ref<BulletAttack> atkData) {
  _DataMgr->InitAtkData(std::move(atkData), WeaponCfg->sAttributes);
  OnAttrSet();
}

void BulletBaseEntity::CallStart() {
  BaseEntity::CallStart();
  moveDir = transform->Forward().Normalized();
  RotateSpd = CellDecimal(WeaponCfg->sRotateSpeed);
  MoveSpd = CellDecimal(WeaponCfg->sSpeed);
  if (EntityOwn && EntityOwn->IsMonster()) MoveSpd = Max(MoveSpd + mWorldMgr->MonsterBulletSpdAdd, 0);
  CSoundMgr::LPlaySound(WeaponCfg->iCreateSoundID, Position());
}

Ref<BulletBaseEntity> BulletBaseEntity::CreateBullet(int bulletID, TSVector startPos, Rotation rot, Entity* owner) {
  const auto made = mWorldMgr->CreateEntityByTypeID(bulletID, ETypeEntity::Bullet, startPos, rot,
                                                    {.owner = owner, .weaponData = WeaponData});
  const Ref<BulletBaseEntity> child(&dynamic_cast<BulletBaseEntity&>(*made));
  child->Initialize(true);  // with its muzzle effect
  const bool isOwnerHero = dynamic_cast<Player*>(owner);
  // The bullet of a hero's skill has no weapon. Then the new bullet gets no attack, and hurts nobody.
  if (!isOwnerHero || WeaponData) {
    BulletAttack::Args shot{.entity = owner, .bulletid = bulletID, .hitEffectID = child->HitEffect()};
    if (isOwnerHero) shot.critFac = WeaponData->GetCritFac();
    const auto attack = Make<BulletAttack>(shot);
    if (isOwnerHero) {
      attack->SetBackRatio(WeaponData->GetBackRatio() + child->KnockBack());
      attack->CritDebuffID = WeaponData->GetCritDebuffID();
    }
    child->AttrSet(attack);
    attack->SrcWeaponType = WeaponType::Gun;
  }
  // Staffs have a bonus for the size of their bullets.
  const CAttributeBase* const attribute = owner && owner->DataEntity ? owner->DataEntity->attribute.Get() : nullptr;
  const FP magnify = attribute ? attribute->FazhangBulletMagnifyPercent.Value() : FP(0);
  if (IsFromStaff() && magnify > 0) child->SetScale(1 + magnify);
  return child;
}

Ref<BulletBaseEntity> BulletBaseEntity::FireForOwner(int weaponID, TSVector pos, Rotation rot) {
  if (!EntityOwn || EntityOwn->IsRemoved()) return nullptr;
  const auto weapon = Make<MonsterWeapon>();  // only for this shot: the owner keeps the weapon in his hand
  weapon->EntSelf = EntityOwn.Get();
  weapon->DataMgr().Init(weaponID);
  return weapon->BulletCreater().CreateBulletOneToWorldTs(pos, rot);
}

bool BulletBaseEntity::IsFromStaff() const { return WeaponData && WeaponData->GetSubType() == WeaponSubType::Fazhang; }
FP BulletBaseEntity::AoeRadius() const { return CellDecimal(WeaponCfg->SAoeRange); }
int BulletBaseEntity::HitEffect() const { return WeaponCfg->iHittedEffectID; }
FP BulletBaseEntity::KnockBack() const { return FP(CellNumber(WeaponCfg->sBackRatio)) / 1000; }

const CAttributeBase* BulletBaseEntity::OwnerAttribute() const {
  return EntityOwn && EntityOwn->DataEntity ? EntityOwn->DataEntity->attribute.Get() : nullptr;
}

// --- flight

void BulletBaseEntity::FrameTick() {
  BaseEntity::FrameTick();
  _MoveMgr->TickUpdate(WeaponCfg->iBallistic);
  OnUpdateMove();  // ends the bullet after its time or range
  OnTick();
  _DataMgr->CheckIntervalIfEnable();
  TickDeadDelay();
}

void BulletBaseEntity::OnMove() {
  _MoveMgr->ApplyHeading();
  _MoveMgr->MakeStep();
}

void BulletBaseEntity::OnUpdateMove() {
  aliveTime += LogicFrameDeltaFP;
  if (enableProtectTime && ProtectTime > 0) IsInProtecting = aliveTime <= ProtectTime;
  if (IsRemoved() || IsCached) return;  // it has ended already
  if (enableAliveTime && liveTime > 0 && aliveTime >= liveTime) {
    PlayEnd();
    End(BulletEnd::Time);
  }
  // A bullet without a range may get past the walls. This is wider than any map, and keeps it from flying on for ever.
  constexpr FP largestRange = 500;
  const FP range = enableOverDistance && !IgnoreDistanceDestroy ? DistanceRange : largestRange;
  if ((Position() - posBorn).IsLongerThan(range)) End(BulletEnd::Range);
}

void BulletBaseEntity::SetDir(FP angle) { _MoveMgr->heading = angle; }
void BulletBaseEntity::RefreshDir() { _MoveMgr->ApplyHeading(); }
void BulletBaseEntity::SetEntTarg(Entity* entity) { _MoveMgr->SetTargetEntity(entity); }
void BulletBaseEntity::SetEndPos(TSVector endPos) { _MoveMgr->FlyTo(endPos); }

// --- the end

void BulletBaseEntity::ReachWall(bool showDeadEff, Disposal disposal) {
  if (IsRemoved() || IsInProtecting) return;
  const bool waits = _DataMgr->DeadDelay > 0;
  if (!waits) return EndAtWall(showDeadEff, disposal);
  if (std::exchange(DelayEntered, true)) return;
  MoveSpd = 0;
  waitAfterHit = {.left = _DataMgr->DeadDelay, .showDeadEff = showDeadEff, .disposal = disposal};
  DisposeLogicGo();  // removes the collider: the bullet touches nothing more
  OnHitDelay();
}

void BulletBaseEntity::TickDeadDelay() {
  if (!waitAfterHit || IsRemoved()) return;
  waitAfterHit->left -= LogicFrameDeltaFP;
  if (waitAfterHit->left > 0) return;
  const WaitAfterHit over = *std::exchange(waitAfterHit, std::nullopt);
  if (!IsInProtecting) EndAtWall(over.showDeadEff, over.disposal);
}

void BulletBaseEntity::EndAtWall(bool showDeadEff, Disposal disposal) {
  OnReachWall(showDeadEff);
  const bool isFirstTime = !std::exchange(wasStopped, true);  // if the hit doesn't end the bullet, it comes here again
  hasShownEnd = showDeadEff && isFirstTime;
  if (hasShownEnd) PlayEnd();
  const bool ends = HitWallDispose();
  if (ends) EndedBy = BulletEnd::Hit;
  if (ends && disposal == Disposal::Now) return DisposeAll();
  if (ends) RemoveFromWorld();
  MoveSpd = 0;
}

void BulletBaseEntity::OnHitDelay() { X2MBridge::Send_LMEvent_BulletHitDelay(BaseEntView); }

void BulletBaseEntity::End(BulletEnd why) {
  if (IsRemoved()) return;
  EndedBy = why;
  RemoveFromWorld();
}

void BulletBaseEntity::OnRangeFlown() {
  if (IsRemoved()) return;
  PlayEnd();
  End(BulletEnd::Range);
}

void BulletBaseEntity::PlayEnd() {
  if (WeaponCfg->iDeadSoundID != 0 && BaseEntView) CSoundMgr::LPlaySound(WeaponCfg->iDeadSoundID, Position());
  ShowDeadEff();
}

void BulletBaseEntity::ShowDeadEff() { _ShowMgr->PlayEndEffect(Position(), _ShowMgr->HitEffectScale); }
void BulletBaseEntity::ShowDeadEff(TSVector pos) {
  constexpr int ownSize = 0;
  _ShowMgr->PlayEndEffect(pos, ownSize);
}

void BulletBaseEntity::DisposeAll() {
  const Ref<BulletBaseEntity> keep(this);
  if (IsDisposed()) return;
  if (mWorldMgr) mWorldMgr->RemoveBullet(*this);
  CallDestroy();
}

void BulletBaseEntity::CallDestroy() {
  BaseEntity::CallDestroy();
  Dispose();
  _DataMgr->OnDataDispose();
}

bool BulletBaseEntity::IsEndedByMap() {
  if (mWorldMgr && mWorldMgr->IsMapEnding) EndedBy = BulletEnd::Map;
  if (mWorldMgr && mWorldMgr->IsBattleEnding) EndedBy = BulletEnd::Battle;
  return EndedBy == BulletEnd::Map || EndedBy == BulletEnd::Battle;
}

void BulletBaseEntity::Dispose() {
  TraceTarget = nullptr;
  TraceTargetList.clear();
  const bool sticks = !IsEndedByMap() && WeaponCfg && WeaponCfg->iStayWall == 1;
  if (sticks && !std::exchange(IsCached, true)) {  // it stays visible, and moves with its target or the wall
    BaseEntity* const host = EndTarget ? EndTarget.Get() : EndTargetNotEntity.Get();
    if (host && !host->IsDisposed()) {
      SetActive(true);
      return host->AddFollowEntity(*this);
    }
  }
  BaseEntity::Dispose();
  SetDisposed();
}

void BulletBaseEntity::OnDispose() {
  if (!std::exchange(hasExploded, true) && !IsEndedByMap()) OnExplode();
  if (DisposeCb) DisposeCb(*this);
  BaseEntity::OnDispose();
}

void BulletBaseEntity::ReleaseRefs() {
  EntityOwn = nullptr;
  WeaponData = nullptr;
  _DataMgr->RunningAtkData = nullptr;
  _DataMgr->TargHitData = {};
  DisposeCb = {};
  BaseEntity::ReleaseRefs();
}

// --- children and area effects

// True for damaged rows: the bullets that this bullet makes would make each other without end. Most classes ignore
// iSubBulletID, so the search ends at the first bullet that makes none.
static bool MakesItselfAgain(int bulletID) {
  std::vector<int> generations{bulletID};  // this bullet, those that it makes, those that they make, and so on
  for (int id = RowOf(bulletID)->iSubBulletID; id != 0 && WorldMgr::MakesBullets(id); id = RowOf(id)->iSubBulletID) {
    if (std::ranges::find(generations, id) != generations.end()) return true;
    generations.push_back(id);
  }
  return false;
}

int BulletBaseEntity::ChildCount(int least) const {
  const int count = WeaponCfg->iSubBulletNum;
  if (count < least) return 0;
  constexpr int maxCount = 1000;
  if (count <= maxCount && !MakesItselfAgain(IDType)) return count;
  Diagnostic::Error("bullet {0} cannot make {1} children of the id {2}", IDType, count, WeaponCfg->iSubBulletID);
  return 0;
}

// --- bonuses of the owner

FP BulletBaseEntity::BlastRangeAdd() const {
  const CAttributeBase* const owner = OwnerAttribute();
  return owner && WeaponCfg->iBlast > 0 ? Max(owner->BlastRangeAddPercent.Value(), 0) : FP(0);
}

FP BulletBaseEntity::StaffBlastRangeAdd() const {
  const CAttributeBase* const owner = OwnerAttribute();
  return owner && IsFromStaff() ? Max(owner->FazhangBlastRangeAddPercent.Value(), 0) : FP(0);
}

int BulletBaseEntity::GetBlastAttackAdd() const {
  const CAttributeBase* const owner = OwnerAttribute();
  return owner && WeaponCfg->iBlast > 0 ? int(owner->BlastAttackAdd.ValueCount()) : 0;
}

void BulletBaseEntity::AddEffect(const BulletArea& area, TSVector pos) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(area.FxID);
  if (!fx) return;
  const EffectShapeData shape(*fx);
  const FP bonus = BlastRangeAdd(), staffBonus = StaffBlastRangeAdd(), factor = 1 + bonus;
  const FP radius = area.radius ? *area.radius * factor : shape.radius;
  std::shared_ptr<IntervalCheckData> interval;  // null: the area acts once
  if (area.interval != 0) {
    interval = std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = area.interval});
  }
  const auto effect = mWorldMgr->CreateEffect({.pos = pos,
                                               .center = shape.center,
                                               .size = {shape.width * factor, shape.height * factor, radius},
                                               .effPath = std::string(fx->sPath),
                                               .caller = EntityOwn.Get(),
                                               .AutoDeletLogic = area.AutoDeleteTime,
                                               .shapeType = shape.shapeType,
                                               .intervalData = interval,
                                               .buffs = std::make_shared<std::vector<int>>(area.BuffIDs),
                                               .targetMask = EffectEntity::Enemies,
                                               .fxID = area.FxID,
                                               .extraHurt = GetBlastAttackAdd()});
  if (bonus > 0 || staffBonus > 0) effect->SetScale(factor + staffBonus);
}
