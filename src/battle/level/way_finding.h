// Finds a short way across a room, nearly always the shortest. All devices of a team have to find the same way, so the
// order in which cells are tried must not change.
#pragma once

#include <vector>

#include "battle/forward.h"
#include "battle/level/map_file.h"
#include "platform/object.h"

struct CRoomNode {  // a cell
  bool isWall = false, isObstacle = false;
  int MapX = 0, MapY = 0;  // column and row in the room, despite the names
  bool IsBlocked() const { return isWall || isObstacle; }
};

class CRoomGrid {
 public:
  CRoomGrid() = default;
  explicit CRoomGrid(const CellGrid& objectIds);
  int Width() const { return _fW; }
  int Height() const { return _fH; }
  bool Contains(int x, int y) const { return x >= 0 && x < _fW && y >= 0 && y < _fH; }
  CRoomNode& At(int x, int y) { return nodes[std::size_t(y * _fW + x)]; }
  const CRoomNode& At(int x, int y) const { return nodes[std::size_t(y * _fW + x)]; }
  bool IsWallOrObstacle(int x, int y) const { return Contains(x, y) && At(x, y).IsBlocked(); }

 private:
  int _fW = 0, _fH = 0;
  std::vector<CRoomNode> nodes;  // row by row
};

class CWayFinding {
 public:
  void Init(Ref<CRoomInstance> room);  // to find ways in this room

  // The room cells on the way, without that of the start. Empty: both places are in the same cell, or there is no way.
  std::vector<Vector2Int> FindingPath(TSVector start, TSVector goal);
  const CRoomGrid& GetRoomGrid() const { return grid; }

  bool IsWall(Vector2Int cell) const { return !grid.Contains(cell.x, cell.y) || grid.At(cell.x, cell.y).isWall; }

  // --- nothing here calls these
  CRoomNode GetRoomNodeByPos(TSVector pos) const;
  void AddWall(Vector2Int cell, int radius) { SetWall(cell, radius, true); }
  void RemoveWall(Vector2Int cell, int radius) { SetWall(cell, radius, false); }
  Vector2Int GetNeighborNotWall(Vector2Int cell) const;  // (0, 0): there is none

 private:
  struct SearchNode {  // what a search knows about a cell
    int gCost = 0;     // 10 for each step from the start to this cell
    int hCost = 0;     // 10 for each step from here to the goal, if nothing were in the way
    int parent = 0;    // the cell before this one
    enum { eNew, eOpen, eClosed } state = eNew;
  };
  void SetWall(Vector2Int cell, int radius, bool isWall);
  int IndexOf(TSVector pos) const;  // of the place's cell in searchNodes
  Vector2Int CellOf(int index) const;

  Ref<CRoomInstance> room;
  CRoomGrid grid;
  std::vector<SearchNode> searchNodes;  // row by row. The last one is for a start outside of the grid
  std::vector<int> open;                // indices of the cells from which the search goes on
};
