/*
 * Turns the server's list of people, a task's receiver and a hero's arrival into entities and
 * events of the town, with positions that come from named nodes of the scene.
 */
#include "lobby/town/arrivals.h"

#include "battle/town/town_context.h"
#include "battle/world/entity_kind.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/town/town_scene.h"
#include "platform/text.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/events/battle.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "view/to_scene.h"

static void CreateNpc(int npc) {
  // Person 2005 stands at NPCPos/pos2005, for example. Without that node, he isn't created.
  const Node* const place = Node::Find(Format("NPCPos/pos{0}", npc));
  if (!place) return Diagnostic::Error("the town has no place for {0}", npc);
  CreateTownEntity(ETypeEntity::NPC, npc, *place, GetPosPathList(npc), GetOutDoorPathList(npc));
}

void CreateLobbyNPC(const std::vector<Ref<TBaseNpcInfo>>& people) {
  for (const auto& person : people) {
    if (!person->bVanish) CreateNpc(person->iNpcID);
  }
}

void EntityBirthShow(MLEvent_EntityBirth birth) {
  // Without the gate, the event is still posted, with the startPos that the caller has set.
  if (const Node* const gate = Node::Find("LobbyObj/BirthStartPos"))
    birth.startPos = ToBattle(gate->WorldTransform().position);
  X2LBridge::Post(std::move(birth));
}

void CreateSubmitNPC(const Ref<TUserTaskInfo>& task) {
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId);
  if (!row || row->iNpcSubmitID == 0) return;
  CreateNpc(row->iNpcSubmitID);
  // Comes after the creation, because the event addresses the person by his id.
  X2LBridge::Post(MLEvent_TaskStateToCurNPC{.NPCID = row->iNpcSubmitID, .TaskInfo = task});
}
