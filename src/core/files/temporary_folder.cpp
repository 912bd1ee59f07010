/*
 * Ties a folder to an object's lifetime: errors throw at the start and are ignored at the end.
 */
#include "core/files/temporary_folder.h"

namespace fs = std::filesystem;

TemporaryFolder::TemporaryFolder(fs::path place) : path(std::move(place)) {
  fs::remove_all(path);
  fs::create_directories(path);
}

TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  fs::remove_all(path, ignored);
}
