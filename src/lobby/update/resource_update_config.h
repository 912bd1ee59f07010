// Reads the text file "ResUpdate.cfg": the list of resource packs, which are zip archives with bundles, for each
// version of the game. It has three kinds of sections, in any order. Other lines are ignored.
//   [1000]                        a full pack, for version 1000 of the game
//   ResPkgMinVer = 100000001
//   ResPkgMaxVer = 100000005      the version of its bundles
//   FullResPkgUrl = https://…
//   FullResPkgCRC = 0123abcd
//   FullResPkgSize = 52428800     bytes
//
//   [100000003-100000005]         an increment: the changes from one version of the bundles to another
//   BaseGameVer = 1000            the version of the game
//   IncResPkgUrl, IncResPkgCRC and IncResPkgSize, as above
//
//   [5]                           a part of a pack, which nothing downloads
//   BaseGameVer = 1000
//   Index = 2
//   SubResPkgUrl, SubResPkgCRC and SubResPkgSize, as above
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct FullConfig {                                    // a full pack
  int BaseGameVersion = 0;                             // the version of the game: 1000
  int MinVersion = 1'000'001, MaxVersion = 1'000'001;  // MaxVersion: of the bundles in the pack
  std::string FullResourceUrl, FullResourceCrc;        // the check sum in hexadecimal digits
  int FullResourceSize = 0;                            // bytes
};
struct IncConfig {  // an increment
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
  void Parse(std::string text);  // if the text has no full pack, all lists stay empty
  void Clear() { *this = {}; }
  // The check sum of the text, in which "?" replaces all characters outside ASCII. 0: no text.
  uint32_t GetConfigCrc() const;

  // These return the first pack for this version of the game, or null.
  const FullConfig* FindFullConfig(int gameVersion) const;
  // Only an increment that has all changes from the installed version of the bundles to the newest one.
  const IncConfig* FindIncConfig(int gameVersion, int installed) const;
  int GetDownloadSize(int gameVersion, int installed) const;  // bytes, of the increment or else of the full pack

  std::vector<FullConfig> fullConfigList;
  std::vector<IncConfig> IncConfigList;
  std::vector<SubConfig> SubConfigList;

  // --- nothing here calls these
  const SubConfig* FindSubConfig(int gameVersion, int index) const;

 private:
  std::string _text;
};
