// Which resource packs there are for which version of the game: the text file "ResUpdate.cfg", of sections like
//   [1000]
//   ResPkgMinVer = 100000001
//   ResPkgMaxVer = 100000005
//   FullResPkgUrl = https://…
//   FullResPkgCRC = 0123abcd
//   FullResPkgSize = 52428800
// Whatever stands between them is passed over.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct FullConfig {
  int BaseGameVersion = 0, MinVersion = 1'000'001, MaxVersion = 1'000'001;  // the last one is what the pack brings
  std::string FullResourceUrl, FullResourceCrc;                             // the check sum in hexadecimal digits
  int FullResourceSize = 0;                                                 // bytes
};
struct IncConfig {  // what has changed since the last pack
  int BaseGameVersion = 0, VersionFrom = 0, VersionTo = 0;
  std::string Url, Crc;
  int Size = 0;
};
struct SubConfig {  // a part of a pack
  int BaseGameVersion = 0, SubVersion = 0, nSubResIndex = 0;
  std::string Url, Crc;
  int Size = 0;
};

class ResourceUpdateConfigNew {
 public:
  void Load(const std::string& path);  // a missing file changes nothing
  void Save(const std::string& path) const;
  void Parse(std::string text);  // nothing is read when it names no full pack
  void Clear() { *this = {}; }
  uint32_t GetConfigCrc() const;  // of the text as it was read; 0 for none

  // The first that fits the game's version; null when there is none.
  const FullConfig* FindFullConfig(int gameVersion) const;
  const IncConfig* FindIncConfig(int gameVersion) const;
  int GetDownloadSize(int gameVersion) const;  // bytes

  std::vector<FullConfig> fullConfigList;
  std::vector<IncConfig> IncConfigList;
  std::vector<SubConfig> SubConfigList;

  // --- nothing here calls these
  const SubConfig* FindSubConfig(int gameVersion, int index) const;

 private:
  std::string _text;
};
