// Handles the events that the town's windows and features send to its world.
#include "battle/entity/player.h"
#include "battle/town/fields.h"
#include "battle/town/merchant.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/town/travellers.h"
#include "battle/world/battle_context.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/l_battle_logic.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "proto/farm.h"
#include "proto/task.h"
#include "shell/do.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/events/notify_strings.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "shell/post.h"

static WorldMgr& World() {
  if (WorldMgr* const world = WorldMgr::Get()) return *world;
  throw MissingObject("no world");
}

// Puts a person, an animal, a field or an object into the town. A person who is there already isn't created again.
static void OnCreateEntity(const MLEvent_CreateEntity& evt) {
  const bool isPerson = evt.EntityType == ETypeEntity::NPC || evt.EntityType == ETypeEntity::NPCAnimal;
  if (isPerson && GetNpc(evt.EntityID)) return;
  const auto entity = World().CreateEntityByTypeID(evt.EntityID, evt.EntityType, evt.pos, evt.quaternion);
  if (auto* const npc = dynamic_cast<NPCEntity*>(entity.Get())) {
    const TownPath* const patrol = evt.ObjToEntity.Entity<TownPath>();
    const TownPath* const wayOut = evt.ObjToEntityExt.Entity<TownPath>();
    npc->SetPaths(patrol, wayOut);
  }
  if (auto* const animal = dynamic_cast<NPCAnimalEntity*>(entity.Get())) animal->walksIn = evt.walksIn;
  if (auto* const field = dynamic_cast<FieldEntity*>(entity.Get())) {
    field->SetSoil(Ref(evt.ObjToEntity.Entity<TSoilInfo>()));
  }
}

// A task is finished. If the person to report to isn't in the town yet, the main core is asked to create him.
static void OnUserTaskInfoUpdate(const MLEvent_UserTaskInfoUpdate& evt) {
  if (!evt.TaskInfo || evt.TaskInfo->bTaskState != E_TASK_STATE_FINISHED || !BattleContext::Get().InTown()) return;
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(evt.TaskInfo->iTaskId);
  if (row && row->iNpcSubmitID != 0 && !GetNpc(row->iNpcSubmitID)) {
    X2MBridge::Post(
        LMEvent_SendNotification{.notifyString = N::Mode_NPCTask::Mode_CreateSubmitNPC, .body = evt.TaskInfo});
  }
}

static void OnPropShopCreate(const MLEvent_PropShopCreate& evt) {
  auto* const shelf = dynamic_cast<MerchantShelf*>(World().GetEntityByID(evt.OwnerId));
  if (shelf) shelf->ShowProp(evt.propData ? &*evt.propData : nullptr, evt.Position);
}

// The player gives a person an item, which sends her on a journey. Nothing is sent if she is away, or just leaving.
static void OnDispatchTour(const LMEvent_TumeimeiDispatchTour& evt) {
  const NPCEntity* const npc = GetNpc(evt.EntityID);
  if (!npc || !npc->IsCanOprate()) return;
  DoOnMainCore([item = evt.CostItemID, count = evt.CostItemCnt] { NPCTask_Module::SendDispatchTour(item, count); });
}

// For a new player: the camera looks at the middle of the town for 4 s, and the person with the first task appears. The
// hero stands still meanwhile.
static void OnFirstTaskGuide(const MLEvent_M2L_FirstTaskGuide&) {
  constexpr int firstTask = 1, middleOfTown = 50030;  // a task, and a type of entity
  constexpr int sceneSeconds = 4;
  BattleContext::ApplyUpdates();
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(firstTask);
  NPCEntity* const giver = row ? GetNpc(row->iNpcID) : nullptr;
  BaseEntity* const middle = GetLobbyEntity(middleOfTown);
  const Ref<Player> host(World().EntHost());
  if (!giver || !middle || !host || !World().Timers() || !giver->StartFirstTaskScene()) return;
  const auto lookAt = [](const Ref<BaseEntity>& target) {
    X2MBridge::Post(LMEvent_CamFocusEntity{.Target = target, .SpeedFactor = 0.5_fp});
  };
  lookAt(Ref(middle));
  X2LBridge::Post(MLEvent_M2L_HideNPC{.Hide = false, .NPCID = row->iNpcID});
  host->BlockMove(BlockReason::Cutscene);
  World().Timers()->AddDelayToTrrgger(
      [host, lookAt](FP) {
        host->UnblockMove(BlockReason::Cutscene);
        lookAt(host);
      },
      sceneSeconds);
}

EventHandlers LBattleLogic::TownHandlers() {
  return Handlers<OnUserTaskInfoUpdate>() +
         ConsumingHandlers<OnCreateEntity, OnPropShopCreate, OnDispatchTour, OnFirstTaskGuide>();
}
