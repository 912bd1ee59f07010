// How the tool that packs bundles disguises their files, and the folders of code updates. The client itself only skips
// the bytes in front of a bundle.
#pragma once

#include <string>
#include <string_view>

#include "platform/engine/assets.h"

struct QVEncUtil {
  static constexpr int64_t ENC_OFFSET = 2;  // bytes in front of a bundle's content
  static constexpr std::string_view ENC_HEAD{"\0\1\2\3", 4};
  static inline std::string ENC_KEY = "tulk";  // the packing tool has the same one

  // Combines the bytes from `start` to `end` with the key. Doing it again restores them.
  static void PackXorWithHead(std::string& bytes, std::size_t start, std::size_t end, std::string_view key);

  // --- nothing here calls these
  static bool IsEncryped(std::string_view bytes, std::size_t start);
  static void FillEncHead(std::string& bytes);
  static void PackXor(std::string& bytes) { PackXorWithHead(bytes, 0, bytes.size(), ENC_KEY); }
  static std::string DecryptBytesWithHead(std::string& bytes);  // changes `bytes`, too
  static std::string PackOffset(std::string_view bytes) { return std::string(ENC_OFFSET, '\0').append(bytes); }
};

// Names of folders and files. The package may bring this asset with other values. The functions create their folders.
struct GameEnvironment : Asset {
  std::string gameRootFolder = "Game", assetRootFolder = "/Assets", assetConfigFile = "AssetDatabase.manifest",
              assemblyFolder = "AssemblyFolder/", assemblyFile = "AssemblyFile";

  static const GameEnvironment& Instance();
  static std::string GameRootPath() { return Instance().gameRootFolder; }
  static std::string StoragePath();
  static std::string AssetRootPath();
  static std::string AssemblyFolder();  // ends in "/Game/AssetsAssemblyFolder/": the missing slash is meant
  static std::string AssemblyPath() { return AssemblyFolder() + Instance().assemblyFile; }

  // --- nothing here calls these
  static std::string AssetConfigPath() { return AssetRootPath(); }
};
