#include "battle/skill/skill_particle.h"

#include <cmath>

#include "battle/entity/entity.h"
#include "battle/skill/skill_comp.h"
#include "battle/sync/frame_time.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

using PathType = QVSkillEditor::SkillPath::PathType;

FP Seconds(int ms) { return FP(ms) / 1000; }

FP Thousandths(float value) {
  const double raw = double(value) * 0.001 * 0x1p32;
  return std::abs(raw) < 0x1p63 ? FP::FromRaw(int64_t(raw)) : FP(0);
}
TSVector Thousandths(const Ref<QVSkillEditor::Vector3f>& v) {
  return v ? TSVector{Thousandths(v->X), Thousandths(v->Y), Thousandths(v->Z)} : TSVector();
}

int IdOf(const auto& text) { return text ? ParseInt(*text).value_or(0) : 0; }

}  // namespace

// --- paths

SkillPath::SkillPath(const QVSkillEditor::SkillPath& record) : pathType(record.pathType) {
  const auto arg = [&](std::size_t i) { return i < record.Args.size() ? record.Args[i] : nullptr; };
  const auto needs = [&](std::size_t count) {
    if (record.Args.size() < count) Diagnostic::Error("a skill's path has too few arguments");
  };
  const auto number = [&](std::size_t i) { return arg(i) ? Thousandths(arg(i)->FloatValue) : FP(0); };
  const auto vector = [&](std::size_t i) { return arg(i) ? Thousandths(arg(i)->Vector3Value) : TSVector(); };
  switch (pathType) {
    case PathType::LINE:
      needs(2);
      from = vector(0), to = vector(1);
      break;
    case PathType::HELIX:
      needs(1);
      first = number(0);
      break;
    case PathType::SCALE:
      needs(2);
      first = number(0), second = number(1);
      break;
    case PathType::FIXED_POSITION:
      needs(2);
      from = vector(0);
      break;
    default: break;  // the others stay where they are
  }
}

void SkillPath::StartPath(EffectEntity& target) {
  if (pathType == PathType::LINE || pathType == PathType::FIXED_POSITION) target.SetPosition(from);
  origPos = target.Position();
  orignalDir = target.transform->Forward();
}

void SkillPath::UpdatePath(EffectEntity& target, FP factor) {
  if (pathType == PathType::LINE) {  // its end is where a tenth of the time takes it
    target.SetPosition(origPos + (to - from) * factor * 10);
    Face(target, to - from);
  } else if (pathType == PathType::HELIX) {  // once round the start, closer and closer
    const TSVector way = Rotation::Euler(0, factor * 360, 0) * orignalDir;
    const TSVector out = TSVector{way.x, 0, way.z}.Normalized();
    target.SetPosition(origPos + out * (1 - factor) * first);
    Face(target, out);
  } else if (pathType == PathType::SCALE) {
    target.transform->SetScale(TSVector::one * (first + (second - first) * factor));
  }
}

void SkillPath::Face(EffectEntity& target, TSVector direction) const {
  target.transform->SetRotation(Rotation::Facing(direction, target.transform->GetRotation()));
}

// --- particles

SkillParticle::SkillParticle(Ref<QVSkillEditor::SkillParticle> record, Entity& caller, Skill& skill,
                             TSVector emitterPos)
    : skillParticleCfg(record),
      SkillCaller(&caller),
      Skiller(&skill),
      FxID(IdOf(record->Effect)),
      targetMask(skill.TargetMask),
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
    if (caller.WeaponComp) caller.WeaponComp->CreateBulletByID(FxID, 2, caller.Position(), true, nullptr, false);
    return;
  }
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID);
  const EffectShapeData shape(*row);
  effectEntity = WorldMgr::Get()->CreateEffect({
      .pos = EmitterPos + caller.GetOffsetPos(shape.offsetPos),
      .size = {shape.width, shape.height, shape.radius},
      .rot = caller.transform->GetRotation(),
      .effPath = std::string(row->sPath),
      .caller = &caller,
      .AutoDeletLogic = (Duration * 1000).Floor(),
      .followTarget = cfg.FollowTarget,
      .hittedFxID = IdOf(cfg.HitEffect),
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
  if (effectEntity) path.StartPath(*effectEntity);
}

TweenState SkillParticle::OnUpdate(Entity& caller, Skill* skill, FP time) {
  if (effectEntity) path.UpdatePath(*effectEntity, Duration > 0 ? time / Duration : FP(0));
  for (const auto& action : actions) action->Simulate(caller, skill, time);
  return TweenState::STARTED;
}

void SkillParticle::OnStop(Entity& caller, Skill* skill, FP time) {
  for (const auto& action : actions) {  // none of them outlives its particle
    if (action->IsRunning()) action->StopAction(caller, skill, time);
  }
  if (const auto effect = std::exchange(effectEntity, nullptr)) effect->SetIsDeleate(true);
  WorldMgr::Get()->UnRegisterSystem(*this);
}

// --- emitters

SkillParticleEmitter::SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> record)
    : skillParticleEmitterCfg(record), particlesCfg(record->Particles) {
  StartTime = Seconds(record->StartTime);
  Duration = Seconds(record->Duration);
}

TSVector SkillParticleEmitter::EmitterPosition() const {
  const auto& position = skillParticleEmitterCfg->EmitterPosition;
  if (!position) return {};
  return TSVector{FP::FromFloat(position->X), FP::FromFloat(position->Y), FP::FromFloat(position->Z)} / 1000;
}

void SkillParticleEmitter::Reset(Entity& caller, Skill* skill) {
  SkillTimeTween::Reset(caller, skill);
  particlesCfg = skillParticleEmitterCfg->Particles;
}

TweenState SkillParticleEmitter::OnUpdate(Entity& caller, Skill* skill, FP time) {
  const TSVector origin = caller.Position() + caller.GetOffsetPos(EmitterPosition());
  for (std::size_t i = particlesCfg.size(); i-- > 0;) {  // of those due in one frame the last comes first
    const auto record = particlesCfg[i];
    if (record && Seconds(record->StartTime) >= time) continue;
    particlesCfg.erase(particlesCfg.begin() + std::ptrdiff_t(i));
    if (!record || !record->Path) {
      Diagnostic::Error("skillParticle path is null");
    } else if (!record->IsBullet && !CDTMgr::Instance().DT_Fx_Fx.GetItemByID(IdOf(record->Effect))) {
      Diagnostic::Error("a skill's particle names no effect: {0}", record->Effect.value_or(""));
    } else {
      WorldMgr::Get()->RegisterSystem(Make<SkillParticle>(record, caller, *skill, origin));
    }
  }
  return particlesCfg.empty() ? TweenState::STOPED : TweenState::STARTED;
}
