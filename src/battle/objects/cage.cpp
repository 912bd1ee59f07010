#include "battle/objects/cage.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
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

static constexpr FP personAppearDelay = 1;     // s from the player's answer until the person comes out
static constexpr FP cageRemoveDelay = 0.8_fp;  // s from then on until the cage disappears

// --- the question to the player

void PrisonerCage::TriggerOprate(Player& hero) {
  StopServing(hero);  // at his next step, the hero gets the button again. His friends keep it
  const CRoomInstance* const room = CMapMgr::Get()->GetRoomInstByPos(Position());
  if (room && room->HasFight()) return;
  // The view asks the player whether he wants to free the person. His "yes" comes as an MLEvent_ReleaseNPC.
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = hero.PlayerUinID});
}

std::vector<eFakeEventIdDefs> PrisonerCage::EventKeys() const { return {EventId::M2L_ReleaseNPC}; }

bool PrisonerCage::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != EventId::M2L_ReleaseNPC) return eventPassedOn;
  if (event.As<MLEvent_ReleaseNPC>().ID != ID) return eventPassedOn;
  OnReleaseConfirmed();
  return eventConsumed;
}

void PrisonerCage::OnReleaseConfirmed() {
  if (IsDisposed() || isConfirmed) return;  // the player may have been asked twice
  isConfirmed = true;
  Diagnostic::Trace("释放npc");  // "releases the person"
  if (BattleContext::Get().isTeamBattle) {
    ReleaseInTeam();
  } else {
    ReleaseAlone();
  }
}

// --- the release

// Creates the person, and gives him the task for which he was freed.
static void CreateFreedPerson(const PrisonerCage& cage, TSVector place, Rotation rotation) {
  const auto entity = WorldMgr::Get()->CreateEntityByTypeID(cage.NpcID, ETypeEntity::NPC, place, rotation);
  auto* const person = dynamic_cast<NPCEntity*>(entity.Get());
  if (!person) return;
  person->IsFromCage = true;
  person->OwnerPlayerID = cage.OwnerPlayerID;
  CMapMgr::Get()->AddMapEntity(entity);
  X2LBridge::Post(MLEvent_M2L_BattleUpdateNPCTaskInfo{
      .PlyerUID = cage.OwnerPlayerID, .NPCID = cage.NpcID, .TaskInfo = cage.BattleInTask});
}

// Calls the action after the delay, unless the heroes have gone on to the next map by then.
template <class Action>
static void DoLater(PrisonerCage& cage, FP delay, Action action) {
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(&cage), action](FP) {
        if (!self->IsDisposed()) action(*self);
      },
      delay);
}

void PrisonerCage::ReleaseAlone() {
  bEnableOprate = false;
  DoLater(*this, personAppearDelay, [](PrisonerCage& cage) {
    CreateFreedPerson(cage, cage.Position(), cage.transform->GetRotation());
    DoLater(cage, cageRemoveDelay, [](PrisonerCage& self) { self.DisposeAll(); });
  });
}

// Only this device knows of the player's answer. So both changes of the world are sent with his input, and happen on
// all devices in the same frame. Until then, the cage can be used as before.
void PrisonerCage::ReleaseInTeam() {
  DoLater(*this, personAppearDelay, [](PrisonerCage& cage) {
    if (Player* const host = WorldMgr::Get()->EntHost()) host->BattleData().AddEntityFrame(cage.NpcID, cage.Position());
  });
  DoLater(*this, personAppearDelay + cageRemoveDelay, [](PrisonerCage& cage) {
    if (Player* const host = WorldMgr::Get()->EntHost()) host->BattleData().RemoveEntityFrame(cage.IDType, cage.ID);
  });
}

// --- changes that come with a player's input, on all devices of a team

// id: the config id of a person, or of the cages.
static void RemovePersonOrEmptyCages(int id) {
  if (NPCEntity* const person = GetNpc(id)) person->FlashOut();
  if (id != ObjectIds::cage) return;
  for (PrisonerCage* const cage : WorldMgr::Get()->GetEntities<PrisonerCage>(ObjectIds::cage)) {
    if (cage->IsEmpty) cage->DisposeAll();
  }
}

// A cage has another entity id on each device. So the operation doesn't name the cage, but the person in it.
static void FreePerson(int id, TSVector place) {
  for (PrisonerCage* const cage : WorldMgr::Get()->GetEntities<PrisonerCage>(ObjectIds::cage)) {
    if (cage->NpcID != id || cage->IsEmpty) continue;
    cage->IsEmpty = true;
    CreateFreedPerson(*cage, place, Rotation::identity);
  }
}

void OperateEntity(const TOprateEntites& operation) {
  if (!operation.bAdd) return RemovePersonOrEmptyCages(operation.iTypeID);
  const auto meters = [](int thousandths) { return FP(thousandths) / 1000; };
  FreePerson(operation.iTypeID, {meters(operation.iPosX), meters(operation.iPosY), meters(operation.iPosZ)});
}
