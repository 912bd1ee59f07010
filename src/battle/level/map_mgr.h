// The level of a run: it loads the map, builds its rooms, moves the players from room to room and from map to map, and
// answers where things are. World x is the map's column, world z minus its row.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/level/map_file.h"
#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"

class AssistCalledEntity;
class CWayFinding;
class RoomFight;
struct CreateInfo;
enum class EDoorState { eOpen, eClose };

class CMapMgr : public IMgr {
 public:
  static CMapMgr* Get();  // none when no game is running
  CMapMgr();
  ~CMapMgr() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick();  // after all systems

  static inline std::optional<std::string> onlyMap;  // in place of the levels' maps; behind it the run is won
  static std::string FileOf(std::string_view map, int stage = 1);
  std::string MapName;
  int CurMapIndex = 0;        // in the run, from 1
  bool TutorialEnds = false;  // the next map is a common one
  int ThemeID = 1;
  int MapWidth() const { return map.MapWidth(); }  // cells
  int MapHeight() const { return map.MapHeight(); }
  int CurRoomIndex = 0;  // of whoever entered a room last; set by Fight() alone
  int CurStage() const;
  int CurLayer() const;
  CWayFinding& WayFinding() { return *wayFinding; }
  RoomFight& Fight() { return *fight; }

  // --- the map's bus
  void AddEvent(std::string_view eventKey, EventHandle handle) { mEventMgr.AddEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle) { mEventMgr.RemoveEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey) { mEventMgr.RemoveEvent(eventKey); }
  void RemoveAllEvent() { mEventMgr.RemoveAllEvent(); }
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {}) {
    mEventMgr.DispatchEvent(eventKey, nType, args);
  }

  void GotoNextMap(bool bInitGame);  // next_map.cpp

  // --- from room to room (room_transitions.cpp)
  void OnPlayerMove(Player& player);
  void ResetPlayerPos(TSVector position);  // zero: into the start room
  // On the floor, where it can move: it stays, or comes to the nearest free cell of its room. Draws nothing.
  void PutOnFreeCell(BaseEntity& entity);
  void ForceSetEntityInRoom(BaseEntity& entity, TSVector targetPos, int targetRoomIndex);
  bool CreateMap();  // false: an empty level, since its file is damaged
  void ClearMap();
  void HideEntities(bool bHide);                // all but the current room
  void SetRoomGateState(EDoorState doorState);  // of all rooms; hides nothing

  // --- rooms
  const std::vector<Ref<CRoomInstance>>& GetRoomInsts() const { return RoomInsts; }
  CRoomInstance* GetCurRoomInstance() const;
  CRoomInstance* GetRoomInstByIndex(int index) const;
  CRoomInstance* GetRoomInstByPos(TSVector position) const;
  CRoomInstance* GetEntityRoomInstance(const BaseEntity* entity) const;
  const CRoomTmxInfo* GetCurRoomTmxInfo() const;
  int GetEntityRoomIndex(TSVector position) const;  // -1 in walls, doorways and between rooms
  TSVector GetFaceToDoorDirection(TSVector* outDoorMidpoint = nullptr) const;
  TSVector GetFaceToDoorDirection(CRoomInstance& room, TSVector* outDoorMidpoint) const;

  // --- cells and places
  static TSVector GetWorldPosition(int x, int y);
  static TSVector GetWorldPosition(Vector2Int cell) { return GetWorldPosition(cell.x, cell.y); }
  TSVector GetWorldPositionInRoom(int x, int y) const;   // of a cell of the current room
  Vector2Int GetMapCoordinate(TSVector position) const;  // clamped to [0, size], both included
  std::vector<Vector2Int> GetNearEmptyList(TSVector position, Vector2Int& GoldsCenter, int radius) const;
  bool IsLiquidByPos(int x, int y) const;

  // --- objects by the ids of the map (map_file.cpp, map_objects.cpp)
  static ERoomObjType GetGoodType(int id);
  static bool IsMonster(int id);  // or a boss
  static bool IsBoss(int id) { return GetGoodType(id) == ERoomObjType::Boss; }
  static bool IsAssist(int id) { return GetGoodType(id) == ERoomObjType::Assist; }
  static bool IsDoor(int id) { return id == 10500 || id == 10502 || id == 10503; }
  static bool IsLiquid(int id) { return id >= 10600 && id <= 10699; }
  Ref<BaseEntity> CreateOneGoods(int GoodsID, int x, int y);
  Ref<BaseEntity> CreateGood(int goodID, int x, int y);
  Ref<AssistCalledEntity> AddRoleToPos(int goodsID, TSVector position, Entity* callerEntity);
  void KeepEntity(Ref<BaseEntity> entity) {  // it ends with the map
    if (entity) baseEntitys.push_back(std::move(entity));
  }
  void CacheBullet(BulletBaseEntity& bullet);

  // --- whom a player's task puts into a room of this type (task_guests.cpp)
  Ref<BaseEntity> CreateNpc(const CreateInfo& info);
  Ref<BaseEntity> CreateCage(const CreateInfo& info);

  // --- nothing here calls these
  int GetRoomIndex(Vector2Int cell) const { return GetEntityRoomIndex(GetWorldPosition(cell)); }
  void UpdateRoomPosOffset(const Player& player);  // shifts the cells, not what stands there: his is where he is

 private:
  void OnMonsterDead(const std::string& eventStr, int nType, const EventArgs& args);

  // the next map (next_map.cpp)
  void GotoNextMapInternal(bool bInitGame);
  void ResetMap();
  void OnGotoNextRoom();
  void OnRunWon();
  void CreateCell(int x, int y);
  void CreateRoom();
  Ref<BaseEntity> CreateLiquid(int id, int x, int y);
  int GetLiquidID(int x, int y) const;  // the sprite that fits the liquid around a cell
  void CheckCreateNpcOrCage();
  CRoomInstance* FindRoom(ERoomType roomType) const;

  // from room to room
  bool GetEntityEnteredRoom(const BaseEntity& entity, int index) const;
  void OnEnterRoom(Player& player);
  void SetBeenRoom(const CRoomInstance* room);
  CRoomInstance* RoomAt(int index, const char* error) const;
  void GuideInRoom(const CRoomInstance& room) const;  // tutorial.cpp

  EventMgr mEventMgr;
  LevelMap map;                 // its cells; the rooms hold their own data
  TSVector _offset;             // where its first cell lies in the world
  LevelMap::RoomMap roomMap{};  // of the last map whose file said it
  std::vector<Ref<CRoomInstance>> RoomInsts;
  mutable std::set<int> missedRooms;         // asked for and reported
  std::vector<Ref<BaseEntity>> baseEntitys;  // of no room
  std::vector<Ref<BulletBaseEntity>> CacheBullets;
  std::vector<std::string> PassedMapNames, HadBeenRoomNames;
  std::unique_ptr<CWayFinding> wayFinding;
  std::unique_ptr<RoomFight> fight;
  bool GotoNextRoom = false;  // the next map is chosen, and built at the end of this frame
};
