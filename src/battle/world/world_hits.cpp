/*
 * Turns skills, bullets, buffs and heals into commands that the target carries out. Most of them
 * pass through Send(), which skips a null target, while bullet hits go to the target's BeHit(). On
 * both ways, GetHitStruct() first decides by the sign of the amount whether a hit is a heal.
 * TrigBulletHurt() serves attacks that have no bullet of their own: it builds a bullet and an
 * attack, then hands them to SendHit_Bullet().
 */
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
  // The sign overrules the type that the sender has set: with an amount of 50 even a Rebound
  // becomes Add, while -50 or 0 keeps its type.
  if (hit.attack_Before > 0) hit.type = EAttackType::Add;  // a heal; damage is below 0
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

// The attacker goes into `dealer` and `source` stays unset, unlike in hits by buffs and bullets.
void WorldHits::SendHit_Skill(Entity* target, int64_t beforehit, Entity* dealer) {
  SendHit(target, {.attack_Before = beforehit, .sourcetype = EAttackSource::eSkill, .dealer = Ref(dealer)});
}

void WorldHits::SendHit_Bullet(IAttackable* target, Entity* src, int64_t beforeHit,
                               std::shared_ptr<CAttackBulletData> bulletData) {
  if (!target) return;
  // Read before bulletData is moved into the hit. The bullet and its RunningAtkData must be there,
  // since only the target is tested for null.
  const FP ratio = bulletData->bulletObj->DataMgr().RunningAtkData->GetAttackStruct().attackRatio;
  target->BeHit(GameBattleActType::EBattle_Action_Hitted_Once, GetHitStruct({.source = Ref(src),
                                                                             .attack_Before = beforeHit,
                                                                             .bulletdata = std::move(bulletData),
                                                                             .sourcetype = EAttackSource::eBullet,
                                                                             .attackRatio = ratio}));
}

// Takes over only the amount and the kind of source. The element, buff id and bullet of the first
// hit are not passed on.
void WorldHits::SendHit_Rebound(Entity* target, Entity* source, const CAttackData& hit) {
  SendHit(target, {.source = Ref(source),
                   .attack_Before = hit.attack_Before,
                   .type = EAttackType::Rebound,
                   .sourcetype = hit.sourcetype});
}

// Sets the type itself, so that a value of 0 also arrives as Add, which GetHitStruct() would leave
// alone.
void WorldHits::SendRecover(Entity* target, int64_t value) {
  SendHit(target, {.attack_Before = value, .type = EAttackType::Add, .sourcetype = EAttackSource::eRecover});
}

// source: whom the buff is from. Returns false if the target doesn't get it.
static bool GiveBuff(WorldHits& world, Entity* target, Entity* source, int buffid, std::vector<FP> args) {
  if (WorldMgr::Get()->IsBattleEnding) return false;  // the timers that a buff needs have ended already
  if (!target || world.CheckImmuneElem(target, buffid)) return false;
  // The dead can still get buffs from themselves. The SendBuff() without a source counts as that,
  // since it names the target as the source.
  if (target->IsDead() && source != target) return false;  // a stun would keep the dead from falling over
  Send(target, GameBattleActType::EBattle_Action_Add_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(source), .buffId = buffid, .args = std::move(args)});
  // True means that the command was sent, not that the target has acted on it.
  return true;
}

void WorldHits::SendBuff(Entity* target, Entity* source, int buffid, std::vector<FP> args) {
  const bool isGiven = GiveBuff(*this, target, source, buffid, std::move(args));
  constexpr int freezeBuff = 9539;
  const auto* const player = dynamic_cast<Player*>(source);
  // Counts only if GiveBuff() has sent the buff, and only for a hero with IsSelf. A null source is
  // allowed: the cast then gives null.
  const bool hasFrozen = isGiven && buffid == freezeBuff && player && player->IsSelf;
  if (hasFrozen) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_FREEZE_COUNT, 1);
}

void WorldHits::SendBuff(Entity* target, int buffid, std::vector<FP> args) {
  GiveBuff(*this, target, target, buffid, std::move(args));
}

// Makes none of the tests of GiveBuff(), so the command also goes to the dead, and while the
// battle is ending.
void WorldHits::RemoveBuff(Entity* target, int buffid) {
  Send(target, GameBattleActType::EBattle_Action_Remove_Buff,
       GameBattleTransle::BuffStruct{.entity = Ref(target), .buffId = buffid, .args = {}});
}

// The whole text must match, with its case: "Att_Ice" gives eIce, but "att_ice" or an empty text
// gives eNone.
GameBattleElementEnum WorldHits::GetElement(std::string_view text) {
  if (text == "Att_Thunder") return GameBattleElementEnum::eThunder;
  if (text == "Att_Fire") return GameBattleElementEnum::eFire;
  if (text == "Att_Ice") return GameBattleElementEnum::eIce;
  if (text == "Att_Poison") return GameBattleElementEnum::ePoison;
  return GameBattleElementEnum::eNone;
}

int WorldHits::GetTeam(BaseEntity* entity) {
  // The values 0 to 3 lie below all entity ids, so a trap that uses its id as its team never
  // shares one of these.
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
  // Bullets and effects take the team of whoever they belong to, by a second call: a monster's
  // bullet gives 2, and one without an owner gives 0.
  if (auto* const bullet = dynamic_cast<BulletBaseEntity*>(entity)) return GetTeam(bullet->EntityOwn.Get());
  if (auto* const effect = dynamic_cast<EffectEntity*>(entity)) return GetTeam(effect->Caller.Get());
  return others;
}

// The damage formulas read the properties of a hit from its bullet. So this hit gets one, which is never in the world.
void WorldHits::TrigBulletHurt(Entity& Caller, Entity& EntTarget, const BulletHurtArgs& args) {
  auto* const player = dynamic_cast<Player*>(&Caller);
  const int rowWeapon = Caller.RowWeapon();  // that of the character's row, also if a hero holds another weapon
  const auto bullet = Make<BulletBaseEntity>();
  // A hero's row holds a weapon id, which has to be translated into a bullet id. For others the
  // number is used as the bullet id directly.
  bullet->IDType = player ? WeaponData::GetBulletIdByWeaponId(rowWeapon) : rowWeapon;
  bullet->EntityOwn = Ref(&Caller);
  constexpr bool showsEffect = false;
  bullet->Initialize(showsEffect);

  // --- what the weapon in the hero's hand adds
  BulletAttack::Args attackArgs{.entity = &Caller, .bulletid = bullet->IDType, .noneWeaponMode = args.isUnarmed};
  // Without a weapon this block is skipped: the attack gets no crit factor or charge from here,
  // and the target's ExtraBackRatio stays as it was.
  if (const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(player)) {
    attackArgs.critFac = weapon->GetCritFac();
    if (!args.isUnarmed && args.knocksBack) {
      // The config gives the push in thousandths, as text: "250" adds 0.25 to a weapon's 0.5,
      // which makes 0.75. Text that isn't a number counts as 0. The sum replaces the old ratio, so
      // it has to be set before the charge is added below.
      const FP ofBullet = FP(ParseInt(bullet->WeaponCfg->sBackRatio).value_or(0)) / 1000;
      EntTarget.ExtraBackRatio = weapon->GetBackRatio() + ofBullet;
    }
    if (args.isMelee) {
      // Without knocksBack, the charge adds to the push of the hit before, if that still goes on.
      attackArgs.extraHurt = weapon->GetAttackAddByTime(Caller.LastCumulatedTime);
      EntTarget.ExtraBackRatio += weapon->GetBackRatioAddByTime(Caller.LastCumulatedTime);
    }
  }

  // --- the attack
  const auto attack = Make<BulletAttack>(attackArgs);
  attack->AddAttackRatio(args.damageFactor);
  attack->CritDebuffID = args.critDebuffID;
  // An id below 1 means no debuff, and then the attack isn't marked as elemental either.
  if (args.DebuffID >= 1) attack->AddDebuff(args.DebuffID);
  attack->SetIsElem(args.DebuffID >= 1);
  // With 0 or less, the attack keeps the damage it already has.
  if (args.baseDamage > 0) attack->SetAttack(args.baseDamage);
  if (args.isMelee) attack->SetBackRatio(EntTarget.ExtraBackRatio);
  attack->SrcWeaponType = args.isMelee ? WeaponType::Sword : WeaponType::Gun;
  // Has to come before SendHit_Bullet(), which reads the attack ratio through the bullet.
  bullet->AttrSet(attack);

  // --- the hit, its buffs and its effect
  const auto bulletData = std::make_shared<CAttackBulletData>();
  bulletData->weaponCfg = bullet->WeaponCfg;
  bulletData->bulletObj = bullet;
  SendHit_Bullet(&EntTarget, &Caller, attack->GetAttackStruct().attack_Before, bulletData);
  attack->AddDebuffsToTarget(EntTarget);
  constexpr int usualEffect = 4000098;
  // An id of 0 asks for the usual effect. It is played whatever the hit has done to the target.
  EntTarget.PlayEffect(args.HittedFxID != 0 ? args.HittedFxID : usualEffect);
}
