// How this build was made, and for whom.
#pragma once

#include <string>
#include <string_view>

class Build {
 public:
  enum class BuildMode { None, Dev, Test, Preview, Release };
  static constexpr BuildMode mode = BuildMode::Release;
  static constexpr bool govVersion = false, IsDev = false, IsPrevView = false, IsTest = false, IsRelease = true,
                        IsChinaVer = false, ActiveFirebase = false, IsServerMode = false;
};
