// The objects and doors of a room, and the monsters and heroes in it. Its waves: room_fight.cpp. Its cells:
// room_cells.cpp.
#include "battle/level/room_instance.h"

#include <algorithm>

#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_fight.h"
#include "battle/objects/boxes.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

void CRoomInstance::SetRoomState(ERoomState value) {
  state = value;
  X2MBridge::Post(LMEvent_RoomStateChange{.roomState = value});
}

// --- building

// Trees and boxes look different in each theme, and have an id for each. The map has the id of theme 1. In theme 2, the
// tree is 10352, and the boxes are 13021 to 13025.
static int ThemedID(int id, int theme) {
  constexpr IdRange boxes{13011, 13015};
  constexpr int treeOfTheme0 = 10350, lastThemeWithTree = 13;
  if (theme == 1) return id;
  if (id == ObjectIds::tree && theme <= lastThemeWithTree) return treeOfTheme0 + theme;
  if (boxes.Contains(id)) return id + 10 * (theme - 1);
  return id;
}

// Whether the name of a layer contains this one. The layer "monster10" doesn't contain "monster1".
static bool HasName(const RoomLayerInfo& layer, const std::string& name) {
  const auto isDigit = [](char sign) { return sign >= '0' && sign <= '9'; };
  const std::size_t begin = layer.LayerName.find(name), end = begin + name.size();
  if (begin == name.npos) return false;
  const bool isOtherNumber = end < layer.LayerName.size() && isDigit(name.back()) && isDigit(layer.LayerName[end]);
  return !isOtherNumber;
}

bool CRoomInstance::CreateOneLayerMap(const std::string& sName) {
  const auto& layers = RoomTmxInfo->roomLayerInfos;
  const auto layer = std::ranges::find_if(layers, [&](const auto& info) { return HasName(info, sName); });
  if (layer == layers.end()) {
    Diagnostic::Error("CreateRoomBase failed for no layer named {0}", sName);
    return false;
  }
  CMapMgr& map = *CMapMgr::Get();
  for (int x = 0; x < RoomWidth(); ++x) {
    for (int y = 0; y < RoomHeight(); ++y) {
      const int id = layer->GetMapedID(x, y);
      if (id <= 0) continue;
      const auto entity = map.CreateOneGoods(ThemedID(id, map.ThemeID), StartX() + x, StartY() + y);
      if (auto* const door = dynamic_cast<RoomDoor*>(entity.Get())) {
        door->pos = {x, y};
        doorList.push_back(Ref(door));
      } else if (entity) {
        entities.push_back(entity);
      }
    }
  }
  return true;
}

Ref<BaseEntity> CRoomInstance::AddMonsterToRoom(int nMonsterID, Vector2Int posCenter) {
  const auto entity = CMapMgr::Get()->CreateOneGoods(nMonsterID, posCenter.x, posCenter.y);
  if (entity) entities.push_back(entity);
  return entity;
}

Ref<AssistCalledEntity> CRoomInstance::AddRoleToRoom(int goodsID, Vector2Int posCenter, Entity* callerEntity) {
  if (!CMapMgr::IsAssist(goodsID)) return nullptr;
  const auto role = WorldMgr::Get()->CreateEntity<AssistCalledEntity>(goodsID, CMapMgr::GetWorldPosition(posCenter),
                                                                      Rotation::identity, callerEntity);
  entities.push_back(role);
  return role;
}

void CRoomInstance::Dispose() {
  Diagnostic::Log("CRoomInstance Dispose : {0}", RoomTmxInfo->RoomName);
  auto objects = std::exchange(entities, {});
  auto doors = std::exchange(doorList, {});
  std::ranges::reverse(objects);  // the newest first
  std::ranges::reverse(doors);
  for (const auto& object : objects) {
    if (!object->IsDisposed()) object->DisposeAll();
  }
  for (const auto& door : doors) door->DisposeAll();
}

// --- its doors, and hiding it while the heroes fight in another room

void CRoomInstance::SetDoorState(EDoorState doorState) {
  for (const auto& door : doorList) door->SetDoorState(doorState);
}

void CRoomInstance::HideEntities(bool bHide) {
  Hidden = bHide;
  RoomFight& fight = CMapMgr::Get()->GetRoomFight();
  for (const auto& door : doorList) fight.SetHidden(*door, bHide);
  for (const auto& entity : entities) {
    const bool comesAlong = entity->TypeEntity == ETypeEntity::Assist;  // helpers follow the heroes into each fight
    if (!entity->IsMonster() && !comesAlong) fight.SetHidden(*entity, bHide);
  }
  // Monsters by their place: some of them aren't in `entities`.
  for (MonsterEntity* const monster : WorldMgr::Get()->GetMonsters()) {
    if (IsPosInRoomForHide(monster->Position())) fight.SetHidden(*monster, bHide);
  }
}

// --- who is here

MonsterEntity* CRoomInstance::GetBossEntity() const {
  const auto boss = std::ranges::find_if(entities, [](const auto& entity) { return CMapMgr::IsBoss(entity->IDType); });
  return boss != entities.end() ? dynamic_cast<MonsterEntity*>(boss->Get()) : nullptr;
}

std::vector<Ref<MonsterEntity>> CRoomInstance::GetCurRoomMonsters() const {
  std::vector<Ref<MonsterEntity>> monsters;
  for (MonsterEntity* const monster : WorldMgr::Get()->GetMonsters()) {
    if (monster->RoomIndex == index && !monster->IsDead()) monsters.push_back(Ref(monster));
  }
  return monsters;
}
// Counts only hostile monsters. Others don't keep the doors shut.
int CRoomInstance::GetCurRoomMonsterCount() const {
  return int(std::ranges::count_if(GetCurRoomMonsters(), [](const auto& monster) { return monster->IsAttack(); }));
}

std::vector<Ref<Player>> CRoomInstance::GetCurRoomPlayers() const {
  std::vector<Ref<Player>> players;
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (!player->GetIsDead() && IsPosInRoom(player->Position())) players.push_back(Ref(player));
  }
  return players;
}

std::vector<Ref<BreakableBox>> CRoomInstance::BoxesWithin(FP range, TSVector pos) const {
  std::vector<Ref<BreakableBox>> boxes;
  for (const auto& entity : entities) {
    const Ref box(dynamic_cast<BreakableBox*>(entity.Get()));
    if (box && !IsDeadOrRemoved(box.Get()) && box->Position().DistanceTo(pos) < range) boxes.push_back(box);
  }
  return boxes;
}
