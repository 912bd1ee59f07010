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

// Up to four numbers, such as "1500|90". Missing ones are 0. A single number is ignored.
std::array<int, 4> ParseNumbers(std::string_view cell) {
  std::array<int, 4> numbers{};
  const auto parts = CellNumbers(cell, '|');
  if (parts.size() > 1)
    std::ranges::copy_n(parts.begin(), std::ssize(parts) < 4 ? std::ssize(parts) : 4, numbers.begin());
  return numbers;
}

TSVector FromThousandths(const std::array<int, 4>& numbers) {
  return {FP(numbers[0]) / 1000, FP(numbers[1]) / 1000, FP(numbers[2]) / 1000};
}

}  // namespace

EffectShapeData::EffectShapeData(const TFx_fx& cfg)
    : offsetPos(FromThousandths(ParseNumbers(cfg.sOffset))),
      center(FromThousandths(ParseNumbers(cfg.sCenter))),
      shapeType(ShapeType(cfg.iHurtShapeType)) {
  const auto shape = ParseNumbers(cfg.sHurtShapeParam);
  if (shapeType == ShapeType::SECTOR) {
    radius = FP(shape[0]) / 1000, angle = shape[1];  // degrees
    width = FP(shape[2]) / 1000, height = FP(shape[3]) / 1000;
  } else {
    const TSVector size = FromThousandths(shape);
    width = size.x, height = size.y, radius = size.z;
  }
}

// --- life

void EffectEntity::OnBindPhysics(int id) {
  if (ShapeType == ::ShapeType::Capsule) {
    OnCreatePhxCapsule(id, size.z, size.y, center);
  } else {
    OnCreatePhxBox(id, size, center);
  }
  GoLogic->SetLayer(CLayerMgr::BattleHits);
}

void EffectEntity::CallAwake() {
  BaseEntity::CallAwake();
  mTimerSys = TimerSystem::Get();
  ResistBullet = TargetMask & Bullets;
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
    if (_autoDeleteDT <= 0) SetIsDeleate(true);
  }
  if (IsDeleate() || (IntervalData && !IntervalData->Enable)) return;
  if (NextTrigTime >= 0 && mTimerSys->AliveTime() >= NextTrigTime) TrigEffects();
}

void EffectEntity::UpdateFollowTarget() {
  if (!FollowTarget || !Caller) return;
  SetPosition(Caller->Position() + Caller->GetOffsetPos(FollowOffset));
  transform->SetRotation(Caller->transform->GetRotation());
}

void EffectEntity::OnDispose() {
  // QueueEvent(), since the event that binds the view may still be waiting.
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
  if (IsDeleate()) return;
  CheckTargets();
  if (ResistBullet) CheckResistBullets();
  const auto each = [](const std::vector<Ref<Entity>>& list, auto act) {  // from the last to the first
    const auto targets = list;
    for (std::size_t i = targets.size(); i-- > 0;) act(*targets[i]);
  };
  each(TargetEntList, [this](Entity& target) { Buffs ? TrigBuff(target) : TrigHurt(target); });
  each(ExtraHurtTargetList, [this](Entity& target) { TrigHurt(target); });
  NextTrigTime = IntervalData && IntervalData->Enable ? mTimerSys->AliveTime() + IntervalData->Interval : -1;
  for (const auto& box : std::exchange(ExTargetEntList, {})) box->BeHitted(3);  // counts as three hits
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

// CheckDist() gets the two places in reverse order. So a sector removes the bullets behind it, and not those before it.
void EffectEntity::CheckResistBullets() {
  const TSVector position = Position();
  const auto bullets = mWorldMgr->BulletList;
  for (const auto& bullet : bullets) {
    const TSVector from{bullet->Position().x, position.y, bullet->Position().z};
    if (CheckDist(from, position) && !WorldMgr::IsSameTeam(bullet->EntityOwn.Get(), Caller.Get()) &&
        bullet->WeaponCfg->iCanBeResist >= 1) {
      bullet->SetIsDeleate(true);
    }
  }
}

void EffectEntity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  const Ref<BaseEntity> other(col.Entity());
  if (other.Get() != this && HandleContact(other.Get(), col.gameObject->Layer())) {
    DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
  }
}

// Returns whether others are told about the contact.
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
      bullet->SetIsDeleate(true);
    }
  }
  if (TargetMask == Bullets) return true;
  if (living && living != Caller.Get()) {
    constexpr int bareHands = 4000097;  // the effect of a punch
    if (EnableHurt && Caller) {
      mWorldMgr->TrigBulletHurt(*Caller, *living,
                                {.damageFactor = GetHurtFactor(*Caller, *living),
                                 .DebuffID = DebuffID,
                                 .HittedFxID = HittedFxID,
                                 .critDebuffID = CritDebuffID,
                                 .isUnarmed = FxID == bareHands,
                                 .isMelee = IsFromWeapon});
    }
    if (!ThroughEntity) SetIsDeleate(true);
  } else if (!EnableThroughWall && layer == CLayerMgr::MapOutWall) {
    SetIsDeleate(true);
  }
  return true;
}

// --- circle and sector

namespace {

// Finds those in the shape of an area who are on its caller's side, or against it.
struct Search {
  EffectEntity& area;
  std::vector<Ref<Entity>>& found;

  void AddFriends(const auto& candidates) { Add(candidates, true); }
  void AddEnemies(const auto& candidates) { Add(candidates, false); }
  void AddTraps() { AddEnemies(WorldMgr::Get()->GetEntities<NeutralTrapEntity>()); }  // they are on nobody's side

 private:
  void Add(const auto& candidates, bool friends) {
    const TSVector position = area.Position();
    for (const auto& candidate : candidates) {
      Entity& other = *candidate;
      if (WorldMgr::IsSameTeam(area.Caller.Get(), &other) != friends) continue;
      if (area.CheckDist(position, other.Position()) && !other.IsDead()) found.push_back(Ref<Entity>(&other));
    }
  }
};

std::vector<Ref<MonsterEntity>> MonstersOf(const CRoomInstance* room) {
  return room ? room->GetCurRoomMonsters() : std::vector<Ref<MonsterEntity>>();
}

}  // namespace

void EffectEntity::FindBoxes(FP reach) {
  const CRoomInstance* const room = Caller->IsOnHeroesSide() ? CMapMgr::Get()->GetRoomInstByPos(Position()) : nullptr;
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
  if (TargetMask & OnlyCaller) {
    TargetEntList.push_back(Caller);
    return;
  }
  Search search{*this, TargetEntList};
  const auto monsters = MonstersOf(CMapMgr::Get()->GetCurRoomInstance());
  const auto players = mWorldMgr->GetPlayers();
  if (TargetMask & Enemies) Caller->IsOnHeroesSide() ? search.AddEnemies(monsters) : search.AddEnemies(players);
  if ((TargetMask & Enemies) && Caller->IsOnHeroesSide()) search.AddTraps();
  if (TargetMask & Friends) Caller->IsOnHeroesSide() ? search.AddFriends(players) : search.AddFriends(monsters);
  if ((TargetMask & Friends) && !Caller->IsOnHeroesSide()) search.AddTraps();
  FindBoxes(radius);
}

// Some effects hurt enemies in front of the caller more. Their row says so: "1|60;150;100" means 150 % damage up to 60
// degrees from the direction in which the caller looks, and 100 % elsewhere.
FP EffectEntityCircle::GetHurtFactor(Entity& caller, Entity& target) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);
  if (!row || ParseInt(CSkillUtil::PartOf(row->sExtraParam, 0)) != 1) return 1;
  const auto numbers = CellNumbers(CSkillUtil::PartOf(row->sExtraParam, 1), ';');
  if (numbers.size() < 3) return 1;
  const FP angle = caller.transform->Forward().AngleTo((target.Position() - caller.Position()).Normalized());
  return FP(angle <= numbers[0] ? numbers[1] : numbers[2]) / 100;
}

bool EffectEntitySector::CheckDist(TSVector posSrc, TSVector posDst) {
  const TSVector way{posDst.x - posSrc.x, 0, posDst.z - posSrc.z};
  return way.Length() <= Radius && way.AngleTo(Forward) <= Angle / 2;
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
  if (TargetMask & OnlyCaller) {
    TargetEntList.push_back(Caller);
    return;
  }
  Search search{*this, TargetEntList};
  const auto monsters = MonstersOf(map.GetRoomInstByPos(Position()));
  const auto players = mWorldMgr->GetPlayers();
  if (TargetMask & Enemies) Caller->IsOnHeroesSide() ? search.AddEnemies(monsters) : search.AddEnemies(players);
  if ((TargetMask & Enemies) && Caller->IsOnHeroesSide()) search.AddTraps();
  if (TargetMask & Friends) {
    Caller->IsOnHeroesSide() ? search.AddFriends(players) : search.AddFriends(monsters);
    if (!Caller->IsOnHeroesSide()) search.AddTraps();
  }
  FindBoxes(Radius);
}
