// For phones whose screen has a notch: what one must see or touch keeps off it, and backgrounds reach under it.
#pragma once

#include <map>

#include "platform/engine/widgets.h"

struct TransformExtension {
  static void AnchorToCorners(Rectangle& transform);  // as large as what it stands in
};

class SpecialScreenAdapter : public Component {
 public:
  enum SpecialScreenType { Unknow, Normal, iPhone_X };
  struct SafeArea {
    int left = 0, right = 0;  // that are cut off, in units of the screen's layout
  };
  static void initConfig(SpecialScreenType type, int left, int right) { config[type] = {left, right}; }
  static void initScreenConfig() { initConfig(iPhone_X, 61, 61); }
  static SpecialScreenType GetScreenType();
  static SpecialScreenType GetScreenTypeFromSystem();
  static SpecialScreenType GetScreenTypeOf(std::string_view deviceModel);
  static SafeArea GetScreenSafeArea();
  void AdaptScreen() {
    const SpecialScreenType type = GetScreenType();  // first: the area is that of the type found
    ProcessSpecialScreen(type, GetScreenSafeArea());
  }

  // --- nothing here calls these
  static void SetScreenType(SpecialScreenType type);  // all in the scene follow

 protected:
  virtual void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) = 0;

 private:
  void Awake() override { AdaptScreen(); }
  static inline std::map<SpecialScreenType, SafeArea> config;
  static inline SpecialScreenType _screenType = Unknow;
};

class SafeAreaRootAdapter : public SpecialScreenAdapter {
  void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) override;
  static inline float _matchWidthOrHeight = 0;  // as it was on a whole screen
  bool isSetUp = false;
};

class ScreenBgScaler : public SpecialScreenAdapter {
  void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) override;
  Vector2 offsetMin_old, offsetMax_old;
  bool isSetUp = false;
};
