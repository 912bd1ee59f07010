// Packs the sample game: write_content SOURCE TARGET. The rows of all files in config/ make up the config blob; every
// other file is packed as it stands, below the path by which the client asks for it.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <set>
#include <sstream>

#include "config/content_writer.h"
#include "platform/failure.h"

namespace fs = std::filesystem;

static std::string Read(const fs::path& path) {
  std::ostringstream bytes;
  bytes << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(bytes).str();
}

static void Write(const fs::path& path, const std::string& bytes) {
  fs::create_directories(path.parent_path());
  if (!(std::ofstream(path, std::ios::binary) << bytes)) throw Failure("cannot write " + path.string());
}

int main(int count, char** arguments) {
  if (count != 3) return std::cerr << "write_content SOURCE TARGET\n", 2;
  const fs::path source = arguments[1], target = arguments[2];
  std::set<fs::path> files;  // by name, so that every build packs the same bytes
  for (const auto& entry : fs::recursive_directory_iterator(source)) {
    if (entry.is_regular_file() && entry.path().parent_path() != source) files.insert(entry.path());
  }
  std::string config;
  bool failed = false;
  fs::remove_all(target);
  for (const fs::path& file : files) {
    const fs::path name = fs::relative(file, source);
    try {
      if (*name.begin() == "config") {
        config += WriteConfigBlob(Read(file));
      } else {
        Write(target / name, Read(file));
      }
    } catch (const std::exception& error) {
      std::cerr << file.string() << ": error: " << error.what() << "\n";
      failed = true;
    }
  }
  if (failed) return 1;
  Write(target / "DataTable/china/data.bytes", config);
  return 0;
}
