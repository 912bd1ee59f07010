#include "battle/bullet/bombs.h"

#include <algorithm>

#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/events/views.h"
#include "shell/post.h"

static constexpr int burnBuff = 9502, shockBuff = 9515;
static constexpr int magnetReach = 3;  // of a MagneticBullet, for its pull and for its explosion

void ExplodingBullet::OnAttrSet() {
  const FP bonus = BlastRangeAdd() + StaffBlastRangeAdd();
  sizeFactor = bonus > 0 ? 1 + bonus : FP(0);
  ShowMgr().HitEffectScale = sizeFactor;
}

void ExplodingBullet::OnExplode() {
  if (!hasShownEnd && playDeadEff()) ShowDeadEff();
  TrigEffect();
}

void ExplodingBullet::TrigEffect() {
  const FP radius = sizeFactor > 0 ? Radius() * sizeFactor : Radius();
  const int extraHurt = GetBlastAttackAdd(), buff = BuffInPlaceOfDamage();
  // The bullet has already hurt the target that it has hit.
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), radius, EndTarget.Get())) {
    if (WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) continue;
    if (buff != 0) {
      mWorldMgr->SendBuff(target.Get(), buff);
    } else {
      TrigHurt(*target, extraHurt);
    }
  }
}

// --- areas

BulletArea AreaLeavingBullet::Area() const {
  return {.FxID = 4000162, .BuffIDs = {burnBuff}, .interval = 0.1_fpf, .radius = 5};
}
void AreaLeavingBullet::OnExplode() {
  if (std::exchange(hasLeftArea, true)) return;
  const TSVector ground{Position().x, 0, Position().z};
  AddEffect(Area(), ground);
}

BulletArea AreaAtHitBullet::Area() const { return {.FxID = 4000229, .BuffIDs = {shockBuff}, .interval = 1}; }
void AreaAtHitBullet::OnHitDelay() {
  BulletBaseEntity::OnHitDelay();
  if (!std::exchange(hasLeftArea, true)) AddEffect(Area(), Position());
}

// --- bombs that stick

void StickingBomb::OnAttachToTarget(BaseEntity& host) {
  host.DelayDisposeTime = SecondsOnTarget();
  target = Ref<Entity>(dynamic_cast<Entity*>(&host));
  if (target) EndWithHost = false;
  AttachedToTarget = true;
  CMapMgr::Get()->AddEvent(EntityEvent::BeKill, {this, &StickingBomb::OnBeKill});
  CMapMgr::Get()->CacheBullet(*this);  // it may stay longer than its target, but ends with the map
}

void StickingBomb::OnBeKill(const std::string&, int, const EventArgs& args) {
  const auto* const killed = args.size() >= 2 ? args[0].Entity<Entity>() : nullptr;
  if (killed && target && killed->ID == target->ID) OnTargetKilled();
}

void StickingBomb::OnTargetKilled() {
  if (!GoesOffWithTarget()) {  // it drops off, and goes off later where it lies
    MoveToTarget();
    std::exchange(target, nullptr)->RemoveFollowEntity(*this);
    X2MBridge::Post(LMEvent_LeaveFollowEntity{.ViewFollow = BaseEntView});
    return;
  }
  GoOff();
  // The bomb has left the world's list of bullets, so no tick would dispose it. It disposes itself after this event:
  // during it, the next bomb that hears the event would be left out.
  mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->DisposeAll(); }, 0);
}

void StickingBomb::Dispose() {
  AreaAtHitBullet::Dispose();  // if the bomb has hit something, it may stick there instead
  // If the bomb's own hit has killed the target, the event BeKill came before the bomb stuck there.
  const bool sticks = AttachedToTarget && !IsDisposed();
  if (sticks && target && target->IsDead()) OnTargetKilled();
}

void StickingBomb::MoveToTarget() {
  if (target) SetPosition(target->Position());
}

void StickingBomb::GoOff() {
  if (std::exchange(hasLeftArea, true)) return;
  MoveToTarget();
  AddEffect(Area(), Position());
}

void StickingBomb::OnExplode() { GoOff(); }

void StickingBomb::CallDestroy() {
  if (CMapMgr* const map = CMapMgr::Get()) map->RemoveEvent(EntityEvent::BeKill, {this, &StickingBomb::OnBeKill});
  AreaAtHitBullet::CallDestroy();
}

void StickingBomb::ReleaseRefs() {
  target = nullptr;
  AreaAtHitBullet::ReleaseRefs();
}

// --- the magnet

void MagneticBullet::FrameTick() {
  AreaAtHitBullet::FrameTick();
  const bool hasHit = hasLeftArea;
  if (!hasHit || IsDisposed()) return;
  constexpr int strength = 5;
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), magnetReach, nullptr)) {
    target->BeDrag(Position(), strength);
  }
}

void MagneticBullet::OnExplode() {
  if (!hasShownEnd) ShowDeadEff();
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), magnetReach, EndTarget.Get())) {
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
}

// --- bombs from the sky

void BombFromTheSky::BindFirePos(TSVector upPos, TSVector downPos, std::function<void()> atTop) {
  UpPos = upPos;
  DownPos = downPos;
  turnOver = std::move(atTop);
  SetPosition(upPos);
  phase = Phase::Climbs;
}

void BombFromTheSky::CallStart() {
  ExplodingBullet::CallStart();
  moveDir = {};
}

void BombFromTheSky::FrameTick() {
  ExplodingBullet::FrameTick();
  if (IsDisposed()) return;
  if (phase == Phase::Climbs) Climb();
  if (phase == Phase::Falls) Fall();  // also in the frame in which it has reached the top
}

void BombFromTheSky::Climb() {
  constexpr int speed = 10;  // m a second
  const FP top = DownPos.y + bulletMaxAniPosY();
  SetPosition({UpPos.x, Position().y + speed * LogicFrameDeltaFP, UpPos.z});
  if (Position().y < top) return;
  rotationBeforeTop = transform->GetRotation();
  turnOver();
  SetPosition({DownPos.x, top, DownPos.z});
  phase = Phase::Falls;
}

void BombFromTheSky::Fall() {
  constexpr int speed = 15;
  SetPosition({DownPos.x, Position().y - speed * LogicFrameDeltaFP, DownPos.z});
  if (Position().y > DownPos.y) return;
  SetPosition(DownPos);
  phase = Phase::HasExploded;
  Explode();
}

// Places for the areas, around the place where the bomb has come down.
static std::vector<TSVector> DrawPlacesAround(TSVector center) {
  constexpr std::size_t count = 9;
  constexpr int reach = 8;        // along x and z
  constexpr int minDistance = 2;  // of any two places
  constexpr int maxTries = 100;   // for each place. The last one holds in any case
  std::vector<TSVector> places;
  int tries = 0;
  while (places.size() < count) {
    ++tries;
    const FP x = RandomMgr::Get().Range(FP(-reach), FP(reach + 1));  // up to 1 m farther toward +x and +z
    const FP z = RandomMgr::Get().Range(FP(-reach), FP(reach + 1));
    const TSVector place = center + TSVector{x, 0, z};
    const auto isTooNear = [&](TSVector other) { return other.DistanceTo(place) < minDistance; };
    if (std::ranges::any_of(places, isTooNear) && tries < maxTries) continue;
    places.push_back(place);
    tries = 0;
  }
  return places;
}

void BombFromTheSky::Explode() {
  SetActive(false);
  transform->SetRotation(rotationBeforeTop);
  if (LeavesAreas()) {
    const BulletArea fire{.FxID = 8100006, .BuffIDs = {burnBuff}, .interval = 0.1_fpf, .radius = 5};
    for (const TSVector place : DrawPlacesAround(Position())) AddEffect(fire, place);
  }
  TrigEffect();
  End(BulletEnd::Hit);
  PlayEnd();
}

void BombFromTheSky::ReleaseRefs() {
  turnOver = {};
  ExplodingBullet::ReleaseRefs();
}
