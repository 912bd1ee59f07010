// Starts the client for a test without a login. Its first window looks for newer data, and then opens the login. With
// the flag, it begins with a pause of 1 s, and this function closes it in that time.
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
  CControlBase::RemoveCache("DataTableUpdate_Control");  // a closed window would keep its objects for the next time
}
