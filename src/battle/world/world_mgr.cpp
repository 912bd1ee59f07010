#include "battle/world/world_mgr.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/level/drop_spread.h"
#include "battle/level/map_mgr.h"
#include "battle/objects/cage.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/passive_cfg.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/game_mgr.h"
#include "battle/world/random_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "proto/battle_items.h"
#include "proto/messages.h"
#include "shell/events/battle.h"
#include "shell/events/effects.h"
#include "shell/post.h"

namespace {

// Logs an exception of this step, and goes on with the next one. A frame is never computed twice.
template <class Step>
void Guarded(const char* name, Step step) {
  try {
    step();
  } catch (...) { ReportFailure(name); }
}

void ReportProgress(int percent) {  // of the loading, to the battle server. Without a team, nothing is sent
  const auto report = Make<TMsgReqPopLoadingProgress>();
  report->Progress = percent;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
}

}  // namespace

WorldMgr::WorldMgr()
    : physicsMgr(Make<CustomPhysicsWorldManager>(ConfigMgr::Get().GetCollisionCfg())),
      _BulletCreater(std::make_unique<BulletFactory>()),
      _monsterDropMgr(Make<CMonsterDropManager>()),
      _lobbyDropMgr(Make<CLobbyDropManager>()) {}
WorldMgr::~WorldMgr() = default;

FP WorldMgr::CurTime() const { return FP(CurTick) * LogicFrameDeltaFP; }

// --- the life of a world

void WorldMgr::InitWorld() {
  // --- the systems
  RegisterSystems();
  const auto forEachSystem = [&](void (ISystem::*hook)()) {
    for (std::size_t i = 0; i < systems.size(); ++i) {
      Guarded("system's start", [&] { (*Ref(systems[i]).*hook)(); });
    }
  };
  forEachSystem(&ISystem::CallAwake);
  forEachSystem(&ISystem::CallStart);
  // Nothing here raises this event.
  GameMgr::AddEvent(NameOf(PassiveSkillEventType::EnterMonsRoom), {this, &WorldMgr::OnRecvPassiveSkillEvents});
  ReportProgress(25);

  // --- the map, the heroes, and the townspeople whom their tasks put into the levels
  const bool inBattle = BattleContext::Get().InBattle(), isTeam = BattleContext::Get().isTeamBattle;
  Guarded("first map", [&] {
    constexpr bool isFirstMap = true;
    if (inBattle) CMapMgr::Get()->GotoNextMap(isFirstMap);
  });
  Guarded("heroes", [&] {
    if (isTeam) {
      CreateTeamAllPlayer();
    } else {
      CreatePlayerSelf({}, Rotation::identity);
    }
    // Moves the heroes to the start. The first map couldn't do that, since it was created before them.
    if (inBattle) CMapMgr::Get()->ResetPlayerPos({});
  });
  Guarded("guests", [&] { CreateDynamicNpc(isTeam); });
  GameMgr::DispatchEvent(BattleEvent::OnCreatePlayer, 0);

  // --- the main core may show the world
  X2MBridge::Post(LMEvent_OnBattleInited{});
  ReportProgress(66);
  static std::atomic<bool> LobbySceneIsInit = false;  // the event comes once in the life of the process
  if (BattleContext::Get().InTown() && !LobbySceneIsInit.exchange(true)) X2MBridge::Post(LMEvent_OnLobbyInited{});
}

// Passes the event on to all living entities, whose passive skills may wait for it.
void WorldMgr::OnRecvPassiveSkillEvents(const std::string& eventType, int, const EventArgs&) {
  ForEachEntity([&](BaseEntity& entity) {
    if (auto* const living = dynamic_cast<Entity*>(&entity)) living->DispatchPassiveSkillEvent(eventType);
  });
}

void WorldMgr::CallDestroy() {
  IsBattleEnding = true;
  GameMgr::RemoveEvent(NameOf(PassiveSkillEventType::EnterMonsRoom));
  const auto oldSystems = std::exchange(systems, {});  // kept here: ending entities have pointers to them
  timers = nullptr;
  for (const auto& system : oldSystems) Guarded("system's end", [&] { system->CallDestroy(); });
  ClearDrops();

  // --- dispose all entities, from the last to the first: parts of bosses, others by falling id, bullets
  std::vector<Ref<BaseEntity>> entities(BulletList.begin(), BulletList.end());
  for (const auto& [id, entity] : entitiesByID) entities.push_back(entity);
  for (const auto& part : std::exchange(EntityCompList, {})) entities.push_back(part);
  for (std::size_t i = entities.size(); i-- > 0;) {
    Guarded("entity's end", [&] {
      if (!entities[i]->IsDisposed()) entities[i]->DisposeAll();
    });
  }
  BulletList.clear();
  entitiesByID.clear();
  entitiesByClass.clear();
  entitiesToStart.clear();

  // --- free their memory
  // Entities may refer to each other. All drop these references now, or they would stay in memory.
  for (const auto& [tick, entity] : std::exchange(disposedEntities, {})) entities.push_back(entity);
  ViewUpdates.Publish(CurTick);
  for (const auto& entity : entities) Guarded("entity's end", [&] { entity->ReleaseRefs(); });
}

void WorldMgr::OnDisposed(BaseEntity& entity) { disposedEntities.push_back({CurTick, Ref(&entity)}); }

void WorldMgr::ReleaseOldEntities() {
  constexpr int keptFrames = 152;  // 10 s
  while (!disposedEntities.empty() && disposedEntities.front().tick + keptFrames <= CurTick) {
    const Ref<BaseEntity> entity = disposedEntities.front().entity;
    disposedEntities.pop_front();
    Guarded("entity's end", [&] { entity->ReleaseRefs(); });
  }
}

// --- a logic frame

// The order of these steps is part of the battle's result. docs/architecture.md has it, too, under "A logic frame".
void WorldMgr::FrameTick() {
  const auto group = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().GetServerFrameByTick(CurTick);
  if (!group) return Diagnostic::Error("WorldMgr FrameTick curFrameData is null, CurTick:{0}", CurTick);
  Guarded("physics", [&] { physicsMgr->UpdateStep(); });  // tells entities what they touch
  Guarded("input", [&] { ApplyInputs(*group); });
  Guarded("drops", [&] { _monsterDropMgr->FrameTick(); });

  // --- start the new entities, and then tick all
  for (std::size_t i = 0; i < entitiesToStart.size(); ++i) {  // a start may create further entities
    const auto entity = entitiesToStart[i];
    if (!entity->IsDisposed()) Guarded("entity's start", [&] { entity->CallStart(); });
  }
  entitiesToStart.clear();
  for (std::size_t i = 0; i < systems.size(); ++i) {
    Guarded("system", [&] { Ref(systems[i])->FrameTick(); });
  }
  Guarded("level", [&] { CMapMgr::Get()->FrameTick(); });  // creates the next map if the heroes have left this one

  ++CurTick;
  ++CurState.CurFrame;  // unlike CurTick, it never goes back in a rollback
  ReleaseOldEntities();
}

void WorldMgr::ApplyInputs(const TOneGroupFrameData& group) {
  const auto players = GetPlayers();
  for (Player* const player : players) player->Input.Reset();
  for (const auto& record : group.FrameData) {
    const auto found = std::ranges::find(players.begin(), players.end(), record->PlayerId, &Player::PlayerUinID);
    if (found == players.end()) continue;  // this player has left the battle
    Player& player = **found;

    const TPlayerInputData* const input = record->PlayerInput.Get();
    InputMgr::SetInput(input ? input->playerInputAction.Get() : nullptr, player.Input);

    if (player.IsSelf && !GameMgr::ClientMode()) {
      // The view of the own hero walks ahead of the battle. Otherwise each step would wait for the server. The view
      // follows the battle again when the hero stands still and no later step is on its way.
      const bool hasPendingMove = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().HasPendingMove(*record);
      player.SetSelfViewFollowEnt(!hasPendingMove && !player.Input.IsMove());
    }

    // What the player's device has decided earlier, such as an item that his hero has picked up.
    player.SyncFrameDataItem(input);
    player.SyncFrameDataSkill(input);
    player.SyncFrameDataBuff(input);
    player.SyncFrameDataAttr(input);
    if (input && input->oprateEntites && input->oprateEntites->iTypeID != 0) OperateEntity(*input->oprateEntites);
  }
}

// --- its entities

void WorldMgr::AddEntity(BaseEntity& entity) {
  ClassList& list = entitiesByClass[{typeid(entity), entity.ClassID}];
  const Ref<BaseEntity> added(&entity);
  EditableList(list).push_back(added);
  ++CurState.EntityCnt;
  entitiesByID[entity.ID] = added;
  entitiesToStart.push_back(added);
  const bool isTicked = std::ranges::any_of(systems, [&](const auto& system) { return system->TryAddEntity(entity); });
  if (!isTicked && !entity.IsStatic) Diagnostic::Error("no system ticks {0}", entity.ToString());
}

void WorldMgr::RemoveEntity(BaseEntity& entity) {
  const Ref<BaseEntity> removed(&entity);  // keeps it in memory until the end of this function
  const auto list = entitiesByClass.find({typeid(entity), entity.ClassID});
  if (list == entitiesByClass.end()) {
    return Diagnostic::Error("[WorldMgr] RemoveEntity entity not exist => {0}", entity.ToString());
  }
  if (entitiesByID.erase(entity.ID) == 0) return;  // it was removed before
  for (const auto& system : systems) system->RemoveEntity(entity);
  std::erase(EditableList(list->second), removed);
  --CurState.EntityCnt;
}

void WorldMgr::RemoveEffect(BaseEntity* effect) {
  if (!effect) return;
  effect->DisposeLogicGo();
  if (!effect->IsDisposed()) RemoveEntity(*effect);
  effect->RemoveFromWorld();
}

void WorldMgr::EffectCache(EffectEntity* effect) { RemoveEffect(effect); }

void WorldMgr::RemoveBullet(BulletBaseEntity& bullet) {
  const auto found = std::ranges::find(BulletList, &bullet, [](const auto& listed) { return listed.Get(); });
  if (found != BulletList.end()) BulletList.erase(found);
}

// Returns the list for a change. If an EntityList still refers to the list, a copy takes its place.
EntityVector& WorldMgr::EditableList(ClassList& list) {
  if (!list) {
    list = std::make_shared<EntityVector>();
  } else if (list.use_count() > 1) {
    list = std::make_shared<EntityVector>(*list);
  }
  return *list;
}

std::shared_ptr<const EntityVector> WorldMgr::EntitiesOf(EntityClass type) const {
  const auto list = entitiesByClass.find(type);
  return list != entitiesByClass.end() ? list->second : nullptr;
}

EntityList<MonsterEntity> WorldMgr::GetMonsters() { return GetEntities<MonsterEntity>(); }

BaseEntity* WorldMgr::GetEntityByID(int Id) {
  const auto found = entitiesByID.find(Id);
  return found != entitiesByID.end() ? found->second.Get() : nullptr;
}

void WorldMgr::RegisterSystem(Ref<ISystem> system) {
  if (std::ranges::find(systems, system) == systems.end()) systems.push_back(std::move(system));
}
void WorldMgr::UnRegisterSystem(ISystem& system) { std::erase(systems, Ref<ISystem>(&system)); }

// --- saved frames

void WorldMgr::TakeSnapShot(int frame) {
  savedStates[frame] = CurState;
  ForEachEntity([&](BaseEntity& entity) { entity.TakeSnapShot(frame); });
}

void WorldMgr::RollbackTo(int frame) {
  CurTick = frame;
  ForEachEntity([&](BaseEntity& entity) { entity.RollbackTo(frame); });
}

// --- drops and camera

void WorldMgr::ClearDrops() { _monsterDropMgr->Dispose(); }

void WorldMgr::BattleDrop(TSVector pos, const DropList& goodslist, int radius) {
  _monsterDropMgr->StartDrop(pos, goodslist, radius);
}
Pickups WorldMgr::PlaceGoods(TSVector pos, const DropList& goodslist) {
  return _monsterDropMgr->PlaceGoods(pos, goodslist);
}
Pickups WorldMgr::LobbyDrop(TSVector pos, const DropList& goodslist) {
  return _lobbyDropMgr->StartDrop(pos, goodslist);
}

void WorldMgr::Pause(PauseReason reason, const Entity* boss) { pauses.emplace(reason, boss ? boss->ID : 0); }
void WorldMgr::Resume(PauseReason reason, const Entity* boss) { pauses.erase({reason, boss ? boss->ID : 0}); }

void WorldMgr::ZoomCamera(BaseEntity* target, FP zoomVal, FP zoomDuration, FP timeScale) {
  Pause(PauseReason::CameraZoom);
  X2MBridge::Post(LMEvent_CamZoomEntity{.Target = Ref(target),
                                        .FocusSpeedFactor = 0.5_fp,
                                        .ZoomVal = zoomVal,
                                        .ZoomDuration = zoomDuration,
                                        .TimeScale = timeScale});
}

void WorldMgr::ResetZoomCamera() {
  X2MBridge::Post(LMEvent_CamFinishZoomEntity{.TimeScale = 1});
  Resume(PauseReason::CameraZoom);
}
