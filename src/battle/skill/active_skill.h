// A hero's active skill: its file, its run, and its cooldown.
#pragma once

#include <memory>
#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/world/component.h"

class SkillParticleEmitter;

// A loaded skill file. All heroes with this skill share it.
struct SkillCfgOne {
  int Id = 0;
  int TargetMask = 0;  // whom its particles reach: EffectEntity::Target
  FP SkillCD;          // s from the start of the skill until it can start again
  FP SkillTime;        // s for which the button shows the skill as running
  Ref<QVSkillEditor::Skill> SkillConfig;

  static std::shared_ptr<const SkillCfgOne> Load(int skillID);  // null: the file is missing or damaged
};

enum class SkillState { IDLE, STARTED, STOPED };

// One active skill of a hero. It has two kinds of steps: actions, and emitters of particles. Each step starts and ends
// at its own time after the skill was triggered.
class Skill : public BaseComponent {
 public:
  SkillState state = SkillState::IDLE;
  FP CDTimer;  // s until it can start again; 0 or less: now

  void InitByCfg(Entity& entity, std::shared_ptr<const SkillCfgOne> cfg);
  void TriggerSkill();  // does nothing during the skill and its cooldown
  void ResetSkill();    // stops its steps, so that they can start again
  void StopSkill();     // before its end, with all steps
  void ChangeCDTimer(FP change);
  FP GetCDTotalTime() const;  // the whole cooldown, with the hero's attributes
  const SkillCfgOne& Cfg() const { return *CfgOne; }
  void FrameTick() override;
  void CallDestroy() override;

 private:
  void StopSteps();
  void OnStop();
  void TickTriggerUI();
  void SendSkillCDStart(FP cdTime, FP curTime);  // curTime: how much of it is over

  std::shared_ptr<const SkillCfgOne> CfgOne;
  std::vector<Ref<SkillAction>> actions;
  std::vector<Ref<SkillParticleEmitter>> skillParticleEmitters;
  FP skillTimer;                // s since it was triggered
  Entity* EntCaster = nullptr;  // owns this

  // Only for the player's own hero: his button shows the run of the skill first, and then the rest of the cooldown.
  bool CDStarted = false;  // it shows the cooldown
  FP NextCDStartTime;      // when it will, by the world's time; 0: nothing is planned
};
