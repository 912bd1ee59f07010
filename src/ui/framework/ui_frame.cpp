/*
 * Opens, finds and closes controls by name, and passes notifications to those that asked for them.
 * CreateControl() enters a control in both maps before its OnInit(), and DeleteControl() takes it
 * out of both before its OnDispose(), so code that runs inside these steps sees the maps already
 * changed. What a control throws in any of this ends here as a report.
 */
#include "ui/framework/ui_frame.h"

#include "core/config/build.h"
#include "platform/failure.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"

// Test versions show the window of the debug tool from the beginning.
void CUIFrame::Init() {
  if (Build::IsDev() || Build::IsPrevView() || Build::IsTest())
    App_Panel::Instance().ShowWindow(PanelType::WindowID_GM);
}

void CUIFrame::SendNotification(std::string name, NotificationBody body) {
  Instance().NotifyObservers({std::move(name), std::move(body)});
}

void CUIFrame::NotifyObservers(const Notification& notification) {
  // These listeners hear it before the windows do, and also when no window wants it.
  onNotification(notification);
  const auto found = observers.find(notification.Name);
  if (found == observers.end()) return;
  const auto receivers = found->second;  // a copy, since windows may open and close meanwhile
  for (const auto& control : receivers) {
    try {
      control->Notify(notification);
    } catch (...) { ReportFailure((control->ControlerName + " " + notification.Name).c_str()); }
  }
}

// Reports an exception of the window, so that the caller can go on with other windows.
static void TryCall(CControlBase& control, void (CControlBase::*step)()) {
  try {
    (control.*step)();
  } catch (...) { ReportFailure(control.ControlerName.c_str()); }
}

void CUIFrame::CreateControl(Ref<CControlBase> control) {
  // emplace() leaves an existing entry alone, so a second control of the same name gets neither
  // notifications nor OnInit().
  if (!controls.emplace(control->ControlerName, control).second) return;
  for (const std::string& name : control->GetNotifyStr()) observers[name].push_back(control);
  TryCall(*control, &CControlBase::OnInit);
}

CControlBase* CUIFrame::GetControl(std::string_view name) const {
  const auto found = controls.find(name);
  return found == controls.end() ? nullptr : found->second.Get();
}

Ref<CControlBase> CUIFrame::DeleteControl(std::string_view name) {
  const auto found = controls.find(name);
  if (found == controls.end()) return nullptr;
  // Keeps the control alive after both maps have let go of it, for OnDispose() and for the caller.
  const Ref<CControlBase> control = found->second;
  controls.erase(found);
  for (auto& [notificationName, listeners] : observers) std::erase(listeners, control);
  TryCall(*control, &CControlBase::OnDispose);
  return control;
}
