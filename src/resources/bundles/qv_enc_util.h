// How the packing side disguises files, and where a code update lies. The client only needs the offset of bundles and
// the folders.
#pragma once

#include <string>
#include <string_view>

#include "platform/engine/assets.h"

struct QVEncUtil {
  static constexpr int64_t ENC_OFFSET = 2;  // bytes in front of what a bundle holds
  static constexpr std::string_view ENC_HEAD{"\0\1\2\3", 4};
  static inline std::string ENC_KEY = "tulk";  // the packing side has the same one

  // Doing it again undoes it.
  static void PackXorWithHead(std::string& bytes, std::size_t start, std::size_t end, std::string_view key);

  // --- nothing here calls these
  static bool IsEncryped(std::string_view bytes, std::size_t start);
  static void FillEncHead(std::string& bytes);
  static void PackXor(std::string& bytes) { PackXorWithHead(bytes, 0, bytes.size(), ENC_KEY); }
  static std::string DecryptBytesWithHead(std::string& bytes);  // which it changes, too
  static std::string PackOffset(std::string_view bytes) { return std::string(ENC_OFFSET, '\0').append(bytes); }
};

// Built in under its own name, or else with these values. The folders are made when they are asked for.
struct GameEnvironment : Asset {
  std::string gameRootFolder = "Game", assetRootFolder = "/Assets", assetConfigFile = "AssetDatabase.manifest",
              assemblyFolder = "AssemblyFolder/", assemblyFile = "AssemblyFile";

  static const GameEnvironment& Instance();
  static std::string GameRootPath() { return Instance().gameRootFolder; }
  static std::string StoragePath();
  static std::string AssetRootPath();
  static std::string AssemblyFolder();  // no separator stands between the last two names
  static std::string AssemblyPath() { return AssemblyFolder() + Instance().assemblyFile; }

  // --- nothing here calls these
  static std::string AssetConfigPath() { return AssetRootPath(); }
};
