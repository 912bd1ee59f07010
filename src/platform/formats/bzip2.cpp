#include "platform/formats/bzip2.h"

#include <bzlib.h>

#include <cstdio>

#include "platform/failure.h"

std::string PackBzip2(std::string bytes) {
  constexpr int largestBlocks = 9;                                    // pack best
  unsigned size = unsigned(bytes.size() + bytes.size() / 100 + 600);  // bzip2 never needs more
  std::string packed(size, '\0');
  if (BZ2_bzBuffToBuffCompress(packed.data(), &size, bytes.data(), unsigned(bytes.size()), largestBlocks, 0, 0) !=
      BZ_OK)
    throw Failure("cannot pack the data");
  packed.resize(size);
  return packed;
}

struct Bzip2Reader::Stream {
  FILE* file;
  BZFILE* packed;
  ~Stream() {
    int ignored;
    if (packed) BZ2_bzReadClose(&ignored, packed);
    if (file) fclose(file);
  }
};

Bzip2Reader::Bzip2Reader(const std::string& path, int64_t start) : stream(new Stream{fopen(path.c_str(), "rb")}) {
  int error = BZ_IO_ERROR;
  if (stream->file && fseeko(stream->file, start, SEEK_SET) == 0)
    stream->packed = BZ2_bzReadOpen(&error, stream->file, 0, 0, nullptr, 0);
  if (error != BZ_OK) throw Failure("cannot unpack " + path);
}
Bzip2Reader::~Bzip2Reader() = default;

void Bzip2Reader::Read(char* bytes, int size) {
  int error;
  if (BZ2_bzRead(&error, stream->packed, bytes, size) != size) throw Failure("the packed data end, or are damaged");
}
