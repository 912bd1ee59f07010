// Config blobs from a damaged download or a hostile server: the client reads them completely or refuses them.
#include <algorithm>
#include <cstdlib>

#include "config/blob.h"
#include "config/tables/constants.h"
#include "platform/failure.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  try {
    const ConfigBlob blob(std::string(reinterpret_cast<const char*>(data), size));
    // Each row can be found by its id, and its texts are UTF-8, which never has the byte 0xFF.
    for (const TGlobal& row : blob.config.reptGlobal) {
      const bool areTextsValid = std::ranges::count(row.sParam1, '\xFF') + std::ranges::count(row.sParam3, '\xFF') == 0;
      if (!areTextsValid || !blob.Find<TGlobal>(row.iID)) std::abort();
    }
    blob.UnknownFields(nullptr);
    if (!blob.config.reptGlobal.empty()) blob.UnknownFields(blob.config.reptGlobal.begin());
  } catch (const Failure&) {}
  return 0;
}
