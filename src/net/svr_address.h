// Where the lobby server is: the configured address of an environment, and the addresses around it that reconnects try
// in turn.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class SvrEnvSetting {
 public:
  enum _svrEnv { DEV_ENV, TEST_ENV, RELEASE_ENV, PRERELEASE_ENV, VERIFY_ENV };
  static _svrEnv getDefaultEnv();  // by the build
  static int getSvrEnv();          // in development builds a file decides, and may hold any number
  static void setSvrEnv(int env);  // writes that file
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
  int64_t saveTime = 0;  // Unix seconds
  int32_t apnType = 0;
  std::string netWorkType;
};

class IpPollManager {
 public:
  static IpPollManager& Instance();
  void Init(std::string hostUrl, int port, std::vector<IpPort> ipPortList, const std::string& cacheFilePath = "");
  IpPort GetNextIpPort();  // empty without a list
  void SetCurrConnectIpPort(const std::string& ip, int port);
  void SetIpPortConnectSuccess(const std::string& ip, int port);  // GetNextIpPort goes on with it
  void SaveIpPortToCache(IpPort address);
  int SearchIpPortIndex(const IpPort& address) const;  // in the list, or -1
  void reset() { curIpPortIndex = 0; }

  std::string HostUrl;
  int Port = 0;
  std::vector<IpPort> vecPollIpPortList, vecCachedIpPortList;
  IpPort connSucIpPort;  // the last one that connected

  // --- nothing here calls these
  IpPort GetCacheMatchIpPort() const;                                           // that was good within a day
  const IpPort* CheckNetWorkTypeHasCacheIpPort(const std::string& type) const;  // or none

 private:
  void LoadCache();
  void WriteCache() const;
  std::string CACHE_FILE_PATH;  // empty: in memory only
  std::size_t curIpPortIndex = 0;
  bool cacheLoaded = false;
  static constexpr int MAX_CACHE_IP_PORT = 20, CACHE_EXPIRE_TIME = 86400;
};
