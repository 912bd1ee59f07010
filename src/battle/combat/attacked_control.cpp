#include "battle/combat/attacked_control.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

void CAttackedControl::OnBegin(std::vector<GameBattleActType>& actIds) {
  // The two commands of deaths are known, but nothing follows from them.
  actIds.insert(actIds.end(), {GameBattleActType::EBattle_Action_Hitted_Once,
                               GameBattleActType::EBattle_Action_Dead_Before, GameBattleActType::EBattle_Action_Dead});
}

void CAttackedControl::ExeCmd(GameBattleActType action, const BattleCommand& data) {
  if (action != GameBattleActType::EBattle_Action_Hitted_Once) return;
  if (const auto* const record = std::get_if<CAttackData>(&data)) {
    OnEntityHittedOnce(*record);
  } else {
    Diagnostic::Error("[CAttackedControl] a hit without its record");
  }
}

bool CAttackedControl::CheckPassHit() const {
  return _EntBelong->IsDead() || _EntBelong->TypeEntity == ETypeEntity::NPC ||
         _EntBelong->TypeEntity == ETypeEntity::NPCAnimal;
}

void CAttackedControl::OnEntityHittedOnce(CAttackData record) {
  Entity* const self = _EntBelong;
  if (CheckPassHit() || !self->AnimInitOver) return;
  const Ref<BulletBaseEntity> bullet = record.bulletdata ? record.bulletdata->bulletObj : nullptr;
  const bool fromBullet = record.sourcetype == EAttackSource::eBullet;
  CAttackedData hitData = self->GetHittedData();

  // The change of the HP, below 0 for damage. Heals and reflected damage don't use the damage formulas.
  int64_t value = record.attack_Before;
  const bool usesFormulas = value < 0 && record.type != EAttackType::Rebound;
  if (usesFormulas) {
    if (!hitData.GetCanHitted()) return;
    if (fromBullet) {
      if (!ComputeBulletDamage(record, hitData, value)) return;
    } else if (record.sourcetype != EAttackSource::eRecover) {
      record = self->DataEntity->GetHurt(record);
      value = record.attack_Real;
    }
  }

  Entity* const source = record.source.Get();
  LogicGo* const sourceGo = source ? source->Body() : nullptr;
  const auto giveDebuffs = [&] {  // called last, because a target that the hit has killed gets none
    for (const auto& debuff : record.debuffs)
      WorldMgr::Get()->SendBuff(self, debuff.entity.Get(), debuff.buffId, debuff.args);
  };
  if (value == 0) {
    if (record.type == EAttackType::Miss && source) self->BeHit({.src = sourceGo, .atkType = EAttackType::Miss});
    return giveDebuffs();  // also those of a bullet that misses
  }

  const Ref<BulletAttack> snapshot = bullet ? bullet->DataMgr().RunningAtkData : nullptr;
  const bool isDamage = int(value) < 0;  // only the low 32 bits count: see ComputeBulletDamage()
  if (isDamage) {
    if (bullet && record.bulletdata->weaponCfg) {
      hitData.bullet = bullet;
      hitData.hittype = record.type;
      const bool hurts = record.bulletdata->weaponCfg->iTrigHurt != 0;
      if (!hurts) value = 0;  // the target only flinches
      self->SetHitted(&hitData);
    }
    self->DispatchEvent(EntityEvent::Hitted, 0, {record.source, value});
    if (fromBullet || record.sourcetype == EAttackSource::eBody) Rebound(record, value);
  }
  if (source && record.type == EAttackType::Crit && snapshot) {
    source->DispatchEvent(EntityEvent::Crit, 0, {Abs(FP(value)), Ref<Entity>(self), int(snapshot->SrcWeaponType)});
  }
  // Each hit of a buff with levels lowers its level.
  if (record.sourcetype == EAttackSource::eBuff) {
    const Ref<CBuffEffect> buff(self->GetBuffByID(record.idBuff));
    const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(record.idBuff);
    if (buff && row && row->iOverType == BuffOverType::HasLevels) buff->DecreaseLevel();
  }
  self->BeHitAdd({.src = sourceGo,
                  .num = int(value),
                  .backRatio = snapshot ? snapshot->BackRatio : FP(0),
                  .atkType = record.type});
  giveDebuffs();
}
