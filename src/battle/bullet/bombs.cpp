#include "battle/bullet/bombs.h"

#include <algorithm>

#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/area_effects.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/events/views.h"
#include "shell/post.h"

void ExplodingBullet::OnAttrSet() {
  const auto& blast = CheckBlastRangeAdd();
  HitEffectScale = (blast.IsAddRange ? blast.AddFactor : FP(0)) + StaffBlastRangeAdd();
  ShowMgr().HitEffectScale = HitEffectScale;
}

void ExplodingBullet::OnExplode() {
  if (!IsReachWall && playDeadEff()) ShowDeadEff();
  TrigEffect();
}

void ExplodingBullet::TrigEffect() {
  FinalRadius = HitEffectScale > 0 ? Radius() * HitEffectScale : Radius();
  const int extraHurt = GetBlastAttackAdd();
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), FinalRadius, EndTarget.Get())) {
    if (WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) continue;
    if (HurtByBuff()) {
      mWorldMgr->SendBuff(target.Get(), RangeDebuffID());
    } else {
      TrigHurt(*target, extraHurt);
    }
  }
}

static constexpr int burnBuff = 9502, shockBuff = 9515;

// The area acts again and again. The interval is in seconds.
static std::shared_ptr<IntervalCheckData> Every(FP interval) {
  return std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = interval});
}

BulletArea AreaLeavingBullet::Area() const {
  return {.FxID = 4000162, .BuffIDs = {burnBuff}, .CheckData = Every(0.1_fpf), .radius = 5};
}
void AreaLeavingBullet::OnExplode() {
  if (!std::exchange(mBombed, true)) AddEffect(Area(), {Position().x, 0, Position().z});
}

BulletArea AreaAtHitBullet::Area() const { return {.FxID = 4000229, .BuffIDs = {shockBuff}, .CheckData = Every(1)}; }
void AreaAtHitBullet::OnHitDelay() {
  BulletBaseEntity::OnHitDelay();
  if (!std::exchange(mBombed, true)) AddEffect(Area(), Position());
}

void StickingBomb::OnAttachToTarget(BaseEntity& host) {
  host.DelayDisposeTime = HostDelayDisposeTime();
  EntHost = Ref<Entity>(dynamic_cast<Entity*>(&host));
  if (EntHost) EndWithHost = false;
  AttachedToTarget = true;
  CMapMgr::Get()->AddEvent(EntityEvent::BeKill, {this, &StickingBomb::OnBeKill});
  CMapMgr::Get()->CacheBullet(*this);  // it may stay longer than its target, but ends with the map
}

void StickingBomb::OnBeKill(const std::string&, int, const EventArgs& args) {
  const auto* const killed = args.size() >= 2 ? args[0].Entity<Entity>() : nullptr;
  if (killed && EntHost && killed->ID == EntHost->ID) OnHostDead(*Ref(EntHost));
}

void StickingBomb::OnHostDead(Entity& host) {
  if (LeaveGround()) {
    host.RemoveFollowEntity(*this);
    X2MBridge::Post(LMEvent_LeaveFollowEntity{.ViewFollow = BaseEntView});
    return;
  }
  TrigEffect();
  // The bomb has left the world's list of bullets, so no tick would dispose it. It disposes itself after this event:
  // during it, the next bomb that hears the event would be left out.
  mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->DisposeAll(); }, 0);
}

void StickingBomb::TrigEffect() {
  if (std::exchange(mBombed, true)) return;
  OnBombEffectBefore();
  AddEffect(Area(), Position());
}

void StickingBomb::OnExplode() {
  if (DisposeBomb()) TrigEffect();
}

void StickingBomb::CallDestroy() {
  if (CMapMgr* const map = CMapMgr::Get()) { map->RemoveEvent(EntityEvent::BeKill, {this, &StickingBomb::OnBeKill}); }
  AreaAtHitBullet::CallDestroy();
}

void StickingBomb::ReleaseRefs() {
  EntHost = nullptr;
  AreaAtHitBullet::ReleaseRefs();
}

void MagneticBullet::FrameTick() {
  AreaAtHitBullet::FrameTick();
  const bool hasHit = mBombed;
  if (!hasHit || IsDisposed()) return;
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), nullptr)) {
    target->BeDrag(Position(), MagneticFactor());
  }
}

void MagneticBullet::OnExplode() {
  if (!IsReachWall) ShowDeadEff();
  TrigEffect();
}

void MagneticBullet::TrigEffect() {
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), EndTarget.Get())) {
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
}

// --- bombs from the air

BulletArea BombFromTheSky::Area() const {
  return {.FxID = 8100006, .BuffIDs = {burnBuff}, .CheckData = Every(0.1_fpf), .radius = 5};
}

void BombFromTheSky::BindFirePos(TSVector upPos, TSVector downPos, std::function<void()> atTop) {
  UpPos = upPos;
  DownPos = downPos;
  SetPosition(upPos);
  climbs = true;
  falls = false;
  onBulletMaxPosY = std::move(atTop);
}

void BombFromTheSky::CallStart() {
  ExplodingBullet::CallStart();
  moveDir = {};
}

void BombFromTheSky::FrameTick() {
  const Ref<BulletBaseEntity> keep(this);
  ExplodingBullet::FrameTick();
  if (IsDisposed()) return;
  if (climbs) Climb();
  if (falls) Fall();
}

void BombFromTheSky::Climb() {
  const FP top = DownPos.y + bulletMaxAniPosY();
  SetPosition({UpPos.x, Position().y + UpSpeed() * LogicFrameDeltaFP, UpPos.z});
  if (Position().y < top) return;
  cacheQuaternion = transform->GetRotation();
  onBulletMaxPosY();
  SetPosition({DownPos.x, top, DownPos.z});
  climbs = false;
  falls = true;
}

void BombFromTheSky::Fall() {
  SetPosition({DownPos.x, Position().y - DownSpeed() * LogicFrameDeltaFP, DownPos.z});
  if (Position().y > DownPos.y) return;
  SetPosition(DownPos);
  falls = false;
  Explode();
}

void BombFromTheSky::Explode() {
  SetActive(false);
  transform->SetRotation(cacheQuaternion);
  const auto places =
      IsRandomSubBullets() ? GetRandomStartPos(Position()) : std::vector(std::size_t(std::max(FxNum(), 0)), Position());
  for (const TSVector place : places) {
    const BulletArea area = Area();
    if (area.FxID >= 1) AddEffect(area, place);
  }
  TrigEffect();
  End(BulletEnd::Hit);
  OverAct();
}

std::vector<TSVector> BombFromTheSky::GetRandomStartPos(TSVector startPos) const {
  std::vector<TSVector> places;
  const FP radius = BulletRadius();
  int tries = 0;  // for the next place
  while (int(places.size()) < FxNum()) {
    ++tries;
    const FP x = RandomMgr::Get().Range(-radius, radius + 1);  // up to 1 unit farther toward +x and +z
    const FP z = RandomMgr::Get().Range(-radius, radius + 1);
    const TSVector place = startPos + TSVector{x, 0, z};
    const auto isApart = [&](TSVector other) { return other.DistanceTo(place) >= MinSubBulletDist(); };
    constexpr int maxTries = 100;  // there may be no place that is far enough from the others
    const bool fits = places.empty() || std::ranges::any_of(places, isApart) || tries >= maxTries;
    if (!fits) continue;
    places.push_back(place);
    tries = 0;
  }
  return places;
}

void BombFromTheSky::ReleaseRefs() {
  onBulletMaxPosY = {};
  ExplodingBullet::ReleaseRefs();
}
