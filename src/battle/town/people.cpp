#include "battle/town/people.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/town/merchant.h"
#include "battle/town/town_context.h"
#include "battle/town/travellers.h"
#include "battle/town/walks.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/app/layers.h"
#include "shell/events/notify_strings.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "shell/nodes/bridges.h"

using namespace EventId;

static constexpr eFakeEventIdDefs eventKeys[] = {
    M2L_UserTaskInfoUpdate, M2L_RemoveNpcEntity, M2L_NpcComeBackFromTour,     M2L_NpcInfoUpdate,      M2L_NpcTalkEnd,
    M2L_TaskStateToCurNPC,  M2L_HideNPC,         M2L_BattleUpdateNPCTaskInfo, M2L_TumeimeiStartToTour};

NPCEntity::NPCEntity() = default;
NPCEntity::~NPCEntity() = default;

AIBehaviorTree_Npc* NPCEntity::Tree() const { return dynamic_cast<AIBehaviorTree_Npc*>(BehaviorTree.Get()); }

// --- life

void NPCEntity::OnBindPhysics(int id) {
  constexpr FP defaultRadius = 0.5_fp;
  BindBody(id, defaultRadius, CLayerMgr::Stone);
}

void NPCEntity::CallAwake() {
  TypeEntity = ETypeEntity::NPC;
  AIEntity::CallAwake();
  BehaviorTree->Terminate();  // the base class has made one for monsters
  BehaviorTree = Make<AIBehaviorTree_Npc>();
  BehaviorTree->Initialize(*this);
  if (const auto bridge = X2LBridge::Instance()) {
    for (const auto key : eventKeys) bridge->AttachListener(key, this);
  }
  NpcCfg = CDTMgr::Instance().DT_NPC.GetItemByID(IDType);
  if (!BattleContext::Get().InTown() || !NpcCfg) return;
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<NPCEntity>(this)](FP) {
        if (!self->IsDisposed() && self->isHere && self->MoveState == NpcMoveState::Stay) self->OnStartAI();
      },
      NpcCfg->iPatrolStartTime);
}

void NPCEntity::CallStart() {
  AIEntity::CallStart();
  ListenToPlayerMoves({this, &NPCEntity::OnPlayerMove});
}

void NPCEntity::OnDispose() {
  AIEntity::OnDispose();
  StopListeningToPlayerMoves({this, &NPCEntity::OnPlayerMove});
  if (const auto bridge = X2LBridge::Instance(); bridge && ListenerStatus != AttachableStatus::Detached) {
    for (const auto key : eventKeys) bridge->DetachListener(key, this);
  }
  ReleaseButton();
}

void NPCEntity::CallDestroy() {
  ReleaseButton();
  AIEntity::CallDestroy();
}

void NPCEntity::FrameTick() {
  const Player* const host = mWorldMgr->EntHost();
  // If the hero has left the world, OnCustomCollisionExit() won't come.
  const bool hasHeroLeft = blockingHeroID != 0 && !(host && host->ID == blockingHeroID);
  if (hasHeroLeft) SetBlockingHero(nullptr);
  TickAndMove();
}

void NPCEntity::SetActive(bool bActive) {
  isHere = bActive;
  if (!bActive) ReleaseButton();
  AIEntity::SetActive(bActive);
  if (Body()) Body()->SetLayer(bActive ? CLayerMgr::Stone : CLayerMgr::Hide);
  UpdateState();
}

void NPCEntity::FlashIn() {
  constexpr FP duration = 1.5_fp;  // s
  SetFlashShow(true, duration);
}
void NPCEntity::FlashOut() {
  constexpr FP duration = 0.7_fp;  // s
  SetFlashShow(false, duration, [self = Ref<NPCEntity>(this)] { self->RemoveFromWorld(); });
}

void NPCEntity::Remove() {
  if (!BattleContext::Get().isTeamBattle) return DisposeAll();
  if (Player* const host = mWorldMgr->EntHost()) host->BattleData().RemoveEntityFrame(IDType, ID);
}

// --- walks and calls

void NPCEntity::SetPaths(const TownPath* patrol, const TownPath* wayOut) {
  if (patrol) PatrolPosList = patrol->points;
  if (wayOut) OutDoorPosList = wayOut->points;
}

void NPCEntity::OnStartAI() {
  const auto type = NPCAIType(NpcCfg->iAIType);
  if (type == NPCAIType::Yell) SetMoveState(NpcMoveState::Yell);
  if (type == NPCAIType::Patrol) SetMoveState(NpcMoveState::Patrol);
}

void NPCEntity::SetMoveState(NpcMoveState state) {
  if (!BattleContext::Get().InTown()) return;  // in a battle, people only stand
  MoveState = state;
  const bool leaves = state == NpcMoveState::OutDoor;
  bEnableOprate = !leaves;
  if (leaves) {  // no hero can stop a person who leaves
    IsEnableMove = true;
    ReleaseButton();
  }
  AIBehaviorTree_Npc* const tree = Tree();
  if (!tree) return;
  const FP talkInterval = NpcCfg ? NpcCfg->iTalkInterval : 0;
  switch (state) {
    case NpcMoveState::Stay: return tree->StartStay(IdleAnimInterval);
    case NpcMoveState::Yell: return tree->StartYell(talkInterval);
    case NpcMoveState::Patrol: return tree->StartPatrol(PatrolPosList, talkInterval);
    case NpcMoveState::OutDoor:
      return tree->StartOutDoor(PatrolPosList, OutDoorPosList, [self = Weak<NPCEntity>(this)] {
        if (self) self->OnOutdoorFinish();
      });
    case NpcMoveState::OutDoorBack: {
      if (OutDoorPosList.empty()) return SetActive(true);
      const std::vector<TSVector> wayBack(OutDoorPosList.rbegin(), OutDoorPosList.rend());
      SetPosition(wayBack[0]);
      SyncViewPos();
      SetActive(true);
      return tree->StartOutDoor({}, wayBack, [self = Weak<NPCEntity>(this)] {
        if (self) self->OnOutdoorBackFinish();
      });
    }
  }
}

void NPCEntity::EnableMove(bool enable) {
  IsEnableMove = enable;
  if (enable) ReleaseButton();  // at his next step, the hero gets the button again
}

// A person whom the hero bumps into stands still until the hero has stepped back, unless the person is leaving the
// town.
void NPCEntity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  AIEntity::OnCustomCollisionEnter(col);
  const auto* const player = col.gameObject->EntityAs<Player>();
  const bool canBeStopped = BattleContext::Get().InTown() && MoveState != NpcMoveState::OutDoor;
  if (player && player->IsSelf && canBeStopped) SetBlockingHero(player);
}
void NPCEntity::OnCustomCollisionExit(const CustomTSCollision& col) {
  AIEntity::OnCustomCollisionExit(col);
  const auto* const player = col.gameObject->EntityAs<Player>();
  if (player && player->IsSelf && BattleContext::Get().InTown()) SetBlockingHero(nullptr);
}
void NPCEntity::SetBlockingHero(const Player* hero) {
  blockingHeroID = hero ? hero->ID : 0;
  EnableMove(!hero);
}

// --- the hero's button

SkillBtnState NPCEntity::ButtonState() const { return SkillBtnState::eTalk; }

void NPCEntity::OnPlayerMove(Player& player) {
  // The arrows to people with tasks turn with each step. One notification in each tick is enough for all people.
  static int lastNotifiedTick = -1;
  if (player.IsSelf && lastNotifiedTick != mWorldMgr->CurTick) {
    lastNotifiedTick = mWorldMgr->CurTick;
    X2MBridge::Post(LMEvent_SendNotification{.notifyString = N::Mode_NPCTask::Mode_NPCTaskTipsStateUpdate});
  }
  pressed = false;  // so the hero may get the button again
  const bool canTalk = !IsDisposed() && isHere && bEnableOprate;
  UpdateHeroInReach(player, canTalk ? GetOprateDistance() : 0);
}

void NPCEntity::OnButtonChanged(Player& player, bool gets) { ShowName(*this, player, {.bShow = gets}); }

void NPCEntity::OnButtonPress(Player& player) {
  if (!bEnableOprate) return;
  TriggerOprate(player);
  if (!SetNullOnOprate) return;
  if (BattleContext::Get().InBattle()) return StopServing(player);  // until his next step. His friends keep the button
  pressed = true;  // so WantsButton() is false until the hero's next step
  player.contextButton.ChooseHolder();
}

void NPCEntity::TriggerOprate(Player& player) {
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .bShow = true, .PlayerUin = player.PlayerUinID});
}

// --- tasks in the town

static Row<TTaskInfo> RowOf(const Ref<TUserTaskInfo>& task) {
  return task ? CDTMgr::Instance().DT_TaskInfo.GetItemByID(task->iTaskId) : nullptr;
}

Ref<TUserTaskInfo> FilterTaskInfo(int npcID) {
  std::vector<Ref<TUserTaskInfo>> tasks = BattleContext::Get().tasks;
  // Without a row, a task has no texts: the tables may be newer than the task.
  std::erase_if(tasks, [&](const auto& task) { return task->iNpcID != npcID || !RowOf(task); });
  for (const E_TASK_STATE urgentState : {E_TASK_STATE_FINISHED, E_TASK_STATE_INITIALIZE}) {
    const auto task = std::ranges::find(tasks, urgentState, &TUserTaskInfo::bTaskState);
    if (task != tasks.end()) return *task;
  }
  return tasks.empty() ? nullptr : tasks[0];
}

// A task has up to three persons. The giver (iNpcID) offers it, the player does it with the helper (iNpcCompleteID),
// and then he sees the receiver (iNpcSubmitID) for his award. One person may have several of these roles.
//
// Only the giver follows the list of tasks. He tells the other two, so that they show the sign for the task. npcID 0:
// the task has no such person.
static void TellAboutTask(int npcID, const Ref<TUserTaskInfo>& task) {
  if (npcID != 0) X2LBridge::Post(MLEvent_TaskStateToCurNPC{.NPCID = npcID, .TaskInfo = task});
}

// For the giver: shows the sign for his most urgent task.
void NPCEntity::OnTasksChanged() {
  if (BattleContext::Get().InBattle()) return SetHintState(NPCHintState::NotReceive);
  BattleContext::ApplyUpdates();  // refreshes BattleContext::tasks
  TaskInfo = FilterTaskInfo(IDType);
  const auto row = RowOf(TaskInfo);
  if (!row) return;
  const auto task = TaskInfo;  // TaskInfo is emptied below if the sign moves to another person
  const int giver = row->iNpcID, helper = row->iNpcCompleteID, receiver = row->iNpcSubmitID;
  constexpr int firstTaskID = 1;
  switch (task->bTaskState) {
    case E_TASK_STATE_INITIALIZE:  // the player hasn't taken the task yet
      HintState = NPCHintState::NotReceive;
      if (task->iTaskId != firstTaskID || firstTaskScene != Scene::None) break;
      firstTaskScene = Scene::Awaited;
      SetActive(false);  // until the scene that shows the giver of the first task
      break;
    case E_TASK_STATE_PROGRESS:  // he has taken it
      HintState = NPCHintState::None;
      if (giver == helper) break;
      TellAboutTask(helper, task);
      TaskInfo = nullptr;
      break;
    case E_TASK_STATE_FINISHED:  // he has done it, and has to hand it in
      HintState = giver == receiver ? NPCHintState::FinishNotCommit : NPCHintState::None;
      if (giver == receiver || receiver == 0) break;
      TellAboutTask(helper, task);
      if (GetNpc(receiver)) TellAboutTask(receiver, task);  // if he isn't here yet, the main core brings him
      TaskInfo = nullptr;
      break;
    case E_TASK_STATE_ALREADY:  // he has handed it in
      HintState = NPCHintState::None;
      TellAboutTask(receiver, task);
      break;
    default: break;
  }
  UpdateState();
}

bool NPCEntity::StartFirstTaskScene() {
  if (firstTaskScene != Scene::Awaited) return false;
  firstTaskScene = Scene::Over;
  return true;
}

// --- tasks of other people, and of a battle

// For the helper or the receiver of a task that another person has given: see TellAboutTask().
void NPCEntity::OnToldAboutTask(const MLEvent_TaskStateToCurNPC& event) {
  const auto row = RowOf(event.TaskInfo);
  if (!row) return;
  BattleContext::ApplyUpdates();
  const auto giversTask = FilterTaskInfo(row->iNpcID);  // the most urgent one, maybe not the event's
  if (!giversTask) return;
  const auto ownTask = FilterTaskInfo(IDType);  // of which this person is the giver
  const bool hasOwnTask = ownTask && ownTask->bTaskState != E_TASK_STATE_ALREADY;
  switch (giversTask->bTaskState) {
    case E_TASK_STATE_PROGRESS:
      HintState = NPCHintState::NotFinish;
      TaskInfo = event.TaskInfo;
      break;
    case E_TASK_STATE_FINISHED:
      HintState = NPCHintState::FinishNotCommit;
      TaskInfo = event.TaskInfo;
      break;
    case E_TASK_STATE_ALREADY:
      if (hasOwnTask) return OnTasksChanged();  // shows the sign for that task again
      [[fallthrough]];
    default:
      HintState = NPCHintState::None;
      TaskInfo = giversTask;
      break;
  }
  UpdateState();
}

// In a battle, the sign tells whether the task ends here, or the player has to see another person afterwards
// (iNpcSubmitID).
void NPCEntity::OnBattleTask(const MLEvent_M2L_BattleUpdateNPCTaskInfo& event) {
  const auto row = RowOf(event.TaskInfo);
  if (!row) return;
  BattleInTask = event.TaskInfo;
  if (BattleInTask->bTaskState != E_TASK_STATE_PROGRESS) return SetHintState(NPCHintState::None);
  SetHintState(row->iNpcSubmitID != 0 ? NPCHintState::NotReceive : NPCHintState::FinishNotCommit);
}

void NPCEntity::SetHintState(NPCHintState state) {
  HintState = state;
  UpdateState();
}

void NPCEntity::UpdateState() {
  if (!mViewBinded) return OnceViewIsBound([this] { UpdateState(); });
  const bool showsSign = isHere && MoveState != NpcMoveState::OutDoor;  // nobody can talk to a person who leaves
  X2MBridge::Post(LMEvent_NPCHintStateChange{.EntityID = ID,
                                             .HintState = showsSign ? HintState : NPCHintState::None,
                                             .TaskInfo = BattleContext::Get().InBattle() ? BattleInTask : TaskInfo});
}

// --- only one person speaks at a time

static Weak<NPCEntity> talker;  // the last person who began to speak

NPCEntity* TalkingNpc() {
  NPCEntity* const npc = talker.Get();
  return !IsDeadOrRemoved(npc) && npc->IsActive ? npc : nullptr;
}
void BeginTalk(NPCEntity& npc) { talker = &npc; }
static void EndTalk(const NPCEntity& npc) {
  if (talker.Get() == &npc) talker = {};
}

// --- events of the main core

// Events name the person by the id of its row (IDType), also in a field called EntityID. Only M2L_NpcTalkEnd carries
// its run-time id (ID).
bool NPCEntity::HandleEvent(BaseEvent& inEvent) {
  if (IsDisposed()) return eventPassedOn;
  switch (inEvent.EventKey()) {
    case M2L_UserTaskInfoUpdate:
      if (inEvent.As<MLEvent_UserTaskInfoUpdate>().NPCID == IDType) OnTasksChanged();
      return eventPassedOn;
    case M2L_RemoveNpcEntity:
      if (inEvent.As<MLEvent_RemoveNpcEntity>().NpcID == IDType) Remove();
      return eventPassedOn;
    case M2L_NpcComeBackFromTour:
      if (inEvent.As<MLEvent_NpcComeBackFromTour>().EntityID != IDType) return eventPassedOn;
      SetMoveState(NpcMoveState::OutDoorBack);
      return eventConsumed;
    case M2L_NpcInfoUpdate: {
      const auto& event = inEvent.As<MLEvent_NpcInfoUpdate>();
      if (event.NpcID != IDType) return eventPassedOn;
      OnceViewIsBound(
          [this, info = event.Info] { X2MBridge::Post(LMEvent_NPCInfoChange{.EntityID = ID, .Info = info}); });
      return eventConsumed;
    }
    case M2L_NpcTalkEnd:
      if (inEvent.As<MLEvent_NpcTalkEnd>().NpcID == ID) EndTalk(*this);
      return eventPassedOn;
    case M2L_TaskStateToCurNPC:
      if (inEvent.As<MLEvent_TaskStateToCurNPC>().NPCID == IDType) {
        OnToldAboutTask(inEvent.As<MLEvent_TaskStateToCurNPC>());
      }
      return eventPassedOn;
    case M2L_HideNPC: {
      const auto& event = inEvent.As<MLEvent_M2L_HideNPC>();
      if (event.NPCID != IDType) return eventPassedOn;
      event.Hide ? FlashOut() : FlashIn();
      return eventConsumed;
    }
    case M2L_BattleUpdateNPCTaskInfo: {
      const auto& event = inEvent.As<MLEvent_M2L_BattleUpdateNPCTaskInfo>();
      if (event.NPCID != IDType || event.PlyerUID != OwnerPlayerID) return eventPassedOn;
      OnBattleTask(event);
      return eventConsumed;
    }
    default: return eventPassedOn;
  }
}

// --- in the world

NPCEntity* GetNpc(int id) {
  const WorldMgr* const world = WorldMgr::Get();
  if (!world) return nullptr;
  for (const auto& [runtimeID, entity] : world->EntitiesByID()) {
    auto* const npc = entity->IDType == id ? dynamic_cast<NPCEntity*>(entity.Get()) : nullptr;
    if (npc && !IsDeadOrRemoved(npc)) return npc;
  }
  return nullptr;
}

void RegisterPeople(EntityClasses& classes) {
  classes.Add<TownTraveller>(2001);  // the traveller
  classes.Add<TownMerchant>(2005);   // the merchant
}
