// A hero's active skill, from its file to the wait after it.
#pragma once

#include <memory>
#include <vector>

#include "battle/skill/skill_action.h"
#include "battle/world/component.h"

class SkillParticleEmitter;

// A loaded skill file. Whoever still runs one keeps it.
struct SkillCfgOne {
  int Id = 0, TargetMask = 0;
  FP SkillCD, SkillTime;  // s
  Ref<QVSkillEditor::Skill> SkillConfig;

  static std::shared_ptr<const SkillCfgOne> Load(int skillID);  // none when its file is missing or damaged
};

enum class SkillState { IDLE, STARTED, STOPED };

// One active skill: its actions and emitters run on its own clock from the moment it is triggered.
class Skill : public BaseComponent {
 public:
  SkillState state = SkillState::IDLE;
  int TargetMask = 0;
  FP CDTimer;  // s until it may be used again

  void InitByCfg(Entity& entity, std::shared_ptr<const SkillCfgOne> cfg);
  void TriggerSkill();
  void ResetSkill();  // all its steps come again; what runs of it ends first
  void StopSkill();   // before its end, and all that runs of it
  void ChangeCDTimer(FP change);
  FP GetCDTotalTime() const;
  const SkillCfgOne& Cfg() const { return *CfgOne; }
  void FrameTick() override;
  void CallDestroy() override;

 private:
  void StopSteps();
  void OnStop();
  void TickTriggerUI();
  void SendSkillCDStart(FP cdTime, FP curTime);

  std::shared_ptr<const SkillCfgOne> CfgOne;
  std::vector<Ref<SkillAction>> actions;
  std::vector<Ref<SkillParticleEmitter>> skillParticleEmitters;
  FP skillTimer = -1;
  Entity* EntCaster = nullptr;  // owns this
  bool CDStarted = false;       // the button shows the wait
  FP NextCDStartTime;
};
