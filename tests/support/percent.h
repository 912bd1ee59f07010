// Changes of attributes in percent: ExcuteAttributes("Attack%", 25 * percent).
#pragma once

#include <cstdint>

constexpr int64_t percent = 100;  // attributes whose keys end with "%" are in ten-thousandths
