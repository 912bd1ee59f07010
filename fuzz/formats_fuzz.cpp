// JSON texts of other services, UTF-8 texts and archives. Damaged ones are refused. A text that was read and written
// again stays the same from then on.
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/failure.h"
#include "platform/formats/json.h"
#include "platform/formats/zip.h"
#include "platform/text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  try {
    const std::string text = Json::Parse(bytes).ToString();
    if (Json::Parse(text).ToString() != text) std::abort();
  } catch (const Failure&) {}

  const std::string valid = ToUtf8(ToUtf16(bytes));
  if (ToUtf8(ToUtf16(valid)) != valid) std::abort();

  static const int file = memfd_create("archive", 0);
  static const std::string path = "/proc/self/fd/" + std::to_string(file);
  if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
  try {
    const ZipReader archive(path, "password");
    constexpr std::size_t maxUnpacked = 1 << 24;  // bytes. A small archive may contain far more
    std::size_t unpacked = 0;
    for (std::size_t i = 0; i < archive.Entries().size(); ++i) {
      archive.Read(i, [&](std::string_view block) {
        unpacked += block.size();
        if (unpacked > maxUnpacked) throw Failure("enough");
      });
    }
  } catch (const Failure&) {}
  return 0;
}
