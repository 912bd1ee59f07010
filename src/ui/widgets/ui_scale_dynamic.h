#pragma once

#include "core/framework/game_updater.h"

// Makes what was laid out for a wider screen fit this one, once.
class UIScaleDynamic : public Component {
  void Awake() override {
    GetNode().local.scale = Vector3{1, 1, 1} * CGameMgr::Instance().WidthScaleAll;
    SetEnabled(false);
  }
};
