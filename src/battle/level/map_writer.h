// Makes a level's map file from a drawing of it, in which every letter is a cell:
//
//   # 10000              what a letter stands for
//   = 10502
//   a 101106 0 101104    monsters: who stands there in the first wave, in the second and so on; 0: nobody
//   p pit1               one of the monsters of a pit of the stage
//   w 10600 10200        a floor first, where the thing stands on one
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

// A Failure names the line that is wrong. Whoever knows what the game has lets nothing else stand there.
std::string WriteLevelMap(std::string_view drawing, const std::function<bool(int)>& exists = nullptr);
