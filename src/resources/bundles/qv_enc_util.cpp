// How the tool that packs bundles disguises their files, and the folders of code updates. The client itself only skips
// the bytes in front of a bundle.
#include "resources/bundles/qv_enc_util.h"

#include <algorithm>

#include "core/files/file_util.h"
#include "platform/device.h"

bool QVEncUtil::IsEncryped(std::string_view bytes, std::size_t start) {
  return bytes.size() >= 2 * ENC_HEAD.size() && start < bytes.size() && bytes.substr(start).starts_with(ENC_HEAD);
}

void QVEncUtil::FillEncHead(std::string& bytes) {
  std::copy_n(ENC_HEAD.begin(), std::min(ENC_HEAD.size(), bytes.size()), bytes.begin());
}

void QVEncUtil::PackXorWithHead(std::string& bytes, std::size_t start, std::size_t end, std::string_view key) {
  if (key.empty()) return;
  for (std::size_t i = start; i < std::min(end, bytes.size()); ++i) bytes[i] ^= key[(i - start) % key.size()];
}

std::string QVEncUtil::DecryptBytesWithHead(std::string& bytes) {
  PackXorWithHead(bytes, ENC_HEAD.size(), bytes.size(), ENC_KEY);
  return bytes.size() < ENC_HEAD.size() ? "" : bytes.substr(ENC_HEAD.size());
}

const GameEnvironment& GameEnvironment::Instance() {
  static const Ref<GameEnvironment> packed = Assets::Load<GameEnvironment>("GameEnvironment");
  static const Ref<GameEnvironment> instance = packed ? packed : Make<GameEnvironment>();
  return *instance;
}

static std::string CreateFolder(std::string folder) {
  FileUtils::CreateDirectory(folder);
  return folder;
}
std::string GameEnvironment::StoragePath() { return CreateFolder(Folders::cache + "/" + GameRootPath()); }
std::string GameEnvironment::AssetRootPath() { return CreateFolder(StoragePath() + Instance().assetRootFolder); }
// Ends in "/Game/AssetsAssemblyFolder/". The missing slash is meant.
std::string GameEnvironment::AssemblyFolder() { return CreateFolder(AssetRootPath() + Instance().assemblyFolder); }
