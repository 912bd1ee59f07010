// The files with the lengths of clips, the bodies of figures and the collision layers: read completely or refused.
#include "battle/world/config_mgr.h"
#include "platform/failure.h"

template <class Read>
static void Try(const uint8_t* data, std::size_t size, Read read) {
  try {
    read(std::string(reinterpret_cast<const char*>(data), size));
  } catch (const Failure&) {}
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  Try(data, size, ConfigMgr::ReadAnimatorCfg);
  Try(data, size, ConfigMgr::ReadColliderCfg);
  Try(data, size, CustomPhysicsConfig::Read);
  return 0;
}
