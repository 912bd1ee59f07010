// The patterns in which bullets leave monsters and traps. Offsets are metres to the right, up and forward of the owner.
// Angles are degrees to the right of the owner's heading.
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

FP MonsterVolleys::GetRectifiedAngle(FP spread) const {
  const FP accuracy = Min(mWp->EntSelf->DataEntity->attribute->AccuracyAddPercent.Value(), 1);
  return accuracy > 0 ? Max(spread - spread * accuracy, 0) : spread;
}

FP MonsterVolleys::DrawSpread() const {
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP spread = GetRectifiedAngle(row ? ParseFP(row->sRandomAngle) : FP(0));
  return RandomMgr::Get().Range(-spread, spread);
}

void MonsterVolleys::Aim(const Ref<BulletBaseEntity>& bullet) const { bullet->SetEntTarg(mWp->EntTarget.Get()); }

Ref<BulletBaseEntity> MonsterVolleys::CreateBulletOne(TSVector offset, FP angle) {
  const CustomTSTransform& owner = *mWp->EntSelf->transform;
  const TSVector worldOffset =
      owner.Forward().Normalized() * offset.z + owner.Right().Normalized() * offset.x + TSVector{0, offset.y, 0};
  return CreateBulletOneToWorldTs(owner.Position() + worldOffset, Rotation::Euler(0, owner.GetAngle() + angle, 0));
}

Ref<BulletBaseEntity> MonsterVolleys::CreateBulletOneToWorldTs(TSVector pos, Rotation rot) {
  const int id = mWp->DataMgr().BulletID;
  const auto made = WorldMgr::Get()->CreateEntityByTypeID(id, ETypeEntity::Bullet, pos, rot, {.owner = mWp->EntSelf});
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));  // as each entity of this type is
  const auto& row = mWp->DataMgr().WeapCfg;
  const FP scale = row ? ParseFP(row->sModelScale) : FP(1);
  bullet->SetScale(TSVector{scale, scale, scale});
  bullet->DataMgr().SetShowEff(mWp->DataMgr().BShowCreateBulletEff);
  bullet->Initialize(true);  // true: with the effect at the muzzle
  SetAttackData(*bullet);
  return bullet;
}

void MonsterVolleys::SetAttackData(BulletBaseEntity& bullet) const {
  const auto snapshot =
      Make<BulletAttack>(BulletAttack::Args{.entity = mWp->EntSelf, .bulletid = mWp->DataMgr().BulletID});
  snapshot->SetBackRatio(bullet.KnockBack());
  bullet.AttrSet(snapshot);
}

Ref<BulletBaseEntity> MonsterVolleys::CreateBulletOneInternal(TSVector offset, FP angle) {
  const auto bullet = CreateBulletOne(offset, angle + DrawSpread());
  // CreateBulletOne() has done this already. But it draws random numbers, so the battle would go on differently without
  // the second call.
  SetAttackData(*bullet);
  Aim(bullet);
  return bullet;
}

void MonsterVolleys::CreateBullets() {
  const CAttributeBase& attribute = *mWp->EntSelf->DataEntity->attribute;
  BatchCreateBullets(attribute.Bullet_Forward.Value(), 0);
  BatchCreateBullets(attribute.Bullet_Backward.Value(), 180);
  CreateSideBullets(attribute.Bullet_ForSide.Value());
  CreateLRBullets(attribute.Bullet_Side.Value());
}

// Bullets side by side, which leave in the same direction.
void MonsterVolleys::BatchCreateBullets(int64_t count, FP angle) {
  const FP spread = DrawSpread();
  const FP spacing = count == 2 ? 0.5_fpf : 0.2_fpf;  // m between neighbours. Two bullets are further apart
  const FP width = spacing * (count - 1);
  for (int64_t i = 0; i < count; ++i) Aim(CreateBulletOne({spacing * i - width / 2, 0, 0}, angle + spread));
}

// The bullets share the angle between the owner's heading and his side. The right fan mirrors the left one.
void MonsterVolleys::CreateSideBullets(int64_t count) {
  const FP spread = DrawSpread();  // drawn even if there are no bullets
  if (count <= 0) return;
  const FP step = FP(90) / (count + 1);
  for (int64_t i = 1; i <= count; ++i) Aim(CreateBulletOne({}, spread - step * i));
  for (int64_t i = 1; i <= count; ++i) Aim(CreateBulletOne({}, step * i - spread));
}

// Bullets to the right and to the left. Those of one side are spread along the owner's heading.
void MonsterVolleys::CreateLRBullets(int64_t count) {
  const FP spread = DrawSpread();
  const FP spacing = 0.7_fpf;  // m between neighbours
  const FP width = spacing * (count - 1);
  for (const int side : {90, -90}) {
    for (int64_t i = 0; i < count; ++i) Aim(CreateBulletOne({0, 0, spacing * i - width / 2}, spread + side));
  }
}
