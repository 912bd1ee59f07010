#include "platform/device.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <thread>

static std::string EnvironmentVariable(const char* name, const std::string& defaultValue) {
  const char* const value = std::getenv(name);
  return value && *value ? value : defaultValue;
}
// Returns $XDG_CACHE_HOME/client or ~/.cache/client, for example. These folders belong to the user, so that nobody else
// can read the files, or put others in their place.
static std::string UserFolder(const char* variable, const char* belowHome) {
  return EnvironmentVariable(variable, EnvironmentVariable("HOME", EnvironmentVariable("TMPDIR", "/tmp")) + belowHome) +
         "/client";
}
std::string Folders::cache = UserFolder("XDG_CACHE_HOME", "/.cache");
std::string Folders::persistent = EnvironmentVariable("CLIENT_DATA", UserFolder("XDG_DATA_HOME", "/.local/share"));

// Returns "2400.000" for the field "cpu MHz", for example. Empty: the system doesn't tell.
static std::string ReadCpuInfo(const std::string& field) {
  std::ifstream file("/proc/cpuinfo");
  for (std::string line; std::getline(file, line);) {  // such as "cpu MHz : 2400.000"
    const std::size_t colon = line.find(": ");
    if (line.starts_with(field) && colon != line.npos) return line.substr(colon + 2);
  }
  return "";
}

DeviceInfo DeviceInfo::Read() {
  utsname machine{};
  uname(&machine);
  DeviceInfo info;
  info.name = machine.nodename;
  info.model = machine.machine;
  info.system = std::string(machine.sysname) + " " + machine.release;
  info.processor = ReadCpuInfo("model name");
  info.coreCount = int(std::thread::hardware_concurrency());
  info.processorMHz = std::atoi(ReadCpuInfo("cpu MHz").c_str());
  const int64_t memoryBytes = int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGE_SIZE);
  info.memoryMB = int(memoryBytes >> 20);
  return info;
}
