// For phones whose screen has a notch: texts and buttons keep away from the notch, and backgrounds reach under it. No
// window here has these components. Only TransformExtension is in use.
#pragma once

#include <map>

#include "platform/engine/widgets.h"

struct TransformExtension {
  static void AnchorToCorners(Rectangle& transform);  // makes it as large as its parent
};

class SpecialScreenAdapter : public Component {
 public:
  enum SpecialScreenType { Unknow, Normal, iPhone_X };  // Unknow: the device was not asked yet
  struct SafeArea {
    int left = 0, right = 0;  // the strips without texts and buttons, in units of the screen's layout
  };
  static void initConfig(SpecialScreenType type, int left, int right) { config[type] = {left, right}; }
  static void initScreenConfig() { initConfig(iPhone_X, 61, 61); }
  static SpecialScreenType GetScreenType();
  static SpecialScreenType GetScreenTypeFromSystem();
  static SpecialScreenType GetScreenTypeOf(std::string_view deviceModel);
  static SafeArea GetScreenSafeArea();
  void AdaptScreen() {
    const SpecialScreenType type = GetScreenType();  // first: GetScreenSafeArea() needs the type that this finds
    ProcessSpecialScreen(type, GetScreenSafeArea());
  }

  // --- nothing here calls these
  static void SetScreenType(SpecialScreenType type);  // adapts all active nodes of the scene

 protected:
  virtual void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) = 0;

 private:
  void Awake() override { AdaptScreen(); }
  static inline std::map<SpecialScreenType, SafeArea> config;
  static inline SpecialScreenType _screenType = Unknow;
};

// Keeps its node, with texts and buttons, away from the notch.
class SafeAreaRootAdapter : public SpecialScreenAdapter {
  void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) override;
  static inline float _matchWidthOrHeight = 0;  // the canvas's own value. With a notch, the canvas has 1
  bool isSetUp = false;
};

// Stretches its node, a background, under the notch.
class ScreenBgScaler : public SpecialScreenAdapter {
  void ProcessSpecialScreen(SpecialScreenType type, SafeArea area) override;
  Vector2 offsetMin_old, offsetMax_old;  // before the node was stretched
  bool isSetUp = false;
};
