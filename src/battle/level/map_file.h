// Reads the map of a level, as the map editor writes it: two layers of the whole map, and a group of layers for each
// room. The group's name tells where the room is. Each cell has the id of an object.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/level/vector2_int.h"
#include "platform/fixed.h"

enum class ERoomType { eRoomStart, eMonster, eRoomEnd, eBoss, eEvent, eShopping };
// What stands on a cell. MonsterEco: animals that can be tamed. No id stands for an Event or a Tower.
enum class ERoomObjType { Empty, Goods, Monster, Boss, Event, Tower, MonsterEco, Assist, NeutralTrap };

// One number for each cell.
class CellGrid {
 public:
  CellGrid() = default;
  CellGrid(int width, int height) : width(width), height(height), cells(std::size_t(width) * std::size_t(height)) {}
  int Width() const { return width; }
  int Height() const { return height; }
  bool Contains(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
  int& operator()(int x, int y) { return cells.at(std::size_t(y) * std::size_t(width) + std::size_t(x)); }
  int operator()(int x, int y) const { return cells.at(std::size_t(y) * std::size_t(width) + std::size_t(x)); }
  auto begin() const { return cells.begin(); }
  auto end() const { return cells.end(); }

 private:
  int width = 0, height = 0;
  std::vector<int> cells;
};

struct RoomLayerInfo {
  std::string LayerName;
  CellGrid RoomLayerMap;  // by room cells
  int GetMapedID(int x, int y) const { return RoomLayerMap(x, y); }
};

struct CRoomTmxInfo {
  std::string RoomName;  // unique in its map
  std::vector<RoomLayerInfo> roomLayerInfos;
  ERoomType RoomType = ERoomType::eRoomStart;
  int RoomWidth = 0, RoomHeight = 0;  // cells, walls included
  int RoomStartX = 0, RoomStartY = 0;
  int Corridor_E = 0, Corridor_S = 0, Corridor_W = 0, Corridor_N = 0;  // cells to the next room on that side

  int CenterX() const { return RoomStartX + RoomWidth / 2; }
  int CenterY() const { return RoomStartY + RoomHeight / 2; }
  const RoomLayerInfo* GetBaseLayerInfo() const;                            // objects and doors; null: none
  int GetMonsterLayerCount() const;                                         // waves of monsters
  bool IsMonsterRoom() const;                                               // has monsters, whatever its RoomType says
  bool IsBossRoom() const;                                                  // has a boss
  bool IsStart() const { return RoomName.find("start") != RoomName.npos; }  // the players begin here
  bool IsValid(int x, int y) const { return x >= 0 && x < RoomWidth && y >= 0 && y < RoomHeight; }

  // --- nothing here calls these
  bool IsNormalRoom() const { return RoomType == ERoomType::eMonster; }
};

struct LevelMap {
  struct MiniMapLayout {                                         // the room map on the screen
    int nStart_X_Offset, nStart_Y_Offset, nX_Length, nY_Length;  // place of the start room, and size, in rooms
  };

  CellGrid mapBase1_floor, mapBase2_wall;                         // floors; objects that belong to no room
  std::vector<std::shared_ptr<const CRoomTmxInfo>> RoomTmxInfos;  // from the upper left to the lower right
  std::optional<MiniMapLayout> miniMap;                           // empty: the file has none
  int MapWidth() const { return mapBase1_floor.Width(); }
  int MapHeight() const { return mapBase1_floor.Height(); }
};

// A cell may be a pit: this draws one of its monsters by chance, in the order of the file. If the file is damaged, this
// logs an error and returns nothing. A room is logged and left out if its name is wrong or taken, or if it has no layer
// of objects. `file` is for the log.
std::optional<LevelMap> ReadLevelMap(std::string_view text, int themeID, std::string_view file = "a map");
