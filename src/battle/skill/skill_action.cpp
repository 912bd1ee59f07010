#include "battle/skill/skill_action.h"

#include "battle/entity/entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/attack_actions.h"
#include "battle/skill/hero_actions.h"
#include "battle/skill/summon_actions.h"
#include "battle/skill/thunder_link.h"

// --- the timeline

void SkillTimeTween::Simulate(Entity& caller, Skill* skill, FP time) {
  if (state == TweenState::IDLE) {
    if (time < StartTime) return;
    return caller.IsDead() ? CancelAction(caller, skill) : StartAction(caller, skill, time);
  }
  if (state != TweenState::STARTED) return;
  const TweenState result = OnUpdate(caller, skill, time - StartTime);
  if (result == TweenState::STOPED || (Duration >= 0 && time >= StartTime + Duration)) StopAction(caller, skill, time);
  if (result == TweenState::CANCELED) CancelAction(caller, skill);
}

void SkillTimeTween::StartAction(Entity& caller, Skill* skill, FP time) {
  state = TweenState::STARTED;
  OnStart(caller, skill, time - StartTime);
}
void SkillTimeTween::StopAction(Entity& caller, Skill* skill, FP time) {
  state = TweenState::STOPED;
  OnStop(caller, skill, time - StartTime);
  OnClean(caller, skill);
}
void SkillTimeTween::CancelAction(Entity& caller, Skill* skill) {
  state = TweenState::CANCELED;
  OnCancel();
  OnClean(caller, skill);
}

// --- actions from their records

namespace {

using ActionType = ActionRecord::ActionType;

template <class T>
Ref<SkillAction> Construct(const ActionRecord& record) {
  return Make<T>(record);
}

// An action that does nothing. But it makes the skill last longer, and so delays the event SkillOver.
Ref<SkillAction> CreateWaitAction(const ActionRecord& record, std::size_t args) {
  HasArgs(record, args);  // logs if they are missing
  return Make<SkillAction>(record);
}

}  // namespace

SkillAction::SkillAction(const ActionRecord& record) {
  // Cuts the result off, where FP(ms) / 1000 would round it.
  const auto seconds = [](int ms) { return FP::FromRaw(int64_t(double(ms) * 0.001 * 0x1p32)); };
  StartTime = seconds(record.StartTime);
  Duration = seconds(record.Duration);
}

Ref<SkillAction> SkillAction::CreateSkillAction(const ActionRecord& record) {
  switch (record.actionType) {
    case ActionType::PLAY_ACTION: return Construct<PlayModelAction>(record);
    case ActionType::PLAY_EFFECT: return Construct<PlayEffectAction>(record);
    case ActionType::HIT_POINT: return Construct<SkillHitAction>(record);
    case ActionType::ADD_BUFF: return Construct<AddBuffAction>(record);
    case ActionType::MAKE_SKILL: return CreateWaitAction(record, 1);
    case ActionType::PLAY_SOUND: return CreateWaitAction(record, 2);  // the sound is in the skill's row of the table
    case ActionType::JUMP: return Construct<JumpAction>(record);
    case ActionType::SUMMONED: return CreateWaitAction(record, 2);       // SUMMON_ASSIST has replaced it
    case ActionType::EMIT_PARTICLE: return CreateWaitAction(record, 0);  // emitters start by themselves
    case ActionType::CHARGE: return Construct<ChargeAction>(record);
    case ActionType::THUNDER_LINK: return Construct<ThunderLinkAction>(record);
    case ActionType::RANGE_HATRED: return Construct<RangeHatredAction>(record);
    case ActionType::REPLACE_WEAPON: return Construct<ReplaceWeaponAction>(record);
    case ActionType::DURATION_SCALE: return Construct<DurationScaleAction>(record);
    case ActionType::CALL_BULLET: return Construct<CallBulletAction>(record);
    case ActionType::SUMMON_ASSIST: return Construct<SummonedAssistAction>(record);
    default: Diagnostic::Error("【不支持的技能动作类型，待添加】"); return nullptr;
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
