/*
 * Decides which server the client talks to, and which addresses it tries. SvrEnvSetting picks an
 * environment from the build mode or, in a Dev build, from a file; the server's address and the
 * path of the cache file follow from it. IpPollManager hands out the addresses of its list in turn
 * and keeps the last saved one in the cache file. Init() has to come first, since it sets the list
 * and loads the cache. A successful connection only moves the position in the list; the cache
 * changes only through SaveIpPortToCache().
 */
#include "net/svr_address.h"

#include <algorithm>

#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/config/frame_game_config.h"
#include "core/files/file_util.h"
#include "core/time/time_util.h"

// --- the environment

static std::string EnvFolder() { return FrameApplication::StoragePath() + "Env/"; }
static std::string EnvFile() { return EnvFolder() + "dorn_svrenv"; }

SvrEnvSetting::_svrEnv SvrEnvSetting::getDefaultEnv() {
  switch (Build::mode) {
    case Build::BuildMode::Release: return Build::govVersion ? VERIFY_ENV : RELEASE_ENV;
    case Build::BuildMode::Preview: return PRERELEASE_ENV;
    case Build::BuildMode::Test: return TEST_ENV;
    default: return DEV_ENV;
  }
}

// Only a Dev build uses the file. The first call creates it with the default, and each call reads
// it again, so a change by setSvrEnv() counts from the next call on. If the file can't be opened,
// the default applies.
int SvrEnvSetting::getSvrEnv() {
  if (Build::mode != Build::BuildMode::Dev) return getDefaultEnv();
  if (!FileUtil::IsExistsFile(EnvFile())) setSvrEnv(getDefaultEnv());
  const FileUtil::Stream file = FileUtil::FileOpen(EnvFile(), std::ios::in | std::ios::binary);
  return file ? FileUtil::BrReadInt32(*file) : getDefaultEnv();
}

// The folder has to exist before the file is opened, as opening a file doesn't create it. The file
// holds the bare enum number, so renumbering the environments would change the meaning of files
// already written.
void SvrEnvSetting::setSvrEnv(int env) {
  FileUtil::CreateDirectory(EnvFolder());
  const FileUtil::Stream file = FileUtil::FileOpen(EnvFile(), std::ios::out | std::ios::trunc | std::ios::binary);
  if (file) FileUtil::BwWrite(*file, env);
}

static ServerAddress CurrentServer() {
  switch (SvrEnvSetting::getSvrEnv()) {
    case SvrEnvSetting::DEV_ENV: return FrameGameConfig::devSvr;
    case SvrEnvSetting::TEST_ENV: return FrameGameConfig::testSvr;
    case SvrEnvSetting::RELEASE_ENV: return FrameGameConfig::releaseSvr;
    case SvrEnvSetting::PRERELEASE_ENV: return FrameGameConfig::prereleaseSvr;
    case SvrEnvSetting::VERIFY_ENV: return FrameGameConfig::verifySvr;
    default: return {"", 443};  // the file has an unknown number, so the client can't connect
  }
}
std::string SvrEnvSetting::getSvrAddress() { return CurrentServer().address; }
int SvrEnvSetting::getSvrPort() { return CurrentServer().port; }

// The last three environments share one file, so a switch between them keeps the cached address.
// With an empty path, IpPollManager keeps the cache in memory only.
std::string SvrEnvSetting::getCacheIpPortFilePath() {
  switch (getSvrEnv()) {
    case DEV_ENV: return FrameApplication::StoragePath() + "poll_dev.conf";
    case TEST_ENV: return FrameApplication::StoragePath() + "poll_test.conf";
    case RELEASE_ENV:
    case PRERELEASE_ENV:
    case VERIFY_ENV: return FrameApplication::StoragePath() + "poll.conf";
    default: return "";  // as in CurrentServer()
  }
}

// --- addresses

static const std::string unknownNetwork = "UNKNOWN";  // the type of all networks: the client doesn't tell them apart

IpPollManager& IpPollManager::Instance() {
  static IpPollManager instance;
  return instance;
}

// May be called again, for example with a new list. The position in the list isn't reset, and the
// cache is read again only if its path has changed.
void IpPollManager::Init(std::string hostUrl, int port, std::vector<IpPort> ipPortList,
                         const std::string& cacheFilePath) {
  const bool isSameCache = cacheLoaded && cacheFilePath == CACHE_FILE_PATH;
  HostUrl = std::move(hostUrl);
  Port = port;
  CACHE_FILE_PATH = cacheFilePath;
  vecPollIpPortList = std::move(ipPortList);
  if (!isSameCache) LoadCache();
}

IpPort IpPollManager::GetNextIpPort() {
  if (vecPollIpPortList.empty()) return {};
  if (curIpPortIndex >= vecPollIpPortList.size()) curIpPortIndex = 0;  // Init() may have set a shorter list
  const IpPort next = vecPollIpPortList[curIpPortIndex];
  // With three addresses, index 2 returns the third one, and the next call begins again at 0.
  curIpPortIndex = (curIpPortIndex + 1) % vecPollIpPortList.size();
  return next;
}

void IpPollManager::SetCurrConnectIpPort(const std::string& ip, int port) {
  if (!ip.empty()) connSucIpPort.ip = ip, connSucIpPort.port = port;
}

// Makes the address that worked the next one to be handed out, and adds it to the list if it is
// missing. In a list A, B, C, success with B sets the index to 1; if B is HostUrl with Port, the
// index moves on to 2. An address that isn't found, such as an empty one, sets it to 0.
void IpPollManager::SetIpPortConnectSuccess(const std::string& ip, int port) {
  SetCurrConnectIpPort(ip, port);
  const IpPort address{.ip = ip, .port = port};
  if (!ip.empty() && SearchIpPortIndex(address) < 0) vecPollIpPortList.push_back(address);
  curIpPortIndex = std::size_t(std::max(SearchIpPortIndex(address), 0));
  if (ip == HostUrl && port == Port) GetNextIpPort();  // skips it: the first attempt goes there anyway
}

int IpPollManager::SearchIpPortIndex(const IpPort& address) const {
  const auto isSame = [&](const IpPort& other) { return other.ip == address.ip && other.port == address.port; };
  const auto found = std::ranges::find_if(vecPollIpPortList, isSame);
  return found == vecPollIpPortList.end() ? -1 : int(found - vecPollIpPortList.begin());
}

// --- the cache

// Keeps one address for each type of network. As all types are unknown, only the last address stays. If it hasn't
// changed, it is written again only after a day, with the new time.
void IpPollManager::SaveIpPortToCache(IpPort address) {
  if (vecCachedIpPortList.size() > MAX_CACHE_IP_PORT) vecCachedIpPortList.clear();
  address.saveTime = TimeUtil::GetLocationTimeStamp();
  address.netWorkType = unknownNetwork;
  address.apnType = 0;
  const auto old = std::ranges::find(vecCachedIpPortList, unknownNetwork, &IpPort::netWorkType);
  if (old == vecCachedIpPortList.end()) {
    vecCachedIpPortList.push_back(std::move(address));
  } else {
    const bool isFresh = address.saveTime - old->saveTime < CACHE_EXPIRE_TIME;
    // Returns without renewing saveTime, so the age counts from the first save of this address,
    // not from the latest. Another address replaces the old one at once.
    if (isFresh && old->ip == address.ip && old->port == address.port) return;
    *old = std::move(address);
  }
  if (!CACHE_FILE_PATH.empty()) WriteCache();
}

// Gives a default IpPort if nothing fresh is cached. An address saved at noon is gone at 13:00 the
// next day, even if it was saved again in the evening; the next save then stores it with a new
// time.
IpPort IpPollManager::GetCacheMatchIpPort() const {
  const int64_t now = TimeUtil::GetLocationTimeStamp();
  for (const IpPort& cached : vecCachedIpPortList) {
    const bool isFresh = now - cached.saveTime < CACHE_EXPIRE_TIME;
    if (cached.netWorkType == unknownNetwork && cached.apnType == 0 && isFresh) return cached;
  }
  return {};
}

// Ignores the age of the entry. The pointer is valid only until the cached list changes.
const IpPort* IpPollManager::CheckNetWorkTypeHasCacheIpPort(const std::string& type) const {
  const auto found = std::ranges::find(vecCachedIpPortList, type, &IpPort::netWorkType);
  return found == vecCachedIpPortList.end() ? nullptr : &*found;
}

// The order and the types of the fields must match LoadCache(), as the file has no names or
// version. If the file can't be opened, the address stays in memory only.
void IpPollManager::WriteCache() const {
  const FileUtil::Stream file = FileUtil::FileOpen(CACHE_FILE_PATH, std::ios::out | std::ios::trunc | std::ios::binary);
  if (!file) return;
  FileUtil::BwWrite(*file, int(vecCachedIpPortList.size()));
  for (const IpPort& address : vecCachedIpPortList) {
    FileUtil::BwWrite(*file, address.ip);
    FileUtil::BwWrite(*file, address.port);
    FileUtil::BwWrite(*file, int(uint32_t(address.saveTime)));  // 64 bits, the lower half first
    FileUtil::BwWrite(*file, int(address.saveTime >> 32));
    FileUtil::BwWrite(*file, address.apnType);
    FileUtil::BwWrite(*file, address.netWorkType);
  }
}

void IpPollManager::LoadCache() {
  // Set before the early returns, so a missing or damaged file also counts as loaded, and Init()
  // doesn't try it again.
  cacheLoaded = true;
  vecCachedIpPortList.clear();
  if (CACHE_FILE_PATH.empty() || !FileUtil::IsExistsFile(CACHE_FILE_PATH)) return;
  const FileUtil::Stream file = FileUtil::FileOpen(CACHE_FILE_PATH, std::ios::in | std::ios::binary);
  if (!file) return;
  const int count = FileUtil::BrReadInt32(*file);
  if (count > MAX_CACHE_IP_PORT) return;  // the file is damaged
  for (int i = 0; i < count; ++i) {
    IpPort address;
    const auto ip = FileUtil::BrReadString(*file);
    address.port = FileUtil::BrReadInt32(*file);
    // Read in a statement of its own, because the lower half comes first in the file. Without the
    // cast to uint32_t, a lower half of 0x80000000 would be negative, and the `|` below would set
    // all upper bits.
    const auto low = uint32_t(FileUtil::BrReadInt32(*file));
    address.saveTime = int64_t(FileUtil::BrReadInt32(*file)) << 32 | low;
    address.apnType = FileUtil::BrReadInt32(*file);
    const auto type = FileUtil::BrReadString(*file);
    // A file that ends too early stops the loop here, and the entries read before stay.
    if (!ip || !type) return;
    address.ip = *ip, address.netWorkType = *type;
    vecCachedIpPortList.push_back(std::move(address));
  }
}
