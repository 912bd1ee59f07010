#include "battle/bullet/bombs.h"

#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/effect_entity.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/entity_views.h"

void BulletRangeBomb::OnAttrSet() {
  const auto& blast = CheckBlastRangeAdd();
  HitEffectScale = (blast.IsAddRange ? blast.AddFactor : FP(0)) + StaffBlastAdd();
  ShowMgr().HitEffectScale = HitEffectScale;
}

void BulletRangeBomb::GoOff() {
  if (!IsReachWall && playDeadEff()) ShowDeadEff();
  TrigEffect();
}

void BulletRangeBomb::TrigEffect() {
  FinalRadius = HitEffectScale > 0 ? Radius() * HitEffectScale : Radius();
  const int extraHurt = GetBlastAttackAdd();
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), FinalRadius, EndTarget.Get())) {
    if (WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) continue;
    if (HurtByBuff()) {
      mWorldMgr->SendBuff(target.Get(), RangeDebuffID());
    } else {
      TrigHurt(*target, 0, extraHurt);
    }
  }
}

static std::shared_ptr<IntervalCheckData> Every(FP interval) {
  return std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = interval});
}

BulletArea BulletEndRangeBomb::Area() const {
  return {.FxID = 4000162, .BuffIDs = {9502}, .CheckData = Every(0.1_fpf), .radius = 5};
}
void BulletEndRangeBomb::GoOff() { AddEffect(Area(), {Position().x, 0, Position().z}); }

BulletArea BulletDelayBomb::Area() const { return {.FxID = 4000229, .BuffIDs = {9515}, .CheckData = Every(1)}; }
void BulletDelayBomb::OnHitDelay() {
  BulletBaseEntity::OnHitDelay();
  if (!std::exchange(mBombed, true)) AddEffect(Area(), Position());
}

void BulletDelayBombHostDead::OnAttachToTarget(BaseEntity& host) {
  host.DelayDisposeTime = HostDelayDisposeTime();
  EntHost = Ref<Entity>(dynamic_cast<Entity*>(&host));
  if (EntHost) EndWithHost = false;
  AttachedToTarget = true;
  CMapMgr::Get()->AddEvent(EntityEvent::BeKill, {this, &BulletDelayBombHostDead::OnBeKill});
  CMapMgr::Get()->CacheBullet(*this);  // it outlives its host, yet not the map
}

void BulletDelayBombHostDead::OnBeKill(const std::string&, int, const EventArgs& args) {
  const auto* const killed = args.size() >= 2 ? args[0].Entity<Entity>() : nullptr;
  if (killed && EntHost && killed->ID == EntHost->ID) OnHostDead(*Ref(EntHost));
}

void BulletDelayBombHostDead::OnHostDead(Entity& host) {
  if (LeaveGround()) {
    host.RemoveFollowEntity(*this);
    X2MBridge::Post(LMEvent_LeaveFollowEntity{.ViewFollow = BaseEntView});
    return;
  }
  TrigEffect();
  // It left the list of bullets when it stuck. Not at once: who leaves the event makes the next bomb miss it.
  mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->DisposeAll(); }, 0);
}

void BulletDelayBombHostDead::TrigEffect() {
  if (std::exchange(mBombed, true)) return;
  OnBombEffectBefore();
  AddEffect(Area(), Position());
}

void BulletDelayBombHostDead::GoOff() {
  if (DisposeBomb()) TrigEffect();
}

void BulletDelayBombHostDead::CallDestroy() {
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(EntityEvent::BeKill, {this, &BulletDelayBombHostDead::OnBeKill});
  }
  BulletDelayBomb::CallDestroy();
}

void BulletDelayBombHostDead::LetGo() {
  EntHost = nullptr;
  BulletDelayBomb::LetGo();
}

void BulletMagnetic::FrameTick() {
  BulletDelayBomb::FrameTick();
  if (!mBombed || IsDisposed()) return;
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), nullptr)) {
    target->BeDrag(Position(), MagneticFactor());
  }
}

void BulletMagnetic::GoOff() {
  if (!IsReachWall) ShowDeadEff();
  TrigEffect();
}

void BulletMagnetic::TrigEffect() {
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), EndTarget.Get())) {
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
}
