// A room of the current map: its doors and objects, its waves of monsters, and whether it is fought for.
#pragma once

#include <memory>
#include <vector>

#include "battle/forward.h"
#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"

class BreakableBox;
class RoomDoor;
enum class ERoomState {
  eUnknow,  // not built yet
  eInited,  // no fight yet
  eFight,   // the heroes are shut in with its monsters
  ePassed   // cleared
};

class CRoomInstance : public Object {
 public:
  int index = 0;  // in CMapMgr::GetRoomInsts(). Its monsters have it as RoomIndex
  // Waves of monsters: all, and the current one, from 1. CurLayer 0: none has come yet; TotalLayer + 1: all are over.
  int TotalLayer = 0, CurLayer = 0;
  bool Hidden = false;  // the heroes fight in another room
  TSVector Offset;      // the place of the map's first cell in the world
  ERoomState RoomState() const { return state; }
  void SetRoomState(ERoomState value);
  // Its monsters wait for the next visit. Windows aren't told: they only show the state of the current room.
  void ResetForNextVisit() { state = ERoomState::eInited, areMonstersWaiting = true; }
  ERoomType RoomType() const { return RoomTmxInfo->RoomType; }
  const std::shared_ptr<const CRoomTmxInfo>& TmxInfo() const { return RoomTmxInfo; }
  int StartX() const { return RoomTmxInfo->RoomStartX; }
  int StartY() const { return RoomTmxInfo->RoomStartY; }
  int RoomWidth() const { return RoomTmxInfo->RoomWidth; }
  int RoomHeight() const { return RoomTmxInfo->RoomHeight; }
  int IndexEndX() const { return StartX() + RoomWidth(); }
  int IndexEndY() const { return StartY() + RoomHeight(); }
  bool IsMonstRoom() const { return areMonstersWaiting || RoomTmxInfo->IsMonsterRoom(); }
  bool HasFight() const {  // a fight is on, or begins when the heroes come in
    return state == ERoomState::eFight || (state != ERoomState::ePassed && IsMonstRoom());
  }
  bool IsBossRoom() const { return RoomTmxInfo->IsBossRoom(); }
  // True: when the room is cleared, a portal to the next map opens here. The room's type counts, too: if the tables
  // lack the boss of a newer map, the heroes still have to get on.
  bool IsExitRoom() const { return IsBossRoom() || RoomType() == ERoomType::eBoss; }
  std::vector<Ref<RoomDoor>> doorList;
  std::vector<Ref<BaseEntity>> entities;  // the other objects, and monsters

  // --- its waves (room_fight.cpp)
  bool CreateNextLayer();  // false: there is no wave left, or it can't be created
  void OnMonsterDead();    // after the last monster of a wave comes the next one, or the room is won

  // --- building
  void SetRoomTmxInfo(std::shared_ptr<const CRoomTmxInfo> info);
  bool CreateRoomBase() { return CreateOneLayerMap("obstacle"); }
  bool CreateOneLayerMap(const std::string& sName);  // the objects or monsters of this layer of the map file
  void SetDoorState(EDoorState doorState);
  void HideEntities(bool bHide);  // the doors, things and monsters
  void Dispose();
  Ref<BaseEntity> AddMonsterToRoom(int nMonsterID, Vector2Int posCenter);  // or an object, on this map cell
  Ref<AssistCalledEntity> AddRoleToRoom(int goodsID, Vector2Int posCenter, Entity* callerEntity);  // a helper

  // --- the entrance of a boss (boss_entrance.cpp), and his end
  void OnEnterBossRoom();
  void SendCamFocusTarget(Entity& target);  // the camera looks at the target, which poses
  void SendCamFocusHost();                  // back to the player's hero

  // --- who is here
  MonsterEntity* GetBossEntity() const;                        // also a dead one; null: the room never had one
  int GetCurRoomMonsterCount() const;                          // alive and hostile
  std::vector<Ref<MonsterEntity>> GetCurRoomMonsters() const;  // alive
  std::vector<Ref<BreakableBox>> BoxesWithin(FP range, TSVector pos) const;  // unbroken ones

  // --- places (room_cells.cpp). Room cells are counted from the upper left corner of the room, map cells from that of
  // the map.
  // The nearest room cell. Beyond the right or lower wall, this is the column or row behind the last one.
  Vector2Int GetRoomXY(TSVector pos) const;
  Vector2Int GetRoomXY_NoClamp(TSVector pos) const;  // rounded down; may be anywhere outside of the room
  // True: the place is in the room, and farther from its sides than the offsets. With negative offsets, it may also be
  // so far outside. The middle of a cell in the left or upper wall doesn't count as in the room.
  bool IsPosInRoom(TSVector pos) const;
  bool IsPosInRoom(TSVector pos, TSVector offset) const;
  bool IsPosInRoom(TSVector pos, FP offsetLeft, FP offsetRight, FP offsetUp, FP offsetDown) const;
  bool IsPosInRoomForHide(TSVector pos) const { return IsPosInRoom(pos, {-2, 0, -2}); }
  bool IsMapPosNothing(int x, int y) const;  // a room cell on which the map has no object; outside: false
  bool IsMapPosNothing(Vector2Int vi) const { return IsMapPosNothing(vi.x, vi.y); }
  bool IsInsideWalls(TSVector pos, FP margin = 0) const;  // within its walls and doors, and at least so far from them
  bool IsFree(TSVector pos) const;  // inside, and no object is in the way. Some objects are larger than their cell
  TSVector NearestFree(TSVector pos) const;  // this place, or the middle of the nearest free cell
  Vector2Int GetCenterPos() const;
  TSVector GetRoomCenterWorldPos() const;

  // Free map cells in the square around a place. The square reaches so many cells to the left and up, and one less to
  // the right and down.
  std::vector<Vector2Int> GetRoundEmpty(TSVector pos, int size) const;
  // Free map cells in a similar square, which grows until it has one; empty: the room has none. Also gives the map cell
  // of the place.
  std::vector<Vector2Int> GetNearEmptyList(TSVector pos, Vector2Int& GoldsCenter, int radius) const;
  // Free map cells that are `size` columns or rows away, on the edge of a square around the place, and at least
  // `offset` cells from the sides of the room.
  std::vector<Vector2Int> GetRoundSideEmpty(TSVector pos, int size, int offset) const;

  // A random free cell. If there is none nearby, these return the place itself, unless they say otherwise.
  void RandomItem(TSVector pos, int range, FP& endx, FP& endz) const;  // from GetRoundEmpty(), or a larger square
  void RandomItem(const BaseEntity& entity, int range, FP& endx, FP& endz) const;
  // A room cell anywhere, if possible so far from the sides; none free: the middle.
  Vector2Int RandomPosVec(int offset) const;
  TSVector RandomPosition(int offset) const;  // the same as a place in the world
  TSVector RandomPositionInRoom(int offset) const { return RandomPosition(offset); }
  // The first free room cell that is no more than `offset` cells from the middle. If there is none, and always for
  // offset 0: a random one.
  Vector2Int RandomPosCenterVec(int offset) const;
  TSVector RandomItemSide(const BaseEntity& entity) const;                    // two cells away
  Vector2Int RandomItemSide(TSVector posCenter, int size, int offset) const;  // a cell of GetRoundSideEmpty()
  // From rangemin to rangemax cells away, or farther; none free: anywhere.
  TSVector RandomItemSides(const BaseEntity& entity, int rangemin, int rangemax) const;

  // --- the living heroes who are here
  std::vector<Ref<Player>> GetCurRoomPlayers() const;

 private:
  void ShowTutorialAfterWave() const;  // tutorial.cpp
  Vector2Int ToMapCell(Vector2Int roomCell) const { return {roomCell.x + StartX(), roomCell.y + StartY()}; }
  // Map cells for a range of room cells without its end. The first column and row are walls, and left out.
  std::vector<Vector2Int> FreeCells(Vector2Int from, Vector2Int end) const;

  std::shared_ptr<const CRoomTmxInfo> RoomTmxInfo;
  const CellGrid* _mappeddata = nullptr;  // the id of the object on each room cell; 0: none
  ERoomState state = ERoomState::eUnknow;
  bool areMonstersWaiting = false;  // ResetForNextVisit() was called, perhaps for a room that had no monsters
};
