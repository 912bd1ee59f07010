// Reads the map of a level, as the map editor writes it: two layers of the whole map, and a group of layers for each
// room. Each cell has the number of a tile, which stands for an object or a monster.
//
// The name of a group has the data of its room. For example, "start_0_9_9_1_1_0_2_0_0_0_0_1_3" means:
//
//   start     a label. The players begin in the room whose label contains "start"
//   0         the ERoomType
//   9_9       width and height of the room in cells, walls included
//   1_1       column and row of its upper left corner
//   0_2_0_0   cells up to the next room in the east, south, west and north; 0 on sides without a door
//   0_0_1_3   only in one name of a map, for the room map on the screen: column and row of the start room, and how many
//             columns and rows of rooms there are
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/level/vector2_int.h"
#include "platform/fixed.h"

// What the editor adds to an id for the number of its tile: object 10000 has the tile 10001, and monster 100101 the
// tile 200101. 0 is an empty cell.
namespace EditorTiles {
constexpr int objectOffset = 1, fighterOffset = 100000, pitOffset = 1100000;
}

enum class ERoomType { eRoomStart, eMonster, eRoomEnd, eBoss, eEvent, eShopping };
// What stands on a cell. Assist: somebody who helps the heroes. MonsterEco: a wild animal that can be tamed.
// NeutralTrap: a trap that fights. No id stands for an Event or a Tower.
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

// The objects of a room, or one wave of its monsters.
struct RoomLayerInfo {
  std::string LayerName;  // contains "obstacle" for the objects and doors, and "monster2" for the second wave
  CellGrid RoomLayerMap;  // the id of what stands on each cell of the room. 0: nothing
  int GetMapedID(int x, int y) const { return RoomLayerMap(x, y); }
};

struct CRoomTmxInfo {
  std::string RoomName;  // the whole name of the group, with all numbers. Unique in its map
  std::vector<RoomLayerInfo> roomLayerInfos;
  ERoomType RoomType = ERoomType::eRoomStart;
  int RoomWidth = 0, RoomHeight = 0;   // cells, walls included
  int RoomStartX = 0, RoomStartY = 0;  // column and row of the upper left corner, in the map
  int Corridor_E = 0, Corridor_S = 0, Corridor_W = 0, Corridor_N = 0;  // cells up to the next room. 0: no door there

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
  struct MiniMapLayout {                   // the room map on the screen, counted in rooms
    int nStart_X_Offset, nStart_Y_Offset;  // column and row of the start room
    int nX_Length, nY_Length;              // columns and rows
  };

  CellGrid mapBase1_floor, mapBase2_wall;                         // ids of floors, and of objects outside of rooms
  std::vector<std::shared_ptr<const CRoomTmxInfo>> RoomTmxInfos;  // from the upper left to the lower right
  std::optional<MiniMapLayout> miniMap;                           // empty: the file has none
  int MapWidth() const { return mapBase1_floor.Width(); }
  int MapHeight() const { return mapBase1_floor.Height(); }
};

// Some cells are pits. For each of them, this draws one of the pit's monsters by chance, in the order of the file.
// If the file is damaged, this logs an error and returns nothing. A room is logged and left out if its name can't be
// read or is taken already, or if it has no layer of objects. `file` is the name for the log.
std::optional<LevelMap> ReadLevelMap(std::string_view text, int themeID, std::string_view file = "a map");
