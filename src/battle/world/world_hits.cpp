#include "battle/world/world_hits.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/fighting_trap.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "shell/app/layers.h"
#include "shell/post.h"

// --- hits, buffs, heals

CAttackData WorldHits::GetHitStruct(CAttackData hit) {
  if (hit.attack_Before > 0) hit.type = EAttackType::Add;
  return hit;
}

static void Send(Entity* target, GameBattleActType action, const BattleCommand& command) {
  if (target) target->ExeCmd(action, command);
}
static void SendHit(Entity* target, const CAttackData& hit) {
  Send(target, GameBattleActType::EBattle_Action_Hitted_Once, WorldHits::GetHitStruct(hit));
}

void WorldHits::SendHit_Buff(Entity* target, Entity* source, int64_t beforehit, GameBattleElementEnum element,
                             int buffid) {
  SendHit(target, {.source = Ref(source),
                   .attack_Before = beforehit,
                   .sourcetype = EAttackSource::eBuff,
                   .elementType = element,
                   .idBuff = buffid});
}

void WorldHits::SendHit_Skill(Entity* target, int64_t beforehit) {
  SendHit(target, {.attack_Before = beforehit, .sourcetype = EAttackSource::eSkill});
}

void WorldHits::SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                               std::shared_ptr<CAttackBulletData> bulletData) {
  if (!target) return;
  const FP ratio = bulletData->bulletObj->DataMgr().RunningAtkData->GetAttackStruct().attackRatio;
  target->BeHit(GameBattleActType::EBattle_Action_Hitted_Once, GetHitStruct({.source = Ref(src),
                                                                             .attack_Before = beforeHit,
                                                                             .bulletdata = std::move(bulletData),
                                                                             .sourcetype = EAttackSource::eBullet,
                                                                             .attackRatio = ratio}));
}

void WorldHits::SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hs) {
  SendHit(target, {.source = Ref(source),
                   .attack_Before = hs.attack_Before,
                   .type = EAttackType::Rebound,
                   .sourcetype = hs.sourcetype});
}

void WorldHits::SendRecover(Entity* target, int64_t value) {
  SendHit(target, {.attack_Before = value, .type = EAttackType::Add, .sourcetype = EAttackSource::eRecover});
}

void WorldHits::SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args) {
  constexpr int freeze = 9539;
  const auto* const player = dynamic_cast<Player*>(source);
  if (buffid == freeze && player && player->IsSelf) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_FREEZE_COUNT, 1);
  }
  if (!target || CheckImmuneElem(target, buffid)) return;
  if (target->IsDead() && source != target) return;  // a stun would keep the dead from falling over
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
    case ETypeEntity::NeutralTrap: return entity->ID;  // fights against everybody. Ids start at 10
    default: break;
  }
  if (auto* const bullet = dynamic_cast<BulletBaseEntity*>(entity)) return GetTeam(bullet->EntityOwn.Get());
  if (auto* const effect = dynamic_cast<EffectEntity*>(entity)) return GetTeam(effect->Caller.Get());
  return others;
}

// The bullet is never in the world. It only carries what the damage formulas read.
void WorldHits::TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args) {
  const auto bullet = Make<BulletBaseEntity>();
  auto* const player = dynamic_cast<Player*>(&Caller);
  int bulletID = Caller.RowWeapon();  // also if a hero holds another weapon
  if (player) bulletID = WeaponData::GetBulletIdByWeaponId(bulletID);
  bullet->IDType = bulletID;
  bullet->EntityOwn = Ref(&Caller);
  bullet->Initialize(false);

  CBulletAtkData::Args shot{.entity = &Caller, .bulletid = bulletID, .noneWeaponMode = args.isUnarmed};
  const Ref<WeaponNormal> weapon = CWeaponComp::CurWeaponOf(player);
  if (weapon) {
    shot.critFac = weapon->GetCritFac();
    if (!args.isUnarmed && args.knocksBack) {
      EntTarget.ExtraBackRatio =
          weapon->GetBackRatio() + FP(ParseInt(bullet->WeaponCfg->sBackRatio).value_or(0)) / 1000;
    }
    if (args.isMelee) {
      shot.extraHurt = weapon->GetAttackAddByTime(Caller.LastCumulatedTime);
      EntTarget.ExtraBackRatio += weapon->GetBackRatioAddByTime(Caller.LastCumulatedTime);
    }
  }
  const auto snapshot = Make<CBulletAtkData>(shot);
  snapshot->AddAttackRatio(args.damageFactor);
  snapshot->CritDebuffID = args.critDebuffID;
  if (args.DebuffID >= 1) snapshot->AddDebuff(args.DebuffID);
  snapshot->SetIsElem(args.DebuffID >= 1 || args.critDebuffID >= 1);
  if (args.baseDamage > 0) snapshot->SetAttack(args.baseDamage);
  if (args.isMelee) snapshot->SetBackRatio(EntTarget.ExtraBackRatio);
  snapshot->SrcWeaponType = args.isMelee ? WeaponType::Sword : WeaponType::Gun;
  bullet->AttrSet(snapshot);

  const auto record = std::make_shared<CAttackBulletData>();
  record->weaponCfg = bullet->WeaponCfg;
  record->bulletObj = bullet;
  SendHit_Bullet(&EntTarget, &Caller, snapshot->GetAttackStruct().attack_Before, record);
  snapshot->AddDebuffsToTarget(EntTarget);
  constexpr int plainHit = 4000098;
  EntTarget.PlayEffect(args.HittedFxID != 0 ? args.HittedFxID : plainHit);
}
