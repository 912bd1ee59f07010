// The particles of an active skill: areas that move along a path, and bullets. The skill's emitters release them.
#pragma once

#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_path.h"

// The world ticks a particle from its release on. So it also goes on after the end of its skill.
class SkillParticle : public SkillStep {
 public:
  // targetMask: whom its area hurts, bits of EffectEntity::Target. emitterPos: in the world.
  SkillParticle(Ref<QVSkillEditor::SkillParticle> record, Entity& caller, int targetMask, TSVector emitterPos);
  void FrameTick() override;

 protected:
  void OnStart(Entity& caller) override;
  TweenState OnUpdate(Entity& caller, FP time) override;
  void OnStop(Entity& caller) override;
  void OnCancel(Entity& caller) override;

 private:
  void CreateArea(Entity& caller);

  const Ref<QVSkillEditor::SkillParticle> record;
  const Ref<Entity> hero;
  const int effectOrBullet;  // the id of its area's effect, or of the bullet
  const int targetMask;
  const TSVector emitterPos;
  SkillPath path;
  std::vector<Ref<SkillAction>> actions;  // done during the particle's life
  Ref<EffectEntity> area;                 // null: the particle is a bullet, or doesn't run
  FP age;                                 // s since the release
};

// Releases the particles of its record, each at its own time.
class SkillParticleEmitter : public SkillStep {
 public:
  SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> record, int targetMask);  // of its particles
  void Reset() override;

 protected:
  TweenState OnUpdate(Entity& caller, FP time) override;

 private:
  void Release(Entity& caller, Ref<QVSkillEditor::SkillParticle> particle) const;

  const Ref<QVSkillEditor::SkillParticleEmitter> record;
  const int targetMask;
  std::vector<Ref<QVSkillEditor::SkillParticle>> waiting;  // not released yet
};
