// Starts the client for a test without a login: it closes the first window, that of the updates, before that sends
// requests. frame: runs a frame.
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
  CControlBase::RemoveCache("DataTableUpdate_Control");  // otherwise its objects end later, while a test counts objects
}
