#include "platform/formats/bzip2.h"

#include <bzlib.h>

#include <cstdio>

#include "platform/failure.h"

std::string PackBzip2(std::string bytes) {
  unsigned size = unsigned(bytes.size() + bytes.size() / 100 + 600);  // bzip2 never needs more
  std::string packed(size, '\0');
  constexpr int blockSize = 9;                  // the largest, which packs best
  constexpr int verbosity = 0, workFactor = 0;  // no messages; the library's default
  const int result = BZ2_bzBuffToBuffCompress(packed.data(), &size, bytes.data(), unsigned(bytes.size()), blockSize,
                                              verbosity, workFactor);
  if (result != BZ_OK) throw Failure("cannot pack the data");
  packed.resize(size);
  return packed;
}

struct Bzip2Reader::Stream {
  FILE* file;                // null: it could not be opened
  BZFILE* packed = nullptr;  // reads from the file
  ~Stream() {
    int ignored;
    if (packed) BZ2_bzReadClose(&ignored, packed);
    if (file) fclose(file);
  }
};

Bzip2Reader::Bzip2Reader(const std::string& path, int64_t offset) : stream(new Stream{fopen(path.c_str(), "rb")}) {
  int error = BZ_IO_ERROR;
  if (stream->file && fseeko(stream->file, offset, SEEK_SET) == 0) {
    constexpr int verbosity = 0, saveMemory = 0;
    stream->packed = BZ2_bzReadOpen(&error, stream->file, verbosity, saveMemory, nullptr, 0);
  }
  if (error != BZ_OK) throw Failure("cannot unpack " + path);
}
Bzip2Reader::~Bzip2Reader() = default;

void Bzip2Reader::Read(char* bytes, int size) {
  int error;
  if (BZ2_bzRead(&error, stream->packed, bytes, size) != size) throw Failure("the packed data end, or are damaged");
}
