// What passive skills leave on the floor: the trail of the spell ElemPath (element_spells.cpp).
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

// A piece of the trail. It gives its buffs to each enemy that stands on it, again in each frame.
class TrailPiece : public BaseEntity {
 public:
  TrailPiece();
  ~TrailPiece() override;

  bool ShowEff = true;  // true: the player sees the piece, and it stays until the spell removes it

  void Init(Entity& owner, CPassiveSpell& spell);
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  Ref<Entity> hero;  // with the spell
  std::vector<int> buffs;
  FP startTime;                      // by the world's time
  FP lifeTime;                       // s. Doesn't count with ShowEff
  std::vector<Ref<Entity>> enemies;  // on the piece
  TimerSystem* mTimerSys = nullptr;
};
using SkillGoodBase = TrailPiece;  // old name
