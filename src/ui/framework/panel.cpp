#include "ui/framework/panel.h"

#include "core/framework/game_updater.h"
#include "ui/widgets/ui_scale_dynamic.h"

void CPanelBase::Initialize() {
  OnInitBefore();
  if (bInitSize) {
    GetNode().Add<UIScaleDynamic>();
    const CGameMgr& screen = CGameMgr::Instance();
    const Vector2 pixels{float(screen.ScreenWidth), float(screen.ScreenHeight)};
    constexpr float designHeight = CGameMgr::DesignHeight;
    const bool isHigh = screen.ScreenRatio > designHeight / CGameMgr::DesignWidth;
    GetNode().Require<Rectangle>().SetSize(isHigh ? pixels : Vector2{pixels.x * designHeight / pixels.y, designHeight});
  }
  OnInitialize();
}

void CPanelBase::Open() {
  bOpen = true;
  OnOpen();
}

void CPanelBase::Close() {
  bOpen = false;
  OnClose();
}
