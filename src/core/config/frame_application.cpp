#include "core/config/frame_application.h"

#include <cstdlib>

std::string FrameApplication::DataPath() {
  const char* folder = std::getenv("CLIENT_DATA");
  return folder ? folder : "/tmp/client-data";
}
std::string FrameApplication::StoragePath() { return DataPath() + "/tulk/"; }
