// A part of a boss that can be hit on its own.
#pragma once

#include "battle/combat/hit.h"
#include "battle/entity/base_entity.h"

class EntityComp : public BaseEntity {
 public:
  EntityComp();
  ~EntityComp() override;

  Ref<Entity> entOwner;
  virtual void SetOwner(Entity* owner);
  void LetGo() override;
};

// The shield of boss 150007: what hits it feeds the boss.
class EntityComp15000705 : public EntityComp, public IAttackable {
 public:
  int64_t HPToRecover = 0;
  FP offsetDistance = 3;
  bool bMovable = false;  // else it waits at the world's origin
  Ref<PureEffectEntity> recoverEff;

  void BeHit(GameBattleActType action, const BattleCommand& data) override;
  void SetOwner(Entity* owner) override;
  void SetActive(bool bActive) override;
  void CallAwake() override;
  void FrameTick() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  void ChangePosition();
  void RecoverBossHP();
  bool raised = true;  // as last told; its view may hear of it later
  bool isDisposed = false;
  FP recoverEffEnds;
};

// An obstacle in the arena of boss 150011: when a hero hits it, the boss is asked to fire.
class EntityComp15001105 : public EntityComp, public IAttackable {
 public:
  void BeHit(GameBattleActType action, const BattleCommand& data) override;

 protected:
  void OnBindPhysics(int id) override;
};
