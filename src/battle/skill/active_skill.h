// A hero's active skill, which the player triggers by a button: its file, its run, and its cooldown.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/world/component.h"

class SkillParticleEmitter;

// A loaded skill file. All heroes with this skill share it.
struct SkillCfgOne {
  int Id = 0;
  int TargetMask = 0;  // whom its particles hurt: bits of EffectEntity::Target
  FP SkillCD;          // s from the start of the skill until it can start again
  FP SkillTime;        // s for which the button shows the skill as running. The steps may take another time
  Ref<QVSkillEditor::Skill> SkillConfig;

  static std::shared_ptr<const SkillCfgOne> Load(int skillID);  // null: the file is missing or damaged
};

enum class SkillState { IDLE, STARTED, STOPED };

// The active skill of one hero. It has two kinds of steps: actions, and emitters of particles. Each step starts and
// ends at its own time after the skill was triggered. The skill ends when all of them are over.
class Skill : public BaseComponent {
 public:
  SkillState state = SkillState::IDLE;
  FP CDTimer;  // s until the skill can start again. 0 or less: it can start now

  void InitByCfg(Entity& entity, std::shared_ptr<const SkillCfgOne> cfg);
  bool CanBegin() const;          // false while the skill runs, and during its cooldown
  void TriggerSkill();            // does nothing if CanBegin() is false
  void ResetSkill();              // stops the steps that run, and lets all steps start again
  void StopSkill();               // ends the skill early, if it runs
  void ChangeCDTimer(FP change);  // s. Below 0: the skill can start earlier
  FP GetCDTotalTime() const;      // s from one start to the next, with the hero's attributes
  const SkillCfgOne& Cfg() const { return *CfgOne; }
  void FrameTick() override;
  void CallDestroy() override;  // the hero loses the skill

 private:
  void SimulateSteps();
  void StopSteps();
  void OnStop();

  std::shared_ptr<const SkillCfgOne> CfgOne;
  std::vector<Ref<SkillAction>> actions;
  std::vector<Ref<SkillParticleEmitter>> skillParticleEmitters;
  FP skillTimer;                // s since the skill was triggered
  Entity* EntCaster = nullptr;  // owns this

  // --- the button, only for the hero of this device's player. For SkillTime, it shows that the skill runs, and then
  // the rest of the cooldown
  FP ShownCooldown() const;              // the whole cooldown without SkillTime
  void ShowCooldown(FP elapsed);         // elapsed: how much of ShownCooldown() is over
  std::optional<FP> timeToShowCooldown;  // by the world's time. Empty: the button doesn't show that the skill runs
};
