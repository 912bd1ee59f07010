#include "battle/skill/skill_particle.h"

#include "battle/entity/entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/active_skill.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

FP Seconds(int ms) { return FP(ms) / 1000; }

int ParseId(const auto& text) { return text ? ParseInt(*text).value_or(0) : 0; }  // 0: none

}  // namespace

// --- particles

SkillParticle::SkillParticle(Ref<QVSkillEditor::SkillParticle> record, Entity& caller, Skill& skill,
                             TSVector emitterPos)
    : skillParticleCfg(record),
      SkillCaller(&caller),
      Skiller(&skill),
      FxID(ParseId(record->Effect)),
      targetMask(skill.Cfg().TargetMask),
      EmitterPos(emitterPos),
      path(*record->Path),
      actions(SkillAction::ParseSkillAction(record->Actions)) {
  Duration = Seconds(record->Duration);
}

void SkillParticle::FrameTick() {
  timePassed += LogicFrameDeltaFP;
  Simulate(*SkillCaller, Skiller.Get(), timePassed);
}

void SkillParticle::OnStart(Entity& caller, Skill*, FP) {
  const auto& cfg = *skillParticleCfg;
  if (cfg.IsBullet) {
    constexpr int critFac = 2;  // critical hits do twice the damage
    caller.WeaponComp->CreateBulletByID(FxID, critFac, caller.Position());
    return;
  }
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);  // the emitter has checked that it exists
  const EffectShapeData shape(*row);
  effectEntity = WorldMgr::Get()->CreateEffect({
      .pos = EmitterPos + caller.GetOffsetPos(shape.offsetPos),
      .size = {shape.width, shape.height, shape.radius},
      .rot = caller.transform->GetRotation(),
      .effPath = std::string(row->sPath),
      .caller = &caller,
      .AutoDeletLogic = (Duration * 1000).Floor(),
      .followTarget = cfg.FollowTarget,
      .hittedFxID = ParseId(cfg.HitEffect),
      .shapeType = shape.shapeType,
      .intervalData = cfg.HurtInterval != 0
                          ? std::make_shared<IntervalCheckData>(IntervalCheckData{true, Seconds(cfg.HurtInterval)})
                          : nullptr,
      .buffs = cfg.HitBuffs ? std::make_shared<std::vector<int>>(*cfg.HitBuffs) : nullptr,
      .targetMask = targetMask,
      .resistBullet = row->iForceResistBullet >= 1,
      .fxID = FxID,
      .reboundBullet = row->iReboundBullet >= 1,
  });
  path.StartPath(*effectEntity);
}

TweenState SkillParticle::OnUpdate(Entity& caller, Skill* skill, FP time) {
  const FP progress = Duration > 0 ? time / Duration : FP(0);
  if (effectEntity) path.UpdatePath(*effectEntity, progress);
  for (const auto& action : actions) action->Simulate(caller, skill, time);
  return TweenState::STARTED;
}

void SkillParticle::OnStop(Entity& caller, Skill* skill, FP time) {
  for (const auto& action : actions) {
    if (action->IsRunning()) action->StopAction(caller, skill, time);
  }
  if (const auto effect = std::exchange(effectEntity, nullptr)) effect->RemoveFromWorld();
  WorldMgr::Get()->UnRegisterSystem(*this);
}

void SkillParticle::OnCancel() { WorldMgr::Get()->UnRegisterSystem(*this); }

// --- emitters

SkillParticleEmitter::SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> record)
    : skillParticleEmitterCfg(record), particlesCfg(record->Particles) {
  StartTime = Seconds(record->StartTime);
  Duration = Seconds(record->Duration);
}

TSVector SkillParticleEmitter::EmitterPosition() const { return ToUnits(skillParticleEmitterCfg->EmitterPosition); }

void SkillParticleEmitter::Reset(Entity& caller, Skill* skill) {
  SkillTimeTween::Reset(caller, skill);
  particlesCfg = skillParticleEmitterCfg->Particles;
}

TweenState SkillParticleEmitter::OnUpdate(Entity& caller, Skill* skill, FP time) {
  const TSVector origin = caller.Position() + caller.GetOffsetPos(EmitterPosition());
  for (std::size_t i = particlesCfg.size(); i-- > 0;) {  // of several that are due, the last one starts first
    const auto record = particlesCfg[i];
    const bool isDue = !record || Seconds(record->StartTime) < time;  // a missing record is removed, too
    if (!isDue) continue;
    particlesCfg.erase(particlesCfg.begin() + std::ptrdiff_t(i));
    if (!record || !record->Path) {
      Diagnostic::Error("skillParticle path is null");
    } else if (!record->IsBullet && !CDTMgr::Instance().DT_Fx_Fx.GetItemByID(ParseId(record->Effect))) {
      Diagnostic::Error("a skill's particle names no effect: {0}", record->Effect.value_or(""));
    } else {
      WorldMgr::Get()->RegisterSystem(Make<SkillParticle>(record, caller, *skill, origin));
    }
  }
  return particlesCfg.empty() ? TweenState::STOPED : TweenState::STARTED;
}
