#include "battle/skill/skill_action.h"

#include "battle/entity/entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/attack_actions.h"
#include "battle/skill/hero_actions.h"
#include "battle/skill/summon_actions.h"
#include "battle/skill/thunder_link.h"

bool CanAct(const Entity& caller) { return !caller.IsDead() && !caller.IsDizzy(); }

// --- the timeline

void SkillStep::Simulate(Entity& caller, FP time) {
  if (state == TweenState::IDLE) {
    if (time < StartTime) return;
    return caller.IsDead() ? CancelAction(caller) : StartAction(caller);
  }
  if (state != TweenState::STARTED) return;
  const TweenState result = OnUpdate(caller, time - StartTime);
  const bool isTimeOver = Duration >= 0 && time >= StartTime + Duration;
  if (result == TweenState::STOPED || isTimeOver) StopAction(caller);
  if (result == TweenState::CANCELED) CancelAction(caller);
}

void SkillStep::StartAction(Entity& caller) {
  state = TweenState::STARTED;
  OnStart(caller);
}
void SkillStep::StopAction(Entity& caller) {
  state = TweenState::STOPED;
  OnStop(caller);
}
void SkillStep::CancelAction(Entity& caller) {
  state = TweenState::CANCELED;
  OnCancel(caller);
}

// --- actions from their records

SkillAction::SkillAction(const ActionRecord& record) {
  // Cuts off the digits that FP can't hold. FP(ms) / 1000 would round, as for the times of emitters and particles.
  const auto seconds = [](int ms) { return FP::FromRaw(int64_t(double(ms) * 0.001 * 0x1p32)); };
  StartTime = seconds(record.StartTime);
  Duration = seconds(record.Duration);
}

Ref<SkillAction> SkillAction::CreateSkillAction(const ActionRecord& record) {
  using ActionType = ActionRecord::ActionType;
  // An action that does nothing, but the skill doesn't end before the action's time is over. argCount: the arguments
  // that the record should have.
  const auto createWaitAction = [&](std::size_t argCount) {
    HasArgs(record, argCount);  // only logs if arguments are missing
    return Make<SkillAction>(record);
  };
  switch (record.actionType) {
    case ActionType::PLAY_ACTION: return Make<PlayModelAction>(record);
    case ActionType::PLAY_EFFECT: return Make<PlayEffectAction>(record);
    case ActionType::HIT_POINT: return Make<SkillHitAction>(record);
    case ActionType::ADD_BUFF: return Make<AddBuffAction>(record);
    case ActionType::JUMP: return Make<JumpAction>(record);
    case ActionType::CHARGE: return Make<ChargeAction>(record);
    case ActionType::THUNDER_LINK: return Make<ThunderLinkAction>(record);
    case ActionType::RANGE_HATRED: return Make<RangeHatredAction>(record);
    case ActionType::REPLACE_WEAPON: return Make<ReplaceWeaponAction>(record);
    case ActionType::DURATION_SCALE: return Make<DurationScaleAction>(record);
    case ActionType::CALL_BULLET: return Make<CallBulletAction>(record);
    case ActionType::SUMMON_ASSIST: return Make<SummonedAssistAction>(record);

    case ActionType::MAKE_SKILL: return createWaitAction(1);
    case ActionType::PLAY_SOUND: return createWaitAction(2);     // the sound is in the skill's row of the table
    case ActionType::SUMMONED: return createWaitAction(2);       // helpers come by SUMMON_ASSIST
    case ActionType::EMIT_PARTICLE: return createWaitAction(0);  // the skill's emitters start by themselves

    default: Diagnostic::Error("【不支持的技能动作类型，待添加】"); return nullptr;  // "unsupported type of action"
  }
}

std::vector<Ref<SkillAction>> SkillAction::ParseSkillAction(const std::vector<Ref<ActionRecord>>& records) {
  std::vector<Ref<SkillAction>> actions;
  for (const auto& record : records) {
    const auto action = record ? CreateSkillAction(*record) : nullptr;
    if (action) actions.push_back(action);
  }
  return actions;
}
