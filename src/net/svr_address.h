// The addresses of the lobby server: the configured one, and others that reconnects try in turn.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Each environment, such as the one for tests, has a lobby server of its own. The build decides which one the client
// uses. A development build reads it from a file, so that it can be changed.
class SvrEnvSetting {
 public:
  enum _svrEnv { DEV_ENV, TEST_ENV, RELEASE_ENV, PRERELEASE_ENV, VERIFY_ENV };
  static _svrEnv getDefaultEnv();  // the one of the build
  static int getSvrEnv();          // a _svrEnv, but the file may have any number
  static void setSvrEnv(int env);  // writes the file
  static std::string getSvrAddress();
  static int getSvrPort();

  // --- nothing here calls these
  static std::string getCacheIpPortFilePath();
  static bool isDevEnv() { return getSvrEnv() == DEV_ENV; }
  static bool isReleaseEnv() { return getSvrEnv() == RELEASE_ENV; }
};

struct IpPort {
  std::string ip;
  int32_t port = 0;
  int64_t saveTime = 0;     // Unix seconds
  int32_t apnType = 0;      // always 0
  std::string netWorkType;  // always "UNKNOWN"
};

// The list of addresses that reconnects try in turn. QVNetwork tells which of them work.
class IpPollManager {
 public:
  static IpPollManager& Instance();
  void Init(std::string hostUrl, int port, std::vector<IpPort> ipPortList, const std::string& cacheFilePath = "");
  IpPort GetNextIpPort();                                      // without an ip if the list is empty
  void SetCurrConnectIpPort(const std::string& ip, int port);  // the client is connected to this address
  // Data has come from this address. GetNextIpPort() returns it next, unless it is the configured one.
  void SetIpPortConnectSuccess(const std::string& ip, int port);
  void SaveIpPortToCache(IpPort address);
  int SearchIpPortIndex(const IpPort& address) const;  // in the list; -1: it isn't there
  void reset() { curIpPortIndex = 0; }                 // GetNextIpPort() begins at the start of the list

  std::string HostUrl;  // the configured address
  int Port = 0;
  std::vector<IpPort> vecPollIpPortList;    // the list
  std::vector<IpPort> vecCachedIpPortList;  // addresses that have worked, also on earlier days if there is a cache file
  IpPort connSucIpPort;                     // the last address to which the client was connected

  // --- nothing here calls these
  IpPort GetCacheMatchIpPort() const;  // a cached address that has worked within a day; without an ip: there is none
  const IpPort* CheckNetWorkTypeHasCacheIpPort(const std::string& type) const;  // a cached address; null: none

 private:
  void LoadCache();
  void WriteCache() const;
  std::string CACHE_FILE_PATH;  // empty: in memory only
  std::size_t curIpPortIndex = 0;
  bool cacheLoaded = false;
  static constexpr int MAX_CACHE_IP_PORT = 20;
  static constexpr int CACHE_EXPIRE_TIME = 86400;  // s
};
