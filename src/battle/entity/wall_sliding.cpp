#include "battle/entity/wall_sliding.h"

#include "battle/entity/entity.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

namespace {

// A living entity stops only steps towards it. So a monster that lands on a hero doesn't hold him. In the town, a thing
// may appear where the hero stands, such as the box with the daily award. It lets him walk out.
bool LetsPass(const CustomTSRaycastHit& hit, TSVector pos, TSVector dir) {
  const Entity* const other = hit.gameObject->EntityAs<Entity>();
  const bool beginsInside = hit.distance == 0;
  if (!other) return beginsInside && BattleContext::Get().InTown();
  constexpr FP sideways = 0.001_fp;  // not 0, since sticks have steps of a thousandth
  return (other->Position() - pos).Dot(dir) <= sideways;
}

}  // namespace

TSVector MoveUtil::GetMoveDelta(BaseEntity& ent, TSVector pos, TSVector originDelta, uint32_t mask, bool moveVertical,
                                bool slipping) {
  const CustomTSCollider* const collider = ent.Body() ? ent.Body()->Collider() : nullptr;
  if (!collider) return originDelta;
  const FP length = originDelta.Length();
  const TSVector dir = originDelta.Normalized();
  FP front = collider->FrontDistance();
  // For a box, the whole depth counts instead of half of it. So an entity with a box stops a little before the wall.
  if (const auto* box = dynamic_cast<const CustomTSBoxCollider*>(collider)) front = box->Size().z;

  // --- the first obstacle
  // The ray starts in the middle of the body. Its front may reach into a wall after a turn, and a ray from inside a
  // wall hits it at once, in every direction.
  TSVector origin = pos + collider->ScaledCenter();
  if (ent.Position().y < 1) origin.y = 0;  // an entity on the ground looks along the floor
  std::optional<CustomTSRaycastHit> obstacle;
  for (const auto& hit : WorldMgr::Get()->PhysicsMgr().RaycastAll(origin, dir, front + length, mask, &ent)) {
    if (!CustomLayerCollisionMatrix::StopEachOther(ent.Body()->Layer(), hit.gameObject->Layer())) continue;
    if (LetsPass(hit, pos, dir)) continue;
    obstacle = hit;
    break;  // the others are farther away
  }

  // --- the step up to it, or along it
  const FP freeLength = obstacle ? Max(obstacle->distance - front, 0) : length;
  const bool isBlocked = freeLength < length;
  if (isBlocked && slipping) {
    if (auto* const entity = dynamic_cast<Entity*>(&ent)) entity->DispatchEvent(EntityEvent::MoveIsBlocked, 0);
    const TSVector alongSurface = dir - obstacle->normal * dir.Dot(obstacle->normal);
    return GetMoveDelta(ent, pos, alongSurface.Normalized() * length, mask, moveVertical);  // doesn't slip once more
  }
  TSVector step = isBlocked ? dir * freeLength : originDelta;
  if (!moveVertical) step.y = 0;
  return step;
}
