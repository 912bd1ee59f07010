// Building and clearing a map, and where things are in it. How players walk through it: room_transitions.cpp. What its
// cells become: map_objects.cpp. Which map comes next: next_map.cpp.
#include "battle/level/map_mgr.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/level/room_relation.h"
#include "battle/level/way_finding.h"
#include "battle/objects/theme_hazard_turns.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/skill/area_effects.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/effects.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

CMapMgr* CMapMgr::Get() {
  const auto game = GameMgr::Get();
  return game ? game->GetMgr<CMapMgr>() : nullptr;
}

CMapMgr::CMapMgr() : wayFinding(std::make_unique<CWayFinding>()), roomFight(std::make_unique<RoomFight>(*this)) {}
CMapMgr::~CMapMgr() = default;

void CMapMgr::CallStart() {
  for (const char* const event : {EntityEvent::MonsterDead, EntityEvent::NeutralTrapDead})
    GameMgr::AddEvent(event, {this, &CMapMgr::OnMonsterDead});
}

void CMapMgr::CallDestroy() {
  for (const char* const event : {EntityEvent::MonsterDead, EntityEvent::NeutralTrapDead})
    GameMgr::RemoveEvent(event, {this, &CMapMgr::OnMonsterDead});
  ClearMap();
}

void CMapMgr::OnMonsterDead(const std::string&, int, const EventArgs&) {
  if (CRoomInstance* const room = GetCurRoomInstance()) room->OnMonsterDead();
}

// --- building and clearing a map

std::string CMapMgr::GetMapPath(std::string_view map, int stage) {
  return Format("Map/Cfg/eChapter/Main{0}/{1}", stage, map);
}

bool CMapMgr::CreateMap() {
  // Read the file, and tell the room map on the screen which rooms there are.
  const std::string path = GetMapPath(MapName, GameMgr::Get()->GameData().ChapterStage());
  auto level = ReadLevelMap(ConfigMgr::Get().LoadTmxStr(path), ThemeID, path);
  const bool isRead = bool(level);
  map = isRead ? std::move(*level) : LevelMap();
  if (isRead) {
    const auto relation = CRoomRelation::BuildTree(map.RoomTmxInfos);
    if (!relation) Diagnostic::Error("RoomRelation is null");
    miniMap = map.miniMap.value_or(miniMap);  // a map without a layout keeps the last one
    X2MBridge::Post(LMEvent_MapRelationData{.RoomRelation = relation,
                                            .startX = miniMap.nStart_X_Offset,
                                            .startY = miniMap.nStart_Y_Offset,
                                            .lengthX = miniMap.nX_Length,
                                            .lengthY = miniMap.nY_Length});
  }
  // Build it, and put the heroes into its start room.
  for (int x = 0; x < MapWidth(); ++x) {
    for (int y = 0; y < MapHeight(); ++y) CreateCell(x, y);
  }
  CreateRoom();
  ResetPlayerPos({});
  if (CurMapIndex > 1) CheckCreateNpcOrCage();  // for the first map, WorldPlayers::CreateDynamicNpc does it
  GameMgr::DispatchEvent(QVMapEvent::CreateRoomOver, 0);
  X2MBridge::Send_LMEvent_ShowLoading(false);
  if (BattleContext::Get().InBattle()) {
    constexpr FP appearDelay = 3;  // s
    WorldMgr& world = *WorldMgr::Get();
    for (Player* const player : world.GetPlayers()) player->SetFlashShow(true, appearDelay);
    if (auto* const mechanisms = world.GetSystem<HazardSystem>()) mechanisms->OnEnterNewMap();
  }
  return isRead;
}

void CMapMgr::CreateCell(int x, int y) {
  const int floor = map.mapBase1_floor(x, y), object = map.mapBase2_wall(x, y);
  if (ObjectIds::holes.Contains(floor)) return;
  if (ObjectIds::floorTiles.Contains(floor))
    X2MBridge::Post(LMEvent_CreateFloorTile{.nID = floor, .Pos = GetWorldPosition(x, y)});
  if (IsLiquid(floor)) AddMapEntity(CreateLiquid(floor, x, y));
  if (object > 0) AddMapEntity(CreateOneGoods(object, x, y));
}

// Creates all rooms with their objects, and the first wave of their monsters. The start room becomes the current one.
void CMapMgr::CreateRoom() {
  for (const auto& info : map.RoomTmxInfos) {
    const auto room = Make<CRoomInstance>();
    room->SetRoomTmxInfo(info);
    room->Offset = _offset;
    room->CreateRoomBase();                   // walls, doors and things
    room->CreateNextLayer();                  // the first wave of monsters
    room->SetRoomState(ERoomState::eInited);  // also a room without monsters
    room->index = int(RoomInsts.size());
    RoomInsts.push_back(room);
    if (info->RoomType != ERoomType::eRoomStart) continue;
    roomFight->SetCurRoomIndex(room->index);
    for (Player* const player : WorldMgr::Get()->GetPlayers()) player->CurRoomIndex = room->index;
  }
  if (RoomInsts.empty()) return;
  const Ref<CRoomInstance> room(GetCurRoomInstance());
  MarkRoomVisited(room.Get());
  wayFinding->Init(room);
  ShowTutorialInRoom(*room);
  SetRoomGateState(EDoorState::eOpen);
}

void CMapMgr::SetRoomGateState(EDoorState doorState) {
  for (const auto& room : RoomInsts) room->SetDoorState(doorState);
}

static void DisposeOnce(BaseEntity& entity) {
  if (!entity.IsDisposed()) entity.DisposeAll();
}

// Monsters and others that are in no list of the map. They would stand somewhere in the next map, and count in its
// rooms.
static void DisposeInhabitants(WorldMgr& world) {
  world.ForEachEntity([](BaseEntity& entity) {
    const ETypeEntity type = entity.TypeEntity;
    const bool endsWithMap = entity.IsMonster() || type == ETypeEntity::NeutralTrap || type == ETypeEntity::NPC ||
                             type == ETypeEntity::SkillGoods;
    if (endsWithMap) DisposeOnce(entity);
  });
}

// Bullets and area effects that would go on hurting in the next map. Others come along with their living owners.
static void DisposeAttacks(WorldMgr& world) {
  const auto bullets = world.BulletList;  // a copy, since the end of a bullet changes the list
  for (const auto& bullet : bullets) {
    if (!bullet->FollowsToNextMap() || IsDeadOrRemoved(bullet->EntityOwn.Get())) DisposeOnce(*bullet);
  }
  world.ForEachEntity([](BaseEntity& entity) {
    const auto* const area = dynamic_cast<EffectEntity*>(&entity);
    if (!area) return;
    const bool hasTargets = area->TargetMask != 0, staysInPlace = !area->FollowTarget;
    if ((hasTargets && staysInPlace) || IsDeadOrRemoved(area->Caller.Get())) DisposeOnce(entity);
  });
}

void CMapMgr::ClearMap() {
  WorldMgr* const world = WorldMgr::Get();
  if (world) world->IsMapEnding = true;
  for (const auto& entity : std::exchange(baseEntitys, {})) DisposeOnce(*entity);
  auto bullets = std::exchange(CacheBullets, {});
  std::ranges::reverse(bullets);  // the newest first
  for (const auto& bullet : bullets) DisposeOnce(*bullet);
  for (const auto& room : std::exchange(RoomInsts, {})) room->Dispose();
  if (world) {
    DisposeInhabitants(*world);
    DisposeAttacks(*world);
    world->ClearDrops();
    world->IsMapEnding = false;
  }
  X2MBridge::Post(LMEvent_RemoveFloorTile{});
  HadBeenRoomNames.clear();
  reportedRooms.clear();
  map = {};
  roomFight->SetCurRoomIndex(0);
}

void CMapMgr::HideEntities(bool bHide) {
  const CRoomInstance* const current = GetCurRoomInstance();
  if (!current) return;
  const auto isInside = [&](const BaseEntity& entity) {  // a long wall has two ends
    const auto* const wall = dynamic_cast<const WallRow*>(&entity);
    return current->IsPosInRoomForHide(entity.Position()) || (wall && current->IsPosInRoomForHide(wall->GetOtherPos()));
  };
  for (const auto& entity : baseEntitys) {
    if (entity->TypeEntity != ETypeEntity::Assist && !isInside(*entity)) roomFight->SetHidden(*entity, bHide);
  }
  for (const auto& bullet : CacheBullets) {
    if (!isInside(*bullet)) roomFight->SetHidden(*bullet, bHide);
  }
  for (const auto& room : RoomInsts) {
    if (room.Get() != current) room->HideEntities(bHide);
  }
}

// --- rooms

// Callers may ask in each frame, so each missing index is logged once. In the town, which has no rooms, it is no error.
CRoomInstance* CMapMgr::RoomAt(int index, const char* error) const {
  if (index >= 0 && std::size_t(index) < RoomInsts.size()) return RoomInsts[std::size_t(index)].Get();
  if (!RoomInsts.empty() && reportedRooms.insert(index).second) Diagnostic::Error("{0}{1}", error, index);
  return nullptr;
}
CRoomInstance* CMapMgr::GetCurRoomInstance() const { return RoomAt(CurRoomIndex, "GetCurRoomInstance error:"); }
CRoomInstance* CMapMgr::GetRoomInstByIndex(int index) const { return RoomAt(index, "GetRoomInstByIndex error:"); }
const CRoomTmxInfo* CMapMgr::GetCurRoomTmxInfo() const {
  const CRoomInstance* const room = RoomAt(CurRoomIndex, "GetCurRoomTmxInfo error:");
  return room ? room->TmxInfo().get() : nullptr;
}

CRoomInstance* CMapMgr::GetRoomInstByPos(TSVector position) const {
  for (const auto& room : RoomInsts) {
    if (room->IsPosInRoom(position)) return room.Get();
  }
  return nullptr;
}
CRoomInstance* CMapMgr::GetEntityRoomInstance(const BaseEntity* entity) const {
  return GetRoomInstByPos(entity ? entity->Position() : TSVector());
}

int CMapMgr::GetEntityRoomIndex(TSVector position) const {
  const auto room = std::ranges::find_if(RoomInsts, [&](const auto& each) { return each->IsInsideWalls(position); });
  return room != RoomInsts.end() ? (*room)->index : -1;
}

void CMapMgr::PutOnFreeCell(BaseEntity& entity) {
  const auto* const monster = dynamic_cast<const AIEntity*>(&entity);
  const bool belongsToRoom = monster && monster->IsMonster() && monster->RoomIndex >= 0;
  const CRoomInstance* room = belongsToRoom ? GetRoomInstByIndex(monster->RoomIndex) : nullptr;
  if (!room) room = GetEntityRoomInstance(&entity);
  if (!room) room = GetCurRoomInstance();
  if (room) entity.SetPosition(room->NearestFree({entity.Position().x, 0, entity.Position().z}));
}

// --- cells and places

TSVector CMapMgr::GetWorldPosition(int x, int y) {
  const CMapMgr* const map = Get();
  return TSVector{x, 0, -y} + (map ? map->_offset : TSVector());
}
TSVector CMapMgr::GetWorldPositionInRoom(int x, int y) const {
  const CRoomTmxInfo* const room = GetCurRoomTmxInfo();
  return room ? GetWorldPosition(room->RoomStartX + x, room->RoomStartY + y) : GetWorldPosition(x, y);
}
Vector2Int CMapMgr::GetMapCoordinate(TSVector position) const {
  const TSVector place = position - _offset;
  return {std::clamp(place.x.Floor(), 0, MapWidth()), std::clamp((-place.z).Floor(), 0, MapHeight())};
}
// Nothing here calls this. It moves the grid of cells, so that the player stands in the middle of a cell.
void CMapMgr::UpdateRoomPosOffset(const Player& player) {
  const TSVector place = player.Position() - _offset;
  _offset += {place.x - place.x.Round(), 0, place.z - place.z.Round()};
  for (const auto& room : RoomInsts) room->Offset = _offset;
}
std::vector<Vector2Int> CMapMgr::GetNearEmptyList(TSVector position, Vector2Int& GoldsCenter, int radius) const {
  GoldsCenter = GetMapCoordinate(position);
  if (const CRoomInstance* const room = GetRoomInstByPos(position))
    return room->GetNearEmptyList(position, GoldsCenter, radius);
  Diagnostic::Error("GetNearEmptyList GetRoomInstByPos roomInst is NULL");
  return {};
}
