#include "battle/skill/thunder_link.h"

#include "battle/entity/entity.h"
#include "battle/skill/action_args.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"

static Ref<EffectEntity> CreateLink(Entity& caller, const BulletLinkData& link, int duration, int fxID, bool hurts) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return nullptr;
  const EffectShapeData shape(*fx);
  const TSVector span = link.DstPos - link.SrcPos;
  const EffectArgs bolt{.pos = (link.SrcPos + link.DstPos) / 2,
                        .center = shape.center,
                        .size = {shape.width, shape.height, span.Length()},
                        .rot = Rotation::Euler(0, MathUtils::getAngle(span.Normalized()), 0),
                        .effPath = std::string(fx->sPath),
                        .caller = &caller,
                        .AutoDeletLogic = duration,
                        .targetMask = hurts ? EffectEntity::Enemies : 0,
                        .resistBullet = hurts};
  WorldMgr& world = *WorldMgr::Get();
  return hurts ? world.CreateEffect(bolt) : world.CreateEffect<PureEffectEntity>(bolt);
}

Ref<EffectEntity> CreateThunderLink(Entity& caller, const BulletLinkData& link, int duration, int fxID) {
  return CreateLink(caller, link, duration, fxID, false);
}
Ref<EffectEntity> CreateHurtingThunderLink(Entity& caller, const BulletLinkData& link, int duration) {
  return CreateLink(caller, link, duration, thunderLinkFx, true);
}

ThunderLinkAction::ThunderLinkAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 6) || !CheckArg(IntArg(record, 1) <= MaxPerAction)) return;
  Radius = ThousandthsArg(record, 0);
  MaxTargetNum = IntArg(record, 1);
  HurtInterval = ThousandthsArg(record, 2);
  HurtNum = IntArg(record, 3);
}

TweenState ThunderLinkAction::OnUpdate(Entity& caller, Skill*, FP) {
  if (caller.IsDead()) return TweenState::STOPED;
  const TSVector center = caller.Position();
  auto targets = WorldMgr::Get()->GetRoundMonstersByPos(center, Radius, &caller);
  targets.resize(std::min(targets.size(), std::size_t(std::max(MaxTargetNum, 0))));
  for (const auto& bolt : std::exchange(LinkEffectList, {})) caller.DisposeEffect(bolt.Get());
  for (const auto& target : targets) {
    constexpr int duration = 100;  // ms. The next frame replaces the bolt anyway
    auto bolt = CreateThunderLink(caller, {center, target->Position()}, duration);
    if (bolt) LinkEffectList.push_back(std::move(bolt));
  }
  TrigHurts(caller, targets);
  return TweenState::STARTED;
}

void ThunderLinkAction::TrigHurts(Entity& caller, const std::vector<Ref<Entity>>& targets) {
  const FP now = TimerSystem::Get()->AliveTime();
  for (const auto& target : targets) {
    const auto lastHit = HurtRecordDic.find(target->ID);
    if (lastHit != HurtRecordDic.end() && now - lastHit->second < HurtInterval) continue;
    if (IsDeadOrRemoved(target.Get())) continue;  // the hit on another target may have killed this one, too
    constexpr int hitFx = 4000240;
    WorldMgr::Get()->TrigBulletHurt(caller, *target, {.baseDamage = HurtNum});
    target->PlayHittedEffect(target->Position(), Rotation::identity, hitFx, 1);
    HurtRecordDic[target->ID] = now;
  }
}

void ThunderLinkAction::OnStop(Entity& caller, Skill*, FP) {
  for (const auto& bolt : std::exchange(LinkEffectList, {})) caller.DisposeEffect(bolt.Get());
  HurtRecordDic.clear();
}
