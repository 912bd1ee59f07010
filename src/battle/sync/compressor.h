// Packs data as a raw deflate stream, without the header and the checksum of zlib or gzip files.
#pragma once

#include <string>
#include <string_view>

#include "battle/sync/serializer.h"

class Compressor {
 public:
  static constexpr std::size_t maxInflatedSize = 16 << 20;  // bytes; battle messages are far smaller
  static std::string Compress(std::string_view data);
  static std::string Compress(const Serializer& serializer);
  // Throws a Failure if the data is damaged, or larger than maxInflatedSize when it is unpacked.
  static std::string Decompress(std::string_view data);
};
