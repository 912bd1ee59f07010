// The table of a file that is being downloaded in fragments ("Flagments" in the names): how much of each has arrived,
// and which are being worked on. It is stored beside the file, so that the next start of the client can go on from
// there. Any thread.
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
  int mStartRange = 0;         // offset of its first byte in the file
  int mEndRange = 0;           // offset of its last byte
  int mDownloadedCount = 0;    // bytes, from the first one on. Only the thread that works on it reads this without lock
  bool Downloading = false;    // a thread is working on it
};

class FlagmentManager {
 public:
  FlagmentManager() = default;  // without fragments, until Divide() or DeserializeFromFile()
  FlagmentManager(int fileSize, int flagmentSize) { Divide(fileSize, flagmentSize); }
  static int SizeOfFlagments(int fileSize);  // bytes: larger files have larger fragments
  void Divide(int fileSize, int flagmentSize);

  // Claims the first incomplete fragment that no thread works on. Null: there is none, or close() was called.
  DownFlagment* fetchNextFlagment();
  void releaseFlagment(DownFlagment& flagment);
  void addDownloadCount(DownFlagment& flagment, int bytes);

  int getFlagmentCount() const;
  int getDownloadedCount() const;
  int getTotalSize() const;
  int getNetworkSpeed();  // KiB/s, measured once a second

  // Writes and reads the table. It has little-endian 32-bit numbers: a version, `guid`, which stands for the download,
  // the number of fragments, and the first five fields of each. `partialFile` is the length of the partial file.
  // Reading fails, and changes nothing, if the table is of another download, contradicts itself, or doesn't fit the
  // length of the partial file.
  bool SerializeToFile(const std::string& path, int guid) const;
  bool DeserializeFromFile(const std::string& path, int guid, int64_t partialFile);

  void close();                    // ends all threads of the download
  bool Pause(double seconds);      // waits; false: close() was called
  std::atomic<bool> Exit = false;  // close() was called

  // --- nothing here calls these
  int getDownloadingFlagmentCount() const;
  const DownFlagment* getFlagmentAt(int index) const;

 private:
  int Downloaded() const;
  mutable std::mutex lock;
  std::condition_variable ends;
  std::deque<DownFlagment> flagList;
  int lastDownloadedCount = 0, lastNetworkSpeed = 0;
  int64_t lastCountTime = 0;  // ns; 0: not measured yet
};
