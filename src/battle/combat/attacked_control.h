// Turns the record of a hit into a change of the entity's HP.
#pragma once

#include "battle/combat/attacked_base.h"

class CAttackedControl : public CAttackedBase {
 public:
  void OnBegin(std::vector<GameBattleActType>& actIds) override;
  void ExeCmd(GameBattleActType action, const BattleCommand& data) override;

 private:
  bool IgnoresHits() const;
  void OnEntityHittedOnce(CAttackData hit);

  // --- damage_formulas.cpp
  CAttackData GetHurtByBullet(CAttackData hit, FP hitratio) const;  // the hit with its attack_Real
  void Rebound(const CAttackData& hit) const;  // hurts the attacker, too, if this entity has attributes for it
};
