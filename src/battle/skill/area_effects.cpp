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

// --- life

void EffectEntity::OnBindPhysics(int id) {
  if (ShapeType == ::ShapeType::Capsule) {
    OnCreatePhxCapsule(id, size.z, size.y, center);
  } else {
    OnCreatePhxBox(id, size, center);
  }
  Body()->SetLayer(CLayerMgr::BattleHits);
}

void EffectEntity::CallAwake() {
  BaseEntity::CallAwake();
  mTimerSys = TimerSystem::Get();
  if (FirstHurtDelay > 0) {
    NextTrigTime = mTimerSys->AliveTime() + FirstHurtDelay;
  } else {
    TrigEffects();
  }
}

void EffectEntity::FrameTick() {
  const Ref<EffectEntity> keep(this);
  BaseEntity::FrameTick();
  if (IsDisposed()) return;
  UpdateFollowTarget();
  if (AutoDeleteLogic) {
    _autoDeleteDT -= LogicFrameDelta;
    if (_autoDeleteDT <= 0) RemoveFromWorld();
  }
  if (IsRemoved() || (IntervalData && !IntervalData->Enable)) return;
  const bool isDue = NextTrigTime >= 0 && mTimerSys->AliveTime() >= NextTrigTime;
  if (isDue) TrigEffects();
}

void EffectEntity::UpdateFollowTarget() {
  if (!FollowTarget || !Caller) return;
  SetPosition(Caller->Position() + Caller->GetOffsetPos(FollowOffset));
  transform->SetRotation(Caller->transform->GetRotation());
}

void EffectEntity::OnDispose() {
  // By QueueEvent(), so that it comes after the event that binds the view, which may still be waiting.
  if (!IsDisposed() && mWorldMgr)
    mWorldMgr->ViewUpdates.QueueEvent(LMEvent_UnBindEffView{.Entity = Ref<EffectEntity>(this)});
  BaseEntity::OnDispose();
}

void EffectEntity::ReleaseRefs() {
  Caller = nullptr;
  TargetEntList.clear();
  ExtraHurtTargetList.clear();
  BaseEntity::ReleaseRefs();
}

// --- hits, buffs and bullets

void EffectEntity::TrigEffects() {
  if (IsRemoved()) return;
  CheckTargets();
  if (TargetMask & Bullets) CheckResistBullets();
  for (const auto& target : Reversed(TargetEntList)) Buffs ? TrigBuff(*target) : TrigHurt(*target);
  for (const auto& target : Reversed(ExtraHurtTargetList)) TrigHurt(*target);
  NextTrigTime = IntervalData && IntervalData->Enable ? mTimerSys->AliveTime() + IntervalData->Interval : -1;
  constexpr int boxDamage = 3;  // an area counts as three hits
  for (const auto& box : std::exchange(ExTargetEntList, {})) box->BeHitted(boxDamage);
}

void EffectEntity::TrigBuff(Entity& target) {
  if (target.IsDead()) return;
  for (const int buff : *Buffs) mWorldMgr->SendBuff(&target, buff, {_autoDeleteTime, ExtraHurt});
}

void EffectEntity::TrigHurt(Entity& target) {
  if (target.IsDead() || !EnableHurt || !Caller) return;
  mWorldMgr->TrigBulletHurt(*Caller, target,
                            {.damageFactor = GetHurtFactor(*Caller, target),
                             .DebuffID = DebuffID,
                             .HittedFxID = HittedFxID,
                             .knocksBack = true,
                             .isMelee = IsFromWeapon});
}

// Removes the bullets of other sides in the area. CheckDist() gets the two places in reverse order here. So a sector
// removes the bullets behind it, and not those in front of it.
void EffectEntity::CheckResistBullets() {
  const TSVector position = Position();
  const auto bullets = mWorldMgr->BulletList;
  for (const auto& bullet : bullets) {
    const TSVector bulletPosition{bullet->Position().x, position.y, bullet->Position().z};
    const bool isEnemy = !WorldMgr::IsSameTeam(bullet->EntityOwn.Get(), Caller.Get());
    if (isEnemy && CheckDist(bulletPosition, position) && bullet->WeaponCfg->iCanBeResist >= 1) {
      bullet->RemoveFromWorld();
    }
  }
}

void EffectEntity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  const Ref<BaseEntity> other(col.Entity());
  if (other.Get() != this && HandleContact(other.Get(), col.gameObject->Layer())) {
    DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
  }
}

// False: the contact raises no event.
bool EffectEntity::HandleContact(BaseEntity* other, int layer) {
  auto* const living = dynamic_cast<Entity*>(other);
  if (living && WorldMgr::IsSameTeam(Caller.Get(), living)) return true;
  auto* const bullet = dynamic_cast<BulletBaseEntity*>(other);
  if (ReboundBullet && bullet) {
    if (WorldMgr::IsSameTeam(bullet->EntityOwn.Get(), Caller.Get())) return false;
    if (bullet->WeaponCfg->iCanBeRebound > 0) {
      bullet->EntityOwn = Caller;
      bullet->WeaponData = nullptr;
      bullet->MoveReverse();
    } else if (bullet->WeaponCfg->iCanBeResist > 0) {
      bullet->RemoveFromWorld();
    }
  }
  const bool onlyStopsBullets = TargetMask == Bullets;
  if (onlyStopsBullets) return true;
  if (living) {
    constexpr int punchFx = 4000097;  // the effect of bare hands
    if (EnableHurt && Caller) {
      mWorldMgr->TrigBulletHurt(*Caller, *living,
                                {.damageFactor = GetHurtFactor(*Caller, *living),
                                 .DebuffID = DebuffID,
                                 .HittedFxID = HittedFxID,
                                 .critDebuffID = CritDebuffID,
                                 .isUnarmed = FxID == punchFx,
                                 .isMelee = IsFromWeapon});
    }
    if (!ThroughEntity) RemoveFromWorld();
  } else if (!EnableThroughWall && layer == CLayerMgr::MapOutWall) {
    RemoveFromWorld();
  }
  return true;
}

// --- circle and sector

namespace {

// Adds living entities in the area to a list, if they are friends or enemies of the area's caller.
struct Search {
  EffectEntity& area;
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
      if (isFriend != wantsFriends || entity.IsDead()) continue;
      if (area.CheckDist(position, entity.Position())) found.push_back(Ref<Entity>(&entity));
    }
  }
};

std::vector<Ref<MonsterEntity>> MonstersOf(const CRoomInstance* room) {
  return room ? room->GetCurRoomMonsters() : std::vector<Ref<MonsterEntity>>();
}

}  // namespace

void EffectEntity::FindTargets(const CRoomInstance* monstersRoom, FP reach) {
  if (TargetMask & OnlyCaller) {
    TargetEntList.push_back(Caller);
    return;
  }
  const bool isFromHeroes = Caller->IsOnHeroesSide();
  const auto monsters = MonstersOf(monstersRoom);
  const auto players = mWorldMgr->GetPlayers();
  Search search{*this, TargetEntList};
  if (TargetMask & Enemies) {
    isFromHeroes ? search.AddEnemies(monsters) : search.AddEnemies(players);
    if (isFromHeroes) search.AddTraps();
  }
  if (TargetMask & Friends) {
    isFromHeroes ? search.AddFriends(players) : search.AddFriends(monsters);
    if (!isFromHeroes) search.AddTraps();
  }
  const CRoomInstance* const room = isFromHeroes ? CMapMgr::Get()->GetRoomInstByPos(Position()) : nullptr;
  if (room) ExTargetEntList = room->BoxesWithin(reach, Position());
}

bool EffectEntityCircle::CheckDist(TSVector posSrc, TSVector posDst) { return posSrc.DistanceTo(posDst) <= radius; }

void EffectEntityCircle::CallAwake() {
  radius = size.z;
  EffectEntity::CallAwake();
}

void EffectEntityCircle::CheckTargets() {
  TargetEntList.clear();
  if (!Caller || Caller->IsDead()) return;
  FindTargets(CMapMgr::Get()->GetCurRoomInstance(), radius);
}

// Some effects hurt enemies in front of the caller more. Their row says so: "1|60;150;100" means 150 % damage up to 60
// degrees from the direction in which the caller looks, and 100 % elsewhere.
FP EffectEntityCircle::GetHurtFactor(Entity& caller, Entity& target) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);
  constexpr int hurtsMoreAhead = 1;
  if (!row || ParseInt(CSkillUtil::PartOf(row->sExtraParam, 0)) != hurtsMoreAhead) return 1;
  const auto numbers = CellNumbers(CSkillUtil::PartOf(row->sExtraParam, 1), ';');
  if (numbers.size() < 3) return 1;
  const int maxAngle = numbers[0], percentAhead = numbers[1], percentElsewhere = numbers[2];
  const FP angle = caller.transform->Forward().AngleTo((target.Position() - caller.Position()).Normalized());
  return FP(angle <= maxAngle ? percentAhead : percentElsewhere) / 100;
}

bool EffectEntitySector::CheckDist(TSVector posSrc, TSVector posDst) {
  const TSVector offset{posDst.x - posSrc.x, 0, posDst.z - posSrc.z};
  return offset.Length() <= Radius && offset.AngleTo(Forward) <= Angle / 2;
}

void EffectEntitySector::CallAwake() {
  Radius = size.x;
  Angle = size.y;
  UpdateFollowTarget();
  Forward = transform->Forward();
  EffectEntity::CallAwake();
}

void EffectEntitySector::FrameTick() {
  Forward = transform->Forward();
  EffectEntity::FrameTick();
}

void EffectEntitySector::CheckTargets() {
  TargetEntList.clear();
  ExtraHurtTargetList.clear();
  if (!Caller) return;
  const CMapMgr& map = *CMapMgr::Get();
  if ((ExtraHurtMask & Enemies) && Caller->IsOnHeroesSide()) {
    Search{*this, ExtraHurtTargetList}.AddEnemies(MonstersOf(map.GetCurRoomInstance()));
    Search{*this, TargetEntList}.AddTraps();  // traps get the buffs instead
  }
  FindTargets(map.GetRoomInstByPos(Position()), Radius);
}
