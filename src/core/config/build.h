// How this build was made, and for whom.
#pragma once

#include <string>
#include <string_view>

class Build {
 public:
  enum class BuildMode { None, Dev, Test, Preview, Release };
  enum class Platform { Android, IOS, Windows, Editor };  // the last: a developer's machine, without ads and analytics
  // Host and tests choose them before the client starts.
  static inline BuildMode mode = BuildMode::Release;
  static inline Platform platform = Platform::Android;
  static inline std::string systemLanguage = "ChineseSimplified";  // as the device names it
  static bool IsDev() { return mode == BuildMode::Dev; }
  static bool IsPrevView() { return mode == BuildMode::Preview; }
  static bool IsTest() { return mode == BuildMode::Test; }
  static bool IsRelease() { return mode == BuildMode::Release; }
  static bool IsIOS() { return platform == Platform::IOS; }
  static bool IsAndroid() { return platform == Platform::Android; }
  static bool IsEditor() { return platform == Platform::Editor; }
  static constexpr bool govVersion = false, ActiveFirebase = false, IsServerMode = false;
  static inline bool IsChinaVer = false;  // tests look at both regions

  static inline std::string versionName = "1.0.4";  // of the application, as the host knows it
  static int versionNumber() { return ResloveVersionNumber(versionName); }

  // 1.2.3 is 100200003. Numbers wrap at 32 bits; parts that are missing or no numbers count as 0.
  static int ResloveVersionNumber(std::string_view versionName);
  static int SpellVersion(int mainVersion, int subVersion, int buildNo);
  static std::string ParseVersionName_IOS(int versionNumber);

  // --- nothing here calls these
  static int ParseVersionPart(int versionNumber, int max, int min);
  static std::string ParseVersionNameIOS(std::string_view versionNumber);  // a Failure for what is no number

 private:
  static constexpr int SegGfx = 100'000'000, SegMinor = 100'000;
};
