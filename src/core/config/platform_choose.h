// The platform on which the client runs: that of Build, with the names that logs and folders use.
#pragma once

#include "core/config/build.h"

enum class Platform { Android, IOS, Win32, Editor };

struct PlatformChoose {
  static Platform OnChooseWhichPlatfrom() {
    if (Build::IsEditor()) return Platform::Editor;
    if (Build::IsAndroid()) return Platform::Android;
    return Build::IsIOS() ? Platform::IOS : Platform::Win32;
  }
  static bool IsAndroidPlatform() { return OnChooseWhichPlatfrom() == Platform::Android; }
  static bool IsWinPlatform() { return OnChooseWhichPlatfrom() == Platform::Win32; }
  static bool IsEditorPlatform() { return OnChooseWhichPlatfrom() == Platform::Editor; }
  static const char* WhichPlatform() {
    constexpr const char* names[] = {"Android", "IOS", "Win32", "Editor"};
    return names[int(OnChooseWhichPlatfrom())];
  }

  // --- nothing here calls these
  static bool IsIOSPlatform() { return OnChooseWhichPlatfrom() == Platform::IOS; }
};
