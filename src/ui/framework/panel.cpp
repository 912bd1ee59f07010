#include "ui/framework/panel.h"

#include "core/framework/game_updater.h"
#include "platform/engine/input.h"
#include "ui/widgets/ui_scale_dynamic.h"

void CPanelBase::Initialize() {
  OnInitBefore();
  if (bInitSize) {
    GetNode().Add<UIScaleDynamic>();
    FitToScreen();
    CGameMgr::Instance().onResize.Add({this, &CPanelBase::FitToScreen});
  }
  OnInitialize();
}

void CPanelBase::FitToScreen() {
  const CGameMgr& screen = CGameMgr::Instance();
  const Vector2 pixels{float(screen.ScreenWidth), float(screen.ScreenHeight)};
  GetNode().Require<Rectangle>().SetSize(pixels * (1 / Input::pixelsPerUnit));
  GetNode().RequestLayout();
}

void CPanelBase::Open() {
  bOpen = true;
  ++openCount;
  FillLater();
  OnOpen();
}

void CPanelBase::Close() {
  bOpen = false;
  OnClose();
}

std::function<void()> CPanelBase::WhileOpen(std::function<void()> action) {
  return [self = Weak<CPanelBase>(this), opening = openCount, action = std::move(action)] {
    if (self && self->bOpen && self->openCount == opening) action();
  };
}

// If the window is hidden, OnEnable() fills it later.
void CPanelBase::FillLater() {
  isFilled = false;
  if (GetNode().IsActiveInScene() && !(fillRoutine && fillRoutine->IsRunning())) fillRoutine = Run(Fill());
}

void CPanelBase::OnEnable() {
  if (!isFilled) FillLater();
}

Routine CPanelBase::Fill() {
  co_await EndOfFrame();
  fillRoutine = nullptr;  // notifications that OnFill() causes fill the window again in the next frame
  isFilled = true;
  GetNode().RequestLayout();  // first: OnFill() may need the size of a part
  OnFill();
}
