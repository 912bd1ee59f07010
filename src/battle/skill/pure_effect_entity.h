// An effect that is only seen, and the things that spells leave on the floor.
#pragma once

#include "battle/skill/area_effects.h"
#include "battle/world/life_cycle.h"

class PureEffectEntity : public EffectEntity {
 public:
  // Times in ms; a delay below 0: at once.
  void PlayEffect(TSVector position, Rotation rotation, int dispearTime, int delay, bool isDestroyAfterTime,
                  bool isSync);
  void PlayFollowTarget(Entity* followTarget, TSVector offset, int duration);  // s
  void SetTransformDelay(FP delay, TSVector position, Rotation rotation);
  void FrameTick() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int) override {}  // nothing touches it

 private:
  Ref<Entity> followTarget;
  TSVector followOffset;
  FP followDuration, followStartTime;
  bool isFollowing = false;
};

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
