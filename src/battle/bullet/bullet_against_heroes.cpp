#include "battle/bullet/bullet_against_heroes.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

// The bullet ends at any enemy, but hurts only heroes. If a hero has thrown it back, it hurts his enemies.
void BulletAgainstHeroes::OnCustomCollisionEnter(const CustomTSCollision& col) {
  if (!CanCollide()) return;
  const Ref<BaseEntity> other(col.Entity());
  auto* const living = dynamic_cast<Entity*>(other.Get());
  if (living && living != EntityOwn.Get() && !WorldMgr::IsSameTeam(EntityOwn.Get(), living)) {
    const bool isFromHero = EntityOwn && EntityOwn->TypeEntity == ETypeEntity::Hero;
    if (isFromHero || living->TypeEntity == ETypeEntity::Hero) {
      TrigHurt(*living);
    } else {
      PlayHitEffect(*living);
    }
    EndOrFlyThrough(*living);
  } else if (EndsAtThing(other.Get())) {
    EndTarget = nullptr;
    EndTargetNotEntity = other;
    CallReachWall();
  }
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}
