/*
 * Keeps bullets on circles by working out their place anew in each frame from a center and an
 * angle. An orbiting or gathering bullet places itself, while a ring and an orb hold references to
 * bullets they have made and place those. Both lists keep their ended bullets, because the index
 * in the list decides the angle. A gathering bullet needs SetData() before it can circle, and
 * StartTrace() then hands it over to the normal flight.
 */
#include "battle/bullet/orbit_bullet.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"

// --- around a parent bullet

static constexpr FP parentStep = 0.4_fp;  // m a frame

// The direction is read only here. If the parent turns later and then goes, FollowParent() still
// continues along this one. With null, parentPos and parentDir stay as they are.
void OrbitingBullet::SetParentBullet(Ref<BulletBaseEntity> parent) {
  parentBullet = std::move(parent);
  if (!parentBullet) return;
  parentPos = parentBullet->Position();
  parentDir = BulletMover::DirectionOf(parentBullet->transform->GetAngle());
}

void OrbitingBullet::CallStart() {
  BulletBaseEntity::CallStart();
  enableOverDistance = false;
  angle = transform->GetAngle();
  direction = BulletMover::DirectionOf(angle);
  // FollowParent() adds the same step, so the circle keeps its pace after a parent that flew at
  // this speed has gone.
  MoveSpd = parentStep;
}

void OrbitingBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (isParent) {
    SetPosition(Position() + direction * MoveSpd);
    return;
  }
  MoveSpd = 0.8_fp;  // for its view. The bullet itself gets its place below
  FollowParent();
  constexpr int degreesPerFrame = 6;
  angle = (angle + degreesPerFrame) % 360;
  const FP cosine = Cos(angle), sine = Sin(angle);
  // Turns originPos around the vertical axis. With originPos (2, 0, 0), an angle of 90 gives (0,
  // 0, 2). The height of originPos is ignored, so the bullet flies at the parent's height.
  const TSVector turned{originPos.x * cosine - originPos.z * sine, 0, originPos.x * sine + originPos.z * cosine};
  SetPosition(parentPos + turned);
}

void OrbitingBullet::FollowParent() {
  if (!IsDeadOrRemoved(parentBullet.Get())) {
    parentPos = parentBullet->Position();
  } else {
    parentPos += parentDir * parentStep;
  }
}

void OrbitingBullet::ReleaseRefs() {
  parentBullet = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- rings

void CirclingRing::OnAwaked() {
  BulletBaseEntity::OnAwaked();
  const int count = ChildCount();
  // Avoids a division by zero. The ring then has no members, and OnTick() ends it.
  if (count == 0) return;
  degreesApart = FP(360) / count;
  for (int i = 0; i < count; ++i) {
    const TSVector place = NextPlaceOf(i);
    const auto made =
        CreateBullet(WeaponCfg->iSubBulletID, place, Rotation::Euler(0, HeadingAt(place), 0), EntityOwn.Get());
    const Ref<CirclingRingMember> member(dynamic_cast<CirclingRingMember*>(made.Get()));
    // The members made so far stay in the ring. They are still spaced for the whole count, so a
    // gap remains.
    if (!member) {
      Diagnostic::Error("bullet {0} cannot be one of the ring {1}", WeaponCfg->iSubBulletID, IDType);
      return made->RemoveFromWorld();
    }
    members.push_back(member);
  }
}

// With 4 members, degreesApart is 90, so at the start member 1 is at +z from the ring's center.
// The height is fixed and doesn't follow the ring.
TSVector CirclingRing::NextPlaceOf(int index) {
  const FP angle = turned + degreesApart * index;  // from +x toward +z
  const FP x = Position().x + NextRadius() * Cos(angle);
  const FP z = Position().z + NextRadius() * Sin(angle);
  return {x, 1, z};
}

// A quarter turn from the direction outward gives the tangent of the circle.
FP CirclingRing::HeadingAt(TSVector place) const { return MathUtils::getAngle(place - Position()) + 90; }

bool CirclingRing::RotateRing() {
  turned += RotateSpeed() * LogicFrameDeltaFP;
  bool hasMembers = false;
  for (std::size_t i = 0; i < members.size(); ++i) {
    // An ended member keeps its index, so the others don't move up into its gap. It also takes no
    // calls of NextRadius().
    if (members[i]->IsRemoved()) continue;
    members[i]->SetPosition(NextPlaceOf(int(i)));
    hasMembers = true;
  }
  return hasMembers;
}

void CirclingRing::OnTick() {
  BulletBaseEntity::OnTick();
  if (!RotateRing()) DisposeAll();
}

void CirclingRing::OnWeaponBeThrow() {
  for (const auto& member : members) member->OnWeaponBeThrow();
}

void CirclingRing::ReleaseRefs() {
  members.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- shots that gather

void GatheringBullet::SetData(Entity* hero) {
  center = Ref(hero);
  if (!hero) return;
  heading = hero->transform->GetAngle();
  // While this is set, CastRays() looks for no bodies, so a circling shot passes through targets
  // and walls.
  IsInProtecting = true;
  enableProtectTime = false;  // IsInProtecting stays true until StartTrace()
  IgnoreDistanceDestroy = true;
  TraceTargetList.clear();
}

void GatheringBullet::StartTrace(Entity* target) {
  isReleased = true;
  IsInProtecting = false;
  // A negative range means no limit. Without this, TickRaycast() would find flown >= DistanceRange
  // at the first step and end the flight.
  IgnoreDistanceDestroy = DistanceRange < 0;  // its range counts from here
  MoveMgr().flown = 0;
  posBorn = Position();
  if (target) {
    TraceTarget = target;
    TraceTargetList.push_back(target);
    return;
  }
  if (!EntityOwn) return;
  const TSVector fromOwner = Position() - EntityOwn->Position();
  const FP angle = MathUtils::getAngle(TSVector{fromOwner.x, 0, fromOwner.z}.Normalized());
  SetDir(angle);
  transform->SetRotation(Rotation::Euler(0, angle, 0));
  RefreshDir();
}

// Without the weapon, nothing would release a shot that still circles.
void GatheringBullet::OnWeaponBeThrow() {
  if (!isReleased) DisposeAll();
}

void GatheringBullet::OnMove() {
  // Until the release, OnTick() sets the place, and a normal move would push the bullet off its
  // circle.
  if (isReleased) BulletBaseEntity::OnMove();
}

void GatheringBullet::OnTick() {
  BulletBaseEntity::OnTick();
  constexpr int radius = 3, degreesPerSecond = 180;
  constexpr FP height = 0.3_fpf, waitingSeconds = 0.1_fpf;
  // During the wait the bullet already keeps its place beside the hero, but its heading stands
  // still. After that, a full circle takes 2 s.
  const bool waits = waited <= waitingSeconds;
  if (waits) waited += LogicFrameDeltaFP;
  if (isReleased || !EntityOwn || !center) return;
  if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
  const TSVector place = center->Position();
  SetPosition({place.x + radius * Sin(heading), height, place.z + radius * Cos(heading)});
  if (!waits) heading += degreesPerSecond * LogicFrameDeltaFP;
}

void GatheringBullet::ReleaseRefs() {
  center = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- orbs

void OrbWithSatellites::OnInitialize() {
  config = ConfigMgr::GetOrbSatelliteCfgByID(IDType);
  radius = smallestRadius = FP(config.radiusMin) / 1000;
  largestRadius = FP(config.radiusMax) / 1000;
  growthSeconds = FP(config.time2Max) / 1000;
  fullyGrownAt = mTimerSys->AliveTime() + growthSeconds;
  const BaseEntity& from = EntityOwn ? static_cast<BaseEntity&>(*EntityOwn) : *this;
  for (int i = 0; i < config.numSubBullet; ++i) {
    const auto made = mWorldMgr->CreateEntityByTypeID(config.subBulletID, ETypeEntity::Bullet, from.Position(),
                                                      from.transform->GetRotation(),
                                                      {.owner = EntityOwn.Get(), .weaponData = WeaponData});
    // The cast to a reference throws if the configured ID makes an entity that isn't a bullet.
    const Ref<BulletBaseEntity> satellite(&dynamic_cast<BulletBaseEntity&>(*made));
    satellite->Initialize(true);  // with its muzzle effect
    satellite->AttrSet(
        Make<BulletAttack>(BulletAttack::Args{.entity = EntityOwn.Get(), .bulletid = config.subBulletID}));
    satellites.push_back(satellite);
  }
  SetColliderEnable(config.enableCollider);
}

void OrbWithSatellites::OnTick() {
  if (satellites.empty()) return;
  const FP timeLeft = fullyGrownAt - mTimerSys->AliveTime();
  // Grows evenly with time. From 1 m to 3 m in 2 s, with 0.5 s left: 3 + (1 - 3) * 0.5 / 2 = 2.5
  // m. With a growth time of 0, timeLeft is never above 0, so nothing is divided by it.
  radius = timeLeft > 0 ? largestRadius + (smallestRadius - largestRadius) * timeLeft / growthSeconds
                        : Max(radius, largestRadius);
  // Counts the disposed satellites too, so the others keep their distance when one ends.
  const FP degreesApart = FP(360) / int(satellites.size());
  const TSVector center = Position();
  for (std::size_t i = 0; i < satellites.size(); ++i) {
    BulletBaseEntity& satellite = *satellites[i];
    if (satellite.IsDisposed()) continue;
    const FP angle = degreesApart * int(i) + turned;  // from +x toward +z
    satellite.SetPosition({center.x + radius * Cos(angle), satellite.Position().y, center.z + radius * Sin(angle)});
  }
  // The turn is per frame and not per second: 7000 gives 7 degrees a frame.
  turned = (turned + FP(config.angular) / 1000) % 360;
}

// Only lets go of the satellites and doesn't dispose them. OnTick() then finds an empty list and
// does nothing.
void OrbWithSatellites::OnDispose() {
  satellites.clear();
  BulletBaseEntity::OnDispose();
}

void OrbWithSatellites::ReleaseRefs() {
  satellites.clear();
  BulletBaseEntity::ReleaseRefs();
}

// Radii in mm, and the turn in thousandths of a degree for each frame.
OrbSatelliteData ConfigMgr::GetOrbSatelliteCfgByID(int bulletID) {
  if (bulletID != 10210901) return {};
  return {.subBulletID = 10210902, .numSubBullet = 2, .angular = 7000, .radiusMin = 1000, .radiusMax = 1000};
}
