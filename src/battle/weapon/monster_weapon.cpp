#include "battle/weapon/monster_weapon.h"

#include "battle/bullet/bullet_data.h"
#include "battle/bullet/bullet_move.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "platform/text.h"

// --- data

bool CWeaponDataMgr::IsBelongToHero() const { return dynamic_cast<Player*>(mWp->EntSelf); }

void CWeaponDataMgr::Init(int wpID) {
  BulletID = wpID;
  WeapCfg = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(wpID);
  if (IsBelongToHero()) BDizzyRemove = false;
}

void CWeaponDataMgr::OnInit() {
  IsInit = true;
  Entity& owner = *mWp->EntSelf;
  owner.AddEvent(EntityEvent::BeDizzy, {mWp, &WpObj_Base::OnDizzy});
  HoldSpeed(WeapCfg ? ParseFP(WeapCfg->sAttackSpeed) : FP(0));
  ActionData.Act_FightEndEnd.Add({mWp, &WpObj_Base::OnAtkEnd});
  BShowCreateBulletEff = true;
}

void CWeaponDataMgr::DeInit() {
  BShowCreateBulletEff = true;
  IsInit = false;
  Entity& owner = *mWp->EntSelf;
  owner.RemoveEvent(EntityEvent::BeDizzy, {mWp, &WpObj_Base::OnDizzy});
}

void CWeaponDataMgr::HoldSpeed(FP speed) {
  const AnimatorComp* const anim = mWp->EntSelf->AnimComp.Get();
  const FP change = speed - std::exchange(AttackSpeed, speed);
  if (anim && anim->AniFSMMachine) anim->AniFSMMachine->ChangeAttackSpeedAdd(change);
}

// --- attacks

void CWeaponAtkMgr::OnAtkBase() { mWp->BulletCreater().CreateBullets(); }

void CWeaponAtkMgr::OnAtkEnd() {
  BAtkAniEnd = true;
  if (atkEnd) TrigFightEnd();
}

void CWeaponAtkMgr::SetBAtkEnd(bool value) {
  if (!std::exchange(atkEnd, value) && value) TrigFightEnd();
}

void CWeaponAtkMgr::TrigFightEnd() {
  if (BAtkAniEnd) mWp->DataMgr().ActionData.Act_FightEnd();
}

// --- patterns

FP CWeaponBulletCreater::GetRectifiedAngle(FP angleOffset) const {
  const FP accuracy = Min(mWp->EntSelf->DataEntity->attribute->AccuracyAddPercent.Value(), 1);
  return accuracy > 0 ? Max(angleOffset - angleOffset * accuracy, 0) : angleOffset;
}

FP CWeaponBulletCreater::DrawSpread() const {
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP s = GetRectifiedAngle(row ? ParseFP(row->sRandomAngle) : FP(0));
  return RandomMgr::Get().Range(-s, s);
}

void CWeaponBulletCreater::Aim(const Ref<BulletBaseEntity>& bullet) const {
  bullet->SetEntTarg(mWp->EntTarget.Get(), true);
}

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOne(TSVector offsetpos, FP rota, bool) {
  const CustomTSTransform& at = *mWp->EntSelf->transform;
  const TSVector offset =
      at.Forward().Normalized() * offsetpos.z + at.Right().Normalized() * offsetpos.x + TSVector{0, offsetpos.y, 0};
  return CreateBulletOneToWorldTs(at.Position() + offset, Rotation::Euler(0, at.GetAngle() + rota, 0));
}

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOneToWorldTs(TSVector pos, Rotation rot) {
  const int id = mWp->DataMgr().BulletID;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(id, ETypeEntity::Bullet, pos, rot, mWp->EntSelf);
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP scale = row ? ParseFP(row->sModelScale) : FP(1);
  bullet->SetScale(TSVector{scale, scale, scale});
  bullet->DataMgr().SetShowEff(mWp->DataMgr().BShowCreateBulletEff);
  bullet->Initialize(true);
  Arm(*bullet);
  return bullet;
}

void CWeaponBulletCreater::Arm(BulletBaseEntity& bullet) const {
  const auto snapshot =
      Make<CBulletAtkData>(CBulletAtkData::Args{.entity = mWp->EntSelf, .bulletid = mWp->DataMgr().BulletID});
  snapshot->SetBackRatio(bullet.KnockBack());
  bullet.AttrSet(snapshot);
}

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOneInternal(TSVector offsetpos, FP rota, bool bPlaySound) {
  const auto bullet = CreateBulletOne(offsetpos, rota + DrawSpread(), bPlaySound);
  Arm(*bullet);  // once more: it draws, and all players draw as often
  Aim(bullet);
  return bullet;
}

void CWeaponBulletCreater::CreateBullets() {
  const CAttributeBase& attribute = *mWp->EntSelf->DataEntity->attribute;
  BatchCreateBullets(attribute.Bullet_Forward.Value(), 0, 1, false);
  BatchCreateBullets(attribute.Bullet_Backward.Value(), 180, 1, false);
  CreateSideBullets(attribute.Bullet_ForSide.Value());
  CreateLRBullets(attribute.Bullet_Side.Value());
}

void CWeaponBulletCreater::BatchCreateBullets(int64_t count, FP rotaoffset, FP, bool canDrag) {
  const FP r = DrawSpread(), spacing = count == 2 ? 0.5_fpf : 0.2_fpf, width = spacing * (count - 1);
  for (int64_t i = 0; i < count; ++i) {
    const auto bullet = CreateBulletOne({spacing * i - width / 2, 0, 0}, rotaoffset + r);
    Aim(bullet);
    if (canDrag && i == (count - 1) / 2) bullet->IsDragMark = true;
  }
}

void CWeaponBulletCreater::CreateSideBullets(int64_t count) {
  const FP r = DrawSpread();
  if (count <= 0) return;
  const FP step = FP(90) / (count + 1);
  for (int64_t i = 1; i <= count; ++i) Aim(CreateBulletOne({}, r - step * i));
  for (int64_t i = 1; i <= count; ++i) Aim(CreateBulletOne({}, step * i - r));
}

void CWeaponBulletCreater::CreateLRBullets(int64_t count) {
  const FP r = DrawSpread(), spacing = 0.7_fpf;
  const FP width = spacing * (count - 1);
  for (const int side : {90, -90}) {
    for (int64_t i = 0; i < count; ++i) Aim(CreateBulletOne({0, 0, spacing * i - width / 2}, r + side));
  }
}

// --- the weapon

WpObj_Base::WpObj_Base() = default;
WpObj_Base::~WpObj_Base() = default;

Ref<WpObj_Base> WpObj_Base::CreateWeapon(int weaponID) {
  static const auto classes = [] {
    Classes<WpObj_Base> list;
    ListWeaponObjects(list);
    return list;
  }();
  if (weaponID == 0) return nullptr;
  const auto own = classes.Make(weaponID);
  return own ? own : Make<WpObj_Base>();
}

void WpObj_Base::Initialize(Entity& entity, int wpID) {
  EntSelf = &entity;
  _DataMgr.Init(wpID);
  OnInitialize();
  Load();
}

void WpObj_Base::Load() {
  if (_DataMgr.IsInit) return;
  _DataMgr.OnInit();
  OnLoad();
}

void WpObj_Base::UnLoad() {
  if (!_DataMgr.IsInit) return;
  _DataMgr.DeInit();
  OnUnLoad();
}

void WpObj_Base::OnDizzy(const std::string&, int, const EventArgs& args) {
  if (!args.empty() && args[0].As<bool>() && _DataMgr.BDizzyRemove) UnLoad();
}

// --- dashes

void WpObj_SprintBase::OnLoad() {
  mTimerSys = TimerSystem::Get();
  mTimerSys->AddToUpdater("WeaponSprintBase", {this, &WpObj_SprintBase::OnUpdate});
  DataMgr().ActionData.Act_FightStart.Clear();
  DataMgr().ActionData.Act_FightStart.Add({this, &WpObj_SprintBase::OnAttackStartStart});
  DataMgr().ActionData.Act_FightStartEnd.Clear();
  DataMgr().ActionData.Act_FightStartEnd.Add({this, &WpObj_SprintBase::OnAttackStartEnd});
}

void WpObj_SprintBase::OnUnLoad() {
  mTimerSys->RemoveFromUpdater("WeaponSprintBase", {this, &WpObj_SprintBase::OnUpdate});
  DataMgr().ActionData.Act_FightStart.Clear();
  DataMgr().ActionData.Act_FightStartEnd.Clear();
}

void WpObj_SprintBase::OnAttackStartStart() {
  bStart = true;
  percentbefore = 0;
  starttime = mTimerSys->AliveTime() + delaytime;
  const FP facing = EntSelf->transform->GetAngle();
  startpos = EntSelf->Position();
  endpos = FindEnd(startpos, TSVector{Sin(facing), 0, Cos(facing)}.Normalized());
}

TSVector WpObj_SprintBase::FindEnd(TSVector start, TSVector heading) { return start + heading * distance; }

void WpObj_SprintBase::OnUpdate(FP) {
  if (!bStart || mTimerSys->AliveTime() < starttime) return;
  const FP percent = Clamp((mTimerSys->AliveTime() - starttime) / updatetime, 0, 1);
  if (percent == 1) bStart = false;
  Advance((endpos - startpos) * (percent - std::exchange(percentbefore, percent)), percent);
}

void WpObj_SprintBase::Advance(TSVector step, FP) {
  EntSelf->SelfMoveBy(step, false, true);
  OnUpdateMove(step.Length());
}
