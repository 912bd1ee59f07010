// Compresses bytes with bzip2, and reads such data from a file.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

std::string PackBzip2(std::string bytes);

class Bzip2Reader {
 public:
  Bzip2Reader(const std::string& path, int64_t offset);  // the compressed data begin at this offset in the file
  ~Bzip2Reader();
  void Read(char* bytes, int size);  // unpacks the next `size` bytes; throws a Failure if there are fewer

 private:
  struct Stream;
  std::unique_ptr<Stream> stream;
};
