#include "resources/download/check_sum.h"

#include <charconv>
#include <cstdio>

#include "platform/failure.h"
#include "platform/text.h"

uint32_t ParseCRC(const std::string& text) {
  const std::string_view digits = Trim(text);
  uint32_t crc = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), crc, 16);
  if (error != std::errc() || end != digits.data() + digits.size()) throw Failure("no check sum: " + text);
  return crc;
}

std::string Digits(uint32_t crc) {
  char text[9];
  std::snprintf(text, sizeof text, "%08X", crc);
  return text;
}
