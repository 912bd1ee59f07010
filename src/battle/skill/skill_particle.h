// The particles of an active skill: areas that move along a path, and bullets. The skill's emitters release them. A
// particle goes on after the end of its skill.
#pragma once

#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/skill/skill_path.h"

class SkillParticle : public SkillTimeTween {
 public:
  SkillParticle(Ref<QVSkillEditor::SkillParticle> record, Entity& caller, Skill& skill, TSVector emitterPos);
  void FrameTick() override;

 protected:
  void OnStart(Entity& caller, Skill* skill, FP time) override;
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;
  void OnStop(Entity& caller, Skill* skill, FP time) override;
  void OnCancel() override;

 private:
  const Ref<QVSkillEditor::SkillParticle> skillParticleCfg;
  const Ref<Entity> SkillCaller;  // the hero
  const Ref<Skill> Skiller;
  const int FxID;             // the effect of the area, or the id of the bullet
  const int targetMask;       // whom the area hurts: bits of EffectEntity::Target
  const TSVector EmitterPos;  // in the world, when the particle was released
  SkillPath path;
  std::vector<Ref<SkillAction>> actions;  // done during the particle's life
  Ref<EffectEntity> effectEntity;         // the area. Null: the particle is a bullet, or doesn't run
  FP timePassed;                          // s since the release
};

// Releases the particles of its record, each at its own time.
class SkillParticleEmitter : public SkillTimeTween {
 public:
  explicit SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> record);
  void Reset(Entity& caller, Skill* skill) override;
  TSVector EmitterPosition() const;  // from the caller: right, up, forward

 protected:
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  const Ref<QVSkillEditor::SkillParticleEmitter> skillParticleEmitterCfg;
  std::vector<Ref<QVSkillEditor::SkillParticle>> particlesCfg;  // not released yet
};
