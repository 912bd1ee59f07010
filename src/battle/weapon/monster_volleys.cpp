#include "battle/weapon/monster_volleys.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "platform/text.h"

FP CWeaponBulletCreater::GetRectifiedAngle(FP angleOffset) const {
  const FP accuracy = Min(mWp->EntSelf->DataEntity->attribute->AccuracyAddPercent.Value(), 1);
  return accuracy > 0 ? Max(angleOffset - angleOffset * accuracy, 0) : angleOffset;
}

FP CWeaponBulletCreater::DrawSpread() const {
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP s = GetRectifiedAngle(row ? ParseFP(row->sRandomAngle) : FP(0));
  return RandomMgr::Get().Range(-s, s);
}

void CWeaponBulletCreater::Aim(const Ref<BulletBaseEntity>& bullet) const { bullet->SetEntTarg(mWp->EntTarget.Get()); }

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOne(TSVector offsetpos, FP rota) {
  const CustomTSTransform& at = *mWp->EntSelf->transform;
  const TSVector offset =
      at.Forward().Normalized() * offsetpos.z + at.Right().Normalized() * offsetpos.x + TSVector{0, offsetpos.y, 0};
  return CreateBulletOneToWorldTs(at.Position() + offset, Rotation::Euler(0, at.GetAngle() + rota, 0));
}

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOneToWorldTs(TSVector pos, Rotation rot) {
  const int id = mWp->DataMgr().BulletID;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(id, ETypeEntity::Bullet, pos, rot, {.owner = mWp->EntSelf});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));  // as each entity of this type is
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP scale = row ? ParseFP(row->sModelScale) : FP(1);
  bullet->SetScale(TSVector{scale, scale, scale});
  bullet->DataMgr().SetShowEff(mWp->DataMgr().BShowCreateBulletEff);
  bullet->Initialize(true);
  SetAttackData(*bullet);
  return bullet;
}

void CWeaponBulletCreater::SetAttackData(BulletBaseEntity& bullet) const {
  const auto snapshot =
      Make<CBulletAtkData>(CBulletAtkData::Args{.entity = mWp->EntSelf, .bulletid = mWp->DataMgr().BulletID});
  snapshot->SetBackRatio(bullet.KnockBack());
  bullet.AttrSet(snapshot);
}

Ref<BulletBaseEntity> CWeaponBulletCreater::CreateBulletOneInternal(TSVector offsetpos, FP rota) {
  const auto bullet = CreateBulletOne(offsetpos, rota + DrawSpread());
  SetAttackData(
      *bullet);  // a second time, since it draws random numbers: without it, the battle would go on differently
  Aim(bullet);
  return bullet;
}

void CWeaponBulletCreater::CreateBullets() {
  const CAttributeBase& attribute = *mWp->EntSelf->DataEntity->attribute;
  BatchCreateBullets(attribute.Bullet_Forward.Value(), 0);
  BatchCreateBullets(attribute.Bullet_Backward.Value(), 180);
  CreateSideBullets(attribute.Bullet_ForSide.Value());
  CreateLRBullets(attribute.Bullet_Side.Value());
}

void CWeaponBulletCreater::BatchCreateBullets(int64_t count, FP rotaoffset) {
  const FP r = DrawSpread(), spacing = count == 2 ? 0.5_fpf : 0.2_fpf, width = spacing * (count - 1);
  for (int64_t i = 0; i < count; ++i) Aim(CreateBulletOne({spacing * i - width / 2, 0, 0}, rotaoffset + r));
}

// The bullets share the angle between the owner's heading and his side. The right fan mirrors the left one.
void CWeaponBulletCreater::CreateSideBullets(int64_t count) {
  const FP r = DrawSpread();  // drawn even if there are no bullets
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
