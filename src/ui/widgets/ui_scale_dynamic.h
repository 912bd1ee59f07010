#pragma once

#include "core/framework/game_updater.h"

// Scales its node, so that a layout for a wider screen fits on this one.
class UIScaleDynamic : public Component {
  void Awake() override {
    Scale();
    CGameMgr::Instance().onResize.Add({this, &UIScaleDynamic::Scale});
    SetEnabled(false);  // it only has to do something when the size of the screen changes
  }
  void Scale() { GetNode().local.scale = Vector3{1, 1, 1} * CGameMgr::Instance().WidthScaleAll; }
};
