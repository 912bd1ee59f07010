// Cells of the game's data that are read in the middle of a fight: one that holds anything but numbers is reported and
// counts as empty, and the fight goes on.
#pragma once

#include <string_view>
#include <vector>

#include "platform/fixed.h"

std::vector<int> CellNumbers(std::string_view cell, char separator);
std::vector<FP> CellDecimals(std::string_view cell, char separator);
