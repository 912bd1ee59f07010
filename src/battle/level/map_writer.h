// Makes a level's map file from a drawing of it, in which every letter is a cell:
//
//   # 10000              what a letter stands for
//   = 10502
//   a 101106 0 101104    the monster of the first wave, of the second one and so on; 0: none
//   p pit1               a monster that is drawn from this pit of the map's theme
//   w 10600 10200        a floor, and the object on it
//   grid 0 0 1 2         the start on the room map, and its size; may be missing
//   room start 0 0 0 9 8 label, type, upper left corner, width and height of each room, walls included
//   map
//   ##==.==##            a dot and a blank are empty
//
// Lines that begin with // are remarks.
#pragma once

#include <functional>
#include <string>
#include <string_view>

// Throws a Failure that names the mistake, and its line unless the map as a whole is wrong. `exists` tells whether the
// game has an object with this id; null: ids aren't checked.
std::string WriteLevelMap(std::string_view drawing, const std::function<bool(int)>& exists = nullptr);
