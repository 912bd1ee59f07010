// The road of one hit: from its record to the change of hit points.
#pragma once

#include "battle/combat/attacked_base.h"

class CAttackedControl : public CAttackedBase {
 public:
  void OnBegin(std::vector<GameBattleActType>& actIds) override;
  void ExeCmd(GameBattleActType action, const BattleCommand& data) override;

 private:
  bool CheckPassHit() const;  // true: nobody is there who can be hurt
  void OnEntityHittedOnce(CAttackData record);

  // How much it is (damage_formulas.cpp).
  bool ValueOfBullet(CAttackData& record, const CAttackedData& hitData, int64_t& value);  // false: nothing happens
  void Rebound(const CAttackData& record, int64_t value);
};
