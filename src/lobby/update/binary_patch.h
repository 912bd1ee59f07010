// Builds a new application package from the installed one and a patch. The same package is published in several stores,
// and each store's copy has its own mark: the comment at the end of the package, which is a zip archive. Patches and
// check sums are made without this mark, so they fit the copies of all stores. Any thread.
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
  // For the developers: makes the patch for a new version. Holds both packages in memory.
  static void Create(const std::string& oldPackage, const std::string& newPackage, const std::string& patch);
  static std::optional<std::string> GetComment(const std::string& package);  // nullopt: the file is no package
  // Replaces the comment. nullopt: removes it.
  static void SetComment(const std::string& package, const std::optional<std::string>& comment);
  // Gives the downloaded package (uncommentPath) the mark of the installed one, and then moves it to fullPath.
  static void ResetComment(const std::string& localPackagePath, const std::string& uncommentPath,
                           const std::string& fullPath);
  static int GetCompositeSize() { return _compositeSize; }  // bytes that the current or last Apply() has written

 private:
  static inline std::atomic<int> _compositeSize = 0;
};

struct BsPatch {
  // args: old file, new file, patch. Failures are only written to the log: the new file's check sum tells the result.
  static void Patch(const std::vector<std::string>& args);
};

// The functions "…InThread" work on a thread of their own, and call `result` on the main thread. If the work fails, for
// example because a file can't be read, the check sum is 0.
struct BsdiffDelegate {
  using Paths = std::vector<std::string>;  // old package, new package, patch
  using Result = std::function<void(uint32_t crc)>;
  static uint32_t delegate_Patch(const Paths& pathList);  // returns the new package's check sum, without its mark
  static void delegate_PatchInThread(Paths pathList, Result result);
  static uint32_t delegate_GetModifiedCRC(const std::string& path);  // without the mark; 0: the path is empty
  static void delegate_GetModifiedCRCInThread(std::string path, Result result);
  static int delegate_GetCompositeSize() { return BinaryPatchUtility::GetCompositeSize(); }
};
