// Zip archives.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/date_time.h"

// Reads an archive's files. Whatever is wrong with it is a Failure.
class ZipReader {
 public:
  explicit ZipReader(const std::string& path, const std::string& password = "");
  ~ZipReader();

  struct Entry {
    std::string name;  // with its folders
    uint64_t size;     // as the archive declares it
    bool isFile;
  };
  const std::vector<Entry>& Entries() const { return entries; }
  // In blocks, so that an entry that lies about its size costs no memory.
  void Read(std::size_t index, const std::function<void(std::string_view block)>& take) const;

 private:
  struct Archive;
  std::unique_ptr<Archive> archive;
  std::vector<Entry> entries;
};

struct ZipFile {
  std::string name, bytes;
  DateTime date;
};
std::string MakeZip(const std::vector<ZipFile>& files);
