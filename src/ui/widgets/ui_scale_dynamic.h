#pragma once

#include "core/framework/game_updater.h"

// Scales its node once, so that a layout for a wider screen fits on this one.
class UIScaleDynamic : public Component {
  void Awake() override {
    GetNode().local.scale = Vector3{1, 1, 1} * CGameMgr::Instance().WidthScaleAll;
    SetEnabled(false);  // its work is done
  }
};
