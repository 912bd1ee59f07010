// A hero's active skill, which the player triggers by a button: its file, its run, and its cooldown.
#pragma once

#include <memory>
#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/world/component.h"

class SkillParticleEmitter;

// A loaded skill file. All heroes with this skill share it.
struct SkillCfgOne {
  int Id = 0;
  int TargetMask = 0;  // whom its particles hurt: bits of EffectEntity::Target
  FP SkillCD;          // s from the start of the skill until it can start again
  FP SkillTime;        // s for which the button shows the skill as running
  Ref<QVSkillEditor::Skill> SkillConfig;

  static std::shared_ptr<const SkillCfgOne> Load(int skillID);  // null: the file is missing or damaged
};

enum class SkillState { IDLE, STARTED, STOPED };

// The active skill of one hero. It has two kinds of steps: actions, and emitters of particles. Each step starts and
// ends at its own time after the skill was triggered.
class Skill : public BaseComponent {
 public:
  SkillState state = SkillState::IDLE;
  FP CDTimer;  // s until the skill can start again. 0 or less: it can start now

  void InitByCfg(Entity& entity, std::shared_ptr<const SkillCfgOne> cfg);
  void TriggerSkill();            // does nothing while the skill runs, and during its cooldown
  void ResetSkill();              // stops the steps that run, and lets all steps start again
  void StopSkill();               // ends the skill early. Does nothing if it doesn't run
  void ChangeCDTimer(FP change);  // s. Below 0: the skill can start earlier
  FP GetCDTotalTime() const;      // s from one start to the next, with the hero's attributes
  const SkillCfgOne& Cfg() const { return *CfgOne; }
  void FrameTick() override;
  void CallDestroy() override;

 private:
  void SimulateSteps();
  void StopSteps();
  void OnStop();
  FP ShownCooldown() const;
  void TickTriggerUI();
  void SendSkillCDStart(FP duration, FP elapsed);  // elapsed: how much of the duration is over

  std::shared_ptr<const SkillCfgOne> CfgOne;
  std::vector<Ref<SkillAction>> actions;
  std::vector<Ref<SkillParticleEmitter>> skillParticleEmitters;
  FP skillTimer;                // s since the skill was triggered
  Entity* EntCaster = nullptr;  // owns this

  // Only for the hero of this device's player. For SkillTime, the button shows that the skill runs. Then it shows the
  // rest of the cooldown, which is ShownCooldown() long.
  bool CDStarted = false;  // the button shows the cooldown
  FP NextCDStartTime;      // when the button will begin to show it, by the world's time. 0: not planned
};
