// A folder for files that are not complete yet. The constructor empties it, in case an earlier run was killed, and the
// destructor deletes it.
#pragma once

#include <filesystem>

class TemporaryFolder {
 public:
  explicit TemporaryFolder(std::filesystem::path path);
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path path;
};
