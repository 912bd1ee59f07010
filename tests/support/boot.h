// Starts the client for a test without a login. The first window looks for updates of the data; this closes the window
// before it sends requests.
#pragma once

#include "core/config/update_config.h"
#include "platform/engine/engine.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"

template <class RunFrame>
void BootWithoutLogin(const RunFrame& runFrame) {
  Scenes::Load("Boot");
  UpdateConfig::skipDataTableUpdate = true;
  runFrame();
  UpdateConfig::skipDataTableUpdate = false;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
  CControlBase::RemoveCache("DataTableUpdate_Control");  // otherwise its objects end later, while a test counts objects
}
