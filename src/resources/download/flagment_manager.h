// The fragments of one file that is being downloaded: what each has so far, who works on it, and how that is kept
// beside the file for the next start. Any thread.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>

struct DownFlagment {
  int mFlagmentIndex = 0;
  int mFlagmentSizeTotal = 0;  // bytes
  int mStartRange = 0;         // offset of the first one
  int mEndRange = 0;           // and of the last one
  int mDownloadedCount = 0;    // from the first one on; for others than who has claimed it: under the lock
  bool Downloading = false;    // claimed
};

class FlagmentManager {
 public:
  FlagmentManager() = default;  // none yet
  FlagmentManager(int fileSize, int flagmentSize) { Divide(fileSize, flagmentSize); }
  static int SizeOfFlagments(int fileSize);
  void Divide(int fileSize, int flagmentSize);

  // The first one that lacks something and is free; none when there is none, or all shall end.
  DownFlagment* fetchNextFlagment();
  void releaseFlagment(DownFlagment& flagment);
  void addDownloadCount(DownFlagment& flagment, int bytes);

  int getFlagmentCount() const;
  int getDownloadedCount() const;
  int getTotalSize() const;
  int getNetworkSpeed();  // KiB/s, anew each second

  // Little-endian numbers of 32 bits: a version, whose download it is, the count, and five of each fragment. Only what
  // holds together is read, and only for a partial file of that length.
  bool SerializeToFile(const std::string& path, int guid) const;
  bool DeserializeFromFile(const std::string& path, int guid, int64_t partialFile);

  void close();                // all who work on it end
  bool Pause(double seconds);  // of the client's clock; false: all shall end
  std::atomic<bool> Exit = false;

  // --- nothing here calls these
  int getDownloadingFlagmentCount() const;
  const DownFlagment* getFlagmentAt(int index) const;

 private:
  int Downloaded() const;
  mutable std::mutex lock;
  std::condition_variable ends;
  std::deque<DownFlagment> flagList;
  int lastDownloadedCount = 0, lastNetworkSpeed = 0;
  int64_t lastCountTime = 0;  // ns; 0: nobody has asked yet
};
