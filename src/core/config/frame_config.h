// The product's fixed settings.
#pragma once

#include <cstdint>
#include <string>

struct FrameConfig {
  static constexpr int BaseVersionSpliter = 100'000;  // divides a resource version into the game's and its own
  static constexpr const char *AppName = "tulk", *BuildName = "", *AssetBundlesFolder = "AssetBundles";
  static constexpr bool ForceLoadfromAssetBundlesInEditor = false, EnableLogQueue = false, PopAlphaBgAct = false,
                        IsNewAlphaBGMethod = false;
  static constexpr float AlphaBgColor[4] = {0, 0, 0, 1};  // red, green, blue, alpha

  static const std::string& AppStoragePath();  // made when it is first asked for; ends with a separator
  static std::string LogFilePath();
  static std::string EditorAssetBundleFileRelativePath();  // where the editor was started

  // --- nothing here calls these
  static std::string GetPath(const std::string& defaut, const std::string& pathKey);  // from the stored settings
};

// Paths of pictures.
struct CommonDefines {
  static constexpr const char* MapObj_Base_Path = "Images/Map0101/Base/";           // and the kind of the object
  static constexpr const char* MapObj_Theme_Path = "Images/Map0101/Theme/{0}/{1}";  // theme, kind
  static constexpr const char* MapObj_Theme_Sky = "Images/Map0101/cubemaps/";       // and the theme
};

int64_t FreeSpace(const std::string& folder);

// What only phones have behind them.
struct Native {
  static inline int64_t (*GetAvailableSize)(const std::string& folder) = FreeSpace;  // bytes; a test may have less
  static void RestartApplication() {}

  // --- nothing here calls these
  // For calls into the phone's own system, which must know the calling thread where there is one.
  template <class Call>
  static auto JNICall(const Call& call) {
    return call();
  }
  static const char* GetNetWorkType() { return "UNKNOWN"; }
};
