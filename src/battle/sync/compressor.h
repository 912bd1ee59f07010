// Whole blocks as raw deflate streams, with nothing around them.
#pragma once

#include <string>
#include <string_view>

#include "battle/sync/serializer.h"

class Compressor {
 public:
  static constexpr std::size_t mostInflated = 16 << 20;  // battle messages are far smaller
  static std::string Compress(std::string_view data);
  static std::string Compress(const Serializer& serializer);
  static std::string Decompress(std::string_view data);  // a Failure when it is damaged, or larger than that
};
