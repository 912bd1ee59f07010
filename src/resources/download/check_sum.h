// Check sums as servers write them: in hexadecimal digits.
#pragma once

#include <cstdint>
#include <string>

uint32_t ParseCRC(const std::string& text);  // a Failure for anything else
std::string Digits(uint32_t crc);            // 8 of them
