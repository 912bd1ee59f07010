// The things that spells leave on the floor.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

// Lies there for a while and gives its buffs to every enemy that touches it.
class SkillGoodBase : public BaseEntity {
 public:
  SkillGoodBase();
  ~SkillGoodBase() override;

  Ref<CPassiveSpell> mSkillAlone;  // that made it
  Ref<Entity> m_Entity;            // the hero whose spell it is
  FP time, starttime;
  std::vector<int> debuffs;
  bool ShowEff = true;  // it never expires by time

  void Init(Entity& owner, CPassiveSpell& spell);
  virtual void OnInit() {}
  virtual bool CanHitEntity(Entity&) { return true; }

  void FrameTick() override;
  void OnDispose() override;
  void LetGo() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;
  std::vector<Ref<Entity>> mList;  // who touches it
  TimerSystem* mTimerSys = nullptr;
};
