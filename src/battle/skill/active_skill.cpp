#include "battle/skill/active_skill.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/skill/skill_particle.h"
#include "battle/world/battle_context.h"
#include "battle/world/frame_time.h"
#include "battle/world/timer_system.h"
#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "shell/events/hud.h"
#include "shell/post.h"

std::shared_ptr<const SkillCfgOne> SkillCfgOne::Load(int skillID) {
  const std::string path = "skillCfg/Skill_" + std::to_string(skillID);
  const auto file = Assets::ReadBytes(path);
  if (!file) {
    Diagnostic::Error("LoadTextBytes error path: {0}", path);
    return nullptr;
  }
  try {
    const auto record = QVSkillEditor::Skill::Deserialize(std::string_view(*file));
    return std::make_shared<SkillCfgOne>(SkillCfgOne{.Id = skillID,
                                                     .TargetMask = record->TargetMask,
                                                     .SkillCD = FP(record->SkillCD) / 1000,
                                                     .SkillTime = FP(record->SkillTime) / 1000,
                                                     .SkillConfig = record});
  } catch (...) {
    ReportFailure(path.c_str());
    return nullptr;
  }
}

// --- the run of a skill

static bool IsIdleOrRun(std::string_view animationState) { return animationState == "Idle" || animationState == "Run"; }

void Skill::InitByCfg(Entity& entity, std::shared_ptr<const SkillCfgOne> cfg) {
  CfgOne = std::move(cfg);
  EntCaster = &entity;
  actions = SkillAction::ParseSkillAction(CfgOne->SkillConfig->Actions);
  for (const auto& record : CfgOne->SkillConfig->Emitters) {
    if (record) skillParticleEmitters.push_back(Make<SkillParticleEmitter>(record, CfgOne->TargetMask));
  }
}

FP Skill::GetCDTotalTime() const {
  const FP reduction = EntCaster->DataEntity->attribute->ActiveSkillCD_MinusPercent.Value();  // 0.2: 20 % shorter
  return CfgOne->SkillCD * (1 - Min(1, reduction));
}

bool Skill::CanBegin() const { return CDTimer <= 0 && state != SkillState::STARTED; }

void Skill::TriggerSkill() {
  if (!CanBegin()) return;
  ResetSkill();
  CDTimer = GetCDTotalTime();
  skillTimer = 0;
  state = SkillState::STARTED;

  // --- the button
  if (EntCaster->IsSelf) {
    X2MBridge::Post(LMEvent_SkillStart{.Time = CfgOne->SkillTime.ToFloat()});
    timeToShowCooldown = TimerSystem::Get()->AliveTime() + CfgOne->SkillTime;
  }

  // --- the animation state to which the hero returns in OnStop()
  AniFSMMachine_entity& machine = *EntCaster->AnimComp->AniFSMMachine;
  const std::string_view current = machine.CurStateName();
  if (IsIdleOrRun(current)) machine.SetHistoryState(current);

  // --- an achievement
  constexpr int thunderSkill = 10061;
  if (BattleContext::Get().InBattle() && CfgOne->Id == thunderSkill && EntCaster->IsSelf) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_USE_LSL_SKILL, 1);
  }
}

void Skill::FrameTick() {
  const Ref<Skill> keep(this);  // a step may give the hero another skill, which replaces this one
  if (timeToShowCooldown && TimerSystem::Get()->AliveTime() >= *timeToShowCooldown) ShowCooldown(0);  // 0: it begins
  if (state == SkillState::STARTED) SimulateSteps();
  if (CDTimer >= 0) CDTimer -= LogicFrameDeltaFP;
}

void Skill::SimulateSteps() {
  skillTimer += LogicFrameDeltaFP;
  bool wereAllOver = true;
  const auto simulate = [&](const auto& steps) {
    const auto list = steps;  // a copy, since CallDestroy() clears the list if the hero gets another skill
    for (const auto& step : list) {
      const bool hasSkillEnded = state != SkillState::STARTED;  // by an earlier step of this frame
      if (hasSkillEnded || step->IsOver()) continue;
      step->Simulate(*EntCaster, skillTimer);
      wereAllOver = false;
    }
  };
  simulate(actions);
  simulate(skillParticleEmitters);
  if (wereAllOver && state == SkillState::STARTED) {  // so the skill ends one frame after its last step
    state = SkillState::STOPED;
    OnStop();
  }
}

void Skill::OnStop() {
  const AnimatorComp& animator = *EntCaster->AnimComp;
  AniFSMMachine_entity& machine = *animator.AniFSMMachine;
  // What the hero has begun during the skill goes on: an attack, or a stroke at a tree or ore.
  const bool isBusy = animator.IsAttacking() || machine.CurStateName() == "Fell";
  if (CanAct(*EntCaster) && !isBusy && IsIdleOrRun(machine.HistoryState())) machine.ResumeHistory();
  EntCaster->DispatchEvent(EntityEvent::SkillOver, 0);
}

// Each step that has started must be stopped: it may have hidden the hero, or keep him from walking.
void Skill::StopSteps() {
  const auto stop = [this](const auto& steps) {
    for (const auto& step : std::vector(steps)) {
      if (step->IsRunning()) step->StopAction(*EntCaster);
    }
  };
  stop(actions);
  stop(skillParticleEmitters);
}

void Skill::ResetSkill() {
  StopSteps();
  for (const auto& action : actions) action->Reset();
  for (const auto& emitter : skillParticleEmitters) emitter->Reset();
}

void Skill::StopSkill() {
  if (state != SkillState::STARTED) return;
  state = SkillState::STOPED;
  StopSteps();
  OnStop();
}

void Skill::CallDestroy() {
  if (state == SkillState::STARTED) {
    state = SkillState::STOPED;
    StopSteps();
  }
  actions.clear();
  skillParticleEmitters.clear();
}

// --- the cooldown on the button

FP Skill::ShownCooldown() const { return GetCDTotalTime() - CfgOne->SkillTime; }

void Skill::ShowCooldown(FP elapsed) {
  timeToShowCooldown.reset();
  X2MBridge::Post(LMEvent_SkillCDStart{.CDTime = ShownCooldown().ToFloat(), .CurTime = elapsed.ToFloat()});
}

void Skill::ChangeCDTimer(FP change) {
  CDTimer = Max(CDTimer + change, 0);
  if (!EntCaster->IsSelf) return;
  const FP shown = ShownCooldown();
  const bool goesOnShowingTheRun = timeToShowCooldown && CDTimer > shown;
  if (goesOnShowingTheRun) {
    timeToShowCooldown = TimerSystem::Get()->AliveTime() + CDTimer - shown;
  } else {
    ShowCooldown(shown - Min(CDTimer, shown));
  }
}
