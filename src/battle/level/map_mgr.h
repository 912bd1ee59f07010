// The level of a run: it loads the map, builds its rooms, moves the players from room to room and from map to map, and
// answers where things are. World x is the map's column, world z minus its row.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/level/map_file.h"
#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"

class CWayFinding;
struct CRoomRelation;
struct TUserTaskInfo;
enum class EDoorState { eOpen, eClose };

class CMapMgr : public IMgr {
 public:
  static CMapMgr* Get();                     // none when no game is running
  CMapMgr();
  ~CMapMgr() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick();                          // after all systems

  std::string MapName;
  int CurMapIndex = 0;                       // in the run, from 1
  int ThemeID = 1;
  int MapWidth = 0, MapHeight = 0;           // cells
  int CurRoomIndex = 0;                      // of whoever entered a room last
  int CurStage() const;
  int CurLayer() const;
  CWayFinding& WayFinding() { return *wayFinding; }

  // --- the map's bus
  void AddEvent(std::string_view eventKey, EventHandle handle) { mEventMgr.AddEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle) { mEventMgr.RemoveEvent(eventKey, handle); }
  void RemoveEvent(std::string_view eventKey) { mEventMgr.RemoveEvent(eventKey); }
  void RemoveAllEvent() { mEventMgr.RemoveAllEvent(); }
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {}) {
    mEventMgr.DispatchEvent(eventKey, nType, args);
  }

  // --- the road through the run
  void GotoNextMap(bool bInitGame);
  void OnPlayerMove(Player& player);
  void ResetPlayerPos(TSVector position);    // zero: into the start room
  void ForceSetEntityInRoom(BaseEntity& entity, TSVector targetPos, int targetRoomIndex);
  bool CreateMap();
  void ClearMap();
  void HideEntities(bool bHide);             // all but the current room

  // --- rooms
  const std::vector<Ref<CRoomInstance>>& GetRoomInsts() const { return RoomInsts; }
  CRoomInstance* GetCurRoomInstance() const;
  CRoomInstance* GetRoomInstByIndex(int index) const;
  CRoomInstance* GetRoomInstByPos(TSVector position) const;
  CRoomInstance* GetEntityRoomInstance(const BaseEntity* entity) const;
  const CRoomTmxInfo* GetCurRoomTmxInfo() const;
  int GetRoomIndex(Vector2Int cell) const;
  int GetEntityRoomIndex(TSVector position) const { return GetRoomIndex(GetMapCoordinate(position)); }
  TSVector GetFaceToDoorDirection(TSVector* outDoorMidpoint = nullptr) const;
  TSVector GetFaceToDoorDirection(CRoomInstance& room, TSVector* outDoorMidpoint) const;

  // --- cells and places
  TSVector GetWorldPosition(int x, int y) const;
  TSVector GetWorldPosition(Vector2Int cell) const { return GetWorldPosition(cell.x, cell.y); }
  TSVector GetWorldPositionInRoom(int x, int y) const;   // of a cell of the current room
  Vector2Int GetMapCoordinate(TSVector position) const;  // clamped to [0, size], both included
  std::vector<Vector2Int> GetNearEmptyList(TSVector position, Vector2Int& GoldsCenter, int radius) const;
  bool IsLiquidByPos(int x, int y) const;

  // --- objects by the ids of the map
  static ERoomObjType GetGoodType(int id);
  static bool IsMonster(int id);             // or a boss
  static bool IsBoss(int id) { return GetGoodType(id) == ERoomObjType::Boss; }
  static bool IsAssist(int id) { return GetGoodType(id) == ERoomObjType::Assist; }
  static bool IsDoor(int id) { return id == 10500 || id == 10502 || id == 10503; }
  static bool IsLiquid(int id) { return id >= 10600 && id <= 10699; }
  Ref<BaseEntity> CreateOneGoods(int GoodsID, int x, int y);
  Ref<BaseEntity> CreateGood(int goodID, int x, int y);
  Ref<NPCEntity> CreateNpc(int npcID, ERoomType roomType, int64_t uinID, const TUserTaskInfo& taskInfo);
  Ref<BaseEntity> CreateCage(int npcID, ERoomType roomType, int64_t uinID, const TUserTaskInfo& taskInfo);
  void KeepEntity(Ref<BaseEntity> entity) { baseEntitys.push_back(std::move(entity)); }   // ends with the map
  void CacheBullet(BulletBaseEntity& bullet);

 private:
  EventMgr mEventMgr;
  std::vector<Ref<CRoomInstance>> RoomInsts;
  std::vector<Ref<BaseEntity>> baseEntitys;
  std::vector<Ref<BulletBaseEntity>> CacheBullets;
  std::vector<std::string> PassedMapNames, HadBeenRoomNames;
  std::unique_ptr<CWayFinding> wayFinding;
};
