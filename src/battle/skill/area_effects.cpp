// Areas that hurt the entities in them, or give them buffs.
#include "battle/skill/area_effects.h"

#include <algorithm>
#include <array>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/objects/fighting_trap.h"
#include "battle/skill/skill_util.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

namespace {

// The first four numbers of a cell such as "1500|90". Missing ones are 0. A single number counts as an empty cell.
std::array<int, 4> ParseNumbers(std::string_view cell) {
  std::array<int, 4> numbers{};
  const auto found = CellNumbers(cell, '|');
  if (found.size() == 1) return numbers;
  for (std::size_t i = 0; i < std::min(found.size(), numbers.size()); ++i) numbers[i] = found[i];
  return numbers;
}

TSVector FromThousandths(const std::array<int, 4>& numbers) {
  return {FP(numbers[0]) / 1000, FP(numbers[1]) / 1000, FP(numbers[2]) / 1000};
}

// A copy of the list, from the last to the first: a hit may change the list.
std::vector<Ref<Entity>> Reversed(const std::vector<Ref<Entity>>& list) { return {list.rbegin(), list.rend()}; }

}  // namespace

EffectShapeData::EffectShapeData(const TFx_fx& cfg)
    : offsetPos(FromThousandths(ParseNumbers(cfg.sOffset))),
      center(FromThousandths(ParseNumbers(cfg.sCenter))),
      shapeType(ShapeType(cfg.iHurtShapeType)) {
  const auto numbers = ParseNumbers(cfg.sHurtShapeParam);
  if (shapeType == ShapeType::SECTOR) {
    radius = FP(numbers[0]) / 1000;
    angle = numbers[1];
    width = FP(numbers[2]) / 1000;
    height = FP(numbers[3]) / 1000;
  } else {
    width = FP(numbers[0]) / 1000;
    height = FP(numbers[1]) / 1000;
    radius = FP(numbers[2]) / 1000;
  }
}

// --- all areas, and those with a body

void EffectEntity::OnBindPhysics(int id) {
  if (ShapeType == ::ShapeType::Capsule) {
    // The size of a capsule: z is its length, and y its radius.
    OnCreatePhxCapsule(id, size.z, size.y, center);
  } else {
    OnCreatePhxBox(id, size, center);
  }
  Body()->SetLayer(CLayerMgr::BattleHits);
}

void EffectEntity::CallAwake() {
  BaseEntity::CallAwake();
  mTimerSys = TimerSystem::Get();
}

void EffectEntity::FrameTick() {
  const Ref<EffectEntity> keep(this);  // this frame may remove the area
  BaseEntity::FrameTick();
  if (IsDisposed()) return;
  UpdateFollowTarget();
  if (!AutoDeleteLogic) return;
  timeLeft -= LogicFrameDelta;
  if (timeLeft <= 0) RemoveFromWorld();
}

void EffectEntity::UpdateFollowTarget() {
  if (!FollowTarget || !Caller) return;
  SetPosition(Caller->Position() + Caller->GetOffsetPos(FollowOffset));
  transform->SetRotation(Caller->transform->GetRotation());
}

void EffectEntity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  const Ref<BaseEntity> other(col.Entity());
  if (other.Get() == this) return;
  const bool isFriend = WorldMgr::IsSameTeam(Caller.Get(), other.Get());
  auto* const bullet = dynamic_cast<BulletBaseEntity*>(other.Get());
  if (bullet && ReboundBullet) {
    if (isFriend) return;  // it flies on
    ThrowBack(*bullet);
  }
  const bool onlyStopsBullets = TargetMask == Bullets;
  if (!onlyStopsBullets) {
    auto* const living = dynamic_cast<Entity*>(other.Get());
    const bool isWall = !living && col.gameObject->Layer() == CLayerMgr::MapOutWall;
    if (living && !isFriend) HurtByTouch(*living);
    if (isWall && !EnableThroughWall) RemoveFromWorld();
  }
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}

void EffectEntity::ThrowBack(BulletBaseEntity& bullet) {
  if (bullet.WeaponCfg->iCanBeRebound > 0) {
    bullet.EntityOwn = Caller;
    bullet.WeaponData = nullptr;
    bullet.MoveReverse();
  } else if (bullet.WeaponCfg->iCanBeResist > 0) {
    bullet.RemoveFromWorld();
  }
}

void EffectEntity::HurtByTouch(Entity& enemy) {
  constexpr int punchFx = 4000097;  // the effect of bare hands
  if (EnableHurt && Caller) {
    mWorldMgr->TrigBulletHurt(*Caller, enemy,
                              {.DebuffID = DebuffID,
                               .HittedFxID = HittedFxID,
                               .critDebuffID = CritDebuffID,
                               .isUnarmed = FxID == punchFx,
                               .isMelee = IsFromWeapon});
  }
  if (!ThroughEntity) RemoveFromWorld();
}

void EffectEntity::OnDispose() {
  // By QueueEvent(), so that it comes after the event that binds the view, which may still be waiting.
  if (!IsDisposed() && mWorldMgr)
    mWorldMgr->ViewUpdates.QueueEvent(LMEvent_UnBindEffView{.Entity = Ref<EffectEntity>(this)});
  BaseEntity::OnDispose();
}

void EffectEntity::ReleaseRefs() {
  Caller = nullptr;
  BaseEntity::ReleaseRefs();
}

// --- areas without a body

void SearchingArea::CallAwake() {
  EffectEntity::CallAwake();
  if (FirstHurtDelay > 0) {
    nextSearch = mTimerSys->AliveTime() + FirstHurtDelay;
  } else {
    Act();
  }
}

void SearchingArea::FrameTick() {
  const Ref<SearchingArea> keep(this);  // this frame may remove the area
  EffectEntity::FrameTick();
  if (IsRemoved()) return;
  const bool isDue = nextSearch >= 0 && mTimerSys->AliveTime() >= nextSearch;
  if (isDue) Act();
}

void SearchingArea::Act() {
  if (IsRemoved()) return;
  Search();
  if (TargetMask & Bullets) RemoveBullets();
  for (const auto& target : Reversed(targets)) Buffs ? GiveBuffs(*target) : Hurt(*target);
  for (const auto& target : Reversed(extraTargets)) Hurt(*target);
  const bool isRepeated = IntervalData && IntervalData->Enable;
  nextSearch = isRepeated ? mTimerSys->AliveTime() + IntervalData->Interval : -1;
  constexpr int boxDamage = 3;  // an area counts as three hits
  for (const auto& box : std::exchange(boxes, {})) box->BeHitted(boxDamage);
}

void SearchingArea::GiveBuffs(Entity& target) {
  if (target.IsDead()) return;
  constexpr int usualDamage = 1;  // CBuffEffect::Arg() says what these numbers do
  for (const int buff : *Buffs) mWorldMgr->SendBuff(&target, buff, {usualDamage, ExtraHurt, lifeTime});
}

void SearchingArea::Hurt(Entity& target) {
  if (target.IsDead() || !EnableHurt || !Caller) return;
  mWorldMgr->TrigBulletHurt(*Caller, target,
                            {.damageFactor = GetHurtFactor(target),
                             .DebuffID = DebuffID,
                             .HittedFxID = HittedFxID,
                             .knocksBack = true,
                             .isMelee = IsFromWeapon});
}

// Removes the bullets of other sides in the area, at any height.
void SearchingArea::RemoveBullets() {
  const TSVector position = Position();
  for (const auto& bullet : mWorldMgr->BulletList) {
    const TSVector bulletPosition{bullet->Position().x, position.y, bullet->Position().z};
    const bool isEnemy = !WorldMgr::IsSameTeam(bullet->EntityOwn.Get(), Caller.Get());
    if (isEnemy && Contains(position, bulletPosition) && bullet->WeaponCfg->iCanBeResist >= 1) {
      bullet->RemoveFromWorld();
    }
  }
}

void SearchingArea::ReleaseRefs() {
  targets.clear();
  extraTargets.clear();
  EffectEntity::ReleaseRefs();
}

// --- the search for targets

namespace {

// Adds living entities in the area to a list, if they are friends or enemies of the area's caller.
struct TargetFinder {
  const SearchingArea& area;
  std::vector<Ref<Entity>>& found;

  void AddFriends(const auto& candidates) { Add(candidates, true); }
  void AddEnemies(const auto& candidates) { Add(candidates, false); }
  void AddTraps() { AddEnemies(WorldMgr::Get()->GetEntities<NeutralTrapEntity>()); }  // a trap is everybody's enemy

 private:
  void Add(const auto& candidates, bool wantsFriends) {
    const TSVector position = area.Position();
    for (const auto& candidate : candidates) {
      Entity& entity = *candidate;
      const bool isFriend = WorldMgr::IsSameTeam(area.Caller.Get(), &entity);
      if (isFriend != wantsFriends || entity.IsDead() || entity.IsGhost()) continue;
      if (area.Contains(position, entity.Position())) found.push_back(Ref<Entity>(&entity));
    }
  }
};

std::vector<Ref<MonsterEntity>> MonstersOf(const CRoomInstance* room) {
  return room ? room->GetCurRoomMonsters() : std::vector<Ref<MonsterEntity>>();
}

}  // namespace

void SearchingArea::AddTargets(const CRoomInstance* monstersRoom, FP reach) {
  if (TargetMask & OnlyCaller) {
    targets.push_back(Caller);
    return;
  }
  const auto monsters = MonstersOf(monstersRoom);
  const auto players = mWorldMgr->GetPlayers();
  TargetFinder finder{*this, targets};
  if (Caller->IsOnHeroesSide()) {
    if (TargetMask & Enemies) {
      finder.AddEnemies(monsters);
      finder.AddTraps();
    }
    if (TargetMask & Friends) finder.AddFriends(players);
    if (const CRoomInstance* const room = CMapMgr::Get()->GetRoomInstByPos(Position())) {
      boxes = room->BoxesWithin(reach, Position());
    }
  } else {
    if (TargetMask & Enemies) finder.AddEnemies(players);
    if (TargetMask & Friends) {
      finder.AddFriends(monsters);
      finder.AddTraps();  // what a monster does to its friends, it also does to traps
    }
  }
}

bool EffectEntityCircle::Contains(TSVector areaPosition, TSVector place) const {
  return areaPosition.DistanceTo(place) <= Radius();
}

void EffectEntityCircle::Search() {
  targets.clear();
  if (!Caller || Caller->IsDead()) return;
  AddTargets(CMapMgr::Get()->GetCurRoomInstance(), Radius());
}

// Some effects hurt enemies in front of the caller more. Their row says so: "1|60;150;100" means 150 % damage up to 60
// degrees from the direction in which the caller looks, and 100 % elsewhere.
FP EffectEntityCircle::GetHurtFactor(const Entity& target) const {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);
  constexpr int hurtsMoreAhead = 1;
  if (!row || ParseInt(CSkillUtil::PartOf(row->sExtraParam, 0)) != hurtsMoreAhead) return 1;
  const auto numbers = CellNumbers(CSkillUtil::PartOf(row->sExtraParam, 1), ';');
  if (numbers.size() < 3) return 1;
  const int maxAngle = numbers[0], percentAhead = numbers[1], percentElsewhere = numbers[2];
  const FP angle = Caller->transform->Forward().AngleTo((target.Position() - Caller->Position()).Normalized());
  return FP(angle <= maxAngle ? percentAhead : percentElsewhere) / 100;
}

bool EffectEntitySector::Contains(TSVector areaPosition, TSVector place) const {
  const TSVector offset{place.x - areaPosition.x, 0, place.z - areaPosition.z};
  return offset.Length() <= Radius() && offset.AngleTo(Forward) <= Angle() / 2;
}

void EffectEntitySector::CallAwake() {
  UpdateFollowTarget();
  Forward = transform->Forward();
  SearchingArea::CallAwake();
}

void EffectEntitySector::FrameTick() {
  Forward = transform->Forward();
  SearchingArea::FrameTick();
}

void EffectEntitySector::Search() {
  targets.clear();
  extraTargets.clear();
  if (!Caller) return;  // a dead caller's sector goes on, while his circle finds nobody
  const CMapMgr& map = *CMapMgr::Get();
  if ((ExtraHurtMask & Enemies) && Caller->IsOnHeroesSide()) {
    TargetFinder{*this, extraTargets}.AddEnemies(MonstersOf(map.GetCurRoomInstance()));
    TargetFinder{*this, targets}.AddTraps();  // traps get the buffs instead
  }
  AddTargets(map.GetRoomInstByPos(Position()), Radius());
}
