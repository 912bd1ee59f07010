// Turns the record of a hit into a change of the entity's HP.
#pragma once

#include "battle/combat/attacked_base.h"

class CAttackedControl : public CAttackedBase {
 public:
  void OnBegin(std::vector<GameBattleActType>& actIds) override;
  void ExeCmd(GameBattleActType action, const BattleCommand& data) override;

 private:
  bool CheckPassHit() const;  // true: the hit does nothing, because the entity is dead or an NPC
  void OnEntityHittedOnce(CAttackData record);

  // --- damage_formulas.cpp. The value is the change of the HP, negative for damage
  // Sets the value. False: the hit has no bullet, and does nothing.
  bool ComputeBulletDamage(CAttackData& record, const CAttackedData& hitData, int64_t& value);
  void Rebound(const CAttackData& record, int64_t value);  // hurts the attacker, if this entity has attributes for it
};
