// What passive skills leave on the floor: the trail of the spell ElemPath.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

// A piece on the floor. It gives its buffs to each enemy that stands on it, again in each frame.
class SkillGoodBase : public BaseEntity {
 public:
  SkillGoodBase();
  ~SkillGoodBase() override;

  Ref<Entity> m_Entity;  // the hero who has left it there
  FP time;               // s that it stays, unless ShowEff is set
  FP starttime;          // by the world's time
  std::vector<int> debuffs;
  bool ShowEff = true;  // the player sees it. It stays until the spell removes it

  void Init(Entity& owner, CPassiveSpell& spell);
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;
  std::vector<Ref<Entity>> mList;  // the enemies on it
  TimerSystem* mTimerSys = nullptr;
};
