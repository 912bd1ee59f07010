#include "battle/bullet/bullet_against_heroes.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

void BulletAgainstHeroes::OnCustomCollisionEnter(const CustomTSCollision& col) {
  if (!CanCollide()) return;
  const Ref<BaseEntity> body(col.Entity());
  auto* const living = dynamic_cast<Entity*>(body.Get());
  if (living && living != EntityOwn.Get() && !WorldMgr::IsSameTeam(EntityOwn.Get(), living)) {
    const bool ofHero = EntityOwn && EntityOwn->TypeEntity == ETypeEntity::Hero;
    ofHero || living->TypeEntity == ETypeEntity::Hero ? TrigHurt(*living) : PlayHitEffect(*living);
    EndOrFlyThrough(*living);
  } else if (CheckHitWall(body.Get()) && !body->ReboundBullet && !MoveMgr().HasDestTarget()) {
    EndTarget = nullptr;
    EndTargetNotEntity = body;
    CallReachWall();
  }
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}
