// The HP bar of a boss fight, and the rage of bosses while the bar is low. All bosses in the room share the bar.
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

void CGameData::ShowBossHP(bool show) const {
  X2MBridge::Post(LMEvent_ShowBossHP{.CurHP = BossCurrentHP, .MaxHP = BossMaxHP, .SetShow = show, .EntityID = BossID});
}
void CGameData::SendBossHPChange(int64_t change, int64_t maxChange) const {
  X2MBridge::Post(
      LMEvent_BossHPChange{.HPChange = change, .MaxHPChange = maxChange, .CurHP = BossCurrentHP, .MaxHP = BossMaxHP});
}

void CGameData::InitBossHP(int64_t hp, int entityID) {
  BossID = entityID;
  BossMaxHP = BossCurrentHP = hp;
  ShowBossHP(true);
}

void CGameData::AddBossMaxHP(int64_t hp) {
  BossMaxHP += hp;
  BossCurrentHP += hp;
  SendBossHPChange(hp, hp);
}

void CGameData::BossChangeHP(int64_t hp) {
  const int64_t change = std::min(hp, BossMaxHP - BossCurrentHP);  // healing ends at the maximum
  BossCurrentHP += change;
  constexpr int64_t changeOfMaximum = 0;
  SendBossHPChange(change, changeOfMaximum);
  if (BossCurrentHP <= 0) BossHPClear();
}

void CGameData::SetBossHP(int64_t hp) { BossChangeHP(hp - BossCurrentHP); }

void CGameData::BossHPClear() {
  BossMaxHP = BossCurrentHP = 0;
  ShowBossHP(false);
}

bool CGameData::IsCrazy(int hpDropPer) const {
  return BossMaxHP > 0 && BossCurrentHP > 0 && BossCurrentHP * 100 < BossMaxHP * hpDropPer;
}

int64_t MonsterEntity::GetBossHp() { return DataEntity->MaxHP; }

// A boss who appears during a fight, for example with its last wave, has no entrance. So the bar appears with him.
void MonsterEntity::CallStart() {
  AIEntity::CallStart();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (room && room->index == RoomIndex && room->RoomState() == ERoomState::eFight) InitBossHP();
}

void MonsterEntity::InitBossHP() {
  if (!IsBoss) return;
  int64_t maxHP = 0;
  int firstBoss = 0;  // config id. The bar has his name, also if he calls others
  for (MonsterEntity* const monster : mWorldMgr->GetMonsters()) {
    monster->isInBossBar = monster->IsBoss && monster->RoomIndex == RoomIndex && !monster->IsDead();
    if (!monster->isInBossBar) continue;
    maxHP += monster->GetBossHp();
    if (firstBoss == 0) firstBoss = monster->IDType;
  }
  GameMgr::Get()->GameData().InitBossHP(maxHP, firstBoss);
  UpdateBossBar();  // the bosses may have been hit before the bar appeared
}

void MonsterEntity::UpdateBossBar() const {
  int64_t hp = 0;
  for (const MonsterEntity* const monster : mWorldMgr->GetMonsters()) {
    if (monster->isInBossBar && !monster->IsDead()) hp += monster->HPValue();
  }
  GameMgr::Get()->GameData().SetBossHP(hp);
}

void MonsterEntity::AdaptToTeam() {
  if (IsDead()) return;
  const int64_t maxBefore = HPMaxValue(), hpBefore = HPValue();
  DataEntity->AddAttrOnTeamModle();
  const int64_t lostMax = maxBefore - HPMaxValue();
  if (lostMax == 0) return;
  SetHPValue(std::max<int64_t>(hpBefore * HPMaxValue() / maxBefore, 1));
  if (!isInBossBar) return;
  GameMgr::Get()->GameData().AddBossMaxHP(-lostMax);
  UpdateBossBar();
}

void MonsterEntity::OnHpChange(int64_t oldMax, int64_t newMax, int64_t hp) {
  if (!IsBoss) AIEntity::OnHpChange(oldMax, newMax, hp);  // only AdaptToTeam() changes the maximum of a boss's bar
}

void MonsterEntity::SendChangeHPView(int64_t deltaHP) {
  if (deltaHP < 0 && Data_table) CSoundMgr::LPlaySound(Data_table->iBeHitSoundID);
  if (!IsBoss) return;
  UpdateBossBar();

  // --- the rage
  const int ragePercent = m_SoldierData ? m_SoldierData->iHpDropPer : 0;  // of the bar. 0: the boss never rages
  const bool rages = ragePercent >= 1 && GameMgr::Get()->GameData().IsCrazy(ragePercent);
  const bool didRage = std::exchange(IsCrazy, rages);
  if (!rages || didRage) return;
  constexpr int rageEffect = 4000195;
  crazyEff = mWorldMgr->CreateEffect<PureEffectEntity>({.effPath = CSkillUtil::EffectPath(rageEffect), .caller = this});
  crazyEff->SetActive(true);
  crazyEff->SetPosition(Position());
  DispatchEvent(EntityEvent::RegEffect, 0, {crazyEff});  // his behaviour tree ends the effect with itself
}
