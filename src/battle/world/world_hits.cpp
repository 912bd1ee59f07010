#include "battle/world/world_hits.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/objects/boxes.h"
#include "battle/objects/neutral_trap.h"
#include "battle/skill/area_effects.h"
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
#include "shell/events/effects.h"
#include "shell/post.h"

// --- hits, buffs, heals

CAttackData WorldHits::GetHitStruct(Entity* source, int64_t beforehit, FP attackR, EAttackType hittype,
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

void WorldHits::SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element,
                             int buffid) {
  Send(target, hit,
       GetHitStruct(source, beforehit, 1, EAttackType::Normal, nullptr, EAttackSource::eBuff, element, buffid, 0));
}

void WorldHits::SendHit_Skill(Entity* target, int64_t beforehit) {
  const int effect = target && target->Data_table ? target->Data_table->iHittedEffectID : 0;
  Send(target, hit,
       GetHitStruct(nullptr, beforehit, 1, EAttackType::Normal, nullptr, EAttackSource::eSkill,
                    GameBattleElementEnum::eNone, 0, effect));
}

void WorldHits::SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                               std::shared_ptr<CAttackBulletData> bulletData) {
  if (!target) return;
  const FP ratio = bulletData->bulletObj->DataMgr().RunningAtkData->GetAttackStruct().attackRatio;
  target->BeHit(hit, GetHitStruct(src, beforeHit, ratio, EAttackType::Normal, std::move(bulletData),
                                  EAttackSource::eBullet, GameBattleElementEnum::eNone, 0, 0));
}

void WorldHits::SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hs) {
  Send(target, hit,
       GetHitStruct(source, hs.attack_Before, 1, EAttackType::Rebound, nullptr, hs.sourcetype,
                    GameBattleElementEnum::eNone, 0, 0));
}

void WorldHits::SendRecover(Entity* target, int64_t value) {
  Send(target, hit,
       GetHitStruct(nullptr, value, 1, EAttackType::Add, nullptr, EAttackSource::eRecover, GameBattleElementEnum::eNone,
                    0, 0));
}

void WorldHits::SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args) {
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

void WorldHits::SendBuff(Entity* target, int buffid, std::vector<FP> args) {
  if (!target || CheckImmuneElem(target, buffid)) return;
  Send(target, GameBattleActType::EBattle_Action_Add_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(target), .buffId = buffid, .args = std::move(args)});
}

void WorldHits::RemoveBuff(Entity* target, int buffid) {
  Send(target, GameBattleActType::EBattle_Action_Remove_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(target), .buffId = buffid, .args = {}});
}

bool WorldHits::CheckImmuneElem(Entity* target, int buffid) {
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

GameBattleElementEnum WorldHits::GetElement(std::string_view text) {
  if (text == "Att_Thunder") return GameBattleElementEnum::eThunder;
  if (text == "Att_Fire") return GameBattleElementEnum::eFire;
  if (text == "Att_Ice") return GameBattleElementEnum::eIce;
  if (text == "Att_Poison") return GameBattleElementEnum::ePoison;
  return GameBattleElementEnum::eNone;
}

int WorldHits::GetTeam(BaseEntity* entity) {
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

// --- bullets and instant hurts of weapons

namespace {

FP PerMille(std::string_view text) { return FP(ParseInt(text).value_or(0)) / 1000; }

// How large the charge makes the bullet; nothing when it keeps its size.
std::optional<FP> ChargedScale(const WeaponData& weapon, const Player& player, FP charged) {
  std::optional<FP> scale;
  const FP growth = weapon.GetScaleByCumulate();
  if (growth > 0) {
    const FP full = weapon.GetCumulateEachTime(false) * weapon.GetCumulateGridNum();
    const FP grown = full > 0 ? growth * Clamp(charged, 0, full) / full : FP(0);
    scale = Max(weapon.GetScaleCumulateInit() + grown, 0.2_fp);
  }
  const FP magnify = player.DataEntity->attribute->FazhangBulletMagnifyPercent.Value();
  if (weapon.GetSubType() == WeaponSubType::Fazhang && magnify > 0) scale = scale.value_or(1) * (1 + magnify);
  return scale;
}

}  // namespace

Ref<BulletBaseEntity> WorldHits::WeaponCreateBullet(const WeaponShot& shot) {
  WeaponData& wpData = shot.weapon;
  Player& player = shot.player;
  const CustomTSTransform& at = *player.transform;
  const ShotFrame from = shot.from.value_or(ShotFrame{at.Right(), at.Up(), at.Forward(), at.Position()});
  const std::size_t i = std::size_t(shot.index);
  int bulletID = shot.bulletID;
  if (bulletID < 1) bulletID = shot.bullets && i < shot.bullets->size() ? (*shot.bullets)[i] : wpData.GetBulletID(0);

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

  const TSVector born = player.GetBulletCreatePos(from.pos, shot.index) + player.GetOffsetPos(offset);
  const Ref<BaseEntity> made = WorldMgr::Get()->CreateEntityByTypeID(
      bulletID, ETypeEntity::Bullet, born, shot.rot, &player, true, {}, false, Ref<WeaponData>(&wpData));
  const Ref<BulletBaseEntity> bullet(dynamic_cast<BulletBaseEntity*>(made.Get()));
  if (!bullet) return nullptr;
  if (!wpData.BulletPosUsePlayerInfo()) {
    bullet->SetPosition(
        player.GetBulletRelativeCreatePos(from.pos, from.right, from.up, from.forward, offset, shot.index));
    bullet->transform->SetRotation(shot.rot);
  }
  bullet->DistanceRange += wpData.GetRangeAddByTime(charged);
  bullet->Initialize(shot.showEffect);
  if (scale) bullet->SetScale(*scale);
  if (shot.traceTarget && wpData.IsTraceTarget()) {
    Entity* const target = player.AttackTarget();
    bullet->TraceTarget = target;
    bullet->TraceTargetList.clear();
    if (target) bullet->TraceTargetList.push_back(target);
  }

  const auto snapshot = Make<CBulletAtkData>(CBulletAtkData::Args{.entity = &player,
                                                                  .bulletid = bulletID,
                                                                  .critFac = critFac,
                                                                  .extraHurt = wpData.GetAttackAddByTime(charged),
                                                                  .hitEffectID = shot.hitEffectID});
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

// A hit without a flight: the bullet exists only to compute it.
void WorldHits::TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args) {
  const auto bullet = Make<BulletBaseEntity>();
  auto* const player = dynamic_cast<Player*>(&Caller);
  int bulletID = Caller.RowWeapon();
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
