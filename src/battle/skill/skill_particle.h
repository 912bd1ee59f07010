// What a skill sends out: emitters release particles, each an area effect on a path of its own, or a bullet. Particles
// outlive the skill.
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
  const Ref<Entity> SkillCaller;
  const Ref<Skill> Skiller;
  const int FxID;  // or the bullet's id
  const int targetMask;
  const TSVector EmitterPos;
  SkillPath path;
  std::vector<Ref<SkillAction>> actions;
  Ref<EffectEntity> effectEntity;
  FP timePassed;
};

class SkillParticleEmitter : public SkillTimeTween {
 public:
  explicit SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> record);
  void Reset(Entity& caller, Skill* skill) override;
  TSVector EmitterPosition() const;  // right, up and forward of the caller

 protected:
  TweenState OnUpdate(Entity& caller, Skill* skill, FP time) override;

 private:
  const Ref<QVSkillEditor::SkillParticleEmitter> skillParticleEmitterCfg;
  std::vector<Ref<QVSkillEditor::SkillParticle>> particlesCfg;  // still to be released
};
