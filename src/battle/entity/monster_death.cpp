// The death of a monster: what it drops, how its body disappears, and the scene in which everybody watches a boss die.
#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "shell/app/sound_mgr.h"

void AIEntity::OnDead() {
  Entity::OnDead();
  if (const auto tree = BehaviorTree) tree->Abort();  // takes back what a move has changed: a hidden monster appears
  GameMgr::RemoveEvent(QVMapEvent::CreateRoomOver, {this, &AIEntity::OnMapCreate});
}

const std::vector<Ref<BattleDropObject>>& AIEntity::dropItemList() {
  if (std::exchange(areDropsDrawn, true)) return _dropItemList;
  if (!m_SoldierData) return _dropItemList;
  const auto add = [&](std::string_view cell, bool rolls) {
    if (cell.empty()) return;
    const auto drops =
        BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(cell, '|'), rolls, EDropItemFrom::eMonsterDead);
    _dropItemList.insert(_dropItemList.end(), drops.begin(), drops.end());
  };
  // iRandomType 0: the first list, 1: the second one, else both.
  if (m_SoldierData->iRandomType != 1) add(m_SoldierData->sDropList, Rolls::ForEach);
  if (m_SoldierData->iRandomType != 0) add(m_SoldierData->sDropList1, Rolls::Once);
  std::erase_if(_dropItemList, [](const auto& drop) { return !drop || drop->ItemCount == 0; });
  return _dropItemList;
}

void AIEntity::DropLocal() {
  const auto& drops = dropItemList();
  if (drops.empty()) return;
  constexpr int aroundBoss = 3;
  mWorldMgr->BattleDrop(Position(), drops, CMapMgr::IsBoss(IDType) ? aroundBoss : m_SoldierData->iDropRadius);
}

void AIEntity::DisposeAfterDeath() {
  const Ref<AIEntity> self(this);
  mTimerSys->AddDelayToTrrgger([self](FP) { self->DisposeFollowEntities(); }, 0.2_fp);
  mTimerSys->AddDelayToTrrgger(
      [self](FP) {
        self->RemoveAllBuffs();
        self->OnDeadAnimEnd();
      },
      1);
}

void AIEntity::OnDeadAnimEnd() {
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<AIEntity>(this)](FP) {
        self->StartDissolve();
        self->DelayDisposeAll();
      },
      1);
}

void AIEntity::DisposeAlive() {
  AIEntity::OnDead();
  DisposeAI();
  RemoveAllBuffs();
  DisposeAll();
}

void MonsterEntity::OnDisappear() { DisposeAlive(); }

// A boss dies in a scene of 5 s: everybody stands still while the camera looks at him. He explodes after 1 s, and drops
// his things after 3 s.
void MonsterEntity::OnDead() {
  AIEntity::OnDead();
  const Ref<MonsterEntity> self(this);
  const auto later = [&](FP delay, auto action) {
    mTimerSys->AddDelayToTrrgger([self, action](FP) { action(*self); }, delay);
  };
  if (TypeEntity != ETypeEntity::Boss) return later(deadDelay, [](MonsterEntity& monster) { monster.FinishDeath(); });
  for (const auto& bullet : std::vector(mWorldMgr->BulletList)) {  // his bullets would hit heroes who can't move
    if (bullet->EntityOwn.Get() == this) bullet->DisposeAll();
  }
  if (CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) room->SendCamFocusTarget(*this);
  for (Player* const player : mWorldMgr->GetPlayers()) {
    player->DataEntity->UpdateInvincible(true);  // he can't evade traps
    if (!player->IsDead()) player->AnimComp->ForceState("Idle");
  }
  mWorldMgr->Pause(PauseReason::BossDeath, this);
  later(5, [](MonsterEntity& boss) {
    boss.mWorldMgr->Resume(PauseReason::BossDeath, &boss);
    for (Player* const player : boss.mWorldMgr->GetPlayers()) player->DataEntity->UpdateInvincible(false);
    if (boss.mWorldMgr->PauseAction()) return;  // another scene runs, such as that of a second boss
    if (CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) room->SendCamFocusHost();
  });
  later(1, [](MonsterEntity& boss) { boss.PlayEffect(FXID_BOMB); });
  later(3, [](MonsterEntity& boss) { boss.FinishDeath(); });
}

void MonsterEntity::FinishDeath() {
  SetPosition({Position().x, 0, Position().z});  // a monster that dies in a leap falls down, and its drops with it
  DropLocal();
  DisposeAI();
  removeBodyNextTick = true;
  if (playAnimWhenDead && DataEntity->DizzyCount < 1) {
    if (Data_table) CSoundMgr::LPlaySound(Data_table->iDeadSoundID);
    AnimComp->ForceState("Dead");
  }
  GameMgr::DispatchEvent(EntityEvent::MonsterDead, 0, {Ref<BaseEntity>(this)});
  if (Player* const host = mWorldMgr->EntHost()) ++host->BattleData().KillMonsterCount;
  DisposeAfterDeath();
}
