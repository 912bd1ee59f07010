// Makes application packages that name their sales channel, and patches from one package to the next.
#pragma once

#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "platform/formats/bzip2.h"

inline std::string RandomData(std::size_t size, unsigned seed) {  // random bytes
  std::mt19937 random(seed);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = char(random());
  return bytes;
}

// Adds the channel to a zip archive, as its comment. It can't have one before.
inline std::string AddChannel(std::string package, const std::string& mark) {
  package.resize(package.size() - 2);
  return package + char(mark.size()) + char(mark.size() >> 8) + mark;
}

inline std::string EncodeNumber(int64_t value) {  // in the format of the patches
  uint64_t bits = value < 0 ? uint64_t(1) << 63 | uint64_t(-value) : uint64_t(value);
  std::string bytes;
  for (int i = 0; i < 8; ++i, bits >>= 8) bytes += char(bits);
  return bytes;
}

struct PatchPiece {
  int64_t oldStart, length;  // bytes of the old file, to which the patch adds a difference
  int64_t addedLength;       // new bytes behind them; -1: the rest of the new file
};
inline std::string MakePatch(const std::string& before, const std::string& after, std::vector<PatchPiece> pieces) {
  std::string control, diff, extra;
  std::size_t at = 0;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    PatchPiece& piece = pieces[i];
    for (int64_t place = piece.oldStart; place < piece.oldStart + piece.length; ++place)
      diff += char(after[at++] - (place < int64_t(before.size()) ? before[std::size_t(place)] : 0));
    if (piece.addedLength < 0) piece.addedLength = int64_t(after.size() - at);
    extra += after.substr(at, std::size_t(piece.addedLength));
    at += std::size_t(piece.addedLength);
    const int64_t next = i + 1 < pieces.size() ? pieces[i + 1].oldStart : 0;
    control += EncodeNumber(piece.length) + EncodeNumber(piece.addedLength) +
               EncodeNumber(next - piece.oldStart - piece.length);
  }
  control = PackBzip2(control), diff = PackBzip2(diff), extra = PackBzip2(extra);
  return "BSDIFF40" + EncodeNumber(int64_t(control.size())) + EncodeNumber(int64_t(diff.size())) +
         EncodeNumber(int64_t(after.size())) + control + diff + extra;
}
