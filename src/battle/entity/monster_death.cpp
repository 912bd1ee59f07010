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
  const auto add = [&](std::string_view cell, DropRule rule) {
    if (cell.empty()) return;
    const auto drops =
        BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(cell, '|'), rule, EDropItemFrom::eMonsterDead);
    _dropItemList.insert(_dropItemList.end(), drops.begin(), drops.end());
  };
  constexpr int firstListOnly = 0, secondListOnly = 1;  // another number: both lists
  if (m_SoldierData->iRandomType != secondListOnly) add(m_SoldierData->sDropList, DropRule::EachByItsChance);
  if (m_SoldierData->iRandomType != firstListOnly) add(m_SoldierData->sDropList1, DropRule::AtMostOne);
  std::erase_if(_dropItemList, [](const auto& drop) { return !drop || drop->ItemCount == 0; });
  return _dropItemList;
}

void AIEntity::DropLocal() {
  const auto& drops = dropItemList();
  if (drops.empty()) return;
  constexpr int radiusAroundBoss = 3;
  mWorldMgr->BattleDrop(Position(), drops, CMapMgr::IsBoss(IDType) ? radiusAroundBoss : m_SoldierData->iDropRadius);
}

// The followers end after 0.2 s, and the buffs after 1 s. The body begins to dissolve after 2 s, and the entity is
// disposed after 4 s.
void AIEntity::DisposeAfterDeath() {
  const Ref<AIEntity> self(this);
  constexpr FP followersEnd = 0.2_fp, clipEnds = 1;  // s
  mTimerSys->AddDelayToTrrgger([self](FP) { self->DisposeFollowEntities(); }, followersEnd);
  mTimerSys->AddDelayToTrrgger(
      [self](FP) {
        self->RemoveAllBuffs();
        self->OnDeadAnimEnd();
      },
      clipEnds);
}

void AIEntity::OnDeadAnimEnd() {
  constexpr FP lies = 1;  // s that the body lies there before it dissolves
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<AIEntity>(this)](FP) {
        self->StartDissolve();
        self->DelayDisposeAll();
      },
      lies);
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
  const auto after = [&](FP seconds, auto action) {
    mTimerSys->AddDelayToTrrgger([self, action](FP) { action(*self); }, seconds);
  };
  if (TypeEntity != ETypeEntity::Boss) return after(deadDelay, [](MonsterEntity& monster) { monster.FinishDeath(); });

  // --- the scene begins
  for (const auto& bullet : std::vector(mWorldMgr->BulletList)) {  // his bullets would hit heroes who can't move
    if (bullet->EntityOwn.Get() == this) bullet->DisposeAll();
  }
  if (CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) room->SendCamFocusTarget(*this);
  for (Player* const player : mWorldMgr->GetPlayers()) {
    player->DataEntity->UpdateInvincible(true);  // he can't evade traps now
    if (!player->IsDead()) player->AnimComp->ForceState("Idle");
  }
  mWorldMgr->Pause(PauseReason::BossDeath, this);

  // --- its steps
  constexpr FP explosion = 1, fall = 3, end = 5;  // s
  after(explosion, [](MonsterEntity& boss) { boss.PlayEffect(FXID_BOMB); });
  after(fall, [](MonsterEntity& boss) { boss.FinishDeath(); });
  after(end, [](MonsterEntity& boss) {
    boss.mWorldMgr->Resume(PauseReason::BossDeath, &boss);
    for (Player* const player : boss.mWorldMgr->GetPlayers()) player->DataEntity->UpdateInvincible(false);
    if (boss.mWorldMgr->PauseAction()) return;  // another scene runs, such as that of a second boss
    if (CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) room->SendCamFocusHost();
  });
}

void MonsterEntity::FinishDeath() {
  SetPosition({Position().x, 0, Position().z});  // a monster that dies in a leap falls down, and so do its drops
  DropLocal();
  DisposeAI();
  removeBodyNextTick = true;
  const bool isStunned = DataEntity->DizzyCount >= 1;
  if (playAnimWhenDead && !isStunned) {
    if (Data_table) CSoundMgr::LPlaySound(Data_table->iDeadSoundID);
    AnimComp->ForceState("Dead");
  }
  GameMgr::DispatchEvent(EntityEvent::MonsterDead, 0, {Ref<BaseEntity>(this)});
  if (Player* const host = mWorldMgr->EntHost()) ++host->BattleData().KillMonsterCount;
  DisposeAfterDeath();
}
