/*
 * Stretches a lightning effect between two points, and keeps such effects running from a living
 * caller to the monsters near it. Both factory functions get their arguments from BoltArgs() and
 * differ in whether the effect can hit. The action rebuilds its bolts in an update, then hands the
 * same targets to TrigHurts(), which spaces out the damage. The hit times outlast an update;
 * OnStop() drops them with the last bolts.
 */
#include "battle/skill/thunder_link.h"

#include <algorithm>
#include <optional>

#include "battle/entity/entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"

// Empty: the table has no such effect.
static std::optional<EffectArgs> BoltArgs(Entity& caller, const BulletLinkData& link, int duration, int fxID) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return std::nullopt;
  const EffectShapeData shape(*fx);
  const TSVector span = link.DstPos - link.SrcPos;
  // The effect sits at the midpoint because its third size is the whole distance: ends at (0,0,0)
  // and (0,0,6) give position (0,0,3) and length 6.
  return EffectArgs{.pos = (link.SrcPos + link.DstPos) / 2,
                    .center = shape.center,
                    .size = {shape.width, shape.height, span.Length()},
                    .rot = Rotation::Euler(0, MathUtils::getAngle(span.Normalized()), 0),
                    .effPath = std::string(fx->sPath),
                    .caller = &caller,
                    .AutoDeletLogic = duration};
}

Ref<EffectEntity> CreateThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID) {
  const auto bolt = BoltArgs(caller, link, duration, fxID);
  if (!bolt) return nullptr;
  return WorldMgr::Get()->CreateEffect<PureEffectEntity>(*bolt);
}

Ref<EffectEntity> CreateHurtingThunderLink(Entity& caller, const BulletLinkData& link, int duration) {
  auto bolt = BoltArgs(caller, link, duration, thunderLinkFx);
  if (!bolt) return nullptr;
  bolt->targetMask = EffectEntity::Enemies;
  bolt->resistBullet = true;
  return WorldMgr::Get()->CreateEffect(*bolt);
}

ThunderLinkAction::ThunderLinkAction(const ActionRecord& record) : SkillAction(record) {
  // A refused record leaves maxTargets at 0, so OnUpdate() cuts its target list to nothing.
  if (!HasArgs(record, 6) || !CheckArg(IntArg(record, 1) <= MaxPerAction)) return;
  radius = ThousandthsArg(record, 0);
  maxTargets = IntArg(record, 1);
  hurtInterval = ThousandthsArg(record, 2);
  attack = IntArg(record, 3);
}

TweenState ThunderLinkAction::OnUpdate(Entity& caller, FP) {
  if (caller.IsDead()) return TweenState::STOPED;
  const TSVector center = caller.Position();
  auto targets = WorldMgr::Get()->GetRoundMonstersByPos(center, radius, &caller);  // the nearest first
  // Cutting the tail keeps the nearest. A negative maxTargets has to become 0 first, as it would
  // turn into a huge size_t.
  targets.resize(std::min(targets.size(), std::size_t(std::max(maxTargets, 0))));
  for (const auto& bolt : std::exchange(bolts, {})) caller.DisposeEffect(bolt.Get());
  for (const auto& target : targets) {
    constexpr int duration = 100;  // ms. The next frame replaces the bolt anyway
    auto bolt = CreateThunderLink(caller, {center, target->Position()}, duration);
    if (bolt) bolts.push_back(std::move(bolt));
  }
  TrigHurts(caller, targets);
  return TweenState::STARTED;
}

void ThunderLinkAction::TrigHurts(Entity& caller, const std::vector<Ref<Entity>>& targets) {
  const FP now = TimerSystem::Get()->AliveTime();
  for (const auto& target : targets) {
    const auto lastHit = lastHits.find(target->ID);
    // With an interval of 0.5 and a hit at 10.0, the monster is skipped at 10.4 and hit at 10.5.
    // One without an entry is hit at once.
    const bool wasJustHit = lastHit != lastHits.end() && now - lastHit->second < hurtInterval;
    if (wasJustHit) continue;
    if (IsDeadOrRemoved(target.Get())) continue;  // the hit on another target may have killed this one, too
    constexpr int hitFx = 4000240;
    WorldMgr::Get()->TrigBulletHurt(caller, *target, {.baseDamage = attack});
    target->PlayHittedEffect(target->Position(), Rotation::identity, hitFx, 1);
    lastHits[target->ID] = now;
  }
}

void ThunderLinkAction::OnStop(Entity& caller) {
  for (const auto& bolt : std::exchange(bolts, {})) caller.DisposeEffect(bolt.Get());
  // Without this, a later run of the same action would still wait for the old intervals.
  lastHits.clear();
}
