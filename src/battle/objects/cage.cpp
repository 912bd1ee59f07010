#include "battle/objects/cage.h"

#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/town/people.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "proto/frame_sync.h"
#include "proto/task.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/nodes/bridges.h"

static constexpr FP npcAppearDelay = 1;        // s from the player's answer until the person comes out
static constexpr FP cageRemoveDelay = 0.8_fp;  // s from then on until the cage disappears

// Creates the person, and gives him the task for which he was freed.
static void SpawnFreedNpc(int id, TSVector place, Rotation rotation, int64_t owner, const Ref<TUserTaskInfo>& task) {
  const auto entity = WorldMgr::Get()->CreateEntityByTypeID(id, ETypeEntity::NPC, place, rotation);
  auto* const npc = dynamic_cast<NPCEntity*>(entity.Get());
  if (!npc) return;
  npc->IsFromCage = true;
  npc->OwnerPlayerID = owner;
  CMapMgr::Get()->AddMapEntity(entity);
  X2LBridge::Post(MLEvent_M2L_BattleUpdateNPCTaskInfo{.PlyerUID = owner, .NPCID = id, .TaskInfo = task});
}

void PrisonerCage::OnBindPhysics(int id) { CreateBody(id, {1.8_fp, 5, 1.8_fp}, {}); }

bool PrisonerCage::HandleEvent(BaseEvent& inEvent) {
  if (inEvent.EventKey() == EventId::M2L_ReleaseNPC) return OnReleaseNPC(inEvent.As<MLEvent_ReleaseNPC>());
  return RoomEventObject::HandleEvent(inEvent);
}

void PrisonerCage::TriggerOprate(Player& hero) {
  const CRoomInstance* const room = CMapMgr::Get()->GetRoomInstByPos(Position());
  const ERoomState state = room ? room->RoomState() : ERoomState::ePassed;
  const bool areMonstersLeft = state == ERoomState::eFight || (state != ERoomState::ePassed && room->IsMonstRoom());
  if (areMonstersLeft) return;
  ReleaseButton();
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = hero.PlayerUinID});
}

bool PrisonerCage::OnReleaseNPC(const MLEvent_ReleaseNPC& event) {
  if (event.ID != ID) return false;
  if (IsDisposed() || std::exchange(isConfirmed, true)) return true;  // the player may have been asked twice
  Diagnostic::Error("释放npc");  // "releases the person". Nothing is wrong, though the log has this as an error
  BattleContext::Get().isTeamBattle ? ReleaseInTeam() : ReleaseNPC();
  return true;
}

void PrisonerCage::ReleaseNPC() {
  bEnableOprate = false;
  const Ref<PrisonerCage> self(this);
  TimerSystem::Get()->AddDelayToTrrgger(
      [self](FP) {
        if (self->IsDisposed()) return;  // the heroes have gone on to the next map
        SpawnFreedNpc(self->NpcID, self->Position(), self->transform->GetRotation(), self->OwnerPlayerID,
                      self->BattleInTask);
        TimerSystem::Get()->AddDelayToTrrgger(
            [self](FP) {
              if (!self->IsDisposed()) self->DisposeAll();
            },
            cageRemoveDelay);
      },
      npcAppearDelay);
}

// Only this device knows of the player's answer. So both changes of the world are sent with his input, and happen on
// all devices in the same frame. Until then, the cage can be used as before.
void PrisonerCage::ReleaseInTeam() {
  const auto later = [self = Ref<PrisonerCage>(this)](FP delay, auto queue) {
    TimerSystem::Get()->AddDelayToTrrgger(
        [self, queue](FP) {
          Player* const host = WorldMgr::Get()->EntHost();
          if (!self->IsDisposed() && host) queue(*self, host->BattleData());
        },
        delay);
  };
  later(npcAppearDelay, [](auto& cage, CBattleData& run) { run.AddEntityFrame(cage.NpcID, cage.Position()); });
  later(npcAppearDelay + cageRemoveDelay,
        [](auto& cage, CBattleData& run) { run.RemoveEntityFrame(cage.IDType, cage.ID); });
}

void OperateEntity(const TOprateEntites& operation) {
  const bool comes = operation.bAdd;  // false: the person or the cage with this iTypeID disappears
  if (!comes) {
    if (NPCEntity* const person = GetNpc(operation.iTypeID)) person->FlashOut();
  }
  constexpr IdRange roomObjects{10001, 10999};  // in fact, only the cage
  const bool isCage = roomObjects.Contains(operation.iTypeID);
  const auto meters = [](int thousandths) { return FP(thousandths) / 1000; };
  const TSVector place{meters(operation.iPosX), meters(operation.iPosY), meters(operation.iPosZ)};
  // A cage has another entity id on each device. So an operation doesn't name it, but the person in it.
  for (PrisonerCage* const cage : WorldMgr::Get()->GetEntities<PrisonerCage>(ObjectIds::cage)) {
    if (!comes && isCage) {
      if (cage->IsEmpty) cage->DisposeAll();
    } else if (comes && operation.iTypeID == cage->NpcID && !std::exchange(cage->IsEmpty, true)) {
      SpawnFreedNpc(cage->NpcID, place, Rotation::identity, cage->OwnerPlayerID, cage->BattleInTask);
    }
  }
}
