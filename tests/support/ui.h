// Tests of windows, without a game and a server.
#pragma once

#include "app/hand.h"
#include "core/framework/module.h"
#include "lobby/features.h"
#include "lobby/warehouse/price_question.h"
#include "support/config.h"
#include "support/engine.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/windows/common_windows.h"

class UiTest : public EngineTest {
 protected:
  UiTest() {
    LoadConfig("");  // tables without rows, since windows look up texts
    for (const char* const name : {"UIRoot", "PanelTop"}) Node::Create(name).Add<Rectangle>();  // hold the windows
    Windows windows;  // registers the windows that are added to it
    RegisterCommonWindows(windows);
    windows.Add<PopPanelCost_Panel>("PopPanelCost_Control", "CommonPop/PopPanelCost_Panel");
    CUIFrame::Instance();  // creates it
    CreateFirstModules();
  }
  ~UiTest() override {
    App_Panel::DestroyUI();
    ModuleBase::ClearAllData();
  }
  App_Panel& panels = App_Panel::Instance();
  Hand hand{[this] { RunFrame(0.02); }};
};
