// Zip archives.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/date_time.h"

// Reads the files of an archive. All functions throw a Failure if the archive is damaged or the password is wrong.
class ZipReader {
 public:
  explicit ZipReader(const std::string& path, const std::string& password = "");
  ~ZipReader();

  struct Entry {
    std::string name;  // with its folders: "maps/level1.tmx"
    uint64_t size;     // unpacked, as the archive says. It may be wrong
    bool isFile;       // false: a folder
  };
  const std::vector<Entry>& Entries() const { return entries; }
  // Unpacks an entry, and calls onBlock() with one block of it after the other. So an entry that is much larger than
  // the archive says can't use up the memory.
  void Read(std::size_t index, const std::function<void(std::string_view block)>& onBlock) const;

 private:
  struct Archive;
  std::unique_ptr<Archive> archive;
  std::vector<Entry> entries;
};

struct ZipFile {
  std::string name, bytes;
  DateTime date = {};
};
std::string MakeZip(const std::vector<ZipFile>& files);  // returns the archive's bytes
