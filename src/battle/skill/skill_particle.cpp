// The particles of an active skill: areas that move along a path, and bullets. The skill's emitters release them.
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

// The number becomes an FP before the division, so that fractions survive: 250 ms gives 0.25 s,
// not 0.
FP Seconds(int ms) { return FP(ms) / 1000; }

int ParseId(const auto& text) { return text ? ParseInt(*text).value_or(0) : 0; }  // 0: none

}  // namespace

// --- particles

SkillParticle::SkillParticle(Ref<QVSkillEditor::SkillParticle> particle, Entity& caller, int targetMask,
                             TSVector emitterPos)
    : record(particle),
      hero(&caller),
      effectOrBullet(ParseId(particle->Effect)),
      targetMask(targetMask),
      emitterPos(emitterPos),
      path(*particle->Path),
      actions(SkillAction::ParseSkillAction(particle->Actions)) {
  // The record's StartTime isn't used here: the emitter has already waited for it, and age counts
  // from the release.
  Duration = Seconds(particle->Duration);
}

void SkillParticle::FrameTick() {
  age += LogicFrameDeltaFP;
  Simulate(*hero, age);
}

// A bullet leaves area null. Its particle still does its actions, but OnUpdate() then has nothing
// to move, and OnStop() nothing to remove.
void SkillParticle::OnStart(Entity& caller) {
  if (record->IsBullet) {
    constexpr int critFac = 2;  // critical hits do twice the damage
    caller.WeaponComp->CreateBulletByID(effectOrBullet, critFac, caller.Position());
  } else {
    CreateArea(caller);
    // Needs the area, since StartPath() notes its position and direction. LINE and FIXED_POSITION
    // first move it to a position from the record, so emitterPos counts only for other paths.
    path.StartPath(*area);
  }
}

void SkillParticle::CreateArea(Entity& caller) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effectOrBullet);  // exists: the emitter has checked it
  const EffectShapeData shape(*row);
  std::shared_ptr<IntervalCheckData> interval;  // null: the area acts only once
  if (record->HurtInterval != 0) {
    interval = std::make_shared<IntervalCheckData>();
    interval->Enable = true;
    interval->Interval = Seconds(record->HurtInterval);
  }
  // The area gets the particle's lifetime, not the one in the effect's row. It is passed in
  // milliseconds: a Duration of 1.5 s gives 1500.
  area = WorldMgr::Get()->CreateEffect({
      .pos = emitterPos + caller.GetOffsetPos(shape.offsetPos),
      .size = {shape.width, shape.height, shape.radius},
      .rot = caller.transform->GetRotation(),
      .effPath = std::string(row->sPath),
      .caller = &caller,
      .AutoDeletLogic = (Duration * 1000).Floor(),
      .followTarget = record->FollowTarget,
      .hittedFxID = ParseId(record->HitEffect),
      .shapeType = shape.shapeType,
      .intervalData = interval,
      .buffs = record->HitBuffs ? std::make_shared<std::vector<int>>(*record->HitBuffs) : nullptr,
      .targetMask = targetMask,
      .resistBullet = row->iForceResistBullet >= 1,
      .fxID = effectOrBullet,
      .reboundBullet = row->iReboundBullet >= 1,
  });
}

TweenState SkillParticle::OnUpdate(Entity& caller, FP time) {
  // The check avoids a division by zero. After 0.5 s of 2 s, the progress is 0.25. It isn't
  // limited to 1 here.
  const FP progress = Duration > 0 ? time / Duration : FP(0);
  if (area) path.UpdatePath(*area, progress);
  for (const auto& action : actions) action->Simulate(caller, time);
  return TweenState::STARTED;
}

void SkillParticle::OnStop(Entity& caller) {
  for (const auto& action : actions) {
    if (action->IsRunning()) action->StopAction(caller);
  }
  if (const auto ended = std::exchange(area, nullptr)) ended->RemoveFromWorld();
  WorldMgr::Get()->UnRegisterSystem(*this);
}

void SkillParticle::OnCancel(Entity&) { WorldMgr::Get()->UnRegisterSystem(*this); }

// --- emitters

SkillParticleEmitter::SkillParticleEmitter(Ref<QVSkillEditor::SkillParticleEmitter> emitter, int targetMask)
    : record(emitter), targetMask(targetMask), waiting(emitter->Particles) {
  StartTime = Seconds(emitter->StartTime);
  Duration = Seconds(emitter->Duration);
}

void SkillParticleEmitter::Reset() {
  SkillStep::Reset();
  // OnUpdate() takes the entries out of this copy. The record keeps the full list for the next
  // run.
  waiting = record->Particles;
}

TweenState SkillParticleEmitter::OnUpdate(Entity& caller, FP time) {
  // Going backwards, an erase shifts only entries that have been checked already. With start times
  // of 0, 200 and 500 ms, at 0.3 s the second particle is released, then the first, and the third
  // waits.
  for (std::size_t i = waiting.size(); i-- > 0;) {  // of several that are due, the last one starts first
    const auto particle = waiting[i];
    const bool isDue = !particle || Seconds(particle->StartTime) < time;  // null: the file is damaged
    if (!isDue) continue;
    waiting.erase(waiting.begin() + std::ptrdiff_t(i));
    Release(caller, particle);
  }
  return waiting.empty() ? TweenState::STOPED : TweenState::STARTED;
}

void SkillParticleEmitter::Release(Entity& caller, Ref<QVSkillEditor::SkillParticle> particle) const {
  // The constructor of SkillParticle dereferences Path without a check, for bullets too.
  if (!particle || !particle->Path) return Diagnostic::Error("skillParticle path is null");
  const bool hasEffect = bool(CDTMgr::Instance().DT_Fx_Fx.GetItemByID(ParseId(particle->Effect)));
  // The id of a bullet isn't looked up as an effect. An area needs the row, because CreateArea()
  // dereferences it.
  if (!particle->IsBullet && !hasEffect) {
    return Diagnostic::Error("a skill's particle names no effect: {0}", particle->Effect.value_or(""));
  }
  const TSVector position = caller.Position() + caller.GetOffsetPos(ToMetres(record->EmitterPosition));
  WorldMgr::Get()->RegisterSystem(Make<SkillParticle>(particle, caller, targetMask, position));
}
