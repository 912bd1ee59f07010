#include "platform/engine/settings.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <utility>

#include "platform/failure.h"
#include "platform/formats/json.h"
#include "platform/text.h"

static std::string path;  // of the file; empty: nothing is saved
static std::map<std::string, Json, std::less<>> table;
static bool changed = false;  // since the file was last read or written

// A client that was killed in Write() has left its temporary file, "settings.1234", and there are secret keys in it.
// The number is that of the process. Files of processes that still run stay.
static void RemoveTemporaryFiles() {
  const std::filesystem::path settings = path;
  std::error_code ignored;
  std::filesystem::directory_iterator file(settings.parent_path(), ignored);
  for (; file != std::filesystem::directory_iterator(); file.increment(ignored)) {
    const std::filesystem::path found = file->path();
    if (found.stem() != settings.filename() || !found.has_extension()) continue;
    const int process = ParseInt(found.extension().string().substr(1)).value_or(0);
    if (process > 0 && kill(process, 0) != 0 && errno == ESRCH) std::filesystem::remove(found, ignored);
  }
}

void StoredSettings::Open(std::string file) {
  path = std::move(file);
  RemoveTemporaryFiles();
  table.clear();
  changed = false;
  std::error_code unreadable;
  if (!std::filesystem::exists(path, unreadable) && !unreadable) return;
  std::ifstream stream(path, std::ios::binary);
  std::ostringstream bytes;
  if (stream.is_open() && stream.peek() != EOF) bytes << stream.rdbuf();
  if (!stream.is_open() || stream.bad() || bytes.bad()) {
    try {  // ReportFailure needs an exception
      throw Failure("cannot be opened");
    } catch (...) { ReportFailure(("stored settings " + std::exchange(path, "")).c_str()); }
    return;
  }
  try {
    const Json stored = Json::Parse(bytes.str());
    if (!stored.IsObject()) throw Failure("no table");
    for (const auto& [name, value] : stored.Fields()) table[name] = value;
  } catch (...) {
    ReportFailure(("stored settings " + path).c_str());
    std::error_code ignored;
    std::filesystem::rename(path, path + ".damaged", ignored);
  }
}

std::string StoredSettings::Text(std::string_view name, std::string otherwise) {
  const auto found = table.find(name);
  return found == table.end() ? otherwise : found->second.Text(std::move(otherwise));
}

int64_t StoredSettings::Number(std::string_view name, int64_t otherwise) {
  const auto found = table.find(name);
  return found == table.end() ? otherwise : found->second.Long(otherwise);
}

static void Put(std::string_view name, Json value) {
  table.insert_or_assign(std::string(name), std::move(value));
  changed = true;
}

void StoredSettings::Set(std::string_view name, std::string value) { Put(name, std::move(value)); }
void StoredSettings::Set(std::string_view name, int64_t value) { Put(name, value); }
bool StoredSettings::Has(std::string_view name) { return table.contains(name); }

void StoredSettings::Delete(std::string_view name) {
  const auto found = table.find(name);
  if (found == table.end()) return;
  table.erase(found);
  changed = true;
}

// Waits until the file is on the disk. False: that has failed.
static bool SyncToDisk(const std::string& file) {
  const int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  const bool done = handle >= 0 && fsync(handle) == 0;
  close(handle);
  return done;
}

// Writes a temporary file, and then renames it. So if the device loses power, there is the old file or the new one, and
// never a half of it.
static void Write() {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  const std::string temporary = path + "." + std::to_string(getpid());   // another client may save at the same time
  close(open(temporary.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));  // only this user may read the keys in it
  {
    std::ofstream stream(temporary, std::ios::binary);
    stream << Json(Json::Members(table.begin(), table.end())).ToString();
    if (!stream.flush() || !SyncToDisk(temporary)) {
      std::filesystem::remove(temporary);
      throw Failure("cannot write " + temporary);
    }
  }
  std::filesystem::rename(temporary, path);
}

void StoredSettings::Save() {
  if (path.empty() || !changed) return;
  try {
    Write();
    changed = false;
  } catch (...) { ReportFailure("stored settings"); }
}
