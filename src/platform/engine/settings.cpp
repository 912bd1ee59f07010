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
static std::map<std::string, Json, std::less<>> settings;
static bool hasChanges = false;  // since the file was last read or written

static bool IsRunning(int process) {
  constexpr int noSignal = 0;  // only tests whether the process exists
  return kill(process, noSignal) == 0 || errno != ESRCH;
}

// If a client was killed in Write(), it has left its temporary file behind, and there are secret keys in it. The file
// is called "settings.1234", with the number of the process. Files of processes that are still running stay.
static void RemoveTemporaryFiles() {
  const std::filesystem::path settingsFile = path;
  std::error_code ignored;
  std::filesystem::directory_iterator entry(settingsFile.parent_path(), ignored);
  for (; entry != std::filesystem::directory_iterator(); entry.increment(ignored)) {
    const std::filesystem::path file = entry->path();
    if (file.stem() != settingsFile.filename() || !file.has_extension()) continue;
    const int process = ParseInt(file.extension().string().substr(1)).value_or(0);
    if (process > 0 && !IsRunning(process)) std::filesystem::remove(file, ignored);
  }
}

void StoredSettings::Open(std::string file) {
  path = std::move(file);
  RemoveTemporaryFiles();
  settings.clear();
  hasChanges = false;
  std::error_code error;  // for example, if the folder may not be read
  const bool isMissing = !std::filesystem::exists(path, error) && !error;
  if (isMissing) return;

  std::ifstream stream(path, std::ios::binary);
  std::ostringstream bytes;
  // peek() sets bad() if the file can't be read. A folder, for example, can be opened like a file, but not read.
  if (stream.is_open() && stream.peek() != EOF) bytes << stream.rdbuf();
  if (!stream.is_open() || stream.bad() || bytes.bad()) {
    try {  // ReportFailure() needs an exception
      throw Failure("cannot be opened");
    } catch (...) { ReportFailure(("stored settings " + path).c_str()); }
    path.clear();  // so that Save() does nothing
    return;
  }

  try {
    const Json stored = Json::Parse(bytes.str());
    if (!stored.IsObject()) throw Failure("no table");
    for (const auto& [name, value] : stored.Fields()) settings[name] = value;
  } catch (...) {
    ReportFailure(("stored settings " + path).c_str());
    std::error_code ignored;
    std::filesystem::rename(path, path + ".damaged", ignored);
  }
}

std::string StoredSettings::Text(std::string_view name, std::string defaultValue) {
  const auto found = settings.find(name);
  return found == settings.end() ? defaultValue : found->second.Text(std::move(defaultValue));
}

int64_t StoredSettings::Number(std::string_view name, int64_t defaultValue) {
  const auto found = settings.find(name);
  return found == settings.end() ? defaultValue : found->second.Long(defaultValue);
}

static void SetValue(std::string_view name, Json value) {
  settings.insert_or_assign(std::string(name), std::move(value));
  hasChanges = true;
}

void StoredSettings::Set(std::string_view name, std::string value) { SetValue(name, std::move(value)); }
void StoredSettings::Set(std::string_view name, int64_t value) { SetValue(name, value); }
bool StoredSettings::Has(std::string_view name) { return settings.contains(name); }

void StoredSettings::Delete(std::string_view name) {
  const auto found = settings.find(name);
  if (found == settings.end()) return;
  settings.erase(found);
  hasChanges = true;
}

// Waits until the file is on the disk. False: that has failed.
static bool SyncToDisk(const std::string& file) {
  const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  const bool succeeded = descriptor >= 0 && fsync(descriptor) == 0;
  close(descriptor);
  return succeeded;
}

// Writes a temporary file, and then renames it. So if the device loses power, the old file or the new one is there, and
// never half a file.
static void Write() {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  const std::string temporary = path + "." + std::to_string(getpid());  // another client may save at the same time
  constexpr mode_t onlyThisUser = 0600;                                 // since there are secret keys in the file
  // Creates the file, since a std::ofstream can't set the permissions.
  close(open(temporary.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, onlyThisUser));
  {
    std::ofstream stream(temporary, std::ios::binary);
    stream << Json(Json::Members(settings.begin(), settings.end())).ToString();
    if (!stream.flush() || !SyncToDisk(temporary)) {
      std::filesystem::remove(temporary);
      throw Failure("cannot write " + temporary);
    }
  }
  std::filesystem::rename(temporary, path);
}

bool StoredSettings::Save() {
  if (path.empty()) return false;
  if (!hasChanges) return true;
  try {
    Write();
    hasChanges = false;
  } catch (...) { ReportFailure("stored settings"); }
  return !hasChanges;
}
