// The levels of a run: loads each map, builds its rooms, moves the players from room to room and from map to map, and
// tells where things are.
//
// A map has columns and rows of cells, of 1 m each. World x is the column, and world z is minus the row.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/level/map_file.h"
#include "battle/level/object_ids.h"
#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"

class AssistCalledEntity;
class CWayFinding;
class RoomFight;
struct NpcSpawnInfo;
enum class EDoorState { eOpen, eClose };

class CMapMgr : public IMgr {
 public:
  static CMapMgr* Get();  // null: no game is running
  CMapMgr();
  ~CMapMgr() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick();  // after all systems

  static inline std::optional<std::string> onlyMap;  // the run has only this map. For trying out a map; empty: all
  static std::string GetMapPath(std::string_view map, int stage = 1);
  std::string MapName;              // such as "OldRoad"
  int CurMapIndex = 0;              // the level, from 1; 0: before the first map
  bool IsTutorialFinished = false;  // the player has finished it: a normal map is next
  int ThemeID = 1;  // how this map looks, and which monsters may stand in its pits (see CDT_Stage_Monster)
  int MapWidth() const { return map.MapWidth(); }  // cells
  int MapHeight() const { return map.MapHeight(); }
  int CurRoomIndex = 0;  // the room that a hero has entered last. Only RoomFight sets it
  int CurStage() const;  // from 1. A stage has five maps
  int CurLayer() const;  // the map of the stage, 1 to 5
  CWayFinding& WayFinding() { return *wayFinding; }
  RoomFight& GetRoomFight() { return *roomFight; }

  // --- events of the map, such as QVMapEvent::PassRoom
  void AddEvent(std::string_view eventKey, EventHandle handle) { mEventMgr.AddEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle) { mEventMgr.RemoveEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey) { mEventMgr.RemoveEvent(eventKey); }
  void RemoveAllEvent() { mEventMgr.RemoveAllEvent(); }
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {}) {
    mEventMgr.DispatchEvent(eventKey, nType, args);
  }

  // Takes the heroes to the next map (next_map.cpp). After the last one, the run is won. bInitGame: builds the map at
  // once, as for the first map of the run. Otherwise the heroes vanish first.
  void GotoNextMap(bool bInitGame = false);

  // --- from room to room (room_transitions.cpp)
  void OnPlayerMove(Player& player);       // a step, which may lead into another room
  void ResetPlayerPos(TSVector position);  // of all heroes, side by side; zero: the start room
  // Puts an entity on the floor. If it can't move there, it gets to the nearest free cell of its room. Draws no random
  // number.
  void PutOnFreeCell(BaseEntity& entity);
  void ForceSetEntityInRoom(BaseEntity& entity, TSVector targetPos, int targetRoomIndex);  // fetches it to a fight
  void MarkRoomVisited(const CRoomInstance* room);  // the player has seen it, and the room map shows it; null: no room
  void HideEntities(bool bHide);                    // everything outside of the current room
  void SetRoomGateState(EDoorState doorState);      // the doors of all rooms

  // --- building the map with this MapName
  bool CreateMap();  // false: the file is damaged, and the level is empty
  void ClearMap();   // ends all that belongs to the map

  // --- rooms
  const std::vector<Ref<CRoomInstance>>& GetRoomInsts() const { return RoomInsts; }
  // Null: there is no such room, as in the town. If the level has others, this is logged as an error.
  CRoomInstance* GetCurRoomInstance() const;
  CRoomInstance* GetRoomInstByIndex(int index) const;
  const CRoomTmxInfo* GetCurRoomTmxInfo() const;
  // Null: the place is between rooms. See CRoomInstance::IsPosInRoom.
  CRoomInstance* GetRoomInstByPos(TSVector position) const;
  CRoomInstance* GetEntityRoomInstance(const BaseEntity* entity) const;
  int GetEntityRoomIndex(TSVector position) const;  // -1: in a wall, a doorway or between rooms
  // From the inside of a room to the side with its first door. Also gives the middle of that side.
  TSVector GetFaceToDoorDirection(TSVector* outDoorMidpoint = nullptr) const;
  TSVector GetFaceToDoorDirection(CRoomInstance& room, TSVector* outDoorMidpoint) const;

  // --- cells and places
  static TSVector GetWorldPosition(int x, int y);
  static TSVector GetWorldPosition(Vector2Int cell) { return GetWorldPosition(cell.x, cell.y); }
  TSVector GetWorldPositionInRoom(int x, int y) const;  // of a cell of the current room
  // The map cell of a place. For places outside of the map, a cell at its edge, or the next one behind the edge.
  Vector2Int GetMapCoordinate(TSVector position) const;
  // Free map cells around a place, and its own cell in GoldsCenter. See CRoomInstance::GetNearEmptyList.
  std::vector<Vector2Int> GetNearEmptyList(TSVector position, Vector2Int& GoldsCenter, int radius) const;
  bool IsLiquidByPos(int x, int y) const;  // the map cell is water. Other liquids don't count

  // --- objects by the ids of the map (map_file.cpp, map_objects.cpp)
  static ERoomObjType GetGoodType(int id);
  static bool IsMonster(int id);  // or a boss
  static bool IsBoss(int id) { return GetGoodType(id) == ERoomObjType::Boss; }
  static bool IsAssist(int id) { return GetGoodType(id) == ERoomObjType::Assist; }
  static bool IsDoor(int id) {
    return id == ObjectIds::door || id == ObjectIds::doorAlongX || id == ObjectIds::doorAlongZ;
  }
  static bool IsLiquid(int id) { return ObjectIds::liquids.Contains(id); }
  Ref<BaseEntity> CreateOneGoods(int GoodsID, int x, int y);  // an object, a monster or a trap, on a map cell
  Ref<BaseEntity> CreateGood(int goodID, int x, int y);       // only an object
  Ref<AssistCalledEntity> AddRoleToPos(int goodsID, TSVector position, Entity* callerEntity);  // a helper
  void AddMapEntity(Ref<BaseEntity> entity) {  // disposes it with the map; null: does nothing
    if (entity) baseEntitys.push_back(std::move(entity));
  }
  void CacheBullet(BulletBaseEntity& bullet);  // it may outlive what it sticks to, but not the map

  // --- people whom a player's task puts into the first room of a type. Null: there is no such room (task_guests.cpp)
  Ref<BaseEntity> CreateNpc(const NpcSpawnInfo& info);
  Ref<BaseEntity> CreateCage(const NpcSpawnInfo& info);

  // --- nothing here calls these
  int GetRoomIndex(Vector2Int cell) const { return GetEntityRoomIndex(GetWorldPosition(cell)); }
  void UpdateRoomPosOffset(const Player& player);  // moves the grid, so that he stands in the middle of a cell

 private:
  void OnMonsterDead(const std::string& eventStr, int nType, const EventArgs& args);

  // the next map (next_map.cpp)
  void GotoNextMapInternal(bool bInitGame);
  void ResetMap();        // chooses the map for CurMapIndex
  void OnGotoNextRoom();  // builds the map: "room" means the next map here
  void OnRunWon();

  // building a map
  void CreateCell(int x, int y);
  void CreateRoom();
  Ref<BaseEntity> CreateLiquid(int id, int x, int y);
  int GetLiquidID(int x, int y) const;  // the picture that fits the liquid in the cells around this one
  void CheckCreateNpcOrCage();
  CRoomInstance* FindRoom(ERoomType roomType) const;  // the first one; null: none

  // from room to room
  bool GetEntityEnteredRoom(const BaseEntity& entity, int index) const;
  void OnEnterRoom(Player& player);
  CRoomInstance* RoomAt(int index, const char* error) const;  // null: logs the error, unless the map has no rooms
  void ShowTutorialInRoom(const CRoomInstance& room) const;   // tutorial.cpp

  EventMgr mEventMgr;
  LevelMap map;
  TSVector _offset;                                 // the place of its first cell in the world
  LevelMap::MiniMapLayout miniMap{};                // of the last map whose file has one
  std::vector<Ref<CRoomInstance>> RoomInsts;        // by index
  mutable std::set<int> reportedRooms;              // indices that were logged as errors: once is enough
  std::vector<Ref<BaseEntity>> baseEntitys;         // those that belong to no room
  std::vector<Ref<BulletBaseEntity>> CacheBullets;  // see CacheBullet
  std::vector<std::string> PassedMapNames;          // maps that were played in this run
  std::vector<std::string> HadBeenRoomNames;        // rooms of this map that the player has seen
  std::unique_ptr<CWayFinding> wayFinding;
  std::unique_ptr<RoomFight> roomFight;
  bool GotoNextRoom = false;  // the next map is chosen, and will be built at the end of this frame
};
