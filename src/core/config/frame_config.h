// The product's fixed settings.
#pragma once

#include <cstdint>
#include <string>

struct FrameConfig {
  static constexpr int BaseVersionSpliter = 100'000;  // resource version / this = version of the game that it is for
  static constexpr const char *AppName = "tulk", *BuildName = "", *AssetBundlesFolder = "AssetBundles";
  // Nothing reads these switches and the colour.
  static constexpr bool ForceLoadfromAssetBundlesInEditor = false, EnableLogQueue = false, PopAlphaBgAct = false,
                        IsNewAlphaBGMethod = false;
  static constexpr float AlphaBgColor[4] = {0, 0, 0, 1};  // red, green, blue, alpha

  // The application's own folder; ends with "/". The first call creates it, or falls back to the cache folder.
  static const std::string& AppStoragePath();
  static std::string LogFilePath();
  static std::string EditorAssetBundleFileRelativePath();  // the working directory: an absolute path

  // --- nothing here calls these
  // The path in the stored settings. If there is none, stores and returns the default.
  static std::string GetPath(const std::string& defaultPath, const std::string& pathKey);
};

// Paths of the pictures of a map's objects and sky.
struct CommonDefines {
  static constexpr const char* MapObj_Base_Path = "Images/Map0101/Base/";           // + the kind of the object
  static constexpr const char* MapObj_Theme_Path = "Images/Map0101/Theme/{0}/{1}";  // theme, kind
  static constexpr const char* MapObj_Theme_Sky = "Images/Map0101/cubemaps/";       // + the theme
};

int64_t FreeDiskSpace(const std::string& folder);  // bytes; 0 if it can't be found out

// Services that a phone's own system would provide.
struct Native {
  static inline int64_t (*GetAvailableSize)(const std::string& folder) = FreeDiskSpace;  // tests replace it
  static void RestartApplication() {}  // does nothing; Services::phone restarts the client

  // --- nothing here calls these
  // Wraps calls into the phone's own system, which has to know the calling thread. Here it only makes the call.
  template <class Call>
  static auto JNICall(const Call& call) {
    return call();
  }
  static const char* GetNetWorkType() { return "UNKNOWN"; }
};
