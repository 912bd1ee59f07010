/*
 * Implements lasers, bombs and bullets that turn or multiply, on top of the hooks of
 * BulletBaseEntity. A beam keeps a pool of segments: OnCache() frees them, FetchSubLaser() hands
 * them out again or makes more, and UpdateHurt() lets those in use hurt whoever is inside, at
 * intervals. Bombs go off from the hooks for a hit, for the end or for the host's death. Where
 * several of these can lead to the same area, mBombed makes sure that it is laid once.
 */
#include "battle/bullet/bullet_kinds.h"

#include <algorithm>

#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/bullet_move.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/effect_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/game_mgr.h"
#include "battle/world/math_utils.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "shell/app/layers.h"
#include "shell/nodes/bridges.h"
#include "view/entity_views.h"

// --- lasers

Ref<BulletSubLaser> BulletLaser::FetchSubLaser(int bulletID, TSVector startPos, Rotation rot, Entity* entOwn) {
  // A freed segment is handed out with IsInUse still false. The caller must set it before the next
  // call, or it would get the same segment twice.
  for (const auto& segment : mSubBullets) {
    if (segment->IsInUse || segment->IsDeleate()) continue;
    segment->mParent = this;
    segment->SetPosition(startPos);
    segment->transform->SetRotation(rot);
    return segment;
  }
  const auto made = CreateBullet(bulletID, startPos, rot, entOwn);
  const Ref<BulletSubLaser> segment(dynamic_cast<BulletSubLaser*>(made.Get()));
  if (!segment) {  // one error, not one in each frame
    made->SetIsDeleate(true);
    SetIsDeleate(true);
    throw Failure("bullet " + std::to_string(bulletID) + " is no laser segment");
  }
  // It stays inactive until its own FrameTick() finds the view bound.
  segment->SetActive(false);
  segment->mParent = this;
  // Must be set before SetSize(), which multiplies the collider's width by it.
  segment->scaleFactor = sizeFactor;
  return segment;
}

void BulletLaser::AddSubLaser(Ref<BulletSubLaser> segment) {
  if (std::ranges::find(mSubBullets, segment) == mSubBullets.end()) mSubBullets.push_back(std::move(segment));
}
void BulletLaser::OnCache() {
  for (const auto& segment : mSubBullets) segment->IsInUse = false;
}
void BulletLaser::RemoveUnUsed() {
  for (const auto& segment : mSubBullets) {
    // The segment stays in the list. FetchSubLaser() passes over it because of IsDeleate(), and
    // UpdateHurt() because it isn't in use.
    if (!segment->IsInUse) segment->SetIsDeleate(true);
  }
}
void BulletLaser::UpdateHurt() {
  // CallDestroy() empties mSubBullets, so the loop walks a copy in case a hit ends the beam.
  const auto segments = mSubBullets;
  for (std::size_t i = segments.size(); i-- > 0;) {
    if (segments[i]->IsInUse) segments[i]->UpdateHurt();
  }
}
void BulletLaser::FrameTick() {
  if (offsetAngle != 0) transform->Rotate({0, std::exchange(offsetAngle, 0), 0});
  BulletBaseEntity::FrameTick();
}

void BulletLaser::CallDestroy() {
  BulletBaseEntity::CallDestroy();
  // The list is emptied before the segments are marked, so nothing that follows from the marking
  // finds them here.
  for (const auto& segment : std::exchange(mSubBullets, {})) segment->SetIsDeleate(true);
}
void BulletLaser::LetGo() {
  mSubBullets.clear();
  BulletBaseEntity::LetGo();
}

void BulletSubLaser::OnBindPhysics(int id) {
  OnBeforePhysics(id);
  // A unit box to begin with; SetSize() gives it the segment's width and length.
  OnCreatePhxBox(id, TSVector::one, {}, true);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

void BulletSubLaser::AttrSet(Ref<CBulletAtkData> atkData) {
  BulletBaseEntity::AttrSet(atkData);
  const CAttributeBase* const owner = OwnerAttribute();
  if (!owner) return;
  // These bonuses go into the attack that was passed in, so a second call with the same one would
  // add them again.
  atkData->CritRate += owner->LaserCritRateAddPercent.Value();
  atkData->AddAttack(int32_t(owner->LaserAttackAddValue.Value()));
}

void BulletSubLaser::SetSize(FP width, FP height, bool bSetColliderSize) {
  if (bSetColliderSize) {
    if (auto* const box = GoLogic ? GoLogic->GetComponent<CustomTSBoxCollider>() : nullptr) {
      box->SetSize({width * scaleFactor, 1, height});
    }
    // TickLaser() places a segment of a lasting beam at its start, but the box is centred on the
    // position. With height 4 it moves 2 ahead and so covers 0 to 4. A beam that flashes is
    // already placed at its middle.
    if (mParent && mParent->IsContinus()) SetPosition(Position() + transform->Forward().Normalized() * (height / 2));
  }
  // Until the view exists, its half of the work waits in a queue that OnBindView() runs. The last
  // argument is false there, or the replay would move the segment a second time.
  if (!mViewBinded) {
    mCacheFuncList.push_back([this, width, height] { SetSize(width * scaleFactor, height, false); });
    return;
  }
  X2MBridge::Post(LMEvent_LaserViewUpdate{.width = width, .height = height, .View = mLaserView});
  // The position is the middle by now, so half the height ahead is the far end.
  ShowDeadEff(Position() + transform->Forward() * (height / 2));
}

void BulletSubLaser::FrameTick() {
  BulletBaseEntity::FrameTick();
  // Shows the segment once, in the first step after its view is bound; later steps leave its
  // active state alone.
  if (hideLaser && mViewBinded) {
    SetActive(true);
    hideLaser = false;
  }
}

void BulletSubLaser::OnBindView() {
  BulletBaseEntity::OnBindView();
  // Must be set before the queue runs, since the queued SetSize() calls post this view.
  mLaserView = Ref<BulletSubLaserView>(dynamic_cast<BulletSubLaserView*>(BaseEntView.Get()));
  for (const auto& action : std::exchange(mCacheFuncList, {})) action();
}

// Its view fades before it goes.
void BulletSubLaser::DisposeCustom() {
  // Without a bound view there is nothing to fade, so the base class ends it directly.
  if (!mViewBinded) return BulletBaseEntity::DisposeCustom();
  X2MBridge::Post(LMEvent_UnBindViewCustom{.View = mLaserView, .Entity = Ref<BaseEntity>(this)});
}

void BulletSubLaser::LetGo() {
  TrigRetlist.clear();
  mCacheFuncList.clear();
  BulletBaseEntity::LetGo();
}

BaseEntity* BulletSubLaser::Enemy(const CustomTSCollision& col) const {
  BaseEntity* const body = col.Entity();
  auto* const living = dynamic_cast<Entity*>(body);
  if (!body || body == EntityOwn.Get() || !dynamic_cast<IAttackable*>(body)) return nullptr;
  // Things that can be attacked but aren't living have no side to compare here, so they count as
  // enemies.
  return living && WorldMgr::IsSameTeam(EntityOwn.Get(), living) ? nullptr : body;
}

void BulletSubLaser::OnCustomCollisionEnter(const CustomTSCollision& col) {
  UpdateTrigRet(Enemy(col), true);
  GameMgr::DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, {col.gameObject});
}
// A body that is already listed is passed over, so repeating the add in each stay is harmless, and
// it catches one that wasn't taken in when it entered.
void BulletSubLaser::OnCustomCollisionStay(const CustomTSCollision& col) { UpdateTrigRet(Enemy(col), true); }
void BulletSubLaser::OnCustomCollisionExit(const CustomTSCollision& col) { UpdateTrigRet(Enemy(col), false); }

void BulletSubLaser::UpdateTrigRet(BaseEntity* entity, bool isAdd) {
  if (!entity) return;
  const Ref<BaseEntity> target(entity);
  const auto found = std::ranges::find(TrigRetlist, target);
  if (!isAdd) {
    if (found != TrigRetlist.end()) TrigRetlist.erase(found);
  } else if (found == TrigRetlist.end() && !IsGone(entity)) {
    TrigRetlist.push_back(target);
    // Whoever enters is dealt with at once and needn't wait for the beam's next UpdateHurt().
    IntervalTrigHurt(*entity);
  }
}

void BulletSubLaser::UpdateHurt() {
  // A hit may change TrigRetlist through the exit event, so the loop walks a copy and tests each
  // target again before it hurts him.
  const auto inside = TrigRetlist;
  for (std::size_t i = inside.size(); i-- > 0;) {
    if (!IsGone(inside[i].Get())) IntervalTrigHurt(*inside[i]);
  }
}

void BulletSubLaser::IntervalTrigHurt(BaseEntity& entity) {
  const auto* const player = dynamic_cast<Player*>(EntityOwn.Get());
  const WeaponNormal* const weapon = player ? player->WeaponComp->GetCurWeaponData() : nullptr;
  // A hero's weapon sets the rhythm: FinalSpeed 4 gives 0.25 s between hits. A speed of 0 counts
  // as 1, which avoids a division by zero.
  mCheckHitInterval = weapon ? 1 / (weapon->FinalSpeed != 0 ? weapon->FinalSpeed : FP(1)) : DefaultHitInterval();
  const FP now = mTimerSys->AliveTime();
  // The first contact stores the time. It hurts at once, or merely starts the clock if
  // isTrihurtImmediately() is false. The entry stays when the target leaves, so stepping out and
  // in again doesn't bring the next hit forward.
  const auto [last, first] = TrigTimeDic.try_emplace(entity.ID, now);
  if (first ? !isTrihurtImmediately() : now - last->second < mCheckHitInterval) return;
  last->second = now;
  // The cast to a reference would throw for anything else, but Enemy() lets only IAttackable
  // bodies into the list.
  TrigHurt(dynamic_cast<IAttackable&>(entity));
}

// --- bombs

void BulletRangeBomb::OnAttrSet() {
  const auto& blast = CheckBlastRangeAdd();
  // The sum stays 0 without any bonus, and 0 means unscaled, for the effects as for the radius.
  HitEffectScale = (blast.IsAddRange ? blast.AddFactor : FP(0)) + StaffBlastAdd();
  ShowMgr().HitEffectScale = HitEffectScale;
}

void BulletRangeBomb::OnDispose() {
  if (!IsReachWall && playDeadEff()) ShowDeadEff();
  TrigEffect();
  BulletBaseEntity::OnDispose();
}

void BulletRangeBomb::TrigEffect() {
  // A radius of 3 with a scale of 1.5 reaches 4.5; with a scale of 0 it stays 3.
  FinalRadius = HitEffectScale > 0 ? Radius() * HitEffectScale : Radius();
  const int extraHurt = GetBlastAttackAdd();
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), FinalRadius, EndTarget.Get())) {
    if (WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) continue;
    // The buff takes the place of the hit, so the bullet's attack and extraHurt don't count then.
    if (HurtByBuff()) {
      mWorldMgr->SendBuff(target.Get(), RangeDebuffID());
    } else {
      TrigHurt(*target, 0, extraHurt);
    }
  }
}

// Makes a new object for each area, so that two areas don't share the state of one check.
static std::shared_ptr<IntervalCheckData> Every(FP interval) {
  return std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = interval});
}

BulletArea BulletEndRangeBomb::Area() const {
  return {.FxID = 4000162, .BuffIDs = {9502}, .CheckData = Every(0.1_fpf), .radius = 5};
}
void BulletEndRangeBomb::OnDispose() {
  BulletBaseEntity::OnDispose();
  // The area lies at height 0, however high the bullet ended. The flag keeps a second call from
  // laying another one.
  if (!std::exchange(mBombed, true)) AddEffect(Area(), {Position().x, 0, Position().z});
}

BulletArea BulletDelayBomb::Area() const { return {.FxID = 4000229, .BuffIDs = {9515}, .CheckData = Every(1)}; }
void BulletDelayBomb::OnHitDelay() {
  BulletBaseEntity::OnHitDelay();
  if (!std::exchange(mBombed, true)) AddEffect(Area(), Position());
}

void BulletDelayBombHostDead::OnAttachToTarget(BaseEntity& host) {
  host.DelayDisposeTime = HostDelayDisposeTime();
  EntHost = Ref<Entity>(dynamic_cast<Entity*>(&host));
  // The bomb must stay when its host goes, since it reacts to his death itself. A host that isn't
  // an Entity leaves EntHost null, and OnBeKill() then ignores all kills.
  if (EntHost) EndWithHost = false;
  AttachedToTarget = true;
  // CallDestroy() takes this handler back.
  CMapMgr::Get()->AddEvent(EntityEvent::BeKill, {this, &BulletDelayBombHostDead::OnBeKill});
  CMapMgr::Get()->CacheBullet(*this);  // it outlives its host, yet not the map
}

void BulletDelayBombHostDead::OnBeKill(const std::string&, int, const EventArgs& args) {
  const auto* const killed = args.size() >= 2 ? args[0].Entity<Entity>() : nullptr;
  // The event reports every kill on the map, so the ID picks out the host. The temporary Ref keeps
  // him alive during the call, even if EntHost is dropped meanwhile.
  if (killed && EntHost && killed->ID == EntHost->ID) OnHostDead(*Ref(EntHost));
}

void BulletDelayBombHostDead::OnHostDead(Entity& host) {
  if (LeaveGround()) {
    // The bomb is parted from its host in the logic here and in the view by the event. It lays no
    // area now, and mBombed stays unset.
    host.RemoveFollowEntity(*this);
    X2MBridge::Post(LMEvent_LeaveFollowEntity{.ViewFollow = BaseEntView});
    return;
  }
  TrigEffect();
  // It left the list of bullets when it stuck. Not at once: who leaves the event makes the next bomb miss it.
  mTimerSys->AddDelayToTrrgger([self = Ref(this)](FP) { self->DisposeAll(); }, 0);
}

void BulletDelayBombHostDead::TrigEffect() {
  // OnHostDead() and OnDispose() can both come here for the same bomb. The guard comes before
  // OnBombEffectBefore(), so that runs once too.
  if (std::exchange(mBombed, true)) return;
  OnBombEffectBefore();
  AddEffect(Area(), Position());
}

void BulletDelayBombHostDead::OnDispose() {
  BulletDelayBomb::OnDispose();
  // By default the end of the bomb lays no area; only a class that overrides DisposeBomb() goes
  // off here.
  if (DisposeBomb()) TrigEffect();
}

void BulletDelayBombHostDead::CallDestroy() {
  // The map may already be gone. While it is there, a handler left behind would be called on a
  // destroyed bullet.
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
  // OnHitDelay() sets mBombed, so the pull begins with the hit. The base step may have ended the
  // bullet, hence the test after it.
  if (!mBombed || IsDisposed()) return;
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), nullptr)) {
    target->BeDrag(Position(), MagneticFactor());
  }
}

void BulletMagnetic::OnDispose() {
  if (!IsReachWall) ShowDeadEff();
  TrigEffect();
  BulletDelayBomb::OnDispose();
}

void BulletMagnetic::TrigEffect() {
  // This is the blow at the end, apart from the area that OnHitDelay() lays and not guarded by
  // mBombed. Unlike the pull, it checks the side of each target.
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), EndTarget.Get())) {
    if (!WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
}

// --- bullets that turn or multiply

void BulletTracker::CallStart() {
  BulletBaseEntity::CallStart();
  // Dating the launch back by one interval makes the first turn due as soon as time moves on.
  launchTime = mWorldMgr->CurTime() - mChangeDirInterval();
  target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  ableToTrack = true;
}

void BulletTracker::Rotate(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

void BulletTracker::OnTick() {
  if (!target || !ableToTrack) return;
  const TSVector d = target->Position() - Position();
  if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
    // Quarters are numbered 0 to 3. An angle of exactly 360 would give 4, hence the min().
    const auto quadrant = [](FP angle) { return std::min(angle.Floor() / 90, 3); };
    const FP c = transform->GetAngle();
    targetAngle = MathUtils::getAngle(d);
    if (quadrant(c) != quadrant(targetAngle)) {
      const bool ahead = targetAngle > c;
      const FP diff = Abs(targetAngle - c), other = 360 - diff;
      const int sign = ahead ? -1 : 1;
      // If the target is within 90 degrees either way, the bullet turns straight to it. Otherwise
      // it turns 90 degrees the shorter way. From 10 to 200, diff is 190 and other 170, so it goes
      // back to -80, which becomes 280. From 300 to 100 it goes on to 390, which becomes 30.
      if (diff > 90 && other > 90) {
        targetAngle = c + (other < diff ? sign : -sign) * 90;
        if (targetAngle > 360) targetAngle = targetAngle % 360;
        if (targetAngle < 0) targetAngle += 360;
      }
    }
    // The heading of the flight comes from _Angle and not from the transform, so both must be set
    // together.
    MoveMgr()._Angle = targetAngle;
    Rotate(targetAngle);
    // Adding the interval, instead of taking the current time, keeps the rhythm even when a step
    // comes late.
    launchTime += mChangeDirInterval();
  }
  // This is final: only CallStart() sets ableToTrack again.
  if (d.Length() < mStopTrackDistance()) ableToTrack = false;
}

void BulletDivide::OnInitialize() { timmer = WorldMgr::Get()->CurTime() + Divide(); }

void BulletDivide::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (IsDisposed() || timmer > mWorldMgr->CurTime() || Count >= MaxCount()) return;
  // The owner is told a heading 10 degrees to one side, and the bullet itself goes on 10 degrees
  // to the other. Flying at 90, it reports 100 and continues at 80.
  transform->Rotate({0, offsetAngle, 0});
  if (EntityOwn) {
    EntityOwn->DispatchEvent(EntityEvent::DivideBullet, 0, {Position(), transform->GetRotation(), Count, EntityOwn});
  }
  transform->Rotate({0, offsetAngle * -2, 0});
  timmer = mWorldMgr->CurTime() + Divide();
  Count += 1;
  // Makes the flight take up the new heading. It also sets the distance flown back to 0, so each
  // split gives the full range again.
  MoveMgr().Init(*this);
}

void BulletPellet::CallAwake() {
  BulletBaseEntity::CallAwake();
  // The pellet in the middle alone shows the muzzle effect: with 3 pellets that is number 1, with
  // 5 number 2.
  const int n = WeaponCfg->iSubBulletNum, middle = (n + 1) / 2 - 1;
  const Entity* const owner = EntityOwn.Get();
  const FP facing = MathUtils::getAngle((owner ? *owner->transform : *transform).Forward());
  // With three pellets the headings are -10, 0 and 10 degrees from where the owner faces.
  for (int i = 0; i < n; ++i) {
    mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                               .WeaponData = WeaponData,
                                               .BulletID = WeaponCfg->iSubBulletID,
                                               .pos = Position(),
                                               .rota = facing + i * 10 - 10,
                                               .showCreateEffect = i == middle,
                                               .faceTarget = false,
                                               .hitEffectID = WeaponCfg->iHittedEffectID});
  }
}
