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

void ReportProgress(int progress) {
  const auto report = Make<TMsgReqPopLoadingProgress>();
  report->Progress = progress;
  X2MBridge::Send_LMEvent_SendUdpSyncData(E_MSG_ID::E_MSG_UDP_ID_POP_LOADING_PROGRESS, report);
}

}  // namespace

WorldMgr::WorldMgr()
    : physicsMgr(Make<CustomPhysicsWorldManager>(ConfigMgr::Get().GetCollisionCfg())),
      _BulletCreater(std::make_unique<CBulletCreater>()),
      _monsterDropMgr(Make<CMonsterDropManager>()),
      _lobbyDropMgr(Make<CLobbyDropManager>()) {}
WorldMgr::~WorldMgr() = default;

FP WorldMgr::CurTime() const { return FP(CurTick) * LogicFrameDeltaFP; }

// --- the life of a world

void WorldMgr::InitWorld() {
  RegisterSystems();
  const auto eachSystem = [&](void (ISystem::*hook)()) {
    for (std::size_t i = 0; i < mSystemList.size(); ++i) {
      Guarded("system's start", [&] { (*Ref(mSystemList[i]).*hook)(); });
    }
  };
  eachSystem(&ISystem::CallAwake);
  eachSystem(&ISystem::CallStart);
  const char* const enterMonsRoom = NameOf(PassiveSkillEventType::EnterMonsRoom);
  GameMgr::AddEvent(enterMonsRoom, {this, &WorldMgr::OnRecvPassiveSkillEvents});
  ReportProgress(25);                        // percent
  GameMgr::DispatchEvent(enterMonsRoom, 0);  // finds no entities yet, and isn't raised again
  Guarded("first map", [] {
    if (BattleContext::Get().InBattle()) CMapMgr::Get()->GotoNextMap(true);
  });
  const bool team = BattleContext::Get().isTeamBattle;
  Guarded("heroes", [&] {
    if (team) {
      CreateTeamAllPlayer();
    } else {
      CreatePlayerSelf({}, Rotation::identity);
    }
    if (BattleContext::Get().InBattle())
      CMapMgr::Get()->ResetPlayerPos({});  // the first map was there before its heroes
  });
  Guarded("guests", [&] { CreateDynamicNpc(team); });
  GameMgr::DispatchEvent(BattleEvent::OnCreatePlayer, 0);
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
  const auto systems = std::exchange(mSystemList, {});  // kept here: ending entities have pointers to them
  timers = nullptr;
  for (const auto& system : systems) Guarded("system's end", [&] { system->CallDestroy(); });
  ClearDrops();
  std::vector<Ref<BaseEntity>> entities;  // disposed in reverse: parts of bosses, others by falling id, bullets
  for (const auto& [id, entity] : IDEntDic) entities.push_back(entity);
  entities.insert(entities.begin(), BulletList.begin(), BulletList.end());
  for (const auto& part : std::exchange(EntityCompList, {})) entities.push_back(part);
  for (std::size_t i = entities.size(); i-- > 0;) {
    Guarded("entity's end", [&] {
      if (!entities[i]->IsDisposed()) entities[i]->DisposeAll();
    });
  }
  BulletList.clear();
  IDEntDic.clear();
  TypeEntDic.clear();
  EntityToStart.clear();
  for (const auto& [tick, entity] : std::exchange(disposedEntities, {})) entities.push_back(entity);
  ViewUpdates.Publish(CurTick);
  for (const auto& entity : entities) Guarded("entity's end", [&] { entity->ReleaseRefs(); });
}

void WorldMgr::OnDisposed(BaseEntity& e) { disposedEntities.emplace_back(CurTick, Ref(&e)); }

// --- a logic frame

void WorldMgr::FrameTick() {
  const auto group = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().GetServerFrameByTick(CurTick);
  if (!group) return Diagnostic::Error("WorldMgr FrameTick curFrameData is null, CurTick:{0}", CurTick);
  Guarded("physics", [&] { physicsMgr->UpdateStep(); });
  Guarded("input", [&] { ApplyInputs(*group); });
  Guarded("drops", [&] { _monsterDropMgr->FrameTick(); });
  Guarded("drops", [&] { _lobbyDropMgr->FrameTick(); });
  for (std::size_t i = 0; i < EntityToStart.size(); ++i) {  // a start may create more
    const auto entity = EntityToStart[i];
    if (!entity->IsDisposed()) Guarded("entity's start", [&] { entity->CallStart(); });
  }
  EntityToStart.clear();
  for (std::size_t i = 0; i < mSystemList.size(); ++i) {
    Guarded("system", [&] { Ref(mSystemList[i])->FrameTick(); });
  }
  Guarded("level", [&] { CMapMgr::Get()->FrameTick(); });
  ++CurTick;
  ++CurState.CurFrame;
  constexpr int keptFrames = 152;  // 10 s
  while (!disposedEntities.empty() && disposedEntities.front().first + keptFrames <= CurTick) {
    const auto entity = std::exchange(disposedEntities.front().second, nullptr);
    disposedEntities.pop_front();
    Guarded("entity's end", [&] { entity->ReleaseRefs(); });
  }
}

void WorldMgr::ApplyInputs(const TOneGroupFrameData& group) {
  const auto players = GetPlayers();
  for (Player* const player : players) player->Input.Reset();
  for (const auto& record : group.FrameData) {
    if (!record) continue;
    const auto of = std::ranges::find(players.begin(), players.end(), record->PlayerId, &Player::PlayerUinID);
    if (of == players.end()) continue;
    Player& player = **of;
    const TPlayerInputData* const input = record->PlayerInput.Get();
    InputMgr::SetInput(input ? input->playerInputAction.Get() : nullptr, player.Input);
    if (player.IsSelf && !GameMgr::ClientMode()) {
      // The view of the own hero walks ahead of the battle, or each step would wait for the server. It follows the
      // battle again when the hero stands still, and no step of his is on its way.
      const bool awaits = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().HasPendingMove(*record);
      player.SetSelfViewFollowEnt(!awaits && !player.Input.IsMove());
    }
    player.SyncFrameDataItem(input);
    player.SyncFrameDataSkill(input);
    player.SyncFrameDataBuff(input);
    player.SyncFrameDataAttr(input);
    if (input && input->oprateEntites && input->oprateEntites->iTypeID != 0) OperateEntity(*input->oprateEntites);
  }
}

// --- its entities

void WorldMgr::AddEntity(BaseEntity& e) {
  ClassList& list = TypeEntDic[{typeid(e), e.ClassID}];
  const Ref<BaseEntity> entity(&e);
  EditableList(list).push_back(entity);
  ++CurState.EntityCnt;
  IDEntDic[e.ID] = entity;
  EntityToStart.push_back(entity);
  const bool ticks = std::ranges::any_of(mSystemList, [&](const auto& system) { return system->TryAddEntity(e); });
  if (!ticks && !e.IsStatic) Diagnostic::Error("no system ticks {0}", e.ToString());
}

void WorldMgr::RemoveEntity(BaseEntity& e) {
  const Ref<BaseEntity> keep(&e);
  const auto list = TypeEntDic.find({typeid(e), e.ClassID});
  if (list == TypeEntDic.end()) {
    return Diagnostic::Error("[WorldMgr] RemoveEntity entity not exist => {0}", e.ToString());
  }
  if (IDEntDic.erase(e.ID) == 0) return;  // it was removed before
  for (const auto& system : mSystemList) system->RemoveEntity(e);
  std::erase(EditableList(list->second), keep);
  --CurState.EntityCnt;
}

void WorldMgr::RemoveEffect(BaseEntity* e) {
  if (!e) return;
  e->DisposeLogicGo();
  if (!e->IsDisposed()) RemoveEntity(*e);
  e->SetIsDeleate(true);
}

void WorldMgr::EffectCache(EffectEntity* ent) { RemoveEffect(ent); }

void WorldMgr::RemoveBullet(BulletBaseEntity& bullet) {
  const auto found = std::ranges::find(BulletList, &bullet, [](const auto& b) { return b.Get(); });
  if (found != BulletList.end()) BulletList.erase(found);
}

// The list for a change. While somebody has an EntityList of it, that is a copy.
EntityVector& WorldMgr::EditableList(ClassList& list) {
  if (!list) {
    list = std::make_shared<EntityVector>();
  } else if (list.use_count() > 1) {
    list = std::make_shared<EntityVector>(*list);
  }
  return *list;
}

std::shared_ptr<const EntityVector> WorldMgr::EntitiesOf(EntityClass type) const {
  const auto list = TypeEntDic.find(type);
  return list != TypeEntDic.end() ? list->second : nullptr;
}

EntityList<MonsterEntity> WorldMgr::GetMonsters() { return GetEntities<MonsterEntity>(); }

BaseEntity* WorldMgr::GetEntityByID(int Id) {
  const auto found = IDEntDic.find(Id);
  return found != IDEntDic.end() ? found->second.Get() : nullptr;
}

void WorldMgr::RegisterSystem(Ref<ISystem> sys) {
  if (std::ranges::find(mSystemList, sys) == mSystemList.end()) mSystemList.push_back(std::move(sys));
}
void WorldMgr::UnRegisterSystem(ISystem& sys) { std::erase(mSystemList, Ref<ISystem>(&sys)); }

// --- saved frames

void WorldMgr::TakeSnapShot(int frame) {
  FrameStateDic[frame] = CurState;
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

void WorldMgr::Pause(PauseReason why, const Entity* whose) { pauses.emplace(why, whose ? whose->ID : 0); }
void WorldMgr::Resume(PauseReason why, const Entity* whose) { pauses.erase({why, whose ? whose->ID : 0}); }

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
