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
  if (std::exchange(StopTheDoor, true)) return;
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetRoomInstByPos(Position());
  if (!room || !room->IsMonstRoom() || room->RoomState() != ERoomState::ePassed) return;
  const Entity* const hero = AttackTarget();
  if (room->GetCurRoomMonsterCount() == 0) map.GetRoomFight().Begin(*room, hero ? hero->Position() : Position());
}

void NeutralTrapEntity::OnDead() {
  AIEntity::OnDead();
  const Ref<NeutralTrapEntity> self(this);
  mTimerSys->AddDelayToTrrgger(
      [self](FP) {
        if (self->IsDisposed()) return;  // the heroes have gone on to the next map
        self->DropLocal();
        self->DisposeAI();
        self->StopTheDoor = false;
        if (self->Data_table) CSoundMgr::LPlaySound(self->Data_table->iDeadSoundID);
        self->ShowDeadEffect();
        self->DisposeAll();
      },
      0);
  // The event lets the map look whether the room is won now.
  constexpr FP eventDelay = 2;  // s
  mTimerSys->AddDelayToTrrgger(
      [self, mapIndex = CMapMgr::Get()->CurMapIndex](FP) {
        if (CMapMgr::Get()->CurMapIndex == mapIndex)
          GameMgr::DispatchEvent(EntityEvent::NeutralTrapDead, 0, {Ref<BaseEntity>(self)});
      },
      eventDelay);
}

void NeutralTrapEntity::ShowDeadEffect() {
  const auto effect = Data_table ? mWorldMgr->CreatePureEffect(Data_table->iDeadEffectID, Position(), this) : nullptr;
  if (!effect) return;
  effect->SetScale(TSVector::one);
  effect->SetActive(true);
}
