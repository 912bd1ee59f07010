// A folder for files that are not complete yet. It goes with this object, also after a failure; what an earlier run has
// left there goes when it begins.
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
