// A hero's shield: it takes the damage of hits before his HP do, and grows again if he isn't hit or healed for a while.
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables/effects.h"
#include "shell/events/hud.h"
#include "shell/post.h"

int64_t CEntityData::GetMaxShield() const { return attribute->Shield.Value(); }
bool CEntityData::NeedUpdateRecoveShield() const { return CurrentShield < GetMaxShield(); }

void CEntityData::SendShieldView() {
  const auto* const player = dynamic_cast<const Player*>(EntSelf);
  if (!player) return;
  X2MBridge::Post(LMEvent_ShieldValueChange{.View = player->mPlayerView, .ShieldValue = CurrentShield});
}

void CEntityData::UpdateRecoveShield(FP dt) {
  if (!recoveShield) return;
  RecoveShield& rule = *recoveShield;
  if (rule.curOutBattleTime <= rule.cfg_OutTimeBattle) {  // the hero was hit or healed a moment ago
    rule.curOutBattleTime += dt;
    return;
  }
  if (rule.curTime < rule.cfg_RecoveSpace) {  // the hero got the last points a moment ago
    rule.curTime += dt;
    return;
  }
  rule.curTime = 0;
  if (rule.cfg_RecoveValue == 0) return;
  CurrentShield = int(std::min<int64_t>(CurrentShield + rule.cfg_RecoveValue, GetMaxShield()));
  SendShieldView();
}

int CEntityData::ChangeShieldValue(int damage) {
  const int before = CurrentShield;
  const bool breaks = damage >= before;
  CurrentShield = breaks ? 0 : before - damage;
  // With ShieldBreakProtect, the shield stops the whole hit that breaks it.
  const bool stopsAll = !breaks || (before > 0 && attribute->ShieldBreakProtect.Value() > 0);
  if (breaks && before > 0) EntSelf->DispatchEvent(EntityEvent::ShieldBreak, 0);
  SendShieldView();
  return stopsAll ? 0 : damage - before;
}

void CEntityData::ReviveShieldValeToMax() {
  CurrentShield = int(std::max<int64_t>(GetMaxShield(), 0));
  SendShieldView();
}

void CEntityData::OnAddCurShield(int64_t value) {
  CurrentShield = int(std::clamp<int64_t>(CurrentShield + value, 0, std::max<int64_t>(GetMaxShield(), 0)));
  SendShieldView();
}

// The maximum has risen by the value. If a weapon has raised it, the hero keeps his share: see KeepShares.
void CEntityData::OnAddMaxShield(int64_t value) {
  if (!keepsShares) return OnAddCurShield(value);
  CurrentShield = int(shieldShare.Follow(CurrentShield, GetMaxShield() - value, GetMaxShield()));
  SendShieldView();
}

// --- over-shield: each heal beyond the maximum HP adds a layer, and each layer stops a hit

// duration: ms; 0: until the caller ends the effect.
static EffectArgs ShieldEffect(Entity& entity, Row<TFx_fx> fx, int duration = 0) {
  return {.pos = entity.Position(),
          .rot = entity.transform->GetRotation(),
          .effPath = std::string(fx->sPath),
          .caller = &entity,
          .AutoDeletLogic = duration,
          .followTarget = true,
          .autoRelease = duration > 0,  // only tests read it
          .fxID = fx->iFxID};
}

void Entity::OnOverHp() {
  const auto& data = DataEntity->ShieldOverData;
  if (!data || data->MaxNum == 0 || DataEntity->CurOverShieldNum >= data->MaxNum) return;
  AddOverShieldEffect(true);
  ++DataEntity->CurOverShieldNum;
}

// All layers together have one effect.
void Entity::AddOverShieldEffect(bool bAdd) {
  if (bAdd && !IsDeadOrRemoved(OverShieldEff.Get())) return;
  if (const auto old = std::exchange(OverShieldEff, nullptr)) old->DisposeAll();
  const auto& data = DataEntity->ShieldOverData;
  if (bAdd && data && data->FxBean) {
    OverShieldEff = mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxBean));
  }
}

Ref<EffectEntity> Entity::AddOverShieldEndEffect() {
  const auto& data = DataEntity->ShieldOverData;
  if (!data || !data->FxEndBean) return nullptr;
  constexpr int untilItHasPlayed = 2000;  // ms
  return mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxEndBean, untilItHasPlayed));
}
