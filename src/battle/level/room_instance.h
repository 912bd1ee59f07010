// One room while the battle runs: its doors and objects, its waves of monsters and its state.
#pragma once

#include <memory>
#include <vector>

#include "battle/forward.h"
#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"

class CRoomObjGoodEntity10300;
class CRoomObjGoodEntity10500;
enum class ERoomState { eUnknow, eInited, eFight, ePassed };

class CRoomInstance : public Object {
 public:
  int index = 0;                     // that monsters of the room carry as their RoomIndex
  int TotalLayer = 0, CurLayer = 0;  // waves
  bool Hidden = false;
  TSVector Offset;  // where its map begins in the world
  ERoomState RoomState() const { return state; }
  void SetRoomState(ERoomState value);
  void WaitAgain() { state = ERoomState::eInited; }  // windows show the room in play, and hear nothing of this one
  ERoomType RoomType() const { return RoomTmxInfo->RoomType; }
  const std::shared_ptr<const CRoomTmxInfo>& TmxInfo() const { return RoomTmxInfo; }
  int StartX() const { return RoomTmxInfo->RoomStartX; }
  int StartY() const { return RoomTmxInfo->RoomStartY; }
  int RoomWidth() const { return RoomTmxInfo->RoomWidth; }
  int RoomHeight() const { return RoomTmxInfo->RoomHeight; }
  int IndexEndX() const { return StartX() + RoomWidth(); }
  int IndexEndY() const { return StartY() + RoomHeight(); }
  bool IsMonstRoom() const { return RoomTmxInfo->IsMonsterRoom(); }
  bool IsBossRoom() const { return RoomTmxInfo->IsBossRoom(); }
  // By a portal, once nobody fights here. A map may be newer than the tables that say who waits in its lair.
  bool LeadsOn() const { return IsBossRoom() || RoomType() == ERoomType::eBoss; }
  std::vector<Ref<CRoomObjGoodEntity10500>> doorList;
  std::vector<Ref<BaseEntity>> entities;  // its other objects and its monsters

  // --- its waves (room_fight.cpp)
  bool CreateNextLayer();  // false: there was none left
  void OnMonsterDead();

  // --- building
  void SetRoomTmxInfo(std::shared_ptr<const CRoomTmxInfo> info);
  bool CreateRoomBase() { return CreateOneLayerMap("obstacle"); }
  bool CreateOneLayerMap(const std::string& sName);
  void SetDoorState(EDoorState doorState);
  void HideEntities(bool bHide);
  void Dispose();
  Ref<BaseEntity> AddMonsterToRoom(int nMonsterID, Vector2Int posCenter);  // on a map cell
  Ref<AssistCalledEntity> AddRoleToRoom(int goodsID, Vector2Int posCenter, Entity* callerEntity);

  // --- a boss appears (boss_entrance.cpp), or falls
  void OnEnterBossRoom();
  void SendCamFocusTarget(Entity& target);
  void SendCamFocusHost();  // back to one's own hero

  // --- who is here
  MonsterEntity* GetBossEntity() const;
  int GetCurRoomMonsterCount() const;  // hostile and alive
  std::vector<Ref<MonsterEntity>> GetCurRoomMonsters() const;
  std::vector<Ref<CRoomObjGoodEntity10300>> BoxesWithin(FP range, TSVector pos) const;  // unbroken ones

  // --- places (room_cells.cpp). Room cells count from the room's corner, map cells from the map's.
  Vector2Int GetRoomXY(TSVector pos) const;  // rounded; clamped to [0, size], both included
  Vector2Int GetRoomXY_NoClamp(TSVector pos) const;
  bool IsPosInRoom(TSVector pos) const;                   // with its walls
  bool IsPosInRoom(TSVector pos, TSVector offset) const;  // and so far from its sides
  bool IsPosInRoom(TSVector pos, FP offsetLeft, FP offsetRight, FP offsetUp, FP offsetDown) const;
  bool IsPosInRoomForHide(TSVector pos) const { return IsPosInRoom(pos, {-2, 0, -2}); }
  bool IsMapPosNothing(int x, int y) const;
  bool IsMapPosNothing(Vector2Int vi) const { return IsMapPosNothing(vi.x, vi.y); }
  bool IsInside(TSVector pos, FP margin = 0) const;  // between its walls and doors, and so far from them
  bool IsFree(TSVector pos) const;           // somebody can stand there: fixed objects may be larger than their cell
  TSVector NearestFree(TSVector pos) const;  // itself, or the middle of the nearest free cell
  Vector2Int GetCenterPos() const;
  TSVector GetRoomCenterWorldPos() const;
  std::vector<Vector2Int> GetRoundEmpty(TSVector pos, int size) const;
  std::vector<Vector2Int> GetNearEmptyList(TSVector pos, Vector2Int& GoldsCenter, int radius) const;
  std::vector<Vector2Int> GetRoundSideEmpty(TSVector pos, int size, int offset) const;
  void RandomItem(TSVector pos, int range, FP& endx, FP& endz) const;
  void RandomItem(const BaseEntity& entity, int range, FP& endx, FP& endz) const;
  Vector2Int RandomPosVec(int offset) const;
  TSVector RandomPosition(int offset) const;
  TSVector RandomPositionInRoom(int offset) const { return RandomPosition(offset); }
  Vector2Int RandomPosCenterVec(int offset) const;
  TSVector RandomItemSide(const BaseEntity& entity) const;
  Vector2Int RandomItemSide(TSVector posCenter, int size, int offset) const;
  TSVector RandomItemSides(const BaseEntity& entity, int rangemin, int rangemax) const;

  // --- nothing here calls these
  std::vector<Ref<Player>> GetCurRoomPlayers() const;

 private:
  void GuideAfterWave() const;  // tutorial.cpp
  Vector2Int InMap(Vector2Int roomCell) const { return {roomCell.x + StartX(), roomCell.y + StartY()}; }
  std::vector<Vector2Int> FreeCells(Vector2Int from, Vector2Int end) const;  // not in the first column and row

  std::shared_ptr<const CRoomTmxInfo> RoomTmxInfo;
  const CellGrid* _mappeddata = nullptr;  // the fixed object on each of its cells
  ERoomState state = ERoomState::eUnknow;
};
