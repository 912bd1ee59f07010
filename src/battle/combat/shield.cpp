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
  if (rule.curOutBattleTime <= rule.cfg_OutTimeBattle) {
    rule.curOutBattleTime += dt;
    return;
  }
  if (rule.curTime < rule.cfg_RecoveSpace) {
    rule.curTime += dt;
    return;
  }
  rule.curTime = 0;
  if (rule.cfg_RecoveValue == 0) return;
  CurrentShield = int(std::min<int64_t>(CurrentShield + rule.cfg_RecoveValue, GetMaxShield()));
  SendShieldView();
}

int CEntityData::ChangeShieldValue(int damage, bool bRecove) {
  int rest = damage;
  if (!bRecove) {
    const int old = CurrentShield;
    CurrentShield = old - damage;
    rest = 0;
    if (CurrentShield <= 0) {
      // The protection: the shield that breaks stops the whole hit.
      const bool isProtected = old > 0 && attribute->ShieldBreakProtect.Value() > 0;
      rest = isProtected ? 0 : -CurrentShield;
      CurrentShield = 0;
    }
    if (damage >= 1 && old >= 1) EntSelf->DispatchEvent(EntityEvent::ShieldBreak, 0);  // also if the shield holds
  }
  SendShieldView();
  return rest;
}

void CEntityData::ReviveShieldValeToMax() {
  CurrentShield = int(GetMaxShield());
  SendShieldView();
}

void CEntityData::OnAddCurShield(int64_t value) {
  CurrentShield = int(std::clamp<int64_t>(CurrentShield + value, 0, std::max<int64_t>(GetMaxShield(), 0)));
  SendShieldView();
}

// --- over-shield: each heal beyond the maximum HP adds a layer, and each layer stops a hit

static EffectArgs ShieldEffect(Entity& entity, Row<TFx_fx> fx, bool endsByItself) {
  constexpr int untilItHasPlayed = 2000;  // ms
  return {.pos = entity.Position(),
          .rot = entity.transform->GetRotation(),
          .effPath = std::string(fx->sPath),
          .caller = &entity,
          .AutoDeletLogic = endsByItself ? untilItHasPlayed : 0,
          .followTarget = true,
          .autoRelease = endsByItself,  // nothing reads it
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
  if (const auto held = std::exchange(OverShieldEff, nullptr)) held->DisposeAll();
  const auto& data = DataEntity->ShieldOverData;
  if (bAdd && data && data->FxBean) {
    OverShieldEff = mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxBean, false));
  }
}

Ref<EffectEntity> Entity::AddOverShieldEndEffect() {
  const auto& data = DataEntity->ShieldOverData;
  if (!data || !data->FxEndBean) return nullptr;
  return mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxEndBean, true));
}
