// Builds a new application package out of the installed one and a patch. The same package is handed out over many
// channels, each with its mark: the comment at the end of the package, which is a zip archive. Patches and check sums
// are of the package without it. Any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class BinaryPatchUtility {
 public:
  // The patch is in the format BSDIFF40. The new package gets the old one's mark.
  static void Apply(const std::string& input, const std::string& patch, const std::string& output);
  // For who hands new versions out. Both packages stay in memory meanwhile.
  static void Create(const std::string& oldPackage, const std::string& newPackage, const std::string& patch);
  static std::optional<std::string> GetComment(const std::string& package);  // none: it is no package
  static void SetComment(const std::string& package, const std::optional<std::string>& comment);
  // The downloaded package gets the installed one's mark, and its place.
  static void ResetComment(const std::string& localPackagePath, const std::string& uncommentPath,
                           const std::string& fullPath);
  static int GetCompositeSize() { return _compositeSize; }  // bytes that the patch under way has written

 private:
  static inline std::atomic<int> _compositeSize = 0;
};

struct BsPatch {
  static void Patch(const std::vector<std::string>& args);  // old file, new file, patch. Failures go to the log
};

// The results of what works on a thread of its own come on the main thread.
struct BsdiffDelegate {
  using Paths = std::vector<std::string>;  // old package, new package, patch
  using Result = std::function<void(uint32_t crc)>;
  static uint32_t delegate_Patch(const Paths& pathList);  // the new package's check sum, as below
  static void delegate_PatchInThread(Paths pathList, Result result);
  static uint32_t delegate_GetModifiedCRC(const std::string& path);  // without the mark; 0 for no path
  static void delegate_GetModifiedCRCInThread(std::string path, Result result);
  static int delegate_GetCompositeSize() { return BinaryPatchUtility::GetCompositeSize(); }
};
