// Makes application packages that name their sales channel, and patches from one package to the next.
#pragma once

#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "platform/formats/bzip2.h"

inline std::string RandomData(std::size_t size, unsigned seed) {
  std::mt19937 random(seed);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = char(random());
  return bytes;
}

// Adds the channel to a zip archive, as its comment. The archive must not have a comment yet: then it ends with the
// comment's length in 2 bytes, which is 0.
inline std::string AddChannel(std::string package, const std::string& channel) {
  package.resize(package.size() - 2);
  return package + char(channel.size()) + char(channel.size() >> 8) + channel;
}

// In the format of the patches: 8 bytes, the lowest first, with the sign in the highest bit.
inline std::string EncodeNumber(int64_t value) {
  uint64_t bits = value < 0 ? uint64_t(1) << 63 | uint64_t(-value) : uint64_t(value);
  std::string bytes;
  for (int i = 0; i < 8; ++i, bits >>= 8) bytes += char(bits);
  return bytes;
}

struct PatchPiece {
  int64_t oldStart, length;  // bytes of the old file, to which the patch adds a difference
  int64_t addedLength;       // new bytes behind them; -1: the rest of the new file
};
// Returns a patch that makes the new file of the old one. The pieces tell which parts of the old file are used again,
// in the order of the new file. A piece may reach beyond the end of the old file: zeros count there.
inline std::string MakePatch(const std::string& oldFile, const std::string& newFile, std::vector<PatchPiece> pieces) {
  // The three parts of a patch: the lengths and jumps, the differences, and the new bytes.
  std::string control, diff, extra;
  std::size_t newPosition = 0;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    PatchPiece& piece = pieces[i];
    for (int64_t oldPosition = piece.oldStart; oldPosition < piece.oldStart + piece.length; ++oldPosition) {
      const char oldByte = oldPosition < int64_t(oldFile.size()) ? oldFile[std::size_t(oldPosition)] : '\0';
      diff += char(newFile[newPosition++] - oldByte);
    }
    if (piece.addedLength < 0) piece.addedLength = int64_t(newFile.size() - newPosition);
    extra += newFile.substr(newPosition, std::size_t(piece.addedLength));
    newPosition += std::size_t(piece.addedLength);
    const int64_t nextOldStart = i + 1 < pieces.size() ? pieces[i + 1].oldStart : 0;  // the last jump has no effect
    const int64_t jump = nextOldStart - (piece.oldStart + piece.length);              // in the old file
    control += EncodeNumber(piece.length) + EncodeNumber(piece.addedLength) + EncodeNumber(jump);
  }
  control = PackBzip2(control), diff = PackBzip2(diff), extra = PackBzip2(extra);
  return "BSDIFF40" + EncodeNumber(int64_t(control.size())) + EncodeNumber(int64_t(diff.size())) +
         EncodeNumber(int64_t(newFile.size())) + control + diff + extra;
}
