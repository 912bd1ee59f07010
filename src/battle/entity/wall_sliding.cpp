#include "battle/entity/wall_sliding.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

namespace {

// A living entity stops only steps towards it. So a monster that lands on a hero doesn't hold him.
bool LetsPass(const CustomTSRaycastHit& hit, TSVector pos, TSVector dir) {
  const Entity* const other = hit.gameObject->EntityAs<Entity>();
  constexpr FP across = 0.001_fp;  // about 0: sticks have steps of a thousandth
  return other && (other->Position() - pos).Dot(dir) <= across;
}

// slipping: slides along the obstacle, by a second call without slipping.
TSVector Cast(BaseEntity& ent, TSVector pos, TSVector originDelta, uint32_t mask, bool moveVertical, bool slipping) {
  const CustomTSCollider* const collider = ent.GoLogic ? ent.GoLogic->Collider() : nullptr;
  if (!collider) return originDelta;
  const FP length = originDelta.Length();
  const TSVector dir = originDelta.Normalized();
  FP front = collider->FrontDistance();
  // For a box, its whole depth counts, and not half of it. So it stops a little before the wall.
  if (const auto* box = dynamic_cast<const CustomTSBoxCollider*>(collider)) front = box->Size().z;
  // The ray starts in the middle of the body. Its front may reach into a wall after a turn, and a ray from inside a
  // wall finds no surface.
  TSVector origin = pos + collider->ScaledCenter();
  if (ent.Position().y < 1) origin.y = 0;  // entities on the ground: along the floor

  TSVector final = originDelta;
  std::optional<CustomTSRaycastHit> blocker;
  for (const auto& hit : WorldMgr::Get()->PhysicsMgr().RaycastAll(origin, dir, front + length, mask, &ent)) {
    if (!CustomLayerCollisionMatrix::StopEachOther(ent.GoLogic->Layer(), hit.gameObject->Layer())) continue;
    if (LetsPass(hit, pos, dir)) continue;
    const FP way = Max(hit.distance - front, 0);
    if (way >= length) break;  // the step ends before it
    final = dir * way;
    blocker = hit;
    break;  // hits are sorted by distance
  }
  if (slipping && blocker) {
    if (auto* const entity = dynamic_cast<Entity*>(&ent)) entity->DispatchEvent(EntityEvent::MoveIsBlocked, 0);
    const TSVector slide = dir - blocker->normal * dir.Dot(blocker->normal);  // along the surface
    return Cast(ent, pos, slide.Normalized() * length, mask, moveVertical, false);
  }
  if (!moveVertical) final.y = 0;
  return final;
}

}  // namespace

TSVector MoveUtil::GetMoveDelta(BaseEntity& ent, TSVector pos, TSVector originDelta, uint32_t mask, bool moveVertical,
                                bool slipping) {
  return Cast(ent, pos, originDelta, mask, moveVertical, slipping);
}
