// Makes a level's map file from a drawing of it, in which every letter is a cell:
//
//   # 10000              what a letter stands for: the id of an object
//   = 10502
//   a 101106 0 101104    the monster of the first wave, of the second one and so on; 0: none
//   p pit1               a monster that is drawn from this pit of the map's theme
//   w 10600 10200        a floor, and the object on it
//   grid 0 0 1 2         for the room map on the screen, counted in rooms: column and row of the start, and the size.
//                        May be missing
//   room start 0 0 0 9 8 label, ERoomType, column and row of the upper left corner, width and height, walls included.
//                        The label has no _
//   map                  the rows of cells follow
//   ##==.==##            a dot and a blank are empty
//
// Lines that begin with // are remarks.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "battle/level/map_file.h"

// Throws a Failure that names the mistake, and its line unless the map as a whole is wrong. `exists` tells whether the
// game has an object or a monster with this id; null: ids aren't checked.
std::string WriteLevelMap(std::string_view drawing, const std::function<bool(int id)>& exists = nullptr);

// --- parts of a map file

int EditorTile(int id);  // the number of the tile for an object or a monster
// The name of a room's group, from its label (in RoomName), type, place, size and corridors.
std::string WriteRoomName(const CRoomTmxInfo& room, const std::optional<LevelMap::MiniMapLayout>& roomMap = {});
