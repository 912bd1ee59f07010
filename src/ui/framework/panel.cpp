#include "ui/framework/panel.h"

#include "core/framework/game_updater.h"
#include "platform/engine/input.h"
#include "ui/widgets/ui_scale_dynamic.h"

void CPanelBase::Initialize() {
  OnInitBefore();
  if (bInitSize) {
    GetNode().Add<UIScaleDynamic>();
    const CGameMgr& screen = CGameMgr::Instance();
    const Vector2 pixels{float(screen.ScreenWidth), float(screen.ScreenHeight)};
    GetNode().Require<Rectangle>().SetSize(pixels * (1 / Input::unit));
  }
  OnInitialize();
}

void CPanelBase::Open() {
  bOpen = true;
  ++openings;
  FillLater();
  OnOpen();
}

void CPanelBase::Close() {
  bOpen = false;
  OnClose();
}

std::function<void()> CPanelBase::WhileOpen(std::function<void()> action) {
  return [self = Weak<CPanelBase>(this), opening = openings, action = std::move(action)] {
    if (self && self->bOpen && self->openings == opening) action();
  };
}

// One that is hidden meanwhile is filled when it is shown again.
void CPanelBase::FillLater() {
  isFilled = false;
  if (GetNode().ActiveInScene() && !(filling && filling->Running())) filling = Run(Fill());
}

void CPanelBase::OnEnable() {
  if (!isFilled) FillLater();
}

Routine CPanelBase::Fill() {
  co_await EndOfFrame();
  filling = nullptr;  // news that it causes are for the next frame
  isFilled = true;
  GetNode().LayOutLater();  // first: who fills it may need a size at once
  OnFill();
}
