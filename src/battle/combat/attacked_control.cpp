// Turns the record of a hit into a change of the entity's HP.
#include "battle/combat/attacked_control.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

void CAttackedControl::OnBegin(std::vector<GameBattleActType>& actIds) {
  // Nothing sends the two commands of deaths, and ExeCmd() ignores them.
  actIds.insert(actIds.end(), {GameBattleActType::EBattle_Action_Hitted_Once,
                               GameBattleActType::EBattle_Action_Dead_Before, GameBattleActType::EBattle_Action_Dead});
}

void CAttackedControl::ExeCmd(GameBattleActType action, const BattleCommand& data) {
  if (action != GameBattleActType::EBattle_Action_Hitted_Once) return;
  if (const auto* const hit = std::get_if<CAttackData>(&data)) {
    OnEntityHittedOnce(*hit);
  } else {
    Diagnostic::Error("[CAttackedControl] a hit without its record");
  }
}

bool CAttackedControl::IgnoresHits() const {
  const ETypeEntity type = _EntBelong->TypeEntity;
  return _EntBelong->IsDead() || type == ETypeEntity::NPC || type == ETypeEntity::NPCAnimal ||
         !_EntBelong->AnimInitOver;  // the entity is still being created
}

static void GiveDebuffs(Entity& target, const CAttackData& hit) {
  for (const auto& debuff : hit.debuffs)
    WorldMgr::Get()->SendBuff(&target, debuff.entity.Get(), debuff.buffId, debuff.args);
}

void CAttackedControl::OnEntityHittedOnce(CAttackData hit) {
  if (IgnoresHits()) return;
  Entity& self = *_EntBelong;
  if (hit.sourcetype == EAttackSource::eBullet && self.IsGhost()) return;
  CAttackedData reaction = self.GetHittedData();  // may be invincible, or not flinch

  // --- the damage formulas. Heals and reflected damage don't need them
  hit.attack_Real = hit.attack_Before;
  if (hit.attack_Before < 0 && hit.type != EAttackType::Rebound) {
    if (!reaction.GetCanHitted()) return;  // invincible
    switch (hit.sourcetype) {
      case EAttackSource::eRecover: break;  // a heal below 0, such as "HPRecover - 500"
      case EAttackSource::eBullet:
        if (!hit.bulletdata || !hit.bulletdata->weaponCfg) return;
        hit = GetHurtByBullet(hit, reaction.hitratio);
        break;
      default: hit = self.DataEntity->GetHurt(hit);
    }
  }

  Entity* const attacker = hit.source.Get();
  LogicGo* const attackerBody = attacker ? attacker->Body() : nullptr;
  if (hit.attack_Real == 0) {
    if (hit.type == EAttackType::Miss && attacker) self.BeHit({.src = attackerBody, .atkType = EAttackType::Miss});
    GiveDebuffs(self, hit);  // also those of a bullet that misses
    return;
  }

  // --- what follows from the hit
  int hpChange = int(hit.attack_Real);  // below 0: damage
  const Ref<BulletBaseEntity> bullet = hit.bulletdata ? hit.bulletdata->bulletObj : nullptr;
  const Ref<BulletAttack> attack = bullet ? bullet->DataMgr().RunningAtkData : nullptr;
  if (hpChange < 0) {
    if (bullet && hit.bulletdata->weaponCfg) {
      const bool onlyFlinches = hit.bulletdata->weaponCfg->iTrigHurt == 0;
      if (onlyFlinches) hpChange = 0;
      reaction.bullet = bullet;
      reaction.hittype = hit.type;
      self.SetHitted(&reaction);
    }
    self.DispatchEvent(EntityEvent::Hitted, 0, {hit.source, int64_t(hpChange)});
    const bool isDirect = hit.sourcetype == EAttackSource::eBullet || hit.sourcetype == EAttackSource::eBody;
    if (isDirect && hpChange < 0) Rebound(hit);
  }
  const bool isCrit = hit.type == EAttackType::Crit;
  if (attacker && isCrit && attack) {
    attacker->DispatchEvent(EntityEvent::Crit, 0, {Abs(FP(hpChange)), Ref<Entity>(&self), int(attack->SrcWeaponType)});
  }
  // A buff with levels loses some with each of its own hits. So it ends after a few hits, unless it is given again.
  if (hit.sourcetype == EAttackSource::eBuff) {
    const Ref<CBuffEffect> buff(self.GetBuffByID(hit.idBuff));
    if (buff && buff->HasLevels()) buff->DecreaseLevel();
  }

  // --- the HP, and at last the debuffs: a target that the hit has killed gets none
  self.BeHitAdd({.src = attackerBody,
                 .num = hpChange,
                 .backRatio = attack ? attack->BackRatio : FP(0),
                 .atkType = hit.type,
                 .dealer = hit.dealer.Get()});
  GiveDebuffs(self, hit);
}
