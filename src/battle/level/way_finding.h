// Finds a short way across a room, nearly always the shortest. All devices of a team have to find the same one, so the
// order in which cells are tried must not change.
#pragma once

#include <vector>

#include "battle/forward.h"
#include "battle/level/map_file.h"
#include "platform/object.h"

struct CRoomNode {  // a cell
  bool isWall = false, isObstacle = false;
  int MapX = 0, MapY = 0;  // its column and row in the room
  bool IsBlocked() const { return isWall || isObstacle; }
};

class CRoomGrid {
 public:
  CRoomGrid() = default;
  explicit CRoomGrid(const CellGrid& rects);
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

  // The room cells from s to e, without the one at s. Empty: both are the same cell, or there is no way.
  std::vector<Vector2Int> FindingPath(TSVector s, TSVector e);
  const CRoomGrid& GetRoomGrid() const { return grid; }

  bool IsWall(Vector2Int cell) const { return !grid.Contains(cell.x, cell.y) || grid.At(cell.x, cell.y).isWall; }

  // --- nothing here calls these
  CRoomNode GetRoomNodeByPos(TSVector s) const;
  void AddWall(Vector2Int cell, int radius) { SetWall(cell, radius, true); }
  void RemoveWall(Vector2Int cell, int radius) { SetWall(cell, radius, false); }
  Vector2Int GetNeighborNotWall(Vector2Int cell) const;  // (0, 0): there is none

 private:
  struct SearchNode {                      // what a search knows about a cell
    int gCost = 0, hCost = 0, parent = 0;  // 10 for each cell from the start, and to the goal; the cell before this one
    enum { eNew, eOpen, eClosed } state = eNew;
  };
  void SetWall(Vector2Int cell, int radius, bool isWall);
  int IndexOf(TSVector pos) const;
  Vector2Int CellOf(int index) const;

  Ref<CRoomInstance> room;
  CRoomGrid grid;
  std::vector<SearchNode> searchNodes;  // by cell, row by row. The last one is for a start outside of the grid
  std::vector<int> open;                // cells to go on from
};
