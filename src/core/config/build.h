// What kind of build this is: its environment, platform, region and version.
#pragma once

#include <string>
#include <string_view>

class Build {
 public:
  enum class BuildMode { None, Dev, Test, Preview, Release };
  enum class Platform { Android, IOS, Windows, Editor };  // Editor: a developer's machine, without ads and analytics

  // --- the host and tests set these three before the client starts
  static inline BuildMode mode = BuildMode::Release;
  static inline Platform platform = Platform::Android;
  static inline std::string systemLanguage = "ChineseSimplified";  // the device's name for its language

  static bool IsDev() { return mode == BuildMode::Dev; }
  static bool IsPrevView() { return mode == BuildMode::Preview; }
  static bool IsTest() { return mode == BuildMode::Test; }
  static bool IsRelease() { return mode == BuildMode::Release; }
  static bool IsIOS() { return platform == Platform::IOS; }
  static bool IsAndroid() { return platform == Platform::Android; }
  static bool IsEditor() { return platform == Platform::Editor; }
  static constexpr bool govVersion = false;                            // true: skips updates and connects to verifySvr
  static constexpr bool ActiveFirebase = false, IsServerMode = false;  // nothing reads them
  static inline bool IsChinaVer = false;                               // only tests change it

  static inline std::string versionName = "1.0.8";  // of the application; the host may set it
  static int versionNumber() { return ResloveVersionNumber(versionName); }

  // "1.2.3" becomes 100200003. A part that is missing or isn't a number counts as 0. Major versions from 22 on don't
  // fit in 32 bits, and wrap.
  static int ResloveVersionNumber(std::string_view versionName);
  static int SpellVersion(int mainVersion, int subVersion, int buildNo);
  static std::string ParseVersionName_IOS(int versionNumber);  // 100200003 becomes "1.2.3"

  // --- nothing here calls these
  // versionNumber % modulus / divisor. With 100000000 and 100000, this is the minor version. 0 leaves out the step.
  static int ParseVersionPart(int versionNumber, int modulus, int divisor);
  // ParseVersionName_IOS for a number in a text. Throws a Failure if the text isn't a number.
  static std::string ParseVersionNameIOS(std::string_view versionNumber);

 private:
  static constexpr int SegGfx = 100'000'000, SegMinor = 100'000;  // weights of the major and the minor version
};
