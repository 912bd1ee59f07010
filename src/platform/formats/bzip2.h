// Packs bytes as a bzip2 stream, and unpacks one that begins somewhere in a file.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

std::string PackBzip2(std::string bytes);

class Bzip2Reader {
 public:
  Bzip2Reader(const std::string& path, int64_t start);
  ~Bzip2Reader();
  void Read(char* bytes, int size);  // all of them: fewer, or damaged ones, are a Failure

 private:
  struct Stream;
  std::unique_ptr<Stream> stream;
};
