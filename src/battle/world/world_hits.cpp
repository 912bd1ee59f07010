// Who hits whom and with what, and who stands near.
#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/move_comp.h"
#include "battle/entity/player.h"
#include "battle/objects/boxes.h"
#include "battle/objects/neutral_trap.h"
#include "battle/skill/effect_entity.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

// --- hits, buffs, heals

CAttackData WorldMgr::GetHitStruct(Entity* source, int64_t beforehit, FP attackR, EAttackType hittype,
                                   std::shared_ptr<CAttackBulletData> bulletdata, EAttackSource sourcetype,
                                   GameBattleElementEnum element, int buffid, int soundid) {
  return {.source = Ref(source),
          .attack_Before = beforehit,
          .type = beforehit > 0 ? EAttackType::Add : hittype,
          .bulletdata = std::move(bulletdata),
          .sourcetype = sourcetype,
          .elementType = element,
          .idSource = soundid,
          .idBuff = buffid,
          .attackRatio = attackR};
}

static void Send(Entity* target, GameBattleActType action, const BattleCommand& command) {
  if (target) target->ExeCmd(action, command);
}
static constexpr auto hit = GameBattleActType::EBattle_Action_Hitted_Once;

void WorldMgr::SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element,
                            int buffid) {
  Send(target, hit,
       GetHitStruct(source, beforehit, 1, EAttackType::Normal, nullptr, EAttackSource::eBuff, element, buffid, 0));
}

void WorldMgr::SendHit_Skill(Entity* target, int64_t beforehit) {
  const int effect = target && target->Data_table ? target->Data_table->iHittedEffectID : 0;
  Send(target, hit,
       GetHitStruct(nullptr, beforehit, 1, EAttackType::Normal, nullptr, EAttackSource::eSkill,
                    GameBattleElementEnum::eNone, 0, effect));
}

void WorldMgr::SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                              std::shared_ptr<CAttackBulletData> bulletData) {
  if (!target) return;
  const FP ratio = bulletData->bulletObj->DataMgr().RunningAtkData->GetAttackStruct().attackRatio;
  target->BeHit(hit, GetHitStruct(src, beforeHit, ratio, EAttackType::Normal, std::move(bulletData),
                                  EAttackSource::eBullet, GameBattleElementEnum::eNone, 0, 0));
}

void WorldMgr::SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hs) {
  Send(target, hit,
       GetHitStruct(source, hs.attack_Before, 1, EAttackType::Rebound, nullptr, hs.sourcetype,
                    GameBattleElementEnum::eNone, 0, 0));
}

void WorldMgr::SendRecover(Entity* target, int64_t value) {
  Send(target, hit,
       GetHitStruct(nullptr, value, 1, EAttackType::Add, nullptr, EAttackSource::eRecover, GameBattleElementEnum::eNone,
                    0, 0));
}

void WorldMgr::SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args) {
  constexpr int freeze = 9539;
  const auto* const player = dynamic_cast<Player*>(source);
  if (buffid == freeze && player && player->IsSelf) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_FREEZE_COUNT, 1);
  }
  if (!target || CheckImmuneElem(target, buffid)) return;
  if (target->IsDead() && source != target) return;  // whom a stunning blow has killed still falls
  Send(target, GameBattleActType::EBattle_Action_Add_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(source), .buffId = buffid, .args = std::move(args)});
}

void WorldMgr::SendBuff(Entity* target, int buffid, std::vector<FP> args) {
  if (!target || CheckImmuneElem(target, buffid)) return;
  Send(target, GameBattleActType::EBattle_Action_Add_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(target), .buffId = buffid, .args = std::move(args)});
}

void WorldMgr::RemoveBuff(Entity* target, int buffid) {
  Send(target, GameBattleActType::EBattle_Action_Remove_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(target), .buffId = buffid, .args = {}});
}

bool WorldMgr::CheckImmuneElem(Entity* target, int buffid) {
  if (buffid == 0 || !target || !target->DataEntity) return false;
  const CAttributeBase& attribute = *target->DataEntity->attribute;
  const bool fire = attribute.ImmuneElemFire.Value() >= 1, poison = attribute.ImmuneElemPoison.Value() >= 1;
  const bool ice = attribute.ImmuneElemIce.Value() >= 1;
  if (!fire && !poison && !ice) return false;
  const auto buff = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffid);
  const auto names = [&](std::string_view element) { return buff->sAttribute.find(element) != std::string::npos; };
  return buff && ((fire && names("Att_Fire")) || (poison && names("Att_Poison")) ||
                  (ice && (names("Att_Ice") || buff->iDizzyChance == 100)));
}

GameBattleElementEnum WorldMgr::GetElement(std::string_view text) {
  if (text == "Att_Thunder") return GameBattleElementEnum::eThunder;
  if (text == "Att_Fire") return GameBattleElementEnum::eFire;
  if (text == "Att_Ice") return GameBattleElementEnum::eIce;
  if (text == "Att_Poison") return GameBattleElementEnum::ePoison;
  return GameBattleElementEnum::eNone;
}

int WorldMgr::GetTeam(BaseEntity* entity) {
  enum Team { nobody, heroes, monsters, others };
  if (!entity) return nobody;
  switch (entity->TypeEntity) {
    case ETypeEntity::Monster:
    case ETypeEntity::Boss: return monsters;
    case ETypeEntity::Hero:
    case ETypeEntity::Assist: return heroes;
    case ETypeEntity::NeutralTrap: return entity->ID;  // each for itself
    default: break;
  }
  if (auto* const bullet = dynamic_cast<BulletBaseEntity*>(entity)) return GetTeam(bullet->EntityOwn.Get());
  if (auto* const effect = dynamic_cast<EffectEntity*>(entity)) return GetTeam(effect->Caller.Get());
  return others;
}

// --- who is near

namespace {

FP Distance(const BaseEntity& a, const BaseEntity& b) { return (a.Position() - b.Position()).Length(); }

template <class T>
void SortByDistance(std::vector<Ref<T>>& list, TSVector pos) {
  std::ranges::sort(list, {},
                    [&](const auto& entity) { return std::pair((entity->Position() - pos).Length().raw, entity->ID); });
}

}  // namespace

std::vector<Ref<Entity>> WorldMgr::GetRoundEntities(Entity& entity, FP range, bool haveself) {
  std::vector<Ref<Entity>> found;
  const auto add = [&](const auto& candidates) {
    for (auto* const other : candidates) {
      if (static_cast<Entity*>(other) == &entity && !haveself) continue;
      if (!other->IsDead() && Distance(*other, entity) < range) found.push_back(Ref<Entity>(other));
    }
  };
  if (GetTeam(&entity) == 1) {
    add(GetMonsters());
  } else {
    add(GetPlayers());
  }
  return found;
}

std::vector<Ref<Entity>> WorldMgr::GetRoundFriends(Entity& entity, FP range) {
  std::vector<Ref<Entity>> found;
  VisitAll([&](BaseEntity& other) {
    auto* const living = dynamic_cast<Entity*>(&other);
    if (living && !IsGone(living) && IsSameTeam(living, &entity) && Distance(*living, entity) < range) {
      found.push_back(Ref<Entity>(living));
    }
  });
  return found;
}

std::vector<Ref<Entity>> WorldMgr::GetRoundMonstersByPos(TSVector pos, FP range, BaseEntity* exceptEnt) {
  std::vector<Ref<Entity>> found;
  const auto add = [&](Entity* other) {
    if (!IsGone(other) && other != exceptEnt && (other->Position() - pos).Length() < range)
      found.push_back(Ref<Entity>(other));
  };
  for (MonsterEntity* const monster : GetMonsters()) add(monster);
  for (NeutralTrapEntity* const trap : GetEntities<NeutralTrapEntity>()) add(trap);
  SortByDistance(found, pos);
  return found;
}

std::vector<Ref<BaseEntity>> WorldMgr::GetRoundDestructibleBoxByPos(TSVector pos, FP range, BaseEntity* exceptEnt) {
  std::vector<Ref<BaseEntity>> found;
  VisitAll([&](BaseEntity& other) {
    const bool isBox = dynamic_cast<CRoomObjGoodEntity10300*>(&other) && !IsGone(&other) && &other != exceptEnt;
    if (isBox && other.Position().DistanceTo(pos) < range) found.push_back(Ref(&other));
  });
  SortByDistance(found, pos);
  return found;
}

bool WorldMgr::CheckHasObstacle(Entity& entSelf, Entity& entTarget) {
  const TSVector d = entTarget.Position() - entSelf.Position(), dir = d.Normalized();
  TSVector origin = entSelf.Position();
  if (entSelf.GoLogic) {
    if (const auto* const capsule = entSelf.GoLogic->GetComponent<CustomTSCapsuleCollider>()) {
      origin = origin + capsule->ScaledCenter() + dir * capsule->Radius();
    }
  }
  constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  const auto hits = physicsMgr->RaycastAll(origin, dir, d.Length(), walls, &entSelf);
  return !hits.empty();
}

namespace {

// The nearest, and of two as near the weaker one.
struct Choice {
  FP curDis;
  Entity* target = nullptr;
  bool Better(FP distance, const Entity& candidate) const {
    return distance < curDis || (distance == curDis && target && candidate.HPValue() < target->HPValue());
  }
};

Entity* FindMonsterInRange(WorldMgr& world, Entity& entSelf, FP minDist, FP dist, bool ignoreObstacle) {
  Choice best{.curDis = dist};
  const auto look = [&](Entity& other) {
    if (other.IsDead() || !other.GoLogic || other.GoLogic->Layer() != CLayerMgr::Monster) return;
    const FP d = Distance(other, entSelf);
    if (d <= minDist || d >= dist || !best.Better(d, other)) return;
    if (!ignoreObstacle && world.CheckHasObstacle(entSelf, other)) return;
    best = {.curDis = d, .target = &other};
  };
  for (MonsterEntity* const monster : world.GetMonsters()) look(*monster);
  if (best.target) return best.target;
  for (NeutralTrapEntity* const trap : world.GetEntities<NeutralTrapEntity>()) {
    if (trap->StopTheDoor) look(*trap);
  }
  return best.target;
}

// The last one in range, not the nearest.
Entity* FindPlayerInRange(WorldMgr& world, Entity& entSelf, FP minDist, FP dist) {
  Entity* target = nullptr;
  for (Player* const player : world.GetPlayers()) {
    const FP d = Distance(*player, entSelf);
    if (!player->IsDead() && d >= minDist && d <= dist) target = player;
  }
  return target;
}

bool OnHeroesSide(const Entity& e) { return e.TypeEntity == ETypeEntity::Hero || e.TypeEntity == ETypeEntity::Assist; }

}  // namespace

Entity* WorldMgr::FindTargetInRange(Entity& entSelf, FP dist, bool availableForMonster, bool ignoreObstacle) {
  if (OnHeroesSide(entSelf)) {
    return FindMonsterInRange(*this, entSelf, 0, dist, availableForMonster || ignoreObstacle);
  }
  return entSelf.IsMonster() && availableForMonster ? FindPlayerInRange(*this, entSelf, 0, dist) : nullptr;
}

Entity* WorldMgr::FindTargetInRangeBySameType(Entity& entSelf, FP minDist, FP dist) {
  if (entSelf.IsMonster()) return FindMonsterInRange(*this, entSelf, minDist, dist, true);
  return OnHeroesSide(entSelf) ? FindPlayerInRange(*this, entSelf, minDist, dist) : nullptr;
}

Player* WorldMgr::FindTarget(Entity& ent, FP nearDis) {
  Player* nearest = nullptr;
  for (Player* const player : GetPlayers()) {
    const FP d = Distance(*player, ent);
    if (player->IsDead() || d >= nearDis) continue;
    nearDis = d;
    nearest = player;
  }
  return nearest;
}

// --- bullets and instant hurts of weapons

namespace {

FP PerMille(std::string_view text) { return FP(ParseInt(text).value_or(0)) / 1000; }

// How large the charge makes the bullet; nothing when it keeps its size.
std::optional<FP> ChargedScale(const WeaponData& weapon, const Player& player, FP charged) {
  std::optional<FP> scale;
  const FP growth = weapon.GetScaleByCumulate();
  if (growth > 0) {
    const FP full = weapon.GetCumulateEachTime(false) * weapon.GetCumulateGridNum();
    const FP share = full > 0 ? Clamp(charged, 0, full) / full : FP(0);
    scale = Max(weapon.GetScaleCumulateInit() + growth * share, 0.2_fp);
  }
  const FP magnify = player.DataEntity->attribute->FazhangBulletMagnifyPercent.Value();
  if (weapon.GetSubType() == WeaponSubType::Fazhang && magnify > 0) scale = scale.value_or(1) * (1 + magnify);
  return scale;
}

}  // namespace

Ref<BulletBaseEntity> WorldMgr::WeaponCreateBullet(WeaponData& wpData, Player& player, TSVector right, TSVector up,
                                                   TSVector forward, TSVector pos, Rotation rot, bool createEff,
                                                   int hitEffectID, int index, int customBulletID,
                                                   const std::vector<int>* bulletList, bool traceTarget) {
  const std::size_t i = std::size_t(index);
  int bulletID = customBulletID;
  if (bulletID < 1) bulletID = bulletList && i < bulletList->size() ? (*bulletList)[i] : wpData.GetBulletID(0);

  const FP charged = player.LastCumulatedTime;
  const FP critFac = wpData.GetCritFac() + wpData.GetCritFacAddByTime(charged);
  const auto scale = ChargedScale(wpData, player, charged);
  const auto row = bulletID >= 1 ? CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID) : nullptr;
  FP knockBack;
  if (!player.WeaponComp->IsInHandMode) {
    knockBack = wpData.GetBackRatio() + wpData.GetBackRatioAddByTime(charged) + (row ? PerMille(row->sBackRatio) : 0);
  }
  const auto offsets = wpData.GetBulletOffset();
  const TSVector offset = i < offsets.size() ? offsets[i] : TSVector();
  if (row && row->iFireCameraShakeType >= 0) {
    X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = CameraShakeType(row->iFireCameraShakeType)});
  }
  if (const FP recoil = FP(wpData.GetFireOffset()) / 100; recoil != 0) {
    player.SelfMoveBy(player.transform->Forward() * recoil, false, false);
    player.MoveComp->InvokePlayerMove();
  }

  const TSVector born = player.GetBulletCreatePos(pos, index) + player.GetOffsetPos(offset);
  const Ref<BaseEntity> made = CreateEntityByTypeID(bulletID, ETypeEntity::Bullet, born, rot, &player, true, {}, false,
                                                    Ref<WeaponData>(&wpData));
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));
  if (!bullet) return nullptr;
  if (!wpData.BulletPosUsePlayerInfo()) {
    bullet->SetPosition(player.GetBulletRelativeCreatePos(pos, right, up, forward, offset, index));
    bullet->transform->SetRotation(rot);
  }
  bullet->DistanceRange += wpData.GetRangeAddByTime(charged);
  bullet->Initialize(createEff);
  if (scale) bullet->SetScale(*scale);
  if (traceTarget && wpData.IsTraceTarget()) {
    Entity* const target = player.AttackTarget();
    bullet->TraceTarget = target;
    bullet->TraceTargetList.clear();
    if (target) bullet->TraceTargetList.push_back(target);
  }

  const auto snapshot = Make<CBulletAtkData>(CBulletAtkData::Args{.entity = &player,
                                                                  .bulletid = bulletID,
                                                                  .critFac = critFac,
                                                                  .extraHurt = wpData.GetAttackAddByTime(charged),
                                                                  .hitEffectID = hitEffectID});
  snapshot->SetBackRatio(knockBack);
  snapshot->CritDebuffID = wpData.GetCritDebuffID();
  snapshot->SrcWeaponType = WeaponType::Gun;
  const int debuff = wpData.GetDebuffID();
  if (debuff >= 1) snapshot->AddDebuff(debuff);
  snapshot->SetIsElem(debuff >= 1 || snapshot->CritDebuffID >= 1);
  if (const int rate = wpData.GetAttackAddCirtByTime(charged); rate >= 1) snapshot->CritRate += rate;
  bullet->AttrSet(snapshot);
  return bullet;
}

Ref<BulletBaseEntity> WorldMgr::WeaponCreateBullet(WeaponData& wpData, Player& player, Rotation rot, bool createEff,
                                                   int hitEffectID, int index, int customBulletID,
                                                   const std::vector<int>* bulletList) {
  const CustomTSTransform& at = *player.transform;
  return WeaponCreateBullet(wpData, player, at.Right(), at.Up(), at.Forward(), at.Position(), rot, createEff,
                            hitEffectID, index, customBulletID, bulletList);
}

// A hit without a flight: the bullet exists only to compute it.
void WorldMgr::TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args) {
  const auto bullet = Make<BulletBaseEntity>();
  auto* const player = dynamic_cast<Player*>(&Caller);
  int bulletID = Caller.Data_table ? Caller.Data_table->iWeaponID : 0;
  if (player) bulletID = WeaponData::GetBulletIdByWeaponId(bulletID);
  bullet->IDType = bulletID;
  bullet->EntityOwn = Ref(&Caller);
  bullet->Initialize(false);

  CBulletAtkData::Args shot{.entity = &Caller, .bulletid = bulletID, .noneWeaponMode = args.isNoneWeapon};
  const Ref<WeaponNormal> weapon = player ? player->WeaponComp->GetCurWeaponData() : nullptr;
  if (weapon) {
    shot.critFac = weapon->GetCritFac();
    if (!args.isNoneWeapon && args.setHitBack) {
      EntTarget.ExtraBackRatio =
          weapon->GetBackRatio() + (bullet->WeaponCfg ? PerMille(bullet->WeaponCfg->sBackRatio) : FP(0));
    }
    if (args.isNearAttack) {
      shot.extraHurt = weapon->GetAttackAddByTime(Caller.LastCumulatedTime);
      EntTarget.ExtraBackRatio += weapon->GetBackRatioAddByTime(Caller.LastCumulatedTime);
    }
  }
  const auto snapshot = Make<CBulletAtkData>(shot);
  snapshot->AddAttackRatio(args.fac);
  snapshot->CritDebuffID = args.critDebuffID;
  if (args.DebuffID >= 1) snapshot->AddDebuff(args.DebuffID);
  snapshot->SetIsElem(args.DebuffID >= 1 || args.critDebuffID >= 1);
  if (args.hurtNum > 0) snapshot->SetAttack(args.hurtNum);
  if (args.isNearAttack) snapshot->SetBackRatio(EntTarget.ExtraBackRatio);
  snapshot->SrcWeaponType = args.isNearAttack ? WeaponType::Sword : WeaponType::Gun;
  bullet->AttrSet(snapshot);

  CBulletDataMgr& data = bullet->DataMgr();
  if (data.RunningAtkData) {
    data.TargHitData = data.RunningAtkData->GetAttackStruct();
    const auto record = std::make_shared<CAttackBulletData>();
    record->weaponCfg = bullet->WeaponCfg;
    record->bulletObj = bullet;
    SendHit_Bullet(&EntTarget, &Caller, data.TargHitData.attack_Before, record);
    data.RunningAtkData->AddDebuffsToTarget(EntTarget);
  }
  constexpr int plainHit = 4000098;
  EntTarget.PlayEffect(args.HittedFxID != 0 ? args.HittedFxID : plainHit, EntTarget.Position(),
                       EntTarget.transform->GetRotation(), true, true);
}
