#include "resources/download/flagment_manager.h"

#include <algorithm>
#include <fstream>
#include <limits>
#include <vector>

#include "core/files/file_util.h"
#include "platform/clock.h"

// A "flagment" is a fragment of the file. Several threads download them. Larger files have larger fragments.
int FlagmentManager::SizeOfFlagments(int fileSize) {
  constexpr int KiB = 1024, MiB = 1024 * KiB;
  if (fileSize > 100 * MiB) return 8 * MiB;
  if (fileSize > 40 * MiB) return 4 * MiB;
  if (fileSize > 10 * MiB) return 2 * MiB;
  if (fileSize > 4 * MiB) return MiB;
  return std::min(fileSize, 512 * KiB);
}

void FlagmentManager::Divide(int fileSize, int flagmentSize) {
  const std::lock_guard hold(lock);
  flagList.clear();
  for (int64_t start = 0; start < fileSize; start += flagmentSize) {
    const int size = int(std::min<int64_t>(flagmentSize, fileSize - start));
    flagList.push_back({.mFlagmentIndex = int(flagList.size()),
                        .mFlagmentSizeTotal = size,
                        .mStartRange = int(start),
                        .mEndRange = int(start) + size - 1});
  }
}

// --- the threads' work

DownFlagment* FlagmentManager::fetchNextFlagment() {
  const std::lock_guard hold(lock);
  const auto next = std::ranges::find_if(flagList, [](const DownFlagment& one) {
    return !one.Downloading && one.mDownloadedCount < one.mFlagmentSizeTotal;
  });
  if (Exit || next == flagList.end()) return nullptr;
  next->Downloading = true;
  return &*next;
}

void FlagmentManager::releaseFlagment(DownFlagment& flagment) {
  const std::lock_guard hold(lock);
  flagment.Downloading = false;
}

void FlagmentManager::addDownloadCount(DownFlagment& flagment, int bytes) {
  const std::lock_guard hold(lock);
  flagment.mDownloadedCount += bytes;
}

void FlagmentManager::close() {
  const std::lock_guard hold(lock);
  Exit = true;
  ends.notify_all();
}

bool FlagmentManager::Pause(double seconds) {
  const int64_t until = Clock::Get().MonotonicNs() + int64_t(seconds * 1e9);
  std::unique_lock hold(lock);
  // Looks at the client's clock again and again: in tests and fast runs it is faster than the system's.
  constexpr std::chrono::milliseconds step{5};
  while (!Exit && Clock::Get().MonotonicNs() < until) ends.wait_for(hold, step);
  return !Exit;
}

// --- progress

int FlagmentManager::Downloaded() const {
  int count = 0;
  for (const DownFlagment& one : flagList) count += one.mDownloadedCount;
  return count;
}

int FlagmentManager::getDownloadedCount() const {
  const std::lock_guard hold(lock);
  return Downloaded();
}
int FlagmentManager::getTotalSize() const {
  const std::lock_guard hold(lock);
  return flagList.empty() ? 0 : flagList.back().mEndRange + 1;
}
int FlagmentManager::getFlagmentCount() const {
  const std::lock_guard hold(lock);
  return int(flagList.size());
}
int FlagmentManager::getDownloadingFlagmentCount() const {
  const std::lock_guard hold(lock);
  return int(std::ranges::count(flagList, true, &DownFlagment::Downloading));
}
const DownFlagment* FlagmentManager::getFlagmentAt(int index) const {
  const std::lock_guard hold(lock);
  return index >= 0 && index < int(flagList.size()) ? &flagList[std::size_t(index)] : nullptr;
}

int FlagmentManager::getNetworkSpeed() {
  constexpr int64_t second = 1'000'000'000;
  const std::lock_guard hold(lock);
  const int64_t now = std::max<int64_t>(Clock::Get().MonotonicNs(), 1), passed = now - lastCountTime;
  const int downloaded = Downloaded();
  if (lastCountTime != 0) {
    if (passed < second) return lastNetworkSpeed;
    lastNetworkSpeed = int(float((downloaded - lastDownloadedCount) / 1024) / (float(passed) / float(second)));
  }
  lastDownloadedCount = downloaded;
  lastCountTime = now;
  return lastNetworkSpeed;
}

// --- the stored table

constexpr int version = 2;
constexpr int numbersPerFlagment = 5;

bool FlagmentManager::SerializeToFile(const std::string& path, int guid) const {
  std::vector<int> numbers = {version, guid};
  {
    const std::lock_guard hold(lock);
    numbers.push_back(int(flagList.size()));
    for (const DownFlagment& one : flagList) {
      numbers.insert(numbers.end(), {one.mFlagmentIndex, one.mFlagmentSizeTotal, one.mStartRange, one.mEndRange,
                                     one.mDownloadedCount});
    }
  }
  std::string bytes;
  for (const int number : numbers) {
    for (int shift = 0; shift < 32; shift += 8) bytes += char(uint32_t(number) >> shift);
  }
  std::ofstream(path, std::ios::app);  // creates the file if it is missing
  // This mode overwrites the old table without clearing it first, in case the client is killed now.
  std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
  file.write(bytes.data(), std::streamsize(bytes.size()));
  file.close();
  return bool(file);
}

bool FlagmentManager::DeserializeFromFile(const std::string& path, int guid, int64_t partialFile) {
  std::string bytes;
  try {
    bytes = FileUtils::getDataFromFile(path).value_or("");
  } catch (const std::exception&) { return false; }
  std::vector<int> numbers;
  for (std::size_t at = 0; at + 4 <= bytes.size(); at += 4) {
    uint32_t number = 0;
    for (std::size_t i = 0; i < 4; ++i) number |= uint32_t(uint8_t(bytes[at + i])) << (8 * i);
    numbers.push_back(int(number));
  }
  constexpr std::size_t head = 3;  // version, guid and the number of fragments
  if (bytes.size() % 4 != 0 || numbers.size() <= head) return false;
  const int storedGuid = numbers[1], count = numbers[2];  // the version, numbers[0], isn't checked
  if (storedGuid != guid || count < 1 || numbers.size() != head + std::size_t(count) * numbersPerFlagment) return false;
  std::deque<DownFlagment> read;
  int64_t expectedStart = 0;  // each fragment begins where the one before has ended
  for (std::size_t at = head; at < numbers.size(); at += numbersPerFlagment) {
    const DownFlagment one{numbers[at], numbers[at + 1], numbers[at + 2], numbers[at + 3], numbers[at + 4]};
    if (one.mFlagmentIndex != int(read.size()) || one.mStartRange != expectedStart || one.mFlagmentSizeTotal < 1 ||
        one.mEndRange != expectedStart + one.mFlagmentSizeTotal - 1 || one.mDownloadedCount < 0 ||
        one.mDownloadedCount > one.mFlagmentSizeTotal || one.mEndRange == std::numeric_limits<int>::max())
      return false;
    expectedStart += one.mFlagmentSizeTotal;
    read.push_back(one);
  }
  if (expectedStart != partialFile) return false;
  const std::lock_guard hold(lock);
  flagList = std::move(read);
  return true;
}
