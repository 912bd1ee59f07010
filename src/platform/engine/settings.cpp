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

static std::string path;
static std::map<std::string, Json, std::less<>> table;
static bool changed = false;  // since it was last read or written

// Whoever was killed in Write has left his file, with the keys in it. Others may be writing theirs, or be looking, too.
static void RemoveLeftovers() {
  const std::filesystem::path settings = path;
  std::error_code ignored;
  std::filesystem::directory_iterator file(settings.parent_path(), ignored);
  for (; file != std::filesystem::directory_iterator(); file.increment(ignored)) {
    const std::filesystem::path left = file->path();
    if (left.stem() != settings.filename() || !left.has_extension()) continue;
    const int process = ParseInt(left.extension().string().substr(1)).value_or(0);
    if (process > 0 && kill(process, 0) != 0 && errno == ESRCH) std::filesystem::remove(left, ignored);
  }
}

void StoredSettings::Open(std::string file) {
  path = std::move(file);
  RemoveLeftovers();
  table.clear();
  changed = false;
  std::error_code unreadable;
  if (!std::filesystem::exists(path, unreadable) && !unreadable) return;
  std::ifstream stream(path, std::ios::binary);
  std::ostringstream bytes;
  if (stream.is_open() && stream.peek() != EOF) bytes << stream.rdbuf();
  if (!stream.is_open() || stream.bad() || bytes.bad()) {  // nobody knows what is in it: this run leaves it alone
    try {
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

// Onto the disk, so that a power cut leaves the old file or the new one.
static bool Flush(const std::string& file) {
  const int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  const bool done = handle >= 0 && fsync(handle) == 0;
  close(handle);
  return done;
}

static void Write() {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  const std::string fresh = path + "." + std::to_string(getpid());   // another client may save, too
  close(open(fresh.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));  // there are keys among them
  {
    std::ofstream stream(fresh, std::ios::binary);
    stream << Json(Json::Members(table.begin(), table.end())).ToString();
    if (!stream.flush() || !Flush(fresh)) {
      std::filesystem::remove(fresh);
      throw Failure("cannot write " + fresh);
    }
  }
  std::filesystem::rename(fresh, path);
}

void StoredSettings::Save() {
  if (path.empty() || !changed) return;
  try {
    Write();
    changed = false;
  } catch (...) { ReportFailure("stored settings"); }
}
