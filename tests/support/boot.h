// Starts the client for a test that needs no login: the way there is closed before it has asked any server.
#pragma once

#include "core/config/update_config.h"
#include "platform/engine/engine.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"

template <class Frame>
void BootWithoutLogin(const Frame& frame) {
  Scenes::Load("Boot");
  UpdateConfig::skipDataTableUpdate = true;
  frame();
  UpdateConfig::skipDataTableUpdate = false;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
  CControlBase::RemoveCache("DataTableUpdate_Control");  // its objects would go later, while a test may count
}
