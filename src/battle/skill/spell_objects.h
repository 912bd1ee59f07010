// What passive skills leave on the floor: the trail of the spell ElemPath.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

// A piece of the trail. It gives its buffs to each enemy that stands on it, again in each frame.
class SkillGoodBase : public BaseEntity {
 public:
  SkillGoodBase();
  ~SkillGoodBase() override;

  Ref<Entity> m_Entity;  // the hero with the spell
  std::vector<int> debuffs;
  bool ShowEff = true;  // true: the player sees the piece, and it stays until the spell removes it
  FP time;              // s after which the piece disappears if ShowEff is false
  FP starttime;         // when it was laid, by the world's time

  void Init(Entity& owner, CPassiveSpell& spell);
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;
  std::vector<Ref<Entity>> mList;  // the enemies on the piece
  TimerSystem* mTimerSys = nullptr;
};
