#include "battle/objects/fighting_trap.h"

#include "battle/level/map_mgr.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"

void NeutralTrapEntity::OnBindPhysics(int id) {
  AIEntity::OnBindPhysics(id);
  Body()->SetLayer(CLayerMgr::Monster);
  Diagnostic::Log("Creaete NeutralTrap ID = {0}", IDType);
}

void NeutralTrapEntity::FrameTick() {
  const Ref<NeutralTrapEntity> keep(this);
  if (!IsHidden()) TickAndMove();  // hidden: the heroes fight in another room
}

void NeutralTrapEntity::OnNeutralTrapAwake() {
  if (StopTheDoor) return;
  StopTheDoor = true;  // the room isn't won before this trap is dead
  // If the heroes have won the trap's room already, its doors close again.
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetRoomInstByPos(Position());
  const bool isWon = room && room->IsMonstRoom() && room->RoomState() == ERoomState::ePassed;
  if (!isWon || room->GetCurRoomMonsterCount() > 0) return;
  const Entity* const hero = AttackTarget();
  map.GetRoomFight().Begin(*room, hero ? hero->Position() : Position());
}

void NeutralTrapEntity::OnDead() {
  AIEntity::OnDead();
  const Ref<NeutralTrapEntity> self(this);
  constexpr FP noDelay = 0;  // in this frame, or in the next one
  mTimerSys->AddDelayToTrrgger(
      [self](FP) {
        if (!self->IsDisposed()) self->DropGoodsAndVanish();  // disposed: the heroes have gone on to the next map
      },
      noDelay);
  // The event lets the map look whether the room is won now.
  constexpr FP eventDelay = 2;  // s
  mTimerSys->AddDelayToTrrgger(
      [self, mapIndex = CMapMgr::Get()->CurMapIndex](FP) {
        const bool isSameMap = CMapMgr::Get()->CurMapIndex == mapIndex;
        if (isSameMap) GameMgr::DispatchEvent(EntityEvent::NeutralTrapDead, 0, {Ref<BaseEntity>(self)});
      },
      eventDelay);
}

void NeutralTrapEntity::DropGoodsAndVanish() {
  DropLocal();
  DisposeAI();
  StopTheDoor = false;
  if (Data_table) CSoundMgr::LPlaySound(Data_table->iDeadSoundID);
  ShowDeadEffect();
  DisposeAll();
}

void NeutralTrapEntity::ShowDeadEffect() {
  const auto effect = Data_table ? mWorldMgr->CreatePureEffect(Data_table->iDeadEffectID, Position(), this) : nullptr;
  if (!effect) return;
  effect->SetScale(TSVector::one);
  effect->SetActive(true);
}
