#include "platform/device.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <thread>

static std::string Variable(const char* name, const std::string& otherwise) {
  const char* const value = std::getenv(name);
  return value && *value ? value : otherwise;
}
// Where the programs of a user keep theirs: nobody else reads it, or lays something into our way.
static std::string UsersFolder(const char* name, const char* below) {
  return Variable(name, Variable("HOME", Variable("TMPDIR", "/tmp")) + below) + "/client";
}
std::string Folders::cache = UsersFolder("XDG_CACHE_HOME", "/.cache");
std::string Folders::persistent = Variable("CLIENT_DATA", UsersFolder("XDG_DATA_HOME", "/.local/share"));

static std::string ProcessorFact(const std::string& fact) {
  std::ifstream file("/proc/cpuinfo");
  for (std::string line; std::getline(file, line);) {
    const std::size_t colon = line.find(": ");
    if (line.starts_with(fact) && colon != line.npos) return line.substr(colon + 2);
  }
  return "";
}

// Nothing is drawn here, so there is no graphics device.
DeviceInfo DeviceInfo::Read() {
  utsname machine{};
  uname(&machine);
  DeviceInfo info;
  info.name = machine.nodename;
  info.model = machine.machine;
  info.system = std::string(machine.sysname) + " " + machine.release;
  info.processor = ProcessorFact("model name");
  info.processors = int(std::thread::hardware_concurrency());
  info.frequency = std::atoi(ProcessorFact("cpu MHz").c_str());
  info.memory = int(int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGE_SIZE) >> 20);
  return info;
}
